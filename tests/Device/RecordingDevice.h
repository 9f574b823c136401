// Direct3D as it is, with a note of every call that reaches a device, and adapters that claim to be others.
#pragma once

#include "Win/Direct3D9.h"
#include "Win/Library.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>
#include <functional>
#include <map>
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
    static inline DWORD s_stageStates[8][32];
    static inline DWORD s_samplerStates[16][16];
    static inline std::function<void()> s_onDraw;     // before each indexed draw
    static inline std::vector<UINT> s_draws;          // triangles of each draw

    // Calls that told the device what it held already.
    static inline std::vector<std::string> s_redundant;
    static void Forget()
    {
        s_calls.clear();
        s_redundant.clear();
        s_draws.clear();
    }
    static size_t Count(const char* name)
    {
        return static_cast<size_t>(std::count(s_calls.begin(), s_calls.end(), name));
    }

    HRESULT QueryInterface(const GUID&, void** object) override { return *object = nullptr, E_NOINTERFACE; }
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
        m_held.clear();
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
    HRESULT ChangeRenderState(D3DRENDERSTATETYPE state, DWORD value) override
    {
        Note("SetRenderState", state, value);
        s_states[state] = value;
        return m_device->SetRenderState(state, value);
    }
    HRESULT ChangeSamplerState(DWORD sampler, D3DSAMPLERSTATETYPE state, DWORD value) override
    {
        Note("SetSamplerState", 100 * sampler + state, value);
        s_samplerStates[sampler][state] = value;
        return m_device->SetSamplerState(sampler, state, value);
    }
    HRESULT ChangeTextureStageState(DWORD stage, D3DTEXTURESTAGESTATETYPE state, DWORD value) override
    {
        Note("SetTextureStageState", 100 * stage + state, value);
        s_stageStates[stage][state] = value;
        return m_device->SetTextureStageState(stage, state, value);
    }
    HRESULT ChangeTexture(DWORD stage, IDirect3DBaseTexture9* texture) override
    {
        Note("SetTexture", stage, texture);
        return m_device->SetTexture(stage, texture);
    }
    FORWARD(HRESULT, SetTransform, (D3DTRANSFORMSTATETYPE a, const D3DMATRIX* b), (a, b))
    FORWARD(HRESULT, SetMaterial, (const D3DMATERIAL9* a), (a))
    FORWARD(HRESULT, SetLight, (DWORD a, const D3DLIGHT9* b), (a, b))
    FORWARD(HRESULT, LightEnable, (DWORD a, BOOL b), (a, b))
    FORWARD(HRESULT, CreateVertexShader, (const DWORD* a, IDirect3DVertexShader9** b), (a, b))
    HRESULT SetVertexShader(IDirect3DVertexShader9* shader) override
    {
        Note("SetVertexShader", 0, shader);
        return m_device->SetVertexShader(shader);
    }
    HRESULT SetVertexShaderConstantF(UINT first, const float* values, UINT count) override
    {
        NoteConstants("SetVertexShaderConstantF", first, values, count);
        return m_device->SetVertexShaderConstantF(first, values, count);
    }
    FORWARD(HRESULT, CreatePixelShader, (const DWORD* a, IDirect3DPixelShader9** b), (a, b))
    HRESULT SetPixelShader(IDirect3DPixelShader9* shader) override
    {
        Note("SetPixelShader", 0, shader);
        return m_device->SetPixelShader(shader);
    }
    HRESULT SetPixelShaderConstantF(UINT first, const float* values, UINT count) override
    {
        NoteConstants("SetPixelShaderConstantF", first, values, count);
        return m_device->SetPixelShaderConstantF(first, values, count);
    }
    FORWARD(HRESULT, CreateVertexDeclaration, (const D3DVERTEXELEMENT9* a, IDirect3DVertexDeclaration9** b), (a, b))
    // One takes the place of the other.
    HRESULT SetVertexDeclaration(IDirect3DVertexDeclaration9* declaration) override
    {
        m_held.erase({"SetFVF", 0});
        Note("SetVertexDeclaration", 0, declaration);
        return m_device->SetVertexDeclaration(declaration);
    }
    HRESULT SetFVF(DWORD format) override
    {
        m_held.erase({"SetVertexDeclaration", 0});
        Note("SetFVF", 0, format);
        return m_device->SetFVF(format);
    }
    HRESULT SetStreamSource(UINT stream, IDirect3DVertexBuffer9* buffer, UINT offset, UINT stride) override
    {
        Note("SetStreamSource", 0, std::pair(buffer, size_t(stride)));
        return m_device->SetStreamSource(stream, buffer, offset, stride);
    }
    HRESULT SetIndices(IDirect3DIndexBuffer9* buffer) override
    {
        Note("SetIndices", 0, buffer);
        return m_device->SetIndices(buffer);
    }
    HRESULT DrawPrimitive(D3DPRIMITIVETYPE type, UINT first, UINT triangles) override
    {
        s_calls.emplace_back("DrawPrimitive");
        s_draws.push_back(triangles);
        return m_device->DrawPrimitive(type, first, triangles);
    }
    HRESULT DrawIndexedPrimitive(D3DPRIMITIVETYPE type, INT base, UINT least, UINT vertices, UINT first,
                                 UINT triangles) override
    {
        s_calls.emplace_back("DrawIndexedPrimitive");
        if (s_onDraw)
            s_onDraw();
        s_draws.push_back(triangles);
        return m_device->DrawIndexedPrimitive(type, base, least, vertices, first, triangles);
    }
    FORWARD(HRESULT, DrawPrimitiveUP, (D3DPRIMITIVETYPE a, UINT b, const void* c, UINT d), (a, b, c, d))
#undef FORWARD

private:
    ~RecordingDevice() = default;

    template <typename T>
    void Note(const char* call, DWORD which, T value)
    {
        s_calls.emplace_back(call);
        const std::string bytes(reinterpret_cast<const char*>(&value), sizeof value);
        std::string& held = m_held[{call, which}];
        if (held == bytes)
            s_redundant.push_back(std::string(call) + " " + std::to_string(which));
        held = bytes;
    }
    void NoteConstants(const char* call, UINT first, const float* values, UINT count)
    {
        s_calls.emplace_back(call);
        bool isNew = false;
        for (UINT i = 0; i < count; ++i)
        {
            const std::string bytes(reinterpret_cast<const char*>(values + 4 * i), 16);
            std::string& held = m_held[{call, first + i}];
            isNew |= held != bytes;
            held = bytes;
        }
        if (!isNew)
            s_redundant.push_back(std::string(call) + " " + std::to_string(first));
    }

    IDirect3DDevice9* m_device;
    ULONG m_references = 1;
    std::map<std::pair<std::string, DWORD>, std::string> m_held;
};

class RecordingRoot final : public IDirect3D9
{
public:
    explicit RecordingRoot(IDirect3D9* root) : m_root(root) {}

    // What an adapter says of itself, to be changed.
    static inline std::function<void(D3DCAPS9&)> s_caps;
    static inline std::function<void(D3DADAPTER_IDENTIFIER9&)> s_identifier;
    static inline bool s_multisample = true;
    static inline DWORD s_qualities = 0;               // offered where plain multisampling is refused
    static inline std::vector<HMONITOR> s_screens;     // with an adapter each, of the same kind
    static inline D3DDISPLAYMODE s_firstMode = {};     // of the first of them, where it isn't that of the others
    static inline UINT s_adapter = 0;                  // on which the last device was made

    // Stands in the place of the runtime until Leave.
    static void Enter() { WinReplaceFunction("Direct3DCreate9", reinterpret_cast<FARPROC>(Create)); }
    static void Leave()
    {
        WinReplaceFunction("Direct3DCreate9", nullptr);
        s_caps = nullptr;
        s_identifier = nullptr;
        s_multisample = true;
        s_qualities = 0;
        s_screens.clear();
        s_firstMode = {};
    }
    static IDirect3D9* Create(UINT version)
    {
        IDirect3D9* root = Direct3DCreate9(version);
        return root ? new RecordingRoot(root) : nullptr;
    }

    HRESULT QueryInterface(const GUID&, void** object) override { return *object = nullptr, E_NOINTERFACE; }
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
    UINT GetAdapterCount() override
    {
        return s_screens.empty() ? m_root->GetAdapterCount() : static_cast<UINT>(s_screens.size());
    }
    HMONITOR GetAdapterMonitor(UINT adapter) override { return s_screens.at(adapter); }
    HRESULT GetAdapterIdentifier(UINT adapter, DWORD flags, D3DADAPTER_IDENTIFIER9* identifier) override
    {
        const HRESULT result = m_root->GetAdapterIdentifier(Real(adapter), flags, identifier);
        if (s_identifier)
            s_identifier(*identifier);
        return result;
    }
    UINT GetAdapterModeCount(UINT adapter, D3DFORMAT format) override
    {
        return m_root->GetAdapterModeCount(Real(adapter), format);
    }
    HRESULT EnumAdapterModes(UINT adapter, D3DFORMAT format, UINT mode, D3DDISPLAYMODE* out) override
    {
        return m_root->EnumAdapterModes(Real(adapter), format, mode, out);
    }
    HRESULT GetAdapterDisplayMode(UINT adapter, D3DDISPLAYMODE* mode) override
    {
        const HRESULT result = m_root->GetAdapterDisplayMode(Real(adapter), mode);
        if (adapter == 0 && s_firstMode.Width)
            *mode = s_firstMode;
        return result;
    }
    HRESULT GetDeviceCaps(UINT adapter, D3DDEVTYPE type, D3DCAPS9* caps) override
    {
        const HRESULT result = m_root->GetDeviceCaps(Real(adapter), type, caps);
        if (s_caps)
            s_caps(*caps);
        return result;
    }
    HRESULT CheckDeviceFormat(UINT adapter, D3DDEVTYPE type, D3DFORMAT adapterFormat, DWORD usage,
                              D3DRESOURCETYPE resource, D3DFORMAT format) override
    {
        return m_root->CheckDeviceFormat(Real(adapter), type, adapterFormat, usage, resource, format);
    }
    HRESULT CheckDepthStencilMatch(UINT adapter, D3DDEVTYPE type, D3DFORMAT adapterFormat, D3DFORMAT targetFormat,
                                   D3DFORMAT depthFormat) override
    {
        return m_root->CheckDepthStencilMatch(Real(adapter), type, adapterFormat, targetFormat, depthFormat);
    }
    HRESULT CheckDeviceMultiSampleType(UINT adapter, D3DDEVTYPE type, D3DFORMAT format, BOOL windowed,
                                       D3DMULTISAMPLE_TYPE multisample, DWORD* qualityLevels) override
    {
        if (s_multisample)
            return m_root->CheckDeviceMultiSampleType(Real(adapter), type, format, windowed, multisample,
                                                      qualityLevels);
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
        s_adapter = adapter;
        const HRESULT result = m_root->CreateDevice(Real(adapter), type, focusWindow, behaviour, parameters, device);
        if (result == D3D_OK)
            *device = new RecordingDevice(*device);
        return result;
    }

private:
    ~RecordingRoot() = default;
    static UINT Real(UINT adapter) { return adapter < s_screens.size() ? 0 : adapter; }

    IDirect3D9* m_root;
    ULONG m_references = 1;
};
