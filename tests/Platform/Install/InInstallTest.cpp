#include "Platform/Install/InInstall.h"

#include "Base/rtl/Path.h"
#include "Platform/Install/InSteps.h"
#include "Platform/Main/MainCli.h"
#include "Platform/Main/MainInst.h"
#include "Platform/Main/Param.h"
#include "Platform/Os/OsAnsi.h"
#include "Platform/Os/OsPatch.h"
#include "Platform/Os/OsReg.h"
#include "Support/ChildProcess.h"
#include "Support/TestKey.h"
#include "Win/File.h"
#include "Win/Shell.h"
#include "Win/System.h"

#include <gtest/gtest.h>

#include <map>
#include <string>

namespace
{
constexpr char16_t PRODUCT_KEY[] = u"Software\\Dramhold\\Kyrovan";

void Install(HKEY root, const char16_t* path)
{
    const HKEY key = OsRegCreateKey(root, PRODUCT_KEY, KEY_ALL_ACCESS);
    OsRegSetString(key, u"Path", path);
    OsRegCloseKey(key);
}
std::u16string InstallPath()
{
    char16_t path[260];
    InGetInstallPath(260, path);
    return path;
}
}     // namespace

static void FindInstalls()
{
    setenv("KY_MACHINE_REGISTRY", "1", 1);
    const char* texts[IN_STRING_COUNT] = {"Kyrovan"};
    InInitialize(texts, {});

    EXPECT_EQ(InstallPath(), u"");
    InSetTerritory(2);     // nothing is installed
    EXPECT_EQ(InGetTerritory(), -1);

    Install(HKEY_LOCAL_MACHINE, u"C:\\Machine\\Ky.exe");
    EXPECT_EQ(InstallPath(), u"C:\\Machine\\Ky.exe");
    InSetTerritory(2);
    EXPECT_EQ(InGetTerritory(), 2);

    Install(HKEY_CURRENT_USER, u"C:\\User\\..\\User\\Ky.exe");
    EXPECT_EQ(InstallPath(), u"C:\\User\\Ky.exe");
    EXPECT_EQ(InGetTerritory(), 2);
    InSetTerritory(-5);
    EXPECT_EQ(InGetTerritory(), -5);

    char16_t folder[260];
    InGetUserDir(folder, 260);
    EXPECT_TRUE(std::u16string(folder).ends_with(u"Documents\\Kyrovan")) << WinTextToHost(folder);
    WinSetVersion(5, 1, 2600);
    InGetUserDir(folder, 260);
    EXPECT_FALSE(std::u16string(folder).ends_with(u"Kyrovan"));
    WinSetVersion(6, 1, 7601);
    unsetenv("KY_MACHINE_REGISTRY");
}

// In a process of its own, because a process learns only once what it is installed as.
TEST(InInstall, FindsTheUsersInstallBeforeTheMachinesAndKeepsItsTerritory)
{
    TestRoot root;
    ChildProcess process(
        []
        {
            FindInstalls();
            return HasFailure() ? 1 : 0;
        });
    EXPECT_EQ(process.Wait(), 0);
}

// Until the old program can be replaced, the new one beside it is the game. A first installation has no archive yet, and with
// one the game may have been moved.
TEST(InInstall, ANewProgramThatWaitsForItsPlaceIsTheInstalledOne)
{
    TestRoot root;
    std::filesystem::create_directory(root / "game");
    std::filesystem::copy_file("/proc/self/exe", root / "game/Ky.tmp");
    for (const bool hasArchive : {false, true})
    {
        if (hasArchive)
            root.Write("game/Ky.dat");
        ChildProcess process({(root / "game/Ky.tmp").string(), "--gtest_also_run_disabled_tests",
                              "--gtest_filter=DISABLED_InInstall.IsTheInstalledOne"});
        EXPECT_EQ(process.Wait(), 0);
    }
}
TEST(DISABLED_InInstall, IsTheInstalledOne)
{
    const char* texts[IN_STRING_COUNT] = {"Kyrovan"};
    InInitialize(texts, {});
    Install(HKEY_CURRENT_USER, PathIsFile(u"C:\\game\\Ky.dat") ? u"C:\\other\\Ky.exe" : u"C:\\game\\Ky.exe");
    EXPECT_TRUE(MainCheckInstall(0));
    EXPECT_TRUE(MainIsInstalledCopy());
}

namespace
{
constexpr char16_t TARGET[] = u"C:\\Games\\Kyrovan\\Ky.exe";

// Every file with its content, and every folder. The locks are there only where another user has taken their place in /tmp.
using Disk = std::map<std::string, std::string>;
Disk ReadDisk(const TestRoot& root)
{
    Disk disk;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(root / ""))
    {
        const std::string name = std::filesystem::relative(entry.path(), root / "").string();
        if (!name.starts_with("home/.kyrovan-locks"))
            disk[name] = entry.is_directory() ? "(a folder)" : root.Read(name);
    }
    return disk;
}

Disk FilesOf(Disk disk)
{
    std::erase_if(disk, [](const auto& entry) { return entry.second == "(a folder)"; });
    return disk;
}

CptSignedFile Program(const std::string& version)
{
    const std::vector<uint8_t> bytes = TestSign(FileId{4102}, FileId{5000}, "#!/bin/sh\n# " + version + "\nexit\n");
    return std::move(*CptSignedFile::Check(FileId{4102}, FileId{5000}, bytes));
}

struct FailingStep : InStep
{
    FailingStep() : InStep(0, u"a step that fails") {}
    bool Apply() override { return false; }
    bool Undo() override { return true; }
};

void ExpectNoTraceOfFailure(const TestRoot& root)
{
    const CptSignedFile image = Program("another version");
    const InPlan plan = {TARGET, TARGET, &image, PRODUCT_KEY, {}};
    const Disk before = ReadDisk(root);
    const size_t count = InMakeSteps(plan).size();
    EXPECT_GT(count, 10u);
    for (size_t failing = 0; failing <= count; ++failing)
    {
        InSteps steps = InMakeSteps(plan);
        steps.insert(steps.begin() + static_cast<ptrdiff_t>(failing), std::make_unique<FailingStep>());
        EXPECT_FALSE(InApplySteps(steps));
        EXPECT_EQ(ReadDisk(root), before) << "step " << failing;
    }
}

// An empty home, but for what the player keeps there.
struct Home
{
    Home()
    {
        setenv("HOME", (root / "home").c_str(), 1);
        for (const char* variable : {"XDG_DATA_HOME", "XDG_CONFIG_HOME"})
            unsetenv(variable);
        const char* texts[IN_STRING_COUNT] = {};
        std::ranges::fill(texts, "");
        texts[0] = "Kyrovan";
        texts[9] = "Kyrovan Web Site";
        texts[10] = "Kyrovan Support Web Site";
        texts[11] = "http://www.kyrovan.example/";
        texts[12] = "http://support.kyrovan.example/?a=$b%20";
        texts[14] = "Uninstall Successful";
        InInitialize(texts, {});
        InstallPath();     // makes the registry's folder
        root.Write("home/Documents/Kyrovan/Templates/mine.txt", "my own");
    }

    TestRoot root;
    const TestProgramKey key{root};
};

void InstallAndUninstall()
{
    const Home home;
    const TestRoot& root = home.root;
    const Disk before = ReadDisk(root);
    ExpectNoTraceOfFailure(root);

    ASSERT_TRUE(InInstall(Program("version 1"), TARGET, false));
    OsPatchUnlock();
    EXPECT_EQ(InstallPath(), TARGET);
    EXPECT_NE(root.Read("Games/Kyrovan/Ky.exe").find("version 1"), std::string::npos);
    EXPECT_NE(root.Read("Games/Kyrovan/Ky.ini").find("[Keys]"), std::string::npos);
    const std::string program = (root / "Games/Kyrovan/Ky.exe").string();
    const std::string entry = root.Read("home/.local/share/applications/Kyrovan.desktop");
    EXPECT_NE(entry.find("Name=Kyrovan\nExec=\"" + program + "\"\n"), std::string::npos) << entry;
    EXPECT_NE(entry.find("Exec=\"" + program + "\" -uninstall\n"), std::string::npos) << entry;
    EXPECT_EQ(root.Read("home/Desktop/Kyrovan.desktop"), entry);
    const std::string support = root.Read("home/.local/share/applications/Kyrovan Support Web Site.desktop");
    EXPECT_NE(support.find("\nExec=xdg-open \"http://support.kyrovan.example/?a=\\\\$b%%20\"\n"), std::string::npos)
        << support;

    ExpectNoTraceOfFailure(root);
    ASSERT_TRUE(InInstall(Program("version 2"), TARGET, false));
    OsPatchUnlock();
    EXPECT_NE(root.Read("Games/Kyrovan/Ky.exe").find("version 2"), std::string::npos);

    InSetChapter(2);
    InSetTerritory(3);
    root.Write("Games/Kyrovan/Ky.dat");
    root.Write("Games/Kyrovan/Dramhold.log");
    const Disk installed = ReadDisk(root);
    const HANDLE playing = CreateFileW(u"C:\\Games\\Kyrovan\\Ky.dat", GENERIC_READ | GENERIC_WRITE, FILE_SHARE_READ,
                                       nullptr, OPEN_EXISTING, 0, nullptr);
    InUninstall();
    EXPECT_EQ(ReadDisk(root), installed) << "nothing goes while the game runs";
    CloseHandle(playing);
    InUninstall();
    EXPECT_EQ(InstallPath(), u"");
    EXPECT_EQ(FilesOf(ReadDisk(root)), FilesOf(before));
    EXPECT_FALSE(std::filesystem::exists(root / "Games"));
}

void UninstallWithoutRights()
{
    const Home home;
    setenv("KY_MACHINE_REGISTRY", "1", 1);
    ASSERT_TRUE(InInstall(Program("version 1"), TARGET, false));
    OsPatchUnlock();
    home.root.Write("Games/Kyrovan/Ky.dat");
    unsetenv("KY_MACHINE_REGISTRY");
    for (int installs = 1; installs <= 2; ++installs)
    {
        const Disk installed = ReadDisk(home.root);
        InUninstall();
        EXPECT_EQ(ReadDisk(home.root), installed) << installs;
        Install(HKEY_CURRENT_USER, TARGET);     // as he does who reinstalls it to its current location
    }
    setenv("KY_MACHINE_REGISTRY", "1", 1);
    InUninstall();
    EXPECT_EQ(InstallPath(), u"");
    EXPECT_FALSE(std::filesystem::exists(home.root / "Games"));
}

void UninstallBesideOneForAll()
{
    const Home home;
    ASSERT_TRUE(InInstall(Program("version 1"), TARGET, false));
    OsPatchUnlock();
    setenv("KY_MACHINE_REGISTRY", "1", 1);
    Install(HKEY_LOCAL_MACHINE, u"C:\\Machine\\Ky.exe");
    EXPECT_EQ(InstallPath(), TARGET);
    InUninstall();
    EXPECT_EQ(InstallPath(), u"C:\\Machine\\Ky.exe");
}

void InstallAmongOwnFiles()
{
    const Home home;
    setenv("KY_MACHINE_REGISTRY", "1", 1);
    char16_t path[PATH_SIZE];
    for (const auto& [target, where] :
         {std::pair(u"C:\\home\\Downloads\\Ky.exe", InWhere::USER), {TARGET, InWhere::MACHINE}})
    {
        ASSERT_TRUE(InInstall(Program("version 1"), target, false));
        OsPatchUnlock();
        EXPECT_EQ(InReadInstallPath(PATH_SIZE, path), where) << WinTextToHost(target);
        InUninstall();
    }
}

void UninstallNothing()
{
    const Home home;
    ParamParseLine(u"-uninstall");
    EXPECT_FALSE(MainCheckInstall(0));
}

void TellWhatStays()
{
    const Home home;
    ASSERT_TRUE(InInstall(Program("version 1"), TARGET, false));
    OsPatchUnlock();
    const HANDLE reader = CreateFileW(u"C:\\Games\\Kyrovan\\Ky.ini", GENERIC_READ | GENERIC_WRITE, FILE_SHARE_READ,
                                      nullptr, OPEN_EXISTING, 0, nullptr);
    const std::u16string left = InRemoveSteps(InMakeSteps({TARGET, TARGET, nullptr, PRODUCT_KEY, {}}), InWhere::USER);
    CloseHandle(reader);
    char16_t reason[256];
    OsAnsiFormatSystemMessage(ERROR_SHARING_VIOLATION, std::size(reason), reason);
    EXPECT_EQ(left, std::u16string(u"C:\\Games\\Kyrovan\\Ky.ini: ") + reason + u'\n') << WinTextToHost(left);
}

// A list of games as other systems have it.
struct Games final : IGameExplorer
{
    HRESULT QueryInterface(const GUID&, void**) override { return E_NOINTERFACE; }
    ULONG AddRef() override { return 1; }
    ULONG Release() override { return 1; }
    HRESULT AddGame(BSTR program, BSTR, GAME_INSTALL_SCOPE scope, GUID*) override
    {
        games = WinTextToHost(program) + " " + std::to_string(scope);
        return S_OK;
    }
    HRESULT RemoveGame(GUID) override
    {
        games.clear();
        return S_OK;
    }
    HRESULT UpdateGame(GUID) override { return S_OK; }
    HRESULT VerifyAccess(BSTR, BOOL* hasAccess) override
    {
        *hasAccess = mayPlay;
        return S_OK;
    }
    std::string games;
    BOOL mayPlay = TRUE;
};
Games s_games;

void InstallAmongGames()
{
    const Home home;
    home.root.Write("Games/Kyrovan/other.log", "of somebody who was there before");
    const Disk before = ReadDisk(home.root);
    WinProvideClass(CLSID_GameExplorer, [] { return static_cast<void*>(static_cast<IGameExplorer*>(&s_games)); });
    EXPECT_TRUE(InVerifyAccess());
    s_games.mayPlay = FALSE;
    EXPECT_FALSE(InVerifyAccess());

    ASSERT_TRUE(InInstall(Program("version 1"), TARGET, false));
    OsPatchUnlock();
    EXPECT_EQ(s_games.games, "C:\\Games\\Kyrovan\\Ky.exe 2");
    EXPECT_FALSE(std::filesystem::exists(home.root / "home/Desktop/Kyrovan.desktop"));
    InUninstall();
    EXPECT_EQ(s_games.games, "");
    EXPECT_EQ(FilesOf(ReadDisk(home.root)), FilesOf(before));

    WinSetVersion(10, 0, 19045);     // has the list, but doesn't show it
    ASSERT_TRUE(InInstall(Program("version 1"), TARGET, false));
    OsPatchUnlock();
    EXPECT_EQ(s_games.games, "");
    EXPECT_TRUE(std::filesystem::exists(home.root / "home/Desktop/Kyrovan.desktop"));
    InUninstall();
    EXPECT_EQ(FilesOf(ReadDisk(home.root)), FilesOf(before));
    WinProvideClass(CLSID_GameExplorer, nullptr);
}

int InProcess(void (*body)())
{
    ChildProcess process(
        [body]
        {
            body();
            return 0;
        });
    return process.Wait();
}
}     // namespace

TEST(InInstall, LeavesNoTraceWhenItFailsOrIsUninstalled)
{
    EXPECT_EQ(InProcess(InstallAndUninstall), 0);
}

TEST(InInstall, StaysWholeForOthersWhenAUserMayNotRemoveIt)
{
    EXPECT_EQ(InProcess(UninstallWithoutRights), 0);
}

TEST(InInstall, StaysKnownForOthersWhenAnAdministratorRemovesHisOwn)
{
    EXPECT_EQ(InProcess(UninstallBesideOneForAll), 0);
}

TEST(InInstall, IsOnlyForTheUserAmongWhoseFilesItLies)
{
    EXPECT_EQ(InProcess(InstallAmongOwnFiles), 0);
}

TEST(InInstall, DoesntPlayWhenThereIsNothingToRemove)
{
    EXPECT_EQ(InProcess(UninstallNothing), 0);
}

// They say which servers and programs are the real ones.
TEST(InInstall, LetsNobodyElseChangeTheSettingsThatItFindsInItsFolder)
{
    using std::filesystem::perms;
    TestRoot root;
    root.Write("game/Ky.ini", "[Keys]\n");
    std::filesystem::permissions(root / "game/Ky.ini", perms::all);
    std::filesystem::copy_file("/proc/self/exe", root / "game/Ky.exe");
    ChildProcess process({(root / "game/Ky.exe").string(), "--gtest_also_run_disabled_tests",
                          "--gtest_filter=DISABLED_InInstall.StaysWhereItLies"});
    EXPECT_EQ(process.Wait(), 0);
    EXPECT_EQ(root.Read("game/Ky.ini"), "[Keys]\n");
    EXPECT_EQ(std::filesystem::status(root / "game/Ky.ini").permissions() & (perms::group_write | perms::others_write),
              perms::none);
}
TEST(DISABLED_InInstall, StaysWhereItLies)
{
    const char* texts[IN_STRING_COUNT] = {};
    std::ranges::fill(texts, "");
    InInitialize(texts, {});
    const std::optional<CptSignedFile> image = CptSignedFile::OfRunningProgram();
    ASSERT_TRUE(image);
    EXPECT_TRUE(InApplySteps(InMakeSteps({u"C:\\game\\Ky.exe", u"C:\\game\\Ky.tmp", &*image, PRODUCT_KEY, {}})));
}

TEST(InInstall, TellsWhatStaysAndWhy)
{
    EXPECT_EQ(InProcess(TellWhatStays), 0);
}

TEST(InInstall, RegistersWithAListOfGames)
{
    EXPECT_EQ(InProcess(InstallAmongGames), 0);
}
