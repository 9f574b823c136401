#include "Graphics/Core/GrBuild.h"

#include "Base/rtl/Math.h"
#include "Graphics/Core/GrGeo.h"
#include "Graphics/Core/GrMat.h"
#include "Graphics/Core/GrModelInt.h"
#include "Graphics/Core/GrTexCube.h"
#include "Graphics/Image/ImgDxt.h"

#include <cmath>
#include <limits>

namespace
{
constexpr GrFvf SHAPE_FORMAT = GR_FVF_POSITION | GR_FVF_NORMAL | GR_FVF_TEXCOORD0;
constexpr float ONE_BY_PI = 0.31830987f;
constexpr uint32_t LEAST_SEGMENTS = 3;
constexpr uint32_t MOST_SEGMENTS = 16382;     // the cylinder's vertices fit 16-bit indices

struct Vertex
{
    Vec3 position;
    Vec3 normal;
    Vec2 uv;
};
static_assert(sizeof(Vertex) == GrFvfGetSize(SHAPE_FORMAT));

constexpr Vec3 MINUS_Z = {0, 0, -1};
constexpr Vec3 PLUS_Z = {0, 0, 1};

struct Shape
{
    Array<Vertex> vertices;
    Array<uint16_t> indices;

    void Triangle(size_t a, size_t b, size_t c)
    {
        for (const size_t index : {a, b, c})
            indices.Add(static_cast<uint16_t>(index));
    }
    HGrGeoset Finish() const
    {
        return GrGeosetCreate(static_cast<uint32_t>(vertices.Count()), SHAPE_FORMAT, vertices.Data(),
                              static_cast<uint32_t>(indices.Count()), indices.Data());
    }
};

// Closes the geoset: the model has a reference of its own.
HGrModel ModelOf(HGrGeoset geoset, HGrMaterial material)
{
    if (!geoset)
        return nullptr;
    HGrModel model = GrModelCreate({&geoset, 1}, {&material, 1});
    HandleClose(geoset);
    return model;
}

bool AreSegments(uint32_t segments)
{
    return ED_CHECK(segments >= LEAST_SEGMENTS && segments <= MOST_SEGMENTS);
}

Vec2 Around(uint32_t k, uint32_t segments)
{
    const float angle = static_cast<float>(k) * (GR_FULL_TURN / static_cast<float>(segments));
    return {std::cos(angle), std::sin(angle)};
}
}

HGrGeoset GrBuildBoxGeoset(const Vec3& min, const Vec3& max)
{
    if (!ED_CHECK(max.x >= min.x && max.y >= min.y && max.z >= min.z))
        return nullptr;
    // Corners and sides in the order in which the texture runs around them.
    const Vec2 around[4] = {{min.x, min.y}, {max.x, min.y}, {max.x, max.y}, {min.x, max.y}};
    constexpr Vec3 SIDE_NORMALS[4] = {{0, -1, 0}, {1, 0, 0}, {0, 1, 0}, {-1, 0, 0}};
    constexpr float BOTTOM_V = 0.25f, TOP_V = 0.75f;
    const Vec3 centre = (min + max) / 2;

    Shape box;
    const auto addCap = [&](float z, const Vec3& normal, float centreV, float rimV)
    {
        box.vertices.Append({{centre.x, centre.y, z}, normal, {0, centreV}});
        for (size_t i = 0; i < 4; ++i)
            box.vertices.Append({{around[i].x, around[i].y, z}, normal, {0.25f * static_cast<float>(i), rimV}});
    };
    addCap(min.z, MINUS_Z, 0, BOTTOM_V);
    addCap(max.z, PLUS_Z, 1, TOP_V);
    for (size_t i = 0; i < 4; ++i)
    {
        const Vec2 from = around[i], to = around[(i + 1) % 4];
        const float u = 0.25f * static_cast<float>(i);
        box.vertices.Append({{from.x, from.y, min.z}, SIDE_NORMALS[i], {u, BOTTOM_V}});
        box.vertices.Append({{to.x, to.y, min.z}, SIDE_NORMALS[i], {u + 0.25f, BOTTOM_V}});
        box.vertices.Append({{from.x, from.y, max.z}, SIDE_NORMALS[i], {u, TOP_V}});
        box.vertices.Append({{to.x, to.y, max.z}, SIDE_NORMALS[i], {u + 0.25f, TOP_V}});
    }

    for (size_t i = 0; i < 4; ++i)
        box.Triangle(0, (i + 1) % 4 + 1, i + 1);
    for (size_t i = 0; i < 4; ++i)
        box.Triangle(5, i + 6, (i + 1) % 4 + 6);
    for (size_t s = 10; s < box.vertices.Count(); s += 4)
    {
        box.Triangle(s, s + 1, s + 2);
        box.Triangle(s + 2, s + 1, s + 3);
    }
    return box.Finish();
}

HGrGeoset GrBuildDiscGeoset(const GrBuildCylinder& disc)
{
    const uint32_t n = disc.segments;
    if (!AreSegments(n))
        return nullptr;
    const float slant = std::atan2(std::fabs(disc.z1 - disc.z0) / 2, disc.radius) * ONE_BY_PI;
    const float topV = 0.5f + slant, bottomV = 0.5f - slant;
    const auto rim = [&](uint32_t k, float z) -> Vec3
    {
        const Vec2 at = disc.centre + Around(k, n) * disc.radius;
        return {at.x, at.y, z};
    };
    const auto along = [n](uint32_t k) { return static_cast<float>(k) / static_cast<float>(n); };

    Shape shape;
    const auto addCap = [&](float z, const Vec3& normal, float centreV, float rimV)
    {
        shape.vertices.Append({{disc.centre.x, disc.centre.y, z}, normal, {0.5f, centreV}});
        for (uint32_t k = 0; k <= n; ++k)
            shape.vertices.Append({rim(k, z), normal, {along(k), rimV}});
    };
    addCap(disc.z1, PLUS_Z, 1, topV);
    addCap(disc.z0, MINUS_Z, 0, bottomV);
    for (uint32_t k = 0; k <= n; ++k)
    {
        const Vec2 direction = Around(k, n);
        const Vec3 normal = {direction.x, direction.y, 0};
        shape.vertices.Append({rim(k, disc.z1), normal, {along(k), topV}});
        shape.vertices.Append({rim(k, disc.z0), normal, {along(k), bottomV}});
    }

    const uint32_t bottom = n + 2, sides = 2 * n + 4;
    for (uint32_t k = 0; k < n; ++k)
        shape.Triangle(0, k + 1, k + 2);
    for (uint32_t k = 0; k < n; ++k)
        shape.Triangle(bottom, bottom + k + 2, bottom + k + 1);
    for (uint32_t top = sides; top < sides + 2 * n; top += 2)
    {
        shape.Triangle(top, top + 1, top + 2);
        shape.Triangle(top + 2, top + 1, top + 3);
    }
    return shape.Finish();
}

HGrModel GrBuildDiscModel(const GrBuildCylinder& disc, HGrMaterial material)
{
    return ModelOf(GrBuildDiscGeoset(disc), material);
}

HGrModel GrBuildFlatDiscModel(const Vec3& centre, uint32_t segments, float radius, GrBuildTexture texture,
                              HGrMaterial material)
{
    if (!AreSegments(segments))
        return nullptr;
    const bool isOnce = texture == GrBuildTexture::ONCE;
    Shape disc;
    disc.vertices.Append({centre, MINUS_Z, isOnce ? Vec2{0.5f, 0.5f} : Vec2{}});
    for (uint32_t k = 0; k < segments; ++k)
    {
        const Vec2 at = Around(k, segments);
        disc.vertices.Append(
            {centre + Vec3{at.x, at.y, 0} * radius, MINUS_Z, isOnce ? Vec2{(1 + at.x) / 2, (1 - at.y) / 2} : at});
        disc.Triangle(0, (k + 1) % segments + 1, k + 1);
    }
    return ModelOf(disc.Finish(), material);
}

HGrGeoset GrBuildQuadGeoset(const Rect& rect, GrBuildTexture texture, float z)
{
    constexpr Vec2 AROUND_CENTRE[4] = {{-1, -1}, {-1, 1}, {1, -1}, {1, 1}};
    constexpr Vec2 ONCE[4] = {{0, 1}, {0, 0}, {1, 1}, {1, 0}};
    const Vec2* uv = texture == GrBuildTexture::ONCE ? ONCE : AROUND_CENTRE;
    Shape quad;
    quad.vertices = {{{rect.x0, rect.y0, z}, MINUS_Z, uv[0]},
                     {{rect.x0, rect.y1, z}, MINUS_Z, uv[1]},
                     {{rect.x1, rect.y0, z}, MINUS_Z, uv[2]},
                     {{rect.x1, rect.y1, z}, MINUS_Z, uv[3]}};
    quad.indices = {0, 1, 2, 2, 1, 3};
    return quad.Finish();
}

HGrModel GrBuildQuadModel(const Rect& rect, GrBuildTexture texture, float z, HGrMaterial material)
{
    return ModelOf(GrBuildQuadGeoset(rect, texture, z), material);
}

// --- Plain colours ---

namespace
{
constexpr ImgSize COLOR_SIZE = {4, 4};
constexpr uint32_t COLOR_LEVELS = 3;
constexpr uint32_t OPAQUE = 255;

// One block of a colour, which serves as each level of an image.
class ColorImage
{
public:
    explicit ColorImage(uint32_t argb)
    {
        const uint32_t alpha = argb >> 24;
        if (alpha == 0)
            std::fill(std::begin(m_block), std::end(m_block), uint8_t{0xFF});     // transparent in DXT1
        else if (alpha == OPAQUE)
            Write(0, ImgDxtSolidBlock(argb, true));
        else
        {
            format = IMG_DXT5;
            Write(0, ImgDxtUniformAlphaBlock(alpha));
            Write(8, ImgDxtSolidBlock(argb, false));
        }
        std::fill_n(levels, COLOR_LEVELS, &m_block[0]);
    }
    ColorImage(const ColorImage&) = delete;
    ColorImage& operator=(const ColorImage&) = delete;

    ImgPixelFormat format = IMG_DXT1;
    uint8_t* levels[COLOR_LEVELS];

private:
    template <typename Part>
    void Write(size_t at, const Part& part)
    {
        static_assert(sizeof part == 8);
        std::memcpy(m_block + at, &part, sizeof part);
    }

    uint8_t m_block[16];
};
}

HGrTexture GrBuildColorTextureEx(uint32_t argb, uint32_t textureFlags)
{
    ColorImage image(argb);
    ImgView view;
    view.levels = image.levels;
    view.format = image.format;
    view.size = COLOR_SIZE;
    view.levelCount = COLOR_LEVELS;
    return GrTextureCreate(view, textureFlags);
}

HGrTexture GrBuildColorTexture(uint32_t argb)
{
    return GrBuildColorTextureEx(argb, 0);
}

HGrTextureCube GrBuildColorTextureCube(uint32_t argb, uint32_t textureFlags)
{
    ColorImage image(argb);
    uint8_t** faces[IMG_CUBE_FACES];
    std::fill_n(faces, IMG_CUBE_FACES, &image.levels[0]);
    return GrTextureCubeCreate({faces, image.format, COLOR_SIZE, COLOR_LEVELS}, textureFlags);
}

HGrMaterial GrBuildColorMaterialEx(uint32_t argb, uint32_t materialFlags, uint32_t textureFlags)
{
    GrMatLayer layer;
    layer.texture = GrBuildColorTextureEx(argb, textureFlags);
    if (!layer.texture)
        return nullptr;
    layer.operation = argb >> 24 == OPAQUE ? GR_OP_REPLACE : GR_OP_BLEND;
    HGrMaterial material = GrMaterialCreate({&layer, 1}, materialFlags);
    HandleClose(layer.texture);
    return material;
}

HGrMaterial GrBuildColorMaterial(uint32_t argb)
{
    return GrBuildColorMaterialEx(argb, 0, 0);
}

GrModelsCylinder GrBoundModelsCylinder(std::span<const HGrModel> models, const Vec2& axis)
{
    constexpr float INFINITE = std::numeric_limits<float>::infinity();
    GrModelsCylinder cylinder = {0, INFINITE, -INFINITE};
    for (HGrModel handle : models)
    {
        GrModel* model = GrIdFromHandle(GR_ID_MODEL, handle);
        if (!model)
            continue;
        for (const GrSphere& sphere : GrModelGetSpheres(*model))
        {
            if (sphere.radius == 0)
                continue;
            const float squared = Vec2LengthSquared(Vec2{sphere.centre.x, sphere.centre.y} - axis);
            const float distance = squared > 0 ? MathFastSqrt(squared) : 0;
            cylinder.radius = std::max(cylinder.radius, distance + sphere.radius);
            cylinder.z0 = std::min(cylinder.z0, sphere.centre.z - sphere.radius);
            cylinder.z1 = std::max(cylinder.z1, sphere.centre.z + sphere.radius);
        }
    }
    return cylinder;
}
