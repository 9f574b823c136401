// What the readers and writers of image files share. Only they include this.
#pragma once

#include "Base/rtl/ByteReader.h"
#include "Base/rtl/Mem.h"
#include "Graphics/Image/ImgFile.h"

// The header that a file begins with, as it is stored. What the file lacks of it is 0.
template <ByteRecord Header>
Header ImgFileHeader(ImgFileBytes file)
{
    Header header = {};
    MemCopy(&header, file.data(), std::min(file.size(), sizeof header));
    return header;
}

// The part of a file from one place to another, as far as the file goes.
inline ImgFileBytes ImgFilePart(ImgFileBytes file, size_t from, size_t to = SIZE_MAX)
{
    const size_t end = to < file.size() ? to : file.size();
    return from < end ? file.subspan(from, end - from) : ImgFileBytes();
}

// How many bytes of an image one byte of a file can stand for, at the most. Runs of pixels reach 128; textures of one
// colour and one alpha take 7 bits for 288 bytes.
constexpr uint64_t IMG_FILE_RATIO = 128;
constexpr uint64_t IMG_ATEX_RATIO = 512;

// Whether a file of so many bytes may hold an image of this size: not empty, not too large for the client, and not
// larger than the kind of file allows.
bool ImgCheckSize(ImgPixelFormat format, ImgSize size, size_t fileBytes, uint64_t ratio = IMG_FILE_RATIO);

// The four letters by which files name a block format, and back: IMG_FORMAT_NONE for letters that name none.
uint32_t ImgFileCodeOfBlocks(ImgPixelFormat format);
ImgPixelFormat ImgFileFindBlocks(uint32_t code);

// Appends zeros and answers where they start.
inline uint8_t* ImgFileAppend(Array<uint8_t>& out, size_t bytes)
{
    const size_t start = out.Count();
    out.Resize(start + bytes, 0);
    return out.Data() + start;
}
