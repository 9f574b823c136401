#include "Ui/GameControls/UiCtlDropMenu.h"

#include "Ui/ArtNames.h"
#include "Ui/BareControls/CtlDef.h"
#include "Ui/BareControls/CtlEditAutoComplete.h"
#include "Ui/BareControls/CtlFrameList.h"
#include "Ui/GameControls/UiCtlDlg.h"
#include "Ui/GameControls/UiCtlEdit.h"
#include "Ui/GameControls/UiCtlGroupHeader.h"
#include "Ui/GameControls/UiCtlList.h"
#include "Ui/GameControls/UiCtlText.h"
#include "Ui/GameControls/UiSkin.h"

namespace
{
enum : uint32_t
{
    BUTTON,
    LIST
};
enum : uint32_t     // items of the list
{
    ENTRY,
    LINE
};

class DropMenu : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in)
    {
        if (const auto& button = in.Get<UiCtlDropMenuButton>(); ED_CHECK(button.proc))
            FrCreate(Frame(), {BUTTON, button.proc, FR_STYLE_FILL, button.parameter});
    }
    void Enable(const FrEnableMsg& in)
    {
        if (!in.isEnabled)
            Close();
        FrEnable(Child(BUTTON), in.isEnabled);
    }
    void Measure(FrMeasureMsg& in) { in.needed = FrMeasure(Child(BUTTON), in); }

    // --- The button and the list ---

    void Toggle(const CtlChecked& in)
    {
        if (!in.isChecked)
            Close();
        else if (m_hasJustClosed)
            ReleaseButton();     // the press that did that
        else
            Open();
    }
    void ListDestroyed()
    {
        m_hasJustClosed = true;
        FrMsgSubscribe<FrUpdateMsg>(*this);
        ReleaseButton();
    }
    void Update()
    {
        m_hasJustClosed = false;
        FrMsgUnsubscribe<FrUpdateMsg>(*this);
    }
    void Choose(const CtlFrameListNote& in)
    {
        if (!in.item.As<CtlClicked>())
            return;
        const uint32_t value = FrGetUserValue(in.item.frame);
        Close();
        FrNotifyParent(Frame(), UiCtlDropMenuChosen{value});
    }

    // --- From its owner ---

    void Add(const UiCtlDropMenuAddMsg& in)
    {
        if (!ED_CHECK(IsOpen()))
            return;
        const UiCtlDropMenuEntry& entry = in;
        const FrameId item = CtlFrameListAddItem(Child(LIST), {.id = ENTRY,
                                                               .proc = in.proc ? in.proc : &UiCtlDropMenuEntryProc,
                                                               .style = in.isDisabled ? FR_STYLE_DISABLED : 0u,
                                                               .parameter = entry});
        FrSetUserValue(item, in.value);
    }
    void AddLine(const UiCtlDropMenuLineMsg& in)
    {
        if (ED_CHECK(IsOpen()))
            CtlFrameListAddItem(Child(LIST), {.id = LINE, .proc = in.proc ? in.proc : &UiCtlSeparatorProc});
    }
    void GetButton(UiCtlDropMenuGetButtonMsg& in) { in.button = Child(BUTTON); }
    void Refill()
    {
        if (!IsOpen())
            return;
        FrSendMessage(Child(LIST), CtlFrameListClearMsg{});
        FrNotifyParent(Frame(), UiCtlDropMenuOpened{});
    }
    void SetIcon(const UiCtlDropMenuIconMsg& in) { FrSendMessage(Child(BUTTON), UiCtlMenuToggleIconMsg{in.icon}); }

private:
    bool IsOpen() const { return Child(LIST) != FrameId{}; }
    void Open()
    {
        constexpr uint32_t STYLE = CTL_FRAME_LIST_NARROW | FR_STYLE_WINDOW | FR_STYLE_POPUP;
        if (!ED_CHECK(!IsOpen()))
            return;
        const FrameId list = FrCreate(Frame(), {LIST, &CtlFrameListProc, STYLE});
        FrHandlerPush(list, &UiCtlTipProc);
        FrSetPlacementEx(list, {}, FR_ANCHOR_LEFT | FR_ANCHOR_TOP);     // hangs below the button
        FrNotifyParent(Frame(), UiCtlDropMenuOpened{});
    }
    void Close() { FrDestroy(Child(LIST)); }
    void ReleaseButton() { FrSendMessage(Child(BUTTON), UiCtlMenuToggleMsg{false}); }

    bool m_hasJustClosed = false;     // in this frame
};

constexpr FrRow<DropMenu> ROWS[] = {
    FrOn<FrCreateMsg, &DropMenu::Create>,
    FrOn<FrEnableMsg, &DropMenu::Enable>,
    FrOn<FrMeasureMsg, &DropMenu::Measure>,
    FrFrom<BUTTON, CtlChecked, &DropMenu::Toggle>,
    FrFrom<LIST, FrDestroyedNote, &DropMenu::ListDestroyed>,
    FrFrom<LIST, CtlFrameListNote, &DropMenu::Choose>,
    FrHearWhile<FrUpdateMsg, &DropMenu::Update>,
    // from its owner
    FrOn<UiCtlDropMenuAddMsg, &DropMenu::Add>,
    FrOn<UiCtlDropMenuLineMsg, &DropMenu::AddLine>,
    FrOn<UiCtlDropMenuGetButtonMsg, &DropMenu::GetButton>,
    FrOn<UiCtlDropMenuRefillMsg, &DropMenu::Refill>,
    FrOn<UiCtlDropMenuIconMsg, &DropMenu::SetIcon>,
};

// --- The button ---

class MenuToggle : public CtlInstance
{
public:
    void Create()
    {
        if (IsPlain())
            FrIgnoreMouse(Frame());
    }
    void Press(const FrPressMsg& in)
    {
        if (in.button != OsMouseButton::LEFT)
            return;
        m_isOn = !m_isOn;
        FrInvalidate(Frame());
        FrNotifyParent(Frame(), CtlChecked{m_isOn});
    }
    void Hover(const FrHoverMsg& in) { Change(m_isLit, in.isOver); }
    void Enable() { FrInvalidate(Frame()); }
    void Build(const FrBuildMsg& in);
    void Measure(FrMeasureMsg& in)
    {
        constexpr float MOST = 24;
        const float side = std::min({in.width, in.height, MOST});
        in.needed = {side, side};
    }

    // --- From its owner ---

    void Light(const UiCtlMenuToggleHoverMsg& in) { Change(m_isLit, in.isOver); }
    void SetIcon(const UiCtlMenuToggleIconMsg& in) { Change(m_icon, in.icon); }
    void Set(const UiCtlMenuToggleMsg& in) { Change(m_isOn, in.isOn); }

private:
    bool IsPlain() const { return FrTestStyle(Frame(), UI_CTL_MENU_TOGGLE_PLAIN); }

    template <typename Value>
    void Change(Value& member, Value value)
    {
        if (std::exchange(member, value) != value)
            FrInvalidate(Frame());
    }

    bool m_isOn = false, m_isLit = false;
    uint32_t m_icon = 0;
};

void MenuToggle::Build(const FrBuildMsg& in)
{
    const auto paint = [&](uint32_t layer, uint32_t part, uint32_t value = 0)
    {
        if (in.Has(layer))
            FrSendPaint(Frame(), part, in.rect, layer, value);
    };
    if (!IsPlain())
        paint(0, m_isOn ? UI_CTL_MENU_BACK_ON : UI_CTL_MENU_BACK_OFF);
    paint(1, m_isOn ? UI_CTL_MENU_ICON_ON : UI_CTL_MENU_ICON_OFF, m_icon);
    if (!m_isOn && (m_isLit || FrIsHovered(Frame())))
        paint(2, UI_CTL_MENU_LIGHT);
}

constexpr FrRow<MenuToggle> TOGGLE_ROWS[] = {
    FrOn<FrCreateMsg, &MenuToggle::Create>,
    FrOn<FrPressMsg, &MenuToggle::Press>,
    FrOn<FrHoverMsg, &MenuToggle::Hover>,
    FrOn<FrEnableMsg, &MenuToggle::Enable>,
    FrOn<FrBuildMsg, &MenuToggle::Build>,
    FrOn<FrMeasureMsg, &MenuToggle::Measure>,
    // from its owner
    FrOn<UiCtlMenuToggleHoverMsg, &MenuToggle::Light>,
    FrOn<UiCtlMenuToggleIconMsg, &MenuToggle::SetIcon>,
    FrOn<UiCtlMenuToggleMsg, &MenuToggle::Set>,
};

// --- The text box that offers words ---

// Above its text box the list stands on it, and so is drawn upside down.
class WordList : public CtlInstance
{
public:
    // The mark of the chosen word is larger than its row, and the view cuts off what lies beyond the content.
    void MakeRoom() { FrHandlerPush(CtlViewGetContent(Frame()), &UiMarginsProc<2, 2, 2, 2>); }
    FrFlow GetMargins(FrMarginsMsg& in)
    {
        Rect margins = {2, 2, 2, 0};
        if (IsAbove())
            std::swap(margins.y0, margins.y1);
        return in.Answer(margins);
    }
    FrFlow Paint(FrPaintMsg& in)
    {
        if (in.part != 0)
            return FrFlow::GO_ON;
        Rect rect = in.rect;
        if (IsAbove())
            std::swap(rect.y0, rect.y1);
        in.model = UiArtAdd(Frame(), ART_POPUP_BELOW, rect, in.layer);
        return FrFlow::STOP;
    }
    void Placed() { FrInvalidateMask(Frame(), 1); }

private:
    bool IsAbove() const
    {
        const FrMetrics metrics = FrGetMetrics(Frame());
        return metrics.position.y + metrics.size.height / 2 > metrics.parent.height / 2;
    }
};
constexpr FrRow<WordList> WORD_LIST_ROWS[] = {
    FrOn<FrReadyMsg, &WordList::MakeRoom>,
    FrOn<FrMarginsMsg, &WordList::GetMargins>,
    FrOn<FrPaintMsg, &WordList::Paint>,
    FrOn<FrPlacedMsg, &WordList::Placed>,
};
constinit const FrClass WORD_LIST = {.rows = WORD_LIST_ROWS, .base = &UiCtlViewProc};

class AutoCompleteSkin : public CtlInstance
{
public:
    void Create() { FrHandlerPush(Frame(), &UiCtlEditBoxProc); }
    void GetLook(CtlEditAutoCompleteLookMsg& in)
    {
        in.entry = &UiCtlSelectableProc;
        in.popup = &WORD_LIST;
    }
};
constexpr FrRow<AutoCompleteSkin> SKIN_ROWS[] = {
    FrOn<FrCreateMsg, &AutoCompleteSkin::Create>,
    FrOn<CtlEditAutoCompleteLookMsg, &AutoCompleteSkin::GetLook>,
};
}

constinit const FrClass UiCtlDropMenuProc = {.rows = ROWS};
constinit const FrClass UiCtlMenuToggleProc = {.rows = TOGGLE_ROWS, .base = &CtlDefControlProc};
constinit const FrClass UiCtlAutoCompleteSkinProc = {.rows = SKIN_ROWS, .base = &CtlEditAutoCompleteProc};
