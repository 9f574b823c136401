// Not built yet.
#include "Ui/Windows/Guild/GuRoster.h"

#include "Base/rtl/Str.h"
#include "Base/rtl/Time.h"
#include "Client/Guild/GuCli.h"
#include "Events/GuildEvents.h"
#include "Events/ShellEvents.h"
#include "Events/WindowEvents.h"
#include "Text/Const/ConstTime.h"
#include "Text/Rules/GmName.h"
#include "Text/TextNames.h"
#include "Ui/Controls/UiControls.h"
#include "Ui/Shell/UiWait.h"
#include "Ui/Windows/Common/GmEditField.h"
#include "Ui/Windows/Common/GmPlain.h"
#include "Ui/Windows/Common/GmRows.h"

#include <algorithm>

namespace
{
enum Page : uint32_t
{
    MEMBERS,
    INVITATIONS,
    ALLIANCE,
    NEWS,
    PAGE_COUNT
};
enum : uint32_t
{
    ABOUT,
    PAGES,
    NAME,
    INVITE,
    HALL,
    LEAVE,
    FIRST_DEED,
    ASK = FIRST_DEED + 16
};
constexpr TextId PAGE_NAMES[] = {TEXT_GUILD_MEMBERS, TEXT_GUILD_INVITATIONS_TAB, TEXT_CHANNEL_ALLIANCE, TEXT_NEWS};
constexpr size_t NAME_SIZE = 20;
constexpr uint32_t NOT_HERE = 0xFFA0A0A0;

constexpr FrChild CHILDREN[] = {
    {ABOUT, u"About", &CtlTextMlProc},
    {PAGES, u"Pages", &UiCtlPageProc},
    {NAME, u"EditInvite", &GmEditFieldProc},
    {INVITE, u"BtnInvite", &GmPlusButtonProc},
    {HALL, u"Hall", &UiCtlBtnProc, CTL_BTN_ART, TEXT_GUILD_HALL},
    {LEAVE, u"Leave", &UiCtlBtnProc, CTL_BTN_ART, TEXT_LEAVE_GUILD},
};

// What can be done with the row that is chosen on a page.
struct Deed
{
    Page page;
    const char16_t* name;
    TextId label;
    uint32_t rank;            // that it takes
    TextId question{};        // before what can't be taken back
};
enum : uint32_t
{
    PROMOTE,
    DEMOTE,
    LEAD,
    EXPEL,
    ACCEPT,
    DECLINE,
    LEAVE_ALLIANCE
};
constexpr Deed DEEDS[] = {
    {MEMBERS, u"Promote", TEXT_GUILD_PROMOTE, GUILD_RANK_OFFICER},
    {MEMBERS, u"Demote", TEXT_GUILD_DEMOTE, GUILD_RANK_OFFICER},
    {MEMBERS, u"Lead", TEXT_GUILD_LEAD, GUILD_RANK_LEADER, TEXT_GUILD_LEAD_QUESTION},
    {MEMBERS, u"Expel", TEXT_GUILD_EXPEL, GUILD_RANK_OFFICER, TEXT_GUILD_EXPEL_QUESTION},
    {INVITATIONS, u"Accept", TEXT_ACCEPT, 0},
    {INVITATIONS, u"Decline", TEXT_DECLINE, 0},
    {ALLIANCE, u"LeaveAlliance", TEXT_LEAVE_ALLIANCE, GUILD_RANK_LEADER, TEXT_LEAVE_ALLIANCE_QUESTION},
};
constexpr uint32_t DEED_COUNT = std::size(DEEDS), LEAVE_GUILD = DEED_COUNT;

CodedText Literal(const std::u16string& text)
{
    return {TEXT_STRING, Lit1(text.c_str())};
}

TextId RankName(uint32_t rank)
{
    return rank >= GUILD_RANK_LEADER    ? TextId(TEXT_GUILD_LEADER)
           : rank == GUILD_RANK_OFFICER ? TextId(TEXT_GUILD_OFFICER)
                                        : TextId(TEXT_GUILD_MEMBER);
}

class GuRoster : public GmPlain
{
public:
    void Create();
    void Refresh() override;
    void LimitDeeds();

    void HearDeed(const FrNotifyMsg& in);
    void AnswerQuestion(const UiAnswered& in)
    {
        if (in.yes)
            Do(m_asked);
    }
    void AskToLeave() { Ask(LEAVE_GUILD, TEXT_LEAVE_GUILD_QUESTION); }
    void Whisper(const CtlListDoubleClicked&)
    {
        if (const GuCliMember* member = ChosenMember())
            GamePost(WhisperWanted{std::u16string(member->displayName).c_str()});
    }
    void Invite();
    void Travel()
    {
        if (GuCliGetHostGuildId() != GuildId{})
            GamePost(ReturnWanted{});
        else
            GamePost(GuildTravelWanted{GuCliGetOwnGuid()});
    }

private:
    FrameId List(Page page) const { return CtlPageGet(Child(PAGES), int32_t(page)); }
    const GuCliMember* ChosenMember() const
    {
        const std::optional<uint32_t> slot = GmRowsGetChosen(List(MEMBERS));
        return slot ? GuCliMemberGet(*slot) : nullptr;
    }
    void Ask(uint32_t deed, TextId question);
    void Do(uint32_t deed);
    void ShowAbout();

    uint32_t m_asked = 0;               // the deed
    std::u16string m_name;              // whom it is about; another one may be chosen by then
};

void GuRoster::Create()
{
    FrCreateChildren(Frame(), CHILDREN);
    for (uint32_t page = 0; page < PAGE_COUNT; ++page)
    {
        static constexpr float WIDTHS[] = {0.4f, 0.3f};
        const bool hasColumns = page == MEMBERS;
        CtlPageAdd(Child(PAGES), PAGE_NAMES[page],
                   {.id = page,
                    .proc = &UiCtlListProc,
                    .parameter = CtlListColumns{hasColumns ? std::span<const float>(WIDTHS) : std::span<const float>()}});
    }
    for (uint32_t deed = 0; deed < DEED_COUNT; ++deed)
        FrCreate(Frame(), {.id = FIRST_DEED + deed,
                           .proc = &UiCtlBtnProc,
                           .style = CTL_BTN_ART,
                           .parameter = DEEDS[deed].label,
                           .name = DEEDS[deed].name});
    FrFormApply(Frame(), u"GuRoster");
    FrSendMessage(Child(NAME), CtlEditHintMsg{TEXT_INVITE_WHOM});
    FrSendMessage(Child(NAME), CtlEditLimitMsg{NAME_SIZE});
    CtlPageShow(Child(PAGES), GuCliGetOwnGuildId() == GuildId{} ? INVITATIONS : MEMBERS);
}

void GuRoster::Refresh()
{
    ShowAbout();
    uint32_t cursor = 0;
    {
        GmRows rows(List(MEMBERS));
        while (const GuCliMember* member = GuCliMemberNext(cursor))
        {
            const uint32_t gone = member->valueS + (TimeGetMs() - member->updated) / 1000;
            rows.Add(member->slot,
                     {Literal(member->displayName), RankName(member->rank),
                      member->valueU ? CodedText(TEXT_GUILD_IS_HERE) : ConstTimeFormatSpan(gone)},
                     member->valueU ? 0 : NOT_HERE);
        }
    }
    {
        GmRows rows(List(INVITATIONS));
        for (cursor = 0; const GuCliInvitation* invitation = GuCliInviteNext(cursor);)
            if (invitation->kind != GuCliInvitationKind::OTHER)
                rows.Add(invitation->slot,
                         {{TEXT_PARTY_WITH_TAG, Lit1(invitation->name.c_str()), Lit2(invitation->tag.c_str())}});
    }
    {
        GmRows rows(List(ALLIANCE));
        for (const GuCliAlly* ally = GuCliAllianceNext(nullptr); ally; ally = GuCliAllianceNext(ally))
            if (const char16_t* name = GuCliGuildGetName(ally->guild))
                rows.Add(IdNumber(ally->guild), {{TEXT_STRING, Lit1(name)}});
    }
    {
        GmRows rows(List(NEWS));
        for (uint32_t i = 0; const GuCliNews* news = GuCliEventGet(i); ++i)
            rows.Add(i, {Literal(news->text)});
    }
    LimitDeeds();
}

void GuRoster::ShowAbout()
{
    const char16_t* name = GuCliGuildGetName({});
    const char16_t* message = GuCliGetMotd();
    const char16_t* tag = GuCliGuildGetTag({});
    CodedText about = TEXT_NO_GUILD;
    if (GuCliGetOwnGuildId() != GuildId{} && name)
        about = TextJoin({TEXT_PARTY_WITH_TAG, Lit1(name), Lit2(tag ? tag : u"")}, TEXT_LINE_BREAK,
                         {TEXT_STRING, Lit1(message ? message : u"")});
    CtlTextMlSetText(Child(ABOUT), about);
}

// Only what belongs to the page is seen, and only what the rank allows can be clicked.
void GuRoster::LimitDeeds()
{
    const int32_t page = CtlPageGetShown(Child(PAGES));
    const bool hasGuild = GuCliGetOwnGuildId() != GuildId{};
    const uint32_t rank = hasGuild ? GuCliGetOwnRank() : 0;
    for (uint32_t deed = 0; deed < DEED_COUNT; ++deed)
    {
        const Deed& row = DEEDS[deed];
        const bool isChosen = GmRowsGetChosen(List(row.page)).has_value() || deed == LEAVE_ALLIANCE;
        FrShow(Child(FIRST_DEED + deed), int32_t(row.page) == page);
        FrEnable(Child(FIRST_DEED + deed), isChosen && rank >= row.rank);
    }
    for (const uint32_t child : {NAME, INVITE})
    {
        FrShow(Child(child), page == MEMBERS);
        FrEnable(Child(child), rank >= GUILD_RANK_OFFICER);
    }
    FrEnable(Child(LEAVE), hasGuild);
    FrEnable(Child(HALL), hasGuild && GuCliGuildGetStatus({}) >= GUILD_HAS_HALL);
}

// --- The player ---

void GuRoster::HearDeed(const FrNotifyMsg& in)
{
    const uint32_t deed = in.child - FIRST_DEED;
    if (deed >= DEED_COUNT || !in.As<CtlClicked>())
        return;
    if (const GuCliMember* member = ChosenMember())
        m_name = member->name;
    if (DEEDS[deed].question != TEXT_NONE)
        Ask(deed, DEEDS[deed].question);
    else
        Do(deed);
}

void GuRoster::Ask(uint32_t deed, TextId question)
{
    m_asked = deed;
    UiAsk(Frame(), ASK, TextEncodeString(question, {Lit1(m_name.c_str())}));
}

void GuRoster::Do(uint32_t deed)
{
    const std::optional<uint32_t> invitation = GmRowsGetChosen(List(INVITATIONS));
    if (deed < DEED_COUNT)
        FrEnable(Child(FIRST_DEED + deed), false);     // until the answer
    switch (deed)
    {
    case PROMOTE:
        return GuCliPromote(m_name.c_str(), deed);
    case DEMOTE:
        return GuCliDemote(m_name.c_str(), deed);
    case LEAD:
        return GuCliSetLeader(m_name.c_str(), deed);
    case EXPEL:
        return GuCliExpel(m_name.c_str(), deed);
    case ACCEPT:
        return invitation ? GuCliInviteAccept(*invitation, deed) : void();
    case DECLINE:
        return invitation ? GuCliInviteDecline(*invitation, deed) : void();
    case LEAVE_ALLIANCE:
        return GuCliAllianceLeave(deed);
    case LEAVE_GUILD:
        return GuCliLeave(deed);
    }
}

void GuRoster::Invite()
{
    char16_t name[NAME_SIZE];
    StrCopyW(name, std::u16string(CtlEditGetText(Child(NAME))).c_str(), std::size(name));
    GmNameNormalize(name);
    if (!*name)
        return;
    FrEnable(Child(INVITE), false);
    CtlEditSetText(Child(NAME), u"");
    GuCliInvite(name, GuCliInvitationKind::MEMBER, DEED_COUNT);
}

template <typename Event>
constexpr FrRow<GuRoster> CHANGES = FrHear<Event, &GuRoster::Later>;

constexpr FrRow<GuRoster> ROWS[] = {
    FrOn<FrCreateMsg, &GuRoster::Create>,
    // the player
    FrFrom<PAGES, CtlChanged, &GuRoster::LimitDeeds>,
    FrFrom<PAGES, CtlListSelected, &GuRoster::LimitDeeds>,
    FrFrom<PAGES, CtlListDoubleClicked, &GuRoster::Whisper>,
    FrFrom<NAME, CtlEditEntered, &GuRoster::Invite>,
    FrFrom<INVITE, CtlClicked, &GuRoster::Invite>,
    FrFrom<HALL, CtlClicked, &GuRoster::Travel>,
    FrFrom<LEAVE, CtlClicked, &GuRoster::AskToLeave>,
    FrFrom<ASK, UiAnswered, &GuRoster::AnswerQuestion>,
    FrOn<FrNotifyMsg, &GuRoster::HearDeed>,
    // what changes
    CHANGES<OwnGuildSet>,
    CHANGES<OwnGuildCleared>,
    CHANGES<OwnGuildRankChanged>,
    CHANGES<GuildHallChanged>,
    CHANGES<GuildMessageChanged>,
    CHANGES<GuildDescribedInFull>,
    CHANGES<GuildStatusChanged>,
    CHANGES<GuildNewsAdded>,
    CHANGES<GuildInvitationAdded>,
    CHANGES<GuildInvitationRemoved>,
    CHANGES<GuildMemberAdded>,
    CHANGES<GuildMemberRemoved>,
    CHANGES<GuildMemberChanged>,
    CHANGES<GuildAnswered>,
    CHANGES<AllianceGuildAdded>,
    CHANGES<AllianceGuildRemoved>,
    CHANGES<AllianceCleared>,
};
}

constinit const FrClass GuRosterProc = {.rows = ROWS, .base = &CtlDefProc};
