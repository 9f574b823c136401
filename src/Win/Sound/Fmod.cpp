#include "Win/Fmod.h"

#include "Win/Sound/Voices.h"

#include <algorithm>
#include <array>
#include <chrono>
#include <cstdio>
#include <cstring>
#include <optional>

namespace
{
constexpr size_t CHANNELS = 128;

// One that has ended keeps its place until another sound needs it.
struct Channel
{
    std::optional<WinVoice> voice;
    FMOD_SOUND* sound = nullptr;
    uint32_t use = 0;     // how often it was taken; handles of earlier uses are dead
    bool isLooping = false;
    bool hasStarted = false;

    bool IsPlaying() const { return voice && (!hasStarted || voice->IsPlaying()); }
};

struct Kit
{
    std::shared_ptr<WinOutput> output;     // from Init on
    std::array<Channel, CHANNELS> channels;
    std::chrono::steady_clock::time_point nextSearch;     // for a device, when the output has lost its own
};

// The lock of all that the kit keeps. It is taken before the output's.
std::recursive_mutex& Lock()
{
    static std::recursive_mutex& s_lock = *new std::recursive_mutex;
    return s_lock;
}

WinVector ToWin(const FMOD_VECTOR& vector)
{
    return {vector.x, vector.y, vector.z};
}
}

struct FmodSystem
{
    std::shared_ptr<Kit> kit = std::make_shared<Kit>();
};

struct FmodSound
{
    std::shared_ptr<Kit> kit;
    std::shared_ptr<WinSamples> samples;
    FMOD_MODE mode;
};

namespace
{
// Channels are known by their place and use, so that a dead handle never reaches another sound.
FMOD_CHANNEL* ToHandle(const Kit& kit, const Channel& channel)
{
    const uintptr_t place = static_cast<uintptr_t>(&channel - kit.channels.data());
    return reinterpret_cast<FMOD_CHANNEL*>((uintptr_t(channel.use) << 8) + place + 1);
}

// The kit whose channels play. There is one system at a time.
std::weak_ptr<Kit>& Playing()
{
    static std::weak_ptr<Kit>& s_playing = *new std::weak_ptr<Kit>;
    return s_playing;
}

// Calls the procedure with the channel.
template <typename Call>
FMOD_RESULT With(FMOD_CHANNEL* handle, Call&& call)
{
    const std::lock_guard lock(Lock());
    const std::shared_ptr<Kit> kit = Playing().lock();
    const size_t place = (reinterpret_cast<uintptr_t>(handle) & 0xFF) - 1;
    if (!kit || place >= CHANNELS)
        return FMOD_ERR_INVALID_HANDLE;
    Channel& channel = kit->channels[place];
    if (!channel.voice || ToHandle(*kit, channel) != handle)
        return FMOD_ERR_INVALID_HANDLE;
    call(channel);
    return FMOD_OK;
}
}

// ---- The system -----------------------------------------------------------------------------------------------------

FMOD_RESULT FMOD_System_Create(FMOD_SYSTEM** system)
{
    *system = new FmodSystem;
    return FMOD_OK;
}

FMOD_RESULT FMOD_System_Release(FMOD_SYSTEM* system)
{
    const std::lock_guard lock(Lock());
    for (Channel& channel : system->kit->channels)
        channel.voice.reset();
    delete system;
    return FMOD_OK;
}

// The primary driver and the one behind it; none without a device.
FMOD_RESULT FMOD_System_GetNumDrivers(FMOD_SYSTEM*, int* count)
{
    *count = WinOutput::DefaultName().empty() ? 0 : 2;
    return FMOD_OK;
}

FMOD_RESULT FMOD_System_GetDriverInfo(FMOD_SYSTEM*, int driver, char* name, int nameSize, void*)
{
    const std::string real = WinOutput::DefaultName();
    if (driver < 0 || driver > 1 || real.empty())
        return FMOD_ERR_INVALID_PARAM;
    std::snprintf(name, static_cast<size_t>(nameSize), "%s", driver == 0 ? "Primary Sound Driver" : real.c_str());
    return FMOD_OK;
}

FMOD_RESULT FMOD_System_GetDriverCaps(FMOD_SYSTEM*, int driver, FMOD_CAPS* caps, int* minFrequency, int* maxFrequency,
                                      FMOD_SPEAKERMODE* mode)
{
    if (driver < 0 || driver > 1 || WinOutput::DefaultName().empty())
        return FMOD_ERR_INVALID_PARAM;
    const auto set = [](auto* to, auto value)
    {
        if (to)
            *to = value;
    };
    set(caps, FMOD_CAPS_REVERB_EAX2 | FMOD_CAPS_REVERB_EAX3 | FMOD_CAPS_REVERB_EAX4);
    set(minFrequency, 100);
    set(maxFrequency, 200'000);
    set(mode, FMOD_SPEAKERMODE_STEREO);
    return FMOD_OK;
}

// The output settles these by itself.
FMOD_RESULT FMOD_System_SetSoftwareChannels(FMOD_SYSTEM*, int channels)
{
    return channels <= static_cast<int>(CHANNELS) ? FMOD_OK : FMOD_ERR_INVALID_PARAM;
}

FMOD_RESULT FMOD_System_SetSpeakerMode(FMOD_SYSTEM*, FMOD_SPEAKERMODE)
{
    return FMOD_OK;
}

FMOD_RESULT FMOD_System_SetDSPBufferSize(FMOD_SYSTEM*, unsigned, int)
{
    return FMOD_OK;
}

FMOD_RESULT FMOD_System_SetOutput(FMOD_SYSTEM*, FMOD_OUTPUTTYPE)
{
    return FMOD_OK;
}

FMOD_RESULT FMOD_System_Init(FMOD_SYSTEM* system, int, unsigned, void*)
{
    if (FAILED(WinTakeSoundFault(SoundCall::INIT)))
        return FMOD_ERR_OUTPUT_INIT;
    const std::lock_guard lock(Lock());
    system->kit->output = WinOutput::Open();
    if (!system->kit->output)
        return FMOD_ERR_OUTPUT_INIT;
    Playing() = system->kit;
    return FMOD_OK;
}

FMOD_RESULT FMOD_System_GetHardwareChannels(FMOD_SYSTEM*, int* plain, int* placed, int* total)
{
    *plain = *placed = CHANNELS;
    *total = 2 * CHANNELS;
    return FMOD_OK;
}

// The output mixes on a thread of its own.
FMOD_RESULT FMOD_System_Update(FMOD_SYSTEM* system)
{
    constexpr auto STEP = std::chrono::seconds(2);
    const std::lock_guard lock(Lock());
    Kit& kit = *system->kit;
    if (!kit.output || kit.output->IsConnected())
        return FMOD_OK;
    const auto now = std::chrono::steady_clock::now();
    if (now < kit.nextSearch)
        return FMOD_OK;
    kit.nextSearch = now + STEP;
    return WinOutput::Open() ? FMOD_ERR_OUTPUT_LOST : FMOD_OK;
}

FMOD_RESULT FMOD_System_Set3DSettings(FMOD_SYSTEM* system, float, float distanceFactor, float rolloff)
{
    const std::lock_guard lock(Lock());
    if (!system->kit->output)
        return FMOD_ERR_OUTPUT_INIT;
    system->kit->output->SetMetresPerUnit(distanceFactor);
    system->kit->output->SetRolloff(rolloff);
    return FMOD_OK;
}

FMOD_RESULT FMOD_System_Set3DListenerAttributes(FMOD_SYSTEM* system, int listener, const FMOD_VECTOR* position,
                                                const FMOD_VECTOR*, const FMOD_VECTOR* forward, const FMOD_VECTOR* up)
{
    const std::lock_guard lock(Lock());
    if (!system->kit->output)
        return FMOD_ERR_OUTPUT_INIT;
    if (listener != 0)
        return FMOD_ERR_INVALID_PARAM;
    system->kit->output->SetListener(ToWin(*position), ToWin(*forward), ToWin(*up));
    return FMOD_OK;
}

// ---- Sounds ---------------------------------------------------------------------------------------------------------

FMOD_RESULT FMOD_System_CreateSound(FMOD_SYSTEM* system, const char* data, FMOD_MODE mode,
                                    const FMOD_CREATESOUNDEXINFO* info, FMOD_SOUND** sound)
{
    *sound = nullptr;
    if (FAILED(WinTakeSoundFault(SoundCall::CREATE_BUFFER)))
        return FMOD_ERR_FORMAT;
    if (info->cbsize != sizeof *info || info->format != FMOD_SOUND_FORMAT_PCM16)
        return FMOD_ERR_INVALID_PARAM;
    const std::lock_guard lock(Lock());
    if (!system->kit->output)
        return FMOD_ERR_OUTPUT_INIT;
    const std::shared_ptr<WinSamples> samples =
        WinSamples::Create(system->kit->output, static_cast<uint32_t>(info->numchannels),
                           static_cast<uint32_t>(info->defaultfrequency), info->length);
    if (!samples || (mode & FMOD_3D && info->numchannels != 1))
        return FMOD_ERR_FORMAT;
    void* first;
    void* second;
    uint32_t firstBytes, secondBytes;
    samples->Lock(0, info->length, &first, &firstBytes, &second, &secondBytes);
    std::memcpy(first, data, firstBytes);
    samples->Unlock();
    *sound = new FmodSound{system->kit, samples, mode};
    return FMOD_OK;
}

FMOD_RESULT FMOD_System_PlaySound(FMOD_SYSTEM* system, int channelIndex, FMOD_SOUND* sound, BOOL paused,
                                  FMOD_CHANNEL** channel)
{
    *channel = nullptr;
    if (FAILED(WinTakeSoundFault(SoundCall::PLAY)))
        return FMOD_ERR_CHANNEL_ALLOC;
    if (channelIndex != FMOD_CHANNEL_FREE)
        return FMOD_ERR_INVALID_PARAM;
    const std::lock_guard lock(Lock());
    auto& channels = system->kit->channels;
    const auto free = std::ranges::find_if(channels, [](const Channel& one) { return !one.IsPlaying(); });
    if (free == channels.end())
        return FMOD_ERR_CHANNEL_ALLOC;
    free->voice.emplace(sound->samples, sound->mode & FMOD_3D);
    free->sound = sound;
    free->isLooping = sound->mode & FMOD_LOOP_NORMAL;
    free->hasStarted = false;
    ++free->use;
    *channel = ToHandle(*system->kit, *free);
    return paused ? FMOD_OK : FMOD_Channel_SetPaused(*channel, FALSE);
}

FMOD_RESULT FMOD_Sound_Lock(FMOD_SOUND* sound, unsigned offset, unsigned length, void** first, void** second,
                            unsigned* firstLength, unsigned* secondLength)
{
    if (FAILED(WinTakeSoundFault(SoundCall::LOCK)))
        return FMOD_ERR_INVALID_PARAM;
    return sound->samples->Lock(offset, length, first, firstLength, second, secondLength) ? FMOD_OK
                                                                                          : FMOD_ERR_INVALID_PARAM;
}

FMOD_RESULT FMOD_Sound_Unlock(FMOD_SOUND* sound, void*, void*, unsigned, unsigned)
{
    return sound->samples->Unlock() ? FMOD_OK : FMOD_ERR_INVALID_PARAM;
}

FMOD_RESULT FMOD_Sound_Release(FMOD_SOUND* sound)
{
    const std::lock_guard lock(Lock());
    for (Channel& channel : sound->kit->channels)
        if (channel.sound == sound)
            channel.voice.reset();
    delete sound;
    return FMOD_OK;
}

// ---- Channels -------------------------------------------------------------------------------------------------------

FMOD_RESULT FMOD_Channel_SetPaused(FMOD_CHANNEL* channel, BOOL paused)
{
    return With(channel,
                [&](Channel& found)
                {
                    if (found.hasStarted)
                        found.voice->SetPaused(paused);
                    else if (!paused)
                    {
                        found.hasStarted = true;
                        found.voice->Play(found.isLooping);
                    }
                });
}

FMOD_RESULT FMOD_Channel_Stop(FMOD_CHANNEL* channel)
{
    return With(channel, [](Channel& found) { found.voice.reset(); });
}

FMOD_RESULT FMOD_Channel_SetVolume(FMOD_CHANNEL* channel, float volume)
{
    return With(channel, [&](Channel& found) { found.voice->SetGain(std::clamp(volume, 0.0f, 1.0f)); });
}

FMOD_RESULT FMOD_Channel_SetFrequency(FMOD_CHANNEL* channel, float frequency)
{
    return With(channel, [&](Channel& found) { found.voice->SetFrequency(std::clamp(frequency, 100.0f, 200'000.0f)); });
}

FMOD_RESULT FMOD_Channel_SetPan(FMOD_CHANNEL* channel, float pan)
{
    const auto side = [](float gain) { return std::clamp(gain, 0.0f, 1.0f); };
    return With(channel, [&](Channel& found) { found.voice->SetSides(side(1 - pan), side(1 + pan)); });
}

FMOD_RESULT FMOD_Channel_SetLoopCount(FMOD_CHANNEL* channel, int count)
{
    return With(channel,
                [&](Channel& found)
                {
                    found.isLooping = count != 0;
                    found.voice->SetLooping(found.isLooping);
                });
}

FMOD_RESULT FMOD_Channel_Set3DMinMaxDistance(FMOD_CHANNEL* channel, float least, float most)
{
    return With(channel, [&](Channel& found) { found.voice->SetDistances(least, most); });
}

FMOD_RESULT FMOD_Channel_Set3DAttributes(FMOD_CHANNEL* channel, const FMOD_VECTOR* position, const FMOD_VECTOR*)
{
    return With(channel, [&](Channel& found) { found.voice->SetPosition(ToWin(*position)); });
}

FMOD_RESULT FMOD_Channel_IsPlaying(FMOD_CHANNEL* channel, uint8_t* playing)
{
    *playing = 0;
    return With(channel, [&](Channel& found) { *playing = found.IsPlaying(); });
}

FMOD_RESULT FMOD_Channel_GetPosition(FMOD_CHANNEL* channel, unsigned* position, unsigned unit)
{
    if (unit != FMOD_TIMEUNIT_PCMBYTES)
        return FMOD_ERR_INVALID_PARAM;
    return With(channel, [&](Channel& found) { *position = found.voice->Position(); });
}
