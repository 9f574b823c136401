// Growable array. It owns its elements; they move when it grows, so keep indexes rather than pointers.
//
// Plain elements that are added without a value are left as the heap gave them; types with constructors run them.
#pragma once

#include "Base/Error/Check.h"
#include "Base/rtl/Mem.h"

#include <algorithm>
#include <initializer_list>
#include <memory>
#include <new>
#include <span>
#include <type_traits>
#include <utility>

constexpr uint32_t ARRAY_DEFAULT_STEP = 64;

// By how many elements an array grows at first; a type of its own, so that it is never taken for an element.
enum class ArrayStep : uint32_t
{
};

// The capacity for `wanted` elements. Small arrays double, larger ones grow by the step, and the step itself
// doubles as the array outgrows it. A step of 0 counts as the default.
size_t ArrayCalcCapacity(size_t wanted, size_t current, uint32_t& step);

// Storage of exactly that many bytes: the same block when it can be resized where it stands, else a new one, and
// then the caller moves its elements and frees the old block. Null for 0 bytes.
void* ArrayReallocBlock(void* block, size_t bytes);

// What an access past the end answers after its check failed.
template <typename T>
T& NoElement()
{
    alignas(T) static unsigned char bytes[sizeof(T)];
    if constexpr (std::is_default_constructible_v<T>)
        return *::new (static_cast<void*>(bytes)) T();
    else
        return *reinterpret_cast<T*>(bytes);
}

template <typename T>
class Array
{
public:
    constexpr Array() = default;
    explicit constexpr Array(ArrayStep growthStep) : m_step(static_cast<uint32_t>(growthStep)) {}
    Array(std::initializer_list<T> elements) { Append(std::span<const T>(elements.begin(), elements.size())); }

    Array(const Array& other) : m_step(other.m_step)
    {
        Realloc(other.m_count);
        Append(std::span<const T>(other));
    }
    Array(Array&& other) noexcept
        : m_data(std::exchange(other.m_data, nullptr)), m_capacity(std::exchange(other.m_capacity, 0)),
          m_count(std::exchange(other.m_count, 0)), m_step(other.m_step)
    {
    }
    Array& operator=(const Array& other)
    {
        if (this != &other)
            *this = Array(other);
        return *this;
    }
    Array& operator=(Array&& other) noexcept
    {
        std::swap(m_data, other.m_data);
        std::swap(m_capacity, other.m_capacity);
        std::swap(m_count, other.m_count);
        std::swap(m_step, other.m_step);
        return *this;
    }
    ~Array() { Free(); }

    size_t Count() const { return m_count; }
    size_t Capacity() const { return m_capacity; }
    bool IsEmpty() const { return m_count == 0; }

    T* Data() { return m_data; }
    const T* Data() const { return m_data; }
    T* begin() { return m_data; }
    T* end() { return m_data + m_count; }
    const T* begin() const { return m_data; }
    const T* end() const { return m_data + m_count; }

    T& operator[](size_t index) { return ED_CHECK(index < m_count) ? m_data[index] : NoElement<T>(); }
    const T& operator[](size_t index) const { return ED_CHECK(index < m_count) ? m_data[index] : NoElement<T>(); }
    T& First() { return (*this)[0]; }
    const T& First() const { return (*this)[0]; }
    T& Last() { return (*this)[m_count - size_t(1)]; }
    const T& Last() const { return (*this)[m_count - size_t(1)]; }

    // Makes a new last element from the arguments and answers it.
    template <typename... Args>
    T& Add(Args&&... args)
    {
        if (m_count == m_capacity) [[unlikely]]
        {
            // The arguments may lie in this array, so they are used before it moves.
            T element(std::forward<Args>(args)...);
            Reserve(m_count + size_t(1));
            return *::new (static_cast<void*>(m_data + m_count++)) T(std::move(element));
        }
        if constexpr (sizeof...(Args) == 0)
            return *::new (static_cast<void*>(m_data + m_count++)) T;
        else
            return *::new (static_cast<void*>(m_data + m_count++)) T(std::forward<Args>(args)...);
    }

    // Answers the new count.
    size_t Append(const T& element)
    {
        Add(element);
        return m_count;
    }
    size_t Append(T&& element)
    {
        Add(std::move(element));
        return m_count;
    }

    // Appends elements that lie outside this array and answers the index of the first.
    size_t Append(std::span<const T> elements)
    {
        const size_t first = m_count;
        if (elements.empty())
            return first;
        if (!ED_CHECK(elements.data() + elements.size() <= m_data || elements.data() >= m_data + m_capacity))
            return first;
        Reserve(first + elements.size());
        std::uninitialized_copy(elements.begin(), elements.end(), m_data + first);
        m_count = static_cast<uint32_t>(first + elements.size());
        return first;
    }

    // Removes the last element and answers it.
    T Pop()
    {
        if (!ED_CHECK(m_count > 0))
            return std::move(NoElement<T>());
        T last = std::move(m_data[m_count - 1]);
        Truncate(m_count - size_t(1));
        return last;
    }

    // Puts an element before the one at the index, or at the end.
    void Insert(size_t index, T element)
    {
        if (!ED_CHECK(index <= m_count))
            return;
        Add(std::move(element));
        std::rotate(m_data + index, m_data + m_count - 1, m_data + m_count);
    }

    // Removes elements; those behind them move up.
    void Remove(size_t index, size_t count = 1)
    {
        if (!ED_CHECK(index <= m_count && count <= m_count - index))
            return;
        std::move(m_data + index + count, m_data + m_count, m_data + index);
        Truncate(m_count - count);
    }

    // Removes an element at once by putting the last one into its place.
    void RemoveUnordered(size_t index)
    {
        if (!ED_CHECK(index < m_count))
            return;
        if (index != m_count - size_t(1))
            m_data[index] = std::move(m_data[m_count - 1]);
        Truncate(m_count - size_t(1));
    }

    // Copies `count` elements from one place in the array over another; the two may overlap.
    void Move(size_t to, size_t from, size_t count)
    {
        if (!ED_CHECK(count <= m_count && to <= m_count - count && from <= m_count - count))
            return;
        if (to < from)
            std::copy(m_data + from, m_data + from + count, m_data + to);
        else if (to > from)
            std::copy_backward(m_data + from, m_data + from + count, m_data + to + count);
    }

    // Makes room for `capacity` elements in all, by the growth rule.
    void Reserve(size_t capacity)
    {
        if (capacity > m_capacity)
            Realloc(ArrayCalcCapacity(capacity, m_capacity, m_step));
    }

    // Changes the count; new elements are at the end.
    void Resize(size_t count)
    {
        if (count <= m_count)
            return Truncate(count);
        Reserve(count);
        std::uninitialized_default_construct(m_data + m_count, m_data + count);
        m_count = static_cast<uint32_t>(count);
    }
    void Resize(size_t count, const T& value)
    {
        if (count <= m_count)
            return Truncate(count);
        const T copy = value;
        Reserve(count);
        std::uninitialized_fill(m_data + m_count, m_data + count, copy);
        m_count = static_cast<uint32_t>(count);
    }

    // Drops the elements from `count` on; the storage stays.
    void Truncate(size_t count)
    {
        if (!ED_CHECK(count <= m_count))
            return;
        std::destroy(m_data + count, m_data + m_count);
        m_count = static_cast<uint32_t>(count);
    }
    void Clear() { Truncate(0); }

    // Storage for exactly that many elements; those beyond are dropped.
    void Realloc(size_t capacity)
    {
        if (capacity == m_capacity)
            return;
        if (capacity < m_count)
            Truncate(capacity);
        if (!capacity)
            return Free();

        if constexpr (std::is_trivially_copyable_v<T>)
            m_data = static_cast<T*>(MemRealloc(m_data, capacity * sizeof(T)));
        else if (T* moved = static_cast<T*>(ArrayReallocBlock(m_data, capacity * sizeof(T))); moved != m_data)
        {
            std::uninitialized_move(m_data, m_data + m_count, moved);
            std::destroy(m_data, m_data + m_count);
            MemFree(m_data);
            m_data = moved;
        }
        m_capacity = static_cast<uint32_t>(capacity);
    }

    // Drops the elements and the storage.
    void Free()
    {
        std::destroy(m_data, m_data + m_count);
        MemFree(m_data);
        m_data = nullptr;
        m_capacity = 0;
        m_count = 0;
    }

    bool operator==(const Array& other) const { return std::equal(begin(), end(), other.begin(), other.end()); }

private:
    T* m_data = nullptr;
    uint32_t m_capacity = 0;
    uint32_t m_count = 0;
    uint32_t m_step = ARRAY_DEFAULT_STEP;
};
