// The layers of materials: how each meets what lies below it, and what it takes of the part and of the light.
#pragma once

#include "Base/rtl/Types.h"

// With c for its colour and a for its alpha. Passes blend by the same numbers.
enum GrLayerOp : uint32_t
{
    GR_OP_REPLACE = 0,
    GR_OP_CUT_OUT = 1,             // c where a is a half or more
    GR_OP_CUT_OUT_INVERSE = 2,     // c where it is less
    GR_OP_ADD = 3,
    GR_OP_ADD_BY_ALPHA = 4,                // c a + below
    GR_OP_ADD_TO_FADED = 5,                // c + below a
    GR_OP_SCREEN = 6,                      // c + below (1 - c)
    GR_OP_BLEND = 7,                       // c a + below (1 - a)
    GR_OP_BLEND_INVERSE = 8,               // c (1 - a) + below a
    GR_OP_BLEND_BY_COLOR = 9,              // c c + below (1 - c)
    GR_OP_BLEND_BY_INVERSE_COLOR = 10,     // c (1 - c) + below c
    GR_OP_BLEND_PREMULTIPLIED = 11,        // c + below (1 - a)
    GR_OP_ADD_BY_INVERSE_ALPHA = 12,       // c (1 - a) + below
    GR_OP_MULTIPLY = 13,
    GR_OP_MULTIPLY_TWICE = 14,      // 2 c below
    GR_OP_MULTIPLY_INVERSE = 15     // (1 - c) below
};
constexpr uint32_t GR_LAYER_OPS = 16;

enum GrLayerFlags : uint32_t
{
    // How the layer's alpha part takes the inputs: they are added to the texture, multiplied with it, or that twice.
    GR_LAYER_INPUT_ADDED = 0x1,
    GR_LAYER_INPUT_MULTIPLIED = 0x2,
    GR_LAYER_INPUT_DOUBLED = 0x4,
    // The inputs: the colour and alpha that the part was given, or those of the light on it.
    GR_LAYER_PART_COLOR = 0x8,
    GR_LAYER_PART_ALPHA = 0x10,
    GR_LAYER_LIGHT_COLOR = 0x20,
    GR_LAYER_LIGHT_ALPHA = 0x40,
    GR_LAYER_LIT = GR_LAYER_INPUT_MULTIPLIED | GR_LAYER_LIGHT_COLOR,
    GR_LAYER_FADES = GR_LAYER_INPUT_MULTIPLIED | GR_LAYER_PART_ALPHA,     // with its part

    GR_LAYER_CLAMP_U = 0x80,     // else the texture repeats
    GR_LAYER_CLAMP_V = 0x100,
    GR_LAYER_TRANSFORM = 0x800,      // texTransform is used
    GR_LAYER_PROJECTED = 0x1000,     // for generated coordinates
    GR_LAYER_ANISOTROPIC = 0x2000,
    GR_LAYER_BLURRED = 0x4000,     // by half a level
    GR_LAYER_SHARP = 0x8000,
    GR_LAYER_POINT_MIPS = 0x10000,     // whatever the settings say
    GR_LAYER_LINEAR_MIPS = 0x20000,
    GR_LAYER_ALPHA_TEST = 0x40000,     // cut out by its alpha rather than translucent
    GR_LAYER_LAST_DEPTH = 0x80000,
    GR_LAYER_OVER_PART_COLOR = 0x100000,     // which shows through by the texture's alpha; instead of inputs
    GR_LAYER_NO_COLOR = 0x200000,            // only its alpha part is drawn
    GR_LAYER_NEW_GROUP = 0x400000            // starts a pass of its own, which is drawn as a wireframe
};
