#include "Ui/Game/Shared/Item/GmTipPair.h"

#include "Text/TextNames.h"
#include "Ui/BareControls/CtlTextMl.h"

void GmTipPair::Create(FrameId frame) const
{
    for (const uint32_t id : {m_title, m_description})
    {
        const FrameId text = FrCreate(frame, {.id = id, .proc = &CtlTextMlProc, .style = FR_STYLE_ARRANGED});
        FrIgnoreMouse(text);
        if (id == m_title)
            FrSetFont(text, TXT_HEADER_1);
    }
}

void GmTipPair::SetTexts(FrameId frame, CodedText title, CodedText description) const
{
    CtlTextMlSetText(FrGetChild(frame, m_title), title ? title : CodedText(TEXT_EMPTY));
    CtlTextMlSetText(FrGetChild(frame, m_description), description ? description : CodedText(TEXT_EMPTY));
}

void GmTipPair::Place(FrameId frame, Margins& room) const
{
    constexpr float GAP = 5;
    constexpr uint32_t BELOW = MARGINS_TOP | MARGINS_LEFT | MARGINS_CUT_HEIGHT;
    room.Place(FrGetChild(frame, m_title), BELOW);

    const FrameId description = FrGetChild(frame, m_description);
    if (FrMeasure(description, {room.Free().x1 - room.Free().x0, 0}).height > 0)
        room.Inset(MARGINS_TOP, GAP);
    room.Place(description, BELOW);
}
