#include "Platform/Evt/EvtQueue.h"

#include "Base/Error/Check.h"
#include "Base/rtl/Mem.h"

#include <thread>
#include <utility>

namespace
{
constexpr size_t MAX_SPARE = 1024;

static_assert(sizeof(EvtBlock) == alignof(EvtBlock));

EvtBlock* BlockOf(const char* place)
{
    return reinterpret_cast<EvtBlock*>(reinterpret_cast<uintptr_t>(place) & ~(sizeof(EvtBlock) - 1));
}

// Of an event in its block.
constexpr size_t RoomFor(size_t payloadSize)
{
    const size_t inside = payloadSize <= EvtQueued::MOST_INSIDE ? payloadSize : sizeof(void*);
    return sizeof(EvtQueued) + (inside + alignof(void*) - 1) / alignof(void*) * alignof(void*);
}

void FreeBlocks(EvtBlockList& blocks)
{
    while (EvtBlock* block = blocks.PopFirst())
        delete block;
}
}

EvtQueue::EvtQueue() : m_next((new EvtBlock)->events)
{
}

bool EvtQueue::Post(EvtType type, bool live, const void* payload, uint32_t size, const void* extra, uint32_t extraSize)
{
    const size_t whole = size_t{size} + extraSize;
    if (!ED_CHECK(type < EvtType::COUNT) || !ED_CHECK(whole <= MEM_MAX_SIZE / 2))
        return false;

    const size_t needed = RoomFor(whole);
    char* room = type == EvtType::QUIT ? nullptr : TakeRoom(needed);
    if (!room)
        room = TakeRoomInNewBlock(needed, type == EvtType::QUIT);
    if (!room)
        return false;

    auto* const event = reinterpret_cast<EvtQueued*>(room);
    event->size = static_cast<uint32_t>(whole);
    event->typeNumber = static_cast<uint16_t>(type);
    event->live = live;
    char* to = room + sizeof(EvtQueued);
    if (!event->IsInside())
        to = *reinterpret_cast<char**>(to) = static_cast<char*>(MemAlloc(whole));
    MemCopy(to, payload, size);
    MemCopy(to + size, extra, extraSize);
    std::atomic_ref(event->isWhole).store(true, std::memory_order_release);
    return true;
}

// Null when the block has none, or the queue is closed. The last bytes of a block stay free: behind them another
// one begins.
char* EvtQueue::TakeRoom(size_t size)
{
    char* room = m_next.load(std::memory_order_relaxed);
    do
        if (!room || BlockOf(room) != BlockOf(room + size))
            return nullptr;
    while (!m_next.compare_exchange_weak(room, room + size, std::memory_order_acquire, std::memory_order_relaxed));
    return room;
}

// Null when the queue is closed, as it is behind the last event.
char* EvtQueue::TakeRoomInNewBlock(size_t size, bool isLast)
{
    std::lock_guard guard(m_lock);
    if (!m_next)
        return nullptr;
    if (!isLast)
        if (char* room = TakeRoom(size))     // another thread brought a new block
            return room;
    EvtBlock* const block = TakeBlock();
    char* const behind = block->events + size;
    EndBlock(isLast ? nullptr : behind);
    if (isLast)
    {
        block->end = behind;
        m_filled.Append(*block);
    }
    return block->events;
}

bool EvtQueue::HasBegunBlock() const
{
    const char* const next = m_next;
    return next && next != BlockOf(next)->events;
}

EvtBlock* EvtQueue::TakeBlock()
{
    if (m_spareCount == 0)
        return new EvtBlock;
    --m_spareCount;
    return m_spare.PopFirst();
}

// Events go on at the place given, in another block.
void EvtQueue::EndBlock(char* next)
{
    char* const end = m_next.exchange(next, std::memory_order_acq_rel);
    EvtBlock* const block = BlockOf(end);
    block->end = end;
    m_filled.Append(*block);
}

bool EvtQueue::IsEmpty() const
{
    std::lock_guard guard(m_lock);
    return m_filled.IsEmpty() && !HasBegunBlock();
}

void EvtQueue::Close()
{
    {
        std::lock_guard guard(m_lock);
        if (m_next)
            EndBlock(nullptr);
    }
    for (EvtReader rest(*this); rest.Next();)
        ;
    std::lock_guard guard(m_lock);
    FreeBlocks(m_spare);
    m_spareCount = 0;
}

EvtReader::EvtReader(EvtQueue& queue) : m_queue(queue)
{
    std::lock_guard guard(m_queue.m_lock);
    if (m_queue.HasBegunBlock())
        m_queue.EndBlock(m_queue.TakeBlock()->events);
    m_blocks.Splice(nullptr, m_queue.m_filled);
    m_block = m_blocks.First();
}

// Read blocks are kept for the next events, but those of a burst don't stay in memory for ever.
EvtReader::~EvtReader()
{
    DropLast();
    if (m_blocks.IsEmpty())
        return;
    const bool inBlock = m_block && m_block->read != m_block->end;
    EvtBlock* const lastRead = inBlock ? m_blocks.Prev(*m_block) : m_block ? m_block : m_blocks.Last();
    EvtBlockList unread;
    unread.Splice(nullptr, m_blocks, lastRead);
    for (EvtBlock& block : m_blocks)
    {
        // The start record and typed letters may hold a password, and who posts expects zeros.
        MemWipe(block.events, static_cast<size_t>(block.end - block.events));
        block.read = block.end = block.events;
    }

    std::lock_guard guard(m_queue.m_lock);
    m_queue.m_filled.Splice(m_queue.m_filled.First(), unread);
    while (EvtBlock* block = m_blocks.PopFirst())
    {
        if (!m_queue.m_next || m_queue.m_spareCount == MAX_SPARE)
        {
            delete block;
            continue;
        }
        m_queue.m_spare.Prepend(*block);
        ++m_queue.m_spareCount;
    }
}

// Another thread may have taken the room and be about to fill it.
EvtQueued& EvtReader::WaitForWhole(char* place)
{
    auto& event = *reinterpret_cast<EvtQueued*>(place);
    while (!std::atomic_ref(event.isWhole).load(std::memory_order_acquire))
        std::this_thread::yield();
    return event;
}

size_t EvtReader::SizeOf(const EvtQueued& event)
{
    return RoomFor(event.size);
}

const EvtQueued* EvtReader::Next()
{
    do
    {
        DropLast();
        while (m_block && m_block->read == m_block->end)
            m_block = m_blocks.Next(*m_block);
        if (!m_block)
            return nullptr;
        m_last = &WaitForWhole(m_block->read);
        m_block->read += SizeOf(*m_last);
    } while (m_last->typeNumber == EvtQueued::TAKEN);
    return m_last;
}

void EvtReader::PutBack()
{
    m_block->read = reinterpret_cast<char*>(std::exchange(m_last, nullptr));
}

const EvtQueued* EvtReader::LookAhead(size_t skipped) const
{
    for (const EvtBlock* block = m_block; block; block = m_blocks.Next(*block))
        for (const char* place = block->read; place != block->end;)
        {
            const auto* event = reinterpret_cast<const EvtQueued*>(place);
            if (!skipped--)
                return event;
            place += RoomFor(event->size);
        }
    return nullptr;
}

void EvtReader::DropLast()
{
    const EvtQueued* const read = std::exchange(m_last, nullptr);
    if (!read || read->IsInside())
        return;
    void* const payload = const_cast<void*>(read->Payload());
    MemWipe(payload, read->size);
    MemFree(payload);
}
