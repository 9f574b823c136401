// Plays through DirectSound: the device for cards that mix sounds with a place by themselves, and for reverb.
#include "Base/Error/EdError.h"
#include "Base/rtl/Log.h"
#include "Sound/SndInt.h"
#include "Win/DirectSound.h"
#include "Win/Library.h"

#include <atomic>
#include <cstring>

namespace
{
constexpr float METRES_PER_UNIT = 0.0254f;     // an inch
constexpr Vec3 UP = {0, 0, -1};
constexpr uint32_t MOST_HARDWARE_BUFFERS = 256;
constexpr size_t NAME_SIZE = 48;

// The best way to place sounds that the platform has.
constexpr GUID BEST_ALGORITHM = {0, 0, 0, {0, 0, 0, 0xC0, 0, 0, 0, 0}};

// Buffers that only try out what the card can do.
constexpr WAVEFORMATEX PROBE_FORMAT = {.wFormatTag = WAVE_FORMAT_PCM,
                                       .nChannels = 1,
                                       .nSamplesPerSec = 44100,
                                       .nAvgBytesPerSec = 88200,
                                       .nBlockAlign = 2,
                                       .wBitsPerSample = 16};
constexpr DWORD PROBE_BYTES = 16;

// The platform's objects; the last one made is released first.
struct Objects
{
    HMODULE library = nullptr;
    Com<IDirectSound8> directSound;
    Com<IDirectSoundBuffer> primary;
    Com<IDirectSound3DListener> listener;     // none when the platform can't place sounds
    Com<IKsPropertySet> reverb;               // none without reverb
    Com<IDirectSoundBuffer> probe;            // which the reverb belongs to
};

struct State
{
    Objects objects;
    DWORD descSize = DSBUFFERDESC_SIZE;     // which the platform takes
    uint32_t plainVoices = 0;
    uint32_t placedVoices = 0;
    SndSpeakers speakers = SndSpeakers::STEREO;
    uint32_t foundEaxLevel = 0;
    uint32_t eaxLevel = 0;     // in use
    uint32_t maxEaxLevel = 5;
    uint32_t maxHardwareBuffers = MOST_HARDWARE_BUFFERS;
    bool forceStereo = false;
    float least = 0.15f;     // of the distance, up to which a sound is at full volume
    float most = 15;
    float distance = 600;
    float rolloff = 1;
    uint32_t crashedCommits = 0;
    bool hasReported = false;
    uint32_t devices = 0;
    char deviceName[NAME_SIZE] = "Unknown Device";
    char vendorName[NAME_SIZE] = "Unknown Vendor";
};
constinit State s_state;

// The decode thread writes these too.
constinit std::atomic<bool> s_hasCrashed = false;
constinit std::atomic<bool> s_hasLostOutput = false;
constinit std::atomic<uint32_t> s_hardwareBuffers = 0;

IDirectSoundBuffer* Real(SndDeviceBuffer* buffer)
{
    return reinterpret_cast<IDirectSoundBuffer*>(buffer);
}

// Without its output nothing that was made plays any more: a headset may be off, or the driver be a new one.
HRESULT NoteFailure(HRESULT result)
{
    if (result == DSERR_NODRIVER || result == DSERR_BUFFERLOST)
        s_hasLostOutput = true;
    return result;
}

template <typename Interface>
Com<Interface> Query(IDirectSoundBuffer& buffer, const GUID& interfaceId)
{
    void* found = nullptr;
    return Com<Interface>(SUCCEEDED(buffer.QueryInterface(interfaceId, &found)) ? static_cast<Interface*>(found)
                                                                                : nullptr);
}

template <typename Proc>
Proc FindFunction(const char* name, Proc)
{
    return reinterpret_cast<Proc>(GetProcAddress(s_state.objects.library, name));
}
#define DS_FUNCTION(name) FindFunction(#name, &name)

DSBUFFERDESC MakeDesc(DWORD flags, DWORD bytes, const WAVEFORMATEX& format)
{
    return {.dwSize = s_state.descSize,
            .dwFlags = flags,
            .dwBufferBytes = bytes,
            .lpwfxFormat = const_cast<WAVEFORMATEX*>(&format)};
}

HRESULT CreateBuffer(const DSBUFFERDESC& desc, Com<IDirectSoundBuffer>& buffer)
{
    IDirectSoundBuffer* created = nullptr;
    const HRESULT result = s_state.objects.directSound->CreateSoundBuffer(&desc, &created, nullptr);
    buffer.reset(created);
    return result;
}

// ---- Start ----------------------------------------------------------------------------------------------------------

SndSpeakers ToSpeakers(DWORD config)
{
    switch (config & 0xFF)
    {
    case DSSPEAKER_QUAD:
        return SndSpeakers::QUADRAPHONIC;
    case DSSPEAKER_SURROUND:
        return SndSpeakers::SURROUND;
    case DSSPEAKER_5POINT1:
        return SndSpeakers::FIVE_POINT_ONE;
    case DSSPEAKER_7POINT1:
        return SndSpeakers::SEVEN_POINT_ONE;
    default:
        return SndSpeakers::STEREO;
    }
}

// Old platforms take only the shorter description, and then for all buffers.
bool CreatePrimary(DWORD flags)
{
    DSBUFFERDESC desc = {.dwSize = s_state.descSize, .dwFlags = flags};
    if (SUCCEEDED(CreateBuffer(desc, s_state.objects.primary)))
        return true;
    desc.dwSize = DSBUFFERDESC1_SIZE;
    if (FAILED(CreateBuffer(desc, s_state.objects.primary)))
        return false;
    s_state.descSize = DSBUFFERDESC1_SIZE;
    return true;
}

uint32_t CountHardwareVoices(DWORD control)
{
    const DSBUFFERDESC desc = MakeDesc(DSBCAPS_LOCHARDWARE | DSBCAPS_CTRLFREQUENCY | DSBCAPS_CTRLVOLUME |
                                           DSBCAPS_GETCURRENTPOSITION2 | control,
                                       PROBE_BYTES, PROBE_FORMAT);
    Array<Com<IDirectSoundBuffer>> buffers;
    Com<IDirectSoundBuffer> buffer;
    while (buffers.Count() < MOST_HARDWARE_BUFFERS && SUCCEEDED(CreateBuffer(desc, buffer)))
        buffers.Append(std::move(buffer));
    return static_cast<uint32_t>(buffers.Count());
}

void CreateReverbProbe()
{
    DSBUFFERDESC desc = MakeDesc(DSBCAPS_LOCHARDWARE | DSBCAPS_CTRL3D, PROBE_BYTES, PROBE_FORMAT);
    desc.dwSize = DSBUFFERDESC_SIZE;
    if (FAILED(CreateBuffer(desc, s_state.objects.probe)))
        return;
    s_state.objects.reverb = Query<IKsPropertySet>(*s_state.objects.probe, IID_IKsPropertySet);
    if (!s_state.objects.reverb)
        s_state.objects.probe.reset();
}

bool HasProperties(std::span<const GUID> sets, ULONG property)
{
    constexpr ULONG BOTH = KSPROPERTY_SUPPORT_GET | KSPROPERTY_SUPPORT_SET;
    for (const GUID& set : sets)
        if (ULONG support = 0;
            FAILED(s_state.objects.reverb->QuerySupport(set, property, &support)) || (support & BOTH) != BOTH)
            return false;
    return true;
}

uint32_t FindEaxLevel()
{
    constexpr GUID LISTENER_AND_BUFFER_2[] = {EAX20_LISTENER, EAX20_BUFFER};
    constexpr GUID LISTENER_AND_BUFFER_3[] = {EAX30_LISTENER, EAX30_BUFFER};
    constexpr GUID CONTEXT_AND_SOURCE_4[] = {EAX40_CONTEXT, EAX40_SOURCE};
    constexpr GUID CONTEXT_AND_SOURCE_5[] = {EAX50_CONTEXT, EAX50_SOURCE};
    if (!s_state.objects.reverb)
        return 0;
    if (s_state.maxEaxLevel >= 5 && HasProperties(CONTEXT_AND_SOURCE_5, EAX_ALL_PARAMETERS) &&
        HasProperties(EAX50_SLOTS, EAX_SLOT_PARAMETERS))
        return 5;
    if (s_state.maxEaxLevel >= 4 && HasProperties(CONTEXT_AND_SOURCE_4, EAX_ALL_PARAMETERS) &&
        HasProperties(EAX40_SLOTS, EAX_SLOT_PARAMETERS))
        return 4;
    if (s_state.maxEaxLevel >= 3 && HasProperties(LISTENER_AND_BUFFER_3, EAX_ALL_PARAMETERS))
        return 3;
    return HasProperties(LISTENER_AND_BUFFER_2, EAX_ALL_PARAMETERS) ? 2 : 0;
}

// Lists the outputs for crash reports, and keeps the names of the one that is used.
struct Listing
{
    GUID standard;
    char text[512];
};
BOOL ListDevice(GUID* device, const char* description, const char* module, void* context)
{
    if (!device || !description || !module || !context)
        return TRUE;
    ++s_state.devices;
    Listing& listing = *static_cast<Listing*>(context);
    WinSoundDriver driver;
    if (*device != listing.standard || !WinGetSoundDriver(module, &driver))
        return TRUE;
    StrCopyA(s_state.deviceName, description, NAME_SIZE);
    const size_t length =
        StrPrintfA(listing.text, sizeof listing.text,
                   "Description  = %s\r\nModule       = %s\r\nVersion (MS) = 0x%08x\r\nVersion (LS) = 0x%08x\r\n",
                   description, module, driver.versionHigh, driver.versionLow);
    if (driver.company[0])
    {
        StrPrintfA(listing.text + length, sizeof listing.text - length, "Company      = %s\r\n", driver.company);
        StrCopyA(s_state.vendorName, driver.company, NAME_SIZE);
    }
    return TRUE;
}

void Report()
{
    const auto enumerate = DS_FUNCTION(DirectSoundEnumerateA);
    const auto getDeviceId = DS_FUNCTION(GetDeviceID);
    if (!enumerate)
        return;
    Listing listing = {};
    if (getDeviceId)
        getDeviceId(&DSDEVID_DefaultPlayback, &listing.standard);
    if (SUCCEEDED(enumerate(ListDevice, &listing)))
        SndReportDevice(listing.text, s_state.foundEaxLevel, s_state.devices);
}

bool Start()
{
    Objects& objects = s_state.objects;
    const HWND window = SndGetWindow();
    s_hardwareBuffers = 0;
    s_state.devices = 0;
    objects.library = window ? LoadLibraryA("dsound.dll") : nullptr;
    const auto create = DS_FUNCTION(DirectSoundCreate8);
    IDirectSound8* created = nullptr;
    if (!create || FAILED(create(nullptr, &created, nullptr)))
        return false;
    objects.directSound.reset(created);

    s_state.descSize = DSBUFFERDESC_SIZE;
    DWORD speakers = 0;
    objects.directSound->GetSpeakerConfig(&speakers);
    s_state.speakers = ToSpeakers(speakers);
    if (s_state.forceStereo)
        objects.directSound->SetSpeakerConfig(DSSPEAKER_STEREO);
    const bool hasPriority = SUCCEEDED(objects.directSound->SetCooperativeLevel(window, DSSCL_PRIORITY));
    if (!hasPriority)
        objects.directSound->SetCooperativeLevel(window, DSSCL_NORMAL);

    if (CreatePrimary(DSBCAPS_PRIMARYBUFFER | DSBCAPS_CTRL3D))
        objects.listener = Query<IDirectSound3DListener>(*objects.primary, IID_IDirectSound3DListener);
    else if (!CreatePrimary(DSBCAPS_PRIMARYBUFFER))
        return false;
    if (objects.listener)
    {
        objects.listener->SetDistanceFactor(METRES_PER_UNIT, DS3D_DEFERRED);
        objects.listener->SetRolloffFactor(s_state.rolloff, DS3D_DEFERRED);
    }
    if (hasPriority)
    {
        constexpr WAVEFORMATEX STEREO = {.wFormatTag = WAVE_FORMAT_PCM,
                                         .nChannels = 2,
                                         .nSamplesPerSec = 44100,
                                         .nAvgBytesPerSec = 176400,
                                         .nBlockAlign = 4,
                                         .wBitsPerSample = 16};
        objects.primary->SetFormat(&STEREO);
    }
    objects.primary->Play(0, 0, DSBPLAY_LOOPING);

    s_state.placedVoices = CountHardwareVoices(DSBCAPS_CTRL3D);
    s_state.plainVoices = CountHardwareVoices(DSBCAPS_CTRLPAN);
    CreateReverbProbe();
    s_state.foundEaxLevel = FindEaxLevel();
    if (!std::exchange(s_state.hasReported, true))
        Report();

    // Newer ones are driven like the third.
    s_state.eaxLevel = std::min({s_state.foundEaxLevel, s_state.maxEaxLevel, 3u});
    return true;
}

// A driver that crashed must not be called again, not even to release something.
void ForgetObjects()
{
    Objects& objects = s_state.objects;
    (void)objects.probe.release();
    (void)objects.reverb.release();
    (void)objects.listener.release();
    (void)objects.primary.release();
    (void)objects.directSound.release();
    objects.library = nullptr;
}

// ---- Buffers --------------------------------------------------------------------------------------------------------

struct Lock
{
    Lock(IDirectSoundBuffer& locked, DWORD offset, DWORD bytes) : buffer(&locked)
    {
        result = buffer->Lock(offset, bytes, &first, &firstBytes, &second, &secondBytes, 0);
    }
    HRESULT Unlock() { return buffer->Unlock(first, firstBytes, second, secondBytes); }

    IDirectSoundBuffer* buffer;
    void* first = nullptr;
    void* second = nullptr;
    DWORD firstBytes = 0;
    DWORD secondBytes = 0;
    HRESULT result;
};

SndDeviceBuffer* HandOut(IDirectSoundBuffer& buffer)
{
    return reinterpret_cast<SndDeviceBuffer*>(Query<IDirectSoundBuffer>(buffer, IID_IDirectSoundBuffer8).release());
}

// A buffer of its own with the same data, in hardware; null when there can't be one.
SndDeviceBuffer* CopyIntoHardware(IDirectSoundBuffer& source, const DSBCAPS& caps)
{
    WAVEFORMATEX format;
    if (FAILED(source.GetFormat(&format, sizeof format, nullptr)))
        return nullptr;
    const DSBUFFERDESC desc =
        MakeDesc((caps.dwFlags & ~DSBCAPS_LOCSOFTWARE) | DSBCAPS_LOCHARDWARE, caps.dwBufferBytes, format);
    Com<IDirectSoundBuffer> copy;
    if (FAILED(CreateBuffer(desc, copy)))
        return nullptr;

    Lock to(*copy, 0, caps.dwBufferBytes);
    if (FAILED(to.result))
    {
        LogPrint(LOG_DETAIL, "DsDev::DsLock() failed %#x", to.result);
        return nullptr;
    }
    Lock from(source, 0, caps.dwBufferBytes);
    if (FAILED(from.result))
    {
        LogPrint(LOG_DETAIL, "DsDev::DsLock() failed %#x", from.result);
        to.Unlock();
        return nullptr;
    }
    std::memcpy(to.first, from.first, to.firstBytes);
    for (Lock* lock : {&to, &from})
        if (const HRESULT result = lock->Unlock(); FAILED(result))
            LogPrint(LOG_DETAIL, "DsUnlock failed %#x", result);
    ++s_hardwareBuffers;
    return HandOut(*copy);
}

constinit class DsDevice final : public SndDevice
{
public:
    void AddRef(SndDeviceBuffer* buffer) override
    {
        if (ED_CHECK(buffer))
            Real(buffer)->AddRef();
    }

    void Release(SndDeviceBuffer* buffer) override
    {
        DSBCAPS caps = {.dwSize = sizeof caps};
        if (!ED_CHECK(buffer))
            return;
        Real(buffer)->GetCaps(&caps);
        if (Real(buffer)->Release() == 0 && caps.dwFlags & DSBCAPS_LOCHARDWARE)
            --s_hardwareBuffers;
    }

    SndDeviceBuffer* CreateSound(uint32_t flags, const WAVEFORMATEX& format, uint32_t bytes, const void* data) override
    {
        if (!ED_CHECK(s_state.objects.directSound))
            return nullptr;
        const bool isHardware = flags & SND_OWN_DATA && SndGetMixMode() == SndMixMode::HARDWARE;
        DSBUFFERDESC desc = MakeDesc(DSBCAPS_CTRLVOLUME | DSBCAPS_GLOBALFOCUS, bytes, format);
        desc.dwFlags |= isHardware ? DSBCAPS_LOCHARDWARE : DSBCAPS_LOCSOFTWARE;
        desc.dwFlags |= flags & SND_OWN_DATA ? DSBCAPS_GETCURRENTPOSITION2 : 0;
        desc.dwFlags |= flags & SND_PITCH_SET ? DSBCAPS_CTRLFREQUENCY : 0;
        if (isHardware)
            desc.guid3DAlgorithm = BEST_ALGORITHM;
        if (flags & SND_PLACED && format.nChannels == 1 && s_state.objects.listener)
        {
            constexpr int32_t PLAIN_QUALITY = 2;     // and below
            desc.dwFlags |= DSBCAPS_CTRL3D | DSBCAPS_MUTE3DATMAXDISTANCE;
            if (!isHardware)
                desc.guid3DAlgorithm = SndGetQuality() <= PLAIN_QUALITY ? DS3DALG_NO_VIRTUALIZATION : BEST_ALGORITHM;
        }
        else if (flags & SND_PAN_SET)
            desc.dwFlags |= DSBCAPS_CTRLPAN;

        Com<IDirectSoundBuffer> buffer;
        HRESULT result = CreateBuffer(desc, buffer);
        if (FAILED(result) && desc.guid3DAlgorithm == BEST_ALGORITHM)
        {
            desc.guid3DAlgorithm = {};     // some platforms only have their own
            result = CreateBuffer(desc, buffer);
        }
        if (FAILED(NoteFailure(result)))
        {
            LogPrint(LOG_FAILURE, "DsDevice::CreateSound() failed %#x", result);
            return nullptr;
        }
        if (data)
        {
            Lock lock(*buffer, 0, bytes);
            if (FAILED(lock.result))
            {
                LogPrint(LOG_FAILURE, "DsDev::CreateSound() lock failed %#x", lock.result);
                return nullptr;
            }
            std::memcpy(lock.first, data, lock.firstBytes);
            if (result = lock.Unlock(); FAILED(result))
                LogPrint(LOG_DETAIL, "DsDev::CreateSound() unlock failed %#x", result);
        }
        s_hardwareBuffers += isHardware;
        return HandOut(*buffer);
    }

    SndDeviceBuffer* DsDup(SndDeviceBuffer* source) override
    {
        DSBCAPS caps = {.dwSize = sizeof caps};
        if (!ED_CHECK(source) || !ED_CHECK(s_state.objects.directSound) || FAILED(Real(source)->GetCaps(&caps)))
            return nullptr;
        const SndMixMode mode = SndGetMixMode();
        const bool mayCopy =
            mode == SndMixMode::HARDWARE || (mode == SndMixMode::MIXED && caps.dwFlags & DSBCAPS_CTRL3D);
        if (mayCopy && s_hardwareBuffers < s_state.maxHardwareBuffers)
            if (SndDeviceBuffer* copy = CopyIntoHardware(*Real(source), caps))
                return copy;
        if (mode == SndMixMode::HARDWARE)
            return nullptr;
        IDirectSoundBuffer* duplicate = nullptr;
        if (FAILED(NoteFailure(s_state.objects.directSound->DuplicateSoundBuffer(Real(source), &duplicate))))
            return nullptr;
        return HandOut(*Com<IDirectSoundBuffer>(duplicate));
    }

    bool Init() override
    {
        try
        {
            return Start();
        }
        catch (...)
        {
            LogPrint(LOG_FAILURE, "DirectSound initialization exception caught");
            ForgetObjects();
            return false;
        }
    }

    void Shutdown() override
    {
        Objects& objects = s_state.objects;
        objects.probe.reset();
        objects.reverb.reset();
        objects.listener.reset();
        objects.primary.reset();
        objects.directSound.reset();
        if (HMODULE library = std::exchange(objects.library, nullptr))
            FreeLibrary(library);
    }

    bool HasFailed() override { return s_hasCrashed || s_hasLostOutput; }
    bool MustReinit() override { return s_hasLostOutput && !s_hasCrashed; }
    void ClearFailed() override { s_hasCrashed = s_hasLostOutput = false; }
    uint32_t GetHwBufferCount() override { return s_hardwareBuffers; }
    const char* GetDeviceName() override { return s_state.deviceName; }
    const char* GetVendorName() override { return s_state.vendorName; }
    uint32_t GetEaxLevel() override { return s_state.foundEaxLevel; }
    uint32_t GetHw2dChannels() override { return s_state.plainVoices; }
    uint32_t GetHw3dChannels() override { return s_state.placedVoices; }
    SndSpeakers GetSpeakerConfig() override { return s_state.speakers; }
    void SetMaxEaxLevel(uint32_t level) override { s_state.maxEaxLevel = level; }
    void SetMaxHwBuffers(uint32_t count) override { s_state.maxHardwareBuffers = count; }
    void SetForceStereo(bool on) override { s_state.forceStereo = on; }

    SndLockedRange DsLock(SndDeviceBuffer* buffer, uint32_t offset, uint32_t bytes) override
    {
        if (!ED_CHECK(buffer))
            return {};
        Lock lock(*Real(buffer), offset, bytes);
        if (lock.result == DSERR_BUFFERLOST)
        {
            Real(buffer)->Restore();
            lock = Lock(*Real(buffer), offset, bytes);
            NoteFailure(lock.result);
        }
        if (FAILED(lock.result))
            return {};
        return {{static_cast<uint8_t*>(lock.first), lock.firstBytes},
                {static_cast<uint8_t*>(lock.second), lock.secondBytes}};
    }

    void DsUnlock(SndDeviceBuffer* buffer, const SndLockedRange& range) override
    {
        if (ED_CHECK(buffer))
            Real(buffer)->Unlock(range.first.data(), static_cast<DWORD>(range.first.size()), range.second.data(),
                                 static_cast<DWORD>(range.second.size()));
    }

    void DsPlay(const SndPlayParams& params, const WAVEFORMATEX& format, SndDeviceBuffer* buffer) override
    {
        if (!ED_CHECK(buffer))
            return;
        SetVolume(buffer, params.effectiveVolume);
        if (params.flags & SND_PAN_SET)
            SetPan(buffer, params.pan);
        if (params.flags & SND_PITCH_SET)
            SetFrequency(buffer, static_cast<uint32_t>(static_cast<float>(format.nSamplesPerSec) * params.pitch));
        if (!HasFailed() && params.flags & SND_PLACED && s_state.objects.listener)
        {
            const float distance = params.flags & SND_OWN_RANGE ? params.range : s_state.distance;
            if (const auto place = Query<IDirectSound3DBuffer>(*Real(buffer), IID_IDirectSound3DBuffer))
            {
                place->SetMinDistance(s_state.least * distance, DS3D_DEFERRED);
                place->SetMaxDistance(s_state.most * distance, DS3D_DEFERRED);
                place->SetPosition(params.position.x, params.position.y, params.position.z, DS3D_DEFERRED);
            }
        }
        NoteFailure(Real(buffer)->Play(0, 0, params.flags & (SND_LOOPS | SND_OWN_DATA) ? DSBPLAY_LOOPING : 0));
    }

    void EndLoop(SndDeviceBuffer* buffer) override
    {
        if (ED_CHECK(buffer))
            Real(buffer)->Play(0, 0, 0);
    }

    bool IsPlaying(SndDeviceBuffer* buffer) override
    {
        DWORD status = 0;
        return ED_CHECK(buffer) && SUCCEEDED(NoteFailure(Real(buffer)->GetStatus(&status))) &&
               status & DSBSTATUS_PLAYING;
    }

    std::optional<uint32_t> GetPlayCursor(SndDeviceBuffer* buffer) override
    {
        DWORD position = 0;
        if (!ED_CHECK(buffer) || FAILED(Real(buffer)->GetCurrentPosition(&position, nullptr)))
            return std::nullopt;
        return position;
    }

    void SetVolume(SndDeviceBuffer* buffer, SndAttenuation attenuation) override
    {
        if (ED_CHECK(buffer) && ED_CHECK(attenuation <= SndAttenuation()))
            Real(buffer)->SetVolume(std::max(attenuation, SND_SILENT).hundredths);
    }

    void SetPan(SndDeviceBuffer* buffer, float pan) override
    {
        if (ED_CHECK(buffer))
            Real(buffer)->SetPan(static_cast<LONG>(pan * 10000));
    }

    void SetFrequency(SndDeviceBuffer* buffer, uint32_t samplesPerSecond) override
    {
        if (ED_CHECK(buffer))
            Real(buffer)->SetFrequency(samplesPerSecond);
    }

    void SetPosition(SndDeviceBuffer* buffer, const Vec3& position) override
    {
        if (!ED_CHECK(buffer) || !s_state.objects.listener)
            return;
        if (const auto place = Query<IDirectSound3DBuffer>(*Real(buffer), IID_IDirectSound3DBuffer))
            place->SetPosition(position.x, position.y, position.z, DS3D_DEFERRED);
    }

    void Set3dParams(float rolloff, float least, float most, float distance) override
    {
        s_state.rolloff = rolloff;
        s_state.least = least;
        s_state.most = most;
        s_state.distance = distance;
        if (s_state.objects.listener)
            s_state.objects.listener->SetRolloffFactor(rolloff, DS3D_IMMEDIATE);
    }

    void UpdateListener(const Vec3& position, const Vec3& forward) override
    {
        IDirectSound3DListener* listener = s_state.objects.listener.get();
        if (!listener)
            return;
        listener->SetPosition(position.x, position.y, position.z, DS3D_DEFERRED);
        listener->SetOrientation(forward.x, forward.y, forward.z, UP.x, UP.y, UP.z, DS3D_DEFERRED);
        try
        {
            listener->CommitDeferredSettings();
        }
        catch (...)
        {
            LogPrint(LOG_FAILURE, "DirectSound initialization exception caught");
            if (++s_state.crashedCommits < 2)
                return;
            s_hasCrashed = true;
            LogPrint(LOG_FAILURE, "DsDevice::UpdateListener(): Unhandled exception in CommitDeferredSettings().");
        }
    }

    void SetListenerReverb(const SndListenerReverb& reverb) override
    {
        if (!s_state.objects.listener || !s_state.objects.reverb || !s_state.eaxLevel)
            return;
        constexpr float SIZE = 7.5f;
        HRESULT result;
        if (s_state.eaxLevel == 2)
        {
            EaxListener2 record = {.room = reverb.room,
                                   .roomHF = reverb.roomHF,
                                   .roomRolloffFactor = reverb.roomRolloffFactor,
                                   .decayTime = reverb.decayTime,
                                   .decayHFRatio = reverb.decayHFRatio,
                                   .reflections = reverb.reflections,
                                   .reflectionsDelay = reverb.reflectionsDelay,
                                   .reverb = reverb.reverb,
                                   .reverbDelay = reverb.reverbDelay,
                                   .environmentSize = SIZE,
                                   .environmentDiffusion = reverb.environmentDiffusion,
                                   .airAbsorptionHF = reverb.airAbsorptionHF,
                                   .flags = EAX_DECAY_HF_LIMIT};
            result =
                s_state.objects.reverb->Set(EAX20_LISTENER, EAX_ALL_PARAMETERS, nullptr, 0, &record, sizeof record);
        }
        else
        {
            const Vec3& early = reverb.reflectionsPan;
            const Vec3& late = reverb.reverbPan;
            EaxListener3 record = {.environmentSize = SIZE,
                                   .environmentDiffusion = reverb.environmentDiffusion,
                                   .room = reverb.room,
                                   .roomHF = reverb.roomHF,
                                   .roomLF = reverb.roomLF,
                                   .decayTime = reverb.decayTime,
                                   .decayHFRatio = reverb.decayHFRatio,
                                   .decayLFRatio = reverb.decayLFRatio,
                                   .reflections = reverb.reflections,
                                   .reflectionsDelay = reverb.reflectionsDelay,
                                   .reflectionsPan = {early.x, early.y, early.z},
                                   .reverb = reverb.reverb,
                                   .reverbDelay = reverb.reverbDelay,
                                   .reverbPan = {late.x, late.y, late.z},
                                   .echoTime = reverb.echoTime,
                                   .echoDepth = reverb.echoDepth,
                                   .modulationTime = reverb.modulationTime,
                                   .modulationDepth = reverb.modulationDepth,
                                   .airAbsorptionHF = reverb.airAbsorptionHF,
                                   .hfReference = 5000,
                                   .lfReference = 250,
                                   .roomRolloffFactor = reverb.roomRolloffFactor,
                                   .flags = EAX_DECAY_HF_LIMIT};
            result =
                s_state.objects.reverb->Set(EAX30_LISTENER, EAX_ALL_PARAMETERS, nullptr, 0, &record, sizeof record);
        }
        if (FAILED(result))
        {
            s_state.objects.reverb.reset();
            s_state.objects.probe.reset();
            s_state.eaxLevel = 0;
        }
    }

    void SetBufferReverb(SndDeviceBuffer* buffer, const SndBufferReverb& reverb) override
    {
        constexpr DWORD NEEDED = DSBCAPS_CTRL3D | DSBCAPS_LOCHARDWARE;
        constexpr DWORD LEVELS_BY_PLACE = 7;     // the platform lowers them with the distance
        DSBCAPS caps = {.dwSize = sizeof caps};
        if (!buffer || !s_state.eaxLevel || FAILED(Real(buffer)->GetCaps(&caps)) || (caps.dwFlags & NEEDED) != NEEDED)
            return;
        const auto properties = Query<IKsPropertySet>(*Real(buffer), IID_IKsPropertySet);
        if (!properties)
            return;
        if (s_state.eaxLevel == 2)
        {
            EaxBuffer2 record = {.direct = reverb.direct,
                                 .directHF = reverb.directHF,
                                 .room = reverb.room,
                                 .roomHF = reverb.roomHF,
                                 .roomRolloffFactor = reverb.roomRolloffFactor,
                                 .obstruction = reverb.obstruction,
                                 .obstructionLFRatio = reverb.obstructionLFRatio,
                                 .occlusion = reverb.occlusion,
                                 .occlusionLFRatio = reverb.occlusionLFRatio,
                                 .occlusionRoomRatio = 0.5f,
                                 .flags = LEVELS_BY_PLACE};
            properties->Set(EAX20_BUFFER, EAX_ALL_PARAMETERS, nullptr, 0, &record, sizeof record);
        }
        else
        {
            EaxBuffer3 record = {.direct = reverb.direct,
                                 .directHF = reverb.directHF,
                                 .room = reverb.room,
                                 .roomHF = reverb.roomHF,
                                 .obstruction = reverb.obstruction,
                                 .obstructionLFRatio = reverb.obstructionLFRatio,
                                 .occlusion = reverb.occlusion,
                                 .occlusionLFRatio = reverb.occlusionLFRatio,
                                 .occlusionRoomRatio = 1.5f,
                                 .occlusionDirectRatio = 1,
                                 .exclusion = reverb.exclusion,
                                 .exclusionLFRatio = reverb.exclusionLFRatio,
                                 .airAbsorptionFactor = 1,
                                 .flags = LEVELS_BY_PLACE};
            properties->Set(EAX30_BUFFER, EAX_ALL_PARAMETERS, nullptr, 0, &record, sizeof record);
        }
    }
} s_device;
}

constinit SndDevice& g_sndDsDevice = s_device;
