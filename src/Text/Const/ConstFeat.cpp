#include "Text/Const/ConstFeat.h"

#include "Text/Const/ConstTable.h"

namespace
{
#include "Tables/Feat.inc"
static_assert(std::size(FEAT) == FEAT_COUNT);
}

const ConstFeat& ConstFeatGet(uint32_t feat)
{
    return ConstRow(FEAT, feat);
}
