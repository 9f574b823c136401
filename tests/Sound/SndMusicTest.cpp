// Pieces of music that follow each other. A recorder stands in for the device.
#include "DeviceRecorder.h"
#include "SoundFile.h"
#include "SoundSystem.h"

#include "Support/TestRoot.h"

#include <gtest/gtest.h>

namespace
{
class Music : public testing::Test
{
protected:
    Music()
    {
        SndSetDevice(&device);
        for (const char* name : {"one", "two", "three"})
            root.Write(name, SilentFile(20'000, 2));
        root.Write("empty");
        root.Write("script", std::string("ffhd\x08\0\0\0\0\0\0\0\0", 13));
        SndSetCategoryVolume(SndVolume::MUSIC, 1);
    }

    static Owned<HMusic> Create(const char16_t* name, uint32_t flags = 0)
    {
        SndPlayParams params;
        params.flags = SND_CATEGORY_MUSIC | flags;
        return SndMusicCreate(name, params);
    }

    // A piece that is heard from now on.
    Owned<HMusic> Play(const char16_t* name)
    {
        Owned<HMusic> piece(Create(name));
        const size_t playing = device.Playing().size();
        EXPECT_TRUE(system.Until([&] { return device.Playing().size() > playing; }));
        return piece;
    }

    void Steps(int count, uint32_t ms = 100)
    {
        for (int i = 0; i < count; ++i)
            system.Step(ms);
    }

    TestRoot root;
    DeviceRecorder device;
    SoundSystem system{MainSoundDevice::MUTE};
};
}

TEST_F(Music, GivesWayToTheNextPiece)
{
    const Owned<HMusic> one(Play(u"C:\\one"));
    ASSERT_EQ(device.Playing().size(), 1u);
    const DeviceRecorder::Voice& first = *device.Playing()[0];
    const Owned<HMusic> two(Create(u"C:\\two"));
    Steps(5);
    EXPECT_TRUE(system.Until([&] { return device.Playing().size() == 2; })) << "one fades out while the other begins";
    EXPECT_FALSE(SndMusicIsAlive(one.get()));
    EXPECT_TRUE(SndMusicIsAlive(two.get()));
    EXPECT_LT(first.volume.hundredths, -300);
    EXPECT_EQ(device.Playing()[1]->volume.hundredths, 0);
    Steps(10);
    EXPECT_EQ(device.Playing().size(), 1u);
}

// Of those that wait only the newest is still wanted when the current one ends.
TEST_F(Music, WaitsWhenItIsToKeepTheCurrentPiece)
{
    const Owned<HMusic> one(Play(u"C:\\one"));
    const Owned<HMusic> two(Create(u"C:\\two", SND_KEEP_MUSIC)), three(Create(u"C:\\three", SND_KEEP_MUSIC));
    Create(u"C:\\two", SND_KEEP_MUSIC);     // which nobody holds
    Steps(5);
    EXPECT_TRUE(SndMusicIsAlive(one.get()));
    ASSERT_EQ(device.Playing().size(), 1u);
    device.Playing()[0]->isPlaying = false;
    Steps(5);
    EXPECT_TRUE(system.Until([&] { return device.Playing().size() == 1; }));
    EXPECT_FALSE(SndMusicIsAlive(one.get()));
    EXPECT_FALSE(SndMusicIsAlive(two.get()));
    EXPECT_TRUE(SndMusicIsAlive(three.get()));
}

TEST_F(Music, PassesOverWhatIsNone)
{
    for (const char16_t* name : {u"C:\\missing", u"C:\\empty", u"C:\\script"})
    {
        const Owned<HMusic> piece(Create(name));
        EXPECT_TRUE(system.Until([&] { return !SndMusicIsAlive(piece.get()); }));
    }
    const Owned<HMusic> one(Play(u"C:\\one"));
    EXPECT_EQ(device.Playing().size(), 1u);
}

TEST_F(Music, FadesOutWithinItsBuffer)
{
    const Owned<HMusic> one(Play(u"C:\\one"));
    SndMusicFadeAll(10'000);
    Steps(34);
    EXPECT_EQ(device.Playing().size(), 1u);
    Steps(4);
    EXPECT_TRUE(device.Playing().empty()) << "a stream that isn't fed would begin anew";

    Owned<HMusic> two(Play(u"C:\\two"));
    two.reset();
    Steps(15);
    EXPECT_TRUE(device.Playing().empty()) << "nobody holds it";

    const Owned<HMusic> three(Play(u"C:\\three"));
    SndMusicFadeAll(0);
    Steps(3);
    EXPECT_TRUE(device.Playing().empty());
}

TEST_F(Music, HasItsVolume)
{
    SndPlayParams params;
    params.flags = SND_CATEGORY_MUSIC | SND_VOLUME_ENVELOPE | SND_VOLUME_SET;
    params.volumeEnvelope.Append({-1000}, 0);
    params.volumeEnvelope.Append({0}, 2000);
    const Owned<HMusic> piece(SndMusicCreate(u"C:\\one", params));
    ASSERT_TRUE(system.Until([&] { return device.Playing().size() == 1; }));
    const DeviceRecorder::Voice& voice = *device.Playing()[0];
    EXPECT_EQ(voice.volume.hundredths, -1000);
    Steps(5, 200);     // the longest that count: what a busy machine adds doesn't
    EXPECT_NEAR(static_cast<float>(voice.volume.hundredths), -500, 30);
    Steps(7, 200);
    EXPECT_EQ(voice.volume.hundredths, 0);
    SndMusicSetVolume(piece.get(), 0.5f);
    EXPECT_EQ(voice.volume.hundredths, -602);
    SndSetCategoryVolume(SndVolume::MUSIC, 0.5f);
    EXPECT_EQ(voice.volume.hundredths, -1204);
}
