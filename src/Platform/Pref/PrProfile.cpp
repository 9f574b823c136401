// The preferences that this computer keeps: a text profile in the data archive.

#include "Base/rtl/File.h"
#include "Base/rtl/Log.h"
#include "Base/rtl/Profile.h"
#include "Platform/Os/OsUrl.h"
#include "Platform/Pref/PrInt.h"

namespace
{
constexpr FileId PROFILE_FILE{3};
constexpr const char16_t* SECTION = u"Prefs";

// The stream that holds them. What the disk fails to read may be whole at the next start, so it stays as it is, and the
// next stream takes its place meanwhile.
constexpr uint8_t LAST_STREAM = 7;
uint8_t s_stream = 0;

FileContent ReadStored()
{
    for (s_stream = 0;; ++s_stream)
    {
        FileContent content({PROFILE_FILE, s_stream});
        if (!content.IsUnreadable() || s_stream == LAST_STREAM)
            return content;
        LogPrint(LOG_FAILURE,
                 "The disk failed to read the preferences. They are kept, and new ones saved beside them.");
    }
}

// Such a language isn't kept: the next start takes that of the system, which may be another one then.
bool IsLanguageOfSystem(PrNumber row)
{
    if (row != PR_NUMBER_LANGUAGE && row != PR_NUMBER_LANGUAGE_AUDIO)
        return false;
    const bool isChosen =
        row == PR_NUMBER_LANGUAGE ? PrGetFlag(PR_FLAG_LANGUAGE_CHOSEN) : !PrGetFlag(PR_FLAG_AUDIO_MATCHES_TEXT);
    return !isChosen && PrGetNumber(row) == PrConstGetNumber(row)->clamp(row, OsGetUserLanguage());
}
}

// Each value has the current one as its default, so one that is missing or no number stays as it is.
void PrLoadLocalProfile()
{
    constexpr PrGroup GROUP = PrGroup::LOCAL;
    HProfile profile = ProfileCreate();
    if (FileContent stored = ReadStored(); stored && ProfileParse(profile, stored.Text()))
    {
        const auto unsignedOf = [&](const char16_t* name, uint32_t held)
        { return ProfileGetUnsigned(profile, SECTION, name, held, 0); };

        for (PrFlag row{}; (row = PrNextFlagOfGroup(GROUP, row)) < PR_FLAG_COUNT; ++row)
            PrStoreFlag(row, unsignedOf(PrConstGetFlag(row)->name, PrGetFlag(row)), PrSave::NO);
        for (PrEnum row{}; (row = PrNextEnumOfGroup(GROUP, row)) < PR_ENUM_COUNT; ++row)
            PrStoreChoice(row, unsignedOf(PrConstGetEnum(row)->name, PrGetChoiceIndex(row)), PrSave::NO);
        for (PrNumber row{}; (row = PrNextNumberOfGroup(GROUP, row)) < PR_NUMBER_COUNT; ++row)
            PrStoreNumber(row, unsignedOf(PrConstGetNumber(row)->name, PrGetNumber(row)), PrSave::NO);
        for (PrString row{}; (row = PrNextStringOfGroup(GROUP, row)) < PR_STRING_COUNT; ++row)
            PrStoreString(row, ProfileGetString(profile, SECTION, PrConstGetString(row)->name, PrGetString(row), 0),
                          PrSave::NO);
    }
    HandleClose(profile);
}

void PrSaveLocalProfile()
{
    constexpr PrGroup GROUP = PrGroup::LOCAL;
    HProfile profile = ProfileCreate();
    for (PrFlag row{}; (row = PrNextFlagOfGroup(GROUP, row)) < PR_FLAG_COUNT; ++row)
        ProfileSetUnsigned(profile, SECTION, PrConstGetFlag(row)->name, PrGetFlag(row) != 0, 0);
    for (PrEnum row{}; (row = PrNextEnumOfGroup(GROUP, row)) < PR_ENUM_COUNT; ++row)
        ProfileSetUnsigned(profile, SECTION, PrConstGetEnum(row)->name, PrGetChoiceIndex(row), 0);
    for (PrNumber row{}; (row = PrNextNumberOfGroup(GROUP, row)) < PR_NUMBER_COUNT; ++row)
        if (!IsLanguageOfSystem(row))
            ProfileSetUnsigned(profile, SECTION, PrConstGetNumber(row)->name, PrGetNumber(row), 0);
    for (PrString row{}; (row = PrNextStringOfGroup(GROUP, row)) < PR_STRING_COUNT; ++row)
        ProfileSetString(profile, SECTION, PrConstGetString(row)->name, PrGetString(row), 0);
    char16_t name[FILE_ID_NAME_SIZE];
    FileIdToName(PROFILE_FILE, s_stream, name);
    if (!ProfileSave(profile, name))
        LogPrint(LOG_FAILURE, "Failed to write preferences file to archive.");
    HandleClose(profile);
}
