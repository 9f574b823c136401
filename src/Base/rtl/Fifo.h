// Queue of plain values in a ring buffer: in at the back, out at the front.
#pragma once

#include "Base/Error/Check.h"
#include "Base/rtl/Array.h"

// The capacity for `wanted` entries: doubles up to 64, then grows by the step.
uint32_t FifoCalcCapacity(uint32_t wanted, uint32_t current, uint32_t& step);

template <typename T>
class Fifo
{
    static_assert(std::is_trivially_copyable_v<T>);

public:
    explicit constexpr Fifo(uint32_t growthStep = 0) : m_step(growthStep) {}
    Fifo(const Fifo&) = delete;
    Fifo& operator=(const Fifo&) = delete;
    ~Fifo() { MemFree(m_data); }

    size_t Count() const { return m_count; }
    bool IsEmpty() const { return m_count == 0; }

    void Push(const T& entry)
    {
        const T copy = entry;     // it may lie in this queue, which may move
        Reserve(m_count + size_t(1));
        m_data[Slot(m_count++)] = copy;
    }

    T Pop()
    {
        if (!ED_CHECK(m_count > 0))
            return {};
        const T first = m_data[m_read];
        Drop(1);
        return first;
    }

    // Entry 0 is the oldest.
    T& operator[](size_t index) { return ED_CHECK(index < m_count) ? m_data[Slot(index)] : NoElement<T>(); }
    const T& operator[](size_t index) const { return const_cast<Fifo&>(*this)[index]; }

    // Drops the oldest entries.
    void Drop(size_t count)
    {
        if (!ED_CHECK(count <= m_count))
            return;
        m_read = static_cast<uint32_t>(Slot(count));
        m_count -= static_cast<uint32_t>(count);
        if (!m_count)
            m_read = 0;
    }
    void Clear() { Drop(m_count); }

    void Reserve(size_t wanted)
    {
        if (wanted <= m_capacity)
            return;
        const uint32_t capacity = FifoCalcCapacity(static_cast<uint32_t>(wanted), m_capacity, m_step);
        m_data = static_cast<T*>(MemRealloc(m_data, capacity * sizeof(T)));

        // Entries that had wrapped stay behind those at the old end: these move up to the new one.
        if (m_read + m_count > m_capacity)
        {
            const uint32_t tail = m_capacity - m_read;
            MemMove(m_data + capacity - tail, m_data + m_read, tail * sizeof(T));
            m_read = capacity - tail;
        }
        m_capacity = capacity;
    }

private:
    size_t Slot(size_t index) const
    {
        const size_t slot = m_read + index;
        return slot < m_capacity ? slot : slot - m_capacity;
    }

    T* m_data = nullptr;
    uint32_t m_capacity = 0;
    uint32_t m_count = 0;
    uint32_t m_read = 0;
    uint32_t m_step;
};
