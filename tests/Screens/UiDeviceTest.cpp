#include "Ui/Screens/UiDevice.h"

#include "GameControls/PlayFixture.h"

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

struct UiDeviceChosen : SkinsTest
{
};

// Also when it is the size that stands there as long as nobody has chosen one.
TEST_F(UiDeviceChosen, StaysTheNextTime)
{
    constexpr GrDisplayMode WIDE = {1920, 1080, 24, 60};
    EXPECT_EQ(UiDeviceGetWantedMode(WIDE), WIDE);
    PrStoreNumber(PR_NUMBER_REFRESH, 144, PrSave::NO);
    EXPECT_EQ(UiDeviceGetWantedMode(WIDE), (GrDisplayMode{1920, 1080, 24, 144}));
    PrStoreNumber(PR_NUMBER_REFRESH, 0, PrSave::NO);
    PrStoreFlag(PR_FLAG_SCREEN_SIZE_CHOSEN, 1, PrSave::NO);
    EXPECT_EQ(UiDeviceGetWantedMode(WIDE), (GrDisplayMode{1024, 768, 24, 0}));
}

TEST_F(UiDeviceChosen, IsAWindowThatOneCanSee)
{
    const GrDisplayMode usual = UiDeviceGetStoredWindow();
    const auto leave = [](uint32_t width, uint32_t height)
    {
        PrStoreNumber(PR_NUMBER_WINDOW_WIDTH, width, PrSave::NO);
        PrStoreNumber(PR_NUMBER_WINDOW_HEIGHT, height, PrSave::NO);
        return UiDeviceGetStoredWindow();
    };
    EXPECT_EQ(leave(900, 500), (GrDisplayMode{900, 500}));
    EXPECT_EQ(leave(0, 0), usual);
    EXPECT_EQ(leave(900, 0), usual);
}

using UiDeviceDriver = PlayTest;

TEST_F(UiDeviceDriver, MayHaveALongNumber)
{
    constexpr uint32_t KNOWN_VENDOR = 0x8086;
    for (const auto& [setting, value] : {std::pair{GR_SET_ADAPTER_16, 0x41333630u}, {GR_SET_ADAPTER_17, KNOWN_VENDOR}})
        m_device.layer.Callbacks()->deviceSetSetting(
            GrDeviceGetDefaultId(), static_cast<uint32_t>(GrDeviceGetSettingBank(nullptr)), setting, value, false);
    EXPECT_TRUE(UiDeviceCheckDriver(nullptr));
    EXPECT_EQ(PrGetNumber(PR_NUMBER_LAST_DEVICE), 0x3630u);
}
