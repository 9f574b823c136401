// Not built yet.
#include "Client/Chat/CtChat.h"

void CtChatInit()
{
}

void CtChatExit()
{
}

void CtChatLogAdd(uint32_t, CodedText)
{
}

CtChatLine CtChatLogNext(uint32_t&)
{
    return {};
}

uint32_t CtChannelPreference(uint32_t)
{
    return {};
}

bool CtChannelHidden(uint32_t)
{
    return {};
}

void CtChatDump()
{
}
