// What the sources of the guild client share.
#pragma once

#include "Client/ClientModule.h"
#include "Client/Guild/GuCli.h"
#include "Client/SlotTable.h"
#include "Events/GuildEvents.h"
#include "Messages/AccountRegion.h"
#include "Messages/AllianceRank.h"
#include "Messages/GuildMsg.h"
#include "Messages/GuildResult.h"
#include "Model/CpsApi.h"

#include <map>
#include <optional>
#include <vector>

constexpr uint32_t GUILD_FACTION_NONE = 4;

struct GuGuild
{
    GuCliGuid guid{};
    std::u16string name, tag;
    uint32_t status = 0;
    EmblemDesign emblem{};
    GuCliFaction faction;
    uint32_t region = REGION_UNKNOWN;
    bool isAllied = false;      // with the own one
    bool isHost = false;        // of the map that the player is on
    uint32_t described = 0;     // which of all descriptions was its last one

    // What these say only servers know. The client keeps them for whoever asks.
    uint32_t valueP = 0, valueQ = 0, valueR = 0;
    bool flag2 = false;
};

// What is to be changed of the member whom a last message names.
struct GuMemberChange
{
    std::optional<std::u16string> displayName, text;
    std::optional<In::GuildMemberValues> presence;
    std::optional<uint32_t> rank;
};

struct GuMapHolder : GuCliMapHolder
{
    EmblemDesign design{};
};

// Servers number the guilds of a map anew; the GUID lasts. Members, invitations and the alliance don't depend on the map.
struct GuCliContext
{
    std::map<GuildId, GuGuild> guilds;
    uint32_t descriptions = 0;     // so far
    uint32_t lastClearing = 0;     // how many there were when guilds were forgotten
    GuildId host{};

    GuildId own{};
    GuCliGuid ownGuid{};
    uint32_t ownRank = 0;
    MapId hall = MISSION_NONE;
    std::u16string message, messageAuthor;
    bool hasMessage = false;     // or was told that there is none
    GuCliGuid toldHere{};        // whose message the chat has shown on this map
    std::u16string playerName;
    bool isLinked = false;
    uint32_t travelValue = 0;

    SlotTable<GuCliMember, 1024> members;
    std::optional<GuMemberChange> change;
    SlotTable<GuCliInvitation, 1024> invitations;
    std::vector<GuCliNews> news;

    std::optional<GuCliAlly> ownAlly;     // the own guild, as the one that leads while no other does
    std::vector<GuCliAlly> allies;        // who leads comes first

    std::vector<GuMapHolder> holders;         // by map
    std::vector<GuMapHolder> nextHolders;     // until their list is whole
    uint32_t holdersValue = 0;
};
inline const ClientModule<GuCliContext, PropSlot::GUILD> s_guild;

GuGuild* GuFind(GuildId guild);     // GuildId{} is the own one; null when it isn't known
void GuClearAllies();               // without the own guild, and with their event
void GuDropInvitations(GuildInvitationKind kind, bool withEvents);

template <typename Emblem>
EmblemDesign GuReadEmblem(const Emblem& in)
{
    return {in.background, in.patternColor, in.designColor, in.shape, in.pattern, in.design, in.border};
}
constexpr size_t GUILD_TAG = 4;     // characters

// Sends for who has the rank, or answers in place of the server.
template <typename Message>
void GuSend(uint32_t leastRank, const Message& message)
{
    if (s_guild->ownRank >= leastRank)
        GameSend(message);
    else
        GamePost(GuildAnswered{message.transaction, GUILD_RESULT_RANK_TOO_LOW});
}
