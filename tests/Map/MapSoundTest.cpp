#include "Engine/MapSound/MapSound.h"
#include "../../tools/Support/MapWriter.h"
#include "Sound/DeviceRecorder.h"
#include "Sound/SoundFile.h"
#include "Sound/SoundSystem.h"
#include "Support/TestRoot.h"

#include <gtest/gtest.h>

namespace
{
constexpr int32_t HALF = -602;     // as loud, in hundredths of a decibel

class MapSounds : public testing::Test
{
protected:
    MapSounds()
    {
        SndSetDevice(&m_device);
        for (const char* name : {"wind", "water", "birds", "hall"})
            m_root.Write(name, SilentFile(20'000));
        for (const char16_t* name : {u"C:\\wind", u"C:\\water", u"C:\\birds", u"C:\\hall"})
            m_names.Add(name);
        for (uint32_t i = 0; i < static_cast<uint32_t>(SndVolume::COUNT); ++i)
            SndSetCategoryVolume(static_cast<SndVolume>(i), 1);
    }

    OwnedMapSounds Import(SoundStoredNames defaults, const std::vector<SoundStoredEmitter>& emitters)
    {
        MapBytes bytes = MapJoin(SOUND_HEADER, uint8_t{SOUND_CHUNK_DEFAULTS}, defaults, uint8_t{SOUND_CHUNK_EMITTERS},
                                 static_cast<uint16_t>(emitters.size()));
        ByteWriter out(bytes);
        out.WriteList(emitters);
        out.U8(MS_CHUNK_END);
        return SoundImport(bytes, m_names);
    }

    // How loud all is that plays when one stands there, quietest last.
    std::vector<int32_t> HeardAt(SoundSet& sounds, float x, size_t count)
    {
        const auto update = [&]
        {
            SoundUpdate(sounds, {x, 0, 0});
            return m_device.Playing().size() == count;
        };
        update();
        for (int i = 0; i < 4; ++i)
            m_system.Step(1000);     // what was left fades
        EXPECT_TRUE(m_system.Until(update)) << m_device.Playing().size();
        std::vector<int32_t> volumes;
        for (const DeviceRecorder::Voice* voice : m_device.Playing())
            volumes.push_back(voice->volume.hundredths);
        std::ranges::sort(volumes, std::greater());
        return volumes;
    }

    TestRoot m_root;
    DeviceRecorder m_device;
    SoundSystem m_system{MainSoundDevice::MUTE};
    MsNames m_names;
};
}

TEST_F(MapSounds, AreMixedByHowNearTheyAre)
{
    // Squared, 1000 lies in the middle between the radii of the water.
    const OwnedMapSounds sounds =
        Import({0, MS_NO_NAME}, {{{1, MS_NO_NAME}, 0, 0, 600, 1281, 700}, {{2, MS_NO_NAME}, 0, 0, 800, 900, 700}});
    ASSERT_TRUE(sounds);
    EXPECT_EQ(HeardAt(*sounds, 500, 1), std::vector<int32_t>{0}) << "the wind is left out, and so are wrong radii";
    const std::vector<int32_t> both = HeardAt(*sounds, 1000, 2);
    EXPECT_NEAR(both[0], HALF, 3);
    EXPECT_NEAR(both[1], HALF, 3);
    EXPECT_EQ(HeardAt(*sounds, 5000, 1), std::vector<int32_t>{0});
    SoundEnable(*sounds, true, false);
    m_system.Step(1000);
    m_system.Step(1000);
    EXPECT_TRUE(m_device.Playing().empty());
}

TEST_F(MapSounds, ComeFromWhereTheyAre)
{
    const OwnedMapSounds sounds = Import({MS_NO_NAME, 0}, {{{1, MS_NO_NAME}, 300, -400, 600, 1000, 700}});
    ASSERT_TRUE(sounds);
    HeardAt(*sounds, 0, 2);
    std::vector<Vec3> places;
    for (const DeviceRecorder::Voice* voice : m_device.Playing())
        places.push_back(voice->position);
    EXPECT_EQ(std::ranges::count(places, Vec3{300, -400, 0}), 1);
    EXPECT_EQ(std::ranges::count(places, Vec3{}), 1) << "the music is everywhere";
}

TEST_F(MapSounds, OfTheSecondKindGiveWayToTheirDefault)
{
    const OwnedMapSounds sounds = Import({MS_NO_NAME, 0}, {{{MS_NO_NAME, 3}, 0, 0, 100, 2000, 1000}});
    ASSERT_TRUE(sounds);
    EXPECT_EQ(HeardAt(*sounds, 50, 1), std::vector<int32_t>{0});
    // Beyond the middle the default one comes in: half as loud where the squares are half way.
    EXPECT_NEAR(HeardAt(*sounds, 1581, 1)[0], HALF, 5);
    EXPECT_EQ(HeardAt(*sounds, 3000, 1), std::vector<int32_t>{0});
}

// Each would be looked for among all others, in every frame.
TEST_F(MapSounds, MayAllLieInOnePlace)
{
    const std::vector<SoundStoredEmitter> winds(65'000, {{0, MS_NO_NAME}, 0, 0, 600, 1000, 700});
    const OwnedMapSounds sounds = Import({MS_NO_NAME, MS_NO_NAME}, winds);
    ASSERT_TRUE(sounds);
    for (int frame = 0; frame < 20; ++frame)
        SoundUpdate(*sounds, {});
    EXPECT_TRUE(m_system.Until([&] { return !m_device.Playing().empty(); }));
}

TEST_F(MapSounds, RefuseNamesThatAreNotThere)
{
    EXPECT_FALSE(Import({9, MS_NO_NAME}, {}));
    EXPECT_FALSE(Import({}, {{{0, 9}, 0, 0, 1, 3, 2}}));
    EXPECT_TRUE(Import({}, {{{0, 1}, 0, 0, 1, 3, 2}}));
}
