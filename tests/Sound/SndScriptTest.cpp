// Sound scripts, written as they are for the client's own sounds. A recorder stands in for the device.
#include "DeviceRecorder.h"
#include "SoundFile.h"
#include "SoundSystem.h"

#include "../../tools/sounds/Assemble.h"
#include "Support/CheckRecorder.h"
#include "Support/TestRoot.h"

#include <gtest/gtest.h>

namespace
{
class Scripts : public testing::Test
{
protected:
    Scripts()
    {
        SndSetDevice(&device);
        root.Write("one", SilentFile(200));
        root.Write("two", SilentFile(200));
        root.Write("song", SilentFile(20'000, 2));
        root.Write("categories.ini", "[default]\nMinSounds = 1000\nMaxSounds = 1000\n3DMode = 1\n"
                                     "[wind]\nMinSounds = 1000\nMaxSounds = 1000\nVolume = -100\nSoundType = 1\n"
                                     "[tune]\nMinSounds = 1000\nMaxSounds = 1000\nSoundType = 3\n");
        SndLoadCategoryFile(u"C:\\categories.ini");
        for (uint32_t i = 0; i < static_cast<uint32_t>(SndVolume::COUNT); ++i)
            SndSetCategoryVolume(static_cast<SndVolume>(i), 1);
    }

    static std::vector<uint8_t> Assemble(const std::string& text)
    {
        return ScriptAssembler::Assemble(text, [](const std::string& name)
                                         { return std::u16string(name.begin(), name.end()); });
    }

    // A script by itself, without the sound that it belongs to.
    static Owned<HSndScriptContext> Make(std::span<const uint8_t> bytes)
    {
        const Owned<HRiff> file(RiffOpen(RIFF_IN_PLACE, bytes));
        const Owned<HSndScriptCode> code(SndScriptCodeCreate(u"C:\\folder\\script", file.get()));
        return SndScriptContextCreate(code.get(), {});
    }
    static Owned<HSndScriptContext> Make(const std::string& text) { return Make(Assemble(text)); }

    // Runs a script that leaves its result in the global variable "result".
    static int32_t ResultOf(const std::string& text)
    {
        const Owned<HSndScriptContext> script = Make(text + "\n set-global result");
        SndSetGlobalVariable(SndNameCode("result"), -77);
        EXPECT_EQ(SndScriptRun(script.get()), 0u) << text;
        return SndGetGlobalVariable(SndNameCode("result"));
    }

    Owned<HSound> Play(const std::string& text, uint32_t flags = 0)
    {
        const std::vector<uint8_t> bytes = Assemble(text);
        const std::string name = "script" + std::to_string(++scripts);
        root.Write(name, std::string(bytes.begin(), bytes.end()));
        const std::string path = "C:\\" + name;
        return Owned<HSound>(SndPlay(std::u16string(path.begin(), path.end()).c_str(), flags));
    }

    TestRoot root;
    DeviceRecorder device;
    SoundSystem system{MainSoundDevice::MUTE};
    int scripts = 0;
};
}

TEST_F(Scripts, Compute)
{
    const struct
    {
        const char* text;
        int32_t result;
    } CASES[] = {
        {"push 7", 7},
        {"push 2 ; set a ; push 5 ; set b ; get a ; get b ; subtract", -3},
        {"add 3 4", 7},
        {"add 2147483647 1", -2147483647 - 1},
        {"less 1 2", 1},
        {"less 2 1", 0},
        {"equal 2 2", 1},
        {"differ 2 2", 0},
        {"push 1 ; push 2 ; pop", 1},
        {"random 4 4", 4},
        {"random -3 -3", -3},
        {"random-other 4 4 4", 4},
        {"push 5 ; jump-if-zero no ; push 1 ; jump out ; no: push 2 ; out:", 1},
        {"push 0 ; jump-if no ; push 1 ; jump out ; no: push 2 ; out:", 1},
        {"set-signal 9 door ; signal door", 9},
        {"signal none", 0},
        {"set-global 8 door ; global door", 8},
        {"set-music-state 3 ; music-state", 3},
        {"set-global 6 0x9735747C ; music-bit 1", 2},
        {"music-bit 33", 2},
        {"has-music", 0},
        {"of-player", 0},
        {"add ; push 3 ; add", 3},     // what is missing counts as 0
    };
    for (const auto& c : CASES)
        EXPECT_EQ(ResultOf(c.text), c.result) << c.text;

    // Never the last one again, and all others come.
    std::set<int32_t> seen;
    for (int i = 0; i < 100; ++i)
        seen.insert(ResultOf("random-other 2 1 4"));
    EXPECT_EQ(seen, (std::set<int32_t>{1, 3, 4}));
}

TEST_F(Scripts, RunUntilTheyWaitOrStop)
{
    const Owned<HSndScriptContext> waits = Make("wait 5000");
    EXPECT_EQ(SndScriptRun(waits.get()), 5000u);
    EXPECT_EQ(SndScriptRun(waits.get()), 0u);

    // What waits without a valid time is stopped after a moment.
    for (const char* text : {"wait ; set-global 1 ran", "wait 0 ; set-global 1 ran", "wait 300001 ; set-global 1 ran"})
    {
        const Owned<HSndScriptContext> script = Make(text);
        EXPECT_EQ(SndScriptRun(script.get()), 1u) << text;
        EXPECT_EQ(SndScriptRun(script.get()), 0u) << text;
        EXPECT_EQ(SndGetGlobalVariable(SndNameCode("ran")), 0) << text;
    }

    // 499 instructions at once, and no more.
    const auto count = [](int rounds)
    {
        SndSetGlobalVariable(SndNameCode("ran"), 0);
        std::string text;
        for (int i = 0; i < rounds; ++i)
            text += "pop\n";
        SndScriptRun(Make(text + "set-global 1 ran").get());
        return SndGetGlobalVariable(SndNameCode("ran"));
    };
    EXPECT_EQ(count(496), 1);
    EXPECT_EQ(count(497), 0);
    EXPECT_EQ(SndScriptRun(Make("again: jump again").get()), 0u);

    // Code that is none, code that ends within an instruction, and a jump into the number that another one pushes.
    const struct
    {
        std::vector<uint8_t> code;
        uint32_t result;
    } CASES[] = {
        {{48}, 0}, {{2, 1, 0}, 0}, {{9, 0xFF, 0xFF}, 0}, {{}, 0}, {{2, 70, 0, 0, 0, 9, 9, 0, 2, 11, 10, 0, 0}, 70}};
    for (const auto& [code, result] : CASES)
    {
        const Owned<HRiff> file(RiffCreate(SND_SCRIPT_FILE));
        RiffBeginChunk(file.get(), 2)->Append(std::span<const uint8_t>(code));
        RiffEndChunk(file.get(), 2);
        Array<uint8_t> bytes;
        RiffSave(file.get(), bytes);
        EXPECT_EQ(SndScriptRun(Make(bytes).get()), result);
    }
}

TEST_F(Scripts, PlaySoundsAsTheySay)
{
    const Owned<HSound> sound = Play("category wind ; volume 50 ; pitch 150 ; pan -100 ; play @one\n"
                                     "wait-for-sounds ; play @two");
    ASSERT_TRUE(system.Until([&] { return device.Playing().size() == 1; }));
    const DeviceRecorder::Voice& one = *device.Playing()[0];
    EXPECT_EQ(one.volume.hundredths, -702) << "that of its category counts too";
    EXPECT_EQ(one.pan, -1);
    EXPECT_EQ(SndGetStat(SndStat::SCRIPTS), 1u);
    system.Step(200);
    system.Step(200);
    EXPECT_EQ(device.Playing().size(), 1u) << "the first one still plays";
    device.Playing()[0]->isPlaying = false;
    for (int i = 0; i < 6; ++i)
        system.Step(100);
    ASSERT_TRUE(system.Until([&] { return device.Playing().size() == 1; }));
    EXPECT_EQ(device.Playing()[0]->volume.hundredths, 0) << "each sound begins anew";

    // It lives as long as what it plays.
    EXPECT_TRUE(SndIsActive(sound.get()));
    device.Playing()[0]->isPlaying = false;
    for (int i = 0; i < 4; ++i)
        system.Step(100);
    EXPECT_FALSE(SndIsActive(sound.get()));
    EXPECT_EQ(SndGetStat(SndStat::SCRIPTS), 0u);
}

// The category says that its sounds have a place: that holds for each of them.
TEST_F(Scripts, PlayAllSoundsAtTheirPlace)
{
    const std::vector<uint8_t> bytes = Assemble("play @one ; play @two");
    root.Write("steps", std::string(bytes.begin(), bytes.end()));
    const Owned<HSound> steps(SndPlay3d(u"C:\\steps", 0, {100, 0, 0}));
    ASSERT_TRUE(system.Until([&] { return device.Playing().size() == 2; }));
    for (const DeviceRecorder::Voice* voice : device.Playing())
        EXPECT_EQ(voice->position.x, 100);
    SndClose(steps.get());
    EXPECT_TRUE(device.Playing().empty());
}

// The first play of a script reads its file. What is said to the sound meanwhile isn't lost.
TEST_F(Scripts, KnowWhatTheyWereToldBeforeTheyBegan)
{
    const uint32_t heard = SndNameCode("heard");
    const Owned<HSound> sound = Play("signal ground ; set-global heard ; play @one ; wait 100 ; play @two");
    SndSetVolume(sound.get(), 0.5f);
    SndScriptSignal(sound.get(), SndNameCode("ground"), 4);
    SndScriptSignal(sound.get(), SndNameCode("ground"), 5);
    ASSERT_TRUE(system.Until([&] { return device.Playing().size() == 1; }));
    EXPECT_EQ(SndGetGlobalVariable(heard), 5);
    EXPECT_EQ(device.Playing()[0]->volume.hundredths, -602);
    SndSetVolume(sound.get(), 0.1f);
    EXPECT_EQ(device.Playing()[0]->volume.hundredths, -2000);
    system.Step(100);
    ASSERT_TRUE(system.Until([&] { return device.Playing().size() == 2; }));
    EXPECT_EQ(device.Playing()[1]->volume.hundredths, -2000) << "it began later";

    // Nobody could ever stop this one.
    SndSetGlobalVariable(heard, 0);
    Play("set-global 1 heard ; again: wait 100 ; jump again").reset();
    Owned<HSound> detached = Play("wait 100 ; set-global 2 heard ; again: wait 100 ; jump again");
    SndDetach(detached.get());
    detached.reset();
    ASSERT_TRUE(system.Until(
        [&]
        {
            system.Step(10);
            return SndGetGlobalVariable(heard) == 2;
        }));
    EXPECT_EQ(SndGetStat(SndStat::SCRIPTS), 2u);
}

// Times before the start are the start.
TEST_F(Scripts, TakeNoTimeBelowZero)
{
    const Owned<HSound> sound = Play("volume-point 0 -1000 ; volume-point -5 -200 ; play @one");
    ASSERT_TRUE(system.Until([&] { return device.Playing().size() == 1; }));
    EXPECT_EQ(device.Playing()[0]->volume.hundredths, -200);
    SndClose(sound.get());

    const std::vector<uint8_t> bytes = Assemble("loop -1 ; play @one");
    root.Write("forgotten", std::string(bytes.begin(), bytes.end()));
    SndPlay(u"C:\\forgotten", SND_FORGET);
    ASSERT_TRUE(system.Until([&] { return device.Playing().size() == 1; }));
    device.Playing()[0]->isPlaying = false;
    for (int i = 0; i < 3; ++i)
        system.Step(100);
    EXPECT_EQ(SndGetStat(SndStat::SCRIPTS), 0u) << "nobody could end it";
}

// Scripts say what the place around them sounds like, and their volumes mix it.
TEST_F(Scripts, MakeTheReverbOfThePlace)
{
    root.Write("reverbs.ini",
               "[near]\nRoomEffect = -1000\nDecayTime = 2.1\n[far]\nRoomEffect = -3000\nDecayTime = 4.1\n");
    ASSERT_TRUE(SndLoadReverbFile(u"C:\\reverbs.ini"));
    SndSetReverbEnabled(true);
    const auto isSent = [&](size_t count) { return system.Until([&] { return device.reverbs.size() == count; }); };
    const Owned<HSound> near = Play("reverb 0 ; wait 100000");
    ASSERT_TRUE(isSent(1));
    EXPECT_EQ(device.reverbs[0].room, -1000);
    EXPECT_FLOAT_EQ(device.reverbs[0].decayTime, 2.1f);

    const Owned<HSound> far = Play("reverb 1 ; wait 1000 ; reverb 0 ; wait 100000");
    ASSERT_TRUE(isSent(2));
    EXPECT_EQ(device.reverbs[1].room, 0) << "together they are as loud as can be";
    EXPECT_FLOAT_EQ(device.reverbs[1].decayTime, 0.1f + 2 + 4);
    SndSetVolume(near.get(), 0);
    ASSERT_TRUE(isSent(3));
    EXPECT_NEAR(device.reverbs[2].room, -3000, 1);
    for (int i = 0; i < 6; ++i)
        system.Step(200);
    ASSERT_EQ(device.reverbs.size(), 4u) << "it changed its mind";
    EXPECT_NEAR(device.reverbs[3].room, -1000, 1);

    SndClose(near.get());
    SndClose(far.get());
    system.Step(100);
    EXPECT_NEAR(device.reverbs.back().room, -1000, 1) << "the last one stays";
}

TEST_F(Scripts, LoopEnvelopeAndListen)
{
    const Owned<HSound> sound = Play("volume-point 0 -1000 ; volume-point 1000 0 ; loop 0 ; play @one\n"
                                     "again: wait 50 ; signal stop ; jump-if-zero again\n");
    ASSERT_TRUE(system.Until([&] { return device.Playing().size() == 1; }));
    for (int i = 0; i < 5; ++i)
        system.Step(100);
    EXPECT_NEAR(static_cast<float>(device.Playing()[0]->volume.hundredths), -500, 60);
    SndScriptSignal(sound.get(), SndNameCode("stop"), 1);
    SndClose(sound.get(), 0);
    EXPECT_TRUE(device.Playing().empty());
}

TEST_F(Scripts, PlayMusic)
{
    const Owned<HSound> sound = Play("play-music 0 0 0 @song");
    ASSERT_TRUE(system.Until([&] { return device.Playing().size() == 1; }));
    const Owned<HSound> next = Play("category tune ; play @song");
    for (int i = 0; i < 5; ++i)
        system.Step(100);
    EXPECT_TRUE(system.Until([&] { return device.Playing().size() == 2; })) << "in the category of music";
    for (int i = 0; i < 12; ++i)
        system.Step(100);
    EXPECT_EQ(device.Playing().size(), 1u);
    SndClose(next.get());
    for (int i = 0; i < 12; ++i)
        system.Step(100);
    EXPECT_TRUE(device.Playing().empty());
}

// A thousand scripts could begin pieces without end, and nobody would see the next frame.
TEST_F(Scripts, BeginFewPiecesOfMusicAtOnce)
{
    std::string text;
    for (int i = 0; i < 10; ++i)
        text += "play-music 0 0 0 @song ; ";
    const Owned<HSound> sound = Play(text + "play-music 0 0 0 @missing ; wait 100000");
    EXPECT_TRUE(system.Until([&] { return device.Playing().size() == 1; })) << "the last one began, too";
}

TEST_F(Scripts, CallFunctionsOfTheGame)
{
    static int s_calls;
    s_calls = 0;
    const uint32_t name = SndNameCode("bell");
    SndScriptRegisterFunction([](uintptr_t by) { s_calls += static_cast<int>(by); }, name, 10);
    SndScriptRun(Make("call bell ; call nobody").get());
    EXPECT_EQ(s_calls, 10);
    SndScriptUnregisterFunction(name);
    SndScriptUnregisterFunction(name);
    SndScriptRun(Make("call bell").get());
    EXPECT_EQ(s_calls, 10);
}

// Scripts are content: nothing that they ask for ends or blocks the client.
TEST_F(Scripts, CanAskForNonsense)
{
    CheckRecorder checks;
    for (const char* text :
         {"fade-category 100 500 9", "fade-category -1 500 1", "fade-reverb 100 -5", "reverb 99", "play 7",
          "play-music 0 0 0 7", "fade-music -5", "pitch 250 ; pan 500 ; volume 900 ; play @one", "loop -1 ; play @one"})
    {
        const Owned<HSound> sound = Play(text);
        for (int i = 0; i < 5; ++i)
            system.Step(100);
    }
    EXPECT_EQ(checks.Take(), 0u);

    // One that plays itself, again and again.
    const std::vector<uint8_t> bytes = Assemble("again: play @endless ; jump again");
    root.Write("endless", std::string(bytes.begin(), bytes.end()));
    const Owned<HSound> sound(SndPlay(u"C:\\endless", 0));
    system.Until([&] { return SndGetStat(SndStat::SCRIPTS) > 1; });
    for (int i = 0; i < 3; ++i)
        system.Step(100);
    EXPECT_LE(SndGetStat(SndStat::SCRIPTS), 1024u);
    SndClose(sound.get());
}

// The new device knows nothing, and what was prepared for the next sound is forgotten.
TEST_F(Scripts, SayAllAgainAfterARestart)
{
    root.Write("reverbs.ini", "[near]\nRoomEffect = -1500\n");
    ASSERT_TRUE(SndLoadReverbFile(u"C:\\reverbs.ini"));
    SndSetReverbEnabled(true);
    const Owned<HSound> sound = Play("reverb 0 ; play @one ; global again ; jump-if next ; volume 10 ; pan 100\n"
                                     "wait 100000 ; next: play @two ; wait 100000");
    ASSERT_TRUE(system.Until([&] { return device.Playing().size() == 1 && device.reverbs.size() == 1; }));
    SndSetGlobalVariable(SndNameCode("again"), 1);
    SndReinit();
    EXPECT_TRUE(device.Playing().empty());
    SndSetDevice(&device);
    device.reverbs.clear();
    SndSetReverbEnabled(true);
    ASSERT_TRUE(system.Until([&] { return device.Playing().size() == 2; }));
    for (const DeviceRecorder::Voice* voice : device.Playing())
        EXPECT_EQ(voice->volume.hundredths, 0);
    ASSERT_EQ(device.reverbs.size(), 1u);
    EXPECT_EQ(device.reverbs[0].room, -1500);
}

TEST_F(Scripts, BeginAnewAfterARestart)
{
    SndSetGlobalVariable(SndNameCode("rounds"), 0);
    const Owned<HSound> sound = Play("global rounds ; add 1 ; set-global rounds ; play @one ; wait 100000");
    ASSERT_TRUE(system.Until([&] { return SndGetGlobalVariable(SndNameCode("rounds")) == 1; }));
    SndReinit();
    system.Step();
    EXPECT_TRUE(SndIsActive(sound.get()));
    EXPECT_EQ(SndGetGlobalVariable(SndNameCode("rounds")), 2);
}
