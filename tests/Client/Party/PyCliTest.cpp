#include "Client/Party/PyCli.h"
#include "Client/ClientRun.h"
#include "Events/PartyEvents.h"
#include "Messages/PartyMsg.h"
#include "Messages/PartyResult.h"
#include "Text/Const/ConstMission.h"

namespace
{
constexpr PartyId OWN{3}, OTHER{4};
constexpr PlayerId PLAYER{1}, MIRA{2}, ANA{5};
constexpr AgentId HERO{20}, STRAY{21}, HENCHMAN{22}, MINION{23};

class PyCli : public ClientRun
{
protected:
    PyCli()
    {
        Describe(OWN, {PLAYER, MIRA});
        Describe(OTHER, {ANA});
        Receive(In::PartyOwn{.party = OWN, .isLeader = 1});
        Events();
    }

    void Describe(PartyId party, std::initializer_list<PlayerId> players)
    {
        Receive(In::PartyBegin{.party = party});
        for (const PlayerId player : players)
            Receive(In::PartyPlayerAdd{.party = party, .player = player, .bits = 1});
        Receive(In::PartyEnd{.party = party});
    }
};
}

TEST_F(PyCli, APartyIsSeenWhenItIsWhole)
{
    PyCliMinionAdd({}, MINION);
    EXPECT_EQ(Events<PartyMinionAdded>().back().party, PartyId{});
    Events();
    Receive(In::PartyBegin{.party = OWN});
    Receive(In::PartyPlayerAdd{.party = OWN, .player = MIRA});
    Receive(In::HeroJoin{.party = OWN, .player = MIRA, .agent = HERO, .hero = HeroId{7}});
    Receive(In::HeroJoin{.party = OWN, .player = ANA, .agent = STRAY});
    Receive(In::HenchmanJoin{.party = OWN, .agent = HENCHMAN, .name = u"Tomas"});
    Receive(In::HenchmanJoin{.party = OWN, .agent = HENCHMAN, .name = u"Tomas"});
    EXPECT_EQ(PyCliPartyGetPlayers({}).size(), 2u);
    Receive(In::PartyEnd{.party = OTHER});     // another one
    Receive(In::PartyEnd{.party = OWN});
    EXPECT_EQ(Events(), "");

    ASSERT_EQ(PyCliRosterGet({}).size(), 4u) << "a hero comes with their player, the minion stays";
    EXPECT_EQ(PyCliRosterFindPlayer(OWN, MIRA)->position, 0u);
    EXPECT_EQ(PyCliRosterFindAgent(OWN, HERO)->position, 1u);
    EXPECT_EQ(PyCliRosterFindAgent(OWN, MINION)->position, 3u);
    EXPECT_FALSE(PyCliRosterFindAgent(OWN, STRAY));
    EXPECT_EQ(PyCliPartyFindHero({}, STRAY), ANA);

    Receive(In::HeroLeave{.party = {}, .player = MIRA, .agent = HERO});
    EXPECT_EQ(Events<PartyHeroRemoved>().back().hero, HeroId{7});
    EXPECT_EQ(PyCliRosterGet({}).size(), 3u);
}

TEST_F(PyCli, WhoIsToldOfTwiceLeavesOnce)
{
    for (int i = 0; i < 2; ++i)
    {
        Receive(In::PartyPlayerAdd{.party = OWN, .player = ANA});
        Receive(In::HeroJoin{.party = OWN, .player = PLAYER, .agent = HERO});
    }
    EXPECT_EQ(Events(), "PartyPlayerAdded PartyHeroAdded");
    for (const PlayerId player : {MIRA, ANA})
        Receive(In::PartyPlayerRemove{.party = OWN, .player = player});
    Receive(In::HeroLeave{.party = OWN, .player = PLAYER, .agent = HERO});
    EXPECT_EQ(PyCliRosterGet({}).size(), 1u);
    PyCliLeaveParty();
    EXPECT_FALSE(IsAnythingSent()) << "nobody is left whom one could leave";
}

TEST_F(PyCli, MarksAreThoseOfPlayers)
{
    Receive(In::PartyPlayerAdd{.party = OWN, .player = ANA});
    for (const PlayerId player : {PLAYER, MIRA, ANA})
        PyCliPlayerSetMark(player, 9 + IdNumber(player));
    Receive(In::PartyPlayerRemove{.party = OWN, .player = PLAYER});
    EXPECT_EQ(PyCliGetMarkedPlayer(0)->player, ANA);
    EXPECT_EQ(PyCliGetMarkedPlayer(1)->player, MIRA);
    EXPECT_FALSE(PyCliGetMarkedPlayer(2));

    Events<PartyMarkChanged>();
    PyCliPlayerSetMark(ANA, 0);
    const PartyMarkChanged ended = Events<PartyMarkChanged>().back();
    EXPECT_EQ(ended.player, MIRA);
    EXPECT_EQ(ended.value, 11u);
    EXPECT_EQ(ended.ended, ANA);
    Describe(OWN, {MIRA});
    EXPECT_EQ(PyCliGetMarkedPlayer(0)->mark, 11u);
    Receive(In::PartyOwn{.party = OTHER});
    EXPECT_FALSE(PyCliGetMarkedPlayer(0));
}

TEST_F(PyCli, InvitationsCanBeAnsweredOnce)
{
    Receive(In::PartyInvitationReceived{.party = OTHER});
    Receive(In::PartyInvitationReceived{.party = OTHER});
    Receive(In::PartyInvitationSent{.party = OTHER});
    Receive(In::PartyInvitationSent{.party = PartyId{99}});
    EXPECT_EQ(Events(), "PartyInvited");
    EXPECT_EQ(PyCliGetInvitingParties().size() + PyCliGetInvitedParties().size(), 1u);

    PyCliInviteCancel(OTHER);
    PyCliInviteAccept(OTHER);
    EXPECT_EQ(Sent<Out::PartyInvitationAccept>().party, OTHER);
    Receive(In::PartyInvitationAccepted{.party = OTHER});
    Receive(In::PartyInvitationReceivedEnd{.party = OTHER});
    EXPECT_EQ(Events(), "PartyInvitationEnded");
    PyCliInviteDecline(OTHER);

    Receive(In::PartyInvitationSent{.party = OTHER});
    EXPECT_TRUE(PyCliPartyInListB(ANA));
    EXPECT_TRUE(PyCliInviteByName(u"Tomas"));
    Sent<Out::PartyInviteByName>();
    Receive(In::PartyLeader{.isLeader = 0});
    EXPECT_FALSE(PyCliInviteByName(u"Tomas"));
    EXPECT_FALSE(IsAnythingSent());
}

TEST_F(PyCli, OneRequestAtATimeAndOnlyWhatIsPossible)
{
    Receive(In::BattleAdd{.entry = {.index = 2, .kind = 1}});
    PyCliSelectEntry(2, u"");     // they aren't open
    EXPECT_EQ(Events<PartyEnterAnswered>().back().code, 42u);
    PyCliSelectionOpen();
    Sent<Out::BattlesOpen>();
    PyCliSelectionOpen();
    EXPECT_EQ(Events<PartyAnswered>().back().code, 2u);
    Receive(In::BattlesOpened{});
    Receive(In::BattlesOpened{});
    EXPECT_EQ(Events<PartyHeld>().size(), 1u);

    PyCliSelectEntry(3, u"");
    EXPECT_EQ(Events<PartyEnterAnswered>().back().code, 42u);
    PyCliSelectEntryByKey(0);
    EXPECT_EQ(Sent<Out::BattleChoose>().index, 2u);
    PyCliStatusRequest();
    EXPECT_EQ(Events<PartyAnswered>().back().code, 42u);
    Receive(In::PartyResult{.code = PARTY_RESULT_DONE});
    EXPECT_FALSE(Events<PartyAnswered>().back().text) << "one sees it";
    Receive(In::PartyEnterResult{.value = 1});
    Receive(In::PartyEnterResult{.value = 8});
    EXPECT_EQ(Events<PartyEnterAnswered>().size(), 1u);

    Receive(In::BattlesClosed{});
    EXPECT_TRUE(PyCliIsPartyHeld());
    Receive(In::BattlesClosed{});
    Receive(In::BattlesClosed{});
    EXPECT_FALSE(PyCliIsPartyHeld());

    PyCliEnterMap(MISSION_NONE, 1, 6);
    EXPECT_EQ(Sent<Out::PartyEnter>().value, 6u);
    Receive(In::PartyMode{.mode = 3});
    EXPECT_TRUE(PyCliIsInTournament());
    PyCliEnterMap(MapId{2}, 1, 6);
    EXPECT_EQ(Events<PartyEnterAnswered>().back().code, 42u);
    Receive(In::PartyMode{.mode = 0});
    EXPECT_EQ(Events<PartyHeld>().back().isHeld, false);
    EXPECT_FALSE(IsAnythingSent());
}

TEST_F(PyCli, EveryAnswerHasWords)
{
    for (uint32_t code = 0; code < 256; ++code)
        EXPECT_TRUE(TextIsCoded(PyCliGetResultText(code))) << code;
}

// With each message about the party, a server could hold up the client otherwise.
TEST_F(PyCli, OnlySoManyPlayersAreInAParty)
{
    for (uint32_t player = 10; player < 1000; ++player)
        Receive(In::PartyPlayerAdd{.party = OWN, .player = PlayerId{player}});
    EXPECT_EQ(PyCliPartyGetPlayers(OWN).size(), 64u);
}

// The window looks at all of them whenever one changes.
TEST_F(PyCli, SearchHasAThousandEntriesAtMost)
{
    for (uint32_t entry = 1; entry < 3000; ++entry)
        Receive(In::SearchEntry{.entry = entry});
    Receive(In::SearchEntryRemove{.entry = 5});
    Receive(In::SearchEntry{.entry = 4000, .members = 1});
    Receive(In::SearchEntry{.entry = 4000, .members = 2});
    EXPECT_EQ(PyCliSearchFind(4000)->members, 2u);
    uint32_t cursor = 0, count = 0;
    while (PyCliSearchNext(cursor))
        ++count;
    EXPECT_EQ(count, 1024u);
}

TEST_F(PyCli, SearchKnowsWhoAskedWhom)
{
    for (const uint32_t entry : {1u, 2u, 40u})
        Receive(In::SearchEntry{.entry = entry, .value6 = 5});
    Receive(In::SearchOwnEntry{.entry = 1});
    Receive(In::SearchAsked{.first = 1, .second = 40});
    Receive(In::SearchAsked{.first = 2, .second = 1});
    Receive(In::SearchAsked{.first = 1, .second = 99});     // nobody
    EXPECT_TRUE(PyCliSearchInOutgoing(40) && PyCliSearchInIncoming(2));
    EXPECT_FALSE(PyCliSearchInOutgoing(99));
    Events();
    Receive(In::SearchEntryValues67{.entry = 2, .value6 = 5, .value7 = 0});
    Receive(In::SearchEntryValues67{.entry = 2, .value6 = 5, .value7 = 1});
    EXPECT_EQ(Events<SearchEntryChanged>().back().changed, 2u);
    Events();
    Receive(In::SearchEntryRemove{.entry = 2});
    Receive(In::SearchEntryRemove{.entry = 2});
    EXPECT_EQ(Events(), "SearchAskingEnded SearchEntryRemoved");

    PyCliSearchPublish(1, u"Who comes along?", 2);
    EXPECT_EQ(Sent<Out::SearchPublish>().entry, 0u) << "that one has gone";
    uint32_t cursor = 0;
    PyCliSearchNext(cursor);
    EXPECT_EQ(PyCliSearchNext(cursor)->entry, 40u);
    EXPECT_FALSE(PyCliSearchNext(cursor));

    PyCliReset();
    EXPECT_FALSE(PyCliSearchFind(40));
    EXPECT_EQ(PyCliSearchGetCurrent(), 1u);
    EXPECT_EQ(PyCliGetOwnPartyId(), PartyId{});
}
