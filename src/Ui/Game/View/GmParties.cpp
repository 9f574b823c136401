#include "Ui/Game/View/GmParties.h"

#include "Client/Chat/CommCli.h"
#include "Client/Mission/MsCli.h"
#include "Client/Party/PyCli.h"
#include "Events/CharEvents.h"
#include "Events/ChatEvents.h"
#include "Events/PartyEvents.h"
#include "Events/ShellEvents.h"
#include "Events/WindowEvents.h"
#include "Messages/PartyResult.h"
#include "Platform/Pref/PrApi.h"
#include "Text/Const/ConstParty.h"
#include "Text/TextNames.h"
#include "Ui/Game/Match/AutoTourn.h"
#include "Ui/Game/Match/ScoreSummary.h"
#include "Ui/Game/Mission/GmMissionStatus.h"
#include "Ui/Game/Party/PtFrame.h"
#include "Ui/Game/Shared/Window/GmLate.h"
#include "Ui/Game/View/GmPopups.h"
#include "Ui/Game/View/GmWindows.h"
#include "Ui/GameControls/UiCtlDlg.h"
#include "Ui/Shell/UiApi.h"
#include "Ui/Shell/UiError.h"
#include "Ui/Shell/UiWait.h"

#include <utility>

namespace
{
constexpr uint32_t PARTY = uint32_t(GmChild::PARTY), REFUSAL = uint32_t(GmChild::PARTY_ERROR),
                   REDIRECT = uint32_t(GmChild::REDIRECT), LEAVING = uint32_t(GmChild::OBSERVER_NOTICE),
                   SUMMARY = uint32_t(GmChild::SCORE_SUMMARY), MISSIONS = GmChildId(GmWindow::SELECT_MISSION);

bool IsInTown()
{
    return MsCliGetInstanceKind() == InstanceKind::TOWN;
}

bool HasBattles()
{
    return IsInTown() && MsCliGetMapFlags() & MISSION_HAS_BATTLES;
}

// In towns it stays.
uint32_t FrameFlags()
{
    const bool canClose = !IsInTown() || MsCliIsObserving();
    return UI_CTL_DLG_WIDTH | UI_CTL_DLG_CAPTION | UI_CTL_DLG_THIN |
           (canClose ? UI_CTL_DLG_CLOSE | UI_CTL_DLG_NO_ESCAPE : 0u);
}

// Where there is little height, a full party would reach into the chat. In towns it has more to show, and nothing stands
// above it.
const char16_t* FindForm()
{
    constexpr float LEAST_HEIGHT = 880;
    const bool isLow = IsInTown() && FrGetScreenSize().height < LEAST_HEIGHT;
    return isLow ? u"GmView-Party-Above" : u"GmView-Party";
}

void OpenParty()
{
    const bool isThere = MsCliIsObserving() ? PyCliOnlyObserves() : PyCliGetOwnPartyId() != PartyId{};
    if (!isThere)
        return;
    if (const FrameId open = GmViewFind(GmChild::PARTY); FrIsValid(open))
        return FrActivate(open);
    const FrameId view = GmViewGetFrame();
    const FrameId frame =
        FrCreate(view, {.id = PARTY, .proc = &PtFrameProc, .style = FR_STYLE_WINDOW, .name = u"Party"});
    UiCtlDlgDress(frame, TEXT_PARTY, FrameFlags());
    FrSendMessage(frame, PtChoosingMsg{FrIsValid(GmWindowFind(GmWindow::SELECT_MISSION))});
    FrFormApply(view, FindForm());
    GmWindowRestorePlace(frame, PR_WINDOW_PARTY);
    GmViewShow(GmChild::PARTY, !MsCliIsObserving() || PrGetFlag(PR_FLAG_PARTY_WINDOW));
}

void CloseParty()
{
    FrDestroy(GmViewFind(GmChild::PARTY));
}

class GmParties : public GmLate
{
public:
    void Create()
    {
        m_party = PyCliGetOwnPartyId();
        OpenParty();
    }

    // Another party is another window, which takes long to make for a large one. The same one may have grown while the player
    // writes in it.
    void Renew(const OwnPartySet&)
    {
        if (!FrIsValid(Child(PARTY)))
            Refresh();
        else if (m_party != PyCliGetOwnPartyId())
            Later();
    }
    void Refresh() override
    {
        if (std::exchange(m_party, PyCliGetOwnPartyId()) != PyCliGetOwnPartyId())
            CloseParty();
        if (!FrIsValid(Child(PARTY)))
            OpenParty();
    }
    void Observe()
    {
        CloseParty();
        OpenParty();
        const bool isWanted = PrIsWindowVisible(PR_WINDOW_MAP);
        GmWindowOpen(GmWindow::MAP);
        PrSetWindowVisible(PR_WINDOW_MAP, isWanted);     // on other maps
    }
    void Hide()
    {
        GmViewShow(GmChild::PARTY, false);
        PrSetFlag(PR_FLAG_PARTY_WINDOW, false);
    }

    // --- Missions and battles ---
    void OfferMissions(const PtMissionsOffered& in)
    {
        if (FrIsValid(GmWindowOpen(GmWindow::SELECT_MISSION, GmSelectMissionParam{in.maps, in.options})))
            FrSendMessage(Child(PARTY), PtChoosingMsg{true});
    }
    void ChooseMission(const GmMissionSelected& in) { FrSendMessage(Child(PARTY), PtMissionMsg{in.map, in.option}); }
    void EndMissions() { FrSendMessage(Child(PARTY), PtChoosingMsg{false}); }
    void ShowBattles(const BattleWindowWanted& in)
    {
        if (!PyCliIsLeader())
            return;
        if (in.isOpen)
            GmWindowOpen(GmWindow::PARTY_BATTLE);
        else
            GmWindowClose(GmWindow::PARTY_BATTLE);
    }
    void HearBattles(const BattlesOpened& in)
    {
        if (!in.isOpen)
            GmWindowClose(GmWindow::PARTY_BATTLE);
    }
    void HearMode(const PartyModeChanged& in)
    {
        if (!HasBattles())
            return;
        GmViewShow(GmChild::PARTY, !in.isActive);
        if (in.isActive)
            GmWindowClose(GmWindow::PARTY_BATTLE);
        if (!in.isActive && PyCliMayChooseBattle() && !FrIsValid(Child(REFUSAL)))
            ShowBattles({true});
    }

    // Whoever was refused for now can still choose among the battles.
    void ChooseBattle()
    {
        if (!PyCliMayChooseBattle())
            return;
        GmWindowOpen(GmWindow::PARTY_BATTLE);
        const FrameId status = FrGetChild(Child(uint32_t(GmChild::MISSION_STATUS)), 0);
        FrSendMessage(status, GmMissionStatusBattlesMsg{true});
    }

    // --- Answers, and what others want ---
    void HearAnswer(const PartyAnswered& in)
    {
        if (in.text)
            GamePost(ChatLine{CHAT_ERROR, in.text});
    }
    void HearEntering(const PartyEnterAnswered& in)
    {
        if (PyCliIsLeader() && in.value == PARTY_ENTER_RESULTS && in.text)
            UiErrorCreateDialog(Frame(), REFUSAL, CodedText(in.text),
                                in.code == PARTY_RESULT_DONE ? uint32_t{UI_ERROR_NO_SIGN} : 0);
    }
    void HearHeld(const PartyHeld& in)
    {
        if (in.isHeld)
            GmWindowClose(GmWindow::PARTY_SEARCH);
    }
    void HearAsking(const SearchAskedBy& in)
    {
        if (const PyCliSearchEntry* entry = PyCliSearchFind(in.entry))
            CommCliShowText(CHAT_GAME, {TEXT_WANTS_TO_JOIN, Lit1(entry->name.c_str())});
    }
    void OfferObserving() { UiAsk(Frame(), REDIRECT, TEXT_OBSERVE_PARTIES_QUESTION); }
    void AnswerObserving(const UiAnswered& in)
    {
        if (in.yes)
            PyCliObservedPartiesRequest();
    }

    // --- Matches ---
    void LeaveMatch(const UiAnswered& in)
    {
        if (in.yes)
            GamePost(ReturnWanted{});
    }
    void ShowSummary(const ScoreSummaryShown& in)
    {
        if (FrIsValid(Child(SUMMARY)))
            return;     // it hears by itself
        const FrameId summary =
            FrCreate(Frame(), {.id = SUMMARY, .proc = &ScoreSummaryProc, .parameter = in, .name = u"ScoreSummary"});
        FrSetDrawOrder(summary, 3);
        FrFormApply(Frame(), u"GmView-Popup");
    }
    void ShowTournament(const TournamentWanted& in)
    {
        FrSendMessage(GmWindowOpen(GmWindow::AUTO_TOURNAMENT), AutoTournChooseMsg{in.event});
    }

private:
    PartyId m_party{};     // whose window it is
};

constexpr FrRow<GmParties> ROWS[] = {
    FrOn<FrCreateMsg, &GmParties::Create>,
    FrHear<OwnPartySet, &GmParties::Renew>,
    FrHear<PartyObserves, &GmParties::Observe>,
    FrFrom<PARTY, PtHidden, &GmParties::Hide>,
    // missions and battles
    FrFrom<PARTY, PtMissionsOffered, &GmParties::OfferMissions>,
    FrFrom<MISSIONS, GmMissionSelected, &GmParties::ChooseMission>,
    FrFrom<MISSIONS, FrDestroyedNote, &GmParties::EndMissions>,
    FrHear<BattleWindowWanted, &GmParties::ShowBattles>,
    FrHear<BattlesOpened, &GmParties::HearBattles>,
    FrHear<PartyModeChanged, &GmParties::HearMode>,
    FrFrom<REFUSAL, UiErrorClosed, &GmParties::ChooseBattle>,
    // answers, and what others want
    FrHear<PartyAnswered, &GmParties::HearAnswer>,
    FrHear<PartyEnterAnswered, &GmParties::HearEntering>,
    FrHear<PartyHeld, &GmParties::HearHeld>,
    FrHear<SearchAskedBy, &GmParties::HearAsking>,
    FrHear<ObservedPartiesOffered, &GmParties::OfferObserving>,
    FrFrom<REDIRECT, UiAnswered, &GmParties::AnswerObserving>,
    // matches
    FrFrom<LEAVING, UiAnswered, &GmParties::LeaveMatch>,
    FrHear<ScoreSummaryShown, &GmParties::ShowSummary>,
    FrHear<TournamentWanted, &GmParties::ShowTournament>,
};
}

constinit const FrClass GmPartiesProc = {.rows = ROWS, .base = &GmPopupsProc};

void GmObservingToggle()
{
    if (MsCliIsObserving())
        UiAsk(GmViewGetFrame(), LEAVING, TEXT_LEAVE_MATCH_QUESTION);
    else
        GmWindowToggle(GmWindow::OBSERVE_SELECT);
}

void GmPartyToggle()
{
    const bool isOpen = FrIsValid(GmViewFind(GmChild::PARTY));
    if (MsCliIsObserving() && isOpen)
    {
        const bool isShown = !PrGetFlag(PR_FLAG_PARTY_WINDOW);
        PrSetFlag(PR_FLAG_PARTY_WINDOW, isShown);
        GmViewShow(GmChild::PARTY, isShown);
    }
    else if (isOpen && !IsInTown())
    {
        CloseParty();
        UiPlaySound(UI_SOUND_CLOSED, true);
    }
    else
    {
        OpenParty();
        if (!isOpen)
            UiPlaySound(UI_SOUND_OPENED, true);
    }
}
