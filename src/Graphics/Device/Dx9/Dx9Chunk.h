// Shader techniques as materials store them: the chunk 'DX9S' of their data.
//
// Materials come from files and downloads. A chunk is checked whole: what is answered has everything that it names.
//
// Offsets are signed and count from the field that holds them, so records may lie in any order and be shared:
//     chunk      'DX9S', size of the rest; then count and table of: samplers, programs, techniques
//     sampler    texture, word count, words (a mask of sampler states, then their values)
//     program    tag, size of the rest, token count, tokens, constant count, registers (first | count << 16), names
//     technique  'TECH', -, name, -, pass count, passes, u16 least pixel shader version, u16 least vertex shader version
//     pass       'PASS', -, word count, words (two masks of render states, then their values), sampler count, samplers,
//                pixel program, vertex program, output count, outputs, transforms, key flags, pass flags
#pragma once

#include "Graphics/Device/Dx9/Dx9ShaderCache.h"

#include <optional>

constexpr uint32_t DX9_CHUNK_TAG = 0x53395844;         // "DX9S"
constexpr uint32_t DX9_TECHNIQUE_TAG = 0x48434554;     // "TECH"
constexpr uint32_t DX9_PASS_TAG = 0x53534150;          // "PASS"
constexpr size_t DX9_CHUNK_HEADER = 8;

struct Dx9StoredProgram
{
    Array<DWORD> tokens;
    Array<Dx9NamedConstant> constants;     // their names lie in the chunk
    bool isPixel = false;
    uint16_t version = 0;     // major << 8 | minor
    size_t instructions = 0;

    Dx9ProgramCode Code() const { return {tokens, constants}; }
};

struct Dx9StoredSampler
{
    uint32_t texture = 0;       // place in the material's texture set, or DX9_NO_TEXTURE
    Array<uint32_t> states;     // a block, or nothing
};

struct Dx9StoredPass
{
    Array<uint32_t> renderStates;     // a block, or nothing
    Array<uint32_t> samplers;         // indexes of the chunk's samplers
    uint32_t pixelProgram = 0;
    uint32_t vertexProgram = DX9_NO_PROGRAM;     // none: the shader is generated
    Array<uint32_t> outputs;                     // Dx9Output
    Array<uint32_t>
        transforms;     // for each output a place in the material's transforms | DX9_TRANSFORM_MARK, or none
    uint32_t keyFlags = 0;
    uint32_t flags = 0;     // Dx9PassFlags
};
constexpr uint32_t DX9_STORED_NO_TRANSFORM = 0xFFFFFFFF;

struct Dx9StoredTechnique
{
    char quality = 0;              // the name's first letter
    uint16_t pixelVersion = 0;     // that the device must have
    uint16_t vertexVersion = 0;
    Array<Dx9StoredPass> passes;
};

struct Dx9StoredTechniques
{
    Array<Dx9StoredSampler> samplers;
    Array<Dx9StoredProgram> programs;
    Array<Dx9StoredTechnique> techniques;
};

// Nothing when the chunk is damaged, in whatever place.
std::optional<Dx9StoredTechniques> Dx9ReadTechniques(std::span<const uint8_t> chunk);
