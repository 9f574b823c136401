#include "Ui/GameControls/UiCtlText.h"

#include "Ui/ArtNames.h"
#include "Ui/BareControls/CtlColor.h"
#include "Ui/GameControls/UiSkin.h"

namespace
{
// --- Captions and labels ---

class Caption : public CtlInstance
{
public:
    void Create() { CtlTextSetLook(Frame(), {TXT_HEADER_2, FNT_EFFECT_SHADOW, 0xFFFFFFFF}); }
    FrFlow GetMargins(FrMarginsMsg& in) { return in.Answer({12, 8, 12, 8}); }
    void Build(const FrBuildMsg& in)
    {
        if (in.Has(STRIP_LAYER))
            UiArtAdd(Frame(), ART_CAPTION_STRIP, in.outer, STRIP_LAYER);
    }

private:
    static constexpr uint32_t STRIP_LAYER = 2;
};
constexpr FrRow<Caption> CAPTION_ROWS[] = {
    FrOn<FrCreateMsg, &Caption::Create>,
    FrOn<FrMarginsMsg, &Caption::GetMargins>,
    FrOn<FrBuildMsg, &Caption::Build>,
};

class Label : public CtlInstance
{
public:
    void Create() { FrSetFont(Frame(), TXT_CONTROL); }
};
constexpr FrRow<Label> LABEL_ROWS[] = {FrOn<FrCreateMsg, &Label::Create>};

// --- Items of lists ---

constexpr UiTextLook ITEM_TEXT[] = {{CTL_DISABLED, CTL_COLOR_DISABLED, FNT_EFFECT_SHADOW},
                                    {CTL_SELECTED, CTL_COLOR_LABEL, FNT_EFFECT_SHADOW},
                                    {0, CTL_COLOR_TEXT, FNT_EFFECT_SHADOW}};
constexpr UiSkin ITEM = {.margins = Rect{1, 0, 1, 2}, .text = ITEM_TEXT, .textFlags = FR_TEXT_MIDDLE};

class Selectable : public UiSkinOf<ITEM>
{
public:
    FrFlow DrawTextOrNumber(CtlDrawTextMsg& in)
    {
        if (in.part == CtlTextPart::NUMBER)
            in.effects |= FNT_EFFECT_WIDE;
        return DrawText(in);
    }
    FrFlow Highlight(const CtlTextSelectableHighlightMsg& in)
    {
        constexpr uint32_t LAYER = 5;
        if (in.Has(LAYER))
            UiArtDrawHighlight(Frame(), in.rect, LAYER, CtlTextSelectableIsSelected(Frame()),
                               CtlTextSelectableIsSelectable(Frame()) && FrIsHovered(Frame()));
        return FrFlow::STOP;
    }
};
constexpr FrRow<Selectable> SELECTABLE_ROWS[] = {
    FrOn<CtlDrawTextMsg, &Selectable::DrawTextOrNumber>,
    FrOn<CtlTextSelectableHighlightMsg, &Selectable::Highlight>,
};

// --- Bullets ---

class Bullet : public CtlInstance
{
public:
    FrFlow GetMargins(FrMarginsMsg& in) { return in.Answer({0, 0, 2, 0}); }
    FrFlow Measure(FrMeasureMsg& in)
    {
        in.needed = {10, 10};
        return FrFlow::STOP;
    }
    // Sharp at its own size, which is a little larger than its frame.
    void Build(const FrBuildMsg& in)
    {
        constexpr uint32_t LAYER = 3;
        if (in.Has(LAYER))
            UiArtAdd(Frame(), ART_BULLETS, in.rect, LAYER, m_isOn ? 0 : 1);
    }
    void SetOn(const UiCtlBulletMsg& in)
    {
        m_isOn = in.isOn;
        FrInvalidate(Frame());
    }

private:
    bool m_isOn = true;
};
constexpr FrRow<Bullet> BULLET_ROWS[] = {
    FrOn<FrMarginsMsg, &Bullet::GetMargins>,
    FrOn<FrMeasureMsg, &Bullet::Measure>,
    FrOn<FrBuildMsg, &Bullet::Build>,
    FrOn<UiCtlBulletMsg, &Bullet::SetOn>,
};

// --- Ticks and crosses ---

class Sign : public CtlInstance
{
public:
    void Create() { FrIgnoreMouse(Frame()); }
    void Measure(FrMeasureMsg& in) { in.needed = {24, 24}; }
    void Build(const FrBuildMsg& in)
    {
        if (in.Has(0) && m_sign != UiSign::NONE)
            UiArtAdd(Frame(), ART_SIGNS, in.rect, 0, static_cast<uint32_t>(m_sign));
    }
    void Set(const UiCtlSignMsg& in)
    {
        if (std::exchange(m_sign, in.sign) != in.sign)
            FrInvalidate(Frame());
    }

private:
    UiSign m_sign = UiSign::NONE;
};
constexpr FrRow<Sign> SIGN_ROWS[] = {
    FrOn<FrCreateMsg, &Sign::Create>,
    FrOn<FrMeasureMsg, &Sign::Measure>,
    FrOn<FrBuildMsg, &Sign::Build>,
    FrOn<UiCtlSignMsg, &Sign::Set>,
};
}

constinit const FrClass UiCtlTextProc = {.rows = CAPTION_ROWS, .base = &CtlTextProc};
constinit const FrClass UiCtlLabelSkinProc = {.rows = LABEL_ROWS, .base = &CtlTextProc};
constinit const FrClass UiCtlSelectableProc = {.rows = SELECTABLE_ROWS, .base = &CtlTextSelectableProc};
constinit const FrClass UiCtlBulletProc = {.rows = BULLET_ROWS, .base = &CtlImageListProc};
constinit const FrClass UiCtlSignProc = {.rows = SIGN_ROWS};
