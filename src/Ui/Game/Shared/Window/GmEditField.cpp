#include "Ui/Game/Shared/Window/GmEditField.h"

#include "Ui/GameControls/UiCtlBtn.h"

namespace
{
class EditField : public CtlInstance
{
public:
    void Hear(const FrOwnNoteMsg& in)
    {
        if (in.As<CtlEditEntered>())
            LeaveUnless(GM_EDIT_FIELD_KEEPS_ON_ENTER);
        else if (in.As<CtlEditEscaped>())
            LeaveUnless(GM_EDIT_FIELD_KEEPS_ON_ESCAPE);
        else if (in.As<CtlEditTabbed>())
            LeaveUnless(GM_EDIT_FIELD_KEEPS_ON_TAB);
    }

private:
    void LeaveUnless(uint32_t flag) const
    {
        if (!(Flags() & flag))
            FrSetKeyFocus({});
    }
};
constexpr FrRow<EditField> FIELD_ROWS[] = {FrOn<FrOwnNoteMsg, &EditField::Hear>};

class PlusButton : public CtlInstance
{
public:
    void Create() { FrSendMessage(Frame(), CtlBtnPlainTextMsg{u"+"}); }
    void Measure(FrMeasureMsg& in)
    {
        constexpr float WIDER = 16;
        in.needed.width += WIDER;
    }
};
constexpr FrRow<PlusButton> PLUS_ROWS[] = {
    FrAfter<FrCreateMsg, &PlusButton::Create>,
    FrAfter<FrMeasureMsg, &PlusButton::Measure>,
};
}

constinit const FrClass GmEditFieldProc = {.rows = FIELD_ROWS, .base = &UiCtlEditProc};
constinit const FrClass GmPlusButtonProc = {
    .rows = PLUS_ROWS, .base = &UiCtlBtnProc, .style = CTL_BTN_ART, .baseFlags = UI_CTL_BTN_COMPACT};
