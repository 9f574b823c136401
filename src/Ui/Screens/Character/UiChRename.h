// Dialogs that give a character another name: where the server asks for it, and where the player pays for it.
#pragma once

#include "Ui/Frame/Frame.h"

// The parameter is a UiChNameParam.
extern const FrClass UiChRenameProc;
extern const FrClass UiChPaidRenameProc;

struct UiChNameParam
{
    const char16_t* name = nullptr;     // plain
};

uint32_t UiChCountRenames();     // that the account has left

FR_MESSAGE(6, UiChNameChanged, const char16_t* oldName; const char16_t* newName;);
FR_MESSAGE(7, UiChNameKept);     // the dialog was closed
