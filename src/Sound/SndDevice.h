// The device that the sound system plays on, and what it is given.
//
// There is always one in use: SndDevice itself, which refuses everything, while sound is off. The game thread and the
// decode thread call at the same time. Failures of the platform are answered, never reported.
#pragma once

#include "Base/rtl/RtlMath.h"
#include "Base/rtl/Types.h"
#include "Win/Wave.h"

#include <compare>
#include <optional>
#include <span>
#include <utility>

// How much softer than full, in hundredths of a decibel. Volumes that people set are floats from 0 to 1: only the two
// functions below make one of the other.
struct SndAttenuation
{
    int32_t hundredths = 0;

    auto operator<=>(const SndAttenuation&) const = default;
    friend constexpr SndAttenuation operator+(SndAttenuation a, SndAttenuation b)
    {
        return {a.hundredths + b.hundredths};
    }
};
constexpr SndAttenuation SND_SILENT = {-10000};

SndAttenuation SndVolumeToAttenuation(float volume);     // 0 to 1
float SndAttenuationToVolume(SndAttenuation attenuation);

// What a place sounds like. Levels are hundredths of a decibel, times seconds.
struct SndListenerReverb
{
    int32_t room;
    int32_t roomHF;
    int32_t roomLF;
    float roomRolloffFactor;
    float decayTime;
    float decayHFRatio;
    float decayLFRatio;
    int32_t reflections;
    float reflectionsDelay;
    Vec3 reflectionsPan;
    float echoTime;
    float echoDepth;
    float modulationTime;
    float modulationDepth;
    int32_t reverb;
    float reverbDelay;
    Vec3 reverbPan;
    float environmentDiffusion;
    float airAbsorptionHF;

    bool operator==(const SndListenerReverb&) const = default;
};

// How one sound reaches the listener: what stands between them, and how much of it goes through the room.
struct SndBufferReverb
{
    int32_t direct = 0;
    int32_t directHF = 0;
    int32_t room = 0;
    int32_t roomHF = 0;
    float roomRolloffFactor = 0;
    int32_t obstruction = 0;
    float obstructionLFRatio = 0.25f;
    int32_t occlusion = 0;
    float occlusionLFRatio = 0.25f;
    int32_t exclusion = 0;
    float exclusionLFRatio = 1;
};

enum class SndSpeakers : uint32_t
{
    STEREO,     // or any that isn't listed
    QUADRAPHONIC,
    SURROUND,
    FIVE_POINT_ONE,
    SEVEN_POINT_ONE
};

// How the option for hardware is met, which says where buffers live.
enum class SndMixMode : uint32_t
{
    HARDWARE,
    MIXED,     // the card has few voices
    SOFTWARE
};

struct SndPlayParams;

// One playback buffer, as its device knows it. It counts its references.
struct SndDeviceBuffer;

// Memory of a part of a buffer, in two pieces where it goes on at the buffer's start.
struct SndLockedRange
{
    std::span<uint8_t> first;
    std::span<uint8_t> second;

    explicit operator bool() const { return first.data(); }
};

class SndDevice
{
public:
    constexpr SndDevice() = default;
    SndDevice(const SndDevice&) = delete;
    SndDevice& operator=(const SndDevice&) = delete;

    // The flags choose what can be changed later. Only sounds of one channel can have a place. Without data the buffer is
    // silent. Null when it can't be made.
    virtual void AddRef(SndDeviceBuffer*) {}
    virtual SndDeviceBuffer* CreateSound(uint32_t /*flags*/, const WAVEFORMATEX&, uint32_t /*bytes*/,
                                         const void* /*data*/)
    {
        return nullptr;
    }
    virtual void Shutdown() {}
    virtual SndDeviceBuffer* DsDup(SndDeviceBuffer*) { return nullptr; }     // plays the same data by itself
    virtual bool HasFailed() { return false; }                               // nothing plays any more
    virtual bool MustReinit() { return false; }     // since its output is gone; or that is back
    virtual uint32_t GetHwBufferCount() { return 0; }
    virtual const char* GetDeviceName() { return "Unknown Device"; }
    virtual uint32_t GetEaxLevel() { return 0; }
    virtual uint32_t GetHw2dChannels() { return 0; }
    virtual uint32_t GetHw3dChannels() { return 0; }
    virtual std::optional<uint32_t> GetPlayCursor(SndDeviceBuffer*) { return std::nullopt; }     // in bytes
    virtual SndSpeakers GetSpeakerConfig() { return SndSpeakers::STEREO; }
    virtual const char* GetVendorName() { return "Unknown Vendor"; }
    virtual bool Init() { return false; }
    virtual SndLockedRange DsLock(SndDeviceBuffer*, uint32_t /*offset*/, uint32_t /*bytes*/) { return {}; }
    virtual void DsPlay(const SndPlayParams&, const WAVEFORMATEX&, SndDeviceBuffer*) {}
    virtual bool IsPlaying(SndDeviceBuffer*) { return false; }
    virtual void Release(SndDeviceBuffer*) {}     // the last one stops it
    virtual void SetMaxEaxLevel(uint32_t) {}
    virtual void SetMaxHwBuffers(uint32_t) {}     // of those that DsDup makes
    virtual void SetForceStereo(bool) {}          // before Init
    virtual void Set3dParams(float /*rolloff*/, float /*least*/, float /*most*/, float /*distance*/) {}
    virtual void ClearFailed() {}
    virtual void EndLoop(SndDeviceBuffer*) {}     // plays on to its end
    virtual void Update() {}
    virtual void SetFrequency(SndDeviceBuffer*, uint32_t /*samplesPerSecond*/) {}
    // Carries out all moves since the last one.
    virtual void UpdateListener(const Vec3& /*position*/, const Vec3& /*forward*/) {}
    virtual void SetListenerReverb(const SndListenerReverb&) {}
    virtual void SetPan(SndDeviceBuffer*, float) {}
    virtual void SetPosition(SndDeviceBuffer*, const Vec3&) {}     // counts from the next UpdateListener on
    virtual void SetBufferReverb(SndDeviceBuffer*, const SndBufferReverb&) {}
    virtual void SetVolume(SndDeviceBuffer*, SndAttenuation) {}
    virtual void DsUnlock(SndDeviceBuffer*, const SndLockedRange&) {}

protected:
    ~SndDevice() = default;
};

SndDevice* SndGetDevice();     // never null

// The devices there are. Each is one object.
extern SndDevice& g_sndFModDevice;
extern SndDevice& g_sndDsDevice;
extern SndDevice& g_sndMuteDevice;

// A reference to a buffer of the device in use. It may outlast the device.
class SndBufferRef
{
public:
    SndBufferRef() = default;
    explicit SndBufferRef(SndDeviceBuffer* owned) : m_device(SndGetDevice()), m_buffer(owned) {}     // takes it over
    SndBufferRef(const SndBufferRef& other) : m_device(other.m_device), m_buffer(other.m_buffer)
    {
        if (m_buffer)
            m_device->AddRef(m_buffer);
    }
    SndBufferRef(SndBufferRef&& other) noexcept
        : m_device(other.m_device), m_buffer(std::exchange(other.m_buffer, nullptr))
    {
    }
    SndBufferRef& operator=(SndBufferRef other) noexcept
    {
        std::swap(m_device, other.m_device);
        std::swap(m_buffer, other.m_buffer);
        return *this;
    }
    ~SndBufferRef()
    {
        if (m_buffer)
            m_device->Release(m_buffer);
    }

    SndDeviceBuffer* Get() const { return m_buffer; }
    explicit operator bool() const { return m_buffer; }

private:
    SndDevice* m_device = nullptr;
    SndDeviceBuffer* m_buffer = nullptr;
};
