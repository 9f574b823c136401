#include "CheckRecorder.h"

#include "Base/Error/Check.h"
#include "Base/Error/EdError.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <mutex>

namespace
{
std::mutex s_lock;
CheckRecorder* s_recorder;
}

void RecordFailedCheck(const char* expression, const char* file, int line)
{
    std::lock_guard guard(s_lock);
    if (s_recorder)
        s_recorder->m_failed.push_back(expression);
    else
        ADD_FAILURE_AT(file, line) << "A check failed: " << expression;
}

CheckRecorder::CheckRecorder()
{
    std::lock_guard guard(s_lock);
    m_outer = s_recorder;
    s_recorder = this;
}

CheckRecorder::~CheckRecorder()
{
    std::lock_guard guard(s_lock);
    s_recorder = m_outer;
}

size_t CheckRecorder::Take()
{
    std::lock_guard guard(s_lock);
    const size_t count = m_failed.size();
    m_failed.clear();
    return count;
}

std::string CheckRecorder::Last() const
{
    std::lock_guard guard(s_lock);
    return m_failed.empty() ? "" : m_failed.back();
}

// Tests ask for memory that cannot be had; the sanitizer must then answer null as the heap does.
//
// The sanitizer guesses where the thread-local memory of loaded libraries lies, such as the OpenGL driver's. Of blocks that
// begin right after a page's first 16 bytes it guesses wrong, and its search for leaks then crashes. It needs no guess: the
// host takes these blocks from the heap, where they are searched anyway.
extern "C" const char* __asan_default_options()
{
    return "allocator_may_return_null=1:intercept_tls_get_addr=0";
}

extern "C" const char* __tsan_default_options()
{
    return "allocator_may_return_null=1";
}

// Memory that libraries of the host keep to the end on purpose, and the message queues of threads that still run when the
// process exits: on a busy machine the sanitizer doesn't always get to see what such a thread holds.
extern "C" const char* __lsan_default_suppressions()
{
    return "leak:libfontconfig\nleak:WinQueue::Mine\nleak:__cxa_thread_atexit_impl\n";
}

int main(int argc, char** argv)
{
    if (EdShowHandedReport())
        return 0;
    testing::InitGoogleTest(&argc, argv);
    EdSetAssertHandler(RecordFailedCheck);
    EdSetCrashDialog(false);
    setenv("KY_UNATTENDED", "1", 1);        // nobody answers message boxes
    setenv("KY_HOSTS", "/dev/null", 1);     // and nobody outside is asked for names
    // Nothing is shown on the display of whoever runs them, whose libraries would also leave memory behind.
    if (!std::getenv("KY_OWN_DISPLAY"))
        for (const char* display : {"DISPLAY", "WAYLAND_DISPLAY"})
            unsetenv(display);
    const int result = RUN_ALL_TESTS();
    // A filter that names no test is no pass: tests start others by their names.
    return testing::UnitTest::GetInstance()->test_to_run_count() > 0 ? result : 1;
}
