#include "Ui/BareControls/DlgMsg.h"

#include "Ui/BareControls/CtlBtn.h"
#include "Ui/BareControls/CtlDef.h"
#include "Ui/BareControls/CtlTextMl.h"
#include "Ui/BareControls/CtlView.h"

namespace
{
enum : uint32_t
{
    ICON,
    TEXT,
    CANCEL,
    CHECK_BOX,
    NO,
    OK,
    YES
};

// --- Which buttons a style asks for ---

constexpr uint32_t BUTTON = CTL_BTN_ART | CTL_BTN_WIDER | FR_STYLE_ARRANGED;
constexpr uint32_t ON_ENTER = BUTTON | CTL_BTN_DEFAULT, ON_ESCAPE = BUTTON | CTL_BTN_CANCEL,
                   ON_BOTH = ON_ENTER | CTL_BTN_CANCEL;

struct Button
{
    uint32_t id, style;     // 0: none
};
struct Choice
{
    uint32_t style;     // the first line counts whose bits are all there
    Button buttons[3];
};
constexpr Choice CHOICES[] = {
    {DLG_MSG_OK | DLG_MSG_CANCEL, {{OK, ON_ENTER}, {CANCEL, ON_ESCAPE}}},
    {DLG_MSG_YES | DLG_MSG_NO | DLG_MSG_CANCEL, {{YES, ON_ENTER}, {NO, BUTTON}, {CANCEL, ON_ESCAPE}}},
    {DLG_MSG_YES | DLG_MSG_NO, {{YES, ON_ENTER}, {NO, ON_ESCAPE}}},
    {DLG_MSG_OK, {{OK, ON_BOTH}}},
    {0, {{CANCEL, ON_BOTH}}},
};

// --- Signs ---

constexpr uint32_t SIGNS = DLG_MSG_SIGN_0 | DLG_MSG_SIGN_1 | DLG_MSG_SIGN_2;

Owned<HFrameImageList> s_icons;

// --- The box ---

class DlgMsg : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in);
    void PushSkins();
    void Layout(FrLayoutMsg& in) { Arrange(in); }
    FrFlow Measure(FrMeasureMsg& in);

    template <DlgMsgButton BUTTON>
    void Answer()
    {
        FrNotifyParent(Frame(), DlgMsgAnswered{BUTTON});
        if (!FrTestStyle(Frame(), DLG_MSG_STAYS))
            FrDestroy(Frame());
    }
    void FollowLink(const CtlLinkClicked& in) { FrNotifyParent(Frame(), in); }     // it still waits for an answer
    void Check(const CtlChecked& in) { FrNotifyParent(Frame(), in); }

    void GetChecked(DlgMsgGetCheckedMsg& in)
    {
        if (ED_CHECK(FrTestStyle(Frame(), DLG_MSG_CHECK_BOX)))
            in.isChecked = CtlBtnIsChecked(Child(CHECK_BOX));
    }
    void SetChecked(const DlgMsgCheckMsg& in)
    {
        if (ED_CHECK(FrTestStyle(Frame(), DLG_MSG_CHECK_BOX)))
            CtlBtnSetChecked(Child(CHECK_BOX), in.isChecked);
    }
    void SetText(const DlgMsgTextMsg& in) { FrSendMessage(Child(TEXT), CtlTextMlMsg{in.text}); }
    void SetLabel(const DlgMsgLabelMsg& in);
    void SetCheckLabel(const DlgMsgCheckLabelMsg& in) { CtlBtnSetText(Child(CHECK_BOX), in.label); }
    void SetImage(const DlgMsgImageMsg& in) { CtlImgSetImage(Child(ICON), in); }

private:
    void SetSign();
    void Arrange(FrRoom& room);
};

void DlgMsg::Create(const FrCreateMsg& in)
{
    if (FrTestStyle(Frame(), SIGNS))
    {
        FrCreate(Frame(), {.id = ICON, .proc = &CtlImgProc});
        SetSign();
    }
    FrCreate(Frame(), {.id = TEXT,
                       .proc = &CtlViewProc,
                       .style = CTL_VIEW_BAR_RIGHT | FR_STYLE_ARRANGED,
                       .parameter = CtlViewContent{&CtlTextMlProc}});
    const Choice& choice =
        *std::ranges::find_if(CHOICES, [&](const Choice& row) { return FrTestStyle(Frame(), row.style) == row.style; });
    for (const Button& button : choice.buttons)
        if (button.id)
            FrCreate(Frame(), {.id = button.id, .proc = &CtlBtnProc, .style = button.style});
    if (FrTestStyle(Frame(), DLG_MSG_CHECK_BOX))
        FrCreate(Frame(), {.id = CHECK_BOX, .proc = &CtlBtnProc, .style = CTL_BTN_CHECK | FR_STYLE_ARRANGED});
    if (in.Text())
        SetText({in.Text()});
}

void DlgMsg::SetSign()
{
    if (!s_icons)
        return;
    const uint32_t cell = FrTestStyle(Frame(), DLG_MSG_SIGN_2) ? 2 : FrTestStyle(Frame(), DLG_MSG_SIGN_0) ? 0 : 1;
    const FrImageCell sign = FrImageListGetCell(s_icons.get(), cell);
    const ImgSize size = FrImageListGetCellSize(s_icons.get());
    CtlImgSetImage(
        Child(ICON),
        {sign.material.get(), {static_cast<float>(size.width), static_cast<float>(size.height)}, sign.texture});
}

void DlgMsg::PushSkins()
{
    const DlgMsgLookMsg look = FrSendMessage(Frame(), DlgMsgLookMsg{});
    if (look.button)
        for (uint32_t id = CANCEL; id <= YES; ++id)
            if (Child(id) != FrameId{})
                FrHandlerPush(Child(id), look.button);
    if (look.text)
        FrHandlerPush(Child(TEXT), look.text);
}

void DlgMsg::SetLabel(const DlgMsgLabelMsg& in)
{
    switch (in.button)
    {
    case DlgMsgButton::CANCEL:
        return CtlBtnSetText(Child(CANCEL), in.label);
    case DlgMsgButton::NO:
        return CtlBtnSetText(Child(NO), in.label);
    case DlgMsgButton::OK:
        return CtlBtnSetText(Child(OK), in.label);
    case DlgMsgButton::YES:
        return CtlBtnSetText(Child(YES), in.label);
    }
}

// --- Places ---

// The buttons stand below at the right, the check box above them, and the sign to the left of the text.
void DlgMsg::Arrange(FrRoom& room)
{
    constexpr uint32_t FROM_THE_RIGHT[] = {CANCEL, OK, NO, YES};
    constexpr MarginsConstraints BUTTON_SIZE = {MARGINS_LEAST_WIDTH, 120, 0},
                                 ICON_SIZE = {MARGINS_WIDTH | MARGINS_HEIGHT, 56, 56};

    float buttons = 0;
    Margins row(room);
    for (const uint32_t id : FROM_THE_RIGHT)
    {
        const Rect rect = row.Place(Child(id), MARGINS_RIGHT | MARGINS_BOTTOM | MARGINS_CUT_WIDTH, BUTTON_SIZE);
        buttons = std::max(buttons, rect.y1 - rect.y0);
    }

    Margins rest(room);
    rest.Inset(MARGINS_BOTTOM, buttons);
    const bool hasIcon = Child(ICON) != FrameId{}, hasCheckBox = Child(CHECK_BOX) != FrameId{};
    if (hasIcon)
    {
        rest.Place(Child(ICON), MARGINS_LEFT | MARGINS_TOP | MARGINS_CUT_WIDTH, ICON_SIZE);
        rest.Inset(MARGINS_LEFT, 10);
    }
    if (hasCheckBox)
    {
        rest.Inset(MARGINS_BOTTOM, 10);
        rest.Place(Child(CHECK_BOX), MARGINS_LEFT | MARGINS_BOTTOM | MARGINS_CUT_HEIGHT);
    }
    rest.Inset(MARGINS_BOTTOM, hasCheckBox ? 16 : 14);
    rest.Inset(MARGINS_TOP, 10);
    if (hasIcon)
        rest.Inset(MARGINS_RIGHT, 20);
    rest.Place(Child(TEXT), MARGINS_LEFT | MARGINS_TOP | MARGINS_CUT_HEIGHT);
}

FrFlow DlgMsg::Measure(FrMeasureMsg& in)
{
    constexpr float WIDTH = 360, WIDE = 560, FOR_ICON = 40;
    constexpr FrArea LEAST = {330, 130};
    FrMeasureMsg room(
        {(FrTestStyle(Frame(), DLG_MSG_WIDE) ? WIDE : WIDTH) + (FrTestStyle(Frame(), SIGNS) ? FOR_ICON : 0),
         in.height});
    Arrange(room);
    in.needed = {std::max(room.needed.width, LEAST.width), std::max(room.needed.height, LEAST.height)};
    return FrFlow::STOP;
}

constexpr FrRow<DlgMsg> ROWS[] = {
    FrOn<FrCreateMsg, &DlgMsg::Create>,
    FrOn<FrReadyMsg, &DlgMsg::PushSkins>,
    FrOn<FrLayoutMsg, &DlgMsg::Layout>,
    FrOn<FrMeasureMsg, &DlgMsg::Measure>,
    // from its parts
    FrFrom<CANCEL, CtlClicked, &DlgMsg::Answer<DlgMsgButton::CANCEL>>,
    FrFrom<NO, CtlClicked, &DlgMsg::Answer<DlgMsgButton::NO>>,
    FrFrom<OK, CtlClicked, &DlgMsg::Answer<DlgMsgButton::OK>>,
    FrFrom<YES, CtlClicked, &DlgMsg::Answer<DlgMsgButton::YES>>,
    FrFrom<TEXT, CtlLinkClicked, &DlgMsg::FollowLink>,
    FrFrom<CHECK_BOX, CtlChecked, &DlgMsg::Check>,
    // from its owner
    FrOn<DlgMsgGetCheckedMsg, &DlgMsg::GetChecked>,
    FrOn<DlgMsgTextMsg, &DlgMsg::SetText>,
    FrOn<DlgMsgLabelMsg, &DlgMsg::SetLabel>,
    FrOn<DlgMsgCheckMsg, &DlgMsg::SetChecked>,
    FrOn<DlgMsgCheckLabelMsg, &DlgMsg::SetCheckLabel>,
    FrOn<DlgMsgImageMsg, &DlgMsg::SetImage>,
};
}

constinit const FrClass DlgMsgProc = {.rows = ROWS, .base = &CtlDefProc, .style = FR_STYLE_MODAL | FR_STYLE_WINDOW};

void DlgMsgSetLabel(FrameId box, DlgMsgButton button, CodedText label)
{
    FrSendMessage(box, DlgMsgLabelMsg{button, label});
}

void DlgMsgSetIcons(HFrameImageList icons)
{
    s_icons.reset(icons ? HandleDuplicate(icons) : nullptr);
}
