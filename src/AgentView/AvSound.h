// What one hears of agents: blows, steps, what models bring themselves.
//
// `isOwn` is for sounds of the character that the player looks from. Whatever has no sound is silent.
#pragma once

#include "AgentView/AvApi.h"

void AvSoundStart();
void AvSoundStop();

void AvSoundPlay(FileId file, const Vec3& position, bool isOwn);

// Sounds that a model brings for what happens to it.
enum AvSoundSlot : uint32_t
{
    SOUND_IMPACT = 0,
    SOUND_BLOOD_LITTLE = 2,
    SOUND_BLOOD = 3,
    SOUND_BLOOD_MUCH = 4,
    SOUND_SWING = 5,
    SOUND_SLOTS = 6
};
void AvSoundPlayModelSlot(HModel model, AvSoundSlot slot, const Vec3& position, bool isOwn);

// What armour and bodies are made of, as sounds know it: the bits of a set.
enum AvMaterial : uint32_t
{
    MATERIAL_FUR = 0x1,
    MATERIAL_METAL = 0x2,
    MATERIAL_BONE = 0x4,
    MATERIAL_CLOTH = 0x8,
    MATERIAL_ICE = 0x10,
    MATERIAL_IRON = 0x20,
    MATERIAL_LEATHER = 0x40,
    MATERIAL_STONE = 0x80,
    MATERIAL_WOOD = 0x100,
    MATERIAL_SCALES = 0x200
};
constexpr uint32_t MATERIALS_END = 0x400;

// Steps, by the ground (not 0) and the class of the armour; and what the armour itself does, by its materials.
void AvSoundPlayMaterial(HModel model, uint32_t foot, uint32_t surface, uint32_t armourClass, const Vec3& position,
                         bool isOwn);
void AvSoundPlayStep(uint32_t foot, uint32_t materials, const Vec3& position, bool isOwn);

struct AvHitSound
{
    uint32_t weaponClass;
    uint32_t materials;     // of what is hit
    Vec3 position;
    float range = 0;     // 0: as usual
    bool isCritical = false, isDeadly = false, isOwn = false;
};
void AvSoundPlayHit(HModel model, const AvHitSound& hit);
void AvSoundPlayMiss(uint32_t weaponClass, uint32_t materials, uint32_t result, const Vec3& position, bool isOwn);
void AvSoundPlayFlight(const Vec3& from, const Vec3& to, float seconds, bool isOwn);     // near where it arrives
void AvSoundPlayCancel(const Vec3& position, bool isOwn);

// What plays while somebody dances, until the caller ends it; null for most sequences.
HSound AvSoundStartGestureMusic(uint32_t sequence, const Vec3& position, bool isOwn);

// How a weapon of item type 26 sounds, by its own sound type.
uint32_t AvSoundClassOfType(uint32_t type);

void AvMusicStart();
void AvMusicUpdate(float seconds);
void AvMusicStop();
void AvMusicResetCombatTimer();     // somebody was hit
