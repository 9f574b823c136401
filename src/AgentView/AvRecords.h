// What characters, items and gadgets are, as the layers above the agent view know them.
#pragma once

#include "Messages/CharDefinitionFlags.h"
#include "Text/TextApi.h"

#include <array>

struct EmblemDesign;

// How somebody stands to the player's own character.
enum class Allegiance : uint32_t
{
    FRIEND = 1,     // players, henchmen and heroes of the own side
    ANIMAL = 2,
    ENEMY = 3,
    ALLY = 4,
    ALLY_5 = 5,
    NPC = 6,     // who never fights
    NONE = 7     // no character is seen there
};

// What a character is.
struct CharDefinition
{
    FileId modelFile = FILE_ID_NONE;
    FileId skinFile = FILE_ID_NONE;
    uint32_t color = 0;     // hue, saturation, value, and the size in percent in the top byte
    uint32_t appearance = 0;
    uint32_t flags = 0;     // CharDefinitionFlags
    ProfessionId profession{};
    ProfessionId secondaryProfession{};
    uint32_t level = 0;
};

// What a character of no player wears, as agent events tell it.
struct CharAppearance
{
    uint32_t appearance = 0;
    std::array<uint32_t, 5> components{};     // an item or model file, and the dye in the upper half
    std::array<uint32_t, 5> componentData{};
};

struct AvItem
{
    uint32_t id = 0;     // a model file, or a composite id
    uint8_t type = 0;
    uint8_t dye = 0;
    uint16_t color = 0;
    uint32_t flags = 0;
};
struct AvGadgetKind
{
    FileId modelFile = FILE_ID_NONE;
    uint32_t flags = 0;
    uint32_t scale = 100;     // percent
    CodedText name;
};
// Whose things something is, in a match.
struct AvMatchParty
{
    const EmblemDesign* emblem = nullptr;     // or null
    uint32_t color = 0;
};
