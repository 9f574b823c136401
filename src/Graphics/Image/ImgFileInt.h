// What the readers and writers of image files share. Only they include this.
#pragma once

#include "Graphics/Image/ImgFile.h"

#include <cstring>

// A file's numbers by their place in it. Past the end everything is 0.
class ImgFileFields
{
public:
    explicit ImgFileFields(ImgFileBytes file) : m_file(file) {}

    uint8_t U8(size_t at) const { return at < m_file.size() ? m_file[at] : 0; }
    uint16_t U16(size_t at) const { return static_cast<uint16_t>(U8(at) | U8(at + 1) << 8); }
    uint32_t U32(size_t at) const { return U16(at) | uint32_t{U16(at + 2)} << 16; }

    uint16_t BigU16(size_t at) const { return static_cast<uint16_t>(U8(at) << 8 | U8(at + 1)); }
    uint32_t BigU32(size_t at) const { return uint32_t{BigU16(at)} << 16 | BigU16(at + 2); }

private:
    ImgFileBytes m_file;
};

// A file's bytes one after another. Past the end they are 0.
class ImgFileStream
{
public:
    explicit ImgFileStream(ImgFileBytes bytes) : m_bytes(bytes) {}

    uint8_t Next() { return m_next < m_bytes.size() ? m_bytes[m_next++] : 0; }
    bool AtEnd() const { return m_next == m_bytes.size(); }

private:
    ImgFileBytes m_bytes;
    size_t m_next = 0;
};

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

// Appends a file's header and answers where it starts; it is filled through ImgFilePut.
inline uint8_t* ImgFileAppend(Array<uint8_t>& out, size_t bytes)
{
    const size_t start = out.Count();
    out.Resize(start + bytes, 0);
    return out.Data() + start;
}

template <typename Number>
void ImgFilePut(uint8_t* header, size_t at, Number value)
{
    std::memcpy(header + at, &value, sizeof(value));
}
template <typename Number>
void ImgFilePutBig(uint8_t* header, size_t at, Number value)
{
    for (size_t i = 0; i < sizeof(value); ++i)
        header[at + i] = static_cast<uint8_t>(value >> 8 * (sizeof(value) - 1 - i));
}
