// Draws through packets: what they show, in which order they come, and what the device is told meanwhile.
#include "Device/Dx9Fixture.h"
#include "Graphics/Shader/ShaderTokens.h"

namespace
{
constexpr uint32_t SET = 1, MATERIAL = 2, VIEW = 3, MODEL = 4;
constexpr uint32_t TEXTURE = 10, OTHER_TEXTURE = 11;
constexpr uint32_t FULL = 0x80000;     // lit, in a material's flags

// A stage that shows its texture, and the end of a pass with a blend mode.
constexpr GrMatStage SHOW_TEXTURE = {GR_ARG_TEXTURE_COLOR | GR_ARG_TEXTURE_ALPHA, 0, 0, 0, 0, 0, -1, -1, -1};
constexpr GrMatStage End(int32_t blendMode)
{
    return {0, blendMode, GR_STAGE_END, 0, -1, GR_STAGE_UNUSED, -1, -1, -1};
}

class BatchTest : public Dx9Test
{
protected:
    void SetUp() override
    {
        Dx9Test::SetUp();
        AddTexture(TEXTURE, 4, 4);
        AddTexture(OTHER_TEXTURE, 4, 4);
        core.textures[TEXTURE].color = 0xFF4080C0;
        core.textures[OTHER_TEXTURE].color = 0x80FF0000;
        core.textureSets[SET] = {TEXTURE, OTHER_TEXTURE};
        core.materials[MATERIAL].passes = {{SHOW_TEXTURE, End(0)}};
        AddSquare(1, GR_FVF_TEXCOORD0);
    }

    // Two triangles over the whole picture at half of its depth, more when asked, with the attributes of a format all 1.
    void AddSquare(uint32_t id, GrFvf attributes, size_t triangles = 2)
    {
        const GrFvf format = GR_FVF_POSITION | attributes;
        FakeCore::Vertices& vertices = core.vertices[id];
        vertices = {{}, format};
        for (const auto& [x, y] : {std::pair{-1.0f, 1.0f}, {1.0f, 1.0f}, {-1.0f, -1.0f}, {1.0f, -1.0f}})
        {
            vertices.data.insert(vertices.data.end(), {x, y, 0.5f});
            vertices.data.resize(vertices.data.size() + GrFvfGetSize(format) / 4 - 3, 1.0f);
        }
        core.geosets[id] = {{}, 4};
        for (size_t i = 0; i < triangles; ++i)
            for (const uint16_t index : i % 2 ? std::array<uint16_t, 3>{2, 1, 3} : std::array<uint16_t, 3>{0, 1, 2})
                core.geosets[id].indices.push_back(index);
    }

    template <typename Packet>
    Packet& Add(Packet packet, DdiOp op)
    {
        packet.op = op;
        packet.size = DdiPacketSize(sizeof packet);
        const size_t at = m_words.size();
        m_words.resize(at + packet.size / 8);
        std::memcpy(&m_words[at], &packet, sizeof packet);
        return *reinterpret_cast<Packet*>(&m_words[at]);
    }
    void Use(uint32_t material)
    {
        DdiMaterial packet = {};
        packet.material = material;
        packet.flags = core.materials[material].flags;
        Add(packet, DdiOp::MATERIAL);
        DdiTextureSet textures = {};
        textures.textureSet = SET;
        Add(textures, DdiOp::TEXTURE_SET);
    }
    DdiDrawPart& Draw(uint32_t geoset, uint32_t group = 0)
    {
        DdiDrawPart part = {};
        part.model = MODEL;
        part.geometry = part.vertices = geoset;
        part.view = VIEW;
        part.color = 0xFFFFFFFF;
        part.group = group;
        return Add(part, DdiOp::DRAW_GEOSET);
    }

    // Executes what was added as one batch.
    DdiResult Run()
    {
        std::vector<uint64_t> rest = std::exchange(m_words, {});
        DdiDrawBatch batch = {};
        batch.totalSize = static_cast<uint32_t>(DdiPacketSize(sizeof batch) + rest.size() * 8);
        Add(batch, DdiOp::DRAW_BATCH);
        m_words.insert(m_words.end(), rest.begin(), rest.end());
        const std::vector<uint64_t> all = std::exchange(m_words, {});
        RecordingDevice::Forget();
        return s_execute(0, batch.totalSize, all.data());
    }

    // The colour that a batch of one draw leaves on black.
    uint32_t Shown(uint32_t material, uint32_t geoset = 1, uint32_t background = 0)
    {
        EXPECT_EQ(Clear(background), DdiResult::OK);
        Use(material);
        Draw(geoset);
        EXPECT_EQ(Run(), DdiResult::OK);
        EXPECT_EQ(Capture(), DdiResult::OK);
        return s_picture.pixels.empty() ? ~0u : s_picture.At(20, 20);
    }

    // Each corner follows its own bone: the right ones move to the middle. With a tangent the format needs a declaration.
    void ExpectBonesMoveVertices()
    {
        Start();
        core.bones = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {1, 0, 0, -1}, {0, 1, 0, 0}, {0, 0, 1, 0}};
        for (const GrFvf attributes : {GrFvf(GR_FVF_TEXCOORD0), GR_FVF_TEXCOORD0 | GR_FVF_TANGENT})
        {
            const uint32_t id = 30 + (attributes >> 4 & 1);
            AddSquare(id, GR_FVF_MATRIX_INDEX | attributes);
            const size_t stride = GrFvfGetSize(core.vertices[id].format) / 4;
            for (uint32_t i = 0; i < 4; ++i)
                core.vertices[id].data[i * stride + 3] = std::bit_cast<float>(i % 2);
            Shown(MATERIAL, id);
            EXPECT_EQ(s_picture.At(28, 24), 0x4080C0u);
            EXPECT_EQ(s_picture.At(36, 24), 0u);
        }
    }

private:
    std::vector<uint64_t> m_words;
};

class BatchTest8 : public BatchTest
{
protected:
    void SetUp() override
    {
        s_execute = Dx8DdiExecute;
        BatchTest::SetUp();
    }
    void TearDown() override
    {
        BatchTest::TearDown();
        s_execute = Dx9DdiExecute;
    }

    static uint32_t Caps()
    {
        uint32_t caps = 0;
        DdiEnumerate packet = {};
        packet.caps = &caps;
        EXPECT_EQ(Send(packet), DdiResult::OK);
        return caps;
    }
};
}

TEST_F(BatchTest8, DrawsTheSameThroughDirect3D8)
{
    constexpr uint32_t ONLY_8 = DDI_CAP_DIRECT3D_8, ONLY_9 = DDI_CAP_PIXEL_SHADERS_1_4 | DDI_CAP_PIXEL_SHADERS_2;
    Start();
    EXPECT_EQ(Caps() & (ONLY_8 | ONLY_9), ONLY_8);
    EXPECT_EQ(Shown(MATERIAL), 0x4080C0u);
    core.materials[5].passes = {{SHOW_TEXTURE, End(15)}};
    core.materials[5].chunk = {1, 2, 3};     // shaders for later versions
    EXPECT_EQ(Shown(5, 1, 0xFFFFFF), 0xBF7F3Fu);

    // The other version works beside it, with adapters of its own.
    s_execute = Dx9DdiExecute;
    EXPECT_EQ(Caps() & (ONLY_8 | ONLY_9), ONLY_9);
    s_execute = Dx8DdiExecute;
    EXPECT_EQ(Caps() & (ONLY_8 | ONLY_9), ONLY_8);
    EXPECT_EQ(Shown(MATERIAL), 0x4080C0u);
}

TEST_F(BatchTest8, TheLinesOfAWireframeLieOverTheirSurface)
{
    constexpr float LESS_THAN_A_STEP = 0.4f / 65536;
    constexpr uint32_t RED = 0xFF0000;
    Start();
    GrMatStage other = SHOW_TEXTURE, end = End(0);
    other.texture = 1;
    end.flags = GR_LAYER_NEW_GROUP;
    core.materials[5].passes = {{other, end}};
    AddSquare(2, GR_FVF_TEXCOORD0);
    for (size_t i = 2; i < core.vertices[2].data.size(); i += 5)
        core.vertices[2].data[i] += LESS_THAN_A_STEP;
    EXPECT_EQ(Clear(0), DdiResult::OK);
    Use(MATERIAL);
    Draw(1);
    Use(5);
    Draw(2);
    EXPECT_EQ(Run(), DdiResult::OK);
    EXPECT_EQ(Capture(), DdiResult::OK);
    const auto lines =
        std::ranges::count_if(s_picture.pixels, [](uint32_t pixel) { return (pixel & 0xFFFFFF) == RED; });
    EXPECT_GT(lines, 0);
    EXPECT_LT(lines, static_cast<ptrdiff_t>(s_picture.pixels.size() / 4));
}

TEST_F(BatchTest8, LeavesOutClearTexelsWhereTheMaterialAsks)
{
    Start();
    core.textures[TEXTURE].color = 0x004080C0;
    core.materials[5] = core.materials[MATERIAL];
    core.materials[5].flags = GR_MAT_ALPHA_TEST;
    EXPECT_EQ(Shown(MATERIAL, 1, 0x123456), 0x4080C0u);
    EXPECT_EQ(Shown(5, 1, 0x123456), 0x123456u);
}

// A texture that red darkens, as far as the device does both at once.
TEST_F(BatchTest8, StagesAreCutUntilTheDeviceDoesThem)
{
    constexpr HRESULT TOO_MANY = static_cast<HRESULT>(0x8876081D);
    Start();
    GrMatStage darken = SHOW_TEXTURE;
    darken.texture = 1;
    darken.colorOp = 13;
    for (const uint32_t material : {5u, 6u, 7u})
        core.materials[material].passes = {{SHOW_TEXTURE, darken, End(0)}};
    g_dx9Core.materialGetPass =
        [](uint32_t id, uint32_t pass, uint32_t* counts, GrMatStage* stages, uint32_t* flags, bool* last)
    {
        const auto& all = FakeCore::It().materials.at(id).passes.at(pass);
        counts[pass] = std::min(counts[pass], static_cast<uint32_t>(all.size()));
        std::copy_n(all.begin(), counts[pass], stages);
        stages[counts[pass] - 1] = all.back();
        *flags = 0;
        *last = true;
        return true;
    };
    EXPECT_EQ(Shown(5), 0x400000u);
    GfxFailNext(GfxCall::VALIDATE_DEVICE, TOO_MANY);
    EXPECT_EQ(Shown(6), 0x4080C0u);
    GfxFailNext(GfxCall::VALIDATE_DEVICE, D3DERR_DRIVERINTERNALERROR);
    EXPECT_EQ(Shown(7), 0u);
}

namespace
{
// The tokens of a program, with more of them before its end.
std::vector<uint32_t> Assemble(const char* text, std::initializer_list<uint32_t> last = {})
{
    ShdAssembly code = ShdAssemble(text);
    EXPECT_EQ(code.error, "");
    code.tokens.insert(code.tokens.end() - 1, last);
    return {code.tokens.begin(), code.tokens.end()};
}
}

TEST_F(BatchTest8, RunsTheProgramsThatMaterialsBring)
{
    Start();
    GrMatStage end = End(0);
    end.program = 1;
    end.program2 = 2;
    core.materials[5].passes = {{SHOW_TEXTURE, end}};
    core.constants = {{1, 0.5f, 0, 1}};
    core.constantNames = {"tint"};
    FakeCore::Program pixels = {Assemble("ps_1_1\ntex t0\nmul r1, t0, c1\nmul r0, r1, c2"),
                                {"a", "b", "c", "d", "e", "f", "g", "h", "i", "tint", "grOne"}};
    for (uint32_t& token : pixels.tokens)
        if (token >> 28 == (ShdRegister(SHD_REG_CONST, 0) >> 28))
            token += 8;     // beyond the registers that there are
    // The square is moved by the rows of a matrix; its coordinates, its place in the world and the fog are the layer's.
    const uint32_t place = ShdDestination(SHD_REG_TEMP, 1), fog = ShdDestination(SHD_REG_RASTER, SHD_RASTER_FOG);
    FakeCore::Program vertices = {{D3DVS_VERSION(1, 1), DX9_GAP_WORLD_POSITION, 0x3, place},
                                  {"grViewProjT3", "grViewProjT1", "grViewProjT0", "unused", "grViewProjT2"}};
    const std::vector<uint32_t> rest = Assemble("vs_1_1\ndp4 oPos.x, r1, c2\ndp4 oPos.y, r1, c1\n"
                                                "dp4 oPos.z, r1, c4\ndp4 oPos.w, r1, c0",
                                                {DX9_GAP_OUTPUTS, 0x3, DX9_GAP_FOG, 0x3, fog});
    vertices.tokens.insert(vertices.tokens.end(), rest.begin() + 1, rest.end());
    core.programs = {{1, pixels}, {2, vertices}};
    EXPECT_EQ(Shown(5), 0x404000u);

    // What is damaged isn't drawn; nothing else happens.
    const uint32_t constant = ShdSource(SHD_REG_CONST, 11), r0 = ShdDestination(SHD_REG_TEMP, 0);
    const std::vector<uint32_t> damaged[] = {
        {},
        Assemble("ps_1_2\ntex t0\nmov r0, t0"),
        Assemble("ps_1_1\ntex t0\nmov r0, t0", {SHD_MOV, r0, constant}),
        Assemble("ps_1_1\ntex t0\nmov r0, t0", {DX9_GAP_FOG, 0, r0}),
        Assemble("ps_1_1\ntex t0\nmov r0, t0", {0x1234, r0}),
        {D3DPS_VERSION(1, 1), SHD_TEX, r0},
        {D3DPS_VERSION(1, 1), SHD_DEF, ShdDestination(SHD_REG_CONST, 0), SHD_END},
    };
    uint32_t material = 6;
    for (const std::vector<uint32_t>& tokens : damaged)
    {
        core.programs[1].tokens = tokens;
        core.materials[material] = core.materials[5];
        EXPECT_EQ(Shown(material), 0u) << "material " << material;
        ++material;
    }
    core.programs[1] = pixels;
    const std::vector<uint32_t> gaps[] = {{D3DVS_VERSION(1, 1), DX9_GAP_WORLD_NORMAL, 0, SHD_END},
                                          {D3DVS_VERSION(1, 1), DX9_GAP_OUTPUTS, 0xFFFFFFFF, SHD_END},
                                          {D3DVS_VERSION(1, 1), DX9_GAP_WORLD_POSITION, 0, 0, SHD_END}};
    for (const std::vector<uint32_t>& tokens : gaps)
    {
        core.programs[2].tokens = tokens;
        core.materials[material] = core.materials[5];
        EXPECT_EQ(Shown(material), 0u) << "material " << material;
        ++material;
    }
}

TEST_F(BatchTest, ShowsWhatTheStagesCompute)
{
    Start();
    EXPECT_EQ(Shown(MATERIAL), 0x4080C0u);

    // Half-clear red over white, then a texture that darkens what is there.
    GrMatStage other = SHOW_TEXTURE;
    other.texture = 1;
    core.materials[5].passes = {{other, End(7)}};
    EXPECT_EQ(Shown(5, 1, 0xFFFFFF), 0xFF7F7Fu);
    core.materials[6].passes = {{SHOW_TEXTURE, End(15)}};
    EXPECT_EQ(Shown(6, 1, 0xFFFFFF), 0xBF7F3Fu);

    // The vertices' colour darkens the texture.
    AddSquare(2, GR_FVF_COLOR | GR_FVF_TEXCOORD0);
    for (size_t i = 3; i < core.vertices[2].data.size(); i += 6)
        core.vertices[2].data[i] = std::bit_cast<float>(0xFF00FF80u);
    GrMatStage tinted = SHOW_TEXTURE;
    tinted.args |= GR_ARG_COMBINE_COLOR_B;
    tinted.colorOp = 13;
    core.materials[7].passes = {{tinted, End(0)}};
    EXPECT_EQ(Shown(7, 2), 0x008060u);

    // Stages that the device can't do make no pass, and nothing is drawn.
    GrMatStage impossible = SHOW_TEXTURE;
    impossible.colorOp = 1;
    core.materials[8].passes = {{impossible, End(0)}};
    EXPECT_EQ(Shown(8), 0u);
    DdiPrepareMaterial prepare = {};
    prepare.material = 8;
    EXPECT_EQ(Send(prepare), DdiResult::FAILED);
    prepare.material = 7;
    EXPECT_EQ(Send(prepare), DdiResult::OK);
}

// Software drawing blurs texts that are filtered so.
TEST_F(BatchTest, OnlyTheWorldIsFilteredAsWellAsTheAdapterCan)
{
    RecordingRoot::s_caps = [](D3DCAPS9& caps)     // of a graphics card
    {
        caps.TextureFilterCaps |= D3DPTFILTERCAPS_MINFANISOTROPIC;
        caps.MaxAnisotropy = 16;
    };
    core.banks[core.bank][GR_SET_MATERIAL_MODE] = 1;
    core.materials[5] = core.materials[MATERIAL];
    core.materials[5].flags |= GR_MAT_NO_DEPTH_TEST;
    Start();
    for (const auto& [material, filter] : {std::pair{MATERIAL, D3DTEXF_ANISOTROPIC}, {5u, D3DTEXF_LINEAR}})
    {
        DWORD used = 0;
        RecordingDevice::s_onDraw = [&] { used = RecordingDevice::s_samplerStates[0][D3DSAMP_MINFILTER]; };
        Shown(material);
        EXPECT_EQ(used, DWORD(filter)) << material;
    }
    RecordingDevice::s_onDraw = nullptr;
}

// Texels without alpha weigh most here.
TEST_F(BatchTest, AddsClearTexelsWhole)
{
    AddTexture(12, 4, 4);
    core.textures[12].color = 0x000080C0;
    core.textureSets[SET] = {12};
    core.materials[MATERIAL].passes = {{SHOW_TEXTURE, End(12)}};
    Start();
    EXPECT_EQ(Shown(MATERIAL, 1, 0x400000), 0x4080C0u);
}

TEST_F(BatchTest, DrawsNothingWithoutAShader)
{
    Start();
    GfxFailNext(GfxCall::CREATE_VERTEX_SHADER, D3DERR_INVALIDCALL, 100);
    EXPECT_EQ(Shown(MATERIAL, 1, 0x123456), 0x123456u);
    EXPECT_TRUE(RecordingDevice::s_draws.empty());
    GfxFailNothing();
}

// One material counts its surfaces without showing them; another one shows only where there are some.
TEST_F(BatchTest, MasksWhatIsNotCounted)
{
    Start();
    core.materials[20] = core.materials[21] = core.materials[MATERIAL];
    core.materials[20].flags = GR_MAT_STENCIL_ADD;
    core.materials[21].flags = GR_MAT_STENCIL_DRAW;
    AddSquare(3, GR_FVF_TEXCOORD0);
    std::vector<float>& left = core.vertices[3].data;
    for (size_t i = 0; i < left.size(); i += left.size() / 4)
        left[i] = std::min(left[i], 0.0f);

    Clear(0);
    Use(20);
    Draw(3);
    Use(21);
    Draw(1);
    EXPECT_EQ(Run(), DdiResult::OK);
    EXPECT_EQ(Capture(), DdiResult::OK);
    EXPECT_EQ(s_picture.At(10, 24), 0x4080C0u);
    EXPECT_EQ(s_picture.At(50, 24), 0u);
}

TEST_F(BatchTest, LightsAddUp)
{
    Start();
    AddSquare(2, GR_FVF_NORMAL);
    for (size_t i = 3; i < core.vertices[2].data.size(); i += 6)
        std::fill_n(&core.vertices[2].data[i], 3, 0.0f), core.vertices[2].data[i + 2] = -1;
    GrMatStage plain = SHOW_TEXTURE;
    plain.args = GR_ARG_COLOR_B | GR_ARG_ALPHA_B;
    plain.texture = -1;
    core.materials[5].passes = {{plain, End(0)}};
    core.materials[5].flags = FULL;
    // Ten suns that shine straight on the square, each a bit red; only seven do, but all give their second colour.
    for (uint32_t slot = 0; slot < 10; ++slot)
    {
        DdiLight light = {};
        light.slot = slot;
        light.position[2] = 1;
        light.color[2] = 0.1f;
        light.color2[0] = 0.05f;
        EXPECT_EQ(Send(light), DdiResult::OK);
    }
    // A lamp that never ends is bright, not undefined.
    DdiLight lamp = {};
    lamp.slot = 12;
    lamp.kind = DdiLightKind::POINT;
    lamp.color[1] = 1;
    lamp.position[2] = -2;
    lamp.rangeEnd = std::numeric_limits<float>::infinity();
    EXPECT_EQ(Send(lamp), DdiResult::OK);

    for (const auto& [mask, color] : {std::pair{0x3FFu, 0xB30080u}, {0x1001u, 0x1AFF0Du}, {0u, 0u}})
    {
        EXPECT_EQ(Clear(0x123456), DdiResult::OK);
        Use(5);
        Draw(2).lights = mask;
        EXPECT_EQ(Run(), DdiResult::OK);
        EXPECT_EQ(Capture(), DdiResult::OK);
        EXPECT_EQ(s_picture.At(20, 20), color) << "mask " << mask;
    }
}

// Draws of one group are put together by vertex format, at most three of them; groups keep their order.
TEST_F(BatchTest, KeepsFormatsTogetherWithinGroups)
{
    Start();
    const GrFvf formats[] = {0, GR_FVF_COLOR, GR_FVF_NORMAL, GR_FVF_TEXCOORD0};
    for (uint32_t i = 0; i < 6; ++i)
        AddSquare(20 + i, formats[std::array{0, 1, 0, 2, 3, 0}[i]], i + 1);
    Use(MATERIAL);
    for (uint32_t i = 0; i < 6; ++i)
        Draw(20 + i);
    EXPECT_EQ(Run(), DdiResult::OK);
    EXPECT_EQ(RecordingDevice::s_draws, (std::vector<UINT>{1, 3, 6, 2, 4, 5}));

    Use(MATERIAL);
    for (uint32_t i = 0; i < 6; ++i)
        Draw(20 + i, i < 2);
    EXPECT_EQ(Run(), DdiResult::OK);
    EXPECT_EQ(RecordingDevice::s_draws, (std::vector<UINT>{1, 2, 3, 6, 4, 5}));
}

TEST_F(BatchTest, DrawsARunOfPartsPassAfterPass)
{
    Start();
    core.materials[5].passes = {{SHOW_TEXTURE, End(0)}, {SHOW_TEXTURE, End(3)}};
    AddSquare(2, GR_FVF_TEXCOORD0, 1);
    EXPECT_EQ(Clear(0), DdiResult::OK);
    Use(5);
    Draw(1);
    Draw(2);
    EXPECT_EQ(Run(), DdiResult::OK);
    EXPECT_EQ(RecordingDevice::s_draws, (std::vector<UINT>{2, 1, 2, 1}));
    EXPECT_EQ(RecordingDevice::s_states[D3DRS_ZFUNC], static_cast<DWORD>(D3DCMP_EQUAL));
    EXPECT_EQ(Capture(), DdiResult::OK);
    EXPECT_EQ(s_picture.At(60, 44), 0x80FFFFu);     // lower right, where only the square is: twice its texture
}

// A stage that bends the coordinates of the next one gets its matrix from the model; other materials don't keep it.
TEST_F(BatchTest, BumpMatricesComeFromTheModel)
{
    Start();
    GrMatStage bump = SHOW_TEXTURE;
    bump.colorOp = 23;
    bump.alphaOp = GR_STAGE_NONE;
    bump.flags = GR_STAGE_TRANSFORM | GR_STAGE_HAS_BUMP;
    bump.texTransform = 0;
    GrMatStage bent = SHOW_TEXTURE;
    bent.texture = 1;
    core.materials[5].passes = {{bump, bent, End(0)}};
    core.bumps[0] = {0.5f, -0.25f, 0, 1};
    const auto held = []
    {
        std::array<float, 4> matrix;
        for (size_t i = 0; i < 4; ++i)
            matrix[i] = std::bit_cast<float>(RecordingDevice::s_stageStates[0][D3DTSS_BUMPENVMAT00 + i]);
        return matrix;
    };
    Use(5);
    Draw(1);
    // The batch leaves the device with its defaults, so the last draw must be caught on its way.
    std::array<float, 4> drawn = {};
    RecordingDevice::s_onDraw = [&] { drawn = held(); };
    EXPECT_EQ(Run(), DdiResult::OK);
    RecordingDevice::s_onDraw = nullptr;
    EXPECT_EQ(drawn, (std::array<float, 4>{0.5f, -0.25f, 0, 1}));
    EXPECT_EQ(held(), (std::array<float, 4>{}));
}

TEST_F(BatchTest, BonesMoveVertices)
{
    ExpectBonesMoveVertices();
}
TEST_F(BatchTest8, BonesMoveVertices)
{
    ExpectBonesMoveVertices();
}

// Nothing is sent that the device holds already, in a frame that mixes materials, formats and passes.
TEST_F(BatchTest, SendsOnlyWhatChanges)
{
    Start();
    AddSquare(2, GR_FVF_COLOR | GR_FVF_TEXCOORD0);
    AddSquare(3, GR_FVF_NORMAL | GR_FVF_TANGENT | GR_FVF_BINORMAL | GR_FVF_TEXCOORD0);
    GrMatStage tinted = SHOW_TEXTURE;
    tinted.args |= GR_ARG_COMBINE_COLOR_B;
    tinted.colorOp = 13;
    tinted.flags = 0x80;
    core.materials[5].passes = {{SHOW_TEXTURE, tinted, End(0)}, {SHOW_TEXTURE, End(7)}};
    core.materials[6].passes = {{tinted, End(3)}};
    core.materials[6].flags = FULL;
    DdiFog fog = {};
    fog.color = 0x808080;
    fog.end = 100;
    EXPECT_EQ(Send(fog), DdiResult::OK);

    // In the first frame vertices get what later materials need of them.
    std::vector<std::string> calls[4];
    for (auto& frame : calls)
    {
        EXPECT_EQ(Clear(0), DdiResult::OK);
        for (const uint32_t material : {5u, 6u, 5u, MATERIAL})
        {
            Use(material);
            for (const uint32_t geoset : {1u, 2u, 3u, 1u})
                Draw(geoset);
        }
        EXPECT_EQ(Run(), DdiResult::OK);
        frame = RecordingDevice::s_calls;
        EXPECT_EQ(RecordingDevice::s_redundant, std::vector<std::string>());
        EXPECT_EQ(Present(), DdiResult::OK);
    }
    EXPECT_EQ(calls[2], calls[3]);
}

// Whatever the driver refuses in the middle of a batch, the frames after it are right again.
TEST_F(BatchTest, SurvivesLossWhileDrawing)
{
    Start();
    for (const auto& [call, attributes] : {std::pair{GfxCall::DRAW, GrFvf(GR_FVF_NORMAL)},
                                           {GfxCall::CREATE_VERTEX_SHADER, GrFvf(GR_FVF_COLOR)},
                                           {GfxCall::SET_TEXTURE, GrFvf(GR_FVF_NORMAL | GR_FVF_COLOR)},
                                           {GfxCall::LOCK_BUFFER, GrFvf(GR_FVF_TANGENT)}})
    {
        SCOPED_TRACE(static_cast<int>(call));
        AddSquare(2, attributes);     // a new format needs a new shader
        DdiReleaseResource release = {};
        release.type = GR_ID_VERTICES;
        release.id = 2;
        EXPECT_EQ(Send(release), DdiResult::OK);
        GfxFailNext(call, D3DERR_DEVICELOST);
        EXPECT_EQ(Clear(0), DdiResult::OK);
        Use(MATERIAL);
        Draw(2);
        Draw(1);
        EXPECT_EQ(Run(), DdiResult::OK);
        GfxFailNothing();
        for (int i = 0; i < 3; ++i)
            Present();
        EXPECT_EQ(Shown(MATERIAL), 0x4080C0u);
        EXPECT_EQ(Present(), DdiResult::OK);
    }
}
