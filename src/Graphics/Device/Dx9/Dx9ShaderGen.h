// Writes the vertex shaders of materials that bring none: one for each combination of lights, fog, vertex format and
// outputs that is drawn. Pure computation; the shader cache makes the shaders and keeps them.
#pragma once

#include "Base/rtl/Array.h"
#include "Graphics/Core/GrMath.h"
#include "Win/Types.h"

#include <span>

// The constants that the layer itself gives every shader. Stored shaders know them by the names of
// Dx9ShaderConstantIndex. Matrices are rows that a point is multiplied with.
enum Dx9Constant : uint32_t
{
    DX9_CONST_PROJECTION = 0,
    DX9_CONST_VIEW = 1,
    DX9_CONST_VIEW_PROJ = 2,
    DX9_CONST_WORLD = 3,
    DX9_CONST_WORLD_VIEW = 4,
    DX9_CONST_WORLD_VIEW_PROJ = 5,
    DX9_CONST_LIGHT_AMBIENT = 6,
    DX9_CONST_LIGHT_DIR_DIFFUSE = 7,     // one a light from here on, and so in the next three
    DX9_CONST_LIGHT_DIR_DIR = 15,        // where the light goes
    DX9_CONST_LIGHT_PT_DIFFUSE = 23,     // w: range
    DX9_CONST_LIGHT_PT_POS = 31,         // w: intensity
    DX9_CONST_TEX_TRANS = 39,            // one an output
    DX9_CONST_CAMERA_POSITION = 47,
    DX9_CONST_MODEL_COLOR = 48,
    DX9_CONST_TIME = 49,
    DX9_CONST_HAZE_COLOR = 50,
    DX9_CONST_HAZE_HEIGHT = 51,
    DX9_CONST_HAZE_PARAMS = 52,
    DX9_CONST_BONES = 53,
    DX9_CONSTANTS = 54     // numbers from here on are the materials' own named constants
};

// The palette of a skinned shader always starts here; everything else stays below.
constexpr uint32_t DX9_BONE_REGISTER = 53;

// What a shader reads, and from which registers.
struct Dx9ConstantUse
{
    uint32_t constant;     // Dx9Constant, or DX9_CONSTANTS + the id of a named constant
    uint16_t first;
    uint16_t count;

    bool operator==(const Dx9ConstantUse&) const = default;
};

constexpr uint32_t DX9_MOST_LIGHTS = 7;     // of each kind, in one draw
constexpr uint32_t DX9_MOST_OUTPUTS = 7;

enum class Dx9FogMode : uint32_t
{
    DISTANCE = 0,
    HEIGHT = 1,     // by distance and height
    NONE = 2
};

// What a generated shader computes, besides its outputs.
enum Dx9Key : uint32_t
{
    DX9_KEY_LIGHT_MASK = 7,
    DX9_KEY_POINT_SHIFT = 3,     // above the directional lights
    DX9_KEY_FOG_SHIFT = 6,
    DX9_KEY_FOG_MASK = 0xC0,
    DX9_KEY_FLAGS_SHIFT = 8,       // from here on the flags of a pass
    DX9_KEY_PRIMARY = 0x100,       // light goes to the first colour
    DX9_KEY_SECONDARY = 0x200,     // light goes to the second one: all but the main light, when there is a first
    DX9_KEY_FACING = 0x400,        // light fades where the surface turns away from the eye
    DX9_KEY_WRAPPED = 0x800,       // light reaches around the surface
    DX9_KEY_HALF = 0x1000,         // colours are halved
    DX9_KEY_DUAL = 0x2000,         // all light goes to the first colour, and all but directional lights to the second
    DX9_KEY_FARTHEST = 0x4000,     // the position is at the far end of the depth
};

// One output of a vertex shader: a source in the lowest four bits, its space in the next four, and flags.
enum Dx9Output : uint32_t
{
    DX9_OUT_UNUSED = 0xFFFFFFFF,

    // Sources below 8 are the vertex's texture coordinates of that number.
    DX9_OUT_EYE = 8,
    DX9_OUT_HALF_VECTOR = 9,
    DX9_OUT_LIGHT = 10,
    DX9_OUT_NORMAL = 11,
    DX9_OUT_POSITION = 12,
    DX9_OUT_DEPTH = 13,

    DX9_OUT_OBJECT_SPACE = 0x00,
    DX9_OUT_TANGENT_SPACE = 0x10,
    DX9_OUT_VIEW_SPACE = 0x20,
    DX9_OUT_WORLD_SPACE = 0x30,

    DX9_OUT_WRITE_4 = 0x100,     // the last component divides the others
    DX9_OUT_WRITE_3 = 0x200,
    DX9_OUT_SCREEN = 0x400,     // from -1..1 to the place in a picture
    DX9_OUT_REFLECT = 0x2000,
    DX9_OUT_MATRIX_2 = 0x8000,     // a texture matrix on two components
    DX9_OUT_MATRIX_3 = 0x10000,
    DX9_OUT_COLOR = 0x20000,       // goes to the next colour, not to the next texture coordinates
    DX9_OUT_SWIZZLE = 0x40000,     // is written as (w, y, z, x)
};

// A register of a constant, as a stored program names it.
struct Dx9ProgramConstant
{
    uint32_t constant;     // as in Dx9ConstantUse
    uint32_t count;        // registers that it has, and which of them is meant
    uint32_t row;
    const GrVector4* value;     // not null: no constant, but always this

    bool operator==(const Dx9ProgramConstant&) const = default;
};

// A stored vertex program that leaves gaps for what depends on the draw. Its constant registers are places in the table.
//
// A gap is an opcode, a mask of the temporary registers that the program uses, and a destination.
struct Dx9VertexBody
{
    std::span<const DWORD> tokens;     // with version and end
    std::span<const Dx9ProgramConstant> constants;
};

enum Dx9Gap : DWORD
{
    DX9_GAP_FOG = 0xF000,
    DX9_GAP_OUTPUTS = 0xF001,     // has no destination
    DX9_GAP_WORLD_POSITION = 0xF002,
    DX9_GAP_WORLD_NORMAL = 0xF003
};
constexpr bool Dx9IsGap(DWORD opcode)
{
    return opcode >= DX9_GAP_FOG && opcode <= DX9_GAP_WORLD_NORMAL;
}
constexpr size_t Dx9GapSize(DWORD opcode)
{
    return opcode == DX9_GAP_OUTPUTS ? 2 : 3;
}

// Replaces the tokens by a whole shader and appends what it reads. The format is that of Dx9FvfFromCore. False when the
// constants don't fit into the registers: then a simpler key may do. With a body, that is what the shader does.
bool Dx9ShaderGenerate(Array<DWORD>& tokens, Array<Dx9ConstantUse>& constants, uint32_t key, uint32_t format,
                       std::span<const uint32_t> outputs, uint32_t boneCount, const Dx9VertexBody* body = nullptr);
