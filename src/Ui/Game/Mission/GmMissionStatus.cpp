#include "Ui/Game/Mission/GmMissionStatus.h"

#include "Client/Character/ChCli.h"
#include "Client/Mission/MsCli.h"
#include "Client/Party/PyCli.h"
#include "Events/MissionEvents.h"
#include "Events/PartyEvents.h"
#include "Events/WindowEvents.h"
#include "Messages/PartyResult.h"
#include "Text/Const/ConstTime.h"
#include "Text/Const/ConstTxtStyle.h"
#include "Text/TextNames.h"
#include "Ui/Game/Mission/ScoreBox.h"
#include "Ui/Game/Shared/Window/GmAwait.h"
#include "Ui/GameControls/UiControls.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace
{
// --- A line ---

class Entry : public CtlInstance
{
public:
    void Create()
    {
        FrIgnoreMouse(Frame());
        FrHandlerPush(Frame(), &UiMarginsProc<7, 9, 7, 9>);
    }
    void Set(const GmMissionStatusEntryMsg& in);
    void Tick(const FrTimerMsg& in);
    void Arrange(FrRoom& in);

    // --- Its buttons ---
    void Choose() { GamePost(BattleChosen{m_event}); }
    void ShowTournament() { GamePost(TournamentWanted{m_event}); }
    void Cancel()
    {
        GmAwait(Child(CANCEL));
        m_isAsking = true;
        PyCliStatusRequest();
        m_isAsking = false;
    }
    void HearAnswer(const PartyCancelAnswered& in)
    {
        if (in.code != PARTY_RESULT_DONE)
            FrEnable(Child(CANCEL), true);
    }
    void HearRefused()
    {
        if (m_isAsking)     // else something else was refused
            FrEnable(Child(CANCEL), true);
    }
    void HearBusy(const TournamentBusyChanged& in) { FrEnable(Child(SHOW), !in.isBusy); }

private:
    enum : uint32_t
    {
        CHOOSE,
        CANCEL,
        SHOW,
        TIME,
        TEXT
    };
    static constexpr float STEP = 0.25f;

    void AddText(uint32_t id, CodedText text, uint32_t style)
    {
        if (!FrIsValid(Child(id)))
            CtlTextSetLook(FrCreate(Frame(), {.id = id, .proc = &CtlTextProc, .style = style | FR_STYLE_ARRANGED}),
                           {TXT_HEADER_2, FNT_EFFECT_OUTLINE});
        CtlTextSetText(Child(id), text);
    }
    void AddButton(uint32_t id, uint32_t flag, TextId label)
    {
        if (m_flags & flag)
            FrCreate(Frame(),
                     {.id = id, .proc = &UiCtlBtnProc, .style = CTL_BTN_ART | FR_STYLE_ARRANGED, .parameter = label});
    }
    void ShowTime();

    uint32_t m_flags = 0, m_event = 0;
    GmStatusTime m_kind = GmStatusTime::NONE;
    double m_seconds = 0;
    long m_shown = -1;
    bool m_isFlashing = false, m_isAsking = false;
};

void Entry::Set(const GmMissionStatusEntryMsg& in)
{
    constexpr uint32_t RED = 0x40FF0000;
    m_flags = in.flags;
    m_event = in.event;
    m_kind = in.time;
    m_seconds = in.time == GmStatusTime::DOWN ? in.seconds : 0;
    if (m_flags & GM_STATUS_BOXED)
        FrHandlerPush(Frame(), &UiCtlTipProc);
    if (m_flags & GM_STATUS_BOXED && m_flags & GM_STATUS_ALERT)
        FrSendMessage(Frame(), UiCtlBackColorMsg{RED});

    if (in.text && *in.text)
        AddText(TEXT, in.text, CTL_TEXT_CENTRE);
    if (m_kind != GmStatusTime::NONE)
    {
        ShowTime();
        FrTimerSet(Frame(), 0, STEP);
    }
    AddButton(SHOW, GM_STATUS_SHOW, TEXT_SHOW);
    AddButton(CHOOSE, GM_STATUS_CHOOSE, TEXT_JOIN);
    AddButton(CANCEL, GM_STATUS_CANCEL, TEXT_CANCEL);
    if (m_flags & GM_STATUS_SHOW)
        FrEnable(Child(SHOW), !GamePost(IsTournamentBusy{}).answer);
    ShowTime();
}

void Entry::Tick(const FrTimerMsg& in)
{
    if (in.timer == GM_AWAIT_TIMER)
        return FrEnable(Child(CANCEL), true);
    if (m_kind == GmStatusTime::DOWN)
        m_seconds = std::max(m_seconds - in.seconds, 0.0);
    else if (m_kind == GmStatusTime::UP)
        m_seconds += in.seconds;
    ShowTime();
    FrTimerSet(Frame(), 0, STEP);
}

void Entry::ShowTime()
{
    constexpr double MS = 0.001, HURRY = 30;
    constexpr float FLASHES = 0.5f;
    if (m_kind == GmStatusTime::NONE)
        return;
    if (m_kind == GmStatusTime::CLOCK)
        if (const std::optional<MsCliClock> clock = MsCliClockGet())
            m_seconds = clock->time * MS;
    if (const long seconds = std::lround(m_seconds); std::exchange(m_shown, seconds) != seconds)
        AddText(TIME, ConstTimeFormatDuration(static_cast<uint32_t>(seconds)), CTL_TEXT_SINGLE_LINE);

    const bool isFlashing = m_kind == GmStatusTime::DOWN && m_seconds <= HURRY;
    if (FrIsValid(Child(CHOOSE)) && std::exchange(m_isFlashing, isFlashing) != isFlashing)
        FrSendMessage(Child(CHOOSE), CtlBtnFlashMsg{isFlashing ? FLASHES : 0});
}

void Entry::Arrange(FrRoom& in)
{
    constexpr float GAP = 4;
    constexpr MarginsConstraints WIDEST = {MARGINS_MOST_WIDTH, 300, 0}, BUTTON = {MARGINS_LEAST_WIDTH, 100, 0};
    constexpr uint32_t BELOW = MARGINS_TOP | MARGINS_CENTRE | MARGINS_CUT_HEIGHT;
    Margins room(in);
    for (const uint32_t text : {TEXT, TIME})
        if (FrIsValid(Child(text)))
        {
            room.Place(Child(text), BELOW, text == TEXT ? WIDEST : MarginsConstraints{});
            room.Inset(MARGINS_TOP, GAP);
        }
    for (const uint32_t button : {SHOW, CHOOSE, CANCEL})
        if (FrIsValid(Child(button)))
            room.Place(Child(button), BELOW, BUTTON);
}

constexpr FrRow<Entry> ENTRY_ROWS[] = {
    FrOn<FrCreateMsg, &Entry::Create>, FrOn<GmMissionStatusEntryMsg, &Entry::Set>, FrOn<FrTimerMsg, &Entry::Tick>,
    FrOn<FrLayoutMsg, &Entry::Arrange>, FrOn<FrMeasureMsg, &Entry::Arrange>,
    // its buttons
    FrFrom<0, CtlClicked, &Entry::Choose>, FrFrom<1, CtlClicked, &Entry::Cancel>,
    FrFrom<2, CtlClicked, &Entry::ShowTournament>, FrHear<TournamentBusyChanged, &Entry::HearBusy>,
    FrHear<PartyCancelAnswered, &Entry::HearAnswer>, FrHear<PartyAnswered, &Entry::HearRefused>,     // nothing was sent
};

// --- All of them ---

class MissionStatus : public CtlInstance
{
public:
    void Create()
    {
        FrIgnoreMouse(Frame());
        FrCreate(Frame(), {.id = SCORES, .proc = &ScoreBoxProc, .style = FR_STYLE_ARRANGED});
        if (const std::optional<MsCliClock> clock = MsCliClockGet())
            ShowClock({clock->isBoxed, clock->hasNoTime, clock->caption});
        if (PyCliMayChooseBattle())
            ShowBattles(true);
    }

    // --- The mission's clock ---
    void ShowClock(const ClockChanged& in);
    void HideClock() { Remove(CLOCK); }

    // --- What the party waits for ---
    void ShowParty(const PartyStatusLine& in)
    {
        Show(PARTY, {.seconds = in.seconds,
                     .flags = GM_STATUS_BOXED | (in.canCancel ? uint32_t{GM_STATUS_CANCEL} : 0),
                     .text = CodedText(in.text),
                     .time = in.seconds ? GmStatusTime::DOWN : GmStatusTime::NONE});
    }
    void HearBattles(const BattlesOpened& in) { ShowBattles(in.isOpen); }
    void SetBattles(const GmMissionStatusBattlesMsg& in) { ShowBattles(in.isOpen); }
    void HearMode(const PartyModeChanged& in)
    {
        if (in.isActive)
            return;
        Remove(PARTY);
        if (PyCliMayChooseBattle())
            ShowBattles(true);
    }

    // --- The next tournament ---
    void ShowTournament(const TournamentNotice& in)
    {
        enum : uint32_t
        {
            CHOOSES = 1,
            CANCELS = 2,
            SHOWS = 4
        };
        const uint32_t flags = GM_STATUS_BOXED | (in.kind & CANCELS ? uint32_t{GM_STATUS_CANCEL} : 0) |
                               (in.kind & SHOWS ? uint32_t{GM_STATUS_SHOW} : 0) |
                               (in.kind & CHOOSES ? GM_STATUS_ALERT | GM_STATUS_CHOOSE : 0u);
        Show(TOURNAMENT, {.seconds = in.seconds,
                          .flags = flags,
                          .text = CodedText(in.text),
                          .time = in.seconds ? GmStatusTime::DOWN : GmStatusTime::NONE,
                          .event = in.tournament});
    }

    void Arrange(FrRoom& in);

private:
    enum : uint32_t
    {
        SCORES,
        PARTY,
        TOURNAMENT,
        CLOCK
    };

    void Remove(uint32_t id)
    {
        FrDestroy(Child(id));
        ShowScores();
    }
    // The scores make room for what the party waits for.
    void ShowScores()
    {
        FrShow(Child(SCORES), !FrIsValid(Child(PARTY)) && !FrIsValid(Child(TOURNAMENT)));
        FrUpdateRect(Frame());
    }
    void Show(uint32_t id, const GmMissionStatusEntryMsg& entry)
    {
        Remove(id);
        const bool hasText = entry.text && *entry.text;
        if (!hasText && id != CLOCK)
            return;
        FrSendMessage(FrCreate(Frame(), {.id = id, .proc = &GmMissionStatusEntryProc, .style = FR_STYLE_ARRANGED}),
                      entry);
        ShowScores();
    }
    void ShowBattles(bool isOpen)
    {
        if (PyCliIsLeader())
            return;     // who leads the party has a window for it
        if (!isOpen)
            return Remove(PARTY);
        const std::span<const PyCliPlayer> players = PyCliPartyGetPlayers({});
        const char16_t* name = players.empty() ? nullptr : CharCliPlayerGetPlainName(players.front().player);
        const CodedText who = name ? CodedText(TEXT_STRING, Lit1(name)) : CodedText(TEXT_UNNAMED);
        Show(PARTY, {.flags = GM_STATUS_BOXED, .text = {TEXT_WHO_CHOOSES, Str1(who)}});
    }
};

// Over scores that are wider than high, the lines stand in a row if there is room.
void MissionStatus::Arrange(FrRoom& in)
{
    constexpr float GAP = 10;
    constexpr uint32_t BELOW = MARGINS_TOP | MARGINS_CENTRE | MARGINS_CUT_HEIGHT;
    std::vector<FrameId> entries;
    FrArea row = {-GAP, 0};
    for (const uint32_t id : {PARTY, CLOCK, TOURNAMENT})
        if (const FrameId entry = Child(id); FrIsValid(entry))
        {
            const FrArea size = FrMeasure(entry, in);
            row = {row.width + GAP + size.width, std::max(row.height, size.height)};
            entries.push_back(entry);
        }
    const FrArea scores = FrMeasure(Child(SCORES), in);
    const bool hasRoom = in.width <= 0 || row.width <= in.width;
    const bool isRow = entries.size() > 1 && scores.width > scores.height && hasRoom;

    Margins room(in), beside = room;
    if (isRow)
    {
        if (!in.isMeasured)
            beside.Inset(MARGINS_LEFT, (in.width - row.width) / 2);
        room.Inset(MARGINS_TOP, row.height + GAP);
    }
    for (const FrameId entry : entries)
        if (isRow)
        {
            beside.Place(entry, MARGINS_TOP | MARGINS_LEFT | MARGINS_CUT_WIDTH);
            beside.Inset(MARGINS_LEFT, GAP);
        }
        else
        {
            room.Place(entry, BELOW);
            room.Inset(MARGINS_TOP, GAP);
        }
    if (FrIsShown(Child(SCORES)))
        room.Place(Child(SCORES), BELOW);
}

void MissionStatus::ShowClock(const ClockChanged& in)
{
    const bool canCancel = MsCliGetInstanceKind() == InstanceKind::TOWN && MsCliGetMapKind() != MISSION_GUILD_HALL &&
                           PyCliIsEntering() && PyCliIsLeader();
    Show(CLOCK, {.flags = (in.isBoxed ? uint32_t{GM_STATUS_BOXED} : 0) | (canCancel ? uint32_t{GM_STATUS_CANCEL} : 0),
                 .text = CodedText(in.caption),
                 .time = in.hasNoTime ? GmStatusTime::NONE : GmStatusTime::CLOCK});
}

constexpr FrRow<MissionStatus> ROWS[] = {
    FrOn<FrCreateMsg, &MissionStatus::Create>,          FrOn<FrLayoutMsg, &MissionStatus::Arrange>,
    FrOn<FrMeasureMsg, &MissionStatus::Arrange>,        FrHear<ClockChanged, &MissionStatus::ShowClock>,
    FrHear<ClockRemoved, &MissionStatus::HideClock>,    FrHear<PartyStatusLine, &MissionStatus::ShowParty>,
    FrHear<BattlesOpened, &MissionStatus::HearBattles>, FrOn<GmMissionStatusBattlesMsg, &MissionStatus::SetBattles>,
    FrHear<PartyModeChanged, &MissionStatus::HearMode>, FrHear<TournamentNotice, &MissionStatus::ShowTournament>,
};
}

constinit const FrClass GmMissionStatusProc = {.rows = ROWS};
constinit const FrClass GmMissionStatusEntryProc = {.rows = ENTRY_ROWS};
