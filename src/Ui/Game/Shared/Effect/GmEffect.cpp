#include "Ui/Game/Shared/Effect/GmEffect.h"

#include "Base/rtl/Log.h"
#include "Client/Character/ChCli.h"
#include "Text/Const/ConstSkill.h"
#include "Ui/Game/Shared/Effect/GmEffectIcon.h"
#include "Ui/Game/Shared/Window/GmHelpGuideHistory.h"
#include "Ui/Game/Shared/Window/GmSide.h"

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

namespace
{
// --- In which order icons stand ---

enum Group : uint32_t
{
    GROUP_FOES,
    GROUP_MORALE,
    GROUP_VALUE,
    GROUP_UPKEEP,
    GROUP_SKILLS,     // by their types
    GROUP_OTHER_SKILLS = 13,
    GROUP_NONE
};

uint32_t GetSkillGroup(SkillId skill)
{
    constexpr uint32_t TYPES[] = {SKILL_TYPE_SEAL,         SKILL_TYPE_BLESSING,  SKILL_TYPE_BOON,
                                  SKILL_TYPE_CURSE,        SKILL_TYPE_SUMMONING, SKILL_TYPE_AFFLICTION,
                                  SKILL_TYPE_BEAST_ATTACK, SKILL_TYPE_SNARE,     SKILL_TYPE_SIGIL};
    const uint32_t type = ConstSkillGet(skill).type;
    if (const auto* found = std::ranges::find(TYPES, type); found != std::end(TYPES))
        return GROUP_SKILLS + static_cast<uint32_t>(found - TYPES);
    if (type > SKILL_TYPE_NONE && type <= SKILL_TYPE_MASK)
        return GROUP_OTHER_SKILLS;
    LogPrint(LOG_FAILURE, "GmEffect: skills of type %u have no place (skill %u)", type, IdNumber(skill));
    return GROUP_NONE;
}

uint32_t GetGroup(uint32_t id)
{
    if (id >= GM_EFFECT_UPKEEP_OF)
        return GROUP_UPKEEP;
    if (id >= GM_EFFECT_SKILL)
        return GetSkillGroup(SkillId{id - GM_EFFECT_SKILL});
    return id == GM_EFFECT_FOES ? GROUP_FOES : id == GM_EFFECT_VALUE ? GROUP_VALUE : GROUP_MORALE;
}

class Effects : public GmFollower
{
public:
    void Create() { FrIgnoreMouse(Frame()); }
    void Refresh() override
    {
        FrDestroyChildren(Frame());
        Update();
        for (const BuffTarget& buff : CharCliBuffEnumTarget(Agent()))
            NoteForHelp(buff.skill);
    }
    void Update();

    // The icon that an event is about goes behind its group.
    void HearBuff(const BuffAdded& in)
    {
        Update();
        NoteForHelp(in.buff->skill);
        Raise(in.buff->skill == GM_EFFECT_FOES_SKILL ? GM_EFFECT_FOES : GM_EFFECT_SKILL + IdNumber(in.buff->skill));
    }
    void HearRenewal(const BuffChanged& in)
    {
        const auto all = CharCliBuffEnumTarget(Agent());
        const auto buff = std::ranges::find(all, in.buff, &BuffTarget::buff);
        if (IsUpkeep() || buff == all.end())
            return;
        const uint32_t id = GM_EFFECT_SKILL + IdNumber(buff->skill);
        FrSendMessage(Child(id), GmEffectIconRenewMsg{in.buff, in.level, in.seconds});
        Raise(id);
    }
    void HearValue()
    {
        Update();
        Raise(GM_EFFECT_VALUE);
    }
    void HearMorale()
    {
        Update();
        Raise(GM_EFFECT_MORALE);
    }
    void HearCounters() { FrSendMessage(Child(GM_EFFECT_FOES), GmEffectIconRefreshMsg{}); }

    void SetIconSize(const GmEffectIconSizeMsg& in)
    {
        if (std::exchange(m_most, in.most) == in.most)
            return;
        FrUpdateRect(Frame());
        FrInvalidateRect(Frame());
    }
    void SetSide()
    {
        if (const GmSide side = GmSideOnScreen(Frame()); side != m_side)
        {
            m_side = side;
            for (const FrameId icon : FrGetChildren(Frame()))
                SetTipPlace(icon);
            FrInvalidateRect(Frame());
        }
    }
    void Arrange(const FrLayoutMsg& in);
    void Measure(FrMeasureMsg& in);

private:
    bool IsUpkeep() const { return FrTestStyle(Frame(), GM_EFFECT_UPKEEP); }
    float IconSide(FrArea room) const { return std::max(std::min({room.width, room.height, m_most}), 1.0f); }

    std::vector<uint32_t> FindWanted() const;
    void AddIcon(uint32_t id);
    void NoteForHelp(SkillId skill) const     // whenever it comes, also once more
    {
        if (!IsUpkeep() && ConstSkillGet(skill).type != SKILL_TYPE_SEAL)
            GmHelpGuideNoteSkill(skill);
    }
    void Raise(uint32_t id);
    void SetTipPlace(FrameId icon) const
    {
        if (m_side.isTall)
            m_side.SetTipBeside(icon);
        else
            m_side.SetTipAtCorner(icon);
    }

    float m_most = 52;           // an icon's side
    int32_t m_lastOrder = 0;     // what moved last is drawn over the others
    GmSide m_side;
};

// --- Which icons there are ---

std::vector<uint32_t> Effects::FindWanted() const
{
    constexpr uint32_t IDS = GM_EFFECT_UPKEEP_OF - GM_EFFECT_SKILL, USUAL_MORALE = 100;
    std::vector<uint32_t> wanted;
    if (Agent() == AgentId{})
        return wanted;
    if (IsUpkeep())
    {
        for (const BuffSource& buff : CharCliBuffEnumSource(Agent()))
            if (IdNumber(buff.buff) < IDS)
                wanted.push_back(GM_EFFECT_UPKEEP_OF + IdNumber(buff.buff));
        return wanted;
    }
    if (CharCliAgentGetPairValue(Agent()) != 0)
        wanted.push_back(GM_EFFECT_VALUE);
    if (const uint32_t morale = CharCliAgentGetMorale(Agent()); morale != 0 && morale != USUAL_MORALE)
        wanted.push_back(GM_EFFECT_MORALE);
    for (const BuffTarget& buff : CharCliBuffEnumTarget(Agent()))
        wanted.push_back(buff.skill == GM_EFFECT_FOES_SKILL ? GM_EFFECT_FOES : GM_EFFECT_SKILL + IdNumber(buff.skill));
    return wanted;
}

void Effects::Update()
{
    const std::vector<uint32_t> wanted = FindWanted();
    for (const FrameId icon : FrGetChildren(Frame()))
        if (std::ranges::find(wanted, FrGetChildId(icon)) == wanted.end())
            FrDestroy(icon);
        else
            FrSendMessage(icon, GmEffectIconRefreshMsg{});
    for (const uint32_t id : wanted)
        if (Child(id) == FrameId{})
            AddIcon(id);
}

void Effects::AddIcon(uint32_t id)
{
    constexpr uint32_t SMALL = GM_EFFECT_ICON_SMALL;
    const FrameId icon =
        FrCreate(Frame(), {.id = id,
                           .proc = &GmEffectIconProc,
                           .style = FR_STYLE_ARRANGED | (FrTestStyle(Frame(), GM_EFFECT_SMALL) ? SMALL : 0),
                           .parameter = GmEffectIconParam{id, Agent()}});
    FrSetUserValue(icon, GROUP_NONE);
    SetTipPlace(icon);
    Raise(id);
}

void Effects::Raise(uint32_t id)
{
    const FrameId icon = Child(id);
    if (icon == FrameId{})
        return;
    bool hasChanged = FrGetUserValue(icon) == GROUP_NONE;
    if (hasChanged)
        FrSetUserValue(icon, GetGroup(id));

    FrameId behind = FrGetRelative(Frame(), FrRelative::FIRST);
    while (behind != FrameId{} && FrGetUserValue(behind) <= FrGetUserValue(icon))
        behind = FrGetRelative(Frame(), FrRelative::NEXT, behind);
    if (FrGetRelative(Frame(), FrRelative::NEXT, icon) != behind)
    {
        FrMoveInSiblings(icon, FrPlace::BEFORE, behind);
        FrInvalidateRect(Frame());
        hasChanged = true;
    }
    if (!hasChanged)
        return;
    FrSendMessage(icon, GmEffectIconPopMsg{});
    FrSetDrawOrder(icon, ++m_lastOrder);
}

// --- Where they stand ---

// Lines run along the longer side, from the corner nearest to the edge of the screen towards its middle.
void Effects::Arrange(const FrLayoutMsg& in)
{
    const bool isTall = in.height > in.width;
    const float side = IconSide(in);
    const float along = std::floor((isTall ? in.height : in.width) / side);
    const float lines = std::floor((isTall ? in.width : in.height) / side);
    float place = 0, line = 0;
    for (const FrameId icon : FrGetChildren(Frame()))
    {
        const float column = isTall ? line : place, row = isTall ? place : line;
        const float x = m_side.isLeft ? column * side : in.width - (column + 1) * side;
        const float y = m_side.isLower ? row * side : in.height - (row + 1) * side;
        FrSetPlacement(icon, {x, y, x + side, y + side});
        if (++place >= along && lines > 1)
        {
            place = 0;
            ++line;
        }
    }
}

void Effects::Measure(FrMeasureMsg& in)
{
    if (FrTestStyle(Frame(), GM_EFFECT_OFFERED_SIZE))
    {
        in.needed = in;
        return;
    }
    const auto count = static_cast<float>(FrGetChildren(Frame()).Count());
    const bool isWide = in.width >= in.height;
    const float side = IconSide(in), shorter = std::floor((isWide ? in.height : in.width) / side),
                longer = std::floor((isWide ? in.width : in.height) / side);
    const float across = std::min(shorter, count), along = longer <= 1 ? 1 : std::ceil(count / std::max(shorter, 1.0f));
    in.needed = isWide ? FrArea{along * side, across * side} : FrArea{across * side, along * side};
}

constexpr FrRow<Effects> ROWS[] = {
    FrOn<FrCreateMsg, &Effects::Create>,
    FrOn<FrLayoutMsg, &Effects::Arrange>,
    FrOn<FrMeasureMsg, &Effects::Measure>,
    FrOn<FrPlacedMsg, &Effects::SetSide>,
    FrOn<GmEffectIconSizeMsg, &Effects::SetIconSize>,
    // what happens to the agent
    GmAbout<BuffAdded, &Effects::HearBuff>,
    GmAbout<BuffChanged, &Effects::HearRenewal>,
    GmAbout<BuffRemoved, &Effects::Update>,
    GmAbout<BuffSourceAdded, &Effects::Update>,
    GmAbout<BuffSourceRemoved, &Effects::Update>,
    GmAbout<AgentPairChanged, &Effects::HearValue>,
    GmAbout<MoraleChanged, &Effects::HearMorale>,
    FrHear<EffectCountersChanged, &Effects::HearCounters>,
    FrHear<MapRewarded, &Effects::HearCounters>,
};
}

constinit const FrClass GmEffectProc = {.rows = ROWS};
