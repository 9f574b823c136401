// The client as it is played by somebody with sense who never rests (Wishes.h). Without a display, its device layer draws
// nothing, and so it is quicker. tests/Restless/play and tests/Program/provoke start it, and say by variables:
//
//     KY_SECONDS, KY_SEED     for how long, and with which random numbers
//     KY_PLAN                 a word: he follows only plans that have it
//     KY_DEEDS, KY_DO         files: where he writes down his deeds, and a list of them, or of wishes, that he does instead
//     KY_POSSESSIONS          a file for all that he has at the end
//     KY_LAST                 a deed before he looks at it
//     KY_DOOR                 where the realm takes commands

#include "Hands.h"
#include "Possessions.h"
#include "Wishes.h"

#include "Measured/Keys.h"
#include "Measured/ReadingLayer.h"

#include "Base/Error/Check.h"
#include "Base/rtl/Log.h"
#include "Base/rtl/Str.h"
#include "Platform/Main/MainCli.h"
#include "Sound/SndApi.h"
#include "Ui/Frame/Frame.h"
#include "Ui/Shell/UiApi.h"

#include <algorithm>
#include <chrono>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <fstream>
#include <optional>
#include <unistd.h>

namespace
{
constexpr time_t MOST_SECONDS = 5;     // of the processor, that one frame may take: the longest so far took 0.6
constexpr double TOLD_SECONDS = 0.5;
constexpr std::chrono::seconds MOST_START{200};     // that he waits for the game

std::optional<ReadingLayer> s_layer;     // none on a display

const char* Text(const char* variable)
{
    const char* value = std::getenv(variable);
    return value ? value : "";
}
uint32_t Variable(const char* name)
{
    return static_cast<uint32_t>(std::atoi(Text(name)));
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
        if (std::exchange(m_screen, screen) != screen)
        {
            std::fprintf(stderr, "He sees screen %u\n", static_cast<uint32_t>(screen));
            if (screen == UiScreen::GAME && !m_list.is_open())
                m_deeds << "see GAME" << std::endl;     // who does them again may be slower
            if (screen == UiScreen::GAME && !std::exchange(m_hasPlayed, true))
                m_end = Clock::now() + TIME;
            // Held with Ctrl or Shift, Enter would play no character.
            for (const WPARAM key : {VK_CONTROL, VK_SHIFT, VK_MENU})
                PostKey(WM_KEYUP, key);
        }
        if (m_hands.AreBusy())
            return m_hands.GoOn();
        if (m_isDone)
            return End();
        if (const std::string deed = ChooseDeed(); !deed.empty())
        {
            m_deeds << deed << std::endl;     // before it ends the game
            m_hands.Begin(deed);
        }
    }

private:
    using Clock = std::chrono::steady_clock;

    std::string ChooseDeed()
    {
        if (m_list.is_open())
        {
            std::string deed;
            if (std::getline(m_list, deed))
                return deed.find('[') == deed.npos ? deed : m_wishes.Resolve(deed);
        }
        else if (Clock::now() < m_end)
            return m_wishes.Next();
        // What the last deed has begun may still fail.
        m_isDone = true;
        return "rest 2000";
    }

    // At last he looks at all that he has, in a place where nothing happens to it, and quits.
    void End()
    {
        const char* file = std::getenv("KY_POSSESSIONS");
        static const char* const LAST[] = {"see GAME", "realm travel 2", "rest 3000",
                                           "see GAME", Text("KY_LAST"),  "rest 3000"};
        if (file && m_last < std::size(LAST))
            return m_hands.Begin(LAST[m_last++]);
        if (file && m_screen == UiScreen::GAME)
            std::ofstream(file) << PossessionsList();
        std::fprintf(stderr, "His time is up\n");
        EvtRequestQuit();
    }

    Patience m_patience;
    UiScreen m_screen = UiScreen::NONE;
    Hands m_hands{Text("KY_DOOR"), s_layer ? [](ImgSize size) { s_layer->Resize({size.width, size.height}); }
                                           : std::function<void(ImgSize)>()};
    Wishes m_wishes{Variable("KY_SEED"), Text("KY_PLAN")};
    std::ifstream m_list{Text("KY_DO")};         // deeds that he does instead of his own
    std::ofstream m_deeds{Text("KY_DEEDS")};     // that he has done
    bool m_isDone = false;
    size_t m_last = 0;
    // Counts anew from when he first plays, since programs start slowly on a busy machine.
    const std::chrono::seconds TIME{Variable("KY_SECONDS")};
    Clock::time_point m_end = Clock::now() + std::max(TIME, MOST_START);
    bool m_hasPlayed = false;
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
    if (!std::getenv("DISPLAY"))
        s_layer.emplace();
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
