#include "Model/Amet.h"

#include "Base/rtl/Log.h"
#include "Base/rtl/Path.h"
#include "Base/rtl/Str.h"
#include "Graphics/Core/GrBuild.h"
#include "Graphics/Core/GrMatConst.h"
#include "Graphics/Core/GrTex.h"
#include "Model/MdlInt.h"
#include "Platform/Os/OsPath.h"
#include "Win/System.h"

#include <algorithm>

namespace
{
constexpr uint32_t SIGNATURE = 0x54454D41;     // "AMET"
constexpr uint32_t VERSION = 1;

// Offsets count from where they stand themselves.
struct Header
{
    uint32_t signature;
    uint32_t version;
    uint32_t size;     // less than that of the file
    uint32_t flags;
    uint32_t effectCount;
    uint32_t words;
    uint32_t spare24;
    uint32_t effects;
    uint32_t materialCount;
    uint32_t materials;
    uint32_t substitutes;
    uint32_t spare44;
    uint32_t constantNames;
    uint32_t textureCount;
    uint32_t textures;
    uint32_t colorCount;
    uint32_t colors;
    uint32_t spare68;
    uint32_t values;
};
static_assert(sizeof(Header) == 76);
constexpr uint32_t NAMES_IDS = 0x1;

struct EffectRecord
{
    uint32_t flags;
    uint32_t layerCount;
    uint32_t operations;
    uint32_t textureKinds;
    uint32_t textures;
    uint32_t layerFlags;
    uint32_t coordinates;
};
static_assert(sizeof(EffectRecord) == 28);
constexpr uint32_t EFFECT_TINTS = 0x1, EFFECT_PROJECTS = 0x2;
constexpr uint32_t LAYER_COLOR = 0, LAYER_TEXTURE = 1, LAYER_PLAIN = 2;

struct SubstRecord
{
    uint32_t material;     // an id, or the offset of a name
    uint32_t textureCount;
    uint32_t textureKinds;
    uint32_t textures;
    uint32_t parameterCount;
    uint32_t constantNames;
    uint32_t parameterKinds;
    uint32_t values;
};
static_assert(sizeof(SubstRecord) == 32);
constexpr uint32_t TEXTURE_OF_TABLE = 1, TEXTURE_OF_MATERIAL = 2;
constexpr uint32_t PARAMETER_FIXED = 3, PARAMETER_OF_MATERIAL = 4;

// Reads what offsets lead to. After the first one that leads out of the file all answers are empty.
class OffsetReader
{
public:
    explicit OffsetReader(std::span<const uint8_t> bytes) : m_in(bytes) {}

    template <typename Record>
    Record At(uint32_t place)
    {
        m_in.MoveTo(place);
        return m_in.Read<Record>();
    }
    // The place that an offset leads to; it may lie before the offset.
    uint32_t Follow(uint32_t offset) { return offset + At<uint32_t>(offset); }

    template <typename Record>
    std::vector<Record> List(uint32_t offset, uint32_t count)
    {
        if (count == 0)
            return {};
        m_in.MoveTo(Follow(offset));
        Charge(count);
        return m_in.ReadList<Record>(count);
    }
    // The places that a list of offsets leads to.
    std::vector<uint32_t> Places(uint32_t offset, uint32_t count)
    {
        std::vector<uint32_t> places = List<uint32_t>(offset, count);
        uint32_t place = places.empty() ? 0 : Follow(offset);
        for (uint32_t& one : places)
        {
            one += place;
            place += sizeof one;
        }
        return places;
    }
    std::u16string Text(uint32_t place)
    {
        m_in.MoveTo(place);
        std::u16string text = BufReadStrW(m_in);
        Charge(text.size());
        return text;
    }
    std::string NarrowText(uint32_t place)
    {
        m_in.MoveTo(place);
        const std::string_view text = BufReadStrA(m_in);
        Charge(text.size());
        return std::string(text);
    }

    // Lists may lie over one another, so a small file could name far more than it holds.
    void Charge(size_t count)
    {
        constexpr size_t MOST_VALUES = 1 << 18;
        m_values += count;
        if (m_values > MOST_VALUES)
            m_in.Fail();
    }

    void Fail() { m_in.Fail(); }
    bool HasFailed() const { return m_in.HasFailed(); }

private:
    ByteReader m_in;
    size_t m_values = 0;
};

std::u16string FindArtRoot()
{
    constexpr char16_t VARIABLE[] = u"%ArtRoot%";     // stays as it is when there is none
    char16_t folder[PATH_SIZE] = {};
    ExpandEnvironmentStringsW(VARIABLE, folder, PATH_SIZE);
    return folder[0] && StrCompareW(folder, VARIABLE) != 0 ? folder : u"C:\\art\\";
}

std::u16string NameOfId(FileId file)
{
    char16_t name[FILE_ID_NAME_SIZE] = {};
    if (file != FILE_ID_NONE)
        FileIdToNameNoStream(file, name);
    return name;
}

class TableReader
{
public:
    explicit TableReader(std::span<const uint8_t> bytes)
        : m_in(bytes), m_header(m_in.At<Header>(0)), m_table(std::make_shared<ModelEffectTable>())
    {
    }

    std::shared_ptr<const ModelEffectTable> Read()
    {
        m_table->namesIds = m_header.flags & NAMES_IDS;
        m_table->artRoot = FindArtRoot();
        for (const std::u16string& name : Names(offsetof(Header, textures), m_header.textureCount))
        {
            if (name.empty())
                m_in.Fail();
            else
                m_table->textures.emplace_back(GrTextureLoad(FileOf(name).c_str()));
        }
        for (const uint32_t color : m_in.List<uint32_t>(offsetof(Header, colors), m_header.colorCount))
            m_table->colors.emplace_back(GrBuildColorTexture(color));
        m_table->materials = Names(offsetof(Header, materials), m_header.materialCount);

        const auto words = m_in.List<uint32_t>(offsetof(Header, words), m_header.effectCount);
        const auto effects = m_in.Places(offsetof(Header, effects), m_header.effectCount);
        const auto substitutes = m_in.Places(offsetof(Header, substitutes), m_header.effectCount);
        for (size_t i = 0; i < words.size() && !m_in.HasFailed(); ++i)
        {
            ModelEffect effect = ReadEffect(effects[i]);
            effect.word = words[i];
            for (uint32_t material = 0; material < m_header.materialCount && !m_in.HasFailed(); ++material)
                effect.substitutes.push_back(ReadSubst(substitutes[i] + material * sizeof(SubstRecord)));
            m_table->effects.push_back(std::move(effect));
        }
        return m_in.HasFailed() ? nullptr : m_table;
    }

private:
    std::vector<std::u16string> Names(uint32_t offset, uint32_t count)
    {
        std::vector<std::u16string> names;
        if (m_table->namesIds)
            for (const FileId id : m_in.List<FileId>(offset, count))
                names.push_back(NameOfId(id));
        else
            for (const uint32_t place : m_in.Places(offset, count))
                names.push_back(m_in.Text(place));
        return names;
    }

    std::u16string FileOf(const std::u16string& name) const
    {
        if (m_table->namesIds || name.empty())
            return name;
        char16_t path[PATH_SIZE];
        PathJoin(path, m_table->artRoot.c_str(), name.c_str(), PATH_SIZE);
        return path;
    }

    ModelEffect ReadEffect(uint32_t place)
    {
        const auto record = m_in.At<EffectRecord>(place);
        const auto column = [&](size_t field)
        { return m_in.List<uint32_t>(place + static_cast<uint32_t>(field), record.layerCount); };
        const auto operations = column(offsetof(EffectRecord, operations));
        const auto kinds = column(offsetof(EffectRecord, textureKinds));
        const auto textures = column(offsetof(EffectRecord, textures));
        const auto flags = column(offsetof(EffectRecord, layerFlags));
        const auto coordinates = column(offsetof(EffectRecord, coordinates));

        ModelEffect effect = {0, (record.flags & EFFECT_TINTS) != 0, (record.flags & EFFECT_PROJECTS) != 0, {}, {}};
        for (uint32_t i = 0; i < record.layerCount && !m_in.HasFailed(); ++i)
        {
            const auto texArray = ModelConvertTextureIndex(static_cast<int32_t>(coordinates[i]));
            if (!texArray || kinds[i] > LAYER_PLAIN)
                m_in.Fail();
            else
                effect.layers.push_back({kinds[i] == LAYER_PLAIN ? nullptr : Texture(kinds[i], textures[i]),
                                         ModelConvertTextureOp(operations[i]), ModelConvertStageFlags(flags[i]),
                                         *texArray, 0});
        }
        return effect;
    }

    HGrTexture Texture(uint32_t kind, uint32_t index)
    {
        const auto& list = kind == LAYER_COLOR ? m_table->colors : m_table->textures;
        if (index < list.size())
            return list[index].get();
        m_in.Fail();
        return nullptr;
    }

    ModelEffectSubst ReadSubst(uint32_t place)
    {
        m_in.Charge(1);
        const auto record = m_in.At<SubstRecord>(place);
        ModelEffectSubst subst;
        if (!m_table->namesIds)
            subst.material = FileOf(m_in.Text(place + record.material));
        else
            subst.material = NameOfId(FileId{record.material});

        const auto column = [&](size_t field, uint32_t count)
        { return m_in.List<uint32_t>(place + static_cast<uint32_t>(field), count); };
        const auto textureKinds = column(offsetof(SubstRecord, textureKinds), record.textureCount);
        const auto textures = column(offsetof(SubstRecord, textures), record.textureCount);
        for (uint32_t i = 0; i < record.textureCount && !m_in.HasFailed(); ++i)
        {
            if (textureKinds[i] == TEXTURE_OF_TABLE)
                subst.textures.push_back({Texture(LAYER_TEXTURE, textures[i]), 0});
            else if (textureKinds[i] == TEXTURE_OF_MATERIAL)
                subst.textures.push_back({nullptr, textures[i]});
            else
                m_in.Fail();
        }

        const auto names = column(offsetof(SubstRecord, constantNames), record.parameterCount);
        const auto kinds = column(offsetof(SubstRecord, parameterKinds), record.parameterCount);
        const auto values = column(offsetof(SubstRecord, values), record.parameterCount);
        for (uint32_t i = 0; i < record.parameterCount && !m_in.HasFailed(); ++i)
        {
            if (kinds[i] == PARAMETER_FIXED)
                subst.constants.push_back(ReadConstant(names[i], values[i]));
            else if (kinds[i] == PARAMETER_OF_MATERIAL)
                subst.parameters.push_back(values[i]);
        }
        return subst;
    }

    ModelEffectSubst::Constant ReadConstant(uint32_t name, uint32_t value)
    {
        const uint32_t names = m_in.Follow(offsetof(Header, constantNames));
        const std::string text = m_in.NarrowText(m_in.Follow(names + name * sizeof(uint32_t)));
        const uint32_t values = m_in.Follow(offsetof(Header, values));
        const auto vector = m_in.At<GrVector4>(values + value * sizeof(GrVector4));
        if (text.empty() || !MdlIsUsable(vector))
            m_in.Fail();
        return {m_in.HasFailed() ? GrMatConst{} : GrMatConstDefineVector(text.c_str()), vector};
    }

    OffsetReader m_in;
    const Header m_header;
    const std::shared_ptr<ModelEffectTable> m_table;
};

// What effects look like, for models of the archive and for those beside it.
struct Tables
{
    std::shared_ptr<const ModelEffectTable> byId;
    std::shared_ptr<const ModelEffectTable> byPath;
};
Tables& AllTables()
{
    static Tables& tables = *new Tables;
    return tables;
}

std::shared_ptr<const ModelEffectTable> ModelEffectsLoadFile(const FileRef& file)
{
    const FileContent content(file);
    auto table = AmetRead(content.Bytes());
    if (!table)
        LogPrint(LOG_FAILURE, "ModelEffectsInitialize() failed on file '%S'", FileShownName(file).Text());
    return table;
}

// As the table lists a material: by its file's id, or its lower-case way from the folder of all art.
std::u16string MaterialKey(const ModelEffectTable& table, const std::u16string& material)
{
    if (table.namesIds)
        return NameOfId(FileNameToId(material.c_str()));
    char16_t path[PATH_SIZE];
    if (!FileRef(material.c_str()).path ||
        !PathMakeRelative(path, PATH_IS_FOLDER, table.artRoot.c_str(), 0, material.c_str(), PATH_SIZE))
        return {};
    StrLowerW(path, PATH_SIZE);
    const std::u16string_view key = path;
    return std::u16string(key.starts_with(u".\\") ? key.substr(2) : key);
}
}

bool AmetValidate(std::span<const uint8_t> bytes)
{
    constexpr size_t LEAST = 12;
    ByteReader in(bytes);
    const auto [signature, version, size] = in.Read<std::array<uint32_t, 3>>();
    if (bytes.size() <= LEAST || signature != SIGNATURE)
        return false;
    if (version != VERSION)
        LogPrint(LOG_DETAIL, "Amet: Incorrect data version %u, current version is %u.", version, VERSION);
    return version == VERSION && size < bytes.size();
}

std::shared_ptr<const ModelEffectTable> AmetRead(std::span<const uint8_t> bytes)
{
    return AmetValidate(bytes) ? TableReader(bytes).Read() : nullptr;
}

void ModelEffectsInitialize(FileId file, const char16_t* path)
{
    ModelEffectsClear();
    if (file != FILE_ID_NONE)
        AllTables().byId = ModelEffectsLoadFile(file);
    if (path)
        AllTables().byPath = ModelEffectsLoadFile(path);
}

void ModelEffectsClear()
{
    AllTables() = {};
}

std::shared_ptr<const ModelEffectTable> ModelEffectsGetTable(const MdlGeometryContent& geometry)
{
    return geometry.options & MDL_GEOMETRY_BY_PATH ? AllTables().byPath : AllTables().byId;
}

const ModelEffect* ModelEffectsFindEntry(const ModelEffectTable* table, uint32_t word)
{
    if (!table)
        return nullptr;
    const auto found = std::ranges::find(table->effects, word, &ModelEffect::word);
    return found != table->effects.end() ? &*found : nullptr;
}

const ModelEffectSubst* ModelEffectsFindSubst(const ModelEffectTable& table, const ModelEffect& effect,
                                              const std::u16string& material, const FileRef& model)
{
    const std::u16string key = MaterialKey(table, material);
    if (key.empty())
    {
        LogPrint(LOG_INFO, "unable to create effect key for model %S", FileShownName(model).Text());
        return nullptr;
    }
    const auto found = std::ranges::find(table.materials, key);
    if (found != table.materials.end())
    {
        const ModelEffectSubst& subst = effect.substitutes[static_cast<size_t>(found - table.materials.begin())];
        if (!subst.material.empty())
            return &subst;
    }
    LogPrint(LOG_INFO, "binary material '%S' lacks effect entry for 0x%x",
             FileShownName(table.namesIds ? FileRef(FileNameToId(key.c_str())) : FileRef(key.c_str())).Text(),
             effect.word);
    return nullptr;
}
