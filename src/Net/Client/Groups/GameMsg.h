// The messages between the client's modules and the game server, as records with named fields.
//
// The header of each module's messages has a row for each: its id, the size of its record, what travels (in the tokens
// of MsgFormat.h) and the fields in memory. Fields called a, b, c are passed on without being looked at. A module says
// what it does with a message, and sends others:
//
//     void OnItemQuantity(const GameIn<314>& in) { ItemSetQuantity(in.item, in.quantity); }
//     const GameHandler<314, OnItemQuantity> s_onItemQuantity;
//
//     GameSend(GameOut<108>{.item = item});
//
// A message that no module handles is accepted and ignored.
#pragma once

#include "Net/Client/GcGameCmd.h"

// A message from the server, and one to it, by their ids.
template <uint32_t ID>
struct GameIn;
template <uint32_t ID>
struct GameOut;

#define GAME_MESSAGE(DIRECTION, ID, SIZE, TOKENS, ...)                                                                 \
    template <>                                                                                                        \
    struct DIRECTION<ID>                                                                                               \
    {                                                                                                                  \
        static constexpr MsgFormat FORMAT = MSG_FORMAT<ID, TOKENS>;                                                    \
        uint32_t messageId = ID;                                                                                       \
        __VA_ARGS__                                                                                                    \
    };                                                                                                                 \
    static_assert(sizeof(DIRECTION<ID>) == SIZE && MsgRecordSize(DIRECTION<ID>::FORMAT) == SIZE)

#define GAME_IN(...) GAME_MESSAGE(GameIn, __VA_ARGS__)
#define GAME_OUT(...) GAME_MESSAGE(GameOut, __VA_ARGS__)

// --- What fields are made of ---

struct MsgPoint
{
    float x, y;
};

template <typename T, uint32_t MAX>
struct MsgArray
{
    uint32_t count;
    T items[MAX];

    operator std::span<const T>() const { return {items, count}; }

    // False, and nothing is taken, when there are too many.
    bool Assign(std::span<const T> values)
    {
        if (!ED_CHECK(values.size() <= MAX))
            return false;
        std::copy(values.begin(), values.end(), items);
        count = static_cast<uint32_t>(values.size());
        return true;
    }
};

// A place on the map as the modules keep it.
struct GamePosition
{
    MsgPoint point;
    uint32_t plane;
    uint32_t node = 0;     // of the path; it never travels
};

// Two signed numbers in one word.
struct GameCell
{
    int32_t x, y;

    static constexpr GameCell Unpack(uint32_t word)
    {
        return {static_cast<int16_t>(word & 0xFFFF), static_cast<int16_t>(word >> 16)};
    }
    constexpr uint32_t Pack() const { return static_cast<uint32_t>(y) << 16 | (static_cast<uint32_t>(x) & 0xFFFF); }
};

// --- Sending ---

template <uint32_t ID>
void GameSend(const GameOut<ID>& message)
{
    MsgConnSend(GcGetGameConnection(), sizeof message, &message);
}

// --- Receiving ---

template <uint32_t ID>
const GameIn<ID>& GameRecord(const uint32_t* record)
{
    return *reinterpret_cast<const GameIn<ID>*>(record);
}

// Null takes the handler away again.
void GameSetHandler(uint32_t id, MsgHandler handler);

// The handler of messages that modules handle themselves.
bool GameCallHandler(const uint32_t* record, void* parameter);

template <uint32_t ID, void (*PROC)(const GameIn<ID>&)>
struct GameHandler
{
    GameHandler()
    {
        GameSetHandler(ID,
                       [](const uint32_t* record, void*)
                       {
                           PROC(GameRecord<ID>(record));
                           return true;
                       });
    }
};

// A procedure of a client module; calls do nothing while the module has set none.
template <typename SIGNATURE>
class GameProc;
template <typename... Args>
class GameProc<void(Args...)>
{
public:
    constexpr GameProc& operator=(void (*proc)(Args...))
    {
        m_proc = proc;
        return *this;
    }
    void operator()(Args... args) const
    {
        if (m_proc)
            m_proc(args...);
    }

private:
    void (*m_proc)(Args...) = nullptr;
};

// --- Registration ---

struct GameIds
{
    uint32_t first = 0;
    uint32_t count = 0;
};
constexpr GameIds GameIdsTo(uint32_t first, uint32_t last)
{
    return {first, last - first + 1};
}

// For modules that handle their messages themselves. Others have On(const GameIn<ID>&) for each.
struct GameOwnHandlers
{
};

// Registers all messages with an id in the ranges that the including file knows.
template <GameIds OUTGOING, GameIds INCOMING, typename RECEIVER = GameOwnHandlers>
struct GameGroup
{
    GameGroup()
    {
        Array<MsgOut> outgoing;
        Array<MsgIn> incoming;
        [&]<uint32_t... I>(std::integer_sequence<uint32_t, I...>)
        {
            (AddOutgoing<OUTGOING.first + I>(outgoing), ...);
        }
        (std::make_integer_sequence<uint32_t, OUTGOING.count>());
        [&]<uint32_t... I>(std::integer_sequence<uint32_t, I...>)
        {
            (AddIncoming<INCOMING.first + I>(incoming), ...);
        }
        (std::make_integer_sequence<uint32_t, INCOMING.count>());
        MsgChannelRegister(MSG_PROTOCOL_GAME, MsgSide::OWN, outgoing, incoming);
    }

private:
    template <uint32_t ID>
    static void AddOutgoing(Array<MsgOut>& table)
    {
        if constexpr (requires { GameOut<ID>::FORMAT; })
            table.Add(MsgOut{GameOut<ID>::FORMAT});
    }

    template <uint32_t ID>
    static void AddIncoming(Array<MsgIn>& table)
    {
        if constexpr (requires { GameIn<ID>::FORMAT; })
            table.Add(MsgIn{GameIn<ID>::FORMAT, Handler<ID>()});
    }

    template <uint32_t ID>
    static constexpr MsgHandler Handler()
    {
        if constexpr (std::is_same_v<RECEIVER, GameOwnHandlers>)
            return GameCallHandler;
        else
            return [](const uint32_t* record, void*)
            {
                RECEIVER::On(GameRecord<ID>(record));
                return true;
            };
    }
};
