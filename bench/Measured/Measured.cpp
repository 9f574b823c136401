// The client as it is played, but for a device layer that draws nothing: it logs in, plays by itself, and writes down what
// that costs, a figure a line. ProgramBench starts it, and says by variables what it shall do.

#include "Measured/Keys.h"
#include "Measured/ReadingLayer.h"
#include "Measured/Report.h"
#include "Support/Allocations.h"
#include "Support/OpenedFiles.h"
#include "Support/QueueClock.h"

#include "AgentView/AvApi.h"
#include "Base/rtl/File.h"
#include "Client/Character/ChCli.h"
#include "Engine/Agent/Agent.h"
#include "Platform/Evt/EvtApi.h"
#include "Platform/Main/MainCli.h"
#include "Ui/Frame/Frame.h"
#include "Ui/Game/View/GmView.h"
#include "Ui/Shell/UiApi.h"

#include <optional>

namespace
{
constexpr DdiSize SCREEN = {1920, 1080};

double ThreadSeconds()
{
    timespec time;
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_nsec) * 1e-9;
}

// --- The frames ---

// What the game thread does from a tick to the end of its frame.
struct Frame
{
    double work;        // seconds of the processor
    double seconds;     // with those of waiting for files and locks, but not for a processor or the display
    size_t allocations;
};

class Frames
{
public:
    void Begin()
    {
        m_work = ThreadSeconds();
        m_start = Now() - m_queue.Seconds();
        m_allocations = g_allocations;
    }
    void End()
    {
        if (m_all.size() < m_all.capacity())
            m_all.push_back(
                {ThreadSeconds() - m_work, Now() - m_queue.Seconds() - m_start, g_allocations - m_allocations});
    }

    // From now on, without taking memory while it goes on.
    void Watch(double seconds)
    {
        m_all.clear();
        m_all.reserve(static_cast<size_t>(seconds * 100));
    }
    const std::vector<Frame>& All() const { return m_all; }

private:
    const QueueClock m_queue;
    double m_work = 0, m_start = 0;
    size_t m_allocations = 0;
    std::vector<Frame> m_all;
};

// --- The player ---

class Player
{
public:
    explicit Player(ReadingLayer& layer) : m_layer(layer) {}

    void BeginFrame() { m_frames.Begin(); }
    void EndFrame()
    {
        m_frames.End();
        (this->*m_step)();
        m_layer.WaitForDisplay();     // what is pressed meanwhile is for the next frame, and the time that goes by, too
    }

private:
    static constexpr std::pair<WPARAM, GmWindow> WINDOWS[] = {
        {'I', GmWindow::INVENTORY}, {'K', GmWindow::DECK_BUILDER}, {'L', GmWindow::QUEST}};

    using Step = void (Player::*)();
    void GoOn(Step step)
    {
        m_step = step;
        m_since = Now();
    }
    bool HasWaited(double seconds) const { return Now() - m_since > seconds; }

    void LogIn()
    {
        const FrameId focus = FrGetKeyFocus();
        if (UiGetState() != UiScreen::LOGIN || focus == FrameId{} || !FrIsEnabled(focus))
            return;
        Report("login", Now() - std::stod(Variable("KY_MEASURE_START")));
        KeepFiles("login");
        if (Variable("KY_MEASURE_SECONDS").empty())
            return Quit();
        Type("throw-away");
        Press(VK_RETURN);
        GoOn(&Player::Choose);
    }

    void Choose()
    {
        constexpr double UNTIL_ALL_IS_THERE = 3;
        if (UiGetState() != UiScreen::CHOOSING)
            m_since = Now();
        if (!HasWaited(UNTIL_ALL_IS_THERE))
            return;
        TakeOpenedFiles();
        Press(VK_RETURN);
        GoOn(&Player::Arrive);
    }

    // Until the character takes its first step.
    void Arrive()
    {
        const AgentId own = CharCliPlayerGetAgent();
        if (own == AgentId{})
            return;
        const PathPos place = AgGetAgentPosition(own);
        if (!m_start)
            m_start = place;
        PostKey(WM_KEYUP, 'W');
        if (place.x == m_start->x && place.y == m_start->y)
            return PostKey(WM_KEYDOWN, 'W');     // anew for each frame: one that can't take it yet forgets it
        Report("arrival", Now() - m_since);
        KeepFiles("arrival");
        GoOn(&Player::OpenWindows);
    }

    void OpenWindows()
    {
        constexpr double SETTLES = 2;
        m_seconds = std::stod(Variable("KY_MEASURE_SECONDS"));
        if (!m_seconds)
            return Quit();
        if (!HasWaited(SETTLES))
            return;
        for (const auto& [key, window] : WINDOWS)
            if (GmWindowFind(window) == FrameId{})     // else it has stayed open since the last time
                Press(key);
        GoOn(&Player::Settle);
    }

    void Settle()
    {
        constexpr double SETTLES = 15;
        if (!HasWaited(SETTLES))
            return;
        constexpr size_t CROWD = 25;
        for (const auto& [key, window] : WINDOWS)
            Require(GmWindowFind(window) != FrameId{}, "an open window");
        Require(AvEnumAgents(FILTER_CHARACTERS).size() > CROWD, "a crowd");
        m_frames.Watch(m_seconds);
        g_countsAllocations = true;
        GoOn(&Player::Play);
    }

    void Play()
    {
        if (!HasWaited(m_seconds))
            return;
        g_countsAllocations = false;
        const std::vector<Frame>& frames = m_frames.All();
        double work = 0;
        for (const Frame& frame : frames)
            work += frame.work;
        Report("mean", work / static_cast<double>(frames.size()));
        Report("worst", std::ranges::max(frames, {}, &Frame::work).work);
        Report("longest", std::ranges::max(frames, {}, &Frame::seconds).seconds);
        std::vector<double> allocations;
        for (const Frame& frame : frames)
            allocations.push_back(static_cast<double>(frame.allocations));
        Report("allocations", Median(allocations));     // blows and spells begin in some, but not in most

        Report("shown", static_cast<double>(m_layer.BytesShown()));
        long pages = 0;
        std::ifstream("/proc/self/statm").ignore(20, ' ') >> pages;
        Report("memory", static_cast<double>(pages) * 4096 - static_cast<double>(m_layer.OwnBytes()));
        Quit();
    }

    void Quit()
    {
        EvtRequestQuit();
        GoOn(&Player::Rest);
    }
    void Rest() {}

    // Whoever asks for them has a folder for each part.
    static void KeepFiles(const char* name)
    {
        const std::string folder = Variable("KY_MEASURE_FILES");
        if (folder.empty())
            return;
        for (const auto& [id, stream] : TakeOpenedFiles())
        {
            const FileContent content(FileRef(id, stream));
            const std::string file =
                folder + '/' + name + '/' + std::to_string(IdNumber(id)) + '-' + std::to_string(stream);
            std::ofstream(file, std::ios::binary)
                .write(reinterpret_cast<const char*>(content.Bytes().data()),
                       static_cast<std::streamsize>(content.Bytes().size()));
        }
    }

    ReadingLayer& m_layer;
    Frames m_frames;
    Step m_step = &Player::LogIn;
    double m_since = Now();
    double m_seconds = 0;
    std::optional<PathPos> m_start;
};

constinit Player* s_player = nullptr;
void (*s_createRootFrame)() = nullptr;
constinit ReadingLayer* s_layer = nullptr;
}

int main()
{
    ReadingLayer layer(SCREEN);
    s_layer = &layer;
    s_createRootFrame =
        std::exchange(g_mainServices.createRootFrame,
                      []
                      {
                          s_createRootFrame();
                          s_player = new Player(*s_layer);     // on the game thread, whose times it takes
                          constexpr uint32_t FIRST = UINT32_MAX, LAST = 0;
                          EvtRegisterHandler(
                              EvtType::TICK, [](const EvtInfo&, const void*) { s_player->BeginFrame(); }, FIRST);
                          EvtRegisterHandler(
                              EvtType::FRAME, [](const EvtInfo&, const void*) { s_player->EndFrame(); }, LAST);
                      });
    return ExeMain();
}
