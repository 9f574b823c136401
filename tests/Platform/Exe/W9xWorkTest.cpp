#include "Platform/Exe/ExeIo.h"
#include "Platform/Exe/ExeThread.h"
#include "Support/TestRoot.h"

#include <gtest/gtest.h>

#include <atomic>
#include <vector>

namespace
{
// Each completion returns before the next one of its file begins.
void CountDone(W9xFileRec*, ExeIoKind, const ExeIoResult& result, uintptr_t fileParam)
{
    auto& done = *reinterpret_cast<std::atomic<uint32_t>*>(fileParam);
    EXPECT_EQ(result.error, EXE_FILE_OK);
    EXPECT_EQ(done, result.param);
    if (result.param % 50 == 0)
        ExeSleep(2);     // time for another worker to overtake it
    ++done;
}
}

// Operations of one file run one after another, in their order, though two workers take them; what is still queued
// at the end of the process is done before it ends.
TEST(W9xWork, RunsTheOperationsOfAFileInOrder)
{
    TestRoot root;
    constexpr uint32_t OPERATIONS = 500;
    std::atomic<uint32_t> done[2] = {};
    ExeFileError error;
    W9xFileRec* files[] = {
        ExeIoOpen(u"C:\\first", CountDone, &error, EXE_IO_OPEN_WRITE, reinterpret_cast<uintptr_t>(&done[0])),
        ExeIoOpen(u"C:\\second", CountDone, &error, EXE_IO_OPEN_WRITE, reinterpret_cast<uintptr_t>(&done[1]))};
    ASSERT_TRUE(files[0] && files[1]);

    // Each operation writes over a part of the one before it.
    std::vector<uint32_t> words(OPERATIONS);
    std::string bytes(OPERATIONS + 3, 0);
    uint32_t key = 0;
    for (uint32_t i = 0; i < OPERATIONS; ++i)
    {
        words[i] = i * 0x01010101u + 1;
        const size_t place = i;
        memcpy(&bytes[place], &words[i], 4);
        for (W9xFileRec* file : files)
            key = ExeIoWrite(file, &words[i], place, 4, EXE_IO_NOTIFY, i);
        EXPECT_NE(key, 0u);
    }
    EXPECT_TRUE(ExeIoWait(files[1], key, INFINITE));
    EXPECT_TRUE(ExeIoWait(files[1], key, 0));
    for (W9xFileRec* file : files)
        ExeIoRelease(file);
    ExeShutdown();
    EXPECT_EQ(done[0], OPERATIONS);
    EXPECT_EQ(done[1], OPERATIONS);
    EXPECT_EQ(root.Read("first"), bytes);
    EXPECT_EQ(root.Read("second"), bytes);
}
