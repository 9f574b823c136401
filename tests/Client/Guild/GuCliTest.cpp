#include "Client/Guild/GuCli.h"
#include "Client/Chat/CtChat.h"
#include "Client/ClientRun.h"
#include "Events/GuildEvents.h"
#include "Messages/GuildMsg.h"
#include "Text/TextNames.h"

namespace
{
constexpr GuildId OWN{1}, LEADER{2}, THIRD{3};
constexpr GuCliGuid OWN_GUID{1}, LEADER_GUID{2}, THIRD_GUID{3};
enum Rank : uint32_t
{
    GUEST = 1,
    MEMBER = 2,
    LEADS = 3
};

class GuCli : public ClientRun
{
protected:
    GuCli()
    {
        DescribeAll();
        Events();
    }
    void Describe(GuildId guild, const GuCliGuid& guid, uint32_t points = 10)
    {
        Receive(In::GuildDescribe{.guild = guild,
                                  .guid = guid,
                                  .name = u"Home",
                                  .tag = u"HOMES",
                                  .status = GUILD_HAS_EMBLEM,
                                  .faction = 1,
                                  .points = points});
    }
    void DescribeAll()
    {
        Describe(OWN, OWN_GUID);
        Describe(LEADER, LEADER_GUID, 200);
        Describe(THIRD, THIRD_GUID, 3000);
        Receive(In::OwnGuild{.guild = OWN, .guid = OWN_GUID, .rank = GUILD_RANK_LEADER});
    }
    void Ally(GuildId guild, const GuCliGuid& guid, uint32_t rank)
    {
        Receive(In::AllianceAdd{.guild = guild, .guid = guid, .rank = rank});
    }
    void AddMember(const char16_t* name, uint32_t rank = 0)
    {
        Receive(In::GuildMemberAdd{.name = name, .displayName = u"", .second = u"", .text = u"", .rank = rank});
    }
};
}

TEST_F(GuCli, ANumberMayBecomeAnotherGuilds)
{
    EXPECT_EQ(std::u16string(GuCliGuildGetTag({})), u"HOME");
    Receive(In::GuildValueP{.guild = OWN, .value = 7});
    Receive(In::GuildValueP{.guild = LEADER, .value = 8});
    EXPECT_EQ(Events(), "OwnGuildValueP");
    Describe(LEADER, LEADER_GUID);
    EXPECT_EQ(GuCliGuildGetValueP(LEADER), 8u);
    Describe(LEADER, THIRD_GUID);
    EXPECT_EQ(GuCliGuildGetValueP(LEADER), 0u);
    Events();

    Receive(In::GuildHall{.map = MapId{5}});
    EXPECT_EQ(GuCliGetGuildHallMap(), MISSION_NONE);
    Receive(In::GuildStatus{.guild = OWN, .status = GUILD_HAS_HALL});
    EXPECT_EQ(GuCliGetGuildHallMap(), MapId{5});
    Receive(In::GuildStatus{.guild = OWN, .status = GUILD_HAS_EMBLEM - 1});
    EXPECT_FALSE(GuCliGuildGetTabard({}));

    for (const uint32_t value : {9u, 5u})
        Receive(In::GuildTravelValue{.value = value});
    EXPECT_EQ(GuCliGetTravelValue(), 9u);
    Receive(In::GuildMessage{.text = u"Welcome", .author = u"Mira"});
    EXPECT_EQ(Events(), "GuildHallChanged GuildStatusChanged GuildStatusChanged ChatLine GuildMessageChanged");
    Receive(In::GuildReset{});
    EXPECT_EQ(GuCliGuildGetName({}), nullptr);
    EXPECT_EQ(GuCliGetTravelValue(), 0u);
}

TEST_F(GuCli, TheMessageIsShownOnceForAllMaps)
{
    CtChatInit();
    const auto hear = [&](const char16_t* text)
    {
        Receive(In::GuildMessage{.text = text, .author = u"Mira"});
        return Events();
    };
    EXPECT_EQ(hear(u"Welcome"), "ChatLine GuildMessageChanged");
    CtChatLogAdd(CHAT_GAME, {TEXT_CHAT_MARKUP, Lit1(u"Mira"), Lit2(u"Welcome")});
    GuCliMapLeave();
    Receive(In::GuildReset{});
    DescribeAll();
    Events();
    EXPECT_EQ(hear(u"Welcome"), "GuildMessageChanged");
    for (const char16_t* news : {u"To arms", u"Welcome"})
        EXPECT_EQ(hear(news), "ChatLine GuildMessageChanged");
    Receive(In::GuildReset{});
    DescribeAll();
    Events();
    EXPECT_EQ(hear(u"Willkommen"), "GuildMessageChanged") << "the language has changed";
    EXPECT_EQ(hear(u""), "GuildMessageChanged");
    EXPECT_EQ(hear(u"Welcome"), "ChatLine GuildMessageChanged");
    CtChatExit();
}

TEST_F(GuCli, MembersChangeAtOnce)
{
    AddMember(u"Mira", 3);
    AddMember(u"Ana");
    AddMember(u"Mira", 3);
    AddMember(u"Tomas", 6);     // no such rank
    EXPECT_EQ(Events(), "GuildMemberAdded GuildMemberAdded GuildMemberRemoved GuildMemberAdded");
    EXPECT_EQ(std::u16string(GuCliMemberGet(1)->displayName), u"Mira");

    Receive(In::GuildMemberCommit{.name = u"Ana"});     // nothing was said
    Receive(In::GuildMemberRank{.rank = 4});
    Receive(In::GuildMemberValues{.secondsAway = 2, .isHere = 1});
    EXPECT_EQ(GuCliMemberCountRanks3To5(), 1u);
    Receive(In::GuildMemberCommit{.name = u"Nobody"});
    EXPECT_EQ(Events(), "");
    Receive(In::GuildMemberCommit{.name = u"Ana"});
    EXPECT_FALSE(Events<GuildMemberChanged>().back().isHere) << "as it was";
    EXPECT_EQ(GuCliMemberCountRanks3To5(), 2u);
    EXPECT_TRUE(GuCliMemberGet(2)->isHere);
    Receive(In::GuildMemberRemove{.name = u"Mira"});
    uint32_t cursor = 0;
    EXPECT_EQ(GuCliMemberNext(cursor)->slot, 2u);
    EXPECT_FALSE(GuCliMemberNext(cursor));
}

TEST_F(GuCli, AServerDescribesSoManyGuildsAndNoMore)
{
    constexpr GuildId FIRST{10}, LAST{9999};
    Ally(LEADER, LEADER_GUID, LEADS);
    for (uint32_t i = IdNumber(FIRST); i <= IdNumber(LAST); ++i)
        Describe(GuildId{i}, THIRD_GUID);
    EXPECT_LT(GuCliGuildEnum().size(), 5000u);
    EXPECT_FALSE(GuCliGuildGetTag(FIRST));
    for (const GuildId guild : {OWN, LEADER, LAST})
        EXPECT_TRUE(GuCliGuildGetTag(guild)) << IdNumber(guild);
}

// The open window lists them all anew with each change.
TEST_F(GuCli, AServerNamesSoManyMembersAndNoMore)
{
    for (char16_t i = 0; i < 2000; ++i)
        AddMember(std::u16string(1, char16_t(0x4E00 + i)).c_str());
    uint32_t cursor = 0, count = 0;
    while (GuCliMemberNext(cursor))
        ++count;
    EXPECT_EQ(count, 1024u);
}

TEST_F(GuCli, RequestsNeedTheirRank)
{
    Receive(
        In::GuildInvitation{.guid = THIRD_GUID, .name = u"Third", .tag = u"THREE", .inviter = u"Ana", .category = 0});
    Receive(In::GuildInvitation{.guid = THIRD_GUID, .name = u"", .tag = u"", .inviter = u"", .category = 3});
    GuCliInviteAccept(1, 70);
    EXPECT_EQ(Sent<Out::GuildInvitationAccept>().guid, THIRD_GUID);
    Ally(LEADER, LEADER_GUID, MEMBER);
    EXPECT_EQ(GuCliInviteGetCount(GuildInvitationKind::ALLIANCE), 0u) << "an alliance has begun";
    GuCliInviteAccept(1, 71);
    EXPECT_EQ(Events<GuildAnswered>().back().result, 17u);

    GuCliDemote(u"Ana", 72);
    Sent<Out::GuildDemote>();
    Receive(In::OwnGuildRank{.rank = GUILD_RANK_OFFICER});
    GuCliExpel(u"Ana", 73);
    Sent<Out::GuildExpel>();
    GuCliDemote(u"Ana", 74);
    const GuildAnswered refused = Events<GuildAnswered>().back();
    EXPECT_EQ(refused.transaction, 74u);
    EXPECT_EQ(refused.result, 25u);
    EXPECT_FALSE(IsAnythingSent());
}

TEST_F(GuCli, AnAllianceOutlivesTheMap)
{
    EXPECT_TRUE(GuCliIsAllianceLeader());
    GuCliAllianceLeave(80);
    EXPECT_FALSE(IsAnythingSent()) << "there is none";
    Ally(THIRD, THIRD_GUID, MEMBER);
    Ally(LEADER, LEADER_GUID, LEADS);
    Ally(GuildId{9}, GuCliGuid{9}, GUEST);     // isn't here
    EXPECT_EQ(Events(), "AllianceGuildAdded AllianceGuildRemoved AllianceGuildAdded");
    EXPECT_EQ(GuCliGetAllianceLeaderId(), LEADER);
    EXPECT_EQ(GuCliGetAllianceFaction().points, 3200u);
    EXPECT_EQ(GuCliAllianceNext(GuCliAllianceNext(nullptr))->guild, THIRD);

    GuCliMapLeave();
    EXPECT_EQ(GuCliAllianceNext(nullptr)->guild, GuildId{});
    EXPECT_EQ(GuCliAllianceGetRank({}), 0u);
    Receive(In::AllianceRemove{.guid = THIRD_GUID});     // before its guild or the own one has a number again
    EXPECT_EQ(GuCliAllianceNext(nullptr)->guid, LEADER_GUID);
    DescribeAll();
    EXPECT_EQ(GuCliGetAllianceLeaderId(), LEADER);
    EXPECT_TRUE(GuCliGuildIsAllied(LEADER));

    Events();
    Receive(In::AllianceRemove{.guid = OWN_GUID});
    EXPECT_EQ(Events(), "AllianceCleared AllianceGuildAdded");
    EXPECT_EQ(GuCliGetAllianceLeaderId(), OWN);
    EXPECT_FALSE(GuCliGuildIsAllied(LEADER));
}

TEST_F(GuCli, MapHoldersAreSeenWhenTheirListIsWhole)
{
    for (const uint32_t map : {7u, 5u, 6u})
        Receive(In::MapHolderAdd{
            .map = MapId{map}, .name = u"Home", .tag = u"HOMES", .emblem = {.design = static_cast<uint32_t>(map)}});
    Receive(In::MapHolderAdd{.map = MapId{8}, .side = 2, .name = u"", .tag = u""});
    EXPECT_FALSE(GuCliMapHolderFind(MapId{5}));
    Receive(In::MapHoldersEnd{.b = 3});
    ASSERT_TRUE(GuCliMapHolderFind(MapId{5}));
    EXPECT_EQ(std::u16string(GuCliMapHolderFind(MapId{5})->tag), u"HOME");
    EXPECT_FALSE(GuCliMapHolderFind(MapId{8}));
    Receive(In::MapHolderAdd{.map = MapId{8}, .name = u"", .tag = u""});
    Receive(In::MapHoldersEnd{});
    EXPECT_FALSE(GuCliMapHolderFind(MapId{5}));
}
