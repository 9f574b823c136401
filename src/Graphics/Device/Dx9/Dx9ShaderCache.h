// All shaders of a Direct3D 9 device: each distinct one is made once.
//
// Generated vertex shaders are found by what was asked for; when the device refuses one, it gets a simpler one. Stored
// programs are shared by content and known by an index, which their owners give back.
#pragma once

#include "Graphics/Device/Dx9/Dx9ShaderGen.h"
#include "Win/Direct3D9.h"

#include <span>

struct Dx9ShaderCache;

// What a stored shader reads besides its registers' own definitions. The words hold register and count.
struct Dx9NamedConstant
{
    const char* name;
    uint16_t first;
    uint16_t count;
};

// A stored shader as its file has it, checked already: a whole token stream of one of the known versions.
struct Dx9ProgramCode
{
    std::span<const DWORD> tokens;
    std::span<const Dx9NamedConstant> constants;
};

constexpr uint32_t DX9_NO_PROGRAM = 0xFFFFFFFF;

// A pass's wish: a stored program, or what to generate.
struct Dx9ShaderRequest
{
    uint32_t program = DX9_NO_PROGRAM;
    uint32_t flags = 0;     // Dx9Key from DX9_KEY_FLAGS_SHIFT on, shifted down
    std::span<const uint32_t> outputs;
};

// The shader is null when the device took none. The constants hold while the cache does.
template <typename Shader>
struct Dx9CachedShader
{
    Shader* shader;
    std::span<const Dx9ConstantUse> constants;
};

Dx9ShaderCache* Dx9ShaderCacheCreate(IDirect3DDevice9* d3d);
void Dx9ShaderCacheDestroy(Dx9ShaderCache* cache);     // null is fine

// The key and the format count only for what is generated, if only in part.
Dx9CachedShader<IDirect3DVertexShader9> Dx9ShaderCacheGetVertexShader(Dx9ShaderCache& cache,
                                                                      const Dx9ShaderRequest& request, uint32_t key,
                                                                      uint32_t format, uint32_t boneCount);

// Adds one reference; equal programs have one index.
uint32_t Dx9ShaderCacheAddProgram(Dx9ShaderCache& cache, const Dx9ProgramCode& code);

// The same for one whose constant registers are places in a table. If it is a vertex program, it may have gaps (Dx9Gap).
uint32_t Dx9ShaderCacheAddProgram(Dx9ShaderCache& cache, std::span<const DWORD> tokens,
                                  std::span<const Dx9ProgramConstant> constants);
void Dx9ShaderCacheReleaseProgram(Dx9ShaderCache& cache, uint32_t program);

// Has the programs of a file stay as long as the cache, as drivers keep what they made of them. False when these are too many
// together with those of other files.
bool Dx9ShaderCacheKeepPrograms(Dx9ShaderCache& cache, std::span<const uint32_t> programs);

Dx9CachedShader<IDirect3DPixelShader9> Dx9ShaderCacheGetPixelShader(Dx9ShaderCache& cache, uint32_t program);

// The layer's own constant of that name, or DX9_CONSTANTS.
uint32_t Dx9ShaderConstantIndex(const char* name);
