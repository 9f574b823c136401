// Sealed lines: nobody on the way can read what is said there, or change, repeat, move or leave out any of it.
//
// Everything travels in records there: a head, and behind it some enciphered bytes.
#pragma once

#include "Base/Crypt/CptApi.h"
#include "Net/Msg/MsgCipher.h"

constexpr size_t MSG_SEAL_MOST = 4096;     // bytes of a record

struct MsgSealHead
{
    uint16_t size;     // of the bytes behind it, at least 1
    std::array<uint8_t, 16> check;
};
static_assert(sizeof(MsgSealHead) == 18);

// What the client keeps and what it tells the server, who makes the same secret from that and its own private value.
struct MsgSealExchange
{
    CptDigest256 secret;
    MsgSealValue publicValue;
};
MsgSealExchange MsgSealAgree(const MsgSealValue& serverPublic, MsgSecret seed);

enum class MsgSpeaker : uint8_t
{
    CLIENT = 0,
    SERVER = 1,
};

// One direction of a line.
class MsgSeal
{
public:
    // The nonce is the server's, and another one for each line.
    using Nonce = std::array<uint8_t, 32>;
    MsgSeal(const CptDigest256& secret, const Nonce& nonce, uint32_t protocol, MsgSpeaker speaker);
    ~MsgSeal();
    MsgSeal(const MsgSeal&) = delete;
    MsgSeal& operator=(const MsgSeal&) = delete;

    // Enciphers the bytes, and answers what goes before them.
    MsgSealHead Close(std::span<uint8_t> bytes);

    // Deciphers the bytes. False, and they stay, unless they are just what the speaker has said next.
    bool Open(const MsgSealHead& head, std::span<uint8_t> bytes);

private:
    MsgSealHead MakeHead(std::span<const uint8_t> bytes) const;

    struct Keys
    {
        CptDigest256 cipher, check;
    };
    Keys m_keys{};
    uint64_t m_count = 0;     // of the records so far
};
