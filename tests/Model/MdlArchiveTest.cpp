#include "CompactFile.h"
#include "Core/TestDevice.h"
#include "Model/MdlInt.h"
#include "Platform/Exe/ExeThread.h"
#include "Support/TestRoot.h"

#include <gtest/gtest.h>

namespace
{
constexpr FileId FIRST{420000}, SECOND{420001};

std::string Box()
{
    return ChunkedFile(SkeletonFile{}).Save();
}

// Models as the client has them: in the archive.
class MdlArchive : public testing::Test
{
protected:
    MdlArchive()
    {
        m_archive = FileOpenArchive(u"C:\\Ky.dat", FILE_ACCESS_READ | FILE_ACCESS_WRITE);
        FileSetDefaultArchive(m_archive);
    }
    ~MdlArchive() override
    {
        ModelCacheRelease();
        HandleClose(m_archive);
        ExeShutdown();
    }

    static void Write(FileId file, MdlStream stream, const std::string& bytes)
    {
        const Owned<HFile> entry(FileOpenArchiveEntry(nullptr, file, stream, FILE_ACCESS_WRITE));
        EXPECT_TRUE(FileWrite(entry.get(), bytes.data(), bytes.size()));
    }
    // Who asks once gives the file time to arrive; who asks again waits for it.
    static bool PreloadAtOnce(FileId file)
    {
        ModelPreload(file);
        return ModelPreload(file);
    }

    const TestRoot m_root;
    TestDevice m_device;
    HArchive m_archive;
};
}

TEST_F(MdlArchive, ModelsAreCreatedByTheirNumbers)
{
    Write(FIRST, MDL_STREAM_BLOATED_MODEL, Box());
    const Owned<HModel> box(ModelCreateDefault(FIRST, {}));
    EXPECT_TRUE(ModelIsLoaded(box.get()));
    EXPECT_EQ(ModelGetFileName(box.get()).id, FIRST);
    EXPECT_FALSE(ModelIsLoaded(Owned<HModel>(ModelCreateDefault(SECOND, {})).get()));
    EXPECT_FALSE(ModelIsLoaded(Owned<HModel>(ModelCreateDefault(FILE_ID_NONE, {})).get()));
}

// A map may have thousands of props of such a name.
TEST_F(MdlArchive, ModelsAreLoadedOnceWhicheverStreamTheirNamesTell)
{
    Write(FIRST, MDL_STREAM_BLOATED_MODEL, Box());
    char16_t name[FILE_ID_NAME_SIZE];
    FileIdToName(FIRST, 5, name);
    const MdlFileRecords box = ModelFileLoad(name);
    EXPECT_FALSE(box.skeleton->content->sequences.empty());
    EXPECT_EQ(ModelFileLoad(name).skeleton.Get(), box.skeleton.Get());
    EXPECT_EQ(ModelFileLoad(FIRST).geometry.Get(), box.geometry.Get());
}

// What expanding makes is kept, and made again when it was damaged.
TEST_F(MdlArchive, ExpandedStreamsComeFromTheCompactOne)
{
    ChunkedFile compact;
    compact.Add(MDL_COMPACT_SKELETON, CompactSkeleton().Chunk());
    Write(FIRST, MDL_STREAM_COMPACT, compact.Save());
    ChunkedFile damaged;
    damaged.Add(MDL_SKELETON, {38, 0, 0, 0});
    for (const std::string& expanded : {std::string(), std::string("no model"), damaged.Save()})
    {
        if (!expanded.empty())
            Write(FIRST, MDL_STREAM_BLOATED_MODEL, expanded);
        EXPECT_EQ(ModelFileLoad(FIRST).skeleton->content->sequences.size(), 1u) << expanded.size();
        ModelDataFlush();
    }
    const Owned<HFile> collision(ModelOpenCollisionData(FIRST));
    EXPECT_TRUE(collision);
}

// A model may be expanded, or loaded, while the expansion of its animation file is damaged.
TEST_F(MdlArchive, DamagedAnimationFilesAreExpandedAnew)
{
    constexpr FileId ANIMATION = SECOND;
    ChunkedFile person, walk, damaged;
    person.Add(MDL_COMPACT_SKELETON, CompactSkeleton({{9, 0, MDL_SECOND}}).Chunk());
    char16_t name[FILE_ID_NAME_SIZE];
    FileIdToNameNoStream(ANIMATION, name);
    person.Add(MDL_COMPACT_ANIMATION_FILES, References({name}));
    walk.Add(MDL_COMPACT_SKELETON, CompactSkeleton().Chunk());
    damaged.Add(MDL_SKELETON, {38, 0, 0, 0});
    Write(FIRST, MDL_STREAM_COMPACT, person.Save());
    Write(ANIMATION, MDL_STREAM_COMPACT, walk.Save());
    for (const char* moment : {"while the model is expanded", "while it is loaded"})
    {
        Write(ANIMATION, MDL_STREAM_BLOATED_MODEL, damaged.Save());
        const MdlSkeletonContent& content = *ModelFileLoad(FIRST).skeleton->content;
        EXPECT_EQ(content.sequences.size(), 2u) << moment;
        EXPECT_EQ(content.motions.size(), 2u) << moment;
        ModelDataFlush();
    }

    // One that holds nothing is as whole as it gets: each model that names it would expand it anew, for nothing.
    Write(ANIMATION, MDL_STREAM_BLOATED_MODEL, ChunkedFile().Save());
    EXPECT_EQ(ModelFileLoad(FIRST).skeleton->content->sequences.size(), 1u);
}

// To make it may take seconds, for each model that names the file.
TEST_F(MdlArchive, ShapesStayWhenAnimationFilesChange)
{
    char16_t name[FILE_ID_NAME_SIZE];
    FileIdToNameNoStream(SECOND, name);
    ChunkedFile compact, expanded{SkeletonFile{}};
    compact.Add(MDL_COMPACT_SKELETON, CompactSkeleton().Chunk());
    compact.Add(MDL_COMPACT_GEOMETRY, Bytes(100));     // nothing would come of it
    compact.Add(MDL_COMPACT_TEXTURES, References({u"skin"}));
    expanded.Add(MDL_ANIMATION_FILES, NamesChunk({name}));
    Write(FIRST, MDL_STREAM_COMPACT, compact.Save());
    Write(FIRST, MDL_STREAM_BLOATED_MODEL, expanded.Save());
    const MdlFileRecords model = ModelFileLoad(FIRST);
    EXPECT_EQ(model.skeleton->content->motions.size(), 1u);
    EXPECT_EQ(model.geometry->content->geosets.size(), 1u);
}

TEST_F(MdlArchive, PreloadedModelsStayInTheCache)
{
    Write(FIRST, MDL_STREAM_BLOATED_MODEL, Box());
    EXPECT_TRUE(PreloadAtOnce(FIRST));
    EXPECT_TRUE(ModelFileCacheFind(MdlKind::GEOMETRY, FIRST));
    EXPECT_TRUE(ModelPreload(SECOND)) << "there is nothing to wait for";

    // Only the last ones are kept.
    for (uint32_t i = 0; i < 32; ++i)
    {
        const FileId file{IdNumber(SECOND) + i};
        Write(file, MDL_STREAM_BLOATED_MODEL, Box());
        EXPECT_TRUE(PreloadAtOnce(file));
    }
    ModelPreloadUpdate();
    ModelDataFlush();
    EXPECT_FALSE(ModelFileCacheFind(MdlKind::GEOMETRY, FIRST));
    EXPECT_TRUE(ModelFileCacheFind(MdlKind::GEOMETRY, SECOND));
}

TEST_F(MdlArchive, PreloadingExpandsWhatIsDamagedAnew)
{
    ChunkedFile compact;
    compact.Add(MDL_COMPACT_SKELETON, CompactSkeleton().Chunk());
    Write(FIRST, MDL_STREAM_COMPACT, compact.Save());
    Write(FIRST, MDL_STREAM_BLOATED_MODEL, "");
    ASSERT_TRUE(FileArchiveFindStream(nullptr, FIRST, MDL_STREAM_BLOATED_MODEL));
    EXPECT_TRUE(PreloadAtOnce(FIRST));
    EXPECT_EQ(ModelFileLoad(FIRST).skeleton->content->sequences.size(), 1u);
}
