// From files to what is heard: reading, decoding, streams, and what is kept. The samples of another decoder tell what
// must be heard.
#include "DeviceRecorder.h"
#include "SoundFile.h"
#include "SoundSystem.h"

#include "../../tools/sounds/Encode.h"
#include "Support/Allocations.h"
#include "Support/CheckRecorder.h"
#include "Support/TestRoot.h"

#include <gtest/gtest.h>

namespace
{
class SoundFiles : public testing::Test
{
protected:
    SoundFiles()
    {
        for (uint32_t i = 0; i < static_cast<uint32_t>(SndVolume::COUNT); ++i)
            SndSetCategoryVolume(static_cast<SndVolume>(i), 1);
        SndSetListener({}, {0, 1, 0});
    }

    static std::vector<float> Wave(size_t frames, double periods)
    {
        std::vector<float> wave(frames);
        for (size_t i = 0; i < frames; ++i)
            wave[i] = 0.25f * std::sin(static_cast<float>(2 * 3.14159265358979 * periods * static_cast<double>(i) /
                                                          static_cast<double>(frames)));
        return wave;
    }
    void Write(const char* name, const std::vector<float>& wave, int kilobits = 128, bool loops = false)
    {
        const std::vector<uint8_t> file = EncodeSound(wave, {.rate = RATE, .kilobits = kilobits, .loops = loops});
        root.Write(name, std::string(file.begin(), file.end()));
    }

    // How far what is heard on the left lies from a wave that goes on from its first sound on.
    static float Distance(const std::vector<float>& heard, const std::vector<float>& wave, size_t frames)
    {
        size_t start = 0;
        while (start < heard.size() / 2 && std::abs(heard[2 * start]) < 0.002f)
            ++start;
        // The first frames are too soft to be told from silence.
        float least = 1;
        for (size_t lead = 0; lead < 8; ++lead)
        {
            float most = 0;
            for (size_t i = 0; i < frames && 2 * (start + i) < heard.size(); ++i)
                most = std::max(most, std::abs(heard[2 * (start + i)] - wave[(i + lead) % wave.size()]));
            least = std::min(least, most);
        }
        return least;
    }

    TestRoot root;
    SoundSystem system;
};
}

// A loop goes on from its end to its start as if nothing were there.
TEST_F(SoundFiles, LoopWithoutAGap)
{
    const std::vector<float> wave = Wave(RATE / 4, 110);
    Write("loop", wave, 128, true);
    const Owned<HSound> loop(SndPlay(u"C:\\loop", SND_LOOP));
    ASSERT_TRUE(system.Until([] { return SndThreadGetPendingDecodes() == 0 && SndGetStat(SndStat::CACHE_BYTES); }));
    EXPECT_EQ(SndGetStat(SndStat::CACHE_BYTES), wave.size() * 2);
    EXPECT_LT(Distance(system.Play(2600), wave, RATE * 5 / 2), 0.01f) << "ten rounds";
}

// Long files are streamed: they are heard whole, and then they end.
TEST_F(SoundFiles, AreStreamedToTheirEnd)
{
    const std::vector<float> wave = Wave(RATE * 8, 8 * 441);
    Write("long", wave, 320);
    const Owned<HSound> sound(SndPlay(u"C:\\long", 0));
    ASSERT_TRUE(system.Until([] { return SndGetStat(SndStat::STREAMS) == 1; }));
    std::vector<float> heard;
    for (uint32_t i = 0; SndIsActive(sound.get()) && i < 1000; ++i)
        for (const float value : system.Play(10 + i % 7, 10 + i % 7))
            heard.push_back(value);
    EXPECT_FALSE(SndIsActive(sound.get()));
    EXPECT_EQ(SndGetStat(SndStat::STREAMS), 0u);

    // No silence between its first and its last sound.
    const auto isSound = [](float value) { return std::abs(value) > 0.1f; };
    const auto first = std::ranges::find_if(heard, isSound);
    const auto last = std::find_if(heard.rbegin(), heard.rend(), isSound).base();
    EXPECT_NEAR(static_cast<double>(last - first) / 2, RATE * 8, 100);
    size_t silent = 0, longest = 0;
    for (auto at = first; at != last; ++at)
        longest = std::max(longest, silent = isSound(*at) ? 0 : silent + 1);
    EXPECT_LT(longest, 60u);
}

// What the file says to cut is cut in whole frames, or left and right would change places.
TEST_F(SoundFiles, AreCutBetweenFrames)
{
    const std::string whole = SilentFile(200, 2);
    root.Write("whole", whole);
    root.Write("odd", "AMP" + std::string("\x0B\0\0\0\x03\0\0\0", 8) + whole);
    uint32_t sizes[2] = {};
    for (int i = 0; i < 2; ++i)
    {
        const Owned<HSound> sound(SndPlay(i ? u"C:\\odd" : u"C:\\whole", SND_LOOP));
        const uint32_t before = SndGetStat(SndStat::CACHE_BYTES);
        ASSERT_TRUE(system.Until([&] { return SndGetStat(SndStat::CACHE_BYTES) > before; }));
        sizes[i] = SndGetStat(SndStat::CACHE_BYTES) - before;
    }
    EXPECT_EQ(sizes[0] - sizes[1], 4u * (5 + 1));
}

TEST_F(SoundFiles, EndTheirSoundsWhenTheyHoldNone)
{
    root.Write("empty");
    root.Write("junk", std::string(10'000, 'x'));
    root.Write("long-junk", std::string(400'000, 'x'));
    root.Write("trimmed", "AMP" + std::string("\xFF\xFF\xFF\xFF\x01\0\0\x80", 8) + SilentFile(200, 2));
    root.Write("script", std::string("ffhd\x08\0\0\0\0\0\0\0\0", 13));

    // Each frame needs data of others before it.
    std::string endless = SilentFile(20'000);
    for (size_t at = 0; at < endless.size(); at += 417)
        endless[at + 4] = '\x7F';
    root.Write("endless", endless);
    CheckRecorder checks;
    for (const char16_t* name :
         {u"C:\\missing", u"C:\\empty", u"C:\\junk", u"C:\\long-junk", u"C:\\trimmed", u"C:\\script", u"C:\\endless"})
        for (const uint32_t flags : {0u, uint32_t{SND_LOOP}})
        {
            const Owned<HSound> sound(SndPlay(name, flags));
            EXPECT_TRUE(system.Until([&] { return !SndIsActive(sound.get()); })) << static_cast<char>(name[3]);
        }
    EXPECT_EQ(checks.Take(), 0u);
}

#ifdef __SANITIZE_ADDRESS__
// Servers name them.
TEST_F(SoundFiles, ThatNobodyHasFillNoMemory)
{
    constexpr uint32_t FILES = 10'000, PER_FRAME = 100;
    constexpr size_t MOST_BYTES = 5 << 20;
    const size_t before = AllocatedBytes();
    for (uint32_t i = 0; i < FILES; ++i)
    {
        char16_t name[32];
        StrPrintfW(name, std::size(name), u"C:\\%u", i);
        SndPlay(name, SND_FORGET);
        if (i % PER_FRAME == 0)
            system.Step();
    }
    EXPECT_LT(AllocatedBytes(), before + MOST_BYTES);
}
#endif

// Small files can last for hours, and any number of them be heard at once.
TEST_F(SoundFiles, ArentDecodedWhileOthersTakeTooMuch)
{
    constexpr uint32_t MUCH = 300 << 20;
    Write("tone", Wave(RATE / 10, 44));
    CSndCacheImp others;
    SndCacheAddOwnBytes(others, MUCH);
    const Owned<HSound> tone(SndPlay(u"C:\\tone", SND_LOOP));
    system.Until([&] { return !SndIsActive(tone.get()) || SndGetStat(SndStat::CACHE_BYTES) > MUCH; });
    EXPECT_FALSE(SndIsActive(tone.get()));
    system.Step();
    SndCacheReturnOwnBytes(others, MUCH);
    const Owned<HSound> again(SndPlay(u"C:\\tone", SND_LOOP));
    EXPECT_TRUE(system.Until([] { return SndGetStat(SndStat::CACHE_BYTES) > 0; }));
}

TEST_F(SoundFiles, CountAlreadyWhileTheyWaitToBeDecoded)
{
    Write("tone", Wave(RATE / 10, 44));
    constexpr size_t OTHERS = 32;
    root.Write("other", SilentFile(100));
    std::filesystem::resize_file(root / "other", SND_MOST_BYTES / OTHERS);
    const auto content = std::make_shared<const FileContent>(u"C:\\other");
    std::vector<Owned<HDecodeTask>> others;
    for (size_t i = 0; i < OTHERS; ++i)
        others.emplace_back(SndDecodeTaskCreate(content, 0, nullptr));
    const Owned<HSound> tone(SndPlay(u"C:\\tone", SND_LOOP));
    EXPECT_TRUE(system.Until([&] { return !SndIsActive(tone.get()); }));
    others.clear();
    system.Step();
    const Owned<HSound> again(SndPlay(u"C:\\tone", SND_LOOP));
    EXPECT_TRUE(system.Until([&] { return !SndIsActive(again.get()) || SndGetStat(SndStat::CACHE_BYTES) > 0; }));
    EXPECT_TRUE(SndIsActive(again.get())) << "what found no room is heard later";
}

TEST_F(SoundFiles, ArentDecodedWhenNobodyHearsThem)
{
    Write("tone", Wave(RATE / 10, 44));
    SndSetCategoryVolume(SndVolume::EFFECTS, 0);
    const Owned<HSound> once(SndPlay(u"C:\\tone", SND_CATEGORY_EFFECT));
    EXPECT_TRUE(system.Until([&] { return !SndIsActive(once.get()); }));
    EXPECT_EQ(SndGetStat(SndStat::CACHE_BYTES), 0u);
    const Owned<HSound> loop(SndPlay(u"C:\\tone", SND_CATEGORY_EFFECT | SND_LOOP));
    EXPECT_TRUE(system.Until([] { return SndGetStat(SndStat::CACHE_BYTES) > 0; })) << "it may be heard later";
    EXPECT_TRUE(SndIsActive(loop.get()));
}

TEST(SoundCache, ReadsFilesOnceForAllTheirSounds)
{
    const TestRoot root;
    DeviceRecorder device;
    SoundSystem system(MainSoundDevice::MUTE);
    SndSetDevice(&device);
    root.Write("sound", SilentFile(200));
    std::vector<Owned<HSound>> sounds;
    for (int i = 0; i < 10; ++i)
        sounds.emplace_back(SndPlay(u"C:\\SOUND", SND_CATEGORY_DIALOG));
    EXPECT_TRUE(system.Until([&] { return !device.Playing().empty(); }));
    EXPECT_LE(device.Playing().size(), 12u);
    const uint32_t bytes = SndGetStat(SndStat::CACHE_BYTES);
    sounds.emplace_back(SndPlay(u"C:\\sound", 0));
    EXPECT_EQ(SndGetStat(SndStat::CACHE_BYTES), bytes);

    // One that can have a place needs another buffer.
    sounds.emplace_back(SndPlay3d(u"C:\\sound", 0, {}));
    EXPECT_TRUE(system.Until([&] { return SndGetStat(SndStat::CACHE_BYTES) == 2 * bytes; }));
    SndReinit();
    EXPECT_EQ(SndGetStat(SndStat::CACHE_BYTES), 0u);
}

TEST(SoundContent, IsStreamedWhenItIsLong)
{
    const std::string small(262'144, 'x'), large(262'145, 'x');
    std::string trimmed = "AMP" + std::string("\x40\x02\0\0\0\0\0\0", 8) + large, untrimmed = trimmed;
    std::fill_n(untrimmed.begin() + 3, 8, '\0');
    const auto streams = [](const std::string& file, uint32_t flags) {
        return SndShouldStream({reinterpret_cast<const uint8_t*>(file.data()), file.size()}, flags);
    };
    EXPECT_FALSE(streams(small, 0));
    EXPECT_FALSE(streams(small, SND_LOOP));
    EXPECT_TRUE(streams(large, SND_LOOP));
    EXPECT_TRUE(streams(trimmed, 0));
    EXPECT_FALSE(streams(trimmed, SND_LOOP)) << "or it would have a gap";
    EXPECT_FALSE(streams(trimmed, SND_LOOP_FOR_TIME));
    EXPECT_TRUE(streams(untrimmed, SND_LOOP));
}

// It rises and falls softly, as a mouth does, and is read as the sound plays.
TEST(SoundLevel, FollowsTheSound)
{
    SndFilter* filter = SndFilterCreate();
    const WAVEFORMATEX format = Pcm(1);
    SndFilterConfigure(filter, format, 1000);
    SndFilterSetStep(filter, 16);
    EXPECT_EQ(SndFilterReadLevel(filter), 0);
    constexpr size_t BLOCK = 44;
    std::vector<int16_t> loud(BLOCK * 600 + 1, -32768);
    SndFilterProcessChain(filter, std::span(loud).first(BLOCK + 1));
    SndFilterSetStep(filter, 0);
    EXPECT_FLOAT_EQ(SndFilterReadLevel(filter), 0.00009f);
    SndFilterProcessChain(filter, std::span(loud).first(BLOCK));
    EXPECT_FLOAT_EQ(SndFilterReadLevel(filter), 0.00027f);
    SndFilterProcessChain(filter, loud);
    EXPECT_FLOAT_EQ(SndFilterReadLevel(filter), 0.4f);

    SndFilterSetStep(filter, 100);
    const float first = SndFilterReadLevel(filter);
    EXPECT_GT(first, 0);
    EXPECT_GE(SndFilterReadLevel(filter), first);
    for (int i = 0; i < 5; ++i)
        SndFilterReadLevel(filter);
    EXPECT_EQ(SndFilterReadLevel(filter), 0) << "all of it was read";
    SndFilterResetChain(filter);
    EXPECT_EQ(SndFilterReadLevel(filter), first);

    // A ring that is shorter than the reader's lead.
    SndFilterRelease(filter);
    filter = SndFilterCreate();
    SndFilterConfigure(filter, format, 10);
    SndFilterSetStep(filter, 16);
    SndFilterProcessChain(filter, loud);
    for (int i = 0; i < 3; ++i)
        SndFilterReadLevel(filter);
    SndFilterRelease(filter);
}

// The same with the real thread, which ends whatever it is doing.
TEST(SoundThread, DecodesAndStops)
{
    const TestRoot root;
    root.Write("sound", SilentFile(10'000));
    root.Write("river", SilentFile(20'000));
    SoundSystem system(MainSoundDevice::MUTE);
    SndShutdown();
    SndThreadUseNone(false);
    for (int i = 0; i < 3; ++i)
    {
        SndInit(1);
        const Owned<HSound> sound(SndPlay(u"C:\\sound", SND_LOOP | SND_LEVEL)),
            river(SndPlay(u"C:\\river", SND_LOOP | SND_LEVEL));
        if (i > 0)
            for (int wait = 0; wait < 100'000 && SndGetStat(SndStat::STREAMS) == 0; ++wait)
            {
                SndUpdate();
                std::this_thread::sleep_for(std::chrono::milliseconds(1));
            }
        EXPECT_EQ(SndGetStat(SndStat::STREAMS), i > 0 ? 1u : 0u);
        SndClose(river.get(), 100);
        SndShutdown();
        EXPECT_EQ(SndThreadGetPendingDecodes(), 0u);
    }
    SndThreadUseNone(true);
}
