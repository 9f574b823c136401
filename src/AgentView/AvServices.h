// What the view of agents asks the layers above: characters, items, gadgets, guilds, parties and the map that is played.
//
// Each layer fills in its procedures before it needs them. For a null one the neutral answer holds, so tools and tests show
// creatures without any client module.
#pragma once

#include "AgentView/AvApi.h"

struct EmblemDesign;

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

struct AvServices
{
    // characters
    CodedText (*getName)(AgentId agent);
    const CharDefinition* (*getDefinition)(DefinitionId definition);     // or null
    const CharAppearance* (*getAppearance)(AgentId agent);               // or null
    Allegiance (*getAllegiance)(AgentId agent);
    ItemId (*getEquipment)(AgentId agent, uint32_t slot);
    bool (*isMinion)(AgentId agent);
    AgentId (*getPlayerAgent)(PlayerId player);
    uint32_t (*getPlayerGroupValue)(PlayerId player);
    uint32_t (*getPlayerTitle)(PlayerId player);     // a tier, or 0
    CodedText (*getTitleName)(uint32_t tier, uint32_t sex, bool isFormatted);
    bool (*hidesOwnGuildTag)();
    std::optional<PathPos> (*getMarkerPlace)(uint32_t marker);

    // the map that is played
    PlayerId (*getOwnPlayer)();
    MapId (*getMap)();
    bool (*isObserving)();
    bool (*isInTown)();
    uint32_t (*getMatchPartyCount)();
    AvMatchParty (*getMatchParty)(uint32_t partyKey);

    // items and gadgets
    std::optional<AvItem> (*getItem)(ItemId item);
    uint32_t (*getItemModifier)(ItemId item, uint32_t modifier, uint32_t otherwise);
    uint32_t (*getItemModifierLong)(ItemId item, uint32_t modifier, uint32_t otherwise);
    CodedText (*getItemName)(ItemId item, bool isColored);
    AvGadgetKind (*getGadgetKind)(uint32_t kind);
    CodedText (*getGadgetName)(AgentId agent);

    // guilds and parties
    GuildId (*getOwnGuild)();
    const char16_t* (*getGuildTag)(GuildId guild);            // plain; null without one
    const EmblemDesign* (*getGuildEmblem)(GuildId guild);     // or null
    bool (*isGuildAllied)(GuildId guild);
    bool (*isPartyPlayer)(PlayerId player);     // of the own party
    bool (*isPartyHenchman)(AgentId agent);
    bool (*isPartyHero)(AgentId agent);

    bool (*isCinematicRunning)();
};
extern AvServices g_avServices;
