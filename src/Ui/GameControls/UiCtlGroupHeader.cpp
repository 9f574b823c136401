#include "Ui/GameControls/UiCtlGroupHeader.h"

#include "Graphics/Core/GrFont.h"
#include "Ui/ArtNames.h"
#include "Ui/BareControls/CtlColor.h"
#include "Ui/BareControls/CtlProgress.h"
#include "Ui/GameControls/UiCtlBtn.h"

namespace
{
// --- The header ---

enum : uint32_t
{
    EXPANDER,
    NAME
};
constexpr FrChild CHILDREN[] = {
    {EXPANDER, u"CheckOpen", &UiCtlBtnExpandProc},
    {NAME, u"TxtName", &CtlTextBtnProc},
};

class GroupHeader : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in);

    void TellOpened(const CtlChecked& in) { FrNotifyParent(Frame(), UiCtlGroupOpened{in.isChecked}); }
    void TellReady(const CtlTextReady& in) { FrNotifyParent(Frame(), in); }
    void Toggle(const FrPressedNote& in)
    {
        if (in.button == OsMouseButton::LEFT)
            FrSendMessage(Child(EXPANDER), CtlBtnClickMsg{});
    }

    void GetOpen(UiCtlGroupHeaderIsOpenMsg& in) { in.isOpen = CtlBtnIsChecked(Child(EXPANDER)); }
    void GetName(UiCtlGroupHeaderGetNameMsg& in) { in.name = CtlTextBtnGetText(Child(NAME)); }
    void Open(const UiCtlGroupHeaderOpenMsg& in) { CtlBtnSetChecked(Child(EXPANDER), in.isOpen); }
    void SetName(const UiCtlGroupHeaderNameMsg& in)
    {
        if (ED_CHECK(in.name != nullptr))
            CtlTextBtnSetValue(Child(NAME), in.name);
    }
};

void GroupHeader::Create(const FrCreateMsg& in)
{
    FrCreateChildren(Frame(), CHILDREN, u"UiCtlGroupHeader");
    const FrameId name = Child(NAME);
    FrSendMessage(name, CtlTextBtnColorMsg{CTL_COLOR_LABEL});
    FrSendMessage(name, CtlTextBtnHoverColorMsg{CTL_COLOR_HOVER});
    FrSendMessage(name, CtlTextBtnEffectsMsg{FNT_EFFECT_SHADOW});
    FrSetFont(name, TXT_HEADER_2);
    if (in.Text())
        CtlTextBtnSetValue(name, in.Text());
    if (FrTestStyle(Frame(), UI_CTL_GROUP_HEADER_QUIET))
        FrIgnoreMouse(name);
    if (FrTestStyle(Frame(), UI_CTL_GROUP_HEADER_FIXED))
    {
        FrShow(Child(EXPANDER), 0);
        FrEnable(name, 0);
    }
}

constexpr FrRow<GroupHeader> ROWS[] = {
    FrOn<FrCreateMsg, &GroupHeader::Create>,
    FrFrom<EXPANDER, CtlChecked, &GroupHeader::TellOpened>,
    FrFrom<NAME, FrPressedNote, &GroupHeader::Toggle>,
    FrFrom<NAME, CtlTextReady, &GroupHeader::TellReady>,
    // from its owner
    FrOn<UiCtlGroupHeaderIsOpenMsg, &GroupHeader::GetOpen>,
    FrOn<UiCtlGroupHeaderGetNameMsg, &GroupHeader::GetName>,
    FrOn<UiCtlGroupHeaderOpenMsg, &GroupHeader::Open>,
    FrOn<UiCtlGroupHeaderNameMsg, &GroupHeader::SetName>,
};

// --- Lines ---

class Separator : public CtlInstance
{
public:
    void Create() { FrIgnoreMouse(Frame()); }
    FrFlow GetMargins(FrMarginsMsg& in)
    {
        const float pixel = FrGetPixelSize();
        if (IsOrnament())
            return in.Answer({});
        return in.Answer(IsUpright() ? Rect{3 * pixel, 0, 3 * pixel, 0} : Rect{0, 3 * pixel, 0, 4 * pixel});
    }
    void Measure(FrMeasureMsg& in)
    {
        const float thickness = (IsOrnament() ? 12 : 1) * FrGetPixelSize();
        (IsUpright() ? in.needed.width : in.needed.height) = thickness;
    }
    void Build(const FrBuildMsg& in);

private:
    static constexpr uint32_t LAYER = 0;

    bool IsOrnament() const { return FrTestStyle(Frame(), UI_CTL_SEPARATOR_ORNAMENT); }
    bool IsUpright() const { return FrTestStyle(Frame(), UI_CTL_SEPARATOR_UPRIGHT); }
    HGrModel Draw(const Rect& rect) const;
};

// Lying.
HGrModel Separator::Draw(const Rect& rect) const
{
    if (IsOrnament())
        return FrContentAddTextureSliced(Frame(), ART_ORNAMENT, {rect.x0 - 7, rect.y0, rect.x1 + 8, rect.y1},
                                         {5, 0, 5, 0}, LAYER);
    const UiArt& line = FrTestStyle(Frame(), UI_CTL_SEPARATOR_OTHER) ? ART_LINE_PLAIN : ART_LINE;
    return FrContentAddTexture(Frame(), line, rect, {0, 0, line.size.width, 1}, LAYER);
}

void Separator::Build(const FrBuildMsg& in)
{
    if (!in.Has(LAYER))
        return;
    if (IsUpright())
        CtlProgressTurnModel(Draw(CtlProgressTurnRect(in.rect)));
    else
        Draw(in.rect);
}

constexpr FrRow<Separator> SEPARATOR_ROWS[] = {
    FrOn<FrCreateMsg, &Separator::Create>,
    FrOn<FrMarginsMsg, &Separator::GetMargins>,
    FrOn<FrMeasureMsg, &Separator::Measure>,
    FrOn<FrBuildMsg, &Separator::Build>,
};
}

constinit const FrClass UiCtlGroupHeaderProc = {.rows = ROWS};
constinit const FrClass UiCtlSeparatorProc = {.rows = SEPARATOR_ROWS};
