// Messages with random fields, made from a format's codes alone: as they travel, as a record and as arguments.
#pragma once

#include "Net/Msg/MsgChannel.h"

#include <cstring>
#include <deque>
#include <random>
#include <string>

class AnyMessage
{
public:
    // Either with any texts, or with those that the client can show.
    AnyMessage(MsgFormat format, std::mt19937& random, bool namesTexts = false)
        : m_random(random), m_namesTexts(namesTexts)
    {
        Number(format[0], 2);
        Slot(format[0]);
        args.push_back(format[0]);
        size_t group = 0;
        for (size_t field = 1; field < format.size() && !group; ++field)
            if (MsgFieldType(format[field]) == MsgField::GROUP)
                group = field;
            else
                Field(format[field]);
        if (group)
        {
            const uint32_t count = Pick(MsgFieldMax(format[group]));
            Number(count, 1);
            Slot(count);
            args.push_back(count);
            for (uint32_t element = 0; element < count; ++element)
                for (const uint32_t code : format.subspan(group + 1))
                    Field(code);
        }
        record.resize(MsgRecordSize(format));
    }

    // The record, but each number is below the limit with this chance: so messages are about the same few things.
    std::vector<uint32_t> Words(uint32_t limit, double chance)
    {
        std::vector<uint32_t> words(record.size() / sizeof(uint32_t));
        std::memcpy(words.data(), record.data(), words.size() * sizeof(uint32_t));
        for (size_t i = 1; i < words.size(); ++i)
            if (std::bernoulli_distribution(chance)(m_random))
                words[i] %= limit;
        return words;
    }

    std::string wire;
    std::string record;
    std::vector<uintptr_t> args;     // they point into this object

private:
    // Nothing, as much as there may be, or something between.
    uint32_t Pick(uint32_t max)
    {
        const uint32_t kind = m_random() % 4;
        return kind == 0 ? 0 : kind == 1 ? max : m_random() % (max + 1);
    }

    std::string Bytes(size_t size)
    {
        std::string bytes(size, '\0');
        for (char& byte : bytes)
            byte = static_cast<char>(m_random());
        return bytes;
    }

    void Number(uint32_t value, size_t size) { wire.append(reinterpret_cast<const char*>(&value), size); }
    void Slot(uint32_t value) { record.append(reinterpret_cast<const char*>(&value), sizeof(value)); }

    void Point(const std::string& bytes)
    {
        args.push_back(reinterpret_cast<uintptr_t>(m_kept.emplace_back(bytes).data()));
    }

    void Field(uint32_t code)
    {
        const uint32_t max = MsgFieldMax(code);
        const uint32_t shift = MsgFieldTag(code);
        switch (MsgFieldType(code))
        {
        case MsgField::WORD:
        case MsgField::WORD_1:
            return Words(1);
        case MsgField::WORDS_2:
            return Words(2);
        case MsgField::WORDS_3:
            return Words(3);
        case MsgField::INTEGER:
        case MsgField::INTEGER_K:
        {
            // What doesn't fit must not travel.
            const auto value = static_cast<uint32_t>(m_random());
            Number(value, max);
            Slot(max == 4 ? value : value & ((1u << 8 * max) - 1));
            args.push_back(value);
            return;
        }
        case MsgField::BLOCK:
        case MsgField::BLOCK_H:
        {
            const std::string bytes = Bytes(max);
            wire += bytes;
            record += bytes;
            return Point(bytes);
        }
        case MsgField::TEXT:
        {
            constexpr uint32_t FIRST_TEXT = 0x101, TEXTS = 0x7F00 - FIRST_TEXT;
            const uint32_t length = m_namesTexts ? 1 : Pick(max - 1);
            std::string text;
            for (uint32_t i = 0; i < length; ++i)
            {
                const auto unit =
                    static_cast<uint16_t>(m_namesTexts ? FIRST_TEXT + m_random() % TEXTS : 1 + m_random() % 0xFFFF);
                text.append(reinterpret_cast<const char*>(&unit), sizeof(unit));
            }
            Number(length, 2);
            wire += text;
            text.resize(size_t(max) * 2);
            record += text;
            return Point(text);
        }
        case MsgField::COUNT:
        {
            const uint32_t count = Pick(max);
            Number(count, 2);
            Slot(count);
            args.push_back(count);
            std::string elements = Bytes(size_t(count) << shift);
            wire += elements;
            Point(elements);
            elements.resize(size_t(max) << shift);
            record += elements;
            return;
        }
        default:     // an array's elements, which came with their count
            return;
        }
    }

    void Words(uint32_t count)
    {
        for (; count; --count)
        {
            const auto word = static_cast<uint32_t>(m_random());
            Number(word, 4);
            Slot(word);
            args.push_back(word);
        }
    }

    std::mt19937& m_random;
    const bool m_namesTexts;
    std::deque<std::string> m_kept;     // what the arguments point to
};
