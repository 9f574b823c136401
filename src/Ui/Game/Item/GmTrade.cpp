#include "Ui/Game/Item/GmTrade.h"

#include "Client/Character/ChCli.h"
#include "Client/Chat/CommCli.h"
#include "Client/Item/ItCli.h"
#include "Client/Trade/TrdCli.h"
#include "Events/TradeEvents.h"
#include "Messages/TradeMsg.h"
#include "Text/TextNames.h"
#include "Ui/Game/Item/GmGoldEdit.h"
#include "Ui/Game/Item/GmTradeCart.h"
#include "Ui/GameControls/UiControls.h"
#include "Ui/GameControls/UiCtlTextShy.h"
#include "Ui/Shell/UiApi.h"
#include "Ui/Shell/UiWait.h"

#include <algorithm>
#include <vector>

namespace
{
enum : uint32_t
{
    MODIFY,
    CANCEL,
    ACCEPT,
    PARTNER_OFFERS,
    PARTNER_MODIFIES,
    HAS_CHANGED,
    OWN_OFFER,
    PARTNER_CART,
    OWN_CART,
    PARTNER_GOLD,
    OWN_GOLD,
    SURE,
    PROMPT,
    DECLINE,
    VIEW
};
enum : uint32_t     // timers
{
    MISSES_ANSWER,
    HAS_SEEN_CHANGE
};
constexpr uint32_t BUTTON = CTL_BTN_ART | FR_STYLE_ARRANGED, TEXT = CTL_TEXT_MIDDLE | FR_STYLE_ARRANGED;

constexpr FrChild PROMPT_CHILDREN[] = {
    {PROMPT, u"TxtPrompt", &CtlTextProc, FR_STYLE_ARRANGED},
    {VIEW, u"BtnView", &UiCtlBtnProc, BUTTON, TEXT_LOOK},
    {DECLINE, u"BtnDecline", &UiCtlBtnProc, BUTTON, TEXT_DECLINE},
};
constexpr FrChild CHILDREN[] = {
    {MODIFY, u"BtnModify", &UiCtlBtnProc, BUTTON, TEXT_SUBMIT_OFFER},
    {CANCEL, u"BtnCancel", &UiCtlBtnProc, BUTTON, TEXT_CANCEL},
    {ACCEPT, u"BtnAccept", &UiCtlBtnProc, BUTTON, TEXT_ACCEPT_2},
    {PARTNER_OFFERS, u"TxtPartnerOffer", &CtlTextProc, TEXT},
    {PARTNER_GOLD, u"GoldPartner", &GmGoldProc, GM_GOLD_ONE_NUMBER | FR_STYLE_ARRANGED},
    {PARTNER_MODIFIES, u"TxtPartnerModifying", &CtlTextProc, TEXT | CTL_TEXT_CENTRE},
    {HAS_CHANGED, u"TxtWarnModified", &UiCtlTextShyProc, TEXT | CTL_TEXT_CENTRE, TEXT_OTHER_OFFER_CHANGED},
    {OWN_OFFER, u"TxtPlayerOffer", &CtlTextProc, TEXT, TEXT_YOU_OFFER},
    {OWN_GOLD, u"GoldEditPlayer", &GmGoldEditProc, GM_GOLD_EDIT_CARRIED | FR_STYLE_ARRANGED},
    {PARTNER_CART, u"CartPartner", &GmTradeCartProc, GM_TRADE_CART_VEILED | FR_STYLE_ARRANGED},
    {OWN_CART, u"CartPlayer", &GmTradeCartProc, FR_STYLE_ARRANGED},
};

// What the player can do next. The trade client knows it, but for the beginning and the end.
enum class Stage
{
    PROMPT,
    EDITING,
    SUBMITTED,
    ACCEPTED,
    CONCLUDING
};

const char16_t* NameOf(PlayerId partner)
{
    const char16_t* name = CharCliPlayerGetPlainName(partner);
    return name ? name : u"";
}

// None when it is empty.
CodedText ListOffer(const TrdCliOffer& offer)
{
    CodedText list;
    for (const TrdCliItem& item : offer.items)
        list =
            TextJoin(list, TEXT_COMMA,
                     ItCliItemGetData(item.item).flags & ITEM_STACKS
                         ? ItCliItemGetName(item.item, ITEM_NAME_COLORED | ITEM_NAME_WITH_QUANTITY | ITEM_NAME_PLURAL,
                                            item.quantity)
                         : ItCliItemGetName(item.item, ITEM_NAME_COLORED));
    return offer.gold ? TextJoin(list, TEXT_COMMA, ItCliFormatMoney(offer.gold, false)) : list;
}

class GmTrade : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in);
    void View()
    {
        for (const FrChild& child : PROMPT_CHILDREN)
            FrDestroy(Child(child.id));
        m_isPrompt = false;
        BuildTrade();
        FrNotifyParent(Frame(), GmTradeBegun{});
    }
    void Arrange(FrRoom& in);

    // --- From the view ---
    void Begin() { FrSendMessage(Child(VIEW), CtlBtnClickMsg{}); }
    void TellOpen(GmTradeIsOpenMsg& in) const { in.isOpen = !m_isPrompt; }
    void TellPartner(GmTradeGetPartnerMsg& in) const { in.partner = m_partner; }

    // --- What the player does ---
    FrFlow AskToClose(FrCloseMsg& in)
    {
        in.veto = true;     // the server ends it
        if (!(TrdCliGetFlags() & TRADE_OPEN))
            FrDestroy(Frame());
        else if (!TrdCliIsBusy())
            TrdCliCancel();
        else if (m_isUnanswered)
        {
            TrdCliCancel();     // as soon as the server answers
            End(ENDED);
        }
        Update();
        return FrFlow::STOP;
    }
    void EndTime(const FrTimerMsg& in)
    {
        if (in.timer == MISSES_ANSWER)
            m_isUnanswered = true;
        else
            m_isChangeNew = false;
        Update();
    }
    void Close() { FrClose(Frame()); }
    void Modify()
    {
        switch (GetStage())
        {
        case Stage::EDITING:
            TrdCliSubmitOffer(FrSendMessage(Child(OWN_GOLD), GmGoldEditGetMsg{}).gold);
            break;
        case Stage::SUBMITTED:
            TrdCliRetractOffer();
            break;
        case Stage::ACCEPTED:
            TrdCliRetractAcceptance();
            break;
        default:
            break;
        }
        Update();
    }
    void Accept();
    void AcceptAll(const UiAnswered& in)
    {
        if (in.yes && CanAccept())
            Conclude();
    }
    void AddItem(const GmTradeCartAdded& in)
    {
        if (GetStage() == Stage::EDITING && TrdCliOfferItem(in.item, in.quantity))
            m_added = in.item;
        else
            FrSendMessage(Child(OWN_CART), GmTradeCartRefusedMsg{in.item});
        Update();
    }
    void RemoveItem(const GmTradeCartRemoved& in)
    {
        m_withdrawals.push_back(in.item);
        Withdraw();
        Update();
    }

    // Who has less gold than he offered can't keep to it.
    void ChangeGold(const GmGoldEdited& in)
    {
        const Stage stage = GetStage();
        if ((stage != Stage::SUBMITTED && stage != Stage::ACCEPTED) || !m_withdrawals.empty() ||
            in.gold >= TrdCliGetOwnOffer().gold)
            return;
        m_withdrawals.push_back({});
        Withdraw();
        Update();
    }

    // --- What the server tells ---
    void HearDone(const TradeDone& in) { Finish(in.request, true); }
    void HearRefused(const TradeRefused& in) { Finish(in.request, false); }
    // The player may be about to accept what was there before.
    void HearSubmitted()
    {
        constexpr float SECONDS = 2;
        FrTimerKill(Frame(), HAS_SEEN_CHANGE);
        if (m_hasChanged)
            FrTimerSet(Frame(), HAS_SEEN_CHANGE, SECONDS);
        m_isChangeNew = m_hasChanged;
        m_hasSubmitted = true;
        ShowPartner();
    }
    void HearChanged()
    {
        m_hasSubmitted = false;
        m_hasChanged = true;
        m_isAcceptanceOver = true;     // of what was there before
        FrDestroy(Child(SURE));
        ShowPartner();
    }
    void HearCount(const TradePartnerCount& in)
    {
        m_count = in.count;
        ShowPartner();
    }
    void HearLocked()
    {
        m_isConcluding = true;
        FrSendMessage(Child(OWN_CART), GmTradeCartLockMsg{true});
        FrSendMessage(Child(OWN_GOLD), GmGoldEditFollowMsg{false});
        FrDestroy(Child(SURE));
        Update();
    }
    void HearNoRoom() { CommCliShowText(CHAT_GAME, {TEXT_NO_ROOM_FOR_OFFER, Lit1(Name())}); }
    void HearEnded() { End(ENDED); }
    void HearCompleted()
    {
        constexpr FileId COMPLETED{134909};
        End(COMPLETED);
    }

private:
    Stage GetStage() const
    {
        const uint32_t flags = TrdCliGetFlags();
        return m_isPrompt                                      ? Stage::PROMPT
               : m_isConcluding                                ? Stage::CONCLUDING
               : flags & TRADE_ACCEPTED && !m_isAcceptanceOver ? Stage::ACCEPTED
               : flags & TRADE_SUBMITTED                       ? Stage::SUBMITTED
                                                               : Stage::EDITING;
    }
    bool CanAccept() const
    {
        return GetStage() == Stage::SUBMITTED && m_hasSubmitted && !m_isChangeNew && !TrdCliIsBusy();
    }
    const char16_t* Name() const { return NameOf(m_partner); }

    void BuildTrade();
    void Update();
    void AwaitAnswer();
    void EndWait()
    {
        m_isWaiting = m_isUnanswered = false;
        FrTimerKill(Frame(), MISSES_ANSWER);
    }
    CodedText DescribePartner() const;
    void ShowPartner();
    void Conclude()
    {
        if (TrdCliAccept())
            m_isAcceptanceOver = false;
        Update();
    }
    void Withdraw();
    void Finish(uint32_t request, bool isDone);
    void End(FileId sound)
    {
        UiPlaySound(sound);
        if (!m_isPrompt)
            FrNotifyParent(Frame(), GmTradeOver{});
        FrDestroy(Frame());
    }
    static constexpr FileId ENDED{134907};     // a sound

    PlayerId m_partner{};
    bool m_isPrompt = false, m_isConcluding = false;
    bool m_hasSubmitted = false, m_hasChanged = false, m_isChangeNew = false;     // the partner
    bool m_isAcceptanceOver = false;
    bool m_isWaiting = false, m_isUnanswered = false;     // for the server, and longer than usual
    uint32_t m_count = 0;
    ItemId m_added{};                      // that the server was asked about
    std::vector<ItemId> m_withdrawals;     // that it is still to be asked about; none for gold
};

void GmTrade::Create(const FrCreateMsg& in)
{
    const auto& started = in.Get<TradeStarted>();
    m_partner = started.partner;
    m_isPrompt = started.isAsked;
    if (m_isPrompt)
    {
        FrCreateChildren(Frame(), PROMPT_CHILDREN);
        CtlTextSetText(Child(PROMPT), {TEXT_WANTS_TO_TRADE, Lit1(Name())});
    }
    else
        BuildTrade();
    FrSetLabel(Frame(), {TEXT_TRADE_WITH, Lit1(Name())});
}

void GmTrade::BuildTrade()
{
    constexpr uint32_t RED = 0xFFFC423B;
    FrCreateChildren(Frame(), CHILDREN);
    CtlTextSetText(Child(PARTNER_OFFERS), {TEXT_OFFERS, Lit1(Name())});
    CtlTextSetLook(Child(HAS_CHANGED), {.color = RED});
    FrSendMessage(Child(HAS_CHANGED), UiCtlTextShyWatchMsg{PARTNER_CART});
    for (const uint32_t id : {PARTNER_MODIFIES, HAS_CHANGED})
        FrHandlerPush(Child(id), &UiCtlTipProc);
    FrSetDrawOrder(Child(HAS_CHANGED), 1);
    ShowPartner();
    FrUpdateRect(Frame());
}

// --- Requests, of which one is under way at a time ---

void GmTrade::Finish(uint32_t request, bool isDone)
{
    EndWait();
    if (request == Out::TradeOfferItem::ID)
    {
        if (isDone)
            FrSendMessage(Child(OWN_CART), GmTradeCartTakenMsg{});
        else
            FrSendMessage(Child(OWN_CART), GmTradeCartRefusedMsg{m_added});
        m_added = {};
    }
    if (request == Out::TradeWithdrawItem::ID && !m_withdrawals.empty())
        m_withdrawals.erase(m_withdrawals.begin());
    Withdraw();
    Update();
}

void GmTrade::AwaitAnswer()
{
    constexpr float SECONDS = 3;
    if (TrdCliIsBusy() && !std::exchange(m_isWaiting, true))
        FrTimerSet(Frame(), MISSES_ANSWER, SECONDS);
}

// Items can only be taken back while the player edits, so that comes first.
void GmTrade::Withdraw()
{
    while (!m_withdrawals.empty() && !TrdCliIsBusy())
        switch (GetStage())
        {
        case Stage::EDITING:
            if (!TrdCliWithdrawItem(m_withdrawals.front()))     // it was never offered
                m_withdrawals.erase(m_withdrawals.begin());
            break;
        case Stage::SUBMITTED:
            if (!TrdCliRetractOffer())
                return;
            break;
        case Stage::ACCEPTED:
            if (!TrdCliRetractAcceptance())
                return;
            break;
        default:
            return m_withdrawals.clear();
        }
}

// The partner may offer things that look like others.
void GmTrade::Accept()
{
    if (!CanAccept())
        return;
    CodedText changed, cheap;
    for (const TrdCliItem& offered : TrdCliGetPartnerOffer().items)
    {
        CodedText& list = ItCliItemGetData(offered.item).flags & ITEM_FIXED ? cheap : changed;
        if (&list == &cheap || ItCliItemHasInscription(offered.item))
            list = TextJoin(list, TEXT_LINE_BREAK, ItCliItemGetName(offered.item, ITEM_NAME_COLORED));
    }
    if (!changed && !cheap)
        return Conclude();
    CodedText question;
    if (changed)
        question = {TEXT_OFFER_HAS_CHANGED_ITEMS, Str1(changed)};
    if (cheap)
        question = TextJoin(question, TEXT_LINE_BREAK, {TEXT_OFFER_HAS_CHEAP_ITEMS, Str1(cheap)});
    UiAsk(Frame(), SURE, TextJoin(question, TEXT_LINE_BREAK, TEXT_ACCEPT_QUESTION), {.style = DLG_MSG_SIGN_0});
}

// --- What is shown ---

// The gold can be typed also while an item waits for its answer: a click on a field that is shut for a moment would be lost,
// and the digits would use skills.
void GmTrade::Update()
{
    AwaitAnswer();
    const Stage stage = GetStage();
    const bool isFree = !TrdCliIsBusy(), isEditing = stage == Stage::EDITING;
    const bool canModify = isEditing || stage == Stage::SUBMITTED || stage == Stage::ACCEPTED;
    FrEnable(Child(VIEW), isFree);
    FrEnable(Child(DECLINE), isFree || m_isUnanswered);
    FrSendMessage(Child(OWN_CART), GmTradeCartVeilMsg{!isFree || !isEditing});
    FrEnable(Child(OWN_GOLD), isEditing);
    FrEnable(Child(MODIFY), isFree && canModify);
    FrEnable(Child(ACCEPT), CanAccept());
    FrEnable(Child(CANCEL), isFree || m_isUnanswered);
    if (canModify)
        FrSendMessage(Child(MODIFY), CtlBtnTextMsg{isEditing ? TEXT_SUBMIT_OFFER : TEXT_CANCEL_OFFER});
}

// The server may say how far the partner has got.
CodedText GmTrade::DescribePartner() const
{
    const CodedText deed =
        m_hasChanged ? CodedText(TEXT_CHANGES_OFFER, Lit1(Name())) : CodedText(TEXT_PREPARES_OFFER, Lit1(Name()));
    return m_count ? CodedText(TEXT_PLAYER_WITH_RANK, Str1(deed), Num1(m_count)) : deed;
}

void GmTrade::ShowPartner()
{
    if (m_isPrompt)
        return;
    FrShow(Child(PARTNER_MODIFIES), !m_hasSubmitted);
    for (const uint32_t id : {PARTNER_OFFERS, PARTNER_GOLD, PARTNER_CART})
        FrShow(Child(id), m_hasSubmitted);
    FrShow(Child(HAS_CHANGED), m_hasSubmitted && m_hasChanged);

    const auto [gold, items] = TrdCliGetPartnerOffer();
    FrSendMessage(Child(PARTNER_GOLD), GmGoldMsg{gold});
    FrSendMessage(Child(PARTNER_CART), GmTradeCartClearMsg{});
    for (const TrdCliItem& item : items)
        FrSendMessage(Child(PARTNER_CART), GmTradeCartAddMsg{{item.item, item.quantity}});
    CtlTextSetText(Child(PARTNER_MODIFIES), DescribePartner());
    Update();
    FrInvalidateRect(Frame());
}

void GmTrade::Arrange(FrRoom& in)
{
    constexpr uint32_t ROW = MARGINS_TOP | MARGINS_FILL_WIDTH | MARGINS_CUT_HEIGHT;
    constexpr uint32_t BUTTONS = MARGINS_BOTTOM | MARGINS_RIGHT | MARGINS_CUT_WIDTH;
    constexpr MarginsConstraints WIDE = {MARGINS_LEAST_WIDTH, 100};
    constexpr float GAP = 6, LINE = 24, CART = 364;
    Margins room(in);
    if (m_isPrompt)
    {
        room.Place(Child(PROMPT), ROW);
        room.Inset(MARGINS_TOP, GAP);
        room.Place(Child(DECLINE), BUTTONS, WIDE);
        room.Place(Child(VIEW), BUTTONS, WIDE);
        return;
    }
    // The gold stands at the right of the line above its cart.
    const auto placeSide = [&](uint32_t text, uint32_t gold, uint32_t cart)
    {
        Margins line = room;
        line.Place(Child(gold), MARGINS_TOP | MARGINS_RIGHT, {MARGINS_LEAST_HEIGHT, 0, LINE});
        room.Place(Child(text), ROW, {MARGINS_HEIGHT, 0, LINE});
        room.Place(Child(cart), MARGINS_TOP | MARGINS_LEFT | MARGINS_CUT_HEIGHT, {MARGINS_LEAST_WIDTH, CART});
    };
    placeSide(PARTNER_OFFERS, PARTNER_GOLD, PARTNER_CART);
    if (!in.isMeasured)
    {
        const float middle = in.height - LINE - 32;
        for (const uint32_t id : {PARTNER_MODIFIES, HAS_CHANGED})
            FrSetPlacement(Child(id), {GAP, middle - LINE, in.width - GAP, middle + GAP});
    }
    room.Inset(MARGINS_TOP, GAP);
    placeSide(OWN_OFFER, OWN_GOLD, OWN_CART);
    room.Inset(MARGINS_TOP, GAP);
    room.Place(Child(CANCEL), BUTTONS, WIDE);
    room.Place(Child(MODIFY), BUTTONS, WIDE);
    room.Place(Child(ACCEPT), BUTTONS, WIDE);
}

constexpr FrRow<GmTrade> ROWS[] = {
    FrOn<FrCreateMsg, &GmTrade::Create>,
    FrOn<FrLayoutMsg, &GmTrade::Arrange>,
    FrOn<FrMeasureMsg, &GmTrade::Arrange>,
    // from the view
    FrOn<GmTradeBeginMsg, &GmTrade::Begin>,
    FrOn<GmTradeIsOpenMsg, &GmTrade::TellOpen>,
    FrOn<GmTradeGetPartnerMsg, &GmTrade::TellPartner>,
    // what the player does
    FrOn<FrCloseMsg, &GmTrade::AskToClose>,
    FrOn<FrTimerMsg, &GmTrade::EndTime>,
    FrFrom<VIEW, CtlClicked, &GmTrade::View>,
    FrFrom<DECLINE, CtlClicked, &GmTrade::Close>,
    FrFrom<CANCEL, CtlClicked, &GmTrade::Close>,
    FrFrom<MODIFY, CtlClicked, &GmTrade::Modify>,
    FrFrom<ACCEPT, CtlClicked, &GmTrade::Accept>,
    FrFrom<SURE, UiAnswered, &GmTrade::AcceptAll>,
    FrFrom<OWN_CART, GmTradeCartAdded, &GmTrade::AddItem>,
    FrFrom<OWN_CART, GmTradeCartRemoved, &GmTrade::RemoveItem>,
    FrFrom<OWN_GOLD, GmGoldEdited, &GmTrade::ChangeGold>,
    // what the server tells
    FrHear<TradeDone, &GmTrade::HearDone>,
    FrHear<TradeRefused, &GmTrade::HearRefused>,
    FrHear<TradePartnerSubmitted, &GmTrade::HearSubmitted>,
    FrHear<TradePartnerCleared, &GmTrade::HearChanged>,
    FrHear<TradePartnerCount, &GmTrade::HearCount>,
    FrHear<TradePartnerNotice, &GmTrade::HearNoRoom>,
    FrHear<TradeLocked, &GmTrade::HearLocked>,
    FrHear<TradeEnded, &GmTrade::HearEnded>,
    FrHear<TradeCompleted, &GmTrade::HearCompleted>,
};
}

constinit const FrClass GmTradeProc = {.rows = ROWS, .base = &CtlDefProc};

void GmTradeTellCompleted(PlayerId partner)
{
    if (const CodedText given = ListOffer(TrdCliGetPartnerOffer()))
        CommCliShowText(CHAT_GAME, {TEXT_TRADE_GIVES_YOU, Lit1(NameOf(partner)), Str2(given)});
    if (const CodedText given = ListOffer(TrdCliGetOwnOffer()))
        CommCliShowText(CHAT_GAME, {TEXT_TRADE_YOU_GIVE, Lit1(NameOf(partner)), Str2(given)});
}
