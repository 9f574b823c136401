// Not built yet.
#include "Engine/Controls/DlgMsg.h"

constinit const FrClass DlgMsgProc{};

void DlgMsgSetLabel(FrameId, DlgMsgButton, CodedText)
{
}

void DlgMsgSetIcons(HFrameImageList)
{
}
