// Channels: all message formats of one protocol as one side sees them, with the handlers of what comes in.
//
// Modules register their messages before the program starts:
//
//     constexpr MsgOut OUTGOING[] = {{MSG_FORMAT<0x0008, "-">}, {MSG_FORMAT<0x000A, "i4">}};
//     constexpr MsgIn INCOMING[] = {{MSG_FORMAT<0x000D, "i4">, OnLatency}};
//     const MsgGroup s_group(MSG_PROTOCOL_GAME, OUTGOING, INCOMING);
//
// A channel no longer changes once a connection uses it, and is then read on the game thread only.
#pragma once

#include "Base/rtl/Array.h"
#include "Base/rtl/List.h"
#include "Net/Msg/MsgFormat.h"

constexpr uint32_t MSG_PROTOCOL_GAME = 0;
constexpr uint32_t MSG_PROTOCOL_AUTH = 3;

enum class MsgSide : uint32_t
{
    OWN = 0,      // sends the outgoing messages
    PEER = 1,     // stands for the other end: its outgoing messages are what the client receives
};

// The record holds only for the call; its first word is the id. The parameter is what the connection's owner gave to
// MsgConnReceive. False breaks the connection.
using MsgHandler = bool (*)(const uint32_t* record, void* parameter);

struct MsgOut
{
    MsgFormat format;
};

struct MsgIn
{
    MsgFormat format;
    MsgHandler handler;
};

void MsgChannelRegister(uint32_t protocol, MsgSide side, std::span<const MsgOut> outgoing,
                        std::span<const MsgIn> incoming);
void MsgChannelUnregister(uint32_t protocol, MsgSide side);

struct MsgGroup
{
    MsgGroup(uint32_t protocol, std::span<const MsgOut> outgoing, std::span<const MsgIn> incoming)
    {
        MsgChannelRegister(protocol, MsgSide::OWN, outgoing, incoming);
    }
};

// How connections read and write a format, with as few steps as it takes.
enum class MsgStepKind : uint8_t
{
    PLAIN,     // `size` bytes that are the same in a record, then `small` bytes that make a word there
    TEXT,      // less than `size` characters
    ARRAY,     // at most `size` elements of 1 << shift bytes
    GROUP,     // the steps behind it, at most `size` times
    END,
};

struct MsgStep
{
    MsgStepKind kind;
    uint8_t shift = 0;
    uint16_t size = 0;
    uint16_t small = 0;
    uint16_t smallSlot = 0;     // 4, or 0 without small bytes
    uint32_t smallMask = 0;
};

struct MsgEntry
{
    MsgFormat format;                 // empty when no message has the id
    MsgHandler handler = nullptr;     // of incoming messages
    uint32_t recordSize = 0;
    Array<MsgStep> steps;
};

class MsgChannel
{
public:
    MsgChannel(uint32_t protocol, MsgSide side) : m_protocol(protocol), m_side(side) {}

    ListLink link;
    uint32_t references = 1;     // under the channel lock; the list's own is the first

    bool Is(uint32_t protocol, MsgSide side) const { return m_protocol == protocol && m_side == side; }
    uint32_t IncomingBound() const { return m_incomingBound; }

    void AddOutgoing(const MsgOut& message);
    void AddIncoming(const MsgIn& message);

    // Null for an id that no group registered.
    const MsgEntry* Outgoing(uint32_t id) const { return Find(m_outgoing, id); }
    const MsgEntry* Incoming(uint32_t id) const { return Find(m_incoming, id); }

private:
    using Table = Array<MsgEntry>;

    static const MsgEntry* Find(const Table& table, uint32_t id)
    {
        return id < table.Count() && !table.Data()[id].format.empty() ? table.Data() + id : nullptr;
    }
    uint32_t FieldLimit(uint32_t own) const;
    static uint32_t Add(Table& table, MsgFormat format, MsgHandler handler, uint32_t limit);

    uint32_t m_protocol;
    MsgSide m_side;
    uint32_t m_incomingBound = 0;     // of the largest incoming record
    Table m_outgoing{ArrayStep{32}};
    Table m_incoming{ArrayStep{32}};
};

// Null when no group registered the channel. Each channel acquired is released once.
MsgChannel* MsgChannelAcquire(uint32_t protocol, MsgSide side);
void MsgChannelRelease(MsgChannel* channel);

// The outgoing message, which must be registered.
const MsgEntry* MsgChannelGetFormat(const MsgChannel* channel, uint32_t id);

// Null when no such message may come in.
const MsgEntry* MsgChannelGetIncoming(const MsgChannel* channel, uint32_t id);
