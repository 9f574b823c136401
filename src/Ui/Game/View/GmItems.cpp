#include "Ui/Game/View/GmItems.h"

#include "AgentView/AvApi.h"
#include "Base/rtl/Time.h"
#include "Client/Character/ChCli.h"
#include "Client/Chat/CommCli.h"
#include "Client/Cinematic/CiCli.h"
#include "Client/Friend/Friend.h"
#include "Client/Item/ItCli.h"
#include "Client/Mission/MsCli.h"
#include "Client/Trade/TrdCli.h"
#include "Events/AgentEvents.h"
#include "Events/ItemEvents.h"
#include "Events/TradeEvents.h"
#include "Events/WindowEvents.h"
#include "Messages/GadgetKindFlags.h"
#include "Messages/KitKind.h"
#include "Platform/Evt/EvtRecall.h"
#include "Platform/Pref/PrApi.h"
#include "Text/Const/ConstMission.h"
#include "Ui/Game/Book/BkMain.h"
#include "Ui/Game/Item/GmGoldEdit.h"
#include "Ui/Game/Item/GmGoldSplit.h"
#include "Ui/Game/Item/GmItemSplit.h"
#include "Ui/Game/Item/GmTrade.h"
#include "Ui/Game/Item/Inv.h"
#include "Ui/Game/Item/InvPane.h"
#include "Ui/Game/Item/InvSalvage.h"
#include "Ui/Game/Item/InvUpgrade.h"
#include "Ui/Game/Item/MarpConfirmRemoval.h"
#include "Ui/Game/Shared/Camera/GmCam.h"
#include "Ui/Game/Shared/Item/GmItemHelpers.h"
#include "Ui/Game/Shared/Item/GmItemUses.h"
#include "Ui/Game/Shared/Item/GmTipItem.h"
#include "Ui/Game/Shared/Window/GmDrag.h"
#include "Ui/Game/View/GmWindows.h"
#include "Ui/GameControls/UiCtlBtn.h"
#include "Ui/GameControls/UiCtlDlg.h"
#include "Ui/Shell/UiApi.h"
#include "Ui/Shell/UiWait.h"

namespace
{
constexpr uint32_t INVENTORY = GmChildId(GmWindow::INVENTORY), ALL_BAGS = GmChildId(GmWindow::INVENTORY_AGGREGATE),
                   TRADE = GmChildId(GmWindow::TRADE);
constexpr uint32_t Id(GmChild child)
{
    return uint32_t(child);
}

class GmItems : public CtlInstance
{
public:
    void Create()
    {
        CtlBtnSetText(Child(uint32_t(GmChild::TRADE_BUTTON)), TEXT_TRADE);
        UpdateTradeButton();
        if (MsCliGetInstanceKind() == InstanceKind::TOWN && ItCliOwnBagGetItemCount(INV_BAG_AUXILIARY))
            GmWindowOpen(GmWindow::INVENTORY_AUXILIARY);
    }

    // --- Moved and put on. What is worth a lot is asked about before it goes where its value is lost. ---
    void Equip(const EquipWanted& in)
    {
        if (in.item == ItemId{} || in.agent == AgentId{})
            return;
        if (ItCliItemGetTradeValue(in.item))
            FrSendMessage(Ask(GmChild::CONFIRM_EQUIP, in.item, MarpDeed::EQUIP), MarpKeepAgentMsg{in.agent});
        else
            GmItemHelpersEquipItem(in.item, in.agent);
    }
    void EquipAsked(const MarpConfirmed& in)
    {
        GmItemHelpersEquipItem(in.item, FrSendMessage(At(GmChild::CONFIRM_EQUIP), MarpGetAgentMsg{}).agent);
    }
    void Move(const ItemMoveWanted& in);
    void MoveAsked(const MarpConfirmed& in)
    {
        const auto [bag, slot] = FrSendMessage(At(GmChild::CONFIRM_MOVE), MarpGetPlaceMsg{});
        MoveAll(in.item, bag, slot);
    }
    void SplitAsked(const MarpConfirmed& in)
    {
        const auto [bag, slot] = FrSendMessage(At(GmChild::CONFIRM_SPLIT), MarpGetPlaceMsg{});
        AskHowMany(in.item, {bag, slot});
    }
    void MoveSome(const GmItemSplitDone& in)
    {
        const auto [bag, slot] = FrSendMessage(At(GmChild::SPLIT_MOVE), GmItemSplitGetPlaceMsg{});
        GmItemHelpersMoveItem(in.item, in.quantity, bag, slot);
    }

    // --- Dropped on the world ---
    void Judge(FrDragOverMsg& in);
    void Drop(FrDropMsg& in);
    void DropAsked(const MarpConfirmed& in) { DropItem(in.item); }
    void DropSome(const GmItemSplitDone& in) { CharCliDropItem(in.item, in.quantity); }
    void DropGold(const GmGoldChosen& in) { CharCliDropGold(in.gold); }
    void DropAfterTrade(const UiAnswered& in)
    {
        if (in.yes)
            CharCliDropItem(m_dropped);
    }
    void LoseItem(const ItemLeft& in)
    {
        if (in.item == m_dropped)
            FrDestroy(At(GmChild::CONFIRM_TRADE_DROP));
    }

    // --- The inventory and the window of all bags, which never show the same bag ---
    void ShowBagsHere()
    {
        GmWindowClose(GmWindow::INVENTORY_AGGREGATE);
        FrActivate(Child(INVENTORY));
    }
    void TellWhereBagsAre(InvAreBagsElsewhere& in) const { in.answer = FrIsValid(Child(ALL_BAGS)); }
    void ToggleSets() { GmWindowToggle(GmWindow::EQUIPMENT_SETS); }
    void TogglePvpItems()
    {
        if (CharCliPlayerIsForMatches() && MsCliGetInstanceKind() == InstanceKind::TOWN)
            GmWindowToggle(GmWindow::PVP_ITEM_CREATE);
    }
    void MakeRoom() { FrSendMessage(Child(INVENTORY), InvMakeRoomMsg{}); }
    void TakeBack() { FrSendMessage(Child(INVENTORY), InvTakeBackMsg{}); }
    void HintAtInventory(const ItemTaken& in);

    // --- Salvage and upgrades ---
    void ChooseSalvage(const SalvageKitChosen& in) { m_salvage = in; }
    void OfferSalvage(const SalvageOffered& in);
    void SalvageAsked(const UiAnswered& in) { in.yes ? ItCliSalvageMaterials() : ItCliSalvageCancel(); }
    void LossAsked(const UiAnswered& in) { in.yes ? ItCliSalvageConfirm() : ItCliSalvageCancel(); }
    void EndSalvage() { GmWindowClose(GmWindow::SALVAGE); }
    void AnswerSalvage() { ItCliSalvageConfirm(); }
    void WantUpgrade(const UpgradeWanted& in)
    {
        m_upgrade = {in.target, in.upgradeClass, {}, in.component};
        ItCliRequestAgentItem(ItCliItemGetOwner(in.target), in.target);
    }
    void OfferUpgrade(const UpgradeOffered& in)
    {
        m_upgrade.shown = in.item;
        ItCliRequestUpgrade(m_upgrade.upgradeClass, m_upgrade.component);
    }
    void ShowUpgrade()
    {
        if (ItCliItemExists(m_upgrade.target) && ItCliItemExists(m_upgrade.component))     // or nobody wants one
            GmWindowOpen(GmWindow::ITEM_UPGRADE, m_upgrade);
    }
    void EndUpgrade() { GmWindowClose(GmWindow::ITEM_UPGRADE); }

    // --- Books ---
    void OpenBook(const BookShown& in)
    {
        constexpr uint32_t BOOK = Id(GmChild::BOOK);
        GmWindowClose(GmWindow::NPC_INTERACT);
        GmWindowClose(GmWindow::MERCHANT);
        if (!FrIsValid(Child(BOOK)))
        {
            FrCreate(Frame(), {.id = BOOK, .proc = &BkMainProc, .style = FR_STYLE_WINDOW, .name = u"Book"});
            FrFormApply(Frame(), u"GmView");
        }
        FrSendMessage(Child(BOOK), BkOpenMsg{in.item, in.soundFile});
    }

    // --- Trade ---
    void StartTrade(const TradeStarted& in);
    void WantTrade(const TradeWanted& in);
    void AskNextPartner();
    // The window may be closed already: nobody waits for an answer on a line that is silent.
    void TellCancelled()
    {
        CommCliShowText(CHAT_GAME, TEXT_TRADE_WAS_CANCELLED);
        AskNextPartner();
    }
    void TellCompleted()
    {
        GmTradeTellCompleted(m_partner);
        AskNextPartner();
    }
    void ClickTrade() { WantTrade({AvSelectGetTarget()}); }
    void BeginTrade()
    {
        GmWindowOpen(GmWindow::INVENTORY);
        FrFormApply(Frame(), u"GmView-Trade");
        UpdateTradeButton();
    }
    void EndTrade() { m_lastTrade = TimeGetMs(); }
    void UpdateTradeButton();
    void HearState(const AgentStateChanged& in)
    {
        if (in.agent == CharCliPlayerGetAgent() && in.changed & CHAR_DEAD)
            UpdateTradeButton();
    }

private:
    FrameId At(GmChild child) const { return Child(Id(child)); }
    FrameId Ask(GmChild child, ItemId item, MarpDeed deed)
    {
        FrDestroy(At(child));
        return FrCreate(
            Frame(),
            {.id = Id(child), .proc = &MarpConfirmRemovalProc, .parameter = MarpConfirmRemovalParam{item, deed}});
    }
    void AskHowMany(ItemId item, GmItemSplitPlace place);
    static void MoveAll(ItemId item, uint32_t bag, uint32_t slot)
    {
        if (const uint32_t quantity = ItCliItemGetQuantity(item))
            GmItemHelpersMoveItem(item, quantity, bag, slot);
    }
    static TextId FindHindrance(const FrDrag& in);
    void DropItem(ItemId item);
    bool IsTrading() const
    {
        const FrameId trade = Child(TRADE);     // still answers while it ends
        return !FrIsDestroying(trade) && FrSendMessage(trade, GmTradeIsOpenMsg{}).isOpen;
    }

    SalvageKitChosen m_salvage{};
    InvUpgradeParam m_upgrade;
    ItemId m_dropped{};
    std::optional<TimeMs> m_lastTrade;
    PlayerId m_partner{};     // of the last trade
    AgentId m_nextPartner{};
};

// --- Moved ---

void GmItems::Move(const ItemMoveWanted& in)
{
    if (!ItCliItemExists(in.item))
        return;
    const std::vector<ItemId> there = ItCliOwnBagListItems(in.bag);
    const ItemId replaced = in.slot < there.size() ? there[in.slot] : ItemId{};
    const bool losesValue = ItCliItemGetTradeValue(in.item) && (InvIsStorage(in.bag) || in.split);
    const bool losesOther = ItCliItemGetTradeValue(replaced) && InvIsStorage(ItCliItemGetBagIndex(in.item));
    if (losesValue || losesOther)
        FrSendMessage(in.split ? Ask(GmChild::CONFIRM_SPLIT, in.item, MarpDeed::SPLIT)
                               : Ask(GmChild::CONFIRM_MOVE, in.item, MarpDeed::MOVE),
                      MarpKeepPlaceMsg{in.bag, in.slot});
    else if (in.split)
        AskHowMany(in.item, {in.bag, in.slot});
    else
        MoveAll(in.item, in.bag, in.slot);
}

void GmItems::AskHowMany(ItemId item, GmItemSplitPlace place)
{
    constexpr uint32_t MOVE = Id(GmChild::SPLIT_MOVE);
    FrDestroy(Child(MOVE));
    const FrameId split =
        FrCreate(Frame(), {.id = MOVE,
                           .proc = &GmItemSplitProc,
                           .style = FR_STYLE_WINDOW | FR_STYLE_MODAL,
                           .parameter = GmItemSplitParam{item, TEXT_MOVE_ITEMS, TEXT_HOW_MANY_TO_MOVE}});
    FrHandlerPush(split, &UiCtlDlgProc);
    FrSendMessage(split, GmItemSplitPlaceMsg{place});
}

// --- Dropped on the world ---

namespace
{
// Who was met last may be another one: between two frames the mouse comes from far and clicks. A name has nothing below it.
AgentId FindUser(const FrDrag& in)
{
    GmCamAim();
    const AgentId there = AvPickAgent(FILTER_GADGETS, {in.x, in.y});
    return EvtRecall(FourCc("uses"), AvAgentIsValid(there) ? there : AvSelectGetHover());
}
}

// Why it can't lie on the ground, or none.
TextId GmItems::FindHindrance(const FrDrag& in)
{
    const GmDragItem* item = in.As<GmDragItem>();
    if (!item && !in.As<GmDragMoney>())
        return TEXT_NONE;
    if (MsCliGetInstanceKind() != InstanceKind::FIELD)
        return TEXT_NOTHING_DROPPED_IN_TOWNS;
    if (!item)
        return TEXT_NONE;
    if (item->isBag)
        return ItCliItemGetBagSize(item->item).count ? TextId(TEXT_BAG_IS_NOT_EMPTY) : TEXT_NONE;
    return ItCliItemGetData(item->item).flags & ITEM_STAYS ? TextId(TEXT_ITEM_NOT_DROPPED) : TEXT_NONE;
}

void GmItems::Judge(FrDragOverMsg& in)
{
    const GmDragMoney* money = in.As<GmDragMoney>();
    if (money || in.As<GmDragItem>())
        in.answer = CiCliIsRunning() || (money && money->isStored) ? GM_DRAG_REFUSED
                    : FindHindrance(in) != TEXT_NONE               ? GM_DRAG_MOUNTED_BAG
                                                                   : GM_DRAG_TAKEN;
    else if (in.As<GmDragTradeItem>())
        in.answer = GM_DRAG_TAKEN;
    else if (const GmDragUse* use = in.As<GmDragUse>(); use && use->kind == GmDragUseKind::OTHER)
    {
        const AgentId onto = FindUser(in);
        const bool takes = AvAgentIsValid(onto) && AvAgentGetKind(onto) == AV_KIND_GADGET &&
                           AvGadgetGetKindFlags(onto) & GADGET_KIND_TAKES_ITEMS;
        in.answer = takes ? GM_DRAG_USE : GM_DRAG_REFUSED;
    }
}

void GmItems::Drop(FrDropMsg& in)
{
    if (const TextId hindrance = FindHindrance(in); hindrance != TEXT_NONE)
    {
        in.answer = GM_DRAG_REFUSED;
        return CommCliShowText(CHAT_ERROR, hindrance);
    }
    if (const GmDragItem* item = in.As<GmDragItem>())
    {
        if (ItCliItemGetTradeValue(item->item))
            Ask(GmChild::CONFIRM_DROP, item->item, MarpDeed::DROP);
        else
            DropItem(item->item);
    }
    else if (in.As<GmDragMoney>())
    {
        if (const uint32_t gold = ItCliGetGold(); gold < 2)
            return gold ? CharCliDropGold(gold) : void();
        constexpr uint32_t GOLD = Id(GmChild::SPLIT_GOLD);
        FrDestroy(Child(GOLD));
        FrHandlerPush(FrCreate(Frame(), {.id = GOLD,
                                         .proc = &GmGoldSplitProc,
                                         .style = GM_GOLD_EDIT_CARRIED,
                                         .parameter = GmGoldSplitParam{TEXT_HOW_MUCH_GOLD_TO_DROP, TEXT_DROP_GOLD}}),
                      &UiCtlDlgProc);
    }
    else if (const GmDragUse* use = in.As<GmDragUse>())
        CharCliUseItemOnAgent(FindUser(in), use->item);
}

// Who has just traded, or still does, may have been told to drop what he paid for.
void GmItems::DropItem(ItemId item)
{
    constexpr int32_t SUSPICIOUS = 60'000;     // ms
    if (ItCliItemGetQuantity(item) > 1)
    {
        constexpr uint32_t DROP = Id(GmChild::SPLIT_DROP);
        FrDestroy(Child(DROP));
        const FrameId split =
            FrCreate(Frame(), {.id = DROP,
                               .proc = &GmItemSplitProc,
                               .style = FR_STYLE_WINDOW | FR_STYLE_MODAL,
                               .parameter = GmItemSplitParam{item, TEXT_DROP_ITEMS, TEXT_HOW_MANY_TO_DROP}});
        return (void)FrHandlerPush(split, &UiCtlDlgProc);
    }
    const bool hasTraded = m_lastTrade && TimeDiff(TimeGetMs(), *m_lastTrade) < SUSPICIOUS;
    if (!IsTrading() && !hasTraded)
        return CharCliDropItem(item);
    m_dropped = item;
    const CodedText name = ItCliItemGetName(item);
    UiAsk(Frame(), Id(GmChild::CONFIRM_TRADE_DROP),
          IsTrading() ? CodedText(TEXT_DROP_WHILE_TRADING, Str1(name)) : CodedText(TEXT_DROP_AFTER_TRADING, Str1(name)),
          {.style = DLG_MSG_SIGN_0});
}

// The first thing that the player picks up opens the inventory once.
void GmItems::HintAtInventory(const ItemTaken& in)
{
    constexpr uint32_t FIRST_WORLD = 1, BUNDLE = 6;
    if (in.item == ItemId{} || !PrGetFlag(PR_FLAG_INVENTORY_HINT))
        return;
    if (ConstMissionGet(MsCliGetMapId()).worldMap == FIRST_WORLD)
    {
        const uint32_t type = ItCliItemGetData(in.item).type;
        if (type == BUNDLE || type == ITEM_TYPE_GOLD)
            return;
        FrSendMessage(GmWindowOpen(GmWindow::INVENTORY), InvShowBagMsg{0});
    }
    PrSetFlag(PR_FLAG_INVENTORY_HINT, false);
}

// --- Salvage ---

// What can't lose anything is done at once. Else the player is asked, or chooses what he wants to have. The answer counts for
// what the kit was used on last, which may be another thing by now, and once: a server may go on to offer the rest of it.
void GmItems::OfferSalvage(const SalvageOffered& in)
{
    if (m_salvage.target != in.item)
        return;
    const InvSalvageable can = InvSalvageJudge(in.item);
    const CodedText name = ItCliItemGetName(in.item, ITEM_NAME_FULL);
    if (!can.givesMaterials && !can.hasParts)
    {
        CommCliShowText(CHAT_ERROR, TEXT_ITEM_NOT_USED_HERE);
        return ItCliSalvageCancel();
    }
    if (ItCliItemGetKitKind(m_salvage.kit) == KIT_SALVAGES_MATERIALS && can.isRare)
        return (void)UiAsk(Frame(), Id(GmChild::CONFIRM_SALVAGE), {TEXT_SALVAGE_QUESTION, Str1(name)});
    if (ItCliItemGetKitKind(m_salvage.kit) == KIT_SALVAGES_MATERIALS ||
        (can.givesMaterials && !can.hasParts && !can.isRare && !can.isCustomized))
    {
        m_salvage = {};
        return ItCliSalvageMaterials();
    }
    if (can.isCustomized)
        return (void)UiAsk(Frame(), Id(GmChild::CONFIRM_SALVAGE_2), {TEXT_SALVAGE_MAY_LOSE, Str1(name)});
    GmWindowOpen(GmWindow::SALVAGE,
                 InvSalvageParam{in.item,
                                 {ItemId{in.components[0]}, ItemId{in.components[1]}, ItemId{in.components[2]}},
                                 m_salvage.target,
                                 m_salvage.kit});
}

// --- Trade ---

void GmItems::StartTrade(const TradeStarted& in)
{
    constexpr FileId ASKED{134899};
    m_partner = in.partner;
    if (CharCliPlayerGetAgentId(in.partner) == AgentId{})
        return;
    FriendListAddPlayer(in.partner, FriendKind::TRADED);
    if (in.isAsked)
        UiPlaySound(ASKED);
    else
        GmWindowOpen(GmWindow::INVENTORY);
    GmWindowOpen(GmWindow::TRADE, in);
    FrFormApply(Frame(), in.isAsked ? u"GmView-Trade-Prompt" : u"GmView-Trade");
    UpdateTradeButton();
}

void GmItems::WantTrade(const TradeWanted& in)
{
    if (!AvAgentIsValid(in.agent))
        return;
    if (m_nextPartner != AgentId{})
        return (void)(m_nextPartner = in.agent);     // the trade before hasn't ended yet
    if (const FrameId open = Child(TRADE); FrIsValid(open))
    {
        if (FrSendMessage(open, GmTradeGetPartnerMsg{}).partner == AvCharGetPlayerNumber(in.agent))
            return (void)FrSendMessage(open, GmTradeBeginMsg{});
        GmWindowClose(GmWindow::TRADE);
        if (!TrdCliCancel())
        {
            m_nextPartner = in.agent;     // the trade ends after the answer that it waits for
            return;
        }
    }
    CharCliTradeRequest(in.agent);
}

void GmItems::AskNextPartner()
{
    if (const AgentId partner = std::exchange(m_nextPartner, {}); AvAgentIsValid(partner))
        CharCliTradeRequest(partner);
}

void GmItems::UpdateTradeButton()
{
    const AgentId target = AvSelectGetTarget();
    const bool isOther = AvAgentIsValid(target) && target != CharCliPlayerGetAgent() &&
                         AvCharGetPlayerNumber(target) != PlayerId{} &&
                         AvCharGetAllegiance(target) != Allegiance::ENEMY;
    const bool isDead = AvCharGetFlags(CharCliPlayerGetAgent()) & CHAR_DEAD;
    GmViewShow(GmChild::TRADE_BUTTON, isOther && !isDead && !IsTrading());
}

constexpr FrRow<GmItems> ROWS[] = {
    FrAfter<FrCreateMsg, &GmItems::Create>,
    // moved and put on
    FrHear<EquipWanted, &GmItems::Equip>,
    FrHear<ItemMoveWanted, &GmItems::Move>,
    FrFrom<Id(GmChild::CONFIRM_EQUIP), MarpConfirmed, &GmItems::EquipAsked>,
    FrFrom<Id(GmChild::CONFIRM_MOVE), MarpConfirmed, &GmItems::MoveAsked>,
    FrFrom<Id(GmChild::CONFIRM_SPLIT), MarpConfirmed, &GmItems::SplitAsked>,
    FrFrom<Id(GmChild::SPLIT_MOVE), GmItemSplitDone, &GmItems::MoveSome>,
    // dropped on the world
    FrOn<FrDragOverMsg, &GmItems::Judge>,
    FrOn<FrDropMsg, &GmItems::Drop>,
    FrFrom<Id(GmChild::CONFIRM_DROP), MarpConfirmed, &GmItems::DropAsked>,
    FrFrom<Id(GmChild::SPLIT_DROP), GmItemSplitDone, &GmItems::DropSome>,
    FrFrom<Id(GmChild::SPLIT_GOLD), GmGoldChosen, &GmItems::DropGold>,
    FrFrom<Id(GmChild::CONFIRM_TRADE_DROP), UiAnswered, &GmItems::DropAfterTrade>,
    FrHear<ItemLeft, &GmItems::LoseItem>,
    // the inventory
    FrFrom<INVENTORY, InvBagsWanted, &GmItems::ShowBagsHere>,
    FrFrom<INVENTORY, InvAreBagsElsewhere, &GmItems::TellWhereBagsAre>,
    FrFrom<INVENTORY, InvSetsWanted, &GmItems::ToggleSets>,
    FrFrom<INVENTORY, InvPvpItemsWanted, &GmItems::TogglePvpItems>,
    FrFrom<ALL_BAGS, FrCreatedNote, &GmItems::MakeRoom>,
    FrFrom<ALL_BAGS, FrDestroyedNote, &GmItems::TakeBack>,
    FrHear<ItemTaken, &GmItems::HintAtInventory>,
    // salvage and upgrades
    FrHear<SalvageKitChosen, &GmItems::ChooseSalvage>,
    FrHear<SalvageOffered, &GmItems::OfferSalvage>,
    FrHear<SalvageClosed, &GmItems::EndSalvage>,
    FrHear<SalvageNotice360, &GmItems::AnswerSalvage>,
    FrHear<SalvageNotice361, &GmItems::AnswerSalvage>,
    FrFrom<Id(GmChild::CONFIRM_SALVAGE), UiAnswered, &GmItems::SalvageAsked>,
    FrFrom<Id(GmChild::CONFIRM_SALVAGE_2), UiAnswered, &GmItems::LossAsked>,
    FrHear<UpgradeWanted, &GmItems::WantUpgrade>,
    FrHear<UpgradeOffered, &GmItems::OfferUpgrade>,
    FrHear<UpgradeShown, &GmItems::ShowUpgrade>,
    FrHear<UpgradeClosed, &GmItems::EndUpgrade>,
    // books
    FrHear<BookShown, &GmItems::OpenBook>,
    // trade
    FrHear<TradeStarted, &GmItems::StartTrade>,
    FrHear<TradeWanted, &GmItems::WantTrade>,
    FrHear<TradeEnded, &GmItems::TellCancelled>,
    FrHear<TradeCompleted, &GmItems::TellCompleted>,
    FrHear<TargetChanged, &GmItems::UpdateTradeButton>,
    FrHear<AgentStateChanged, &GmItems::HearState>,
    FrFrom<Id(GmChild::TRADE_BUTTON), CtlClicked, &GmItems::ClickTrade>,
    FrFrom<TRADE, GmTradeBegun, &GmItems::BeginTrade>,
    FrFrom<TRADE, GmTradeOver, &GmItems::EndTrade>,
    FrFrom<TRADE, FrDestroyedNote, &GmItems::UpdateTradeButton>,
};
}

constinit const FrClass GmItemsProc = {.rows = ROWS, .base = &GmWindowsProc};
