#include "Ui/Game/Guild/GuDeed.h"

#include "Base/rtl/Str.h"
#include "Client/Guild/GuCli.h"
#include "Messages/GuildResult.h"
#include "Text/Rules/GmName.h"
#include "Text/TextNames.h"

namespace
{
using Kind = GuildInvitationKind;

// As names of people are written.
std::u16string Person(const GuSubject& subject)
{
    char16_t name[20];
    StrCopyW(name, subject.text.c_str(), std::size(name));
    GmNameNormalize(name);
    return name;
}

constexpr GuDeed DEEDS[] = {
    {GuPage::MEMBERS, u"Invite", TEXT_INVITE, GUILD_RANK_OFFICER, GuNeeds::TEXT,
     [](const GuSubject& subject, uint32_t deed) { GuCliInvite(Person(subject).c_str(), Kind::MEMBER, deed); },
     TEXT_NONE, 0, TEXT_GUILD_INVITATION_SENT},
    {GuPage::MEMBERS, u"TakeBack", TEXT_TAKE_BACK, GUILD_RANK_OFFICER, GuNeeds::TEXT,
     [](const GuSubject& subject, uint32_t deed) { GuCliInviteTakeBack(Person(subject).c_str(), Kind::MEMBER, deed); },
     TEXT_NONE, 0, TEXT_GUILD_INVITATION_BACK},
    {GuPage::MEMBERS, u"Promote", TEXT_GUILD_PROMOTE, GUILD_RANK_OFFICER, GuNeeds::ROW,
     [](const GuSubject& subject, uint32_t deed) { GuCliPromote(subject.member.c_str(), deed); }, TEXT_NONE, 1},
    {GuPage::MEMBERS, u"Demote", TEXT_GUILD_DEMOTE, GUILD_RANK_LEADER, GuNeeds::ROW,
     [](const GuSubject& subject, uint32_t deed) { GuCliDemote(subject.member.c_str(), deed); }, TEXT_NONE, -1},
    {GuPage::MEMBERS, u"Lead", TEXT_GUILD_LEAD, GUILD_RANK_LEADER, GuNeeds::ROW,
     [](const GuSubject& subject, uint32_t deed) { GuCliSetLeader(subject.member.c_str(), deed); },
     TEXT_GUILD_LEAD_QUESTION},
    {GuPage::MEMBERS, u"Expel", TEXT_GUILD_EXPEL, GUILD_RANK_OFFICER, GuNeeds::ROW,
     [](const GuSubject& subject, uint32_t deed) { GuCliExpel(subject.member.c_str(), deed); },
     TEXT_GUILD_EXPEL_QUESTION},
    {GuPage::INVITATIONS, u"Accept", TEXT_ACCEPT, 0, GuNeeds::ROW,
     [](const GuSubject& subject, uint32_t deed) { GuCliInviteAccept(subject.invitation, deed); }},
    {GuPage::INVITATIONS, u"Decline", TEXT_DECLINE, 0, GuNeeds::ROW,
     [](const GuSubject& subject, uint32_t deed) { GuCliInviteDecline(subject.invitation, deed); }},
    {GuPage::ALLIANCE, u"InviteGuild", TEXT_INVITE, GUILD_RANK_LEADER, GuNeeds::TEXT,
     [](const GuSubject& subject, uint32_t deed) { GuCliInvite(subject.text.c_str(), Kind::ALLIANCE, deed); },
     TEXT_NONE, 0, TEXT_GUILD_INVITATION_SENT},
    {GuPage::ALLIANCE, u"TakeBackGuild", TEXT_TAKE_BACK, GUILD_RANK_OFFICER, GuNeeds::TEXT,
     [](const GuSubject& subject, uint32_t deed) { GuCliInviteTakeBack(subject.text.c_str(), Kind::ALLIANCE, deed); },
     TEXT_NONE, 0, TEXT_GUILD_INVITATION_BACK},
    {GuPage::ALLIANCE, u"LeaveAlliance", TEXT_LEAVE_ALLIANCE, GUILD_RANK_LEADER, GuNeeds::NOTHING,
     [](const GuSubject&, uint32_t deed) { GuCliAllianceLeave(deed); }, TEXT_LEAVE_ALLIANCE_QUESTION},
    {GuPage::NEWS, u"Post", TEXT_GUILD_POST, GUILD_RANK_OFFICER, GuNeeds::ANY_TEXT,
     [](const GuSubject& subject, uint32_t deed) { GuCliSetMotd(subject.text.c_str(), deed); }},
    {GuPage::ALL, u"Leave", TEXT_LEAVE_GUILD, 0, GuNeeds::NOTHING,
     [](const GuSubject&, uint32_t deed) { GuCliLeave(deed); }, TEXT_LEAVE_GUILD_QUESTION},
};
}

std::span<const GuDeed> GuDeedGetAll()
{
    return DEEDS;
}

CodedText GuDeedGetAnswer(uint32_t deed, uint32_t result)
{
    switch (result)
    {
    case GUILD_RESULT_DONE:
        return deed < std::size(DEEDS) && DEEDS[deed].done != TEXT_NONE ? CodedText(DEEDS[deed].done) : CodedText();
    case GUILD_RESULT_TOLD:
        return {};
    case GUILD_RESULT_GONE:
        return TEXT_GUILD_INVITATION_GONE;
    case GUILD_RESULT_RANK_TOO_LOW:
        return TEXT_GUILD_RANK_TOO_LOW;
    default:
        return TEXT_GUILD_NOT_NOW;
    }
}
