// The credits of a chapter: a window in which the player chooses one, or a scroll that goes up the screen once.
#pragma once

#include "Text/Const/ConstCredits.h"
#include "Ui/Frame/Frame.h"

// Without a style it is the scroll, which ends by itself.
extern const FrClass CreditsProc;
constexpr uint32_t CREDITS_WINDOW = 0x400;     // a style

FR_MESSAGE(64, CreditsChapterMsg, uint32_t chapter;);

// One block of them. The parameter is a CreditsBlock.
extern const FrClass CreditsCategoryProc;

struct CreditsBlock
{
    const ConstCredits* row = nullptr;
};
