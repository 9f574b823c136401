#include "Fuzz/Fuzz.h"

#include "Fuzz/FuzzScreen.h"
#include "Graphics/Core/GrBuild.h"
#include "Graphics/Core/GrCloth.h"
#include "Graphics/Core/GrGeo.h"
#include "Graphics/Core/GrModel.h"
#include "Graphics/Core/GrTrans.h"

#include <algorithm>
#include <cstring>
#include <vector>

namespace
{
class Input
{
public:
    explicit Input(std::span<const uint8_t> bytes) : m_rest(bytes) {}

    // Zeros behind the end.
    template <typename T>
    std::vector<T> Many(size_t count)
    {
        std::vector<T> values(count);
        const size_t bytes = std::min(count * sizeof(T), m_rest.size());
        if (bytes)
            std::memcpy(values.data(), m_rest.data(), bytes);
        m_rest = m_rest.subspan(bytes);
        return values;
    }
    template <typename T>
    T One()
    {
        return Many<T>(1)[0];
    }
    // A list with its length before it.
    template <typename T>
    std::vector<T> List()
    {
        return Many<T>(One<uint8_t>());
    }

private:
    std::span<const uint8_t> m_rest;
};

HGrGeoset MakeGeoset(Input& in)
{
    const auto format = in.One<uint16_t>();
    const uint32_t vertexCount = in.One<uint8_t>();
    const auto counts = in.List<uint32_t>(), bones = in.List<uint32_t>();
    const auto indices = in.List<uint16_t>();
    constexpr size_t LARGEST_VERTEX = 132;
    const auto vertices = in.Many<uint8_t>(vertexCount * LARGEST_VERTEX);
    return GrGeosetCreateEx(vertexCount, format, vertices.data(), static_cast<uint32_t>(indices.size()), indices.data(),
                            static_cast<uint32_t>(counts.size()), counts.empty() ? nullptr : counts.data(), bones);
}

HGrCloth MakeCloth(Input& in)
{
    GrClothDesc desc;
    desc.texCoordSets = in.One<uint8_t>();
    desc.flags = in.One<uint8_t>();
    desc.pinnedCount = in.One<uint8_t>();
    const auto vertices = in.List<float>();
    const auto indices = in.List<uint16_t>();
    const auto vertexBones = in.List<uint32_t>(), rangeCounts = in.List<uint32_t>(), rangeBones = in.List<uint32_t>();
    desc.vertices = vertices;
    desc.indices = indices;
    desc.vertexBones = vertexBones;
    desc.rangeCounts = rangeCounts;
    desc.rangeBones = rangeBones;
    const HGrCloth cloth = GrClothCreate(desc);
    if (!cloth)
        return nullptr;
    GrClothSetConstraints(cloth, 0, in.List<GrClothConstraint>());
    GrClothSetSkinWeights(cloth, in.List<float>());
    GrClothShape shape = {};
    shape.kind = static_cast<GrClothShapeKind>(in.One<uint8_t>() % 3);
    shape.bone = in.One<uint32_t>();
    shape.point = in.One<Vec3>();
    shape.direction = in.One<Vec3>();
    shape.radius = in.One<float>();
    GrClothAddShape(cloth, shape);
    const auto coarseIndices = in.List<uint16_t>();
    const uint32_t coarseCount = in.One<uint8_t>();
    if (GrClothSetCoarseLevel(cloth, coarseCount, coarseIndices, in.List<GrClothPlace>()))
    {
        GrClothSetConstraints(cloth, 1, in.List<GrClothConstraint>());
        GrClothSetLevel(cloth, 1);
    }
    return cloth;
}

}

// The input describes a geoset or a piece of cloth, as model files do. What is accepted is worn by a model, moved, drawn
// and shot at.
void FuzzOne(std::span<const uint8_t> input)
{
    static FuzzScreen& screen = *new FuzzScreen;
    static const HGrMaterial MATERIAL = GrBuildColorMaterial(0xFFFFFFFF);
    Input in(input);
    const bool isCloth = in.One<uint8_t>() % 2;
    const HGrCloth cloth = isCloth ? MakeCloth(in) : nullptr;
    const HGrGeoset geoset = isCloth ? cloth : MakeGeoset(in);
    if (!geoset)
        return;

    const HGrModel model = GrModelCreate({&geoset, 1}, {&MATERIAL, 1});
    for (uint32_t frame = 0; frame < 4; ++frame)
    {
        GrTransTranslate(GR_TRANS_MODEL, {0, 0, 1});
        GrModelSetTransform(model, 0);
        if (cloth)
            GrClothUpdate(cloth, model, 0, {2, 0.04f, {0, 0, 9.8f}, 1});
        GrModelBindCurrentView(model);
        GrDeviceRenderModels(screen.device, {&model, 1});
        GrDeviceEndFrame(screen.device);
        screen.recorder.Take();
    }
    GrTransLoadIdentity(GR_TRANS_MODEL);
    float distance = 1000;
    GrModelIntersectRay(model, {}, {0, 0, 1}, 0.1f, distance, 0);
    if (!cloth)
    {
        const HGrGeoset twice[] = {geoset, geoset};
        const GrMergePlace places[2] = {{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {}, {}}, {}};
        if (const HGrModel merged = GrModelCreateMerged(twice, MATERIAL, places, 0))
            HandleClose(merged);
    }
    HandleClose(model);
    HandleClose(geoset);
}
