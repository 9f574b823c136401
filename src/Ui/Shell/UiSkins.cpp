#include "Ui/Shell/UiSkins.h"

#include "Ui/ArtNames.h"
#include "Ui/BareControls/CtlBtn.h"
#include "Ui/BareControls/CtlDef.h"
#include "Ui/GameControls/UiSkin.h"

#include <algorithm>

// --- Looks ---

namespace
{
class Bullet : public CtlInstance
{
public:
    void Build(const FrBuildMsg& in)
    {
        constexpr float SIDE = 16, BELOW = 12;
        if (in.Has(0))
            UiArtAdd(Frame(), ART_TEXT_BULLET,
                     {in.rect.x0 - SIDE, in.rect.y1 - BELOW, in.rect.x0, in.rect.y1 - BELOW + SIDE}, 0);
    }
};
constexpr FrRow<Bullet> BULLET_ROWS[] = {FrOn<FrBuildMsg, &Bullet::Build>};

class Panel : public CtlInstance
{
public:
    FrFlow GetMargins(FrMarginsMsg& in) { return in.Answer({8, 14, 16, 10}); }
    FrFlow Hit(const FrEdgeHitMsg&) { return FrFlow::STOP; }
    void Build(const FrBuildMsg& in)
    {
        if (in.Has(0))
            UiArtAdd(Frame(), ART_SHELL_PANEL, in.outer, 0);
    }
};
constexpr FrRow<Panel> PANEL_ROWS[] = {
    FrOn<FrMarginsMsg, &Panel::GetMargins>,
    FrOn<FrEdgeHitMsg, &Panel::Hit>,
    FrOn<FrBuildMsg, &Panel::Build>,
};

// Each button has two cells: still and pressed.
constexpr std::array<UiLook, 2> WindowLooks(uint32_t cell)
{
    return {{{CTL_PRESSED, ART_WINDOW_BUTTONS, cell + 1}, {0, ART_WINDOW_BUTTONS, cell}}};
}
constexpr std::array EXIT_LOOKS = WindowLooks(0), RESTORE_LOOKS = WindowLooks(2), MINIMISE_LOOKS = WindowLooks(4);
constexpr UiSkin EXIT = {.margins = Rect{}, .back = EXIT_LOOKS}, RESTORE = {.margins = Rect{}, .back = RESTORE_LOOKS},
                 MINIMISE = {.margins = Rect{}, .back = MINIMISE_LOOKS};

class WindowBtn : public UiSkinned
{
protected:
    const UiSkin& Skin() const override
    {
        return FrTestStyle(Frame(), UI_WINDOW_BTN_MINIMISE)  ? MINIMISE
               : FrTestStyle(Frame(), UI_WINDOW_BTN_RESTORE) ? RESTORE
                                                             : EXIT;
    }
};
constexpr FrRow<WindowBtn> WINDOW_BTN_ROWS[] = {FrRest<&UiSkinned::Answer>};

class BottomBar : public CtlInstance
{
public:
    void Create()
    {
        FrIgnoreMouse(Frame());
        FrSetDrawOrder(Frame(), -1);
    }
    void Build(const FrBuildMsg& in)
    {
        if (in.Has(0))
            UiArtBannerModel(Frame(), in.rect.x1, in.rect.y1, 0);
    }
};
constexpr FrRow<BottomBar> BAR_ROWS[] = {FrOn<FrCreateMsg, &BottomBar::Create>, FrOn<FrBuildMsg, &BottomBar::Build>};
}

constinit const FrClass UiArtBulletProc = {.rows = BULLET_ROWS};
constinit const FrClass UiArtPanelProc = {.rows = PANEL_ROWS, .base = &CtlDefProc};
constinit const FrClass UiBottomBarProc = {.rows = BAR_ROWS};
constinit const FrClass UiWindowBtnProc = {.rows = WINDOW_BTN_ROWS, .base = &CtlBtnProc};

// --- Pictures ---

void UiArtAddTitle(FrameId frame, float width, uint32_t layer)
{
    UiArtAdd(frame, ART_TITLE_BAND, {0, 0, width, static_cast<float>(ART_TITLE_BAND.size.height)}, layer);
}

// Both ends keep their size while there is room, the right one mirrored; what lies between them is stretched.
void UiArtBannerModel(FrameId frame, float width, float height, uint32_t layer)
{
    constexpr float CAP = 384, CAP_TEXELS = 0.75f, EDGE_U = 1.0f / 1024, EDGE_V = 1.0f / 256;
    const float cap = std::min(CAP, width / 2), inner = CAP_TEXELS * cap / CAP;
    const float bottom = height - static_cast<float>(ART_BAND_LOWER.size.height);
    const Owned<HGrMaterial> material = FrModelTextureMaterial(ART_BAND_LOWER);
    const auto add = [&](float x0, float x1, float u0, float u1)
    {
        if (x1 > x0)
            FrContentAddModel(frame, material.get(), {x0, bottom, x1, height}, layer, {u0, EDGE_V, u1, 1 - EDGE_V});
    };
    add(0, cap, EDGE_U, inner);
    add(cap, width - cap, inner, inner);
    add(width - cap, width, inner, EDGE_U);
}
