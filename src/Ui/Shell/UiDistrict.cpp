#include "Ui/Shell/UiDistrict.h"

#include "Base/Error/Check.h"
#include "Base/rtl/Array.h"
#include "Base/rtl/Time.h"
#include "Client/Mission/MsCli.h"
#include "Events/ShellEvents.h"
#include "Net/Client/GcApi.h"
#include "Platform/Evt/EvtApi.h"
#include "Ui/GameControls/UiServices.h"

#include <algorithm>
#include <optional>
#include <vector>

namespace
{
struct Counts
{
    MapId map;
    uint32_t region;
    uint32_t districts[GC_DISTRICTS] = {};     // by language
    bool isValid = false, isPending = false;
    TimeMs time = ~0u;     // of the answer

    uint32_t Age() const { return (TimeGetMs() - time) / 1000; }
    bool IsStale() const
    {
        constexpr uint32_t SECONDS = 30;
        return isValid && Age() > SECONDS;
    }
};
std::optional<std::vector<Counts>> s_counts;

Counts* Find(MapId map, uint32_t region)
{
    if (!s_counts)
        return nullptr;
    const auto found = std::ranges::find_if(*s_counts, [=](const Counts& counts)
                                            { return counts.map == map && counts.region == region; });
    return found == s_counts->end() ? nullptr : &*found;
}

void HearAnswer(const EvtInfo&, const void* event)
{
    const auto* reply = GcEventAs<GcDistrictCountsReply>(event);
    Counts* counts = reply ? Find(reply->map, reply->region) : nullptr;
    if (!counts)
        return;
    // After a failure lists go on with what was known before; somebody asks again when that is old.
    if (reply->result == GC_SUCCESS)
        std::ranges::copy(reply->counts, counts->districts);
    counts->isValid = true;
    counts->isPending = false;
    counts->time = TimeGetMs();
    GamePost(DistrictCounts{reply->map, reply->region});
}

[[maybe_unused]] const bool s_isKnownBelow = []
{
    g_uiServices.areDistrictCountsKnown = [](MapId map, int32_t region)
    {
        const Counts* counts = Find(map, static_cast<uint32_t>(region));
        return counts && counts->isValid && !counts->IsStale();
    };
    g_uiServices.getDistrictCount = [](MapId map, int32_t region, uint32_t language)
    {
        const Counts* counts = Find(map, static_cast<uint32_t>(region));
        return counts && language < GC_DISTRICTS ? counts->districts[language] : 0;
    };
    g_uiServices.askDistrictCounts = UiDistrictCountsQuery;
    return true;
}();
}

void UiDistrictCountsCreate()
{
    if (!ED_CHECK(!s_counts))
        return;
    s_counts.emplace();
    EvtRegisterHandler(EvtType::APPLICATION, HearAnswer, 0);
}

void UiDistrictCountsDestroy()
{
    if (!ED_CHECK(s_counts))
        return;
    EvtUnregisterHandler(EvtType::APPLICATION, HearAnswer);
    s_counts.reset();
}

UiDistrictCountsState UiDistrictCountsGetState(MapId map, int32_t region)
{
    const Counts* counts = Find(map, static_cast<uint32_t>(region));
    if (!counts)
        return UiDistrictCountsState::NONE;
    return counts->IsStale() ? UiDistrictCountsState::STALE : UiDistrictCountsState::FRESH;
}

void UiDistrictCountsQuery(MapId map, int32_t region)
{
    if (!ED_CHECK(s_counts))
        return;
    const auto wanted = static_cast<uint32_t>(region);
    Counts* counts = Find(map, wanted);
    if (!counts)
        counts = &s_counts->emplace_back(Counts{map, wanted});
    if (counts->isPending || (counts->isValid && !counts->IsStale()))
        return;
    counts->isPending = true;
    GcEnsureLogin();
    GcRequestDistrictCounts(MsCliGetRedirectKind(map, false), map, wanted);
}

uint32_t UiDistrictCountsGet(MapId map, int32_t region, uint32_t index)
{
    const Counts* counts = Find(map, static_cast<uint32_t>(region));
    return ED_CHECK(counts && index < GC_DISTRICTS) ? counts->districts[index] : 0;
}

void UiDistrictCountsPrune()
{
    constexpr uint32_t SECONDS = 300;
    if (s_counts)
        std::erase_if(*s_counts, [](const Counts& counts) { return counts.Age() > SECONDS; });
}

void UiDistrictCountsClear()
{
    if (s_counts)
        s_counts->clear();
}
