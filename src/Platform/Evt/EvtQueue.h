// The queues of an event context: any thread posts, the thread that runs the context reads.
//
// Events are copied once, into blocks that are used again. To post one, a thread takes room in the last block with a
// single atomic step, fills it and marks the event as whole. The lock is only for whole blocks.
#pragma once

#include "Base/rtl/List.h"
#include "Platform/Evt/EvtApi.h"

#include <atomic>
#include <mutex>

struct EvtQueued
{
    static constexpr uint32_t MOST_INSIDE = 1024;     // larger payloads stand outside the block

    uint32_t size;     // of the payload
    uint16_t typeNumber;
    bool live;
    bool isWhole;     // set last; the room that nobody has filled yet holds zeros

    static constexpr uint16_t TAKEN = 0xFFFF;     // the type of one that was read before those in front of it

    EvtType Type() const { return static_cast<EvtType>(typeNumber); }
    bool IsInside() const { return size <= MOST_INSIDE; }
    const void* Payload() const
    {
        return IsInside() ? static_cast<const void*>(this + 1) : *reinterpret_cast<void* const*>(this + 1);
    }
};

// Its size and alignment are equal, so that the place of an event tells its block.
struct alignas(8192) EvtBlock
{
    ListLink link;
    char* read = events;
    char* end = events;     // behind the last event, once the block takes no more
    alignas(EvtQueued) char events[8192 - sizeof(ListLink) - 2 * sizeof(char*)] = {};
};
using EvtBlockList = List<EvtBlock, &EvtBlock::link>;

class EvtQueue
{
public:
    EvtQueue();
    ~EvtQueue() { Close(); }
    EvtQueue(const EvtQueue&) = delete;
    EvtQueue& operator=(const EvtQueue&) = delete;

    // Queues the payload with the extra bytes behind it. After a quit event the queue takes no more: false.
    bool Post(EvtType type, const void* payload, uint32_t size, const void* extra = nullptr, uint32_t extraSize = 0)
    {
        return Post(type, m_isLive, payload, size, extra, extraSize);
    }

    // Posts with a live mark that isn't the queue's own.
    bool Post(EvtType type, bool live, const void* payload, uint32_t size, const void* extra, uint32_t extraSize);

    void SetLive(bool live) { m_isLive = live; }     // before others know the queue
    bool IsEmpty() const;
    bool IsClosed() const { return !m_next; }
    void Close();     // drops what it holds, and takes no more

private:
    friend class EvtReader;

    char* TakeRoom(size_t size);
    char* TakeRoomInNewBlock(size_t size, bool isLast);
    bool HasBegunBlock() const;
    EvtBlock* TakeBlock();
    void EndBlock(char* next);

    mutable std::mutex m_lock;
    EvtBlockList m_filled;
    EvtBlockList m_spare;     // all zeros
    size_t m_spareCount = 0;

    // Where the next event goes, in the block that is being filled. Null once the queue is closed. It changes blocks
    // only under the lock.
    alignas(64) std::atomic<char*> m_next;
    bool m_isLive = false;
};

// Reads all that was posted before it was made; events posted meanwhile are for the next reader. What it leaves
// unread stays first in the queue.
class EvtReader
{
public:
    explicit EvtReader(EvtQueue& queue);
    ~EvtReader();
    EvtReader(const EvtReader&) = delete;
    EvtReader& operator=(const EvtReader&) = delete;

    const EvtQueued* Next();     // null at the end; valid until the next call
    void PutBack();              // the event that Next answered last

    // Those that aren't of the type, up to a quit event. The others stay, in their order.
    template <typename Proc>
    void TakeOthers(EvtType left, Proc proc)
    {
        for (EvtBlock* block = m_block; block; block = m_blocks.Next(*block))
            for (char* place = block->read; place != block->end;)
            {
                EvtQueued& event = WaitForWhole(place);
                place += SizeOf(event);
                if (event.Type() == EvtType::QUIT)
                    return;
                if (event.Type() == left || event.typeNumber == EvtQueued::TAKEN)
                    continue;
                proc(event);
                event.typeNumber = EvtQueued::TAKEN;
            }
    }

    // What Next will answer after so many others, while the last one stays valid. Null beyond the end.
    const EvtQueued* LookAhead(size_t skipped) const;

private:
    static EvtQueued& WaitForWhole(char* place);
    static size_t SizeOf(const EvtQueued& event);     // in its block
    void DropLast();

    EvtQueue& m_queue;
    EvtBlockList m_blocks;
    EvtBlock* m_block = nullptr;
    EvtQueued* m_last = nullptr;
};
