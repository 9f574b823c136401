// Deletes a character only after the player has typed its name.
#pragma once

#include "Ui/Screens/Character/UiChRename.h"

// The parameter is a UiChNameParam.
extern const FrClass UiChDeleteProc;

FR_MESSAGE(6, UiChDeleteWanted, const char16_t* name;);
FR_MESSAGE(7, UiChDeleteCancelled);
