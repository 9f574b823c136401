// What controls have in common: what they tell their parents, what they tell and ask their own frames, and what items of
// lists and queues are told.
//
// A control asks its own frame how to look. A skin is a class above it, which answers and stops the message there; without
// one the control draws plain boxes.
#pragma once

#include "Ui/Frame/Frame.h"

// --- What controls tell their parents ---

constexpr uint32_t CTL_FIRST_NOTE = 6;     // lower numbers are notifications of frames themselves

FR_MESSAGE(6, CtlClicked);
FR_MESSAGE(7, CtlChecked, bool isChecked;);     // by the user
FR_MESSAGE(6, CtlChanged,
           int32_t value;);     // by the user: the index, page or number that is chosen now; 0 for a text
FR_MESSAGE(7, CtlHovered, bool isOver;);
FR_MESSAGE_LIKE(7, CtlPressed, FrMouse);
FR_MESSAGE_LIKE(8, CtlDragEnded, FrDrag);
FR_MESSAGE(7, CtlLinkClicked, uint32_t link;);

// A decoded text is there from now on. The cookie is that of the font table's change that asked for it, else 0.
FR_MESSAGE(8, CtlTextReady, uint32_t cookie; uint32_t length;);

// Scroll bars never move by themselves: they tell where the user wants to go. The number of a step says its kind: 6 and 7 a
// line on and back, 8 and 9 a page.
FR_MESSAGE(6, CtlScrollBy, int32_t lines; int32_t pages;);
FR_MESSAGE(10, CtlScrollTo, int32_t position;);

// --- What a control asks its own frame ---

// What a look depends on. The control answers the first group, the frame itself knows the second one.
enum CtlState : uint32_t
{
    CTL_CHECKED = 0x1,
    CTL_PRESSED = 0x2,
    CTL_OPEN = 0x4,
    CTL_SELECTED = 0x8,
    CTL_FLASHING = 0x10,     // in its dim half
    CTL_READ_ONLY = 0x20,
    CTL_HINT = 0x40,     // only says what belongs there

    CTL_DISABLED = 0x100,
    CTL_HOVERED = 0x200,
    CTL_FOCUSED = 0x400
};
FR_MESSAGE(66, CtlStateMsg, uint32_t state;);
uint32_t CtlGetState(FrameId frame);     // both groups

// Draws a text of the control. The states are those of the piece that is drawn, such as one cell of a list.
enum class CtlTextPart : uint8_t
{
    TEXT,
    NUMBER     // that stands before it
};
FR_MESSAGE_LIKE(73, CtlDrawTextMsg, FrTextLayoutRequest, uint32_t state = 0; CtlTextPart part = CtlTextPart::TEXT;
                uint32_t layer = FR_LAYER_TEXT; FrContentText drawn{};);     // the answer

// --- Items of a list that keeps one of them selected ---

// They are told:
FR_MESSAGE(64, CtlDeselectMsg);
FR_MESSAGE(65, CtlSelectMsg, bool isRefused = false;);

// They tell:
FR_MESSAGE(6, CtlItemBarred);     // it is selected, and can't be any longer
FR_MESSAGE(7, CtlItemWanted);     // the user wants it selected
FR_MESSAGE_LIKE(8, CtlItemClicked, FrMouse);

// --- Frames that wait in a queue, of which one is shown at a time ---

// They are told:
FR_MESSAGE(64, CtlTurnMsg);                               // it is shown now
FR_MESSAGE(65, CtlTurnEndMsg, bool isHidden = true;);     // it is closed, and hidden unless it says otherwise
FR_MESSAGE(66, CtlTurnWaitingMsg);                        // another one waits behind it

// They tell and ask:
FR_MESSAGE(6, CtlTurnDone, bool staysShown = false;);     // 7 when it stays
FR_MESSAGE(8, CtlTurnHidden);                             // hidden, but nobody else's turn yet
FR_MESSAGE(9, CtlTurnWanted);                             // waits again, behind all others
FR_MESSAGE(10, CtlTurnIsMine, bool isMine = false;);
FR_MESSAGE(11, CtlTurnOthers, bool areWaiting = false;);
