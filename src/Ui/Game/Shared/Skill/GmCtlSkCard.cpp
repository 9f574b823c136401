#include "Ui/Game/Shared/Skill/GmCtlSkCard.h"

#include "Client/Character/ChCli.h"
#include "Events/PrefEvents.h"
#include "Text/Const/ConstSkill.h"
#include "Text/Const/ConstTxtStyle.h"
#include "Text/TextNames.h"
#include "Ui/Game/Shared/Skill/GmCtlSkImage.h"
#include "Ui/Game/Shared/Skill/GmSkHelpers.h"
#include "Ui/GameControls/UiControls.h"

// --- What entries of lists share ---

FrameId GmSkDragged::Drag(OsMouseButton button, SkillId skill)
{
    if (skill == SkillId{} || button != OsMouseButton::LEFT || !FrNotifyParent(Frame(), GmSkDragNote{}).isAllowed ||
        FrIsDestroying(Frame()))
        return {};
    const FrArea size = FrNotifyParent(Frame(), GmSkDragSizeNote{}).size;
    if (FrIsDestroying(Frame()))
        return {};
    const FrameId image = m_drag.Begin(Frame(), GmDragSkill{skill, Agent()}, {&GmCtlSkImageProc, size});
    FrSendMessage(image, GmSkImageSkillMsg{skill});
    return image;
}

GmSkStats GmSkFindStats(SkillId skill)
{
    const auto find = [&](std::initializer_list<GmSkStat> stats)
    {
        const auto* found = std::ranges::find_if(stats, [&](GmSkStat stat) { return GmSkHasStat(skill, stat); });
        return found != stats.end() ? *found : GmSkStat::NONE;
    };
    return {find({GmSkStat::ENERGY, GmSkStat::ADRENALINE}), find({GmSkStat::ACTIVATION}), find({GmSkStat::RECHARGE}),
            find({GmSkStat::UPKEEP, GmSkStat::HEALTH, GmSkStat::OVERCAST})};
}

// --- The card ---

namespace
{
enum : uint32_t
{
    ICON,
    COST,
    ACTIVATION,
    RECHARGE,
    OTHER,
    TEXT,
    TAG,
    NAME
};

class SkCard : public GmSkDragged
{
public:
    void Create()
    {
        FrIgnoreMouse(FrCreate(Frame(), {.id = ICON, .proc = &GmCtlSkImageProc, .name = u"ImgIcon"}));
        FrCreate(Frame(), {.id = TEXT,
                           .proc = &UiCtlViewProc,
                           .style = CTL_VIEW_BAR_RIGHT,
                           .parameter = CtlViewContent{&CtlTextMlProc},
                           .name = u"TxtDesc"});
        FrSetFont(
            FrCreate(Frame(), {.id = NAME, .proc = &CtlTextProc, .style = CTL_TEXT_SINGLE_LINE, .name = u"TxtName"}),
            TXT_HEADER_2);
        FrSetFont(
            FrCreate(
                Frame(),
                {.id = TAG, .proc = &CtlTextProc, .style = CTL_TEXT_SINGLE_LINE | CTL_TEXT_RIGHT, .name = u"TxtTag"}),
            TXT_BODY_DEEMPHASIS);
        Refresh();
    }

    void SetFlags(const GmSkCardFlagsMsg& in)
    {
        m_flags = in.flags;
        FrSendMessage(Child(ICON), GmSkImageGreyMsg{(m_flags & GM_SK_ENTRY_DIMMED) != 0});
        Refresh();
    }
    void SetSkill(const GmSkCardSkillMsg& in)
    {
        if (IdNumber(in.skill) >= SKILL_COUNT || std::exchange(m_skill, in.skill) == in.skill)
            return;
        FrSendMessage(Child(ICON), GmSkImageSkillMsg{m_skill});
        FrSendMessage(Child(ICON), GmSkImageBarredMsg{!GmSkIsSkillAllowed(m_skill)});
        const GmSkStats stats = m_skill == SkillId{} ? GmSkStats{} : GmSkFindStats(m_skill);
        ShowStat(OTHER, u"SkillStat1", stats.other);
        ShowStat(COST, u"SkillStat2", stats.cost);
        ShowStat(ACTIVATION, u"SkillStat3", stats.activation);
        ShowStat(RECHARGE, u"SkillStat4", stats.recharge);
        Refresh();
        FrSendMessage(Child(TEXT), CtlViewScrollYMsg{0});
    }

    void Refresh() override
    {
        constexpr uint32_t TAGS = GM_SK_ENTRY_TAG_KNOWN | GM_SK_ENTRY_TAG_NOT_LEARNED;
        const bool isTagged = m_flags & TAGS;
        CtlTextMlSetText(CtlViewGetContent(Child(TEXT)),
                         m_skill == SkillId{} ? CodedText(TEXT_EMPTY) : GmSkDescribeFor(m_skill, Agent()));
        CtlTextSetText(Child(NAME), m_skill == SkillId{} ? TextId(TEXT_EMPTY) : ConstSkillGet(m_skill).name);
        if (isTagged)
            CtlTextSetText(Child(TAG), m_flags & GM_SK_ENTRY_TAG_KNOWN ? TEXT_SKILL_IS_KNOWN : TEXT_SKILL_NOT_LEARNED);
        FrShow(Child(TAG), isTagged);
        FrFormApply(Frame(), isTagged ? u"GmCtlSkList-Description-Tag" : u"GmCtlSkList-Description-NoTag");
    }
    void HearAttribute(const AttributeChanged& in)
    {
        if (m_skill != SkillId{} && in.entry->attribute == ConstSkillGet(m_skill).attribute)
            Refresh();
    }
    void HearTitle(const TitleChanged& in)
    {
        if (m_skill != SkillId{} && in.title == ConstSkillGet(m_skill).title)
            Refresh();
    }
    void HearFlag(const FlagChanged& in)
    {
        if (in.row == PR_FLAG_CONCISE_SKILL_TEXT)
            Refresh();
    }

    void Press(const FrPressMsg& in) { Drag(in.button, m_skill); }

private:
    void ShowStat(uint32_t child, const char16_t* name, GmSkStat stat)
    {
        FrDestroy(Child(child));
        if (stat != GmSkStat::NONE)
            FrCreate(Frame(),
                     {.id = child, .proc = &GmCtlSkStatProc, .parameter = GmSkStatParam{m_skill, stat}, .name = name});
    }

    SkillId m_skill{};
    uint32_t m_flags = 0;
};

constexpr FrRow<SkCard> ROWS[] = {
    FrOn<FrCreateMsg, &SkCard::Create>,
    FrOn<GmSkCardFlagsMsg, &SkCard::SetFlags>,
    FrOn<GmSkCardSkillMsg, &SkCard::SetSkill>,
    // what the text depends on
    GmAbout<AttributeChanged, &SkCard::HearAttribute>,
    FrHear<TitleChanged, &SkCard::HearTitle>,
    FrHear<FlagChanged, &SkCard::HearFlag>,
    // the skill is dragged away
    FrOn<FrPressMsg, &SkCard::Press>,
    FrOn<FrDragMoveMsg, &SkCard::ShowDrag>,
    FrOn<FrDragEndMsg, &SkCard::EndDrag>,
};
}

constinit const FrClass GmCtlSkCardProc = {.rows = ROWS};
