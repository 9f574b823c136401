#include "Ui/GameControls/UiCtlDlg.h"

#include "Base/rtl/Polygon.h"
#include "Events/ControlEvents.h"
#include "Events/PrefEvents.h"
#include "Events/ShellEvents.h"
#include "Graphics/Core/GrModel.h"
#include "Text/ActionNames.h"
#include "Ui/ArtNames.h"
#include "Ui/GameControls/UiCtlBtn.h"
#include "Ui/GameControls/UiCtlList.h"
#include "Ui/GameControls/UiSkin.h"

namespace
{
constexpr uint32_t BACK_LAYER = 0, EDGE_LAYER = 1, CLOSE_LAYER = 2, CAPTION_LAYER = 3;

// --- What windows, tips and hints have in common: a close box, and a colour behind them ---

class Sheet : public CtlInstance
{
public:
    static const FrRows SHARED;

    void ChangeZones(const FrZoneMsg& in)
    {
        if (in.changed >> static_cast<uint32_t>(FrZone::CLOSE) & 1)
            FrInvalidateMask(Frame(), 1 << CLOSE_LAYER);
    }
    void SetBackColor(const UiCtlBackColorMsg& in)
    {
        if (std::exchange(m_backColor, in.color) != in.color)
            FrInvalidate(Frame());
    }

protected:
    static constexpr float CLOSE_SIDE = 16;

    // Of the close box, whose upper right corner keeps that distance to the sheet's.
    static Rect CloseRect(float right, float top, Vec2 distance)
    {
        const float x1 = right - distance.x, y1 = top - distance.y;
        return {x1 - CLOSE_SIDE, y1 - CLOSE_SIDE, x1, y1};
    }
    static bool IsOn(const FrHit& hit, const Rect& rect) { return RectContainsPoint(rect, {hit.x, hit.y}); }
    void DrawClose(const FrBuildMsg& in, const Rect& rect) const
    {
        const bool isHovered = in.hovered == FrZone::CLOSE, isPressed = isHovered && in.active == FrZone::CLOSE;
        UiArtAdd(Frame(), ART_CLOSE_BOXES, rect, CLOSE_LAYER, isPressed ? 2 : isHovered ? 1 : 0);
    }

    bool HasBackColor() const { return m_backColor >> 24; }
    void FillBack(const Rect& rect) const
    {
        FrContentAddModel(Frame(), FrModelColorMaterial(m_backColor), rect, BACK_LAYER);
    }

private:
    uint32_t m_backColor = 0;
};
constexpr FrRow<Sheet> SHEET_ROWS[] = {
    FrOn<FrZoneMsg, &Sheet::ChangeZones>,
    FrOn<UiCtlBackColorMsg, &Sheet::SetBackColor>,
};
constinit const FrRows Sheet::SHARED = SHEET_ROWS;

// --- Windows ---

constexpr float CAPTION_HEIGHT = 20;
constexpr uint32_t CAPTION_COLOR = 0xFFDCDCDC;

// The art reaches beyond the frame, since a shadow surrounds it.
Rect ArtRect(const Rect& outer)
{
    return {outer.x0 - 3, outer.y0 - 5, outer.x1 + 3, outer.y1 + 12};
}

void AddCaption(FrameId frame, std::u16string_view text, const Rect& rect)
{
    FrContentAddText(frame,
                     {.text = text,
                      .rect = rect,
                      .flags = FR_TEXT_MIDDLE | FR_TEXT_SINGLE_LINE,
                      .style = TXT_BODY_EMPHASIS,
                      .effects = FNT_EFFECT_GLOW,
                      .color = CAPTION_COLOR},
                     CAPTION_LAYER);
}

class Dlg : public Sheet
{
public:
    // Keys stay within a question. But a server could ask without end, and whoever plays there has to get out.
    void Create()
    {
        UpdateEscape();
        if (!FrTestStyle(Frame(), FR_STYLE_MODAL))
            return;
        FrKeyBind(Frame(), ACTION_LOG_OUT, FR_KEY_ANY);
        GamePost(QuestionOpened{});
    }
    void UpdateEscape() { UiCtlDlgUpdateEscape(Frame(), HasClose(), !(Flags() & UI_CTL_DLG_NO_ESCAPE)); }
    void ChangeFlag(const FlagChanged& in)
    {
        if (in.row == PR_FLAG_ESCAPE_KEEPS_WINDOWS)
            UpdateEscape();
    }
    void KeyDown(const FrKeyDownMsg& in)
    {
        if (in.key == KEY_ESCAPE && in.isBound)
            FrClose(Frame());
        else if (in.key == ACTION_LOG_OUT)
            GamePost(LogOutWanted{});
    }
    void TellPlace()
    {
        if (!(Flags() & UI_CTL_DLG_KEEPS_STILL))
            GamePost(DialogMoved{Frame()});
    }

    FrFlow GetMargins(FrMarginsMsg& in);
    FrFlow Hit(FrEdgeHitMsg& in);
    void Build(const FrBuildMsg& in);

private:
    static constexpr uint32_t RESIZES = UI_CTL_DLG_WIDTH | UI_CTL_DLG_HEIGHT;

    bool HasClose() const { return Flags() & UI_CTL_DLG_CLOSE; }
    bool HasCaption() const { return Flags() & (UI_CTL_DLG_CAPTION | RESIZES); }
    Rect CloseOf(float right, float top) const
    {
        return CloseRect(right, top, HasCaption() ? Vec2{8, 2} : Vec2{10, -2});
    }
    const UiArt& FindBody() const;
    void DrawCaption(const Rect& outer) const;
};

FrFlow Dlg::GetMargins(FrMarginsMsg& in)
{
    Rect& margins = in;
    margins = Flags() & UI_CTL_DLG_THIN ? Rect{9, 10, 9, 3} : Rect{14, 16, 14, 10};
    if (HasCaption())
        margins.y1 += CAPTION_HEIGHT;
    else if (HasClose())
        margins.y1 = CLOSE_SIDE;
    return FrFlow::STOP;
}

FrFlow Dlg::Hit(FrEdgeHitMsg& in)
{
    constexpr float GRIP_WIDTH = 28, GRIP_HEIGHT = 24;
    const uint32_t resizes = Flags() & RESIZES;
    if (resizes && IsOn(in, {in.width - GRIP_WIDTH, 0, in.width, GRIP_HEIGHT}))
        in.zone = resizes == RESIZES            ? FrZone::BOTTOM_RIGHT
                  : resizes == UI_CTL_DLG_WIDTH ? FrZone::RIGHT
                                                : FrZone::BOTTOM;
    else if (HasClose() && IsOn(in, CloseOf(in.width, in.height)))
        in.zone = FrZone::CLOSE;
    else if (HasCaption() && IsOn(in, {0, in.height - CAPTION_HEIGHT, in.width, in.height}))
        in.zone = FrZone::CAPTION;
    else
        return FrFlow::GO_ON;
    return FrFlow::STOP;
}

// Below a caption.
const UiArt& Dlg::FindBody() const
{
    if (HasBackColor())
        return ART_DIALOG_OPEN;
    switch (Flags() & RESIZES)
    {
    case RESIZES:
        return ART_DIALOG_GRIP;
    case UI_CTL_DLG_WIDTH:
        return ART_DIALOG_GRIP_RIGHT;
    case UI_CTL_DLG_HEIGHT:
        return ART_DIALOG_GRIP_BELOW;
    default:
        return ART_DIALOG_BODY;
    }
}

void Dlg::Build(const FrBuildMsg& in)
{
    const Rect rect = ArtRect(in.outer);
    if (HasCaption())
    {
        const float top = rect.y1 - static_cast<float>(ART_CAPTION.size.height);
        const Rect body = {rect.x0, rect.y0, rect.x1, top};
        if (in.Has(BACK_LAYER) && HasBackColor())
            FillBack({body.x0 + 10, body.y0 + 14, body.x1 - 10, body.y1});
        if (in.Has(EDGE_LAYER))
        {
            UiArtAdd(Frame(), ART_CAPTION, {rect.x0, top, rect.x1, rect.y1}, EDGE_LAYER);
            UiArtAdd(Frame(), FindBody(), body, EDGE_LAYER);
        }
        if (in.Has(CAPTION_LAYER))
            DrawCaption(in.outer);
    }
    else if (in.Has(EDGE_LAYER))
    {
        constexpr uint8_t PALE = 0x50;
        const HGrModel model = UiArtAdd(Frame(), ART_DIALOG, rect, EDGE_LAYER);
        if (model && Flags() & UI_CTL_DLG_PALE)
            GrModelSetAlpha(model, PALE);
    }
    if (in.Has(CLOSE_LAYER) && HasClose())
        DrawClose(in, CloseOf(in.outer.x1, in.outer.y1));
}

// The label, and the key that opens the window.
void Dlg::DrawCaption(const Rect& outer) const
{
    std::u16string caption = FrGetLabel(Frame());
    if (const std::u16string_view key = FrGetShortcutText(Frame()); !key.empty())
        caption.append(u"  [").append(key).append(u"]");
    if (!caption.empty())
        AddCaption(Frame(), caption,
                   {outer.x0 + 16, outer.y1 - CAPTION_HEIGHT, outer.x1 - (HasClose() ? 28 : 16), outer.y1});
}

constexpr FrRow<Dlg> DLG_ROWS[] = {
    FrOn<FrCreateMsg, &Dlg::Create>,       FrOn<FrMarginsMsg, &Dlg::GetMargins>,  FrOn<FrEdgeHitMsg, &Dlg::Hit>,
    FrOn<FrBuildMsg, &Dlg::Build>,         FrOn<FrKeyDownMsg, &Dlg::KeyDown>,     FrOn<FrMoveEndMsg, &Dlg::TellPlace>,
    FrOn<FrResizeEndMsg, &Dlg::TellPlace>, FrHear<FlagChanged, &Dlg::ChangeFlag>,
};

constexpr DlgMsgLookMsg MESSAGE_LOOK = {&UiCtlBtnProc, &UiCtlViewProc};
constexpr UiAnswer MESSAGE_ANSWERS[] = {MESSAGE_LOOK};
constexpr UiSkin MESSAGE = {.answers = MESSAGE_ANSWERS};

// --- Titles of bags ---

class BagTitle : public CtlInstance
{
public:
    FrFlow GetMargins(FrMarginsMsg& in) { return in.Answer({0, 0, 0, CAPTION_HEIGHT}); }
    void Build(const FrBuildMsg& in)
    {
        constexpr float INSET = 8, TEXT_INSET = 32;
        const Rect rect = ArtRect(in.outer);
        if (in.Has(BACK_LAYER))
            UiArtAdd(Frame(), ART_CAPTION_SMALL,
                     {rect.x0 + INSET, rect.y1 - static_cast<float>(ART_CAPTION_SMALL.size.height), rect.x1 - INSET,
                      rect.y1},
                     BACK_LAYER);
        if (const std::u16string_view label = FrGetLabel(Frame()); in.Has(CAPTION_LAYER) && !label.empty())
            AddCaption(Frame(), label,
                       {in.outer.x0 + TEXT_INSET, in.outer.y1 - CAPTION_HEIGHT, in.outer.x1 - TEXT_INSET, in.outer.y1});
    }
};
constexpr FrRow<BagTitle> BAG_TITLE_ROWS[] = {
    FrOn<FrMarginsMsg, &BagTitle::GetMargins>,
    FrOn<FrBuildMsg, &BagTitle::Build>,
};

// --- Tips ---

class Tip : public Sheet
{
public:
    FrFlow GetMargins(FrMarginsMsg& in) { return in.Answer({7, 9, 7, HasClose() ? 20.0f : 9.0f}); }
    FrFlow Hit(FrEdgeHitMsg& in)
    {
        if (HasClose() && IsOn(in, CloseRect(in.width, in.height, CLOSE_AT)))
            in.zone = FrZone::CLOSE;
        return FrFlow::STOP;
    }
    void Build(const FrBuildMsg& in)
    {
        if (in.Has(BACK_LAYER) && HasBackColor())
            FillBack(UiArtGrow(in.outer, -2));
        if (in.Has(EDGE_LAYER))
            UiArtAdd(Frame(), HasBackColor() ? ART_TIP_OPEN : ART_TIP, in.outer, EDGE_LAYER);
        if (in.Has(CLOSE_LAYER) && HasClose())
            DrawClose(in, CloseRect(in.outer.x1, in.outer.y1, CLOSE_AT));
    }

private:
    static constexpr Vec2 CLOSE_AT = {4, 4};

    bool HasClose() const { return Flags() & 1; }
};
constexpr FrRow<Tip> TIP_ROWS[] = {
    FrOn<FrMarginsMsg, &Tip::GetMargins>,
    FrOn<FrEdgeHitMsg, &Tip::Hit>,
    FrOn<FrBuildMsg, &Tip::Build>,
};

// --- Hints ---

class Hint : public Sheet
{
public:
    FrFlow GetMargins(FrMarginsMsg& in) { return in.Answer({10, 12, 10, HasClose() ? 26.0f : 12.0f}); }
    FrFlow Hit(FrEdgeHitMsg& in)
    {
        if (HasClose() && IsOn(in, CloseRect(in.width, in.height, CLOSE_AT)))
            in.zone = FrZone::CLOSE;
        return FrFlow::STOP;
    }
    void Build(const FrBuildMsg& in)
    {
        const bool isSecond = Flags() & UI_CTL_HINT_SECOND, isThird = Flags() & UI_CTL_HINT_THIRD;
        if (in.Has(EDGE_LAYER))
            UiArtAdd(Frame(), isSecond ? ART_HINT_SECOND : isThird ? ART_HINT_THIRD : ART_HINT, in.outer, EDGE_LAYER);
        if (in.Has(CLOSE_LAYER) && HasClose())
            UiArtAdd(Frame(), isSecond || isThird ? ART_HINT_SECOND_CLOSE : ART_HINT_CLOSE,
                     CloseRect(in.outer.x1, in.outer.y1, CLOSE_AT), CLOSE_LAYER,
                     in.active == FrZone::CLOSE || in.hovered == FrZone::CLOSE);
    }

private:
    static constexpr Vec2 CLOSE_AT = {2, 10};

    bool HasClose() const { return Flags() & UI_CTL_HINT_CLOSE; }
};
constexpr FrRow<Hint> HINT_ROWS[] = {
    FrOn<FrMarginsMsg, &Hint::GetMargins>,
    FrOn<FrEdgeHitMsg, &Hint::Hit>,
    FrOn<FrBuildMsg, &Hint::Build>,
};

// --- Panels ---

struct PanelLook
{
    uint32_t flag;     // of UiCtlFrameArtFlags; the first line counts that is given
    const UiArt& art;
    uint32_t layer;
    std::optional<Rect> margins;
};
constexpr Rect PANEL_MARGINS = {6, 4, 6, 4};
constexpr PanelLook PANELS[] = {
    {UI_CTL_FRAME_ART_BORDER, ART_PANEL_BORDER, 9, {}},
    {UI_CTL_FRAME_ART_LIGHT, ART_PANEL_LIGHT, BACK_LAYER, Rect{4, 9, 4, 10}},
    {UI_CTL_FRAME_ART_RAISED, ART_PANEL_RAISED, BACK_LAYER, PANEL_MARGINS},
    {UI_CTL_FRAME_ART_PLAIN, ART_PANEL_PLAIN, BACK_LAYER, PANEL_MARGINS},
    {UI_CTL_FRAME_ART_POPUP, ART_PANEL_POPUP, BACK_LAYER, PANEL_MARGINS},
    {0, ART_PANEL_DARK, BACK_LAYER, PANEL_MARGINS},
};

class FrameArt : public CtlInstance
{
public:
    FrFlow GetMargins(FrMarginsMsg& in)
    {
        const std::optional<Rect>& margins = Look().margins;
        return margins ? in.Answer(*margins) : FrFlow::GO_ON;
    }
    void Build(const FrBuildMsg& in)
    {
        constexpr uint8_t PALE = 128;
        const PanelLook& look = Look();
        if (!in.Has(look.layer))
            return;
        const HGrModel model = UiArtAdd(Frame(), look.art, in.outer, look.layer);
        if (model && Flags() & UI_CTL_FRAME_ART_PALE)
            GrModelSetAlpha(model, PALE);
    }

private:
    const PanelLook& Look() const
    {
        return *std::ranges::find_if(PANELS, [&](const PanelLook& look) { return (Flags() & look.flag) == look.flag; });
    }
};
constexpr FrRow<FrameArt> FRAME_ART_ROWS[] = {
    FrOn<FrMarginsMsg, &FrameArt::GetMargins>,
    FrOn<FrBuildMsg, &FrameArt::Build>,
};

// --- What is dim until the mouse is over it ---

class FadeHover : public CtlInstance
{
public:
    void Create() { FrSetAlpha(Frame(), DIM); }
    void ChangeHover(const FrHoverChangeMsg& in)
    {
        const bool isOver = FrIsAncestor(Frame(), in.now);
        if (isOver != FrIsAncestor(Frame(), in.before))
            FrFade(Frame(), 0, isOver ? DIM : 1, isOver ? 1 : DIM, SECONDS);
    }

private:
    static constexpr float DIM = 0.7f, SECONDS = 0.2f;
};
constexpr FrRow<FadeHover> FADE_HOVER_ROWS[] = {
    FrOn<FrCreateMsg, &FadeHover::Create>,
    FrHear<FrHoverChangeMsg, &FadeHover::ChangeHover>,
};
}

constinit const FrClass UiCtlDlgProc = {.rows = DLG_ROWS};
constinit const FrClass UiCtlDlgMsgProc = {.rows = UiSkinRows<MESSAGE>, .base = &DlgMsgProc};
constinit const FrClass UiCtlBagTitleProc = {.rows = BAG_TITLE_ROWS};
constinit const FrClass UiCtlTipProc = {.rows = TIP_ROWS};
constinit const FrClass UiCtlHintProc = {.rows = HINT_ROWS};
constinit const FrClass UiCtlFrameArtProc = {.rows = FRAME_ART_ROWS};
constinit const FrClass UiCtlFadeHoverProc = {.rows = FADE_HOVER_ROWS};

void UiCtlDlgDress(FrameId window, CodedText caption, uint32_t flags)
{
    FrHandlerPush(window, &UiCtlDlgProc, flags);
    FrSetMouseMask(window, FR_MOUSE_WHEEL);     // over a window it never moves what lies behind
    if (caption)                                // else the window has its own
        FrSetLabel(window, caption);
    FrUpdateRect(window);     // there is less room in it now
}

void UiCtlDlgUpdateEscape(FrameId frame, bool hasClose, bool isAllowed)
{
    const bool closes = hasClose && isAllowed && !PrGetFlag(PR_FLAG_ESCAPE_KEEPS_WINDOWS);
    (closes ? FrKeyBind : FrKeyUnbind)(frame, KEY_ESCAPE, 0);
}
