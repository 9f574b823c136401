#include "Base/rtl/BlockPool.h"
#include "Base/rtl/Lasting.h"
#include "Base/rtl/Log.h"
#include "Base/rtl/Profile.h"
#include "Base/rtl/Str.h"
#include "Platform/Os/OsStr.h"
#include "Sound/SndInt.h"

#include <algorithm>
#include <cmath>

namespace
{
constexpr uint32_t NO_LIMIT = ~0u;
constexpr uint32_t LEAST_CHANGE = 2;     // smaller ones of a limit are passed over, so that sounds don't come and go
constexpr size_t LONGEST_NAME = sizeof(SndCategoryRecord::name) / sizeof(char16_t) - 1;

struct State
{
    Hash<SndCategoryRecord, &SndCategoryRecord::byId, &SndCategoryRecord::id> records;
    BlockPool<SndCategoryRecord> pool;
    bool hasFile = false;     // else categories that nobody defined allow a few sounds
    bool hasSolo = false;
};
constinit Lasting<State> s_state;

uint32_t Limit(const SndCategoryRecord& record)
{
    if (record.mute || (s_state->hasSolo && !record.solo))
        return 0;
    if (record.mostSounds < 0)
        return NO_LIMIT;
    const double least = std::max(record.leastSounds, 0);
    const double wanted = least + SndGetLoadFactor() * (record.mostSounds - least);
    const auto limit = static_cast<uint32_t>(std::nearbyint(wanted));
    const uint32_t change = limit > record.limit ? limit - record.limit : record.limit - limit;
    return change >= LEAST_CHANGE ? limit : record.limit;
}

void ReadRecord(HProfile profile, const char16_t* name)
{
    char narrow[LONGEST_NAME + 1];
    OsStrToAnsi(narrow, name, sizeof narrow);
    const auto read = [&](const char16_t* key, int32_t fallback)
    { return ProfileGetInt(profile, name, key, fallback); };

    SndCategoryRecord& record = *SndCategoryGet(SndNameCode(narrow));
    record.volume = {std::clamp(read(u"Volume", 0), SND_SILENT.hundredths, -SND_SILENT.hundredths)};
    record.effects = read(u"Effects", SND_SILENT.hundredths);
    record.leastSounds = read(u"MinSounds", 4);
    record.mostSounds = read(u"MaxSounds", 8);
    record.soundType = static_cast<uint32_t>(SndCategoryOf(static_cast<uint32_t>(read(u"SoundType", 0))));
    record.placeMode = static_cast<uint32_t>(read(u"3DMode", 0));
    record.solo = read(u"Solo", 0);
    record.mute = read(u"Mute", 0);
    StrCopyW(record.name, name, std::size(record.name));
    s_state->hasSolo |= record.solo;
    record.limit = static_cast<uint32_t>(std::max(record.mostSounds, 0));
    record.limit = Limit(record);
}
}

Owned<HProfile> SndReadProfile(const FileRef& file, const char16_t* kind)
{
    if (file.path ? !*file.path : file.id == FILE_ID_NONE)
        return nullptr;
    Owned<HProfile> profile(ProfileCreate());
    bool isThere;
    {
        FileContent content(file);
        isThere = static_cast<bool>(content);
        if (isThere && ProfileParse(profile.get(), content.Text()))
            return profile;
    }
    LogPrintW(LOG_FAILURE, u"Sound: Failed to load %s init file %s", kind, FileShownName(file).Text());
    if (isThere && !file.path)
    {
        FileArchiveDelete(nullptr, file.id);
        FileArchiveSetWriteThrough(nullptr, true);
    }
    return nullptr;
}

void SndLoadCategoryFile(const FileRef& file)
{
    const Owned<HProfile> profile = SndReadProfile(file, u"category");
    s_state->hasFile = profile != nullptr;
    if (!profile)
        return;
    const Owned<HProfSectionEnum> sections(ProfileSectionEnumCreate(profile.get()));
    while (const char16_t* name = ProfileSectionEnumNext(sections.get()))
    {
        if (StrLenW(name) <= LONGEST_NAME)
            ReadRecord(profile.get(), name);
        else
            LogPrint(LOG_FAILURE, "Sound: Category name '%S' is longer than seven characters", name);
    }
}

SndCategoryRecord* SndCategoryFind(uint32_t id)
{
    SndCategoryRecord* record = s_state->records.Find(id);
    return record ? record : SndCategoryGet(SND_CATEGORY_ID_DEFAULT);
}

SndCategoryRecord* SndCategoryGet(uint32_t id)
{
    if (SndCategoryRecord* record = s_state->records.Find(id))
        return record;
    SndCategoryRecord* record = s_state->pool.New();
    record->id = id;
    if (!s_state->hasFile)
    {
        record->leastSounds = 4;
        record->mostSounds = 12;
        record->limit = 8;
    }
    s_state->records.Insert(*record);
    return record;
}

void SndCategoryUpdateLimits()
{
    for (SndCategoryRecord& record : s_state->records)
        record.limit = Limit(record);
}

void SndCategoryFreeAll()
{
    s_state->records.UnlinkAll();
    s_state->pool.FreeAll();
    s_state->hasFile = s_state->hasSolo = false;
}
