// Message formats: what a message carries, field by field.
//
// A format is an array of words: the message's id, then a code for each field. Tables write the fields as tokens:
//
//     MSG_FORMAT<0x0003, "i4, s64, h20, s26">
//
//     w0 w1 w2 w3    one, one, two or three words; w0.1 carries the tag 1, which changes nothing in the coding
//     i1 to i4       an integer of so many bytes; k1 to k4 mean the same
//     b16            a block of bytes; h16 means the same
//     s32            a text of at most 31 characters
//     a92x1          at most 92 elements of 1 byte; A92x1 means the same
//     g11{i1, i1}    the fields in braces, at most 11 times; nothing may follow
//     -              no fields
//
// A record is a message in memory: its id, then a slot for each field, each a whole number of words.
#pragma once

#include "Base/rtl/Types.h"

#include <array>
#include <span>

enum class MsgField : uint32_t
{
    WORD = 0,
    WORD_1 = 1,
    WORDS_2 = 2,
    WORDS_3 = 3,
    INTEGER = 4,
    BLOCK = 5,
    ARRAY = 6,     // the elements for the count right before it
    TEXT = 7,
    INTEGER_K = 8,
    BLOCK_H = 9,
    ARRAY_A = 10,
    COUNT = 11,
    GROUP = 12,     // everything behind it repeats
};

// A field code: the type in bits 0 to 3, a tag or the element size as a power of two in bits 4 to 7, then the most
// bytes, elements or characters. An array's count says all about it; the code of its elements is the bare type.
constexpr uint32_t MsgFieldCode(MsgField type, uint32_t tag, uint32_t max)
{
    return static_cast<uint32_t>(type) | tag << 4 | max << 8;
}
constexpr MsgField MsgFieldType(uint32_t code)
{
    return static_cast<MsgField>(code & 15);
}
constexpr uint32_t MsgFieldTag(uint32_t code)
{
    return code >> 4 & 15;
}
constexpr uint32_t MsgFieldMax(uint32_t code)
{
    return code >> 8;
}

using MsgFormat = std::span<const uint32_t>;

constexpr uint32_t MSG_MAX_RECORD = 8192;
constexpr uint32_t MSG_MAX_GROUP = 128;

struct MsgLayout
{
    uint32_t size;         // of a record, in bytes
    uint32_t bound;        // what a channel reserves for it: with a group, one element more
    const char* fault;     // the rule that the format breaks, or null
};

// No field may take more than `limit` bytes of a record.
constexpr MsgLayout MsgGetLayout(MsgFormat format, uint32_t limit = 4096)
{
    if (format.empty())
        return {0, 0, "A format begins with its id"};
    uint32_t size = 4, pending = 0, groupStart = 0, groupMax = 0;
    for (const uint32_t code : format.subspan(1))
    {
        const MsgField type = MsgFieldType(code);
        const uint32_t max = MsgFieldMax(code);
        const uint32_t tag = MsgFieldTag(code);
        if (pending && type != MsgField::ARRAY && type != MsgField::ARRAY_A)
            return {0, 0, "A count is followed by its elements"};
        switch (type)
        {
        case MsgField::WORD:
        case MsgField::WORD_1:
            size += 4;
            break;
        case MsgField::WORDS_2:
            size += 8;
            break;
        case MsgField::WORDS_3:
            size += 12;
            break;
        case MsgField::INTEGER:
        case MsgField::INTEGER_K:
            if (max < 1 || max > 4)
                return {0, 0, "An integer has 1 to 4 bytes"};
            size += 4;
            break;
        case MsgField::BLOCK:
        case MsgField::BLOCK_H:
            if (max < 1 || max > limit || max % 4)
                return {0, 0, "A block is too large, empty or no whole number of words"};
            size += max;
            break;
        case MsgField::TEXT:
            if (max < 1 || max > limit / 2 || max % 2 || tag != 1)
                return {0, 0, "A text is too long, empty or of an odd size"};
            size += 2 * max;
            break;
        case MsgField::COUNT:
            pending = max << tag;
            if (max < 1 || max > limit || pending > limit || pending % 4)
                return {0, 0, "An array is too large, empty or no whole number of words"};
            size += 4;
            break;
        case MsgField::ARRAY:
        case MsgField::ARRAY_A:
            if (!pending)
                return {0, 0, "Elements follow their count"};
            size += pending;
            pending = 0;
            break;
        case MsgField::GROUP:
            if (groupStart || max < 1 || max > MSG_MAX_GROUP)
                return {0, 0, "A format has at most one group, of at most 128 elements"};
            size += 4;
            groupStart = size;
            groupMax = max;
            break;
        default:
            return {0, 0, "No such field type"};
        }
    }
    if (pending)
        return {0, 0, "A count is followed by its elements"};
    if (!groupStart)
        return {size, size, size > MSG_MAX_RECORD ? "The record is too large" : nullptr};
    const uint32_t element = size - groupStart;
    if (!element)
        return {0, 0, "A group is empty"};
    const uint32_t bound = size + element * groupMax;
    return {groupStart + element * groupMax, bound, bound > MSG_MAX_RECORD ? "The record is too large" : nullptr};
}

constexpr uint32_t MsgRecordSize(MsgFormat format)
{
    return MsgGetLayout(format).size;
}

// The format of a record, whose size shows that both mean the same.
template <typename Record>
constexpr MsgFormat MsgFormatOf(MsgFormat format)
{
    if (sizeof(Record) != MsgRecordSize(format) || Record::ID != format[0])
        throw "The record has other fields";
    return format;
}

// --- Tokens. A mistake in them does not compile. ---

template <size_t SIZE>
struct MsgTokens
{
    char text[SIZE];

    consteval MsgTokens(const char (&tokens)[SIZE])
    {
        for (size_t i = 0; i < SIZE; ++i)
            text[i] = tokens[i];
    }
};

class MsgTokenParser
{
public:
    constexpr explicit MsgTokenParser(const char* text) : m_next(text) {}

    // Answers how many field codes there are, and stores them unless `codes` is null.
    constexpr size_t Parse(uint32_t* codes)
    {
        m_codes = codes;
        if (Accept('-'))
            return Finish();
        while (*m_next)
        {
            Token();
            while (Accept(',') || Accept(' ') || Accept('}'))
                ;
        }
        return Finish();
    }

private:
    constexpr void Token()
    {
        const char letter = *m_next++;
        const uint32_t number = Number();
        switch (letter)
        {
        case 'w':
            if (number > 3)
                throw "w0 to w3";
            Add(static_cast<MsgField>(number), Accept('.') ? Number() : 0, 0);
            break;
        case 'i':
            Add(MsgField::INTEGER, 0, number);
            break;
        case 'k':
            Add(MsgField::INTEGER_K, 0, number);
            break;
        case 'b':
            Add(MsgField::BLOCK, 0, number);
            break;
        case 'h':
            Add(MsgField::BLOCK_H, 0, number);
            break;
        case 's':
            Add(MsgField::TEXT, 1, number);
            break;
        case 'a':
        case 'A':
        {
            if (!Accept('x'))
                throw "An array names its element size, as in a92x1";
            const uint32_t tag = Log2(Number());
            Add(MsgField::COUNT, tag, number);
            Add(letter == 'a' ? MsgField::ARRAY : MsgField::ARRAY_A, 0, 0);
            break;
        }
        case 'g':
            if (!Accept('{'))
                throw "A group has its fields in braces";
            Add(MsgField::GROUP, 0, number);
            break;
        default:
            throw "No such token";
        }
    }

    constexpr uint32_t Number()
    {
        if (*m_next < '0' || *m_next > '9')
            throw "A number is missing";
        uint32_t value = 0;
        for (; *m_next >= '0' && *m_next <= '9'; ++m_next)
            value = value * 10 + static_cast<uint32_t>(*m_next - '0');
        return value;
    }

    static constexpr uint32_t Log2(uint32_t size)
    {
        for (uint32_t log = 0; log < 16; ++log)
            if (1u << log == size)
                return log;
        throw "Element sizes are powers of two";
    }

    constexpr bool Accept(char character)
    {
        if (*m_next != character)
            return false;
        ++m_next;
        return true;
    }

    constexpr void Add(MsgField type, uint32_t tag, uint32_t max)
    {
        if (m_codes)
            m_codes[m_count] = MsgFieldCode(type, tag, max);
        ++m_count;
    }

    constexpr size_t Finish() const
    {
        if (*m_next)
            throw "Something follows the fields";
        return m_count;
    }

    const char* m_next;
    uint32_t* m_codes = nullptr;
    size_t m_count = 0;
};

template <uint32_t ID, MsgTokens TOKENS>
consteval auto MsgMakeFormat()
{
    std::array<uint32_t, 1 + MsgTokenParser(TOKENS.text).Parse(nullptr)> format{ID};
    MsgTokenParser(TOKENS.text).Parse(format.data() + 1);
    if (MsgGetLayout(format).fault)
        throw "The format breaks a rule";
    return format;
}

template <uint32_t ID, MsgTokens TOKENS>
inline constexpr auto MSG_FORMAT = MsgMakeFormat<ID, TOKENS>();

static_assert(MSG_FORMAT<7, "w0.1, i4, b16, s32, g11{i1, i1}"> ==
              std::array<uint32_t, 8>{7, 0x10, 0x404, 0x1005, 0x2017, 0xB0C, 0x104, 0x104});
static_assert(MSG_FORMAT<7, "a92x1, A128x4, w2.1, h20"> ==
              std::array<uint32_t, 7>{7, 0x5C0B, 6, 0x802B, 10, 0x12, 0x1409});
