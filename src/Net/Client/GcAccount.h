// What the client knows of the account: the last log-in's data, and what the server added since. On the game thread.
#pragma once

#include "Base/Crypt/CptApi.h"
#include "Net/Client/GcEvent.h"

constexpr size_t GC_ACCOUNT_NAME_SIZE = 64;
constexpr size_t GC_CHARACTER_NAME_SIZE = 20;
constexpr size_t GC_PASSWORD_SIZE = 100;
constexpr size_t GC_LATENCY_SAMPLES = 10;

using GcBlock = std::array<uint8_t, 16>;     // what servers hand out and get back as it is

struct GcFeature
{
    uint16_t id;
    uint16_t count;
};

// A character as the selection screen shows it.
struct GcCharacterSummary
{
    uint32_t flag;
    uint32_t size;     // of the data
    GcBlock block;
    char16_t name[GC_CHARACTER_NAME_SIZE];
    uint8_t data[64];
    uint32_t status;
};
static_assert(sizeof(GcCharacterSummary) == 132);

// A message that waits for the account.
struct GcListEntry
{
    GcBlock id;
    uint32_t value;
    char16_t name[GC_CHARACTER_NAME_SIZE];
    char16_t secondName[GC_CHARACTER_NAME_SIZE];
    uint64_t fileTime;
    char16_t text[256];
};
static_assert(sizeof(GcListEntry) == 624);

struct GcMasks
{
    uint64_t content = 0;
    uint64_t access = 0;
};

struct GcAccount
{
    char16_t name[GC_ACCOUNT_NAME_SIZE] = {};
    char16_t characterName[GC_CHARACTER_NAME_SIZE] = {};     // the current one
    char16_t secondName[GC_CHARACTER_NAME_SIZE] = {};
    char16_t password[GC_PASSWORD_SIZE] = {};     // as typed
    CptDigest credential = {};
    bool loginHadNoCharacter = false;

    uint32_t region = ~0u;     // none is known
    uint32_t districtRegion = 0;
    uint32_t kind = 0;
    uint32_t nameKind = 0;
    uint32_t counter = 0;
    GcMasks masks;          // as the server sent them
    GcMasks fixedMasks;     // as the account's kind changes them
    GcBlock accountBlock = {};
    GcBlock characterBlock = {};

    Array<GcFeature> features;     // by rising id
    Array<GcCharacterSummary> characters;
    Array<GcCharacterSummary> listed;     // for the log-in that goes on
    Array<GcListEntry> entries;

    Array<uint8_t> settings;
    uint32_t settingsState = GC_PENDING;     // or what the last store came to

    std::array<uint32_t, GC_LATENCY_SAMPLES> latencies = {};     // the newest first
};

GcAccount& GcGetAccount();

// Another log-in begins: forgets what the server tells again.
void GcAccountExpect();

// And the current character.
void GcAccountReset();

// A list that a server sent: four bytes for each feature.
void GcAccountSetFeatures(std::span<const uint8_t> list);

void GcAccountSetMasks(const GcMasks& masks);

// The server tells of a character, which counts once the log-in has worked: then there is none that isn't among them.
void GcAccountListCharacter(const GcCharacterSummary& character);
void GcAccountTakeListed();

// The summary of a character, or null.
GcCharacterSummary* GcAccountFindCharacter(const char16_t* name);

// Another one has the name of one that was deleted since the log-in.
void GcAccountForgetDeleted(const char16_t* name);

// The summary of a character, new when there was none. Null when there are too many.
GcCharacterSummary* GcAccountAddCharacter(const char16_t* name);

// False when there are too many.
bool GcAccountAddEntry(const GcListEntry& entry);

void GcAccountAddLatency(uint32_t ms);

// An account's name is set and the server accepted the log-in.
bool GcIsLoggedIn();
