// Materials: how a geoset is drawn. Which textures, how they combine, in how many passes, and when in the frame.
//
// Materials that are made alike are one object, so they are cheap to make and to compare. Game thread only; a call
// whose check fails answers null. Whoever gets a handle closes it.
#pragma once

#include "Base/rtl/File.h"
#include "Graphics/Core/GrHandle.h"
#include "Graphics/Core/GrMatStage.h"

#include <span>

enum GrMaterialCreateFlags : uint32_t
{
    GR_MATERIAL_WAITS = 0x2,           // ready only when its textures are
    GR_MATERIAL_DEPTH_EQUAL = 0x4,     // only over what was drawn at the same depth
    GR_MATERIAL_NO_COLOR = 0x8,
    GR_MATERIAL_ALPHA_ONLY = 0x10,
    GR_MATERIAL_NO_DEPTH_TEST = 0x20,
    GR_MATERIAL_NO_DEPTH_WRITE = 0x40,
    GR_MATERIAL_TWO_SIDED = 0x80,
    GR_MATERIAL_NO_FOG = 0x100,
    GR_MATERIAL_NO_ANTIALIASING = 0x200,
    GR_MATERIAL_OVERLAY = 0x3E0,               // these five: for what is laid over the picture, as text is
    GR_MATERIAL_WRAPPED_LIGHT = 0x800,         // light reaches around the surface
    GR_MATERIAL_NO_DIRECTIONAL = 0x1000,       // such lights add only their second colour
    GR_MATERIAL_HALF_COLOR = 0x2000,           // of the part, for materials that brighten twice
    GR_MATERIAL_HALF_LIGHT = 0x4000,           // the same of the light, for materials from data
    GR_MATERIAL_SORT_BY_NEAREST = 0x20000,     // translucent triangles are drawn from far to near: by that corner
    GR_MATERIAL_SORT_BY_CENTRE = 0x40000,
    GR_MATERIAL_SORT_BY_FARTHEST = 0x80000,
    GR_MATERIAL_SORTED = 0xE0000,     // any of these three
    GR_MATERIAL_STENCIL_ADD = 0x100000,
    GR_MATERIAL_STENCIL_SUBTRACT = 0x200000,     // with back faces
    GR_MATERIAL_STENCIL_DRAW = 0x400000,
    GR_MATERIAL_TINTED = 0x800000,     // with programs: they take the part's colour
    GR_MATERIAL_LIT = 0x1000000        // with programs: they take the light
};

constexpr uint32_t GrMaterialPartColor(uint32_t argb, uint32_t createFlags)
{
    return createFlags & GR_MATERIAL_HALF_COLOR ? argb >> 1 & 0x7F7F7F7F : argb;
}

// The sort order says when in the frame parts are drawn, 1 to 16: opaque ones in 1, 2, 3, 12, 13 or 14, translucent
// ones in any but 1, 2 and 3. With the default the material chooses.
constexpr uint32_t GR_SORT_DEFAULT = 0;
constexpr uint32_t GR_SORT_ORDERS = 17;

// How a layer meets what lies below it, with c for its colour and a for its alpha. Passes blend by the same numbers.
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

template <typename Texture>
struct GrMatLayerOf
{
    Texture texture = nullptr;
    GrLayerOp operation = GR_OP_REPLACE;
    uint32_t flags = 0;           // GrLayerFlags
    int32_t texArray = 0;         // texture-coordinate set of the vertices; -1 to -3: generated by the device
    int32_t texTransform = 0;     // of the model
};
using GrMatLayer = GrMatLayerOf<HGrTexture>;

// The layers from the bottom up; the device draws them in as many passes as it needs.
HGrMaterial GrMaterialCreate(std::span<const GrMatLayer> layers, uint32_t flags = 0,
                             uint32_t sortOrder = GR_SORT_DEFAULT);

// A stage as the maker wants it; a null texture stands for none.
struct GrMatPassStage
{
    HGrTexture texture = nullptr;
    uint32_t args = 0;     // GrStageArgs
    uint32_t colorOp = 0;
    uint32_t alphaOp = 0;
    uint32_t flags = 0;     // GrStageFlags
    int32_t texArray = 0;
    int32_t texTransform = 0;
};
struct GrMatPass
{
    uint32_t blendMode = 0;
    std::span<const GrMatPassStage> stages;
};
HGrMaterial GrMaterialCreateEx(std::span<const GrMatPass> passes, uint32_t flags = 0,
                               uint32_t sortOrder = GR_SORT_DEFAULT);

// --- Materials with shader programs ---

enum class GrProgramKind : uint32_t
{
    PIXEL = 0,
    VERTEX = 1
};
HGrMaterialProgram GrMaterialProgramCreate(GrProgramKind kind, std::span<const uint8_t> code,
                                           std::span<const char* const> constantNames = {});

struct GrMatProgramTexture
{
    HGrTexture texture = nullptr;
    uint32_t flags = 0;     // GrStageFlags
    int32_t texArray = 0;
    int32_t texTransform = 0;
};
struct GrMatProgramPass
{
    HGrMaterialProgram pixelProgram = nullptr;
    HGrMaterialProgram vertexProgram = nullptr;     // null: none
    uint32_t blendMode = 0;
    std::span<const GrMatProgramTexture> textures;
};
HGrMaterial GrMaterialCreateFromPrograms(std::span<const GrMatProgramPass> passes, uint32_t flags = 0,
                                         uint32_t sortOrder = GR_SORT_DEFAULT);

// --- Materials that are content: data in the format of material files ---

// The transforms are those that the data's transform 0, 1, ... stand for. Damaged data, or too few textures or
// transforms for it, make a material that is never ready and draws nothing.
HGrMaterial GrMaterialCreateFromData(std::span<const uint8_t> data, std::span<const HGrTexture> textures,
                                     std::span<const uint32_t> transforms = {}, uint32_t flags = 0);
HGrMaterial GrMaterialCreateFromFile(const FileRef& file, std::span<const HGrTexture> textures,
                                     std::span<const uint32_t> transforms = {}, uint32_t flags = 0);

bool GrMaterialIsReady(HGrMaterial material);
