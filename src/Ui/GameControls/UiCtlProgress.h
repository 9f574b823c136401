// Four looks of progress bars.
#pragma once

#include "Ui/BareControls/CtlProgress.h"

// --- Loading ---

extern const FrClass UiCtlProgressLoadProc;

FR_MESSAGE(74, UiCtlProgressFlashMsg);
FR_MESSAGE(75, UiCtlProgressFlashOtherMsg);
FR_MESSAGE(76, UiCtlProgressLoadColorMsg, uint32_t color;);     // 0 to 3; 4: none

// --- Missions ---

extern const FrClass UiCtlProgressMissionProc;

FR_MESSAGE(74, UiCtlProgressFrameColorMsg, uint32_t color;);
FR_MESSAGE(75, UiCtlProgressFillColorMsg, uint32_t color;);
FR_MESSAGE(76, UiCtlProgressArrowsMsg, int32_t count;);     // below 0 to the left

// --- Thin ones, which light up ---

extern const FrClass UiCtlProgressSmoothProc;

FR_MESSAGE(74, UiCtlProgressPulseMsg);
FR_MESSAGE(75, UiCtlProgressColorMsg, uint32_t color;);

// --- Health, energy, experience ---

extern const FrClass UiCtlProgressStatusProc;

enum UiCtlProgressStatusStyle : uint32_t
{
    UI_CTL_PROGRESS_WIDE_TEXT = 0x2000,     // may be wider than the bar
    UI_CTL_PROGRESS_LARGE = 0x4000,         // has no margins
    UI_CTL_PROGRESS_PALE = 0x8000
};

FR_MESSAGE(74, UiCtlProgressMarkMsg, bool isMarked;);
FR_MESSAGE(75, UiCtlProgressThresholdMsg, uint32_t value;);
FR_MESSAGE(76, UiCtlProgressStatusArrowsMsg, int32_t count;);
FR_MESSAGE(77, UiCtlProgressMarkOtherMsg, bool isMarked;);
FR_MESSAGE(78, UiCtlProgressKindMsg, uint32_t kind;);     // 0 to 9
FR_MESSAGE(79, UiCtlProgressTintMsg, uint32_t tint;);     // 0 to 7 for the kind 5; 8: none
