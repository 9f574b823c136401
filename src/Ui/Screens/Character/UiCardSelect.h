// Cards that lie on a curved path: they are dealt, glide past, and the player chooses one by mouse or arrow keys.
#pragma once

#include "Graphics/Core/GrHandle.h"
#include "Ui/Frame/Frame.h"

// The parameter is a UiCardSelectParams. Cards are numbered from 0 in the order in which they come.
extern const FrClass UiCardSelectProc;

struct UiCardSelectParams     // lengths in units of the scene: the frame is at least 2 wide
{
    float width = 0.4f, height = 0.4f;     // of a card
    float endDepth = 0;                    // of both ends of the path
    float centreDepth = 1;
    float textSize = 1;
    uint32_t positions = 8;     // along the path, at least 3
};

// --- What it is told ---

FR_MESSAGE(64, CardSelectAddCard, bool isEnabled; HGrMaterial material; Rect texture;);     // it keeps the material
FR_MESSAGE(65, CardSelectRemoveAll);
FR_MESSAGE(66, CardSelectDisableCard, uint32_t card;);     // if it was chosen, the next one is
FR_MESSAGE(67, CardSelectEnableCard, uint32_t card;);
FR_MESSAGE(68, CardSelectGetSelection, int32_t card = -1;);     // -1: none
FR_MESSAGE(69, CardSelectIsCardOnPath, uint32_t card; bool isOnPath;);
FR_MESSAGE(70, CardSelectRestartDeal);
FR_MESSAGE(71, CardSelectSetSelection, int32_t card;);     // tells nobody
FR_MESSAGE(72, CardSelectSetCardMaterial, uint32_t card; HGrMaterial material;);
FR_MESSAGE(73, CardSelectSetCardText, uint32_t card; CodedText text; bool isVertical;);

// --- What it tells ---

FR_MESSAGE(6, CardSelectNotifyHighlight, bool isHovered; uint32_t card;);
FR_MESSAGE(7, CardSelectNotifySelect, bool isDouble; uint32_t card;);     // isDouble: by the second of two clicks
FR_MESSAGE(8, CardSelectNotifyDisabledClick, uint32_t card;);
