#include "Text/Rules/MsnTeam.h"

#include "Base/rtl/Log.h"

namespace
{
MsnTeamEntry* FindAnnounced(const MsnTeamTable& table, uint32_t index, uint32_t flag)
{
    MsnTeamEntry* entry = MsnTeamGet(table, index);
    if (entry && entry->flags & flag)
        return entry;
    LogPrint(LOG_FAILURE, "The server tells about team %u, which it did not announce", index);
    return nullptr;
}
}

void MsnTeamClear(MsnTeamTable& table)
{
    table.entries.Clear();
}

void MsnTeamAdd(MsnTeamTable& table, uint32_t index, uint32_t key, uint32_t flags, uint32_t value1, uint32_t value2,
                const char16_t* name)
{
    constexpr size_t MOST_TEAMS = 1024;     // many may have one key, and wait for each other there
    if (index >= MSN_MAX_ENTRIES || (table.byKey.Count() >= MOST_TEAMS && !MsnTeamGet(table, index)))
        return;
    while (table.entries.Count() <= index)
        table.entries.Add(nullptr);
    std::unique_ptr<MsnTeamEntry>& slot = table.entries[index];
    if (slot)
        LogPrint(LOG_FAILURE, "The server announces team %u again", index);
    slot = std::make_unique<MsnTeamEntry>();
    slot->key = key;
    slot->index = index;
    slot->flags = flags;
    slot->values[0] = value1;
    slot->values[1] = value2;
    StrCopyW(slot->name, name, std::size(slot->name));
    table.byKey.Insert(*slot);
}

void MsnTeamSetInfoA(MsnTeamTable& table, uint32_t index, uint32_t value1, uint32_t value2, const char16_t* text)
{
    MsnTeamEntry* entry = FindAnnounced(table, index, PARTY_HAS_SHORT_NAME);
    if (!entry)
        return;
    entry->infoA = std::make_unique<MsnTeamInfoA>(MsnTeamInfoA{{value1, value2}, {}});
    StrCopyW(entry->infoA->text, text, std::size(entry->infoA->text));
}

void MsnTeamSetInfoB(MsnTeamTable& table, uint32_t index, uint32_t value1, uint32_t value2,
                     const std::array<uint32_t, 7>& emblem, const char16_t* name, const char16_t* tag)
{
    MsnTeamEntry* entry = FindAnnounced(table, index, PARTY_HAS_GUILD);
    if (!entry)
        return;
    entry->infoB = std::make_unique<MsnTeamInfoB>(MsnTeamInfoB{{value1, value2}, emblem, {}, {}});
    StrCopyW(entry->infoB->name, name, std::size(entry->infoB->name));
    StrCopyW(entry->infoB->tag, tag, std::size(entry->infoB->tag));
}

MsnTeamEntry* MsnTeamGet(const MsnTeamTable& table, uint32_t index)
{
    return index < table.entries.Count() ? table.entries[index].get() : nullptr;
}

MsnTeamEntry* MsnTeamNext(const MsnTeamTable& table, const MsnTeamEntry* entry)
{
    return entry ? table.byKey.Next(*entry) : table.byKey.First();
}

MsnTeamEntry* MsnTeamFind(const MsnTeamTable& table, uint32_t key, uint32_t skipCount)
{
    return table.byKey.FindHashed(HashByValue::Hash(key),
                                  [&](const MsnTeamEntry& entry) { return entry.key == key && skipCount-- == 0; });
}
