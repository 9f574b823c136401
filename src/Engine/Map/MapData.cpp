// Reads, makes and expands map files, kind by kind.
#include "Base/rtl/Log.h"
#include "Base/rtl/Riff.h"
#include "Engine/Map/MapRecord.h"

namespace
{
// In the order in which they are made: later ones use those before them.
using enum MapKindId;
constexpr MapKindId CLIENT_KINDS[] = {HEADER,  PARAMETERS, PROPS,      ZONES,       COLLISION,  CUBE_MAP, TERRAIN,
                                      MISSION, WATER,      PATH,       ENVIRONMENT, LOCATIONS,  LIGHT,    SHORE,
                                      SIGHT,   SOUND,      VISIBILITY, OCCLUDERS,   PATH_ENGINE};
constexpr float KIND_SHARE = 1.0f / std::size(CLIENT_KINDS);

const char* ModeName(MsMode mode)
{
    constexpr const char* names[] = {"Raw", "Stripped", "Bloated"};
    return names[static_cast<size_t>(mode)];
}

// What a file has of one kind. Open as long as the file is.
class KindContent
{
public:
    KindContent(const FileRef& file, HRiff riff, MapKindId kind, MsMode mode)
        : m_file(file), m_riff(riff), m_kind(kind), m_mode(mode), m_data(RiffGetChunk(riff, MapDataChunk(kind, mode)))
    {
    }
    ~KindContent()
    {
        if (!m_data.empty())
            RiffReleaseChunk(m_riff, MapDataChunk(m_kind, m_mode));
    }
    KindContent(const KindContent&) = delete;
    KindContent& operator=(const KindContent&) = delete;

    bool ReadNames(Map& map)
    {
        const uint32_t chunk = MapNamesChunk(m_kind, m_mode);
        const std::span<const uint8_t> stored = RiffGetChunk(m_riff, chunk);
        if (stored.empty())
            return true;
        const bool isSound = MapPath(stored, m_names);
        RiffReleaseChunk(m_riff, chunk);
        map.names.push_back(m_names);
        return isSound || Report("corrupt", "Dependencies");
    }

    bool IsThere() const { return !m_data.empty() || !m_names.IsEmpty(); }
    std::span<const uint8_t> Data() const { return m_data; }
    const MsNames& Names() const { return m_names; }

    // Always false.
    bool Report(const char* what, const char* part) const
    {
        LogPrintW(LOG_FAILURE, u"Map '%s' %S chunk '%S %S %S'", FileShownName(m_file).Text(), what,
                  MapGetKind(m_kind).name, ModeName(m_mode), part);
        return false;
    }

private:
    const FileRef& m_file;
    HRiff m_riff;
    MapKindId m_kind;
    MsMode m_mode;
    std::span<const uint8_t> m_data;
    MsNames m_names;
};

// Null, and a line in the log, when it is no map.
Owned<HRiff> OpenMap(const FileRef& file, std::span<const uint8_t> bytes)
{
    const uint32_t type = RiffGetFileType(bytes);
    Owned<HRiff> riff;
    if (type == MAP_FILE_TYPE_FULL || type == MAP_FILE_TYPE_CLIENT)
        riff = Owned<HRiff>(RiffOpen(RIFF_IN_PLACE | RIFF_WHOLE, bytes));
    if (!riff)
        LogPrintW(LOG_FAILURE, u"Map '%s' is not a valid riff type", FileShownName(file).Text());
    return riff;
}

// What the parameters of a map are enciphered with.
class CipherName
{
public:
    explicit CipherName(const FileRef& file) : m_path(file.path)
    {
        if (!m_path)
            FileIdToNameNoStream(file.id, m_id);
    }
    const char16_t* Text() const { return m_path ? m_path : m_id; }

private:
    const char16_t* m_path;
    char16_t m_id[FILE_ID_NAME_SIZE] = {};
};

bool ReadKind(Map& map, KindContent& content, const MapKind& kind, const char16_t* mapName, MsProgress& progress)
{
    if (!content.ReadNames(map))
        return false;
    if (content.IsThere())
        return kind.import(map, {mapName, content.Data(), content.Names(), progress}) ||
               content.Report("corrupt", "Data");
    if (!kind.create)
        return content.Report("missing", "Data");
    kind.create(map);
    return true;
}

bool BloatKind(Map& scratch, KindContent& content, MapKindId id, HRiff to, MsProgress& progress)
{
    const MapKind& kind = MapGetKind(id);
    if (!content.ReadNames(scratch))
        return false;
    if (!content.IsThere())
        return kind.create || content.Report("missing", "Data");

    Array<uint8_t>* out = RiffBeginChunk(to, MapDataChunk(id, MsMode::BLOATED));
    if (!out)
        return false;
    const bool isDone = !kind.bloat || kind.bloat(scratch, {u"", content.Data(), content.Names(), progress}, *out);
    if (isDone && out->IsEmpty())
        out->Append(content.Data());
    RiffEndChunk(to, MapDataChunk(id, MsMode::BLOATED));
    if (!isDone)
        return content.Report("corrupt", "Data");

    if (!content.Names().IsEmpty())
    {
        const uint32_t names = MapNamesChunk(id, MsMode::BLOATED);
        ByteWriter writer(*RiffBeginChunk(to, names));
        MapPathWrite(content.Names(), writer);
        RiffEndChunk(to, names);
    }
    return true;
}
}

OwnedMap MapDataCreate(const Vec2& size, MsProgress& progress)
{
    auto map = std::make_unique<Map>();
    map->params = MapParamsCreate(size);
    for (const MapKindId id : CLIENT_KINDS)
    {
        progress.Push(KIND_SHARE);
        if (const auto create = MapGetKind(id).create)
            create(*map);
        progress.Pop();
    }
    return map;
}

OwnedMap MapDataRead(const FileRef& file, std::span<const uint8_t> bytes, MsProgress& progress)
{
    const Owned<HRiff> riff = OpenMap(file, bytes);
    if (!riff)
        return nullptr;
    auto map = std::make_unique<Map>();
    map->params = MapParamsCreate({MAP_DEFAULT_SIZE, MAP_DEFAULT_SIZE});
    const CipherName name(file);
    for (const MapKindId id : CLIENT_KINDS)
    {
        progress.Push(KIND_SHARE);
        KindContent content(file, riff.get(), id, MsMode::BLOATED);
        if (!ReadKind(*map, content, MapGetKind(id), name.Text(), progress))
            return nullptr;
        progress.Pop();
    }
    return map;
}

bool MapDataBloat(const FileRef& file, std::span<const uint8_t> bytes, MsProgress& progress, Array<uint8_t>& out)
{
    const Owned<HRiff> from = OpenMap(file, bytes);
    if (!from)
        return false;
    const Owned<HRiff> to(RiffCreate(MAP_FILE_TYPE_CLIENT));
    Map scratch;
    scratch.params = MapParamsCreate({MAP_DEFAULT_SIZE, MAP_DEFAULT_SIZE});
    for (const MapKindId id : CLIENT_KINDS)
    {
        progress.Push(KIND_SHARE);
        KindContent content(file, from.get(), id, MsMode::STRIPPED);
        if (!BloatKind(scratch, content, id, to.get(), progress))
            return false;
        progress.Pop();
    }
    RiffSave(to.get(), out);
    return true;
}

// --- Names of files ---

bool MapPath(std::span<const uint8_t> bytes, MsNames& names)
{
    ByteReader in(bytes);
    const auto header = in.Read<MapNamesHeader>();
    if (in.HasFailed())
    {
        LogPrint(LOG_FAILURE, "MapPath: Invalid size");
        return false;
    }
    if (header.magic != MAP_NAMES_MAGIC && header.magic != MAP_NAMES_OLD_MAGIC)
    {
        LogPrint(LOG_FAILURE, "MapPath: Invalid signature (expected %x, found %x)", MAP_NAMES_MAGIC,
                 header.magic.Get());
        return false;
    }
    constexpr uint32_t version = MapNamesHeader().version;
    if (header.version != version)
    {
        LogPrint(LOG_FAILURE, "MapPath: Invalid version (found %u, expected %u)", uint32_t{header.version}, version);
        return false;
    }

    MsNames found;
    while (in.Left())
    {
        const std::u16string name = BufReadStrW(in);
        if (in.HasFailed() || name.empty() || name.size() > MAP_NAME_LENGTH || found.Count() == MS_NO_NAME)
        {
            LogPrintW(LOG_FAILURE, u"MapPath: Invalid filename '%s'", name.c_str());
            return false;
        }
        found.Add(name);
    }
    names = std::move(found);
    return true;
}

void MapPathWrite(const MsNames& names, ByteWriter& out)
{
    out.Write(MapNamesHeader());
    for (const char16_t* name : names)
        out.Text(std::u16string_view(name));
}
