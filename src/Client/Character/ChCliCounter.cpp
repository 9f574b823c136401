// Not built yet.
#include "Client/Character/ChCli.h"

uint32_t CharCliGetPointCounter(uint32_t)
{
    return {};
}

uint32_t CharCliGetFactionBalance()
{
    return {};
}

uint32_t CharCliGetStat(uint32_t)
{
    return {};
}

uint32_t CharCliGetVisibilityFlags()
{
    return {};
}

bool CharCliIsVisibilityFlagSet(uint32_t)
{
    return {};
}

void CharCliSetVisibilityFlags(uint32_t, uint32_t)
{
}

const BitSet& CharCliFlagSetGet(uint32_t)
{
    static const BitSet NONE{};
    return NONE;
}

uint32_t CharCliFlagSetTest12(uint32_t)
{
    return {};
}

uint32_t CharCliFlagSetTest34(uint32_t)
{
    return {};
}

uint32_t CharCliGetMapWord()
{
    return {};
}

uint32_t CharCliGetFormationWord()
{
    return {};
}

uint32_t CharCliGetEffectWordA()
{
    return {};
}

uint32_t CharCliGetEffectWordB()
{
    return {};
}
