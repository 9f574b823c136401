// A grid of colours, of which one is chosen.
#pragma once

#include "Ui/Frame/Frame.h"

#include <span>

extern const FrClass GmCtlColorPickProc;

struct GmColorPickParam
{
    std::span<const uint32_t> colors;
    bool isPalette = false;       // of people; else of dyes
    bool firstIsNone = false;     // the first one shows no colour
    uint32_t rows = 1;
    uint32_t chosen = UINT32_MAX;
};

FR_MESSAGE(64, GmColorPickGetMsg, uint32_t chosen;);
FR_MESSAGE(65, GmColorPickChooseMsg, uint32_t index;);     // as if the user had clicked
FR_MESSAGE(66, GmColorPickColorsMsg, std::span<const uint32_t> colors; uint32_t chosen;);     // as many as before

FR_MESSAGE(6, GmColorPicked, uint32_t index;);     // to the parent
