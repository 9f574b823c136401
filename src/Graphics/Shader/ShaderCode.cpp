#include "Graphics/Shader/ShaderCode.h"

#include <algorithm>
#include <bit>
#include <cstdarg>
#include <cstdio>
#include <cstdlib>
#include <cstring>

namespace
{
constexpr uint32_t MAX_DECLARED_USAGE = 13;
constexpr uint32_t RESULT_MODIFIERS = 0x0FF00000;
constexpr size_t LONGEST_STREAM = 0x10000;

using enum ShdForm;

constexpr uint8_t VERTEX = SHD_VS_1_1 | SHD_VS_2_0;
constexpr uint8_t PIXEL_1_3 = SHD_PS_1_3;
constexpr uint8_t PIXEL_1_2 = SHD_PS_1_2 | PIXEL_1_3;
constexpr uint8_t PIXEL_1 = SHD_PS_1_1 | PIXEL_1_2;     // before 1.4 changed how textures are read
constexpr uint8_t PIXEL = SHD_PIXEL_VERSIONS;

constexpr ShdOpcodeInfo OPCODES[] = {
    // opcode, name, destinations, sources, form, versions, matrix rows, control
    {SHD_NOP, "nop", 0, 0, PLAIN, VERTEX | PIXEL, 0, 0},
    {SHD_MOV, "mov", 1, 1, PLAIN, VERTEX | PIXEL, 0, 0},
    {SHD_ADD, "add", 1, 2, PLAIN, VERTEX | PIXEL, 0, 0},
    {SHD_SUB, "sub", 1, 2, PLAIN, VERTEX | PIXEL, 0, 0},
    {SHD_MAD, "mad", 1, 3, PLAIN, VERTEX | PIXEL, 0, 0},
    {SHD_MUL, "mul", 1, 2, PLAIN, VERTEX | PIXEL, 0, 0},
    {SHD_RCP, "rcp", 1, 1, PLAIN, VERTEX | SHD_PS_2_0, 0, 0},
    {SHD_RSQ, "rsq", 1, 1, PLAIN, VERTEX | SHD_PS_2_0, 0, 0},
    {SHD_DP3, "dp3", 1, 2, PLAIN, VERTEX | PIXEL, 0, 0},
    {SHD_DP4, "dp4", 1, 2, PLAIN, VERTEX | PIXEL_1_2 | SHD_PS_1_4 | SHD_PS_2_0, 0, 0},
    {SHD_MIN, "min", 1, 2, PLAIN, VERTEX | SHD_PS_2_0, 0, 0},
    {SHD_MAX, "max", 1, 2, PLAIN, VERTEX | SHD_PS_2_0, 0, 0},
    {SHD_SLT, "slt", 1, 2, PLAIN, VERTEX, 0, 0},
    {SHD_SGE, "sge", 1, 2, PLAIN, VERTEX, 0, 0},
    {SHD_EXP, "exp", 1, 1, PLAIN, VERTEX | SHD_PS_2_0, 0, 0},
    {SHD_LOG, "log", 1, 1, PLAIN, VERTEX | SHD_PS_2_0, 0, 0},
    {SHD_LIT, "lit", 1, 1, PLAIN, VERTEX, 0, 0},
    {SHD_DST, "dst", 1, 2, PLAIN, VERTEX, 0, 0},
    {SHD_LRP, "lrp", 1, 3, PLAIN, VERTEX | PIXEL, 0, 0},
    {SHD_FRC, "frc", 1, 1, PLAIN, VERTEX | SHD_PS_2_0, 0, 0},
    {SHD_M4X4, "m4x4", 1, 2, PLAIN, VERTEX | SHD_PS_2_0, 4, 0},
    {SHD_M4X3, "m4x3", 1, 2, PLAIN, VERTEX | SHD_PS_2_0, 3, 0},
    {SHD_M3X4, "m3x4", 1, 2, PLAIN, VERTEX | SHD_PS_2_0, 4, 0},
    {SHD_M3X3, "m3x3", 1, 2, PLAIN, VERTEX | SHD_PS_2_0, 3, 0},
    {SHD_M3X2, "m3x2", 1, 2, PLAIN, VERTEX | SHD_PS_2_0, 2, 0},
    {SHD_EXPP, "expp", 1, 1, PLAIN, VERTEX, 0, 0},
    {SHD_LOGP, "logp", 1, 1, PLAIN, VERTEX, 0, 0},
    {SHD_DCL, "dcl", 1, 0, DECLARE, VERTEX | SHD_PS_2_0, 0, 0},
    {SHD_DEF, "def", 1, 0, DEFINE, VERTEX | PIXEL, 0, 0},
    {SHD_CND, "cnd", 1, 3, PLAIN, PIXEL_1 | SHD_PS_1_4, 0, 0},
    {SHD_CMP, "cmp", 1, 3, PLAIN, PIXEL_1_2 | SHD_PS_1_4 | SHD_PS_2_0, 0, 0},
    {SHD_TEXCOORD, "texcoord", 1, 0, TEXTURE, PIXEL_1, 0, 0},
    {SHD_TEXKILL, "texkill", 1, 0, TEXTURE, PIXEL, 0, 0},
    {SHD_TEX, "tex", 1, 0, TEXTURE, PIXEL_1, 0, 0},
    {SHD_TEXBEM, "texbem", 1, 1, TEXTURE, PIXEL_1, 0, 0},
    {SHD_TEXBEML, "texbeml", 1, 1, TEXTURE, PIXEL_1, 0, 0},
    {SHD_TEXREG2AR, "texreg2ar", 1, 1, TEXTURE, PIXEL_1, 0, 0},
    {SHD_TEXREG2GB, "texreg2gb", 1, 1, TEXTURE, PIXEL_1, 0, 0},
    {SHD_TEXREG2RGB, "texreg2rgb", 1, 1, TEXTURE, PIXEL_1_2, 0, 0},
    {SHD_TEXM3X2PAD, "texm3x2pad", 1, 1, TEXTURE, PIXEL_1, 0, 0},
    {SHD_TEXM3X2TEX, "texm3x2tex", 1, 1, TEXTURE, PIXEL_1, 0, 0},
    {SHD_TEXM3X3PAD, "texm3x3pad", 1, 1, TEXTURE, PIXEL_1, 0, 0},
    {SHD_TEXM3X3TEX, "texm3x3tex", 1, 1, TEXTURE, PIXEL_1, 0, 0},
    {SHD_TEXM3X3SPEC, "texm3x3spec", 1, 2, TEXTURE, PIXEL_1, 0, 0},
    {SHD_TEXM3X3VSPEC, "texm3x3vspec", 1, 1, TEXTURE, PIXEL_1, 0, 0},
    {SHD_TEXM3X3, "texm3x3", 1, 1, TEXTURE, PIXEL_1_2, 0, 0},
    {SHD_TEXDP3TEX, "texdp3tex", 1, 1, TEXTURE, PIXEL_1_2, 0, 0},
    {SHD_TEXDP3, "texdp3", 1, 1, TEXTURE, PIXEL_1_2, 0, 0},
    {SHD_POW, "pow", 1, 2, PLAIN, SHD_VERSIONS_2, 0, 0},
    {SHD_CRS, "crs", 1, 2, PLAIN, SHD_VERSIONS_2, 0, 0},
    {SHD_ABS, "abs", 1, 1, PLAIN, SHD_VERSIONS_2, 0, 0},
    {SHD_NRM, "nrm", 1, 1, PLAIN, SHD_VERSIONS_2, 0, 0},
    {SHD_SINCOS, "sincos", 1, 3, PLAIN, SHD_VERSIONS_2, 0, 0},
    {SHD_MOVA, "mova", 1, 1, PLAIN, SHD_VS_2_0, 0, 0},
    {SHD_DP2ADD, "dp2add", 1, 3, PLAIN, SHD_PS_2_0, 0, 0},
    {SHD_PHASE, "phase", 0, 0, PLAIN, SHD_PS_1_4, 0, 0},
    {SHD_TEXCOORD, "texcrd", 1, 1, TEXTURE, SHD_PS_1_4, 0, 0},
    {SHD_TEX, "texld", 1, 1, TEXTURE, SHD_PS_1_4, 0, 0},
    {SHD_TEX, "texld", 1, 2, TEXTURE, SHD_PS_2_0, 0, 0},
    {SHD_TEX, "texldp", 1, 2, TEXTURE, SHD_PS_2_0, 0, SHD_PROJECT},
    {SHD_TEX, "texldb", 1, 2, TEXTURE, SHD_PS_2_0, 0, SHD_BIAS},
};

// How many registers of each type an instruction may name.
struct RegisterLimits
{
    uint32_t temps;
    uint32_t inputs;
    uint32_t constants;
    uint32_t textures;     // t registers, and the stages that texture instructions use
};

struct VersionInfo
{
    ShdVersion version;
    uint32_t token;
    RegisterLimits registers;
};

constexpr VersionInfo VERSIONS[] = {
    {SHD_VS_1_1, 0xFFFE0101, {SHD_MAX_TEMPS, SHD_MAX_INPUTS, SHD_MAX_VERTEX_CONSTANTS, 0}},
    {SHD_VS_2_0, 0xFFFE0200, {SHD_MAX_TEMPS, SHD_MAX_INPUTS, SHD_MAX_VERTEX_CONSTANTS, 0}},
    {SHD_PS_1_1, 0xFFFF0101, {2, 2, 8, 4}},
    {SHD_PS_1_2, 0xFFFF0102, {2, 2, 8, 4}},
    {SHD_PS_1_3, 0xFFFF0103, {2, 2, 8, 4}},
    {SHD_PS_1_4, 0xFFFF0104, {6, 2, 8, 6}},
    {SHD_PS_2_0, 0xFFFF0200, {SHD_MAX_TEMPS, 2, SHD_MAX_PIXEL_CONSTANTS, SHD_MAX_TEXCOORDS}},
};

class Parser
{
public:
    Parser(std::span<const uint32_t> tokens, bool limits) : m_tokens(tokens), m_limits(limits) {}

    ShdProgram Run()
    {
        Version();
        while (m_program.error.empty() && Instruction())
            ;
        if (m_program.error.empty() && m_limits && !m_program.Pixel() && m_arithmetic > 128)
            Fail("more than 128 instructions");
        return std::move(m_program);
    }

private:
    void Version()
    {
        const uint32_t token = Next();
        const auto known = std::ranges::find(VERSIONS, token, &VersionInfo::token);
        if (known == std::end(VERSIONS))
        {
            Fail("version 0x%08x is not supported", token);
            return;
        }
        m_program.version = known->version;
        m_registers = known->registers;
        if (m_limits && !m_program.Pixel())
        {
            m_registers.temps = 12;
            m_registers.constants = 96;
        }
    }

    // False at the end.
    bool Instruction()
    {
        const uint32_t token = Next();
        const uint32_t opcode = token & 0xFFFF;
        if (opcode == SHD_END)
            return false;
        if (opcode == SHD_COMMENT)
            return Skip(token >> 16 & 0x7FFF);

        ShdInstruction instruction{};
        const bool counted = m_program.version & SHD_VERSIONS_2;
        const size_t end = m_next + (token >> 24 & 0xF);
        instruction.info = ShdFindOpcode(opcode, static_cast<uint8_t>(token >> 16), m_program.version);
        if (!instruction.info)
            return Fail("opcode %u doesn't exist in this version", opcode);

        const ShdOpcodeInfo& info = *instruction.info;
        instruction.coissue = (token & SHD_COISSUE) != 0;
        if (instruction.coissue &&
            (!m_program.Pixel() || counted || m_program.instructions.empty() || info.form != PLAIN))
            return Fail("%s can't run together with another instruction", info.name);
        if (info.form == DECLARE)
            instruction.usage = Next();
        if (info.destinations)
            instruction.destination = Next();
        if (info.form == DECLARE || info.form == DEFINE)
            instruction.destination &= ~RESULT_MODIFIERS;     // mean nothing here
        for (int i = 0; i < info.sources; ++i)
        {
            uint32_t& source = instruction.sources[i];
            source = Next() & ~(3u << SHD_INDEX_SHIFT);
            if (counted && (source & SHD_RELATIVE) && !Index(source))
                return false;
        }
        if (info.form == DEFINE)
            for (float& value : instruction.values)
                value = std::bit_cast<float>(Next());

        if (counted && m_next != end)
            return Fail("%s has a wrong length", info.name);
        if (!m_program.error.empty() || !Check(instruction))
            return false;
        if (m_program.instructions.size() == SHD_MAX_INSTRUCTIONS)
            return Fail("more than %u instructions", SHD_MAX_INSTRUCTIONS);
        m_arithmetic += info.form == PLAIN;
        m_program.instructions.push_back(instruction);
        return true;
    }

    // Takes the index of a relative source, which follows it.
    bool Index(uint32_t& source)
    {
        const uint32_t token = Next();
        source |= ShdComponentOf(token, 0) << SHD_INDEX_SHIFT;
        return (ShdTypeOf(token) == SHD_REG_ADDRESS && ShdNumberOf(token) == 0) || Fail("a source has no such index");
    }

    bool Check(const ShdInstruction& instruction)
    {
        const ShdOpcodeInfo& info = *instruction.info;
        if (info.destinations && ShdMaskOf(instruction.destination) == 0)
            return Fail("%s writes no component", info.name);
        if (info.destinations && std::abs(ShdScaleOf(instruction.destination)) > 3)
            return Fail("%s scales its result too far", info.name);
        if (instruction.destination & SHD_RELATIVE)
            return Fail("%s can't find its destination by an index", info.name);
        switch (info.form)
        {
        case DECLARE:
            if (m_program.Pixel())
                return CheckDeclaration(instruction.destination);
            return CheckRegister(info, instruction.destination, SHD_REG_INPUT, m_registers.inputs) &&
                   ((instruction.usage & 0x1F) <= MAX_DECLARED_USAGE || Fail("unknown usage in a declaration"));
        case DEFINE:
            return CheckRegister(info, instruction.destination, SHD_REG_CONST, m_registers.constants);
        case TEXTURE:
            return CheckTexture(instruction);
        case PLAIN:
            if (info.destinations && !CheckDestination(info, instruction.destination))
                return false;
            break;
        }
        for (int i = 0; i < info.sources; ++i)
            if (!CheckSource(info, instruction.sources[i], i == 1 ? info.matrixRows : 0))
                return false;
        return true;
    }

    // Pixel shaders 2.0 name what they read: colours, coordinates and samplers.
    bool CheckDeclaration(uint32_t token)
    {
        const ShdRegisterType type = ShdTypeOf(token);
        const uint32_t count = type == SHD_REG_SAMPLER   ? SHD_MAX_SAMPLERS
                               : type == SHD_REG_TEXTURE ? m_registers.textures
                               : type == SHD_REG_INPUT   ? m_registers.inputs
                                                         : 0;
        return ShdNumberOf(token) < count || Fail("dcl names a wrong register");
    }

    // Up to 1.3 a stage is a t register; later the result goes to a temporary, and coordinates are a source.
    bool CheckTexture(const ShdInstruction& instruction)
    {
        const ShdOpcodeInfo& info = *instruction.info;
        const uint32_t destination = instruction.destination;
        if (m_program.version < SHD_PS_1_4)
        {
            if (!CheckRegister(info, destination, SHD_REG_TEXTURE, m_registers.textures) || !CheckStages(instruction))
                return false;
        }
        else if (info.opcode != SHD_TEXKILL || ShdTypeOf(destination) != SHD_REG_TEXTURE)
        {
            if (!CheckRegister(info, destination, SHD_REG_TEMP, m_registers.temps))
                return false;
        }
        else if (!CheckRegister(info, destination, SHD_REG_TEXTURE, m_registers.textures))
            return false;
        if (info.sources == 2 && m_program.version == SHD_PS_2_0)
            return CheckSource(info, instruction.sources[0], 0) &&
                   CheckRegister(info, instruction.sources[1], SHD_REG_SAMPLER, SHD_MAX_SAMPLERS);
        for (int i = 0; i < info.sources; ++i)
            if (!CheckSource(info, instruction.sources[i], 0))
                return false;
        return true;
    }

    bool CheckRegister(const ShdOpcodeInfo& info, uint32_t token, ShdRegisterType type, uint32_t count)
    {
        return (ShdTypeOf(token) == type && ShdNumberOf(token) < count) || Fail("%s names a wrong register", info.name);
    }

    bool CheckDestination(const ShdOpcodeInfo& info, uint32_t token)
    {
        const uint32_t number = ShdNumberOf(token);
        if (m_program.Pixel())
        {
            const ShdRegisterType type = ShdTypeOf(token);
            const bool good = type == SHD_REG_TEMP ? number < m_registers.temps
                              : type == SHD_REG_TEXTURE
                                  ? m_program.version < SHD_PS_1_4 && number < m_registers.textures
                                  : type == SHD_REG_RESULT && number == 0 && m_program.version == SHD_PS_2_0;
            const bool scaled = ShdScaleOf(token) != 0;
            return (good && !(scaled && m_program.version == SHD_PS_2_0)) ||
                   Fail("%s can't write its destination", info.name);
        }

        bool good = ShdScaleOf(token) == 0 && !(token & SHD_SATURATE);
        switch (ShdTypeOf(token))
        {
        case SHD_REG_TEMP:
            good &= number < m_registers.temps;
            break;
        case SHD_REG_ADDRESS:
            good &=
                number == 0 && (info.opcode == SHD_MOVA ||
                                (info.opcode == SHD_MOV && m_program.version == SHD_VS_1_1 && ShdMaskOf(token) == 1));
            break;
        case SHD_REG_RASTER:
            good &= number <= SHD_RASTER_FOG;
            break;
        case SHD_REG_COLOR:
            good &= number < 2;
            break;
        case SHD_REG_TEXCOORD:
            good &= number < SHD_MAX_TEXCOORDS;
            break;
        default:
            good = false;
        }
        return good || Fail("%s can't write its destination", info.name);
    }

    bool CheckSource(const ShdOpcodeInfo& info, uint32_t token, uint32_t rows)
    {
        const uint32_t last = ShdNumberOf(token) + (rows ? rows - 1 : 0);
        const uint32_t modifier = ShdModifierOf(token);
        bool good = modifier <= MostModified(info);
        switch (ShdTypeOf(token))
        {
        case SHD_REG_TEMP:
            good &= last < m_registers.temps;
            break;
        case SHD_REG_INPUT:
            good &= last < m_registers.inputs;
            break;
        case SHD_REG_CONST:
            good &= last < m_registers.constants;
            break;
        case SHD_REG_TEXTURE:
            good &= last < m_registers.textures;
            break;
        default:
            good = false;
        }
        if (token & SHD_RELATIVE)
            good &= !m_program.Pixel() && ShdTypeOf(token) == SHD_REG_CONST;
        return good || Fail("%s can't read one of its sources", info.name);
    }

    // The last of the source modifiers that an instruction can have.
    uint32_t MostModified(const ShdOpcodeInfo& info) const
    {
        if (m_program.version == SHD_PS_1_4)
            return info.form == TEXTURE ? SHD_SOURCE_BY_W : SHD_SOURCE_DOUBLE_NEGATE;
        return m_program.version & PIXEL_1 ? SHD_SOURCE_INVERT : SHD_SOURCE_NEGATE;
    }

    // The matrix instructions of the texture part build on the stages before them.
    bool CheckStages(const ShdInstruction& instruction)
    {
        const uint32_t stage = ShdNumberOf(instruction.destination);
        uint32_t pads = 0;
        switch (instruction.info->opcode)
        {
        case SHD_TEXM3X2PAD:
        case SHD_TEXM3X3PAD:
            m_padded |= 1u << stage;
            return true;
        case SHD_TEXM3X2TEX:
            pads = 1;
            break;
        case SHD_TEXM3X3:
        case SHD_TEXM3X3TEX:
        case SHD_TEXM3X3SPEC:
        case SHD_TEXM3X3VSPEC:
            pads = 2;
            break;
        default:
            return true;
        }
        for (uint32_t i = 1; i <= pads; ++i)
            if (i > stage || !(m_padded >> (stage - i) & 1))
                return Fail("%s lacks the rows before it", instruction.info->name);
        return true;
    }

    uint32_t Next()
    {
        if (m_next < m_tokens.size())
            return m_tokens[m_next++];
        Fail("the code has no end");
        return SHD_END;
    }

    bool Skip(size_t count)
    {
        if (m_tokens.size() - m_next < count)
            return Fail("a comment is longer than the code");
        m_next += count;
        return true;
    }

    [[gnu::format(printf, 2, 3)]] bool Fail(const char* format, ...)
    {
        if (!m_program.error.empty())
            return false;
        char text[160];
        va_list arguments;
        va_start(arguments, format);
        std::vsnprintf(text, sizeof text, format, arguments);
        va_end(arguments);
        m_program.error = text;
        return false;
    }

    std::span<const uint32_t> m_tokens;
    size_t m_next = 0;
    bool m_limits;
    size_t m_arithmetic = 0;
    uint32_t m_padded = 0;
    RegisterLimits m_registers{};
    ShdProgram m_program;
};
}

const ShdOpcodeInfo* ShdFindOpcode(uint32_t opcode, uint8_t control, ShdVersion version)
{
    const auto info =
        std::ranges::find_if(OPCODES, [&](const ShdOpcodeInfo& i)
                             { return i.opcode == opcode && i.control == control && (i.versions & version); });
    return info == std::end(OPCODES) ? nullptr : info;
}

const ShdOpcodeInfo* ShdFindOpcode(std::string_view name, ShdVersion version)
{
    const auto info =
        std::ranges::find_if(OPCODES, [&](const ShdOpcodeInfo& i) { return i.name == name && (i.versions & version); });
    return info == std::end(OPCODES) ? nullptr : info;
}

uint32_t ShdVersionToken(ShdVersion version)
{
    return std::ranges::find(VERSIONS, version, &VersionInfo::version)->token;
}

ShdProgram ShdParse(std::span<const uint32_t> tokens, bool limits)
{
    return Parser(tokens, limits).Run();
}

size_t ShdTokenCount(const uint32_t* tokens)
{
    const auto version = std::ranges::find(VERSIONS, tokens[0], &VersionInfo::token);
    if (version == std::end(VERSIONS))
        return 0;
    size_t at = 1;
    while (at < LONGEST_STREAM)
    {
        const uint32_t token = tokens[at++];
        const uint32_t opcode = token & 0xFFFF;
        if (opcode == SHD_END)
            return at;
        const ShdOpcodeInfo* info = ShdFindOpcode(opcode, static_cast<uint8_t>(token >> 16), version->version);
        if (opcode == SHD_COMMENT)
            at += token >> 16 & 0x7FFF;
        else if (version->version & SHD_VERSIONS_2)
            at += token >> 24 & 0xF;
        else if (info)
            at += info->destinations + info->sources + (info->form == DECLARE ? 1 : info->form == DEFINE ? 4 : 0);
        else
            return 0;
    }
    return 0;
}
