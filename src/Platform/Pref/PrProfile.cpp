// The preferences that this computer keeps: a text profile in the data archive, and texts among the user's own values.

#include "Base/rtl/File.h"
#include "Base/rtl/Log.h"
#include "Base/rtl/Path.h"
#include "Base/rtl/Profile.h"
#include "Platform/Exe/ExeFile.h"
#include "Platform/Install/InInstall.h"
#include "Platform/Os/OsPath.h"
#include "Platform/Os/OsReg.h"
#include "Platform/Os/OsUrl.h"
#include "Platform/Pref/PrInt.h"

#include <optional>
#include <string>

namespace
{
constexpr FileId PROFILE_FILE{3};
constexpr const char16_t* SECTION = u"Prefs";
constexpr PrGroup GROUP = PrGroup::LOCAL;

// What the disk fails to read may be whole at the next start, so it stays as it is. The next stream gets what the player
// changes meanwhile, and counts more.
constexpr uint8_t LAST_STREAM = 7;
struct State
{
    uint8_t stream = 0;         // to save them in
    uint8_t last = 0;           // of those that have some
    Owned<HProfile> before;     // the values without those of that stream; none for the first
} s_state;

// Such a language isn't kept: the next start takes that of the system, which may be another one then.
bool IsLanguageOfSystem(PrNumber row)
{
    if (row != PR_NUMBER_LANGUAGE && row != PR_NUMBER_LANGUAGE_AUDIO)
        return false;
    const bool isChosen =
        row == PR_NUMBER_LANGUAGE ? PrGetFlag(PR_FLAG_LANGUAGE_CHOSEN) : !PrGetFlag(PR_FLAG_AUDIO_MATCHES_TEXT);
    return !isChosen && PrGetNumber(row) == PrConstGetNumber(row)->clamp(row, OsGetUserLanguage());
}

// Each value has the current one as its default, so one that is missing or no number stays as it is.
void Apply(HProfile profile)
{
    const auto unsignedOf = [&](const char16_t* name, uint32_t held)
    { return ProfileGetUnsigned(profile, SECTION, name, held, 0); };

    for (PrFlag row{}; (row = PrNextFlagOfGroup(GROUP, row)) < PR_FLAG_COUNT; ++row)
        PrStoreFlag(row, unsignedOf(PrConstGetFlag(row)->name, PrGetFlag(row)), PrSave::NO);
    for (PrEnum row{}; (row = PrNextEnumOfGroup(GROUP, row)) < PR_ENUM_COUNT; ++row)
        PrStoreChoice(row, unsignedOf(PrConstGetEnum(row)->name, PrGetChoiceIndex(row)), PrSave::NO);
    for (PrNumber row{}; (row = PrNextNumberOfGroup(GROUP, row)) < PR_NUMBER_COUNT; ++row)
        PrStoreNumber(row, unsignedOf(PrConstGetNumber(row)->name, PrGetNumber(row)), PrSave::NO);
}

// The values as they are; beside others only those that differ.
Owned<HProfile> Collect(HProfile others)
{
    Owned<HProfile> profile(ProfileCreate());
    const auto add = [&](const char16_t* name, uint32_t value)
    {
        if (!others || ProfileGetUnsigned(others, SECTION, name, ~value, 0) != value)
            ProfileSetUnsigned(profile.get(), SECTION, name, value, 0);
    };
    for (PrFlag row{}; (row = PrNextFlagOfGroup(GROUP, row)) < PR_FLAG_COUNT; ++row)
        add(PrConstGetFlag(row)->name, PrGetFlag(row) != 0);
    for (PrEnum row{}; (row = PrNextEnumOfGroup(GROUP, row)) < PR_ENUM_COUNT; ++row)
        add(PrConstGetEnum(row)->name, PrGetChoiceIndex(row));
    for (PrNumber row{}; (row = PrNextNumberOfGroup(GROUP, row)) < PR_NUMBER_COUNT; ++row)
        if (!IsLanguageOfSystem(row))
            add(PrConstGetNumber(row)->name, PrGetNumber(row));
    return profile;
}

// The texts say with what the player logs in. They are the user's own, since all users of the computer can read the archive. Each
// folder of the game has its own: he may play from two, with two accounts or on the servers of two realms.
std::u16string NameOfText(PrString row)
{
    char16_t folder[PATH_SIZE];
    PathGetExeFolder(folder, PATH_SIZE);
    return std::u16string(PrConstGetString(row)->name) + u' ' + folder;
}

void LoadTexts()
{
    char16_t path[PATH_SIZE];
    const HKEY key = OsRegOpenKey(HKEY_CURRENT_USER, InGetProductKey(PATH_SIZE, path), KEY_READ);
    for (PrString row{}; (row = PrNextStringOfGroup(GROUP, row)) < PR_STRING_COUNT; ++row)
    {
        char16_t text[PR_STRING_LENGTH];
        OsRegGetString(key, NameOfText(row).c_str(), PR_STRING_LENGTH, text);
        PrStoreString(row, text, PrSave::NO);
    }
    OsRegCloseKey(key);
}

void SaveTexts()
{
    char16_t path[PATH_SIZE];
    const HKEY key = OsRegCreateKey(HKEY_CURRENT_USER, InGetProductKey(PATH_SIZE, path), KEY_ALL_ACCESS);
    for (PrString row{}; (row = PrNextStringOfGroup(GROUP, row)) < PR_STRING_COUNT; ++row)
        OsRegSetString(key, NameOfText(row).c_str(), PrGetString(row));
    OsRegCloseKey(key);
}

bool Save(HProfile profile, uint8_t stream)
{
    char16_t name[FILE_ID_NAME_SIZE];
    FileIdToName(PROFILE_FILE, stream, name);
    return ProfileSave(profile, name);
}
}

void PrLoadLocalProfile()
{
    s_state = {};
    for (uint8_t stream = 0; stream <= LAST_STREAM; ++stream)
    {
        FileContent stored({PROFILE_FILE, stream});
        if (!stored)
            break;
        const Owned<HProfile> profile(ProfileCreate());
        if (stored.IsUnreadable() && stream < LAST_STREAM)
        {
            s_state.stream = static_cast<uint8_t>(stream + 1);
            s_state.before = Collect(nullptr);
            LogPrint(LOG_FAILURE,
                     "The disk failed to read the preferences. They are kept, and new ones saved beside them.");
        }
        else if (ProfileParse(profile.get(), stored.Text()))
        {
            Apply(profile.get());
            s_state.last = stream;
        }
    }
    LoadTexts();
}

void PrSaveLocalProfile()
{
    SaveTexts();
    std::optional<ExeFileOneCommit> together;
    if (s_state.last > s_state.stream)
        together.emplace(FileGetBackend(HArchive{}));
    if (!Save(Collect(s_state.before.get()).get(), s_state.stream))
        return LogPrint(LOG_FAILURE, "Failed to write preferences file to archive.");
    if (!together)
        return;
    const Owned<HProfile> none(ProfileCreate());     // that stream has it all now
    while (s_state.last > s_state.stream && Save(none.get(), s_state.last))
        --s_state.last;
}
