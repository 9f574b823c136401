// The input method of the desktop, spoken to over the message bus of the session.
//
// Nobody ever waits for it. Keys are sent to it and stay in a queue until it answers; then they go on as messages, in
// the order in which they were typed. Without a bus or a service they go on at once.
#pragma once

#include "Win/Imm.h"
#include "Win/InputInt.h"

#include <string>
#include <vector>

// What an input method shows.
struct WinComposing
{
    std::u16string text;
    uint32_t caret = 0;
    std::vector<uint8_t> attributes;     // of each character
    std::vector<uint32_t> clauses;       // where each begins, then the length
    std::u16string result;
    std::u16string reading;
    std::vector<std::u16string> candidates;
    uint32_t selected = 0;
    uint32_t pageSize = 0;
};

// True when the input method has it now, and it comes back later through WinKeyArrived and WinTextArrived.
bool WinMethodTakesKey(HWND window, const WinKeyAct& key, bool down);
bool WinMethodTakesText(HWND window, const WCHAR* text);
bool WinMethodTakesMouse(const MSG& message);     // when keys wait, which were pressed before; posted later

void WinMethodFocus(HWND window, bool focused);
void WinMethodPump();                         // looks for answers; does nothing on threads without a context
bool WinMethodNeedsPump();                    // on this thread
void WinMethodFollow(const MSG& message);     // was taken: contexts now hold what belongs to it
HKL WinMethodLayout();                        // 0: the keyboard's own
bool WinBusAnswers();                         // for who would wait for it: false when it says nothing

enum class WinService
{
    NONE,
    RESULTS,     // come as typed text, and the desktop shows everything before
    ALL
};

// For the functions of Imm.h.
void WinMethodStart();                                    // by the first context
void WinMethodServe(HWND window, WinService service);     // on the window's thread
bool WinMethodIsOpen();
WinComposing WinMethodTaken();
std::string WinMethodName();                  // of the engine; empty for none
void WinMethodChoose(uint32_t candidate);     // takes it at the next pump
void WinMethodTurnTo(uint32_t candidate);     // shows its page, and takes nothing
void WinMethodCloseCandidates();
void WinMethodEndComposition(bool keepsText);
void WinMethodPlace(const RECT& onScreen);
