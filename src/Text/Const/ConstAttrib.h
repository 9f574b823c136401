// The attributes that characters raise, and which profession each belongs to.
#pragma once

#include "Base/rtl/Ids.h"
#include "Text/TextApi.h"

constexpr uint32_t ATTRIB_COUNT = 51;
constexpr AttributeId ATTRIB_NONE{ATTRIB_COUNT};
constexpr ProfessionId ATTRIB_PROFESSION_NONE{11};     // of attributes that come from elsewhere, such as titles

ProfessionId ConstAttribGetProfession(AttributeId attribute);
TextId ConstAttribGetName(AttributeId attribute);
TextId ConstAttribGetDescription(AttributeId attribute);
bool ConstAttribIsPrimary(AttributeId attribute);     // only characters of the profession itself raise it

// The attributes of a profession one after the other, in the order of every list, then ATTRIB_NONE. The cursor starts
// at 0.
AttributeId ConstAttribNextOfProfession(ProfessionId profession, uint32_t& cursor);
