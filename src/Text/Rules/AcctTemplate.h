// Codes of character builds: the short texts in which players keep skill bars and equipment, and hand them on.
//
// A code is a stream of bits in the letters of base 64. Players paste codes from anywhere: a code is accepted only when
// the whole build is one that a character could have.
#pragma once

#include "Base/rtl/Array.h"
#include "Text/Const/ConstSkill.h"

constexpr uint32_t TEMPLATE_ATTRIBUTES = 12;     // of which the last is never used
constexpr uint32_t TEMPLATE_ITEMS = 7;
constexpr uint32_t TEMPLATE_UPGRADES = 3;

struct AcctSkillTemplate
{
    ProfessionId primary;
    ProfessionId secondary;     // PROFESSION_NONE for none
    uint32_t attributeCount;
    AttributeId attributes[TEMPLATE_ATTRIBUTES];
    uint32_t ranks[TEMPLATE_ATTRIBUTES];     // of the attributes
    SkillId skills[SKILL_BAR_SLOTS];         // SkillId{} for an empty slot
    bool operator==(const AcctSkillTemplate&) const = default;
};

struct AcctEquipTemplate
{
    struct Item
    {
        uint32_t slot;
        uint32_t item;     // a row of ConstItemPvp.h
        uint32_t upgradeCount;
        uint32_t upgrades[TEMPLATE_UPGRADES];
        uint32_t color;     // a dye, or 0
        bool operator==(const Item&) const = default;
    };
    uint32_t count;
    Item items[TEMPLATE_ITEMS];
    bool operator==(const AcctEquipTemplate&) const = default;
};

// The code replaces what the array held, with its end. It has no room for the ninth slot of the equipment.
void AcctTemplateSkillToCode(const AcctSkillTemplate& build, Array<char16_t>& code);
void AcctTemplateEquipToCode(const AcctEquipTemplate& equipment, Array<char16_t>& code);

// Skills that nobody can have any more, or not with these professions.
enum class AcctInvalidSkills
{
    REFUSED,     // with the whole code
    EMPTIED      // their slots, as in what a player has kept for years
};

// False when the code is none, or not of this kind; then the template must not be used.
bool AcctTemplateSkillFromCode(const char16_t* code, AcctSkillTemplate& build,
                               AcctInvalidSkills invalid = AcctInvalidSkills::REFUSED);
bool AcctTemplateEquipFromCode(const char16_t* code, AcctEquipTemplate& equipment);

enum class AcctTemplateKind
{
    SKILLS,
    EQUIPMENT,
    NONE
};

// For codes of unknown kind: fills one of the two.
AcctTemplateKind AcctTemplateDecodeAny(class BitReader& code, AcctSkillTemplate& build, AcctEquipTemplate& equipment);

// Whether any attribute or skill belongs to the secondary profession.
bool AcctTemplateUsesSecondary(const AcctSkillTemplate& build);
bool AcctTemplateDropUnusedSecondary(AcctSkillTemplate& build);     // answers whether any did

// The letters that stand for bits, six at a time from the lowest on. Reading ends at the first other character.
void Base64TextToBits(const char16_t* text, Array<uint8_t>& bits);
void Base64BitsToText(std::span<const uint8_t> bits, Array<char16_t>& text);
