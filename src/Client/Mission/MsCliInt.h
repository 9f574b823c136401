// What the parts of the mission client share: its state, and the calls between them. Each part takes its own messages and
// keeps its own members.
#pragma once

#include "Base/rtl/IdCache.h"
#include "Base/rtl/SortedArray.h"
#include "Client/ClientModule.h"
#include "Client/Mission/MsCli.h"
#include "Messages/MissionMsg.h"
#include "Net/Client/Groups/TextPieces.h"
#include "Text/Rules/MsnTeam.h"

#include <deque>

struct EvtInfo;

constexpr uint32_t DISTRICT_REGION_NONE = 18;

enum MsTransferFlags : uint32_t
{
    MS_NO_WAY_BACK = 0x1,     // this map can't be returned to
    MS_CONNECT_CANCELLED = 0x2,
    MS_REQUEST_CANCELLED = 0x4,
    MS_KEEPS_RECORD = 0x8,
    MS_CONNECT_QUEUED = 0x10,
    MS_CONNECTING = 0x20,
    MS_CONNECTED = 0x40,     // or the connection has closed
    MS_HAS_INSTANCE = 0x80,
    MS_REQUESTING = 0x200,
    // What goes on while the connection to the last map closes.
    MS_UNDER_WAY = MS_CONNECT_CANCELLED | MS_REQUEST_CANCELLED | MS_CONNECT_QUEUED | MS_CONNECTING | MS_REQUESTING
};

enum MsServerOptions : uint32_t
{
    MS_MAY_FILM = 0x2,
    MS_IS_STAFF = 0x4
};

struct MsPlayedMap
{
    MapId map = MISSION_NONE;
    InstanceKind kind = InstanceKind::NONE;
};

// How to reach the server of a map.
struct MsConnect
{
    uint32_t token = 0;
    MapId map{};
    bool isEnteredToPlay = false;     // not to meet others, as in a town
    ExeAddress address{};
    uint32_t connectValue = 0;
    uint32_t guildValue = 0;
    uint32_t flag = 0;
};

// The last thing that an authentication server was asked for, to ask it again.
struct MsRequest
{
    enum class Kind
    {
        NONE,
        RETURN,
        TARGET,
        REDIRECT
    };
    Kind kind = Kind::NONE;
    uint32_t target = 0;     // or how to redirect
    MapId map{};
    GcBlock block{};
    uint32_t region = 0;
    uint32_t value = 0, value2 = 0;
    uint32_t flag = 0;
};

// --- What is shown while a map is played ---

struct MsClock
{
    TimeMs limit = 0;     // 0: it counts up
    TimeMs time = 0;      // when it started, by TimeGetMs; while it stands, what has passed
    bool isRunning = false;
    bool isBoxed = false, hasNoTime = false;
    std::u16string caption;
};
struct MsBar
{
    std::u16string caption1, caption2;
    int32_t kind = 0;
    float rate = 0, fraction = 0;
    uint32_t a = 0, b = 0;
};

// --- Matches to watch, and feats ---

struct MsObserve
{
    Array<MsCliObserveEntry> pending;     // until the server says that these are all
    Array<MsCliObserveEntry> listed;
    std::optional<TimeMs> asked;
};
struct MsFeatList
{
    uint32_t key = 0;     // the set, and below it the category
    Array<MsCliFeat> feats;
    bool isComplete = false;
    TimeMs completed = 0;
};

// --- Tournaments ---

struct MsRound
{
    uint32_t round = 0;
    std::optional<TimeMs> updated;     // or asked for
    uint32_t state = 0;
    Array<MsCliRoundEntry> entries;
};
struct MsTournament
{
    uint32_t tournament = 0;
    MsCliTournament data;
    SortedArray<MsRound, &MsRound::round> rounds;
};
using MsTournaments = SortedArray<MsTournament, &MsTournament::tournament>;
struct MsTournTeam
{
    uint32_t tournament = 0;
    uint32_t value = 0;
    uint32_t state = 0;
    std::u16string name;     // plain
};
struct MsTourn
{
    MsTournaments shown;
    std::optional<MsTournaments> next;     // while the server builds it
    Array<MsTournTeam> teams;
    Array<MsCliRoundEntry> pending;     // of the round that comes next
    bool hasNotice = false;
};

// --- The files of maps ---

// Of which maps the client holds everything, as the server last numbered it.
struct MsKnownFiles
{
    std::array<uint32_t, MISSION_COUNT> values{};
    std::array<uint8_t, 112> confirmed{};     // a bit for each map, since the time
    uint64_t time = 0;                        // file time
    bool isChanged = false;                   // since it was saved last
};
constexpr uint32_t MS_NO_REQUEST = 4;
struct MsFileRequest
{
    uint32_t kind = MS_NO_REQUEST;
    MapId map = MISSION_NONE;
    uint32_t value = 0;
};
enum MsManifest : uint32_t
{
    MS_MANIFEST_COMPOSITES = 0,
    MS_MANIFEST_FILES = 1,
    MS_NO_MANIFEST = 2
};
struct MsFiles
{
    std::optional<MsKnownFiles> known;     // once somebody asked
    std::vector<uint8_t> manifests[MS_NO_MANIFEST];
    uint32_t selected = MS_NO_MANIFEST;     // that is being sent
    MsFileRequest request;
    uint32_t waiting = 0;           // requests, since all files were there
    std::deque<MapId> asked;        // whose manifests the client still has to ask for
    std::vector<FileId> skills;     // pictures among the files of the map
};

struct MsMapLoad
{
    MsCliMapJoin join;
    bool isReload;     // of which the server hears when it is done
};

// A reset assigns this anew.
struct MsCliState
{
    MsPlayedMap played;
    PlayerId player{};
    int32_t district = -1;
    uint32_t region = DISTRICT_REGION_NONE;
    uint32_t options = 0;     // MsServerOptions
    bool isConnected = false;
    bool isObserving = false;
    bool isMapNew = false;                // the server has said nothing else since it was loaded
    std::optional<MsMapLoad> nextMap;     // which it wants in place of such a one
    uint32_t recentMaps = 0;              // that were loaded in the last seconds
    uint32_t transfer = 0;                // MsTransferFlags
    char16_t characterName[GC_CHARACTER_NAME_SIZE] = {};
    uint32_t serverValue2 = 0;
    TextPieces line;
    std::optional<MsClock> clock;
    std::array<std::optional<MsBar>, MS_PROGRESS_SLOTS> progress;
    MsObserve observe;
    SortedArray<MsFeatList, &MsFeatList::key> feats;
    MsTourn tournaments;
};

struct MsCliContext : MsCliState
{
    MsnTeamTable parties;     // a reset empties these
    MsnScoreTable scores;

    // These outlive it.
    MsPlayedMap lastPlayed;     // not observed
    GcBlock characterKey{};
    char16_t accountName[GC_ACCOUNT_NAME_SIZE] = {};
    uint32_t serverValue = 0;
    std::optional<ChapterMasks> chapters;     // none: to be worked out
    MsConnect connect, queued;
    MsRequest request;
    std::optional<uint32_t> recordCrc;     // of the way back, as it was written last
    IdCache skillFiles;                    // the pictures of all skills
    MsFiles files;
};
inline const ClientModule<MsCliContext, PropSlot::MISSION> s_mission;

// --- Calls between the parts ---

void MsCliOnAppEvent(const EvtInfo& info, const void* payload);     // what came of requests for a server
void MsCliSendReady();                                              // once both sides have said what they have to

// The files of maps: what is kept of them changes with the languages, and the server wants reports.
void MsFilesReset();
void MsFilesEndPhase();
void MsFilesSendReport();
