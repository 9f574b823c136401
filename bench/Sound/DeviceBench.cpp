#include "Support/Figure.h"

#include "Sound/SndInt.h"
#include "Win/SoundCapture.h"

#include <AL/al.h>
#include <AL/alc.h>
#define AL_ALEXT_PROTOTYPES
#include <AL/alext.h>
#include <array>
#include <cmath>

namespace
{
constexpr uint32_t RATE = 44100;
constexpr uint32_t FRAME = RATE / 60;
constexpr size_t VOICES = 92;     // as many as the best quality plays

std::vector<int16_t> MakeTone()
{
    std::vector<int16_t> tone(RATE / 2);
    for (size_t i = 0; i < tone.size(); ++i)
        tone[i] = static_cast<int16_t>(300 * std::sin(static_cast<float>(i) * 0.05f));
    return tone;
}
const std::vector<int16_t> TONE = MakeTone();
constexpr WAVEFORMATEX FORMAT = {WAVE_FORMAT_PCM, 1, RATE, 2 * RATE, 2, 16, 0};

Vec3 PlaceOf(size_t voice, uint32_t frame)
{
    const float angle = static_cast<float>(voice) + static_cast<float>(frame) * 0.01f;
    return {100 * std::sin(angle), 100 * std::cos(angle), 0};
}

// The same by OpenAL alone.
class Rival
{
public:
    Rival()
    {
        const ALCint attributes[] = {ALC_HRTF_SOFT,
                                     0,
                                     ALC_OUTPUT_LIMITER_SOFT,
                                     0,
                                     ALC_MONO_SOURCES,
                                     1024,
                                     ALC_FREQUENCY,
                                     RATE,
                                     ALC_FORMAT_CHANNELS_SOFT,
                                     ALC_STEREO_SOFT,
                                     ALC_FORMAT_TYPE_SOFT,
                                     ALC_FLOAT_SOFT,
                                     0};
        m_device = alcLoopbackOpenDeviceSOFT(nullptr);
        m_context = alcCreateContext(m_device, attributes);
        alcMakeContextCurrent(m_context);
        alGenBuffers(1, &m_buffer);
        alBufferData(m_buffer, AL_FORMAT_MONO16, TONE.data(), static_cast<ALsizei>(TONE.size() * 2), RATE);
        alGenSources(VOICES, m_sources.data());
        for (const ALuint source : m_sources)
        {
            alSourcei(source, AL_BUFFER, static_cast<ALint>(m_buffer));
            alSourcei(source, AL_LOOPING, 1);
            alSourcePlay(source);
        }
    }
    ~Rival()
    {
        alcMakeContextCurrent(m_context);
        alDeleteSources(VOICES, m_sources.data());
        alDeleteBuffers(1, &m_buffer);
        alcMakeContextCurrent(nullptr);
        alcDestroyContext(m_context);
        alcCloseDevice(m_device);
    }

    void Frame()
    {
        constexpr ALfloat FACING[] = {0, 1, 0, 0, 0, 1};
        alcMakeContextCurrent(m_context);
        for (size_t i = 0; i < VOICES; ++i)
        {
            const Vec3 place = PlaceOf(i, m_frame);
            alSource3f(m_sources[i], AL_POSITION, place.x, place.y, -place.z);
        }
        alListener3f(AL_POSITION, 0, 0, 0);
        alListenerfv(AL_ORIENTATION, FACING);
        std::vector<float> heard(2 * FRAME);
        alcRenderSamplesSOFT(m_device, heard.data(), FRAME);
        Keep(heard[100]);
        ++m_frame;
    }

private:
    ALCdevice* m_device;
    ALCcontext* m_context;
    ALuint m_buffer = 0;
    std::array<ALuint, VOICES> m_sources = {};
    uint32_t m_frame = 0;
};
}

BENCH(PlacedVoices)
{
    SoundCaptureStart(RATE);
    SndSetWindow(reinterpret_cast<HWND>(uintptr_t{1}));
    SndDevice& device = g_sndFModDevice;
    SndSetDevice(&device);
    Require(device.Init(), "there is no sound");
    {
        std::vector<SndBufferRef> voices;
        const SndBufferRef tone(
            device.CreateSound(SND_LOOP | SND_PLACED, FORMAT, static_cast<uint32_t>(TONE.size() * 2), TONE.data()));
        for (size_t i = 0; i < VOICES; ++i)
        {
            voices.emplace_back(device.DsDup(tone.Get()));
            device.DsPlay({.flags = SND_LOOP | SND_PLACED}, FORMAT, voices.back().Get());
            Require(device.IsPlaying(voices.back().Get()), "a voice doesn't play");
        }
        Rival rival;
        uint32_t frame = 0;
        constexpr int ROUNDS = 25;     // nearly all of it is OpenAL's own work, so little things show
        const auto ours = [&]
        {
            for (size_t i = 0; i < VOICES; ++i)
                device.SetPosition(voices[i].Get(), PlaceOf(i, frame));
            device.UpdateListener({}, {0, 1, 0});
            device.Update();
            Keep(SoundCaptureRead(FRAME)[100]);
            ++frame;
        };
        CompareSpeed<ProcessorClock>(
            "92 voices with a place, against OpenAL alone", 0.91, ours, [&] { rival.Frame(); }, ROUNDS);
    }
    device.Shutdown();
    SndSetDevice(nullptr);
    SoundCaptureEnd();
}
