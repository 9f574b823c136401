#include "CompactFile.h"
#include "Model/MdlDecompInt.h"
#include "Model/MdlInt.h"

#include <gtest/gtest.h>

#include <map>
#include <numbers>

namespace
{
const char16_t MODEL[] = u"C:\\art\\person.mdl";
const char16_t* const NAMES[] = {u"one", u"two", u"three"};

MdlResult Load(const MdlBloatedSkeleton& skeleton, MdlSkeletonContent& content)
{
    return ModelFileParseSkeleton(skeleton.chunk, {NAMES, NAMES, skeleton.animationFiles.size()}, content);
}

Bytes AsBytes(const std::string& file)
{
    return {file.begin(), file.end()};
}

// An animation file with sequences of its own, and the files that it names.
ModelAnimationFile AnimationFile(const std::vector<uint32_t>& sequences, const std::vector<std::u16string>& names = {},
                                 MdlIdentity identity = {}, uint32_t bones = 1)
{
    SkeletonFile skeleton;
    skeleton.header.identity = identity;
    skeleton.header.sequenceCount = 0;
    skeleton.sections[MDL_SECTION_SEQUENCES].clear();
    for (uint32_t i = 1; i < bones; ++i)
        skeleton.AddBone({}, BytesOf(std::array<uint16_t, 3>{}));
    // One event each, whose time tells the sequence.
    Bytes values;
    for (const uint32_t id : sequences)
    {
        const auto event = static_cast<uint8_t>(values.size());
        const auto next = static_cast<uint8_t>(event + 1);
        skeleton.Add(MDL_SECTION_SEQUENCES, BytesOf(MdlFileSequence{0, id, 0, 100, event, next, 0, 0}));
        skeleton.Add(MDL_SECTION_EVENTS, BytesOf(id));
        values.push_back(1);
    }
    Append(skeleton.sections[MDL_SECTION_EVENTS], values);

    ChunkedFile expanded, compact;
    expanded.Add(MDL_SKELETON, skeleton.Chunk());
    compact.Add(MDL_COMPACT_SKELETON, {1, 2, 3, 4, 5});
    if (!names.empty())
        compact.Add(MDL_COMPACT_ANIMATION_FILES, References(names));
    return {AsBytes(expanded.Save()), AsBytes(compact.Save())};
}

// The matrices as the format describes them: rows, turned about x, then y, then z.
using Rows = std::array<std::array<double, 3>, 3>;
Rows Times(const Rows& a, const Rows& b)
{
    Rows product = {};
    for (size_t i = 0; i < 3; ++i)
        for (size_t j = 0; j < 3; ++j)
            for (size_t k = 0; k < 3; ++k)
                product[i][j] += a[i][k] * b[k][j];
    return product;
}
Rows OfAngles(const std::array<uint16_t, 3>& angles)
{
    std::array<double, 3> s, c;
    for (size_t i = 0; i < 3; ++i)
    {
        s[i] = std::sin(angles[i] * 2 * std::numbers::pi / 65535 - std::numbers::pi);
        c[i] = std::cos(angles[i] * 2 * std::numbers::pi / 65535 - std::numbers::pi);
    }
    const Rows x = {{{1, 0, 0}, {0, c[0], s[0]}, {0, -s[0], c[0]}}};
    const Rows y = {{{c[1], 0, -s[1]}, {0, 1, 0}, {s[1], 0, c[1]}}};
    const Rows z = {{{c[2], s[2], 0}, {-s[2], c[2], 0}, {0, 0, 1}}};
    return Times(Times(x, y), z);
}
Rows OfQuaternion(const MdlQuat& q)
{
    const double x = q.x, y = q.y, z = q.z, w = q.w;
    return {{{1 - 2 * (y * y + z * z), 2 * (x * y + z * w), 2 * (x * z - y * w)},
             {2 * (x * y - z * w), 1 - 2 * (x * x + z * z), 2 * (y * z + x * w)},
             {2 * (x * z + y * w), 2 * (y * z - x * w), 1 - 2 * (x * x + y * y)}}};
}
}

TEST(MdlDecompSkeleton, AnglesBecomeTheSameTurn)
{
    for (const std::array<uint16_t, 3>& angles : std::initializer_list<std::array<uint16_t, 3>>{
             {32768, 32768, 32768}, {40000, 32768, 32768}, {20000, 50000, 33000}, {0, 100, 65535}, {65000, 2, 16384}})
    {
        const Rows expected = OfAngles(angles), turn = OfQuaternion(ModelEulerToQuat(angles));
        for (size_t i = 0; i < 9; ++i)
            EXPECT_NEAR(turn[i / 3][i % 3], expected[i / 3][i % 3], 1e-5);
    }
}

TEST(MdlDecompSkeleton, BonesKeepTheirKeys)
{
    CompactSkeleton file;
    file.header.identity = {3, 4};
    file.header.skeletonFlags = 0x55;
    file.cylinders = BytesOf(MdlFileCylinder{0, 20, 80, 2});
    file.header.cylinderCount = 1;
    // A turn that goes on past half a turn: its quaternions must not jump to the other side.
    const std::vector<std::array<uint16_t, 3>> angles = {
        {32768, 32768, 32768}, {50000, 32768, 32768}, {65000, 32768, 32768}, {14465, 32768, 32768}};
    file.bones = Joined({BytesOf(uint32_t{1}, uint32_t{1}, MdlFileBone{{1, 2, 3}, 0}, std::array<uint16_t, 3>{2, 4, 1}),
                         TimeCodes({100, 90000}), BytesOf(Vec3{1, 0, 0}, Vec3{5, 0, 0}), TimeCodes({0, 10, 20, 30}),
                         AngleCodes(angles), TimeCodes({7}), BytesOf(Vec3{2, 2, 2})});
    file.textureTracks =
        Joined({BytesOf(uint32_t{1}, uint32_t{0}, MdlFileTextureTrack{{1, 0, 0}, 0, 31}, std::array<uint16_t, 2>{1, 2}),
                TimeCodes({5}), BytesOf(Vec3{1, 0, 1}), TimeCodes({5, 6}), BytesOf(Vec3{}, Vec3{})});
    file.attachments = BytesOf(uint32_t{2}, uint32_t{10}, uint32_t{20}, uint8_t{0}, uint8_t{0}, uint8_t{1}, uint8_t{2});
    file.deformers = BytesOf(uint32_t{1}, MdlFileDeformer{7, 1, 0}, uint32_t{1});
    const Bytes chunk = file.Chunk();

    MdlBloatedSkeleton skeleton;
    ASSERT_TRUE(ModelBloatSkeleton(chunk, {}, MODEL, {}, skeleton));
    MdlSkeletonContent content;
    ASSERT_EQ(Load(skeleton, content), MDL_LOADED);
    EXPECT_EQ(content.identity, (MdlIdentity{3, 4}));
    EXPECT_EQ(content.flags, 0x55u);
    EXPECT_EQ(content.cylinders[0], (ModelCylinder{20, 80, 2}));
    const MdlMotion& motion = *content.motions[0];
    EXPECT_EQ(motion.bones[0].translation.At(90000), (Vec3{5, 0, 0}));
    EXPECT_EQ(motion.bones[0].scale.At(0), (Vec3{2, 2, 2}));
    const auto& turns = motion.bones[0].rotation.values;
    ASSERT_EQ(turns.size(), 4u);
    for (size_t i = 1; i < turns.size(); ++i)
        EXPECT_GT(turns[i].x * turns[i - 1].x + turns[i].w * turns[i - 1].w, 0);
    EXPECT_EQ(motion.textureTracks[0].scale.times.size(), 2u);
    EXPECT_EQ(motion.attachments[1].name, 2u);
    EXPECT_EQ(motion.deformers[0].bones[0], 0u);

    for (size_t length = 5; length < chunk.size(); ++length)
        EXPECT_FALSE(ModelBloatSkeleton(std::span(chunk).first(length), {}, MODEL, {}, skeleton)) << length;
}

TEST(MdlDecompSkeleton, SoundsFindTheirSequences)
{
    const MdlCompactSequence one = {90, 0, 100}, other = {7, 0, 100}, again = {90, 100, 200};
    CompactSkeleton file({one, other, again});
    const auto sound = [](int32_t time, uint32_t sequence, uint8_t occurrence, uint8_t name) {
        return BytesOf(time, sequence, occurrence, name, 0.5f, std::array<int16_t, 3>{1, 2, -3});
    };
    file.sounds = Joined({BytesOf(uint32_t{5}, uint32_t{1}), sound(40, 90, 1, 0), sound(30, 90, 0, 1),
                          sound(9, 0xD3BDF2C9, 0, 2),     // with the model itself
                          sound(20, 90, 2, 0),            // there is no third one
                          sound(-5, 7, 0, 2), BytesOf(MdlMarker{1, {2, 3, 4}, 0})});

    MdlBloatedSkeleton skeleton;
    ASSERT_TRUE(ModelBloatSkeleton(file.Chunk(), {}, MODEL, {}, skeleton));
    MdlSkeletonContent content;
    ASSERT_EQ(Load(skeleton, content), MDL_LOADED);
    // The sequences are sorted by their ids.
    EXPECT_EQ(content.sequences[0].id, ModelSequenceId{7});
    EXPECT_EQ(content.sequences[2].start, 100);
    const struct
    {
        uint32_t sequence;
        int32_t time;
        uint32_t name;
    } expected[] = {{0, -5, 2}, {1, 30, 1}, {2, 40, 0}, {0x10000, 0, 2}};
    ASSERT_EQ(content.sounds.size(), std::size(expected));
    for (size_t i = 0; i < std::size(expected); ++i)
    {
        EXPECT_EQ(content.sounds[i].sequence, expected[i].sequence);
        EXPECT_EQ(content.sounds[i].time, expected[i].time);
        EXPECT_EQ(content.sounds[i].name, expected[i].name);
    }
    EXPECT_EQ(content.markers.size(), 1u);
}

TEST(MdlDecompSkeleton, AnimationFilesAddWhatTheModelLacks)
{
    CompactSkeleton file({{7, 0, 100, 0, 1}});
    file.events = BytesOf(uint32_t{1}, uint32_t{55}, uint8_t{9});
    const std::map<std::u16string, ModelAnimationFile> files = {
        {u"C:\\art\\walk.mdl", AnimationFile({9, 7}, {u"more.mdl"})},
        {u"C:\\art\\more.mdl", AnimationFile({9, 0}, {u"walk.mdl", u"person.mdl"})},     // they name each other
        {u"C:\\art\\bones.mdl", AnimationFile({20}, {}, {}, 2)},
        {u"C:\\art\\foreign.mdl", AnimationFile({21}, {}, {1, 0})},
        {u"C:\\art\\damaged.mdl", {{1, 2, 3}, {}}},
    };
    int asked = 0;
    const auto find = [&](const std::u16string& name)
    {
        ++asked;
        const auto found = files.find(name);
        return found != files.end() ? found->second : ModelAnimationFile();
    };

    MdlBloatedSkeleton skeleton;
    const std::vector<std::u16string> names = {u"bones.mdl",   u"walk.mdl",    u"none.mdl",
                                               u"foreign.mdl", u"damaged.mdl", u"walk.mdl"};
    ASSERT_TRUE(ModelBloatSkeleton(file.Chunk(), References(names), MODEL, find, skeleton));
    EXPECT_EQ(asked, 6);
    EXPECT_EQ(skeleton.animationFiles, (std::vector<std::u16string>{u"walk.mdl", u"more.mdl"}));

    MdlSkeletonContent content;
    ASSERT_EQ(Load(skeleton, content), MDL_LOADED);
    // Id, where it comes from, and the time of its event.
    const std::array<uint32_t, 3> expected[] = {{0, 2, 0}, {7, 0, 55}, {9, 1, 9}};
    ASSERT_EQ(content.sequences.size(), std::size(expected));
    for (size_t i = 0; i < std::size(expected); ++i)
    {
        const MdlSequence& sequence = content.sequences[i];
        EXPECT_EQ(sequence.id, ModelSequenceId{expected[i][0]});
        EXPECT_EQ(sequence.motion, expected[i][1]);
        ASSERT_EQ(sequence.events.size(), 1u);
        EXPECT_NEAR(sequence.events[0].seconds, static_cast<float>(expected[i][2]) * MDL_SECONDS_PER_UNIT, 1e-6f);
    }
}

// A sequence names its events by bytes.
TEST(MdlDecompSkeleton, EventsThatNoByteCanNameAreLeftOut)
{
    std::vector<uint32_t> many;
    for (uint32_t id = 1; id <= 200; ++id)
        many.push_back(id);
    std::vector<uint32_t> more;
    for (uint32_t id = 201; id <= 400; ++id)
        more.push_back(id);
    const auto find = [&](const std::u16string& name) { return AnimationFile(name.back() == u'1' ? many : more); };
    MdlBloatedSkeleton skeleton;
    ASSERT_TRUE(ModelBloatSkeleton(CompactSkeleton().Chunk(), References({u"1", u"2"}), MODEL, find, skeleton));
    MdlSkeletonContent content;
    ASSERT_EQ(Load(skeleton, content), MDL_LOADED);
    ASSERT_EQ(content.sequences.size(), 400u);
    EXPECT_NEAR(content.sequences[253].events[0].seconds, 254 * MDL_SECONDS_PER_UNIT, 1e-6f);
    EXPECT_TRUE(content.sequences[399].events.empty());
}

TEST(MdlDecompSkeleton, NotEveryFileOfAnEndlessListIsLookedFor)
{
    std::vector<std::u16string> names;
    for (char16_t name = 1; name <= 5000; ++name)
        names.push_back({name});
    size_t asked = 0;
    const auto find = [&](const std::u16string&)
    {
        ++asked;
        return ModelAnimationFile();
    };
    MdlBloatedSkeleton skeleton;
    ASSERT_TRUE(ModelBloatSkeleton(CompactSkeleton().Chunk(), References(names), MODEL, find, skeleton));
    EXPECT_GE(asked, size_t{MDL_ANIMATION_FILES_MAX});
    EXPECT_LT(asked, 1000u);
}

TEST(MdlDecompSkeleton, AnimationFilesAreReadOnceWhicheverStreamTheirNamesTell)
{
    std::vector<std::u16string> names;
    for (const uint8_t stream : {0, 2, 5})
    {
        char16_t name[FILE_ID_NAME_SIZE];
        FileIdToName(FileId{420001}, stream, name);
        names.push_back(name);
    }
    std::vector<std::u16string> asked;
    const auto find = [&](const std::u16string& name)
    {
        asked.push_back(name);
        return ModelAnimationFile();
    };
    MdlBloatedSkeleton skeleton;
    ASSERT_TRUE(ModelBloatSkeleton(CompactSkeleton().Chunk(), References({names[2], names[1], names[0]}), MODEL, find,
                                   skeleton));
    EXPECT_EQ(asked, std::vector{names[0]});
}

TEST(MdlDecompSkeleton, AnimationFilesAreOnlySoLongTogether)
{
    const auto find = [](const std::u16string& name)
    {
        constexpr uint32_t SIZE = 10 << 20;
        ModelAnimationFile file = AnimationFile({name.back()});
        Append(file.expanded, BytesOf(uint32_t{MDL_SPARE}, SIZE));
        file.expanded.resize(file.expanded.size() + SIZE);
        return file;
    };
    MdlBloatedSkeleton skeleton;
    ASSERT_TRUE(ModelBloatSkeleton(CompactSkeleton().Chunk(), References({u"1", u"2", u"3", u"4", u"5"}), MODEL, find,
                                   skeleton));
    EXPECT_EQ(skeleton.animationFiles.size(), 3u);
}
