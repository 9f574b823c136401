// Direct3D shader code: streams of 32-bit tokens, their text form, and what the tokens are made of.
//
// A stream is a version token, instructions, and the end token. An instruction is a token with its opcode, then its
// destination and its sources, one token each. Versions: vs 1.1 and 2.0, ps 1.1 to 1.4 and 2.0, without flow control.
//
// From version 2.0 on an opcode token also counts the tokens behind it, and a relative source has its address register
// in a token of its own.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

enum ShdOpcode : uint32_t
{
    SHD_NOP = 0,
    SHD_MOV = 1,
    SHD_ADD = 2,
    SHD_SUB = 3,
    SHD_MAD = 4,
    SHD_MUL = 5,
    SHD_RCP = 6,
    SHD_RSQ = 7,
    SHD_DP3 = 8,
    SHD_DP4 = 9,
    SHD_MIN = 10,
    SHD_MAX = 11,
    SHD_SLT = 12,
    SHD_SGE = 13,
    SHD_EXP = 14,
    SHD_LOG = 15,
    SHD_LIT = 16,
    SHD_DST = 17,
    SHD_LRP = 18,
    SHD_FRC = 19,
    SHD_M4X4 = 20,
    SHD_M4X3 = 21,
    SHD_M3X4 = 22,
    SHD_M3X3 = 23,
    SHD_M3X2 = 24,
    SHD_DCL = 31,
    SHD_POW = 32,
    SHD_CRS = 33,
    SHD_ABS = 35,
    SHD_NRM = 36,
    SHD_SINCOS = 37,
    SHD_MOVA = 46,
    SHD_TEXCOORD = 64,
    SHD_TEXKILL = 65,
    SHD_TEX = 66,
    SHD_TEXBEM = 67,
    SHD_TEXBEML = 68,
    SHD_TEXREG2AR = 69,
    SHD_TEXREG2GB = 70,
    SHD_TEXM3X2PAD = 71,
    SHD_TEXM3X2TEX = 72,
    SHD_TEXM3X3PAD = 73,
    SHD_TEXM3X3TEX = 74,
    SHD_TEXM3X3SPEC = 76,
    SHD_TEXM3X3VSPEC = 77,
    SHD_EXPP = 78,
    SHD_LOGP = 79,
    SHD_CND = 80,
    SHD_DEF = 81,     // its sources are four floats
    SHD_TEXREG2RGB = 82,
    SHD_TEXDP3TEX = 83,
    SHD_TEXDP3 = 85,
    SHD_TEXM3X3 = 86,
    SHD_CMP = 88,
    SHD_DP2ADD = 90,
    SHD_PHASE = 0xFFFD,
    SHD_COMMENT = 0xFFFE,     // bits 16 to 30: how many words of comment follow
    SHD_END = 0xFFFF,
};

constexpr uint32_t SHD_COISSUE = 0x40000000;     // in an opcode token: runs together with the instruction before

enum ShdRegisterType : uint32_t
{
    SHD_REG_TEMP = 0,         // r
    SHD_REG_INPUT = 1,        // v
    SHD_REG_CONST = 2,        // c
    SHD_REG_ADDRESS = 3,      // a, in vertex shaders
    SHD_REG_TEXTURE = 3,      // t, in pixel shaders
    SHD_REG_RASTER = 4,       // oPos, oFog: ShdRasterOutput
    SHD_REG_COLOR = 5,        // oD
    SHD_REG_TEXCOORD = 6,     // oT
    SHD_REG_RESULT = 8,       // oC, of pixel shaders 2.0
    SHD_REG_SAMPLER = 10,     // s
};

enum ShdRasterOutput : uint32_t
{
    SHD_RASTER_POSITION = 0,
    SHD_RASTER_FOG = 1,
};

enum ShdWriteMask : uint32_t
{
    SHD_MASK_X = 0x00010000,
    SHD_MASK_Y = 0x00020000,
    SHD_MASK_Z = 0x00040000,
    SHD_MASK_W = 0x00080000,
    SHD_MASK_XY = SHD_MASK_X | SHD_MASK_Y,
    SHD_MASK_ZW = SHD_MASK_Z | SHD_MASK_W,
    SHD_MASK_XYZ = SHD_MASK_XY | SHD_MASK_Z,
    SHD_MASK_XYZW = SHD_MASK_XY | SHD_MASK_ZW,
};

// The component that each of x, y, z and w is read from.
constexpr uint32_t ShdSwizzle(uint32_t x, uint32_t y, uint32_t z, uint32_t w)
{
    return x << 16 | y << 18 | z << 20 | w << 22;
}

constexpr uint32_t SHD_SWIZZLE_NONE = ShdSwizzle(0, 1, 2, 3);
constexpr uint32_t SHD_SWIZZLE_X = ShdSwizzle(0, 0, 0, 0);
constexpr uint32_t SHD_SWIZZLE_Y = ShdSwizzle(1, 1, 1, 1);
constexpr uint32_t SHD_SWIZZLE_Z = ShdSwizzle(2, 2, 2, 2);
constexpr uint32_t SHD_SWIZZLE_W = ShdSwizzle(3, 3, 3, 3);

// What a source does to the value before the instruction reads it.
enum ShdSourceModifier : uint32_t
{
    SHD_SOURCE_PLAIN = 0,
    SHD_SOURCE_NEGATE = 0x01000000,
    SHD_SOURCE_BIAS = 0x02000000,     // x - 0.5
    SHD_SOURCE_BIAS_NEGATE = 0x03000000,
    SHD_SOURCE_SIGN = 0x04000000,     // 2 (x - 0.5), "_bx2"
    SHD_SOURCE_SIGN_NEGATE = 0x05000000,
    SHD_SOURCE_INVERT = 0x06000000,     // 1 - x
    SHD_SOURCE_DOUBLE = 0x07000000,     // 2 x, "_x2"; this and the next ones in pixel shaders 1.4
    SHD_SOURCE_DOUBLE_NEGATE = 0x08000000,
    SHD_SOURCE_BY_Z = 0x09000000,     // coordinates divided by z, "_dz"
    SHD_SOURCE_BY_W = 0x0A000000,
};

constexpr uint32_t SHD_RELATIVE = 0x00002000;     // in a source: c[a0.x + number]
constexpr uint32_t SHD_SATURATE = 0x00100000;     // in a destination: the result is clamped to 0..1

constexpr uint32_t SHD_PARTIAL_PRECISION = 0x00200000;     // in a destination: fewer digits would do

// In a destination of a pixel shader: the result is scaled by 2^n, n from -3 to 3.
constexpr uint32_t ShdScale(int power)
{
    return (static_cast<uint32_t>(power) & 0xF) << 24;
}

constexpr uint32_t SHD_PARAMETER = 0x80000000;     // set in every destination, source and declaration token

constexpr uint32_t ShdRegister(ShdRegisterType type, uint32_t number)
{
    return SHD_PARAMETER | (type & 7) << 28 | (type >> 3 & 3) << 11 | number;
}

constexpr uint32_t ShdDestination(ShdRegisterType type, uint32_t number, uint32_t mask = SHD_MASK_XYZW)
{
    return ShdRegister(type, number) | mask;
}

constexpr uint32_t ShdSource(ShdRegisterType type, uint32_t number, uint32_t swizzle = SHD_SWIZZLE_NONE,
                             uint32_t modifier = SHD_SOURCE_PLAIN)
{
    return ShdRegister(type, number) | swizzle | modifier;
}

// The first token behind SHD_DCL: what a vertex shader's input register holds. The usage is a D3DDECLUSAGE.
constexpr uint32_t ShdUsage(uint32_t usage, uint32_t index = 0)
{
    return SHD_PARAMETER | usage | index << 16;
}

// Text to code. Syntax: "vs_1_1" or "ps_1_3" first, then one instruction a line, such as
// "dcl_texcoord1 v3", "def c4, 1, 0.5, 0, 0", "mad r0.xyz, v0, c[a0.x + 2], -r1.w", "+mul_x2_sat r0.a, t0, 1-v0";
// comments start with ; or // and end with the line. The error names its line; then there are no tokens.
struct ShdAssembly
{
    std::vector<uint32_t> tokens;
    std::string error;
};
ShdAssembly ShdAssemble(std::string_view text);

// Code to text that ShdAssemble takes. Damaged code gives the text up to the damage and a comment that names it.
std::string ShdDisassemble(std::span<const uint32_t> tokens);
