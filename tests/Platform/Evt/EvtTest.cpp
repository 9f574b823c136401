#include "Base/Error/EdError.h"
#include "Base/rtl/Log.h"
#include "Base/rtl/Path.h"
#include "Base/rtl/Time.h"
#include "Platform/Evt/EvtApi.h"
#include "Platform/Evt/EvtInt.h"
#include "Platform/Evt/EvtOs.h"
#include "Platform/Evt/EvtRec.h"
#include "Platform/Evt/EvtRecall.h"
#include "Platform/Exe/ExeIo.h"
#include "Platform/Exe/ExeThread.h"
#include "Support/ChildProcess.h"
#include "Support/TestRoot.h"
#include "Win/Window.h"

#include <gtest/gtest.h>

#include <atomic>
#include <cstdlib>
#include <cstring>
#include <functional>
#include <semaphore>
#include <set>
#include <string>
#include <thread>
#include <vector>

namespace
{
// What the handlers of the running test do. Only the game thread calls them, between EvtRun and the end of ExeRun.
std::function<void(const EvtInfo&, const void*)> s_onStart;
std::function<void(const EvtInfo&, const void*)> s_onEvent;
std::string s_seen;

void OnStart(const EvtInfo& info, const void* payload)
{
    s_onStart(info, payload);
}
void OnEvent(const EvtInfo& info, const void* payload)
{
    s_onEvent(info, payload);
}

class Evt : public testing::Test
{
protected:
    void SetUp() override
    {
        s_seen.clear();
        s_onEvent = [](const EvtInfo&, const void*) {};
        EvtSetMaxFps(0);
    }
    void TearDown() override { End(); }

    static void End()
    {
        ExeShutdown();
        EvtShutdown();
    }

    // Runs a context whose first event is handled by the procedure given, until it quits.
    static void Run(std::function<void(const EvtInfo&, const void*)> start, const std::string& payload = "",
                    const char16_t* recordFile = nullptr, EvtSecretText secret = {})
    {
        s_onStart = std::move(start);
        EvtRun(OnStart, static_cast<uint32_t>(payload.size()), payload.data(), recordFile, secret);
        ExeRun();
    }

    static void Replay(std::function<void(const EvtInfo&, const void*)> start)
    {
        s_onStart = std::move(start);
        EvtRunPlayback(OnStart, u"C:\\record");
        ExeRun();
    }
};

uint32_t Number(const void* payload)
{
    return static_cast<const EvtNumber*>(payload)->value;
}
}

// ------------------------------------------------------------------------------------------------ steps

// One worker becomes the game thread and stays it. File operations are left to the other, even when a frame waits.
TEST_F(Evt, StepsComeInTheirOrderOnOneWorkerAndNoFasterThanAllowed)
{
    constexpr int FRAMES = 10;
    TestRoot root;
    static std::binary_semaphore isDone(0);
    ExeFileError error;
    W9xFileRec* file = ExeIoOpen(
        u"C:\\file", [](W9xFileRec*, ExeIoKind, const ExeIoResult&, uintptr_t) { isDone.release(); }, &error,
        EXE_IO_OPEN_WRITE, 0);
    std::set<std::thread::id> threads;
    int frames = 0;
    const auto orderNext = []
    {
        EvtTimerAdd([](uintptr_t, float) { s_seen += "timer "; }, 0, 0);
        EvtPost(EvtGetContext(), 0, 0, nullptr, 0);
    };
    s_onEvent = [&](const EvtInfo& info, const void* payload)
    {
        threads.insert(std::this_thread::get_id());
        s_seen += info.type == EvtType::TICK ? "tick " : info.type == EvtType::FRAME ? "frame " : "event ";
        if (info.type != EvtType::FRAME)
            return;
        EXPECT_GE(Number(payload), 17u);
        ExeIoQueueMarker(file, true, 0);
        EXPECT_TRUE(isDone.try_acquire_for(std::chrono::seconds(100)));
        ++frames < FRAMES ? orderNext() : EvtRequestQuit();
    };
    EvtSetMaxFps(60);
    Run(
        [&](const EvtInfo&, const void*)
        {
            for (const EvtType type : {EvtType::TICK, EvtType::APPLICATION, EvtType::FRAME})
                EvtRegisterHandler(type, OnEvent, 0);
            orderNext();
        });
    ExeIoRelease(file);

    std::string expected;
    for (int i = 0; i < FRAMES; ++i)
        expected += "tick event timer frame ";
    EXPECT_EQ(s_seen, expected);
    EXPECT_EQ(threads.size(), 1u);
    EXPECT_FALSE(threads.contains(std::this_thread::get_id()));
}

// Some systems keep the thread for as long as somebody moves the window.
TEST_F(Evt, GoesOnWhileItsWindowIsHeld)
{
    static constexpr int HELD_FRAMES = 5;
    static bool isHeld = false;
    static HWND window = 0;
    const WNDCLASSW windowClass = {.lpfnWndProc = [](HWND to, UINT message, WPARAM first, LPARAM second) -> LRESULT
                                   {
                                       isHeld = message == WM_USER;
                                       for (int i = 0; isHeld && i < HELD_FRAMES; ++i)
                                       {
                                           ExeSleep(5);
                                           EvtWhileHeld();
                                       }
                                       isHeld = false;
                                       return DefWindowProcW(to, message, first, second);
                                   },
                                   .lpszClassName = u"Held"};
    RegisterClassW(&windowClass);
    int heldFrames = 0;
    const TimeMs start = TimeGetRealMs();
    uint32_t counted = 0;
    s_onEvent = [&](const EvtInfo&, const void* payload)
    {
        counted += Number(payload);
        heldFrames += isHeld;
        if (isHeld)
        {
            ExeSleep(2);
            EvtWhileHeld();     // as a message window does that such a frame opens
        }
        if (isHeld || !heldFrames)
            return;
        EXPECT_LE(counted, TimeGetRealMs() - start);
        DestroyWindow(window);
        EvtPostQuit();
    };
    Run(
        [&](const EvtInfo&, const void*)
        {
            EvtRegisterHandler(EvtType::FRAME, OnEvent, 0);
            window = CreateWindowExW(0, u"Held", u"", WS_POPUP, 0, 0, 9, 9, 0, nullptr, nullptr, nullptr);
            PostMessage(window, WM_USER, 0, 0);
        });
    EXPECT_EQ(heldFrames, HELD_FRAMES);
    EvtWhileHeld();     // nobody asks for input
}

// It would rest for ten minutes, and the workers with it.
TEST_F(Evt, AContextWithoutAWindowWakesForTimersPostsAndTheQuit)
{
    static std::binary_semaphore isAwake(0);
    const auto wakes = []
    {
        const bool did = isAwake.try_acquire_for(std::chrono::seconds(100));
        ExeSleep(50);     // it rests again
        return did;
    };
    s_onEvent = [](const EvtInfo&, const void*) { isAwake.release(); };
    s_onStart = [](const EvtInfo&, const void*)
    {
        EvtRegisterHandler(EvtType::APPLICATION, OnEvent, 0);
        EvtRegisterHandler(EvtType::QUIT, OnEvent, 0);
        EvtTimerAdd([](uintptr_t, float) { isAwake.release(); }, 0, 0.03f);
    };
    EvtContextSetup setup = {};
    setup.start = OnStart;
    EvtContext* context = EvtContextCreate(setup);
    ASSERT_TRUE(EvtContextSchedule(*context));
    EXPECT_TRUE(wakes());
    EvtPost(context, 0, 0, nullptr, 0);
    EXPECT_TRUE(wakes());
    EvtRequestQuit();
    ASSERT_TRUE(wakes());
    ExeRun();
}

// ------------------------------------------------------------------------------------------------ posts

// Threads post until the context quits: what it took until then arrives, once and in its order.
TEST_F(Evt, EachPostArrivesOnceAndInItsOrder)
{
    constexpr uint32_t THREADS = 8, ENOUGH = 40'000;
    std::vector<uint32_t> arrived(THREADS), taken(THREADS);
    uint32_t total = 0;
    std::vector<std::thread> threads;
    s_onEvent = [&](const EvtInfo& info, const void* payload)
    {
        const auto* app = static_cast<const EvtApp*>(payload);
        ASSERT_EQ(info.size, sizeof(EvtApp) + app->size);
        EXPECT_EQ(app->code, arrived[app->key]++);
        const auto* bytes = reinterpret_cast<const uint8_t*>(app + 1);
        for (uint32_t i = 0; i < app->size; ++i)
            ASSERT_EQ(bytes[i], static_cast<uint8_t>(app->code));
        if (++total == ENOUGH)
            EvtPostQuit();
    };
    Run(
        [&](const EvtInfo&, const void*)
        {
            EvtRegisterHandler(EvtType::APPLICATION, OnEvent, 0);
            for (uint32_t t = 0; t < THREADS; ++t)
                threads.emplace_back(
                    [&count = taken[t], t, context = EvtGetContext()]
                    {
                        std::string bytes;
                        do
                            // Some are larger than a block of the queue, and than 16 bits can tell.
                            bytes.assign(count % 1000 == 7 ? 70'000 : count % 50, static_cast<char>(count));
                        while (EvtPost(context, t, count, bytes.data(), static_cast<uint32_t>(bytes.size())) &&
                               ++count);
                    });
        });
    for (std::thread& thread : threads)
        thread.join();
    EXPECT_EQ(arrived, taken);
}

TEST_F(Evt, AContextThatQuitTakesNoMorePosts)
{
    EvtContext* context = nullptr;
    Run(
        [&](const EvtInfo&, const void*)
        {
            context = EvtGetContext();
            EvtRegisterHandler(EvtType::APPLICATION, OnEvent, 0);
            EXPECT_TRUE(EvtPost(context, 0, 1, nullptr, 0));
            EvtPostQuit();
            EXPECT_FALSE(EvtPost(context, 0, 2, nullptr, 0));
            s_onEvent = [](const EvtInfo&, const void* payload)
            { s_seen += std::to_string(static_cast<const EvtApp*>(payload)->code); };
        });
    EXPECT_EQ(s_seen, "1");
    EXPECT_FALSE(EvtPost(context, 0, 3, nullptr, 0));     // from a thread that doesn't know yet
}

// ------------------------------------------------------------------------------------------------ handlers

namespace
{
void OnFrameA(const EvtInfo&, const void*)
{
    s_seen += 'a';
}
void OnFrameB(const EvtInfo& info, const void*)
{
    s_seen += 'b';
    *info.consumed = s_seen.size() > 3;
}
void OnFrameC(const EvtInfo&, const void*)
{
    // Leaves and brings another while the list is walked.
    s_seen += 'c';
    EvtUnregisterHandler(EvtType::FRAME, OnFrameC);
    EvtRegisterHandler(EvtType::FRAME, OnFrameA, 0);
}
void OnFrameLast(const EvtInfo&, const void*)
{
    s_seen += '.';
    if (s_seen.size() > 8)
        EvtPostQuit();
}
}

TEST_F(Evt, HandlersRunByPriorityAndMayComeAndGo)
{
    Run(
        [](const EvtInfo&, const void*)
        {
            EvtRegisterHandler(EvtType::FRAME, OnFrameB, 1);
            EvtRegisterHandler(EvtType::FRAME, OnFrameC, 1);
            EvtRegisterHandler(EvtType::FRAME, OnFrameLast, 2);
        });
    // First frame: b and c, then the new a. Later b consumes the frame before a.
    EXPECT_EQ(s_seen.substr(0, 8), ".bca.b.b");
}

// ------------------------------------------------------------------------------------------------ timers

namespace
{
void NoteTimer(uintptr_t parameter, float seconds)
{
    s_seen += static_cast<char>(parameter);
    if (parameter == 'r')
        EvtTimerAdd(NoteTimer, 'r', 0);
    if (parameter == 'x')
        EvtTimerRemove(NoteTimer, 'y');     // due in the same frame
    if (parameter != 'q')
        return;
    EXPECT_GE(seconds, 0.05f);
    EvtPostQuit();
}
}

TEST_F(Evt, TimersFireOnceAtTheFrameAfterTheirTime)
{
    EvtSetMaxFps(100);
    Run(
        [](const EvtInfo&, const void*)
        {
            EvtTimerAdd(NoteTimer, 'q', 0.05f);
            EvtTimerAdd(NoteTimer, 'y', 0.003f);
            EvtTimerAdd(NoteTimer, 'x', 0.002f);
            EvtTimerAdd(NoteTimer, '0', 0);
            EvtTimerAdd(NoteTimer, 'z', 0);
            EvtTimerRemove(NoteTimer, 'z');
        });
    EXPECT_EQ(s_seen, "0xq");
}

// A timer that adds itself again at once must not keep the frame from ending.
TEST_F(Evt, ATimerThatComesBackWaitsForTheNextFrame)
{
    static int frames;
    frames = 0;
    Run(
        [](const EvtInfo&, const void*)
        {
            EvtRegisterHandler(EvtType::FRAME, OnEvent, 0);
            s_onEvent = [](const EvtInfo&, const void*)
            {
                if (++frames == 3)
                    EvtPostQuit();
            };
            EvtTimerAdd(NoteTimer, 'r', 0);
        });
    EXPECT_EQ(s_seen, "rrr");
}

// ------------------------------------------------------------------------------------------------ recordings

namespace
{
const std::string SECRET = "s3cret";

// A start payload as a program has it: a flag and a password of wide characters.
std::string StartPayload()
{
    std::string payload = "F...";
    for (const char c : SECRET + std::string(4, '\0') + "old")
        payload += {c, '\0'};
    return payload;
}
constexpr EvtSecretText SECRET_PLACE = {4, 13};

// Adds up what the handlers see. The recorded run ends itself; the replay ends with the recording.
void Listen(bool record)
{
    for (const EvtType type : {EvtType::TICK, EvtType::APPLICATION, EvtType::FRAME, EvtType::OUT_OF_STEP})
        EvtRegisterHandler(type, OnEvent, 0);
    s_onEvent = [record](const EvtInfo& info, const void* payload)
    {
        EXPECT_EQ(info.replayed, !record && info.type != EvtType::OUT_OF_STEP);
        s_seen += std::to_string(static_cast<int>(info.type)) + ":";
        if (info.size >= sizeof(EvtNumber))
            s_seen += std::to_string(Number(payload));
        s_seen += ' ';
        if (info.frame)
            info.frame->check = std::hash<std::string>()(s_seen);
        if (record && info.frame && s_seen.size() > 500)
            EvtPostQuit();
    };
}
}

TEST_F(Evt, AReplayDoesTheSameAgain)
{
    TestRoot root;
    root.Write("notes", "of the user");
    std::filesystem::create_symlink("notes", root / "record");
    std::thread poster;
    Run(
        [&poster](const EvtInfo& info, const void* payload)
        {
            EXPECT_EQ(std::memcmp(static_cast<const EvtStart*>(payload) + 1, StartPayload().data(), info.size - 16), 0);
            Listen(true);
            poster = std::thread(
                [context = EvtGetContext()]
                {
                    for (uint32_t i = 0; EvtPost(context, 0, i, &i, sizeof i); ++i)
                        std::this_thread::yield();
                });
        },
        StartPayload(), u"C:\\record", SECRET_PLACE);
    poster.join();     // the context that it posts to ends with the next line
    End();
    const std::string recorded = std::exchange(s_seen, "");

    using std::filesystem::perms;
    EXPECT_EQ(std::filesystem::status(root / "record").permissions(), perms::owner_read | perms::owner_write);
    EXPECT_EQ(root.Read("notes"), "of the user") << "nobody leads a recording elsewhere";
    const std::string file = root.Read("record");
    EXPECT_EQ(file.find(StartPayload().substr(4, 4)), file.npos);
    EXPECT_EQ(file.find('o' + std::string(1, '\0') + 'l'), file.npos);     // what stood behind the password

    Replay(
        [](const EvtInfo& info, const void* payload)
        {
            const char* text = reinterpret_cast<const char*>(static_cast<const EvtStart*>(payload) + 1);
            EXPECT_EQ(info.size, sizeof(EvtStart) + StartPayload().size());
            EXPECT_EQ(std::string(text, 18), "F..." + std::string("*\0*\0*\0*\0*\0*\0\0\0", 14));
            EXPECT_TRUE(EvtIsPlayback());
            Listen(false);
        });
    EXPECT_EQ(s_seen, recorded);
    EXPECT_EQ(s_seen.find("7:"), s_seen.npos);
}

TEST_F(Evt, AReplayThatGoesAnotherWayIsTold)
{
    TestRoot root;
    Run([](const EvtInfo&, const void*) { Listen(true); }, "", u"C:\\record");
    End();
    s_seen = "different";
    Replay([](const EvtInfo&, const void*) { Listen(false); });
    EXPECT_NE(s_seen.find("7:"), s_seen.npos);
}

TEST_F(Evt, RecordingsThatAreTooLongAreDroppedAndTheLogTellsIt)
{
    TestRoot root;
    static int told;
    const LogSink hear = [](uint32_t, const char16_t* text)
    { told += std::u16string_view(text).find(u"too long") != std::u16string_view::npos; };
    LogAddSink(hear);
    const struct
    {
        uint32_t size, count;
        bool isSaved;
    } cases[] = {{60'000, 80, true}, {60'000, 90, false}, {65'535 - 12, 1, true}, {65'536 - 12, 1, false}};
    for (const auto& c : cases)
    {
        told = 0;
        Run(
            [&c](const EvtInfo&, const void*)
            {
                const std::string bytes(c.size, 'x');
                for (uint32_t i = 0; i < c.count; ++i)
                    EvtPost(EvtGetContext(), 0, i, bytes.data(), c.size);
                EvtPostQuit();
            },
            "", u"C:\\record");
        End();
        EXPECT_EQ(std::filesystem::remove(root / "record"), c.isSaved) << c.size << " * " << c.count;
        EXPECT_EQ(told, c.isSaved ? 0 : 1) << c.size << " * " << c.count;
    }
    LogRemoveSink(hear);
}

// The log may lie on the same full disk.
TEST_F(Evt, TheUserHearsOfARecordingThatIsNotWhole)
{
    const TestRoot root;
    testing::internal::CaptureStderr();
    Run([](const EvtInfo&, const void*) { EvtPostQuit(); }, "", u"C:\\missing\\record");
    End();
    const std::string told = testing::internal::GetCapturedStderr();
    EXPECT_NE(told.find("Failed to save game record"), told.npos) << told;
}

// Record files come from outside: whatever they hold, the replay ends, and handlers see whole events only.
TEST_F(Evt, DamagedRecordingsEndTheReplay)
{
    TestRoot root;
    const auto word = [](uint32_t value) { return std::string(reinterpret_cast<const char*>(&value), 4); };
    const std::string header = word(EVT_REC_MAGIC) + word(AppGetBuild());
    const std::string start = std::string("\x84\x12\0", 3) + word(1) + word(1) + word(5) + word(2) + "hi";
    const std::string tick = "\x81" + word(10), frame = "\x82" + word(10);
    const std::string app = std::string("\x9E\x0D\0", 3) + word(0) + word(7) + word(1) + "x";
    const struct
    {
        const char* what;
        std::string file;
        std::string seen;
    } cases[] = {
        {"whole", header + start + tick + app + frame, "S1:30:2:"},
        {"no file", "", ""},
        {"7 bytes", header.substr(0, 7), ""},
        {"another magic", "x" + header.substr(1) + start, ""},
        {"another build", word(EVT_REC_MAGIC) + word(AppGetBuild() + 1) + start, ""},
        {"cut in a record", header + start + tick + app + frame.substr(0, 3), "S1:30:"},
        {"unknown type", header + start + tick + "\x7F" + frame, "S1:"},
        {"short event", header + start + tick + std::string("\x9E\x0B\0", 3) + std::string(11, 'x') + frame, "S1:"},
        {"wrong count", header + start + tick + std::string("\x9E\x0C\0", 3) + word(0) + word(7) + word(1) + frame,
         "S1:"},
        {"short start", header + std::string("\x84\x04\0", 3) + word(1) + tick, ""},
        {"tick first", header + tick + start, ""},
        {"two starts", header + start + tick + start + frame, "S1:"},
        {"quit within", header + start + "\x86" + tick + frame, "S1:2:"},
    };
    for (const auto& c : cases)
    {
        std::filesystem::remove(root / "record");
        if (!c.file.empty())
            root.Write("record", c.file);
        s_seen.clear();
        Replay(
            [](const EvtInfo&, const void*)
            {
                s_seen += 'S';
                for (const EvtType type : {EvtType::TICK, EvtType::APPLICATION, EvtType::FRAME})
                    EvtRegisterHandler(type, OnEvent, 0);
                s_onEvent = [](const EvtInfo& info, const void*)
                { s_seen += std::to_string(static_cast<int>(info.type)) + ":"; };
            });
        End();
        EXPECT_EQ(s_seen, c.seen) << c.what;
    }
}

TEST_F(Evt, PasswordsThatAreTypedArentRecorded)
{
    TestRoot root;
    Run(
        [](const EvtInfo&, const void*)
        {
            const auto type = [](char16_t character)
            {
                const EvtKey key{static_cast<uint32_t>(character), 0, 0};
                const EvtChar typed{character, 0, 0, 0};
                EvtContext& context = *EvtGetContext();
                EvtDispatchNow(context, EvtType::KEY_DOWN, &key, sizeof key, false, true);
                EvtDispatchNow(context, EvtType::CHARACTER, &typed, sizeof typed, false, true);
                return key;
            };
            const auto release = [](const EvtKey& key)
            { EvtDispatchNow(*EvtGetContext(), EvtType::KEY_UP, &key, sizeof key, false, true); };
            release(type(u'N'));
            EvtHideTyped(true);
            const EvtKey last = type(u'P');
            const EvtKey tab{KEY_TAB, 0, 0};
            EvtDispatchNow(*EvtGetContext(), EvtType::KEY_DOWN, &tab, sizeof tab, false, true);
            EvtHideTyped(false);
            release(last);     // when another field has the focus already
            release(type(u'W'));
            EvtPostQuit();
        },
        "", u"C:\\record");
    End();

    std::string keys, characters;
    const std::string file = root.Read("record");
    std::span<const uint8_t> data(reinterpret_cast<const uint8_t*>(file.data()), file.size());
    EvtRecReadHeader(data);
    for (EvtRecord record; EvtRecRead(data, record) == EvtRecResult::READ;)
    {
        if (record.type == EvtType::KEY_DOWN || record.type == EvtType::KEY_UP)
            keys += record.payload[0] == KEY_TAB ? '>' : static_cast<char>(record.payload[0]);
        if (record.type == EvtType::CHARACTER)
            characters += static_cast<char>(record.payload[0]);
    }
    EXPECT_EQ(keys, "NNX>XWW");
    EXPECT_EQ(characters, "NxW");
}

// Who asks for a key during a playback must hear what the recorded run heard.
TEST_F(Evt, WhatIsPressedDuringAPlaybackDoesntChangeIt)
{
    TestRoot root;
    Run(
        [](const EvtInfo&, const void*)
        {
            const EvtKey recorded{'R', 0, 0};
            EvtGetContext()->live.Post(EvtType::KEY_DOWN, &recorded, sizeof recorded);
            EvtTimerAdd([](uintptr_t, float) { EvtPostQuit(); }, 0, 0);
        },
        "", u"C:\\record");
    End();
    Replay(
        [](const EvtInfo&, const void*)
        {
            const EvtKey pressed{'P', 0, 0};
            EvtGetContext()->live.Post(EvtType::KEY_DOWN, &pressed, sizeof pressed);
            EvtRegisterHandler(EvtType::KEY_DOWN, OnEvent, 0);
            s_onEvent = [](const EvtInfo& info, const void*)
            {
                s_seen += info.replayed ? "recorded " : "pressed ";
                EXPECT_TRUE(EvtOsIsKeyDown('R'));
                EXPECT_FALSE(EvtOsIsKeyDown('P'));
            };
        });
    EXPECT_EQ(s_seen, "recorded pressed ");
}

// Ends the run once something was seen, however slow the machine is.
static void QuitOnceSeen(uintptr_t, float)
{
    if (s_seen.empty())
        EvtTimerAdd(QuitOnceSeen, 0, 0.05f);
    else
        EvtPostQuit();
}

// Pictures go on while a server sends more than can be handled, and the player is heard before all of it.
TEST_F(Evt, AFloodOfEventsLeavesTimeForFrames)
{
    constexpr int EVENTS = 30;
    s_onEvent = [](const EvtInfo& info, const void* payload)
    {
        if (info.type == EvtType::FRAME)
            s_seen += 'f';
        else if (info.type == EvtType::APPLICATION)
        {
            ExeSleep(10);
            s_seen += static_cast<char>('A' + static_cast<const EvtApp*>(payload)->code);
        }
        else
            s_seen += '!';
        if (s_seen.back() == 'A' + EVENTS - 1)
            EvtRequestQuit();
    };
    Run(
        [](const EvtInfo&, const void*)
        {
            for (const EvtType type : {EvtType::FRAME, EvtType::APPLICATION, EvtType::FOCUS_GAINED})
                EvtRegisterHandler(type, OnEvent, 0);
            for (uint32_t i = 0; i < EVENTS; ++i)
                EvtPost(EvtGetContext(), 1, i, nullptr, 0);
            EvtGetContext()->live.Post(EvtType::FOCUS_GAINED, nullptr, 0);
        });
    std::string events;
    for (const char seen : s_seen)
        if (seen >= 'A' && seen != 'f')
            events += seen;
    for (int i = 0; i < EVENTS; ++i)
        EXPECT_EQ(events[static_cast<size_t>(i)], 'A' + i);
    EXPECT_LT(s_seen.find('!'), s_seen.find(static_cast<char>('A' + EVENTS - 1)));
    EXPECT_GE(std::ranges::count(s_seen, 'f'), 2);
    s_seen.clear();
}

// A replay goes on at a sync point only once the same thing is there again.
TEST_F(Evt, AReplayWaitsForWhatTheRecordedRunHad)
{
    TestRoot root;
    static std::atomic<bool> isThere;
    std::thread other;
    const auto start = [&other](const EvtInfo&, const void*)
    {
        EvtRegisterHandler(EvtType::APPLICATION, OnEvent, 0);
        s_onEvent = [](const EvtInfo&, const void*)
        {
            EXPECT_TRUE(isThere);
            s_seen += "used";
        };
        isThere = false;
        other = std::thread(
            [context = EvtGetContext()]
            {
                ExeSleep(30);
                isThere = true;
                EvtSignal(context, 0xFFFFFFF0);
                if (!EvtPost(context, 0, 1, nullptr, 0))
                    s_seen += "late";
            });
    };
    Run(
        [&](const EvtInfo& info, const void* payload)
        {
            start(info, payload);
            EvtTimerAdd(QuitOnceSeen, 0, 0.05f);
        },
        "", u"C:\\record");
    other.join();
    End();
    EXPECT_EQ(std::exchange(s_seen, ""), "used");
    Replay(start);
    other.join();
    End();
    EXPECT_EQ(s_seen, "used");

    // When it never comes, the player can still leave.
    const std::string file = root.Read("record");
    root.Write("record", file.substr(0, 8 + 3 + sizeof(EvtStart)) + "\xA3wait");
    ChildProcess process(
        []
        {
            Replay([](const EvtInfo&, const void*) { EvtPostQuit(); });
            return 0;
        });
    EXPECT_EQ(process.Wait(), 0);

    // Nor does the playback wait for ever.
    ChildProcess patient(
        []
        {
            Replay([](const EvtInfo&, const void*) { EvtGetContext()->patienceMs = 50; });
            return EvtRecTakeInvalid() ? 0 : 1;
        });
    EXPECT_EQ(patient.Wait(), 0);
}

// Who asks more than the recorded run did, or something else, gets its own answers, and handlers see none of them.
TEST_F(Evt, APlaybackGetsTheAnswersThatWereRecorded)
{
    TestRoot root;
    static uint32_t machine, questions, asked;
    const auto start = [](const EvtInfo&, const void*)
    {
        EvtRegisterHandler(EvtType::APPLICATION, OnEvent, 0);
        EvtRegisterHandler(
            EvtType::OUT_OF_STEP, [](const EvtInfo&, const void*) { s_seen += "out of step: "; }, 0);
        s_onEvent = [](const EvtInfo&, const void* payload)
        {
            s_seen += std::to_string(static_cast<const EvtApp*>(payload)->code) + ": ";
            for (uint32_t i = 0; i < questions; ++i)
                s_seen += std::to_string(EvtRecall(asked, machine + i)) + " ";
        };
        EvtPost(EvtGetContext(), 0, 1, nullptr, 0);
        const std::string large(3000, 'x');
        EvtPost(EvtGetContext(), 0, 2, large.data(), 3000);
        EvtTimerAdd(
            [](uintptr_t, float)
            {
                s_seen += "timer: " + std::to_string(EvtRecall(FourCc("time"), machine));
                EvtPostQuit();
            },
            0, 0);
    };
    machine = 10;
    questions = 2;
    asked = FourCc("what");
    Run(start, "", u"C:\\record");
    End();
    EXPECT_EQ(std::exchange(s_seen, ""), "1: 10 11 2: 10 11 timer: 10");
    machine = 20;
    questions = 3;
    Replay(start);
    EXPECT_EQ(std::exchange(s_seen, ""), "1: 10 11 22 2: 10 11 22 timer: 10");
    End();
    questions = 1;
    asked = FourCc("else");
    Replay(start);
    EXPECT_EQ(s_seen, "1: out of step: 20 2: out of step: 20 timer: 10");
}

// ------------------------------------------------------------------------------------------------ ends

namespace
{
void Fault(uintptr_t, float)
{
    asm volatile("movl $1, 0x30" ::: "memory");
}

void OverflowStack(uintptr_t, float)
{
    asm volatile("1: call 1b" ::: "memory");
}
}

TEST_F(Evt, AnExceptionInAStepSavesTheRecordingAndEndsTheProcess)
{
    TestRoot root;
    for (const EvtTimerProc fail : {Fault, OverflowStack})
    {
        ChildProcess process(
            [fail]
            {
                EdReportPrepare();     // as every program does that knows its user folder
                Run([fail](const EvtInfo&, const void*) { EvtTimerAdd(fail, 0, 0); }, "", u"C:\\record");
                return 0;
            });
        EXPECT_EQ(process.Wait(), 1);
        EXPECT_GT(root.Read("record").size(), 8u);
        std::filesystem::remove(root / "record");
    }
}

// A library may end the process while the game runs: the workers are still at work when the exit routines come.
namespace
{
enum class ExitRoutine
{
    NOTHING,
    TAKES_TIME,
    MUST_NOT_RUN
};
constinit std::atomic<ExitRoutine> s_exitRoutine = ExitRoutine::NOTHING;

// What was registered first runs last, after the static objects are gone.
[[gnu::constructor(101)]] void RegisterExitRoutine()
{
    std::atexit(
        []
        {
            if (s_exitRoutine == ExitRoutine::TAKES_TIME)
                std::this_thread::sleep_for(std::chrono::milliseconds(50));
            else if (s_exitRoutine == ExitRoutine::MUST_NOT_RUN)
                _exit(9);
        });
}
}

TEST_F(Evt, AnExitUnderTheWorkersIsClean)
{
    constexpr int CODE = 7;
    const auto end = [](ExitRoutine routine)
    {
        s_exitRoutine = routine;
        std::exit(CODE);
    };
    ChildProcess onMainThread(
        [end]() -> int
        {
            s_onStart = [](const EvtInfo&, const void*) {};
            EvtRun(OnStart, 0, nullptr, nullptr, {});
            ExeSleep(20);
            end(ExitRoutine::TAKES_TIME);
            return 0;
        });
    EXPECT_EQ(onMainThread.Wait(), CODE);

    ChildProcess onGameThread(
        [end]() -> int
        {
            Run([end](const EvtInfo&, const void*) { end(ExitRoutine::MUST_NOT_RUN); });
            return 0;
        });
    EXPECT_EQ(onGameThread.Wait(), CODE);
}

TEST_F(Evt, TheProcessAlwaysEnds)
{
    // Without any context.
    EvtRequestQuit();
    ExeRun();
    End();

    // Asked before the context exists, during its first event, from another thread, and by itself.
    for (int i = 0; i < 400; ++i)
    {
        if (i % 4 == 0)
            EvtRequestQuit();
        std::thread other;
        if (i % 4 == 2)
            other = std::thread(
                [i]
                {
                    std::this_thread::sleep_for(std::chrono::microseconds(i * 3));
                    EvtRequestQuit();
                });
        Run(
            [i](const EvtInfo&, const void*)
            {
                if (i % 4 == 1)
                    EvtRequestQuit();
                if (i % 4 == 3)
                    EvtPostQuit();
            });
        if (other.joinable())
            other.join();
        End();
    }
}
