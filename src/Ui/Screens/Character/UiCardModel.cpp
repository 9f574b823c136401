#include "Ui/Screens/Character/UiCardModel.h"

#include "Graphics/Core/GrGeo.h"
#include "Graphics/Core/GrLight.h"
#include "Graphics/Core/GrMat.h"
#include "Graphics/Core/GrModel.h"
#include "Graphics/Core/GrTex.h"
#include "Graphics/Core/GrTrans.h"
#include "Ui/ArtNames.h"

#include <array>
#include <cmath>
#include <numbers>

namespace
{
constexpr float PICTURE_DEPTH = -0.005f, RING_DEPTH = -0.015f;
constexpr uint32_t FLAGS = GR_MATERIAL_TWO_SIDED | GR_MATERIAL_NO_FOG;

// --- The slab ---

constexpr float RADIUS = 0.034f;     // of its corners
constexpr float NOMINAL = 0.4f;      // the size of card for which its texture is drawn
constexpr uint32_t ARC = 5;          // points of each corner

struct BodyVertex
{
    Vec3 position;     // from the middle of its corner
    uint32_t corner;
    Vec3 normal;
    Vec2 texture;
};
constexpr GrFvf BODY_FORMAT = GR_FVF_POSITION | GR_FVF_MATRIX_INDEX | GR_FVF_NORMAL | GR_FVF_TEXCOORD0;
static_assert(sizeof(BodyVertex) == 36);

// From the middle of the front, which lies toward the viewer, around the edge to the back.
struct Ring
{
    float radius;     // of the corners
    float depth;
    float outward, forward;     // where its normals point
};
constexpr Ring RINGS[] = {
    {0, 0, 0, 1},
    {RADIUS * 0.55f, 0, 0, 1},
    {RADIUS * 0.62f, -0.006f, 0.5f, 0.87f},
    {RADIUS * 0.86f, -0.006f, 0.5f, 0.87f},
    {RADIUS, 0.002f, 1, 0},
    {RADIUS, 0.016f, 1, 0},
    {0, 0.016f, 0, -1},
};
constexpr uint32_t LOOP = 4 * ARC;

constexpr Vec2 CORNERS[] = {{-1, 1}, {1, 1}, {1, -1}, {-1, -1}};     // around the card

std::vector<BodyVertex> MakeBodyVertices()
{
    std::vector<BodyVertex> vertices;
    for (const Ring& ring : RINGS)
        for (uint32_t corner = 0; corner < 4; ++corner)
            for (uint32_t i = 0; i < ARC; ++i)
            {
                // Clockwise, from the left end of the upper left corner on.
                const float angle = std::numbers::pi_v<float> *
                                    (1 - 0.5f * (static_cast<float>(corner) + static_cast<float>(i) / (ARC - 1)));
                const Vec2 way = {std::cos(angle), std::sin(angle)};
                const Vec2 at = way * ring.radius, middle = CORNERS[corner] * (NOMINAL / 2 - RADIUS);
                vertices.push_back({{at.x, at.y, ring.depth},
                                    corner,
                                    {way.x * ring.outward, way.y * ring.outward, -ring.forward},
                                    {0.5f + (middle.x + at.x) / NOMINAL, 0.5f - (middle.y + at.y) / NOMINAL}});
            }
    return vertices;
}

std::vector<uint16_t> MakeBodyIndices()
{
    std::vector<uint16_t> indices;
    const auto add = [&](std::initializer_list<uint32_t> corners)
    {
        for (const uint32_t corner : corners)
            indices.push_back(static_cast<uint16_t>(corner));
    };
    for (uint32_t ring = 0; ring + 1 < std::size(RINGS); ++ring)
        for (uint32_t i = 0; i < LOOP; ++i)
        {
            const uint32_t a = ring * LOOP + i, b = ring * LOOP + (i + 1) % LOOP;
            add({a, b, a + LOOP, a + LOOP, b, b + LOOP});
        }
    const uint32_t last = (std::size(RINGS) - 1) * LOOP;
    for (const uint32_t first : {0u, last})
        add({first, first + ARC, first + 2 * ARC, first, first + 2 * ARC, first + 3 * ARC});
    return indices;
}

// Brighter toward its middle: it shines where the slab mirrors the viewer.
Owned<HGrTexture> MakeGlow()
{
    constexpr uint32_t SIDE = 32;
    constexpr float MOST = 70;
    std::array<uint32_t, SIDE * SIDE> pixels;
    for (uint32_t i = 0; i < pixels.size(); ++i)
    {
        const float x = 2 * static_cast<float>(i % SIDE) / SIDE - 1, y = 2 * static_cast<float>(i / SIDE) / SIDE - 1;
        const float near = std::max(1 - std::sqrt(x * x + y * y), 0.0f);
        pixels[i] = 0xFF000000 | static_cast<uint32_t>(MOST * near * near) * 0x10101;
    }
    auto* level = reinterpret_cast<uint8_t*>(pixels.data());
    return Owned<HGrTexture>(
        GrTextureCreate({&level, nullptr, IMG_ARGB_8888, {SIDE, SIDE}, 1, nullptr}, GR_TEX_FULL_DETAIL));
}

Owned<HGrModel> MakeBodyModel()
{
    constexpr int32_t MIRRORED = -3;     // coordinates that the device makes
    const std::vector<BodyVertex> vertices = MakeBodyVertices();
    const std::vector<uint16_t> indices = MakeBodyIndices();
    constexpr uint32_t COUNTS[] = {1, 1, 1, 1}, BONES[] = {0, 1, 2, 3};
    const Owned<HGrGeoset> geoset(GrGeosetCreateEx(static_cast<uint32_t>(vertices.size()), BODY_FORMAT, vertices.data(),
                                                   static_cast<uint32_t>(indices.size()), indices.data(), 4, COUNTS,
                                                   BONES));
    const Owned<HGrTexture> texture(GrTextureLoad(ART_CARD_BODY.name, GR_TEX_FULL_DETAIL)), glow = MakeGlow();
    const GrMatLayer layers[] = {
        {texture.get(), GR_OP_REPLACE, GR_LAYER_LIT},
        {glow.get(), GR_OP_ADD, GR_LAYER_TRANSFORM, MIRRORED, 0},
    };
    const Owned<HGrMaterial> material(GrMaterialCreate(layers, FLAGS));
    const HGrGeoset geosets[] = {geoset.get()};
    const HGrMaterial materials[] = {material.get()};
    return Owned<HGrModel>(GrModelCreate(geosets, materials));
}

// --- Flat parts ---

struct FlatVertex
{
    Vec3 position;
    Vec2 texture;
};
constexpr GrFvf FLAT_FORMAT = GR_FVF_POSITION | GR_FVF_TEXCOORD0;
static_assert(sizeof(FlatVertex) == 20);

Owned<HGrGeoset> MakeFlat(std::span<const FlatVertex> vertices, std::span<const uint16_t> indices)
{
    return Owned<HGrGeoset>(GrGeosetCreate(static_cast<uint32_t>(vertices.size()), FLAT_FORMAT, vertices.data(),
                                           static_cast<uint32_t>(indices.size()), indices.data()));
}

// A frame around the face, with one row of its texture from the outer edge in.
Owned<HGrGeoset> MakeRingRow(const Rect& face, float outerRow, float innerRow)
{
    constexpr uint16_t INDICES[] = {0, 1, 6, 0, 6, 5, 6, 1, 2, 6, 2, 7, 8, 7, 2, 8, 2, 3, 4, 9, 8, 4, 8, 3};
    std::vector<FlatVertex> vertices;
    for (const auto& [inset, row] : {std::pair{0.0f, outerRow}, std::pair{UI_CARD_RING_WIDTH, innerRow}})
    {
        const Rect r = {face.x0 + inset, face.y0 + inset, face.x1 - inset, face.y1 - inset};
        const Vec2 corners[] = {{r.x0, r.y1}, {r.x1, r.y1}, {r.x1, r.y0}, {r.x0, r.y0}, {r.x0, r.y1}};
        for (size_t i = 0; i < std::size(corners); ++i)
            vertices.push_back({{corners[i].x, corners[i].y, RING_DEPTH}, {static_cast<float>(i) / 4, row}});
    }
    return MakeFlat(vertices, INDICES);
}
}

UiCardParts::UiCardParts() : m_body(MakeBodyModel()), m_zone(GrLightZoneCreate(GR_ZONE_EXCLUSIVE))
{
    constexpr uint32_t SUN = 0xFFF2DCB0, SHADE = 0xFF6A7C98;
    m_lights.emplace_back(GrLightCreateInZone(m_zone.get(), GrLightKind::DIRECTIONAL, SUN, 1));
    GrLightSetDirection(m_lights[0].get(), {0.35f, -0.75f, 0.56f}, false);
    GrLightSetSecondColor(m_lights[0].get(), SHADE, 0.6f);
}

Owned<HGrModel> UiCardParts::MakeBody() const
{
    return Owned<HGrModel>(GrModelClone(m_body.get()));
}

void UiCardPlaceBody(HGrModel body, FrArea size)
{
    for (uint32_t corner = 0; corner < std::size(CORNERS); ++corner)
    {
        GrTransPush(GR_TRANS_MODEL);
        GrTransTranslate(GR_TRANS_MODEL, {CORNERS[corner].x * (size.width / 2 - RADIUS),
                                          CORNERS[corner].y * (size.height / 2 - RADIUS), 0});
        GrModelSetTransform(body, corner);
        GrTransPop(GR_TRANS_MODEL);
    }
    GrTransLoadIdentity(GR_TRANS_TEXTURE);
    GrTransTranslate(GR_TRANS_TEXTURE, {0.5f, 0.5f, 0});
    GrTransScaleXyz(GR_TRANS_TEXTURE, {0.5f, -0.5f, 1});
    GrModelSetTextureTransform(body, 0);
}

Owned<HGrMaterial> UiCardMakeMaterial(HGrTexture texture)
{
    const GrMatLayer layer = {texture, GR_OP_REPLACE, GR_LAYER_CLAMP_U | GR_LAYER_CLAMP_V};
    return Owned<HGrMaterial>(GrMaterialCreate({&layer, 1}, FLAGS));
}

Owned<HGrModel> UiCardMakePicture(const Rect& face, const Rect& texture, HGrMaterial material)
{
    constexpr uint16_t INDICES[] = {0, 1, 2, 2, 1, 3};
    const FlatVertex vertices[] = {
        {{face.x0, face.y0, PICTURE_DEPTH}, {texture.x0, texture.y1}},
        {{face.x0, face.y1, PICTURE_DEPTH}, {texture.x0, texture.y0}},
        {{face.x1, face.y0, PICTURE_DEPTH}, {texture.x1, texture.y1}},
        {{face.x1, face.y1, PICTURE_DEPTH}, {texture.x1, texture.y0}},
    };
    const Owned<HGrGeoset> geoset = MakeFlat(vertices, INDICES);
    const HGrGeoset geosets[] = {geoset.get()};
    const HGrMaterial materials[] = {material};
    return Owned<HGrModel>(GrModelCreate(geosets, materials));
}

Owned<HGrModel> UiCardMakeRing(const Rect& face)
{
    constexpr uint32_t LATE = 15;     // over the picture
    const Owned<HGrTexture> texture(GrTextureLoad(ART_MARQUEE.name, GR_TEX_ONE_LEVEL));
    const GrMatLayer still = {texture.get(), GR_OP_BLEND, GR_LAYER_CLAMP_V},
                     moving = {texture.get(), GR_OP_BLEND, GR_LAYER_CLAMP_V | GR_LAYER_TRANSFORM, 0, 0};
    const Owned<HGrMaterial> stillMaterial(GrMaterialCreate({&still, 1}, FLAGS, LATE)),
        movingMaterial(GrMaterialCreate({&moving, 1}, FLAGS, LATE));
    const Owned<HGrGeoset> stillRow = MakeRingRow(face, 0.5f, 1), movingRow = MakeRingRow(face, 0, 0.5f);
    const HGrGeoset geosets[] = {stillRow.get(), movingRow.get()};
    const HGrMaterial materials[] = {stillMaterial.get(), movingMaterial.get()};
    return Owned<HGrModel>(GrModelCreate(geosets, materials));
}
