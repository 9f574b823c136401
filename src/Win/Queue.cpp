#include "Win/QueueInt.h"

#include "Win/InputMethod.h"

#include <algorithm>
#include <cstring>

#include <sys/epoll.h>
#include <sys/eventfd.h>
#include <unistd.h>

namespace
{
// How long the thread that has the display may sleep before it asks the host for news.
constexpr int HOST_POLL_MS = 10;

// The state of a virtual key. Shift, Ctrl, Alt and what is on the number pad too have two keys.
constexpr uint8_t TOGGLED = 1;
constexpr uint8_t FIRST_HELD = 2;
constexpr uint8_t SECOND_HELD = 4;
constexpr uint8_t HELD = FIRST_HELD | SECOND_HELD;

uint8_t WhichKey(uint32_t keyData)
{
    constexpr uint32_t RIGHT_SHIFT = 0x36;     // the one that isn't extended
    return keyData & KEY_EXTENDED || (keyData >> 16 & 0xFF) == RIGHT_SHIFT ? SECOND_HELD : FIRST_HELD;
}

// Marks the wake counter among the watched descriptors; sockets have other keys.
constexpr uint64_t WAKE_KEY = 0;

struct MyQueue
{
    std::shared_ptr<WinQueue> queue = std::make_shared<WinQueue>();
    ~MyQueue() { queue->Close(); }
};
}     // namespace

WinQueue& WinQueue::Mine()
{
    thread_local MyQueue mine;
    return *mine.queue;
}

WinQueue::WinQueue() : m_epoll(epoll_create1(EPOLL_CLOEXEC)), m_wake(eventfd(0, EFD_NONBLOCK | EFD_CLOEXEC))
{
    epoll_event event = {.events = EPOLLIN, .data = {.u64 = WAKE_KEY}};
    epoll_ctl(m_epoll, EPOLL_CTL_ADD, m_wake, &event);
}

WinQueue::~WinQueue()
{
    close(m_wake);
    close(m_epoll);
}

bool WinQueue::Post(const MSG& message)
{
    std::lock_guard guard(m_lock);
    if (m_closed)
        return false;
    m_posted.push_back(message);
    if (m_waiting)
    {
        m_waiting = false;
        eventfd_write(m_wake, 1);
    }
    return true;
}

void WinQueue::PostMove(const MSG& message)
{
    {
        std::lock_guard guard(m_lock);
        if (!m_posted.empty() && m_posted.back().hwnd == message.hwnd && m_posted.back().message == message.message)
        {
            m_posted.back() = message;
            return;
        }
    }
    Post(message);
}

void WinQueue::Forget(const WinMessageFilter& which)
{
    std::lock_guard guard(m_lock);
    std::erase_if(m_posted, [&](const MSG& message) { return which.Takes(message); });
}

void WinQueue::ForgetSocket(UINT message, WPARAM socket)
{
    std::lock_guard guard(m_lock);
    std::erase_if(m_posted, [&](const MSG& waiting) { return waiting.message == message && waiting.wParam == socket; });
}

void WinQueue::Close()
{
    WinForgetWindowsOf(*this);
    std::lock_guard guard(m_lock);
    m_closed = true;
    m_posted.clear();
}

bool WinQueue::Take(MSG* message, const WinMessageFilter& filter, bool remove)
{
    if (TakePosted(message, filter, remove))
        return true;
    if (m_quit)
    {
        *message = {0, WM_QUIT, static_cast<WPARAM>(m_exitCode), 0};
        m_quit = !remove;
        return true;
    }
    return TakePaint(message, filter) || TakeTimer(message, filter, remove);
}

bool WinQueue::TakePosted(MSG* message, const WinMessageFilter& filter, bool remove)
{
    {
        std::lock_guard guard(m_lock);
        const auto found = std::ranges::find_if(m_posted, [&](const MSG& waiting) { return filter.Takes(waiting); });
        if (found == m_posted.end())
            return false;
        *message = *found;
        if (!remove)
            return true;
        if (found == m_posted.begin())
            m_posted.pop_front();
        else
            m_posted.erase(found);
    }
    Follow(*message);
    return true;
}

// A window stays in the list until it is painted, as long as its procedure may take.
bool WinQueue::TakePaint(MSG* message, const WinMessageFilter& filter)
{
    for (const HWND window : m_paints)
    {
        *message = {window, WM_PAINT, 0, 0};
        if (filter.Takes(*message))
            return true;
    }
    return false;
}

bool WinQueue::TakeTimer(MSG* message, const WinMessageFilter& filter, bool remove)
{
    if (m_timers.empty())
        return false;
    const auto now = Clock::now();
    for (Timer& timer : m_timers)
    {
        *message = {timer.window, WM_TIMER, timer.id, 0};
        if (timer.due > now || !filter.Takes(*message))
            continue;
        if (remove)
            timer.due = now + timer.period;
        return true;
    }
    return false;
}

// The key state follows the messages that the thread takes, not the keyboard.
void WinQueue::Follow(const MSG& message)
{
    uint8_t& key = m_keys[message.wParam & 0xFF];
    const uint8_t which = WhichKey(static_cast<uint32_t>(message.lParam));
    switch (message.message)
    {
    case WM_KEYDOWN:
    case WM_SYSKEYDOWN:
        if (message.wParam == VK_PROCESSKEY)
            m_methodKey = MapVirtualKeyExW(static_cast<UINT>(message.lParam) >> 16 & 0x1FF, MAPVK_VSC_TO_VK,
                                           GetKeyboardLayout(0));
        if (!(key & HELD))
            key ^= TOGGLED;
        key |= which;
        break;
    case WM_KEYUP:
    case WM_SYSKEYUP:
        key &= static_cast<uint8_t>(~which);
        break;
    case WM_SETFOCUS:
    case WM_KILLFOCUS:     // releases elsewhere are not seen
        for (uint8_t& state : m_keys)
            state &= TOGGLED;
        break;
    case WM_MOUSEMOVE:
        SendMessage(message.hwnd, WM_SETCURSOR, reinterpret_cast<WPARAM>(message.hwnd),
                    MakeLParam(HTCLIENT, WM_MOUSEMOVE));
        break;
    case WM_IME_STARTCOMPOSITION:
    case WM_IME_COMPOSITION:
    case WM_IME_ENDCOMPOSITION:
    case WM_IME_NOTIFY:
        WinMethodFollow(message);
        break;
    }
}

int16_t WinQueue::KeyState(int virtualKey) const
{
    const uint8_t state = m_keys[virtualKey & 0xFF];
    bool toggled = state & TOGGLED;
    WinHostToggle(virtualKey, &toggled);     // the lock may have been on before the first message
    return static_cast<int16_t>((state & HELD ? 0x8000 : 0) | toggled);
}

void WinQueue::Wait(const WinMessageFilter& filter)
{
    int milliseconds = WinHasDisplay() || WinMethodNeedsPump() ? HOST_POLL_MS : -1;
    if (!m_timers.empty())
    {
        const auto next = std::ranges::min_element(m_timers, {}, &Timer::due)->due;
        const auto left = std::chrono::ceil<std::chrono::milliseconds>(next - Clock::now()).count();
        const int until = static_cast<int>(std::clamp<long>(left, 0, 1'000'000));
        milliseconds = milliseconds < 0 ? until : std::min(milliseconds, until);
    }
    Poll(milliseconds, filter);
}

void WinQueue::Look(const WinMessageFilter& filter)
{
    Poll(0, filter);
}

// Gathers what sockets and the host report, and with a time waits for something to come.
void WinQueue::Poll(int milliseconds, const WinMessageFilter& filter)
{
    WinPumpHost();
    WinMethodPump();
    {
        std::lock_guard guard(m_lock);
        if (std::ranges::any_of(m_posted, [&](const MSG& message) { return filter.Takes(message); }))
            milliseconds = 0;
        if (milliseconds == 0 && m_watched == 0)
            return;
        m_waiting = milliseconds != 0;
    }
    epoll_event events[64];
    const int count = epoll_wait(m_epoll, events, static_cast<int>(std::size(events)), milliseconds);
    if (milliseconds != 0)
    {
        std::lock_guard guard(m_lock);
        m_waiting = false;
    }
    for (int i = 0; i < count; ++i)
    {
        if (events[i].data.u64 != WAKE_KEY)
        {
            WinSocketReady(events[i].data.u64, events[i].events);
            continue;
        }
        eventfd_t ignored;
        eventfd_read(m_wake, &ignored);
    }
}

void WinQueue::Quit(int exitCode)
{
    m_quit = true;
    m_exitCode = exitCode;
}

void WinQueue::NeedPaint(HWND window, bool needed)
{
    std::erase(m_paints, window);
    if (needed)
        m_paints.push_back(window);
}

void WinQueue::SetTimer(HWND window, uintptr_t id, UINT milliseconds)
{
    KillTimer(window, id);
    // The system's shortest period, which also keeps a timer of 0 ms from filling the queue.
    const auto period = std::chrono::milliseconds(std::max<UINT>(milliseconds, 10));
    m_timers.push_back({window, id, period, Clock::now() + period});
}

bool WinQueue::KillTimer(HWND window, uintptr_t id)
{
    return std::erase_if(m_timers, [&](const Timer& timer) { return timer.window == window && timer.id == id; }) != 0;
}

void WinQueue::KillTimers(HWND window)
{
    std::erase_if(m_timers, [&](const Timer& timer) { return timer.window == window; });
}

bool WinQueue::Watch(int descriptor, uint64_t key)
{
    epoll_event event = {.events = EPOLLIN | EPOLLOUT | EPOLLRDHUP | EPOLLET, .data = {.u64 = key}};
    {
        std::lock_guard guard(m_lock);
        ++m_watched;
    }
    if (epoll_ctl(m_epoll, EPOLL_CTL_ADD, descriptor, &event) == 0)
        return true;
    std::lock_guard guard(m_lock);
    --m_watched;
    return false;
}

void WinQueue::Unwatch(int descriptor)
{
    if (epoll_ctl(m_epoll, EPOLL_CTL_DEL, descriptor, nullptr) != 0)
        return;
    std::lock_guard guard(m_lock);
    --m_watched;
}

BOOL GetMessage(MSG* message, HWND window, UINT first, UINT last)
{
    WinQueue& queue = WinQueue::Mine();
    const WinMessageFilter filter = {window, first, last};
    while (!queue.Take(message, filter, true))
        queue.Wait(filter);
    return message->message != WM_QUIT;
}

BOOL PeekMessage(MSG* message, HWND window, UINT first, UINT last, UINT remove)
{
    WinQueue& queue = WinQueue::Mine();
    const WinMessageFilter filter = {window, first, last};
    if (queue.TakePosted(message, filter, remove & PM_REMOVE))
        return TRUE;
    queue.Look(filter);
    return queue.Take(message, filter, remove & PM_REMOVE);
}

void PostQuitMessage(int exitCode)
{
    WinQueue::Mine().Quit(exitCode);
}

int16_t GetKeyState(int virtualKey)
{
    return WinQueue::Mine().KeyState(virtualKey);
}
