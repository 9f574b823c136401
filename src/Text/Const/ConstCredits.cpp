#include "Text/Const/ConstCredits.h"

#include "Text/Const/ConstTable.h"

namespace
{
#include "Tables/Credits.inc"
static_assert(std::ranges::is_sorted(CREDITS, {}, &ConstCredits::category));
}

const ConstCredits* ConstCreditsNextOfCategory(uint32_t category, uint32_t& cursor)
{
    return ConstNextOfGroup(CREDITS, category, cursor, &ConstCredits::category);
}
