#include "Ui/Windows/Party/PtFrame.h"

#include "AgentView/AvApi.h"
#include "Base/rtl/Str.h"
#include "Client/Character/ChCli.h"
#include "Client/Mission/MsCli.h"
#include "Events/AgentEvents.h"
#include "Events/CharEvents.h"
#include "Events/PartyEvents.h"
#include "Events/WindowEvents.h"
#include "Text/Rules/GmName.h"
#include "Text/TextNames.h"
#include "Ui/Controls/UiControls.h"
#include "Ui/Windows/Common/GmEditField.h"
#include "Ui/Windows/Common/GmFrameRows.h"
#include "Ui/Windows/Common/GmPlain.h"
#include "Ui/Windows/Party/PtMember.h"

#include <algorithm>
#include <cmath>

namespace
{
enum : uint32_t
{
    MEMBERS,
    INVITATIONS,
    NAME,
    INVITE,
    READY,
    ENTER,
    LEAVE,
    PARTIES
};
constexpr FrChild LISTS[] = {
    {MEMBERS, u"Members", &CtlFrameListProc, FR_STYLE_ARRANGED},
    {INVITATIONS, u"Invitations", &CtlFrameListProc, FR_STYLE_ARRANGED},
};
constexpr FrChild IN_TOWN[] = {
    {NAME, u"EditInvite", &GmEditFieldProc, FR_STYLE_ARRANGED},
    {INVITE, u"BtnInvite", &GmPlusButtonProc, FR_STYLE_ARRANGED},
    {READY, u"Ready", &UiCtlBtnProc, CTL_BTN_CHECK | FR_STYLE_ARRANGED, TEXT_PARTY_READY},
    {ENTER, u"Enter", &UiCtlBtnProc, CTL_BTN_ART | FR_STYLE_ARRANGED, TEXT_PARTY_ENTER},
    {LEAVE, u"Leave", &UiCtlBtnProc, CTL_BTN_ART | FR_STYLE_ARRANGED, TEXT_LEAVE_PARTY},
};
constexpr size_t NAME_SIZE = 20;

bool HasBattles()
{
    constexpr uint32_t BATTLES = 0x80000;     // of the map's flags
    return MsCliGetMapFlags() & BATTLES;
}

// Of characters and players, in one list.
uint32_t KeyOf(const PyCliRosterEntry& entry)
{
    constexpr uint32_t PLAYERS = 0x80000000;
    return entry.player != PlayerId{} ? PLAYERS | IdNumber(entry.player) : IdNumber(entry.agent);
}

// All that take part in the match.
std::vector<PartyId> FindMatchParties()
{
    std::vector<PartyId> parties;
    for (const uint32_t key : MsCliMatchEnum())
        for (uint32_t i = 0;; ++i)
        {
            const PartyId party = MsCliMatchFind(key, i);
            if (party == PartyId{} || std::ranges::count(parties, party))
                break;
            parties.push_back(party);
        }
    return parties;
}

class PtFrame : public GmPlain
{
public:
    void Create();
    void Refresh() override;
    void Arrange(FrRoom& in);

    // --- Members and invitations ---
    void DeselectOthers(const CtlFrameListNote& in);
    void Invite();
    void LimitInvite() { FrEnable(Child(INVITE), CanInvite()); }
    void TellNumber(PetNumberAsked& in) const
    {
        const std::span<const AgentId> minions = PyCliPartyGetMinions({});
        if (const auto found = std::ranges::find(minions, in.pet); found != minions.end())
            in.number = static_cast<uint32_t>(found - minions.begin()) + 1;
    }

    // --- Where the party goes ---
    void SetReady(const CtlChecked& in)
    {
        FrEnable(Child(READY), false);
        PyCliPlayerRequest(in.isChecked);
    }
    void Enter();
    void HearMaps(const PartyMapsListed& in);
    void EnterMission(const PtMissionMsg& in)
    {
        PyCliEnterMap(in.map, static_cast<uint32_t>(std::max(in.option, 0)), 0);
        Later();
    }
    void SetChoosing(const PtChoosingMsg& in)
    {
        m_isChoosing = in.isChoosing;
        Later();
    }
    void HearBattles(const BattlesOpened& in)
    {
        if (in.isOpen && PyCliGetFlag80())
            GamePost(BattleWindowWanted{true});
        Later();
    }
    void ChooseBattle(const BattleChosen& in) { PyCliSelectEntryByKey(in.event); }
    void Leave()
    {
        FrEnable(Child(LEAVE), false);
        PyCliLeaveParty();
    }

    // --- Who watches ---
    void Watch() { Later(); }
    void Hide(FrCloseMsg& in)
    {
        if (!m_isObserving)
            return;
        in.veto = true;
        FrNotifyParent(Frame(), PtHidden{});
    }

private:
    void ShowMembers();
    void ShowInvitations();
    void ShowButtons();
    void ShowParties();
    bool CanInvite() const
    {
        const AgentId target = AvSelectGetTarget();
        const bool hasPlayer = AvCharGetPlayerNumber(target) != PlayerId{} && target != CharCliPlayerGetAgent();
        return PyCliGetFlag80() && !PyCliIsPartyHeld() && (hasPlayer || !CtlEditGetText(Child(NAME)).empty());
    }

    bool m_isObserving = false;
    bool m_isTown = false;
    bool m_asksMaps = false;       // to enter
    bool m_isChoosing = false;     // a mission
};

void PtFrame::Create()
{
    m_isObserving = MsCliGetFlag4();
    m_isTown = MsCliGetInstanceKind() == InstanceKind::TOWN && !m_isObserving;
    FrCreateChildren(Frame(), LISTS);
    if (m_isObserving)
        FrCreate(Frame(), {.id = PARTIES, .proc = &UiCtlDropListProc, .style = FR_STYLE_ARRANGED});
    if (!m_isTown)
        return;
    FrCreateChildren(Frame(), IN_TOWN);
    FrSendMessage(Child(NAME), CtlEditHintMsg{TEXT_INVITE_WHOM});
    FrSendMessage(Child(NAME), CtlEditLimitMsg{NAME_SIZE});
    UiTipSetText(Child(INVITE), TEXT_INVITE_HELP);
}

void PtFrame::Refresh()
{
    if (m_isObserving)
        ShowParties();
    ShowMembers();
    if (!m_isTown)
        return;
    ShowInvitations();
    ShowButtons();
}

// --- Members and invitations ---

void PtFrame::ShowMembers()
{
    const PartyId party = m_isObserving ? PartyId{CtlDropListGetChosenValue(Child(PARTIES))} : PartyId{};
    const std::span<const PyCliRosterEntry> roster = PyCliRosterGet(party);
    const std::vector<PyCliRosterEntry> entries(roster.begin(), roster.end());
    GmFrameRows rows(Child(MEMBERS), PtMemberProc);
    for (const PyCliRosterEntry& entry : entries)
        FrSendMessage(rows.Add(KeyOf(entry)), PtMemberMsg{entry, !m_isObserving});
}

void PtFrame::ShowInvitations()
{
    GmFrameRows rows(Child(INVITATIONS), PtInvitationProc);
    for (const bool isReceived : {true, false})
        for (const PartyId party : isReceived ? PyCliGetListAParties() : PyCliGetListBParties())
            FrSendMessage(rows.Add(IdNumber(party)), PtInvitationMsg{party, isReceived});
}

// One is chosen at a time.
void PtFrame::DeselectOthers(const CtlFrameListNote& in)
{
    if (!in.item.As<PtMemberChosen>())
        return;
    for (const FrameId row : FrGetChildren(Child(MEMBERS)))
        if (FrGetChildId(row) != in.item.child)
            FrSendMessage(row, PtMemberDeselectMsg{});
}

// Whose name is written; without one, who is chosen.
void PtFrame::Invite()
{
    char16_t name[NAME_SIZE];
    StrCopyW(name, std::u16string(CtlEditGetText(Child(NAME))).c_str(), std::size(name));
    GmNameNormalize(name);
    if (!CanInvite())
        return;
    FrEnable(Child(INVITE), false);
    if (*name)
        PyCliInviteByName(name);
    else
        PyCliInvitePlayer(AvSelectGetTarget());
    CtlEditSetText(Child(NAME), u"");
    FrSetKeyFocus({});
}

// --- Where the party goes. Each button waits for an answer, or for the next change. ---

void PtFrame::ShowButtons()
{
    const PlayerId own = MsCliGetPlayerNumber();
    const bool isPending = PyCliIsModeActive(), leads = PyCliGetFlag80(), isHeld = PyCliIsPartyHeld();
    const bool isMember = PyCliPartyFindPlayer({}, own).has_value();
    const TextId enter = isPending      ? TextId(TEXT_CANCEL)
                         : HasBattles() ? TextId(TEXT_BATTLES)
                                        : TextId(TEXT_PARTY_ENTER);
    FrEnable(Child(NAME), leads && !isHeld);
    LimitInvite();
    FrEnable(Child(READY), isMember && !isHeld);
    CtlBtnSetChecked(Child(READY), isMember && PyCliPartyGetPlayerBit1({}, own));
    CtlBtnSetText(Child(ENTER), enter);
    FrEnable(Child(ENTER), leads && !m_isChoosing && (isPending || !isHeld || PyCliGetFlag40()));
    FrEnable(Child(LEAVE), PyCliRosterGet({}).size() > 1 && !isHeld);
}

void PtFrame::Enter()
{
    FrEnable(Child(ENTER), false);
    if (PyCliIsModeActive())
        return PyCliStatusRequest();
    if (HasBattles() && !PyCliGetFlag40())
        return PyCliSelectionOpen();
    if (HasBattles())
    {
        GamePost(BattleWindowWanted{true});
        return Later();
    }
    m_asksMaps = true;
    PyCliGetOptions();
}

void PtFrame::HearMaps(const PartyMapsListed& in)
{
    if (!std::exchange(m_asksMaps, false))
        return;
    Later();
    if (in.maps.empty())
        return PyCliEnter(0);
    std::vector<GmMissionOption> options;
    for (const PyCliMapOption& option : PyCliGetMapOptions())
        options.push_back({option.a, TextId{option.b}, TextId{option.c}});
    FrNotifyParent(Frame(), PtMissionsOffered{{in.maps, options}});
}

// --- Who watches ---

void PtFrame::ShowParties()
{
    const FrameId list = Child(PARTIES);
    const std::vector<PartyId> parties = FindMatchParties();
    const uint32_t count = CtlDropListGetCount(list);
    bool isSame = count == parties.size();
    for (uint32_t i = 0; isSame && i < count; ++i)
        isSame = CtlDropListGetValue(list, static_cast<int32_t>(i)) == IdNumber(parties[i]);
    if (isSame)
        return;
    const uint32_t chosen = CtlDropListGetChosenValue(list);
    FrSendMessage(list, CtlDropListClearMsg{});
    for (const PartyId party : parties)
        CtlDropListAddItem(list, MsCliMatchGetName(party), IdNumber(party));
    if (!CtlDropListChooseValue(list, chosen) && !parties.empty())
        CtlDropListChoose(list, 0);
}

// --- Its place ---

void PtFrame::Arrange(FrRoom& in)
{
    constexpr uint32_t LINE = MARGINS_TOP | MARGINS_FILL_WIDTH | MARGINS_CUT_HEIGHT;
    constexpr float GAP = 3;
    Margins room(in);
    const auto placeBoth = [&](uint32_t left, uint32_t right, float part)
    {
        const float width = room.Free().x1 - room.Free().x0 - GAP, first = std::floor(width * part);
        room.Place(Child(right), MARGINS_TOP | MARGINS_RIGHT, {MARGINS_WIDTH, width - first});
        room.Place(Child(left), MARGINS_TOP | MARGINS_LEFT | MARGINS_CUT_HEIGHT, {MARGINS_WIDTH, first});
        room.Inset(MARGINS_TOP, GAP);
    };
    if (m_isObserving)
        room.Place(Child(PARTIES), LINE);
    room.Place(Child(MEMBERS), LINE);
    if (!m_isTown)
        return;
    room.Place(Child(INVITATIONS), LINE);
    room.Inset(MARGINS_TOP, GAP);
    constexpr float MOST = 0.82f, HALF = 0.5f;
    placeBoth(NAME, INVITE, MOST);
    room.Place(Child(READY), LINE);
    room.Inset(MARGINS_TOP, GAP);
    placeBoth(ENTER, LEAVE, HALF);
}

template <typename Event>
constexpr FrRow<PtFrame> CHANGES = FrHear<Event, &PtFrame::Later>;

constexpr FrRow<PtFrame> ROWS[] = {
    FrOn<FrCreateMsg, &PtFrame::Create>,
    FrOn<FrCloseMsg, &PtFrame::Hide>,
    FrOn<FrLayoutMsg, &PtFrame::Arrange>,
    FrOn<FrMeasureMsg, &PtFrame::Arrange>,
    // its owner
    FrOn<PtMissionMsg, &PtFrame::EnterMission>,
    FrOn<PtChoosingMsg, &PtFrame::SetChoosing>,
    // the player
    FrFrom<MEMBERS, CtlFrameListNote, &PtFrame::DeselectOthers>,
    FrFrom<NAME, CtlChanged, &PtFrame::LimitInvite>,
    FrFrom<NAME, CtlEditEntered, &PtFrame::Invite>,
    FrFrom<INVITE, CtlClicked, &PtFrame::Invite>,
    FrFrom<READY, CtlChecked, &PtFrame::SetReady>,
    FrFrom<ENTER, CtlClicked, &PtFrame::Enter>,
    FrFrom<LEAVE, CtlClicked, &PtFrame::Leave>,
    FrFrom<PARTIES, CtlChanged, &PtFrame::Watch>,
    // other windows
    FrHear<PetNumberAsked, &PtFrame::TellNumber>,
    FrHear<BattleChosen, &PtFrame::ChooseBattle>,
    CHANGES<CommanderClosed>,
    CHANGES<CommanderShows>,
    CHANGES<PetCommanderClosed>,
    CHANGES<PetCommanderMade>,
    // the game
    FrHear<PartyMapsListed, &PtFrame::HearMaps>,
    FrHear<BattlesOpened, &PtFrame::HearBattles>,
    CHANGES<TargetChanged>,
    CHANGES<HeroActivated>,
    CHANGES<PartyLeaderChanged>,
    CHANGES<PartyPlayerAdded>,
    CHANGES<PartyPlayerRemoved>,
    CHANGES<PartyPlayerReadyChanged>,
    CHANGES<PartyHenchmanAdded>,
    CHANGES<PartyHenchmanRemoved>,
    CHANGES<PartyHenchmenRemoved>,
    CHANGES<PartyHeroAdded>,
    CHANGES<PartyHeroRemoved>,
    CHANGES<PartyMinionAdded>,
    CHANGES<PartyMinionRemoved>,
    CHANGES<PartyInvited>,
    CHANGES<PartyInvitationSent>,
    CHANGES<PartyInvitationEnded>,
    CHANGES<PartyHeld>,
    CHANGES<PartyModeChanged>,
    CHANGES<PartyStatusChanged>,
    CHANGES<PartyAnswered>,
    CHANGES<PartyCancelAnswered>,
    CHANGES<PartyEnterAnswered>,
    CHANGES<BattlesAnswered>,
};
}

constinit const FrClass PtFrameProc = {.rows = ROWS};
