// The windows of the downloader: the game's banner, what there is to say below it, and how far it has come at the bottom.
#pragma once

#include "Base/rtl/Str.h"
#include "Download/Alert/DnImage.h"
#include "Text/Const/ConstTxtEmb.h"

#include <span>

constexpr uint32_t DN_TEXT_COLOR = 0xFFEFE6D2;
constexpr uint32_t DN_HINT_COLOR = 0xFF9BA3A8;
constexpr uint32_t DN_BAR_COLOR = 0xFFB58F4E;
constexpr uint32_t DN_CHOSEN_COLOR = 0xFFF0B040;

constexpr OsRect DN_BANNER = {26, 24, 486, 160};
constexpr OsRect DN_PAGE = {28, 166, 484, 276};     // between banner and strip
constexpr OsRect DN_STATUS = {24, 286, 488, 304};
constexpr OsRect DN_BAR = {24, 308, 488, 326};
constexpr OsRect DN_BELOW_BAR = {24, 332, 488, 350};
constexpr OsRect DN_BUTTON = {408, 318, 488, 342};

class DnWindow : public Dlg
{
public:
    DnWindow();
    void ShowPage(std::initializer_list<DlgControl> page);     // in place of the last one
    void OnCommand(uint32_t) override {}

    // Handles what is there without waiting; false once the player has closed the window.
    bool Pump();
};

DlgControl DnStatusText(uint32_t id, const OsRect& rect, const char* text);
DlgControl DnPageText(const char* text, uint32_t id = 0);

std::string DnShownPath(const char16_t* path);     // as the player's system writes it

// An embedded text with its parameters in place.
template <typename... Args>
std::string DnFormat(uint32_t embeddedText, Args... args)
{
    char text[1024];
    StrPrintfUncheckedA(text, sizeof text, ConstTxtEmbGet(embeddedText), args...);
    return text;
}
