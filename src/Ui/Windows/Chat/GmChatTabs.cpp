// Not built yet.
#include "Ui/Windows/Chat/GmChatTabs.h"

constinit const FrClass GmChatPageProc{};
constinit const FrClass GmChatBtnProc{};
