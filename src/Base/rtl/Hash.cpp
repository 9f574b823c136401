#include "Base/rtl/Hash.h"

#include <bit>

namespace
{
constexpr size_t LONGEST_CHAIN = 4;
}

void HashTable::InsertLink(HashLink& link, uint32_t hash)
{
    link.Unlink();
    if (m_buckets.IsEmpty())
        SetBucketCount(std::bit_ceil(std::max<size_t>(m_startBuckets, LEAST_BUCKETS)));

    size_t length = 0;
    HashLink** end = &m_buckets.Data()[hash & m_mask];
    for (; *end; end = &(*end)->m_next)
        ++length;
    if (length >= LONGEST_CHAIN && 2 * m_buckets.Count() <= m_mostBuckets)
    {
        SetBucketCount(2 * m_buckets.Count());
        for (end = &m_buckets.Data()[hash & m_mask]; *end;)
            end = &(*end)->m_next;
    }
    *end = &link;

    if (m_order.Count() == m_order.Capacity() && 2 * m_gaps > m_order.Count() && !m_walks)
        CloseGaps();
    link.m_table = this;
    link.m_next = nullptr;
    link.m_hash = hash;
    link.m_order = static_cast<uint32_t>(m_order.Count());
    m_order.Append(&link);
}

void HashTable::RemoveLink(HashLink& link)
{
    HashLink** at = &m_buckets.Data()[link.m_hash & m_mask];
    while (*at != &link)
        at = &(*at)->m_next;
    *at = link.m_next;
    m_order.Data()[link.m_order] = nullptr;
    ++m_gaps;
    link.m_table = nullptr;

    if (m_gaps == m_order.Count() && !m_walks)
    {
        m_order.Clear();
        m_gaps = 0;
        m_first = 0;
    }
    while (m_first < m_order.Count() && !m_order.Data()[m_first])
        ++m_first;
}

void HashTable::CloseGaps()
{
    uint32_t count = 0;
    for (HashLink* link : m_order)
        if (link)
        {
            link->m_order = count;
            m_order.Data()[count++] = link;
        }
    m_order.Truncate(count);
    m_gaps = 0;
    m_first = 0;
}

void HashTable::SetBucketCount(size_t count)
{
    if (!ED_CHECK(count >= 2 && std::has_single_bit(count)) || count == m_buckets.Count())
        return;
    m_buckets.Free();
    m_buckets.Resize(count, nullptr);
    m_mask = static_cast<uint32_t>(count - 1);

    // From the last link back, each at the front of its chain: so the chains keep the order of insertion.
    for (size_t i = m_order.Count(); i-- > 0;)
        if (HashLink* link = m_order.Data()[i])
            link->m_next = std::exchange(m_buckets.Data()[link->m_hash & m_mask], link);
}

void HashTable::UnlinkAll()
{
    for (HashLink* link : m_order)
        if (link)
            link->m_table = nullptr;
    std::fill(m_buckets.begin(), m_buckets.end(), nullptr);
    if (m_walks)
        std::fill(m_order.begin(), m_order.end(), nullptr);
    else
        m_order.Clear();
    m_gaps = static_cast<uint32_t>(m_order.Count());
    m_first = m_gaps;
}
