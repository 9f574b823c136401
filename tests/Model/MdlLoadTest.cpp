#include "Model/MdlInt.h"
#include "ModelFile.h"
#include "Support/TestRoot.h"

#include <gtest/gtest.h>

namespace
{
std::string Save(const SkeletonFile& skeleton, const GeometryFile& geometry,
                 const std::vector<std::u16string>& animationFiles = {})
{
    ChunkedFile file(skeleton, geometry);
    if (!animationFiles.empty())
        file.Add(MDL_ANIMATION_FILES, NamesChunk(animationFiles));
    return file.Save();
}
}

TEST(MdlLoad, InstancesShareWhatIsLoaded)
{
    const TestRoot root;
    root.Write("box.mdl", Save({}, {}));
    const MdlFileRecords box = ModelFileLoad(u"C:\\box.mdl");
    EXPECT_EQ(box.skeleton->content->sequences.size(), 1u);
    EXPECT_EQ(box.geometry->content->geosets.size(), 1u);
    EXPECT_TRUE(box.geometry->content->options & MDL_GEOMETRY_BY_PATH);

    const MdlFileRecords again = ModelFileLoad(u"C:\\BOX.mdl");
    EXPECT_EQ(again.skeleton.Get(), box.skeleton.Get());
    EXPECT_EQ(again.geometry.Get(), box.geometry.Get());
    EXPECT_TRUE(ModelFileCacheFind(MdlKind::SKELETON, u"C:\\box.mdl"));
}

// Those who let go of a record may want it back at once.
TEST(MdlLoad, RecordsOutliveTheirUsersForAMoment)
{
    const TestRoot root;
    root.Write("box.mdl", Save({}, {}));
    ModelFileLoad(u"C:\\box.mdl");
    ModelDataExpire();
    EXPECT_TRUE(ModelFileCacheFind(MdlKind::GEOMETRY, u"C:\\box.mdl"));
    ModelDataFlush();
    EXPECT_FALSE(ModelFileCacheFind(MdlKind::GEOMETRY, u"C:\\box.mdl"));
}

// However many files there are, each as large as may be.
TEST(MdlLoad, ModelsHaveTheirRoomTogether)
{
    const TestRoot root;
    root.Write("box.mdl", Save({}, {}));
    {
        const MdlMemory others(512 << 20);
        EXPECT_TRUE(ModelFileLoad(u"C:\\box.mdl").geometry->content->IsEmpty());
        ModelDataFlush();
    }
    EXPECT_FALSE(ModelFileLoad(u"C:\\box.mdl").geometry->content->IsEmpty());
    ModelDataFlush();
}

TEST(MdlLoad, AnimationFilesLendTheirMotions)
{
    const TestRoot root;
    SkeletonFile person;
    person.Add(MDL_SECTION_SEQUENCES, BytesOf(MdlFileSequence{1, 9, 0, 100, 0, 0, 0, 0}));
    SkeletonFile walk;
    walk.boneKeys = BytesOf(std::array<uint16_t, 3>{1, 0, 0}, MdlTime{0}, Vec3{1, 2, 3});

    // They may name each other.
    root.Write("art/person.mdl", Save(person, {}, {u"walk.mdl"}));
    root.Write("art/walk.mdl", Save(walk, {}, {u"person.mdl"}));
    const MdlFileRecords records = ModelFileLoad(u"C:\\art\\person.mdl");
    const MdlSkeletonContent& content = *records.skeleton->content;
    ASSERT_EQ(content.motions.size(), 2u);
    EXPECT_EQ(content.motions[content.sequences[1].motion]->bones[0].translation.At(0), (Vec3{1, 2, 3}));
    ModelDataFlush();
}

// Also when somebody else has loaded the motion.
TEST(MdlLoad, MotionsOfOtherSkeletonsAreRefused)
{
    const TestRoot root;
    SkeletonFile other;
    other.header.identity.bones = 1;
    root.Write("walk.mdl", Save({}, {}));
    root.Write("user.mdl", Save({}, {}, {u"walk.mdl"}));
    root.Write("other.mdl", Save(other, {}, {u"walk.mdl"}));
    MdlFileRecords user = ModelFileLoad(u"C:\\user.mdl");
    EXPECT_EQ(user.skeleton->content->motions.size(), 2u);
    EXPECT_TRUE(ModelFileLoad(u"C:\\other.mdl").skeleton->content->sequences.empty());
    user = {};
    ModelDataFlush();
}

TEST(MdlLoad, WhatCannotBeLoadedIsEmpty)
{
    const TestRoot root;
    std::string cut = Save({}, {});
    cut.pop_back();
    SkeletonFile older;
    older.header.version = 1;
    SkeletonFile otherBones;
    otherBones.header.identity.bones = 1;
    root.Write("cut.mdl", cut);
    root.Write("older.mdl", Save(older, {}));
    root.Write("text.mdl", "no model");
    root.Write("other.mdl", Save(otherBones, {}));
    root.Write("user.mdl", Save({}, {}, {u"other.mdl"}));
    for (const char16_t* name : {u"C:\\none.mdl", u"C:\\cut.mdl", u"C:\\older.mdl", u"C:\\text.mdl", u"C:\\user.mdl"})
    {
        const MdlFileRecords records = ModelFileLoad(name);
        EXPECT_TRUE(records.skeleton->content->sequences.empty());
        EXPECT_EQ(records.skeleton->content->cylinders[0], MODEL_DEFAULT_CYLINDER);
    }
    ModelDataFlush();
}

// Small models of one piece are drawn as fast as a picture of them.
TEST(MdlLoad, OnlyLargeModelsGetImpostors)
{
    const TestRoot root;
    SkeletonFile skeleton;
    skeleton.header.flags = MDL_FILE_IMPOSTOR;
    GeometryFile two;
    two.header.geosetCount = 2;
    Append(two.geosets, GeometryFile::Triangle());
    root.Write("one.mdl", Save(skeleton, {}));
    root.Write("two.mdl", Save(skeleton, two));
    EXPECT_FALSE(ModelFileLoad(u"C:\\one.mdl").skeleton->content->mayBeImpostor);
    EXPECT_TRUE(ModelFileLoad(u"C:\\two.mdl").skeleton->content->mayBeImpostor);
    ModelDataFlush();
}
