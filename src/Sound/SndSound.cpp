#include "Base/rtl/BlockPool.h"
#include "Base/rtl/Lasting.h"
#include "Base/rtl/Log.h"
#include "Sound/SndInt.h"

// What a handle leads to: the sound as long as it lasts.
class CSoundHandle final : public HandleObject
{
public:
    CSoundImp* sound = nullptr;

private:
    void Destroy() override;
};

namespace
{
constexpr size_t MOST_SOUNDS = 256;       // that wait or play, when one more begins
constexpr size_t MOST_WAITING = 1024;     // before they have begun: a server may ask for thousands of long ones
constexpr size_t MOST_SCRIPTS = 1024;     // beyond this a script that plays itself would take all the time
constexpr size_t MOST_RECORDS = 4096;     // with those that have ended in this frame: each new one looks at them
constexpr uint32_t MOST_STREAMS = 64;     // each has its own ring, and the decode thread fills one after the other

struct State
{
    PriQ<CSoundImp, &CSoundImp::inQueue, SmallestFirst<&CSoundImp::importance>> queue;     // the least important first
    PriQ<CSoundImp, &CSoundImp::inSchedule, DueFirst<&CSoundImp::due>> schedule;           // scripts
    List<CSoundImp, &CSoundImp::inOneShots> oneShots;             // that play, the one looked at longest ago first
    List<CSoundImp, &CSoundImp::inTimed> timed;                   // with an envelope or a measured level
    List<CSoundImp, &CSoundImp::inPlacedLoops> placedLoops;       // audible or not
    List<CSoundImp, &CSoundImp::inWaitingLoops> waitingLoops;     // for a free channel
    List<CSoundImp, &CSoundImp::inEnded> ended;
    size_t records = 0;
    uint32_t ownData = 0;         // sounds with data of their own
    uint32_t streams = 0;         // the same, and those that wait for their first data
    uint32_t sightTests = 0;      // in this frame
    Array<CSoundImp*> chosen;     // for the walks below, which reuse its room
    BlockPool<CSoundImp> sounds;
};
constinit Lasting<State> s_state;

// Handles may outlive the program's end.
constinit Lasting<BlockPool<CSoundHandle>> s_handles;

CSoundImp* Find(HSound handle)
{
    const CSoundHandle* object = HandleGetObject(handle, SOUND_KEY);
    return object ? object->sound : nullptr;
}

uint32_t Importance(uint32_t flags)
{
    if (flags & SND_LOOP)
        return 6;
    switch (SndCategoryOf(flags))
    {
    case SndVolume::DIALOG:
        return 5;
    case SndVolume::MUSIC:
        return 4;
    case SndVolume::INTERFACE:
        return 3;
    case SndVolume::EFFECTS:
        return flags & SND_OF_PLAYER ? 2 : 1;
    default:
        return flags & SND_OF_PLAYER ? 2 : 0;
    }
}

void ApplyVolume(CSoundImp& sound)
{
    const SndAttenuation volume = sound.hasLostVoice ? SND_SILENT : SndComputeVolume(sound.params);
    if (std::exchange(sound.params.effectiveVolume, volume) != volume && sound.buffer)
        SndGetDevice()->SetVolume(sound.buffer.Get(), volume);
}

float DistanceSquared(const CSoundImp& sound)
{
    return Vec3LengthSquared(sound.params.position - SndGetListenerPosition());
}

bool IsAudible(const CSoundImp& sound)
{
    if (!(sound.params.flags & SND_PLACED))
        return true;
    float rangeSquared = SndGetAudibleRangeSquared();
    if (sound.params.flags & SND_OWN_RANGE && sound.params.range != 0)
        rangeSquared *= sound.params.range * sound.params.range;
    return DistanceSquared(sound) < rangeSquared;
}

// ---- What stands between a sound and the listener -------------------------------------------------------------------

// How much comes through what stands there now: the farther away the sound, the less.
float LookForSight(const CSoundImp& sound, const Vec3& ear, float distanceSquared)
{
    constexpr float HIT_BEFORE = 0.75f;     // of the way: what is nearer to the sound doesn't hide it
    constexpr float NEAR = 0.4f, FAR = 0.2f;
    constexpr float FAR_SQUARED_INVERSE = 2.7822294e-8f;     // of 5995 units
    float fraction = 1;
    if (!SndGetSightProc()(ear, sound.params.position, &fraction) || fraction >= HIT_BEFORE)
        return 1;
    return NEAR - (NEAR - FAR) * std::min(distanceSquared * FAR_SQUARED_INVERSE, 1.0f);
}

void StepSight(CSoundImp& sound)
{
    constexpr Vec3 ABOVE = {0, 0, -120};
    constexpr float NEAREST_SQUARED = 240 * 240;
    constexpr uint32_t TESTS_IN_FRAME = 3;
    constexpr uint32_t LEAST_WAIT = 1500, MOST_WAIT = 1999;     // ms
    constexpr int32_t GOOD_QUALITY = 3;
    constexpr float CHANGE_IN_SECOND = 0.5f;

    const bool isFirst = !sound.wasSightTested;
    if (isFirst || TimeDiff(SndGetTime(), sound.nextSightTest) >= 0)
    {
        const Vec3 ear = SndGetListenerPosition() + ABOVE;
        const float distanceSquared = Vec3LengthSquared(sound.params.position - ear);
        sound.sightTarget = 1;
        if (SndGetSightProc() && SndGetReverbEnabled() && distanceSquared > NEAREST_SQUARED &&
            SndGetQuality() >= GOOD_QUALITY && (isFirst || s_state->sightTests < TESTS_IN_FRAME))
        {
            sound.sightTarget = LookForSight(sound, ear, distanceSquared);
            sound.nextSightTest = SndGetTime() + SndScriptRandomRange(LEAST_WAIT, MOST_WAIT);
            sound.wasSightTested = true;
            ++s_state->sightTests;
        }
    }
    const float most = CHANGE_IN_SECOND * SndGetDeltaSeconds();
    sound.sight = isFirst ? sound.sightTarget : std::clamp(sound.sightTarget, sound.sight - most, sound.sight + most);
}

void ApplyReverb(CSoundImp& sound)
{
    StepSight(sound);
    SndBufferReverb& reverb = sound.reverb;
    reverb.room = reverb.roomHF = SndGetReverbEnabled() ? sound.category->effects : SND_SILENT.hundredths;
    reverb.occlusion = std::min(SndReverbGetLevel(), SndVolumeToAttenuation(sound.sight)).hundredths;
    reverb = SndReverbClampBuffer(reverb);
    SndGetDevice()->SetBufferReverb(sound.buffer.Get(), reverb);
}

// ---- Voices ---------------------------------------------------------------------------------------------------------

void Play(CSoundImp& sound)
{
    ApplyVolume(sound);
    if (sound.params.flags & SND_PLACED)
    {
        ApplyReverb(sound);
        SndMark3dDirty();
    }
    SndGetDevice()->DsPlay(sound.params, sound.entry->format, sound.buffer.Get());

    // All channels may be taken. Others are over then, but these would stay silent for ever.
    if (sound.params.flags & SND_LOOPS && !SndGetDevice()->IsPlaying(sound.buffer.Get()))
        s_state->waitingLoops.Append(sound);
    else
        sound.inWaitingLoops.Unlink();
}

// Two that are the same and begin together at one place are heard as one that is too loud: after a long frame, when both
// waited for their file, or when somebody gains several levels. Of those without a place one is enough where nobody steers
// them.
bool HasTwin(const CSoundImp& sound)
{
    constexpr uint32_t TOGETHER = 10;     // ms: some frames have two updates
    const auto mayBeLeftOut = [](const SndPlayParams& params)
    { return params.flags & (SND_FORGOTTEN | SND_PLACED) && !(params.flags & (SND_LOOPS | SND_OWN_DATA)); };
    if (!mayBeLeftOut(sound.params))
        return false;
    for (const CSoundImp& other : sound.entry->sounds)
        if (&other != &sound && !other.hasEnded && other.buffer && sound.started - other.started < TOGETHER &&
            mayBeLeftOut(other.params) && other.params.position == sound.params.position)
            return true;
    return false;
}

// The least important sound makes room for a more important one.
bool MakeRoom(const CSoundImp& sound, size_t most)
{
    if (s_state->queue.Count() < most)
        return true;
    CSoundImp& least = *s_state->queue.First();
    if (least.importance >= sound.importance)
        return false;
    SndSoundEnd(least);
    return true;
}

// Looping sounds with a place live on without a voice. One with data of its own keeps it, and plays silently.
void LoseVoice(CSoundImp& sound)
{
    if (sound.script || std::exchange(sound.hasLostVoice, true))
        return;
    sound.inQueue.Unlink();
    sound.inWaitingLoops.Unlink();
    if (sound.params.flags & SND_OWN_DATA)
        ApplyVolume(sound);
    else
        sound.buffer = {};
}

// It begins anew, unless it has played on.
void RestoreVoice(CSoundImp& sound)
{
    if (sound.script || !sound.hasLostVoice)
        return;
    if (!sound.buffer)
        sound.buffer = SndCacheDuplicate(*sound.entry);
    if (!sound.buffer)
        return;
    sound.hasLostVoice = false;
    s_state->queue.Insert(sound);
    if (SndGetDevice()->IsPlaying(sound.buffer.Get()))
        ApplyVolume(sound);
    else
        Play(sound);
}

bool IsOneShotActive(const CSoundImp& sound)
{
    if (sound.params.flags & SND_LOOP_FOR_TIME)
        return SndGetTime() - sound.started < sound.params.loopTime;
    return sound.hasLostVoice || sound.script || SndGetDevice()->IsPlaying(sound.buffer.Get());
}

// ---- Envelopes ------------------------------------------------------------------------------------------------------

// Moves an envelope on and answers its value, or nothing when it doesn't run. The flag goes with its last point.
template <typename T>
std::optional<T> StepEnvelope(SndPlayParams& params, uint32_t flag, SndEnvelope<T>& envelope, uint32_t ms)
{
    if (!(params.flags & flag) || envelope.IsEmpty())
        return std::nullopt;
    if (!envelope.Advance(ms))
        params.flags &= ~flag;
    return envelope.Value();
}

void StepEnvelopes(CSoundImp& sound, uint32_t ms)
{
    SndPlayParams& params = sound.params;
    if (const auto volume = StepEnvelope(params, SND_VOLUME_ENVELOPE, params.volumeEnvelope, ms))
    {
        params.volume = *volume;
        ApplyVolume(sound);
    }
    if (const auto pitch = StepEnvelope(params, SND_PITCH_ENVELOPE, params.pitchEnvelope, ms);
        pitch && std::exchange(params.pitch, *pitch) != *pitch)
        SndGetDevice()->SetFrequency(
            sound.buffer.Get(), static_cast<uint32_t>(*pitch * static_cast<float>(sound.entry->format.nSamplesPerSec)));
    if (const auto pan = StepEnvelope(params, SND_PAN_ENVELOPE, params.panEnvelope, ms);
        pan && std::exchange(params.pan, *pan) != *pan)
        SndGetDevice()->SetPan(sound.buffer.Get(), *pan);
}

void FadeOut(const CSoundImp& sound, uint32_t ms)
{
    if (sound.params.flags & SND_OWN_DATA)
        ms = std::min(ms, SND_LONGEST_STREAM_FADE);
    if (ms && sound.buffer && !sound.hasLostVoice)
        SndFadeOutTaskCreate(sound.buffer, ms, sound.params.effectiveVolume);
}

void KeepSignal(CSoundImp& sound, const SndSignal& signal)
{
    for (SndSignal& kept : sound.signals)
        if (kept.name == signal.name)
        {
            kept.value = signal.value;
            return;
        }
    sound.signals.Append(signal);
}

void SetHandleVolume(CSoundImp& sound, float volume)
{
    sound.params.handleVolume = SndVolumeToAttenuation(volume);
    ApplyVolume(sound);
    if (sound.script)
        SndScriptSetVolume(sound.script.get(), volume);
}
}

// With the last handle end the sounds that would never do so by themselves.
void CSoundHandle::Destroy()
{
    if (sound)
    {
        CSoundImp& left = *std::exchange(sound, nullptr);
        left.handle = nullptr;
        left.wasClosed = true;
        if (left.params.flags & SND_LOOP || left.script)
            SndSoundEnd(left);
    }
    s_handles->Delete(this);
}

// ---- Handles --------------------------------------------------------------------------------------------------------

HSound SndSoundCreate(const char16_t* name, const SndPlayParams& wanted)
{
    SndPlayParams params = wanted;
    if (!ED_CHECK(name))
        return nullptr;
    CSoundHandle* object = nullptr;
    HSound handle = nullptr;
    if (params.flags & SND_FORGET)
    {
        if (!ED_CHECK(!(params.flags & SND_LOOP)))
            return nullptr;
        params.flags |= SND_FORGOTTEN;
    }
    else
    {
        object = s_handles->New();
        handle = HandleCreate(object, "HSound", SOUND_KEY);
    }
    if (SndIsOff() || s_state->records >= MOST_RECORDS)
        return handle;
    if (params.range == 0)
        params.flags &= ~SND_OWN_RANGE;
    if (params.flags & SND_PAN_SET)
        params.flags &= ~SND_PLACED;
    SndCacheFind(name, object, params);
    return handle;
}

HSound SndPlay(const char16_t* name, uint32_t flags)
{
    constexpr uint32_t REFUSED = 0xF0001F80;
    if (!ED_CHECK(!(flags & REFUSED)))
        return nullptr;
    SndPlayParams params;
    params.flags = flags;
    return SndSoundCreate(name, params);
}

HSound SndPlay3d(const char16_t* name, uint32_t flags, const Vec3& position, float range)
{
    constexpr uint32_t REFUSED = 0xF0000380;
    if (!ED_CHECK(!(flags & REFUSED)))
        return nullptr;
    SndPlayParams params;
    params.flags = flags | SND_PLACED | SND_OWN_RANGE;
    params.position = position;
    params.range = range;
    return SndSoundCreate(name, params);
}

bool SndIsActive(HSound sound)
{
    return Find(sound);
}

bool SndSetPosition(HSound handle, const Vec3& position)
{
    CSoundImp* sound = Find(handle);
    if (!sound)
        return false;
    SndPlayParams& params = sound->params;
    if (!(params.flags & SND_MOVABLE) ||
        Vec3LengthSquared(position - params.position) < SndGetQualityLevel().moveThresholdSquared)
        return true;
    params.position = position;
    SndMark3dDirty();
    if (sound->buffer)
        SndGetDevice()->SetPosition(sound->buffer.Get(), position);
    if (sound->script)
        SndScriptSetPosition(sound->script.get(), position);
    return true;
}

void SndSetVolume(HSound handle, float volume)
{
    if (!ED_CHECK(volume >= 0 && volume <= 1))
        return;
    if (CSoundImp* sound = Find(handle))
        SetHandleVolume(*sound, volume);
}

float SndGetLevel(HSound handle)
{
    const CSoundImp* sound = Find(handle);
    if (!sound)
        return 0;
    return sound->script ? SndScriptGetLevel(sound->script.get()) : SndCacheGetLevel(*sound->entry);
}

void SndDetach(HSound handle)
{
    if (CSoundImp* sound = Find(handle))
        std::exchange(sound->handle, nullptr)->sound = nullptr;
}

void SndClose(HSound handle, uint32_t fadeMs)
{
    CSoundImp* sound = Find(handle);
    if (!sound)
        return;
    if (sound->script)
        SndScriptStop(sound->script.get(), fadeMs);
    FadeOut(*sound, fadeMs);
    SndSoundEnd(*sound);
}

void SndScriptSignal(HSound handle, uint32_t signal, uint32_t value)
{
    CSoundImp* sound = Find(handle);
    if (sound && sound->script)
        SndScriptSetSignal(sound->script.get(), signal, static_cast<int32_t>(value));
    else if (sound && !SndSoundHasStarted(*sound))
        KeepSignal(*sound, {signal, static_cast<int32_t>(value)});
}

// ---- The life of a sound --------------------------------------------------------------------------------------------

void SndSoundAdd(CSndCacheImp& entry, CSoundHandle* handle, const SndPlayParams& wanted)
{
    CSoundImp& sound = *s_state->sounds.New();
    ++s_state->records;
    SndPlayParams& params = sound.params;
    params = wanted;
    sound.entry = &entry;
    entry.sounds.Append(sound);
    sound.handle = handle;
    if (handle)
        handle->sound = &sound;

    if (!(params.flags & SND_CATEGORY_SET))
        params.category = SND_CATEGORY_ID_DEFAULT;
    params.flags |= SND_CATEGORY_SET;
    if (!(params.flags & SND_VOLUME_SET))
        params.volume = {};
    if (params.flags & (SND_ENVELOPES | SND_LEVEL))
        s_state->timed.Append(sound);
    if (params.flags & SND_VOLUME_ENVELOPE && !params.volumeEnvelope.IsEmpty())
        params.volume = params.volumeEnvelope.Value();
    if (params.flags & SND_PITCH_ENVELOPE && !params.pitchEnvelope.IsEmpty())
        params.pitch = params.pitchEnvelope.Value();
    if (params.flags & SND_PAN_ENVELOPE && !params.panEnvelope.IsEmpty())
        params.pan = params.panEnvelope.Value();

    sound.category = SndCategoryFind(params.category);
    if (!(params.flags & SND_CATEGORY_MASK))
        params.flags |= sound.category->soundType;
    ApplyVolume(sound);
    sound.importance = Importance(params.flags);
    s_state->queue.Insert(sound);
    if (!(params.flags & SND_LOOPS) && !MakeRoom(sound, MOST_WAITING))
        SndSoundEnd(sound);
}

bool SndSoundHasStarted(const CSoundImp& sound)
{
    return sound.buffer || sound.script || sound.hasLostVoice;
}

bool SndSoundFetchOwnData(CSoundImp& sound)
{
    if (sound.buffer)
        return true;
    if (!sound.decode)
    {
        if (s_state->streams >= MOST_STREAMS)
            return true;
        sound.decode = SndCacheStartOwnDecode(*sound.entry, sound.params.flags);
        ++s_state->streams;
    }
    SndDecoded decoded;
    if (!SndCachePollOwnDecode(*sound.entry, sound.decode, decoded))
        return false;
    if (!decoded.buffer)
    {
        --s_state->streams;
        SndCacheMarkUnusable(*sound.entry);
        return true;
    }
    sound.buffer = std::move(decoded.buffer);
    sound.ownBytes = decoded.bytes;
    sound.params.flags |= SND_OWN_DATA;
    SndCacheAddOwnBytes(*sound.entry, sound.ownBytes);
    ++s_state->ownData;
    return true;
}

bool SndSoundStartVoice(CSoundImp& sound)
{
    SndPlayParams& params = sound.params;
    if (sound.entry->flags & SND_OWN_DATA && !sound.buffer)
        return false;     // there are enough streams
    sound.started = sound.lastEnvelopeStep = sound.lastLevelStep = SndGetTime();
    if (params.flags & (SND_PLACED | SND_MOVABLE) && sound.entry->format.nChannels > 1)
    {
        LogPrint(LOG_DETAIL, "CSoundImp: 3d sound not mono (%S)", FileShownName(sound.entry->name).Text());
        params.flags &= ~(SND_PLACED | SND_MOVABLE);
    }

    // The nearest of these get voices when the listener moves.
    if (params.flags & SND_PLACED && params.flags & SND_LOOP)
    {
        s_state->placedLoops.Append(sound);
        LoseVoice(sound);
        return true;
    }
    if (!(params.flags & SND_OWN_DATA) && !IsAudible(sound))
        return false;
    if (HasTwin(sound) || !MakeRoom(sound, MOST_SOUNDS) || sound.category->playing >= sound.category->limit)
        return false;
    if (!(params.flags & SND_OWN_DATA))
        sound.buffer = SndCacheDuplicate(*sound.entry);
    if (!sound.buffer)
        return false;
    params.flags |= SND_HAS_VOICE;
    ++sound.category->playing;
    if (!(params.flags & SND_LOOP))
        s_state->oneShots.Append(sound);
    Play(sound);
    return true;
}

bool SndSoundStartScript(CSoundImp& sound, HSndScriptCode code)
{
    if (sound.wasClosed || s_state->schedule.Count() >= MOST_SCRIPTS)
        return false;
    sound.script = SndScriptContextCreate(code, sound.params);
    if (!sound.script)
        return false;
    for (const SndSignal& signal : sound.signals)
        SndScriptSetSignal(sound.script.get(), signal.name, signal.value);
    sound.signals.Free();
    sound.inQueue.Unlink();
    sound.due = SndGetTime();
    s_state->schedule.Insert(sound);
    return true;
}

void SndSoundEnd(CSoundImp& sound)
{
    if (std::exchange(sound.hasEnded, true))
        return;
    s_state->ended.Append(sound);
    sound.inQueue.Unlink();
    sound.inSchedule.Unlink();
    sound.inOneShots.Unlink();
    sound.inWaitingLoops.Unlink();
    sound.inZones.Unlink();
    if (CSoundHandle* handle = std::exchange(sound.handle, nullptr))
        handle->sound = nullptr;
    if (sound.params.flags & SND_HAS_VOICE && ED_CHECK(sound.category->playing > 0))
        --sound.category->playing;
    if (sound.ownBytes)
    {
        SndCacheReturnOwnBytes(*sound.entry, sound.ownBytes);
        --s_state->ownData;
    }
    s_state->streams -= sound.decode != nullptr;
    sound.buffer = {};
    sound.script.reset();
    sound.decode.reset();
}

void SndSoundFreeEnded()
{
    while (CSoundImp* sound = s_state->ended.PopFirst())
    {
        SndCacheRemoveSound(*sound->entry, *sound);
        s_state->sounds.Delete(sound);
        --s_state->records;
    }
}

void SndSoundCategoryChanged(CSoundImp& sound, SndVolume category)
{
    if (SndCategoryOf(sound.params.flags) == category)
        ApplyVolume(sound);
}

SndAttenuation SndComputeVolume(const SndPlayParams& params)
{
    if (SndIsSilencedByFocus())
        return SND_SILENT;
    SndAttenuation volume =
        SndGetCategoryAttenuation(SndCategoryOf(params.flags)) + params.volume + params.handleVolume;
    if (params.flags & SND_CATEGORY_SET)
        volume = volume + SndCategoryFind(params.category)->volume;
    return std::clamp(volume, SND_SILENT, SndAttenuation());
}

// ---- Steps of an update ---------------------------------------------------------------------------------------------

// One sound that plays is asked each time, so this takes no longer with many of them.
void SndSoundRetireOneShots()
{
    while (CSoundImp* sound = s_state->oneShots.First())
    {
        if (IsOneShotActive(*sound))
        {
            s_state->oneShots.Append(*sound);
            return;
        }
        SndSoundEnd(*sound);
    }
}

void SndSoundStartWaitingLoops()
{
    while (CSoundImp* sound = s_state->waitingLoops.First())
    {
        Play(*sound);
        if (sound->inWaitingLoops.IsLinked())
            return;     // the others would find no channel either
    }
}

void SndSoundRunScripts()
{
    while (CSoundImp* sound = s_state->schedule.First())
    {
        if (TimeDiff(sound->due, SndGetTime()) > 0)
            return;
        // What the script calls may end this very sound.
        const Owned<HSndScriptContext> script(HandleDuplicate(sound->script.get()));
        const uint32_t delay = SndScriptRun(script.get());
        if (sound->hasEnded)
            continue;
        if (SndScriptTakeReverbChange(script.get()))
            SndReverbAddZone(*sound);
        if (delay == 0)
        {
            SndSoundEnd(*sound);
            continue;
        }
        s_state->schedule.Remove(*sound);
        sound->due = SndGetTime() + delay;
        s_state->schedule.Insert(*sound);
    }
}

void SndSoundAssignVoices()
{
    Array<CSoundImp*>& near = s_state->chosen;
    near.Clear();
    for (CSoundImp& sound : s_state->placedLoops)
    {
        sound.distanceSquared = DistanceSquared(sound);
        if (sound.hasEnded)
            continue;
        if (IsAudible(sound))
            near.Append(&sound);
        else
            LoseVoice(sound);
    }
    std::sort(near.begin(), near.end(),
              [](const CSoundImp* a, const CSoundImp* b)
              {
                  return a->category->id != b->category->id ? a->category->id < b->category->id
                                                            : a->distanceSquared < b->distanceSquared;
              });
    uint32_t place = 0;     // among those of its category
    for (size_t i = 0; i < near.Count(); ++i, ++place)
    {
        CSoundImp& sound = *near[i];
        if (i > 0 && near[i - 1]->category != sound.category)
            place = 0;
        place < sound.category->limit ? RestoreVoice(sound) : LoseVoice(sound);
    }
}

void SndSoundStepTimed()
{
    const TimeMs now = SndGetTime();
    for (CSoundImp& sound : s_state->timed)
    {
        if (sound.hasEnded || !sound.buffer)
            continue;
        const uint32_t waited = now - sound.lastEnvelopeStep;
        if (sound.params.flags & SND_ENVELOPES && waited >= SndGetQualityLevel().categoryStep)
        {
            StepEnvelopes(sound, waited);
            sound.lastEnvelopeStep = now;
        }
        if (sound.params.flags & SND_LEVEL && now != sound.lastLevelStep)
        {
            SndCacheStepLevel(*sound.entry, now - sound.lastLevelStep);
            sound.lastLevelStep = now;
        }
        if (!(sound.params.flags & (SND_ENVELOPES | SND_LEVEL)))
            sound.inTimed.Unlink();
    }
}

void SndSoundStepReverb()
{
    s_state->sightTests = 0;
    for (size_t i = 0; i < s_state->queue.Count(); ++i)
        if (CSoundImp& sound = *s_state->queue.GetAt(i); sound.buffer && sound.params.flags & SND_PLACED)
            ApplyReverb(sound);
}

// ---- All of them ----------------------------------------------------------------------------------------------------

void SndSoundVolumesChanged()
{
    for (size_t i = 0; i < s_state->queue.Count(); ++i)
        ApplyVolume(*s_state->queue.GetAt(i));
}

void SndSoundStopAll(uint32_t fadeMs)
{
    for (size_t i = 0; i < s_state->queue.Count(); ++i)
        FadeOut(*s_state->queue.GetAt(i), fadeMs);
    while (CSoundImp* script = s_state->schedule.First())
        SndSoundEnd(*script);
    while (CSoundImp* sound = s_state->queue.First())
        SndSoundEnd(*sound);
    for (CSoundImp& sound : s_state->placedLoops)
        SndSoundEnd(sound);
}

void SndSoundRestart()
{
    // Scripts may have played others of them.
    Array<CSoundImp*>& scripts = s_state->chosen;
    scripts.Clear();
    for (size_t i = 0; i < s_state->schedule.Count(); ++i)
        scripts.Append(s_state->schedule.GetAt(i));
    for (CSoundImp* sound : scripts)
    {
        if (sound->hasEnded)
            continue;
        SndScriptReset(sound->script.get());
        s_state->schedule.Remove(*sound);
        sound->due = SndGetTime();
        s_state->schedule.Insert(*sound);
    }
    while (CSoundImp* sound = s_state->queue.First())
        SndSoundEnd(*sound);
    for (CSoundImp& sound : s_state->placedLoops)
        SndSoundEnd(sound);
    SndSoundFreeEnded();
}

void SndSoundDestroyAll()
{
    SndSoundStopAll(0);
    SndSoundFreeEnded();
    s_state->sounds.FreeAll();
    s_state->chosen.Free();
}

uint32_t SndSoundCount(SndStat kind)
{
    const auto queued = static_cast<uint32_t>(s_state->queue.Count());
    switch (kind)
    {
    case SndStat::SOUNDS:
        return queued - std::min(queued, s_state->ownData);
    case SndStat::STREAMS:
        return s_state->ownData;
    case SndStat::SCRIPTS:
        return static_cast<uint32_t>(s_state->schedule.Count());
    default:
        return 0;
    }
}
