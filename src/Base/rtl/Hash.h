// Hash table of objects that carry their own link.
//
//     struct Agent { uint32_t id; HashLink byId; ... };
//     Hash<Agent, &Agent::byId, &Agent::id> agents;
//     agents.Insert(agent);
//     Agent* found = agents.Find(17);
//
// The table never owns its objects and allocates nothing for each of them. They are walked in the order in which they
// were inserted, and may come and go meanwhile. Keys need not differ: the object that was inserted first is found.
// A key must not change while its object is in the table. An object that ends leaves its table.
#pragma once

#include "Base/rtl/Array.h"
#include "Base/rtl/OwnerOf.h"
#include "Base/rtl/Str.h"

#include <functional>

class HashLink
{
public:
    constexpr HashLink() = default;
    HashLink(const HashLink&) = delete;
    HashLink& operator=(const HashLink&) = delete;
    ~HashLink() { Unlink(); }

    // Zeroed memory is an unlinked link.
    bool IsLinked() const { return m_table; }
    inline void Unlink();

private:
    friend class HashTable;

    class HashTable* m_table = nullptr;
    HashLink* m_next = nullptr;         // in the bucket's chain
    HashLink* m_previous = nullptr;     // there, too; of the first one the last
    uint32_t m_hash = 0;
    uint32_t m_order = 0;     // its place among all links of the table
};

// The part of a table that needs to know no types: links by their hashes.
class HashTable
{
public:
    static constexpr size_t LEAST_BUCKETS = 8;
    static constexpr size_t DEFAULT_MOST_BUCKETS = 1024;

    HashTable(const HashTable&) = delete;
    HashTable& operator=(const HashTable&) = delete;

    size_t Count() const { return m_order.Count() - m_gaps; }
    bool IsEmpty() const { return Count() == 0; }

    // Takes out every object; they are not touched otherwise.
    void UnlinkAll();

    // A power of two.
    size_t BucketCount() const { return m_buckets.Count(); }
    void SetBucketCount(size_t count);

protected:
    constexpr HashTable(size_t startBuckets, size_t mostBuckets)
        : m_startBuckets(static_cast<uint32_t>(startBuckets)), m_mostBuckets(static_cast<uint32_t>(mostBuckets))
    {
    }
    ~HashTable() { UnlinkAll(); }

    void InsertLink(HashLink& link, uint32_t hash);

    // The first link that is the wanted one, among those that share the hash's bucket.
    template <typename IsWanted>
    HashLink* FindLink(uint32_t hash, IsWanted&& isWanted) const
    {
        HashLink* link = m_buckets.IsEmpty() ? nullptr : m_buckets.Data()[hash & m_mask];
        while (link && !isWanted(*link))
            link = link->m_next;
        return link;
    }

    // The first link with the hash, from the bucket's start or behind another.
    HashLink* FindLink(uint32_t hash) const
    {
        return FindLink(hash, [hash](const HashLink& link) { return link.m_hash == hash; });
    }
    static HashLink* FindNextLink(const HashLink* link)
    {
        HashLink* next = link->m_next;
        while (next && next->m_hash != link->m_hash)
            next = next->m_next;
        return next;
    }

    // The first link at a place in the order or behind it, and then the place is its own; null at the end.
    HashLink* LinkFrom(size_t& order) const
    {
        for (; order < m_order.Count(); ++order)
            if (HashLink* link = m_order.Data()[order])
                return link;
        return nullptr;
    }
    HashLink* FirstLink() const
    {
        size_t order = m_first;
        return LinkFrom(order);
    }
    HashLink* LinkBehind(const HashLink& link) const
    {
        size_t order = link.m_order + size_t(1);
        return LinkFrom(order);
    }

    // While somebody walks, the places in the order stay as they are.
    class Walk
    {
    public:
        explicit Walk(const HashTable& table) : m_table(table), m_order(table.m_first), m_link(table.LinkFrom(m_order))
        {
            ++table.m_walks;
        }
        Walk(const Walk&) = delete;
        Walk& operator=(const Walk&) = delete;
        ~Walk() { --m_table.m_walks; }

        Walk& operator++()
        {
            ++m_order;
            m_link = m_table.LinkFrom(m_order);
            return *this;
        }
        bool operator!=(std::nullptr_t) const { return m_link; }

    protected:
        HashLink* Link() const { return m_link; }

    private:
        const HashTable& m_table;
        size_t m_order;
        HashLink* m_link;
    };

private:
    friend class HashLink;

    void Chain(HashLink& link);
    void RemoveLink(HashLink& link);
    void CloseGaps();

    Array<HashLink*> m_buckets;
    Array<HashLink*> m_order;     // all links as they were inserted, with null for those that left
    uint32_t m_mask = 0;
    uint32_t m_gaps = 0;
    uint32_t m_first = 0;     // the place of the first link; before it there are only gaps
    uint32_t m_startBuckets;
    uint32_t m_mostBuckets;
    mutable uint32_t m_walks = 0;
};

inline void HashLink::Unlink()
{
    if (m_table)
        m_table->RemoveLink(*this);
}

// How keys are hashed and compared: numbers, enums, pointers and handles by their value.
struct HashByValue
{
    // Lies elsewhere in the memory each time the program runs.
    static constexpr char PLACE = 0;

    template <typename Key>
    static uint32_t Hash(Key key)
    {
        uint64_t bits;
        if constexpr (std::is_pointer_v<Key>)
            bits = reinterpret_cast<uintptr_t>(key);
        else
            bits = static_cast<uint64_t>(key);

        // Buckets are chosen by the low bits, so every bit of the key must reach them. Servers name files and much else by the
        // million: they must not know which numbers meet in one bucket.
        constexpr uint64_t FACTOR = 0x9E3779B97F4A7C15;
        bits = (bits ^ reinterpret_cast<uintptr_t>(&PLACE) >> 12) * FACTOR;
        bits = (bits ^ bits >> 32) * FACTOR;
        return static_cast<uint32_t>(bits >> 32);
    }

    template <typename Key>
    static bool Equal(Key a, Key b)
    {
        return a == b;
    }
};

// Texts by what they say; the last rule makes no difference between A-Z and a-z.
struct HashByTextA
{
    static uint32_t Hash(const char* text) { return StrHashA(text); }
    static bool Equal(const char* a, const char* b) { return StrCompareA(a, b) == 0; }
};
struct HashByTextIW
{
    static uint32_t Hash(const char16_t* text) { return StrHashIW(text); }
    static bool Equal(const char16_t* a, const char16_t* b) { return StrCompareIW(a, b) == 0; }
};

// KEY is a member, a member function or a captureless lambda that answers an object's key.
template <typename T, auto LINK, auto KEY, typename Rule = HashByValue>
class Hash : public HashTable
{
public:
    // A text that the object holds in an array is looked for by pointer.
    using Key = std::decay_t<std::invoke_result_t<decltype(KEY), const T&>>;

    // The table starts with its first object and doubles its buckets by itself, up to the most. One that holds many
    // thousands of objects should allow for as many buckets.
    explicit constexpr Hash(size_t startBuckets = LEAST_BUCKETS, size_t mostBuckets = DEFAULT_MOST_BUCKETS)
        : HashTable(startBuckets, mostBuckets)
    {
    }

    void Insert(T& object) { InsertHashed(object, Rule::Hash(std::invoke(KEY, std::as_const(object)))); }

    // For keys whose hash is known already.
    void InsertHashed(T& object, uint32_t hash) { InsertLink(object.*LINK, hash); }

    // Null when no object has the key.
    T* Find(const Key& key) const
    {
        const auto hasKey = [&](const T& object) { return Rule::Equal(std::invoke(KEY, object), key); };
        if constexpr (std::is_same_v<Rule, HashByValue>)     // such a key is compared as quickly as its hash
            return Object(FindLink(Rule::Hash(key), [&](HashLink& link) { return hasKey(*Object(&link)); }));
        else
            return FindHashed(Rule::Hash(key), hasKey);
    }

    // The first object with this hash that the procedure accepts.
    template <typename Accept>
    T* FindHashed(uint32_t hash, Accept&& accept) const
    {
        for (HashLink* link = FindLink(hash); link; link = FindNextLink(link))
            if (T* object = OwnerOf<T, LINK>(link); accept(std::as_const(*object)))
                return object;
        return nullptr;
    }

    static void Remove(T& object) { (object.*LINK).Unlink(); }

    // Null where there is none.
    T* First() const { return Object(FirstLink()); }
    T* Next(const T& object) const { return Object(LinkBehind(object.*LINK)); }

    class Iterator : public Walk
    {
    public:
        using Walk::Walk;
        T& operator*() const { return *OwnerOf<T, LINK>(this->Link()); }
    };
    Iterator begin() const { return Iterator(*this); }
    std::nullptr_t end() const { return nullptr; }

private:
    static T* Object(HashLink* link) { return link ? OwnerOf<T, LINK>(link) : nullptr; }
};
