// What both faces of the platform's sound stand on: one output, memory with samples, and voices that play them.
//
// Any thread may call: everything takes one lock, since OpenAL has one error word and one current context for all of
// them. Positions are left-handed. Objects keep their output open.
#pragma once

#include "Win/DirectSound.h"
#include "Win/SoundCapture.h"

#include <memory>
#include <mutex>
#include <span>
#include <string>
#include <vector>

struct ALCdevice_struct;
struct ALCcontext_struct;
using AlName = unsigned;     // of an object of OpenAL; 0 for none

struct WinVector
{
    float x = 0, y = 0, z = 0;
};

// From hundredths of a decibel.
float WinLevelToGain(float level);

class WinOutput
{
public:
    // The one that is open, or a new one; null when the system has none.
    static std::shared_ptr<WinOutput> Open();
    static std::shared_ptr<WinOutput> Current();     // null when none is open
    ~WinOutput();
    WinOutput(const WinOutput&) = delete;
    WinOutput& operator=(const WinOutput&) = delete;

    bool IsConnected() const;     // false once the device is gone
    std::string Vendor() const;
    std::string Version() const;

    // The devices that could be opened, and the one that is.
    static std::vector<std::string> ListNames();
    static std::string DefaultName();

    void SetListener(const WinVector& position, const WinVector& forward, const WinVector& up);
    void SetRolloff(float factor);
    void SetMetresPerUnit(float metres);
    void SetReverb(const EaxListener3& reverb);

    // While it lives, what is set waits, to be heard at once.
    class Together
    {
    public:
        explicit Together(WinOutput& output);
        ~Together();
        Together(const Together&) = delete;

    private:
        WinOutput& m_output;
    };

    // Where outputs play that are opened from now on: into memory, with that many frames a second; with 0 to the system.
    static void Capture(uint32_t rate);
    static std::vector<float> Render(uint32_t frames);

private:
    friend class WinSamples;
    friend class WinVoice;
    class Use;

    WinOutput() = default;
    bool OpenDevice();
    bool TakeSources(AlName* sources, size_t count);

    ALCdevice_struct* m_device = nullptr;
    ALCcontext_struct* m_context = nullptr;
    bool m_isCapture = false;
    std::vector<AlName> m_freeSources;
    std::vector<class WinVoice*> m_voices;     // those with sources
    float m_rolloff = 1;
    AlName m_filter = 0;
    AlName m_effect = 0;
    AlName m_slot = 0;     // 0 until a reverb is set
};

// Samples of 16 bits. What is written is heard also while they play.
class WinSamples
{
public:
    // Null for a format that can't be played, or without memory. They are silent at first.
    static std::shared_ptr<WinSamples> Create(const std::shared_ptr<WinOutput>& output, uint32_t channels,
                                              uint32_t rate, uint32_t bytes);
    ~WinSamples();
    WinSamples(const WinSamples&) = delete;
    WinSamples& operator=(const WinSamples&) = delete;

    uint32_t Channels() const { return m_channels; }
    uint32_t Rate() const { return m_rate; }
    uint32_t Bytes() const { return m_frames * FrameSize(); }

    // A range of whole frames, in two parts where it goes on at the start. One at a time.
    bool Lock(uint32_t offset, uint32_t bytes, void** first, uint32_t* firstBytes, void** second,
              uint32_t* secondBytes);
    bool Unlock();

private:
    friend class WinVoice;

    explicit WinSamples(const std::shared_ptr<WinOutput>& output) : m_output(output) {}
    uint32_t FrameSize() const { return m_channels * 2; }

    const std::shared_ptr<WinOutput> m_output;
    uint32_t m_channels = 0;
    uint32_t m_rate = 0;
    uint32_t m_frames = 0;

    // OpenAL plays each channel from a buffer of its own, so that each side has its volume.
    AlName m_buffers[2] = {};
    int16_t* m_memory[2] = {};

    // What is locked, with both channels in turn.
    std::vector<int16_t> m_locked;
    uint32_t m_lockedFrom = 0;
    uint32_t m_lockedFrames = 0;
};

class WinVoice
{
public:
    // With a place it is heard from there, and needs samples of one channel.
    WinVoice(std::shared_ptr<WinSamples> samples, bool hasPlace);
    WinVoice(const WinVoice& other);     // with its settings; it doesn't play
    ~WinVoice();
    WinVoice& operator=(const WinVoice&) = delete;

    const std::shared_ptr<WinSamples>& Samples() const { return m_samples; }
    bool HasPlace() const { return m_hasPlace; }

    // From the start. One that plays only gets the looping. False when too many voices play.
    bool Play(bool looping);
    void Stop();
    void SetPaused(bool paused);
    bool IsPlaying() const;        // also while it is paused
    uint32_t Position() const;     // in bytes; 0 when it doesn't play
    void SetLooping(bool looping);

    void SetGain(float gain);
    void SetSides(float left, float right);     // without a place
    void SetFrequency(float frequency);

    // Softer and softer between the two distances.
    void SetDistances(float least, float most);
    void SetPosition(const WinVector& position);

    // What comes straight to the listener, or through the room: how much, and how much of its treble.
    struct Path
    {
        float gain = 1;
        float treble = 1;

        bool operator==(const Path&) const = default;
    };
    void SetPaths(const Path& straight, const Path& room);

private:
    friend class WinOutput;

    void SetAll();
    void SetPathsOfSources();
    void GiveBackSources();

    const std::shared_ptr<WinSamples> m_samples;
    WinOutput& m_output;
    const bool m_hasPlace;
    AlName m_names[2] = {};
    std::span<const AlName> m_sources;     // one with a place, else one for each side; none while it doesn't play
    bool m_looping = false;
    float m_gain = 1;
    float m_sides[2] = {1, 1};
    float m_frequency;
    float m_least = 1;
    float m_most = 1e9f;
    WinVector m_position;
    Path m_straight;
    Path m_room = {.gain = 0};
};

// The asking side of SoundFailNext: DS_OK when the call is to succeed.
HRESULT WinTakeSoundFault(SoundCall call);
