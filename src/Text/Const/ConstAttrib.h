// The attributes that characters raise, and which profession each belongs to.
#pragma once

#include "Text/TextApi.h"

constexpr uint32_t ATTRIB_COUNT = 51;
constexpr uint32_t ATTRIB_NONE = ATTRIB_COUNT;
constexpr uint32_t ATTRIB_PROFESSION_NONE = 11;     // of attributes that come from elsewhere, such as titles

uint32_t ConstAttribGetProfession(uint32_t attribute);
TextId ConstAttribGetName(uint32_t attribute);
TextId ConstAttribGetDescription(uint32_t attribute);
bool ConstAttribIsPrimary(uint32_t attribute);     // only characters of the profession itself raise it

// The attributes of a profession one after the other, in the order of every list, then ATTRIB_NONE. The cursor starts
// at 0.
uint32_t ConstAttribNextOfProfession(uint32_t profession, uint32_t& cursor);
