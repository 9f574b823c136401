#include "Client/Party/PyCli.h"
#include "Stage.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "Ui/Windows/Party/PtFrame.h"

namespace
{
constexpr PartyId PARTY{5}, OTHERS{6}, GUESTS{7};
constexpr PlayerId OWN{1};

void Describe(GameServer& server, PartyId party, std::initializer_list<PlayerId> players)
{
    server.Say(In::PartyBegin{.party = party});
    for (const PlayerId player : players)
        server.Say(In::PartyPlayerAdd{.party = party, .player = player, .bits = 3});
    server.Say(In::PartyEnd{.party = party});
}

void Build(Board& board)
{
    constexpr uint32_t FRAME = UI_CTL_DLG_WIDTH | UI_CTL_DLG_CAPTION | UI_CTL_DLG_THIN;
    constexpr const char16_t* NAMES[] = {u"Ana", u"Tall Mira", u"Odo of the Long Valley", u"Ines", u"Bram"};
    GameServer& server = BoardServer(board);
    for (uint32_t i = 0; i < std::size(NAMES); ++i)
        server.Say(In::PlayerDefine{.player = PlayerId{i + 1}, .name = NAMES[i]});
    server.Enter(InstanceKind::TOWN, MapId(2), OWN);
    board.Row(u"In town, with invitations");
    const auto add = [&] { UiCtlDlgDress(board.Add(PtFrameProc, {200, 0}), TEXT_PARTY, FRAME); };
    Describe(server, PARTY, {OWN, PlayerId{2}, PlayerId{3}});
    server.Say(In::PartyOwn{.party = PARTY, .isLeader = true});
    server.Say(In::HenchmanJoin{.party = PARTY, .agent = AgentId{31}, .name = u"Wen"});
    server.Say(In::HeroDataAdd{.data = {.hero = HeroId{4}, .level = 10}});
    server.Say(In::HeroActivate{.hero = HeroId{4}, .agent = AgentId{32}, .mode = 1});
    server.Say(In::HeroJoin{.party = PARTY, .player = OWN, .agent = AgentId{32}, .hero = HeroId{4}});
    Describe(server, OTHERS, {PlayerId{4}});
    Describe(server, GUESTS, {PlayerId{5}});
    server.Say(In::PartyInvitationReceived{.party = OTHERS});
    server.Say(In::PartyInvitationSent{.party = GUESTS});
    add();
    board.Play([](User& user) { user.Wait(0.5f); });
}
const BoardEntry s_party("party", Build);
}
