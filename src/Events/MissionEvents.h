// The map that is played, the connection to its server, matches and tournaments.
#pragma once

#include "Base/rtl/Ids.h"
#include "Events/GamePost.h"

#include <array>
#include <span>

// --- The map and its connection ---

// A question: load this map. Nobody could load it unless the hearer says so.
GAME_EVENT(0x095, MapWanted, const struct MsCliMapJoin* join; bool isLoaded;);
GAME_EVENT(0x006, ChapterMasksChanged);
GAME_EVENT(0x089, ServerOptionsChanged);
GAME_EVENT(0x0C2, DistrictChanged, uint32_t district;);
GAME_EVENT(0x10D, GameConnectionClosed, uint32_t reason;);
GAME_EVENT(0x10E, GameConnecting, MapId map; bool isSameMap, isNewTransfer;);
GAME_EVENT(0x10F, GameConnectResult, uint32_t result; std::array<uint8_t, 24> address; uint32_t value;);
GAME_EVENT(0x110, SkillFilesListed, std::span<const FileId> files;);
GAME_EVENT(0x08C, GameLeft);

// --- New characters ---

GAME_EVENT(0x092, CreationOpened);
GAME_EVENT(0x093, CharacterCreated, std::array<uint8_t, 16> key; const char16_t* name; uint32_t value;
           std::span<const uint8_t> summary;);
GAME_EVENT(0x094, CreationRefused, uint32_t result;);

// --- What is shown while a map is played ---

GAME_EVENT(0x096, CreditsWanted, uint32_t chapter;);
GAME_EVENT(0x097, MissionNotice, uint32_t value; bool isTwo;);
GAME_EVENT(0x098, SummaryWanted, MapId map; uint32_t a, missionWord;);
GAME_EVENT(0x090, ClockRemoved);
GAME_EVENT(0x091, ClockChanged, bool isBoxed, hasNoTime; const char16_t* caption;);
GAME_EVENT(0x0AB, ProgressAdded, uint32_t slot;);
GAME_EVENT(0x0AC, ProgressRemoved, uint32_t slot;);     // it is still there while this is heard
GAME_EVENT(0x0AD, ProgressChanged, uint32_t slot;);
GAME_EVENT(0x0AE, ScoreStored, uint32_t index; const struct MsnScoreEntry* score;);
GAME_EVENT(0x0AF, ScoreRemoved, uint32_t index;);

// --- Feats, matches and tournaments ---

GAME_EVENT(0x084, FeatsListed, uint32_t set, category;);
GAME_EVENT(0x10C, MatchesListed);
GAME_EVENT(0x113, BattlesChanged);     // also the teams of tournaments
GAME_EVENT(0x159, TournamentsChanged);
GAME_EVENT(0x15A, TournamentRoundChanged, uint32_t tournament, round;);
GAME_EVENT(0x13A, TournamentNotice, const char16_t* text;
           uint32_t kind, tournament, seconds;);     // without a text: none
