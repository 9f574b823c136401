// Records in numbered slots, by which windows know them: from 1 on, up to a limit. A slot that was left is given out again,
// the last one first. Records have a member `slot`, and stay where they are.
#pragma once

#include "Base/rtl/IdMgr.h"

#include <utility>

template <typename T, uint32_t MOST>
class SlotTable
{
public:
    SlotTable() = default;
    SlotTable(SlotTable&& other) noexcept { *this = std::move(other); }
    SlotTable& operator=(SlotTable&& other) noexcept
    {
        std::swap(m_slots, other.m_slots);
        std::swap(m_count, other.m_count);
        return *this;
    }
    ~SlotTable()
    {
        uint32_t cursor = 0;
        while (const T* record = Next(cursor))
            delete record;
    }

    // Null when the table is full.
    T* Add(T record)
    {
        if (m_count == MOST)
            return nullptr;
        ++m_count;
        T* const held = new T(std::move(record));
        held->slot = m_slots.Allocate(held);
        return held;
    }

    // The slot must hold a record.
    void Remove(uint32_t slot)
    {
        const T* const record = Get(slot);
        m_slots.Free(slot);
        m_count -= record != nullptr;
        delete record;
    }

    // Null for a slot without a record.
    T* Get(uint32_t slot) const { return m_slots.Get(slot); }

    // In the order of the slots, null at the end. The cursor starts at 0.
    T* Next(uint32_t& cursor) const
    {
        while (cursor < m_slots.End())
            if (T* record = Get(cursor++))
                return record;
        return nullptr;
    }

    // The first one for which it is true, or null.
    template <typename Condition>
    T* Find(Condition condition) const
    {
        uint32_t cursor = 0;
        T* record = Next(cursor);
        while (record && !condition(*record))
            record = Next(cursor);
        return record;
    }
    template <typename Condition>
    uint32_t Count(Condition condition) const
    {
        uint32_t count = 0, cursor = 0;
        while (const T* record = Next(cursor))
            count += condition(*record);
        return count;
    }

private:
    IdMgr<T> m_slots{1};     // nobody gets slot 0
    uint32_t m_count = 0;
};
