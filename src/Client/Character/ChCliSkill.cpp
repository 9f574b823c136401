#include "Client/Character/ChCliInt.h"

#include "Base/rtl/Time.h"
#include "Model/ModelApi.h"
#include "Platform/Pref/PrApi.h"
#include "Text/Const/ConstEffect.h"
#include "Text/Const/ConstSealedDeck.h"

#include <bit>

namespace
{
constexpr uint32_t MOST_COPIES = 255;     // of one skill
constexpr size_t PENDING_MOST = 64;       // skills of one bar
constexpr TimeMs RECHARGES_NEVER = ~0u;
constexpr uint64_t LONGEST_RECHARGE_MS = 24 * 60 * 60 * 1000;
constexpr uint32_t ADRENALINE_STEP = 25;     // a blow brings so much, and the use of another skill takes it

SkillBar* FindBar(AgentId agent)
{
    return s_client->skills.bars.Find(agent);
}

// For windows, which may ask about nobody only when they show what somebody else sees.
const SkillBar* ShowBar(AgentId agent, uint32_t slot)
{
    const bool isAsked = agent != AgentId{} || s_client->controlFlags & CHAR_CONTROL_NO_VIEW;
    return ED_CHECK(isAsked) && ED_CHECK(slot < SKILL_BAR_SLOTS) ? FindBar(agent) : nullptr;
}

SkillBarSlot* FindSlot(AgentId agent, SkillId skill, uint32_t copy)
{
    SkillBar* bar = FindBar(agent);
    if (!bar)
        return nullptr;
    const auto slot = std::ranges::find_if(bar->slots, [&](const SkillBarSlot& s) { return s.IsCopy({skill, copy}); });
    return slot == bar->slots.end() ? nullptr : &*slot;
}

constexpr bool IsSkill(SkillId skill)
{
    return IdNumber(skill) < SKILL_COUNT;
}
constexpr bool IsRealSkill(SkillId skill)
{
    return IsSkill(skill) && skill != SkillId{};
}

// Its models are there when it is used for the first time.
void PreloadEffects(SkillId skill)
{
    for (const EffectId effect : ConstSkillGet(skill).effects)
        if (effect < EFFECT_NONE)
            if (const FileId file = ConstEffectGet(effect).file; file != FILE_ID_NONE)
                ModelPreload(file);
}
void PreloadEffectsInField(SkillId skill)
{
    if (MsCliGetInstanceKind() == InstanceKind::FIELD)
        PreloadEffects(skill);
}

constexpr uint64_t PendingKey(const SkillCopy& skill)
{
    return uint64_t{IdNumber(skill.skill)} << 32 | skill.copy;
}

// The two values that mean something else are never times.
TimeMs RechargeEnd(uint64_t ms)
{
    TimeMs end = TimeGetMs() + static_cast<TimeMs>(std::min(ms, LONGEST_RECHARGE_MS));
    while (!end || end == RECHARGES_NEVER)
        ++end;
    return end;
}

void DropAdrenaline(AgentId agent, SkillBarSlot& slot)
{
    slot.adrenaline = 0;
    if (std::exchange(slot.shownAdrenaline, 0))
        GamePost(AdrenalineChanged{agent});
}

// What skills have got shows when the first blow that brought some has landed. A reset may have forgotten what waits.
void ShowNextAdrenaline()
{
    if (!s_client || s_client->skills.adrenalineQueue.IsEmpty())
        return;
    Array<AgentId>& queue = s_client->skills.adrenalineQueue;
    const AgentId agent = queue[0];
    queue.Remove(0);
    SkillBar* bar = FindBar(agent);
    if (!bar)
        return;
    for (SkillBarSlot& slot : bar->slots)
        slot.shownAdrenaline = slot.adrenaline;
    GamePost(AdrenalineChanged{agent});
}

void SetBit(BitSet& set, SkillId skill, bool on)
{
    set.SetBits(IdNumber(skill), 1, on);
}

uint32_t CountOf(SkillId skill)
{
    const KnownSkill* count = s_client->skills.counts.Find(skill);
    return count ? count->count : 1;
}

// The own character's bar after a skill gave way to another.
void ReplaceOnBar(SkillId newSkill, const SkillCopy& old)
{
    const AgentId own = CharCliPlayerGetAgent();
    SkillBar* bar = FindBar(own);
    if (!bar)
        return;
    for (SkillBarSlot& slot : bar->slots)
    {
        if (slot.skill != old.skill)
            continue;
        if (slot.copy == old.copy)
            slot = {.skill = newSkill};
        else if (slot.copy > old.copy)
            --slot.copy;
    }
    PreloadEffects(newSkill);
    GamePost(SkillBarChanged{own});
}

struct Receiver
{
    // --- What is on the bars ---

    static void On(const In::SkillBarLoad& in)
    {
        const std::span<const SkillId> skills = in.skills;
        if (!std::ranges::all_of(skills, IsSkill))
            return ClientRefuse(in);
        if (!in.isNew && !FindBar(in.agent))
            return;

        // What a bar still holds goes on recharging, unless it is a new one.
        SkillBar* bar = CharPutRecord(s_client->skills.bars, in.agent);
        if (!bar)
            return ClientRefuse(in);
        const std::array<SkillBarSlot, SKILL_BAR_SLOTS> old = std::exchange(bar->slots, {});
        bar->active = SKILL_BAR_SLOTS;
        bar->toggles = 0;
        for (size_t i = 0; i < skills.size(); ++i)
        {
            const SkillCopy copy{skills[i], i < in.copies.count ? in.copies.items[i] : 0};
            const auto same = std::ranges::find_if(old, [&](const SkillBarSlot& slot) { return slot.IsCopy(copy); });
            bar->slots[i] = in.isNew || same == old.end() ? SkillBarSlot{copy.skill, copy.copy} : *same;
            PreloadEffectsInField(copy.skill);
        }
        GamePost(SkillBarChanged{in.agent});
    }
    static void On(const In::SkillBarSetSlot& in)
    {
        if (in.slot >= SKILL_BAR_SLOTS || !IsSkill(in.skill))
            return ClientRefuse(in);
        SkillBar* bar = FindBar(in.agent);
        if (!bar)
            return;
        bar->slots[in.slot] = {in.skill, in.copy};
        PreloadEffectsInField(in.skill);
        GamePost(SkillBarChanged{in.agent});
    }

    static void On(const In::SkillSlotToggle& in)
    {
        if (in.slot >= SKILL_BAR_SLOTS)
            return ClientRefuse(in);
        SkillBar* bar = FindBar(in.agent);
        if (!bar)
            return;
        const uint32_t bit = 1u << in.slot;
        bar->toggles = in.isOn ? bar->toggles | bit : bar->toggles & ~bit;
        GamePost(SkillSlotToggled{in.agent, in.slot, in.isOn != 0});
    }
    static void On(const In::SkillSlotToggleAll& in)
    {
        SkillBar* bar = FindBar(in.agent);
        if (!bar)
            return;
        const uint32_t changed = std::exchange(bar->toggles, in.bits) ^ in.bits;
        for (uint32_t slot = 0; slot < SKILL_BAR_SLOTS; ++slot)
            if (changed >> slot & 1)
                GamePost(SkillSlotToggled{in.agent, slot, (in.bits >> slot & 1) != 0});
    }

    // --- Skills in use ---

    static void On(const In::SkillActiveSet& in)
    {
        const SkillBarSlot* slot = FindSlot(in.agent, in.skill, in.copy);
        if (!slot)
            return;
        SkillBar& bar = *FindBar(in.agent);
        const auto index = static_cast<uint32_t>(slot - bar.slots.data());
        if (bar.active == index)
            return;
        EndActive(bar);
        bar.active = index;
        GamePost(SkillActiveChanged{in.agent, in.skill, in.copy, true});
    }
    static void On(const In::SkillActiveClear& in)
    {
        if (SkillBar* bar = FindBar(in.agent))
            EndActive(*bar);
    }
    static void EndActive(SkillBar& bar)
    {
        const uint32_t active = std::exchange(bar.active, SKILL_BAR_SLOTS);
        if (active < SKILL_BAR_SLOTS)
            GamePost(SkillActiveChanged{bar.agent, bar.slots[active].skill, bar.slots[active].copy, false});
    }

    // The own character's uses were noted when they were asked for.
    static void On(const In::SkillPendingAdd& in)
    {
        if (IsSkill(in.skill) && in.copy < MOST_COPIES && in.agent != CharCliPlayerGetAgent())
            SkillPendingAdd(in.agent, {in.skill, in.copy});
    }
    static void On(const In::SkillPendingRemove& in) { EndPending(in.agent, {in.skill, in.copy}); }
    static void On(const In::SkillPendingRemove228& in) { EndPending(in.agent, {in.skill, in.copy}); }
    static void EndPending(AgentId agent, const SkillCopy& skill)
    {
        SkillBar* bar = FindBar(agent);
        if (!bar)
            return;
        SkillPending* pending = bar->pending.Find(PendingKey(skill));
        if (!pending)
            return LogPrint(LOG_FAILURE, "Pending skill %u copy %d not found", IdNumber(skill.skill), skill.copy);
        if (--pending->count)
            return;
        bar->pending.Remove(PendingKey(skill));
        GamePost(SkillPendingChanged{agent, skill.skill, skill.copy, false});
    }

    // --- Recharging ---

    static void On(const In::SkillRechargeStart& in)
    {
        SkillBarSlot* slot = FindSlot(in.agent, in.skill, in.copy);
        if (!slot)
            return;
        const auto seconds = static_cast<float>(in.seconds);
        slot->rechargeEnd = in.seconds ? RechargeEnd(uint64_t{in.seconds} * 1000) : 0;
        DropAdrenaline(in.agent, *slot);
        GamePost(SkillRecharges{in.agent, in.skill, in.copy, seconds, seconds});
    }
    static void On(const In::SkillRechargeClear& in)
    {
        if (SkillBarSlot* slot = FindSlot(in.agent, in.skill, in.copy))
            slot->rechargeEnd = 0;
    }
    static void On(const In::SkillRechargeDisable& in)
    {
        SkillBarSlot* slot = FindSlot(in.agent, in.skill, in.copy);
        if (!slot)
            return;
        slot->rechargeEnd = RECHARGES_NEVER;
        DropAdrenaline(in.agent, *slot);
        GamePost(SkillRecharges{in.agent, in.skill, in.copy, INFINITY, INFINITY});
    }
    static void On(const In::SkillRechargeSet& in)
    {
        if (!std::isfinite(in.remainingSeconds))
            return ClientRefuse(in);
        SkillBarSlot* slot = FindSlot(in.agent, in.skill, in.copy);
        if (!slot)
            return;
        const double ms = std::clamp(in.remainingSeconds * 1000.0, 0.0, static_cast<double>(LONGEST_RECHARGE_MS));
        slot->rechargeEnd = in.remainingSeconds != 0 ? RechargeEnd(static_cast<uint64_t>(std::llround(ms))) : 0;
        GamePost(SkillRecharges{in.agent, in.skill, in.copy, in.remainingSeconds, static_cast<float>(in.totalSeconds)});
    }

    // --- Adrenaline ---

    static void On(const In::AdrenalineGain& in)
    {
        SkillBar* bar = FindBar(in.agent);
        if (!bar)
            return;
        bool takesAny = false;
        for (SkillBarSlot& slot : bar->slots)
        {
            const uint32_t most = slot.rechargeEnd ? 0 : ConstSkillGet(slot.skill).charge;
            if (!most || slot.skill == SkillId{})
                continue;
            slot.adrenaline = static_cast<uint32_t>(std::min<uint64_t>(most, uint64_t{slot.adrenaline} + in.amount));
            takesAny = true;
        }
        if (!takesAny)
            return;
        GamePost(AdrenalineGained{in.agent, ADRENALINE_STEP});
        Array<AgentId>& queue = s_client->skills.adrenalineQueue;
        if (std::ranges::count(queue, in.agent))
            return;     // all of it shows with the first blow
        queue.Append(in.agent);
        AvCharRunWhenIdle(ShowNextAdrenaline);
    }
    static void On(const In::AdrenalineClear& in)
    {
        SkillBar* bar = FindBar(in.agent);
        if (!bar)
            return;
        for (SkillBarSlot& slot : bar->slots)
            slot.adrenaline = slot.shownAdrenaline = 0;
        GamePost(AdrenalineChanged{in.agent});
    }
    static void On(const In::AdrenalineSet& in)
    {
        if (!IsRealSkill(in.skill))
            return ClientRefuse(in);
        SkillBarSlot* slot = FindSlot(in.agent, in.skill, in.copy);
        if (!slot)
            return;
        slot->adrenaline = slot->shownAdrenaline = in.value;
        GamePost(AdrenalineChanged{in.agent});
    }
    static void On(const In::AdrenalineSpend& in)
    {
        if (!IsRealSkill(in.skill))
            return ClientRefuse(in);
        SkillBar* bar = FindBar(in.agent);
        if (!bar)
            return;
        for (SkillBarSlot& slot : bar->slots)
            for (uint32_t* adrenaline : {&slot.adrenaline, &slot.shownAdrenaline})
                *adrenaline -= slot.IsCopy({in.skill, in.copy}) ? *adrenaline : std::min(*adrenaline, ADRENALINE_STEP);
        GamePost(AdrenalineChanged{in.agent});
    }

    // --- What the own character knows ---

    static void On(const In::KnownSkillLoad& in)
    {
        constexpr size_t WORDS = (SKILL_COUNT + 31) / 32;
        uint32_t bits[WORDS] = {};
        std::copy_n(in.bits.begin(), std::min<size_t>(in.bits.count, WORDS), bits);
        bits[0] &= ~1u;     // no skill
        bits[WORDS - 1] &= (1u << SKILL_COUNT % 32) - 1;
        s_client->skills.known.FromBytes(bits, sizeof bits);
        GamePost(KnownSkillsReplaced{});
    }

    static void On(const In::KnownSkillAdd& in)
    {
        if (!IsRealSkill(in.skill) || !in.count || in.count > MOST_COPIES)
            return ClientRefuse(in);
        SetBit(s_client->skills.known, in.skill, true);
        s_client->skills.counts.Put(in.skill).count = in.count;
        GamePost(SkillLearnt{in.skill, in.count - 1});
    }
    static void On(const In::KnownSkillSetCount& in)
    {
        if (!IsRealSkill(in.skill) || in.count > MOST_COPIES)
            return ClientRefuse(in);
        SetBit(s_client->skills.known, in.skill, in.count != 0);
        if (in.count > 1)
            s_client->skills.counts.Put(in.skill).count = in.count;
        else
            s_client->skills.counts.Remove(in.skill);
    }
    static void On(const In::KnownSkillRemove& in)
    {
        if (!IsRealSkill(in.skill))
            return ClientRefuse(in);
        uint32_t copy = CountOf(in.skill);
        SetBit(s_client->skills.known, in.skill, false);
        s_client->skills.counts.Remove(in.skill);
        while (copy-- > 0)
            GamePost(SkillForgotten{in.skill, copy});
    }
    static void On(const In::KnownSkillReplace& in)
    {
        CharSkills& skills = s_client->skills;
        const uint32_t oldCount = CountOf(in.oldSkill);
        if (!IsRealSkill(in.newSkill) || !IsRealSkill(in.oldSkill) || in.newSkill == in.oldSkill ||
            skills.counts.Has(in.newSkill) || in.copy >= oldCount)
            return ClientRefuse(in);
        SetBit(skills.known, in.newSkill, true);
        GamePost(SkillLearnt{in.newSkill, 0});

        if (oldCount > 1)
            skills.counts.Put(in.oldSkill).count = oldCount - 1;
        else
        {
            skills.counts.Remove(in.oldSkill);
            SetBit(skills.known, in.oldSkill, false);
        }
        GamePost(SkillForgotten{in.oldSkill, in.copy});
        ReplaceOnBar(in.newSkill, {in.oldSkill, in.copy});
        GamePost(SkillReplaced{in.newSkill});
    }
    static void On(const In::SkillTest& in)
    {
        GamePost(SkillTested{in.agent, in.skill, s_client->skills.known.Test(IdNumber(in.skill))});
    }

    static void On(const In::SealedDeck& in)
    {
        PrSetNumber(PR_NUMBER_SEALED_SEED, in.seed);
        PrSetNumber(PR_NUMBER_SEALED_COUNT, SEALED_DECK_FULL_SIZE);
        for (const PrFlag flag :
             {PR_FLAG_SEALED_0, PR_FLAG_SEALED_1, PR_FLAG_SEALED_2, PR_FLAG_SEALED_3, PR_FLAG_SEALED_4})
            PrSetFlag(flag, true);
        GamePost(SealedDeckSet{in.seed});
        GamePost(SkillBarChanged{in.agent});
    }
};
const GameReceiver<Receiver> s_receiver;

// Skills are chosen in towns, or by who only tries them out.
bool MayEdit()
{
    return MsCliGetInstanceKind() == InstanceKind::TOWN || s_client->controlFlags & CHAR_CONTROL_NO_VIEW;
}

// The bar of a hero who can be told to use a skill now.
const SkillBar* CommandedBar(AgentId agent, uint32_t slot)
{
    const SkillBar* bar = FindBar(agent);
    return bar && ED_CHECK(slot < SKILL_BAR_SLOTS) && MsCliGetInstanceKind() == InstanceKind::FIELD ? bar : nullptr;
}
}

void SkillPendingAdd(AgentId agent, const SkillCopy& skill)
{
    SkillBar* bar = FindBar(agent);
    if (bar && (bar->pending.Has(PendingKey(skill)) || bar->pending.Count() < PENDING_MOST) &&
        !bar->pending.Put(PendingKey(skill)).count++)
        GamePost(SkillPendingChanged{agent, skill.skill, skill.copy, true});
}

// --- Known skills ---

std::vector<KnownSkill> CharCliKnownSkillEnum()
{
    std::vector<KnownSkill> skills;
    const BitSet& known = s_client->skills.known;
    for (size_t word = 0; word < known.Words().Count(); ++word)
        for (uint32_t bits = known.Words()[word]; bits; bits &= bits - 1)
        {
            const auto skill = static_cast<SkillId>(word * 32 + static_cast<size_t>(std::countr_zero(bits)));
            skills.push_back({skill, CountOf(skill)});
        }
    return skills;
}

uint32_t CharCliKnownSkillGetCount(SkillId skill)
{
    return s_client->skills.known.Test(IdNumber(skill)) ? CountOf(skill) : 0;
}

SkillId CharCliSkillFindByKey(uint32_t chapter, ProfessionId profession, SkillId after)
{
    constexpr uint8_t FOR_PLAYERS = 1;
    for (uint32_t id = IdNumber(after) + 1; id < SKILL_COUNT; ++id)
    {
        const ConstSkill& skill = ConstSkillGet(SkillId{id});
        if (skill.templateClass == FOR_PLAYERS && skill.campaign == chapter && skill.profession == profession)
            return SkillId{id};
    }
    return {};
}

// --- Bars ---

SkillCopy CharCliSkillBarGetSlot(AgentId agent, uint32_t slot)
{
    const SkillBar* bar = ShowBar(agent, slot);
    return bar ? SkillCopy{bar->slots[slot].skill, bar->slots[slot].copy} : SkillCopy{};
}

TimeMs CharCliSkillBarGetRecharge(AgentId agent, uint32_t slot)
{
    const SkillBar* bar = ShowBar(agent, slot);
    const TimeMs end = bar ? bar->slots[slot].rechargeEnd : 0;
    if (!end)
        return 0;
    if (end == RECHARGES_NEVER)
        return SKILL_RECHARGES_FOREVER;

    // Only the server says that a skill is ready.
    return static_cast<TimeMs>(std::max(TimeDiff(end, TimeGetMs()), 1));
}

uint32_t CharCliSkillBarGetAdrenaline(AgentId agent, uint32_t slot)
{
    const SkillBar* bar = ShowBar(agent, slot);
    return bar ? bar->slots[slot].shownAdrenaline : 0;
}

bool CharCliSkillBarIsSlotToggled(AgentId agent, uint32_t slot)
{
    const SkillBar* bar = ShowBar(agent, slot);
    return bar && bar->toggles >> slot & 1;
}

bool CharCliSkillBarIsSlotPending(AgentId agent, uint32_t slot)
{
    const SkillBar* bar = ShowBar(agent, slot);
    return bar && bar->pending.Has(PendingKey({bar->slots[slot].skill, bar->slots[slot].copy}));
}

bool CharCliSkillBarIsActiveSlot(AgentId agent, uint32_t slot)
{
    const SkillBar* bar = ShowBar(agent, slot);
    return bar && bar->active == slot;
}

void CharCliSkillBarEditSlot(AgentId agent, uint32_t slot, SkillId skill, uint32_t copy)
{
    SkillBar* bar = FindBar(agent);
    if (!bar || !ED_CHECK(slot < SKILL_BAR_SLOTS && IsSkill(skill)) || !MayEdit())
        return;
    GameSend(Out::SkillBarSetSlot{.agent = agent, .slot = slot, .skill = skill, .copy = copy});
    bar->slots[slot] = {skill, copy};
    bar->toggles &= ~(1u << slot);
    GamePost(SkillBarChanged{agent});
}

void CharCliSkillBarEditAll(AgentId agent, std::span<const SkillId> skills)
{
    SkillBar* bar = FindBar(agent);
    Out::SkillBarSetAll out{.agent = agent};
    if (!bar || !ED_CHECK(std::ranges::all_of(skills, IsSkill)) || !MayEdit() || !out.skills.Assign(skills))
        return;
    GameSend(out);
    bar->slots = {};
    bar->toggles = 0;
    for (size_t i = 0; i < skills.size(); ++i)
        bar->slots[i] = {skills[i], static_cast<uint32_t>(std::ranges::count(skills.first(i), skills[i]))};
    GamePost(SkillBarChanged{agent});
}

void CharCliSkillBarEditSwap(AgentId agent, uint32_t slot, uint32_t otherSlot)
{
    SkillBar* bar = FindBar(agent);
    if (!bar || !ED_CHECK(slot < SKILL_BAR_SLOTS && otherSlot < SKILL_BAR_SLOTS))
        return;
    SkillBarSlot& a = bar->slots[slot];
    SkillBarSlot& b = bar->slots[otherSlot];
    if (a.skill != SkillId{} && b.skill != SkillId{})
        GameSend(Out::SkillBarSwap{
            .agent = agent, .skill = a.skill, .copy = a.copy, .otherSkill = b.skill, .otherCopy = b.copy});
    else if (a.skill != SkillId{})
        GameSend(Out::SkillBarMove{.agent = agent, .skill = a.skill, .copy = a.copy, .slot = otherSlot});
    else if (b.skill != SkillId{})
        GameSend(Out::SkillBarMove{.agent = agent, .skill = b.skill, .copy = b.copy, .slot = slot});

    std::swap(a, b);
    const uint32_t bits = 1u << slot | 1u << otherSlot;
    if ((bar->toggles >> slot & 1) != (bar->toggles >> otherSlot & 1))
        bar->toggles ^= bits;
    GamePost(SkillBarChanged{agent});
}

void CharCliSkillBarUse(AgentId agent, uint32_t slot, AgentId target)
{
    if (const SkillBar* bar = CommandedBar(agent, slot))
        GameSend(Out::HeroUseSkill{
            .agent = agent, .skill = bar->slots[slot].skill, .copy = bar->slots[slot].copy, .target = target});
}

void CharCliSkillBarSlotCommand(AgentId agent, uint32_t slot)
{
    if (const SkillBar* bar = CommandedBar(agent, slot))
        GameSend(Out::HeroSkillCommand{.agent = agent, .skill = bar->slots[slot].skill, .copy = bar->slots[slot].copy});
}
