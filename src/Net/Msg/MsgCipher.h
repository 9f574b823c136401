// How a connection agrees on a secret with its server, and enciphers each direction from then on.
#pragma once

#include "Base/Crypt/CptRc4.h"
#include "Base/rtl/Array.h"
#include "Net/Msg/MsgKey.h"

constexpr size_t MSG_KEY_SIZE = 20;

using MsgSecret = std::array<uint8_t, MSG_KEY_SIZE>;

// What the client keeps and what it tells the server. The server makes the same secret from the public value and its
// own private one.
struct MsgExchange
{
    MsgSecret secret;               // the low bytes of the agreed number
    Array<uint8_t> publicValue;     // at most 64 bytes, lowest first; empty when the key block is not valid
};
MsgExchange MsgKeyExchange(const MsgKeyBlock& block, const MsgSecret& seed);

// The cipher that a connection key of at most 20 bytes starts.
CptRc4 MsgCipherInit(std::span<const uint8_t> key);
