#include "Platform/Ime/ImeText.h"

#include <cstring>

namespace
{
// The composition's range becomes the new text.
void Replace(ImeTextContext& mirror, std::u16string_view text)
{
    mirror.text.Remove(mirror.start, mirror.end - mirror.start);
    for (size_t i = 0; i < text.size(); ++i)
        mirror.text.Insert(mirror.start + i, text[i]);
    mirror.end = mirror.start + static_cast<uint32_t>(text.size());
}
}

void ImeTextSetText(ImeTextContext& mirror, std::u16string_view text)
{
    mirror.text.Clear();
    mirror.text.Append(std::span<const char16_t>(text));
    mirror.text.Add(u'\0');
    ImeTextSetSelection(mirror, mirror.caret, mirror.start, mirror.end);
}

void ImeTextSetSelection(ImeTextContext& mirror, uint32_t caret, uint32_t start, uint32_t end)
{
    const uint32_t length = mirror.Length();
    mirror.caret = std::min(caret, length);
    mirror.start = std::min({start, end, length});
    mirror.end = std::min(std::max(start, end), length);
}

void ImeTextSetComposition(ImeTextContext& mirror, std::u16string_view text, uint32_t cursor, bool isSingleCharacter)
{
    Replace(mirror, text);
    mirror.caret = mirror.start + std::min(cursor, static_cast<uint32_t>(text.size()));
    mirror.isSingleCharacter = isSingleCharacter;
    mirror.isComposing = true;
}

void ImeTextSetClauses(ImeTextContext& mirror, std::span<const ImeClause> clauses)
{
    mirror.clauses.Clear();
    for (const ImeClause& clause : clauses.first(std::min<size_t>(clauses.size(), IME_MOST_CLAUSES)))
        mirror.clauses.Append({mirror.start + clause.start, mirror.start + clause.end, clause.attribute});
}

void ImeTextSetResult(ImeTextContext& mirror, std::u16string_view text)
{
    Replace(mirror, text);
    mirror.start = mirror.end;
    mirror.isComposing = false;
}

void ImeTextEndComposition(ImeTextContext& mirror)
{
    // After a result the range is the field's own selection.
    if (mirror.isComposing)
        mirror.start = mirror.end;
    mirror.caret = 0;
    mirror.isComposing = false;
    mirror.isSingleCharacter = false;
    mirror.clauses.Clear();
}

ImeCompositionRecord* ImeTextSnapshot(const ImeTextContext& mirror)
{
    return ImeTextMakeRecord({mirror.start, mirror.end, mirror.caret, mirror.isComposing, mirror.isSingleCharacter},
                             mirror.text, mirror.clauses);
}

ImeCompositionRecord* ImeTextMakeRecord(const ImeCompositionRecord& words, std::span<const char16_t> text,
                                        std::span<const ImeClause> clauses)
{
    auto* record =
        static_cast<ImeCompositionRecord*>(MemAlloc(sizeof(words) + text.size_bytes() + clauses.size_bytes()));
    *record = words;
    record->clauses = static_cast<uint32_t>(clauses.size());
    record->textBytes = static_cast<uint32_t>(text.size_bytes());
    record->clauseBytes = static_cast<uint32_t>(clauses.size_bytes());
    uint8_t* bytes = reinterpret_cast<uint8_t*>(record + 1);
    std::memcpy(bytes, text.data(), text.size_bytes());
    if (!clauses.empty())
        std::memcpy(bytes + text.size_bytes(), clauses.data(), clauses.size_bytes());
    return record;
}
