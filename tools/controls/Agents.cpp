#include "Stage.h"

#include "AgentView/AvApi.h"
#include "Ui/Game/Party/GmAgentCommander.h"
#include "Ui/Game/Party/GmPetCommander.h"
#include "Ui/Game/Shared/Agent/GmAgentStatus.h"
#include "Ui/Game/Shared/Window/GmFollow.h"
#include "Ui/GameControls/UiCtlDlg.h"

namespace
{
enum : uint32_t     // meters
{
    ENERGY,
    HEALTH
};
constexpr AgentId OWN{11}, FRIEND{12}, DEAD{13}, UNKNOWN{14}, HERO{21}, PET{31};

void Make(AgentId agent, float health, uint32_t maximum, float rate, float energy)
{
    AvCharSetLevelNow(agent, 12);
    AvCharSetMeterMax(agent, HEALTH, maximum);
    AvCharSetMeter(agent, HEALTH, health, 0);
    AvCharSetMeterRate(agent, HEALTH, rate);
    AvCharSetMeterMax(agent, ENERGY, 30);
    AvCharSetMeter(agent, ENERGY, energy, 0);
    AvCharSetMeterRate(agent, ENERGY, 0.033f);
}

void BuildStatus(Board& board)
{
    constexpr uint32_t BOTH = GM_AGENT_STATUS_HEALTH | GM_AGENT_STATUS_ENERGY;
    constexpr uint32_t ROW = BOTH | GM_AGENT_STATUS_SELECTION | GM_AGENT_STATUS_MEMBER;
    GameServer& server = BoardServer(board);
    server.Enter(InstanceKind::FIELD);
    Make(OWN, 0.75f, 480, -0.0125f, 0.6f);
    Make(FRIEND, 0.4f, 520, 0, 1);
    Make(DEAD, 0, 480, 0, 0);
    AvCharSetStateFlags(DEAD, CHAR_DEAD);

    const auto add = [&](AgentId agent, FrArea size, uint32_t style)
    {
        const FrameId status = board.Add(GmAgentStatusProc, size, style);
        FrSendMessage(status, GmAgentMsg{agent});
        if (style & GM_AGENT_STATUS_MEMBER)
            FrSendMessage(status, GmAgentStatusNameMsg{{TEXT_STRING, Lit1(u"Tall Mira")}});
        return status;
    };
    board.Row(u"The own bars, lying and upright");
    for (const FrArea size : {FrArea{222, 22}, FrArea{120, 16}})
        for (const uint32_t bar : {GM_AGENT_STATUS_HEALTH, GM_AGENT_STATUS_ENERGY})
            add(OWN, size, bar | GM_AGENT_STATUS_NUMBERS);
    for (const uint32_t bar : {GM_AGENT_STATUS_HEALTH, GM_AGENT_STATUS_ENERGY})
        add(OWN, {22, 160}, bar | GM_AGENT_STATUS_NUMBERS);

    board.Row(u"Others: with a menu, both bars, chosen, dead, grey, not there yet");
    add(FRIEND, {180, 22}, GM_AGENT_STATUS_HEALTH | GM_AGENT_STATUS_MEMBER | GM_AGENT_STATUS_ACTIONS);
    add(FRIEND, {180, 34}, ROW);
    FrSendMessage(add(FRIEND, {180, 34}, ROW), GmAgentStatusSelectMsg{true});
    add(DEAD, {180, 34}, ROW);
    FrSendMessage(add(FRIEND, {180, 34}, ROW), GmAgentStatusGreyMsg{true});
    add(UNKNOWN, {180, 34}, ROW);
    board.Play([](User& user) { user.Wait(0.5f); });
}
const BoardEntry s_status("agents", BuildStatus);

// --- Heroes and pets ---

void BuildCommanders(Board& board)
{
    constexpr HeroId ODO{4};
    GameServer& server = BoardServer(board);
    server.Enter(InstanceKind::FIELD);
    server.Say(In::HeroDataAdd{.data = {.hero = ODO, .level = 12}});
    server.Say(In::HeroActivate{.hero = ODO, .agent = HERO, .mode = 1});
    server.Say(In::CommanderTarget{.agent = HERO, .target = FRIEND});
    server.Say(In::PetAdd{.pet = PET,
                          .owner = OWN,
                          .name = static_cast<const char16_t*>(CodedText(TEXT_STRING, Lit1(u"Bramble"))),
                          .mode = 2});
    for (const AgentId agent : {HERO, PET})
        Make(agent, 0.8f, 480, 0, 0.5f);

    board.Row(u"A hero, and a pet");
    const FrameId hero = board.Add(GmAgentCommanderProc, {300, 104});
    UiCtlDlgDress(hero, nullptr, UI_CTL_DLG_CLOSE | UI_CTL_DLG_CAPTION | UI_CTL_DLG_THIN);
    FrSendMessage(hero, GmAgentMsg{HERO});
    UiCtlDlgDress(board.Add(GmPetCommanderProc, {200, 94}, 0, PET), nullptr,
                  UI_CTL_DLG_CLOSE | UI_CTL_DLG_CAPTION | UI_CTL_DLG_THIN);
    board.Play([](User& user) { user.Wait(0.5f); });
}
const BoardEntry s_commanders("commanders", BuildCommanders);
}
