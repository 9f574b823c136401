// The text of a control: a coded one that is decoded when all that it names is there, or plain words.
//
// A frame asks for its text, and FrTextMsg brings it; the label takes no answer but the one it waits for. The answer may
// come inside the request. Frames with several labels give each a cookie of its own.
#pragma once

#include "Ui/Frame/Frame.h"

class CtlLabel
{
public:
    void SetCoded(FrameId frame, CodedText text, uint32_t cookie = 0);
    void SetLiteral(std::u16string_view text);
    void Clear();

    // From FrTextMsg: whether the text is this label's, which shows it from now on.
    bool OnDecoded(const FrTextMsg& in);

    // From FrFontTableMsg: asks for a coded text anew, and shows none until it is there. False for plain words.
    bool OnFontTable(FrameId frame, uint32_t cookie);

    // What it shows; empty until it is there. Ends with a 0.
    std::u16string_view Shown() const;

    // What it was given, coded or plain.
    const char16_t* Stored() const;

    bool IsEmpty() const { return m_stored.IsEmpty(); }
    bool IsLiteral() const { return m_state == State::LITERAL; }
    uint32_t Cookie() const { return m_cookie; }

private:
    enum class State : uint8_t
    {
        LITERAL,
        WAITS,
        DECODED
    };

    TextBuffer m_stored, m_decoded;     // both with their end words
    uint32_t m_cookie = 0;
    State m_state = State::LITERAL;
};

// What controls that show one text derive from. They tell CtlTextReady.
class CtlLabelled : public CtlInstance
{
public:
    static const FrRows SHARED;

    void Decode(const FrTextMsg& in);
    void ChangeFontTable(const FrFontTableMsg& in);
    void ShowLabel();     // draws and measures anew

protected:
    void SetCoded(CodedText text);
    void SetLiteral(std::u16string_view text);
    virtual void OnLabel() {}     // it shows another text, or none

    CtlLabel m_label;
};
