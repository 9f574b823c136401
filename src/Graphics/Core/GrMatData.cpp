#include "Graphics/Core/GrMatData.h"

#include "Base/rtl/HashBytes.h"
#include "Base/rtl/Log.h"
#include "Graphics/Core/GrMatFormat.h"
#include "Graphics/Core/GrTexLoad.h"
#include "Graphics/Core/grint.h"

namespace
{
constexpr size_t FILE_HEADER_SIZE = 8, CHUNK_HEADER_SIZE = 8;
constexpr uint32_t MOST_TEX_ARRAYS = 8, MOST_TRANSFORMS = 8;

template <typename T>
T ReadAt(std::span<const uint8_t> bytes, size_t at)
{
    T value;
    std::memcpy(&value, bytes.data() + at, sizeof(T));
    return value;
}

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
    clearIfBoth(GR_LAYER_COLOR_A, GR_LAYER_COLOR_B);
    clearIfBoth(GR_LAYER_ALPHA_A, GR_LAYER_ALPHA_B);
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

// A material file that is still to be read, and its name for good.
class CIGrMaterialFile
{
public:
    CIGrMaterialFile(const char16_t* fileName, CIGrMaterialData& data);
    ~CIGrMaterialFile()
    {
        HandleCloseSafe(m_file);
        MemFree(m_name);
    }

    // Reads the file when it is there; forced, it waits for it. False when there is no such file.
    bool Load(bool force);
    const char16_t* Name() const { return m_name; }
    CIGrMaterialData& Data() const { return m_data; }

    HashLink inTable;
    ListLink inPending;

private:
    char16_t* const m_name;
    CIGrMaterialData& m_data;
    HFile m_file = nullptr;
};

namespace
{
using FileTable = Hash<CIGrMaterialFile, &CIGrMaterialFile::inTable, &CIGrMaterialFile::Name, HashByTextW>;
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
    if (bytes.size() < FILE_HEADER_SIZE)
        return "No or insufficient data";
    if (ReadAt<uint32_t>(bytes, 0) != GR_MAT_SIGNATURE)
        return "Incorrect signature";
    return ReadAt<uint32_t>(bytes, 4) == GR_MAT_VERSION ? nullptr : "Incorrect version";
}
}

CIGrMaterialFile::CIGrMaterialFile(const char16_t* fileName, CIGrMaterialData& data)
    : m_name(StrDupW(fileName)), m_data(data)
{
    Files().Insert(*this);
    Pending().Append(*this);
}

bool CIGrMaterialFile::Load(bool force)
{
    if (!inPending.IsLinked())
        return true;
    if (!m_file)
        m_file = FileOpen(m_name, FILE_ACCESS_READ);
    if (!m_file)
    {
        inPending.Unlink();
        if (FileNameToId(m_name))
            return true;
        LogPrintW(LOG_FAILURE, u"Material '%s' file not found", m_name);
        return false;
    }
    if (!force && !FileGetSize(m_file))
        return true;

    const std::span<const uint8_t> bytes = FileRead(m_file);
    if (const char* reason = Judge(bytes))
        LogPrint(LOG_FAILURE, "Failed to load material from '%S': %s", FileShownName(m_name).Text(), reason);
    else
    {
        m_data.m_bytes.Clear();
        m_data.m_bytes.Append(bytes);
    }
    FileFreeData(m_file, bytes.data());
    HandleClose(std::exchange(m_file, nullptr));
    inPending.Unlink();
    return true;
}

void GrMaterialFilesUpdate()
{
    for (CIGrMaterialFile& file : Pending())
        file.Load(false);
}

GrRef<CIGrMaterialData> GrMaterialDataFromFile(const char16_t* fileName)
{
    if (const CIGrMaterialFile* file = Files().Find(fileName))
        return GrRef(&file->Data());
    GrRef data(new CIGrMaterialData);
    data->m_file = std::make_unique<CIGrMaterialFile>(fileName, *data);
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

const char16_t* CIGrMaterialData::FileName() const
{
    return m_file ? m_file->Name() : nullptr;
}

void CIGrMaterialData::EnsureLoaded()
{
    if (m_file)
        m_file->Load(true);
}

std::span<const uint8_t> CIGrMaterialData::FindChunk(uint32_t tag)
{
    EnsureLoaded();
    std::span<const uint8_t> rest = m_bytes;
    if (Judge(rest))
        return {};
    rest = rest.subspan(FILE_HEADER_SIZE);
    while (rest.size() >= CHUNK_HEADER_SIZE)
    {
        const size_t size = CHUNK_HEADER_SIZE + size_t{ReadAt<uint32_t>(rest, 4)};
        if (size > rest.size())
            return {};
        if (ReadAt<uint32_t>(rest, 0) == tag)
            return rest.first(size);
        rest = rest.subspan(size);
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

    const std::span<const uint8_t> chunk = FindChunk(GR_MAT_HEADER_TAG);
    if (chunk.size() < CHUNK_HEADER_SIZE + sizeof(Stored))
        return std::nullopt;
    const auto stored = ReadAt<Stored>(chunk, CHUNK_HEADER_SIZE);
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
    // Behind the count stand five offsets, each counted from where it stands itself.
    constexpr size_t ARRAYS = 5;
    constexpr size_t COUNT_SIZE = sizeof(uint32_t);
    Array<GrMaterialDataLayer> layers;
    std::span<const uint8_t> body = FindChunk(GR_MAT_LAYERS_TAG);
    if (body.size() < CHUNK_HEADER_SIZE + COUNT_SIZE + ARRAYS * sizeof(uint32_t))
        return layers;
    body = body.subspan(CHUNK_HEADER_SIZE);
    const auto count = ReadAt<uint32_t>(body, 0);
    if (!count || count > GR_STAGE_MOST_LAYERS)
        return layers;

    size_t starts[ARRAYS];
    for (size_t i = 0; i < ARRAYS; ++i)
    {
        const size_t at = COUNT_SIZE + i * sizeof(uint32_t);
        starts[i] = at + ReadAt<uint32_t>(body, at);
        if (starts[i] + count * sizeof(uint32_t) > body.size())
            return layers;
    }

    const std::optional<GrMaterialHeader> header = ReadHeader();
    const uint32_t textures = header ? header->textureCount : 0;
    for (uint32_t layer = 0; layer < count; ++layer)
    {
        const auto read = [&](size_t array)
        { return ReadAt<uint32_t>(body, starts[array] + layer * sizeof(uint32_t)); };
        const uint32_t operation = read(0), texture = read(4);
        layers.Append({.operation = operation < GR_LAYER_OPS ? GR_MAT_OPERATIONS[operation] : 0u,
                       .flags = MapLayerFlags(read(3)),
                       .texArray = MapTexArray(static_cast<int32_t>(read(1))),
                       .texTransform = static_cast<int32_t>(read(2)),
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
