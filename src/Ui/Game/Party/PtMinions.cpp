#include "Ui/Game/Party/PtMinions.h"

#include "Client/Mission/MsCli.h"
#include "Client/Party/PyCli.h"
#include "Events/PartyEvents.h"
#include "Text/TextNames.h"
#include "Ui/Game/Shared/Agent/GmAgentStatus.h"
#include "Ui/Game/Shared/Window/GmFollow.h"
#include "Ui/Game/Shared/Window/GmFrameRows.h"
#include "Ui/Game/Shared/Window/GmPlain.h"
#include "Ui/GameControls/UiControls.h"

namespace
{
constinit const FrClass MINION = {
    .base = &GmAgentStatusProc, .style = GM_AGENT_STATUS_HEALTH | GM_AGENT_STATUS_SELECTION | GM_AGENT_STATUS_PRESENCE};

class PtMinions : public GmPlain
{
public:
    void Create()
    {
        FrCreate(Frame(), {.id = LIST,
                           .proc = &UiCtlViewProc,
                           .style = CTL_VIEW_BAR_RIGHT | FR_STYLE_FILL,
                           .parameter = CtlViewContent{&CtlFrameListProc}});
        const bool isTown = MsCliGetInstanceKind() == InstanceKind::TOWN;     // a party has none there
        FrCreate(Frame(), {.id = NOBODY,
                           .proc = &CtlTextProc,
                           .style = FR_STYLE_FILL,
                           .parameter = isTown ? TEXT_MINIONS_IN_TOWNS : TEXT_NO_MINIONS});
    }
    void Refresh() override
    {
        const std::span<const AgentId> minions = PyCliPartyGetMinions({});
        FrShow(Child(LIST), !minions.empty());
        FrShow(Child(NOBODY), minions.empty());
        GmFrameRows rows(CtlViewGetContent(Child(LIST)), MINION);
        for (const AgentId minion : std::vector<AgentId>(minions.begin(), minions.end()))
            FrSendMessage(rows.Add(IdNumber(minion)), GmAgentMsg{minion});
    }

private:
    enum : uint32_t
    {
        LIST,
        NOBODY
    };
};
constexpr FrRow<PtMinions> ROWS[] = {
    FrOn<FrCreateMsg, &PtMinions::Create>,
    FrHear<OwnPartySet, &PtMinions::Later>,
    FrHear<PartyMinionAdded, &PtMinions::Later>,
    FrHear<PartyMinionRemoved, &PtMinions::Later>,
};
}

constinit const FrClass PtMinionsProc = {.rows = ROWS};
