#include "Base/Error/Check.h"

#include "Base/Error/EdInt.h"

#include <atomic>

namespace
{
constinit std::atomic<EdAssertHandler> s_handler = EdAssertReport;
constinit thread_local EdCallerFrame t_caller = {};
}

// Not inlined, so that the frame above is that of the failed check.
[[gnu::noinline]] void EdAssertFailed(const char* expression, const char* file, int line)
{
    const auto* frame = static_cast<const uint64_t*>(__builtin_frame_address(0));
    t_caller = {frame[1], reinterpret_cast<uint64_t>(frame + 2), frame[0]};
    s_handler.load()(expression ? expression : "", file ? file : "EdError.cpp", line);
}

EdAssertHandler EdSetAssertHandler(EdAssertHandler handler)
{
    return s_handler.exchange(handler ? handler : EdAssertReport);
}

EdCallerFrame EdGetCallerFrame()
{
    return t_caller;
}
