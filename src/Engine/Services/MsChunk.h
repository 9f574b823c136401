// Sub-chunks, from which every layer of a map builds its stored form.
//
// A layer's stream begins with a header of its own. Sub-chunks follow, each an id and, in the full modes, the length of
// its body; MS_CHUNK_END closes the stream. In the compact mode only the layer's format tells how long a body is.
#pragma once

#include "Base/rtl/ByteReader.h"

#include <array>

enum class MsMode : uint32_t
{
    RAW = 0,          // full, as maps are edited
    STRIPPED = 1,     // compact, as they are shipped
    BLOATED = 2       // full, as they are loaded
};

constexpr uint8_t MS_CHUNK_END = 255;

// What lies in a stored record: at any address, so such records have no gaps and exactly the size of their members.
template <ByteRecord T>
class MsStored
{
public:
    constexpr MsStored() = default;
    constexpr MsStored(const T& value) : m_bytes(std::bit_cast<std::array<uint8_t, sizeof(T)>>(value)) {}
    constexpr operator T() const { return Get(); }
    constexpr T Get() const { return std::bit_cast<T>(m_bytes); }

private:
    std::array<uint8_t, sizeof(T)> m_bytes = {};
};

// --- Reading. On false the stream is damaged, or holds something else. ---

// Passes the next header, which should have that id. Its body lies wholly in the stream when this answers true.
bool MsChunkExpect(MsMode mode, ByteReader& in, uint8_t id, uint32_t* length = nullptr);

// Passes any header. There is a length in the full modes only.
bool MsChunkReadHeader(MsMode mode, ByteReader& in, uint8_t& id, uint32_t* length = nullptr);

// Passes a header with its body, in the full modes.
bool MsChunkSkip(MsMode mode, ByteReader& in);

// Whether the next sub-chunk has that id; the reader stays where it is.
bool MsChunkIsNext(const ByteReader& in, uint8_t id);

// --- Writing. When the length isn't known yet, MsChunkEnd fills it in at the position that MsChunkBegin answered. ---

size_t MsChunkBegin(MsMode mode, uint8_t id, uint32_t length, ByteWriter& out);
void MsChunkEnd(MsMode mode, size_t lengthPosition, ByteWriter& out);
