#include "Text/Rules/GmDigest.h"
#include "Text/Rules/RandomPool.h"

#include <gtest/gtest.h>

#include <set>
#include <string>
#include <thread>
#include <vector>

namespace
{
std::string ToHex(const CptDigest& digest)
{
    std::string text;
    for (const uint8_t byte : digest)
    {
        text += "0123456789abcdef"[byte / 16];
        text += "0123456789abcdef"[byte % 16];
    }
    return text;
}
}

// What the servers expect, worked out in Python.
TEST(GmDigest, StandsForThePassword)
{
    const CptDigest credential = GmCredentialDigest(u"Tester@Example.Test", u"Secret1");
    EXPECT_EQ(ToHex(credential), "b6e00c25c4e24a77674e079de74764823e6815d4");
    EXPECT_EQ(GmCredentialDigest(u"tester@example.test", u"Secret1"), credential);
    EXPECT_NE(GmCredentialDigest(u"tester@example.test", u"secret1"), credential);
    EXPECT_EQ(ToHex(GmChallengeDigest(0x12345678, 0x9ABCDEF0, credential)), "46a57ffdc9dd26d738fde9bbaaf9454abd9105ab");
}

TEST(RandomPool, FillsBuffersOfAnySizeFromAnyThread)
{
    std::vector<std::thread> threads;
    std::vector<std::vector<uint8_t>> results(64, std::vector<uint8_t>(32));
    for (size_t first = 0; first < results.size(); first += 16)
        threads.emplace_back(
            [&results, first]
            {
                for (size_t i = first; i < first + 16; ++i)
                    RandomPoolFill(results[i]);
            });
    for (std::thread& thread : threads)
        thread.join();
    EXPECT_EQ(std::set(results.begin(), results.end()).size(), results.size());

    // Every byte is reached, in short buffers and long ones.
    for (const size_t size : {1, 4, 19, 20, 21, 100})
    {
        std::vector<uint8_t> changed(size);
        for (int i = 0; i < 20; ++i)
        {
            std::vector<uint8_t> buffer(size);
            RandomPoolFill(buffer);
            for (size_t at = 0; at < size; ++at)
                changed[at] |= buffer[at];
        }
        for (const uint8_t bits : changed)
            EXPECT_NE(bits, 0) << size;
    }
    EXPECT_NE(RandomPoolGet32(), RandomPoolGet32());
}
