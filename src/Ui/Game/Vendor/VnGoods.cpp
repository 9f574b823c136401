#include "Ui/Game/Vendor/VnGoods.h"

#include "Client/Character/ChCli.h"
#include "Client/Chat/CommCli.h"
#include "Client/Item/ItCli.h"
#include "Events/ItemEvents.h"
#include "Events/PrefEvents.h"
#include "Messages/DealRefusal.h"
#include "Platform/Pref/PrApi.h"
#include "Text/TextNames.h"
#include "Ui/BareControls/CtlFrameList.h"
#include "Ui/BareControls/CtlView.h"
#include "Ui/Game/Shared/Item/GmGold.h"
#include "Ui/Game/Shared/Item/GmItemHelpers.h"
#include "Ui/Game/Shared/Window/GmAwait.h"
#include "Ui/Game/Shared/Window/GmPlain.h"
#include "Ui/Game/Vendor/VnDeal.h"
#include "Ui/Game/Vendor/VnFrame.h"
#include "Ui/Game/Vendor/VnItem.h"
#include "Ui/GameControls/UiControls.h"

#include <algorithm>

namespace
{
enum : uint32_t
{
    DEAL,
    GOLD,
    ABOUT,     // what the merchant says
    COST,      // of the chosen one
    LIST
};
constexpr uint32_t HEADERS = ~0u - INV_CARRIED_BAGS;     // ids of the bags' headers, above all items
constexpr size_t GOODS_MOST = 1024;                      // that are shown: each has a frame

// Whether the group of a bag's things is open.
constexpr PrFlag BAG_IS_OPEN[] = {PR_FLAG_ITEM_KIND_NOTICE_0, PR_FLAG_ITEM_KIND_NOTICE_1, PR_FLAG_ITEM_KIND_NOTICE_2,
                                  PR_FLAG_ITEM_KIND_NOTICE_3, PR_FLAG_ITEM_KIND_NOTICE_4};
static_assert(std::size(BAG_IS_OPEN) == INV_CARRIED_BAGS);

class VnGoods : public GmPlain
{
public:
    void Create(const FrCreateMsg& in);
    void Show(const VnShowMsg& in)
    {
        const VendorShown& vendor = *in.vendor;
        m_goods.clear();
        for (const uint32_t item : vendor.values.first(std::min(vendor.values.size(), GOODS_MOST)))
            m_goods.push_back(ItemId{item});
        m_wanted = VnWantedFrom(vendor.b);
        CtlTextMlSetText(Child(ABOUT), vendor.text ? CodedText(vendor.text) : CodedText(TEXT_EMPTY));
        m_asked = {};
        m_price.reset();
        m_hasMerchant = true;
        Change();
    }
    void Refresh() override;
    void Arrange(FrRoom& in);

    // --- The player ---
    void Choose()
    {
        m_price.reset();
        ShowCost();
    }
    void Deal();
    void HearList(const CtlFrameListNote& in)
    {
        const uint32_t bag = in.item.child - HEADERS;
        if (const auto* group = in.item.As<UiCtlGroupOpened>(); group && bag < INV_CARRIED_BAGS)
            PrSetFlag(BAG_IS_OPEN[bag], group->isOpen);
    }

    // --- The merchant ---
    void HearPrice(const VendorPrice& in);
    void HearRefused(const VendorRefused& in)
    {
        if (!std::exchange(m_isBusy, false))
        {
            const ItemId refused = std::exchange(m_asked, {});     // nobody gives a price for it
            if (refused != ItemId{} && refused != Chosen())
                ShowCost();
            return;
        }
        if (DealRefusal{in.reason} != DealRefusal::TOLD)
            CommCliShowText(CHAT_GAME, TEXT_DEAL_REFUSED);
        m_price.reset();
        ShowCost();
    }

    void MissAnswer()
    {
        if (m_asked == ItemId{} && !m_isBusy)
            return;     // it has come
        if (m_isServerSilent)
            return GmAwaitOn(Frame());
        m_asked = {};
        Change();
    }

    // Whatever the player owns now.
    void Change()
    {
        m_isBusy = false;
        m_price.reset();
        Later();
    }
    void HearFlag(const FlagChanged& in)
    {
        if (std::ranges::count(BAG_IS_OPEN, in.row))
            Later();
    }

private:
    struct Row
    {
        uint32_t id;
        bool isHeader;
    };
    FrameId List() const { return CtlViewGetContent(Child(LIST)); }
    ItemId Chosen() const
    {
        const CtlFrameListSelection chosen = CtlFrameListGetSelection(List());
        return chosen.isSelected ? ItemId{chosen.id} : ItemId{};
    }
    std::vector<Row> Collect() const;
    void ShowCost();
    VnCost GetCost(ItemId item) const
    {
        return item != ItemId{} ? VnFindCost(m_deal, item, m_wanted, m_price) : VnCost{.isPossible = false};
    }

    DealKind m_deal{};
    std::vector<ItemId> m_goods;
    VnWanted m_wanted{};
    ItemId m_asked{};                    // whose price is under way
    std::optional<uint32_t> m_price;     // of the chosen one, where it is asked
    bool m_isBusy = false;               // a deal is under way
    bool m_hasMerchant = false;          // he has been shown
};

void VnGoods::Create(const FrCreateMsg& in)
{
    m_deal = static_cast<DealKind>(in.Number());
    const TextId button = VnIsSale(m_deal)              ? TEXT_SELL
                          : m_deal == DealKind::COLLECT ? TEXT_EXCHANGE
                          : m_deal == DealKind::CRAFT   ? TEXT_HAVE_MADE
                                                        : TEXT_BUY;
    FrCreate(Frame(),
             {.id = DEAL, .proc = &UiCtlBtnProc, .style = CTL_BTN_ART | FR_STYLE_ARRANGED, .parameter = button});
    FrCreate(Frame(), {.id = GOLD, .proc = &GmGoldProc, .style = GM_GOLD_CARRIED | GM_GOLD_LEFT | FR_STYLE_ARRANGED});
    for (const uint32_t text : {ABOUT, COST})
        FrCreate(Frame(), {.id = text, .proc = &CtlTextMlProc, .style = FR_STYLE_ARRANGED});
    FrCreate(Frame(), {.id = LIST,
                       .proc = &UiCtlViewProc,
                       .style = CTL_VIEW_BAR_RIGHT | FR_STYLE_ARRANGED,
                       .parameter = CtlViewContent{&CtlFrameListSelectProc}});
    FrSendMessage(List(),
                  CtlFrameListOrderMsg{[](FrameId a, FrameId b) { return FrGetUserValue(a) > FrGetUserValue(b); }});
}

void VnGoods::Arrange(FrRoom& in)
{
    constexpr uint32_t LINE = MARGINS_TOP | MARGINS_FILL_WIDTH | MARGINS_CUT_HEIGHT;
    constexpr uint32_t BELOW = MARGINS_BOTTOM | MARGINS_FILL_WIDTH | MARGINS_CUT_HEIGHT;
    constexpr float GAP = 6, BUTTON = 120, HEIGHT = 26;
    Margins room(in), line(in);
    line.Place(Child(DEAL), MARGINS_BOTTOM | MARGINS_RIGHT | MARGINS_CUT_WIDTH,
               {MARGINS_LEAST_WIDTH | MARGINS_HEIGHT, BUTTON, HEIGHT});
    line.Place(Child(GOLD), MARGINS_BOTTOM | MARGINS_LEFT, {.flags = MARGINS_HEIGHT, .height = HEIGHT});
    room.Inset(MARGINS_BOTTOM, HEIGHT + GAP);
    room.Place(Child(COST), BELOW);
    room.Inset(MARGINS_BOTTOM, GAP);
    room.Place(Child(ABOUT), LINE);
    room.Place(Child(LIST), MARGINS_FILL);
}

// --- The list ---

// The merchant's goods, or the own things bag by bag.
std::vector<VnGoods::Row> VnGoods::Collect() const
{
    std::vector<Row> rows;
    const auto add = [&](ItemId item)
    {
        if (ItCliItemExists(item) && IdNumber(item) < HEADERS)
            rows.push_back({IdNumber(item), false});
    };
    if (!VnIsSale(m_deal))
    {
        for (const ItemId item : m_goods)
            add(item);
        return rows;
    }
    for (uint32_t bag = 0; bag < INV_CARRIED_BAGS; ++bag)
    {
        if (ItCliOwnBagGetItemCount(bag) == 0)
            continue;
        rows.push_back({HEADERS + bag, true});
        if (PrGetFlag(BAG_IS_OPEN[bag]))
            for (const ItemId item : ItCliOwnBagListItems(bag))
                add(item);
    }
    return rows;
}

// Each row has a frame that stays as long as the row, so the choice and the scroll position stay, too. Full bags have a
// thousand: none are made before the merchant is shown, as servers may open his window often between two pictures.
void VnGoods::Refresh()
{
    if (!m_hasMerchant)
        return;
    const FrameId list = List();
    const std::vector<Row> rows = Collect();
    for (const FrameId frame : FrGetChildren(list))
        if (!std::ranges::count(rows, FrGetChildId(frame), &Row::id))
            FrSendMessage(list, CtlFrameListRemoveMsg{FrGetChildId(frame)});
    for (uint32_t place = 0; const Row& row : rows)
    {
        FrameId frame = CtlFrameListGetItem(list, row.id);
        const uint32_t bag = row.id - HEADERS;
        if (!FrIsValid(frame))
            frame = row.isHeader
                        ? CtlFrameListAddItem(list, {.id = row.id,
                                                     .proc = &UiCtlGroupHeaderProc,
                                                     .parameter = ItCliItemGetName(ItCliOwnBagGetItem(bag), 0)})
                        : CtlFrameListAddItem(list, {.id = row.id, .proc = &VnItemProc, .parameter = row.id});
        FrSetUserValue(frame, place++);
        if (row.isHeader)
            FrSendMessage(frame, UiCtlGroupHeaderOpenMsg{PrGetFlag(BAG_IS_OPEN[bag]) != 0});
        else if (!VnIsPriceAsked(m_deal) && m_deal != DealKind::COLLECT)
            FrSendMessage(frame, VnItemPriceMsg{ItCliFormatMoney(VnGetPrice(m_deal, ItemId{row.id}), false)});
    }
    FrSendMessage(list, CtlFrameListSortMsg{});
    ShowCost();
}

// --- The chosen one ---

void VnGoods::ShowCost()
{
    const ItemId chosen = Chosen();
    if (VnIsPriceAsked(m_deal) && !m_price && chosen != ItemId{} && m_asked == ItemId{})
    {
        const std::span<const ItemId> item(&chosen, 1), none;
        m_asked = chosen;
        GmAwait(Child(DEAL));
        CharCliMerchantRequestQuote(uint32_t(m_deal), false, 0, VnIsSale(m_deal) ? item : none, 0,
                                    VnIsSale(m_deal) ? none : item);
    }
    const VnCost cost = GetCost(chosen);
    const bool hasNothing = VnIsSale(m_deal) && FrGetChildren(List()).IsEmpty();
    CtlTextMlSetText(Child(COST),
                     cost.words ? cost.words : CodedText(hasNothing ? TEXT_HAVE_NOTHING_WANTED : TEXT_EMPTY));
    FrEnable(Child(DEAL), cost.isPossible && !m_isBusy);
    FrUpdateRect(Frame());
}

// The answer doesn't say what it is about, so one is asked at a time.
void VnGoods::HearPrice(const VendorPrice& in)
{
    if (in.kind != uint32_t(m_deal) || m_asked == ItemId{})
        return;
    if (std::exchange(m_asked, {}) == Chosen())
        m_price = in.price;
    ShowCost();
}

void VnGoods::Deal()
{
    const ItemId chosen = Chosen();
    const VnCost cost = GetCost(chosen);
    if (m_isBusy || !cost.isPossible)
        return;
    constexpr uint8_t ONE[] = {1};
    const std::span<const ItemId> item(&chosen, 1);
    m_isBusy = true;
    GmAwait(Child(DEAL));
    if (VnIsSale(m_deal))
        CharCliMerchantTransact({.kind = uint32_t(m_deal), .given = item, .gold = cost.gold});
    else if (m_deal == DealKind::COLLECT || m_deal == DealKind::CRAFT)
        CharCliMerchantTransact({.kind = uint32_t(m_deal),
                                 .value = cost.gold,
                                 .given = cost.given,
                                 .givenQuantities = cost.quantities,
                                 .wanted = item,
                                 .wantedQuantities = ONE});
    else
        CharCliMerchantTransact({.kind = uint32_t(m_deal), .value = cost.gold, .wanted = item});
}

constexpr FrRow<VnGoods> ROWS[] = {
    FrOn<FrCreateMsg, &VnGoods::Create>,
    FrOn<VnShowMsg, &VnGoods::Show>,
    FrOn<FrLayoutMsg, &VnGoods::Arrange>,
    FrOn<FrMeasureMsg, &VnGoods::Arrange>,
    // the player
    FrFrom<LIST, CtlFrameListSelected, &VnGoods::Choose>,
    FrFrom<LIST, CtlFrameListDeselected, &VnGoods::Choose>,
    FrFrom<LIST, CtlFrameListNote, &VnGoods::HearList>,
    FrFrom<DEAL, CtlClicked, &VnGoods::Deal>,
    FrHear<FlagChanged, &VnGoods::HearFlag>,
    // the merchant
    FrHear<VendorPrice, &VnGoods::HearPrice>,
    FrHear<VendorRefused, &VnGoods::HearRefused>,
    FrOn<FrTimerMsg, &VnGoods::MissAnswer>,
    // what the player owns
    FrHear<GoldChanged, &VnGoods::Change>,
    FrHear<ItemPlaced, &VnGoods::Change>,
    FrHear<ItemLeft, &VnGoods::Change>,
    FrHear<ItemChanged, &VnGoods::Change>,
};
}

constinit const FrClass VnGoodsProc = {.rows = ROWS};
