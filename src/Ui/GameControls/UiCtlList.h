// Lists, pages and what scrolls or slides, in the game's look.
#pragma once

#include "Ui/BareControls/CtlDropList.h"
#include "Ui/BareControls/CtlFrameList.h"
#include "Ui/BareControls/CtlList.h"
#include "Ui/BareControls/CtlPage.h"
#include "Ui/BareControls/CtlSlider.h"
#include "Ui/BareControls/CtlView.h"

extern const FrClass UiCtlListProc;
extern const FrClass UiCtlDropListProc;
extern const FrClass UiCtlDropListBtnProc;     // its open list
extern const FrClass UiCtlPageProc;
extern const FrClass UiCtlPagePageProc;     // pushed on each page
extern const FrClass UiCtlViewProc;
extern const FrClass UiCtlScrollProc;     // with CTL_SCROLL_ARROWS_ONLY also for numbers that go up and down
extern const FrClass UiCtlSliderSkinProc;
