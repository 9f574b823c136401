#include "Support/OnDisplay.h"
#include "Win/Direct3D/Direct3DFixture.h"
#include "Win/Library.h"

#include <algorithm>
#include <atomic>
#include <cstdio>
#include <dlfcn.h>
#include <filesystem>
#include <pthread.h>
#include <thread>
#include <unistd.h>

namespace
{
using DeviceTest = Direct3DTest;

constexpr DWORD RED = 0xFFFF0000, GREEN = 0xFF00FF00, BLUE = 0xFF0000FF;

template <typename Interface>
void Write(Interface* buffer, UINT offset, const void* data, UINT size, DWORD flags)
{
    void* to = nullptr;
    ASSERT_EQ(buffer->Lock(offset, size, &to, flags), D3D_OK);
    std::memcpy(to, data, size);
    ASSERT_EQ(buffer->Unlock(), D3D_OK);
}
}

TEST(Direct3D, OffersWhatTheClientLooksFor)
{
    EXPECT_EQ(Direct3DCreate9(31), nullptr);
    Held<IDirect3D9> root;
    *root.Out() = Direct3DCreate9(D3D_SDK_VERSION);
    ASSERT_TRUE(root);
    ASSERT_EQ(root->GetAdapterCount(), 1u);
    D3DCAPS9 caps;
    ASSERT_EQ(root->GetDeviceCaps(0, D3DDEVTYPE_HAL, &caps), D3D_OK);
    EXPECT_GE(caps.VertexShaderVersion, D3DVS_VERSION(1, 1));
    EXPECT_GE(caps.PixelShaderVersion, D3DPS_VERSION(1, 1));
    EXPECT_EQ(caps.MaxVertexShaderConst, 256u);
    EXPECT_FALSE(caps.TextureCaps & D3DPTEXTURECAPS_POW2);
    EXPECT_EQ(root->GetDeviceCaps(0, D3DDEVTYPE_REF, &caps), D3DERR_NOTAVAILABLE);

    const auto texture = [&](D3DFORMAT format, DWORD usage)
    { return root->CheckDeviceFormat(0, D3DDEVTYPE_HAL, D3DFMT_X8R8G8B8, usage, D3DRTYPE_TEXTURE, format); };
    EXPECT_EQ(texture(D3DFMT_V8U8, 0), D3D_OK);
    EXPECT_EQ(texture(D3DFMT_R8G8B8, 0), D3DERR_NOTAVAILABLE);
    EXPECT_EQ(texture(D3DFMT_A8R8G8B8, D3DUSAGE_RENDERTARGET), D3D_OK);
    EXPECT_EQ(texture(D3DFMT_DXT5, D3DUSAGE_RENDERTARGET), D3DERR_NOTAVAILABLE);
    EXPECT_EQ(root->CheckDepthStencilMatch(0, D3DDEVTYPE_HAL, D3DFMT_X8R8G8B8, D3DFMT_A8R8G8B8, D3DFMT_D24S8), D3D_OK);

    D3DDISPLAYMODE mode;
    const UINT modes = root->GetAdapterModeCount(0, D3DFMT_X8R8G8B8);
    ASSERT_GT(modes, 0u);
    EXPECT_EQ(root->EnumAdapterModes(0, D3DFMT_X8R8G8B8, modes - 1, &mode), D3D_OK);
    EXPECT_EQ(root->EnumAdapterModes(0, D3DFMT_X8R8G8B8, modes, &mode), D3DERR_INVALIDCALL);
}

// OpenGL that lacks something can only be had from the start of a process.
TEST(Direct3D, SaysWhatOpenGlLacks)
{
    const struct
    {
        std::string run;     // with that, and what it says then
        const char* says;
    } cases[] = {
        {"MESA_EXTENSION_OVERRIDE=-GL_ARB_clip_control", " lacks GL_ARB_clip_control\n"},
        {"__EGL_VENDOR_LIBRARY_DIRS=/nowhere", "no display, and EGL offers no OpenGL 3.3 without one\n"},
        {ON_DISPLAY + "env LIBGL_DRIVERS_PATH=/nowhere", "the display offers no OpenGL 3.3: "},
    };
    const std::string self = std::filesystem::read_symlink("/proc/self/exe");
    for (const auto& c : cases)
    {
        const std::string command = "env -u DISPLAY ASAN_OPTIONS=detect_leaks=0 " + c.run + " " + self +
                                    " --gtest_also_run_disabled_tests --gtest_filter=DISABLED_Direct3D.IsMissing 2>&1";
        std::string output;
        FILE* pipe = popen(command.c_str(), "r");
        ASSERT_TRUE(pipe);
        for (int letter; (letter = std::fgetc(pipe)) != EOF;)
            output += static_cast<char>(letter);
        EXPECT_EQ(pclose(pipe), 0) << output;
        EXPECT_NE(output.find(c.says), std::string::npos) << output;
    }
}

TEST(DISABLED_Direct3D, IsMissing)
{
    EXPECT_EQ(Direct3DCreate9(D3D_SDK_VERSION), nullptr);
}

TEST(Direct3D, IsFoundByName)
{
    const HMODULE library = LoadLibraryA("D3D9.dll");
    ASSERT_TRUE(library);
    EXPECT_EQ(GetProcAddress(library, "Direct3DCreate9"), reinterpret_cast<FARPROC>(Direct3DCreate9));
    EXPECT_EQ(GetProcAddress(library, "Direct3DCreate8"), nullptr);
    FreeLibrary(library);
    EXPECT_EQ(LoadLibraryA("opengl32.dll"), nullptr);
    WinHideLibrary("d3d9.dll", true);
    EXPECT_EQ(LoadLibraryA("d3d9.dll"), nullptr);
    WinHideLibrary("d3d9.dll", false);
    EXPECT_TRUE(LoadLibraryA("d3d9.dll"));
}

// The renderer frees a lock of its threads while the last one may still be inside.
TEST(Direct3D, DestroysNoLockBeforeItIsLeft)
{
    // The one that libraries find.
    const auto destroy = reinterpret_cast<int (*)(pthread_mutex_t*)>(dlsym(RTLD_DEFAULT, "pthread_mutex_destroy"));
    pthread_mutex_t lock = PTHREAD_MUTEX_INITIALIZER;
    std::atomic<bool> isInside = false, leaves = false;
    std::thread last(
        [&]
        {
            pthread_mutex_lock(&lock);
            isInside = true;
            usleep(20'000);
            leaves = true;
            pthread_mutex_unlock(&lock);
        });
    while (!isInside)
        std::this_thread::yield();
    EXPECT_EQ(destroy(&lock), 0);
    EXPECT_TRUE(leaves);
    last.join();
}

TEST_F(DeviceTest, DrawsFromBuffersWithBaseVertexAndFirstIndex)
{
    Held<IDirect3DVertexBuffer9> vertices;
    Held<IDirect3DIndexBuffer9> indices;
    constexpr UINT STRIDE = sizeof(FlatVertex);
    ASSERT_EQ(device->CreateVertexBuffer(16 * STRIDE, D3DUSAGE_DYNAMIC | D3DUSAGE_WRITEONLY, 0, D3DPOOL_DEFAULT,
                                         vertices.Out(), nullptr),
              D3D_OK);
    ASSERT_EQ(device->CreateIndexBuffer(64, D3DUSAGE_DYNAMIC | D3DUSAGE_WRITEONLY, D3DFMT_INDEX16, D3DPOOL_DEFAULT,
                                        indices.Out(), nullptr),
              D3D_OK);
    const auto triangle = [](DWORD color)
    {
        return std::array{FlatVertex{-1, -1, 0, 1, color, 0, 0}, FlatVertex{40, -1, 0, 1, color, 0, 0},
                          FlatVertex{-1, 40, 0, 1, color, 0, 0}};
    };
    Write<IDirect3DVertexBuffer9>(vertices, 0, triangle(RED).data(), 3 * STRIDE, D3DLOCK_DISCARD);
    Write<IDirect3DVertexBuffer9>(vertices, 3 * STRIDE, triangle(GREEN).data(), 3 * STRIDE, D3DLOCK_NOOVERWRITE);
    const WORD order[] = {9, 9, 0, 1, 2};
    Write<IDirect3DIndexBuffer9>(indices, 0, order, sizeof order, 0);

    void* data = nullptr;
    EXPECT_EQ(vertices->Lock(16 * STRIDE - 4, 8, &data, 0), D3DERR_INVALIDCALL);
    EXPECT_EQ(device->DrawPrimitive(D3DPT_TRIANGLELIST, 0, 1), D3DERR_INVALIDCALL);     // no stream yet
    device->SetStreamSource(0, vertices, 0, STRIDE);
    device->SetIndices(indices);
    ASSERT_EQ(device->DrawPrimitive(D3DPT_TRIANGLELIST, 0, 1), D3D_OK);
    EXPECT_EQ(Pixel(), RED);
    ASSERT_EQ(device->DrawIndexedPrimitive(D3DPT_TRIANGLELIST, 3, 0, 3, 2, 1), D3D_OK);
    EXPECT_EQ(Pixel(), GREEN);
    EXPECT_EQ(device->DrawPrimitive(D3DPT_TRIANGLELIST, 14, 1), D3DERR_INVALIDCALL);     // beyond their ends
    EXPECT_EQ(device->DrawIndexedPrimitive(D3DPT_TRIANGLELIST, 0, 0, 3, 30, 1), D3DERR_INVALIDCALL);

    // What is thrown away while it is drawn from doesn't change what was drawn.
    Write<IDirect3DVertexBuffer9>(vertices, 0, triangle(BLUE).data(), 3 * STRIDE, D3DLOCK_DISCARD);
    EXPECT_EQ(Pixel(), GREEN);
    ASSERT_EQ(device->DrawPrimitive(D3DPT_TRIANGLELIST, 0, 1), D3D_OK);
    EXPECT_EQ(Pixel(), BLUE);
}

TEST_F(DeviceTest, ReadsVerticesAsTheShaderDeclaresThem)
{
    // The element order is not the register order, and one register has no element.
    struct Vertex
    {
        DWORD color;
        float u, v;
        BYTE index[4];
        float x, y, z;
    };
    const D3DVERTEXELEMENT9 elements[] = {
        {0, 0, D3DDECLTYPE_D3DCOLOR, D3DDECLMETHOD_DEFAULT, D3DDECLUSAGE_COLOR, 0},
        {0, 4, D3DDECLTYPE_FLOAT2, D3DDECLMETHOD_DEFAULT, D3DDECLUSAGE_TEXCOORD, 1},
        {0, 12, D3DDECLTYPE_UBYTE4, D3DDECLMETHOD_DEFAULT, D3DDECLUSAGE_BLENDINDICES, 0},
        {0, 16, D3DDECLTYPE_FLOAT3, D3DDECLMETHOD_DEFAULT, D3DDECLUSAGE_POSITION, 0},
        D3DDECL_END,
    };
    Held<IDirect3DVertexDeclaration9> declaration;
    ASSERT_EQ(device->CreateVertexDeclaration(elements, declaration.Out()), D3D_OK);
    device->SetVertexDeclaration(declaration);
    const struct
    {
        const char* line;
        DWORD argb;
    } cases[] = {
        {"mov oD0, v5", 0x80102030},          {"mov oD0, v8", 0xFFFF4000},     // u, v, 0, 1
        {"mul oD0, v1, c0", 0x04010203},      {"mov oD0, v2", 0xFF000000},     // no normal: 0, 0, 0, 1
        {"mov oD0, c[a0.x + 4]", 0x00008000},
    };
    for (const auto& c : cases)
    {
        const ShdAssembly code =
            ShdAssemble("vs_1_1\ndcl_position v0\ndcl_blendindices v1\ndcl_normal v2\ndcl_color v5\ndcl_texcoord1 v8\n"
                        "mov a0.x, v1.x\nmov oPos, v0\n" +
                        std::string(c.line));
        Held<IDirect3DVertexShader9> shader;
        ASSERT_EQ(device->CreateVertexShader(code.tokens.data(), shader.Out()), D3D_OK) << code.error;
        device->SetVertexShader(shader);
        const float constants[8][4] = {
            {1 / 255.f, 1 / 255.f, 1 / 255.f, 1 / 255.f}, {}, {}, {}, {}, {0, 128 / 255.f, 0, 0}};
        device->SetVertexShaderConstantF(0, constants[0], 8);
        const Vertex vertices[] = {{0x80102030, 1, 64 / 255.f, {1, 2, 3, 4}, -1, 1, 0},
                                   {0x80102030, 1, 64 / 255.f, {1, 2, 3, 4}, 3, 1, 0},
                                   {0x80102030, 1, 64 / 255.f, {1, 2, 3, 4}, -1, -3, 0}};
        ASSERT_EQ(device->DrawPrimitiveUP(D3DPT_TRIANGLELIST, 1, vertices, sizeof(Vertex)), D3D_OK);
        EXPECT_EQ(Pixel(), c.argb) << c.line;
    }
}

TEST_F(DeviceTest, LaterPassesFindEqualDepthAndBiasedDepthNearer)
{
    // The same position by shaders that differ in everything else.
    const char* texts[] = {
        "vs_1_1\ndcl_position v0\nm4x4 oPos, v0, c4\nmov oD0, c0",
        "vs_1_1\ndcl_position v0\ndcl_normal v3\nm4x4 r2, v0, c20\nmul r1, r2.z, c1\nmad r1, r1, v3, c0\n"
        "mov oPos, r2\nmov oD0, r1"};
    Held<IDirect3DVertexShader9> shaders[2];
    for (int i = 0; i < 2; ++i)
        ASSERT_EQ(device->CreateVertexShader(ShdAssemble(texts[i]).tokens.data(), shaders[i].Out()), D3D_OK);
    device->SetFVF(D3DFVF_XYZ | D3DFVF_NORMAL);
    device->SetRenderState(D3DRS_ZENABLE, 1);
    const float matrix[4][4] = {{1.1f, 0.3f, 0.01f, 0.07f},
                                {-0.2f, 0.9f, 0.13f, 0.01f},
                                {0.11f, 0.07f, 0.31f, 0.5f},
                                {0.03f, 0.21f, 0.17f, 1.3f}};
    const float red[2][4] = {{1, 0, 0, 1}, {}}, green[2][4] = {{0, 1, 0, 1}, {}};
    device->SetVertexShaderConstantF(4, matrix[0], 4);
    device->SetVertexShaderConstantF(20, matrix[0], 4);
    const float vertices[3][6] = {{-1.7f, 1.3f, 0.1f}, {2.9f, 1.1f, 0.7f}, {-1.1f, -3.1f, 0.3f}};
    const auto draw = [&](int shader, const float(&color)[2][4])
    {
        device->SetVertexShader(shaders[shader]);
        device->SetVertexShaderConstantF(0, color[0], 2);
        ASSERT_EQ(device->DrawPrimitiveUP(D3DPT_TRIANGLELIST, 1, vertices, sizeof vertices[0]), D3D_OK);
    };
    draw(0, red);
    const std::vector<DWORD> first = Read();
    const auto covered = std::ranges::count(first, RED);
    EXPECT_GT(covered, 100);
    device->SetRenderState(D3DRS_ZFUNC, D3DCMP_EQUAL);
    draw(1, green);
    EXPECT_EQ(std::ranges::count(Read(), GREEN), covered);

    device->SetRenderState(D3DRS_ZFUNC, D3DCMP_LESS);
    draw(0, red);
    EXPECT_EQ(std::ranges::count(Read(), GREEN), covered);
    device->SetRenderState(D3DRS_DEPTHBIAS, std::bit_cast<DWORD>(-1 / 65535.f));
    draw(0, red);
    EXPECT_EQ(std::ranges::count(Read(), RED), covered);
}

TEST_F(DeviceTest, FogCoversColorsButNotAlpha)
{
    const ShdAssembly code = ShdAssemble("vs_1_1\ndcl_position v0\nmov oPos, v0\nmov oD0, c0\nmov oFog, c0.w");
    Held<IDirect3DVertexShader9> shader;
    ASSERT_EQ(device->CreateVertexShader(code.tokens.data(), shader.Out()), D3D_OK);
    device->SetVertexShader(shader);
    device->SetFVF(D3DFVF_XYZ);
    const float color[4] = {1, 0, 0, 0.2f};
    device->SetVertexShaderConstantF(0, color, 1);
    device->SetRenderState(D3DRS_FOGCOLOR, 0x000000FF);
    const float vertices[] = {-1, 1, 0, 3, 1, 0, -1, -3, 0};
    for (const auto& [on, argb] : {std::pair<DWORD, DWORD>{0, 0x33FF0000}, {1, 0x333300CC}})
    {
        device->SetRenderState(D3DRS_FOGENABLE, on);
        device->DrawPrimitiveUP(D3DPT_TRIANGLELIST, 1, vertices, 12);
        EXPECT_EQ(Pixel(), argb);
    }
}

TEST_F(DeviceTest, PlanesCutInClipSpace)
{
    const ShdAssembly code = ShdAssemble("vs_1_1\ndcl_position v0\nmov oPos, v0\nmov oD0, c0");
    Held<IDirect3DVertexShader9> shader;
    ASSERT_EQ(device->CreateVertexShader(code.tokens.data(), shader.Out()), D3D_OK);
    device->SetVertexShader(shader);
    device->SetFVF(D3DFVF_XYZ);
    const float color[4] = {0, 0, 1, 1}, rightHalf[4] = {1, 0, 0, 0};
    device->SetVertexShaderConstantF(0, color, 1);
    device->SetClipPlane(1, rightHalf);
    device->SetRenderState(D3DRS_CLIPPLANEENABLE, 2);
    const float vertices[] = {-1, 1, 0, 3, 1, 0, -1, -3, 0};
    device->DrawPrimitiveUP(D3DPT_TRIANGLELIST, 1, vertices, 12);
    EXPECT_EQ(Pixel(SIZE / 2 - 1), 0u);
    EXPECT_EQ(Pixel(SIZE / 2 + 1), BLUE);
    device->SetRenderState(D3DRS_CLIPPLANEENABLE, 0);
    device->DrawPrimitiveUP(D3DPT_TRIANGLELIST, 1, vertices, 12);
    EXPECT_EQ(Pixel(), BLUE);
}

TEST_F(DeviceTest, LightsVerticesWithoutAShader)
{
    // A square that faces the eye, half a unit before a point light and square to a directional one.
    device->SetFVF(D3DFVF_XYZ | D3DFVF_NORMAL);
    device->SetRenderState(D3DRS_LIGHTING, 1);
    device->SetRenderState(D3DRS_AMBIENT, 0x00200000);
    const D3DMATERIAL9 material = {.Diffuse = {1, 0.5f, 1, 0.5f}, .Ambient = {1, 1, 1, 1}};
    device->SetMaterial(&material);
    const D3DMATRIX away = {{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0.5f, 1}}};
    device->SetTransform(D3DTS_WORLD, &away);
    const D3DLIGHT9 sun = {.Type = D3DLIGHT_DIRECTIONAL, .Diffuse = {0, 0.5f, 0, 0}, .Direction = {0, 0, 2}};
    const D3DLIGHT9 lamp = {.Type = D3DLIGHT_POINT,
                            .Diffuse = {0, 0, 1, 0},
                            .Position = {0, 0, 0},
                            .Range = 10,
                            .Attenuation0 = 0,
                            .Attenuation1 = 4};
    device->SetLight(3, &sun);
    device->SetLight(5, &lamp);
    const float vertices[3][6] = {{-40, 40, 0, 0, 0, -1}, {40, 40, 0, 0, 0, -1}, {0, -60, 0, 0, 0, -1}};
    const auto draw = [&]
    {
        EXPECT_EQ(device->DrawPrimitiveUP(D3DPT_TRIANGLELIST, 1, vertices, sizeof vertices[0]), D3D_OK);
        return Pixel(SIZE / 2, SIZE / 2);
    };
    EXPECT_EQ(draw(), 0x80200000);
    device->LightEnable(3, TRUE);
    EXPECT_EQ(draw(), 0x80204000);
    device->LightEnable(5, TRUE);
    EXPECT_EQ(draw() & 0xFFFFFF00, 0x80204000);     // the lamp's light falls on the far corners at a slant
    EXPECT_EQ(device->SetLight(32, &sun), D3DERR_INVALIDCALL);
}

TEST_F(DeviceTest, ComesBackFromALossOnceEverythingIsReleased)
{
    Held<IDirect3DTexture9> managed, target;
    Held<IDirect3DVertexBuffer9> buffer;
    const auto kept = Texture(1, 1, D3DFMT_A8R8G8B8, &GREEN, 4, 1);
    ASSERT_EQ(
        device->CreateTexture(8, 8, 1, D3DUSAGE_RENDERTARGET, D3DFMT_A8R8G8B8, D3DPOOL_DEFAULT, target.Out(), nullptr),
        D3D_OK);
    ASSERT_EQ(device->CreateVertexBuffer(64, 0, 0, D3DPOOL_DEFAULT, buffer.Out(), nullptr), D3D_OK);
    device->SetTexture(0, target);
    device->EndScene();

    GfxFailNext(GfxCall::PRESENT, D3DERR_DEVICELOST, 1, 1);
    EXPECT_EQ(device->Present(nullptr, nullptr, 0, nullptr), D3D_OK);
    EXPECT_EQ(device->Present(nullptr, nullptr, 0, nullptr), D3DERR_DEVICELOST);
    EXPECT_EQ(device->Present(nullptr, nullptr, 0, nullptr), D3DERR_DEVICELOST);     // until a reset
    EXPECT_EQ(device->TestCooperativeLevel(), D3DERR_DEVICENOTRESET);

    EXPECT_EQ(device->Reset(&parameters), D3DERR_INVALIDCALL);
    target.Clear();
    EXPECT_EQ(device->Reset(&parameters), D3DERR_INVALIDCALL);
    buffer.Clear();
    Held<IDirect3DSurface9> back;
    ASSERT_EQ(device->GetBackBuffer(0, 0, D3DBACKBUFFER_TYPE_MONO, back.Out()), D3D_OK);
    EXPECT_EQ(device->Reset(&parameters), D3DERR_INVALIDCALL);
    back.Clear();
    GfxFailNext(GfxCall::RESET, D3DERR_DRIVERINTERNALERROR);
    EXPECT_EQ(device->Reset(&parameters), D3DERR_DRIVERINTERNALERROR);
    EXPECT_EQ(device->TestCooperativeLevel(), D3DERR_DEVICENOTRESET);
    parameters.BackBufferWidth = 2 * SIZE;
    ASSERT_EQ(device->Reset(&parameters), D3D_OK);
    EXPECT_EQ(device->TestCooperativeLevel(), D3D_OK);

    // The size is new, the states are Direct3D's own, the managed texture is as it was.
    EXPECT_EQ(Read().size(), 2 * SIZE * SIZE);
    Start();
    UseTexture(kept);
    Fill(RED);
    EXPECT_EQ(Read()[0], GREEN);
}

// Without memory for another buffer, only a Reset that wants another one fails.
TEST_F(DeviceTest, KeepsTheBuffersThatAResetLeavesAsTheyAre)
{
    const auto reset = [&]
    {
        for (const GfxCall call : {GfxCall::CREATE_RENDER_TARGET, GfxCall::CREATE_DEPTH_STENCIL_SURFACE})
            GfxFailNext(call, D3DERR_OUTOFVIDEOMEMORY);
        const HRESULT result = device->Reset(&parameters);
        GfxFailNothing();
        return result;
    };
    Fill(RED);
    device->EndScene();
    ASSERT_EQ(reset(), D3D_OK);
    EXPECT_EQ(Pixel(), 0u);

    const D3DPRESENT_PARAMETERS before = parameters;
    for (const auto& change : {+[](D3DPRESENT_PARAMETERS& now) { now.BackBufferHeight *= 2; },
                               +[](D3DPRESENT_PARAMETERS& now) { now.BackBufferFormat = D3DFMT_X8R8G8B8; },
                               +[](D3DPRESENT_PARAMETERS& now) { now.AutoDepthStencilFormat = D3DFMT_D16; },
                               +[](D3DPRESENT_PARAMETERS& now) { now.MultiSampleType = D3DMULTISAMPLE_4_SAMPLES; }})
    {
        change(parameters = before);
        EXPECT_EQ(reset(), D3DERR_OUTOFVIDEOMEMORY);
        EXPECT_EQ(device->Reset(&parameters), D3D_OK);
        EXPECT_EQ(reset(), D3D_OK);
        parameters = before;
        EXPECT_EQ(device->Reset(&parameters), D3D_OK);
    }
    Start();
    Fill(GREEN);
    EXPECT_EQ(Pixel(), GREEN);
}

TEST_F(DeviceTest, CallsFailOnRequestAndChangeNothing)
{
    Held<IDirect3DTexture9> texture;
    const auto create = [&]
    { return device->CreateTexture(4, 4, 1, 0, D3DFMT_A8R8G8B8, D3DPOOL_MANAGED, texture.Out(), nullptr); };
    GfxFailNext(GfxCall::CREATE_TEXTURE, D3DERR_OUTOFVIDEOMEMORY, 2, 1);
    EXPECT_EQ(create(), D3D_OK);
    EXPECT_EQ(create(), D3DERR_OUTOFVIDEOMEMORY);
    EXPECT_FALSE(texture);
    EXPECT_EQ(create(), D3DERR_OUTOFVIDEOMEMORY);
    EXPECT_EQ(create(), D3D_OK);

    GfxFailNext(GfxCall::DRAW, D3DERR_DRIVERINTERNALERROR);
    const FlatVertex triangle[3] = {{-1, -1, 0, 1, RED, 0, 0}, {40, -1, 0, 1, RED, 0, 0}, {-1, 40, 0, 1, RED, 0, 0}};
    EXPECT_EQ(device->DrawPrimitiveUP(D3DPT_TRIANGLELIST, 1, triangle, sizeof triangle[0]), D3DERR_DRIVERINTERNALERROR);
    EXPECT_EQ(Pixel(), 0u);
    EXPECT_EQ(device->DrawPrimitiveUP(D3DPT_TRIANGLELIST, 1, triangle, sizeof triangle[0]), D3D_OK);
    EXPECT_EQ(Pixel(), RED);
}

TEST_F(DeviceTest, RefusesWhatNothingCanHold)
{
    constexpr UINT HUGE_EDGE = 0x40000001;     // times four bytes, it is four again
    Held<IDirect3DSurface9> surface, back;
    Held<IDirect3DTexture9> texture;
    Held<IDirect3DVertexBuffer9> buffer;
    EXPECT_EQ(
        device->CreateOffscreenPlainSurface(HUGE_EDGE, 1, D3DFMT_A8R8G8B8, D3DPOOL_SYSTEMMEM, surface.Out(), nullptr),
        D3DERR_INVALIDCALL);
    EXPECT_EQ(device->CreateDepthStencilSurface(HUGE_EDGE, 1, D3DFMT_D24S8, D3DMULTISAMPLE_NONE, 0, TRUE, surface.Out(),
                                                nullptr),
              D3DERR_INVALIDCALL);
    EXPECT_EQ(
        device->CreateTexture(4, 4, 1, D3DUSAGE_DEPTHSTENCIL, D3DFMT_A8R8G8B8, D3DPOOL_DEFAULT, texture.Out(), nullptr),
        D3DERR_INVALIDCALL);
    EXPECT_EQ(device->CreateVertexBuffer(4, 0, 0, static_cast<D3DPOOL>(7), buffer.Out(), nullptr), D3DERR_INVALIDCALL);

    // Samples can't be stretched into.
    ASSERT_EQ(device->CreateRenderTarget(SIZE, SIZE, D3DFMT_A8R8G8B8, D3DMULTISAMPLE_4_SAMPLES, 0, FALSE, surface.Out(),
                                         nullptr),
              D3D_OK);
    device->GetBackBuffer(0, 0, D3DBACKBUFFER_TYPE_MONO, back.Out());
    const RECT quarter = {0, 0, 4, 4};
    EXPECT_EQ(device->StretchRect(back, &quarter, surface, nullptr, D3DTEXF_POINT), D3DERR_INVALIDCALL);
}

// Resets and changed settings release all shaders and create them again.
TEST_F(DeviceTest, TranslatesAShaderOnceForAllItsLives)
{
    const auto draw = [&](const char* color)
    {
        const std::vector<DWORD> vertexCode = ShdAssemble("vs_1_1\ndcl_position v0\nmov oPos, v0").tokens;
        const std::vector<DWORD> pixelCode =
            ShdAssemble("ps_1_1\ndef c0, " + std::string(color) + "\nmov r0, c0").tokens;
        Held<IDirect3DVertexShader9> vertexShader;
        Held<IDirect3DPixelShader9> pixelShader;
        EXPECT_EQ(device->CreateVertexShader(vertexCode.data(), vertexShader.Out()), D3D_OK);
        EXPECT_EQ(device->CreatePixelShader(pixelCode.data(), pixelShader.Out()), D3D_OK);
        device->SetVertexShader(vertexShader);
        device->SetPixelShader(pixelShader);
        Fill(0);
        GLint program = 0;
        glGetIntegerv(GL_CURRENT_PROGRAM, &program);
        return program;
    };
    const GLint red = draw("1, 0, 0, 1"), green = draw("0, 1, 0, 1");
    device->EndScene();
    ASSERT_EQ(device->Reset(&parameters), D3D_OK);
    Start();
    EXPECT_EQ(draw("1, 0, 0, 1"), red);
    EXPECT_EQ(draw("0, 1, 0, 1"), green);
    EXPECT_NE(red, green);
}

// A driver needs some milliseconds for each look, so a file with many would hold up a picture for as long as it likes.
TEST_F(DeviceTest, DrawsTooManyNewLooksInLaterPictures)
{
    const auto show = [&]
    {
        std::string drawn;
        for (DWORD look = 0; look < 256; ++look)
        {
            for (DWORD stage = 0; stage < 4; ++stage)
                device->SetTextureStageState(stage, D3DTSS_COLOROP, D3DTOP_SELECTARG1 + (look >> 2 * stage & 3));
            const FlatVertex triangle[3] = {};
            drawn += device->DrawPrimitiveUP(D3DPT_TRIANGLELIST, 1, triangle, sizeof triangle[0]) == D3D_OK ? '+' : '-';
        }
        device->EndScene();
        EXPECT_EQ(device->Present(nullptr, nullptr, 0, nullptr), D3D_OK);
        device->BeginScene();
        return drawn;
    };
    const std::string first = show(), second = show();
    EXPECT_EQ(first.find('-'), first.rfind('+') + 1) << first;
    EXPECT_GT(first.find('-'), 100u) << "a new device needs over 50 at once";
    // The interface is drawn last, and nobody should have to wait for it.
    EXPECT_TRUE(second.starts_with(first.substr(0, first.find('-')) + '-')) << second;
    EXPECT_EQ(second.back(), '+') << second;
}

TEST_F(DeviceTest, RefusesShadersThatOldCardsCantRun)
{
    const std::vector<DWORD> code = ShdAssemble("vs_1_1\ndcl_position v0\nmov r12, v0\nmov oPos, r12").tokens;
    Held<IDirect3DVertexShader9> shader;
    EXPECT_EQ(device->CreateVertexShader(code.data(), shader.Out()), D3D_OK);
    GfxLimitVertexShaders(true);
    EXPECT_EQ(device->CreateVertexShader(code.data(), shader.Out()), D3DERR_INVALIDCALL);
    GfxLimitVertexShaders(false);
    EXPECT_EQ(device->CreateVertexShader(code.data(), shader.Out()), D3D_OK);
}

TEST_F(DeviceTest, LivesAsLongAsItsObjects)
{
    auto texture = Texture(1, 1, D3DFMT_A8R8G8B8, &GREEN, 4, 1);
    device->SetTexture(0, texture);
    EXPECT_EQ(texture->AddRef(), 2u);
    EXPECT_EQ(texture->Release(), 1u);
    device.Clear();
    D3DLOCKED_RECT locked;
    ASSERT_EQ(texture->LockRect(0, &locked, nullptr, D3DLOCK_READONLY), D3D_OK);
    EXPECT_EQ(*static_cast<DWORD*>(locked.pBits), GREEN);
    texture->UnlockRect(0);
}
