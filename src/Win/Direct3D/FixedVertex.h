// What happens to vertices when no vertex shader is set: transforms, lights, generated texture coordinates, fog.
//
// It is a vertex shader too, written here for the few choices that a key holds and fed through "vertexConstants".
#pragma once

#include "Win/Direct3D/ShaderGlsl.h"
#include "Win/Direct3D9.h"

#include <array>

constexpr UINT GFX_LIGHTS = 8;     // that are on at a time

// Registers of the fixed-function shader. Matrices are kept as columns, so that a product is four dot products.
enum GfxFixedConstant : UINT
{
    GFX_FIXED_TRANSFORM,     // world x view x projection
    GFX_FIXED_WORLD_VIEW = GFX_FIXED_TRANSFORM + 4,
    GFX_FIXED_TEXTURES = GFX_FIXED_WORLD_VIEW + 4,
    GFX_FIXED_LIGHTS = GFX_FIXED_TEXTURES + 4 * SHD_MAX_TEXCOORDS,     // position, diffuse, ambient, attenuation
    GFX_FIXED_COUNT = GFX_FIXED_LIGHTS + 4 * GFX_LIGHTS,               // lights that are on; fog start, 1 / fog length
    GFX_FIXED_AMBIENT,                                                 // ambient and emissive light of the material
    GFX_FIXED_MATERIAL_DIFFUSE,
    GFX_FIXED_MATERIAL_AMBIENT,
    GFX_FIXED_CONSTANTS
};

struct GfxFixedState
{
    D3DMATRIX world, view, projection;
    std::array<D3DMATRIX, SHD_MAX_TEXCOORDS> textures;
    D3DMATERIAL9 material{};
    std::array<D3DLIGHT9, 32> lights{};
    DWORD lightsOn = 0;
};

// Writes the registers for the state; fog from start to end.
void GfxFillFixedConstants(const GfxFixedState& state, DWORD ambient, float fogStart, float fogEnd,
                           std::array<std::array<float, 4>, GFX_FIXED_CONSTANTS>& out);

// The choices that change the shader. All of it counts, byte by byte.
struct GfxFixedKey
{
    BYTE transformed = 0;     // positions on the target, in pixels
    BYTE lit = 0;
    BYTE normalize = 0;
    BYTE linearFog = 0;
    BYTE diffuse = 0;     // the vertex has these
    BYTE specular = 0;
    std::array<DWORD, SHD_MAX_TEXCOORDS> coordinates{};     // D3DTSS_TEXCOORDINDEX, and the count to transform << 24

    bool operator==(const GfxFixedKey&) const = default;
};

std::string GfxFixedToGlsl(const GfxFixedKey& key);
std::vector<ShdVertexInput> GfxFixedInputs();
