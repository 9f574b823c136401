// Small set of ids other than 0, which is asked far more often than it changes.
#pragma once

#include "Base/rtl/Array.h"

class IdCache
{
public:
    // Empties the set and makes room for that many ids.
    void Init(size_t count);

    // Adds ids; those that it holds already change nothing.
    void InsertMany(std::span<const uint32_t> ids);

    bool Contains(uint32_t id) const;

    // Empties the set and keeps its room.
    void Clear();

    size_t Count() const { return m_count; }
    size_t SlotCount() const { return m_slots.Count(); }

private:
    void Insert(uint32_t id);

    Array<uint32_t> m_slots;     // a power of two of them; 0 is empty
    size_t m_count = 0;
};
