#include "Client/Character/ChCliInt.h"
#include "Client/ClientRun.h"
#include "Text/Const/ConstAttrib.h"

namespace
{
constexpr AgentId HERO{60};

// An attribute of a profession that anybody can raise, or one that only the profession itself can.
AttributeId Attribute(uint32_t profession, bool isPrimary, uint32_t nth = 0)
{
    uint32_t cursor = 0;
    for (AttributeId attribute;
         (attribute = ConstAttribNextOfProfession(ProfessionId{profession}, cursor)) != ATTRIB_NONE;)
        if (ConstAttribIsPrimary(attribute) == isPrimary && nth-- == 0)
            return attribute;
    ADD_FAILURE() << "no such attribute";
    return {};
}

class ChCliAttrib : public ClientRun
{
protected:
    ChCliAttrib()
    {
        Receive(In::AttributePoints{.agent = HERO, .freePoints = 50, .totalPoints = 200});
        SetProfessions(1, 2);
        Events();
    }
    void SetProfessions(uint32_t primary, uint32_t secondary)
    {
        Receive(
            In::ProfessionSet{.agent = HERO, .primary = ProfessionId{primary}, .secondary = ProfessionId{secondary}});
    }
    void SetRank(AttributeId attribute, uint32_t rank)
    {
        Receive(In::AttributeRank{.agent = HERO, .attribute = attribute, .rank = rank, .effectiveRank = rank + 1});
    }
    void Confirm(uint32_t change) { Receive(In::AttributeChangeDone{.agent = HERO, .change = change}); }
    static const AttribEntry& Get(AttributeId attribute) { return *CharCliAttribGet(HERO, attribute); }
    static bool Has(AttributeId attribute)
    {
        const auto entries = CharCliAttribEnum(HERO);
        return std::ranges::find(entries, attribute, &AttribEntry::attribute) != entries.end();
    }

    const AttributeId m_main = Attribute(1, true), m_first = Attribute(1, false), m_other = Attribute(2, false),
                      m_otherMain = Attribute(2, true);
};
}

TEST_F(ChCliAttrib, CostsFollowTheRank)
{
    const int32_t cases[][3] = {{0, 0, 1}, {1, 1, 2}, {7, 7, 9}, {8, 9, 11}, {11, 16, 20}, {12, 20, -1}, {200, 20, -1}};
    for (const auto& [rank, refund, cost] : cases)
    {
        SetRank(m_first, static_cast<uint32_t>(rank));
        EXPECT_EQ(Get(m_first).refund, refund) << "rank " << rank;
        EXPECT_EQ(Get(m_first).cost, cost) << "rank " << rank;
    }
    SetRank(m_otherMain, 3);
    EXPECT_EQ(Get(m_otherMain).cost, -1) << "only for who has it as the first profession";
}

TEST_F(ChCliAttrib, ProfessionsBringTheirAttributes)
{
    EXPECT_TRUE(Has(m_main) && Has(m_first) && Has(m_other));
    EXPECT_FALSE(Has(m_otherMain));
    SetRank(m_other, 4);
    SetProfessions(1, 3);
    EXPECT_TRUE(Has(m_other)) << "it has a rank";
    EXPECT_EQ(Get(m_other).cost, -1);
    EXPECT_FALSE(Has(Attribute(2, false, 1)));
    EXPECT_TRUE(Has(Attribute(3, false)));
    EXPECT_EQ(CharCliAgentGetSecondary(HERO), ProfessionId{3});
    EXPECT_EQ(CharCliAgentGetPrimary(AgentId(61)), PROFESSION_UNKNOWN);

    const auto entries = CharCliAttribEnum(HERO);
    EXPECT_TRUE(std::ranges::is_sorted(entries, {}, &AttribEntry::attribute));
}

// The account of these tests may play no chapter, so the own character has no attributes without a rank.
TEST_F(ChCliAttrib, TheOwnCharacterHasThoseOfItsChapters)
{
    Enter(0);
    Receive(In::ChapterMasks{});
    Receive(In::PlayerJoin{.player = PlayerId(1), .agent = HERO});
    SetRank(m_first, 2);
    EXPECT_TRUE(Has(m_first));
    EXPECT_FALSE(Has(m_main));
}

TEST_F(ChCliAttrib, ChangesAreDoneAheadOfTheServer)
{
    SetRank(m_first, 7);
    Events();
    CharCliAttribIncrease(HERO, m_first);
    EXPECT_EQ(Events(), "FreePointsChanged AttributeChanged");
    EXPECT_EQ(Sent<Out::AttributeRaise>().change, 0u);
    CharCliAttribDecrease(HERO, m_first);
    CharCliAttribDecrease(HERO, m_first);
    EXPECT_EQ(Sent<Out::AttributeLower>().change, 1u);
    EXPECT_EQ(Sent<Out::AttributeLower>().change, 2u);
    EXPECT_EQ(Get(m_first).rank, 6);
    EXPECT_EQ(Get(m_first).effectiveRank, 7);
    EXPECT_EQ(CharCliAttribGetFreePoints(HERO), 50 - 9 + 9 + 7);

    // The server's rank comes with what is still under way.
    SetRank(m_first, 8);
    EXPECT_EQ(Get(m_first).rank, 7);
    Receive(In::AttributeFreePoints{.agent = HERO, .points = 10});
    EXPECT_EQ(CharCliAttribGetFreePoints(HERO), 10 - 9 + 9 + 7);
    EXPECT_EQ(Events<FreePointsChanged>().back().points, 10u) << "as received";

    // Each confirmation takes back its own change, whatever the order.
    Confirm(1);
    EXPECT_EQ(Get(m_first).rank, 8);
    Confirm(7);
    Confirm(0);
    Confirm(2);
    EXPECT_EQ(Get(m_first).rank, 8);
    EXPECT_EQ(CharCliAttribGetFreePoints(HERO), 10);

    CharCliAttribDecrease(HERO, m_first);
    EXPECT_EQ(Sent<Out::AttributeLower>().change, 2u) << "the number that was freed last";
}

TEST_F(ChCliAttrib, WhatCantBeIsntSent)
{
    Receive(In::AttributeFreePoints{.agent = HERO, .points = 8});
    SetRank(m_first, 7);
    CharCliAttribIncrease(HERO, m_first);     // costs 9
    SetRank(m_first, 12);
    CharCliAttribIncrease(HERO, m_first);
    CharCliAttribDecrease(HERO, m_other);     // has no rank
    CharCliAttribIncrease(HERO, m_otherMain);
    CharCliAttribIncrease(AgentId(61), m_first);
    EXPECT_FALSE(IsAnythingSent());
}

TEST_F(ChCliAttrib, PointsNeverGoBelowNothing)
{
    SetRank(m_first, 7);
    CharCliAttribIncrease(HERO, m_first);
    Receive(In::AttributeFreePoints{.agent = HERO, .points = 4});
    EXPECT_EQ(CharCliAttribGetFreePoints(HERO), 0);
    Confirm(0);
    EXPECT_EQ(CharCliAttribGetFreePoints(HERO), 4) << "it gives back what it took";
}

TEST_F(ChCliAttrib, AllRanksComeAtOnce)
{
    CharCliAttribIncrease(HERO, m_first);
    Events();
    Receive(In::AttributeRanks{.agent = HERO, .lists = {7, {IdNumber(m_other), IdNumber(m_first), 3, 5, 4, 6, 99}}});
    EXPECT_EQ(Get(m_first).rank, 5);
    EXPECT_EQ(Get(m_first).effectiveRank, 6);
    EXPECT_EQ(Get(m_other).effectiveRank, 4);
    EXPECT_EQ(CharCliAttribGetFreePoints(HERO), 50);
    EXPECT_TRUE(Has(m_main));

    const std::vector<AttributeId> attributes{m_first, m_other};
    const std::vector<uint32_t> ranks{3, 4};
    CharCliAttribSetAll(HERO, attributes, ranks);
    Sent<Out::AttributeRaise>();
    const auto sent = Sent<Out::AttributeSetAll>();
    EXPECT_TRUE(std::ranges::equal(sent.attributes, attributes));
    EXPECT_TRUE(std::ranges::equal(sent.ranks, ranks));
}

// After a change of the second profession, in which points were.
TEST_F(ChCliAttrib, WhoeverListsThemHearsWhichHaveGone)
{
    SetRank(m_other, 4);
    SetProfessions(1, 3);
    Events<AttributeGone>();
    Receive(In::AttributeRanks{.agent = HERO, .lists = {3, {IdNumber(m_first), 5, 5}}});
    const std::vector<AttributeGone> gone = Events<AttributeGone>();
    ASSERT_EQ(gone.size(), 1u);
    EXPECT_EQ(gone[0].attribute, m_other);
    EXPECT_FALSE(Has(m_other));
}

TEST_F(ChCliAttrib, WhatDoesntFitChangesNothing)
{
    const AgentId nobody{61};
    Receive(In::AttributePoints{.agent = HERO, .freePoints = 1});
    Receive(In::AttributePoints{.agent = AgentId(0xFFFFFFFF)});
    Receive(In::AttributeFreePoints{.agent = nobody});
    Receive(In::AttributeTotalPoints{.agent = nobody});
    Receive(In::AttributeRank{.agent = nobody});
    Receive(In::AttributeRank{.agent = HERO, .attribute = ATTRIB_NONE});
    Receive(In::AttributeRanks{.agent = HERO, .lists = {3, {ATTRIB_COUNT, 1, 1}}});
    Receive(In::AttributeRanks{.agent = HERO, .lists = {3, {IdNumber(m_first), 0xFFFFFFFF, 1}}});
    Receive(In::ProfessionSet{.agent = HERO, .primary = ProfessionId{12}});
    Receive(In::ProfessionSecondaryBits{.agent = nobody, .bits = 2});
    Confirm(0);
    EXPECT_EQ(Events(), "");
    EXPECT_EQ(CharCliAttribGetFreePoints(HERO), 50);
    Receive(In::ProfessionSecondaryBits{.agent = HERO, .bits = 6});
    SetProfessions(2, 1);
    EXPECT_EQ(CharCliAgentGetSecondaryBits(HERO), 6u) << "they stay";
}
