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

struct ProfileName
{
    char16_t text[4];
    ProfileName() { FileIdToNameNoStream(PROFILE_FILE, text); }
};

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
    if (ProfileLoad(profile, ProfileName().text))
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
    if (!ProfileSave(profile, ProfileName().text))
        LogPrint(LOG_FAILURE, "Failed to write preferences file to archive.");
    HandleClose(profile);
}
