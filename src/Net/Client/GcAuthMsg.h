// What the authentication server's messages have in common; the records are made from data/messages/authentication.txt.
#pragma once

#include "Messages/AuthMsg.h"
#include "Net/Client/GcAccount.h"
#include "Platform/Exe/ExeAddr.h"

#include <bit>

// The record as this message, or null when it is another one.
template <typename Message>
const Message* AuthAs(const uint32_t* record)
{
    return record[0] == Message::ID ? reinterpret_cast<const Message*>(record) : nullptr;
}

inline ExeAddress AuthAddressOf(const std::array<uint8_t, sizeof(ExeAddress)>& bytes)
{
    return std::bit_cast<ExeAddress>(bytes);
}

// Of the messages that carry both masks.
template <typename Message>
GcMasks AuthMasksOf(const Message& in)
{
    return {std::bit_cast<uint64_t>(in.contentMask), std::bit_cast<uint64_t>(in.accessMask)};
}
