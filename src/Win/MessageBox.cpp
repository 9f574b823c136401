#include "Win/Crash.h"
#include "Win/File.h"
#include "Win/InputInt.h"
#include "Win/KernelInt.h"
#include "Win/System.h"
#include "Win/Uncover.h"

#include <algorithm>
#include <cerrno>
#include <clocale>
#include <condition_variable>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <iterator>
#include <langinfo.h>
#include <mutex>
#include <pthread.h>
#include <string_view>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>
#include <vector>

#include <SDL2/SDL_messagebox.h>

namespace
{
// The host shows a box from a copy of the process that asks for it. Of a program with threads that copy may wait for ever, for
// a lock that another thread held just then. So each box has a process of its own: this program, started anew with this option,
// which does nothing else.
constexpr char SHOWS_BOX[] = "-message-box";
constexpr int NOT_SHOWN = 100;     // its exit code, or else the answer

// What it finds as handed data, with the caption and the text behind, each with its end.
struct Order
{
    pid_t program;     // with which it ends
    UINT type;
    unsigned long above;     // the number of the host's window over which it stays, if any
};

struct Boxes
{
    std::mutex lock;
    bool areOver = false;
    std::vector<pid_t> processes;
    int ofSystem = 0;     // those that nobody may miss, such as that the disk is full
    std::condition_variable closed;
};
Boxes& TheBoxes()
{
    static Boxes& boxes = *new Boxes;
    return boxes;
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

// On the way to the answer the host may start others, which shall end with this process, too.
void EndWith(pid_t parent)
{
    prctl(PR_SET_PDEATHSIG, SIGKILL);
    if (getppid() != parent)
        _exit(NOT_SHOWN);
}

// Before anything else of the program begins.
[[gnu::constructor(101)]] void ShowOrdered(int count, char** arguments)
{
    if (count != 2 || std::strcmp(arguments[1], SHOWS_BOX) != 0)
        return;
    const WinData data = WinTakeOver();
    if (data.size <= sizeof(Order))
        _exit(NOT_SHOWN);
    const Order& order = *static_cast<const Order*>(data.bytes);
    EndWith(order.program);
    static const pid_t s_self = getpid();
    pthread_atfork(nullptr, nullptr, [] { EndWith(s_self); });

    // The host draws a text only up to the first letter that its locale lacks. The user's may lack most, or not be installed.
    if (!std::setlocale(LC_ALL, "") || std::string_view(nl_langinfo(CODESET)) != "UTF-8")
        setenv("LC_ALL", "C.UTF-8", true);

    const auto buttons = Buttons(order.type);
    const UINT icon = order.type & 0xF0;
    SDL_MessageBoxData box = {};
    box.flags = icon == MB_ICONERROR     ? SDL_MESSAGEBOX_ERROR
                : icon == MB_ICONWARNING ? SDL_MESSAGEBOX_WARNING
                                         : SDL_MESSAGEBOX_INFORMATION;
    box.window = WinHostOfOther(order.above);
    box.title = reinterpret_cast<const char*>(&order + 1);
    box.message = box.title + std::strlen(box.title) + 1;
    box.numbuttons = static_cast<int>(buttons.size());
    box.buttons = buttons.data();
    int answer = 0;     // remains when it is closed without one
    _exit(SDL_ShowMessageBox(&box, &answer) == 0 ? std::max(answer, 0) : NOT_SHOWN);
}

// The process that shows the box, or 0.
pid_t Start(const std::string& text, const std::string& caption, UINT type)
{
    const bool isModal = type & (MB_SYSTEMMODAL | MB_TASKMODAL);
    const Order order = {getpid(), type, isModal ? WinHostNumber(WinHostSeen()) : 0};
    const WinData parts[] = {
        {&order, sizeof order}, {caption.c_str(), caption.size() + 1}, {text.c_str(), text.size() + 1}};
    const int file = WinHandOver(parts, std::size(parts));
    if (file < 0)
        return 0;
    posix_spawn_file_actions_t actions;
    posix_spawn_file_actions_init(&actions);
    posix_spawn_file_actions_adddup2(&actions, file, WIN_HANDED_FILE);
    std::string program = "/proc/self/exe", option = SHOWS_BOX;
    char* const arguments[] = {program.data(), option.data(), nullptr};
    pid_t process = 0;
    const int error = WinSpawn(&process, arguments, &actions);
    posix_spawn_file_actions_destroy(&actions);
    close(file);
    return error == 0 ? process : 0;
}

// The answer, 0 when it was closed without one, or NOT_SHOWN when nobody could see it.
int Ask(const std::string& text, const std::string& caption, UINT type)
{
    if (!WinMayHaveUser())     // the host knows ways to show one that need no display of ours
        return NOT_SHOWN;
    WinHostFreeMouse();
    Boxes& boxes = TheBoxes();
    std::unique_lock guard(boxes.lock);
    const pid_t process = boxes.areOver ? 0 : Start(text, caption, type);
    if (process == 0)
        return NOT_SHOWN;
    boxes.processes.push_back(process);
    const int ofSystem = type & MB_SYSTEMMODAL ? 1 : 0;
    boxes.ofSystem += ofSystem;
    guard.unlock();

    siginfo_t end;
    while (waitid(P_PID, static_cast<id_t>(process), &end, WEXITED | WNOWAIT) != 0 && errno == EINTR)
        ;
    guard.lock();     // nobody ends another process that gets its number
    std::erase(boxes.processes, process);
    boxes.ofSystem -= ofSystem;
    boxes.closed.notify_all();
    int status = 0;
    waitpid(process, &status, 0);
    return WIFEXITED(status) ? WEXITSTATUS(status) : NOT_SHOWN;
}

int Show(const std::string& text, const std::string& caption, UINT type)
{
    const auto buttons = Buttons(type);
    const int answer = Ask(text, caption, type);
    if (std::ranges::find(buttons, answer, &SDL_MessageBoxButtonData::buttonid) != buttons.end())
        return answer;
    if (answer == 0)
        return buttons.back().buttonid;
    fprintf(stderr, "%s: %s\n", caption.c_str(), text.c_str());
    Boxes& boxes = TheBoxes();
    const std::lock_guard guard(boxes.lock);
    return boxes.areOver ? buttons.back().buttonid : buttons.front().buttonid;
}
}     // namespace

void WinEndMessageBoxes()
{
    Boxes& boxes = TheBoxes();
    const std::lock_guard guard(boxes.lock);
    boxes.areOver = true;
    for (const pid_t process : boxes.processes)
        kill(process, SIGKILL);
}

void WinAwaitSystemMessages()
{
    Boxes& boxes = TheBoxes();
    std::unique_lock guard(boxes.lock);
    boxes.closed.wait(guard, [&] { return boxes.ofSystem == 0; });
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
