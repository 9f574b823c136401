#include "Ui/Game/View/GmFirst.h"

#include "AgentView/AvApi.h"
#include "Client/Character/ChCli.h"
#include "Client/Mission/MsCli.h"
#include "Events/AgentEvents.h"
#include "Events/CharEvents.h"
#include "Text/Const/ConstSkill.h"
#include "Ui/Controls/UiControls.h"
#include "Ui/Game/Controls/GmCtlSkImage.h"
#include "Ui/Game/Skill/GmSkUse.h"

#include <algorithm>
#include <cmath>

namespace
{
// --- Eight skills in a row ---

class GmFirstBar : public CtlInstance
{
public:
    void Create()
    {
        for (uint32_t slot = 0; slot < SKILL_BAR_SLOTS; ++slot)
            FrCreate(Frame(), {.id = slot, .proc = &GmCtlSkImageProc, .style = GM_SK_IMAGE_TYPED | GM_SK_IMAGE_NEEDS});
        ShowKeys();
        Update();
    }
    void Place(const FrLayoutMsg& in)
    {
        const float side = std::min(in.width / SKILL_BAR_SLOTS, in.height);
        for (uint32_t slot = 0; slot < SKILL_BAR_SLOTS; ++slot)
            FrSetPlacement(Child(slot),
                           {side * static_cast<float>(slot), 0, side * static_cast<float>(slot + 1), side});
    }
    void ShowKeys()
    {
        constexpr uint32_t FIRST_ACTION = 164;     // uses the first skill
        for (uint32_t slot = 0; slot < SKILL_BAR_SLOTS; ++slot)
            FrSendMessage(Child(slot), GmSkImageKeyMsg{FrKeyMapFind(FIRST_ACTION + slot)});
    }

    template <typename Event>
    void Hear(const Event& in)
    {
        if (in.agent == CharCliPlayerGetAgent())
            Update();
    }
    void Update()
    {
        for (uint32_t slot = 0; slot < SKILL_BAR_SLOTS; ++slot)
            Show(CharCliPlayerGetAgent(), slot);
    }
    void Use(const FrNotifyMsg& in)
    {
        if (in.As<FrPressedNote>())
            GmSkUseOwnSlot(in.child);
    }

private:
    void Show(AgentId own, uint32_t slot) const
    {
        const FrameId image = Child(slot);
        const SkillId skill = own == AgentId{} ? SkillId{} : CharCliSkillBarGetSlot(own, slot).skill;
        const bool isUsed = skill != SkillId{} && MsCliGetInstanceKind() == InstanceKind::FIELD;
        FrSendMessage(image, GmSkImageSkillMsg{skill});
        FrSendMessage(image, GmSkImageAgentMsg{own});
        FrSendMessage(image, GmSkImageReadyMsg{isUsed});
        FrSendMessage(image,
                      isUsed ? GmSkImageChargeMsg{CharCliSkillBarGetAdrenaline(own, slot), ConstSkillGet(skill).charge}
                             : GmSkImageChargeMsg{});
        FrSendMessage(image, GmSkImageMark9Msg{isUsed && CharCliSkillBarIsSlotPending(own, slot)});
        FrSendMessage(image, isUsed ? FindClock(ConstSkillGet(skill), CharCliSkillBarGetRecharge(own, slot))
                                    : GmSkImageClockMsg{});
    }
    static GmSkImageClockMsg FindClock(const ConstSkill& skill, TimeMs recharge)
    {
        constexpr float SECOND = 1000;
        if (recharge == SKILL_RECHARGES_FOREVER)
            return {INFINITY, INFINITY};
        const float remaining = static_cast<float>(recharge) / SECOND;
        const bool isKnown = skill.recharge != SKILL_NEVER_RECHARGES;
        return {remaining, std::max(remaining, isKnown ? static_cast<float>(skill.recharge) : 0)};
    }
};

constexpr FrRow<GmFirstBar> BAR_ROWS[] = {
    FrOn<FrCreateMsg, &GmFirstBar::Create>,
    FrOn<FrLayoutMsg, &GmFirstBar::Place>,
    FrOn<FrNotifyMsg, &GmFirstBar::Use>,
    FrHear<FrKeyMapMsg, &GmFirstBar::ShowKeys>,
    // what happens to the skills
    FrHear<ControlGained, &GmFirstBar::Update>,
    FrHear<SkillBarChanged, &GmFirstBar::Hear<SkillBarChanged>>,
    FrHear<SkillPendingChanged, &GmFirstBar::Hear<SkillPendingChanged>>,
    FrHear<SkillRecharges, &GmFirstBar::Hear<SkillRecharges>>,
    FrHear<AdrenalineChanged, &GmFirstBar::Hear<AdrenalineChanged>>,
    FrHear<AdrenalineGained, &GmFirstBar::Hear<AdrenalineGained>>,
};
}

constinit const FrClass GmFirstBarProc = {.rows = BAR_ROWS};
