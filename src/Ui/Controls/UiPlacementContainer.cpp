// Not built yet.
#include "Ui/Controls/UiPlacementContainer.h"

constinit const FrClass UiPlacementContainerProc{};

FrameId UiPlacementCreateChild(FrameId, const FrNew&)
{
    return {};
}

FrameId UiPlacementGetChild(FrameId, uint32_t)
{
    return {};
}
