#include "Platform/Exe/ExeArchiveInt.h"

#include "Base/Error/Check.h"

#include <algorithm>

namespace
{
constexpr uint32_t MIN_BUCKETS = 16;
constexpr uint32_t SPARE_BUCKETS = 512;
}

ArchiveDirectory::ArchiveDirectory()
{
    Rehash();
}

bool ArchiveDirectory::Load(std::vector<DirectoryRecord>&& records, size_t entryCount)
{
    m_records = std::move(records);
    m_links.assign(m_records.size(), {NO_SLOT, NO_SLOT});
    m_slotOfEntry.assign(entryCount, NO_SLOT);
    m_freeSlots.clear();
    m_buckets.clear();
    Rehash();
    for (uint32_t slot = 0; slot < m_records.size(); ++slot)
    {
        const DirectoryRecord& record = m_records[slot];
        if (record.file == FILE_ID_NONE)
            m_freeSlots.push_back(slot);
        else if (record.entry != 0)
        {
            if (FindSlot(record.file) != NO_SLOT)
                return false;
            Enter(slot);
        }
    }
    return true;
}

uint32_t ArchiveDirectory::Find(FileId file) const
{
    const uint32_t slot = FindSlot(file);
    return slot == NO_SLOT ? 0 : m_records[slot].entry;
}

void ArchiveDirectory::Add(FileId file, uint32_t entry)
{
    if (!ED_CHECK(file != FILE_ID_NONE && entry != 0) || !ED_CHECK(FindSlot(file) == NO_SLOT))
        return;
    uint32_t slot;
    if (m_freeSlots.empty())
    {
        slot = static_cast<uint32_t>(m_records.size());
        MakeRoom(m_records);
        MakeRoom(m_links);
        m_records.emplace_back();
        m_links.push_back({NO_SLOT, NO_SLOT});
        if (m_records.size() > m_buckets.size() * 2)
            Rehash();
    }
    else
    {
        slot = m_freeSlots.back();
        m_freeSlots.pop_back();
    }
    m_records[slot] = {file, entry};
    Enter(slot);
}

ArchiveDirectory::Removed ArchiveDirectory::Remove(FileId file)
{
    const uint32_t slot = FindSlot(file);
    if (slot == NO_SLOT)
        return {0, false};
    const uint32_t entry = m_records[slot].entry;

    uint32_t* link = &m_buckets[BucketOf(file)];
    while (*link != slot)
        link = &m_links[*link].nextInBucket;
    *link = m_links[slot].nextInBucket;

    uint32_t before = slot;
    while (m_links[before].nextOfEntry != slot)
        before = m_links[before].nextOfEntry;
    m_links[before].nextOfEntry = m_links[slot].nextOfEntry;
    m_slotOfEntry[entry] = before == slot ? NO_SLOT : before;

    if (slot + 1 == m_records.size())
    {
        m_records.pop_back();
        m_links.pop_back();
    }
    else
    {
        m_records[slot] = {};
        m_freeSlots.push_back(slot);
    }
    return {entry, before == slot};
}

void ArchiveDirectory::RemoveAllOfEntry(uint32_t entry)
{
    while (IsNamed(entry))
    {
        // The slot after the ring's handle: finding what comes before it then takes one step.
        const uint32_t next = m_links[m_slotOfEntry[entry]].nextOfEntry;
        Remove(m_records[next].file);
    }
}

ExeArchiveLinkRange ArchiveDirectory::RangeOfEntry(uint32_t entry) const
{
    if (!IsNamed(entry))
        return {FILE_ID_NONE, FILE_ID_NONE};
    const uint32_t first = m_slotOfEntry[entry];
    ExeArchiveLinkRange range{m_records[first].file, m_records[first].file};
    for (uint32_t slot = m_links[first].nextOfEntry; slot != first; slot = m_links[slot].nextOfEntry)
    {
        range.smallest = std::min(range.smallest, m_records[slot].file);
        range.largest = std::max(range.largest, m_records[slot].file);
    }
    return range;
}

uint32_t ArchiveDirectory::FindSlot(FileId file) const
{
    uint32_t slot = m_buckets[BucketOf(file)];
    while (slot != NO_SLOT && m_records[slot].file != file)
        slot = m_links[slot].nextInBucket;
    return slot;
}

void ArchiveDirectory::Enter(uint32_t slot)
{
    const DirectoryRecord& record = m_records[slot];
    uint32_t& bucket = m_buckets[BucketOf(record.file)];
    m_links[slot].nextInBucket = bucket;
    bucket = slot;

    if (record.entry >= m_slotOfEntry.size())
    {
        MakeRoom(m_slotOfEntry);
        m_slotOfEntry.resize(record.entry + 1, NO_SLOT);
    }
    uint32_t& ofEntry = m_slotOfEntry[record.entry];
    if (ofEntry == NO_SLOT)
    {
        m_links[slot].nextOfEntry = slot;
        ofEntry = slot;
    }
    else
    {
        m_links[slot].nextOfEntry = m_links[ofEntry].nextOfEntry;
        m_links[ofEntry].nextOfEntry = slot;
    }
}

void ArchiveDirectory::Rehash()
{
    const std::vector<uint32_t> old = std::move(m_buckets);
    const size_t wanted = std::bit_floor(m_records.size() + SPARE_BUCKETS);
    m_buckets.assign(std::max<size_t>(wanted, MIN_BUCKETS), NO_SLOT);
    for (uint32_t slot : old)
        while (slot != NO_SLOT)
        {
            const uint32_t next = m_links[slot].nextInBucket;
            uint32_t& bucket = m_buckets[BucketOf(m_records[slot].file)];
            m_links[slot].nextInBucket = bucket;
            bucket = slot;
            slot = next;
        }
}
