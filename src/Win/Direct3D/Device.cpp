#include "Win/Direct3D/Device.h"

#include "Win/Window.h"
#include "Win/WindowInt.h"

#include <algorithm>
#include <bit>

namespace
{
constexpr DWORD ONE = std::bit_cast<DWORD>(1.0f);

constexpr std::pair<D3DRENDERSTATETYPE, DWORD> DEFAULT_STATES[] = {
    {D3DRS_ZENABLE, 1},
    {D3DRS_FILLMODE, D3DFILL_SOLID},
    {D3DRS_SHADEMODE, 2},
    {D3DRS_ZWRITEENABLE, 1},
    {D3DRS_SRCBLEND, D3DBLEND_ONE},
    {D3DRS_DESTBLEND, D3DBLEND_ZERO},
    {D3DRS_CULLMODE, D3DCULL_CCW},
    {D3DRS_ZFUNC, D3DCMP_LESSEQUAL},
    {D3DRS_ALPHAFUNC, D3DCMP_ALWAYS},
    {D3DRS_FOGEND, ONE},
    {D3DRS_FOGDENSITY, ONE},
    {D3DRS_STENCILFAIL, D3DSTENCILOP_KEEP},
    {D3DRS_STENCILZFAIL, D3DSTENCILOP_KEEP},
    {D3DRS_STENCILPASS, D3DSTENCILOP_KEEP},
    {D3DRS_STENCILFUNC, D3DCMP_ALWAYS},
    {D3DRS_STENCILMASK, 0xFFFFFFFF},
    {D3DRS_STENCILWRITEMASK, 0xFFFFFFFF},
    {D3DRS_TEXTUREFACTOR, 0xFFFFFFFF},
    {D3DRS_LIGHTING, 1},
    {D3DRS_COLORVERTEX, 1},
    {D3DRS_LOCALVIEWER, 1},
    {D3DRS_MULTISAMPLEANTIALIAS, 1},
    {D3DRS_COLORWRITEENABLE, 0xF},
};

constexpr std::pair<D3DSAMPLERSTATETYPE, DWORD> DEFAULT_SAMPLER[] = {
    {D3DSAMP_ADDRESSU, D3DTADDRESS_WRAP}, {D3DSAMP_ADDRESSV, D3DTADDRESS_WRAP}, {D3DSAMP_ADDRESSW, D3DTADDRESS_WRAP},
    {D3DSAMP_MAGFILTER, D3DTEXF_POINT},   {D3DSAMP_MINFILTER, D3DTEXF_POINT},   {D3DSAMP_MAXANISOTROPY, 1},
};

constexpr DWORD QUIET_FRAMES = 300;     // without an update, before a texture's pixels leave the memory

constexpr DWORD HIDDEN_PICTURE_MS = 16;     // that a minimised window takes for one

constexpr D3DMATRIX IDENTITY = {{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}}};

void FillStraight(D3DGAMMARAMP& ramp)
{
    for (int i = 0; i < 256; ++i)
        ramp.red[i] = ramp.green[i] = ramp.blue[i] = static_cast<WORD>(i * 257);
}

// A texture of one black, opaque pixel.
GLuint MakeBlack()
{
    static constexpr BYTE BLACK[4] = {0, 0, 0, 255};
    GLuint name = 0;
    glGenTextures(1, &name);
    glActiveTexture(GL_TEXTURE0 + GFX_EDIT_UNIT);
    glBindTexture(GL_TEXTURE_2D, name);
    glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA8, 1, 1, 0, GL_RGBA, GL_UNSIGNED_BYTE, BLACK);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAX_LEVEL, 0);
    return name;
}

constexpr const char* GAMMA_VERTEX = R"(#version 330 core
out vec2 at;
void main()
{
    at = vec2(gl_VertexID & 1, gl_VertexID >> 1) * 2.0;
    gl_Position = vec4(at * 2.0 - 1.0, 0.0, 1.0);
}
)";

constexpr const char* GAMMA_PIXEL = R"(#version 330 core
uniform sampler2D picture, ramp;
in vec2 at;
out vec4 color;
void main()
{
    vec3 level = (texture(picture, vec2(at.x, 1.0 - at.y)).rgb * 255.0 + 0.5) / 256.0;
    color = vec4(texture(ramp, vec2(level.r, 0.5)).r, texture(ramp, vec2(level.g, 0.5)).g,
                  texture(ramp, vec2(level.b, 0.5)).b, 1.0);
}
)";

GLuint MakeGammaProgram()
{
    const GLuint program = glCreateProgram();
    for (const auto& [kind, text] :
         {std::pair{GL_VERTEX_SHADER, GAMMA_VERTEX}, std::pair{GL_FRAGMENT_SHADER, GAMMA_PIXEL}})
    {
        const GLuint shader = glCreateShader(static_cast<GLenum>(kind));
        glShaderSource(shader, 1, &text, nullptr);
        glCompileShader(shader);
        glAttachShader(program, shader);
        glDeleteShader(shader);
    }
    glLinkProgram(program);
    glUseProgram(program);
    glUniform1i(glGetUniformLocation(program, "picture"), 0);
    glUniform1i(glGetUniformLocation(program, "ramp"), 1);
    return program;
}
}

// --- Life

GfxDevice* GfxDevice::Create(std::unique_ptr<GlContext> gl, HWND focusWindow, D3DPRESENT_PARAMETERS& parameters,
                             HRESULT& result)
{
    const HWND window = parameters.hDeviceWindow ? parameters.hDeviceWindow : focusWindow;
    auto* device = new GfxDevice(std::move(gl), window);
    device->AddRef();
    result = device->Configure(parameters);
    if (result == D3D_OK)
        return device;
    device->Release();
    return nullptr;
}

GfxDevice::GfxDevice(std::unique_ptr<GlContext> gl, HWND window)
    : m_gl(std::move(gl)), m_window(window), m_programs(std::make_unique<GfxPrograms>())
{
    m_told = &m_states;
    m_gl->Use();
    glClipControl(GL_LOWER_LEFT, GL_ZERO_TO_ONE);
    glDisable(GL_DITHER);
    glGenVertexArrays(1, &m_vertexArray);
    glBindVertexArray(m_vertexArray);
    glGenFramebuffers(1, &m_drawFramebuffer);
    glGenFramebuffers(2, m_copyFramebuffers.data());
    glGenBuffers(1, &m_userVertices);
    m_black = MakeBlack();
    FillStraight(m_gamma);
}

GfxDevice::~GfxDevice()
{
    m_gl->Use();
    m_programs = nullptr;
}

ULONG GfxDevice::Release()
{
    if (Outside() != 1)
        return DropOutside();
    // What is bound refers back to the device.
    Hold();
    Unbind();
    m_numberedVertexShaders.clear();
    m_numberedPixelShaders.clear();
    m_target = m_depth = m_backBuffer = m_ownDepth = m_resolved = nullptr;
    const ULONG left = DropOutside();
    Drop();
    return left;
}

void GfxDevice::Unbind()
{
    for (UINT i = 0; i < GFX_STAGES; ++i)
    {
        m_textures[i] = nullptr;
        m_states.stages[i].texture = nullptr;
    }
    m_stream = {};
    m_indices = nullptr;
    m_vertexShader = nullptr;
    m_pixelShader = nullptr;
    m_declaration = nullptr;
    m_target = m_backBuffer;
    m_depth = m_ownDepth;
}

HRESULT GfxDevice::Lost(HRESULT result)
{
    m_lost |= result == D3DERR_DEVICELOST;
    return result;
}

HRESULT GfxDevice::TestCooperativeLevel()
{
    if (const HRESULT fault = Fault(GfxCall::TEST_COOPERATIVE_LEVEL))
        return fault;
    return m_lost ? D3DERR_DEVICENOTRESET : D3D_OK;
}

HRESULT GfxDevice::Reset(D3DPRESENT_PARAMETERS* parameters)
{
    if (!parameters)
        return D3DERR_INVALIDCALL;
    if (const HRESULT fault = Fault(GfxCall::RESET))
    {
        m_lost = true;
        return fault;
    }
    Unbind();
    const int own = (m_backBuffer ? 1 : 0) + (m_ownDepth ? 1 : 0) + (m_resolved ? 1 : 0);
    const auto held = [](const GfxRef<GfxSurface>& surface)
    { return surface && static_cast<GfxOwnSurface*>(surface.Get())->Outside() > 0; };
    if (m_defaultObjects > own || held(m_backBuffer) || held(m_ownDepth))
    {
        m_lost = true;     // until a Reset succeeds
        return D3DERR_INVALIDCALL;
    }
    const HRESULT result = Configure(*parameters);
    if (result == D3D_OK)     // the last picture is gone, also where its buffers are not
        Clear(0, nullptr, D3DCLEAR_TARGET | (m_depth ? D3DCLEAR_ZBUFFER : 0), 0, 1, 0);
    else
        m_target = m_depth = m_backBuffer = m_ownDepth = m_resolved = nullptr;
    m_lost = result != D3D_OK;
    return result;
}

// Makes the back buffer and its depth buffer, and sets every state to its default. Buffers that would be the same again stay:
// drivers keep some memory of each that goes.
HRESULT GfxDevice::Configure(D3DPRESENT_PARAMETERS& parameters)
{
    m_gl->Use();
    RECT client{};
    if (m_window)
        GetClientRect(m_window, &client);
    if (parameters.BackBufferWidth == 0)
        parameters.BackBufferWidth = static_cast<UINT>(client.right);
    if (parameters.BackBufferHeight == 0)
        parameters.BackBufferHeight = static_cast<UINT>(client.bottom);
    if (parameters.BackBufferFormat == D3DFMT_UNKNOWN)
        parameters.BackBufferFormat = D3DFMT_X8R8G8B8;
    parameters.BackBufferCount = std::max(parameters.BackBufferCount, 1u);

    // Non-maskable quality n stands for what 2 + n samples give.
    D3DMULTISAMPLE_TYPE samples = parameters.MultiSampleType;
    if (samples == D3DMULTISAMPLE_NONMASKABLE)
        samples = static_cast<D3DMULTISAMPLE_TYPE>(std::min<DWORD>(2 + parameters.MultiSampleQuality, 4));

    const auto isSame = [&](const GfxRef<GfxSurface>& buffer, D3DFORMAT format)
    {
        return buffer && buffer->desc.Width == parameters.BackBufferWidth &&
               buffer->desc.Height == parameters.BackBufferHeight && buffer->desc.Format == format &&
               buffer->desc.MultiSampleType == samples;
    };
    m_target = m_depth = nullptr;
    if (!isSame(m_backBuffer, parameters.BackBufferFormat))
        m_backBuffer = m_resolved = nullptr;
    if (!parameters.EnableAutoDepthStencil || !isSame(m_ownDepth, parameters.AutoDepthStencilFormat))
        m_ownDepth = nullptr;

    IDirect3DSurface9* made = nullptr;
    if (!m_backBuffer)
    {
        if (const HRESULT result = CreateRenderTarget(parameters.BackBufferWidth, parameters.BackBufferHeight,
                                                      parameters.BackBufferFormat, samples, 0, FALSE, &made, nullptr))
            return result;
        m_backBuffer = static_cast<GfxSurface*>(made);
        made->Release();
    }
    if (parameters.EnableAutoDepthStencil && !m_ownDepth)
    {
        if (const HRESULT result =
                CreateDepthStencilSurface(parameters.BackBufferWidth, parameters.BackBufferHeight,
                                          parameters.AutoDepthStencilFormat, samples, 0, TRUE, &made, nullptr))
            return result;
        m_ownDepth = static_cast<GfxSurface*>(made);
        made->Release();
    }
    const SIZE screen = parameters.Windowed ? SIZE{}
                                            : SIZE{static_cast<LONG>(parameters.BackBufferWidth),
                                                   static_cast<LONG>(parameters.BackBufferHeight)};
    if (m_window && (screen.cx != m_screen.cx || screen.cy != m_screen.cy))
        WinSetFullScreen(m_window, screen.cx, screen.cy);
    m_screen = screen;
    m_parameters = parameters;
    m_scene = false;
    SetDefaults();
    return D3D_OK;
}

void GfxDevice::SetDefaults()
{
    m_states = {};
    for (const auto& [state, value] : DEFAULT_STATES)
        m_states.render[state] = value;
    m_states.render[D3DRS_ZENABLE] = m_ownDepth ? 1 : 0;
    for (UINT i = 0; i < GFX_STAGES; ++i)
    {
        auto& [sampler, stage, texture] = m_states.stages[i];
        for (const auto& [state, value] : DEFAULT_SAMPLER)
            sampler[state] = value;
        stage[D3DTSS_COLOROP] = i == 0 ? D3DTOP_MODULATE : D3DTOP_DISABLE;
        stage[D3DTSS_ALPHAOP] = i == 0 ? D3DTOP_SELECTARG1 : D3DTOP_DISABLE;
        stage[D3DTSS_COLORARG1] = stage[D3DTSS_ALPHAARG1] = D3DTA_TEXTURE;
        stage[D3DTSS_COLORARG2] = stage[D3DTSS_ALPHAARG2] = D3DTA_CURRENT;
        stage[D3DTSS_TEXCOORDINDEX] = i;
        m_textures[i] = nullptr;
    }
    m_fixed = {};
    m_fixed.world = m_fixed.view = m_fixed.projection = IDENTITY;
    m_fixed.textures.fill(IDENTITY);
    m_target = m_backBuffer;
    m_depth = m_ownDepth;
    m_targetChanged = true;
    m_viewport = {0, 0, m_parameters.BackBufferWidth, m_parameters.BackBufferHeight, 0, 1};
    m_dirty = DIRTY_ALL;
}

// --- The screen

HRESULT GfxDevice::GetDisplayMode(UINT swapChain, D3DDISPLAYMODE* mode)
{
    if (const HRESULT fault = Fault(GfxCall::GET_DISPLAY_MODE))
        return fault;
    if (swapChain != 0 || !mode)
        return D3DERR_INVALIDCALL;
    if (!m_parameters.Windowed)
    {
        *mode = {m_parameters.BackBufferWidth, m_parameters.BackBufferHeight,
                 m_parameters.FullScreen_RefreshRateInHz ? m_parameters.FullScreen_RefreshRateInHz
                                                         : static_cast<UINT>(WinRefreshRate()),
                 m_parameters.BackBufferFormat};
        return D3D_OK;
    }
    *mode = {static_cast<UINT>(GetSystemMetrics(SM_CXSCREEN)), static_cast<UINT>(GetSystemMetrics(SM_CYSCREEN)),
             static_cast<UINT>(WinRefreshRate()), D3DFMT_X8R8G8B8};
    return D3D_OK;
}

void GfxDevice::SetGammaRamp(UINT swapChain, DWORD, const D3DGAMMARAMP* ramp)
{
    if (swapChain != 0 || !ramp)
        return;
    m_gamma = *ramp;
    D3DGAMMARAMP straight;
    FillStraight(straight);
    // The lowest bits don't show.
    const auto same = [](const WORD(&a)[256], const WORD(&b)[256])
    { return std::equal(a, a + 256, b, [](WORD x, WORD y) { return x >> 8 == y >> 8; }); };
    m_gammaChanged =
        !same(m_gamma.red, straight.red) || !same(m_gamma.green, straight.green) || !same(m_gamma.blue, straight.blue);
    m_gl->Use();
    if (!m_gammaTexture)
        glGenTextures(1, &m_gammaTexture);
    std::array<std::array<WORD, 3>, 256> pixels;
    for (size_t i = 0; i < pixels.size(); ++i)
        pixels[i] = {m_gamma.red[i], m_gamma.green[i], m_gamma.blue[i]};
    glActiveTexture(GL_TEXTURE0 + GFX_EDIT_UNIT);
    glBindTexture(GL_TEXTURE_2D, m_gammaTexture);
    glPixelStorei(GL_UNPACK_ALIGNMENT, 2);
    glTexImage2D(GL_TEXTURE_2D, 0, GL_RGB16, 256, 1, 0, GL_RGB, GL_UNSIGNED_SHORT, pixels.data());
    glPixelStorei(GL_UNPACK_ALIGNMENT, 4);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAX_LEVEL, 0);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_NEAREST);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_NEAREST);
}

void GfxDevice::GetGammaRamp(UINT swapChain, D3DGAMMARAMP* ramp)
{
    if (swapChain == 0 && ramp)
        *ramp = m_gamma;
}

// --- Frames

HRESULT GfxDevice::BeginScene()
{
    if (const HRESULT fault = Fault(GfxCall::BEGIN_SCENE))
        return fault;
    return std::exchange(m_scene, true) ? D3DERR_INVALIDCALL : D3D_OK;
}

HRESULT GfxDevice::EndScene()
{
    if (const HRESULT fault = Fault(GfxCall::END_SCENE))
        return fault;
    return std::exchange(m_scene, false) ? D3D_OK : D3DERR_INVALIDCALL;
}

HRESULT GfxDevice::Clear(DWORD count, const D3DRECT* rects, DWORD flags, D3DCOLOR color, float z, DWORD stencil)
{
    if (const HRESULT fault = Fault(GfxCall::CLEAR))
        return fault;
    const bool hasStencil = m_depth && m_depth->format.format == D3DFMT_D24S8;
    if ((count != 0) != (rects != nullptr) || !(flags & 7) || ((flags & D3DCLEAR_ZBUFFER) && !m_depth) ||
        ((flags & D3DCLEAR_STENCIL) && !hasStencil))
        return D3DERR_INVALIDCALL;
    m_gl->Use();
    if (!ApplyTarget())
        return D3DERR_DRIVERINTERNALERROR;

    // Clearing minds the viewport, but no mask.
    GLbitfield buffers = 0;
    if (flags & D3DCLEAR_TARGET)
    {
        buffers |= GL_COLOR_BUFFER_BIT;
        const auto [red, green, blue, alpha] = GfxColor(color);
        glClearColor(red, green, blue, alpha);
        glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE);
        m_held.colorMask = 0xF;
        m_dirty |= DIRTY_BLEND;
    }
    if (flags & D3DCLEAR_ZBUFFER)
    {
        buffers |= GL_DEPTH_BUFFER_BIT;
        glClearDepth(z);
        glDepthMask(GL_TRUE);
        m_held.depth = ~0u;
        m_dirty |= DIRTY_DEPTH;
    }
    if (flags & D3DCLEAR_STENCIL)
    {
        buffers |= GL_STENCIL_BUFFER_BIT;
        glClearStencil(static_cast<GLint>(stencil & 0xFF));
        glStencilMask(0xFF);
        m_held.stencil.fill(~0u);
        m_dirty |= DIRTY_STENCIL;
    }
    const D3DRECT view = {static_cast<LONG>(m_viewport.X), static_cast<LONG>(m_viewport.Y),
                          static_cast<LONG>(m_viewport.X + m_viewport.Width),
                          static_cast<LONG>(m_viewport.Y + m_viewport.Height)};
    glEnable(GL_SCISSOR_TEST);
    for (DWORD i = 0; i < std::max(count, 1u); ++i)
    {
        const D3DRECT rect = count ? rects[i] : view;
        const LONG left = std::max(rect.x1, view.x1), top = std::max(rect.y1, view.y1);
        const LONG right = std::min(rect.x2, view.x2), bottom = std::min(rect.y2, view.y2);
        if (left >= right || top >= bottom)
            continue;
        glScissor(left, top, right - left, bottom - top);
        glClear(buffers);
    }
    glDisable(GL_SCISSOR_TEST);
    return D3D_OK;
}

HRESULT GfxDevice::Present(const RECT* source, const RECT* destination, HWND window, const void* dirtyRegion)
{
    if (const HRESULT fault = Fault(GfxCall::PRESENT))
        return fault;
    if (m_lost)
        return D3DERR_DEVICELOST;
    if (source || destination || window || dirtyRegion || m_scene || !m_backBuffer)
        return D3DERR_INVALIDCALL;
    m_gl->Use();
    FreeOldPixels();
    if (m_programs->EndPicture())
    {
        m_held.program = 0;
        m_dirty |= DIRTY_PROGRAM;
    }

    // A multisampled picture has to be resolved at its own size first.
    const D3DSURFACE_DESC& desc = m_backBuffer->desc;
    GfxSurface* shown = m_backBuffer.Get();
    const int interval = m_parameters.PresentationInterval == D3DPRESENT_INTERVAL_IMMEDIATE ? 0 : 1;
    const bool visible = m_window && m_gl->ShowsWindows();
    if (visible && IsIconic(m_window))
    {
        glFlush();
        if (interval)     // the program still counts on being held back
            Sleep(HIDDEN_PICTURE_MS);
        return D3D_OK;
    }
    if (visible && desc.MultiSampleType != D3DMULTISAMPLE_NONE)
    {
        if (!m_resolved)
        {
            IDirect3DSurface9* made = nullptr;
            if (const HRESULT result = CreateRenderTarget(desc.Width, desc.Height, desc.Format, D3DMULTISAMPLE_NONE, 0,
                                                          FALSE, &made, nullptr))
                return result;
            m_resolved = static_cast<GfxSurface*>(made);
            made->Release();
        }
        if (const HRESULT result = StretchRect(m_backBuffer.Get(), nullptr, m_resolved.Get(), nullptr, D3DTEXF_NONE))
            return result;
        shown = m_resolved.Get();
    }

    const SIZE size = visible ? m_gl->BeginPicture(m_window, interval) : SIZE{};
    if (size.cx == 0)
    {
        glFlush();
        return D3D_OK;
    }
    const GLint width = static_cast<GLint>(desc.Width), height = static_cast<GLint>(desc.Height);
    BindForCopy(GL_READ_FRAMEBUFFER, shown);
    glBindFramebuffer(GL_DRAW_FRAMEBUFFER, 0);
    if (m_gammaChanged && !m_parameters.Windowed)
        ShowGamma(size.cx, size.cy);
    else
        glBlitFramebuffer(0, 0, width, height, 0, size.cy, size.cx, 0, GL_COLOR_BUFFER_BIT,
                          size.cx == width && size.cy == height ? GL_NEAREST : GL_LINEAR);
    m_gl->EndPicture(m_window);
    m_targetChanged = true;
    return D3D_OK;
}

void GfxDevice::FreeOldPixels()
{
    ++m_frame;
    std::erase_if(m_updated,
                  [&](const auto& update)
                  {
                      const bool old = m_frame - update.second > QUIET_FRAMES;
                      if (old)
                          update.first->FreePixels();
                      return old;
                  });
}

// Draws the picture of the read framebuffer through the gamma ramp.
void GfxDevice::ShowGamma(GLint width, GLint height)
{
    if (!m_gammaProgram)
        m_gammaProgram = MakeGammaProgram();
    if (!m_pictureTexture)
        glGenTextures(1, &m_pictureTexture);
    glActiveTexture(GL_TEXTURE0);
    glBindTexture(GL_TEXTURE_2D, m_pictureTexture);
    glCopyTexImage2D(GL_TEXTURE_2D, 0, GL_RGB8, 0, 0, static_cast<GLsizei>(m_parameters.BackBufferWidth),
                     static_cast<GLsizei>(m_parameters.BackBufferHeight), 0);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAX_LEVEL, 0);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
    glActiveTexture(GL_TEXTURE1);
    glBindTexture(GL_TEXTURE_2D, m_gammaTexture);
    glBindSampler(0, 0);
    glBindSampler(1, 0);
    for (const GLenum state : {GL_DEPTH_TEST, GL_STENCIL_TEST, GL_BLEND, GL_CULL_FACE})
        glDisable(state);
    for (; m_held.clipPlanes; m_held.clipPlanes &= m_held.clipPlanes - 1)
        glDisable(GL_CLIP_DISTANCE0 + static_cast<GLenum>(std::countr_zero(m_held.clipPlanes)));
    glPolygonMode(GL_FRONT_AND_BACK, GL_FILL);
    glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE);
    glViewport(0, 0, width, height);
    glUseProgram(m_gammaProgram);
    glDrawArrays(GL_TRIANGLES, 0, 3);

    m_held.depth = m_held.raster = m_held.blend = m_held.colorMask = ~0u;
    m_held.stencil.fill(~0u);
    m_held.textures = m_held.samplers = {};
    m_held.program = 0;
    m_dirty = DIRTY_ALL;
}
