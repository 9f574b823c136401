// Requests: what is wanted, in which order it is asked for, and who is told when it is there.

#include "Base/Crypt/CptSign.h"
#include "Base/rtl/Hash.h"
#include "Base/rtl/Lasting.h"
#include "Base/rtl/List.h"
#include "Base/rtl/Log.h"
#include "Base/rtl/Prop.h"
#include "Download/Client/FcDep.h"
#include "Download/Client/FcVersion.h"
#include "Platform/Evt/EvtApi.h"
#include "Platform/Exe/ExeFile.h"
#include "Platform/Exe/ExeTimer.h"

#include <algorithm>

constinit ExeLock g_fcLock(LockRank::CONTENT);

namespace
{
constexpr uint32_t HIGHEST_PRIORITY = 2;
constexpr size_t MOST_IN_FLIGHT = 32;
constexpr uint32_t LEAST_TRIES = 3;     // to fetch a sound table or program, and one more for each server

struct Request;

// One version of a file, shared by all requests that wait for it. It ends when nobody waits any more, and it isn't on its
// way either.
struct Item
{
    explicit Item(const FcFile& wanted) : file(wanted) {}
    FileId Version() const { return file.version; }

    const FcFile file;     // without a version it marks the place where a cancel message went out
    HashLink byVersion;
    ListLink flight;                     // from when it is asked for until it has come
    FileId reference = FILE_ID_NONE;     // that was named to the server
    bool isDone = false;                 // counted as such
    std::optional<uint32_t> line;        // on which it came last, as lostLines counts
    bool isInTurn = false;               // and before all that was asked for after it
    bool isOfRival = false;              // another server than the selected one has brought it, and it may be false
    bool isWholeNext = false;            // a reference was of no use
    bool hasCostLine = false;            // to a server that has sent it damaged twice
    bool isLast = false;                 // comes damaged again and again: asked for when nothing else is
    std::vector<Request*> waiting;
};

struct Request
{
    ListLink link;
    uint32_t priority = 0;
    uint32_t key = 0;     // 0 for what the file client wants for itself
    PropContext* owner = nullptr;
    EvtContext* context = nullptr;     // to be told; or none
    bool postsEvent = false;
    bool wantsEverything = false;
    FcDepth depth = FcDepth::WITH_NEEDS;

    std::vector<FileId> bases;     // that were asked for by name
    bool isExpanded = false;
    std::vector<FcFile> files;     // from then on; in the order in which they are asked for
    size_t next = 0;               // the first of them that is still to be asked for
    size_t missing = 0;
};

struct State
{
    HArchive archive = nullptr;
    PropContext* context = nullptr;     // of the file client's own work; null while it is stopped
    ExeTimerRec* tableTimer = nullptr;

    List<Request, &Request::link> requests;     // the most urgent first
    Hash<Item, &Item::byVersion, &Item::Version> items{64, FC_HASH_BUCKETS};
    List<Item, &Item::flight> flight;     // in the order in which they were asked for
    size_t inFlight = 0;                  // without the marks of cancel messages
    bool hasRequested = false;            // anything in this run
    bool hasFinished = false;             // some request misses nothing any more

    FcServerInfo announced;     // by the server in use, or the last one
    bool isConnected = false;
    std::unique_ptr<FcDepTable> stored;     // the table of the archive, until it is known which one this run goes by
    std::unique_ptr<FcDepTable> table;      // which is this one
    FileId tableVersion = FILE_ID_NONE;     // of either
    bool isOutdated = false;                // there is a newer one
    uint32_t corruptFiles = 0;

    uint32_t created = 0, done = 0, doneBefore = 0, destroyed = 0;     // items
    uint32_t lostLines = 0;
};
constinit Lasting<State> s_state;

bool HasAnnounced()
{
    return s_state->announced.program != FILE_ID_NONE;
}

// The current one, once it is known. Any server may announce a newer one that nobody has: there only the table counts, which is
// signed.
std::optional<FileId> FindProgram()
{
    if (s_state->table)
    {
        const std::optional<FcFile> program = s_state->table->Find(FC_FILE_PROGRAM);
        return program ? program->version : FILE_ID_NONE;
    }
    if (!HasAnnounced() || (s_state->announced.program > DN_PROGRAM_VERSION && CptHasProgramKey()))
        return std::nullopt;
    return s_state->announced.program;
}

void SetOutdated(bool isOutdated)
{
    if (!std::exchange(s_state->isOutdated, isOutdated) && isOutdated)
        LogPrint(LOG_INFO, "File servers have a new version: this client has to be started anew");
}

// Without a sound table or program nothing can be fetched, whatever servers there are.
bool IsHopeless()
{
    return s_state->corruptFiles > LEAST_TRIES + FcSrvCountServers();
}

FcState GetConnectionState()
{
    return IsHopeless() ? FcState::NO_SERVER : FcSrvGetState();
}

// ------------------------------------------------------------------------------------------------ items

void MarkDone(Item& item, bool isWithoutDownload)
{
    if (std::exchange(item.isDone, true))
        return;
    ++s_state->done;
    s_state->doneBefore += isWithoutDownload;
}

// What has come of it was of no use.
void MarkMissing(Item& item)
{
    if (std::exchange(item.isDone, false))
        --s_state->done;
}

void DropIfUnused(Item& item)
{
    if (!item.waiting.empty() || item.flight.IsLinked())
        return;
    MarkDone(item, true);
    ++s_state->destroyed;
    FcArchiveForget(item.file.version);
    delete &item;
}

Item& AddItem(const FcFile& file)
{
    auto* item = new Item(file);
    s_state->items.Insert(*item);
    ++s_state->created;
    return *item;
}

void SetInFlight(Item& item)
{
    s_state->flight.Append(item);
    if (s_state->inFlight++ == 0)
        FcSrvSetBusy(true);
}

void TakeOutOfFlight(Item& item)
{
    s_state->flight.Remove(item);
    if (item.file.version == FILE_ID_NONE)
    {
        delete &item;
        return;
    }
    if (--s_state->inFlight == 0)
        FcSrvSetBusy(false);
    DropIfUnused(item);
}

// What is still wanted is asked for again.
void StartOver()
{
    for (Request* request = s_state->requests.First(); request; request = s_state->requests.Next(*request))
        request->next = 0;
}

// ------------------------------------------------------------------------------------------------ requests

// Ids of requests count for each module context, so that those of a replay are the same.
uint32_t NextKey()
{
    auto key = static_cast<uint32_t>(reinterpret_cast<uintptr_t>(PropGetSlot(PropSlot::FILE_CLIENT)));
    if (++key == 0)
        key = 1;
    PropSetSlot(PropSlot::FILE_CLIENT, reinterpret_cast<void*>(uintptr_t{key}));
    return key;
}

// A replay asks for the same files, but not always in the same frames, and so not always by as many requests.
void Tell(const Request& request)
{
    if (!request.context)
        return;
    for (const FileId base : request.bases)
        EvtSignal(request.context, IdNumber(base));
    if (request.postsEvent)
        EvtPost(request.context, 0, 0, &request.key, sizeof request.key);
}

Request& MakeRequest(uint32_t priority, uint32_t key)
{
    auto* request = new Request;
    request->priority = priority;
    request->key = key;
    request->owner = key ? PropGetContext() : s_state->context;
    request->context = key && PropGetContext() ? EvtGetContext() : nullptr;
    return *request;
}

// Files that others want as well keep the priority that those give them. What was damaged is fetched again for those only.
void Destroy(Request& request)
{
    for (const FcFile& file : request.files)
    {
        Item* item = s_state->items.Find(file.version);
        if (!item || std::erase(item->waiting, &request) == 0)
            continue;
        if (item->waiting.size() == 1 && item->waiting[0]->key == 0)
        {
            delete item->waiting[0];
            item->waiting.clear();
        }
        uint32_t priority = 0;
        for (const Request* other : item->waiting)
            priority = std::max(priority, other->priority);
        FcArchiveLowerPriority(file.version, priority);
        DropIfUnused(*item);
    }
    delete &request;
}

// The request waits for those files that the archive lacks.
void AddFiles(Request& request, std::span<const FcFile> files)
{
    const ExeFileOneCommit together(FileGetBackend(s_state->archive));
    for (const FcFile& file : files)
    {
        const FcPresence presence = FcArchiveCheck(file, request.priority);
        if (presence.isPresent)
            continue;
        Item* item = s_state->items.Find(file.version);
        if (!item)
        {
            item = &AddItem(file);
            if (presence.isPending)
                MarkDone(*item, true);
        }
        item->waiting.push_back(&request);
        request.files.push_back(file);
    }
    request.missing = request.files.size();
    request.isExpanded = true;
    s_state->hasFinished |= request.missing == 0;
}

bool Expand(Request& request)
{
    if (request.isExpanded)
        return true;
    if (!s_state->table)
        return false;
    std::vector<FileId> all;
    if (request.wantsEverything)
        for (const FcFile& file : s_state->table->Files())
            if (file.base != FC_FILE_PROGRAM)
                all.push_back(file.base);
    AddFiles(request, s_state->table->Resolve(request.wantsEverything ? all : request.bases, request.depth));
    return true;
}

// A single file that comes before all others.
Request& AddUrgent(const FcFile& file, uint32_t key)
{
    Request& request = MakeRequest(HIGHEST_PRIORITY, key);
    request.bases = {file.base};
    s_state->requests.Prepend(request);
    AddFiles(request, {&file, 1});
    return request;
}

Request* FindOwn(FileId base)
{
    Request* request = s_state->requests.First();
    while (request && (request->key != 0 || request->missing == 0 || request->files[0].base != base))
        request = s_state->requests.Next(*request);
    return request;
}

// For the file client itself, which may want the same file again and again.
void AddOwn(const FcFile& file)
{
    if (Request* request = FindOwn(file.base))
    {
        request->next = 0;
        s_state->requests.Prepend(*request);
    }
    else
        AddUrgent(file, 0);
}

class Batch
{
public:
    bool IsEmpty() const { return m_count == 0; }
    void Add(const FcWanted& file)
    {
        m_files[m_count++] = file;
        if (m_count == FC_MAX_WANTED)
            Send();
    }
    void Send()
    {
        if (m_count != 0)
            FcSrvSendRequest({m_files, m_count});
        m_count = 0;
    }

private:
    FcWanted m_files[FC_MAX_WANTED];
    size_t m_count = 0;
};

// Who is asked for a table or program that only another one has announced ends the line.
bool HasServer(const FcFile& file)
{
    const FcServerInfo& server = s_state->announced;
    return file.base == FC_FILE_DEPENDENCIES ? file.version == server.dependencies
                                             : file.base != FC_FILE_PROGRAM || file.version == server.program;
}

void SendFilesOf(Request& request, Batch& batch)
{
    for (; request.next < request.files.size(); ++request.next)
    {
        const FcFile& file = request.files[request.next];
        Item* item = s_state->items.Find(file.version);
        if (!item)
            continue;     // is there by now
        if (!HasServer(file))
            continue;
        const FcPresence presence = FcArchiveCheck(file, request.priority);
        if (presence.isPresent || presence.isPending || item->flight.IsLinked() || item->isLast)
            continue;

        // Room for a whole message, or none is begun.
        const size_t room = MOST_IN_FLIGHT - s_state->inFlight;
        if (room == 0 || (batch.IsEmpty() && room < FC_MAX_WANTED))
            return;
        item->reference = item->isWholeNext ? FILE_ID_NONE : presence.reference;
        SetInFlight(*item);
        batch.Add({file.version, item->reference});
    }
}

// With each of these the server is lost, and all that it still owes. So they come one at a time, and take turns: each has a
// request of our own, the one that was damaged last stands in front.
void SendLast(Batch& batch)
{
    for (Request* request = s_state->requests.Last(); request; request = s_state->requests.Prev(*request))
    {
        const bool isOwn = request->key == 0 && request->missing == 1;
        Item* item = isOwn ? s_state->items.Find(request->files[0].version) : nullptr;
        if (!item || !item->isLast)
            continue;
        const FcPresence presence = FcArchiveCheck(item->file, request->priority);
        if (presence.isPresent || presence.isPending)
            continue;
        SetInFlight(*item);
        return batch.Add({item->file.version, FILE_ID_NONE});
    }
}

void SendPending()
{
    Batch batch;
    const bool mayAsk = s_state->isConnected && FcArchiveHasRoom();
    for (Request* request = s_state->requests.First(); request; request = s_state->requests.Next(*request))
    {
        if (!Expand(*request))
            break;
        if (mayAsk)
            SendFilesOf(*request, batch);
    }
    if (mayAsk && s_state->inFlight == 0)
        SendLast(batch);
    batch.Send();
}

void CompleteRequests()
{
    if (!std::exchange(s_state->hasFinished, false))
        return;
    for (Request* request = s_state->requests.First(); request;)
    {
        Request* next = s_state->requests.Next(*request);
        // A program may be there before the table that names it.
        if (request->isExpanded && request->missing == 0 && (request->key == 0 || s_state->table))
        {
            Tell(*request);
            Destroy(*request);
        }
        request = next;
    }
}

// When a module context ends, so do its requests.
void DestroyRequests(void*)
{
    const FcGuard guard(g_fcLock);
    for (Request* request = s_state->requests.First(); request;)
        if (request->key != 0 && request->owner == PropGetContext())
        {
            Destroy(*request);     // and others with it
            request = s_state->requests.First();
        }
        else
            request = s_state->requests.Next(*request);
}
const PropModule s_module(PropSlot::FILE_CLIENT, nullptr, DestroyRequests);

// ------------------------------------------------------------------------------------------------ the table of files

// One that may not be used tells the next one what has to go.
void LoadStoredTable()
{
    ExeArchiveFile* const archive = FileGetBackend(s_state->archive);
    if (CptHasProgramKey())
        FcTakeBack(archive, FC_FILE_DEPENDENCIES);
    const FcFile file = {FcFindCurrent(archive, FC_FILE_DEPENDENCIES), FC_FILE_DEPENDENCIES};
    if (file.version == FILE_ID_NONE)
        return;
    const FileContent content{Owned<HFile>(FileOpenArchiveEntry(s_state->archive, file.version, 0, FILE_ACCESS_READ))};
    FcDepError error;
    if (content && FcIsSigned(file, content.Bytes()))
        s_state->stored = FcDepTable::Load(content.Bytes(), error);
    s_state->tableVersion = file.version;
    if (s_state->stored)
        FcPurgeRemoved(s_state->archive, FC_FILE_DEPENDENCIES, *s_state->stored);
    else
        FcPutAway(archive, FC_FILE_DEPENDENCIES);
}

// On the timer thread, for each server that is selected.
int32_t FindTable(uintptr_t)
{
    FcGuard guard(g_fcLock);
    const FcFile announced = {s_state->announced.dependencies, FC_FILE_DEPENDENCIES};
    const bool isOther = announced.version != s_state->tableVersion;
    if (Request* request = FindOwn(announced.base); request && request->files[0] != announced)
        Destroy(*request);
    if (s_state->stored && !isOther)
    {
        std::unique_ptr<FcDepTable> table = std::move(s_state->stored);
        const HArchive archive = s_state->archive;
        guard.unlock();
        FcTakeBack(FileGetBackend(archive), FC_FILE_DEPENDENCIES);     // another server may have announced a newer one
        FcApplyDependencyTable(std::move(table), announced.version);
        return EXE_TIMER_STOP;
    }
    if (s_state->table && !CptHasProgramKey())
        SetOutdated(isOther);
    else if (s_state->isConnected && (!s_state->table || (isOther && !s_state->isOutdated)))
        AddOwn(announced);
    FcPump();
    return EXE_TIMER_STOP;
}

// The table is needed with the first request.
void FindTableIfDue()
{
    if (!s_state->hasRequested || !s_state->isConnected)
        return;
    if (s_state->tableTimer)
        ExeTimerSet(s_state->tableTimer, 0, 0);
    else
        ExeTimerCreate(&s_state->tableTimer, FindTable, 0, 0, s_state->context);
}
}

// ------------------------------------------------------------------------------------------------ for everybody

void FcStart(HArchive archive, bool useFullNames)
{
    if (!ED_CHECK(!s_state->context))
        return;
    {
        const FcGuard guard(g_fcLock);
        s_state->archive = archive;
        s_state->context = PropContextCreate(PROP_EMPTY);
    }
    FcArchiveStart(archive, s_state->context);
    LoadStoredTable();
    PropContext* const former = PropGetContext();
    PropSetContext(s_state->context);
    FcSrvStart(useFullNames);
    PropSetContext(former);
}

void FcStop()
{
    if (!s_state->context)
        return;
    FcSrvStop();
    if (s_state->tableTimer)
        ExeTimerDestroy(s_state->tableTimer, EXE_TIMER_WAIT);
    FcArchiveStop();

    const FcGuard guard(g_fcLock);
    while (Item* item = s_state->flight.First())
        TakeOutOfFlight(*item);
    while (Request* request = s_state->requests.First())
        Destroy(*request);
    PropContextDestroy(s_state->context);
    std::destroy_at(&*s_state);
    std::construct_at(&*s_state);
    PropSetSlot(PropSlot::FILE_CLIENT, nullptr);     // a replay knows one start only
}

uint32_t FcRequestFiles(std::span<const FileId> files, uint32_t flags)
{
    const FcGuard guard(g_fcLock);
    Request& request = MakeRequest(std::min(flags & FC_PRIORITY, HIGHEST_PRIORITY), NextKey());
    const uint32_t key = request.key;
    request.postsEvent = flags & FC_POST_EVENT;
    request.wantsEverything = flags & FC_EVERYTHING;
    request.depth = flags & FC_ALONE ? FcDepth::ALONE : FcDepth::WITH_NEEDS;
    if (!request.wantsEverything)
        request.bases.assign(files.begin(), files.end());
    if (!s_state->context)     // then there is what there is
    {
        Tell(request);
        delete &request;
        return key;
    }

    Request* behind = s_state->requests.First();
    while (behind && behind->priority >= request.priority)
        behind = s_state->requests.Next(*behind);
    s_state->requests.InsertBefore(behind, request);
    if (!std::exchange(s_state->hasRequested, true))
        FindTableIfDue();
    FcPump();
    return key;
}

uint32_t FcRequestExecutable()
{
    const FcGuard guard(g_fcLock);
    const std::optional<FileId> program = FindProgram();
    if (!ED_CHECK(program))
        return 0;
    const uint32_t key = AddUrgent({*program, FC_FILE_PROGRAM}, NextKey()).key;
    // The table that belongs to it comes first: the next server may still have the old one.
    s_state->hasRequested = true;
    FindTableIfDue();
    return key;
}

namespace
{
Request* FindOwnedRequest(uint32_t key)
{
    Request* request = s_state->requests.First();
    while (request && (request->key != key || request->owner != PropGetContext()))
        request = s_state->requests.Next(*request);
    return request;
}
}

void FcReleaseRequest(uint32_t key)
{
    const FcGuard guard(g_fcLock);
    Request* request = key ? FindOwnedRequest(key) : nullptr;
    if (!request)
        return;
    Destroy(*request);
    if (s_state->requests.IsEmpty() && FcSrvSendCancel())
        s_state->flight.Append(*new Item({}));
    FcPump();
}

void FcForget(std::span<const FileId> files)
{
    const FcGuard guard(g_fcLock);
    ExeArchiveFile* const archive = FileGetBackend(s_state->archive);
    const ExeFileOneCommit together(archive);
    for (const FileId file : files)
        if (FcIsServed({file, file}))
            FcDropContent(archive, file);
    const auto isUnknown = [](FileId file) { return s_state->table && !s_state->table->Find(file); };
    if (!CptHasProgramKey())
        FcForgetTable();
    else if (std::ranges::any_of(files, isUnknown))     // another server may have a newer table
        FcSrvDropServer();
}

void FcForgetTable()
{
    const FcGuard guard(g_fcLock);
    // The next one still purges what only this one names.
    FcPutAway(FileGetBackend(s_state->archive), FC_FILE_DEPENDENCIES);
    s_state->stored.reset();
}

void FcForgetAll()
{
    const FcGuard guard(g_fcLock);
    FcForgetTable();
    FcDropServed(FileGetBackend(s_state->archive));
}

FcState FcGetRequestStatus(uint32_t key)
{
    const FcGuard guard(g_fcLock);
    const bool isWaiting = key ? FindOwnedRequest(key) != nullptr : !s_state->requests.IsEmpty();
    return isWaiting ? GetConnectionState() : FcState::DONE;
}

FcProgram FcGetServerStatus()
{
    const FcGuard guard(g_fcLock);
    const std::optional<FileId> program = FindProgram();
    return {program ? FcState::DONE : GetConnectionState(), program.value_or(FILE_ID_NONE)};
}

bool FcIsOutdated()
{
    const FcGuard guard(g_fcLock);
    return s_state->isOutdated;
}

FcState FcGetProgress(FcProgress& progress)
{
    const FcGuard guard(g_fcLock);
    const FcTransfer transfer = FcSrvGetTransfer();
    progress = {.fileBytesDone = transfer.fileBytesDone,
                .fileBytes = transfer.fileBytes,
                .itemsDone = s_state->done,
                .itemsDoneBefore = s_state->doneBefore,
                .itemsDestroyed = s_state->destroyed,
                .itemsCreated = s_state->created,
                .bytes = transfer.bytes,
                .isGrowing = !HasAnnounced(),
                .lostLines = s_state->lostLines};
    for (const Request* request = s_state->requests.First(); request; request = s_state->requests.Next(*request))
        progress.isGrowing |= !request->isExpanded;
    const bool hasAll = HasAnnounced() && s_state->requests.IsEmpty() && s_state->items.IsEmpty();
    return hasAll ? FcState::DONE : GetConnectionState();
}

void FcSetMode(const FcMode& mode)
{
    FcArchiveSetMode(mode.threshold, mode.isThrottled);
    FcSrvSetWindow(mode.window);
}

uint16_t FcGetPort()
{
    return FcSrvGetPort();
}

// ------------------------------------------------------------------------------------------------ for connections

void FcOnServer(const FcServerInfo& info)
{
    const FcGuard guard(g_fcLock);
    s_state->isConnected = info.program != FILE_ID_NONE;
    if (!s_state->isConnected)
    {
        ++s_state->lostLines;
        // Only this server may have spoken of a newer table.
        if (Request* request = s_state->table ? FindOwn(FC_FILE_DEPENDENCIES) : nullptr)
            Destroy(*request);
        StartOver();
        while (Item* item = s_state->flight.First())
            TakeOutOfFlight(*item);
        return;
    }
    s_state->announced = info;
    s_state->hasRequested |= !FindProgram();     // the table tells
    // A newer table comes first: who has a new version hangs up when asked for files of the old one.
    FindTableIfDue();
}

FcWanted FcGetAwaited(FileId table)
{
    const FcGuard guard(g_fcLock);
    if (table != s_state->announced.dependencies)
        return {table == s_state->tableVersion ? FILE_ID_NONE : table};
    const Item* item = s_state->flight.First();
    while (item && ((item->isDone && !item->isOfRival) || item->waiting.empty()))
        item = s_state->flight.Next(*item);
    return item ? FcWanted{item->file.version, item->reference} : FcWanted{};
}

bool FcGoOnWith(const FcWanted& file)
{
    const FcGuard guard(g_fcLock);
    Item* item = s_state->items.Find(file.version);
    if (!item || item->isDone || item->flight.IsLinked())
        return false;
    item->reference = file.reference;
    SetInFlight(*item);
    return true;
}

bool FcIsOfUse(const FcServerInfo& info)
{
    const FcGuard guard(g_fcLock);
    const FcDepTable* const known = s_state->table ? s_state->table.get() : s_state->stored.get();
    if (!known || !CptHasProgramKey() || info.dependencies > s_state->tableVersion)
        return true;
    const std::optional<FcFile> program = known->Find(FC_FILE_PROGRAM);
    return info.dependencies == s_state->tableVersion && (!program || program->version == info.program);
}

bool FcOnFileReceived(FcReceived&& file)
{
    const FcGuard guard(g_fcLock);
    Item* item = s_state->items.Find(file.version);
    if (!item || !item->flight.IsLinked())
        return false;
    item->line = s_state->lostLines;
    item->isInTurn = s_state->flight.First() == item;
    FcArchiveReceive(std::move(file), item->reference);
    MarkDone(*item, false);
    TakeOutOfFlight(*item);
    FcPump();
    return true;
}

bool FcOnRivalFile(FcReceived&& file, FileId table)
{
    const FcGuard guard(g_fcLock);
    Item* item = s_state->items.Find(file.version);
    const FcFile own = {table, FC_FILE_DEPENDENCIES};
    const bool isNews = file.version == table && !s_state->isOutdated;     // the archive holds one newer table at most
    if (!item && isNews && !FcArchiveCheck(own, HIGHEST_PRIORITY).isPresent)
        item = &AddItem(own);
    if (!item || item->isDone)
        return false;
    item->isOfRival = true;
    MarkDone(*item, false);
    FcArchiveReceive(std::move(file), item->reference);
    return true;
}

bool FcIsBeingJudged(FileId version)
{
    const FcGuard guard(g_fcLock);
    const Item* item = s_state->items.Find(version);
    return item && item->isOfRival;
}

void FcOnCancelReply(FileId last)
{
    const FcGuard guard(g_fcLock);
    // What was asked for up to the first mark, but for those that the server still sends.
    std::vector<Item*> dropped;
    for (Item* item = s_state->flight.First(); item; item = s_state->flight.Next(*item))
    {
        dropped.push_back(item);
        if (item->file.version == FILE_ID_NONE)
            break;
        if (item->file.version == last)
            dropped.clear();
    }
    for (Item* item : dropped)
        TakeOutOfFlight(*item);
    StartOver();
    FcPump();
}

// ------------------------------------------------------------------------------------------------ for stored files

namespace
{
// Another server may have been chosen before it was known what a file is worth.
bool CameFromThisServer(const Item& item)
{
    return item.line == s_state->lostLines;
}

// Whether nothing more is to be done about a file that was of no use.
bool IsOverWith(const FcFile& file)
{
    Item* item = s_state->items.Find(file.version);
    if (item && std::exchange(item->isOfRival, false))     // the selected server may still bring it
    {
        MarkMissing(*item);
        DropIfUnused(*item);     // a table that only this server has announced
        FcSrvOnRivalJudged(file.version, false);
        StartOver();
        FcPump();
        return true;
    }
    // A server may have given its table the id of another file, which is wanted by now.
    if (item && item->file == file && !item->waiting.empty())
        return false;
    FcArchiveForget(file.version);
    return true;
}
}

void FcOnFileGenuine(FileId version)
{
    const FcGuard guard(g_fcLock);
    Item* item = s_state->items.Find(version);
    if (item && std::exchange(item->isOfRival, false))
        return FcSrvOnRivalJudged(version, true);
    // Servers send files in the order in which they were asked for. One that holds back the file that the player waits for
    // could else go on for as long as there are others.
    if (item && item->isInTurn && CameFromThisServer(*item))
        FcSrvOnFileJudged(true);
}

void FcOnFileStored(FileId version)
{
    const FcGuard guard(g_fcLock);
    Item* item = s_state->items.Find(version);
    if (!item)
        return;
    for (Request* request : std::exchange(item->waiting, {}))
        s_state->hasFinished |= --request->missing == 0;
    DropIfUnused(*item);
}

void FcRefetchFile(const FcFile& file)
{
    const FcGuard guard(g_fcLock);
    if (IsOverWith(file))
        return;
    AddOwn(file);
    Item* item = s_state->items.Find(file.version);
    MarkMissing(*item);
    const bool isAgain = std::exchange(item->isWholeNext, true);
    if (CameFromThisServer(*item))
    {
        if (isAgain)     // the next server may have it whole
            item->isLast = std::exchange(item->hasCostLine, true);
        // From here on there may be another server, and the item may have ended.
        const uint32_t line = s_state->lostLines;
        FcSrvOnFileJudged(false);
        if (isAgain && line == s_state->lostLines)
            FcSrvDropServer();
    }
    FcPump();
}

void FcPump()
{
    const FcGuard guard(g_fcLock);
    SendPending();
    CompleteRequests();
}

void FcApplyDependencyTable(std::unique_ptr<FcDepTable> table, FileId version)
{
    FcGuard guard(g_fcLock);
    if (s_state->table)
        return SetOutdated(true);
    const HArchive archive = s_state->archive;
    guard.unlock();
    FcPurgeRemoved(archive, FC_FILE_DEPENDENCIES, *table);
    FcPurgeStale(FileGetBackend(archive), *table);
    guard.lock();
    s_state->stored.reset();
    s_state->table = std::move(table);
    s_state->tableVersion = version;
    s_state->hasFinished = true;     // if a request has waited for it alone
    if (!FcIsOfUse(s_state->announced))
        FcSrvDropServer();
    FindTableIfDue();
    FcPump();
}

void FcReportCorruptFile(const FcFile& file, FcDepError error)
{
    LogPrint(LOG_FAILURE, "File %#x:%#x corrupt (%u)", IdNumber(file.version), IdNumber(file.base),
             static_cast<uint32_t>(error));
    const FcGuard guard(g_fcLock);
    // A server may have called it by the id of another file, which stays.
    if (FileArchiveFindStream(s_state->archive, file.version, FC_STREAM_ARRIVED))
        FcDropContent(FileGetBackend(s_state->archive), file.version);
    if (IsOverWith(file))
        return;
    // Who has a table can do without a newer one.
    const bool isNeeded = !s_state->table || file.base == FC_FILE_PROGRAM;
    s_state->corruptFiles += isNeeded;
    if (isNeeded && IsHopeless())
    {
        LogPrint(LOG_FAILURE, "No server has a sound %s", file.base == FC_FILE_PROGRAM ? "program" : "table of files");
        return;
    }
    Item* item = s_state->items.Find(file.version);
    MarkMissing(*item);
    if (CameFromThisServer(*item))     // and not from the archive
        FcSrvDropServer();
    StartOver();
    FcPump();
}

FcDepTable* FcGetTable()
{
    return s_state->table.get();
}
