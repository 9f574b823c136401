// Turns the bytes of a stream into records. A message may stop at any byte and goes on with the next bytes.
#pragma once

#include "Net/Msg/MsgChannel.h"

class MsgParser
{
public:
    enum class Result
    {
        MESSAGE,        // the entry and the record hold until the next call
        BYTES_USED,     // the rest of the stream is still to come
        BROKEN,         // nothing after this can be understood
    };

    // The channel must outlive the parser.
    explicit MsgParser(const MsgChannel& channel);
    ~MsgParser();
    MsgParser(const MsgParser&) = delete;
    MsgParser& operator=(const MsgParser&) = delete;

    // The bytes must stay until they are used.
    void SetBytes(std::span<const uint8_t> bytes)
    {
        m_next = bytes.data();
        m_end = m_next + bytes.size();
    }
    Result Next();

    const MsgEntry& Entry() const { return *m_entry; }
    const uint32_t* Record() const { return reinterpret_cast<const uint32_t*>(m_record); }
    uint32_t Id() const { return m_id; }     // of the last message that began

private:
    bool Take(void* target, size_t size);
    void EndSlot(size_t used, size_t capacity);
    void EndRecord();
    Result TakeInteger(size_t size);
    Result TakeText(const MsgStep& step);
    Result TakeArray(const MsgStep& step);
    Result TakeGroup(const MsgStep& step);

    const MsgChannel& m_channel;
    const uint8_t* m_next = nullptr;
    const uint8_t* m_end = nullptr;
    size_t m_taken = 0;     // bytes of what is being taken

    const MsgEntry* m_entry = nullptr;
    const MsgStep* m_step = nullptr;     // null between messages
    const MsgStep* m_group = nullptr;
    uint32_t m_repeats = 0;     // of the group, after the element at hand
    bool m_inData = false;      // of a text or an array: its length is known
    size_t m_dataSize = 0;
    uint32_t m_id = 0;
    uint8_t m_head[2];     // an id, length or count
    uint8_t* m_slot = nullptr;
    uint8_t* const m_record;
};
