// What items are called and what is told about them, as coded strings.
//
// A server sends an item's base name, its type and flags, and words for all that modifies it. What it sends is outside
// data: a word that makes no sense is skipped.
#pragma once

#include "Text/Rules/ItemType.h"

enum ItemNameOptions : uint32_t
{
    ITEM_NAME_COLORED = 0x1,
    ITEM_NAME_WITH_QUANTITY =
        0x2,     // this one, INSCRIPTION and FIXED are for the item client, which has what they tell
    ITEM_NAME_INSCRIPTION = 0x4,
    ITEM_NAME_TRADE_VALUE = 0x8,     // shows tradeValue, if there is one
    ITEM_NAME_FIXED = 0x10,          // says that it can't be moved
    ITEM_NAME_USE_HINT = 0x20,
    ITEM_NAME_KIND = 0x40,     // says what the item is for
    ITEM_NAME_VALUE = 0x80,
    ITEM_NAME_FULL = 0xFF,       // all that an item has by itself
    ITEM_NAME_BARE = 0x100,      // without prefix, suffix and inscription
    ITEM_NAME_WARN = 0x200,      // marks unfulfilled needs
    ITEM_NAME_PLURAL = 0x400     // whatever the quantity
};

struct ItemNameRequest
{
    CodedText baseName;
    uint32_t quantity = 1;
    uint32_t type = 0;
    uint32_t level = 0;       // of an item that grows, up to 20; 0 shows the range of its values
    uint32_t options = 0;     // ItemNameOptions
    uint32_t flags = 0;       // ItemFlags
    uint32_t value = 0;       // in gold, of a single one
    uint32_t tradeValue = 0;
    std::span<const uint32_t> modifiers;
};

// In scratch buffers.
struct ItemNames
{
    CodedText name;     // with the quantity
    CodedText singleName;
    CodedText description;     // null when there is nothing to tell
};
ItemNames ItemNameBuild(const ItemNameRequest& request);

// An amount of gold. The long form joins thousands and the rest with a word.
CodedText ItemNameFormatPrice(uint32_t amount, bool longForm);
