// Not built yet.
#include "Ui/Game/Chat/GmChatLine.h"

uint32_t GmChatTabGetChannel(GmChatTab)
{
    return 0;
}

uint32_t GmChatLineGetLimit(GmChatTab, std::u16string_view)
{
    return GM_CHAT_LIMIT;
}

std::u16string GmChatLineBuild(GmChatTab, std::u16string_view, std::u16string_view)
{
    return {};
}

GmChatCommandLine GmChatLineFindCommand(std::u16string_view)
{
    return {};
}
