// Not built yet.
#include "Ui/Controls/UiCtlDlg.h"

constinit const FrClass UiCtlDlgProc{};
constinit const FrClass UiCtlDlgMsgProc{};
constinit const FrClass UiCtlBagTitleProc{};
constinit const FrClass UiCtlTipProc{};
constinit const FrClass UiCtlHintProc{};
constinit const FrClass UiCtlFrameArtProc{};
constinit const FrClass UiCtlFadeHoverProc{};
