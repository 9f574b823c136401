#include "Ui/GameControls/UiCtlList.h"

#include "Ui/ArtNames.h"
#include "Ui/BareControls/CtlColor.h"
#include "Ui/GameControls/UiCtlBtn.h"
#include "Ui/GameControls/UiSkin.h"

#include <cmath>

namespace
{
constexpr uint32_t WHITE = 0xFFFFFFFF;

// --- What scrolls ---

constexpr CtlScrollLookMsg BAR_SIZE = {16, 16};
constexpr UiAnswer BAR_ANSWERS[] = {BAR_SIZE};
constexpr UiSkin BAR = {.answers = BAR_ANSWERS};

class Scroll : public UiSkinOf<BAR>
{
public:
    FrFlow PaintPart(FrPaintMsg& in)
    {
        const bool isLying = FrTestStyle(Frame(), CTL_SCROLL_LYING);
        const bool isPressed = static_cast<uint32_t>(FrSendMessage(Frame(), CtlScrollPressedMsg{}).part) == in.part;
        const UiArt& arrows = isLying ? ART_ARROWS_ACROSS : ART_ARROWS_UP;
        switch (in.part)
        {
        case CTL_SCROLL_ON:
            in.model = UiArtAdd(Frame(), arrows, in.rect, in.layer, isPressed ? 3 : 1);
            return FrFlow::STOP;
        case CTL_SCROLL_BACK:
            in.model = UiArtAdd(Frame(), arrows, in.rect, in.layer, isPressed ? 2 : 0);
            return FrFlow::STOP;
        case CTL_SCROLL_TRACK:
            in.model = UiArtAdd(Frame(), isLying ? ART_TRACK_ACROSS : ART_TRACK_UP, in.rect, in.layer);
            return FrFlow::STOP;
        case CTL_SCROLL_THUMB:
            in.model = UiArtAdd(Frame(), isLying ? ART_THUMB_ACROSS : ART_THUMB_UP, in.rect, in.layer);
            return FrFlow::STOP;
        default:
            return FrFlow::GO_ON;
        }
    }
};
constexpr FrRow<Scroll> SCROLL_ROWS[] = {FrOn<FrPaintMsg, &Scroll::PaintPart>};

constexpr CtlViewBarMsg VIEW_BAR = {&UiCtlScrollProc};
constexpr UiAnswer VIEW_ANSWERS[] = {VIEW_BAR};
constexpr UiSkin VIEW = {.answers = VIEW_ANSWERS};

// --- Lists ---

constexpr CtlListLookMsg LIST_LOOK = {{&UiCtlScrollProc, {4, 2, 4, 2}, 2, 2}};
constexpr UiAnswer LIST_ANSWERS[] = {LIST_LOOK};
constexpr UiTextLook LIST_TEXT[] = {{CTL_DISABLED, CTL_COLOR_DISABLED, FNT_EFFECT_SHADOW},
                                    {CTL_SELECTED, CTL_COLOR_LABEL, FNT_EFFECT_SHADOW},
                                    {0, CTL_COLOR_TEXT, FNT_EFFECT_SHADOW}};
constexpr UiSkin LIST = {.text = LIST_TEXT, .answers = LIST_ANSWERS};

class List : public UiSkinOf<LIST>
{
public:
    FrFlow PaintPart(FrPaintMsg& in)
    {
        if (in.part != CTL_LIST_PART_SELECTION)
            return FrFlow::GO_ON;
        UiArtDrawHighlight(Frame(), {in.rect.x0 - 3, in.rect.y0 - 1, in.rect.x1 + 5, in.rect.y1 + 1}, in.layer, true,
                           false);
        return FrFlow::STOP;
    }
};
constexpr FrRow<List> LIST_ROWS[] = {FrOn<FrPaintMsg, &List::PaintPart>};

// --- Lists that open ---

constexpr UiLook CHOICE_BACK[] = {
    {CTL_OPEN, ART_DROP_LIST_OPEN}, {CTL_DISABLED, ART_DROP_LIST_OFF}, {0, ART_DROP_LIST}};
constexpr UiTextLook CHOICE_TEXT[] = {{CTL_DISABLED, CTL_COLOR_DISABLED, FNT_EFFECT_SHADOW},
                                      {0, WHITE, FNT_EFFECT_SHADOW}};
constexpr CtlDropListLookMsg CHOICE_LOOK = {{&UiCtlDropListBtnProc, 4, -4, 5, -5}};
constexpr UiAnswer CHOICE_ANSWERS[] = {CHOICE_LOOK};
constexpr UiSkin CHOICE = {.margins = Rect{14, 9, 36, 11},
                           .back = CHOICE_BACK,
                           .lightsUp = true,
                           .lightInset = 3,
                           .text = CHOICE_TEXT,
                           .textFlags = FR_TEXT_MIDDLE,
                           .answers = CHOICE_ANSWERS};

class Choice : public UiSkinOf<CHOICE>
{
public:
    void MarkChoice(const FrBuildMsg& in)
    {
        Mark(in);
        if (!in.Has(MARKS))
            return;
        constexpr float SIDE = 16, RIGHT = 27;
        const float x = in.outer.x1 - RIGHT, y = std::floor((in.outer.y0 + in.outer.y1 - SIDE) / 2);
        const uint32_t sign = !FrIsEnabled(Frame()) ? 2 : CtlDropListIsOpen(Frame()) ? 1 : 0;
        UiArtAdd(Frame(), ART_DROP_LIST_SIGNS, {x, y, x + SIDE, y + SIDE}, MARKS, sign);
        if (FrHasKeyFocus(Frame()))
            UiArtAdd(Frame(), ART_BAR_CHOSEN, in.outer, MARKS);
    }
};
constexpr FrRow<Choice> CHOICE_ROWS[] = {FrOn<FrBuildMsg, &Choice::MarkChoice>};

constexpr UiLook OPEN_LIST_BACK[] = {{0, ART_POPUP}};
constexpr CtlListLookMsg OPEN_LIST_LOOK = {{&UiCtlScrollProc, {6, 4, 6, 4}, 8, 2}};     // rows are easy to hit
constexpr UiAnswer OPEN_LIST_ANSWERS[] = {OPEN_LIST_LOOK};
constexpr UiSkin OPEN_LIST = {.margins = Rect{4, 4, 4, 2}, .back = OPEN_LIST_BACK, .answers = OPEN_LIST_ANSWERS};

// --- Pages ---

constexpr UiSkin PAGES = {.margins = Rect{}};
class Pages : public UiSkinOf<PAGES>
{
public:
    FrFlow GetLook(CtlPageLookMsg& in)
    {
        CtlPageLook& look = in;
        look = {.gap = 0, .tabHeight = 0};
        if (in.hasTabs)
            look = {.page = &UiCtlPagePageProc,
                    .tab = &UiCtlPageTabProc,
                    .indent = 8,
                    .gap = 0,
                    .gapBelowTabs = -2,
                    .tabHeight = 26};
        return FrFlow::STOP;
    }
};
constexpr FrRow<Pages> PAGES_ROWS[] = {FrOn<CtlPageLookMsg, &Pages::GetLook>};

constexpr UiLook PAGE_BACK[] = {{0, ART_PAGE}};
constexpr UiSkin PAGE = {.margins = Rect{8, 8, 8, 12}, .back = PAGE_BACK};

// --- Sliders ---

constexpr UiLook SLIDER_BACK[] = {{CTL_FOCUSED, ART_BAR_CHOSEN}, {0, ART_NONE}};
constexpr UiLook SLIDER_TRACK[] = {{CTL_DISABLED, ART_SLIDER_TRACK_OFF}, {0, ART_SLIDER_TRACK}};
constexpr UiLook SLIDER_TRACK_UP[] = {{CTL_DISABLED, ART_SLIDER_TRACK_UP_OFF}, {0, ART_SLIDER_TRACK_UP}};
constexpr UiLook SLIDER_THUMB[] = {{CTL_DISABLED, ART_SLIDER_THUMB_OFF}, {0, ART_SLIDER_THUMB}};
constexpr UiPartLook SLIDER_PARTS[] = {{CTL_SLIDER_TRACK, SLIDER_TRACK}, {CTL_SLIDER_THUMB, SLIDER_THUMB}};
constexpr UiPartLook SLIDER_PARTS_UP[] = {{CTL_SLIDER_TRACK, SLIDER_TRACK_UP}, {CTL_SLIDER_THUMB, SLIDER_THUMB}};
constexpr CtlSliderLookMsg SLIDER_LOOK = {16, {32, 32}};
constexpr UiAnswer SLIDER_ANSWERS[] = {SLIDER_LOOK};
constexpr UiSkin SLIDER = {.back = SLIDER_BACK, .parts = SLIDER_PARTS, .answers = SLIDER_ANSWERS};
constexpr UiSkin SLIDER_UP = {.back = SLIDER_BACK, .parts = SLIDER_PARTS_UP, .answers = SLIDER_ANSWERS};

class Slider : public UiSkinned
{
protected:
    const UiSkin& Skin() const override { return FrTestStyle(Frame(), CTL_SLIDER_UPRIGHT) ? SLIDER_UP : SLIDER; }
};
constexpr FrRow<Slider> SLIDER_ROWS[] = {FrRest<&UiSkinned::Answer>};
}

constinit const FrClass UiCtlListProc = {.rows = LIST_ROWS, .base = &CtlListProc};
constinit const FrClass UiCtlDropListProc = {.rows = CHOICE_ROWS, .base = &CtlDropListProc};
constinit const FrClass UiCtlDropListBtnProc = {.rows = UiSkinRows<OPEN_LIST>, .base = &UiCtlListProc};
constinit const FrClass UiCtlPageProc = {.rows = PAGES_ROWS, .base = &CtlPageProc};
constinit const FrClass UiCtlPagePageProc = {.rows = UiSkinRows<PAGE>};
constinit const FrClass UiCtlViewProc = {.rows = UiSkinRows<VIEW>, .base = &CtlViewProc};
constinit const FrClass UiCtlScrollProc = {.rows = SCROLL_ROWS, .base = &CtlScrollProc};
constinit const FrClass UiCtlSliderSkinProc = {.rows = SLIDER_ROWS, .base = &CtlSliderProc};
