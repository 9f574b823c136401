// An RSA key pair of the tests' own, which no server knows, and files that are signed with it as programs are.
#pragma once

#include "Base/Crypt/BigNum.h"
#include "Base/Crypt/CptApi.h"
#include "Base/rtl/Ids.h"
#include "Base/rtl/Setting.h"
#include "Support/TestRoot.h"

#include <algorithm>
#include <array>
#include <bit>
#include <string>
#include <string_view>
#include <vector>

inline const std::string TEST_MODULUS =
    "C6CF877E05A89C6B7F34B5B28FD1D2BE19D4245BA8858A5A1F7DDB5AD251CC896C2CA2399B855AFE4854780698D82ED0"
    "9851D6F850F754BAE7A346F9F15E88F8116D9812B5868366FE5EB3FDBB9A3DD621B77E94B1075C9A1D32BDFB4CA0161E"
    "700E0AE6A7DF09E4E54E81703B9E3B05A12F67C0F093A0BD691F0ED1C37003A2ED7512004EF3E9C3B729759FA5359F86"
    "39AF530139C4BFDBB3D40BC4376D2C574DE425566AAAD4717D8123D02B1628AD5C7B173BD756956481881BDDA8709E0E"
    "FCF3D691F77469428207558BF606817D5B61C275C4D6E58C42851F86A4C6468FFDC15CE6CAFF7BAF510EE1D21DC7B952"
    "E3CEFA94968F02BB351D5F033C9C25AD";
inline const std::string TEST_PRIVATE_EXPONENT =
    "1A11D70CCBADA93B405E37503FA32E3D0ED27E6505836359BF84E7A9706859079127862B432D38BA1CDE74B1BAC3A859"
    "E28B62C2C38D372F5E160F45D1A48995EBE520DA9D329313039A84042AE0462908D950B02B49919744EA6536A97CD981"
    "AAC470A1FFD3D3AE8FF21C2F8D25C9CC0A6F96AD9A6E6556C90CD14AE8D38CAA4AAAA1D74BD19DF1A4BC4A277149262A"
    "A38F572E786B91B2D303F046B4895E4B81179095026081A30D2C7CE14589438A0435DB7461C9FF95CF46D7BE9339C689"
    "91D63DEC4ED8B7263372F474ADE9C43EE6AD8835CB46DA8FD2D47587C784F5AC11E3A31A17D4FA2D190057A9C3929F1D"
    "6FE77AD3CFF3452BD84DDCA9D423DD99";

// While it lives, the settings say that this key signs programs.
class TestProgramKey
{
public:
    explicit TestProgramKey(const TestRoot& root, const std::string& otherSettings = "")
    {
        root.Write("key.ini", "[Keys]\nProgramModulus=" + TEST_MODULUS +
                                  "\nProgramExponent=10001\nPrivate=" + TEST_PRIVATE_EXPONENT + '\n' + otherSettings);
        SettingUseFile(u"C:\\key.ini");
        std::filesystem::remove(root / "key.ini");
    }
    ~TestProgramKey() { SettingUseFile(nullptr); }
    TestProgramKey(const TestProgramKey&) = delete;
    TestProgramKey& operator=(const TestProgramKey&) = delete;
};

// The content with its signature as that version of that file, while there is a key.
inline std::vector<uint8_t> TestSign(FileId file, FileId version, std::string_view content)
{
    const auto ids = std::bit_cast<std::array<uint8_t, 8>>(std::array{IdNumber(file), IdNumber(version)});
    std::vector<uint8_t> bytes(content.begin(), content.end());
    const std::span<const uint8_t> buffers[] = {ids, bytes};
    const CptDigest256 digest = CptHash256(buffers);

    std::vector<uint8_t> block = {0, 1};
    block.resize(204, 0xFF);
    for (const uint8_t byte : {0x00, 0x30, 0x31, 0x30, 0x0D, 0x06, 0x09, 0x60, 0x86, 0x48,
                               0x01, 0x65, 0x03, 0x04, 0x02, 0x01, 0x05, 0x00, 0x04, 0x20})
        block.push_back(byte);
    block.insert(block.end(), digest.begin(), digest.end());
    std::ranges::reverse(block);

    std::array<uint8_t, 256> modulus, exponent;
    SettingReadKey(u"ProgramModulus", modulus);
    SettingReadKey(u"Private", exponent);
    const BigNum signature = BigNumModExp(BigNum(block), BigNum(exponent), BigNum(modulus));
    std::array<uint8_t, 256> tail = {};
    std::ranges::copy(signature.Bytes(), tail.begin());
    bytes.insert(bytes.end(), tail.begin(), tail.end());
    for (const char letter : std::string_view("KySg"))
        bytes.push_back(static_cast<uint8_t>(letter));
    return bytes;
}
