// Small numbers for objects: an id is an index, and the id that was freed last is given out next.
#pragma once

#include "Base/rtl/Array.h"

template <typename T>
class IdMgr
{
public:
    // Ids start at 0, or at the one given.
    explicit constexpr IdMgr(uint32_t firstId = 0) : m_firstId(firstId) {}

    uint32_t Allocate(T* object)
    {
        if (!ED_CHECK(object))
            return m_firstId;
        if (m_free.IsEmpty())
            return static_cast<uint32_t>(m_objects.Append(object)) - 1 + m_firstId;
        const uint32_t id = m_free.Pop();
        m_objects[id - m_firstId] = object;
        return id;
    }

    void Free(uint32_t id)
    {
        if (Release(id))
            m_free.Append(id);
    }

    // Frees an id that must not come back before ReuseParked is called.
    void Park(uint32_t id)
    {
        if (Release(id))
            m_parked.Append(id);
    }
    void ReuseParked()
    {
        m_free.Append(std::span<const uint32_t>(m_parked));
        m_parked.Clear();
    }

    // Null for an id that is free or was never given out.
    T* Get(uint32_t id) const
    {
        const uint32_t index = id - m_firstId;
        return index < m_objects.Count() ? m_objects.Data()[index] : nullptr;
    }

    // All ids that were ever given out are smaller.
    uint32_t End() const { return static_cast<uint32_t>(m_objects.Count()) + m_firstId; }

private:
    bool Release(uint32_t id)
    {
        if (!ED_CHECK(Get(id)))
            return false;
        m_objects[id - m_firstId] = nullptr;
        return true;
    }

    Array<T*> m_objects;
    Array<uint32_t> m_free;
    Array<uint32_t> m_parked;
    uint32_t m_firstId;
};
