// The strip of cards from which the player chooses a character, each with a live picture.
#pragma once

#include "Net/Client/GcAccount.h"
#include "Ui/Frame/Frame.h"
#include "Ui/Screens/Character/UiChModel.h"

extern const FrClass UiChSelectorProc;

// A place for a character; without one it is free.
struct UiChSlotRecord
{
    const GcCharacterSummary* character = nullptr;
    UiChFigure figure;
};
FR_MESSAGE_LIKE(64, UiChSelectorAddMsg, UiChSlotRecord);
FR_MESSAGE(65, UiChSelectorClearMsg);
FR_MESSAGE(66, UiChSelectorChooseMsg, const char16_t* name;);     // null: nobody. Tells nobody
FR_MESSAGE(67, UiChSelectorGetChosenMsg, int32_t slot = -1;);
FR_MESSAGE(68, UiChSelectorRemoveMsg, const char16_t* name;);     // its place stays free
FR_MESSAGE(69, UiChSelectorRenameMsg, const char16_t* oldName; const char16_t* newName;);

// The name is null for a free place. isDouble: by the second of two clicks.
FR_MESSAGE(7, UiChSelectorChosen, const char16_t* name; bool isDouble; uint32_t slot;);
