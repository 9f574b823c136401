#include "Client/Character/ChCliInt.h"
#include "Client/ClientRun.h"
#include "Support/CheckRecorder.h"
#include "Text/Const/ConstSealedDeck.h"

namespace
{
constexpr AgentId OWN{50}, OTHER{51};

class ChCliRequest : public ClientRun
{
protected:
    ChCliRequest() { s_client->own = &m_own; }
    ~ChCliRequest() override { s_client->own = nullptr; }

    CharAgentRecord m_own;
};

template <typename T>
std::vector<T> Numbers(size_t count)
{
    std::vector<T> numbers(count);
    for (size_t i = 0; i < count; ++i)
        numbers[i] = static_cast<T>(i + 1);
    return numbers;
}
constexpr auto Items = Numbers<ItemId>;
}

TEST_F(ChCliRequest, TheDeadOnlyDoLittle)
{
    Enter(1);
    CharCliInteractNpc(OTHER, true);
    EXPECT_EQ(Sent<Out::NpcInteract>().call, 1u);
    CharCliDialogAnswer(5);
    EXPECT_EQ(Sent<Out::DialogAnswer>().answer, 5u);

    m_own.stateFlags = CHAR_DEAD;
    CharCliInteractNpc(OTHER, true);
    CharCliDialogAnswer(5);
    CharCliMerchantTransact({});
    EXPECT_FALSE(IsAnythingSent());
    CharCliBuffDrop(BuffId(4));
    Sent<Out::BuffDrop>();

    s_client->own = nullptr;
    CharCliBuffDrop(BuffId(4));
    CharCliAttack(OTHER, false);
    CharCliStorePrefBlob(Numbers<uint8_t>(3));
    EXPECT_FALSE(IsAnythingSent());
}

TEST_F(ChCliRequest, FightsAndHeroesHaveTheirMaps)
{
    Enter(0);
    CharCliAttack(OTHER, false);
    CharCliDropItem(ItemId(3));
    CharCliCommanderPlaceFlagAll({});
    EXPECT_FALSE(IsAnythingSent());
    CharCliHeroAdd(HeroId(37));
    CharCliHeroKick(HeroId(38));
    Sent<Out::HeroAdd>();
    Sent<Out::HeroKick>();

    Enter(1);
    CharCliHeroAdd(HeroId(37));
    EXPECT_FALSE(IsAnythingSent());
    CharCliAttack(OTHER, false);
    Sent<Out::Attack>();
    CharCliDropItem(ItemId(3));
    EXPECT_EQ(Sent<Out::ItemDrop>().count, 1u);
}

TEST_F(ChCliRequest, SkillsAreUsedWhenTheyAreReady)
{
    // Every skill may be used on an open map, whatever the account has.
    MapId open{};
    while (!ConstSealedDeckIsOpenMap(open))
        open = MapId{IdNumber(open) + 1};
    const auto skillOfType = [](bool isAttack)
    {
        uint32_t skill = 1;
        while ((ConstSkillGet(SkillId{skill}).type == 14) != isAttack || ConstSkillGet(SkillId{skill}).type == 0 ||
               ConstSkillGet(SkillId{skill}).type == 17)
            ++skill;
        return SkillId{skill};
    };
    const SkillId attack = skillOfType(true), spell = skillOfType(false);
    Receive(In::SkillBarLoad{.agent = OWN, .skills = {3, {attack, spell, {}}}, .isNew = 1});

    Enter(0, PlayerId(1), open);
    CharCliPlayerUseSkill(OWN, 0, OTHER, true);
    EXPECT_FALSE(IsAnythingSent());
    Enter(1, PlayerId(1), open);
    CharCliPlayerUseSkill(OWN, 2, OTHER, true);
    EXPECT_FALSE(IsAnythingSent()) << "the slot is empty";

    CharCliPlayerUseSkill(OWN, 0, OTHER, true);
    EXPECT_EQ(Sent<Out::AttackSkillUse>().target, OTHER);
    EXPECT_TRUE(CharCliSkillBarIsSlotPending(OWN, 0));
    CharCliPlayerUseSkill(OWN, 1, OTHER, false);
    EXPECT_EQ(Sent<Out::SkillUse>().skill, spell);

    Receive(In::SkillRechargeStart{.agent = OWN, .skill = spell, .seconds = 5});
    CharCliPlayerUseSkill(OWN, 1, OTHER, false);
    Enter(1);
    CharCliPlayerUseSkill(OWN, 0, OTHER, false);
    EXPECT_FALSE(IsAnythingSent()) << "the account of these tests has no chapter";
}

TEST_F(ChCliRequest, DealsNameQuantitiesOnlyWhenThereAreSome)
{
    const auto given = Items(2), wanted = Items(1);
    CharCliMerchantTransact({.kind = 1, .value = 2, .given = given, .gold = 3, .wanted = wanted});
    const auto plain = Sent<Out::MerchantDeal>();
    EXPECT_TRUE(std::ranges::equal(plain.given, given));
    EXPECT_EQ(plain.gold, 3u);

    const uint8_t one[] = {9}, two[] = {0, 0};
    CharCliMerchantTransact({.given = given, .wanted = wanted, .wantedQuantities = one});
    const auto counted = Sent<Out::MerchantDealInParts>();
    EXPECT_TRUE(std::ranges::equal(counted.givenQuantities, std::array{1, 1}));
    EXPECT_TRUE(std::ranges::equal(counted.wantedQuantities, one));

    // Nobody knows these items, so a stack of them has none: the short message means the same, unless others are counted.
    CharCliMerchantTransact({.given = given, .givenQuantities = two});
    Sent<Out::MerchantDeal>();
    CharCliMerchantTransact({.given = given, .givenQuantities = two, .wanted = wanted, .wantedQuantities = one});
    EXPECT_TRUE(std::ranges::equal(Sent<Out::MerchantDealInParts>().givenQuantities, two))
        << "they stay as they were given";
}

TEST_F(ChCliRequest, WhatIsTooMuchSendsNothing)
{
    Enter(0);
    CheckRecorder checks;
    const auto many = Items(17);
    CharCliMerchantTransact({.given = many});
    CharCliMerchantRequestQuote(1, true, 2, {}, 3, many);
    CharCliGuildAddService(1, 2, Numbers<uint32_t>(5));
    CharCliCompassSendDrawing(1, std::vector<CompassPoint>(17));
    CharCliStorePrefBlob(Numbers<uint8_t>(257));
    CharCliCommanderSetMode(OTHER, 3);
    CharCliSkillBarToggleSlot(OTHER, 8);
    CharCliHeroAdd(HeroId(38));
    CharCliHeroKick(HeroId(39));
    CharCliVoteStart(u"Ana", 6);
    CharCliWeaponSetSelect(4);
    CharCliPlayerUseSkill(OWN, 8, OTHER, false);
    EXPECT_EQ(checks.Take(), 12u);
    EXPECT_FALSE(IsAnythingSent());
}

TEST(ChCliHero, IsReadFromSeveralMessages)
{
    const MsgHero data{.hero = HeroId(3), .level = 9, .disabled = 1};
    EXPECT_EQ(CharReadHero(In::HeroDataAdd{.data = data}).appearance, 0u);
    const HeroData mercenary = CharReadHero(
        In::MercenaryDataAdd{.data = data, .appearance = 8, .components = {1, 2}, .colors = {3}, .name = u"Ana"});
    EXPECT_EQ(mercenary.hero, HeroId(3));
    EXPECT_EQ(mercenary.flags, HERO_IS_DISABLED);
    EXPECT_EQ(mercenary.components[1], 2u);
    EXPECT_EQ(mercenary.name, u"Ana");
    EXPECT_EQ(CharReadHero(In::MercenaryDataAdd{.data = data, .name = u"Ana"}).name, u"") << "it looks like itself";
    const HeroData offered = CharReadHero(In::HeroOffer::Entry{.hero = HeroId(11), .c = 13, .flag = 1});
    EXPECT_EQ(offered.level, 20u);
    EXPECT_EQ(offered.c, 13u);
    EXPECT_EQ(offered.flags, HERO_IS_MARKED);
}
