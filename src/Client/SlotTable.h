// Records in numbered slots, by which windows know them: from 1 on, up to a limit. A slot that was left is given out again,
// the last one first. Records have a member `slot`, and stay where they are.
#pragma once

#include "Base/rtl/Types.h"

#include <memory>
#include <utility>
#include <vector>

template <typename T, uint32_t MOST>
class SlotTable
{
public:
    // Null when the table is full.
    T* Add(T record)
    {
        record.slot = static_cast<uint32_t>(m_slots.size());
        if (!m_free.empty())
        {
            record.slot = m_free.back();
            m_free.pop_back();
        }
        else if (record.slot <= MOST)
            m_slots.emplace_back();
        else
            return nullptr;
        return (m_slots[record.slot] = std::make_unique<T>(std::move(record))).get();
    }

    // The slot must hold a record.
    void Remove(uint32_t slot)
    {
        m_slots[slot] = nullptr;
        m_free.push_back(slot);
    }

    // Null for a slot without a record.
    T* Get(uint32_t slot) const { return slot < m_slots.size() ? m_slots[slot].get() : nullptr; }

    // In the order of the slots, null at the end. The cursor starts at 0.
    T* Next(uint32_t& cursor) const
    {
        while (cursor < m_slots.size())
            if (T* record = m_slots[cursor++].get())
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
    std::vector<std::unique_ptr<T>> m_slots = std::vector<std::unique_ptr<T>>(1);     // nobody gets slot 0
    std::vector<uint32_t> m_free;
};
