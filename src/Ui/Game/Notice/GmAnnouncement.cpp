// Not built yet.
#include "Ui/Game/Notice/GmAnnouncement.h"

constinit const FrClass GmAnnouncementProc{};
