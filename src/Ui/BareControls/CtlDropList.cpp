#include "Ui/BareControls/CtlDropList.h"

#include "Base/rtl/Polygon.h"
#include "Base/rtl/Str.h"
#include "Platform/Evt/EvtOs.h"
#include "Ui/BareControls/CtlDef.h"
#include "Ui/BareControls/CtlLabel.h"
#include "Ui/BareControls/CtlList.h"
#include "Ui/BareControls/CtlPaint.h"
#include "Ui/BareControls/CtlPopup.h"

namespace
{
constexpr int32_t NONE = -1;
constexpr uint32_t POPUP = 0;     // the child

// Letters, digits and blanks; the key codes of the first two are the characters themselves.
bool IsTyped(uint32_t key)
{
    return key == KEY_SPACE || (key >= KEY_0 && key <= '9') || (key >= KEY_A && key <= 'Z');
}

// --- The open list ---

class PlainPopup : public CtlInstance
{
public:
    FrFlow Paint(FrPaintMsg& in)
    {
        constexpr uint32_t BLACK = 0xFF000000;
        if (in.part != 0)
            return FrFlow::GO_ON;
        CtlPaintColor(Frame(), in, BLACK);
        return FrFlow::STOP;
    }
};
constexpr FrRow<PlainPopup> POPUP_ROWS[] = {
    FrOn<FrPaintMsg, &PlainPopup::Paint>,
};
constinit const FrClass PLAIN_POPUP = {.rows = POPUP_ROWS, .base = &CtlListProc};

int32_t FindRow(FrameId popup, Vec2 point)
{
    return FrSendMessage(popup, CtlListHitMsg{point, NONE, NONE}).row;
}

void LightRow(FrameId popup, Vec2 point)
{
    if (const int32_t row = FindRow(popup, point); row != NONE)
        FrSendMessage(popup, CtlListSelectMsg{row});
}

// Lights the row under the mouse.
class Follower : public CtlInstance
{
public:
    void Move(const FrMouseMoveMsg& in)
    {
        if (m_mouse.HasMoved(Frame(), in) && in.held == 0)
            LightRow(Frame(), {in.x, in.y});
    }

private:
    CtlMouseTrail m_mouse;
};
constexpr FrRow<Follower> FOLLOWER_ROWS[] = {
    FrOn<FrMouseMoveMsg, &Follower::Move>,
};
constinit const FrClass FOLLOWER = {.rows = FOLLOWER_ROWS};

// --- The control ---

class DropList : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in)
    {
        for (const CodedText text : in.Get<CtlDropListEntries>().texts)
            AddEntry(text, 0, false);
        m_chosen = m_entries.IsEmpty() ? NONE : 0;
    }

    // --- Looks ---

    FrFlow GetMargins(FrMarginsMsg& in) { return in.Answer({0, 0, 16, 0}); }
    FrFlow Paint(FrPaintMsg& in);
    void Build(const FrBuildMsg& in);
    void DrawText(CtlDrawTextMsg& in) { CtlPaintText(Frame(), in); }
    void Layout(const FrLayoutMsg& in)
    {
        if (!IsOpen())
            return;
        const CtlDropListLook look = GetLook();
        CtlPlacePopup(Frame(), m_popup, in.outer, {look.inset, look.extraWidth, look.gapBelow, look.gapAbove},
                      m_mostHeight);
    }
    void Measure(FrMeasureMsg& in);
    void Refresh()
    {
        FrInvalidate(Frame());
        FrUpdateRect(Frame());
    }
    void GetState(CtlStateMsg& in)
    {
        if (IsOpen())
            in.state |= CTL_OPEN;
    }

    // --- Texts ---

    void Decode(const FrTextMsg& in);
    void ChangeFontTable();

    // --- Input ---

    FrFlow KeyDown(const FrKeyDownMsg& in);
    void ForgetTyped() { m_typed.Clear(); }
    void Focus(const FrFocusMsg& in)
    {
        if (!in.hasFocus)
            Close();
        FrInvalidate(Frame());
    }
    void Press(const FrPressMsg& in)
    {
        if (in.button != OsMouseButton::LEFT)
            return;
        if (IsOpen())
            Close();
        else
            OpenByUser();
    }
    void Move(const FrMouseMoveMsg& in)
    {
        if (in.held >> static_cast<uint32_t>(OsMouseButton::LEFT) & 1)
            LightRow(m_popup, ToPopup(in));
    }
    void Release(const FrReleaseMsg& in)
    {
        // Who lets go where he pressed has only opened the list, even if a row lies there.
        const FrArea size = FrGetSize(Frame());
        const bool isDrag = !RectContainsPoint({0, 0, size.width, size.height}, {in.x, in.y});
        if (in.button == OsMouseButton::LEFT && IsOpen() && isDrag && !in.isTakenAway)
            Take(FindRow(m_popup, ToPopup(in)));
    }
    void Show(const FrShowMsg& in)
    {
        if (!in.isShown)
            Close();
    }

    // --- From the open list ---

    void Activate(const CtlListActivated& in) { Take(in.row); }
    void ActivateOther(const CtlListActivatedOther& in) { Take(in.row); }
    void PopupCreated()
    {
        FrInvalidate(Frame());
        FrInvalidateRect(Frame());
    }
    void PopupDestroyed()
    {
        m_popup = {};
        FrKeyUnbindAny(Frame());
        BindKeys(FrKeyUnbind);
        FrNotifyParent(Frame(), CtlDropListClosed{});
        PopupCreated();
    }

    // --- From its owner ---

    void Add(const CtlDropListAddMsg& in)
    {
        if (!ED_CHECK(in.text != nullptr))
            return;
        AddEntry(in.text, in.value, in.isDisabled);
        Sort();
        Refresh();
        FillPopup();
    }
    void Clear()
    {
        Close();
        m_entries.Clear();
        m_chosen = NONE;
        Refresh();
    }
    void Close() { FrDestroy(m_popup); }
    void OpenFor();
    void GetChosen(CtlDropListGetChosenMsg& in) { in.index = m_chosen; }
    void GetCount(CtlDropListGetCountMsg& in) { in.count = static_cast<uint32_t>(m_entries.Count()); }
    void GetEntry(CtlDropListGetEntryMsg& in)
    {
        if (ED_CHECK(IsEntry(in.index)))
            in.entry = m_entries[in.index].Describe();
    }
    void SetHeight(const CtlDropListHeightMsg& in)
    {
        m_mostHeight = in.height;
        FrInvalidateRect(Frame());
    }
    void ChooseFor(const CtlDropListChooseMsg& in)
    {
        if (const int32_t index = OrLast(in.index); ED_CHECK(IsEntry(index)))
            SetChosen(index);
    }
    void SetOrder(const CtlDropListOrderMsg& in)
    {
        if (std::exchange(m_isBehind, in.proc) != in.proc)
            OnTexts();
    }
    void SetValue(const CtlDropListValueMsg& in)
    {
        if (const int32_t index = OrLast(in.index); ED_CHECK(IsEntry(index)))
            m_entries[index].value = in.value;
    }

private:
    struct Entry
    {
        CtlLabel label;     // its cookie tells it from all others
        uint32_t value = 0;
        bool isDisabled = false;

        CtlDropListEntry Describe() const { return {label.Shown().data(), value}; }
    };

    bool IsEntry(int32_t index) const { return static_cast<uint32_t>(index) < m_entries.Count(); }
    int32_t OrLast(int32_t index) const { return index == NONE ? static_cast<int32_t>(m_entries.Count()) - 1 : index; }

    void AddEntry(CodedText text, uint32_t value, bool isDisabled);
    void OnTexts();
    bool Sort();

    void SetChosen(int32_t index);
    void Choose(int32_t index);
    void Step(int32_t by);
    void Take(int32_t row);
    void Type(uint32_t key);

    bool IsOpen() const { return m_popup != FrameId{}; }
    void Open();
    void OpenByUser()
    {
        Open();
        FrNotifyParent(Frame(), CtlDropListOpened{});
    }
    // While it is open these choose and close, wherever the focus is: in play, letters are the game's keys else.
    void BindKeys(void (*act)(FrameId frame, uint32_t key, uint32_t flags)) const
    {
        for (const uint32_t key : {KEY_DOWN, KEY_UP, KEY_ENTER, KEY_PAD_ENTER, KEY_ESCAPE})
            act(Frame(), key, FR_KEY_PRIORITY);
        for (uint32_t key = 0; key < KEY_CODES; ++key)
            if (IsTyped(key))
                for (const uint32_t held : {0u, uint32_t{FR_KEY_SHIFT}})
                    act(Frame(), key, FR_KEY_PRIORITY | held);
    }
    void FillPopup();
    Vec2 ToPopup(const FrMouse& mouse) const { return FrMapPoint(Frame(), {mouse.x, mouse.y}, m_popup); }
    CtlDropListLook GetLook() const { return FrSendMessage(Frame(), CtlDropListLookMsg{}); }

    static constexpr uint32_t TYPED_TIMER = 0;

    Array<Entry> m_entries;
    int32_t m_chosen = NONE;
    uint32_t m_lastCookie = 0;
    bool m_isAsking = false;                      // for texts, which may come at once
    CtlDropListSortProc m_isBehind = nullptr;     // the first one must stand behind the second one
    FrameId m_popup{};
    float m_mostHeight = 2000;
    TextBuffer m_typed;     // by which an entry is looked for
};

// --- Looks ---

FrFlow DropList::Paint(FrPaintMsg& in)
{
    if (in.part != 0)
        return FrFlow::GO_ON;
    const Rect rect = in.rect;
    const float side = rect.x1 - (rect.y1 - rect.y0);     // of the square at the right
    in.rect.x0 = side;
    CtlPaintColor(Frame(), in, IsOpen() ? 0xFF8080FF : 0xFF404040);
    in.rect = {rect.x0, rect.y0, side, rect.y1};
    CtlPaintColor(Frame(), in, 0xFF202020);
    in.rect = rect;
    return FrFlow::STOP;
}

void DropList::Build(const FrBuildMsg& in)
{
    if (in.Has(FR_LAYER_TEXT) && IsEntry(m_chosen) && !m_entries[m_chosen].label.Shown().empty())
        FrSendMessage(Frame(), CtlDrawTextMsg{{.text = m_entries[m_chosen].label.Shown(), .rect = in.rect},
                                              CtlGetState(Frame())});
}

void DropList::Measure(FrMeasureMsg& in)
{
    const float line = FrGetFontHeight(Frame());
    in.needed = {line, line};
    for (const Entry& entry : m_entries)
        in.needed.width =
            std::max(in.needed.width,
                     FrTextMeasure(Frame(), {.text = entry.label.Shown(), .rect = {0, 0, in.width, in.height}}).width);
}

// --- Texts ---

void DropList::AddEntry(CodedText text, uint32_t value, bool isDisabled)
{
    Entry& entry = m_entries.Add();
    entry.value = value;
    entry.isDisabled = isDisabled;
    m_isAsking = true;
    entry.label.SetCoded(Frame(), text, ++m_lastCookie);
    m_isAsking = false;
}

void DropList::Decode(const FrTextMsg& in)
{
    for (Entry& entry : m_entries)
        if (entry.label.OnDecoded(in))
        {
            if (!m_isAsking)
                OnTexts();
            return;
        }
}

void DropList::ChangeFontTable()
{
    m_isAsking = true;
    for (Entry& entry : m_entries)
        entry.label.OnFontTable(Frame(), ++m_lastCookie);
    m_isAsking = false;
    OnTexts();
}

// Some of them are there now, or will be.
void DropList::OnTexts()
{
    if (Sort())
        FillPopup();
    Refresh();
}

// Entries whose texts are still to come stand last. False when all have kept their places.
bool DropList::Sort()
{
    const auto isBefore = [&](const Entry& a, const Entry& b)
    {
        const bool hasTexts = !a.label.Shown().empty() && !b.label.Shown().empty();
        return hasTexts ? m_isBehind(b.Describe(), a.Describe()) : a.label.Shown().size() > b.label.Shown().size();
    };
    if (!m_isBehind || std::ranges::is_sorted(m_entries, isBefore))
        return false;
    const uint32_t chosen = IsEntry(m_chosen) ? m_entries[m_chosen].label.Cookie() : 0;
    std::stable_sort(m_entries.begin(), m_entries.end(), isBefore);
    for (size_t i = 0; i < m_entries.Count(); ++i)
        if (m_entries[i].label.Cookie() == chosen)
            m_chosen = static_cast<int32_t>(i);
    return true;
}

// --- The choice ---

void DropList::SetChosen(int32_t index)
{
    m_chosen = index;
    FrInvalidate(Frame());
    FrSendMessage(m_popup, CtlListSelectMsg{index});
}

void DropList::Choose(int32_t index)
{
    if (index == m_chosen)
        return;
    SetChosen(index);
    FrNotifyParent(Frame(), CtlChanged{index});
}

// To the next entry in that direction which can be chosen, if there is one.
void DropList::Step(int32_t by)
{
    int32_t index = m_chosen == NONE && by < 0 ? static_cast<int32_t>(m_entries.Count()) : m_chosen;
    do
        index += by;
    while (IsEntry(index) && m_entries[index].isDisabled);
    if (IsEntry(index))
        Choose(index);
}

// A row that the mouse has taken.
void DropList::Take(int32_t row)
{
    if (!IsEntry(row) || m_entries[row].isDisabled)
        return;
    Choose(row);
    Close();
}

FrFlow DropList::KeyDown(const FrKeyDownMsg& in)
{
    constexpr uint32_t SHIFT = 1 << KEY_SHIFT;
    const bool isOn = in.key == KEY_DOWN || in.key == KEY_RIGHT;
    if (!IsOpen())
    {
        if (!isOn)
            return FrFlow::GO_ON;
        OpenByUser();
        return FrFlow::STOP;
    }

    if (in.key == KEY_ESCAPE || in.key == KEY_ENTER || in.key == KEY_PAD_ENTER)
        Close();
    else if (isOn)
        Step(1);
    else if (in.key == KEY_UP || in.key == KEY_LEFT)
        Step(-1);
    else if (const uint32_t key = EvtFindLetter(in.key); IsTyped(key) && (in.modifiers & ~SHIFT) == 0)
        Type(key);
    else
        return FrFlow::GO_ON;
    return FrFlow::STOP;
}

// Looks for the first entry that begins like what was typed within a second after each other.
void DropList::Type(uint32_t key)
{
    constexpr size_t MOST = 32;
    constexpr float SECONDS = 1;
    if (m_typed.Count() < MOST)
        m_typed.Add(key == KEY_SPACE ? u' ' : static_cast<char16_t>(key));
    const auto isWanted = [&](const Entry& entry)
    {
        const std::u16string_view text = entry.label.Shown();
        return !entry.isDisabled && text.size() >= m_typed.Count() &&
               StrCompareIW(text.data(), m_typed.Data(), m_typed.Count()) == 0;
    };
    if (const auto found = std::ranges::find_if(m_entries, isWanted); found != m_entries.end())
        Choose(static_cast<int32_t>(found - m_entries.begin()));
    FrTimerKill(Frame(), TYPED_TIMER);
    FrTimerSet(Frame(), TYPED_TIMER, SECONDS);
}

// --- The open list ---

void DropList::OpenFor()
{
    if (IsOpen())
        return;
    Open();
    if (!FrTestStyle(Frame(), FR_STYLE_TAB_STOP))
        return;
    FrKeyBindAny(Frame(), FR_KEY_PRIORITY);
    FrSetKeyFocus(Frame());
}

void DropList::Open()
{
    constexpr uint32_t STYLE = FR_STYLE_POPUP | FR_STYLE_WINDOW | FR_STYLE_LAYS_OUT;
    const FrClass* skin = GetLook().popup;
    m_popup = FrCreate(Frame(), {.id = POPUP, .proc = skin ? skin : &PLAIN_POPUP, .style = STYLE});
    FrHandlerPush(m_popup, &FOLLOWER);
    FillPopup();
    BindKeys(FrKeyBind);
}

void DropList::FillPopup()
{
    if (!IsOpen())
        return;
    const bool isSingleLine = FrTestStyle(Frame(), CTL_DROP_LIST_SINGLE_LINES);
    FrSendMessage(m_popup, CtlListClearMsg{});
    for (const Entry& entry : m_entries)
    {
        const CtlListCellDesc cell = {.fields = CTL_LIST_STYLE | CTL_LIST_TEXT,
                                      .style = (isSingleLine ? uint32_t{CTL_LIST_CELL_SINGLE_LINE} : 0) |
                                               (entry.isDisabled ? uint32_t{CTL_LIST_CELL_DISABLED} : 0),
                                      .text = CodedText(entry.label.Stored())};
        FrSendMessage(m_popup, CtlListInsertMsg{{&cell, 1}});
    }
    FrSendMessage(m_popup, CtlListSelectMsg{m_chosen});
}

constexpr FrRow<DropList> ROWS[] = {
    FrOn<FrCreateMsg, &DropList::Create>,
    FrOn<FrMarginsMsg, &DropList::GetMargins>,
    FrOn<FrPaintMsg, &DropList::Paint>,
    FrOn<FrBuildMsg, &DropList::Build>,
    FrOn<FrLayoutMsg, &DropList::Layout>,
    FrOn<FrMeasureMsg, &DropList::Measure>,
    FrOn<FrFontMsg, &DropList::Refresh>,
    FrOn<FrTextMsg, &DropList::Decode>,
    FrHear<FrFontTableMsg, &DropList::ChangeFontTable>,
    FrOn<FrKeyDownMsg, &DropList::KeyDown>,
    FrOn<FrTimerMsg, &DropList::ForgetTyped>,
    FrOn<FrFocusMsg, &DropList::Focus>,
    FrOn<FrPressMsg, &DropList::Press>,
    FrOn<FrMouseMoveMsg, &DropList::Move>,
    FrOn<FrReleaseMsg, &DropList::Release>,
    FrOn<FrShowMsg, &DropList::Show>,
    // from the open list
    FrFrom<POPUP, FrCreatedNote, &DropList::PopupCreated>,
    FrFrom<POPUP, FrDestroyedNote, &DropList::PopupDestroyed>,
    FrFrom<POPUP, CtlListActivated, &DropList::Activate>,
    FrFrom<POPUP, CtlListActivatedOther, &DropList::ActivateOther>,
    // from its owner
    FrOn<CtlDropListAddMsg, &DropList::Add>,
    FrOn<CtlDropListClearMsg, &DropList::Clear>,
    FrOn<CtlDropListCloseMsg, &DropList::Close>,
    FrOn<CtlStateMsg, &DropList::GetState>,
    FrOn<CtlDropListGetChosenMsg, &DropList::GetChosen>,
    FrOn<CtlDropListGetCountMsg, &DropList::GetCount>,
    FrOn<CtlDropListGetEntryMsg, &DropList::GetEntry>,
    FrOn<CtlDropListOpenMsg, &DropList::OpenFor>,
    FrOn<CtlDropListHeightMsg, &DropList::SetHeight>,
    FrOn<CtlDropListChooseMsg, &DropList::ChooseFor>,
    FrOn<CtlDropListOrderMsg, &DropList::SetOrder>,
    FrOn<CtlDropListValueMsg, &DropList::SetValue>,
    // from itself, when no skin answers
    FrOn<CtlDrawTextMsg, &DropList::DrawText>,
};
}

constinit const FrClass CtlDropListProc = {.rows = ROWS, .base = &CtlDefControlProc};

void CtlDropListAddItem(FrameId list, CodedText text, uint32_t value)
{
    FrSendMessage(list, CtlDropListAddMsg{text, value, false});
}

void CtlDropListAddItemB(FrameId list, CodedText text, uint32_t value)
{
    FrSendMessage(list, CtlDropListAddMsg{text, value, true});
}

void CtlDropListChoose(FrameId list, int32_t index)
{
    FrSendMessage(list, CtlDropListChooseMsg{index});
}

int32_t CtlDropListGetChosen(FrameId list)
{
    return FrSendMessage(list, CtlDropListGetChosenMsg{}).index;
}

uint32_t CtlDropListGetCount(FrameId list)
{
    return FrSendMessage(list, CtlDropListGetCountMsg{}).count;
}

uint32_t CtlDropListGetValue(FrameId list, int32_t index)
{
    return FrSendMessage(list, CtlDropListGetEntryMsg{index}).entry.value;
}

uint32_t CtlDropListGetChosenValue(FrameId list, uint32_t none)
{
    const int32_t chosen = CtlDropListGetChosen(list);
    return chosen == NONE ? none : CtlDropListGetValue(list, chosen);
}

bool CtlDropListChooseValue(FrameId list, uint32_t value)
{
    const auto count = static_cast<int32_t>(CtlDropListGetCount(list));
    int32_t index = 0;
    while (index < count && CtlDropListGetValue(list, index) != value)
        ++index;
    if (index == count)
        return false;
    CtlDropListChoose(list, index);
    return true;
}

bool CtlDropListHolds(FrameId list, std::span<const uint32_t> values)
{
    bool holds = CtlDropListGetCount(list) == values.size();
    for (size_t i = 0; holds && i < values.size(); ++i)
        holds = CtlDropListGetValue(list, static_cast<int32_t>(i)) == values[i];
    return holds;
}

bool CtlDropListIsOpen(FrameId list)
{
    return FrSendMessage(list, CtlStateMsg{}).state & CTL_OPEN;
}
