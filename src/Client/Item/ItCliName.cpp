// What items are called and what is told about them, their modifiers, and the pages of books.
//
// Hundreds of items arrive with a map, and most names are never read: texts are composed when somebody asks, and kept until
// the item changes.
#include "Client/Item/ItCliInt.h"

#include "Text/Const/ConstAttrib.h"
#include "Text/Const/ConstItemPvp.h"
#include "Text/Rules/ItemModifier.h"
#include "Text/TextNames.h"

namespace
{
constexpr uint32_t OWN_OPTIONS = ITEM_NAME_WITH_QUANTITY | ITEM_NAME_INSCRIPTION | ITEM_NAME_FIXED;
constexpr uint32_t COLORED_WITH_QUANTITY = ITEM_NAME_COLORED | ITEM_NAME_WITH_QUANTITY;
constexpr uint32_t DESCRIPTION_OPTIONS = ITEM_NAME_FULL & ~OWN_OPTIONS & ~uint32_t{ITEM_NAME_TRADE_VALUE};

constexpr uint32_t DYE_NONE = 14;

// --- Modifiers ---

template <typename Read>
uint32_t ReadModifier(ItemId id, uint32_t kind, uint32_t otherwise, Read read)
{
    if (const ItCliItem* item = ItCliFind(id))
        for (const uint32_t word : item->modifiers)
            if (const ItemModifier modifier(word); modifier.Kind() == kind)
                return read(modifier);
    return otherwise;
}

// --- Names ---

ItemNames Compose(const ItCliItem& item, uint32_t options, uint32_t quantity, uint32_t level)
{
    return ItemNameBuild({.baseName = item.baseName.empty() ? CodedText(TEXT_UNNAMED) : ClientText(item.baseName),
                          .quantity = quantity ? quantity : item.quantity,
                          .type = item.data.type,
                          .level = level,
                          .options = options & ~OWN_OPTIONS,
                          .flags = item.data.flags,
                          .value = item.data.amount,
                          .tradeValue = item.tradeValue,
                          .modifiers = item.modifiers});
}

std::u16string Keep(CodedText text)
{
    return text ? std::u16string(text) : std::u16string();
}

const ItCliItemTexts& GetTexts(ItCliItem& item)
{
    if (!item.texts)
    {
        const ItemNames names = Compose(item, ITEM_NAME_FULL, 0, 0);
        item.texts = std::make_unique<ItCliItemTexts>(
            ItCliItemTexts{Keep(names.name), Keep(names.singleName), Keep(names.description)});
    }
    return *item.texts;
}

// Its hand holds a weapon that takes both, or what is carried.
bool IsIdle(const ItCliItem& item)
{
    const uint32_t slot = ItCliItemGetEquipSlot(item.id);
    return slot < HANDS && !ItCliAgentGetEquippedItem(ItCliItemGetOwner(item.id), slot).isShown;
}

CodedText AddNotes(const ItCliItem& item, uint32_t options, CodedText description)
{
    if (options & ITEM_NAME_INSCRIPTION && !item.inscription.empty())
        description = TextJoin(description, TEXT_LINE_BREAK, {TEXT_QUOTED, Lit1(item.inscription.c_str())});
    if (options & ITEM_NAME_FIXED && item.data.flags & ITEM_FIXED)
        description = TextJoin(description, TEXT_LINE_BREAK, TEXT_ITEM_NOT_MOVED);
    if (options & ITEM_NAME_FIXED && IsIdle(item))
        description = TextJoin(description, TEXT_LINE_BREAK, TEXT_OF_NO_USE_WITH_FULL_HANDS);
    return description;
}

ItCliItem* FindDescribed(ItemId id)
{
    ItCliItem* item = ItCliFind(id);
    return item && item->hasDetails ? item : nullptr;
}

// Whether the texts that are kept show what is wanted: they have all of the first eight options, and none of the others.
bool IsKept(uint32_t options, uint32_t needed)
{
    return (options & needed) == needed && !(options & ~ITEM_NAME_FULL);
}

ItCliNames ComposePvp(TextId name, uint32_t type, uint32_t flags, uint32_t options, std::span<const uint32_t> modifiers)
{
    const ItemNames names = ItemNameBuild({.baseName = name,
                                           .type = type,
                                           .options = options & ~OWN_OPTIONS,
                                           .flags = flags & ~ITEM_HAS_VALUE,
                                           .modifiers = modifiers});
    return {names.name, names.description};
}

struct Receiver
{
    static void On(const In::BookTexts& in)
    {
        Array<ItCliPageTexts>* pages = s_items->books.Get(in.row);
        constexpr uint32_t PAGES_MOST = 256;
        if (!pages || in.column >= PAGES_MOST)
            return ClientRefuse(in);
        while (pages->Count() <= in.column)
            pages->Add(ItCliPageTexts{});
        for (size_t i = 0; i < in.texts.size(); ++i)
            (*pages)[in.column].texts[i] = ClientKeepText(in.texts[i]);
    }
};
const GameReceiver<Receiver> s_receiver;
}

CodedText ItCliItemGetName(ItemId id, uint32_t options, uint32_t quantity)
{
    ItCliItem* item = FindDescribed(id);
    if (!item)
        return TEXT_EMPTY;
    if (IsKept(options, COLORED_WITH_QUANTITY) && !quantity)
        return ClientText(GetTexts(*item).name);
    const ItemNames names = Compose(*item, options, quantity, 0);
    return options & ITEM_NAME_WITH_QUANTITY ? names.name : names.singleName;
}

ItCliNames ItCliItemGetNames(ItemId item, uint32_t options, uint32_t quantity)
{
    return ItCliItemGetNamesEx(item, options, quantity, 0);
}

ItCliNames ItCliItemGetNamesEx(ItemId id, uint32_t options, uint32_t quantity, uint32_t level)
{
    ItCliItem* item = FindDescribed(id);
    if (!item)
        return {TEXT_EMPTY, {}};
    const bool withQuantity = options & ITEM_NAME_WITH_QUANTITY;
    ItCliNames names;
    if (IsKept(options, ITEM_NAME_FULL & ~ITEM_NAME_WITH_QUANTITY) && !quantity && !level)
    {
        const ItCliItemTexts& texts = GetTexts(*item);
        names = {ClientText(withQuantity ? texts.name : texts.singleName), ClientText(texts.description)};
    }
    else
    {
        const ItemNames composed = Compose(*item, options, quantity, level);
        names = {withQuantity ? composed.name : composed.singleName, composed.description};
    }
    names.description = AddNotes(*item, options, names.description);
    return names;
}

CodedText ItCliItemGetDescription(ItemId id, uint32_t options, uint32_t level)
{
    ItCliItem* item = FindDescribed(id);
    if (!item)
        return {};
    const bool isKept =
        IsKept(options, DESCRIPTION_OPTIONS) && !level && (options & ITEM_NAME_TRADE_VALUE || !item->tradeValue);
    const CodedText description =
        isKept ? ClientText(GetTexts(*item).description) : Compose(*item, options, 0, level).description;
    return AddNotes(*item, options, description);
}

CodedText ItCliFormatMoney(uint32_t amount, bool longForm)
{
    return ItemNameFormatPrice(amount, longForm);
}

CodedText ItCliItemTableGetName(uint32_t row)
{
    return ED_CHECK(row < ITEM_KINDS) ? CodedText(ConstItemGetKind(row).name) : CodedText(TEXT_EMPTY);
}

ItCliNames ItCliPvpItemGetName(uint32_t row, uint32_t options)
{
    if (!ED_CHECK(row < PVP_ITEMS))
        return {TEXT_EMPTY, {}};
    const ConstPvpItem& item = ConstItemPvpGetItem(row);
    return ComposePvp(item.name, item.type, item.flags, options, item.modifiers);
}

ItCliNames ItCliPvpUnlockGetName(uint32_t row, uint32_t options, std::span<const uint32_t> modifiers)
{
    if (!ED_CHECK(row < PVP_UNLOCKS))
        return {TEXT_EMPTY, {}};
    const ConstPvpUnlock& unlock = ConstItemPvpGetUnlock(row);
    // Servers that send none mean those of the table, which tell one handle from another.
    return ComposePvp(unlock.name, ITEM_TYPE_UPGRADE, unlock.flags, options,
                      modifiers.empty() ? unlock.modifiers : modifiers);
}

std::optional<ItCliRequirement> ItCliPvpItemGetRequirement(uint32_t row)
{
    if (!ED_CHECK(row < PVP_ITEMS))
        return {};
    for (const uint32_t kind : {MODIFIER_NEEDS, MODIFIER_NEEDS_OLD})
        for (const uint32_t word : ConstItemPvpGetItem(row).modifiers)
            if (const ItemModifier modifier(word); modifier.Kind() == kind && modifier.A() < ATTRIB_COUNT)
                return ItCliRequirement{AttributeId{modifier.A()}, modifier.B()};
    return {};
}

uint32_t ItCliItemGetModifier(ItemId item, uint32_t modifier, uint32_t otherwise)
{
    return ReadModifier(item, modifier, otherwise, [](ItemModifier word) { return word.A(); });
}

uint32_t ItCliItemGetModifierLong(ItemId item, uint32_t modifier, uint32_t otherwise)
{
    return ReadModifier(item, modifier, otherwise, [](ItemModifier word) { return word.Long(); });
}

uint32_t ItCliItemGetDye(ItemId item)
{
    return ItCliItemGetModifierLong(item, MODIFIER_DYE, DYE_NONE);
}

uint32_t ItCliItemGetMod587(ItemId item)
{
    return ItCliItemGetModifier(item, MODIFIER_SOUND, 14);
}

uint32_t ItCliItemGetMaterial(ItemId item)
{
    return ItCliItemGetModifier(item, MODIFIER_MATERIAL, ITEM_KINDS);
}

uint32_t ItCliItemGetMod598(ItemId item)
{
    return ItCliItemGetModifierLong(item, MODIFIER_RAISED, 0);
}

uint32_t ItCliItemGetMod606(ItemId item)
{
    return ItCliItemGetModifier(item, MODIFIER_KIT, 8);
}

uint32_t ItCliItemGetMod614(ItemId item)
{
    return ItCliItemGetModifierLong(item, MODIFIER_VALUE_614, 0);
}

uint32_t ItCliItemGetPvpRow(ItemId item)
{
    if (!(ItCliItemGetFlags(item) & ITEM_FOR_MATCHES))
        return 0;
    const uint32_t row = ItCliItemGetModifierLong(item, MODIFIER_MATCH_ROW, 0);
    return row < PVP_ITEMS && ConstItemPvpGetItem(row).valid ? row : 0;
}

uint32_t ItCliUpgradeGetTargetType(ItemId item)
{
    return ItCliItemGetData(item).type == ITEM_TYPE_UPGRADE
               ? ItCliItemGetModifier(item, MODIFIER_UPGRADES, ITEM_TYPE_NONE)
               : uint32_t{ITEM_TYPE_NONE};
}

bool ItCliItemUpgradeFits(ItemId itemId, ItemId upgradeId)
{
    const ItCliItem* item = FindDescribed(itemId);
    const ItCliItem* upgrade = FindDescribed(upgradeId);
    if (!item || !upgrade || upgrade->data.type != ITEM_TYPE_UPGRADE ||
        (upgrade->profession != ITEM_PROFESSION_NONE && upgrade->profession != item->profession) ||
        !ItemTypeFitsUpgrade(upgrade->data.flags, item->data.type, item->data.flags, true))
        return false;
    return std::any_of(upgrade->modifiers.begin(), upgrade->modifiers.end(),
                       [&](uint32_t word)
                       {
                           const ItemModifier modifier(word);
                           return modifier.Kind() == MODIFIER_UPGRADES &&
                                  ItemTypeMatches(modifier.A(), item->data.type);
                       });
}

uint32_t ItCliItemGetBookId(ItemId item)
{
    return ItCliItemGetModifierLong(item, MODIFIER_BOOK, BOOK_NONE);
}

uint32_t ItCliItemGetBookValue(ItemId item)
{
    return ItCliItemGetModifierLong(item, MODIFIER_BOOK_PAGES, 0);
}

std::optional<ItCliPage> ItCliItemGetBookText(ItemId item, uint32_t page)
{
    const Array<ItCliPageTexts>* pages = s_items->books.Find(ItCliItemGetBookId(item));
    if (!pages || page >= pages->Count())
        return {};
    const auto& texts = (*pages)[page].texts;
    return ItCliPage{ClientText(texts[0]), ClientText(texts[1]), ClientText(texts[2]), ClientText(texts[3])};
}
