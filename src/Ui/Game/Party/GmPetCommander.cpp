#include "Ui/Game/Party/GmPetCommander.h"

#include "AgentView/AvApi.h"
#include "Client/Character/ChCli.h"
#include "Events/AgentEvents.h"
#include "Events/CharEvents.h"
#include "Events/WindowEvents.h"
#include "Text/TextNames.h"
#include "Ui/ArtNames.h"
#include "Ui/Game/Party/GmOrderButton.h"
#include "Ui/Game/Shared/Agent/GmAgent.h"
#include "Ui/Game/Shared/Agent/GmAgentStatus.h"
#include "Ui/Game/Shared/Doll/GmAgentDoll.h"
#include "Ui/Game/Shared/Effect/GmEffect.h"
#include "Ui/GameControls/UiControls.h"

#include <algorithm>

namespace
{
enum : uint32_t
{
    FIRST_MODE = 0,
    PORTRAIT = 4,
    EFFECTS,
    HEALTH,
    UPKEEP
};
constexpr uint32_t MODES = HERO_AVOIDS + 1;

AgentId TargetOf(AgentId pet)
{
    const PetData* data = CharCliPetFind(pet);
    return data ? data->target : AgentId{};
}
CodedText NameOf(AgentId pet)
{
    const PetData* data = CharCliPetFind(pet);
    return data && !data->name.empty() ? CodedText(data->name.c_str()) : CodedText(TEXT_A_TARGET);
}

// --- How the pet fights. With a target it attacks, whatever else it was told. ---

FR_MESSAGE(64, ModeShownMsg, uint32_t mode;);
FR_MESSAGE(6, ModeWanted);

class Mode : public GmOrderButton
{
public:
    void Create(const FrCreateMsg& in) { m_mode = in.Number(); }
    void Refresh() override
    {
        FrEnable(Frame(), m_mode != HERO_FIGHTS || TargetOf(Agent()) != AgentId{} || GmIsFoe(AvSelectGetActive()));
        GmOrderButton::Refresh();
    }
    void ShowMode(const ModeShownMsg& in)
    {
        m_shown = in.mode;
        Refresh();
    }

protected:
    Sign GetSign() const override { return {ART_PET_MODES, 2 * m_mode + (m_shown == m_mode)}; }
    CodedText GetTip() const override
    {
        constexpr TextId TIPS[MODES] = {TEXT_PET_FIGHT, TEXT_PET_GUARD, TEXT_PET_AVOID};
        if (m_mode == HERO_FIGHTS && CharCliPetFind(Agent()))
            return GmOrderDescribeTarget(NameOf(Agent()), TargetOf(Agent()));
        return TIPS[m_mode];
    }
    void Order() override { FrNotifyParent(Frame(), ModeWanted{}); }

private:
    uint32_t m_mode = 0, m_shown = MODES;
};
constexpr FrRow<Mode> MODE_ROWS[] = {
    FrOn<FrCreateMsg, &Mode::Create>,
    FrOn<ModeShownMsg, &Mode::ShowMode>,
    FrHear<TargetChanged, &Mode::Refresh>,
};
constinit const FrClass MODE_PROC = {.rows = MODE_ROWS};

// --- The window ---

class Commander : public GmFollower
{
public:
    void Create(const FrCreateMsg& in);
    void Refresh() override
    {
        GmTellChildren(Frame(), GmAgentMsg{Agent()});
        FrSendMessage(Child(PORTRAIT), GmAgentDollFocusMsg{GmDollPreset::HEAD, true});
        ShowTitle();
    }
    void ShowTitle()
    {
        const uint32_t number = GamePost(PetNumberAsked{.pet = Agent()}).number;
        FrSetLabel(Frame(), {TEXT_PET_WITH_NUMBER, Num1(number), Str1(NameOf(Agent()))});
    }
    void Place(const FrLayoutMsg& in);

    void Order(const FrNotifyMsg& in);
    void ShowMode()
    {
        const uint32_t mode = TargetOf(Agent()) != AgentId{} ? HERO_FIGHTS : m_mode;
        for (uint32_t button = 0; button < MODES; ++button)
            FrSendMessage(Child(FIRST_MODE + button), ModeShownMsg{mode});
    }
    // What is reported while the pet has a target only means that target.
    void HearMode(const PetModeChanged& in)
    {
        if (in.pet == Agent() && TargetOf(Agent()) == AgentId{})
        {
            m_mode = in.mode;
            ShowMode();
        }
    }
    void HearTarget(const PetTargetChanged& in)
    {
        if (in.pet == Agent())
            ShowMode();
    }
    void HearName(const PetRenamed& in)
    {
        if (in.pet == Agent())
            ShowTitle();
    }
    void HearEnd(const PetRemoved& in)
    {
        if (in.pet == Agent())
            FrDestroy(Frame());
    }

    void TellPet(GmPetCommanderGetMsg& in) { in.pet = Agent(); }
    void TellOpen(IsPetCommanderOpen& in) { in.answer |= in.pet == Agent(); }
    void Close() { GamePost(PetCommanderClosed{Agent()}); }

private:
    uint32_t m_mode = MODES;     // without a target
};

void Commander::Create(const FrCreateMsg& in)
{
    for (uint32_t mode = 0; mode < MODES; ++mode)
        FrCreate(Frame(), {.id = FIRST_MODE + mode, .proc = &MODE_PROC, .style = FR_STYLE_LAYS_OUT, .parameter = mode});
    const FrNew others[] = {
        {.id = PORTRAIT, .proc = &GmAgentDollProc, .style = GM_AGENT_DOLL_BORDER},
        {.id = EFFECTS, .proc = &GmEffectProc, .style = FR_STYLE_LAYS_OUT | GM_EFFECT_SMALL},
        {.id = HEALTH,
         .proc = &GmAgentStatusProc,
         .style = FR_STYLE_LAYS_OUT | GM_AGENT_STATUS_NUMBERS | GM_AGENT_STATUS_HEALTH},
        {.id = UPKEEP, .proc = &GmEffectProc, .style = FR_STYLE_LAYS_OUT | GM_EFFECT_SMALL | GM_EFFECT_UPKEEP},
    };
    for (const FrNew& child : others)
        FrCreate(Frame(), child);
    FrSendMessage(Child(PORTRAIT), GmAgentDollMouseMsg{{.turns = false}});

    const AgentId pet{in.Number()};
    if (const PetData* data = CharCliPetFind(pet))
        m_mode = data->mode;
    Follow({pet});
    ShowMode();
    GamePost(PetCommanderMade{pet});
}

// The same target again, or none, unlocks the pet: then it does what it did before.
void Commander::Order(const FrNotifyMsg& in)
{
    if (!in.As<ModeWanted>())
        return;
    const AgentId pet = Agent(), chosen = AvSelectGetActive();
    uint32_t mode = in.child - FIRST_MODE;
    AgentId target{};
    if (mode == HERO_FIGHTS && GmIsFoe(chosen) && chosen != TargetOf(pet))
        target = chosen;
    else if (mode == HERO_FIGHTS)
        mode = m_mode;
    CharCliCommanderSetTarget(pet, target);
    if (mode < MODES)
        CharCliCommanderSetMode(pet, mode);
}

void Commander::Place(const FrLayoutMsg& in)
{
    constexpr float GAP = 3, ICON = 26, BELOW = 9, BAR = 16;
    FrRoom all = in;
    Margins room(all);
    const auto place = [&](uint32_t child, uint32_t flags, float side)
    {
        side = std::max(side, 0.0f);
        return room.Place(Child(child), flags | MARGINS_CUT_WIDTH, {MARGINS_WIDTH | MARGINS_HEIGHT, side, side});
    };
    room.Inset(MARGINS_LEFT, GAP);
    place(PORTRAIT, MARGINS_LEFT | MARGINS_TOP, in.height);
    room.Inset(MARGINS_TOP | MARGINS_BOTTOM, 2);
    const Rect free = room.Free();
    const float side = free.y1 - free.y0 - BAR - 4;
    for (uint32_t mode = 0; mode < MODES; ++mode)
        place(FIRST_MODE + mode, MARGINS_LEFT | MARGINS_TOP, side);
    FrSetPlacement(Child(HEALTH), {free.x0 + GAP, free.y0, free.x1 - GAP, free.y0 + BAR + 2});

    float y = -BELOW;
    for (const uint32_t child : {UPKEEP, EFFECTS})
    {
        FrSendMessage(Child(child), GmEffectIconSizeMsg{ICON});
        const FrArea size = FrMeasure(Child(child), {in.width, 0});
        FrSetPlacement(Child(child), {0, y - size.height, size.width, y});
        y -= size.height + GAP;
    }
}

constexpr FrRow<Commander> ROWS[] = {
    FrOn<FrCreateMsg, &Commander::Create>,
    FrOn<FrLayoutMsg, &Commander::Place>,
    FrOn<FrNotifyMsg, &Commander::Order>,
    FrOn<FrDestroyMsg, &Commander::Close>,
    FrOn<GmPetCommanderGetMsg, &Commander::TellPet>,
    FrHear<IsPetCommanderOpen, &Commander::TellOpen>,
    FrHear<PetModeChanged, &Commander::HearMode>,
    FrHear<PetTargetChanged, &Commander::HearTarget>,
    FrHear<PetRenamed, &Commander::HearName>,
    FrHear<PetRemoved, &Commander::HearEnd>,
};
}

constinit const FrClass GmPetCommanderProc = {.rows = ROWS};
