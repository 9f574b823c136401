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

    // Where the next bytes of the stream go, at most ROOM at once, after all messages so far were taken.
    static constexpr size_t ROOM = 4096;
    static constexpr size_t SLACK = 16;     // behind the buffers, for copies that go too far
    uint8_t* Room();
    void Add(size_t size) { m_end += size; }

    Result Next();

    // Gives all messages there are to their handlers; MESSAGE when one of these broke the connection.
    Result Dispatch(void* parameter);

    const MsgEntry& Entry() const { return *m_entry; }
    const uint32_t* Record() const { return reinterpret_cast<const uint32_t*>(m_record.Data()); }
    uint32_t Id() const { return m_id; }     // of the last message that began

private:
    struct Cursor
    {
        const uint8_t* from;
        const uint8_t* end;
        uint8_t* slot;

        bool Lacks(size_t size) const { return static_cast<size_t>(end - from) < size; }
        bool TakePlain(const MsgStep& step);
        Result TakeList(const MsgStep& step);
    };

    Result Read(const uint8_t*& next);

    const MsgChannel& m_channel;
    const MsgEntry* m_entry = nullptr;
    uint32_t m_id = 0;
    const uint8_t* m_next;     // a message begins here
    const uint8_t* m_end;
    Array<uint8_t> m_record;
    uint8_t m_stream[MSG_MAX_RECORD + ROOM + SLACK];     // no message is longer than its record
};
