#include "CompositeFiles.h"

TEST_F(CompositeFiles, ListsAreFoundInTheirSetOrTheHomeOfTheProfession)
{
    constexpr uint32_t LATER = 7;     // a profession that the second chapter brought
    CompositeDataFile file;
    file.sets = 3;
    file.lists[{0, KNIGHT, 3}] = {7, 8};
    file.lists[{2, KNIGHT, 3}] = {9};
    file.lists[{1, LATER, 3}] = {10};
    Bytes bytes = file.Save();
    bytes.push_back(1);     // what is no whole entry any more doesn't matter
    Write(DATA_FILE, AsText(bytes));
    CompositeDataLoad(DATA_FILE);
    const auto list = [](uint32_t set, uint32_t profession)
    {
        const std::span<const uint16_t> ids = CompositeGetList(3, set, ProfessionId{profession});
        return std::vector<uint32_t>(ids.begin(), ids.end());
    };
    using Ids = std::vector<uint32_t>;
    EXPECT_EQ(list(2, KNIGHT), (Ids{9}));
    EXPECT_EQ(list(1, KNIGHT), (Ids{7, 8}));
    EXPECT_EQ(list(0, LATER), (Ids{10}));
    EXPECT_EQ(list(3, KNIGHT), Ids()) << "there is no such set";
    EXPECT_TRUE(CompositeDataGetTable().empty());
}

TEST(CpsData, DamagedFilesAreRefused)
{
    CompositeDataFile file;
    file.lists[{0, 0, 0}] = {1, 2, 3};
    file.Add(15, {{0, FileId{5}}, {10, FileId{6}}});
    const Bytes whole = file.Save();
    const auto data = CompositeDataParse(whole);
    ASSERT_TRUE(data);
    EXPECT_EQ(data->entries[0].files[10], FileId{6});
    EXPECT_TRUE(data->entries[0].IsItem());
    EXPECT_FALSE(CompositeDataParse({}));
    for (const size_t size : {size_t{2}, size_t{5}, whole.size() - 1})
        EXPECT_FALSE(CompositeDataParse(std::span(whole).first(size))) << size;
    file.Add(15, {{1, FileId{UINT32_MAX}}});
    EXPECT_FALSE(CompositeDataParse(file.Save())) << "half of this texture can't have an id";
}

TEST_F(CompositeFiles, CompositesTellWhatTheyAre)
{
    const uint16_t* const chest = CompositeGetList(COMPOSITE_LIST_CHEST, 0, ProfessionId{KNIGHT}).data();
    ASSERT_TRUE(chest);
    EXPECT_EQ(*chest, BODY_CHEST);
    EXPECT_TRUE(CompositeGetList(COMPOSITE_LIST_CHEST, 0, ProfessionId{KNIGHT + 1}).empty());

    EXPECT_TRUE(CompositeIsItem(ITEM_CHEST));
    EXPECT_FALSE(CompositeIsItem(BODY_CHEST));
    EXPECT_FALSE(CompositeIsItem(60000));
    EXPECT_EQ(CompositeGetClass(0), COMPOSITE_CLASS_NONE);
    EXPECT_TRUE(CompositeMatches(ITEM_CHEST, ProfessionId{KNIGHT}, 15));

    std::vector<FileId> files;
    CompositeEnumManifestFiles(std::array<uint32_t, 2>{ITEM_CHEST, ITEM_UNRELEASED}, files);
    EXPECT_EQ(files, (std::vector<FileId>{GeometryOf(ITEM_CHEST), CLOTH}));
    files.clear();
    CompositeEnumAllManifestFiles(files);
    EXPECT_EQ(std::ranges::count(files, FileId{IdNumber(CLOTH) + 1}), 1) << "of half the size";
}

// The next start fetches it again.
TEST_F(CompositeFiles, DamagedDataLeavesTheArchive)
{
    EXPECT_FALSE(CompositeDataGetTable().empty());
    const std::string cut = "\1\1", withoutBodies(9, '\0');
    for (const std::string& data : {cut, withoutBodies})
    {
        Write(DATA_FILE, data);
        CompositeInitialize(DATA_FILE);
        EXPECT_TRUE(CompositeDataGetTable().empty());
        EXPECT_FALSE(FileArchiveFindStream(nullptr, DATA_FILE, 0));
    }
}
