// Tells windows of discs that come and go: the host's list of mounts has changed.
#include "Win/InputInt.h"

#include <algorithm>
#include <fstream>
#include <iterator>
#include <utility>

#include <fcntl.h>
#include <poll.h>

namespace
{
constexpr char MOUNTS[] = "/proc/self/mounts";

std::ptrdiff_t CountMounts()
{
    std::ifstream file(MOUNTS);
    return std::count(std::istreambuf_iterator<char>(file), {}, '\n');
}
}     // namespace

void WinReportMounts()
{
    constexpr WPARAM ARRIVED = 0x8000, REMOVED = 0x8004;
    static const int s_mounts = open(MOUNTS, O_RDONLY | O_CLOEXEC);
    static std::ptrdiff_t s_count = CountMounts();
    pollfd change = {s_mounts, POLLPRI, 0};
    if (s_mounts < 0 || poll(&change, 1, 0) <= 0)
        return;
    const std::ptrdiff_t count = CountMounts();
    const WPARAM news = count < std::exchange(s_count, count) ? REMOVED : ARRIVED;
    EnumWindows(
        [](HWND window, LPARAM what)
        {
            PostMessage(window, WM_DEVICECHANGE, static_cast<WPARAM>(what), 0);
            return TRUE;
        },
        static_cast<LPARAM>(news));
}
