#include "Ui/Screens/Character/UiCardPath.h"

#include <gtest/gtest.h>

#include <cmath>

namespace
{
constexpr UiCardSelectParams STRIP{.positions = 8};

UiCardRow MakeRow(size_t cards)
{
    UiCardRow row(STRIP);
    row.cards.assign(cards, UiCardMotion{UI_CARD_ENABLED});
    return row;
}
void Rest(UiCardRow& row, std::optional<float> mouse = {})
{
    for (int i = 0; i < 600; ++i)
    {
        row.Deal(0.02f);
        row.Scroll(0.02f, mouse);
    }
}
}

TEST(UiCardPath, CurvesAwayFromTheViewerAndBack)
{
    const UiCardPath path(STRIP, 4.0f);
    EXPECT_LT(path.At(0).position.x, -1.1f);
    EXPECT_GT(path.At(1).position.x, 1.1f);
    EXPECT_NEAR(path.At(0.5f).position.x, 0, 1e-4f);
    EXPECT_GT(path.At(0.5f).position.z, path.At(0.1f).position.z);
    for (float way = 0; way < 1; way += 0.01f)
        EXPECT_LT(std::abs(path.At(way + 0.01f).position.x - path.At(way).position.x), 0.06f) << way;
}

TEST(UiCardRow, DealsOneAfterTheOtherAndOnlyOnce)
{
    UiCardRow row = MakeRow(5);
    EXPECT_EQ(row.Deal(0.1f) + row.Deal(0.1f), 0u);     // the first frames may last long
    uint32_t dealt = 0;
    float seconds = 0;
    while (dealt < 5 && seconds < 10)
    {
        const uint32_t taken = row.Deal(0.05f);
        EXPECT_LE(taken, 1u);
        dealt += taken;
        seconds += 0.05f;
    }
    EXPECT_NEAR(seconds, 0.55f, 0.1f);
    Rest(row);
    EXPECT_NEAR(row.cards[4].deal.current, 1, 1e-3f);
    row.RestartDeal();
    EXPECT_EQ(row.cards[0].deal.current, 0);
}

TEST(UiCardRow, ScrollsWithinItsEnds)
{
    UiCardRow few = MakeRow(6);
    Rest(few, 0.99f);
    EXPECT_NEAR(few.Way(0), 0.5f - 2.5f / 7, 1e-5f);     // all have room, so nothing moves

    UiCardRow many = MakeRow(20);
    Rest(many, 0.99f);
    EXPECT_GT(many.Way(19), 0.5f);
    EXPECT_LT(many.Way(19), 1);
    Rest(many, -0.99f);
    EXPECT_GT(many.Way(0), 0);
    EXPECT_LT(many.Way(0), 0.5f);

    many.chosen = 12;
    many.ScrollToChosen();
    Rest(many);
    EXPECT_TRUE(many.IsOnPath(12));
}

TEST(UiCardRow, FindsTheNextCardThatCanBeChosen)
{
    UiCardRow row = MakeRow(4);
    row.cards[2].flags = 0;
    struct
    {
        int32_t chosen;
        int32_t next, previous;
    } const cases[] = {{-1, 0, 3}, {0, 1, 3}, {1, 3, 0}, {3, 0, 1}, {9, 3, 0}};     // 9: of a longer list before
    for (const auto& c : cases)
    {
        row.chosen = c.chosen;
        EXPECT_EQ(row.FindNext(true), c.next) << c.chosen;
        EXPECT_EQ(row.FindNext(false), c.previous) << c.chosen;
    }
    for (UiCardMotion& card : row.cards)
        card.flags = 0;
    EXPECT_EQ(row.FindNext(true), -1);
    row.cards.clear();
    EXPECT_EQ(row.FindNext(true), -1);
}

TEST(UiCardRow, MeetsEachCardWhereItIsSeen)
{
    UiCardRow row = MakeRow(5);
    Rest(row);
    const UiCardPath path(STRIP, 4.0f);
    const Vec3 eye = {0, 0, UiCardPath::EYE};
    for (uint32_t card = 0; card < 5; ++card)
    {
        const Vec3 middle = path.At(row.Way(card)).position;
        EXPECT_EQ(row.Pick(path, eye, Vec3Normalize(middle - eye)), static_cast<int32_t>(card));
        EXPECT_EQ(row.Pick(path, eye, Vec3Normalize(middle + Vec3{0, 0.5f, 0} - eye)), -1);
    }
}
