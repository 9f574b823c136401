// What a skill list is made of: groups with entries, and the orders in which it can be sorted.
#pragma once

#include "Ui/Game/Shared/Skill/GmCtlSkList.h"

#include <string>

enum class GmSkListView : uint32_t
{
    LARGE_ICONS,
    SMALL_ICONS,
    ROWS,
    COUNT
};

// --- Orders ---

constexpr uint32_t GM_SK_ORDERS = 8;
struct GmSkGroupKey
{
    uint32_t group = 0;     // its number, the same in each order for the same agent
    uint32_t place = 0;     // lower ones come first, and equal ones by their titles
};
GmSkGroupKey GmSkOrderFind(uint32_t order, SkillId skill, AgentId agent);
CodedText GmSkOrderGetTitle(uint32_t order, SkillId skill, AgentId agent);     // of the group that the skill is in

// --- Which groups are open ---

struct GmSkGroupPlace
{
    AgentId agent{};     // whose skills they are
    GmSkListKind kind = GmSkListKind::NONE;
    uint32_t order = 0, group = 0;
};
bool GmSkGroupIsOpen(const GmSkGroupPlace& place);
void GmSkGroupToggle(const GmSkGroupPlace& place);     // posts SkillGroupChanged

// --- A skill in the list ---

struct GmSkListItem : GmSkListEntry
{
    uint32_t copy = 0;     // of those in the list, from 0

    bool operator==(const GmSkListItem& other) const { return skill == other.skill && copy == other.copy; }
};

struct GmSkSorted
{
    GmSkListItem item;
    const std::u16string* name = nullptr;     // empty until it is decoded
    GmSkGroupKey key{};
};
void GmSkOrderSort(uint32_t order, AgentId agent, std::span<GmSkSorted> items);     // finds the keys, too

// --- A group: a header, and entries as long as it is open ---

extern const FrClass GmSkListGroupProc;     // GM_SK_LIST_COMPACT as the list
struct GmSkListGroupLook
{
    CodedText title;
    std::span<const GmSkListItem> items;
    AgentId agent{};
    GmSkListView view{};
    bool isOpen = false;
    GmSkListItem chosen;
};
FR_MESSAGE_LIKE(64, GmSkListGroupMsg, GmSkListGroupLook);
FR_MESSAGE_LIKE(65, GmSkListGroupChosenMsg, GmSkListItem);     // the one that is chosen now, here or elsewhere
FR_MESSAGE(66, GmSkListGroupTitleMsg, const char16_t* title = u"";);
FR_MESSAGE(6, GmSkListGroupToggled);
FR_MESSAGE_LIKE(8, GmSkListItemPressed, GmSkListItem);
