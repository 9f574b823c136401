// The host of the music plug-in, which the test plays by itself.
#include "Sound/SndInt.h"

#include "Platform/Os/OsReg.h"
#include "Support/Hearing.h"
#include "Support/TestRoot.h"
#include "Win/Library.h"

#include <gtest/gtest.h>

#include <array>

namespace
{
struct Composer
{
    bool isWilling = true;
    int started = 0;
    int stopped = 0;
    int destroyed = 0;
    std::array<uint32_t, 6> block = {};
} s_composer;

int Initialize()
{
    return 1;
}
void Destroy()
{
    ++s_composer.destroyed;
}
void SetLogging()
{
}
int Start(const uint32_t* block)
{
    std::copy_n(block, 6, s_composer.block.begin());
    s_composer.started += s_composer.isWilling;
    return s_composer.isWilling;
}
void Stop()
{
    ++s_composer.stopped;
}
int GetFormat(WAVEFORMATEX* format)
{
    *format = Pcm(2);
    return 1;
}
uint32_t GetData(void* room, uint32_t bytes)
{
    const uint32_t given = std::min(bytes, 1000u);     // little by little
    std::fill_n(static_cast<uint8_t*>(room), given, uint8_t(7));
    return given;
}
int32_t GetVolume()
{
    return -250;
}

const WinFunction FUNCTIONS[] = {{"RozudiziInitialize", reinterpret_cast<FARPROC>(Initialize)},
                                 {"RozudiziDestroy", reinterpret_cast<FARPROC>(Destroy)},
                                 {"RozudiziSetLogging", reinterpret_cast<FARPROC>(SetLogging)},
                                 {"RozudiziStart", reinterpret_cast<FARPROC>(Start)},
                                 {"RozudiziStop", reinterpret_cast<FARPROC>(Stop)},
                                 {"RozudiziGetFormat", reinterpret_cast<FARPROC>(GetFormat)},
                                 {"RozudiziGetData", reinterpret_cast<FARPROC>(GetData)},
                                 {"RozudiziGetVolume", reinterpret_cast<FARPROC>(GetVolume)}};

class MusicPlugin : public testing::Test
{
protected:
    ~MusicPlugin() override
    {
        SndMusicPluginUnload();
        WinProvideLibrary("ds_Kyrovan.dll", {});
    }

    static void SetFolder()
    {
        const HKEY key = OsRegCreateKey(HKEY_CURRENT_USER, u"Software\\TuneLink", KEY_ALL_ACCESS);
        OsRegSetString(key, u"MusicPath", u"C:\\Music");
        OsRegCloseKey(key);
    }

    TestRoot root;
};
}

TEST_F(MusicPlugin, IsLookedForAndLoaded)
{
    EXPECT_FALSE(SndMusicPluginLoad());
    EXPECT_EQ(SndGetMusicPluginState(), SndMusicPluginState::NONE);
    SetFolder();
    EXPECT_FALSE(SndMusicPluginLoad());
    EXPECT_EQ(SndGetMusicPluginState(), SndMusicPluginState::FOUND);
    for (size_t missing = 0; missing < std::size(FUNCTIONS); ++missing)
    {
        std::vector<WinFunction> rest(FUNCTIONS, std::end(FUNCTIONS));
        rest.erase(rest.begin() + static_cast<ptrdiff_t>(missing));
        WinProvideLibrary("ds_Kyrovan.dll", rest);
        EXPECT_FALSE(SndMusicPluginLoad()) << FUNCTIONS[missing].name;
    }
    WinProvideLibrary("ds_Kyrovan.dll", FUNCTIONS);
    EXPECT_TRUE(SndMusicPluginLoad());
    EXPECT_EQ(SndGetMusicPluginState(), SndMusicPluginState::LOADED);
}

TEST_F(MusicPlugin, PlaysOneStreamAtATime)
{
    SetFolder();
    WinProvideLibrary("ds_Kyrovan.dll", FUNCTIONS);
    ASSERT_TRUE(SndMusicPluginLoad());
    s_composer = {.isWilling = false};
    EXPECT_EQ(SndMusicPluginStart({1}), 0u);
    EXPECT_EQ(SndGetMusicPluginState(), SndMusicPluginState::LOADED);
    s_composer.isWilling = true;
    const uint32_t old = SndMusicPluginStart({1}), stream = SndMusicPluginStart({1});
    EXPECT_NE(old, stream);
    EXPECT_EQ(SndGetMusicPluginState(), SndMusicPluginState::PLAYING);

    std::array<uint8_t, 2500> room = {};
    WAVEFORMATEX format;
    EXPECT_EQ(SndMusicPluginGetData(old, room), 0u);
    EXPECT_FALSE(SndMusicPluginGetFormat(old, format));
    EXPECT_EQ(SndMusicPluginGetData(stream, room), 2500u);
    EXPECT_EQ(room.back(), 7);
    EXPECT_TRUE(SndMusicPluginGetFormat(stream, format));
    EXPECT_EQ(SndMusicPluginGetVolume(stream).hundredths, -250);
    SndMusicPluginStop(old);
    EXPECT_EQ(s_composer.stopped, 0);
    SndMusicPluginStop(stream);
    EXPECT_EQ(s_composer.stopped, 1);
    EXPECT_EQ(SndGetMusicPluginState(), SndMusicPluginState::LOADED);
    SndMusicPluginUnload();
    EXPECT_EQ(s_composer.destroyed, 1);
}
