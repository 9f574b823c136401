// Not built yet.
#include "Client/Party/PyCli.h"

const PyCliSearchEntry* PyCliSearchFind(uint32_t)
{
    return {};
}

const PyCliSearchEntry* PyCliSearchNext(uint32_t&)
{
    return {};
}

uint32_t PyCliSearchGetCurrent()
{
    return {};
}

bool PyCliSearchInOutgoing(uint32_t)
{
    return {};
}

bool PyCliSearchInIncoming(uint32_t)
{
    return {};
}

void PyCliSearchPublish(uint32_t, const char16_t*, uint32_t)
{
}

void PyCliSearchWithdraw()
{
}

void PyCliSearchRequestA(uint32_t)
{
}

void PyCliSearchRequestB(uint32_t)
{
}

void PyCliSearchSetOption(uint32_t)
{
}
