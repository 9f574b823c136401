#include "Board.h"

#include "Events/CharEvents.h"
#include "Events/ItemEvents.h"
#include "Platform/Pref/PrApi.h"
#include "Stage.h"
#include "Text/Const/ConstSkill.h"
#include "Ui/Game/Skill/GmDeckBuilder.h"
#include "Ui/Game/Skill/GmSkCapture.h"
#include "Ui/Game/Skill/GmSkPlace.h"
#include "Ui/Game/Skill/GmSkTome.h"
#include "Ui/GameControls/UiCtlDlg.h"

namespace
{
constexpr AgentId OWN{7}, HERO{8};
constexpr uint32_t KNIGHT = 1, DRUID = 2;

void Begin(const Board& board)
{
    GameServer& server = BoardServer(board);
    server.Enter(InstanceKind::TOWN);
    server.Say(In::PlayerJoin{.player = PlayerId(1), .agent = OWN, .name = u"Ana"});
    server.Say(In::HeroActivate{.hero = HeroId(1), .agent = HERO});
    In::UnlockedSkills unlocked{};
    In::SkillBarLoad bar{.agent = OWN, .isNew = true};
    for (uint32_t word = 0; word < 64; ++word)
        unlocked.bits.items[unlocked.bits.count++] = word % 2 ? 0xFFFFFFFF : 0x55555555;
    for (const uint32_t skill : {152, 9, 3, 161, 255, 5})
    {
        bar.skills.items[bar.skills.count++] = SkillId(skill);
        bar.copies.items[bar.copies.count++] = 0;
    }
    for (const AgentId agent : {OWN, HERO})
    {
        server.Say(
            In::ProfessionSet{.agent = agent, .primary = ProfessionId{KNIGHT}, .secondary = ProfessionId{DRUID}});
        server.Say(In::ProfessionSecondaryBits{.agent = agent, .bits = 0x7E});
        server.Say(In::AttributePoints{.agent = agent, .freePoints = 12, .totalPoints = 60});
        for (uint32_t attribute = 17; attribute < 22; ++attribute)
            server.Say(In::AttributeRank{.agent = agent,
                                         .attribute = AttributeId{attribute},
                                         .rank = attribute % 3 * 3,
                                         .effectiveRank = attribute % 3 * 3 + 1});
        bar.agent = agent;
        server.Say(bar);
    }
    server.Say(unlocked);
    for (uint32_t skill = 150; skill < 420; skill += 3)
        server.Say(In::KnownSkillAdd{.skill = SkillId(skill), .count = 1});
}

FrameId AddWindow(Board& board, const FrClass& proc, FrArea size, CodedText title, const FrParam& parameter = {},
                  uint32_t look = UI_CTL_DLG_USUAL)
{
    const FrameId window = board.Add(proc, size, 0, parameter);
    UiCtlDlgDress(window, title, look);
    return window;
}

void BuildDeck(Board& board)
{
    Begin(board);
    PrSetNumber(PR_NUMBER_SKILL_LIST_VIEW, 2);
    PrSetNumber(PR_NUMBER_SKILL_LIST_SORT, 0);
    PrSetFlag(PR_FLAG_DECK_LIST_MODE, true);
    board.Row(u"The deck builder, of the own character and a hero");
    AddWindow(board, GmDeckBuilderProc, {348, 600}, TEXT_SKILLS_AND_ATTRIBUTES_2);
    AddWindow(board, GmDeckBuilderProc, {348, 600}, TEXT_SKILLS_AND_ATTRIBUTES_2, HERO);
    board.Play("list", [](User& user) { user.Wait(1); });
    board.Play("words",
               [](User& user)
               {
                   PrSetFlag(PR_FLAG_DECK_LIST_MODE, false);
                   user.Wait(0.5f);
               });
}

void BuildLearning(Board& board)
{
    Begin(board);
    PrSetNumber(PR_NUMBER_SKILL_LIST_VIEW, 2);
    static const uint32_t AGENTS[] = {IdNumber(HERO)}, SKILLS[] = {150, 151, 152, 253};
    board.Row(u"A tome, skills to capture, nothing to capture");
    AddWindow(board, GmSkTomeProc, {330, 330}, TEXT_SKILLS_2, SkillTomeShown{ItemId{1}, ProfessionId{KNIGHT}, 0});
    AddWindow(board, GmSkCaptureProc, {330, 330}, TEXT_CAPTURE_A_SKILL, SkillCaptureOffered{AGENTS, SKILLS});
    AddWindow(board, GmSkCaptureProc, {300, 330}, TEXT_CAPTURE_A_SKILL, SkillCaptureOffered{AGENTS, {}});
    board.Row(u"A new skill for the bar");
    const FrameId place =
        AddWindow(board, GmSkPlaceProc, {}, {}, SkillTested{OWN, SkillId{151}, false}, UI_CTL_DLG_CLOSE);
    AddWindow(board, GmSkPlaceProc, {}, {}, SkillTested{OWN, SkillId{150}, true}, UI_CTL_DLG_CLOSE);
    board.Play(
        [=](User& user)
        {
            user.Wait(0.5f);
            user.Click(FrGetChild(place, 11));
            user.Wait(0.2f);
        });
}

const BoardEntry s_deck("deck-builder", BuildDeck), s_learning("learning-skills", BuildLearning);
}
