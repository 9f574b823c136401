#include "Ui/Game/Party/PtBattle.h"

#include "Client/Party/PyCli.h"
#include "Events/MissionEvents.h"
#include "Events/PartyEvents.h"
#include "Text/TextNames.h"
#include "Ui/Game/Shared/Window/GmAwait.h"
#include "Ui/Game/Shared/Window/GmEditField.h"
#include "Ui/Game/Shared/Window/GmPlain.h"
#include "Ui/Game/Shared/Window/GmRows.h"
#include "Ui/GameControls/UiControls.h"

namespace
{
enum : uint32_t
{
    BATTLES,
    TEXT,
    CHOOSE,
    BACK
};
constexpr FrChild CHILDREN[] = {
    {BATTLES, u"Battles", &UiCtlListProc},
    {TEXT, u"EditText", &GmEditFieldProc, CTL_EDIT_IME},
    {CHOOSE, u"Choose", &UiCtlBtnProc, CTL_BTN_ART | CTL_BTN_ENTER, TEXT_CHOOSE_BATTLE},
    {BACK, u"Back", &UiCtlBtnProc, CTL_BTN_ART, TEXT_BACK},
};
constexpr uint32_t TEXT_SIZE = 64;

class PtBattle : public GmPlain
{
public:
    void Create()
    {
        FrCreateChildren(Frame(), CHILDREN, u"PtBattle");
        FrSendMessage(Child(TEXT), CtlEditHintMsg{TEXT_WORD_FOR_BATTLE});
        FrSendMessage(Child(TEXT), CtlEditLimitMsg{TEXT_SIZE});
    }
    void Refresh() override
    {
        {
            GmRows rows(Child(BATTLES));
            uint32_t cursor = 0;
            while (const PyCliBattle* battle = PyCliBattleNext(cursor))
                rows.Add(battle->index, {{TEXT_STRING, Lit1(battle->name.c_str())}});
        }
        FrEnable(Child(BACK), true);
        LimitChoice();
    }
    void LimitChoice() { FrEnable(Child(CHOOSE), GmRowsGetChosen(Child(BATTLES)) && !PyCliIsEntering()); }
    void Choose()
    {
        const std::optional<uint32_t> chosen = GmRowsGetChosen(Child(BATTLES));
        if (!chosen || !FrIsEnabled(Child(CHOOSE)))
            return;
        GmAwait(Child(CHOOSE));
        PyCliSelectEntry(*chosen, std::u16string(CtlEditGetText(Child(TEXT))).c_str());
    }
    void GoBack()
    {
        if (!FrIsEnabled(Child(BACK)))
            return;
        GmAwait(Child(BACK));
        PyCliSelectionClose();
    }
};
constexpr FrRow<PtBattle> ROWS[] = {
    FrOn<FrCreateMsg, &PtBattle::Create>,
    // the player
    FrFrom<BATTLES, CtlListSelected, &PtBattle::LimitChoice>,
    FrFrom<BATTLES, CtlListDoubleClicked, &PtBattle::Choose>,
    FrFrom<TEXT, CtlEditEntered, &PtBattle::Choose>,
    FrFrom<CHOOSE, CtlClicked, &PtBattle::Choose>,
    FrFrom<BACK, CtlClicked, &PtBattle::GoBack>,
    FrOn<FrCloseMsg, &PtBattle::GoBack>,     // else nobody could leave the party, or be ready
    // what changes
    FrHear<BattlesChanged, &PtBattle::Later>,
    FrHear<BattlesAnswered, &PtBattle::Later>,
    FrHear<PartyEnterAnswered, &PtBattle::Later>,
    FrHear<PartyModeChanged, &PtBattle::Later>,
    FrHear<PartyAnswered, &PtBattle::Later>,
};
}

constinit const FrClass PtBattleProc = {.rows = ROWS};
