#include "Ui/Frame/FrModel.h"

#include "Base/Error/Check.h"
#include "Graphics/Core/GrBuild.h"
#include "Graphics/Core/GrGeo.h"
#include "Graphics/Core/GrMat.h"
#include "Graphics/Core/GrModel.h"
#include "Graphics/Core/GrTrans.h"
#include "Ui/Frame/FrMesh.h"
#include "Ui/Frame/FrScreen.h"
#include "Ui/Frame/FrTexCache.h"

namespace
{
constexpr uint32_t MODEL_ID = HandleKey("frme"), MODEL_CATEGORY = 6;
constexpr uint32_t TEXTURE_FLAGS = GR_TEX_FULL_DETAIL | GR_TEX_ONE_LEVEL;

FrTextureCache& GetTextures()
{
    static FrTextureCache& cache = *new FrTextureCache(TEXTURE_FLAGS | GR_TEX_RELOADABLE);
    return cache;
}

Owned<HGrMaterial> MakeMaterial(HGrTexture texture, GrLayerOp operation, uint32_t flags)
{
    // What darkens or brightens the picture comes behind the rest.
    const uint32_t sortOrder = operation < GR_OP_MULTIPLY ? GR_SORT_DEFAULT : 12;
    const GrMatLayer layer = {texture, operation, flags, 0, 0};
    return Owned<HGrMaterial>(GrMaterialCreate({&layer, 1}, GR_MATERIAL_OVERLAY, sortOrder));
}

Owned<HGrModel> MakeModel(std::span<const FrMeshVertex> vertices, std::span<const uint16_t> indices,
                          HGrMaterial material)
{
    const Owned<HGrGeoset> geoset(GrGeosetCreate(static_cast<uint32_t>(vertices.size()), FR_MESH_FORMAT,
                                                 vertices.data(), static_cast<uint32_t>(indices.size()),
                                                 indices.data()));
    if (!ED_CHECK(geoset && material))
        return nullptr;
    const HGrGeoset geosets[] = {geoset.get()};
    const HGrMaterial materials[] = {material};
    Owned<HGrModel> model(GrModelCreate(geosets, materials));
    if (!ED_CHECK(model))
        return nullptr;
    GrModelSetId(model.get(), MODEL_ID);
    GrModelSetCategory(model.get(), MODEL_CATEGORY);
    GrTransLoadIdentity(GR_TRANS_MODEL);
    GrModelSetTransform(model.get(), 0);
    return model;
}

// Two triangles for each quad, whose corners lie so far apart in the list of vertices.
template <size_t QUADS>
constexpr std::array<uint16_t, QUADS * 6> MakeIndices(const std::array<uint16_t, QUADS>& corners, uint16_t above)
{
    std::array<uint16_t, QUADS * 6> indices{};
    for (size_t i = 0; i < QUADS; ++i)
    {
        const int a = corners[i], quad[] = {a, a + above, a + 1, a + 1, a + above, a + above + 1};
        for (size_t j = 0; j < 6; ++j)
            indices[i * 6 + j] = static_cast<uint16_t>(quad[j]);
    }
    return indices;
}
constexpr auto QUAD_INDICES = MakeIndices<1>({0}, 2);
constexpr auto OUTLINE_INDICES = MakeIndices<4>({0, 4, 8, 12}, 2);
constexpr auto NINE_SLICE_INDICES = MakeIndices<9>({0, 1, 2, 4, 5, 6, 8, 9, 10}, 4);

// Rows of dots in the colour, where the pattern has a bit.
Owned<HGrTexture> MakePattern(uint32_t argb, uint32_t pattern)
{
    constexpr uint32_t SIDE = static_cast<uint32_t>(FR_OUTLINE_REPEAT);
    uint32_t pixels[SIDE * SIDE];
    for (uint32_t i = 0; i < std::size(pixels); ++i)
        pixels[i] = pattern >> i % SIDE & 1 ? argb : 0;
    auto* level = reinterpret_cast<uint8_t*>(pixels);
    return Owned<HGrTexture>(
        GrTextureCreate({&level, nullptr, IMG_ARGB_8888, {SIDE, SIDE}, 1, nullptr}, TEXTURE_FLAGS));
}

Owned<HGrMaterial> MakeClampedMaterial(FrTexture texture)
{
    texture.flags |= GR_LAYER_CLAMP_U | GR_LAYER_CLAMP_V;
    return FrModelTextureMaterial(texture);
}
}

Owned<HGrModel> FrModelQuad(const Rect& rect, HGrMaterial material, const Rect& texture)
{
    return MakeModel(FrMeshQuad(rect, texture), QUAD_INDICES, material);
}

Owned<HGrModel> FrModelTextureQuad(const Rect& rect, const FrTexture& texture, const ImgRect& texels)
{
    const Owned<HGrMaterial> material = MakeClampedMaterial(texture);
    return FrModelQuad(rect, material.get(),
                       FrMeshToLastPixel(FrMeshTexels(texture.size, texels), rect, FrGetPixelSize()));
}

Owned<HGrModel> FrModelNineSlice(const Rect& rect, const FrTexture& texture, const Rect& borders)
{
    const Owned<HGrMaterial> material = MakeClampedMaterial(texture);
    return MakeModel(FrMeshNineSlice(rect, borders, texture.size, FrGetPixelSize()), NINE_SLICE_INDICES,
                     material.get());
}

Owned<HGrModel> FrModelOutline(const Rect& rect, uint32_t argb, uint32_t pattern)
{
    const Owned<HGrTexture> texture = MakePattern(argb, pattern);
    const Owned<HGrMaterial> material = MakeMaterial(texture.get(), GR_OP_BLEND, GR_LAYER_FADES);
    return MakeModel(FrMeshOutline(rect, FrGetPixelSize()), OUTLINE_INDICES, material.get());
}

Owned<HGrMaterial> FrModelTextureMaterial(const FrTexture& texture)
{
    if (!ED_CHECK(texture.name))
        return nullptr;
    return MakeMaterial(GetTextures().Get(texture.name), texture.operation,
                        texture.flags | (texture.flags & GR_LAYER_OVER_PART_COLOR ? 0 : uint32_t{GR_LAYER_FADES}));
}

// --- Colours ---

namespace
{
struct ColorMaterial
{
    uint32_t argb;
    Owned<HGrMaterial> material;
};

Array<ColorMaterial>& GetColors()
{
    static Array<ColorMaterial>& colors = *new Array<ColorMaterial>;
    return colors;
}
}

HGrMaterial FrModelColorMaterial(uint32_t argb)
{
    constexpr size_t MOST = 64;     // colours that change all the time must not pile up
    Array<ColorMaterial>& colors = GetColors();
    for (const ColorMaterial& color : colors)
        if (color.argb == argb)
            return color.material.get();
    if (colors.Count() == MOST)
        colors.Clear();
    const Owned<HGrTexture> texture(GrBuildColorTextureEx(argb, GR_TEX_ONE_LEVEL));
    return colors.Add(ColorMaterial{argb, MakeMaterial(texture.get(), GR_OP_BLEND, GR_LAYER_FADES)}).material.get();
}

void FrModelForgetColors()
{
    GetColors().Clear();
}

void FrModelFlushTextureCache()
{
    GetTextures().Clear();
}
