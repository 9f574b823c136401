// Asking the player, and waiting for a server. Both open a small modal box as a child of the window, which hears what came
// of it as a notification of that child.
#pragma once

#include "Net/Client/GcApi.h"
#include "Text/TextNames.h"
#include "Ui/BareControls/DlgMsg.h"

// --- Asking:  UiAsk(Frame(), QUIT, TEXT_DO_YOU_WANT_TO_QUIT)  and a row  FrFrom<QUIT, UiAnswered, &X::Quit> ---

struct UiAnswers
{
    CodedText yes = TEXT_YES;
    CodedText no = TEXT_NO;         // none: there is only one button
    CodedText cancel = nullptr;     // of a third one
    CodedText checkBox = nullptr;
    bool isChecked = false;
    uint32_t style = DLG_MSG_SIGN_1;     // 0 warns, 1 asks, 2 informs; DLG_MSG_WIDE, DLG_MSG_STAYS
};

// A box that the child's id still has from before goes.
FrameId UiAsk(FrameId asker, uint32_t child, CodedText question, const UiAnswers& answers = {});

// Only tells something: one button, "OK".
FrameId UiTell(FrameId teller, uint32_t child, CodedText text, uint32_t style = 0);

FR_MESSAGE(6, UiAnswered, bool yes; bool isCancelled; bool isChecked;);     // Escape is "no", or the third button

// --- Waiting:  UiWaitFor(Frame(), WAIT, GcEvent::RENAME_CHARACTER, GcKind::RENAME_CHARACTER)  before the request ---

// The window is disabled until the event comes. After three seconds the box shows itself, with a button that cancels the
// requests of that kind; what the server has heard of a change it makes all the same, and TEXT_WAIT_CANCEL_MAY_FAIL says so. A
// failure is told in words before the window hears of it.
FrameId UiWaitFor(FrameId waiting, uint32_t child, GcEvent event, GcKind kind, CodedText text = TEXT_PLEASE_WAIT);

// A success.
FR_MESSAGE(
    6, UiWaitDone, const EvtApp* event;

    // The reply, for as long as the notification lasts; an empty one when the event is another.
    template <typename Reply> const Reply& Get() const {
        static const Reply NONE{};
        const Reply* reply = GcEventAs<Reply>(event);
        return reply ? *reply : NONE;
    });

// Before a failure is told. Who mends it himself says so, and hears no more of it.
FR_MESSAGE(7, UiWaitRefused, uint32_t result; const EvtApp* event; bool isMended;);

// The player has read why; GC_CANCELLED comes at once. Wants it again: he was offered that, or has logged in anew.
FR_MESSAGE(8, UiWaitFailed, uint32_t result; bool wantsAgain;);

// The box alone, for whoever waits for something else. It tells UiWaitGivenUp, and stays until its owner destroys it.
extern const FrClass DlgNetCancelProc;
FR_MESSAGE(9, UiWaitGivenUp);
