#include "Net/Msg/FgtEncrypt.h"
#include "Base/Crypt/BigNum.h"
#include "Base/rtl/Setting.h"
#include "Net/Msg/MsgKey.h"
#include "Support/CheckRecorder.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdio>
#include <string>

namespace
{
// A key pair of the tests' own, which no server knows.
const std::string MODULUS =
    "C6CF877E05A89C6B7F34B5B28FD1D2BE19D4245BA8858A5A1F7DDB5AD251CC896C2CA2399B855AFE4854780698D82ED0"
    "9851D6F850F754BAE7A346F9F15E88F8116D9812B5868366FE5EB3FDBB9A3DD621B77E94B1075C9A1D32BDFB4CA0161E"
    "700E0AE6A7DF09E4E54E81703B9E3B05A12F67C0F093A0BD691F0ED1C37003A2ED7512004EF3E9C3B729759FA5359F86"
    "39AF530139C4BFDBB3D40BC4376D2C574DE425566AAAD4717D8123D02B1628AD5C7B173BD756956481881BDDA8709E0E"
    "FCF3D691F77469428207558BF606817D5B61C275C4D6E58C42851F86A4C6468FFDC15CE6CAFF7BAF510EE1D21DC7B952"
    "E3CEFA94968F02BB351D5F033C9C25AD";
const std::string PRIVATE_EXPONENT =
    "1A11D70CCBADA93B405E37503FA32E3D0ED27E6505836359BF84E7A9706859079127862B432D38BA1CDE74B1BAC3A859"
    "E28B62C2C38D372F5E160F45D1A48995EBE520DA9D329313039A84042AE0462908D950B02B49919744EA6536A97CD981"
    "AAC470A1FFD3D3AE8FF21C2F8D25C9CC0A6F96AD9A6E6556C90CD14AE8D38CAA4AAAA1D74BD19DF1A4BC4A277149262A"
    "A38F572E786B91B2D303F046B4895E4B81179095026081A30D2C7CE14589438A0435DB7461C9FF95CF46D7BE9339C689"
    "91D63DEC4ED8B7263372F474ADE9C43EE6AD8835CB46DA8FD2D47587C784F5AC11E3A31A17D4FA2D190057A9C3929F1D"
    "6FE77AD3CFF3452BD84DDCA9D423DD99";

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
    MsgKeyRead(u"CredentialModulus", modulus);
    MsgKeyRead(u"Private", exponent);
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
    UseSettings("[Keys]\nCredentialModulus=" + MODULUS + "\nCredentialExponent=10001\nPrivate=" + PRIVATE_EXPONENT);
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

    UseSettings("[Keys]\nExchangeGenerator=5\nExchangePrime=\nExchangePublic=2");
    EXPECT_EQ(MsgKeyParams().version, 0u);
    UseSettings("[Keys]\nExchangeGenerator=123456789\nExchangePrime=3\nExchangePublic=2");
    EXPECT_EQ(MsgKeyParams().version, 0u);
}
