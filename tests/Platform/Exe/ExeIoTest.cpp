#include "Platform/Exe/ExeIo.h"

#include "Platform/Exe/ExeDriver.h"
#include "Platform/Exe/ExeThread.h"
#include "Support/CheckRecorder.h"
#include "Support/TestRoot.h"
#include "Win/File.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <semaphore>
#include <string>
#include <vector>

namespace
{
struct Done
{
    ExeIoKind kind;
    uintptr_t param;
    ExeFileError error;
};
// Written by one operation of the file at a time.
std::vector<Done> s_done;

void OnDone(W9xFileRec*, ExeIoKind kind, const ExeIoResult& result, uintptr_t)
{
    s_done.push_back({kind, result.param, result.error});
}

class ExeIo : public testing::Test
{
protected:
    ExeIo() { s_done.clear(); }
    ~ExeIo() override { ExeShutdown(); }

    W9xFileRec* Open(uint32_t flags, const char16_t* path = u"C:\\file")
    {
        return ExeIoOpen(path, OnDone, &error, flags, 0, &size);
    }

    const TestRoot root;
    ExeFileError error = EXE_FILE_OK;
    uint64_t size = 0;
};
}

TEST_F(ExeIo, TellsWhyAFileDoesNotOpenForWriting)
{
    EXPECT_FALSE(Open(0));
    EXPECT_EQ(error, EXE_FILE_NOT_FOUND);
    EXPECT_FALSE(Open(EXE_IO_OPEN_WRITE | EXE_IO_OPEN_EXISTING));
    EXPECT_EQ(error, EXE_FILE_NOT_FOUND);
    EXPECT_FALSE(Open(EXE_IO_OPEN_WRITE, u"C:\\nowhere\\file"));
    EXPECT_EQ(error, EXE_FILE_BAD_PATH);

    W9xFileRec* file = Open(EXE_IO_OPEN_WRITE);
    ASSERT_TRUE(file);
    EXPECT_EQ(error, EXE_FILE_OK);
    EXPECT_FALSE(Open(EXE_IO_OPEN_WRITE));
    EXPECT_EQ(error, EXE_FILE_SHARING);
    ExeIoRelease(file);

    W9xFileRec* reader = Open(EXE_IO_OPEN_READ_ONLY);
    ASSERT_TRUE(reader);
    EXPECT_EQ(error, EXE_FILE_SHARING);
    W9xFileRec* second = Open(0);
    ASSERT_TRUE(second) << "only for reading";
    EXPECT_EQ(error, EXE_FILE_SHARING);
    ExeIoRelease(reader);
    ExeIoRelease(second);

    CheckRecorder checks;
    EXPECT_FALSE(Open(0, u"file"));
    EXPECT_FALSE(Open(0, u"C:\\folder\\..\\file"));
    EXPECT_EQ(checks.Take(), 2u);
}

// Opens without a front end say what the system said, also when they succeed.
TEST_F(ExeIo, OneSystemCallOpensWithExactlyTheValuesGiven)
{
    uint64_t time = 0;
    const auto create = [&](DWORD disposition)
    {
        return g_exeDriver.createFile(
            u"C:\\file", OnDone,
            {&error, GENERIC_READ | GENERIC_WRITE, disposition, 0, FILE_ATTRIBUTE_NORMAL, 0, &size, &time});
    };
    size = 77;
    EXPECT_FALSE(create(OPEN_EXISTING));
    EXPECT_EQ(error, EXE_FILE_NOT_FOUND);
    EXPECT_EQ(size, 77u);

    W9xFileRec* file = create(OPEN_ALWAYS);
    ASSERT_TRUE(file);
    EXPECT_EQ(error, EXE_FILE_OK);
    EXPECT_EQ(size, 0u);
    ExeIoWrite(file, "abc", 0, 3, EXE_IO_NOW, 0);
    constexpr uint64_t WRITTEN = 130'000'000'000'000'000;     // in 2012
    g_exeDriver.setFileTime(file, WRITTEN);
    ExeIoRelease(file);

    file = create(OPEN_ALWAYS);
    ASSERT_TRUE(file);
    EXPECT_EQ(error, EXE_FILE_DENIED) << "it was there before";
    EXPECT_EQ(size, 3u);
    EXPECT_EQ(time, WRITTEN);
    ExeIoRelease(file);
}

// The last operation is still to come when the file is released.
TEST_F(ExeIo, CarriesOutWhatIsQueuedInItsOrder)
{
    W9xFileRec* file = Open(EXE_IO_OPEN_WRITE);
    std::vector<std::string> texts;
    for (int i = 0; i < 200; ++i)
        texts.push_back(std::string(5000, static_cast<char>('a' + i % 26)));
    for (size_t i = 0; i < texts.size(); ++i)
        EXPECT_NE(ExeIoWrite(file, texts[i].data(), 100, 5000, EXE_IO_NOTIFY, i), 0u);
    const uint32_t marker = ExeIoQueueMarker(file, true, 1000);
    ExeIoFlush(file, true, 2000, 1001);
    char bytes[40];
    ExeIoRead(file, bytes, 1980, sizeof bytes, EXE_IO_NOTIFY, 1002);
    EXPECT_TRUE(ExeIoWait(file, marker, INFINITE));
    EXPECT_EQ(s_done[texts.size()].param, 1000u) << "its completion has returned";
    ExeIoRelease(file);
    ExeShutdown();

    ASSERT_EQ(s_done.size(), texts.size() + 3);
    EXPECT_TRUE(
        std::is_sorted(s_done.begin(), s_done.end(), [](const Done& a, const Done& b) { return a.param < b.param; }));
    EXPECT_TRUE(std::none_of(s_done.begin(), s_done.end(), [](const Done& done) { return done.error; }));
    EXPECT_EQ(std::string(bytes, sizeof bytes), texts.back().substr(0, 20) + std::string(20, '\0'))
        << "the file was cut, and reads zeros behind its end";
    EXPECT_EQ(root.Read("file"), std::string(100, '\0') + texts.back().substr(0, 1900));
}

// A completion tells that the file can be closed, and then it is, however long the completion itself goes on.
TEST_F(ExeIo, AFileCanBeOpenedAgainAsSoonAsItIsReleased)
{
    static std::binary_semaphore s_isRead(0), s_mayEnd(0);
    const auto tell = [](W9xFileRec*, ExeIoKind, const ExeIoResult&, uintptr_t)
    {
        s_isRead.release();
        s_mayEnd.acquire();
    };
    root.Write("file", "text");
    W9xFileRec* file = ExeIoOpen(u"C:\\file", tell, &error, EXE_IO_OPEN_WRITE, 0, &size);
    char bytes[4];
    ExeIoRead(file, bytes, 0, sizeof bytes, EXE_IO_NOTIFY, 0);
    s_isRead.acquire();
    ExeIoRelease(file);
    W9xFileRec* again = Open(EXE_IO_OPEN_WRITE);
    EXPECT_TRUE(again) << error;
    s_mayEnd.release();
    if (again)
        ExeIoRelease(again);
}

TEST_F(ExeIo, WorksAtOnceWhenAskedTo)
{
    root.Write("file", "0123456789");
    W9xFileRec* file = Open(EXE_IO_OPEN_WRITE);
    EXPECT_EQ(size, 10u);
    char bytes[4];
    EXPECT_EQ(ExeIoRead(file, bytes, 8, 4, EXE_IO_NOW | EXE_IO_NOTIFY, 0, &error), 0u);
    EXPECT_EQ(error, EXE_FILE_OK);
    EXPECT_EQ(std::string(bytes, 4), std::string("89\0\0", 4));
    EXPECT_EQ(ExeIoWrite(file, "xyz", 1, 3, EXE_IO_NOW, 0, &error), 0u);
    EXPECT_TRUE(ExeIoWait(file, 0, 0));
    ExeIoRelease(file, 6);
    EXPECT_EQ(root.Read("file"), "0xyz45");
    EXPECT_TRUE(s_done.empty());
}

// A write that fails later than its caller can see must not pass for done.
TEST_F(ExeIo, AFlushReportsTheWritesThatFailedBeforeIt)
{
    root.Write("file", "0123456789");
    W9xFileRec* file = Open(EXE_IO_OPEN_READ_ONLY);
    ASSERT_TRUE(file);
    ExeIoWrite(file, "xyz", 1, 3, 0, 0);
    ExeIoFlush(file, true, EXE_IO_KEEP_LENGTH, 1);
    ExeIoFlush(file, true, EXE_IO_KEEP_LENGTH, 2);
    ExeIoRelease(file);
    ExeShutdown();
    ASSERT_EQ(s_done.size(), 2u);
    EXPECT_NE(s_done[0].error, EXE_FILE_OK);
    EXPECT_EQ(s_done[1].error, EXE_FILE_OK);
    EXPECT_EQ(root.Read("file"), "0123456789");
}
