// Windows about matches and tournaments, with the test in place of the game server.
#include "Events/MissionEvents.h"
#include "Events/PartyEvents.h"
#include "Events/WindowEvents.h"
#include "GameControls/GameFixture.h"
#include "Messages/CharacterMsg.h"
#include "Messages/PartyResult.h"
#include "Support/CheckRecorder.h"
#include "Text/TextNames.h"
#include "Ui/Game/Match/AutoTourn.h"
#include "Ui/Game/Match/GmMatch.h"
#include "Ui/Game/Match/ObserveSelect.h"
#include "Ui/Game/Match/ScoreChart.h"
#include "Ui/Game/Mission/GmMissionStatus.h"
#include "Ui/Game/Mission/ScoreBox.h"

namespace
{
constexpr uint32_t CUP = 3, SOMETHING = 4;

class MatchWindowsTest : public GameWindowTest
{
protected:
    MatchWindowsTest() { m_server.Enter(InstanceKind::FIELD); }
    void Turn()
    {
        m_user.Wait(0.1f);
        Settle();
    }
    static void Select(FrameId list, uint32_t value)
    {
        CtlListSelect(list, FrSendMessage(list, CtlListFindMsg{{.fields = CTL_LIST_VALUE, .value = value}}).row);
    }
};

// Over a window, tells how often its timers come.
class Ticks : public CtlInstance
{
public:
    void Count() { ++s_count; }
    static inline uint32_t s_count;
};
constexpr FrRow<Ticks> TICK_ROWS[] = {FrOn<FrTimerMsg, &Ticks::Count>};
constinit const FrClass TICKS = {.rows = TICK_ROWS};
}

TEST_F(MatchWindowsTest, AMatchThatHasEndedCannotBeWatched)
{
    constexpr uint32_t FIRST = 7, SECOND = 8;
    const auto list = [&](std::initializer_list<uint32_t> matches)
    {
        for (const uint32_t match : matches)
            m_server.Say(In::MatchEntry{.match = match, .a = 1});
        m_server.Say(In::MatchesEnd{});
        Turn();
    };
    Open(ObserveSelectProc, 0, {}, {396, 310});
    Turn();
    EXPECT_FALSE(FrIsVisible(At(u"Nothing"))) << "nobody has answered yet";
    list({});
    EXPECT_TRUE(FrIsVisible(At(u"Nothing")));
    list({FIRST, SECOND});
    EXPECT_FALSE(FrIsVisible(At(u"Nothing")));
    Select(At(u"Matches"), SECOND);
    list({FIRST, SECOND});
    Click(At(u"Watch"));
    Click(At(u"Watch"));
    EXPECT_EQ(m_server.CountSent<Out::MatchObserve>(), 1u);
    EXPECT_EQ(m_server.Sent<Out::MatchObserve>().match, SECOND);
    list({FIRST});
    EXPECT_FALSE(FrIsEnabled(At(u"Watch")));
}

TEST_F(MatchWindowsTest, TheStandingsAreThoseOfTheChosenTournament)
{
    m_server.Say(In::TournamentsBegin{});
    for (const uint32_t tournament : {CUP, SOMETHING})
        m_server.Say(In::TournamentAdd{.data = {.tournament = tournament, .name = IdNumber(TextId(TEXT_TOURNAMENT))}});
    m_server.Say(In::TournamentsCommit{});
    Open(AutoTournProc, 0, {}, {476, 390});
    FrSendMessage(m_opened, AutoTournChooseMsg{SOMETHING});
    Turn();
    EXPECT_EQ(m_server.Sent<Out::TournamentAskRound>().tournament, SOMETHING);
    m_server.Say(In::TournamentRoundEntry{.name = u"The First Light", .tag = u"Dawn"});
    m_server.Say(In::TournamentRound{.tournament = SOMETHING, .round = 0});
    EXPECT_EQ(FrSendMessage(At(u"Standings"), CtlListGetCountMsg{}).count, 0u) << "all are listed once for a picture";
    Turn();
    EXPECT_EQ(FrSendMessage(At(u"Standings"), CtlListGetCountMsg{}).count, 1u);
    m_server.Say(In::TournamentRemove{.tournament = SOMETHING});
    Turn();
    EXPECT_EQ(FrSendMessage(At(u"Standings"), CtlListGetCountMsg{}).count, 0u);
}

// Columns without a name aren't offered, and a row that comes later changes the numbers.
TEST_F(MatchWindowsTest, TheChartShowsTheLastValues)
{
    constexpr uint32_t POINTS = 1, UNNAMED = 9;
    Open(ScoreChartProc, 0, {}, {396, 310});
    EXPECT_NE(Read(m_opened).find("Nobody has scored"), std::string::npos) << Read(m_opened);
    const auto say = [&](auto message, std::initializer_list<uint32_t> values)
    {
        In::ScoreValues staged{};
        for (const uint32_t value : values)
            staged.values.items[staged.values.count++] = value;
        m_server.Say(staged);
        m_server.Say(message);
        Turn();
    };
    say(In::ScoreLoad{.rows = 1, .columnMask = 1 << POINTS | 1 << UNNAMED}, {11, 12, 13, 77, 78, 79});
    EXPECT_EQ(CtlDropListGetCount(At(u"Statistic")), 1u);
    EXPECT_NE(Read(At(u"Numbers")).find("Blue: 11"), std::string::npos) << Read(At(u"Numbers"));
    FrSendMessage(At(u"Statistic"), CtlDropListOpenMsg{});
    say(In::ScoreAddRow{.row = 1, .columnMask = 1 << POINTS}, {21, 22, 23});
    EXPECT_TRUE(CtlDropListIsOpen(At(u"Statistic"))) << "the player is choosing";
    EXPECT_NE(Read(At(u"Numbers")).find("Red: 22"), std::string::npos) << Read(At(u"Numbers"));
}

TEST_F(MatchWindowsTest, TheNextMatchShowsWhatThePlayerHasChosen)
{
    constexpr uint32_t POINTS = 1, DEFEATED = 2;
    const auto say = [&](auto message, std::initializer_list<uint32_t> values)
    {
        In::ScoreValues staged{};
        for (const uint32_t value : values)
            staged.values.items[staged.values.count++] = value;
        m_server.Say(staged);
        m_server.Say(message);
        Turn();
    };
    const auto beginMatch = [&]
    {
        say(In::ScoreLoad{}, {});
        say(In::ScoreAddRow{.row = 0, .columnMask = 1 << POINTS | 1 << DEFEATED}, {1, 2, 3, 4, 5, 6});
    };
    Open(ScoreChartProc, 0, {}, {396, 310});
    beginMatch();
    Choose(At(u"Statistic"), DEFEATED);
    beginMatch();
    EXPECT_EQ(CtlDropListGetChosenValue(At(u"Statistic")), DEFEATED);
}

TEST_F(MatchWindowsTest, ScoresMakeRoomForWhatThePartyWaitsFor)
{
    constexpr uint32_t SCORES = 0, TIMER = 2;
    const std::u16string points(static_cast<const char16_t*>(CodedText(TEXT_SCORE_POINTS)));
    Open(GmMissionStatusProc, 0, {}, {400, 200});
    m_server.Say(In::ScoreSet{.index = 0, .text1 = points.c_str(), .c = 5});
    m_server.Say(In::ScoreSet{.index = 1, .a = TIMER, .b = 60'000, .text1 = points.c_str()});
    Turn();
    EXPECT_NE(Read(At(SCORES)).find("Points: 5"), std::string::npos) << Read(At(SCORES));
    EXPECT_GT(FrGetSize(At(SCORES)).height, 20) << "two lines";
    m_server.Say(In::PartyStatusLine{.text = points.c_str()});
    Turn();
    EXPECT_FALSE(FrIsVisible(At(SCORES)));
    m_server.Say(In::PartyStatusLine{.text = u""});
    Turn();
    EXPECT_TRUE(FrIsVisible(At(SCORES)));
}

TEST_F(MatchWindowsTest, AStartThatGoesOnCanBeCancelledAgain)
{
    constexpr uint32_t PARTY = 1, CANCEL = 1;
    const std::u16string text(static_cast<const char16_t*>(CodedText(TEXT_SCORE_POINTS)));
    Open(GmMissionStatusProc, 0, {}, {400, 200});
    m_server.Say(In::PartyBegin{.party = PartyId{1}});
    m_server.Say(In::PartyEnd{.party = PartyId{1}});
    m_server.Say(In::PartyOwn{.party = PartyId{1}, .isLeader = true});
    m_server.Say(In::PartyMode{.mode = 1, .canCancel = 1, .text = text.c_str()});
    for (const uint32_t asked : {1u, 2u})
    {
        Turn();
        Click(At(PARTY, CANCEL));
        EXPECT_EQ(m_server.CountSent<Out::PartyCancelStart>(), asked);
        EXPECT_FALSE(FrIsEnabled(At(PARTY, CANCEL))) << "until the answer";
        m_server.Say(In::PartyCancelResult{.code = PARTY_RESULT_CANNOT_NOW});
    }
}

TEST_F(MatchWindowsTest, TheLineUpShowsPartiesWithoutAColourToo)
{
    for (const uint32_t party : {1u, 2u})
        m_server.Say(
            In::MatchPartyAdd{.party = PartyId(party), .partyKey = party, .color = party - 1, .name = u"Dawn"});
    CheckRecorder checks;
    Open(GmMatchProc, 0, {}, {800, 600});
    Turn();
    EXPECT_EQ(FrGetChildren(m_opened).Count(), 2u);
    EXPECT_EQ(checks.Take(), 0u);
}

TEST_F(MatchWindowsTest, LinesStandInARowOverWideScores)
{
    constexpr uint32_t SCORES = 0, PARTY = 1, CLOCK = 3;
    const std::u16string points(static_cast<const char16_t*>(CodedText(TEXT_SCORE_POINTS)));
    Open(GmMissionStatusProc, 0, {}, {400, 200});
    GamePost(ClockChanged{true, true, points.c_str()});
    GamePost(PartyStatusLine{points.c_str(), false, 0});
    const auto top = [&](uint32_t line)
    {
        const FrMetrics metrics = FrGetMetrics(At(line));
        return metrics.position.y + metrics.size.height;
    };
    Turn();
    EXPECT_GT(top(PARTY), top(CLOCK)) << "there are no scores";
    m_server.Say(In::ScoreSet{.index = 0, .text1 = points.c_str(), .c = 5});
    Turn();
    EXPECT_EQ(top(PARTY), top(CLOCK));
    EXPECT_LT(FrGetMetrics(At(PARTY)).position.x, FrGetMetrics(At(CLOCK)).position.x);
    EXPECT_FALSE(FrIsVisible(At(SCORES)));
}

TEST_F(MatchWindowsTest, ATournamentIsOfferedToWhoeverDoesNotSeeItYet)
{
    constexpr uint32_t TOURNAMENT = 2, SHOW = 2, OFFERS_TO_SHOW = 4;
    const std::u16string name(static_cast<const char16_t*>(CodedText(TEXT_TOURNAMENT)));
    Open(GmMissionStatusProc, 0, {}, {400, 200});
    const auto isOffered = [&]
    {
        GamePost(TournamentNotice{name.c_str(), OFFERS_TO_SHOW, CUP, 600});
        return FrIsEnabled(At(TOURNAMENT, SHOW));
    };
    EXPECT_TRUE(isOffered());
    const FrameId window = FrCreate(m_window, {.proc = &AutoTournProc});
    EXPECT_FALSE(FrIsEnabled(At(TOURNAMENT, SHOW)));
    EXPECT_FALSE(isOffered());
    FrDestroy(window);
    EXPECT_TRUE(FrIsEnabled(At(TOURNAMENT, SHOW)));
}

// Each change would begin a timer that is set anew for ever.
TEST_F(MatchWindowsTest, HoweverOftenThereIsNewsTimeIsToldOnce)
{
    constexpr uint32_t TIMER = 2, MOST_IN_A_SECOND = 4;
    const auto tell = [&]
    {
        m_server.Say(In::TournamentsBegin{});
        m_server.Say(In::TournamentAdd{.data = {.tournament = CUP}});
        m_server.Say(In::TournamentsCommit{});
        m_server.Say(In::ScoreSet{.a = TIMER, .b = 60'000});
        m_user.Wait(0.1f);
    };
    for (const FrClass* window : {&AutoTournProc, &ScoreBoxProc})
    {
        Open(*window, 0, {}, {476, 390});
        FrHandlerPush(m_opened, &TICKS);
        for (int i = 0; i < 20; ++i)
            tell();
        Ticks::s_count = 0;
        m_user.Wait(1);
        EXPECT_GT(Ticks::s_count, 0u);
        EXPECT_LE(Ticks::s_count, MOST_IN_A_SECOND);
    }
}
