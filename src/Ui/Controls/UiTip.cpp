// Not built yet.
#include "Ui/Controls/UiTip.h"

constinit const FrClass UiTipTextProc{};

void UiTipSetText(FrameId, CodedText, uint32_t)
{
}

void UiTipShowText(FrameId, CodedText)
{
}
