#include "Ui/Game/Party/PtTown.h"

#include "AgentView/AvApi.h"
#include "Base/rtl/Str.h"
#include "Client/Character/ChCli.h"
#include "Client/Mission/MsCli.h"
#include "Client/Party/PyCli.h"
#include "Events/CharEvents.h"
#include "Events/PartyEvents.h"
#include "Events/WindowEvents.h"
#include "Text/Rules/GmName.h"
#include "Text/TextNames.h"
#include "Ui/Game/Party/PtFrame.h"
#include "Ui/Game/Shared/Window/GmAwait.h"
#include "Ui/Game/Shared/Window/GmEditField.h"
#include "Ui/GameControls/UiControls.h"

#include <algorithm>
#include <cmath>

namespace
{
enum : uint32_t
{
    NAME,
    INVITE,
    READY,
    ENTER,
    LEAVE
};
constexpr FrChild CHILDREN[] = {
    {NAME, u"EditInvite", &GmEditFieldProc, CTL_EDIT_IME | FR_STYLE_ARRANGED},
    {INVITE, u"BtnInvite", &GmPlusButtonProc, FR_STYLE_ARRANGED},
    {READY, u"Ready", &UiCtlBtnProc, CTL_BTN_CHECK | FR_STYLE_ARRANGED, TEXT_PARTY_READY},
    {ENTER, u"Enter", &UiCtlBtnProc, CTL_BTN_ART | FR_STYLE_ARRANGED, TEXT_PARTY_ENTER},
    {LEAVE, u"Leave", &UiCtlBtnProc, CTL_BTN_ART | FR_STYLE_ARRANGED, TEXT_LEAVE_PARTY},
};
constexpr size_t NAME_SIZE = 20;

bool HasBattles()
{
    return MsCliGetMapFlags() & MISSION_HAS_BATTLES;
}

class PtTown : public CtlInstance
{
public:
    void Create();
    void Refresh();
    void Arrange(FrRoom& in);

    // --- Who comes along ---
    void Invite();
    void LimitInvite() { FrEnable(Child(INVITE), CanInvite()); }
    void Leave()
    {
        GmAwait(Child(LEAVE));
        PyCliLeaveParty();
    }

    // --- Where the party goes ---
    void SetReady(const CtlChecked& in)
    {
        GmAwait(Child(READY));
        PyCliPlayerRequest(in.isChecked);
    }
    void Enter();
    void HearMaps(const PartyMapsListed& in);
    void EnterMission(const PtMissionMsg& in)
    {
        PyCliEnterMap(in.map, static_cast<uint32_t>(std::max(in.option, 0)), 0);
        Refresh();
    }
    void SetChoosing(const PtChoosingMsg& in)
    {
        m_isChoosing = in.isChoosing;
        Refresh();
    }
    void HearBattles(const BattlesOpened& in)
    {
        if (in.isOpen && PyCliIsLeader())
            GamePost(BattleWindowWanted{true});
        Refresh();
    }
    void ChooseBattle(const BattleChosen& in) { PyCliSelectEntryByKey(in.event); }

private:
    bool CanInvite() const
    {
        const AgentId target = AvSelectGetTarget();
        const bool hasPlayer = AvCharGetPlayerNumber(target) != PlayerId{} && target != CharCliPlayerGetAgent();
        return PyCliIsLeader() && !PyCliIsPartyHeld() && (hasPlayer || !CtlEditGetText(Child(NAME)).empty());
    }

    bool m_asksMaps = false;       // to enter
    bool m_isChoosing = false;     // a mission
};

void PtTown::Create()
{
    FrCreateChildren(Frame(), CHILDREN);
    FrSendMessage(Child(NAME), CtlEditHintMsg{TEXT_INVITE_WHOM});
    FrSendMessage(Child(NAME), CtlEditLimitMsg{NAME_SIZE});
    UiTipSetText(Child(INVITE), TEXT_INVITE_HELP);
}

// Each button waits for an answer, or for the next change.
void PtTown::Refresh()
{
    const PlayerId own = MsCliGetPlayerNumber();
    const bool isPending = PyCliIsEntering(), leads = PyCliIsLeader(), isHeld = PyCliIsPartyHeld();
    const bool isMember = PyCliPartyFindPlayer({}, own).has_value();
    const bool isAlone = PyCliRosterGet({}).size() <= PyCliPartyGetMinions({}).size() + 1;     // pets don't count
    const TextId enter = isPending      ? TextId(TEXT_CANCEL)
                         : HasBattles() ? TextId(TEXT_BATTLES)
                                        : TextId(TEXT_PARTY_ENTER);
    FrEnable(Child(NAME), leads && !isHeld);
    LimitInvite();
    FrEnable(Child(READY), isMember && !isHeld);
    CtlBtnSetChecked(Child(READY), isMember && PyCliPartyIsPlayerReady({}, own));
    CtlBtnSetText(Child(ENTER), enter);
    FrEnable(Child(ENTER),
             isPending ? PyCliCanCancelStart() : leads && !m_isChoosing && (!isHeld || PyCliMayChooseBattle()));
    const bool mayGo = !isHeld || !leads;     // whoever leads may choose a battle for long, or start anew each time
    FrEnable(Child(LEAVE), !isAlone && mayGo);
}

// Whose name is written; without one, who is chosen.
void PtTown::Invite()
{
    char16_t name[NAME_SIZE];
    StrCopyW(name, std::u16string(CtlEditGetText(Child(NAME))).c_str(), std::size(name));
    GmNameNormalize(name);
    if (!CanInvite())
        return;
    GmAwait(Child(INVITE));
    if (*name)
        PyCliInviteByName(name);
    else
        PyCliInvitePlayer(AvSelectGetTarget());
    CtlEditSetText(Child(NAME), u"");
    FrSetKeyFocus({});
}

void PtTown::Enter()
{
    GmAwait(Child(ENTER));
    if (PyCliIsEntering())
        return PyCliStatusRequest();
    if (HasBattles() && !PyCliMayChooseBattle())
        return PyCliSelectionOpen();
    if (HasBattles())
    {
        GamePost(BattleWindowWanted{true});
        return Refresh();
    }
    m_asksMaps = true;
    PyCliGetOptions();
}

void PtTown::HearMaps(const PartyMapsListed& in)
{
    if (!std::exchange(m_asksMaps, false))
        return;
    Refresh();
    if (in.maps.empty())
        return PyCliEnter(0);
    std::vector<GmMissionOption> options;
    for (const PyCliMapOption& option : PyCliGetMapOptions())
        options.push_back({option.value, option.name, option.description});
    FrNotifyParent(Frame(), PtMissionsOffered{{in.maps, options}});
}

void PtTown::Arrange(FrRoom& in)
{
    constexpr float GAP = 3, MOST = 0.82f, HALF = 0.5f;
    Margins room(in);
    const auto placeBoth = [&](uint32_t left, uint32_t right, float part)
    {
        const float width = room.Free().x1 - room.Free().x0 - GAP, first = std::floor(width * part);
        const Rect button = room.Place(Child(right), MARGINS_TOP | MARGINS_RIGHT, {MARGINS_WIDTH, width - first});
        room.Place(Child(left), MARGINS_TOP | MARGINS_LEFT | MARGINS_CUT_HEIGHT,
                   {MARGINS_WIDTH | MARGINS_HEIGHT, first, button.y1 - button.y0});
        room.Inset(MARGINS_TOP, GAP);
    };
    placeBoth(NAME, INVITE, MOST);
    room.Place(Child(READY), MARGINS_TOP | MARGINS_FILL_WIDTH | MARGINS_CUT_HEIGHT);
    room.Inset(MARGINS_TOP, GAP);
    placeBoth(ENTER, LEAVE, HALF);
}

constexpr FrRow<PtTown> ROWS[] = {
    FrOn<FrCreateMsg, &PtTown::Create>,
    FrOn<FrLayoutMsg, &PtTown::Arrange>,
    FrOn<FrMeasureMsg, &PtTown::Arrange>,
    // the window
    FrOn<PtTownRefreshMsg, &PtTown::Refresh>,
    FrOn<PtMissionMsg, &PtTown::EnterMission>,
    FrOn<PtChoosingMsg, &PtTown::SetChoosing>,
    // the player
    FrFrom<NAME, CtlChanged, &PtTown::LimitInvite>,
    FrFrom<NAME, CtlEditEntered, &PtTown::Invite>,
    FrFrom<INVITE, CtlClicked, &PtTown::Invite>,
    FrFrom<READY, CtlChecked, &PtTown::SetReady>,
    FrFrom<ENTER, CtlClicked, &PtTown::Enter>,
    FrFrom<LEAVE, CtlClicked, &PtTown::Leave>,
    // the game
    FrHear<BattleChosen, &PtTown::ChooseBattle>,
    FrHear<PartyMapsListed, &PtTown::HearMaps>,
    FrHear<BattlesOpened, &PtTown::HearBattles>,
    FrHear<PartyStatusLine, &PtTown::Refresh>,
    FrOn<FrTimerMsg, &PtTown::Refresh>,
};
}

constinit const FrClass PtTownProc = {.rows = ROWS};
