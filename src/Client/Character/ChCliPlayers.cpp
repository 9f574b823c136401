#include "Client/Character/ChCliInt.h"

#include "Client/Chat/CtChat.h"
#include "Messages/PlayerFlags.h"
#include "Messages/TitleFlags.h"
#include "Text/TextNames.h"

namespace
{
constexpr size_t GROUP_MOST = 64;     // in towns, a party; what a server tells of it is told to all

void SetName(CharPlayer& player, const char16_t* name)
{
    player.plainName = name;
    player.name = CodedText{TEXT_CHAT_TEXT, Lit1(name)};
}

// The former one may be another player's by now.
void SetAgent(PlayerId number, CharPlayer& player, AgentId agent)
{
    if (CharCliAgentData* former = s_client->agents.Find(player.agent); former && former->player == number)
        former->player = {};
    if (CharCliAgentData* data = agent == AgentId{} ? nullptr : s_client->agents.Get(agent))
        data->player = number;
    player.agent = agent;
}

// Whoever has left is in nobody's group.
void SetLink(PlayerId number, CharPlayer& player, PlayerId link)
{
    if (CharPlayer* former = s_client->players.Find(player.link); former && player.link != PlayerId{})
    {
        Array<PlayerId>& members = former->group.members;
        const auto* member = std::ranges::find(members, number);
        if (member != members.end())
            members.RemoveUnordered(static_cast<size_t>(member - members.begin()));
    }
    player.link = link;
    if (link == PlayerId{})
        return;
    Array<PlayerId>& members = s_client->players.Find(link)->group.members;
    members.Insert(link == number ? 0 : members.Count(), number);
}

// The name over a player's head has the colour of the group.
void TellGroup(PlayerId player)
{
    GamePost(PlayerGroupChanged{player});
    AvCharUpdateName(CharCliPlayerGetAgentId(player));
}

struct Receiver
{
    static void On(const In::PlayerDefine& in)
    {
        CharPlayer* player = s_client->players.Get(in.player);
        if (!player)
            return;
        SetAgent(in.player, *player, {});
        player->definition = {};
        SetName(*player, in.name);
    }
    static void On(const In::PlayerJoin& in)
    {
        CharPlayer* player = s_client->players.Get(in.player);
        if (!player)
            return;
        SetAgent(in.player, *player, in.agent);
        player->definition = {.appearance = in.appearance,
                              .flags = in.flags | PLAYER_HAS_BODY,
                              .profession = ProfessionId{CharDataGetField(APPEARANCE_PROFESSION, in.appearance)},
                              .secondaryProfession = in.secondaryProfession};
        SetName(*player, in.name);
        if (in.agent != AgentId{})
            AvCharSetProfessions(in.agent, player->definition.profession, in.secondaryProfession);
    }

    // Who has left keeps the names, for lines of the chat.
    static void On(const In::PlayerLeave& in)
    {
        CharPlayer* player = s_client->players.Get(in.player);
        if (!player)
            return;
        if (player->agent != AgentId{})
            CharAgentGone(player->agent);
        SetLink(in.player, *player, {});
        for (const PlayerId member : Array(player->group.members))
        {
            SetLink(member, *s_client->players.Find(member), {});
            TellGroup(member);
        }
        CharPlayer left;
        left.name = std::move(player->name);
        left.plainName = std::move(player->plainName);
        *player = std::move(left);
    }

    static void On(const In::PlayerGroupValue& in)
    {
        CharPlayer* player = s_client->players.Get(in.player);
        if (!player)
            return;
        player->group.value = in.value;
        for (const PlayerId member : Array(player->group.members))
            TellGroup(member);
    }
    static void On(const In::PlayerLink& in)
    {
        const CharPlayer* leader = s_client->players.Find(in.linkedPlayer);
        if (in.linkedPlayer != PlayerId{} && (!leader || leader->group.members.Count() >= GROUP_MOST))
            return ClientRefuse(in);
        CharPlayer* player = s_client->players.Get(in.player);
        if (!player || player->link == in.linkedPlayer)
            return;
        SetLink(in.player, *player, in.linkedPlayer);
        TellGroup(in.player);
    }

    static void On(const In::PlayerTitle& in)
    {
        CharPlayer* player = s_client->players.Get(in.player);
        if (!player)
            return;
        player->titleTier = in.tier;
        GamePost(PlayerTitleChanged{in.player, in.tier});
    }
    static void On(const In::OwnName& in) { s_client->ownName = ClientKeepText(in.name); }

    static void On(const In::Title& in)
    {
        CharCliTitle* title = s_client->titles.Get(in.title);
        if (!title)
            return;
        *title = {in.title,
                  in.flags,
                  in.points,
                  in.tier,
                  in.tierPoints,
                  in.nextTier,
                  in.nextPoints,
                  in.spare,
                  in.lowestShownTier,
                  ClientKeepText(in.label),
                  ClientKeepText(in.tip)};
        GamePost(TitleChanged{in.title});
    }
    static void On(const In::TitlePoints& in)
    {
        CharCliTitle* title = s_client->titles.Find(in.title);
        if (!title || title->tip.empty())
            return;
        title->points = in.points;
        GamePost(TitleChanged{in.title});
    }
    static void On(const In::TitleTier& in)
    {
        if (CharCliTitleTier* tier = s_client->titleTiers.Get(in.tier))
            *tier = {in.a, in.b, ClientKeepText(in.name)};
    }
};
const GameReceiver<Receiver> s_receiver;
}

// --- Players ---

AgentId CharCliPlayerGetAgent()
{
    const PlayerId own = MsCliGetPlayerNumber();
    return own == PlayerId{} ? AgentId{} : CharCliPlayerGetAgentId(own);
}

AgentId CharCliPlayerGetAgentId(PlayerId player)
{
    const CharPlayer* found = s_client->players.Find(player);
    return found ? found->agent : AgentId{};
}

const CharDefinition& CharCliPlayerGetRecord(PlayerId player)
{
    static constexpr CharDefinition NOBODY;
    const CharPlayer* found = s_client->players.Find(player);
    return found ? found->definition : NOBODY;
}

CodedText CharCliPlayerGetName(PlayerId player)
{
    if (!s_client->ownName.empty() && player == MsCliGetPlayerNumber())
        return ClientText(s_client->ownName);
    const CharPlayer* found = s_client->players.Find(player);
    return found ? ClientText(found->name) : CodedText();
}

const char16_t* CharCliPlayerGetPlainName(PlayerId player)
{
    const CharPlayer* found = s_client->players.Find(player);
    return found && !found->plainName.empty() ? found->plainName.c_str() : nullptr;
}

bool CharCliPlayerIsKnown(const std::u16string& name)
{
    return std::ranges::any_of(s_client->players, [&](const CharPlayer& player)
                               { return CtParseToken(player.plainName.c_str()) == name; });
}

const PlayerGroup* CharCliPlayerGetLinkedGroupList(PlayerId player)
{
    const CharPlayer* found = s_client->players.Find(player);
    return found && found->link != PlayerId{} ? &s_client->players.Find(found->link)->group : nullptr;
}

uint32_t CharCliPlayerGetExtra(PlayerId player)
{
    const CharPlayer* found = s_client->players.Find(player);
    return found ? found->titleTier : 0;
}

bool CharCliPlayerIsFlag800()
{
    const PlayerId own = s_client->ownPlayer;
    return own != PlayerId{} && CharCliPlayerGetRecord(own).flags & PLAYER_FOR_MATCHES;
}

CodedText CharCliGetOwnNameOverride()
{
    return ClientText(s_client->ownName);
}

uint32_t CharCliGetOwnTagValue()
{
    return 0;     // the server never hides it
}

// --- Titles ---

std::vector<const CharCliTitle*> CharCliTitleEnum()
{
    std::vector<const CharCliTitle*> titles;
    for (const CharCliTitle& title : s_client->titles)
        if (title.points)
            titles.push_back(&title);
    return titles;
}

const CharCliTitle* CharCliTitleGet(TitleId title)
{
    return s_client->titles.Find(title);
}

uint32_t CharCliTitleGetValue(TitleId title)
{
    const CharCliTitle* found = CharCliTitleGet(title);
    return found ? found->points : 0;
}

uint32_t CharCliTitleGetFlags(TitleId title)
{
    const CharCliTitle* found = CharCliTitleGet(title);
    return found ? found->flags : 0;
}

uint32_t CharCliTitleHas(TitleId title)
{
    return CharCliTitleGetPoints(title);
}

const CharCliTitleTier* CharCliTitleTierGet(uint32_t tier)
{
    return s_client->titleTiers.Find(tier);
}

CodedText CharCliTitleTierGetName(uint32_t tier, uint32_t sex, bool isFormatted)
{
    const CharCliTitleTier* found = CharCliTitleTierGet(tier);
    if (!found || found->name.empty())
        return {};
    const CodedText name = ClientText(found->name);
    if (!isFormatted)
        return name;
    return TextEncodeAppend(sex ? TEXT_FEMALE_SUBJECT : TEXT_MALE_SUBJECT, TEXT_TITLE_WITH_RANK,
                            {Str1(name), Str2(CharCliTitleFormatRank(found->flags, found->rank))});
}

CodedText CharCliTitleFormatRank(uint32_t flags, uint32_t rank)
{
    if (flags & TITLE_IN_TENTHS)
        return {TEXT_DECIMAL, Num1(rank / 10), Num2(rank % 10)};
    return {TEXT_NUMBER, Num1(rank)};
}
