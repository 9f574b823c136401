// Not built yet.
#include "Ui/Game/Notice/GmLabel.h"

FrameId GmLabelCreate(FrameId, uint32_t, const GmLabelParam&)
{
    return {};
}
FrameId GmLabelShowMapName(FrameId)
{
    return {};
}
void GmLabelFinishAll()
{
}
