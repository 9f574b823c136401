// The devices, each asked by itself. What they play is compared with a mix made here.
#include "SoundSystem.h"

#include "Support/CheckRecorder.h"

#include <gtest/gtest.h>

#include <cstring>

namespace
{
// Tones of one channel or two.
const std::vector<int16_t> MONO = Tone(4000, 0.03);
const std::vector<int16_t> STEREO = Tone(8000, 0.011);

SndBufferRef Create(uint32_t flags, uint16_t channels, const std::vector<int16_t>& samples)
{
    return SndBufferRef(
        SndGetDevice()->CreateSound(flags, Pcm(channels), static_cast<uint32_t>(samples.size() * 2), samples.data()));
}

void Play(const SndBufferRef& buffer, const SndPlayParams& params, uint16_t channels)
{
    SndGetDevice()->DsPlay(params, Pcm(channels), buffer.Get());
}

std::string NameOf(const testing::TestParamInfo<MainSoundDevice>& info)
{
    return info.param == MainSoundDevice::FMOD ? "Kit" : "DirectSound";
}

class EachDevice : public testing::TestWithParam<MainSoundDevice>
{
protected:
    SoundSystem system{GetParam()};
    SndDevice& device = *SndGetDevice();
};
INSTANTIATE_TEST_SUITE_P(Snd, EachDevice, testing::Values(MainSoundDevice::FMOD, MainSoundDevice::DIRECT_SOUND),
                         NameOf);
}

TEST_P(EachDevice, MixesSounds)
{
    const SndBufferRef mono = Create(0, 1, MONO), stereo = Create(SND_PAN_SET, 2, STEREO);
    ASSERT_TRUE(mono && stereo);
    const SndBufferRef again(device.DsDup(mono.Get()));
    Play(mono, {.effectiveVolume = {-602}}, 1);
    Play(stereo, {.flags = SND_PAN_SET, .pan = 1}, 2);
    std::vector<float> heard = SoundCaptureRead(1000);
    Play(again, {}, 1);
    device.SetVolume(again.Get(), {-1204});
    const std::vector<float> more = SoundCaptureRead(4000);
    heard.insert(heard.end(), more.begin(), more.end());

    Mix mix(5000);
    mix.Add(0, MONO, 1, 0.5f, 0.5f);
    mix.Add(0, STEREO, 2, 0, 1);
    std::fill(heard.begin() + 2000, heard.begin() + 4000, 0.0f);     // while the volume moves to where it was set
    mix.Add(1000, MONO, 1, 0.25f, 0.25f);
    std::fill(mix.heard.begin() + 2000, mix.heard.begin() + 4000, 0.0f);
    EXPECT_LT(mix.Distance(heard), AS_GOOD_AS_EQUAL);
    EXPECT_FALSE(device.IsPlaying(mono.Get()));
}

// As the decode thread plays long files: a silent ring that is written ahead of the cursor.
TEST_P(EachDevice, PlaysRingsThatAreWritten)
{
    constexpr uint32_t BYTES = 16000;
    const SndBufferRef ring(device.CreateSound(SND_OWN_DATA, Pcm(2), BYTES, nullptr));
    ASSERT_TRUE(ring);
    EXPECT_EQ(device.GetPlayCursor(ring.Get()).value_or(0), 0u);
    SndLockedRange all = device.DsLock(ring.Get(), 0, BYTES);
    ASSERT_EQ(all.first.size(), BYTES);
    std::memcpy(all.first.data(), STEREO.data(), BYTES);
    device.DsUnlock(ring.Get(), all);
    Play(ring, {.flags = SND_OWN_DATA}, 2);
    std::vector<float> heard = SoundCaptureRead(3000);
    EXPECT_EQ(device.GetPlayCursor(ring.Get()), 12000u);

    SndLockedRange wrapped = device.DsLock(ring.Get(), 14000, 4000);
    ASSERT_EQ(wrapped.first.size() + wrapped.second.size(), 4000u);
    ASSERT_EQ(wrapped.second.size(), 2000u);
    std::memset(wrapped.first.data(), 0, 2000);
    std::memset(wrapped.second.data(), 0, 2000);
    device.DsUnlock(ring.Get(), wrapped);
    std::vector<float> more = SoundCaptureRead(2000);
    heard.insert(heard.end(), more.begin(), more.end());
    device.EndLoop(ring.Get());
    EXPECT_TRUE(device.IsPlaying(ring.Get()));
    more = SoundCaptureRead(4000);
    heard.insert(heard.end(), more.begin(), more.end());
    EXPECT_FALSE(device.IsPlaying(ring.Get()));

    std::vector<int16_t> expected(STEREO.begin(), STEREO.begin() + 7000);
    expected.resize(9000);
    expected.insert(expected.end(), STEREO.begin() + 1000, STEREO.begin() + 7000);
    Mix mix(9000);
    mix.Add(0, expected, 2, 1, 1);
    EXPECT_LT(mix.Distance(heard), AS_GOOD_AS_EQUAL);
}

// Copies share their data, but not whether they loop.
TEST_P(EachDevice, LoopsWhatIsToLoop)
{
    const SndBufferRef sounds[] = {Create(0, 1, MONO), Create(SND_LOOP, 1, MONO)};
    for (const SndBufferRef& sound : sounds)
        for (const uint32_t flags : {uint32_t{SND_LOOP}, 0u, SND_LOOP_FOR_TIME, 0u})
        {
            const SndBufferRef copy(device.DsDup(sound.Get()));
            Play(copy, {.flags = flags}, 1);
            SoundCaptureRead(2 * static_cast<uint32_t>(MONO.size()) + 100);
            EXPECT_EQ(device.IsPlaying(copy.Get()), flags != 0) << flags;
        }
}

TEST_P(EachDevice, PlacesSounds)
{
    const std::vector<int16_t> tone = Tone(44100, 0.05);
    SndSet3dParams(1, 0.1f, 10, 1000);     // from 100 units on they get softer
    const SndBufferRef sound = Create(SND_PLACED, 1, tone);
    device.UpdateListener({}, {0, 1, 0});
    Play(sound, {.flags = SND_PLACED, .position = {400, 0, 0}}, 1);
    device.UpdateListener({}, {0, 1, 0});
    SoundCaptureRead(4410);
    Sides sides = Loudness(SoundCaptureRead(4410));
    EXPECT_LT(sides.left, 0.001f);
    EXPECT_NEAR(sides.right, 8000.0f / 32768 / 4, 0.002f);
    device.SetPosition(sound.Get(), {-200, 0, 0});
    device.UpdateListener({}, {0, 1, 0});
    SoundCaptureRead(4410);
    sides = Loudness(SoundCaptureRead(4410));
    EXPECT_NEAR(sides.left, 8000.0f / 32768 / 2, 0.002f);
    EXPECT_LT(sides.right, 0.001f);

    const SndBufferRef near = Create(SND_PLACED, 1, tone);
    device.SetVolume(sound.Get(), SND_SILENT);
    Play(near, {.flags = SND_PLACED | SND_OWN_RANGE, .range = 4000, .position = {400, 0, 0}}, 1);
    device.UpdateListener({}, {0, 1, 0});
    SoundCaptureRead(4410);
    EXPECT_NEAR(Loudness(SoundCaptureRead(4410)).right, 8000.0f / 32768, 0.002f) << "by its own range it is near";
}

// Only one channel can have a place.
TEST_P(EachDevice, PlaysStereoWithoutItsPlace)
{
    const SndBufferRef stereo = Create(SND_PLACED, 2, STEREO);
    ASSERT_TRUE(stereo);
    Play(stereo, {}, 2);
    EXPECT_GT(Loudness(SoundCaptureRead(1000)).left, 0.1f);
}

// Volumes change before a sound is first played, and after it found no voice.
TEST_P(EachDevice, TakesSettingsAtAnyTime)
{
    const SndBufferRef sound = Create(SND_PAN_SET | SND_PITCH_SET, 1, MONO);
    for (int i = 0; i < 2; ++i)
    {
        device.SetVolume(sound.Get(), {-100});
        device.SetPan(sound.Get(), 0.5f);
        device.SetFrequency(sound.Get(), 22050);
        device.SetPosition(sound.Get(), {1, 2, 3});
        device.EndLoop(sound.Get());
        SoundFailNext(SoundCall::PLAY, -1);
        Play(sound, {}, 1);
    }
    CheckRecorder checks;
    device.SetVolume(sound.Get(), {1});
    EXPECT_EQ(checks.Take(), 1u);
}

TEST_P(EachDevice, AnswersWhatItCanDo)
{
    EXPECT_STREQ(device.GetDeviceName(), "Capture");
    EXPECT_EQ(device.GetEaxLevel(), 3u);
    EXPECT_GT(device.GetHw2dChannels(), 27u);
    EXPECT_GT(device.GetHw3dChannels(), 15u);
    EXPECT_EQ(device.GetSpeakerConfig(), SndSpeakers::STEREO);
    device.Shutdown();
    device.SetMaxEaxLevel(2);
    ASSERT_TRUE(device.Init());
    EXPECT_EQ(device.GetEaxLevel(), 2u);
    device.SetMaxEaxLevel(5);
}

namespace
{
class DirectSoundDevice : public testing::Test
{
protected:
    SoundSystem system{MainSoundDevice::DIRECT_SOUND};
    SndDevice& device = *SndGetDevice();
};
}

TEST_F(DirectSoundDevice, CopiesSoundsIntoHardware)
{
    SndSetHardware3d(true);
    ASSERT_EQ(SndGetMixMode(), SndMixMode::HARDWARE);
    const SndBufferRef sound = Create(0, 2, STEREO);
    EXPECT_EQ(device.GetHwBufferCount(), 0u);
    {
        const SndBufferRef copy(device.DsDup(sound.Get()));
        ASSERT_TRUE(copy);
        EXPECT_EQ(device.GetHwBufferCount(), 1u);
        Play(copy, {}, 2);
        Mix mix(4000);
        mix.Add(0, STEREO, 2, 1, 1);
        EXPECT_LT(mix.Distance(SoundCaptureRead(4000)), AS_GOOD_AS_EQUAL);

        // A buffer that can't be copied isn't played at all rather than by the processor.
        device.SetMaxHwBuffers(1);
        EXPECT_FALSE(SndBufferRef(device.DsDup(sound.Get())));
        device.SetMaxHwBuffers(256);
        SoundFailNext(SoundCall::LOCK, -1, 1, 1);     // the source's
        EXPECT_FALSE(SndBufferRef(device.DsDup(sound.Get())));
        EXPECT_TRUE(SndBufferRef(device.DsDup(sound.Get()))) << "nothing stays locked";
    }
    EXPECT_EQ(device.GetHwBufferCount(), 0u);
}

TEST_F(DirectSoundDevice, EchoesInRooms)
{
    SndSetHardware3d(true);
    const auto tail = [&](int32_t room)
    {
        const SndBufferRef sound = Create(SND_PLACED | SND_OWN_DATA, 1, Tone(441, 0.1, 16000));
        EXPECT_EQ(device.GetHwBufferCount(), 1u);
        device.SetListenerReverb({.decayTime = 2,
                                  .decayHFRatio = 1,
                                  .decayLFRatio = 1,
                                  .reflections = -10000,
                                  .reverb = 0,
                                  .environmentDiffusion = 1});
        device.SetBufferReverb(sound.Get(), {.room = room});
        Play(sound, {.flags = SND_PLACED, .position = {0, 100, 0}}, 1);
        SoundCaptureRead(RATE / 5);
        const float loudness = Loudness(SoundCaptureRead(RATE / 5)).left;
        SoundCaptureRead(4 * RATE);
        return loudness;
    };
    const float full = tail(0);
    EXPECT_GT(full, 0.001f);
    EXPECT_NEAR(tail(-602) / full, 0.5f, 0.1f);

    SoundFailNext(SoundCall::SET_REVERB, -1);
    tail(0);
    EXPECT_LT(tail(0), 0.0001f) << "a driver that refused is left alone until the next start";
}

TEST_F(DirectSoundDevice, RestoresLostBuffers)
{
    const SndBufferRef sound = Create(0, 1, MONO);
    constexpr HRESULT LOST = static_cast<HRESULT>(0x88780096);
    SoundFailNext(SoundCall::LOCK, LOST);
    const SndLockedRange range = device.DsLock(sound.Get(), 0, 100);
    EXPECT_TRUE(range);
    device.DsUnlock(sound.Get(), range);
    EXPECT_FALSE(device.HasFailed());
    SoundFailNext(SoundCall::LOCK, LOST, 2);
    EXPECT_FALSE(device.DsLock(sound.Get(), 0, 100));
    EXPECT_TRUE(device.MustReinit());
}

TEST_F(DirectSoundDevice, PlacesSoundsAsThePlatformCan)
{
    SndSetQuality(SND_BEST_QUALITY);
    SoundFailNext(SoundCall::CREATE_BUFFER, -1);
    EXPECT_TRUE(Create(SND_PLACED, 1, MONO));
}

TEST_F(DirectSoundDevice, StartsAnewWithoutItsOutputAndEndsWithACrash)
{
    constexpr HRESULT NO_DRIVER = static_cast<HRESULT>(0x88780078);
    const SndBufferRef sound = Create(0, 1, MONO);
    const std::pair<SoundCall, std::function<void()>> CASES[] = {
        {SoundCall::PLAY, [&] { Play(sound, {}, 1); }},
        {SoundCall::GET_STATUS, [&] { EXPECT_FALSE(device.IsPlaying(sound.Get())); }},
        {SoundCall::CREATE_BUFFER, [&] { EXPECT_FALSE(Create(0, 1, MONO)); }},
        {SoundCall::DUPLICATE_BUFFER, [&] { EXPECT_FALSE(SndBufferRef(device.DsDup(sound.Get()))); }},
    };
    for (const auto& [call, act] : CASES)
    {
        SoundFailNext(call, -1);
        act();
        EXPECT_FALSE(device.HasFailed()) << "any other failure passes";
        SoundFailNext(call, NO_DRIVER);
        act();
        EXPECT_TRUE(device.HasFailed() && device.MustReinit());
        device.ClearFailed();
    }

    // A driver may crash once.
    SoundFailNext(SoundCall::COMMIT, -1, 2);
    device.UpdateListener({}, {0, 1, 0});
    EXPECT_FALSE(device.HasFailed());
    device.UpdateListener({}, {0, 1, 0});
    EXPECT_TRUE(device.HasFailed());
    SndUpdate();
    EXPECT_TRUE(SndIsOff());
}

// ---- Without sound --------------------------------------------------------------------------------------------------

TEST(MuteDevice, KeepsTime)
{
    SoundSystem system(MainSoundDevice::MUTE);
    SndDevice& device = *SndGetDevice();
    const WAVEFORMATEX format = Pcm(2);
    const SndBufferRef once(device.CreateSound(0, format, 176400, nullptr));
    const SndBufferRef ring(device.CreateSound(0, format, 1000, nullptr));
    device.DsPlay({}, format, once.Get());
    device.DsPlay({.flags = SND_LOOP}, format, ring.Get());
    for (int i = 0; i < 4; ++i)
        system.Step(200);
    EXPECT_TRUE(device.IsPlaying(once.Get()));
    EXPECT_EQ(device.GetPlayCursor(once.Get()), 176400u * 4 / 5);
    system.Step(200);
    EXPECT_FALSE(device.IsPlaying(once.Get()));
    EXPECT_EQ(device.GetPlayCursor(once.Get()), 176399u);
    EXPECT_TRUE(device.IsPlaying(ring.Get()));
    EXPECT_EQ(device.GetPlayCursor(ring.Get()), 400u) << "what 5 * 35280 bytes leave of its rounds";
    device.EndLoop(ring.Get());
    system.Step(200);
    EXPECT_FALSE(device.IsPlaying(ring.Get()));
    device.DsPlay({.flags = SND_LOOP}, format, ring.Get());
    device.DsPlay({}, format, ring.Get());
    system.Step(200);
    EXPECT_FALSE(device.IsPlaying(ring.Get())) << "what once looped may be played once";

    const SndBufferRef same(device.DsDup(once.Get()));
    EXPECT_EQ(same.Get(), once.Get());
    const SndLockedRange range = device.DsLock(once.Get(), 170000, 10000);
    EXPECT_EQ(range.first.size(), 10000u);
    EXPECT_TRUE(range.second.empty());
    std::memset(range.first.data(), 1, range.first.size());
    {
        CheckRecorder checks;
        EXPECT_FALSE(device.DsLock(ring.Get(), 0, 10));
        EXPECT_EQ(checks.Take(), 1u);
    }
    device.DsUnlock(once.Get(), range);
    EXPECT_EQ(Loudness(SoundCaptureRead(1000)).left, 0);
}

TEST(NullDevice, RefusesEverything)
{
    SndDevice& device = *SndGetDevice();
    EXPECT_TRUE(SndIsOff());
    EXPECT_FALSE(device.Init());
    EXPECT_FALSE(device.CreateSound(0, Pcm(1), 100, nullptr));
    EXPECT_FALSE(device.GetPlayCursor(nullptr));
    EXPECT_STREQ(device.GetDeviceName(), "Unknown Device");
    EXPECT_STREQ(device.GetVendorName(), "Unknown Vendor");
}
