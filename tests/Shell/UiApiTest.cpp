#include "Ui/Shell/UiApi.h"

#include "GameControls/WindowFixture.h"
#include "Sound/SoundSystem.h"

using UiSoundTest = WindowTest;

TEST(UiUrl, OnlyWebPagesAreOpened)
{
    for (const char* page : {"http://a", "HTTPS://example.org/?file:///x"})
        EXPECT_TRUE(UiUrlIsWebPage(page)) << page;
    for (const char* other : {"", "http://", "/bin/sh", "C:\\Windows\\cmd.exe", "file:///etc/passwd", "httpx://a",
                              " http://a", "javascript:http://a", "ftp://a", "example.org"})
        EXPECT_FALSE(UiUrlIsWebPage(other)) << other;
}

// Only twice in the same moment it isn't, and a clock that was set since then shows another one.
TEST_F(UiSoundTest, IsHeardAgainWhateverTheClockShows)
{
    SoundSystem sounds(MainSoundDevice::MUTE);
    const auto count = [] { return SndGetStat(SndStat::SOUNDS) + SndGetStat(SndStat::SCRIPTS); };
    constexpr uint32_t MONTH = 30u * 24 * 60 * 60 * 1000;
    for (const uint32_t passed : {0u, 100u, MONTH, 0u - 1000})
    {
        SndStopAll();
        ASSERT_TRUE(sounds.Until([&] { return count() == 0; }));
        sounds.Step(1000);
        TimeAdvance(passed);
        UiPlaySound(UI_SOUND_CHOSEN);
        EXPECT_TRUE(sounds.Until([&] { return count() > 0; })) << passed;
    }
}
