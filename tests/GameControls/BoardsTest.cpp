// All boards of tools/controls, as their users leave them.

#include "Support/Drawings.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace
{
class BoardsTest : public testing::Test
{
protected:
    const Drawings m_drawings{"controls"};
};

// All that there are, a part at a time.
class EachBoard : public BoardsTest, public testing::WithParamInterface<int>
{
};
constexpr int PARTS = 8;
INSTANTIATE_TEST_SUITE_P(Boards, EachBoard, testing::Range(0, PARTS));

bool IsChosen(const Color& c)
{
    return c.r == 128 && c.g == 128 && c.b == 255;
}
}

TEST_P(EachBoard, IsDrawnAsItsUserLeavesIt)
{
    m_drawings.DrawPart(GetParam(), PARTS);
}

TEST_F(BoardsTest, ShowTheDeedsOfTheirUsers)
{
    m_drawings.Draw("buttons-plain");
    const Picture used = m_drawings.Get("buttons-plain"), pressed = m_drawings.Get("buttons-plain-pressed");
    EXPECT_GT(used.Count(IsChosen), 1000);
    EXPECT_GT(pressed.Count(IsChosen), used.Count(IsChosen) + 400);
}

TEST_F(BoardsTest, AreThereInLargeTextAndWideLetters)
{
    m_drawings.Draw("texts", "-s 2 -l ja");
    EXPECT_GT(m_drawings.Get("texts").Count([](const Color& c) { return c.r > 200 && c.g > 200; }), 2000);
}

TEST_F(BoardsTest, FillBarsToTheirPart)
{
    constexpr int LENGTH = 176, FIRST = 18, NEXT = 192, HEIGHT = 42;     // of the bars in the uppermost row
    m_drawings.Draw("bars-status");
    const Picture bars = m_drawings.Get("bars-status");
    for (int i = 0; i < 5; ++i)
    {
        int filled = 0;
        for (int x = 0; x < LENGTH; ++x)
        {
            const Color c = bars.At(FIRST + i * NEXT + x, HEIGHT);
            filled += std::max({c.r, c.g, c.b}) > 60;
        }
        EXPECT_NEAR(filled, LENGTH * (10 + 9 * i) / 100, 3);
    }
}
