#include "Base/rtl/Riff.h"

#include "Base/rtl/Hash.h"
#include "Base/rtl/Log.h"

#include <algorithm>
#include <cstring>

namespace
{
constexpr uint32_t MAGIC = FourCc("ffhd");
constexpr size_t FILE_HEADER_SIZE = 5;      // the magic and the type
constexpr size_t CHUNK_HEADER_SIZE = 8;     // the id and the body's size
constexpr ArrayStep BODY_STEP{256};

uint32_t Load32(const uint8_t* at)
{
    uint32_t value;
    std::memcpy(&value, at, sizeof(value));
    return value;
}

void Append32(Array<uint8_t>& output, uint32_t value)
{
    uint8_t bytes[sizeof(value)];
    std::memcpy(bytes, &value, sizeof(value));
    output.Append(bytes);
}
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

    void ReadChunks(std::span<const uint8_t> image);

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

void RiffFile::ReadChunks(std::span<const uint8_t> image)
{
    image = image.subspan(FILE_HEADER_SIZE);
    while (image.size() >= CHUNK_HEADER_SIZE)
    {
        const uint32_t id = Load32(image.data());
        const uint32_t size = Load32(image.data() + 4);
        image = image.subspan(CHUNK_HEADER_SIZE);
        if (size > image.size())
            return;
        if (size == 0)
            LogPrint(LOG_INFO, "Riff: Discarding zero byte chunk %u", id);
        else
            FindOrAdd(id).body = image.first(size);
        image = image.subspan(size);
    }
}

uint32_t RiffGetFileType(std::span<const uint8_t> image)
{
    if (image.size() < FILE_HEADER_SIZE || Load32(image.data()) != MAGIC || image[4] > RIFF_MAX_TYPE)
        return 0;
    return image[4];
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
    file->ReadChunks(image);
    return HandleCreate(file, "HRiff");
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
    if (ED_CHECK(chunk && chunk->locks > 0 && !chunk->isBeingWritten))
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
    Append32(output, MAGIC);
    output.Add(static_cast<uint8_t>(file->type));
    for (const RiffChunk& chunk : file->chunks)
        if (!chunk.body.empty())
        {
            Append32(output, chunk.id);
            Append32(output, static_cast<uint32_t>(chunk.body.size()));
            output.Append(chunk.body);
        }
}

std::optional<std::string_view> BufReadStrA(const uint8_t** cursor, const uint8_t* end)
{
    const uint8_t* const start = *cursor;
    const uint8_t* const terminator = std::find(start, end, uint8_t{0});
    if (terminator == end)
        return std::nullopt;
    *cursor = terminator + 1;
    return std::string_view(reinterpret_cast<const char*>(start), static_cast<size_t>(terminator - start));
}

std::optional<std::u16string> BufReadStrW(const uint8_t** cursor, const uint8_t* end)
{
    std::u16string text;
    for (const uint8_t* at = *cursor; end - at >= 2; at += 2)
    {
        const auto unit = static_cast<char16_t>(at[0] | at[1] << 8);
        if (unit == 0)
        {
            *cursor = at + 2;
            return text;
        }
        text += unit;
    }
    return std::nullopt;
}
