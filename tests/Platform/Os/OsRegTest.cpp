#include "Platform/Os/OsReg.h"

#include "Support/TestRoot.h"

#include <gtest/gtest.h>

#include <fstream>
#include <string>
#include <sys/stat.h>

namespace
{
class OsReg : public testing::Test
{
protected:
    void SetUp() override { setenv("KY_MACHINE_REGISTRY", "1", 1); }
    void TearDown() override { unsetenv("KY_MACHINE_REGISTRY"); }

    static std::u16string Text(HKEY key, const char16_t* name, uint32_t size = 64)
    {
        char16_t text[64] = u"before";
        OsRegGetString(key, name, size, text);
        return text;
    }
    TestRoot root;
};
}     // namespace

TEST_F(OsReg, KeepsTextsAndNumbersByNameWhateverItsCase)
{
    const HKEY key = OsRegCreateKey(HKEY_CURRENT_USER, u"Software\\Dramhold\\Kyrovan", KEY_ALL_ACCESS);
    ASSERT_TRUE(key);
    OsRegSetString(key, u"Path", u"C:\\Games\\\"Ky\" [1]\n\u00e9.exe");
    OsRegSetNumber(key, u"Territory", 0xFFFFFFFE);
    OsRegCloseKey(key);

    const HKEY again = OsRegOpenKey(HKEY_CURRENT_USER, u"SOFTWARE\\dramhold\\Kyrovan\\", KEY_READ);
    ASSERT_TRUE(again);
    EXPECT_EQ(Text(again, u"path"), u"C:\\Games\\\"Ky\" [1]\n\u00e9.exe");
    EXPECT_EQ(Text(again, u"Path", 5), u"C:\\G");     // cut, not refused
    EXPECT_EQ(Text(again, u"Territory"), u"");
    EXPECT_EQ(Text(again, u"Missing"), u"");
    EXPECT_EQ(Text(nullptr, u"Path"), u"");
    uint32_t number = 1;
    EXPECT_TRUE(OsRegGetNumber(again, u"Territory", &number));
    EXPECT_EQ(number, 0xFFFFFFFE);
    EXPECT_FALSE(OsRegGetNumber(again, u"Path", &number));
    EXPECT_EQ(number, 0u);
    OsRegSetNumber(again, u"Territory", 5);     // opened for reading
    EXPECT_TRUE(OsRegGetNumber(again, u"Territory", &number));
    EXPECT_EQ(number, 0xFFFFFFFE);
    OsRegCloseKey(again);

    OsRegDeleteKey(HKEY_CURRENT_USER, u"Software\\Dramhold");     // not while it has a key below
    OsRegDeleteKey(HKEY_CURRENT_USER, u"Software\\Dramhold\\Kyrovan");
    EXPECT_FALSE(OsRegOpenKey(HKEY_CURRENT_USER, u"Software\\Dramhold\\Kyrovan", KEY_READ));
    OsRegDeleteKey(HKEY_CURRENT_USER, u"Software\\Dramhold");
    EXPECT_FALSE(OsRegOpenKey(HKEY_CURRENT_USER, u"Software\\Dramhold", KEY_READ));
}

TEST_F(OsReg, MachineKeyHidesTheUsersOneAndNeedsRights)
{
    const auto create = [](HKEY root, const char16_t* text)
    {
        const HKEY key = OsRegCreateKey(root, u"Software\\TuneLink", KEY_ALL_ACCESS);
        if (text)
            OsRegSetString(key, u"MusicPath", text);
        OsRegCloseKey(key);
        return key != nullptr;
    };
    char16_t text[16];
    ASSERT_TRUE(create(HKEY_CURRENT_USER, u"user"));
    OsRegReadSoftwareString(u"TuneLink", u"MusicPath", text, 16);
    EXPECT_EQ(std::u16string(text), u"user");
    unsetenv("KY_MACHINE_REGISTRY");
    EXPECT_FALSE(create(HKEY_LOCAL_MACHINE, nullptr));
    setenv("KY_MACHINE_REGISTRY", "1", 1);
    ASSERT_TRUE(create(HKEY_LOCAL_MACHINE, nullptr));
    OsRegReadSoftwareString(u"TuneLink", u"MusicPath", text, 16);
    EXPECT_EQ(std::u16string(text), u"");
}

// Such as a pipe, which would let nobody go on, or what no memory holds.
TEST_F(OsReg, IsLockedWhereItsFileIsNone)
{
    OsRegCloseKey(OsRegCreateKey(HKEY_CURRENT_USER, u"Software", KEY_ALL_ACCESS));
    std::filesystem::path file;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(root / ""))
        if (entry.path().parent_path().filename() == "kyrovan-registry")
            file = entry.path();
    ASSERT_TRUE(std::filesystem::remove(file));
    ASSERT_EQ(mkfifo(file.c_str(), 0600), 0);
    EXPECT_FALSE(OsRegOpenKey(HKEY_CURRENT_USER, u"Software", KEY_READ));
    ASSERT_TRUE(std::filesystem::remove(file));
    std::ofstream(file).close();
    std::filesystem::resize_file(file, 20 << 20);
    EXPECT_FALSE(OsRegCreateKey(HKEY_CURRENT_USER, u"Software", KEY_ALL_ACCESS));
}
