#include "Win/Direct3D8.h"

#include "Win/Direct3D/Direct3DFixture.h"

namespace
{
constexpr DWORD RED = 0xFFFF0000, GREEN = 0xFF00FF00, BLUE = 0xFF0000FF;

struct Vertex
{
    float x, y, z;
    DWORD color;
};
constexpr DWORD LAYOUT[] = {D3DVSD_STREAM(0), D3DVSD_REG(0, D3DDECLTYPE_FLOAT3), D3DVSD_REG(5, D3DDECLTYPE_D3DCOLOR),
                            D3DVSD_END};

class Direct3D8 : public Direct3DTest
{
protected:
    void SetUp() override
    {
        Direct3DTest::SetUp();
        root8 = Direct3DCreate8(D3D_SDK_VERSION_8);
        ASSERT_TRUE(root8);
        ASSERT_EQ(
            root8->CreateDevice(0, D3DDEVTYPE_HAL, 0, D3DCREATE_HARDWARE_VERTEXPROCESSING, &parameters, device.Out()),
            D3D_OK);
        Start();
        device8 = static_cast<IDirect3DDevice8*>(static_cast<IDirect3DDevice9*>(device));
    }
    void TearDown() override
    {
        device.Clear();
        root8->Release();
        Direct3DTest::TearDown();
    }

    void FillScreen(DWORD color)
    {
        const Vertex a = {-1, 1, 0.5f, color}, b = {1, 1, 0.5f, color}, c = {-1, -1, 0.5f, color},
                     d = {1, -1, 0.5f, color};
        const Vertex vertices[] = {a, b, c, c, b, d};
        EXPECT_EQ(device->DrawPrimitiveUP(D3DPT_TRIANGLELIST, 2, vertices, sizeof(Vertex)), D3D_OK);
    }
    DWORD Middle() { return Read()[SIZE * SIZE / 2 + SIZE / 2]; }

    IDirect3D9* root8 = nullptr;
    IDirect3DDevice8* device8 = nullptr;
};
}

TEST_F(Direct3D8, KnowsShadersByNumbers)
{
    const std::vector<DWORD> code = ShdAssemble("vs_1_1\nmov oPos, v0\nmul oD0, v5, c3").tokens;
    DWORD shader = 0;
    ASSERT_EQ(device8->CreateVertexShader(LAYOUT, code.data(), &shader, 0), D3D_OK);
    ASSERT_EQ(device8->SetVertexShader(shader), D3D_OK);
    const float noRed[] = {0, 1, 1, 1};
    device8->SetVertexShaderConstant(3, noRed, 1);
    FillScreen(0xFFFFFF00);
    EXPECT_EQ(Middle(), GREEN);

    const std::vector<DWORD> pixels = ShdAssemble("ps_1_1\ndef c0, 0, 0, 1, 1\nmov r0, c0").tokens;
    DWORD pixelShader = 0;
    ASSERT_EQ(device8->CreatePixelShader(pixels.data(), &pixelShader), D3D_OK);
    ASSERT_EQ(device8->SetPixelShader(pixelShader), D3D_OK);
    FillScreen(RED);
    EXPECT_EQ(Middle(), BLUE);
    device8->SetPixelShader(DWORD{0});

    ASSERT_EQ(device8->SetVertexShader(FlatVertex::FVF), D3D_OK);
    Fill(RED);
    EXPECT_EQ(Middle(), RED);
    EXPECT_EQ(device8->DeleteVertexShader(shader), D3D_OK);
    EXPECT_EQ(device8->SetVertexShader(shader), D3DERR_INVALIDCALL);
    EXPECT_EQ(device8->DeletePixelShader(shader), D3DERR_INVALIDCALL);
}

TEST_F(Direct3D8, RefusesWhatOnlyLaterVersionsHave)
{
    DWORD shader = 0;
    for (const char* text : {"ps_1_4\nmov r0, c0", "ps_2_0\nmov oC0, c0"})
        EXPECT_EQ(device8->CreatePixelShader(ShdAssemble(text).tokens.data(), &shader), D3DERR_INVALIDCALL) << text;
    EXPECT_EQ(device8->CreateVertexShader(LAYOUT, ShdAssemble("vs_2_0\nmov oPos, c0").tokens.data(), &shader, 0),
              D3DERR_INVALIDCALL);
    const DWORD layouts[][4] = {{D3DVSD_END},
                                {D3DVSD_STREAM(0), D3DVSD_END},
                                {D3DVSD_STREAM(1), D3DVSD_REG(0, D3DDECLTYPE_FLOAT3), D3DVSD_END},
                                {D3DVSD_STREAM(0), D3DVSD_REG(40, D3DDECLTYPE_FLOAT3), D3DVSD_END},
                                {D3DVSD_STREAM(0), 0x12345678, D3DVSD_END}};
    for (const auto& layout : layouts)
        EXPECT_EQ(device8->CreateVertexShader(layout, nullptr, &shader, 0), D3DERR_INVALIDCALL);

    D3DCAPS9 caps;
    ASSERT_EQ(root8->GetDeviceCaps(0, D3DDEVTYPE_HAL, &caps), D3D_OK);
    EXPECT_EQ(caps.PixelShaderVersion, D3DPS_VERSION(1, 3));
    EXPECT_EQ(caps.MaxVertexShaderConst, 96u);
    EXPECT_FALSE(Direct3DCreate8(D3D_SDK_VERSION));
}

TEST_F(Direct3D8, MovesDrawsTowardsTheEye)
{
    device->SetRenderState(D3DRS_ZENABLE, 1);
    device->SetRenderState(D3DRS_ZFUNC, D3DCMP_LESS);
    Fill(RED);
    Fill(GREEN);
    EXPECT_EQ(Middle(), RED);
    device->SetRenderState(D3DRS_ZBIAS, 1);
    Fill(GREEN);
    EXPECT_EQ(Middle(), GREEN);
    device->SetRenderState(D3DRS_ZBIAS, 0);
    Fill(BLUE);
    EXPECT_EQ(Middle(), GREEN);
}
