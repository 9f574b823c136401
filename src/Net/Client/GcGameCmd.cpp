#include "Net/Client/GcGameCmd.h"

#include "Messages/ConnectionMsg.h"
#include "Messages/ServerResult.h"
#include "Net/Client/GcRequest.h"
#include "Net/Client/Groups/GameMsg.h"
#include "Platform/Evt/EvtApi.h"

#include <array>
#include <utility>

constinit GcGameServices g_gcGameServices = {};

namespace
{
constexpr float LEAVE_SECONDS = 4;
constexpr uint32_t MOST_LATENCY_MS = 5000;
constexpr uint32_t USUAL_FRAME_RATE = 40;

// The one game connection.
struct Game
{
    GcLink* link;     // null until it is connected
    MsgConn* connection;
    uint32_t requestId;     // of who connected it; 0: nobody is
    GcGamePreamble preamble;
    uint32_t status;
    bool isReady;
    bool mustSayLeave;
    bool isClosing;        // the timer runs
    bool isDeaf;           // the player has left: what the server says could lead him back, or keep him for minutes
    bool tellsLatency;     // the server has done so before
    bool isUnheard;        // it hasn't since the client answered
};
Game s_game;

bool s_isRegistered = false;

std::span<const uint8_t> BytesOf(const GcGamePreamble& preamble)
{
    return {reinterpret_cast<const uint8_t*>(&preamble), sizeof(preamble)};
}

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

struct Receiver
{
    // Of what the log-in server was asked, and left to this one. Only the first knows whether the player is logged in, who
    // would be asked for the password in the midst of play.
    static void On(const In::RequestDone& in)
    {
        GcRequestFinish(in.request, in.result == RESULT_NOT_LOGGED_IN ? uint32_t{RESULT_IMPOSSIBLE} : in.result);
    }
    static bool On(const In::ServerError& in)
    {
        SetStatus(in.code);
        return false;
    }
    static void On(const In::FrameRateAsked&)
    {
        const uint32_t rate = g_gcGameServices.getFrameRate ? g_gcGameServices.getFrameRate() : 0;
        GameSend(Out::FrameRate{.frames = rate ? rate : USUAL_FRAME_RATE});
        s_game.isUnheard = s_game.tellsLatency;
    }
    static void On(const In::Latency& in)
    {
        s_game.tellsLatency = true;
        s_game.isUnheard = false;
        if (in.milliseconds <= MOST_LATENCY_MS)
            GcAccountAddLatency(in.milliseconds);
        GcPost(GcLatencyNotice{});
    }
    static void On(const In::ServerNotice& in) { GcPostTexts(in.value1, in.value2, in.text1, in.text2, true); }
};
const GameReceiver<Receiver> s_receiver;

// --- The connection's life ---

bool OnReady(void*, uint32_t code)
{
    if (!GcRequestFinish(s_game.requestId, code, GcServer::GAME) || code)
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
    const auto* connected = GcDataAs<GcConnected>(data);
    if (!connected)
        return false;
    s_game.connection = MsgConnCreateSecure(link->socket, MSG_PROTOCOL_GAME, OnReady, MsgKeyParams(), connected->random,
                                            BytesOf(s_game.preamble));
    s_game.link = link;
    return s_game.connection;
}

void OnClosed()
{
    SetStatus(GC_GAME_CLOSED);
    if (s_game.isReady)
        GcPost(GcGameClosed{s_game.status});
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
    if (s_game.connection)
        MsgConnDestroy(s_game.connection, false, 0);
    if (s_game.isClosing)
        EvtTimerRemove(CloseNow, 0);
    s_game = {.status = s_game.status};
}
}

void GcGameRegister()
{
    if (!std::exchange(s_isRegistered, true))
        GameRegisterMessages();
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
        return s_game.isDeaf || (s_game.connection && MsgConnReceive(s_game.connection, data, nullptr));
    }
}

void GcGameConnect(uint32_t requestId, const ExeAddress& address, const GcGamePreamble& preamble)
{
    if (!ED_CHECK(!s_game.requestId && requestId))
        return;
    s_game.requestId = requestId;
    s_game.status = GC_GAME_FINE;
    s_game.preamble = preamble;
    // Whoever reads the line could take the player's place. So a sealed one carries this later, where nobody can.
    const GcGamePreamble blank = {.build = preamble.build};
    GcConnConnect(GcServer::GAME, address, BytesOf(MsgKeyParams().version == MSG_SEALED ? blank : preamble));
}

bool GcGameConnecting()
{
    return s_game.requestId;
}

MsgConn* GcGetGameConnection()
{
    return s_game.connection;
}

bool GcGameIsUnheard()
{
    return s_game.isUnheard;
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
        MsgConnSendArgs(s_game.connection, std::array{uintptr_t(Out::Leave::ID)});
        MsgConnFlushIfPending(s_game.connection);
    }
    s_game.isDeaf = s_game.isReady;
    if (std::exchange(s_game.isClosing, true))
        return;
    EvtTimerAdd(CloseNow, 0, LEAVE_SECONDS);
}
