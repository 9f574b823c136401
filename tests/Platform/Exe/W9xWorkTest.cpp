#include "Platform/Exe/ExeIo.h"
#include "Platform/Exe/ExeThread.h"
#include "Support/TestRoot.h"

#include <gtest/gtest.h>

#include <atomic>
#include <deque>
#include <fstream>
#include <random>
#include <sys/resource.h>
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

// The disk is busy with what it tells until somebody has read.
static W9xFileRec* OpenOnBusyDisk(std::atomic<bool>& hasRead)
{
    ExeFileError error;
    return ExeIoOpen(
        u"C:\\file",
        [](W9xFileRec*, ExeIoKind, const ExeIoResult&, uintptr_t fileParam)
        {
            const auto& isOver = *reinterpret_cast<std::atomic<bool>*>(fileParam);
            for (int ms = 0; ms < 60'000 && !isOver; ++ms)
                ExeSleep(1);
            EXPECT_TRUE(isOver) << "the read waits, too";
            ExeSleep(20);     // what comes next still waits when its place is read
        },
        &error, EXE_IO_OPEN_WRITE, reinterpret_cast<uintptr_t>(&hasRead));
}

// Whoever waits for a read gets it though the disk is slow to take what was written elsewhere in the file.
TEST(W9xWork, AReadPassesWritesToOtherPlaces)
{
    TestRoot root;
    root.Write("file", "old  old  old");
    std::atomic<bool> hasRead = false;
    W9xFileRec* file = OpenOnBusyDisk(hasRead);
    ASSERT_TRUE(file);
    std::string elsewhere(3, ' '), there(3, ' ');
    ExeIoWrite(file, "new", 0, 3, EXE_IO_NOTIFY, 0);
    ExeIoWrite(file, "new", 5, 3, 0, 0);
    ExeIoWait(file, ExeIoRead(file, elsewhere.data(), 10, 3, 0, 0), INFINITE);
    hasRead = true;
    ExeIoWait(file, ExeIoRead(file, there.data(), 5, 3, 0, 0), INFINITE);
    EXPECT_EQ(elsewhere, "old");
    EXPECT_EQ(there, "new");
    ExeIoRelease(file);
    ExeShutdown();
}

// Nor does anybody wait for the disk who wants what is still to be written: the last that was, or what of it there is.
TEST(W9xWork, AReadTakesWhatIsStillToBeWritten)
{
    TestRoot root;
    root.Write("file", "old  old  old");
    std::atomic<bool> hasRead = false;
    W9xFileRec* file = OpenOnBusyDisk(hasRead);
    ASSERT_TRUE(file);
    std::string whole(3, ' '), part(2, ' '), more(5, ' ');
    ExeIoWrite(file, "new", 0, 3, EXE_IO_NOTIFY, 0);
    ExeIoWrite(file, "now", 5, 3, 0, 0);
    ExeIoWrite(file, "new", 5, 3, 0, 0);
    ExeIoFlush(file, false, EXE_IO_KEEP_LENGTH, 0);
    ExeIoWait(file, ExeIoRead(file, whole.data(), 5, 3, 0, 0), INFINITE);
    ExeIoWait(file, ExeIoRead(file, part.data(), 6, 2, EXE_IO_AWAITED, 0), INFINITE);
    hasRead = true;
    ExeIoWait(file, ExeIoRead(file, more.data(), 4, 5, 0, 0), INFINITE);
    EXPECT_EQ(whole, "new");
    EXPECT_EQ(part, "ew");
    EXPECT_EQ(more, " new ");
    ExeIoRelease(file);
    ExeShutdown();
}

// A commit asks for flushes and a marker: what comes after them is written while the disk is busy with it.
TEST(W9xWork, WritesGoOnBehindAFlushAndItsMarker)
{
    struct Progress
    {
        std::atomic<bool> isWritten = false, isFlushed = false, isTold = false;
    } progress;
    TestRoot root;
    ExeFileError error;
    W9xFileRec* file = ExeIoOpen(
        u"C:\\file",
        [](W9xFileRec*, ExeIoKind kind, const ExeIoResult&, uintptr_t fileParam)
        {
            auto& now = *reinterpret_cast<Progress*>(fileParam);
            if (kind == ExeIoKind::WRITE)
                now.isWritten = true;
            else if (kind == ExeIoKind::MARKER)
            {
                EXPECT_TRUE(now.isFlushed) << "a marker waits for all before it";
                now.isTold = true;
            }
            else
            {
                for (int ms = 0; ms < 60'000 && !now.isWritten; ++ms)
                    ExeSleep(1);
                EXPECT_TRUE(now.isWritten) << "the write waits for the flush";
                now.isFlushed = true;
            }
        },
        &error, EXE_IO_OPEN_WRITE, reinterpret_cast<uintptr_t>(&progress));
    ASSERT_TRUE(file);
    ExeIoFlush(file, true, EXE_IO_KEEP_LENGTH, 0);
    ExeIoQueueMarker(file, true, 0);
    ExeIoWrite(file, "new", 0, 3, EXE_IO_NOTIFY, 0);
    ExeIoRelease(file);
    ExeShutdown();
    EXPECT_TRUE(progress.isTold);
    EXPECT_EQ(root.Read("file"), "new");
}

// Also those that nobody waits for, while the disk is busy with one flush and the next one is queued.
TEST(W9xWork, ReadsPassFlushesByThemselves)
{
    TestRoot root;
    root.Write("file", "text");
    std::atomic<bool> hasRead = false;
    W9xFileRec* file = OpenOnBusyDisk(hasRead);
    ASSERT_TRUE(file);
    std::string text(4, ' ');
    ExeIoFlush(file, true, EXE_IO_KEEP_LENGTH, 0);
    ExeIoFlush(file, true, EXE_IO_KEEP_LENGTH, 0);
    const uint32_t key = ExeIoRead(file, text.data(), 0, 4, 0, 0);
    for (int ms = 0; ms < 60'000 && !ExeIoWait(file, key, 0); ++ms)
        ExeSleep(1);
    hasRead = true;
    EXPECT_EQ(text, "text");
    ExeIoRelease(file);
    ExeShutdown();
}

// Handing it to another thread and back would take longer than the read.
TEST(W9xWork, WhoWaitsForAReadNextCarriesItOutHimself)
{
    TestRoot root;
    root.Write("file", "text");
    std::vector<uint32_t> threads;
    ExeFileError error;
    W9xFileRec* file = ExeIoOpen(
        u"C:\\file",
        [](W9xFileRec*, ExeIoKind, const ExeIoResult&, uintptr_t fileParam)
        { reinterpret_cast<std::vector<uint32_t>*>(fileParam)->push_back(GetCurrentThreadId()); },
        &error, EXE_IO_OPEN_WRITE, reinterpret_cast<uintptr_t>(&threads));
    ASSERT_TRUE(file);
    constexpr size_t READS = 500;
    for (size_t i = 0; i < READS; ++i)
    {
        std::string text(4, ' ');
        ExeIoWrite(file, "else", 100, 4, 0, 0);     // so that a worker is awake
        const uint32_t key = ExeIoRead(file, text.data(), 0, 4, EXE_IO_NOTIFY | EXE_IO_AWAITED, 0);
        EXPECT_TRUE(ExeIoWait(file, key, INFINITE));
        EXPECT_EQ(text, "text");
    }
    EXPECT_EQ(threads, std::vector(READS, uint32_t{GetCurrentThreadId()}));
    ExeIoRelease(file);
    ExeShutdown();
}

// What was written there before comes first, though it is for a worker.
TEST(W9xWork, AReadThatIsAwaitedSeesWhatWasWrittenBefore)
{
    TestRoot root;
    ExeFileError error;
    W9xFileRec* file = ExeIoOpen(
        u"C:\\file", [](W9xFileRec*, ExeIoKind, const ExeIoResult&, uintptr_t) {}, &error, EXE_IO_OPEN_WRITE, 0);
    ASSERT_TRUE(file);
    uint32_t words[500];     // until all of them are written
    for (uint32_t i = 0; i < std::size(words); ++i)
    {
        uint32_t read = 0;
        words[i] = i + 1;
        ExeIoWrite(file, &words[i], 0, sizeof words[i], 0, 0);
        ExeIoWait(file, ExeIoRead(file, &read, 0, sizeof read, EXE_IO_AWAITED, 0), INFINITE);
        EXPECT_EQ(read, words[i]);
    }
    ExeIoRelease(file);
    ExeShutdown();
}

namespace
{
uint64_t CountWrites()
{
    std::ifstream counters("/proc/self/io");
    std::string name;
    uint64_t value = 0;
    while (counters >> name >> value && name != "syscw:")
        ;
    return value;
}
}

// A disk that takes as long for few bytes as for many would be busy for minutes after a download.
TEST(W9xWork, SmallWritesThatFollowEachOtherGoToTheDiskTogether)
{
    constexpr uint32_t COUNT = 2000, SECTOR = 512, LENGTH = 500;
    TestRoot root;
    std::atomic<bool> isQueued = false;
    W9xFileRec* file = OpenOnBusyDisk(isQueued);
    ASSERT_TRUE(file);
    std::string bytes(COUNT * SECTOR, 0);
    for (size_t i = 0; i < bytes.size(); ++i)
        bytes[i] = i % SECTOR < LENGTH ? static_cast<char>(i * 7 / 5) : '\0';
    const uint64_t before = CountWrites();
    ExeIoWrite(file, bytes.data(), 0, LENGTH, EXE_IO_NOTIFY, 0);
    for (uint32_t i = 1; i < COUNT; ++i)
        ExeIoWrite(file, &bytes[i * SECTOR], i * SECTOR, LENGTH, EXE_IO_JOINS, 0);
    isQueued = true;
    ExeIoRelease(file);
    ExeShutdown();
    EXPECT_LT(CountWrites() - before, COUNT / 10);
    EXPECT_EQ(root.Read("file"), bytes.substr(0, bytes.size() - (SECTOR - LENGTH)));
}

// Else a disk that is full, or damaged there, would be busy with the same bytes again and again.
TEST(W9xWork, WhatCantBeWrittenTogetherIsTriedOnceMoreByItself)
{
    constexpr uint32_t COUNT = 1000, SECTOR = 512;
    TestRoot root;
    std::atomic<bool> isQueued = false;
    W9xFileRec* file = OpenOnBusyDisk(isQueued);
    ASSERT_TRUE(file);
    const std::string bytes(COUNT * SECTOR, 'x');
    rlimit before;
    getrlimit(RLIMIT_FSIZE, &before);
    const rlimit full{SECTOR, before.rlim_max};
    ASSERT_EQ(setrlimit(RLIMIT_FSIZE, &full), 0);
    const uint64_t calls = CountWrites();
    ExeIoWrite(file, bytes.data(), 0, SECTOR, EXE_IO_NOTIFY | EXE_IO_JOINS, 0);
    for (uint32_t i = 1; i < COUNT; ++i)
        ExeIoWrite(file, &bytes[i * SECTOR], i * SECTOR, SECTOR, EXE_IO_JOINS, 0);
    isQueued = true;
    ExeIoRelease(file);
    ExeShutdown();
    EXPECT_LT(CountWrites() - calls, COUNT + COUNT / 10);
    setrlimit(RLIMIT_FSIZE, &before);
}

// Whatever is written and read at once: each read sees what was written before it, and nothing of what comes after it.
TEST(W9xWork, ReadsSeeWhatWasWrittenBeforeThem)
{
    constexpr uint32_t SECTOR = 512, SECTORS = 12, TURNS = 20'000;
    std::mt19937 random(testing::UnitTest::GetInstance()->random_seed());
    const auto pick = [&](uint32_t count) { return static_cast<uint32_t>(random() % count); };
    TestRoot root;
    ExeFileError error;
    W9xFileRec* file = ExeIoOpen(
        u"C:\\file", [](W9xFileRec*, ExeIoKind, const ExeIoResult&, uintptr_t) {}, &error, EXE_IO_OPEN_WRITE, 0);
    ASSERT_TRUE(file);
    struct Deed
    {
        std::string bytes, expected;
    };
    std::deque<Deed> deeds;
    std::vector<std::string> content(SECTORS, std::string(SECTOR - 1, 0));
    uint32_t next = 0;
    for (uint32_t turn = 0; turn < TURNS; ++turn)
    {
        const uint32_t sector = pick(3) ? next++ % SECTORS : pick(SECTORS);
        Deed& deed = deeds.emplace_back();
        if (pick(4))
        {
            deed.bytes = content[sector] = std::string(SECTOR - 1, static_cast<char>(random()));
            ExeIoWrite(file, deed.bytes.data(), sector * SECTOR, SECTOR - 1, EXE_IO_JOINS, 0);
        }
        else
        {
            deed.bytes.resize(SECTOR - 1);
            deed.expected = content[sector];
            ExeIoRead(file, deed.bytes.data(), sector * SECTOR, SECTOR - 1, 0, 0);
        }
        if (!pick(50))
            ExeIoFlush(file, false, EXE_IO_KEEP_LENGTH, 0);
    }
    ExeIoRelease(file);
    ExeShutdown();
    for (const Deed& deed : deeds)
        if (!deed.expected.empty())
        {
            ASSERT_EQ(deed.bytes, deed.expected);
        }
}
