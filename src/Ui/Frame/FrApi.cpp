#include "Base/rtl/Log.h"
#include "Ui/Frame/FrInt.h"

#include <thread>

// --- Ids ---

namespace
{
// An id is an index, and a count of the frames that had this index before. Indexes rest before they are used again, so
// that an id which somebody kept names another frame only after millions of them.
constexpr uint32_t INDEX_BITS = 20;
constexpr uint32_t MOST_IDS = 1 << INDEX_BITS;
constexpr uint32_t LEAST_RESTING = 4096;

struct IdSlot
{
    FrFrame* frame = nullptr;
    uint32_t uses = 0;
    uint32_t nextResting = 0;
};

struct
{
    Array<IdSlot> slots;     // 0 is none, and 1 the root
    uint32_t firstResting = 0;
    uint32_t lastResting = 0;
    uint32_t resting = 0;
    uint32_t frames = 0;
} s_ids;

constexpr uint32_t IdIndex(FrameId id)
{
    return static_cast<uint32_t>(id) % MOST_IDS;
}
constexpr uint32_t ROOT_INDEX = IdIndex(FR_ROOT);

uint32_t TakeIndex()
{
    if (s_ids.resting < LEAST_RESTING && s_ids.slots.Count() < MOST_IDS)
    {
        s_ids.slots.Add();
        return static_cast<uint32_t>(s_ids.slots.Count() - 1);
    }
    --s_ids.resting;
    return std::exchange(s_ids.firstResting, s_ids.slots[s_ids.firstResting].nextResting);
}

void SetId(FrFrame& frame, uint32_t index)
{
    IdSlot& slot = s_ids.slots[index];
    slot.frame = &frame;
    frame.id = FrameId{slot.uses << INDEX_BITS | index};
    ++s_ids.frames;
}

void DropId(FrameId id)
{
    const uint32_t index = IdIndex(id);
    IdSlot& slot = s_ids.slots[index];
    slot.frame = nullptr;
    --s_ids.frames;
    if (index == ROOT_INDEX)
        return;
    ++slot.uses;
    if (s_ids.resting++)
        s_ids.slots[s_ids.lastResting].nextResting = index;
    else
        s_ids.firstResting = index;
    s_ids.lastResting = index;
}
}

FrFrame* FrFind(FrameId id)
{
    const uint32_t index = IdIndex(id);
    FrFrame* frame = index < s_ids.slots.Count() ? s_ids.slots.Data()[index].frame : nullptr;
    return frame && frame->id == id ? frame : nullptr;
}

FrFrame* FrGetRoot()
{
    return FrFind(FR_ROOT);
}

// --- What holds for every frame ---

namespace
{
std::thread::id s_thread;     // that made the root

// Called after each change.
void Validate(const FrFrame& frame)
{
    if (!ED_VALIDATES)
        return;
    bool isSound = FrFind(frame.id) == &frame && !frame.hasEnded;
    if (const FrFrame* parent = frame.parent)
        isSound = isSound && FrFind(parent->id) == parent && frame.bySibling.IsLinked() &&
                  frame.byDrawOrder.IsLinked() && FrFindChild(*parent, frame.childId);

    const FrHandler* above = nullptr;
    for (const FrHandler* handler = frame.top; handler; above = std::exchange(handler, handler->below))
        isSound = isSound && &handler->frame == &frame && handler->above == above;
    if (!isSound || frame.bottom != above)
        ED_FAIL("A frame is out of order");
}
}

bool FrIsRightThread()
{
    return !ED_VALIDATES || s_ids.frames == 0 || s_thread == std::this_thread::get_id();
}

void FrValidateAll()
{
    for (const IdSlot& slot : s_ids.slots)
        if (slot.frame)
            Validate(*slot.frame);
}

// --- Classes on frames ---

namespace
{
constexpr FrClass NO_CLASS{};

// Those with art that their frames share, in the order of their first use.
Array<const FrClass*> s_openClasses;

void OpenClass(const FrClass& proc)
{
    if ((!proc.open && !proc.close) || std::ranges::find(s_openClasses, &proc) != s_openClasses.end())
        return;
    s_openClasses.Append(&proc);
    if (proc.open)
        proc.open();
}

void CloseClasses()
{
    while (!s_openClasses.IsEmpty())
        if (const FrClass* proc = s_openClasses.Pop(); proc->close)
            proc->close();
}

void Link(FrHandler& handler, FrHandler* above, FrHandler* below)
{
    handler.above = above;
    handler.below = below;
    (above ? above->below : handler.frame.top) = &handler;
    (below ? below->above : handler.frame.bottom) = &handler;
}

FrHandler& AddHandler(FrFrame& frame, const FrClass* proc, uint32_t flags, FrHandler* above, FrHandler* below)
{
    auto& handler = *new FrHandler(frame, proc ? *proc : NO_CLASS, flags);
    OpenClass(handler.proc);
    Link(handler, above, below);
    return handler;
}

// A class and all below it. The lowest one ends up at the bottom.
void AddClasses(FrFrame& frame, const FrClass* proc)
{
    for (uint32_t flags = 0; proc; proc = proc->base)
    {
        AddHandler(frame, proc, std::exchange(flags, proc->baseFlags), frame.bottom, nullptr);
        frame.style |= proc->style;
    }
}

void CreateHandler(FrHandler& handler, const FrParam& parameter)
{
    if (handler.stage != FrHandler::Stage::NEW || handler.frame.hasEnded)
        return;
    handler.MakeObject();
    handler.stage = FrHandler::Stage::CREATED;
    FrCreateMsg message{parameter};
    FrTellHandler(handler, FR_TYPE<FrCreateMsg>, &message);
    if (handler.stage == FrHandler::Stage::CREATED)
        FrHearAll(handler);
}

void EndHandler(FrHandler& handler)
{
    if (handler.stage != FrHandler::Stage::CREATED)
        return;
    handler.stage = FrHandler::Stage::ENDING;
    FrHearNothing(handler);
    FrDestroyMsg message;
    FrTellHandler(handler, FR_TYPE<FrDestroyMsg>, &message);
    handler.stage = FrHandler::Stage::ENDED;
}

// Without a message.
void DropHandler(FrHandler& handler)
{
    handler.stage = FrHandler::Stage::ENDED;
    FrHearNothing(handler);
    FrHold::FreeLater(handler);
}
}

// --- What has ended ---

namespace
{
Array<FrHandler*> s_endedHandlers;
Array<FrFrame*> s_endedFrames;
}

void FrHold::FreeLater(FrHandler& handler)
{
    s_endedHandlers.Append(&handler);
    s_hasEnded = true;
}

void FrHold::FreeLater(FrFrame& frame)
{
    s_endedFrames.Append(&frame);
    s_hasEnded = true;
}

void FrHold::FreeEnded()
{
    // Objects may end further frames when they are freed.
    while (s_hasEnded)
    {
        s_hasEnded = false;
        for (size_t i = 0; i < s_endedHandlers.Count(); ++i)
            delete s_endedHandlers[i];
        s_endedHandlers.Clear();
        for (FrFrame* frame : s_endedFrames)
            delete frame;
        s_endedFrames.Clear();
    }
    if (s_ids.frames == 0)
    {
        CloseClasses();
        FrForgetHearers();
        FrModelForgetColors();
    }
}

// --- Creating ---

namespace
{
// Who hears that the classes of a new frame are known, in this order. The first two send no messages, so that everybody
// finds it hidden who looks at it later.
constexpr void (*ON_READY[])(FrFrame&) = {FrStateOnReady, FrFadeOnReady, FrKeyOnReady,
                                          FrMouseOnReady, FrRectOnReady, FrRelationOnReady};

FrFrame& MakeFrame(FrFrame* parent, uint32_t index, const FrNew& in)
{
    auto& frame = *new FrFrame;
    SetId(frame, index);
    frame.childId = in.id;
    frame.style = in.style;
    frame.textStyle = parent ? parent->textStyle : 0;
    AddClasses(frame, in.proc);
    FrRelationOnCreate(frame, parent, in.name);
    FrRectOnCreate(frame);
    FrContentOnCreate(frame);
    Validate(frame);
    return frame;
}
}

FrameId FrCreate(FrameId parent, const FrNew& in)
{
    const FrHold hold;
    FrFrame* above = FrFind(parent);
    if (!above || above->state & FR_STATE_DESTROYING)
        return {};
    if (!ED_CHECK(s_ids.resting || s_ids.slots.Count() < MOST_IDS))
        return {};

    FrFrame& frame = MakeFrame(above, TakeIndex(), in);
    for (const auto onReady : ON_READY)
        if (!frame.hasEnded)
            onReady(frame);

    // The lowest one first. A class that another one has pushed meanwhile is there already.
    for (FrHandler* handler = frame.bottom; handler; handler = handler->above)
        CreateHandler(*handler, in.parameter);
    if (frame.hasEnded)
        return frame.id;

    frame.state |= FR_STATE_ALIVE;
    FrNotifyParent(frame.id, FrCreatedNote{});
    FrSendMessage(frame.id, FrReadyMsg{});
    return frame.id;
}

void FrCreateChildren(FrameId parent, std::span<const FrChild> children, const char16_t* form)
{
    for (const FrChild& child : children)
    {
        FrParam parameter;
        if (child.text != TEXT_NONE)
            parameter = child.text;
        FrCreate(parent, {child.id, child.proc, child.style, parameter, child.name});
    }
    if (!form || !FrIsValid(parent))
        return;
    if (!FrFormApply(parent, form))
        return LogPrintW(LOG_FAILURE, u"Frame: There is no form %s", form);
    for (const FrChild& child : children)
        if (const FrFrame* frame = FrFind(FrGetChild(parent, child.id)); frame && child.name && frame->formControl < 0)
            LogPrintW(LOG_FAILURE, u"Frame: The form %s has no place for %s", form, child.name);
}

void FrCreateRoot()
{
    if (!ED_CHECK(!FrGetRoot()))
        return;
    s_thread = std::this_thread::get_id();
    while (s_ids.slots.Count() <= ROOT_INDEX)
        s_ids.slots.Add();
    MakeFrame(nullptr, ROOT_INDEX, {}).state |= FR_STATE_ALIVE;
    GameSetPostProc(FrDispatchAll);
}

// --- Destroying ---

namespace
{
// Who hears of it while the frame's classes still hear what comes of it, in this order,
constexpr void (*ON_DESTROY[])(FrFrame&) = {FrRelationOnDestroy, FrKeyOnDestroy, FrMouseOnDestroy, FrTipOnDestroy};

// and whose lists it leaves when it has ended.
constexpr void (*ON_GONE[])(FrFrame&) = {FrRelationOnGone, FrContentOnGone, FrFadeOnGone,
                                         FrCacheOnGone,    FrCursorOnGone,  FrTimerOnGone,
                                         FrTextOnGone,     FrLabelOnGone,   FrRectOnGone};

void Forget(FrFrame& frame)
{
    frame.hasEnded = true;
    DropId(frame.id);
    for (FrHandler* handler = frame.top; handler; handler = handler->below)
        DropHandler(*handler);
    FrHold::FreeLater(frame);
    for (const auto onGone : ON_GONE)
        onGone(frame);
    if (frame.parent && !frame.parent->hasEnded)
        Validate(*frame.parent);
}

// A message on the way may ask for the same again. Then the inner call brings it to its end, so that a frame is always gone
// when somebody has destroyed it, and the outer one finds nothing left to do.
void Destroy(FrFrame& frame)
{
    if (!(frame.state & FR_STATE_DESTROYING))
    {
        frame.state |= FR_STATE_DESTROYING;
        FrNotifyParent(frame.id, FrDestroyedNote{});
    }
    while (!frame.hasEnded && !frame.children.IsEmpty())
        Destroy(*frame.children.Last());
    for (const auto onDestroy : ON_DESTROY)
        if (!frame.hasEnded)
            onDestroy(frame);
    for (FrHandler* handler = frame.top; handler && !frame.hasEnded; handler = handler->below)
        EndHandler(*handler);
    if (!frame.hasEnded)
        Forget(frame);
}
}

void FrDestroy(FrameId frame)
{
    const FrHold hold;
    if (FrFrame* ended = FrFind(frame); ended && ED_CHECK(ended->parent))
        Destroy(*ended);
}

void FrDestroyChildren(FrameId frame)
{
    const FrHold hold;
    FrFrame* parent = FrFind(frame);
    if (!parent)
        return;
    while (!parent->hasEnded && !parent->children.IsEmpty())     // their ends may bring others
        Destroy(*parent->children.Last());
}

void FrDestroyRoot()
{
    s_thread = std::this_thread::get_id();     // the last thread of the process may be another one
    const FrHold hold;
    if (FrFrame* root = FrGetRoot())
        Destroy(*root);
    GameSetPostProc(nullptr);
}

bool FrClose(FrameId frame)
{
    if (!FrIsValid(frame))
        return false;
    if (!FrSendMessage(frame, FrCloseMsg{}).veto && !FrNotifyParent(frame, FrCloseNote{}).veto)
        FrDestroy(frame);
    return !FrIsValid(frame);
}

bool FrIsValid(FrameId frame)
{
    return FrFind(frame);
}

bool FrIsDestroying(FrameId frame)
{
    const FrFrame* found = FrFind(frame);
    return found && found->state & FR_STATE_DESTROYING;
}

// --- The stack of classes ---

namespace
{
FrHandler* GetHandler(const FrFrame& frame, uint32_t index)
{
    FrHandler* handler = frame.bottom;
    while (handler && index--)
        handler = handler->above;
    return handler;
}

uint32_t GetIndex(const FrHandler& handler)
{
    uint32_t index = 0;
    for (const FrHandler* below = handler.below; below; below = below->below)
        ++index;
    return index;
}

// A frame that is being destroyed keeps the classes that it has.
FrFrame* FindForHandlers(FrameId id)
{
    FrFrame* frame = FrFind(id);
    return frame && !(frame->state & FR_STATE_DESTROYING) ? frame : nullptr;
}
}

uint32_t FrHandlerPush(FrameId frame, const FrClass* proc, uint32_t flags)
{
    const FrHold hold;
    FrFrame* to = FindForHandlers(frame);
    if (!to)
        return 0;
    FrHandler& handler = AddHandler(*to, proc, flags, nullptr, to->top);
    Validate(*to);
    const uint32_t index = GetIndex(handler);
    CreateHandler(handler, {});
    return index;
}

void FrHandlerReplace(FrameId frame, uint32_t index, const FrClass* proc, uint32_t flags)
{
    const FrHold hold;
    FrFrame* of = FindForHandlers(frame);
    if (!of)
        return;
    FrHandler* old = GetHandler(*of, index);
    if (!ED_CHECK(old))
        return;
    EndHandler(*old);
    if (of->hasEnded || GetHandler(*of, index) != old)
        return;     // its last message has brought that about
    FrHandler& handler = AddHandler(*of, proc, flags, old->above, old->below);
    DropHandler(*old);
    Validate(*of);
    CreateHandler(handler, {});
}

void FrHandlerPop(FrameId frame, uint32_t index)
{
    const FrHold hold;
    FrFrame* of = FindForHandlers(frame);
    if (!of || !ED_CHECK(of->top && GetHandler(*of, index) == of->top))
        return;
    FrHandler& old = *of->top;
    of->top = old.below;
    (old.below ? old.below->above : of->bottom) = nullptr;
    DropHandler(old);
    Validate(*of);
}

bool FrHandlerHas(FrameId frame, const FrClass* proc)
{
    const FrFrame* found = FrFind(frame);
    for (const FrHandler* handler = found ? found->top : nullptr; handler; handler = handler->below)
        if (&handler->proc == proc)
            return true;
    return false;
}

void FrHandlerSetFlags(FrameId frame, const FrClass* proc, uint32_t set, uint32_t clear)
{
    const FrFrame* found = FrFind(frame);
    for (FrHandler* handler = found ? found->top : nullptr; handler; handler = handler->below)
        if (&handler->proc == proc)
            handler->flags = (handler->flags & ~clear) | set;
}

// --- What a frame keeps for others ---

uint32_t FrTestStyle(FrameId frame, uint32_t mask)
{
    const FrFrame* found = FrFind(frame);
    return found ? found->style & mask : 0;
}

void FrSetUserValue(FrameId frame, uint32_t value)
{
    if (FrFrame* found = FrFind(frame))
        found->userValue = value;
}

uint32_t FrGetUserValue(FrameId frame)
{
    const FrFrame* found = FrFind(frame);
    return found ? found->userValue : 0;
}

void FrKeptParam::Keep(const FrParam& parameter)
{
    m_parameter = parameter;
    m_text.Clear();
    m_record.Clear();
    if (const char16_t* text = parameter.m_text)
    {
        m_text.Append(std::span(text, StrLenW(text) + 1));
        m_parameter.m_text = CodedText(m_text.Data());
    }
    if (parameter.m_record && ED_CHECK(parameter.m_size))
        m_record.Append(std::span(static_cast<const std::byte*>(parameter.m_record), parameter.m_size));
    const bool hasRecord = !m_record.IsEmpty();     // its room may stay from another one
    m_parameter.m_record = hasRecord ? m_record.Data() : nullptr;
    m_parameter.m_type = hasRecord ? parameter.m_type : nullptr;
}

// --- The lowest class of many controls ---

namespace
{
constexpr uint32_t LAYER_COLORS[FR_LAYERS] = {0xFF000000, 0xFF202020, 0xFF808080, 0xFFFFFFFF, 0xFF808080,
                                              0xFF808080, 0xFFFFFFFF, 0xFFFFFFFF, 0x20000000, 0x20000000};

class ColorFill : public CtlInstance
{
public:
    void Paint(FrPaintMsg& in)
    {
        if (ED_CHECK(in.layer < FR_LAYERS))
            in.model = FrContentAddModel(Frame(), FrModelColorMaterial(LAYER_COLORS[in.layer]), in.rect, in.layer);
    }
};

constexpr FrRow<ColorFill> ROWS[] = {
    FrOn<FrPaintMsg, &ColorFill::Paint>,
};
}

constinit const FrClass FrColorFillProc = {.rows = ROWS};
