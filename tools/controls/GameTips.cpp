#include "Stage.h"

#include "Client/Item/ItCli.h"
#include "Text/Const/ConstSkill.h"
#include "Ui/Game/Shared/Effect/GmUpkeepInfo.h"
#include "Ui/Game/Shared/Item/GmTipItem.h"
#include "Ui/Game/Shared/Skill/GmTipSkill.h"
#include "Ui/Game/Skill/GmTipCharAttrib.h"

namespace
{
constexpr AgentId OWN{7};

void BuildTips(Board& board)
{
    constexpr ItemId SWORD{1}, ORE{2};
    constexpr AttributeId ATTRIBUTE{20};
    GameServer& server = BoardServer(board);
    server.Enter(InstanceKind::FIELD);
    server.Say(In::PlayerJoin{.player = PlayerId(1), .agent = OWN, .name = u"Ana"});
    server.Say(In::AttributePoints{.agent = OWN, .freePoints = 5, .totalPoints = 200});
    server.Say(In::ProfessionSet{.agent = OWN, .primary = ProfessionId{1}, .secondary = ProfessionId{2}});
    server.Say(In::AttributeRank{.agent = OWN, .attribute = ATTRIBUTE, .rank = 8, .effectiveRank = 10});
    const auto create = [&](ItemId item, uint32_t type, TextId name, uint32_t quantity)
    {
        In::ItemCreateInFull in{.data = {.item = item, .file = FileId{430000}, .type = type},
                                .details = {.quantity = quantity}};
        in.details.name = static_cast<const char16_t*>(CodedText(name));
        server.Say(in);
    };
    create(SWORD, 27, TEXT_GUILD, 1);
    create(ORE, 11, TEXT_CHAT, 7);

    board.Row(u"Skills: at the agent's rank, at all ranks, a hero's slot that is off");
    for (const uint32_t skill : {150u, 151u, 3u, 253u})
        board.Add(GmTipSkillProc, {}, 0, GmTipSkillParam{.skill = SkillId{skill}, .agent = OWN});
    board.Add(GmTipSkillProc, {}, 0, GmTipSkillParam{.skill = SkillId{180}, .mode = GmTipSkillRank::ALL});
    board.Add(GmTipSkillProc, {}, 0,
              GmTipSkillParam{
                  .skill = SkillId{180}, .hero = GmTipSkillHero::DISABLED, .mode = GmTipSkillRank::GIVEN, .rank = 12});

    board.Row(u"Items: one, two compared, a material for something, a kind, an unlock");
    board.Add(GmTipItemProc, {}, 0, GmTipItemParam{IdNumber(SWORD)});
    board.Add(GmTipItemCompareProc, {}, 0, GmTipItemCompareParam{SWORD, ORE});
    board.Add(GmTipItemCraftProc, {}, 0, GmTipItemCraftParam{ORE, 3});
    board.Add(GmTipItemKindProc, {}, 0, GmTipItemKindParam{3});
    board.Add(GmTipItemUnlockProc, {}, 0, GmTipItemParam{40});

    board.Row(u"An attribute, its rank, what lowering and raising it means; a skill that is kept up");
    for (const uint32_t style : {0u, +GM_TIP_ATTRIB_RANK, +GM_TIP_ATTRIB_LOWER, +GM_TIP_ATTRIB_RAISE})
        board.Add(GmTipCharAttribProc, {}, style, GmTipCharAttribParam{OWN, ATTRIBUTE});
    board.Add(GmUpkeepInfoProc, {}, 0, GmUpkeepInfoParam{BuffId{1}, SkillId{180}, OWN});
    board.Play([](User& user) { user.Wait(0.5f); });
}
const BoardEntry s_tips("game-tips", BuildTips);
}
