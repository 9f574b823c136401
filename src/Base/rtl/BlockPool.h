// Objects of one type from chunks that grow with their number: taking and giving back one costs next to nothing.
//
// The pool gives its memory back only as a whole. Use it on one thread at a time.
#pragma once

#include "Base/rtl/Mem.h"

#include <algorithm>
#include <array>
#include <new>
#include <string_view>
#include <type_traits>
#include <utility>

#ifdef __SANITIZE_ADDRESS__
#include <sanitizer/asan_interface.h>
#else
#define ASAN_POISON_MEMORY_REGION(address, size)
#define ASAN_UNPOISON_MEMORY_REGION(address, size)
#endif

// The name of a type as text; reports name it when there is no memory for its objects.
template <typename T>
const char* TypeName()
{
    // "const char* TypeName() [with T = Name]"
    static constexpr std::string_view FUNCTION = __PRETTY_FUNCTION__;
    static constexpr size_t START = FUNCTION.find("T = ") + 4;
    static constexpr auto NAME = []
    {
        std::array<char, FUNCTION.size() - START> name = {};
        std::copy(FUNCTION.begin() + START, FUNCTION.end() - 1, name.begin());
        return name;
    }();
    return NAME.data();
}

template <typename T>
class BlockPool
{
public:
    constexpr BlockPool() = default;
    BlockPool(const BlockPool&) = delete;
    BlockPool& operator=(const BlockPool&) = delete;
    ~BlockPool() { FreeAll(); }

    template <typename... Args>
    T* New(Args&&... args)
    {
        if constexpr (std::is_constructible_v<T, Args...>)
            return ::new (Take()) T(std::forward<Args>(args)...);
        else
            return ::new (Take()) T{std::forward<Args>(args)...};
    }

    void Delete(T* object)
    {
        if (!object)
            return;
        object->~T();
        auto* block = ::new (static_cast<void*>(object)) Block{m_free};
        m_free = block;
        ASAN_POISON_MEMORY_REGION(block + 1, BLOCK_SIZE - sizeof(Block));
    }

    // Frees the memory of every object; those still alive are not destroyed.
    void FreeAll()
    {
        for (Chunk* chunk = m_chunks; chunk;)
        {
            ASAN_UNPOISON_MEMORY_REGION(chunk, sizeof(Chunk) + chunk->blocks * BLOCK_SIZE);
            MemFree(std::exchange(chunk, chunk->next));
        }
        m_free = nullptr;
        m_chunks = nullptr;
        m_fresh = 0;
    }

private:
    struct Block
    {
        Block* next;
    };
    struct alignas(16) Chunk
    {
        Chunk* next;
        size_t blocks;
    };

    static constexpr size_t ALIGNMENT = std::max(alignof(T), alignof(Block));
    static constexpr size_t BLOCK_SIZE = (std::max(sizeof(T), sizeof(Block)) + ALIGNMENT - 1) / ALIGNMENT * ALIGNMENT;
    static_assert(ALIGNMENT <= alignof(Chunk));

    // Chunks double from a quarter of a kilobyte up to 32 KiB.
    static constexpr size_t LEAST_BLOCKS = std::max<size_t>(1, 256 / BLOCK_SIZE);
    static constexpr size_t MOST_BLOCKS = std::max<size_t>(512, 32768 / BLOCK_SIZE);

    void* Take()
    {
        if (Block* block = m_free)
        {
            m_free = block->next;
            ASAN_UNPOISON_MEMORY_REGION(block, BLOCK_SIZE);
            return block;
        }
        if (!m_fresh)
            Grow();
        return reinterpret_cast<std::byte*>(m_chunks + 1) + --m_fresh * BLOCK_SIZE;
    }

    void Grow()
    {
        const size_t blocks = std::clamp(m_chunks ? 2 * m_chunks->blocks : 0, LEAST_BLOCKS, MOST_BLOCKS);
        void* memory = MemAlloc(sizeof(Chunk) + blocks * BLOCK_SIZE, 0, TypeName<T>(), 0);
        m_chunks = ::new (memory) Chunk{m_chunks, blocks};
        m_fresh = blocks;
    }

    Block* m_free = nullptr;
    Chunk* m_chunks = nullptr;
    size_t m_fresh = 0;     // blocks of the newest chunk that were never taken
};
