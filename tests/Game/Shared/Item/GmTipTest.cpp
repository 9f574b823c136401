#include "Ui/Game/Shared/Item/GmTipItem.h"

#include "../../../../tools/Support/Pockets.h"
#include "AgentView/AvApi.h"
#include "GameControls/WindowFixture.h"
#include "Text/TextNames.h"
#include "Ui/Game/Shared/Skill/GmTipSkill.h"
#include "Ui/Game/Skill/GmTipCharAttrib.h"

namespace
{
constexpr AgentId OWN{7};
constexpr ItemId ORE{11}, OTHER{12};
constexpr AttributeId ATTRIBUTE{20};     // of the skill 150
}

class GmTipTest : public WindowTest
{
protected:
    GmTipTest()
    {
        m_server.Enter(InstanceKind::FIELD);
        m_server.Say(In::PlayerJoin{.player = PlayerId(1), .agent = OWN, .name = u"Ana"});
        m_server.Say(In::AttributePoints{.agent = OWN, .freePoints = 5, .totalPoints = 200});
        m_server.Say(In::ProfessionSet{.agent = OWN, .primary = ProfessionId{1}, .secondary = ProfessionId{2}});
    }

    void CreateItem(ItemId item, TextId name, uint32_t quantity)
    {
        In::ItemCreateInFull in{.data = {.item = item, .file = FileId{430000}, .type = 21},
                                .details = {.quantity = quantity}};
        in.details.name = static_cast<const char16_t*>(CodedText(name));
        m_server.Say(in);
    }
    std::string Tip(const FrClass& proc, const FrParam& parameter, uint32_t style = 0)
    {
        Open(proc, style, parameter);
        return Read(m_opened);
    }
    void SetRank(uint32_t rank, uint32_t effectiveRank)
    {
        m_server.Say(
            In::AttributeRank{.agent = OWN, .attribute = ATTRIBUTE, .rank = rank, .effectiveRank = effectiveRank});
    }
    std::string ReadAgain()
    {
        Settle();
        return Read(m_opened);
    }

    GameServer m_server;
};

TEST_F(GmTipTest, ItemsAreToldAsTheyAreNow)
{
    CreateItem(ORE, TEXT_GUILD, 7);
    EXPECT_EQ(Tip(GmTipItemCraftProc, GmTipItemCraftParam{ORE, 3}),
              "<c=@ItemCommon>7 Guild</c> | <c=@ItemBasic>A trophy</c> | <c=@ItemCommon>7 Guild</c>: enough for 2 (3 "
              "for each)");
    m_server.Say(In::ItemQuantity{.item = ORE, .quantity = 2});
    EXPECT_EQ(ReadAgain(),
              "<c=@ItemCommon>2 Guild</c> | <c=@ItemBasic>A trophy</c> | <c=@ItemCommon>2 Guild</c>: you need 3");
    m_server.Say(In::ItemReplace{.oldItem = ORE});
    EXPECT_EQ(ReadAgain(), "") << "nothing is told of what has gone";

    CreateItem(OTHER, TEXT_CHAT, 1);
    EXPECT_EQ(Tip(GmTipItemProc, GmTipItemParam{IdNumber(OTHER)}),
              "<c=@ItemCommon>Chat</c> | <c=@ItemBasic>A trophy</c>");
    EXPECT_EQ(Tip(GmTipItemKindProc, GmTipItemKindParam{0}), "Timber | A material");
}

// A merchant's goods lie in nobody's bags: they are told as they would be in the player's hands.
TEST_F(GmTipTest, GoodsDoWhatTheyWouldDoForThePlayer)
{
    AvCharSetLevelNow(OWN, 10);
    Pockets pockets(m_server);
    const ItemId goods =
        pockets.Make({.name = u"Blade", .modifier = ItemModifier::Word(MODIFIER_DAMAGE, 30 << 8 | 20)});
    const std::string tip = Tip(GmTipItemProc, GmTipItemParam{IdNumber(goods)}, GM_TIP_ITEM_FOR_OWNER);
    EXPECT_NE(tip.find("Damage: 25"), std::string::npos) << tip;
}

// The number of an unlock has nothing to do with the item that has the same one.
TEST_F(GmTipTest, UnlocksDontFollowItems)
{
    const std::string before = Tip(GmTipItemUnlockProc, GmTipItemParam{IdNumber(ORE)});
    CreateItem(ORE, TEXT_GUILD, 7);
    EXPECT_EQ(ReadAgain(), before);
}

TEST_F(GmTipTest, SkillsAreToldAtTheRankOfTheAgent)
{
    constexpr SkillId STRIKE{150};
    SetRank(0, 0);
    EXPECT_EQ(Tip(GmTipSkillProc, GmTipSkillParam{.skill = STRIKE, .agent = OWN}),
              "4 | 5 | Keen Gash | Blade Attack. 2 more damage. Bleeding: 4 seconds. (Attribute: Blades)");
    SetRank(8, 10);
    EXPECT_EQ(ReadAgain(),
              "4 | 5 | Keen Gash | Blade Attack. 9 more damage. Bleeding: 11 seconds. (Attribute: Blades)");
    EXPECT_EQ(Tip(GmTipSkillProc, GmTipSkillParam{.skill = STRIKE, .mode = GmTipSkillRank::ALL}),
              "4 | 5 | Keen Gash | Blade Attack. <c=#8fff8f>2...10</c> more damage. Bleeding: "
              "<c=#8fff8f>4...12</c> seconds. (Attribute: Blades)");
    EXPECT_EQ(Tip(GmTipSkillProc,
                  GmTipSkillParam{
                      .skill = STRIKE, .hero = GmTipSkillHero::DISABLED, .mode = GmTipSkillRank::GIVEN, .rank = 15}),
              "4 | 5 | Keen Gash | Blade Attack. 12 more damage. Bleeding: 14 seconds. (Attribute: Blades)\n"
              "This skill is switched off for the hero. Hold Shift and click to switch it on.");
    EXPECT_EQ(Tip(GmTipSkillProc, GmTipSkillParam{}), "") << "of an effect that comes from no skill";
}

TEST_F(GmTipTest, AttributesAreToldWithWhatTheyCost)
{
    SetRank(8, 10);
    EXPECT_EQ(Tip(GmTipCharAttribProc, GmTipCharAttribParam{OWN, ATTRIBUTE}),
              "Blades\nBlades cut deep and keep enemies from running.");
    EXPECT_EQ(Tip(GmTipCharAttribProc, GmTipCharAttribParam{OWN, ATTRIBUTE}, GM_TIP_ATTRIB_RANK),
              "Blades: 10 (8 from points)");
    EXPECT_EQ(Tip(GmTipCharAttribProc, GmTipCharAttribParam{OWN, ATTRIBUTE}, GM_TIP_ATTRIB_LOWER),
              "This frees 9 attribute points and lowers Blades from 8 to 7.\nYou can do this only in towns.");
    EXPECT_EQ(Tip(GmTipCharAttribProc, GmTipCharAttribParam{OWN, ATTRIBUTE}, GM_TIP_ATTRIB_RAISE),
              "This costs 11 attribute points and raises Blades from 8 to 9.\n"
              "You need 6 more attribute points to raise Blades.");
}
