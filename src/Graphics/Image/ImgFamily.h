// Families of like routines that register themselves and are found by a key.
//
// A member is a static object whose constructor adds it to its family, and whose destructor takes it out; adding a
// routine means adding one such object. A family is constant-initialised, so it may be filled from any source file
// before main runs. Nothing registers while the program runs: lookups take no lock.
#pragma once

#include "Base/rtl/Types.h"

#include <array>

template <typename Key>
class ImgFamily;

// What a member derives from. A key has operator== and a Hash(), which different keys may share.
template <typename Key>
class ImgFamilyMember
{
public:
    ImgFamilyMember(ImgFamily<Key>& family, const Key& key) : key(key), m_family(family) { family.Add(*this); }
    ~ImgFamilyMember() { m_family.Remove(*this); }
    ImgFamilyMember(const ImgFamilyMember&) = delete;
    ImgFamilyMember& operator=(const ImgFamilyMember&) = delete;

    const Key key;

private:
    friend class ImgFamily<Key>;

    ImgFamily<Key>& m_family;
    ImgFamilyMember* m_nextInBucket = nullptr;
    ImgFamilyMember* m_next = nullptr;
};

template <typename Key>
class ImgFamily
{
public:
    using Member = ImgFamilyMember<Key>;

    constexpr ImgFamily() = default;

    // The member registered first under the key, or null.
    const Member* Find(const Key& key) const
    {
        for (const Member* member = m_buckets[key.Hash() & (m_bucketCount - 1)]; member;
             member = member->m_nextInBucket)
            if (member->key == key)
                return member;
        return nullptr;
    }

    // In order of registration.
    const Member* First() const { return m_first; }
    static const Member* Next(const Member* member) { return member->m_next; }

    uint32_t BucketCount() const { return m_bucketCount; }

private:
    friend class ImgFamilyMember<Key>;

    static constexpr uint32_t FIRST_BUCKET_COUNT = 8;
    static constexpr uint32_t BUCKET_COUNT_LIMIT = 1024;
    static constexpr uint32_t FULL_BUCKET = 4;

    Member** Bucket(const Key& key) { return &m_buckets[key.Hash() & (m_bucketCount - 1)]; }

    static void Append(Member** chain, Member* member, Member* Member::*next)
    {
        while (*chain)
            chain = &((*chain)->*next);
        *chain = member;
        member->*next = nullptr;
    }

    static void Unlink(Member** chain, Member* member, Member* Member::*next)
    {
        while (*chain && *chain != member)
            chain = &((*chain)->*next);
        if (*chain)
            *chain = member->*next;
    }

    void Add(Member& member)
    {
        uint32_t inBucket = 0;
        for (const Member* other = *Bucket(member.key); other; other = other->m_nextInBucket)
            ++inBucket;
        if (inBucket >= FULL_BUCKET && m_bucketCount < BUCKET_COUNT_LIMIT)
            DoubleBuckets();
        Append(&m_first, &member, &Member::m_next);
        Append(Bucket(member.key), &member, &Member::m_nextInBucket);
    }

    void Remove(Member& member)
    {
        Unlink(Bucket(member.key), &member, &Member::m_nextInBucket);
        Unlink(&m_first, &member, &Member::m_next);
    }

    // Walks the members in order of registration, so that each bucket keeps it too.
    void DoubleBuckets()
    {
        m_buckets.fill(nullptr);
        m_bucketCount *= 2;
        for (Member* member = m_first; member; member = member->m_next)
            Append(Bucket(member->key), member, &Member::m_nextInBucket);
    }

    std::array<Member*, BUCKET_COUNT_LIMIT> m_buckets{};
    uint32_t m_bucketCount = FIRST_BUCKET_COUNT;
    Member* m_first = nullptr;
};
