// A device without a window, and what tests draw and read with it.
#pragma once

#include "Graphics/Shader/ShaderTokens.h"
#include "Win/Direct3D9.h"
#include "Win/Direct3DFaults.h"

#include <epoxy/gl.h>
#include <gtest/gtest.h>

#include <bit>
#include <cstdlib>
#include <cstring>
#include <utility>
#include <vector>

// Holds one reference. Out() gives the address that a creating call writes to.
template <typename T>
class Held
{
public:
    Held() = default;
    Held(Held&& other) noexcept : m_object(std::exchange(other.m_object, nullptr)) {}
    Held& operator=(Held&& other) noexcept
    {
        std::swap(m_object, other.m_object);
        return *this;
    }
    ~Held() { Clear(); }

    void Clear()
    {
        if (T* object = std::exchange(m_object, nullptr))
            object->Release();
    }
    T** Out()
    {
        Clear();
        return &m_object;
    }
    T* operator->() const { return m_object; }
    operator T*() const { return m_object; }

private:
    T* m_object = nullptr;
};

// A vertex that stands on its pixel already. Pixel centres are whole numbers.
struct FlatVertex
{
    float x, y, z, w;
    DWORD color;
    float u, v;

    static constexpr DWORD FVF = D3DFVF_XYZRHW | D3DFVF_DIFFUSE | D3DFVF_TEX1;
};

class Direct3DTest : public testing::Test
{
protected:
    static constexpr UINT SIZE = 16;

    void SetUp() override
    {
        setenv("LP_NUM_THREADS", "0", 0);     // tests already run side by side
        root = Direct3DCreate9(D3D_SDK_VERSION);
        ASSERT_TRUE(root);
        parameters = {.BackBufferWidth = SIZE,
                      .BackBufferHeight = SIZE,
                      .BackBufferFormat = D3DFMT_A8R8G8B8,
                      .SwapEffect = D3DSWAPEFFECT_DISCARD,
                      .Windowed = TRUE,
                      .EnableAutoDepthStencil = TRUE,
                      .AutoDepthStencilFormat = D3DFMT_D24S8};
        ASSERT_EQ(
            root->CreateDevice(0, D3DDEVTYPE_HAL, 0, D3DCREATE_HARDWARE_VERTEXPROCESSING, &parameters, device.Out()),
            D3D_OK);
        Start();
    }

    void TearDown() override
    {
        GfxFailNothing();
        // No test may lead OpenGL into an error.
        EXPECT_EQ(glGetError(), static_cast<GLenum>(GL_NO_ERROR));
        if (root)
            root->Release();
    }

    // States for plain coloured drawing, with a scene open and the target black and clear.
    void Start()
    {
        device->SetRenderState(D3DRS_CULLMODE, D3DCULL_NONE);
        device->SetRenderState(D3DRS_ZENABLE, 0);
        device->SetRenderState(D3DRS_LIGHTING, 0);
        device->SetTextureStageState(0, D3DTSS_COLOROP, D3DTOP_SELECTARG1);
        device->SetTextureStageState(0, D3DTSS_COLORARG1, D3DTA_DIFFUSE);
        device->SetTextureStageState(0, D3DTSS_ALPHAARG1, D3DTA_DIFFUSE);
        device->SetFVF(FlatVertex::FVF);
        device->BeginScene();
        device->Clear(0, nullptr, D3DCLEAR_TARGET | D3DCLEAR_ZBUFFER | D3DCLEAR_STENCIL, 0, 1, 0);
    }

    // Two triangles whose edges lie between pixels: exactly the pixels from left, top up to right, bottom.
    void Fill(int left, int top, int right, int bottom, DWORD color, float z = 0.5f)
    {
        const float x0 = static_cast<float>(left) - 0.5f, y0 = static_cast<float>(top) - 0.5f;
        const float x1 = static_cast<float>(right) - 0.5f, y1 = static_cast<float>(bottom) - 0.5f;
        const FlatVertex a = {x0, y0, z, 1, color, 0, 0}, b = {x1, y0, z, 1, color, 1, 0},
                         c = {x0, y1, z, 1, color, 0, 1}, d = {x1, y1, z, 1, color, 1, 1};
        const FlatVertex vertices[] = {a, b, c, c, b, d};
        EXPECT_EQ(device->DrawPrimitiveUP(D3DPT_TRIANGLELIST, 2, vertices, sizeof(FlatVertex)), D3D_OK);
    }

    void Fill(DWORD color, float z = 0.5f) { Fill(0, 0, SIZE, SIZE, color, z); }

    // The pixels of a render target, the back buffer unless another is given, row by row.
    std::vector<DWORD> Read(IDirect3DSurface9* surface = nullptr)
    {
        Held<IDirect3DSurface9> back, memory;
        if (!surface)
        {
            EXPECT_EQ(device->GetBackBuffer(0, 0, D3DBACKBUFFER_TYPE_MONO, back.Out()), D3D_OK);
            surface = back;
        }
        D3DSURFACE_DESC desc;
        surface->GetDesc(&desc);
        EXPECT_EQ(device->CreateOffscreenPlainSurface(desc.Width, desc.Height, desc.Format, D3DPOOL_SYSTEMMEM,
                                                      memory.Out(), nullptr),
                  D3D_OK);
        EXPECT_EQ(device->GetRenderTargetData(surface, memory), D3D_OK);
        D3DLOCKED_RECT locked;
        EXPECT_EQ(memory->LockRect(&locked, nullptr, D3DLOCK_READONLY), D3D_OK);
        std::vector<DWORD> pixels(size_t{desc.Width} * desc.Height);
        for (UINT y = 0; y < desc.Height; ++y)
            std::memcpy(&pixels[size_t{y} * desc.Width],
                        static_cast<BYTE*>(locked.pBits) + static_cast<size_t>(locked.Pitch) * y,
                        size_t{desc.Width} * 4);
        memory->UnlockRect();
        return pixels;
    }

    DWORD Pixel(UINT x = 0, UINT y = 0) { return Read()[size_t{y} * SIZE + x]; }

    // A texture of one level; the pixels are rows without gaps in the format given.
    Held<IDirect3DTexture9> Texture(UINT width, UINT height, D3DFORMAT format, const void* pixels, UINT rowBytes,
                                    UINT rows)
    {
        Held<IDirect3DTexture9> texture;
        EXPECT_EQ(device->CreateTexture(width, height, 1, 0, format, D3DPOOL_MANAGED, texture.Out(), nullptr), D3D_OK);
        D3DLOCKED_RECT locked;
        EXPECT_EQ(texture->LockRect(0, &locked, nullptr, 0), D3D_OK);
        for (UINT row = 0; row < rows; ++row)
            std::memcpy(static_cast<BYTE*>(locked.pBits) + static_cast<size_t>(locked.Pitch) * row,
                        static_cast<const BYTE*>(pixels) + size_t{rowBytes} * row, rowBytes);
        EXPECT_EQ(texture->UnlockRect(0), D3D_OK);
        return texture;
    }

    void UseTexture(IDirect3DBaseTexture9* texture, DWORD stage = 0)
    {
        device->SetTexture(stage, texture);
        device->SetTextureStageState(stage, D3DTSS_COLORARG1, D3DTA_TEXTURE);
        device->SetTextureStageState(stage, D3DTSS_ALPHAARG1, D3DTA_TEXTURE);
    }

    IDirect3D9* root = nullptr;
    D3DPRESENT_PARAMETERS parameters{};
    Held<IDirect3DDevice9> device;
};
