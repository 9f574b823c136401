// Input methods that are reached through the display, as many older ones are.
//
// They may keep whoever asks them waiting, so a thread of its own speaks to them, over its own connection. What is asked is
// done in turn, and what comes of it is taken later.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

enum class DisplaySays
{
    READY,     // a method is there
    GONE,
    KEY,          // number, isEaten
    SETTLED,      // number: all that was asked before has been dealt with
    COMMIT,       // text
    COMPOSING     // text, targets and caret; an empty text ends it
};
struct DisplaySaying
{
    struct Part
    {
        uint32_t start, end;
        bool operator==(const Part&) const = default;
    };

    DisplaySays what;
    uint32_t number = 0;
    bool isEaten = false;
    std::string text = {};              // in UTF-8
    std::vector<Part> targets = {};     // that are being converted, in characters, as the caret
    uint32_t caret = 0;
};

// Whether the user's environment names a method that only the display leads to.
bool DisplayMethodIsNamed();

void DisplayMethodStart();     // once; it says when a method is there
std::vector<DisplaySaying> DisplayMethodTake();

// Those of which it says something answer their number.
// A window of the display, or 0 for none. Without COMPOSING, the method shows what is composed by itself.
void DisplayMethodFocus(unsigned long window, bool saysComposing);
void DisplayMethodPlace(int x, int y);     // on the screen, where its own windows may begin
void DisplayMethodReset();
uint32_t DisplayMethodKey(bool down, uint32_t code, uint32_t modifiers);
uint32_t DisplayMethodSettle();
