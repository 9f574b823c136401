// What is made of an adapter's own words, of its driver's known faults, and of its memory.
#include "Device/Dx9Fixture.h"
#include "Win/System.h"

namespace
{
constexpr uint64_t Version(uint64_t a, uint64_t b, uint64_t c, uint64_t d)
{
    return a << 48 | b << 32 | c << 16 | d;
}

class Adapter : public testing::Test
{
protected:
    ~Adapter() override { RecordingRoot::Leave(); }

    static Dx9Adapter Describe()
    {
        IDirect3D9* root = RecordingRoot::Create(D3D_SDK_VERSION);
        Dx9EnumBuildAdapters(root);
        Dx9Adapter adapter;
        EXPECT_TRUE(Dx9EnumCopyAdapter(0, adapter));
        EXPECT_FALSE(Dx9EnumCopyAdapter(1, adapter));
        Dx9EnumFreeAdapters();
        root->Release();
        return adapter;
    }

    static Dx9Adapter Describe(uint32_t vendor, uint32_t device, uint64_t version)
    {
        RecordingRoot::s_identifier = [=](D3DADAPTER_IDENTIFIER9& identifier)
        {
            identifier.VendorId = vendor;
            identifier.DeviceId = device;
            identifier.DriverVersion.QuadPart = version;
        };
        return Describe();
    }
};
}

// Some workarounds are for Direct3D 9 alone.
TEST_F(Adapter, OldSystemsCostDirect3D8NoShaders)
{
    constexpr uint32_t NO_SHADERS = DX9_NO_PIXEL_SHADERS | DX9_NO_VERTEX_SHADERS;
    const DWORD version = GetVersion();
    WinSetVersion(4, 10, 1998);
    for (const Dx9Version* each : {&DX9_VERSION_8, &DX9_VERSION_9})
    {
        g_dx9Version = each;
        const Dx9Adapter adapter = Describe(0, 0, 0);
        EXPECT_EQ(adapter.compat, each == &DX9_VERSION_9 ? NO_SHADERS | DX9_CLIP_IN_PROJECTION : 0u);
        EXPECT_EQ(adapter.value19, each == &DX9_VERSION_9 ? 2u : 1u);
    }
    WinSetVersion(version & 0xFF, version >> 8 & 0xFF, version >> 16);
}

TEST_F(Adapter, WorksAroundKnownDrivers)
{
    const struct
    {
        uint32_t vendor, device;
        uint64_t version;
        uint32_t compat, value19, value20;
        const char16_t* name;
    } cases[] = {
        {0, 0, 0, 0x1, 2, 2, u""},
        // Two chips claim this device; the first one counts.
        {0x1002, 0x4337, Version(4, 14, 10, 6100), 0x400041, 2, 2, u"ati"},
        {0x10DE, 0x0324, Version(7, 0, 0, 0), 0x1002001, 0, 1, u"nvidia"},
        {0x10DE, 0x0300, Version(6, 14, 10, 5668), 0x1402209, 1, 1, u"nvidia"},
        {0x10DE, 0x0300, Version(6, 14, 10, 5673), 0x1402001, 1, 1, u"nvidia"},
        {0x8086, 0x7800, Version(6, 0, 0, 0), 0x8000081, 0, 0, u"intel"},
        {0x1023, 0x9850, 0, 0x1, 2, 2, u""},
    };
    for (const auto& c : cases)
    {
        const Dx9Adapter adapter = Describe(c.vendor, c.device, c.version);
        EXPECT_EQ(adapter.compat, c.compat) << std::hex << c.vendor << ' ' << c.device;
        EXPECT_EQ(adapter.value19, c.value19) << std::hex << c.device;
        EXPECT_EQ(adapter.value20, c.value20) << std::hex << c.device;
        EXPECT_EQ(std::u16string(adapter.vendor), c.name);
    }
}

TEST_F(Adapter, OffersShadersOnlyTogether)
{
    constexpr uint32_t VERTEX = DDI_CAP_VERTEX_SHADERS | DDI_CAP_VERTEX_SHADERS_USED;
    const struct
    {
        DWORD vertex, pixel, constants;
        uint32_t caps, registers;
    } cases[] = {
        {D3DVS_VERSION(1, 1), D3DPS_VERSION(1, 1), 96, VERTEX | DDI_CAP_PIXEL_SHADERS, 96},
        {D3DVS_VERSION(1, 1), D3DPS_VERSION(1, 4), 1024, VERTEX | DDI_CAP_PIXEL_SHADERS | DDI_CAP_PIXEL_SHADERS_1_4,
         256},
        {D3DVS_VERSION(1, 1), 0, 256, 0, 0},
        {0, D3DPS_VERSION(1, 1), 256, DDI_CAP_PIXEL_SHADERS, 0},
    };
    for (const auto& c : cases)
    {
        RecordingRoot::s_caps = [&](D3DCAPS9& caps)
        {
            caps.VertexShaderVersion = c.vertex;
            caps.PixelShaderVersion = c.pixel;
            caps.MaxVertexShaderConst = c.constants;
        };
        const Dx9Adapter adapter = Describe();
        constexpr uint32_t SHADERS =
            VERTEX | DDI_CAP_PIXEL_SHADERS | DDI_CAP_PIXEL_SHADERS_1_4 | DDI_CAP_PIXEL_SHADERS_2;
        EXPECT_EQ(adapter.caps & SHADERS, c.caps);
        EXPECT_EQ(adapter.vertexConstants, c.registers);
    }
}

TEST_F(Adapter, OffersAntiAliasingByQualities)
{
    RecordingRoot::s_multisample = false;
    const struct
    {
        uint32_t vendor;
        DWORD qualities;
        uint32_t caps;
        std::vector<uint32_t> levels;
    } cases[] = {
        {0x10DE, 2, 0x700, {0, 0, 1, 2}},
        {0x10DE, 1, 0x300, {0, 0, 1, 2}},
        {0x1002, 1, 0x500, {0, 0, 0, 1}},
        {0x1002, 0, 0, {}},
    };
    for (const auto& c : cases)
    {
        RecordingRoot::s_qualities = c.qualities;
        const Dx9Adapter adapter = Describe(c.vendor, 0, Version(9, 0, 0, 0));
        EXPECT_EQ(adapter.caps & DDI_CAPS_SAMPLES, c.caps);
        ASSERT_EQ(adapter.sampleQuality != nullptr, !c.levels.empty());
        if (adapter.sampleQuality)
        {
            EXPECT_EQ(std::vector(adapter.sampleQuality, adapter.sampleQuality + 4), c.levels);
        }
    }
    // The driver that can't do it at all.
    EXPECT_EQ(Describe(0x10DE, 0x0300, Version(6, 14, 10, 5668)).caps & DDI_CAPS_SAMPLES, 0u);
}

TEST_F(Adapter, LargeMemoriesCountAsLarge)
{
    EXPECT_EQ(Dx9ClampVideoMemory(256ull << 20), 256u << 20);
    EXPECT_EQ(Dx9ClampVideoMemory(4ull << 30), 0xFFF00000u);
    EXPECT_EQ(Dx9ClampVideoMemory(24ull << 30), 0xFFF00000u);
    EXPECT_GE(Dx9ClampVideoMemory(0), 32u << 20);
}
