#include "Win/Direct3D/ShaderCode.h"

#include <algorithm>
#include <bit>
#include <charconv>
#include <cstring>
#include <optional>

namespace
{
// By D3DDECLUSAGE
constexpr std::string_view USAGES[] = {"position", "blendweight", "blendindices", "normal",     "psize",
                                       "texcoord", "tangent",     "binormal",     "tessfactor", "positiont",
                                       "color",    "fog",         "depth",        "sample"};

struct NamedValue
{
    std::string_view name;
    DWORD value;
};

constexpr NamedValue RESULT_MODIFIERS[] = {
    {"x2", ShdScale(1)},  {"x4", ShdScale(2)},  {"x8", ShdScale(3)},   {"d2", ShdScale(-1)},
    {"d4", ShdScale(-2)}, {"d8", ShdScale(-3)}, {"sat", SHD_SATURATE},
};

struct RegisterName
{
    std::string_view name;
    ShdRegisterType type;
    bool vertex;
    bool pixel;
};

constexpr RegisterName REGISTERS[] = {
    {"r", SHD_REG_TEMP, true, true},       {"v", SHD_REG_INPUT, true, true},    {"c", SHD_REG_CONST, true, true},
    {"a", SHD_REG_ADDRESS, true, false},   {"t", SHD_REG_TEXTURE, false, true}, {"oD", SHD_REG_COLOUR, true, false},
    {"oT", SHD_REG_TEXCOORD, true, false},
};

constexpr std::string_view LETTERS = "xyzw";
constexpr std::string_view COLOUR_LETTERS = "rgba";

std::string_view Trim(std::string_view text)
{
    const size_t first = text.find_first_not_of(" \t\r");
    return first == std::string_view::npos ? std::string_view()
                                           : text.substr(first, text.find_last_not_of(" \t\r") - first + 1);
}

// Cuts the text at the separator and answers what stood before it; all of it when there is none.
std::string_view Cut(std::string_view& text, char separator)
{
    const size_t at = text.find(separator);
    const std::string_view before = text.substr(0, at);
    text = at == std::string_view::npos ? std::string_view() : text.substr(at + 1);
    return before;
}

template <typename T>
std::optional<T> Number(std::string_view text)
{
    text = Trim(text);
    T value{};
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
    if (error != std::errc() || end != text.data() + text.size() || text.empty())
        return std::nullopt;
    return value;
}

std::optional<DWORD> Component(char letter)
{
    for (const std::string_view letters : {LETTERS, COLOUR_LETTERS})
        if (const size_t at = letters.find(letter); at != std::string_view::npos)
            return static_cast<DWORD>(at);
    return std::nullopt;
}

class Assembler
{
public:
    ShdAssembly Run(std::string_view text)
    {
        for (int line = 1; !text.empty(); ++line)
        {
            std::string_view rest = Cut(text, '\n');
            rest = rest.substr(0, std::min(rest.find(';'), rest.find("//")));
            rest = Trim(rest);
            if (rest.empty())
                continue;
            m_line = line;
            if (!(m_tokens.empty() ? Version(rest) : Instruction(rest)))
                return {{}, "line " + std::to_string(line) + ": " + m_error};
        }
        if (m_tokens.empty())
            return {{}, "line 1: no version"};
        m_tokens.push_back(SHD_END);

        // What each version allows is known in one place: the decoder.
        const ShdProgram program = ShdParse(m_tokens);
        if (!program)
        {
            const size_t at = std::min(program.instructions.size(), m_lines.size() - 1);
            return {{}, "line " + std::to_string(m_lines[at]) + ": " + program.error};
        }
        return {std::move(m_tokens), {}};
    }

private:
    bool Version(std::string_view text)
    {
        const auto major = text.size() == 6 ? Number<DWORD>(text.substr(3, 1)) : std::nullopt;
        const auto minor = text.size() == 6 ? Number<DWORD>(text.substr(5, 1)) : std::nullopt;
        m_pixel = text.starts_with("ps");
        if (!major || !minor || (!m_pixel && !text.starts_with("vs")))
            return Fail("expected a version such as vs_1_1");
        m_tokens = {(m_pixel ? 0xFFFF0000 : 0xFFFE0000) | *major << 8 | *minor, SHD_END};
        const ShdProgram empty = ShdParse(m_tokens);
        m_tokens.pop_back();
        return empty ? true : Fail(empty.error);
    }

    bool Instruction(std::string_view text)
    {
        const bool coissue = text.front() == '+';
        if (coissue)
            text = Trim(text.substr(1));
        const size_t space = std::min(text.find_first_of(" \t"), text.size());
        std::string_view modifiers = text.substr(0, space);
        text = Trim(text.substr(space));
        const std::string_view name = Cut(modifiers, '_');
        const ShdOpcodeInfo* info = ShdFindOpcode(name);
        if (!info)
            return Fail("unknown instruction " + std::string(name));

        m_lines.push_back(m_line);
        m_tokens.push_back(info->opcode | (coissue ? SHD_COISSUE : 0));
        if (info->form == ShdForm::DECLARE)
            return Usage(modifiers) && Destination(text, 0);

        DWORD result = 0;
        while (!modifiers.empty())
        {
            const std::string_view modifier = Cut(modifiers, '_');
            const auto known = std::ranges::find(RESULT_MODIFIERS, modifier, &NamedValue::name);
            if (known == std::end(RESULT_MODIFIERS))
                return Fail("unknown modifier _" + std::string(modifier));
            result |= known->value;
        }
        if (info->destinations && !Destination(Cut(text, ','), result))
            return false;
        for (int i = 0; i < info->sources; ++i)
            if (!Source(Cut(text, ',')))
                return false;
        for (int i = 0; info->form == ShdForm::DEFINE && i < 4; ++i)
        {
            const auto value = Number<float>(Cut(text, ','));
            if (!value)
                return Fail("expected four numbers");
            m_tokens.push_back(std::bit_cast<DWORD>(*value));
        }
        return text.empty() || Fail("too many operands");
    }

    bool Usage(std::string_view text)
    {
        const size_t digits = std::min(text.find_first_of("0123456789"), text.size());
        const auto usage = std::ranges::find(USAGES, text.substr(0, digits));
        const auto index = digits == text.size() ? 0 : Number<DWORD>(text.substr(digits));
        if (usage == std::end(USAGES) || !index || *index > 15)
            return Fail("unknown usage " + std::string(text));
        m_tokens.push_back(ShdUsage(static_cast<DWORD>(usage - USAGES), *index));
        return true;
    }

    bool Destination(std::string_view text, DWORD modifiers)
    {
        std::string_view mask = Trim(text);
        const auto token = Register(Cut(mask, '.'));
        if (!token)
            return false;
        DWORD bits = 0;
        for (const char letter : mask)
        {
            const auto component = Component(letter);
            if (!component || bits >> *component)
                return Fail("wrong write mask ." + std::string(mask));
            bits |= 1u << *component;
        }
        m_tokens.push_back(*token | modifiers | (bits ? bits << 16 : SHD_MASK_XYZW));
        return true;
    }

    bool Source(std::string_view text)
    {
        text = Trim(text);
        bool negate = false, invert = false;
        if (text.starts_with('-'))
            negate = true;
        else if (text.starts_with('1') && Trim(text.substr(1)).starts_with('-'))
            invert = true;
        if (negate || invert)
            text = Trim(text.substr(text.find('-') + 1));

        // A relative constant holds the only point that isn't followed by a swizzle.
        const size_t bracket = text.find(']');
        const size_t point = text.find('.', bracket == std::string_view::npos ? 0 : bracket);
        const std::string_view letters = point == std::string_view::npos ? std::string_view() : text.substr(point + 1);
        std::string_view modifier = text.substr(0, point);
        const std::string_view name = Cut(modifier, '_');

        DWORD bits = negate ? SHD_SOURCE_NEGATE : invert ? SHD_SOURCE_INVERT : SHD_SOURCE_PLAIN;
        if (modifier == "bias" && !invert)
            bits = negate ? SHD_SOURCE_BIAS_NEGATE : SHD_SOURCE_BIAS;
        else if (modifier == "bx2" && !invert)
            bits = negate ? SHD_SOURCE_SIGN_NEGATE : SHD_SOURCE_SIGN;
        else if (!modifier.empty())
            return Fail("unknown modifier _" + std::string(modifier));

        const auto token = Register(name);
        if (!token)
            return false;
        DWORD order = SHD_SWIZZLE_NONE;
        if (!letters.empty())
        {
            order = 0;
            for (size_t i = 0; i < 4; ++i)
            {
                const auto component = Component(letters[std::min(i, letters.size() - 1)]);
                if (!component || letters.size() > 4)
                    return Fail("wrong swizzle ." + std::string(letters));
                order |= *component << (16 + 2 * i);
            }
        }
        m_tokens.push_back(*token | order | bits);
        return true;
    }

    std::optional<DWORD> Register(std::string_view name)
    {
        name = Trim(name);
        if (name == "oPos" && !m_pixel)
            return ShdRegister(SHD_REG_RASTER, SHD_RASTER_POSITION);
        if (name == "oFog" && !m_pixel)
            return ShdRegister(SHD_REG_RASTER, SHD_RASTER_FOG);
        if (name.starts_with("c[") && name.ends_with("]"))
            return Relative(name.substr(2, name.size() - 3));
        for (const RegisterName& known : REGISTERS)
        {
            if (!name.starts_with(known.name) || !(m_pixel ? known.pixel : known.vertex))
                continue;
            const auto number = Number<DWORD>(name.substr(known.name.size()));
            if (number && *number < 0x800)
                return ShdRegister(known.type, *number);
        }
        Fail("unknown register " + std::string(name));
        return std::nullopt;
    }

    // The inside of c[...]: a0.x, a number, or their sum in either order.
    std::optional<DWORD> Relative(std::string_view text)
    {
        DWORD number = 0;
        bool relative = false;
        while (!text.empty())
        {
            const std::string_view term = Trim(Cut(text, '+'));
            const auto value = Number<DWORD>(term);
            if (!value && term != "a0.x" && term != "a0")
            {
                Fail("unknown index " + std::string(term));
                return std::nullopt;
            }
            relative |= !value;
            number += value.value_or(0);
        }
        return ShdRegister(SHD_REG_CONST, std::min(number, 0x7FFu)) | (relative ? SHD_RELATIVE : 0);
    }

    bool Fail(std::string error)
    {
        m_error = std::move(error);
        return false;
    }

    bool m_pixel = false;
    int m_line = 0;
    std::string m_error;
    std::vector<DWORD> m_tokens;
    std::vector<int> m_lines;     // of each instruction
};

class Disassembler
{
public:
    explicit Disassembler(const ShdProgram& program) : m_program(program) {}

    std::string Run()
    {
        m_text = m_program.pixel ? "ps_" : "vs_";
        m_text += std::to_string(m_program.version >> 8) + "_" + std::to_string(m_program.version & 0xFF) + "\n";
        for (const ShdInstruction& instruction : m_program.instructions)
            Instruction(instruction);
        if (!m_program)
            m_text += "; damaged: " + m_program.error + "\n";
        return std::move(m_text);
    }

private:
    void Instruction(const ShdInstruction& instruction)
    {
        const ShdOpcodeInfo& info = *instruction.info;
        m_text += instruction.coissue ? "+" : "";
        m_text += info.name;
        if (info.form == ShdForm::DECLARE)
        {
            m_text += "_";
            m_text += USAGES[instruction.usage & 0x1F];
            if (const DWORD index = instruction.usage >> 16 & 0xF)
                m_text += std::to_string(index);
        }
        if (info.destinations)
            Destination(instruction.destination);
        for (int i = 0; i < info.sources; ++i)
            Source(instruction.sources[i]);
        if (info.form == ShdForm::DEFINE)
            for (const float value : instruction.values)
            {
                char digits[32];
                m_text += ", ";
                m_text.append(digits, std::to_chars(digits, std::end(digits), value).ptr);
            }
        m_text += "\n";
    }

    void Destination(DWORD token)
    {
        for (const NamedValue& modifier : RESULT_MODIFIERS)
            if (modifier.value == SHD_SATURATE ? token & SHD_SATURATE : (token & 0x0F000000) == modifier.value)
                (m_text += "_") += modifier.name;
        m_text += " " + Register(token);
        if (ShdMaskOf(token) == 0xF)
            return;
        m_text += ".";
        for (int i = 0; i < 4; ++i)
            if (ShdMaskOf(token) >> i & 1)
                m_text += LETTERS[i];
    }

    void Source(DWORD token)
    {
        const DWORD modifier = ShdModifierOf(token);
        const bool negate =
            modifier == SHD_SOURCE_NEGATE || modifier == SHD_SOURCE_BIAS_NEGATE || modifier == SHD_SOURCE_SIGN_NEGATE;
        m_text += negate ? ", -" : modifier == SHD_SOURCE_INVERT ? ", 1-" : ", ";
        m_text += Register(token);
        if (modifier == SHD_SOURCE_BIAS || modifier == SHD_SOURCE_BIAS_NEGATE)
            m_text += "_bias";
        if (modifier == SHD_SOURCE_SIGN || modifier == SHD_SOURCE_SIGN_NEGATE)
            m_text += "_bx2";
        if ((token & 0x00FF0000) != SHD_SWIZZLE_NONE)
        {
            std::string letters;
            for (int i = 0; i < 4; ++i)
                letters += LETTERS[ShdComponentOf(token, i)];
            while (letters.size() > 1 && letters[letters.size() - 1] == letters[letters.size() - 2])
                letters.pop_back();
            m_text += "." + letters;
        }
    }

    std::string Register(DWORD token) const
    {
        const std::string number = std::to_string(ShdNumberOf(token));
        if (token & SHD_RELATIVE && ShdTypeOf(token) == SHD_REG_CONST)
            return "c[a0.x + " + number + "]";
        if (ShdTypeOf(token) == SHD_REG_RASTER)
            return ShdNumberOf(token) == SHD_RASTER_FOG ? "oFog" : "oPos";
        for (const RegisterName& known : REGISTERS)
            if (known.type == ShdTypeOf(token) && (m_program.pixel ? known.pixel : known.vertex))
                return std::string(known.name) + number;
        return "?" + number;
    }

    const ShdProgram& m_program;
    std::string m_text;
};
}

ShdAssembly ShdAssemble(std::string_view text)
{
    return Assembler().Run(text);
}

std::string ShdDisassemble(std::span<const DWORD> tokens)
{
    const ShdProgram program = ShdParse(tokens);
    return Disassembler(program).Run();
}
