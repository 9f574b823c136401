// Message connections: a socket as a two-way stream of typed messages, enciphered after an opening exchange.
//
// Everything here belongs to the game thread. What is sent gathers in a buffer that goes out when it is full, and once
// a frame through the pending-send list.
#pragma once

#include "Net/Msg/MsgChannel.h"
#include "Net/Msg/MsgKey.h"

struct W9xSocketRec;
class MsgConn;
class MsgConnList;

// Told code 0 when the connection is ready, else the code with which the server refused it. False breaks it.
using MsgConnEventProc = bool (*)(void* parameter, uint32_t code);

enum class MsgConnState : uint32_t
{
    PEER = 0,        // the other side of the channel, without a cipher
    OPENING = 1,     // what is sent is dropped
    READY = 2,
};

// Null when no group registered the protocol. Without a socket nothing is written out.
MsgConn* MsgConnCreate(W9xSocketRec* socket, uint32_t protocol, MsgConnState state);

// Starts the opening exchange. The secret grows from the first 20 bytes of the key, or from random ones when it is
// empty. Null also when the key block is not valid. What is shown goes to the server before all else, where lines are sealed.
MsgConn* MsgConnCreateSecure(W9xSocketRec* socket, uint32_t protocol, MsgConnEventProc proc, const MsgKeyBlock& block,
                             std::span<const uint8_t> key, std::span<const uint8_t> shown = {});

// The property index is that of MsgProp.h, or 0.
void MsgConnDestroy(MsgConn* connection, bool closeSocket, uint32_t propertyIndex);

// Sends a record: the id, then every field's slot. The size must be the format's. Without a connection, or before it
// is ready, the message is dropped.
void MsgConnSend(MsgConn* connection, uint32_t size, const void* record);

// Sends from arguments: the id, then a slot for each word or integer, and for each text, block and array a pointer;
// arrays have their count before it. A group has its count, then the slots of the elements that there are.
void MsgConnSendArgs(MsgConn* connection, std::span<const uintptr_t> args);

void MsgConnFlush(MsgConn* connection);
void MsgConnFlushIfPending(MsgConn* connection);

// Takes received bytes and calls the handlers of the messages in them, with the parameter. False: the connection is
// broken and must be closed.
bool MsgConnReceive(MsgConn* connection, std::span<const uint8_t> bytes, void* parameter);

void MsgConnSetSocketDelay(MsgConn* connection, bool delay);

// At most so many flushes through the list within the interval.
void MsgConnSetRateLimit(MsgConn* connection, uint32_t intervalMs, uint32_t maxFlushes);

// The list that the connection joins whenever it has something to send; null for none.
void MsgConnSetSendList(MsgConn* connection, MsgConnList* list);

MsgConnList* MsgConnListCreate(uint32_t intervalMs);
void MsgConnListDestroy(MsgConnList* list);

// The last time, nothing is held back by a limit.
void MsgConnListFlush(MsgConnList* list, bool isLast = false);
double MsgConnListSecondsToFlush(const MsgConnList* list);     // infinite when nothing waits
