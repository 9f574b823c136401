#include "Events/AgentEvents.h"
#include "Events/CharEvents.h"
#include "Events/MissionEvents.h"
#include "Events/PartyEvents.h"
#include "Stage.h"
#include "Ui/Game/Character/GmLevelProgress.h"
#include "Ui/Game/Mission/GmMissionProgress.h"
#include "Ui/Game/Mission/GmMissionStatus.h"
#include "Ui/Game/Mission/QuestLog.h"
#include "Ui/Game/Party/GmSelectMission.h"
#include "Ui/Game/Party/GmVote.h"
#include "Ui/Game/Shared/Window/GmContext.h"
#include "Ui/Game/Skill/GmDmgMonitor.h"
#include "Ui/GameControls/UiCtlDlg.h"

namespace
{
CodedText Say(const char16_t* text)
{
    return {TEXT_STRING, Lit1(text)};
}

void BuildHud(Board& board)
{
    GameServer& server = BoardServer(board);
    server.Enter(InstanceKind::FIELD);
    const auto meter = [&](uint32_t slot, const char16_t* name, float fraction, uint32_t color, int32_t arrows)
    {
        server.Say(In::ProgressCreate{.slot = slot,
                                      .caption1 = {Say(name)},
                                      .kind = uint32_t(arrows),
                                      .fraction = fraction,
                                      .a = color,
                                      .b = 0xFFB58F4E});
    };
    meter(0, u"The gate", 0.8f, 0xFFB4382E, 0);
    meter(1, u"Wood for the fire", 0.35f, 0xFF6FA84A, 2);
    meter(2, u"Their courage", 0.5f, 0xFF3F78B8, 0);

    board.Row(u"Meters lie in wide windows and stand in tall ones; the way to the next level");
    board.Add(GmMissionProgressProc, {240, 160});
    board.Add(GmMissionProgressProc, {90, 200});
    board.Add(GmLevelProgressProc, {300, 8});

    board.Row(u"The clock, the party and a tournament; skills that hurt");
    board.Add(GmMissionStatusProc, {320, 260});
    board.Add(GmDmgMonitorProc, {260, 160});
    board.Play(
        [](User& user)
        {
            GamePost(ClockChanged{true, false, Say(u"Hold the bridge")});
            GamePost(PartyStatusLine{Say(u"The party is about to leave"), true, 25});
            GamePost(TournamentNotice{Say(u"The daily tournament begins"), 5, 1, 600});
            for (const uint32_t skill : {180, 186, 180, 192, 180})
                GamePost(HealthLost{10, SkillId{skill}});
            user.Wait(1);
        });
}
const BoardEntry s_hud("missions", BuildHud);

void BuildQuests(Board& board)
{
    GameServer& server = BoardServer(board);
    server.Enter(InstanceKind::FIELD);
    const auto quest = [&](uint32_t id, uint32_t name)
    {
        server.Say(In::QuestAdd{.quest = QuestId{id},
                                .place = PathPos{100, 100, 0},
                                .map = MapId{2},
                                .flags = 2,
                                .name = {CodedText(TextId{name})},
                                .text2 = {CodedText(TextId{name + 1})}});
    };
    quest(1, 45201);
    quest(2, 45203);
    board.Row(u"Quests, a choice of missions, a report");
    const auto dress = [&](FrameId window, CodedText title) { UiCtlDlgDress(window, title); };
    dress(board.Add(QuestLogProc, {440, 420}), TEXT_QUEST_LOG);
    static constexpr MapId MAPS[] = {MapId{17}, MapId{19}};
    static const GmMissionOption OPTIONS[] = {{1, TEXT_PART_MISSION, TEXT_ANY_MISSION_HELP}};
    dress(board.Add(GmSelectMissionProc, {440, 480}, 0, GmSelectMissionParam{MAPS, OPTIONS}), TEXT_CHOOSE_MISSION);
    UiCtlDlgDress(board.Add(GmVoteProc, {}, 0, VoteAsked{u"Some Body", false}), nullptr, 0);
    board.Play([](User& user) { user.Wait(0.5f); });
}
const BoardEntry s_quests("quests", BuildQuests);
}
