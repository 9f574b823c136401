// Doubly linked list of objects that carry their own links.
//
//     struct Agent { ListLink byTeam; ... };
//     List<Agent, &Agent::byTeam> team;
//
// The list never owns its objects and allocates nothing. An object is in at most one list for each of its links:
// inserting it takes it out of the list it was in, and so does its end.
#pragma once

#include "Base/Error/Check.h"
#include "Base/rtl/OwnerOf.h"

class ListLink
{
public:
    constexpr ListLink() = default;
    ListLink(const ListLink&) = delete;
    ListLink& operator=(const ListLink&) = delete;
    ~ListLink() { Unlink(); }

    // Zeroed memory is an unlinked link.
    bool IsLinked() const { return m_next; }

    void Unlink()
    {
        if (!m_next)
            return;
        m_prev->m_next = m_next;
        m_next->m_prev = m_prev;
        m_prev = nullptr;
        m_next = nullptr;
    }

private:
    friend class ListRing;

    ListLink* m_prev = nullptr;
    ListLink* m_next = nullptr;
};

// The links of one list in a circle, which its head closes. List and Hash are built on it.
class ListRing
{
public:
    constexpr ListRing() { m_head.m_prev = m_head.m_next = &m_head; }
    ListRing(ListRing&& other) noexcept : ListRing() { TakeOver(other); }
    ListRing& operator=(ListRing&& other) noexcept
    {
        if (this != &other)
        {
            UnlinkAll();
            TakeOver(other);
        }
        return *this;
    }
    ~ListRing()
    {
        UnlinkAll();
        m_head.m_prev = m_head.m_next = nullptr;
    }

    const ListLink* Head() const { return &m_head; }
    ListLink* Head() { return &m_head; }
    ListLink* First() const { return m_head.m_next; }
    ListLink* Last() const { return m_head.m_prev; }
    static ListLink* Next(const ListLink* link) { return link->m_next; }
    static ListLink* Prev(const ListLink* link) { return link->m_prev; }

    static void InsertBefore(ListLink* place, ListLink* link)
    {
        link->m_prev = place->m_prev;
        link->m_next = place;
        place->m_prev->m_next = link;
        place->m_prev = link;
    }

    // Moves the links from first to last, which stand in one ring in this order, to before the place.
    static void MoveRun(ListLink* place, ListLink* first, ListLink* last)
    {
        first->m_prev->m_next = last->m_next;
        last->m_next->m_prev = first->m_prev;
        first->m_prev = place->m_prev;
        last->m_next = place;
        place->m_prev->m_next = first;
        place->m_prev = last;
    }

    void UnlinkAll()
    {
        for (ListLink* link = m_head.m_next; link != &m_head;)
        {
            ListLink* next = link->m_next;
            link->m_prev = nullptr;
            link->m_next = nullptr;
            link = next;
        }
        Forget();
    }

    // Empties the ring and leaves the links that stood in it as they are.
    void Forget() { m_head.m_prev = m_head.m_next = &m_head; }

private:
    void TakeOver(ListRing& other)
    {
        if (other.First() != other.Head())
            MoveRun(&m_head, other.First(), other.Last());
    }

    ListLink m_head;
};

template <typename T, auto LINK>
class List
{
public:
    bool IsEmpty() const { return m_ring.First() == m_ring.Head(); }

    // Null where there is none.
    T* First() const { return At(m_ring.First()); }
    T* Last() const { return At(m_ring.Last()); }
    T* Next(const T& node) const { return At(ListRing::Next(&(node.*LINK))); }
    T* Prev(const T& node) const { return At(ListRing::Prev(&(node.*LINK))); }

    void Prepend(T& node) { InsertAfter(nullptr, node); }
    void Append(T& node) { InsertBefore(nullptr, node); }

    // After a node of this list; at the front when it is null.
    void InsertAfter(T* place, T& node)
    {
        if (ED_CHECK(place != &node))
            Insert(place ? ListRing::Next(&(place->*LINK)) : m_ring.First(), node);
    }

    // Before a node of this list; at the back when it is null.
    void InsertBefore(T* place, T& node)
    {
        if (ED_CHECK(place != &node))
            Insert(place ? &(place->*LINK) : m_ring.Head(), node);
    }

    static void Remove(T& node) { (node.*LINK).Unlink(); }

    // Takes the first node out and answers it; null when the list is empty.
    T* PopFirst()
    {
        T* first = First();
        if (first)
            Remove(*first);
        return first;
    }

    // Moves the nodes of another list that stand strictly between two of its nodes to before the place here.
    // A null `after` stands for that list's start, a null `before` for its end, a null place for the end of this one.
    void Splice(T* place, List& source, T* after = nullptr, T* before = nullptr)
    {
        if (!ED_CHECK(&source != this))
            return;
        ListLink* first = after ? ListRing::Next(&(after->*LINK)) : source.m_ring.First();
        ListLink* end = before ? &(before->*LINK) : source.m_ring.Head();
        if (first != end)
            ListRing::MoveRun(place ? &(place->*LINK) : m_ring.Head(), first, ListRing::Prev(end));
    }

    void UnlinkAll() { m_ring.UnlinkAll(); }

    // In a range-based loop the node at hand may be moved or destroyed; the others must stay.
    class Iterator
    {
    public:
        explicit Iterator(ListLink* link) : m_link(link), m_next(ListRing::Next(link)) {}
        T& operator*() const { return *OwnerOf<T, LINK>(m_link); }
        Iterator& operator++()
        {
            m_link = m_next;
            m_next = ListRing::Next(m_link);
            return *this;
        }
        bool operator!=(const Iterator& other) const { return m_link != other.m_link; }

    private:
        ListLink* m_link;
        ListLink* m_next;
    };
    Iterator begin() const { return Iterator(m_ring.First()); }
    Iterator end() const { return Iterator(const_cast<ListLink*>(m_ring.Head())); }

private:
    T* At(ListLink* link) const { return link && link != m_ring.Head() ? OwnerOf<T, LINK>(link) : nullptr; }

    void Insert(ListLink* place, T& node)
    {
        ListLink* link = &(node.*LINK);
        if (link == place)
            return;     // it stands there already
        link->Unlink();
        ListRing::InsertBefore(place, link);
    }

    ListRing m_ring;
};
