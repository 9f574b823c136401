// What a new character can look like: the choices of each field, and the values that a character's data word keeps for them.
#pragma once

#include "Text/Const/ConstChar.h"

struct CrBody     // whom choices are offered to
{
    uint32_t variant = 0;     // the body set
    uint32_t sex = 0;
    ProfessionId profession{1};
};

// Only faces, hair styles, hair and skin colours are chosen from a list; 0 for other fields.
uint32_t CrAppearanceChoiceCount(uint32_t field, const CrBody& body);

uint32_t CrAppearanceIndexToValue(uint32_t field, uint32_t choice, const CrBody& body);
uint32_t CrAppearanceValueToIndex(uint32_t field, uint32_t value, const CrBody& body);

uint32_t CrAppearanceRandom(const CrBody& body);     // a data word; 0 when the archive has nothing for that body
