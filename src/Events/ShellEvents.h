// What the screens around the game and its options tell each other.
#pragma once

#include "Base/rtl/Ids.h"
#include "Events/GamePost.h"

#include <array>
#include <span>

enum class FrameId : uint32_t;
enum PrWindow : uint32_t;

GAME_EVENT(0x050, PlayingChanged, bool isPlaying; uint32_t mode;);
GAME_EVENT(0x09A, LeaveWanted, bool isWanted, toCharacters;);
GAME_EVENT(0x17C, LeaveConfirmed, bool isConfirmed;);
GAME_EVENT(0x17E, IsLeaveConfirmed, bool answer;);     // a question
GAME_EVENT(0x16A, LogOutWanted);
GAME_EVENT(0x1C0, QuestionOpened);     // which has to be answered before anything else
GAME_EVENT(0x16B, OptionsWanted);
GAME_EVENT(0x1BD, WindowsClosed);     // all, by a key
GAME_EVENT(0x140, ChoosingShown);
GAME_EVENT(0x141, LoginShown);
GAME_EVENT(0x1BC, SoundsStopped);     // for a while: whoever plays some behind a screen begins anew
constexpr uint32_t SCREEN_NONE = 10;
GAME_EVENT(0x16E, ScreenAsked, uint32_t screen = SCREEN_NONE;);     // a question

// --- New characters; all are questions ---

GAME_EVENT(0x165, IsCreationCancelled, bool answer;);
GAME_EVENT(0x166, IsPlayAsked, bool answer;);
GAME_EVENT(0x17D, CreationOfferAsked, std::array<uint32_t, 3> offer;);

// --- Travel ---

GAME_EVENT(0x16C, DistrictCounts, MapId map; uint32_t region;);
GAME_EVENT(0x16F, TravelCancelled);
GAME_EVENT(0x175, GuildTravelWanted, std::array<uint8_t, 16> guid;);
GAME_EVENT(0x176, ReturnWanted);
GAME_EVENT(0x177, DefaultTravelWanted);

// --- Options ---

GAME_EVENT(0x13C, FilterChanged, uint32_t level;);
// Which parts of the interface the player can arrange. A question; without a view there are none.
struct CustomPart
{
    uint32_t child;     // of the view
    PrWindow place;
    bool isAlwaysShown;
};
GAME_EVENT(0x167, CustomTableAsked, FrameId view{}; std::span<const CustomPart> parts{};
           uint32_t firstHandle = 0;);     // child ids from there on are free
