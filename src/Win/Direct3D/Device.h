// The Direct3D device: holds all states, and brings OpenGL in line with them when something is drawn.
//
// Setters only store and mark what they touched, since the client sets many states back and forth between two draws.
// What OpenGL holds is remembered too, and calls that would change nothing are left out.
#pragma once

#include "Win/Direct3D/Faults.h"
#include "Win/Direct3D/FixedVertex.h"
#include "Win/Direct3D/GlContext.h"
#include "Win/Direct3D/Objects.h"
#include "Win/Direct3D/Programs.h"
#include "Win/Direct3D8.h"

#include <array>
#include <unordered_map>

constexpr UINT GFX_STAGES = SHD_MAX_SAMPLERS;
static_assert(std::tuple_size_v<decltype(D3DSTATES::stages)> == GFX_STAGES);
constexpr GLuint GFX_EDIT_UNIT = 15;     // the texture unit for uploads: no draw samples it

class GfxVertexDeclaration final : public IDirect3DVertexDeclaration9, public GfxCounted
{
public:
    explicit GfxVertexDeclaration(std::vector<D3DVERTEXELEMENT9> elements) : elements(std::move(elements)) {}

    HRESULT QueryInterface(const GUID&, void** object) override { return NoInterface(object); }
    ULONG AddRef() override { return AddOutside(); }
    ULONG Release() override { return DropOutside(); }
    bool Transformed() const { return elements.front().Usage == D3DDECLUSAGE_POSITIONT; }

    const std::vector<D3DVERTEXELEMENT9> elements;     // without the end
};

template <typename Interface, typename Code>
class GfxShaderOf final : public Interface, public GfxCounted
{
public:
    GfxShaderOf(GfxDevice& device, Code& code) : device(&device), code(code) {}

    HRESULT QueryInterface(const GUID&, void** object) override { return NoInterface(object); }
    ULONG AddRef() override { return AddOutside(); }
    ULONG Release() override { return DropOutside(); }

    const GfxRef<GfxDevice> device;
    Code& code;
};

using GfxVertexShader = GfxShaderOf<IDirect3DVertexShader9, GfxVertexCode>;
using GfxPixelShader = GfxShaderOf<IDirect3DPixelShader9, GfxPixelCode>;

class GfxDevice final : public IDirect3DDevice8, public GfxCounted
{
public:
    // Null when it can't be made; the result says why. The context is awake.
    static GfxDevice* Create(std::unique_ptr<GlContext> gl, HWND focusWindow, D3DPRESENT_PARAMETERS& parameters,
                             HRESULT& result);

    GlContext& Gl()
    {
        m_gl->Use();
        return *m_gl;
    }

    // What a call is to fail with on request; D3D_OK nearly always.
    HRESULT Fault(GfxCall call) { return __builtin_expect(g_gfxFaultsDue, false) ? Lost(GfxTakeFault(call)) : D3D_OK; }

    // How many objects of the default pool are alive.
    void CountDefaultObject(int change) { m_defaultObjects += change; }

    // Its pixels stay in memory for the next update, until none has come for a while.
    void NoteUpdate(GfxTexture& texture) { m_updated[&texture] = m_frame; }

    // A name that is deleted may still stand in the remembered state of OpenGL.
    void ForgetTexture(GfxTexture& texture);
    void ForgetBuffer(GLuint name);

    // IUnknown
    HRESULT QueryInterface(const GUID&, void** object) override { return NoInterface(object); }
    ULONG AddRef() override { return AddOutside(); }
    ULONG Release() override;

    // Life and frames: Device.cpp
    HRESULT TestCooperativeLevel() override;
    HRESULT Reset(D3DPRESENT_PARAMETERS* parameters) override;
    HRESULT EvictManagedResources() override { return D3D_OK; }
    HRESULT GetDisplayMode(UINT swapChain, D3DDISPLAYMODE* mode) override;
    HRESULT SetDialogBoxMode(BOOL) override { return D3D_OK; }
    void SetGammaRamp(UINT swapChain, DWORD flags, const D3DGAMMARAMP* ramp) override;
    void GetGammaRamp(UINT swapChain, D3DGAMMARAMP* ramp) override;
    HRESULT BeginScene() override;
    HRESULT EndScene() override;
    HRESULT Clear(DWORD count, const D3DRECT* rects, DWORD flags, D3DCOLOR color, float z, DWORD stencil) override;
    HRESULT Present(const RECT* source, const RECT* destination, HWND window, const void* dirtyRegion) override;

    // Targets, surfaces, textures, buffers: DeviceObjects.cpp
    HRESULT GetBackBuffer(UINT swapChain, UINT backBuffer, D3DBACKBUFFER_TYPE type,
                          IDirect3DSurface9** surface) override;
    HRESULT GetDepthStencilSurface(IDirect3DSurface9** surface) override;
    HRESULT SetRenderTarget(DWORD index, IDirect3DSurface9* surface) override;
    HRESULT SetDepthStencilSurface(IDirect3DSurface9* surface) override;
    HRESULT CreateRenderTarget(UINT width, UINT height, D3DFORMAT format, D3DMULTISAMPLE_TYPE multisample,
                               DWORD quality, BOOL lockable, IDirect3DSurface9** surface, HANDLE* shared) override;
    HRESULT CreateDepthStencilSurface(UINT width, UINT height, D3DFORMAT format, D3DMULTISAMPLE_TYPE multisample,
                                      DWORD quality, BOOL discard, IDirect3DSurface9** surface,
                                      HANDLE* shared) override;
    HRESULT CreateOffscreenPlainSurface(UINT width, UINT height, D3DFORMAT format, D3DPOOL pool,
                                        IDirect3DSurface9** surface, HANDLE* shared) override;
    HRESULT GetRenderTargetData(IDirect3DSurface9* target, IDirect3DSurface9* systemMemory) override;
    HRESULT StretchRect(IDirect3DSurface9* source, const RECT* sourceRect, IDirect3DSurface9* destination,
                        const RECT* destinationRect, D3DTEXTUREFILTERTYPE filter) override;
    HRESULT SetViewport(const D3DVIEWPORT9* viewport) override;
    HRESULT SetClipPlane(DWORD index, const float* plane) override;
    HRESULT CreateTexture(UINT width, UINT height, UINT levels, DWORD usage, D3DFORMAT format, D3DPOOL pool,
                          IDirect3DTexture9** texture, HANDLE* shared) override;
    HRESULT CreateCubeTexture(UINT edge, UINT levels, DWORD usage, D3DFORMAT format, D3DPOOL pool,
                              IDirect3DCubeTexture9** texture, HANDLE* shared) override;
    HRESULT UpdateTexture(IDirect3DBaseTexture9* source, IDirect3DBaseTexture9* destination) override;
    HRESULT CreateVertexBuffer(UINT length, DWORD usage, DWORD fvf, D3DPOOL pool, IDirect3DVertexBuffer9** buffer,
                               HANDLE* shared) override;
    HRESULT CreateIndexBuffer(UINT length, DWORD usage, D3DFORMAT format, D3DPOOL pool, IDirect3DIndexBuffer9** buffer,
                              HANDLE* shared) override;
    HRESULT CreateVertexShader(const DWORD* code, IDirect3DVertexShader9** shader) override;
    HRESULT CreatePixelShader(const DWORD* code, IDirect3DPixelShader9** shader) override;
    HRESULT CreateVertexDeclaration(const D3DVERTEXELEMENT9* elements,
                                    IDirect3DVertexDeclaration9** declaration) override;

    // States and drawing: DeviceDraw.cpp
    HRESULT ChangeRenderState(D3DRENDERSTATETYPE state, DWORD value) override;
    HRESULT ChangeSamplerState(DWORD sampler, D3DSAMPLERSTATETYPE state, DWORD value) override;
    HRESULT ChangeTextureStageState(DWORD stage, D3DTEXTURESTAGESTATETYPE state, DWORD value) override;
    HRESULT ChangeTexture(DWORD stage, IDirect3DBaseTexture9* texture) override;
    HRESULT SetTransform(D3DTRANSFORMSTATETYPE state, const D3DMATRIX* matrix) override;
    HRESULT SetMaterial(const D3DMATERIAL9* material) override;
    HRESULT SetLight(DWORD index, const D3DLIGHT9* light) override;
    HRESULT LightEnable(DWORD index, BOOL enable) override;
    HRESULT SetVertexShader(IDirect3DVertexShader9* shader) override;
    HRESULT SetVertexShaderConstantF(UINT first, const float* values, UINT count) override;
    HRESULT SetPixelShader(IDirect3DPixelShader9* shader) override;
    HRESULT SetPixelShaderConstantF(UINT first, const float* values, UINT count) override;
    HRESULT SetVertexDeclaration(IDirect3DVertexDeclaration9* declaration) override;
    HRESULT SetFVF(DWORD fvf) override;
    HRESULT SetStreamSource(UINT stream, IDirect3DVertexBuffer9* buffer, UINT offset, UINT stride) override;
    HRESULT SetIndices(IDirect3DIndexBuffer9* buffer) override;
    HRESULT DrawPrimitive(D3DPRIMITIVETYPE type, UINT firstVertex, UINT primitives) override;
    HRESULT DrawIndexedPrimitive(D3DPRIMITIVETYPE type, INT baseVertex, UINT minIndex, UINT vertices, UINT firstIndex,
                                 UINT primitives) override;
    HRESULT DrawPrimitiveUP(D3DPRIMITIVETYPE type, UINT primitives, const void* vertices, UINT stride) override;

    // Of Direct3D 8 alone: Device8.cpp
    HRESULT CreateVertexShader(const DWORD* layout, const DWORD* code, DWORD* shader, DWORD usage) override;
    HRESULT SetVertexShader(DWORD shader) override;
    HRESULT DeleteVertexShader(DWORD shader) override;
    HRESULT CreatePixelShader(const DWORD* code, DWORD* shader) override;
    HRESULT SetPixelShader(DWORD shader) override;
    HRESULT DeletePixelShader(DWORD shader) override;
    HRESULT ValidateDevice(DWORD* passes) override;

private:
    // What a state belongs to; each group is brought to OpenGL as a whole.
    enum Dirty : DWORD
    {
        DIRTY_DEPTH = 0x1,
        DIRTY_RASTER = 0x2,
        DIRTY_BLEND = 0x4,
        DIRTY_STENCIL = 0x8,
        DIRTY_COLORS = 0x10,     // fog, texture factor, alpha test
        DIRTY_BUMP = 0x20,
        DIRTY_PROGRAM = 0x40,
        DIRTY_VERTICES = 0x80,
        DIRTY_FIXED = 0x100,     // constants of the fixed-function vertices
        DIRTY_VIEWPORT = 0x200,
        DIRTY_TEXTURES = 0x10000,     // one bit a stage from here on
        DIRTY_ALL = 0xFFFFFFFF,
    };
    static constexpr decltype(D3DSTATES::render) DirtyByState();

    struct Stream
    {
        GfxRef<GfxBuffer> buffer;
        UINT offset = 0;
        UINT stride = 0;
    };

    // What OpenGL holds
    struct Held
    {
        DWORD depth = ~0u, raster = ~0u, blend = ~0u, colorMask = ~0u;
        std::array<DWORD, 8> stencil{};
        float bias = 0;
        std::array<GLuint, GFX_STAGES> textures{}, samplers{};
        GLuint program = 0;
        DWORD attributes = 0;
        GLuint indices = 0;
        DWORD clipPlanes = 0;
    };

    GfxDevice(std::unique_ptr<GlContext> gl, HWND window);
    ~GfxDevice() override;

    HRESULT Lost(HRESULT result);     // notes a lost device
    template <typename Object>
    HRESULT Bind(GfxCall call, GfxRef<Object>& held, std::type_identity_t<Object>* given, uint32_t dirty);
    bool Fits(UINT width, UINT height) const;
    HRESULT Configure(D3DPRESENT_PARAMETERS& parameters);
    void SetDefaults();
    void Unbind();
    bool ApplyTarget();
    void BindForCopy(GLenum kind, const GfxSurface* surface);     // GL_READ_FRAMEBUFFER or GL_DRAW_FRAMEBUFFER
    void ShowGamma(GLint width, GLint height);
    void FreeOldPixels();

    HRESULT BeforeDraw();
    void ApplyDepth();
    void ApplyRaster();
    void ApplyBlend();
    void ApplyStencil();
    void ApplyColors();
    void ApplyBump();
    void ApplyViewport();
    void ApplyTexture(UINT stage);
    GLuint SamplerFor(const std::array<DWORD, 16>& states);
    HRESULT ApplyProgram();
    GfxPixelKey PixelKey() const;
    void ApplyVertices(GLuint buffer, UINT offset, UINT stride);
    HRESULT DrawMode(D3DPRIMITIVETYPE type, UINT primitives, GLenum& mode, UINT& vertices) const;

    std::unique_ptr<GlContext> m_gl;
    const HWND m_window;
    std::unique_ptr<GfxPrograms> m_programs;
    int m_defaultObjects = 0;

    // Frames
    D3DPRESENT_PARAMETERS m_parameters{};
    SIZE m_screen{};     // the mode of a full-screen device
    D3DGAMMARAMP m_gamma;
    bool m_gammaChanged = false;     // the ramp isn't the straight line
    DWORD m_frame = 0;
    std::unordered_map<GfxTexture*, DWORD> m_updated;     // by rectangles, and in which frame
    bool m_lost = false;
    bool m_scene = false;
    GfxRef<GfxSurface> m_backBuffer, m_ownDepth, m_target, m_depth;
    GfxRef<GfxSurface> m_resolved;     // a multisampled back buffer, for showing
    GLuint m_drawFramebuffer = 0;
    std::array<GLuint, 2> m_copyFramebuffers{};     // read and draw
    bool m_targetChanged = true;
    GLuint m_gammaProgram = 0, m_gammaTexture = 0, m_pictureTexture = 0;

    // States
    D3DSTATES m_states{};
    std::array<GfxRef<GfxTexture>, GFX_STAGES> m_textures;     // those of the states
    D3DVIEWPORT9 m_viewport{};
    GfxRegisters<SHD_MAX_VERTEX_CONSTANTS> m_vertexConstants;
    GfxRegisters<SHD_MAX_PIXEL_CONSTANTS> m_pixelConstants;
    GfxRegisters<GFX_DEVICE_CONSTANTS> m_deviceConstants;
    GfxFixedState m_fixed;
    GfxRegisters<GFX_FIXED_CONSTANTS> m_fixedConstants;
    GfxRef<GfxVertexShader> m_vertexShader;
    GfxRef<GfxPixelShader> m_pixelShader;
    GfxRef<GfxVertexDeclaration> m_declaration;
    std::unordered_map<DWORD, GfxRef<GfxVertexDeclaration>> m_fvfs;
    Stream m_stream;
    GfxRef<GfxBuffer> m_indices;
    DWORD m_dirty = DIRTY_ALL;

    // Shaders that are known by numbers
    struct NumberedVertexShader
    {
        GfxRef<GfxVertexShader> shader;     // null: the fixed functions read the layout
        GfxRef<GfxVertexDeclaration> layout;
    };
    std::unordered_map<DWORD, NumberedVertexShader> m_numberedVertexShaders;
    std::unordered_map<DWORD, GfxRef<GfxPixelShader>> m_numberedPixelShaders;
    DWORD m_nextNumber = 1;     // odd: even ones are vertex formats

    Held m_held;
    GfxVertexCode* m_vertexCode = nullptr;
    GfxProgram* m_program = nullptr;
    GLuint m_vertexArray = 0;
    GLuint m_userVertices = 0;     // for DrawPrimitiveUP
    GLuint m_black = 0;            // what pixel shaders read where no texture is set
    std::unordered_map<uint64_t, GLuint> m_samplerObjects;
};
