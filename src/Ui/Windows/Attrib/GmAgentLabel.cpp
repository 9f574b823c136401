// Not built yet.
#include "Ui/Windows/Attrib/GmAgentLabel.h"

std::u16string GmProfessionText(uint32_t, uint32_t, int32_t)
{
    return {};
}
std::u16string GmAgentProfessionText(AgentId, bool)
{
    return {};
}

constinit const FrClass GmAgentLabelProc{};
