#include "Ui/Game/Shared/Effect/GmEffectIcon.h"

#include "AgentView/AvApi.h"
#include "Base/rtl/Str.h"
#include "Base/rtl/Time.h"
#include "Client/Character/ChCli.h"
#include "Client/Mission/MsCli.h"
#include "Events/PrefEvents.h"
#include "Events/WindowEvents.h"
#include "Graphics/Image/Font/FntConv.h"
#include "Text/Const/ConstMission.h"
#include "Text/TextNames.h"
#include "Ui/ArtNames.h"
#include "Ui/BareControls/CtlImg.h"
#include "Ui/BareControls/CtlText.h"
#include "Ui/Frame/FrMesh.h"
#include "Ui/Game/Shared/Effect/GmEffectFloater.h"
#include "Ui/Game/Shared/Effect/GmUpkeepInfo.h"
#include "Ui/Game/Shared/Skill/GmCtlSkImage.h"
#include "Ui/Game/Shared/Skill/GmTipSkill.h"
#include "Ui/Game/Shared/Window/GmHud.h"
#include "Ui/GameControls/UiCtlProgress.h"
#include "Ui/GameControls/UiTip.h"

#include <utility>

namespace
{
enum : uint32_t
{
    PICTURE,
    NUMBER,
    BAR,
    FLOATER
};

// --- Icons with a picture and a number ---

constexpr SkillId BLESSING{2854};     // has a call of its own

bool CountsFoes(const ConstMission& map)
{
    return map.flags & MISSION_COUNTS_FOES;
}

bool HasTasks(const ConstMission& map)
{
    return MISSION_KINDS_WITH_TASKS >> map.kind & 1;
}

// Whether there is nothing left to do here. Some kinds of maps don't tell.
bool IsMapDone()
{
    constexpr uint32_t TELLING_WORLDS = 1 << 0 | 1 << 2 | 1 << 4 | 1 << 5 | 1 << 6, ALL = 3;
    const MapId id = MsCliGetMapId();
    if (id >= MISSION_NONE)
        return true;
    const ConstMission& map = ConstMissionGet(id);
    if (CountsFoes(map) && CharCliGetFoesLeft() > 0)
        return false;
    if (!HasTasks(map))
        return true;
    return map.worldMap < 32 && TELLING_WORLDS >> map.worldMap & 1 && CharCliMapGetSecondProgress(IdNumber(id)) == ALL;
}

CodedText GetFoesTip(const AgentId&)
{
    const MapId id = MsCliGetMapId();
    if (id >= MISSION_NONE)
        return TEXT_NOTHING_TO_EARN;
    const ConstMission& map = ConstMissionGet(id);
    if (CountsFoes(map))
        return CharCliGetFoesLeft() == 0 ? CodedText{TEXT_ENOUGH_FOES_ARE_BEATEN, Num1(CharCliGetFoesBeaten())}
                                         : CodedText{TEXT_MORE_FOES_ARE_LEFT, Num1(CharCliGetFoesBeaten())};
    if (!HasTasks(map))
        return TEXT_NOTHING_TO_EARN;
    return IsMapDone()         ? TEXT_MISSION_HAS_ALL_TASKS
           : map.worldMap == 0 ? TEXT_PLACE_NOT_EXPLORED
                               : TEXT_MISSION_NOT_DONE;
}
CodedText GetValueTip(const AgentId& agent)
{
    const uint32_t value = CharCliAgentGetPairValue(agent);
    return agent == CharCliPlayerGetAgent()
               ? CodedText{TEXT_OWN_FOES_BEATEN, Num1(value)}
               : CodedText{TEXT_FOES_BEATEN_BY, Str1(CharCliAgentGetName(agent)), Num1(value)};
}
constexpr uint32_t USUAL_MORALE = 100;
CodedText GetMoraleTip(const AgentId& agent)
{
    const bool isUp = CharCliAgentGetMorale(agent) > USUAL_MORALE;
    if (agent == CharCliPlayerGetAgent())
        return isUp ? TEXT_OWN_MORALE_IS_UP : TEXT_OWN_MORALE_IS_DOWN;
    const CodedText name = CharCliAgentGetName(agent);
    return isUp ? CodedText{TEXT_MORALE_IS_UP, Str1(name)} : CodedText{TEXT_MORALE_IS_DOWN, Str1(name)};
}

struct Shown
{
    const UiArt* art;
    uint32_t cell = 0;
    CodedText number{};     // none: isn't shown
};
struct Kind
{
    Shown (*show)(AgentId agent);
    void (*setTip)(FrameId icon, AgentId agent);
    CallKind call;     // when it is clicked with the key for that
};
const Kind KINDS[] = {
    {[](AgentId) -> Shown
     {
         const uint32_t beaten = CharCliGetFoesBeaten();
         const bool isCounting = CharCliGetFoesLeft() > 0;
         return {&ART_FOE_COUNTS, IsMapDone(), isCounting ? CodedText{TEXT_NUMBER, Num1(beaten)} : CodedText{}};
     },
     [](FrameId icon, AgentId agent) { UiTipSetLive<&GetFoesTip, EffectCountersChanged, MapRewarded>(icon, agent); },
     CALL_FOES},
    {[](AgentId agent) -> Shown {
         return {&ART_VALUE_ICON, 0, {TEXT_NUMBER, Num1(CharCliAgentGetPairValue(agent))}};
     },
     [](FrameId icon, AgentId agent) { UiTipSetLive<&GetValueTip, AgentPairChanged>(icon, agent); }, CALL_VALUE},
    {[](AgentId agent) -> Shown
     {
         const auto change = static_cast<int32_t>(CharCliAgentGetMorale(agent) - USUAL_MORALE);
         char16_t text[16];
         StrPrintfW(text, std::size(text), u"%+i%%", change);
         return {change > 0 ? &ART_MORALE_UP : &ART_MORALE_DOWN, 0, {TEXT_STRING, Lit1(text)}};
     },
     [](FrameId icon, AgentId agent) { UiTipSetLive<&GetMoraleTip, MoraleChanged>(icon, agent); }, CALL_MORALE},
};

// The part of a picture that a cell is, from 0 to 1.
Rect CellOf(const UiArt& art, uint32_t cell)
{
    if (art.fit != UiFit::CELLS)
        return FR_WHOLE_TEXTURE;
    const uint32_t columns = art.size.width / art.cell.width;
    const uint32_t x = cell % columns * art.cell.width, y = cell / columns * art.cell.height;
    return FrMeshTexels(art.size, {x, y, x + art.cell.width, y + art.cell.height});
}

class Icon : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in)
    {
        const auto& parameter = in.Get<GmEffectIconParam>();
        m_id = parameter.id;
        m_agent = parameter.agent;
        if (IsSkill())
        {
            if (const BuffSource* kept = FindUpkeep())
                m_upkeep = *kept;
            const FrameId picture = FrCreate(
                Frame(), {.id = PICTURE, .proc = &GmCtlSkImageProc, .style = FR_STYLE_FILL | GM_SK_IMAGE_TYPED});
            FrIgnoreMouse(picture);
            FrSendMessage(picture, GmSkImageSkillMsg{Skill()});
        }
        else
        {
            const FrameId picture = FrCreate(Frame(), {.id = PICTURE, .proc = &CtlImgProc, .style = FR_STYLE_FILL});
            FrIgnoreMouse(picture);
            const FrameId number = FrCreate(
                Frame(), {.id = NUMBER, .proc = &CtlTextProc, .style = CTL_TEXT_SINGLE_LINE | FR_STYLE_LAYS_OUT});
            const bool isLong = m_id == GM_EFFECT_MORALE;     // and would reach over the next icon
            CtlTextSetLook(number, {IsSmall() || isLong ? TXT_BODY : TXT_HEADER_2, FNT_EFFECT_GLOW, 0xFFFFFFFF});
            FrSetDrawOrder(number, 1);
        }
        if (m_id == GM_EFFECT_FOES)
        {
            const FrameId bar =
                FrCreate(Frame(), {.id = BAR, .proc = &UiCtlProgressSmoothProc, .style = FR_STYLE_LAYS_OUT});
            FrIgnoreMouse(bar);
            FrSetDrawOrder(bar, 2);
        }
        Refresh();
        SetTip();
    }
    void Refresh();
    void Renew(const GmEffectIconRenewMsg& in);
    void HearFlag(const FlagChanged& in)
    {
        if (in.row == PR_FLAG_NO_EFFECT_TIPS)
            SetTip();
    }

    void Pop();
    void EndPop()
    {
        FrDestroy(Child(FLOATER));
        for (const uint32_t part : {PICTURE, NUMBER, BAR})
            FrShow(Child(part), true);
        Refresh();
    }
    void Press(const FrPressMsg& in);
    void Tick(const FrTickMsg& in);

    // The number stands in the lower right corner, the bar along the lower edge.
    void Arrange(const FrLayoutMsg& in)
    {
        constexpr float RIGHT = 0.89f, LOW = 0.125f, BAR_WIDTH = 0.85f, BAR_LOW = 0.04f;
        const FrArea number = FrMeasure(Child(NUMBER));
        const float x = in.width * RIGHT - number.width, y = in.height * LOW;
        FrSetPlacement(Child(NUMBER), {x, y, x + number.width, y + number.height});
        const float left = in.width * (1 - BAR_WIDTH) / 2, bottom = in.height * BAR_LOW;
        FrSetPlacement(Child(BAR), {left, bottom, in.width - left, bottom + FrMeasure(Child(BAR)).height});
    }

private:
    struct Effect
    {
        BuffId buff;
        AgentId source;
        uint32_t level;
    };

    bool IsUpkeep() const { return m_id >= GM_EFFECT_UPKEEP_OF; }
    bool IsSkill() const { return m_id >= GM_EFFECT_SKILL; }
    bool IsSmall() const { return FrTestStyle(Frame(), GM_EFFECT_ICON_SMALL); }
    SkillId Skill() const { return IsUpkeep() ? m_upkeep.skill : SkillId{m_id - GM_EFFECT_SKILL}; }
    const Kind& PlainKind() const { return KINDS[m_id - GM_EFFECT_FOES]; }

    const BuffSource* FindUpkeep() const
    {
        const auto all = CharCliBuffEnumSource(m_agent);
        const auto found = std::ranges::find(all, BuffId{m_id - GM_EFFECT_UPKEEP_OF}, &BuffSource::buff);
        return IsUpkeep() && found != all.end() ? &*found : nullptr;
    }
    uint32_t ShownLevel() const
    {
        constexpr uint32_t MARKED = 100;     // levels from here on mean those from 0 on
        const uint32_t level = m_effects.IsEmpty() ? 0 : m_effects[m_effects.Count() - 1].level;
        return level >= MARKED ? level - MARKED : level;
    }

    void RefreshSkill();
    void RefreshPlain();
    void SetTip();
    void UpdateLevel()
    {
        if (std::exchange(m_level, ShownLevel()) != m_level)
            SetTip();
    }
    void SetTimer(float seconds);

    uint32_t m_id = 0;
    AgentId m_agent{};
    BuffSource m_upkeep;

    // Of the skill: several may do the same, the weakest first when they came.
    Array<Effect> m_effects;
    uint32_t m_level = 0;

    // Of the time that is left: seconds since the timer was set, and until then.
    float m_total = 0, m_elapsed = 0, m_duration = 0, m_nextBlink = 0;

    Shown m_shown{};
};

// --- What is shown ---

void Icon::Refresh()
{
    if (IsUpkeep())
        return;
    if (IsSkill())
        RefreshSkill();
    else
        RefreshPlain();
}

void Icon::RefreshSkill()
{
    const auto all = CharCliBuffEnumTarget(m_agent);
    for (size_t i = m_effects.Count(); i-- > 0;)
        if (std::ranges::find(all, m_effects[i].buff, &BuffTarget::buff) == all.end())
            m_effects.Remove(i);
    for (const BuffTarget& buff : all)
    {
        if (buff.skill != Skill() || std::ranges::find(m_effects, buff.buff, &Effect::buff) != m_effects.end())
            continue;
        const auto place = std::ranges::lower_bound(m_effects, buff.level, {}, &Effect::level);
        m_effects.Insert(static_cast<size_t>(place - m_effects.begin()), {buff.buff, buff.source, buff.level});
        if (buff.seconds > 0)
            SetTimer(buff.seconds - static_cast<float>(TimeDiff(TimeGetMs(), buff.start)) * 0.001f);
    }
    UpdateLevel();
}

void Icon::Renew(const GmEffectIconRenewMsg& in)
{
    const auto effect = std::ranges::find(m_effects, in.buff, &Effect::buff);
    if (effect == m_effects.end())
        return;
    effect->level = in.level;
    SetTimer(in.seconds);
    UpdateLevel();
}

void Icon::RefreshPlain()
{
    const Shown shown = PlainKind().show(m_agent);
    if (shown.art != m_shown.art || shown.cell != m_shown.cell)
    {
        const Owned<HGrMaterial> material = FrModelTextureMaterial(*shown.art);
        CtlImgSetImage(Child(PICTURE), {material.get(), {}, CellOf(*shown.art, shown.cell)});
        m_shown = {shown.art, shown.cell};
    }
    const bool isPopping = Child(FLOATER) != FrameId{};
    FrShow(Child(NUMBER), shown.number && !isPopping);
    if (shown.number)
        CtlTextSetText(Child(NUMBER), shown.number);
    if (m_id != GM_EFFECT_FOES)
        return;

    constexpr uint32_t DONE_COLOR = 0xFFCCAA00, LEFT_COLOR = 0xFFCC0000;
    const uint32_t beaten = CharCliGetFoesBeaten(), all = beaten + CharCliGetFoesLeft();
    const FrameId bar = Child(BAR);
    FrShow(bar, all > 0 && !isPopping);
    const bool isMore = FrSendMessage(bar, CtlProgressGetValueMsg{}).value < beaten;
    CtlProgressSet(bar, beaten, all);
    if (isMore)
        FrSendMessage(bar, UiCtlProgressPulseMsg{});
    FrSendMessage(bar, UiCtlProgressColorMsg{shown.cell ? DONE_COLOR : LEFT_COLOR});
}

void Icon::SetTip()
{
    if (PrGetFlag(PR_FLAG_NO_EFFECT_TIPS))
        FrTipClear(Frame());
    else if (IsUpkeep())
        FrTipSet(Frame(), &GmUpkeepInfoProc, GmUpkeepInfoParam{m_upkeep.buff, m_upkeep.skill, m_upkeep.target});
    else if (IsSkill())
        FrTipSet(Frame(), &GmTipSkillProc,
                 GmTipSkillParam{.skill = Skill(), .mode = GmTipSkillRank::GIVEN, .rank = m_level});
    else
        PlainKind().setTip(Frame(), m_agent);
}

// --- The time that is left ---

// Only a longer time takes the place of the present one.
void Icon::SetTimer(float seconds)
{
    constexpr float BLINKING_PART = 0.2f, SHORTEST = 2, LONGEST = 4;
    if (!(m_duration - m_elapsed < seconds))
        return;
    m_total = std::max(m_total, seconds);
    m_elapsed = 0;
    m_duration = seconds;
    m_nextBlink = std::max(seconds - std::clamp(seconds * BLINKING_PART, SHORTEST, LONGEST), 0.0f);
    FrSetAlpha(Child(PICTURE), 1);
    FrSendMessage(Child(PICTURE), GmSkImageBarMsg{seconds, m_total});
    FrMsgSubscribe<FrTickMsg>(*this);
}

// It blinks ever faster before the end, and stays dim until the server takes it away.
void Icon::Tick(const FrTickMsg& in)
{
    constexpr float DIM = 0.25f, PART = 0.125f, FASTEST = 0.0625f, SLOWEST = 0.333f;
    m_elapsed += in.seconds;
    if (m_elapsed > m_duration)
    {
        FrSetAlpha(Child(PICTURE), DIM);
        return FrMsgUnsubscribe<FrTickMsg>(*this);
    }
    if (m_elapsed <= m_nextBlink)
        return;
    FrSetAlpha(Child(PICTURE), FrGetAlpha(Child(PICTURE)) > DIM ? DIM : 1);
    m_nextBlink += std::clamp((m_duration - m_nextBlink) * PART, FASTEST, SLOWEST);
}

// --- What it does ---

void Icon::Pop()
{
    if (Child(FLOATER) != FrameId{})
        return;
    constexpr Rect SQUARE = {0, 0, 1, 1};
    Owned<HGrModel> model;
    if (IsSkill())
        model = FrSendMessage(Child(PICTURE), GmSkImageModelMsg{}).model;
    else
    {
        const Rect cell = CellOf(*m_shown.art, m_shown.cell);
        model = GmCtlSkImageBuildQuad(SQUARE, FrModelTextureMaterial(*m_shown.art).get(),
                                      {{cell.x0, cell.y0}, {cell.x1 - cell.x0, cell.y1 - cell.y0}});
    }
    if (!model)
        return;
    const FrameId floater = GmEffectFloaterCreate(Frame(), FLOATER, IsSmall(), model.get(), SQUARE);
    FrSetDrawOrder(floater, 3);
    for (const uint32_t part : {PICTURE, NUMBER, BAR})
        FrShow(Child(part), false);
}

void Icon::Press(const FrPressMsg& in)
{
    if (in.button != OsMouseButton::LEFT)
        return;
    const bool calls = GmIsActionKeyHeld();
    if (IsUpkeep())
    {
        if (in.isDouble)
            return CharCliBuffDrop(m_upkeep.buff);
        if (!AvAgentIsValid(m_upkeep.target))
            return;
        AvSelectSetTarget(m_upkeep.target);
        if (calls)
            CharCliBuffAnnounce(m_agent, m_upkeep.buff);
        return;
    }
    if (!IsSkill())
    {
        if (calls)
            CharCliCallTarget(PlainKind().call, m_agent);
        return;
    }

    for (size_t i = m_effects.Count(); i-- > 0;)
        if (const AgentId source = m_effects[i].source; AvAgentIsValid(source))
        {
            GamePost(AgentChosen{CHOSEN_BY_CLICK | CHOSEN_ONLY | (in.isDouble ? uint32_t{CHOSEN_TWICE} : 0), source});
            break;
        }
    if (calls && Skill() == BLESSING)
        CharCliCallTarget(CALL_BLESSING, m_agent);
    else if (calls)
        CharCliBuffAnnounceSkill(m_agent, Skill());
}

constexpr FrRow<Icon> ROWS[] = {
    FrOn<FrCreateMsg, &Icon::Create>,
    FrOn<FrLayoutMsg, &Icon::Arrange>,
    FrOn<FrPressMsg, &Icon::Press>,
    FrFrom<FLOATER, GmEffectFloaterDone, &Icon::EndPop>,
    FrHear<FlagChanged, &Icon::HearFlag>,
    FrHearWhile<FrTickMsg, &Icon::Tick>,
    // from the monitor
    FrOn<GmEffectIconPopMsg, &Icon::Pop>,
    FrOn<GmEffectIconRefreshMsg, &Icon::Refresh>,
    FrOn<GmEffectIconRenewMsg, &Icon::Renew>,
};
}

constinit const FrClass GmEffectIconProc = {.rows = ROWS};
