// The map that is played: which one, how the player got there, its clock, scores, matches, feats and tournaments.
//
// Records and texts last until the next message. Texts are coded unless they say otherwise. Game thread only.
#pragma once

#include "Base/rtl/Array.h"
#include "Base/rtl/PathPos.h"
#include "Messages/InstanceKind.h"
#include "Net/Client/GcAccount.h"
#include "Platform/Exe/ExeAddr.h"
#include "Text/Const/ConstMission.h"
#include "Text/Rules/MsnScore.h"

#include <optional>
#include <vector>

struct EmblemDesign;

void MsCliReset();
void MsCliRegisterEvents();     // while the game runs
void MsCliUnregisterEvents();

// --- Which map ---

MapId MsCliGetMapId();         // or MISSION_NONE
MapId MsCliGetLastMapId();     // the last one that wasn't only observed
InstanceKind MsCliGetInstanceKind();
PlayerId MsCliGetPlayerNumber();     // the own one; nobody's without a map
int32_t MsCliGetDistrictNumber();
uint32_t MsCliGetDistrictRegion();
uint32_t MsCliGetMapFlags();
uint32_t MsCliGetMapKindField();
inline constexpr auto& MsCliGetMapKind = MsCliGetMapKindField;
uint32_t MsCliGetMapField1();
bool MsCliIsMapType5();     // nor can the player use own items
inline constexpr auto& MsCliHasFixedSkills = MsCliIsMapType5;
uint32_t MsCliGetRedirectKind(MapId map, bool isEnteredToPlay);
bool MsCliGetChatRule();     // whether chat for all may use any letters here
bool MsCliIsSpecialRegion();
bool MsCliIsGameConnected();
bool MsCliGetFlag2();
inline constexpr auto& MsCliMayFilm = MsCliGetFlag2;
bool MsCliGetFlag3();     // the server's own people
inline constexpr auto& MsCliIsStaff = MsCliGetFlag3;
bool MsCliGetFlag4();
inline constexpr auto& MsCliIsObserving = MsCliGetFlag4;
bool MsCliGetStateFlag0();     // the map doesn't know how to bring the player back
inline constexpr auto& MsCliHasNoWayBack = MsCliGetStateFlag0;
uint32_t MsCliGetServerValue();

// What the client is asked to load, as the server says it.
struct MsCliMapJoin
{
    MapId map{};
    FileId mapFile{};     // none for the map's own
    PathPos place;
    float angle = 0;     // that the player faces, in radians
    uint32_t load = 0;
};
void MsCliSetTextLanguage(uint32_t language);
void MsCliSetAudioLanguage(uint32_t language);

// --- The own character and account ---

const char16_t* MsCliGetCharacterName();     // plain
void MsCliSetCharacterName(const char16_t* name);
const GcBlock& MsCliGetCharacterKey();
void MsCliSetCharacterKey(const GcBlock& key);
const char16_t* MsCliGetAccountName();     // plain
void MsCliSetAccountName(const char16_t* name);
void MsCliSendCreateCharacter(const char16_t* name, const std::array<uint8_t, 8>& block);

// The chapters that may be played: bit n for chapter n. They are worked out when somebody asks.
void MsCliChapterMasksReset();
uint32_t MsCliChapterMaskGet0();
inline constexpr auto& MsCliGetChapters = MsCliChapterMaskGet0;
uint32_t MsCliChapterMaskGet1();     // by characters for matches only
inline constexpr auto& MsCliGetMatchChapters = MsCliChapterMaskGet1;
uint32_t MsCliChapterMaskGetAny();     // by all others
inline constexpr auto& MsCliGetStoryChapters = MsCliChapterMaskGetAny;

// --- Travel ---

void MsCliRequestReturn(bool flag);
void MsCliRequestTransfer(uint32_t target, const GcBlock& block);
void RedirectMission(uint32_t redirectKind, MapId map, uint32_t region, uint32_t value, uint32_t value2);
void MsCliRetryTransfer();
void MsCliCancelTransfer();
void MsCliCancelConnect();
bool MsCliIsTransferPending();
bool MsCliIsConnecting();     // to the next game server: the last one may still speak
bool MsCliResumeSaved();      // back to where the connection was lost; false when that isn't known
bool MsCliSavedRecordMatches(const GcBlock& characterKey);
void MsCliDeleteTransferRecord();
ExeAddress MsCliGetServerAddress();
ExeAddress MsCliGetSavedAddress();

// --- The parties of a match ---

PartyId MsCliMatchFind(uint32_t partyKey, uint32_t index);     // the nth of those with the key; none past the last
bool MsCliMatchContains(uint32_t partyKey);
uint32_t MsCliMatchGetCount();
std::vector<uint32_t> MsCliMatchEnum();     // their keys
CodedText MsCliMatchGetName(PartyId party);
uint32_t MsCliMatchGetColour(PartyId party);
uint32_t MsCliMatchGetValue1(PartyId party);
inline constexpr auto& MsCliMatchGetRank = MsCliMatchGetValue1;
uint32_t MsCliMatchGetValue2(PartyId party);
inline constexpr auto& MsCliMatchGetRating = MsCliMatchGetValue2;
uint32_t MsCliMatchGetState(PartyId party);     // 7 for none
inline constexpr auto& MsCliMatchGetRegion = MsCliMatchGetState;
const EmblemDesign* MsCliMatchGetEmblem(PartyId party);     // or null
const MsnScoreEntry* MsCliScoreFind(uint32_t index);        // or null
std::vector<uint32_t> MsCliScoreEnum();
TimeMs MsCliScoreGetTime(uint32_t index);     // of a timer: what has passed, or is left

// --- Clock and progress bars ---

struct MsCliClock
{
    TimeMs time = 0;     // that has passed, or what is left of a limit
    bool isBoxed = false;
    bool hasNoTime = false;
    CodedText caption;
};
std::optional<MsCliClock> MsCliClockGet();
std::optional<TimeMs> MsCliClockGetRemaining();

constexpr uint32_t MS_PROGRESS_SLOTS = 32;
struct MsCliProgress
{
    uint32_t slot = 0;
    CodedText caption1, caption2;
    int32_t kind = 0;
    float rate = 0;         // of the fraction, a second
    float fraction = 0;     // 0 to 1
    uint32_t a = 0, b = 0;
};
std::optional<MsCliProgress> MsCliProgressGet(uint32_t slot);
void MsCliProgressUpdate(float seconds);     // once a frame

// --- Matches to watch ---

struct MsCliObserveTeam
{
    uint32_t values[9] = {};     // as the server orders them
    std::u16string name;
};
struct MsCliObserveEntry
{
    uint32_t match = 0;
    uint32_t values[5] = {};
    std::vector<MsCliObserveTeam> teams;     // at most 2
};
void MsCliObserveRequestList();     // MatchesListed follows
uint32_t MsCliObserveGetCount();
const MsCliObserveEntry* MsCliObserveGetByIndex(uint32_t index);
const MsCliObserveEntry* MsCliObserveFind(uint32_t match);
void MsCliObserveMatch(uint32_t match);

// --- Feats: lists of who did something best ---

struct MsCliFeat
{
    uint32_t set = 0, category = 0, position = 0;
    bool hasDetails = false;
    uint32_t score = 0;
    std::u16string name;
    std::vector<std::u16string> lines;     // at most 8
};
void MsCliFeatRequest(uint32_t set, uint32_t category);     // FeatsListed follows
const MsCliFeat* MsCliFeatGet(uint32_t set, uint32_t category, uint32_t position);

// --- Tournaments ---

struct MsCliTournament
{
    uint32_t tournament = 0;
    uint32_t kind = 0;
    TextId name{};
    uint32_t start = 0;     // by TimeGetSeconds
    uint32_t phase = 0;
    uint32_t number1 = 0, format = 0, number2 = 0;
    uint32_t values[15] = {};     // the other fields, in their order
};
struct MsCliRoundEntry
{
    uint32_t position = 0;     // from 1
    std::u16string name, tag;
    uint32_t values[18] = {};     // the other fields, in their order; the first are its points
};
const MsCliTournament* MsCliTournGet(uint32_t tournament);
const MsCliTournament* MsCliTournNext(uint32_t& cursor);     // null at the end; the cursor starts at 0
uint32_t MsCliTournGetCount();
const MsCliRoundEntry* MsCliTournGetRoundEntry(uint32_t tournament, uint32_t round, uint32_t position);     // from 1
uint32_t MsCliTournGetRoundEntryCount(uint32_t tournament, uint32_t round);
uint32_t MsCliTournGetTeamValue(uint32_t tournament);
inline constexpr auto& MsCliTournTakesPart = MsCliTournGetTeamValue;
void MsCliTournRequestRound(uint32_t tournament, uint32_t round);
void MsCliTournUpdateNotice();
