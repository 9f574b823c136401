// Render, sampler, stage and shader state of a Direct3D 9 device, sent only where the device holds something else.
//
// States come in blocks: whatever a block does not name goes back to its default. A block is words: a mask of the
// states that it names (two for render states: numbers 0 to 31, 32 to 63), then a value for each, by rising number.
#pragma once

#include "Graphics/Core/Ddi.h"
#include "Graphics/Device/Dx9/Dx9ShaderGen.h"
#include "Win/Direct3D8.h"

#include <array>
#include <span>

struct Dx9Device;
struct Dx9ShaderCache;
class Dx9MaterialProgram;

// At most this many texture stages, and samplers, are used.
constexpr uint32_t DX9_STAGES = 7;

constexpr uint32_t DX9_SHADOWED_VERTEX_REGISTERS = DX9_BONE_REGISTER;
constexpr uint32_t DX9_SHADOWED_PIXEL_REGISTERS = 8;

// What the device holds of 32 states: those that are set have a value, the others their default.
struct Dx9HeldStates
{
    uint32_t set = 0;
    std::array<DWORD, 32> values = {};
};

struct Dx9State
{
    std::array<Dx9HeldStates, 2> render;
    std::array<Dx9HeldStates, DX9_STAGES> samplers;
    std::array<Dx9HeldStates, DX9_STAGES> stages;
    IDirect3DPixelShader9* pixelShader = nullptr;
    IDirect3DVertexShader9* vertexShader = nullptr;
    uint32_t vertexFormat = 0;
    std::array<GrVector4, DX9_SHADOWED_VERTEX_REGISTERS> vertexConstants = {};
    std::array<GrVector4, DX9_SHADOWED_PIXEL_REGISTERS> pixelConstants = {};

    Array<Dx9MaterialProgram*> programs;     // by GR_ID_MATERIAL; null where none was needed yet
    Dx9ShaderCache* shaders = nullptr;
};

// Around each creation and reset of the device. A reset leaves the device with the default states.
void Dx9ShaderStateReset(Dx9Device& device);
void Dx9ShaderStateRelease(Dx9Device& device);

DWORD Dx9StateDefaultRenderState(uint32_t state);
DWORD Dx9StateDefaultSamplerState(uint32_t state);
DWORD Dx9StateDefaultStageState(uint32_t stage, uint32_t state);

// The states that blocks may name.
constexpr uint64_t DX9_RENDER_STATES = 1ull << D3DRS_FILLMODE | 1ull << D3DRS_ALPHATESTENABLE | 1ull << D3DRS_SRCBLEND |
                                       1ull << D3DRS_DESTBLEND | 1ull << D3DRS_CULLMODE | 1ull << D3DRS_ALPHAREF |
                                       1ull << D3DRS_ALPHAFUNC | 1ull << D3DRS_ALPHABLENDENABLE |
                                       1ull << D3DRS_FOGCOLOR | 1ull << D3DRS_STENCILPASS | 1ull << D3DRS_STENCILFUNC;
constexpr uint64_t DX8_RENDER_STATES = DX9_RENDER_STATES | 1ull << D3DRS_ZBIAS;     // only Direct3D 8 has the last one
constexpr uint32_t DX9_SAMPLER_STATES = 1u << D3DSAMP_ADDRESSU | 1u << D3DSAMP_ADDRESSV | 1u << D3DSAMP_MAGFILTER |
                                        1u << D3DSAMP_MINFILTER | 1u << D3DSAMP_MIPFILTER |
                                        1u << D3DSAMP_MIPMAPLODBIAS | 1u << D3DSAMP_MAXANISOTROPY;
constexpr uint32_t DX9_STAGE_STATES = 1u << D3DTSS_COLOROP | 1u << D3DTSS_COLORARG1 | 1u << D3DTSS_COLORARG2 |
                                      1u << D3DTSS_ALPHAOP | 1u << D3DTSS_ALPHAARG1 | 1u << D3DTSS_ALPHAARG2 |
                                      1u << D3DTSS_BUMPENVMAT00 | 1u << D3DTSS_BUMPENVMAT01 |
                                      1u << D3DTSS_BUMPENVMAT10 | 1u << D3DTSS_BUMPENVMAT11 |
                                      1u << D3DTSS_TEXCOORDINDEX | 1u << D3DTSS_TEXTURETRANSFORMFLAGS;

void Dx9StateSetRenderState(Dx9Device& device, uint32_t state, DWORD value);
void Dx9StateSetStageState(Dx9Device& device, uint32_t stage, uint32_t state, DWORD value);

// Blocks leave the fog's colour alone: it belongs to the pass, not to the material.
void Dx9StateApplyRenderStates(Dx9Device& device, std::span<const uint32_t> block);
void Dx9StateApplySamplerStates(Dx9Device& device, uint32_t sampler, std::span<const uint32_t> block);
void Dx9StateApplyStageStates(Dx9Device& device, uint32_t stage, std::span<const uint32_t> block);

// For what the layer itself draws over the frame: textured, coloured, blended by alpha, without a pixel shader.
void Dx9StateSetFixedFunction(Dx9Device& device);

// Everything that blocks set back to its default.
void Dx9StateSetDefaults(Dx9Device& device);

void Dx9SetPixelShader(Dx9Device& device, IDirect3DPixelShader9* shader);
void Dx9SetVertexShader(Dx9Device& device, IDirect3DVertexShader9* shader);

// Registers that no copy is kept of are sent always, and those that the device lacks never.
void Dx9SetVsConstant(Dx9Device& device, uint32_t reg, const GrVector4& value);
void Dx9SetVsConstants(Dx9Device& device, uint32_t first, std::span<const GrVector4> values);
void Dx9SetPsConstant(Dx9Device& device, uint32_t reg, const GrVector4& value);

// Collects the states of a block in any order.
template <size_t MASKS>
class Dx9BlockWriter
{
public:
    void Set(uint32_t state, DWORD value)
    {
        if (!ED_CHECK(state < 32 * MASKS))
            return;
        m_masks[state / 32] |= 1u << state % 32;
        m_values[state] = value;
    }

    // Reads a block; its length must fit its masks.
    void Take(std::span<const uint32_t> block)
    {
        size_t next = MASKS;
        for (uint32_t state = 0; state < 32 * MASKS; ++state)
            if (block[state / 32] >> state % 32 & 1)
                Set(state, block[next++]);
    }

    void AppendTo(Array<uint32_t>& words) const
    {
        for (const uint32_t mask : m_masks)
            words.Append(mask);
        for (uint32_t state = 0; state < 32 * MASKS; ++state)
            if (m_masks[state / 32] >> state % 32 & 1)
                words.Append(m_values[state]);
    }

private:
    std::array<uint32_t, MASKS> m_masks = {};
    std::array<DWORD, 32 * MASKS> m_values = {};
};
using Dx9RenderBlock = Dx9BlockWriter<2>;
using Dx9StageBlock = Dx9BlockWriter<1>;     // of texture stages and samplers

// All blocks of one pass, in one run of words: the render states, then the stage and the sampler states of each stage.
struct Dx9PassBlocks
{
    Array<uint32_t> words;
    uint32_t stageCount = 0;

    void Apply(Dx9Device& device) const;
};
