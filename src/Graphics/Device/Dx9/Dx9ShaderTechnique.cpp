// Materials whose data has shaders for Direct3D 9.
#include "Base/rtl/Log.h"
#include "Graphics/Device/Dx9/Dx9Chunk.h"
#include "Graphics/Device/Dx9/Dx9Int.h"
#include "Graphics/Device/Dx9/Dx9Program.h"

#include <memory>

namespace
{
constexpr uint32_t PROJECTED_STAGE[] = {1u << D3DTSS_TEXTURETRANSFORMFLAGS, D3DTTFF_PROJECTED};
constexpr uint32_t NO_STATES[] = {0};
constexpr DWORD ANISOTROPY = 4;

// The quality that a name's first letter stands for: a technique is taken from there on. 0 for another letter.
uint32_t QualityOf(char letter)
{
    return letter == 'h' ? 3 : letter == 'm' ? 2 : letter == 'l' ? 1 : 0;
}

// Null when the device runs none of them.
const Dx9StoredTechnique* Choose(const Dx9Device& device, uint32_t material,
                                 const Array<Dx9StoredTechnique>& techniques)
{
    const uint32_t quality = device.life.shaderQuality;
    if (quality == 0)
        return nullptr;
    const Dx9StoredTechnique* last = nullptr;
    for (const Dx9StoredTechnique& technique : techniques)
    {
        if (technique.pixelVersion > (device.adapter.pixelShaderVersion & 0xFFFF) ||
            technique.vertexVersion > (device.adapter.vertexShaderVersion & 0xFFFF))
            continue;
        last = &technique;
        const uint32_t wanted = QualityOf(technique.quality);
        if (!wanted)
            LogPrint(LOG_FAILURE, "Invalid shader technique name for %u.", material);
        if (quality >= wanted)
            return last;
    }
    return last;
}

DWORD CullModeOf(uint32_t materialFlags, uint32_t passFlags)
{
    if (materialFlags & (GR_MAT_CULL_BACK | GR_MAT_CULL_FRONT | GR_MAT_CULL_NONE))
        return materialFlags & GR_MAT_CULL_BACK    ? D3DCULL_CCW
               : materialFlags & GR_MAT_CULL_FRONT ? D3DCULL_CW
                                                   : D3DCULL_NONE;
    return passFlags & DX9_PASS_CULL_CCW ? D3DCULL_CCW : passFlags & DX9_PASS_CULL_CW ? D3DCULL_CW : D3DCULL_NONE;
}

class Dx9ShaderTechnique final : public Dx9MaterialProgram
{
public:
    Dx9ShaderTechnique(Dx9Device& device, const DdiMaterialChunk& material, const Dx9StoredTechniques& chunk,
                       const Dx9StoredTechnique& technique)
        : m_cache(*device.state.shaders)
    {
        for (const Dx9StoredPass& stored : technique.passes)
            AddPass(device, material, chunk, stored);
    }

    ~Dx9ShaderTechnique() override
    {
        for (const uint32_t program : Programs())
            Dx9ShaderCacheReleaseProgram(m_cache, program);
    }

    Array<uint32_t> Programs() const
    {
        Array<uint32_t> programs;
        for (const Pass& pass : m_passes)
            for (const uint32_t program : {pass.pixelProgram, pass.vertexProgram})
                if (program != DX9_NO_PROGRAM)
                    programs.Append(program);
        return programs;
    }

    Dx9Pass BeginPass(Dx9Device& device, uint32_t index) override
    {
        const Pass& pass = m_passes[index];
        pass.blocks.Apply(device);
        Dx9SetPassFog(device, pass.flags);
        const auto found = Dx9ShaderCacheGetPixelShader(m_cache, pass.pixelProgram);
        Dx9SetPixelShader(device, found.shader);
        return {found.constants, pass.textures, pass.outputs, pass.transforms, pass.flags};
    }

    uint32_t PassCount() const override { return static_cast<uint32_t>(m_passes.Count()); }

    Dx9ShaderRequest VertexShader(uint32_t index) const override
    {
        const Pass& pass = m_passes[index];
        return {pass.vertexProgram, pass.keyFlags, pass.outputs};
    }

private:
    struct Pass
    {
        Dx9PassBlocks blocks;
        uint32_t flags = 0;
        uint32_t keyFlags = 0;
        uint32_t pixelProgram = DX9_NO_PROGRAM;
        uint32_t vertexProgram = DX9_NO_PROGRAM;
        Array<uint32_t> textures, outputs;
        Array<int32_t> transforms;
    };

    void AddPass(const Dx9Device& device, const DdiMaterialChunk& material, const Dx9StoredTechniques& chunk,
                 const Dx9StoredPass& stored)
    {
        Pass& pass = m_passes.Add();
        pass.flags = stored.flags;
        // Models have bump matrices only for materials that say so.
        if (!(material.materialFlags & GR_MAT_BUMP))
            pass.flags &= ~DX9_PASS_BUMP;
        pass.keyFlags = stored.keyFlags;
        if (material.materialFlags & GR_MAT_HALF_LIGHT)
            pass.keyFlags |= DX9_KEY_HALF >> DX9_KEY_FLAGS_SHIFT;
        pass.pixelProgram = Dx9ShaderCacheAddProgram(m_cache, chunk.programs[stored.pixelProgram].Code());
        if (stored.vertexProgram != DX9_NO_PROGRAM)
            pass.vertexProgram = Dx9ShaderCacheAddProgram(m_cache, chunk.programs[stored.vertexProgram].Code());
        pass.outputs = stored.outputs;
        for (const uint32_t transform : stored.transforms)
        {
            const uint32_t place = transform & 0xFF;
            const bool known = transform != DX9_STORED_NO_TRANSFORM && place < material.transformCount;
            pass.transforms.Append(
                known ? static_cast<int32_t>(material.transforms[place] | (transform & DX9_TRANSFORM_MARK))
                      : DX9_NO_TRANSFORM);
        }

        Dx9RenderBlock render;
        if (!stored.renderStates.IsEmpty())
            render.Take(stored.renderStates);
        render.Set(D3DRS_CULLMODE, CullModeOf(material.materialFlags, stored.flags));
        render.AppendTo(pass.blocks.words);
        pass.blocks.stageCount = static_cast<uint32_t>(stored.samplers.Count());
        const bool best = Dx9FiltersBest(device, material.materialFlags);
        for (size_t i = 0; i < stored.samplers.Count(); ++i)
        {
            const Dx9StoredSampler& sampler = chunk.samplers[stored.samplers[i]];
            pass.textures.Append(sampler.texture);
            const bool projected = i < stored.transforms.Count() && stored.transforms[i] != DX9_STORED_NO_TRANSFORM &&
                                   stored.transforms[i] & DX9_TRANSFORM_MARK;
            pass.blocks.words.Append(projected ? std::span<const uint32_t>(PROJECTED_STAGE)
                                               : std::span<const uint32_t>(NO_STATES));
            Dx9StageBlock states;
            if (!sampler.states.IsEmpty())
                states.Take(sampler.states);
            if (best)
            {
                states.Set(D3DSAMP_MIPFILTER, D3DTEXF_LINEAR);
                if (device.adapter.caps & DDI_CAP_ANISOTROPIC)
                {
                    states.Set(D3DSAMP_MINFILTER, D3DTEXF_ANISOTROPIC);
                    states.Set(D3DSAMP_MAXANISOTROPY, ANISOTROPY);
                }
            }
            states.AppendTo(pass.blocks.words);
        }
    }

    Dx9ShaderCache& m_cache;
    Array<Pass> m_passes;
};
}

Dx9MaterialProgram* Dx9ShaderTechniqueCreate(Dx9Device& device, uint32_t material)
{
    const DdiMaterialChunk data = g_dx9Core.materialGetChunk(material, DX9_CHUNK_TAG);
    if (!data.chunk || !ED_CHECK(device.state.shaders))
        return nullptr;
    const auto chunk = Dx9ReadTechniques(std::span(data.chunk, data.size));
    if (!chunk)
    {
        LogPrint(LOG_FAILURE, "Invalid shader data for %u.", material);
        return nullptr;
    }
    const Dx9StoredTechnique* technique = Choose(device, material, chunk->techniques);
    if (!technique || technique->passes.IsEmpty())
        return nullptr;
    auto program = std::make_unique<Dx9ShaderTechnique>(device, data, *chunk, *technique);
    if (data.isOfFile && !Dx9ShaderCacheKeepPrograms(*device.state.shaders, program->Programs()))
    {
        LogPrint(LOG_FAILURE, "Too much shader code in files: %u is drawn without.", material);
        return nullptr;
    }
    return program.release();
}
