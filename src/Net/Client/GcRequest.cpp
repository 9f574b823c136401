#include "Net/Client/GcRequest.h"

#include "Messages/ServerResult.h"
#include "Net/Client/GcAccount.h"
#include "Net/Client/GcApi.h"
#include "Net/Client/GcAuthCmd.h"
#include "Net/Client/GcGameCmd.h"

namespace
{
using Requests = List<GcRequest, &GcRequest::link>;
constinit Requests s_queue;
constinit Requests s_givenUp;     // by the player, while the server may still do them
uint32_t s_lastId = 0;

uint32_t ServerStatus(const GcRequest& request, uint32_t* key)
{
    return request.server == GcServer::AUTH ? GcAuthGetStatus(key) : GcGameGetStatus(key);
}

// True when the request has come to an end.
bool Step(GcRequest& request)
{
    while (!request.result)
    {
        uint32_t key = 0;
        switch (request.state)
        {
        case GcRequestState::DONE:
            return true;
        case GcRequestState::CREATED:
            if (!request.Prepare())
                return false;
            request.state = GcRequestState::CONNECTING;
            break;
        case GcRequestState::CONNECTING:
            if (const uint32_t status = ServerStatus(request, &key))
            {
                if (status == GC_PENDING)
                    return false;
                request.result = status;
                break;
            }
            request.connectionKey = key;
            request.state = GcRequestState::SENT;
            request.Send();
            break;
        case GcRequestState::SENT:
            if (const uint32_t status = ServerStatus(request, &key))
                request.result = status == GC_PENDING ? GC_CONNECTION_LOST : status;
            else if (key != request.connectionKey)
                request.result = GC_CONNECTION_LOST;
            else
                return false;
        }
    }
    return true;
}

void Forget(Requests& requests)
{
    while (GcRequest* request = requests.PopFirst())
        delete request;
}

// The request that has come to its end. What was cancelled or lost doesn't wait for those before it.
GcRequest* FindEnded()
{
    for (GcRequest& request : s_givenUp)
        if (request.state == GcRequestState::DONE)
            return &request;
    for (GcRequest& request : s_queue)
        if (request.result)
            return &request;
    GcRequest* first = s_queue.First();
    return first && Step(*first) ? first : nullptr;
}
}

bool GcRequest::Prepare()
{
    if (ED_CHECK(server == GcServer::AUTH))
        GcConnEnsureAuth(1, GcConnLoadLastAddress());
    return true;
}

void GcRequestAdd(std::unique_ptr<GcRequest> request)
{
    if (!ED_CHECK(request))
        return;
    if (!++s_lastId)
        ++s_lastId;
    request->id = s_lastId;
    s_queue.Append(*request.release());
    GcProcessRequests();
}

void GcProcessRequests()
{
    while (GcRequest* request = FindEnded())
    {
        // What completes it may make new requests and work the queue.
        request->link.Unlink();
        request->Complete();
        if (request->result == GC_CONNECTION_ENDS || request->kind & GC_KIND_LOGIN)
            GcPost(GcLoggedIn{GcIsLoggedIn()});
        const bool isSent = request->state == GcRequestState::SENT;
        if (request->result == GC_CANCELLED && request->kind & GC_KIND_CHANGES && isSent)
            s_givenUp.Append(*request);
        else
            delete request;
    }
}

GcRequest* GcRequestFind(uint32_t id, GcServer server)
{
    for (Requests* requests : {&s_queue, &s_givenUp})
        for (GcRequest& request : *requests)
            if (request.id == id && request.server == server && request.state == GcRequestState::SENT)
                return &request;
    return nullptr;
}

bool GcRequestIsUnderWay(uint32_t kindNumber)
{
    for (const GcRequest& request : s_queue)
        if ((request.kind & GC_KIND_NUMBER) == kindNumber && !request.result)
            return true;
    return false;
}

bool GcRequestFinish(uint32_t id, uint32_t result, GcServer server)
{
    GcRequest* request = GcRequestFind(id, server);
    if (!request)
        return false;
    // These are the client's own, and nobody would be told of a request that ended with one.
    if (result == GC_CANCELLED || result == GC_PENDING)
        result = RESULT_IMPOSSIBLE;
    if (request->kind & GC_KIND_CHANGES && request->result == GC_CANCELLED && result)
    {
        // Nothing more is told of it, once whoever asked knows that it was cancelled.
        request->state = GcRequestState::DONE;
        for (const GcRequest& each : s_givenUp)
            if (&each == request)
            {
                delete request;
                break;
            }
        return true;
    }
    request->state = GcRequestState::DONE;
    request->result = result;
    return true;
}

void GcRequestCancel(uint32_t mask, uint32_t spare)
{
    const uint32_t bits = mask & ~GC_KIND_NUMBER;
    for (GcRequest& request : s_queue)
        if (!(request.kind & spare) && (bits ? request.kind & bits : (request.kind & GC_KIND_NUMBER) == mask))
        {
            request.result = GC_CANCELLED;
            if (bits & GC_KIND_REQUEST)
                request.state = GcRequestState::DONE;     // the next account, or the next log-in, has no part in it
        }
    if (bits & GC_KIND_REQUEST)
        Forget(s_givenUp);
    if (mask & GC_KIND_GAME_CONNECT)
        GcGameLeave();
}

void GcRequestLoseLogin()
{
    Forget(s_givenUp);
    for (GcRequest& request : s_queue)
    {
        const uint32_t kind = request.kind & GC_KIND_NUMBER;
        if (kind == static_cast<uint32_t>(GcKind::LOGIN) || kind == static_cast<uint32_t>(GcKind::CREATE_ACCOUNT))
            return;     // those behind it count on the next one
        if (request.server == GcServer::AUTH && !request.result && request.state != GcRequestState::DONE)
            request.result = GC_CONNECTION_LOST;
    }
}

void GcRequestSendStores()
{
    uint32_t key;
    if (GcAuthGetStatus(&key))
        return;
    for (GcRequest& request : s_queue)
        if (request.kind & GC_KIND_STORES && request.state < GcRequestState::SENT && !request.result)
            request.Send();
}

void GcRequestDestroyAll()
{
    Forget(s_queue);
    Forget(s_givenUp);
    s_lastId = 0;
}
