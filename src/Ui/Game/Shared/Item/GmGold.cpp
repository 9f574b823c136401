#include "Ui/Game/Shared/Item/GmGold.h"

#include "Client/Item/ItCli.h"
#include "Events/ItemEvents.h"
#include "Graphics/Image/Font/FntConv.h"
#include "Text/TextNames.h"
#include "Ui/ArtNames.h"
#include "Ui/BareControls/CtlColor.h"
#include "Ui/BareControls/CtlText.h"
#include "Ui/Game/Shared/Window/GmCell.h"
#include "Ui/Game/Shared/Window/GmDrag.h"
#include "Ui/GameControls/Ctl3dModel.h"
#include "Ui/GameControls/UiTip.h"

namespace
{
constexpr float COIN = 32;     // at most

// --- One coin ---

class Coin : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in)
    {
        m_param = in.Get<GmCoinParam>();
        UiTipSetText(Frame(), m_param.isPlatinum ? TEXT_PLATINUM : TEXT_GOLD_2);
        UpdateCursor();
    }
    void UpdateCursor() const
    {
        if (Amount() > 0)
            FrCursorSetImage(Frame(), ART_CURSOR_OPEN_HAND.name, {7, 14});
        else
            FrCursorReset(Frame());
    }
    void Build(const FrBuildMsg& in)
    {
        constexpr uint32_t LAYER = 5;
        if (in.Has(LAYER))
            GmCellAdd(Frame(), ART_COINS, Cell(), in.rect, LAYER);
    }
    void Press(const FrPressMsg& in)
    {
        if (in.button != OsMouseButton::LEFT || Amount() == 0)
            return;
        const Owned<HGrModel> coin = GmCellMake(ART_COINS, Cell(), {0, 0, COIN, COIN});
        m_drag.Begin(Frame(), GmDragMoney{m_param.source == GmCoinSource::STORED},
                     {&CtlDragModelProc, {COIN, COIN}, CtlDragModel{coin.get()}});
    }
    void Drag(const FrDragMoveMsg& in) { GmDragFeedback(Frame(), in.answer); }
    void EndDrag(const FrDragEndMsg& in)
    {
        m_drag.End(Frame());
        UpdateCursor();
        FrNotifyParent(Frame(), GmGoldDropped{in});
    }

private:
    uint32_t Cell() const { return m_param.isPlatinum ? 0 : 1; }
    uint32_t Amount() const
    {
        return m_param.source == GmCoinSource::CARRIED  ? ItCliGetGold()
               : m_param.source == GmCoinSource::STORED ? ItCliGetStorageGold()
                                                        : 0;
    }

    GmCoinParam m_param;
    GmDragSource m_drag;
};

constexpr FrRow<Coin> COIN_ROWS[] = {
    FrOn<FrCreateMsg, &Coin::Create>,
    FrOn<FrBuildMsg, &Coin::Build>,
    FrOn<FrPressMsg, &Coin::Press>,
    FrOn<FrDragMoveMsg, &Coin::Drag>,
    FrOn<FrDragEndMsg, &Coin::EndDrag>,
    FrHear<GoldChanged, &Coin::UpdateCursor>,
    FrHear<StorageGoldChanged, &Coin::UpdateCursor>,
};

// --- An amount ---

enum : uint32_t     // from the right
{
    LABEL,
    GOLD_COIN,
    GOLD,
    PLATINUM_COIN,
    PLATINUM
};

class Gold : public CtlInstance
{
public:
    void Create();
    void SetAmount(const GmGoldMsg& in) { Show(in.gold); }
    void Follow()
    {
        if (Has(GM_GOLD_CARRIED))
            Show(ItCliGetGold());
        else if (Has(GM_GOLD_STORED))
            Show(ItCliGetStorageGold());
        else
            UpdateColor();
    }
    void HearDrop(const GmGoldDropped& in) { FrNotifyParent(Frame(), in); }

    void Arrange(FrRoom& in)
    {
        constexpr float GAP = 4, USUAL = 20;
        const float side = in.height > 0 ? std::min(in.height, COIN) : USUAL;
        const bool isLeft = Has(GM_GOLD_LEFT);
        const uint32_t edge = isLeft ? MARGINS_LEFT : MARGINS_RIGHT;
        Margins room(in);
        for (uint32_t i = 0; i <= PLATINUM; ++i)
        {
            const uint32_t id = isLeft ? PLATINUM - i : i;
            if (!FrIsShown(Child(id)))
                continue;
            const bool isCoin = id == GOLD_COIN || id == PLATINUM_COIN;
            room.Place(Child(id), edge | MARGINS_CENTRE | MARGINS_CUT_WIDTH,
                       isCoin ? MarginsConstraints{MARGINS_WIDTH | MARGINS_HEIGHT, side, side} : MarginsConstraints{});
            if (id == (isLeft ? uint32_t{PLATINUM_COIN} : uint32_t{GOLD}) && FrIsShown(Child(PLATINUM)))
                room.Inset(edge, GAP);
        }
    }

private:
    bool Has(uint32_t style) const { return FrTestStyle(Frame(), style); }
    void Show(uint32_t gold);
    void UpdateColor() const;

    uint32_t m_gold = 0;
};

void Gold::Create()
{
    ED_CHECK(!Has(GM_GOLD_RED_ABOVE_CARRIED) || !Has(GM_GOLD_RED_ABOVE_ALL));
    FrIgnoreMouse(Frame());
    for (const uint32_t id : {LABEL, GOLD, PLATINUM})
        FrCreate(Frame(), {.id = id, .proc = &CtlTextProc, .style = CTL_TEXT_SINGLE_LINE | FR_STYLE_ARRANGED});
    CtlTextSetText(Child(LABEL), TEXT_GOLD);
    const GmCoinSource source = Has(GM_GOLD_NO_DRAG)   ? GmCoinSource::NONE
                                : Has(GM_GOLD_CARRIED) ? GmCoinSource::CARRIED
                                : Has(GM_GOLD_STORED)  ? GmCoinSource::STORED
                                                       : GmCoinSource::NONE;
    for (const uint32_t id : {GOLD_COIN, PLATINUM_COIN})
        FrCreate(Frame(), {.id = id, .proc = &GmCoinProc, .parameter = GmCoinParam{id == PLATINUM_COIN, source}});
    Show(0);
    Follow();
}

void Gold::Show(uint32_t gold)
{
    const bool isOne = Has(GM_GOLD_ONE_NUMBER),
               hasPlatinum = !isOne && (gold >= GM_PLATINUM || Has(GM_GOLD_PLATINUM_TOO));
    m_gold = gold;
    FrShow(Child(LABEL), isOne);
    for (const uint32_t id : {PLATINUM, PLATINUM_COIN})
        FrShow(Child(id), hasPlatinum);
    CtlTextSetText(Child(GOLD), {TEXT_NUMBER, Num1(isOne ? gold : gold % GM_PLATINUM)});
    CtlTextSetText(Child(PLATINUM), {TEXT_NUMBER, Num1(gold / GM_PLATINUM)});
    UpdateColor();
    FrInvalidateRect(Frame());
    FrUpdateRect(Frame());
}

// Red is what the player can't pay.
void Gold::UpdateColor() const
{
    constexpr uint32_t TOO_MUCH = 0xFFFC423B;
    const uint64_t own = uint64_t{ItCliGetGold()} + (Has(GM_GOLD_RED_ABOVE_ALL) ? ItCliGetStorageGold() : 0);
    const bool isTooMuch = Has(GM_GOLD_RED_ABOVE_CARRIED | GM_GOLD_RED_ABOVE_ALL) && own < m_gold;
    for (const uint32_t id : {LABEL, GOLD, PLATINUM})
        CtlTextSetLook(Child(id), {TXT_BODY, FNT_EFFECT_SHADOW, isTooMuch ? TOO_MUCH : CTL_COLOR_LABEL});
}

constexpr FrRow<Gold> ROWS[] = {
    FrOn<FrCreateMsg, &Gold::Create>,
    FrOn<FrLayoutMsg, &Gold::Arrange>,
    FrOn<FrMeasureMsg, &Gold::Arrange>,
    FrOn<GmGoldMsg, &Gold::SetAmount>,
    FrHear<GoldChanged, &Gold::Follow>,
    FrHear<StorageGoldChanged, &Gold::Follow>,
    FrFrom<GOLD_COIN, GmGoldDropped, &Gold::HearDrop>,
    FrFrom<PLATINUM_COIN, GmGoldDropped, &Gold::HearDrop>,
};

uint32_t RoomFor(uint32_t gold, uint32_t most)
{
    return gold < most ? most - gold : 0;
}
}

constinit const FrClass GmCoinProc = {.rows = COIN_ROWS};
constinit const FrClass GmGoldProc = {.rows = ROWS};

uint32_t GmGoldMaxDeposit()
{
    return std::min(ItCliGetGold(), RoomFor(ItCliGetStorageGold(), GM_GOLD_MOST_STORED));
}

uint32_t GmGoldMaxWithdraw()
{
    return std::min(ItCliGetStorageGold(), RoomFor(ItCliGetGold(), GM_GOLD_MOST_CARRIED));
}
