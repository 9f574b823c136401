#include "Win/Direct3D/ShaderGlsl.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdarg>
#include <cstdio>
#include <utility>

namespace
{
constexpr const char* COMPONENTS = "xyzw";
constexpr int ALL = 0xF;

// rcp(0) and rsq(0): finite, so that a zero vector that is made a unit long stays zero.
constexpr const char* LARGEST = "3.402823466e38";

[[gnu::format(printf, 1, 2)]] std::string Format(const char* format, ...)
{
    char text[512];
    va_list arguments;
    va_start(arguments, format);
    std::vsnprintf(text, sizeof text, format, arguments);
    va_end(arguments);
    return text;
}

std::string Literal(float value)
{
    if (!std::isfinite(value))
        return Format("uintBitsToFloat(0x%08xu)", std::bit_cast<uint32_t>(value));
    std::string text = Format("%.9g", static_cast<double>(value));
    if (text.find_first_of(".e") == std::string::npos)
        text += ".0";
    return value < 0 || std::signbit(value) ? "(" + text + ")" : text;
}

std::string VectorType(int components)
{
    return components == 1 ? "float" : Format("vec%d", components);
}

// Writes the parts that vertex and pixel shaders share: registers, sources, destinations, arithmetic.
//
// An expression is always made for the components that its destination takes, and no others: "r0.xy = v1.xx + c.yz".
class Writer
{
public:
    Writer(const ShdProgram& program, const ShdPixelSetup& setup) : m_program(program), m_setup(setup) {}

    ShdGlsl Run()
    {
        for (const ShdInstruction& instruction : m_program.instructions)
            if (instruction.info->form == ShdForm::DEFINE)
                Define(instruction);
        for (size_t i = 0; i < m_program.instructions.size(); ++i)
        {
            const bool paired = i + 1 < m_program.instructions.size() && m_program.instructions[i + 1].coissue;
            Write(m_program.instructions[i], paired || m_program.instructions[i].coissue);
            if (!paired)
                m_code += std::exchange(m_late, {});
        }
        return m_program.Pixel() ? Pixel() : Vertex();
    }

private:
    // --- Registers

    void Define(const ShdInstruction& instruction)
    {
        const DWORD number = ShdNumberOf(instruction.destination);
        auto v = instruction.values;
        if (m_program.Pixel() && m_program.version < SHD_PS_2_0)
            for (float& value : v)
                value = std::clamp(value, -1.0f, 1.0f);
        m_definedAt[number] = true;
        m_registers += Format("const vec4 c%u = vec4(%s, %s, %s, %s);\n", number, Literal(v[0]).c_str(),
                              Literal(v[1]).c_str(), Literal(v[2]).c_str(), Literal(v[3]).c_str());
    }

    std::string Register(DWORD token, DWORD row = 0)
    {
        const DWORD number = ShdNumberOf(token) + row;
        switch (ShdTypeOf(token))
        {
        case SHD_REG_TEMP:
            m_temps |= 1u << number;
            return Format("r%u", number);
        case SHD_REG_INPUT:
            m_inputs |= 1u << number;
            return Format("v%u", number);
        case SHD_REG_CONST:
            return token & SHD_RELATIVE ? Relative(number, ShdIndexOf(token)) : Constant(number);
        case SHD_REG_TEXTURE:
            if (!m_program.Pixel())
                return "a0";
            if (m_program.version >= SHD_PS_1_4)
                return Format("texcoord%u", number);
            m_textures |= 1u << number;
            return Format("t%u", number);
        case SHD_REG_RASTER:
            return number == SHD_RASTER_FOG ? "oFog" : "oPos";
        case SHD_REG_COLOR:
            return Format("oD%u", number);
        case SHD_REG_RESULT:
            return "oC0";
        default:
            return Format("oT%u", number);
        }
    }

    // The index may lead to a register that the shader defines itself: then a function looks there first. It counts
    // upwards from the register that is named, so that skinning, whose bones stand behind everything, goes without.
    std::string Relative(DWORD number, DWORD index)
    {
        m_constants = SHD_MAX_VERTEX_CONSTANTS;
        const bool own = std::find(m_definedAt.begin() + number, m_definedAt.end(), true) != m_definedAt.end();
        m_findsOwn |= own;
        return Format(own ? "Indexed(clamp(a0.%c + %u, 0, %u))" : "vertexConstants[clamp(a0.%c + %u, 0, %u)]",
                      COMPONENTS[index], number, SHD_MAX_VERTEX_CONSTANTS - 1);
    }

    std::string Indexed() const
    {
        std::string text = "vec4 Indexed(int i)\n{\n";
        for (DWORD i = 0; i < m_definedAt.size(); ++i)
            if (m_definedAt[i])
                text += Format("    if (i == %u)\n        return c%u;\n", i, i);
        return text + "    return vertexConstants[i];\n}\n";
    }

    std::string Constant(DWORD number)
    {
        if (m_definedAt[number])
            return Format("c%u", number);
        m_constants = std::max(m_constants, number + 1);
        if (m_program.Pixel())
        {
            m_pixelConstants |= 1u << number;
            return Format("c%u", number);
        }
        return Format("vertexConstants[%u]", number);
    }

    // --- Sources and destinations

    // The components of a source that stand where the mask has its bits, with the source's modifier.
    std::string Source(DWORD token, DWORD mask, DWORD row = 0)
    {
        std::string swizzle;
        for (int i = 0; i < 4; ++i)
            if (mask >> i & 1)
                swizzle += COMPONENTS[ShdComponentOf(token, i)];
        std::string value = Register(token, row);
        if (swizzle != "xyzw")
            value += "." + swizzle;
        switch (ShdModifierOf(token))
        {
        case SHD_SOURCE_NEGATE:
            return "(-" + value + ")";
        case SHD_SOURCE_BIAS:
            return "(" + value + " - 0.5)";
        case SHD_SOURCE_BIAS_NEGATE:
            return "(0.5 - " + value + ")";
        case SHD_SOURCE_SIGN:
            return "(2.0 * " + value + " - 1.0)";
        case SHD_SOURCE_SIGN_NEGATE:
            return "(1.0 - 2.0 * " + value + ")";
        case SHD_SOURCE_INVERT:
            return "(1.0 - " + value + ")";
        case SHD_SOURCE_DOUBLE:
            return "(2.0 * " + value + ")";
        case SHD_SOURCE_DOUBLE_NEGATE:
            return "(-2.0 * " + value + ")";
        default:
            return value;
        }
    }

    // Assigns an expression that has as many components as the destination's mask, or one for all of them.
    // Instructions that run together read before either writes.
    void Assign(const ShdInstruction& instruction, std::string value, bool scalar, bool together)
    {
        const DWORD destination = instruction.destination;
        const DWORD mask = ShdMaskOf(destination);
        const int components = std::popcount(mask);
        if (const int power = ShdScaleOf(destination))
            value = Format("(%s) * %s", value.c_str(), Literal(std::ldexp(1.0f, power)).c_str());
        if (destination & SHD_SATURATE)
            value = "clamp(" + value + ", 0.0, 1.0)";
        if (scalar && components > 1)
            value = VectorType(components) + "(" + value + ")";

        std::string target = Register(destination);
        if (components < 4)
        {
            target += ".";
            for (int i = 0; i < 4; ++i)
                if (mask >> i & 1)
                    target += COMPONENTS[i];
        }
        if (!together)
        {
            m_code += "    " + target + " = " + value + ";\n";
            return;
        }
        const std::string held = Format("held%d", m_held++);
        m_code += "    " + VectorType(components) + " " + held + " = " + value + ";\n";
        m_late += "    " + target + " = " + held + ";\n";
    }

    // --- Instructions

    void Write(const ShdInstruction& instruction, bool together)
    {
        switch (instruction.info->form)
        {
        case ShdForm::DECLARE:
            if (!m_program.Pixel())
                m_glsl.inputs.push_back({static_cast<BYTE>(ShdNumberOf(instruction.destination)),
                                         static_cast<BYTE>(instruction.usage & 0x1F),
                                         static_cast<BYTE>(instruction.usage >> 16 & 0xF)});
            break;
        case ShdForm::DEFINE:
            break;
        case ShdForm::TEXTURE:
            if (m_program.version < SHD_PS_1_4)
                Texture(instruction);
            else
                LookUp(instruction);
            break;
        case ShdForm::PLAIN:
            if (instruction.info->destinations)
                Arithmetic(instruction, together);
            break;
        }
    }

    void Arithmetic(const ShdInstruction& instruction, bool together)
    {
        const DWORD mask = ShdMaskOf(instruction.destination);
        const bool one = std::has_single_bit(mask);
        const auto& s = instruction.sources;
        const auto a = [&] { return Source(s[0], mask); };
        const auto b = [&] { return Source(s[1], mask); };
        const auto c = [&] { return Source(s[2], mask); };
        const auto set = [&](const std::string& value) { Assign(instruction, value, false, together); };
        const auto setAll = [&](const std::string& value) { Assign(instruction, value, true, together); };
        const auto choose = [&](const char* sign, const char* function, const char* limit)
        {
            return one ? "(" + a() + sign + limit + " ? " + b() + " : " + c() + ")"
                       : "mix(" + c() + ", " + b() + ", " + function + "(" + a() + ", " +
                             VectorType(std::popcount(mask)) + "(" + limit + ")))";
        };

        switch (instruction.info->opcode)
        {
        case SHD_MOV:
            if (!m_program.Pixel() && ShdTypeOf(instruction.destination) == SHD_REG_ADDRESS)
                m_code += "    a0.x = int(floor(" + Source(s[0], 1) + "));\n";
            else
                set(a());
            break;
        case SHD_MOVA:
            set((one ? "int" : Format("ivec%d", std::popcount(mask))) + "(floor(" + a() + " + 0.5))");
            break;
        case SHD_ADD:
            set(a() + " + " + b());
            break;
        case SHD_SUB:
            set(a() + " - " + b());
            break;
        case SHD_MUL:
            set(a() + " * " + b());
            break;
        case SHD_MAD:
            set(a() + " * " + b() + " + " + c());
            break;
        case SHD_LRP:
            set(a() + " * (" + b() + " - " + c() + ") + " + c());
            break;
        case SHD_MIN:
            set("min(" + a() + ", " + b() + ")");
            break;
        case SHD_MAX:
            set("max(" + a() + ", " + b() + ")");
            break;
        case SHD_SLT:
            set(one ? "float(" + a() + " < " + b() + ")"
                    : VectorType(std::popcount(mask)) + "(lessThan(" + a() + ", " + b() + "))");
            break;
        case SHD_SGE:
            set(one ? "float(" + a() + " >= " + b() + ")"
                    : VectorType(std::popcount(mask)) + "(greaterThanEqual(" + a() + ", " + b() + "))");
            break;
        case SHD_FRC:
            set("fract(" + a() + ")");
            break;
        case SHD_DP3:
            setAll("dot(" + Source(s[0], 7) + ", " + Source(s[1], 7) + ")");
            break;
        case SHD_DP4:
            setAll("dot(" + Source(s[0], ALL) + ", " + Source(s[1], ALL) + ")");
            break;
        case SHD_RCP:
        {
            const std::string x = Source(s[0], 1);
            setAll("(" + x + " == 0.0 ? " + LARGEST + " : 1.0 / " + x + ")");
            break;
        }
        case SHD_RSQ:
        {
            const std::string x = Source(s[0], 1);
            setAll("(" + x + " == 0.0 ? " + LARGEST + " : inversesqrt(abs(" + x + ")))");
            break;
        }
        case SHD_EXPP:     // in version 1.1 it tells the steps on the way to its result, too
            if (m_program.version == SHD_VS_1_1)
            {
                SetPart(instruction, "PartialExp(" + Source(s[0], 1) + ")",
                        "vec4 PartialExp(float x) { return vec4(exp2(floor(x)), x - floor(x), exp2(x), 1.0); }\n");
                break;
            }
            [[fallthrough]];
        case SHD_EXP:
            setAll("exp2(" + Source(s[0], 1) + ")");
            break;
        case SHD_LOGP:
            if (m_program.version == SHD_VS_1_1)
            {
                SetPart(instruction, "PartialLog(" + Source(s[0], 1) + ")",
                        Format("vec4 PartialLog(float x)\n"
                               "{\n"
                               "    float whole = floor(log2(abs(x)));\n"
                               "    return x == 0.0 ? vec4(-%s, 1.0, -%s, 1.0)\n"
                               "                    : vec4(whole, abs(x) * exp2(-whole), log2(abs(x)), 1.0);\n"
                               "}\n",
                               LARGEST, LARGEST));
                break;
            }
            [[fallthrough]];
        case SHD_LOG:
        {
            const std::string x = Source(s[0], 1);
            setAll("(" + x + " == 0.0 ? -" + LARGEST + " : log2(abs(" + x + ")))");
            break;
        }
        case SHD_POW:     // GLSL leaves it open what 0 to the power of 0 is
        {
            const std::string power = Source(s[1], 1);
            setAll("(" + power + " == 0.0 ? 1.0 : pow(abs(" + Source(s[0], 1) + "), " + power + "))");
            break;
        }
        case SHD_ABS:
            set("abs(" + a() + ")");
            break;
        case SHD_DP2ADD:
            setAll("dot(" + Source(s[0], 3) + ", " + Source(s[1], 3) + ") + " + Source(s[2], 1));
            break;
        case SHD_CRS:
            SetPart(instruction, "vec4(cross(" + Source(s[0], 7) + ", " + Source(s[1], 7) + "), 0.0)");
            break;
        case SHD_NRM:
            SetPart(instruction, "Normal(" + Source(s[0], ALL) + ")",
                    Format("vec4 Normal(vec4 v) { float l = dot(v.xyz, v.xyz); return v * (l == 0.0 ? %s : "
                           "inversesqrt(l)); }\n",
                           LARGEST));
            break;
        case SHD_SINCOS:
            SetPart(instruction, "vec4(cos(" + Source(s[0], 1) + "), sin(" + Source(s[0], 1) + "), 0.0, 0.0)");
            break;
        case SHD_LIT:
            SetPart(instruction, "Lit(" + Source(s[0], ALL) + ")",
                    "vec4 Lit(vec4 s)\n"
                    "{\n"
                    "    float power = clamp(s.w, -127.9961, 127.9961);\n"
                    "    float shine = s.x > 0.0 && s.y > 0.0 ? pow(s.y, power) : 0.0;\n"
                    "    return vec4(1.0, max(s.x, 0.0), shine, 1.0);\n"
                    "}\n");
            break;
        case SHD_DST:
            SetPart(instruction, "Distance(" + Source(s[0], ALL) + ", " + Source(s[1], ALL) + ")",
                    "vec4 Distance(vec4 a, vec4 b) { return vec4(1.0, a.y * b.y, a.z, b.w); }\n");
            break;
        case SHD_CND:     // up to 1.3 one component decides for all
            if (m_program.version == SHD_PS_1_4)
                set(choose(" > ", "greaterThan", "0.5"));
            else
                set("(" + Source(s[0], 8) + " > 0.5 ? " + b() + " : " + c() + ")");
            break;
        case SHD_CMP:
            set(choose(" >= ", "greaterThanEqual", "0.0"));
            break;
        default:
            Matrix(instruction);
            break;
        }
    }

    // Assigns those components of a vec4 that the destination takes; the function that makes it is written once.
    void SetPart(const ShdInstruction& instruction, const std::string& value, const std::string& function = "")
    {
        if (m_functions.find(function) == std::string::npos)
            m_functions += function;
        std::string part;
        for (int i = 0; i < 4; ++i)
            if (ShdMaskOf(instruction.destination) >> i & 1)
                part += COMPONENTS[i];
        Assign(instruction, value + "." + part, false, false);
    }

    void Matrix(const ShdInstruction& instruction)
    {
        const ShdOpcode opcode = instruction.info->opcode;
        const DWORD columns = opcode == SHD_M4X4 || opcode == SHD_M4X3 ? ALL : 7;
        const DWORD mask = ShdMaskOf(instruction.destination) & ((1u << instruction.info->matrixRows) - 1);
        if (!mask)
            return;
        std::string rows;
        for (int row = 0; row < instruction.info->matrixRows; ++row)
            if (mask >> row & 1)
                rows += (rows.empty() ? "" : ", ") + ("dot(" + Source(instruction.sources[0], columns) + ", " +
                                                      Source(instruction.sources[1], columns, row) + ")");
        ShdInstruction rowsOnly = instruction;
        rowsOnly.destination = (instruction.destination & ~SHD_MASK_XYZW) | mask << 16;
        const int count = std::popcount(mask);
        Assign(rowsOnly, count == 1 ? rows : VectorType(count) + "(" + rows + ")", false, false);
    }

    // --- The texture part of pixel shaders. Stage n samples texture n and holds the result in t<n>; its coordinates
    // are texcoord<n>, whatever t<n> holds.

    std::string Sample(DWORD stage, const std::string& coordinates, int components)
    {
        m_samplers |= 1u << stage;
        std::string at = coordinates;
        if (m_setup.cubes >> stage & 1)
            at = components == 3 ? at : components == 2 ? "vec3(" + at + ", 0.0)" : "(" + at + ").xyz";
        else if (components > 2)
            at = "(" + at + ").xy";
        return Format("texture(sampler%u, %s)", stage, at.c_str());
    }

    std::string Coordinates(DWORD stage)
    {
        const bool divide = (m_setup.projected & ~m_setup.cubes) >> stage & 1;
        return divide ? Format("(texcoord%u.xy / texcoord%u.w)", stage, stage) : Format("texcoord%u.xy", stage);
    }

    // The pixel goes at the end only: until then its neighbours need its coordinates to choose their levels.
    void Kill(const std::string& coordinates)
    {
        m_kills = true;
        m_code += "    killed = killed || any(lessThan(" + coordinates + ".xyz, vec3(0.0)));\n";
    }

    // From 1.4 on coordinates are a source, and the result goes to a temporary.
    void LookUp(const ShdInstruction& instruction)
    {
        const DWORD source = instruction.sources[0], modifier = ShdModifierOf(source);
        if (instruction.info->opcode == SHD_TEXKILL)
        {
            Kill(Register(instruction.destination));
            return;
        }
        std::string at = Source(source, 7);
        if (modifier == SHD_SOURCE_BY_Z || modifier == SHD_SOURCE_BY_W)
        {
            const std::string value = Register(source), by = modifier == SHD_SOURCE_BY_Z ? ".z" : ".w";
            at = "vec3(" + value + ".xy / " + value + by + ", 0.0)";
        }
        if (instruction.info->opcode == SHD_TEXCOORD)
        {
            SetPart(instruction, "vec4(" + at + ", 0.0)");
            return;
        }

        const bool named = m_program.version == SHD_PS_2_0;
        const DWORD stage = ShdNumberOf(named ? instruction.sources[1] : instruction.destination);
        if (instruction.info->control == SHD_PROJECT)
            at = "(" + at + " / " + Source(source, 8) + ")";
        std::string texel = Sample(stage, at, 3);
        if (instruction.info->control == SHD_BIAS)
            texel.insert(texel.size() - 1, ", " + Source(source, 8));
        SetPart(instruction, texel);
    }

    void Texture(const ShdInstruction& instruction)
    {
        const DWORD stage = ShdNumberOf(instruction.destination);
        const DWORD source = instruction.sources[0];
        const auto set = [&](const std::string& value)
        {
            m_textures |= 1u << stage;
            m_code += Format("    t%u = ", stage) + value + ";\n";
        };
        const auto row = [&] { return Format("dot(texcoord%u.xyz, ", stage) + Source(source, 7) + ")"; };
        const auto pad = [&](DWORD before)
        {
            m_pads |= 1u << (stage - before);
            return Format("pad%u", stage - before);
        };

        switch (instruction.info->opcode)
        {
        case SHD_TEX:
            set(m_setup.cubes >> stage & 1 ? Sample(stage, Format("texcoord%u.xyz", stage), 3)
                                           : Sample(stage, Coordinates(stage), 2));
            break;
        case SHD_TEXCOORD:
            set(Format("vec4(clamp(texcoord%u.xyz, 0.0, 1.0), 1.0)", stage));
            break;
        case SHD_TEXKILL:
            Kill(Format("texcoord%u", stage));
            break;
        case SHD_TEXBEM:
        case SHD_TEXBEML:
        {
            const std::string offset = Source(source, 3);
            const std::string matrix = Format("device[%u]", GFX_BUMP_MATRICES + stage);
            std::string value = Sample(stage,
                                       Coordinates(stage) + " + " + matrix + ".xy * (" + offset + ").x + " + matrix +
                                           ".zw * (" + offset + ").y",
                                       2);
            if (instruction.info->opcode == SHD_TEXBEML)
            {
                const std::string luminance = Format("device[%u]", GFX_BUMP_LUMINANCE + stage);
                value += " * vec4(vec3(clamp(" + Source(source, 4) + " * " + luminance + ".x + " + luminance +
                         ".y, 0.0, 1.0)), 1.0)";
            }
            set(value);
            break;
        }
        case SHD_TEXREG2AR:
            set(Sample(stage, "(" + Source(source, ALL) + ").wx", 2));
            break;
        case SHD_TEXREG2GB:
            set(Sample(stage, "(" + Source(source, ALL) + ").yz", 2));
            break;
        case SHD_TEXREG2RGB:
            set(Sample(stage, Source(source, 7), 3));
            break;
        case SHD_TEXDP3TEX:
            set(Sample(stage, "vec2(" + row() + ", 0.0)", 2));
            break;
        case SHD_TEXDP3:
            set("vec4(" + row() + ")");
            break;
        case SHD_TEXM3X2PAD:
        case SHD_TEXM3X3PAD:
            m_pads |= 1u << stage;
            m_code += Format("    pad%u = ", stage) + row() + ";\n";
            break;
        case SHD_TEXM3X2TEX:
            set(Sample(stage, "vec2(" + pad(1) + ", " + row() + ")", 2));
            break;
        case SHD_TEXM3X3:
            set("vec4(" + pad(2) + ", " + pad(1) + ", " + row() + ", 1.0)");
            break;
        case SHD_TEXM3X3TEX:
            set(Sample(stage, "vec3(" + pad(2) + ", " + pad(1) + ", " + row() + ")", 3));
            break;
        default:     // reflections of the eye vector: a constant, or what the three coordinate sets hold last
        {
            const std::string eye =
                instruction.info->opcode == SHD_TEXM3X3SPEC
                    ? Source(instruction.sources[1], 7)
                    : Format("vec3(texcoord%u.w, texcoord%u.w, texcoord%u.w)", stage - 2, stage - 1, stage);
            const std::string normal = "vec3(" + pad(2) + ", " + pad(1) + ", " + row() + ")";
            const std::string function =
                "vec3 Mirror(vec3 n, vec3 e) { return 2.0 * dot(n, e) / dot(n, n) * n - e; }\n";
            if (m_functions.find(function) == std::string::npos)
                m_functions += function;
            set(Sample(stage, "Mirror(" + normal + ", " + eye + ")", 3));
            break;
        }
        }
    }

    // --- Whole shaders

    ShdGlsl Vertex()
    {
        std::string text = GFX_VERTEX_BEGIN;
        for (DWORD i = 0; i < SHD_MAX_INPUTS; ++i)
            if (m_inputs >> i & 1)
                text += Format("layout(location = %u) in vec4 v%u;\n", i, i);
        if (m_constants)
            text += Format("uniform vec4 vertexConstants[%u];\n", m_constants);
        text +=
            m_registers + (m_findsOwn ? Indexed() : "") + m_functions + "void main()\n{\n    ivec4 a0 = ivec4(0);\n";
        text += "    vec4 oPos = vec4(0.0, 0.0, 0.0, 1.0), oFog = vec4(1.0), oD0 = vec4(1.0), oD1 = vec4(0.0);\n";
        text += "    vec4 none = vec4(0.0, 0.0, 0.0, 1.0);\n"
                "    vec4 oT0 = none, oT1 = none, oT2 = none, oT3 = none, oT4 = none, oT5 = none, oT6 = none, oT7 = "
                "none;\n";
        m_glsl.text = text + Temps() + m_code + GFX_VERTEX_END;
        std::erase_if(m_glsl.inputs, [&](const ShdVertexInput& in) { return !(m_inputs >> in.location & 1); });
        return std::move(m_glsl);
    }

    ShdGlsl Pixel()
    {
        std::string text = GFX_PIXEL_BEGIN;
        if (m_constants)
            text += Format("uniform vec4 pixelConstants[%u];\n", m_constants);
        for (DWORD i = 0; i < SHD_MAX_SAMPLERS; ++i)
            if (m_samplers >> i & 1)
                text += Format("uniform %s sampler%u;\n", m_setup.cubes >> i & 1 ? "samplerCube" : "sampler2D", i);
        text += m_registers + m_functions + "void main()\n{\n";
        if (m_inputs & 1)
            text += "    vec4 v0 = diffuse;\n";
        if (m_inputs & 2)
            text += "    vec4 v1 = specular;\n";
        for (DWORD i = 0; i < SHD_MAX_PIXEL_CONSTANTS; ++i)
            if (m_pixelConstants >> i & 1)
                text +=
                    Format(m_program.version == SHD_PS_2_0 ? "    vec4 c%u = pixelConstants[%u];\n"
                                                           : "    vec4 c%u = clamp(pixelConstants[%u], -1.0, 1.0);\n",
                           i, i);
        for (DWORD i = 0; i < 4; ++i)
        {
            if (m_textures >> i & 1)
                text += Format("    vec4 t%u = vec4(0.0);\n", i);
            if (m_pads >> i & 1)
                text += Format("    float pad%u = 0.0;\n", i);
        }
        const bool named = m_program.version == SHD_PS_2_0;
        text += named ? "    vec4 oC0 = vec4(0.0);\n" : "";
        text += m_kills ? "    bool killed = false;\n" : "";
        m_code += m_kills ? "    if (killed)\n        discard;\n" : "";
        m_temps |= named ? 0 : 1;     // r0 is the colour
        m_glsl.text = text + Temps() + m_code + "    vec4 color = " + (named ? "oC0" : "r0") + ";\n" +
                      GfxPixelEnd(m_setup.alphaTest);
        return std::move(m_glsl);
    }

    std::string Temps() const
    {
        std::string text;
        for (DWORD i = 0; i < SHD_MAX_TEMPS; ++i)
            if (m_temps >> i & 1)
                text += Format("    vec4 r%u = vec4(0.0);\n", i);
        return text;
    }

    const ShdProgram& m_program;
    const ShdPixelSetup m_setup;
    ShdGlsl m_glsl;
    std::string m_registers, m_functions, m_code;
    std::string m_late;     // what instructions that run together write, once all of them have read
    int m_held = 0;
    std::array<bool, SHD_MAX_VERTEX_CONSTANTS> m_definedAt{};
    bool m_findsOwn = false;     // by an index
    bool m_kills = false;
    DWORD m_constants = 0;     // registers that the uniform array holds
    DWORD m_temps = 0, m_inputs = 0, m_textures = 0, m_pads = 0, m_samplers = 0, m_pixelConstants = 0;
};
}

const char* const GFX_VERTEX_BEGIN = R"(
invariant gl_Position;
uniform vec4 device[32];
out vec4 diffuse, specular, texcoord0, texcoord1, texcoord2, texcoord3, texcoord4, texcoord5, texcoord6, texcoord7;
out float fog;
#ifdef CLIP_PLANES
out float gl_ClipDistance[6];
#endif
)";

// Direct3D puts pixel centres at whole numbers and its first row on top; targets are stored that way.
const char* const GFX_VERTEX_END = R"(
    gl_Position = vec4(oPos.x + oPos.w * device[0].x, oPos.w * device[0].y - oPos.y, oPos.zw);
#ifdef CLIP_PLANES
    for (int i = 0; i < 6; ++i)
        gl_ClipDistance[i] = dot(oPos, device[1 + i]);
#endif
    diffuse = clamp(oD0, 0.0, 1.0);
    specular = clamp(oD1, 0.0, 1.0);
    fog = clamp(oFog.x, 0.0, 1.0);
    texcoord0 = oT0;
    texcoord1 = oT1;
    texcoord2 = oT2;
    texcoord3 = oT3;
    texcoord4 = oT4;
    texcoord5 = oT5;
    texcoord6 = oT6;
    texcoord7 = oT7;
}
)";

const char* const GFX_PIXEL_BEGIN = R"(
uniform vec4 device[32];
in vec4 diffuse, specular, texcoord0, texcoord1, texcoord2, texcoord3, texcoord4, texcoord5, texcoord6, texcoord7;
in float fog;
out vec4 result;
)";

std::string GfxPixelEnd(bool alphaTest)
{
    std::string text = "    color = clamp(color, 0.0, 1.0);\n";
    if (alphaTest)
        text += Format("    float alpha = floor(color.a * 255.0 + 0.5);\n"
                       "    vec4 range = device[%u];\n"
                       "    if ((alpha >= range.x && alpha <= range.y) == (range.z != 0.0))\n"
                       "        discard;\n",
                       GFX_ALPHA_RANGE);
    text += Format("    vec4 haze = device[%u];\n"
                   "    result = vec4(mix(haze.rgb, color.rgb, max(fog, haze.a)), color.a);\n"
                   "}\n",
                   GFX_FOG_COLOR);
    return text;
}

static_assert(GFX_DEVICE_CONSTANTS <= 32 && GFX_HALF_PIXEL == 0 && GFX_CLIP_PLANES == 1);

ShdGlsl ShdToGlsl(const ShdProgram& program, const ShdPixelSetup& setup)
{
    return Writer(program, setup).Run();
}
