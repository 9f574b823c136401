#include "Win/Shell.h"
#include "Win/System.h"

#include "Support/TestRoot.h"

#include <gtest/gtest.h>

#include <pwd.h>
#include <sys/stat.h>
#include <unistd.h>

namespace
{
// Changes a variable of the environment while the object lives.
class Variable
{
public:
    Variable(const char* name, const std::string& value) : m_name(name)
    {
        const char* before = std::getenv(name);
        m_wasSet = before != nullptr;
        m_before = before ? before : "";
        setenv(name, value.c_str(), 1);
    }
    ~Variable() { m_wasSet ? setenv(m_name, m_before.c_str(), 1) : unsetenv(m_name); }
    Variable(const Variable&) = delete;
    Variable& operator=(const Variable&) = delete;

private:
    const char* m_name;
    std::string m_before;
    bool m_wasSet;
};
}

TEST(Shell, TellsOnlyFoldersThatTheDesktopHas)
{
    const TestRoot root;
    const Variable home("HOME", (root / "home").string());
    const Variable data("XDG_DATA_HOME", "");
    root.Write("home/.config/user-dirs.dirs", "XDG_DESKTOP_DIR=\"$HOME/Bureau\"\n");
    const struct
    {
        int folder;
        const char16_t* path;     // empty: there is none
    } cases[] = {
        {CSIDL_PERSONAL, u"C:\\home\\Documents"},
        {CSIDL_DESKTOPDIRECTORY, u"C:\\home\\Bureau"},
        {CSIDL_LOCAL_APPDATA, u"C:\\home\\.local\\share"},
        {CSIDL_COMMON_DESKTOPDIRECTORY, u""},
        {CSIDL_COMMON_STARTMENU, u""},
    };
    for (const auto& c : cases)
    {
        WCHAR path[MAX_PATH];
        EXPECT_EQ(SHGetSpecialFolderPathW(0, path, c.folder, TRUE), *c.path != 0) << c.folder;
        EXPECT_EQ(std::u16string(path), c.path);
    }
    std::filesystem::remove(root / "home/.config/user-dirs.dirs");
    ASSERT_EQ(mkfifo((root / "home/.config/user-dirs.dirs").c_str(), 0600), 0);     // nobody waits for it
    WCHAR path[MAX_PATH];
    EXPECT_TRUE(SHGetSpecialFolderPathW(0, path, CSIDL_PERSONAL, TRUE));
}

// Services have no variable for it, and whatever stands in the common folder is gone one day.
TEST(Shell, FindsTheUsersHomeByItself)
{
    const passwd* user = getpwuid(getuid());
    ASSERT_TRUE(user);
    const Variable home("HOME", "");
    WCHAR path[MAX_PATH];
    ASSERT_EQ(SHGetFolderPathW(0, CSIDL_PROFILE, nullptr, 0, path), S_OK);
    EXPECT_EQ(WinPathToHost(path), user->pw_dir);
}

TEST(System, TakesTheLanguageFromTheLocale)
{
    const struct
    {
        const char* locale;
        LANGID language;
    } cases[] = {{"de_AT.UTF-8", 0x0C07}, {"de", 0x0407},     {"zh_TW", 0x0404},
                 {"fi_FI", 0x040B},       {"fil_PH", 0x0409}, {"C", 0x0409}};
    for (const auto& c : cases)
    {
        const Variable locale("LC_ALL", c.locale);
        EXPECT_EQ(GetUserDefaultLangID(), c.language) << c.locale;
    }
}
