#include "Platform/Exe/ExeFile.h"

#include "Platform/Exe/ExeFileInt.h"
#include "Platform/Exe/ExeThread.h"
#include "Support/CheckRecorder.h"
#include "Support/OnDisplay.h"
#include "Support/TestRoot.h"
#include "Win/Kernel.h"

#include <gtest/gtest.h>

#include <chrono>
#include <fcntl.h>
#include <random>
#include <string>
#include <sys/mman.h>
#include <sys/resource.h>
#include <thread>

namespace
{
// The workers run for as long as the test does.
class ExeFileUser : public testing::Test
{
protected:
    ~ExeFileUser() override { ExeShutdown(); }

    ExeArchiveFile* Open(uint32_t access = EXE_FILE_READ | EXE_FILE_WRITE, const char16_t* path = ARCHIVE)
    {
        return ExeFileOpenArchive(path, access, &error);
    }

    // Closes, and waits until everything is on the disk.
    static void Close(ExeArchiveFile* archive)
    {
        ExeFileCloseArchive(archive);
        ExeShutdown();
    }

    static constexpr const char16_t* ARCHIVE = u"C:\\Ky.dat";
    static constexpr const char16_t* NOTES = u"C:\\notes";
    ExeFileError error = EXE_FILE_OK;
};

// Has files of its own.
class ExeFile : public ExeFileUser
{
protected:
    const TestRoot root;
};

std::string SomeText(size_t size, uint32_t seed)
{
    std::mt19937 random(seed);
    std::string text;
    while (text.size() < size)
        text += "line " + std::to_string(random() % 1000) + "\n";
    text.resize(size);
    return text;
}

void Write(ExeArchiveFile* archive, FileId file, uint8_t stream, const std::string& content,
           ExeFileStore store = ExeFileStore::COMPRESSED)
{
    ExeFileStream* open = nullptr;
    ExeFileWrite(archive, file, stream, content.data(), static_cast<uint32_t>(content.size()), store, &open);
    EXPECT_TRUE(open);
    ExeFileClose(archive, &open);
    EXPECT_FALSE(open);
}

// "-" for a stream that isn't there.
std::string Read(ExeArchiveFile* archive, FileId file, uint8_t stream)
{
    ExeFileStream* open = nullptr;
    if (!ExeFileOpen(archive, file, stream, EXE_FILE_READ, &open))
        return "-";
    uint32_t size;
    const uint8_t* data = ExeFileGetData(archive, open, &size);
    std::string content(reinterpret_cast<const char*>(data), size);
    ExeFileReleaseData(data);
    ExeFileClose(archive, &open);
    return content;
}
}

TEST_F(ExeFile, KeepsStreamsOfAllSizesBothWays)
{
    const std::string contents[] = {"", "a", "ten chars.", SomeText(1000, 1), SomeText(3 << 20, 2)};
    ExeArchiveFile* archive = Open();
    ASSERT_TRUE(archive);
    for (const bool again : {false, true})
    {
        uint32_t id = 1;
        for (const std::string& content : contents)
            for (const auto store : {ExeFileStore::COMPRESSED, ExeFileStore::PLAIN})
            {
                if (!again)
                    Write(archive, FileId(id), 7, content, store);
                EXPECT_EQ(Read(archive, FileId(id++), 7), content);
            }
        Close(archive);
        archive = Open(EXE_FILE_READ | EXE_FILE_READ_ONLY);
        ASSERT_TRUE(archive);
    }
    EXPECT_LT(std::filesystem::file_size(root / "Ky.dat"), 3u << 21);
    EXPECT_EQ(Read(archive, FileId(99), 0), "-");
    EXPECT_EQ(Read(archive, FileId(1), 0), "-");
    Close(archive);
}

TEST_F(ExeFile, KeepsBytesForTheirReadersWhileTheStreamIsRewritten)
{
    ExeArchiveFile* archive = Open();
    const std::string before = SomeText(5000, 1);
    const std::string after = SomeText(7000, 2);
    Write(archive, FileId(5), 0, before);
    ExeFileStream* open = nullptr;
    ASSERT_TRUE(ExeFileOpen(archive, FileId(5), 0, EXE_FILE_READ, &open));
    uint32_t size;
    const uint8_t* held = ExeFileGetData(archive, open, &size);
    Write(archive, FileId(5), 0, after);
    EXPECT_EQ(std::string(reinterpret_cast<const char*>(held), size), before);
    EXPECT_EQ(Read(archive, FileId(5), 0), after);
    ExeFileReleaseData(held);
    ExeFileClose(archive, &open);
    Close(archive);
}

// Whoever opens and closes much at once, as a flood from a server makes the game do, waits for none of it and holds no
// memory for it.
TEST_F(ExeFile, ReadsNothingThatIsClosedBefore)
{
    constexpr uint32_t SIZE = 1 << 20, TIMES = 1000;
    constexpr uint64_t UNDER_WAY = 4 * SIZE;     // what the threads that read had begun
    ExeArchiveFile* archive = Open();
    const std::string content = SomeText(SIZE, 1);
    Write(archive, FileId(5), 0, content, ExeFileStore::PLAIN);
    Close(archive);
    archive = Open();
    for (uint32_t i = 0; i < TIMES; ++i)
    {
        ExeFileStream* open = nullptr;
        ASSERT_TRUE(ExeFileOpen(archive, FileId(5), 0, EXE_FILE_READ, &open));
        ExeFileClose(archive, &open);
    }
    {
        FileLock lock(g_fileLock);
        EXPECT_LE(ExeFileGetBytesUnderWay(), UNDER_WAY);
    }
    EXPECT_EQ(Read(archive, FileId(5), 0), content);
    Close(archive);
}

// Who holds it may do so for longer than there is anybody who reads.
TEST_F(ExeFile, LeavesOpenStreamsToTheirReadersWhenTheirFileGoes)
{
    constexpr FileId OLD{10}, ALIAS{11}, NEW{20};
    const std::string before = SomeText(5000, 1), after = SomeText(4000, 2);
    for (const bool isReplaced : {false, true})
    {
        ExeArchiveFile* archive = Open();
        Write(archive, OLD, 0, before);
        Write(archive, NEW, 0, after);
        ExeFileLink(archive, ALIAS, OLD);
        ExeFileStream *open = nullptr, *aliasOpen = nullptr;
        ASSERT_TRUE(ExeFileOpen(archive, OLD, 0, EXE_FILE_READ, &open));
        ASSERT_TRUE(ExeFileOpen(archive, ALIAS, 0, EXE_FILE_READ, &aliasOpen));

        for (const FileId file : {OLD, ALIAS})
            EXPECT_TRUE(isReplaced ? ExeFileLink(archive, file, NEW) : ExeFileDelete(archive, file));
        Write(archive, FileId(30), 0, "takes the place that is free now");
        Write(archive, OLD, 0, after);
        for (ExeFileStream* const stream : {open, aliasOpen})
        {
            uint32_t size;
            const uint8_t* data = ExeFileGetData(archive, stream, &size);
            EXPECT_EQ(std::string(reinterpret_cast<const char*>(data), size), before);
            ExeFileReleaseData(data);
        }
        ExeFileClose(archive, &open);
        ExeFileClose(archive, &aliasOpen);
        EXPECT_EQ(Read(archive, OLD, 0), after);
        EXPECT_EQ(Read(archive, ALIAS, 0), isReplaced ? after : "-");
        Close(archive);
    }
}

TEST_F(ExeFile, LetsNobodyWaitForReadersThatHaveEnded)
{
    ExeArchiveFile* held = Open();
    Write(held, FileId(5), 0, "text");
    ExeShutdown();
    {
        CheckRecorder checks;
        EXPECT_EQ(Read(held, FileId(5), 0), "");
        EXPECT_GT(checks.Take(), 0u);
    }
    ExeArchiveFile* again = Open();
    EXPECT_EQ(Read(again, FileId(5), 0), "text");
    ExeFileCloseArchive(held);
    Close(again);
}

TEST_F(ExeFile, LinksShareTheirContent)
{
    ExeArchiveFile* archive = Open();
    Write(archive, FileId(20), 0, "shared");
    EXPECT_TRUE(ExeFileLink(archive, FileId(10), FileId(20)));
    EXPECT_FALSE(ExeFileLink(archive, FileId(11), FileId(99)));
    FileId smallest, largest;
    ASSERT_TRUE(ExeFileGetLinkRange(archive, FileId(20), &smallest, &largest));
    EXPECT_EQ(smallest, FileId(10));
    EXPECT_EQ(largest, FileId(20));
    Write(archive, FileId(10), 0, "changed");
    EXPECT_EQ(Read(archive, FileId(20), 0), "changed");
    EXPECT_TRUE(ExeFileDelete(archive, FileId(20)));
    EXPECT_EQ(Read(archive, FileId(10), 0), "changed");
    EXPECT_TRUE(ExeFileDelete(archive, FileId(10)));
    EXPECT_FALSE(ExeFileDelete(archive, FileId(10)));
    Close(archive);
}

TEST_F_ON_DISPLAY(ExeFile, KeepsNobodyWhoClosesTheGameWithItsMessageOpen)
{
    unsetenv("KY_UNATTENDED");
    ExeArchiveFile* archive = Open();
    ASSERT_TRUE(archive);
    const std::string path = root / "Ky.dat";
    const int unwritable = open(path.c_str(), O_RDONLY);
    for (const auto& file : std::filesystem::directory_iterator("/proc/self/fd"))
        if (const int number = std::stoi(file.path().filename());
            number != unwritable && is_symlink(file.path()) && std::filesystem::read_symlink(file.path()) == path)
            dup2(unwritable, number);
    Write(archive, FileId(1), 0, "lost");
    Close(archive);
    while (std::system("test \"$(xdotool getactivewindow getwindowname 2>&1)\" = Error") != 0)
        std::this_thread::sleep_for(std::chrono::milliseconds(50));
    ExeFileForgetMessage();
    const auto start = std::chrono::steady_clock::now();
    EXPECT_FALSE(ExeFileEndMessage());
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(30));
}

TEST_F(ExeFile, OpensArchivesAsTheirAccessAllows)
{
    EXPECT_FALSE(Open(EXE_FILE_READ));
    EXPECT_EQ(error, EXE_FILE_NOT_FOUND);

    ExeArchiveFile* archive = Open();
    ASSERT_TRUE(archive);
    EXPECT_EQ(Open(), archive) << "one path is one file";
    ExeFileCloseArchive(archive);
    EXPECT_FALSE(ExeFileOpenPath(ARCHIVE, EXE_FILE_READ, &error));
    EXPECT_EQ(error, EXE_FILE_SHARING);
    EXPECT_FALSE(ExeFileDeletePath(ARCHIVE, &error));
    EXPECT_EQ(error, EXE_FILE_SHARING);
    Close(archive);

    // Somebody else has it open: another client, or a reader.
    const HANDLE other = CreateFileW(ARCHIVE, GENERIC_READ, FILE_SHARE_READ, nullptr, OPEN_EXISTING, 0, nullptr);
    EXPECT_FALSE(Open());
    EXPECT_EQ(error, EXE_FILE_SHARING);
    archive = Open(EXE_FILE_READ);
    ASSERT_TRUE(archive) << "reading is shared";
    EXPECT_FALSE(Open()) << "but it can't be written then";
    EXPECT_EQ(error, EXE_FILE_SHARING);
    Close(archive);
    CloseHandle(other);

    // A backup lets others write what it reads.
    const HANDLE backup =
        CreateFileW(ARCHIVE, GENERIC_READ, FILE_SHARE_READ | FILE_SHARE_WRITE, nullptr, OPEN_EXISTING, 0, nullptr);
    archive = Open();
    EXPECT_TRUE(archive);
    Close(archive);
    CloseHandle(backup);

    root.Write("image", "GIF89a and other things that are no archive");
    EXPECT_FALSE(Open(EXE_FILE_READ, u"C:\\image"));
    EXPECT_EQ(error, EXE_FILE_BAD_ARCHIVE);
    EXPECT_EQ(root.Read("image").substr(0, 6), "GIF89a");
}

// Where others may add files, they could give the archive's name to any file of the user.
TEST_F(ExeFile, MakesNoArchiveInFilesWithOtherNames)
{
    const std::string letter = "Dear Anna, this is no archive";
    root.Write("letter", letter);
    std::filesystem::create_hard_link(root / "letter", root / "Ky.dat");
    ExeArchiveFile* archive = Open();
    ASSERT_TRUE(archive) << error;
    Write(archive, FileId(1), 0, "content");
    Close(archive);
    EXPECT_TRUE(root.Read("letter") == letter);
    archive = Open();
    EXPECT_EQ(Read(archive, FileId(1), 0), "content");
    Close(archive);
}

TEST_F(ExeFile, ReportsDamageOnceAndRepairsItAtTheNextStart)
{
    ExeArchiveFile* archive = Open();
    Write(archive, FileId(1), 0, SomeText(4000, 1), ExeFileStore::PLAIN);
    Write(archive, FileId(2), 0, SomeText(4000, 2), ExeFileStore::PLAIN);
    std::vector<StreamListRecord> list;
    ExeFileListArchive(archive, list);
    Close(archive);
    std::string image = root.Read("Ky.dat");
    for (const StreamListRecord& record : list)
        if (record.smallestId == FileId(2))
            image[record.offset + 100] ^= 1;
    root.Write("Ky.dat", image);

    archive = Open();
    EXPECT_EQ(Read(archive, FileId(2), 0), "");
    EXPECT_EQ(Read(archive, FileId(1), 0), SomeText(4000, 1));
    Close(archive);
    archive = Open();
    EXPECT_FALSE(ExeFileStreamExists(archive, FileId(2), 0)) << "so that it is fetched again";
    EXPECT_EQ(Read(archive, FileId(1), 0), SomeText(4000, 1));
    Close(archive);
}

TEST_F(ExeFile, ServesManyThreads)
{
    ExeArchiveFile* archive = Open();
    std::vector<std::thread> threads;
    for (uint32_t t = 0; t < 6; ++t)
        threads.emplace_back(
            [=]
            {
                std::mt19937 random(t);
                for (int i = 0; i < 150; ++i)
                {
                    const uint32_t id = random() % 10 + 1;
                    if (random() % 3 == 0)
                        Write(archive, FileId(id), 0, SomeText(id * 997, id));
                    const std::string read = Read(archive, FileId(id), 0);
                    EXPECT_TRUE(read == "-" || read == SomeText(id * 997, id));
                }
            });
    for (std::thread& thread : threads)
        thread.join();
    Close(archive);
}

TEST_F(ExeFile, RewritesWholeFiles)
{
    const std::string contents[] = {"first", SomeText(9000, 1), SomeText(100, 2), "", SomeText(500, 3)};
    for (const bool safe : {false, true})
    {
        ExeOsFile* file = ExeFileOpenPath(NOTES, EXE_FILE_READ | EXE_FILE_WRITE, &error);
        ASSERT_TRUE(file);
        for (const std::string& content : contents)
        {
            ExeFileWritePath(file, content.data(), static_cast<uint32_t>(content.size()), safe);
            uint32_t size;
            const uint8_t* data = ExeFileGetPathData(file, &size);
            EXPECT_EQ(std::string(reinterpret_cast<const char*>(data), size), content);
            ExeFileReleaseData(data);
        }
        ExeFileClosePath(file);
        ExeShutdown();
        EXPECT_EQ(root.Read("notes"), contents[4]);
    }
    EXPECT_TRUE(ExeFileDeletePath(NOTES, &error));
    EXPECT_FALSE(ExeFileDeletePath(NOTES, &error));
    EXPECT_EQ(error, EXE_FILE_DENIED);

    root.Write("notes");
    std::filesystem::resize_file(root / "notes", uint64_t{3} << 30);
    EXPECT_FALSE(ExeFileOpenPath(NOTES, EXE_FILE_READ, &error));
    EXPECT_EQ(error, EXE_FILE_BAD_PATH);
}

TEST_F(ExeFile, KeepsTheOldContentWhenASafeWriteFails)
{
    // A file that takes new bytes in the place of its old ones, but no more.
    const int sealed = memfd_create("notes", MFD_ALLOW_SEALING);
    ASSERT_EQ(write(sealed, "old", 3), 3);
    ASSERT_EQ(fcntl(sealed, F_ADD_SEALS, F_SEAL_GROW), 0);
    std::filesystem::create_symlink("/proc/self/fd/" + std::to_string(sealed), root / "notes");

    ExeOsFile* file = ExeFileOpenPath(NOTES, EXE_FILE_WRITE, &error);
    ASSERT_TRUE(file);
    EXPECT_FALSE(ExeFileWritePath(file, "new and longer", 14, true));
    ExeFileClosePath(file);
    EXPECT_EQ(root.Read("notes"), "old");
    close(sealed);
}

// Only the archive's end is the client's.
TEST_F(ExeFile, AFullDiskOnlyRefusesOtherFiles)
{
    rlimit before;
    getrlimit(RLIMIT_FSIZE, &before);
    const rlimit full{1000, before.rlim_max};
    ExeOsFile* file = ExeFileOpenPath(NOTES, EXE_FILE_WRITE, &error);
    ASSERT_TRUE(file);
    setrlimit(RLIMIT_FSIZE, &full);
    const std::string text = SomeText(2000, 1);
    EXPECT_FALSE(ExeFileWritePath(file, text.data(), static_cast<uint32_t>(text.size()), false));
    setrlimit(RLIMIT_FSIZE, &before);
    EXPECT_TRUE(ExeFileWritePath(file, text.data(), static_cast<uint32_t>(text.size()), false));
    ExeFileClosePath(file);
    EXPECT_EQ(root.Read("notes"), text);
}

TEST_F(ExeFile, WritesFilesWhileAMessageWaits)
{
    EXPECT_TRUE(PassesOnBareDisplay("*DISABLED_WritesBesideAnArchiveThatFailed"));
}

// Run by the test above. Nobody closes the message, and the process ends all the same.
TEST_F(ExeFile, DISABLED_WritesBesideAnArchiveThatFailed)
{
    unsetenv("KY_UNATTENDED");
    alarm(300);
    const int sealed = memfd_create("archive", MFD_ALLOW_SEALING);
    std::filesystem::create_symlink("/proc/self/fd/" + std::to_string(sealed), root / "Ky.dat");
    ExeArchiveFile* archive = Open();
    ASSERT_TRUE(archive);
    Write(archive, FileId(1), 0, "one");
    ASSERT_EQ(fcntl(sealed, F_ADD_SEALS, F_SEAL_WRITE), 0);
    ExeFileStream* open = nullptr;
    while (ExeFileWrite(archive, FileId(2), 0, "two", 3, ExeFileStore::PLAIN, &open))
        Sleep(1);
    Sleep(1000);     // the message appears
    ExeOsFile* file = ExeFileOpenPath(NOTES, EXE_FILE_WRITE, &error);
    EXPECT_TRUE(ExeFileWritePath(file, "new", 3, false));
    ExeFileClosePath(file);
    ExeFileClose(archive, &open);
    Close(archive);
}

TEST_F(ExeFile, TurnsTextOfAllKindsIntoWideText)
{
    const struct
    {
        std::string bytes;
        std::u16string text;
    } cases[] = {
        {"plain", u"\xFEFFplain"},
        {"", u"\xFEFF"},
        {std::string("\xFF\xFE"
                     "a\0b\0",
                     6),
         u"\xFEFF"
         u"ab"},
        {std::string("\xFE\xFF\0a\0b!", 7), u"\xFEFF"
                                            u"ab"},
    };
    for (const auto& c : cases)
    {
        root.Write("notes", c.bytes);
        ExeOsFile* file = ExeFileOpenPath(NOTES, EXE_FILE_READ, &error);
        uint32_t size, length;
        const uint8_t* data = ExeFileGetPathData(file, &size);
        const char16_t* text = ExeFileToWideText(data, size, &length);
        EXPECT_EQ(std::u16string(text, length), c.text);
        EXPECT_EQ(text[length], 0);
        ExeFileReleaseData(text);
        ExeFileClosePath(file);
        ExeShutdown();
    }
}

TEST_F(ExeFile, ImportsWhatTheTargetLacks)
{
    ExeArchiveFile* source = Open(EXE_FILE_READ | EXE_FILE_WRITE, u"C:\\disc.dat");
    for (uint32_t id = 1; id <= 8; ++id)
        for (const uint8_t stream : {0, 1})
            Write(source, FileId(id * 10), stream, SomeText(id * 300, id + stream));
    ExeFileLink(source, FileId(5), FileId(20));
    ExeFileLink(source, FileId(85), FileId(70));
    ExeArchiveFile* target = Open();
    Write(target, FileId(30), 0, "newer");
    Write(target, FileId(70), 0, "newer");
    Write(target, FileId(70), 1, "newer");
    Write(target, FileId(85), 0, "another file");
    // Older copies that the target keeps under ids of their own.
    constexpr FileId OLDER_OF_40{0x80000000 | 40}, OLDER_OF_30{0x80000000 | 30};
    Write(target, OLDER_OF_40, 5, "older");
    Write(target, OLDER_OF_30, 5, "older");
    std::vector<StreamListRecord> list;
    ExeFileListArchive(source, list);
    bool cancelled = true;
    ExeFileImportArchive(
        source, target, list, [](void*, uint64_t done, uint64_t total) { return done <= total; }, nullptr, &cancelled);
    EXPECT_FALSE(cancelled);
    ExeFileCloseArchive(source);
    Close(target);

    target = Open();
    for (uint32_t id = 1; id <= 8; ++id)
        for (const uint8_t stream : {0, 1})
        {
            const bool wasThere = id == 7 || (id == 3 && stream == 0);
            EXPECT_EQ(Read(target, FileId(id * 10), stream), wasThere ? "newer" : SomeText(id * 300, id + stream))
                << id;
        }
    EXPECT_EQ(Read(target, FileId(5), 1), SomeText(600, 3));
    EXPECT_EQ(Read(target, FileId(85), 0), "another file") << "its id names another one in the source";
    EXPECT_EQ(Read(target, FileId(40), 5), "-") << "is mixed with an older copy";
    EXPECT_EQ(Read(target, OLDER_OF_30, 5), "older");
    list.clear();
    ExeFileListArchive(target, list);
    EXPECT_EQ(list.size(), 18u) << "nothing is left under another id";
    Close(target);
}

constexpr size_t STEP = 977;     // that each write makes them longer

// Two files that always change together are written by a process that ends while it writes.
class ExeFileProcess : public ExeFile
{
protected:
    ExeFileProcess() { setenv("KY_ROOT", (root / "").c_str(), 1); }
    ~ExeFileProcess() override
    {
        unsetenv("KY_ROOT");
        unsetenv("KY_TEST_DISK_SIZE");
    }

    // Answers the exit code.
    static DWORD RunWriter()
    {
        std::u16string command = u"\"" + WinPathFromHost("/proc/self/exe") +
                                 u"\" --gtest_also_run_disabled_tests --gtest_filter=*DISABLED_WritesUntilItEnds";
        STARTUPINFOW startup{};
        PROCESS_INFORMATION process{};
        EXPECT_TRUE(
            CreateProcessW(nullptr, command.data(), nullptr, nullptr, FALSE, 0, nullptr, nullptr, &startup, &process));
        EXPECT_EQ(WaitForSingleObject(process.hProcess, 60000), WAIT_OBJECT_0);
        DWORD code = STILL_ACTIVE;
        GetExitCodeProcess(process.hProcess, &code);
        CloseHandle(process.hProcess);
        CloseHandle(process.hThread);
        return code;
    }

    // What both files hold.
    std::string ReadPair()
    {
        ExeArchiveFile* archive = Open();
        const std::string content = Read(archive, FileId(1), 0);
        EXPECT_EQ(content, Read(archive, FileId(2), 0));
        Close(archive);
        return content;
    }
};

// Has those of the test that runs it.
class ExeFileWriter : public ExeFileUser
{
};

TEST_F(ExeFileProcess, MayEndAtAnyMoment)
{
    std::string last;
    for (int round = 0; round < 10; ++round)
    {
        EXPECT_EQ(RunWriter(), 0u);
        const std::string now = ReadPair();
        EXPECT_GT(now.size(), last.size()) << "nothing that was there is lost";
        last = now;
    }
}

TEST_F(ExeFileProcess, RefusesASecondClient)
{
    ExeArchiveFile* archive = Open();
    EXPECT_NE(RunWriter(), 0u);
    EXPECT_FALSE(ExeFileStreamExists(archive, FileId(1), 0));
    Close(archive);
}

TEST_F(ExeFileProcess, EndsOnAFullDiskWithWhatWasCommitted)
{
    setenv("KY_TEST_DISK_SIZE", "60000", 1);
    EXPECT_EQ(RunWriter(), 1u);
    // The disk may be full before the next commit has reached it: writing doesn't wait for that.
    EXPECT_GE(ReadPair().size(), STEP) << "was there when the archive was closed";
}

// Run by the tests above, in a process of its own.
TEST_F(ExeFileWriter, DISABLED_WritesUntilItEnds)
{
    if (const char* diskSize = getenv("KY_TEST_DISK_SIZE"))
    {
        const rlimit limit{strtoul(diskSize, nullptr, 10), RLIM_INFINITY};
        ASSERT_EQ(setrlimit(RLIMIT_FSIZE, &limit), 0);
    }
    std::string content;
    const auto writePair = [&](ExeArchiveFile* archive)
    {
        const ExeFileOneCommit together(archive);
        content += SomeText(STEP, static_cast<uint32_t>(content.size()));
        Write(archive, FileId(1), 0, content);
        Write(archive, FileId(2), 0, content);
    };
    // However soon it ends, one more pair is committed.
    ExeArchiveFile* archive = Open();
    ASSERT_TRUE(archive);
    content = Read(archive, FileId(1), 0);
    writePair(archive);
    Close(archive);

    archive = Open();
    if (!getenv("KY_TEST_DISK_SIZE"))
        std::thread(
            []
            {
                Sleep(std::random_device()() % 60);
                TerminateProcess(GetCurrentProcess(), 0);
            })
            .detach();
    for (;;)
        writePair(archive);
}
