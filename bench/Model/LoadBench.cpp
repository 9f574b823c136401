#include "Support/Figure.h"

#include "Base/rtl/Riff.h"
#include "Model/MdlInt.h"

namespace
{
// As large as a person: bones with movements of ten seconds, and a thousand skinned vertices.
constexpr uint32_t BONES = 25;
constexpr uint16_t KEYS = 100;
constexpr uint32_t VERTICES = 1000;
constexpr uint32_t TRIANGLES = 1500;
constexpr uint32_t FORMAT = 0x37;     // with ranges and two sets of texture coordinates

std::vector<uint8_t> MakeSkeleton()
{
    std::vector<uint8_t> chunk;
    ByteWriter out(chunk);
    MdlSkeletonHeader header = {};
    header.version = MDL_VERSION;
    header.sequenceCount = 1;
    header.boneCount = BONES;
    header.lastDepth = 2;
    out.Write(header);
    for (uint32_t bone = 0; bone < BONES; ++bone)
        out.Write(MdlFileBone{{}, bone < 2 ? 0u : 1u});
    for (uint32_t bone = 0; bone < BONES; ++bone)
    {
        out.Write(std::array<uint16_t, 3>{0, KEYS, 0});
        for (MdlTime key = 0; key < KEYS; ++key)
            out.Write(key * MDL_SECOND / 10);
        for (uint32_t key = 0; key < KEYS; ++key)
            out.Write(MdlQuat{});
    }
    out.Write(MdlFileSequence{0, 1, 0, 10 * MDL_SECOND, 0, 0, 0, 0});
    return chunk;
}

std::vector<uint8_t> MakeGeometry()
{
    std::vector<uint8_t> chunk;
    ByteWriter out(chunk);
    MdlGeometryHeader header = {};
    header.version = MDL_VERSION;
    header.materialCount = 1;
    header.stageCount = 1;
    header.geosetCount = 1;
    out.Write(header);
    out.Write(MdlFileMaterial{0, 0, 0, 0, 1});
    for (int i = 0; i < 9; ++i)
        out.U8(0);     // its stage
    out.Write(MdlFileGeoset{0, 0, {3 * TRIANGLES, 2 * TRIANGLES, TRIANGLES}, VERTICES, FORMAT, BONES, BONES, 0});
    for (uint32_t i = 0; i < 6 * TRIANGLES; ++i)
        out.U16(static_cast<uint16_t>(i * 7 % VERTICES));
    for (uint32_t vertex = 0; vertex < VERTICES; ++vertex)
    {
        out.Write(Vec3{1, 2, 3});
        out.U32(vertex * BONES / VERTICES);
        out.Write(std::array<float, 7>{});
    }
    for (uint32_t range = 0; range < BONES; ++range)
        out.U32(1);
    for (uint32_t range = 0; range < BONES; ++range)
        out.U32(range);
    return chunk;
}
}

BENCH(ModelLoad)
{
    const Owned<HRiff> riff(RiffCreate(MDL_FILE_TYPE));
    const auto add = [&riff](uint32_t id, const std::vector<uint8_t>& chunk)
    {
        RiffBeginChunk(riff.get(), id)->Append(std::span(chunk));
        RiffEndChunk(riff.get(), id);
    };
    add(MDL_SKELETON, MakeSkeleton());
    add(MDL_GEOMETRY, MakeGeometry());
    add(MDL_TEXTURES, {1, 0, 0, 0, 'a', 0, 0, 0});
    Array<uint8_t> file;
    RiffSave(riff.get(), file);

    const std::span<const uint8_t> bytes = file;
    const auto load = [bytes]
    {
        MdlSkeleton skeleton(u"person");
        MdlGeometry geometry(u"person");
        Keep(MdlReadFile(bytes, u"person", &skeleton, &geometry));
        return geometry.content->geosets.size() + skeleton.content->sequences.size();
    };
    Require(load() == 2, "the model is whole");
    CompareSpeed("a person's expanded model loaded, against a copy of its bytes", 0.2, load,
                 [bytes] { Keep(std::vector<uint8_t>(bytes.begin(), bytes.end()).data()); });
}
