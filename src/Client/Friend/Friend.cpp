#include "Client/Friend/Friend.h"

#include "Client/Character/ChCli.h"
#include "Client/Chat/CommCli.h"
#include "Client/Chat/CtChat.h"
#include "Client/ClientModule.h"
#include "Client/SlotTable.h"
#include "Events/FriendEvents.h"
#include "Net/Client/GcApi.h"
#include "Net/Client/GcReply.h"

#include <algorithm>
#include <optional>

namespace
{
constexpr uint32_t ENTRIES_MOST = 4096;
constexpr uint32_t HANDLER_PRIORITY = 1;     // before those who list the friends when one changes

SlotTable<FriendEntry, ENTRIES_MOST> s_entries;
FriendStatus s_ownStatus = FriendStatus::OFFLINE;     // until somebody is played

// Lists of people whom the player met; the server doesn't know them. They leave room for those whom it does.
constexpr uint32_t KEPT_MOST = 1024;     // on each
bool IsKeptHere(FriendKind kind)
{
    return kind == FriendKind::MET || kind == FriendKind::TRADED;
}

uint32_t FriendKindToWire(FriendKind kind)
{
    return std::min(static_cast<uint32_t>(kind), 3u);
}

// None: the kind stays.
std::optional<FriendKind> FriendKindFromWire(uint32_t kind)
{
    return kind <= static_cast<uint32_t>(FriendKind::IGNORED) ? std::optional(static_cast<FriendKind>(kind))
                                                              : std::nullopt;
}

uint32_t FriendStatusToWire(FriendStatus status)
{
    return std::min(static_cast<uint32_t>(status), static_cast<uint32_t>(FriendStatus::UNKNOWN));
}

FriendStatus FriendStatusFromWire(uint32_t status)
{
    return static_cast<FriendStatus>(std::min(status, static_cast<uint32_t>(FriendStatus::UNKNOWN)));
}

FriendEntry* FindEntry(const char16_t* name)
{
    return s_entries.Find([&](const FriendEntry& entry) { return !StrCompareW(entry.name, name); });
}

void FriendTableSetCharName(FriendEntry& entry, const char16_t* character)
{
    if (*character)
        StrCopyW(entry.character, character, FRIEND_NAME);
}

// In place of one with the same name. A full table takes nobody.
void Add(FriendKind kind, FriendStatus status, const char16_t* name, const char16_t* character)
{
    if (const FriendEntry* old = FindEntry(name))
        s_entries.Remove(old->slot);
    FriendEntry entry{.kind = kind, .status = status};
    StrCopyW(entry.name, name, FRIEND_NAME);
    FriendTableSetCharName(entry, *character ? character : name);
    if (const FriendEntry* added = s_entries.Add(entry))
        GamePost(FriendAdded{added});
}

void Remove(uint32_t slot)
{
    s_entries.Remove(slot);
    GamePost(FriendRemoved{slot});
}

// Tells of a change with what was before it.
template <typename Change>
void ChangeEntry(FriendEntry& entry, Change change)
{
    FriendChanged event{&entry, static_cast<uint32_t>(entry.kind), static_cast<uint32_t>(entry.status)};
    change();
    GamePost(event);
}

// --- What the authentication server tells ---

void OnList(const GcFriendReply& in)
{
    if (in.result)
    {
        if (const TextId text = CommCliResultText(in.result); text != TextId{})
            CommCliShowText(CHAT_ERROR, TextEncodeString(text, {Lit1(in.name)}));
        GamePost(FriendRefused{});
        return;
    }
    const std::optional<FriendKind> kind = FriendKindFromWire(in.listKind);
    FriendEntry* entry = FindEntry(in.name);
    if (!entry)
    {
        if (kind && kind != FriendKind::NONE && *in.name)
            Add(*kind, FriendStatus::UNKNOWN, in.name, in.character);
        return;
    }
    if (kind == FriendKind::NONE)
        return Remove(entry->slot);
    ChangeEntry(*entry,
                [&]
                {
                    FriendTableSetCharName(*entry, in.character);
                    if (kind)
                        entry->kind = *kind;
                });
}

void FriendOnAppEvent(const EvtInfo&, const void* event)
{
    if (const auto* list = GcEventAs<GcFriendReply>(event))
        OnList(*list);
    else if (const auto* place = GcEventAs<GcStatusNotice>(event))
    {
        if (FriendEntry* entry = FindEntry(place->name))
            ChangeEntry(*entry, [&] { entry->location = place->location; });
    }
    else if (const auto* status = GcEventAs<GcNamesNotice>(event))
        if (FriendEntry* entry = FindEntry(status->name))
            ChangeEntry(*entry,
                        [&]
                        {
                            entry->status = FriendStatusFromWire(status->value);
                            FriendTableSetCharName(*entry, status->secondName);
                        });
}
}

void FriendStartup()
{
    FriendListReset();
    EvtRegisterHandler(EvtType::APPLICATION, FriendOnAppEvent, HANDLER_PRIORITY);
}

void FriendShutdown()
{
    FriendSetPlayerStatus(FriendStatus::OFFLINE);
    EvtUnregisterHandler(EvtType::APPLICATION, FriendOnAppEvent);
    FriendListReset();
}

void FriendListReset()
{
    s_entries = {};
    s_ownStatus = FriendStatus::OFFLINE;
}

void FriendListAdd(const char16_t* character, const char16_t* name, FriendKind kind)
{
    if (!ED_CHECK(character && *character && name && *name && kind <= FriendKind::TRADED))
        return;
    if (!IsKeptHere(kind))
        GcRequestFriendByNames(character, name, FriendKindToWire(kind));
    else if (!FriendListFind(name) && FriendListCount(kind) < KEPT_MOST)
        Add(kind, FriendStatus::ONLINE, name, character);
}

void FriendListAddPlayer(PlayerId player, FriendKind kind)
{
    const char16_t* shown = CharCliPlayerGetPlainName(player);
    if (const std::u16string name = shown ? CtParseToken(shown) : u""; !name.empty())
        FriendListAdd(name.c_str(), name.c_str(), kind);
}

void FriendListRemove(uint32_t slot)
{
    const FriendEntry* entry = s_entries.Get(slot);
    if (!entry)
        return;     // the server was faster
    if (IsKeptHere(entry->kind))
        Remove(slot);
    else
        GcRequestFriendByName(entry->name, FriendKindToWire(FriendKind::NONE));
}

void FriendListMove(uint32_t slot, FriendKind kind)
{
    FriendEntry* entry = s_entries.Get(slot);
    if (!entry || !ED_CHECK(kind <= FriendKind::TRADED))
        return;
    if (kind == FriendKind::IGNORED)
        entry->location = 0;
    if (!IsKeptHere(entry->kind))
        return GcRequestFriendByName(entry->name, FriendKindToWire(kind));
    GcRequestFriendByNames(entry->character, entry->name, FriendKindToWire(kind));
    Remove(slot);
}

const FriendEntry* FriendListEnum(uint32_t& cursor)
{
    return s_entries.Next(cursor);
}

const FriendEntry* FriendListGet(uint32_t slot)
{
    const FriendEntry* entry = s_entries.Get(slot);
    return ED_CHECK(entry) ? entry : nullptr;
}

const FriendEntry* FriendListFind(const char16_t* name)
{
    return FindEntry(name);
}

uint32_t FriendListCount(FriendKind kind)
{
    return s_entries.Count([&](const FriendEntry& entry) { return entry.kind == kind; });
}

bool FriendIsIgnored(const char16_t* character)
{
    return s_entries.Find([&](const FriendEntry& entry)
                          { return entry.kind == FriendKind::IGNORED && !StrCompareW(entry.character, character); });
}

void FriendSetPlayerStatus(FriendStatus status)
{
    if (!ED_CHECK(status < FriendStatus::UNKNOWN))
        return;
    s_ownStatus = status;
    GcSetPlayerStatus(FriendStatusToWire(status));
}

FriendStatus FriendGetPlayerStatus()
{
    return s_ownStatus;
}
