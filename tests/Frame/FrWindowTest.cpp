// Windows under a real mouse: what xdotool does on a display, and what a playback makes of it.

#include "Base/rtl/Crc.h"
#include "Graphics/Core/GrDev.h"
#include "Platform/Exe/ExeThread.h"
#include "Support/OnDisplay.h"
#include "Support/TestRoot.h"
#include "Ui/Frame/FrInt.h"

#include <chrono>
#include <cmath>
#include <mutex>
#include <thread>

namespace
{
constexpr ImgSize SCREEN = {800, 600};

struct Parcel
{
    uint32_t content;
};

// A plain box: its upper edge moves it, its other edges resize it. A press further inside begins a drag, and what is dropped
// there is added up. With the key focus it keeps what is typed.
class Pane : public CtlInstance
{
public:
    void FindZone(FrEdgeHitMsg& in)
    {
        constexpr float CAPTION = 24, EDGE = 8;
        const bool isLeft = in.x < EDGE, isRight = in.x >= in.width - EDGE, isLow = in.y < EDGE;
        if (in.zone == FrZone::NONE)
            return;
        if (isLow)
            in.zone = isLeft ? FrZone::BOTTOM_LEFT : isRight ? FrZone::BOTTOM_RIGHT : FrZone::BOTTOM;
        else if (isLeft || isRight)
            in.zone = isLeft ? FrZone::LEFT : FrZone::RIGHT;
        else if (in.y >= in.height - CAPTION)
            in.zone = FrZone::CAPTION;
    }
    void Press()
    {
        FrSetKeyFocus(Frame());
        FrDragBegin(Frame(), OsMouseButton::LEFT, FrDragMode::RELEASE, Parcel{7});
    }
    void Accept(FrDragOverMsg& in) { in.answer = in.As<Parcel>() ? 1 : 0; }
    void Drop(const FrDropMsg& in) { m_dropped += in.As<Parcel>()->content; }
    void Type(const FrCharMsg& in) { m_typed += static_cast<char>(in.character); }

    // In pixels, from the upper left corner.
    std::string Describe() const
    {
        const auto pixels = [](float units) { return std::to_string(std::lround(units / FrGetPixelSize())) + " "; };
        const Vec2 place = FrGetPositionFromTop(Frame());
        const FrArea size = FrGetSize(Frame());
        return pixels(place.x) + pixels(place.y) + pixels(size.width) + pixels(size.height) + m_typed +
               std::to_string(m_dropped);
    }

private:
    uint32_t m_dropped = 0;
    std::string m_typed;
};
constexpr FrRow<Pane> PANE_ROWS[] = {
    FrOn<FrEdgeHitMsg, &Pane::FindZone>, FrOn<FrPressMsg, &Pane::Press>, FrOn<FrDragOverMsg, &Pane::Accept>,
    FrOn<FrDropMsg, &Pane::Drop>,        FrOn<FrCharMsg, &Pane::Type>,
};
constinit const FrClass PANE = {.rows = PANE_ROWS, .base = &FrColorFillProc, .style = FR_STYLE_WINDOW};

// Tells the test how things stand in each frame, and the recording, too.
class Reporter : public CtlInstance
{
public:
    // Once the window has a size.
    void Open()
    {
        for (uint32_t i = 0; i < 2 && !FrIsValid(Child(1)); ++i)
        {
            const float pixel = FrGetPixelSize();
            const FrameId pane = FrCreate(Frame(), {.id = i, .proc = &PANE});
            FrSetMouseMask(pane, FR_MOUSE_DROP);
            FrSetPositionFromTop(pane, Vec2{100 + 400 * float(i), 100} * pixel);
            FrSetSize(pane, {200 * pixel, 150 * pixel});
        }
        // A playback may have something in the way that wasn't there, or came later.
        if (EvtIsPlayback() && !FrIsValid(Child(2)))
            FrCreate(Frame(), {.id = 2, .proc = &FrColorFillProc, .style = FR_STYLE_WINDOW | FR_STYLE_FILL});
    }
    void Update(const FrUpdateMsg& in)
    {
        std::string state;
        for (uint32_t i = 0; i < 2 && FrIsValid(Child(i)); ++i)
            state += static_cast<Pane*>(FrFind(Child(i))->top->object.get())->Describe() + (i ? "" : " | ");
        in.frame->check ^= CrcCompute(0, state.data(), state.size());
        const std::lock_guard lock(s_lock);
        s_state = state;
    }

    static std::string GetState()
    {
        const std::lock_guard lock(s_lock);
        return s_state;
    }

private:
    static inline std::mutex s_lock;
    static inline std::string s_state;
};
constexpr FrRow<Reporter> REPORTER_ROWS[] = {
    FrHear<FrScreenSizeMsg, &Reporter::Open>,
    FrHear<FrUpdateMsg, &Reporter::Update>,
};
constinit const FrClass REPORTER = {.rows = REPORTER_ROWS, .style = FR_STYLE_FILL};

void OnOutOfStep(const EvtInfo&, const void*)
{
    ADD_FAILURE() << "the playback goes another way";
    EvtPostQuit();
}

void OnStart(const EvtInfo&, const void*)
{
    EvtRegisterHandler(
        EvtType::QUIT, [](const EvtInfo&, const void*) { FrShutdown(); }, 0);
    EvtRegisterHandler(EvtType::OUT_OF_STEP, OnOutOfStep, 0);
    const Owned<HGrDevice> device(GrDeviceCreate(GrApi::DIRECT3D_9, 0));
    GrDeviceSelectSettingBank(device.get(), GrBank::WINDOWED);
    GrDeviceSetSetting(device.get(), GrBank::WINDOWED, GR_SET_WIDTH, SCREEN.width);
    GrDeviceSetSetting(device.get(), GrBank::WINDOWED, GR_SET_HEIGHT, SCREEN.height);
    GrDeviceSetSetting(device.get(), GrBank::WINDOWED, GR_SET_FRAME_RATE, 30);
    GrDeviceSetWindowTitle(device.get(), u"Frames");
    FrInit(device.get());
    FrCreate(FR_ROOT, {.proc = &REPORTER});
}

void End()
{
    ExeShutdown();
    EvtShutdown();
}

// What the hand does, and how things stand then.
struct Deed
{
    std::string commands;     // of xdotool, with W for the window
    const char* state;
};

bool Comes(const std::string& state)
{
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(100);
    while (Reporter::GetState() != state)
    {
        if (std::chrono::steady_clock::now() > end)
        {
            ADD_FAILURE() << "expected: " << state << "\nfound:    " << Reporter::GetState();
            return false;
        }
        std::this_thread::sleep_for(std::chrono::milliseconds(50));
    }
    return true;
}

std::string Drag(const char* from, const char* to)
{
    return std::string("mousemove --window W ") + from + " mousedown 1 mousemove --window W " + to + " mouseup 1";
}
}

TEST_ON_DISPLAY(FrWindow, IsMovedResizedMinimisedAndDraggedAndAPlaybackDoesTheSame, "export LP_NUM_THREADS=0")
{
    const Deed deeds[] = {
        {"", "100 100 200 150 0 | 500 100 200 150 0"},
        {Drag("200 110", "230 390"), "130 380 200 150 0 | 500 100 200 150 0"},
        {Drag("328 528", "378 548"), "130 380 250 170 0 | 500 100 200 150 0"},     // the lower right corner
        {Drag("502 200", "452 200"), "130 380 250 170 0 | 450 100 250 150 0"},     // the left edge
        {Drag("200 460", "600 180"), "130 380 250 170 0 | 450 100 250 150 7"},
        {"type ab", "130 380 250 170 ab0 | 450 100 250 150 7"},
        {"windowminimize --sync W windowactivate --sync W sleep 1 type c", "130 380 250 170 abc0 | 450 100 250 150 7"},
        {"windowsize W 800 540", "130 370 250 170 abc0 | 450 100 250 150 7"},     // it stays on the screen
    };
    const TestRoot root;
    std::string last;
    std::thread hand(
        [&]
        {
            for (const Deed& deed : deeds)
            {
                std::string commands = deed.commands;
                for (size_t at = 0; (at = commands.find('W', at)) != commands.npos; at += 2)
                    commands.replace(at, 1, "$w");
                const std::string line =
                    "w=$(xdotool search --sync --onlyvisible --name '^Frames$') && xdotool " + commands;
                EXPECT_EQ(deed.commands.empty() ? 0 : std::system(line.c_str()), 0) << commands;
                if (!Comes(deed.state))
                    break;
            }
            last = Reporter::GetState();
            EvtRequestQuit();
        });
    EvtRun(OnStart, 0, nullptr, u"C:\\record");
    ExeRun();
    hand.join();
    End();

    EXPECT_TRUE(EvtRunPlayback(OnStart, u"C:\\record"));
    ExeRun();
    End();
    EXPECT_EQ(Reporter::GetState(), last);
}
