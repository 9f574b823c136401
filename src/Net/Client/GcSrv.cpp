#include "Net/Client/GcSrv.h"

#include "Base/rtl/Hash.h"
#include "Net/Client/GcAuthCmd.h"
#include "Net/Client/GcGameCmd.h"
#include "Net/Client/GcRequest.h"
#include "Platform/Evt/EvtApi.h"

#include <utility>

namespace
{
constexpr uint32_t HANDLER_PRIORITY = 1;

// At most so many flushes in any three seconds.
constexpr uint32_t FLUSH_WINDOW_MS = 3000;
constexpr uint32_t FLUSHES_PER_WINDOW = 12;

struct Link : GcLink
{
    HashLink byKey;
    GcLinkProc proc;
};

Hash<Link, &Link::byKey, [](const Link& link) { return link.key; }> s_links;
MsgConnList* s_sendList = nullptr;

// Null for a server that doesn't exist, which only a damaged recording names.
GcLinkProc ProcOf(GcServer server)
{
    switch (server)
    {
    case GcServer::GAME:
        return GcGameOnServerEvent;
    case GcServer::AUTH:
        return GcAuthOnServerEvent;
    }
    return nullptr;
}

void OnConnected(const GcConnected& connected)
{
    const GcLinkProc proc = ProcOf(connected.server);
    if (!proc || s_links.Find(connected.key))
        return;
    auto* link =
        new Link{{connected.key, EvtIsPlayback() ? nullptr : GcConnGetSocket(connected.record), nullptr}, {}, proc};
    s_links.Insert(*link);
    if (!proc(GcLinkEvent::CONNECTED, link, {reinterpret_cast<const uint8_t*>(&connected), sizeof(connected)}))
        GcConnDrop(link->key);
}

void OnConnectFailed(uint32_t key, const GcConnectFailed& failed)
{
    GcConnForget(key);
    if (const GcLinkProc proc = ProcOf(failed.server))
        proc(GcLinkEvent::CONNECT_FAILED, nullptr, {});
}

void Destroy(Link& link)
{
    link.proc(GcLinkEvent::DESTROYED, &link, {});
    const uint32_t key = link.key;
    delete &link;
    GcConnRelease(key);
}

void OnLinkEvent(GcEvent event, uint32_t key, std::span<const uint8_t> data)
{
    Link* link = s_links.Find(key);
    if (!link)
        return;
    switch (event)
    {
    case GcEvent::CLOSED:
        GcConnForget(key);
        link->proc(GcLinkEvent::CLOSED, link, {});
        // A replay has it in its recording, at the moment when it came.
        if (!EvtIsPlayback())
            EvtPost(EvtGetContext(), key, static_cast<uint32_t>(GcEvent::DESTROYED), nullptr, 0);
        break;
    case GcEvent::DESTROYED:
        Destroy(*link);
        break;
    default:
        GcConnCountRead(key, data.size());
        if (!link->proc(GcLinkEvent::DATA, link, data))
            GcConnDrop(link->key);
    }
}

void OnEvent(const EvtInfo& info, const void* payload)
{
    const auto* head = static_cast<const EvtApp*>(payload);
    const std::span data(reinterpret_cast<const uint8_t*>(head + 1), head->size);
    switch (const auto event = static_cast<GcEvent>(head->code))
    {
    case GcEvent::CONNECT_FAILED:
        if (const auto* failed = GcEventAs<GcConnectFailed>(payload))
            OnConnectFailed(head->key, *failed);
        break;
    case GcEvent::CONNECTED:
        if (const auto* connected = GcEventAs<GcConnected>(payload))
            OnConnected(*connected);
        break;
    case GcEvent::CLOSED:
    case GcEvent::DESTROYED:
    case GcEvent::DATA:
        OnLinkEvent(event, head->key, data);
        break;
    case GcEvent::ADDRESSES:
        GcConnForget(head->key, GC_NO_ADDRESS);
        break;
    default:
        return;
    }
    *info.consumed = true;
    GcProcessRequests();
}
}

void GcSrvRegister()
{
    s_sendList = MsgConnListCreate(0);
    EvtRegisterHandler(EvtType::APPLICATION, OnEvent, HANDLER_PRIORITY);
}

void GcSrvAddReady(MsgConn* connection)
{
    MsgConnSetSocketDelay(connection, false);
    MsgConnSetSendList(connection, s_sendList);
    MsgConnSetRateLimit(connection, FLUSH_WINDOW_MS, FLUSHES_PER_WINDOW);
}

void GcFlushSends(bool isLast)
{
    if (s_sendList && MsgConnListSecondsToFlush(s_sendList) <= 0)
        MsgConnListFlush(s_sendList, isLast);
}

void GcSrvCloseAll()
{
    for (const Link& link : s_links)
        GcConnDrop(link.key);
}

void GcSrvDestroyAll()
{
    // Events that still wait must not make new links.
    EvtUnregisterHandler(EvtType::APPLICATION, OnEvent);
    for (Link& link : s_links)
        Destroy(link);
    MsgConnListDestroy(std::exchange(s_sendList, nullptr));
}
