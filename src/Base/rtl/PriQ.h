// Priority queue of objects that carry their own links.
//
//     struct Timer { TimeMs due; PriQLink link; ... };
//     PriQ<Timer, &Timer::link, DueFirst<&Timer::due>> timers;
//
// The queue never owns its objects. An object is in at most one queue for each of its links, and leaves it when it
// ends. Its key must not change while it is queued: take it out, change it, insert it again.
#pragma once

#include "Base/rtl/Array.h"

class PriQLink;

// What a link needs to know of its queue.
class PriQBase
{
protected:
    friend class PriQLink;
    virtual void RemoveAt(size_t slot) = 0;
    ~PriQBase() = default;
};

class PriQLink
{
public:
    constexpr PriQLink() = default;
    PriQLink(const PriQLink&) = delete;
    PriQLink& operator=(const PriQLink&) = delete;
    ~PriQLink() { Unlink(); }

    bool IsLinked() const { return m_queue; }
    void Unlink()
    {
        if (m_queue)
            m_queue->RemoveAt(m_slot);
    }

private:
    template <typename T, auto LINK, typename Precedes>
    friend class PriQ;

    PriQBase* m_queue = nullptr;
    uint32_t m_slot = 0;
};

// Earlier times first, also when the clock wraps between them; with equal times the smaller sequence number.
template <auto DUE, auto... SEQUENCE>
struct DueFirst
{
    template <typename T>
    bool operator()(const T& a, const T& b) const
    {
        if (a.*DUE != b.*DUE)
            return TimeDiff(a.*DUE, b.*DUE) < 0;
        return (... || (a.*SEQUENCE < b.*SEQUENCE));
    }
};

template <auto KEY>
struct SmallestFirst
{
    template <typename T>
    bool operator()(const T& a, const T& b) const
    {
        return a.*KEY < b.*KEY;
    }
};

template <auto KEY>
struct LargestFirst
{
    template <typename T>
    bool operator()(const T& a, const T& b) const
    {
        return a.*KEY > b.*KEY;
    }
};

template <typename T, auto LINK, typename Precedes>
class PriQ final : public PriQBase
{
public:
    constexpr PriQ() = default;
    PriQ(const PriQ&) = delete;
    PriQ& operator=(const PriQ&) = delete;
    ~PriQ() { UnlinkAll(); }

    size_t Count() const { return m_heap.Count(); }
    bool IsEmpty() const { return m_heap.IsEmpty(); }

    // The object that precedes all others, or null.
    T* First() const { return m_heap.IsEmpty() ? nullptr : m_heap.Data()[0]; }

    // The objects in no order but that the first is at 0.
    T* GetAt(size_t slot) const { return m_heap[slot]; }

    // The object must not be in a queue.
    void Insert(T& object)
    {
        if (!ED_CHECK(!(object.*LINK).IsLinked()))
            return;
        (object.*LINK).m_queue = this;
        m_heap.Append(&object);
        MoveUp(m_heap.Count() - 1, &object);
    }

    void Remove(T& object)
    {
        if (ED_CHECK((object.*LINK).m_queue == this))
            RemoveAt((object.*LINK).m_slot);
    }

    void RemoveAt(size_t slot) override
    {
        if (!ED_CHECK(slot < m_heap.Count()))
            return;
        (m_heap.Data()[slot]->*LINK).m_queue = nullptr;
        T* last = m_heap.Pop();
        if (slot == m_heap.Count())
            return;
        if (slot && m_precedes(*last, *m_heap.Data()[Parent(slot)]))
            MoveUp(slot, last);
        else
            MoveDown(slot, last);
    }

    // Takes the first object out and answers it; null when the queue is empty.
    T* Pop()
    {
        T* first = First();
        if (first)
            RemoveAt(0);
        return first;
    }

    void UnlinkAll()
    {
        for (T* object : m_heap)
            (object->*LINK).m_queue = nullptr;
        m_heap.Clear();
    }

private:
    static size_t Parent(size_t slot) { return (slot - 1) / 2; }

    void Place(size_t slot, T* object)
    {
        m_heap.Data()[slot] = object;
        (object->*LINK).m_slot = static_cast<uint32_t>(slot);
    }

    // Brings an object to its place, from a slot that is free.
    void MoveUp(size_t slot, T* object)
    {
        for (; slot && m_precedes(*object, *m_heap.Data()[Parent(slot)]); slot = Parent(slot))
            Place(slot, m_heap.Data()[Parent(slot)]);
        Place(slot, object);
    }

    // What comes from the end mostly belongs there: the free slot goes down all the way first, and the object up again.
    void MoveDown(size_t slot, T* object)
    {
        const size_t count = m_heap.Count(), top = slot;
        T* const* heap = m_heap.Data();
        for (size_t child; (child = 2 * slot + 1) < count; slot = child)
        {
            if (child + 1 < count && m_precedes(*heap[child + 1], *heap[child]))
                ++child;
            Place(slot, heap[child]);
        }
        for (; slot > top && m_precedes(*object, *heap[Parent(slot)]); slot = Parent(slot))
            Place(slot, heap[Parent(slot)]);
        Place(slot, object);
    }

    Array<T*> m_heap;
    [[no_unique_address]] Precedes m_precedes;
};
