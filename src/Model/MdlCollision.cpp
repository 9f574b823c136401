// What collision files tell of a model.
#include "Base/rtl/Log.h"
#include "Model/MdlChunks.h"
#include "Model/MdlInt.h"
#include "Model/ModelCollision.h"

namespace
{
constexpr uint32_t SUMMARY_VERSION = 1;
constexpr uint32_t OUTLINE_VERSION = 2;
constexpr uint32_t EXTENTS_VERSION = 1;
constexpr uint32_t OBSTACLES_VERSION = 1;

static_assert(sizeof(ModelOutlinePoint) == 16 && sizeof(ModelExtent) == 16 && sizeof(GrPlane) == 16);

// Calls the procedure with what follows the version in each chunk that has the right one.
struct ChunkReader
{
    MdlChunk id;
    uint32_t version;
    std::function<void(ByteReader& in)> read;
};
void ReadChunks(HFile file, std::initializer_list<ChunkReader> readers)
{
    if (!file)
        return;
    const FileContent content(Owned<HFile>(HandleDuplicate(file)));
    if (RiffGetFileType(content.Bytes()) != MDL_FILE_TYPE)
        return;
    MdlChunks chunks(content.Bytes());
    for (const ChunkReader& reader : readers)
    {
        ByteReader in(chunks.Get(reader.id));
        if (in.U32() == reader.version)
            reader.read(in);
    }
}

uint32_t FlagsOfKind(uint32_t kind)
{
    constexpr uint8_t FLAGS[] = {MODEL_OBSTACLE_SOLID | MODEL_OBSTACLE_LIGHT,
                                 MODEL_OBSTACLE_SOLID | MODEL_OBSTACLE_LIGHT | MODEL_OBSTACLE_IN_STATE_1,
                                 MODEL_OBSTACLE_SOLID | MODEL_OBSTACLE_LIGHT | MODEL_OBSTACLE_IN_STATE_2,
                                 MODEL_OBSTACLE_LIGHT, MODEL_OBSTACLE_SOLID};
    return kind < std::size(FLAGS) ? FLAGS[kind] : 0;
}
}

HFile ModelOpenCollisionData(const FileRef& file, FileError* error)
{
    FileError reason;
    const HFile opened = MdlOpenStream(file, MDL_STREAM_COLLISION, MdlMissing::EXPAND, reason);
    if (!opened)
        LogPrint(LOG_FAILURE, "Model: collision data for model file '%S' could not be opened (%u)",
                 FileShownName(file).Text(), reason);
    if (error)
        *error = reason;
    return opened;
}

ModelFileInfo ModelReadFileInfo(HFile collisionData)
{
    ModelFileInfo info;
    ReadChunks(collisionData, {{MDL_SUMMARY, SUMMARY_VERSION,
                                [&info](ByteReader& in)
                                {
                                    info.fileFlags = in.U32();
                                    info.skeletonFlags = in.U32();
                                }},
                               {MDL_OUTLINE, OUTLINE_VERSION,
                                [&info](ByteReader& in) { info.outline = in.ReadList<ModelOutlinePoint>(in.U32()); }},
                               {MDL_EXTENTS, EXTENTS_VERSION,
                                [&info](ByteReader& in) { info.extents = in.ReadList<ModelExtent>(in.U32()); }}});
    return info;
}

std::vector<ModelObstacle> ModelReadObstacleShapes(HFile collisionData)
{
    std::vector<ModelObstacle> obstacles;
    ReadChunks(collisionData, {{MDL_OBSTACLES, OBSTACLES_VERSION,
                                [&obstacles](ByteReader& in)
                                {
                                    for (uint32_t left = in.U32(); left > 0; --left)
                                    {
                                        const uint32_t kind = in.U32();
                                        ModelObstacle obstacle = {FlagsOfKind(kind), in.ReadList<GrPlane>(in.U32())};
                                        if (in.HasFailed())
                                            return;
                                        obstacles.push_back(std::move(obstacle));
                                    }
                                }}});
    return obstacles;
}

template <typename Read>
auto ModelCollisionReader::ReadWith(Read&& read, const FileRef& file)
{
    const Owned<HFile> data(IsTooMuch() ? nullptr : ModelOpenCollisionData(file));
    auto told = read(data.get());
    if (data)
        m_bytes += FileGetSize(data.get());
    return told;
}

ModelFileInfo ModelCollisionReader::ReadFileInfo(const FileRef& file)
{
    return ReadWith(ModelReadFileInfo, file);
}

std::vector<ModelObstacle> ModelCollisionReader::ReadObstacleShapes(const FileRef& file)
{
    return ReadWith(ModelReadObstacleShapes, file);
}
