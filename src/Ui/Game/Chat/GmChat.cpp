// Not built yet.
#include "Ui/Game/Chat/GmChat.h"

constinit const FrClass GmChatProc{};
