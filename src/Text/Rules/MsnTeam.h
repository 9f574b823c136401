// The teams of a mission, as its server announces them: by index, and by a key that several may share.
#pragma once

#include "Base/rtl/Hash.h"
#include "Messages/MatchPartyFlags.h"

#include <array>
#include <memory>

constexpr uint32_t MSN_MAX_ENTRIES = 0x10000;     // a server that names a higher index is not followed

struct MsnTeamInfoA
{
    uint32_t values[2];
    char16_t text[20];
};

struct MsnTeamInfoB
{
    uint32_t values[2];
    std::array<uint32_t, 7> emblem;     // the cape's
    char16_t name[32];
    char16_t tag[5];
};

struct MsnTeamEntry
{
    uint32_t key;
    uint32_t index;
    uint32_t flags;     // MatchPartyFlags
    uint32_t values[2];
    char16_t name[20];
    std::unique_ptr<MsnTeamInfoA> infoA;     // null until they arrive
    std::unique_ptr<MsnTeamInfoB> infoB;
    HashLink byKey;
};

struct MsnTeamTable
{
    Hash<MsnTeamEntry, &MsnTeamEntry::byKey, &MsnTeamEntry::key> byKey;
    Array<std::unique_ptr<MsnTeamEntry>> entries;     // by index, with gaps
};

void MsnTeamClear(MsnTeamTable& table);

// An entry that the index has already is replaced. Texts that are too long are cut.
void MsnTeamAdd(MsnTeamTable& table, uint32_t index, uint32_t key, uint32_t flags, uint32_t value1, uint32_t value2,
                const char16_t* name);

// Info that no entry's flags announced is dropped.
void MsnTeamSetInfoA(MsnTeamTable& table, uint32_t index, uint32_t value1, uint32_t value2, const char16_t* text);
inline constexpr auto& MsnTeamSetShortInfo = MsnTeamSetInfoA;
void MsnTeamSetInfoB(MsnTeamTable& table, uint32_t index, uint32_t value1, uint32_t value2,
                     const std::array<uint32_t, 7>& emblem, const char16_t* name, const char16_t* tag);
inline constexpr auto& MsnTeamSetGuildInfo = MsnTeamSetInfoB;

// These answer null where there is none.
MsnTeamEntry* MsnTeamGet(const MsnTeamTable& table, uint32_t index);
MsnTeamEntry* MsnTeamNext(const MsnTeamTable& table, const MsnTeamEntry* entry);     // the first one after null
MsnTeamEntry* MsnTeamFind(const MsnTeamTable& table, uint32_t key, uint32_t skipCount);
