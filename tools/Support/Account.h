// The authentication server, played by a board or a test: what it tells is heard at once.
//
//     TellAccount(GcFriendReply{.listKind = 1, .name = u"Mira"});
#pragma once

#include "Net/Client/GcEvent.h"
#include "Net/Client/GcReply.h"
#include "Platform/Evt/EvtInt.h"

template <typename Notice>
void TellAccount(const Notice& notice)
{
    const struct
    {
        EvtApp head;
        Notice notice;
    } event = {{0, static_cast<uint32_t>(Notice::EVENT), sizeof notice}, notice};
    EvtDispatchNow(*PropGet<EvtContext>(PropSlot::EVENTS), EvtType::APPLICATION, &event, sizeof event, false, true);
}
