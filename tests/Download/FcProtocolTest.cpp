#include "Download/Client/FcProtocol.h"

#include <gtest/gtest.h>

namespace
{
using Bytes = std::vector<uint8_t>;

Bytes Message(uint32_t size, uint8_t fill)
{
    Bytes bytes(size, fill);
    bytes[2] = static_cast<uint8_t>(size);
    bytes[3] = static_cast<uint8_t>(size >> 8);
    return bytes;
}

// What comes out when the bytes arrive in pieces of one size, as a socket gives them: what was left comes again. False
// for a broken stream.
bool Split(const Bytes& stream, size_t piece, std::vector<Bytes>& messages)
{
    FcSplitter splitter;
    Bytes waiting;
    for (size_t at = 0; at < stream.size(); at += piece)
    {
        waiting.insert(waiting.end(), stream.begin() + static_cast<ptrdiff_t>(at),
                       stream.begin() + static_cast<ptrdiff_t>(std::min(at + piece, stream.size())));
        std::span<const uint8_t> bytes = waiting;
        for (;;)
        {
            const FcSplitter::Result result = splitter.Next(bytes);
            if (result == FcSplitter::Result::MORE)
                break;
            if (result == FcSplitter::Result::BROKEN)
                return false;
            if (result == FcSplitter::Result::MESSAGE)
                messages.emplace_back(splitter.Message().begin(), splitter.Message().end());
        }
        EXPECT_LE(bytes.size(), FcSplitter::MOST_IN_PLACE) << "a socket keeps no more than that";
        waiting.assign(bytes.begin(), bytes.end());
    }
    return true;
}
}

TEST(FcSplitter, FindsMessagesWhereverTheStreamIsCut)
{
    std::vector<Bytes> sent;
    Bytes stream;
    for (const uint32_t size : {4u, 1460u, 1461u, 5u, 32772u, 32772u, 8u})
    {
        sent.push_back(Message(size, static_cast<uint8_t>(sent.size())));
        stream.insert(stream.end(), sent.back().begin(), sent.back().end());
    }
    for (const size_t piece : {size_t(1), size_t(3), size_t(1461), size_t(2920), stream.size()})
    {
        std::vector<Bytes> received;
        EXPECT_TRUE(Split(stream, piece, received));
        EXPECT_EQ(received, sent) << "pieces of " << piece;
    }
}

TEST(FcSplitter, RefusesSizesThatNoMessageHas)
{
    for (const uint32_t size : {0u, 3u, 32773u, 65535u})
    {
        Bytes header = Message(4, 0);
        header[2] = static_cast<uint8_t>(size);
        header[3] = static_cast<uint8_t>(size >> 8);
        std::vector<Bytes> received;
        EXPECT_FALSE(Split(header, 4, received)) << size;
    }
}
