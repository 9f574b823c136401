// What crosses the wire between the client and a file server: small packed messages, which nothing else shares.
//
// Whatever a server sends is outside data: a message that breaks a rule ends its connection.
#pragma once

#include "Base/rtl/Ids.h"

#include <span>
#include <vector>

enum class FcType : uint8_t
{
    // To the server
    HELLO = 0,
    REQUEST = 3,
    ACKNOWLEDGE = 7,
    KEEP_ALIVE = 8,
    WINDOW = 16,

    // To the client
    NOTICE = 1,
    SERVER_INFO = 2,
    FILE_HEADER = 5,
    FILE_DATA = 6,
    KEEP_ALIVE_REPLY = 9,

    CANCEL = 15     // and the reply to it
};

#pragma pack(push, 1)

// In front of every message but the preamble.
struct FcHeader
{
    uint8_t sequence;
    FcType type;
    uint16_t size;     // of the whole message
};
static_assert(sizeof(FcHeader) == 4);

// The first bytes on each connection.
struct FcPreamble
{
    uint8_t one;
    uint32_t zero;
    FcHeader header;
    uint32_t hello[3];     // 1, 0, 0
};
static_assert(sizeof(FcPreamble) == 21);

struct FcAcknowledgeMsg
{
    FcHeader header;
    uint32_t received;     // bytes of file data since the last one
};
static_assert(sizeof(FcAcknowledgeMsg) == 8);

struct FcWindowMsg
{
    FcHeader header;
    uint32_t four;
    uint32_t size;
};
static_assert(sizeof(FcWindowMsg) == 12);

struct FcServerInfoMsg
{
    FcHeader header;
    uint32_t unused;
    uint32_t table;
    uint32_t program;
    uint32_t reserved[3];
    uint32_t otherProgram;     // instead of the program above, unless it is 0
};
static_assert(sizeof(FcServerInfoMsg) == 32);

struct FcFileHeaderMsg
{
    FcHeader header;
    uint32_t version;
    uint32_t size;
    uint32_t transferSize;     // less than the size when it is packed
    uint32_t check;
};
static_assert(sizeof(FcFileHeaderMsg) == 20);

struct FcCancelReplyMsg
{
    FcHeader header;
    uint32_t lastVersion;     // of the files that are still sent
};
static_assert(sizeof(FcCancelReplyMsg) == 8);

#pragma pack(pop)

// One of those that a request names.
struct FcWanted
{
    FileId version = FILE_ID_NONE;
    FileId reference = FILE_ID_NONE;     // the version against which it may come, or none

    bool operator==(const FcWanted&) const = default;
};
static_assert(sizeof(FcWanted) == 8);

struct FcReceived
{
    FileId version = FILE_ID_NONE;
    uint32_t check = 0;            // CRC-32 of the content, continued over the version id
    uint32_t size = 0;             // of the content
    std::vector<uint8_t> body;     // packed when it is shorter than the content
};

// Splits received bytes into messages. It copies only the long ones, which don't fit into a socket's buffer.
class FcSplitter
{
public:
    static constexpr uint32_t MOST_IN_PLACE = 1460;
    static constexpr uint32_t MOST_SIZE = 32772;

    enum class Result
    {
        MORE,        // is needed; the bytes that are left come again in front of it
        HEADER,      // of a message that may still be on its way
        MESSAGE,     // all of it; it holds until the next call
        BROKEN
    };

    // Takes what it uses off the front of the bytes.
    Result Next(std::span<const uint8_t>& bytes);

    const FcHeader& Header() const { return m_header; }
    std::span<const uint8_t> Message() const { return m_message; }

private:
    enum class State
    {
        HEADER,       // comes next
        MESSAGE,      // comes next, and its header is known
        GATHERING     // a long message lies in the buffer, up to the next byte
    };
    State m_state = State::HEADER;
    FcHeader m_header = {};
    std::span<const uint8_t> m_message;
    std::vector<uint8_t> m_gathered;     // from the first long message on
};
