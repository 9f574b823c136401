// Runs shader code on the processor, one instruction after the other: what a card must give, to compare with.
#pragma once

#include "Graphics/Shader/ShaderCode.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>

template <typename T>
using Vec = std::array<T, 4>;

// In float it runs as a card does. In double it tells which results hang on rounding and can't be compared.
template <typename T>
struct ShaderMachine
{
    std::array<Vec<T>, SHD_MAX_TEMPS> r{};
    std::array<Vec<T>, SHD_MAX_INPUTS> v{};
    std::array<Vec<T>, SHD_MAX_VERTEX_CONSTANTS> c{};

    // Vertex shaders write these.
    Vec<T> position{0, 0, 0, 1}, fog{1, 1, 1, 1};
    std::array<Vec<T>, 2> colors{Vec<T>{1, 1, 1, 1}, Vec<T>{}};
    std::array<Vec<T>, SHD_MAX_TEXCOORDS> texcoords;

    // Pixel shaders start with coordinates and sample textures.
    std::array<Vec<T>, 4> t{};
    std::array<Vec<T>, 4> bump{};
    std::function<Vec<T>(int stage, Vec<T> at)> sample;
    bool killed = false;
    Vec<T> result{};     // of version 2.0; before, r0 is the colour

    ShaderMachine() { texcoords.fill({0, 0, 0, 1}); }

    void Run(const ShdProgram& program)
    {
        m_version = program.version;
        m_pixel = program.Pixel();
        for (const ShdInstruction& in : program.instructions)
            if (in.info->form == ShdForm::DEFINE)
                for (int i = 0; i < 4; ++i)
                    c[ShdNumberOf(in.destination)][i] = static_cast<T>(in.values[i]);
        for (size_t i = 0; i < program.instructions.size(); ++i)
        {
            const ShdInstruction& in = program.instructions[i];
            const bool paired = i + 1 < program.instructions.size() && program.instructions[i + 1].coissue;
            if (in.info->form == ShdForm::TEXTURE)
                m_version < SHD_PS_1_4 ? Texture(in) : LookUp(in);
            if (in.info->form != ShdForm::PLAIN || !in.info->destinations)
                continue;
            const Vec<T> first = Result(in);
            if (paired)
            {
                const Vec<T> second = Result(program.instructions[++i]);
                Write(in.destination, first);
                Write(program.instructions[i].destination, second);
            }
            else
                Write(in.destination, first);
        }
    }

private:
    static constexpr T LARGEST = static_cast<T>(3.402823466e38f);

    Vec<T>& Target(uint32_t token)
    {
        const uint32_t number = ShdNumberOf(token);
        switch (ShdTypeOf(token))
        {
        case SHD_REG_RASTER:
            return number == SHD_RASTER_FOG ? fog : position;
        case SHD_REG_COLOR:
            return colors[number];
        case SHD_REG_TEXCOORD:
            return texcoords[number];
        case SHD_REG_TEXTURE:
            return m_version < SHD_PS_1_4 ? t[number] : texcoords[number];
        case SHD_REG_RESULT:
            return result;
        default:
            return r[number];
        }
    }

    Vec<T> Read(uint32_t token, uint32_t row = 0) const
    {
        int number = static_cast<int>(ShdNumberOf(token) + row);
        if (token & SHD_RELATIVE)
            number =
                std::clamp(number + m_address[ShdIndexOf(token)], 0, static_cast<int>(SHD_MAX_VERTEX_CONSTANTS) - 1);
        const ShdRegisterType type = ShdTypeOf(token);
        const Vec<T>& from = type == SHD_REG_TEMP     ? r[number]
                             : type == SHD_REG_INPUT  ? v[number]
                             : type == SHD_REG_CONST  ? c[number]
                             : m_version < SHD_PS_1_4 ? t[number]
                                                      : texcoords[number];
        Vec<T> out;
        for (int i = 0; i < 4; ++i)
        {
            T x = from[ShdComponentOf(token, i)];
            if (m_pixel && m_version < SHD_PS_2_0 && type == SHD_REG_CONST)
                x = std::clamp(x, T(-1), T(1));
            switch (ShdModifierOf(token))
            {
            case SHD_SOURCE_NEGATE:
                x = -x;
                break;
            case SHD_SOURCE_BIAS:
                x = x - T(0.5);
                break;
            case SHD_SOURCE_BIAS_NEGATE:
                x = T(0.5) - x;
                break;
            case SHD_SOURCE_SIGN:
                x = 2 * x - 1;
                break;
            case SHD_SOURCE_SIGN_NEGATE:
                x = 1 - 2 * x;
                break;
            case SHD_SOURCE_INVERT:
                x = 1 - x;
                break;
            case SHD_SOURCE_DOUBLE:
                x = 2 * x;
                break;
            case SHD_SOURCE_DOUBLE_NEGATE:
                x = -2 * x;
                break;
            case SHD_SOURCE_BY_Z:
                x = x / from[2];
                break;
            case SHD_SOURCE_BY_W:
                x = x / from[3];
                break;
            default:
                break;
            }
            out[i] = x;
        }
        return out;
    }

    static T Dot(const Vec<T>& a, const Vec<T>& b, int count)
    {
        T sum = 0;
        for (int i = 0; i < count; ++i)
            sum += a[i] * b[i];
        return sum;
    }

    static Vec<T> All(T x) { return {x, x, x, x}; }

    Vec<T> Result(const ShdInstruction& in)
    {
        const Vec<T> a = Read(in.sources[0]);
        const Vec<T> b = in.info->sources > 1 && !in.info->matrixRows ? Read(in.sources[1]) : Vec<T>{};
        const Vec<T> d = in.info->sources > 2 ? Read(in.sources[2]) : Vec<T>{};
        Vec<T> out{};
        const auto each = [&](auto&& f)
        {
            for (int i = 0; i < 4; ++i)
                out[i] = f(i);
            return out;
        };
        switch (in.info->opcode)
        {
        case SHD_MOV:
            return a;
        case SHD_ADD:
            return each([&](int i) { return a[i] + b[i]; });
        case SHD_SUB:
            return each([&](int i) { return a[i] - b[i]; });
        case SHD_MUL:
            return each([&](int i) { return a[i] * b[i]; });
        case SHD_MAD:
            return each([&](int i) { return a[i] * b[i] + d[i]; });
        case SHD_LRP:
            return each([&](int i) { return a[i] * (b[i] - d[i]) + d[i]; });
        case SHD_MIN:
            return each([&](int i) { return std::min(a[i], b[i]); });
        case SHD_MAX:
            return each([&](int i) { return std::max(a[i], b[i]); });
        case SHD_SLT:
            return each([&](int i) { return T(a[i] < b[i]); });
        case SHD_SGE:
            return each([&](int i) { return T(a[i] >= b[i]); });
        case SHD_FRC:
            return each([&](int i) { return a[i] - std::floor(a[i]); });
        case SHD_CMP:
            return each([&](int i) { return a[i] >= 0 ? b[i] : d[i]; });
        case SHD_CND:
            return each([&](int i) { return a[m_version == SHD_PS_1_4 ? i : 3] > T(0.5) ? b[i] : d[i]; });
        case SHD_DP3:
            return All(Dot(a, b, 3));
        case SHD_DP4:
            return All(Dot(a, b, 4));
        case SHD_RCP:
            return All(a[0] == 0 ? LARGEST : 1 / a[0]);
        case SHD_RSQ:
            return All(a[0] == 0 ? LARGEST : 1 / std::sqrt(std::abs(a[0])));
        case SHD_EXP:
            return All(std::exp2(a[0]));
        case SHD_LOG:
            return All(a[0] == 0 ? -LARGEST : std::log2(std::abs(a[0])));
        case SHD_POW:
            return All(std::pow(std::abs(a[0]), b[0]));
        case SHD_ABS:
            return each([&](int i) { return std::abs(a[i]); });
        case SHD_CRS:
            return {a[1] * b[2] - a[2] * b[1], a[2] * b[0] - a[0] * b[2], a[0] * b[1] - a[1] * b[0], 0};
        case SHD_NRM:
        {
            const T square = Dot(a, a, 3), scale = square == 0 ? LARGEST : 1 / std::sqrt(square);
            return each([&](int i) { return a[i] * scale; });
        }
        case SHD_SINCOS:
            return {std::cos(a[0]), std::sin(a[0]), 0, 0};
        case SHD_DP2ADD:
            return All(Dot(a, b, 2) + d[0]);
        case SHD_MOVA:
            return each([&](int i) { return std::floor(a[i] + T(0.5)); });
        case SHD_EXPP:
            if (m_version == SHD_VS_2_0)
                return All(std::exp2(a[0]));
            return {std::exp2(std::floor(a[0])), a[0] - std::floor(a[0]), std::exp2(a[0]), 1};
        case SHD_LOGP:
        {
            if (m_version == SHD_VS_2_0)
                return All(a[0] == 0 ? -LARGEST : std::log2(std::abs(a[0])));
            const T whole = std::floor(std::log2(std::abs(a[0])));
            return a[0] == 0 ? Vec<T>{-LARGEST, 1, -LARGEST, 1}
                             : Vec<T>{whole, std::abs(a[0]) / std::exp2(whole), std::log2(std::abs(a[0])), 1};
        }
        case SHD_LIT:
            return {1, std::max(a[0], T(0)),
                    a[0] > 0 && a[1] > 0 ? std::pow(a[1], std::clamp(a[3], T(-127.9961), T(127.9961))) : T(0), 1};
        case SHD_DST:
            return {1, a[1] * b[1], a[2], b[3]};
        default:     // matrices
        {
            const int count = in.info->opcode == SHD_M4X4 || in.info->opcode == SHD_M4X3 ? 4 : 3;
            out = Target(in.destination);
            for (int row = 0; row < in.info->matrixRows; ++row)
                out[row] = Dot(a, Read(in.sources[1], static_cast<uint32_t>(row)), count);
            return out;
        }
        }
    }

    void Write(uint32_t token, Vec<T> value)
    {
        if (!m_pixel && ShdTypeOf(token) == SHD_REG_ADDRESS)
        {
            for (int i = 0; i < 4; ++i)
                if (ShdMaskOf(token) >> i & 1)
                    m_address[i] = static_cast<int>(std::floor(value[i]));
            return;
        }
        for (int i = 0; i < 4; ++i)
        {
            if (!(ShdMaskOf(token) >> i & 1))
                continue;
            T x = std::ldexp(value[i], ShdScaleOf(token));
            if (token & SHD_SATURATE)
                x = std::clamp(x, T(0), T(1));
            Target(token)[i] = x;
        }
    }

    void LookUp(const ShdInstruction& in)
    {
        if (in.info->opcode == SHD_TEXKILL)
        {
            const Vec<T>& at = Target(in.destination);
            killed |= at[0] < 0 || at[1] < 0 || at[2] < 0;
            return;
        }
        Vec<T> at = Read(in.sources[0]);
        if (in.info->control == SHD_PROJECT)
            at = {at[0] / at[3], at[1] / at[3], at[2] / at[3], 1};
        const uint32_t stage = ShdNumberOf(m_version == SHD_PS_2_0 ? in.sources[1] : in.destination);
        Write(in.destination, in.info->opcode == SHD_TEXCOORD ? at : sample(static_cast<int>(stage), at));
    }

    void Texture(const ShdInstruction& in)
    {
        const int m = static_cast<int>(ShdNumberOf(in.destination));
        const Vec<T> n = in.info->sources ? Read(in.sources[0]) : Vec<T>{};
        const Vec<T>& at = texcoords[m];
        const T row = Dot(at, n, 3);
        const auto before = [&](int back) { return m_rows[m - back]; };
        switch (in.info->opcode)
        {
        case SHD_TEX:
            t[m] = sample(m, at);
            break;
        case SHD_TEXCOORD:
            for (int i = 0; i < 3; ++i)
                t[m][i] = std::clamp(at[i], T(0), T(1));
            t[m][3] = 1;
            break;
        case SHD_TEXKILL:
            killed |= at[0] < 0 || at[1] < 0 || at[2] < 0;
            break;
        case SHD_TEXBEM:
            t[m] = sample(m, {at[0] + bump[m][0] * n[0] + bump[m][2] * n[1],
                              at[1] + bump[m][1] * n[0] + bump[m][3] * n[1], 0, 1});
            break;
        case SHD_TEXREG2AR:
            t[m] = sample(m, {n[3], n[0], 0, 1});
            break;
        case SHD_TEXREG2GB:
            t[m] = sample(m, {n[1], n[2], 0, 1});
            break;
        case SHD_TEXREG2RGB:
            t[m] = sample(m, n);
            break;
        case SHD_TEXM3X2PAD:
        case SHD_TEXM3X3PAD:
            m_rows[m] = row;
            break;
        case SHD_TEXM3X2TEX:
            t[m] = sample(m, {before(1), row, 0, 1});
            break;
        case SHD_TEXM3X3:
            t[m] = {before(2), before(1), row, 1};
            break;
        case SHD_TEXM3X3TEX:
            t[m] = sample(m, {before(2), before(1), row, 1});
            break;
        case SHD_TEXDP3TEX:
            t[m] = sample(m, {row, 0, 0, 1});
            break;
        case SHD_TEXDP3:
            t[m] = All(row);
            break;
        default:     // texm3x3spec, texm3x3vspec
        {
            const Vec<T> normal = {before(2), before(1), row, 0};
            const Vec<T> eye = in.info->opcode == SHD_TEXM3X3SPEC
                                   ? Read(in.sources[1])
                                   : Vec<T>{texcoords[m - 2][3], texcoords[m - 1][3], at[3], 0};
            const T scale = 2 * Dot(normal, eye, 3) / Dot(normal, normal, 3);
            t[m] = sample(m, {scale * normal[0] - eye[0], scale * normal[1] - eye[1], scale * normal[2] - eye[2], 1});
            break;
        }
        }
    }

    ShdVersion m_version = SHD_VS_1_1;
    bool m_pixel = false;
    std::array<int, 4> m_address{};
    std::array<T, 4> m_rows{};
};
