// What somebody does who plays, one deed after the other. A deed is a line of text, so that a list of them can be kept,
// shortened and done again:
//
//     open INVENTORY                       a window; "close" as well
//     take INVENTORY.3.12                  and hold it; a place may be followed by the point of it, such as 0.2 0.7
//     drop DYE.2
//     click DYE.7                          also "twice" and "right"
//     click @Mira                          who stands on the map
//     point DYE.7                          the mouse stays there
//     turn screen                          pulls with the right button
//     roll CHAT.1                          the wheel
//     type 250                             letters
//     press 13                             a key, by its number; also "hold" and "free"
//     size 800 600                         the window gets
//     look away                            to another program, and back
//     look around                          writes all that he can reach, for who writes such a list
//     realm lose 2                         a command of the realm, which changes things by itself
//     rest 500                             milliseconds
//     see GAME                             goes on until that screen is there
//
// A place that isn't there any more is left alone. What follows a # is for readers.
#pragma once

#include "Sight.h"

#include "Graphics/Image/ImgRect.h"
#include "Ui/Shell/UiApi.h"
#include "Win/Window.h"

#include <chrono>
#include <deque>
#include <functional>
#include <sstream>
#include <vector>

class Hands
{
public:
    // Where the realm listens, or empty; and how the window gets another size, which is null where a display decides.
    Hands(std::string door, std::function<void(ImgSize)> resize) : m_door(std::move(door)), m_resize(std::move(resize))
    {
    }

    void Begin(const std::string& deed);
    bool AreBusy() const { return !m_steps.empty(); }
    void GoOn();     // once a frame

private:
    using Words = std::istringstream;
    using Clock = std::chrono::steady_clock;
    struct Target
    {
        FrameId frame{};
        Spot spot;
    };
    static Target Read(Words& words);

    void Open(Words& words);
    void Close(Words& words);
    void Take(Words& words);
    void Drop(Words& words);
    void Click(Words& words) { Click(words, WM_LBUTTONDOWN, WM_LBUTTONUP, 0); }
    void ClickTwice(Words& words) { Click(words, WM_LBUTTONDOWN, WM_LBUTTONUP, WM_LBUTTONDBLCLK); }
    void ClickRight(Words& words) { Click(words, WM_RBUTTONDOWN, WM_RBUTTONUP, 0); }
    void Point(Words& words) { PointAt(Read(words)); }
    void Turn(Words& words);
    void Roll(Words& words);
    void TypeLetters(Words& words);
    void PressKey(Words& words);
    void HoldKey(Words& words);
    void FreeKey(Words& words);
    void Resize(Words& words);
    void Look(Words& words);
    void Command(Words& words);
    void Rest(Words& words);
    void WaitFor(Words& words);

    void RestUntil(Clock::time_point end);
    void GoOnUntil(const std::string& name, Clock::time_point end, Clock::time_point next);
    void GoTowardGame(UiScreen screen);
    void Click(Words& words, UINT down, UINT up, UINT again);
    void PointAt(const Target& target);
    void Pull(int pixels);
    void Mouse(UINT message, WPARAM parameter = 0) const;
    void Then(std::function<void()> step) { m_steps.push_back(std::move(step)); }

    std::string m_door;
    std::function<void(ImgSize)> m_resize;
    std::deque<std::function<void()>> m_steps;     // one a frame
    Pixel m_mouse;
    uint32_t m_tries = 0;     // to get into the game
    bool m_isMaking = false;
    uint32_t m_made = 0;     // so often he came to where characters are made, on his way into the game
};

// Names for "see", and for those who read a list.
const char* ScreenName(UiScreen screen);
