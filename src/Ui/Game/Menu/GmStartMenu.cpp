#include "Ui/Game/Menu/GmStartMenu.h"

#include "Client/Character/ChCli.h"
#include "Client/Mission/MsCli.h"
#include "Client/Party/PyCli.h"
#include "Text/ActionNames.h"
#include "Text/TextNames.h"
#include "Ui/Game/Menu/GmStartMenuIcon.h"

#include <algorithm>

namespace
{
// What an entry depends on.
enum Needs : uint32_t
{
    // else it isn't offered
    IN_FIELD = 0x1,
    IN_TOWN = 0x2,
    OBSERVING = 0x4,
    NOT_OBSERVING = 0x8,
    // else it can't be chosen
    PLAYING = 0x10,
    OWN_ITEMS = 0x20,
    GROUND = 0x40,
    FROM_TOWN = 0x80,
    NO_BATTLES = 0x100,
    SCORES = 0x200
};

struct Entry
{
    uint32_t group;
    TextId label;
    uint32_t action;
    uint32_t needs;
    GmWindow window;
    PrWindow place;
    uint32_t sign;
};
constexpr Entry ENTRIES[] = {
#define GM_START(name, group, text, action, needs, window, place, sign)                                                \
    {group, text, action, needs, GmWindow::window, PR_WINDOW_##place, sign},
#include "Ui/Game/Shared/Window/GmStartRows.inc"
};
static_assert(std::ranges::is_sorted(ENTRIES, {}, &Entry::group));

const Entry& Get(uint32_t entry)
{
    return ENTRIES[ED_CHECK(entry < GM_START_ENTRIES) ? entry : 0];
}

bool IsWhole(uint32_t needs, uint32_t need, bool isThere)
{
    return !(needs & need) || isThere;
}

bool HasScores()
{
    const bool isMatch = MsCliGetInstanceKind() == InstanceKind::FIELD && MsCliGetMapFlags() & MISSION_HAS_MATCHES;
    return isMatch || std::ranges::count(CharCliScoreEnumColumns(), 0u) > 0;
}

void Store(uint32_t entry, const PrWindowPlacement& placement)
{
    PrSetWindowPlacement(Get(entry).place, placement);
}
}

// --- Entries ---

CodedText GmStartMenuGetLabel(uint32_t entry)
{
    return entry == GM_START_SKILLS && MsCliHasFixedSkills() ? CodedText(TEXT_SKILLS_4) : CodedText(Get(entry).label);
}

uint32_t GmStartMenuGetGroup(uint32_t entry)
{
    return Get(entry).group;
}

uint32_t GmStartMenuGetSign(uint32_t entry)
{
    return Get(entry).sign;
}

GmWindow GmStartMenuGetWindow(uint32_t entry)
{
    return Get(entry).window;
}

bool GmStartMenuIsVisible(uint32_t entry)
{
    const Entry& row = Get(entry);
    const InstanceKind kind = MsCliGetInstanceKind();
    return IsWhole(row.needs, IN_FIELD, kind == InstanceKind::FIELD) &&
           IsWhole(row.needs, IN_TOWN, kind == InstanceKind::TOWN) &&
           IsWhole(row.needs, OBSERVING, MsCliIsObserving()) && IsWhole(row.needs, NOT_OBSERVING, !MsCliIsObserving());
}

bool GmStartMenuIsEnabled(uint32_t entry)
{
    const uint32_t needs = Get(entry).needs;
    const InstanceKind kind = MsCliGetInstanceKind();
    return IsWhole(needs, PLAYING, !MsCliIsObserving()) &&
           IsWhole(needs, OWN_ITEMS, kind != InstanceKind::FIELD || !MsCliHasFixedSkills()) &&
           IsWhole(needs, GROUND, MsCliGetMapKind() != MISSION_GUILD_HALL) &&
           IsWhole(needs, FROM_TOWN, kind == InstanceKind::TOWN) &&
           IsWhole(needs, NO_BATTLES, !(MsCliGetMapFlags() & MISSION_HAS_BATTLES)) &&
           (!(needs & SCORES) || HasScores());
}

bool GmStartMenuIsAvailable(uint32_t entry)
{
    return GmStartMenuIsVisible(entry) && GmStartMenuIsEnabled(entry) &&
           (entry != GM_START_PARTY_SEARCH || PyCliGetOwnPartyId() != PartyId{});
}

GmStartMenuKey GmStartMenuGetKey(uint32_t entry)
{
    const uint32_t action = Get(entry).action;
    return {action, FrKeyMapFind(action)};
}

uint32_t GmStartMenuFindByAction(uint32_t action, uint32_t& counter)
{
    uint32_t passed = 0;
    for (uint32_t entry = 0; entry < GM_START_ENTRIES; ++entry)
        if (ENTRIES[entry].action == action && passed++ == counter)
        {
            ++counter;
            return entry;
        }
    return GM_START_ENTRIES;
}

// --- Icons on the screen ---

PrWindow GmStartMenuPlacementPref(uint32_t entry)
{
    return Get(entry).place;
}

bool GmStartMenuHasShortcut(uint32_t entry)
{
    return !PrIsWindowPlacementDefault(Get(entry).place);
}

FrameId GmStartMenuCreateShortcut(uint32_t entry, FrameId parent, uint32_t id)
{
    if (!ED_CHECK(entry < GM_START_ENTRIES))
        return {};
    FrDestroy(FrGetChild(parent, id));
    return FrCreate(parent, {.id = id, .proc = &GmStartMenuIconProc, .parameter = entry});
}

FrameId GmStartMenuRestoreShortcut(uint32_t entry, FrameId parent, uint32_t id)
{
    const FrameId icon = GmStartMenuCreateShortcut(entry, parent, id);
    PrWindowPlacement stored;
    PrGetWindowPlacement(Get(entry).place, &stored);
    FrPlacementRecord record;
    PrWindowPlacementToFrame(stored, &record);
    FrSetPlacementRecord(icon, record);
    FrSetSize(icon, FrMeasure(icon));     // a server may have stored one that lies over the whole world
    return icon;
}

FrameId GmStartMenuPlaceShortcut(uint32_t entry, FrameId parent, uint32_t id, Vec2 point)
{
    const FrameId icon = GmStartMenuCreateShortcut(entry, parent, id);
    const FrArea size = FrMeasure(icon), room = FrGetSize(parent);
    const uint32_t anchors = PrChooseAnchors({point.x, point.y}, {size.width, size.height}, {room.width, room.height});
    FrSetPlacementEx(icon, {point.x, point.y, point.x + size.width, point.y + size.height}, anchors);

    PrWindowPlacement placement;
    PrWindowPlacementFromFrame(Get(entry).place, FrGetPlacementRecord(icon), &placement);
    placement.flags = (placement.flags | PR_PLACEMENT_VISIBLE) & ~uint32_t{PR_PLACEMENT_DEFAULT};
    Store(entry, placement);
    return icon;
}

void GmStartMenuRemoveShortcut(uint32_t entry, FrameId parent, uint32_t id)
{
    FrDestroy(FrGetChild(parent, id));
    Store(entry, {PR_PLACEMENT_VISIBLE | PR_PLACEMENT_DEFAULT, 0, 0, 0, 0});
}
