// Files arrive from a realm's file servers, over real connections that fail in every way.
//
// The last test goes on for ten minutes, and runs when it is asked for:
//     DownloadTest --gtest_also_run_disabled_tests --gtest_filter=*TenMinutes*
#include "Base/compress/CmpApi.h"
#include "Base/rtl/Setting.h"
#include "Download/Client/FcApi.h"
#include "Platform/Exe/ExeApi.h"
#include "Platform/Exe/ExeFile.h"
#include "Platform/Exe/ExeThread.h"
#include "Support/Realm.h"
#include "Support/TestRoot.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <map>
#include <random>

namespace
{
using Content = std::map<std::string, std::string>;     // of an archive: ids and stream, and the bytes

std::string SomeBytes(size_t size, uint32_t seed)
{
    std::mt19937 random(seed);
    std::string bytes(size, '\0');
    for (char& byte : bytes)
        byte = static_cast<char>(random() % 16);
    return bytes;
}

class Arrival : public testing::Test
{
protected:
    Arrival() { std::filesystem::create_directories(m_root / "realm"); }
    ~Arrival() override
    {
        SettingUseFile(nullptr);
        setenv("KY_HOSTS", "/dev/null", 1);
    }

    // What the build has made.
    void Make(uint32_t id, const std::string& bytes) const
    {
        m_root.Write("content/made/" + std::to_string(id), bytes);
    }
    void MakeMany(uint32_t count, size_t mostBytes) const
    {
        std::mt19937 random(1);
        for (uint32_t i = 0; i < count; ++i)
            Make(9000 + i, SomeBytes(1 + random() % mostBytes, i));
    }

    // Brings an archive up to date with all that a realm has.
    struct Result
    {
        bool isComplete;
        uint32_t bytes;     // that were received
        Content content;
    };
    Result Fetch(const char16_t* archiveName, const std::string& world, uint32_t mostSeconds = 100) const
    {
        const Realm realm(m_root / "realm", world, m_root / "content");
        EXPECT_TRUE(realm.WaitUntilReady()) << realm.Log();
        SettingUseFile(u"C:\\realm\\Ky.ini");
        setenv("KY_HOSTS", (m_root / "realm/hosts").c_str(), 1);

        Owned<HArchive> archive(FileOpenArchive(archiveName, FILE_ACCESS_READ | FILE_ACCESS_WRITE));
        FileSetDefaultArchive(archive.get());
        FcStart(nullptr, false);
        const uint32_t key = FcRequestFiles({}, FC_EVERYTHING | 1);
        const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(mostSeconds);
        while (FcGetRequestStatus(key) != FcState::DONE && std::chrono::steady_clock::now() < end)
            ExeSleep(1);
        FcProgress progress;
        FcGetProgress(progress);
        Result result = {FcGetRequestStatus(key) == FcState::DONE, progress.bytes, {}};
        EXPECT_TRUE(result.isComplete) << progress.itemsDone << " of " << progress.itemsCreated << '\n' << realm.Log();
        FcStop();
        result.content = Read(archive.get());
        archive.reset();
        ExeShutdown();
        return result;
    }

    const TestRoot m_root;

private:
    static Content Read(HArchive archive)
    {
        constexpr uint32_t FIRST_SERVED = 4096;     // the port is the client's own
        std::vector<StreamListRecord> list;
        ExeFileListArchive(FileGetBackend(archive), list);
        Content content;
        for (const StreamListRecord& record : list)
        {
            if (IdNumber(record.smallestId) < FIRST_SERVED)
                continue;
            const FileContent stream(
                Owned<HFile>(FileOpenArchiveEntry(archive, record.smallestId, record.stream, FILE_ACCESS_READ)));
            const std::string name = std::to_string(IdNumber(record.smallestId)) + "-" +
                                     std::to_string(IdNumber(record.largestId)) + ":" + std::to_string(record.stream);
            content[name].assign(stream.Bytes().begin(), stream.Bytes().end());
        }
        return content;
    }
};

void ExpectSame(const Content& one, const Content& other)
{
    for (const auto& [name, bytes] : one)
        EXPECT_TRUE(other.contains(name) && other.at(name) == bytes) << name;
    EXPECT_EQ(one.size(), other.size());
}
}

TEST_F(Arrival, BadLinesLeaveNoTrace)
{
    MakeMany(30, 100000);
    const Result good = Fetch(u"C:\\good.dat", "");
    EXPECT_EQ(good.content.size(), 31u) << "with the table";
    const Result bad = Fetch(u"C:\\bad.dat", R"(
        [[fault]]
        at = "files.header"
        does = "wrong-check"
        times = 1
        [[fault]]
        at = "files.data"
        does = "damage"
        bytes = 1000
        times = 1
        [[fault]]
        at = "files.data"
        does = "cut"
        bytes = 20000
        times = 1)");
    ExpectSame(good.content, bad.content);
}

// Its check values are right, so only the table of files tells. It is the first one to answer.
TEST_F(Arrival, AForgingServerLeavesNoTrace)
{
    MakeMany(30, 100000);
    const Result good = Fetch(u"C:\\good.dat", "");
    const Result forged = Fetch(u"C:\\forged.dat", R"(
        [[fault]]
        at = "files.header"
        does = "forge"
        server = 2
        [[fault]]
        at = "files.connect"
        does = "delay"
        server = 5
        seconds = 1
        times = 1)");
    ExpectSame(good.content, forged.content);
}

TEST_F(Arrival, LittleTravelsOfANewVersion)
{
    const std::string old = SomeBytes(1000000, 1);
    std::string changed = old;
    changed.insert(500000, "something else");
    Make(9000, old);
    Fetch(u"C:\\Ky.dat", "");

    // The new version, and then the old content again under a version of its own.
    const std::string* versions[] = {&old, &changed, &old};
    uint32_t older = 9000;
    for (uint32_t i = 1; i < 3; ++i)
    {
        std::vector<uint8_t> packed(versions[i]->size());
        const auto bytes = [](const std::string& text)
        { return std::span(reinterpret_cast<const uint8_t*>(text.data()), text.size()); };
        packed.resize(CmpCompress(packed, bytes(*versions[i]), bytes(*versions[i - 1])));
        m_root.Write("realm/new", *versions[i]);
        m_root.Write("realm/difference", std::string(packed.begin(), packed.end()));
        const uint32_t version = 0x10000000 + i;
        const Result result =
            Fetch(u"C:\\Ky.dat", "[[file]]\nid = 9000\nversion = " + std::to_string(version) +
                                     "\npath = \"new\"\ndifference = \"difference\"\nolder = " + std::to_string(older) +
                                     "\n");
        EXPECT_LT(result.bytes, 20000u);
        EXPECT_EQ(result.content.at("9000-" + std::to_string(version) + ":0"), *versions[i]);
        older = version;
    }
}

TEST_F(Arrival, DISABLED_TenMinutesOfBadLines)
{
    MakeMany(4000, 60000);
    const Result good = Fetch(u"C:\\good.dat", "");
    const Result bad = Fetch(u"C:\\bad.dat", R"(
        [[fault]]
        at = "files.header"
        does = "wrong-check"
        chance = 0.005
        [[fault]]
        at = "files.data"
        does = "damage"
        chance = 0.005
        [[fault]]
        at = "files.data"
        does = "cut"
        chance = 0.003
        [[fault]]
        at = "files.data"
        does = "silence"
        chance = 0.0005
        [[fault]]
        at = "files.data"
        does = "delay"
        seconds = 0.1
        chance = 0.01
        [[fault]]
        at = "files.open"
        does = "cut"
        chance = 0.2)",
                             1500);
    ExpectSame(good.content, bad.content);
}
