// Boards of the screens run on a computer where the game is installed.
#pragma once

#include "Base/rtl/Prop.h"
#include "Platform/Install/InInstall.h"

inline void KnowInstall()
{
    static const bool IS_KNOWN = []
    {
        static const char* const TEXTS[IN_STRING_COUNT] = {"Kyrovan"};
        InInitialize(TEXTS, {});
        PropFillSlots();
        return true;
    }();
    (void)IS_KNOWN;
}
