#include "Platform/Exe/ExeApi.h"
#include "Platform/Exe/ExeThread.h"
#include "Support/CheckRecorder.h"

#include <gtest/gtest.h>

#include <features.h>     // only this library lets one choose the stacks of all threads
#include <pthread.h>

TEST(ExeThreadMemory, TheReportSaysSoWhereItLacksForAStack)
{
    ExeEnsureStarted();
    pthread_attr_t usual, huge;
    pthread_getattr_default_np(&usual);
    pthread_attr_init(&huge);
    pthread_attr_setstacksize(&huge, size_t{1} << 50);
    pthread_setattr_default_np(&huge);
    {
        CheckRecorder checks;
        EXPECT_EQ(ExeThreadCreate([](ExeThreadRecord*) -> uint32_t { return 0; }, nullptr, u"Test"), nullptr);
        EXPECT_NE(checks.Last().find("Out of memory"), std::string::npos) << checks.Last();
    }
    pthread_setattr_default_np(&usual);
    ExeShutdown();
}
