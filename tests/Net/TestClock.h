// While it lives, this thread has a module context of its own, whose clock stands until the test moves it.
#pragma once

#include "Base/rtl/Prop.h"
#include "Base/rtl/Time.h"
#include "Platform/Evt/EvtApi.h"
#include "Platform/Exe/ExeThread.h"

class TestClock
{
public:
    explicit TestClock(TimeMs start) : m_context(PropContextCreate(PROP_INTERACTIVE))
    {
        PropSetContext(m_context);
        TimeUseContextClocks(true);
        TimeSetVirtual(start, TIME_EPOCH_FILE_TIME);
    }
    ~TestClock()
    {
        TimeUseContextClocks(false);
        PropSetContext(nullptr);
        PropContextDestroy(m_context);

        // The context's events started the workers, and their end asked for that of the process: the next test's run
        // would stop at once.
        ExeRun();
        ExeShutdown();
        EvtShutdown();
    }
    TestClock(const TestClock&) = delete;
    TestClock& operator=(const TestClock&) = delete;

private:
    PropContext* m_context;
};
