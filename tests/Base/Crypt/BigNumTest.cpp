#include "Base/Crypt/BigNum.h"
#include "Support/CheckRecorder.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>
#include <string>
#include <vector>

namespace
{
BigNum FromHex(std::string_view digits)
{
    std::vector<uint8_t> bytes;
    for (size_t end = digits.size(); end > 0; end -= std::min<size_t>(end, 2))
        bytes.push_back(static_cast<uint8_t>(
            std::stoul(std::string(digits.substr(end < 2 ? 0 : end - 2, std::min<size_t>(end, 2))), nullptr, 16)));
    return BigNum(bytes);
}

std::string ToHex(const BigNum& value)
{
    std::string text;
    for (const uint8_t byte : value.Bytes())
    {
        text += "0123456789ABCDEF"[byte % 16];
        text += "0123456789ABCDEF"[byte / 16];
    }
    text.erase(text.find_last_not_of('0') + 1);
    std::reverse(text.begin(), text.end());
    return text.empty() ? "0" : text;
}

// Often with words of all ones or zeros, where carries go wrong.
BigNum MakeNumber(std::mt19937& random, size_t mostBytes)
{
    std::vector<uint8_t> bytes(1 + random() % mostBytes);
    const uint32_t kind = random() % 4;
    for (uint8_t& byte : bytes)
        byte = kind == 0 ? 0xFF : kind == 1 ? 0 : static_cast<uint8_t>(random());
    bytes.back() |= 0x80 >> random() % 8;
    return BigNum(bytes);
}
}

TEST(BigNum, KeepsBytesInWholeWords)
{
    const uint8_t bytes[] = {1, 2, 3, 4, 5};
    const BigNum value(bytes);
    const auto back = value.Bytes();
    EXPECT_EQ(std::vector<uint8_t>(back.begin(), back.end()), (std::vector<uint8_t>{1, 2, 3, 4, 5, 0, 0, 0}));
    EXPECT_TRUE(BigNum(std::vector<uint8_t>(9)).Bytes().empty());
    EXPECT_EQ(ToHex(BigNumSetBits(60, 8)), "FF000000000000000");
}

// The expected values of this test and the next were worked out in Python.
TEST(BigNum, Divides)
{
    const struct
    {
        const char *dividend, *divisor, *quotient, *remainder;
    } cases[] = {
        {"7564EDCF6109EA6D5547AE96619356363B4BE779C4703B7DAE04959186946856E45B95C76AB488BAFAD959D5450592F3277B62C82185D"
         "55EC1A581DAAD10",
         "29B2109307ABD8952C9B16F809FDB17F5447997B6BDB3D1150",
         "2D0C5384A9ADAB9D123AB3F8B25239A41DC968C9DC24DF0B0D3BF1D923DD385238E9293D829",
         "C3AE6B8831F568BE399EAA7C76075CA3B97E1BA134D876740"},
        {"FFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFF",
         "FFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFF", "1000000000000000000000000000000000000000000000001", "0"},
        {"FFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFF", "FFFFFFFFFFFFFFFF0000000000000000",
         "100000000000000010000000000000001", "FFFFFFFFFFFFFFFF"},
        {"B6BCB64F1AA4B64091B1078E926BAEAFE79A27E68AB12C32F6F22F41538E504EDC52BDCAB2D87D5E0000000000000000",
         "FFFFFFFFFFFFFFFF360C4979A7CF94D7", "B6BCB64F1AA4B64121D92A1DCAC465069B345F99B1317A77225EEEE6FE37B576",
         "136E7C534A824BBBF2EE7FD695E461E6"},
    };
    for (const auto& c : cases)
    {
        const BigNumQuotient result = BigNumDivMod(FromHex(c.dividend), FromHex(c.divisor));
        EXPECT_EQ(ToHex(result.quotient), c.quotient);
        EXPECT_EQ(ToHex(result.remainder), c.remainder);
    }

    CheckRecorder checks;
    EXPECT_TRUE(BigNumDivMod(BigNum(5u), BigNum()).quotient.IsZero());
    EXPECT_EQ(checks.Take(), 1u);
}

TEST(BigNum, RaisesToPowersModuloAnyNumber)
{
    const struct
    {
        const char *base, *exponent, *modulus, *result;
    } cases[] = {
        {"4", "D", "1F1", "1BD"},
        {"7", "0", "B", "1"},
        {"0", "5", "B", "0"},
        {"3039", "1", "64", "2D"},
        {"3", "10000000000", "2000000000000000", "12E8F40000000001"},
        {"3B5F3D86268ECC45DC6BF1E1A399F82A65AA9C8279F248B08CB4A0D7D62256758A7D43B578633074B7970386FEE29476311624273BFD1"
         "D338D0038EC42650644",
         "AF438D297524D6AF51E8722C21B609228CE6F2410645D51C6F8DA3EABE19F5803E0A813BDC2AE9963D2E49085EF3430ED038DB4DE3837"
         "8426D0B944A2863A7F",
         "BC0FCE2CD6645FA9E8A8529F035EFA259B08923D10C67FD994B2B8FDA02F34A6795B929E9A9A80FDEA7B5BF55EB561A4216363698B529"
         "B4A97B750923CEB3FFD",
         "4A7F5A6A9C6DDD7492F6C809B0190022F5BE834FB2917CCDB1DCA2E5EF5E4D9293807CAAE75002E9696697D013BA3F8DE690569934888"
         "9FFD9397FB4366E44EC"},
        {"F6CED9071D2AF7293B05A04CD085B71BA6676B3651C52536D4B9ADBEBCD1F5EC9C18070B6D13089633A50EEE0F9E038EB8F624FB804D8"
         "20984181177906159644F9794CDD933160D2D5844307F062CEC7B317D94D1FE09F",
         "5D92B243E0FD67DD2257989FEF829C88",
         "3A4D100D8FDAF0105BA06C05A1C76ABF436FA84DCAAC0AE4E2F729B4C8420B0EBE378C74DC7EB0ADF422CEDAFB092FDDDE",
         "1ACC5E92C5E544957A0CE27E185327AC2F2EE8390883D95909CD51924029062A63FEB6CBA5B9864B3B0800ACC05905C7A7"},
        {"FFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFF"
         "FFFFFFFFFFFFFFFFFFB",
         "FFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFF",
         "FFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFF"
         "FFFFFFFFFFFFFFFFFFF",
         "BFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFF"
         "FFFFFFFFFFFFFFFFFFF"},
    };
    for (const auto& c : cases)
        EXPECT_EQ(ToHex(BigNumModExp(FromHex(c.base), FromHex(c.exponent), FromHex(c.modulus))), c.result);
}

TEST(BigNum, MultiplicationDivisionAndShiftsAgree)
{
    std::mt19937 random(1);
    for (int i = 0; i < 2000; ++i)
    {
        const BigNum a = MakeNumber(random, 60), b = MakeNumber(random, 60);
        const BigNumQuotient back = BigNumDivMod(BigNumMul(a, b), b);
        EXPECT_EQ(ToHex(back.quotient), ToHex(a));
        EXPECT_TRUE(back.remainder.IsZero());
        EXPECT_EQ(ToHex(BigNumSquare(a)), ToHex(BigNumMul(a, a)));
        const uint32_t shift = random() % 100;
        EXPECT_EQ(ToHex(BigNumShiftLeft(a, shift)), ToHex(BigNumMul(a, BigNumSetBits(shift, 1))));
        EXPECT_EQ(ToHex(BigNumShiftRight(a, shift)), ToHex(BigNumDivMod(a, BigNumSetBits(shift, 1)).quotient));
    }
}

TEST(BigNum, DrawsNumbersThatFollowFromTheSeed)
{
    std::vector<uint8_t> seed(20, 7), same = seed, other = seed;
    other[19] ^= 1;
    const BigNum first = BigNumRandom(509, seed);
    EXPECT_EQ(ToHex(BigNumRandom(509, same)), ToHex(first));
    EXPECT_NE(ToHex(BigNumRandom(509, other)), ToHex(first));
    EXPECT_EQ(seed, same);

    // The next draw goes on; over many draws every bit is sometimes set and none above them.
    uint32_t mostBits = 0;
    for (int i = 0; i < 40; ++i)
    {
        const BigNum next = BigNumRandom(509, seed);
        EXPECT_NE(ToHex(next), ToHex(first));
        mostBits = std::max(mostBits, next.BitCount());
    }
    EXPECT_EQ(mostBits, 509u);
}
