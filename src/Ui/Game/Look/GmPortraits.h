// Portraits to choose from, in a grid that scrolls. Each is made when it comes into view, two a frame at most.
#pragma once

#include "Ui/Frame/Frame.h"
#include "Ui/Game/Shared/Doll/GmDoll.h"

#include <span>

extern const FrClass GmPortraitsProc;

// Who stands in one of them. Without an appearance it is empty.
struct GmPortrait
{
    uint32_t appearance = 0;
    std::span<const GmDollComponentMsg> components{};
};

FR_MESSAGE(79, GmPortraitsChooseMsg, uint32_t index;);
FR_MESSAGE(80, GmPortraitsCountMsg, uint32_t count;);
FR_MESSAGE(81, GmPortraitsRenewMsg);          // who stands there has changed
FR_MESSAGE(82, GmPortraitsShowChosenMsg);     // scrolls there

// Asked of the parent whenever a portrait is made or renewed.
FR_MESSAGE(6, GmPortraitWanted, uint32_t index; GmPortrait portrait;);

FR_MESSAGE(8, GmPortraitChosen, uint32_t index;);     // to the parent, by the player
