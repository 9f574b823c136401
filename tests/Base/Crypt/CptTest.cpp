#include "Base/Crypt/CptApi.h"
#include "Base/Crypt/CptRc4.h"
#include "Base/Crypt/CptSha.h"
#include "Support/CheckRecorder.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

namespace
{
std::span<const uint8_t> BytesOf(std::string_view text)
{
    return {reinterpret_cast<const uint8_t*>(text.data()), text.size()};
}

std::string ToHex(std::span<const uint8_t> bytes)
{
    std::string text;
    for (const uint8_t byte : bytes)
    {
        text += "0123456789abcdef"[byte / 16];
        text += "0123456789abcdef"[byte % 16];
    }
    return text;
}

std::string Sha1(std::string_view text)
{
    return ToHex(CptStandardDigest(CptHash(CptAlgorithm::SHA1, BytesOf(text))));
}
}

TEST(Cpt, HashesAsPublished)
{
    const struct
    {
        std::string text;
        const char* digest;
    } cases[] = {
        {"", "da39a3ee5e6b4b0d3255bfef95601890afd80709"},
        {"abc", "a9993e364706816aba3e25717850c26c9cd0d89d"},
        {"abcdbcdecdefdefgefghfghighijhijkijkljklmklmnlmnomnopnopq", "84983e441c3bd26ebaae4aa1f95129e5e54670f1"},
        {std::string(55, 'a'), "c1c8bbdc22796e28c0e15163d20899b65621d65a"},
        {std::string(64, 'a'), "0098ba824b5c16427bd7a1122a5a442a25ec644d"},
        {std::string(1000000, 'a'), "34aa973cd4c4daa4f61eeb2bdbad27316534016f"},
    };
    for (const auto& c : cases)
        EXPECT_EQ(Sha1(c.text), c.digest) << c.text.size() << " bytes";
    EXPECT_EQ(ToHex(CptHash(CptAlgorithm::SHA1, BytesOf("abc"))).substr(0, 8), "363e99a9");
}

TEST(Cpt, HashesAsPublishedWith256Bits)
{
    const struct
    {
        std::string text;
        const char* digest;
    } cases[] = {
        {"", "e3b0c44298fc1c149afbf4c8996fb92427ae41e4649b934ca495991b7852b855"},
        {"abc", "ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad"},
        {std::string(1000000, 'a'), "cdc76e5c9914fb9281a1c7e284d73e67f1809a48a497200e046d39ccc7112cd0"},
    };
    for (const auto& c : cases)
    {
        const std::span<const uint8_t> bytes = BytesOf(c.text),
                                       halves[] = {bytes.first(bytes.size() / 2), bytes.subspan(bytes.size() / 2)};
        EXPECT_EQ(ToHex(CptHash256(halves)), c.digest) << c.text.size() << " bytes";
    }
}

TEST(Cpt, HashesWithAKeyAsPublished)
{
    const struct
    {
        std::string key, text;
        const char* digest;
    } cases[] = {
        {"Jefe", "what do ya want for nothing?", "5bdcc146bf60754e6a042426089575c75a003f089d2739839dec58b964ec3843"},
        {std::string(131, '\xAA'), "Test Using Larger Than Block-Size Key - Hash Key First",
         "60e431591ee0b67f0d8a26aacbf5b77f8e0bc6213728c5140546040f0ee37f54"},
    };
    for (const auto& c : cases)
    {
        const std::span<const uint8_t> halves[] = {BytesOf(c.text).first(5), BytesOf(c.text).subspan(5)};
        EXPECT_EQ(ToHex(CptHmac256(BytesOf(c.key), halves)), c.digest) << c.text;
    }
}

TEST(Cpt, HashesWithoutSpecialInstructions)
{
    uint8_t block[64] = {'a', 'b', 'c', 0x80};
    block[63] = 24;     // bits
    std::array<uint32_t, 5> state = CPT_SHA_START;
    CptShaTransform(state, block);
    EXPECT_EQ(state, (std::array<uint32_t, 5>{0xA9993E36, 0x4706816A, 0xBA3E2571, 0x7850C26C, 0x9CD0D89D}));

    std::array<uint32_t, 8> state256 = CPT_SHA256_START;
    CptSha256Transform(state256, block);
    EXPECT_EQ(state256, (std::array<uint32_t, 8>{0xBA7816BF, 0x8F01CFEA, 0x414140DE, 0x5DAE2223, 0xB00361A3, 0x96177A9C,
                                                 0xB410FF61, 0xF20015AD}));
}

TEST(Cpt, HashesBuffersAsOne)
{
    const std::string text(200, 'x');
    for (size_t cut = 0; cut <= text.size(); cut += 7)
    {
        const std::span<const uint8_t> buffers[] = {BytesOf(text).first(cut), {}, BytesOf(text).subspan(cut)};
        EXPECT_EQ(CptHashBuffers(CptAlgorithm::SHA1, buffers), CptHash(CptAlgorithm::SHA1, BytesOf(text))) << cut;
    }
}

TEST(Cpt, EnciphersAsPublishedAndGoesOnFromCallToCall)
{
    const HCryptKey key = CptCreateKey(CptKeyType::RC4, BytesOf("Wiki"));
    Array<uint8_t> output;
    CptCrypt(key, output, BytesOf("ped"));
    EXPECT_EQ(ToHex({output.Data(), output.Count()}), "1021bf");
    CptCrypt(key, output, BytesOf("ia"));
    EXPECT_EQ(ToHex({output.Data(), output.Count()}), "0420");
    HandleClose(key);

    CheckRecorder checks;
    EXPECT_EQ(CptCreateKey(CptKeyType::RC4, {}), nullptr);
    EXPECT_EQ(CptCreateKey(static_cast<CptKeyType>(2), BytesOf("Wiki")), nullptr);
    EXPECT_EQ(checks.Take(), 2u);
}

// RFC 6229, the 40-bit key 0102030405: the key stream from offsets 0 and 240 on.
TEST(Cpt, EnciphersLongTexts)
{
    const uint8_t key[] = {1, 2, 3, 4, 5};
    std::vector<uint8_t> bytes(256);
    CptRc4(key).Crypt(bytes, bytes.data());
    EXPECT_EQ(ToHex(std::span(bytes).first(16)), "b2396305f03dc027ccc3524a0a1118a8");
    EXPECT_EQ(ToHex(std::span(bytes).last(16)), "28cb1132c96ce286421dcaadb8b69eae");
}

TEST(Cpt, DerivesKeysFromMaterialOfAnyLength)
{
    // Eight bytes are repeated; what is beyond 20 goes in once more from the start.
    const auto fromEight = CptDeriveKey(CptKeyType::RC4, BytesOf("12345678"));
    EXPECT_EQ(CptDeriveKey(CptKeyType::RC4, BytesOf("12345678123456781234")), fromEight);
    EXPECT_EQ(ToHex(fromEight), "d15b34ed2045934574ad8e7b2c8e2f3fea242d69");

    std::string folded = "abcdefghijklmnopqrst";
    for (size_t i = 0; i < 5; ++i)
        folded[i] = static_cast<char>(folded[i] ^ "UVWXY"[i]);
    EXPECT_EQ(CptDeriveKey(CptKeyType::RC4, BytesOf("abcdefghijklmnopqrstUVWXY")),
              CptDeriveKey(CptKeyType::RC4, BytesOf(folded)));
}
