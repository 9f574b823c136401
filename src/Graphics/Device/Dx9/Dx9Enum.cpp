#include "Graphics/Device/Dx9/Dx9Int.h"
#include "Platform/Os/OsStr.h"
#include "Win/Machine.h"

#include <algorithm>

namespace
{
// Displays and textures are in true colour unless somebody asks for less.
constexpr D3DFORMAT DISPLAY_FORMAT = D3DFMT_X8R8G8B8;

constexpr uint32_t MEGABYTE = 1024 * 1024;

// For adapters that share the main memory, or whose driver doesn't tell.
constexpr uint32_t SHARED_VIDEO_MEMORY = 512 * MEGABYTE;

constexpr uint32_t LEAST_VERTEX_CONSTANTS = 96;
constexpr uint32_t MOST_VERTEX_CONSTANTS = 256;
constexpr uint32_t VERTEX_INSTRUCTIONS = 128;

constexpr uint32_t VENDOR_NVIDIA = 0x10DE;

// Which quality each level of anti-aliasing stands for, where an adapter counts in qualities.
constexpr uint32_t QUALITIES_NVIDIA[] = {0, 0, 1, 2};
constexpr uint32_t QUALITIES_OTHERS[] = {0, 0, 0, 1};

constinit Array<Dx9Adapter> s_adapters[] = {Array<Dx9Adapter>(ArrayStep(1)), Array<Dx9Adapter>(ArrayStep(2))};

// Those of the version that is at work.
Array<Dx9Adapter>& Adapters()
{
    return s_adapters[g_dx9Version == &DX9_VERSION_8];
}

// The first display adapter's own memory.
uint32_t Dx9QueryVideoMemory()
{
    return Dx9ClampVideoMemory(WinGetDisplayAdapter().localMemory);
}

uint32_t VideoMemory(uint32_t compat)
{
    // The first answer counts for the whole process.
    static const uint32_t bytes = [=]
    {
        if (compat & DX9_MEMORY_16_MB)
            return 16 * MEGABYTE;
        if (compat & DX9_MEMORY_64_MB)
            return 64 * MEGABYTE;
        return Dx9QueryVideoMemory();
    }();
    return bytes;
}

uint32_t CapsOf(const D3DCAPS9& caps, const Dx9Adapter& adapter)
{
    const struct
    {
        bool has;
        DdiCaps cap;
    } rows[] = {
        {true, DDI_CAP_WINDOWED},
        {adapter.type == D3DDEVTYPE_HAL, DDI_CAP_HARDWARE},
        {adapter.type == D3DDEVTYPE_HAL && (caps.DevCaps & D3DDEVCAPS_HWRASTERIZATION), DDI_CAP_RASTERIZER},
        {adapter.type == D3DDEVTYPE_HAL && (caps.DevCaps & D3DDEVCAPS_HWTRANSFORMANDLIGHT), DDI_CAP_TRANSFORM},
        {adapter.type == D3DDEVTYPE_REF, DDI_CAP_REFERENCE},
        {(caps.Caps2 & D3DCAPS2_FULLSCREENGAMMA) != 0, DDI_CAP_GAMMA},
        {(caps.TextureFilterCaps & D3DPTFILTERCAPS_MINFANISOTROPIC) && caps.MaxAnisotropy >= 4 &&
             !(adapter.compat & DX9_NO_ANISOTROPY),
         DDI_CAP_ANISOTROPIC},
        {(caps.TextureFilterCaps & D3DPTFILTERCAPS_MIPFLINEAR) != 0, DDI_CAP_TRILINEAR},
        {(caps.CubeTextureFilterCaps & D3DPTFILTERCAPS_MIPFPOINT) != 0, DDI_CAP_CUBE_MIPS},
        {caps.PixelShaderVersion >= D3DPS_VERSION(1, 1), DDI_CAP_PIXEL_SHADERS},
        {caps.PixelShaderVersion >= D3DPS_VERSION(1, 4), DDI_CAP_PIXEL_SHADERS_1_4},
        {caps.PixelShaderVersion >= D3DPS_VERSION(2, 0), DDI_CAP_PIXEL_SHADERS_2},
        {caps.VertexShaderVersion >= D3DVS_VERSION(1, 1), DDI_CAP_VERTEX_SHADERS},
        {(caps.TextureCaps & D3DPTEXTURECAPS_NONPOW2CONDITIONAL) || !(caps.TextureCaps & D3DPTEXTURECAPS_POW2),
         DDI_CAP_ANY_SIZE},
    };
    uint32_t found = g_dx9Version->caps;
    for (const auto& row : rows)
        if (row.has)
            found |= row.cap;
    return found;
}

// Vertex shaders are of use only beside pixel shaders, and drivers have their say.
void SettleShaders(const D3DCAPS9& caps, Dx9Adapter& adapter)
{
    if (adapter.compat & DX9_FORCE_VERTEX_SHADERS)
    {
        ED_CHECK(adapter.compat & DX9_SOFTWARE_VERTICES);
        adapter.caps |= DDI_CAP_VERTEX_SHADERS | DDI_CAP_TRANSFORM;
        adapter.vertexShaderVersion = D3DVS_VERSION(1, 1);
    }
    if (!(adapter.caps & DDI_CAP_PIXEL_SHADERS))
        adapter.caps &= ~DDI_CAP_VERTEX_SHADERS;
    if (adapter.compat & DX9_NO_PIXEL_SHADERS)
        adapter.caps &= ~DDI_CAP_PIXEL_SHADERS;
    if (adapter.compat & DX9_NO_VERTEX_SHADERS)
        adapter.caps &= ~DDI_CAP_VERTEX_SHADERS;
    if (adapter.caps & DDI_CAP_VERTEX_SHADERS)
    {
        adapter.caps |= DDI_CAP_VERTEX_SHADERS_USED;
        adapter.vertexInstructions = VERTEX_INSTRUCTIONS;
        adapter.vertexConstants =
            std::clamp<uint32_t>(caps.MaxVertexShaderConst, LEAST_VERTEX_CONSTANTS, MOST_VERTEX_CONSTANTS);
    }
}

void FindSamples(IDirect3D9* root, Dx9Adapter& adapter)
{
    if (adapter.compat & DX9_NO_MULTISAMPLE)
        return;
    const auto check = [&](D3DMULTISAMPLE_TYPE samples, DWORD* qualities)
    {
        return SUCCEEDED(
            root->CheckDeviceMultiSampleType(adapter.ordinal, adapter.type, DISPLAY_FORMAT, FALSE, samples, qualities));
    };
    if (check(D3DMULTISAMPLE_2_SAMPLES, nullptr))
        adapter.caps |= DDI_CAP_SAMPLES_2;
    if (check(D3DMULTISAMPLE_3_SAMPLES, nullptr))
        adapter.caps |= DDI_CAP_SAMPLES_3;
    if (check(D3DMULTISAMPLE_4_SAMPLES, nullptr))
        adapter.caps |= DDI_CAP_SAMPLES_4;

    DWORD qualities = 0;
    if ((adapter.caps & DDI_CAPS_SAMPLES) || !check(D3DMULTISAMPLE_NONMASKABLE, &qualities))
        return;
    adapter.caps |= DDI_CAP_SAMPLES_2;
    const bool nvidia = adapter.vendorId == VENDOR_NVIDIA;
    adapter.sampleQuality = nvidia ? QUALITIES_NVIDIA : QUALITIES_OTHERS;
    if (nvidia && qualities > 0)
        adapter.caps |= DDI_CAP_SAMPLES_3;
    if (qualities > (nvidia ? 1 : 0))
        adapter.caps |= DDI_CAP_SAMPLES_4;
}

void Dx9EnumAddAdapter(IDirect3D9* root, uint32_t ordinal, D3DDEVTYPE type)
{
    D3DCAPS9 caps = {};
    if (FAILED(root->GetDeviceCaps(ordinal, type, &caps)))
        return;
    if ((type == D3DDEVTYPE_HAL) != ((caps.DevCaps & D3DDEVCAPS_HWRASTERIZATION) != 0))
        return;

    Dx9Adapter adapter;
    adapter.ordinal = ordinal;
    adapter.type = type;
    adapter.clipPlanes = caps.MaxUserClipPlanes;
    adapter.pixelShaderVersion = caps.PixelShaderVersion;
    adapter.vertexShaderVersion = caps.VertexShaderVersion;
    adapter.textureStages = std::min(caps.MaxTextureBlendStages, caps.MaxSimultaneousTextures);
    Dx9CompatDetect(root, adapter);
    if (adapter.clipPlanes == 0)
        adapter.compat |= DX9_CLIP_IN_PROJECTION;
    adapter.videoMemory = VideoMemory(adapter.compat);
    if (WinGetDisplayAdapter().isProcessor)
    {
        adapter.wantsUnpacked = true;
        adapter.compat |= DX9_NO_ANISOTROPY;     // one picture would take it minutes
    }
    adapter.caps = CapsOf(caps, adapter);
    SettleShaders(caps, adapter);
    FindSamples(root, adapter);
    Adapters().Add(adapter);
}
}

uint32_t Dx9ClampVideoMemory(uint64_t bytes)
{
    constexpr uint64_t MOST = 0xFFF00000;     // the last whole megabyte that fits
    return bytes ? static_cast<uint32_t>(std::min(bytes, MOST)) : SHARED_VIDEO_MEMORY;
}

void Dx9EnumBuildAdapters(IDirect3D9* root)
{
    if (!ED_CHECK(root))
        return;
    Adapters().Clear();
    for (uint32_t ordinal = 0; ordinal < root->GetAdapterCount(); ++ordinal)
        Dx9EnumAddAdapter(root, ordinal, D3DDEVTYPE_HAL);
}

bool Dx9EnumCopyAdapter(uint32_t index, Dx9Adapter& adapter)
{
    if (index >= Adapters().Count())
        return false;
    adapter = Adapters()[index];
    return true;
}

void Dx9EnumFreeAdapters()
{
    Adapters().Free();
}

static DdiResult FindAdapter(uint32_t number, Dx9Adapter& adapter, IDirect3D9*& root)
{
    root = Dx9BindGetInterface();
    if (!root)
        return DdiResult::NO_RUNTIME;
    return Dx9EnumCopyAdapter(number, adapter) ? DdiResult::OK : DdiResult::NO_DEVICE;
}

DdiResult Dx9EnumAdapterInfo(const DdiEnumerate& packet)
{
    Dx9Adapter adapter;
    IDirect3D9* root;
    if (const DdiResult result = FindAdapter(packet.adapter, adapter, root); result != DdiResult::OK)
        return result;

    D3DADAPTER_IDENTIFIER9 identifier = {};
    Dx9Check(root->GetAdapterIdentifier(adapter.ordinal, 0, &identifier));
    if (packet.text && packet.capacity)
        OsStrToWide(packet.text, identifier.Description, packet.capacity);
    if (packet.caps)
        *packet.caps = adapter.caps;
    if (packet.videoMemory)
        *packet.videoMemory = adapter.videoMemory;
    return DdiResult::OK;
}

DdiResult Dx9EnumDisplayMode(const DdiDisplayMode& packet)
{
    Dx9Adapter adapter;
    IDirect3D9* root;
    if (const DdiResult result = FindAdapter(packet.adapter, adapter, root); result != DdiResult::OK)
        return result;
    if (packet.mode >= root->GetAdapterModeCount(adapter.ordinal, DISPLAY_FORMAT))
        return DdiResult::NO_SUCH_MODE;

    D3DDISPLAYMODE mode = {};
    Dx9Check(root->EnumAdapterModes(adapter.ordinal, DISPLAY_FORMAT, packet.mode, &mode));
    *packet.width = mode.Width;
    *packet.height = mode.Height;
    *packet.refreshRate = mode.RefreshRate;
    *packet.colorBits = Dx9FormatIs32Bit(mode.Format) ? 24 : 16;
    return DdiResult::OK;
}
