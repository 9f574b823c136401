// The client as it is played by somebody who never rests: goes into the world whenever he isn't there, opens one window
// beside the other, clicks anywhere and presses any key. Without a display, its device layer draws nothing, and so it is
// quicker. tests/Program/provoke starts it, and says by variables for how many seconds, and with which random numbers.

#include "Measured/Keys.h"
#include "Measured/ReadingLayer.h"

#include "Base/Error/Check.h"
#include "Base/rtl/Log.h"
#include "Base/rtl/Str.h"
#include "Platform/Main/MainCli.h"
#include "Sound/SndApi.h"
#include "Ui/Frame/Frame.h"
#include "Ui/Game/View/GmView.h"
#include "Ui/Shell/UiApi.h"

#include <chrono>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <optional>
#include <random>
#include <unistd.h>

namespace
{
constexpr DdiSize SCREEN = {1280, 960};
constexpr time_t MOST_SECONDS = 5;     // of the processor, that one frame may take: the longest so far took 0.6
constexpr double TOLD_SECONDS = 0.5;

uint32_t Variable(const char* name)
{
    const char* value = std::getenv(name);
    return value ? static_cast<uint32_t>(std::atoi(value)) : 0;
}

// Tells where the game thread is when a frame never ends.
class Patience
{
public:
    Patience()
    {
        sigevent event = {};
        event.sigev_notify = SIGEV_THREAD_ID;
        event.sigev_signo = SIGABRT;
        event._sigev_un._tid = gettid();
        timer_create(CLOCK_THREAD_CPUTIME_ID, &event, &m_timer);
    }
    void Renew()
    {
        timespec now;
        clock_gettime(CLOCK_THREAD_CPUTIME_ID, &now);
        const double seconds = static_cast<double>(now.tv_sec) + static_cast<double>(now.tv_nsec) * 1e-9;
        if (const double taken = seconds - std::exchange(m_seconds, seconds); taken > TOLD_SECONDS)
            std::fprintf(stderr, "A frame took %.1f s\n", taken);
        const itimerspec end = {{}, {MOST_SECONDS, 0}};
        timer_settime(m_timer, 0, &end, nullptr);
    }

private:
    timer_t m_timer;
    double m_seconds = 0;     // that the game thread had worked before this frame
};

class Player
{
public:
    void EndFrame()
    {
        m_patience.Renew();
        const UiScreen screen = UiGetState();
        if (screen != m_screen)
            std::fprintf(stderr, "He sees screen %u\n", static_cast<uint32_t>(screen));
        if (m_screen == UiScreen::GAME && screen != m_screen)
            for (const WPARAM key : KEYS)     // held with Ctrl or Shift, Enter would play no character
                PostKey(WM_KEYUP, key);
        m_screen = screen;
        if (Clock::now() > m_end)
            return EvtRequestQuit();
        if (screen == UiScreen::GAME)
            return Play();
        if (Clock::now() < m_next)
            return;
        m_next = Clock::now() + std::chrono::milliseconds(500);
        GoOn();
    }

private:
    using Clock = std::chrono::steady_clock;

    uint32_t Any(uint32_t end) { return static_cast<uint32_t>(m_random() % end); }

    void GoOn()
    {
        if (Any(10) == 0)
            return Click();
        if (m_screen == UiScreen::LOGIN && Any(2))
            Type("throw-away");
        Press(Any(20) ? VK_RETURN : VK_ESCAPE);
    }

    void Play()
    {
        switch (Any(8))
        {
        case 0:
            GmWindowOpen(GmWindow(Any(uint32_t(GmWindow::COUNT))));
            break;
        case 1:
            Press(Any(4) ? 'A' + Any(26) : KEYS[Any(std::size(KEYS))]);
            break;
        case 2:
            PostKey(Any(2) ? WM_KEYUP : WM_KEYDOWN, KEYS[Any(std::size(KEYS))]);
            break;
        case 3:
            Mouse(WM_MOUSEWHEEL, static_cast<WPARAM>(Any(2) ? 120 : -120) << 16);
            break;
        default:
            Click();
        }
    }

    // Or drags something.
    void Click()
    {
        const bool isRight = Any(5) == 0;
        Mouse(WM_MOUSEMOVE);
        Mouse(isRight ? WM_RBUTTONDOWN : Any(5) ? WM_LBUTTONDOWN : WM_LBUTTONDBLCLK);
        if (Any(4) == 0)
        {
            m_place = {Any(SCREEN.width), Any(SCREEN.height)};
            Mouse(WM_MOUSEMOVE);
        }
        Mouse(isRight ? WM_RBUTTONUP : WM_LBUTTONUP);
        m_place = {Any(SCREEN.width), Any(SCREEN.height)};
    }
    void Mouse(UINT message, WPARAM parameter = 0)
    {
        OsInputPostEntry({0, message, parameter, static_cast<LPARAM>(m_place.height << 16 | m_place.width), nullptr});
    }

    static constexpr WPARAM KEYS[] = {VK_RETURN, VK_ESCAPE, VK_TAB,     VK_SPACE, VK_LEFT, VK_RIGHT, VK_UP, VK_DOWN,
                                      VK_DELETE, VK_BACK,   VK_CONTROL, VK_SHIFT, VK_MENU, VK_HOME,  VK_END};

    Patience m_patience;
    std::mt19937 m_random{Variable("KY_SEED")};
    DdiSize m_place = {};     // of the mouse
    UiScreen m_screen = UiScreen::NONE;
    const Clock::time_point m_end = Clock::now() + std::chrono::seconds(Variable("KY_SECONDS"));
    Clock::time_point m_next = Clock::now();
};

void (*s_createRootFrame)() = nullptr;
}

int main()
{
    EdSetAssertHandler(
        [](const char* expression, const char* file, int line)
        {
            std::fprintf(stderr, "%s:%d: a check failed: %s\n", file, line, expression);
            std::abort();
        });
    LogAddSink(
        [](uint32_t level, const char16_t* text)
        {
            char line[4096];
            StrToUtf8(line, text, sizeof line);
            std::fprintf(stderr, "%u %s\n", level, line);
        });
    g_mainServices.startSound = []
    {
        SndSetWindow(reinterpret_cast<HWND>(uintptr_t{1}));     // sounds need one
        SndInit(0);
    };
    std::optional<ReadingLayer> layer;
    if (!std::getenv("DISPLAY"))
        layer.emplace(SCREEN);
    s_createRootFrame =
        std::exchange(g_mainServices.createRootFrame,
                      []
                      {
                          s_createRootFrame();
                          static Player& player = *new Player;     // on the game thread, whose times it takes
                          constexpr uint32_t LAST = 0;
                          EvtRegisterHandler(
                              EvtType::FRAME, [](const EvtInfo&, const void*) { player.EndFrame(); }, LAST);
                      });
    return ExeMain();
}
