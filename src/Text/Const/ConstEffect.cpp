#include "Text/Const/ConstEffect.h"

#include "Text/Const/ConstTable.h"

namespace
{
#include "Tables/Aura.inc"
#include "Tables/Effect.inc"
#include "Tables/Glow.inc"
#include "Tables/NpcBang.inc"
#include "Tables/Streak.inc"
static_assert(std::size(EFFECT) == EFFECT_COUNT && std::size(AURA) == AURA_COUNT &&
              std::size(NPC_BANG) == NPC_MARK_COUNT && std::size(GLOW) == GLOW_COUNT &&
              std::size(STREAK) == STREAK_COUNT);
}

const ConstEffect& ConstEffectGet(EffectId effect)
{
    return ConstRow(EFFECT, IdNumber(effect));
}

const ConstAura& ConstAuraGet(uint32_t aura)
{
    return ConstRow(AURA, aura);
}

const ConstNpcBang& ConstNpcBangGet(uint32_t mark)
{
    return ConstRow(NPC_BANG, mark);
}

const ConstGlow& ConstGlowGet(uint32_t glow)
{
    return ConstRow(GLOW, glow);
}

const ConstStreak& ConstStreakGet(uint32_t streak)
{
    return ConstRow(STREAK, streak);
}
