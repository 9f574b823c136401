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
    for (const HashLink* at = m_buckets.Data()[hash & m_mask]; at && length < LONGEST_CHAIN; at = at->m_next)
        ++length;
    if (length == LONGEST_CHAIN && 2 * m_buckets.Count() <= m_mostBuckets)
        SetBucketCount(2 * m_buckets.Count());

    if (m_order.Count() == m_order.Capacity() && 2 * m_gaps > m_order.Count() && !m_walks)
        CloseGaps();
    link.m_table = this;
    link.m_hash = hash;
    link.m_order = static_cast<uint32_t>(m_order.Count());
    m_order.Append(&link);
    Chain(link);
}

// At the chain's end. Thousands may have one key, so nobody walks there.
void HashTable::Chain(HashLink& link)
{
    HashLink*& first = m_buckets.Data()[link.m_hash & m_mask];
    HashLink* const last = first ? std::exchange(first->m_previous, &link) : nullptr;
    (last ? last->m_next : first) = &link;
    link.m_previous = last ? last : &link;
    link.m_next = nullptr;
}

void HashTable::RemoveLink(HashLink& link)
{
    HashLink*& first = m_buckets.Data()[link.m_hash & m_mask];
    (link.m_next ? link.m_next : first)->m_previous = link.m_previous;
    (&link == first ? first : link.m_previous->m_next) = link.m_next;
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

    for (HashLink* link : m_order)
        if (link)
            Chain(*link);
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
