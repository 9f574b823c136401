#include "Net/Client/GcAccount.h"

#include "Base/rtl/Str.h"
#include "Net/Client/GcAuthCmd.h"

namespace
{
// More than any account has: what a server sends must not fill the memory.
constexpr size_t MOST_CHARACTERS = 1024;
constexpr size_t MOST_ENTRIES = 4096;
}

GcAccount& GcGetAccount()
{
    static GcAccount s_account;
    return s_account;
}

void GcAccountExpect()
{
    GcAccount& account = GcGetAccount();
    account.entries.Clear();
    account.listed.Clear();
    account.settingsState = GC_PENDING;
}

void GcAccountReset()
{
    GcAccountExpect();
    GcGetAccount().features.Clear();
    GcGetAccount().characterName[0] = 0;
    GcGetAccount().characterBlock = {};
}

void GcAccountSetFeatures(std::span<const uint8_t> list)
{
    Array<GcFeature>& features = GcGetAccount().features;
    features.Resize(list.size() / sizeof(GcFeature));
    MemCopy(features.Data(), list.data(), features.Count() * sizeof(GcFeature));
    std::sort(features.begin(), features.end(), [](GcFeature a, GcFeature b) { return a.id < b.id; });
}

void GcAccountSetMasks(const GcMasks& masks)
{
    GcGetAccount().masks = masks;
    GcGetAccount().fixedMasks = masks;     // no kind of account changes them yet
}

GcCharacterSummary* GcAccountFindCharacter(const char16_t* name)
{
    for (GcCharacterSummary& character : GcGetAccount().characters)
        if (!StrCompareW(character.name, name))
            return &character;
    return nullptr;
}

void GcAccountListCharacter(const GcCharacterSummary& character)
{
    if (GcGetAccount().listed.Count() < MOST_CHARACTERS)
        GcGetAccount().listed.Add(character);
}

void GcAccountTakeListed()
{
    GcAccount& account = GcGetAccount();
    account.characters.Clear();
    for (const GcCharacterSummary& character : account.listed)
        if (GcCharacterSummary* added = GcAccountAddCharacter(character.name))
            *added = character;
    account.listed.Clear();
}

void GcAccountForgetDeleted(const char16_t* name)
{
    Array<GcCharacterSummary>& characters = GcGetAccount().characters;
    if (const GcCharacterSummary* character = GcAccountFindCharacter(name); character && character->flag)
        characters.Remove(static_cast<size_t>(character - characters.Data()));
}

GcCharacterSummary* GcAccountAddCharacter(const char16_t* name)
{
    if (GcCharacterSummary* known = GcAccountFindCharacter(name))
        return known;
    Array<GcCharacterSummary>& characters = GcGetAccount().characters;
    if (characters.Count() >= MOST_CHARACTERS)
        return nullptr;
    GcCharacterSummary& added = characters.Add(GcCharacterSummary{});
    StrCopyW(added.name, name, std::size(added.name));
    return &added;
}

bool GcAccountAddEntry(const GcListEntry& entry)
{
    Array<GcListEntry>& entries = GcGetAccount().entries;
    if (entries.Count() >= MOST_ENTRIES)
        return false;
    entries.Add(entry);
    return true;
}

void GcAccountAddLatency(uint32_t ms)
{
    auto& latencies = GcGetAccount().latencies;
    std::shift_right(latencies.begin(), latencies.end(), 1);
    latencies[0] = ms;
}

bool GcIsLoggedIn()
{
    return GcGetAccount().name[0] && GcAuthIsLoggedIn();
}
