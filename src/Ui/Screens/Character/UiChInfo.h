// What the account knows of one character: level, professions, where it stands.
#pragma once

#include "Text/Const/ConstChar.h"
#include "Ui/Frame/Frame.h"

// The parameter is a UiChInfoParam.
extern const FrClass UiChInfoProc;

struct UiChInfoParam
{
    const char16_t* name = nullptr;     // plain
};
FR_MESSAGE_LIKE(69, UiChInfoShowMsg, UiChInfoParam);

// 64 to 68. Without a readable summary the character has neither chapter nor professions.
FR_MESSAGE(64, UiChInfoAskMsg, int32_t chapter = -1; ProfessionId profession = PROFESSION_UNKNOWN;
           ProfessionId secondProfession = PROFESSION_UNKNOWN; bool isPvp; bool isValid;);
