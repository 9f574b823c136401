// Not built yet.
#include "Engine/Controls/CtlImg.h"

constinit const FrClass CtlImgProc{};

void CtlImgSetImage(FrameId, const CtlImage&)
{
}
