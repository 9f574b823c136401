#include "Ui/Game/Item/InvUpgrade.h"

#include "Client/Item/ItCli.h"
#include "Events/ItemEvents.h"
#include "Text/TextNames.h"
#include "Ui/Game/Shared/Item/GmCtlItemImage.h"
#include "Ui/Game/Shared/Item/GmTipItem.h"
#include "Ui/Game/Shared/Item/GmTipPair.h"
#include "Ui/GameControls/UiControls.h"

namespace
{
enum : uint32_t
{
    CANCEL,
    ACCEPT,
    QUESTION,
    DESCRIPTION,
    IMAGE,
    NAME
};

class InvUpgrade : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in)
    {
        constexpr uint32_t FULL = ITEM_NAME_COLORED | ITEM_NAME_KIND, BUTTON = CTL_BTN_ART | FR_STYLE_ARRANGED;
        m_param = in.Get<InvUpgradeParam>();
        const ItemId shown = m_param.shown != ItemId{} ? m_param.shown : m_param.component;
        FrCreate(Frame(), {.id = QUESTION,
                           .proc = &CtlTextMlProc,
                           .style = FR_STYLE_ARRANGED,
                           .parameter = CodedText(TEXT_UPGRADE_QUESTION,
                                                  Str1(ItCliItemGetName(m_param.component, ITEM_NAME_COLORED)),
                                                  Str2(ItCliItemGetName(m_param.target, FULL)))});
        FrCreate(Frame(), {.id = IMAGE,
                           .proc = &GmCtlItemImageProc,
                           .parameter = GmItemImageParam{0, 0, IdNumber(shown), GmItemKind::ITEM}});
        m_texts.Create(Frame());
        m_texts.SetTexts(
            Frame(), ItCliItemGetName(shown, FULL),
            ItCliItemGetDescription(shown, FULL | ITEM_NAME_INSCRIPTION, GmTipItemGetLevel(m_param.target)));
        FrCreate(Frame(),
                 {.id = CANCEL, .proc = &UiCtlBtnProc, .style = BUTTON | CTL_BTN_CANCEL, .parameter = TEXT_CANCEL});
        FrCreate(Frame(),
                 {.id = ACCEPT, .proc = &UiCtlBtnProc, .style = BUTTON | CTL_BTN_DEFAULT, .parameter = TEXT_USE_ITEM});
    }
    void Arrange(FrRoom& in)
    {
        constexpr uint32_t BUTTON = MARGINS_BOTTOM | MARGINS_RIGHT | MARGINS_CUT_WIDTH;
        constexpr MarginsConstraints WIDE = {MARGINS_LEAST_WIDTH, 100};
        constexpr float WIDTH = 320, GAP = 6, BUTTONS = 42;
        if (in.isMeasured)
            in.width = WIDTH;
        Margins room(in);
        room.Place(Child(QUESTION), MARGINS_TOP | MARGINS_FILL_WIDTH | MARGINS_CUT_HEIGHT);
        room.Inset(MARGINS_TOP, GAP);
        {
            Margins buttons = room;
            buttons.Place(Child(CANCEL), BUTTON, WIDE);
            buttons.Place(Child(ACCEPT), BUTTON, WIDE);
        }
        room.Inset(MARGINS_BOTTOM, BUTTONS);
        room.Place(Child(IMAGE), MARGINS_TOP | MARGINS_LEFT | MARGINS_CUT_WIDTH,
                   {MARGINS_WIDTH | MARGINS_HEIGHT, 52, 64});
        room.Inset(MARGINS_LEFT, GAP);
        m_texts.Place(Frame(), room);
        if (in.isMeasured)
            in.needed.width = WIDTH;
    }
    void Accept()
    {
        ItCliUpgradeAccept();
        FrDestroy(Frame());
    }
    void Cancel() { FrClose(Frame()); }
    void Close() { ItCliUpgradeCancel(); }
    void LoseItem(const ItemLeft& in)
    {
        if (in.item == m_param.target || in.item == m_param.component)
            FrClose(Frame());
    }

private:
    InvUpgradeParam m_param;
    GmTipPair m_texts{DESCRIPTION, NAME};
};
constexpr FrRow<InvUpgrade> ROWS[] = {
    FrOn<FrCreateMsg, &InvUpgrade::Create>,          FrOn<FrLayoutMsg, &InvUpgrade::Arrange>,
    FrOn<FrMeasureMsg, &InvUpgrade::Arrange>,        FrFrom<ACCEPT, CtlClicked, &InvUpgrade::Accept>,
    FrFrom<CANCEL, CtlClicked, &InvUpgrade::Cancel>, FrOn<FrCloseMsg, &InvUpgrade::Close>,
    FrHear<ItemLeft, &InvUpgrade::LoseItem>,
};
}

constinit const FrClass InvUpgradeProc = {.rows = ROWS, .base = &CtlDefProc};
