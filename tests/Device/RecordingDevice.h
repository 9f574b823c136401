// Direct3D as it is, with a note of every call that reaches a device, and adapters that claim to be others.
#pragma once

#include "Win/Direct3D9.h"
#include "Win/Library.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>
#include <functional>
#include <string>
#include <vector>

class RecordingDevice final : public IDirect3DDevice9
{
public:
    explicit RecordingDevice(IDirect3DDevice9* device) : m_device(device) {}

    // The names of the calls so far, in their order. Call Clear before what is to be watched.
    static inline std::vector<std::string> s_calls;
    static inline D3DPRESENT_PARAMETERS s_parameters;     // of the last creation or reset
    static inline DWORD s_states[256];
    static size_t Count(const char* name)
    {
        return static_cast<size_t>(std::count(s_calls.begin(), s_calls.end(), name));
    }

    ULONG AddRef() override { return ++m_references; }
    ULONG Release() override
    {
        const ULONG left = --m_references;
        if (left)
            return left;
        EXPECT_EQ(m_device->Release(), 0u) << "something still holds the device";
        delete this;
        return 0;
    }

#define FORWARD(result, name, parameters, arguments)                                                                   \
    result name parameters override                                                                                    \
    {                                                                                                                  \
        s_calls.emplace_back(#name);                                                                                   \
        return m_device->name arguments;                                                                               \
    }
    FORWARD(HRESULT, TestCooperativeLevel, (), ())
    HRESULT Reset(D3DPRESENT_PARAMETERS* parameters) override
    {
        s_calls.emplace_back("Reset");
        s_parameters = *parameters;
        return m_device->Reset(parameters);
    }
    FORWARD(HRESULT, EvictManagedResources, (), ())
    FORWARD(HRESULT, GetDisplayMode, (UINT a, D3DDISPLAYMODE* b), (a, b))
    FORWARD(HRESULT, SetDialogBoxMode, (BOOL a), (a))
    FORWARD(void, SetGammaRamp, (UINT a, DWORD b, const D3DGAMMARAMP* c), (a, b, c))
    FORWARD(void, GetGammaRamp, (UINT a, D3DGAMMARAMP* b), (a, b))
    FORWARD(HRESULT, BeginScene, (), ())
    FORWARD(HRESULT, EndScene, (), ())
    FORWARD(HRESULT, Clear, (DWORD a, const D3DRECT* b, DWORD c, D3DCOLOR d, float e, DWORD f), (a, b, c, d, e, f))
    FORWARD(HRESULT, Present, (const RECT* a, const RECT* b, HWND c, const void* d), (a, b, c, d))
    FORWARD(HRESULT, GetBackBuffer, (UINT a, UINT b, D3DBACKBUFFER_TYPE c, IDirect3DSurface9** d), (a, b, c, d))
    FORWARD(HRESULT, GetDepthStencilSurface, (IDirect3DSurface9 * *a), (a))
    FORWARD(HRESULT, SetRenderTarget, (DWORD a, IDirect3DSurface9* b), (a, b))
    FORWARD(HRESULT, SetDepthStencilSurface, (IDirect3DSurface9 * a), (a))
    FORWARD(HRESULT, CreateRenderTarget,
            (UINT a, UINT b, D3DFORMAT c, D3DMULTISAMPLE_TYPE d, DWORD e, BOOL f, IDirect3DSurface9** g, HANDLE* h),
            (a, b, c, d, e, f, g, h))
    FORWARD(HRESULT, CreateDepthStencilSurface,
            (UINT a, UINT b, D3DFORMAT c, D3DMULTISAMPLE_TYPE d, DWORD e, BOOL f, IDirect3DSurface9** g, HANDLE* h),
            (a, b, c, d, e, f, g, h))
    FORWARD(HRESULT, CreateOffscreenPlainSurface,
            (UINT a, UINT b, D3DFORMAT c, D3DPOOL d, IDirect3DSurface9** e, HANDLE* f), (a, b, c, d, e, f))
    FORWARD(HRESULT, GetRenderTargetData, (IDirect3DSurface9 * a, IDirect3DSurface9* b), (a, b))
    FORWARD(HRESULT, StretchRect,
            (IDirect3DSurface9 * a, const RECT* b, IDirect3DSurface9* c, const RECT* d, D3DTEXTUREFILTERTYPE e),
            (a, b, c, d, e))
    FORWARD(HRESULT, SetViewport, (const D3DVIEWPORT9* a), (a))
    FORWARD(HRESULT, SetClipPlane, (DWORD a, const float* b), (a, b))
    FORWARD(HRESULT, CreateTexture,
            (UINT a, UINT b, UINT c, DWORD d, D3DFORMAT e, D3DPOOL f, IDirect3DTexture9** g, HANDLE* h),
            (a, b, c, d, e, f, g, h))
    FORWARD(HRESULT, CreateCubeTexture,
            (UINT a, UINT b, DWORD c, D3DFORMAT d, D3DPOOL e, IDirect3DCubeTexture9** f, HANDLE* g),
            (a, b, c, d, e, f, g))
    FORWARD(HRESULT, UpdateTexture, (IDirect3DBaseTexture9 * a, IDirect3DBaseTexture9* b), (a, b))
    FORWARD(HRESULT, CreateVertexBuffer, (UINT a, DWORD b, DWORD c, D3DPOOL d, IDirect3DVertexBuffer9** e, HANDLE* f),
            (a, b, c, d, e, f))
    FORWARD(HRESULT, CreateIndexBuffer, (UINT a, DWORD b, D3DFORMAT c, D3DPOOL d, IDirect3DIndexBuffer9** e, HANDLE* f),
            (a, b, c, d, e, f))
    HRESULT SetRenderState(D3DRENDERSTATETYPE state, DWORD value) override
    {
        s_calls.emplace_back("SetRenderState");
        s_states[state] = value;
        return m_device->SetRenderState(state, value);
    }
    FORWARD(HRESULT, SetSamplerState, (DWORD a, D3DSAMPLERSTATETYPE b, DWORD c), (a, b, c))
    FORWARD(HRESULT, SetTextureStageState, (DWORD a, D3DTEXTURESTAGESTATETYPE b, DWORD c), (a, b, c))
    FORWARD(HRESULT, SetTexture, (DWORD a, IDirect3DBaseTexture9* b), (a, b))
    FORWARD(HRESULT, SetTransform, (D3DTRANSFORMSTATETYPE a, const D3DMATRIX* b), (a, b))
    FORWARD(HRESULT, SetMaterial, (const D3DMATERIAL9* a), (a))
    FORWARD(HRESULT, SetLight, (DWORD a, const D3DLIGHT9* b), (a, b))
    FORWARD(HRESULT, LightEnable, (DWORD a, BOOL b), (a, b))
    FORWARD(HRESULT, CreateVertexShader, (const DWORD* a, IDirect3DVertexShader9** b), (a, b))
    FORWARD(HRESULT, SetVertexShader, (IDirect3DVertexShader9 * a), (a))
    FORWARD(HRESULT, SetVertexShaderConstantF, (UINT a, const float* b, UINT c), (a, b, c))
    FORWARD(HRESULT, CreatePixelShader, (const DWORD* a, IDirect3DPixelShader9** b), (a, b))
    FORWARD(HRESULT, SetPixelShader, (IDirect3DPixelShader9 * a), (a))
    FORWARD(HRESULT, SetPixelShaderConstantF, (UINT a, const float* b, UINT c), (a, b, c))
    FORWARD(HRESULT, CreateVertexDeclaration, (const D3DVERTEXELEMENT9* a, IDirect3DVertexDeclaration9** b), (a, b))
    FORWARD(HRESULT, SetVertexDeclaration, (IDirect3DVertexDeclaration9 * a), (a))
    FORWARD(HRESULT, SetFVF, (DWORD a), (a))
    FORWARD(HRESULT, SetStreamSource, (UINT a, IDirect3DVertexBuffer9* b, UINT c, UINT d), (a, b, c, d))
    FORWARD(HRESULT, SetIndices, (IDirect3DIndexBuffer9 * a), (a))
    FORWARD(HRESULT, DrawPrimitive, (D3DPRIMITIVETYPE a, UINT b, UINT c), (a, b, c))
    FORWARD(HRESULT, DrawIndexedPrimitive, (D3DPRIMITIVETYPE a, INT b, UINT c, UINT d, UINT e, UINT f),
            (a, b, c, d, e, f))
    FORWARD(HRESULT, DrawPrimitiveUP, (D3DPRIMITIVETYPE a, UINT b, const void* c, UINT d), (a, b, c, d))
#undef FORWARD

private:
    ~RecordingDevice() = default;

    IDirect3DDevice9* m_device;
    ULONG m_references = 1;
};

class RecordingRoot final : public IDirect3D9
{
public:
    explicit RecordingRoot(IDirect3D9* root) : m_root(root) {}

    // What an adapter says of itself, to be changed.
    static inline std::function<void(D3DCAPS9&)> s_caps;
    static inline std::function<void(D3DADAPTER_IDENTIFIER9&)> s_identifier;
    static inline bool s_multisample = true;
    static inline DWORD s_qualities = 0;     // offered where plain multisampling is refused

    // Stands in the place of the runtime until Leave.
    static void Enter() { WinReplaceFunction("d3d9.dll", reinterpret_cast<FARPROC>(Create)); }
    static void Leave()
    {
        WinReplaceFunction("d3d9.dll", nullptr);
        s_caps = nullptr;
        s_identifier = nullptr;
        s_multisample = true;
        s_qualities = 0;
    }
    static IDirect3D9* Create(UINT version)
    {
        IDirect3D9* root = Direct3DCreate9(version);
        return root ? new RecordingRoot(root) : nullptr;
    }

    ULONG AddRef() override { return ++m_references; }
    ULONG Release() override
    {
        const ULONG left = --m_references;
        if (left)
            return left;
        m_root->Release();
        delete this;
        return 0;
    }
    UINT GetAdapterCount() override { return m_root->GetAdapterCount(); }
    HRESULT GetAdapterIdentifier(UINT adapter, DWORD flags, D3DADAPTER_IDENTIFIER9* identifier) override
    {
        const HRESULT result = m_root->GetAdapterIdentifier(adapter, flags, identifier);
        if (s_identifier)
            s_identifier(*identifier);
        return result;
    }
    UINT GetAdapterModeCount(UINT adapter, D3DFORMAT format) override
    {
        return m_root->GetAdapterModeCount(adapter, format);
    }
    HRESULT EnumAdapterModes(UINT adapter, D3DFORMAT format, UINT mode, D3DDISPLAYMODE* out) override
    {
        return m_root->EnumAdapterModes(adapter, format, mode, out);
    }
    HRESULT GetAdapterDisplayMode(UINT adapter, D3DDISPLAYMODE* mode) override
    {
        return m_root->GetAdapterDisplayMode(adapter, mode);
    }
    HRESULT GetDeviceCaps(UINT adapter, D3DDEVTYPE type, D3DCAPS9* caps) override
    {
        const HRESULT result = m_root->GetDeviceCaps(adapter, type, caps);
        if (s_caps)
            s_caps(*caps);
        return result;
    }
    HRESULT CheckDeviceFormat(UINT adapter, D3DDEVTYPE type, D3DFORMAT adapterFormat, DWORD usage,
                              D3DRESOURCETYPE resource, D3DFORMAT format) override
    {
        return m_root->CheckDeviceFormat(adapter, type, adapterFormat, usage, resource, format);
    }
    HRESULT CheckDepthStencilMatch(UINT adapter, D3DDEVTYPE type, D3DFORMAT adapterFormat, D3DFORMAT targetFormat,
                                   D3DFORMAT depthFormat) override
    {
        return m_root->CheckDepthStencilMatch(adapter, type, adapterFormat, targetFormat, depthFormat);
    }
    HRESULT CheckDeviceMultiSampleType(UINT adapter, D3DDEVTYPE type, D3DFORMAT format, BOOL windowed,
                                       D3DMULTISAMPLE_TYPE multisample, DWORD* qualityLevels) override
    {
        if (s_multisample)
            return m_root->CheckDeviceMultiSampleType(adapter, type, format, windowed, multisample, qualityLevels);
        if (multisample != D3DMULTISAMPLE_NONMASKABLE || !s_qualities)
            return D3DERR_NOTAVAILABLE;
        *qualityLevels = s_qualities;
        return D3D_OK;
    }
    HRESULT CreateDevice(UINT adapter, D3DDEVTYPE type, HWND focusWindow, DWORD behaviour,
                         D3DPRESENT_PARAMETERS* parameters, IDirect3DDevice9** device) override
    {
        RecordingDevice::s_calls.emplace_back("CreateDevice");
        RecordingDevice::s_parameters = *parameters;
        const HRESULT result = m_root->CreateDevice(adapter, type, focusWindow, behaviour, parameters, device);
        if (result == D3D_OK)
            *device = new RecordingDevice(*device);
        return result;
    }

private:
    ~RecordingRoot() = default;

    IDirect3D9* m_root;
    ULONG m_references = 1;
};
