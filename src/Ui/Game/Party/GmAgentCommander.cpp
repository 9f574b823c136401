#include "Ui/Game/Party/GmAgentCommander.h"

#include "AgentView/AvApi.h"
#include "Client/Character/ChCli.h"
#include "Client/Item/ItCli.h"
#include "Client/Mission/MsCli.h"
#include "Events/AgentEvents.h"
#include "Events/CharEvents.h"
#include "Events/WindowEvents.h"
#include "Text/TextNames.h"
#include "Ui/ArtNames.h"
#include "Ui/Game/Party/GmOrderButton.h"
#include "Ui/Game/Shared/Agent/GmAgent.h"
#include "Ui/Game/Shared/Agent/GmAgentLabel.h"
#include "Ui/Game/Shared/Agent/GmAgentStatus.h"
#include "Ui/Game/Shared/Agent/GmHeroCommander.h"
#include "Ui/Game/Shared/Doll/GmAgentDoll.h"
#include "Ui/Game/Shared/Effect/GmEffect.h"
#include "Ui/Game/Shared/Skill/GmSkBar.h"
#include "Ui/GameControls/UiControls.h"

#include <algorithm>

namespace
{
enum : uint32_t
{
    FIRST_MODE = 0,
    PORTRAIT = 3,
    EFFECTS,
    SKILLS,
    ENERGY,
    HEALTH,
    TARGET,
    UPKEEP
};
constexpr uint32_t MODES = HERO_AVOIDS + 1;

CodedText NameOf(AgentId agent)
{
    const CodedText name = CharCliAgentFindName(agent);
    return name ? name : CodedText(TEXT_A_TARGET);
}

// --- How the hero fights ---

class Mode : public GmOrderButton
{
public:
    void Create(const FrCreateMsg& in)
    {
        m_mode = in.Number();
        Refresh();
    }
    void HearMode(const HeroModeChanged& in)
    {
        if (in.hero->agent == Agent())
            Redraw();
    }

protected:
    Sign GetSign() const override
    {
        const HeroActive* hero = CharCliHeroFindByAgent(Agent());
        return {ART_HERO_MODES, 2 * m_mode + (hero && hero->mode == m_mode)};
    }
    CodedText GetTip() const override
    {
        constexpr TextId TIPS[MODES] = {TEXT_HERO_FIGHT, TEXT_HERO_GUARD, TEXT_HERO_AVOID_FIGHTS};
        return TIPS[m_mode];
    }
    void Order() override
    {
        if (CharCliHeroFindByAgent(Agent()))
            CharCliCommanderSetMode(Agent(), m_mode);     // it is shown when the server agrees
    }

private:
    uint32_t m_mode = 0;
};
constexpr FrRow<Mode> MODE_ROWS[] = {
    FrOn<FrCreateMsg, &Mode::Create>,
    FrHear<HeroModeChanged, &Mode::HearMode>,
};
constinit const FrClass MODE_PROC = {.rows = MODE_ROWS};

// --- Whom it fights, or what it carries ---

class Target : public GmOrderButton
{
public:
    void Create() { Refresh(); }
    void Refresh() override
    {
        const HeroActive* hero = CharCliHeroFindByAgent(Agent());
        const bool canOrder = hero && (IsCarrying() || hero->target != AgentId{} || GmIsFoe(AvSelectGetActive()));
        FrEnable(Frame(), canOrder && MsCliGetInstanceKind() == InstanceKind::FIELD);
        GmOrderButton::Refresh();
    }
    void HearHero(const HeroTargetChanged& in)
    {
        if (in.hero->agent == Agent())
            Refresh();
    }
    void HearShown(const AgentShown& in)
    {
        if (const HeroActive* hero = CharCliHeroFindByAgent(Agent()); hero && hero->target == in.agent)
            Refresh();     // its name is known now
    }

protected:
    Sign GetSign() const override
    {
        enum : uint32_t
        {
            NONE,
            LOCKED,
            OFF,
            CARRIES
        };
        const HeroActive* hero = CharCliHeroFindByAgent(Agent());
        const uint32_t cell = !FrIsEnabled(Frame())               ? OFF
                              : IsCarrying()                      ? CARRIES
                              : hero && hero->target != AgentId{} ? LOCKED
                                                                  : NONE;
        return {ART_TARGET_MARKS, cell};
    }
    CodedText GetTip() const override
    {
        const HeroActive* hero = CharCliHeroFindByAgent(Agent());
        if (!hero)
            return {};
        const CodedText name = NameOf(Agent());
        if (IsCarrying())
            return {TEXT_HERO_DROP, Str1(name), Str2(ItCliItemGetName(CharCliAgentGetBundle(Agent())))};
        if (MsCliGetInstanceKind() == InstanceKind::TOWN)
            return {TEXT_HERO_NOT_IN_TOWNS, Str1(name)};
        return GmOrderDescribeTarget(name, hero->target);
    }
    void Order() override
    {
        const HeroActive* hero = CharCliHeroFindByAgent(Agent());
        if (IsCarrying())
            Agent() == CharCliPlayerGetAgent() ? CharCliPlayerDropBundle() : CharCliCommanderDropBundle(Agent());
        else if (hero)
            CharCliCommanderSetTarget(Agent(), hero->target != AgentId{} ? AgentId{} : AvSelectGetActive());
    }

private:
    bool IsCarrying() const { return CharCliAgentGetBundle(Agent()) != ItemId{}; }
};
constexpr FrRow<Target> TARGET_ROWS[] = {
    FrOn<FrCreateMsg, &Target::Create>,      FrHear<AgentShown, &Target::HearShown>,
    FrHear<TargetChanged, &Target::Refresh>, FrHear<HeroTargetChanged, &Target::HearHero>,
    GmAbout<BundleTaken, &Target::Refresh>,  GmAbout<BundleDropped, &Target::Refresh>,
};
constinit const FrClass TARGET_PROC = {.rows = TARGET_ROWS};

// --- The window ---

class Commander : public GmFollower
{
public:
    void Create();
    void Refresh() override
    {
        GmTellChildren(Frame(), GmAgentMsg{Agent()});
        FrSendMessage(Child(PORTRAIT), GmAgentDollFocusMsg{GmDollPreset::HEAD, true});
        ShowTitle();
        GamePost(CommanderShows{Agent()});
    }
    void ShowTitle();
    void Place(const FrLayoutMsg& in);

    void TellOpen(IsCommanderOpen& in) { in.answer |= in.agent == Agent(); }
    void Close() { GamePost(CommanderClosed{Agent()}); }
};

void Commander::Create()
{
    for (uint32_t mode = 0; mode < MODES; ++mode)
        FrCreate(Frame(), {.id = FIRST_MODE + mode, .proc = &MODE_PROC, .style = FR_STYLE_LAYS_OUT, .parameter = mode});
    const uint32_t click = MsCliGetInstanceKind() == InstanceKind::TOWN ? GM_SK_BAR_LINK : GM_SK_BAR_USE;
    const FrNew others[] = {
        {.id = PORTRAIT, .proc = &GmAgentDollProc, .style = GM_AGENT_DOLL_BORDER},
        {.id = EFFECTS, .proc = &GmEffectProc, .style = FR_STYLE_LAYS_OUT | GM_EFFECT_SMALL},
        {.id = SKILLS, .proc = &GmSkBarProc, .style = FR_STYLE_LAYS_OUT | GM_SK_BAR_ROW | click},
        {.id = ENERGY, .proc = &GmAgentStatusProc, .style = GM_AGENT_STATUS_NUMBERS | GM_AGENT_STATUS_ENERGY},
        {.id = HEALTH, .proc = &GmAgentStatusProc, .style = GM_AGENT_STATUS_NUMBERS | GM_AGENT_STATUS_HEALTH},
        {.id = TARGET, .proc = &TARGET_PROC, .style = FR_STYLE_LAYS_OUT},
        {.id = UPKEEP, .proc = &GmEffectProc, .style = FR_STYLE_LAYS_OUT | GM_EFFECT_SMALL | GM_EFFECT_UPKEEP},
    };
    for (const FrNew& child : others)
        FrCreate(Frame(), child);
    FrSendMessage(Child(PORTRAIT), GmAgentDollMouseMsg{{.turns = false}});
}

// Heroes have numbers, as the keys for them do.
void Commander::ShowTitle()
{
    if (Agent() == AgentId{})
        return;
    const std::u16string profession = GmAgentProfessionText(Agent(), true);
    const auto text = Str1(CodedText(profession.c_str()));
    const auto name = Str2(NameOf(Agent()));
    const HeroActive* hero = CharCliHeroFindByAgent(Agent());
    const std::optional<uint32_t> slot = hero ? GmHeroCommanderFindSlot(hero->hero) : std::nullopt;
    if (slot)
        FrSetLabel(Frame(), {TEXT_HERO_WITH_NUMBER, Num1(GmContextGet().commanders[*slot].number + 1), text, name});
    else
        FrSetLabel(Frame(), {TEXT_HERO_ORDER, text, name});
}

// The skills lie below all others, and the effects hang below the window.
void Commander::Place(const FrLayoutMsg& in)
{
    constexpr float GAP = 3, BUTTON = 32, ICON = 26, BELOW = 9;
    FrRoom all = in;
    Margins row(all);
    const Rect target = row.Place(Child(TARGET), MARGINS_LEFT | MARGINS_BOTTOM | MARGINS_CUT_WIDTH,
                                  {MARGINS_WIDTH | MARGINS_HEIGHT, BUTTON, BUTTON});
    row.Inset(MARGINS_LEFT, 2);
    const Rect skills = row.Place(Child(SKILLS), MARGINS_BOTTOM | MARGINS_FILL_WIDTH);
    const float skillHeight = skills.y1 - skills.y0;

    Margins room(all);
    room.Inset(MARGINS_BOTTOM, std::max(target.y1 - target.y0, skillHeight) + GAP);
    room.Inset(MARGINS_LEFT, GAP);
    const auto place = [&](uint32_t child, uint32_t flags, float margin = 0)
    {
        const float side = std::max(room.Free().y1 - room.Free().y0 - margin, 0.0f);
        room.Place(Child(child), flags | MARGINS_CUT_WIDTH, {MARGINS_WIDTH | MARGINS_HEIGHT, side, side});
    };
    place(PORTRAIT, MARGINS_LEFT | MARGINS_TOP);
    room.Inset(MARGINS_TOP | MARGINS_BOTTOM, 2);
    for (uint32_t mode = MODES; mode-- > 0;)
        place(FIRST_MODE + mode, MARGINS_RIGHT | MARGINS_CENTRE, 4);
    room.Inset(MARGINS_LEFT, 4);
    room.Inset(MARGINS_RIGHT, 2);
    const Rect& free = room.Free();
    const float middle = (free.y0 + free.y1) / 2;
    FrSetPlacement(Child(ENERGY), {free.x0, free.y0, free.x1, middle});
    FrSetPlacement(Child(HEALTH), {free.x0, middle, free.x1, free.y1});

    float y = -BELOW;
    const auto hang = [&](uint32_t child, float icon)
    {
        FrSendMessage(Child(child), GmEffectIconSizeMsg{icon});
        const FrArea size = FrMeasure(Child(child), {in.width, 0});
        FrSetPlacement(Child(child), {0, y - size.height, size.width, y});
        y -= size.height + GAP;
    };
    hang(UPKEEP, std::min(ICON, skillHeight));
    hang(EFFECTS, skillHeight);
}

constexpr FrRow<Commander> ROWS[] = {
    FrOn<FrCreateMsg, &Commander::Create>,
    FrOn<FrLayoutMsg, &Commander::Place>,
    FrOn<FrDestroyMsg, &Commander::Close>,
    FrHear<IsCommanderOpen, &Commander::TellOpen>,
    // what the title says
    GmAbout<AgentLevelChanged, &Commander::ShowTitle>,
    GmAbout<AgentProfessions, &Commander::ShowTitle>,
    GmAbout<AgentNameChanged, &Commander::ShowTitle>,
    GmAbout<HeroRenumbered, &Commander::ShowTitle>,
};
}

constinit const FrClass GmAgentCommanderProc = {.rows = ROWS};
