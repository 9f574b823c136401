#include "Graphics/Core/GrFont.h"
#include "Text/TextNames.h"
#include "Ui/BareControls/CtlColor.h"
#include "Ui/GameControls/UiControls.h"
#include "Ui/GameControls/UiNameCreator.h"
#include "Ui/Screens/Create/CharCreate.h"
#include "Ui/Screens/Create/CrContext.h"
#include "Ui/Shell/UiSkins.h"

namespace
{
enum : uint32_t
{
    LABEL,
    NAME
};

class NamePage : public CtlInstance
{
public:
    void Create()
    {
        FrCreate(
            Frame(),
            {.id = LABEL, .proc = &CtlTextProc, .style = FR_STYLE_ARRANGED, .parameter = TEXT_NAME_YOUR_CHARACTER});
        CtlTextSetLook(Child(LABEL), {TXT_HEADER_2, 0, CTL_COLOR_LABEL});
        FrCreate(
            Frame(),
            {.id = NAME, .proc = &UiNameCreatorProc, .style = FR_STYLE_ARRANGED, .parameter = UiNameKind::CHARACTER});
        FrHandlerPush(Frame(), &UiArtPanelProc);
        FrSetKeyFocus(Child(NAME));
    }
    void Check()
    {
        constexpr FileId LETTER{175334};
        UiPlaySound(LETTER);
        CrContextSetNameValid(FrSendMessage(Child(NAME), UiNameCreatorIsValidMsg{}).isValid);
    }
    void GetName(CrNameGetMsg& in) { in.name = FrSendMessage(Child(NAME), UiNameCreatorGetNameMsg{}).name; }
    void Arrange(FrRoom& in)
    {
        constexpr float EDGE = 12;
        Margins room(in);
        room.Inset(MARGINS_LEFT | MARGINS_RIGHT | MARGINS_TOP | MARGINS_BOTTOM, EDGE);
        room.Place(Child(LABEL), MARGINS_LEFT | MARGINS_TOP | MARGINS_CUT_HEIGHT);
        room.Inset(MARGINS_TOP, 4);
        room.Place(Child(NAME), MARGINS_TOP | MARGINS_FILL_WIDTH | MARGINS_CUT_HEIGHT);
    }
};

constexpr FrRow<NamePage> ROWS[] = {
    FrOn<FrCreateMsg, &NamePage::Create>,   FrFrom<NAME, CtlChanged, &NamePage::Check>,
    FrOn<CrNameGetMsg, &NamePage::GetName>, FrOn<FrLayoutMsg, &NamePage::Arrange>,
    FrOn<FrMeasureMsg, &NamePage::Arrange>,
};
}

constinit const FrClass CrNameProc = {.rows = ROWS, .base = &CtlDefProc};
