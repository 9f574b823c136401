// The clock of a mission, and its progress bars.
#include "Client/Mission/MsCliInt.h"

#include "Base/rtl/Time.h"
#include "Events/MissionEvents.h"

#include <cmath>

namespace
{
enum ClockFlags : uint32_t
{
    CLOCK_IS_BOXED = 1,
    CLOCK_HAS_NO_TIME = 2
};

void PostClock(const MsClock& clock)
{
    GamePost(ClockChanged{clock.isBoxed, clock.hasNoTime, ClientText(clock.caption)});
}

TimeMs Elapsed(const MsClock& clock)
{
    return clock.isRunning ? TimeGetMs() - clock.time : clock.time;
}

void RemoveClock()
{
    if (!s_mission->clock)
        return;
    s_mission->clock.reset();
    GamePost(ClockRemoved{});
}

std::optional<MsBar>* FindBar(uint32_t slot)
{
    return slot < MS_PROGRESS_SLOTS ? &s_mission->progress[slot] : nullptr;
}

// False when the server's numbers make no sense.
template <typename Message>
bool SetValues(MsBar& bar, const Message& in)
{
    if (!std::isfinite(in.rate) || !std::isfinite(in.fraction))
        return false;
    bar.kind = static_cast<int8_t>(in.kind);
    bar.rate = in.rate;
    bar.fraction = std::clamp(in.fraction, 0.0f, 1.0f);
    bar.a = in.a;
    bar.b = in.b;
    return true;
}

template <typename Message>
void SetCaptions(MsBar& bar, const Message& in)
{
    bar.caption1 = ClientKeepText(in.caption1);
    bar.caption2 = ClientKeepText(in.caption2);
}

struct Receiver
{
    static void On(const In::CountdownCreate& in)
    {
        RemoveClock();
        s_mission->clock = {.limit = in.limitMs,
                            .time = TimeGetMs() - in.elapsedMs,
                            .isRunning = true,
                            .isBoxed = (in.flags & CLOCK_IS_BOXED) != 0,
                            .hasNoTime = (in.flags & CLOCK_HAS_NO_TIME) != 0,
                            .caption = ClientKeepText(in.caption)};
        PostClock(*s_mission->clock);
    }
    static void On(const In::CountdownRemove&) { RemoveClock(); }
    static void On(const In::CountdownCorrect& in)
    {
        std::optional<MsClock>& clock = s_mission->clock;
        if (!clock)
            return;
        // The time that a running clock shows only gets shorter.
        const TimeMs time = clock->isRunning ? TimeGetMs() - in.elapsedMs : in.elapsedMs;
        const bool changes = clock->isRunning ? TimeDiff(time, clock->time) > 0 : time != clock->time;
        if (!changes)
            return;
        clock->time = time;
        PostClock(*clock);
    }
    static void On(const In::CountdownStop& in)
    {
        if (!s_mission->clock)
            return;
        s_mission->clock->isRunning = false;
        s_mission->clock->time = in.elapsedMs;
    }
    static void On(const In::CountdownCaption& in)
    {
        std::optional<MsClock>& clock = s_mission->clock;
        if (!clock)
            return;
        clock->isBoxed = in.flag & CLOCK_IS_BOXED;
        clock->caption = ClientKeepText(in.caption);
        PostClock(*clock);
    }

    static void On(const In::ProgressCreate& in)
    {
        std::optional<MsBar>* bar = FindBar(in.slot);
        MsBar made;
        if (!bar || *bar || !SetValues(made, in))
            return ClientRefuse(in);
        SetCaptions(made, in);
        *bar = std::move(made);
        GamePost(ProgressAdded{in.slot});
    }
    static void On(const In::ProgressRemove& in)
    {
        std::optional<MsBar>* bar = FindBar(in.slot);
        if (!bar || !*bar)
            return ClientRefuse(in);
        GamePost(ProgressRemoved{in.slot});
        bar->reset();
    }
    static void On(const In::ProgressSet& in)
    {
        std::optional<MsBar>* bar = FindBar(in.slot);
        if (!bar || !*bar || !SetValues(**bar, in))
            return ClientRefuse(in);
        GamePost(ProgressChanged{in.slot});
    }
    static void On(const In::ProgressCaptions& in)
    {
        std::optional<MsBar>* bar = FindBar(in.slot);
        if (!bar || !*bar)
            return ClientRefuse(in);
        SetCaptions(**bar, in);
        GamePost(ProgressChanged{in.slot});
    }
};
const GameReceiver<Receiver> s_receiver;
}

std::optional<MsCliClock> MsCliClockGet()
{
    const std::optional<MsClock>& clock = s_mission->clock;
    if (!clock)
        return {};
    const TimeMs elapsed = Elapsed(*clock);
    const TimeMs shown = !clock->limit ? elapsed : elapsed < clock->limit ? clock->limit - elapsed : 0;
    return MsCliClock{shown, clock->isBoxed, clock->hasNoTime, ClientText(clock->caption)};
}

std::optional<TimeMs> MsCliClockGetRemaining()
{
    const std::optional<MsCliClock> clock = MsCliClockGet();
    return clock ? std::optional(clock->time) : std::nullopt;
}

std::optional<MsCliProgress> MsCliProgressGet(uint32_t slot)
{
    const std::optional<MsBar>* bar = FindBar(slot);
    if (!bar || !*bar)
        return {};
    return MsCliProgress{slot,
                         ClientText((*bar)->caption1),
                         ClientText((*bar)->caption2),
                         (*bar)->kind,
                         (*bar)->rate,
                         (*bar)->fraction,
                         (*bar)->a,
                         (*bar)->b};
}

void MsCliProgressUpdate(float seconds)
{
    for (std::optional<MsBar>& bar : s_mission->progress)
        if (bar)
            bar->fraction = std::clamp(bar->fraction + seconds * bar->rate, 0.0f, 1.0f);
}
