#include "Ui/GameControls/UiAccountFeatureHelpers.h"

#include "Base/Error/Check.h"
#include "Client/Account/AcctCli.h"
#include "Messages/AccountFeature.h"
#include "Text/Const/ConstAccount.h"

#include <algorithm>
#include <iterator>

namespace
{
// By kind; 0: there is no second number.
constexpr uint32_t FEATURES[][2] = {{FEATURE_NAME_CHANGES, 0},
                                    {FEATURE_HERO_SLOTS, 0},
                                    {FEATURE_SKILL_PACKS, 0},
                                    {FEATURE_SLOTS_TO_USE, FEATURE_SLOTS_TO_USE_2},
                                    {FEATURE_PANES_TO_USE, FEATURE_PANES_TO_USE_2}};
static_assert(std::size(FEATURES) == UI_ACCOUNT_FEATURE_KINDS);
}

uint32_t UiAccountFeatureKind(uint32_t feature)
{
    const auto has = [feature](const uint32_t(&pair)[2])
    { return feature && (pair[0] == feature || pair[1] == feature); };
    return static_cast<uint32_t>(std::ranges::find_if(FEATURES, has) - FEATURES);
}

TextId UiAccountFeatureTextId(uint32_t kind)
{
    return ED_CHECK(kind < UI_ACCOUNT_FEATURE_KINDS) ? ConstAccountGetFeatureText(FEATURES[kind][0]) : TEXT_NONE;
}

uint32_t UiAccountFeatureCount(uint32_t kind)
{
    if (!ED_CHECK(kind < UI_ACCOUNT_FEATURE_KINDS))
        return 0;
    const auto& [first, second] = FEATURES[kind];
    return AcctCliFeatureGetAvailable(first) + (second ? AcctCliFeatureGetAvailable(second) : 0);
}
