// The life of sounds: which ones play, how loud, and when they end. A recorder stands in for the device.
#include "DeviceRecorder.h"
#include "SoundFile.h"
#include "SoundSystem.h"

#include "Support/CheckRecorder.h"
#include "Support/TestRoot.h"

#include <gtest/gtest.h>

namespace
{
constexpr const char16_t* MONO = u"C:\\mono";
constexpr const char16_t* STEREO = u"C:\\stereo";
constexpr const char16_t* RIVER = u"C:\\river";

class Sounds : public testing::Test
{
protected:
    Sounds()
    {
        SndSetDevice(&device);
        root.Write("mono", SilentFile(200));
        root.Write("stereo", SilentFile(200, 2));
        root.Write("river", SilentFile(20'000));
        root.Write("categories.ini", "[default]\nMinSounds = 1000\nMaxSounds = 1000\nEffects = -700\n"
                                     "[few]\nMinSounds = 2\nMaxSounds = 2\nVolume = -50\n");
        SndLoadCategoryFile(u"C:\\categories.ini");
        for (uint32_t i = 0; i < static_cast<uint32_t>(SndVolume::COUNT); ++i)
            SndSetCategoryVolume(static_cast<SndVolume>(i), 1);
    }

    // What was decoded is there from then on.
    void Load(const char16_t* name)
    {
        SndPlay(name, SND_FORGET | SND_CATEGORY_DIALOG);
        SndPlay3d(name, SND_FORGET | SND_CATEGORY_DIALOG, {}, 0);
        EXPECT_TRUE(system.Until([&] { return device.Playing().size() == 2; }));
        EndAll();
    }

    void EndAll()
    {
        for (DeviceRecorder::Voice* voice : device.Playing())
            voice->isPlaying = false;
        system.Step();
        system.Step();
    }

    TestRoot root;
    DeviceRecorder device;
    SoundSystem system{MainSoundDevice::MUTE};
};

SndPlayParams InCategory(const char* name, uint32_t flags)
{
    SndPlayParams params;
    params.flags = flags | SND_CATEGORY_SET;
    params.category = SndNameCode(name);
    return params;
}
}

TEST_F(Sounds, PlayFromTheirFilesToTheirEnds)
{
    const Owned<HSound> sound(SndPlay(MONO, SND_CATEGORY_INTERFACE));
    const Owned<HSound> missing(SndPlay(u"C:\\missing", 0));
    EXPECT_TRUE(SndIsActive(sound.get()));
    ASSERT_TRUE(system.Until([&] { return !device.Playing().empty(); }));
    EXPECT_EQ(SndGetStat(SndStat::SOUNDS), 1u);
    EXPECT_FALSE(SndIsActive(missing.get()));
    device.Playing()[0]->isPlaying = false;
    system.Step();
    EXPECT_FALSE(SndIsActive(sound.get()));

    // Now the data is there: no frame passes.
    const Owned<HSound> again(SndPlay(MONO, SND_CATEGORY_INTERFACE | SND_UNIQUE));
    EXPECT_EQ(device.Playing().size(), 1u);
    const Owned<HSound> second(SndPlay(MONO, SND_CATEGORY_INTERFACE | SND_UNIQUE));
    EXPECT_TRUE(second);
    EXPECT_FALSE(SndIsActive(second.get())) << "one is enough";
    EXPECT_FALSE(SndPlay(MONO, SND_FORGET));
    EXPECT_EQ(device.Playing().size(), 2u);

    CheckRecorder checks;
    EXPECT_FALSE(SndPlay(MONO, SND_FORGET | SND_LOOP));
    EXPECT_FALSE(SndPlay(MONO, SND_PLACED));
    EXPECT_FALSE(SndPlay3d(MONO, SND_PAN_SET, {}));
    EXPECT_FALSE(SndPlay(nullptr, 0));
    EXPECT_EQ(checks.Take(), 4u);
}

// Two clicks that waited for the same file would be heard as a loud one.
TEST_F(Sounds, ThatBeginTogetherAreHeardOnce)
{
    const auto click = [] { SndPlay(MONO, SND_CATEGORY_INTERFACE | SND_FORGET); };
    click(), click();
    ASSERT_TRUE(system.Until([&] { return !device.Playing().empty(); }));
    EXPECT_EQ(device.Playing().size(), 1u);
    system.Step();
    click(), click();
    system.Step(2);     // when the listener was moved, a frame has two updates
    click();
    EXPECT_EQ(device.Playing().size(), 2u) << "once more a frame later";
    Owned<HSound> placed[3];
    for (int i = 0; i < 3; ++i)
        placed[i].reset(SndPlay3d(MONO, 0, {i ? 100.0f : 0, 0, 0}));
    EXPECT_TRUE(system.Until([&] { return device.Playing().size() == 4; })) << "from two places";
}

TEST_F(Sounds, EndWithTheirHandlesWhenNothingElseEndsThem)
{
    Load(MONO);
    const auto playsOn = [&](uint32_t flags, bool detach)
    {
        Owned<HSound> sound(SndPlay(MONO, flags));
        if (detach)
        {
            SndDetach(sound.get());
            EXPECT_FALSE(SndIsActive(sound.get()));
        }
        sound.reset();
        system.Step();
        const bool plays = !device.Playing().empty();
        SndStopAll();
        system.Step();
        EXPECT_TRUE(device.Playing().empty());
        return plays;
    };
    EXPECT_TRUE(playsOn(0, false));
    EXPECT_FALSE(playsOn(SND_LOOP, false));
    EXPECT_TRUE(playsOn(SND_LOOP, true));
}

TEST_F(Sounds, AreAsLoudAsAllThatCountsTogether)
{
    Load(MONO);
    SndPlayParams params = InCategory("few", SND_CATEGORY_EFFECT | SND_VOLUME_SET);
    params.volume = {-300};
    const Owned<HSound> sound(SndSoundCreate(MONO, params));
    ASSERT_EQ(device.Playing().size(), 1u);
    const DeviceRecorder::Voice& voice = *device.Playing()[0];
    EXPECT_EQ(voice.volume.hundredths, -350);
    SndSetVolume(sound.get(), 0.5f);
    EXPECT_EQ(voice.volume.hundredths, -952);
    SndSetCategoryVolume(SndVolume::EFFECTS, 0.5f);
    EXPECT_EQ(voice.volume.hundredths, -1554);
    SndSetCategoryVolume(SndVolume::MUSIC, 0);
    EXPECT_EQ(voice.volume.hundredths, -1554);
    SndSetFocus(false);
    EXPECT_EQ(voice.volume, SND_SILENT);
    SndSetGlobalFocus(true);
    EXPECT_EQ(voice.volume.hundredths, -1554);
    SndSetGlobalFocus(false);
    SndSetFocus(true);
    EXPECT_EQ(voice.volume.hundredths, -1554);
}

TEST_F(Sounds, WithAPlaceAreDroppedWhenTheyAreTooFar)
{
    Load(MONO);
    SndSet3dParams(1, 0.1f, 10, 100);
    const Owned<HSound> far(SndPlay3d(MONO, 0, {1001, 0, 0}));
    const Owned<HSound> near(SndPlay3d(MONO, SND_MOVABLE, {999, 0, 0}));
    const Owned<HSound> loud(SndPlay3d(MONO, 0, {1001, 0, 0}, 2));
    EXPECT_FALSE(SndIsActive(far.get()));
    EXPECT_TRUE(SndIsActive(near.get()));
    EXPECT_TRUE(SndIsActive(loud.get()));

    DeviceRecorder::Voice& voice = *device.Playing()[0];
    EXPECT_TRUE(SndSetPosition(near.get(), {980, 0, 0}));
    EXPECT_EQ(voice.position.x, 999) << "a short way";
    EXPECT_TRUE(SndSetPosition(near.get(), {900, 0, 0}));
    EXPECT_EQ(voice.position.x, 900);
    EXPECT_TRUE(SndSetPosition(loud.get(), {0, 0, 0}));
    EXPECT_EQ(device.Playing()[1]->position.x, 1001) << "it can't be moved";
    EXPECT_FALSE(SndSetPosition(far.get(), {0, 0, 0}));

    Load(STEREO);
    const Owned<HSound> stereo(SndPlay3d(STEREO, 0, {5000, 0, 0}));
    EXPECT_TRUE(SndIsActive(stereo.get())) << "it plays without a place";
}

TEST_F(Sounds, MakeRoomForMoreImportantOnes)
{
    Load(MONO);
    std::vector<Owned<HSound>> effects;
    for (int i = 0; i < 256; ++i)
        effects.emplace_back(SndPlay(MONO, SND_CATEGORY_EFFECT));
    ASSERT_EQ(device.Playing().size(), 255u) << "each counts itself";
    const auto count = [&]
    { return std::ranges::count_if(effects, [](const auto& s) { return SndIsActive(s.get()); }); };
    ASSERT_EQ(count(), 255);
    const Owned<HSound> effect(SndPlay(MONO, SND_CATEGORY_EFFECT));
    EXPECT_FALSE(SndIsActive(effect.get()));
    const Owned<HSound> click(SndPlay(MONO, SND_CATEGORY_INTERFACE));
    EXPECT_TRUE(SndIsActive(click.get()));
    EXPECT_EQ(count(), 254);
    system.Step();
    EXPECT_EQ(device.Playing().size(), 255u);
}

TEST_F(Sounds, WaitForTheirFileOnlyAsLongAsTheyAreFew)
{
    std::vector<Owned<HSound>> sounds;
    for (int i = 0; i < 3000; ++i)
        sounds.emplace_back(SndPlay(MONO, SND_CATEGORY_EFFECT));
    const Owned<HSound> click(SndPlay(MONO, SND_CATEGORY_INTERFACE));
    EXPECT_LT(std::ranges::count_if(sounds, [](const auto& sound) { return SndIsActive(sound.get()); }), 1100);
    EXPECT_TRUE(SndIsActive(click.get()));
}

// One model may ask for them all.
TEST_F(Sounds, ThatLoopAreOnlySoMany)
{
    std::vector<Owned<HSound>> loops;
    for (int i = 0; i < 6000; ++i)
        loops.emplace_back(SndPlay3d(i < 200 ? RIVER : MONO, SND_LOOP, {}));
    const auto active = [&]
    { return std::ranges::count_if(loops, [](const auto& sound) { return SndIsActive(sound.get()); }); };
    EXPECT_LT(active(), 5000);
    ASSERT_TRUE(system.Until([] { return SndGetStat(SndStat::STREAMS) >= 60; }));
    system.Step();
    EXPECT_LT(SndGetStat(SndStat::STREAMS), 70u) << "each has a ring of its own";
    loops.clear();
    system.Step();
    EXPECT_EQ(SndGetStat(SndStat::STREAMS), 0u);
    const Owned<HSound> river(SndPlay3d(RIVER, SND_LOOP, {}));
    EXPECT_TRUE(SndIsActive(river.get()));
}

TEST_F(Sounds, StayWithinTheLimitOfTheirCategory)
{
    Load(MONO);
    std::vector<Owned<HSound>> sounds;
    for (int i = 0; i < 3; ++i)
        sounds.emplace_back(SndSoundCreate(MONO, InCategory("few", 0)));
    EXPECT_EQ(device.Playing().size(), 2u);
    SndClose(sounds[0].get());
    EXPECT_EQ(device.Playing().size(), 1u);
    EXPECT_TRUE(Owned<HSound>(SndSoundCreate(MONO, InCategory("few", 0))));
    EXPECT_EQ(device.Playing().size(), 2u);
}

// The nearest two of three loops are heard. The third lives on, and begins anew once it is nearer.
TEST_F(Sounds, ThatLoopAtAPlaceAreHeardWhenTheyAreNear)
{
    Load(MONO);
    std::vector<Owned<HSound>> loops;
    for (int i = 1; i <= 3; ++i)
    {
        SndPlayParams params = InCategory("few", SND_LOOP | SND_PLACED | SND_MOVABLE);
        params.position = {100.0f * static_cast<float>(i), 0, 0};
        loops.emplace_back(SndSoundCreate(MONO, params));
    }
    system.Step(100);
    const auto heard = [&]
    {
        std::vector<float> places;
        for (const DeviceRecorder::Voice* voice : device.Playing())
            places.push_back(voice->position.x);
        std::ranges::sort(places);
        return places;
    };
    EXPECT_EQ(heard(), (std::vector<float>{100, 200}));
    EXPECT_TRUE(SndIsActive(loops[2].get()));
    SndSetPosition(loops[2].get(), {50, 0, 0});
    system.Step(100);
    EXPECT_EQ(heard(), (std::vector<float>{50, 100}));
    SndSetListener({1'000'000, 0, 0}, {0, 1, 0});
    system.Step(100);
    EXPECT_TRUE(heard().empty());
    EXPECT_TRUE(SndIsActive(loops[0].get()));
    SndSetListener({0, 0, 0}, {0, 1, 0});
    system.Step(100);
    EXPECT_EQ(heard().size(), 2u);
    loops.clear();
    EXPECT_TRUE(heard().empty());
}

// A long one has data of its own, which it keeps.
TEST_F(Sounds, ThatAreLongAndLoopAtAPlaceAreHeardToo)
{
    const Owned<HSound> river(SndPlay3d(RIVER, SND_LOOP, {100, 0, 0}));
    ASSERT_TRUE(system.Until([&] { return !device.Playing().empty(); }));
    const DeviceRecorder::Voice& voice = *device.Playing()[0];
    EXPECT_EQ(voice.volume.hundredths, 0);
    EXPECT_EQ(SndGetStat(SndStat::STREAMS), 1u);
    SndSetListener({1'000'000, 0, 0}, {0, 1, 0});
    system.Step(100);
    EXPECT_EQ(voice.volume, SND_SILENT);
    SndSetListener({0, 0, 0}, {0, 1, 0});
    system.Step(100);
    EXPECT_EQ(voice.volume.hundredths, 0);
    EXPECT_EQ(voice.plays, 1u);
    SndClose(river.get());
    system.Step();
    EXPECT_TRUE(device.Playing().empty());
    EXPECT_EQ(SndGetStat(SndStat::STREAMS), 0u);
}

TEST_F(Sounds, FollowTheirEnvelopes)
{
    Load(MONO);
    SndPlayParams params;
    params.flags = SND_ENVELOPES | SND_VOLUME_SET | SND_PITCH_SET | SND_PAN_SET;
    params.volumeEnvelope.Append(SND_SILENT, 0);
    params.volumeEnvelope.Append({0}, 1000);
    params.pitchEnvelope.Append(1, 0);
    params.pitchEnvelope.Append(2, 500);
    params.panEnvelope.Append(-1, 500);
    params.panEnvelope.Append(1, 1000);
    const Owned<HSound> sound(SndSoundCreate(MONO, params));
    ASSERT_TRUE(system.Until([&] { return !device.Playing().empty(); }));
    const DeviceRecorder::Voice& voice = *device.Playing()[0];
    EXPECT_EQ(voice.volume, SND_SILENT);
    EXPECT_EQ(voice.pan, -1);
    for (int i = 0; i < 5; ++i)
        system.Step(50);
    // The decode thread may have taken some steps before the sound began.
    const float seconds = static_cast<float>(voice.volume.hundredths + 10000) / 10000;
    EXPECT_NEAR(seconds, 0.25f, 0.1f);
    EXPECT_NEAR(static_cast<float>(voice.frequency), 44100 * (1 + 2 * seconds), 50);
    EXPECT_EQ(voice.pan, -1);
    for (int i = 0; i < 10; ++i)
        system.Step(50);
    EXPECT_EQ(voice.frequency, 88200u);
    EXPECT_NEAR(voice.pan, 0, 0.05f);
    for (int i = 0; i < 10; ++i)
        system.Step(50);
    EXPECT_EQ(voice.volume.hundredths, 0);
    EXPECT_EQ(voice.pan, 1);
}

TEST_F(Sounds, LoopForATime)
{
    Load(MONO);
    SndPlayParams params;
    params.flags = SND_LOOP_FOR_TIME;
    params.loopTime = 500;
    const Owned<HSound> sound(SndSoundCreate(MONO, params));
    for (int i = 0; i < 4; ++i)
        system.Step(100);
    EXPECT_TRUE(SndIsActive(sound.get()));
    system.Step(100);
    system.Step(100);
    EXPECT_FALSE(SndIsActive(sound.get()));
    EXPECT_TRUE(device.Playing().empty());
}

TEST_F(Sounds, FadeOutWhenTheyAreClosed)
{
    Load(MONO);
    const Owned<HSound> sound(SndPlay(MONO, 0)), cut(SndPlay(MONO, 0));
    SndClose(cut.get());
    ASSERT_EQ(device.Playing().size(), 1u);
    SndClose(sound.get(), 500);
    EXPECT_FALSE(SndIsActive(sound.get()));
    const DeviceRecorder::Voice& voice = *device.Playing()[0];
    system.Step(250);
    EXPECT_NEAR(static_cast<float>(voice.volume.hundredths), -602, 50);
    system.Step(200);
    EXPECT_EQ(device.Playing().size(), 1u);
    for (int i = 0; i < 5; ++i)
        system.Step(100);
    EXPECT_TRUE(device.Playing().empty());

    // The ring of a long one would begin anew before the end of this fade.
    const Owned<HSound> river(SndPlay(RIVER, 0));
    ASSERT_TRUE(system.Until([&] { return !device.Playing().empty(); }));
    SndClose(river.get(), 10'000);
    for (int i = 0; i < 38; ++i)
        system.Step(100);
    EXPECT_TRUE(device.Playing().empty());

    SndPlay(MONO, SND_FORGET);
    SndStopAll(300);
    EXPECT_EQ(device.Playing().size(), 1u);
    SndStopAll(0);
    for (int i = 0; i < 6; ++i)
        system.Step(100);
    EXPECT_TRUE(device.Playing().empty());
}

// Something between the sound and the listener takes much of it, and comes and goes softly.
TEST_F(Sounds, AreHeardLessBehindWalls)
{
    Load(MONO);
    static float s_wall;     // part of the way, from the listener on; 1 for none
    static int s_asked;
    static Vec3 s_ear;
    SndSetSightProc(
        [](const Vec3& from, const Vec3&, float* fraction)
        {
            ++s_asked;
            s_ear = from;
            *fraction = s_wall;
            return s_wall < 1;
        });
    SndSetQuality(3);
    SndSetReverbEnabled(true);
    s_wall = 0.5f;
    s_asked = 0;
    const Owned<HSound> sound(SndPlay3d(MONO, SND_LOOP, {1000, 0, 0}));
    ASSERT_TRUE(system.Until([&] { return !device.Playing().empty(); }));
    const SndBufferReverb& reverb = device.Playing()[0]->reverb;
    EXPECT_EQ(s_asked, 1);
    EXPECT_EQ(s_ear, (Vec3{0, 0, -120}));
    EXPECT_NEAR(SndAttenuationToVolume({reverb.occlusion}), 0.4f - 0.2f * 1'014'400 / (5995.0f * 5995), 0.002f);
    EXPECT_EQ(reverb.room, -700) << "as its category says";
    system.Step(200);
    EXPECT_EQ(s_asked, 1);

    s_wall = 0.8f;     // right before the sound, as the ground that it stands on
    for (int i = 0; i < 11; ++i)
        system.Step(200);
    EXPECT_EQ(s_asked, 2);
    EXPECT_GT(reverb.occlusion, -700);
    for (int i = 0; i < 6; ++i)
        system.Step(200);
    EXPECT_EQ(reverb.occlusion, 0);
    SndSetReverbEnabled(false);
    system.Step();
    EXPECT_EQ(reverb.room, -10000);
    SndSetSightProc(nullptr);
}

// One that loops isn't missed at once, but it would be for ever.
TEST_F(Sounds, ThatLoopWaitForAFreeChannel)
{
    Load(MONO);
    device.hasFreeChannels = false;
    SndPlayParams params;
    params.flags = SND_LOOP_FOR_TIME;
    params.loopTime = 10'000;
    const Owned<HSound> plain(SndPlay(MONO, SND_LOOP)), placed(SndPlay3d(MONO, SND_LOOP, {})),
        timed(SndSoundCreate(MONO, params)), closed(SndPlay(MONO, SND_LOOP));
    system.Step(100);
    system.Step(100);
    SndClose(closed.get());
    EXPECT_TRUE(device.Playing().empty());
    device.hasFreeChannels = true;
    system.Step(100);
    EXPECT_EQ(device.Playing().size(), 3u);
    for (const DeviceRecorder::Voice* voice : device.Playing())
        EXPECT_EQ(voice->volume.hundredths, 0);
}

TEST_F(Sounds, SurviveADeviceWithoutCopies)
{
    Load(MONO);
    device.canDuplicate = false;
    device.decoded = 0;
    const Owned<HSound> sound(SndPlay(MONO, 0)), loop(SndPlay3d(MONO, SND_LOOP, {}));
    system.Step(100);
    EXPECT_FALSE(SndIsActive(sound.get()));
    EXPECT_TRUE(SndIsActive(loop.get()));
    for (int i = 0; i < 200; ++i)
    {
        system.Step();
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    EXPECT_LE(device.decoded, 2u) << "once for each of both buffers, not again and again";
    device.canDuplicate = true;
    EXPECT_TRUE(system.Until([&] { return device.Playing().size() == 1; })) << "its file is read again";
}
