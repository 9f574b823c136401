// What all kinds of books are made of: paper, texts on it, scroll bars, signs and corners.
#pragma once

#include "Ui/GameControls/UiArt.h"
#include "Ui/GameControls/UiCtlBtn.h"
#include "Ui/GameControls/UiCtlList.h"

constexpr FrArea BK_PAGE = {256, 450};     // one side of an open book

// A sheet of paper, and the badge at its outer lower corner.
void BkArtDrawSheet(FrameId frame, const UiArt& art, const Rect& rect, uint32_t layer);
void BkArtDrawBadge(FrameId frame, bool isLeft, const Rect& rect, uint32_t layer);

FrameId BkArtAddText(FrameId parent, uint32_t id, uint32_t textStyle,
                     uint32_t style = 0);     // a TxtStyle; dark on paper

// A text that can be longer than its page.
extern const FrClass BkScrollViewProc;
FrameId BkArtAddBody(FrameId parent, uint32_t id);
void BkArtSetBody(FrameId body, CodedText text);     // none hides it

// The sign of a page among the contents.
enum class BkSign : uint32_t
{
    INSERT_CIPHER = 2,     // it is missing here, but the player has it
    BOUND,
    INSERT,
    NONE
};
extern const FrClass BkIconButtonProc;
FR_MESSAGE(76, BkSignMsg, BkSign sign;);

extern const FrClass BkTurnButtonProc;
constexpr uint32_t BK_BUTTON_FORWARD = 0x200000;     // a style: turns to the right
