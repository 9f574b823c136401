#include "Ui/BareControls/CtlFrameList.h"

namespace
{
// From there on until one of the items is shown, if it must be.
FrameId Find(FrameId list, FrRelative where, FrameId from, bool isShown)
{
    const FrRelative further = where == FrRelative::FIRST  ? FrRelative::NEXT
                               : where == FrRelative::LAST ? FrRelative::PREVIOUS
                                                           : where;
    FrameId item = FrGetRelative(list, where, from);
    while (isShown && item != FrameId{} && !FrIsShown(item))
        item = FrGetRelative(list, further, item);
    return item;
}

class FrameList : public CtlInstance
{
public:
    void Hear(const FrNotifyMsg& in)
    {
        if (in.type->code >= CTL_FIRST_NOTE)
            FrNotifyParent(Frame(), CtlFrameListNote{in});
    }

    // --- Places ---

    void Layout(FrLayoutMsg& in) { Arrange(m_layout ? m_layout : Stack, in); }
    void Measure(FrMeasureMsg& in)
    {
        if (m_measure)
            return Arrange(m_measure, in);
        Arrange(Stack, in);
        if (!FrTestStyle(Frame(), CTL_FRAME_LIST_NARROW))
            in.needed.width = in.width;
    }
    void SetLayout(const CtlFrameListLayoutMsg& in)
    {
        if (std::exchange(m_layout, in.proc) != in.proc)
            FrInvalidateRect(Frame());
    }
    void SetMeasure(const CtlFrameListMeasureMsg& in)
    {
        if (std::exchange(m_measure, in.proc) != in.proc)
            FrUpdateRect(Frame());
    }

    // --- Items ---

    void Clear() { FrDestroyChildren(Frame()); }
    void Add(CtlFrameListAddMsg& in)
    {
        in.item = FrCreate(Frame(), {in.id, in.proc, in.style | FR_STYLE_ARRANGED, in.parameter});
        if (m_isBehind)
            PlaceNew(in.item);
    }
    void Remove(const CtlFrameListRemoveMsg& in) { FrDestroy(Get(in.id)); }
    void Show(const CtlFrameListShowMsg& in)
    {
        const FrameId item = Get(in.id);
        const bool wasShown = FrIsShown(item);
        FrShow(item, in.isShown);
        if (FrIsShown(item) == wasShown || FrTestStyle(Frame(), CTL_FRAME_LIST_HIDDEN_TOO))
            return;
        FrUpdateRect(Frame());
        FrInvalidateRect(Frame());
    }

    void FindAny(CtlFrameListFindMsg& in) { FindPlace(in, false); }
    void FindShown(CtlFrameListFindShownMsg& in) { FindPlace(in, true); }
    void GetItem(CtlFrameListGetItemMsg& in) { in.item = Child(in.id); }
    void GetRect(CtlFrameListGetRectMsg& in)
    {
        const FrMetrics item = FrGetMetrics(Get(in.id));
        in.rect = RectFromPosSize(item.position, {item.size.width, item.size.height});
    }
    void IsEmpty(CtlFrameListIsEmptyMsg& in) { in.isEmpty = FrGetRelative(Frame(), FrRelative::FIRST) == FrameId{}; }
    void IsShown(CtlFrameListIsShownMsg& in) { in.isShown = FrIsShown(Get(in.id)); }

    // --- Their order ---

    void Move(const CtlFrameListMoveMsg& in)
    {
        const FrameId other = in.other ? Get(*in.other) : FrameId{};
        if (in.other && other == FrameId{})
            return;
        FrMoveInSiblings(Get(in.id), in.place, other);
        FrInvalidateRect(Frame());
    }
    void SetOrder(const CtlFrameListOrderMsg& in)
    {
        if (std::exchange(m_isBehind, in.proc) != in.proc)
            Sort();
    }
    void Sort();
    void SortItem(const CtlFrameListSortItemMsg& in)
    {
        if (const FrameId item = Get(in.id); item != FrameId{} && ED_CHECK(m_isBehind))
            SortAgain(item);
    }

private:
    FrameId Get(uint32_t id) const
    {
        const FrameId item = Child(id);
        ED_CHECK(item != FrameId{});
        return item;
    }
    void FindPlace(CtlFrameListPlace& in, bool isShown) const
    {
        const bool needsStart = in.where == FrRelative::NEXT || in.where == FrRelative::PREVIOUS;
        if (!ED_CHECK(needsStart || in.where == FrRelative::FIRST || in.where == FrRelative::LAST))
            return;
        in.item = Find(Frame(), in.where, needsStart ? Child(in.from) : FrameId{}, isShown);
        in.id = FrGetChildId(in.item);
    }

    void Arrange(CtlFrameListArrangeProc proc, FrRoom& room) const;
    static void Stack(std::span<const FrameId> items, FrRoom& room);

    void PlaceNew(FrameId item);
    void SortAgain(FrameId item);

    CtlFrameListArrangeProc m_layout = nullptr, m_measure = nullptr;
    CtlFrameListSortProc m_isBehind = nullptr;     // the first one must stand behind the second one
};

void FrameList::Arrange(CtlFrameListArrangeProc proc, FrRoom& room) const
{
    const bool isShown = !FrTestStyle(Frame(), CTL_FRAME_LIST_HIDDEN_TOO);
    Array<FrameId> items;
    for (FrameId item = Find(Frame(), FrRelative::FIRST, {}, isShown); item != FrameId{};
         item = Find(Frame(), FrRelative::NEXT, item, isShown))
        items.Append(item);
    proc(items, room);
}

// The first one above.
void FrameList::Stack(std::span<const FrameId> items, FrRoom& room)
{
    float y = room.height;
    for (const FrameId item : items)
    {
        const FrArea size = FrMeasure(item, {room.width, 0});
        room.needed = {std::max(room.needed.width, size.width), room.needed.height + size.height};
        y -= size.height;
        if (!room.isMeasured)
            FrSetPlacement(item, {0, y, room.width, y + size.height});
    }
}

void FrameList::PlaceNew(FrameId item)
{
    const FrameId first = FrGetRelative(Frame(), FrRelative::FIRST);
    if (first == item || m_isBehind(item, first))
        return SortAgain(item);
    FrMoveInSiblings(item, FrPlace::BEFORE, first);
    FrInvalidateRect(Frame());
}

void FrameList::SortAgain(FrameId item)
{
    const auto pass = [&](FrRelative towards, FrPlace place, auto&& mustPass)
    {
        FrameId passed{};
        for (FrameId other = FrGetRelative(Frame(), towards, item); other != FrameId{} && mustPass(other);
             other = FrGetRelative(Frame(), towards, other))
            passed = other;
        if (passed == FrameId{})
            return false;
        FrMoveInSiblings(item, place, passed);
        FrInvalidateRect(Frame());
        return true;
    };
    if (!pass(FrRelative::NEXT, FrPlace::AFTER, [&](FrameId other) { return m_isBehind(item, other); }))
        pass(FrRelative::PREVIOUS, FrPlace::BEFORE, [&](FrameId other) { return m_isBehind(other, item); });
}

void FrameList::Sort()
{
    if (!m_isBehind)
        return;
    Array<FrameId> items;
    for (const FrameId item : FrGetChildren(Frame()))
        items.Append(item);
    std::stable_sort(items.begin(), items.end(), [&](FrameId a, FrameId b) { return m_isBehind(b, a); });

    bool hasMoved = false;
    FrameId before{};
    for (const FrameId item : items)
    {
        const FrRelative where = before == FrameId{} ? FrRelative::FIRST : FrRelative::NEXT;
        if (FrGetRelative(Frame(), where, before) != item)
        {
            FrMoveInSiblings(item, FrPlace::AFTER, before);
            hasMoved = true;
        }
        before = item;
    }
    if (hasMoved)
        FrInvalidateRect(Frame());
}

constexpr FrRow<FrameList> ROWS[] = {
    FrOn<FrNotifyMsg, &FrameList::Hear>,
    FrOn<FrLayoutMsg, &FrameList::Layout>,
    FrOn<FrMeasureMsg, &FrameList::Measure>,
    // from its owner
    FrOn<CtlFrameListClearMsg, &FrameList::Clear>,
    FrOn<CtlFrameListAddMsg, &FrameList::Add>,
    FrOn<CtlFrameListRemoveMsg, &FrameList::Remove>,
    FrOn<CtlFrameListFindMsg, &FrameList::FindAny>,
    FrOn<CtlFrameListFindShownMsg, &FrameList::FindShown>,
    FrOn<CtlFrameListGetItemMsg, &FrameList::GetItem>,
    FrOn<CtlFrameListGetRectMsg, &FrameList::GetRect>,
    FrOn<CtlFrameListIsEmptyMsg, &FrameList::IsEmpty>,
    FrOn<CtlFrameListIsShownMsg, &FrameList::IsShown>,
    FrOn<CtlFrameListMoveMsg, &FrameList::Move>,
    FrOn<CtlFrameListSortMsg, &FrameList::Sort>,
    FrOn<CtlFrameListSortItemMsg, &FrameList::SortItem>,
    FrOn<CtlFrameListLayoutMsg, &FrameList::SetLayout>,
    FrOn<CtlFrameListMeasureMsg, &FrameList::SetMeasure>,
    FrOn<CtlFrameListOrderMsg, &FrameList::SetOrder>,
    FrOn<CtlFrameListShowMsg, &FrameList::Show>,
};

// --- The one that keeps an item selected ---

class SelectLayer : public CtlInstance
{
public:
    FrFlow Hear(const FrNotifyMsg& in)
    {
        if (in.As<CtlItemWanted>())
        {
            Select(in.frame);
            return FrFlow::STOP;
        }
        if (in.As<CtlItemBarred>())
        {
            // A list that is disabled with all its items keeps its choice.
            if (in.frame == m_item && FrIsEnabled(Frame()))
                SelectAnother();
            return FrFlow::STOP;
        }
        if (in.As<FrDestroyedNote>() && in.frame == m_item)
            Forget();
        return FrFlow::GO_ON;
    }

    void Clear() { Deselect(); }
    void Added(const CtlFrameListAddMsg& in)
    {
        const bool isOnly = in.item != FrameId{} && FrGetRelative(Frame(), FrRelative::FIRST) == in.item &&
                            FrGetRelative(Frame(), FrRelative::LAST) == in.item;
        if (isOnly && FrIsShown(in.item) && FrTestStyle(Frame(), CTL_FRAME_LIST_FIRST))
            Select(in.item);
    }
    void Remove(const CtlFrameListRemoveMsg& in)
    {
        if (IsSelected(in.id))
            SelectAnother();
    }
    void Show(const CtlFrameListShowMsg& in)
    {
        if (!in.isShown && IsSelected(in.id))
            SelectAnother();
    }
    void GetSelection(CtlFrameListGetSelectionMsg& in)
    {
        in.isSelected = m_item != FrameId{};
        in.id = FrGetChildId(m_item);
    }
    void SelectFor(const CtlFrameListSelectMsg& in) { Select(Child(in.id)); }

private:
    bool IsSelected(uint32_t id) const { return m_item != FrameId{} && Child(id) == m_item; }

    // False when the item refuses.
    bool Select(FrameId item);
    void Deselect();

    // It ends, and so takes no messages any more. Others must not be selected in its place: they may be ending, too.
    void Forget()
    {
        const uint32_t id = FrGetChildId(std::exchange(m_item, {}));
        if (!FrIsDestroying(Frame()))
            FrNotifyParent(Frame(), CtlFrameListDeselected{id});
    }

    // The selected one is about to go.
    void SelectAnother();

    FrameId m_item{};     // the selected one
};

bool SelectLayer::Select(FrameId item)
{
    if (item == m_item)
        return true;
    if (!ED_CHECK(FrIsShown(item)))
        return false;
    Deselect();
    if (m_item != FrameId{})
        return true;     // whoever heard that has selected another one
    m_item = item;
    if (FrSendMessage(item, CtlSelectMsg{}).isRefused)
    {
        m_item = {};
        return false;
    }
    if (m_item == item)
        FrNotifyParent(Frame(), CtlFrameListSelected{FrGetChildId(item)});
    return true;
}

void SelectLayer::Deselect()
{
    const FrameId item = std::exchange(m_item, {});
    if (item == FrameId{})
        return;
    const uint32_t id = FrGetChildId(item);
    FrSendMessage(item, CtlDeselectMsg{});
    FrNotifyParent(Frame(), CtlFrameListDeselected{id});
}

void SelectLayer::SelectAnother()
{
    const FrameId item = m_item;
    if (FrTestStyle(Frame(), CTL_FRAME_LIST_STAYS))
        for (const FrRelative towards : {FrRelative::NEXT, FrRelative::PREVIOUS})
            for (FrameId other = Find(Frame(), towards, item, true); other != FrameId{};
                 other = Find(Frame(), towards, other, true))
                if (Select(other))
                    return;
    Deselect();
}

constexpr FrRow<SelectLayer> SELECT_ROWS[] = {
    FrOn<FrNotifyMsg, &SelectLayer::Hear>,
    FrOn<CtlFrameListClearMsg, &SelectLayer::Clear>,
    FrAfter<CtlFrameListAddMsg, &SelectLayer::Added>,
    FrOn<CtlFrameListRemoveMsg, &SelectLayer::Remove>,
    FrOn<CtlFrameListShowMsg, &SelectLayer::Show>,
    FrOn<CtlFrameListDeselectMsg, &SelectLayer::Clear>,
    FrOn<CtlFrameListGetSelectionMsg, &SelectLayer::GetSelection>,
    FrOn<CtlFrameListSelectMsg, &SelectLayer::SelectFor>,
};
}

constinit const FrClass CtlFrameListProc = {.rows = ROWS};
constinit const FrClass CtlFrameListSelectProc = {.rows = SELECT_ROWS, .base = &CtlFrameListProc};

FrameId CtlFrameListAddItem(FrameId list, const FrNew& item)
{
    return FrSendMessage(list, CtlFrameListAddMsg{item}).item;
}

FrameId CtlFrameListGetItem(FrameId list, uint32_t id)
{
    return FrSendMessage(list, CtlFrameListGetItemMsg{id}).item;
}

Rect CtlFrameListGetItemRect(FrameId list, uint32_t id)
{
    return FrSendMessage(list, CtlFrameListGetRectMsg{id}).rect;
}

CtlFrameListSelection CtlFrameListGetSelection(FrameId list)
{
    return FrSendMessage(list, CtlFrameListGetSelectionMsg{});
}
