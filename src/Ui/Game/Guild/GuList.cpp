#include "Ui/Game/Guild/GuList.h"

#include "Base/rtl/Time.h"
#include "Client/Guild/GuCli.h"
#include "Text/Const/ConstChar.h"
#include "Text/Const/ConstTime.h"
#include "Text/TextNames.h"
#include "Ui/BareControls/CtlColor.h"
#include "Ui/Game/Shared/Window/GmRows.h"

#include <algorithm>
#include <functional>
#include <tuple>
#include <vector>

namespace
{
constexpr uint32_t FACTIONS = 4;

CodedText Literal(const std::u16string& text)
{
    return {TEXT_STRING, Lit1(text.c_str())};
}

TextId RankName(uint32_t rank)
{
    constexpr TextId NAMES[] = {TEXT_GUILD_NEWCOMER, TEXT_GUILD_NEWCOMER, TEXT_GUILD_MEMBER,
                                TEXT_GUILD_SENIOR,   TEXT_GUILD_OFFICER,  TEXT_GUILD_LEADER};
    static_assert(std::size(NAMES) == GUILD_RANK_LEADER + 1);
    return NAMES[std::min<uint32_t>(rank, GUILD_RANK_LEADER)];
}

uint32_t CountRows(FrameId list)
{
    return FrSendMessage(list, CtlListGetCountMsg{}).count;
}

void AddInvitations(FrameId list)
{
    GmRows rows(list);
    uint32_t cursor = 0;
    while (const GuCliInvitation* invitation = GuCliInviteNext(cursor))
    {
        const char16_t *name = invitation->name.c_str(), *inviter = invitation->inviter.c_str();
        if (invitation->kind == GuildInvitationKind::ALLIANCE)
            rows.Add(invitation->slot, {{TEXT_ALLIANCE_INVITATION, Lit1(name)}});
        else if (invitation->kind == GuildInvitationKind::MEMBER)
            rows.Add(invitation->slot, {{TEXT_GUILD_INVITATION, Lit1(inviter), Lit2(name)}});
    }
}

// Those who are here, and of them the highest.
bool ComesBefore(const GuCliMember* a, const GuCliMember* b)
{
    return std::make_tuple(!a->isHere, b->rank, std::ref(a->name)) <
           std::make_tuple(!b->isHere, a->rank, std::ref(b->name));
}
}

void GuListMembers(FrameId list)
{
    std::vector<const GuCliMember*> members;
    uint32_t cursor = 0;
    while (const GuCliMember* member = GuCliMemberNext(cursor))
        members.push_back(member);
    std::ranges::stable_sort(members, ComesBefore);
    GmRows rows(list);
    for (const GuCliMember* member : members)
    {
        const uint32_t gone = member->secondsAway + TimeDiff(TimeGetMs(), member->updated) / 1000;
        rows.Add(member->slot,
                 {Literal(member->name), Literal(member->displayName), RankName(member->rank),
                  member->isHere ? CodedText(TEXT_GUILD_IS_HERE) : ConstTimeFormatSpan(gone)},
                 member->isHere ? 0 : CTL_COLOR_DISABLED);
    }
}

// One that comes alone is chosen. Of those that stay when others go none is: the next click may still be about the others.
void GuListInvitations(FrameId list)
{
    const bool wasEmpty = !CountRows(list);
    AddInvitations(list);
    if (wasEmpty && CountRows(list) == 1)
        CtlListSelect(list, 0);
}

void GuListAllies(FrameId list)
{
    GmRows rows(list);
    for (const GuCliAlly* ally = GuCliAllianceNext(nullptr); ally; ally = GuCliAllianceNext(ally))
    {
        const char16_t* name = ally->guild == GuildId{} ? nullptr : GuCliGuildGetName(ally->guild);
        const GuCliFaction faction = GuCliGuildGetFaction(ally->guild);
        const bool hasFaction = faction.faction < FACTIONS;
        if (name)
            rows.Add(IdNumber(ally->guild),
                     {{TEXT_PARTY_WITH_TAG, Lit1(name), Lit2(GuCliGuildGetTag(ally->guild))},
                      hasFaction ? ConstCharGetFactionText(faction.faction) : TextId(TEXT_EMPTY),
                      hasFaction ? CodedText(TEXT_NUMBER, Num1(faction.points)) : CodedText(TEXT_EMPTY)});
    }
}

void GuListNews(FrameId list)
{
    GmRows rows(list);
    uint32_t count = 0;
    while (GuCliEventGet(count))
        ++count;
    while (count-- > 0)
        rows.Add(count, {Literal(GuCliEventGet(count)->text)});
}
