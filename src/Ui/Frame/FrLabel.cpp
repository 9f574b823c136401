#include "Ui/Frame/FrInt.h"

#include <string>

namespace
{
// A text that is decoded for as long as it lives.
class KeptText
{
public:
    explicit KeptText(FrameId frame) : m_frame(frame) {}
    KeptText(const KeptText&) = delete;
    KeptText& operator=(const KeptText&) = delete;
    ~KeptText() { Cancel(); }

    void Set(const char16_t* coded)
    {
        m_coded = coded;
        Decode();
    }
    void Decode()
    {
        Cancel();     // else both would arrive, in any order
        m_shown.clear();
        if (!m_coded.empty())
            TextDecodeStart(m_coded.c_str(), Arrive, reinterpret_cast<uintptr_t>(this));
    }
    const char16_t* Get() const { return m_shown.c_str(); }

private:
    void Cancel() { TextDecodeCancel(Arrive, reinterpret_cast<uintptr_t>(this)); }
    static void Arrive(uintptr_t param, const char16_t* text)
    {
        KeptText& self = *reinterpret_cast<KeptText*>(param);
        self.m_shown = text ? text : u"";
        FrInvalidate(self.m_frame);
    }

    FrameId m_frame;
    std::u16string m_coded, m_shown;
};

// Few frames have these texts, so they don't stand in the frame's record.
struct FrameTexts
{
    explicit FrameTexts(FrameId id) : frame(id), label(id), shortcut(id) {}

    FrameId frame;
    HashLink byFrame;
    KeptText label, shortcut;
};
using AllTexts = Hash<FrameTexts, &FrameTexts::byFrame, &FrameTexts::frame>;
AllTexts& GetAll()
{
    static AllTexts& all = *new AllTexts;
    return all;
}

void SetText(FrameId frame, KeptText FrameTexts::*text, const char16_t* coded)
{
    if (!FrIsValid(frame) || !ED_CHECK(coded))
        return;
    FrameTexts* texts = GetAll().Find(frame);
    if (!texts)
    {
        texts = new FrameTexts(frame);
        GetAll().Insert(*texts);
    }
    (texts->*text).Set(coded);
}

const char16_t* GetText(FrameId frame, KeptText FrameTexts::*text)
{
    const FrameTexts* texts = GetAll().Find(frame);
    return texts ? (texts->*text).Get() : u"";
}
}

void FrSetLabel(FrameId frame, CodedText text)
{
    SetText(frame, &FrameTexts::label, text);
}

void FrSetShortcutText(FrameId frame, CodedText text)
{
    SetText(frame, &FrameTexts::shortcut, text);
}

const char16_t* FrGetLabel(FrameId frame)
{
    return GetText(frame, &FrameTexts::label);
}

const char16_t* FrGetShortcutText(FrameId frame)
{
    return GetText(frame, &FrameTexts::shortcut);
}

void FrLabelOnGone(FrFrame& frame)
{
    delete GetAll().Find(frame.id);
}

void FrLabelDecodeAll()
{
    for (FrameTexts& texts : GetAll())
    {
        texts.label.Decode();
        texts.shortcut.Decode();
    }
}
