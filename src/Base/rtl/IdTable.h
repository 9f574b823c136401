// Records by ids that somebody else gives out from 0 on, as servers do. The table grows with the highest id that it is
// asked to hold, up to a limit: whatever an id says, it can't fill the memory.
#pragma once

#include "Base/rtl/Array.h"
#include "Base/rtl/Log.h"

template <typename T, typename Id = uint32_t>
class IdTable
{
public:
    explicit IdTable(uint32_t limit) : m_limit(limit) {}

    // Null for an id that the table has not grown to.
    T* Find(Id id) { return Index(id) < m_records.Count() ? m_records.Data() + Index(id) : nullptr; }
    const T* Find(Id id) const { return Index(id) < m_records.Count() ? &m_records[Index(id)] : nullptr; }

    // The table grows to the id. Null, with a line in the log, from the limit on.
    T* Get(Id id)
    {
        T* known = Find(id);
        return known ? known : Grow(id);
    }

    // One more than the highest id that the table has grown to.
    size_t Count() const { return m_records.Count(); }
    T* begin() { return m_records.begin(); }
    T* end() { return m_records.end(); }
    const T* begin() const { return m_records.begin(); }
    const T* end() const { return m_records.end(); }

private:
    static constexpr uint32_t Index(Id id) { return static_cast<uint32_t>(id); }

    [[gnu::noinline]] T* Grow(Id id)
    {
        if (Index(id) >= m_limit)
        {
            LogPrintOnce(LOG_FAILURE, __FILE__, __LINE__, "Id %u is beyond its table, which ends at %u", Index(id),
                         m_limit);
            return nullptr;
        }
        m_records.Reserve(Index(id) + size_t(1));
        while (m_records.Count() <= Index(id))
            m_records.Append(T{});
        return &m_records[Index(id)];
    }

    Array<T> m_records;
    uint32_t m_limit;
};
