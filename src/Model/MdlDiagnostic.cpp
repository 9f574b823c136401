// Shows those who make content what else is in a model's files, beside the model or in place of its materials.
#include "Base/rtl/Log.h"
#include "Base/rtl/Math.h"
#include "Graphics/Core/GrBuild.h"
#include "Graphics/Core/GrGeo.h"
#include "Graphics/Core/GrMat.h"
#include "Graphics/Core/GrModel.h"
#include "Graphics/Core/GrTex.h"
#include "Graphics/Image/GrImage.h"
#include "Model/MdlMatBuild.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>
#include <numeric>

namespace
{
constexpr uint32_t ID_DIAGNOSTIC = 0xD0000000;
constexpr uint32_t DISC_SIDES = 30;
constexpr uint32_t WHITE = 0xFFFFFFFF;

// What a display is drawn from.
struct Part
{
    Owned<HGrGeoset> geoset;
    uint32_t color = WHITE;     // of the part, where its material takes it
};
using Parts = std::vector<Part>;

// Flat triangles of one colour, or lines.
class MeshMaker
{
public:
    void AddFan(std::span<const Vec3> corners, const Vec3& normal)
    {
        const auto first = static_cast<uint16_t>(m_vertices.size());
        for (const Vec3& corner : corners)
            m_vertices.push_back({corner, normal});
        for (uint16_t i = 1; i + 1u < corners.size(); ++i)
            for (const int corner : {0, +i, i + 1})
                m_indices.push_back(static_cast<uint16_t>(first + corner));
    }
    void AddSquare(const Vec3& a, const Vec3& b, const Vec3& c, const Vec3& d)
    {
        AddFan(std::array{a, b, c, d}, Vec3NormalizeTo(Vec3Cross(b - a, c - a)));
    }
    // A triangle without area: its material draws outlines.
    void AddLine(const Vec3& from, const Vec3& to)
    {
        const auto first = static_cast<uint16_t>(m_vertices.size());
        m_vertices.push_back({from, {0, 0, 1}});
        m_vertices.push_back({to, {0, 0, 1}});
        for (const int corner : {0, 1, 1})
            m_indices.push_back(static_cast<uint16_t>(first + corner));
    }
    bool HasRoom() const { return m_vertices.size() + 8 < UINT16_MAX; }

    // Null for nothing.
    HGrGeoset Make() const
    {
        return m_indices.empty()
                   ? nullptr
                   : GrGeosetCreate(static_cast<uint32_t>(m_vertices.size()), GR_FVF_POSITION | GR_FVF_NORMAL,
                                    m_vertices.data(), static_cast<uint32_t>(m_indices.size()), m_indices.data());
    }

private:
    struct Vertex
    {
        Vec3 position;
        Vec3 normal;
    };
    std::vector<Vertex> m_vertices;
    std::vector<uint16_t> m_indices;
};

// ---- Obstacles ------------------------------------------------------------------------------------------------------------

uint32_t ColorOfObstacle(uint32_t flags)
{
    constexpr uint32_t TRANSLUCENT = 96u << 24;
    if (!flags)
        return 0xFF000000;
    if (flags & MODEL_OBSTACLE_IN_STATE_1)
        return TRANSLUCENT | 0x00FF00;
    if (flags & MODEL_OBSTACLE_IN_STATE_2)
        return TRANSLUCENT | 0x0000FF;
    if (flags == (MODEL_OBSTACLE_LIGHT | MODEL_OBSTACLE_SOLID))
        return TRANSLUCENT | 0xCF6060;
    return TRANSLUCENT | (flags & MODEL_OBSTACLE_LIGHT ? 0xFFFF00u : 0x00FFFFu);
}

// What of a polygon lies inside a plane.
std::vector<Vec3> ModelClipPolygon(const std::vector<Vec3>& polygon, const GrPlane& plane)
{
    std::vector<Vec3> inside;
    for (size_t i = 0; i < polygon.size(); ++i)
    {
        const Vec3 &a = polygon[i], &b = polygon[(i + 1) % polygon.size()];
        const float from = GrPlaneDistance(plane, a), to = GrPlaneDistance(plane, b);
        if (from <= 0)
            inside.push_back(a);
        if ((from < 0 && to > 0) || (from > 0 && to < 0))
            inside.push_back(a + (b - a) * (from / (from - to)));
    }
    return inside;
}

HGrGeoset MakeObstacle(const ModelObstacle& obstacle)
{
    constexpr float FAR = 100000, STEEP = 0.95f, TOLERANCE = 0.01f;
    MeshMaker mesh;
    for (const GrPlane& plane : obstacle.planes)
    {
        const Vec3 normal = {plane.a, plane.b, plane.c};
        if (std::abs(Vec3LengthSquared(normal) - 1) > TOLERANCE)     // nothing in the file says that it is a plane
            continue;
        const Vec3 other = std::abs(normal.z) > STEEP ? Vec3{1, 0, 0} : Vec3{0, 0, -1};
        const Vec3 u = Vec3NormalizeTo(Vec3Cross(other, normal)) * FAR;
        const Vec3 v = Vec3NormalizeTo(Vec3Cross(normal, u)) * FAR;
        const Vec3 centre = normal * -plane.d;
        std::vector<Vec3> polygon = {centre - u - v, centre + u - v, centre + u + v, centre - u + v};
        for (const GrPlane& cut : obstacle.planes)
            if (&cut != &plane)
                polygon = ModelClipPolygon(polygon, cut);
        if (polygon.size() >= 3 && mesh.HasRoom())
            mesh.AddFan(polygon, normal);
    }
    return mesh.Make();
}

Parts MakeObstacles(const FileRef& file)
{
    Parts parts;
    if (const Owned<HFile> data(ModelOpenCollisionData(file)); data)
        for (const ModelObstacle& obstacle : ModelReadObstacleShapes(data.get()))
            if (const HGrGeoset geoset = MakeObstacle(obstacle))
                parts.push_back({Owned<HGrGeoset>(geoset), ColorOfObstacle(obstacle.flags)});
    return parts;
}

// ---- Outlines -------------------------------------------------------------------------------------------------------------

// Calls back for each wall: from a point to the next one of its chain.
template <typename Use>
void ForEachWall(std::span<const ModelOutlinePoint> outline, const Use& use)
{
    for (size_t i = 0; i + 1 < outline.size(); ++i)
        if (!(outline[i].flags & (MODEL_OUTLINE_BREAK | MODEL_OUTLINE_END)))
            use(outline[i].link == 0, outline[i].position, outline[i + 1].position);
}

std::vector<ModelOutlinePoint> ReadOutline(const FileRef& file)
{
    const Owned<HFile> data(ModelOpenCollisionData(file));
    return data ? ModelReadFileInfo(data.get()).outline : std::vector<ModelOutlinePoint>();
}

Parts MakeWalls(const FileRef& file)
{
    constexpr uint32_t RED = 0x60FF0000, GREEN = 0x6000FF00;
    constexpr float HIGH = 100, LOW = 25;
    MeshMaker high, low;
    ForEachWall(ReadOutline(file),
                [&](bool isHigh, const Vec3& a, const Vec3& b)
                {
                    MeshMaker& mesh = isHigh ? high : low;
                    const Vec3 up = {0, 0, isHigh ? -HIGH : -LOW}, down = {0, 0, isHigh ? HIGH : 0};
                    if (mesh.HasRoom())
                        mesh.AddSquare(a + up, b + up, b + down, a + down);
                });
    Parts parts;
    parts.push_back({Owned<HGrGeoset>(high.Make()), RED});
    parts.push_back({Owned<HGrGeoset>(low.Make()), GREEN});
    return parts;
}

Parts MakeOutline(const FileRef& file)
{
    constexpr float HALF_SQUARE = 20, WIDE = 10, NARROW = 5;
    const std::vector<ModelOutlinePoint> outline = ReadOutline(file);
    MeshMaker high, low, breaks;
    ForEachWall(outline,
                [&](bool isHigh, const Vec3& a, const Vec3& b)
                {
                    const Vec3 way = b - a;
                    const float length = std::hypot(way.x, way.y);
                    MeshMaker& mesh = isHigh ? high : low;
                    if (length == 0 || !mesh.HasRoom())
                        return;
                    const Vec3 side = Vec3{-way.y, way.x, 0} * ((isHigh ? WIDE : NARROW) / length);
                    mesh.AddSquare(a + side, b + side, b - side, a - side);
                });
    for (const ModelOutlinePoint& point : outline)
        if (point.flags & MODEL_OUTLINE_BREAK && breaks.HasRoom())
        {
            const auto corner = [&](float x, float y) { return point.position + Vec3{x, y, 0} * HALF_SQUARE; };
            breaks.AddSquare(corner(-1, -1), corner(1, -1), corner(1, 1), corner(-1, 1));
        }
    Parts parts;
    for (const auto& [mesh, color] : {std::pair(&high, 0xFFFF0000), {&low, 0xFF00FF00}, {&breaks, WHITE}})
        parts.push_back({Owned<HGrGeoset>(mesh->Make()), color});
    return parts;
}

// ---- Meshes ---------------------------------------------------------------------------------------------------------------

template <typename Value>
Value ReadAttribute(const MdlGeoset& geoset, uint32_t vertex, GrFvf attribute)
{
    Value value;
    std::memcpy(&value,
                &geoset.vertices[size_t{vertex} * geoset.vertexSize + ModelVertexAttrOffset(geoset.format, attribute)],
                sizeof value);
    return value;
}

// With the bones of the mesh itself.
HGrGeoset MakeLike(const MdlGeoset& from, GrFvf format, const void* vertices, uint32_t vertexCount,
                   std::span<const uint16_t> indices)
{
    return GrGeosetCreateEx(vertexCount, format, vertices, static_cast<uint32_t>(indices.size()), indices.data(),
                            static_cast<uint32_t>(from.rangeCounts.size()), from.rangeCounts.data(), from.bones);
}

// Null when there would be too many lines.
HGrGeoset MakeNormals(const MdlGeoset& geoset)
{
    constexpr float LENGTH = 4;
    constexpr Vec3 WITHOUT = {0, 0, -1};
    struct Vertex
    {
        Vec3 position;
        uint32_t range;
    };
    std::vector<Vertex> vertices;
    std::vector<uint16_t> indices;
    const bool isIndexed = geoset.format & GR_FVF_MATRIX_INDEX;
    if (!(geoset.format & GR_FVF_POSITION) || geoset.vertexCount * 6u > UINT16_MAX)
        return nullptr;
    for (uint32_t i = 0; i < geoset.vertexCount; ++i)
    {
        const auto position = ReadAttribute<Vec3>(geoset, i, GR_FVF_POSITION);
        const uint32_t range = isIndexed ? ReadAttribute<uint32_t>(geoset, i, GR_FVF_MATRIX_INDEX) : 0;
        const auto add = [&](const Vec3& direction)
        {
            const auto first = static_cast<uint16_t>(vertices.size());
            vertices.push_back({position, range});
            vertices.push_back({position + direction * LENGTH, range});
            for (const int corner : {0, 1, 1})
                indices.push_back(static_cast<uint16_t>(first + corner));
        };
        add(geoset.format & GR_FVF_NORMAL ? ReadAttribute<Vec3>(geoset, i, GR_FVF_NORMAL) : WITHOUT);
        for (const GrFvf attribute : {GR_FVF_TANGENT, GR_FVF_BINORMAL})
            if (geoset.format & attribute)
                add(ReadAttribute<Vec3>(geoset, i, attribute));
    }
    return MakeLike(geoset, GR_FVF_POSITION | GR_FVF_MATRIX_INDEX, vertices.data(),
                    static_cast<uint32_t>(vertices.size()), indices);
}

// How many bones each vertex follows: 1 white, 2 red, 3 green, 4 blue.
HGrGeoset MakeSkin(const MdlGeoset& geoset)
{
    struct Vertex
    {
        Vec3 position;
        uint32_t range;
        uint32_t color;
    };
    constexpr uint32_t COLORS[] = {WHITE, WHITE, 0xFFFF0000, 0xFF00FF00, 0xFF0000FF};
    if (!(geoset.format & GR_FVF_POSITION))
        return nullptr;
    std::vector<Vertex> vertices;
    const bool isIndexed = geoset.format & GR_FVF_MATRIX_INDEX;
    for (uint32_t i = 0; i < geoset.vertexCount; ++i)
    {
        const uint32_t range = isIndexed ? ReadAttribute<uint32_t>(geoset, i, GR_FVF_MATRIX_INDEX) : 0;
        const uint32_t bones = range < geoset.rangeCounts.size() ? geoset.rangeCounts[range] : 0;
        vertices.push_back({ReadAttribute<Vec3>(geoset, i, GR_FVF_POSITION), range,
                            COLORS[std::min<size_t>(bones, std::size(COLORS) - 1)]});
    }
    return MakeLike(geoset, GR_FVF_POSITION | GR_FVF_MATRIX_INDEX | GR_FVF_COLOR, vertices.data(), geoset.vertexCount,
                    geoset.indices[0]);
}

// ---- Textures that show their levels ---------------------------------------------------------------------------------------

// The colours of a block's ends, the greater one first.
struct LevelColor
{
    uint16_t high;
    uint16_t low;
};
constexpr LevelColor LEVEL_COLORS[] = {{0xF800, 0xF000}, {0x07E0, 0x07D0}, {0x001F, 0x001E}};

uint32_t ColorLevels(const ImgView& image)
{
    const bool isDxt1 = image.format == IMG_DXT1;
    const size_t blockSize = isDxt1 ? 8 : 16, colorAt = isDxt1 ? 0 : 8;
    ImgSize size = image.size;
    uint32_t level = 1;
    for (; level < image.levelCount; ++level)
    {
        size = {std::max(size.width / 2, 1u), std::max(size.height / 2, 1u)};
        const LevelColor color = LEVEL_COLORS[std::min<size_t>(level, std::size(LEVEL_COLORS)) - 1];
        const size_t blocks = size_t{size.width} * size.height / 16;
        for (size_t i = 0; i < blocks; ++i)
        {
            // The order of the two tells whether the block has clear pixels.
            uint8_t* block = image.levels[level] + i * blockSize + colorAt;
            std::array<uint16_t, 2> ends;
            std::memcpy(ends.data(), block, sizeof ends);
            ends = isDxt1 && ends[0] <= ends[1] ? std::array{color.low, color.high} : std::array{color.high, color.low};
            std::memcpy(block, ends.data(), sizeof ends);
        }
        if (size.width < 2 || size.height < 2)
            return level + 1;
    }
    return level;
}

// Null for what can't show them.
HGrTexture MakeLevelTexture(const std::u16string& name)
{
    ImgView image;
    if (!GrImageLoadFile(name.c_str(), image))
    {
        LogPrint(LOG_FAILURE, "MdlTex: can't load texture '%S'", FileShownName(name.c_str()).Text());
        return nullptr;
    }
    HGrTexture texture = nullptr;
    if (!std::has_single_bit(image.size.width) || !std::has_single_bit(image.size.height))
        LogPrint(LOG_FAILURE, "MdlTex: Invalid texture dimensions for '%S'", FileShownName(name.c_str()).Text());
    else if ((image.format == IMG_DXT1 || image.format == IMG_DXT3 || image.format == IMG_DXT5) &&
             image.size.width >= 4 && image.size.height >= 4)
    {
        image.levelCount = ColorLevels(image);
        texture = GrTextureCreate(image);
    }
    GrImageFree(image.levels);
    return texture;
}

// ---- Complexity ------------------------------------------------------------------------------------------------------------

// From white by green and yellow to red.
uint32_t ColorOfCount(uint32_t count)
{
    const auto argb = [](uint32_t red, uint32_t green, uint32_t blue)
    { return 0xFF000000 | red << 16 | green << 8 | blue; };
    if (count <= 5)
        return argb(255 - 51 * count, 255, 255 - 51 * count);
    if (count <= 10)
        return argb(51 * (count - 5), 255, 0);
    return argb(255, count < 15 ? 255 - 51 * (count - 10) : 0, 0);
}

void ShowComplexity(const MdlInstance& instance)
{
    const MdlGeometryContent& geometry = *instance.geometry->content;
    const size_t count = geometry.geosets.size() + geometry.emitters.size() + geometry.cloth.size() +
                         geometry.lightning.size() + geometry.streaks.size();
    const auto& firstPart = instance.geometry->parts->firstPart;
    for (const uint32_t run : {MDL_RUN_GEOSETS, MDL_RUN_CLOTH})
        for (uint32_t part = firstPart[run]; part < firstPart[run + 1]; ++part)
            GrModelSetPartColor(instance.model.get(), part, ColorOfCount(static_cast<uint32_t>(count)));
}
}

// Made when a display first needs them.
struct MdlGeometryDiagnostics
{
    std::vector<std::optional<Owned<HGrTexture>>> levels;
    std::optional<Parts> obstacles;
    std::optional<Parts> walls;
    std::optional<Parts> outline;
    std::optional<Parts> normals;     // for each geoset; null where there are none
    std::optional<Parts> skin;
};

namespace
{
MdlGeometryDiagnostics& DiagnosticsOf(MdlGeometry& geometry)
{
    if (!geometry.diagnostics)
        geometry.diagnostics = std::make_shared<MdlGeometryDiagnostics>();
    return *geometry.diagnostics;
}

template <typename Make>
const Parts& Get(std::optional<Parts>& parts, const Make& make)
{
    if (!parts)
        parts = make();
    return *parts;
}

class DisplayMaker
{
public:
    explicit DisplayMaker(MdlInstance& instance)
        : m_instance(instance), m_content(*instance.geometry->content), m_file(instance.skeleton->File()),
          m_cache(DiagnosticsOf(*instance.geometry))
    {
    }

    // Null when the model has nothing of the kind.
    HGrModel Make(ModelDiagnosticDisplay kind)
    {
        switch (kind)
        {
        case ModelDiagnosticDisplay::NONE:
            return nullptr;
        case ModelDiagnosticDisplay::OBSTACLES:
            AddObstacles();
            break;
        case ModelDiagnosticDisplay::WALLS:
            AddWalls();
            break;
        case ModelDiagnosticDisplay::WALLS_AND_OBSTACLES:
            AddWalls();
            AddObstacles();
            break;
        case ModelDiagnosticDisplay::OUTLINE:
            AddPlain(Get(m_cache.outline, [&] { return MakeOutline(m_file); }));
            break;
        case ModelDiagnosticDisplay::NORMALS:
            AddMeshes(Get(m_cache.normals, [&] { return MakeAll(MakeNormals); }), LineMaterial());
            break;
        case ModelDiagnosticDisplay::SKIN:
            AddMeshes(Get(m_cache.skin, [&] { return MakeAll(MakeSkin); }), ColorMaterial(WHITE));
            break;
        case ModelDiagnosticDisplay::BODY:
            AddCylinder(MODEL_CYLINDER_BODY);
            break;
        case ModelDiagnosticDisplay::SELECTION:
            AddCylinder(MODEL_CYLINDER_SELECTION);
            break;
        case ModelDiagnosticDisplay::LIGHTS:
            if (!m_content.lights.empty())
                AddDisc({{0, 0}, -5000, 5000, 100, DISC_SIDES}, 0xA8FFFF00, GR_MATERIAL_NO_FOG);
            break;
        case ModelDiagnosticDisplay::MARKERS:
            AddMarkers();
            break;
        }
        return m_geosets.empty() ? nullptr : GrModelCreate(m_geosets, m_materials, {}, m_colors);
    }

private:
    void Add(HGrGeoset geoset, HGrMaterial material, uint32_t color = WHITE)
    {
        if (!geoset)
            return;
        m_geosets.push_back(geoset);
        m_materials.push_back(material);
        m_colors.push_back(color);
    }
    void AddOwned(HGrGeoset geoset, uint32_t argb, uint32_t materialFlags)
    {
        m_heldGeosets.emplace_back(geoset);
        m_heldMaterials.emplace_back(GrBuildColorMaterialEx(argb, materialFlags, 0));
        Add(geoset, m_heldMaterials.back().get());
    }
    HGrMaterial ColorMaterial(uint32_t argb) { return m_heldMaterials.emplace_back(GrBuildColorMaterial(argb)).get(); }
    HGrMaterial LineMaterial()
    {
        const GrMatLayer layer = {ModelMaterialDefaultsGet().white.get(), GR_OP_REPLACE, GR_LAYER_NEW_GROUP, 0, 0};
        // Lines are triangles without an area, which face nobody.
        return m_heldMaterials.emplace_back(GrMaterialCreate({&layer, 1}, GR_MATERIAL_TWO_SIDED)).get();
    }

    void AddPlain(const Parts& parts)
    {
        for (const Part& part : parts)
            Add(part.geoset.get(), ModelMaterialDefaultsGet().plain.get(), part.color);
    }
    void AddObstacles()
    {
        AddPlain(Get(m_cache.obstacles, [&] { return MakeObstacles(m_file); }));
    }
    void AddWalls()
    {
        constexpr uint32_t BLUE = 0x600000FF;
        for (uint32_t mesh = 0; mesh < m_content.collision.size(); ++mesh)
            Add(MdlGetCollisionMesh(*m_instance.geometry, mesh), ModelMaterialDefaultsGet().plain.get(), BLUE);
        AddPlain(Get(m_cache.walls, [&] { return MakeWalls(m_file); }));
    }

    static Parts MakeFor(std::span<const MdlGeoset> geosets, HGrGeoset (*make)(const MdlGeoset&))
    {
        Parts parts;
        for (const MdlGeoset& geoset : geosets)
            parts.push_back({Owned<HGrGeoset>(make(geoset))});
        return parts;
    }
    Parts MakeAll(HGrGeoset (*make)(const MdlGeoset&)) const { return MakeFor(m_content.geosets, make); }

    // In place of the model's own geosets, and like them on its bones.
    void AddMeshes(const Parts& meshes, HGrMaterial material)
    {
        const MdlGeometryParts& parts = *m_instance.geometry->parts;
        for (size_t i = 0; i < meshes.size(); ++i)
        {
            const HGrGeoset geoset = meshes[i].geoset.get();
            Add(geoset ? geoset : parts.geosets[0][i].get(),
                geoset ? material : m_instance.opaqueMaterials->slots[parts.materials[i]].material.get());
        }
        m_instance.Set(MDL_SECOND_FOLLOWS, true);
    }

    void AddCylinder(uint32_t kind)
    {
        const ModelCylinder& body = m_instance.skeleton->content->cylinders[kind];
        AddDisc({{0, 0}, -std::max(body.top, body.bottom), -std::min(body.top, body.bottom), body.radius, DISC_SIDES},
                0x80808080, 0);
    }
    void AddDisc(const GrBuildCylinder& disc, uint32_t argb, uint32_t materialFlags)
    {
        if (disc.radius > 0 && disc.z0 < disc.z1)
            AddOwned(GrBuildDiscGeoset(disc), argb, materialFlags);
    }
    void AddMarkers()
    {
        constexpr float HALF = 5, HEIGHT = 50, DEFAULT_RADIUS = 1080;
        for (const MdlMarker& marker : m_instance.skeleton->content->markers)
        {
            const Vec3 at = {static_cast<float>(marker.position[0]), static_cast<float>(marker.position[1]),
                             static_cast<float>(marker.position[2])};
            AddOwned(GrBuildBoxGeoset(at - Vec3{HALF, HALF, HALF}, at + Vec3{HALF, HALF, HALF}), 0xA80000FF,
                     GR_MATERIAL_NO_FOG | GR_MATERIAL_TWO_SIDED);
            AddDisc({{at.x, at.y}, at.z - HEIGHT, at.z, marker.radius > 0 ? marker.radius : DEFAULT_RADIUS, DISC_SIDES},
                    0x7F00FF00, GR_MATERIAL_NO_FOG | GR_MATERIAL_NO_DEPTH_WRITE);
        }
    }

    MdlInstance& m_instance;
    const MdlGeometryContent& m_content;
    const FileRef m_file;
    MdlGeometryDiagnostics& m_cache;
    std::vector<HGrGeoset> m_geosets;
    std::vector<HGrMaterial> m_materials;
    std::vector<uint32_t> m_colors;
    std::vector<Owned<HGrGeoset>> m_heldGeosets;
    std::vector<Owned<HGrMaterial>> m_heldMaterials;
};
}

HGrTexture MdlGetLevelTexture(MdlGeometry& geometry, uint32_t texture)
{
    const MdlNames names = geometry.content->textureNames;
    if (texture >= names.size())
        return nullptr;
    auto& levels = DiagnosticsOf(geometry).levels;
    levels.resize(names.size());
    if (!levels[texture])
        levels[texture] = Owned<HGrTexture>(MakeLevelTexture(MdlResolveName(names[texture], geometry.File())));
    return *levels[texture] ? levels[texture]->get() : ModelMaterialDefaultsGet().white.get();
}

void ModelSetMaterialDisplay(HModel model, ModelMaterialDisplay display)
{
    MdlInstance* instance = MdlGetInstance(model);
    if (!instance || !instance->Has(MDL_IS_LOADED))
        return;
    const int32_t mode = display == ModelMaterialDisplay::TEXTURE_LEVELS ? MDL_MODE_TEXTURE_LEVELS
                         : display == ModelMaterialDisplay::COMPLEXITY   ? MDL_MODE_COMPLEXITY
                                                                         : std::bit_cast<int32_t>(instance->effects);
    // One that ends gives back the colours, and lets the model fade again.
    instance->Set(MDL_OPAQUE_ONLY, false);
    instance->Set(MDL_DIRTY | MDL_COLOR_DIRTY, true);
    ModelMaterialSetAcquire(*instance, mode, instance->opaqueMaterials, instance->flags);
    instance->materialDisplay = display;
    if (display == ModelMaterialDisplay::COMPLEXITY)
        instance->Set(MDL_OPAQUE_ONLY, true);
    MdlBindMaterials(*instance);
    if (display == ModelMaterialDisplay::COMPLEXITY)
        ShowComplexity(*instance);
    else
        ModelShowEffects(*instance);
}

void ModelSetDiagnosticDisplay(HModel model, ModelDiagnosticDisplay display)
{
    MdlInstance* instance = MdlGetInstance(model);
    if (!instance)
        return;
    instance->diagnosticDisplay = display;
    ModelDiagnosticDisplayRebuild(*instance);
}

void ModelDiagnosticDisplayRebuild(MdlInstance& instance)
{
    if (instance.secondModel)
    {
        instance.secondModel.reset();
        instance.Set(MDL_SECOND_FOLLOWS, false);
    }
    if (instance.diagnosticDisplay == ModelDiagnosticDisplay::NONE || !instance.Has(MDL_IS_LOADED))
        return;
    instance.secondModel.reset(DisplayMaker(instance).Make(instance.diagnosticDisplay));
    if (!instance.secondModel)
        return;
    GrModelSetId(instance.secondModel.get(), IdNumber(instance.skeleton->File().id) | ID_DIAGNOSTIC);
    instance.Set(MDL_DIRTY, true);
}
