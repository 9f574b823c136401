// The start, whatever it finds on the disk: the client comes to its log-in screen, or says what is wrong and can be closed.

#include "Support/OnDisplay.h"
#include "Support/Player.h"
#include "Win/File.h"

namespace
{
namespace fs = std::filesystem;

struct Trouble
{
    const char* name;
    void (*make)(const fs::path& root);
    const char* sees;
    const char* variables = "";     // before the client's command
};
void PrintTo(const Trouble& trouble, std::ostream* out)     // CTest lists it
{
    *out << trouble.name;
}

void Fill(const fs::path& file, const std::string& text)
{
    std::ofstream(file, std::ios::binary) << text;
}

std::string TextOf(const fs::path& file)
{
    std::ostringstream text;
    text << std::ifstream(file, std::ios::binary).rdbuf();
    return text.str();
}

constexpr char LOG_IN[] = "Account name", DISK_IS_FULL[] = "Disk full!";

const Trouble TROUBLES[] = {
    {"ArchiveIsCut",
     [](const fs::path& root) { fs::resize_file(root / "Ky.dat", fs::file_size(root / "Ky.dat") / 10); },
     "Files Are Missing"},
    {"LettersAreDamaged", [](const fs::path& root) { Damage(root, "402224"); }, "Files Are Missing"},
    {"TextsAreDamaged", [](const fs::path& root) { Damage(root, "400000"); }, "Files Are Missing"},
    // Not to start it again: this one fetches nothing.
    {"ArchiveIsText", [](const fs::path& root) { Fill(root / "Ky.dat", "What was here?\n"); }, "Please copy"},
    {"ArchiveIsElsewhere",
     [](const fs::path& root)
     {
         fs::remove(root / "Ky.dat");
         fs::create_symlink("/unmounted/Ky.dat", root / "Ky.dat");
     },
     "Unable To Open"},
    {"ArchiveIsFolder",
     [](const fs::path& root)
     {
         fs::remove(root / "Ky.dat");
         fs::create_directory(root / "Ky.dat");
     },
     "Unable To Open"},
    {"ArchiveIsLocked", [](const fs::path& root) { fs::permissions(root / "Ky.dat", fs::perms::owner_read); },
     "Unable To Open",
     "[ $(id -u) != 0 ] || MAY='setpriv --bounding-set=-dac_override';"},     // else root may write all the same
    // By somebody who plays on another display, say.
    {"ArchiveIsInUse",
     [](const fs::path&) {
         EXPECT_NE(CreateFileW(u"C:\\Ky.dat", GENERIC_WRITE, 0, nullptr, OPEN_EXISTING, 0, nullptr),
                   INVALID_HANDLE_VALUE);
     },
     "Already Running"},
    {"SettingsAreMissing", [](const fs::path& root) { fs::remove(root / "Ky.ini"); }, "Kyrovan needs the other files"},
    {"SettingsAreCut",
     [](const fs::path& root) { fs::resize_file(root / "Ky.ini", fs::file_size(root / "Ky.ini") - 30); },
     "Kyrovan doesn't find its servers"},
    {"KeyIsDamaged", [](const fs::path& root) { std::ofstream(root / "Ky.ini", std::ios::app) << "KeyCheck = 1\n"; },
     "Kyrovan doesn't find its servers"},
    {"SettingsAreWide",
     [](const fs::path& root)
     {
         std::string wide = "\xFF\xFE";
         for (const char c : TextOf(root / "Ky.ini"))
             (wide += c) += '\0';
         Fill(root / "Ky.ini", wide);
     },
     LOG_IN},
    {"FolderIsDeep",
     [](const fs::path& root)
     {
         const fs::path deep = root / std::string(120, 'a') / std::string(150, 'b');
         fs::create_directories(deep);
         for (const char* name : {"Ky.exe", "Ky.dat", "Ky.ini"})
             fs::rename(root / name, deep / name);
         fs::create_symlink(deep / "Ky.exe", root / "Ky.exe");     // which the system follows
     },
     "Folder Path Is Too Long"},
    {"ProcIsMissing",
     [](const fs::path& root)
     {
         Fill(root / "hide", "mount -t tmpfs none /proc && exec \"$@\"");
         setenv("MAY", ("unshare -m" + std::string(getuid() ? "r" : "") + " sh " + (root / "hide").string()).c_str(),
                1);
     },
     "Folder /proc Is Missing"},
    {"DocumentsAreElsewhere", [](const fs::path& root) { fs::create_symlink("/unmounted", root / "home/Documents"); },
     LOG_IN},
    {"DiskIsFull", [](const fs::path&) {}, DISK_IS_FULL, "trap '' XFSZ; ulimit -f 100;"},
};

std::string NameOf(const testing::TestParamInfo<Trouble>& info)
{
    return info.param.name;
}
}

// Side by side, each on a display of its own.
class StartOnDisplay : public testing::TestWithParam<Trouble>
{
};
TEST_P(StartOnDisplay, LeadsToTheLogInOrSaysWhyNot)
{
    EXPECT_TRUE(
        PassesOnDisplay("Disk/TroubledStart.DISABLED_LeadsToTheLogInOrSaysWhyNot/" + std::string(GetParam().name)));
}
INSTANTIATE_TEST_SUITE_P(Disk, StartOnDisplay, testing::ValuesIn(TROUBLES), NameOf);

class TroubledStart : public Player, public testing::WithParamInterface<Trouble>
{
};
TEST_P(TroubledStart, DISABLED_LeadsToTheLogInOrSaysWhyNot)
{
    const Trouble& trouble = GetParam();
    const bool leadsToLogIn = trouble.sees == LOG_IN;
    unsetenv("KY_UNATTENDED");
    m_root.Write("Ky.ini", "[Keys]\nExchangeGenerator = 4\nExchangePrime = C5\nExchangePublic = 10\n"
                           "CredentialModulus = A1\nCredentialExponent = 10001\n");
    trouble.make(m_root / "");
    ChildProcess client = Start({"-windowed"}, trouble.variables);
    // A full disk shows when something is written: before anybody logs in, or not until the end.
    if (trouble.sees == DISK_IS_FULL && SeesOneOf({DISK_IS_FULL, LOG_IN}) == LOG_IN)
    {
        // The game, not the message that may have come meanwhile.
        ASSERT_TRUE(Do("search --onlyvisible --name '^Kyrovan$' windowfocus --sync key alt+F4"));
    }
    ASSERT_TRUE(Sees(trouble.sees));
    See(std::string("start-") + trouble.name);
    EXPECT_TRUE(Do("search --onlyvisible --name '^Kyrovan$' | wc -l | grep -qx '[01]'")) << "another window is open";
    if (trouble.sees == DISK_IS_FULL)     // the game's window, which may open after the message, takes the keys
        Click("No space is left for");
    ASSERT_TRUE(leadsToLogIn ? QuitByKey() : Press("Return"));
    EXPECT_EQ(client.Wait(), leadsToLogIn ? 0 : 1) << Errors();
}
INSTANTIATE_TEST_SUITE_P(Disk, TroubledStart, testing::ValuesIn(TROUBLES), NameOf);
