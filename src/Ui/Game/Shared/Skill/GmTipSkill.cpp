#include "Ui/Game/Shared/Skill/GmTipSkill.h"

#include "Client/Character/ChCli.h"
#include "Events/PrefEvents.h"
#include "Text/Const/ConstKey.h"
#include "Text/Const/ConstSkill.h"
#include "Text/TextNames.h"
#include "Ui/BareControls/CtlColor.h"
#include "Ui/BareControls/CtlTextMl.h"
#include "Ui/Game/Shared/Skill/GmCtlSkStat.h"
#include "Ui/Game/Shared/Skill/GmSkHelpers.h"
#include "Ui/GameControls/UiCtlDlg.h"

namespace
{
// From the right corner on; they are the children's ids, too.
constexpr GmSkStat STATS[] = {GmSkStat::RECHARGE, GmSkStat::ACTIVATION, GmSkStat::ADRENALINE, GmSkStat::ENERGY,
                              GmSkStat::OVERCAST, GmSkStat::HEALTH,     GmSkStat::UPKEEP};
enum : uint32_t
{
    DESCRIPTION = 11,
    NAME = 12
};

constexpr float STAT_WIDTH = 35;      // at least
constexpr float STAT_OVERLAP = 4;     // they reach above the first line
constexpr float GAP = 5;
constexpr float LEAST_WIDTH = 200;     // when the description needs it

class TipSkill : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in)
    {
        m_about = in.Get<GmTipSkillParam>();
        if (m_about.skill == SkillId{} || IdNumber(m_about.skill) >= SKILL_COUNT)
            return;     // servers may tell of an effect that comes from no skill
        for (const GmSkStat stat : STATS)
            if (GmSkHasStat(m_about.skill, stat))
                FrIgnoreMouse(FrCreate(Frame(), {.id = static_cast<uint32_t>(stat),
                                                 .proc = &GmCtlSkStatProc,
                                                 .style = FR_STYLE_ARRANGED,
                                                 .parameter = GmSkStatParam{m_about.skill, stat}}));
        AddText(NAME, CTL_COLOR_LABEL, ConstSkillGet(m_about.skill).name);
        AddText(DESCRIPTION, CTL_COLOR_TEXT, Describe());
    }

    void HearAttribute(const AttributeChanged& in)
    {
        if (in.agent == m_about.agent && in.entry && in.entry->attribute == Skill().attribute)
            FollowRank();
    }
    void HearTitle(const TitleChanged& in)
    {
        if (in.title == Skill().title)
            FollowRank();
    }
    void HearFlag(const FlagChanged& in)
    {
        if (in.row == PR_FLAG_CONCISE_SKILL_TEXT)
            Refresh();
    }

    void Arrange(FrLayoutMsg& in)
    {
        Margins head(in);
        head.Place(Child(NAME), MARGINS_TOP | MARGINS_LEFT | MARGINS_CUT_WIDTH);
        Margins stats(in);
        stats.Inset(MARGINS_TOP, -STAT_OVERLAP);
        for (const GmSkStat stat : STATS)
            stats.Place(Child(static_cast<uint32_t>(stat)), MARGINS_TOP | MARGINS_RIGHT | MARGINS_CUT_WIDTH,
                        {MARGINS_LEAST_WIDTH, STAT_WIDTH});
        Margins body(in);
        body.Inset(MARGINS_TOP, MeasureHead().height + GAP);
        body.Place(Child(DESCRIPTION), MARGINS_TOP | MARGINS_LEFT);
    }
    void Measure(FrMeasureMsg& in)
    {
        const FrArea head = MeasureHead();
        float width = head.width;
        if (width < LEAST_WIDTH)
            width = std::max(width, FrMeasure(Child(DESCRIPTION), {LEAST_WIDTH, 0}).width);
        in.needed = {width, head.height + GAP + FrMeasure(Child(DESCRIPTION), {width, 0}).height};
    }

private:
    const ConstSkill& Skill() const { return ConstSkillGet(m_about.skill); }

    void AddText(uint32_t id, uint32_t color, CodedText text)
    {
        const FrameId frame = FrCreate(Frame(), {.id = id, .proc = &CtlTextMlProc, .style = FR_STYLE_ARRANGED});
        FrIgnoreMouse(frame);
        FrSendMessage(frame, CtlTextMlColorMsg{color});
        CtlTextMlSetText(frame, text);
    }

    // The name with the signs beside it.
    FrArea MeasureHead() const
    {
        constexpr float BETWEEN = 2;
        const FrArea name = FrMeasure(Child(NAME));
        FrArea all = {name.width + BETWEEN, name.height};
        for (const GmSkStat stat : STATS)
            if (const FrameId child = Child(static_cast<uint32_t>(stat)); child != FrameId{})
            {
                const FrArea size = FrMeasure(child);
                all.width += std::max(size.width, STAT_WIDTH);
                all.height = std::max(all.height, size.height - STAT_OVERLAP);
            }
        return all;
    }

    CodedText Describe() const
    {
        const CodedText text = m_about.mode == GmTipSkillRank::ALL ? GmSkDescribeDefault(m_about.skill)
                               : m_about.mode == GmTipSkillRank::OF_AGENT
                                   ? GmSkDescribeAtRank(m_about.skill, GmSkGetRank(m_about.skill, m_about.agent))
                                   : GmSkDescribeAtRank(m_about.skill, m_about.rank);
        if (m_about.hero == GmTipSkillHero::NONE)
            return text;
        const uint32_t key = FrKeyMapFind(ACTION_HOLD_SKILLS);
        const CodedText name = ConstKeyGetName(key < KEY_CODES ? key : ACTION_HOLD_SKILLS);
        const CodedText help = m_about.hero == GmTipSkillHero::MAY_USE ? CodedText{TEXT_HOLD_TO_SWITCH_OFF, Str1(name)}
                                                                       : CodedText{TEXT_SKILL_IS_OFF, Str1(name)};
        return TextJoin(text, TEXT_LINE_BREAK_2, help);
    }
    void Refresh() { CtlTextMlSetText(Child(DESCRIPTION), Describe()); }
    void FollowRank()
    {
        if (m_about.mode == GmTipSkillRank::OF_AGENT)
            Refresh();
    }

    GmTipSkillParam m_about;
};

constexpr FrRow<TipSkill> ROWS[] = {
    FrOn<FrCreateMsg, &TipSkill::Create>,       FrOn<FrLayoutMsg, &TipSkill::Arrange>,
    FrOn<FrMeasureMsg, &TipSkill::Measure>,     FrHear<AttributeChanged, &TipSkill::HearAttribute>,
    FrHear<TitleChanged, &TipSkill::HearTitle>, FrHear<FlagChanged, &TipSkill::HearFlag>,
};
}

constinit const FrClass GmTipSkillProc = {.rows = ROWS, .base = &UiCtlTipProc};
