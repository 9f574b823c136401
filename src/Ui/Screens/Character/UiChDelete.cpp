#include "Ui/Screens/Character/UiChDelete.h"

#include "Text/TextNames.h"
#include "Ui/GameControls/UiControls.h"
#include "Ui/Screens/Character/UiChTyped.h"

#include <string>

namespace
{
enum : uint32_t
{
    PROMPT,
    TYPED,
    DELETE_IT,
    CANCEL
};

class UiChDelete : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in)
    {
        if (!ED_CHECK(in.Get<UiChNameParam>().name))
            return FrDestroy(Frame());
        m_name = in.Get<UiChNameParam>().name;
        FrSetFont(Frame(), TXT_HEADER_2);
        FrCreate(Frame(), {.id = PROMPT,
                           .proc = &CtlTextProc,
                           .style = FR_STYLE_ARRANGED,
                           .parameter = CodedText{TEXT_TYPE_NAME_TO_DELETE, Lit1(m_name.c_str())}});
        FrCreate(Frame(),
                 {.id = TYPED, .proc = &UiCtlEditProc, .style = CTL_EDIT_IME | FR_STYLE_ARRANGED | FR_STYLE_TAB_STOP});
        FrCreate(Frame(), {.id = DELETE_IT,
                           .proc = &UiCtlBtnProc,
                           .style = CTL_BTN_ART | CTL_BTN_DEFAULT | FR_STYLE_ARRANGED | FR_STYLE_DISABLED,
                           .parameter = TEXT_DELETE});
        FrCreate(Frame(), {.id = CANCEL,
                           .proc = &UiCtlBtnProc,
                           .style = CTL_BTN_ART | CTL_BTN_CANCEL | FR_STYLE_ARRANGED,
                           .parameter = TEXT_CANCEL});
        FrSetKeyFocus(Child(TYPED));
    }
    void Check() { FrEnable(Child(DELETE_IT), UiChIsTyped(CtlEditGetText(Child(TYPED)), m_name.c_str())); }
    void Delete()
    {
        FrNotifyParent(Frame(), UiChDeleteWanted{m_name.c_str()});
        FrDestroy(Frame());
    }
    void Cancel()
    {
        FrNotifyParent(Frame(), UiChDeleteCancelled{});
        FrDestroy(Frame());
    }
    void Arrange(FrRoom& in)
    {
        constexpr float MOST_WIDTH = 300;
        const float gap = FrGetFontHeight(Frame());
        if (in.isMeasured)
            in.width = MOST_WIDTH;
        Margins room = UiChPlaceButtons(in, Child(DELETE_IT), Child(CANCEL), 120);
        room.Place(Child(PROMPT), MARGINS_TOP | MARGINS_FILL_WIDTH | MARGINS_CUT_HEIGHT);
        room.Inset(MARGINS_TOP, gap);
        room.Place(Child(TYPED), MARGINS_TOP | MARGINS_FILL_WIDTH | MARGINS_CUT_HEIGHT);
        room.Inset(MARGINS_TOP, gap);
    }

private:
    std::u16string m_name;
};

constexpr FrRow<UiChDelete> ROWS[] = {
    FrOn<FrCreateMsg, &UiChDelete::Create>,
    FrFrom<TYPED, CtlChanged, &UiChDelete::Check>,
    FrFrom<DELETE_IT, CtlClicked, &UiChDelete::Delete>,
    FrFrom<CANCEL, CtlClicked, &UiChDelete::Cancel>,
    FrOn<FrLayoutMsg, &UiChDelete::Arrange>,
    FrOn<FrMeasureMsg, &UiChDelete::Arrange>,
};
}

constinit const FrClass UiChDeleteProc = {.rows = ROWS, .base = &CtlDefProc};
