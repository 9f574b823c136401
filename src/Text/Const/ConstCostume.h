// The costumes that are worn over a character's armour: whole ones, and those for the head.
//
// A slot is the character's profession less 1. Model numbers are components of the player's composite model.
#pragma once

#include "Base/rtl/Types.h"

constexpr uint32_t COSTUME_SLOTS = 10;

constexpr uint32_t COSTUME_COUNT = 24;     // 0 is no costume
constexpr uint32_t COSTUME_PIECES = 4;
uint32_t ConstCostumeGetAura(uint32_t costume);       // or AURA_NONE
uint32_t ConstCostumeGetHidden(uint32_t costume);     // a bit for each component of the body below that nobody sees
uint32_t ConstCostumeGetFile(uint32_t costume, uint32_t piece, uint32_t slot);
uint32_t ConstCostumeFind(uint32_t model, uint32_t slot);     // by the first piece; 0 for none

constexpr uint32_t HEAD_COSTUME_COUNT = 60;     // 0 is no costume
uint32_t ConstCostumeGetAura2(uint32_t headCostume);
inline constexpr auto& ConstHeadCostumeGetAura = ConstCostumeGetAura2;
uint32_t ConstCostumeGetHidden2(uint32_t headCostume);
inline constexpr auto& ConstHeadCostumeGetHidden = ConstCostumeGetHidden2;
uint32_t ConstCostumeGetFile2(uint32_t headCostume, uint32_t slot);
inline constexpr auto& ConstHeadCostumeGetFile = ConstCostumeGetFile2;
uint32_t ConstCostumeFind2(uint32_t model, uint32_t slot);     // 0 for none
inline constexpr auto& ConstHeadCostumeFind = ConstCostumeFind2;
