// What hangs over people and things: names, words, and the numbers that rise from them.
//
// Each is a child of the view. The parameter is the event that it shows.
#pragma once

#include "Ui/Frame/Frame.h"

extern const FrClass AtNameProc;            // TagNews
extern const FrClass AtMonologProc;         // Bubble
extern const FrClass AtFloatProc;           // FloatText
extern const FrClass AtModelTextProc;       // FloatMessage
extern const FrClass AtModelNumberProc;     // FloatNumber
extern const FrClass AtPartyProc;           // AtPartyParam

struct AtPartyParam
{
    AgentId agent{};
    PlayerId player{};
    uint32_t value = 0;     // how large the player's party is; up to 1 it is nobody else
};

// Whether there may be one more that floats, or as many bubbles more. Nobody can read as many, but servers may send them
// without end, also over those who haven't come yet.
bool AtHasRoom();
bool AtHasRoomForBubbles(size_t count);

// Moves all of them to where their agents are on the screen. The camera stands in the transform stacks.
void AtUpdate(float seconds);
