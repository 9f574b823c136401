#include "Graphics/Device/Dx9/Dx9ShaderCache.h"

#include "Base/rtl/Hash.h"
#include "Base/rtl/HashBytes.h"
#include "Base/rtl/Log.h"
#include "Graphics/Device/Dx9/Dx9Int.h"
#include "Graphics/Shader/ShaderCode.h"

#include <algorithm>
#include <array>
#include <bit>
#include <memory>

namespace
{
constexpr DWORD FIRST_PIXEL_VERSION = 0xFFFF0000;

std::span<const uint8_t> Bytes(std::span<const DWORD> words)
{
    return {reinterpret_cast<const uint8_t*>(words.data()), words.size_bytes()};
}

struct ConstantName
{
    const char* name;
    uint32_t constant;
};

// By name, as bytes compare.
constexpr ConstantName CONSTANT_NAMES[] = {
    {"grBones", DX9_CONST_BONES},
    {"grCameraPosition", DX9_CONST_CAMERA_POSITION},
    {"grHazeColor", DX9_CONST_HAZE_COLOR},
    {"grHazeHeight", DX9_CONST_HAZE_HEIGHT},
    {"grHazeParams", DX9_CONST_HAZE_PARAMS},
    {"grLightAmbient", DX9_CONST_LIGHT_AMBIENT},
    {"grLightDirDiffuse0", DX9_CONST_LIGHT_DIR_DIFFUSE + 0},
    {"grLightDirDiffuse1", DX9_CONST_LIGHT_DIR_DIFFUSE + 1},
    {"grLightDirDiffuse2", DX9_CONST_LIGHT_DIR_DIFFUSE + 2},
    {"grLightDirDiffuse3", DX9_CONST_LIGHT_DIR_DIFFUSE + 3},
    {"grLightDirDiffuse4", DX9_CONST_LIGHT_DIR_DIFFUSE + 4},
    {"grLightDirDiffuse5", DX9_CONST_LIGHT_DIR_DIFFUSE + 5},
    {"grLightDirDiffuse6", DX9_CONST_LIGHT_DIR_DIFFUSE + 6},
    {"grLightDirDiffuse7", DX9_CONST_LIGHT_DIR_DIFFUSE + 7},
    {"grLightDirDir0", DX9_CONST_LIGHT_DIR_DIR + 0},
    {"grLightDirDir1", DX9_CONST_LIGHT_DIR_DIR + 1},
    {"grLightDirDir2", DX9_CONST_LIGHT_DIR_DIR + 2},
    {"grLightDirDir3", DX9_CONST_LIGHT_DIR_DIR + 3},
    {"grLightDirDir4", DX9_CONST_LIGHT_DIR_DIR + 4},
    {"grLightDirDir5", DX9_CONST_LIGHT_DIR_DIR + 5},
    {"grLightDirDir6", DX9_CONST_LIGHT_DIR_DIR + 6},
    {"grLightDirDir7", DX9_CONST_LIGHT_DIR_DIR + 7},
    {"grLightPtDiffuse0", DX9_CONST_LIGHT_PT_DIFFUSE + 0},
    {"grLightPtDiffuse1", DX9_CONST_LIGHT_PT_DIFFUSE + 1},
    {"grLightPtDiffuse2", DX9_CONST_LIGHT_PT_DIFFUSE + 2},
    {"grLightPtDiffuse3", DX9_CONST_LIGHT_PT_DIFFUSE + 3},
    {"grLightPtDiffuse4", DX9_CONST_LIGHT_PT_DIFFUSE + 4},
    {"grLightPtDiffuse5", DX9_CONST_LIGHT_PT_DIFFUSE + 5},
    {"grLightPtDiffuse6", DX9_CONST_LIGHT_PT_DIFFUSE + 6},
    {"grLightPtDiffuse7", DX9_CONST_LIGHT_PT_DIFFUSE + 7},
    {"grLightPtPos0", DX9_CONST_LIGHT_PT_POS + 0},
    {"grLightPtPos1", DX9_CONST_LIGHT_PT_POS + 1},
    {"grLightPtPos2", DX9_CONST_LIGHT_PT_POS + 2},
    {"grLightPtPos3", DX9_CONST_LIGHT_PT_POS + 3},
    {"grLightPtPos4", DX9_CONST_LIGHT_PT_POS + 4},
    {"grLightPtPos5", DX9_CONST_LIGHT_PT_POS + 5},
    {"grLightPtPos6", DX9_CONST_LIGHT_PT_POS + 6},
    {"grLightPtPos7", DX9_CONST_LIGHT_PT_POS + 7},
    {"grModelColor", DX9_CONST_MODEL_COLOR},
    {"grProjection", DX9_CONST_PROJECTION},
    {"grTexTrans0", DX9_CONST_TEX_TRANS + 0},
    {"grTexTrans1", DX9_CONST_TEX_TRANS + 1},
    {"grTexTrans2", DX9_CONST_TEX_TRANS + 2},
    {"grTexTrans3", DX9_CONST_TEX_TRANS + 3},
    {"grTexTrans4", DX9_CONST_TEX_TRANS + 4},
    {"grTexTrans5", DX9_CONST_TEX_TRANS + 5},
    {"grTexTrans6", DX9_CONST_TEX_TRANS + 6},
    {"grTexTrans7", DX9_CONST_TEX_TRANS + 7},
    {"grTime", DX9_CONST_TIME},
    {"grView", DX9_CONST_VIEW},
    {"grViewProj", DX9_CONST_VIEW_PROJ},
    {"grWorld", DX9_CONST_WORLD},
    {"grWorldView", DX9_CONST_WORLD_VIEW},
    {"grWorldViewProj", DX9_CONST_WORLD_VIEW_PROJ},
};
static_assert(std::size(CONSTANT_NAMES) == DX9_CONSTANTS);

struct Program;

// What a vertex shader was asked for with.
struct VertexKey
{
    uint32_t key = 0;
    uint32_t format = 0;
    uint32_t program = DX9_NO_PROGRAM;
    uint32_t outputCount = 0;
    std::array<uint32_t, DX9_MOST_OUTPUTS> outputs = {};     // the unused ones are 0

    bool operator==(const VertexKey&) const = default;
};

struct ByVertexKey
{
    static uint32_t Hash(const VertexKey& key)
    {
        uint32_t hash = key.key ^ key.format ^ key.program;
        for (const uint32_t output : key.outputs)
            hash ^= output;
        return HashByValue::Hash(hash);
    }
    static bool Equal(const VertexKey& a, const VertexKey& b) { return a == b; }
};

struct VertexEntry
{
    VertexKey key;
    Array<Dx9ConstantUse> constants;
    IDirect3DVertexShader9* shader = nullptr;
    HashLink byKey;

    ~VertexEntry() { Dx9ReleaseInterface(shader); }
};

struct Program
{
    uint32_t references = 0;
    uint32_t index = 0;
    bool isPixel = false;
    bool hasGaps = false;     // then a shader is generated around it for each way to draw
    Array<DWORD> tokens;
    Array<Dx9ProgramConstant> table;     // of one with gaps
    Array<Dx9ConstantUse> constants;     // by rising number; the same names give the same numbers
    IDirect3DPixelShader9* pixelShader = nullptr;
    bool isMade = false;
    bool isKept = false;
    Array<VertexEntry*> vertexEntries;     // owned by the cache's table
    HashLink byContent;

    ~Program() { Dx9ReleaseInterface(pixelShader); }
};

uint32_t ContentHash(const Program& program)
{
    uint32_t hash = HashBytes(Bytes(program.tokens));
    for (const Dx9ConstantUse& use : program.constants)
        hash =
            hash * 31 + (use.constant ^ static_cast<uint32_t>(use.first) << 8 ^ static_cast<uint32_t>(use.count) << 20);
    return hash;
}

Array<Dx9ConstantUse> ResolveConstants(std::span<const Dx9NamedConstant> named)
{
    Array<Dx9ConstantUse> uses;
    for (const Dx9NamedConstant& constant : named)
    {
        uint32_t number = Dx9ShaderConstantIndex(constant.name);
        if (number == DX9_CONSTANTS)
            number += g_dx9Core.constantDefine(constant.name, constant.count);
        uses.Append({number, constant.first, constant.count});
    }
    std::stable_sort(uses.begin(), uses.end(),
                     [](const Dx9ConstantUse& a, const Dx9ConstantUse& b) { return a.constant < b.constant; });
    return uses;
}

// One step towards a shader that any device takes. False when nothing is left to leave out.
bool Simplify(uint32_t& key)
{
    if (key >> DX9_KEY_POINT_SHIFT & DX9_KEY_LIGHT_MASK)
        key -= 1u << DX9_KEY_POINT_SHIFT;
    else if (key & DX9_KEY_LIGHT_MASK)
        --key;
    else if (constexpr uint32_t NO_FOG = static_cast<uint32_t>(Dx9FogMode::NONE) << DX9_KEY_FOG_SHIFT;
             (key & DX9_KEY_FOG_MASK) != NO_FOG)
        key = (key & ~DX9_KEY_FOG_MASK) | NO_FOG;
    else
        return false;
    return true;
}
}

struct Dx9ShaderCache
{
    IDirect3DDevice9* d3d = nullptr;
    Array<DWORD> tokens;     // of the shader that is being made
    Hash<VertexEntry, &VertexEntry::byKey, &VertexEntry::key, ByVertexKey> vertexShaders;
    Hash<Program, &Program::byContent, &ContentHash> byContent;
    Array<Program*> programs;     // by index
    Array<uint32_t> freeIndexes;
    size_t keptInstructions = 0;

    Program* Find(uint32_t program) const { return program < programs.Count() ? programs[program] : nullptr; }

    void Generate(VertexEntry& entry, uint32_t boneCount, const Dx9VertexBody* body = nullptr)
    {
        uint32_t key = entry.key.key;
        do
        {
            entry.constants.Clear();
            const std::span outputs(entry.key.outputs.data(), entry.key.outputCount);
            if (Dx9ShaderGenerate(tokens, entry.constants, key, entry.key.format, outputs, boneCount, body) &&
                SUCCEEDED(d3d->CreateVertexShader(tokens.Data(), &entry.shader)))
                return;
            entry.shader = nullptr;
            LogPrint(LOG_FAILURE, "Failed to create vertex shader, reducing complexity.\n");
        } while (Simplify(key));
    }

    void Make(VertexEntry& entry, Program& program, uint32_t boneCount)
    {
        program.vertexEntries.Append(&entry);
        if (program.hasGaps)
        {
            const Dx9VertexBody body = {program.tokens, program.table};
            return Generate(entry, boneCount, &body);
        }
        entry.constants = program.constants;
        if (FAILED(d3d->CreateVertexShader(program.tokens.Data(), &entry.shader)))
        {
            LogPrint(LOG_FAILURE, "Failed to create vertex shader of a material.");
            entry.shader = nullptr;
        }
    }
};

Dx9ShaderCache* Dx9ShaderCacheCreate(IDirect3DDevice9* d3d)
{
    auto* cache = new Dx9ShaderCache;
    cache->d3d = d3d;
    return cache;
}

void Dx9ShaderCacheDestroy(Dx9ShaderCache* cache)
{
    if (!cache)
        return;
    for (VertexEntry& entry : cache->vertexShaders)
        delete &entry;
    for (Program* program : cache->programs)
        delete program;
    delete cache;
}

Dx9CachedShader<IDirect3DVertexShader9> Dx9ShaderCacheGetVertexShader(Dx9ShaderCache& cache,
                                                                      const Dx9ShaderRequest& request, uint32_t key,
                                                                      uint32_t format, uint32_t boneCount)
{
    VertexKey wanted;
    wanted.program = request.program;
    Program* program = cache.Find(request.program);
    if (request.program == DX9_NO_PROGRAM || (program && program->hasGaps))
    {
        if (!ED_CHECK(request.outputs.size() <= DX9_MOST_OUTPUTS))
            return {};
        wanted.key = program ? key & DX9_KEY_FOG_MASK : key;     // light is the program's own affair
        wanted.format = format;
        wanted.outputCount = static_cast<uint32_t>(request.outputs.size());
        std::copy(request.outputs.begin(), request.outputs.end(), wanted.outputs.begin());
    }
    VertexEntry* entry = cache.vertexShaders.Find(wanted);
    if (!entry)
    {
        if (!ED_CHECK(request.program == DX9_NO_PROGRAM || (program && !program->isPixel)))
            return {};
        entry = new VertexEntry;
        entry->key = wanted;
        cache.vertexShaders.Insert(*entry);
        if (program)
            cache.Make(*entry, *program, boneCount);
        else
            cache.Generate(*entry, boneCount);
    }
    return {entry->shader, entry->constants};
}

namespace
{
// Answers the index of the program, or of an equal one.
uint32_t Share(Dx9ShaderCache& cache, std::unique_ptr<Program> made)
{
    Program* program =
        cache.byContent.FindHashed(HashByValue::Hash(ContentHash(*made)),
                                   [&](const Program& other)
                                   {
                                       return other.tokens == made->tokens && other.constants == made->constants &&
                                              other.hasGaps == made->hasGaps && other.table == made->table;
                                   });
    if (!program)
    {
        program = made.release();
        if (cache.freeIndexes.IsEmpty())
            program->index = static_cast<uint32_t>(cache.programs.Append(nullptr) - 1);
        else
            program->index = cache.freeIndexes.Pop();
        cache.programs[program->index] = program;
        cache.byContent.Insert(*program);
    }
    ++program->references;
    return program->index;
}

std::unique_ptr<Program> MakeProgram(std::span<const DWORD> tokens)
{
    auto made = std::make_unique<Program>();
    made->isPixel = tokens[0] >= FIRST_PIXEL_VERSION;
    made->tokens.Append(tokens);
    return made;
}
}

uint32_t Dx9ShaderCacheAddProgram(Dx9ShaderCache& cache, const Dx9ProgramCode& code)
{
    if (!ED_CHECK(!code.tokens.empty()))
        return DX9_NO_PROGRAM;
    auto made = MakeProgram(code.tokens);
    made->constants = ResolveConstants(code.constants);
    return Share(cache, std::move(made));
}

uint32_t Dx9ShaderCacheAddProgram(Dx9ShaderCache& cache, std::span<const DWORD> tokens,
                                  std::span<const Dx9ProgramConstant> constants)
{
    if (!ED_CHECK(!tokens.empty()))
        return DX9_NO_PROGRAM;
    auto made = MakeProgram(tokens);
    made->hasGaps = !made->isPixel;
    if (made->hasGaps)
        made->table.Append(constants);
    for (uint16_t place = 0; made->isPixel && place < constants.size(); ++place)
    {
        const Dx9ProgramConstant& constant = constants[place];
        if (!constant.value)
        {
            made->constants.Append({constant.constant, place, 1});
            continue;
        }
        const auto values = std::bit_cast<std::array<DWORD, 4>>(*constant.value);
        const DWORD definition[] = {SHD_DEF,  ShdDestination(SHD_REG_CONST, place), values[0], values[1], values[2],
                                    values[3]};
        Array<DWORD> code;
        code.Append(made->tokens[0]);
        code.Append(std::span<const DWORD>(definition));
        code.Append(std::span<const DWORD>(made->tokens).subspan(1));
        made->tokens = std::move(code);
    }
    return Share(cache, std::move(made));
}

void Dx9ShaderCacheReleaseProgram(Dx9ShaderCache& cache, uint32_t index)
{
    Program* program = cache.Find(index);
    if (!ED_CHECK(program) || --program->references)
        return;
    cache.programs[index] = nullptr;
    cache.freeIndexes.Append(index);
    for (VertexEntry* entry : program->vertexEntries)
        delete entry;
    delete program;
}

bool Dx9ShaderCacheKeepPrograms(Dx9ShaderCache& cache, std::span<const uint32_t> programs)
{
    constexpr size_t MOST_INSTRUCTIONS = 4096;     // some drivers need a millisecond for each
    for (const uint32_t index : programs)
    {
        Program* program = cache.Find(index);
        if (!ED_CHECK(program))
            return false;
        if (program->isKept)
            continue;
        const size_t instructions = ShdParse(program->tokens).instructions.size();
        if (cache.keptInstructions + instructions > MOST_INSTRUCTIONS)
            return false;
        cache.keptInstructions += instructions;
        program->isKept = true;
        ++program->references;
    }
    return true;
}

Dx9CachedShader<IDirect3DPixelShader9> Dx9ShaderCacheGetPixelShader(Dx9ShaderCache& cache, uint32_t index)
{
    Program* program = cache.Find(index);
    if (!ED_CHECK(program && program->isPixel))
        return {};
    if (!std::exchange(program->isMade, true) &&
        FAILED(cache.d3d->CreatePixelShader(program->tokens.Data(), &program->pixelShader)))
        program->pixelShader = nullptr;
    return {program->pixelShader, program->constants};
}

uint32_t Dx9ShaderConstantIndex(const char* name)
{
    if (name[0] != 'g' || name[1] != 'r')
        return DX9_CONSTANTS;
    const auto found = std::lower_bound(std::begin(CONSTANT_NAMES), std::end(CONSTANT_NAMES), name,
                                        [](const ConstantName& entry, const char* wanted)
                                        { return StrCompareA(entry.name, wanted) < 0; });
    return found != std::end(CONSTANT_NAMES) && StrCompareA(found->name, name) == 0 ? found->constant : DX9_CONSTANTS;
}
