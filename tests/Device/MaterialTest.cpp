// Materials with shaders of their own: the built-in ones, what is chosen of their techniques, and damaged ones.
#include "Device/Dx9Fixture.h"
#include "Graphics/Device/Dx9/Dx9Chunk.h"
#include "Shader/ShaderInterpreter.h"

#include <cmath>
#include <numbers>
#include <random>

namespace
{
#include "Materials/PostProc.inc"
#include "Materials/Techniques.inc"

constexpr uint32_t MATERIAL = 1, SCENE = 10, BLURRED = 11;

// The chunk with the shaders out of a material's data.
std::vector<uint8_t> ShadersOf(std::span<const uint8_t> material)
{
    for (size_t at = 8; at + 8 <= material.size();)
    {
        uint32_t tag, size;
        std::memcpy(&tag, &material[at], 4);
        std::memcpy(&size, &material[at + 4], 4);
        if (tag == DX9_CHUNK_TAG)
            return {material.begin() + static_cast<ptrdiff_t>(at),
                    material.begin() + static_cast<ptrdiff_t>(at + 8 + size)};
        at += 8 + size;
    }
    return {};
}

using Color = std::array<double, 3>;

template <typename F>
Color Each(F&& f)
{
    return {f(size_t(0)), f(size_t(1)), f(size_t(2))};
}

double Brightness(const Color& c)
{
    return 0.2125 * c[0] + 0.7154 * c[1] + 0.0721 * c[2];
}

Color Mix(const Color& a, const Color& b, double t)
{
    return Each([&](size_t i) { return a[i] + (b[i] - a[i]) * t; });
}
}

class MaterialTest : public Dx9Test
{
protected:
    void SetUp() override
    {
        Dx9Test::SetUp();
        AddTexture(SCENE, 64, 48);
        AddTexture(BLURRED, 16, 12);
        core.textures[SCENE].color = 0xFF4080C0;
        core.textures[BLURRED].color = 0xFF203010;
        core.textureSets[1] = {SCENE, BLURRED};
        core.vertices[1] = {{0, 0, 0, 1, 0, 0, 0, 1, 0, 1, 1, 0}, GR_FVF_POSITION};
        core.geosets[1] = {{0, 1, 2, 2, 1, 3}, 4};
        core.materials[MATERIAL].flags = 0x10;
        for (const auto& [name, value] : {std::pair{"ScreenDimsInv", GrVector4{1 / 64.0f, 1 / 48.0f, 0, 0}},
                                          {"BlurParams", {1 / 64.0f, 1 / 48.0f, 0, 1}},
                                          {"MotionBlur", {0, 1, 0, 0.25f}},
                                          {"BloomAmount", {0.4f, 0.4f, 0.4f, 0.4f}},
                                          {"PostProcSaturation", {0.3f, 0.3f, 0.3f, 0.3f}},
                                          {"PostProcTintColor", {0.9f, 0.5f, 0.2f, 0.6f}},
                                          {"PostProcTintColorComp", {0.1f, 0.5f, 0.8f, 0.6f}},
                                          {"DistortAFT", {0.05f, 3, 1, 0}}})
        {
            core.constantNames.emplace_back(name);
            core.constants.push_back(value);
        }
    }

    void CoverWithTexture()
    {
        core.vertices[1] = {{}, GR_FVF_POSITION | GR_FVF_TEXCOORD0};
        for (const auto& [x, y] : {std::pair{-1.0f, 1.0f}, {1.0f, 1.0f}, {-1.0f, -1.0f}, {1.0f, -1.0f}})
            core.vertices[1].data.insert(core.vertices[1].data.end(), {x, y, 0, 0, 0});
        core.materials[MATERIAL].transforms = {0};
    }

    // What a material shows that covers the screen.
    Color Shown(std::span<const uint8_t> material)
    {
        core.materials[MATERIAL].chunk = ShadersOf(material);
        DdiReleaseResource release = {};
        release.type = GR_ID_MATERIAL;
        release.id = MATERIAL;
        EXPECT_EQ(Send(release), DdiResult::OK);
        EXPECT_EQ(Clear(0xFFFFFF), DdiResult::OK);

        struct
        {
            DdiDrawBatch batch;
            DdiMaterial material;
            DdiTextureSet textures;
            alignas(8) DdiDrawPart part;
        } all = {};
        const auto head = [](auto& packet, DdiOp op)
        {
            packet.op = op;
            packet.size = DdiPacketSize(sizeof packet);
        };
        head(all.batch, DdiOp::DRAW_BATCH);
        head(all.material, DdiOp::MATERIAL);
        head(all.textures, DdiOp::TEXTURE_SET);
        head(all.part, DdiOp::DRAW_GEOSET);
        static_assert(sizeof all.batch % 8 == 0 && sizeof all.material % 8 == 0 && sizeof all.textures % 8 == 0);
        all.batch.totalSize = sizeof all;
        all.material.material = MATERIAL;
        all.material.flags = 0x190;
        all.textures.textureSet = 1;
        all.part.geometry = all.part.vertices = 1;
        all.part.color = 0xFFFFFFFF;
        EXPECT_EQ(Dx9DdiExecute(0, sizeof all, &all), DdiResult::OK);
        EXPECT_EQ(Capture(), DdiResult::OK);
        EXPECT_EQ(s_picture.At(0, 0), s_picture.At(63, 47)) << "the screen is not covered";
        const uint32_t pixel = s_picture.At(30, 20);
        return {(pixel >> 16) / 255.0, (pixel >> 8 & 0xFF) / 255.0, (pixel & 0xFF) / 255.0};
    }
};

TEST_F(MaterialTest, BuiltInPassesComputeTheFinalFrame)
{
    Start();
    const Color scene = {64 / 255.0, 128 / 255.0, 192 / 255.0}, blurred = {32 / 255.0, 48 / 255.0, 16 / 255.0};
    const Color white = {1, 1, 1}, grey = Each([&](size_t) { return Brightness(scene); });
    const Color tint = {0.9, 0.5, 0.2}, faded = Mix(grey, scene, 0.3);
    const auto glow = [&](const Color& c) { return Each([&](size_t i) { return c[i] + 0.8 * blurred[i]; }); };
    const double bright = Brightness(scene) * Brightness(scene);
    const Color tinted = Each(
        [&](size_t i) { return bright * (1 - (1 - faded[i]) * (1 - tint[i])) + (1 - bright) * faded[i] * tint[i]; });

    const struct
    {
        const char* name;
        std::span<const uint8_t> material;
        Color color;
    } passes[] = {
        {"copy", POST_COPY, scene},
        {"downsample", POST_DOWNSAMPLE, Each([&](size_t i) { return scene[i] * Brightness(scene); })},
        {"blur across", POST_BLUR_ACROSS, scene},
        {"blur down", POST_BLUR_DOWN, scene},
        {"motion blur", POST_MOTION_BLUR, Mix(white, scene, 0.25)},
        {"bloom", POST_BLOOM, glow(scene)},
        {"screen", POST_BLOOM_SCREEN, Each([&](size_t i) { return 1 - (1 - scene[i]) * (1 - 0.8 * blurred[i]); })},
        {"saturation", POST_BLOOM_SATURATION, glow(faded)},
        {"tint", POST_BLOOM_TINT, glow(Mix(faded, tinted, 0.6))},
        {"waves", POST_BLOOM_TINT_WAVES, glow(Mix(faded, tinted, 0.6))},
    };
    for (const auto& pass : passes)
    {
        const Color shown = Shown(pass.material);
        for (size_t i = 0; i < 3; ++i)
            EXPECT_NEAR(shown[i], pass.color[i], 1.6 / 255) << pass.name << ", colour " << i;
    }
}

// The waves of the distortion, against the sines that they stand for.
TEST_F(MaterialTest, WavesMoveTheGrid)
{
    const std::vector<uint8_t> bytes = ShadersOf(POST_BLOOM_TINT_WAVES);
    const auto chunk = Dx9ReadTechniques(bytes);
    ASSERT_TRUE(chunk);
    const Dx9StoredProgram& waves = chunk->programs[chunk->techniques[0].passes[0].vertexProgram];
    const ShdProgram program = ShdParse(waves.tokens);
    ASSERT_TRUE(program);
    constexpr double A = 0.05, F = 3 * std::numbers::pi, P = 1.5, ROOT = std::numbers::sqrt2;
    for (int i = 0; i < 40; i += 3)
        for (int k = 0; k < 40; k += 3)
        {
            const double px = i / 39.0, py = k / 39.0, dx = px - 0.5, dy = py - 0.5, d = std::hypot(dx, dy);
            ShaderMachine<double> machine;
            machine.v[0] = {px, py, 0, 1};
            machine.c[1] = {A, F, P, 0};
            machine.Run(program);
            const double ring = A * std::sin(F * d + P);
            const double rising = ROOT * A * std::sin(F * ROOT * (dx + dy) + P);
            const double falling = ROOT * A * std::sin(F * ROOT * (dy - dx) + P);
            const double edge = std::min(10 * std::min(px, 1 - px), 1.0) * std::min(10 * std::min(py, 1 - py), 1.0) / 3;
            EXPECT_NEAR(machine.position[0], 2 * (px + edge * (dx / d * ring + rising - falling)) - 1, 1e-4);
            EXPECT_NEAR(machine.position[1], 1 - 2 * (py + edge * (dy / d * ring + rising + falling)), 1e-4);
        }
}

// Cut, changed or pointing anywhere: a chunk is refused or whole, and whatever is taken can be drawn.
TEST_F(MaterialTest, DamagedShadersDoNoHarm)
{
    Start();
    const std::vector<uint8_t> whole = ShadersOf(POST_BLOOM_TINT_WAVES);
    ASSERT_TRUE(Dx9ReadTechniques(whole));
    for (size_t length = 0; length < whole.size(); ++length)
    {
        std::vector<uint8_t> cut(whole.begin(), whole.begin() + static_cast<ptrdiff_t>(length));
        ASSERT_FALSE(Dx9ReadTechniques(cut)) << "cut to " << length;
        if (length < 8)
            continue;
        const auto size = static_cast<uint32_t>(length - 8);
        std::memcpy(&cut[4], &size, 4);
        ASSERT_FALSE(Dx9ReadTechniques(cut)) << "shortened to " << length;
    }

    std::mt19937 random(1);
    int taken = 0;
    for (int i = 0; i < 3000; ++i)
    {
        std::vector<uint8_t> changed = whole;
        const size_t at = random() % (changed.size() / 4) * 4;
        const uint32_t values[] = {0, 1, 0xFFFFFFFF, 0x7FFFFFFF, 0x80000000, static_cast<uint32_t>(random() % 600)};
        std::memcpy(&changed[at], &values[random() % std::size(values)], 4);
        taken += Dx9ReadTechniques(changed).has_value();
    }
    EXPECT_GT(taken, 100);     // many words are free to change, such as numbers in shaders

    core.materials[MATERIAL].chunk = whole;
    core.materials[MATERIAL].chunk[20] ^= 0xFF;
    DdiPrepareMaterial prepare = {};
    prepare.material = MATERIAL;
    EXPECT_EQ(Send(prepare), DdiResult::FAILED);     // it has no stages to fall back to
}

// Each draws the whole model again, and a file needs only one record for all of them.
TEST(Dx9Techniques, HavePassesForOnlySoManyInstructions)
{
    const std::vector<uint8_t> whole = ShadersOf(POST_BLOOM_TINT_WAVES);
    const auto place = [&](uint32_t tag)
    {
        const auto at = std::ranges::search(whole, std::as_bytes(std::span(&tag, 1)), {}, {},
                                            [](std::byte byte) { return static_cast<uint8_t>(byte); });
        return static_cast<uint32_t>(at.begin() - whole.begin());
    };
    const auto repeated = [&](uint32_t passes)
    {
        constexpr uint32_t PASS_COUNT = 16;
        std::vector<uint8_t> bytes = whole;
        const auto put = [&](uint32_t at, uint32_t value) { std::memcpy(&bytes[at], &value, sizeof value); };
        const uint32_t count = place(DX9_TECHNIQUE_TAG) + PASS_COUNT, pass = place(DX9_PASS_TAG);
        const auto table = static_cast<uint32_t>(bytes.size());
        bytes.resize(table + passes * sizeof(uint32_t));
        put(4, static_cast<uint32_t>(bytes.size() - DX9_CHUNK_HEADER));
        put(count, passes);
        put(count + 4, table - (count + 4));
        for (uint32_t at = table; at < bytes.size(); at += sizeof(uint32_t))
            put(at, pass - at);
        return bytes;
    };
    EXPECT_TRUE(Dx9ReadTechniques(repeated(3)));
    EXPECT_FALSE(Dx9ReadTechniques(repeated(30)));
}

TEST_F(MaterialTest, QualityChoosesTheTechnique)
{
    Start();
    const Color red = {1, 0, 0}, green = {0, 1, 0}, blue = {0, 0, 1}, none = {1, 1, 1};
    const struct
    {
        const char* name;
        std::span<const uint8_t> material;
        Color byQuality[4];
    } cases[] = {
        {"three", HIGH_MEDIUM_LOW, {none, blue, green, red}},
        {"two", HIGH_LOW, {none, blue, blue, red}},
        {"another name", OTHER_NAME, {none, green, green, green}},
    };
    core.vertices[1].data = {-1, 1, 0, 1, 1, 0, -1, -1, 0, 1, -1, 0};
    for (uint32_t quality = 0; quality < 4; ++quality)
    {
        SetBoth(GR_SET_SHADER_QUALITY, quality);
        EXPECT_EQ(Apply(DDI_DIRTY_QUALITY), DdiResult::OK);
        for (const auto& c : cases)
            EXPECT_EQ(Shown(c.material), c.byQuality[quality]) << c.name << ", quality " << quality;
    }
}

TEST_F(MaterialTest, TechniquesNeedTheirShaderVersions)
{
    RecordingRoot::s_caps = [](D3DCAPS9& caps) { caps.PixelShaderVersion = D3DPS_VERSION(1, 4); };
    Start();
    core.vertices[1].data = {-1, 1, 0, 1, 1, 0, -1, -1, 0, 1, -1, 0};
    EXPECT_EQ(Shown(LATER_SHADERS), (Color{0, 0, 1}));
}

// A generated vertex shader behind stored pixel shaders, with the model's texture transform and the part's constants.
TEST_F(MaterialTest, TakesTransformsAndConstantsOfTheModel)
{
    Start();
    CoverWithTexture();
    core.constantNames.emplace_back("TestTint");
    core.constants.push_back({0.25f, 0, 0.125f, 0});
    const Color shown = Shown(MOVED_AND_TINTED);
    EXPECT_NEAR(shown[0], 64 / 255.0 + 0.25, 0.005);
    EXPECT_NEAR(shown[2], 192 / 255.0 + 0.125, 0.005);
}

// A processor that draws says that it can, and takes minutes.
TEST_F(MaterialTest, StoredShadersFilterNoBetterThanTheAdapterShall)
{
    for (const DWORD steps : {16, 1})
    {
        RecordingRoot::s_caps = [=](D3DCAPS9& caps)
        {
            caps.TextureFilterCaps |= D3DPTFILTERCAPS_MINFANISOTROPIC;
            caps.MaxAnisotropy = steps;
        };
        core.banks[core.bank][GR_SET_MATERIAL_MODE] = 1;
        core.materials[MATERIAL].flags = 0;
        Start();
        CoverWithTexture();
        DWORD used = 0;
        RecordingDevice::s_onDraw = [&] { used = RecordingDevice::s_samplerStates[0][D3DSAMP_MINFILTER]; };
        Shown(MOVED_AND_TINTED);
        RecordingDevice::s_onDraw = nullptr;
        EXPECT_EQ(used == D3DTEXF_ANISOTROPIC, steps > 1);
        EXPECT_EQ(Send(DdiDestroyDevice()), DdiResult::OK);
        created = false;
    }
}
