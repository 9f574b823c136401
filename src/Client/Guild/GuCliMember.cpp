#include "Base/rtl/Time.h"
#include "Client/Guild/GuCliInt.h"

namespace
{
constexpr size_t NEWS_MOST = 1024;

GuCliMember* FindMember(const char16_t* name)
{
    return s_guild->members.Find([&](const GuCliMember& member) { return member.name == name; });
}

void RemoveMember(uint32_t slot)
{
    s_guild->members.Remove(slot);
    GamePost(GuildMemberRemoved{slot});
}

void RemoveInvitation(uint32_t slot)
{
    s_guild->invitations.Remove(slot);
    GamePost(GuildInvitationRemoved{slot});
}

GuMemberChange& PendingChange()
{
    return s_guild->change ? *s_guild->change : s_guild->change.emplace();
}

struct Receiver
{
    static void On(const In::GuildMemberAdd& in)
    {
        if (in.rank > GUILD_RANK_LEADER)
            return ClientRefuse(in);
        if (const GuCliMember* old = FindMember(in.name))
            RemoveMember(old->slot);
        const GuCliMember* member =
            s_guild->members.Add({.name = std::u16string(in.name),
                                  .displayName = std::u16string(*in.displayName.units ? in.displayName : in.name),
                                  .second = std::u16string(in.second),
                                  .text = std::u16string(in.text),
                                  .isHere = in.isHere != 0,
                                  .secondsAway = in.secondsAway,
                                  .updated = TimeGetMs(),
                                  .rank = in.rank});
        if (!member)
            return ClientRefuse(in);
        GamePost(GuildMemberAdded{member->name.c_str()});
    }
    static void On(const In::GuildMemberRemove& in)
    {
        if (const GuCliMember* member = FindMember(in.name))
            RemoveMember(member->slot);
    }

    static void On(const In::GuildMemberDisplayName& in) { PendingChange().displayName = in.displayName; }
    static void On(const In::GuildMemberText& in) { PendingChange().text = in.text; }
    static void On(const In::GuildMemberValues& in) { PendingChange().presence = in; }
    static void On(const In::GuildMemberRank& in)
    {
        if (in.rank > GUILD_RANK_LEADER)
            return ClientRefuse(in);
        PendingChange().rank = in.rank;
    }
    // For a name that isn't known, the change waits for the next one.
    static void On(const In::GuildMemberCommit& in)
    {
        GuCliMember* member = FindMember(in.name);
        if (!member)
            return;
        if (!s_guild->change)
            return ClientRefuse(in);
        const GuildMemberChanged before{member->name.c_str(), member->updated, member->isHere};
        const GuMemberChange change = *std::exchange(s_guild->change, std::nullopt);
        member->displayName = change.displayName.value_or(member->displayName);
        member->text = change.text.value_or(member->text);
        member->rank = change.rank.value_or(member->rank);
        if (change.presence)
        {
            member->isHere = change.presence->isHere != 0;
            member->secondsAway = change.presence->secondsAway;
            member->updated = TimeGetMs();
        }
        GamePost(before);
    }

    static void On(const In::GuildInvitation& in)
    {
        if (in.category > static_cast<uint32_t>(GuildInvitationKind::MEMBER))
            return ClientRefuse(in);
        const GuCliInvitation* invitation =
            s_guild->invitations.Add({.kind = static_cast<GuildInvitationKind>(in.category),
                                      .guild = in.guid,
                                      .name = std::u16string(in.name),
                                      .tag = std::u16string(in.tag).substr(0, GUILD_TAG),
                                      .inviter = std::u16string(in.inviter),
                                      .received = TimeGetMs(),
                                      .valueV = in.a,
                                      .valueW = in.b});
        if (!invitation)
            return ClientRefuse(in);
        GamePost(GuildInvitationAdded{invitation});
    }
    static void On(const In::GuildInvitationRemove& in)
    {
        const GuCliInvitation* found = s_guild->invitations.Find(
            [&](const GuCliInvitation& invitation)
            { return invitation.guild == in.guid && static_cast<uint32_t>(invitation.kind) == in.category; });
        if (found)
            RemoveInvitation(found->slot);
    }

    static void On(const In::GuildNews& in)
    {
        if (s_guild->news.size() >= NEWS_MOST)
            return ClientRefuse(in);
        s_guild->news.push_back({in.event, std::u16string(in.text)});
        GamePost(GuildNewsAdded{&s_guild->news.back()});
    }
    static void On(const In::GuildResult& in) { GamePost(GuildAnswered{in.transaction, in.result}); }
};
const GameReceiver<Receiver> s_receiver;

template <typename Message>
void AnswerInvitation(uint32_t slot, uint32_t transaction)
{
    if (const GuCliInvitation* invitation = GuCliInviteGet(slot))
        GameSend(Message{.transaction = transaction,
                         .guid = invitation->guild,
                         .category = static_cast<uint32_t>(invitation->kind)});
    else
        GamePost(GuildAnswered{transaction, GUILD_RESULT_GONE});
}
}

void GuDropInvitations(GuildInvitationKind kind, bool withEvents)
{
    uint32_t cursor = 0;
    while (const GuCliInvitation* invitation = s_guild->invitations.Next(cursor))
        if (invitation->kind == kind)
            withEvents ? RemoveInvitation(invitation->slot) : s_guild->invitations.Remove(invitation->slot);
}

const GuCliMember* GuCliMemberGet(uint32_t slot)
{
    return s_guild->members.Get(slot);
}

const GuCliMember* GuCliMemberNext(uint32_t& cursor)
{
    return s_guild->members.Next(cursor);
}

uint32_t GuCliMemberCountRanks3To5()
{
    return s_guild->members.Count([](const GuCliMember& member) { return member.rank >= 3; });
}

const GuCliInvitation* GuCliInviteGet(uint32_t slot)
{
    return s_guild->invitations.Get(slot);
}

const GuCliInvitation* GuCliInviteNext(uint32_t& cursor)
{
    return s_guild->invitations.Next(cursor);
}

uint32_t GuCliInviteGetCount(GuildInvitationKind kind)
{
    return s_guild->invitations.Count([&](const GuCliInvitation& invitation) { return invitation.kind == kind; });
}

const GuCliNews* GuCliEventGet(uint32_t index)
{
    return index < s_guild->news.size() ? &s_guild->news[index] : nullptr;
}

void GuCliSetLeader(const char16_t* name, uint32_t transaction)
{
    GuSend(GUILD_RANK_LEADER, Out::GuildSetLeader{.transaction = transaction, .name = name});
}

void GuCliDemote(const char16_t* name, uint32_t transaction)
{
    GuSend(GUILD_RANK_LEADER, Out::GuildDemote{.transaction = transaction, .name = name});
}

void GuCliPromote(const char16_t* name, uint32_t transaction)
{
    GuSend(GUILD_RANK_OFFICER, Out::GuildPromote{.transaction = transaction, .name = name});
}

void GuCliExpel(const char16_t* name, uint32_t transaction)
{
    GuSend(GUILD_RANK_OFFICER, Out::GuildExpel{.transaction = transaction, .name = name});
}

void GuCliInvite(const char16_t* name, GuildInvitationKind kind, uint32_t transaction)
{
    GuSend(kind == GuildInvitationKind::ALLIANCE ? GUILD_RANK_LEADER : GUILD_RANK_OFFICER,
           Out::GuildInvite{.transaction = transaction, .name = name, .category = static_cast<uint32_t>(kind)});
}

void GuCliInviteTakeBack(const char16_t* name, GuildInvitationKind kind, uint32_t transaction)
{
    GuSend(GUILD_RANK_OFFICER, Out::GuildInvitationTakeBack{
                                   .transaction = transaction, .category = static_cast<uint32_t>(kind), .name = name});
}

void GuCliInviteAccept(uint32_t slot, uint32_t transaction)
{
    AnswerInvitation<Out::GuildInvitationAccept>(slot, transaction);
}

void GuCliInviteDecline(uint32_t slot, uint32_t transaction)
{
    AnswerInvitation<Out::GuildInvitationDecline>(slot, transaction);
}

void GuCliLeave(uint32_t transaction)
{
    GameSend(Out::GuildLeave{.transaction = transaction});
}

void GuCliSetMotd(const char16_t* text, uint32_t transaction)
{
    GuSend(GUILD_RANK_OFFICER, Out::GuildSetMessage{.transaction = transaction, .text = text});
}

void GuCliLeaderRequestByValue(uint32_t value, uint32_t transaction)
{
    GuSend(GUILD_RANK_LEADER, Out::Guild189{.transaction = transaction, .a = value});
}

void GuCliOfficerRequestByName3(const char16_t* name, uint32_t transaction)
{
    GuSend(GUILD_RANK_OFFICER, Out::Guild193{.transaction = transaction, .name = name});
}
