#include "Base/rtl/Setting.h"

#include "Base/rtl/Crc.h"
#include "Base/rtl/Log.h"
#include "Base/rtl/Path.h"
#include "Base/rtl/Profile.h"
#include "Base/rtl/Str.h"
#include "Platform/Os/OsPatch.h"
#include "Platform/Os/OsPath.h"
#include "Platform/Os/OsStr.h"

#include <algorithm>
#include <array>
#include <bit>
#include <mutex>
#include <string>

namespace
{
constexpr char16_t TEXT_MARK = 0xFEFF;

std::recursive_mutex s_lock;      // a crash report asks too, maybe from within
HProfile s_profile = nullptr;     // null until the first question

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

// Editors store text in the system's code page, or in Unicode with a mark before it.
std::u16string ReadText(std::span<const uint8_t> bytes)
{
    constexpr std::array<uint8_t, 2> WIDE = {0xFF, 0xFE}, SWAPPED = {0xFE, 0xFF};
    constexpr std::array<uint8_t, 3> UTF8 = {0xEF, 0xBB, 0xBF};
    const auto beginsWith = [&](const auto& mark)
    { return bytes.size() >= mark.size() && std::ranges::equal(mark, bytes.first(mark.size())); };
    const bool isSwapped = beginsWith(SWAPPED);
    std::u16string text;
    if (isSwapped || beginsWith(WIDE))
    {
        for (size_t i = 0; i + 1 < bytes.size(); i += 2)
            text += static_cast<char16_t>(bytes[i + isSwapped] | bytes[i + !isSwapped] << 8);
        return text;
    }
    const std::span<const uint8_t> plain = bytes.subspan(beginsWith(UTF8) ? UTF8.size() : 0);
    std::string narrow(plain.begin(), plain.end());
    text.resize(narrow.size() + 2);
    text[0] = TEXT_MARK;
    text.resize(1 + OsStrToWide(text.data() + 1, narrow.c_str(), narrow.size() + 1));
    return text;
}

// By the check that stands beside them, if any.
bool AreWhole(const char16_t* check, std::span<const char16_t* const> keys)
{
    std::array<uint8_t, sizeof(uint32_t)> stored;
    if (!SettingGet(u"Keys", check)[0])
        return true;
    std::string digits;
    for (const char16_t* const key : keys)
    {
        for (const char16_t digit : std::u16string_view(SettingGet(u"Keys", key)))
            digits += static_cast<char>(digit);
        digits += ' ';
    }
    return SettingReadKey(check, stored) &&
           std::bit_cast<uint32_t>(stored) == CrcCompute(0, digits.data(), digits.size());
}

HProfile ReadSettings(const char16_t* path)
{
    const HProfile profile = ProfileCreate();
    // At once: settings are asked for while no worker runs yet, or any more.
    const std::vector<uint8_t> bytes = OsPatchReadFile(path).value_or(std::vector<uint8_t>());
    if (bytes.empty())
    {
        LogPrintW(LOG_INFO, u"No settings in '%s'", path);
        return profile;
    }
    ProfileParse(profile, ReadText(bytes));
    return profile;
}
}

const char16_t* SettingGet(const char16_t* section, const char16_t* key)
{
    const std::lock_guard lock(s_lock);
    if (!s_profile)
    {
        char16_t path[PATH_SIZE];
        PathGetExeFolder(path, PATH_SIZE);
        PathJoin(path, path, AppGetShortName(), PATH_SIZE);
        PathSetExt(path, path, u"ini", PATH_SIZE);
        s_profile = ReadSettings(path);
    }
    return ProfileGetString(s_profile, section, key, u"");
}

bool SettingReadKey(const char16_t* name, std::span<uint8_t> bytes)
{
    std::fill(bytes.begin(), bytes.end(), uint8_t{0});
    if (ReadDigits(SettingGet(u"Keys", name), bytes))
        return true;
    std::fill(bytes.begin(), bytes.end(), uint8_t{0});
    return false;
}

bool SettingAreKeysWhole()
{
    constexpr const char16_t* KEYS[] = {u"ExchangeGenerator", u"ExchangePrime",      u"ExchangePublic",
                                        u"CredentialModulus", u"CredentialExponent", u"ProgramModulus",
                                        u"ProgramExponent"};
    constexpr const char16_t* SEAL[] = {u"SealPublic"};     // programs that don't know it check the others
    return AreWhole(u"KeyCheck", KEYS) && AreWhole(u"SealCheck", SEAL);
}

void SettingUseFile(const char16_t* path)
{
    const std::lock_guard lock(s_lock);
    // Texts that were answered stay: the old profile is never closed.
    s_profile = path ? ReadSettings(path) : nullptr;
}
