#include "Base/rtl/Log.h"
#include "Base/rtl/Path.h"
#include "Base/rtl/Str.h"
#include "Model/MdlChunks.h"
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

using RecordCache = Hash<MdlRecord, &MdlRecord::cached, &MdlRecord::File, HashByFile>;

// What was loaded. Records leave when they end, motions with the last skeleton that uses them.
struct FileCache
{
    RecordCache skeletons;
    RecordCache geometries;
    struct Motion
    {
        std::weak_ptr<const MdlMotion> motion;
        MdlIdentity identity;     // of the skeletons that it moves
    };
    std::map<std::u16string, Motion> motions;     // by name

    RecordCache& Records(MdlKind kind) { return kind == MdlKind::SKELETON ? skeletons : geometries; }
};
FileCache& Cache()
{
    static FileCache& cache = *new FileCache;
    return cache;
}

// The parts of a model are streams of their own, whichever one a name tells: a file has hundreds of names.
FileRef WithoutStream(const FileRef& file)
{
    return file.path ? file : FileRef(file.id);
}

struct LoadedSkeleton
{
    MdlResult result = MDL_LOADED;
    std::shared_ptr<MdlSkeletonContent> content = std::make_shared<MdlSkeletonContent>();
    MdlNames animationFiles;
};
LoadedSkeleton ReadSkeleton(MdlChunks& file)
{
    LoadedSkeleton loaded;
    const std::span<const uint8_t> chunk = file.Get(MDL_SKELETON);
    if (chunk.empty())
        return loaded;
    MdlSkeletonContent& content = *loaded.content;
    content.memory = std::make_shared<MdlMemory>(chunk.size());
    loaded.animationFiles = ModelReadStringList(file.Get(MDL_ANIMATION_FILES), *content.memory);
    const MdlSkeletonNames names = {ModelReadStringList(file.Get(MDL_SOUNDS), *content.memory),
                                    ModelReadStringList(file.Get(MDL_ATTACHED_MODELS), *content.memory),
                                    loaded.animationFiles.size()};
    loaded.result = ModelFileParseSkeleton(chunk, names, content);
    return loaded;
}

LoadedSkeleton ReadSkeletonOfFile(std::span<const uint8_t> bytes)
{
    MdlChunks chunks(bytes);
    if (MdlIsModelType(RiffGetFileType(bytes)) && chunks.IsOpen())
        return ReadSkeleton(chunks);
    LoadedSkeleton none;
    none.result = MDL_CUT_OFF;
    return none;
}

FileCache::Motion ReadMotion(const std::u16string& name, std::shared_ptr<const MdlMotion>& motion)
{
    const auto read = [&name]
    { return ReadSkeletonOfFile(FileContent(Owned<HFile>(ModelFileRebloat(name.c_str()))).Bytes()); };
    LoadedSkeleton loaded = read();
    if (loaded.result != MDL_LOADED && MdlExpandFile(FileNameToId(name.c_str())))     // as for models: see LoadFile
        loaded = read();
    if (loaded.result == MDL_LOADED && !loaded.content->sequences.empty())
        motion = loaded.content->motions.front();
    return {motion, loaded.content->identity};
}

// The motion of an animation file; null when that has none for such a skeleton.
std::shared_ptr<const MdlMotion> LoadMotion(const std::u16string& name, const MdlSkeletonContent& skeleton)
{
    auto& motions = Cache().motions;
    std::erase_if(motions, [](const auto& entry) { return entry.second.motion.expired(); });

    std::shared_ptr<const MdlMotion> motion;
    const auto fits = [&](const FileCache::Motion& known)
    {
        return motion && known.identity == skeleton.identity &&
               motion->bones.size() == skeleton.motions.front()->bones.size();
    };
    if (const auto known = motions.find(name); known != motions.end())
    {
        motion = known->second.motion.lock();
        return fits(known->second) ? motion : nullptr;
    }
    const FileCache::Motion read = ReadMotion(name, motion);
    if (!fits(read))
        return nullptr;
    motions[name] = read;
    return motion;
}

MdlResult LoadMotions(LoadedSkeleton& loaded, const FileRef& model)
{
    for (const char16_t* name : loaded.animationFiles)
    {
        const std::shared_ptr<const MdlMotion> motion = LoadMotion(MdlResolveName(name, model), *loaded.content);
        if (!motion)
        {
            LogPrint(LOG_FAILURE, "Model: load failed on '%S' (%u)", FileShownName(model).Text(), MDL_NO_ANIMATION);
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
LoadedGeometry ReadGeometry(MdlChunks& file, bool isByPath, bool isForUse = true)
{
    LoadedGeometry loaded;
    const std::span<const uint8_t> chunk = file.Get(MDL_GEOMETRY);
    if (chunk.empty())
        return loaded;
    MdlGeometryContent& content = *loaded.content;
    content.memory = std::make_shared<MdlMemory>(chunk.size());
    content.textureNames = ModelReadStringList(file.Get(MDL_TEXTURES), *content.memory);
    content.binaryMaterialNames = ModelReadStringList(file.Get(MDL_BINARY_MATERIALS), *content.memory);
    if (isByPath)
        content.options |= MDL_GEOMETRY_BY_PATH;
    loaded.result = ModelFileParseGeometry(chunk, content, isForUse);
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
bool IsWhole(Loaded& loaded, const FileRef& file)
{
    if (loaded.result == MDL_LOADED)
        return true;
    LogPrint(LOG_FAILURE, "Model: load failed on '%S' (%u)", FileShownName(file).Text(), loaded.result);
    loaded = {};
    return false;
}

void LoadFile(const FileRef& file, MdlSkeleton* skeleton, MdlGeometry* geometry)
{
    const auto load = [&]
    {
        const FileContent content{Owned<HFile>(ModelFileRebloat(file))};
        return !content || MdlReadFile(content.Bytes(), file, skeleton, geometry);
    };
    if (load())
        return;

    // It may have been expanded by another version, or have been damaged later.
    if (file.path || !FileArchiveFindStream(nullptr, file.id, MDL_STREAM_COMPACT))
        return;
    LogPrint(LOG_INFO, "Model: rebloating '%S'", FileShownName(file).Text());
    MdlExpandFile(file.id);
    load();
}

// A record of the cache; a new one is empty.
template <typename Record>
GrRef<Record> FindOrCreate(MdlKind kind, const FileRef& file, Record*& created)
{
    RecordCache& records = Cache().Records(kind);
    if (MdlRecord* known = records.Find(file))
        return GrRef<Record>(static_cast<Record*>(known));
    created = new Record(file);
    records.Insert(*created);
    return GrRef<Record>(created);
}
}

MdlFileRecords ModelFileLoad(const FileRef& named, uint32_t parts)
{
    const FileRef file = WithoutStream(named);
    MdlFileRecords records;
    MdlSkeleton* newSkeleton = nullptr;
    MdlGeometry* newGeometry = nullptr;
    if (parts & MDL_LOAD_SKELETON)
        records.skeleton = FindOrCreate<MdlSkeleton>(MdlKind::SKELETON, file, newSkeleton);
    if (parts & MDL_LOAD_GEOMETRY)
        records.geometry = FindOrCreate<MdlGeometry>(MdlKind::GEOMETRY, file, newGeometry);
    if (newSkeleton || newGeometry)
        LoadFile(file, newSkeleton, newGeometry);
    return records;
}

bool MdlReadFile(std::span<const uint8_t> bytes, const FileRef& file, MdlSkeleton* skeleton, MdlGeometry* geometry)
{
    MdlChunks chunks(bytes);
    if (!MdlIsModelType(RiffGetFileType(bytes)) || !chunks.IsOpen())
    {
        LogPrint(LOG_FAILURE, "Model: invalid model file '%S'", FileShownName(file).Text());
        return false;
    }
    if (!MdlMemory::HasRoom(bytes.size()))
    {
        LogPrint(LOG_FAILURE, "Model: '%S' has no room beside the others", FileShownName(file).Text());
        return true;     // to expand it anew would be of no use
    }
    bool isWhole = true;
    LoadedSkeleton bones;
    if (skeleton)
    {
        bones = ReadSkeleton(chunks);
        if (bones.result == MDL_LOADED)
            bones.result = LoadMotions(bones, file);
        isWhole = IsWhole(bones, file);
    }
    LoadedGeometry shape;
    if (geometry)
    {
        shape = ReadGeometry(chunks, file.path != nullptr);
        isWhole &= IsWhole(shape, file);
    }
    if (skeleton && geometry && !IsWorthImpostor(*shape.content, *bones.content))
        bones.content->mayBeImpostor = false;

    if (skeleton)
        skeleton->content = std::move(bones.content);
    if (geometry)
        geometry->SetContent(std::move(shape.content));
    return isWhole;
}

bool MdlIsSkeletonWhole(std::span<const uint8_t> bytes)
{
    return ReadSkeletonOfFile(bytes).result == MDL_LOADED;
}

bool MdlIsWholeFile(std::span<const uint8_t> bytes)
{
    MdlChunks chunks(bytes);
    return MdlIsSkeletonWhole(bytes) && ReadGeometry(chunks, false, false).result == MDL_LOADED;
}

bool ModelFileCacheFind(MdlKind kind, const FileRef& file)
{
    return Cache().Records(kind).Find(WithoutStream(file));
}

HFile MdlOpenStream(const FileRef& file, MdlStream stream, MdlMissing missing, FileError& error, uint32_t access)
{
    error = FILE_ERROR_NOT_FOUND;
    if (file.path)
        return FileOpen(file, access, &error);
    if (file.id == FILE_ID_NONE)     // servers may name it
        return nullptr;
    const HFile opened = FileOpen({file.id, stream}, access, &error);
    if (opened || missing == MdlMissing::LEAVE || !MdlExpandFile(file.id))
        return opened;
    return FileOpen({file.id, stream}, access, &error);
}

HFile ModelFileRebloat(const FileRef& file, MdlMissing missing)
{
    FileError error;
    const uint32_t access = missing == MdlMissing::EXPAND ? FILE_ACCESS_READ | FILE_ACCESS_NOW : FILE_ACCESS_READ;
    const HFile opened = MdlOpenStream(file, MDL_STREAM_BLOATED_MODEL, missing, error, access);
    if (!opened && missing == MdlMissing::EXPAND)
        LogPrint(LOG_FAILURE, "Model: file '%S' could not be opened (%u)", FileShownName(file).Text(), error);
    return opened;
}

bool MdlExpandFile(FileId id)
{
    if (id == FILE_ID_NONE)
        return false;
    const FileContent compact({id, MDL_STREAM_COMPACT});
    if (compact)
        ModelBloatFile(id, compact.Bytes());
    return static_cast<bool>(compact);
}

std::u16string MdlResolveName(const char16_t* name, const FileRef& model)
{
    if (!model.path || !FileRef(name).path || !PathIsRelative(name))
        return name;
    char16_t folder[PATH_SIZE];
    char16_t path[PATH_SIZE];
    PathGetFolder(folder, model.path, std::size(folder));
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
