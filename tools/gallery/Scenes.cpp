#include "Scene.h"

#include "Base/rtl/File.h"
#include "Base/rtl/Path.h"
#include "Graphics/Core/GrBuild.h"
#include "Graphics/Core/GrCloth.h"
#include "Graphics/Core/GrCloud.h"
#include "Graphics/Core/GrFont.h"
#include "Graphics/Core/GrGeo.h"
#include "Graphics/Core/GrLight.h"
#include "Graphics/Core/GrLightning.h"
#include "Graphics/Core/GrMat.h"
#include "Graphics/Core/GrModel.h"
#include "Graphics/Core/GrStreak.h"
#include "Graphics/Core/GrTex.h"
#include "Graphics/Core/PostProc.h"
#include "Graphics/Shader/ShaderTokens.h"
#include "Text/Const/ConstFont.h"

#include <cmath>
#include <map>
#include <numbers>
#include <span>
#include <string>
#include <vector>

namespace
{
constexpr float PI = std::numbers::pi_v<float>;

// In the world z grows downward.
void LookAtOrigin(const Vec3& eye)
{
    GrTransLoadIdentity(GR_TRANS_PROJECTION);
    GrTransLoadIdentity(GR_TRANS_VIEW);
    GrTransPerspective(GR_TRANS_PROJECTION, 1.0f, 1000);
    GrTransLookAt(GR_TRANS_VIEW, eye, {0, 0, 0}, {0, 0, -1});
}

// The screen from (0, 0) at the lower left to its size in pixels.
void LookAtScreen()
{
    GrTransLoadIdentity(GR_TRANS_PROJECTION);
    GrTransLoadIdentity(GR_TRANS_VIEW);
    GrTransOrtho(GR_TRANS_PROJECTION, {0, 0, 640, 480}, 1000);
}

template <typename Paint>
Owned<HGrTexture> MakeTexture(uint32_t side, Paint&& paint)
{
    std::vector<uint32_t> pixels(side * side);
    for (uint32_t y = 0; y < side; ++y)
        for (uint32_t x = 0; x < side; ++x)
            pixels[y * side + x] = paint(x, y);
    auto* level = reinterpret_cast<uint8_t*>(pixels.data());
    return Owned<HGrTexture>(GrTextureCreate({&level, nullptr, IMG_ARGB_8888, {side, side}, 1, nullptr}));
}

Owned<HGrTexture> MakeChecks()
{
    return MakeTexture(64, [](uint32_t x, uint32_t y) { return (x / 16 + y / 16) % 2 ? 0xFFF0E8D8 : 0xFF907860; });
}

// Bright in the middle, clear at the border.
Owned<HGrTexture> MakeSpot()
{
    return MakeTexture(32,
                       [](uint32_t x, uint32_t y)
                       {
                           const float dx = (float(x) - 15.5f) / 15.5f, dy = (float(y) - 15.5f) / 15.5f;
                           const float strength = std::max(0.0f, 1 - std::sqrt(dx * dx + dy * dy));
                           return uint32_t(strength * 255) << 24 | 0xFFFFFF;
                       });
}

Owned<HGrMaterial> MakeMaterial(const Owned<HGrTexture>& texture, GrLayerOp operation, uint32_t layerFlags = 0,
                                uint32_t flags = 0, uint32_t sortOrder = GR_SORT_DEFAULT)
{
    const GrMatLayer layer = {texture.get(), operation, layerFlags, 0, 0};
    return Owned<HGrMaterial>(GrMaterialCreate({&layer, 1}, flags, sortOrder));
}

// Layers that take the light, or the colours of the vertices where those have some.
constexpr uint32_t COLORED = GR_LAYER_INPUT_MULTIPLIED | GR_LAYER_LIGHT_COLOR | GR_LAYER_LIGHT_ALPHA;

constexpr uint32_t EFFECT = GR_MATERIAL_TWO_SIDED | GR_MATERIAL_NO_DEPTH_WRITE;

Owned<HGrModel> MakeModel(HGrGeoset geoset, const Owned<HGrMaterial>& material)
{
    HGrMaterial materials[] = {material.get()};
    return Owned<HGrModel>(GrModelCreate({&geoset, 1}, materials));
}

void Render(HGrDevice device, std::initializer_list<HGrModel> models)
{
    const std::span<const HGrModel> all(models.begin(), models.size());
    GrModelBindCurrentViewMany(all);
    GrDeviceRenderModels(device, all);
}

// A column whose upper half bends, under a white sun and a red and a blue lamp that go around it.
class Column
{
public:
    Column()
    {
        constexpr uint32_t RINGS = 13, SIDES = 24;
        struct Vertex
        {
            Vec3 position;
            uint32_t range;
            Vec3 normal;
            Vec2 uv;
        };
        std::vector<Vertex> vertices;
        std::vector<uint16_t> indices;
        // The range in the middle follows both bones.
        for (uint32_t ring = 0; ring < RINGS; ++ring)
            for (uint32_t side = 0; side <= SIDES; ++side)
            {
                const float angle = 2 * PI * float(side) / SIDES;
                const Vec3 normal = {std::cos(angle), std::sin(angle), 0};
                const uint32_t range = ring < RINGS / 2 ? 0 : ring == RINGS / 2 ? 1 : 2;
                vertices.push_back({normal * 4 + Vec3{0, 0, 6 - float(ring)},
                                    range,
                                    normal,
                                    {4 * float(side) / SIDES, float(ring) / 6}});
            }
        for (uint32_t ring = 0; ring + 1 < RINGS; ++ring)
            for (uint32_t side = 0; side < SIDES; ++side)
            {
                const uint32_t a = ring * (SIDES + 1) + side, b = a + SIDES + 1;
                for (const uint32_t index : {a, b, a + 1, a + 1, b, b + 1})
                    indices.push_back(static_cast<uint16_t>(index));
            }
        constexpr GrFvf FORMAT = GR_FVF_POSITION | GR_FVF_MATRIX_INDEX | GR_FVF_NORMAL | GR_FVF_TEXCOORD0;
        constexpr uint32_t COUNTS[] = {1, 2, 1}, BONES[] = {0, 0, 1, 1};
        const Owned<HGrGeoset> geoset(GrGeosetCreateEx(static_cast<uint32_t>(vertices.size()), FORMAT, vertices.data(),
                                                       static_cast<uint32_t>(indices.size()), indices.data(), 3, COUNTS,
                                                       BONES));
        m_model = MakeModel(geoset.get(), m_material);
        GrLightSetDirection(m_sun.get(), {0.3f, 1, 0.5f}, false);
        GrLightSetSecondColor(m_sun.get(), 0xFFFFFFFF, 0.2f);
        for (const auto& lamp : {m_red.get(), m_blue.get()})
            GrLightSetRange(lamp, 5, 25);
    }

    // Ready to be drawn, as it stands so many seconds later.
    HGrModel Move(float seconds)
    {
        m_time += seconds;
        LookAtOrigin({0, -30, -12});
        const auto turn = [this](float phase) {
            return Vec3{9 * std::sin(m_time + phase), -9 * std::cos(m_time + phase), -2};
        };
        GrLightSetPosition(m_red.get(), turn(-1.5f), false);
        GrLightSetPosition(m_blue.get(), turn(0.5f), false);
        GrTransLoadIdentity(GR_TRANS_MODEL);
        GrModelSetTransform(m_model.get(), 0);
        GrTransRotate(GR_TRANS_MODEL, {0, 1, 0}, 0.6f * std::sin(2 * m_time));
        GrModelSetTransform(m_model.get(), 1);
        GrModelBindCurrentView(m_model.get());
        return m_model.get();
    }

private:
    Owned<HGrTexture> m_texture = MakeChecks();
    Owned<HGrMaterial> m_material = MakeMaterial(m_texture, GR_OP_REPLACE, GR_LAYER_LIT, GR_MATERIAL_TWO_SIDED);
    Owned<HGrModel> m_model;
    Owned<HGrLight> m_sun{GrLightCreate(GrLightKind::DIRECTIONAL, 0xFFFFFFFF, 0.4f)};
    Owned<HGrLight> m_red{GrLightCreate(GrLightKind::POINT, 0xFFFF4020, 6)};
    Owned<HGrLight> m_blue{GrLightCreate(GrLightKind::POINT, 0xFF2040FF, 6)};
    float m_time = 0;
};

class LitModel : public Scene
{
public:
    void Draw(HGrDevice device, float seconds) override { Render(device, {m_column.Move(seconds)}); }

private:
    Column m_column;
};

// The column with the effects of the final frame over it.
class FinalFrame : public Scene
{
public:
    FinalFrame() { PostProcEnable(); }
    ~FinalFrame() override { PostProcDisable(); }

    void Draw(HGrDevice, float seconds) override
    {
        std::vector<HGrModel> scene = {m_column.Move(seconds)};
        PostProcUpdate(seconds);
        PostProcRender(scene, nullptr, true, 0xFF203040);
    }

private:
    Column m_column;
};

class Glow : public FinalFrame
{
public:
    Glow() { PostProcSetBase(PostProcMode::NORMAL, 1); }
};

class Tint : public FinalFrame
{
public:
    Tint() { PostProcSetBaseTint(0xFFFFC060, 0.8f, 0.2f); }
};

// Sixteen places for squares, each drawn over those before it. The rainbow on them fades to the right.
class Squares : public Scene
{
public:
    void Draw(HGrDevice device, float) override
    {
        LookAtScreen();
        for (const auto& square : m_squares)
            Render(device, {square.get()});
    }

protected:
    void Add(uint32_t place, HGrMaterial material)
    {
        m_materials.emplace_back(material);
        const float x = 20 + 155 * float(place % 4), y = 365 - 115 * float(place / 4);
        m_squares.emplace_back(GrBuildQuadModel({x, y, x + 135, y + 95}, GrBuildTexture::ONCE, 500, material));
        GrTransLoadIdentity(GR_TRANS_MODEL);
        GrModelSetTransform(m_squares.back().get(), 0);
        GrTransLoadIdentity(GR_TRANS_TEXTURE);
        GrModelSetTextureTransform(m_squares.back().get(), 0);
        GrTransLoadIdentity(GR_TRANS_BUMP);
        GrTransScale(GR_TRANS_BUMP, 0.1f);
        GrModelSetBumpTransform(m_squares.back().get(), 0);
    }

    Owned<HGrTexture> m_checks = MakeChecks();
    Owned<HGrTexture> m_rainbow = MakeTexture(64,
                                              [](uint32_t x, uint32_t y)
                                              {
                                                  const auto wave = [y](float phase)
                                                  { return uint32_t(127 + 127 * std::sin(float(y) / 10 + phase)); };
                                                  return (255 - 4 * x) << 24 | wave(0) << 16 | wave(2) << 8 | wave(4);
                                              });

private:
    std::vector<Owned<HGrMaterial>> m_materials;
    std::vector<Owned<HGrModel>> m_squares;
};

// Each operation of a second layer over checks.
class Operations : public Squares
{
public:
    Operations()
    {
        for (uint32_t operation = 0; operation < GR_LAYER_OPS; ++operation)
        {
            const GrMatLayer layers[] = {{m_checks.get()}, {m_rainbow.get(), GrLayerOp{operation}}};
            Add(operation, GrMaterialCreate(layers, GR_MATERIAL_TWO_SIDED));
        }
    }
};

// The same operations with what the screen holds already.
class Blends : public Squares
{
public:
    Blends()
    {
        for (uint32_t operation = 0; operation < GR_LAYER_OPS; ++operation)
            for (const GrMatLayer& layer :
                 {GrMatLayer{m_checks.get()}, GrMatLayer{m_rainbow.get(), GrLayerOp{operation}}})
                Add(operation, GrMaterialCreate({&layer, 1}, GR_MATERIAL_TWO_SIDED));
    }
};

// Materials with programs of their own. Only Direct3D 8 runs these; elsewhere one sees the last texture. The programs of
// the second row also make everything half as high.
class Programs : public Squares
{
public:
    Programs()
    {
        constexpr const char* PIXELS[] = {"mul r0, t0, t1", "lrp r0, t1.a, t1, t0", "mov r0, 1-t0", "add r0, t0, c0"};
        constexpr const char* NAMES[] = {"grHalf", "grViewProjT0", "grViewProjT1", "grViewProjT2", "grViewProjT3"};
        const std::vector<uint32_t> vertices = MakeVertexProgram();
        const Owned<HGrMaterialProgram> lower = MakeProgram(GrProgramKind::VERTEX, vertices, NAMES);
        const GrMatProgramTexture textures[] = {{m_checks.get()}, {m_rainbow.get()}};
        for (uint32_t place = 0; place < 2 * std::size(PIXELS); ++place)
        {
            const std::string code = std::string("ps_1_1\ntex t0\ntex t1\n") + PIXELS[place % std::size(PIXELS)];
            const Owned<HGrMaterialProgram> pixels = MakeProgram(GrProgramKind::PIXEL, ShdAssemble(code).tokens, NAMES);
            const GrMatProgramPass pass = {pixels.get(), place < std::size(PIXELS) ? nullptr : lower.get(), 0,
                                           textures};
            Add(place, GrMaterialCreateFromPrograms({&pass, 1}, GR_MATERIAL_TWO_SIDED));
        }
    }

private:
    static Owned<HGrMaterialProgram> MakeProgram(GrProgramKind kind, const std::vector<uint32_t>& tokens,
                                                 std::span<const char* const> names)
    {
        const auto* bytes = reinterpret_cast<const uint8_t*>(tokens.data());
        return Owned<HGrMaterialProgram>(
            GrMaterialProgramCreate(kind, {bytes, tokens.size() * sizeof(uint32_t)}, names));
    }

    // The place in the world and the texture coordinates come from the device layer.
    static std::vector<uint32_t> MakeVertexProgram()
    {
        constexpr uint32_t OUTPUTS = 0xF001, WORLD_POSITION = 0xF002, USES_R0 = 1;
        std::vector<uint32_t> tokens = ShdAssemble("vs_1_1\nmul r0.y, r0, c0\ndp4 oPos.x, r0, c1\ndp4 oPos.y, r0, c2\n"
                                                   "dp4 oPos.z, r0, c3\ndp4 oPos.w, r0, c4")
                                           .tokens;
        tokens.insert(tokens.begin() + 1, {WORLD_POSITION, USES_R0, ShdDestination(SHD_REG_TEMP, 0)});
        tokens.insert(tokens.end() - 1, {OUTPUTS, USES_R0});
        return tokens;
    }
};

// Each operation that a texture stage can do. From GR_STAGE_NONE on they take the alpha of the stage before, so
// there the checks lie above. In the last one waves move the checks.
class Stages : public Squares
{
public:
    Stages()
    {
        constexpr uint32_t OPERATIONS[] = {GR_OP_REPLACE,
                                           GR_OP_ADD,
                                           GR_OP_ADD_TO_FADED,
                                           GR_OP_SCREEN,
                                           GR_OP_BLEND,
                                           GR_OP_BLEND_PREMULTIPLIED,
                                           GR_OP_MULTIPLY,
                                           GR_OP_MULTIPLY_TWICE,
                                           GR_OP_MULTIPLY_INVERSE,
                                           GR_STAGE_NONE,
                                           GR_STAGE_ADD_BY_ALPHA_BELOW,
                                           GR_STAGE_BLEND_BY_ALPHA_BELOW,
                                           GR_STAGE_BLEND_BY_INVERSE_ALPHA_BELOW};
        constexpr uint32_t TEXTURE = GR_ARG_TEXTURE_COLOR | GR_ARG_TEXTURE_ALPHA;
        uint32_t place = 0;
        const auto add = [&](const GrMatPassStage& below, const GrMatPassStage& above)
        {
            const GrMatPassStage stages[] = {below, above};
            const GrMatPass pass = {0, stages};
            Add(place++, GrMaterialCreateEx({&pass, 1}, GR_MATERIAL_TWO_SIDED));
        };
        for (const uint32_t operation : OPERATIONS)
        {
            const bool isSwapped = operation >= GR_STAGE_NONE;
            add({isSwapped ? m_rainbow.get() : m_checks.get(), TEXTURE},
                {isSwapped ? m_checks.get() : m_rainbow.get(), TEXTURE, operation, GR_STAGE_NONE});
        }
        add({m_waves.get(), TEXTURE, GR_STAGE_BUMP, GR_STAGE_NONE, GR_STAGE_TRANSFORM}, {m_checks.get(), TEXTURE});
    }

private:
    static Owned<HGrTexture> MakeWaves()
    {
        constexpr uint32_t SIDE = 64;
        int8_t slopes[SIDE][SIDE][2];     // along u and v
        for (uint32_t y = 0; y < SIDE; ++y)
            for (uint32_t x = 0; x < SIDE; ++x)
            {
                slopes[y][x][0] = int8_t(127 * std::sin(2 * PI * float(y) / SIDE * 2));
                slopes[y][x][1] = 0;
            }
        auto* level = reinterpret_cast<uint8_t*>(slopes);
        return Owned<HGrTexture>(GrTextureCreate({&level, nullptr, IMG_VU_88, {SIDE, SIDE}, 1, nullptr}));
    }

    Owned<HGrTexture> m_waves = MakeWaves();
};

// At once, since the model ends here.
void DrawLine(HGrDevice device, const Owned<HGrFont>& font, const char16_t* text, float size, Vec2 at,
              uint32_t argb = 0xFFFFFFFF, uint32_t effects = 0)
{
    const Owned<HGrModel> model(GrFontBuildModel(font.get(), text, size, at, {0, 0, 640, 480}, argb, effects));
    if (!model)
        return;
    Render(device, {model.get()});
    GrDeviceFlush(device);
}

class Text : public Scene
{
public:
    void Draw(HGrDevice device, float) override
    {
        struct Line
        {
            const char16_t* text;
            float size;
            uint32_t argb;
            uint32_t effects;
        };
        static constexpr Line LINES[] = {
            {u"The quick brown fox jumps over the lazy dog.", 16, 0xFFFFFFFF, 0},
            {u"Twice as large, in gold", 32, 0xFFFFD060, 0},
            {u"Struck out", 24, 0xFFFF8080, GR_FONT_STRIKE},
            {u"Underlined, and half clear", 24, 0x8080FF80, GR_FONT_UNDERLINE},
            {u"_File  _Edit  __marks", 24, 0xFFFFFFFF, GR_FONT_MARKS},
            {u"Outlined", 24, 0xFFFFFFFF, FNT_EFFECT_OUTLINE},
            {u"With a shadow", 24, 0xFFFFD060, FNT_EFFECT_SHADOW},
            {u"Glowing", 24, 0xFF80FF80, FNT_EFFECT_GLOW},
            {u"Very large", 64, 0xFF80C0FF, 0},
        };
        LookAtScreen();
        float y = 460;
        for (const Line& line : LINES)
        {
            y -= 1.4f * line.size;
            DrawLine(device, m_font, line.text, line.size, {20, y}, line.argb, line.effects);
        }
    }

private:
    Owned<HGrFont> m_font{GrFontCreateDefault()};
};

// The fonts of the archive beside the program, up to a size.
class Fonts : public Scene
{
public:
    Fonts()
    {
        for (uint32_t row = 0; row < FONT_COUNT; ++row)
            if (const ConstFont& font = ConstFontGet(row); font.languageSet == 0 && font.size2 <= LARGEST)
                m_fonts.try_emplace(font.size2, MakeFont(font));
    }

    void Draw(HGrDevice device, float) override
    {
        constexpr uint32_t SMALL = 18;     // in which all lines are shown
        static constexpr const char16_t* LINES[] = {
            u"Zażółć gęślą jaźń. ŁÓDŹ, Śląsk — Drużyna: 12 graczy",
            u"Größe: Übermütige Füchse jäten ÄÖÜ. „Zitat“ 3,5 %",
            u"Où est l’élève naïf ? ÇA, À bientôt, Œuvre « Noël »",
            u"Съешь ещё этих мягких булок, да выпей чаю. ЙЁ",
        };
        LookAtScreen();
        float y = 476;
        for (const auto& [height, font] : m_fonts)
            for (const char16_t* text : std::span(LINES).first(height <= SMALL ? std::size(LINES) : 1))
            {
                const auto size = static_cast<float>(height);
                y -= size + 2;
                DrawLine(device, font, text, size, {8, y});
            }
    }

private:
    static constexpr uint32_t LARGEST = 40;

    static Owned<HGrFont> MakeFont(const ConstFont& font)
    {
        Owned<HGrFont> made(GrFontCreate(true, {128, font.size2}));
        const auto& ranges = ConstFontGetGlyphRanges();
        for (uint32_t i = 0; i < GLYPH_RANGES; ++i)
            if (font.glyphs[i])
                GrFontAddRange(made.get(), ranges[i].first, ranges[i].end, font.glyphs[i]);
        return made;
    }

    Owned<HArchive> m_archive = OpenArchive();
    std::map<uint32_t, Owned<HGrFont>> m_fonts;     // by height
};

// A flag that the wind moves, on its pole.
class Flag : public Scene
{
public:
    Flag()
    {
        constexpr uint32_t COLUMNS = 16, ROWS = 11;
        std::vector<float> vertices;
        std::vector<uint16_t> indices;
        std::vector<GrClothConstraint> constraints;
        const auto at = [](uint32_t column, uint32_t row) { return column * ROWS + row; };
        for (uint32_t column = 0; column < COLUMNS; ++column)
            for (uint32_t row = 0; row < ROWS; ++row)
            {
                vertices.insert(vertices.end(),
                                {float(column) - 8, 0, float(row) - 5, float(column) / 4, float(row) / 4});
                if (column + 1 < COLUMNS)
                    constraints.push_back({at(column, row), at(column + 1, row), 1});
                if (row + 1 < ROWS)
                    constraints.push_back({at(column, row), at(column, row + 1), 1});
                if (column + 1 < COLUMNS && row + 1 < ROWS)
                {
                    constraints.push_back({at(column, row), at(column + 1, row + 1), std::sqrt(2.0f)});
                    for (const uint32_t index : {at(column, row), at(column + 1, row), at(column, row + 1),
                                                 at(column, row + 1), at(column + 1, row), at(column + 1, row + 1)})
                        indices.push_back(static_cast<uint16_t>(index));
                }
            }
        GrClothDesc desc;
        desc.vertices = vertices;
        desc.indices = indices;
        desc.pinnedCount = ROWS;
        desc.flags = GR_CLOTH_TWO_SIDED | GR_CLOTH_UNIT_NORMALS;
        m_cloth.reset(GrClothCreate(desc));
        GrClothSetConstraints(m_cloth.get(), 0, constraints);
        m_model = MakeModel(m_cloth.get(), m_material);
        GrLightSetDirection(m_sun.get(), {0.4f, 1, 0.3f}, false);
        GrTransLoadIdentity(GR_TRANS_MODEL);
        GrModelSetTransform(m_model.get(), 0);
        GrModelSetTransform(m_pole.get(), 0);
    }

    void Draw(HGrDevice device, float seconds) override
    {
        m_time += seconds;
        LookAtOrigin({-6, -24, -3});
        const Vec3 wind = {30, 40 * std::sin(5 * m_time), 6};
        GrClothUpdate(m_cloth.get(), m_model.get(), 0, {8, seconds, wind, 1});
        Render(device, {m_pole.get(), m_model.get()});
    }

private:
    Owned<HGrTexture> m_texture = MakeChecks();
    Owned<HGrMaterial> m_material = MakeMaterial(m_texture, GR_OP_REPLACE, GR_LAYER_LIT);
    Owned<HGrLight> m_sun{GrLightCreate(GrLightKind::DIRECTIONAL, 0xFFFFFFFF, 1)};
    Owned<HGrCloth> m_cloth;
    Owned<HGrModel> m_model;
    Owned<HGrMaterial> m_wood{GrBuildColorMaterial(0xFF604838)};
    Owned<HGrModel> m_pole{GrBuildDiscModel({{-8.2f, 0}, -6, 20, 0.2f, 12}, m_wood.get())};
    float m_time = 0;
};

// A cloud that rises from a place.
class Rising
{
public:
    Rising(const GrCloudDesc& desc, const GrEmitterDesc& emitter, std::span<const GrColorKey> colors,
           const Owned<HGrMaterial>& material)
        : m_cloud(GrCloudCreate(desc)), m_model(MakeModel(m_cloud.get(), material))
    {
        GrCloudAddEmitter(m_cloud.get(), emitter);
        GrCloudSetColors(m_cloud.get(), colors);
        GrTransLoadIdentity(GR_TRANS_MODEL);
        GrModelSetTransform(m_model.get(), 0);
    }
    HGrCloud Cloud() const { return m_cloud.get(); }

    HGrModel Move(float seconds, const Vec3& place)
    {
        const uint32_t emits[] = {1};
        GrTransLoadIdentity(GR_TRANS_MODEL);
        GrTransTranslate(GR_TRANS_MODEL, place);
        GrCloudSetEmitterTransform(m_cloud.get(), 0);
        GrCloudUpdate(m_cloud.get(), seconds, emits);
        return m_model.get();
    }

private:
    Owned<HGrCloud> m_cloud;
    Owned<HGrModel> m_model;
};

// Sparks that rise from a ring, cool and fall, before smoke that spreads.
class Fire : public Scene
{
public:
    Fire()
    {
        const GrSizeKey sizes[] = {{0, 1}, {5, 9}};
        GrCloudSetSizes(m_smoke.Cloud(), sizes);
    }

    void Draw(HGrDevice device, float seconds) override
    {
        LookAtOrigin({0, -28, -6});
        const HGrModel smoke = m_smoke.Move(seconds, {0, 4, 6});
        Render(device, {smoke, m_sparks.Move(seconds, {0, 0, 7})});
    }

private:
    static constexpr uint32_t BEFORE_OTHERS = 10;     // of the translucent parts
    static constexpr GrColorKey GLOWING[] = {{0, 0xFFFFFFC0}, {0.8f, 0xFFFF8020}, {2, 0x00801010}};
    static constexpr GrColorKey FADING[] = {{0, 0x00808890}, {0.8f, 0x78707880}, {5, 0x00505860}};

    Owned<HGrTexture> m_spot = MakeSpot();
    Owned<HGrTexture> m_puff =
        MakeTexture(64,
                    [](uint32_t x, uint32_t y)
                    {
                        // Uneven, so that one can see how each is turned.
                        const float dx = (float(x) - 31.5f) / 31.5f, dy = (float(y) - 31.5f) / 31.5f;
                        const float round = std::max(0.0f, 1 - dx * dx - dy * dy);
                        const float rough = 0.75f + 0.25f * std::sin(7 * dx + 2) * std::sin(9 * dy);
                        return uint32_t(round * rough * 255) << 24 | 0xFFFFFF;
                    });
    Owned<HGrMaterial> m_light = MakeMaterial(m_spot, GR_OP_ADD_BY_ALPHA, COLORED, EFFECT);
    Owned<HGrMaterial> m_dust = MakeMaterial(m_puff, GR_OP_BLEND, COLORED, EFFECT | GR_MATERIAL_SORTED, BEFORE_OTHERS);
    Rising m_sparks{{.acceleration = {0, 0, 6}, .size = 0.8f, .lifetime = {1.5f, 2.5f}},
                    {.kind = GrEmitterKind::RING,
                     .interval = 0.005f,
                     .radius = {2, 3},
                     .velocity = {0, 0, -9},
                     .randomSpeed = {0, 2}},
                    GLOWING,
                    m_light};
    Rising m_smoke{{.lifetime = {4, 5}, .flags = GR_CLOUD_ROTATED},
                   {.interval = 0.04f, .radius = {0, 1.5f}, .velocity = {0.6f, 0, -3}, .randomSpeed = {0, 0.7f}},
                   FADING,
                   m_dust};
};

class Lightning : public Scene
{
public:
    Lightning()
    {
        GrLightningDesc desc;
        desc.lifetime = {0.3f, 0.6f};
        desc.flickerRate = 10;
        desc.segments = 16;
        desc.halfWidth = 0.6f;
        desc.roughness = 0.1f;
        m_lightning.reset(GrLightningCreate(desc));
        GrLightningSource source;
        source.position = {-9, 0, -5};
        source.interval = 0.1f;
        GrLightningAddSource(m_lightning.get(), source);
        for (const float z : {-6.0f, 0.0f, 6.0f})
        {
            GrLightningEnd target;
            target.position = {9, 0, z};
            target.radius = {0, 1};
            GrLightningAddTarget(m_lightning.get(), target);
        }
        const GrColorKey colors[] = {{0, 0xFFFFFFFF}, {0.15f, 0xFFC0D8FF}, {0.6f, 0x004080FF}};
        GrLightningSetColors(m_lightning.get(), colors);
        m_model = MakeModel(m_lightning.get(), m_material);
        GrTransLoadIdentity(GR_TRANS_MODEL);
        GrModelSetTransform(m_model.get(), 0);
    }

    void Draw(HGrDevice device, float seconds) override
    {
        LookAtOrigin({0, -28, 0});
        GrLightningUpdate(m_lightning.get(), seconds, ~0u, ~0u);
        Render(device, {m_model.get()});
    }

private:
    Owned<HGrTexture> m_spot =
        MakeTexture(32,
                    [](uint32_t, uint32_t y)
                    {
                        // A thin white core in a blue glow.
                        const float near = 1 - std::abs(float(y) - 15.5f) / 15.5f;
                        const float core = std::clamp(4 * near - 2.6f, 0.0f, 1.0f);
                        const auto mix = [core](float glow) { return uint32_t(glow + (255 - glow) * core); };
                        return uint32_t(std::max(core, near * near) * 255) << 24 | mix(70) << 16 | mix(130) << 8 | 0xFF;
                    });
    Owned<HGrMaterial> m_material = MakeMaterial(m_spot, GR_OP_ADD_BY_ALPHA, COLORED, EFFECT);
    Owned<HGrLightning> m_lightning;
    Owned<HGrModel> m_model;
};

// What a turning blade leaves behind.
class Streak : public Scene
{
public:
    Streak()
    {
        GrStreakDesc desc;
        desc.duration = 0.8f;
        desc.interval = 0.03f;
        GrStreakAdd(m_streak.get(), desc);
        GrStreakSetColor(m_streak.get(), 0, 0xFF80FFC0);
        m_model = MakeModel(m_streak.get(), m_material);
        GrTransLoadIdentity(GR_TRANS_MODEL);
        GrModelSetTransform(m_model.get(), 0);
    }

    void Draw(HGrDevice device, float seconds) override
    {
        m_time += seconds;
        LookAtOrigin({0, -36, -8});
        const Vec3 blade = {std::sin(4 * m_time), std::cos(4 * m_time) * 0.4f, std::cos(4 * m_time)};
        GrStreakUpdate(m_streak.get(), 0, seconds, {blade * 4, {}, blade * 9, {}});
        GrStreakUpdateBound(m_streak.get());
        Render(device, {m_model.get()});
    }

private:
    // Brightest at the blade's point, with threads along its way.
    Owned<HGrTexture> m_texture = MakeTexture(64,
                                              [](uint32_t, uint32_t y)
                                              {
                                                  const float out = float(y) / 63;
                                                  const float threads = 0.8f + 0.2f * std::sin(40 * out);
                                                  const float edge = std::min(12 * (1 - out), 1.0f);
                                                  return uint32_t(out * edge * threads * 255) << 24 | 0xFFFFFF;
                                              });
    Owned<HGrMaterial> m_material = MakeMaterial(m_texture, GR_OP_ADD_BY_ALPHA, COLORED, EFFECT);
    Owned<HGrStreak> m_streak{GrStreakCreate(0)};
    Owned<HGrModel> m_model;
    float m_time = 0;
};

// Stands for scenes that show what is in the archive.
class NoArchive : public Scene
{
public:
    void Draw(HGrDevice device, float) override
    {
        LookAtScreen();
        DrawLine(device, m_font, u"This is in Ky.dat, which is missing beside this program.", 16, {20, 240});
    }

private:
    Owned<HGrFont> m_font{GrFontCreateDefault()};
};

const SceneEntry s_model("model", MakeScene<LitModel>);
const SceneEntry s_glow("glow", MakeScene<Glow>);
const SceneEntry s_tint("tint", MakeScene<Tint>);
const SceneEntry s_operations("operations", MakeScene<Operations>);
const SceneEntry s_blends("blends", MakeScene<Blends>);
const SceneEntry s_stages("stages", MakeScene<Stages>);
const SceneEntry s_programs("programs", MakeScene<Programs>);
const SceneEntry s_text("text", MakeScene<Text>);
const SceneEntry s_fonts("fonts", MakeSceneOfArchive<Fonts>);
const SceneEntry s_cloth("cloth", MakeScene<Flag>);
const SceneEntry s_cloud("cloud", MakeScene<Fire>);
const SceneEntry s_lightning("lightning", MakeScene<Lightning>);
const SceneEntry s_streak("streak", MakeScene<Streak>);
}

std::unique_ptr<Scene> MakeNoArchive()
{
    return std::make_unique<NoArchive>();
}
