#include "Engine/Agent/agint.h"

void AgNotifyPost(AgNoticeKind kind, const AgAgent& agent, uint32_t value, const AgAgent* other)
{
    const bool isOfServer = kind <= AgNoticeKind::REPORTED;
    if (isOfServer == agent.IsShown())
        return;

    // Modules know the server's agents. Nobody hears of one that has gone.
    const AgSet& server = agent.context.server;
    const AgAgent* known = server.FindActive(agent.id);
    const AgAgent* knownOther = other ? server.FindActive(other->id) : nullptr;
    if (!known || (other && !knownOther))
        return;
    AgNotice notice{
        .kind = kind, .agent = agent.id, .type = known->type, .record = known->module.record, .value = value};
    if (knownOther)
    {
        notice.other = knownOther->id;
        notice.otherType = knownOther->type;
        notice.otherRecord = knownOther->module.record;
    }
    agent.context.notices.waiting.push_back({known->module.proc, notice});
}

void AgNotifyFlush()
{
    AgContext* context = AgGetContext();
    if (!context || context->notices.isDelivering)
        return;
    AgNotices& notices = context->notices;
    notices.isDelivering = true;
    // What is posted on the way waits for the next time.
    std::swap(notices.waiting, notices.delivered);
    for (const AgNotices::Waiting& waiting : notices.delivered)
    {
        waiting.proc(waiting.notice);
        if (waiting.notice.kind != AgNoticeKind::REMOVED)
            continue;
        for (AgSet* set : {&context->server, &context->shown})
            set->agents[IdNumber(waiting.notice.agent)].reset();
        AgTrackAgentEnded(*context, waiting.notice.agent);
    }
    notices.delivered.clear();
    notices.isDelivering = false;
}
