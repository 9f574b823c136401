#include "Ui/Game/Shared/Agent/GmAgent.h"

#include "AgentView/AvApi.h"
#include "Client/Character/ChCli.h"
#include "Client/Gadget/GdCli.h"
#include "Client/Item/ItCli.h"
#include "Text/TextNames.h"

CodedText GmAgentGetName(AgentId agent)
{
    switch (AvAgentIsValid(agent) ? AvAgentGetKind(agent) : AV_KIND_NONE)
    {
    case AV_KIND_CHARACTER:
        return CharCliAgentGetName(agent);
    case AV_KIND_GADGET:
        if (const CodedText name = GdCliAgentGetName(agent))
            return name;
        return TEXT_UNNAMED;
    case AV_KIND_ITEM:
        return ItCliItemGetName(AvItemGetId(agent));
    default:
        return TEXT_A_TARGET;
    }
}

bool GmIsFoe(AgentId agent)
{
    if (!AvAgentIsValid(agent) || AvAgentGetKind(agent) != AV_KIND_CHARACTER)
        return false;
    const Allegiance allegiance = AvCharGetAllegiance(agent);
    return allegiance == Allegiance::ANIMAL || allegiance == Allegiance::ENEMY;
}
