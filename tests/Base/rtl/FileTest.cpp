#include "Base/rtl/File.h"

#include "Base/rtl/OwnFile.h"
#include "Base/rtl/Profile.h"
#include "Platform/Exe/ExeFile.h"
#include "Platform/Exe/ExeThread.h"
#include "Support/CheckRecorder.h"
#include "Support/TestRoot.h"

#include <gtest/gtest.h>

#include <string>

namespace
{
// Files of its own, and the workers for as long as the test runs.
class FileTest : public testing::Test
{
protected:
    ~FileTest() override { ExeShutdown(); }

    const TestRoot root;
};

std::string Read(HFile file)
{
    const std::span<const uint8_t> content = FileRead(file);
    const std::string text(content.begin(), content.end());
    FileFreeData(file, content.data());
    return text;
}

void Write(const char16_t* name, std::string_view content)
{
    const HFile file = FileOpen(name, FILE_ACCESS_WRITE);
    ASSERT_TRUE(file);
    EXPECT_TRUE(FileWrite(file, content.data(), content.size()));
    HandleClose(file);
}
}

TEST(FileName, EncodesFilesOfTheArchive)
{
    const struct
    {
        FileId file;
        uint8_t stream;
        std::u16string name;
    } cases[] = {
        {FileId{1}, 0, u"\u0100\u0100"},
        {FileId{65281}, 0, u"\u0100\u0101"},
        {FileId{1}, 3, u"\u0100\u0100\u0103"},
        {FileId{376457}, 255, {char16_t(256 + 376456 % 65280), char16_t(256 + 376456 / 65280), 0x1FF}},
    };
    for (const auto& c : cases)
    {
        char16_t name[FILE_ID_NAME_SIZE];
        FileIdToName(c.file, c.stream, name);
        EXPECT_EQ(name, c.name) << IdNumber(c.file);
        uint8_t stream = 9;
        EXPECT_EQ(FileNameToIdEx(name, &stream), c.file);
        EXPECT_EQ(stream, c.stream);
    }
    // Paths may begin with letters beyond Latin-1.
    for (const char16_t* path :
         {u"C:\\a", u"", u"\u4E00.txt", u"\u4E00\u4E8C\u4E09", u"\u4E00\u4E8C\u0103x", u"\u4E00"})
        EXPECT_EQ(FileNameToId(path), FILE_ID_NONE) << testing::PrintToString(path);

    // Content may name any number.
    char16_t name[FILE_ID_NAME_SIZE];
    FileIdToName(FileId{0xFFFFFFFF}, 0, name);
    EXPECT_EQ(name, std::u16string());
}

TEST_F(FileTest, ReadsAndWritesFilesOnDisks)
{
    Write(u"C:\\notes.txt", "some notes");
    const HFile file = FileOpen(u"C:\\notes.txt", FILE_ACCESS_READ);
    ASSERT_TRUE(file);
    EXPECT_EQ(Read(file), "some notes");
    EXPECT_TRUE(FileIsReadComplete(file));
    EXPECT_EQ(FileGetSize(file), 10u);
    const std::u16string_view text = FileReadText(file);
    EXPECT_EQ(text, u"\uFEFFsome notes");
    FileFreeData(file, text.data());

    FileError error;
    EXPECT_FALSE(FileDelete(u"C:\\notes.txt", &error));     // it is open
    EXPECT_NE(error, FILE_ERROR_NONE);
    HandleClose(file);
    ExeShutdown();
    EXPECT_TRUE(FileDelete(u"C:\\notes.txt", &error));
    EXPECT_EQ(error, FILE_ERROR_NONE);
    EXPECT_FALSE(FileOpen(u"C:\\notes.txt", FILE_ACCESS_READ, &error));
    EXPECT_EQ(error, FILE_ERROR_NOT_FOUND);
}

TEST_F(FileTest, ReadsAndWritesFilesOfTheArchive)
{
    FileError error;
    {
        CheckRecorder checks;
        EXPECT_FALSE(FileOpenId(FileId{5}, FILE_ACCESS_READ, &error));     // there is no archive yet
        EXPECT_EQ(error, FILE_ERROR_NO_ARCHIVE);
        EXPECT_EQ(checks.Take(), 1u);
    }

    const HArchive archive = FileOpenArchive(u"C:\\Ky.dat", FILE_ACCESS_READ | FILE_ACCESS_WRITE, &error);
    ASSERT_TRUE(archive);
    FileSetDefaultArchive(archive);
    char16_t name[FILE_ID_NAME_SIZE];
    FileIdToName(FileId{5}, 3, name);
    Write(name, "in the archive");
    EXPECT_TRUE(FileArchiveFindStream(nullptr, FileId{5}, 3));
    EXPECT_TRUE(FileArchiveFindName(archive, name));
    EXPECT_FALSE(FileArchiveFindStream(nullptr, FileId{5}, 0));

    char16_t other[FILE_ID_NAME_SIZE];
    FileIdToNameNoStream(FileId{6}, other);
    Write(other, "for a moment");
    EXPECT_TRUE(FileDelete(other, &error));
    EXPECT_FALSE(FileOpen(other, FILE_ACCESS_READ, &error));
    EXPECT_EQ(error, FILE_ERROR_NOT_FOUND);

    const HFile file = FileOpenArchiveEntry(archive, FileId{5}, 3, FILE_ACCESS_READ);
    ASSERT_TRUE(file);
    // The archive stays while one of its files is open.
    HandleClose(archive);
    EXPECT_EQ(Read(file), "in the archive");
    HandleClose(file);
    CheckRecorder checks;
    EXPECT_FALSE(FileOpen(name, FILE_ACCESS_READ));
    EXPECT_EQ(checks.Take(), 1u);
}

TEST_F(FileTest, WhatIsOnlyReadRefusesToBeWritten)
{
    HandleClose(FileOpenArchive(u"C:\\Ky.dat", FILE_ACCESS_READ | FILE_ACCESS_WRITE));
    const Owned<HArchive> archive(FileOpenArchive(u"C:\\Ky.dat", FILE_ACCESS_READ));
    ASSERT_TRUE(archive);
    FileError error = FILE_ERROR_NONE;
    EXPECT_FALSE(FileOpenArchiveEntry(archive.get(), FileId{5}, 0, FILE_ACCESS_WRITE, &error));
    EXPECT_EQ(error, FILE_ERROR_DENIED);
}

TEST_F(FileTest, ChecksWhatItsCallersDo)
{
    Write(u"C:\\a", "a");
    CheckRecorder checks;
    const HFile writeOnly = FileOpen(u"C:\\a", FILE_ACCESS_WRITE);
    EXPECT_TRUE(FileRead(writeOnly).empty());
    EXPECT_EQ(checks.Take(), 1u);
    HandleClose(writeOnly);

    const HFile file = FileOpen(u"C:\\a", FILE_ACCESS_READ);
    EXPECT_FALSE(FileWrite(file, "b", 1));
    EXPECT_EQ(checks.Take(), 1u);
    const std::span<const uint8_t> content = FileRead(file);
    HandleClose(file);     // before FileFreeData
    EXPECT_EQ(checks.Take(), 1u);
    ExeFileReleaseData(content.data());
}

TEST_F(FileTest, TellsWhenWritingFails)
{
    // This file takes nothing but a number.
    std::error_code error;
    std::filesystem::create_symlink("/proc/self/oom_score_adj", root / "number", error);
    if (error == std::errc::function_not_supported)
        GTEST_SKIP() << "Windows has no file that can be opened and refuses what is written.";
    ASSERT_FALSE(error);
    const HFile file = FileOpen(u"C:\\number", FILE_ACCESS_WRITE);
    ASSERT_TRUE(file);
    EXPECT_FALSE(FileWrite(file, "text", 4));
    EXPECT_TRUE(FileWrite(file, "0", 1));
    HandleClose(file);

    const HProfile profile = ProfileCreate();
    ProfileSetString(profile, u"Sec", u"Key", u"Value");
    EXPECT_FALSE(ProfileSave(profile, u"C:\\number"));
    HandleClose(profile);
}

TEST_F(FileTest, ProfilesComeBackAsTheyWereSaved)
{
    const char16_t* const values[] = {u"plain",      u"x;y", u"a, b",   u"x ;y", u"  outer ",
                                      u"two\nlines", u"",    u";first", u"last"};
    const std::u16string longText(5000, u'l');
    const HProfile profile = ProfileCreate();
    for (uint32_t i = 0; i < std::size(values); ++i)
        ProfileSetString(profile, u"Sec", u"Key", values[i], i);
    ProfileSetString(profile, u"", u"Long", longText.c_str());
    ProfileSetString(profile, u"Sec", u"Quote", u"5\" pipe \";2 \"");
    ProfileSetUnsigned(profile, u"Sec", u"Number", 4000000000u, 3);
    ASSERT_TRUE(ProfileSave(profile, u"C:\\profile.ini"));
    HandleClose(profile);

    const HProfile back = ProfileCreate();
    ASSERT_TRUE(ProfileLoad(back, u"C:\\profile.ini"));
    EXPECT_FALSE(ProfileLoad(back, u"C:\\absent.ini"));
    for (uint32_t i = 0; i < std::size(values); ++i)
        EXPECT_EQ(std::u16string(ProfileGetString(back, u"Sec", u"Key", u"", i)), values[i]);
    EXPECT_EQ(std::u16string(ProfileGetString(back, u"", u"Long", u"")), longText);
    EXPECT_EQ(std::u16string(ProfileGetString(back, u"Sec", u"Quote", u"")), u"5 pipe ;2 ");
    EXPECT_EQ(ProfileGetUnsigned(back, u"Sec", u"Number", 0, 3), 4000000000u);
    HandleClose(back);
}
