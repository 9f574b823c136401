#include "Client/Party/PyCli.h"
#include "Stage.h"
#include "Ui/Game/Party/PtBattle.h"
#include "Ui/Game/Party/PtFrame.h"
#include "Ui/Game/Party/PtMinions.h"
#include "Ui/Game/Party/PtSearch.h"
#include "Ui/GameControls/UiCtlDlg.h"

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

    for (uint32_t i = 0; i < 30; ++i)
        server.Say(In::SearchEntry{.entry = 10 + i,
                                   .members = 1 + i % 4,
                                   .places = 8,
                                   .text = i % 3 ? u"To the bridge" : u"Whoever is patient with me",
                                   .name = NAMES[i % std::size(NAMES)]});
    server.Say(In::SearchOwnEntry{.entry = 10});
    server.Say(In::SearchAsked{.first = 10, .second = 11});
    server.Say(In::SearchAsked{.first = 12, .second = 10});
    for (const uint32_t index : {1, 2, 3})
        server.Say(In::BattleAdd{.entry = {.index = index, .name = u"The Sparring Yard"}});
    board.Row(u"The search for others, battles, and the party's pets and servants");
    UiCtlDlgDress(board.Add(PtSearchProc, {380, 400}), TEXT_PARTY_SEARCH);
    UiCtlDlgDress(board.Add(PtBattleProc, {380, 380}), TEXT_BATTLES);
    for (const uint32_t minion : {41, 42, 43})
        PyCliMinionAdd(PARTY, AgentId{minion});
    UiCtlDlgDress(board.Add(PtMinionsProc, {200, 240}), TEXT_MINIONS);
    board.Play([](User& user) { user.Wait(0.5f); });
}
const BoardEntry s_party("party", Build);
}
