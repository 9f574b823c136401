#include "Graphics/Device/Dx9/Dx9State.h"

#include "Base/rtl/Log.h"
#include "Base/rtl/Math.h"
#include "Graphics/Device/Dx9/Dx9Int.h"
#include "Graphics/Device/Dx9/Dx9Program.h"
#include "Graphics/Device/Dx9/Dx9ShaderCache.h"

#include <algorithm>
#include <bit>
#include <cstring>

namespace
{
struct Default
{
    uint32_t state;
    DWORD value;
};

constexpr Default RENDER_DEFAULTS[] = {
    {D3DRS_FILLMODE, D3DFILL_SOLID},        {D3DRS_ALPHATESTENABLE, 0},         {D3DRS_SRCBLEND, D3DBLEND_ONE},
    {D3DRS_DESTBLEND, D3DBLEND_ZERO},       {D3DRS_CULLMODE, D3DCULL_CCW},      {D3DRS_ALPHAREF, 0},
    {D3DRS_ALPHAFUNC, D3DCMP_ALWAYS},       {D3DRS_ALPHABLENDENABLE, 0},        {D3DRS_FOGCOLOR, 0},
    {D3DRS_STENCILPASS, D3DSTENCILOP_KEEP}, {D3DRS_STENCILFUNC, D3DCMP_ALWAYS},
};

constexpr Default SAMPLER_DEFAULTS[] = {
    {D3DSAMP_ADDRESSU, D3DTADDRESS_WRAP}, {D3DSAMP_ADDRESSV, D3DTADDRESS_WRAP}, {D3DSAMP_MAGFILTER, D3DTEXF_POINT},
    {D3DSAMP_MINFILTER, D3DTEXF_POINT},   {D3DSAMP_MIPFILTER, D3DTEXF_NONE},    {D3DSAMP_MIPMAPLODBIAS, 0},
    {D3DSAMP_MAXANISOTROPY, 1},
};

// Of the first stage. The others do nothing, and read the coordinates of their own number.
constexpr Default STAGE_DEFAULTS[] = {
    {D3DTSS_COLOROP, D3DTOP_MODULATE}, {D3DTSS_COLORARG1, D3DTA_TEXTURE},
    {D3DTSS_COLORARG2, D3DTA_CURRENT}, {D3DTSS_ALPHAOP, D3DTOP_SELECTARG1},
    {D3DTSS_ALPHAARG1, D3DTA_TEXTURE}, {D3DTSS_ALPHAARG2, D3DTA_CURRENT},
    {D3DTSS_BUMPENVMAT00, 0},          {D3DTSS_BUMPENVMAT01, 0},
    {D3DTSS_BUMPENVMAT10, 0},          {D3DTSS_BUMPENVMAT11, 0},
    {D3DTSS_TEXCOORDINDEX, 0},         {D3DTSS_TEXTURETRANSFORMFLAGS, D3DTTFF_DISABLE},
};

template <size_t STATES, size_t COUNT>
constexpr std::array<DWORD, STATES> ByNumber(const Default (&defaults)[COUNT])
{
    std::array<DWORD, STATES> table = {};
    for (const Default& entry : defaults)
        table[entry.state] = entry.value;
    return table;
}
constexpr auto RENDER_TABLE = ByNumber<64>(RENDER_DEFAULTS);
constexpr auto SAMPLER_TABLE = ByNumber<32>(SAMPLER_DEFAULTS);
constexpr auto STAGE_TABLE = ByNumber<32>(STAGE_DEFAULTS);

// States that go back to their defaults by themselves, as bits of the second mask.
constexpr uint32_t BLOCKS_LEAVE_ALONE = 1u << (D3DRS_FOGCOLOR - 32);

constexpr DWORD StageDefault(uint32_t stage, uint32_t state)
{
    if (stage > 0 && (state == D3DTSS_COLOROP || state == D3DTSS_ALPHAOP))
        return D3DTOP_DISABLE;
    if (state == D3DTSS_TEXCOORDINDEX)
        return stage;
    return STAGE_TABLE[state];
}

template <typename DefaultOf>
DWORD Held(const Dx9HeldStates& held, uint32_t state, const DefaultOf& defaultOf)
{
    return held.set >> state & 1 ? held.values[state] : defaultOf(state);
}

// One mask of a block. Answers the values behind those that it took.
template <typename DefaultOf, typename Send>
const uint32_t* Apply(Dx9HeldStates& held, uint32_t mask, const uint32_t* values, const DefaultOf& defaultOf,
                      const Send& send)
{
    for (uint32_t left = held.set & ~mask; left; left &= left - 1)
    {
        const uint32_t state = MathLowestBit(left);
        if (held.values[state] != defaultOf(state))
            send(state, defaultOf(state));
    }
    for (uint32_t left = mask; left; left &= left - 1)
    {
        const uint32_t state = MathLowestBit(left);
        const DWORD value = *values++;
        if (Held(held, state, defaultOf) != value)
            send(state, value);
        held.values[state] = value;
    }
    held.set = mask;
    return values;
}

bool FitsMasks(std::span<const uint32_t> block, size_t masks)
{
    if (block.size() < masks)
        return false;
    size_t length = masks;
    for (size_t i = 0; i < masks; ++i)
        length += static_cast<size_t>(std::popcount(block[i]));
    return block.size() == length;
}

constexpr auto RenderDefault(uint32_t word)
{
    return [word](uint32_t state) { return RENDER_TABLE[32 * word + state]; };
}

constexpr uint32_t FIXED_RENDER_STATES[] = {1u << D3DRS_SRCBLEND | 1u << D3DRS_DESTBLEND | 1u << D3DRS_ALPHABLENDENABLE,
                                            0, D3DBLEND_SRCALPHA, D3DBLEND_INVSRCALPHA, 1};
constexpr uint32_t FIXED_SAMPLER_STATES[] = {1u << D3DSAMP_MAGFILTER | 1u << D3DSAMP_MINFILTER, D3DTEXF_POINT,
                                             D3DTEXF_POINT};
constexpr uint32_t FIXED_STAGE_STATES[] = {1u << D3DTSS_COLOROP | 1u << D3DTSS_COLORARG1 | 1u << D3DTSS_COLORARG2 |
                                               1u << D3DTSS_ALPHAOP | 1u << D3DTSS_ALPHAARG1,
                                           D3DTOP_MODULATE,
                                           D3DTA_TEXTURE,
                                           D3DTA_DIFFUSE,
                                           D3DTOP_MODULATE,
                                           D3DTA_TEXTURE};
constexpr uint32_t NO_STATES[2] = {};
}

DWORD Dx9StateDefaultRenderState(uint32_t state)
{
    if (!ED_CHECK(state < 64))
        return 0;
    if (!(DX8_RENDER_STATES >> state & 1))
    {
        LogPrint(LOG_FAILURE, "index %u", state);
        ED_FAIL("A render state without a default");
    }
    return RENDER_TABLE[state];
}

DWORD Dx9StateDefaultSamplerState(uint32_t state)
{
    return ED_CHECK(state < 32 && DX9_SAMPLER_STATES >> state & 1) ? SAMPLER_TABLE[state] : 0;
}

DWORD Dx9StateDefaultStageState(uint32_t stage, uint32_t state)
{
    return ED_CHECK(state < 32 && DX9_STAGE_STATES >> state & 1) ? StageDefault(stage, state) : 0;
}

void Dx9StateSetRenderState(Dx9Device& device, uint32_t state, DWORD value)
{
    if (!ED_CHECK(state < 64))
        return;
    Dx9HeldStates& held = device.state.render[state / 32];
    const uint32_t bit = 1u << state % 32;
    const DWORD normal = held.set & bit ? RENDER_TABLE[state] : Dx9StateDefaultRenderState(state);
    if ((held.set & bit ? held.values[state % 32] : normal) == value)
        return;
    Dx9Check(device.d3d->SetRenderState(static_cast<D3DRENDERSTATETYPE>(state), value));
    held.set = value == normal ? held.set & ~bit : held.set | bit;
    held.values[state % 32] = value;
}

void Dx9StateSetStageState(Dx9Device& device, uint32_t stage, uint32_t state, DWORD value)
{
    if (!ED_CHECK(stage < DX9_STAGES && state < 32))
        return;
    Dx9HeldStates& held = device.state.stages[stage];
    if (Held(held, state, [stage](uint32_t number) { return StageDefault(stage, number); }) == value)
        return;
    Dx9Check(device.d3d->SetTextureStageState(stage, static_cast<D3DTEXTURESTAGESTATETYPE>(state), value));
    held.set |= 1u << state;
    held.values[state] = value;
}

void Dx9StateApplyRenderStates(Dx9Device& device, std::span<const uint32_t> block)
{
    if (!ED_CHECK(FitsMasks(block, 2) && !(block[0] & ~DX8_RENDER_STATES) && !(block[1] & ~(DX8_RENDER_STATES >> 32))))
        return;
    const uint32_t* values = block.data() + 2;
    for (uint32_t word = 0; word < 2; ++word)
    {
        Dx9HeldStates& held = device.state.render[word];
        const uint32_t kept = word ? held.set & BLOCKS_LEAVE_ALONE & ~block[word] : 0;
        held.set &= ~kept;
        values =
            Apply(held, block[word], values, RenderDefault(word),
                  [&](uint32_t state, DWORD value)
                  { Dx9Check(device.d3d->SetRenderState(static_cast<D3DRENDERSTATETYPE>(32 * word + state), value)); });
        held.set |= kept;
    }
}

void Dx9StateApplySamplerStates(Dx9Device& device, uint32_t sampler, std::span<const uint32_t> block)
{
    if (!ED_CHECK(sampler < DX9_STAGES && FitsMasks(block, 1) && !(block[0] & ~DX9_SAMPLER_STATES)))
        return;
    Apply(
        device.state.samplers[sampler], block[0], block.data() + 1, [](uint32_t state) { return SAMPLER_TABLE[state]; },
        [&](uint32_t state, DWORD value)
        { Dx9Check(device.d3d->SetSamplerState(sampler, static_cast<D3DSAMPLERSTATETYPE>(state), value)); });
}

void Dx9StateApplyStageStates(Dx9Device& device, uint32_t stage, std::span<const uint32_t> block)
{
    if (!ED_CHECK(stage < DX9_STAGES && FitsMasks(block, 1) && !(block[0] & ~DX9_STAGE_STATES)))
        return;
    Apply(
        device.state.stages[stage], block[0], block.data() + 1,
        [stage](uint32_t state) { return StageDefault(stage, state); },
        [&](uint32_t state, DWORD value)
        { Dx9Check(device.d3d->SetTextureStageState(stage, static_cast<D3DTEXTURESTAGESTATETYPE>(state), value)); });
}

void Dx9StateSetFixedFunction(Dx9Device& device)
{
    Dx9SetPixelShader(device, nullptr);
    Dx9StateApplyRenderStates(device, FIXED_RENDER_STATES);
    Dx9StateApplySamplerStates(device, 0, FIXED_SAMPLER_STATES);
    Dx9StateApplyStageStates(device, 0, FIXED_STAGE_STATES);
}

void Dx9StateSetDefaults(Dx9Device& device)
{
    Dx9StateApplyRenderStates(device, NO_STATES);
    for (uint32_t stage = 0; stage < DX9_STAGES; ++stage)
    {
        Dx9StateApplySamplerStates(device, stage, std::span(NO_STATES, 1));
        Dx9StateApplyStageStates(device, stage, std::span(NO_STATES, 1));
    }
}

void Dx9PassBlocks::Apply(Dx9Device& device) const
{
    const uint32_t* next = words.Data();
    const auto take = [&next](size_t masks)
    {
        size_t length = masks;
        for (size_t i = 0; i < masks; ++i)
            length += static_cast<size_t>(std::popcount(next[i]));
        return std::span(std::exchange(next, next + length), length);
    };
    Dx9StateApplyRenderStates(device, take(2));
    for (uint32_t stage = 0; stage < stageCount; ++stage)
    {
        Dx9StateApplyStageStates(device, stage, take(1));
        Dx9StateApplySamplerStates(device, stage, take(1));
    }
}

// --- Around a reset

void Dx9ShaderStateReset(Dx9Device& device)
{
    Dx9State& state = device.state;
    state.render = {};
    state.samplers = {};
    state.stages = {};
    // Objects ended with the reset, and new ones may lie at their addresses.
    state.pixelShader = nullptr;
    state.vertexShader = nullptr;
    state.vertexFormat = 0;
    if (!state.shaders)
        state.shaders = Dx9ShaderCacheCreate(device.d3d);

    for (const Default& entry : RENDER_DEFAULTS)
        Dx9Check(device.d3d->SetRenderState(static_cast<D3DRENDERSTATETYPE>(entry.state), entry.value));

    for (uint32_t stage = 0; stage <= DX9_STAGES; ++stage)
    {
        for (const Default& entry : SAMPLER_DEFAULTS)
            Dx9Check(device.d3d->SetSamplerState(stage, static_cast<D3DSAMPLERSTATETYPE>(entry.state), entry.value));
        for (const Default& entry : STAGE_DEFAULTS)
            if (entry.state != D3DTSS_TEXCOORDINDEX)
                Dx9Check(device.d3d->SetTextureStageState(stage, static_cast<D3DTEXTURESTAGESTATETYPE>(entry.state),
                                                          StageDefault(stage, entry.state)));
    }
    Dx9Check(device.d3d->SetPixelShaderConstantF(0, &state.pixelConstants[0].x, DX9_SHADOWED_PIXEL_REGISTERS));
    Dx9Check(device.d3d->SetVertexShaderConstantF(0, &state.vertexConstants[0].x, DX9_SHADOWED_VERTEX_REGISTERS));
}

void Dx9ShaderStateRelease(Dx9Device& device)
{
    Dx9State& state = device.state;
    if (device.d3d)
    {
        Dx9SetPixelShader(device, nullptr);
        Dx9SetVertexShader(device, nullptr);
    }
    for (uint32_t id = 0; id < state.programs.Count(); ++id)
        Dx9MaterialProgramDestroy(device, id);
    Dx9ShaderCacheDestroy(std::exchange(state.shaders, nullptr));
}

// --- Shaders and their constants

void Dx9SetPixelShader(Dx9Device& device, IDirect3DPixelShader9* shader)
{
    if (device.state.pixelShader == shader)
        return;
    Dx9Check(device.d3d->SetPixelShader(shader));
    device.state.pixelShader = shader;
}

void Dx9SetVertexShader(Dx9Device& device, IDirect3DVertexShader9* shader)
{
    if (device.state.vertexShader == shader)
        return;
    Dx9Check(device.d3d->SetVertexShader(shader));
    device.state.vertexShader = shader;
}

void Dx9SetVsConstant(Dx9Device& device, uint32_t reg, const GrVector4& value)
{
    Dx9SetVsConstants(device, reg, std::span(&value, 1));
}

void Dx9SetVsConstants(Dx9Device& device, uint32_t first, std::span<const GrVector4> values)
{
    const uint32_t registers = device.adapter.vertexConstants;
    if (first >= registers || values.empty())
        return;
    const size_t count = std::min<size_t>(values.size(), registers - first);
    const size_t shadowed =
        first < DX9_SHADOWED_VERTEX_REGISTERS ? std::min<size_t>(count, DX9_SHADOWED_VERTEX_REGISTERS - first) : 0;
    if (shadowed)
    {
        GrVector4* shadow = &device.state.vertexConstants[first];
        if (std::memcmp(shadow, values.data(), shadowed * sizeof(GrVector4)) == 0 && shadowed == count)
            return;
        std::memcpy(shadow, values.data(), shadowed * sizeof(GrVector4));
    }
    Dx9Check(device.d3d->SetVertexShaderConstantF(first, &values[0].x, static_cast<UINT>(count)));
}

void Dx9SetPsConstant(Dx9Device& device, uint32_t reg, const GrVector4& value)
{
    if (reg < DX9_SHADOWED_PIXEL_REGISTERS)
    {
        GrVector4& shadow = device.state.pixelConstants[reg];
        if (std::memcmp(&shadow, &value, sizeof value) == 0)
            return;
        shadow = value;
    }
    Dx9Check(device.d3d->SetPixelShaderConstantF(reg, &value.x, 1));
}
