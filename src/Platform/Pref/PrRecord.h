// The bytes of a stored preference record, read with bounds and written.
#pragma once

#include "Platform/Pref/PrApi.h"

#include <cstdint>
#include <span>
#include <vector>

// A read past the end answers zeros and is remembered.
class PrRecordReader
{
public:
    explicit PrRecordReader(std::span<const uint8_t> bytes) : m_rest(bytes) {}

    uint8_t U8()
    {
        const std::span<const uint8_t> bytes = Bytes(1);
        return bytes.empty() ? 0 : bytes[0];
    }
    uint16_t U16()
    {
        const std::span<const uint8_t> bytes = Bytes(2);
        return bytes.empty() ? 0 : static_cast<uint16_t>(bytes[0] | bytes[1] << 8);
    }
    std::span<const uint8_t> Bytes(size_t count)
    {
        if (count > m_rest.size())
        {
            m_overran = true;
            m_rest = {};
            return {};
        }
        const std::span<const uint8_t> bytes = m_rest.first(count);
        m_rest = m_rest.subspan(count);
        return bytes;
    }

    std::span<const uint8_t> Rest() const { return m_rest; }
    bool AtEnd() const { return m_rest.empty(); }
    bool Overran() const { return m_overran; }

private:
    std::span<const uint8_t> m_rest;
    bool m_overran = false;
};

class PrRecordWriter
{
public:
    void U8(uint8_t value) { m_bytes.push_back(value); }
    void U16(uint16_t value)
    {
        U8(static_cast<uint8_t>(value));
        U8(static_cast<uint8_t>(value >> 8));
    }
    void Bytes(std::span<const uint8_t> bytes) { m_bytes.insert(m_bytes.end(), bytes.begin(), bytes.end()); }

    // A section's letter, and the length that EndSection fills in.
    size_t BeginSection(char letter)
    {
        U8(static_cast<uint8_t>(letter));
        U16(0);
        return Size();
    }
    void EndSection(size_t start)
    {
        const size_t length = Size() - start;
        m_bytes[start - 2] = static_cast<uint8_t>(length);
        m_bytes[start - 1] = static_cast<uint8_t>(length >> 8);
    }

    uint8_t& operator[](size_t index) { return m_bytes[index]; }
    size_t Size() const { return m_bytes.size(); }
    std::span<const uint8_t> All() const { return m_bytes; }

private:
    std::vector<uint8_t> m_bytes;
};

// A placement's flags in one byte: visible, the four anchors, and whether its pairs of edges are short.
constexpr uint8_t PR_PACKED_VISIBLE = 1;
constexpr uint8_t PR_PACKED_ANCHORS = 0x1E;
constexpr uint8_t PR_PACKED_SHORT_HORIZONTAL = 0x20;
constexpr uint8_t PR_PACKED_SHORT_VERTICAL = 0x40;

constexpr uint8_t PrPackPlacementFlags(uint32_t flags)
{
    return static_cast<uint8_t>((flags & PR_PLACEMENT_VISIBLE) | (flags >> 1 & PR_PACKED_ANCHORS));
}
constexpr uint32_t PrUnpackPlacementFlags(uint8_t packed)
{
    return (packed & PR_PACKED_VISIBLE) | (packed & PR_PACKED_ANCHORS) << 1;
}
static_assert(PrUnpackPlacementFlags(PrPackPlacementFlags(PR_PLACEMENT_VISIBLE | PR_PLACEMENT_BOTTOM)) ==
              (PR_PLACEMENT_VISIBLE | PR_PLACEMENT_BOTTOM));
