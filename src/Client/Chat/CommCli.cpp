// Not built yet.
#include "Client/Chat/CommCli.h"

void CommCliShowText(uint32_t, CodedText)
{
}

void CommCliSendChat(const char16_t*, AgentId)
{
}

TextId CommCliResultText(uint32_t)
{
    return {};
}

void CommCliFreeRing()
{
}

void CommCliReset()
{
}
