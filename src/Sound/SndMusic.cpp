#include "Base/rtl/BlockPool.h"
#include "Base/rtl/Lasting.h"
#include "Base/rtl/Log.h"
#include "Base/rtl/Str.h"
#include "Sound/SndInt.h"

namespace
{
// OPENING     nothing but a name                              StepOpening, Stop
// LOADING     a file that is read, or a task that decodes      StepLoading, Stop
// PLAYING     a buffer, and the task that feeds it              StepPlaying, Stop
// STOPPING    a task that is asked to end                       its end
// DONE        nothing that plays                                it is deleted with the next step
enum class Phase
{
    OPENING,
    LOADING,
    PLAYING,
    STOPPING,
    DONE
};

constexpr uint32_t USUAL_FADE = 1000;     // ms
constexpr uint32_t ENVELOPE_STEP = 50;

struct Music
{
    ListLink inQueue;
    SndMusicHandle* handle = nullptr;
    uint32_t serial = 0;
    Phase phase = Phase::OPENING;
    SndPlayParams params;
    Owned<HFile> file;
    Owned<HDecodeTask> decode;
    SndBufferRef buffer;
    WAVEFORMATEX format = {};
    TimeMs lastEnvelopeStep = 0;
    uint32_t fadeMs = USUAL_FADE;
    char16_t name[PATH_SIZE] = {};
};

struct State
{
    List<Music, &Music::inQueue> queue;     // the first one is the current piece
    uint32_t lastSerial = 0;
    uint32_t pluginBlock[6] = {1};     // version, state, context, and three values of the script that plays
    BlockPool<Music> pool;
};
constinit Lasting<State> s_state;
}

// What a handle leads to: the piece as long as it lasts. The last handle stops it.
class SndMusicHandle final : public HandleObject
{
public:
    Music* music = nullptr;

private:
    ~SndMusicHandle() override;
};

namespace
{
void Delete(Music& music)
{
    if (music.handle)
        music.handle->music = nullptr;
    s_state->pool.Delete(&music);
}

void ApplyVolume(Music& music)
{
    const SndAttenuation volume = SndComputeVolume(music.params);
    if (std::exchange(music.params.effectiveVolume, volume) != volume && music.buffer)
        SndGetDevice()->SetVolume(music.buffer.Get(), volume);
}

// The stream's task must end before the next piece begins: the plug-in plays one at a time.
void OnStreamEnded(uintptr_t serial)
{
    Music* current = s_state->queue.First();
    if (current && current->serial == serial && current->phase == Phase::STOPPING)
        current->phase = Phase::DONE;
}

void Stop(Music& music)
{
    if (music.phase == Phase::STOPPING || music.phase == Phase::DONE)
        return;
    if (music.fadeMs && music.buffer && SndGetDevice()->IsPlaying(music.buffer.Get()))
        SndFadeOutTaskCreate(music.buffer, music.fadeMs, music.params.effectiveVolume);
    music.buffer = {};
    music.phase = music.decode ? Phase::STOPPING : Phase::DONE;
    if (music.decode)
        SndDecodeTaskSetCallback(music.decode.get(), OnStreamEnded, music.serial);
}

// ---- Steps; false when the piece is over ----------------------------------------------------------------------------

bool StepOpening(Music& music)
{
    if (!(music.params.flags & SND_NO_MUSIC_PLUGIN))
        if (const uint32_t stream = SndMusicPluginStart(s_state->pluginBlock))
        {
            music.decode = SndDecodeTaskCreatePlugin(stream);
            music.params.volume = std::clamp(SndMusicPluginGetVolume(stream), SND_SILENT, SndAttenuation());
            music.phase = Phase::LOADING;
            return true;
        }
    FileError error = FILE_ERROR_NONE;
    music.file.reset(FileOpen(music.name, FILE_ACCESS_READ, &error));
    if (!music.file)
    {
        LogPrint(LOG_FAILURE, "Music '%S' failed to open (%d)", FileShownName(music.name).Text(), error);
        return false;
    }
    music.phase = Phase::LOADING;
    return true;
}

bool StepReading(Music& music)
{
    if (!FileIsReadComplete(music.file.get()))
        return true;
    const auto content = std::make_shared<const FileContent>(std::move(music.file));
    if (content->Bytes().empty() || RiffGetFileType(content->Bytes()) == SND_SCRIPT_FILE)
        return false;
    music.decode = SndDecodeTaskCreate(content, SND_OWN_DATA, nullptr);
    return true;
}

bool StepLoading(Music& music)
{
    if (!music.decode)
        return music.file && StepReading(music);
    SndDecoded decoded;
    if (!SndDecodeTaskPoll(music.decode, decoded))
        return true;
    if (!decoded.buffer)
        return false;
    music.buffer = std::move(decoded.buffer);
    music.format = decoded.format;
    ApplyVolume(music);
    SndGetDevice()->DsPlay(music.params, music.format, music.buffer.Get());
    music.lastEnvelopeStep = SndGetTime();
    music.phase = Phase::PLAYING;
    return true;
}

void StepPlaying(Music& music)
{
    SndPlayParams& params = music.params;
    const uint32_t waited = SndGetTime() - music.lastEnvelopeStep;
    if (params.flags & SND_VOLUME_ENVELOPE && waited >= ENVELOPE_STEP)
    {
        music.lastEnvelopeStep = SndGetTime();
        if (!params.volumeEnvelope.Advance(waited))
            params.flags &= ~SND_VOLUME_ENVELOPE;
        params.volume = params.volumeEnvelope.Value();
        ApplyVolume(music);
    }
    if (!SndGetDevice()->IsPlaying(music.buffer.Get()))
        Stop(music);
}

bool Step(Music& music)
{
    switch (music.phase)
    {
    case Phase::OPENING:
        return StepOpening(music);
    case Phase::LOADING:
        return StepLoading(music);
    case Phase::PLAYING:
        StepPlaying(music);
        return true;
    case Phase::STOPPING:
        return true;
    default:
        return false;
    }
}

void DeleteAllBehind(const Music& current)
{
    while (Music* next = s_state->queue.Next(current))
        Delete(*next);
}
}

SndMusicHandle::~SndMusicHandle()
{
    if (!music)
        return;
    music->handle = nullptr;
    if (music == s_state->queue.First())
        Stop(*music);
    else
        Delete(*music);     // it hasn't begun
}

// ---- Pieces ---------------------------------------------------------------------------------------------------------

Owned<HMusic> SndMusicCreate(const char16_t* name, const SndPlayParams& params)
{
    if (!ED_CHECK(name) || !ED_CHECK(!(params.flags & SND_FORGET)))
        return nullptr;
    auto* object = new SndMusicHandle;
    Owned<HMusic> handle(HandleCreate(object, "HMusic", HandleKey("amus")));
    if (SndIsOff())
        return handle;

    Music& music = *s_state->pool.New();
    music.handle = object;
    object->music = &music;
    music.serial = ++s_state->lastSerial;
    StrCopyW(music.name, name, std::size(music.name));
    music.params = params;
    music.params.flags |= SND_CATEGORY_SET | SND_OWN_DATA;
    music.params.category = SND_CATEGORY_ID_MUSIC;
    if (!(params.flags & SND_VOLUME_SET))
        music.params.volume = {};
    if (params.volumeEnvelope.IsEmpty())
        music.params.flags &= ~SND_VOLUME_ENVELOPE;
    if (music.params.flags & SND_VOLUME_ENVELOPE)
        music.params.volume = params.volumeEnvelope.Value();

    if (Music* current = s_state->queue.First(); current && !(params.flags & SND_KEEP_MUSIC))
        Stop(*current);
    s_state->queue.Append(music);
    return handle;
}

bool SndMusicIsAlive(HMusic handle)
{
    const SndMusicHandle* object = HandleGetObject(handle, HandleKey("amus"));
    return object && object->music;
}

void SndMusicSetVolume(HMusic handle, float volume)
{
    const SndMusicHandle* object = HandleGetObject(handle, HandleKey("amus"));
    if (!object || !object->music)
        return;
    object->music->params.handleVolume = SndVolumeToAttenuation(volume);
    ApplyVolume(*object->music);
}

void SndMusicStopAll()
{
    if (Music* current = s_state->queue.First())
    {
        DeleteAllBehind(*current);
        Stop(*current);
    }
}

void SndMusicFadeAll(uint32_t ms)
{
    if (Music* current = s_state->queue.First())
        current->fadeMs = std::min(ms, SND_LONGEST_STREAM_FADE);
    SndMusicStopAll();
}

void SndMusicUpdate()
{
    Music* current = s_state->queue.First();
    if (!current || Step(*current))
        return;
    Delete(*current);

    // Of those that waited only the newest is still wanted.
    while (s_state->queue.First() != s_state->queue.Last())
        Delete(*s_state->queue.First());
}

bool SndMusicIsLoading()
{
    const Music* current = s_state->queue.First();
    return current && (current->phase == Phase::OPENING || current->phase == Phase::LOADING);
}

void SndMusicDestroyAll()
{
    while (Music* music = s_state->queue.First())
        Delete(*music);
}

void SndMusicCategoryChanged(SndVolume category)
{
    if (Music* current = s_state->queue.First(); current && category == SndVolume::MUSIC)
        ApplyVolume(*current);
}

// ---- What the music follows -----------------------------------------------------------------------------------------

void SndMusicSetState(int32_t state, int32_t more)
{
    SndSetGlobalVariable(SND_VARIABLE_MUSIC_STATE, state);
    SndSetGlobalVariable(SND_VARIABLE_MUSIC_SECOND, more);
}

int32_t SndMusicGetState()
{
    return SndGetGlobalVariable(SND_VARIABLE_MUSIC_STATE);
}

int32_t SndMusicGetSecond()
{
    return SndGetGlobalVariable(SND_VARIABLE_MUSIC_SECOND);
}

void SndMusicSetContext(int32_t context)
{
    SndSetGlobalVariable(SND_VARIABLE_MUSIC_CONTEXT, context);
}

void SndMusicVariableChanged(uint32_t variable, int32_t value)
{
    if (variable == SND_VARIABLE_MUSIC_STATE)
        s_state->pluginBlock[1] = static_cast<uint32_t>(value);
    else if (variable == SND_VARIABLE_MUSIC_CONTEXT)
        s_state->pluginBlock[2] = static_cast<uint32_t>(value);
}

void SndMusicSetPluginValues(int32_t a, int32_t b, int32_t c)
{
    s_state->pluginBlock[3] = static_cast<uint32_t>(a);
    s_state->pluginBlock[4] = static_cast<uint32_t>(b);
    s_state->pluginBlock[5] = static_cast<uint32_t>(c);
}
