#include "Fuzz/Fuzz.h"

#include "Graphics/Device/Dx9/Dx9Chunk.h"
#include "Graphics/Device/Dx9/Dx9Int.h"

// The input is the shader chunk of a material. Whatever is taken must be safe to draw with: shaders are generated for
// its passes, and no check may fail on the way.
void FuzzOne(std::span<const uint8_t> input)
{
    constexpr uint32_t FORMATS[] = {D3DFVF_XYZ | D3DFVF_TEX1, D3DFVF_XYZB1 | DX9_FVF_PACKED_FRAME | 8 * D3DFVF_TEX1};
    const auto chunk = Dx9ReadTechniques(input);
    if (!chunk)
        return;
    Array<DWORD> tokens;
    Array<Dx9ConstantUse> uses;
    for (const Dx9StoredTechnique& technique : chunk->techniques)
        for (const Dx9StoredPass& pass : technique.passes)
        {
            for (const uint32_t sampler : pass.samplers)
                if (!chunk->samplers[sampler].states.IsEmpty())
                    Dx9StageBlock().Take(chunk->samplers[sampler].states);
            if (!pass.renderStates.IsEmpty())
                Dx9RenderBlock().Take(pass.renderStates);
            for (const uint32_t format : FORMATS)
            {
                uses.Clear();
                Dx9ShaderGenerate(tokens, uses, pass.keyFlags << DX9_KEY_FLAGS_SHIFT | 0x1B, format, pass.outputs, 60);
            }
        }
}
