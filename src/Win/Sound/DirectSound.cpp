#include "Win/DirectSound.h"

#include "Win/Sound/Voices.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <cstdio>
#include <cstring>
#include <stdexcept>

namespace
{
constexpr uint32_t HARDWARE_BUFFERS = 256;
constexpr const char* DRIVER_FILE = "openal.dll";

// ---- What is heard from where ---------------------------------------------------------------------------------------

struct Place
{
    WinVector position;
    float least = 1;
    float most = 1e9f;
};

struct Listener
{
    WinVector position;
    WinVector forward = {0, 0, 1};
    WinVector up = {0, 1, 0};
    float rolloff = 1;
    float metresPerUnit = 1;
};

// What the buffers of a device share. Their settings wait here for the next commit.
struct World
{
    std::shared_ptr<WinOutput> output;
    std::recursive_mutex lock;     // of what follows
    std::vector<class Buffer*> placed;
    uint32_t hardwareBuffers = 0;
    Listener listener;

    void Commit();
};

// ---- Reverb ---------------------------------------------------------------------------------------------------------

float Gain(float level)
{
    return std::min(WinLevelToGain(level), 1.0f);
}

EaxListener3 Extend(const EaxListener2& old)
{
    return {.environment = old.environment,
            .environmentSize = old.environmentSize,
            .environmentDiffusion = old.environmentDiffusion,
            .room = old.room,
            .roomHF = old.roomHF,
            .decayTime = old.decayTime,
            .decayHFRatio = old.decayHFRatio,
            .decayLFRatio = 1,
            .reflections = old.reflections,
            .reflectionsDelay = old.reflectionsDelay,
            .reverb = old.reverb,
            .reverbDelay = old.reverbDelay,
            .echoTime = 0.25f,
            .modulationTime = 0.25f,
            .airAbsorptionHF = old.airAbsorptionHF,
            .hfReference = 5000,
            .lfReference = 250,
            .roomRolloffFactor = old.roomRolloffFactor,
            .flags = old.flags};
}

// The records of both versions name alike what counts here. What stands in between takes more of the treble.
template <typename Record>
void SetPaths(WinVoice& voice, const Record& record)
{
    const auto occlusion = static_cast<float>(record.occlusion);
    const auto obstruction = static_cast<float>(record.obstruction);
    const float lowOcclusion = occlusion * record.occlusionLFRatio;
    const float lowObstruction = obstruction * record.obstructionLFRatio;
    voice.SetPaths(
        {Gain(static_cast<float>(record.direct) + lowOcclusion + lowObstruction),
         Gain(static_cast<float>(record.directHF) + occlusion - lowOcclusion + obstruction - lowObstruction)},
        {Gain(static_cast<float>(record.room) + lowOcclusion * record.occlusionRoomRatio),
         Gain(static_cast<float>(record.roomHF))});
}

// Copies a record out of memory of any alignment; false when it has another size.
template <typename Record>
bool Read(Record& record, const void* data, ULONG bytes)
{
    if (bytes != sizeof record)
        return false;
    std::memcpy(&record, data, sizeof record);
    return true;
}

// ---- Buffers --------------------------------------------------------------------------------------------------------

class Buffer final : public Counted<IDirectSoundBuffer8, IDirectSound3DBuffer, IKsPropertySet>
{
public:
    Buffer(const std::shared_ptr<World>& world, DWORD flags, const std::shared_ptr<WinSamples>& samples)
        : m_world(world), m_flags(flags), m_voice(samples, flags & DSBCAPS_CTRL3D)
    {
        Join();
    }

    // Plays the same memory by itself.
    Buffer(const Buffer& other)
        : Counted(), m_world(other.m_world), m_flags(other.m_flags), m_voice(other.m_voice), m_gain(other.m_gain),
          m_place(other.m_place)
    {
        Join();
    }

    // --- IDirectSoundBuffer8 ---

    HRESULT QueryInterface(const GUID& interfaceId, void** object) override
    {
        const bool hasPlace = m_voice.HasPlace();
        if (interfaceId == IID_IDirectSoundBuffer8)
            *object = static_cast<IDirectSoundBuffer8*>(this);
        else if (interfaceId == IID_IDirectSound3DBuffer && hasPlace)
            *object = static_cast<IDirectSound3DBuffer*>(this);
        else if (interfaceId == IID_IKsPropertySet && hasPlace && m_flags & DSBCAPS_LOCHARDWARE)
            *object = static_cast<IKsPropertySet*>(this);
        else
            *object = nullptr;
        if (!*object)
            return DSERR_NOINTERFACE;
        AddRef();
        return DS_OK;
    }

    HRESULT GetCaps(DSBCAPS* caps) override
    {
        *caps = {sizeof *caps, m_flags, m_voice.Samples()->Bytes(), 0, 0};
        return DS_OK;
    }

    HRESULT GetFormat(WAVEFORMATEX* format, DWORD, DWORD*) override
    {
        const WinSamples& samples = *m_voice.Samples();
        const auto frame = static_cast<WORD>(samples.Channels() * 2);
        *format = {.wFormatTag = WAVE_FORMAT_PCM,
                   .nChannels = static_cast<WORD>(samples.Channels()),
                   .nSamplesPerSec = samples.Rate(),
                   .nAvgBytesPerSec = samples.Rate() * frame,
                   .nBlockAlign = frame,
                   .wBitsPerSample = 16};
        return DS_OK;
    }

    HRESULT SetFormat(const WAVEFORMATEX*) override { return DSERR_CONTROLUNAVAIL; }

    HRESULT Lock(DWORD offset, DWORD bytes, void** first, DWORD* firstBytes, void** second, DWORD* secondBytes,
                 DWORD) override
    {
        if (const HRESULT fault = WinTakeSoundFault(SoundCall::LOCK); FAILED(fault))
            return fault;
        return m_voice.Samples()->Lock(offset, bytes, first, firstBytes, second, secondBytes) ? DS_OK
                                                                                              : DSERR_INVALIDPARAM;
    }

    HRESULT Unlock(void*, DWORD, void*, DWORD) override
    {
        return m_voice.Samples()->Unlock() ? DS_OK : DSERR_INVALIDPARAM;
    }

    HRESULT Restore() override { return DS_OK; }     // memory is never lost here, but for a test

    HRESULT Play(DWORD, DWORD, DWORD flags) override
    {
        if (const HRESULT fault = CheckDriver(SoundCall::PLAY); FAILED(fault))
            return fault;
        SetGain();
        return m_voice.Play(flags & DSBPLAY_LOOPING) ? DS_OK : DSERR_OUTOFRESOURCES;
    }

    HRESULT GetStatus(DWORD* status) override
    {
        *status = 0;
        if (const HRESULT fault = CheckDriver(SoundCall::GET_STATUS); FAILED(fault))
            return fault;
        *status = m_voice.IsPlaying() ? DSBSTATUS_PLAYING : 0;
        return DS_OK;
    }

    HRESULT GetCurrentPosition(DWORD* play, DWORD* write) override
    {
        const DWORD position = m_voice.Position();
        if (play)
            *play = position;
        if (write)
            *write = position;
        return DS_OK;
    }

    HRESULT SetVolume(LONG volume) override
    {
        if (!(m_flags & DSBCAPS_CTRLVOLUME))
            return DSERR_CONTROLUNAVAIL;
        if (volume < DSBVOLUME_MIN || volume > DSBVOLUME_MAX)
            return DSERR_INVALIDPARAM;
        const std::lock_guard lock(m_world->lock);
        m_gain = volume == DSBVOLUME_MIN ? 0 : WinLevelToGain(static_cast<float>(volume));
        SetGain();
        return DS_OK;
    }

    HRESULT SetPan(LONG pan) override
    {
        if (!(m_flags & DSBCAPS_CTRLPAN))
            return DSERR_CONTROLUNAVAIL;
        if (std::abs(pan) > -DSBVOLUME_MIN)
            return DSERR_INVALIDPARAM;
        const auto side = [](LONG level) { return level == DSBVOLUME_MIN ? 0 : Gain(static_cast<float>(level)); };
        m_voice.SetSides(side(-pan), side(pan));
        return DS_OK;
    }

    HRESULT SetFrequency(DWORD frequency) override
    {
        constexpr DWORD LEAST = 100, MOST = 200'000;
        if (!(m_flags & DSBCAPS_CTRLFREQUENCY))
            return DSERR_CONTROLUNAVAIL;
        if (frequency < LEAST || frequency > MOST)
            return DSERR_INVALIDPARAM;
        m_voice.SetFrequency(static_cast<float>(frequency));
        return DS_OK;
    }

    // --- IDirectSound3DBuffer ---

    HRESULT SetMinDistance(float distance, DWORD apply) override
    {
        return SetPlace(apply, distance > 0, [&](Place& place) { place.least = distance; });
    }

    HRESULT SetMaxDistance(float distance, DWORD apply) override
    {
        return SetPlace(apply, distance > 0, [&](Place& place) { place.most = distance; });
    }

    HRESULT SetPosition(float x, float y, float z, DWORD apply) override
    {
        return SetPlace(apply, true, [&](Place& place) { place.position = {x, y, z}; });
    }

    // Under the world's lock.
    void CommitPlace()
    {
        m_voice.SetDistances(m_place.least, m_place.most);
        m_voice.SetPosition(m_place.position);
        SetGain();
    }

    // --- IKsPropertySet: the reverb ---

    HRESULT QuerySupport(const GUID& set, ULONG property, ULONG* support) override
    {
        const bool isKnown =
            set == EAX20_LISTENER || set == EAX20_BUFFER || set == EAX30_LISTENER || set == EAX30_BUFFER;
        *support = isKnown && property == EAX_ALL_PARAMETERS ? KSPROPERTY_SUPPORT_GET | KSPROPERTY_SUPPORT_SET : 0;
        return *support ? DS_OK : DSERR_CONTROLUNAVAIL;
    }

    HRESULT Set(const GUID& set, ULONG property, void*, ULONG, void* data, ULONG bytes) override
    {
        if (const HRESULT fault = WinTakeSoundFault(SoundCall::SET_REVERB); FAILED(fault))
            return fault;
        EaxListener2 listener2;
        EaxListener3 listener3;
        EaxBuffer2 buffer2;
        EaxBuffer3 buffer3;
        if (property != EAX_ALL_PARAMETERS)
            return DSERR_CONTROLUNAVAIL;
        if (set == EAX20_LISTENER && Read(listener2, data, bytes))
            m_world->output->SetReverb(Extend(listener2));
        else if (set == EAX30_LISTENER && Read(listener3, data, bytes))
            m_world->output->SetReverb(listener3);
        else if (set == EAX20_BUFFER && Read(buffer2, data, bytes))
            SetPaths(m_voice, buffer2);
        else if (set == EAX30_BUFFER && Read(buffer3, data, bytes))
            SetPaths(m_voice, buffer3);
        else
            return DSERR_INVALIDPARAM;
        return DS_OK;
    }

private:
    ~Buffer() override
    {
        const std::lock_guard lock(m_world->lock);
        m_world->hardwareBuffers -= m_flags & DSBCAPS_LOCHARDWARE ? 1 : 0;
        std::erase(m_world->placed, this);
    }

    void Join()
    {
        const std::lock_guard lock(m_world->lock);
        m_world->hardwareBuffers += m_flags & DSBCAPS_LOCHARDWARE ? 1 : 0;
        if (m_voice.HasPlace())
            m_world->placed.push_back(this);
        CommitPlace();
    }

    HRESULT CheckDriver(SoundCall call) const
    {
        const HRESULT fault = WinTakeSoundFault(call);
        return FAILED(fault) ? fault : m_world->output->IsConnected() ? DS_OK : DSERR_NODRIVER;
    }

    template <typename Change>
    HRESULT SetPlace(DWORD apply, bool isValid, Change&& change)
    {
        if (!isValid)
            return DSERR_INVALIDPARAM;
        const std::lock_guard lock(m_world->lock);
        change(m_place);
        if (apply == DS3D_IMMEDIATE)
            CommitPlace();
        return DS_OK;
    }

    void SetGain()
    {
        const std::lock_guard lock(m_world->lock);
        const WinVector& listener = m_world->listener.position;
        const WinVector& position = m_place.position;
        const bool isTooFar =
            m_voice.HasPlace() && m_flags & DSBCAPS_MUTE3DATMAXDISTANCE &&
            std::hypot(position.x - listener.x, position.y - listener.y, position.z - listener.z) > m_place.most;
        m_voice.SetGain(isTooFar ? 0 : m_gain);
    }

    const std::shared_ptr<World> m_world;
    const DWORD m_flags;
    WinVoice m_voice;
    float m_gain = 1;
    Place m_place;
};

void World::Commit()
{
    const std::lock_guard guard(lock);
    const WinOutput::Together together(*output);
    output->SetListener(listener.position, listener.forward, listener.up);
    output->SetRolloff(listener.rolloff);
    output->SetMetresPerUnit(listener.metresPerUnit);
    for (Buffer* buffer : placed)
        buffer->CommitPlace();
}

// The one that all others are mixed into. It can't be written, and leads to the listener.
class PrimaryBuffer final : public Counted<IDirectSoundBuffer8, IDirectSound3DListener>
{
public:
    PrimaryBuffer(const std::shared_ptr<World>& world, DWORD flags) : m_world(world), m_flags(flags) {}

    HRESULT QueryInterface(const GUID& interfaceId, void** object) override
    {
        if (interfaceId == IID_IDirectSoundBuffer8)
            *object = static_cast<IDirectSoundBuffer8*>(this);
        else if (interfaceId == IID_IDirectSound3DListener && m_flags & DSBCAPS_CTRL3D)
            *object = static_cast<IDirectSound3DListener*>(this);
        else
            *object = nullptr;
        if (!*object)
            return DSERR_NOINTERFACE;
        AddRef();
        return DS_OK;
    }

    HRESULT GetCaps(DSBCAPS* caps) override
    {
        *caps = {sizeof *caps, m_flags, 0, 0, 0};
        return DS_OK;
    }
    HRESULT GetFormat(WAVEFORMATEX* format, DWORD, DWORD*) override
    {
        *format = m_format;
        return DS_OK;
    }
    HRESULT SetFormat(const WAVEFORMATEX* format) override
    {
        m_format = *format;     // the output mixes in its own
        return DS_OK;
    }
    HRESULT Lock(DWORD, DWORD, void**, DWORD*, void**, DWORD*, DWORD) override { return DSERR_CONTROLUNAVAIL; }
    HRESULT Unlock(void*, DWORD, void*, DWORD) override { return DSERR_CONTROLUNAVAIL; }
    HRESULT Restore() override { return DS_OK; }
    HRESULT Play(DWORD, DWORD, DWORD) override { return DS_OK; }
    HRESULT GetStatus(DWORD* status) override
    {
        *status = DSBSTATUS_PLAYING;
        return DS_OK;
    }
    HRESULT GetCurrentPosition(DWORD*, DWORD*) override { return DSERR_CONTROLUNAVAIL; }
    HRESULT SetVolume(LONG) override { return DSERR_CONTROLUNAVAIL; }
    HRESULT SetPan(LONG) override { return DSERR_CONTROLUNAVAIL; }
    HRESULT SetFrequency(DWORD) override { return DSERR_CONTROLUNAVAIL; }

    // --- IDirectSound3DListener ---

    HRESULT SetPosition(float x, float y, float z, DWORD apply) override
    {
        return Change(apply, [&](Listener& listener) { listener.position = {x, y, z}; });
    }
    HRESULT SetOrientation(float frontX, float frontY, float frontZ, float topX, float topY, float topZ,
                           DWORD apply) override
    {
        return Change(apply,
                      [&](Listener& listener)
                      {
                          listener.forward = {frontX, frontY, frontZ};
                          listener.up = {topX, topY, topZ};
                      });
    }
    HRESULT SetRolloffFactor(float factor, DWORD apply) override
    {
        return Change(apply, [&](Listener& listener) { listener.rolloff = factor; });
    }
    HRESULT SetDistanceFactor(float metres, DWORD apply) override
    {
        return Change(apply, [&](Listener& listener) { listener.metresPerUnit = metres; });
    }
    HRESULT CommitDeferredSettings() override
    {
        if (FAILED(WinTakeSoundFault(SoundCall::COMMIT)))
            throw std::runtime_error("the driver crashed, as a test asked for");
        m_world->Commit();
        return DS_OK;
    }

private:
    template <typename Set>
    HRESULT Change(DWORD apply, Set&& set)
    {
        const std::lock_guard lock(m_world->lock);
        set(m_world->listener);
        if (apply == DS3D_IMMEDIATE)
            m_world->Commit();
        return DS_OK;
    }

    const std::shared_ptr<World> m_world;
    const DWORD m_flags;
    WAVEFORMATEX m_format = {};
};

// ---- The device -----------------------------------------------------------------------------------------------------

class DirectSound final : public Counted<IDirectSound8>
{
public:
    explicit DirectSound(std::shared_ptr<WinOutput> output) : m_world(std::make_shared<World>())
    {
        m_world->output = std::move(output);
    }

    HRESULT CreateSoundBuffer(const DSBUFFERDESC* desc, IDirectSoundBuffer** buffer, void*) override
    {
        *buffer = nullptr;
        if (const HRESULT fault = WinTakeSoundFault(SoundCall::CREATE_BUFFER); FAILED(fault))
            return fault;
        if (desc->dwSize != DSBUFFERDESC_SIZE && desc->dwSize != DSBUFFERDESC1_SIZE)
            return DSERR_INVALIDPARAM;
        if (desc->dwFlags & DSBCAPS_PRIMARYBUFFER)
        {
            *buffer = new PrimaryBuffer(m_world, desc->dwFlags);
            return DS_OK;
        }

        const WAVEFORMATEX* format = desc->lpwfxFormat;
        const bool isMono = format && format->nChannels == 1;
        if (!format || format->wFormatTag != WAVE_FORMAT_PCM || format->wBitsPerSample != 16 ||
            (desc->dwFlags & DSBCAPS_CTRL3D && (!isMono || desc->dwFlags & DSBCAPS_CTRLPAN)))
            return DSERR_INVALIDPARAM;
        if (!m_world->output->IsConnected())
            return DSERR_NODRIVER;
        if (desc->dwFlags & DSBCAPS_LOCHARDWARE && !HasHardware())
            return DSERR_OUTOFRESOURCES;
        const std::shared_ptr<WinSamples> samples =
            WinSamples::Create(m_world->output, format->nChannels, format->nSamplesPerSec, desc->dwBufferBytes);
        if (!samples)
            return DSERR_INVALIDPARAM;
        *buffer = new Buffer(m_world, desc->dwFlags, samples);
        return DS_OK;
    }

    HRESULT DuplicateSoundBuffer(IDirectSoundBuffer* original, IDirectSoundBuffer** duplicate) override
    {
        *duplicate = nullptr;
        if (const HRESULT fault = WinTakeSoundFault(SoundCall::DUPLICATE_BUFFER); FAILED(fault))
            return fault;
        const auto* buffer = dynamic_cast<const Buffer*>(original);
        DSBCAPS caps;
        if (!buffer)
            return DSERR_INVALIDPARAM;
        if (original->GetCaps(&caps); caps.dwFlags & DSBCAPS_LOCHARDWARE && !HasHardware())
            return DSERR_OUTOFRESOURCES;
        *duplicate = new Buffer(*buffer);
        return DS_OK;
    }

    HRESULT GetCaps(DSCAPS* caps) override { return caps->dwSize == sizeof *caps ? DS_OK : DSERR_INVALIDPARAM; }
    HRESULT SetCooperativeLevel(HWND window, DWORD) override { return window ? DS_OK : DSERR_INVALIDPARAM; }
    HRESULT GetSpeakerConfig(DWORD* config) override
    {
        *config = DSSPEAKER_STEREO;
        return DS_OK;
    }
    HRESULT SetSpeakerConfig(DWORD) override { return DS_OK; }     // it stays stereo

private:
    bool HasHardware() const
    {
        const std::lock_guard lock(m_world->lock);
        return m_world->hardwareBuffers < HARDWARE_BUFFERS;
    }

    const std::shared_ptr<World> m_world;
};

GUID DeviceId(size_t index)
{
    return {0xDE, 0, static_cast<uint16_t>(2 + index), {}};
}
}

HRESULT DirectSoundCreate8(const GUID* device, IDirectSound8** directSound, void*)
{
    *directSound = nullptr;
    if (const HRESULT fault = WinTakeSoundFault(SoundCall::OPEN_DEVICE); FAILED(fault))
        return fault;
    std::shared_ptr<WinOutput> output = device ? nullptr : WinOutput::Open();
    if (!output)
        return DSERR_NODRIVER;
    *directSound = new DirectSound(std::move(output));
    return DS_OK;
}

HRESULT GetDeviceID(const GUID* source, GUID* device)
{
    const std::vector<std::string> names = WinOutput::ListNames();
    const auto found = std::ranges::find(names, WinOutput::DefaultName());
    if (*source != DSDEVID_DefaultPlayback || found == names.end())
        return DSERR_NODRIVER;
    *device = DeviceId(static_cast<size_t>(found - names.begin()));
    return DS_OK;
}

HRESULT DirectSoundEnumerateA(LPDSENUMCALLBACKA callback, void* context)
{
    const std::vector<std::string> names = WinOutput::ListNames();
    if (names.empty() || !callback(nullptr, "Primary Sound Driver", "", context))
        return DS_OK;
    for (size_t i = 0; i < names.size(); ++i)
        if (GUID id = DeviceId(i); !callback(&id, names[i].c_str(), DRIVER_FILE, context))
            break;
    return DS_OK;
}

bool WinGetSoundDriver(const char* module, WinSoundDriver* driver)
{
    const std::shared_ptr<WinOutput> output = std::strcmp(module, DRIVER_FILE) == 0 ? WinOutput::Current() : nullptr;
    if (!output)
        return false;
    *driver = {};
    std::snprintf(driver->company, sizeof driver->company, "%s", output->Vendor().c_str());
    unsigned major = 0, minor = 0, revision = 0;
    std::sscanf(output->Version().c_str(), "%*s ALSOFT %u.%u.%u", &major, &minor, &revision);
    driver->versionHigh = major << 16 | minor;
    driver->versionLow = revision << 16;
    return true;
}
