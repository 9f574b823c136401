#include "Ui/Game/Menu/GmStartMenuBar.h"

#include "Text/Const/ConstKey.h"
#include "Text/Const/ConstTxtStyle.h"
#include "Text/TextNames.h"
#include "Ui/ArtNames.h"
#include "Ui/BareControls/CtlColor.h"
#include "Ui/Game/Menu/GmStartMenu.h"
#include "Ui/Game/Menu/GmStartMenuIcon.h"
#include "Ui/Game/Shared/Window/GmCtlSelection.h"
#include "Ui/Game/Shared/Window/GmDrag.h"
#include "Ui/Game/Shared/Window/GmSide.h"
#include "Ui/GameControls/UiControls.h"

#include <algorithm>

namespace
{
GmSide FindSide(FrameId frame)     // in its parent
{
    const FrMetrics metrics = FrGetMetrics(frame);
    const auto& [position, size] = std::tie(metrics.position, metrics.size);
    return {{position.x, position.y, position.x + size.width, position.y + size.height}, metrics.parent};
}

// --- An entry ---

class Entry : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in);
    void Arrange(const FrLayoutMsg& in);
    void Measure(FrMeasureMsg& in);

    void ChangeHover(const FrHoverChangeMsg& in) { SetLit(FrIsAncestor(Frame(), in.now)); }
    void Light(const GmSelectionHoverMsg& in) { SetLit(in.isOver); }

    // --- The mouse chooses it, or takes it to the screen ---

    void Press(const FrPressMsg& in) { m_drag.Press(in); }
    void Move(const FrMouseMoveMsg& in)
    {
        if (m_drag.Starts(in))
            m_drag.Begin(Frame(), GmDragMenuEntry{m_entry, false},
                         {&GmStartMenuIconProc, GM_START_ICON_SIZE, m_entry, GM_START_ICON_NO_TIP});
    }
    void Release(const FrReleaseMsg& in)
    {
        if (m_drag.Release(in))
            FrNotifyParent(Frame(), GmStartMenuEntryChosen{m_entry});
    }
    void Drag(const FrDragMoveMsg& in) { GmDragFeedback(Frame(), in.answer); }
    void EndDrag(const FrDragEndMsg& in)
    {
        m_drag.End(Frame());
        if (in.answer)
            FrNotifyParent(Frame(), GmStartMenuEntryDropped{m_entry, GmStartIconGetDropPlace(Frame(), in)});
    }

private:
    enum : uint32_t
    {
        ICON,
        LIGHT,
        LABEL,
        KEY
    };
    static constexpr float HEIGHT = 24, LABEL_LEFT = 28, SHORT_KEY = 26;

    void AddText(uint32_t id, CodedText text, bool isGrey);
    void SetLit(bool isLit)
    {
        FrSendMessage(Child(LIGHT), GmSelectionHoverMsg{isLit});
        FrSendMessage(Child(ICON), GmStartIconLightMsg{isLit});
    }

    uint32_t m_entry = 0;
    GmDragSource m_drag;
};

void Entry::Create(const FrCreateMsg& in)
{
    m_entry = in.Number();
    const FrameId icon =
        FrCreate(Frame(), {.id = ICON, .proc = &GmStartMenuIconProc, .style = GM_START_ICON_ROW, .parameter = m_entry});
    FrSetMouseMask(icon, FR_MOUSE_HOVER, FR_MOUSE_LEFT | FR_MOUSE_DROP);
    FrSetDrawOrder(FrCreate(Frame(), {.id = LIGHT, .proc = &GmCtlSelectionProc, .style = FR_STYLE_FILL}), -1);

    const bool isEnabled = GmStartMenuIsEnabled(m_entry);
    AddText(LABEL, GmStartMenuGetLabel(m_entry), !isEnabled);
    if (const uint32_t key = GmStartMenuGetKey(m_entry).key; key < KEY_CODES)
        AddText(KEY, ConstKeyGetName(key), !isEnabled);
}

void Entry::AddText(uint32_t id, CodedText text, bool isGrey)
{
    const uint32_t color = isGrey ? CTL_COLOR_DISABLED : id == LABEL ? CTL_COLOR_LABEL : 0;
    const FrameId frame = FrCreate(Frame(), {.id = id,
                                             .proc = &CtlTextProc,
                                             .style = CTL_TEXT_MIDDLE | CTL_TEXT_SINGLE_LINE | FR_STYLE_ARRANGED,
                                             .parameter = text});
    CtlTextSetLook(frame, {TXT_HEADER_1, FNT_EFFECT_SHADOW, color});
}

void Entry::Arrange(const FrLayoutMsg& in)
{
    constexpr float ICON_SIDE = 21, KEY_MIDDLE = 13, KEY_INSET = 4;
    const float low = (in.height - ICON_SIDE) / 2;
    FrSetPlacement(Child(ICON), {0, low, ICON_SIDE, low + ICON_SIDE});
    FrSetPlacement(Child(LABEL), {LABEL_LEFT, 0, in.width, HEIGHT});

    const float width = FrMeasure(Child(KEY)).width;
    const float right = in.width - (width <= SHORT_KEY ? KEY_MIDDLE - width / 2 : KEY_INSET);
    FrSetPlacement(Child(KEY), {right - width, 0, right, HEIGHT});
}

void Entry::Measure(FrMeasureMsg& in)
{
    constexpr float GAP = 4, KEY_ROOM = 30, KEY_AROUND = 8;
    in.needed = {HEIGHT + FrMeasure(Child(LABEL)).width + GAP, HEIGHT};
    if (!FrIsValid(Child(KEY)))
        return;
    const float key = FrMeasure(Child(KEY)).width;
    in.needed.width += key <= SHORT_KEY ? KEY_ROOM : key + KEY_AROUND;
}

constexpr FrRow<Entry> ENTRY_ROWS[] = {
    FrOn<FrCreateMsg, &Entry::Create>,
    FrOn<FrLayoutMsg, &Entry::Arrange>,
    FrOn<FrMeasureMsg, &Entry::Measure>,
    FrHear<FrHoverChangeMsg, &Entry::ChangeHover>,
    FrOn<GmSelectionHoverMsg, &Entry::Light>,
    // the mouse
    FrOn<FrPressMsg, &Entry::Press>,
    FrOn<FrMouseMoveMsg, &Entry::Move>,
    FrOn<FrReleaseMsg, &Entry::Release>,
    FrOn<FrDragMoveMsg, &Entry::Drag>,
    FrOn<FrDragEndMsg, &Entry::EndDrag>,
};
constinit const FrClass ENTRY = {.rows = ENTRY_ROWS};

// --- The menu ---

constexpr uint32_t LINE = GM_START_ENTRIES;     // separators have the numbers from here on

class Menu : public CtlInstance
{
public:
    void Create();
    FrFlow GetMargins(FrMarginsMsg& in)
    {
        constexpr Rect MARGINS = {10, 24, 10, 10};     // the bar lies over the lower end
        const GmSide side = Side();
        return in.Answer({side.isLeft ? MARGINS.x0 : MARGINS.x1, side.isLower ? MARGINS.y0 : MARGINS.y1,
                          side.isLeft ? MARGINS.x1 : MARGINS.x0, side.isLower ? MARGINS.y1 : MARGINS.y0});
    }
    void Paint(FrPaintMsg& in)
    {
        if (in.part == 0)
            in.model = FrContentAddTextureFramed(Frame(), ART_START_MENU, Side().Mirror(in.rect), in.layer);
    }
    void Arrange(const FrLayoutMsg& in)
    {
        for (float y = 0; const FrameId child : FrGetChildren(Frame()))
        {
            const float height = FrMeasure(child, {in.width, 0}).height;
            FrSetPlacement(child, {0, y, in.width, y + height});
            y += height;
        }
    }
    void Measure(FrMeasureMsg& in)
    {
        constexpr float LEAST = 180;
        in.needed = {LEAST, 0};
        for (const FrameId child : FrGetChildren(Frame()))
        {
            const FrArea size = FrMeasure(child);
            in.needed = {std::max(in.needed.width, size.width), in.needed.height + size.height};
        }
    }

    // Entries show their keys, which choose them as a click does.
    void KeyDown(const FrKeyDownMsg& in)
    {
        uint32_t found = 0;
        for (uint32_t entry; (entry = GmStartMenuFindByAction(in.key, found)) < GM_START_ENTRIES;)
            if (GmStartMenuIsAvailable(entry))
            {
                FrNotifyParent(Frame(), GmStartMenuEntryChosen{entry});
                return;
            }
    }

    void Hear(const FrNotifyMsg& in)
    {
        if (const auto* dropped = in.As<GmStartMenuEntryDropped>())
            FrNotifyParent(Frame(), GmStartMenuEntryDropped{dropped->entry, ToBar(dropped->position)});
        else if (in.As<GmStartMenuEntryChosen>())
            FrNotifyParent(Frame(), in);
    }

    // --- From the bar ---

    void Release(const GmStartMenuReleaseMsg& in)
    {
        if (const uint32_t entry = Find(in.point); entry < GM_START_ENTRIES)
            FrNotifyParent(Frame(), GmStartMenuEntryChosen{entry});
    }
    void Point(const GmStartMenuPointMsg& in)
    {
        const uint32_t entry = Find(in.point), before = std::exchange(m_lit, entry);
        if (entry == before)
            return;
        FrSendMessage(Child(before), GmSelectionHoverMsg{false});
        FrSendMessage(Child(entry), GmSelectionHoverMsg{true});
    }

private:
    GmSide Side() const { return FindSide(FrGetParent(Frame())); }
    Vec2 ToBar(Vec2 point) const { return FrMapPoint(Frame(), point, FrGetParent(Frame())); }
    uint32_t Find(Vec2 point) const;

    uint32_t m_lit = GM_START_ENTRIES;
};

// From below. A line only stands between entries.
void Menu::Create()
{
    FrIgnoreMouse(Frame());
    uint32_t lines = 0, group = 0;
    for (uint32_t entry = GM_START_ENTRIES; entry-- > 0;)
    {
        if (!GmStartMenuIsVisible(entry))
            continue;
        if (const uint32_t below = std::exchange(group, GmStartMenuGetGroup(entry)); below && below != group)
            FrIgnoreMouse(
                FrCreate(Frame(), {.id = LINE + lines++, .proc = &UiCtlSeparatorProc, .style = FR_STYLE_ARRANGED}));
        FrCreate(Frame(), {.id = entry, .proc = &ENTRY, .style = FR_STYLE_ARRANGED, .parameter = entry});
        if (GmStartMenuIsAvailable(entry))     // else the view tells why the key does nothing
            FrKeyBind(Frame(), GmStartMenuGetKey(entry).action, FR_KEY_ANY);
    }
}

uint32_t Menu::Find(Vec2 point) const
{
    for (uint32_t entry = 0; entry < GM_START_ENTRIES; ++entry)
    {
        const FrArea size = FrGetSize(Child(entry));
        const Vec2 place = FrMapPoint(Frame(), point, Child(entry));
        if (FrIsValid(Child(entry)) && place.x >= 0 && place.y >= 0 && place.x < size.width && place.y < size.height)
            return entry;
    }
    return GM_START_ENTRIES;
}

constexpr FrRow<Menu> MENU_ROWS[] = {
    FrOn<FrCreateMsg, &Menu::Create>,
    FrOn<FrMarginsMsg, &Menu::GetMargins>,
    FrOn<FrPaintMsg, &Menu::Paint>,
    FrOn<FrLayoutMsg, &Menu::Arrange>,
    FrOn<FrMeasureMsg, &Menu::Measure>,
    FrOn<FrKeyDownMsg, &Menu::KeyDown>,
    FrOn<FrNotifyMsg, &Menu::Hear>,
    // from the bar
    FrOn<GmStartMenuReleaseMsg, &Menu::Release>,
    FrOn<GmStartMenuPointMsg, &Menu::Point>,
};

// --- The bar ---

constexpr uint32_t MENU = 0;     // its child

class Bar : public CtlInstance
{
public:
    void Create()
    {
        CtlBtnSetText(Frame(), TEXT_MENU);
        FrSetMouseMask(Frame(), FR_MOUSE_DROP);
    }
    FrFlow GetMargins(FrMarginsMsg& in) { return in.Answer({}); }
    FrFlow Measure(FrMeasureMsg& in)
    {
        in.needed = {84, 21};
        return FrFlow::STOP;
    }
    FrFlow Paint(FrPaintMsg& in);
    FrFlow DrawText(CtlDrawTextMsg& in);
    void Turn() { FrInvalidate(Frame()); }

    // --- A press opens it. It may go on to an entry and choose that with its release. ---

    void Press(const FrPressMsg& in)
    {
        if (in.button != OsMouseButton::LEFT)
            return;
        m_pull.Press(in);
        m_isPulled = false;
        if (FrIsValid(Child(MENU)))
            FrDestroy(Child(MENU));
        else
            Open();
    }
    void Move(const FrMouseMoveMsg& in)
    {
        m_isPulled = m_isPulled || m_pull.Starts(in);
        if (m_isPulled)
            FrSendMessage(Child(MENU), GmStartMenuPointMsg{ToMenu(in)});
    }
    void Release(const FrReleaseMsg& in)
    {
        m_pull.Release(in);
        if (in.button == OsMouseButton::LEFT && std::exchange(m_isPulled, false) && !in.isTakenAway)
            FrSendMessage(Child(MENU), GmStartMenuReleaseMsg{ToMenu(in)});
    }

    // --- From the menu ---

    void PlaceMenu();
    void Drop(const GmStartMenuEntryDropped& in)
    {
        const Vec2 position = FrMapPoint(Frame(), in.position, FrGetParent(Frame()));
        FrNotifyParent(Frame(), GmStartMenuDropped{in.entry, position});
        FrDestroy(Child(MENU));
    }
    void Choose(const GmStartMenuEntryChosen& in)
    {
        if (!GmStartMenuIsEnabled(in.entry))
            return;
        FrNotifyParent(Frame(), GmStartMenuChosen{in.entry});
        FrDestroy(Child(MENU));
    }
    void Uncheck() { CtlBtnSetChecked(Frame(), false); }

    // Icons of the screen end here.
    void Take(FrDragOverMsg& in)
    {
        const auto* entry = in.As<GmDragMenuEntry>();
        if (entry && entry->isShortcut)
            in.answer = GM_DRAG_TO_START_BAR;
    }

private:
    void Open();
    Vec2 ToMenu(const FrMouse& in) const { return FrMapPoint(Frame(), {in.x, in.y}, Child(MENU)); }

    GmDragSource m_pull;
    bool m_isPulled = false;
};

// The sign reaches beyond the bar, toward the middle of the screen and over its long edges.
FrFlow Bar::Paint(FrPaintMsg& in)
{
    if (in.part != 0)
        return FrFlow::GO_ON;
    const float unit = (in.rect.y1 - in.rect.y0) / 21, width = 128 * unit, above = 3 * unit;
    GmSide side = FindSide(Frame());
    const float left = side.isLeft ? in.rect.x0 : in.rect.x1 - width;
    side.isLower = true;     // the sign is as high above as below

    const uint32_t state = CtlGetState(Frame());
    const uint32_t cell = (state & (CTL_HOVERED | CTL_FOCUSED) ? 1 : 0) + (state & (CTL_PRESSED | CTL_CHECKED) ? 2 : 0);
    const auto& [cellWidth, cellHeight] = ART_START_BUTTON.cell;
    in.model = FrContentAddTexture(Frame(), ART_START_BUTTON,
                                   side.Mirror({left, in.rect.y0 - above, left + width, in.rect.y1 + above}),
                                   {0, cell * cellHeight, cellWidth, (cell + 1) * cellHeight}, in.layer);
    return FrFlow::STOP;
}

FrFlow Bar::DrawText(CtlDrawTextMsg& in)
{
    constexpr float OUTER = 9, MOST_INNER = 22;
    const FrArea bar = FrGetSize(Frame());
    in.rect = {0, 0, bar.width, bar.height};
    const float inner = std::min(bar.width - OUTER - FrTextMeasure(Frame(), in).width, MOST_INNER);
    const bool isLeft = FindSide(Frame()).isLeft;
    in.rect.x0 = isLeft ? inner : OUTER;
    in.rect.x1 -= isLeft ? OUTER : inner;
    in.color = CTL_COLOR_TEXT;
    in.drawn = FrContentAddText(Frame(), in, in.layer);
    return FrFlow::STOP;
}

void Bar::Open()
{
    FrCreate(Frame(),
             {.id = MENU, .proc = &GmStartMenuProc, .style = FR_STYLE_WINDOW | FR_STYLE_POPUP | FR_STYLE_ARRANGED});
    PlaceMenu();
}

// Anew, once its texts are there.
void Bar::PlaceMenu()
{
    constexpr float OVERLAP = 15;
    const FrameId menu = Child(MENU);
    if (!FrIsValid(menu))
        return;
    const FrArea bar = FrGetSize(Frame()), size = FrMeasure(menu);
    const GmSide side = FindSide(Frame());
    const float x = side.isLeft ? 0 : bar.width - size.width;
    const float y = side.isLower ? bar.height - OVERLAP : OVERLAP - size.height;
    FrSetPlacement(menu, {x, y, x + size.width, y + size.height});
}

constexpr FrRow<Bar> ROWS[] = {
    FrOn<FrCreateMsg, &Bar::Create>,
    FrOn<FrMarginsMsg, &Bar::GetMargins>,
    FrOn<FrMeasureMsg, &Bar::Measure>,
    FrOn<FrLayoutMsg, &Bar::PlaceMenu>,
    FrOn<FrPaintMsg, &Bar::Paint>,
    FrOn<CtlDrawTextMsg, &Bar::DrawText>,
    FrOn<FrPlacedMsg, &Bar::Turn>,
    // the mouse
    FrAfter<FrPressMsg, &Bar::Press>,
    FrOn<FrMouseMoveMsg, &Bar::Move>,
    FrAfter<FrReleaseMsg, &Bar::Release>,
    FrOn<FrDragOverMsg, &Bar::Take>,
    // from the menu
    FrFrom<MENU, GmStartMenuEntryDropped, &Bar::Drop>,
    FrFrom<MENU, GmStartMenuEntryChosen, &Bar::Choose>,
    FrFrom<MENU, FrDestroyedNote, &Bar::Uncheck>,
};
}

constinit const FrClass GmStartMenuBarProc = {
    .rows = ROWS, .base = &UiCtlBtnProc, .style = CTL_BTN_ART | CTL_BTN_CHECK | CTL_BTN_ON_PRESS};
constinit const FrClass GmStartMenuProc = {.rows = MENU_ROWS};
