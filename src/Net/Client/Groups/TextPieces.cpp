#include "Net/Client/Groups/TextPieces.h"

#include "Base/rtl/Log.h"
#include "Base/rtl/Str.h"

#include <utility>

namespace
{
constexpr size_t MOST_TEXT = 65536;
}

void TextPieces::Add(const char16_t* piece)
{
    const size_t size = StrLenW(piece) + 1;
    if (m_text.Count() + size > MOST_TEXT)
        return LogPrintOnce(LOG_FAILURE, __FILE__, __LINE__, "A text of the server is too long");
    if (!m_text.IsEmpty())
        m_text.Pop();
    m_text.Append(std::span(piece, size));
}

Array<char16_t> TextPieces::Take()
{
    return std::exchange(m_text, Array<char16_t>(ArrayStep{128}));
}
