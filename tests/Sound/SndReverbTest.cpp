#include "DeviceRecorder.h"
#include "SoundSystem.h"

#include "Support/TestRoot.h"

#include <gtest/gtest.h>

namespace
{
constexpr const char* PRESETS = "[near]\nRoomEffect = -1000\nDecayTime = 2.1\nReverbPan = 0.5, 0.25, -0.5\n"
                                "[far]\nRoomEffect = -3000\nDecayTime = 900\nReverb = 99999999999\n";
}

TEST(SndReverb, ReadsItsFile)
{
    TestRoot root;
    const SoundSystem system(MainSoundDevice::MUTE);
    EXPECT_FALSE(SndLoadReverbFile(u""));
    EXPECT_FALSE(SndLoadReverbFile(u"C:\\absent.ini"));
    root.Write("empty.ini");
    EXPECT_FALSE(SndLoadReverbFile(u"C:\\empty.ini"));
    root.Write("reverbs.ini", PRESETS);
    EXPECT_TRUE(SndLoadReverbFile(u"C:\\reverbs.ini"));
}

TEST(SndReverb, IsOffAtOnce)
{
    DeviceRecorder device;
    SoundSystem system(MainSoundDevice::MUTE);
    SndSetDevice(&device);
    SndSetReverbEnabled(true);
    system.Step();
    EXPECT_TRUE(device.reverbs.empty()) << "no place has one";
    SndSetReverbEnabled(false);
    ASSERT_EQ(device.reverbs.size(), 1u);
    EXPECT_EQ(device.reverbs[0].room, -10000);
}

TEST(SndReverb, FadesTheGlobalLevel)
{
    SoundSystem system(MainSoundDevice::MUTE);
    EXPECT_EQ(SndReverbGetLevel(), SndAttenuation());
    SndReverbFadeLevel(400, 0.5f);
    system.Step(200);
    EXPECT_NEAR(SndAttenuationToVolume(SndReverbGetLevel()), 0.75f, 0.01f);
    system.Step(200);
    EXPECT_EQ(SndReverbGetLevel().hundredths, -602);
}
