// Plays through the mixing kit, which mixes in software: the device that is used unless the player wants another.
#include "Base/rtl/Log.h"
#include "Platform/Exe/ExeLock.h"
#include "Sound/SndInt.h"
#include "Win/Fmod.h"

namespace
{
constexpr int CHANNELS = 128;
constexpr float METRES_PER_UNIT = 0.0254f;     // an inch
constexpr FMOD_VECTOR UP = {0, 0, -1};
constexpr FMOD_VECTOR AT_REST = {0, 0, 0};
constexpr size_t NAME_SIZE = 48;

// What buffers are filled with that are created without data: eight seconds of stereo.
constinit char s_silence[1'411'200] = {};

constinit ExeLock s_lock(LockRank::SOUND_DEVICE);     // around every call of the kit

struct State
{
    FMOD_SYSTEM* system = nullptr;
    int drivers = 0;
    char deviceName[NAME_SIZE] = "Unknown Device";
    uint32_t foundEaxLevel = 0;
    uint32_t eaxLevel = 0;
    uint32_t maxEaxLevel = 3;
    int plainChannels = 0;
    int placedChannels = 0;
    SndSpeakers speakers = SndSpeakers::STEREO;
    bool forceStereo = false;
    bool hasReported = false;
    bool mustReinit = false;
    float least = 0.15f;     // of the distance, up to which a sound is at full volume
    float most = 15;
    float distance = 600;
};
constinit State s_state;

FMOD_VECTOR ToKit(const Vec3& vector)
{
    return {vector.x, vector.y, vector.z};
}

// The kit's sound, which all buffers with the same data play.
class Holder final : public HandleObject
{
public:
    explicit Holder(FMOD_SOUND* kitSound) : sound(kitSound) {}

    FMOD_SOUND* const sound;

private:
    ~Holder() override
    {
        const std::lock_guard lock(s_lock);
        FMOD_Sound_Release(sound);
    }
};

class Playback final : public HandleObject
{
public:
    explicit Playback(Holder* shared) : holder(shared) { holder->AddRef(); }

    Holder* const holder;
    FMOD_CHANNEL* channel = nullptr;     // the last one that it played on

private:
    ~Playback() override
    {
        if (channel)
        {
            const std::lock_guard lock(s_lock);
            FMOD_Channel_Stop(channel);
        }
        holder->Release();
    }
};

Playback* Real(SndDeviceBuffer* buffer)
{
    return reinterpret_cast<Playback*>(buffer);
}

SndDeviceBuffer* Create(Holder* holder)
{
    auto* playback = new Playback(holder);
    playback->AddRef();
    return reinterpret_cast<SndDeviceBuffer*>(playback);
}

// Calls the kit with the buffer's channel. Without one there is nothing to set: DsPlay will set everything.
template <typename Call>
bool WithChannel(SndDeviceBuffer* buffer, Call&& call)
{
    if (!ED_CHECK(buffer))
        return false;
    const std::lock_guard lock(s_lock);
    return Real(buffer)->channel && call(Real(buffer)->channel) == FMOD_OK;
}

// The name and the reverb of the device behind the primary driver: the one that can do exactly the same.
void FindDevice()
{
    struct Abilities
    {
        FMOD_CAPS caps = 0;
        int minFrequency = 0;
        int maxFrequency = 0;
        FMOD_SPEAKERMODE mode = FMOD_SPEAKERMODE_STEREO;

        bool operator==(const Abilities&) const = default;
    } primary;

    StrCopyA(s_state.deviceName, "Unknown Device", NAME_SIZE);
    s_state.foundEaxLevel = s_state.eaxLevel = 0;
    s_state.drivers = 0;
    FMOD_System_GetNumDrivers(s_state.system, &s_state.drivers);
    for (int i = 0; i < s_state.drivers; ++i)
    {
        char name[128] = "";
        Abilities own;
        FMOD_System_GetDriverInfo(s_state.system, i, name, sizeof name, nullptr);
        FMOD_System_GetDriverCaps(s_state.system, i, &own.caps, &own.minFrequency, &own.maxFrequency, &own.mode);
        if (StrCompareA(name, "Primary Sound Driver") == 0)
            primary = own;
        else if (own == primary)
        {
            StrCopyA(s_state.deviceName, name, NAME_SIZE);
            s_state.foundEaxLevel = own.caps & FMOD_CAPS_REVERB_EAX4   ? 4
                                    : own.caps & FMOD_CAPS_REVERB_EAX3 ? 3
                                    : own.caps & FMOD_CAPS_REVERB_EAX2 ? 2
                                                                       : 0;
            s_state.eaxLevel = std::min(s_state.foundEaxLevel, s_state.maxEaxLevel);
            return;
        }
    }
}

SndSpeakers ToSpeakers(FMOD_SPEAKERMODE mode)
{
    switch (mode)
    {
    case FMOD_SPEAKERMODE_SURROUND:
        return SndSpeakers::SURROUND;
    case FMOD_SPEAKERMODE_5POINT1:
        return SndSpeakers::FIVE_POINT_ONE;
    case FMOD_SPEAKERMODE_7POINT1:
        return SndSpeakers::SEVEN_POINT_ONE;
    default:
        return SndSpeakers::STEREO;
    }
}

// How far the kit mixes ahead: the more, the less it depends on the processor.
int ChooseBuffers(FMOD_CAPS caps)
{
    if (caps & FMOD_CAPS_HARDWARE_EMULATED)
        return 10;
    if (SndGetGlobalVariable(SND_VARIABLE_FAST_BUFFER))
        return 4;
    const int32_t quality = SndGetQuality();
    return quality < 2 ? 8 : quality == 2 ? 6 : 4;
}

bool InitKit()
{
    constexpr unsigned BUFFER_SAMPLES = 1024;
    constexpr int SAFE_BUFFERS = 10;

    if (!SndGetWindow() || FMOD_System_Create(&s_state.system) != FMOD_OK)
        return false;
    FindDevice();
    FMOD_CAPS caps = 0;
    FMOD_SPEAKERMODE mode = FMOD_SPEAKERMODE_DEFAULT;
    if (FMOD_System_SetSoftwareChannels(s_state.system, CHANNELS) != FMOD_OK ||
        FMOD_System_GetDriverCaps(s_state.system, 0, &caps, nullptr, nullptr, &mode) != FMOD_OK)
        return false;
    s_state.speakers = ToSpeakers(mode);
    if (s_state.forceStereo)
        FMOD_System_SetSpeakerMode(s_state.system, FMOD_SPEAKERMODE_STEREO);
    else if (!SndGetGlobalVariable(SND_VARIABLE_DEFAULT_SPEAKERS))
        FMOD_System_SetSpeakerMode(s_state.system, mode);

    FMOD_System_SetDSPBufferSize(s_state.system, BUFFER_SAMPLES, ChooseBuffers(caps));
    if (SndGetGlobalVariable(SND_VARIABLE_WINMM))
    {
        FMOD_System_SetOutput(s_state.system, FMOD_OUTPUTTYPE_WINMM);
        FMOD_System_SetDSPBufferSize(s_state.system, BUFFER_SAMPLES, SAFE_BUFFERS);
    }
    else if (SndGetGlobalVariable(SND_VARIABLE_ASIO))
        FMOD_System_SetOutput(s_state.system, FMOD_OUTPUTTYPE_ASIO);

    if (FMOD_System_Init(s_state.system, CHANNELS, 0, nullptr) != FMOD_OK)
    {
        FMOD_System_SetSpeakerMode(s_state.system, FMOD_SPEAKERMODE_STEREO);
        if (FMOD_System_Init(s_state.system, CHANNELS, 0, nullptr) != FMOD_OK)
            return false;
    }
    int total = 0;
    return FMOD_System_GetHardwareChannels(s_state.system, &s_state.plainChannels, &s_state.placedChannels, &total) ==
           FMOD_OK;
}

constinit class FModDevice final : public SndDevice
{
public:
    void AddRef(SndDeviceBuffer* buffer) override
    {
        if (ED_CHECK(buffer))
            Real(buffer)->AddRef();
    }

    void Release(SndDeviceBuffer* buffer) override
    {
        if (ED_CHECK(buffer))
            Real(buffer)->Release();
    }

    SndDeviceBuffer* CreateSound(uint32_t flags, const WAVEFORMATEX& format, uint32_t bytes, const void* data) override
    {
        if (!ED_CHECK(s_state.system) || !ED_CHECK(data || bytes <= sizeof s_silence))
            return nullptr;
        const bool hasPlace = flags & SND_PLACED && format.nChannels == 1;
        const FMOD_MODE mode = FMOD_OPENMEMORY | FMOD_OPENRAW | FMOD_SOFTWARE |
                               (hasPlace ? FMOD_3D | FMOD_3D_WORLDRELATIVE : FMOD_2D) |
                               (flags & (SND_LOOPS | SND_OWN_DATA) ? FMOD_LOOP_NORMAL : FMOD_LOOP_OFF);
        const FMOD_CREATESOUNDEXINFO info = {.cbsize = sizeof info,
                                             .length = bytes,
                                             .numchannels = format.nChannels,
                                             .defaultfrequency = static_cast<int>(format.nSamplesPerSec),
                                             .format = FMOD_SOUND_FORMAT_PCM16};
        FMOD_SOUND* sound = nullptr;
        const std::lock_guard lock(s_lock);
        if (FMOD_System_CreateSound(s_state.system, data ? static_cast<const char*>(data) : s_silence, mode, &info,
                                    &sound) != FMOD_OK)
            return nullptr;
        return Create(new Holder(sound));
    }

    SndDeviceBuffer* DsDup(SndDeviceBuffer* buffer) override
    {
        return ED_CHECK(buffer) ? Create(Real(buffer)->holder) : nullptr;
    }

    bool Init() override
    {
        const std::lock_guard lock(s_lock);
        if (!InitKit())
        {
            LogPrint(LOG_FAILURE, "Unable to initialize FMod.");
            return false;
        }
        if (!std::exchange(s_state.hasReported, true))
            SndReportDevice("", s_state.foundEaxLevel, static_cast<uint32_t>(s_state.drivers));
        return true;
    }

    void Shutdown() override
    {
        const std::lock_guard lock(s_lock);
        s_state.mustReinit = false;
        if (FMOD_SYSTEM* system = std::exchange(s_state.system, nullptr))
            FMOD_System_Release(system);
    }

    bool MustReinit() override { return s_state.mustReinit; }
    const char* GetDeviceName() override { return s_state.deviceName; }
    uint32_t GetEaxLevel() override { return s_state.eaxLevel; }
    uint32_t GetHw2dChannels() override { return static_cast<uint32_t>(s_state.plainChannels); }
    uint32_t GetHw3dChannels() override { return static_cast<uint32_t>(s_state.placedChannels); }
    SndSpeakers GetSpeakerConfig() override { return s_state.speakers; }

    // For the next Init.
    void SetMaxEaxLevel(uint32_t level) override { s_state.maxEaxLevel = level; }
    void SetForceStereo(bool on) override { s_state.forceStereo = on; }

    SndLockedRange DsLock(SndDeviceBuffer* buffer, uint32_t offset, uint32_t bytes) override
    {
        if (!ED_CHECK(buffer))
            return {};
        void *first = nullptr, *second = nullptr;
        unsigned firstBytes = 0, secondBytes = 0;
        const std::lock_guard lock(s_lock);
        if (FMOD_Sound_Lock(Real(buffer)->holder->sound, offset, bytes, &first, &second, &firstBytes, &secondBytes) !=
            FMOD_OK)
            return {};
        return {{static_cast<uint8_t*>(first), firstBytes}, {static_cast<uint8_t*>(second), secondBytes}};
    }

    void DsUnlock(SndDeviceBuffer* buffer, const SndLockedRange& range) override
    {
        if (!ED_CHECK(buffer))
            return;
        const std::lock_guard lock(s_lock);
        FMOD_Sound_Unlock(Real(buffer)->holder->sound, range.first.data(), range.second.data(),
                          static_cast<unsigned>(range.first.size()), static_cast<unsigned>(range.second.size()));
    }

    void DsPlay(const SndPlayParams& params, const WAVEFORMATEX& format, SndDeviceBuffer* buffer) override
    {
        if (!ED_CHECK(buffer))
            return;
        const std::lock_guard lock(s_lock);
        Playback& playback = *Real(buffer);
        if (playback.channel)
            FMOD_Channel_Stop(std::exchange(playback.channel, nullptr));
        if (FMOD_System_PlaySound(s_state.system, FMOD_CHANNEL_FREE, playback.holder->sound, TRUE, &playback.channel) !=
            FMOD_OK)
            return;
        SetVolume(buffer, params.effectiveVolume);
        // The buffer is shared, and remembers how it was played before.
        FMOD_Channel_SetLoopCount(playback.channel, params.flags & (SND_LOOPS | SND_OWN_DATA) ? -1 : 0);
        if (params.flags & SND_PAN_SET)
            FMOD_Channel_SetPan(playback.channel, params.pan);
        if (params.flags & SND_PITCH_SET)
            FMOD_Channel_SetFrequency(playback.channel, static_cast<float>(format.nSamplesPerSec) * params.pitch);
        if (params.flags & SND_PLACED)
        {
            const float distance = params.flags & SND_OWN_RANGE ? params.range : s_state.distance;
            FMOD_Channel_Set3DMinMaxDistance(playback.channel, s_state.least * distance, s_state.most * distance);
            SetPosition(buffer, params.position);
        }
        FMOD_Channel_SetPaused(playback.channel, FALSE);
    }

    bool IsPlaying(SndDeviceBuffer* buffer) override
    {
        uint8_t playing = 0;
        WithChannel(buffer, [&](FMOD_CHANNEL* channel) { return FMOD_Channel_IsPlaying(channel, &playing); });
        return playing;
    }

    std::optional<uint32_t> GetPlayCursor(SndDeviceBuffer* buffer) override
    {
        unsigned position = 0;
        const bool isKnown =
            WithChannel(buffer, [&](FMOD_CHANNEL* channel)
                        { return FMOD_Channel_GetPosition(channel, &position, FMOD_TIMEUNIT_PCMBYTES); });
        return isKnown ? std::optional<uint32_t>(position) : std::nullopt;
    }

    void EndLoop(SndDeviceBuffer* buffer) override
    {
        WithChannel(buffer, [](FMOD_CHANNEL* channel) { return FMOD_Channel_SetLoopCount(channel, 0); });
    }

    void SetFrequency(SndDeviceBuffer* buffer, uint32_t samplesPerSecond) override
    {
        WithChannel(buffer, [&](FMOD_CHANNEL* channel)
                    { return FMOD_Channel_SetFrequency(channel, static_cast<float>(samplesPerSecond)); });
    }

    void SetPan(SndDeviceBuffer* buffer, float pan) override
    {
        WithChannel(buffer, [&](FMOD_CHANNEL* channel) { return FMOD_Channel_SetPan(channel, pan); });
    }

    void SetPosition(SndDeviceBuffer* buffer, const Vec3& position) override
    {
        const FMOD_VECTOR place = ToKit(position);
        WithChannel(buffer,
                    [&](FMOD_CHANNEL* channel) { return FMOD_Channel_Set3DAttributes(channel, &place, &AT_REST); });
    }

    void SetVolume(SndDeviceBuffer* buffer, SndAttenuation attenuation) override
    {
        if (ED_CHECK(attenuation <= SndAttenuation()))
            WithChannel(buffer, [&](FMOD_CHANNEL* channel)
                        { return FMOD_Channel_SetVolume(channel, SndAttenuationToVolume(attenuation)); });
    }

    void Set3dParams(float rolloff, float least, float most, float distance) override
    {
        if (!ED_CHECK(s_state.system))
            return;
        const std::lock_guard lock(s_lock);
        s_state.least = least;
        s_state.most = most;
        s_state.distance = distance;
        FMOD_System_Set3DSettings(s_state.system, 1, METRES_PER_UNIT, rolloff);
    }

    void UpdateListener(const Vec3& position, const Vec3& forward) override
    {
        if (!ED_CHECK(s_state.system))
            return;
        const FMOD_VECTOR place = ToKit(position), front = ToKit(forward);
        const std::lock_guard lock(s_lock);
        FMOD_System_Set3DListenerAttributes(s_state.system, 0, &place, &AT_REST, &front, &UP);
    }

    void Update() override
    {
        if (!ED_CHECK(s_state.system))
            return;
        const std::lock_guard lock(s_lock);
        s_state.mustReinit = FMOD_System_Update(s_state.system) == FMOD_ERR_OUTPUT_LOST;
    }
} s_device;
}

constinit SndDevice& g_sndFModDevice = s_device;
