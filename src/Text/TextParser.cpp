#include "Text/TextParser.h"

#include "Base/rtl/Log.h"

namespace
{
using Form = TextParam::Form;

// -------------------------------------------------------------------------------------- walking words of any origin

class CheckedWalk
{
public:
    explicit CheckedWalk(const char16_t* term) : m_term(term) {}

    // The rule that the words break, as the report names it.
    const char* Broken() const { return m_broken; }

    // Each of these answers the place behind what it skips, or null.

    const char16_t* SkipString(const char16_t* data, uint32_t depth)
    {
        if (!Holds(depth <= TEXT_MOST_NESTING, "depth <= TEXT_MOST_NESTING"))
            return nullptr;
        while (data)
        {
            if (!Holds(data < m_term, "data < term"))
                return nullptr;
            if (*data == TERM_INTERMEDIATE)
                return Holds(depth != 0 && data + 1 < m_term, "data + 1 < term") ? data + 1 : nullptr;
            if (*data == TEXT_END)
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
        if (*data == TEXT_JOIN)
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
    if (*data == TEXT_JOIN)
        ++data;
    Reference reference = {};
    reference.text = ReadNumber<TextId>(data);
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

// The parameter that fills each placeholder: %num1% to %num6%, then %str1% to %str3%.
constexpr size_t SLOTS = 9;
struct Slots
{
    const char16_t* heads[SLOTS] = {};
};

// Kinds 13 to 15 fill none.
size_t SlotOfKind(uint32_t kind)
{
    return kind <= 9 ? kind - 1 : kind <= 12 ? kind - 4 : SLOTS;
}

// Reads the name behind a %, and its closing %, in any letter case; SLOTS for an unknown one.
size_t SlotOfPlaceholder(std::u16string_view name)
{
    if (name.size() < 5 || name[4] != u'%')
        return SLOTS;
    const char16_t letters[] = {char16_t(name[0] | 0x20), char16_t(name[1] | 0x20), char16_t(name[2] | 0x20)};
    const std::u16string_view word(letters, 3);
    const char16_t digit = name[3];
    if (word == u"num" && digit >= u'1' && digit <= u'6')
        return static_cast<size_t>(digit - u'1');
    if (word == u"str" && digit >= u'1' && digit <= u'3')
        return static_cast<size_t>(digit - u'1') + 6;
    return SLOTS;
}

class Substitution
{
public:
    Substitution(TextId text, std::u16string_view displayTemplate, Array<char16_t>& target, Array<TextId>& newLeaves)
        : m_text(text), m_template(displayTemplate), m_target(target), m_newLeaves(newLeaves)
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
        Slots slots;
        while (TextIsParam(*param))
        {
            if (const size_t slot = SlotOfKind(*param - WORD_VALUE_BASE); slot < SLOTS && !slots.heads[slot])
                slots.heads[slot] = param;
            param = SkipLeafParam(param);
        }

        std::u16string_view rest = m_template;
        while (!rest.empty())
        {
            const size_t run = std::min(rest.find(u'%'), rest.size());
            Write(rest.data(), rest.data() + run);
            rest.remove_prefix(std::min(run + 1, rest.size()));
            if (rest.empty())
                break;
            if (rest[0] == u'%')
                Write(u'%');
            else if (const size_t slot = SlotOfPlaceholder(rest); slot < SLOTS && slots.heads[slot])
                WriteParam(slots.heads[slot]);
            rest.remove_prefix(std::min(rest.find(u'%'), rest.size() - 1) + 1);
        }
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
            Write(data, SkipLiteral(data) - 1);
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

    // In decimal, with the marks that the grammar resolves: 1[sep]234[plur].
    void WriteNumber(uint32_t number)
    {
        constexpr std::u16string_view SEPARATOR = u"[sep]";
        char16_t text[10 + 3 * SEPARATOR.size()];
        char16_t* const end = std::end(text);
        char16_t* start = end;
        uint32_t rest = number;
        for (int digits = 0; digits == 0 || rest != 0; ++digits, rest /= 10)
        {
            if (digits != 0 && digits % 3 == 0)
                start = std::copy_backward(SEPARATOR.begin(), SEPARATOR.end(), start);
            *--start = static_cast<char16_t>(u'0' + rest % 10);
        }
        Write(start, end);
        const std::u16string_view mark = number == 1 ? u"[sing]" : u"[plur]";
        Write(mark.data(), mark.data() + mark.size());
    }

    void Write(char16_t word) { Write(&word, &word + 1); }
    void Write(const char16_t* start, const char16_t* end)
    {
        if (m_target.Count() + static_cast<size_t>(end - start) > TEXT_MOST_WORDS)
            m_isTooLong = true;
        else
            m_target.Append(std::span(start, end));
    }

    const TextId m_text;
    const std::u16string_view m_template;
    Array<char16_t>& m_target;
    Array<TextId>& m_newLeaves;
    bool m_isTooLong = false;
};

// --------------------------------------------------------------------------------------------- mapping parameters

struct Mapping
{
    uint32_t lowestKind;
    uint32_t highestKind;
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
        if (FormOfParam(head) != Form::NUMBER || kind < lowestKind || kind > highestKind)
            Write(head, data);
        else
            WriteMapped(head + 1, kind - lowestKind);
        return data;
    }

    void WriteMapped(const char16_t* number, uint32_t place)
    {
        constexpr char16_t FIRST_LITERAL = WORD_VALUE_BASE + 7;
        constexpr char16_t FIRST_CODED = WORD_VALUE_BASE + 10;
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

const char16_t* TextParseSkipChecked(const char16_t* data, const char16_t* term, bool strict)
{
    CheckedWalk walk(term);
    const char16_t* end = walk.SkipString(data, 0);
    if (!end && strict)
    {
        LogPrint(LOG_FAILURE, "Text parser data string:");
        TextLogWords(data, term);
        EdAssertFailed(walk.Broken(), ED_SOURCE_FILE, __LINE__);
    }
    return end;
}

bool TextIsWellFormed(const char16_t* coded, bool strict)
{
    return TextParseSkipChecked(coded, coded + StrLenW(coded) + 1, strict);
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

bool TextParseSubstitute(const char16_t* data, TextId text, std::u16string_view displayTemplate,
                         Array<char16_t>& target, Array<TextId>& newLeaves)
{
    Substitution substitution(text, displayTemplate, target, newLeaves);
    Substitution::Inside all;
    substitution.CopyString(data, all);
    return !substitution.IsTooLong();
}

void TextParseMapParams(const char16_t* data, uint32_t lowestKind, uint32_t highestKind, TextMapProc proc,
                        Array<char16_t>& target)
{
    Mapping{lowestKind, highestKind, proc, target}.CopyString(data);
}
