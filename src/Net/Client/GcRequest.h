// Requests to the servers, worked strictly in order: one that waits for its reply holds up all behind it.
//
// A request connects its server if need be, sends its message, and is given the replies that carry its id. When it is
// done, or can no longer be, it tells the windows by an application event and is destroyed.
#pragma once

#include "Base/rtl/List.h"
#include "Net/Client/GcConn.h"

#include <memory>

// Bits of a request's kind, above the number.
constexpr uint32_t GC_KIND_NUMBER = 0xFFFF;
constexpr uint32_t GC_KIND_REQUEST = 1u << 31;      // all have it
constexpr uint32_t GC_KIND_TRANSFER = 1u << 30;     // on the way to a game server
constexpr uint32_t GC_KIND_GAME_CONNECT = 1u << 29;
constexpr uint32_t GC_KIND_LOGIN = 1u << 28;       // its end may change whether the player is logged in
constexpr uint32_t GC_KIND_STORES = 1u << 27;      // something of the player's that would else be lost
constexpr uint32_t GC_KIND_CHANGES = 1u << 26;     // the account, and so what is known of it

enum class GcRequestState
{
    CREATED,
    CONNECTING,     // until its server can be reached
    SENT,           // until the reply comes
    DONE,
};

class GcRequest
{
public:
    explicit GcRequest(uint32_t kind, GcServer server = GcServer::AUTH) : kind(kind | GC_KIND_REQUEST), server(server)
    {
    }
    virtual ~GcRequest() = default;
    GcRequest(const GcRequest&) = delete;
    GcRequest& operator=(const GcRequest&) = delete;

    // False: not yet.
    virtual bool Prepare();
    virtual void Send() = 0;

    // The result is there.
    virtual void Complete() = 0;

    // Any message of the authentication server that carries this request's id; its first word tells which (GcAuthMsg.h).
    virtual void Receive(const uint32_t* record) { (void)record; }

    ListLink link;
    uint32_t kind;
    const GcServer server;
    GcRequestState state = GcRequestState::CREATED;
    uint32_t result = GC_SUCCESS;
    uint32_t connectionKey = 0;
    uint32_t id = 0;
};

// Appends the request and steps the queue.
void GcRequestAdd(std::unique_ptr<GcRequest> request);

// Works the queue as far as it goes now. After each event of the connections.
void GcProcessRequests();

// The request with the id, when it waits for that server's reply; else null.
GcRequest* GcRequestFind(uint32_t id, GcServer server = GcServer::AUTH);

// Whether one of that kind is still to come to its end.
bool GcRequestIsUnderWay(uint32_t kindNumber);

// Ends the request that waits for its reply, at the next step. False when there is none.
bool GcRequestFinish(uint32_t id, uint32_t result, GcServer server = GcServer::AUTH);

// Cancels the requests that have one of the mask's upper bits, or for a plain number those of that kind; but none that
// have one of the bits to spare. What was sent can't be taken back: a change of the account that the server makes all the
// same is told a second time, as done.
void GcRequestCancel(uint32_t mask, uint32_t spare = 0);

// The log-in is lost: ends what was asked for with it. A new connection would only refuse that, after a long wait where
// the server is gone.
void GcRequestLoseLogin();

// At the end, those that store something go out at once, though others before them still wait for replies.
void GcRequestSendStores();

// Without completing them, at the end.
void GcRequestDestroyAll();
