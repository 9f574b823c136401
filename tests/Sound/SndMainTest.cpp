#include "DeviceRecorder.h"
#include "SoundSystem.h"

#include "Base/rtl/Random.h"

#include "Support/CheckRecorder.h"

#include <gtest/gtest.h>

#include <numbers>

TEST(SndMain, ChoosesTheSameDeviceAtEachStart)
{
    const struct
    {
        MainSoundDevice setting;
        SndDevice& plain;
        SndDevice& hardware;     // once the player wants hardware
    } CASES[] = {
        {MainSoundDevice::AUTOMATIC, g_sndFModDevice, g_sndDsDevice},
        {MainSoundDevice::FMOD, g_sndFModDevice, g_sndFModDevice},
        {MainSoundDevice::DIRECT_SOUND, g_sndDsDevice, g_sndDsDevice},
        {MainSoundDevice::MUTE, g_sndMuteDevice, g_sndMuteDevice},
    };
    for (const auto& c : CASES)
    {
        const SoundSystem system(c.setting);
        EXPECT_TRUE(SndIsDevice(c.plain)) << static_cast<uint32_t>(c.setting);
        SndSetHardware3d(true);
        EXPECT_TRUE(SndIsDevice(c.hardware)) << static_cast<uint32_t>(c.setting);
        SndSetHardware3d(false);
        EXPECT_TRUE(SndIsDevice(c.plain)) << static_cast<uint32_t>(c.setting);
    }
    const SoundSystem silent(MainSoundDevice::NONE);
    EXPECT_TRUE(SndIsOff());
    SndSetHardware3d(true);
    EXPECT_TRUE(SndIsOff());
    SndSetHardware3d(false);
}

// Callers need not know.
TEST(SndMain, TakesAllCallsWhileItIsOff)
{
    const SoundSystem system(MainSoundDevice::NONE);
    const Owned<HSound> sound(SndPlay(u"any", SND_LOOP));
    EXPECT_TRUE(sound);
    EXPECT_FALSE(SndIsActive(sound.get()));
    EXPECT_FALSE(SndPlay(u"any", SND_FORGET));
    SndSetVolume(sound.get(), 1);
    SndClose(sound.get());
    SndStopAll(100);
    SndUpdate();
}

TEST(SndMain, BeginsToPlayOnceThereIsAnOutput)
{
    constexpr int FRAMES = 30, FRAME_MS = 200;
    const struct
    {
        SoundCall call;
        MainSoundDevice setting;
        SndDevice& device;
    } CASES[] = {{SoundCall::INIT, MainSoundDevice::FMOD, g_sndFModDevice},
                 {SoundCall::OPEN_DEVICE, MainSoundDevice::DIRECT_SOUND, g_sndDsDevice}};
    for (const auto& c : CASES)
    {
        SoundFailNext(c.call, -1, 1000);
        SoundSystem system(c.setting);
        for (int i = 0; i < FRAMES; ++i)
            system.Step(FRAME_MS);
        EXPECT_TRUE(SndIsDevice(g_sndMuteDevice));
        SoundFailNothing();
        for (int i = 0; i < FRAMES; ++i)
            system.Step(FRAME_MS);
        EXPECT_TRUE(SndIsDevice(c.device));
    }
}

TEST(SndMain, TurnsOffWhenTheDeviceFails)
{
    DeviceRecorder device;
    const SoundSystem system(MainSoundDevice::MUTE);
    SndSetDevice(&device);
    SndUpdate();
    EXPECT_FALSE(SndIsOff());
    device.hasFailed = true;
    SndUpdate();
    EXPECT_TRUE(SndIsOff());
}

TEST(SndMain, StartsAnewWhenItsOutputIsGoneOrBack)
{
    constexpr int FRAMES = 20, FRAME_MS = 200;
    for (const bool isGone : {true, false})
    {
        DeviceRecorder device;
        SoundSystem system(MainSoundDevice::MUTE);
        SndSetDevice(&device);
        device.mustReinit = true;
        device.hasFailed = isGone;
        SndUpdate();
        EXPECT_TRUE(SndIsDevice(device)) << "not again at once";
        for (int i = 0; i < FRAMES; ++i)
            system.Step(FRAME_MS);
        EXPECT_TRUE(SndIsDevice(g_sndMuteDevice));
    }
}

// Recordings compare what the game drew: it must not depend on the sound that somebody has.
TEST(SndMain, DrawsOneNumberOfTheGame)
{
    uint32_t next[2];
    for (int i = 0; i < 2; ++i)
    {
        RandomSeed(1, 2);
        SndSetDeviceSetting(i == 0 ? MainSoundDevice::NONE : MainSoundDevice::MUTE);
        SndSetWindow(reinterpret_cast<HWND>(uintptr_t{1}));
        SndThreadUseNone(true);
        SndInit(0);
        for (int frame = 0; frame < 10; ++frame)
            SndUpdate();
        next[i] = RandomNext();
        SndShutdown();
    }
    EXPECT_EQ(next[0], next[1]);
    RandomSeed(1, 2);
    RandomNext();
    EXPECT_EQ(RandomNext(), next[0]);
}

TEST(SndMain, KeepsItsOptions)
{
    const SoundSystem system(MainSoundDevice::MUTE);
    for (const auto& [asked, answer] : {std::pair(7, 4), {4, 4}, {-3, 0}, {0, 0}, {3, 3}})
    {
        SndSetQuality(asked);
        EXPECT_EQ(SndGetQuality(), answer);
    }
    SndSetReverbEnabled(true);
    EXPECT_TRUE(SndGetReverbEnabled());
    SndSetHardware3d(false);
    EXPECT_FALSE(SndGetReverbEnabled()) << "the processor's mixer has none";

    for (const auto& [asked, answer] : {std::pair(0.5f, 0.5f), {1.5f, 1.0f}, {-1.0f, 0.0f}, {0.005f, 0.0f}})
    {
        SndSetCategoryVolume(SndVolume::DIALOG, asked);
        EXPECT_NEAR(SndGetCategoryVolume(SndVolume::DIALOG), answer, 0.001f);
    }
    SndResetOptions();
    EXPECT_NEAR(SndGetCategoryVolume(SndVolume::DIALOG), 0.75f, 0.001f);
    EXPECT_EQ(SndGetQuality(), 2);

    CheckRecorder checks;
    SndSetCategoryVolume(SndVolume::COUNT, 1);
    SndFadeCategoryVolume(SndVolume::MUSIC, 100, 1.1f);
    SndSet3dParams(11, 1, 1, 1);
    EXPECT_EQ(checks.Take(), 3u);
}

// The clock wraps during this fade. A frame that takes seconds lengthens it.
TEST(SndMain, FadesVolumes)
{
    SoundSystem system(MainSoundDevice::MUTE);
    system.Step(50);
    const auto volume = []
    {
        return SndAttenuationToVolume(SndGetCategoryAttenuation(SndVolume::MUSIC)) /
               SndGetCategoryVolume(SndVolume::MUSIC);
    };
    ASSERT_NEAR(volume(), 1, 0.001f);
    SndFadeCategoryVolume(SndVolume::MUSIC, 1000, 0.2f);
    system.Step(200);
    system.Step(5000);     // counts as 200, too
    EXPECT_NEAR(volume(), 1 - 0.8f * 0.4f, 0.01f);
    for (int i = 0; i < 5; ++i)
        system.Step(200);
    EXPECT_NEAR(volume(), 0.2f, 0.001f);
    SndFadeCategoryVolume(SndVolume::MUSIC, 0, 1);
    system.Step(50);
    EXPECT_NEAR(volume(), 1, 0.001f);
}

TEST(SndMain, TellsTheDeviceOfRealMovesOnly)
{
    DeviceRecorder device;
    SoundSystem system(MainSoundDevice::MUTE);
    SndSetDevice(&device);
    const auto facing = [](float degrees)
    {
        const float angle = degrees * std::numbers::pi_v<float> / 180;
        return Vec3{std::sin(angle), std::cos(angle), 0};
    };
    const struct
    {
        Vec3 position;
        float degrees;
        bool isSent;
    } CASES[] = {
        {{20, 0, 0}, 0, false},  {{0, 0, 0}, 10, false},
        {{0, 0, 0}, 15, true},   {{0, 0, 0}, 195, true},     // about-turn: left and right change sides
        {{30, 0, 0}, 195, true},
    };
    Vec3 position = {0, 0, 0}, forward = {0, 1, 0};
    for (const auto& c : CASES)
    {
        SndSetListener(c.position, facing(c.degrees));
        system.Step(100);
        if (c.isSent)
        {
            position = c.position;
            forward = facing(c.degrees);
        }
        EXPECT_EQ(device.position, position) << c.degrees;
        EXPECT_EQ(device.forward, forward) << c.degrees;
    }
}
