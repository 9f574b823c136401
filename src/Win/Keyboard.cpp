// Keyboard layouts and the keyboard as it is now.
#include "Win/ForeignInt.h"
#include "Win/InputMethod.h"

#include <algorithm>
#include <atomic>
#include <csignal>
#include <cstring>

namespace
{
constexpr uintptr_t US_LAYOUT = 0x04090409;

HKL Layout(uintptr_t number)
{
    return reinterpret_cast<HKL>(number);
}

constexpr struct
{
    int virtualKey;
    char16_t character;
} US_CHARACTERS[] = {
    {VK_SPACE, ' '},      {VK_OEM_1, ';'},   {VK_OEM_PLUS, '='}, {VK_OEM_COMMA, ','}, {VK_OEM_MINUS, '-'},
    {VK_OEM_PERIOD, '.'}, {VK_OEM_2, '/'},   {VK_OEM_3, '`'},    {VK_OEM_4, '['},     {VK_OEM_5, '\\'},
    {VK_OEM_6, ']'},      {VK_OEM_7, '\''},  {VK_OEM_102, '\\'}, {VK_MULTIPLY, '*'},  {VK_ADD, '+'},
    {VK_SUBTRACT, '-'},   {VK_DECIMAL, '.'}, {VK_DIVIDE, '/'},
};

// The languages of the display's layouts; others count as US English.
constexpr struct
{
    const char* name;
    WORD language;
} LAYOUTS[] = {
    {"us", 0x0409}, {"gb", 0x0809}, {"fr", 0x040C}, {"be", 0x080C}, {"ch", 0x0807}, {"de", 0x0407}, {"at", 0x0C07},
    {"es", 0x040A}, {"it", 0x0410}, {"pl", 0x0415}, {"ru", 0x0419}, {"kr", 0x0412}, {"jp", 0x0411}, {"tw", 0x0404},
    {"cn", 0x0804}, {"nl", 0x0413}, {"se", 0x041D}, {"dk", 0x0406}, {"no", 0x0414}, {"pt", 0x0816}, {"br", 0x0416},
};

// Without a display there is one way to ask a program that hangs for its report: SIGQUIT, Ctrl and backslash on its
// terminal. For the time in which the watchdog looks once, it counts as all the keys of the report.
constexpr DWORD QUIT_SIGNAL_MS = 5000;
constexpr int QUIT_SIGNAL_KEYS[] = {'D', 'L', VK_MENU, VK_SHIFT, VK_CONTROL};
std::atomic<DWORD> s_quitSignalTime = 0;

bool QuitSignalHolds(int virtualKey)
{
    static const auto previous = std::signal(SIGQUIT, [](int) { s_quitSignalTime = GetTickCount() | 1; });
    (void)previous;
    const DWORD time = s_quitSignalTime;
    return time && GetTickCount() - time < QUIT_SIGNAL_MS &&
           std::ranges::find(QUIT_SIGNAL_KEYS, virtualKey) != std::end(QUIT_SIGNAL_KEYS);
}

bool IsDownNow(int scanCode, int virtualKey)
{
    const WinKeyboard state = WinForeignKey(scanCode);
    return state == WinKeyboard::DOWN || (state == WinKeyboard::NO_DISPLAY && QuitSignalHolds(virtualKey));
}

// Letters as key caps show them.
char16_t KeyCap(char16_t character)
{
    const bool lower = (character >= 'a' && character <= 'z') ||
                       (character >= 0xE0 && character <= 0xFE && character != 0xF7) ||
                       (character >= 0x430 && character <= 0x44F);
    return lower ? static_cast<char16_t>(character - 0x20) : character;
}
}     // namespace

char16_t WinUsCharacter(int virtualKey)
{
    if (virtualKey >= 'A' && virtualKey <= 'Z')
        return static_cast<char16_t>(virtualKey + 0x20);
    if (virtualKey >= '0' && virtualKey <= '9')
        return static_cast<char16_t>(virtualKey);
    for (const auto& entry : US_CHARACTERS)
        if (entry.virtualKey == virtualKey)
            return entry.character;
    return 0;
}

int16_t GetAsyncKeyState(int virtualKey)
{
    bool down = IsDownNow(WinUsScanFromKey(virtualKey), virtualKey);
    if (virtualKey == VK_SHIFT)
        down = down || IsDownNow(0x36, virtualKey);
    else if (virtualKey == VK_CONTROL || virtualKey == VK_MENU || (virtualKey >= VK_LEFT && virtualKey <= VK_DOWN))
        down = down || IsDownNow(WinUsScanFromKey(virtualKey) | 0x100, virtualKey);
    return static_cast<int16_t>(down ? 0x8000 : 0);
}

HKL GetKeyboardLayout(DWORD)
{
    constexpr uintptr_t OTHER_KEYS = 0xF000;     // than the language usually has
    if (const HKL method = WinMethodLayout())
        return method;
    const std::string name = WinForeignLayout();
    const size_t variant = name.find('(');
    for (const auto& layout : LAYOUTS)
        if (name.substr(0, variant) == layout.name)
            return Layout((variant == name.npos ? uintptr_t{layout.language} : OTHER_KEYS) << 16 | layout.language);
    return Layout(US_LAYOUT);
}

UINT MapVirtualKeyExW(UINT code, UINT kind, HKL layout)
{
    const int value = static_cast<int>(code);
    WinKeyAct key;
    const bool us = layout == Layout(US_LAYOUT);
    switch (kind)
    {
    case MAPVK_VSC_TO_VK:
        return static_cast<UINT>(!us && WinHostKey(value, &key) ? key.virtualKey : WinUsKeyFromScan(value));
    case MAPVK_VK_TO_VSC:
        if (!us)
            for (int scanCode = 1; scanCode < static_cast<int>(std::size(WIN_US_KEYS)); ++scanCode)
                if (WinHostKey(scanCode, &key) && key.virtualKey == value)
                    return static_cast<UINT>(scanCode);
        return static_cast<UINT>(WinUsScanFromKey(value)) & 0xFF;
    case MAPVK_VK_TO_CHAR:
        if (!us)
            for (int scanCode = 1; scanCode < static_cast<int>(std::size(WIN_US_KEYS)); ++scanCode)
                if (WinHostKey(scanCode, &key) && key.virtualKey == value)
                {
                    const char16_t accent = WinHostAccent(scanCode);
                    return accent ? accent : KeyCap(key.character);
                }
        return KeyCap(WinUsCharacter(value));
    default:
        return 0;
    }
}

void keybd_event(BYTE virtualKey, BYTE, DWORD flags, uintptr_t)
{
    if (const HWND window = GetForegroundWindow())
        WinKeyMessage(window, {WinUsScanFromKey(virtualKey), virtualKey, 0}, !(flags & KEYEVENTF_KEYUP));
}
