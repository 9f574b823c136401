#include "Base/rtl/PendingFile.h"

#include "Platform/Exe/ExeThread.h"
#include "Support/TestRoot.h"

#include <gtest/gtest.h>

#include <vector>

namespace
{
constexpr FileId FILE_ID{400001};
std::vector<FileId> s_asked;

// An archive of its own, which is the default one while the test runs.
class PendingFileTest : public testing::Test
{
protected:
    PendingFileTest()
    {
        s_asked.clear();
        m_archive.reset(FileOpenArchive(u"C:\\Ky.dat", FILE_ACCESS_READ | FILE_ACCESS_WRITE));
        FileSetDefaultArchive(m_archive.get());
    }
    ~PendingFileTest() override
    {
        m_archive.reset();
        ExeShutdown();
    }

    static void Write(const FileRef& file, std::string_view content)
    {
        const Owned<HFile> handle(FileOpen(file, FILE_ACCESS_WRITE));
        ASSERT_TRUE(handle);
        EXPECT_TRUE(FileWrite(handle.get(), content.data(), content.size()));
    }

    static std::string TextOf(const FileContent& content) { return {content.Bytes().begin(), content.Bytes().end()}; }

private:
    const TestRoot m_root;
    Owned<HArchive> m_archive;
};
}

TEST_F(PendingFileTest, ContentStaysUntilItsEnd)
{
    Write(u"C:\\notes", "some notes");
    FileContent content(u"C:\\notes");
    FileContent moved = std::move(content);
    EXPECT_FALSE(content);
    EXPECT_EQ(TextOf(moved), "some notes");
    Write(u"C:\\notes", "others");
    EXPECT_EQ(TextOf(moved), "some notes");
    EXPECT_EQ(moved.Text(), u"\uFEFFsome notes");
    EXPECT_EQ(moved.Text(), u"\uFEFFsome notes");
    moved = FileContent(u"C:\\notes");
    EXPECT_EQ(TextOf(moved), "others");
    EXPECT_FALSE(FileContent(u"C:\\none"));
}

TEST_F(PendingFileTest, WaitsForWhatMayStillCome)
{
    PendingFile coming(FILE_ID, {.archiveFilesCome = true}, [](FileId file) { s_asked.push_back(file); });
    EXPECT_EQ(coming.Look(), FileState::WAITING);
    EXPECT_EQ(coming.Look(), FileState::WAITING);
    EXPECT_EQ(s_asked, std::vector<FileId>{FILE_ID}) << "once";
    EXPECT_EQ(PendingFile(FILE_ID, {}).Look(), FileState::MISSING);
    EXPECT_EQ(PendingFile(u"C:\\none", {.archiveFilesCome = true}).Look(), FileState::MISSING);
    char16_t name[FILE_ID_NAME_SIZE];
    FileIdToName(FileId{0xFFFFFFFF}, 0, name);
    EXPECT_EQ(PendingFile(name, {.archiveFilesCome = true}).Look(), FileState::MISSING)
        << "the highest ids have no name";

    Write(FILE_ID, "arrived");
    EXPECT_NE(coming.Look(), FileState::WAITING);
    EXPECT_TRUE(coming.IsOpen());
    EXPECT_EQ(TextOf(coming.Take()), "arrived") << "which waits for the read";
    EXPECT_FALSE(coming.IsOpen());
    Write(FILE_ID, "again");
    coming.Look();
    EXPECT_EQ(TextOf(coming.Take()), "again");
}

TEST_F(PendingFileTest, LooksOnceInEachStep)
{
    constexpr FileRetry RETRY = {.archiveFilesCome = true, .step = 32, .laterStep = 128, .patience = 256};
    const struct
    {
        TimeMs before, elapsed;
        bool looks;
    } cases[] = {{0, 5, true}, {5, 20, false}, {25, 10, true}, {250, 10, true}, {300, 50, false}, {300, 100, true}};
    for (const auto& c : cases)
    {
        {
            PendingFile file(FILE_ID, RETRY);
            if (c.before)
                file.Look(c.before);
            Write(FILE_ID, "here");
            EXPECT_EQ(file.Look(c.elapsed) != FileState::WAITING, c.looks) << c.before << " + " << c.elapsed;
        }
        FileArchiveDelete(nullptr, FILE_ID);
    }
}

TEST(FileRef, NamesFilesByIdOrPath)
{
    char16_t name[FILE_ID_NAME_SIZE];
    FileIdToName(FILE_ID, 3, name);
    const FileRef byName(name), byId(FILE_ID, 3), path(u"C:\\a.tga"), samePath(u"c:\\A.TGA");
    EXPECT_TRUE(HashByFile::Equal(byName, byId));
    EXPECT_EQ(HashByFile::Hash(byName), HashByFile::Hash(byId));
    EXPECT_FALSE(HashByFile::Equal(byId, FILE_ID));
    EXPECT_TRUE(HashByFile::Equal(path, samePath));
    EXPECT_EQ(HashByFile::Hash(path), HashByFile::Hash(samePath));
    EXPECT_FALSE(HashByFile::Equal(path, byId));
    EXPECT_EQ(FileShownName(byName).Text(), std::u16string(u"0x061a81"));
    EXPECT_EQ(FileShownName(path).Text(), std::u16string(u"C:\\a.tga"));
}
