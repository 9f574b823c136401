// What ends up in the target, against values worked out by hand.
#include "Win/Direct3D/Direct3DFixture.h"

#include <cmath>

namespace
{
using PixelTest = Direct3DTest;

constexpr DWORD RED = 0xFFFF0000, GREEN = 0xFF00FF00, BLUE = 0xFF0000FF, WHITE = 0xFFFFFFFF;

int Channel(DWORD argb, int index)
{
    return static_cast<int>(argb >> (8 * index) & 0xFF);
}

// Rounding may differ by one between cards.
testing::AssertionResult Near(DWORD actual, DWORD expected)
{
    for (int i = 0; i < 4; ++i)
        if (std::abs(Channel(actual, i) - Channel(expected, i)) > 1)
            return testing::AssertionFailure() << std::hex << "is " << actual << ", expected " << expected;
    return testing::AssertionSuccess();
}
}

TEST_F(PixelTest, TexelsLandOnTheirPixels)
{
    std::vector<DWORD> picture(SIZE * SIZE);
    for (DWORD i = 0; i < picture.size(); ++i)
        picture[i] = 0xFF000000 | i * 0x010307;
    const auto texture = Texture(SIZE, SIZE, D3DFMT_A8R8G8B8, picture.data(), SIZE * 4, SIZE);
    UseTexture(texture);
    for (const DWORD filter : {D3DTEXF_POINT, D3DTEXF_LINEAR})
    {
        device->SetSamplerState(0, D3DSAMP_MAGFILTER, filter);
        device->SetSamplerState(0, D3DSAMP_MINFILTER, filter);
        device->Clear(0, nullptr, D3DCLEAR_TARGET, 0, 1, 0);
        Fill(WHITE);
        EXPECT_EQ(Read(), picture) << "filter " << filter;
    }
}

TEST_F(PixelTest, EdgesOnPixelCentresBelongToOneTriangle)
{
    // Whole numbers are pixel centres: left and top edges own theirs, right and bottom ones don't.
    const auto corner = [](float x, float y, DWORD color) { return FlatVertex{x, y, 0, 1, color, 0, 0}; };
    device->SetRenderState(D3DRS_ALPHABLENDENABLE, 1);
    device->SetRenderState(D3DRS_DESTBLEND, D3DBLEND_ONE);
    std::vector<FlatVertex> vertices;
    for (const auto [x0, y0, x1, y1] : {std::array{2.f, 3.f, 7.f, 9.f}, std::array{7.f, 3.f, 12.f, 9.f},
                                        std::array{2.f, 9.f, 7.f, 14.f}, std::array{7.f, 9.f, 12.f, 14.f}})
        for (const auto& v : {corner(x0, y0, 0x00000010), corner(x1, y0, 0x00000010), corner(x0, y1, 0x00000010),
                              corner(x0, y1, 0x00000010), corner(x1, y0, 0x00000010), corner(x1, y1, 0x00000010)})
            vertices.push_back(v);
    device->DrawPrimitiveUP(D3DPT_TRIANGLELIST, static_cast<UINT>(vertices.size() / 3), vertices.data(),
                            sizeof(FlatVertex));
    const std::vector<DWORD> pixels = Read();
    for (UINT y = 0; y < SIZE; ++y)
        for (UINT x = 0; x < SIZE; ++x)
            EXPECT_EQ(pixels[y * SIZE + x], x >= 2 && x < 12 && y >= 3 && y < 14 ? 0x10u : 0u) << x << ", " << y;
}

TEST_F(PixelTest, LinesEndBeforeTheirLastPixel)
{
    const auto corner = [](float x, float y) { return FlatVertex{x, y, 0, 1, RED, 0, 0}; };
    const FlatVertex strip[] = {corner(2, 3), corner(9, 3), corner(9, 8)};
    ASSERT_EQ(device->DrawPrimitiveUP(D3DPT_LINESTRIP, 2, strip, sizeof(FlatVertex)), D3D_OK);
    const FlatVertex list[] = {corner(1, 12), corner(5, 12), corner(8, 12), corner(11, 12)};
    ASSERT_EQ(device->DrawPrimitiveUP(D3DPT_LINELIST, 2, list, sizeof(FlatVertex)), D3D_OK);
    const std::vector<DWORD> pixels = Read();
    for (UINT y = 0; y < SIZE; ++y)
        for (UINT x = 0; x < SIZE; ++x)
        {
            const bool drawn = (y == 3 && x >= 2 && x < 9) || (x == 9 && y >= 3 && y < 8) ||
                               (y == 12 && ((x >= 1 && x < 5) || (x >= 8 && x < 11)));
            EXPECT_EQ(pixels[y * SIZE + x], drawn ? RED : 0) << x << ", " << y;
        }

    device->SetRenderState(D3DRS_FILLMODE, D3DFILL_WIREFRAME);
    Fill(2, 2, 14, 14, GREEN);
    EXPECT_EQ(Pixel(5, 5), 0u);     // within one triangle
}

TEST_F(PixelTest, SixteenBitBackBuffersAreReadAsSuch)
{
    device->EndScene();
    parameters.BackBufferFormat = D3DFMT_R5G6B5;
    ASSERT_EQ(device->Reset(&parameters), D3D_OK);
    device->Clear(0, nullptr, D3DCLEAR_TARGET, 0xFFFF8208, 1, 0);
    Held<IDirect3DSurface9> back, memory;
    ASSERT_EQ(device->GetBackBuffer(0, 0, D3DBACKBUFFER_TYPE_MONO, back.Out()), D3D_OK);
    ASSERT_EQ(device->CreateOffscreenPlainSurface(SIZE, SIZE, D3DFMT_R5G6B5, D3DPOOL_SYSTEMMEM, memory.Out(), nullptr),
              D3D_OK);
    ASSERT_EQ(device->GetRenderTargetData(back, memory), D3D_OK);
    D3DLOCKED_RECT locked;
    ASSERT_EQ(memory->LockRect(&locked, nullptr, D3DLOCK_READONLY), D3D_OK);
    EXPECT_EQ(*static_cast<WORD*>(locked.pBits), 31 << 11 | 32 << 5 | 1);
    memory->UnlockRect();
}

TEST_F(PixelTest, TexturesReadAsTheirFormatSays)
{
    const struct
    {
        D3DFORMAT format;
        std::vector<BYTE> pixel;
        DWORD argb;
    } cases[] = {
        {D3DFMT_A8R8G8B8, {0x12, 0x34, 0x56, 0x78}, 0x78563412},
        {D3DFMT_X8R8G8B8, {0x12, 0x34, 0x56, 0x78}, 0xFF563412},
        {D3DFMT_R5G6B5, {0x1F, 0x80}, 0xFF8400FF},     // 16/31, 0/63, 31/31
        {D3DFMT_X1R5G5B5, {0x00, 0x7C}, 0xFFFF0000},
        {D3DFMT_A1R5G5B5, {0xE0, 0x03}, 0x0000FF00},
        {D3DFMT_A4R4G4B4, {0x21, 0x43}, 0x44332211},
        {D3DFMT_A8, {0x9A}, 0x9A000000},
        {D3DFMT_L8, {0x9A}, 0xFF9A9A9A},
        {D3DFMT_A8L8, {0x12, 0x9A}, 0x9A121212},
        {D3DFMT_V8U8, {0x7F, 0x81}, 0xFFFF00FF},     // 1 and -1, which no target holds
        {D3DFMT_R32F, {0x00, 0x00, 0x00, 0x3F}, 0xFF80FFFF},
    };
    for (const auto& c : cases)
    {
        const auto texture = Texture(1, 1, c.format, c.pixel.data(), static_cast<UINT>(c.pixel.size()), 1);
        UseTexture(texture);
        Fill(WHITE);
        EXPECT_TRUE(Near(Pixel(), c.argb)) << "format " << c.format;
    }

    // A block of red and blue, halves and thirds between them, and of alphas; DXT1 has a clear one.
    const std::vector<BYTE> colors = {0x00, 0xF8, 0x1F, 0x00, 0xE4, 0xE4, 0xE4, 0xE4};     // red, blue, 2/3, 1/3 a row
    const std::vector<BYTE> clear = {0x1F, 0x00, 0x00, 0xF8, 0xE4, 0xE4, 0xE4, 0xE4};
    std::vector<BYTE> dxt3 = {0xF0, 0x84, 0xF0, 0x84, 0xF0, 0x84, 0xF0, 0x84};     // 0, 15, 4 and 8 of 15
    std::vector<BYTE> dxt5 = {255, 0, 0x88, 0x86, 0x68, 0x88, 0x86, 0x68};         // 255, 0, 255, 0 a row: 0, 1, 2, 3
    dxt3.insert(dxt3.end(), colors.begin(), colors.end());
    dxt5.insert(dxt5.end(), colors.begin(), colors.end());
    const struct
    {
        D3DFORMAT format;
        const std::vector<BYTE>& block;
        std::array<DWORD, 4> row;
    } blocks[] = {
        {D3DFMT_DXT1, colors, {0xFFFF0000, 0xFF0000FF, 0xFFAA0055, 0xFF5500AA}},
        {D3DFMT_DXT1, clear, {0xFF0000FF, 0xFFFF0000, 0xFF800080, 0x00000000}},
        {D3DFMT_DXT3, dxt3, {0x00FF0000, 0xFF0000FF, 0x44AA0055, 0x885500AA}},
        {D3DFMT_DXT2, dxt3, {0x00FF0000, 0xFF0000FF, 0x44AA0055, 0x885500AA}},
        {D3DFMT_DXT5, dxt5, {0xFFFF0000, 0x000000FF, 0xDBAA0055, 0xB65500AA}},
    };
    for (const auto& b : blocks)
    {
        const auto texture = Texture(4, 4, b.format, b.block.data(), static_cast<UINT>(b.block.size()), 1);
        UseTexture(texture);
        Fill(0, 0, 4, 4, WHITE);
        for (UINT x = 0; x < 4; ++x)
            EXPECT_TRUE(Near(Pixel(x), b.row[x])) << "format " << b.format << ", pixel " << x;
    }
}

TEST_F(PixelTest, BlendsByItsFactors)
{
    // Source 0x80402010 over destination 0x40C08020, as the sixteen modes of materials combine them.
    constexpr float S[4] = {0x10 / 255.f, 0x20 / 255.f, 0x40 / 255.f, 0x80 / 255.f};
    constexpr float D[4] = {0x20 / 255.f, 0x80 / 255.f, 0xC0 / 255.f, 0x40 / 255.f};
    const auto factor = [&](DWORD blend, int i)
    {
        switch (blend)
        {
        case D3DBLEND_ZERO:
            return 0.f;
        case D3DBLEND_ONE:
            return 1.f;
        case D3DBLEND_SRCCOLOR:
            return S[i];
        case D3DBLEND_INVSRCCOLOR:
            return 1 - S[i];
        case D3DBLEND_SRCALPHA:
            return S[3];
        case D3DBLEND_INVSRCALPHA:
            return 1 - S[3];
        case D3DBLEND_DESTCOLOR:
            return D[i];
        default:
            ADD_FAILURE();
            return 0.f;
        }
    };
    constexpr std::pair<DWORD, DWORD> MODES[] = {{2, 1}, {2, 2}, {5, 2}, {2, 5}, {2, 4}, {5, 6}, {6, 5},
                                                 {3, 4}, {4, 3}, {2, 6}, {6, 2}, {9, 1}, {9, 3}, {1, 3}};
    for (const auto& [source, destination] : MODES)
    {
        device->Clear(0, nullptr, D3DCLEAR_TARGET, 0x40C08020, 1, 0);
        device->SetRenderState(D3DRS_ALPHABLENDENABLE, 1);
        device->SetRenderState(D3DRS_SRCBLEND, source);
        device->SetRenderState(D3DRS_DESTBLEND, destination);
        Fill(0x80402010);
        DWORD expected = 0;
        for (int i = 0; i < 4; ++i)
            expected |= static_cast<DWORD>(
                            std::lround(std::min(S[i] * factor(source, i) + D[i] * factor(destination, i), 1.f) * 255))
                        << (8 * i);
        EXPECT_TRUE(Near(Pixel(), expected)) << source << ", " << destination;
    }
}

TEST_F(PixelTest, CombinesTextureStages)
{
    const DWORD texel = 0x80C04020, diffuse = 0x40FF8040, factor = 0xC0204080;
    const auto texture = Texture(1, 1, D3DFMT_A8R8G8B8, &texel, 4, 1);
    device->SetTexture(0, texture);
    device->SetRenderState(D3DRS_TEXTUREFACTOR, factor);
    const auto t = [&](int i) { return static_cast<float>(Channel(texel, i)) / 255; };
    const auto d = [&](int i) { return static_cast<float>(Channel(diffuse, i)) / 255; };
    const auto f = [&](int i) { return static_cast<float>(Channel(factor, i)) / 255; };

    using Formula = float (*)(float a, float b, float aAlpha, float texelAlpha, float currentAlpha);
    const struct
    {
        D3DTEXTUREOP operation;
        Formula formula;
    } cases[] = {
        {D3DTOP_SELECTARG1, [](float a, float, float, float, float) { return a; }},
        {D3DTOP_SELECTARG2, [](float, float b, float, float, float) { return b; }},
        {D3DTOP_MODULATE, [](float a, float b, float, float, float) { return a * b; }},
        {D3DTOP_MODULATE2X, [](float a, float b, float, float, float) { return 2 * a * b; }},
        {D3DTOP_ADD, [](float a, float b, float, float, float) { return a + b; }},
        {D3DTOP_ADDSMOOTH, [](float a, float b, float, float, float) { return a + b - a * b; }},
        {D3DTOP_BLENDTEXTUREALPHA, [](float a, float b, float, float x, float) { return a * x + b * (1 - x); }},
        {D3DTOP_BLENDTEXTUREALPHAPM, [](float a, float b, float, float x, float) { return a + b * (1 - x); }},
        {D3DTOP_BLENDCURRENTALPHA, [](float a, float b, float, float, float x) { return a * x + b * (1 - x); }},
        {D3DTOP_MODULATEALPHA_ADDCOLOR, [](float a, float b, float x, float, float) { return a + x * b; }},
    };
    for (const auto& c : cases)
        for (const bool complement : {false, true})
        {
            device->SetTextureStageState(0, D3DTSS_COLOROP, c.operation);
            device->SetTextureStageState(0, D3DTSS_COLORARG1, D3DTA_TEXTURE | (complement ? D3DTA_COMPLEMENT : 0));
            device->SetTextureStageState(0, D3DTSS_COLORARG2, D3DTA_CURRENT);
            device->SetTextureStageState(0, D3DTSS_ALPHAOP, D3DTOP_MODULATE);
            device->SetTextureStageState(0, D3DTSS_ALPHAARG1, D3DTA_TFACTOR);
            device->SetTextureStageState(0, D3DTSS_ALPHAARG2, D3DTA_DIFFUSE);
            Fill(diffuse);
            DWORD expected = static_cast<DWORD>(std::lround(f(3) * d(3) * 255)) << 24;
            for (int i = 0; i < 3; ++i)
            {
                const float a = complement ? 1 - t(i) : t(i), alpha = complement ? 1 - t(3) : t(3);
                expected |=
                    static_cast<DWORD>(std::lround(std::clamp(c.formula(a, d(i), alpha, t(3), d(3)), 0.f, 1.f) * 255))
                    << (8 * i);
            }
            EXPECT_TRUE(Near(Pixel(), expected)) << "operation " << c.operation << (complement ? ", complement" : "");
        }
}

TEST_F(PixelTest, ChainsStagesAndBendsCoordinates)
{
    // Stage 0 moves the coordinates of stage 1 by half a texture along u: from red to blue.
    const signed char move[2] = {127, 0};
    const DWORD colors[2] = {RED, BLUE};
    const auto bump = Texture(1, 1, D3DFMT_V8U8, move, 2, 1);
    const auto picture = Texture(2, 1, D3DFMT_A8R8G8B8, colors, 8, 1);
    device->SetTexture(0, bump);
    device->SetTextureStageState(0, D3DTSS_COLOROP, D3DTOP_BUMPENVMAP);
    device->SetTextureStageState(0, D3DTSS_COLORARG1, D3DTA_TEXTURE);
    device->SetTextureStageState(0, D3DTSS_BUMPENVMAT00, std::bit_cast<DWORD>(0.5f));
    device->SetTexture(1, picture);
    device->SetTextureStageState(1, D3DTSS_TEXCOORDINDEX, 0);
    device->SetTextureStageState(1, D3DTSS_COLOROP, D3DTOP_SELECTARG1);
    device->SetTextureStageState(1, D3DTSS_ALPHAOP, D3DTOP_SELECTARG1);
    Fill(WHITE);
    EXPECT_EQ(Pixel(0), BLUE);
    EXPECT_EQ(Pixel(SIZE - 1), RED);

    // The third stage adds what the second gave and its own factor.
    device->SetTextureStageState(2, D3DTSS_COLOROP, D3DTOP_ADD);
    device->SetTextureStageState(2, D3DTSS_COLORARG1, D3DTA_TFACTOR);
    device->SetRenderState(D3DRS_TEXTUREFACTOR, GREEN);
    Fill(WHITE);
    EXPECT_EQ(Pixel(0), 0xFF00FFFF);
}

TEST_F(PixelTest, TestsAlphaAsWholeNumbers)
{
    device->SetRenderState(D3DRS_ALPHATESTENABLE, 1);
    device->SetRenderState(D3DRS_ALPHAREF, 128);
    for (DWORD function = D3DCMP_NEVER; function <= D3DCMP_ALWAYS; ++function)
        for (const DWORD alpha : {0u, 127u, 128u, 129u, 255u})
        {
            const bool pass = (function == D3DCMP_ALWAYS) || (alpha < 128 && (function - 1) & 1) ||
                              (alpha == 128 && (function - 1) & 2) || (alpha > 128 && (function - 1) & 4);
            device->Clear(0, nullptr, D3DCLEAR_TARGET, 0, 1, 0);
            device->SetRenderState(D3DRS_ALPHAFUNC, function);
            Fill(alpha << 24 | 0xFF);
            EXPECT_EQ(Pixel(), pass ? alpha << 24 | 0xFF : 0) << "function " << function << ", alpha " << alpha;
        }
}

TEST_F(PixelTest, ClearsTheViewportAndItsRectangles)
{
    const D3DVIEWPORT9 lowerLeft = {0, SIZE / 2, SIZE / 2, SIZE / 2, 0, 1};
    device->SetViewport(&lowerLeft);
    device->SetRenderState(D3DRS_COLORWRITEENABLE, 0);     // clearing minds no mask
    device->Clear(0, nullptr, D3DCLEAR_TARGET, RED, 1, 0);
    const D3DRECT rects[] = {{2, 0, 4, SIZE}, {6, SIZE - 1, SIZE, SIZE}};
    device->Clear(2, rects, D3DCLEAR_TARGET, GREEN, 1, 0);
    const std::vector<DWORD> pixels = Read();
    for (UINT y = 0; y < SIZE; ++y)
        for (UINT x = 0; x < SIZE; ++x)
        {
            const bool inside = x < SIZE / 2 && y >= SIZE / 2;
            const bool green = inside && ((x >= 2 && x < 4) || (x >= 6 && y == SIZE - 1));
            EXPECT_EQ(pixels[y * SIZE + x], green ? GREEN : inside ? RED : 0) << x << ", " << y;
        }
}

TEST_F(PixelTest, KeepsDepthAndStencil)
{
    device->SetRenderState(D3DRS_ZENABLE, 1);
    Fill(0, 0, SIZE, 8, RED, 0.25f);
    Fill(GREEN, 0.5f);
    EXPECT_EQ(Pixel(0, 0), RED);
    EXPECT_EQ(Pixel(0, 8), GREEN);
    device->Clear(0, nullptr, D3DCLEAR_ZBUFFER, 0, 0.1f, 0);
    Fill(BLUE, 0.2f);
    EXPECT_EQ(Pixel(0, 0), RED);

    device->SetRenderState(D3DRS_ZENABLE, 0);
    device->SetRenderState(D3DRS_STENCILENABLE, 1);
    device->SetRenderState(D3DRS_STENCILPASS, D3DSTENCILOP_INCRSAT);
    device->Clear(0, nullptr, D3DCLEAR_STENCIL, 0, 1, 7);
    Fill(0, 0, 8, SIZE, RED);
    device->SetRenderState(D3DRS_STENCILREF, 7);
    device->SetRenderState(D3DRS_STENCILFUNC, D3DCMP_LESS);
    Fill(BLUE);
    EXPECT_EQ(Pixel(0, 0), BLUE);     // 7 is less than 8
    EXPECT_EQ(Pixel(8, 0), RED);
    device->SetRenderState(D3DRS_STENCILFUNC, D3DCMP_NEVER);
    Fill(GREEN);
    device->Clear(0, nullptr, D3DCLEAR_STENCIL, 0, 1, 0);
    device->SetRenderState(D3DRS_STENCILENABLE, 0);
    Fill(GREEN);
    EXPECT_EQ(Pixel(0, 0), GREEN);
}

TEST_F(PixelTest, CullsByTheTurnOnTheScreen)
{
    const auto corner = [](float x, float y) { return FlatVertex{x, y, 0, 1, RED, 0, 0}; };
    const FlatVertex clockwise[] = {corner(-1, -1), corner(40, -1), corner(-1, 40)};
    const FlatVertex counter[] = {corner(-1, -1), corner(-1, 40), corner(40, -1)};
    for (const DWORD mode : {D3DCULL_NONE, D3DCULL_CW, D3DCULL_CCW})
    {
        device->SetRenderState(D3DRS_CULLMODE, mode);
        device->Clear(0, nullptr, D3DCLEAR_TARGET, 0, 1, 0);
        device->DrawPrimitiveUP(D3DPT_TRIANGLELIST, 1, clockwise, sizeof(FlatVertex));
        EXPECT_EQ(Pixel(), mode == D3DCULL_CW ? 0 : RED);
        device->Clear(0, nullptr, D3DCLEAR_TARGET, 0, 1, 0);
        device->DrawPrimitiveUP(D3DPT_TRIANGLELIST, 1, counter, sizeof(FlatVertex));
        EXPECT_EQ(Pixel(), mode == D3DCULL_CCW ? 0 : RED);
    }
}
