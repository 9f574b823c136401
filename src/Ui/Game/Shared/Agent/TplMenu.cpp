#include "Ui/Game/Shared/Agent/TplMenu.h"

#include "Client/Mission/MsCli.h"
#include "Events/WindowEvents.h"
#include "Text/TextNames.h"
#include "Ui/ArtNames.h"
#include "Ui/Game/Shared/Window/GmCell.h"
#include "Ui/Game/Shared/Window/GmFollow.h"
#include "Ui/GameControls/UiControls.h"

namespace
{
// A scroll, in place of the usual signs.
class Sign : public CtlInstance
{
public:
    FrFlow Paint(FrPaintMsg& in)
    {
        constexpr uint32_t SCROLL = 4, SCROLL_LIT = 5;
        return GmCellPaintToggle(Frame(), in, ART_ANSWERS_SMALL, SCROLL_LIT, SCROLL);
    }
    void Measure(FrMeasureMsg& in) { in.needed = {24, 24}; }
};
constexpr FrRow<Sign> SIGN_ROWS[] = {
    FrOn<FrPaintMsg, &Sign::Paint>,
    FrAfter<FrMeasureMsg, &Sign::Measure>,
};
constinit const FrClass SIGN = {.rows = SIGN_ROWS, .base = &UiCtlMenuToggleProc};

class TplMenu : public GmFollower
{
public:
    void Create()
    {
        FrCreate(Frame(), {.id = MENU,
                           .proc = &UiCtlDropMenuProc,
                           .style = FR_STYLE_FILL | FR_STYLE_MEASURES,
                           .parameter = UiCtlDropMenuButton{&SIGN}});
        SetKind({m_kind});
    }
    void Refresh() override { FrSendMessage(Child(MENU), UiCtlDropMenuRefillMsg{}); }
    void SetKind(const TplMenuKindMsg& in)
    {
        m_kind = in.kind;
        UiTipSetText(UiCtlDropMenuGetButton(Child(MENU)),
                     m_kind == TplMenuKind::EQUIPMENT ? TEXT_EQUIPMENT_SETS : TEXT_SKILL_TEMPLATES);
    }
    void Fill()
    {
        const bool isField = MsCliGetInstanceKind() == InstanceKind::FIELD;
        const auto add = [&](uint32_t value, TextId label, bool isDisabled) {
            FrSendMessage(Child(MENU), UiCtlDropMenuAddMsg{{.value = value, .label = label}, isDisabled});
        };
        add(LOAD, TEXT_LOAD, isField);
        add(SAVE, TEXT_SAVE, false);
        add(MANAGE, TEXT_MANAGE_TEMPLATES, false);
    }
    void Choose(const UiCtlDropMenuChosen& in)
    {
        const bool isEquipment = m_kind == TplMenuKind::EQUIPMENT;
        if (in.value == LOAD)
            GamePost(TemplateLoadWanted{isEquipment, Agent()});
        else if (in.value == SAVE)
            GamePost(TemplateSaveWanted{isEquipment, Agent()});
        else
            GamePost(TemplatesWanted{uint32_t(m_kind)});
    }
    void Measure(FrMeasureMsg& in) { in.needed = FrMeasure(Child(MENU), in); }

private:
    static constexpr uint32_t MENU = 0;
    enum : uint32_t
    {
        LOAD,
        SAVE,
        MANAGE
    };
    TplMenuKind m_kind = TplMenuKind::SKILLS;
};
constexpr FrRow<TplMenu> ROWS[] = {
    FrOn<FrCreateMsg, &TplMenu::Create>,
    FrOn<TplMenuKindMsg, &TplMenu::SetKind>,
    FrOn<FrMeasureMsg, &TplMenu::Measure>,
    FrFrom<0, UiCtlDropMenuOpened, &TplMenu::Fill>,
    FrFrom<0, UiCtlDropMenuChosen, &TplMenu::Choose>,
};
}

constinit const FrClass TplMenuProc = {.rows = ROWS};
