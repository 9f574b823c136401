// Guilds: those that are met, the own one with its members, and alliances.
//
// GuildId{} is the own guild. Records last until the next message. Names and messages are plain. Game thread only.
#pragma once

#include "Base/rtl/Ids.h"
#include "Base/rtl/Types.h"
#include "Messages/GuildInvitationKind.h"
#include "Messages/GuildRank.h"
#include "Messages/GuildStatus.h"
#include "Text/Const/ConstMission.h"

#include <array>
#include <string>
#include <vector>

struct EmblemDesign;
using GuCliGuid = std::array<uint8_t, 16>;

// --- Guilds ---

void GuCliReset();
void GuCliMapLeave();             // the player isn't on the map any more
void GuCliClearOwnGuildId();      // until the map names it
GuildId GuCliGetOwnGuildId();     // none without a guild
const GuCliGuid& GuCliGetOwnGuid();
uint32_t GuCliGetOwnRank();
std::vector<GuildId> GuCliGuildEnum();                // all that were met on this map
const char16_t* GuCliGuildGetName(GuildId guild);     // null when it isn't known
const char16_t* GuCliGuildGetTag(GuildId guild);
const EmblemDesign* GuCliGuildGetTabard(GuildId guild);     // or null
uint32_t GuCliGuildGetStatus(GuildId guild);
struct GuCliFaction
{
    uint32_t faction = 4;     // 4: none
    uint32_t points = 0;
};
GuCliFaction GuCliGuildGetFaction(GuildId guild);
uint32_t GuCliGuildGetRegion(GuildId guild);     // AccountRegion
bool GuCliGuildIsAllied(GuildId guild);
uint32_t GuCliGuildGetValueP(GuildId guild);     // these four as servers tell them: only they know what they say
uint32_t GuCliGuildGetValueQ(GuildId guild);
uint32_t GuCliGuildGetValueR(GuildId guild);
bool GuCliGuildGetFlag2(GuildId guild);
GuildId GuCliGetHostGuildId();     // in whose hall the player is
MapId GuCliGetGuildHallMap();      // or MISSION_NONE
const char16_t* GuCliGetMotd();
const char16_t* GuCliGetMotdAuthor();
const char16_t* GuCliGetPlayerName();
bool GuCliIsLinked();
uint32_t GuCliGetTravelValue();

// --- Members, invitations and news ---

struct GuCliMember
{
    uint32_t slot = 0;
    std::u16string name, displayName, second, text;
    bool isHere = false;
    uint32_t secondsAway = 0;
    TimeMs updated = 0;     // when these were told, by TimeGetMs
    uint32_t rank = 0;
};
struct GuCliInvitation
{
    uint32_t slot = 0;
    GuildInvitationKind kind{};
    GuCliGuid guild{};
    std::u16string name, tag, inviter;
    TimeMs received = 0;     // by TimeGetMs
    uint32_t valueV = 0, valueW = 0;
};
struct GuCliNews
{
    uint32_t event = 0;
    std::u16string text;
};
const GuCliMember* GuCliMemberGet(uint32_t slot);
const GuCliMember* GuCliMemberNext(uint32_t& cursor);     // null at the end; the cursor starts at 0
uint32_t GuCliMemberCountRanks3To5();
const GuCliInvitation* GuCliInviteGet(uint32_t slot);
const GuCliInvitation* GuCliInviteNext(uint32_t& cursor);
uint32_t GuCliInviteGetCount(GuildInvitationKind kind);
const GuCliNews* GuCliEventGet(uint32_t index);

// Requests carry a number that the caller chooses: GuildAnswered has it too, also when nothing was sent.
void GuCliSetLeader(const char16_t* name, uint32_t transaction);
void GuCliDemote(const char16_t* name, uint32_t transaction);
void GuCliPromote(const char16_t* name, uint32_t transaction);
void GuCliExpel(const char16_t* name, uint32_t transaction);
void GuCliInvite(const char16_t* name, GuildInvitationKind kind, uint32_t transaction);
void GuCliInviteTakeBack(const char16_t* name, GuildInvitationKind kind, uint32_t transaction);
void GuCliInviteAccept(uint32_t slot, uint32_t transaction);
void GuCliInviteDecline(uint32_t slot, uint32_t transaction);
void GuCliLeave(uint32_t transaction);
void GuCliSetMotd(const char16_t* text, uint32_t transaction);
void GuCliLeaderRequestByValue(uint32_t value, uint32_t transaction);
void GuCliOfficerRequestByName3(const char16_t* name, uint32_t transaction);

// --- The alliance, and who holds maps ---

struct GuCliAlly
{
    GuildId guild{};     // none when nobody of them is on this map
    uint32_t value = 0;
    uint32_t rank = 0;     // 3 leads
    GuCliGuid guid{};
};
struct GuCliMapHolder
{
    MapId map{};
    uint32_t a = 0, side = 0, b = 0;
    std::u16string name, tag;
    const EmblemDesign* emblem = nullptr;
};
GuildId GuCliGetAllianceLeaderId();
bool GuCliIsAllianceLeader();     // the player
GuCliFaction GuCliGetAllianceFaction();
const GuCliGuid* GuCliAllianceGetGuid(GuildId guild);
uint32_t GuCliAllianceGetRank(GuildId guild);
const GuCliAlly* GuCliAllianceNext(const GuCliAlly* ally);     // the first one after null
void GuCliAllianceLeave(uint32_t transaction);
const GuCliMapHolder* GuCliMapHolderFind(MapId map);
uint32_t GuCliMapHolderGetValue();
