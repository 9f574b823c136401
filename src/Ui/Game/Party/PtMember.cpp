#include "Ui/Game/Party/PtMember.h"

#include "Client/Character/ChCli.h"
#include "Client/Mission/MsCli.h"
#include "Events/WindowEvents.h"
#include "Text/TextNames.h"
#include "Ui/BareControls/CtlColor.h"
#include "Ui/Game/Shared/Agent/GmAgentStatus.h"
#include "Ui/Game/Shared/Window/GmAwait.h"
#include "Ui/Game/Shared/Window/GmFollow.h"
#include "Ui/GameControls/UiControls.h"

#include <algorithm>

namespace
{
constexpr uint32_t BESIDE = MARGINS_RIGHT | MARGINS_CENTRE | MARGINS_CUT_WIDTH;
constexpr float GAP = 2;

constinit const FrClass SMALL_BUTTON = {
    .base = &UiCtlBtnProc, .style = CTL_BTN_ART | FR_STYLE_ARRANGED, .baseFlags = UI_CTL_BTN_COMPACT};

CodedText Literal(const std::u16string& name)
{
    return {TEXT_STRING, Lit1(name.c_str())};
}

// --- A member ---

// What the player can do with somebody.
enum class Kind : uint8_t
{
    OTHER,
    PLAYER,
    HENCHMAN,
    OWN_HERO,
    OWN_PET
};

class Member : public CtlInstance
{
public:
    void Create()
    {
        constexpr uint32_t STYLE = GM_AGENT_STATUS_HEALTH | GM_AGENT_STATUS_SELECTION | GM_AGENT_STATUS_PRESENCE |
                                   GM_AGENT_STATUS_MEMBER | GM_AGENT_STATUS_ACTIONS;
        FrCreate(Frame(), {.id = STATUS, .proc = &GmAgentStatusProc, .style = STYLE | FR_STYLE_ARRANGED});
        FrCreate(Frame(), {.id = TAKE_OUT, .proc = &SMALL_BUTTON, .style = FR_STYLE_HIDDEN});
        FrCreate(Frame(), {.id = COMMAND, .proc = &UiCtlBtnExpandProc, .style = FR_STYLE_ARRANGED | FR_STYLE_HIDDEN});
        CtlBtnSetPlainText(Child(TAKE_OUT), u"-");
        UiTipSetText(Child(TAKE_OUT), TEXT_TAKE_OUT_OF_PARTY);
        UiTipSetText(Child(COMMAND), TEXT_SHOW_COMMANDER);
    }
    void Set(const PtMemberMsg& in);
    void Limit() { FrEnable(Child(TAKE_OUT), !PyCliIsPartyHeld()); }
    void Deselect() { FrSendMessage(Child(STATUS), GmAgentStatusSelectMsg{false}); }
    void TellChosen() { FrNotifyParent(Frame(), PtMemberChosen{}); }

    void Arrange(FrRoom& in)
    {
        Margins room(in);
        for (const uint32_t button : {COMMAND, TAKE_OUT})
            if (FrIsShown(Child(button)))
            {
                room.Place(Child(button), BESIDE);
                room.Inset(MARGINS_RIGHT, GAP);
            }
        room.Place(Child(STATUS), MARGINS_FILL);
    }
    FrFlow GetMargins(FrMarginsMsg& in) { return in.Answer({0, 1, 0, 1}); }

    void TakeOut();
    void ToggleCommander();

    enum : uint32_t
    {
        STATUS,
        TAKE_OUT,
        COMMAND
    };

private:
    void Show(const PyCliRosterEntry& entry);
    bool IsCommanded() const
    {
        return m_kind == Kind::OWN_HERO  ? GamePost(IsCommanderOpen{.agent = m_entry.agent}).answer
               : m_kind == Kind::OWN_PET ? GamePost(IsPetCommanderOpen{.pet = m_entry.agent}).answer
                                         : false;
    }

    PyCliRosterEntry m_entry;
    Kind m_kind = Kind::OTHER;
};

bool IsOwnPet(AgentId agent)
{
    const PetData* pet = CharCliPetFind(agent);
    return pet && (pet->owner == CharCliPlayerGetAgent() || CharCliHeroFindByAgent(pet->owner));
}

Kind FindKind(const PyCliRosterEntry& entry)
{
    if (entry.player != PlayerId{})
        return entry.player == MsCliGetPlayerNumber() ? Kind::OTHER : Kind::PLAYER;
    if (PyCliPartyFindHenchman({}, entry.agent))
        return Kind::HENCHMAN;
    if (PyCliPartyFindHero({}, entry.agent) == MsCliGetPlayerNumber())
        return Kind::OWN_HERO;
    return IsOwnPet(entry.agent) ? Kind::OWN_PET : Kind::OTHER;
}

// The party itself knows henchmen whom nobody sees, but not in the player's language.
CodedText FindName(AgentId agent)
{
    if (const CodedText name = CharCliAgentFindName(agent))
        return name;
    for (const PyCliHenchman& henchman : PyCliPartyGetHenchmen({}))
        if (henchman.agent == agent)
            return Literal(henchman.name);
    return {};
}

void Member::Show(const PyCliRosterEntry& entry)
{
    if (entry.player != PlayerId{})
        return (void)FrSendMessage(Child(STATUS), GmAgentStatusPlayerMsg{entry.player});
    FrSendMessage(Child(STATUS), GmAgentMsg{entry.agent});
    if (const CodedText name = FindName(entry.agent))
        FrSendMessage(Child(STATUS), GmAgentStatusNameMsg{name});
}

void Member::Set(const PtMemberMsg& in)
{
    if (in.entry.player != m_entry.player || in.entry.agent != m_entry.agent)
        Show(in.entry);
    m_entry = in.entry;
    m_kind = in.isOwnParty ? FindKind(in.entry) : Kind::OTHER;

    const bool isTown = MsCliGetInstanceKind() == InstanceKind::TOWN;
    const bool isOthers = m_kind == Kind::PLAYER || m_kind == Kind::HENCHMAN;
    const bool canTakeOut = m_kind == Kind::OWN_HERO || (isOthers && PyCliIsLeader());
    const bool hasCommander = m_kind == Kind::OWN_HERO || m_kind == Kind::OWN_PET;
    FrShow(Child(TAKE_OUT), isTown && canTakeOut);
    Limit();
    FrShow(Child(COMMAND), hasCommander);
    CtlBtnSetChecked(Child(COMMAND), IsCommanded());
}

// The button waits for the answer: the member goes, or a refusal comes.
void Member::TakeOut()
{
    GmAwait(Child(TAKE_OUT));
    if (m_kind == Kind::PLAYER)
        PyCliRemovePlayer(m_entry.player);
    else if (m_kind == Kind::HENCHMAN)
        PyCliRemoveHenchman(m_entry.agent);
    else if (const HeroActive* hero = CharCliHeroFindByAgent(m_entry.agent))
        CharCliHeroKick(hero->hero);
}

void Member::ToggleCommander()
{
    const bool isOpen = IsCommanded();
    const HeroActive* hero = CharCliHeroFindByAgent(m_entry.agent);
    if (m_kind == Kind::OWN_PET && isOpen)
        GamePost(PetCommanderClose{m_entry.agent});
    else if (m_kind == Kind::OWN_PET)
        GamePost(PetCommanderOpen{m_entry.agent});
    else if (hero && isOpen)
        GamePost(CommanderClose{hero->hero});
    else if (hero)
        GamePost(CommanderOpen{hero->hero});
    CtlBtnSetChecked(Child(COMMAND), IsCommanded());
}

constexpr FrRow<Member> MEMBER_ROWS[] = {
    FrOn<FrCreateMsg, &Member::Create>,
    FrOn<PtMemberMsg, &Member::Set>,
    FrOn<PtMemberDeselectMsg, &Member::Deselect>,
    FrOn<FrTimerMsg, &Member::Limit>,
    FrOn<FrLayoutMsg, &Member::Arrange>,
    FrOn<FrMeasureMsg, &Member::Arrange>,
    FrOn<FrMarginsMsg, &Member::GetMargins>,
    FrFrom<Member::STATUS, GmAgentStatusChosen, &Member::TellChosen>,
    FrFrom<Member::TAKE_OUT, CtlClicked, &Member::TakeOut>,
    FrFrom<Member::COMMAND, CtlClicked, &Member::ToggleCommander>,
};

// --- An invitation ---

class Invitation : public CtlInstance
{
public:
    void Create()
    {
        FrCreate(
            Frame(),
            {.id = NAME, .proc = &CtlTextProc, .style = CTL_TEXT_SINGLE_LINE | CTL_TEXT_MIDDLE | FR_STYLE_ARRANGED});
        CtlTextSetLook(Child(NAME), {.effects = FNT_EFFECT_SHADOW, .color = CTL_COLOR_LABEL});
        for (const uint32_t button : {YES, NO})
            FrCreate(Frame(), {.id = button, .proc = &SMALL_BUTTON});
        CtlBtnSetText(Child(YES), TEXT_ACCEPT);
    }
    void Set(const PtInvitationMsg& in)
    {
        m_party = in.party;
        m_isReceived = in.isReceived;
        CtlTextSetText(Child(NAME), PtDescribeInvitation(in));
        CtlBtnSetText(Child(NO), in.isReceived ? CodedText(TEXT_DECLINE) : CodedText(TEXT_TAKE_BACK));
        FrShow(Child(YES), in.isReceived);
        Limit();
    }
    void Limit()
    {
        for (const uint32_t button : {YES, NO})
            FrEnable(Child(button), PyCliIsLeader());
    }
    void Accept() { Answer(PyCliInviteAccept); }
    void Refuse() { Answer(m_isReceived ? PyCliInviteDecline : PyCliInviteCancel); }

    void Arrange(FrRoom& in)
    {
        Margins room(in);
        room.Place(Child(NAME), MARGINS_TOP | MARGINS_FILL_WIDTH | MARGINS_CUT_HEIGHT);
        if (FrIsShown(Child(YES)))
        {
            room.Place(Child(YES), MARGINS_LEFT | MARGINS_TOP | MARGINS_CUT_WIDTH);
            room.Inset(MARGINS_LEFT, GAP);
        }
        room.Place(Child(NO), MARGINS_LEFT | MARGINS_TOP | MARGINS_CUT_WIDTH);
    }
    FrFlow GetMargins(FrMarginsMsg& in) { return in.Answer({2, 2, 2, 2}); }

    enum : uint32_t
    {
        NAME,
        YES,
        NO
    };

private:
    void Answer(void (*request)(PartyId party))
    {
        for (const uint32_t button : {YES, NO})
            GmAwait(Child(button));
        request(m_party);
    }

    PartyId m_party{};
    bool m_isReceived = false;
};

constexpr FrRow<Invitation> INVITATION_ROWS[] = {
    FrOn<FrCreateMsg, &Invitation::Create>,
    FrOn<PtInvitationMsg, &Invitation::Set>,
    FrOn<FrTimerMsg, &Invitation::Limit>,
    FrOn<FrLayoutMsg, &Invitation::Arrange>,
    FrOn<FrMeasureMsg, &Invitation::Arrange>,
    FrOn<FrMarginsMsg, &Invitation::GetMargins>,
    FrFrom<Invitation::YES, CtlClicked, &Invitation::Accept>,
    FrFrom<Invitation::NO, CtlClicked, &Invitation::Refuse>,
};
}

CodedText PtDescribeInvitation(const PtInvitationMsg& in)
{
    const std::span<const PyCliPlayer> players = PyCliPartyGetPlayers(in.party);
    const CodedText name = players.empty() ? CodedText() : CharCliPlayerGetName(players.front().player);
    const auto text = in.isReceived ? TEXT_PARTY_INVITES_YOU : TEXT_PARTY_IS_INVITED;
    return {text, Str1(name ? name : CodedText(TEXT_A_PARTY))};
}

constinit const FrClass PtMemberProc = {.rows = MEMBER_ROWS};
constinit const FrClass PtInvitationProc = {.rows = INVITATION_ROWS};
