#include "Ui/Game/Shared/Agent/GmAgentStatus.h"

#include "AgentView/AvApi.h"
#include "Base/rtl/Math.h"
#include "Client/Character/ChCli.h"
#include "Client/Mission/MsCli.h"
#include "Client/Party/PyCli.h"
#include "Events/AgentEvents.h"
#include "Events/PartyEvents.h"
#include "Events/WindowEvents.h"
#include "Graphics/Image/Font/FntConv.h"
#include "Text/TextNames.h"
#include "Ui/ArtNames.h"
#include "Ui/Game/Shared/Action/GmCoreAction.h"
#include "Ui/Game/Shared/Agent/GmAgentLabel.h"
#include "Ui/Game/Shared/Agent/GmAgentStatusDot.h"
#include "Ui/Game/Shared/Window/GmFollow.h"
#include "Ui/Game/Shared/Window/GmHud.h"
#include "Ui/GameControls/UiControls.h"

#include <algorithm>
#include <cmath>
#include <optional>

namespace
{
enum : uint32_t
{
    ACTIONS,
    READY,
    NAME,
    HEALTH,
    ENERGY,
    DOT
};

// --- What bars show ---

constexpr uint32_t FULL = 2048;     // of each bar
constexpr uint32_t NO_TINT = 8;

enum BarKind : uint32_t     // as UiCtlProgressStatusProc draws them
{
    BAR_HURT_OFTEN = 0,
    BAR_HURT = 1,
    BAR_GREY = 2,
    BAR_ENERGY = 3,
    BAR_HEALTH = 5,
    BAR_POISONED = 7,
    BAR_UNKNOWN = 8,
    BAR_NONE = 9
};

struct Bar
{
    uint32_t kind = BAR_UNKNOWN, tint = NO_TINT;
    uint32_t value = 0, level = FULL;
    int32_t arrows = 0;
    std::optional<uint32_t> points;

    bool operator==(const Bar&) const = default;
};

// How the points are written down.
struct Measure
{
    float arrow;     // points a second for each
    float least;     // points of whoever is there
};
constexpr Measure HEALTH_MEASURE = {2, 1}, ENERGY_MEASURE = {0.33f, 0};

// The server's numbers may be anything.
float PartOf(float value)
{
    return value > 0 ? std::min(value, 1.0f) : 0;
}

// Whoever is weakened has a smaller whole.
Bar MakeBar(uint32_t kind, const CharMeterDisplay& meter, const Measure& measure, bool hasNumbers, float whole = 1)
{
    constexpr float ROUNDING = 0.001f;
    const float part = std::min(PartOf(meter.fraction), PartOf(meter.value));
    const float end = whole < 1 ? 1 : PartOf(meter.value);
    Bar bar = {
        .kind = kind, .value = MathRoundToUint(whole * part * FULL), .level = MathRoundToUint(whole * end * FULL)};
    if (!hasNumbers)
        return bar;
    constexpr float MOST_POINTS = 1e9f, MOST_ARROWS = 10;
    const float maximum = std::min(static_cast<float>(meter.maximum), MOST_POINTS);
    bar.points =
        meter.stateFlags & CHAR_DEAD ? 0 : static_cast<uint32_t>(std::max(maximum * part, measure.least) + ROUNDING);
    const float arrows = maximum * meter.rate / measure.arrow;
    bar.arrows = std::isfinite(arrows) ? MathRoundToInt(std::clamp(arrows, -MOST_ARROWS, MOST_ARROWS)) : 0;
    return bar;
}

void Tell(FrameId frame, const Bar& bar)
{
    FrSendMessage(frame, UiCtlProgressTintMsg{bar.tint});
    FrSendMessage(frame, UiCtlProgressKindMsg{bar.kind});
    FrSendMessage(frame, CtlProgressValueMsg{bar.value});
    FrSendMessage(frame, UiCtlProgressThresholdMsg{bar.level});
    FrSendMessage(frame, UiCtlProgressStatusArrowsMsg{bar.arrows});
    FrSendMessage(frame, CtlProgressLabelMsg{bar.points ? CodedText(TEXT_NUMBER, Num1(*bar.points)) : CodedText()});
}

// --- The mark of players who are ready ---

class ReadyMark : public CtlInstance
{
public:
    FrFlow Measure(FrMeasureMsg& in)
    {
        in.needed = {24, 24};
        return FrFlow::STOP;
    }
    void Build(const FrBuildMsg& in)
    {
        constexpr uint32_t TICK = 1;
        if (in.Has(0))
            UiArtAdd(Frame(), ART_PARTY_MARKS, in.rect, 0, TICK);
    }
};
constexpr FrRow<ReadyMark> READY_ROWS[] = {
    FrOn<FrMeasureMsg, &ReadyMark::Measure>,
    FrOn<FrBuildMsg, &ReadyMark::Build>,
};
constinit const FrClass READY_PROC = {.rows = READY_ROWS};

// --- The window ---

class Status : public GmFollower
{
public:
    void Create();
    void Refresh() override;
    void SetPlayer(const GmAgentStatusPlayerMsg& in);
    void SetGrey(const GmAgentStatusGreyMsg& in);
    void Select(const GmAgentStatusSelectMsg& in)
    {
        if (std::exchange(m_isSelected, in.isSelected) != in.isSelected)
            Recolor();
    }
    void SetName(const GmAgentStatusNameMsg& in) { FrSendMessage(Child(NAME), GmAgentLabelNameMsg{in.name}); }
    void SetProfessions(const GmAgentStatusProfessionMsg& in)
    {
        FrSendMessage(Child(NAME), GmAgentLabelProfessionsMsg{in.primary, in.secondary, int32_t(in.level)});
    }

    void UpdateBars();
    void ChangeTarget(const TargetChanged& in) { UpdateSelection(in.target); }
    void HearState(const AgentStateChanged& in)
    {
        if (in.changed & CHAR_DEAD)
            Recolor();
    }
    void HearShown(const AgentShown& in)
    {
        if (m_player != PlayerId{} && Agent() != in.agent && CharCliPlayerGetAgentId(m_player) == in.agent)
            return Follow({in.agent});     // he has only now come
        if (in.agent == Agent())
            Recolor();
    }
    void HearReady(const PartyPlayerReadyChanged& in)
    {
        if (in.player->player == m_player)
            ShowReady(in.player->isReady);
    }

    void Enable(const FrEnableMsg& in) { TakeMouse(in.isEnabled); }
    void Recolor();
    void Press(const FrPressMsg& in);
    void Place(const FrLayoutMsg& in);
    void Measure(FrMeasureMsg& in);

private:
    bool Has(uint32_t style) const { return FrTestStyle(Frame(), style); }
    bool IsDead() const { return AvCharIsKnown(Agent()) && AvCharGetFlags(Agent()) & CHAR_DEAD; }
    static bool IsInTown() { return MsCliGetInstanceKind() == InstanceKind::TOWN; }
    void TakeMouse(bool takes)
    {
        constexpr uint32_t MOUSE = FR_MOUSE_LEFT | FR_MOUSE_HOVER;
        FrSetMouseMask(Frame(), takes ? MOUSE : 0, takes ? 0 : uint32_t{FR_MOUSE_ALL});
    }
    void UpdateSelection(AgentId target);
    // The colors of somebody else don't fade out over his.
    void ForgetBars()
    {
        for (const uint32_t bar : {HEALTH, ENERGY})
        {
            FrSendMessage(Child(bar), UiCtlProgressTintMsg{NO_TINT});
            FrSendMessage(Child(bar), UiCtlProgressKindMsg{BAR_NONE});
        }
        m_health = m_energy = {};
    }
    void UpdateReady();
    void ShowReady(bool isReady)
    {
        FrShow(Child(READY), isReady);
        FrInvalidateRect(Frame());     // the name makes room for it
    }
    Bar FindHealth() const;
    Bar FindEnergy() const;
    void ShowCutName(float room);
    static void Update(FrameId frame, std::optional<Bar>& shown, const Bar& now)
    {
        if (shown != now)
            Tell(frame, *(shown = now));
    }

    AgentId m_seen{};        // whom the bars are about
    PlayerId m_player{};     // in parties
    bool m_isGrey = false, m_isSelected = false;
    bool m_hasNameTip = false;
    std::optional<Bar> m_health, m_energy;     // as they are shown
};

void Status::Create()
{
    const uint32_t barStyle = FR_STYLE_LAYS_OUT | UI_CTL_PROGRESS_WIDE_TEXT |
                              (Has(GM_AGENT_STATUS_THIN) ? uint32_t{UI_CTL_PROGRESS_LARGE} : 0) |
                              (Has(GM_AGENT_STATUS_PALE) ? uint32_t{UI_CTL_PROGRESS_PALE} : 0);
    const uint32_t nameStyle = FR_STYLE_LAYS_OUT |
                               (Has(GM_AGENT_STATUS_NO_DOT) ? uint32_t{GM_AGENT_LABEL_NO_LEVEL} : 0) |
                               (Has(GM_AGENT_STATUS_PALE) ? uint32_t{GM_AGENT_LABEL_PALE} : 0) |
                               (Has(GM_AGENT_STATUS_MEMBER) ? uint32_t{GM_AGENT_LABEL_PLAYER} : 0);
    const bool hasNumbers = Has(GM_AGENT_STATUS_NUMBERS);
    if (Has(GM_AGENT_STATUS_ACTIONS))
        FrCreate(Frame(), {.id = ACTIONS, .proc = &GmCoreActionProc, .style = FR_STYLE_LAYS_OUT});
    if (!hasNumbers)
    {
        FrIgnoreMouse(FrCreate(Frame(), {.id = NAME, .proc = &GmAgentLabelProc, .style = nameStyle}));
        FrSendMessage(Child(NAME), GmAgentLabelEffectsMsg{FNT_EFFECT_SHADOW});
    }
    for (const uint32_t bar : {HEALTH, ENERGY})
    {
        if (!Has(bar == HEALTH ? GM_AGENT_STATUS_HEALTH : GM_AGENT_STATUS_ENERGY))
            continue;
        FrIgnoreMouse(FrCreate(Frame(), {.id = bar, .proc = &UiCtlProgressStatusProc, .style = barStyle}));
        FrSendMessage(Child(bar), CtlProgressMaximumMsg{FULL});
        FrSetDrawOrder(Child(bar), -1);
        FrMsgSubscribe<FrTickMsg>(*this);
    }
    if (!hasNumbers && !Has(GM_AGENT_STATUS_NO_DOT))
        FrIgnoreMouse(FrCreate(Frame(), {.id = DOT, .proc = &GmAgentStatusDotProc, .style = FR_STYLE_LAYS_OUT}));
    Recolor();
    UpdateBars();
}

// --- Whom it shows ---

void Status::Refresh()
{
    if (std::exchange(m_seen, Agent()) != Agent())
        ForgetBars();
    if (m_player != PlayerId{} && CharCliPlayerGetAgentId(m_player) != Agent())
        m_player = {};
    UpdateReady();
    if (m_player == PlayerId{})
        GmTellChildren(Frame(), GmAgentMsg{Agent()});
    else
    {
        for (const uint32_t child : {ACTIONS, DOT})
            FrSendMessage(Child(child), GmAgentMsg{Agent()});
        FrSendMessage(Child(NAME), GmAgentLabelPlayerMsg{m_player});
    }
    m_isSelected = false;
    UpdateSelection(AvSelectGetTarget());
    TakeMouse(true);
    Recolor();
    UpdateBars();
    FrInvalidateRect(Frame());
}

void Status::SetPlayer(const GmAgentStatusPlayerMsg& in)
{
    const AgentId agent = CharCliPlayerGetAgentId(in.player);
    m_player = in.player;
    if (agent == Agent())
        Refresh();
    else
        Follow({agent});
}

void Status::UpdateReady()
{
    const auto& players = PyCliPartyGetPlayers({});
    const auto own = std::ranges::find(players, m_player, &PyCliPlayer::player);
    const bool canBeReady = m_player != PlayerId{} && own != players.end() && m_player != MsCliGetPlayerNumber() &&
                            IsInTown() && !MsCliIsObserving();
    if (!canBeReady)
        return FrDestroy(Child(READY));
    if (Child(READY) == FrameId{})
    {
        FrIgnoreMouse(FrCreate(Frame(), {.id = READY, .proc = &READY_PROC, .style = FR_STYLE_LAYS_OUT}));
        FrSetDrawOrder(Child(READY), 1);
    }
    ShowReady(own->isReady);
}

void Status::SetGrey(const GmAgentStatusGreyMsg& in)
{
    m_isGrey = in.isGrey;
    FrShow(Child(DOT), !in.isGrey);
    FrSendMessage(Child(NAME), GmAgentLabelFollowMsg{!in.isGrey});
    TakeMouse(!in.isGrey || IsInTown());
    Recolor();
    UpdateBars();
}

// In towns whoever was chosen last stays so.
void Status::UpdateSelection(AgentId target)
{
    if (target != AgentId{} && target == Agent())
    {
        Select({true});
        if (IsInTown())
            FrNotifyParent(Frame(), GmAgentStatusChosen{});
    }
    else if (!IsInTown())
        Select({false});
}

// --- How it looks ---

void Status::Recolor()
{
    const bool isAbsent = Has(GM_AGENT_STATUS_PRESENCE) && !AvAgentIsValid(Agent());
    const bool showsSelection = Has(GM_AGENT_STATUS_SELECTION);
    const uint32_t color = m_isGrey                         ? 0xFF808080
                           : IsDead()                       ? 0xFFA0A0A0
                           : isAbsent                       ? 0xFFC0C0C0
                           : m_isSelected && showsSelection ? 0xFFFFEB46
                                                            : 0xFFFFFFFF;
    FrSendMessage(Child(NAME), GmAgentLabelColorMsg{color});
    if (!showsSelection)
        return;
    for (const uint32_t bar : {HEALTH, ENERGY})
    {
        FrSendMessage(Child(bar), UiCtlProgressMarkMsg{FrIsHovered(Frame())});
        FrSendMessage(Child(bar), UiCtlProgressMarkOtherMsg{m_isSelected});
    }
}

Bar Status::FindHealth() const
{
    constexpr float WEAKENED_WHOLE = 0.8f;
    if (m_isGrey)
        return {.kind = BAR_GREY};
    if (!AvCharIsKnown(Agent()))
        return Has(GM_AGENT_STATUS_MEMBER) ? Bar{.kind = BAR_HEALTH, .value = FULL} : Bar{};
    const CharMeterDisplay meter = AvCharGetHealth(Agent());
    const bool hasTint = Has(GM_AGENT_STATUS_TINTED);
    const uint32_t kind = hasTint                              ? BAR_HEALTH
                          : meter.stateFlags & CHAR_POISONED   ? BAR_POISONED
                          : meter.stateFlags & CHAR_HURT_OFTEN ? BAR_HURT_OFTEN
                          : meter.stateFlags & CHAR_HURT       ? BAR_HURT
                                                               : BAR_HEALTH;
    Bar bar = MakeBar(kind, meter, HEALTH_MEASURE, Has(GM_AGENT_STATUS_NUMBERS),
                      meter.stateFlags & CHAR_WEAKENED ? WEAKENED_WHOLE : 1);
    if (hasTint && AvAgentIsValid(Agent()))
        bar.tint = std::min(AvCharGetTeamColour(Agent()), NO_TINT);
    return bar;
}

Bar Status::FindEnergy() const
{
    if (m_isGrey)
        return {.kind = BAR_GREY};
    if (!AvCharIsKnown(Agent()))
        return {};
    return MakeBar(BAR_ENERGY, AvCharGetEnergy(Agent()), ENERGY_MEASURE, Has(GM_AGENT_STATUS_NUMBERS));
}

void Status::UpdateBars()
{
    if (Has(GM_AGENT_STATUS_HEALTH))
        Update(Child(HEALTH), m_health, FindHealth());
    if (Has(GM_AGENT_STATUS_ENERGY))
        Update(Child(ENERGY), m_energy, FindEnergy());
}

// --- The mouse ---

void Status::Press(const FrPressMsg& in)
{
    if (in.button != OsMouseButton::LEFT)
        return;
    uint32_t flags = in.isDouble ? CHOSEN_TWICE | CHOSEN_BY_CLICK : CHOSEN_BY_CLICK | CHOSEN_ONLY;
    if (Has(GM_AGENT_STATUS_NUMBERS))
    {
        flags = CHOSEN_BY_CLICK | CHOSEN_ONLY | (in.isDouble ? CHOSEN_TWICE : 0u);
        if (GmIsActionKeyHeld() && AvCharIsKnown(Agent()))
        {
            if (Has(GM_AGENT_STATUS_HEALTH))
                CharCliCallTarget(IsDead() ? CALL_IS_DEAD : CALL_HEALTH, Agent());
            if (Has(GM_AGENT_STATUS_ENERGY))
                CharCliCallTarget(IsDead() ? CALL_IS_DEAD : CALL_ENERGY, Agent());
        }
    }
    if (m_player != PlayerId{})
        GamePost(PlayerChosen{flags, m_player});
    else
        GamePost(AgentChosen{flags, Agent()});
    if (IsInTown())
        FrNotifyParent(Frame(), GmAgentStatusChosen{});
}

// --- Its place ---

void Status::Measure(FrMeasureMsg& in)
{
    constexpr float HEIGHT = 22, THIN = 0.08f, THINNEST = 4, SECOND_BAR = 12;
    const auto thin = [=](float length, float room) { return std::max(THINNEST, std::min(THIN * length, room)); };
    in.needed = {in.width, HEIGHT};
    if (Has(GM_AGENT_STATUS_THIN))
        in.needed = in.height <= in.width ? FrArea{in.width, thin(in.width, in.height)}
                                          : FrArea{thin(in.height, in.width), in.height};
    if (Has(GM_AGENT_STATUS_HEALTH) && Has(GM_AGENT_STATUS_ENERGY))
        in.needed.height += SECOND_BAR;
}

// The bars lie behind all the rest.
void Status::Place(const FrLayoutMsg& in)
{
    constexpr float ENERGY_HEIGHT = 12;
    constexpr uint32_t FROM_LEFT = MARGINS_LEFT | MARGINS_CENTRE | MARGINS_CUT_WIDTH;
    FrRoom all = in;
    Margins room(all);
    if (Has(GM_AGENT_STATUS_ACTIONS))
    {
        room.Place(Child(ACTIONS), FROM_LEFT);
        room.Inset(MARGINS_LEFT, 3);
    }
    if (Has(GM_AGENT_STATUS_HEALTH) && Has(GM_AGENT_STATUS_ENERGY))
        room.Place(Child(ENERGY), MARGINS_BOTTOM | MARGINS_FILL_WIDTH | MARGINS_CUT_HEIGHT,
                   {MARGINS_HEIGHT, 0, ENERGY_HEIGHT});
    else
        room.Place(Child(ENERGY), MARGINS_FILL);
    room.Place(Child(HEALTH), MARGINS_FILL);
    room.Inset(MARGINS_LEFT, 3);
    room.Inset(MARGINS_RIGHT, 4);
    if (FrIsShown(Child(READY)))
        room.Place(Child(READY), FROM_LEFT);
    if (FrIsShown(Child(DOT)))
    {
        room.Place(Child(DOT), MARGINS_RIGHT | MARGINS_CENTRE | MARGINS_CUT_WIDTH);
        room.Inset(MARGINS_RIGHT, 4);
    }
    const bool isLeft = Has(GM_AGENT_STATUS_MEMBER) || AvAgentGetKind(Agent()) == AV_KIND_CHARACTER;
    if (isLeft)
        room.Inset(MARGINS_LEFT, 2);
    if (Child(NAME) != FrameId{})
        ShowCutName(room.Free().x1 - room.Free().x0);
    room.Place(Child(NAME), MARGINS_CENTRE | (isLeft ? uint32_t{MARGINS_LEFT} : 0));
}

// A name that is too long for its room is whole in the tip.
void Status::ShowCutName(float room)
{
    const bool isCut = FrMeasure(Child(NAME)).width > room;
    if (isCut)
        UiTipSetText(Frame(), GmAgentLabelGetName(Child(NAME)));
    else if (m_hasNameTip)
        FrTipClear(Frame());
    m_hasNameTip = isCut;
}

constexpr FrRow<Status> ROWS[] = {
    FrOn<FrCreateMsg, &Status::Create>,
    FrOn<FrEnableMsg, &Status::Enable>,
    FrOn<FrPressMsg, &Status::Press>,
    FrOn<FrHoverMsg, &Status::Recolor>,
    FrOn<FrLayoutMsg, &Status::Place>,
    FrOn<FrMeasureMsg, &Status::Measure>,
    FrHearWhile<FrTickMsg, &Status::UpdateBars>,
    // its owner
    FrOn<GmAgentStatusGreyMsg, &Status::SetGrey>,
    FrOn<GmAgentStatusPlayerMsg, &Status::SetPlayer>,
    FrOn<GmAgentStatusSelectMsg, &Status::Select>,
    FrOn<GmAgentStatusNameMsg, &Status::SetName>,
    FrOn<GmAgentStatusProfessionMsg, &Status::SetProfessions>,
    // the agent
    FrHear<AgentShown, &Status::HearShown>,
    GmAbout<AgentGone, &Status::Recolor>,
    GmAbout<AgentStateChanged, &Status::HearState>,
    FrHear<TargetChanged, &Status::ChangeTarget>,
    FrHear<PartyPlayerReadyChanged, &Status::HearReady>,
};
}

constinit const FrClass GmAgentStatusProc = {.rows = ROWS};
