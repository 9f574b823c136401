// What the parts of the account client share.
#pragma once

#include "Base/rtl/SortedArray.h"
#include "Client/Account/AcctCli.h"
#include "Client/ClientModule.h"
#include "Client/SlotTable.h"
#include "Events/AccountEvents.h"
#include "Messages/AccountMsg.h"

struct AcctFeature
{
    uint32_t feature = 0;
    uint32_t count = 0, used = 0;
};

// Improvements for characters that are made for matches, with what makes each of them special.
struct AcctPvpItem
{
    uint32_t item = 0;
    std::vector<uint32_t> modifiers;
};
struct AcctPvpItems
{
    SortedArray<AcctPvpItem, &AcctPvpItem::item> items;
    BitSet bits;
};

// Names are paths within the folder of their kind, without an extension.
struct AcctFolder
{
    uint32_t slot = 0;
    AcctTemplateKind kind{};
    std::u16string name;
};
struct AcctTemplate : AcctFolder
{
    // Read when somebody asks.
    std::optional<AcctSkillTemplate> skills;
    std::optional<AcctEquipTemplate> equipment;
};
constexpr uint32_t TEMPLATES_MOST = 16384;
struct AcctTemplates
{
    bool isLoaded[2] = {};     // by kind
    SlotTable<AcctFolder, TEMPLATES_MOST> folders;
    SlotTable<AcctTemplate, TEMPLATES_MOST> templates;
};

struct AcctState
{
    SortedArray<AcctFeature, &AcctFeature::feature> features;
    AcctPvpItems pvpItems, staged;     // the second while a list arrives
    bool arePvpItemsKnown = false;
    BitSet heroes, skills;
    AcctTemplates templates;
};
inline const ClientModule<AcctState, PropSlot::ACCOUNT> s_account;
