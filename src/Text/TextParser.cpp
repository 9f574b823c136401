#include "Text/TextParser.h"

#include "Base/rtl/Log.h"

#include <algorithm>

namespace
{
using Form = TextParam::Form;

// -------------------------------------------------------------------------------------- walking words of any origin

class CheckedWalk
{
public:
    CheckedWalk(const char16_t* term, uint32_t mostNesting) : m_term(term), m_mostNesting(mostNesting) {}

    // The rule that the words break, as the report names it.
    const char* Broken() const { return m_broken; }

    // Each of these answers the place behind what it skips, or null.

    const char16_t* SkipString(const char16_t* data, uint32_t depth)
    {
        if (!Holds(depth <= m_mostNesting, "depth <= mostNesting"))
            return nullptr;
        while (data)
        {
            if (!Holds(data < m_term, "data < term"))
                return nullptr;
            if (*data == TERM_INTERMEDIATE)
                return Holds(depth != 0 && data + 1 < m_term, "data + 1 < term") ? data + 1 : nullptr;
            if (*data == WORD_END)
                return Holds(depth == 0 && data + 1 == m_term, "data + 1 == term") ? data + 1 : nullptr;
            data = *data == CONCAT_LITERAL ? SkipLiteral(data + 1) : SkipReference(data, depth);
        }
        return nullptr;
    }

private:
    bool Holds(bool condition, const char* rule)
    {
        if (!condition)
            m_broken = rule;
        return condition;
    }

    const char16_t* SkipNumber(const char16_t* data)
    {
        for (bool more = true; more; ++data)
        {
            if (!Holds(data < m_term, "data < term") ||
                !Holds(TextIsValueWord(*data), "(value & ~WORD_BIT_MORE) >= WORD_VALUE_BASE"))
                return nullptr;
            more = *data & WORD_BIT_MORE;
        }
        return data;
    }

    const char16_t* SkipLiteral(const char16_t* data)
    {
        for (;; ++data)
        {
            if (!Holds(data < m_term, "data < term"))
                return nullptr;
            if (*data == TERM_INTERMEDIATE)
                return data + 1;
            if (!Holds(*data >= STRING_CHAR_FIRST, "(*data == TERM_INTERMEDIATE) || (*data >= STRING_CHAR_FIRST)"))
                return nullptr;
        }
    }

    const char16_t* SkipReference(const char16_t* data, uint32_t depth)
    {
        if (*data == WORD_JOIN)
            ++data;
        data = SkipNumber(data);
        if (data && data < m_term && (*data & WORD_BIT_MORE))
            data = SkipNumber(data);     // the key
        while (data && Holds(data < m_term, "data < term") && *data > CONCAT_LITERAL)
            data = SkipParam(data, depth);
        return m_broken ? nullptr : data;
    }

    const char16_t* SkipParam(const char16_t* data, uint32_t depth)
    {
        if (!Holds(TextIsParam(*data), "IsParam(data)"))
            return nullptr;
        switch (TextFormOfKind(*data - WORD_VALUE_BASE))
        {
        case Form::LITERAL:
            return SkipLiteral(data + 1);
        case Form::CODED:
            return SkipString(data + 1, depth + 1);
        default:
            return SkipNumber(data + 1);
        }
    }

    const char16_t* const m_term;
    const uint32_t m_mostNesting;
    const char* m_broken = nullptr;
};

// ------------------------------------------------------------------------------------- walking strings that are sound

const char16_t* SkipNumber(const char16_t* data)
{
    while (*data++ & WORD_BIT_MORE)
        ;
    return data;
}

const char16_t* SkipLiteral(const char16_t* data)
{
    while (*data++ != TERM_INTERMEDIATE)
        ;
    return data;
}

// Wraps at the width of the number, as it does for everyone.
template <typename Number>
Number ReadNumber(const char16_t*& data)
{
    Number value = 0;
    for (; *data & WORD_BIT_MORE; ++data)
        value = (value + (*data & ~WORD_BIT_MORE) - WORD_VALUE_BASE) * WORD_VALUE_RANGE;
    return value + *data++ - WORD_VALUE_BASE;
}

struct Reference
{
    TextId text;
    uint64_t key;
    const char16_t* params;
};

Reference TextParseReadRef(const char16_t* data)
{
    if (*data == WORD_JOIN)
        ++data;
    Reference reference = {};
    reference.text = TextId{ReadNumber<uint32_t>(data)};
    if (*data & WORD_BIT_MORE)
        reference.key = ReadNumber<uint64_t>(data);
    reference.params = data;
    return reference;
}

Form FormOfParam(const char16_t* head)
{
    return TextFormOfKind(*head - WORD_VALUE_BASE);
}

const char16_t* SkipPlainParam(const char16_t* head)
{
    return FormOfParam(head) == Form::LITERAL ? SkipLiteral(head + 1) : SkipNumber(head + 1);
}

const char16_t* CollectLeaves(const char16_t* data, Array<TextId>& leaves, bool& holdsReference)
{
    while (*data > TERM_INTERMEDIATE)
    {
        if (*data == CONCAT_LITERAL)
        {
            data = SkipLiteral(data + 1);
            continue;
        }
        holdsReference = true;
        const Reference reference = TextParseReadRef(data);
        bool isBranch = false;
        data = reference.params;
        while (TextIsParam(*data))
            data = FormOfParam(data) == Form::CODED ? CollectLeaves(data + 1, leaves, isBranch) : SkipPlainParam(data);
        if (!isBranch)
            leaves.Append(reference.text);
    }
    return data + 1;
}

const char16_t* FindKey(const char16_t* data, TextId text, uint64_t& key)
{
    while (*data > TERM_INTERMEDIATE)
    {
        if (*data == CONCAT_LITERAL)
        {
            data = SkipLiteral(data + 1);
            continue;
        }
        const Reference reference = TextParseReadRef(data);
        if (reference.text == text)
            key = reference.key;
        data = reference.params;
        while (TextIsParam(*data))
            data = FormOfParam(data) == Form::CODED ? FindKey(data + 1, text, key) : SkipPlainParam(data);
    }
    return data + 1;
}

// -------------------------------------------------------------------------------------------------- substitution

// Reads the name behind a %, and its closing %, in any letter case.
uint32_t SlotOfPlaceholder(std::u16string_view name)
{
    if (name.size() < 5 || name[4] != u'%')
        return PARAM_NO_SLOT;
    const char16_t letters[] = {char16_t(name[0] | 0x20), char16_t(name[1] | 0x20), char16_t(name[2] | 0x20)};
    const std::u16string_view word(letters, 3);
    const uint32_t digit = name[3] - u'1';     // 0 and other characters become large
    if (word == u"num" && digit < 6)
        return digit;
    return word == u"str" && digit < 3 ? 6 + digit : PARAM_NO_SLOT;
}

class Substitution
{
public:
    Substitution(TextId text, const TextTemplate& filler, Array<char16_t>& target, Array<TextId>& newLeaves,
                 size_t most)
        : m_text(text), m_template(filler), m_target(target), m_newLeaves(newLeaves), m_most(most)
    {
    }

    bool IsTooLong() const { return m_isTooLong; }

    // What the nested strings of a reference held when this pass came by.
    struct Inside
    {
        bool remains = false;      // a reference is left
        bool replaced = false;     // one became text
    };

    const char16_t* CopyString(const char16_t* data, Inside& enclosing)
    {
        while (*data > TERM_INTERMEDIATE)
        {
            if (*data == CONCAT_LITERAL)
            {
                const char16_t* const start = data;
                data = SkipLiteral(data + 1);
                Write(start, data);
                continue;
            }
            const Reference reference = TextParseReadRef(data);
            if (reference.text == m_text && IsLeaf(reference.params))
            {
                enclosing.replaced = true;
                m_most += CODED_SHORT_TEXT;
                Write(CONCAT_LITERAL);
                data = WriteFormatted(reference.params);
                Write(TERM_INTERMEDIATE);
            }
            else
            {
                enclosing.remains = true;
                data = CopyReference(data, reference);
            }
        }
        Write(*data);
        return data + 1;
    }

private:
    static bool IsLeaf(const char16_t* param)
    {
        while (TextIsParam(*param))
        {
            if (FormOfParam(param) != Form::CODED)
            {
                param = SkipPlainParam(param);
                continue;
            }
            ++param;
            while (*param == CONCAT_LITERAL)
                param = SkipLiteral(param + 1);
            if (*param++ != TERM_INTERMEDIATE)
                return false;
        }
        return true;
    }

    const char16_t* CopyReference(const char16_t* data, const Reference& reference)
    {
        Write(data, reference.params);
        Inside inside;
        data = reference.params;
        while (TextIsParam(*data))
        {
            const char16_t* const head = data;
            if (FormOfParam(head) == Form::CODED)
            {
                Write(*head);
                data = CopyString(head + 1, inside);
            }
            else
            {
                data = SkipPlainParam(head);
                Write(head, data);
            }
        }
        if (inside.replaced && !inside.remains)
            m_newLeaves.Append(reference.text);
        return data;
    }

    // Fills the template with a leaf's parameters, and answers the place behind them.
    const char16_t* WriteFormatted(const char16_t* param)
    {
        const char16_t* slots[PARAM_SLOTS] = {};
        while (TextIsParam(*param))
        {
            if (const uint32_t slot = PARAM_SLOT_OF_KIND[*param - WORD_VALUE_BASE];
                slot != PARAM_NO_SLOT && !slots[slot])
                slots[slot] = param;
            param = SkipLeafParam(param);
        }

        const char16_t* const text = m_template.text.begin();
        uint32_t at = 0;
        for (const TextTemplate::Gap& gap : m_template.gaps)
        {
            Write(text + at, text + gap.place);
            if (slots[gap.slot])
                WriteParam(slots[gap.slot]);
            at = gap.place;
        }
        Write(text + at, m_template.text.end());
        return param;
    }

    static const char16_t* SkipLeafParam(const char16_t* head)
    {
        if (FormOfParam(head) != Form::CODED)
            return SkipPlainParam(head);
        const char16_t* data = head + 1;
        while (*data == CONCAT_LITERAL)
            data = SkipLiteral(data + 1);
        return data + 1;
    }

    void WriteParam(const char16_t* head)
    {
        const char16_t* data = head + 1;
        switch (FormOfParam(head))
        {
        case Form::NUMBER:
            WriteNumber(ReadNumber<uint32_t>(data));
            break;
        case Form::LITERAL:
            WriteTyped(data, SkipLiteral(data) - 1);
            break;
        case Form::CODED:
            while (*data == CONCAT_LITERAL)
            {
                const char16_t* const start = data + 1;
                data = SkipLiteral(start);
                Write(start, data - 1);
            }
            break;
        }
    }

    // Names and whatever players type neither begin tags nor lines.
    void WriteTyped(const char16_t* start, const char16_t* end)
    {
        const size_t before = m_target.Count();
        Write(start, end);
        for (size_t i = before; i < m_target.Count(); ++i)
            m_target[i] = TextShowTyped(m_target[i]);
    }

    // In decimal, with the marks that the grammar resolves: 1[sep]234[plur].
    void WriteNumber(uint32_t number)
    {
        char16_t text[LONGEST_NUMBER];
        Write(TextFormatNumber(std::end(text), number, u"[sep]"), std::end(text));
        const std::u16string_view mark = number == 1 ? u"[sing]" : u"[plur]";
        Write(mark.data(), mark.data() + mark.size());
    }

    void Write(char16_t word) { Write(&word, &word + 1); }
    void Write(const char16_t* start, const char16_t* end)
    {
        if (m_target.Count() + static_cast<size_t>(end - start) > m_most)
            m_isTooLong = true;
        else
            m_target.Append(std::span(start, end));
    }

    const TextId m_text;
    const TextTemplate& m_template;
    Array<char16_t>& m_target;
    Array<TextId>& m_newLeaves;
    size_t m_most;     // words of the result
    bool m_isTooLong = false;
};

// --------------------------------------------------------------------------------------------- mapping parameters

// The numbers that TextMapParams replaces, in the order of the placeholders that their texts fill.
constexpr uint32_t FIRST_MAPPED = 13;
constexpr char16_t FIRST_LITERAL = WORD_VALUE_BASE + 7;
constexpr char16_t FIRST_CODED = WORD_VALUE_BASE + 10;

struct Mapping
{
    TextMapProc proc;
    Array<char16_t>& target;

    void Write(const char16_t* start, const char16_t* end) { target.Append(std::span(start, end)); }

    const char16_t* CopyString(const char16_t* data)
    {
        while (*data > TERM_INTERMEDIATE)
        {
            const char16_t* const start = data;
            if (*data == CONCAT_LITERAL)
            {
                data = SkipLiteral(data + 1);
                Write(start, data);
                continue;
            }
            data = TextParseReadRef(data).params;
            Write(start, data);
            while (TextIsParam(*data))
                data = CopyParam(data);
        }
        target.Append(*data);
        return data + 1;
    }

    const char16_t* CopyParam(const char16_t* head)
    {
        if (FormOfParam(head) == Form::CODED)
        {
            target.Append(*head);
            return CopyString(head + 1);
        }
        const char16_t* data = SkipPlainParam(head);
        const uint32_t kind = *head - WORD_VALUE_BASE;
        if (kind < FIRST_MAPPED)
            Write(head, data);
        else
            WriteMapped(head + 1, kind - FIRST_MAPPED);
        return data;
    }

    void WriteMapped(const char16_t* number, uint32_t place)
    {
        const char16_t* text = proc(ReadNumber<uint32_t>(number));
        target.Append(static_cast<char16_t>((text ? FIRST_CODED : FIRST_LITERAL) + place));
        if (text)
            Write(text, text + StrLenW(text));
        target.Append(TERM_INTERMEDIATE);
    }
};
}

void TextLogWords(const char16_t* start, const char16_t* end)
{
    constexpr size_t MOST = 4096;     // says enough, whatever a server sends
    end = std::min(end, start + MOST);
    while (start < end)
    {
        char line[8 * 5 + 1];
        char* at = line;
        for (int i = 0; i < 8 && start < end; ++i)
            at += StrPrintfA(at, static_cast<size_t>(std::end(line) - at), "%04x ", uint32_t(*start++));
        LogPrint(LOG_FAILURE, "%s", line);
    }
    LogPrint(LOG_FAILURE, "");
}

const char16_t* TextParseSkipChecked(const char16_t* data, const char16_t* term, bool strict, uint32_t mostNesting)
{
    CheckedWalk walk(term, mostNesting);
    const char16_t* end = walk.SkipString(data, 0);
    if (!end && strict)
    {
        LogPrint(LOG_FAILURE, "Text parser data string:");
        TextLogWords(data, term);
        EdAssertFailed(walk.Broken(), ED_SOURCE_FILE, __LINE__);
    }
    return end;
}

bool TextIsWellFormed(const char16_t* coded, bool strict, uint32_t mostNesting)
{
    return TextParseSkipChecked(coded, coded + StrLenW(coded) + 1, strict, mostNesting);
}

void TextParseCollectLeaves(const char16_t* data, Array<TextId>& leaves)
{
    bool holdsReference = false;
    CollectLeaves(data, leaves, holdsReference);
}

uint64_t TextParseFindKey(const char16_t* data, TextId text)
{
    uint64_t key = 0;
    FindKey(data, text, key);
    return key;
}

char16_t* TextFormatNumber(char16_t* end, uint32_t number, std::u16string_view separator)
{
    for (int digits = 0; digits == 0 || number != 0; ++digits, number /= 10)
    {
        if (digits != 0 && digits % 3 == 0)
            end = std::copy_backward(separator.begin(), separator.end(), end);
        *--end = static_cast<char16_t>(u'0' + number % 10);
    }
    return end;
}

void TextParseTemplate(std::u16string_view text, TextTemplate& result)
{
    result.text.Clear();
    result.gaps.Clear();
    const char16_t* const end = text.data() + text.size();
    for (const char16_t* at = text.data(); at < end;)
    {
        const char16_t* const mark = std::find(at, end, u'%');
        result.text.Append(std::span(at, mark));
        if (end - mark < 2)
            break;
        const char16_t* const name = mark + 1;
        if (*name == u'%')
            result.text.Append(u'%');
        else if (const uint32_t slot = SlotOfPlaceholder({name, end}); slot != PARAM_NO_SLOT)
            result.gaps.Append({static_cast<uint32_t>(result.text.Count()), slot});
        const char16_t* const close = std::find(name, end, u'%');
        if (close == end)
            break;
        at = close + 1;
    }
    result.isSimple = std::all_of(result.text.begin(), result.text.end(), TextIsPlain);
}

bool TextParseSubstitute(std::span<const char16_t> data, TextId text, const TextTemplate& filler,
                         Array<char16_t>& target, Array<TextId>& newLeaves)
{
    const size_t most =
        filler.text.Count() + std::max(data.size(), std::min(data.size() + CODED_MOST_GROWTH, CODED_MOST_GROWN));
    Substitution substitution(text, filler, target, newLeaves, most);
    Substitution::Inside all;
    substitution.CopyString(data.data(), all);
    return !substitution.IsTooLong();
}

void TextParseMapParams(const char16_t* data, TextMapProc proc, Array<char16_t>& target)
{
    Mapping{proc, target}.CopyString(data);
}
