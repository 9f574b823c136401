#include "Model/MdlInt.h"
#include "ModelFile.h"

#include <gtest/gtest.h>

namespace
{
const char16_t* const NAMES[] = {u"one", u"two"};
const MdlSkeletonNames ALL_NAMES = {NAMES, NAMES, 1};
const Bytes NO_KEYS = BytesOf(std::array<uint16_t, 3>{});

MdlResult Read(const Bytes& chunk, MdlSkeletonContent& content)
{
    return ModelFileParseSkeleton(chunk, ALL_NAMES, content);
}

// Something in every section.
SkeletonFile Everything()
{
    SkeletonFile file;
    file.header.identity = {11, 12};
    file.Add(MDL_SECTION_CYLINDERS, BytesOf(MdlFileCylinder{0, 20, 80, 2}));
    file.Add(MDL_SECTION_CYLINDERS, BytesOf(MdlFileCylinder{2, 5, 70, 60}));
    file.Add(MDL_SECTION_LOCATIONS, BytesOf(MdlLocation{0x9A20, {0, 1, 2}, 1, 1}));

    // Times first, then values, for translations, rotations and scales.
    const auto keys = BytesOf(std::array<uint16_t, 3>{2, 1, 1}, MdlTime{100}, MdlTime{300}, Vec3{0, 0, 0},
                              Vec3{10, 20, 30}, MdlTime{0}, MdlQuat{1, 0, 0, 0}, MdlTime{0}, Vec3{2, 2, 2});
    file.AddBone({{1, 2, 3}, 0}, keys);
    file.header.lastDepth = 2;

    file.Add(MDL_SECTION_DEFORMERS, BytesOf(MdlFileDeformer{9, 1, 0}, uint32_t{2}));
    file.Add(MDL_SECTION_EVENTS, BytesOf(MdlTime{50000}, uint8_t{6}));
    file.Add(MDL_SECTION_SEQUENCES, BytesOf(MdlFileSequence{1, 9, 200, 500, 0, 1, 77, 1000}));
    file.Add(MDL_SECTION_VISIBILITY_GROUPS, BytesOf(MdlFileVisibilityGroup{0, 1, 0, 2}, MdlTime{5}, MdlTime{6}));
    file.Add(MDL_SECTION_SOUNDS, BytesOf(uint32_t{1}, MdlFileSound{40, 1, 0.5f, {-1, 2, 3}}));
    file.Add(MDL_SECTION_MARKERS, BytesOf(MdlMarker{9, {1, 2, 3}, 0}));
    file.Add(MDL_SECTION_TEXTURE_TRACKS, BytesOf(MdlFileTextureTrack{{1, 0, 0}, MDL_TEXTURE_TRACK_LOOPS, 31},
                                                 std::array<uint16_t, 2>{0, 1}, MdlTime{0}, Vec3{1, 0, 1}));
    file.Add(MDL_SECTION_COLOR_TRACKS, BytesOf(MdlFileTrack{41, 2}, MdlTime{0}, MdlTime{10}, 0xFF000000, 0xFF0000C8));
    file.Add(MDL_SECTION_SCALE_TRACKS, BytesOf(MdlFileTrack{42, 1}, MdlTime{0}, 3.0f));
    file.Add(MDL_SECTION_FLOAT_TRACKS, BytesOf(MdlFileTrack{43, 1}, MdlTime{0}, 4.0f));
    file.Add(MDL_SECTION_FLOAT_TRACKS, BytesOf(MdlFileTrack{49, 0}));
    file.Add(MDL_SECTION_BYTE_TRACKS, BytesOf(MdlFileTrack{44, 1}, MdlTime{0}, uint8_t{5}));
    file.Add(MDL_SECTION_RGBA_TRACKS, BytesOf(MdlFileTrack{45, 1}, MdlTime{0}, GrVector4{1, 2, 3, 4}));
    file.Add(MDL_SECTION_ATTACHMENTS, BytesOf(MDL_TIME_MAX, MdlFileAttachment{MDL_ATTACHMENT_MODEL, 1}));
    return file;
}
}

TEST(MdlSkeleton, ReadsEverySection)
{
    MdlSkeletonContent content;
    ASSERT_EQ(Read(Everything().Chunk(), content), MDL_LOADED);
    EXPECT_EQ(content.identity, (MdlIdentity{11, 12}));
    EXPECT_TRUE(content.needsFullPass);

    // The second one is missing, and looks like the first.
    EXPECT_EQ(content.cylinders[0], (ModelCylinder{20, 80, 2}));
    EXPECT_EQ(content.cylinders[1], content.cylinders[0]);
    EXPECT_EQ(content.cylinders[2], (ModelCylinder{5, 70, 60}));

    const MdlMotion& motion = *content.motions.front();
    ASSERT_EQ(motion.bones.size(), 2u);
    const MdlBone& bone = motion.bones[1];
    EXPECT_EQ(bone.pivot, (Vec3{1, 2, 3}));
    EXPECT_EQ(bone.flags, 1u << MDL_BONE_LOCATIONS_SHIFT);
    EXPECT_EQ(bone.translation.At(200), (Vec3{5, 10, 15}));
    EXPECT_EQ(bone.rotation.At(0).x, 1);
    EXPECT_EQ(bone.scale.At(0), (Vec3{2, 2, 2}));
    EXPECT_FALSE(motion.bones[0].translation.HasKeys());

    ASSERT_EQ(content.sequences.size(), 2u);
    const MdlSequence& sequence = content.sequences[1];
    EXPECT_EQ(sequence.id, ModelSequenceId{9});
    EXPECT_EQ(sequence.motion, 1u);
    EXPECT_EQ(sequence.value, 77u);
    EXPECT_EQ(sequence.loopOffset, 300);     // no longer than the sequence
    ASSERT_EQ(sequence.events.size(), 1u);
    EXPECT_EQ(sequence.events[0].key, 6u);
    EXPECT_FLOAT_EQ(sequence.events[0].seconds, 0.5f);

    ASSERT_EQ(motion.deformers.size(), 1u);
    EXPECT_EQ(motion.deformers[0].bones[0], 1u);
    ASSERT_EQ(motion.visibilityGroups.size(), 1u);
    EXPECT_EQ(motion.visibilityGroups[0].times[1], 6);
    ASSERT_EQ(content.sounds.size(), 1u);
    EXPECT_EQ(content.sounds[0].offset, (Vec3{-1, 2, 3}));
    EXPECT_EQ(content.markers[0].radius, 9);

    EXPECT_TRUE(MdlFindTrack(motion.textureTracks, 31)->scale.HasKeys());
    EXPECT_EQ(MdlFindTrack(motion.colorTracks, 41)->track.At(5)[0], 100);
    EXPECT_EQ(MdlFindTrack(motion.scaleTracks, 42)->track.At(5), 3);
    EXPECT_EQ(MdlFindTrack(motion.floatTracks, 43)->track.At(5), 4);
    EXPECT_EQ(MdlFindTrack(motion.floatTracks, 49), nullptr) << "has no value at any time";
    EXPECT_EQ(MdlFindTrack(motion.byteTracks, 44)->track.At(5), 5);
    EXPECT_EQ(MdlFindTrack(motion.rgbaTracks, 45)->track.At(5).w, 4);
    EXPECT_EQ(motion.attachments[0].time, MDL_TIME_MAX);
}

TEST(MdlSkeleton, RefusesWhatIsCutOffOrTooLong)
{
    const Bytes whole = Everything().Chunk();
    for (size_t size = 0; size < whole.size(); ++size)
    {
        MdlSkeletonContent content;
        const MdlResult result = Read(Bytes(whole.begin(), whole.begin() + static_cast<ptrdiff_t>(size)), content);
        if (size < sizeof(MdlSkeletonHeader))
            EXPECT_EQ(result, size < 4 ? MDL_WRONG_VERSION : MDL_CUT_OFF) << size;
        else
            EXPECT_NE(result, MDL_LOADED) << size;
    }
    Bytes longer = whole;
    longer.push_back(0);
    MdlSkeletonContent content;
    EXPECT_EQ(Read(longer, content), MDL_BYTES_LEFT);
}

// What would otherwise be met frame after frame.
TEST(MdlSkeleton, RefusesWhatMakesNoSense)
{
    const struct
    {
        const char* what;
        void (*spoil)(SkeletonFile&);
        MdlResult result;
    } cases[] = {
        {"version", [](SkeletonFile& f) { f.header.version = 37; }, MDL_WRONG_VERSION},
        {"no bone",
         [](SkeletonFile& f)
         {
             f.header.boneCount = 0;
             f.sections[MDL_SECTION_BONES].clear();
             f.boneKeys.clear();
         },
         MDL_BAD_BONES},
        {"no sequence",
         [](SkeletonFile& f)
         {
             f.header.sequenceCount = 0;
             f.sections[MDL_SECTION_SEQUENCES].clear();
         },
         MDL_BAD_SEQUENCES},
        {"sequence before the one with a smaller id",
         [](SkeletonFile& f) {
             f.Add(MDL_SECTION_SEQUENCES, BytesOf(MdlFileSequence{0, 3, 0, 1, 0, 0, 0, 0}));
         },
         MDL_BAD_SEQUENCES},
        {"sequence of a file that isn't named",
         [](SkeletonFile& f) {
             f.Add(MDL_SECTION_SEQUENCES, BytesOf(MdlFileSequence{2, 9, 0, 1, 0, 0, 0, 0}));
         },
         MDL_BAD_SEQUENCES},
        {"events that aren't there",
         [](SkeletonFile& f) {
             f.Add(MDL_SECTION_SEQUENCES, BytesOf(MdlFileSequence{0, 9, 0, 1, 0, 2, 0, 0}));
         },
         MDL_BAD_SEQUENCES},
        {"bone above the root",
         [](SkeletonFile& f) {
             f.AddBone({{}, 2}, NO_KEYS);
         },
         MDL_BAD_BONES},
        {"another depth at the end", [](SkeletonFile& f) { f.header.lastDepth = 3; }, MDL_BAD_BONES},
        {"too deep",
         [](SkeletonFile& f)
         {
             for (f.header.lastDepth = 2; f.header.lastDepth < 25; ++f.header.lastDepth)
                 f.AddBone({}, NO_KEYS);
         },
         MDL_BAD_BONES},
        {"too many",
         [](SkeletonFile& f)
         {
             while (f.header.boneCount <= MDL_RECORDS_MAX)
                 f.AddBone({{}, 1}, NO_KEYS);
         },
         MDL_BAD_BONES},
        {"parent behind its child",
         [](SkeletonFile& f)
         {
             f.header.flags = MDL_FILE_COMPOSITE_BASE;
             f.AddBone({{}, 3}, NO_KEYS);
         },
         MDL_BAD_BONES},
        {"falling times",
         [](SkeletonFile& f) {
             f.boneKeys = BytesOf(std::array<uint16_t, 3>{2, 0, 0}, MdlTime{5}, MdlTime{4}, Vec3{}, Vec3{});
         },
         MDL_BAD_BONES},
        {"bone of no size",
         [](SkeletonFile& f) {
             f.boneKeys = BytesOf(std::array<uint16_t, 3>{0, 0, 1}, MdlTime{0}, Vec3{1, 0, 1});
         },
         MDL_BAD_BONES},
        {"place that is no number",
         [](SkeletonFile& f) {
             f.boneKeys = BytesOf(std::array<uint16_t, 3>{1, 0, 0}, MdlTime{0}, Vec3{NAN, 0, 0});
         },
         MDL_BAD_BONES},
        {"location without its bone",
         [](SkeletonFile& f) {
             f.Add(MDL_SECTION_LOCATIONS, BytesOf(MdlLocation{1, {}, 1, 0}));
         },
         MDL_BAD_LOCATIONS},
        {"deformer without its bone",
         [](SkeletonFile& f) {
             f.Add(MDL_SECTION_DEFORMERS, BytesOf(MdlFileDeformer{1, 1, 0}, uint32_t{0}));
         },
         MDL_BAD_DEFORMERS},
        {"sound without a name",
         [](SkeletonFile& f) {
             f.Add(MDL_SECTION_SOUNDS, BytesOf(uint32_t{0}, MdlFileSound{0, 2, 0, {}}));
         },
         MDL_BAD_SOUNDS},
        {"model without a name",
         [](SkeletonFile& f) {
             f.Add(MDL_SECTION_ATTACHMENTS, BytesOf(MdlTime{0}, MdlFileAttachment{MDL_ATTACHMENT_MODEL, 2}));
         },
         MDL_BAD_ATTACHMENTS},
        {"too many groups",
         [](SkeletonFile& f)
         {
             for (uint32_t i = 0; i <= MDL_VISIBILITY_GROUPS_MAX; ++i)
                 f.Add(MDL_SECTION_VISIBILITY_GROUPS, BytesOf(MdlFileVisibilityGroup{}));
         },
         MDL_BAD_VISIBILITY_GROUPS},
    };
    for (const auto& c : cases)
    {
        SkeletonFile file;
        c.spoil(file);
        MdlSkeletonContent content;
        EXPECT_EQ(Read(file.Chunk(), content), c.result) << c.what;
    }
}

TEST(MdlSkeleton, ThingsThatNeverMoveNeedNoPass)
{
    SkeletonFile still;
    MdlSkeletonContent content;
    ASSERT_EQ(Read(still.Chunk(), content), MDL_LOADED);
    EXPECT_FALSE(content.needsFullPass);
    EXPECT_EQ(content.cylinders[0], MODEL_DEFAULT_CYLINDER);
    EXPECT_EQ(content.impostorDistance, 3000);

    still.header.lastDepth |= MDL_TURNS_TO_CAMERA;
    ASSERT_EQ(Read(still.Chunk(), content), MDL_LOADED);
    EXPECT_TRUE(content.needsFullPass);
}

TEST(MdlTrack, GoesFromKeyToKey)
{
    // Of the two keys at 20 the later one counts.
    constexpr MdlTime TIMES[] = {10, 20, 20, 40};
    constexpr float VALUES[] = {1, 2, 5, 7};
    const MdlTrack<float> track = {TIMES, VALUES};
    const struct
    {
        MdlTime time;
        float value;
    } cases[] = {{-5, 1}, {10, 1}, {15, 1.5f}, {20, 5}, {30, 6}, {40, 7}, {99, 7}};
    for (const auto& c : cases)
        EXPECT_EQ(track.At(c.time), c.value) << "at " << c.time;

    const MdlTrack<float> one = {std::span(TIMES).first(1), std::span(VALUES).first(1)};
    EXPECT_EQ(one.At(99), 1);
}

TEST(MdlTrack, RotationsTakeTheShortWay)
{
    const float half = std::sqrt(0.5f);
    const MdlQuat quarter = {half, 0, 0, half};
    const MdlQuat same = {-half, 0, 0, -half};
    const MdlQuat between = MdlBlend(quarter, same, 0.3f);
    EXPECT_NEAR(between.x, half, 1e-3f);
    EXPECT_NEAR(between.w, half, 1e-3f);

    const MdlQuat eighth = MdlBlend(MdlQuat{}, quarter, 0.5f);
    EXPECT_NEAR(eighth.x, std::sin(0.7853982f / 2), 1e-3f);
    EXPECT_NEAR(eighth.w, std::cos(0.7853982f / 2), 1e-3f);
}
