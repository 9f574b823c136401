// Professions, and the choices that make up a character's look.
//
// A look consists of eight fields. Bodies come in three sets, one for each chapter that brought professions, and each
// set offers choices of its own. What is stored is one number across all sets: the maps turn a choice into it, and the
// splits find the set and the choice again.
#pragma once

#include "Base/rtl/Ids.h"
#include "Text/TextApi.h"

#include <optional>

constexpr uint32_t PROFESSION_COUNT = 11;
constexpr ProfessionId PROFESSION_NONE{};
constexpr ProfessionId PROFESSION_UNKNOWN{PROFESSION_COUNT};     // or any, where things are for a profession
constexpr uint32_t SEXES = 2;
constexpr uint32_t APPEARANCE_FIELDS = 8;
constexpr uint32_t BODY_SETS = 3;

enum AppearanceField : uint32_t
{
    APPEARANCE_FACE = 0,
    APPEARANCE_HAIR_COLOR = 1,
    APPEARANCE_HAIR_STYLE = 2,
    APPEARANCE_PROFESSION = 3,
    APPEARANCE_BODY_SET = 4,
    APPEARANCE_BODY_SCALE = 5,
    APPEARANCE_SEX = 6,
    APPEARANCE_SKIN_COLOR = 7,
};

// How many choices a body set offers; 0 for fields that aren't chosen from a list.
uint32_t ConstCharGetAppearanceRange(uint32_t field, uint32_t set, ProfessionId profession, uint32_t sex);

// The stored value of a choice.
uint32_t ConstCharMapField1Choice(uint32_t choice, uint32_t set, ProfessionId profession);
inline constexpr auto& ConstCharMapHairColor = ConstCharMapField1Choice;
uint32_t ConstCharMapField2Choice(uint32_t choice, uint32_t set, ProfessionId profession, uint32_t sex);
inline constexpr auto& ConstCharMapHairStyle = ConstCharMapField2Choice;
uint32_t ConstCharMapField7Choice(uint32_t choice, uint32_t set, ProfessionId profession);
inline constexpr auto& ConstCharMapSkinColor = ConstCharMapField7Choice;

struct AppearanceChoice
{
    uint32_t choice;
    std::optional<uint32_t> set;     // none for a value that no set offers
    bool operator==(const AppearanceChoice&) const = default;
};

// The choice whose model files show a stored value.
AppearanceChoice ConstCharSplitField1Value(uint32_t stored, ProfessionId profession);
inline constexpr auto& ConstCharSplitHairColor = ConstCharSplitField1Value;
AppearanceChoice ConstCharSplitField2Value(uint32_t stored, ProfessionId profession, uint32_t sex);
inline constexpr auto& ConstCharSplitHairStyle = ConstCharSplitField2Value;
AppearanceChoice ConstCharSplitField7Value(uint32_t stored, ProfessionId profession);
inline constexpr auto& ConstCharSplitSkinColor = ConstCharSplitField7Value;

// How many stored values there are.
uint32_t ConstCharGetField1Total(ProfessionId profession);
inline constexpr auto& ConstCharCountHairColors = ConstCharGetField1Total;
uint32_t ConstCharGetField2Total(ProfessionId profession, uint32_t sex);
inline constexpr auto& ConstCharCountHairStyles = ConstCharGetField2Total;
uint32_t ConstCharGetField7Total(ProfessionId profession);
inline constexpr auto& ConstCharCountSkinColors = ConstCharGetField7Total;

TextId ConstCharGetProfessionName(ProfessionId profession);
TextId ConstCharGetProfessionAbbrev(ProfessionId profession);
TextId ConstCharGetProfessionInfo(ProfessionId profession);
uint32_t ConstCharGetProfessionChapter(ProfessionId profession);     // that brought it
TextId ConstCharGetFactionText(uint32_t faction);

// The parts of item names, by numbers that items carry.
TextId ConstCharGetNamePartA(uint32_t index);
TextId ConstCharGetNamePartB(uint32_t index);
inline constexpr auto& ConstCharGetFoeName = ConstCharGetNamePartB;
TextId ConstCharGetNamePartC(uint32_t index);
TextId ConstCharGetNamePartD(uint32_t index);
inline constexpr auto& ConstCharGetDamageName = ConstCharGetNamePartD;
TextId ConstCharGetNamePartE(uint32_t index);

TextId ConstCharGetQuestText(uint32_t index);     // from 1: how a quest ended

// Whether a model code is one of the two for characters that never fight.
bool ConstCharIsNonCode(uint32_t code);
