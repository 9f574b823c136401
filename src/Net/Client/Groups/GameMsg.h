// The messages between the client's modules and the game server. Their records are made from data/messages/game.txt, a
// header for each family: a module includes "Messages/ItemMsg.h", say, takes messages and sends others:
//
//     struct Receiver
//     {
//         static void On(const In::ItemQuantity& in) { ItemSetQuantity(in.item, in.quantity); }
//     };
//     const GameReceiver<Receiver> s_receiver;
//
//     GameSend(Out::ItemDestroy{.item = item});
//
// A name stands for GameIn<NUMBER> or GameOut<NUMBER>. A message that nobody takes is accepted and ignored.
#pragma once

#include "Messages/GameNames.h"

#include <type_traits>
#include <utility>

constexpr uint32_t GAME_IDS_END = 512;

// What is sent before the game connection is ready is dropped.
void GameSendRecord(uint32_t size, const uint32_t* record);

// Who gets what is sent in place of the connection: the recorder of a test, or null. Answers who had it until now.
using GameSendProc = void (*)(uint32_t size, const uint32_t* record);
GameSendProc GameSetSendProc(GameSendProc proc);

template <uint32_t ID>
void GameSend(const GameOut<ID>& message)
{
    GameSendRecord(sizeof message, &message.messageId);
}

// Called before each message of the server, whoever takes it; set while that matters.
using GameWatchProc = void (*)(uint32_t id);
extern GameWatchProc g_gameWatch;

// Counts from when the messages are registered. Null takes a handler away again. False from one breaks the connection.
using GameHandler = bool (*)(const uint32_t* record, void* parameter);     // as connections call it
void GameSetHandler(uint32_t id, GameHandler handler);

// Gives each message to the RECEIVER::On that takes it. Only one may; most answer nothing, a false one breaks the connection.
template <typename RECEIVER>
struct GameReceiver
{
    GameReceiver()
    {
        [&]<uint32_t... ID>(std::integer_sequence<uint32_t, ID...>)
        {
            // A fold would nest deeper than some compilers go.
            [[maybe_unused]] const bool added[] = {(Add<ID>(), true)...};
        }
        (std::make_integer_sequence<uint32_t, GAME_IDS_END>());
    }

private:
    template <uint32_t ID>
    static void Add()
    {
        if constexpr (requires(const GameIn<ID>& in) { RECEIVER::On(in); })
            GameSetHandler(ID,
                           [](const uint32_t* record, void*)
                           {
                               if (g_gameWatch) [[unlikely]]
                                   g_gameWatch(ID);
                               const auto& in = *reinterpret_cast<const GameIn<ID>*>(record);
                               if constexpr (std::is_void_v<decltype(RECEIVER::On(in))>)
                                   return RECEIVER::On(in), true;
                               else
                                   return RECEIVER::On(in);
                           });
    }
};

// For the channel of the game connection.
void GameRegisterMessages();
