#include "Platform/Evt/EvtQueue.h"

#include "Base/Error/Check.h"
#include "Base/rtl/Mem.h"

#include <algorithm>
#include <new>

namespace
{
constexpr size_t BLOCK_CAPACITY = 8192;
constexpr size_t BIG_BLOCK_STEP = 1024;
constexpr size_t MAX_SPARE = 1024;
constexpr size_t ALIGNMENT = 8;

static_assert(sizeof(EvtQueued) % ALIGNMENT == 0 && sizeof(EvtBlock) % ALIGNMENT == 0);

constexpr size_t RoundUp(size_t size, size_t step)
{
    return (size + step - 1) / step * step;
}

char* EventsOf(EvtBlock* block)
{
    return reinterpret_cast<char*>(block + 1);
}

EvtBlock* NewBlock(size_t needed)
{
    const size_t capacity = needed <= BLOCK_CAPACITY ? BLOCK_CAPACITY : RoundUp(needed, BIG_BLOCK_STEP);
    return ::new (MemAlloc(sizeof(EvtBlock) + capacity)) EvtBlock{{}, 0, 0, capacity};
}

void FreeBlocks(EvtBlockList& blocks)
{
    while (EvtBlock* block = blocks.PopFirst())
        MemFree(block);
}
}

EvtQueue::~EvtQueue()
{
    FreeBlocks(m_filled);
    FreeBlocks(m_spare);
}

bool EvtQueue::Post(EvtType type, bool live, const void* payload, uint32_t size, const void* extra, uint32_t extraSize)
{
    const size_t whole = size_t{size} + extraSize;
    if (!ED_CHECK(type < EvtType::COUNT) || !ED_CHECK(whole <= MEM_MAX_SIZE / 2))
        return false;
    const size_t needed = RoundUp(sizeof(EvtQueued) + whole, ALIGNMENT);

    std::lock_guard guard(m_lock);
    if (m_isClosed)
        return false;
    m_isClosed = type == EvtType::QUIT;
    EvtBlock* block = m_filled.Last();
    if (!block || block->capacity - block->written < needed)
    {
        if (needed <= BLOCK_CAPACITY && m_spareCount > 0)
        {
            block = m_spare.PopFirst();
            --m_spareCount;
        }
        else
            block = NewBlock(needed);
        m_filled.Append(*block);
    }
    char* const to = EventsOf(block) + block->written;
    ::new (to) EvtQueued{static_cast<uint32_t>(whole), static_cast<uint16_t>(type), live};
    MemCopy(to + sizeof(EvtQueued), payload, size);
    MemCopy(to + sizeof(EvtQueued) + size, extra, extraSize);
    block->written += needed;
    return true;
}

bool EvtQueue::IsEmpty() const
{
    std::lock_guard guard(m_lock);
    return m_filled.IsEmpty();
}

void EvtQueue::Close()
{
    std::lock_guard guard(m_lock);
    m_isClosed = true;
    FreeBlocks(m_filled);
    FreeBlocks(m_spare);
}

EvtReader::EvtReader(EvtQueue& queue) : m_queue(queue)
{
    std::lock_guard guard(m_queue.m_lock);
    m_blocks.Splice(nullptr, m_queue.m_filled);
    m_block = m_blocks.First();
}

// Read blocks are kept for the next events, but those of a burst don't stay in memory for ever.
EvtReader::~EvtReader()
{
    if (m_blocks.IsEmpty())
        return;
    const bool inBlock = m_block && m_block->read < m_block->written;
    EvtBlock* const lastRead = inBlock ? m_blocks.Prev(*m_block) : m_block ? m_block : m_blocks.Last();
    EvtBlockList unread;
    unread.Splice(nullptr, m_blocks, lastRead);
    for (EvtBlock& block : m_blocks)
        MemWipe(EventsOf(&block), block.written);     // the start record and typed letters may hold a password

    std::lock_guard guard(m_queue.m_lock);
    m_queue.m_filled.Splice(m_queue.m_filled.First(), unread);
    while (EvtBlock* block = m_blocks.PopFirst())
    {
        if (m_queue.m_isClosed || block->capacity != BLOCK_CAPACITY || m_queue.m_spareCount == MAX_SPARE)
        {
            MemFree(block);
            continue;
        }
        block->read = block->written = 0;
        m_queue.m_spare.Append(*block);
        ++m_queue.m_spareCount;
    }
}

const EvtQueued* EvtReader::Next()
{
    while (m_block && m_block->read == m_block->written)
        m_block = m_blocks.Next(*m_block);
    if (!m_block)
        return nullptr;
    m_last = m_block->read;
    const auto* event = reinterpret_cast<const EvtQueued*>(EventsOf(m_block) + m_last);
    m_block->read += RoundUp(sizeof(EvtQueued) + event->size, ALIGNMENT);
    return event;
}

void EvtReader::PutBack()
{
    m_block->read = m_last;
}
