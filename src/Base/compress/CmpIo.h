// The bit stream of compressed blocks: little-endian 32-bit words, each used from its highest bit down.
#pragma once

#include <cstddef>
#include <cstdint>
#include <cstring>
#include <span>

// Writes fields into a buffer of fixed size. Words that no longer fit are dropped: the buffer is then full.
class CmpWordWriter
{
public:
    explicit CmpWordWriter(std::span<uint8_t> buffer)
        : m_start(buffer.data()), m_cursor(buffer.data()), m_end(buffer.data() + buffer.size() / 4 * 4)
    {
    }

    // The value must lie below 2 to the number of bits, which is at most 32.
    void Write(uint32_t bits, uint32_t value)
    {
        m_pending = m_pending << bits | value;
        m_pendingBits += bits;
        if (m_pendingBits >= 32)
        {
            m_pendingBits -= 32;
            Store(static_cast<uint32_t>(m_pending >> m_pendingBits));
        }
    }

    // Completes the last word with zero bits. Answers the number of bytes written.
    size_t Finish()
    {
        if (m_pendingBits > 0)
            Write(32 - m_pendingBits, 0);
        return static_cast<size_t>(m_cursor - m_start);
    }

private:
    void Store(uint32_t word)
    {
        if (m_cursor == m_end)
            return;
        std::memcpy(m_cursor, &word, 4);
        m_cursor += 4;
    }

    uint8_t* m_start;
    uint8_t* m_cursor;
    uint8_t* m_end;
    uint64_t m_pending = 0;         // only the lowest m_pendingBits are still to be written
    uint32_t m_pendingBits = 0;     // below 32
};

// Reads fields. Past the end come zero bits, and Overran tells that they were used.
class CmpWordReader
{
public:
    explicit CmpWordReader(std::span<const uint8_t> data) : m_data(data.data()), m_bitCount(data.size() / 4 * 32) {}

    // The next 64 bits, the first of them highest.
    uint64_t Window() const
    {
        if (m_position + 96 <= m_bitCount)
            return WindowAt(m_data + m_position / 32 * 4, m_position % 32);
        return WindowAtEnd();
    }

    // The same without a look at the end: for those who know that three more words are there.
    static uint64_t WindowAt(const uint8_t* words, size_t bit)
    {
        uint64_t first;
        uint32_t next;
        std::memcpy(&first, words, 8);
        std::memcpy(&next, words + 8, 4);
        return (first << 32 | first >> 32) << bit | static_cast<uint64_t>(next) >> (32 - bit);
    }

    // At most 32 bits at a time.
    uint32_t Read(uint32_t bits)
    {
        const uint64_t window = Window();
        m_position += bits;
        return bits ? static_cast<uint32_t>(window >> (64 - bits)) : 0;
    }

    void Skip(size_t bits) { m_position += bits; }

    const uint8_t* Data() const { return m_data; }
    size_t BitCount() const { return m_bitCount; }
    size_t Position() const { return m_position; }
    void SetPosition(size_t position) { m_position = position; }
    bool Overran() const { return m_position > m_bitCount; }

private:
    uint64_t WindowAtEnd() const
    {
        uint8_t words[12] = {};
        const size_t start = m_position / 32 * 4;
        const size_t size = m_bitCount / 8;
        if (start < size)
            std::memcpy(words, m_data + start, size - start < 12 ? size - start : 12);
        return WindowAt(words, m_position % 32);
    }

    const uint8_t* m_data;
    size_t m_bitCount;
    size_t m_position = 0;     // in bits
};
