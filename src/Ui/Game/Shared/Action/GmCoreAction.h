// What the own character can do with somebody or something else, and what it does by itself when the player clicks.
#pragma once

#include "Ui/Frame/Frame.h"

enum class GmCoreAction : uint32_t
{
    ATTACK,
    GO_TO,
    TALK,
    PICK_UP,
    TRADE,
    USE,
    NONE
};
GmCoreAction GmCoreActionGetDefault(AgentId agent);
uint32_t GmCoreActionGetMask(AgentId agent);     // a bit for each that can be done

// The party is told when the key for calls is held, unless it mustn't be.
void GmCoreActionPerform(GmCoreAction action, AgentId agent, bool neverCalls = false);
void GmCoreActionCall(AgentId agent);     // tells the party of it without doing anything

// A button with a menu of all that can be done. GmAgentMsg says with whom.
extern const FrClass GmCoreActionProc;
