// Notices that wait for their turn in a queue (UiFrameQueue.h), fade in, stay for a while and fade out. They cover no window
// that the player has opened: they step aside until it has gone, or wait where nothing is free.
//
// A window becomes one while it is created:
//
//     FrHandlerPush(Frame(), &GmNoticeProc, GM_NOTICE_FRONT);
//
// It is unseen until it has told how long it stays, usually when its text is there:
//
//     FrSendMessage(Frame(), GmNoticeStayMsg{GmTextGetReadSeconds(text)});
#pragma once

#include "Ui/Frame/FrMsg.h"

extern const FrClass GmNoticeProc;

void GmNoticeSpare(FrameId frame);             // no notice covers it either, while it is shown
bool GmNoticeHasRoom(const Rect& wanted);      // in the view: no window covers it
Rect GmNoticeFindRoom(const Rect& wanted);     // in the view: the nearest place that no window covers, if there is any

enum GmNoticeFlags : uint32_t
{
    GM_NOTICE_FRONT = 0x1,       // comes to the front when it is shown
    GM_NOTICE_CLICK = 0x2,       // a double click ends it
    GM_NOTICE_HURRY = 0x4,       // stays only for four seconds while others wait
    GM_NOTICE_RETURNS = 0x8,     // isn't destroyed: when the window tells again how long it stays, it has another turn
    GM_NOTICE_SHARES = 0x10      // long ones: the next has its turn, beside it, as soon as this one is there
};

// To the notice: how long it can be read, after it has faded in. One that is shown begins anew.
FR_MESSAGE(90, GmNoticeStayMsg, float seconds;);
FR_MESSAGE(91, GmNoticeEndMsg);     // fades out now

// From the notice to its window: it is shown, so play a sound or write a line. Texts needn't be there in the same frame when
// a recording is played: tell others by FrBroadcast, which isn't compared, and not by GamePost.
FR_MESSAGE(92, GmNoticeShownMsg);
