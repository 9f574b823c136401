#include "Frame/FrameFixture.h"

#include "Base/rtl/Random.h"
#include "Core/TestDevice.h"
#include "Events/GameShow.h"
#include "Graphics/Core/EvtGr.h"

#include <chrono>
#include <cmath>
#include <functional>

namespace
{
GAME_EVENT(2, LoopTestEvent);

// Notes what comes with each frame, and does what the test wants in a timer's message.
class Watcher : public CtlInstance
{
public:
    void Tick(const FrTickMsg& in) { Note("tick", in.seconds); }
    void Update() { FrameFixture::Note("update"); }
    void Timer(const FrTimerMsg& in)
    {
        Note("timer" + std::to_string(in.timer), in.seconds);
        if (s_deed)
            s_deed(Frame());
    }
    void Place() { FrameFixture::Note("place"); }
    void Render(const FrRenderMsg& in) { Note("render", in.seconds); }
    void Build() { FrameFixture::Note("build"); }
    void RenderEnd() { FrameFixture::Note("end"); }

    static inline std::function<void(FrameId)> s_deed;

private:
    static void Note(const std::string& word, float seconds)
    {
        FrameFixture::Note(word + ":" + std::to_string(std::lround(seconds * 1000)));
    }
};
constexpr FrRow<Watcher> ROWS[] = {
    FrHear<FrTickMsg, &Watcher::Tick>,           FrHear<FrUpdateMsg, &Watcher::Update>,
    FrOn<FrTimerMsg, &Watcher::Timer>,           FrOn<FrLayoutMsg, &Watcher::Place>,
    FrHear<FrRenderMsg, &Watcher::Render>,       FrOn<FrBuildMsg, &Watcher::Build>,
    FrHear<FrRenderEndMsg, &Watcher::RenderEnd>,
};
constinit const FrClass WATCHER = {.rows = ROWS};

class FrLoopTest : public FrameFixture
{
protected:
    void SetUp() override
    {
        FrInit(m_test.device);
        m_frame = FrCreate(FR_ROOT, {.proc = &WATCHER, .style = FR_STYLE_FILL});
        TakeTrace();
    }
    void TearDown() override
    {
        Watcher::s_deed = nullptr;
        FrShutdown();
        EvtGrReleaseDevice();
    }

    template <typename Payload>
    static void Send(EvtType type, const Payload& payload, EvtFrame* frame = nullptr)
    {
        FrHandleEvent({.type = type, .size = sizeof payload, .live = true, .frame = frame}, &payload);
    }
    static std::string Step(uint32_t ms, EvtFrame* frame = nullptr)
    {
        Send(EvtType::TICK, EvtNumber{ms});
        Send(EvtType::FRAME, EvtNumber{ms}, frame);
        return TakeTrace();
    }

    TestDevice m_test;
    FrameId m_frame{};
};
}

TEST_F(FrLoopTest, EachFrameIsUpdatedPlacedBuiltAndShown)
{
    Send(EvtType::WINDOW_SIZE, EvtPair{800, 600});
    FrTimerSet(m_frame, 7, 0.2f);
    m_test.layer.Take(DdiOp::PRESENT);
    EXPECT_EQ(Step(250), "tick:250 update timer7:250 place render:250 build end");
    EXPECT_EQ(Step(250), "tick:250 update render:250 end");
    EXPECT_EQ(m_test.layer.Take(DdiOp::PRESENT).size(), 2);
}

TEST_F(FrLoopTest, TheTimeWithoutAPictureGoesToTheNextOne)
{
    Send(EvtType::WINDOW_SIZE, EvtPair{800, 600});
    Step(250);
    Send(EvtType::WINDOW_SIZE, EvtPair{0, 0});
    m_test.layer.Take(DdiOp::PRESENT);
    const auto start = std::chrono::steady_clock::now();
    for (int i = 0; i < 4; ++i)
        EXPECT_EQ(Step(500), "tick:500 update");
    EXPECT_GE(std::chrono::steady_clock::now() - start, std::chrono::milliseconds(4)) << "the processor rests, too";
    EXPECT_EQ(m_test.layer.Take(DdiOp::PRESENT).size(), 4);     // which also keep the pace
    Send(EvtType::WINDOW_SIZE, EvtPair{800, 600});
    EXPECT_EQ(Step(250), "tick:250 update place render:2000 build end");
    EXPECT_EQ(Step(250), "tick:250 update render:250 end");

    Send(EvtType::WINDOW_SIZE, EvtPair{0, 0});
    Step(100'000);
    Send(EvtType::WINDOW_SIZE, EvtPair{800, 600});
    EXPECT_EQ(Step(250), "tick:250 update place render:60000 build end");
}

TEST_F(FrLoopTest, StepsDontWaitForRarePictures)
{
    Send(EvtType::WINDOW_SIZE, EvtPair{800, 600});
    Step(250);
    FrLimitPictures(2);
    EXPECT_EQ(Step(250), "tick:250 update");
    EXPECT_EQ(Step(250), "tick:250 update render:500 end");
    EXPECT_EQ(Step(250), "tick:250 update");
    FrLimitPictures(0);
    EXPECT_EQ(Step(250), "tick:250 update render:500 end");
    EXPECT_EQ(Step(250), "tick:250 update render:250 end");

    // The first short steps after long ones stand for more time than has gone by.
    const auto shows = [](uint32_t ms) { return Step(ms).find("render") != std::string::npos; };
    for (int i = 0; i < 20; ++i)
        EXPECT_TRUE(shows(240)) << i;
    FrLimitPictures(2);
    for (int i = 0; i < 24; ++i)
        EXPECT_FALSE(shows(20)) << i;
    EXPECT_TRUE(shows(40));
    FrLimitPictures(0);
}

// So a playback notices that it went another way.
TEST_F(FrLoopTest, GameEventsCountInTheCheckOfAFrame)
{
    const auto check = [](void (*post)())
    {
        RandomSeed(1, 2);
        post();
        EvtFrame frame{};
        Step(16, &frame);
        return frame.check;
    };
    const uint64_t quiet = check([] {});
    EXPECT_EQ(check([] {}), quiet);
    EXPECT_EQ(check([] { GameShow(LoopTestEvent{}); }), quiet) << "content may come in another frame";
    EXPECT_NE(check([] { GamePost(LoopTestEvent{}); }), quiet);
}

// --- Timers ---

TEST_F(FrLoopTest, TimersComeOnceEach)
{
    FrTimerSet(m_frame, 1, 0.1f);
    FrTimerSet(m_frame, 1, 0.5f);
    FrTimerSet(m_frame, 2, 0.1f);
    FrTimerSet(m_frame, 3, 0);
    FrTimerKill(m_frame, 2);
    FrTimerAdvance(0.3f);
    EXPECT_EQ(TakeTrace(), "timer1:300 timer3:300");
    FrTimerAdvance(0.3f);
    EXPECT_EQ(TakeTrace(), "timer1:600");
}

TEST_F(FrLoopTest, AHandlerMaySetAndEndTimers)
{
    // One that is set anew each time comes once a step.
    Watcher::s_deed = [](FrameId frame) { FrTimerSet(frame, 1, 0); };
    FrTimerSet(m_frame, 1, 0);
    FrTimerAdvance(0.1f);
    FrTimerAdvance(0.1f);
    EXPECT_EQ(TakeTrace(), "timer1:100 timer1:100");

    Watcher::s_deed = [](FrameId frame) { FrTimerKill(frame, 2); };
    FrTimerSet(m_frame, 2, 0);
    FrTimerSet(m_frame, 2, 1);
    FrTimerAdvance(0.1f);
    EXPECT_EQ(TakeTrace(), "timer1:100");

    Watcher::s_deed = FrDestroy;
    FrTimerSet(m_frame, 3, 0);
    FrTimerSet(m_frame, 4, 0);
    FrTimerAdvance(0.1f);
    FrTimerAdvance(2);
    EXPECT_EQ(TakeTrace(), "timer3:100");
}
