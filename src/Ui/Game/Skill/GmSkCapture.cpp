// Not built yet.
#include "Ui/Game/Skill/GmSkCapture.h"

constinit const FrClass GmSkCaptureProc{};
