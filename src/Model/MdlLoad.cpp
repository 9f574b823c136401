#include "Base/rtl/Log.h"
#include "Base/rtl/Path.h"
#include "Base/rtl/Riff.h"
#include "Base/rtl/Str.h"
#include "Model/MdlDecomp.h"
#include "Model/MdlInt.h"
#include "Platform/Os/OsPath.h"

#include <iterator>
#include <map>

namespace
{
// Models of one geoset with fewer vertices are drawn as fast as a picture of them, and flat ones look wrong as one.
constexpr uint32_t IMPOSTOR_LEAST_VERTICES = 300;
constexpr float IMPOSTOR_LEAST_HEIGHT = 2;

// Names that differ only in the case of letters mean one file.
using RecordCache = Hash<MdlRecord, &MdlRecord::cached, &MdlRecord::Name, HashByTextIW>;
struct LessByName
{
    bool operator()(const std::u16string& a, const std::u16string& b) const
    {
        return StrCompareIW(a.c_str(), b.c_str()) < 0;
    }
};

// What was loaded. Records leave when they end, motions with the last skeleton that uses them.
struct FileCache
{
    RecordCache skeletons;
    RecordCache geometries;
    std::map<std::u16string, std::weak_ptr<const MdlMotion>, LessByName> motions;

    RecordCache& Records(MdlKind kind) { return kind == MdlKind::SKELETON ? skeletons : geometries; }
};
FileCache& Cache()
{
    static FileCache& cache = *new FileCache;
    return cache;
}

// A chunked file, read whole. The chunks stay as long as it does.
class OpenModel
{
public:
    explicit OpenModel(HFile file) : m_content(Owned<HFile>(file))
    {
        if (MdlIsModelType(RiffGetFileType(m_content.Bytes())))
            m_riff.reset(RiffOpen(RIFF_IN_PLACE, m_content.Bytes()));
    }
    OpenModel(const OpenModel&) = delete;
    OpenModel& operator=(const OpenModel&) = delete;
    ~OpenModel()
    {
        for (const uint32_t id : m_chunks)
            RiffReleaseChunk(m_riff.get(), id);
    }

    bool IsOpen() const { return static_cast<bool>(m_content); }
    bool IsModel() const { return m_riff != nullptr; }

    std::span<const uint8_t> Chunk(MdlChunk id)
    {
        const std::span<const uint8_t> chunk = RiffGetChunk(m_riff.get(), id);
        if (!chunk.empty())
            m_chunks.push_back(id);
        return chunk;
    }

private:
    FileContent m_content;
    Owned<HRiff> m_riff;
    std::vector<uint32_t> m_chunks;
};

struct LoadedSkeleton
{
    MdlResult result = MDL_LOADED;
    std::shared_ptr<MdlSkeletonContent> content = std::make_shared<MdlSkeletonContent>();
    MdlNames animationFiles;
};
LoadedSkeleton ReadSkeleton(OpenModel& file)
{
    LoadedSkeleton loaded;
    const std::span<const uint8_t> chunk = file.Chunk(MDL_SKELETON);
    if (chunk.empty())
        return loaded;
    MdlSkeletonContent& content = *loaded.content;
    content.memory = std::make_shared<MdlMemory>(chunk.size());
    loaded.animationFiles = ModelReadStringList(file.Chunk(MDL_ANIMATION_FILES), *content.memory);
    const MdlSkeletonNames names = {ModelReadStringList(file.Chunk(MDL_SOUNDS), *content.memory),
                                    ModelReadStringList(file.Chunk(MDL_ATTACHED_MODELS), *content.memory),
                                    loaded.animationFiles.size()};
    loaded.result = MdlReadSkeleton(chunk, names, content);
    return loaded;
}

// The motion of an animation file; null when that has none for such a skeleton.
std::shared_ptr<const MdlMotion> LoadMotion(const std::u16string& name, const MdlSkeletonContent& skeleton)
{
    auto& motions = Cache().motions;
    std::erase_if(motions, [](const auto& entry) { return entry.second.expired(); });

    std::shared_ptr<const MdlMotion> motion;
    if (const auto known = motions.find(name); known != motions.end())
        motion = known->second.lock();
    else
    {
        OpenModel file(ModelFileRebloat(name.c_str()));
        if (!file.IsModel())
            return nullptr;
        const LoadedSkeleton loaded = ReadSkeleton(file);
        if (loaded.result != MDL_LOADED || loaded.content->sequences.empty() ||
            loaded.content->identity != skeleton.identity)
            return nullptr;
        motion = loaded.content->motions.front();
        motions[name] = motion;
    }
    return motion->bones.size() == skeleton.motions.front()->bones.size() ? motion : nullptr;
}

MdlResult LoadMotions(LoadedSkeleton& loaded, const char16_t* modelName)
{
    for (const char16_t* name : loaded.animationFiles)
    {
        const std::shared_ptr<const MdlMotion> motion = LoadMotion(MdlResolveName(name, modelName), *loaded.content);
        if (!motion)
        {
            LogPrint(LOG_FAILURE, "Model: load failed on '%S' (%u)", FileShownName(modelName).Text(), MDL_NO_ANIMATION);
            return MDL_BYTES_LEFT;
        }
        loaded.content->motions.push_back(motion);
    }
    return MDL_LOADED;
}

struct LoadedGeometry
{
    MdlResult result = MDL_LOADED;
    std::shared_ptr<MdlGeometryContent> content = std::make_shared<MdlGeometryContent>();
};
LoadedGeometry ReadGeometry(OpenModel& file, bool isByPath)
{
    LoadedGeometry loaded;
    const std::span<const uint8_t> chunk = file.Chunk(MDL_GEOMETRY);
    if (chunk.empty())
        return loaded;
    MdlGeometryContent& content = *loaded.content;
    content.memory = std::make_shared<MdlMemory>(chunk.size());
    content.textureNames = ModelReadStringList(file.Chunk(MDL_TEXTURES), *content.memory);
    content.binaryMaterialNames = ModelReadStringList(file.Chunk(MDL_BINARY_MATERIALS), *content.memory);
    if (isByPath)
        content.options |= MDL_GEOMETRY_BY_PATH;
    loaded.result = MdlReadGeometry(chunk, content);
    return loaded;
}

bool IsWorthImpostor(const MdlGeometryContent& geometry, const MdlSkeletonContent& skeleton)
{
    if (geometry.geosets.empty())
        return true;
    const ModelCylinder& body = skeleton.cylinders[MODEL_CYLINDER_BODY];
    uint64_t vertices = 0;
    for (const MdlGeoset& geoset : geometry.geosets)
        vertices += geoset.vertexCount;
    const size_t parts = geometry.geosets.size() + geometry.lightning.size() + geometry.cloth.size() +
                         geometry.emitters.size() + geometry.streakSets.size();
    return body.top - body.bottom >= IMPOSTOR_LEAST_HEIGHT && (vertices >= IMPOSTOR_LEAST_VERTICES || parts >= 2);
}

// Logs what failed, which is then empty.
template <typename Loaded>
bool IsWhole(Loaded& loaded, const char16_t* name)
{
    if (loaded.result == MDL_LOADED)
        return true;
    LogPrint(LOG_FAILURE, "Model: load failed on '%S' (%u)", FileShownName(name).Text(), loaded.result);
    loaded = {};
    return false;
}

// Fills the records that are there. False when something in the file was damaged.
bool Fill(OpenModel& file, const char16_t* name, MdlSkeleton* skeleton, MdlGeometry* geometry)
{
    bool isWhole = true;
    LoadedSkeleton bones;
    if (skeleton)
    {
        bones = ReadSkeleton(file);
        if (bones.result == MDL_LOADED)
            bones.result = LoadMotions(bones, name);
        isWhole = IsWhole(bones, name);
    }
    LoadedGeometry shape;
    if (geometry)
    {
        shape = ReadGeometry(file, FileNameToId(name) == FILE_ID_NONE);
        isWhole &= IsWhole(shape, name);
    }
    if (skeleton && geometry && !IsWorthImpostor(*shape.content, *bones.content))
        bones.content->mayBeImpostor = false;

    if (skeleton)
        skeleton->content = std::move(bones.content);
    if (geometry)
        geometry->SetContent(std::move(shape.content));
    return isWhole;
}

void LoadFile(const char16_t* name, MdlSkeleton* skeleton, MdlGeometry* geometry)
{
    {
        OpenModel file(ModelFileRebloat(name));
        if (!file.IsOpen())
            return;
        if (!file.IsModel())
        {
            LogPrint(LOG_FAILURE, "Model: invalid model file '%S'", FileShownName(name).Text());
            return;
        }
        if (Fill(file, name, skeleton, geometry))
            return;
    }

    // It may have been expanded by another version, or have been damaged later.
    const FileId id = FileNameToId(name);
    if (id == FILE_ID_NONE || !FileArchiveFindStream(nullptr, id, MDL_STREAM_COMPACT))
        return;
    LogPrint(LOG_INFO, "Model: rebloating '%S'", FileShownName(name).Text());
    MdlExpandFile(id);
    if (OpenModel file(ModelFileRebloat(name)); file.IsModel())
        Fill(file, name, skeleton, geometry);
}

// A record of the cache; a new one is empty.
template <typename Record>
GrRef<Record> FindOrCreate(MdlKind kind, const char16_t* name, Record*& created)
{
    RecordCache& records = Cache().Records(kind);
    if (MdlRecord* known = records.Find(name))
        return GrRef<Record>(static_cast<Record*>(known));
    created = new Record(name);
    records.Insert(*created);
    return GrRef<Record>(created);
}
}

MdlFileRecords ModelFileLoad(const char16_t* name, uint32_t parts)
{
    MdlFileRecords records;
    MdlSkeleton* newSkeleton = nullptr;
    MdlGeometry* newGeometry = nullptr;
    if (!ED_CHECK(name))
        return records;
    if (parts & MDL_LOAD_SKELETON)
        records.skeleton = FindOrCreate<MdlSkeleton>(MdlKind::SKELETON, name, newSkeleton);
    if (parts & MDL_LOAD_GEOMETRY)
        records.geometry = FindOrCreate<MdlGeometry>(MdlKind::GEOMETRY, name, newGeometry);
    if (newSkeleton || newGeometry)
        LoadFile(name, newSkeleton, newGeometry);
    return records;
}

bool ModelFileCacheFind(MdlKind kind, const char16_t* name)
{
    return Cache().Records(kind).Find(name);
}

HFile ModelFileRebloat(const char16_t* name, MdlMissing missing)
{
    FileError error = FILE_ERROR_NONE;
    const FileId id = FileNameToId(name);
    const auto open = [&]
    {
        return id == FILE_ID_NONE
                   ? FileOpen(name, FILE_ACCESS_READ, &error)
                   : FileOpenArchiveEntry(nullptr, id, MDL_STREAM_BLOATED_MODEL, FILE_ACCESS_READ, &error);
    };
    HFile file = open();
    if (file || missing == MdlMissing::LEAVE)
        return file;
    if (id != FILE_ID_NONE && MdlExpandFile(id))
        file = open();
    if (!file)
        LogPrint(LOG_FAILURE, "Model: file '%S' could not be opened (%u)", FileShownName(name).Text(), error);
    return file;
}

bool MdlExpandFile(FileId id)
{
    const FileContent compact({id, MDL_STREAM_COMPACT});
    if (compact)
        ModelBloatFile(id, compact.Bytes());
    return static_cast<bool>(compact);
}

std::u16string MdlResolveName(const char16_t* name, const char16_t* modelName)
{
    if (FileNameToId(modelName) != FILE_ID_NONE || FileNameToId(name) != FILE_ID_NONE || !PathIsRelative(name))
        return name;
    char16_t folder[PATH_SIZE];
    char16_t path[PATH_SIZE];
    PathGetFolder(folder, modelName, std::size(folder));
    PathJoin(path, folder, name, std::size(path));
    return path;
}

MdlNames ModelReadStringList(std::span<const uint8_t> chunk, MdlMemory& memory)
{
    ByteReader in(chunk);
    const uint32_t count = in.U32();
    const auto text = memory.Read<char16_t>(in, in.Left() / sizeof(char16_t));
    if (count == 0 || count > text.size())
        return {};

    const std::span<const char16_t*> names = memory.New<const char16_t*>(count);
    auto next = text.begin();
    for (const char16_t*& name : names)
    {
        const auto end = std::find(next, text.end(), u'\0');
        if (end == text.end())
            return {};
        name = &*next;
        next = end + 1;
    }
    return names;
}
