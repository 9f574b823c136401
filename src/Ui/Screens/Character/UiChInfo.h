// What the account knows of one character: level, professions, where it stands.
#pragma once

#include "Ui/Frame/Frame.h"

// The parameter is a UiChInfoParam.
extern const FrClass UiChInfoProc;

struct UiChInfoParam
{
    const char16_t* name = nullptr;     // plain
};
FR_MESSAGE_LIKE(69, UiChInfoShowMsg, UiChInfoParam);

// 64 to 68. Without a readable summary the character has neither chapter nor professions.
constexpr uint32_t UI_CH_NO_PROFESSION = 11;
FR_MESSAGE(64, UiChInfoAskMsg, int32_t chapter = -1; uint32_t profession = UI_CH_NO_PROFESSION;
           uint32_t secondProfession = UI_CH_NO_PROFESSION; bool isPvp; bool isValid;);
