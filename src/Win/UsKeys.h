// The keys of the US keyboard, which has the place of every key and names it, whatever the user's own layout is.
#pragma once

#include "Win/Window.h"

#include <algorithm>
#include <iterator>

// Virtual keys by PC scan code. Extended keys have the same codes, but for those below.
inline constexpr uint8_t WIN_US_KEYS[] = {
    0,         VK_ESCAPE,   '1',         '2',          '3',         '4',        '5',          '6',           '7',
    '8',       '9',         '0',         VK_OEM_MINUS, VK_OEM_PLUS, VK_BACK,    VK_TAB,       'Q',           'W',
    'E',       'R',         'T',         'Y',          'U',         'I',        'O',          'P',           VK_OEM_4,
    VK_OEM_6,  VK_RETURN,   VK_CONTROL,  'A',          'S',         'D',        'F',          'G',           'H',
    'J',       'K',         'L',         VK_OEM_1,     VK_OEM_7,    VK_OEM_3,   VK_SHIFT,     VK_OEM_5,      'Z',
    'X',       'C',         'V',         'B',          'N',         'M',        VK_OEM_COMMA, VK_OEM_PERIOD, VK_OEM_2,
    VK_SHIFT,  VK_MULTIPLY, VK_MENU,     VK_SPACE,     VK_CAPITAL,  VK_F1,      VK_F1 + 1,    VK_F1 + 2,     VK_F1 + 3,
    VK_F1 + 4, VK_F1 + 5,   VK_F1 + 6,   VK_F1 + 7,    VK_F1 + 8,   VK_F1 + 9,  VK_NUMLOCK,   VK_SCROLL,     VK_HOME,
    VK_UP,     VK_PRIOR,    VK_SUBTRACT, VK_LEFT,      VK_CLEAR,    VK_RIGHT,   VK_ADD,       VK_END,        VK_DOWN,
    VK_NEXT,   VK_INSERT,   VK_DELETE,   VK_SNAPSHOT,  0,           VK_OEM_102, VK_F1 + 10,   VK_F1 + 11,    0,
    0,         VK_LWIN,     VK_RWIN,     VK_APPS,
};

struct WinScannedKey
{
    int scanCode;
    int virtualKey;
};
inline constexpr WinScannedKey WIN_US_EXTENDED_KEYS[] = {{0x135, VK_DIVIDE}, {0x137, VK_SNAPSHOT}};
inline constexpr WinScannedKey WIN_ASIAN_KEYS[] = {{0x70, VK_KANA}, {0x71, VK_KANJI}, {0x72, VK_KANA}};

// With 0x100 for extended keys; 0 for a place without a key.
constexpr int WinUsKeyFromScan(int scanCode)
{
    for (const WinScannedKey& key : WIN_US_EXTENDED_KEYS)
        if (key.scanCode == scanCode)
            return key.virtualKey;
    const int plain = scanCode & 0xFF;
    for (const WinScannedKey& key : WIN_ASIAN_KEYS)
        if (key.scanCode == plain)
            return key.virtualKey;
    return plain < static_cast<int>(std::size(WIN_US_KEYS)) ? WIN_US_KEYS[plain] : 0;
}

constexpr int WinUsScanFromKey(int virtualKey)
{
    // The code alone must lead back to the key, so one that isn't extended comes first.
    const auto found = std::find(std::begin(WIN_US_KEYS) + 1, std::end(WIN_US_KEYS), virtualKey);
    if (found != std::end(WIN_US_KEYS))
        return static_cast<int>(found - WIN_US_KEYS);
    for (const WinScannedKey& key : WIN_US_EXTENDED_KEYS)
        if (key.virtualKey == virtualKey)
            return key.scanCode;
    return 0;
}
