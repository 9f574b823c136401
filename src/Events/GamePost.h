// Events of the game: what happened, for whoever wants to hear it.
//
// Client modules and windows post records; the frame system broadcasts them to its frames. Game thread only. Whatever had
// to wait for a text, a model or a file is told by GameShow.h instead.
#pragma once

#include "Events/FrType.h"

#include <type_traits>

// An event with its number and fields, and one that has those of another record first. Two events with one number don't
// compile.
//
//     GAME_EVENT(0x5E, SkillBarChanged, AgentId agent;);     // number 0x1000005E
//     GAME_EVENT_LIKE(0x147, QuestAdded, QuestNews);
#define GAME_EVENT(number, Name, ...)                                                                                  \
    GAME_EVENT_NUMBER(number, Name);                                                                                   \
    FR_MESSAGE(0x10000000 + (number), Name, __VA_ARGS__)
#define GAME_EVENT_LIKE(number, Name, ...)                                                                             \
    GAME_EVENT_NUMBER(number, Name);                                                                                   \
    FR_MESSAGE_LIKE(0x10000000 + (number), Name, __VA_ARGS__)
#define GAME_EVENT_NUMBER(number, Name)                                                                                \
    struct Name;                                                                                                       \
    [[maybe_unused]] constexpr Name* GameEventWithNumber(std::integral_constant<uint32_t, number>)                     \
    {                                                                                                                  \
        return nullptr;                                                                                                \
    }

// Whom events go to: the frame system, or the recorder of a test. Answers who had them until now. Without anybody
// nothing happens, so the modules run without windows.
using GamePostProc = void (*)(const FrType& type, void* event);
GamePostProc GameSetPostProc(GamePostProc proc);

// What the template below stands on.
void GamePostRecord(const FrType& type, void* event);

// Everybody has heard it when this returns. Questions come back with the answer that somebody filled in.
template <typename Event>
Event GamePost(Event event)
{
    GamePostRecord(FR_TYPE<Event>, &event);
    return event;
}
