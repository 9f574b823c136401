#include "Ui/Game/Shared/Effect/GmUpkeepInfo.h"

#include "AgentView/AvApi.h"
#include "Client/Character/ChCli.h"
#include "Text/Const/ConstSkill.h"
#include "Text/TextNames.h"
#include "Ui/BareControls/CtlText.h"
#include "Ui/GameControls/UiCtlDlg.h"

namespace
{
class UpkeepInfo : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in)
    {
        constexpr uint32_t TITLE_COLOR = 0xFFFFFF80, COLOR = 0xFFFFFFFF;
        const auto& about = in.Get<GmUpkeepInfoParam>();
        const CodedText lines[LINES] = {
            IdNumber(about.skill) < SKILL_COUNT ? ConstSkillGet(about.skill).name : TEXT_UNNAMED,
            AvAgentGetKind(about.target) == AV_KIND_CHARACTER ? CharCliAgentGetName(about.target) : TEXT_A_TARGET,
            TEXT_DOUBLE_CLICK_TO_END};
        for (uint32_t line = 0; line < LINES; ++line)
        {
            const FrameId text = FrCreate(
                Frame(), {.id = line, .proc = &CtlTextProc, .style = FR_STYLE_ARRANGED, .parameter = lines[line]});
            CtlTextSetLook(text, {TXT_BODY, 0, line == 0 ? TITLE_COLOR : COLOR});
        }
        FrIgnoreMouse(Frame());
    }
    void Arrange(FrRoom& in)
    {
        Margins room(in);
        for (uint32_t line = 0; line < LINES; ++line)
            room.Place(Child(line), MARGINS_TOP | MARGINS_LEFT | MARGINS_CUT_HEIGHT);
    }

private:
    static constexpr uint32_t LINES = 3;
};

constexpr FrRow<UpkeepInfo> ROWS[] = {
    FrOn<FrCreateMsg, &UpkeepInfo::Create>,
    FrOn<FrLayoutMsg, &UpkeepInfo::Arrange>,
    FrOn<FrMeasureMsg, &UpkeepInfo::Arrange>,
};
}

constinit const FrClass GmUpkeepInfoProc = {.rows = ROWS, .base = &UiCtlTipProc};
