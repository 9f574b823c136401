#include "Ui/Game/Chat/GmCharAction.h"

#include "Text/TextNames.h"
#include "Ui/ArtNames.h"
#include "Ui/GameControls/UiControls.h"

#include <algorithm>
#include <optional>
#include <string>

namespace
{
constexpr uint32_t MENU = 0;

constexpr TextName<1 << 6> TEXTS[] = {TEXT_WHISPER_TO, TEXT_ADD_FRIEND, TEXT_REMOVE_FRIEND, TEXT_IGNORE,
                                      TEXT_STOP_IGNORING};     // in the order of GmCharActionKind

constexpr UiLook BACK[] = {{CTL_CHECKED | CTL_HOVERED, ART_EXPANDERS, 3},
                           {CTL_CHECKED, ART_EXPANDERS, 2},
                           {CTL_HOVERED, ART_EXPANDERS, 1},
                           {0, ART_EXPANDERS, 0}};
constexpr UiPartLook PARTS[] = {{CTL_BTN_PART_BOX, {}}};
constexpr UiSkin SKIN = {.margins = Rect{}, .back = BACK, .parts = PARTS};

// The entry is taken with a second click, or where a drag from the button ends.
class CharAction : public UiSkinOf<SKIN>
{
public:
    void Create(const FrCreateMsg& in)
    {
        const auto& param = in.Get<GmCharActionParam>();
        m_actions = param.actions;
        m_name = param.name;
    }
    FrFlow Measure(FrMeasureMsg& in)
    {
        constexpr float SIDE = 16;
        in.needed = {SIDE, SIDE};
        return FrFlow::STOP;
    }
    void Place()
    {
        const float height = FrMeasure(Child(MENU)).height;
        FrSetPlacement(Child(MENU), {0, -height, 0, 0});
    }

    void Hear(FrOwnNoteMsg& in)
    {
        if (const auto* checked = in.As<CtlChecked>())
            checked->isChecked ? Open() : FrDestroy(Child(MENU));
        in.isAnswered = in.As<CtlChecked>() || in.As<CtlClicked>();
    }
    void MenuEnded() { CtlBtnSetChecked(Frame(), false); }
    void Choose(const CtlFrameListNote& in)
    {
        if (in.item.As<CtlClicked>())
            Tell(in.item.child);
    }

    void Press(const FrPressMsg& in)
    {
        m_press = {in.x, in.y};
        m_isDragging = false;
    }
    void Drag(const FrMouseMoveMsg& in)
    {
        constexpr float LEAST = 4;
        const Vec2 way = Vec2{in.x, in.y} - m_press;
        if (!(in.held & FR_MOUSE_LEFT) || Child(MENU) == FrameId{} ||
            (!m_isDragging && way.x * way.x + way.y * way.y < LEAST * LEAST))
            return;
        m_isDragging = true;
        Light(FindEntry({in.x, in.y}));
    }
    void Release(const FrReleaseMsg& in)
    {
        if (in.button != OsMouseButton::LEFT || !std::exchange(m_isDragging, false))
            return;
        if (in.isTakenAway)
            Light({});
        else if (const std::optional<uint32_t> entry = FindEntry({in.x, in.y}))
            Tell(*entry);
    }

private:
    void Open()
    {
        if (!(m_actions & ((1u << std::size(TEXTS)) - 1)))
            return MenuEnded();
        const FrameId menu = FrCreate(
            Frame(),
            {.id = MENU, .proc = &CtlFrameListProc, .style = CTL_FRAME_LIST_NARROW | FR_STYLE_WINDOW | FR_STYLE_POPUP});
        FrHandlerPush(menu, &UiCtlTipProc);
        for (uint32_t action = 0; action < std::size(TEXTS); ++action)
            if (m_actions >> action & 1)
                CtlFrameListAddItem(menu,
                                    {.id = action,
                                     .proc = &UiCtlDropMenuEntryProc,
                                     .parameter = UiCtlDropMenuEntry{.label = {TEXTS[action], Lit1(m_name.c_str())}}});
        FrInvalidateRect(Frame());
    }
    void Tell(uint32_t action)
    {
        FrDestroy(Child(MENU));
        FrNotifyParent(Frame(), GmCharActionChosen{GmCharActionKind(action)});
    }

    std::optional<uint32_t> FindEntry(Vec2 point) const
    {
        const FrameId menu = Child(MENU);
        const Vec2 at = FrMapPoint(Frame(), point, menu);
        for (const FrameId entry : FrGetChildren(menu))
        {
            const Rect rect = CtlFrameListGetItemRect(menu, FrGetChildId(entry));
            if (at.x >= rect.x0 && at.x < rect.x1 && at.y >= rect.y0 && at.y < rect.y1)
                return FrGetChildId(entry);
        }
        return {};
    }
    void Light(std::optional<uint32_t> lit) const
    {
        for (const FrameId entry : FrGetChildren(Child(MENU)))
            FrSendMessage(entry, UiCtlMenuToggleHoverMsg{FrGetChildId(entry) == lit});
    }

    uint32_t m_actions = 0;
    std::u16string m_name;
    Vec2 m_press;
    bool m_isDragging = false;
};

constexpr FrRow<CharAction> ROWS[] = {
    FrOn<FrCreateMsg, &CharAction::Create>,
    FrOn<FrMeasureMsg, &CharAction::Measure>,
    FrOn<FrLayoutMsg, &CharAction::Place>,
    FrOn<FrOwnNoteMsg, &CharAction::Hear>,
    FrFrom<MENU, FrDestroyedNote, &CharAction::MenuEnded>,
    FrFrom<MENU, CtlFrameListNote, &CharAction::Choose>,
    FrOn<FrPressMsg, &CharAction::Press>,
    FrOn<FrMouseMoveMsg, &CharAction::Drag>,
    FrOn<FrReleaseMsg, &CharAction::Release>,
};
}

constinit const FrClass GmCharActionProc = {
    .rows = ROWS, .base = &UiCtlBtnProc, .style = CTL_BTN_CHECK | CTL_BTN_ON_PRESS | CTL_BTN_ART};
