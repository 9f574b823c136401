// Not built yet.
#include "Ui/Game/Notice/GmNoticeBlurb.h"

constinit const FrClass GmNoticeBlurbProc{};
