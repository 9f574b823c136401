#include "Win/Direct3D/Device.h"

#include <algorithm>
#include <bit>
#include <bitset>
#include <cstdio>

namespace
{
constexpr GLenum BLEND_FACTORS[] = {
    GL_ZERO,
    GL_ZERO,
    GL_ONE,
    GL_SRC_COLOR,
    GL_ONE_MINUS_SRC_COLOR,
    GL_SRC_ALPHA,
    GL_ONE_MINUS_SRC_ALPHA,
    GL_DST_ALPHA,
    GL_ONE_MINUS_DST_ALPHA,
    GL_DST_COLOR,
    GL_ONE_MINUS_DST_COLOR,
    GL_SRC_ALPHA_SATURATE,
};

constexpr GLenum STENCIL_OPS[] = {GL_KEEP, GL_KEEP,   GL_ZERO,      GL_REPLACE,  GL_INCR,
                                  GL_DECR, GL_INVERT, GL_INCR_WRAP, GL_DECR_WRAP};

// Both count the same comparisons in the same order.
GLenum Comparison(DWORD function)
{
    return GL_NEVER + std::clamp<DWORD>(function, D3DCMP_NEVER, D3DCMP_ALWAYS) - D3DCMP_NEVER;
}

GLenum Factor(DWORD blend)
{
    return BLEND_FACTORS[std::min<DWORD>(blend, D3DBLEND_SRCALPHASAT)];
}

GLenum StencilOp(DWORD operation)
{
    return STENCIL_OPS[std::min<DWORD>(operation, D3DSTENCILOP_DECR)];
}

constexpr float ZBIAS_STEP = 1.0f / 65536;     // of the whole depth range

// These make no difference to what is drawn here; the first one becomes a depth bias.
constexpr D3DRENDERSTATETYPE NEVER_SEEN[] = {D3DRS_ZBIAS, D3DRS_SHADEMODE, D3DRS_DITHERENABLE, D3DRS_COLORVERTEX,
                                             D3DRS_LOCALVIEWER};

struct AttributeType
{
    GLint size;
    GLenum type;
    GLboolean normalized;
};

constexpr AttributeType ATTRIBUTE_TYPES[] = {
    {1, GL_FLOAT, GL_FALSE},
    {2, GL_FLOAT, GL_FALSE},
    {3, GL_FLOAT, GL_FALSE},
    {4, GL_FLOAT, GL_FALSE},
    {GL_BGRA, GL_UNSIGNED_BYTE, GL_TRUE},
    {4, GL_UNSIGNED_BYTE, GL_FALSE},
};

bool ReadsTexel(const GfxStage& stage)
{
    const auto reads = [](uint32_t operation, uint32_t argument1, uint32_t argument2)
    {
        return operation == D3DTOP_BLENDTEXTUREALPHA || operation == D3DTOP_BLENDTEXTUREALPHAPM ||
               operation == D3DTOP_BUMPENVMAP ||
               (operation != D3DTOP_SELECTARG2 && (argument1 & 0xF) == D3DTA_TEXTURE) ||
               (operation != D3DTOP_SELECTARG1 && (argument2 & 0xF) == D3DTA_TEXTURE);
    };
    return reads(stage.colorOp, stage.colorArg1, stage.colorArg2) ||
           (stage.alphaOp != D3DTOP_DISABLE && reads(stage.alphaOp, stage.alphaArg1, stage.alphaArg2));
}
}

// --- Setters

constexpr decltype(D3DSTATES::render) GfxDevice::DirtyByState()
{
    decltype(D3DSTATES::render) dirty{};
    for (const D3DRENDERSTATETYPE state : {D3DRS_ZENABLE, D3DRS_ZWRITEENABLE, D3DRS_ZFUNC})
        dirty[state] = DIRTY_DEPTH;
    for (const D3DRENDERSTATETYPE state : {D3DRS_FILLMODE, D3DRS_CULLMODE, D3DRS_MULTISAMPLEANTIALIAS, D3DRS_DEPTHBIAS})
        dirty[state] = DIRTY_RASTER;
    for (const D3DRENDERSTATETYPE state :
         {D3DRS_ALPHABLENDENABLE, D3DRS_SRCBLEND, D3DRS_DESTBLEND, D3DRS_COLORWRITEENABLE})
        dirty[state] = DIRTY_BLEND;
    for (DWORD state = D3DRS_STENCILENABLE; state <= D3DRS_STENCILWRITEMASK; ++state)
        dirty[state] = DIRTY_STENCIL;
    for (const D3DRENDERSTATETYPE state : {D3DRS_FOGENABLE, D3DRS_FOGCOLOR, D3DRS_TEXTUREFACTOR, D3DRS_ALPHAREF})
        dirty[state] = DIRTY_COLORS;
    for (const D3DRENDERSTATETYPE state : {D3DRS_ALPHATESTENABLE, D3DRS_ALPHAFUNC})
        dirty[state] = DIRTY_COLORS | DIRTY_PROGRAM;
    for (const D3DRENDERSTATETYPE state :
         {D3DRS_LIGHTING, D3DRS_NORMALIZENORMALS, D3DRS_FOGVERTEXMODE, D3DRS_FOGTABLEMODE})
        dirty[state] = DIRTY_PROGRAM;
    for (const D3DRENDERSTATETYPE state : {D3DRS_AMBIENT, D3DRS_FOGSTART, D3DRS_FOGEND})
        dirty[state] = DIRTY_FIXED;
    dirty[D3DRS_CLIPPLANEENABLE] = DIRTY_RASTER | DIRTY_PROGRAM;
    return dirty;
}

HRESULT GfxDevice::ChangeRenderState(D3DRENDERSTATETYPE state, DWORD value)
{
    static constexpr auto DIRTY = DirtyByState();
    static std::bitset<DIRTY.size()> s_reported;
    if (state >= DIRTY.size())
        return D3DERR_INVALIDCALL;
    if (const HRESULT fault = Fault(GfxCall::SET_STATE))
        return fault;
    if (!DIRTY[state] && value != 0 && !std::ranges::count(NEVER_SEEN, state) && !s_reported[state])
    {
        s_reported[state] = true;
        std::fprintf(stderr, "Direct3D: render state %u is not supported\n", state);
    }
    m_states.render[state] = value;
    m_dirty |= DIRTY[state];
    if (state == D3DRS_ZBIAS)
        return ChangeRenderState(D3DRS_DEPTHBIAS, std::bit_cast<DWORD>(static_cast<float>(value) * -ZBIAS_STEP));
    return D3D_OK;
}

HRESULT GfxDevice::ChangeSamplerState(DWORD sampler, D3DSAMPLERSTATETYPE state, DWORD value)
{
    if (sampler >= GFX_STAGES || state >= m_states.stages[0].sampler.size())
        return D3DERR_INVALIDCALL;
    if (const HRESULT fault = Fault(GfxCall::SET_STATE))
        return fault;
    m_states.stages[sampler].sampler[state] = value;
    m_dirty |= DIRTY_TEXTURES << sampler;
    return D3D_OK;
}

HRESULT GfxDevice::ChangeTextureStageState(DWORD stage, D3DTEXTURESTAGESTATETYPE state, DWORD value)
{
    if (stage >= GFX_STAGES || state >= m_states.stages[0].stage.size())
        return D3DERR_INVALIDCALL;
    if (const HRESULT fault = Fault(GfxCall::SET_STATE))
        return fault;
    m_states.stages[stage].stage[state] = value;
    const bool bump = (state >= D3DTSS_BUMPENVMAT00 && state <= D3DTSS_BUMPENVMAT11) || state == D3DTSS_BUMPENVLSCALE ||
                      state == D3DTSS_BUMPENVLOFFSET;
    m_dirty |= bump ? DIRTY_BUMP : DIRTY_PROGRAM;
    return D3D_OK;
}

HRESULT GfxDevice::ChangeTexture(DWORD stage, IDirect3DBaseTexture9* texture)
{
    if (const HRESULT fault = Fault(GfxCall::SET_TEXTURE))
        return fault;
    GfxTexture* known = GfxTextureOf(texture);
    if (stage >= GFX_STAGES || (known && known->Pool() == D3DPOOL_SYSTEMMEM))
        return D3DERR_INVALIDCALL;
    GfxRef<GfxTexture>& held = m_textures[stage];
    if (!held || !known || held->Cube() != known->Cube())
        m_dirty |= DIRTY_PROGRAM;
    held = known;
    m_states.stages[stage].texture = texture;
    m_dirty |= DIRTY_TEXTURES << stage;
    return D3D_OK;
}

HRESULT GfxDevice::SetTransform(D3DTRANSFORMSTATETYPE state, const D3DMATRIX* matrix)
{
    if (const HRESULT fault = Fault(GfxCall::SET_STATE))
        return fault;
    if (!matrix)
        return D3DERR_INVALIDCALL;
    if (state == D3DTS_VIEW)
        m_fixed.view = *matrix;
    else if (state == D3DTS_PROJECTION)
        m_fixed.projection = *matrix;
    else if (state == D3DTS_WORLD)
        m_fixed.world = *matrix;
    else if (state >= D3DTS_TEXTURE0 && state < D3DTS_TEXTURE0 + SHD_MAX_TEXCOORDS)
        m_fixed.textures[state - D3DTS_TEXTURE0] = *matrix;
    else
        return D3DERR_INVALIDCALL;
    m_dirty |= DIRTY_FIXED;
    return D3D_OK;
}

HRESULT GfxDevice::SetMaterial(const D3DMATERIAL9* material)
{
    if (const HRESULT fault = Fault(GfxCall::SET_STATE))
        return fault;
    if (!material)
        return D3DERR_INVALIDCALL;
    m_fixed.material = *material;
    m_dirty |= DIRTY_FIXED;
    return D3D_OK;
}

HRESULT GfxDevice::SetLight(DWORD index, const D3DLIGHT9* light)
{
    if (const HRESULT fault = Fault(GfxCall::SET_STATE))
        return fault;
    if (!light || index >= m_fixed.lights.size() ||
        (light->Type != D3DLIGHT_POINT && light->Type != D3DLIGHT_DIRECTIONAL))
        return D3DERR_INVALIDCALL;
    m_fixed.lights[index] = *light;
    m_dirty |= DIRTY_FIXED;
    return D3D_OK;
}

HRESULT GfxDevice::LightEnable(DWORD index, BOOL enable)
{
    if (const HRESULT fault = Fault(GfxCall::SET_STATE))
        return fault;
    if (index >= m_fixed.lights.size())
        return D3DERR_INVALIDCALL;
    const DWORD bit = 1u << index;
    m_fixed.lightsOn = enable ? m_fixed.lightsOn | bit : m_fixed.lightsOn & ~bit;
    m_dirty |= DIRTY_FIXED;
    return D3D_OK;
}

// What a setter is given stands for the next draws; another one than before makes something dirty.
template <typename Object>
HRESULT GfxDevice::Bind(GfxCall call, GfxRef<Object>& held, std::type_identity_t<Object>* given, uint32_t dirty)
{
    if (const HRESULT fault = Fault(call))
        return fault;
    if (held.Get() == given)
        return D3D_OK;
    held = given;
    m_dirty |= dirty;
    return D3D_OK;
}

HRESULT GfxDevice::SetVertexShader(IDirect3DVertexShader9* shader)
{
    return Bind(GfxCall::SET_SHADER, m_vertexShader, static_cast<GfxVertexShader*>(shader), DIRTY_PROGRAM);
}

HRESULT GfxDevice::SetVertexShaderConstantF(UINT first, const float* values, UINT count)
{
    if (const HRESULT fault = Fault(GfxCall::SET_SHADER))
        return fault;
    if (!values || first > SHD_MAX_VERTEX_CONSTANTS || count > SHD_MAX_VERTEX_CONSTANTS - first)
        return D3DERR_INVALIDCALL;
    m_vertexConstants.Set(first, values, count);
    return D3D_OK;
}

HRESULT GfxDevice::SetPixelShader(IDirect3DPixelShader9* shader)
{
    return Bind(GfxCall::SET_SHADER, m_pixelShader, static_cast<GfxPixelShader*>(shader), DIRTY_PROGRAM);
}

HRESULT GfxDevice::SetPixelShaderConstantF(UINT first, const float* values, UINT count)
{
    if (const HRESULT fault = Fault(GfxCall::SET_SHADER))
        return fault;
    if (!values || first > SHD_MAX_PIXEL_CONSTANTS || count > SHD_MAX_PIXEL_CONSTANTS - first)
        return D3DERR_INVALIDCALL;
    m_pixelConstants.Set(first, values, count);
    return D3D_OK;
}

HRESULT GfxDevice::SetVertexDeclaration(IDirect3DVertexDeclaration9* declaration)
{
    return Bind(GfxCall::SET_VERTICES, m_declaration, static_cast<GfxVertexDeclaration*>(declaration),
                DIRTY_VERTICES | DIRTY_PROGRAM);
}

HRESULT GfxDevice::SetStreamSource(UINT stream, IDirect3DVertexBuffer9* buffer, UINT offset, UINT stride)
{
    if (const HRESULT fault = Fault(GfxCall::SET_VERTICES))
        return fault;
    if (stream != 0)
        return D3DERR_INVALIDCALL;
    GfxBuffer* known = static_cast<GfxVertexBuffer*>(buffer);
    if (m_stream.buffer.Get() == known && m_stream.offset == offset && m_stream.stride == stride)
        return D3D_OK;
    m_stream = {known, offset, stride};
    m_dirty |= DIRTY_VERTICES;
    return D3D_OK;
}

HRESULT GfxDevice::SetIndices(IDirect3DIndexBuffer9* buffer)
{
    return Bind(GfxCall::SET_VERTICES, m_indices, static_cast<GfxIndexBuffer*>(buffer), 0);
}

void GfxDevice::ForgetTexture(GfxTexture& texture)
{
    std::ranges::replace(m_held.textures, texture.Name(), 0u);
    m_updated.erase(&texture);
}

void GfxDevice::ForgetBuffer(GLuint name)
{
    if (m_held.indices == name)
        m_held.indices = 0;
    m_dirty |= DIRTY_VERTICES;
}

// --- States to OpenGL. Each group is one word, compared with what OpenGL holds.

void GfxDevice::ApplyDepth()
{
    const DWORD test = m_states.render[D3DRS_ZENABLE] != 0 && m_depth;
    const DWORD packed =
        test | (m_states.render[D3DRS_ZWRITEENABLE] != 0) << 1 | Comparison(m_states.render[D3DRS_ZFUNC]) << 2;
    if (m_held.depth == packed)
        return;
    m_held.depth = packed;
    (test ? glEnable : glDisable)(GL_DEPTH_TEST);
    glDepthMask(packed >> 1 & 1);
    glDepthFunc(packed >> 2);
}

void GfxDevice::ApplyRaster()
{
    const DWORD cull = m_states.render[D3DRS_CULLMODE];
    const DWORD wire = m_states.render[D3DRS_FILLMODE] == D3DFILL_WIREFRAME;
    const DWORD smooth = m_states.render[D3DRS_MULTISAMPLEANTIALIAS] != 0;
    const DWORD packed = cull | wire << 2 | smooth << 3;
    if (m_held.raster != packed)
    {
        m_held.raster = packed;
        (cull == D3DCULL_CW || cull == D3DCULL_CCW ? glEnable : glDisable)(GL_CULL_FACE);
        // Rows count downwards in the targets, so that clockwise on the screen is counter-clockwise to OpenGL.
        glCullFace(cull == D3DCULL_CW ? GL_FRONT : GL_BACK);
        glPolygonMode(GL_FRONT_AND_BACK, wire ? GL_LINE : GL_FILL);
        (smooth ? glEnable : glDisable)(GL_MULTISAMPLE);
    }

    const float steps = m_depth && m_depth->format.format == D3DFMT_D16 ? 0x1p16f : 0x1p24f;
    const float bias = std::bit_cast<float>(m_states.render[D3DRS_DEPTHBIAS]) * steps;
    if (m_held.bias != bias)
    {
        m_held.bias = bias;
        for (const GLenum kind : {GL_POLYGON_OFFSET_FILL, GL_POLYGON_OFFSET_LINE})
            (bias != 0 ? glEnable : glDisable)(kind);
        glPolygonOffset(0, bias);
    }

    const DWORD planes = m_states.render[D3DRS_CLIPPLANEENABLE] & 0x3F;
    for (DWORD changed = planes ^ m_held.clipPlanes; changed; changed &= changed - 1)
    {
        const int plane = std::countr_zero(changed);
        (planes >> plane & 1 ? glEnable : glDisable)(GL_CLIP_DISTANCE0 + static_cast<GLenum>(plane));
    }
    m_held.clipPlanes = planes;
}

void GfxDevice::ApplyBlend()
{
    const DWORD on = m_states.render[D3DRS_ALPHABLENDENABLE] != 0;
    const DWORD packed = on ? 1 | m_states.render[D3DRS_SRCBLEND] << 8 | m_states.render[D3DRS_DESTBLEND] << 16 : 0;
    if (m_held.blend != packed)
    {
        m_held.blend = packed;
        (on ? glEnable : glDisable)(GL_BLEND);
        if (on)
            glBlendFunc(Factor(m_states.render[D3DRS_SRCBLEND]), Factor(m_states.render[D3DRS_DESTBLEND]));
    }
    const DWORD mask = m_states.render[D3DRS_COLORWRITEENABLE] & 0xF;
    if (m_held.colorMask != mask)
    {
        m_held.colorMask = mask;
        glColorMask(mask & 1, mask >> 1 & 1, mask >> 2 & 1, mask >> 3 & 1);
    }
}

void GfxDevice::ApplyStencil()
{
    std::array<DWORD, 8> wanted{};
    if (m_states.render[D3DRS_STENCILENABLE] && m_depth)
        std::copy_n(&m_states.render[D3DRS_STENCILENABLE], wanted.size(), wanted.begin());
    if (m_held.stencil == wanted)
        return;
    m_held.stencil = wanted;
    const auto& [on, fail, depthFail, pass, function, reference, mask, writeMask] = wanted;
    (on ? glEnable : glDisable)(GL_STENCIL_TEST);
    if (!on)
        return;
    glStencilOp(StencilOp(fail), StencilOp(depthFail), StencilOp(pass));
    glStencilFunc(Comparison(function), static_cast<GLint>(reference & 0xFF), mask);
    glStencilMask(writeMask);
}

void GfxDevice::ApplyColors()
{
    const auto fog = GfxColor(m_states.render[D3DRS_FOGCOLOR]), factor = GfxColor(m_states.render[D3DRS_TEXTUREFACTOR]);
    m_deviceConstants.Set(GFX_FOG_COLOR, fog[0], fog[1], fog[2], m_states.render[D3DRS_FOGENABLE] ? 0.0f : 1.0f);
    m_deviceConstants.Set(GFX_TEXTURE_FACTOR, factor[0], factor[1], factor[2], factor[3]);

    // The alphas that pass, as a range of whole numbers.
    const float reference = static_cast<float>(m_states.render[D3DRS_ALPHAREF] & 0xFF);
    const DWORD function = m_states.render[D3DRS_ALPHAFUNC];
    float least = 0, most = 255;
    if (function == D3DCMP_NEVER)
        most = -1;
    else if (function == D3DCMP_LESS)
        most = reference - 1;
    else if (function == D3DCMP_LESSEQUAL)
        most = reference;
    else if (function == D3DCMP_GREATER)
        least = reference + 1;
    else if (function == D3DCMP_GREATEREQUAL)
        least = reference;
    else if (function == D3DCMP_EQUAL || function == D3DCMP_NOTEQUAL)
        least = most = reference;
    m_deviceConstants.Set(GFX_ALPHA_RANGE, least, most, function == D3DCMP_NOTEQUAL ? 1.0f : 0.0f, 0);
}

void GfxDevice::ApplyBump()
{
    for (UINT i = 0; i < GFX_STAGES; ++i)
    {
        const auto& stage = m_states.stages[i].stage;
        const auto number = [&](DWORD state) { return std::bit_cast<float>(stage[state]); };
        m_deviceConstants.Set(GFX_BUMP_MATRICES + i, number(D3DTSS_BUMPENVMAT00), number(D3DTSS_BUMPENVMAT01),
                              number(D3DTSS_BUMPENVMAT10), number(D3DTSS_BUMPENVMAT11));
        m_deviceConstants.Set(GFX_BUMP_LUMINANCE + i, number(D3DTSS_BUMPENVLSCALE), number(D3DTSS_BUMPENVLOFFSET), 0,
                              0);
    }
}

void GfxDevice::ApplyViewport()
{
    const D3DVIEWPORT9& v = m_viewport;
    glViewport(static_cast<GLint>(v.X), static_cast<GLint>(v.Y), static_cast<GLsizei>(v.Width),
               static_cast<GLsizei>(v.Height));
    glDepthRange(v.MinZ, v.MaxZ);
    m_deviceConstants.Set(GFX_HALF_PIXEL, 1 / static_cast<float>(v.Width), 1 / static_cast<float>(v.Height),
                          static_cast<float>(v.X), static_cast<float>(v.Y));
}

GLuint GfxDevice::SamplerFor(const std::array<DWORD, 16>& states)
{
    const DWORD anisotropy =
        states[D3DSAMP_MINFILTER] == D3DTEXF_ANISOTROPIC ? std::min(states[D3DSAMP_MAXANISOTROPY], 16u) : 1;
    const uint64_t key = (states[D3DSAMP_ADDRESSU] & 3) | (states[D3DSAMP_ADDRESSV] & 3) << 2 |
                         (states[D3DSAMP_MAGFILTER] & 3) << 4 | (states[D3DSAMP_MINFILTER] & 3) << 6 |
                         (states[D3DSAMP_MIPFILTER] & 3) << 8 | anisotropy << 10 |
                         static_cast<uint64_t>(states[D3DSAMP_MIPMAPLODBIAS]) << 32;
    GLuint& object = m_samplerObjects[key];
    if (object)
        return object;

    const auto address = [](DWORD mode) {
        return mode == D3DTADDRESS_CLAMP    ? GL_CLAMP_TO_EDGE
               : mode == D3DTADDRESS_MIRROR ? GL_MIRRORED_REPEAT
                                            : GL_REPEAT;
    };
    static constexpr GLint MINIFICATION[3][2] = {{GL_NEAREST, GL_LINEAR},
                                                 {GL_NEAREST_MIPMAP_NEAREST, GL_LINEAR_MIPMAP_NEAREST},
                                                 {GL_NEAREST_MIPMAP_LINEAR, GL_LINEAR_MIPMAP_LINEAR}};
    const DWORD mip = std::min<DWORD>(states[D3DSAMP_MIPFILTER], D3DTEXF_LINEAR);
    glGenSamplers(1, &object);
    glSamplerParameteri(object, GL_TEXTURE_WRAP_S, address(states[D3DSAMP_ADDRESSU]));
    glSamplerParameteri(object, GL_TEXTURE_WRAP_T, address(states[D3DSAMP_ADDRESSV]));
    glSamplerParameteri(object, GL_TEXTURE_MAG_FILTER,
                        states[D3DSAMP_MAGFILTER] >= D3DTEXF_LINEAR ? GL_LINEAR : GL_NEAREST);
    glSamplerParameteri(object, GL_TEXTURE_MIN_FILTER, MINIFICATION[mip][states[D3DSAMP_MINFILTER] >= D3DTEXF_LINEAR]);
    glSamplerParameterf(object, GL_TEXTURE_LOD_BIAS, std::bit_cast<float>(states[D3DSAMP_MIPMAPLODBIAS]));
    if (anisotropy > 1 && m_gl->Limits().anisotropy > 1)
        glSamplerParameterf(object, GL_TEXTURE_MAX_ANISOTROPY_EXT,
                            std::min(static_cast<float>(anisotropy), m_gl->Limits().anisotropy));
    return object;
}

void GfxDevice::ApplyTexture(UINT stage)
{
    const GfxTexture* texture = m_textures[stage].Get();
    const GLuint name = texture ? texture->Name() : m_black;
    if (m_held.textures[stage] != name)
    {
        m_held.textures[stage] = name;
        glActiveTexture(GL_TEXTURE0 + stage);
        glBindTexture(texture ? texture->Target() : GL_TEXTURE_2D, name);
    }
    const GLuint object = SamplerFor(m_states.stages[stage].sampler);
    if (m_held.samplers[stage] != object)
    {
        m_held.samplers[stage] = object;
        glBindSampler(stage, object);
    }
}

// --- Programs and vertices

GfxPixelKey GfxDevice::PixelKey() const
{
    GfxPixelKey key;
    const bool alphaTest = m_states.render[D3DRS_ALPHATESTENABLE] && m_states.render[D3DRS_ALPHAFUNC] != D3DCMP_ALWAYS;
    key.setup = alphaTest ? 0x10000 : 0;
    if (m_pixelShader)
    {
        key.code = m_pixelShader->code.id;
        for (UINT i = 0; i < GFX_STAGES; ++i)
        {
            key.setup |= (m_textures[i] && m_textures[i]->Cube() ? 1u : 0u) << i;
            key.setup |= (m_states.stages[i].stage[D3DTSS_TEXTURETRANSFORMFLAGS] & D3DTTFF_PROJECTED ? 0x100u : 0u)
                         << i;
        }
        return key;
    }
    for (UINT i = 0; i < GFX_STAGES && m_states.stages[i].stage[D3DTSS_COLOROP] != D3DTOP_DISABLE; ++i)
    {
        const auto& from = m_states.stages[i].stage;
        GfxStage& to = key.stages[i];
        to.colorOp = from[D3DTSS_COLOROP] & 0x1F;
        to.colorArg1 = from[D3DTSS_COLORARG1] & 0x1F;
        to.colorArg2 = from[D3DTSS_COLORARG2] & 0x1F;
        to.alphaOp = from[D3DTSS_ALPHAOP] & 0x1F;
        to.alphaArg1 = from[D3DTSS_ALPHAARG1] & 0x1F;
        to.alphaArg2 = from[D3DTSS_ALPHAARG2] & 0x1F;
        if (!ReadsTexel(to) || !m_textures[i])
            continue;
        to.projected = (from[D3DTSS_TEXTURETRANSFORMFLAGS] & D3DTTFF_PROJECTED) != 0;
        to.texture = m_textures[i]->Cube() ? GfxStageTexture::CUBE : GfxStageTexture::FLAT;
    }
    return key;
}

HRESULT GfxDevice::ApplyProgram()
{
    GfxVertexCode* vertex = nullptr;
    if (m_vertexShader)
        vertex = &m_vertexShader->code;
    else
    {
        GfxFixedKey key;
        const auto has = [&](D3DDECLUSAGE usage, BYTE index)
        {
            return std::ranges::any_of(m_declaration->elements, [&](const D3DVERTEXELEMENT9& element)
                                       { return element.Usage == usage && element.UsageIndex == index; });
        };
        key.transformed = m_declaration->Transformed();
        key.lit = m_states.render[D3DRS_LIGHTING] != 0;
        key.normalize = m_states.render[D3DRS_NORMALIZENORMALS] != 0;
        key.linearFog = m_states.render[D3DRS_FOGVERTEXMODE] == D3DFOG_LINEAR ||
                        m_states.render[D3DRS_FOGTABLEMODE] == D3DFOG_LINEAR;
        key.diffuse = has(D3DDECLUSAGE_COLOR, 0);
        key.specular = has(D3DDECLUSAGE_COLOR, 1);
        for (UINT i = 0; i < GFX_STAGES; ++i)
            key.coordinates[i] = (m_states.stages[i].stage[D3DTSS_TEXCOORDINDEX] & 0xFFFFFF) |
                                 (m_states.stages[i].stage[D3DTSS_TEXTURETRANSFORMFLAGS] & 7) << 24;
        vertex = m_programs->Fixed(key);
    }

    const bool clipPlanes = (m_states.render[D3DRS_CLIPPLANEENABLE] & 0x3F) != 0;
    GfxProgram* program = nullptr;
    if (const HRESULT result = m_programs->Find(*vertex, clipPlanes, PixelKey(), program))
        return result;
    if (m_vertexCode != vertex)
    {
        m_vertexCode = vertex;
        m_dirty |= DIRTY_VERTICES;
    }
    m_program = program;
    if (m_held.program != program->name)
    {
        m_held.program = program->name;
        glUseProgram(program->name);
    }
    return D3D_OK;
}

void GfxDevice::ApplyVertices(GLuint buffer, UINT offset, UINT stride)
{
    glBindBuffer(GL_ARRAY_BUFFER, buffer);
    DWORD used = 0;
    for (const ShdVertexInput& input : m_vertexCode->inputs)
    {
        // Positions that are transformed already stand in for plain ones.
        const auto element =
            std::ranges::find_if(m_declaration->elements,
                                 [&](const D3DVERTEXELEMENT9& e)
                                 {
                                     return (e.Usage == input.usage || (e.Usage == D3DDECLUSAGE_POSITIONT &&
                                                                        input.usage == D3DDECLUSAGE_POSITION)) &&
                                            e.UsageIndex == input.usageIndex;
                                 });
        if (element == m_declaration->elements.end())
        {
            const GLfloat value = input.usage == D3DDECLUSAGE_COLOR ? 1.0f : 0.0f;
            glVertexAttrib4f(input.location, value, value, value, 1);
            continue;
        }
        const AttributeType& type = ATTRIBUTE_TYPES[element->Type];
        glVertexAttribPointer(input.location, type.size, type.type, type.normalized, static_cast<GLsizei>(stride),
                              reinterpret_cast<const void*>(static_cast<uintptr_t>(offset) + element->Offset));
        used |= 1u << input.location;
    }
    for (DWORD changed = used ^ m_held.attributes; changed; changed &= changed - 1)
    {
        const GLuint location = static_cast<GLuint>(std::countr_zero(changed));
        (used >> location & 1 ? glEnableVertexAttribArray : glDisableVertexAttribArray)(location);
    }
    m_held.attributes = used;
}

// --- Drawing

HRESULT GfxDevice::BeforeDraw()
{
    if (const HRESULT fault = Fault(GfxCall::DRAW))
        return fault;
    if (!m_scene || !m_declaration)
        return D3DERR_INVALIDCALL;
    m_gl->Use();
    if (!ApplyTarget())
        return D3DERR_INVALIDCALL;
    const DWORD dirty = m_dirty;
    if (dirty & DIRTY_PROGRAM)
    {
        if (const HRESULT result = ApplyProgram())
            return result;
    }
    if (dirty & DIRTY_DEPTH)
        ApplyDepth();
    if (dirty & DIRTY_RASTER)
        ApplyRaster();
    if (dirty & DIRTY_BLEND)
        ApplyBlend();
    if (dirty & DIRTY_STENCIL)
        ApplyStencil();
    if (dirty & DIRTY_COLORS)
        ApplyColors();
    if (dirty & DIRTY_BUMP)
        ApplyBump();
    if (dirty & DIRTY_VIEWPORT)
        ApplyViewport();
    for (DWORD stages = dirty / DIRTY_TEXTURES & 0xFF; stages; stages &= stages - 1)
        ApplyTexture(static_cast<UINT>(std::countr_zero(stages)));
    if ((dirty & DIRTY_FIXED) && !m_vertexShader)
    {
        std::array<std::array<float, 4>, GFX_FIXED_CONSTANTS> values;
        GfxFillFixedConstants(m_fixed, m_states.render[D3DRS_AMBIENT],
                              std::bit_cast<float>(m_states.render[D3DRS_FOGSTART]),
                              std::bit_cast<float>(m_states.render[D3DRS_FOGEND]), values);
        m_fixedConstants.Set(0, values[0].data(), GFX_FIXED_CONSTANTS);
    }
    m_dirty &= m_vertexShader ? DIRTY_VERTICES | DIRTY_FIXED : DWORD{DIRTY_VERTICES};

    GfxProgram& program = *m_program;
    if (program.vertexCount && m_vertexShader)
        m_vertexConstants.Send(program.vertexConstants, program.vertexCount, program.vertexSeen);
    else if (program.vertexCount)
        m_fixedConstants.Send(program.vertexConstants, program.vertexCount, program.vertexSeen);
    if (program.pixelCount)
        m_pixelConstants.Send(program.pixelConstants, program.pixelCount, program.pixelSeen);
    m_deviceConstants.Send(program.device, program.deviceCount, program.deviceSeen);
    return D3D_OK;
}

HRESULT GfxDevice::DrawMode(D3DPRIMITIVETYPE type, UINT primitives, GLenum& mode, UINT& vertices) const
{
    constexpr UINT MOST = 0x10000000;
    if (primitives == 0 || primitives > MOST)
        return D3DERR_INVALIDCALL;
    switch (type)
    {
    case D3DPT_LINELIST:
        mode = GL_LINES;
        vertices = primitives * 2;
        return D3D_OK;
    case D3DPT_LINESTRIP:
        mode = GL_LINE_STRIP;
        vertices = primitives + 1;
        return D3D_OK;
    case D3DPT_TRIANGLELIST:
        mode = GL_TRIANGLES;
        vertices = primitives * 3;
        return D3D_OK;
    case D3DPT_TRIANGLESTRIP:
        mode = GL_TRIANGLE_STRIP;
        vertices = primitives + 2;
        return D3D_OK;
    case D3DPT_TRIANGLEFAN:
        mode = GL_TRIANGLE_FAN;
        vertices = primitives + 2;
        return D3D_OK;
    default:
        return D3DERR_INVALIDCALL;
    }
}

HRESULT GfxDevice::DrawPrimitive(D3DPRIMITIVETYPE type, UINT firstVertex, UINT primitives)
{
    GLenum mode = 0;
    UINT vertices = 0;
    if (const HRESULT result = DrawMode(type, primitives, mode, vertices))
        return result;
    // No vertex is read from beyond the buffer.
    if (!m_stream.buffer || m_stream.stride == 0 || m_stream.buffer->Mapped() ||
        (uint64_t{firstVertex} + vertices) * m_stream.stride + m_stream.offset > m_stream.buffer->Length())
        return D3DERR_INVALIDCALL;
    if (const HRESULT result = BeforeDraw())
        return result;
    if (m_dirty & DIRTY_VERTICES)
    {
        ApplyVertices(m_stream.buffer->Name(), m_stream.offset, m_stream.stride);
        m_dirty &= ~DIRTY_VERTICES;
    }
    glDrawArrays(mode, static_cast<GLint>(firstVertex), static_cast<GLsizei>(vertices));
    return D3D_OK;
}

HRESULT GfxDevice::DrawIndexedPrimitive(D3DPRIMITIVETYPE type, INT baseVertex, UINT, UINT, UINT firstIndex,
                                        UINT primitives)
{
    GLenum mode = 0;
    UINT indices = 0;
    if (const HRESULT result = DrawMode(type, primitives, mode, indices))
        return result;
    if (!m_stream.buffer || m_stream.stride == 0 || m_stream.buffer->Mapped() || !m_indices || m_indices->Mapped() ||
        (uint64_t{firstIndex} + indices) * sizeof(WORD) > m_indices->Length())
        return D3DERR_INVALIDCALL;
    if (const HRESULT result = BeforeDraw())
        return result;
    if (m_dirty & DIRTY_VERTICES)
    {
        ApplyVertices(m_stream.buffer->Name(), m_stream.offset, m_stream.stride);
        m_dirty &= ~DIRTY_VERTICES;
    }
    if (m_held.indices != m_indices->Name())
    {
        m_held.indices = m_indices->Name();
        glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, m_held.indices);
    }
    glDrawElementsBaseVertex(mode, static_cast<GLsizei>(indices), GL_UNSIGNED_SHORT,
                             reinterpret_cast<const void*>(uintptr_t{firstIndex} * sizeof(WORD)), baseVertex);
    return D3D_OK;
}

HRESULT GfxDevice::DrawPrimitiveUP(D3DPRIMITIVETYPE type, UINT primitives, const void* vertices, UINT stride)
{
    GLenum mode = 0;
    UINT count = 0;
    if (!vertices || stride == 0)
        return D3DERR_INVALIDCALL;
    if (const HRESULT result = DrawMode(type, primitives, mode, count))
        return result;
    if (const HRESULT result = BeforeDraw())
        return result;
    glBindBuffer(GL_ARRAY_BUFFER, m_userVertices);
    glBufferData(GL_ARRAY_BUFFER, static_cast<GLsizeiptr>(size_t{count} * stride), vertices, GL_STREAM_DRAW);
    ApplyVertices(m_userVertices, 0, stride);
    glDrawArrays(mode, 0, static_cast<GLsizei>(count));
    m_stream = {};     // as Direct3D does
    m_dirty |= DIRTY_VERTICES;
    return D3D_OK;
}
