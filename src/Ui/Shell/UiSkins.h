// Pictures and looks that several screens share.
#pragma once

#include "Ui/Frame/FrClass.h"

// Pushed on frames that exist.
extern const FrClass UiArtBulletProc;         // a small sign to the left of a text
extern const FrClass UiArtPanelProc;          // a framed panel behind it
extern const FrClass UiWindowBtnProc;         // buttons that close, restore and minimise the window

enum UiWindowBtnStyle : uint32_t     // else it closes
{
    UI_WINDOW_BTN_MINIMISE = 0x200000,
    UI_WINDOW_BTN_RESTORE = 0x400000
};

extern const FrClass UiBottomBarProc;     // the band along the lower edge of a screen, which takes no mouse

void UiArtAddTitle(FrameId frame, float width, uint32_t layer);

// Along the upper edge of a frame of that size.
void UiArtBannerModel(FrameId frame, float width, float height, uint32_t layer);
