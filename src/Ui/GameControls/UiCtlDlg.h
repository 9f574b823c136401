// The look of windows, tips and panels. Most of these classes are pushed on frames that exist: FrHandlerPush.
#pragma once

#include "Ui/BareControls/DlgMsg.h"

extern const FrClass UiCtlDlgProc;

enum UiCtlDlgFlags : uint32_t
{
    UI_CTL_DLG_CLOSE = 0x1,     // a close box, and Escape
    UI_CTL_DLG_NO_ESCAPE = 0x2,
    UI_CTL_DLG_KEEPS_STILL = 0x4,     // DialogMoved isn't posted
    UI_CTL_DLG_WIDTH = 0x8,           // can be resized, and has a caption
    UI_CTL_DLG_HEIGHT = 0x10,
    UI_CTL_DLG_THIN = 0x20,
    UI_CTL_DLG_CAPTION = 0x40,
    UI_CTL_DLG_PALE = 0x80,

    // What most windows are: they can be moved, resized and closed.
    UI_CTL_DLG_USUAL = UI_CTL_DLG_CLOSE | UI_CTL_DLG_WIDTH | UI_CTL_DLG_HEIGHT | UI_CTL_DLG_CAPTION
};

// Gives a window that look, with a caption. Without one it keeps its own label.
void UiCtlDlgDress(FrameId window, CodedText caption, uint32_t flags = UI_CTL_DLG_USUAL);

// For windows without that class: they get Escape as a key that they have bound, unless the player wants it otherwise. To be
// called again with FlagChanged.
void UiCtlDlgUpdateEscape(FrameId frame, bool hasClose = true, bool isAllowed = true);

// Of dialogs and tips. Transparent: none.
FR_MESSAGE(0x7FFFFFFF, UiCtlBackColorMsg, uint32_t color;);

extern const FrClass UiCtlDlgMsgProc;     // message boxes
extern const FrClass UiCtlBagTitleProc;

extern const FrClass UiCtlTipProc;     // tips and small popups; flag 1 is a close box
extern const FrClass UiCtlHintProc;

enum UiCtlHintFlags : uint32_t
{
    UI_CTL_HINT_CLOSE = 0x1,
    UI_CTL_HINT_SECOND = 0x2,
    UI_CTL_HINT_THIRD = 0x4
};

extern const FrClass UiCtlFrameArtProc;     // panels

enum UiCtlFrameArtFlags : uint32_t     // of the first five one at most; without them a dark one
{
    UI_CTL_FRAME_ART_BORDER = 0x1,     // over the content
    UI_CTL_FRAME_ART_RAISED = 0x2,
    UI_CTL_FRAME_ART_PLAIN = 0x4,
    UI_CTL_FRAME_ART_LIGHT = 0x8,
    UI_CTL_FRAME_ART_POPUP = 0x10,
    UI_CTL_FRAME_ART_PALE = 0x20
};

extern const FrClass UiCtlFadeHoverProc;     // dim until the mouse is over it
