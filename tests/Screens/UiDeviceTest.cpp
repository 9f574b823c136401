#include "Ui/Screens/UiDevice.h"

#include <gtest/gtest.h>

TEST(UiDevice, ChoosesTheWantedModeOrThatOfTheDisplay)
{
    constexpr GrDisplayMode SMALL = {800, 600, 24, 60}, WIDE = {1920, 1080, 24, 60}, ABSENT = {1600, 1200, 24, 60};
    constexpr GrDisplayMode MODES[] = {SMALL, WIDE};
    struct Case
    {
        GrDisplayMode wanted, display;
        bool isSafe;
        GrDisplayMode answer;
    };
    for (const Case& test : {Case{SMALL, WIDE, false, SMALL},
                             {{1920, 1080, 24, 75}, WIDE, false, {1920, 1080, 24, 0}},
                             {ABSENT, WIDE, false, WIDE},
                             {ABSENT, ABSENT, false, {800, 600, 24, 0}},
                             {WIDE, WIDE, true, {800, 600, 24, 0}}})
        EXPECT_EQ(UiDeviceChooseMode(MODES, test.wanted, test.display, test.isSafe), test.answer);
}
