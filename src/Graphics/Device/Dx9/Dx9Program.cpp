#include "Graphics/Device/Dx9/Dx9Program.h"

#include "Graphics/Device/Dx9/Dx9Int.h"

#include <algorithm>

namespace
{
Dx9FogMode FogModeOf(const Dx9Device& device, const DdiDrawPart& part)
{
    if (!device.frame.fog.enabled || part.flags & GR_MATERIAL_NO_FOG)
        return Dx9FogMode::NONE;
    return device.frame.haze.enabled ? Dx9FogMode::HEIGHT : Dx9FogMode::DISTANCE;
}
}

Dx9MaterialProgram* Dx9MaterialProgramGet(Dx9Device& device, uint32_t material)
{
    Array<Dx9MaterialProgram*>& programs = device.state.programs;
    if (!ED_CHECK(material != GR_ID_NONE))
        return nullptr;
    if (material >= programs.Count())
        programs.Resize(material + size_t(1), nullptr);
    if (Dx9MaterialProgram* known = programs[material])
        return known;
    Dx9MaterialProgram* program = nullptr;
    if (g_dx9Core.materialIsDataBased(material))
        program = Dx9ShaderTechniqueCreate(device, material);
    if (!program)
        program = Dx9StageProgramCreate(device, material);
    g_dx9Core.idMarkResident(device.id, GR_ID_MATERIAL, material);
    return device.state.programs[material] = program;
}

bool Dx9MaterialProgramBeginPass(Dx9Device& device, uint32_t material, uint32_t pass, Dx9Pass& answer)
{
    Dx9MaterialProgram* program = Dx9MaterialProgramGet(device, material);
    if (!program || pass >= program->PassCount())
        return false;
    answer = program->BeginPass(device, pass);
    answer.isLast = pass + 1 == program->PassCount();
    return true;
}

const GrVector4* Dx9FindNamedConstant(const Dx9Device& device, const DdiDrawPart& part, uint32_t constant)
{
    const std::span own(part.Constants(), part.constantCount);
    const auto found = std::lower_bound(own.begin(), own.end(), constant,
                                        [](const DdiConstant& entry, uint32_t wanted) { return entry.id < wanted; });
    if (found != own.end() && found->id == constant)
        return &found->value;
    uint32_t count = 0;
    const GrVector4* shared = g_dx9Core.deviceGetConstants(device.id, &count);
    return constant < count ? shared + constant : nullptr;
}

bool Dx9MaterialProgramSetVertexShader(Dx9Device& device, uint32_t material, uint32_t pass, const DdiDrawPart& part,
                                       uint32_t format, const Dx9LightCounts& lights, Dx9RegisterMap& registers)
{
    Dx9State& state = device.state;
    if (!ED_CHECK(material < state.programs.Count() && state.programs[material] && state.shaders))
        return false;
    const Dx9ShaderRequest request = state.programs[material]->VertexShader(pass);
    uint32_t key = request.flags << DX9_KEY_FLAGS_SHIFT;
    if (part.flags & GR_MATERIAL_WRAPPED_LIGHT)
        key |= DX9_KEY_WRAPPED;
    key |= static_cast<uint32_t>(FogModeOf(device, part)) << DX9_KEY_FOG_SHIFT;
    key |=
        std::min(lights.point, DX9_MOST_LIGHTS) << DX9_KEY_POINT_SHIFT | std::min(lights.directional, DX9_MOST_LIGHTS);

    const auto found = Dx9ShaderCacheGetVertexShader(*state.shaders, request, key, format, device.life.boneMatrices);
    if (!found.shader)
        return false;
    Dx9SetVertexShader(device, found.shader);
    if (format != state.vertexFormat)
    {
        Dx9FvfSetVertexFormat(device, format);
        state.vertexFormat = format;
    }
    registers = {};
    for (const Dx9ConstantUse& use : found.constants)
    {
        if (use.constant < DX9_CONSTANTS)
            registers[use.constant] = {use.first, use.count};
        else if (const GrVector4* value = Dx9FindNamedConstant(device, part, use.constant - DX9_CONSTANTS))
            Dx9SetVsConstant(device, use.first, *value);
    }
    return true;
}

void Dx9MaterialProgramDestroy(Dx9Device& device, uint32_t material)
{
    if (material < device.state.programs.Count())
        delete std::exchange(device.state.programs[material], nullptr);
}

DdiResult Dx9MaterialPrepare(Dx9Device& device, uint32_t material)
{
    const Dx9MaterialProgram* program = Dx9MaterialProgramGet(device, material);
    return program && program->PassCount() ? DdiResult::OK : DdiResult::FAILED;
}

void Dx9SetPassFog(Dx9Device& device, uint32_t passFlags)
{
    const Dx9Frame::Fog& fog = device.frame.fog;
    if (!fog.enabled)
        return;
    const DWORD color = passFlags & DX9_PASS_FOG_BLACK   ? 0
                        : passFlags & DX9_PASS_FOG_GREY  ? 0xFF7F7F7F
                        : passFlags & DX9_PASS_FOG_WHITE ? 0xFFFFFFFF
                                                         : fog.argb;
    Dx9StateSetRenderState(device, D3DRS_FOGCOLOR, color);
}
