#include "Client/Guild/GuCliInt.h"

#include <algorithm>

namespace
{
constexpr size_t ALLIES_MOST = 1024;

// The own guild leads by itself again.
void PostOwnAlly()
{
    if (s_guild->ownAlly)
        GamePost(AllianceGuildAdded{&*s_guild->ownAlly});
}

void RemoveAlly(const GuCliGuid& guid)
{
    std::vector<GuCliAlly>& allies = s_guild->allies;
    const auto found = std::ranges::find(allies, guid, &GuCliAlly::guid);
    if (found == allies.end())
        return;
    const GuCliAlly ally = *found;
    allies.erase(found);
    GamePost(AllianceGuildRemoved{ally.guild});
    if (ally.rank == ALLIANCE_LEADS)
        PostOwnAlly();
}

const GuCliAlly* FindAlly(GuildId guild)
{
    const GuildId sought = guild == GuildId{} ? s_guild->own : guild;
    if (sought == GuildId{})
        return nullptr;
    const auto found = std::ranges::find(s_guild->allies, sought, &GuCliAlly::guild);
    if (found != s_guild->allies.end())
        return &*found;
    return s_guild->ownAlly && s_guild->ownAlly->guild == sought ? &*s_guild->ownAlly : nullptr;
}

struct Receiver
{
    static void On(const In::AllianceAdd& in)
    {
        GuGuild* guild = in.guild == GuildId{} ? nullptr : GuFind(in.guild);
        if (!guild)
            return LogPrint(LOG_FAILURE, "Guild: %u Rank: %u", IdNumber(in.guild), in.rank);
        if (in.rank == ALLIANCE_MEMBER)
            GuDropInvitations(GuildInvitationKind::ALLIANCE, true);
        RemoveAlly(in.guid);
        std::vector<GuCliAlly>& allies = s_guild->allies;
        if (allies.size() >= ALLIES_MOST)
            return ClientRefuse(in);
        const bool leads = in.rank == ALLIANCE_LEADS;
        if (leads && s_guild->ownAlly)
            GamePost(AllianceGuildRemoved{s_guild->ownAlly->guild});
        const auto added = allies.insert(leads ? allies.begin() : allies.end(), {in.guild, in.value, in.rank, in.guid});
        guild->isAllied = true;
        GamePost(AllianceGuildAdded{&*added});
    }

    // The own guild leaves all of them.
    static void On(const In::AllianceRemove& in)
    {
        for (auto& [id, guild] : s_guild->guilds)
            if (guild.guid == in.guid)
                guild.isAllied = false;
        if (in.guid != s_guild->ownGuid)
            return RemoveAlly(in.guid);
        GuClearAllies();
        PostOwnAlly();
    }

    static void On(const In::MapHolderAdd& in)
    {
        if (in.side > 1 || IdNumber(in.map) >= MISSION_COUNT || s_guild->nextHolders.size() >= MISSION_COUNT)
            return ClientRefuse(in);
        GuMapHolder holder;
        holder.map = in.map;
        holder.a = in.a;
        holder.side = in.side;
        holder.b = in.b;
        holder.name = in.name;
        holder.tag = std::u16string(in.tag).substr(0, GUILD_TAG);
        holder.design = GuReadEmblem(in.emblem);
        s_guild->nextHolders.push_back(std::move(holder));
    }
    static void On(const In::MapHoldersEnd& in)
    {
        if (!s_guild->nextHolders.empty())
            s_guild->holders = std::exchange(s_guild->nextHolders, {});
        std::ranges::stable_sort(s_guild->holders, {}, &GuMapHolder::map);
        for (GuMapHolder& holder : s_guild->holders)
            holder.emblem = &holder.design;
        s_guild->holdersValue = in.b;
        GamePost(MapHoldersListed{});
    }
};
const GameReceiver<Receiver> s_receiver;
}

void GuClearAllies()
{
    s_guild->allies.clear();
    for (auto& [id, guild] : s_guild->guilds)
        guild.isAllied = false;
    GamePost(AllianceCleared{});
}

GuildId GuCliGetAllianceLeaderId()
{
    const std::vector<GuCliAlly>& allies = s_guild->allies;
    if (!allies.empty() && allies.front().rank == ALLIANCE_LEADS)
        return allies.front().guild;
    return s_guild->ownAlly ? s_guild->ownAlly->guild : GuildId{};
}

bool GuCliIsAllianceLeader()
{
    return s_guild->own != GuildId{} && s_guild->ownRank == GUILD_RANK_LEADER &&
           GuCliGetAllianceLeaderId() == s_guild->own;
}

// What its guilds have together for the faction of the first.
GuCliFaction GuCliGetAllianceFaction()
{
    const auto getFaction = [](const GuCliAlly& ally)
    { return ally.guild == GuildId{} ? GuCliFaction{} : GuCliGuildGetFaction(ally.guild); };
    if (s_guild->allies.empty())
        return s_guild->ownAlly ? getFaction(*s_guild->ownAlly) : GuCliFaction{};
    GuCliFaction sum{.faction = getFaction(s_guild->allies.front()).faction};
    if (sum.faction == GUILD_FACTION_NONE)
        return sum;
    for (const GuCliAlly& ally : s_guild->allies)
        if (const GuCliFaction own = getFaction(ally); ally.rank > 1 && own.faction == sum.faction)
            sum.points += own.points;
    return sum;
}

const GuCliGuid* GuCliAllianceGetGuid(GuildId guild)
{
    const GuCliAlly* ally = FindAlly(guild);
    return ally ? &ally->guid : nullptr;
}

uint32_t GuCliAllianceGetRank(GuildId guild)
{
    const GuCliAlly* ally = FindAlly(guild);
    return ally ? ally->rank : 0;
}

const GuCliAlly* GuCliAllianceNext(const GuCliAlly* ally)
{
    const std::vector<GuCliAlly>& allies = s_guild->allies;
    if (allies.empty())
        return !ally && s_guild->ownAlly ? &*s_guild->ownAlly : nullptr;
    if (!ally)
        return &allies.front();
    const auto place =
        static_cast<size_t>(std::ranges::find(allies, ally->guid, &GuCliAlly::guid) - allies.begin()) + 1;
    return place < allies.size() ? &allies[place] : nullptr;
}

void GuCliAllianceLeave(uint32_t transaction)
{
    if (GuCliGetAllianceLeaderId() != s_guild->own)
        GameSend(Out::AllianceLeave{.transaction = transaction});
}

const GuCliMapHolder* GuCliMapHolderFind(MapId map)
{
    const auto found = std::ranges::lower_bound(s_guild->holders, map, {}, &GuMapHolder::map);
    return found == s_guild->holders.end() || found->map != map ? nullptr : &*found;
}

uint32_t GuCliMapHolderGetValue()
{
    return s_guild->holdersValue;
}
