#include "Ui/Game/Book/BkArt.h"

#include "Text/TextNames.h"
#include "Ui/ArtNames.h"
#include "Ui/BareControls/CtlText.h"
#include "Ui/BareControls/CtlTextMl.h"
#include "Ui/Game/Shared/Window/GmCell.h"

namespace
{
class Bar : public CtlInstance
{
public:
    FrFlow Paint(FrPaintMsg& in)
    {
        const bool isPressed = static_cast<uint32_t>(FrSendMessage(Frame(), CtlScrollPressedMsg{}).part) == in.part;
        switch (in.part)
        {
        case CTL_SCROLL_ON:
            in.model = UiArtAdd(Frame(), ART_BOOK_ARROWS, in.rect, in.layer, isPressed ? 3 : 1);
            return FrFlow::STOP;
        case CTL_SCROLL_BACK:
            in.model = UiArtAdd(Frame(), ART_BOOK_ARROWS, in.rect, in.layer, isPressed ? 2 : 0);
            return FrFlow::STOP;
        case CTL_SCROLL_TRACK:
            in.model = UiArtAdd(Frame(), ART_BOOK_TRACK, in.rect, in.layer);
            return FrFlow::STOP;
        case CTL_SCROLL_THUMB:
            in.model = UiArtAdd(Frame(), ART_BOOK_THUMB, in.rect, in.layer);
            return FrFlow::STOP;
        default:
            return FrFlow::GO_ON;
        }
    }
    FrFlow GetLook(CtlScrollLookMsg& in)
    {
        in.thickness = in.arrow = 16;
        return FrFlow::STOP;
    }
};
constexpr FrRow<Bar> BAR_ROWS[] = {FrOn<FrPaintMsg, &Bar::Paint>, FrOn<CtlScrollLookMsg, &Bar::GetLook>};
constinit const FrClass BkBarProc = {.rows = BAR_ROWS, .base = &CtlScrollProc};

class ScrollView : public CtlInstance
{
public:
    FrFlow GetBar(CtlViewBarMsg& in)
    {
        in.skin = &BkBarProc;
        return FrFlow::STOP;
    }
};
constexpr FrRow<ScrollView> VIEW_ROWS[] = {FrOn<CtlViewBarMsg, &ScrollView::GetBar>};

// Buttons that are cells of a picture: still, under the mouse, off or pressed.
uint32_t StateOf(FrameId button)
{
    const uint32_t state = CtlGetState(button);
    return state & (CTL_DISABLED | CTL_PRESSED) ? 2 : state & CTL_HOVERED ? 1 : 0;
}

class IconButton : public CtlInstance
{
public:
    void SetSign(const BkSignMsg& in)
    {
        const bool canPress = in.sign == BkSign::INSERT || in.sign == BkSign::INSERT_CIPHER;
        m_sign = in.sign;
        FrEnable(Frame(), canPress);
        if (canPress)
            FrSetMouseMask(Frame(), FR_MOUSE_LEFT | FR_MOUSE_HOVER);
        else
            FrIgnoreMouse(Frame());
        Redraw();
    }
    FrFlow Paint(FrPaintMsg&) { return FrFlow::STOP; }
    void Build(const FrBuildMsg& in)
    {
        constexpr uint32_t LAYER = 5;
        const uint32_t state = m_sign == BkSign::BOUND ? 0 : StateOf(Frame());
        if (in.Has(LAYER) && m_sign != BkSign::NONE)
            GmCellAdd(Frame(), ART_BOOK_SIGNS, uint32_t(m_sign) * 3 + state, UiArtGrow(in.rect, 5), LAYER);
    }
    void Measure(FrMeasureMsg& in) { in.needed = {22, 22}; }
    void Redraw() { FrInvalidate(Frame()); }

private:
    BkSign m_sign = BkSign::NONE;
};
constexpr FrRow<IconButton> ICON_ROWS[] = {
    FrOn<BkSignMsg, &IconButton::SetSign>, FrOn<FrPaintMsg, &IconButton::Paint>,
    FrOn<FrBuildMsg, &IconButton::Build>,  FrAfter<FrMeasureMsg, &IconButton::Measure>,
    FrOn<FrHoverMsg, &IconButton::Redraw>,
};

class TurnButton : public CtlInstance
{
public:
    FrFlow Paint(FrPaintMsg&) { return FrFlow::STOP; }
    void Build(const FrBuildMsg& in)
    {
        constexpr uint32_t LAYER = 5;
        const bool isForward = FrTestStyle(Frame(), BK_BUTTON_FORWARD);
        if (in.Has(LAYER))
            GmCellAdd(Frame(), isForward ? ART_BOOK_CORNERS : ART_BOOK_CORNERS_BACK, StateOf(Frame()), in.rect, LAYER);
    }
    void Measure(FrMeasureMsg& in) { in.needed = {64, 36}; }
    void Redraw() { FrInvalidate(Frame()); }
};
constexpr FrRow<TurnButton> TURN_ROWS[] = {
    FrOn<FrPaintMsg, &TurnButton::Paint>,
    FrOn<FrBuildMsg, &TurnButton::Build>,
    FrAfter<FrMeasureMsg, &TurnButton::Measure>,
    FrOn<FrHoverMsg, &TurnButton::Redraw>,
};
}

constinit const FrClass BkScrollViewProc = {.rows = VIEW_ROWS, .base = &CtlViewProc};
constinit const FrClass BkIconButtonProc = {.rows = ICON_ROWS, .base = &CtlBtnProc};
constinit const FrClass BkTurnButtonProc = {.rows = TURN_ROWS, .base = &CtlBtnProc};

void BkArtDrawSheet(FrameId frame, const UiArt& art, const Rect& rect, uint32_t layer)
{
    GmCellAdd(frame, art, 0, rect, layer, BK_PAGE.height / static_cast<float>(art.size.height));
}

void BkArtDrawBadge(FrameId frame, bool isLeft, const Rect& rect, uint32_t layer)
{
    constexpr float SIDE = 64, ABOVE = 2, OUT = 2;
    const float y = rect.y0 + ABOVE;
    const Rect place = isLeft ? Rect{rect.x0 - OUT + SIDE, y, rect.x0 - OUT, y + SIDE}     // mirrored
                              : Rect{rect.x1 - SIDE, y, rect.x1, y + SIDE};
    GmCellAdd(frame, ART_BOOK_BADGE, 0, place, layer);
}

FrameId BkArtAddText(FrameId parent, uint32_t id, uint32_t textStyle, uint32_t style)
{
    const FrameId text = FrCreate(parent, {.id = id, .proc = &CtlTextProc, .style = style | FR_STYLE_ARRANGED});
    CtlTextSetLook(text, {.style = textStyle});
    return text;
}

FrameId BkArtAddBody(FrameId parent, uint32_t id)
{
    const FrameId view = FrCreate(parent, {.id = id,
                                           .proc = &BkScrollViewProc,
                                           .style = CTL_VIEW_BAR_RIGHT | FR_STYLE_ARRANGED,
                                           .parameter = CtlViewContent{&CtlTextMlProc}});
    FrSetFont(CtlViewGetContent(view), TXT_PAPER_BODY);
    FrSetMouseMask(view, FR_MOUSE_WHEEL, FR_MOUSE_LEFT | FR_MOUSE_HOVER);
    FrSetMouseMask(CtlViewGetContent(view), 0, FR_MOUSE_LEFT | FR_MOUSE_HOVER);
    return view;
}

void BkArtSetBody(FrameId body, CodedText text)
{
    FrShow(body, text != nullptr);
    CtlTextMlSetText(CtlViewGetContent(body), text ? text : CodedText(TEXT_EMPTY));
}
