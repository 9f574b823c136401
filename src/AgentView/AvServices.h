// What the view of agents asks the layers above: characters, items, gadgets, guilds, parties and the map that is played.
//
// Each layer fills in its procedures before it needs them. For a null one the neutral answer holds, so tools and tests show
// creatures without any client module.
#pragma once

#include "AgentView/AvApi.h"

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
    CodedText (*getItemDescription)(ItemId item);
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
