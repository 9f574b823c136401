// Shader code decoded and checked, and its translation to GLSL. Pure computation: no OpenGL here.
//
// Code comes from files too: a stream that is damaged or asks for what its version lacks is refused with an error.
#pragma once

#include "Win/Direct3DShader.h"

#include <array>
#include <string>
#include <vector>

// What the versions offer at most; the generated vertex shaders use more temporaries than version 1.1 asks a card for.
constexpr DWORD SHD_MAX_TEMPS = 32;
constexpr DWORD SHD_MAX_INPUTS = 16;
constexpr DWORD SHD_MAX_VERTEX_CONSTANTS = 256;
constexpr DWORD SHD_MAX_PIXEL_CONSTANTS = 32;
constexpr DWORD SHD_MAX_SAMPLERS = 8;
constexpr DWORD SHD_MAX_TEXCOORDS = 8;

enum class ShdForm : BYTE
{
    PLAIN,       // destination and sources
    TEXTURE,     // the same, in the texture part of a pixel shader
    DECLARE,     // usage and register
    DEFINE,      // register and four floats
};

// The supported versions, one bit each.
enum ShdVersion : BYTE
{
    SHD_VS_1_1 = 0x01,
    SHD_VS_2_0 = 0x02,
    SHD_PS_1_1 = 0x04,
    SHD_PS_1_2 = 0x08,
    SHD_PS_1_3 = 0x10,
    SHD_PS_1_4 = 0x20,
    SHD_PS_2_0 = 0x40,
    SHD_PIXEL_VERSIONS = 0x7C,
    SHD_VERSIONS_2 = SHD_VS_2_0 | SHD_PS_2_0,
};

struct ShdOpcodeInfo
{
    ShdOpcode opcode;
    const char* name;
    BYTE destinations;     // 0 or 1
    BYTE sources;
    ShdForm form;
    BYTE versions;       // that have it
    BYTE matrixRows;     // a matrix product reads so many registers from its second source on
    BYTE control;        // a number in the opcode token that tells variants apart
};

constexpr BYTE SHD_PROJECT = 1;     // of texture look-ups: divided by the last coordinate
constexpr BYTE SHD_BIAS = 2;        // or with it as a bias to the level

// Null for what the version lacks.
const ShdOpcodeInfo* ShdFindOpcode(DWORD opcode, BYTE control, ShdVersion version);
const ShdOpcodeInfo* ShdFindOpcode(std::string_view name, ShdVersion version);

constexpr ShdRegisterType ShdTypeOf(DWORD parameter)
{
    return static_cast<ShdRegisterType>((parameter >> 28 & 7) | (parameter >> 8 & 0x18));
}

constexpr DWORD ShdNumberOf(DWORD parameter)
{
    return parameter & 0x7FF;
}

constexpr DWORD ShdMaskOf(DWORD destination)
{
    return destination >> 16 & 0xF;
}

// Which component the one given is read from.
constexpr DWORD ShdComponentOf(DWORD source, int component)
{
    return source >> (16 + 2 * component) & 3;
}

// Which component of the address register a relative source counts from.
constexpr int SHD_INDEX_SHIFT = 14;
constexpr DWORD ShdIndexOf(DWORD source)
{
    return source >> SHD_INDEX_SHIFT & 3;
}

constexpr DWORD ShdModifierOf(DWORD source)
{
    return source & 0x0F000000;
}

constexpr int ShdScaleOf(DWORD destination)
{
    const int power = static_cast<int>(destination >> 24 & 0xF);
    return power < 8 ? power : power - 16;
}

struct ShdInstruction
{
    const ShdOpcodeInfo* info;
    bool coissue;
    DWORD usage;     // of a declaration
    DWORD destination;
    std::array<DWORD, 3> sources;     // a relative one has the component of its index in it
    std::array<float, 4> values;      // of a definition
};

struct ShdProgram
{
    ShdVersion version = SHD_VS_1_1;
    std::vector<ShdInstruction> instructions;
    std::string error;     // empty when the code is good

    bool Pixel() const { return version & SHD_PIXEL_VERSIONS; }
    explicit operator bool() const { return error.empty(); }
};

// Reads code up to its end token. The limits are those of the oldest cards: 12 temporaries, 96 constants and
// 128 instructions in a vertex shader.
ShdProgram ShdParse(std::span<const DWORD> tokens, bool limits = false);

// How many tokens a stream has with its end token, when only its start is known; 0 when there is none in 64K tokens.
size_t ShdTokenCount(const DWORD* tokens);

// The first token of a version; 0x0200 for 2.0 in its low half.
DWORD ShdVersionToken(ShdVersion version);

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
