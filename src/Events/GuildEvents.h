// Guilds, their members and alliances. The records are those of the guild client; names are plain.
#pragma once

#include "Base/rtl/Ids.h"
#include "Events/GamePost.h"

GAME_EVENT(0x0C8, OwnGuildSet, const char16_t* name; const char16_t* tag; const struct EmblemDesign* emblem;);
GAME_EVENT(0x0C9, OwnGuildCleared);
GAME_EVENT(0x0CC, OwnGuildRankChanged, uint32_t rank;);
GAME_EVENT(0x0CF, OwnGuildValueR, uint32_t value;);
GAME_EVENT(0x0DA, OwnGuildValueP, uint32_t value;);
GAME_EVENT(0x0DB, OwnGuildValueQ, uint32_t value;);
GAME_EVENT(0x0D1, OwnGuildFaction, uint32_t faction, points;);
GAME_EVENT(0x0D8, GuildHallChanged, MapId map;);
GAME_EVENT(0x0D9, GuildMessageChanged, const char16_t* text; const char16_t* author;);
GAME_EVENT(0x0CB, GuildLinked);
GAME_EVENT(0x0DD, GuildEmblemChanged);
GAME_EVENT(0x0CD, GuildDescribedInFull, GuildId guild;);
GAME_EVENT(0x0CE, GuildDescribed, GuildId guild;);
GAME_EVENT(0x0D4, GuildStatusChanged, GuildId guild; uint32_t status;);

GAME_EVENT(0x0D0, GuildNewsAdded, const struct GuCliNews* news;);
GAME_EVENT(0x0D2, GuildInvitationAdded, const struct GuCliInvitation* invitation;);
GAME_EVENT(0x0D3, GuildInvitationRemoved, uint32_t slot;);
GAME_EVENT(0x0D5, GuildMemberAdded, const char16_t* name;);
GAME_EVENT(0x0D6, GuildMemberRemoved, uint32_t slot;);
GAME_EVENT(0x0D7, GuildMemberChanged, const char16_t* name; uint32_t updated; bool isHere;);     // as they were before
GAME_EVENT(0x0DC, GuildAnswered, uint32_t transaction, result;);

GAME_EVENT(0x0C5, AllianceGuildAdded, const struct GuCliAlly* guild;);
GAME_EVENT(0x0C6, AllianceGuildRemoved, GuildId guild;);
GAME_EVENT(0x0C7, AllianceCleared);
GAME_EVENT(0x0CA, MapHoldersListed);
