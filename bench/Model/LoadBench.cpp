#include "Model/PersonFile.h"
#include "Support/Figure.h"

namespace
{
// As large as a person: bones with movements of ten seconds, and a thousand skinned vertices.
constexpr uint32_t BONES = 25;
constexpr uint16_t KEYS = 100;
constexpr uint32_t VERTICES = 1000;
constexpr uint32_t TRIANGLES = 1500;
constexpr uint32_t FORMAT = 0x37;     // with ranges, normals and two sets of texture coordinates
constexpr uint32_t OTHER_FLOATS = 7;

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
}

BENCH(ModelLoad)
{
    const MdlFileGeoset geoset = {0, 0, {3 * TRIANGLES, 2 * TRIANGLES, TRIANGLES}, VERTICES, FORMAT, BONES, BONES, 0};
    const Array<uint8_t> file = MakePersonFile(MakeSkeleton(), MakeGeometry(geoset, OTHER_FLOATS));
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
