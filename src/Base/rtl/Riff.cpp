#include "Base/rtl/Riff.h"

#include "Base/rtl/ByteReader.h"
#include "Base/rtl/Hash.h"
#include "Base/rtl/Log.h"

namespace
{
constexpr uint32_t MAGIC = FourCc("ffhd");
constexpr ArrayStep BODY_STEP{256};

// Files have some dozens. With millions, each would take longer than the one before.
constexpr size_t MOST_CHUNKS = 1024;
}

struct RiffChunk
{
    uint32_t id;
    std::span<const uint8_t> body;     // in the file's image, or in written
    Array<uint8_t> written{BODY_STEP};
    bool isBeingWritten = false;
    uint32_t locks = 0;
    HashLink link;
};

class RiffFile : public HandleObject
{
public:
    RiffFile(uint32_t fileType, uint32_t openFlags) : type(fileType), flags(openFlags) {}

    RiffChunk& FindOrAdd(uint32_t id)
    {
        RiffChunk* chunk = chunks.Find(id);
        if (!chunk)
        {
            chunk = new RiffChunk{.id = id};
            chunks.Insert(*chunk);
        }
        return *chunk;
    }

    bool ReadChunks(std::span<const uint8_t> image);     // false when the last one is cut off

    const uint32_t type;
    const uint32_t flags;
    Array<uint8_t> ownImage;
    Hash<RiffChunk, &RiffChunk::link, &RiffChunk::id> chunks;

private:
    ~RiffFile() override
    {
        for (RiffChunk& chunk : chunks)
            delete &chunk;
    }
};

bool RiffFile::ReadChunks(std::span<const uint8_t> image)
{
    ByteReader in(image);
    in.Skip(sizeof MAGIC + sizeof(uint8_t));
    while (in.Left())
    {
        const uint32_t id = in.U32();
        const uint32_t size = in.U32();
        const std::span<const uint8_t> body = in.Bytes(size);
        if (in.HasFailed())
            return false;
        if (body.empty())
            LogPrint(LOG_INFO, "Riff: Discarding zero byte chunk %u", id);
        else if (chunks.Count() < MOST_CHUNKS || chunks.Find(id))
            FindOrAdd(id).body = body;
        else
            return false;
    }
    return true;
}

uint32_t RiffGetFileType(std::span<const uint8_t> image)
{
    ByteReader in(image);
    const bool isRiff = in.U32() == MAGIC;
    const uint8_t type = in.U8();
    return isRiff && type <= RIFF_MAX_TYPE ? type : 0;
}

HRiff RiffCreate(uint32_t type)
{
    if (!ED_CHECK(type >= 1 && type <= RIFF_MAX_TYPE))
        return nullptr;
    return HandleCreate(new RiffFile(type, RIFF_WRITABLE), "HRiff");
}

HRiff RiffOpen(uint32_t flags, std::span<const uint8_t> image)
{
    if (!ED_CHECK(!image.empty()))
        return nullptr;
    const uint32_t type = RiffGetFileType(image);
    if (type == 0)
    {
        LogPrint(LOG_FAILURE, "Riff: No chunked file");
        return nullptr;
    }
    auto* const file = new RiffFile(type, flags);
    if (!(flags & RIFF_IN_PLACE))
    {
        file->ownImage.Append(image);
        image = {file->ownImage.Data(), file->ownImage.Count()};
    }
    Owned<HRiff> handle(HandleCreate(file, "HRiff"));
    if (file->ReadChunks(image) || !(flags & RIFF_WHOLE))
        return handle.release();
    LogPrint(LOG_FAILURE, "Riff: The file is cut off");
    return nullptr;
}

std::span<const uint8_t> RiffGetChunk(HRiff handle, uint32_t id)
{
    const RiffFile* const file = HandleGetObject(handle);
    RiffChunk* const chunk = ED_CHECK(file) ? file->chunks.Find(id) : nullptr;
    if (!chunk || !ED_CHECK(!chunk->isBeingWritten) || chunk->body.empty())
        return {};
    ++chunk->locks;
    return chunk->body;
}

void RiffReleaseChunk(HRiff handle, uint32_t id)
{
    const RiffFile* const file = HandleGetObject(handle);
    RiffChunk* const chunk = ED_CHECK(file) ? file->chunks.Find(id) : nullptr;
    if (chunk && ED_CHECK(chunk->locks > 0 && !chunk->isBeingWritten))
        --chunk->locks;
}

Array<uint8_t>* RiffBeginChunk(HRiff handle, uint32_t id)
{
    RiffFile* const file = HandleGetObject(handle);
    if (!ED_CHECK(file && file->flags & (RIFF_WRITABLE | RIFF_ADD_ONLY)))
        return nullptr;
    if (const RiffChunk* const old = file->chunks.Find(id))
        if (!ED_CHECK(!old->isBeingWritten && old->locks == 0 && !(file->flags & RIFF_ADD_ONLY)))
            return nullptr;
    RiffChunk& chunk = file->FindOrAdd(id);
    chunk.isBeingWritten = true;
    chunk.body = {};
    chunk.written.Clear();
    return &chunk.written;
}

void RiffEndChunk(HRiff handle, uint32_t id)
{
    const RiffFile* const file = HandleGetObject(handle);
    RiffChunk* const chunk = ED_CHECK(file) ? file->chunks.Find(id) : nullptr;
    if (!ED_CHECK(chunk && chunk->isBeingWritten))
        return;
    chunk->isBeingWritten = false;
    chunk->body = {chunk->written.Data(), chunk->written.Count()};
}

void RiffSave(HRiff handle, Array<uint8_t>& output)
{
    const RiffFile* const file = HandleGetObject(handle);
    if (!ED_CHECK(file))
        return;
    ByteWriter out(output);
    out.U32(MAGIC);
    out.U8(static_cast<uint8_t>(file->type));
    for (const RiffChunk& chunk : file->chunks)
        if (!chunk.body.empty())
        {
            out.U32(chunk.id);
            out.U32(static_cast<uint32_t>(chunk.body.size()));
            out.Bytes(chunk.body);
        }
}
