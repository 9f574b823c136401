#include "Ui/Game/Shared/Item/InvDrop.h"

#include "Client/Chat/CommCli.h"
#include "Client/Item/ItCli.h"
#include "Events/ItemEvents.h"
#include "Events/WindowEvents.h"
#include "Messages/ItemModifierKind.h"
#include "Messages/KitKind.h"
#include "Text/TextNames.h"
#include "Ui/ArtNames.h"
#include "Ui/Frame/FrCursor.h"
#include "Ui/Game/Shared/Item/GmItemHelpers.h"
#include "Ui/Game/Shared/Item/GmItemUses.h"
#include "Ui/Game/Shared/Item/InvSlot.h"
#include "Ui/Shell/UiApi.h"

#include <algorithm>

namespace
{
constexpr FileId KIT_USED{91622}, DYE_USED{91632};

uint32_t FlagsOf(ItemId item)
{
    return ItCliItemGetData(item).flags;
}

// --- Put there ---

bool Splits(const FrDrag& what)
{
    return what.modifiers >> KEY_SHIFT & 1;
}
void PutPage(const FrDrag& what, const InvTarget& onto)
{
    const GmDragPage& page = *what.As<GmDragPage>();
    FrNotifyParent(onto.slot, InvSlotPageDropped{page.book, page.page});
}
void Put(const FrDrag& what, const InvTarget& onto)
{
    FrNotifyParent(onto.slot, InvSlotDropped{what.As<GmDragItem>()->item, Splits(what)});
}
void Wear(const FrDrag& what, const InvTarget& onto)
{
    FrNotifyParent(onto.slot, InvSlotWorn{what.As<GmDragItem>()->item});
}

InvDrop FindForItem(const GmDragItem& what, const InvTarget& onto)
{
    const bool isWearable = ItCliItemIsEquippable(what.item), isFree = onto.item == ItemId{};
    const ItCliBagSize under = ItCliItemGetBagSize(onto.item);
    if (!what.isBag && isWearable && ItCliItemGetSlotMask(what.item) & onto.positions && !(onto.flags & INV_SLOT_HELD))
        return {GM_DRAG_EQUIP, Wear};

    const uint32_t wanted = !what.isBag                                 ? INV_SLOT_TAKES_ITEMS
                            : ItCliItemGetBagSize(what.item).count == 0 ? INV_SLOT_TAKES_EMPTY_BAGS
                                                                        : INV_SLOT_TAKES_FULL_BAGS;
    const bool isWorn = ItCliItemGetEquipSlot(what.item) != ITEM_SLOT_NONE;
    if (wanted == INV_SLOT_TAKES_FULL_BAGS &&
        (onto.flags & (wanted | INV_SLOT_TAKES_EMPTY_BAGS)) == INV_SLOT_TAKES_EMPTY_BAGS)
        return {GM_DRAG_MOUNTED_BAG, Put};     // whoever moves it tells why it stays
    if (!(onto.flags & wanted))
        return {under.position != BAG_NONE ? GM_DRAG_MOUNTED_BAG : GM_DRAG_REFUSED};
    if (what.item == onto.item || (!isFree && under.position == INV_BAG_EQUIPMENT && !isWearable) ||
        (!what.isBag && !isFree && isWorn && onto.flags & INV_SLOT_NO_EXCHANGE))
        return {};
    return {GM_DRAG_PUT, Put};
}

// --- Used on the item ---

// What an upgrade sounds like follows from the type of item that it is for, and from whether it is a prefix or a suffix.
FileId UpgradeSoundOf(ItemId upgrade)
{
    constexpr FileId USUAL{144762};
    struct Sounds
    {
        uint32_t type;
        FileId prefix, suffix;
    };
    constexpr Sounds SOUNDS[] = {
        {ITEM_TYPE_CLUB, FileId{144763}, FileId{144764}},   {ITEM_TYPE_LONGBOW, FileId{144765}, FileId{144766}},
        {ITEM_TYPE_MAUL, FileId{144767}, FileId{144768}},   {ITEM_TYPE_QUARTERSTAFF, FileId{144769}, FileId{144770}},
        {ITEM_TYPE_BLADE, FileId{144771}, FileId{144772}},  {ITEM_TYPE_TWIN_KNIVES, FileId{144771}, FileId{144772}},
        {ITEM_TYPE_GLAIVE, FileId{144770}, FileId{144770}}, {ITEM_TYPE_JAVELIN, FileId{144770}, FileId{144770}},
    };
    const uint32_t type = ItCliItemGetModifier(upgrade, MODIFIER_UPGRADES, ITEM_TYPE_NONE), flags = FlagsOf(upgrade);
    const auto row = std::ranges::find(SOUNDS, type, &Sounds::type);
    if (row == std::end(SOUNDS))
        return USUAL;
    return flags & ITEM_UPGRADE_PREFIX ? row->prefix : flags & ITEM_UPGRADE_SUFFIX ? row->suffix : USUAL;
}

void Upgrade(const FrDrag& what, const InvTarget& onto)
{
    constexpr uint32_t KINDS[] = {ITEM_UPGRADE_PREFIX, ITEM_UPGRADE_SUFFIX, ITEM_UPGRADE_INSCRIPTION};
    const ItemId upgrade = what.As<GmDragUse>()->item;
    const uint32_t flags = FlagsOf(upgrade);
    const auto kind = std::ranges::find_if(KINDS, [=](uint32_t flag) { return flags & flag; });
    UiPlaySound(UpgradeSoundOf(upgrade));
    GamePost(UpgradeWanted{0, static_cast<uint32_t>(kind - std::begin(KINDS)), onto.item, upgrade});
}
void Dye(const FrDrag& what, const InvTarget& onto)
{
    const ItemId dye = what.As<GmDragUse>()->item;
    if (ItCliItemTypeGetSlot(ItCliItemGetData(onto.item).type) != ITEM_SLOT_NONE)
    {
        GamePost(DyeWanted{dye, onto.item});
        return;
    }
    ItCliRequestDye(onto.item, {&dye, 1});
    UiPlaySound(DYE_USED);
}
void UseKit(const FrDrag& what, const InvTarget& onto)
{
    ItCliItemUseOn(what.As<GmDragUse>()->item, onto.item);
    UiPlaySound(KIT_USED);
}
void Salvage(const FrDrag& what, const InvTarget& onto)
{
    const ItemId kit = what.As<GmDragUse>()->item;
    GamePost(SalvageKitChosen{onto.item, kit});
    ItCliItemSalvageStart(ItCliItemGetOwner(onto.item), kit, onto.item);
    UiPlaySound(KIT_USED);
}

bool TakesUpgrade(ItemId item, ItemId upgrade)
{
    return ItCliItemUpgradeFits(item, upgrade) &&
           (!(FlagsOf(upgrade) & ITEM_UPGRADE_INSCRIPTION) || FlagsOf(item) & ITEM_TAKES_INSCRIPTION);
}

// Some kits get materials only, others also the parts that have improved an item.
GmDragAnswer JudgeSalvage(ItemId item, ItemId kit)
{
    constexpr uint32_t TYPES_KEPT[] = {ITEM_TYPE_BAG, ITEM_TYPE_USABLE, ITEM_TYPE_KEY, ITEM_TYPE_KIT, ITEM_TYPE_SCROLL};
    const uint32_t type = ItCliItemGetData(item).type, kind = ItCliItemGetKitKind(kit);
    if (FlagsOf(item) & ITEM_FOR_MATCHES || std::ranges::find(TYPES_KEPT, type) != std::end(TYPES_KEPT) ||
        (type == ITEM_TYPE_UPGRADE && ItCliItemGetModifier(item, MODIFIER_UPGRADES, ITEM_TYPE_NONE) != ITEM_TYPE_NONE))
        return GM_DRAG_REFUSED;

    const InvSalvageable can = InvSalvageJudge(item);
    const bool givesMaterials = can.givesMaterials && kind != KIT_SALVAGES_PARTS;
    if (!givesMaterials && (!can.hasParts || can.isCustomized))
        return GM_DRAG_REFUSED;
    const bool mayGiveParts = kind != KIT_SALVAGES_MATERIALS && (!givesMaterials || can.hasParts || can.isRare);
    return mayGiveParts ? GM_DRAG_SALVAGE_PART : GM_DRAG_SALVAGE;
}

void TellUnfit(const FrDrag& what, const InvTarget& onto)
{
    const bool lacksParts = ItCliItemGetKitKind(what.As<GmDragUse>()->item) == KIT_SALVAGES_PARTS &&
                            InvSalvageJudge(onto.item).givesMaterials;
    CommCliShowText(CHAT_ERROR, lacksParts ? TEXT_NO_PARTS_TO_TAKE : TEXT_NOT_USED_ON_THAT);
}

InvDrop FindForUse(const GmDragUse& what, const InvTarget& onto)
{
    if (onto.item == ItemId{} || onto.item == what.item || !ItCliItemExists(what.item))
        return {};
    constexpr InvDrop refused = {GM_DRAG_UNFIT, TellUnfit};
    switch (what.kind)
    {
    case GmDragUseKind::UPGRADE:
        return TakesUpgrade(onto.item, what.item) ? InvDrop{GM_DRAG_UPGRADE, Upgrade} : refused;
    case GmDragUseKind::DYE:
        return GmDyeTakes(onto.item) ? InvDrop{GM_DRAG_DYE, Dye} : refused;
    case GmDragUseKind::KIT:
        return {GM_DRAG_USE, UseKit};
    case GmDragUseKind::SALVAGE:
    {
        const GmDragAnswer answer = JudgeSalvage(onto.item, what.item);
        return answer ? InvDrop{answer, Salvage} : refused;
    }
    default:
        return {};
    }
}
}

InvDrop InvDropFind(const FrAnyMsg& what, const InvTarget& onto)
{
    if (const GmDragItem* item = what.As<GmDragItem>())
        return ItCliItemExists(item->item) ? FindForItem(*item, onto) : InvDrop{};
    if (const GmDragUse* use = what.As<GmDragUse>())
        return FindForUse(*use, onto);
    if (what.As<GmDragPage>() && onto.item == ItemId{} && onto.flags & INV_SLOT_TAKES_PAGES)
        return {GM_DRAG_PUT, PutPage};
    if (what.As<GmDragTradeItem>())
        return {GM_DRAG_TAKEN};     // it never left its bag
    return {};
}

void InvDropShowCursor(FrameId source, const FrDrag& what, HGrTexture used)
{
    const GmDragUse* use = what.As<GmDragUse>();
    if (!use)
        return GmDragFeedback(source, what.answer);
    const bool isRefused = GmDragIsRefused(what.answer);
    const UiArt& art = use->kind != GmDragUseKind::SALVAGE   ? ART_CURSOR_USE
                       : what.answer == GM_DRAG_SALVAGE_PART ? ART_CURSOR_SALVAGE_PART
                                                             : ART_CURSOR_SALVAGE;
    FrCursorSetImage(source, art.name);
    if (used)
        FrCursorSetTexture(source, used);
    if (isRefused)
        FrCursorSetNamed(source, ART_CURSOR_REFUSE.name);
}

bool InvDropSplits(ItemId item, bool isAsked)
{
    return isAsked && ItCliItemGetQuantity(item) > 1;
}
