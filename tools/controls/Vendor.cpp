#include "../Support/Pockets.h"
#include "Board.h"
#include "Ui/BareControls/CtlFrameList.h"
#include "Ui/BareControls/CtlPage.h"
#include "Ui/BareControls/CtlView.h"
#include "Ui/Game/Vendor/VnFrame.h"
#include "Ui/GameControls/UiCtlDlg.h"

namespace
{
constexpr uint32_t KEY = 0x6001;

class Goods
{
public:
    Goods()
    {
        m_server.Enter(InstanceKind::TOWN);
        m_server.Say(In::GoldAdd{.agent = Pockets::OWNER, .amount = 1'234});
        constexpr const char16_t* NAMES[] = {
            u"Blade",   u"Longbow of the Silent Meadow", u"Quarterstaff", u"Shield", u"Club", u"Pouch", u"Red Dye",
            u"Blue Dye"};
        for (uint32_t i = 0; i < std::size(NAMES); ++i)
            m_goods.push_back(IdNumber(m_pockets.Make({.type = ITEM_TYPE_BLADE,
                                                       .file = 420500 + i % 4 * 10,
                                                       .name = NAMES[i],
                                                       .kind = 1,
                                                       .amount = 20 + 430 * i})));
        for (uint32_t material = 0; material < 2; ++material)
            m_pockets.Add({.name = material ? u"Iron" : u"Timber",
                           .quantity = 12,
                           .modifier = ItemModifier::Word(MODIFIER_MATERIAL, material << 8),
                           .key = KEY + material,
                           .amount = 2});
    }
    FrameId Add(Board& board, uint32_t kind, int32_t page, const char16_t* text = nullptr)
    {
        const FrameId window = board.Add(VnFrameProc, VnIsLarge(kind) ? FrArea{520, 480} : FrArea{300, 420});
        const VendorSkill skills[] = {{SkillId{1}, false}, {SkillId{150}, false}, {SkillId{151}, true}};
        const VendorShown vendor{.kind = kind,
                                 .agent = {},
                                 .value = 0,
                                 .isNew = true,
                                 .b = KEY | 3 << 24,
                                 .values = m_goods,
                                 .text = text,
                                 .skills = skills};
        UiCtlDlgDress(window, TEXT_EMPTY);
        FrSendMessage(window, VnShowMsg{&vendor});
        CtlPageShow(FrGetChild(window, kind), page);
        return window;
    }
    uint32_t First() const { return m_goods[0]; }

private:
    GameServer m_server;
    Pockets m_pockets{m_server};
    std::vector<uint32_t> m_goods;
};

void Build(Board& board)
{
    static Goods& goods = *new Goods;     // as long as the boards
    board.Row(u"A merchant, whoever sells to him, a collector");
    const FrameId merchant = goods.Add(board, 1, 0);
    goods.Add(board, 1, 1);
    const FrameId collector =
        goods.Add(board, 2, 2, TextEncodeString(TEXT_STRING, {Lit1(u"Three of these, and one of mine is yours.")}));
    board.Row(u"A crafter, a trader, a trainer");
    const FrameId crafter = goods.Add(board, 3, 3);
    goods.Add(board, 12, 4);
    goods.Add(board, 10, 6);
    board.Play(
        "chosen",
        [=](User& user)
        {
            user.Wait(0.5f);
            for (const auto& [window, kind, page] : {std::tuple(merchant, 1, 0), {collector, 2, 2}, {crafter, 3, 3}})
            {
                const FrameId shown = CtlPageGet(FrGetChild(window, kind), page);
                user.Click(CtlFrameListGetItem(CtlViewGetContent(FrGetChild(shown, 4)), goods.First()));
            }
            user.Wait(0.5f);
        });
}
const BoardEntry s_vendor("vendor", Build);
}
