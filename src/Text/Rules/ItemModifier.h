// What an item can do, as servers tell it and as the tables of items for matches have it: a word for each thing, with its
// kind and up to two values.
#pragma once

#include "Base/rtl/Ids.h"
#include "Messages/ItemModifierKind.h"

class ItemModifier
{
public:
    explicit constexpr ItemModifier(uint32_t word) : m_word(word) {}

    // The value is the long one, or A << 8 | B.
    static constexpr uint32_t Word(uint32_t kind, uint32_t value) { return kind << 20 | value; }

    constexpr uint32_t Kind() const { return m_word >> 20 & 0x3FF; }     // ItemModifierKind, or a row of ItemStat.txt
    constexpr uint32_t A() const { return m_word >> 8 & 0x3FF; }
    constexpr int32_t SignedA() const { return static_cast<int32_t>(A() ^ 0x200) - 0x200; }
    constexpr uint32_t B() const { return m_word & 0xFF; }
    constexpr uint32_t Long() const { return m_word & 0x3FFFF; }
    constexpr bool EndsGroup() const { return m_word >> 19 & 1; }
    constexpr bool IsHidden() const { return m_word >> 18 & 1 || m_word >> 30 == 3; }
    constexpr bool IsOwnCondition() const { return m_word >> 30 == 2; }

    // Of words that name a part of the item's name.
    constexpr bool IsNamePart() const { return Kind() == MODIFIER_NAME_PART_OLD || Kind() == MODIFIER_NAME_PART; }
    constexpr bool IsInscription() const { return m_word >> 17 & 1; }
    constexpr bool IsSuffix() const { return !IsInscription() && m_word & 1; }
    constexpr uint32_t NamePart() const { return m_word >> 1 & 0xFFFF; }

    // Of words that name a skill: its number, and 1 to 3 for an improved one.
    constexpr SkillId Skill() const { return SkillId{m_word & 0xFFF}; }
    constexpr uint32_t SkillUpgrade() const { return m_word >> 12 & 3; }

private:
    uint32_t m_word;
};
