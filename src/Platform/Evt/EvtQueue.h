// The queues of an event context: any thread posts, the thread that runs the context reads.
//
// Events are copied once, into blocks that are used again.
#pragma once

#include "Base/rtl/List.h"
#include "Platform/Evt/EvtApi.h"

#include <mutex>

struct EvtQueued
{
    uint32_t size;     // of the payload, which follows this header
    uint16_t typeNumber;
    bool live;

    EvtType Type() const { return static_cast<EvtType>(typeNumber); }
    const void* Payload() const { return this + 1; }
};

struct EvtBlock
{
    ListLink link;
    size_t read;
    size_t written;
    size_t capacity;     // bytes of events behind this header
};
using EvtBlockList = List<EvtBlock, &EvtBlock::link>;

class EvtQueue
{
public:
    EvtQueue() = default;
    ~EvtQueue();
    EvtQueue(const EvtQueue&) = delete;
    EvtQueue& operator=(const EvtQueue&) = delete;

    // Queues the payload with the extra bytes behind it. After a quit event the queue takes no more: false.
    bool Post(EvtType type, const void* payload, uint32_t size, const void* extra = nullptr, uint32_t extraSize = 0)
    {
        return Post(type, m_isLive, payload, size, extra, extraSize);
    }

    // Likewise, with a live mark that isn't the queue's own.
    bool Post(EvtType type, bool live, const void* payload, uint32_t size, const void* extra, uint32_t extraSize);

    void SetLive(bool live) { m_isLive = live; }     // before others know the queue
    bool IsEmpty() const;
    void Close();     // drops what it holds, and takes no more

private:
    friend class EvtReader;

    mutable std::mutex m_lock;
    EvtBlockList m_filled;
    EvtBlockList m_spare;
    size_t m_spareCount = 0;
    bool m_isClosed = false;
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

    const EvtQueued* Next();     // null at the end; valid as long as the reader
    void PutBack();              // the event that Next answered last

private:
    EvtQueue& m_queue;
    EvtBlockList m_blocks;
    EvtBlock* m_block = nullptr;
    size_t m_last = 0;     // where the last event stands in the block
};
