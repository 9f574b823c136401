#include "Net/Client/GcGameCmd.h"

#include "Base/rtl/Str.h"
#include "Net/Client/GcRequest.h"
#include "Net/Client/Groups/GdMsg.h"
#include "Platform/Evt/EvtApi.h"

#include <utility>

constinit GcGameServices g_gcGameServices = {};

namespace
{
constexpr float LEAVE_SECONDS = 4;
constexpr uint32_t MOST_LATENCY_MS = 5000;
constexpr uint32_t USUAL_FRAME_RATE = 40;

// To the server
constexpr auto& LEAVE = MSG_FORMAT<0x0008, "-">;
constexpr auto& FRAME_RATE = MSG_FORMAT<0x000A, "i4">;

// The one game connection.
struct Game
{
    GcLink* link;     // null until it is connected
    MsgConn* connection;
    uint32_t requestId;     // of who connected it; 0: nobody is
    uint32_t status;
    bool isReady;
    bool mustSayLeave;
    bool isClosing;     // the timer runs
};
Game s_game;

bool s_isRegistered = false;

void SetStatus(uint32_t status)
{
    if (s_game.status == GC_GAME_FINE)
        s_game.status = status;
}

void TellAgents(MsgConn* connection)
{
    if (g_gcGameServices.setConnection)
        g_gcGameServices.setConnection(connection);
}

// --- From the server ---

bool OnDone(const uint32_t* record, void*)
{
    GcRequestFinish(record[1], record[2]);
    return true;
}

bool OnError(const uint32_t* record, void*)
{
    SetStatus(record[1]);
    return false;
}

bool OnFrameRateQuery(const uint32_t*, void*)
{
    const uint32_t ms = g_gcGameServices.getFrameMs ? g_gcGameServices.getFrameMs() : 0;
    const uint32_t answer[] = {FRAME_RATE[0], ms ? 1000 / ms : USUAL_FRAME_RATE};
    MsgConnSend(s_game.connection, sizeof(answer), answer);
    return true;
}

bool OnLatency(const uint32_t* record, void*)
{
    if (record[1] <= MOST_LATENCY_MS)
        GcAccountAddLatency(record[1]);
    GcPost(GcEvent::LATENCY);
    return true;
}

struct Notice
{
    uint32_t id, value1, value2;
    char16_t text1[256], text2[256];
};

bool OnNotice(const uint32_t* record, void*)
{
    const auto& in = *reinterpret_cast<const Notice*>(record);
    GcTextsNotice notice = {in.value1, in.value2, {}, {}};
    StrCopyW(notice.text1, in.text1, std::size(notice.text1));
    StrCopyW(notice.text2, in.text2, std::size(notice.text2));
    GcPost(GcEvent::TEXTS_NOTICE, notice);
    return true;
}

constexpr MsgOut OUTGOING[] = {{LEAVE}, {FRAME_RATE}};
constexpr MsgIn INCOMING[] = {
    {MSG_FORMAT<0x000A, "i4, i4">, OnDone},
    {MSG_FORMAT<0x000B, "i4">, OnError},
    {MSG_FORMAT<0x000C, "-">, OnFrameRateQuery},
    {MSG_FORMAT<0x000D, "i4">, OnLatency},
    {MSG_FORMAT<0x000E, "i4, i4, s256, s256">, OnNotice},
};

// --- The connection's life ---

bool OnReady(void*, uint32_t code)
{
    if (!GcRequestFinish(s_game.requestId, code) || code)
        return false;
    GcSrvAddReady(s_game.connection);
    s_game.isReady = true;
    s_game.mustSayLeave = true;
    TellAgents(s_game.connection);
    return true;
}

bool OnConnected(GcLink* link, std::span<const uint8_t> data)
{
    // It was given up while it connected.
    if (s_game.status != GC_GAME_FINE && !s_game.link)
        s_game.requestId = 0;
    if (s_game.status != GC_GAME_FINE || s_game.link)
        return false;
    GcConnected connected;
    MemCopy(&connected, data.data(), sizeof(connected));
    s_game.connection = MsgConnCreateSecure(link->socket, MSG_PROTOCOL_GAME, OnReady, MsgKeyParams(), connected.random);
    s_game.link = link;
    return s_game.connection;
}

void OnClosed()
{
    SetStatus(GC_GAME_CLOSED);
    if (s_game.isReady)
        GcPost(GcEvent::GAME_CLOSED, s_game.status);
}

void CloseNow(uintptr_t, float)
{
    s_game.isClosing = false;
    GcConnCloseKind(GcServer::GAME);
}

// The status stays: it tells the request what became of the connection.
void OnDestroyed()
{
    TellAgents(nullptr);
    GdCliMsgForgetText();
    if (s_game.connection)
        MsgConnDestroy(s_game.connection, false, 0);
    if (s_game.isClosing)
        EvtTimerRemove(CloseNow, 0);
    s_game = {.status = s_game.status};
}
}

void GcGameRegister()
{
    if (std::exchange(s_isRegistered, true))
        return;
    MsgChannelRegister(MSG_PROTOCOL_GAME, MsgSide::OWN, OUTGOING, INCOMING);
}

void GcGameUnregister()
{
    s_isRegistered = false;
    MsgChannelUnregister(MSG_PROTOCOL_GAME, MsgSide::OWN);
}

bool GcGameOnServerEvent(GcLinkEvent event, GcLink* link, std::span<const uint8_t> data)
{
    if (event == GcLinkEvent::CONNECT_FAILED)
    {
        SetStatus(GC_GAME_CONNECT_FAILED);
        s_game.requestId = 0;
        return true;
    }
    if (event == GcLinkEvent::CONNECTED)
        return OnConnected(link, data);
    if (link != s_game.link)
        return false;     // it was refused
    switch (event)
    {
    case GcLinkEvent::CLOSED:
        OnClosed();
        return true;
    case GcLinkEvent::DESTROYED:
        OnDestroyed();
        return true;
    default:
        return s_game.connection && MsgConnReceive(s_game.connection, data, nullptr);
    }
}

void GcGameConnect(uint32_t requestId, const ExeAddress& address, const GcGamePreamble& preamble)
{
    if (!ED_CHECK(!s_game.requestId && requestId))
        return;
    s_game.requestId = requestId;
    s_game.status = GC_GAME_FINE;
    GcConnConnect(GcServer::GAME, address, {reinterpret_cast<const uint8_t*>(&preamble), sizeof(preamble)});
}

bool GcGameConnecting()
{
    return s_game.requestId;
}

MsgConn* GcGetGameConnection()
{
    return s_game.connection;
}

uint32_t GcGameGetStatus(uint32_t* key)
{
    *key = 0;
    return s_game.status;
}

void GcGameLeave()
{
    SetStatus(GC_GAME_GIVEN_UP);
    if (!s_game.connection)
        return GcConnCloseKind(GcServer::GAME);
    if (std::exchange(s_game.mustSayLeave, false))
    {
        const uintptr_t leave[] = {LEAVE[0]};
        MsgConnSendArgs(s_game.connection, leave);
        MsgConnFlushIfPending(s_game.connection);
    }
    if (std::exchange(s_game.isClosing, true))
        return;
    EvtTimerAdd(CloseNow, 0, LEAVE_SECONDS);
}
