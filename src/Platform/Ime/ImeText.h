// The mirror of the focused text field, into which input methods compose.
//
// The range of the composition is what the next change replaces; it always lies within the text.
#pragma once

#include "Base/rtl/Array.h"

#include <span>
#include <string_view>

// A run of the text that the input method treats as one. Attributes are those of the system, from 0 to 5, and 6 for
// any other.
struct ImeClause
{
    uint32_t start;
    uint32_t end;
    uint32_t attribute;
};
static_assert(sizeof(ImeClause) == 12);
constexpr uint32_t IME_MOST_CLAUSES = 256;
constexpr uint32_t IME_OTHER_ATTRIBUTE = 6;

struct ImeTextContext
{
    uint32_t start = 0;     // of the composition
    uint32_t end = 0;
    uint32_t caret = 0;
    bool isComposing = false;
    bool isSingleCharacter = false;     // as in Korean, where one syllable is made at a time
    Array<ImeClause> clauses;
    Array<char16_t> text = Array<char16_t>(ArrayStep{256});     // ends with a terminator

    ImeTextContext() { text.Add(u'\0'); }
    uint32_t Length() const { return static_cast<uint32_t>(text.Count()) - 1; }
};

// What travels to the text field: these words, the text with its terminator, the clauses.
struct ImeCompositionRecord
{
    uint32_t start;
    uint32_t end;
    uint32_t caret;
    uint32_t isComposing;
    uint32_t isSingleCharacter;
    uint32_t clauses;
    uint32_t textBytes;
    uint32_t clauseBytes;
};
static_assert(sizeof(ImeCompositionRecord) == 32);

void ImeTextSetText(ImeTextContext& mirror, std::u16string_view text);
void ImeTextSetSelection(ImeTextContext& mirror, uint32_t caret, uint32_t start, uint32_t end);

void ImeTextSetComposition(ImeTextContext& mirror, std::u16string_view text, uint32_t cursor, bool isSingleCharacter);
void ImeTextSetClauses(ImeTextContext& mirror, std::span<const ImeClause> clauses);     // counted from the composition
void ImeTextSetResult(ImeTextContext& mirror, std::u16string_view text);
void ImeTextEndComposition(ImeTextContext& mirror);

// Allocated with MemAlloc: the caller frees it.
ImeCompositionRecord* ImeTextSnapshot(const ImeTextContext& mirror);
ImeCompositionRecord* ImeTextMakeRecord(const ImeCompositionRecord& words, std::span<const char16_t> text,
                                        std::span<const ImeClause> clauses);
