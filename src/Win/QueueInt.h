// The message queue of a thread, and the one place where that thread waits for posts, sockets, timers and the host.
#pragma once

#include "Win/Window.h"

#include <chrono>
#include <deque>
#include <memory>
#include <mutex>
#include <vector>

struct WinMessageFilter
{
    HWND window = 0;     // 0: any
    UINT first = 0;
    UINT last = 0;     // both 0: any message

    bool Takes(const MSG& message) const
    {
        return (!window || message.hwnd == window) &&
               ((!first && !last) || (message.message >= first && message.message <= last));
    }
};

class WinQueue : public std::enable_shared_from_this<WinQueue>
{
public:
    // The calling thread's queue, made by the first call. It closes when the thread ends.
    static WinQueue& Mine();
    static std::shared_ptr<WinQueue> Of(HWND window);     // null when there is no such window

    WinQueue();
    ~WinQueue();
    WinQueue(const WinQueue&) = delete;
    WinQueue& operator=(const WinQueue&) = delete;

    // From any thread.
    bool Post(const MSG& message);                  // false once the thread has ended
    void PostMove(const MSG& message);              // takes the place of a move that is still the last message
    void Forget(const WinMessageFilter& which);     // drops what waits and fits
    void ForgetSocket(UINT message, WPARAM socket);
    void Close();

    // Only on the queue's own thread.
    bool TakePosted(MSG* message, const WinMessageFilter& filter, bool remove);
    bool Take(MSG* message, const WinMessageFilter& filter, bool remove);     // also quit, paint and timer messages
    void Look(const WinMessageFilter& filter);                                // for news of sockets and the host
    void Wait(const WinMessageFilter& filter);                                // until Take may find something
    void Quit(int exitCode);
    void NeedPaint(HWND window, bool needed);
    void SetTimer(HWND window, uintptr_t id, UINT milliseconds);
    bool KillTimer(HWND window, uintptr_t id);
    void KillTimers(HWND window);
    int16_t KeyState(int virtualKey) const;
    UINT MethodKey() const { return m_methodKey; }

    // Sockets report here, edge-triggered, with the key that they were given. Any thread may call these.
    bool Watch(int descriptor, uint64_t key);
    void Unwatch(int descriptor);

private:
    using Clock = std::chrono::steady_clock;
    struct Timer
    {
        HWND window;
        uintptr_t id;
        Clock::duration period;
        Clock::time_point due;
    };

    bool TakePaint(MSG* message, const WinMessageFilter& filter);
    bool TakeTimer(MSG* message, const WinMessageFilter& filter, bool remove);
    void Poll(int milliseconds, const WinMessageFilter& filter);
    void Follow(const MSG& message);

    int m_epoll;
    int m_wake;     // an event counter that ends the wait

    std::mutex m_lock;     // guards what follows
    std::deque<MSG> m_posted;
    bool m_waiting = false;
    bool m_closed = false;
    int m_watched = 0;

    // The thread's own
    std::vector<Timer> m_timers;
    std::vector<HWND> m_paints;
    bool m_quit = false;
    int m_exitCode = 0;
    UINT m_methodKey = 0;         // that the input method took last
    uint8_t m_keys[256] = {};     // by virtual key: toggled, and which of the two keys of that name are held
};

// Called on the queue's thread when a watched socket is ready; the events are those of epoll.
void WinSocketReady(uint64_t key, uint32_t events);
