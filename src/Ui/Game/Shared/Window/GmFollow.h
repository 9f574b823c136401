// Windows that are about one agent, such as its skills, its health or what it wears.
//
//     class GmSkBarSlot : public GmFollower
//     {
//         void Refresh() override;     // another agent, or something about it has changed
//     };
//     constexpr FrRow<GmSkBarSlot> ROWS[] = {
//         GmAbout<SkillBarChanged, &GmSkBarSlot::Later>,     // of others it hears nothing
//     };
#pragma once

#include "Base/rtl/Ids.h"
#include "Ui/Frame/FrMsg.h"
#include "Ui/Frame/FrRelation.h"
#include "Ui/Game/Shared/Window/GmLate.h"

#include <utility>

// To whatever shows an agent; nobody empties it.
FR_MESSAGE(64, GmAgentMsg, AgentId agent;);

// Keeps the agent; the row for GmAgentMsg comes by itself.
class GmFollower : public GmLate
{
public:
    static const FrRows SHARED;

    AgentId Agent() const { return m_agent; }
    void Follow(const GmAgentMsg& in)
    {
        if (std::exchange(m_agent, in.agent) != in.agent)
            Refresh();
    }
    void Later() { GmLate::Later(); }     // by this name GmAbout finds the agent

private:
    AgentId m_agent{};
};

template <typename Event, auto HANDLER, typename Class, typename Result, typename... Arg>
FrFlow GmCallAbout(CtlInstance& self, void* event)
{
    const AgentId agent = static_cast<Class&>(self).Agent();
    if (agent == AgentId{} || static_cast<const Event*>(event)->agent != agent)
        return FrFlow::GO_ON;
    return FrCall<Event, HANDLER, Class, Result, Arg...>(self, event);
}
template <typename Event, auto HANDLER, typename Class, typename Result, typename... Arg>
constexpr FrRowOf<Class> GmMakeAboutRow(Result (Class::*)(Arg...))
{
    static_assert(Event::CODE >= FR_FIRST_EVENT, "only events name an agent");
    return {{&FR_TYPE<Event>, GmCallAbout<Event, HANDLER, Class, Result, Arg...>, 0, FrRowKind::HEAR}};
}

// FrHear for events whose `agent` is the window's.
template <typename Event, auto HANDLER>
inline constexpr auto GmAbout = GmMakeAboutRow<Event, HANDLER>(HANDLER);

// The message to each child. Those that don't know it do nothing.
template <FrMessage Message>
void GmTellChildren(FrameId frame, const Message& message)
{
    for (const FrameId child : FrGetChildren(frame))
        FrSendMessage(child, message);
}
