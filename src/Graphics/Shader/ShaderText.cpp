#include "Graphics/Shader/ShaderCode.h"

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
    uint32_t value;
};

constexpr NamedValue RESULT_MODIFIERS[] = {
    {"x2", ShdScale(1)},  {"x4", ShdScale(2)},  {"x8", ShdScale(3)},   {"d2", ShdScale(-1)},
    {"d4", ShdScale(-2)}, {"d8", ShdScale(-3)}, {"sat", SHD_SATURATE}, {"pp", SHD_PARTIAL_PRECISION},
};

struct SourceModifier
{
    std::string_view name;
    uint32_t plain;
    uint32_t negated;     // 0: it can't be
};

constexpr SourceModifier SOURCE_MODIFIERS[] = {
    {"", SHD_SOURCE_PLAIN, SHD_SOURCE_NEGATE},
    {"bias", SHD_SOURCE_BIAS, SHD_SOURCE_BIAS_NEGATE},
    {"bx2", SHD_SOURCE_SIGN, SHD_SOURCE_SIGN_NEGATE},
    {"x2", SHD_SOURCE_DOUBLE, SHD_SOURCE_DOUBLE_NEGATE},
    {"dz", SHD_SOURCE_BY_Z, 0},
    {"dw", SHD_SOURCE_BY_W, 0},
};

// What "dcl_" is followed by before a sampler, by the kind of its texture.
constexpr NamedValue SAMPLER_KINDS[] = {{"", 0}, {"2d", 2u << 27}, {"cube", 3u << 27}};

struct RegisterName
{
    std::string_view name;
    ShdRegisterType type;
    bool vertex;
    bool pixel;
};

constexpr RegisterName REGISTERS[] = {
    {"r", SHD_REG_TEMP, true, true},       {"v", SHD_REG_INPUT, true, true},    {"c", SHD_REG_CONST, true, true},
    {"a", SHD_REG_ADDRESS, true, false},   {"t", SHD_REG_TEXTURE, false, true}, {"oD", SHD_REG_COLOR, true, false},
    {"oT", SHD_REG_TEXCOORD, true, false}, {"oC", SHD_REG_RESULT, false, true}, {"s", SHD_REG_SAMPLER, false, true},
};

constexpr std::string_view LETTERS = "xyzw";
constexpr std::string_view COLOR_LETTERS = "rgba";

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

std::optional<uint32_t> Component(char letter)
{
    for (const std::string_view letters : {LETTERS, COLOR_LETTERS})
        if (const size_t at = letters.find(letter); at != std::string_view::npos)
            return static_cast<uint32_t>(at);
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
        const auto major = text.size() == 6 ? Number<uint32_t>(text.substr(3, 1)) : std::nullopt;
        const auto minor = text.size() == 6 ? Number<uint32_t>(text.substr(5, 1)) : std::nullopt;
        if (!major || !minor || (!text.starts_with("ps") && !text.starts_with("vs")))
            return Fail("expected a version such as vs_1_1");
        m_tokens = {(text.starts_with("ps") ? 0xFFFF0000 : 0xFFFE0000) | *major << 8 | *minor, SHD_END};
        const ShdProgram empty = ShdParse(m_tokens);
        m_tokens.pop_back();
        m_version = empty.version;
        m_pixel = empty.Pixel();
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
        const ShdOpcodeInfo* info = ShdFindOpcode(name, m_version);
        if (!info)
            return Fail("unknown instruction " + std::string(name));

        m_lines.push_back(m_line);
        const size_t start = m_tokens.size();
        m_tokens.push_back(info->opcode | static_cast<uint32_t>(info->control) << 16 | (coissue ? SHD_COISSUE : 0));
        if (!Operands(*info, modifiers, text))
            return false;
        if (m_version & SHD_VERSIONS_2)
            m_tokens[start] |= static_cast<uint32_t>(m_tokens.size() - start - 1) << 24;
        return true;
    }

    bool Operands(const ShdOpcodeInfo& info, std::string_view modifiers, std::string_view text)
    {
        if (info.form == ShdForm::DECLARE)
            return Usage(modifiers) && Destination(text, 0);

        uint32_t result = 0;
        while (!modifiers.empty())
        {
            const std::string_view modifier = Cut(modifiers, '_');
            const auto known = std::ranges::find(RESULT_MODIFIERS, modifier, &NamedValue::name);
            if (known == std::end(RESULT_MODIFIERS))
                return Fail("unknown modifier _" + std::string(modifier));
            result |= known->value;
        }
        if (info.destinations && !Destination(Cut(text, ','), result))
            return false;
        for (int i = 0; i < info.sources; ++i)
            if (!Source(Cut(text, ',')))
                return false;
        for (int i = 0; info.form == ShdForm::DEFINE && i < 4; ++i)
        {
            const auto value = Number<float>(Cut(text, ','));
            if (!value)
                return Fail("expected four numbers");
            m_tokens.push_back(std::bit_cast<uint32_t>(*value));
        }
        return text.empty() || Fail("too many operands");
    }

    bool Usage(std::string_view text)
    {
        const auto kind = std::ranges::find(SAMPLER_KINDS, text, &NamedValue::name);
        if (m_pixel && kind != std::end(SAMPLER_KINDS))
        {
            m_tokens.push_back(SHD_PARAMETER | kind->value);
            return true;
        }
        const size_t digits = std::min(text.find_first_of("0123456789"), text.size());
        const auto usage = std::ranges::find(USAGES, text.substr(0, digits));
        const auto index = digits == text.size() ? 0 : Number<uint32_t>(text.substr(digits));
        if (usage == std::end(USAGES) || !index || *index > 15)
            return Fail("unknown usage " + std::string(text));
        m_tokens.push_back(ShdUsage(static_cast<uint32_t>(usage - USAGES), *index));
        return true;
    }

    bool Destination(std::string_view text, uint32_t modifiers)
    {
        std::string_view mask = Trim(text);
        const auto token = Register(Cut(mask, '.'));
        if (!token)
            return false;
        uint32_t bits = 0;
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

        const auto known = std::ranges::find(SOURCE_MODIFIERS, modifier, &SourceModifier::name);
        if (known == std::end(SOURCE_MODIFIERS) || (negate && !known->negated) || (invert && !modifier.empty()))
            return Fail("unknown modifier _" + std::string(modifier));
        const uint32_t bits = invert ? uint32_t{SHD_SOURCE_INVERT} : negate ? known->negated : known->plain;

        const auto token = Register(name);
        if (!token)
            return false;
        uint32_t order = SHD_SWIZZLE_NONE;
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
        m_tokens.push_back((*token & ~(3u << SHD_INDEX_SHIFT)) | order | bits);
        if ((*token & SHD_RELATIVE) && (m_version & SHD_VERSIONS_2))
            m_tokens.push_back(ShdSource(SHD_REG_ADDRESS, 0, ShdIndexOf(*token) * SHD_SWIZZLE_Y));
        return true;
    }

    std::optional<uint32_t> Register(std::string_view name)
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
            const auto number = Number<uint32_t>(name.substr(known.name.size()));
            if (number && *number < 0x800)
                return ShdRegister(known.type, *number);
        }
        Fail("unknown register " + std::string(name));
        return std::nullopt;
    }

    // The inside of c[...]: a0.x, a number, or their sum in either order.
    std::optional<uint32_t> Relative(std::string_view text)
    {
        uint32_t number = 0, relative = 0;
        while (!text.empty())
        {
            const std::string_view term = Trim(Cut(text, '+'));
            const auto value = Number<uint32_t>(term);
            const auto component = term.starts_with("a0.") && term.size() == 4 ? Component(term[3]) : std::nullopt;
            if (!value && (!component || (*component > 0 && m_version == SHD_VS_1_1)))
            {
                Fail("unknown index " + std::string(term));
                return std::nullopt;
            }
            number += value.value_or(0);
            relative |= component ? SHD_RELATIVE | *component << SHD_INDEX_SHIFT : 0;
        }
        return ShdRegister(SHD_REG_CONST, std::min(number, 0x7FFu)) | relative;
    }

    bool Fail(std::string error)
    {
        m_error = std::move(error);
        return false;
    }

    ShdVersion m_version = SHD_VS_1_1;
    bool m_pixel = false;
    int m_line = 0;
    std::string m_error;
    std::vector<uint32_t> m_tokens;
    std::vector<int> m_lines;     // of each instruction
};

class Disassembler
{
public:
    explicit Disassembler(const ShdProgram& program) : m_program(program) {}

    std::string Run()
    {
        const uint32_t version = ShdVersionToken(m_program.version);
        m_text = m_program.Pixel() ? "ps_" : "vs_";
        m_text += std::to_string(version >> 8 & 0xFF) + "_" + std::to_string(version & 0xFF) + "\n";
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
        if (info.form == ShdForm::DECLARE && m_program.Pixel())
        {
            const auto kind = std::ranges::find(SAMPLER_KINDS, instruction.usage & 0x78000000, &NamedValue::value);
            if (kind != std::end(SAMPLER_KINDS) && kind->value)
                (m_text += "_") += kind->name;
        }
        else if (info.form == ShdForm::DECLARE)
        {
            m_text += "_";
            m_text += USAGES[instruction.usage & 0x1F];
            if (const uint32_t index = instruction.usage >> 16 & 0xF)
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

    void Destination(uint32_t token)
    {
        for (const NamedValue& modifier : RESULT_MODIFIERS)
            if (modifier.value & 0x0F000000 ? (token & 0x0F000000) == modifier.value : token & modifier.value)
                (m_text += "_") += modifier.name;
        m_text += " " + Register(token);
        if (ShdMaskOf(token) == 0xF)
            return;
        m_text += ".";
        for (int i = 0; i < 4; ++i)
            if (ShdMaskOf(token) >> i & 1)
                m_text += LETTERS[i];
    }

    void Source(uint32_t token)
    {
        const uint32_t bits = ShdModifierOf(token);
        const auto modifier = std::ranges::find_if(SOURCE_MODIFIERS, [&](const SourceModifier& m)
                                                   { return m.plain == bits || (m.negated && m.negated == bits); });
        const bool inverted = modifier == std::end(SOURCE_MODIFIERS);
        m_text += inverted ? ", 1-" : modifier->plain == bits ? ", " : ", -";
        m_text += Register(token);
        if (!inverted && !modifier->name.empty())
            (m_text += "_") += modifier->name;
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

    std::string Register(uint32_t token) const
    {
        const std::string number = std::to_string(ShdNumberOf(token));
        if (token & SHD_RELATIVE && ShdTypeOf(token) == SHD_REG_CONST)
            return std::string("c[a0.") + LETTERS[ShdIndexOf(token)] + " + " + number + "]";
        if (ShdTypeOf(token) == SHD_REG_RASTER)
            return ShdNumberOf(token) == SHD_RASTER_FOG ? "oFog" : "oPos";
        for (const RegisterName& known : REGISTERS)
            if (known.type == ShdTypeOf(token) && (m_program.Pixel() ? known.pixel : known.vertex))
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

std::string ShdDisassemble(std::span<const uint32_t> tokens)
{
    const ShdProgram program = ShdParse(tokens);
    return Disassembler(program).Run();
}
