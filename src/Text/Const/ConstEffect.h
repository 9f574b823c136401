// What the world view attaches to characters: effects, auras, marks, glows and streaks.
#pragma once

#include "Base/rtl/Ids.h"

constexpr uint32_t EFFECT_COUNT = 2077;
constexpr EffectId EFFECT_NONE{EFFECT_COUNT};
constexpr uint32_t AURA_COUNT = 44;
constexpr uint32_t AURA_NONE = AURA_COUNT;
constexpr uint32_t NPC_MARK_COUNT = 8;
constexpr uint32_t GLOW_COUNT = 11;
constexpr uint32_t STREAK_COUNT = 12;     // 0 is no streak

struct ConstEffect
{
    EffectId id;
    FileId file;
    FileId file2;     // shown instead while alternate art is on; 0 for none
    uint32_t constant;
};
const ConstEffect& ConstEffectGet(EffectId effect);

struct ConstAura
{
    uint32_t id;
    FileId file;
    uint32_t constant;
};
const ConstAura& ConstAuraGet(uint32_t aura);

// The mark over a character that has something to say.
struct ConstNpcBang
{
    uint32_t id;
    FileId file;
    FileId fileFlag40;     // for characters with flag 0x40
    FileId fileFlag80;     // for those with flag 0x80 alone
};
const ConstNpcBang& ConstNpcBangGet(uint32_t mark);

struct ConstGlow
{
    uint32_t id;
    uint32_t color;     // byte 0 red, 1 green, 2 blue
};
const ConstGlow& ConstGlowGet(uint32_t glow);

struct ConstStreak
{
    uint32_t segments;     // divided by the streak's length
    float duration;        // seconds
    FileId texture;        // 0 for none
    uint32_t color;        // its highest byte is the opacity at the start
};
const ConstStreak& ConstStreakGet(uint32_t streak);
