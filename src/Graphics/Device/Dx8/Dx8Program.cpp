#include "Graphics/Device/Dx8/Dx8Program.h"

#include "Base/rtl/Log.h"
#include "Graphics/Device/Dx9/Dx9Int.h"
#include "Graphics/Shader/ShaderCode.h"

#include <cstring>
#include <string_view>
#include <vector>

namespace
{
constexpr size_t PIXEL_CONSTANTS = 8;
constexpr DWORD TEMPORARIES = 12;
constexpr DWORD NUMBER = 0x7FF;     // of a register, in a token

constexpr GrVector4 ONES = {1, 1, 1, 1}, HALVES = {0.5f, 0.5f, 0.5f, 0.5f}, USUAL = {0, 0.5f, 1, 2};

struct KnownConstant
{
    std::string_view name;     // of a matrix, whose rows have T and their number behind it
    uint32_t constant;
    uint32_t count = 1;
    const GrVector4* value = nullptr;
};
constexpr KnownConstant KNOWN_CONSTANTS[] = {
    {"grWorldViewProj", DX9_CONST_WORLD_VIEW_PROJ, 4},
    {"grWorld", DX9_CONST_WORLD, 3},
    {"grView", DX9_CONST_VIEW, 3},
    {"grWorldView", DX9_CONST_WORLD_VIEW, 3},
    {"grViewProj", DX9_CONST_VIEW_PROJ, 4},
    {"grTexTrans0", DX9_CONST_TEX_TRANS, 4},
    {"grTexTrans1", DX9_CONST_TEX_TRANS + 1, 4},
    {"grTexTrans2", DX9_CONST_TEX_TRANS + 2, 4},
    {"grTexTrans3", DX9_CONST_TEX_TRANS + 3, 4},
    {"grLightAmbient", DX9_CONST_LIGHT_AMBIENT},
    {"grLightDir0", DX9_CONST_LIGHT_DIR_DIR},
    {"grLightDirDiffuse0", DX9_CONST_LIGHT_DIR_DIFFUSE},
    {"grFogColor", DX9_CONST_HAZE_COLOR},
    {"grFogParams", DX9_CONST_HAZE_PARAMS},
    {"grCamera", DX9_CONST_CAMERA_POSITION},
    {"grConstColor", 0, 1, &ONES},
    {"grZhot", 0, 1, &USUAL},
    {"grHalf", 0, 1, &HALVES},
    {"grOne", 0, 1, &ONES},
};

Dx9ProgramConstant FindConstant(const char* text)
{
    const std::string_view name = text;
    for (const KnownConstant& known : KNOWN_CONSTANTS)
    {
        if (known.count == 1 && name == known.name)
            return {known.constant, 1, 0, known.value};
        if (known.count == 1 || name.size() != known.name.size() + 2 || !name.starts_with(known.name) ||
            name[known.name.size()] != 'T')
            continue;
        const auto row = static_cast<uint32_t>(name.back() - '0');
        if (row < known.count)
            return {known.constant, known.count, row, nullptr};
    }
    return {DX9_CONSTANTS + g_dx9Core.constantDefine(text, 1), 1, 0, nullptr};
}

// Gives the constants that a program reads numbers without gaps, by the order in which it names them.
class Reader
{
public:
    explicit Reader(const DdiProgram& program)
        : tokens(program.byteCount / sizeof(DWORD)), m_names(program.constantNames, program.constantCount)
    {
        if (!tokens.empty())
            std::memcpy(tokens.data(), program.bytes, tokens.size() * sizeof(DWORD));
    }

    // Null, or what is wrong with it.
    const char* Read(DWORD version)
    {
        if (tokens.empty() || tokens[0] != version)
            return "it has another version";
        m_places.assign(m_names.size(), NOWHERE);
        size_t at = 1;
        while (at < tokens.size() && tokens[at] != SHD_END)
        {
            const DWORD opcode = tokens[at] & 0xFFFF;
            if (opcode == SHD_COMMENT)
                at += 1 + (tokens[at] >> 16 & 0x7FFF);
            else if (Dx9IsGap(opcode))
            {
                if (version != D3DVS_VERSION(1, 1))
                    return "pixels have no such instruction";
                if (at + Dx9GapSize(opcode) >= tokens.size() || tokens[at + 1] >> TEMPORARIES)
                    return "one of its gaps is damaged";
                at += Dx9GapSize(opcode);
            }
            else if (!ReadParameters(at, opcode == SHD_DEF))
                return "it reads a constant that it didn't name";
        }
        if (at >= tokens.size())
            return "it has no end";
        tokens.resize(at + 1);
        return nullptr;
    }

    std::vector<DWORD> tokens;
    std::vector<Dx9ProgramConstant> constants;

private:
    static constexpr uint32_t NOWHERE = 0xFFFFFFFF;

    // Goes on behind the instruction.
    bool ReadParameters(size_t& at, bool isDefinition)
    {
        ++at;
        for (size_t left = isDefinition ? 1 : tokens.size(); left && at < tokens.size() && tokens[at] & SHD_PARAMETER;
             --left, ++at)
        {
            if (ShdTypeOf(tokens[at]) != SHD_REG_CONST)
                continue;
            const DWORD number = ShdNumberOf(tokens[at]);
            if (number >= m_names.size())
                return false;
            if (m_places[number] == NOWHERE)
            {
                m_places[number] = static_cast<uint32_t>(constants.size());
                constants.push_back(FindConstant(m_names[number]));
            }
            tokens[at] = (tokens[at] & ~NUMBER) | m_places[number];
        }
        if (isDefinition)
            at += 4;     // floats
        return true;
    }

    const std::span<const char* const> m_names;
    std::vector<uint32_t> m_places;     // by the program's own numbers
};

uint32_t Add(Dx9ShaderCache& cache, const DdiProgram& program, DWORD version, size_t mostConstants)
{
    Reader reader(program);
    const char* fault = reader.Read(version);
    if (!fault && reader.constants.size() > mostConstants)
        fault = "it reads too many constants";
    if (!fault)
        return Dx9ShaderCacheAddProgram(cache, reader.tokens, reader.constants);
    LogPrint(LOG_FAILURE, "A material's program isn't used: %s.", fault);
    return DX9_NO_PROGRAM;
}
}

uint32_t Dx8ProgramAddPixel(Dx9ShaderCache& cache, const DdiProgram& program)
{
    return Add(cache, program, D3DPS_VERSION(1, 1), PIXEL_CONSTANTS);
}

uint32_t Dx8ProgramAddVertex(Dx9ShaderCache& cache, const DdiProgram& program)
{
    return Add(cache, program, D3DVS_VERSION(1, 1), DX9_BONE_REGISTER);
}
