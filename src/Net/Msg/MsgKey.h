// The public keys by which the client knows its servers. They are settings, never part of the program; whoever sets up
// servers puts the public halves of their keys there.
#pragma once

#include <array>
#include <cstdint>

using MsgSealValue = std::array<uint8_t, 192>;
constexpr uint32_t MSG_SEALED = 2;

// What the key exchange of a message connection starts from, as both ends know it. Numbers have their lowest byte
// first.
struct MsgKeyBlock
{
    uint32_t version;     // 1, or MSG_SEALED; 0 when the settings lack a part: then no connection can be made
    uint32_t generator;
    std::array<uint8_t, 64> prime;
    std::array<uint8_t, 64> serverPublic;
    MsgSealValue sealPublic;     // of sealed lines, which need nothing else
};

MsgKeyBlock MsgKeyParams();
