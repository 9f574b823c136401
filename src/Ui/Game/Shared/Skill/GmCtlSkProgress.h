// A skill that is being used: its picture, and a bar that fills meanwhile.
#pragma once

#include "Ui/Frame/Frame.h"

extern const FrClass GmCtlSkProgressProc;

constexpr uint32_t GM_SK_PROGRESS_NO_IMAGE = 0x400;     // a style

FR_MESSAGE(68, GmSkProgressSkillMsg, SkillId skill;);
FR_MESSAGE(67, GmSkProgressGetMsg, SkillId skill;);
FR_MESSAGE(69, GmSkProgressStartMsg, float seconds; float elapsed = 0;);
FR_MESSAGE(64, GmSkProgressDoneMsg);
FR_MESSAGE(65, GmSkProgressAtOnceMsg);     // done without having taken any time
FR_MESSAGE(66, GmSkProgressBrokenMsg);

FR_MESSAGE(6, GmSkProgressFilled);     // to the parent
FR_MESSAGE_LIKE(7, GmSkProgressPressed, FrMouse);
