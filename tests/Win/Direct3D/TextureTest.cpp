#include "Win/Direct3D/Direct3DFixture.h"

namespace
{
constexpr DWORD RED = 0xFFFF0000, GREEN = 0xFF00FF00, BLUE = 0xFF0000FF, WHITE = 0xFFFFFFFF;

class TextureTest : public Direct3DTest
{
protected:
    // Writes one colour into a locked rectangle.
    static void Paint(const D3DLOCKED_RECT& locked, UINT width, UINT height, DWORD color)
    {
        for (UINT y = 0; y < height; ++y)
            for (UINT x = 0; x < width; ++x)
                std::memcpy(static_cast<BYTE*>(locked.pBits) + static_cast<size_t>(locked.Pitch) * y + x * 4, &color,
                            4);
    }

    void PaintLevel(IDirect3DTexture9* texture, UINT level, UINT size, DWORD color)
    {
        D3DLOCKED_RECT locked;
        ASSERT_EQ(texture->LockRect(level, &locked, nullptr, 0), D3D_OK);
        Paint(locked, size, size, color);
        ASSERT_EQ(texture->UnlockRect(level), D3D_OK);
    }

    // The colour of the texture where u, v lies, on every pixel of the target.
    DWORD Shown(float u, float v)
    {
        const FlatVertex vertices[] = {
            {-1, -1, 0, 1, WHITE, u, v}, {40, -1, 0, 1, WHITE, u, v}, {-1, 40, 0, 1, WHITE, u, v}};
        EXPECT_EQ(device->DrawPrimitiveUP(D3DPT_TRIANGLELIST, 1, vertices, sizeof(FlatVertex)), D3D_OK);
        return Pixel();
    }
};
}

TEST_F(TextureTest, ShowsTheLevelThatItsSizeAsksFor)
{
    Held<IDirect3DTexture9> texture;
    ASSERT_EQ(device->CreateTexture(SIZE * 2, SIZE * 2, 0, 0, D3DFMT_A8R8G8B8, D3DPOOL_MANAGED, texture.Out(), nullptr),
              D3D_OK);
    ASSERT_EQ(texture->GetLevelCount(), 6u);
    for (UINT level = 0; level < 6; ++level)
        PaintLevel(texture, level, SIZE * 2 >> level, 0xFF000000 | level);
    UseTexture(texture);
    device->SetSamplerState(0, D3DSAMP_MIPFILTER, D3DTEXF_POINT);
    Fill(WHITE);
    EXPECT_EQ(Pixel(), 0xFF000001);
    EXPECT_EQ(texture->SetLOD(3), 0u);
    Fill(WHITE);
    EXPECT_EQ(Pixel(), 0xFF000003);     // nothing finer is used
    EXPECT_EQ(texture->SetLOD(0), 3u);
    device->SetSamplerState(0, D3DSAMP_MIPMAPLODBIAS, std::bit_cast<DWORD>(1.0f));
    Fill(WHITE);
    EXPECT_EQ(Pixel(), 0xFF000002);
    device->SetSamplerState(0, D3DSAMP_MIPFILTER, D3DTEXF_NONE);
    Fill(WHITE);
    EXPECT_EQ(Pixel(), 0xFF000000);
}

TEST_F(TextureTest, AreReadBeyondTheirEdgesAsTheSamplerSays)
{
    const DWORD colors[] = {RED, GREEN, BLUE, WHITE};
    const auto texture = Texture(2, 2, D3DFMT_A8R8G8B8, colors, 8, 2);
    UseTexture(texture);
    // Along u the colours of the first row, along v those of the first column.
    const struct
    {
        DWORD mode;
        float at;
        bool second;
    } cases[] = {
        {D3DTADDRESS_WRAP, -0.25f, true},   {D3DTADDRESS_WRAP, 1.25f, false},  {D3DTADDRESS_WRAP, 1.75f, true},
        {D3DTADDRESS_CLAMP, -0.75f, false}, {D3DTADDRESS_CLAMP, 1.25f, true},  {D3DTADDRESS_CLAMP, 3.25f, true},
        {D3DTADDRESS_MIRROR, -0.75f, true}, {D3DTADDRESS_MIRROR, 1.25f, true}, {D3DTADDRESS_MIRROR, 1.75f, false},
    };
    for (const auto& c : cases)
    {
        device->SetSamplerState(0, D3DSAMP_ADDRESSU, c.mode);
        device->SetSamplerState(0, D3DSAMP_ADDRESSV, D3DTADDRESS_WRAP);
        EXPECT_EQ(Shown(c.at, 0.25f), c.second ? GREEN : RED) << "u " << c.at << ", mode " << c.mode;
        device->SetSamplerState(0, D3DSAMP_ADDRESSU, D3DTADDRESS_WRAP);
        device->SetSamplerState(0, D3DSAMP_ADDRESSV, c.mode);
        EXPECT_EQ(Shown(0.25f, c.at), c.second ? BLUE : RED) << "v " << c.at << ", mode " << c.mode;
    }

    // No border shines in where a clamped texture is smoothed.
    device->SetSamplerState(0, D3DSAMP_MAGFILTER, D3DTEXF_LINEAR);
    device->SetSamplerState(0, D3DSAMP_ADDRESSU, D3DTADDRESS_CLAMP);
    device->SetSamplerState(0, D3DSAMP_ADDRESSV, D3DTADDRESS_CLAMP);
    EXPECT_EQ(Shown(0, 0), RED);
    EXPECT_EQ(Shown(1, 0), GREEN);
    EXPECT_EQ(Shown(1, 1), WHITE);
}

TEST_F(TextureTest, CoordinatesAreDividedAndTransformed)
{
    const DWORD colors[] = {RED, GREEN, BLUE, WHITE};
    const auto texture = Texture(4, 1, D3DFMT_A8R8G8B8, colors, 16, 1);
    UseTexture(texture);
    const float vertices[3][5] = {{-1, 1, 0, 0.375f, 0}, {3, 1, 0, 0.375f, 0}, {-1, -3, 0, 0.375f, 0}};
    const auto shown = [&]
    {
        EXPECT_EQ(device->DrawPrimitiveUP(D3DPT_TRIANGLELIST, 1, vertices, sizeof vertices[0]), D3D_OK);
        return Pixel();
    };
    device->SetFVF(D3DFVF_XYZ | D3DFVF_TEX1);
    EXPECT_EQ(shown(), GREEN);
    D3DMATRIX moved = {{{1, 0, 0, 0}, {0, 1, 0, 0}, {0.25f, 0, 1, 0}, {0, 0, 0, 1}}};
    device->SetTransform(D3DTS_TEXTURE0, &moved);
    device->SetTextureStageState(0, D3DTSS_TEXTURETRANSFORMFLAGS, D3DTTFF_COUNT2);
    EXPECT_EQ(shown(), BLUE);

    const std::vector<DWORD> code =
        ShdAssemble("vs_1_1\ndcl_position v0\ndcl_texcoord v1\nmov oPos, v0\nmov oT0.xy, v1\nmov oT0.w, c0").tokens;
    Held<IDirect3DVertexShader9> shader;
    ASSERT_EQ(device->CreateVertexShader(code.data(), shader.Out()), D3D_OK);
    device->SetVertexShader(shader);
    const float half[4] = {0, 0, 0, 0.5f};
    device->SetVertexShaderConstantF(0, half, 1);
    device->SetTextureStageState(0, D3DTSS_TEXTURETRANSFORMFLAGS, D3DTTFF_PROJECTED);
    EXPECT_EQ(shown(), WHITE);
    device->SetTextureStageState(0, D3DTSS_TEXTURETRANSFORMFLAGS, D3DTTFF_DISABLE);
    EXPECT_EQ(shown(), GREEN);
}

TEST_F(TextureTest, LocksShowWhatIsThereAndChangeTheirRectangle)
{
    Held<IDirect3DTexture9> texture;
    ASSERT_EQ(device->CreateTexture(4, 4, 1, 0, D3DFMT_A8R8G8B8, D3DPOOL_MANAGED, texture.Out(), nullptr), D3D_OK);
    PaintLevel(texture, 0, 4, RED);
    const RECT corner = {2, 2, 4, 4};
    D3DLOCKED_RECT locked;
    ASSERT_EQ(texture->LockRect(0, &locked, &corner, 0), D3D_OK);
    EXPECT_EQ(texture->LockRect(0, &locked, nullptr, 0), D3DERR_INVALIDCALL);
    EXPECT_EQ(*static_cast<DWORD*>(locked.pBits), RED);
    Paint(locked, 2, 2, GREEN);
    ASSERT_EQ(texture->UnlockRect(0), D3D_OK);
    EXPECT_EQ(texture->UnlockRect(0), D3DERR_INVALIDCALL);

    ASSERT_EQ(texture->LockRect(0, &locked, nullptr, D3DLOCK_READONLY), D3D_OK);
    Paint(locked, 4, 4, BLUE);     // goes nowhere
    texture->UnlockRect(0);
    UseTexture(texture);
    EXPECT_EQ(Shown(0.1f, 0.1f), RED);
    EXPECT_EQ(Shown(0.6f, 0.6f), GREEN);
}

// As sheets of letters are updated: all levels are locked, one rectangle is written, then named.
TEST_F(TextureTest, UpdatesOneRectangleOfAllLevels)
{
    for (const D3DPOOL pool : {D3DPOOL_MANAGED, D3DPOOL_SYSTEMMEM})
    {
        Held<IDirect3DTexture9> texture, shown;
        ASSERT_EQ(device->CreateTexture(8, 8, 2, 0, D3DFMT_A8R8G8B8, pool, texture.Out(), nullptr), D3D_OK);
        if (pool == D3DPOOL_SYSTEMMEM)
        {
            ASSERT_EQ(device->CreateTexture(8, 8, 2, 0, D3DFMT_A8R8G8B8, D3DPOOL_DEFAULT, shown.Out(), nullptr),
                      D3D_OK);
        }
        const auto update = [&]
        {
            if (shown)
            {
                EXPECT_EQ(device->UpdateTexture(texture, shown), D3D_OK);
            }
        };
        PaintLevel(texture, 0, 8, RED);
        PaintLevel(texture, 1, 4, RED);
        update();
        for (const DWORD color : {GREEN, BLUE})
        {
            D3DLOCKED_RECT locked;
            for (UINT level = 0; level < 2; ++level)
            {
                ASSERT_EQ(texture->LockRect(level, &locked, nullptr, D3DLOCK_NO_DIRTY_UPDATE), D3D_OK);
                EXPECT_EQ(*static_cast<DWORD*>(locked.pBits), color == GREEN ? RED : GREEN);
                Paint(locked, 8 >> level, 8 >> level, color);
                ASSERT_EQ(texture->UnlockRect(level), D3D_OK);
            }
            const RECT changed = {0, 0, 3, 8};
            ASSERT_EQ(texture->AddDirtyRect(&changed), D3D_OK);
            update();
            UseTexture(shown ? shown : texture);
            EXPECT_EQ(Shown(2.5f / 8, 0.9f), color) << "pool " << pool;
            EXPECT_EQ(Shown(3.5f / 8, 0.9f), RED);
            device->SetSamplerState(0, D3DSAMP_MIPFILTER, D3DTEXF_POINT);
            Fill(0, 0, 4, 4, WHITE);           // the second level, pixel for pixel
            EXPECT_EQ(Pixel(1, 3), color);     // half of what this one stands for has changed
            EXPECT_EQ(Pixel(2, 3), RED);
            device->SetSamplerState(0, D3DSAMP_MIPFILTER, D3DTEXF_NONE);
        }
    }
}

TEST_F(TextureTest, KeepsPixelsInMemoryOnlyWhileUpdatesCome)
{
    Held<IDirect3DTexture9> texture;
    ASSERT_EQ(device->CreateTexture(8, 8, 1, 0, D3DFMT_A8R8G8B8, D3DPOOL_MANAGED, texture.Out(), nullptr), D3D_OK);
    PaintLevel(texture, 0, 8, RED);

    // Writes blue everywhere, but names the left half only. Answers what the right half was in memory.
    const auto update = [&]
    {
        const RECT left = {0, 0, 4, 8};
        D3DLOCKED_RECT locked;
        EXPECT_EQ(texture->LockRect(0, &locked, nullptr, D3DLOCK_NO_DIRTY_UPDATE), D3D_OK);
        const DWORD right = static_cast<DWORD*>(locked.pBits)[7];
        Paint(locked, 8, 8, BLUE);
        EXPECT_EQ(texture->UnlockRect(0), D3D_OK);
        EXPECT_EQ(texture->AddDirtyRect(&left), D3D_OK);
        return right;
    };
    EXPECT_EQ(update(), RED);
    EXPECT_EQ(update(), BLUE);
    device->EndScene();
    for (int frame = 0; frame < 1000; ++frame)
        ASSERT_EQ(device->Present(nullptr, nullptr, 0, nullptr), D3D_OK);
    EXPECT_EQ(update(), RED);     // as the texture is
}

TEST_F(TextureTest, UpdatesWholeBlocksOfCompressedPixels)
{
    Held<IDirect3DTexture9> texture;
    ASSERT_EQ(device->CreateTexture(16, 8, 0, 0, D3DFMT_DXT1, D3DPOOL_MANAGED, texture.Out(), nullptr), D3D_OK);
    const auto paint = [&](WORD color, DWORD flags)
    {
        for (UINT level = 0; level < 5; ++level)
        {
            D3DLOCKED_RECT locked;
            ASSERT_EQ(texture->LockRect(level, &locked, nullptr, flags), D3D_OK);
            const UINT across = std::max(4u >> level, 1u), down = std::max(2u >> level, 1u);
            EXPECT_EQ(locked.Pitch, static_cast<INT>(across * 8));
            for (UINT i = 0; i < across * down; ++i)
                static_cast<uint64_t*>(locked.pBits)[i] = color;
            texture->UnlockRect(level);
        }
    };
    paint(0xF800, 0);
    paint(0x001F, D3DLOCK_NO_DIRTY_UPDATE);
    const RECT changed = {5, 5, 6, 6};
    texture->AddDirtyRect(&changed);
    UseTexture(texture);
    EXPECT_EQ(Shown(4.5f / 16, 4.5f / 8), BLUE);
    EXPECT_EQ(Shown(3.5f / 16, 4.5f / 8), RED);
    EXPECT_EQ(Shown(4.5f / 16, 3.5f / 8), RED);
    EXPECT_EQ(Shown(8.5f / 16, 4.5f / 8), RED);
}

TEST_F(TextureTest, CubesAreLookedUpByDirection)
{
    Held<IDirect3DCubeTexture9> cube;
    ASSERT_EQ(device->CreateCubeTexture(2, 1, 0, D3DFMT_A8R8G8B8, D3DPOOL_MANAGED, cube.Out(), nullptr), D3D_OK);
    for (DWORD face = 0; face < 6; ++face)
    {
        D3DLOCKED_RECT locked;
        ASSERT_EQ(cube->LockRect(static_cast<D3DCUBEMAP_FACES>(face), 0, &locked, nullptr, 0), D3D_OK);
        Paint(locked, 2, 2, 0xFF000000 | face);
        ASSERT_EQ(cube->UnlockRect(static_cast<D3DCUBEMAP_FACES>(face), 0), D3D_OK);
    }
    const std::vector<DWORD> vertexCode = ShdAssemble("vs_1_1\ndcl_position v0\nmov oPos, v0\nmov oT0, c0").tokens;
    const std::vector<DWORD> pixelCode = ShdAssemble("ps_1_1\ntex t0\nmov r0, t0").tokens;
    Held<IDirect3DVertexShader9> vertexShader;
    Held<IDirect3DPixelShader9> pixelShader;
    ASSERT_EQ(device->CreateVertexShader(vertexCode.data(), vertexShader.Out()), D3D_OK);
    ASSERT_EQ(device->CreatePixelShader(pixelCode.data(), pixelShader.Out()), D3D_OK);
    device->SetVertexShader(vertexShader);
    device->SetFVF(D3DFVF_XYZ);
    UseTexture(cube);
    const float vertices[] = {-1, 1, 0, 3, 1, 0, -1, -3, 0};
    const float directions[6][4] = {{1, 0.1f, 0.2f}, {-1, 0.1f, 0}, {0, 1, 0.3f},
                                    {0.2f, -1, 0},   {0, 0.1f, 1},  {0.1f, 0, -1}};
    for (const bool shader : {false, true})
    {
        device->SetPixelShader(shader ? static_cast<IDirect3DPixelShader9*>(pixelShader) : nullptr);
        for (DWORD face = 0; face < 6; ++face)
        {
            device->SetVertexShaderConstantF(0, directions[face], 1);
            ASSERT_EQ(device->DrawPrimitiveUP(D3DPT_TRIANGLELIST, 1, vertices, 12), D3D_OK);
            EXPECT_EQ(Pixel(), 0xFF000000 | face) << (shader ? "shader" : "stages");
        }
    }
}

TEST_F(TextureTest, AreDrawnIntoCopiedAndReadBack)
{
    Held<IDirect3DTexture9> texture;
    Held<IDirect3DSurface9> surface, back, depth;
    ASSERT_EQ(
        device->CreateTexture(8, 4, 1, D3DUSAGE_RENDERTARGET, D3DFMT_X8R8G8B8, D3DPOOL_DEFAULT, texture.Out(), nullptr),
        D3D_OK);
    ASSERT_EQ(texture->GetSurfaceLevel(0, surface.Out()), D3D_OK);
    device->GetBackBuffer(0, 0, D3DBACKBUFFER_TYPE_MONO, back.Out());
    device->GetDepthStencilSurface(depth.Out());
    D3DLOCKED_RECT locked;
    EXPECT_EQ(texture->LockRect(0, &locked, nullptr, 0), D3DERR_INVALIDCALL);

    ASSERT_EQ(device->SetRenderTarget(0, surface), D3D_OK);     // and the viewport is all of it
    device->Clear(0, nullptr, D3DCLEAR_TARGET, BLUE, 1, 0);
    Fill(0, 0, 4, 2, RED);
    std::vector<DWORD> expected(32, BLUE);
    for (const size_t i : {0, 1, 2, 3, 8, 9, 10, 11})
        expected[i] = RED;
    EXPECT_EQ(Read(surface), expected);

    ASSERT_EQ(device->SetRenderTarget(0, back), D3D_OK);
    UseTexture(texture);
    Fill(WHITE);
    EXPECT_EQ(Pixel(0, 0), RED);     // its first row is its top
    EXPECT_EQ(Pixel(SIZE - 1, 0), BLUE);
    EXPECT_EQ(Pixel(0, SIZE - 1), BLUE);

    const RECT from = {4, 2, 8, 4}, to = {0, 0, 8, 8};
    ASSERT_EQ(device->StretchRect(surface, &from, back, &to, D3DTEXF_POINT), D3D_OK);
    EXPECT_EQ(Pixel(7, 7), BLUE);
    EXPECT_EQ(Pixel(0, 0), BLUE);
    EXPECT_EQ(device->StretchRect(surface, nullptr, surface, nullptr, D3DTEXF_POINT), D3DERR_INVALIDCALL);
    EXPECT_EQ(device->StretchRect(surface, &to, back, nullptr, D3DTEXF_POINT), D3DERR_INVALIDCALL);

    // A target without a depth buffer draws as if there were no test.
    device->SetRenderState(D3DRS_ZENABLE, 1);
    device->SetRenderState(D3DRS_ZFUNC, D3DCMP_NEVER);
    device->SetTextureStageState(0, D3DTSS_COLORARG1, D3DTA_DIFFUSE);
    Fill(GREEN);
    EXPECT_EQ(Pixel(), BLUE);
    ASSERT_EQ(device->SetDepthStencilSurface(nullptr), D3D_OK);
    Fill(GREEN);
    EXPECT_EQ(Pixel(), GREEN);
    EXPECT_EQ(device->Clear(0, nullptr, D3DCLEAR_ZBUFFER, 0, 1, 0), D3DERR_INVALIDCALL);
}

TEST_F(TextureTest, SamplesAreResolvedIntoTheirAverage)
{
    Held<IDirect3DSurface9> samples, plain, back;
    ASSERT_EQ(device->CreateRenderTarget(SIZE, SIZE, D3DFMT_A8R8G8B8, D3DMULTISAMPLE_4_SAMPLES, 0, FALSE, samples.Out(),
                                         nullptr),
              D3D_OK);
    ASSERT_EQ(
        device->CreateRenderTarget(SIZE, SIZE, D3DFMT_A8R8G8B8, D3DMULTISAMPLE_NONE, 0, FALSE, plain.Out(), nullptr),
        D3D_OK);
    device->GetBackBuffer(0, 0, D3DBACKBUFFER_TYPE_MONO, back.Out());
    device->SetDepthStencilSurface(nullptr);
    ASSERT_EQ(device->SetRenderTarget(0, samples), D3D_OK);
    device->Clear(0, nullptr, D3DCLEAR_TARGET, 0, 1, 0);
    const auto corner = [](float x, float y) { return FlatVertex{x, y, 0, 1, WHITE, 0, 0}; };
    const FlatVertex half[] = {corner(-1, -1), corner(4, -1), corner(-1, 40),
                               corner(-1, 40), corner(4, -1), corner(4, 40)};
    device->DrawPrimitiveUP(D3DPT_TRIANGLELIST, 2, half, sizeof(FlatVertex));
    ASSERT_EQ(device->StretchRect(samples, nullptr, plain, nullptr, D3DTEXF_POINT), D3D_OK);
    const std::vector<DWORD> pixels = Read(plain);
    EXPECT_EQ(pixels[3], WHITE);
    EXPECT_EQ(pixels[5], 0u);
    EXPECT_GT(pixels[4] & 0xFF, 0x20u);     // the edge runs through the middle of it
    EXPECT_LT(pixels[4] & 0xFF, 0xE0u);
    const RECT quarter = {0, 0, 4, 4};
    ASSERT_EQ(device->StretchRect(samples, &quarter, back, nullptr, D3DTEXF_POINT), D3D_OK);
    EXPECT_EQ(Pixel(), WHITE);
}
