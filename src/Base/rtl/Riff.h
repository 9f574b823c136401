// Chunked files: the form of most content. A type, then chunks of an id, a size and a body.
//
// Chunks are reached by their id. A file that is read in place hands out pointers into the caller's image, which must
// stay until the file is closed. One thread at a time uses a file.
#pragma once

#include "Base/rtl/Array.h"
#include "Base/rtl/Handle.h"

using HRiff = HandleTo<class RiffFile>*;

constexpr uint32_t RIFF_MAX_TYPE = 8;

enum RiffFlags : uint32_t
{
    RIFF_IN_PLACE = 1,     // the image is not copied
    RIFF_WRITABLE = 2,
    RIFF_ADD_ONLY = 4,     // new chunks may be written, but none that are there
    RIFF_WHOLE = 8         // a file that is cut off is none
};

// The type of content in an image, 1 to 8; 0 when it is no chunked file.
uint32_t RiffGetFileType(std::span<const uint8_t> image);

// An empty file to write. The caller closes either with HandleClose.
HRiff RiffCreate(uint32_t type);

// Null for an image that is no chunked file. Chunks that are cut off, and empty ones, are left out.
HRiff RiffOpen(uint32_t flags, std::span<const uint8_t> image);

// A chunk's body, empty when there is none. It stays as it is until it is released as often as it was got; what isn't there
// may be released, too.
std::span<const uint8_t> RiffGetChunk(HRiff file, uint32_t id);
void RiffReleaseChunk(HRiff file, uint32_t id);

// The empty array to fill with a chunk's new body; the chunk can be got again after RiffEndChunk. Null after a failed
// check: the file must be writable and the chunk not in use.
Array<uint8_t>* RiffBeginChunk(HRiff file, uint32_t id);
void RiffEndChunk(HRiff file, uint32_t id);

// Appends the whole file to the output. Chunks keep their order, new ones come last.
void RiffSave(HRiff file, Array<uint8_t>& output);
