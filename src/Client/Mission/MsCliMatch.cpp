// Not built yet.
#include "Client/Mission/MsCli.h"

PartyId MsCliMatchFind(uint32_t, uint32_t)
{
    return {};
}

bool MsCliMatchContains(uint32_t)
{
    return {};
}

uint32_t MsCliMatchGetCount()
{
    return {};
}

std::vector<uint32_t> MsCliMatchEnum()
{
    return {};
}

CodedText MsCliMatchGetName(PartyId)
{
    return {};
}

uint32_t MsCliMatchGetColour(PartyId)
{
    return {};
}

uint32_t MsCliMatchGetValue1(PartyId)
{
    return {};
}

uint32_t MsCliMatchGetValue2(PartyId)
{
    return {};
}

uint32_t MsCliMatchGetState(PartyId)
{
    return {};
}

const EmblemDesign* MsCliMatchGetEmblem(PartyId)
{
    return {};
}

const MsnScoreEntry* MsCliScoreFind(uint32_t)
{
    return {};
}

std::vector<uint32_t> MsCliScoreEnum()
{
    return {};
}
