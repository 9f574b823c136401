#include "Platform/Exe/ExeIo.h"
#include "Platform/Exe/ExeThread.h"
#include "Support/TestRoot.h"

#include <gtest/gtest.h>

#include <atomic>
#include <vector>

namespace
{
struct Seen
{
    std::vector<uintptr_t> order;
    std::atomic<int> done = 0;
};

void NoteDone(W9xFileRec*, ExeIoKind, const ExeIoResult& result, uintptr_t fileParam)
{
    auto* seen = reinterpret_cast<Seen*>(fileParam);
    seen->order.push_back(result.param);
    ++seen->done;
}
}

// Operations of one file run one after another, in their order, though two workers take them; what is still queued
// at the end of the process is done before it ends.
TEST(W9xWork, RunsTheOperationsOfAFileInOrder)
{
    TestRoot root;
    constexpr uintptr_t OPERATIONS = 500;
    Seen first, second;
    ExeFileError error;
    W9xFileRec* files[] = {
        ExeIoOpen(u"C:\\first", NoteDone, &error, EXE_IO_OPEN_WRITE, reinterpret_cast<uintptr_t>(&first)),
        ExeIoOpen(u"C:\\second", NoteDone, &error, EXE_IO_OPEN_WRITE, reinterpret_cast<uintptr_t>(&second))};
    ASSERT_TRUE(files[0] && files[1]);
    std::vector<uint32_t> words(OPERATIONS);
    uint32_t key = 0;
    for (uintptr_t i = 0; i < OPERATIONS; ++i)
    {
        words[i] = static_cast<uint32_t>(i);
        for (W9xFileRec* file : files)
            key = ExeIoWrite(file, &words[i], i * 4, 4, EXE_IO_NOTIFY, i);
        EXPECT_NE(key, 0u);
    }
    EXPECT_TRUE(ExeIoWait(files[1], key, INFINITE));
    EXPECT_TRUE(ExeIoWait(files[1], key, 0));
    EXPECT_EQ(second.done, static_cast<int>(OPERATIONS));
    for (W9xFileRec* file : files)
        ExeIoRelease(file);
    ExeShutdown();
    for (const Seen* seen : {&first, &second})
    {
        ASSERT_EQ(seen->order.size(), OPERATIONS);
        EXPECT_TRUE(std::is_sorted(seen->order.begin(), seen->order.end()));
    }
    const std::string bytes(reinterpret_cast<const char*>(words.data()), OPERATIONS * 4);
    EXPECT_EQ(root.Read("first"), bytes);
    EXPECT_EQ(root.Read("second"), bytes);
}
