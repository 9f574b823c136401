#include "Base/rtl/BlockPool.h"
#include "Base/rtl/Lasting.h"
#include "Base/rtl/Log.h"
#include "Base/rtl/Mem.h"
#include "Sound/SndInt.h"

#include <atomic>

namespace
{
constexpr uint32_t MB = 1 << 20;

// Those without content take no part of the budget: servers may name files without end that nobody has.
constexpr size_t MOST_ENTRIES = 4096;

// Whatever else the game needs is read behind them.
constexpr uint32_t MOST_READ_AT_ONCE = 4;

struct State
{
    Hash<CSndCacheImp, &CSndCacheImp::byName, &CSndCacheImp::name, HashByTextIW> entries;
    List<CSndCacheImp, &CSndCacheImp::inLoading> loading;
    List<CSndCacheImp, &CSndCacheImp::inIdle> idle;     // without sounds, the longest so first
    BlockPool<CSndCacheImp> pool;
    uint32_t reading = 0;                // files
    std::atomic<uint32_t> bytes = 0;     // the decode thread looks at it
    uint32_t budget = 64 * MB;
};
constinit Lasting<State> s_state;

// ---- What counts against the budget ---------------------------------------------------------------------------------

void AddBytes(CSndCacheImp& entry, uint32_t bytes)
{
    entry.bytes += bytes;
    s_state->bytes += bytes;
}

void ReturnBytes(CSndCacheImp& entry, uint32_t bytes)
{
    if (!ED_CHECK(bytes <= entry.bytes && bytes <= s_state->bytes))
        return;
    entry.bytes -= bytes;
    s_state->bytes -= bytes;
}

// ---- Entries --------------------------------------------------------------------------------------------------------

// Buffers are made for what their sounds will do, so these differ.
CSndCacheImp* Find(const char16_t* name, uint32_t flags)
{
    return s_state->entries.FindHashed(
        HashByTextIW::Hash(name), [&](const CSndCacheImp& entry)
        { return (entry.flags & SND_CONTROLS) == (flags & SND_CONTROLS) && HashByTextIW::Equal(entry.name, name); });
}

CSndCacheImp& Create(const char16_t* name, uint32_t flags)
{
    CSndCacheImp& entry = *s_state->pool.New();
    entry.flags = flags;
    StrCopyW(entry.name, name, std::size(entry.name));
    s_state->entries.Insert(entry);
    return entry;
}

void Destroy(CSndCacheImp& entry)
{
    if (!ED_CHECK(entry.sounds.IsEmpty()))
        return;
    ReturnBytes(entry, entry.bytes);
    s_state->reading -= entry.file != nullptr;
    if (entry.filter)
        SndFilterRelease(entry.filter);
    s_state->pool.Delete(&entry);
}

template <typename Accept>
bool HasSound(const CSndCacheImp& entry, Accept&& accept)
{
    for (const CSoundImp& sound : entry.sounds)
        if (!sound.hasEnded && accept(sound))
            return true;
    return false;
}

// ---- Loading --------------------------------------------------------------------------------------------------------

bool IsLoaded(const CSndCacheImp& entry)
{
    return !entry.isUsable || entry.buffer || entry.script || entry.content;
}

// Sounds that nobody would miss, or hear, aren't decoded while there is much to do.
bool IsWorthDecoding(const CSoundImp& sound)
{
    constexpr float LEAST_VOLUME = 0.01f;
    const uint32_t flags = sound.params.flags;
    const SndVolume category = SndCategoryOf(flags);
    return flags & SND_LOOPS || category == SndVolume::MUSIC || category == SndVolume::DIALOG ||
           (SndGetCategoryVolume(category) >= LEAST_VOLUME &&
            SndThreadGetPendingDecodes() < SndGetQualityLevel().decodeLimit);
}

void ReadScript(CSndCacheImp& entry, const FileContent& content)
{
    constexpr size_t LONGEST = 256 << 10;     // jumps reach a quarter of it, and ready to run each byte takes eight
    const Owned<HRiff> file(content.Bytes().size() <= LONGEST ? RiffOpen(RIFF_IN_PLACE | RIFF_WHOLE, content.Bytes())
                                                              : nullptr);
    entry.isUsable = file != nullptr;
    if (!file)
        return;
    entry.script = SndScriptCodeCreate(entry.name, file.get());
    AddBytes(entry, static_cast<uint32_t>(content.Bytes().size()));
}

// The file has been read: what is it?
void Read(CSndCacheImp& entry)
{
    auto content = std::make_shared<const FileContent>(std::move(entry.file));
    --s_state->reading;
    entry.foundNoRoom = content->Bytes().size() + s_state->bytes + SndThreadGetDecodingBytes() > SND_MOST_BYTES;
    entry.isUsable = !content->Bytes().empty() && !entry.foundNoRoom;
    if (!entry.isUsable)
        return;
    if (RiffGetFileType(content->Bytes()) == SND_SCRIPT_FILE)
        return ReadScript(entry, *content);
    if (!HasSound(entry, IsWorthDecoding))
        return;
    if (entry.flags & SND_LEVEL && !entry.filter)
        entry.filter = SndFilterCreate();
    if (SndShouldStream(content->Bytes(), entry.flags))
    {
        entry.flags |= SND_OWN_DATA;
        AddBytes(entry, static_cast<uint32_t>(content->Bytes().size()));
        entry.content = std::move(content);
    }
    else
        entry.decode = SndDecodeTaskCreate(std::move(content), entry.flags, entry.filter);
}

// False while there is something to wait for.
bool Load(CSndCacheImp& entry)
{
    if (IsLoaded(entry))
        return true;
    if (!entry.decode)
    {
        if (!entry.file && s_state->reading >= MOST_READ_AT_ONCE)
            return false;
        if (!entry.file)
        {
            entry.file.reset(FileOpen(entry.name, FILE_ACCESS_READ));
            s_state->reading += entry.file != nullptr;
        }
        if (!entry.file)
        {
            LogPrint(LOG_FAILURE, "Sound '%S' not found", FileShownName(entry.name).Text());
            entry.isUsable = false;
            return true;
        }
        if (!FileIsReadComplete(entry.file.get()))
            return false;
        Read(entry);
    }
    if (!entry.decode)
        return true;
    SndDecoded decoded;
    if (!SndDecodeTaskPoll(entry.decode, decoded))
        return false;
    entry.isUsable = static_cast<bool>(decoded.buffer);
    entry.buffer = std::move(decoded.buffer);
    entry.format = decoded.format;
    AddBytes(entry, decoded.bytes);
    return true;
}

// Lets a sound begin. False while it waits for data of its own.
bool Start(CSndCacheImp& entry, CSoundImp& sound)
{
    if (entry.flags & SND_OWN_DATA && entry.isUsable && !SndSoundFetchOwnData(sound))
        return false;
    const bool hasStarted =
        entry.isUsable && (entry.script ? SndSoundStartScript(sound, entry.script.get()) : SndSoundStartVoice(sound));
    if (!hasStarted)
        SndSoundEnd(sound);
    return true;
}

void Wait(CSndCacheImp& entry)
{
    if (!entry.inLoading.IsLinked())
        s_state->loading.Append(entry);
}

// The level is read from the start with each new sound.
void ResetLevel(const CSndCacheImp& entry)
{
    if (entry.filter)
        SndFilterResetChain(entry.filter);
}

void Advance(CSndCacheImp& entry)
{
    if (!Load(entry))
        return Wait(entry);
    bool isBusy = false;
    for (CSoundImp& sound : entry.sounds)
        if (!sound.hasEnded && !SndSoundHasStarted(sound))
            isBusy |= !Start(entry, sound);
    isBusy ? Wait(entry) : entry.inLoading.Unlink();
    ResetLevel(entry);
}
}

void SndCacheFind(const char16_t* name, CSoundHandle* handle, const SndPlayParams& params)
{
    CSndCacheImp* entry = Find(name, params.flags);
    if (entry && params.flags & SND_UNIQUE && HasSound(*entry, [](const CSoundImp&) { return true; }))
        return;
    if (!entry)
        entry = &Create(name, params.flags);
    entry->isUsable |= std::exchange(entry->foundNoRoom, false);
    entry->inIdle.Unlink();
    SndSoundAdd(*entry, handle, params);
    if (entry->sounds.Last()->hasEnded)     // there are enough
        return;
    if (!IsLoaded(*entry) || entry->inLoading.IsLinked())
        return Advance(*entry);

    // Only the new one hasn't started.
    if (!Start(*entry, *entry->sounds.Last()))
        Wait(*entry);
    ResetLevel(*entry);
}

void SndCacheRemoveSound(CSndCacheImp& entry, CSoundImp& sound)
{
    sound.ofEntry.Unlink();
    if (entry.sounds.IsEmpty())
        s_state->idle.Append(entry);
}

SndBufferRef SndCacheDuplicate(CSndCacheImp& entry)
{
    if (!ED_CHECK(!(entry.flags & SND_OWN_DATA)) || !entry.isUsable)
        return {};
    if (!entry.buffer)
    {
        Wait(entry);
        return {};
    }
    SndBufferRef copy(SndGetDevice()->DsDup(entry.buffer.Get()));

    // The buffer may be lost, so it is decoded once more. If that doesn't help, the device has no room for now.
    if (!copy && !entry.hasRefusedCopy)
    {
        entry.buffer = {};
        ReturnBytes(entry, entry.bytes);
    }
    entry.hasRefusedCopy = !copy;
    return copy;
}

// ---- Data that a sound has for itself -------------------------------------------------------------------------------

Owned<HDecodeTask> SndCacheStartOwnDecode(CSndCacheImp& entry, uint32_t flags)
{
    return SndDecodeTaskCreate(entry.content, flags | SND_OWN_DATA, entry.filter);
}

bool SndCachePollOwnDecode(CSndCacheImp& entry, Owned<HDecodeTask>& task, SndDecoded& decoded)
{
    if (!SndDecodeTaskPoll(task, decoded))
        return false;
    if (decoded.buffer)
        entry.format = decoded.format;
    return true;
}

void SndCacheAddOwnBytes(CSndCacheImp& entry, uint32_t bytes)
{
    AddBytes(entry, bytes);
}

void SndCacheReturnOwnBytes(CSndCacheImp& entry, uint32_t bytes)
{
    ReturnBytes(entry, bytes);
}

void SndCacheMarkUnusable(CSndCacheImp& entry)
{
    entry.isUsable = false;
}

// ---- How loud it is -------------------------------------------------------------------------------------------------

float SndCacheStepLevel(CSndCacheImp& entry, uint32_t ms)
{
    if (entry.filter)
    {
        SndFilterSetStep(entry.filter, ms);
        entry.level = SndFilterReadLevel(entry.filter);
    }
    return entry.level;
}

float SndCacheGetLevel(const CSndCacheImp& entry)
{
    return entry.level;
}

// ---- All of them ----------------------------------------------------------------------------------------------------

void SndCacheUpdate()
{
    for (CSndCacheImp& entry : s_state->loading)
        Advance(entry);
}

bool SndCacheIsLoading()
{
    return !s_state->loading.IsEmpty();
}

void SndCacheEvict()
{
    while ((s_state->bytes >= s_state->budget || s_state->entries.Count() > MOST_ENTRIES) && !s_state->idle.IsEmpty())
        Destroy(*s_state->idle.First());
}

void SndCacheCategoryChanged(SndVolume category)
{
    for (const CSndCacheImp& entry : s_state->entries)
        for (CSoundImp& sound : entry.sounds)
            if (!sound.hasEnded)
                SndSoundCategoryChanged(sound, category);
}

void SndCacheReset()
{
    for (CSndCacheImp& entry : s_state->entries)
        if (!entry.script)
            Destroy(entry);
}

void SndCacheDestroy()
{
    for (CSndCacheImp& entry : s_state->entries)
        Destroy(entry);
    s_state->pool.FreeAll();
}

void SndCacheSetBudget()
{
    const uint32_t memory = MemGetStatus().totalPhysical;
    s_state->budget = (memory < 272 ? 16 : memory < 400 ? 32 : 64) * MB;
}

uint32_t SndCacheGetBytes()
{
    return s_state->bytes;
}
