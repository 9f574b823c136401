// The translation of shader code to GLSL. Pure computation: no OpenGL here.
#pragma once

#include "Graphics/Shader/ShaderCode.h"
#include "Win/Types.h"

#include <string>
#include <vector>

// What the translation of a shader takes besides its code.
struct ShdPixelSetup
{
    BYTE cubes = 0;         // samplers with a cube texture
    BYTE projected = 0;     // texture coordinates divided by their last component
    bool alphaTest = false;

    bool operator==(const ShdPixelSetup&) const = default;
};

struct ShdVertexInput
{
    BYTE location;
    BYTE usage;
    BYTE usageIndex;
};

struct ShdGlsl
{
    std::string text;
    std::vector<ShdVertexInput> inputs;     // of a vertex shader
};

ShdGlsl ShdToGlsl(const ShdProgram& program, const ShdPixelSetup& setup = {});

// The uniforms that every program shares: "vertexConstants", "pixelConstants" and "device", arrays of vec4.
// These are the members of "device".
enum GfxDeviceConstant : DWORD
{
    GFX_HALF_PIXEL,                          // 1 / viewport width and height
    GFX_CLIP_PLANES,                         // six, in clip space
    GFX_FOG_COLOR = GFX_CLIP_PLANES + 6,     // alpha 1: no fog
    GFX_ALPHA_RANGE,                         // least and largest alpha of 0..255 that pass; z 1: that don't pass
    GFX_TEXTURE_FACTOR,
    GFX_BUMP_MATRICES,                              // one a stage: 00, 01, 10, 11
    GFX_BUMP_LUMINANCE = GFX_BUMP_MATRICES + 8,     // one a stage: scale, offset
    GFX_DEVICE_CONSTANTS = GFX_BUMP_LUMINANCE + 8
};

// What vertex shaders begin with and hand over, and what pixel shaders begin and end with, whoever writes them:
// the end tests "colour" against the alpha range, blends the fog and writes it.
extern const char* const GFX_VERTEX_BEGIN;
extern const char* const GFX_VERTEX_END;
extern const char* const GFX_PIXEL_BEGIN;
std::string GfxPixelEnd(bool alphaTest);
