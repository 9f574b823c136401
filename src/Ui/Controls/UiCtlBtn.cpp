// Not built yet.
#include "Ui/Controls/UiCtlBtn.h"

constinit const FrClass UiCtlBtnProc{};
constinit const FrClass UiCtlBtnExpandProc{};
constinit const FrClass UiCtlArrowBtnProc{};
constinit const FrClass UiCtlArrowNextProc{};
constinit const FrClass UiCtlArrowPrevProc{};
constinit const FrClass UiCtlPageTabProc{};
constinit const FrClass UiCtlTipButtonProc{};
