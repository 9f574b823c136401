#include "Win/Sound/Voices.h"

#include <array>

namespace
{
struct Fault
{
    HRESULT result;
    int count;
    int skip;
};

struct State
{
    std::mutex lock;
    std::array<Fault, static_cast<size_t>(SoundCall::COUNT)> faults = {};
};
constinit State s_state;
}

void SoundCaptureStart(uint32_t rate)
{
    WinOutput::Capture(rate);
}

void SoundCaptureEnd()
{
    WinOutput::Capture(0);
}

std::vector<float> SoundCaptureRead(uint32_t frames)
{
    return WinOutput::Render(frames);
}

void SoundFailNext(SoundCall call, HRESULT result, int count, int skip)
{
    const std::lock_guard lock(s_state.lock);
    s_state.faults[static_cast<size_t>(call)] = {result, count, skip};
}

void SoundFailNothing()
{
    const std::lock_guard lock(s_state.lock);
    s_state.faults = {};
}

HRESULT WinTakeSoundFault(SoundCall call)
{
    const std::lock_guard lock(s_state.lock);
    Fault& fault = s_state.faults[static_cast<size_t>(call)];
    if (fault.count == 0)
        return DS_OK;
    if (fault.skip > 0)
    {
        --fault.skip;
        return DS_OK;
    }
    --fault.count;
    return fault.result;
}
