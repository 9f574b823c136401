#include "Client/ClientRun.h"
#include "Client/Mission/MsCliInt.h"
#include "Events/MissionEvents.h"
#include "Text/TextNames.h"

namespace
{
constexpr uint32_t CUP = 7, OTHER_CUP = 9;
constexpr uint32_t MAP_KIND_OF_1 = 4, MAP_KIND_OF_0 = 15;

class MsCliTourn : public ClientRun
{
protected:
    // False when there is no such map.
    bool EnterMapOf(uint32_t kind)
    {
        for (MapId map{}; map < MISSION_NONE; map = MapId{IdNumber(map) + 1})
            if (ConstMissionGet(map).kind == kind)
                return Enter(0, PlayerId(1), map), true;
        return false;
    }
    void Add(uint32_t tournament, uint32_t kind = 2, uint32_t start = 100, uint32_t phase = 1)
    {
        Receive(In::TournamentAdd{.data = {.tournament = tournament, .kind = kind, .start = start, .phase = phase}});
    }
    void AddTeam(uint32_t tournament, uint32_t state = 4, uint32_t value = 1)
    {
        Receive(
            In::TournamentTeamAdd{.team = {.tournament = tournament, .value = value, .state = state, .name = u"Team"}});
    }
};
}

TEST_F(MsCliTourn, TheLastTableIsSeenUntilTheNextIsWhole)
{
    Add(CUP);
    EXPECT_EQ(MsCliTournGetCount(), 1u);
    Events();
    Receive(In::TournamentsBegin{});
    Add(OTHER_CUP);
    EXPECT_TRUE(MsCliTournGet(CUP));
    EXPECT_FALSE(MsCliTournGet(OTHER_CUP));
    EXPECT_EQ(Events(), "");
    Receive(In::TournamentsCommit{});
    EXPECT_FALSE(MsCliTournGet(CUP));
    EXPECT_TRUE(MsCliTournGet(OTHER_CUP));
    EXPECT_EQ(Events(), "BattlesChanged TournamentsChanged");
    Receive(In::TournamentsCommit{});     // of nothing
    Receive(In::TournamentReplace{.data = {.tournament = CUP}});
    EXPECT_EQ(MsCliTournGetCount(), 1u);
}

TEST_F(MsCliTourn, RoundsAreAskedForNowAndThen)
{
    constexpr uint32_t ROUND = 3, STATE = 5;
    Add(CUP);
    MsCliTournRequestRound(CUP, ROUND);
    EXPECT_EQ(Sent<Out::TournamentAskRound>().state, 0u);
    MsCliTournRequestRound(CUP, ROUND);
    MsCliTournRequestRound(OTHER_CUP, ROUND);
    EXPECT_FALSE(IsAnythingSent());

    Receive(In::TournamentRoundEntry{.name = u"First", .b = 0xFFFF, .h = 18});
    Receive(In::TournamentRoundEntry{.name = u"Second"});
    Receive(In::TournamentRound{.tournament = CUP, .round = ROUND, .state = STATE});
    ASSERT_EQ(MsCliTournGetRoundEntryCount(CUP, ROUND), 2u);
    const MsCliRoundEntry* first = MsCliTournGetRoundEntry(CUP, ROUND, 1);
    ASSERT_TRUE(first);
    EXPECT_EQ(first->name, u"First");
    EXPECT_EQ(first->values[1], ~0u);
    EXPECT_EQ(first->values[17], 18u);
    EXPECT_FALSE(MsCliTournGetRoundEntry(CUP, ROUND, 0));

    TimeAdvance(3000);
    MsCliTournRequestRound(CUP, ROUND);
    EXPECT_EQ(Sent<Out::TournamentAskRound>().state, STATE);
    TimeAdvance(61000);
    MsCliTournRequestRound(CUP, ROUND);
    EXPECT_EQ(Sent<Out::TournamentAskRound>().state, 0u);

    // Entries for a tournament that nobody knows don't turn up elsewhere.
    Receive(In::TournamentRoundEntry{.name = u"Lost"});
    Receive(In::TournamentRound{.tournament = OTHER_CUP, .round = ROUND});
    Receive(In::TournamentRound{.tournament = CUP, .round = ROUND});
    EXPECT_EQ(MsCliTournGetRoundEntryCount(CUP, ROUND), 0u);
}

TEST_F(MsCliTourn, WhatComesNextIsToldWhereItCounts)
{
    if (!EnterMapOf(MAP_KIND_OF_0))
        GTEST_SKIP() << "no such map";
    Add(CUP, 0, 100);
    Add(OTHER_CUP, 0, 50);
    EXPECT_TRUE(Events<TournamentNotice>().empty()) << "no team takes part";
    AddTeam(CUP);
    EXPECT_EQ(Events<TournamentNotice>().back().tournament, CUP);
    AddTeam(OTHER_CUP);
    EXPECT_EQ(Events<TournamentNotice>().back().seconds, 50u);
    Receive(In::TournamentTeamRemove{.tournament = OTHER_CUP, .value = 1});
    EXPECT_EQ(Events<TournamentNotice>().back().tournament, CUP);
    Receive(In::TournamentTeamChange{.team = {.tournament = CUP, .state = 2}});
    EXPECT_FALSE(Events<TournamentNotice>().back().text);
    Add(OTHER_CUP, 1, 10);     // told elsewhere
    AddTeam(OTHER_CUP);
    EXPECT_TRUE(Events<TournamentNotice>().empty());
}
