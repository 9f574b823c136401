// Not built yet.
#include "Ui/Windows/Chat/GmChatLog.h"

constinit const FrClass GmChatLogProc{};

uint32_t GmChatChannelTextColor(uint32_t)
{
    return 0xFFCCCCCC;
}

uint32_t GmChatChannelLinkColor(uint32_t)
{
    return 0xFFCCCCCC;
}
