// Not built yet.
#include "Engine/Controls/CtlImageList.h"

constinit const FrClass CtlImageListProc{};

CtlImageCell CtlImageListGetImage(FrameId)
{
    return {};
}
