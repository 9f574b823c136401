#include "Ui/Game/Item/InvAccount.h"

#include "Client/Account/AcctCli.h"
#include "Client/Item/ItCli.h"
#include "Client/Mission/MsCli.h"
#include "Events/CharEvents.h"
#include "Events/ItemEvents.h"
#include "Graphics/Core/GrModel.h"
#include "Messages/AccountFeature.h"
#include "Platform/Pref/PrApi.h"
#include "Text/TextNames.h"
#include "Ui/ArtNames.h"
#include "Ui/Game/Item/GmGoldEdit.h"
#include "Ui/Game/Item/GmGoldSplit.h"
#include "Ui/Game/Item/InvPane.h"
#include "Ui/Game/Shared/Window/GmCell.h"
#include "Ui/Game/Shared/Window/GmDrag.h"
#include "Ui/GameControls/UiControls.h"

#include <bit>

namespace
{
enum : uint32_t
{
    PAGES,
    GOLD,
    DEPOSIT,
    WITHDRAW,
    ASK_DEPOSIT,
    ASK_WITHDRAW
};
constexpr uint32_t MATERIALS = INV_STORED_BAGS;     // their page stands behind all others
constexpr uint32_t MATERIALS_KEPT = 7;              // in place of that page: the last number that the preference takes

// How many panes the account may use: one for each chapter and each of those that it has bought.
uint32_t CountOpenPanes()
{
    constexpr uint32_t MOST = 4;
    const auto chapters = static_cast<uint32_t>(std::popcount(MsCliGetChapters() & ~1u));
    return std::min(chapters + 1, MOST) + std::min(AcctCliFeatureGetCount(FEATURE_STORAGE_PANES), MOST);
}

// --- The tab of a page ---

class Tab : public CtlInstance
{
public:
    // The parent's user value tells whether there is one more pane, which has the last icon but stands before the others.
    void Ready()
    {
        constexpr TextId TEXTS[] = {TEXT_STORAGE_1, TEXT_STORAGE_2, TEXT_STORAGE_3, TEXT_STORAGE_4, TEXT_STORAGE_5,
                                    TEXT_STORAGE_6, TEXT_STORAGE_7, TEXT_STORAGE_8, TEXT_STORAGE_9, TEXT_MATERIALS};
        constexpr uint32_t EXTRA = MATERIALS - 1;
        const bool hasExtra = FrGetUserValue(FrGetParent(Frame()));
        const uint32_t page = Page(), open = CountOpenPanes();
        m_cell = !hasExtra || page == MATERIALS || page < open ? page : page == open ? EXTRA : page - 1;
        UiTipSetText(Frame(), TEXTS[m_cell]);
        FrSetMouseMask(Frame(), FR_MOUSE_DROP);
        FrInvalidate(Frame());
    }
    FrFlow GetMargins(FrMarginsMsg& in) { return in.Answer({}); }
    FrFlow Paint(FrPaintMsg&) { return FrFlow::STOP; }     // nothing of a usual tab
    void Build(const FrBuildMsg& in)
    {
        constexpr uint32_t LAYER = 4;
        constexpr uint8_t PALE = 128;
        if (!in.Has(LAYER))
            return;
        const float side = in.rect.y1 - in.rect.y0, x = (in.rect.x0 + in.rect.x1 - side) / 2;
        const Rect rect = {x, in.rect.y0, x + side, in.rect.y1};
        const HGrModel icon = GmCellAdd(Frame(), ART_STORAGE_TABS, m_cell, rect, LAYER);
        if (icon && !FrIsEnabled(Frame()))
            GrModelSetAlpha(icon, PALE);
        UiArtDrawHighlight(Frame(), rect, LAYER, CtlBtnIsChecked(Frame()), FrIsHovered(Frame()));
    }
    void Measure(FrMeasureMsg& in) { in.needed = {43, 32}; }

    void Judge(FrDragOverMsg& in)
    {
        const GmDragItem* item = in.As<GmDragItem>();
        const bool fits = FrIsEnabled(Frame()) && item && ItCliItemGetBagSize(item->item).count == 0 &&
                          (Page() != MATERIALS || ItCliItemGetMaterial(item->item) < ITEM_KINDS);
        in.answer = fits ? GM_DRAG_TAKEN : GM_DRAG_REFUSED;
    }
    void Drop(const FrDropMsg& in)
    {
        const GmDragItem* item = in.As<GmDragItem>();
        const bool splits = in.modifiers >> KEY_SHIFT & 1;
        FrTimerKill(Frame(), RESTS);
        if (!item || !FrIsEnabled(Frame()))
            return;
        if (splits)
            FrSendMessage(Frame(), CtlBtnClickMsg{});     // its page comes forward
        FrSendMessage(CtlPageGet(FrGetParent(Frame()), static_cast<int32_t>(Page())),
                      InvPanePutMsg{item->item, splits});
    }
    void EnterOrLeave(const FrDropTargetMsg& in)
    {
        constexpr float SECONDS = 0.5f;
        if (in.isTarget)
            FrTimerSet(Frame(), RESTS, SECONDS);
        else
            FrTimerKill(Frame(), RESTS);
    }
    void Rest(const FrTimerMsg& in)
    {
        if (in.timer == RESTS && FrIsEnabled(Frame()))
            FrSendMessage(Frame(), CtlBtnClickMsg{});
    }

private:
    static constexpr uint32_t RESTS = 0x494E5654;     // besides those of the button

    uint32_t Page() const
    {
        return static_cast<uint32_t>(
            FrSendMessage(FrGetParent(Frame()), CtlPageOfTabMsg{FrGetChildId(Frame()), 0}).page);
    }

    uint32_t m_cell = 0;
};
constexpr FrRow<Tab> TAB_ROWS[] = {
    FrOn<FrCreateMsg, &Tab::Ready>, FrOn<FrMarginsMsg, &Tab::GetMargins>,      FrOn<FrPaintMsg, &Tab::Paint>,
    FrOn<FrBuildMsg, &Tab::Build>,  FrAfter<FrMeasureMsg, &Tab::Measure>,      FrOn<FrDragOverMsg, &Tab::Judge>,
    FrOn<FrDropMsg, &Tab::Drop>,    FrOn<FrDropTargetMsg, &Tab::EnterOrLeave>, FrOn<FrTimerMsg, &Tab::Rest>,
};
constinit const FrClass InvAccountTabProc = {.rows = TAB_ROWS};

class Pages : public CtlInstance
{
public:
    FrFlow GetLook(CtlPageLookMsg& in)
    {
        FrMsgDefault();
        in.tab = &InvAccountTabProc;
        in.indent = 0;
        in.tabHeight = 34;
        in.gapBelowTabs = 2;
        return FrFlow::STOP;
    }
};
constexpr FrRow<Pages> PAGES_ROWS[] = {FrOn<CtlPageLookMsg, &Pages::GetLook>};
constinit const FrClass InvAccountPagesProc = {.rows = PAGES_ROWS, .base = &UiCtlPageProc};

// --- The window ---

class InvAccount : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in);
    void Update()
    {
        FrEnable(Child(DEPOSIT), GmGoldMaxDeposit() > 0);
        FrEnable(Child(WITHDRAW), GmGoldMaxWithdraw() > 0);
    }
    void Arrange(FrRoom& in);
    void RememberPage(const CtlChanged& in)
    {
        PrSetNumber(PR_NUMBER_STORAGE_PAGE, std::min(static_cast<uint32_t>(in.value), MATERIALS_KEPT));
    }

    // --- Gold ---
    void Judge(FrDragOverMsg& in)
    {
        const GmDragMoney* money = in.As<GmDragMoney>();
        in.answer = money && !money->isStored && GmGoldMaxDeposit() > 0 ? GM_DRAG_TAKEN : GM_DRAG_REFUSED;
    }
    void Drop(const FrDropMsg& in)
    {
        if (in.As<GmDragMoney>())
            AskDeposit();
    }
    void HearCoins(const GmGoldDropped& in)
    {
        if (in.answer != GM_DRAG_REFUSED)
            AskWithdraw();
    }
    void AskDeposit()
    {
        Ask(ASK_DEPOSIT, GmGoldMaxDeposit(), GM_GOLD_EDIT_DEPOSIT, {TEXT_HOW_MUCH_TO_DEPOSIT, TEXT_DEPOSIT});
    }
    void AskWithdraw()
    {
        Ask(ASK_WITHDRAW, GmGoldMaxWithdraw(), GM_GOLD_EDIT_WITHDRAW, {TEXT_HOW_MUCH_TO_WITHDRAW, TEXT_WITHDRAW});
    }
    void Deposit(const GmGoldChosen& in) { Move(std::min(in.gold, GmGoldMaxDeposit())); }
    void Withdraw(const GmGoldChosen& in) { Move(0 - std::min(in.gold, GmGoldMaxWithdraw())); }

private:
    void Ask(uint32_t id, uint32_t most, uint32_t style, const GmGoldSplitParam& texts)
    {
        FrDestroy(Child(id));
        if (most == 1)
            Move(id == ASK_DEPOSIT ? 1 : ~0u);
        else if (most > 1)
            FrHandlerPush(FrCreate(Frame(), {.id = id, .proc = &GmGoldSplitProc, .style = style, .parameter = texts}),
                          &UiCtlDlgProc);
    }
    // Into the storage; a negative amount out of it.
    static void Move(uint32_t gold) { ItCliRequestGoldMove(ItCliGetGold() - gold, ItCliGetStorageGold() + gold); }
};

void InvAccount::Create(const FrCreateMsg& in)
{
    const auto& storage = in.Get<StorageOpened>();
    const uint32_t panes = ItCliOwnGetStorageCount(), kept = PrGetNumber(PR_NUMBER_STORAGE_PAGE);
    const uint32_t chosen = kept == MATERIALS_KEPT && storage.hasMaterials ? MATERIALS : kept;
    const uint32_t open = CountOpenPanes() + storage.hasExtraPane;
    const uint32_t style = storage.hasMaterials || panes > 1 ? INV_PANE_PLAIN : 0;
    const FrameId pages = FrCreate(Frame(), {.id = PAGES,
                                             .proc = &InvAccountPagesProc,
                                             .style = CTL_PAGE_ROWS | CTL_PAGE_NO_SINGLE_TAB | FR_STYLE_ARRANGED});
    FrSetUserValue(pages, storage.hasExtraPane);
    const auto add = [&](uint32_t page, const FrClass& proc, uint32_t bag)
    {
        const FrameId pane =
            CtlPageAdd(pages, TEXT_EMPTY, {.id = page, .proc = &proc, .style = style, .parameter = bag});
        if (!style)
            FrSetLabel(pane, TEXT_STORAGE_PAGE);
    };
    for (uint32_t page = 0; page < INV_STORED_BAGS; ++page)
    {
        add(page, InvBagProc, INV_BAG_FIRST_STORED + page);     // without slots where the account has none
        if (page >= open || page >= panes)
            FrSendMessage(pages, CtlPageDisableMsg{static_cast<int32_t>(page)});
    }
    if (storage.hasMaterials)
        add(MATERIALS, InvElementBagProc, INV_BAG_MATERIALS);
    if (chosen < panes || (chosen == MATERIALS && storage.hasMaterials))
        CtlPageShow(pages, static_cast<int32_t>(chosen));

    constexpr uint32_t BUTTON = CTL_BTN_ART | FR_STYLE_ARRANGED;
    FrCreate(Frame(), {.id = GOLD, .proc = &GmGoldProc, .style = GM_GOLD_STORED | FR_STYLE_ARRANGED});
    FrCreate(Frame(), {.id = DEPOSIT, .proc = &UiCtlBtnProc, .style = BUTTON, .parameter = TEXT_DEPOSIT_2});
    FrCreate(Frame(), {.id = WITHDRAW, .proc = &UiCtlBtnProc, .style = BUTTON, .parameter = TEXT_WITHDRAW_2});
    FrSetMouseMask(Frame(), FR_MOUSE_DROP);
    Update();
}

void InvAccount::Arrange(FrRoom& in)
{
    constexpr uint32_t MIDDLE = MARGINS_TOP | MARGINS_CENTRE | MARGINS_CUT_HEIGHT;
    constexpr MarginsConstraints COINS = {.flags = MARGINS_HEIGHT, .height = 24},
                                 BUTTON = {.flags = MARGINS_WIDTH, .width = 120};
    constexpr float LINE = 12;
    Margins room(in);
    room.Place(Child(GOLD), MIDDLE, COINS);
    room.Inset(MARGINS_TOP, LINE / 2);
    room.Place(Child(DEPOSIT), MIDDLE, BUTTON);
    room.Place(Child(WITHDRAW), MIDDLE, BUTTON);
    room.Inset(MARGINS_TOP, LINE);
    room.Place(Child(PAGES), MIDDLE);
}

constexpr FrRow<InvAccount> ROWS[] = {
    FrOn<FrCreateMsg, &InvAccount::Create>,
    FrOn<FrLayoutMsg, &InvAccount::Arrange>,
    FrOn<FrMeasureMsg, &InvAccount::Arrange>,
    FrFrom<PAGES, CtlChanged, &InvAccount::RememberPage>,
    // gold
    FrOn<FrDragOverMsg, &InvAccount::Judge>,
    FrOn<FrDropMsg, &InvAccount::Drop>,
    FrFrom<GOLD, GmGoldDropped, &InvAccount::HearCoins>,
    FrFrom<DEPOSIT, CtlClicked, &InvAccount::AskDeposit>,
    FrFrom<WITHDRAW, CtlClicked, &InvAccount::AskWithdraw>,
    FrFrom<ASK_DEPOSIT, GmGoldChosen, &InvAccount::Deposit>,
    FrFrom<ASK_WITHDRAW, GmGoldChosen, &InvAccount::Withdraw>,
    FrHear<GoldChanged, &InvAccount::Update>,
    FrHear<StorageGoldChanged, &InvAccount::Update>,
};
}

constinit const FrClass InvAccountProc = {.rows = ROWS};
