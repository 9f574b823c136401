#include "Ui/GameControls/UiCtlDropMenu.h"

#include "Graphics/Image/Font/FntConv.h"
#include "Ui/BareControls/CtlColor.h"
#include "Ui/BareControls/CtlText.h"
#include "Ui/GameControls/UiArt.h"

namespace
{
enum : uint32_t
{
    ICON,
    LABEL
};

class Entry : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in)
    {
        const auto& entry = in.Get<UiCtlDropMenuEntry>();
        if (entry.icon)
            FrCreate(Frame(), {ICON, entry.icon, UI_CTL_MENU_TOGGLE_PLAIN | FR_STYLE_ARRANGED, entry.iconParameter});
        const FrameId label = FrCreate(
            Frame(), {LABEL, &CtlTextProc, CTL_TEXT_SINGLE_LINE | CTL_TEXT_MIDDLE | FR_STYLE_MEASURES, entry.label});
        FrSendMessage(label, CtlTextEffectsMsg{FNT_EFFECT_GLOW});
        ChangeLook();
    }

    FrFlow GetMargins(FrMarginsMsg& in) { return in.Answer({0, 2, 0, 2}); }
    void Build(const FrBuildMsg& in)
    {
        if (in.mask & 1)
            UiArtDrawHighlight(Frame(), in.outer, 0, false, IsLit());
    }
    void Light(const UiCtlMenuToggleHoverMsg& in)
    {
        if (std::exchange(m_isLit, in.isOver) != in.isOver)
            ChangeLook();
    }
    void ChangeLook()
    {
        const bool isEnabled = FrIsEnabled(Frame()), isHovered = IsLit();
        const uint32_t color = !isEnabled ? CTL_COLOR_DISABLED : isHovered ? CTL_COLOR_LABEL : CTL_COLOR_TEXT;
        FrSendMessage(Child(LABEL), CtlTextColorMsg{color});
        FrSendMessage(Child(ICON), UiCtlMenuToggleHoverMsg{isEnabled && isHovered});
        FrInvalidate(Frame());
    }
    void Arrange(FrRoom& in)
    {
        constexpr float EDGE = 2, GAP = 4;
        Margins room(in);
        room.Inset(MARGINS_LEFT | MARGINS_RIGHT, EDGE);
        room.Place(Child(ICON), MARGINS_LEFT | MARGINS_CENTRE | MARGINS_CUT_WIDTH);
        room.Inset(MARGINS_LEFT, GAP);
        room.Place(Child(LABEL), MARGINS_FILL);
    }

    void Release(const FrReleaseMsg& in)
    {
        if (in.isOver && in.button == OsMouseButton::LEFT)
            FrNotifyParent(Frame(), CtlClicked{});
    }

private:
    bool IsLit() const { return m_isLit || FrIsHovered(Frame()); }

    bool m_isLit = false;
};

constexpr FrRow<Entry> ROWS[] = {
    FrOn<FrCreateMsg, &Entry::Create>,
    FrOn<FrMarginsMsg, &Entry::GetMargins>,
    FrOn<FrBuildMsg, &Entry::Build>,
    FrOn<FrEnableMsg, &Entry::ChangeLook>,
    FrOn<FrHoverMsg, &Entry::ChangeLook>,
    FrOn<FrLayoutMsg, &Entry::Arrange>,
    FrOn<FrMeasureMsg, &Entry::Arrange>,
    FrOn<FrReleaseMsg, &Entry::Release>,
    FrOn<UiCtlMenuToggleHoverMsg, &Entry::Light>,
};
}

constinit const FrClass UiCtlDropMenuEntryProc = {.rows = ROWS};
