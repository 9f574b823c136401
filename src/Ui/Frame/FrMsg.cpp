#include "Ui/Frame/FrInt.h"

// --- Messages ---

namespace
{
// A record on its way down the classes of a frame.
struct Run
{
    Run* outer;
    const FrType& type;
    void* record;
    FrHandler* at = nullptr;        // the class that has it now,
    FrHearer* hearer = nullptr;     // or the row, when it is a broadcast
    bool isPassed = false;          // the classes below have had it
};
Run* s_run;     // the innermost

struct Match
{
    const FrRowData* row = nullptr;
    void* record = nullptr;
};

// The first row that the procedure accepts, in the class's own table and then in those of its C++ bases.
template <typename Accept>
const FrRowData* FindRow(const FrClass& proc, Accept&& accept)
{
    for (const FrRows* rows = &proc.rows; rows; rows = rows->shared)
        for (const FrRowData& row : *rows)
            if (accept(row))
                return &row;
    return nullptr;
}

bool HasRowFor(const FrClass& proc, uint32_t systemMessage)
{
    for (const FrRows* rows = &proc.rows; rows; rows = rows->shared)
        if (rows->system >> systemMessage & 1)
            return true;
    return false;
}

// A row that names the child goes before one for all of them, and one for the message before one for the rest.
Match FindMatch(const FrClass& proc, const FrType& type, void* record)
{
    const bool isSystemMessage = type.code < FR_FIRST_CONTROL_MESSAGE;
    if (isSystemMessage && !HasRowFor(proc, type.code))
        return {};

    if (&type == &FR_TYPE<FrNotifyMsg>)
    {
        const FrNotifyMsg& note = *static_cast<FrNotifyMsg*>(record);
        const auto isFromChild = [&](const FrRowData& row)
        { return row.kind == FrRowKind::FROM && row.type == note.type && row.child == note.child; };
        if (const FrRowData* row = FindRow(proc, isFromChild))
            return {row, note.record};
    }

    const auto isForMessage = [&](const FrRowData& row)
    { return row.type == &type && (row.kind == FrRowKind::ON || row.kind == FrRowKind::AFTER); };
    if (const FrRowData* row = FindRow(proc, isForMessage))
        return {row, record};

    const auto isRest = [](const FrRowData& row) { return row.kind == FrRowKind::REST; };
    return {isSystemMessage ? nullptr : FindRow(proc, isRest), nullptr};
}

FrFlow Call(const FrHandler& handler, const FrType& type, void* record)
{
    const Match match = FindMatch(handler.proc, type, record);
    if (!match.row)
        return FrFlow::GO_ON;

    if (match.row->kind == FrRowKind::AFTER)
        FrMsgDefault();
    FrAnyMsg any{&type, record};
    return match.row->call(*handler.object, match.row->kind == FrRowKind::REST ? &any : match.record);
}

bool CanHear(const FrHandler& handler)
{
    return handler.object && (handler.stage == FrHandler::Stage::CREATED || handler.stage == FrHandler::Stage::ENDING);
}

// From where the record is now down to the lowest class, until one of them stops it.
void Descend(Run& run)
{
    for (; run.at && !run.isPassed; run.at = run.at->below)
        if (CanHear(*run.at) && Call(*run.at, run.type, run.record) == FrFlow::STOP)
            return;
}

void Send(FrFrame& frame, const FrType& type, void* record)
{
    Run run{s_run, type, record, frame.top};
    s_run = &run;
    Descend(run);
    s_run = run.outer;
}
}

void FrTellHandler(FrHandler& handler, const FrType& type, void* record)
{
    if (!handler.object)
        return;
    Run run{s_run, type, record, &handler};
    run.isPassed = true;
    s_run = &run;
    Call(handler, type, record);
    s_run = run.outer;
}

void FrDispatch(FrameId frame, const FrType& type, void* record)
{
    // Only the frame system itself creates and ends classes.
    if (!ED_CHECK(&type != &FR_TYPE<FrCreateMsg> && &type != &FR_TYPE<FrDestroyMsg>) || !ED_CHECK(FrIsRightThread()))
        return;
    const FrHold hold;
    if (FrFrame* to = FrFind(frame))
        Send(*to, type, record);
}

void FrDispatchNote(FrameId frame, const FrType& type, void* record)
{
    const FrHold hold;
    FrFrame* from = FrFind(frame);
    if (!from || !from->parent)
        return;

    FrOwnNoteMsg own{{{&type, record}, frame, from->childId}, false};
    Send(*from, FR_TYPE<FrOwnNoteMsg>, &own);
    if (!own.isAnswered && !from->hasEnded)
        Send(*from->parent, FR_TYPE<FrNotifyMsg>, static_cast<FrNotifyMsg*>(&own));
}

// --- Broadcasts ---

// A row that hears broadcasts. It stays as long as its class, whether it hears at the moment or not.
struct FrHearer
{
    const FrRowData* row = nullptr;
    CtlInstance* object = nullptr;
    FrHearer* below = nullptr;            // the one of a lower class of the frame which hears the same
    struct FrHearers* list = nullptr;     // null: it doesn't hear
    uint32_t place = 0;                   // in the list, of the frame's uppermost one
};

// Whoever hears one type, as one entry for each frame. A frame that leaves a list leaves a gap.
struct FrHearers
{
    // A broadcast on its way through the list.
    struct Walk
    {
        Walk* outer;
        size_t at, end;
    };

    const FrType* type;
    HashLink byType;
    Array<FrHearer*> frames;
    uint32_t gaps = 0;
    Walk* walk = nullptr;     // the innermost
};

namespace
{
Hash<FrHearers, &FrHearers::byType, &FrHearers::type> s_hearers;

void CloseGaps(FrHearers& hearers)
{
    if (hearers.walk || hearers.gaps * 2 <= hearers.frames.Count())
        return;
    uint32_t count = 0;
    for (FrHearer* hearer : hearers.frames)
        if (hearer)
        {
            hearer->place = count;
            hearers.frames[count++] = hearer;
        }
    hearers.frames.Truncate(count);
    hearers.gaps = 0;
}

FrHearer* FindHearer(const FrHandler& handler, const FrType& type)
{
    for (uint32_t i = 0; i < handler.hearerCount; ++i)
        if (handler.hearers[i].row->type == &type)
            return &handler.hearers[i];
    return nullptr;
}

// The next one that hears the same, from a class up or down.
FrHearer* FindNeighbor(FrHandler* handler, FrHandler* FrHandler::*next, const FrType& type)
{
    for (; handler; handler = handler->*next)
        if (FrHearer* hearer = FindHearer(*handler, type); hearer && hearer->list)
            return hearer;
    return nullptr;
}

void StartHearing(FrHandler& handler, FrHearer& hearer)
{
    if (hearer.list)
        return;
    const FrType& type = *hearer.row->type;
    hearer.list = s_hearers.Find(&type);
    if (!hearer.list)
    {
        hearer.list = new FrHearers{&type};
        s_hearers.Insert(*hearer.list);
    }

    Array<FrHearer*>& frames = hearer.list->frames;
    hearer.below = FindNeighbor(handler.below, &FrHandler::below, type);
    if (FrHearer* above = FindNeighbor(handler.above, &FrHandler::above, type))
        above->below = &hearer;
    else if (hearer.below)
        frames[hearer.place = hearer.below->place] = &hearer;
    else
    {
        hearer.place = static_cast<uint32_t>(frames.Count());
        frames.Append(&hearer);
    }
}

// The hearer keeps its way down, since a broadcast may be at it.
void StopHearing(FrHandler& handler, FrHearer& hearer)
{
    if (!hearer.list)
        return;
    FrHearers& hearers = *std::exchange(hearer.list, nullptr);
    if (FrHearer* above = FindNeighbor(handler.above, &FrHandler::above, *hearer.row->type))
    {
        above->below = hearer.below;
        return;
    }
    hearers.frames[hearer.place] = hearer.below;
    if (hearer.below)
        hearer.below->place = hearer.place;
    else
    {
        ++hearers.gaps;
        CloseGaps(hearers);
    }
}

// A broadcast inside another one of the same type leaves out those whom that one has yet to reach.
bool IsAwaited(const FrHearers::Walk* walk, size_t place)
{
    for (; walk; walk = walk->outer)
        if (place > walk->at && place < walk->end)
            return true;
    return false;
}

void DescendHearers(Run& run)
{
    for (; run.hearer && !run.isPassed; run.hearer = run.hearer->below)
        if (run.hearer->list && run.hearer->row->call(*run.hearer->object, run.record) == FrFlow::STOP)
            break;
}
}

void FrDispatchAll(const FrType& type, void* record)
{
    if (!ED_CHECK(FrIsRightThread()))
        return;
    FrHearers* hearers = s_hearers.Find(&type);
    if (!hearers)
        return;

    const FrHold hold;
    Run run{s_run, type, record};
    s_run = &run;
    FrHearers::Walk walk{hearers->walk, 0, hearers->frames.Count()};
    hearers->walk = &walk;
    for (; walk.at < walk.end; ++walk.at)
        if (!walk.outer || !IsAwaited(walk.outer, walk.at))
        {
            run.hearer = hearers->frames[walk.at];
            run.isPassed = false;
            DescendHearers(run);
        }
    hearers->walk = walk.outer;
    CloseGaps(*hearers);
    s_run = run.outer;
}

void FrSubscribe(const CtlInstance& hearer, const FrType& type, bool on)
{
    FrHandler* handler = FrHandler::Of(hearer);
    FrHearer* row = handler ? FindHearer(*handler, type) : nullptr;
    if (!ED_CHECK(row))
        return;
    if (!on)
        StopHearing(*handler, *row);
    else if (handler->stage == FrHandler::Stage::CREATED)
        StartHearing(*handler, *row);
}

void FrMsgDefault()
{
    Run* run = s_run;
    if (!ED_CHECK(run) || std::exchange(run->isPassed, true))
        return;
    Run below{run, run->type, run->record};
    below.at = run->at ? run->at->below : nullptr;
    below.hearer = run->hearer ? run->hearer->below : nullptr;
    s_run = &below;
    Descend(below);
    DescendHearers(below);
    s_run = run;
}

// --- Classes on frames ---

FrHandler::FrHandler(FrFrame& itsFrame, const FrClass& itsProc, uint32_t itsFlags)
    : frame(itsFrame), proc(itsProc), flags(itsFlags)
{
}

FrHandler::~FrHandler() = default;

void FrHandler::MakeObject()
{
    const auto make = proc.make ? proc.make : proc.rows.make;
    if (!make)
        return;
    object.reset(make(frame.id));
    object->m_frame = frame.id;
    object->m_handler = this;

    const auto hears = [](const FrRowData& row)
    { return row.kind == FrRowKind::HEAR || row.kind == FrRowKind::HEAR_WHILE; };
    for (const FrRows* rows = &proc.rows; rows; rows = rows->shared)
        hearerCount += static_cast<uint32_t>(std::count_if(rows->begin(), rows->end(), hears));
    hearers.reset(hearerCount ? new FrHearer[hearerCount] : nullptr);
    FrHearer* hearer = hearers.get();
    for (const FrRows* rows = &proc.rows; rows; rows = rows->shared)
        for (const FrRowData& row : *rows)
            if (hears(row))
                *hearer++ = {&row, object.get()};
}

uint32_t CtlInstance::Flags() const
{
    return m_handler ? m_handler->flags : 0;
}

void FrHearAll(FrHandler& handler)
{
    for (uint32_t i = 0; i < handler.hearerCount; ++i)
        if (handler.hearers[i].row->kind == FrRowKind::HEAR)
            FrSubscribe(*handler.object, *handler.hearers[i].row->type, true);
}

void FrHearNothing(FrHandler& handler)
{
    for (uint32_t i = 0; i < handler.hearerCount; ++i)
        StopHearing(handler, handler.hearers[i]);
}

void FrForgetHearers()
{
    while (FrHearers* hearers = s_hearers.First())
        delete hearers;
}
