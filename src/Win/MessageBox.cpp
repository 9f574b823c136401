#include "Win/Crash.h"
#include "Win/File.h"
#include "Win/KernelInt.h"
#include "Win/System.h"
#include "Win/Uncover.h"
#include "Win/WindowInt.h"

#include <atomic>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <new>
#include <pthread.h>
#include <sys/mman.h>
#include <sys/prctl.h>
#include <unistd.h>
#include <utility>
#include <vector>

#include <SDL2/SDL_messagebox.h>

namespace
{
// The host shows a box from another process, which begins as a copy of this one and may become another program; the calling
// thread waits for its end. It would pass over the end of the session, and live on without this process.
struct Boxes
{
    std::atomic<bool> areOver;
    std::atomic<pid_t> processes[8];     // while a box begins, this one
};
thread_local std::atomic<pid_t>* t_box = nullptr;     // the thread's

Boxes& TheBoxes()
{
    static Boxes& boxes =
        *new (mmap(nullptr, sizeof(Boxes), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0)) Boxes{};
    return boxes;
}

// Where the first way to show a box fails, the host tries another one, in another process.
void BeforeCopy()
{
    if (t_box)
        *t_box = getpid();
}

void BeginCopy()
{
    if (!t_box)
        return;
    std::signal(SIGTERM, SIG_DFL);
    prctl(PR_SET_PDEATHSIG, SIGTERM);
    if (t_box->exchange(getpid()) != getppid() || TheBoxes().areOver)
        _exit(1);
}

// False when nobody could see it. The answer is 0 when it was closed without one.
bool ShowOnHost(const SDL_MessageBoxData& box, int* answer)
{
    [[maybe_unused]] static const int s_registered = pthread_atfork(BeforeCopy, nullptr, BeginCopy);
    if (!WinMayHaveUser() || TheBoxes().areOver)     // the host knows ways to show one that need no display of ours
        return false;
    for (std::atomic<pid_t>& process : TheBoxes().processes)
        if (pid_t none = 0; !t_box && process.compare_exchange_strong(none, getpid()))
            t_box = &process;
    const bool isShown = SDL_ShowMessageBox(&box, answer) == 0;
    if (t_box)
        *std::exchange(t_box, nullptr) = 0;
    return isShown;
}

// Buttons from left to right; the first is the answer of the Enter key and of nobody, the last that of Escape.
std::vector<SDL_MessageBoxButtonData> Buttons(UINT type)
{
    switch (type & 0x0F)
    {
    case MB_OKCANCEL:
        return {{SDL_MESSAGEBOX_BUTTON_RETURNKEY_DEFAULT, IDOK, "OK"},
                {SDL_MESSAGEBOX_BUTTON_ESCAPEKEY_DEFAULT, IDCANCEL, "Cancel"}};
    case MB_YESNO:
        return {{SDL_MESSAGEBOX_BUTTON_RETURNKEY_DEFAULT, IDYES, "Yes"},
                {SDL_MESSAGEBOX_BUTTON_ESCAPEKEY_DEFAULT, IDNO, "No"}};
    default:
        return {{SDL_MESSAGEBOX_BUTTON_RETURNKEY_DEFAULT | SDL_MESSAGEBOX_BUTTON_ESCAPEKEY_DEFAULT, IDOK, "OK"}};
    }
}

int Show(const std::string& text, const std::string& caption, UINT type)
{
    const auto buttons = Buttons(type);
    SDL_MessageBoxData box = {};
    const UINT icon = type & 0xF0;
    box.flags = icon == MB_ICONERROR     ? SDL_MESSAGEBOX_ERROR
                : icon == MB_ICONWARNING ? SDL_MESSAGEBOX_WARNING
                                         : SDL_MESSAGEBOX_INFORMATION;
    box.window = type & (MB_SYSTEMMODAL | MB_TASKMODAL) ? WinHostSeen() : nullptr;     // the box stays above it
    box.title = caption.c_str();
    box.message = text.c_str();
    box.numbuttons = static_cast<int>(buttons.size());
    box.buttons = buttons.data();
    int answer = 0;
    if (!ShowOnHost(box, &answer))
    {
        fprintf(stderr, "%s: %s\n", caption.c_str(), text.c_str());
        answer = TheBoxes().areOver ? 0 : buttons.front().buttonid;
    }
    return answer > 0 ? answer : buttons.back().buttonid;
}
}     // namespace

void WinEndMessageBoxes()
{
    TheBoxes().areOver = true;
    for (const std::atomic<pid_t>& process : TheBoxes().processes)
        if (const pid_t id = process; id != 0 && id != getpid())
            kill(id, SIGTERM);
}

// The host keeps a box above it.
void WinUncoverScreen()
{
}

BOOL WinIsUnattended()
{
    return !WinMayHaveUser() || !WinCanOpenDisplay();
}

bool WinMayHaveUser()
{
    return !getenv("KY_UNATTENDED") && WinIsDisplayNamed();
}

int MessageBoxW(HWND, const WCHAR* text, const WCHAR* caption, UINT type)
{
    return Show(WinTextToHost(text ? text : u""), WinTextToHost(caption ? caption : u""), type);
}

int MessageBoxA(HWND owner, const char* text, const char* caption, UINT type)
{
    const auto wide = [](const char* narrow)
    {
        if (!narrow)
            return std::u16string();
        std::u16string result(static_cast<size_t>(MultiByteToWideChar(CP_ACP, 0, narrow, -1, nullptr, 0)), u'\0');
        MultiByteToWideChar(CP_ACP, 0, narrow, -1, result.data(), static_cast<int>(result.size()));
        return result;
    };
    return MessageBoxW(owner, wide(text).c_str(), wide(caption).c_str(), type);
}
