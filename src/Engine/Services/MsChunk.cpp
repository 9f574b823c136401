#include "Engine/Services/MsChunk.h"

namespace
{
size_t HeaderSize(MsMode mode)
{
    return mode == MsMode::STRIPPED ? sizeof(uint8_t) : sizeof(uint8_t) + sizeof(uint32_t);
}
}

bool MsChunkReadHeader(MsMode mode, ByteReader& in, uint8_t& id, uint32_t* length)
{
    if (in.Left() < HeaderSize(mode))
        return false;
    id = in.U8();
    if (mode == MsMode::STRIPPED)
        return true;
    const uint32_t size = in.U32();
    if (length)
        *length = size;
    return size <= in.Left();
}

bool MsChunkExpect(MsMode mode, ByteReader& in, uint8_t id, uint32_t* length)
{
    if (!ED_CHECK(mode != MsMode::STRIPPED || !length))
        return false;
    uint8_t found = 0;
    uint32_t size = 0;
    const bool fits = MsChunkReadHeader(mode, in, found, &size);
    if (found != id)
        return false;
    if (length)
        *length = size;
    return fits;
}

bool MsChunkSkip(MsMode mode, ByteReader& in)
{
    uint8_t id;
    uint32_t length;
    if (!ED_CHECK(mode != MsMode::STRIPPED) || !MsChunkReadHeader(mode, in, id, &length))
        return false;
    in.Skip(length);
    return true;
}

bool MsChunkIsNext(const ByteReader& in, uint8_t id)
{
    return in.Left() && in.Rest().front() == id;
}

size_t MsChunkBegin(MsMode mode, uint8_t id, uint32_t length, ByteWriter& out)
{
    out.U8(id);
    const size_t lengthPosition = out.Position();
    if (mode != MsMode::STRIPPED)
        out.U32(length);
    return lengthPosition;
}

void MsChunkEnd(MsMode mode, size_t lengthPosition, ByteWriter& out)
{
    if (ED_CHECK(mode != MsMode::STRIPPED))
        out.Put(lengthPosition, static_cast<uint32_t>(out.Position() - lengthPosition - sizeof(uint32_t)));
}
