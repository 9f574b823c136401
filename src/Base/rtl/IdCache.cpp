#include "Base/rtl/IdCache.h"

#include <bit>

void IdCache::Init(size_t count)
{
    m_slots.Clear();
    m_slots.Resize(std::bit_ceil(2 * std::max<size_t>(count, 1)), 0);
    m_count = 0;
}

void IdCache::InsertMany(std::span<const uint32_t> ids)
{
    // At two thirds full the probes get long, so the set is made anew with more slots.
    if ((m_count + ids.size()) * 3 >= m_slots.Count() * 2)
    {
        Array<uint32_t> held;
        for (const uint32_t id : m_slots)
            if (id)
                held.Append(id);
        Init(held.Count() + ids.size());
        for (const uint32_t id : held)
            Insert(id);
    }
    for (const uint32_t id : ids)
        Insert(id);
}

void IdCache::Insert(uint32_t id)
{
    if (!ED_CHECK(id))
        return;
    const size_t mask = m_slots.Count() - 1;
    for (size_t slot = id & mask;; slot = (slot + 1) & mask)
    {
        if (m_slots[slot] == id)
            return;
        if (!m_slots[slot])
        {
            m_slots[slot] = id;
            ++m_count;
            return;
        }
    }
}

bool IdCache::Contains(uint32_t id) const
{
    if (!m_count || !id)
        return false;
    const size_t mask = m_slots.Count() - 1;
    for (size_t slot = id & mask; m_slots[slot]; slot = (slot + 1) & mask)
        if (m_slots[slot] == id)
            return true;
    return false;
}

void IdCache::Clear()
{
    std::fill(m_slots.begin(), m_slots.end(), 0);
    m_count = 0;
}
