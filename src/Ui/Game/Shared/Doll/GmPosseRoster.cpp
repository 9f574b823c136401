#include "Ui/Game/Shared/Doll/GmPosseRoster.h"

#include "Client/Character/ChCli.h"
#include "Client/Mission/MsCli.h"
#include "Client/Party/PyCli.h"
#include "Events/PartyEvents.h"
#include "Events/WindowEvents.h"
#include "Ui/Game/Shared/Doll/GmAgentDoll.h"
#include "Ui/Game/Shared/Window/GmLate.h"

#include <algorithm>
#include <utility>
#include <vector>

namespace
{
constexpr uint32_t PLACES = 8;     // those without anybody have these numbers, and members theirs from here on:
constexpr uint32_t FIRST_MEMBER = 0x1000000;
constexpr uint32_t EMPTY_COLOR = 0xFF000000;

// The same in all rosters. Whoever has left counts as the own character; on another map, the agent may be somebody else.
struct Chosen
{
    AgentId agent{};
    HeroId hero{};
};
Chosen s_chosen;

// As many as there is room for, whatever the server says: each is a picture that hears of much.
std::vector<AgentId> FindMembers()
{
    std::vector<AgentId> members;
    if (const AgentId own = CharCliPlayerGetAgent(); own != AgentId{})
        members.push_back(own);
    for (const PyCliHero& hero : PyCliPartyGetHeroes({}))
        if (members.size() < PLACES && hero.owner == MsCliGetPlayerNumber() && IdNumber(hero.agent) < FIRST_MEMBER &&
            std::ranges::find(members, hero.agent) == members.end())
            members.push_back(hero.agent);
    return members;
}

const PyCliHero* FindHero(AgentId agent)
{
    const auto heroes = PyCliPartyGetHeroes({});
    const auto hero = std::ranges::find(heroes, agent, &PyCliHero::agent);
    return hero != heroes.end() ? &*hero : nullptr;
}

AgentId GetChosen()
{
    const PyCliHero* hero = FindHero(s_chosen.agent);
    const std::vector<AgentId> members = FindMembers();
    const bool isHere =
        hero && hero->hero == s_chosen.hero && std::ranges::find(members, s_chosen.agent) != members.end();
    return isHere ? s_chosen.agent : CharCliPlayerGetAgent();
}

class PosseRoster : public GmLate
{
public:
    void Create()
    {
        m_shown = GetChosen();
        Refresh();
    }
    void Refresh() override;

    void Tell(GmRosterGetMsg& in) const { in.agent = GetChosen(); }
    void Choose(const GmRosterChooseMsg& in)
    {
        if (in.agent == GetChosen() || Child(FIRST_MEMBER + IdNumber(in.agent)) == FrameId{})
            return;
        const PyCliHero* hero = FindHero(in.agent);
        s_chosen = {in.agent, hero ? hero->hero : HeroId{}};
        GamePost(RosterChosen{in.agent});
    }
    void HearNote(const FrNotifyMsg& in)
    {
        if (in.child < FIRST_MEMBER)
            return;
        if (const auto* press = in.As<GmAgentDollPressed>(); press && press->button == OsMouseButton::LEFT)
            Choose({AgentId{in.child - FIRST_MEMBER}});
        else if (const auto* hover = in.As<GmAgentDollHovered>())
            FrSendMessage(in.frame, GmAgentDollHoverMsg{hover->isOver});
    }
    void Arrange(FrRoom& in)
    {
        const FrArea size = PortraitSize(in.width);
        Margins room(in);
        for (const FrameId portrait : FrGetChildren(Frame()))
            room.Place(portrait, MARGINS_TOP | MARGINS_LEFT | MARGINS_CUT_WIDTH,
                       {MARGINS_WIDTH | MARGINS_HEIGHT, size.width, size.height});
    }

private:
    static FrArea PortraitSize(float room)
    {
        constexpr float MOST = 45, SHAPE = 1.5f;
        const float width = std::min(std::max(room, 0.0f) / PLACES, MOST);
        return {width, width * SHAPE};
    }
    void Add(uint32_t id, AgentId agent)
    {
        const FrameId doll =
            FrCreate(Frame(), {.id = id,
                               .proc = &GmAgentDollProc,
                               .style = FR_STYLE_ARRANGED | GM_AGENT_DOLL_BACKDROP | GM_AGENT_DOLL_BORDER |
                                        (agent != AgentId{} ? uint32_t{GM_AGENT_DOLL_NAME_TIP} : 0)});
        FrSendMessage(doll, GmAgentMsg{agent});
        FrSendMessage(doll, GmAgentDollMouseMsg{{.turns = false}});
        FrSendMessage(doll, GmAgentDollColorMsg{agent != AgentId{} ? GM_PORTRAIT_COLOR : EMPTY_COLOR, true});
        FrSendMessage(doll, GmAgentDollFocusMsg{GmDollPreset::HEAD, true});
    }
    void Highlight(AgentId agent, bool isChosen)
    {
        const FrameId portrait = Child(FIRST_MEMBER + IdNumber(agent));
        FrSendMessage(portrait, GmAgentDollColorMsg{isChosen ? GM_PORTRAIT_CHOSEN_COLOR : GM_PORTRAIT_COLOR, false});
        FrSendMessage(portrait, GmAgentDollChosenMsg{isChosen});
    }

    AgentId m_shown{};     // as chosen
};

// Members come first, and stay where they are while others come and go.
void PosseRoster::Refresh()
{
    const std::vector<AgentId> members = FindMembers();
    for (const FrameId portrait : FrGetChildren(Frame()))
        if (const uint32_t id = FrGetChildId(portrait);
            id >= FIRST_MEMBER && std::ranges::find(members, AgentId{id - FIRST_MEMBER}) == members.end())
            FrDestroy(portrait);
    for (const AgentId member : members)
        if (const uint32_t id = FIRST_MEMBER + IdNumber(member); Child(id) == FrameId{})
            Add(id, member);
    for (uint32_t id = 0; id < PLACES; ++id)
        if (id + members.size() >= PLACES)
            FrDestroy(Child(id));
        else if (Child(id) == FrameId{})
            Add(id, {});
        else
            FrMoveInSiblings(Child(id), FrPlace::BEFORE);

    const AgentId chosen = GetChosen();
    if (const AgentId before = std::exchange(m_shown, chosen); before != chosen)
    {
        Highlight(before, false);
        FrNotifyParent(Frame(), GmRosterChosen{chosen});
    }
    Highlight(chosen, true);
}

constexpr FrRow<PosseRoster> ROWS[] = {
    FrOn<FrCreateMsg, &PosseRoster::Create>,
    FrOn<FrNotifyMsg, &PosseRoster::HearNote>,
    FrOn<FrLayoutMsg, &PosseRoster::Arrange>,
    FrOn<FrMeasureMsg, &PosseRoster::Arrange>,
    FrOn<GmRosterGetMsg, &PosseRoster::Tell>,
    FrOn<GmRosterChooseMsg, &PosseRoster::Choose>,
    // who belongs to it, and who is chosen
    FrHear<OwnPartySet, &PosseRoster::Later>,
    FrHear<PartyHeroAdded, &PosseRoster::Later>,
    FrHear<PartyHeroRemoved, &PosseRoster::Later>,
    FrHear<RosterChosen, &PosseRoster::RefreshNow>,
};
}

constinit const FrClass GmPosseRosterProc = {.rows = ROWS};
