// What characters, items and gadgets are, as the layers above the agent view know them.
#pragma once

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
enum CharDefinitionFlags : uint32_t
{
    CHAR_COMPOSITE = 0x4,           // its geometry is put together from pieces
    CHAR_SELECTABLE_DEAD = 0x8,     // players are, too
    CHAR_HENCHMAN = 0x10,
    CHAR_PARTY_MEMBER = 0x20,
    CHAR_BANG_A = 0x40,
    CHAR_BANG_B = 0x80,
    CHAR_ALLY_5 = 0x100,     // as Allegiance names it
    CHAR_NPC = 0x200,
    CHAR_NEVER_TURNS = 0x1000,        // to whom it talks or fights
    CHAR_HAS_PROFESSION = 0x2030,     // that is shown
    CHAR_FLAG_4000 = 0x4000,          // some skills are for these only
    CHAR_RESTLESS = 0x8000,
    CHAR_NEVER_SELECTABLE = 0x10000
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
