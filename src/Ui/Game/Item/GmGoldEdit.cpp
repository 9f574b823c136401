#include "Ui/Game/Item/GmGoldEdit.h"

#include "Base/rtl/Str.h"
#include "Client/Item/ItCli.h"
#include "Events/ItemEvents.h"
#include "Ui/GameControls/UiControls.h"

#include <utility>

namespace
{
enum : uint32_t
{
    GOLD,
    PLATINUM,
    GOLD_COIN,
    PLATINUM_COIN,
    GOLD_SPINNER,
    PLATINUM_SPINNER
};
constexpr FrChild CHILDREN[] = {
    {GOLD, u"EditGold", &UiCtlEditProc, CTL_EDIT_DIGITS},
    {PLATINUM, u"EditPlat", &UiCtlEditProc, CTL_EDIT_DIGITS},
    {GOLD_SPINNER, u"SpinGold", &UiCtlScrollProc, CTL_SCROLL_ARROWS_ONLY},
    {PLATINUM_SPINNER, u"SpinPlat", &UiCtlScrollProc, CTL_SCROLL_ARROWS_ONLY},
};

class GoldEdit : public CtlInstance
{
public:
    void Create();

    // --- From its owner ---
    void SetFollowing(const GmGoldEditFollowMsg& in)
    {
        m_isFollowing = in.follows;
        Follow();
    }
    void Tell(GmGoldEditGetMsg& in) const { in.gold = m_gold; }
    void TellMost(GmGoldEditGetMostMsg& in) const { in.gold = m_most; }
    void Set(const GmGoldEditSetMsg& in) { Take(in.gold); }
    void SetToMost() { Take(m_most); }
    void SetMost(const GmGoldEditMostMsg& in)
    {
        m_most = in.gold;
        Take(m_gold);
    }
    void SetLeast(const GmGoldEditLeastMsg& in)
    {
        m_least = in.gold;
        Take(m_gold);
    }

    // --- What the player has, and does ---
    void Follow();
    template <uint32_t BOX>
    void Type();
    template <uint32_t UNIT>
    void Step(const CtlScrollBy& in);
    void Leave() { FrSetKeyFocus({}); }
    void Focus(const FrFocusMsg& in)
    {
        if (in.hasFocus)
            FrSetKeyFocus(Child(GOLD));
    }
    void Enable(const FrEnableMsg& in)
    {
        if (!in.isEnabled && (FrHasKeyFocus(Child(GOLD)) || FrHasKeyFocus(Child(PLATINUM))))
            Leave();
        for (const FrameId child : FrGetChildren(Frame()))
            FrEnable(child, in.isEnabled);
    }

private:
    uint32_t Clamp(uint32_t gold) const { return std::max(std::min(gold, m_most), m_least); }
    bool Take(uint32_t gold)     // true when it is another amount
    {
        const uint32_t before = std::exchange(m_gold, Clamp(gold));
        ShowIn(PLATINUM, m_gold / GM_PLATINUM);
        ShowIn(GOLD, m_gold % GM_PLATINUM);
        return before != m_gold;
    }
    void TakeFromPlayer(uint32_t gold)
    {
        if (Take(gold))
            FrNotifyParent(Frame(), GmGoldEdited{m_gold});
    }
    void ShowIn(uint32_t box, uint32_t number) const
    {
        char16_t text[12];
        StrPrintfW(text, std::size(text), u"%u", number);
        if (CtlEditGetText(Child(box)) != text)
            CtlEditSetText(Child(box), text);
    }

    uint32_t m_gold = 0, m_least = 0, m_most = 0;
    bool m_isFollowing = true;
};

void GoldEdit::Create()
{
    constexpr uint32_t GOLD_DIGITS = 3, PLATINUM_DIGITS = 4;
    for (const uint32_t id : {GOLD_COIN, PLATINUM_COIN})
        FrCreate(Frame(), {.id = id,
                           .proc = &GmCoinProc,
                           .parameter = GmCoinParam{id == PLATINUM_COIN},
                           .name = id == PLATINUM_COIN ? u"IconPlat" : u"IconGold"});
    FrCreateChildren(Frame(), CHILDREN, u"GmGoldEdit");
    FrSendMessage(Child(GOLD), CtlEditLimitMsg{GOLD_DIGITS + 1});
    FrSendMessage(Child(PLATINUM), CtlEditLimitMsg{PLATINUM_DIGITS + 1});
    for (const uint32_t spinner : {GOLD_SPINNER, PLATINUM_SPINNER})
        FrSendMessage(Child(spinner), CtlScrollRangeMsg{0, 1});
    Take(0);
    Follow();
    if (!FrIsEnabled(Frame()))
        Enable({false});
}

// The most follows what the player has, unless the owner tells it.
void GoldEdit::Follow()
{
    const uint32_t most = FrTestStyle(Frame(), GM_GOLD_EDIT_DEPOSIT)    ? GmGoldMaxDeposit()
                          : FrTestStyle(Frame(), GM_GOLD_EDIT_WITHDRAW) ? GmGoldMaxWithdraw()
                          : FrTestStyle(Frame(), GM_GOLD_EDIT_CARRIED)  ? ItCliGetGold()
                                                                        : m_most;
    if (!m_isFollowing || std::exchange(m_most, most) == most)
        return;
    TakeFromPlayer(m_gold);
    FrNotifyParent(Frame(), GmGoldEditMostChanged{m_most});
    if (m_most < m_least)
        FrNotifyParent(Frame(), GmGoldEditTooLittle{});
}

// What would be too much or too little isn't taken.
template <uint32_t BOX>
void GoldEdit::Type()
{
    const std::u16string text(CtlEditGetText(Child(BOX)));
    const uint32_t number = StrToUintW(text.c_str(), nullptr, 10);
    const uint32_t gold =
        BOX == PLATINUM ? m_gold % GM_PLATINUM + number * GM_PLATINUM : m_gold / GM_PLATINUM * GM_PLATINUM + number;
    TakeFromPlayer(gold == Clamp(gold) ? gold : m_gold);
}

template <uint32_t UNIT>
void GoldEdit::Step(const CtlScrollBy& in)
{
    if (in.lines < 0)     // the upper arrow
        TakeFromPlayer(m_gold > UINT32_MAX - UNIT ? m_most : m_gold + UNIT);
    else if (in.lines > 0 && m_gold >= UNIT)
        TakeFromPlayer(m_gold - UNIT);
}

constexpr FrRow<GoldEdit> ROWS[] = {
    FrOn<FrCreateMsg, &GoldEdit::Create>,
    FrOn<FrEnableMsg, &GoldEdit::Enable>,
    FrOn<FrFocusMsg, &GoldEdit::Focus>,
    // from its owner
    FrOn<GmGoldEditFollowMsg, &GoldEdit::SetFollowing>,
    FrOn<GmGoldEditGetMsg, &GoldEdit::Tell>,
    FrOn<GmGoldEditGetMostMsg, &GoldEdit::TellMost>,
    FrOn<GmGoldEditSetMsg, &GoldEdit::Set>,
    FrOn<GmGoldEditSetToMostMsg, &GoldEdit::SetToMost>,
    FrOn<GmGoldEditMostMsg, &GoldEdit::SetMost>,
    FrOn<GmGoldEditLeastMsg, &GoldEdit::SetLeast>,
    // what the player has, and does
    FrHear<GoldChanged, &GoldEdit::Follow>,
    FrHear<StorageGoldChanged, &GoldEdit::Follow>,
    FrFrom<GOLD, CtlChanged, &GoldEdit::Type<GOLD>>,
    FrFrom<PLATINUM, CtlChanged, &GoldEdit::Type<PLATINUM>>,
    FrFrom<GOLD, CtlEditEntered, &GoldEdit::Leave>,
    FrFrom<PLATINUM, CtlEditEntered, &GoldEdit::Leave>,
    FrFrom<GOLD, CtlEditEscaped, &GoldEdit::Leave>,
    FrFrom<PLATINUM, CtlEditEscaped, &GoldEdit::Leave>,
    FrFrom<GOLD_SPINNER, CtlScrollBy, &GoldEdit::Step<1>>,
    FrFrom<PLATINUM_SPINNER, CtlScrollBy, &GoldEdit::Step<GM_PLATINUM>>,
};
}

constinit const FrClass GmGoldEditProc = {.rows = ROWS};
