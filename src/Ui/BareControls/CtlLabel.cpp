#include "Ui/BareControls/CtlLabel.h"

#include "Ui/BareControls/CtlProtocol.h"

namespace
{
void Copy(TextBuffer& to, std::u16string_view text)
{
    to.Clear();
    to.Append(std::span(text.data(), text.size()));
    to.Add(u'\0');
}

std::u16string_view WithoutEnd(const TextBuffer& text)
{
    return text.IsEmpty() ? std::u16string_view(u"") : std::u16string_view(text.Data(), text.Count() - 1);
}
}

void CtlLabel::SetCoded(FrameId frame, CodedText text, uint32_t cookie)
{
    if (!ED_CHECK(text != nullptr))
        return;
    Copy(m_stored, static_cast<const char16_t*>(text));
    m_state = State::WAITS;
    m_cookie = cookie;
    FrTextRequest(frame, text, cookie);
}

void CtlLabel::SetLiteral(std::u16string_view text)
{
    Copy(m_stored, text);
    m_state = State::LITERAL;
}

void CtlLabel::Clear()
{
    m_stored.Clear();
    m_state = State::LITERAL;
}

bool CtlLabel::OnDecoded(const FrTextMsg& in)
{
    if (m_state != State::WAITS || in.cookie != m_cookie)
        return false;
    Copy(m_decoded, in.text);
    m_state = State::DECODED;
    return true;
}

bool CtlLabel::OnFontTable(FrameId frame, uint32_t cookie)
{
    if (IsLiteral())
        return false;
    const TextBuffer text = m_stored;     // which is written anew
    SetCoded(frame, CodedText(text.Data()), cookie);
    return true;
}

std::u16string_view CtlLabel::Shown() const
{
    if (m_state == State::WAITS)
        return u"";
    return WithoutEnd(m_state == State::DECODED ? m_decoded : m_stored);
}

const char16_t* CtlLabel::Stored() const
{
    return m_stored.IsEmpty() ? u"" : m_stored.Data();
}

// --- Controls with a label ---

namespace
{
constexpr FrRow<CtlLabelled> LABELLED_ROWS[] = {
    FrOn<FrTextMsg, &CtlLabelled::Decode>,
    FrOn<FrFontMsg, &CtlLabelled::ShowLabel>,
    FrHear<FrFontTableMsg, &CtlLabelled::ChangeFontTable>,
};
}

constinit const FrRows CtlLabelled::SHARED = LABELLED_ROWS;

void CtlLabelled::Decode(const FrTextMsg& in)
{
    if (!m_label.OnDecoded(in))
        return;
    OnLabel();
    ShowLabel();
    FrNotifyParent(Frame(), CtlTextReady{in.cookie, static_cast<uint32_t>(m_label.Shown().size())});
}

void CtlLabelled::ChangeFontTable(const FrFontTableMsg& in)
{
    if (m_label.OnFontTable(Frame(), in.cookie))
        OnLabel();
}

void CtlLabelled::ShowLabel()
{
    FrInvalidateMask(Frame(), 1 << FR_LAYER_TEXT);
    FrUpdateRect(Frame());
}

// The last text stays in sight until this one is there.
void CtlLabelled::SetCoded(CodedText text)
{
    m_label.SetCoded(Frame(), text);
    OnLabel();
}

void CtlLabelled::SetLiteral(std::u16string_view text)
{
    m_label.SetLiteral(text);
    OnLabel();
    ShowLabel();
}
