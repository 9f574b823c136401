// A mark over a picture whose file is on its way. It fades away once the file is there.
#pragma once

#include "Ui/Frame/Frame.h"

extern const FrClass GmArrivingProc;

struct GmArrivingParam
{
    FileId file{};
    float fadeSeconds = 1;
};
FR_MESSAGE(6, GmFileArrived);     // to the parent
