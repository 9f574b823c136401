// Not built yet.
#include "Ui/Controls/UiFrameQueue.h"

constinit const FrClass UiFrameQueueProc{};

FrameId UiFrameQueueAdd(FrameId, const FrNew&)
{
    return {};
}
