#include "Events/CharEvents.h"
#include "Messages/CharacterMsg.h"
#include "Stage.h"
#include "Ui/Game/Match/AutoTourn.h"
#include "Ui/Game/Match/ObserveAuto.h"
#include "Ui/Game/Match/ObserveSelect.h"
#include "Ui/Game/Match/ScoreChart.h"
#include "Ui/Game/Match/ScoreSummary.h"
#include "Ui/Game/Mission/ScoreBox.h"
#include "Ui/GameControls/UiCtlDlg.h"

namespace
{
void Score(GameServer& server, uint32_t rows)
{
    constexpr uint32_t COLUMNS = 4;
    In::ScoreValues staged{};
    const auto add = [&](uint32_t value)
    {
        staged.values.items[staged.values.count++] = value;
        if (staged.values.count < std::size(staged.values.items))
            return;
        server.Say(staged);
        staged.values.count = 0;
    };
    for (uint32_t column = 1; column <= COLUMNS; ++column)
        for (uint32_t row = 0; row < rows; ++row)
            for (const uint32_t value : {row * column / 2, row * row / 60, row / 3})
                add(value);
    server.Say(staged);
    server.Say(In::ScoreLoad{.rows = rows, .columnMask = 0x1E});
}

void Build(Board& board)
{
    GameServer& server = BoardServer(board);
    server.Enter(InstanceKind::FIELD);
    const std::u16string blue(static_cast<const char16_t*>(CodedText(TEXT_TEAM_BLUE))),
        red(static_cast<const char16_t*>(CodedText(TEXT_TEAM_RED)));
    server.Say(In::ScoreSet{.index = 0, .text1 = blue.c_str(), .c = 5, .text2 = red.c_str(), .d = 12});
    server.Say(In::ScoreSet{.index = 1, .a = 2, .b = 300'000, .text1 = blue.c_str()});
    board.Row(u"Scores, how it ended, and the camera of those who watch");
    board.Add(ScoreBoxProc, {200, 60});
    board.Add(ScoreSummaryProc, {360, 40}, 0, ScoreSummaryShown{5, blue.c_str(), 12, red.c_str(), 0});
    board.Add(ObserveAutoProc, {220, 24});
    board.Row(u"");
    UiCtlDlgDress(board.Add(ScoreChartProc, {420, 360}), TEXT_SCORE_CHART);
    UiCtlDlgDress(board.Add(ObserveSelectProc, {420, 360}), TEXT_OBSERVE_A_MATCH);
    board.Row(u"");
    UiCtlDlgDress(board.Add(AutoTournProc, {500, 440}), TEXT_PAGE_TOURNAMENTS);
    board.Play("empty", [](User& user) { user.Wait(0.5f); });
    board.Play("full",
               [&server](User& user)
               {
                   Score(server, 90);
                   for (uint32_t match = 1; match <= 24; ++match)
                   {
                       In::MatchEntry entry{.match = match, .a = match};
                       for (const char16_t* name : {u"The First Light", u"The Long Table by the Old Mill"})
                           entry.teams.items[entry.teams.count++].name = name;
                       server.Say(entry);
                   }
                   server.Say(In::MatchesEnd{});
                   server.Say(In::TournamentsBegin{});
                   for (uint32_t i = 1; i <= 6; ++i)
                       server.Say(In::TournamentAdd{.data = {.tournament = i,
                                                             .name = IdNumber(TextId(TEXT_TOURNAMENT)),
                                                             .start = 900 * i,
                                                             .number1 = i,
                                                             .format = i % 3,
                                                             .number2 = 30}});
                   server.Say(In::TournamentTeamAdd{.team = {.tournament = 2, .value = 1}});
                   server.Say(In::TournamentsCommit{});
                   user.Wait(0.5f);
               });
}
const BoardEntry s_matches("matches", Build);
}
