// Files that arrive, from the request to the archive. The test plays the server.
#include "Base/compress/CmpApi.h"
#include "Base/rtl/ByteReader.h"
#include "Base/rtl/Crc.h"
#include "Base/rtl/Log.h"
#include "Base/rtl/Setting.h"
#include "Download/Client/FcDep.h"
#include "Download/Client/FcJob.h"
#include "Download/Client/FcSrv.h"
#include "Download/Client/FcVersion.h"
#include "Download/Dn/DnApi.h"
#include "Download/Dn/DnInt.h"
#include "Platform/Evt/EvtApi.h"
#include "Platform/Exe/ExeFile.h"
#include "Platform/Exe/ExeThread.h"
#include "Platform/Exe/ExeTime.h"
#include "Support/TestKey.h"
#include "Support/TestRoot.h"

#include <gtest/gtest.h>

#include <atomic>
#include <chrono>
#include <cstring>
#include <map>
#include <random>
#include <thread>

namespace
{
using Content = std::vector<uint8_t>;
constexpr FileId PROGRAM{379380};
constexpr FileId TABLE{0x20000001};

// A file whose bytes pack well, and change a little from one seed to the next.
Content SomeContent(size_t size, uint32_t seed)
{
    Content content(size);
    std::mt19937 same(7), random(seed);
    for (uint8_t& byte : content)
        byte = static_cast<uint8_t>(same());
    for (int i = 0; i < 20; ++i)
        content[random() % size] ^= 1;
    return content;
}

struct Served
{
    FcFile file;
    std::vector<FileId> needs = {};
};

Content TableOf(std::span<const Served> files)
{
    Content bytes;
    ByteWriter out(bytes);
    out.U32(0);
    for (const Served& served : files)
    {
        out.Write(served.file);
        out.WriteList(served.needs);
        out.U32(0);
    }
    return bytes;
}

// What a signed table has between its records and the signature.
Content WithDigests(Content table, std::initializer_list<Content> files)
{
    for (const Content& file : files)
    {
        const std::span<const uint8_t> bytes = file;
        ByteWriter(table).Write(CptHash256({&bytes, 1}));
    }
    ByteWriter(table).U32(static_cast<uint32_t>(files.size()));
    return table;
}
Content Sign(FileId file, FileId version, const Content& content)
{
    return TestSign(file, version, {reinterpret_cast<const char*>(content.data()), content.size()});
}

FcReceived Pack(FileId version, const Content& content, const Content& older = {})
{
    FcReceived file = {
        .version = version, .size = static_cast<uint32_t>(content.size()), .body = Content(content.size())};
    file.check = CrcCompute(CrcCompute(0, content.data(), content.size()), &version, sizeof version);
    file.body.resize(CmpCompress(file.body, content, older));
    return file;
}

template <typename Condition>
bool Until(Condition&& condition)
{
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(60);
    while (!condition())
    {
        if (std::chrono::steady_clock::now() > end)
            return false;
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    return true;
}

class FcArchive : public testing::Test
{
protected:
    FcArchive() { Start(); }
    ~FcArchive() override { Stop(); }

    void Start()
    {
        m_archive.reset(FileOpenArchive(u"C:\\Ky.dat", FILE_ACCESS_READ | FILE_ACCESS_WRITE));
        FileSetDefaultArchive(m_archive.get());
        backend = FileGetBackend(m_archive.get());
        FcStart(nullptr, false);
    }
    void Stop()
    {
        if (!m_archive)
            return;
        FcStop();
        m_archive.reset();
        ExeShutdown();
    }
    void Restart()
    {
        Stop();
        Start();
    }

    // A server appears that has these files, and its table arrives if it is wanted.
    void Connect(std::span<const Served> files, FileId table = TABLE) { Connect(TableOf(files), table); }
    void Connect(const Content& bytes, FileId table = TABLE)
    {
        FcOnServer({PROGRAM, table, 0});
        ASSERT_TRUE(Until([&] { return HasTable() || FcOnFileReceived(Pack(table, bytes)); }));
        ASSERT_TRUE(Until(HasTable));
    }
    static bool HasTable()
    {
        const FcGuard guard(g_fcLock);
        return FcGetTable() != nullptr;
    }

    static uint32_t Request(std::initializer_list<FileId> files, uint32_t flags = 1)
    {
        return FcRequestFiles(files, flags);
    }
    static bool IsDone(uint32_t key) { return FcGetRequestStatus(key) == FcState::DONE; }

    // "-" where there is nothing.
    Content Read(FileId file, uint8_t stream = 0) const
    {
        const FileContent content(FileRef(file, stream));
        return content ? Content(content.Bytes().begin(), content.Bytes().end()) : Content{'-'};
    }
    void StoreStream(FileId file, uint8_t stream, std::span<const uint8_t> content)
    {
        ExeFileStream* open = nullptr;
        ExeFileWrite(backend, file, stream, content.data(), static_cast<uint32_t>(content.size()), ExeFileStore::PLAIN,
                     &open);
        ExeFileClose(backend, &open);
    }
    void Store(FcFile file, const Content& content)
    {
        StoreStream(file.version, 0, content);
        ExeFileLink(backend, file.base, file.version);
    }
    // All ids that name something.
    std::vector<uint32_t> Ids() const
    {
        std::vector<StreamListRecord> list;
        ExeFileListArchive(backend, list);
        std::vector<uint32_t> ids;
        for (const StreamListRecord& record : list)
            ids.insert(ids.end(), {IdNumber(record.smallestId), IdNumber(record.largestId)});
        std::ranges::sort(ids);
        ids.erase(std::ranges::unique(ids).begin(), ids.end());
        return ids;
    }

    const TestRoot root;
    ExeArchiveFile* backend = nullptr;

private:
    Owned<HArchive> m_archive;
};

constexpr FileId BASE{9000}, OLD{9500}, NEW{9600}, OTHER{9100}, OTHER_NEW{9700};
const Content NONE = {'-'};
}

TEST_F(FcArchive, StoresWhatIsAskedForAndWhatItNeeds)
{
    const Served files[] = {{{NEW, BASE}, {OTHER}}, {{OTHER_NEW, OTHER}}};
    const Content first = SomeContent(30000, 1), second = SomeContent(500, 2);
    const uint32_t key = Request({BASE});
    EXPECT_FALSE(IsDone(key));
    Connect(files);
    FcProgress progress;
    EXPECT_EQ(FcGetProgress(progress), FcSrvGetState());
    EXPECT_EQ(progress.itemsCreated, 3u);
    EXPECT_FALSE(progress.isGrowing);

    EXPECT_TRUE(FcOnFileReceived(Pack(NEW, first)));
    EXPECT_FALSE(FcOnFileReceived(Pack(NEW, first))) << "nobody has asked for it again";
    std::this_thread::sleep_for(std::chrono::milliseconds(20));
    EXPECT_EQ(Read(BASE), NONE) << "waits for what it needs";
    EXPECT_TRUE(FcOnFileReceived(Pack(OTHER_NEW, second)));
    ASSERT_TRUE(Until([&] { return IsDone(key); }));
    EXPECT_EQ(Read(BASE), first);
    EXPECT_EQ(Read(OTHER), second);
    EXPECT_EQ(FcGetProgress(progress), FcState::DONE);
    EXPECT_EQ(progress.itemsDone, 3u);
    EXPECT_EQ(progress.itemsDestroyed, 3u);

    FcOnServer({});
    EXPECT_TRUE(IsDone(Request({BASE, OTHER, FileId{8888}})))
        << "all is there that the servers have, so none is needed";
    Restart();
    EXPECT_EQ(Read(BASE), first);
    EXPECT_EQ(Ids(), (std::vector<uint32_t>{4097, 9000, 9100, 9600, 9700, 0x20000001}));
}

TEST_F(FcArchive, ReplacesOlderVersions)
{
    const struct
    {
        const char* what;
        std::vector<Served> stored;     // each with the content of its version as seed
        bool comesAsDifference;
    } cases[] = {
        {"nothing is there", {}, false},
        {"an older one", {{{OLD, BASE}}}, true},
        {"one that was built with the archive", {{{BASE, BASE}}}, true},
        {"a newer one", {{{FileId{9601}, BASE}}}, false},
        {"an id that doesn't belong there", {{{OLD, BASE}}, {{OLD, FileId{8999}}}}, false},
    };
    const Content content = SomeContent(20000, 77);
    for (const auto& c : cases)
    {
        SCOPED_TRACE(c.what);
        for (const Served& served : c.stored)
            Store(served.file, SomeContent(20000, IdNumber(served.file.version)));
        const uint32_t key = Request({BASE});
        const Served served = {{NEW, BASE}};
        Connect({&served, 1});
        const Content older = c.stored.empty() ? Content() : SomeContent(20000, IdNumber(c.stored[0].file.version));
        FcReceived file = Pack(NEW, content, c.comesAsDifference ? older : Content());
        EXPECT_EQ(file.body.size() < 500, c.comesAsDifference);
        EXPECT_EQ(Read(BASE), NONE);
        EXPECT_TRUE(FcOnFileReceived(std::move(file)));
        ASSERT_TRUE(Until([&] { return IsDone(key); }));
        EXPECT_EQ(Read(BASE), content);
        EXPECT_EQ(Ids(), (std::vector<uint32_t>{4097, 9000, 9600, 0x20000001}));

        FcDropContent(backend, BASE);
        FcDropContent(backend, TABLE);
        Restart();
    }
}

TEST_F(FcArchive, KeepsWhatHasArrivedForTheNextStart)
{
    const Content content = SomeContent(20000, 1), older = SomeContent(20000, 2);
    const Served files[] = {{{NEW, BASE}}, {{OTHER_NEW, OTHER}}};
    Store({OLD, BASE}, older);
    const uint32_t key = Request({BASE, OTHER}, 0);     // less than what is finished now
    Connect(files);
    EXPECT_TRUE(FcOnFileReceived(Pack(NEW, content, older)));
    EXPECT_TRUE(FcOnFileReceived(Pack(OTHER_NEW, content)));
    for (const FileId version : {NEW, OTHER_NEW})
        ASSERT_TRUE(Until([&] { return ExeFileStreamExists(backend, version, FC_STREAM_ARRIVED); }));
    EXPECT_FALSE(IsDone(key));
    EXPECT_EQ(Read(BASE), NONE);

    Restart();
    StoreStream(OTHER_NEW, FC_STREAM_ARRIVED, std::span(content).first(12));     // one of them is damaged meanwhile
    const uint32_t again = Request({BASE, OTHER});
    Connect(files);
    ASSERT_TRUE(Until([&] { return Read(BASE) == content; })) << "without being sent again";
    ASSERT_TRUE(Until([&] { return FcOnFileReceived(Pack(OTHER_NEW, content)); }));
    ASSERT_TRUE(Until([&] { return IsDone(again); }));
    EXPECT_EQ(Read(OTHER), content);
}

TEST_F(FcArchive, FetchesDamagedFilesAgain)
{
    const Content content = SomeContent(20000, 1);
    const Served served = {{NEW, BASE}};
    const uint32_t key = Request({BASE});
    Connect({&served, 1});
    FcReceived wrongCheck = Pack(NEW, content), noBlock = wrongCheck, tooLarge = wrongCheck;
    wrongCheck.check ^= 1;
    noBlock.body.assign(100, 0xFF);
    tooLarge.body.resize(content.size() + 1);
    for (FcReceived* file : {&wrongCheck, &noBlock, &tooLarge})
    {
        ASSERT_TRUE(Until([&] { return FcOnFileReceived(FcReceived(*file)); }));
        EXPECT_FALSE(IsDone(key));
        FcProgress progress;
        EXPECT_TRUE(Until([&] { return FcGetProgress(progress), progress.itemsDone < progress.itemsCreated; }))
            << "whoever waits would go on without it";
    }
    ASSERT_TRUE(Until([&] { return FcOnFileReceived(Pack(NEW, content)); }));
    ASSERT_TRUE(Until([&] { return IsDone(key); }));
    EXPECT_EQ(Read(BASE), content);
}

// Who is on the way to a map waits until nothing is wanted any more, whatever was wanted before.
TEST_F(FcArchive, FetchesADamagedFileAgainOnlyForThoseWhoWantIt)
{
    const Served served = {{NEW, BASE}};
    FcReceived damaged = Pack(NEW, SomeContent(500, 1));
    damaged.check ^= 1;
    uint32_t key = Request({BASE});
    Connect({&served, 1});
    {
        const FcGuard guard(g_fcLock);     // nobody looks into it yet
        EXPECT_TRUE(FcOnFileReceived(FcReceived(damaged)));
        FcReleaseRequest(key);
    }
    std::this_thread::sleep_for(std::chrono::milliseconds(20));
    EXPECT_TRUE(IsDone(0));

    key = Request({BASE});
    for (int time = 0; time < 2; ++time)
        ASSERT_TRUE(Until([&] { return FcOnFileReceived(FcReceived(damaged)); }));
    FcReleaseRequest(key);
    EXPECT_TRUE(IsDone(0));
}

// Each time the server is lost, and with it all that it still owes.
TEST_F(FcArchive, AFileThatIsAlwaysDamagedHoldsUpNoOthers)
{
    constexpr FileId BAD[] = {FileId{9600}, FileId{9601}};
    std::vector<Served> files;
    for (uint32_t i = 0; i < 12; ++i)
        files.push_back({{FileId{9600 + i}, FileId{9000 + i}}});
    const Content content = SomeContent(500, 1);
    const uint32_t key = FcRequestFiles({}, 1 | FC_EVERYTHING);
    const auto send = [&](FileId version, bool isGood)
    {
        FcReceived file = Pack(version, content);
        file.check ^= !isGood;
        return FcOnFileReceived(std::move(file));
    };
    Connect(files);
    for (int time = 0; time < 2; ++time)
        for (const FileId bad : BAD)
            ASSERT_TRUE(Until([&] { return send(bad, false); }));
    const auto change = []
    {
        std::this_thread::sleep_for(std::chrono::milliseconds(100));
        FcOnServer({});
        FcOnServer({PROGRAM, TABLE, 0});
    };
    change();
    for (const FileId bad : BAD)
        EXPECT_TRUE(Until([&] { return send(bad, false); })) << "only one server may have it like that";
    change();
    for (const FileId bad : BAD)
        EXPECT_FALSE(send(bad, false)) << "others come first";
    for (uint32_t i = 2; i < 12; ++i)
        ASSERT_TRUE(Until([&] { return send(FileId{9600 + i}, true); })) << i;

    // They take turns, so that one that is sound by now arrives.
    FileId first = FILE_ID_NONE;
    ASSERT_TRUE(Until(
        [&]
        {
            const auto* asked = std::ranges::find_if(BAD, [&](FileId bad) { return send(bad, false); });
            first = asked == std::end(BAD) ? FILE_ID_NONE : *asked;
            return first != FILE_ID_NONE;
        }));
    const FileId second = first == BAD[0] ? BAD[1] : BAD[0];
    ASSERT_TRUE(Until([&] { return send(second, true); }));
    ASSERT_TRUE(Until([&] { return send(first, true); }));
    EXPECT_TRUE(Until([&] { return IsDone(key); }));
}

// Servers may have sent anything under the version that others have, too.
TEST_F(FcArchive, FetchesAnewWhatWasOfNoUse)
{
    const Content useless = SomeContent(20000, 1), good = SomeContent(20000, 2);
    constexpr FileId STRAY{9800};
    const Served first[] = {{{NEW, BASE}}, {{STRAY, STRAY}}}, all[] = {{{NEW, BASE}}, {{OTHER_NEW, OTHER}}};
    const uint32_t key = Request({BASE, STRAY});
    Connect(first);
    ASSERT_TRUE(FcOnFileReceived(Pack(NEW, useless)));
    ASSERT_TRUE(FcOnFileReceived(Pack(STRAY, useless)));
    ASSERT_TRUE(Until([&] { return IsDone(key); }));

    const FileId file[] = {BASE};
    FcForget(file);
    EXPECT_EQ(Read(BASE), NONE);
    EXPECT_EQ(FcFindReference(backend, {TABLE, FC_FILE_DEPENDENCIES}), FILE_ID_NONE)
        << "differences would be of no use";
    Restart();
    const uint32_t again = Request({BASE, OTHER});
    Connect(all);     // that table lacked a file, and named one that others don't have
    EXPECT_TRUE(FcOnFileReceived(Pack(NEW, good)));
    EXPECT_TRUE(FcOnFileReceived(Pack(OTHER_NEW, good)));
    ASSERT_TRUE(Until([&] { return IsDone(again); }));
    EXPECT_EQ(Read(BASE), good);
    EXPECT_EQ(Read(STRAY), NONE);
}

// What only a player can see is wrong, as it is whole and current.
TEST_F(FcArchive, FetchesAllAnewWhenItIsTold)
{
    constexpr FileId OWN{3};
    const Content useless = SomeContent(20000, 1), good = SomeContent(20000, 2);
    const Served files[] = {{{NEW, BASE}}, {{OTHER_NEW, OTHER}}};
    for (const Content& sent : {useless, good})
    {
        const uint32_t key = Request({BASE, OTHER});
        Connect(files);
        ASSERT_TRUE(FcOnFileReceived(Pack(NEW, sent)));
        ASSERT_TRUE(FcOnFileReceived(Pack(OTHER_NEW, sent)));
        ASSERT_TRUE(Until([&] { return IsDone(key); }));
        EXPECT_EQ(Read(BASE), sent);
        StoreStream(OWN, 0, useless);
        Restart();
        FcForgetAll();
        EXPECT_EQ(Read(OTHER), NONE);
        EXPECT_EQ(Read(OWN), useless) << "the player's settings";
    }
}

TEST_F(FcArchive, ForgetsWhatServersNoLongerHave)
{
    constexpr FileId OWN{10}, KEPT{8000}, GIVEN_UP{9550};
    // The next table's version may be any number.
    for (const FileId nextTable : {FileId{0x20000002}, FileId{0x20000000}})
    {
        const Content content = SomeContent(1000, 1);
        Store({OWN, OWN}, content);
        Store({KEPT, KEPT}, content);
        const std::vector<Served> before = {{{NEW, BASE}}, {{OTHER_NEW, OTHER}}, {{FileId{8001}, KEPT}}};
        const Content beforeTable = TableOf(before);
        Store({TABLE, FC_FILE_DEPENDENCIES}, beforeTable);
        Store({NEW, BASE}, content);
        Store({OLD, OTHER}, content);
        StoreStream(GIVEN_UP, FC_STREAM_ARRIVED, content);

        // The table in the archive is current: what is outdated is put away.
        Restart();
        Request({KEPT});
        Connect(before);
        ASSERT_TRUE(Until([&] { return Read(OTHER) == NONE; }));
        EXPECT_EQ(Read(FcBackupId(OTHER)), content);
        EXPECT_EQ(Read(KEPT), NONE) << "was asked for";
        EXPECT_EQ(Read(GIVEN_UP, FC_STREAM_ARRIVED), NONE);

        Restart();
        const std::vector<Served> after = {{{OTHER_NEW, OTHER}}};
        Request({OTHER});
        FcOnServer({PROGRAM, nextTable, 0});
        ASSERT_TRUE(Until(
            [&] {
                return FcOnFileReceived(Pack(nextTable, TableOf(after), nextTable > TABLE ? beforeTable : Content()));
            }));
        ASSERT_TRUE(Until(HasTable));
        EXPECT_EQ(Read(BASE), NONE);
        EXPECT_EQ(Read(FcBackupId(OTHER)), content) << "is still of use";
        EXPECT_EQ(Read(OWN), content);

        for (const FileId file : {KEPT, BASE, OTHER, FcBackupId(OTHER), FC_FILE_DEPENDENCIES})
            FcDropContent(backend, file);
        Restart();
    }
}

// Without a program key, whatever servers say counts.
TEST_F(FcArchive, KnowsWhenServersHaveANewVersion)
{
    const auto isOutdatedAfter = [](FileId table)
    {
        FcOnServer({});
        FcOnServer({PROGRAM, table, 0});
        const bool isOther = table != TABLE;
        return Until([&] { return FcIsOutdated() == isOther; }) && isOther;
    };
    Request({BASE});
    Connect({{{NEW, BASE}}});
    EXPECT_FALSE(isOutdatedAfter(TABLE)) << "the same again";
    EXPECT_TRUE(isOutdatedAfter(FileId{0x20000009}));
    FcOnServer({});
    EXPECT_TRUE(FcIsOutdated()) << "until one says otherwise";
    EXPECT_TRUE(isOutdatedAfter(FileId{0x20000000}));
    EXPECT_FALSE(isOutdatedAfter(TABLE));
}

// Whoever is asked for what only another one has announced ends the line, and would count as bad.
TEST_F(FcArchive, AsksNobodyForAProgramThatAnotherServerHasAnnounced)
{
    const Content program = SomeContent(100, 1);
    const FileId newer{IdNumber(DN_PROGRAM_VERSION) + 1};
    FcOnServer({newer, TABLE, 0});
    FcRequestExecutable();
    FcOnServer({});
    FcOnServer({PROGRAM, TABLE, 0});
    EXPECT_FALSE(FcOnFileReceived(Pack(newer, program)));
    FcOnServer({});
    FcOnServer({newer, TABLE, 0});
    EXPECT_TRUE(Until([&] { return FcOnFileReceived(Pack(newer, program)); }));
}

namespace
{
// Signed tables in the order of their versions. Each names a program, BASE in another version, and a file that others don't have.
constexpr FileId TABLES[] = {FileId{0x30000001}, FileId{0x30000002}, FileId{0x30000003}};
FcFile BaseIn(size_t table)
{
    return {FileId{IdNumber(OLD) + static_cast<uint32_t>(table)}, BASE};
}
FileId OnlyIn(size_t table)
{
    return FileId{IdNumber(OTHER) + static_cast<uint32_t>(table)};
}
Content SignedTable(size_t table)
{
    const Served files[] = {{BaseIn(table)}, {{OnlyIn(table), OnlyIn(table)}}, {{PROGRAM, FC_FILE_PROGRAM}}};
    return Sign(FC_FILE_DEPENDENCIES, TABLES[table], WithDigests(TableOf(files), {{}, {}, {}}));
}

// A file server that says what it has, and is used if that may be.
class Announcing
{
public:
    Announcing(size_t table, FileId program)
    {
        const FcGuard guard(g_fcLock);
        FcServerInfoMsg info = {.header = {FC_FIRST_SEQUENCE, FcType::SERVER_INFO, sizeof info},
                                .table = IdNumber(TABLES[table]),
                                .program = IdNumber(program)};
        std::span<const uint8_t> bytes(reinterpret_cast<const uint8_t*>(&info), sizeof info);
        m_server.state = FcServerState::CONNECTED;
        m_server.lastTried = ExeTimeGetMs();
        m_isAccepted = FcSrvOnData(m_server, bytes);
        if (m_isAccepted)
            FcSrvSelect(m_server);
    }
    ~Announcing() { FcSrvDropServer(); }

    bool IsAccepted() const { return m_isAccepted; }
    void LetWait(uint32_t ms)
    {
        const FcGuard guard(g_fcLock);
        m_server.wait.Pass(ms);
    }
    bool HasFailed() const
    {
        const FcGuard guard(g_fcLock);
        return m_server.wait.Ms() != 0;
    }

private:
    FcServer m_server;
    bool m_isAccepted;
};

bool GoesBy(size_t table)
{
    const FcGuard guard(g_fcLock);
    return FcGetTable() && FcGetTable()->Find(BASE) == BaseIn(table);
}
}

// Servers may announce an older one, which was signed as well.
TEST_F(FcArchive, GoesByNoOlderTableThanItHasHad)
{
    const TestProgramKey key(root);
    const FileId older{IdNumber(PROGRAM) - 1}, newer{IdNumber(PROGRAM) + 1};
    const struct
    {
        const char* what;
        size_t announced;
        FileId program;
        bool isAccepted;
    } cases[] = {
        {"the same", 1, PROGRAM, true},        {"an older table", 0, PROGRAM, false},
        {"an older program", 1, older, false}, {"a newer program than the table tells of", 1, newer, false},
        {"a newer table", 2, PROGRAM, true},
    };
    for (const bool isPutAway : {false, true})
        for (const auto& c : cases)
        {
            SCOPED_TRACE(c.what);
            Store({TABLES[1], FC_FILE_DEPENDENCIES}, SignedTable(1));
            if (isPutAway)     // for one that never came
                FcPutAway(backend, FC_FILE_DEPENDENCIES);
            Restart();
            Request({OnlyIn(0)});
            EXPECT_EQ(Announcing(c.announced, c.program).IsAccepted(), c.isAccepted);
            const Announcing honest(1, PROGRAM);
            EXPECT_TRUE(Until([&] { return GoesBy(1); }));
            EXPECT_FALSE(FcIsOutdated());
            EXPECT_NE(Read(FC_FILE_DEPENDENCIES), NONE);
            FcDropContent(backend, FC_FILE_DEPENDENCIES);
        }
}

TEST_F(FcArchive, KeepsAFileWhoseIdAServerGivesItsTable)
{
    const TestProgramKey key(root);
    const Content content = SomeContent(100, 1);
    Store({OLD, BASE}, content);
    Request({BASE});
    FcOnServer({PROGRAM, OLD, 0});
    for (int i = 0; i < 2; ++i)     // the second time it's known what the first one was worth
        ASSERT_TRUE(Until([&] { return FcOnFileReceived(Pack(OLD, SignedTable(0))); }));
    EXPECT_EQ(Read(BASE), content);
}

// What it has sent as such may still be looked at when another server is there.
TEST_F(FcArchive, GetsAFileWhoseIdAServerHasGivenItsTable)
{
    const TestProgramKey key(root);
    const Content content = SomeContent(100, 1);
    const Served files[] = {{{OLD, OLD}}};
    const Content table = Sign(FC_FILE_DEPENDENCIES, TABLES[0], WithDigests(TableOf(files), {content}));
    const FcReceived large = Pack(OLD, Content(40 << 20));
    const uint32_t request = Request({OLD});
    FcOnServer({PROGRAM, OLD, 0});
    ASSERT_TRUE(Until([&] { return FcOnFileReceived(FcReceived(large)); }));
    FcOnServer({});
    FcOnServer({PROGRAM, TABLES[0], 0});
    ASSERT_TRUE(Until([&] { return FcOnFileReceived(Pack(TABLES[0], table)); }));
    ASSERT_TRUE(Until([&] { return FcOnFileReceived(Pack(OLD, content)); }));
    EXPECT_TRUE(Until([&] { return IsDone(request); }));
    EXPECT_EQ(Read(OLD), content);
}

// The program that is there by then may need what only a new table names, and another server may still have the old one.
TEST_F(FcArchive, HasTheNewTableBeforeTheProgramThatBelongsToIt)
{
    const TestProgramKey key(root);
    Store({TABLES[0], FC_FILE_DEPENDENCIES}, SignedTable(0));
    Restart();
    const Announcing server(1, PROGRAM);
    const uint32_t request = FcRequestExecutable();
    ASSERT_TRUE(Until([] { return FcOnFileReceived(Pack(PROGRAM, Sign(FC_FILE_PROGRAM, PROGRAM, {}))); }));
    ASSERT_TRUE(Until([&] { return Read(FC_FILE_PROGRAM) != NONE; }));
    FcPump();
    EXPECT_FALSE(IsDone(request)) << "a server could send any program that was ever signed";
    ASSERT_TRUE(Until([] { return FcOnFileReceived(Pack(TABLES[1], SignedTable(1))); }));
    EXPECT_TRUE(Until([&] { return IsDone(request); }));
    EXPECT_EQ(Read(FC_FILE_DEPENDENCIES), SignedTable(1));
}

// Each time from another server. Where all have the same, the start has to end.
TEST_F(FcArchive, FetchesADamagedTableOrProgramThreeTimes)
{
    const TestProgramKey key(root);
    const struct
    {
        FileId file;
        Content content;
    } cases[] = {{TABLES[0], Sign(FC_FILE_DEPENDENCIES, TABLES[0], {1, 0, 0, 0})}, {PROGRAM, SomeContent(100, 1)}};
    for (const auto& damaged : cases)
    {
        Restart();
        uint32_t request = 0;
        for (int time = 0; time < 4; ++time)
        {
            const Announcing server(0, PROGRAM);
            if (time == 0)
            {
                request = FcRequestExecutable();
                ASSERT_TRUE(damaged.file == TABLES[0] ||
                            Until([] { return FcOnFileReceived(Pack(TABLES[0], SignedTable(0))); }));
            }
            ASSERT_TRUE(Until([&] { return FcOnFileReceived(Pack(damaged.file, damaged.content)); }));
            ASSERT_TRUE(Until([&] { return FcGetRequestStatus(request) == FcState::NO_SERVER; }));
            EXPECT_EQ(server.HasFailed(), time < 3) << "there is no use in another one";
        }
    }
}

// Then the next start goes by it, whatever its server announces.
TEST_F(FcArchive, IsOutdatedOnceItHasANewerSignedTable)
{
    const TestProgramKey key(root);
    const Content content = SomeContent(100, 1);
    Store({TABLES[0], FC_FILE_DEPENDENCIES}, SignedTable(0));
    Store({OnlyIn(0), OnlyIn(0)}, content);
    Restart();
    Request({OnlyIn(0)});
    {
        const Announcing server(0, PROGRAM);
        ASSERT_TRUE(Until([] { return GoesBy(0); }));
    }
    {
        const Announcing server(1, PROGRAM);
        ASSERT_TRUE(Until([] { return FcOnFileReceived(Pack(TABLES[1], SignedTable(0))); }));
        EXPECT_TRUE(Until([&] { return server.HasFailed(); })) << "it has none";
        EXPECT_FALSE(FcIsOutdated());
    }
    {
        Announcing server(1, PROGRAM);
        FcReceived damaged = Pack(TABLES[1], SignedTable(1));
        ++damaged.check;
        server.LetWait(10000);
        ASSERT_TRUE(Until([&] { return FcOnFileReceived(FcReceived(damaged)); }));
        EXPECT_TRUE(Until([&] { return server.HasFailed(); })) << "and then nobody speaks of it";
        EXPECT_FALSE(FcIsOutdated());
    }
    {
        const Announcing server(1, PROGRAM);
        ASSERT_TRUE(Until([] { return FcOnFileReceived(Pack(TABLES[1], SignedTable(1))); }));
        EXPECT_TRUE(Until(FcIsOutdated));
        EXPECT_TRUE(GoesBy(0));
        EXPECT_EQ(Read(OnlyIn(0)), content) << "the game may still open it";
    }
    Restart();
    EXPECT_FALSE(Announcing(0, PROGRAM).IsAccepted());
    EXPECT_EQ(Read(OnlyIn(0)), NONE);
    FcForgetTable();
    EXPECT_TRUE(Announcing(0, PROGRAM).IsAccepted()) << "it is to be repaired";
}

// Whoever has a new version hangs up when asked for a file of the old one: the table would never come.
TEST_F(FcArchive, AsksForANewerTableBeforeAllElse)
{
    const TestProgramKey key(root);
    Store({TABLES[0], FC_FILE_DEPENDENCIES}, SignedTable(0));
    Restart();
    Request({OnlyIn(0)});
    {
        const Announcing server(0, PROGRAM);
        ASSERT_TRUE(Until([] { return GoesBy(0); }));
    }
    FcGuard guard(g_fcLock);
    const Announcing server(1, PROGRAM);
    EXPECT_FALSE(FcOnFileReceived(Pack(OnlyIn(0), SomeContent(100, 1)))) << "nobody has asked for it yet";
    guard.unlock();
    EXPECT_TRUE(Until([] { return FcOnFileReceived(Pack(TABLES[1], SignedTable(1))); }));
}

// Nobody else may ever have it.
TEST_F(FcArchive, WaitsForANewerTableOnlyWhileAServerSpeaksOfIt)
{
    const TestProgramKey key(root);
    Store({TABLES[0], FC_FILE_DEPENDENCIES}, SignedTable(0));
    Store({OnlyIn(0), OnlyIn(0)}, SomeContent(100, 1));
    Restart();
    Request({OnlyIn(0)});
    FcProgress progress;
    {
        const Announcing server(0, PROGRAM);
        ASSERT_TRUE(Until([] { return GoesBy(0); }));
    }
    {
        const Announcing server(1, PROGRAM);
        ASSERT_TRUE(Until([&] { return FcGetProgress(progress) != FcState::DONE; }));
    }
    EXPECT_EQ(FcGetProgress(progress), FcState::DONE);
}

// Who has a newer table hangs up when asked for files of the old one.
TEST_F(FcArchive, ANewerTableCountsThoughItsServerHasHungUp)
{
    const TestProgramKey key(root);
    Store({TABLES[0], FC_FILE_DEPENDENCIES}, SignedTable(0));
    Restart();
    Request({OnlyIn(0)});
    FcOnServer({PROGRAM, TABLES[0], 0});
    ASSERT_TRUE(Until([] { return GoesBy(0); }));
    FcOnServer({PROGRAM, TABLES[1], 0});
    ASSERT_TRUE(Until(
        []
        {
            const FcGuard guard(g_fcLock);     // nobody looks into it yet
            if (!FcOnFileReceived(Pack(TABLES[1], SignedTable(1))))
                return false;
            FcOnServer({});
            return true;
        }));
    EXPECT_TRUE(Until(FcIsOutdated));
}

// Else it would lead each start to a table without it, as long as it is the quickest.
TEST_F(FcArchive, LeavesAServerWhoseTableLacksWhatTheGameNeeds)
{
    const TestProgramKey key(root);
    Store({TABLES[0], FC_FILE_DEPENDENCIES}, SignedTable(0));
    Restart();
    Request({OnlyIn(0)});
    const Announcing server(0, PROGRAM);
    ASSERT_TRUE(Until([] { return GoesBy(0); }));
    const FileId known[] = {OnlyIn(0)}, unknown[] = {OnlyIn(1)};
    FcForget(known);
    EXPECT_FALSE(server.HasFailed()) << "it may send it whole next time";
    FcForget(unknown);
    EXPECT_TRUE(server.HasFailed());
}

// It counts what the table names, as soon as that is there.
TEST_F(FcArchive, LeavesAServerThatHasAnotherProgramThanItsTableNames)
{
    const TestProgramKey key(root);
    Request({BASE});
    const Announcing server(0, FileId{IdNumber(PROGRAM) - 1});
    ASSERT_TRUE(Until([] { return FcOnFileReceived(Pack(TABLES[0], SignedTable(0))); }));
    EXPECT_TRUE(Until([&] { return server.HasFailed(); }));
    EXPECT_EQ(FcGetServerStatus().version, PROGRAM);
}

// Expanders of kinds that no other module has.
namespace
{
constexpr uint32_t SPLIT = FourCc("SPLT"), NEVER = FourCc("NEVR");

struct SplitState
{
    int steps = 0;
};
bool ExpandSplit(FileId file, std::span<const uint8_t> bytes, Array<uint8_t>& out, DnExpandState* state)
{
    if (state)
    {
        if (!*state)
            *state = std::make_shared<SplitState>();
        if (++static_cast<SplitState*>(state->get())->steps < 3)
            return true;
        state->reset();
    }
    const Owned<HFile> second(FileOpen({file, 1}, FILE_ACCESS_WRITE));
    FileWrite(second.get(), "second", 6);
    out.Append(bytes);
    out.Append(uint8_t{'!'});
    return true;
}
bool ExpandNever(FileId file, std::span<const uint8_t>, Array<uint8_t>&, DnExpandState*)
{
    const Owned<HFile> second(FileOpen({file, 1}, FILE_ACCESS_WRITE));
    FileWrite(second.get(), "half", 4);
    return false;
}
std::thread::id s_mapThread;
bool ExpandMap(FileId, std::span<const uint8_t>, Array<uint8_t>&, DnExpandState*)
{
    s_mapThread = std::this_thread::get_id();
    return true;
}
const DnExpander s_split(SPLIT, ExpandSplit), s_never(NEVER, ExpandNever), s_map(DN_CHUNKED_MAP, ExpandMap);

Content BeginningWith(uint32_t kind)
{
    Content content = SomeContent(3000, kind);
    ByteWriter(content).Put(0, kind);
    return content;
}
}

TEST_F(FcArchive, ExpandsFilesBeforeTheirIdsLeadToThem)
{
    for (const bool isThrottled : {false, true})
    {
        FcSetMode({.isThrottled = isThrottled});
        const Served files[] = {{{NEW, BASE}}, {{OTHER_NEW, OTHER}}};
        const uint32_t key = Request({BASE, OTHER});
        Connect(files);
        Content split = BeginningWith(SPLIT);
        const Content never = BeginningWith(NEVER);
        EXPECT_TRUE(FcOnFileReceived(Pack(NEW, split)));
        EXPECT_TRUE(FcOnFileReceived(Pack(OTHER_NEW, never)));
        ASSERT_TRUE(Until([&] { return FcOnFileReceived(Pack(OTHER_NEW, never)); })) << "may have been damaged";
        ASSERT_TRUE(Until([&] { return IsDone(key); }));
        split.push_back('!');
        EXPECT_EQ(Read(BASE), split);
        EXPECT_EQ(Read(BASE, 1), (Content{'s', 'e', 'c', 'o', 'n', 'd'}));
        EXPECT_EQ(Read(OTHER), never);
        EXPECT_EQ(Read(OTHER, 1), (Content{'h', 'a', 'l', 'f'})) << "who opens it would have to make that anew";
        EXPECT_EQ(Ids(), (std::vector<uint32_t>{4097, 9000, 9100, 9600, 9700, 0x20000001}));
        FcDropContent(backend, BASE);
        FcDropContent(backend, OTHER);
        Restart();
    }
}

TEST_F(FcArchive, ExpandsMapsOnTheGameThreadWhenItHasTime)
{
    FcSetMode({.isThrottled = true});
    const Served files[] = {{{NEW, BASE}}, {{OTHER_NEW, OTHER}}};
    const uint32_t key = Request({BASE}), other = Request({OTHER});
    Connect(files);
    const Content map = {'f', 'f', 'h', 'd', DN_CHUNKED_MAP}, plain = {DN_CHUNKED_MAP, 0, 0, 0, 0};
    EXPECT_TRUE(FcOnFileReceived(Pack(NEW, map)));
    EXPECT_TRUE(FcOnFileReceived(Pack(OTHER_NEW, plain)));
    ASSERT_TRUE(Until([&] { return IsDone(other); })) << "is no map, and waits for none";
    EXPECT_FALSE(FcArchiveProcess());
    EXPECT_FALSE(IsDone(key));
    FcSetMode({});
    ASSERT_TRUE(Until([&] { return FcArchiveProcess(); }));
    EXPECT_TRUE(IsDone(key));
    EXPECT_EQ(s_mapThread, std::this_thread::get_id());
    EXPECT_EQ(Read(BASE), map);
}

// Neither as it arrives nor when it has lain in the archive since there was no key.
TEST_F(FcArchive, GoesByNoTableThatIsntSigned)
{
    const TestProgramKey key(root);
    const Content content = SomeContent(1000, 1);
    const Served files[] = {{{NEW, BASE}}, {{OTHER_NEW, OTHER}}};
    const Content plain = TableOf(files), table = WithDigests(plain, {content, content});
    const Content sound = Sign(FC_FILE_DEPENDENCIES, TABLE, table);
    Content changed = sound;
    changed[4] ^= 1;
    const struct
    {
        const char* what;
        Content table;
    } cases[] = {
        {"no signature", plain},
        {"changed since", changed},
        {"another version's signature", Sign(FC_FILE_DEPENDENCIES, FileId{0x20000002}, table)},
        {"a program's signature", Sign(FC_FILE_PROGRAM, TABLE, table)},
        {"a digest is missing", Sign(FC_FILE_DEPENDENCIES, TABLE, WithDigests(plain, {content}))},
        {"no digests", Sign(FC_FILE_DEPENDENCIES, TABLE, plain)},
    };
    for (const bool isStored : {false, true})
        for (const auto& c : cases)
        {
            SCOPED_TRACE(c.what);
            Store({OLD, BASE}, content);
            if (isStored)
            {
                Store({TABLE, FC_FILE_DEPENDENCIES}, c.table);
                Restart();
            }
            const uint32_t request = Request({OTHER});
            FcOnServer({PROGRAM, TABLE, 0});
            ASSERT_TRUE(isStored || Until([&] { return FcOnFileReceived(Pack(TABLE, c.table)); }));
            ASSERT_TRUE(Until([&] { return FcOnFileReceived(Pack(TABLE, sound)); })) << "is asked for again";
            EXPECT_TRUE(Until(HasTable));
            EXPECT_TRUE(FcOnFileReceived(Pack(OTHER_NEW, content)));
            EXPECT_TRUE(Until([&] { return IsDone(request); }));
            for (const FileId file : {BASE, OTHER, FC_FILE_DEPENDENCIES})
                FcDropContent(backend, file);
            Restart();
        }
}

// Else what it named would stay for ever.
TEST_F(FcArchive, ATableFromBeforeThereWasAKeyTellsWhatHasToGo)
{
    const TestProgramKey key(root);
    const Content content = SomeContent(1000, 1);
    const Served before[] = {{{NEW, BASE}}}, after[] = {{{OTHER_NEW, OTHER}}};
    Store({TABLE, FC_FILE_DEPENDENCIES}, TableOf(before));
    Store({NEW, BASE}, content);
    Restart();
    constexpr FileId NEXT{0x20000002};
    Request({OTHER});
    Connect(Sign(FC_FILE_DEPENDENCIES, NEXT, WithDigests(TableOf(after), {content})), NEXT);
    EXPECT_EQ(Read(BASE), NONE);
}

TEST_F(FcArchive, PlacesOnlyWhatTheSignedTableTellsOf)
{
    const TestProgramKey key(root);
    const Content good = {'f', 'f', 'h', 'd', 0, 1}, forged = {'f', 'f', 'h', 'd', DN_CHUNKED_MAP, 2};
    const Served files[] = {{{NEW, BASE}}, {{OTHER_NEW, OTHER}}};
    const Content table = Sign(FC_FILE_DEPENDENCIES, TABLE, WithDigests(TableOf(files), {good, good}));
    s_mapThread = {};
    for (const bool isPacked : {false, true})
    {
        // One of them has arrived in an earlier run.
        FcReceived stored = Pack(OTHER_NEW, forged);
        if (!isPacked)
            stored.body = forged;
        StoreStream(OTHER_NEW, FC_STREAM_ARRIVED, FcWritePersisted(stored, isPacked));
        const uint32_t request = Request({BASE, OTHER});
        Connect(table);
        ASSERT_TRUE(FcOnFileReceived(Pack(NEW, forged)));
        for (const FileId version : {NEW, OTHER_NEW})
            ASSERT_TRUE(Until(
                [&]
                {
                    FcArchiveProcess();
                    return FcOnFileReceived(Pack(version, good));
                }));
        ASSERT_TRUE(Until([&] { return IsDone(request); }));
        EXPECT_EQ(Read(BASE), good);
        EXPECT_EQ(Read(OTHER), good);
        EXPECT_EQ(s_mapThread, std::thread::id()) << "nobody looks into what is forged";
        FcDropContent(backend, BASE);
        FcDropContent(backend, OTHER);
        Restart();
    }
}

// Or a server could fill the disk with what is finished later.
TEST_F(FcArchive, StoresNothingBeforeItIsKnownToBeGenuine)
{
    const TestProgramKey key(root);
    const Content good = SomeContent(20000, 1);
    const Served served = {{NEW, BASE}};
    Request({BASE}, 0);     // less than what is finished now
    Connect(Sign(FC_FILE_DEPENDENCIES, TABLE, WithDigests(TableOf({&served, 1}), {good})));
    ASSERT_TRUE(FcOnFileReceived(Pack(NEW, SomeContent(20000, 2))));
    ASSERT_TRUE(Until([&] { return FcOnFileReceived(Pack(NEW, good)); })) << "is asked for again";
    EXPECT_TRUE(Until([&] { return Read(BASE) == good; }));
}

TEST_F(FcArchive, SharesFilesAndFetchesUrgentOnesFirst)
{
    std::vector<Served> files;
    std::vector<FileId> bases;
    for (uint32_t i = 0; i < 60; ++i)
    {
        files.push_back({{FileId{20000 + i}, FileId{10000 + i}}});
        bases.push_back(files.back().file.base);
    }
    const uint32_t all = FcRequestFiles(bases, 1), urgent = Request({bases[50], bases[0]}, 2);
    Connect(files);
    const Content content = SomeContent(100, 1);
    const auto receive = [&](uint32_t index) { return FcOnFileReceived(Pack(files[index].file.version, content)); };
    EXPECT_FALSE(receive(31)) << "the 32 that are asked for begin with the urgent ones";
    EXPECT_TRUE(receive(50));
    FcReleaseRequest(all);
    EXPECT_FALSE(IsDone(urgent));
    EXPECT_TRUE(receive(0));
    ASSERT_TRUE(Until([&] { return IsDone(urgent); }));
}

TEST_F(FcArchive, AsksForFewFilesAtATimeAndCancels)
{
    std::vector<Served> files;
    std::vector<FileId> bases;
    for (uint32_t i = 0; i < 60; ++i)
    {
        files.push_back({{FileId{20000 + i}, FileId{10000 + i}}});
        bases.push_back(files.back().file.base);
    }
    const uint32_t key = FcRequestFiles(bases, 1);
    Connect(files);
    const Content content = SomeContent(100, 1);
    const auto receive = [&](uint32_t index) { return FcOnFileReceived(Pack(files[index].file.version, content)); };
    EXPECT_FALSE(receive(32)) << "only 32 are asked for";
    for (uint32_t i = 0; i < 15; ++i)
        EXPECT_TRUE(receive(i)) << i;
    EXPECT_FALSE(receive(32)) << "a message of 16 has no room yet";
    EXPECT_TRUE(receive(15));
    EXPECT_TRUE(receive(32));

    FcOnServer({});
    EXPECT_FALSE(receive(33)) << "went with its server";
    FcOnServer({PROGRAM, TABLE, 0});
    EXPECT_TRUE(Until([&] { return receive(33); }));
    FcReleaseRequest(key);
    EXPECT_TRUE(IsDone(0));
    FcProgress progress;
    FcGetProgress(progress);
    EXPECT_EQ(progress.itemsCreated - progress.itemsDestroyed, 31u) << "the server still sends them";
    EXPECT_TRUE(receive(34));
    FcOnCancelReply(files[16].file.version);
    EXPECT_FALSE(receive(17));
    EXPECT_TRUE(receive(16));
    EXPECT_EQ(FcGetProgress(progress), FcState::DONE);
    EXPECT_EQ(progress.itemsDone, progress.itemsCreated);
}

// A picture in a window that no server sends would else keep the player from the next map.
TEST_F(FcArchive, WhoeverWaitsForFilesDoesNotWaitForWhatOthersWant)
{
    static uint32_t s_calls = 0;
    root.Write("Ky.ini", "[Servers]\nDomain = nowhere\n");
    SettingUseFile(u"C:\\Ky.ini");
    DnInitialize(true);
    constexpr FileId PICTURE{10001};
    const Served files[] = {{{NEW, BASE}}, {{FileId{20001}, PICTURE}}};
    DnRequestFiles(std::array{PICTURE}, DN_HIGH);
    DnRequestFiles(std::array{BASE}, DN_TRACKED);
    Connect(files);
    DnAddCallback([] { ++s_calls; }, DnWait::TRACKED);
    DnGetProgressInfo();
    EXPECT_EQ(s_calls, 0u);
    EXPECT_TRUE(FcOnFileReceived(Pack(NEW, SomeContent(100, 1))));
    EXPECT_TRUE(Until(
        []
        {
            DnGetProgressInfo();
            return s_calls != 0;
        }));
    EXPECT_TRUE(DnIsBusy());
    DnInitialize(false);
}

// Maps that are fetched ahead are unpacked when nobody plays; the next one is asked for before.
TEST_F(FcArchive, WhatComesAheadHasArrivedBeforeItIsUnpacked)
{
    static bool s_isCalled = false;
    root.Write("Ky.ini", "[Servers]\nDomain = nowhere\n");
    SettingUseFile(u"C:\\Ky.ini");
    DnInitialize(true);
    DnSetMode(DnMode::MAP);
    DnRequestFiles(std::array{BASE}, DN_TRACKED | DN_LOW);
    DnAddCallback([] { s_isCalled = true; }, DnWait::ARRIVED);
    const Served file = {{NEW, BASE}};
    Connect({&file, 1});
    EXPECT_TRUE(FcOnFileReceived(Pack(NEW, SomeContent(100, 1))));
    DnGetProgressInfo();
    EXPECT_TRUE(s_isCalled);
    EXPECT_EQ(Read(BASE), NONE);
    DnInitialize(false);
}

// One that holds back what the player waits for could else go on with other files for hours.
TEST_F(FcArchive, OnlyWhatComesInTurnEndsTheWait)
{
    Request({BASE, OTHER});
    FcServer server = {.state = FcServerState::ANNOUNCED};
    const auto hold = [](auto act)
    {
        const FcGuard guard(g_fcLock);
        return act();
    };
    hold([&] { FcSrvSelect(server); });
    Connect(std::array<Served, 2>{{{{NEW, BASE}}, {{OTHER_NEW, OTHER}}}});
    const Content content = SomeContent(100, 1);
    const auto waitsAfter = [&](const FcFile& file)
    {
        hold([&] { server.wait.Pass(2000); });
        EXPECT_TRUE(FcOnFileReceived(Pack(file.version, content)));
        EXPECT_TRUE(Until([&] { return Read(file.base) == content; }));
        return hold(
            [&]
            {
                const uint32_t before = server.wait.Ms();
                server.wait.AddUseless();
                return server.wait.Ms() > before;
            });
    };
    EXPECT_TRUE(waitsAfter({OTHER_NEW, OTHER}));
    EXPECT_FALSE(waitsAfter({NEW, BASE}));
    hold(FcSrvDropServer);
}

// Else a server could send a false copy of each file, as slowly as it likes, before the true one.
TEST_F(FcArchive, AFalseFileHasCostTheTimeThatItTook)
{
    FcServer server = {.state = FcServerState::ANNOUNCED};
    const auto waited = [&](uint32_t pass = 0)
    {
        const FcGuard guard(g_fcLock);
        server.wait.Pass(pass);
        server.wait.AddData(pass * 10);
        return server.wait.Ms();
    };
    Request({BASE});
    {
        const FcGuard guard(g_fcLock);
        FcSrvSelect(server);
    }
    const Served served = {{NEW, BASE}};
    Connect({&served, 1});
    EXPECT_LT(waited(100000), 50000u);
    FcReceived file = Pack(NEW, SomeContent(100, 1));
    ++file.check;
    EXPECT_TRUE(FcOnFileReceived(std::move(file)));
    EXPECT_TRUE(Until([&] { return waited() >= 100000; }));
    const FcGuard guard(g_fcLock);
    FcSrvDropServer();
}

// ------------------------------------------------------------------------------------------------ who is told

namespace
{
std::atomic<bool> s_hasStarted;
std::vector<uint32_t> s_requested, s_told;

void OnApplication(const EvtInfo&, const void* payload)
{
    uint32_t key;
    std::memcpy(&key, static_cast<const EvtApp*>(payload) + 1, sizeof key);
    s_told.push_back(key);
    EvtRequestQuit();
}
void OnStart(const EvtInfo&, const void*)
{
    EvtRegisterHandler(EvtType::APPLICATION, OnApplication, 0);
    FcStart(nullptr, false);
    for (const uint32_t flags : {1u, 1u | FC_POST_EVENT})
        s_requested.push_back(FcRequestFiles({&BASE, 1}, flags));
    s_hasStarted = true;
}

// The file arrives while the context runs.
void RunWithServer(void (*run)())
{
    Owned<HArchive> archive(FileOpenArchive(u"C:\\Ky.dat", FILE_ACCESS_READ | FILE_ACCESS_WRITE));
    FileSetDefaultArchive(archive.get());
    s_hasStarted = false;
    std::thread server(
        []
        {
            const Served served = {{NEW, BASE}};
            EXPECT_TRUE(Until([] { return s_hasStarted.load(); }));
            FcOnServer({PROGRAM, TABLE, 0});
            EXPECT_TRUE(Until([&] { return FcOnFileReceived(Pack(TABLE, TableOf({&served, 1}))); }));
            EXPECT_TRUE(Until([] { return FcOnFileReceived(Pack(NEW, SomeContent(100, 1))); }));
        });
    run();
    ExeRun();
    server.join();
    FcStop();
    archive.reset();
    ExeShutdown();
    EvtShutdown();
}
}

TEST(FcRequests, TellTheirContextAndItsReplay)
{
    const TestRoot root;
    RunWithServer([] { EvtRun(OnStart, 0, nullptr, u"C:\\record"); });
    EXPECT_EQ(s_requested, (std::vector<uint32_t>{1, 2}));
    EXPECT_EQ(s_told, (std::vector<uint32_t>{2}));
    std::filesystem::remove(root / "Ky.dat");
    RunWithServer([] { EvtRunPlayback(OnStart, u"C:\\record"); });
    EXPECT_EQ(s_requested, (std::vector<uint32_t>{1, 2, 1, 2}));
    EXPECT_EQ(s_told, (std::vector<uint32_t>{2, 2}));
}

TEST_F(FcArchive, AFewBytesDontFillTheDisk)
{
    static std::atomic<uint32_t> s_refused = 0;
    const auto hear = [](uint32_t, const char16_t* text)
    { s_refused += std::u16string_view(text).find(u"much more would come of it") != std::u16string_view::npos; };
    LogAddSink(hear);
    const Served files[] = {{{NEW, BASE}}, {{OTHER_NEW, OTHER}}};
    const uint32_t key = Request({BASE, OTHER});
    Connect(files);
    const Content empty(FC_MAX_FILE_SIZE - 1000);
    EXPECT_TRUE(FcOnFileReceived(Pack(NEW, empty)));
    EXPECT_TRUE(FcOnFileReceived(Pack(OTHER_NEW, empty)));
    EXPECT_TRUE(Until([] { return s_refused > 0; }));
    EXPECT_FALSE(IsDone(key));
    LogRemoveSink(hear);
}
