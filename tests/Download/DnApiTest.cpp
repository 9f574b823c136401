// What the game sees of its downloads, with a file server.
#include "Download/Dn/DnApi.h"

#include "Base/rtl/File.h"
#include "Base/rtl/Setting.h"
#include "Download/Client/FcApi.h"
#include "Download/Dn/DnInt.h"
#include "Download/Dn/DnSplash.h"
#include "Platform/Evt/EvtApi.h"
#include "Platform/Exe/ExeThread.h"
#include "Platform/Install/InInstall.h"
#include "Support/Realm.h"
#include "Support/TestRoot.h"
#include "Text/Const/ConstManifest.h"
#include "Win/File.h"

#include <gtest/gtest.h>

namespace
{
constexpr FileId MAP{450000}, SCENE{450001}, CLOTHES{450002}, LATER{450003}, UNWANTED{450004}, NEXT{450005};

bool IsThere(FileId file)
{
    return static_cast<bool>(FileContent(file));
}

bool s_isCalled, s_isCalledLast;
void OnDone()
{
    s_isCalled = true;
}
void OnLast()
{
    s_isCalledLast = true;
}

// Until nothing is left to do, with what windows ask meanwhile.
void Wait()
{
    s_isCalledLast = false;
    DnAddCallback(OnLast, DnWait::EVERYTHING);
    for (uint32_t fraction = 0; !s_isCalledLast;)
    {
        DnUpdate();
        const DnProgress progress = DnGetProgressInfo();
        EXPECT_GE(progress.fraction, fraction);
        fraction = progress.fraction;
        ExeSleep(1);
    }
}

void Play()
{
    SettingUseFile(u"C:\\Ky.ini");
    const Owned<HArchive> archive(FileOpenArchive(u"C:\\Ky.dat", FILE_ACCESS_READ | FILE_ACCESS_WRITE));
    FileSetDefaultArchive(archive.get());
    DnInitialize(true);
    FcStart(nullptr, false);

    // Asked for in one frame, and awaited.
    DnSetMode(DnMode::LOADING);
    DnTrackBegin(true, false);
    DnRequestFiles(std::array{MAP}, DN_TRACKED | DN_RELEASE_HOLD);
    EXPECT_EQ(DnGetProgressInfo().percent, 0u);
    DnRequestFiles(std::array{SCENE}, DN_TRACKED | DN_RELEASE_HOLD);
    DnAddCallback(OnDone, DnWait::ARRIVED);
    EXPECT_FALSE(s_isCalled);
    EXPECT_TRUE(DnIsBusy());
    Wait();
    EXPECT_TRUE(s_isCalled && IsThere(MAP) && IsThere(SCENE));
    EXPECT_FALSE(DnIsBusy());
    const DnProgress progress = DnGetProgressInfo();
    EXPECT_EQ(progress.state, DnState::LOADING);
    EXPECT_EQ(progress.filesLeft, 0);
    EXPECT_GE(progress.bytes, 2 * 3000u);
    DnTrackEnd();

    // A cinematic plays: what is tracked waits, though it was asked for first.
    DnSetSuspended(true);
    DnRequestFiles(std::array{LATER}, DN_TRACKED | DN_HIGH);
    DnRequestFiles(std::array{CLOTHES}, 0);
    Wait();
    EXPECT_TRUE(IsThere(CLOTHES));
    EXPECT_FALSE(IsThere(LATER));
    DnSetSuspended(false);
    Wait();
    EXPECT_TRUE(IsThere(LATER));

    // What was given up never comes.
    DnSetSuspended(true);
    DnRequestFiles(std::array{UNWANTED}, DN_TRACKED);
    DnReleaseRequests();
    DnSetSuspended(false);
    DnRequestFiles(std::array{NEXT}, DN_TRACKED);
    Wait();
    EXPECT_TRUE(IsThere(NEXT));
    EXPECT_FALSE(IsThere(UNWANTED));
    FcStop();
}

std::string DescribeFiles(const TestRoot& root)
{
    std::ostringstream text;
    for (const FileId file : {MAP, SCENE, CLOTHES, LATER, UNWANTED, NEXT})
    {
        const std::string name = "file" + std::to_string(IdNumber(file));
        root.Write(name, std::string(3000, 'x') + name);
        text << "[[file]]\nid = " << IdNumber(file) << "\nversion = " << IdNumber(file) << "\npath = '" << name
             << "'\n";
    }
    return text.str();
}
}     // namespace

// Whoever is killed loses a few seconds of a download, also where only its bytes are shown, as in play.
TEST(DnApi, SavesWhatIsTracked)
{
    const TestRoot root;
    root.Write("Ky.ini", "[Servers]\nDomain = nowhere\n");
    const ChildProcess client(
        []
        {
            SettingUseFile(u"C:\\Ky.ini");
            const Owned<HArchive> archive(FileOpenArchive(u"C:\\Ky.dat", FILE_ACCESS_READ | FILE_ACCESS_WRITE));
            FileSetDefaultArchive(archive.get());
            DnInitialize(true);
            DnTrackBegin(false, false);
            FileWrite(Owned<HFile>(FileOpenId(MAP, FILE_ACCESS_WRITE)).get(), "map", 3);
            for (;; ExeSleep(10))
                DnPollProgress();
            return 0;
        });
    const auto isSaved = [&]
    {
        std::error_code isMissing;
        std::filesystem::copy_file(root / "Ky.dat", root / "seen.dat",
                                   std::filesystem::copy_options::overwrite_existing, isMissing);
        ChildProcess reader(
            []
            {
                const Owned<HArchive> archive(FileOpenArchive(u"C:\\seen.dat", FILE_ACCESS_READ));
                return archive && FileArchiveFindStream(archive.get(), MAP, 0) ? 0 : 1;
            });
        return reader.Wait() == 0;
    };
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(60);
    while (!isSaved())
    {
        ASSERT_LT(std::chrono::steady_clock::now(), end);
        std::this_thread::sleep_for(std::chrono::milliseconds(200));
    }
}

TEST(DnApi, BringsWhatTheGameAsksFor)
{
    TestRoot root;
    const Realm realm(root / "", DescribeFiles(root));
    ASSERT_TRUE(realm.WaitUntilReady());
    setenv("KY_HOSTS", (root / "hosts").c_str(), 1);
    ChildProcess client(
        []
        {
            Play();
            ExeShutdown();
            return testing::Test::HasFailure() ? 1 : 0;
        });
    EXPECT_EQ(client.Wait(std::chrono::seconds(120)), 0);
}

namespace
{
bool s_goesOn;
void OnSplashStart(const EvtInfo&, const void*)
{
    FcStart(nullptr, false);
    s_goesOn = DnSplashRun({});
    EvtRequestQuit();
}

// Starts as the client does, where nobody can answer; then looks into the archive.
bool GoesOn(void (*look)() = [] {})
{
    SettingUseFile(u"C:\\Ky.ini");
    const Owned<HArchive> archive(FileOpenArchive(u"C:\\Ky.dat", FILE_ACCESS_READ | FILE_ACCESS_WRITE));
    FileSetDefaultArchive(archive.get());
    DnInitialize(true);
    static std::array<const char*, IN_STRING_COUNT> s_texts;
    s_texts.fill("Kyrovan");
    InInitialize(s_texts, {});
    EvtRun(OnSplashStart, 0, nullptr, nullptr);
    ExeRun();
    look();
    FcStop();
    ExeShutdown();
    return s_goesOn;
}
}     // namespace

// It stays neither as a program nor as what the next one is packed against.
TEST(DnSplash, KeepsNoProgramWithAWrongSignature)
{
    const TestRoot root;
    root.Write("program", std::string(5000, 'x'));
    const Realm realm(root / "", DescribeFiles(root) + R"(
        [program]
        version = 380000
        path = 'program'
        [[fault]]
        at = 'files.header'
        does = 'forge')");
    ASSERT_TRUE(realm.WaitUntilReady());
    setenv("KY_HOSTS", (root / "hosts").c_str(), 1);
    const auto look = []
    {
        EXPECT_FALSE(IsThere(FC_FILE_PROGRAM));
        EXPECT_FALSE(IsThere(FileId{380000}));
    };
    ChildProcess client([&] { return GoesOn(look) ? 1 : 0; });
    EXPECT_EQ(client.Wait(std::chrono::seconds(120)), 0);
    EXPECT_TRUE(realm.WaitFor("sends 380000"));
}

TEST(DnSplash, TakesNoOlderProgram)
{
    const TestRoot root;
    root.Write("program", "old");
    const Realm realm(root / "", DescribeFiles(root) + "[program]\nversion = 379379\npath = 'program'\n");
    ASSERT_TRUE(realm.WaitUntilReady());
    setenv("KY_HOSTS", (root / "hosts").c_str(), 1);
    ChildProcess client([] { return GoesOn() ? 0 : 1; });
    EXPECT_EQ(client.Wait(std::chrono::seconds(120)), 0) << realm.Log();
}

// Or it would hand over to itself again and again.
TEST(DnSplash, GoesOnWhereServersCallThisProgramAnotherVersion)
{
    const TestRoot root;
    const std::string self = std::filesystem::read_symlink("/proc/self/exe");
    ASSERT_EQ(std::system(("strip -o " + (root / "program").string() + " " + self).c_str()), 0)
        << "to a size that may travel";
    const Realm realm(root / "", DescribeFiles(root) + "[program]\nversion = 380000\npath = 'program'\n");
    ASSERT_TRUE(realm.WaitUntilReady());
    setenv("KY_HOSTS", (root / "hosts").c_str(), 1);
    ChildProcess client({root / "program", "--gtest_also_run_disabled_tests", "--gtest_filter=DISABLED_Splash.GoesOn"});
    EXPECT_EQ(client.Wait(std::chrono::seconds(120)), 0);
    EXPECT_TRUE(realm.WaitFor("sends 380000"));
}
TEST(DISABLED_Splash, GoesOn)
{
    const std::filesystem::path root = std::filesystem::read_symlink("/proc/self/exe").parent_path();
    WinSetRoot(root);
    setenv("KY_HOSTS", (root / "hosts").c_str(), 1);
    EXPECT_TRUE(GoesOn());
}

// It may be for another system.
TEST(DnSplash, KeepsNoProgramThatDoesNotStart)
{
    const TestRoot root;
    root.Write("program", std::string(5000, 'x'));
    std::filesystem::copy("/proc/self/exe", root / "client");     // the program is written beside it
    const Realm realm(root / "", DescribeFiles(root) + "[program]\nversion = 380000\npath = 'program'\n");
    ASSERT_TRUE(realm.WaitUntilReady());
    ChildProcess client({root / "client", "--gtest_also_run_disabled_tests", "--gtest_filter=DISABLED_Splash.Ends"});
    EXPECT_EQ(client.Wait(std::chrono::seconds(120)), 0);
    const std::string log = realm.Log(), sends = "sends 380000";
    EXPECT_NE(log.find(sends), log.rfind(sends)) << "another server may have one that starts";
}
TEST(DISABLED_Splash, Ends)
{
    const std::filesystem::path root = std::filesystem::read_symlink("/proc/self/exe").parent_path();
    WinSetRoot(root);
    setenv("KY_HOSTS", (root / "hosts").c_str(), 1);
    EXPECT_FALSE(GoesOn(
        []
        {
            EXPECT_FALSE(IsThere(FC_FILE_PROGRAM));
            EXPECT_FALSE(IsThere(FileId{380000}));
        }));
}

// Where only others may write, they need it.
TEST(DnSplash, KeepsAProgramThatAnotherUserHasToPutIntoPlace)
{
    const TestRoot root;
    root.Write("program", std::string(5000, 'x'));
    root.Write("Ky.dat");
    std::filesystem::copy("/proc/self/exe", root / "client");
    const Realm realm(root / "", DescribeFiles(root) + "[program]\nversion = 380000\npath = 'program'\n");
    ASSERT_TRUE(realm.WaitUntilReady());
    std::filesystem::permissions(root / "", std::filesystem::perms(0555));
    std::vector<std::string> command = {root / "client", "--gtest_also_run_disabled_tests",
                                        "--gtest_filter=DISABLED_Splash.EndsWithAProgram"};
    if (getuid() == 0)     // who may write anywhere else
        command.insert(command.begin(), {"/usr/bin/setpriv", "--bounding-set=-dac_override"});
    ChildProcess client(command);
    EXPECT_EQ(client.Wait(std::chrono::seconds(120)), 0);
    std::filesystem::permissions(root / "", std::filesystem::perms(0755));
}
TEST(DISABLED_Splash, EndsWithAProgram)
{
    const std::filesystem::path root = std::filesystem::read_symlink("/proc/self/exe").parent_path();
    WinSetRoot(root);
    setenv("KY_HOSTS", (root / "hosts").c_str(), 1);
    EXPECT_FALSE(GoesOn([] { EXPECT_TRUE(IsThere(FileId{380000})); }));
}

// What it still lacks comes no more from then on.
TEST(DnSplash, BeginsAnewWhenAVersionIsPublishedMeanwhile)
{
    TestRoot root;
    root.Write("old", std::string(3000, 'x'));
    root.Write("new", "new");
    static const FileId s_file = ConstManifestGet(MANIFEST_START).front();
    const auto begin = [&](const std::string& version, const char* rest)
    {
        return std::make_unique<Realm>(root / "", "[[file]]\nid = " + std::to_string(IdNumber(s_file)) +
                                                      "\nversion = " + version + rest);
    };
    std::unique_ptr<Realm> realm =
        begin("0x10000001", "\npath = 'old'\n[[fault]]\nat = 'files.data'\ndoes = 'silence'\n");
    ASSERT_TRUE(realm->WaitUntilReady());
    setenv("KY_HOSTS", (root / "hosts").c_str(), 1);
    const auto look = [] { EXPECT_EQ(FileContent(s_file).Bytes().size(), 3u); };
    ChildProcess client([&] { return GoesOn(look) && !testing::Test::HasFailure() ? 0 : 1; });
    ASSERT_TRUE(realm->WaitFor("fault at data"));
    realm.reset();
    realm = begin("0x10000002", "\npath = 'new'\n");
    EXPECT_EQ(client.Wait(std::chrono::seconds(120)), 0) << realm->Log();
}

// It is the first one to answer, each time that the start begins anew.
TEST(DnSplash, GetsPastABadServer)
{
    for (const char* const fault :
         {"'files.open'\ndoes = 'other-program'\nnumber = 400000", "'files.header'\ndoes = 'forge-table'"})
    {
        const TestRoot root;
        const Realm realm(root / "", DescribeFiles(root) + "[[fault]]\nserver = 2\nat = " + fault + R"(
            [[fault]]
            at = 'files.connect'
            does = 'delay'
            server = 5
            seconds = 1)");
        ASSERT_TRUE(realm.WaitUntilReady());
        setenv("KY_HOSTS", (root / "hosts").c_str(), 1);
        ChildProcess client([] { return GoesOn() ? 0 : 1; });
        EXPECT_EQ(client.Wait(std::chrono::seconds(120)), 0) << realm.Log();
        EXPECT_NE(realm.Log().find(": fault at "), std::string::npos);
    }
}

// Without a program key any table is taken. Some server may have sent it like that, under the version that others have.
// Whoever is asked for what only it has ends the line.
TEST(DnSplash, FetchesATableAnewThatLeadsNowhere)
{
    const TestRoot root;
    const Realm realm(root / "", DescribeFiles(root));
    ASSERT_TRUE(realm.WaitUntilReady());
    std::string settings = root.Read("Ky.ini");
    settings.replace(settings.find("ProgramModulus"), 7, "No");
    root.Write("Ky.ini", settings);
    setenv("KY_HOSTS", (root / "hosts").c_str(), 1);
    ChildProcess first([] { return GoesOn() ? 0 : 1; });
    ASSERT_EQ(first.Wait(std::chrono::seconds(120)), 0) << realm.Log();
    const auto spoil = []
    {
        constexpr FileId TABLE{4097};
        constexpr uint32_t NOWHERE = 500000;
        const uint32_t start = IdNumber(ConstManifestGet(MANIFEST_START).front());
        const uint32_t table[] = {0, start, start, NOWHERE, 0, NOWHERE, NOWHERE, 0};
        const Owned<HArchive> archive(FileOpenArchive(u"C:\\Ky.dat", FILE_ACCESS_READ | FILE_ACCESS_WRITE));
        const Owned<HFile> file(FileOpenArchiveEntry(archive.get(), TABLE, 0, FILE_ACCESS_WRITE));
        EXPECT_TRUE(FileWrite(file.get(), table, sizeof table));
    };
    ChildProcess client(
        [&]
        {
            spoil();
            return GoesOn() && !testing::Test::HasFailure() ? 0 : 1;
        });
    EXPECT_EQ(client.Wait(std::chrono::seconds(120)), 0) << realm.Log();
    EXPECT_NE(realm.Log().find("no file has the version 500000"), std::string::npos);
}
