// The account's characters, and what can be done with them: play, create, delete, rename, sort.
#pragma once

#include "Ui/Screens/Character/UiChSelector.h"
#include "Ui/Screens/Character/UiPregame.h"

extern const FrClass UiChSelectProc;

FR_MESSAGE(64, UiChSelectGetSlotMsg, uint32_t slot;);         // that was chosen last
FR_MESSAGE(65, UiChSelectPlayMsg, const char16_t* name;);     // as if the player had pressed "Play"
FR_MESSAGE(66, UiChSelectChooseMsg, const char16_t* name;);
FR_MESSAGE(67, UiChSelectRefreshMsg);

// Besides UiAccountEditWanted and UiPlayWanted. After each UiChListCleared comes an UiChListed for every place, in their
// order.
FR_MESSAGE(9, UiChListCleared);
FR_MESSAGE_LIKE(7, UiChListed, UiChSlotRecord);
FR_MESSAGE(8, UiChCreateWanted, uint32_t slot;);
FR_MESSAGE(10, UiChDeleted, const char16_t* name;);
FR_MESSAGE(11, UiChLogOutWanted);
FR_MESSAGE(13, UiChRenamed, const char16_t* oldName; const char16_t* newName;);
FR_MESSAGE(15, UiChChosen, const char16_t* name;);     // null: nobody

// How the list is sorted, with what the player wants to see first: also chosen by the player.
extern const FrClass UiChSortPanelProc;
