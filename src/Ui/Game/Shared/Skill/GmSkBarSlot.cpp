#include "Ui/Game/Shared/Skill/GmSkBarSlot.h"

#include "Client/Account/AcctCli.h"
#include "Client/Character/ChCli.h"
#include "Client/Chat/CommCli.h"
#include "Client/Mission/MsCli.h"
#include "Events/CharEvents.h"
#include "Events/PrefEvents.h"
#include "Events/WindowEvents.h"
#include "Text/ActionNames.h"
#include "Text/Const/ConstSealedDeck.h"
#include "Text/Const/ConstSkill.h"
#include "Text/TextNames.h"
#include "Ui/BareControls/CtlPaint.h"
#include "Ui/Frame/Frame.h"
#include "Ui/Game/Shared/Action/GmSkUse.h"
#include "Ui/Game/Shared/Skill/GmCtlSkImage.h"
#include "Ui/Game/Shared/Skill/GmSkBar.h"
#include "Ui/Game/Shared/Skill/GmSkHelpers.h"
#include "Ui/Game/Shared/Skill/GmTipSkill.h"
#include "Ui/Game/Shared/Window/GmDrag.h"
#include "Ui/Game/Shared/Window/GmHud.h"

#include <bit>
#include <cmath>

namespace
{
enum : uint32_t
{
    SHADE,
    IMAGE = 2
};
constexpr float TIP_DISTANCE = 18;

bool IsInField()
{
    return MsCliGetInstanceKind() == InstanceKind::FIELD;
}
bool IsInTown()
{
    return MsCliGetInstanceKind() == InstanceKind::TOWN;
}

// --- Where a skill goes that is dropped on a bar ---

// How many copies of it the bar may hold.
uint32_t FindAllowed(AgentId agent, SkillId dropped, SkillId skill)
{
    if (agent != CharCliPlayerGetAgent())
        return CharCliHeroFindByAgent(agent) ? 1 : 0;
    const MapId map = MsCliGetMapId();
    const bool isOpen = ConstSealedDeckIsSealedMap(map) ? GmSkIsInSealedDeck(dropped) : ConstSealedDeckIsOpenMap(map);
    return isOpen ? 1 : CharCliKnownSkillGetCount(skill);
}

// Those that can't stand beside it go. The reason stands in the middle of the screen, too, as the chat may lie
// behind the window from which it comes.
void MakeRoom(AgentId agent, SkillId dropped, uint32_t slot, const SkillId (&bar)[SKILL_BAR_SLOTS])
{
    constexpr uint32_t MOST_OF_KIND = 3;
    for (uint32_t rest = ConstSkillGetBarConflicts(dropped, slot, bar); rest; rest &= rest - 1)
    {
        const auto other = static_cast<uint32_t>(std::countr_zero(rest));
        CharCliSkillBarEditSlot(agent, other, {}, 0);
        const ConstSkill &placed = ConstSkillGet(dropped), &taken = ConstSkillGet(bar[other]);
        if (bar[other] == SkillId{} || !(taken.flags & SKILL_THREE_ON_BAR))
            continue;
        const CodedText why = taken.title == placed.title
                                  ? CodedText{TEXT_SKILL_TAKEN_OFF, Num1(MOST_OF_KIND), Str2(taken.name)}
                                  : CodedText{TEXT_SKILLS_ARE_RIVALS, Str1(placed.name), Str2(taken.name)};
        for (const uint32_t channel : {CHAT_GAME, CHAT_ERROR})
            CommCliShowText(channel, why);
    }
}

void PlaceSkill(AgentId agent, uint32_t slot, SkillId dropped)
{
    constexpr SkillId OLD_FORM{3068}, NEW_FORM{411};
    const SkillId usual = GmSkGetUsual(dropped), skill = usual == OLD_FORM ? NEW_FORM : usual;
    const uint32_t allowed = FindAllowed(agent, dropped, skill);
    if (!allowed)
        return;

    SkillId bar[SKILL_BAR_SLOTS];
    uint32_t copies = 0, first = 0;     // a bit for each copy, and where the first one lies
    for (uint32_t i = SKILL_BAR_SLOTS; i-- > 0;)
    {
        const SkillCopy held = CharCliSkillBarGetSlot(agent, i);
        bar[i] = held.skill;
        if (held.skill != skill)
            continue;
        copies |= 1u << std::min(held.copy, 31u);
        if (!held.copy)
            first = i;
    }
    const auto copy = static_cast<uint32_t>(std::countr_one(copies));
    if (copy < allowed)
    {
        MakeRoom(agent, dropped, slot, bar);
        return CharCliSkillBarEditSlot(agent, slot, skill, copy);
    }
    CharCliSkillBarEditSlot(agent, first, {}, 0);
    CharCliSkillBarEditSlot(agent, slot, skill, 0);
}

// --- Darkens a slot ---

class Shade : public CtlInstance
{
public:
    void Build(const FrBuildMsg& in)
    {
        if (in.Has(0))
            FrSendPaint(Frame(), 0, in.rect, 0);
    }
    void Paint(FrPaintMsg& in)
    {
        constexpr uint32_t DARK = 0xA0000000;
        CtlPaintColor(Frame(), in, DARK);
    }
};
constexpr FrRow<Shade> SHADE_ROWS[] = {FrOn<FrBuildMsg, &Shade::Build>, FrOn<FrPaintMsg, &Shade::Paint>};
constinit const FrClass SHADE_PROC = {.rows = SHADE_ROWS};

// --- The slot ---

class SkBarSlot : public GmFollower
{
public:
    void Create(const FrCreateMsg& in)
    {
        m_slot = in.Number();
        const FrameId image =
            FrCreate(Frame(), {.id = IMAGE, .proc = &GmCtlSkImageProc, .style = GM_SK_IMAGE_NEEDS | FR_STYLE_FILL});
        FrIgnoreMouse(image);
        FrSetMouseMask(Frame(), FR_MOUSE_DROP);
        SetSide({});
        Refresh();
    }

    // --- What it shows ---
    void Refresh() override;
    void Change();
    void GainCharge(const AdrenalineGained& in) { Tell(GmSkImageChargeEndsMsg{in.amount}); }
    void SetRecharge(const SkillRecharges& in)
    {
        if (SkillCopy{in.skill, in.copy} == Held())
            Tell(GmSkImageClockMsg{in.remaining, in.total});
    }
    void ShowKey();
    void ChangeFlag(const FlagChanged& in)
    {
        if (in.row == PR_FLAG_NO_SKILL_BAR_TIPS)
            UpdateTip();
    }
    void ShowHint(const HintShown& in)
    {
        if (in.kind == HINT_FIRST_SLOT + m_slot && IsOwn())
            Tell(GmSkImageFlashMsg{});
    }

    // --- From the bar ---
    void SetSide(const GmSkBarSlotSideMsg& in) { in.side.SetTip(Frame(), TIP_DISTANCE); }
    void Light(const GmSkBarSlotLightMsg& in) { Tell(GmSkImageHoverMsg{in.isLit}); }
    void Dim(const GmSkBarSlotDimMsg& in);

    // --- The player ---
    void Hover(const FrHoverMsg& in)
    {
        if (!Has(GM_SK_BAR_LINK))
            Tell(GmSkImageHoverMsg{in.isOver && Held().skill != SkillId{}});
    }
    void Press(const FrPressMsg& in);

    // --- Skills that are dragged here ---
    void DragOver(FrDragOverMsg& in);
    void Drop(const FrDropMsg& in);
    void SetTarget(const FrDropTargetMsg& in)
    {
        if (!in.isTarget)
            Tell(GmSkImageChosenMsg{false});
    }

    // --- and away ---
    void Drag(const FrDragMoveMsg& in) { GmDragFeedback(Frame(), in.answer); }
    void EndDrag(const FrDragEndMsg& in);

private:
    bool Has(uint32_t style) const { return FrTestStyle(Frame(), style); }
    bool IsOwn() const { return Agent() != AgentId{} && Agent() == CharCliPlayerGetAgent(); }
    SkillCopy Held() const { return Agent() == AgentId{} ? SkillCopy{} : CharCliSkillBarGetSlot(Agent(), m_slot); }
    bool IsUsable() const { return Has(GM_SK_BAR_USE) && Held().skill != SkillId{} && IsInField(); }

    template <typename Message>
    void Tell(const Message& message)
    {
        FrSendMessage(Child(IMAGE), message);
    }
    GmSkImageChargeMsg FindCharge(SkillId skill) const;
    GmSkImageClockMsg FindClock(SkillId skill) const;
    void UpdateTip();

    uint32_t m_slot = 0;
    SkillId m_shown{};
    GmTipSkillParam m_tip;     // no skill: none
    GmDragSource m_drag;
};

GmSkImageChargeMsg SkBarSlot::FindCharge(SkillId skill) const
{
    if (skill == SkillId{} || !IsInField())
        return {};
    return {CharCliSkillBarGetAdrenaline(Agent(), m_slot), ConstSkillGet(skill).charge};
}

GmSkImageClockMsg SkBarSlot::FindClock(SkillId skill) const
{
    constexpr float SECOND = 1000;
    const TimeMs recharge = skill == SkillId{} ? 0 : CharCliSkillBarGetRecharge(Agent(), m_slot);
    if (recharge == SKILL_RECHARGES_FOREVER)
        return {INFINITY, INFINITY};
    const float remaining = static_cast<float>(recharge) / SECOND;
    const uint32_t usual = ConstSkillGet(skill).recharge;
    return {remaining,
            usual == SKILL_NEVER_RECHARGES || !recharge ? remaining : std::max(remaining, static_cast<float>(usual))};
}

void SkBarSlot::Refresh()
{
    const SkillId skill = Held().skill;
    const bool isHeld = skill != SkillId{};
    m_shown = skill;
    Tell(GmSkImageAgentMsg{Agent()});
    Tell(GmSkImageSkillMsg{skill});
    Tell(FindCharge(skill));
    Tell(GmSkImageMark0Msg{isHeld && CharCliSkillBarIsSlotToggled(Agent(), m_slot)});
    Tell(GmSkImageMark9Msg{isHeld && CharCliSkillBarIsSlotPending(Agent(), m_slot)});
    Tell(GmSkImageMark10Msg{isHeld && CharCliSkillBarIsActiveSlot(Agent(), m_slot)});
    Tell(FindClock(skill));
    Tell(GmSkImageBarredMsg{!GmSkIsSkillAllowed(skill)});
    Tell(GmSkImageReadyMsg{IsUsable()});
    ShowKey();
    UpdateTip();
}

void SkBarSlot::Change()
{
    const SkillId skill = Held().skill;
    if (skill != SkillId{} && skill != m_shown && IsInField())
        Tell(GmSkImageFlashMsg{});
    Refresh();
}

void SkBarSlot::ShowKey()
{
    Tell(GmSkImageKeyMsg{Has(GM_SK_BAR_USE) && IsOwn() ? FrKeyMapFind(ACTION_USE_SKILL + m_slot) : GM_SK_IMAGE_NO_KEY});
}

// An open tip closes when it is set anew.
void SkBarSlot::UpdateTip()
{
    const SkillId skill = Has(GM_SK_BAR_TIPS) || !PrGetFlag(PR_FLAG_NO_SKILL_BAR_TIPS) ? Held().skill : SkillId{};
    GmTipSkillParam tip{.skill = skill, .agent = Agent()};
    if (skill != SkillId{} && CharCliHeroFindByAgent(Agent()))
        tip.hero = CharCliSkillBarIsSlotToggled(Agent(), m_slot) ? GmTipSkillHero::DISABLED : GmTipSkillHero::MAY_USE;
    if (tip.skill == m_tip.skill && tip.agent == m_tip.agent && tip.hero == m_tip.hero)
        return;
    m_tip = tip;
    if (skill == SkillId{})
        FrTipClear(Frame());
    else
        FrTipSet(Frame(), &GmTipSkillProc, tip);
}

void SkBarSlot::Dim(const GmSkBarSlotDimMsg& in)
{
    if (FrIsValid(Child(SHADE)) == in.isDim)
        return;
    Tell(GmSkImageGreyMsg{in.isDim});
    if (!in.isDim)
        return FrDestroy(Child(SHADE));
    const FrameId shade = FrCreate(Frame(), {.id = SHADE, .proc = &SHADE_PROC, .style = FR_STYLE_FILL});
    FrIgnoreMouse(shade);
    FrSetDrawOrder(shade, 2);
}

// --- The player ---

void SkBarSlot::Press(const FrPressMsg& in)
{
    if (in.button != OsMouseButton::LEFT || Agent() == AgentId{})
        return;
    const SkillId skill = Held().skill;
    if (skill != SkillId{} && CharCliHeroFindByAgent(Agent()) && GamePost(IsSkillToggleHeld{}).answer)
        CharCliSkillBarToggleSlot(Agent(), m_slot);
    else if (GmIsActionKeyHeld() && IsInTown())
        CharCliCallTarget(CALL_SKILLS, Agent());
    else if (Has(GM_SK_BAR_LINK))
        GamePost(DeckBuilderWanted{Agent()});
    else if (IsUsable())
        IsOwn() ? GmSkUseOwnSlot(m_slot) : GmSkUseHeroSlot(Agent(), m_slot);
    else if (skill != SkillId{})
    {
        const FrameId image =
            m_drag.Begin(Frame(), GmDragSkill{skill, Agent(), m_slot}, {&GmCtlSkImageProc, FrGetSize(Child(IMAGE))});
        FrSendMessage(image, GmSkImageSkillMsg{skill});
    }
}

// --- Skills that are dragged ---

void SkBarSlot::DragOver(FrDragOverMsg& in)
{
    const auto* dragged = in.As<GmDragSkill>();
    if (!dragged)
        return;
    const bool isBarred = dragged->slot == GmDragSkill::NO_SLOT && !IsInTown();
    const bool isTaken =
        Agent() != AgentId{} && dragged->agent == Agent() && dragged->skill != Held().skill && !isBarred;
    Tell(GmSkImageChosenMsg{isTaken});
    in.answer = isTaken ? GM_DRAG_PUT : GM_DRAG_REFUSED;
}

void SkBarSlot::Drop(const FrDropMsg& in)
{
    const auto* dragged = in.As<GmDragSkill>();
    if (!dragged || Agent() == AgentId{})
        return;
    if (dragged->slot == GmDragSkill::NO_SLOT)
        PlaceSkill(Agent(), m_slot, dragged->skill);
    else if (CharCliSkillBarGetSlot(Agent(), dragged->slot).skill == dragged->skill)
        CharCliSkillBarEditSwap(Agent(), dragged->slot, m_slot);
    Tell(GmSkImageChosenMsg{false});
}

// The server may have put another skill here meanwhile.
void SkBarSlot::EndDrag(const FrDragEndMsg& in)
{
    const auto* dragged = in.As<GmDragSkill>();
    if (dragged && in.answer == GM_DRAG_TAKEN && dragged->skill == Held().skill)
        CharCliSkillBarEditSlot(Agent(), m_slot, {}, 0);
    m_drag.End(Frame());
}

constexpr FrRow<SkBarSlot> ROWS[] = {
    FrOn<FrCreateMsg, &SkBarSlot::Create>,
    // from the bar
    FrOn<GmSkBarSlotSideMsg, &SkBarSlot::SetSide>,
    FrOn<GmSkBarSlotLightMsg, &SkBarSlot::Light>,
    FrOn<GmSkBarSlotDimMsg, &SkBarSlot::Dim>,
    // the player
    FrOn<FrHoverMsg, &SkBarSlot::Hover>,
    FrOn<FrPressMsg, &SkBarSlot::Press>,
    FrOn<FrDragOverMsg, &SkBarSlot::DragOver>,
    FrOn<FrDropTargetMsg, &SkBarSlot::SetTarget>,
    FrOn<FrDropMsg, &SkBarSlot::Drop>,
    FrOn<FrDragMoveMsg, &SkBarSlot::Drag>,
    FrOn<FrDragEndMsg, &SkBarSlot::EndDrag>,
    // what happens to the skills
    GmAbout<SkillBarChanged, &SkBarSlot::Change>,
    GmAbout<SkillSlotToggled, &SkBarSlot::Refresh>,
    GmAbout<SkillPendingChanged, &SkBarSlot::Refresh>,
    GmAbout<SkillActiveChanged, &SkBarSlot::Refresh>,
    GmAbout<SkillRecharges, &SkBarSlot::SetRecharge>,
    GmAbout<AdrenalineChanged, &SkBarSlot::Refresh>,
    GmAbout<AdrenalineGained, &SkBarSlot::GainCharge>,
    // whatever else it depends on
    FrHear<FrKeyMapMsg, &SkBarSlot::ShowKey>,
    FrHear<FlagChanged, &SkBarSlot::ChangeFlag>,
    FrHear<HintShown, &SkBarSlot::ShowHint>,
};
}

constinit const FrClass GmSkBarSlotProc = {.rows = ROWS};
