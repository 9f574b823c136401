#include "Ui/GameControls/UiCtlBtn.h"

#include "Ui/ArtNames.h"
#include "Ui/BareControls/CtlColor.h"
#include "Ui/GameControls/UiCtlDlg.h"
#include "Ui/GameControls/UiSkin.h"

namespace
{
constexpr uint32_t WHITE = 0xFFFFFFFF;
constexpr UiLook NOTHING[] = {{0, ART_NONE}};
constexpr UiPartLook NO_BOX[] = {{CTL_BTN_PART_BOX, NOTHING}};

// --- Push, check and radio buttons ---

constexpr std::array<UiLook, 6> Boxes(UiArt art)
{
    return {{{CTL_DISABLED | CTL_CHECKED, art, 4},
             {CTL_DISABLED, art, 5},
             {CTL_CHECKED | CTL_PRESSED, art, 3},
             {CTL_CHECKED, art, 2},
             {CTL_PRESSED, art, 1},
             {0, art, 0}}};
}
constexpr std::array CHECK_BOXES = Boxes(ART_CHECK_BOXES), RADIO_BOXES = Boxes(ART_RADIO_BOXES);
constexpr UiPartLook BOX_PART[] = {{CTL_BTN_PART_BOX, CHECK_BOXES}}, RADIO_PART[] = {{CTL_BTN_PART_BOX, RADIO_BOXES}};
constexpr UiTextLook TEXT[] = {{CTL_DISABLED, CTL_COLOR_DISABLED, FNT_EFFECT_GLOW},
                               {CTL_FLASHING, CTL_COLOR_DISABLED, FNT_EFFECT_GLOW},
                               {0, WHITE, FNT_EFFECT_GLOW}};
constexpr CtlBtnBoxMsg BOX_SIZE = {18, 18, 4};
constexpr UiAnswer BOX_ANSWER[] = {BOX_SIZE};

constexpr UiLook BACK[] = {{CTL_DISABLED, ART_BUTTON_OFF},
                           {CTL_CHECKED, ART_BUTTON_DOWN},
                           {CTL_PRESSED, ART_BUTTON_DOWN},
                           {CTL_FOCUSED, ART_BUTTON_FOCUSED},
                           {0, ART_BUTTON}};
constexpr UiLook MAIN_BACK[] = {{CTL_DISABLED, ART_BUTTON_OFF},
                                {CTL_CHECKED, ART_BUTTON_MAIN_DOWN},
                                {CTL_PRESSED, ART_BUTTON_MAIN_DOWN},
                                {CTL_FOCUSED, ART_BUTTON_FOCUSED},
                                {0, ART_BUTTON_MAIN}};
constexpr UiLook COMPACT_BACK[] = {{CTL_DISABLED, ART_BUTTON_SMALL_OFF},
                                   {CTL_CHECKED, ART_BUTTON_SMALL_DOWN},
                                   {CTL_PRESSED, ART_BUTTON_SMALL_DOWN},
                                   {CTL_FOCUSED, ART_BUTTON_SMALL_FOCUSED},
                                   {0, ART_BUTTON_SMALL}};

// The label of a pressed button moves with it.
constexpr UiShift DOWN[] = {{CTL_CHECKED, {1, -1, -1, 1}}, {CTL_PRESSED, {1, -1, -1, 1}}};
constexpr UiShift COMPACT_DOWN[] = {{CTL_CHECKED, {0, -1, 0, 1}}, {CTL_PRESSED, {0, -1, 0, 1}}};

constexpr UiSkin WithBack(const Rect& margins, std::span<const UiShift> shifts, std::span<const UiLook> back)
{
    return {.margins = margins,
            .shifts = shifts,
            .back = back,
            .lightsUp = true,
            .parts = BOX_PART,
            .text = TEXT,
            .answers = BOX_ANSWER};
}
constexpr UiSkin PUSH = WithBack({10, 11, 10, 9}, DOWN, BACK);
constexpr UiSkin MAIN = WithBack({10, 11, 10, 9}, DOWN, MAIN_BACK);
constexpr UiSkin COMPACT = WithBack({6, 5, 8, 6}, COMPACT_DOWN, COMPACT_BACK);
constexpr UiSkin Bare(std::span<const UiPartLook> parts)
{
    return {.margins = Rect{}, .back = NOTHING, .parts = parts, .text = TEXT, .answers = BOX_ANSWER};
}
constexpr UiSkin BARE = Bare(BOX_PART), RADIO = Bare(RADIO_PART);

class Btn : public UiSkinned
{
public:
    void Measure(FrMeasureMsg& in)
    {
        const float least = Flags() & UI_CTL_BTN_120 ? 120 : Flags() & UI_CTL_BTN_100 ? 100 : 0;
        in.needed.width = std::max(in.needed.width, least);
    }
    // Those with a background have one for the focus; around the others stands a border.
    FrFlow PaintPart(FrPaintMsg& in)
    {
        constexpr float AROUND = 3;
        if (in.part == 0 && !FrTestStyle(Frame(), CTL_BTN_ART) && FrHasKeyFocus(Frame()))
            UiArtAdd(Frame(), ART_BAR_CHOSEN, UiArtGrow(in.rect, AROUND), in.layer);
        return Paint(in);
    }

protected:
    const UiSkin& Skin() const override
    {
        if (!FrTestStyle(Frame(), CTL_BTN_ART))
            return FrTestStyle(Frame(), CTL_BTN_RADIO) ? RADIO : BARE;
        if (Flags() & UI_CTL_BTN_COMPACT)
            return COMPACT;
        return FrTestStyle(Frame(), CTL_BTN_DEFAULT | CTL_BTN_ENTER) ? MAIN : PUSH;
    }
};
constexpr FrRow<Btn> ROWS[] = {
    FrAfter<FrMeasureMsg, &Btn::Measure>,
    FrOn<FrPaintMsg, &Btn::PaintPart>,
};

// --- Buttons that are a sign ---

constexpr UiLook EXPANDER[] = {{CTL_CHECKED | CTL_HOVERED, ART_EXPANDERS, 3},
                               {CTL_CHECKED, ART_EXPANDERS, 2},
                               {CTL_HOVERED, ART_EXPANDERS, 1},
                               {0, ART_EXPANDERS, 0}};
constexpr UiSkin EXPAND = {.margins = Rect{}, .back = EXPANDER, .parts = NO_BOX};

constexpr UiLook ARROW_BACK[] = {{CTL_PRESSED, ART_PANEL_DARK}, {CTL_HOVERED, ART_PANEL_RAISED}, {0, ART_NONE}};
constexpr UiLook ARROW_TICK[] = {{CTL_CHECKED, ART_SIGNS, 1}, {0, ART_NONE}};
constexpr UiPartLook ARROW_PARTS[] = {{CTL_BTN_PART_BOX, ARROW_TICK}};
constexpr UiShift ARROW_DOWN[] = {{CTL_PRESSED, {2, -2, -2, 2}}};
constexpr CtlBtnBoxMsg ARROW_BOX = {32, 32, 8};
constexpr UiAnswer ARROW_ANSWER[] = {ARROW_BOX};
constexpr UiSkin ARROW = {.margins = Rect{10, 10, 10, 10},
                          .shifts = ARROW_DOWN,
                          .back = ARROW_BACK,
                          .parts = ARROW_PARTS,
                          .answers = ARROW_ANSWER};

constexpr UiSkin TURN = {.margins = Rect{4, 4, 4, 4}, .shifts = ARROW_DOWN};
template <char16_t SIGN>
class Turn : public UiSkinOf<TURN>
{
public:
    void Create()
    {
        static constexpr char16_t LABEL[] = {SIGN, 0};
        CtlBtnSetPlainText(this->Frame(), LABEL);
    }
};
template <char16_t SIGN>
constexpr FrRow<Turn<SIGN>> TURN_ROWS[] = {FrOn<FrCreateMsg, &Turn<SIGN>::Create>};

// --- Tabs of pages ---

// The page hides the lowest pixels of the tabs behind it: the tails of letters stay above them.
constexpr UiLook TAB_BACK[] = {{CTL_CHECKED, ART_TAB_FRONT}, {0, ART_TAB}};
constexpr UiShift TAB_FRONT[] = {{CTL_CHECKED, {0, 1, 0, -1}}};
constexpr UiTextLook TAB_TEXT[] = {{CTL_DISABLED, CTL_COLOR_DISABLED, FNT_EFFECT_GLOW}, {0, WHITE, FNT_EFFECT_GLOW}};
constexpr UiSkin TAB = {
    .margins = Rect{16, 4, 16, 12}, .shifts = TAB_FRONT, .back = TAB_BACK, .parts = NO_BOX, .text = TAB_TEXT};

// --- A button in a frame ---

class TipButton : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in)
    {
        constexpr uint32_t OF_FRAMES = 0x3FF;     // the bits of FrStyle that aren't the control's
        FrCreate(Frame(), {.id = BUTTON,
                           .proc = &UiCtlBtnProc,
                           .style = FrTestStyle(Frame(), ~OF_FRAMES) | FR_STYLE_FILL | FR_STYLE_MEASURES,
                           .parameter = in.parameter});
        FrHandlerSetFlags(Child(BUTTON), &UiCtlBtnProc, UI_CTL_BTN_COMPACT);
    }
    void Enable(const FrEnableMsg& in)
    {
        constexpr uint32_t MOUSE = FR_MOUSE_LEFT | FR_MOUSE_HOVER;
        FrEnable(Child(BUTTON), in.isEnabled);
        for (const FrameId frame : {Frame(), Child(BUTTON)})
            FrSetMouseMask(frame, in.isEnabled ? MOUSE : 0, in.isEnabled ? 0 : uint32_t{FR_MOUSE_ALL});
    }
    FrFlow GetMargins(FrMarginsMsg& in)
    {
        constexpr float LESS = 2;
        in.x0 -= LESS;
        in.y0 -= LESS;
        in.x1 -= LESS;
        in.y1 -= LESS;
        return FrFlow::STOP;
    }
    FrFlow Measure(FrMeasureMsg& in)
    {
        in.needed = FrMeasure(Child(BUTTON), {in.width, in.height});
        return FrFlow::STOP;
    }
    void Hear(const FrNotifyMsg& in)
    {
        constexpr uint32_t LAST_OF_FRAMES = 5;
        if (in.type->code > LAST_OF_FRAMES)
            FrNotifyParent(Frame(), in);
    }
    void HandOn(const FrAnyMsg& in) { FrSendMessage(Child(BUTTON), in); }

private:
    static constexpr uint32_t BUTTON = 0;
};
constexpr FrRow<TipButton> TIP_BUTTON_ROWS[] = {
    FrOn<FrCreateMsg, &TipButton::Create>,         FrOn<FrEnableMsg, &TipButton::Enable>,
    FrAfter<FrMarginsMsg, &TipButton::GetMargins>, FrOn<FrMeasureMsg, &TipButton::Measure>,
    FrOn<FrNotifyMsg, &TipButton::Hear>,           FrRest<&TipButton::HandOn>,
};
}

constinit const FrClass UiCtlBtnProc = {.rows = ROWS, .base = &CtlBtnProc};
constinit const FrClass UiCtlBtnExpandProc = {
    .rows = UiSkinRows<EXPAND>, .base = &UiCtlBtnProc, .style = CTL_BTN_CHECK | CTL_BTN_ON_PRESS};
constinit const FrClass UiCtlArrowBtnProc = {.rows = UiSkinRows<ARROW>, .base = &UiCtlBtnProc};
constinit const FrClass UiCtlArrowNextProc = {.rows = TURN_ROWS<u'>'>, .base = &UiCtlArrowBtnProc};
constinit const FrClass UiCtlArrowPrevProc = {.rows = TURN_ROWS<u'<'>, .base = &UiCtlArrowBtnProc};
constinit const FrClass UiCtlPageTabProc = {.rows = UiSkinRows<TAB>};
constinit const FrClass UiCtlTipButtonProc = {.rows = TIP_BUTTON_ROWS, .base = &UiCtlTipProc};
