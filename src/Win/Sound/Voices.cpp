#define AL_ALEXT_PROTOTYPES
#include "Win/Sound/Voices.h"

#include "Win/Detach.h"
#include "Win/KernelInt.h"

#include <AL/al.h>
#include <AL/alc.h>
#include <AL/alext.h>
#include <AL/efx.h>
#include <algorithm>
#include <chrono>
#include <cmath>
#include <cstdlib>
#include <dlfcn.h>
#include <filesystem>
#include <fstream>
#include <future>
#include <string_view>
#include <sys/stat.h>
#include <thread>
#include <unistd.h>
#include <utility>

// The library has these, but its headers don't.
extern "C"
{
    void alBufferStorageSOFT(ALuint buffer, ALenum format, const ALvoid* data, ALsizei size, ALsizei rate,
                             ALuint flags);
    void* alMapBufferSOFT(ALuint buffer, ALsizei offset, ALsizei size, ALuint access);
    void alUnmapBufferSOFT(ALuint buffer);
}

namespace
{
constexpr ALCint MOST_SOURCES = 1024;
constexpr ALuint MAP_WHILE_PLAYING = 7;             // to read, to write, and for good
constexpr uint32_t KEPT_LOCK_SAMPLES = 0x10000;     // streams lock again and again: room for as much stays

// What only the sound server can answer. It may hang, and where it has ended, another user of the machine may listen in its place
// and keep silent: so the game waits for it once and not for long, and goes on without sound. What comes late is for whoever asks
// again.
template <typename Answer>
class Question
{
public:
    explicit Question(Answer (*ask)()) : m_ask(ask) {}

    Answer Get()
    {
        if (m_answer.valid() && IsAnswered(0))
            if (Answer late = m_answer.get(); late != Answer())
            {
                m_isLate = false;
                return late;
            }
        if (!m_answer.valid())
        {
            std::packaged_task<Answer()> task(m_ask);
            m_answer = task.get_future();
            if (!WinDetach(std::move(task)))
            {
                m_answer = {};
                return m_ask();
            }
            m_isLate = !IsAnswered(m_isLate ? 0 : LONGEST_MS);
        }
        return m_isLate ? Answer() : m_answer.get();
    }
    bool IsAsked() const { return m_answer.valid(); }     // the answer is still to come, or to be taken

private:
    static constexpr int LONGEST_MS = 2000;

    bool IsAnswered(int milliseconds) const
    {
        return m_answer.wait_for(std::chrono::milliseconds(milliseconds)) == std::future_status::ready;
    }

    Answer (*const m_ask)();
    std::future<Answer> m_answer;
    bool m_isLate = false;
};

struct Device
{
    ALCdevice* device = nullptr;
    ALCcontext* context = nullptr;

    bool operator==(const Device&) const = default;
};

// ALSA tells the terminal in many lines that there is no sound card. Once is enough: the game goes on looking for one.
void SayNothing(const char*, int, const char*, int, const char*, ...)
{
}
void SilenceAlsa()
{
    void* const library = dlopen("libasound.so.2", RTLD_NOW | RTLD_NOLOAD);
    if (void* const set = library ? dlsym(library, "snd_lib_error_set_handler") : nullptr)
        reinterpret_cast<int (*)(decltype(&SayNothing))>(set)(SayNothing);
}

Device OpenDevice(ALCint captureRate)
{
    const bool isCapture = captureRate != 0;
    ALCdevice* const device = isCapture ? alcLoopbackOpenDeviceSOFT(nullptr) : alcOpenDevice(nullptr);
    if (!device)
        SilenceAlsa();
    // Only the last three rows are for a capture.
    const ALCint attributes[] = {ALC_HRTF_SOFT,
                                 ALC_FALSE,
                                 ALC_OUTPUT_LIMITER_SOFT,
                                 ALC_FALSE,
                                 ALC_MONO_SOURCES,
                                 MOST_SOURCES,
                                 isCapture ? ALC_FREQUENCY : 0,
                                 captureRate,
                                 ALC_FORMAT_CHANNELS_SOFT,
                                 ALC_STEREO_SOFT,
                                 ALC_FORMAT_TYPE_SOFT,
                                 ALC_FLOAT_SOFT,
                                 0};
    return {device, device ? alcCreateContext(device, attributes) : nullptr};
}

std::vector<std::string> ListDevices()
{
    std::vector<std::string> names;
    // Texts one behind the other, and an empty one at the end.
    for (const ALCchar* name = alcGetString(nullptr, ALC_ALL_DEVICES_SPECIFIER); name && *name;)
    {
        names.emplace_back(name);
        name += names.back().size() + 1;
    }
    return names;
}

std::string FindDefaultDevice()
{
    const ALCchar* name = alcGetString(nullptr, ALC_DEFAULT_ALL_DEVICES_SPECIFIER);
    return name ? name : "";
}

struct State
{
    std::recursive_mutex lock;
    std::weak_ptr<WinOutput> output;
    std::shared_ptr<WinOutput> late;     // kept open for whoever asks next: it might come too late each time
    uint32_t captureRate = 0;
    Question<Device> device{[] { return OpenDevice(0); }};
    Question<std::vector<std::string>> names{ListDevices};
    Question<std::string> defaultName{FindDefaultDevice};
};
State& Shared()
{
    static State& s_shared = *new State;
    return s_shared;
}

// Whether the user has told OpenAL which sound servers to ask.
bool AreDriversNamed()
{
    const auto variable = [](const char* name, const std::string& otherwise)
    {
        const char* value = std::getenv(name);
        return value && *value ? value : otherwise;
    };
    const std::string home = variable("HOME", "");
    const std::string files[] = {"/etc/openal/alsoft.conf", "/etc/xdg/alsoft.conf", home + "/.alsoftrc",
                                 variable("XDG_CONFIG_HOME", home + "/.config") + "/alsoft.conf",
                                 variable("ALSOFT_CONF", "")};
    for (const std::string& path : files)
    {
        struct stat state;
        std::ifstream file(stat(path.c_str(), &state) == 0 && S_ISREG(state.st_mode) ? path : "");
        for (std::string line; std::getline(file, line);)
            if (std::string_view(line)
                    .substr(std::min(line.find_first_not_of(" \t"), line.size()))
                    .starts_with("drivers"))
                return true;
    }
    return !variable("ALSOFT_DRIVERS", "").empty();
}

// OpenAL repeats at each search what ALSA said.
[[maybe_unused]] const bool s_isQuiet = setenv("ALSOFT_LOGLEVEL", "0", false) == 0;

// OpenAL asks JACK first, whose server listens in a folder that everybody may write to, under a name that everybody can tell.
// Another user of the machine could listen there, and the game would wait for an answer as long as they like. So it's asked only
// where all that it finds is the player's own. Before the program begins: no other thread reads the variables yet.
//
// It also does as a file beside the program says, by which ALSA runs any command. Where everybody may put files, that one could be
// another user's, so there only PulseAudio is asked.
[[maybe_unused]] const bool s_isWary = []
{
    std::error_code error;
    if (WinIsInSharedFolder(std::filesystem::read_symlink("/proc/self/exe", error)))
        return setenv("ALSOFT_DRIVERS", "pulse,null", true) == 0;
    const std::string user = std::to_string(getuid());
    const char* const server = std::getenv("JACK_DEFAULT_SERVER");
    for (const std::string& name :
         {"jack_db-" + user, "jack_" + std::string(server ? server : "default") + '_' + user + "_0"})
    {
        struct stat state;
        if ((lstat(("/dev/shm/" + name).c_str(), &state) != 0 || state.st_uid != getuid()) && !AreDriversNamed())
            return setenv("ALSOFT_DRIVERS", "-jack,", true) == 0;     // all others
    }
    return true;
}();

// OpenAL's vectors are right-handed.
void SetVector(ALuint source, ALenum parameter, const WinVector& vector)
{
    alSource3f(source, parameter, vector.x, vector.y, -vector.z);
}

bool Succeeded()
{
    return alGetError() == AL_NO_ERROR;
}

// A silent output mixes without an end once the clock of the machine was set back, and its device never closes. The
// program ends all the same.
void Close(ALCdevice* device, ALCcontext* context)
{
    constexpr auto LONGEST = std::chrono::seconds(2);
    const auto end = [=]
    {
        if (context)
            alcDestroyContext(context);
        if (device)
            alcCloseDevice(device);
    };
    std::packaged_task<void()> close(end);
    const std::future<void> closed = close.get_future();
    std::thread thread;
    try
    {
        thread = std::thread(std::move(close));
    }
    catch (const std::system_error&)     // there are as many as the user may have
    {
        return end();
    }
    if (closed.wait_for(LONGEST) == std::future_status::ready)
        thread.join();
    else
        thread.detach();
}
}

float WinLevelToGain(float level)
{
    return std::pow(10.0f, level / 2000);
}

// Holds the lock, and lets calls of OpenAL reach this output.
class WinOutput::Use
{
public:
    explicit Use(const WinOutput& output) : m_lock(Shared().lock)
    {
        if (alcGetCurrentContext() != output.m_context)
            alcMakeContextCurrent(output.m_context);
    }

private:
    std::lock_guard<std::recursive_mutex> m_lock;
};

// ---- WinOutput ------------------------------------------------------------------------------------------------------

std::shared_ptr<WinOutput> WinOutput::Open()
{
    const std::lock_guard lock(Shared().lock);
    const std::shared_ptr<WinOutput> late = std::move(Shared().late);
    if (std::shared_ptr<WinOutput> open = Shared().output.lock(); open && open->IsConnected())
        return open;
    const bool isLate = Shared().device.IsAsked();
    const std::shared_ptr<WinOutput> output(new WinOutput);
    if (!output->OpenDevice())
        return nullptr;
    Shared().output = output;
    if (isLate)
        Shared().late = output;
    return output;
}

bool WinOutput::OpenDevice()
{
    m_isCapture = Shared().captureRate != 0;
    const Device opened = m_isCapture ? ::OpenDevice(static_cast<ALCint>(Shared().captureRate)) : Shared().device.Get();
    m_device = opened.device;
    m_context = opened.context;
    if (!m_context)
        return false;
    const Use use(*this);
    alDistanceModel(AL_INVERSE_DISTANCE_CLAMPED);
    alDopplerFactor(0);
    alGenFilters(1, &m_filter);
    alFilteri(m_filter, AL_FILTER_TYPE, AL_FILTER_LOWPASS);
    return Succeeded();
}

WinOutput::~WinOutput()
{
    const std::lock_guard lock(Shared().lock);
    if (m_context)
    {
        const Use use(*this);
        alDeleteSources(static_cast<ALsizei>(m_freeSources.size()), m_freeSources.data());
        if (m_slot)
        {
            alDeleteAuxiliaryEffectSlots(1, &m_slot);
            alDeleteEffects(1, &m_effect);
        }
        alDeleteFilters(1, &m_filter);
        alcMakeContextCurrent(nullptr);
    }
    Close(m_device, m_context);
}

bool WinOutput::IsConnected() const
{
    const std::lock_guard lock(Shared().lock);
    ALCint connected = ALC_FALSE;
    alcGetIntegerv(m_device, ALC_CONNECTED, 1, &connected);
    return connected;
}

std::shared_ptr<WinOutput> WinOutput::Current()
{
    const std::lock_guard lock(Shared().lock);
    return Shared().output.lock();
}

std::string WinOutput::Vendor() const
{
    const Use use(*this);
    const ALchar* vendor = alGetString(AL_VENDOR);
    return vendor ? vendor : "";
}

std::string WinOutput::Version() const
{
    const Use use(*this);
    const ALchar* version = alGetString(AL_VERSION);
    return version ? version : "";
}

std::vector<std::string> WinOutput::ListNames()
{
    const std::lock_guard lock(Shared().lock);
    if (Shared().captureRate)
        return {DefaultName()};
    return Shared().names.Get();
}

std::string WinOutput::DefaultName()
{
    const std::lock_guard lock(Shared().lock);
    return Shared().captureRate ? "Capture" : Shared().defaultName.Get();
}

void WinOutput::SetListener(const WinVector& position, const WinVector& forward, const WinVector& up)
{
    const Use use(*this);
    const ALfloat orientation[] = {forward.x, forward.y, -forward.z, up.x, up.y, -up.z};
    alListener3f(AL_POSITION, position.x, position.y, -position.z);
    alListenerfv(AL_ORIENTATION, orientation);
}

void WinOutput::SetRolloff(float factor)
{
    const Use use(*this);
    m_rolloff = factor;
    for (const WinVoice* voice : m_voices)
        if (voice->m_hasPlace)
            alSourcef(voice->m_sources[0], AL_ROLLOFF_FACTOR, factor);
}

void WinOutput::SetMetresPerUnit(float metres)
{
    const Use use(*this);
    alListenerf(AL_METERS_PER_UNIT, metres);
}

void WinOutput::SetReverb(const EaxListener3& reverb)
{
    const Use use(*this);
    const bool isFirst = !m_slot;
    if (isFirst)
    {
        alGenAuxiliaryEffectSlots(1, &m_slot);
        alGenEffects(1, &m_effect);
        alEffecti(m_effect, AL_EFFECT_TYPE, AL_EFFECT_EAXREVERB);
    }

    const struct
    {
        ALenum parameter;
        float value;
        float least;
        float most;
    } PARAMETERS[] = {
        {AL_EAXREVERB_DIFFUSION, reverb.environmentDiffusion, 0, 1},
        {AL_EAXREVERB_GAIN, WinLevelToGain(static_cast<float>(reverb.room)), 0, 1},
        {AL_EAXREVERB_GAINHF, WinLevelToGain(static_cast<float>(reverb.roomHF)), 0, 1},
        {AL_EAXREVERB_GAINLF, WinLevelToGain(static_cast<float>(reverb.roomLF)), 0, 1},
        {AL_EAXREVERB_DECAY_TIME, reverb.decayTime, 0.1f, 20},
        {AL_EAXREVERB_DECAY_HFRATIO, reverb.decayHFRatio, 0.1f, 2},
        {AL_EAXREVERB_DECAY_LFRATIO, reverb.decayLFRatio, 0.1f, 2},
        {AL_EAXREVERB_REFLECTIONS_GAIN, WinLevelToGain(static_cast<float>(reverb.reflections)), 0, 3.16f},
        {AL_EAXREVERB_REFLECTIONS_DELAY, reverb.reflectionsDelay, 0, 0.3f},
        {AL_EAXREVERB_LATE_REVERB_GAIN, WinLevelToGain(static_cast<float>(reverb.reverb)), 0, 10},
        {AL_EAXREVERB_LATE_REVERB_DELAY, reverb.reverbDelay, 0, 0.1f},
        {AL_EAXREVERB_ECHO_TIME, reverb.echoTime, 0.075f, 0.25f},
        {AL_EAXREVERB_ECHO_DEPTH, reverb.echoDepth, 0, 1},
        {AL_EAXREVERB_MODULATION_TIME, reverb.modulationTime, 0.04f, 4},
        {AL_EAXREVERB_MODULATION_DEPTH, reverb.modulationDepth, 0, 1},
        {AL_EAXREVERB_AIR_ABSORPTION_GAINHF, WinLevelToGain(reverb.airAbsorptionHF), 0.892f, 1},
        {AL_EAXREVERB_HFREFERENCE, reverb.hfReference, 1000, 20000},
        {AL_EAXREVERB_LFREFERENCE, reverb.lfReference, 20, 1000},
        {AL_EAXREVERB_ROOM_ROLLOFF_FACTOR, reverb.roomRolloffFactor, 0, 10},
    };
    for (const auto& row : PARAMETERS)
        alEffectf(m_effect, row.parameter, std::clamp(row.value, row.least, row.most));
    const auto setPan = [&](ALenum parameter, const float(&pan)[3])
    {
        const ALfloat vector[] = {pan[0], pan[1], -pan[2]};
        alEffectfv(m_effect, parameter, vector);
    };
    setPan(AL_EAXREVERB_REFLECTIONS_PAN, reverb.reflectionsPan);
    setPan(AL_EAXREVERB_LATE_REVERB_PAN, reverb.reverbPan);
    alEffecti(m_effect, AL_EAXREVERB_DECAY_HFLIMIT, reverb.flags & EAX_DECAY_HF_LIMIT ? AL_TRUE : AL_FALSE);
    alAuxiliaryEffectSloti(m_slot, AL_EFFECTSLOT_EFFECT, static_cast<ALint>(m_effect));

    if (isFirst)
        for (WinVoice* voice : m_voices)
            voice->SetPathsOfSources();
}

WinOutput::Together::Together(WinOutput& output) : m_output(output)
{
    const Use use(m_output);
    alcSuspendContext(m_output.m_context);
}

WinOutput::Together::~Together()
{
    const Use use(m_output);
    alcProcessContext(m_output.m_context);
}

void WinOutput::Capture(uint32_t rate)
{
    const std::lock_guard lock(Shared().lock);
    Shared().captureRate = rate;
}

std::vector<float> WinOutput::Render(uint32_t frames)
{
    const std::lock_guard lock(Shared().lock);
    std::vector<float> samples(size_t(2) * frames);
    if (const std::shared_ptr<WinOutput> output = Shared().output.lock(); output && output->m_isCapture)
        alcRenderSamplesSOFT(output->m_device, samples.data(), static_cast<ALCsizei>(frames));
    return samples;
}

// Voices that have come to their end keep their sources until somebody needs them.
bool WinOutput::TakeSources(AlName* sources, size_t count)
{
    if (m_freeSources.size() < count)
    {
        AlName more[2];
        alGetError();
        alGenSources(static_cast<ALsizei>(count), more);
        if (Succeeded())
            m_freeSources.insert(m_freeSources.end(), more, more + count);
        else
            for (size_t i = m_voices.size(); i-- > 0;)
                if (!m_voices[i]->IsPlaying())
                    m_voices[i]->GiveBackSources();
    }
    if (m_freeSources.size() < count)
        return false;
    std::copy(m_freeSources.end() - static_cast<ptrdiff_t>(count), m_freeSources.end(), sources);
    m_freeSources.resize(m_freeSources.size() - count);
    return true;
}

// ---- WinSamples -----------------------------------------------------------------------------------------------------

std::shared_ptr<WinSamples> WinSamples::Create(const std::shared_ptr<WinOutput>& output, uint32_t channels,
                                               uint32_t rate, uint32_t bytes)
{
    constexpr uint32_t LEAST_RATE = 8000, MOST_RATE = 96000, MOST_BYTES = 0x40000000;
    if (channels < 1 || channels > 2 || rate < LEAST_RATE || rate > MOST_RATE || !bytes || bytes % (2 * channels) ||
        bytes > MOST_BYTES)
        return nullptr;
    const WinOutput::Use use(*output);
    std::shared_ptr<WinSamples> samples(new WinSamples(output));
    samples->m_channels = channels;
    samples->m_rate = rate;
    samples->m_frames = bytes / samples->FrameSize();
    const auto size = static_cast<ALsizei>(samples->m_frames * 2);
    alGetError();
    for (uint32_t i = 0; i < channels; ++i)
    {
        alGenBuffers(1, &samples->m_buffers[i]);
        alBufferStorageSOFT(samples->m_buffers[i], AL_FORMAT_MONO16, nullptr, size, static_cast<ALsizei>(rate),
                            MAP_WHILE_PLAYING);
        samples->m_memory[i] =
            static_cast<int16_t*>(alMapBufferSOFT(samples->m_buffers[i], 0, size, MAP_WHILE_PLAYING));
        if (!Succeeded() || !samples->m_memory[i])
            return nullptr;
        std::fill_n(samples->m_memory[i], samples->m_frames, int16_t(0));
    }
    return samples;
}

WinSamples::~WinSamples()
{
    const WinOutput::Use use(*m_output);
    for (uint32_t i = 0; i < m_channels; ++i)
    {
        if (m_memory[i])
            alUnmapBufferSOFT(m_buffers[i]);
        alDeleteBuffers(1, &m_buffers[i]);
    }
}

bool WinSamples::Lock(uint32_t offset, uint32_t bytes, void** first, uint32_t* firstBytes, void** second,
                      uint32_t* secondBytes)
{
    const WinOutput::Use use(*m_output);
    if (m_lockedFrames || offset >= Bytes() || !bytes || bytes > Bytes() || offset % FrameSize() || bytes % FrameSize())
        return false;
    m_lockedFrom = offset / FrameSize();
    m_lockedFrames = bytes / FrameSize();
    const uint32_t before = std::min(m_lockedFrames, m_frames - m_lockedFrom);

    // One channel is handed out as it is.
    uint8_t* at = reinterpret_cast<uint8_t*>(m_memory[0] + m_lockedFrom);
    uint8_t* start = reinterpret_cast<uint8_t*>(m_memory[0]);
    if (m_channels == 2)
    {
        m_locked.resize(size_t(2) * m_lockedFrames);
        for (uint32_t i = 0; i < m_lockedFrames; ++i)
            for (uint32_t side = 0; side < 2; ++side)
                m_locked[2 * i + side] = m_memory[side][(m_lockedFrom + i) % m_frames];
        at = reinterpret_cast<uint8_t*>(m_locked.data());
        start = at + size_t(before) * FrameSize();
    }
    *first = at;
    *firstBytes = before * FrameSize();
    *secondBytes = bytes - *firstBytes;
    *second = *secondBytes ? start : nullptr;
    return true;
}

bool WinSamples::Unlock()
{
    const WinOutput::Use use(*m_output);
    if (!m_lockedFrames)
        return false;
    if (m_channels == 2)
        for (uint32_t i = 0; i < m_lockedFrames; ++i)
            for (uint32_t side = 0; side < 2; ++side)
                m_memory[side][(m_lockedFrom + i) % m_frames] = m_locked[2 * i + side];
    m_lockedFrames = 0;
    if (m_locked.capacity() > KEPT_LOCK_SAMPLES)
        std::vector<int16_t>().swap(m_locked);
    return true;
}

// ---- WinVoice -------------------------------------------------------------------------------------------------------

WinVoice::WinVoice(std::shared_ptr<WinSamples> samples, bool hasPlace)
    : m_samples(std::move(samples)), m_output(*m_samples->m_output), m_hasPlace(hasPlace),
      m_frequency(static_cast<float>(m_samples->Rate()))
{
}

WinVoice::WinVoice(const WinVoice& other) : WinVoice(other.m_samples, other.m_hasPlace)
{
    m_gain = other.m_gain;
    std::copy_n(other.m_sides, 2, m_sides);
    m_frequency = other.m_frequency;
    m_least = other.m_least;
    m_most = other.m_most;
    m_position = other.m_position;
    m_straight = other.m_straight;
    m_room = other.m_room;
}

WinVoice::~WinVoice()
{
    Stop();
}

bool WinVoice::Play(bool looping)
{
    const WinOutput::Use use(m_output);
    if (IsPlaying())
    {
        SetLooping(looping);
        return true;
    }
    m_looping = looping;
    if (m_sources.empty())
    {
        const size_t count = m_hasPlace ? 1 : 2;
        if (!m_output.TakeSources(m_names, count))
            return false;
        m_sources = std::span(m_names, count);
        m_output.m_voices.push_back(this);
    }
    SetAll();
    alSourcePlayv(static_cast<ALsizei>(m_sources.size()), m_sources.data());
    return true;
}

void WinVoice::SetPaused(bool paused)
{
    const WinOutput::Use use(m_output);
    if (IsPlaying())
        (paused ? alSourcePausev : alSourcePlayv)(static_cast<ALsizei>(m_sources.size()), m_sources.data());
}

void WinVoice::Stop()
{
    const WinOutput::Use use(m_output);
    GiveBackSources();
}

void WinVoice::GiveBackSources()
{
    if (m_sources.empty())
        return;
    alSourceStopv(static_cast<ALsizei>(m_sources.size()), m_sources.data());
    for (const AlName source : m_sources)
        alSourcei(source, AL_BUFFER, 0);
    m_output.m_freeSources.insert(m_output.m_freeSources.end(), m_sources.begin(), m_sources.end());
    m_sources = {};
    std::erase(m_output.m_voices, this);
}

bool WinVoice::IsPlaying() const
{
    const WinOutput::Use use(m_output);
    ALint state = AL_STOPPED;
    if (!m_sources.empty())
        alGetSourcei(m_sources[0], AL_SOURCE_STATE, &state);
    return state == AL_PLAYING || state == AL_PAUSED;
}

uint32_t WinVoice::Position() const
{
    const WinOutput::Use use(m_output);
    ALint position = 0;
    if (IsPlaying())
        alGetSourcei(m_sources[0], AL_SAMPLE_OFFSET, &position);
    return static_cast<uint32_t>(position) * m_samples->FrameSize();
}

void WinVoice::SetLooping(bool looping)
{
    const WinOutput::Use use(m_output);
    m_looping = looping;
    for (const AlName source : m_sources)
        alSourcei(source, AL_LOOPING, looping);

    // The sound may just have come to its end between the two sides: then one would begin again alone.
    ALint state = AL_PLAYING;
    for (const AlName source : m_sources)
        if (ALint one = AL_PLAYING; alGetSourcei(source, AL_SOURCE_STATE, &one), one == AL_STOPPED)
            state = AL_STOPPED;
    if (state == AL_STOPPED)
        alSourceStopv(static_cast<ALsizei>(m_sources.size()), m_sources.data());
}

void WinVoice::SetGain(float gain)
{
    const WinOutput::Use use(m_output);
    m_gain = gain;
    for (size_t i = 0; i < m_sources.size(); ++i)
        alSourcef(m_sources[i], AL_GAIN, m_gain * m_sides[i]);
}

void WinVoice::SetSides(float left, float right)
{
    m_sides[0] = left;
    m_sides[1] = right;
    SetGain(m_gain);
}

void WinVoice::SetFrequency(float frequency)
{
    const WinOutput::Use use(m_output);
    m_frequency = frequency;
    for (const AlName source : m_sources)
        alSourcef(source, AL_PITCH, frequency / static_cast<float>(m_samples->Rate()));
}

void WinVoice::SetDistances(float least, float most)
{
    const WinOutput::Use use(m_output);
    m_least = least;
    m_most = most;
    if (!m_hasPlace)
        return;
    for (const AlName source : m_sources)
    {
        alSourcef(source, AL_REFERENCE_DISTANCE, least);
        alSourcef(source, AL_MAX_DISTANCE, most);
    }
}

void WinVoice::SetPosition(const WinVector& position)
{
    const WinOutput::Use use(m_output);
    m_position = position;
    if (m_hasPlace && !m_sources.empty())
        SetVector(m_sources[0], AL_POSITION, position);
}

void WinVoice::SetPaths(const Path& straight, const Path& room)
{
    const WinOutput::Use use(m_output);
    if (straight == m_straight && room == m_room)
        return;
    m_straight = straight;
    m_room = room;
    SetPathsOfSources();
}

void WinVoice::SetPathsOfSources()
{
    const auto filter = [&](const Path& path)
    {
        alFilterf(m_output.m_filter, AL_LOWPASS_GAIN, std::clamp(path.gain, 0.0f, 1.0f));
        alFilterf(m_output.m_filter, AL_LOWPASS_GAINHF, std::clamp(path.treble, 0.0f, 1.0f));
        return static_cast<ALint>(m_output.m_filter);
    };
    for (const AlName source : m_sources)
    {
        alSourcei(source, AL_DIRECT_FILTER, m_straight == Path() ? AL_FILTER_NULL : filter(m_straight));
        const bool hasRoom = m_output.m_slot && m_room.gain > 0;
        alSource3i(source, AL_AUXILIARY_SEND_FILTER, hasRoom ? static_cast<ALint>(m_output.m_slot) : 0, 0,
                   hasRoom ? filter(m_room) : AL_FILTER_NULL);
    }
}

// Sources come from other voices, so nothing of them is as it was.
void WinVoice::SetAll()
{
    for (size_t i = 0; i < m_sources.size(); ++i)
    {
        const AlName source = m_sources[i];
        alSourcei(source, AL_BUFFER, static_cast<ALint>(m_samples->m_buffers[m_samples->m_channels == 2 ? i : 0]));
        alSourcei(source, AL_LOOPING, m_looping);
        alSourcei(source, AL_SOURCE_RELATIVE, !m_hasPlace);
        alSourcef(source, AL_ROLLOFF_FACTOR, m_hasPlace ? m_output.m_rolloff : 0);

        // Straight from a side, a sound is silent on the other.
        if (!m_hasPlace)
            alSource3f(source, AL_POSITION, i == 0 ? -1 : 1, 0, 0);
    }
    SetGain(m_gain);
    SetFrequency(m_frequency);
    SetDistances(m_least, m_most);
    SetPosition(m_position);
    SetPathsOfSources();
}
