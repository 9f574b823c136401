#include "Download/Dn/DnTrack.h"

#include "Download/Dn/DnArchive.h"
#include "Download/Dn/DnInt.h"
#include "Platform/Exe/ExeTime.h"

#include <algorithm>

namespace
{
constexpr TimeMs SAVE_MS = 5000;

struct State
{
    bool isTracking = false;
    bool holds = false;
    bool isMarked = false;
    FcProgress start;
    DnProgressEstimator estimator;
    DnRateMeter rate;
    TimeMs saved = 0;
};
State s_state;

DnState StateOf(FcState state, const FcProgress& progress, uint32_t fraction)
{
    if (FcGetLackingRoom().neededBytes)
        return DnState::NO_ROOM;
    if (FcIsOutdated() && progress.itemsCreated != progress.itemsDone)
        return DnState::OUTDATED;
    if (state == FcState::NO_SERVER)
        return DnState::FAILED;
    if (state != FcState::CONNECTED && state != FcState::DONE)
        return DnState::CONNECTING;
    return progress.itemsCreated != progress.itemsDone        ? DnState::ARRIVING
           : progress.itemsCreated != progress.itemsDestroyed ? DnState::UNPACKING
           : fraction == DN_WHOLE                             ? DnState::LOADING
                                                              : DnState::CONNECTING;
}
}     // namespace

void DnTrackStart(bool holds, bool isMarked)
{
    s_state = {.isTracking = DnIsEnabled(), .holds = holds, .isMarked = isMarked};
    if (!s_state.isTracking)
        return;
    DnArchiveSetWriteThrough(false);
    FcArchiveProcess();
    FcGetProgress(s_state.start);
    s_state.saved = ExeTimeGetMs();
    s_state.estimator = DnProgressEstimator(s_state.start);
}

void DnTrackStop()
{
    if (DnIsEnabled())
        DnArchiveSetWriteThrough(true);
    s_state.isTracking = s_state.holds = s_state.isMarked = false;
}

// Either switch of the archive writes what has gathered.
void DnTrackSave()
{
    const TimeMs now = ExeTimeGetMs();
    if (!s_state.isTracking || now - s_state.saved < SAVE_MS)
        return;
    s_state.saved = now;
    DnArchiveSetWriteThrough(false);
}

void DnTrackReleaseHold()
{
    s_state.holds = false;
}

bool DnTrackIsMarked()
{
    return s_state.isMarked;
}

uint32_t DnTrackBytesSinceStart(FcState state, const FcProgress& progress)
{
    return state == FcState::CONNECTED || state == FcState::DONE ? progress.bytes - s_state.start.bytes : 0;
}

DnProgress DnTrackProgress(FcState state, const FcProgress& progress)
{
    if (!DnIsEnabled())
        return s_state.holds ? DnProgress{.percent = 0, .fraction = 0} : DnProgress{};
    const TimeMs now = ExeTimeGetMs();
    const bool isFrozen = s_state.holds || progress.isGrowing;
    const uint32_t fraction = isFrozen ? s_state.estimator.Fraction() : s_state.estimator.Estimate(progress);
    const uint32_t rate = s_state.rate.Measure(progress.bytes - s_state.start.bytes, now);
    DnProgress result = {.state = StateOf(state, progress, fraction),
                         .percent = fraction * 100 / DN_WHOLE,
                         .fraction = fraction,
                         .bytes = DnTrackBytesSinceStart(state, progress)};
    if (state == FcState::CONNECTED || state == FcState::DONE)
    {
        result.bytesPerSecond = rate;
        if (!isFrozen)
            result.filesLeft = static_cast<int32_t>(progress.itemsCreated - progress.itemsDestroyed);
    }
    return result;
}

// ------------------------------------------------------------------------------------------------ the fraction

int64_t DnProgressEstimator::EstimateBytesLeft(const FcProgress& progress) const
{
    constexpr int64_t USUAL_SIZE = 15360;
    constexpr int64_t TRUSTED_FILES = 32;      // from so many on, their average counts alone
    constexpr int64_t LARGE_FILE = 131072;     // there may be one among those to come
    const int64_t bytes = progress.bytes - m_start.bytes;
    const int64_t files = (int64_t{progress.itemsDone} - m_start.itemsDone) -
                          (int64_t{progress.itemsDoneBefore} - m_start.itemsDoneBefore);
    int64_t size = USUAL_SIZE;
    if (files > 0)
    {
        size = (bytes - progress.fileBytesDone) / files;
        if (files < TRUSTED_FILES)
            size = (size * files + USUAL_SIZE * (TRUSTED_FILES - files)) / TRUSTED_FILES;
    }
    const int64_t wanted = progress.itemsCreated - progress.itemsDone;
    const int64_t arriving = wanted != 0 && progress.fileBytes != 0;
    return (wanted - arriving) * size + (wanted > arriving ? LARGE_FILE : 0) + progress.fileBytes -
           progress.fileBytesDone;
}

// It may not run ahead of the files that are done, either. Those that were there already tell nothing.
int64_t DnProgressEstimator::Limit(const FcProgress& progress) const
{
    const int64_t before = int64_t{m_start.itemsDestroyed} + progress.itemsDoneBefore - m_start.itemsDoneBefore;
    const int64_t all = progress.itemsCreated - before;
    const int64_t done = std::max<int64_t>(progress.itemsDestroyed - before, 0);
    return all > 0 ? ((done + 1) * DN_WHOLE + all / 2) / all : DN_WHOLE;
}

uint32_t DnProgressEstimator::Estimate(const FcProgress& progress)
{
    constexpr uint32_t ALMOST = DN_WHOLE - 1;
    if (progress.itemsCreated == progress.itemsDestroyed)
        m_fraction = DN_WHOLE;
    if (m_fraction == DN_WHOLE)
        return m_fraction;
    const int64_t bytes = progress.bytes - m_start.bytes;
    const int64_t all = bytes + EstimateBytesLeft(progress);
    const int64_t limit = Limit(progress);
    while (m_fraction < ALMOST && m_fraction < limit)
    {
        const int64_t steps = ALMOST - m_fraction;
        const int64_t step = (std::max<int64_t>(all - m_accounted, 0) + steps - 1) / steps;
        if (bytes - m_accounted < step)
            break;
        ++m_fraction;
        m_accounted += step;
    }
    return m_fraction;
}

// ------------------------------------------------------------------------------------------------ the rate

uint32_t DnRateMeter::Measure(uint32_t bytes, TimeMs now)
{
    if (m_samples[m_newest].bytes < bytes)
    {
        m_newest = (m_newest + 1) % m_samples.size();
        m_samples[m_newest] = {bytes, now};
    }
    uint64_t time = 0, arrived = 0, count = 0;
    for (size_t i = (m_newest + 1) % m_samples.size(); i != m_newest; i = (i + 1) % m_samples.size())
    {
        const Sample& older = m_samples[i];
        const Sample& newer = m_samples[(i + 1) % m_samples.size()];
        if (older.bytes == 0)
            continue;
        ++count;
        time += newer.time - older.time;
        arrived += newer.bytes - older.bytes;
    }
    if (count == 0)
        return 0;
    // Where nothing has come for twice the usual time, the rate sinks.
    const uint64_t patience = 2 * time / count;
    const uint64_t since = now - m_samples[m_newest].time;
    if (since > patience)
        time += since - patience;
    return time ? static_cast<uint32_t>((time / 2 + arrived * 1000) / time) : 0;
}
