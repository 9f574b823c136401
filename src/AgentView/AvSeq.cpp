#include "AgentView/AvAnim.h"

#include "Base/rtl/Random.h"
#include "Text/Const/ConstTable.h"

#include <algorithm>
#include <cmath>

namespace
{
struct AnimVariantRow
{
    uint32_t base;
    uint32_t variants[2];
    uint32_t hasFallback;
};
#include "Tables/AnimVariant.inc"
static_assert(std::ranges::is_sorted(ANIM_VARIANT, {}, &AnimVariantRow::base));

constexpr ModelSequenceId FALLBACK{0x9F04883F};
constexpr uint32_t FALLBACK_STANCES[] = {4, 3, 2, 1, 0, 5, 6, 9};
}

void AvSeqRegisterFallbacks()
{
    std::vector<ModelSequenceFallback> fallbacks;
    for (const AnimVariantRow& row : ANIM_VARIANT)
        if (row.hasFallback)
            for (const uint32_t stance : FALLBACK_STANCES)
                fallbacks.push_back({ModelSequenceId{AvSeqGetId(row.base, stance)}, FALLBACK});
    ModelSetSequenceFallbacks(fallbacks);
}

uint32_t AvSeqGetVariant(uint32_t base, uint32_t variant)
{
    if (!ED_CHECK(variant <= std::size(ANIM_VARIANT->variants)))
        return SEQUENCE_NONE;
    if (!variant)
        return base;
    const auto row = std::ranges::lower_bound(ANIM_VARIANT, base, {}, &AnimVariantRow::base);
    return row != std::end(ANIM_VARIANT) && row->base == base ? row->variants[variant - 1] : SEQUENCE_NONE;
}

int32_t AvSeqPickSequence(HModel model, uint32_t id, uint32_t number)
{
    const ModelSequenceRange found = ModelFindSequences(model, ModelSequenceId{id});
    if (!found.count)
        return -1;
    const uint32_t chosen = found.count == 1 ? 0 : number ? number - 1 : RandomEffectNext();
    return static_cast<int32_t>(found.first + chosen % found.count);
}

float AvSeqGetDuration(HModel model, int32_t index)
{
    const float seconds = index < 0 ? 0 : ModelQuerySequence(model, static_cast<uint32_t>(index)).seconds;
    return seconds > 0 ? seconds : 1;
}

float AvSeqGetEventTime(HModel model, int32_t index, uint32_t event)
{
    if (index >= 0)
        for (const ModelSequenceEvent& known : ModelGetSequenceEvents(model, static_cast<uint32_t>(index)))
            if (known.key == event)
                return known.seconds;
    return INFINITY;
}
