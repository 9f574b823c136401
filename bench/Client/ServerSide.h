// The client modules in a context of their own, with the benchmark in place of the server.
#pragma once

#include "Client/ClientModule.h"
#include "Net/Client/GcGameCmd.h"

class ServerSide
{
public:
    ServerSide()
    {
        PropSetContext(m_context);
        GcGameRegister();
        m_channel = MsgChannelAcquire(MSG_PROTOCOL_GAME, MsgSide::OWN);
    }
    ~ServerSide()
    {
        MsgChannelRelease(m_channel);
        GcGameUnregister();
        PropSetContext(nullptr);
        PropContextDestroy(m_context);
    }
    ServerSide(const ServerSide&) = delete;
    ServerSide& operator=(const ServerSide&) = delete;

    template <uint32_t ID>
    void Receive(const GameIn<ID>& message) const
    {
        m_channel->Incoming(ID)->handler(&message.messageId, nullptr);
    }

private:
    PropContext* m_context = PropContextCreate(PROP_INTERACTIVE);
    MsgChannel* m_channel;
};
