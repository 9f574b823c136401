#include "Win/File.h"
#include "Win/System.h"
#include "Win/WindowInt.h"

#include <cstdio>
#include <cstdlib>
#include <vector>

#include <SDL2/SDL_messagebox.h>

namespace
{
// Buttons from left to right; the first is the answer of the Enter key and of nobody, the last that of Escape.
std::vector<SDL_MessageBoxButtonData> Buttons(UINT type)
{
    switch (type & 0x0F)
    {
    case MB_OKCANCEL:
        return {{SDL_MESSAGEBOX_BUTTON_RETURNKEY_DEFAULT, IDOK, "OK"},
                {SDL_MESSAGEBOX_BUTTON_ESCAPEKEY_DEFAULT, IDCANCEL, "Cancel"}};
    case MB_YESNO:
        return {{SDL_MESSAGEBOX_BUTTON_RETURNKEY_DEFAULT, IDYES, "Yes"},
                {SDL_MESSAGEBOX_BUTTON_ESCAPEKEY_DEFAULT, IDNO, "No"}};
    default:
        return {{SDL_MESSAGEBOX_BUTTON_RETURNKEY_DEFAULT | SDL_MESSAGEBOX_BUTTON_ESCAPEKEY_DEFAULT, IDOK, "OK"}};
    }
}

int Show(const std::string& text, const std::string& caption, UINT type)
{
    const auto buttons = Buttons(type);
    int answer = buttons.front().buttonid;
    SDL_MessageBoxData box = {};
    const UINT icon = type & 0xF0;
    box.flags = icon == MB_ICONERROR     ? SDL_MESSAGEBOX_ERROR
                : icon == MB_ICONWARNING ? SDL_MESSAGEBOX_WARNING
                                         : SDL_MESSAGEBOX_INFORMATION;
    box.title = caption.c_str();
    box.message = text.c_str();
    box.numbuttons = static_cast<int>(buttons.size());
    box.buttons = buttons.data();
    if (WinIsUnattended() || SDL_ShowMessageBox(&box, &answer) != 0)
        fprintf(stderr, "%s: %s\n", caption.c_str(), text.c_str());
    return answer > 0 ? answer : buttons.back().buttonid;     // closed without an answer
}
}     // namespace

BOOL WinIsUnattended()
{
    return getenv("KY_UNATTENDED") || !WinIsDisplayNamed();
}

int MessageBoxW(HWND, const WCHAR* text, const WCHAR* caption, UINT type)
{
    return Show(WinTextToHost(text ? text : u""), WinTextToHost(caption ? caption : u""), type);
}

int MessageBoxA(HWND owner, const char* text, const char* caption, UINT type)
{
    const auto wide = [](const char* narrow)
    {
        if (!narrow)
            return std::u16string();
        std::u16string result(static_cast<size_t>(MultiByteToWideChar(CP_ACP, 0, narrow, -1, nullptr, 0)), u'\0');
        MultiByteToWideChar(CP_ACP, 0, narrow, -1, result.data(), static_cast<int>(result.size()));
        return result;
    };
    return MessageBoxW(owner, wide(text).c_str(), wide(caption).c_str(), type);
}
