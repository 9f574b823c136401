#include "Ui/Game/Vendor/VnSkills.h"

#include "Client/Character/ChCli.h"
#include "Text/TextNames.h"
#include "Ui/Game/Shared/Skill/GmCtlSkList.h"
#include "Ui/Game/Shared/Window/GmAwait.h"
#include "Ui/Game/Shared/Window/GmFollow.h"
#include "Ui/Game/Shared/Window/GmLate.h"
#include "Ui/Game/Vendor/VnFrame.h"
#include "Ui/GameControls/UiControls.h"

#include <algorithm>

namespace
{
enum : uint32_t
{
    LEARN,
    LIST,
    PRICE
};

class VnSkills : public GmLate
{
public:
    void Create()
    {
        FrCreate(
            Frame(),
            {.id = LEARN, .proc = &UiCtlBtnProc, .style = CTL_BTN_ART | FR_STYLE_ARRANGED, .parameter = TEXT_LEARN});
        FrCreate(Frame(), {.id = PRICE, .proc = &CtlTextMlProc, .style = FR_STYLE_ARRANGED});
        ShowPrice();
        const FrameId list = FrCreate(Frame(), {.id = LIST, .proc = &GmCtlSkListProc, .name = u"ListStock"});
        FrSendMessage(list, GmAgentMsg{CharCliPlayerGetAgent()});
        FrSendMessage(list, GmSkListKindMsg{GmSkListKind::LEARN});
        Refresh();
    }
    void Show(const VnShowMsg& in)
    {
        FrSendMessage(Child(LIST), GmSkListClearMsg{});
        for (const VendorSkill& skill : in.vendor->skills)
            FrSendMessage(Child(LIST), GmSkListAddMsg{{skill.skill, GetFlags(skill)}});
        Later();
    }
    void Arrange(const FrLayoutMsg& in)
    {
        constexpr float GAP = 6;
        FrRoom all = in;
        Margins button(all), room(all);
        const Rect learn =
            button.Place(Child(LEARN), MARGINS_BOTTOM | MARGINS_RIGHT, {.flags = MARGINS_LEAST_WIDTH, .width = 120});
        room.Inset(MARGINS_BOTTOM, learn.y1 - learn.y0 + GAP);
        room.Place(Child(LIST), MARGINS_FILL);
        const float width = std::max(learn.x0 - GAP, 0.0f), height = FrMeasure(Child(PRICE), {width, 0}).height;
        const float bottom = (learn.y0 + learn.y1 - height) / 2;
        FrSetPlacement(Child(PRICE), {0, bottom, width, bottom + height});
    }
    void Learn()
    {
        const GmSkListGetChosenMsg chosen = FrSendMessage(Child(LIST), GmSkListGetChosenMsg{});
        if (chosen.skill == SkillId{} || chosen.flags & GM_SK_ENTRY_DIMMED)
            return;
        GmAwait(Child(LEARN));
        CharCliDialogAnswer(IdNumber(chosen.skill));
    }
    // To tell which one is chosen, the list sorts all that it has got since.
    void Refresh() override
    {
        const GmSkListGetChosenMsg chosen = FrSendMessage(Child(LIST), GmSkListGetChosenMsg{});
        FrEnable(Child(LEARN), chosen.skill != SkillId{} && !(chosen.flags & GM_SK_ENTRY_DIMMED));
    }
    void ShowPrice()
    {
        CtlTextMlSetText(Child(PRICE),
                         {TEXT_SKILL_POINTS_AND_PRICE, Num1(CharCliGetPointCounter(COUNTER_FREE_SKILL_POINTS))});
    }
    void HearLearnt(const SkillLearnt& in)
    {
        const FrameId list = Child(LIST);
        GmSkListEntry entry{in.skill};
        if (FrSendMessage(list, GmSkListCountMsg{in.skill}).copies > 0)
        {
            FrSendMessage(list, GmSkListRemoveMsg{entry});
            entry.flags = GM_SK_ENTRY_KNOWN;
            FrSendMessage(list, GmSkListAddMsg{entry});
        }
        Later();
    }

private:
    static uint32_t GetFlags(const VendorSkill& skill)
    {
        if (CharCliKnownSkillGetCount(skill.skill) > 0)
            return GM_SK_ENTRY_KNOWN;
        return skill.isMarked ? +GM_SK_ENTRY_DIMMED : 0u;
    }
};
constexpr FrRow<VnSkills> ROWS[] = {
    FrOn<FrCreateMsg, &VnSkills::Create>,
    FrOn<VnShowMsg, &VnSkills::Show>,
    FrOn<FrLayoutMsg, &VnSkills::Arrange>,
    FrFrom<LEARN, CtlClicked, &VnSkills::Learn>,
    FrFrom<LIST, GmSkListChosen, &VnSkills::Refresh>,
    FrOn<FrTimerMsg, &VnSkills::Refresh>,
    FrHear<SkillLearnt, &VnSkills::HearLearnt>,
    FrHear<PointCounterChanged, &VnSkills::ShowPrice>,
    FrHear<VendorRefused, &VnSkills::Later>,
};
}

constinit const FrClass VnSkillsProc = {.rows = ROWS};
