#include "Ui/Game/Vendor/VnFrame.h"

#include "Base/rtl/Log.h"
#include "Client/Character/ChCli.h"
#include "Client/Chat/CommCli.h"
#include "Events/GuildEvents.h"
#include "Text/TextNames.h"
#include "Ui/Game/Shared/Window/GmLate.h"
#include "Ui/Game/Vendor/GuCape.h"
#include "Ui/Game/Vendor/GuFound.h"
#include "Ui/Game/Vendor/VnDeal.h"
#include "Ui/Game/Vendor/VnGoods.h"
#include "Ui/Game/Vendor/VnSkills.h"
#include "Ui/GameControls/UiControls.h"

namespace
{
struct PageRow
{
    DealKind merchant;     // what he is there for
    const FrClass* proc;
    TextId tab;
    DealKind deal{};
};
constexpr PageRow PAGES[] = {
    {DealKind::BUY, &VnGoodsProc, TEXT_BUY, DealKind::BUY},
    {DealKind::BUY, &VnGoodsProc, TEXT_SELL, DealKind::SELL},
    {DealKind::COLLECT, &VnGoodsProc, TEXT_EXCHANGE, DealKind::COLLECT},
    {DealKind::CRAFT, &VnGoodsProc, TEXT_HAVE_MADE, DealKind::CRAFT},
    {DealKind::TRADE_BUY, &VnGoodsProc, TEXT_BUY, DealKind::TRADE_BUY},
    {DealKind::TRADE_BUY, &VnGoodsProc, TEXT_SELL, DealKind::TRADE_SELL},
    {DealKind::TRAIN, &VnSkillsProc, TEXT_LEARN},
    {DealKind::FOUND_GUILD, &GuFoundProc, TEXT_FOUND_GUILD},
    {DealKind::CAPE, &GuCapeProc, TEXT_CAPE},
};

class VnFrame : public GmLate
{
public:
    void Create() { FrSetMinSize(Frame(), {280, 260}); }
    void Show(const VnShowMsg& in)
    {
        const uint32_t kind = in.vendor->kind;
        if (kind != m_kind)
            TurnTo(kind);
        if (!FrIsValid(Pages()))
            return Later();     // perhaps another kind comes first
        for (uint32_t page = 0; page < std::size(PAGES); ++page)
            FrSendMessage(CtlPageGet(Pages(), static_cast<int32_t>(page)), in);
    }
    void Refresh() override
    {
        if (FrIsValid(Pages()))
            return;
        LogPrint(LOG_FAILURE, "Nobody knows merchants of the kind %u", m_kind);
        FrDestroy(Frame());
    }
    void Arrange(FrRoom& in)
    {
        Margins room(in);
        room.Place(Pages(), MARGINS_FILL);
    }
    void Close() { CharCliMerchantCancel(m_kind); }     // by the player; a new visit ends the last one by itself
    void EndFounding()
    {
        if (!VnIsSmall(m_kind))
            return;
        CommCliShowText(CHAT_GAME, TEXT_GUILD_IS_FOUNDED);
        FrClose(Frame());
    }

private:
    FrameId Pages() const { return Child(m_kind); }

    // What was made for another kind waits until that comes again: a server may send them in turn.
    void TurnTo(uint32_t kind)
    {
        FrShow(Pages(), false);
        m_kind = kind;
        if (FrIsValid(Pages()))
            FrShow(Pages(), true);
        else
            Build();
        FrUpdateRect(Frame());
    }
    void Build()
    {
        if (VnIsLarge(m_kind))
            FrSetMinSize(Frame(), {420, 420});
        for (uint32_t page = 0; page < std::size(PAGES); ++page)
        {
            if (PAGES[page].merchant != DealKind{m_kind})
                continue;
            if (!FrIsValid(Pages()))
                FrCreate(Frame(),
                         {.id = m_kind, .proc = &UiCtlPageProc, .style = CTL_PAGE_NO_SINGLE_TAB | FR_STYLE_ARRANGED});
            CtlPageAdd(Pages(), PAGES[page].tab,
                       {.id = page, .proc = PAGES[page].proc, .parameter = uint32_t(PAGES[page].deal)});
        }
    }

    uint32_t m_kind = 0;
};
constexpr FrRow<VnFrame> ROWS[] = {
    FrOn<FrCreateMsg, &VnFrame::Create>,        FrOn<VnShowMsg, &VnFrame::Show>,
    FrOn<FrLayoutMsg, &VnFrame::Arrange>,       FrOn<FrMeasureMsg, &VnFrame::Arrange>,
    FrHear<OwnGuildSet, &VnFrame::EndFounding>, FrOn<FrCloseMsg, &VnFrame::Close>,
};
}

constinit const FrClass VnFrameProc = {.rows = ROWS};

bool VnIsLarge(uint32_t kind)
{
    constexpr uint32_t WITHOUT_PAGES = 9;
    return kind == WITHOUT_PAGES || DealKind{kind} == DealKind::CAPE || DealKind{kind} == DealKind::TRAIN;
}

bool VnIsSmall(uint32_t kind)
{
    return DealKind{kind} == DealKind::FOUND_GUILD;
}
