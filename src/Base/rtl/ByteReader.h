// Reads and writes little-endian values and packed records. The bytes that are read may be damaged.
//
// A read past the end answers zeros and marks the reader, and so does every read after it: a parser checks once, at its
// end.
#pragma once

#include <bit>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <span>
#include <type_traits>
#include <vector>

static_assert(std::endian::native == std::endian::little, "records are copied as they are stored");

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

    // A number or a packed record.
    template <typename Record>
    requires std::is_trivially_copyable_v<Record> Record Read()
    {
        Record record{};
        if (const auto bytes = Bytes(sizeof record); !bytes.empty())
            std::memcpy(&record, bytes.data(), sizeof record);
        return record;
    }

    // Empty when so many aren't there, so a count from outside never asks for more memory than the bytes account for.
    template <typename Record>
    requires std::is_trivially_copyable_v<Record> std::vector<Record> ReadList(uint64_t count)
    {
        if (count > Left() / sizeof(Record))
        {
            Fail();
            return {};
        }
        std::vector<Record> records(static_cast<size_t>(count));
        if (const auto bytes = Bytes(count * sizeof(Record)); !bytes.empty())
            std::memcpy(records.data(), bytes.data(), bytes.size());
        return records;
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

    // For what the parser itself finds wrong.
    void Fail()
    {
        m_next = m_bytes.size();
        m_hasFailed = true;
    }

    size_t Position() const { return m_next; }
    size_t Left() const { return m_bytes.size() - m_next; }
    bool HasFailed() const { return m_hasFailed; }
    bool AtEnd() const { return !m_hasFailed && m_next == m_bytes.size(); }

private:
    std::span<const uint8_t> m_bytes;
    size_t m_next = 0;
    bool m_hasFailed = false;
};

// Appends to a buffer of the caller.
class ByteWriter
{
public:
    explicit ByteWriter(std::vector<uint8_t>& bytes) : m_bytes(bytes) {}

    void U8(uint8_t value) { Write(value); }
    void U16(uint16_t value) { Write(value); }
    void U32(uint32_t value) { Write(value); }
    void U64(uint64_t value) { Write(value); }
    void F32(float value) { Write(value); }

    template <typename Record>
    requires std::is_trivially_copyable_v<Record>
    void Write(const Record& record) { Bytes({reinterpret_cast<const uint8_t*>(&record), sizeof record}); }
    template <typename Record>
    requires std::is_trivially_copyable_v<Record>
    void WriteList(std::span<const Record> records)
    {
        Bytes({reinterpret_cast<const uint8_t*>(records.data()), records.size_bytes()});
    }
    void Bytes(std::span<const uint8_t> bytes) { m_bytes.insert(m_bytes.end(), bytes.begin(), bytes.end()); }

    size_t Position() const { return m_bytes.size(); }

private:
    std::vector<uint8_t>& m_bytes;
};
