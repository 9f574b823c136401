// What the files of the sound system share.
//
// A sound (CSoundImp) plays what its cache entry (CSndCacheImp) holds: samples, decoded once and played from copies of
// one buffer; samples of its own, when the file is long; or a script, which plays other sounds. The decode thread makes
// the buffers, and fades out those that nobody needs any more.
//
// Sounds end while lists of them are walked. So SndSoundEnd only takes away all that can be heard and marks the sound;
// its record stays in the lists until the end of SndUpdate. Whoever walks a list passes over those that have ended.
#pragma once

#include "Base/rtl/Array.h"
#include "Base/rtl/File.h"
#include "Base/rtl/Hash.h"
#include "Base/rtl/List.h"
#include "Base/rtl/PriQ.h"
#include "Base/rtl/Profile.h"
#include "Base/rtl/Riff.h"
#include "Platform/Os/OsPath.h"
#include "Sound/SndApi.h"
#include "Sound/SndDevice.h"
#include "Sound/SndNames.h"

// ---- Values that change with time -----------------------------------------------------------------------------------

// A volume on its way from one value to another.
struct SndFade
{
    float from = 1;
    float to = 1;
    TimeMs start = 0;
    uint32_t length = 0;

    bool IsOver(TimeMs now) const { return now - start >= length; }
    float At(TimeMs now) const
    {
        return IsOver(now) ? to : from + (to - from) * (static_cast<float>(now - start) / static_cast<float>(length));
    }
};

// A volume that is faded now and then.
struct SndFadedVolume
{
    SndAttenuation current;
    SndFade fade;
    bool isFading = false;

    void FadeTo(float volume, uint32_t ms, TimeMs now)
    {
        fade = {SndAttenuationToVolume(current), volume, now, ms};
        isFading = true;
    }

    // True when it was on its way, so that it may have changed.
    bool Step(TimeMs now)
    {
        if (!isFading)
            return false;
        isFading = !fade.IsOver(now);
        current = SndVolumeToAttenuation(std::clamp(fade.At(now), 0.0f, 1.0f));
        return true;
    }
};

// A value that follows a line through points. Up to eight of them take no memory.
template <typename T>
class SndEnvelope
{
public:
    // A point must not be earlier than the last. The first one of all also holds for the time before it.
    void Append(T value, uint32_t time)
    {
        if (m_count ? time < At(m_count - 1).time : time != 0)
        {
            if (m_count)
                return;
            Add({value, 0});
        }
        Add({value, time});
        Advance(0);
    }

    bool IsEmpty() const { return m_count == 0; }
    void Clear() { *this = SndEnvelope(); }

    // False once it stands at its last point, where it stays.
    bool Advance(uint32_t ms)
    {
        m_elapsed += ms;
        while (m_current + 1 < m_count && m_elapsed >= At(m_current + 1).time)
            ++m_current;
        return m_current + 1 < m_count;
    }

    // The envelope must not be empty.
    T Value() const
    {
        const Point& point = At(m_current);
        if (m_current + 1 >= m_count)
            return point.value;
        const Point& next = At(m_current + 1);
        const float part = static_cast<float>(m_elapsed - point.time) / static_cast<float>(next.time - point.time);
        return Between(point.value, next.value, part);
    }

private:
    struct Point
    {
        T value;
        uint32_t time;
    };
    static constexpr uint32_t FEW = 8;
    static constexpr uint32_t MOST = 256;     // more are dropped: scripts may ask for any number

    static float Between(float a, float b, float part) { return a + part * (b - a); }
    static SndAttenuation Between(SndAttenuation a, SndAttenuation b, float part)
    {
        return {a.hundredths + static_cast<int32_t>(part * static_cast<float>(b.hundredths - a.hundredths))};
    }

    const Point& At(uint32_t index) const { return index < FEW ? m_few[index] : m_more[index - FEW]; }
    void Add(const Point& point)
    {
        if (m_count == MOST)
            return;
        if (m_count < FEW)
            m_few[m_count] = point;
        else
            m_more.Append(point);
        ++m_count;
    }

    Point m_few[FEW] = {};
    Array<Point> m_more;
    uint32_t m_count = 0;
    uint32_t m_current = 0;
    uint32_t m_elapsed = 0;
};

// ---- How a sound is played ------------------------------------------------------------------------------------------

// Further flags of sounds, beside those of SndApi.h.
constexpr uint32_t SND_VOLUME_SET = 0x80;
constexpr uint32_t SND_PAN_SET = 0x100;     // then it has no place
constexpr uint32_t SND_PITCH_SET = 0x200;
constexpr uint32_t SND_PLACED = 0x400;
constexpr uint32_t SND_OWN_RANGE = 0x1000;
constexpr uint32_t SND_LOOP_FOR_TIME = 0x4000;
constexpr uint32_t SND_CATEGORY_SET = 0x40000;
constexpr uint32_t SND_VOLUME_ENVELOPE = 0x80000;
constexpr uint32_t SND_PITCH_ENVELOPE = 0x100000;
constexpr uint32_t SND_PAN_ENVELOPE = 0x200000;
constexpr uint32_t SND_NO_MUSIC_PLUGIN = 0x10000000;
constexpr uint32_t SND_HAS_VOICE = 0x20000000;
constexpr uint32_t SND_OWN_DATA = 0x40000000;      // decoded or streamed for this sound alone
constexpr uint32_t SND_FORGOTTEN = 0x80000000;     // was started with SND_FORGET: its script can't loop for ever

constexpr uint32_t SND_ENVELOPES = SND_VOLUME_ENVELOPE | SND_PITCH_ENVELOPE | SND_PAN_ENVELOPE;
constexpr uint32_t SND_LOOPS = SND_LOOP | SND_LOOP_FOR_TIME;
constexpr uint32_t SND_CONTROLS = SND_PAN_SET | SND_PITCH_SET | SND_PLACED;     // what its buffer must be able to do

struct SndPlayParams
{
    uint32_t flags = 0;
    SndAttenuation volume;              // by a script; counts with SND_VOLUME_SET
    SndAttenuation handleVolume;        // by SndSetVolume
    SndAttenuation effectiveVolume;     // what the device plays
    float pan = 0;                      // -1 left to 1 right
    float pitch = 0;                    // of the sample rate
    float range = 0;                    // in place of the default distance, with SND_OWN_RANGE
    uint32_t loopTime = 0;              // ms
    Vec3 position;
    uint32_t category = 0;     // a name code, with SND_CATEGORY_SET
    SndEnvelope<SndAttenuation> volumeEnvelope;
    SndEnvelope<float> pitchEnvelope;
    SndEnvelope<float> panEnvelope;
};

// ---- SndDevice: which device is in use ------------------------------------------------------------------------------

void SndSetDevice(SndDevice* device);     // null for none
bool SndIsDevice(const SndDevice& device);

// The section of crash reports that tells of the device; behind a text of its own.
void SndReportDevice(const char* text, uint32_t eaxLevel, uint32_t devices);

// ---- SndMain: clock, options, volumes -------------------------------------------------------------------------------

// The clock of sounds: it goes on with the updates, by at most 200 ms each, so a long frame lengthens what plays.
TimeMs SndGetTime();
uint32_t SndGetDeltaMs();
inline float SndGetDeltaSeconds()
{
    return static_cast<float>(SndGetDeltaMs()) * 0.001f;
}

struct SndQualityLevel
{
    uint32_t decodeLimit;              // sounds that may be dropped are decoded while fewer files than this wait for it
    uint32_t categoryStep;             // ms between two steps of a fade or an envelope
    uint32_t listenerStepSoftware;     // ms between two moves of the listener
    uint32_t listenerStepHardware;
    uint32_t decodeSteps;           // frames that are decoded of a file before it is the next one's turn
    float moveThresholdSquared;     // shorter moves are passed over
    float turnThreshold;            // turns whose cosine isn't below this are passed over
    uint32_t voices;
};
const SndQualityLevel& SndGetQualityLevel();     // any thread
SndMixMode SndGetMixMode();                      // any thread

float SndGetLoadFactor();     // 1 when no voice is used, 0 when all are
float SndGetAudibleRangeSquared();
const Vec3& SndGetListenerPosition();
void SndMark3dDirty();     // something was placed or moved: the device is to be told
SndAttenuation SndGetCategoryAttenuation(SndVolume category);     // with its fade

// Whose volume counts, from a sound's flags. These may come from files: what isn't there is the first one.
inline SndVolume SndCategoryOf(uint32_t flags)
{
    const auto category = static_cast<SndVolume>(flags & SND_CATEGORY_MASK);
    return category < SndVolume::COUNT ? category : SndVolume::BACKGROUND;
}
bool SndIsSilencedByFocus();
SndSightProc SndGetSightProc();     // null while no map is loaded

// ---- SndCategory: groups of sounds with limits of their own, as their file defines them -----------------------------

struct SndCategoryRecord
{
    uint32_t id;
    HashLink byId;
    SndAttenuation volume;
    int32_t effects;        // hundredths of a decibel that go through the room
    uint32_t playing;       // sounds with a voice
    int32_t mostSounds;     // below 0: any number
    uint32_t limit;         // for now
    int32_t leastSounds;
    uint32_t soundType;     // the volume that counts for sounds that name none
    uint32_t placeMode;     // 0 without a place, 1 with one, 2 movable
    bool solo;
    bool mute;
    char16_t name[8];
};
SndCategoryRecord* SndCategoryFind(uint32_t id);     // or the default one; never null
SndCategoryRecord* SndCategoryGet(uint32_t id);      // made when there is none
void SndCategoryUpdateLimits();
void SndCategoryFreeAll();

// The settings in a file of some kind, or null. A file of the archive that is of no use is deleted, to be fetched anew.
Owned<HProfile> SndReadProfile(const FileRef& file, const char16_t* kind);

// ---- SndSound -------------------------------------------------------------------------------------------------------

using HDecodeTask = HandleTo<class SndTaskHandle>*;
using HSndScriptCode = HandleTo<class SndScriptCode>*;
using HSndScriptContext = HandleTo<class SndScriptContext>*;
using HMusic = HandleTo<class SndMusicHandle>*;
struct CSndCacheImp;

struct SndSignal
{
    uint32_t name;
    int32_t value;
};

// waits for its data      in the queue, without a buffer
// plays                   in the queue, with a buffer
// is too far away         in the list of placed loops, with hasLostVoice
// runs a script           scheduled, with a script
// has ended               nothing of these; SndUpdate frees it
struct CSoundImp
{
    ListLink ofEntry;
    ListLink inZones;
    ListLink inOneShots;
    ListLink inTimed;
    ListLink inPlacedLoops;
    ListLink inWaitingLoops;
    ListLink inEnded;
    PriQLink inQueue;
    PriQLink inSchedule;
    uint32_t importance = 0;
    TimeMs due = 0;

    SndPlayParams params;
    CSndCacheImp* entry = nullptr;
    CSoundHandle* handle = nullptr;
    SndBufferRef buffer;
    Owned<HSndScriptContext> script;
    Owned<HDecodeTask> decode;     // of data of its own; a stream keeps it while it plays
    uint32_t ownBytes = 0;
    SndCategoryRecord* category = nullptr;
    bool hasLostVoice = false;
    bool hasEnded = false;
    bool wasClosed = false;       // nobody holds it any more: if it turns out to be a script, that doesn't begin
    Array<SndSignal> signals;     // for its script, while that isn't read yet

    TimeMs started = 0;
    TimeMs lastEnvelopeStep = 0;
    TimeMs lastLevelStep = 0;
    float distanceSquared = 0;

    SndBufferReverb reverb;
    bool wasSightTested = false;
    TimeMs nextSightTest = 0;
    float sight = 1;     // how much comes through, and what that moves to
    float sightTarget = 1;
};

HSound SndSoundCreate(const char16_t* name, const SndPlayParams& params);

// For the cache: a new sound of an entry, which waits for its data.
void SndSoundAdd(CSndCacheImp& entry, CSoundHandle* handle, const SndPlayParams& params);
bool SndSoundHasStarted(const CSoundImp& sound);     // has a buffer or a script, or lost its voice: nothing to do
bool SndSoundFetchOwnData(CSoundImp& sound);         // false while it isn't there yet
bool SndSoundStartVoice(CSoundImp& sound);           // false: the sound is to be ended
bool SndSoundStartScript(CSoundImp& sound, HSndScriptCode code);
void SndSoundEnd(CSoundImp& sound);
void SndSoundCategoryChanged(CSoundImp& sound, SndVolume category);

// The volume that is heard, from all that plays a part in it; a piece of music has no sound.
SndAttenuation SndComputeVolume(const SndPlayParams& params);

void SndSoundRetireOneShots();
void SndSoundStartWaitingLoops();     // for which no channel was free
void SndSoundRunScripts();
void SndSoundAssignVoices();     // to looping sounds with a place: the nearest ones are heard
void SndSoundStepTimed();
void SndSoundStepReverb();
void SndSoundFreeEnded();
void SndSoundStopAll(uint32_t fadeMs);     // fades their voices out, and ends them
void SndSoundRestart();                    // ends all sounds but scripts, and sets these to their start
void SndSoundDestroyAll();
void SndSoundVolumesChanged();            // of all of them
uint32_t SndSoundCount(SndStat kind);     // of the first three kinds

// ---- SndCache: what was read and decoded, by name -------------------------------------------------------------------

// All sounds together, of which the game's own take a tenth: small files can hold many frames without data, each as long as
// any other, and what is heard can't be dropped.
constexpr size_t SND_MOST_BYTES = 256 << 20;

struct SndDecoded
{
    SndBufferRef buffer;     // none when there was nothing to decode
    uint32_t bytes = 0;
    WAVEFORMATEX format = {};
};

// The content of a file, which may be needed on both threads.
using SndContent = std::shared_ptr<const FileContent>;

// is read or decoded      in the list of those that load, with a file or a decode task
// can be played           with a buffer, a script, or the content that each sound streams by itself (SND_OWN_DATA)
// can't be played         not usable
// isn't loaded            nothing of these: its data was dropped, and is read again when it is wanted
struct CSndCacheImp
{
    HashLink byName;
    ListLink inLoading;
    ListLink inIdle;
    List<CSoundImp, &CSoundImp::ofEntry> sounds;     // some may have ended

    char16_t name[PATH_SIZE] = {};
    bool isUsable = true;
    bool foundNoRoom = false;     // beside the others: the next sound tries it again
    WAVEFORMATEX format = {};
    uint32_t flags = 0;     // of the sound that it was made for

    Owned<HFile> file;
    Owned<HDecodeTask> decode;
    SndBufferRef buffer;     // which each sound plays a copy of
    Owned<HSndScriptCode> script;
    SndContent content;
    bool hasRefusedCopy = false;     // the device did, of this buffer or the one before
    uint32_t bytes = 0;              // that it takes of the budget
    class SndFilter* filter = nullptr;
    float level = 0;
};

// The sound of that name is created, and starts at once when its data is there. Nothing with SND_UNIQUE while it plays.
void SndCacheFind(const char16_t* name, CSoundHandle* handle, const SndPlayParams& params);

void SndCacheRemoveSound(CSndCacheImp& entry, CSoundImp& sound);
SndBufferRef SndCacheDuplicate(CSndCacheImp& entry);     // for a new voice

// Data that a sound has for itself.
Owned<HDecodeTask> SndCacheStartOwnDecode(CSndCacheImp& entry, uint32_t flags);
bool SndCachePollOwnDecode(CSndCacheImp& entry, Owned<HDecodeTask>& task, SndDecoded& decoded);
void SndCacheAddOwnBytes(CSndCacheImp& entry, uint32_t bytes);
void SndCacheReturnOwnBytes(CSndCacheImp& entry, uint32_t bytes);
void SndCacheMarkUnusable(CSndCacheImp& entry);

float SndCacheStepLevel(CSndCacheImp& entry, uint32_t ms);     // moves on the measured loudness and answers it
float SndCacheGetLevel(const CSndCacheImp& entry);

void SndCacheUpdate();
void SndCacheEvict();
void SndCacheCategoryChanged(SndVolume category);
void SndCacheReset();     // drops all but scripts: their buffers belong to the old device
void SndCacheDestroy();
void SndCacheSetBudget();     // by the machine's memory
uint32_t SndCacheGetBytes();
bool SndCacheIsLoading();     // files that are read or decoded

// ---- SndThread: decoding, feeding of streams, fading out ------------------------------------------------------------

bool SndThreadStart();     // false: there is no sound
void SndThreadStop();      // also when it doesn't run
void SndThreadReap();      // frees finished work
uint32_t SndThreadGetPendingDecodes();
size_t SndThreadGetDecodingBytes();

// One round of the thread's work; answers in how many milliseconds it wants the next. Tests that use no thread say so
// before the system starts, and call it by themselves.
uint32_t SndThreadPass();
void SndThreadUseNone(bool none);

// A task makes a buffer of a file's content. With SND_OWN_DATA the file is streamed, for as long as there is a handle.
Owned<HDecodeTask> SndDecodeTaskCreate(SndContent content, uint32_t flags, SndFilter* filter);
Owned<HDecodeTask> SndDecodeTaskCreatePlugin(uint32_t stream);
bool SndDecodeTaskPoll(Owned<HDecodeTask>& task, SndDecoded& decoded);     // false while it isn't done
void SndDecodeTaskSetCallback(HDecodeTask task, void (*ended)(uintptr_t parameter), uintptr_t parameter);
void SndFadeOutTaskCreate(const SndBufferRef& buffer, uint32_t ms, SndAttenuation from);
constexpr uint32_t SND_LONGEST_STREAM_FADE = 3500;     // ms: its buffer holds four seconds, and isn't filled any more

bool SndShouldStream(std::span<const uint8_t> data, uint32_t flags);

// How many 16-bit values the decoder adds at the start and at the end.
struct SndTrim
{
    uint32_t skip = 0;
    uint32_t pad = 0;
};
SndTrim SndReadTrimHeader(std::span<const uint8_t>& data);     // which then is what follows the header

// ---- SndFilter: how loud a sound is while it plays ------------------------------------------------------------------

SndFilter* SndFilterCreate();
void SndFilterAddRef(SndFilter* filter);
void SndFilterRelease(SndFilter* filter);
void SndFilterConfigure(SndFilter* filter, const WAVEFORMATEX& format, uint32_t entries);
void SndFilterProcessChain(SndFilter* filter, std::span<const int16_t> samples);
void SndFilterResetChain(SndFilter* filter);
void SndFilterSetStep(SndFilter* filter, uint32_t step);
float SndFilterReadLevel(SndFilter* filter);

// ---- SndScript ------------------------------------------------------------------------------------------------------

constexpr uint32_t SND_SCRIPT_FILE = 8;     // the type of their chunked files

Owned<HSndScriptCode> SndScriptCodeCreate(const FileRef& file, HRiff content);
Owned<HSndScriptContext> SndScriptContextCreate(HSndScriptCode code, const SndPlayParams& owner);
uint32_t SndScriptRun(HSndScriptContext context);     // in how many ms to run it again; 0 when it has finished
void SndScriptStop(HSndScriptContext context, uint32_t fadeMs);
void SndScriptReset(HSndScriptContext context);
void SndScriptSetPosition(HSndScriptContext context, const Vec3& position);
void SndScriptSetVolume(HSndScriptContext context, float volume);
bool SndScriptTakeReverbChange(HSndScriptContext context);     // true once after it chose another preset
int32_t SndScriptGetReverbPreset(HSndScriptContext context);
float SndScriptGetLevel(HSndScriptContext context);
void SndScriptSetSignal(HSndScriptContext context, uint32_t signal, int32_t value);
int32_t SndScriptGetSignal(HSndScriptContext context, uint32_t signal);

void SndScriptSeed(uint32_t seed);
uint32_t SndScriptRandomRange(uint32_t low, uint32_t high);     // both included; for whatever the sound system draws
void SndScriptFreeTables();                                     // variables and functions

// ---- SndReverb: what the place sounds like, mixed from the zones around ---------------------------------------------

void SndReverbAddZone(CSoundImp& sound);
void SndReverbUpdate();
void SndReverbFrame();
void SndReverbFadeLevel(uint32_t ms, float volume);
SndAttenuation SndReverbGetLevel();
void SndReverbOff();
void SndReverbForgetSent();     // the device knows nothing of the place: it is told again
SndBufferReverb SndReverbClampBuffer(const SndBufferReverb& reverb);
void SndReverbFreeAll();

// ---- SndMusic, and SndTune: its plug-in -----------------------------------------------------------------------------

Owned<HMusic> SndMusicCreate(const char16_t* name, const SndPlayParams& params);
bool SndMusicIsAlive(HMusic music);
bool SndMusicIsLoading();     // the piece that comes next
void SndMusicSetVolume(HMusic music, float volume);
void SndMusicStopAll();
void SndMusicFadeAll(uint32_t ms);
void SndMusicUpdate();
void SndMusicDestroyAll();
void SndMusicCategoryChanged(SndVolume category);
void SndMusicVariableChanged(uint32_t variable, int32_t value);     // of any variable
void SndMusicSetPluginValues(int32_t a, int32_t b, int32_t c);

bool SndMusicPluginLoad();
void SndMusicPluginUnload();
uint32_t SndMusicPluginStart(const uint32_t (&block)[6]);     // the stream; 0 when it plays nothing
void SndMusicPluginStop(uint32_t stream);
bool SndMusicPluginGetFormat(uint32_t stream, WAVEFORMATEX& format);
uint32_t SndMusicPluginGetData(uint32_t stream, std::span<uint8_t> room);
SndAttenuation SndMusicPluginGetVolume(uint32_t stream);
