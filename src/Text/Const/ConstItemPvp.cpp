#include "Text/Const/ConstItemPvp.h"

#include "Text/Const/ConstTable.h"

namespace
{
#include "Tables/PvpItem.inc"
#include "Tables/PvpUnlock.inc"
static_assert(std::size(PVP_ITEM) == PVP_ITEMS && std::size(PVP_UNLOCK) == PVP_UNLOCKS);
}

const ConstPvpItem& ConstItemPvpGetItem(uint32_t row)
{
    return ConstRow(PVP_ITEM, row);
}

const ConstPvpUnlock& ConstItemPvpGetUnlock(uint32_t row)
{
    return ConstRow(PVP_UNLOCK, row);
}
