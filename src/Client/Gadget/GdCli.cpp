// Not built yet.
#include "Client/Gadget/GdCli.h"

CodedText GdCliAgentGetName(AgentId)
{
    return {};
}

AvGadgetKind GdCliKindGet(uint32_t)
{
    return {};
}
