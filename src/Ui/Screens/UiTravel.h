// Asks the servers for a place in the world: the log-in server for who isn't there yet, else the game server.
#pragma once

#include "Net/Client/GcApi.h"

struct UiTravel
{
    enum class To : uint8_t
    {
        DEFAULT,     // wherever the servers think best
        MAP,
        GUILD_HALL
    };
    To to = To::DEFAULT;
    MapId map{};
    uint32_t region = GC_REGION_CURRENT;
    uint32_t language = ~0u;     // of the district; any
    uint32_t district = 0;       // its number; any
    GcBlock guild = {};
};

// True when the log-in server was asked: then nothing else can be done until it answers.
bool UiTravelBegin(const UiTravel& travel, bool isFromEvent);

// To the map, or with MISSION_NONE to where the character's record says that it was last.
UiTravel UiTravelForCharacter(MapId map, std::span<const uint8_t> summary);
