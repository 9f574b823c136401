#include "Client/Character/ChCli.h"
#include "Text/TextNames.h"
#include "Ui/BareControls/CtlTextMl.h"
#include "Ui/Game/Character/Attributes.h"
#include "Ui/GameControls/UiCtlStat.h"
#include "Ui/GameControls/UiTip.h"

namespace
{
enum : uint32_t
{
    NAME,
    HELP,
    HEADER,
    WINS
};
constexpr uint32_t WINS_IN_A_ROW = 5;     // of the values

class SummaryPage : public CtlInstance
{
public:
    void Create()
    {
        for (const uint32_t id : {NAME, HELP, HEADER})
            FrIgnoreMouse(FrCreate(Frame(), {.id = id, .proc = &CtlTextMlProc, .style = FR_STYLE_ARRANGED}));
        FrSetFont(Child(HEADER), TXT_HEADER_2);
        CtlTextMlSetText(Child(HELP), TEXT_RECORD_HELP);
        CtlTextMlSetText(Child(HEADER), TEXT_RECORD);
        FrCreate(Frame(), {.id = WINS, .proc = &UiCtlStatProc, .style = FR_STYLE_ARRANGED});
        FrSendMessage(Child(WINS), UiCtlStatNameMsg{TEXT_WINS_IN_A_ROW});
        UiTipSetText(Child(WINS), TEXT_WINS_IN_A_ROW_HELP);
        Refresh();
    }
    // Nothing is known of most characters.
    void Refresh()
    {
        const CharCliNamedValues* record = CharCliGetMatchRecord();
        const bool hasName = record && !record->name.empty();
        FrShow(Child(NAME), hasName);
        if (hasName)
            CtlTextMlSetText(Child(NAME), {TEXT_RECORD_OF, Lit1(record->name.c_str())});
        if (record)
            FrSendMessage(Child(WINS), UiCtlStatNumberMsg{static_cast<int32_t>(record->values[WINS_IN_A_ROW])});
        else
            FrSendMessage(Child(WINS), UiCtlStatValueMsg{TEXT_EMPTY});
    }
    void Arrange(FrRoom& in)
    {
        constexpr uint32_t ROW = MARGINS_TOP | MARGINS_FILL_WIDTH | MARGINS_CUT_HEIGHT;
        constexpr float LEAST = 120;
        const float gap = FrGetFontHeight(Frame());
        Margins room(in);
        for (const uint32_t id : {NAME, HELP})
            if (FrIsShown(Child(id)))
            {
                room.Place(Child(id), ROW);
                room.Inset(MARGINS_TOP, gap);
            }
        room.Place(Child(HEADER), ROW);
        room.Place(Child(WINS), ROW, {MARGINS_LEAST_WIDTH, LEAST});
    }
};

constexpr FrRow<SummaryPage> ROWS[] = {
    FrOn<FrCreateMsg, &SummaryPage::Create>,           FrOn<FrLayoutMsg, &SummaryPage::Arrange>,
    FrOn<FrMeasureMsg, &SummaryPage::Arrange>,         FrHear<NamedValuesCreated, &SummaryPage::Refresh>,
    FrHear<NamedValuesRenamed, &SummaryPage::Refresh>, FrHear<NamedValuesChanged, &SummaryPage::Refresh>,
};
}

constinit const FrClass AttribSummaryPageProc = {.rows = ROWS};
