#include "Ui/Screens/Account/ActChooseAcct.h"

#include "Client/Mission/MsCli.h"
#include "Net/Client/GcApi.h"
#include "Text/TextNames.h"
#include "Ui/GameControls/UiControls.h"
#include "Ui/GameControls/UiUrl.h"

#include <algorithm>
#include <string>
#include <vector>

namespace
{
enum : uint32_t
{
    QUESTION,
    LIST,
    CANCEL,
    CHOOSE
};

constexpr FrChild CHILDREN[] = {
    {QUESTION, nullptr, &CtlTextMlProc, FR_STYLE_LAYS_OUT, TEXT_WHICH_ACCOUNT},
    {LIST, nullptr, &UiCtlListProc, FR_STYLE_LAYS_OUT},
    {CANCEL, nullptr, &UiCtlBtnProc, CTL_BTN_ART | CTL_BTN_CANCEL | FR_STYLE_LAYS_OUT, TEXT_CANCEL},
    {CHOOSE, nullptr, &UiCtlBtnProc, CTL_BTN_ART | CTL_BTN_DEFAULT | FR_STYLE_LAYS_OUT, TEXT_LOG_IN},
};

class ChooseAcct : public CtlInstance
{
public:
    void Create()
    {
        FrCreateChildren(Frame(), CHILDREN);
        for (const char16_t* name : GcPortalGetGameAccountList())
            m_names.emplace_back(name);
        std::ranges::sort(m_names);
        for (uint32_t i = 0; i < m_names.size(); ++i)
            CtlListAdd(Child(LIST), {{TEXT_STRING, Lit1(m_names[i].c_str())}}, i);
        CtlListSelect(Child(LIST), m_names.empty() ? -1 : 0);
        Check();
    }
    void Arrange(FrRoom& in)
    {
        constexpr MarginsConstraints BUTTON = {MARGINS_LEAST_WIDTH, 100, 0},
                                     ROWS = {MARGINS_WIDTH | MARGINS_HEIGHT, 320, 160};
        constexpr float GAP = 12;
        Margins room(in);
        room.Place(Child(QUESTION), MARGINS_TOP | MARGINS_LEFT | MARGINS_CUT_HEIGHT);
        room.Inset(MARGINS_TOP, GAP);
        room.Place(Child(LIST), MARGINS_TOP | MARGINS_LEFT | MARGINS_CUT_HEIGHT, ROWS);
        room.Inset(MARGINS_TOP, GAP);
        room.Place(Child(CANCEL), MARGINS_TOP | MARGINS_RIGHT | MARGINS_CUT_WIDTH, BUTTON);
        room.Place(Child(CHOOSE), MARGINS_TOP | MARGINS_RIGHT, BUTTON);
    }

    // The one that is in use already can't be chosen.
    void Check()
    {
        const std::u16string* name = Chosen();
        FrEnable(Child(CHOOSE), name && !m_isChosen && *name != MsCliGetAccountName());
    }
    void Choose()
    {
        const std::u16string* name = Chosen();
        if (!name || !FrIsEnabled(Child(CHOOSE)))
            return;
        m_isChosen = true;
        Check();
        FrNotifyParent(Frame(), ActAccountChosen{name->c_str()});
    }
    void Cancel() { FrNotifyParent(Frame(), ActAccountNotChosen{}); }
    void FollowLink() { UiOpenUrlById(UI_URL_ACCOUNT_SAFETY); }

private:
    const std::u16string* Chosen() const
    {
        const int32_t row = CtlListGetSelected(Child(LIST));
        return row < 0 ? nullptr : &m_names[CtlListGetValue(Child(LIST), row)];
    }

    std::vector<std::u16string> m_names;
    bool m_isChosen = false;
};
constexpr FrRow<ChooseAcct> ROWS[] = {
    FrOn<FrCreateMsg, &ChooseAcct::Create>,
    FrOn<FrLayoutMsg, &ChooseAcct::Arrange>,
    FrOn<FrMeasureMsg, &ChooseAcct::Arrange>,
    FrFrom<QUESTION, CtlLinkClicked, &ChooseAcct::FollowLink>,
    FrFrom<LIST, CtlListSelected, &ChooseAcct::Check>,
    FrFrom<LIST, CtlListDoubleClicked, &ChooseAcct::Choose>,
    FrFrom<CANCEL, CtlClicked, &ChooseAcct::Cancel>,
    FrFrom<CHOOSE, CtlClicked, &ChooseAcct::Choose>,
};
}

constinit const FrClass ActDlgChooseAcctProc = {.rows = ROWS, .base = &CtlDefProc};
