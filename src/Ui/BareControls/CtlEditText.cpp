#include "Ui/BareControls/CtlEditText.h"

#include "Base/Error/Check.h"
#include "Base/rtl/Char.h"

#include <algorithm>

namespace
{
constexpr char16_t LINE_FEED = u'\n', DELETE = 0x7F;

constexpr bool IsWhiteOrEnd(char16_t character)
{
    return !character || CharIsWhite(character);
}

char16_t ChangeCase(char16_t character, char16_t previous, uint32_t style)
{
    switch (style & CTL_EDIT_CAPITALS)
    {
    case CTL_EDIT_LOWER:
        return CharToLower(character);
    case CTL_EDIT_UPPER:
        return CharToUpper(character);
    case CTL_EDIT_CAPITALS:
        return IsWhiteOrEnd(previous) ? CharToUpper(character) : CharToLower(character);
    default:
        return character;
    }
}

size_t FindNextWord(const std::u16string& text, size_t place)
{
    while (place < text.size() && !CharIsWhite(text[place]))
        ++place;
    while (place < text.size() && CharIsWhite(text[place]))
        ++place;
    return place;
}

size_t FindPreviousWord(const std::u16string& text, size_t place)
{
    while (place > 0 && CharIsWhite(text[place]))
        --place;
    while (place > 0 && !CharIsWhite(text[place - 1]))
        --place;
    return place;
}
}

char16_t CtlEditFilterChar(char16_t character, char16_t previous, char16_t next, uint32_t style)
{
    if ((character < u' ' || character == DELETE) && !(character == LINE_FEED && style & CTL_EDIT_LINES))
        character = u' ';
    character = ChangeCase(character, previous, style);

    if (style & CTL_EDIT_NO_LINE_FEEDS && character == LINE_FEED)
        return 0;
    if (CharIsWhite(character))
    {
        if (style & CTL_EDIT_NO_SPACES)
            return 0;
        if (style & CTL_EDIT_SINGLE_SPACES)
            return IsWhiteOrEnd(previous) || CharIsWhite(next) ? 0 : u' ';
    }
    if (!(style & (CTL_EDIT_LETTERS | CTL_EDIT_DIGITS)))
        return character;
    const bool isLetter = style & CTL_EDIT_LETTERS && CharIsLetter(character),
               isDigit = style & CTL_EDIT_DIGITS && character >= u'0' && character <= u'9';
    return isLetter || isDigit ? character : 0;
}

std::u16string_view CtlEditText::Value() const
{
    std::u16string_view value = m_text;
    if (m_style & CTL_EDIT_SINGLE_SPACES && !value.empty() && CharIsWhite(value.back()))
        value.remove_suffix(1);
    return value;
}

uint32_t CtlEditText::Room() const
{
    const uint32_t kept = Length() + 1 - (End() - Start());
    return m_limit > kept ? m_limit - kept : 0;
}

// --- What is written ---

void CtlEditText::SetText(std::u16string_view text)
{
    m_text = text;
    m_isComposing = false;
    SelectAll();
    m_anchor = m_caret;
    Settle(true);
}

char16_t CtlEditText::Accept(char16_t character) const
{
    const char16_t previous = Start() ? m_text[Start() - 1] : u'\0', next = m_text[End()];
    return Room() ? CtlEditFilterChar(character, previous, next, m_style) : u'\0';
}

void CtlEditText::Type(char16_t character)
{
    if (const char16_t accepted = Accept(character))
        Replace({&accepted, 1}, false);
}

void CtlEditText::EraseBack()
{
    if (!HasSelection() && m_caret)
        --m_caret;
    EraseSelected();
}

void CtlEditText::EraseAhead()
{
    if (!HasSelection() && m_caret < Length())
        ++m_caret;
    EraseSelected();
}

void CtlEditText::SetLimit(uint32_t count)
{
    if (!ED_CHECK(count > 0))
        return;
    m_limit = count;
    Settle(false);
}

void CtlEditText::Replace(std::u16string_view text, bool isNew)
{
    const uint32_t start = Start();
    m_text.replace(start, End() - start, text);
    m_caret = m_anchor = start + static_cast<uint32_t>(text.size());
    Settle(isNew);
}

// A typed character has passed the rules, but some of them make demands on what stands beside it, too.
void CtlEditText::Settle(bool hasNewText)
{
    if (!m_isComposing && (hasNewText || m_style & (CTL_EDIT_SINGLE_SPACES | CTL_EDIT_CAPITALS)))
        Filter();
    const uint32_t composed = m_isComposing ? End() - Start() : 0;
    if (Length() - composed < m_limit)
        return;
    m_text.resize(m_limit - 1);
    Select(m_caret, m_anchor);
}

void CtlEditText::Filter()
{
    uint32_t kept = 0;
    for (size_t i = 0; i < m_text.size(); ++i)
    {
        const char16_t previous = kept ? m_text[kept - 1] : u'\0';
        if (const char16_t character = CtlEditFilterChar(m_text[i], previous, m_text[i + 1], m_style))
        {
            m_text[kept++] = character;
            continue;
        }
        m_caret -= kept < m_caret;
        m_anchor -= kept < m_anchor;
    }
    m_text.resize(kept);
}

// --- The caret ---

void CtlEditText::Move(CtlEditMove move, bool selects)
{
    uint32_t place = m_caret;
    switch (move)
    {
    case CtlEditMove::LEFT:
        place = HasSelection() && !selects ? Start() : place - (place > 0);
        break;
    case CtlEditMove::RIGHT:
        place = HasSelection() && !selects ? End() : place + 1;
        break;
    case CtlEditMove::WORD_LEFT:
        place = place ? static_cast<uint32_t>(FindPreviousWord(m_text, place - 1)) : 0;
        break;
    case CtlEditMove::WORD_RIGHT:
        place = static_cast<uint32_t>(FindNextWord(m_text, place + 1));
        break;
    case CtlEditMove::START:
        place = 0;
        break;
    case CtlEditMove::END:
        place = Length();
        break;
    }
    MoveTo(place, selects);
}

void CtlEditText::MoveTo(uint32_t place, bool selects)
{
    m_caret = std::min(place, Length());
    if (!selects)
        m_anchor = m_caret;
}

void CtlEditText::Select(uint32_t caret, uint32_t anchor)
{
    m_caret = std::min(caret, Length());
    m_anchor = std::min(anchor, Length());
}

void CtlEditText::SelectWord()
{
    Select(static_cast<uint32_t>(FindNextWord(m_text, m_caret)),
           static_cast<uint32_t>(FindPreviousWord(m_text, m_caret)));
}

// --- Input methods ---

void CtlEditText::Compose(std::u16string_view text, uint32_t caret, uint32_t anchor, bool isComposing)
{
    m_text = text;
    m_isComposing = isComposing;
    Select(caret, anchor);
    isComposing ? Settle(false) : SettleComposed();
}

void CtlEditText::EndComposing()
{
    m_isComposing = false;
    MoveTo(End(), false);
    SettleComposed();
}

void CtlEditText::SettleComposed()
{
    Filter();
    if (Length() < m_limit)
        return;
    // What was composed gives way, not what stood behind it.
    m_anchor = m_caret;
    m_caret -= std::min(Length() + 1 - m_limit, m_caret);
    EraseSelected();
}
