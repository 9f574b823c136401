// Packs one message for the wire. It is packed whole before any of it is sent: a message that fails a check leaves no
// trace in the stream.
#pragma once

#include "Base/rtl/Mem.h"
#include "Net/Msg/MsgChannel.h"

// Reports a sender whose record or arguments are not what the format says.
void MsgFailDefinition(uint32_t id);

class MsgPacker
{
public:
    // The message may hold secrets.
    ~MsgPacker() { MemWipe(m_bytes, static_cast<size_t>(m_end - m_bytes)); }

    // The record must have the entry's size.
    bool PackRecord(const MsgEntry& entry, const void* record);

    // See MsgConnSendArgs.
    bool PackArgs(const MsgEntry& entry, std::span<const uintptr_t> args);

    std::span<const uint8_t> Packed() const { return {m_bytes, m_end}; }

private:
    class Args;

    bool PackArg(uint32_t code, Args& args, size_t& arraySize);
    void Bytes(const void* data, size_t size);
    void Integer(uint32_t value, size_t size) { Bytes(&value, size); }
    bool Text(const char16_t* text, size_t max);

    // No field takes more room on the wire than in a record.
    uint8_t m_bytes[MSG_MAX_RECORD];
    uint8_t* m_end = m_bytes;
};
