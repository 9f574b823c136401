#include "Net/Msg/MsgKey.h"

#include "Base/rtl/Setting.h"
#include "Base/rtl/Str.h"

#include <algorithm>
#include <cstring>

namespace
{
constexpr const char16_t* SECTION = u"Keys";

int DigitValue(char16_t character)
{
    if (character >= u'0' && character <= u'9')
        return character - u'0';
    const char16_t letter = StrCharToLowerW(character);
    return letter >= u'a' && letter <= u'f' ? letter - u'a' + 10 : -1;
}

bool ReadDigits(const char16_t* text, std::span<uint8_t> bytes)
{
    const size_t digits = StrLenW(text);
    if (digits > 2 * bytes.size())
        return false;
    for (size_t i = 0; i < digits; ++i)
    {
        const int value = DigitValue(text[digits - 1 - i]);
        if (value < 0)
            return false;
        bytes[i / 2] |= static_cast<uint8_t>(value << (i % 2 * 4));
    }
    return std::any_of(bytes.begin(), bytes.end(), [](uint8_t byte) { return byte != 0; });
}
}

bool MsgKeyRead(const char16_t* name, std::span<uint8_t> bytes)
{
    std::fill(bytes.begin(), bytes.end(), uint8_t{0});
    if (ReadDigits(SettingGet(SECTION, name), bytes))
        return true;
    std::fill(bytes.begin(), bytes.end(), uint8_t{0});
    return false;
}

MsgKeyBlock MsgKeyParams()
{
    MsgKeyBlock block{};
    std::array<uint8_t, sizeof(block.generator)> generator;
    if (!MsgKeyRead(u"ExchangeGenerator", generator) || !MsgKeyRead(u"ExchangePrime", block.prime) ||
        !MsgKeyRead(u"ExchangePublic", block.serverPublic))
        return {};
    std::memcpy(&block.generator, generator.data(), generator.size());
    block.version = 1;
    return block;
}
