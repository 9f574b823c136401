#include "Ui/Game/Chat/GmChatTabs.h"

#include "Ui/ArtNames.h"
#include "Ui/BareControls/CtlColor.h"
#include "Ui/GameControls/UiControls.h"

namespace
{
// --- Tabs ---

constexpr UiLook TAB_BACK[] = {{CTL_CHECKED, ART_CHAT_TAB}, {0, ART_NONE}};
constexpr UiPartLook TAB_PARTS[] = {{CTL_BTN_PART_BOX, {}}};
constexpr UiTextLook TAB_TEXT[] = {{CTL_DISABLED, 0xFF808080, FNT_EFFECT_SHADOW},
                                   {CTL_CHECKED, CTL_COLOR_LABEL, FNT_EFFECT_SHADOW},
                                   {0, CTL_COLOR_TEXT, FNT_EFFECT_SHADOW}};
constexpr UiSkin TAB = {.margins = Rect{2, 2, 2, 2},
                        .back = TAB_BACK,
                        .lightsUp = true,
                        .parts = TAB_PARTS,
                        .text = TAB_TEXT,
                        .textFlags = FR_TEXT_CENTRE | FR_TEXT_MIDDLE};
constinit const FrClass TAB_PROC = {.rows = UiSkinRows<TAB>};

class Tabs : public CtlInstance
{
public:
    void Create() { FrIgnoreMouse(Frame()); }
    FrFlow GetLook(CtlPageLookMsg& in)
    {
        in = {{.tab = &TAB_PROC, .gap = 0, .tabHeight = 20}, in.hasTabs};
        return FrFlow::STOP;
    }
    void SetMode(const GmChatPageModeMsg& in)
    {
        if (std::exchange(m_mode, in.mode) != in.mode)
            FrInvalidate(Frame());
    }

private:
    GmChatMode m_mode = GmChatMode::NONE;
};
constexpr FrRow<Tabs> TABS_ROWS[] = {
    FrOn<FrCreateMsg, &Tabs::Create>,
    FrOn<CtlPageLookMsg, &Tabs::GetLook>,
    FrOn<GmChatPageModeMsg, &Tabs::SetMode>,
};

// --- The button ---

class Button : public CtlInstance
{
public:
    FrFlow Paint() { return FrFlow::STOP; }
    FrFlow GetMargins(FrMarginsMsg& in) { return in.Answer({}); }
    void Build(const FrBuildMsg& in)
    {
        constexpr uint32_t LAYER = 5;
        if (m_mode != GmChatMode::NONE && in.Has(LAYER))
            UiArtAdd(Frame(), ART_CHAT_BUTTONS, in.rect, LAYER, m_mode == GmChatMode::CLOSED ? 0 : 1);
    }
    void SetMode(const GmChatBtnModeMsg& in)
    {
        if (std::exchange(m_mode, in.mode) != in.mode)
            FrInvalidate(Frame());
    }

private:
    GmChatMode m_mode = GmChatMode::NONE;
};
constexpr FrRow<Button> BUTTON_ROWS[] = {
    FrOn<FrPaintMsg, &Button::Paint>,
    FrOn<FrMarginsMsg, &Button::GetMargins>,
    FrOn<FrBuildMsg, &Button::Build>,
    FrOn<GmChatBtnModeMsg, &Button::SetMode>,
};
}

constinit const FrClass GmChatPageProc = {.rows = TABS_ROWS, .base = &UiCtlPageProc};
constinit const FrClass GmChatBtnProc = {.rows = BUTTON_ROWS, .base = &UiCtlBtnProc};
