// Hash table of objects that carry their own link.
//
//     struct Agent { uint32_t id; HashLink byId; ... };
//     Hash<Agent, &Agent::byId, &Agent::id> agents;
//     agents.Insert(agent);
//     Agent* found = agents.Find(17);
//
// The table never owns its objects and allocates nothing for each of them. They are walked in the order in which
// they were inserted. Keys need not differ: the object that was inserted first is found. A key must not change
// while its object is in the table; an object that ends leaves it.
#pragma once

#include "Base/rtl/Array.h"
#include "Base/rtl/List.h"
#include "Base/rtl/Str.h"

#include <functional>

class HashLink
{
public:
    bool IsLinked() const { return all.IsLinked(); }
    void Unlink()
    {
        all.Unlink();
        chain.Unlink();
    }

private:
    template <typename T, auto LINK, auto KEY, typename Rule>
    friend class Hash;

    uint32_t hash = 0;
    ListLink chain;
    ListLink all;
};

// How keys are hashed and compared: numbers, enums, pointers and handles by their value.
struct HashByValue
{
    template <typename Key>
    static uint32_t Hash(Key key)
    {
        uint64_t bits;
        if constexpr (std::is_pointer_v<Key>)
            bits = reinterpret_cast<uintptr_t>(key) >> 4;
        else
            bits = static_cast<uint64_t>(key);

        // Buckets are chosen by the low bits, so every bit of the key must reach them.
        bits *= 0x9E3779B97F4A7C15;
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
struct HashByTextW
{
    static uint32_t Hash(const char16_t* text) { return StrHashW(text); }
    static bool Equal(const char16_t* a, const char16_t* b) { return StrCompareW(a, b) == 0; }
};
struct HashByTextIW
{
    static uint32_t Hash(const char16_t* text) { return StrHashIW(text); }
    static bool Equal(const char16_t* a, const char16_t* b) { return StrCompareIW(a, b) == 0; }
};

// KEY is a member, a member function or a captureless lambda that answers an object's key.
template <typename T, auto LINK, auto KEY, typename Rule = HashByValue>
class Hash
{
public:
    // A text that the object holds in an array is looked for by pointer.
    using Key = std::decay_t<std::invoke_result_t<decltype(KEY), const T&>>;

    static constexpr size_t LEAST_BUCKETS = 8;
    static constexpr size_t DEFAULT_MOST_BUCKETS = 1024;

    // The table doubles its buckets by itself, up to the most. A constant table takes its buckets when it is used.
    constexpr Hash() = default;
    explicit constexpr Hash(size_t buckets, size_t mostBuckets = DEFAULT_MOST_BUCKETS)
        : m_startBuckets(buckets), m_mostBuckets(mostBuckets)
    {
    }

    bool IsEmpty() const { return m_all.First() == m_all.Head(); }

    void Insert(T& node) { InsertHashed(node, Rule::Hash(std::invoke(KEY, std::as_const(node)))); }

    // For keys whose hash is known already.
    void InsertHashed(T& node, uint32_t hash)
    {
        HashLink& link = node.*LINK;
        link.Unlink();
        link.hash = hash;
        if (m_buckets.IsEmpty())
            SetBucketCount(std::bit_ceil(std::max(m_startBuckets, LEAST_BUCKETS)));
        else if (2 * m_buckets.Count() <= m_mostBuckets && IsChainFull(Bucket(hash)))
            SetBucketCount(2 * m_buckets.Count());
        ListRing::InsertBefore(m_all.Head(), &link.all);
        ListRing::InsertBefore(Bucket(hash).Head(), &link.chain);
    }

    // Null when no object has the key.
    T* Find(const Key& key) const
    {
        return FindHashed(Rule::Hash(key), [&](const T& node) { return Rule::Equal(std::invoke(KEY, node), key); });
    }

    // The first object with this hash that the procedure accepts.
    template <typename Accept>
    T* FindHashed(uint32_t hash, Accept&& accept) const
    {
        if (m_buckets.IsEmpty())
            return nullptr;
        const ListRing& bucket = Bucket(hash);
        for (ListLink* chain = bucket.First(); chain != bucket.Head(); chain = ListRing::Next(chain))
        {
            HashLink* link = OwnerOf<HashLink, &HashLink::chain>(chain);
            if (T* node = OwnerOf<T, LINK>(link); link->hash == hash && accept(std::as_const(*node)))
                return node;
        }
        return nullptr;
    }

    static void Remove(T& node) { (node.*LINK).Unlink(); }

    // Null where there is none.
    T* First() const { return At(m_all.First()); }
    T* Next(const T& node) const { return At(ListRing::Next(&(node.*LINK).all)); }

    size_t BucketCount() const { return m_buckets.Count(); }

    // A power of two.
    void SetBucketCount(size_t count)
    {
        if (!ED_CHECK(count >= 2 && std::has_single_bit(count)) || count == m_buckets.Count())
            return;
        for (ListRing& bucket : m_buckets)
            bucket.Forget();
        m_buckets.Free();
        m_buckets.Resize(count);
        for (ListLink* link = m_all.First(); link != m_all.Head(); link = ListRing::Next(link))
        {
            HashLink* node = OwnerOf<HashLink, &HashLink::all>(link);
            ListRing::InsertBefore(Bucket(node->hash).Head(), &node->chain);
        }
    }

    // Takes out every object; they are not touched otherwise.
    void UnlinkAll()
    {
        for (ListRing& bucket : m_buckets)
            bucket.UnlinkAll();
        m_all.UnlinkAll();
    }

    // In a range-based loop the object at hand may be taken out or destroyed; the others must stay.
    class Iterator
    {
    public:
        explicit Iterator(ListLink* link) : m_link(link), m_next(ListRing::Next(link)) {}
        T& operator*() const { return *OwnerOf<T, LINK>(OwnerOf<HashLink, &HashLink::all>(m_link)); }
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
    Iterator begin() const { return Iterator(m_all.First()); }
    Iterator end() const { return Iterator(const_cast<ListLink*>(m_all.Head())); }

private:
    static constexpr size_t LONGEST_CHAIN = 4;

    const ListRing& Bucket(uint32_t hash) const { return m_buckets.Data()[hash & (m_buckets.Count() - 1)]; }
    ListRing& Bucket(uint32_t hash) { return m_buckets.Data()[hash & (m_buckets.Count() - 1)]; }

    static bool IsChainFull(const ListRing& bucket)
    {
        size_t length = 0;
        for (ListLink* link = bucket.First(); link != bucket.Head(); link = ListRing::Next(link))
            if (++length == LONGEST_CHAIN)
                return true;
        return false;
    }

    T* At(ListLink* link) const
    {
        return link && link != m_all.Head() ? OwnerOf<T, LINK>(OwnerOf<HashLink, &HashLink::all>(link)) : nullptr;
    }

    ListRing m_all;
    Array<ListRing> m_buckets;
    size_t m_startBuckets = LEAST_BUCKETS;
    size_t m_mostBuckets = DEFAULT_MOST_BUCKETS;
};
