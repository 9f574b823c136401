// Not built yet.
#include "Ui/Game/Mission/GmMatch.h"

constinit const FrClass GmMatchProc{};

FrameId GmMatchShow(FrameId)
{
    return {};
}
