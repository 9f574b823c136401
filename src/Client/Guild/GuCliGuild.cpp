#include "Client/Guild/GuCliInt.h"
#include "Messages/GuildFlags.h"

#include "AgentView/AvApi.h"
#include "Client/Chat/CtChat.h"
#include "Client/Mission/MsCli.h"
#include "Net/Client/GcApi.h"
#include "Net/Client/GcAuthCmd.h"
#include "Text/TextNames.h"

#include <algorithm>

namespace
{
constexpr size_t GUILDS_MOST = 2048;            // of a place; whatever ends an alliance looks at all of them
constexpr uint32_t NEW_DESCRIPTIONS = 1024;     // whose people may still be on their way
constexpr uint32_t CLEARING_INTERVAL = 256;     // descriptions

// Those whose people have gone: servers describe them again when somebody of them comes.
void ForgetGuilds()
{
    const std::vector<GuildId> seen = AvEnumGuilds();
    std::erase_if(s_guild->guilds,
                  [&](const auto& known)
                  {
                      const auto& [id, guild] = known;
                      return s_guild->descriptions - guild.described >= NEW_DESCRIPTIONS && id != s_guild->own &&
                             id != s_guild->host && !guild.isAllied && !std::ranges::binary_search(seen, id);
                  });
}

// Before each description.
bool MakeRoomFor(GuildId guild)
{
    GuCliContext& state = *s_guild;
    const uint32_t now = ++state.descriptions;
    const auto hasRoom = [&] { return state.guilds.size() < GUILDS_MOST || state.guilds.contains(guild); };
    if (!hasRoom() && now - state.lastClearing >= CLEARING_INTERVAL)
    {
        ForgetGuilds();
        state.lastClearing = now;
    }
    return guild != GuildId{} && hasRoom();
}

void KeepPlayerName()
{
    const char16_t* name = MsCliGetCharacterName();
    s_guild->playerName = name ? name : u"";
}

GuCliFaction ReadFaction(uint32_t faction, uint32_t points)
{
    return {std::min(faction, GUILD_FACTION_NONE), points};
}

// What both descriptions tell.
template <typename Message>
void Describe(const Message& in, GuGuild& guild)
{
    guild.described = s_guild->descriptions;
    guild.guid = in.guid;
    guild.name = in.name;
    guild.tag = std::u16string(in.tag).substr(0, GUILD_TAG);
    guild.status = in.status;
    guild.emblem = GuReadEmblem(in.emblem);
    guild.faction = ReadFaction(in.faction, in.points);
    guild.flag2 |= (in.flags & 1) != 0;
    guild.isHost |= (in.flags & GUILD_IS_HOST) != 0;
    if (guild.isHost)
        s_guild->host = in.guild;

    // Allies are known by what lasts, and get their numbers here.
    const auto meet = [&](GuCliAlly& ally)
    {
        if (ally.guid != in.guid)
            return;
        ally.guild = in.guild;
        guild.isAllied = true;
    };
    std::ranges::for_each(s_guild->allies, meet);
    if (s_guild->ownAlly)
        meet(*s_guild->ownAlly);
}

// A value of a guild, which the own one's window shows.
template <typename Changed, typename Message>
void SetValue(const Message& in, uint32_t GuGuild::*value)
{
    GuGuild* guild = GuFind(in.guild);
    if (!guild)
        return ClientRefuse(in);
    guild->*value = in.value;
    if (in.guild == s_guild->own)
        GamePost(Changed{in.value});
}

void ClearOwnGuild()
{
    GuCliContext& state = *s_guild;
    state.own = {};
    state.ownGuid = {};
    state.ownRank = 0;
    state.hall = MISSION_NONE;
    state.hasMessage = false;
    state.message.clear();
    state.messageAuthor.clear();
    state.ownAlly.reset();
    state.news.clear();
    state.members = {};
    GuClearAllies();
}

// The server of each map tells it anew, and when the language changes.
void ShowMessage(bool isFirst)
{
    const CodedText line = {TEXT_CHAT_MARKUP, Lit1(s_guild->messageAuthor.c_str()), Lit2(s_guild->message.c_str())};
    const bool isToldHere = std::exchange(s_guild->toldHere, s_guild->ownGuid) == s_guild->ownGuid;
    if (!isFirst || !(isToldHere || CtChatLogHas(line)))
        CommCliShowText(CHAT_GAME, line);
}

struct Receiver
{
    static void On(const In::GuildDescribe& in)
    {
        if (!MakeRoomFor(in.guild))
            return ClientRefuse(in);
        GuGuild& guild = s_guild->guilds[in.guild];
        if (guild.guid != in.guid)
            guild = {};     // another one had the number
        guild.valueR = 0;
        Describe(in, guild);
        GamePost(GuildDescribed{in.guild});
    }
    static void On(const In::GuildDescribeInFull& in)
    {
        if (!MakeRoomFor(in.guild))
            return ClientRefuse(in);
        GuGuild& guild = s_guild->guilds[in.guild] = {};
        guild.region = std::min<uint32_t>(in.region, REGION_UNKNOWN);
        guild.valueP = in.valueP;
        guild.valueQ = in.valueQ;
        guild.valueR = in.valueR;
        Describe(in, guild);
        GamePost(GuildDescribedInFull{in.guild});
    }

    static void On(const In::OwnGuild& in)
    {
        const auto guild = s_guild->guilds.find(in.guild);
        if (guild == s_guild->guilds.end() || in.rank > GUILD_RANK_LEADER)
            return ClientRefuse(in);
        s_guild->own = in.guild;
        s_guild->ownGuid = in.guid;
        s_guild->ownRank = in.rank;
        GuDropInvitations(GuildInvitationKind::MEMBER, false);
        KeepPlayerName();
        s_guild->ownAlly = GuCliAlly{.guild = in.guild, .rank = ALLIANCE_LEADS, .guid = guild->second.guid};
        GamePost(OwnGuildSet{guild->second.name.c_str(), guild->second.tag.c_str(), &guild->second.emblem});
    }
    static void On(const In::OwnGuildLeft&)
    {
        ClearOwnGuild();
        KeepPlayerName();
        GamePost(OwnGuildCleared{});
    }
    static void On(const In::GuildReset&)
    {
        ClearOwnGuild();
        s_guild->travelValue = 0;
        s_guild->invitations = {};
        GamePost(OwnGuildCleared{});
    }
    static void On(const In::OwnGuildRank& in)
    {
        if (in.rank > GUILD_RANK_LEADER)
            return ClientRefuse(in);
        s_guild->ownRank = in.rank;
        GamePost(OwnGuildRankChanged{in.rank});
    }

    static void On(const In::GuildFaction& in)
    {
        GuGuild* guild = GuFind(in.guild);
        if (!guild)
            return ClientRefuse(in);
        guild->faction = ReadFaction(in.faction, in.points);
        if (in.guild == s_guild->own)
            GamePost(OwnGuildFaction{guild->faction.faction, in.points});
    }
    static void On(const In::GuildValueP& in) { SetValue<OwnGuildValueP>(in, &GuGuild::valueP); }
    static void On(const In::GuildValueQ& in) { SetValue<OwnGuildValueQ>(in, &GuGuild::valueQ); }
    static void On(const In::GuildValueR& in) { SetValue<OwnGuildValueR>(in, &GuGuild::valueR); }
    static void On(const In::GuildStatus& in)
    {
        GuGuild* guild = GuFind(in.guild);
        if (!guild)
            return ClientRefuse(in);
        guild->status = in.status;
        GamePost(GuildStatusChanged{in.guild, in.status});
    }

    static void On(const In::GuildHall& in)
    {
        if (IdNumber(in.map) > IdNumber(MISSION_NONE))
            return ClientRefuse(in);
        s_guild->hall = in.map;
        GamePost(GuildHallChanged{in.map});
    }
    static void On(const In::GuildMessage& in)
    {
        const bool isFirst = !std::exchange(s_guild->hasMessage, true);
        s_guild->message = in.text;
        s_guild->messageAuthor = in.author;
        if (!s_guild->message.empty())
            ShowMessage(isFirst);
        GamePost(GuildMessageChanged{GuCliGetMotd(), GuCliGetMotdAuthor()});
    }
    static void On(const In::GuildLinked&)
    {
        const uint32_t status = GcGetAuthStatus();
        if (!std::exchange(s_guild->isLinked, true) && status != GC_SUCCESS && status != GC_PENDING)
            GcAuthEnsure();
        GamePost(GuildLinked{});
    }
    static void On(const In::GuildTravelValue& in)
    {
        s_guild->travelValue = in.value ? std::max(in.value, s_guild->travelValue) : 0;
    }
    static void On(const In::GuildEmblemChange&) { GamePost(GuildEmblemChanged{}); }
};
const GameReceiver<Receiver> s_receiver;

// An empty record for a guild that isn't known.
const GuGuild& Get(GuildId guild)
{
    static const GuGuild UNKNOWN;
    const GuGuild* found = GuFind(guild);
    return found ? *found : UNKNOWN;
}
}

GuGuild* GuFind(GuildId guild)
{
    const auto found = s_guild->guilds.find(guild == GuildId{} ? s_guild->own : guild);
    return found == s_guild->guilds.end() ? nullptr : &found->second;
}

// Who holds maps, and whose hall the player is in, stay known.
void GuCliReset()
{
    GuCliContext fresh;
    fresh.host = s_guild->host;
    fresh.holders = std::move(s_guild->holders);
    fresh.nextHolders = std::move(s_guild->nextHolders);
    fresh.holdersValue = s_guild->holdersValue;
    *s_guild = std::move(fresh);
    GamePost(AllianceCleared{});
    GamePost(OwnGuildCleared{});
}

void GuCliMapLeave()
{
    s_guild->toldHere = {};
    GuCliClearOwnGuildId();
    s_guild->guilds.clear();
    for (GuCliAlly& ally : s_guild->allies)
        ally.guild = {};
    if (s_guild->ownAlly)
        s_guild->ownAlly->guild = {};
}

void GuCliClearOwnGuildId()
{
    s_guild->own = {};
    s_guild->ownRank = 0;
}

GuildId GuCliGetOwnGuildId()
{
    return s_guild->own;
}

const GuCliGuid& GuCliGetOwnGuid()
{
    return s_guild->ownGuid;
}

uint32_t GuCliGetOwnRank()
{
    return s_guild->ownRank;
}

std::vector<GuildId> GuCliGuildEnum()
{
    std::vector<GuildId> all;
    for (const auto& [guild, record] : s_guild->guilds)
        all.push_back(guild);
    return all;
}

const char16_t* GuCliGuildGetName(GuildId guild)
{
    const GuGuild* found = GuFind(guild);
    return found ? found->name.c_str() : nullptr;
}

const char16_t* GuCliGuildGetTag(GuildId guild)
{
    const GuGuild* found = GuFind(guild);
    return found ? found->tag.c_str() : nullptr;
}

const EmblemDesign* GuCliGuildGetTabard(GuildId guild)
{
    const GuGuild* found = GuFind(guild);
    return found && found->status >= GUILD_HAS_EMBLEM ? &found->emblem : nullptr;
}

uint32_t GuCliGuildGetStatus(GuildId guild)
{
    return Get(guild).status;
}

GuCliFaction GuCliGuildGetFaction(GuildId guild)
{
    return Get(guild).faction;
}

uint32_t GuCliGuildGetRegion(GuildId guild)
{
    return Get(guild).region;
}

uint32_t GuCliGuildGetValueP(GuildId guild)
{
    return Get(guild).valueP;
}

uint32_t GuCliGuildGetValueQ(GuildId guild)
{
    return Get(guild).valueQ;
}

uint32_t GuCliGuildGetValueR(GuildId guild)
{
    return Get(guild).valueR;
}

bool GuCliGuildIsAllied(GuildId guild)
{
    return Get(guild).isAllied;
}

bool GuCliGuildGetFlag2(GuildId guild)
{
    return Get(guild).flag2;
}

GuildId GuCliGetHostGuildId()
{
    return s_guild->host;
}

MapId GuCliGetGuildHallMap()
{
    return GuCliGuildGetStatus({}) >= GUILD_HAS_HALL ? s_guild->hall : MISSION_NONE;
}

const char16_t* GuCliGetMotd()
{
    return s_guild->message.c_str();
}

const char16_t* GuCliGetMotdAuthor()
{
    return s_guild->message.empty() ? u"" : s_guild->messageAuthor.c_str();
}

const char16_t* GuCliGetPlayerName()
{
    return s_guild->playerName.empty() ? nullptr : s_guild->playerName.c_str();
}

bool GuCliIsLinked()
{
    return s_guild->isLinked;
}

uint32_t GuCliGetTravelValue()
{
    return s_guild->travelValue;
}
