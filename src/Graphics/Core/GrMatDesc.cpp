#include "Graphics/Core/GrMatDesc.h"

#include "Base/rtl/HashBytes.h"

#include <algorithm>

namespace
{
// What the maker may choose for layers; the other flags follow from them.
constexpr uint32_t LAYER_MATERIAL_FLAGS = 0x3381B9FE;
constexpr size_t OWN_WORDS = 2;     // that every key has

template <typename T>
uint32_t HashElements(const std::vector<T>& elements)
{
    static_assert(std::has_unique_object_representations_v<T>);
    return HashBytes({reinterpret_cast<const uint8_t*>(elements.data()), elements.size() * sizeof(T)});
}

bool IsEnd(const GrMatStage& record)
{
    return record.alphaOp == GR_STAGE_END;
}

// Blend modes that replace what the target holds, everywhere or where the alpha says so: nothing shines through.
constexpr bool IsGround(int32_t operation)
{
    return operation >= 0 && operation <= 2;
}

// Parts with these may be drawn in any order among each other.
constexpr bool IsCommutative(int32_t operation)
{
    return operation == 3 || operation == 13;
}

std::vector<GrMatStage> EndsOf(std::span<const GrMatStage> records)
{
    std::vector<GrMatStage> ends;
    std::copy_if(records.begin(), records.end(), std::back_inserter(ends), IsEnd);
    return ends;
}

void AppendWords(std::vector<uint32_t>& key, std::span<const GrMatStage> records)
{
    static_assert(sizeof(GrMatStage) % sizeof(int32_t) == 0);
    const auto* words = reinterpret_cast<const uint32_t*>(records.data());
    key.insert(key.end(), words, words + records.size_bytes() / sizeof(uint32_t));
}
}

// ---- Texture sets --------------------------------------------------------------------------------------------------

CIGrMaterialTextures::CIGrMaterialTextures(std::vector<GrRef<CIGrTexture>> textures)
    : m_textures(std::move(textures)), m_generation(GrTextureGetCloneCount() - 1)
{
}

uint32_t CIGrMaterialTextures::Hash() const
{
    uint32_t hash = 0;
    for (const GrRef<CIGrTexture>& texture : m_textures)
        hash = HashByValue::Hash(reinterpret_cast<uintptr_t>(texture.Get()) ^ hash);
    return hash;
}

std::span<const uint32_t> CIGrMaterialTextures::Ids()
{
    // A texture that was changed may have another id now.
    if (const uint32_t generation = GrTextureGetCloneCount(); m_generation != generation)
    {
        m_ids.clear();
        std::transform(m_textures.begin(), m_textures.end(), std::back_inserter(m_ids),
                       [](const GrRef<CIGrTexture>& texture) { return GrTextureGetId(*texture); });
        m_generation = generation;
    }
    return m_ids;
}

uint32_t CIGrMaterialTextures::CubeMask() const
{
    uint32_t mask = 0;
    for (size_t i = 0; i < std::min<size_t>(m_textures.size(), 32); ++i)
        if (GrTextureGetKind(*m_textures[i]) == GrTextureKind::CUBE)
            mask |= 1u << i;
    return mask;
}

bool CIGrMaterialTextures::AreReady()
{
    m_areReady = m_areReady || std::all_of(m_textures.begin(), m_textures.end(),
                                           [](const GrRef<CIGrTexture>& texture) { return GrTextureIsIdle(*texture); });
    return m_areReady;
}

// ---- Programs ------------------------------------------------------------------------------------------------------

CIGrMaterialConstNames::CIGrMaterialConstNames(std::span<const char* const> names) : m_names(names.begin(), names.end())
{
    for (const std::string& name : m_names)
        m_pointers.push_back(name.c_str());
}

uint32_t CIGrMaterialConstNames::Hash() const
{
    std::vector<char> letters;
    for (const std::string& name : m_names)
        letters.insert(letters.end(), name.begin(), name.end());
    return HashElements(letters);
}

CIGrMaterialProgram::CIGrMaterialProgram(GrProgramKind kind, std::span<const uint8_t> code,
                                         GrRef<CIGrMaterialConstNames> names)
    : m_kind(kind), m_code(code.begin(), code.end()), m_names(std::move(names))
{
}

uint32_t CIGrMaterialProgram::Hash() const
{
    return HashElements(m_code) ^ static_cast<uint32_t>(m_kind);
}

DdiProgram CIGrMaterialProgram::Program() const
{
    DdiProgram program = {m_code.data(), static_cast<uint32_t>(m_code.size()), nullptr, 0};
    if (m_names)
    {
        program.constantNames = m_names->Names().data();
        program.constantCount = static_cast<uint32_t>(m_names->Names().size());
    }
    return program;
}

// ---- Descriptions --------------------------------------------------------------------------------------------------

void CIGrMaterialDesc::SetKey(uint32_t kind, uint32_t flags, Key rest)
{
    m_key = std::move(rest);
    m_key.insert(m_key.end(), {kind, flags});
}

uint32_t CIGrMaterialDesc::Hash() const
{
    uint32_t hash = 0;
    for (const uint32_t word : m_key)
        hash = HashByValue::Hash(uint64_t{hash} << 32 | word);
    return hash;
}

bool CIGrMaterialDesc::Equals(const CIGrMaterialDesc& other) const
{
    return m_key == other.m_key;
}

void CIGrMaterialDesc::UseTexArray(int32_t texArray)
{
    if (texArray >= 0 && texArray != GR_STAGE_UNUSED)
        texArrayCount = std::max(texArrayCount, static_cast<uint32_t>(texArray) + 1);
    // Sets -2 and -3 come from normals.
    if (texArray == -2 || texArray == -3)
        materialFlags |= GR_MAT_GENERATED;
}

void CIGrMaterialDesc::UseTransform(int32_t transform)
{
    if (transform >= 0)
        transformCount = std::max(transformCount, static_cast<uint32_t>(transform) + 1);
}

namespace
{
enum DescKind : uint32_t
{
    LAYERS,
    STAGES,
    PROGRAMS,
    DATA
};

// ---- Layers --------------------------------------------------------------------------------------------------------

// Which inputs a stage takes, as its layer's flags say.
void ChooseInputs(GrMatStage& record, bool isFirst)
{
    const auto has = [&](uint32_t flag) { return (record.flags & static_cast<int32_t>(flag)) != 0; };
    const bool hasAlpha = record.alphaOp != GR_STAGE_NONE;
    if (record.texture >= 0)
    {
        record.args = GR_ARG_TEXTURE_COLOR;
        if (isFirst && has(GR_LAYER_LIGHT_COLOR))
            record.args |= GR_ARG_COMBINE_COLOR_B;
        else if (isFirst && has(GR_LAYER_PART_COLOR | GR_LAYER_OVER_PART_COLOR))
            record.args |= GR_ARG_COMBINE_COLOR_A;
        else if (isFirst)
            record.colorOp = 0;
        if (!hasAlpha)
            return;
        record.args |= GR_ARG_TEXTURE_ALPHA;
        if (isFirst && has(GR_LAYER_LIGHT_ALPHA))
            record.args |= GR_ARG_COMBINE_ALPHA_B;
        else if (isFirst && has(GR_LAYER_PART_ALPHA))
            record.args |= GR_ARG_COMBINE_ALPHA_A;
        else if (isFirst)
            record.alphaOp = 0;
        return;
    }

    if (has(GR_LAYER_LIGHT_COLOR))
        record.args = GR_ARG_COLOR_B;
    else if (has(GR_LAYER_PART_COLOR))
        record.args = GR_ARG_COLOR_A;
    else
        record.colorOp = GR_STAGE_NONE;
    if (!hasAlpha)
        return;
    if (has(GR_LAYER_LIGHT_ALPHA))
        record.args |= GR_ARG_ALPHA_B;
    else if (has(GR_LAYER_PART_ALPHA))
        record.args |= GR_ARG_ALPHA_A;
    else
        record.alphaOp = GR_STAGE_NONE;
}

// Builds a pass and fills in what the builder doesn't know; the layers' textures come from `complete`.
template <typename Complete>
GrStagePass BuildPass(std::span<const GrStageLayer> layers, uint32_t pass, uint32_t* counts, GrMatStage* stages,
                      Complete&& complete)
{
    const GrStagePass built = GrStageBuildPass(layers, pass, counts, stages);
    for (uint32_t i = 0; built.isBuilt && i < counts[pass]; ++i)
    {
        GrMatStage& record = stages[i];
        if (!IsEnd(record))
            ChooseInputs(record, i == 0);
        record.texArray = GR_STAGE_UNUSED;
        record.texTransform = -1;
        if (record.texture >= 0)
            complete(record, static_cast<uint32_t>(record.texture));
        // Only generated coordinates can be projected.
        if (record.texArray < 0)
            record.flags |= GR_STAGE_NO_COORDINATES;
        else
            record.flags &= ~static_cast<int32_t>(GR_LAYER_PROJECTED);
    }
    return built;
}

class CIGrMaterialLayers final : public CIGrMaterialDesc
{
public:
    CIGrMaterialLayers(std::span<const GrMatDescLayer> layers, uint32_t flags)
        : CIGrMaterialDesc(flags & LAYER_MATERIAL_FLAGS), m_layers(layers.begin(), layers.end())
    {
        constexpr uint32_t WITH_ALPHA_TEST = 1 << 1 | 1 << 2 | 1 << 4 | 1 << 5 | 1 << 7 | 1 << 8;
        Key key;
        key.reserve(OWN_WORDS + m_layers.size() * sizeof(GrMatDescLayer) / sizeof(uint32_t));
        for (GrMatDescLayer& layer : m_layers)
        {
            if (!(WITH_ALPHA_TEST >> layer.operation & 1))
                layer.flags &= ~GR_LAYER_ALPHA_TEST;
            if (layer.texArray < 0)
                layer.flags |= GR_STAGE_NO_COORDINATES;
            else
                layer.flags &= ~GR_LAYER_PROJECTED;
            if (!(layer.flags & GR_LAYER_TRANSFORM))
                layer.texTransform = -1;
            key.insert(key.end(), {layer.operation, layer.flags, static_cast<uint32_t>(layer.texArray),
                                   static_cast<uint32_t>(layer.texTransform)});
        }
        SetKey(LAYERS, materialFlags, std::move(key));
        Finish();
    }

    GrStagePass GetPass(uint32_t pass, uint32_t* counts, GrMatStage* stages) override
    {
        std::vector<GrStageLayer> stageLayers;
        for (const GrMatDescLayer& layer : m_layers)
            stageLayers.push_back({layer.operation, layer.flags});
        return BuildPass(stageLayers, pass, counts, stages,
                         [&](GrMatStage& record, uint32_t layer)
                         {
                             record.texArray = m_layers[layer].texArray;
                             record.texTransform = m_layers[layer].texTransform;
                         });
    }

private:
    void Finish()
    {
        uint32_t all = 0, common = ~0u;
        for (const GrMatDescLayer& layer : m_layers)
        {
            all |= layer.flags;
            common &= layer.flags;
            UseTexArray(layer.texArray);
            UseTransform(layer.texTransform);
            if (layer.flags & GR_LAYER_OVER_PART_COLOR)
                materialFlags |= GR_MAT_NO_INPUT_A;
            else if (layer.flags & (GR_LAYER_PART_COLOR | GR_LAYER_PART_ALPHA))
                materialFlags |= GR_MAT_INPUT_A;
        }
        if (all & (GR_LAYER_LIGHT_COLOR | GR_LAYER_LIGHT_ALPHA))
            materialFlags |= GR_MAT_LIT;
        if (all & GR_LAYER_NEW_GROUP)
            materialFlags |= GR_MAT_GROUPS;

        const auto first = static_cast<int32_t>(m_layers.front().operation);
        const uint32_t last = m_layers.back().operation;
        if (first != 0)
            materialFlags |= GR_MAT_NOT_REPLACING;
        if (IsGround(first) || last == 1 || last == 2 || common & GR_LAYER_ALPHA_TEST)
            return;
        materialFlags |= GR_MAT_TRANSLUCENT;
        const bool isUniform =
            std::all_of(m_layers.begin(), m_layers.end(),
                        [&](const GrMatDescLayer& layer) { return layer.operation == static_cast<uint32_t>(first); });
        if (!IsCommutative(first) || !isUniform)
            materialFlags |= GR_MAT_MIXED;
    }

    std::vector<GrMatDescLayer> m_layers;
};

// ---- Stage records, as they are or made for programs ---------------------------------------------------------------

class CIGrMaterialStages : public CIGrMaterialDesc
{
public:
    CIGrMaterialStages(std::span<const GrMatStage> records, uint32_t flags)
        : CIGrMaterialDesc(flags), m_records(records.begin(), records.end())
    {
        Key key;
        AppendWords(key, records);
        SetKey(STAGES, flags, std::move(key));
        Count();
        FindTranslucency();
    }

    GrStagePass GetPass(uint32_t pass, uint32_t* counts, GrMatStage* stages) override
    {
        auto start = m_records.begin();
        for (uint32_t i = 0; i < pass && start != m_records.end(); ++i)
            start = std::find_if(start, m_records.end(), IsEnd) + 1;
        if (start == m_records.end())
            return {false, true};
        const auto end = std::find_if(start, m_records.end(), IsEnd) + 1;
        const auto count = static_cast<uint32_t>(end - start);
        if (counts[pass] < count)
            return {};
        counts[pass] = count;
        std::copy(start, end, stages);
        return {true, end == m_records.end()};
    }

    // Models have only the coordinate sets up to the highest that is used.
    bool UsesAllTexArrays() const
    {
        uint32_t used = 0;
        for (const GrMatStage& record : m_records)
            if (!IsEnd(record) && record.texArray >= 0 && record.texArray < 32)
                used |= 1u << record.texArray;
        return texArrayCount <= 32 && used == static_cast<uint32_t>((uint64_t{1} << texArrayCount) - 1);
    }

protected:
    struct ForPrograms
    {
    };
    CIGrMaterialStages(ForPrograms, std::span<const GrMatStage> records, uint32_t flags)
        : CIGrMaterialDesc(flags), m_records(records.begin(), records.end())
    {
        Count();
    }

    const std::vector<GrMatStage> m_records;

private:
    void Count()
    {
        for (const GrMatStage& record : m_records)
        {
            if (IsEnd(record))
                continue;
            UseTexArray(record.texArray);
            if (record.flags & GR_STAGE_TRANSFORM)
                UseTransform(record.texTransform);
            if (record.flags & GR_STAGE_HAS_BUMP)
                materialFlags |= GR_MAT_BUMP;
        }
    }

    void FindTranslucency()
    {
        constexpr int32_t INPUTS_A = GR_ARG_COLOR_A | GR_ARG_ALPHA_A | GR_ARG_COMBINE_COLOR_A | GR_ARG_COMBINE_ALPHA_A;
        constexpr int32_t INPUTS_B = GR_ARG_COLOR_B | GR_ARG_ALPHA_B | GR_ARG_COMBINE_COLOR_B | GR_ARG_COMBINE_ALPHA_B;
        bool isTranslucent = false, isReplaced = false, isTested = false;
        for (const GrMatStage& record : m_records)
        {
            if (!IsEnd(record))
            {
                if (record.args & INPUTS_A)
                    materialFlags |= GR_MAT_INPUT_A;
                if (record.args & INPUTS_B)
                    materialFlags |= GR_MAT_LIT;
                if (record.flags & static_cast<int32_t>(GR_LAYER_NEW_GROUP))
                    materialFlags |= GR_MAT_GROUPS;
                if (record.alphaOp != GR_STAGE_NONE)
                    isTested = record.flags & static_cast<int32_t>(GR_LAYER_ALPHA_TEST);
                continue;
            }
            const int32_t mode = record.colorOp;
            // A pass that replaces what is there makes the material opaque, whatever follows.
            if (mode == 0)
                isReplaced = true;
            else if (!IsGround(mode) && (mode < 16 || mode > 18) && !isTested)
                isTranslucent = true;
            isTested = false;
        }
        isTranslucent = isTranslucent && !isReplaced;

        const std::vector<GrMatStage> ends = EndsOf(m_records);
        const auto allAre = [&](int32_t mode)
        { return std::all_of(ends.begin(), ends.end(), [=](const GrMatStage& end) { return end.colorOp == mode; }); };
        if (!isReplaced)
            materialFlags |= GR_MAT_NOT_REPLACING;
        if (isTranslucent)
            materialFlags |= allAre(3) || allAre(13) ? GR_MAT_TRANSLUCENT : GR_MAT_TRANSLUCENT | GR_MAT_MIXED;
    }
};

class CIGrMaterialPrograms final : public CIGrMaterialStages
{
public:
    CIGrMaterialPrograms(std::span<const GrMatStage> records, std::span<const GrMatDescProgram> programs,
                         uint32_t flags)
        : CIGrMaterialStages(ForPrograms{}, records, flags | GR_MAT_PROGRAMS),
          m_programs(programs.begin(), programs.end())
    {
        // The records name the programs by their ids, which are theirs for as long as they are held here.
        Key key;
        AppendWords(key, records);
        SetKey(PROGRAMS, flags, std::move(key));
        if (std::any_of(programs.begin(), programs.end(),
                        [](const GrMatDescProgram& program) { return bool(program.vertex); }))
            materialFlags |= GR_MAT_VERTEX_PROGRAMS;

        const std::vector<GrMatStage> ends = EndsOf(records);
        if (IsGround(ends.front().colorOp))
            return;
        materialFlags |= GR_MAT_TRANSLUCENT;
        if (!std::all_of(ends.begin(), ends.end(), [](const GrMatStage& end) { return IsCommutative(end.colorOp); }))
            materialFlags |= GR_MAT_MIXED;
    }

private:
    const std::vector<GrMatDescProgram> m_programs;
};

// ---- Data ----------------------------------------------------------------------------------------------------------

class CIGrMaterialChunks final : public CIGrMaterialDesc
{
public:
    CIGrMaterialChunks(CIGrMaterialData& data, std::span<const uint32_t> transforms, uint32_t flags)
        : CIGrMaterialDesc(flags), m_data(&data), m_transforms(transforms.begin(), transforms.end())
    {
        const auto identity = reinterpret_cast<uintptr_t>(&data);
        Key key = {static_cast<uint32_t>(identity), static_cast<uint32_t>(identity >> 32)};
        key.insert(key.end(), transforms.begin(), transforms.end());
        SetKey(DATA, flags, std::move(key));
        for (const uint32_t transform : transforms)
            transformCount = std::max(transformCount, transform + 1);
    }

    GrStagePass GetPass(uint32_t pass, uint32_t* counts, GrMatStage* stages) override
    {
        const Array<GrMaterialDataLayer> layers = m_data->ReadLayers();
        std::vector<GrStageLayer> stageLayers;
        for (const GrMaterialDataLayer& layer : layers)
            stageLayers.push_back({layer.operation, WithItsLight(layer.flags)});
        return BuildPass(stageLayers, pass, counts, stages,
                         [&](GrMatStage& record, uint32_t layer)
                         {
                             record.texArray = layers[layer].texArray;
                             record.texture = layers[layer].texture;
                             record.texTransform = MapTransform(layers[layer].texTransform);
                         });
    }

    uint32_t GetTextureMask(uint32_t level) override { return m_data->GetMask(level); }
    CIGrMaterialData* Data() override { return m_data.Get(); }
    std::span<const uint32_t> Transforms() const { return m_transforms; }

private:
    // Half of what counts twice.
    uint32_t WithItsLight(uint32_t layerFlags) const
    {
        constexpr uint32_t LIT_TWICE = GR_LAYER_INPUT_DOUBLED | GR_LAYER_LIGHT_COLOR;
        const bool isHalved = materialFlags & GR_MAT_HALF_LIGHT && (layerFlags & LIT_TWICE) == LIT_TWICE;
        return isHalved ? layerFlags ^ (GR_LAYER_INPUT_DOUBLED | GR_LAYER_INPUT_MULTIPLIED) : layerFlags;
    }

    int32_t MapTransform(int32_t index) const
    {
        const uint32_t entry = static_cast<uint32_t>(index) & 0xFF;
        return index >= 0 && entry < m_transforms.size() ? static_cast<int32_t>(m_transforms[entry]) : -1;
    }

    const GrRef<CIGrMaterialData> m_data;
    const std::vector<uint32_t> m_transforms;
};

template <typename Desc, typename... Args>
GrRef<CIGrMaterialDesc> InternNew(Args&&... args)
{
    return GrIntern(GrRef<CIGrMaterialDesc>(new Desc(std::forward<Args>(args)...)));
}
}

GrRef<CIGrMaterialDesc> GrMaterialDescOfLayers(std::span<const GrMatDescLayer> layers, uint32_t flags)
{
    return InternNew<CIGrMaterialLayers>(layers, flags);
}

GrRef<CIGrMaterialDesc> GrMaterialDescOfStages(std::span<const GrMatStage> records, uint32_t flags)
{
    auto* stages = new CIGrMaterialStages(records, flags);
    GrRef<CIGrMaterialDesc> desc(stages);
    return ED_CHECK(stages->UsesAllTexArrays()) ? GrIntern(std::move(desc)) : GrRef<CIGrMaterialDesc>();
}

GrRef<CIGrMaterialDesc> GrMaterialDescOfPrograms(std::span<const GrMatStage> records,
                                                 std::span<const GrMatDescProgram> programs, uint32_t flags)
{
    return InternNew<CIGrMaterialPrograms>(records, programs, flags);
}

GrRef<CIGrMaterialDesc> GrMaterialDescOfData(CIGrMaterialData& data, std::span<const uint32_t> transforms,
                                             uint32_t flags)
{
    return InternNew<CIGrMaterialChunks>(data, transforms, flags);
}

std::span<const uint32_t> GrMaterialDescGetTransforms(CIGrMaterialDesc& dataBased)
{
    return static_cast<CIGrMaterialChunks&>(dataBased).Transforms();
}
