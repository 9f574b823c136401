// States, shaders and constants on a device of their own, without the packets around them.
#include "Device/Dx9Fixture.h"
#include "Graphics/Device/Dx9/Dx9ShaderCache.h"
#include "Graphics/Shader/ShaderTokens.h"

namespace
{
using Calls = std::vector<std::string>;

class StateTest : public testing::Test
{
protected:
    void SetUp() override
    {
        FakeCore::It() = FakeCore();
        g_dx9Core = FakeCore::Callbacks();
        root = RecordingRoot::Create(D3D_SDK_VERSION);
        device.d3d = MakeBareDevice(root);
        ASSERT_TRUE(device.d3d);
        device.adapter.vertexConstants = 256;
        Dx9ShaderStateReset(device);
        Forget();
    }
    void TearDown() override
    {
        GfxFailNothing();
        Dx9ShaderStateRelease(device);
        EXPECT_EQ(device.d3d->Release(), 0u);
        root->Release();
    }

    static void Forget() { RecordingDevice::s_calls.clear(); }
    static size_t Take(const char* call)
    {
        const size_t count = RecordingDevice::Count(call);
        Forget();
        return count;
    }

    IDirect3D9* root = nullptr;
    Dx9Device device;
};

}

// Between the two limits everything stays as it is.
TEST_F(StateTest, Direct3D8WaitsForTheDeviceWhileFramesTakeLong)
{
    device.version = &DX9_VERSION_8;
    device.adapter.caps = DDI_CAP_TARGETS;
    device.window.bank = GrBank::WINDOWED;
    device.frame.x1 = device.frame.y1 = 1;
    Dx8ProbeCreate(device);
    constexpr struct
    {
        uint64_t milliseconds;
        size_t draws;
    } FRAMES[] = {{35, 0}, {41, 1}, {30, 1}, {27, 0}, {35, 0}};
    for (const auto& frame : FRAMES)
    {
        Forget();
        Dx8ProbeNoteFrame(device, frame.milliseconds);
        Dx8ProbeDraw(device);
        Dx8ProbeRead(device);
        EXPECT_EQ(RecordingDevice::Count("Clear"), frame.draws) << frame.milliseconds;
        EXPECT_EQ(RecordingDevice::Count("GetRenderTargetData"), frame.draws);
    }
    D3DLOCKED_RECT locked = {};
    ASSERT_EQ(device.probe.copy->LockRect(&locked, nullptr, D3DLOCK_READONLY), D3D_OK);
    EXPECT_EQ(*static_cast<const uint16_t*>(locked.pBits), 0x07E0);
    device.probe.copy->UnlockRect();
    Dx8ProbeRelease(device);
    Dx9ReleaseInterface(device.frame.backBuffer);
    Dx9ReleaseInterface(device.frame.depth);
}

namespace
{
Array<DWORD> Code(const char* text)
{
    Array<DWORD> tokens;
    tokens.Append(std::span<const DWORD>(ShdAssemble(text).tokens));
    return tokens;
}
}

TEST_F(StateTest, BlocksSetWhatTheyNameAndResetTheRest)
{
    const uint32_t blend[] = {0x08180000, 0, D3DBLEND_SRCALPHA, D3DBLEND_INVSRCALPHA, 1}, nothing[] = {0, 0};
    Dx9StateApplyRenderStates(device, blend);
    EXPECT_EQ(Take("SetRenderState"), 3u);
    Dx9StateApplyRenderStates(device, blend);
    EXPECT_EQ(Take("SetRenderState"), 0u);

    // The fog's colour is not the material's.
    Dx9StateSetRenderState(device, D3DRS_FOGCOLOR, 0x123456);
    Forget();
    Dx9StateApplyRenderStates(device, nothing);
    EXPECT_EQ(Take("SetRenderState"), 3u);
    EXPECT_EQ(RecordingDevice::s_states[D3DRS_SRCBLEND], static_cast<DWORD>(D3DBLEND_ONE));
    EXPECT_EQ(RecordingDevice::s_states[D3DRS_DESTBLEND], static_cast<DWORD>(D3DBLEND_ZERO));
    EXPECT_EQ(RecordingDevice::s_states[D3DRS_ALPHABLENDENABLE], 0u);
    EXPECT_EQ(RecordingDevice::s_states[D3DRS_FOGCOLOR], 0x123456u);

    // A stage reads the coordinates of its own number unless told otherwise.
    Dx9StateApplyStageStates(device, 3, std::array{1u << D3DTSS_TEXCOORDINDEX, 1u});
    Dx9StateApplyStageStates(device, 3, std::array{1u << D3DTSS_TEXCOORDINDEX, 3u});
    EXPECT_EQ(Take("SetTextureStageState"), 2u);
    Dx9StateApplyStageStates(device, 3, std::array{0u});
    EXPECT_EQ(Take("SetTextureStageState"), 0u);

    CheckRecorder checks;
    Dx9StateApplyRenderStates(device, std::array{1u << D3DRS_SRCBLEND, 0u});     // lacks its value
    Dx9StateApplySamplerStates(device, 0, std::array{1u, 1u});                   // there is no such state
    EXPECT_EQ(checks.Take(), 2u);
    EXPECT_EQ(RecordingDevice::s_calls, Calls());
}

// Registers beyond those that have a copy are sent each time; none is written outside of the copy, or of the device.
TEST_F(StateTest, ConstantsAreSentWhenTheyChange)
{
    const std::vector<GrVector4> values(8, GrVector4{1, 2, 3, 4});
    const struct
    {
        uint32_t first;
        size_t calls;     // of two that are alike
    } cases[] = {{0, 1}, {45, 1}, {49, 2}, {52, 2}, {53, 2}, {250, 2}, {256, 0}, {65535, 0}};
    for (const auto& c : cases)
    {
        Dx9SetVsConstants(device, c.first, values);
        Dx9SetVsConstants(device, c.first, values);
        EXPECT_EQ(Take("SetVertexShaderConstantF"), c.calls) << "register " << c.first;
    }
    for (const uint32_t reg : {7u, 7u, 8u, 31u})
        Dx9SetPsConstant(device, reg, values[0]);
    EXPECT_EQ(Take("SetPixelShaderConstantF"), 3u);
}

// For adapters with planes of their own.
TEST_F(StateTest, ClipPlanesFollowTheCamera)
{
    device.frame.clipPlanes = {GrPlane{1, 0, 0, 2}};
    GrMatrix4x4 camera = {{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {5, 0, 0, 1}}};
    for (const size_t calls : {1u, 0u})
    {
        EXPECT_EQ(Dx9DeviceSetClipTransform(device, camera), DdiResult::OK);
        EXPECT_EQ(Take("SetClipPlane"), calls);
    }
    camera.rows[3][0] = 6;
    Dx9DeviceSetClipTransform(device, camera);
    EXPECT_EQ(Take("SetClipPlane"), 1u);
    Dx9DeviceApplyClipPlanes(device, nullptr);
    Dx9DeviceSetClipTransform(device, camera);
    EXPECT_EQ(Take("SetClipPlane"), 2u);
}

TEST_F(StateTest, RefusedShadersBecomeSimpler)
{
    Dx9ShaderCache& cache = *device.state.shaders;
    const uint32_t key = 3 | 2 << DX9_KEY_POINT_SHIFT | DX9_KEY_PRIMARY, format = D3DFVF_XYZ | D3DFVF_NORMAL;
    // Fewer lights one by one, then no fog; what can't be made is not tried again.
    GfxFailNext(GfxCall::CREATE_VERTEX_SHADER, D3DERR_INVALIDCALL, 100);
    for (int i = 0; i < 2; ++i)
        EXPECT_EQ(Dx9ShaderCacheGetVertexShader(cache, {}, key, format, 60).shader, nullptr);
    EXPECT_EQ(Take("CreateVertexShader"), 7u);
    GfxFailNothing();

    // The constants are those of the shader that was made in the end.
    GfxFailNext(GfxCall::CREATE_VERTEX_SHADER, D3DERR_INVALIDCALL, 2);
    const auto simpler = Dx9ShaderCacheGetVertexShader(cache, {}, key | DX9_KEY_HALF, format, 60);
    const auto plain = Dx9ShaderCacheGetVertexShader(cache, {}, 3 | DX9_KEY_PRIMARY | DX9_KEY_HALF, format, 60);
    EXPECT_TRUE(simpler.shader);
    EXPECT_TRUE(
        std::equal(simpler.constants.begin(), simpler.constants.end(), plain.constants.begin(), plain.constants.end()));
    EXPECT_EQ(Take("CreateVertexShader"), 4u);
}

TEST_F(StateTest, EqualProgramsAreOne)
{
    Dx9ShaderCache& cache = *device.state.shaders;
    const Array<DWORD> show = Code("ps_1_1\ntex t0\nmov r0, t0\n"), plain = Code("ps_1_1\nmov r0, c0\n");
    const Dx9NamedConstant constants[] = {{"Sway", 4, 1}, {"grWorld", 0, 3}};
    const uint32_t first = Dx9ShaderCacheAddProgram(cache, {show, constants});
    EXPECT_EQ(Dx9ShaderCacheAddProgram(cache, {show, constants}), first);
    const uint32_t other = Dx9ShaderCacheAddProgram(cache, {show, std::span(constants).first(1)});
    EXPECT_NE(other, first);

    const auto shader = Dx9ShaderCacheGetPixelShader(cache, first);
    EXPECT_EQ(Dx9ShaderCacheGetPixelShader(cache, first).shader, shader.shader);
    EXPECT_EQ(Take("CreatePixelShader"), 1u);
    const Dx9ConstantUse uses[] = {{DX9_CONST_WORLD, 0, 3}, {DX9_CONSTANTS, 4, 1}};
    EXPECT_TRUE(std::equal(shader.constants.begin(), shader.constants.end(), std::begin(uses), std::end(uses)));

    // The place is free when the last user is gone.
    Dx9ShaderCacheReleaseProgram(cache, first);
    EXPECT_EQ(Dx9ShaderCacheGetPixelShader(cache, first).shader, shader.shader);
    Dx9ShaderCacheReleaseProgram(cache, first);
    EXPECT_EQ(Dx9ShaderCacheAddProgram(cache, {plain, {}}), first);
}

// A driver would need minutes for all that files can bring, and never lets go of it.
TEST_F(StateTest, FilesBringOnlySoManyPrograms)
{
    Dx9ShaderCache& cache = *device.state.shaders;
    const auto add = [&](int number)
    {
        std::string code = "ps_2_0\ndef c0, " + std::to_string(number) + ", 0, 0, 0\nmov r0, c0\n";
        for (int i = 0; i < 500; ++i)
            code += "add r0, r0, c0\n";
        return Dx9ShaderCacheAddProgram(cache, {Code((code + "mov oC0, r0\n").c_str()), {}});
    };
    int kept = 0;
    for (uint32_t program = add(0); kept < 100 && Dx9ShaderCacheKeepPrograms(cache, {&program, 1}); program = add(kept))
    {
        Dx9ShaderCacheReleaseProgram(cache, program);     // as another map comes
        ++kept;
    }
    EXPECT_EQ(kept, 8);
    const uint32_t known = add(0);
    EXPECT_TRUE(Dx9ShaderCacheKeepPrograms(cache, {&known, 1}));
}

TEST(Dx9ShaderConstants, KnowTheLayersNames)
{
    const struct
    {
        const char* name;
        uint32_t constant;
    } cases[] = {{"grTime", DX9_CONST_TIME},
                 {"grBones", DX9_CONST_BONES},
                 {"grWorldViewProj", DX9_CONST_WORLD_VIEW_PROJ},
                 {"grLightPtPos7", DX9_CONST_LIGHT_PT_POS + 7},
                 {"grtime", DX9_CONSTANTS},
                 {"Time", DX9_CONSTANTS},
                 {"", DX9_CONSTANTS}};
    for (const auto& c : cases)
        EXPECT_EQ(Dx9ShaderConstantIndex(c.name), c.constant) << c.name;
}
