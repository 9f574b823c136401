// A text box that offers words which begin like the typed text.
#pragma once

#include "Ui/BareControls/CtlEdit.h"

extern const FrClass CtlEditAutoCompleteProc;

constexpr uint32_t CTL_EDIT_OFFERS_ALL = 0x1000000;     // a style: also before anything is typed

// Coded texts, in place of the last ones.
FR_MESSAGE(76, CtlEditWordsMsg, std::span<const char16_t* const> words;);

FR_MESSAGE(15, CtlEditWordClicked);     // tells its parent that the user took one from the list

// Asked of the skin.
struct CtlEditAutoCompleteLook
{
    const FrClass* entry;
    const FrClass* popup;
    float inset, extraWidth;
    float gapAbove, gapBelow;     // how far up the list is moved when it opens there
    float height;                 // at most
};
FR_MESSAGE_LIKE(77, CtlEditAutoCompleteLookMsg, CtlEditAutoCompleteLook);
