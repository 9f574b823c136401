#include "Net/Msg/FgtEncrypt.h"
#include "Base/Crypt/BigNum.h"
#include "Base/rtl/Setting.h"
#include "Net/Msg/MsgKey.h"
#include "Support/CheckRecorder.h"
#include "Support/TestKey.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdio>
#include <string>

namespace
{
class KeysTest : public testing::Test
{
protected:
    ~KeysTest() override { SettingUseFile(nullptr); }

    static void UseSettings(const std::string& text)
    {
        const std::string path = testing::TempDir() + "keys.ini";
        std::FILE* const file = std::fopen(path.c_str(), "w");
        std::fputs(text.c_str(), file);
        std::fclose(file);
        SettingUseFile(std::u16string(path.begin(), path.end()).c_str());
        std::remove(path.c_str());
    }
};

// What the server reads; empty when the padding is wrong.
std::string Decrypt(std::array<uint8_t, FGT_KEY_SIZE> block)
{
    std::array<uint8_t, FGT_KEY_SIZE> modulus, exponent;
    SettingReadKey(u"CredentialModulus", modulus);
    SettingReadKey(u"Private", exponent);
    std::reverse(block.begin(), block.end());
    const BigNum opened = BigNumModExp(BigNum(block), BigNum(exponent), BigNum(modulus));
    block.fill(0);
    std::copy(opened.Bytes().begin(), opened.Bytes().end(), block.begin());
    std::reverse(block.begin(), block.end());

    const std::span<uint8_t> seed = std::span(block).subspan(1, FGT_HASH_SIZE);
    const std::span<uint8_t> data = std::span(block).subspan(1 + FGT_HASH_SIZE);
    FgtMgf1(data, seed);
    FgtMgf1(seed, data);
    const auto start = std::find_if(data.begin() + FGT_HASH_SIZE, data.end(), [](uint8_t byte) { return byte != 0; });
    if (block[0] != 0 || start == data.end() || *start != 1)
        return {};
    return std::string(start + 1, data.end());
}
}

TEST_F(KeysTest, EncryptsForTheHolderOfThePrivateKey)
{
    UseSettings("[Keys]\nCredentialModulus=" + TEST_MODULUS +
                "\nCredentialExponent=10001\nPrivate=" + TEST_PRIVATE_EXPONENT);
    std::array<uint8_t, FGT_KEY_SIZE> first, second;
    ASSERT_TRUE(FgtEncryptTexts(first, u"n\u00E4me", u"word"));
    ASSERT_TRUE(FgtEncryptTexts(second, u"n\u00E4me", u"word"));
    EXPECT_EQ(Decrypt(first), "n\xC3\xA4me:word");
    EXPECT_NE(first, second);

    const std::u16string longest(FGT_MAX_MESSAGE - 1, u'x');
    ASSERT_TRUE(FgtEncryptTexts(first, longest.c_str(), u""));
    EXPECT_EQ(Decrypt(first).size(), FGT_MAX_MESSAGE);
    EXPECT_FALSE(FgtEncryptTexts(first, longest.c_str(), u"x")) << "players may type as much";
    CheckRecorder checks;
    EXPECT_FALSE(FgtEncryptTexts(std::span(first).first(255), u"a", u"b"));
    EXPECT_EQ(checks.Take(), 1u);
}

TEST_F(KeysTest, AreTakenFromTheSettingsWholeOrNotAtAll)
{
    UseSettings("[Keys]\nExchangeGenerator=5\nExchangePrime=1fB07\nExchangePublic=2\nCredentialModulus=12x4");
    const MsgKeyBlock block = MsgKeyParams();
    EXPECT_EQ(block.version, 1u);
    EXPECT_EQ(block.generator, 5u);
    EXPECT_EQ(block.prime[0], 0x07);
    EXPECT_EQ(block.prime[1], 0xFB);
    EXPECT_EQ(block.prime[2], 0x01);
    std::array<uint8_t, FGT_KEY_SIZE> output;
    EXPECT_FALSE(FgtEncryptTexts(output, u"a", u"b"));

    const std::string plain = "[Keys]\nExchangeGenerator=5\nExchangePrime=3\nExchangePublic=2\nSealPublic=";
    UseSettings((plain + "1F").c_str());
    EXPECT_EQ(MsgKeyParams().version, MSG_SEALED);
    EXPECT_EQ(MsgKeyParams().sealPublic[0], 0x1F);
    UseSettings((plain + "1x").c_str());
    EXPECT_EQ(MsgKeyParams().version, 0u) << "who could read the line must not gain by a damaged file";

    UseSettings("[Keys]\nExchangeGenerator=5\nExchangePrime=\nExchangePublic=2");
    EXPECT_EQ(MsgKeyParams().version, 0u);
    UseSettings("[Keys]\nExchangeGenerator=123456789\nExchangePrime=3\nExchangePublic=2");
    EXPECT_EQ(MsgKeyParams().version, 0u);
}
