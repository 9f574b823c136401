#include "Ui/Game/Party/PtFrame.h"

#include "Client/Mission/MsCli.h"
#include "Events/AgentEvents.h"
#include "Events/CharEvents.h"
#include "Events/PartyEvents.h"
#include "Events/WindowEvents.h"
#include "Ui/Game/Party/PtMember.h"
#include "Ui/Game/Party/PtTown.h"
#include "Ui/Game/Shared/Window/GmFrameRows.h"
#include "Ui/Game/Shared/Window/GmPlain.h"
#include "Ui/GameControls/UiControls.h"

#include <algorithm>
#include <span>
#include <utility>

namespace
{
enum : uint32_t
{
    MEMBERS,
    INVITATIONS,
    TOWN,
    PARTIES
};
constexpr FrChild LISTS[] = {
    {MEMBERS, u"Members", &CtlFrameListProc, FR_STYLE_ARRANGED},
    {INVITATIONS, u"Invitations", &CtlFrameListProc, FR_STYLE_ARRANGED},
};

// Of characters and players, in one list.
uint32_t KeyOf(const PyCliRosterEntry& entry)
{
    constexpr uint32_t PLAYERS = 0x80000000;
    return entry.player != PlayerId{} ? PLAYERS | IdNumber(entry.player) : IdNumber(entry.agent);
}

// All that take part in the match; some have become parts of others, or have left.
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
    std::erase_if(parties, [](PartyId party) { return PyCliRosterGet(party).empty(); });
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
    void TellNumber(PetNumberAsked& in) const
    {
        const std::span<const AgentId> minions = PyCliPartyGetMinions({});
        if (const auto found = std::ranges::find(minions, in.pet); found != minions.end())
            in.number = static_cast<uint32_t>(found - minions.begin()) + 1;
    }

    // --- Where it goes ---
    template <typename Message>
    void TellTown(const Message& in)
    {
        FrSendMessage(Child(TOWN), in);
    }
    void TellMissions(const PtMissionsOffered& in) { FrNotifyParent(Frame(), in); }

    // --- Who watches ---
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
    void ShowParties();

    uint32_t m_chosen = 0;     // the member's key
    bool m_isObserving = false;
    bool m_isTown = false;
};

void PtFrame::Create()
{
    FrSetMouseMask(Frame(), FR_MOUSE_DROP);     // no flag falls through it to the ground
    m_isObserving = MsCliIsObserving();
    m_isTown = MsCliGetInstanceKind() == InstanceKind::TOWN && !m_isObserving;
    FrCreateChildren(Frame(), LISTS);
    if (m_isObserving)
        FrCreate(Frame(), {.id = PARTIES, .proc = &UiCtlDropListProc, .style = FR_STYLE_ARRANGED});
    if (m_isTown)
        FrCreate(Frame(), {.id = TOWN, .proc = &PtTownProc, .style = FR_STYLE_ARRANGED, .name = u"Town"});
}

void PtFrame::Refresh()
{
    if (m_isObserving)
        ShowParties();
    ShowMembers();
    ShowInvitations();
    if (m_isTown)
        FrSendMessage(Child(TOWN), PtTownRefreshMsg{});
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

// However many ask, they leave room for the rest of the screen: the newest show, and former ones when one of these is answered.
void PtFrame::ShowInvitations()
{
    constexpr size_t MOST = 4;
    GmFrameRows rows(Child(INVITATIONS), PtInvitationProc);
    for (const bool isReceived : {true, false})
    {
        const std::vector<PartyId> parties = isReceived ? PyCliGetInvitingParties() : PyCliGetInvitedParties();
        for (const PartyId party : std::span(parties).last(std::min(parties.size(), MOST)))
            FrSendMessage(rows.Add(IdNumber(party)), PtInvitationMsg{party, isReceived});
    }
}

// One is chosen at a time.
void PtFrame::DeselectOthers(const CtlFrameListNote& in)
{
    if (!in.item.As<PtMemberChosen>())
        return;
    if (const uint32_t former = std::exchange(m_chosen, in.item.child); former != in.item.child)
        FrSendMessage(CtlFrameListGetItem(Child(MEMBERS), former), PtMemberDeselectMsg{});
}

// --- Who watches ---

void PtFrame::ShowParties()
{
    const FrameId list = Child(PARTIES);
    const std::vector<PartyId> parties = FindMatchParties();
    std::vector<uint32_t> numbers(parties.size());
    std::ranges::transform(parties, numbers.begin(), IdNumber<PartyId>);
    if (CtlDropListHolds(list, numbers))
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
    if (m_isObserving)
        room.Place(Child(PARTIES), LINE);
    room.Place(Child(MEMBERS), LINE);
    room.Place(Child(INVITATIONS), LINE);
    if (!m_isTown)
        return;
    room.Inset(MARGINS_TOP, GAP);
    room.Place(Child(TOWN), LINE);
}

template <typename Event>
constexpr FrRow<PtFrame> CHANGES = FrHear<Event, &PtFrame::Later>;

constexpr FrRow<PtFrame> ROWS[] = {
    FrOn<FrCreateMsg, &PtFrame::Create>,
    FrOn<FrCloseMsg, &PtFrame::Hide>,
    FrOn<FrLayoutMsg, &PtFrame::Arrange>,
    FrOn<FrMeasureMsg, &PtFrame::Arrange>,
    // its owner
    FrOn<PtMissionMsg, &PtFrame::TellTown<PtMissionMsg>>,
    FrOn<PtChoosingMsg, &PtFrame::TellTown<PtChoosingMsg>>,
    FrFrom<TOWN, PtMissionsOffered, &PtFrame::TellMissions>,
    // the player
    FrFrom<MEMBERS, CtlFrameListNote, &PtFrame::DeselectOthers>,
    FrFrom<PARTIES, CtlChanged, &PtFrame::Later>,
    // other windows
    FrHear<PetNumberAsked, &PtFrame::TellNumber>,
    CHANGES<CommanderClosed>,
    CHANGES<CommanderShows>,
    CHANGES<PetCommanderClosed>,
    CHANGES<PetCommanderMade>,
    // the game
    CHANGES<TargetChanged>,
    CHANGES<HeroActivated>,
    CHANGES<OwnPartySet>,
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
