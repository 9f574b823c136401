#include "Platform/Install/InInstall.h"

#include "Platform/Os/OsReg.h"
#include "Support/ChildProcess.h"
#include "Support/TestRoot.h"
#include "Win/System.h"

#include <gtest/gtest.h>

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
