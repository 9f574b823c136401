// Shader code decoded and checked.
//
// Code comes from files too: a stream that is damaged or asks for what its version lacks is refused with an error.
#pragma once

#include "Graphics/Shader/ShaderTokens.h"

#include <array>
#include <string>
#include <vector>

// What the versions offer at most; the generated vertex shaders use more temporaries than version 1.1 asks a card for.
constexpr uint32_t SHD_MAX_TEMPS = 32;
constexpr uint32_t SHD_MAX_INPUTS = 16;
constexpr uint32_t SHD_MAX_VERTEX_CONSTANTS = 256;
constexpr uint32_t SHD_MAX_PIXEL_CONSTANTS = 32;
constexpr uint32_t SHD_MAX_SAMPLERS = 8;
constexpr uint32_t SHD_MAX_TEXCOORDS = 8;
constexpr uint32_t SHD_MAX_INSTRUCTIONS = 512;     // drivers need minutes for very long code

enum class ShdForm : uint8_t
{
    PLAIN,       // destination and sources
    TEXTURE,     // destination and sources, in the texture part of a pixel shader
    DECLARE,     // usage and register
    DEFINE,      // register and four floats
};

// The supported versions, one bit each.
enum ShdVersion : uint8_t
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
    uint8_t destinations;     // 0 or 1
    uint8_t sources;
    ShdForm form;
    uint8_t versions;       // that have it
    uint8_t matrixRows;     // a matrix product reads so many registers from its second source on
    uint8_t control;        // a number in the opcode token that tells variants apart
};

constexpr uint8_t SHD_PROJECT = 1;     // of texture look-ups: divided by the last coordinate
constexpr uint8_t SHD_BIAS = 2;        // or with it as a bias to the level

// Null for what the version lacks.
const ShdOpcodeInfo* ShdFindOpcode(uint32_t opcode, uint8_t control, ShdVersion version);
const ShdOpcodeInfo* ShdFindOpcode(std::string_view name, ShdVersion version);

constexpr ShdRegisterType ShdTypeOf(uint32_t parameter)
{
    return static_cast<ShdRegisterType>((parameter >> 28 & 7) | (parameter >> 8 & 0x18));
}

constexpr uint32_t ShdNumberOf(uint32_t parameter)
{
    return parameter & 0x7FF;
}

constexpr uint32_t ShdMaskOf(uint32_t destination)
{
    return destination >> 16 & 0xF;
}

// Which component the one given is read from.
constexpr uint32_t ShdComponentOf(uint32_t source, int component)
{
    return source >> (16 + 2 * component) & 3;
}

// Which component of the address register a relative source counts from.
constexpr int SHD_INDEX_SHIFT = 14;
constexpr uint32_t ShdIndexOf(uint32_t source)
{
    return source >> SHD_INDEX_SHIFT & 3;
}

constexpr uint32_t ShdModifierOf(uint32_t source)
{
    return source & 0x0F000000;
}

constexpr int ShdScaleOf(uint32_t destination)
{
    const int power = static_cast<int>(destination >> 24 & 0xF);
    return power < 8 ? power : power - 16;
}

struct ShdInstruction
{
    const ShdOpcodeInfo* info;
    bool coissue;
    uint32_t usage;     // of a declaration
    uint32_t destination;
    std::array<uint32_t, 3> sources;     // a relative one has the component of its index in it
    std::array<float, 4> values;         // of a definition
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
ShdProgram ShdParse(std::span<const uint32_t> tokens, bool limits = false);

// How many tokens a stream has with its end token, when only its start is known; 0 when there is none in 64K tokens.
size_t ShdTokenCount(const uint32_t* tokens);

// The first token of a version; 0x0200 for 2.0 in its low half.
uint32_t ShdVersionToken(ShdVersion version);
