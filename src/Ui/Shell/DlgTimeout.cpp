// Not built yet.
#include "Ui/Shell/DlgTimeout.h"

#include "Ui/Controls/UiCtlDlg.h"

constinit const FrClass DlgTimeoutProc = {.base = &UiCtlDlgMsgProc, .style = DLG_MSG_YES | DLG_MSG_NO};

FrameId DlgTimeoutAsk(FrameId asker, uint32_t child, CodedText question, uint32_t)
{
    FrDestroy(FrGetChild(asker, child));
    return FrCreate(asker, {.id = child, .proc = &DlgTimeoutProc, .parameter = question});
}
