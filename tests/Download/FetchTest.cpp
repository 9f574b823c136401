// The file client against the realm's file server, killed while files arrive.
#include "Base/rtl/ByteReader.h"
#include "Base/rtl/File.h"
#include "Download/Client/FcApi.h"
#include "Download/Client/FcVersion.h"
#include "Platform/Exe/ExeFile.h"
#include "Platform/Exe/ExeThread.h"
#include "Support/Realm.h"
#include "Support/TestRoot.h"

#include <gtest/gtest.h>

#include <random>
#include <sched.h>
#include <sys/mount.h>

namespace
{
constexpr uint32_t FILES = 200;
constexpr uint32_t FIRST_ID = 450000, FIRST_VERSION = 0x10000000;

enum class Version
{
    OLD,
    NEW
};

// Every second file is there from the start, in an older version.
constexpr bool HasOld(uint32_t file)
{
    return file % 2 == 0;
}

std::string ContentOf(uint32_t file, Version version)
{
    std::mt19937 random(file);
    std::string content(4000 + random() % 56000, '\0');
    for (char& byte : content)
        byte = static_cast<char>(random());
    content[content.size() / 2] = version == Version::OLD ? 'o' : 'n';
    return content;
}

class Fetching : public testing::Test
{
protected:
    // The client's archive, in a process of its own.
    template <typename Body>
    static int InClient(Body&& body, std::chrono::milliseconds killedAfter = std::chrono::milliseconds::zero())
    {
        ChildProcess client(
            [&]
            {
                Owned<HArchive> archive(FileOpenArchive(u"C:\\Ky.dat", FILE_ACCESS_READ | FILE_ACCESS_WRITE));
                FileSetDefaultArchive(archive.get());
                body(FileGetBackend(archive.get()));
                archive.reset();
                ExeShutdown();
                return 0;
            });
        if (killedAfter == std::chrono::milliseconds::zero())
            return client.Wait(std::chrono::seconds(120));
        std::this_thread::sleep_for(killedAfter);
        return 0;
    }

    std::string DescribeFiles() const
    {
        std::ostringstream text;
        for (uint32_t file = 0; file < FILES; ++file)
        {
            const std::string name = "file" + std::to_string(file);
            m_root.Write(name, ContentOf(file, Version::NEW));
            text << "[[file]]\nid = " << FIRST_ID + file << "\nversion = " << FIRST_VERSION + file << "\npath = '"
                 << name << "'\n";
            if (file >= 10)
                text << "needs = [" << FIRST_ID + file - 10 << "]\n";
        }
        text << "[[fault]]\nat = 'files.data'\ndoes = 'damage'\nchance = 0.02\n";
        return text.str();
    }

    static void StoreOldFiles(ExeArchiveFile* archive)
    {
        for (uint32_t file = 0; file < FILES; file += 2)
        {
            const std::string content = ContentOf(file, Version::OLD);
            ExeFileStream* open = nullptr;
            ExeFileWrite(archive, FileId{FIRST_ID + file}, 0, content.data(), static_cast<uint32_t>(content.size()),
                         ExeFileStore::PLAIN, &open);
            ExeFileClose(archive, &open);
        }
    }

    static void FetchAll(ExeArchiveFile*)
    {
        FcStart(nullptr, false);
        const uint32_t key = FcRequestFiles({}, 1 | FC_EVERYTHING);
        while (FcGetRequestStatus(key) != FcState::DONE)
            ExeSleep(1);
        FcStop();
    }

    // Each is whole and current, whole and older, or not there.
    static void CheckFiles(ExeArchiveFile*)
    {
        for (uint32_t file = 0; file < FILES; ++file)
            if (const FileContent content(FileId{FIRST_ID + file}); content)
            {
                const std::string found(content.Bytes().begin(), content.Bytes().end());
                EXPECT_TRUE(found == ContentOf(file, Version::NEW) ||
                            (HasOld(file) && found == ContentOf(file, Version::OLD)))
                    << file << ": " << found.size() << " bytes";
            }
    }
    static void CheckAllAreNew(ExeArchiveFile* archive)
    {
        for (uint32_t file = 0; file < FILES; ++file)
        {
            EXPECT_TRUE(FcIsCurrent(archive, {FileId{FIRST_VERSION + file}, FileId{FIRST_ID + file}})) << file;
            const FileContent content(FileId{FIRST_ID + file});
            EXPECT_EQ(std::string(content.Bytes().begin(), content.Bytes().end()), ContentOf(file, Version::NEW));
        }
        std::vector<StreamListRecord> streams;
        ExeFileListArchive(archive, streams);
        std::erase_if(streams,
                      [](const StreamListRecord& one) { return IdNumber(one.smallestId) < FC_FIRST_SERVED_ID; });
        std::ostringstream others;
        for (const StreamListRecord& one : streams)
            if (IdNumber(one.largestId) - IdNumber(one.smallestId) != FIRST_VERSION - FIRST_ID || one.stream != 0)
                others << std::hex << " " << IdNumber(one.smallestId) << "-" << IdNumber(one.largestId) << ":"
                       << +one.stream;
        EXPECT_EQ(streams.size(), FILES + 1) << "and the table; besides the files there are" << others.str();
    }

    const TestRoot m_root;
    const Realm m_realm{m_root / "", DescribeFiles()};
};
}

TEST_F(Fetching, MayBeKilledAtAnyMoment)
{
    ASSERT_TRUE(m_realm.WaitUntilReady());
    setenv("KY_HOSTS", (m_root / "hosts").c_str(), 1);
    ASSERT_EQ(InClient(StoreOldFiles), 0);
    std::mt19937 random(std::random_device{}());
    for (int kill = 0; kill < 25; ++kill)
    {
        InClient(FetchAll, std::chrono::milliseconds(20 + random() % 300));
        ASSERT_EQ(InClient(CheckFiles), 0);
    }
    ASSERT_EQ(InClient(FetchAll), 0);
    EXPECT_EQ(InClient(CheckAllAreNew), 0);
}

TEST_F(Fetching, WaitsForRoomOnTheDisk)
{
    ASSERT_TRUE(m_realm.WaitUntilReady());
    setenv("KY_HOSTS", (m_root / "hosts").c_str(), 1);
    // A disk of its own that only the client sees.
    const std::filesystem::path disk = m_root / "disk";
    std::filesystem::create_directory(disk);
    ChildProcess client(
        [&]
        {
            constexpr int NO_DISK = 77;
            if (unshare(CLONE_NEWNS) || mount("none", "/", nullptr, MS_REC | MS_PRIVATE, nullptr) ||
                mount("none", disk.c_str(), "tmpfs", 0, "size=32m"))
                return NO_DISK;
            WinSetRoot(disk.string());
            std::ofstream(disk / "others") << std::string(13 << 20, 'x');
            Owned<HArchive> archive(FileOpenArchive(u"C:\\Ky.dat", FILE_ACCESS_READ | FILE_ACCESS_WRITE));
            FileSetDefaultArchive(archive.get());
            FcStart(nullptr, false);
            const uint32_t key = FcRequestFiles({}, 1 | FC_EVERYTHING);
            while (FcGetLackingRoom().neededBytes == 0)
                ExeSleep(1);
            EXPECT_LT(FcGetLackingRoom().freeBytes, 17u << 20);
            EXPECT_GT(FcGetLackingRoom().freeBytes, 15u << 20);
            EXPECT_NE(FcGetRequestStatus(key), FcState::DONE);

            std::filesystem::remove(disk / "others");
            while (FcGetRequestStatus(key) != FcState::DONE)
                ExeSleep(1);
            CheckAllAreNew(FileGetBackend(archive.get()));
            FcStop();
            archive.reset();
            ExeShutdown();
            return 0;
        });
    const int result = client.Wait(std::chrono::seconds(120));
    if (result == 77)
        GTEST_SKIP() << "this user may not mount a disk";
    EXPECT_EQ(result, 0);
}
