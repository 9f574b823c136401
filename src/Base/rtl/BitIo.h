// Fields of 0 to 32 bits packed into bytes, lowest bit first: the compact records of preferences and templates.
#pragma once

#include "Base/rtl/Array.h"

class BitReader
{
public:
    BitReader() = default;
    explicit BitReader(std::span<const uint8_t> bytes) : m_bytes(bytes) {}

    // Bits that are missing read as 0 and mark the reader: look at Failed once, after the whole record.
    uint32_t Read(uint32_t bits)
    {
        if (!ED_CHECK(bits <= 32))
            return 0;
        for (; m_buffered < bits; m_buffered += 8)
        {
            if (m_used == m_bytes.size())
            {
                m_failed = true;
                m_buffered = bits;
                break;
            }
            m_buffer |= uint64_t{m_bytes[m_used++]} << m_buffered;
        }
        const auto value = static_cast<uint32_t>(m_buffer & ((uint64_t{1} << bits) - 1));
        m_buffer >>= bits;
        m_buffered -= bits;
        return value;
    }

    bool Failed() const { return m_failed; }
    bool IsEnd() const { return m_buffered == 0 && m_used == m_bytes.size(); }

    // With the byte whose bits are only partly read.
    size_t BytesUsed() const { return m_used; }

private:
    std::span<const uint8_t> m_bytes;
    size_t m_used = 0;
    uint64_t m_buffer = 0;     // the next bit is the lowest
    uint32_t m_buffered = 0;
    bool m_failed = false;
};

// Appends to an array that must outlive it. Flush at the end, or up to seven bits are lost.
class BitWriter
{
public:
    explicit BitWriter(Array<uint8_t>& output) : m_output(output) {}

    // The value must fit into the bits.
    void Write(uint32_t bits, uint32_t value)
    {
        if (!ED_CHECK(bits <= 32 && uint64_t{value} >> bits == 0))
            return;
        m_buffer |= uint64_t{value} << m_buffered;
        for (m_buffered += bits; m_buffered >= 8; m_buffered -= 8, m_buffer >>= 8)
            m_output.Add(static_cast<uint8_t>(m_buffer));
    }

    // Completes the last byte with zeros.
    void Flush()
    {
        if (m_buffered > 0)
            m_output.Add(static_cast<uint8_t>(m_buffer));
        m_buffered = 0;
        m_buffer = 0;
    }

private:
    Array<uint8_t>& m_output;
    uint64_t m_buffer = 0;     // the next bit to go out is the lowest
    uint32_t m_buffered = 0;
};
