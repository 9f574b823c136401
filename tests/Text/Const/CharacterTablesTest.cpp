// Skills, sealed decks, attributes, appearance and costumes.

#include "Support/CheckRecorder.h"
#include "Text/Const/ConstAttrib.h"
#include "Text/Const/ConstChar.h"
#include "Text/Const/ConstCostume.h"
#include "Text/Const/ConstSealedDeck.h"
#include "Text/Const/ConstSkill.h"
#include "Text/Const/ConstTitle.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <map>
#include <set>

TEST(ConstSkill, ScalesWithTheAttribute)
{
    const struct
    {
        uint32_t rank;
        int32_t at0;
        int32_t at15;
        int32_t value;
    } cases[] = {{0, 10, 30, 10},    {15, 10, 30, 30},           {8, 10, 30, 21}, {16, 10, 30, 31}, {15, 5, -10, 0},
                 {12, 82, 172, 154}, {15000000, 2, 22, 20000004}};
    for (const auto& c : cases)
        EXPECT_EQ(ConstSkillScaleByAttribute(c.rank, c.at0, c.at15), c.value) << "rank " << c.rank << " from " << c.at0;
}

namespace
{
// The first skills that fit.
template <typename Fits>
std::vector<SkillId> Skills(size_t count, Fits fits)
{
    std::vector<SkillId> skills;
    for (uint32_t id = 0; id < SKILL_COUNT && skills.size() < count; ++id)
        if (fits(ConstSkillGet(SkillId{id})))
            skills.push_back(SkillId{id});
    EXPECT_EQ(skills.size(), count) << "the tables have too few of them";
    skills.resize(count);
    return skills;
}
}

TEST(ConstSkill, TellsWhatCanNotStandTogetherOnABar)
{
    const auto plain =
        Skills(8, [](const ConstSkill& s) { return !s.flags && s.title == TITLE_NONE && s.templateClass == 1; });
    const auto elite = Skills(3, [](const ConstSkill& s) { return s.flags == SKILL_ELITE; });
    const auto three = Skills(5, [](const ConstSkill& s) { return (s.flags & SKILL_THREE_ON_BAR) != 0; });
    const SkillId repeatable = Skills(1, [](const ConstSkill& s) { return s.flags == SKILL_REPEATABLE; })[0];
    const SkillId weaver = Skills(1, [](const ConstSkill& s) { return s.title == TitleId{5}; })[0];
    const SkillId miller = Skills(1, [](const ConstSkill& s) { return s.title == TitleId{6}; })[0];
    // Without the title rule: of those that are limited to three, two follow one title.
    const auto same =
        Skills(2, [](const ConstSkill& s) { return (s.flags & SKILL_THREE_ON_BAR) && s.title == TitleId{5}; });

    const struct
    {
        const char* what;
        SkillId skill;
        uint32_t slot;
        SkillId bar[SKILL_BAR_SLOTS];
        uint32_t conflicts;
    } cases[] = {
        {"the same skill",
         plain[2],
         5,
         {plain[0], plain[1], plain[2], plain[3], plain[4], plain[2], plain[6], plain[7]},
         0x24},
        {"one that may repeat",
         repeatable,
         5,
         {plain[0], plain[1], repeatable, plain[3], plain[4], repeatable, plain[6], plain[7]},
         0},
        {"a second elite",
         elite[0],
         0,
         {plain[0], plain[1], plain[2], elite[1], plain[4], plain[5], plain[6], plain[7]},
         0x08},
        {"an elite in place of another",
         elite[0],
         3,
         {plain[0], plain[1], plain[2], elite[1], plain[4], plain[5], plain[6], plain[7]},
         0},
        {"rival titles",
         weaver,
         3,
         {plain[0], plain[1], plain[2], miller, plain[4], plain[5], plain[6], plain[7]},
         0x08},
        {"rival titles, the other way",
         miller,
         0,
         {plain[0], plain[1], plain[2], weaver, plain[4], plain[5], plain[6], plain[7]},
         0x08},
        {"empty slots",
         plain[0],
         0,
         {SKILL_NONE, SKILL_NONE, plain[1], SKILL_NONE, SKILL_NONE, plain[0], SKILL_NONE, SKILL_NONE},
         0x20},
    };
    for (const auto& c : cases)
        EXPECT_EQ(ConstSkillGetBarConflicts(c.skill, c.slot, c.bar), c.conflicts) << c.what;

    // From the last slot on, the third of those that may stand there three times, and each one after it.
    const SkillId crowded[SKILL_BAR_SLOTS] = {plain[0], same[0],  plain[2], plain[3],
                                              same[0],  plain[5], same[0],  same[0]};
    EXPECT_EQ(ConstSkillGetBarConflicts(same[1], 0, crowded), 0x12u);
}

// The drawings were made by another program after the same rules.
TEST(ConstSealedDeck, DrawsWhatTheServerDraws)
{
    const auto skills = [](std::initializer_list<uint32_t> numbers)
    {
        std::vector<SkillId> ids;
        for (const uint32_t number : numbers)
            ids.push_back(SkillId{number});
        return ids;
    };
    const auto pool = skills({1, 2, 3, 4, 5, 6, 7, 8, 9, 10});
    const auto forced1 = skills({20, 21, 22}), forced2 = skills({30, 31});
    const struct
    {
        std::span<const SkillId> pool, forced1, forced2;
        uint32_t seed;
        int32_t count;
        std::vector<SkillId> drawn;
    } cases[] = {
        {pool, forced1, {}, 12345, 5, skills({20, 6, 4, 2, 21})},
        {pool, forced1, forced2, 77, 4, skills({22, 30, 4, 8})},
        {pool, {}, {}, 2147483646, 12, skills({8, 10, 4, 3, 2, 7, 5, 1, 6, 9})},
        {pool, forced1, forced2, 9, -3, skills({20, 30})},
    };
    for (const auto& c : cases)
    {
        Array<SkillId> deck;
        ConstSealedDeckPick(deck, c.pool, c.forced1, c.forced2, c.seed, c.count);
        EXPECT_EQ(std::vector(deck.begin(), deck.end()), c.drawn) << "seed " << c.seed;
    }
}

TEST(ConstSealedDeck, BuildsDecksAndKnowsWhatIsInThem)
{
    constexpr uint32_t SEED = 20406;
    for (uint32_t number = 1; number <= 10; ++number)
    {
        const ProfessionId profession{number};
        Array<SkillId> deck;
        ConstSealedDeckBuild(deck, SEED, 20, profession, false);
        const size_t elites =
            std::ranges::count_if(deck, [](SkillId s) { return ConstSkillGet(s).flags & SKILL_ELITE; });
        EXPECT_EQ(elites, ConstSealedDeckGetEliteCount(20, profession));
        EXPECT_EQ(deck.Count(), elites + ConstSealedDeckGetRegularCount(20, profession)) << "profession " << number;
        EXPECT_EQ(std::set(deck.begin(), deck.end()).size(), deck.Count()) << "no skill comes twice";
        for (uint32_t id = 0; id < SKILL_COUNT; ++id)
        {
            const SkillId skill{id};
            const bool isElite = ConstSkillGet(skill).flags & SKILL_ELITE;
            ASSERT_EQ(ConstSealedDeckHasSkill(skill, SEED, profession, isElite),
                      std::ranges::find(deck, skill) != deck.end())
                << "profession " << number << ", skill " << id;
        }

        // A deck of one card must not take the whole pool because more cards are fixed.
        Array<SkillId> tiny;
        ConstSealedDeckBuild(tiny, SEED, 1, profession, true);
        EXPECT_LE(tiny.Count(), 4u) << "profession " << number;
    }

    Array<SkillId> all;
    ConstSealedDeckBuild(all, SEED, 12, SEALED_DECK_ALL, false);
    EXPECT_EQ(all.Count(), 10 * 12 + 2u);
    EXPECT_EQ(all.Last(), SkillId{2});
    Array<SkillId> none;
    ConstSealedDeckBuild(none, 0, 20, SEALED_DECK_ALL, false);
    EXPECT_TRUE(none.IsEmpty());
    EXPECT_TRUE(ConstSealedDeckHasSkill(SkillId{2854}, 0, ProfessionId{3}, false));
}

TEST(ConstAttrib, ListsTheAttributesOfAProfession)
{
    const std::map<uint32_t, std::vector<uint32_t>> expected = {
        {0, {}}, {1, {20, 21, 17, 19, 18}}, {11, {27, 26, 28, 45, 46, 47, 48, 49, 50}}, {12, {}}};
    for (const auto& [number, attributes] : expected)
    {
        const ProfessionId profession{number};
        std::vector<uint32_t> listed;
        uint32_t cursor = 0;
        for (AttributeId a; (a = ConstAttribNextOfProfession(profession, cursor)) != ATTRIB_NONE;)
            listed.push_back(IdNumber(a));
        EXPECT_EQ(listed, attributes) << "profession " << number;
        EXPECT_EQ(ConstAttribNextOfProfession(profession, cursor), ATTRIB_NONE);
    }
}

TEST(ConstChar, StoredLooksAreFoundAgain)
{
    constexpr uint32_t TOTALS_1[] = {24, 27, 24, 28, 30, 30, 7, 7, 16, 16};
    constexpr uint32_t TOTALS_2[][10] = {{26, 27, 28, 27, 25, 27, 8, 9, 11, 12},
                                         {29, 29, 26, 32, 29, 28, 10, 10, 13, 11}};
    constexpr uint32_t TOTALS_7[] = {22, 21, 20, 20, 18, 22, 6, 7, 8, 8};
    for (uint32_t number = 1; number <= 10; ++number)
    {
        const ProfessionId p{number};
        EXPECT_EQ(ConstCharCountHairColors(p), TOTALS_1[number - 1]) << "profession " << number;
        EXPECT_EQ(ConstCharCountSkinColors(p), TOTALS_7[number - 1]) << "profession " << number;
        for (uint32_t sex = 0; sex < 2; ++sex)
        {
            EXPECT_EQ(ConstCharCountHairStyles(p, sex), TOTALS_2[sex][number - 1])
                << "profession " << number << ", sex " << sex;
            // Each choice has a stored value that shows the same: itself, or one of a lower set that shares it.
            for (uint32_t set = 0; set < BODY_SETS; ++set)
                for (uint32_t choice = 0; choice < ConstCharGetAppearanceRange(2, set, p, sex); ++choice)
                {
                    const uint32_t stored = ConstCharMapHairStyle(choice, set, p, sex);
                    const AppearanceChoice found = ConstCharSplitHairStyle(stored, p, sex);
                    ASSERT_TRUE(found.set && *found.set <= set) << "profession " << number << ", choice " << choice;
                    ASSERT_EQ(ConstCharMapHairStyle(found.choice, *found.set, p, sex), stored);
                }
        }
    }

    using Choice = AppearanceChoice;
    EXPECT_EQ(ConstCharMapHairColor(3, 1, ProfessionId{2}), 0u);
    EXPECT_EQ(ConstCharSplitHairColor(0, ProfessionId{2}), (Choice{0, 0})) << "shared values belong to the lowest set";
    EXPECT_EQ(ConstCharSplitHairColor(9, ProfessionId{2}), (Choice{6, 1}));
    EXPECT_EQ(ConstCharSplitSkinColor(6, ProfessionId{5}), (Choice{0, 1}));
    EXPECT_EQ(ConstCharMapSkinColor(7, 2, ProfessionId{5}), 6u);
    EXPECT_EQ(ConstCharSplitHairColor(4, ProfessionId{7}), (Choice{4, 1}));
    EXPECT_EQ(ConstCharSplitHairColor(40, ProfessionId{1}), (Choice{0, 0}));
    EXPECT_EQ(ConstCharSplitHairColor(31, ProfessionId{1}), (Choice{31, std::nullopt}));
}

TEST(ConstCostume, FindsTheCostumeOfAModel)
{
    for (uint32_t slot = 0; slot < COSTUME_SLOTS; ++slot)
    {
        for (uint32_t costume = 1; costume < COSTUME_COUNT; ++costume)
            EXPECT_EQ(ConstCostumeFind(ConstCostumeGetFile(costume, 0, slot), slot), costume);
        for (uint32_t costume = 1; costume < HEAD_COSTUME_COUNT; ++costume)
            EXPECT_EQ(ConstHeadCostumeFind(ConstHeadCostumeGetFile(costume, slot), slot), costume);
    }
    EXPECT_EQ(ConstCostumeFind(1, 0), 0u);
}
