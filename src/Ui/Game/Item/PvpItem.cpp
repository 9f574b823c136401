#include "Ui/Game/Item/PvpItem.h"

#include "Client/Account/AcctCli.h"
#include "Client/Character/ChCli.h"
#include "Client/Item/ItCli.h"
#include "Events/AccountEvents.h"
#include "Events/CharEvents.h"
#include "Events/ChatEvents.h"
#include "Events/ItemEvents.h"
#include "Messages/ChatChannel.h"
#include "Text/Const/ConstItem.h"
#include "Text/Const/ConstItemPvp.h"
#include "Text/Rules/ItemModifier.h"
#include "Text/Rules/ItemType.h"
#include "Text/TextNames.h"
#include "Ui/Game/Item/GmCtlColorPick.h"
#include "Ui/Game/Shared/Doll/GmPosseRoster.h"
#include "Ui/Game/Shared/Item/GmCtlItemImage.h"
#include "Ui/Game/Shared/Window/GmAwait.h"
#include "Ui/Game/Shared/Window/GmPlain.h"
#include "Ui/Game/Shared/Window/GmRows.h"
#include "Ui/GameControls/UiControls.h"

#include <vector>

namespace
{
enum : uint32_t
{
    ROSTER,
    ITEMS,
    IMAGE,
    COLORS,
    WEAR,
    MAKE,
    FIRST_UPGRADE
};
constexpr FrChild CHILDREN[] = {
    {ROSTER, u"Roster", &GmPosseRosterProc},
    {ITEMS, u"Items", &UiCtlListProc},
    {IMAGE, u"Image", &GmCtlItemImageProc},
    {WEAR, u"Wear", &UiCtlBtnProc, CTL_BTN_CHECK, TEXT_WEAR_AT_ONCE},
    {MAKE, u"Make", &UiCtlBtnProc, CTL_BTN_ART, TEXT_MAKE_ITEM},
    {FIRST_UPGRADE, u"Upgrade1", &UiCtlDropListProc},
    {FIRST_UPGRADE + 1, u"Upgrade2", &UiCtlDropListProc},
    {FIRST_UPGRADE + 2, u"Upgrade3", &UiCtlDropListProc},
};

// A list for each kind of improvement. An item has at most one of each.
constexpr uint32_t UPGRADE_KINDS[] = {ITEM_UPGRADE_PREFIX, ITEM_UPGRADE_SUFFIX, ITEM_UPGRADE_INSCRIPTION};
constexpr uint32_t NONE = UINT32_MAX;
constexpr uint32_t DYES[] = {1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13};

bool Fits(const ConstPvpItem& item, const ConstPvpUnlock& upgrade)
{
    if (!ItemTypeFitsUpgrade(upgrade.flags, item.type, item.flags, false))
        return false;
    for (const uint32_t word : upgrade.modifiers)
        if (const ItemModifier modifier(word); modifier.Kind() == MODIFIER_UPGRADES)
            return ItemTypeMatches(modifier.A(), item.type);
    return true;
}

class PvpItem : public GmPlain
{
public:
    void Create()
    {
        FrCreateChildren(Frame(), CHILDREN);
        FrCreate(Frame(), {.id = COLORS,
                           .proc = &GmCtlColorPickProc,
                           .parameter = GmColorPickParam{.colors = DYES, .firstIsNone = true, .rows = 2, .chosen = 0},
                           .name = u"Colors"});
        FrFormApply(Frame(), u"PvpItem");
        CtlBtnSetChecked(Child(WEAR), true);
    }
    void Refresh() override;
    void Choose();
    void Make();
    void HearRefusal(const ChatLine& in)
    {
        if (in.channel == CHAT_ERROR)
            Later();
    }

private:
    AgentId Wearer() const
    {
        const AgentId chosen = FrSendMessage(Child(ROSTER), GmRosterGetMsg{}).agent;
        return chosen != AgentId{} ? chosen : CharCliPlayerGetAgent();
    }
    void OfferUpgrades(FrameId list, const ConstPvpItem& item, uint32_t kind) const;
};

void PvpItem::Refresh()
{
    {
        const ProfessionId profession = CharCliAgentGetPrimary(Wearer());
        GmRows rows(Child(ITEMS));
        for (uint32_t row = 0; row < PVP_ITEMS; ++row)
            if (const ConstPvpItem& item = ConstItemPvpGetItem(row);
                item.valid && item.name != TEXT_NONE &&
                (item.profession == profession || item.profession == PROFESSION_UNKNOWN))
                rows.Add(row, {item.name});
    }
    Choose();
}

void PvpItem::OfferUpgrades(FrameId list, const ConstPvpItem& item, uint32_t kind) const
{
    std::vector<uint32_t> offered = {NONE};
    const BitSet& unlocked = AcctCliGetPvpItemUnlocks();
    for (uint32_t row = 0; row < PVP_UNLOCKS; ++row)
        if (const ConstPvpUnlock& upgrade = ConstItemPvpGetUnlock(row);
            upgrade.valid && upgrade.flags & kind && unlocked.Test(row) && Fits(item, upgrade))
            offered.push_back(row);
    if (CtlDropListHolds(list, offered))
        return;
    const uint32_t chosen = CtlDropListGetChosenValue(list);
    const bool isOpen = CtlDropListIsOpen(list);
    FrSendMessage(list, CtlDropListClearMsg{});
    for (const uint32_t row : offered)
        CtlDropListAddItem(list, row == NONE ? CodedText(TEXT_NO_IMPROVEMENT) : AcctCliUnlockGetItemText(row, 0).name,
                           row);
    if (!CtlDropListChooseValue(list, chosen))
        CtlDropListChoose(list, 0);
    FrEnable(list, CtlDropListGetCount(list) > 1);
    if (isOpen)
        FrSendMessage(list, CtlDropListOpenMsg{});
}

// What another item can't have is no longer chosen.
void PvpItem::Choose()
{
    const std::optional<uint32_t> chosen = GmRowsGetChosen(Child(ITEMS));
    const ConstPvpItem& item = ConstItemPvpGetItem(chosen.value_or(0));
    for (uint32_t i = 0; i < std::size(UPGRADE_KINDS); ++i)
        OfferUpgrades(Child(FIRST_UPGRADE + i), item, UPGRADE_KINDS[i]);
    FrSendMessage(Child(IMAGE), GmItemImageItemMsg{0, chosen.value_or(0), GmItemKind::PVP_ITEM});
    FrEnable(Child(MAKE), chosen.has_value());
}

void PvpItem::Make()
{
    const std::optional<uint32_t> chosen = GmRowsGetChosen(Child(ITEMS));
    if (!chosen)
        return;
    std::vector<uint32_t> upgrades;
    for (uint32_t i = 0; i < std::size(UPGRADE_KINDS); ++i)
        if (const uint32_t upgrade = CtlDropListGetChosenValue(Child(FIRST_UPGRADE + i)); upgrade != NONE)
            upgrades.push_back(upgrade);
    const uint32_t color = FrSendMessage(Child(COLORS), GmColorPickGetMsg{}).chosen;     // the first one is none
    const bool isWorn = CtlBtnIsChecked(Child(WEAR));
    GmAwait(Child(MAKE));
    ItCliRequestPvpItem(Wearer(),
                        {.row = *chosen,
                         .upgrades = upgrades,
                         .color = color > 0 && color < std::size(DYES) ? DYES[color] : 0,
                         .slot = isWorn ? ItemTypeGetSlot(ConstItemPvpGetItem(*chosen).type) : ITEM_SLOT_NONE});
}

constexpr FrRow<PvpItem> ROWS[] = {
    FrOn<FrCreateMsg, &PvpItem::Create>,
    // the player
    FrFrom<ROSTER, GmRosterChosen, &PvpItem::Later>,
    FrFrom<ITEMS, CtlListSelected, &PvpItem::Choose>,
    FrFrom<MAKE, CtlClicked, &PvpItem::Make>,
    // what changes
    FrHear<UnlockedPvpItemsReplaced, &PvpItem::Later>,
    FrHear<PvpItemUnlocked, &PvpItem::Later>,
    FrHear<PvpItemLocked, &PvpItem::Later>,
    FrHear<ProfessionsChanged, &PvpItem::Later>,
    FrHear<ItemPlaced, &PvpItem::Later>,
    FrHear<ItemEquipped, &PvpItem::Later>,
    FrHear<ChatLine, &PvpItem::HearRefusal>,
};
}

constinit const FrClass PvpItemProc = {.rows = ROWS};
