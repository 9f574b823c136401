// A device that plays nothing and notes what it is told.
//
//     DeviceRecorder device;     // outlasts the system
//     SoundSystem system(MainSoundDevice::MUTE);
//     SndSetDevice(&device);
#pragma once

#include "Sound/SndInt.h"

#include <algorithm>
#include <memory>
#include <string_view>
#include <vector>

class DeviceRecorder final : public SndDevice
{
public:
    // One voice that was played. It plays until the test ends it, or its last reference goes.
    struct Voice
    {
        uint32_t references = 1;
        WAVEFORMATEX format = {};
        uint32_t plays = 0;
        bool isPlaying = false;
        SndAttenuation volume;
        float pan = 0;
        uint32_t frequency = 0;
        Vec3 position;
        SndBufferReverb reverb;
        std::vector<uint8_t> data = {};     // of a stream
        size_t recording = 0;               // of others: the same for those with the same samples
    };

    // Those that play now, in the order in which they were made.
    std::vector<Voice*> Playing() const
    {
        std::vector<Voice*> playing;
        for (const auto& voice : m_voices)
            if (voice->isPlaying)
                playing.push_back(voice.get());
        return playing;
    }

    void AddRef(SndDeviceBuffer* buffer) override { ++Real(buffer).references; }
    void Release(SndDeviceBuffer* buffer) override
    {
        Voice& voice = Real(buffer);
        voice.isPlaying = voice.isPlaying && --voice.references;
    }
    SndDeviceBuffer* CreateSound(uint32_t, const WAVEFORMATEX& format, uint32_t bytes, const void* data) override
    {
        decoded += data != nullptr;
        m_voices.push_back(std::make_unique<Voice>(Voice{.format = format}));
        if (data)
            m_voices.back()->recording = std::hash<std::string_view>()({static_cast<const char*>(data), bytes});
        else
            m_voices.back()->data.resize(bytes);
        return reinterpret_cast<SndDeviceBuffer*>(m_voices.back().get());
    }
    SndDeviceBuffer* DsDup(SndDeviceBuffer* buffer) override
    {
        if (!canDuplicate)
            return nullptr;
        SndDeviceBuffer* copy = CreateSound(0, Real(buffer).format, 0, nullptr);
        Real(copy).recording = Real(buffer).recording;
        return copy;
    }
    SndLockedRange DsLock(SndDeviceBuffer* buffer, uint32_t offset, uint32_t bytes) override
    {
        const std::span<uint8_t> data = Real(buffer).data;
        const uint32_t first = std::min(bytes, static_cast<uint32_t>(data.size()) - offset);
        return {data.subspan(offset, first), data.first(bytes - first)};
    }
    void DsPlay(const SndPlayParams& params, const WAVEFORMATEX&, SndDeviceBuffer* buffer) override
    {
        Voice& voice = Real(buffer);
        voice.isPlaying = hasFreeChannels;
        ++voice.plays;
        voice.volume = params.effectiveVolume;
        voice.pan = params.pan;
        voice.position = params.position;
    }
    bool IsPlaying(SndDeviceBuffer* buffer) override { return Real(buffer).isPlaying; }
    void SetVolume(SndDeviceBuffer* buffer, SndAttenuation volume) override { Real(buffer).volume = volume; }
    void SetPan(SndDeviceBuffer* buffer, float pan) override { Real(buffer).pan = pan; }
    void SetFrequency(SndDeviceBuffer* buffer, uint32_t frequency) override { Real(buffer).frequency = frequency; }
    void SetPosition(SndDeviceBuffer* buffer, const Vec3& position) override { Real(buffer).position = position; }
    void SetBufferReverb(SndDeviceBuffer* buffer, const SndBufferReverb& reverb) override
    {
        Real(buffer).reverb = reverb;
    }
    void UpdateListener(const Vec3& newPosition, const Vec3& newForward) override
    {
        position = newPosition;
        forward = newForward;
    }
    void SetListenerReverb(const SndListenerReverb& reverb) override { reverbs.push_back(reverb); }
    bool HasFailed() override { return hasFailed; }

    Vec3 position;
    Vec3 forward;
    std::vector<SndListenerReverb> reverbs;
    bool hasFailed = false;
    bool canDuplicate = true;
    bool hasFreeChannels = true;
    uint32_t decoded = 0;     // files

private:
    static Voice& Real(SndDeviceBuffer* buffer) { return *reinterpret_cast<Voice*>(buffer); }

    std::vector<std::unique_ptr<Voice>> m_voices;
};
