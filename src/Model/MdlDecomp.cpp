#include "Model/MdlDecomp.h"

#include "Base/rtl/File.h"
#include "Base/rtl/Log.h"
#include "Base/rtl/Riff.h"
#include "Download/Client/DnBloat.h"
#include "Model/MdlDecompInt.h"
#include "Model/MdlInt.h"

namespace
{
constexpr uint32_t LIST_VERSION = 1;
constexpr uint32_t OUTLINE_VERSION = 2;
constexpr size_t SHORTEST_CHUNK = 5;     // what is shorter holds nothing, and is no mistake
constexpr size_t SHORTEST_OUTLINE = 8;
constexpr size_t OUTLINE_RECORD_SIZE = 16;
constexpr size_t LONGEST_GEOMETRY = 8 << 20;     // thirty times the largest: corners cost time in each frame, too
constexpr size_t LONGEST_SKELETON = 2 << 20;     // a dozen times the largest: expanded, keys take five times the room
constexpr MdlShape OBSTACLE = {8, {{{4, 4, 16}}}};

// For log lines: two files with the same damage have the same one.
uint32_t Checksum(std::span<const uint8_t> bytes)
{
    uint32_t sum = 0xA20B56F5;
    for (const uint32_t byte : bytes)
        sum = (byte * 4 ^ byte ^ sum) << 1;
    return sum;
}

// A file as it grows.
class ChunkWriter
{
public:
    explicit ChunkWriter(uint32_t type) : m_file(RiffCreate(type)) {}

    void Write(MdlChunk id, std::span<const uint8_t> bytes)
    {
        if (Array<uint8_t>* chunk = RiffBeginChunk(m_file.get(), id))
        {
            chunk->Append(bytes);
            RiffEndChunk(m_file.get(), id);
        }
    }
    std::vector<uint8_t> Save() const
    {
        Array<uint8_t> bytes;
        RiffSave(m_file.get(), bytes);
        return {bytes.begin(), bytes.end()};
    }

private:
    Owned<HRiff> m_file;
};

// The chunk of an expanded file with its shape: empty when it has none, as of a compact one that was damaged.
using KnownShape = std::optional<std::span<const uint8_t>>;
constexpr KnownShape NO_SHAPE = std::span<const uint8_t>();

class FileBloater
{
public:
    FileBloater(std::span<const uint8_t> compact, const char16_t* name, const ModelFindAnimation& findAnimation)
        : m_compact(compact), m_name(name), m_findAnimation(findAnimation), m_type(RiffGetFileType(compact)),
          m_model(m_type), m_collision(MDL_FILE_TYPE)
    {
    }

    ModelExpanded Run(KnownShape shape)
    {
        if (!m_compact.IsOpen())
            return {};
        BloatGeometry(shape);
        BloatSkeleton();
        for (const auto& [from, to] :
             std::initializer_list<std::pair<MdlChunk, MdlChunk>>{{MDL_COMPACT_TEXTURES, MDL_TEXTURES},
                                                                  {MDL_COMPACT_SOUNDS, MDL_SOUNDS},
                                                                  {MDL_COMPACT_BINARY_MATERIALS, MDL_BINARY_MATERIALS},
                                                                  {MDL_COMPACT_ATTACHED_MODELS, MDL_ATTACHED_MODELS},
                                                                  {MDL_COMPACT_SPARE, MDL_SPARE}})
            CopyList(from, to);
        CopyOutline();
        CopyObstacles();
        std::vector<uint8_t> model = m_model.Save();
        // What the game refuses it would expand anew whenever it loads it: it gets a file that holds nothing.
        if (!MdlIsWholeFile(model))
        {
            LogPrint(LOG_FAILURE, "Model Decomp: nothing could load '%S'", FileShownName(m_name).Text());
            m_isWhole = false;
            model = ChunkWriter(m_type).Save();
        }
        return {m_isWhole, std::move(model), m_collision.Save(),
                ToVector(ModelGetPictureFile(m_compact.Get(MDL_COMPACT_PICTURE))),
                ToVector(ModelGetPictureFile(m_compact.Get(MDL_COMPACT_PICTURE_MASK)))};
    }

private:
    static std::vector<uint8_t> ToVector(std::span<const uint8_t> bytes) { return {bytes.begin(), bytes.end()}; }

    void Fail(MdlChunk id, uint32_t detail = 0)
    {
        const std::span<const uint8_t> chunk = m_compact.Get(id);
        LogPrint(LOG_FAILURE, "Model Decomp failed on '%S' chunk %u size %u flags %x", FileShownName(m_name).Text(), id,
                 static_cast<uint32_t>(chunk.size()), detail);
        LogPrint(LOG_FAILURE, "checksum %x", Checksum(chunk));
        m_isWhole = false;
    }

    // Collision files tell the flags of both chunks.
    void BloatGeometry(KnownShape known)
    {
        const std::span<const uint8_t> compact = m_compact.Get(MDL_COMPACT_GEOMETRY);
        if (compact.size() < SHORTEST_CHUNK)
            return;
        m_fileFlags = WordAt(compact, offsetof(MdlGeometryHeader, fileFlags));
        if (known && !known->empty())
            m_model.Write(MDL_GEOMETRY, *known);
        if (known)
            return;
        std::vector<uint8_t> chunk;
        if (compact.size() <= LONGEST_GEOMETRY && ModelBloatGeometry(compact, chunk))
            m_model.Write(MDL_GEOMETRY, chunk);
        else
            Fail(MDL_COMPACT_GEOMETRY, m_fileFlags);
    }

    void BloatSkeleton()
    {
        const std::span<const uint8_t> compact = m_compact.Get(MDL_COMPACT_SKELETON);
        uint32_t flags = 0;
        if (compact.size() >= SHORTEST_CHUNK)
        {
            flags = WordAt(compact, offsetof(MdlSkeletonHeader, skeletonFlags));
            MdlBloatedSkeleton skeleton;
            if (compact.size() <= LONGEST_SKELETON &&
                ModelBloatSkeleton(compact, m_compact.Get(MDL_COMPACT_ANIMATION_FILES), m_name, m_findAnimation,
                                   skeleton))
            {
                m_model.Write(MDL_SKELETON, skeleton.chunk);
                WriteNames(skeleton.animationFiles);
                WriteCylinders(skeleton.chunk);
            }
            else
                Fail(MDL_COMPACT_SKELETON, flags);
        }
        std::vector<uint8_t> summary;
        ByteWriter out(summary);
        out.U32(LIST_VERSION);
        out.U32(m_fileFlags);
        out.U32(flags);
        m_collision.Write(MDL_SUMMARY, summary);
    }

    void WriteNames(std::span<const std::u16string> names)
    {
        if (names.empty())
            return;
        std::vector<uint8_t> list;
        ByteWriter out(list);
        out.U32(static_cast<uint32_t>(names.size()));
        for (const std::u16string& name : names)
            out.WriteList(std::span<const char16_t>(name.c_str(), name.size() + 1));
        m_model.Write(MDL_ANIMATION_FILES, list);
    }

    void WriteCylinders(std::span<const uint8_t> skeleton)
    {
        ByteReader in(skeleton);
        const uint32_t count = in.Read<MdlSkeletonHeader>().cylinderCount;
        if (count == 0)
            return;
        std::vector<uint8_t> extents;
        ByteWriter out(extents);
        out.U32(LIST_VERSION);
        out.U32(count);
        out.Bytes(in.Bytes(uint64_t{count} * sizeof(MdlFileCylinder)));
        m_collision.Write(MDL_EXTENTS, extents);
    }

    // Names stand without the version; what nobody reads keeps it.
    void CopyList(MdlChunk from, MdlChunk to)
    {
        const std::span<const uint8_t> list = m_compact.Get(from);
        if (list.empty())
            return;
        if (WordAt(list, 0) != LIST_VERSION)
            return Fail(from);
        m_model.Write(to, to == MDL_SPARE ? list : list.subspan(sizeof LIST_VERSION));
    }

    void CopyOutline()
    {
        const std::span<const uint8_t> chunk = m_compact.Get(MDL_COMPACT_OUTLINE);
        if (chunk.size() < SHORTEST_OUTLINE)
            return;
        ByteReader in(chunk);
        const uint32_t version = in.U32(), count = in.U32();
        in.Skip(uint64_t{count} * OUTLINE_RECORD_SIZE);
        if (version != OUTLINE_VERSION || in.HasFailed())
            return Fail(MDL_COMPACT_OUTLINE);
        m_collision.Write(MDL_OUTLINE, chunk.first(in.Position()));
    }

    void CopyObstacles()
    {
        const std::span<const uint8_t> chunk = m_compact.Get(MDL_COMPACT_OBSTACLES);
        if (chunk.size() < SHORTEST_CHUNK)
            return;
        ByteReader in(chunk);
        const uint32_t version = in.U32(), count = in.U32();
        MdlTakeRecords(in, OBSTACLE, count);
        if (version != LIST_VERSION || count == 0 || in.HasFailed())
            return Fail(MDL_COMPACT_OBSTACLES);
        m_collision.Write(MDL_OBSTACLES, chunk.first(in.Position()));
    }

    // 0 beyond the end.
    static uint32_t WordAt(std::span<const uint8_t> bytes, size_t offset)
    {
        ByteReader in(bytes);
        in.Skip(offset);
        return in.U32();
    }

    MdlChunks m_compact;
    const char16_t* m_name;
    const ModelFindAnimation& m_findAnimation;
    const uint32_t m_type;
    ChunkWriter m_model;
    ChunkWriter m_collision;
    uint32_t m_fileFlags = 0;
    bool m_isWhole = true;
};

// --- The archive ---

std::vector<uint8_t> ReadStream(FileId file, uint8_t stream)
{
    const FileContent content({file, stream});
    return {content.Bytes().begin(), content.Bytes().end()};
}

bool WriteStream(FileId file, uint8_t stream, std::span<const uint8_t> bytes)
{
    const Owned<HFile> open(FileOpenArchiveEntry(nullptr, file, stream, FILE_ACCESS_WRITE));
    return open && FileWrite(open.get(), bytes.data(), bytes.size());
}

void WritePictures(FileId file, std::span<const uint8_t> picture, std::span<const uint8_t> mask)
{
    if (!picture.empty())
        WriteStream(file, MDL_STREAM_PICTURE, picture);
    if (!mask.empty())
        WriteStream(file, MDL_STREAM_PICTURE_MASK, mask);
}

ModelExpanded Expand(std::span<const uint8_t> compact, const char16_t* name, const ModelFindAnimation& findAnimation,
                     KnownShape shape)
{
    if (!MdlIsModelType(RiffGetFileType(compact)))
        return {};
    return FileBloater(compact, name, findAnimation).Run(shape);
}

// One that arrived lately may not be expanded yet, or its expansion may be damaged. Only its own sequences matter here:
// a shape may take seconds, for each model anew.
ModelAnimationFile FindAnimation(const std::u16string& name)
{
    const FileId file = FileNameToId(name.c_str());
    if (file == FILE_ID_NONE)
        return {};
    ModelAnimationFile found = {ReadStream(file, MDL_STREAM_BLOATED_MODEL), ReadStream(file, MDL_STREAM_COMPACT)};
    if (!found.compact.empty() && !MdlIsSkeletonWhole(found.expanded))
        found.expanded = Expand(found.compact, name.c_str(), {}, NO_SHAPE).model;
    return found;
}

// A whole expansion is made anew when the model's animation files have changed. Its shape, which may take seconds, stays.
KnownShape FindShape(std::span<const uint8_t> expanded)
{
    if (!MdlIsWholeFile(expanded))
        return std::nullopt;
    return MdlChunks(expanded).Get(MDL_GEOMETRY);
}
}

ModelExpanded ModelExpand(std::span<const uint8_t> compact, const char16_t* name,
                          const ModelFindAnimation& findAnimation)
{
    return Expand(compact, name, findAnimation, std::nullopt);
}

// What waits for the second call.
struct ModelBloatState
{
    bool isWhole;
    std::vector<uint8_t> picture;
    std::vector<uint8_t> pictureMask;
};

bool ModelBloatFile(FileId file, std::span<const uint8_t> compact, std::shared_ptr<ModelBloatState>* state)
{
    if (state && *state)
    {
        const std::shared_ptr<ModelBloatState> waiting = std::exchange(*state, nullptr);
        WritePictures(file, waiting->picture, waiting->pictureMask);
        return waiting->isWhole;
    }

    if (!MdlIsModelType(RiffGetFileType(compact)))
        return true;     // it stays as it is
    if (!MdlChunks(compact).IsOpen())
        return false;
    char16_t name[FILE_ID_NAME_SIZE];
    FileIdToNameNoStream(file, name);
    const std::vector<uint8_t> before = ReadStream(file, MDL_STREAM_BLOATED_MODEL);
    ModelExpanded expanded = Expand(compact, name, FindAnimation, FindShape(before));
    if (!WriteStream(file, MDL_STREAM_BLOATED_MODEL, expanded.model) ||
        !WriteStream(file, MDL_STREAM_COLLISION, expanded.collision))
        return true;
    if (RiffGetFileType(compact) != MDL_FILE_TYPE_PICTURE)
        return expanded.isWhole;
    if (state)
        *state = std::make_shared<ModelBloatState>(
            ModelBloatState{expanded.isWhole, std::move(expanded.picture), std::move(expanded.pictureMask)});
    else
        WritePictures(file, expanded.picture, expanded.pictureMask);
    return expanded.isWhole;
}

namespace
{
bool ExpandArrived(FileId file, std::span<const uint8_t> bytes, Array<uint8_t>&, DnExpandState* state)
{
    if (!state)
        return ModelBloatFile(file, bytes);
    auto own = std::static_pointer_cast<ModelBloatState>(*state);
    const bool isWhole = ModelBloatFile(file, bytes, &own);
    *state = own;
    return isWhole;
}
const DnExpander s_model(DN_CHUNKED_MODEL, ExpandArrived), s_animation(DN_CHUNKED_ANIMATION, ExpandArrived);
}

bool IMdlDecompUnpackUiImpostor(FileId file)
{
    const FileContent content({file, MDL_STREAM_COMPACT});
    const std::span<const uint8_t> compact = content.Bytes();
    if (content && compact.empty())
        LogPrint(LOG_FAILURE, "IMdlDecompUnpackUiImpostor: unable to lock file %x", IdNumber(file));
    if (!MdlIsModelType(RiffGetFileType(compact)))
        return false;
    MdlChunks chunks(compact);
    const std::span<const uint8_t> picture = chunks.Get(MDL_COMPACT_PICTURE);
    if (picture.empty())
        return false;
    WritePictures(file, ModelGetPictureFile(picture), ModelGetPictureFile(chunks.Get(MDL_COMPACT_PICTURE_MASK)));
    return true;
}

std::span<const uint8_t> ModelGetPictureFile(std::span<const uint8_t> chunk)
{
    struct Header
    {
        uint32_t version;
        uint32_t spare;
        uint32_t count;
        uint32_t headerEnd;
    };
    const auto header = ByteReader(chunk).Read<Header>();
    const bool hasHeader = header.version == 1 && header.count == 1 && header.headerEnd >= sizeof header &&
                           header.headerEnd <= chunk.size();
    return hasHeader ? chunk.subspan(sizeof header, chunk.size() - header.headerEnd) : chunk;
}
