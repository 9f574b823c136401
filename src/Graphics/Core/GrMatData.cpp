#include "Graphics/Core/GrMatData.h"

#include "Base/rtl/ByteReader.h"
#include "Base/rtl/HashBytes.h"
#include "Base/rtl/Log.h"
#include "Graphics/Core/GrMatFormat.h"
#include "Graphics/Core/GrTexLoad.h"
#include "Graphics/Core/grint.h"

namespace
{
constexpr size_t FILE_HEADER_SIZE = 8, CHUNK_HEADER_SIZE = 8;
constexpr uint32_t MOST_TEX_ARRAYS = 8, MOST_TRANSFORMS = 8;

// ---- Codes of the format -------------------------------------------------------------------------------------------

struct FlagPair
{
    uint32_t code;
    uint32_t flags;
};

constexpr FlagPair HEADER_FLAGS[] = {
    {0x1, GR_MAT_BUMP},    {0x2, GR_MAT_LIT},      {0x4, GR_MAT_LIT},        {0x8, GR_MAT_FRAME | GR_MAT_GENERATED},
    {0x10, GR_MAT_GROUPS}, {0x20, GR_MAT_INPUT_A}, {0x40, GR_MAT_GENERATED}, {0x80, GR_MAT_TRANSLUCENT},
    {0x100, GR_MAT_MIXED},
};

constexpr FlagPair LAYER_FLAGS[] = {
    {0x1, 0x1},       {0x2, 0x2},        {0x200000, 0x4},    {0x4, 0x8},         {0x8, 0x10},
    {0x10, 0x20},     {0x20, 0x40},      {0x40, 0x80},       {0x80, 0x100},      {0x100, 0x200},
    {0x200, 0x400},   {0x400, 0x800},    {0x800, 0x1000},    {0x1000, 0x2000},   {0x2000, 0x4000},
    {0x4000, 0x8000}, {0x8000, 0x10000}, {0x10000, 0x20000}, {0x20000, 0x40000}, {0x100000, GR_LAYER_NO_COLOR},
};

constexpr uint32_t UNKNOWN_SORT_ORDER = 2;

uint32_t MapFlags(std::span<const FlagPair> pairs, uint32_t code)
{
    uint32_t flags = 0;
    for (const FlagPair& pair : pairs)
        if (code & pair.code)
            flags |= pair.flags;
    return flags;
}

// Files may set what doesn't go together; the stages rely on it that it does.
uint32_t MapLayerFlags(uint32_t code)
{
    uint32_t flags = MapFlags(LAYER_FLAGS, code);
    const auto clearIfBoth = [&](uint32_t a, uint32_t b)
    {
        if (flags & a && flags & b)
            flags &= ~(a | b);
    };
    if (std::popcount(flags & GR_LAYER_ALPHA_PARTS) > 1)
        flags &= ~GR_LAYER_ALPHA_PARTS;
    clearIfBoth(GR_LAYER_PART_COLOR, GR_LAYER_LIGHT_COLOR);
    clearIfBoth(GR_LAYER_PART_ALPHA, GR_LAYER_LIGHT_ALPHA);
    if (!(flags & GR_LAYER_ALPHA_PARTS))
        flags &= ~GR_LAYER_INPUTS;
    if (!(flags & GR_LAYER_INPUTS))
        flags &= ~GR_LAYER_ALPHA_PARTS;
    if (!(flags & GR_LAYER_ALPHA_PARTS))
        flags &= ~GR_LAYER_NO_COLOR;     // else nothing of the layer would be left
    return flags;
}

int32_t MapTexArray(int32_t code)
{
    constexpr int32_t LEAST = -3, UNKNOWN = -2;
    return code >= LEAST && code < static_cast<int32_t>(MOST_TEX_ARRAYS) ? code : UNKNOWN;
}
}

// ---- Files ---------------------------------------------------------------------------------------------------------

// Where material data comes from. The file is looked for once, and then read as soon as possible.
class CIGrMaterialFile
{
public:
    CIGrMaterialFile(const FileRef& file, CIGrMaterialData& data);
    ~CIGrMaterialFile() { s_taken -= m_size; }

    // Reads the file when it is there; forced, it waits for it. False when there is no such file.
    bool Load(bool force);
    FileRef File() const { return m_file.File(); }
    CIGrMaterialData& Data() const { return m_data; }

    HashLink inTable;
    ListLink inPending;

private:
    // Of all of them together: ours have less than 1 KB each, but models may name any number.
    static constexpr size_t MOST_BYTES = 32 << 20;
    inline static size_t s_taken = 0;

    PendingFile m_file;
    CIGrMaterialData& m_data;
    size_t m_size = 0;
};

namespace
{
using FileTable = Hash<CIGrMaterialFile, &CIGrMaterialFile::inTable, &CIGrMaterialFile::File, HashByFile>;
using PendingFiles = List<CIGrMaterialFile, &CIGrMaterialFile::inPending>;

FileTable& Files()
{
    static auto& table = *new FileTable;
    return table;
}

PendingFiles& Pending()
{
    static auto& list = *new PendingFiles;
    return list;
}

// What is wrong with a file, or null.
const char* Judge(std::span<const uint8_t> bytes)
{
    constexpr size_t LONGEST = 1 << 20;     // whoever seeks a chunk walks all before it
    if (bytes.size() > LONGEST)
        return "Too much data";
    ByteReader in(bytes);
    const uint32_t signature = in.U32(), version = in.U32();
    if (in.HasFailed())
        return "No or insufficient data";
    if (signature != GR_MAT_SIGNATURE)
        return "Incorrect signature";
    return version == GR_MAT_VERSION ? nullptr : "Incorrect version";
}
}

CIGrMaterialFile::CIGrMaterialFile(const FileRef& file, CIGrMaterialData& data) : m_file(file, {}), m_data(data)
{
    Files().Insert(*this);
    Pending().Append(*this);
}

bool CIGrMaterialFile::Load(bool force)
{
    if (!inPending.IsLinked())
        return true;
    const FileState state = m_file.Look();
    if (state == FileState::OPEN && !force)
        return true;
    inPending.Unlink();
    if (state == FileState::MISSING)
    {
        if (!File().path)
            return true;
        LogPrintW(LOG_FAILURE, u"Material '%s' file not found", File().path);
        return false;
    }

    const FileContent content = m_file.Take();
    const char* reason = Judge(content.Bytes());
    if (!reason && s_taken + content.Bytes().size() > MOST_BYTES)
        reason = "No room beside the others";
    if (reason)
        LogPrint(LOG_FAILURE, "Failed to load material from '%S': %s", FileShownName(File()).Text(), reason);
    else
    {
        m_data.m_bytes.Clear();
        m_data.m_bytes.Append(content.Bytes());
        m_size = content.Bytes().size();
        s_taken += m_size;
    }
    return true;
}

void GrMaterialFilesUpdate()
{
    for (CIGrMaterialFile& file : Pending())
        file.Load(false);
}

GrRef<CIGrMaterialData> GrMaterialDataFromFile(const FileRef& file)
{
    if (const CIGrMaterialFile* known = Files().Find(file))
        return GrRef(&known->Data());
    GrRef data(new CIGrMaterialData);
    data->m_file = std::make_unique<CIGrMaterialFile>(file, *data);
    // Without a file, the next one who asks tries again.
    if (!data->m_file->Load(false))
        data->m_file.reset();
    return data;
}

// ---- Data ----------------------------------------------------------------------------------------------------------

CIGrMaterialData::CIGrMaterialData(std::span<const uint8_t> bytes)
{
    m_bytes.Append(bytes);
}

CIGrMaterialData::~CIGrMaterialData() = default;

std::optional<FileRef> CIGrMaterialData::File() const
{
    return m_file ? std::optional(m_file->File()) : std::nullopt;
}

void CIGrMaterialData::EnsureLoaded()
{
    if (m_file)
        m_file->Load(true);
}

std::span<const uint8_t> CIGrMaterialData::FindChunk(uint32_t tag)
{
    EnsureLoaded();
    if (Judge(m_bytes))
        return {};
    ByteReader in(m_bytes);
    in.Skip(FILE_HEADER_SIZE);
    while (in.Left())
    {
        const std::span<const uint8_t> rest = in.Rest();
        const uint32_t found = in.U32();
        in.Skip(in.U32());
        if (found == tag && !in.HasFailed())
            return rest.first(rest.size() - in.Left());
    }
    return {};
}

std::optional<GrMaterialHeader> CIGrMaterialData::ReadHeader()
{
    struct Stored
    {
        uint8_t texArrayRange;
        uint8_t textureCount;
        uint8_t texTransformRange;
        uint8_t sortOrder;
        uint16_t flags;
        uint16_t cubeTextures;
        std::array<uint32_t, GR_MAT_DATA_LEVELS> masks;
    };
    static_assert(sizeof(Stored) == 24);

    ByteReader in(FindChunk(GR_MAT_HEADER_TAG));
    in.Skip(CHUNK_HEADER_SIZE);
    const auto stored = in.Read<Stored>();
    if (in.HasFailed())
        return std::nullopt;
    if (stored.texArrayRange > MOST_TEX_ARRAYS)
    {
        LogPrintOnce(LOG_DETAIL, __FILE__, __LINE__, "Material texArrayRange %u invalid.",
                     uint32_t{stored.texArrayRange});
        return std::nullopt;
    }
    if (stored.texTransformRange > MOST_TRANSFORMS)
    {
        LogPrintOnce(LOG_DETAIL, __FILE__, __LINE__, "Material texTransformRange %u invalid.",
                     uint32_t{stored.texTransformRange});
        return std::nullopt;
    }
    m_masks = stored.masks;
    return GrMaterialHeader{
        .texArrayCount = stored.texArrayRange,
        .textureCount = stored.textureCount,
        .transformCount = stored.texTransformRange,
        .sortOrder = stored.sortOrder < std::size(GR_MAT_SORT_ORDERS) ? GR_MAT_SORT_ORDERS[stored.sortOrder]
                                                                      : UNKNOWN_SORT_ORDER,
        .flags = MapFlags(HEADER_FLAGS, stored.flags),
        .cubeTextures = stored.cubeTextures,
    };
}

Array<GrMaterialDataLayer> CIGrMaterialData::ReadLayers()
{
    Array<GrMaterialDataLayer> layers;
    ByteReader in(FindChunk(GR_MAT_LAYERS_TAG));
    in.Skip(CHUNK_HEADER_SIZE);
    const uint32_t count = in.U32();
    if (!count || count > GR_STAGE_MOST_LAYERS)
        return layers;

    // Behind the count stand the offsets of five columns, each counted from where it stands itself.
    uint32_t columns[5][GR_STAGE_MOST_LAYERS];
    for (auto& column : columns)
    {
        const size_t field = in.Position();
        in.MoveTo(uint64_t{field} + in.U32());
        in.ReadTo(std::span(column, count));
        in.MoveTo(field + sizeof(uint32_t));
    }
    if (in.HasFailed())
        return layers;

    const std::optional<GrMaterialHeader> header = ReadHeader();
    const uint32_t textures = header ? header->textureCount : 0;
    for (uint32_t layer = 0; layer < count; ++layer)
    {
        const uint32_t operation = columns[0][layer], texture = columns[4][layer];
        layers.Append({.operation = operation < GR_LAYER_OPS ? GR_MAT_OPERATIONS[operation] : 0u,
                       .flags = MapLayerFlags(columns[3][layer]),
                       .texArray = MapTexArray(static_cast<int32_t>(columns[1][layer])),
                       .texTransform = static_cast<int32_t>(columns[2][layer]),
                       .texture = texture < textures ? static_cast<int32_t>(texture) : -1});
    }
    return layers;
}

GrRef<CIGrMaterialData> GrMaterialDataIntern(std::span<const uint8_t> bytes)
{
    static constexpr auto HASH = [](const CIGrMaterialData& data) { return HashBytes(data.m_bytes); };
    static auto& table = *new Hash<CIGrMaterialData, &CIGrMaterialData::m_interned, HASH>;
    const uint32_t hash = HashBytes(bytes);
    if (CIGrMaterialData* data = table.FindHashed(hash, [&](const CIGrMaterialData& data)
                                                  { return std::ranges::equal(data.m_bytes, bytes); }))
        return GrRef(data);
    GrRef data(new CIGrMaterialData(bytes));
    table.InsertHashed(*data, hash);
    return data;
}
