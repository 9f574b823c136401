// Sealed decks: on some maps a player may use only the skills that a number from the server, the seed, selects.
//
// The server draws the same deck from the same seed, so the order of all draws is fixed.
#pragma once

#include "Base/rtl/Array.h"
#include "Base/rtl/Ids.h"

#include <span>

constexpr ProfessionId SEALED_DECK_COMMON{};     // instead of a profession: the skills that every full deck has
constexpr ProfessionId SEALED_DECK_ALL{11};      // the decks of all professions, and the common skills
constexpr uint32_t SEALED_DECK_FULL_SIZE = 20;

uint32_t ConstSealedDeckGetEliteCount(uint32_t size, ProfessionId profession);
uint32_t ConstSealedDeckGetRegularCount(uint32_t size, ProfessionId profession);

// Appends the skills of a deck. A seed of 0 selects none.
void ConstSealedDeckBuild(Array<SkillId>& deck, uint32_t seed, uint32_t size, ProfessionId profession, bool noElites);

// Whether the full-size deck holds the skill. A seed of 0 stands for no deck: every skill may be used.
bool ConstSealedDeckHasSkill(SkillId skill, uint32_t seed, ProfessionId profession, bool isElite);

bool ConstSealedDeckIsSealedMap(MapId map);     // only the deck's skills may be used
bool ConstSealedDeckIsOpenMap(MapId map);       // every skill may be used

// --- The steps of the above ---

// Draws skills from a pool; of each forced list that isn't empty, exactly one comes first.
void ConstSealedDeckPick(Array<SkillId>& deck, std::span<const SkillId> pool, std::span<const SkillId> forced1,
                         std::span<const SkillId> forced2, uint32_t seed, int32_t count);
bool ConstSealedDeckPickContains(SkillId skill, std::span<const SkillId> pool, std::span<const SkillId> forced1,
                                 std::span<const SkillId> forced2, uint32_t seed, int32_t count);

// Fixed skills are in every deck of their profession; both answer how many there are.
uint32_t ConstSealedDeckAddFixed(Array<SkillId>& deck, std::span<const SkillId> fixed);
uint32_t ConstSealedDeckCountFixed(std::span<const SkillId> fixed);
bool ConstSealedDeckListContains(std::span<const SkillId> skills, SkillId skill);
