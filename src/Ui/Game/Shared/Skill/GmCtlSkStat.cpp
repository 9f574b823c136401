#include "Ui/Game/Shared/Skill/GmCtlSkStat.h"

#include "Base/rtl/Math.h"
#include "Text/Const/ConstSkill.h"
#include "Text/Const/ConstTxtStyle.h"
#include "Text/TextNames.h"
#include "Ui/ArtNames.h"
#include "Ui/BareControls/CtlText.h"
#include "Ui/Game/Shared/Skill/GmSkHelpers.h"
#include "Ui/Game/Shared/Window/GmCell.h"
#include "Ui/GameControls/UiTip.h"

#include <cmath>

namespace
{
enum : uint32_t
{
    TEXT
};
constexpr uint32_t SIGN_LAYER = 5;
constexpr float SIGN = 16;
constexpr uint32_t FIXED_PERCENT = 5;
constexpr int32_t UPKEEP_MARK = 0x20000;     // in place of the value of a skill that is kept up

CodedText GetPercent(uint32_t number)
{
    return {TEXT_PERCENT, Str1({TEXT_NUMBER, Num1(number)})};
}

uint32_t GetHits(const ConstSkill& skill)
{
    constexpr uint32_t CHARGE_OF_HIT = 25;
    return (skill.charge + CHARGE_OF_HIT - 1) / CHARGE_OF_HIT;
}

struct Kind
{
    uint32_t sign;
    CodedText (*text)(const ConstSkill& skill);
    TextId tip;
};
CodedText GetNone(const ConstSkill&)
{
    return TEXT_UNNAMED;
}
const Kind KINDS[] = {
    {8, GetNone, TEXT_UNNAMED},
    {4,
     [](const ConstSkill& skill) -> CodedText {
         return {TEXT_NUMBER, Num1(GetHits(skill))};
     },
     TEXT_COST_ADRENALINE},
    {5, [](const ConstSkill&) { return GetPercent(FIXED_PERCENT); }, TEXT_COST_HEALTH},
    {1,
     [](const ConstSkill& skill) -> CodedText {
         return {TEXT_NUMBER, Num1(*ConstSkillGetCost(skill.costIndex))};
     },
     TEXT_COST_ENERGY},
    {7, [](const ConstSkill& skill) { return GetPercent(skill.cost3); }, TEXT_FURTHER_COST},
    {2, [](const ConstSkill& skill) { return GmSkFormatSeconds(skill.activation); }, TEXT_ACTIVATION_IN_SECONDS},
    {3,
     [](const ConstSkill& skill) -> CodedText {
         return {TEXT_NUMBER, Num1(skill.recharge)};
     },
     TEXT_RECHARGE_IN_SECONDS},
    {0,
     [](const ConstSkill&) -> CodedText {
         return {TEXT_MINUS_NUMBER, Num1(1)};
     },
     TEXT_COST_UPKEEP},
    {6, GetNone, TEXT_UNNAMED},
    {10,
     [](const ConstSkill& skill) -> CodedText {
         return {TEXT_NUMBER, Num1(skill.cost2)};
     },
     TEXT_UNNAMED},
};

class SkillStat : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in)
    {
        const auto& parameter = in.Get<GmSkStatParam>();
        const auto kind = static_cast<uint32_t>(parameter.stat);
        if (!ED_CHECK(kind < std::size(KINDS)))
            return;
        m_kind = &KINDS[kind];
        const ConstSkill& skill = ConstSkillGet(parameter.skill);
        FrCreate(Frame(), {.id = TEXT,
                           .proc = &CtlTextProc,
                           .style = CTL_TEXT_SINGLE_LINE | CTL_TEXT_RIGHT | FR_STYLE_ARRANGED,
                           .parameter = m_kind->text(skill)});
        constexpr TxtStyle LARGE = TXT_CINECAPTION;     // else nobody could read quarters
        if (parameter.stat == GmSkStat::ACTIVATION && MathRoundToInt(skill.activation * 4) % 4)
            CtlTextSetLook(Child(TEXT), {LARGE});
        if (m_kind->tip != TEXT_UNNAMED)
            UiTipSetText(Frame(), m_kind->tip);
    }
    void Build(const FrBuildMsg& in)
    {
        if (!in.Has(SIGN_LAYER))
            return;
        const float y = (in.rect.y0 + in.rect.y1 - SIGN) / 2;
        GmCellAdd(Frame(), ART_COST_SIGNS, m_kind->sign, {in.rect.x1 - SIGN, y, in.rect.x1, y + SIGN}, SIGN_LAYER);
    }
    void Arrange(FrRoom& in)
    {
        Margins room(in);
        room.Inset(MARGINS_RIGHT, SIGN);
        room.Place(Child(TEXT), MARGINS_RIGHT | MARGINS_CENTRE);
        in.needed.height = std::max(in.needed.height, SIGN);
    }

private:
    const Kind* m_kind = &KINDS[0];
};

constexpr FrRow<SkillStat> ROWS[] = {
    FrOn<FrCreateMsg, &SkillStat::Create>,
    FrOn<FrBuildMsg, &SkillStat::Build>,
    FrOn<FrLayoutMsg, &SkillStat::Arrange>,
    FrOn<FrMeasureMsg, &SkillStat::Arrange>,
};
}

constinit const FrClass GmCtlSkStatProc = {.rows = ROWS};

bool GmSkHasStat(SkillId id, GmSkStat stat)
{
    const ConstSkill& skill = ConstSkillGet(id);
    switch (stat)
    {
    case GmSkStat::ADRENALINE:
        return skill.charge > 0;
    case GmSkStat::ENERGY:
        return *ConstSkillGetCost(skill.costIndex) > 0;
    case GmSkStat::HEALTH:
        return skill.cost3 > 0;
    case GmSkStat::ACTIVATION:
        return skill.activation > 0;
    case GmSkStat::RECHARGE:
        return skill.recharge > 0 && skill.recharge != SKILL_NEVER_RECHARGES;
    case GmSkStat::UPKEEP:
        return skill.valueA[0] == UPKEEP_MARK;
    case GmSkStat::OVERCAST:
        return skill.cost2 > 0 && skill.flags & SKILL_OVERCASTS;
    default:
        return false;
    }
}
