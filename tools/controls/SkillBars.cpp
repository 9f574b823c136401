#include "Stage.h"

#include "Events/AgentEvents.h"
#include "Events/CharEvents.h"
#include "Events/WindowEvents.h"
#include "Text/Const/ConstSkill.h"
#include "Ui/Game/Item/GmItemSplit.h"
#include "Ui/Game/Item/GmWeaponBar.h"
#include "Ui/Game/Shared/Skill/GmCtlSkCard.h"
#include "Ui/Game/Shared/Skill/GmCtlSkProgress.h"
#include "Ui/Game/Shared/Skill/GmSkBar.h"
#include "Ui/Game/Skill/GmSkWarmup.h"
#include "Ui/Game/Target/GmSkMonitor.h"
#include "Ui/GameControls/UiIcon.h"

namespace
{
constexpr AgentId OWN{7}, HERO{8}, FOE{9};
constexpr SkillId SKILLS[] = {SkillId{152}, SkillId{9}, SkillId{3}, SkillId{173},
                              SkillId{255}, SkillId{5}, SkillId{},  SkillId{161}};

GameServer& Begin(const Board& board, InstanceKind kind)
{
    GameServer& server = BoardServer(board);
    server.Enter(kind);
    server.Say(In::PlayerJoin{.player = PlayerId(1), .agent = OWN, .name = u"Ana"});
    server.Say(In::HeroActivate{.hero = HeroId(1), .agent = HERO});
    for (const AgentId agent : {OWN, HERO})
    {
        In::SkillBarLoad bar{.agent = agent, .isNew = true};
        for (const SkillId skill : SKILLS)
        {
            bar.skills.items[bar.skills.count++] = skill;
            bar.copies.items[bar.copies.count++] = 0;
        }
        server.Say(bar);
    }
    return server;
}

FrameId AddBar(Board& board, AgentId agent, FrArea size, uint32_t style)
{
    const FrameId bar = board.Add(GmSkBarProc, size, style);
    FrSendMessage(bar, GmAgentMsg{agent});
    return bar;
}

void BuildField(Board& board)
{
    GameServer& server = Begin(board, InstanceKind::FIELD);
    server.Say(In::SkillRechargeSet{.agent = OWN, .skill = SKILLS[1], .totalSeconds = 8, .remainingSeconds = 5});
    server.Say(In::SkillRechargeDisable{.agent = OWN, .skill = SKILLS[2]});
    server.Say(In::AdrenalineSet{.agent = OWN, .skill = SKILLS[3], .value = 100});
    server.Say(In::SkillPendingAdd{.agent = OWN, .skill = SKILLS[5]});
    server.Say(In::SkillActiveSet{.agent = HERO, .skill = SKILLS[1]});
    server.Say(In::SkillSlotToggle{.agent = HERO, .slot = 2, .isOn = true});

    constexpr uint32_t USE = GM_SK_BAR_USE | GM_SK_BAR_FRAME;
    board.Row(u"Where one fights: lying, in a block, upright, small; and a hero's");
    const FrameId own = AddBar(board, OWN, {448, 56}, USE);
    AddBar(board, OWN, {112, 224}, USE);
    AddBar(board, OWN, {44, 352}, USE);
    AddBar(board, OWN, {240, 30}, USE);
    AddBar(board, HERO, {320, 40}, USE);

    board.Row(u"What takes time, and what others do");
    const FrameId warmup = board.Add(GmSkWarmupProc, {240, 24});
    const FrameId monitor = board.Add(GmSkMonitorProc, {240, 32});
    const FrameId square = board.Add(GmCtlSkProgressProc, {64, 64});
    const FrameId broken = board.Add(GmCtlSkProgressProc, {200, 40});
    (void)warmup, (void)monitor;
    for (const FrameId progress : {square, broken})
    {
        FrSendMessage(progress, GmSkProgressSkillMsg{SKILLS[0]});
        FrSendMessage(progress, GmSkProgressStartMsg{3});
    }
    board.Play(
        [=](User& user)
        {
            GamePost(TargetChanged{.target = FOE, .targetChanged = true});
            GamePost(SkillStarted{OWN, SKILLS[0], 3, 0});
            GamePost(SkillStarted{FOE, SKILLS[1], 2, 0});
            GamePost(SkillUsed{FOE, SKILLS[2]});
            user.Wait(1.4f);
            FrSendMessage(broken, GmSkProgressBrokenMsg{});
            user.Wait(0.2f);
            user.Move(FrGetChild(own, 0));
            user.Wait(1);
        });
}

void BuildTown(Board& board)
{
    Begin(board, InstanceKind::TOWN);
    constexpr uint32_t STYLE = GM_SK_BAR_FRAME | GM_SK_BAR_LINK;
    board.Row(u"In towns a click opens the deck builder, while that is open the bars are dark");
    const FrameId open = AddBar(board, OWN, {448, 56}, STYLE);
    const FrameId dark = AddBar(board, HERO, {320, 40}, STYLE);
    board.Row(u"To arrange: one skill is dragged, and may be dropped");
    const FrameId bar = AddBar(board, OWN, {448, 56}, GM_SK_BAR_ROW | GM_SK_BAR_TIPS);

    board.Row(u"Cards: usual, elite with a tag, nothing");
    for (const uint32_t number : {0, 4, 6})
    {
        const FrameId card = board.Add(GmCtlSkCardProc, {300, 145});
        FrSendMessage(card, GmSkCardSkillMsg{SKILLS[number]});
        FrSendMessage(card, GmSkCardFlagsMsg{number == 4 ? GM_SK_ENTRY_TAG_NOT_LEARNED : 0u});
    }
    board.Play("dragged",
               [=](User& user)
               {
                   FrSendMessage(FrGetChild(dark, 0), GmSkBarCellMsg{});
                   user.Move(open);
                   user.Move(FrGetChild(bar, 0));
                   user.Press();
                   user.Move(FrGetChild(bar, 3));
                   user.Wait(0.2f);
               });
    board.Play("open",
               [](User& user)
               {
                   user.Release();
                   GamePost(DeckBuilderShows{OWN});
                   user.Wait(0.2f);
               });
}

void BuildWeapons(Board& board)
{
    GameServer& server = Begin(board, InstanceKind::FIELD);
    constexpr AgentId INVENTORY{1};
    server.Say(In::InventoryCreate{.agent = INVENTORY});
    server.Say(In::WeaponSetActive{.agent = INVENTORY, .set = 1});
    board.Row(u"Weapon sets: in a row, in a block");
    board.Add(GmWeaponBarProc, {169, 52});
    board.Add(GmWeaponBarProc, {91, 91});
    board.Play([](User& user) { user.Wait(0.5f); });
}

const BoardEntry s_field("skill-bars", BuildField), s_town("skill-bars-town", BuildTown),
    s_weapons("weapon-bar", BuildWeapons);
}
