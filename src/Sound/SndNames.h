// Names by which the client and its sound scripts mean the same thing: variables, signals, functions and categories.
//
// Scripts hold them as numbers. SndNameCode makes the number of a new one.
#pragma once

#include <cstdint>
#include <string_view>

// Of up to seven characters, each with a letter value; some letters share theirs.
constexpr uint32_t SndNameCode(std::string_view name)
{
    constexpr std::string_view LETTERS[] = {"a", "b", "c", "d",  "e", "f", "g", "h", "i", "jk", "l", "m",
                                            "n", "o", "p", "qv", "r", "s", "t", "u", "w", "xz", "y"};
    constexpr uint32_t RADIX = 23;
    uint32_t code = 0;
    for (size_t i = name.size() < 7 ? name.size() : 7; i-- > 0;)
    {
        uint32_t value = 0;
        while (value < RADIX && LETTERS[value].find(name[i]) == std::string_view::npos)
            ++value;
        code = value < RADIX ? code * RADIX + value : code;     // others than small letters count nothing
    }
    return 0x30000000 + code;
}

enum SndCategoryId : uint32_t
{
    SND_CATEGORY_ID_DEFAULT = 0xD2FA8D3F,     // of sounds that name none
    SND_CATEGORY_ID_MUSIC = 0x300A2B5B
};
static_assert(SND_CATEGORY_ID_DEFAULT == SndNameCode("default") && SND_CATEGORY_ID_MUSIC == SndNameCode("music"));
static_assert(SndNameCode("ambient") == 0xD38060D0 && SndNameCode("jab") == SndNameCode("kab"));

enum SndVariable : uint32_t
{
    SND_VARIABLE_MUSIC_STATE = 0x4DD95B92,
    SND_VARIABLE_MUSIC_SECOND = 0x9735747C,     // a set of bits
    SND_VARIABLE_MUSIC_CONTEXT = 0x9F0460BA,
    SND_VARIABLE_DEVELOPER = 0x30001F5E,

    // How the mixing kit is set up: by switches of the command line, but for the last.
    SND_VARIABLE_ASIO = 0x30027BEA,
    SND_VARIABLE_WINMM = 0x30311CD0,
    SND_VARIABLE_FAST_BUFFER = 0x636FFF0F,
    SND_VARIABLE_DEFAULT_SPEAKERS = 0xB2330D05
};
