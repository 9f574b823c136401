#include "Graphics/Core/GrMat.h"

#include "Base/rtl/Log.h"
#include "Base/rtl/Prop.h"
#include "Graphics/Core/GrMatDesc.h"
#include "Graphics/Core/GrTexLoad.h"

namespace
{
constexpr char TYPE_NAME[] = "HGrMaterial";
constexpr uint32_t BLEND_MODES = 24;

// ---- Flags and sort orders -----------------------------------------------------------------------------------------

struct FlagPair
{
    uint32_t creation;
    uint32_t material;
};

uint32_t MapFlags(std::span<const FlagPair> pairs, uint32_t creationFlags)
{
    uint32_t flags = 0;
    for (const FlagPair& pair : pairs)
        if (creationFlags & pair.creation)
            flags |= pair.material;
    return flags;
}

// What the first pair whose bit is set stands for.
uint32_t MapFirst(std::span<const FlagPair> pairs, uint32_t creationFlags)
{
    for (const FlagPair& pair : pairs)
        if (creationFlags & pair.creation)
            return pair.material;
    return 0;
}

uint32_t MaterialFlags(uint32_t creationFlags, uint32_t sortOrder)
{
    constexpr FlagPair EACH[] = {
        {0x1, GR_MAT_ALPHA_TEST},
        {GR_MATERIAL_NO_COLOR, GR_MAT_NO_COLOR},
        {GR_MATERIAL_ALPHA_ONLY, GR_MAT_ALPHA_ONLY},
        {GR_MATERIAL_NO_DEPTH_WRITE, GR_MAT_NO_DEPTH_WRITE},
        {GR_MATERIAL_NO_DEPTH_TEST, GR_MAT_NO_DEPTH_TEST},
        {GR_MATERIAL_LIT, GR_MAT_LIT},
        {GR_MATERIAL_TINTED, GR_MAT_INPUT_A},
        {0x400, GR_MAT_DUAL_LIGHT | GR_MAT_VERTEX_PROGRAMS},
        {0x8000, GR_MAT_FARTHEST | GR_MAT_VERTEX_PROGRAMS},
    };
    constexpr FlagPair CULLING[] = {{GR_MATERIAL_TWO_SIDED, GR_MAT_CULL_NONE},
                                    {GR_MATERIAL_STENCIL_SUBTRACT, GR_MAT_CULL_FRONT}};
    constexpr FlagPair STENCIL[] = {{GR_MATERIAL_STENCIL_ADD, GR_MAT_STENCIL_ADD},
                                    {GR_MATERIAL_STENCIL_SUBTRACT, GR_MAT_STENCIL_SUBTRACT},
                                    {GR_MATERIAL_STENCIL_DRAW, GR_MAT_STENCIL_DRAW},
                                    {0x10000, 0x10000}};
    const uint32_t culling = MapFirst(CULLING, creationFlags);
    return MapFlags(EACH, creationFlags) | (culling ? culling : uint32_t{GR_MAT_CULL_BACK}) |
           MapFirst(STENCIL, creationFlags) | (sortOrder == 1 ? uint32_t{GR_MAT_FIRST} : 0);
}

// Materials from data know the rest by themselves.
constexpr uint32_t NOT_FOR_DATA = 0x718418;
uint32_t DataMaterialFlags(uint32_t creationFlags)
{
    constexpr FlagPair EACH[] = {
        {GR_MATERIAL_TWO_SIDED, GR_MAT_CULL_NONE},           {0x1, GR_MAT_ALPHA_TEST},
        {GR_MATERIAL_NO_DEPTH_WRITE, GR_MAT_NO_DEPTH_WRITE}, {GR_MATERIAL_NO_DEPTH_TEST, GR_MAT_NO_DEPTH_TEST},
        {GR_MATERIAL_HALF_LIGHT, GR_MAT_HALF_LIGHT},
    };
    return MapFlags(EACH, creationFlags);
}

constexpr uint32_t OPAQUE_ORDER = 2, TRANSLUCENT_ORDER = 11;

uint32_t ChooseSortOrder(uint32_t wanted, uint32_t creationFlags, bool isTranslucent)
{
    constexpr FlagPair STENCIL[] = {
        {GR_MATERIAL_STENCIL_ADD, 12}, {GR_MATERIAL_STENCIL_SUBTRACT, 13}, {GR_MATERIAL_STENCIL_DRAW, 14}};
    constexpr uint32_t ONLY_OPAQUE = 1 << 1 | 1 << 2 | 1 << 3, ANY = 1 << 12 | 1 << 13 | 1 << 14;
    if (wanted == GR_SORT_DEFAULT)
    {
        const uint32_t order = MapFirst(STENCIL, creationFlags);
        return order ? order : isTranslucent ? TRANSLUCENT_ORDER : OPAQUE_ORDER;
    }
    if (isTranslucent && ONLY_OPAQUE >> wanted & 1)
    {
        LogPrintW(LOG_FAILURE, u"Sort order %u not valid for translucent material", wanted);
        return TRANSLUCENT_ORDER;
    }
    if (!isTranslucent && !((ONLY_OPAQUE | ANY) >> wanted & 1))
    {
        LogPrintW(LOG_FAILURE, u"Sort order %u not valid for opaque material", wanted);
        return OPAQUE_ORDER;
    }
    return wanted;
}

// ---- The object ----------------------------------------------------------------------------------------------------

class Material final : public CIGrMaterial
{
public:
    Material(GrRef<CIGrMaterialTextures> textures, GrRef<CIGrMaterialDesc> desc, uint32_t flags, uint32_t sortOrder)
        : m_textures(std::move(textures)), m_desc(std::move(desc)), m_flags(flags), m_wantedOrder(sortOrder),
          m_isFinished(!m_desc->IsDataBased())
    {
        drawInfo.description = m_desc->Id();
        drawInfo.textureSet = m_textures->Id();
        drawInfo.sortOrder = sortOrder;
        TakeFlags();
        texArrayCount = m_desc->texArrayCount;
        transformCount = m_desc->transformCount;
    }

    void Register() {}
    uint32_t Hash() const { return HashByValue::Hash(uint64_t{m_textures->Id()} << 32 | (m_desc->Id() ^ m_flags)); }
    bool Equals(const Material& other) const
    {
        return m_textures == other.m_textures && m_desc == other.m_desc && m_flags == other.m_flags &&
               m_wantedOrder == other.m_wantedOrder;
    }

    void Finish() override
    {
        if (std::exchange(m_isFinished, true))
            return;
        const std::optional<GrMaterialHeader> header = m_desc->Data()->ReadHeader();
        isEnabled = header && Suits(*header);
        if (!isEnabled)
            return;
        m_desc->materialFlags |= header->flags;
        m_desc->texArrayCount = header->texArrayCount;
        TakeFlags();
        drawInfo.sortOrder = header->sortOrder;
        texArrayCount = header->texArrayCount;
    }

    bool AreTexturesReady() override { return m_isFinished && m_textures->AreReady(); }

    void TouchTextures(uint32_t device, uint32_t level, float priority) override
    {
        GrIdTouch(device, m_textures->Ids(), m_desc->GetTextureMask(level), priority);
    }

    HashLink interned;

private:
    ~Material() override = default;

    void TakeFlags()
    {
        drawInfo.materialFlags = m_desc->materialFlags;
        // Only parts that can't change places have to be sorted.
        drawInfo.creationFlags = m_desc->materialFlags & GR_MAT_MIXED ? m_flags : m_flags & ~GR_MATERIAL_SORTED;
    }

    // Whether there is all that the data asks for.
    bool Suits(const GrMaterialHeader& header) const
    {
        const std::optional<FileRef> file = m_desc->Data()->File();
        const FileShownName name(file.value_or(u"in memory"));
        if (const uint32_t count = m_textures->Count(); header.textureCount != count)
        {
            LogPrintOnce(LOG_DETAIL, __FILE__, __LINE__, "Material expected %u textures but got %u.",
                         header.textureCount, count);
            if (count < header.textureCount)
                return false;
        }
        if (const uint32_t cubes = m_textures->CubeMask(); header.cubeTextures != cubes)
        {
            if (file)
                LogPrintOnce(LOG_FAILURE, __FILE__, __LINE__,
                             "Material '%S' texture types 0x%x don't match collage 0x%x!", name.Text(),
                             header.cubeTextures, cubes);
            else
                LogPrintOnce(LOG_FAILURE, __FILE__, __LINE__,
                             "Embedded material texture types 0x%x don't match collage 0x%x!", header.cubeTextures,
                             cubes);
        }
        const auto transforms = static_cast<uint32_t>(GrMaterialDescGetTransforms(*m_desc).size());
        if (header.transformCount != transforms)
            LogPrintOnce(LOG_DETAIL, __FILE__, __LINE__,
                         "Material %S expected %u texture transform indices but got %u.", name.Text(),
                         header.transformCount, transforms);
        return transforms >= header.transformCount;
    }

    const GrRef<CIGrMaterialTextures> m_textures;
    const GrRef<CIGrMaterialDesc> m_desc;

    // What the maker gave. Data may know a better sort order.
    const uint32_t m_flags;
    const uint32_t m_wantedOrder;
    bool m_isFinished;
};

using Textures = std::vector<GrRef<CIGrTexture>>;

GrRef<CIGrMaterial> MakeMaterial(Textures textures, const GrRef<CIGrMaterialDesc>& desc, uint32_t flags,
                                 uint32_t sortOrder)
{
    GrRef set = GrIntern(GrRef(new CIGrMaterialTextures(std::move(textures))));
    return GrRef<CIGrMaterial>(GrIntern(GrRef(new Material(std::move(set), desc, flags, sortOrder))).Get());
}

// For all but materials from data.
GrRef<CIGrMaterial> MakeSorted(Textures textures, const GrRef<CIGrMaterialDesc>& desc, uint32_t flags,
                               uint32_t sortOrder)
{
    if (!desc)
        return {};
    const uint32_t order = ChooseSortOrder(sortOrder, flags, desc->materialFlags & GR_MAT_TRANSLUCENT);
    return MakeMaterial(std::move(textures), desc, flags, order);
}

HGrMaterial MakeHandle(const GrRef<CIGrMaterial>& material)
{
    return material ? HandleCreate(material.Get(), TYPE_NAME, GR_KEY_MATERIAL) : nullptr;
}

CIGrMaterial* FromHandle(HGrMaterial material)
{
    CIGrMaterial* object = HandleGetObject(material, GR_KEY_MATERIAL);
    ED_CHECK(object);
    return object;
}
}

// ---- Layers --------------------------------------------------------------------------------------------------------

GrRef<CIGrMaterial> GrMaterialCreateObject(std::span<const GrMatObjectLayer> layers, uint32_t flags, uint32_t sortOrder)
{
    if (!ED_CHECK(!layers.empty()) || !ED_CHECK(sortOrder < GR_SORT_ORDERS))
        return {};
    // A layer that replaces everything hides those below it.
    size_t lowest = 0;
    for (size_t i = 0; i < layers.size(); ++i)
    {
        if (!ED_CHECK(layers[i].operation < GR_LAYER_OPS))
            return {};
        if (layers[i].operation == GR_OP_REPLACE)
            lowest = i;
    }
    layers = layers.subspan(lowest);
    if (!ED_CHECK(layers.size() <= GR_STAGE_MOST_LAYERS))
        return {};

    Textures textures;
    std::vector<GrStageLayer> stageLayers;
    std::vector<GrMatDescLayer> descLayers;
    textures.reserve(layers.size());
    stageLayers.reserve(layers.size());
    descLayers.reserve(layers.size());
    for (const GrMatObjectLayer& layer : layers)
    {
        if (!ED_CHECK(layer.texture))
            return {};
        textures.emplace_back(layer.texture);
        stageLayers.push_back({layer.operation, layer.flags});
        descLayers.push_back({layer.operation, layer.flags, layer.texArray, layer.texTransform});
    }
    if (!GrStageCheckLayerFlags(stageLayers))
        return {};
    return MakeSorted(std::move(textures), GrMaterialDescOfLayers(descLayers, MaterialFlags(flags, sortOrder)), flags,
                      sortOrder);
}

HGrMaterial GrMaterialCreate(std::span<const GrMatLayer> layers, uint32_t flags, uint32_t sortOrder)
{
    if (!ED_CHECK(PropIsInteractive()))
        return nullptr;
    std::vector<GrMatObjectLayer> objects;
    objects.reserve(layers.size());
    for (const GrMatLayer& layer : layers)
    {
        CIGrTexture* texture = GrTextureFromHandle(layer.texture);
        if (!texture)
            return nullptr;
        objects.push_back({texture, layer.operation, layer.flags, layer.texArray, layer.texTransform});
    }
    return MakeHandle(GrMaterialCreateObject(objects, flags, sortOrder));
}

// ---- Stages --------------------------------------------------------------------------------------------------------

HGrMaterial GrMaterialCreateEx(std::span<const GrMatPass> passes, uint32_t flags, uint32_t sortOrder)
{
    // What later records of a pass take over from earlier ones.
    constexpr auto STICKY = static_cast<int32_t>(GR_LAYER_LAST_DEPTH | GR_LAYER_NEW_GROUP);
    if (!ED_CHECK(PropIsInteractive()) || !ED_CHECK(!passes.empty()) || !ED_CHECK(sortOrder < GR_SORT_ORDERS))
        return nullptr;

    Textures textures;
    std::vector<GrMatStage> records;
    for (const GrMatPass& pass : passes)
    {
        int32_t sticky = 0;
        for (const GrMatPassStage& stage : pass.stages)
        {
            if (!ED_CHECK(stage.colorOp < GR_STAGE_OPS && stage.alphaOp < GR_STAGE_OPS))
                return nullptr;
            GrMatStage record = {static_cast<int32_t>(stage.args),
                                 static_cast<int32_t>(stage.colorOp),
                                 static_cast<int32_t>(stage.alphaOp),
                                 static_cast<int32_t>(stage.flags) | sticky,
                                 -1,
                                 stage.texArray,
                                 -1,
                                 -1,
                                 -1};
            if (CIGrTexture* texture = HandleGetObject(stage.texture, GR_KEY_TEXTURE))
            {
                record.texture = static_cast<int32_t>(textures.size());
                textures.emplace_back(texture);
            }
            if (stage.texArray < 0)
                record.flags |= GR_STAGE_NO_COORDINATES;
            else
                record.flags &= ~static_cast<int32_t>(GR_LAYER_PROJECTED);
            if (record.flags & GR_STAGE_TRANSFORM)
                record.texTransform = stage.texTransform;
            if (record.colorOp == GR_STAGE_BUMP || record.alphaOp == GR_STAGE_BUMP)
                record.flags |= GR_STAGE_HAS_BUMP;
            sticky |= record.flags & STICKY;
            records.push_back(record);
        }
        constexpr uint8_t SHORT_MODES[] = {1, 2, 4, 5, 7, 8};
        constexpr uint32_t FIRST_LONG_MODE = 17;
        const uint32_t longMode = pass.blendMode - FIRST_LONG_MODE;
        const uint32_t mode = longMode < std::size(SHORT_MODES) ? SHORT_MODES[longMode] : pass.blendMode;
        if (!ED_CHECK(mode < BLEND_MODES))
            return nullptr;
        records.push_back({GR_STAGE_UNUSED, static_cast<int32_t>(mode), GR_STAGE_END, sticky, -1, GR_STAGE_UNUSED,
                           GR_STAGE_UNUSED, -1, -1});
    }
    return MakeHandle(MakeSorted(std::move(textures), GrMaterialDescOfStages(records, MaterialFlags(flags, sortOrder)),
                                 flags, sortOrder));
}

// ---- Programs ------------------------------------------------------------------------------------------------------

HGrMaterialProgram GrMaterialProgramCreate(GrProgramKind kind, std::span<const uint8_t> code,
                                           std::span<const char* const> constantNames)
{
    if (!ED_CHECK(PropIsInteractive()) || !ED_CHECK(!code.empty()))
        return nullptr;
    GrRef<CIGrMaterialConstNames> names;
    if (!constantNames.empty())
        names = GrIntern(GrRef(new CIGrMaterialConstNames(constantNames)));
    const GrRef program = GrIntern(GrRef(new CIGrMaterialProgram(kind, code, std::move(names))));
    return HandleCreate(program.Get(), "HGrMaterialProgram", GR_KEY_MATERIAL_PROGRAM);
}

HGrMaterial GrMaterialCreateFromPrograms(std::span<const GrMatProgramPass> passes, uint32_t flags, uint32_t sortOrder)
{
    if (!ED_CHECK(PropIsInteractive()) || !ED_CHECK(!passes.empty()) || !ED_CHECK(sortOrder < GR_SORT_ORDERS))
        return nullptr;
    Textures textures;
    std::vector<GrMatStage> records;
    std::vector<GrMatDescProgram> programs;
    for (const GrMatProgramPass& pass : passes)
    {
        GrMatDescProgram program;
        program.pixel = GrRef(GrIdFromHandle(GR_ID_PIXEL_PROGRAM, pass.pixelProgram));
        if (pass.vertexProgram)
            program.vertex = GrRef(GrIdFromHandle(GR_ID_VERTEX_PROGRAM, pass.vertexProgram));
        if (!program.pixel || (pass.vertexProgram && !program.vertex) || !ED_CHECK(pass.blendMode < BLEND_MODES))
            return nullptr;
        for (const GrMatProgramTexture& stage : pass.textures)
        {
            CIGrTexture* texture = GrTextureFromHandle(stage.texture);
            if (!texture)
                return nullptr;
            GrMatStage record = {GR_ARG_TEXTURE_COLOR | GR_ARG_TEXTURE_ALPHA,
                                 0,
                                 GR_STAGE_NONE,
                                 static_cast<int32_t>(stage.flags),
                                 static_cast<int32_t>(textures.size()),
                                 stage.texArray,
                                 -1,
                                 -1,
                                 -1};
            if (stage.texArray < 0)
                record.flags |= GR_STAGE_NO_COORDINATES;
            if (record.flags & GR_STAGE_TRANSFORM)
                record.texTransform = stage.texTransform;
            records.push_back(record);
            textures.emplace_back(texture);
        }
        records.push_back({GR_STAGE_UNUSED, static_cast<int32_t>(pass.blendMode), GR_STAGE_END, 0, -1, GR_STAGE_UNUSED,
                           GR_STAGE_UNUSED, static_cast<int32_t>(program.pixel->Id()),
                           program.vertex ? static_cast<int32_t>(program.vertex->Id()) : -1});
        programs.push_back(std::move(program));
    }
    return MakeHandle(MakeSorted(std::move(textures),
                                 GrMaterialDescOfPrograms(records, programs, MaterialFlags(flags, sortOrder)), flags,
                                 sortOrder));
}

// ---- Data ----------------------------------------------------------------------------------------------------------

namespace
{
GrRef<CIGrMaterial> CreateFromData(const GrRef<CIGrMaterialData>& data, std::span<const HGrTexture> handles,
                                   std::span<const uint32_t> transforms, uint32_t flags)
{
    Textures textures;
    for (const HGrTexture handle : handles)
    {
        CIGrTexture* texture = GrTextureFromHandle(handle);
        if (!texture)
            return {};
        textures.emplace_back(texture);
    }
    return MakeMaterial(std::move(textures), GrMaterialDescOfData(*data, transforms, DataMaterialFlags(flags)), flags,
                        OPAQUE_ORDER);
}
}

HGrMaterial GrMaterialCreateFromData(std::span<const uint8_t> data, std::span<const HGrTexture> textures,
                                     std::span<const uint32_t> transforms, uint32_t flags)
{
    if (!ED_CHECK(PropIsInteractive()) || !ED_CHECK(!data.empty()) || !ED_CHECK(!(flags & NOT_FOR_DATA)))
        return nullptr;
    const GrRef<CIGrMaterial> material = CreateFromData(GrMaterialDataIntern(data), textures, transforms, flags);
    if (material)
        material->Finish();
    return MakeHandle(material);
}

HGrMaterial GrMaterialCreateFromFile(const FileRef& file, std::span<const HGrTexture> textures,
                                     std::span<const uint32_t> transforms, uint32_t flags)
{
    if (!ED_CHECK(PropIsInteractive()) || !ED_CHECK(!(flags & NOT_FOR_DATA)))
        return nullptr;
    return MakeHandle(CreateFromData(GrMaterialDataFromFile(file), textures, transforms, flags));
}

// ---- Use -----------------------------------------------------------------------------------------------------------

bool GrMaterialIsReady(HGrMaterial material)
{
    CIGrMaterial* object = FromHandle(material);
    return object && GrMaterialIsUsable(*object);
}

GrMaterialDrawInfo GrMaterialGetDrawInfo(CIGrMaterial& material)
{
    material.Finish();
    return material.drawInfo;
}

uint32_t GrMaterialGetTexArrayCount(CIGrMaterial& material)
{
    material.Finish();
    return material.texArrayCount;
}

uint32_t GrMaterialGetTransformCount(CIGrMaterial& material)
{
    material.Finish();
    return material.transformCount;
}

uint32_t GrMaterialPrepare(HGrMaterial material)
{
    CIGrMaterial* object = FromHandle(material);
    if (!object)
        return GR_ID_NONE;
    object->Finish();
    return object->isEnabled ? object->drawInfo.description : GR_ID_NONE;
}

// ---- What device layers ask ----------------------------------------------------------------------------------------

namespace
{
CIGrMaterialDesc* DescFromId(uint32_t material)
{
    return GrIdGetAs<CIGrMaterialDesc>(GR_ID_MATERIAL, material);
}

DdiProgram ProgramFromId(GrIdType type, uint32_t id)
{
    const auto* program = GrIdGetAs<CIGrMaterialProgram>(type, id);
    return program ? program->Program() : DdiProgram{};
}
}

const uint32_t* DdiMaterialGetTextures(uint32_t textureSet, uint32_t* count)
{
    auto* textures = GrIdGetAs<CIGrMaterialTextures>(GR_ID_TEXTURE_SET, textureSet);
    const std::span<const uint32_t> ids = textures ? textures->Ids() : std::span<const uint32_t>();
    *count = static_cast<uint32_t>(ids.size());
    return ids.data();
}

bool DdiMaterialGetPass(uint32_t material, uint32_t pass, uint32_t* counts, GrMatStage* stages, uint32_t* materialFlags,
                        bool* isLast)
{
    // Draws the colour that comes with the vertices.
    constexpr GrMatStage DEFAULT_PASS[] = {{GR_ARG_COLOR_B, 0, GR_STAGE_NONE, 0, -1, -1, -1, -1, -1},
                                           {0, 0, GR_STAGE_END, 0, -1, -1, -1, -1, -1}};
    CIGrMaterialDesc* desc = DescFromId(material);
    *materialFlags = desc ? desc->materialFlags : 0;
    const GrStagePass built = desc ? desc->GetPass(pass, counts, stages) : GrStagePass{};
    *isLast = !built.isBuilt || built.isLast;
    if (built.isBuilt)
        return true;
    counts[pass] = static_cast<uint32_t>(std::size(DEFAULT_PASS));
    std::copy(std::begin(DEFAULT_PASS), std::end(DEFAULT_PASS), stages);
    return false;
}

DdiMaterialChunk DdiMaterialGetChunk(uint32_t material, uint32_t tag)
{
    CIGrMaterialDesc* desc = DescFromId(material);
    if (!desc || !ED_CHECK(desc->IsDataBased()))
        return {};
    const std::span<const uint8_t> chunk = desc->Data()->FindChunk(tag);
    const std::span<const uint32_t> transforms = GrMaterialDescGetTransforms(*desc);
    return {chunk.data(),      static_cast<uint32_t>(chunk.size()),      desc->materialFlags,
            transforms.data(), static_cast<uint32_t>(transforms.size()), desc->Data()->File().has_value()};
}

DdiProgram DdiMaterialGetProgram(uint32_t pixelProgram)
{
    return ProgramFromId(GR_ID_PIXEL_PROGRAM, pixelProgram);
}

DdiProgram DdiMaterialGetProgram2(uint32_t vertexProgram)
{
    return ProgramFromId(GR_ID_VERTEX_PROGRAM, vertexProgram);
}

bool DdiMaterialIsDataBased(uint32_t material)
{
    CIGrMaterialDesc* desc = DescFromId(material);
    return desc && desc->IsDataBased();
}
