#include "Win/Direct3D/ShaderCode.h"

#include <algorithm>
#include <bit>
#include <cstdarg>
#include <cstdio>
#include <cstring>

namespace
{
constexpr DWORD VERTEX_CODE = 0xFFFE;
constexpr DWORD PIXEL_CODE = 0xFFFF;
constexpr DWORD MAX_DECLARED_USAGE = 13;
constexpr size_t LONGEST_STREAM = 0x10000;

using enum ShdForm;

constexpr ShdOpcodeInfo OPCODES[] = {
    // opcode, name, destinations, sources, form, vertex shaders from, pixel shaders from, matrix rows
    {SHD_NOP, "nop", 0, 0, PLAIN, 0x0101, 0x0101, 0},
    {SHD_MOV, "mov", 1, 1, PLAIN, 0x0101, 0x0101, 0},
    {SHD_ADD, "add", 1, 2, PLAIN, 0x0101, 0x0101, 0},
    {SHD_SUB, "sub", 1, 2, PLAIN, 0x0101, 0x0101, 0},
    {SHD_MAD, "mad", 1, 3, PLAIN, 0x0101, 0x0101, 0},
    {SHD_MUL, "mul", 1, 2, PLAIN, 0x0101, 0x0101, 0},
    {SHD_RCP, "rcp", 1, 1, PLAIN, 0x0101, 0, 0},
    {SHD_RSQ, "rsq", 1, 1, PLAIN, 0x0101, 0, 0},
    {SHD_DP3, "dp3", 1, 2, PLAIN, 0x0101, 0x0101, 0},
    {SHD_DP4, "dp4", 1, 2, PLAIN, 0x0101, 0x0102, 0},
    {SHD_MIN, "min", 1, 2, PLAIN, 0x0101, 0, 0},
    {SHD_MAX, "max", 1, 2, PLAIN, 0x0101, 0, 0},
    {SHD_SLT, "slt", 1, 2, PLAIN, 0x0101, 0, 0},
    {SHD_SGE, "sge", 1, 2, PLAIN, 0x0101, 0, 0},
    {SHD_EXP, "exp", 1, 1, PLAIN, 0x0101, 0, 0},
    {SHD_LOG, "log", 1, 1, PLAIN, 0x0101, 0, 0},
    {SHD_LIT, "lit", 1, 1, PLAIN, 0x0101, 0, 0},
    {SHD_DST, "dst", 1, 2, PLAIN, 0x0101, 0, 0},
    {SHD_LRP, "lrp", 1, 3, PLAIN, 0x0101, 0x0101, 0},
    {SHD_FRC, "frc", 1, 1, PLAIN, 0x0101, 0, 0},
    {SHD_M4X4, "m4x4", 1, 2, PLAIN, 0x0101, 0, 4},
    {SHD_M4X3, "m4x3", 1, 2, PLAIN, 0x0101, 0, 3},
    {SHD_M3X4, "m3x4", 1, 2, PLAIN, 0x0101, 0, 4},
    {SHD_M3X3, "m3x3", 1, 2, PLAIN, 0x0101, 0, 3},
    {SHD_M3X2, "m3x2", 1, 2, PLAIN, 0x0101, 0, 2},
    {SHD_EXPP, "expp", 1, 1, PLAIN, 0x0101, 0, 0},
    {SHD_LOGP, "logp", 1, 1, PLAIN, 0x0101, 0, 0},
    {SHD_DCL, "dcl", 1, 0, DECLARE, 0x0101, 0, 0},
    {SHD_DEF, "def", 1, 0, DEFINE, 0x0101, 0x0101, 0},
    {SHD_CND, "cnd", 1, 3, PLAIN, 0, 0x0101, 0},
    {SHD_CMP, "cmp", 1, 3, PLAIN, 0, 0x0102, 0},
    {SHD_TEXCOORD, "texcoord", 1, 0, TEXTURE, 0, 0x0101, 0},
    {SHD_TEXKILL, "texkill", 1, 0, TEXTURE, 0, 0x0101, 0},
    {SHD_TEX, "tex", 1, 0, TEXTURE, 0, 0x0101, 0},
    {SHD_TEXBEM, "texbem", 1, 1, TEXTURE, 0, 0x0101, 0},
    {SHD_TEXBEML, "texbeml", 1, 1, TEXTURE, 0, 0x0101, 0},
    {SHD_TEXREG2AR, "texreg2ar", 1, 1, TEXTURE, 0, 0x0101, 0},
    {SHD_TEXREG2GB, "texreg2gb", 1, 1, TEXTURE, 0, 0x0101, 0},
    {SHD_TEXREG2RGB, "texreg2rgb", 1, 1, TEXTURE, 0, 0x0102, 0},
    {SHD_TEXM3X2PAD, "texm3x2pad", 1, 1, TEXTURE, 0, 0x0101, 0},
    {SHD_TEXM3X2TEX, "texm3x2tex", 1, 1, TEXTURE, 0, 0x0101, 0},
    {SHD_TEXM3X3PAD, "texm3x3pad", 1, 1, TEXTURE, 0, 0x0101, 0},
    {SHD_TEXM3X3TEX, "texm3x3tex", 1, 1, TEXTURE, 0, 0x0101, 0},
    {SHD_TEXM3X3SPEC, "texm3x3spec", 1, 2, TEXTURE, 0, 0x0101, 0},
    {SHD_TEXM3X3VSPEC, "texm3x3vspec", 1, 1, TEXTURE, 0, 0x0101, 0},
    {SHD_TEXM3X3, "texm3x3", 1, 1, TEXTURE, 0, 0x0102, 0},
    {SHD_TEXDP3TEX, "texdp3tex", 1, 1, TEXTURE, 0, 0x0102, 0},
    {SHD_TEXDP3, "texdp3", 1, 1, TEXTURE, 0, 0x0102, 0},
};

// How many registers of each type an instruction may name.
struct RegisterLimits
{
    DWORD temps;
    DWORD inputs;
    DWORD constants;
    DWORD textures;     // t registers, and the stages that texture instructions use
};

class Parser
{
public:
    Parser(std::span<const DWORD> tokens, bool limits) : m_tokens(tokens), m_limits(limits) {}

    ShdProgram Run()
    {
        Version();
        while (m_program.error.empty() && Instruction())
            ;
        if (m_program.error.empty() && m_limits && !m_program.pixel && m_arithmetic > 128)
            Fail("more than 128 instructions");
        return std::move(m_program);
    }

private:
    void Version()
    {
        const DWORD version = Next();
        const DWORD kind = version >> 16;
        m_program.version = static_cast<WORD>(version);
        m_program.pixel = kind == PIXEL_CODE;
        const bool known = m_program.pixel ? m_program.version >= 0x0101 && m_program.version <= 0x0103
                                           : kind == VERTEX_CODE && m_program.version == 0x0101;
        if (!known)
            Fail("version 0x%08x is not supported", version);
        if (m_program.pixel)
            m_registers = {2, 2, 8, 4};
        else
            m_registers = {m_limits ? 12 : SHD_MAX_TEMPS, SHD_MAX_INPUTS, m_limits ? 96 : SHD_MAX_VERTEX_CONSTANTS, 0};
    }

    // False at the end.
    bool Instruction()
    {
        const DWORD token = Next();
        const DWORD opcode = token & 0xFFFF;
        if (opcode == SHD_END)
            return false;
        if (opcode == SHD_COMMENT)
            return Skip(token >> 16 & 0x7FFF);

        ShdInstruction instruction{};
        instruction.info = ShdFindOpcode(opcode);
        const WORD since = !instruction.info ? 0
                           : m_program.pixel ? instruction.info->pixelVersion
                                             : instruction.info->vertexVersion;
        if (since == 0 || since > m_program.version)
            return Fail("opcode %u doesn't exist in this version", opcode);

        const ShdOpcodeInfo& info = *instruction.info;
        instruction.coissue = (token & SHD_COISSUE) != 0;
        if (instruction.coissue && (!m_program.pixel || m_program.instructions.empty() || info.form != PLAIN))
            return Fail("%s can't run together with another instruction", info.name);
        if (info.form == DECLARE)
            instruction.usage = Next();
        if (info.destinations)
            instruction.destination = Next();
        for (int i = 0; i < info.sources; ++i)
            instruction.sources[i] = Next();
        if (info.form == DEFINE)
            for (float& value : instruction.values)
                value = std::bit_cast<float>(Next());

        if (!m_program.error.empty() || !Check(instruction))
            return false;
        m_arithmetic += info.form == PLAIN;
        m_program.instructions.push_back(instruction);
        return true;
    }

    bool Check(const ShdInstruction& instruction)
    {
        const ShdOpcodeInfo& info = *instruction.info;
        switch (info.form)
        {
        case DECLARE:
            return CheckRegister(info, instruction.destination, SHD_REG_INPUT, m_registers.inputs) &&
                   ((instruction.usage & 0x1F) <= MAX_DECLARED_USAGE || Fail("unknown usage in a declaration"));
        case DEFINE:
            return CheckRegister(info, instruction.destination, SHD_REG_CONST, m_registers.constants);
        case TEXTURE:
            if (!CheckRegister(info, instruction.destination, SHD_REG_TEXTURE, m_registers.textures) ||
                !CheckStages(instruction))
                return false;
            break;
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

    bool CheckRegister(const ShdOpcodeInfo& info, DWORD token, ShdRegisterType type, DWORD count)
    {
        return (ShdTypeOf(token) == type && ShdNumberOf(token) < count) || Fail("%s names a wrong register", info.name);
    }

    bool CheckDestination(const ShdOpcodeInfo& info, DWORD token)
    {
        const DWORD number = ShdNumberOf(token);
        if (ShdMaskOf(token) == 0)
            return Fail("%s writes no component", info.name);
        if (m_program.pixel)
        {
            const bool good = ShdTypeOf(token) == SHD_REG_TEMP ? number < m_registers.temps
                                                               : ShdTypeOf(token) == SHD_REG_TEXTURE && number < 4;
            return good || Fail("%s can't write its destination", info.name);
        }

        bool good = ShdScaleOf(token) == 0 && !(token & SHD_SATURATE);
        switch (ShdTypeOf(token))
        {
        case SHD_REG_TEMP:
            good &= number < m_registers.temps;
            break;
        case SHD_REG_ADDRESS:
            good &= number == 0 && ShdMaskOf(token) == 1 && info.opcode == SHD_MOV;
            break;
        case SHD_REG_RASTER:
            good &= number <= SHD_RASTER_FOG;
            break;
        case SHD_REG_COLOUR:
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

    bool CheckSource(const ShdOpcodeInfo& info, DWORD token, DWORD rows)
    {
        const DWORD last = ShdNumberOf(token) + (rows ? rows - 1 : 0);
        const DWORD modifier = ShdModifierOf(token);
        bool good = modifier <= (m_program.pixel ? SHD_SOURCE_INVERT : SHD_SOURCE_NEGATE);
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
            good &= !m_program.pixel && ShdTypeOf(token) == SHD_REG_CONST;
        return good || Fail("%s can't read one of its sources", info.name);
    }

    // The matrix instructions of the texture part build on the stages before them.
    bool CheckStages(const ShdInstruction& instruction)
    {
        const DWORD stage = ShdNumberOf(instruction.destination);
        DWORD pads = 0;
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
        for (DWORD i = 1; i <= pads; ++i)
            if (i > stage || !(m_padded >> (stage - i) & 1))
                return Fail("%s lacks the rows before it", instruction.info->name);
        return true;
    }

    DWORD Next()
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

    std::span<const DWORD> m_tokens;
    size_t m_next = 0;
    bool m_limits;
    size_t m_arithmetic = 0;
    DWORD m_padded = 0;
    RegisterLimits m_registers{};
    ShdProgram m_program;
};
}

const ShdOpcodeInfo* ShdFindOpcode(DWORD opcode)
{
    const auto info = std::ranges::find(OPCODES, opcode, &ShdOpcodeInfo::opcode);
    return info == std::end(OPCODES) ? nullptr : info;
}

const ShdOpcodeInfo* ShdFindOpcode(std::string_view name)
{
    const auto info = std::ranges::find(OPCODES, name, &ShdOpcodeInfo::name);
    return info == std::end(OPCODES) ? nullptr : info;
}

ShdProgram ShdParse(std::span<const DWORD> tokens, bool limits)
{
    return Parser(tokens, limits).Run();
}

size_t ShdTokenCount(const DWORD* tokens)
{
    size_t at = 1;
    while (at < LONGEST_STREAM)
    {
        const DWORD token = tokens[at++];
        const DWORD opcode = token & 0xFFFF;
        if (opcode == SHD_END)
            return at;
        if (opcode == SHD_COMMENT)
            at += token >> 16 & 0x7FFF;
        else if (const ShdOpcodeInfo* info = ShdFindOpcode(opcode))
            at += info->destinations + info->sources + (info->form == DECLARE ? 1 : info->form == DEFINE ? 4 : 0);
        else
            return 0;
    }
    return 0;
}
