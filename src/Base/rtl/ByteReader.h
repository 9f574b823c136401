// Reads and writes little-endian values and packed records. The bytes that are read may be damaged.
//
// A read past the end answers zeros and marks the reader, and so does every read after it: a parser checks once, at its
// end. Nothing is left then, so `while (in.Left())` ends with the first failure.
#pragma once

#include "Base/Error/Check.h"

#include <algorithm>
#include <bit>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <ranges>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

static_assert(std::endian::native == std::endian::little, "records are copied as they are stored");

// A number, or a struct that lies in memory as it is stored: not what only points at something.
template <typename T>
concept ByteRecord = std::is_trivially_copyable_v<T> && !std::is_pointer_v<T> && !std::ranges::view<T>;

class ByteReader
{
public:
    ByteReader() = default;
    explicit ByteReader(std::span<const uint8_t> bytes) : m_bytes(bytes) {}

    uint8_t U8() { return Read<uint8_t>(); }
    uint16_t U16() { return Read<uint16_t>(); }
    uint32_t U32() { return Read<uint32_t>(); }
    uint64_t U64() { return Read<uint64_t>(); }
    float F32() { return Read<float>(); }

    template <ByteRecord Record>
    Record Read()
    {
        Record record{};
        ReadTo(std::span(&record, 1));
        return record;
    }

    // Empty when so many aren't there, so a count from outside never asks for more memory than the bytes account for.
    template <ByteRecord Record>
    std::vector<Record> ReadList(uint64_t count)
    {
        if (count > Left() / sizeof(Record))
        {
            Fail();
            return {};
        }
        std::vector<Record> records(static_cast<size_t>(count));
        ReadTo(std::span(records));
        return records;
    }

    // Fills records of the caller, which stay as they are when not all of them are there.
    template <ByteRecord Record>
    void ReadTo(std::span<Record> records)
    {
        if (const auto bytes = Bytes(records.size_bytes()); !bytes.empty())
            std::memcpy(records.data(), bytes.data(), bytes.size());
    }

    // The next bytes in place; empty when so many aren't there.
    std::span<const uint8_t> Bytes(uint64_t count)
    {
        if (count > Left())
        {
            Fail();
            return {};
        }
        const auto bytes = m_bytes.subspan(m_next, static_cast<size_t>(count));
        m_next += bytes.size();
        return bytes;
    }
    void Skip(uint64_t count) { Bytes(count); }

    // For formats that name places, counted from the first byte.
    void MoveTo(uint64_t position)
    {
        if (m_hasFailed || position > m_bytes.size())
            Fail();
        else
            m_next = static_cast<size_t>(position);
    }

    // For what the parser itself finds wrong.
    void Fail()
    {
        m_next = m_bytes.size();
        m_hasFailed = true;
    }

    size_t Position() const { return m_next; }
    size_t Left() const { return m_bytes.size() - m_next; }
    std::span<const uint8_t> Rest() const { return m_bytes.subspan(m_next); }
    bool HasFailed() const { return m_hasFailed; }
    bool AtEnd() const { return !m_hasFailed && m_next == m_bytes.size(); }     // all was there, and all was read

private:
    std::span<const uint8_t> m_bytes;
    size_t m_next = 0;
    bool m_hasFailed = false;
};

// Texts with a terminator, which is read too. A wide one may stand at an odd address, so it is copied.
inline std::string_view BufReadStrA(ByteReader& in)
{
    const std::span<const uint8_t> rest = in.Rest();
    const auto length = static_cast<size_t>(std::ranges::find(rest, 0) - rest.begin());
    const std::span<const uint8_t> text = in.Bytes(uint64_t{length} + 1);
    return text.empty() ? std::string_view() : std::string_view(reinterpret_cast<const char*>(text.data()), length);
}
inline std::u16string BufReadStrW(ByteReader& in)
{
    std::u16string text;
    while (const uint16_t unit = in.U16())
        text += static_cast<char16_t>(unit);
    return in.HasFailed() ? std::u16string() : text;
}

// Appends to a buffer of the caller, a std::vector or an Array of bytes.
class ByteWriter
{
public:
    template <std::ranges::contiguous_range Buffer>
    requires std::is_same_v<std::ranges::range_value_t<Buffer>, uint8_t>
    explicit ByteWriter(Buffer& buffer) : m_buffer(&buffer), m_grow(Grow<Buffer>) {}

    void U8(uint8_t value) { Write(value); }
    void U16(uint16_t value) { Write(value); }
    void U32(uint32_t value) { Write(value); }
    void U64(uint64_t value) { Write(value); }
    void F32(float value) { Write(value); }

    template <ByteRecord Record>
    void Write(const Record& record)
    {
        WriteList(std::span(&record, 1));
    }
    template <ByteRecord Record>
    void WriteList(std::span<const Record> records)
    {
        Bytes({reinterpret_cast<const uint8_t*>(records.data()), records.size_bytes()});
    }
    template <std::ranges::contiguous_range List>
    void WriteList(const List& records)
    {
        WriteList(std::span<const std::ranges::range_value_t<List>>(records));
    }
    void Bytes(std::span<const uint8_t> bytes)
    {
        if (!bytes.empty())
            std::memcpy(m_grow(m_buffer, bytes.size()).last(bytes.size()).data(), bytes.data(), bytes.size());
    }

    // A text with its terminator.
    void Text(std::string_view text)
    {
        WriteList(text);
        Write('\0');
    }
    void Text(std::u16string_view text)
    {
        WriteList(text);
        Write(u'\0');
    }

    // Writes over what stands at a position, as a size that is known only now.
    template <ByteRecord Record>
    void Put(size_t position, const Record& record)
    {
        const std::span<uint8_t> all = m_grow(m_buffer, 0);
        if (ED_CHECK(position <= all.size() && sizeof record <= all.size() - position))
            std::memcpy(all.data() + position, &record, sizeof record);
    }

    size_t Position() const { return m_grow(m_buffer, 0).size(); }     // in the buffer

private:
    // Makes room for more bytes, and answers all there are.
    template <typename Buffer>
    static std::span<uint8_t> Grow(void* buffer, size_t more)
    {
        Buffer& bytes = *static_cast<Buffer*>(buffer);
        const size_t size = std::ranges::size(bytes);
        if constexpr (requires { bytes.resize(size); })
            more ? bytes.resize(size + more) : void();
        else
            more ? bytes.Resize(size + more) : void();
        return bytes;
    }

    void* m_buffer;
    std::span<uint8_t> (*m_grow)(void* buffer, size_t more);
};
