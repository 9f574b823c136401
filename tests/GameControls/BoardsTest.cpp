// All boards of tools/controls, as their users leave them.

#include "Support/Picture.h"
#include "Support/TestRoot.h"

#include <gtest/gtest.h>

#include <cstdlib>

namespace
{
class BoardsTest : public testing::Test
{
protected:
    // In a folder of their own. They need no display.
    std::filesystem::path Draw(const std::string& options, const std::string& boards = "") const
    {
        const auto programs = std::filesystem::read_symlink("/proc/self/exe").parent_path();
        // Libraries of the host keep some memory to their end.
        const std::string command = "env -u DISPLAY LP_NUM_THREADS=0 ASAN_OPTIONS=detect_leaks=0 LC_ALL=C.UTF-8 " +
                                    (programs / "controls").string() + " " + options + " " + (m_root / "").string() +
                                    " " + boards;
        EXPECT_EQ(std::system(command.c_str()), 0);
        return m_root / "";
    }

    TestRoot m_root;
};

bool IsChosen(const Color& c)
{
    return c.r == 128 && c.g == 128 && c.b == 255;
}
}

TEST_F(BoardsTest, ShowTheDeedsOfTheirUsers)
{
    const auto folder = Draw("");
    const Picture used(folder / "buttons-plain.ppm"), pressed(folder / "buttons-plain-pressed.ppm");
    EXPECT_GT(used.Count(IsChosen), 1000);
    EXPECT_GT(pressed.Count(IsChosen), used.Count(IsChosen) + 400);
}

TEST_F(BoardsTest, AreThereInLargeTextAndWideLetters)
{
    const auto folder = Draw("-s 2 -l ja", "texts");
    EXPECT_GT(Picture(folder / "texts.ppm").Count([](const Color& c) { return c.r > 200 && c.g > 200; }), 2000);
}

TEST_F(BoardsTest, FillBarsToTheirPart)
{
    constexpr int LENGTH = 176, FIRST = 18, NEXT = 192, HEIGHT = 42;     // of the bars in the uppermost row
    const Picture bars(Draw("", "bars-status") / "bars-status.ppm");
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
