// Records in the order of a key that each holds, found by halving: for small tables that are walked as often as searched.
//
//     SortedArray<SkillBar, &SkillBar::agent> bars;
//     bars.Put(agent).toggles = 0;                 // the record of the agent, which is added when it is missing
//     SortedArray<AgentId> henchmen;               // keys alone
//
// Records move when one is added or removed. A record's key never changes.
#pragma once

#include "Base/rtl/Array.h"
#include "Base/rtl/OwnerOf.h"

template <typename T, auto KEY = nullptr>
struct SortedArrayKey
{
    using Type = typename MemberPointer<decltype(KEY)>::Member;
    static const Type& Of(const T& record) { return record.*KEY; }
    static T Make(const Type& key)
    {
        T record{};
        record.*KEY = key;
        return record;
    }
};
template <typename T>
struct SortedArrayKey<T, nullptr>
{
    using Type = T;
    static const T& Of(const T& record) { return record; }
    static T Make(const T& key) { return key; }
};

template <typename T, auto KEY = nullptr>
class SortedArray
{
public:
    using Key = typename SortedArrayKey<T, KEY>::Type;

    const T* Find(const Key& key) const
    {
        const size_t index = LowerBound(key);
        return index < m_records.Count() && KeyOf(m_records[index]) == key ? &m_records[index] : nullptr;
    }
    T* Find(const Key& key) { return const_cast<T*>(std::as_const(*this).Find(key)); }
    bool Has(const Key& key) const { return Find(key) != nullptr; }

    // The record with the key; a new one is empty but for it.
    T& Put(const Key& key)
    {
        const size_t index = LowerBound(key);
        if (index == m_records.Count() || KeyOf(m_records[index]) != key)
            m_records.Insert(index, SortedArrayKey<T, KEY>::Make(key));
        return m_records[index];
    }

    // Whether there was one.
    bool Remove(const Key& key)
    {
        const size_t index = LowerBound(key);
        if (index == m_records.Count() || KeyOf(m_records[index]) != key)
            return false;
        m_records.Remove(index);
        return true;
    }

    size_t Count() const { return m_records.Count(); }
    bool IsEmpty() const { return m_records.IsEmpty(); }
    void Clear() { m_records.Clear(); }
    T* begin() { return m_records.begin(); }
    T* end() { return m_records.end(); }
    const T* begin() const { return m_records.begin(); }
    const T* end() const { return m_records.end(); }
    const T* Data() const { return m_records.Data(); }
    size_t size() const { return m_records.Count(); }     // for std::span

private:
    static const Key& KeyOf(const T& record) { return SortedArrayKey<T, KEY>::Of(record); }
    size_t LowerBound(const Key& key) const
    {
        const T* found = std::partition_point(begin(), end(), [&](const T& record) { return KeyOf(record) < key; });
        return static_cast<size_t>(found - begin());
    }

    Array<T> m_records;
};
