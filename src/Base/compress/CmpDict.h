// The dictionary coder of compressed blocks: literals, local matches (bytes of the output itself, further back)
// and reference copies (bytes of another buffer), in blocks that each bring their own Huffman codes.
#pragma once

#include "Base/compress/CmpHuff.h"

// The first field of a compressed block.
enum class CmpMethod : uint32_t
{
    PLAIN = 0,
    REFERENCE = 1
};
constexpr uint32_t CMP_METHOD_BITS = 4;
constexpr uint32_t CMP_BIAS_BITS = 4;

// Symbols of the main alphabet: literals, then length codes of local matches, then those of reference copies.
constexpr size_t CMP_LOCAL_SYMBOL = 256;
constexpr size_t CMP_LENGTH_CODES = 29;
constexpr size_t CMP_REF_SYMBOL = CMP_LOCAL_SYMBOL + CMP_LENGTH_CODES;
constexpr size_t CMP_PLAIN_SYMBOLS = CMP_REF_SYMBOL;
constexpr size_t CMP_REFERENCE_SYMBOLS = CMP_REF_SYMBOL + CMP_LENGTH_CODES;
constexpr size_t CMP_DISTANCE_SYMBOLS = 32;
constexpr size_t CMP_DISTANCE_CODES = 30;     // the last two symbols are never used
constexpr size_t CMP_OFFSET_SYMBOLS = 124;
static_assert(CMP_REFERENCE_SYMBOLS == CMP_MAX_SYMBOLS);

// A block holds a multiple of this many symbols, unless the output ends before.
constexpr size_t CMP_BLOCK_UNIT = 4096;
constexpr uint32_t CMP_BLOCK_UNIT_BITS = 4;
constexpr size_t CMP_MAX_BLOCK_SYMBOLS = CMP_BLOCK_UNIT << CMP_BLOCK_UNIT_BITS;

// A code stands for the values from its base on, told apart by extra bits.
struct CmpValueCode
{
    uint32_t base;
    uint32_t extraBits;
};

constexpr std::array<CmpValueCode, CMP_LENGTH_CODES> CMP_LENGTHS = {{
    {0, 0},  {1, 0},  {2, 0},  {3, 0},   {4, 0},   {5, 0},   {6, 0},   {7, 0},   {8, 1},   {10, 1},
    {12, 1}, {14, 1}, {16, 2}, {20, 2},  {24, 2},  {28, 2},  {32, 3},  {40, 3},  {48, 3},  {56, 3},
    {64, 4}, {80, 4}, {96, 4}, {112, 4}, {128, 5}, {160, 5}, {192, 5}, {224, 5}, {255, 0},
}};

// Distances and offsets share one row of codes, two for each power of two.
constexpr CmpValueCode CmpPowerCode(uint32_t code)
{
    if (code < 4)
        return {code, 0};
    return {(2 + (code & 1)) << ((code >> 1) - 1), (code >> 1) - 1};
}

// After a reference copy the next one is expected behind it, if the two before lie this close together.
constexpr int64_t CMP_NEAR_WITHOUT_BIAS = 256;

constexpr bool CmpIsNear(int64_t position, int64_t previous, uint32_t refBias)
{
    const int64_t apart = position < previous ? previous - position : position - previous;
    return apart <= CMP_NEAR_WITHOUT_BIAS + refBias;
}

// The source, and the reference, must be smaller than 4 GB.
void CmpDictEncodePlain(std::span<const uint8_t> source, CmpWordWriter& writer);
void CmpDictEncodeRef(std::span<const uint8_t> source, std::span<const uint8_t> reference, CmpWordWriter& writer);

// Fill the destination from the stream behind the method field. False for corrupt data.
bool CmpDictDecodePlain(std::span<uint8_t> destination, CmpWordReader& reader);
bool CmpDictDecodeRef(std::span<uint8_t> destination, CmpWordReader& reader, std::span<const uint8_t> reference);
