#include "Ui/Frame/FrInt.h"

namespace
{
constexpr size_t MOST_BUCKETS = 8192;

// Where several frames have the same key, these find the oldest.
Hash<FrFrame, &FrRelationPart::byChildId, &FrRelationPart::childId> s_byChildId(8, MOST_BUCKETS);
Hash<FrFrame, &FrRelationPart::byName, &FrRelationPart::nameHash> s_byName;

FrWindows s_windows;

uint32_t HashChild(const FrFrame& parent, uint32_t key)
{
    return HashByValue::Hash(uint64_t{static_cast<uint32_t>(parent.id)} << 32 | key);
}

// Behind all siblings of the same priority. Few have a higher one, so the end is near.
void InsertByPriority(FrFrame& frame)
{
    auto& siblings = frame.parent->drawnChildren;
    FrFrame* above = nullptr;
    for (FrFrame* last = siblings.Last(); last && (last == &frame || last->priority > frame.priority);
         last = siblings.Prev(*last))
        if (last != &frame)
            above = last;
    siblings.InsertBefore(above, frame);
}

// Tips stay in front of what is dragged, and that in front of everything else.
uint32_t GetRank(const FrFrame& window)
{
    if (window.parent != FrGetRoot())
        return 0;
    return window.childId == FR_TIP_WINDOW ? 2 : window.childId == FR_DRAG_IMAGE ? 1 : 0;
}

// The active one. Tips and images come and go with the mouse, and take that from nobody: it would move the key focus.
FrFrame* GetFront()
{
    FrFrame* front = s_windows.Last();
    while (front && GetRank(*front))
        front = s_windows.Prev(*front);
    return front;
}

// In front of all others of its rank.
void MoveToFront(FrFrame& window)
{
    const uint32_t rank = GetRank(window);
    FrFrame* behind = s_windows.Last();
    while (behind && (behind == &window || GetRank(*behind) > rank))
        behind = s_windows.Prev(*behind);
    if (behind == s_windows.Prev(window))
        return;
    s_windows.InsertAfter(behind, window);
    FrCacheInvalidateOrder();
}

// Either may be null.
void Activate(FrFrame* window, const FrFrame* before)
{
    if (before)
        FrSendMessage(before->id, FrActivateMsg{false});
    if (!window || !window->byWindow.IsLinked())
        return;
    MoveToFront(*window);
    FrSendMessage(window->id, FrActivateMsg{true});
}

// A question stays in front of the window that asks it, and of all that only open meanwhile: it has the keys, so it would be
// answered unseen. What fills the screen covers it, unless it keeps the keys.
bool IsBehind(FrFrame& window, FrFrame& question)
{
    constexpr uint32_t COVERS = FR_STYLE_MODAL | FR_STYLE_POPUP | FR_STYLE_FILL;
    const auto isKept = [](FrFrame& frame) { return FrFindAbove(&frame, FR_STYLE_KEEPS_KEYS) != nullptr; };
    if (isKept(question) != isKept(window))
        return isKept(question);
    if (!(question.style & FR_STYLE_MODAL) || &question == &window)
        return false;
    return FrIsAncestor(window.id, question.id) ||
           (!(window.style & COVERS) && FrIsSeen(question) && !FrIsAncestor(question.id, window.id));
}

// The window comes to the front, with the questions that it is behind.
void Raise(FrFrame& window, const FrFrame* before)
{
    Array<FrFrame*> questions;
    for (FrFrame& one : s_windows)
        if (IsBehind(window, one))
            questions.Append(&one);
    if (questions.IsEmpty())
        return Activate(&window, before);
    MoveToFront(window);
    for (FrFrame* question : questions)
        MoveToFront(*question);
    if (questions.Last() != before)
        Activate(questions.Last(), before);
}
}

// --- What the heart tells ---

void FrRelationOnCreate(FrFrame& frame, FrFrame* parent, const char16_t* name)
{
    FrCacheInvalidateOrder();
    frame.parent = parent;
    if (!parent)
        return;
    parent->children.Append(frame);
    InsertByPriority(frame);
    s_byChildId.InsertHashed(frame, HashChild(*parent, frame.childId));
    if (!name)
        return;
    frame.nameHash = StrHashIW(name);
    s_byName.InsertHashed(frame, HashChild(*parent, frame.nameHash));
}

void FrRelationOnReady(FrFrame& frame)
{
    if (!(frame.style & FR_STYLE_WINDOW))
        return;
    const FrFrame* before = GetFront();
    s_windows.Append(frame);
    if (GetRank(frame))
        MoveToFront(frame);
    else
        Raise(frame, before);
}

// While a question was hidden, such as by a scene, others have opened in front of it.
void FrRelationOnState(FrFrame& frame, uint32_t changed)
{
    if (!(changed & FR_STATE_UNSEEN) || !FrIsSeen(frame))
        return;
    const FrFrame* before = GetFront();
    for (FrFrame* question = s_windows.First(); question; question = s_windows.Next(*question))
    {
        if (!(question->style & FR_STYLE_MODAL) || !FrIsAncestor(frame.id, question->id))
            continue;
        for (FrFrame *window = s_windows.Next(*question), *next = nullptr; window; window = next)
        {
            next = s_windows.Next(*window);
            if (GetRank(*window) || !IsBehind(*window, *question))
                continue;
            s_windows.InsertBefore(question, *window);
            FrCacheInvalidateOrder();
        }
    }
    if (FrFrame* front = GetFront(); front != before)
        Activate(front, before);
}

void FrRelationOnDestroy(FrFrame& frame)
{
    if (!frame.byWindow.IsLinked())
        return;
    const bool isInFront = GetFront() == &frame;
    FrWindows::Remove(frame);
    if (isInFront)
        Activate(GetFront(), &frame);
}

void FrRelationOnGone(FrFrame& frame)
{
    frame.bySibling.Unlink();
    frame.byDrawOrder.Unlink();
    frame.byWindow.Unlink();
    frame.byChildId.Unlink();
    frame.byName.Unlink();
    FrCacheInvalidateOrder();
}

// --- For other modules ---

FrFrame* FrFindChild(const FrFrame& parent, uint32_t id)
{
    return s_byChildId.FindHashed(HashChild(parent, id),
                                  [&](const FrFrame& child) { return child.parent == &parent && child.childId == id; });
}

FrFrame* FrFindChildByName(const FrFrame& parent, uint32_t nameHash)
{
    return s_byName.FindHashed(HashChild(parent, nameHash), [&](const FrFrame& child)
                               { return child.parent == &parent && child.nameHash == nameHash; });
}

FrFrame* FrFindAbove(FrFrame* frame, uint32_t styles)
{
    while (frame && !(frame->style & styles))
        frame = frame->parent;
    return frame;
}

const FrWindows& FrGetWindows()
{
    return s_windows;
}

// --- For everybody ---

namespace
{
FrameId IdOf(const FrFrame* frame)
{
    return frame ? frame->id : FrameId{};
}
}

FrameId FrGetChild(FrameId frame, uint32_t id)
{
    const FrFrame* parent = FrFind(frame);
    return parent ? IdOf(FrFindChild(*parent, id)) : FrameId{};
}

uint32_t FrGetChildId(FrameId frame)
{
    const FrFrame* found = FrFind(frame);
    return found ? found->childId : 0;
}

FrameId FrGetParent(FrameId frame)
{
    const FrFrame* found = FrFind(frame);
    return found ? IdOf(found->parent) : FrameId{};
}

bool FrIsAncestor(FrameId frame, FrameId descendant)
{
    const FrFrame* above = FrFind(frame);
    const FrFrame* below = FrFind(descendant);
    while (below && below != above)
        below = below->parent;
    return above && below;
}

Array<FrameId> FrGetChildren(FrameId frame)
{
    Array<FrameId> children;
    if (const FrFrame* parent = FrFind(frame))
        for (const FrFrame& child : parent->children)
            children.Append(child.id);
    return children;
}

FrameId FrGetRelative(FrameId frame, FrRelative relative, FrameId child)
{
    const FrFrame* parent = FrFind(frame);
    if (!parent)
        return {};
    const auto& siblings = parent->children;
    const auto& drawn = parent->drawnChildren;
    switch (relative)
    {
    case FrRelative::FIRST:
        return IdOf(siblings.First());
    case FrRelative::LAST:
        return IdOf(siblings.Last());
    case FrRelative::FIRST_DRAWN:
        return IdOf(drawn.First());
    case FrRelative::LAST_DRAWN:
        return IdOf(drawn.Last());
    default:
        break;
    }

    const FrFrame* from = FrFind(child);
    if (!from || !ED_CHECK(from->parent == parent))
        return {};
    switch (relative)
    {
    case FrRelative::NEXT:
        return IdOf(siblings.Next(*from));
    case FrRelative::PREVIOUS:
        return IdOf(siblings.Prev(*from));
    case FrRelative::NEXT_DRAWN:
        return IdOf(drawn.Next(*from));
    case FrRelative::PREVIOUS_DRAWN:
        return IdOf(drawn.Prev(*from));
    default:
        ED_FAIL("No such relative");
        return {};
    }
}

void FrMoveInSiblings(FrameId frame, FrPlace place, FrameId sibling)
{
    FrFrame* moved = FrFind(frame);
    FrFrame* reference = FrFind(sibling);
    if (!moved || (!reference && sibling != FrameId{}))
        return;
    if (!ED_CHECK(moved->parent && (!reference || reference->parent == moved->parent)) || reference == moved)
        return;
    auto& siblings = moved->parent->children;
    if (place == FrPlace::AFTER)
        siblings.InsertAfter(reference, *moved);
    else
        siblings.InsertBefore(reference, *moved);
}

void FrSetDrawOrder(FrameId frame, int32_t priority)
{
    FrFrame* found = FrFind(frame);
    if (!found || found->priority == priority)
        return;
    found->priority = priority;
    if (found->parent)
        InsertByPriority(*found);
    FrCacheInvalidateOrder();
}

void FrActivate(FrameId frame)
{
    const FrHold hold;
    FrFrame* found = FrFind(frame);
    if (!found)
        return;
    const FrFrame* before = GetFront();
    if (FrFrame* window = FrFindAbove(found, FR_STYLE_WINDOW))
        Raise(*window, before);
    else
        Activate(nullptr, before);
    if (const FrFrame* front = GetFront())
        FrKeyOnActivate(*front);
}
