// Not built yet.
#include "Ui/Controls/UiCtlList.h"

constinit const FrClass UiCtlListProc{};
constinit const FrClass UiCtlDropListProc{};
constinit const FrClass UiCtlDropListBtnProc{};
constinit const FrClass UiCtlPageProc{};
constinit const FrClass UiCtlPagePageProc{};
constinit const FrClass UiCtlViewProc{};
constinit const FrClass UiCtlScrollProc{};
constinit const FrClass UiCtlSliderSkinProc{};
