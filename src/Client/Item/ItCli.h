// Items: what the server tells about them, and what they lie in.
//
// Everybody keeps ids. A question about an item that has gone is answered with 0 or an empty text, and a request about it
// sends nothing. Bags are named by their positions in the own inventory. Game thread only.
#pragma once

#include "Base/rtl/Ids.h"
#include "Text/Const/ConstItem.h"
#include "Text/Rules/ItemName.h"

#include <array>
#include <optional>
#include <string>
#include <vector>

void ItCliReset();
void ItCliEnableFileNotify();

// --- What an item is ---

constexpr uint32_t ITEM_KIND_NONE = 1513;
constexpr ProfessionId ITEM_PROFESSION_NONE{11};
struct ItCliItemData
{
    uint32_t file = 0;     // of its art; a composite id with ITEM_COMPOSITE
    uint8_t type = 0;
    uint8_t dye = 0;
    uint16_t color = 0;
    uint32_t amount = 0;
    uint32_t flags = 0;
    uint32_t key = 0;     // that like items share
};
bool ItCliItemExists(ItemId item);
const ItCliItemData& ItCliItemGetData(ItemId item);
uint32_t ItCliItemGetQuantity(ItemId item);
uint32_t ItCliItemGetFlags(ItemId item);
uint32_t ItCliItemGetValue(ItemId item);     // its kind, or ITEM_KIND_NONE
inline constexpr auto& ItCliItemGetKind = ItCliItemGetValue;
uint32_t ItCliItemGetKindByte(ItemId item);
inline constexpr auto& ItCliItemGetKindProfession = ItCliItemGetKindByte;
ProfessionId ItCliItemGetProfession(ItemId item);
uint32_t ItCliItemGetTradeValue(ItemId item);
bool ItCliItemHasInscription(ItemId item);
bool ItCliItemIsSimple(ItemId item);
bool ItCliItemIsEquippable(ItemId item);
uint32_t ItCliItemGetSlotMask(ItemId item);
uint32_t ItCliItemTypeGetSlot(uint32_t type);
std::optional<uint32_t> ItCliItemGetKey(ItemId item);
std::optional<uint32_t> ItCliItemGetKeyB(ItemId item);     // of items that have ITEM_HAS_KEY_B

// --- Names and modifiers ---

struct ItCliNames
{
    CodedText name;
    CodedText description;     // or none
};
CodedText ItCliItemGetName(ItemId item, uint32_t options = 3, uint32_t quantity = 0);     // 0: its own quantity
ItCliNames ItCliItemGetNames(ItemId item, uint32_t options, uint32_t quantity);
ItCliNames ItCliItemGetNamesEx(ItemId item, uint32_t options, uint32_t quantity, uint32_t level);
CodedText ItCliItemGetDescription(ItemId item, uint32_t options = 3, uint32_t level = 0);
CodedText ItCliFormatMoney(uint32_t amount, bool longForm);
CodedText ItCliItemTableGetName(uint32_t row);
ItCliNames ItCliPvpItemGetName(uint32_t row, uint32_t options);
ItCliNames ItCliPvpUnlockGetName(uint32_t row, uint32_t options, std::span<const uint32_t> modifiers);
struct ItCliRequirement
{
    AttributeId attribute{};
    uint32_t value = 0;
};
std::optional<ItCliRequirement> ItCliPvpItemGetRequirement(uint32_t row);

uint32_t ItCliItemGetModifier(ItemId item, uint32_t modifier, uint32_t otherwise);
uint32_t ItCliItemGetModifierLong(ItemId item, uint32_t modifier, uint32_t otherwise);
uint32_t ItCliItemGetDye(ItemId item);
uint32_t ItCliItemGetMod587(ItemId item);     // how it sounds
uint32_t ItCliItemGetMaterial(ItemId item);
uint32_t ItCliItemGetMod598(ItemId item);
uint32_t ItCliItemGetMod606(ItemId item);
inline constexpr auto& ItCliItemGetKitKind = ItCliItemGetMod606;
uint32_t ItCliItemGetMod614(ItemId item);
uint32_t ItCliItemGetPvpRow(ItemId item);
uint32_t ItCliUpgradeGetTargetType(ItemId item);
bool ItCliItemUpgradeFits(ItemId item, ItemId upgrade);

uint32_t ItCliItemGetBookId(ItemId item);
uint32_t ItCliItemGetBookValue(ItemId item);     // a bit for each page that is there
inline constexpr auto& ItCliItemGetBookPages = ItCliItemGetBookValue;
struct ItCliPage
{
    CodedText text, missing, body, clue;
};
std::optional<ItCliPage> ItCliItemGetBookText(ItemId item, uint32_t page);

// --- Where items lie ---

constexpr uint32_t BAG_POSITIONS = 16;
constexpr uint32_t BAG_NONE = 16;     // no position
constexpr uint32_t BAG_ANY = ~0u;     // the first with room
struct ItCliBagSize
{
    uint32_t position = BAG_NONE;     // where the bag is, which is an item too
    uint32_t count = 0;               // of items in it
};
AgentId ItCliItemGetOwner(ItemId item);
uint32_t ItCliItemGetBagIndex(ItemId item);
uint32_t ItCliItemGetSlotIndex(ItemId item);
bool ItCliItemIsPlaced(ItemId item);
ItCliBagSize ItCliItemGetBagSize(ItemId item);
bool ItCliIsBagIndex(uint32_t position);
bool ItCliHasOwnInventory();
AgentId ItCliGetOwnInventoryAgent();
ContainerId ItCliOwnBagGetId(uint32_t position);
ItemId ItCliOwnBagGetItem(uint32_t position);
uint32_t ItCliOwnBagGetItemCount(uint32_t position);
uint32_t ItCliOwnBagGetSlotCount(uint32_t position);
std::vector<ItemId> ItCliOwnBagListItems(uint32_t position);     // by slot
uint32_t ItCliOwnGetStorageCount();
ItemId ItCliFindOwnItemByKey(uint32_t key, ItemId after);     // the next one; none at the end
std::vector<ItemId> ItCliAgentListItems(AgentId agent);

// --- Equipment, weapon sets and gold ---

constexpr uint32_t WEAPON_SETS = 4;
struct ItCliEquipped
{
    ItemId item{};
    bool isShown = false;
};
struct ItCliWeapons
{
    ItemId main{}, off{};
};
struct ItCliEquipSummaryEntry
{
    uint32_t a = 0, b = 0;
    uint32_t count = 0;
    std::array<uint32_t, 3> values{};
    uint32_t d = 0;
};
ItCliEquipped ItCliAgentGetEquippedItem(AgentId agent, uint32_t slot);
uint32_t ItCliItemGetEquipSlot(ItemId item);      // or ITEM_SLOT_NONE
uint32_t ItCliItemGetWeaponSets(ItemId item);     // a bit for each set that it is in
uint32_t ItCliGetActiveWeaponSet();
ItCliWeapons ItCliGetWeaponSet(uint32_t set);
uint32_t ItCliGetGold();
uint32_t ItCliGetStorageGold();
bool ItCliAgentHasEquipSummary(AgentId agent);
std::span<const ItCliEquipSummaryEntry> ItCliAgentGetEquipSummary(AgentId agent);

// --- Requests. Those with an answer say whether anything was sent. ---

bool ItCliRequestMove(ItemId item, uint32_t position, uint32_t slot);
bool ItCliRequestMoveCount(ItemId item, uint32_t count, uint32_t position, uint32_t slot);
void ItCliItemDestroy(ItemId item);
void ItCliItemUse(ItemId item);
void ItCliItemUseOn(ItemId item, ItemId target);
void ItCliItemAcknowledge(ItemId item);
void ItCliRequestItem130(uint32_t value, ItemId item);
inline constexpr auto& ItCliRequestUpgrade = ItCliRequestItem130;
void ItCliRequestAgentItem(AgentId agent, ItemId item);
void ItCliRequestDye(ItemId item, std::span<const ItemId> dyes);
void ItCliRequestTomeUse(ItemId item, SkillId skill);
void ItCliRequestGoldMove(uint32_t carried, uint32_t stored);

void ItCliRequestBagEquip(ItemId bagItem, uint32_t position);
void ItCliRequestBagMove(ItemId bagItem, uint32_t position, uint32_t slot);
void ItCliRequestBagIndex(uint32_t position, uint32_t otherPosition);
void ItCliAuxAcceptAll(uint32_t position);

void ItCliRequestBookOpen(ItemId item);
void ItCliRequestBookItem(ItemId item, ItemId page, uint32_t index);
void ItCliRequestBookPage(ItemId item, uint32_t page, uint32_t position, uint32_t slot);

void ItCliItemSalvageStart(AgentId agent, ItemId kit, ItemId target);
void ItCliSalvageCancel();
void ItCliRequest124();
inline constexpr auto& ItCliSalvageConfirm = ItCliRequest124;
void ItCliSalvageMaterials();
void ItCliSalvageComponent(uint32_t component);
void ItCliUpgradeCancel();
void ItCliUpgradeAccept();

void ItCliRequestEquipSummary(AgentId agent);
void ItCliRequestEquipColor(uint32_t slot, uint32_t color);
struct ItCliPvpItem
{
    uint32_t row = 0;
    std::span<const uint32_t> upgrades;     // at most 3
    uint32_t color = 0;
    uint32_t slot = 0;
    uint32_t c = 0;
};
void ItCliRequestPvpItem(AgentId agent, const ItCliPvpItem& item);
