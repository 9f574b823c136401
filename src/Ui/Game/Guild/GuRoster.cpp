#include "Ui/Game/Guild/GuRoster.h"

#include "Client/Chat/CommCli.h"
#include "Client/Guild/GuCli.h"
#include "Client/Mission/MsCli.h"
#include "Client/Party/PyCli.h"
#include "Events/GuildEvents.h"
#include "Events/ShellEvents.h"
#include "Events/WindowEvents.h"
#include "Text/TextNames.h"
#include "Ui/Game/Guild/GuDeed.h"
#include "Ui/Game/Guild/GuList.h"
#include "Ui/Game/Shared/Window/GmAwait.h"
#include "Ui/Game/Shared/Window/GmEditField.h"
#include "Ui/Game/Shared/Window/GmPlain.h"
#include "Ui/Game/Shared/Window/GmRows.h"
#include "Ui/GameControls/UiControls.h"
#include "Ui/GameControls/UiTabard.h"
#include "Ui/Shell/UiWait.h"

#include <algorithm>

namespace
{
constexpr uint32_t PAGE_COUNT = uint32_t(GuPage::ALL);
enum : uint32_t
{
    CAPE,
    ABOUT,
    PAGES,
    HALL,
    ASK,
    ASK_TRAVEL,
    TOLD,
    FIRST_EDIT,
    FIRST_DEED = FIRST_EDIT + PAGE_COUNT
};
constexpr FrChild CHILDREN[] = {
    {CAPE, u"Cape", &UiTabardProc},
    {ABOUT, u"About", &CtlTextMlProc},
    {PAGES, u"Pages", &UiCtlPageProc},
    {HALL, u"Hall", &UiCtlBtnProc, CTL_BTN_ART, TEXT_GUILD_HALL},
};

struct Page
{
    TextId label;
    const char16_t* edit = nullptr;     // what can be written down there
    TextId hint{};
    uint32_t size = 0;
};
constexpr Page PAGE_ROWS[PAGE_COUNT] = {
    {TEXT_GUILD_MEMBERS, u"EditInvite", TEXT_INVITE_WHOM, 20},
    {TEXT_GUILD_INVITATIONS_TAB},
    {TEXT_CHANNEL_ALLIANCE, u"EditGuild", TEXT_INVITE_WHICH_GUILD, 32},
    {TEXT_NEWS, u"EditMessage", TEXT_MESSAGE_FOR_ALL, 256},
};

bool HasGuild()
{
    return GuCliGetOwnGuildId() != GuildId{};
}

class GuRoster : public GmPlain
{
public:
    void Create();
    void Refresh() override;
    void LimitDeeds();

    // --- The player ---
    void Hear(const FrNotifyMsg& in);
    void AnswerQuestion(const UiAnswered& in)
    {
        if (in.yes)
            Request(m_deed);
    }
    void Whisper(const CtlListDoubleClicked&)
    {
        const GuCliMember* member = ChosenMember();
        if (member && ShownPage() == GuPage::MEMBERS)
            GamePost(WhisperWanted{std::u16string(member->displayName).c_str()});
    }
    void AskTravel()
    {
        if (PyCliTravelLeavesParty())
            UiAsk(Frame(), ASK_TRAVEL, TEXT_TRAVEL_LEAVES_PARTY, {.yes = TEXT_TRAVEL, .no = TEXT_CANCEL});
        else
            Travel({.yes = true});
    }
    void Travel(const UiAnswered& in)
    {
        if (!in.yes)
            return;
        if (IsInHall())
            GamePost(DefaultTravelWanted{});
        else
            GamePost(GuildTravelWanted{GuCliGetOwnGuid()});
    }
    // Whoever comes next gets the slot, perhaps before the list shows who has gone: nobody chose that one.
    void LoseMember(const GuildMemberRemoved& in) { LoseRow(GuPage::MEMBERS, in.slot); }
    void LoseInvitation(const GuildInvitationRemoved& in) { LoseRow(GuPage::INVITATIONS, in.slot); }
    void TellAnswer(const GuildAnswered& in)
    {
        if (const CodedText answer = GuDeedGetAnswer(in.transaction, in.result))
            CommCliShowText(CHAT_GAME, answer);
        Later();
    }

private:
    FrameId List(GuPage page) const { return CtlPageGet(Child(PAGES), int32_t(page)); }
    FrameId Edit(GuPage page) const { return Child(FIRST_EDIT + uint32_t(page)); }
    GuPage ShownPage() const { return GuPage(CtlPageGetShown(Child(PAGES))); }
    void LoseRow(GuPage page, uint32_t slot)
    {
        if (GmRowsGetChosen(List(page)) == slot)
            CtlListSelect(List(page), -1);
        Later();
    }
    const GuCliMember* ChosenMember() const
    {
        const std::optional<uint32_t> slot = GmRowsGetChosen(List(GuPage::MEMBERS));
        return slot ? GuCliMemberGet(*slot) : nullptr;
    }
    static bool IsInHall() { return HasGuild() && MsCliGetMapId() == GuCliGetGuildHallMap(); }
    static bool IsLastMember()
    {
        uint32_t cursor = 0;
        return GuCliMemberNext(cursor) && !GuCliMemberNext(cursor);
    }
    // Until another one leads.
    static bool MustStay() { return GuCliGetOwnRank() == GUILD_RANK_LEADER && !IsLastMember(); }
    bool CanDo(const GuDeed& deed) const;
    void Want(uint32_t deed);
    void Request(uint32_t deed);

    void ShowAbout();

    bool m_hasGuild = false;
    uint32_t m_deed = 0;     // that the player was asked about, and whom he meant; another one may be chosen by then
    GuSubject m_subject;
};

void GuRoster::Create()
{
    constexpr float MEMBERS[] = {0.24f, 0.24f, 0.29f}, ALLIANCE[] = {0.5f, 0.35f};
    const auto head = [](uint32_t column, TextId text)
    { return CtlListCellDesc{.fields = CTL_LIST_TEXT, .column = column, .text = text}; };
    const CtlListCellDesc header[] = {head(0, TEXT_NAME), head(1, TEXT_CHARACTER), head(2, TEXT_STAT_RANK),
                                      head(3, TEXT_LAST_HERE)};
    const CtlListCellDesc allianceHeader[] = {head(0, TEXT_GUILD), head(1, TEXT_ALLIANCES), head(2, TEXT_SCORE_POINTS)};
    FrCreateChildren(Frame(), CHILDREN);
    for (uint32_t page = 0; page < PAGE_COUNT; ++page)
    {
        const Page& row = PAGE_ROWS[page];
        const bool hasMembers = GuPage(page) == GuPage::MEMBERS;
        const CtlListColumns columns = hasMembers                         ? CtlListColumns{MEMBERS, header}
                                       : GuPage(page) == GuPage::ALLIANCE ? CtlListColumns{ALLIANCE, allianceHeader}
                                                                          : CtlListColumns{};
        CtlPageAdd(Child(PAGES), row.label,
                   {.id = page,
                    .proc = &UiCtlListProc,
                    .style = columns.header.empty() ? 0u : CTL_LIST_HEADER,
                    .parameter = columns});
        if (!row.edit)
            continue;
        const FrameId edit = FrCreate(
            Frame(), {.id = FIRST_EDIT + page, .proc = &GmEditFieldProc, .style = CTL_EDIT_IME, .name = row.edit});
        FrSendMessage(edit, CtlEditHintMsg{row.hint});
        FrSendMessage(edit, CtlEditLimitMsg{row.size});
    }
    for (uint32_t id = FIRST_DEED; const GuDeed& deed : GuDeedGetAll())
        FrCreate(Frame(),
                 {.id = id++, .proc = &UiCtlBtnProc, .style = CTL_BTN_ART, .parameter = deed.label, .name = deed.name});
    FrFormApply(Frame(), u"GuRoster");
    CtlPageShow(Child(PAGES), int32_t(GuPage::INVITATIONS));
}

// --- What there is ---

void GuRoster::Refresh()
{
    for (uint32_t page = 0; page < PAGE_COUNT; ++page)
        if (HasGuild() || GuPage(page) == GuPage::INVITATIONS)
            FrSendMessage(Child(PAGES), CtlPageEnableMsg{int32_t(page)});
        else
            FrSendMessage(Child(PAGES), CtlPageDisableMsg{int32_t(page)});
    if (std::exchange(m_hasGuild, HasGuild()) != HasGuild())
        CtlPageShow(Child(PAGES), int32_t(HasGuild() ? GuPage::MEMBERS : GuPage::INVITATIONS));
    ShowAbout();
    GuListMembers(List(GuPage::MEMBERS));
    GuListInvitations(List(GuPage::INVITATIONS));
    GuListAllies(List(GuPage::ALLIANCE));
    GuListNews(List(GuPage::NEWS));
    LimitDeeds();
}

void GuRoster::ShowAbout()
{
    const char16_t* name = GuCliGuildGetName({});
    const EmblemDesign* emblem = GuCliGuildGetTabard({});
    CodedText about = TEXT_NO_GUILD;
    if (HasGuild() && name)
        about = TextJoin({TEXT_PARTY_WITH_TAG, Lit1(name), Lit2(GuCliGuildGetTag({}))}, TEXT_LINE_BREAK,
                         {TEXT_STRING, Lit1(GuCliGetMotd())});
    CtlTextMlSetText(Child(ABOUT), about);
    FrShow(Child(CAPE), emblem != nullptr);
    if (emblem)
        FrSendMessage(Child(CAPE), UiTabardMsg{{0, emblem}});
}

// --- What can be done ---

bool GuRoster::CanDo(const GuDeed& deed) const
{
    const bool isForAll = deed.page == GuPage::INVITATIONS;
    if (!isForAll && (!HasGuild() || GuCliGetOwnRank() < deed.rank))
        return false;
    if (deed.page == GuPage::ALLIANCE && deed.needs == GuNeeds::NOTHING)
        return GuCliGetAllianceLeaderId() != GuCliGetOwnGuildId();     // who leads it can't leave
    if (deed.needs == GuNeeds::TEXT)
        return !CtlEditGetText(Edit(deed.page)).empty();
    if (deed.needs == GuNeeds::ROW && deed.page == GuPage::MEMBERS)
    {
        const GuCliMember* member = ChosenMember();
        const uint32_t rank = member ? member->rank + static_cast<uint32_t>(deed.step) : 0;
        return member && member->rank < GuCliGetOwnRank() &&
               (deed.step == 0 || (rank >= GUILD_RANK_LOWEST && rank < GuCliGetOwnRank()));
    }
    return deed.needs != GuNeeds::ROW || GmRowsGetChosen(List(deed.page));
}

void GuRoster::LimitDeeds()
{
    for (uint32_t id = FIRST_DEED; const GuDeed& deed : GuDeedGetAll())
    {
        FrShow(Child(id), deed.page == ShownPage() || deed.page == GuPage::ALL);
        FrEnable(Child(id++), CanDo(deed));
    }
    for (uint32_t page = 0; page < PAGE_COUNT; ++page)
    {
        FrShow(Edit(GuPage(page)), GuPage(page) == ShownPage());
        FrEnable(Edit(GuPage(page)), GuCliGetOwnRank() >= GUILD_RANK_OFFICER);
    }
    CtlBtnSetText(Child(HALL), IsInHall() ? CodedText(TEXT_LEAVE_HALL) : CodedText(TEXT_GUILD_HALL));
    const bool hasHall = HasGuild() && GuCliGuildGetStatus({}) >= GUILD_HAS_HALL;
    FrEnable(Child(HALL), (IsInHall() || hasHall) && !MsCliIsObserving());
    if (HasGuild() && !hasHall)
        UiTipSetText(Child(HALL), TEXT_GUILD_HAS_NO_HALL);
    else
        FrTipClear(Child(HALL));
}

// Buttons, and Enter in what is written for the first of them.
void GuRoster::Hear(const FrNotifyMsg& in)
{
    const std::span<const GuDeed> deeds = GuDeedGetAll();
    if (in.child >= FIRST_DEED && in.child - FIRST_DEED < deeds.size() && in.As<CtlClicked>())
        return Want(in.child - FIRST_DEED);
    if (in.child < FIRST_EDIT || in.child >= FIRST_DEED)
        return;
    if (in.As<CtlChanged>())
        LimitDeeds();
    else if (in.As<CtlEditEntered>())
        Want(uint32_t(std::ranges::find(deeds, GuPage(in.child - FIRST_EDIT), &GuDeed::page) - deeds.begin()));
}

void GuRoster::Want(uint32_t deed)
{
    const GuDeed& row = GuDeedGetAll()[deed];
    if (!CanDo(row))
        return;
    const GuCliMember* member = ChosenMember();
    m_deed = deed;
    m_subject = {.member = member ? member->name : std::u16string(),
                 .text = std::u16string(CtlEditGetText(Edit(row.page))),
                 .invitation = GmRowsGetChosen(List(GuPage::INVITATIONS)).value_or(0)};
    if (row.page == GuPage::ALL && MustStay())
        UiTell(Frame(), TOLD, TEXT_GUILD_LEADER_STAYS);
    else if (row.page == GuPage::ALL && IsLastMember())
        UiAsk(Frame(), ASK, TEXT_LEAVE_GUILD_ENDS_IT);
    else if (row.question != TEXT_NONE)
        UiAsk(Frame(), ASK, TextEncodeString(row.question, {Lit1(m_subject.member.c_str())}));
    else
        Request(deed);
}

void GuRoster::Request(uint32_t deed)
{
    const GuDeed& row = GuDeedGetAll()[deed];
    CtlEditSetText(Edit(row.page), u"");
    FrSetKeyFocus({});
    GmAwait(Child(FIRST_DEED + deed));
    row.request(m_subject, deed);
}

template <typename Event>
constexpr FrRow<GuRoster> CHANGES = FrHear<Event, &GuRoster::Later>;

constexpr FrRow<GuRoster> ROWS[] = {
    FrOn<FrCreateMsg, &GuRoster::Create>,
    // the player
    FrOn<FrNotifyMsg, &GuRoster::Hear>,
    FrFrom<PAGES, CtlChanged, &GuRoster::LimitDeeds>,
    FrFrom<PAGES, CtlListSelected, &GuRoster::LimitDeeds>,
    FrFrom<PAGES, CtlListDoubleClicked, &GuRoster::Whisper>,
    FrFrom<HALL, CtlClicked, &GuRoster::AskTravel>,
    FrFrom<ASK_TRAVEL, UiAnswered, &GuRoster::Travel>,
    FrFrom<ASK, UiAnswered, &GuRoster::AnswerQuestion>,
    // what changes
    FrHear<GuildAnswered, &GuRoster::TellAnswer>,
    CHANGES<OwnGuildSet>,
    CHANGES<OwnGuildCleared>,
    CHANGES<OwnGuildRankChanged>,
    CHANGES<GuildHallChanged>,
    CHANGES<GuildMessageChanged>,
    CHANGES<GuildEmblemChanged>,
    CHANGES<GuildDescribedInFull>,
    CHANGES<GuildStatusChanged>,
    CHANGES<GuildNewsAdded>,
    CHANGES<GuildInvitationAdded>,
    FrHear<GuildInvitationRemoved, &GuRoster::LoseInvitation>,
    CHANGES<GuildMemberAdded>,
    FrHear<GuildMemberRemoved, &GuRoster::LoseMember>,
    CHANGES<GuildMemberChanged>,
    CHANGES<AllianceGuildAdded>,
    CHANGES<AllianceGuildRemoved>,
    CHANGES<AllianceCleared>,
};
}

constinit const FrClass GuRosterProc = {.rows = ROWS};
