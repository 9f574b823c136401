// Asks before something happens to an item that is worth a lot. The question closes when it is answered, or when the item
// has gone.
#pragma once

#include "Ui/Frame/Frame.h"

extern const FrClass MarpConfirmRemovalProc;

enum class MarpDeed : uint32_t
{
    DESTROY = 0,
    DROP = 2,
    EQUIP,
    MOVE,
    SPLIT,
    GIVE
};
struct MarpConfirmRemovalParam
{
    ItemId item{};
    MarpDeed deed{};
};

// What the owner keeps with the question until it is answered.
FR_MESSAGE(64, MarpGetItemMsg, ItemId item;);
FR_MESSAGE(65, MarpGetAgentMsg, AgentId agent;);
FR_MESSAGE(66, MarpGetPlaceMsg, uint32_t bag, slot;);
FR_MESSAGE(67, MarpKeepAgentMsg, AgentId agent;);
FR_MESSAGE(68, MarpKeepPlaceMsg, uint32_t bag, slot;);

// To the parent.
FR_MESSAGE(6, MarpConfirmed, ItemId item;);
FR_MESSAGE(7, MarpDeclined, ItemId item;);
