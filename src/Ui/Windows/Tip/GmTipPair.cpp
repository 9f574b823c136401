// Not built yet.
#include "Ui/Windows/Tip/GmTipPair.h"

void GmTipPair::Create(FrameId) const
{
}
void GmTipPair::SetTexts(FrameId, CodedText, CodedText) const
{
}
void GmTipPair::Place(FrameId, Margins&) const
{
}
