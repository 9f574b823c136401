// What draws a material on a Direct3D 9 device: a technique that came with its data, or one made of its stages.
#pragma once

#include "Graphics/Core/Ddi.h"
#include "Graphics/Device/Dx9/Dx9ShaderCache.h"

#include <array>

struct Dx9Device;

enum Dx9PassFlags : uint32_t
{
    DX9_PASS_CULL_CCW = 0x1,
    DX9_PASS_CULL_CW = 0x2,     // neither: both sides are drawn
    DX9_PASS_NO_COLOR = 0x4,
    DX9_PASS_ALPHA_ONLY = 0x8,
    DX9_PASS_ANY_DEPTH = 0x10,     // a later pass draws more than the points of the first one
    DX9_PASS_NO_DEPTH_TEST = 0x20,
    DX9_PASS_NO_DEPTH_WRITE = 0x40,
    DX9_PASS_FOG_BLACK = 0x80,     // the fog's colour, instead of the device's own
    DX9_PASS_FOG_GREY = 0x100,
    DX9_PASS_FOG_WHITE = 0x200,
    DX9_PASS_FOG = 0x380,
    DX9_PASS_BUMP = 0x400,     // has stages that take bump matrices
    DX9_PASS_TEXTURE_MATRICES = 0x800,
};

constexpr uint32_t DX9_NO_TEXTURE = 0xFFFFFFFF;
constexpr int32_t DX9_NO_TRANSFORM = -1;
constexpr int32_t DX9_TRANSFORM_MARK = 0x100;     // of a stage that projects its texture, or takes a bump matrix

// What the draws of a pass need. It holds until the material's program ends.
struct Dx9Pass
{
    std::span<const Dx9ConstantUse> pixelConstants;
    std::span<const uint32_t> textures;      // for each stage a place in the texture set, or DX9_NO_TEXTURE
    std::span<const uint32_t> outputs;       // Dx9Output
    std::span<const int32_t> transforms;     // for each output the model's texture transform, or DX9_NO_TRANSFORM
    uint32_t flags = 0;                      // Dx9PassFlags
    bool isLast = true;
};

class Dx9MaterialProgram
{
public:
    virtual ~Dx9MaterialProgram() = default;

    // Sets the pass's states and pixel shader. The pass must exist.
    virtual Dx9Pass BeginPass(Dx9Device& device, uint32_t pass) = 0;
    virtual uint32_t PassCount() const = 0;     // 0: it can't be drawn on this device
    virtual Dx9ShaderRequest VertexShader(uint32_t pass) const = 0;
};

// Made at the first call. Null only where there is no room for the id.
Dx9MaterialProgram* Dx9MaterialProgramGet(Dx9Device& device, uint32_t material);

// False when the material has no such pass.
bool Dx9MaterialProgramBeginPass(Dx9Device& device, uint32_t material, uint32_t pass, Dx9Pass& answer);

// Whether the settings want all textures of such a material filtered as well as the adapter can. What is laid over the
// picture, such as texts, shows its texels as they are, and some adapters would blur them.
bool Dx9FiltersBest(const Dx9Device& device, uint32_t materialFlags);

// Where a shader wants the layer's constants. A count of 0: it doesn't read that one.
struct Dx9Registers
{
    uint16_t first = 0;
    uint16_t count = 0;
};
using Dx9RegisterMap = std::array<Dx9Registers, DX9_CONSTANTS>;

struct Dx9LightCounts
{
    uint32_t directional = 0;
    uint32_t point = 0;
};

// Binds the vertex shader for one draw, with its vertex format and its named constants. False when the device has no
// shader for it: then the draw is left out.
bool Dx9MaterialProgramSetVertexShader(Dx9Device& device, uint32_t material, uint32_t pass, const DdiDrawPart& part,
                                       uint32_t format, const Dx9LightCounts& lights, Dx9RegisterMap& registers);

void Dx9MaterialProgramDestroy(Dx9Device& device, uint32_t material);

// Makes the programs of a material ready; FAILED when none of them runs on this device.
DdiResult Dx9MaterialPrepare(Dx9Device& device, uint32_t material);

// The value of a named constant: the part's own, or else the device's. Null when neither has it.
const GrVector4* Dx9FindNamedConstant(const Dx9Device& device, const DdiDrawPart& part, uint32_t constant);

// Sets the fog's colour for a pass, while there is fog.
void Dx9SetPassFog(Dx9Device& device, uint32_t passFlags);

// The two kinds. A technique is null when the material's data has none that runs here.
Dx9MaterialProgram* Dx9ShaderTechniqueCreate(Dx9Device& device, uint32_t material);
Dx9MaterialProgram* Dx9StageProgramCreate(Dx9Device& device, uint32_t material);
