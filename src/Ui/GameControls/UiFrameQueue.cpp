#include "Ui/GameControls/UiFrameQueue.h"

#include "Events/ControlEvents.h"

namespace
{
// A popup's user value: its number in the order in which popups came, lower ones first.
constexpr uint32_t NOT_WAITING = 0xFFFFFFFF;

struct Queue
{
    FrameId frame;
    uint32_t priority;
};

struct State
{
    Array<Queue> queues;     // higher priorities first
    FrameId current{};       // the popup whose turn it is
    uint32_t lastNumber = 0;
};
State s_state;

bool IsWaiting(FrameId popup)
{
    return FrGetUserValue(popup) != NOT_WAITING;
}

void MoveToEnd(FrameId popup)
{
    FrMoveInSiblings(popup, FrPlace::BEFORE);
}

void Tell(bool isShown)
{
    FrBroadcast(QueueShown{isShown});
}

void Hide(FrameId popup)
{
    if (!FrIsShown(popup))
        return;
    FrShow(popup, 0);
    Tell(false);
}

// In the queues of the highest priority that have any.
FrameId FindOldest()
{
    FrameId oldest{};
    uint32_t priority = 0;
    for (const Queue& queue : s_state.queues)
    {
        if (oldest != FrameId{} && queue.priority != priority)
            break;
        if (FrIsDestroying(queue.frame))
            continue;
        priority = queue.priority;
        FrameId popup = FrGetRelative(queue.frame, FrRelative::FIRST);
        while (popup != FrameId{} && !IsWaiting(popup))
            popup = FrGetRelative(queue.frame, FrRelative::NEXT, popup);
        if (popup != FrameId{} && (oldest == FrameId{} || FrGetUserValue(popup) < FrGetUserValue(oldest)))
            oldest = popup;
    }
    return oldest;
}

void ShowNext()
{
    const FrameId next = FindOldest();
    if (s_state.current != FrameId{} || next == FrameId{})
        return;
    s_state.current = next;
    FrShow(next, 1);
    Tell(true);     // first, since its turn may be over at once
    FrSendMessage(next, CtlTurnMsg{});
    const FrameId queue = FrGetParent(next);
    FrUpdateRect(queue);
    FrInvalidateRect(queue);
}

void TakeNumber(FrameId popup)
{
    if (++s_state.lastNumber == NOT_WAITING)
        s_state.lastNumber = 0;
    FrSetUserValue(popup, s_state.lastNumber);
}

class FrameQueue : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in);
    void Destroy()
    {
        Array<Queue>& queues = s_state.queues;
        const auto own = std::ranges::find(queues, Frame(), &Queue::frame);
        if (ED_CHECK(own != queues.end()))
            queues.Remove(own - queues.begin());
    }

    // --- From popups ---

    void Hear(const FrNotifyMsg& in);

    // --- From its owner ---

    void Add(UiFrameQueueAddMsg& in);
    void Clear() { FrDestroyChildren(Frame()); }
    void Close(const UiFrameQueueCloseMsg& in);
    void Get(UiFrameQueueGetMsg& in) { in.frame = Child(in.id); }

private:
    void Enqueue(FrameId popup);
    static void Dequeue(FrameId popup, bool isHidden);
    void EndPopup(FrameId popup);
};

// Before older queues of the same priority.
void FrameQueue::Create(const FrCreateMsg& in)
{
    Array<Queue>& queues = s_state.queues;
    if (queues.IsEmpty())
        s_state.lastNumber = 0;
    const auto isHigher = [&](const Queue& queue) { return queue.priority > in.Number(); };
    queues.Insert(std::ranges::find_if_not(queues, isHigher) - queues.begin(), {Frame(), in.Number()});
}

void FrameQueue::Hear(const FrNotifyMsg& in)
{
    if (in.As<FrDestroyedNote>())
        EndPopup(in.frame);
    else if (const auto* done = in.As<CtlTurnDone>())
        Dequeue(in.frame, !done->staysShown);
    else if (in.As<CtlTurnHidden>())
        Hide(in.frame);
    else if (in.As<CtlTurnWanted>())
        Enqueue(in.frame);
    else if (auto* turn = in.As<CtlTurnIsMine>())
        turn->isMine = in.frame == s_state.current;
    else if (auto* others = in.As<CtlTurnOthers>())
        for (FrameId popup = in.frame; (popup = FrGetRelative(Frame(), FrRelative::NEXT, popup)) != FrameId{};)
            others->areWaiting = others->areWaiting || IsWaiting(popup);
}

void FrameQueue::EndPopup(FrameId popup)
{
    const bool isLast =
        FrGetRelative(Frame(), FrRelative::FIRST) == popup && FrGetRelative(Frame(), FrRelative::LAST) == popup;
    Dequeue(popup, true);
    if (isLast && FrTestStyle(Frame(), UI_FRAME_QUEUE_ENDS_EMPTY))
        FrDestroy(Frame());
}

void FrameQueue::Enqueue(FrameId popup)
{
    if (popup == s_state.current || IsWaiting(popup))
        return;
    TakeNumber(popup);
    MoveToEnd(popup);
    ShowNext();
}

void FrameQueue::Dequeue(FrameId popup, bool isHidden)
{
    FrSetUserValue(popup, NOT_WAITING);
    MoveToEnd(popup);
    if (isHidden)
        Hide(popup);
    if (popup != s_state.current)
        return;
    s_state.current = {};
    ShowNext();
}

void FrameQueue::Add(UiFrameQueueAddMsg& in)
{
    constexpr size_t MOST_WAITING = 100;     // nobody reads as many, but servers may send them without end
    if (FrGetChildren(Frame()).Count() >= MOST_WAITING)
        return;
    in.frame = UiPlacementCreateChild(Frame(), in);
    FrShow(in.frame, 0);
    if (!IsWaiting(in.frame))
        return;     // it has had its turn already
    TakeNumber(in.frame);
    if (s_state.current == FrameId{})
        ShowNext();
    else if (FrGetParent(s_state.current) == Frame())
        FrSendMessage(s_state.current, CtlTurnWaitingMsg{});
}

void FrameQueue::Close(const UiFrameQueueCloseMsg& in)
{
    const FrameId popup = Child(in.id);
    if (!FrIsShown(popup))
        return FrDestroy(popup);
    if (!IsWaiting(popup))
        return;
    const bool isHidden = FrSendMessage(popup, CtlTurnEndMsg{}).isHidden;
    Dequeue(popup, isHidden);
}

constexpr FrRow<FrameQueue> ROWS[] = {
    FrOn<FrCreateMsg, &FrameQueue::Create>,
    FrOn<FrDestroyMsg, &FrameQueue::Destroy>,
    FrOn<FrNotifyMsg, &FrameQueue::Hear>,
    // from its owner
    FrOn<UiFrameQueueClearMsg, &FrameQueue::Clear>,
    FrOn<UiFrameQueueCloseMsg, &FrameQueue::Close>,
    FrOn<UiFrameQueueAddMsg, &FrameQueue::Add>,
    FrOn<UiFrameQueueGetMsg, &FrameQueue::Get>,
};
}

constinit const FrClass UiFrameQueueProc = {.rows = ROWS, .base = &UiPlacementContainerProc};

FrameId UiFrameQueueAdd(FrameId queue, const FrNew& popup)
{
    return FrSendMessage(queue, UiFrameQueueAddMsg{popup}).frame;
}
