#include "Client/Mission/MsCliInt.h"

#include "Base/rtl/File.h"
#include "Base/rtl/Riff.h"
#include "Download/Dn/DnApi.h"
#include "Engine/Agent/Agent.h"
#include "Engine/Map/Map.h"
#include "Engine/Map/MapFormat.h"
#include "Events/MissionEvents.h"
#include "Net/Client/GcApi.h"
#include "Platform/Evt/EvtApi.h"
#include "Platform/Pref/PrApi.h"
#include "Text/LangApi.h"
#include "Text/Rules/GmRegion.h"

#include <cmath>
#include <utility>

namespace
{
constexpr uint32_t LANGUAGES_MOST = LANGUAGE_RUSSIAN;     // of those that servers know
constexpr float RADIANS_PER_FACING = 2 * 0.012319972f;

const ConstMission* PlayedMission()
{
    const MapId map = MsCliGetMapId();
    return map == MISSION_NONE ? nullptr : &ConstMissionGet(map);
}

bool EnterInstance(const MsgInstance& instance)
{
    if (IdNumber(instance.map) >= MISSION_COUNT || instance.kind > static_cast<uint32_t>(InstanceKind::NONE))
        return false;
    MsCliContext& mission = *s_mission;
    mission.played = {instance.map, static_cast<InstanceKind>(instance.kind)};
    mission.player = instance.player;
    mission.district = static_cast<int32_t>(instance.district);
    mission.region = instance.region;
    if (instance.observing)
        mission.isObserving = true;
    else
        mission.lastPlayed = mission.played;
    return true;
}

// Servers may name any file, or none. Of one that can't be read at all, or isn't there, nobody knows what it was.
bool MayBeMap(FileId file)
{
    if (file == FILE_ID_NONE)
        return false;
    const FileContent content(file);
    const uint32_t type = RiffGetFileType(content.Bytes());
    return content.Bytes().empty() || type == MAP_FILE_TYPE_FULL || type == MAP_FILE_TYPE_CLIENT;
}

// It is fetched anew when it is wanted next. Where there is none, the table of files may lack it.
void ForgetMap(FileId file)
{
    DnForget({&file, MayBeMap(file) ? 1u : 0u});
}

void BeforeMessage(uint32_t id);
void CountAnew(uintptr_t, float);

// A map takes the client a while, in which nobody is heard, and so does a file that is none. A server that names more of them
// than it needs has to wait.
constexpr uint32_t MAPS_MOST = 8;
constexpr float MAPS_SECONDS = 10;

bool MayLoad()
{
    return s_mission->recentMaps < MAPS_MOST;
}

void LoadMap(const MsMapLoad& map)
{
    if (++s_mission->recentMaps == 1)
        EvtTimerAdd(CountAnew, 0, MAPS_SECONDS);
    if (!GamePost(MapWanted{&map.join, false}).isLoaded)
    {
        ForgetMap(map.join.mapFile);
        return GameSend(Out::MapFailed{});
    }
    s_mission->isMapNew = true;
    g_gameWatch = BeforeMessage;
    if (map.isReload)
        GameSend(Out::MapReloaded{.block = {}});
}

// For a server that says no more until it hears of the map.
constexpr float NEXT_MAP_SECONDS = 1;

void LoadNextMap(uintptr_t = 0, float = 0)
{
    if (s_mission && s_mission->nextMap && MayLoad())
        LoadMap(*std::exchange(s_mission->nextMap, {}));
}

void CountAnew(uintptr_t, float)
{
    if (!s_mission)
        return;
    s_mission->recentMaps = 0;
    LoadNextMap();
}

// False when there can be no such map, or no such place. A server may name one map after the other, and each would keep the
// player waiting: of those in a row only the first and the last are loaded.
template <typename Message>
bool WantMap(const Message& in, bool isReload)
{
    if (MsCliGetMapId() == MISSION_NONE || !std::isfinite(in.place.point.x) || !std::isfinite(in.place.point.y))
        return false;
    const MsMapLoad map = {
        {MsCliGetMapId(), in.mapFile, in.place, static_cast<float>(in.facing) * RADIANS_PER_FACING, in.load}, isReload};
    if (s_mission->isMapNew || !MayLoad())
    {
        g_gameWatch = BeforeMessage;
        if (!std::exchange(s_mission->nextMap, map))
            EvtTimerAdd(LoadNextMap, 0, NEXT_MAP_SECONDS);
    }
    else
        LoadMap(map);
    return true;
}

// What the server says next is of the map that it wanted last. One that can't be loaded yet has failed by then: who is on it
// would come to the one before it.
void BeforeMessage(uint32_t id)
{
    if (!s_mission || id == In::MapJoin::ID || id == In::MapReload::ID)
        return;
    LoadNextMap();
    if (std::exchange(s_mission->nextMap, {}))
        GameSend(Out::MapFailed{});
    s_mission->isMapNew = false;
    g_gameWatch = nullptr;     // until there is a new map again
}

// Others may have renamed whoever is played. But what the client stores under the name must never become that of another
// character of the account.
void TakeCharacterName(const char16_t* name)
{
    const GcCharacterSummary known = GcGetCharacterByName(name);
    if (!known.name[0] || known.flag || known.block == s_mission->characterKey)
        MsCliSetCharacterName(name);
}

struct Receiver
{
    static void On(const In::InstanceInfo& in)
    {
        if (!EnterInstance(in.instance))
            return ClientRefuse(in);
        s_mission->transfer |= MS_HAS_INSTANCE;
        MsCliSendReady();
    }
    static void On(const In::MapJoin& in)
    {
        if (!EnterInstance(in.instance))
            return ClientRefuse(in);
        TakeCharacterName(in.name);
        if (!WantMap(in, false))
            ClientRefuse(in);
    }
    static void On(const In::MapReload& in)
    {
        if (!WantMap(in, true))
            ClientRefuse(in);
    }
    static void On(const In::ReadyAlternateWanted&)
    {
        s_mission->transfer |= MS_HAS_INSTANCE | MS_NO_WAY_BACK;
        MsCliSendReady();
    }
    static void On(const In::ServerOptions& in)
    {
        s_mission->options = in.bits;
        if (MapIsLoaded() && !MapIsPathDataInSync())
        {
            LogPrint(LOG_FAILURE, "Client pathing data out of sync with server.  You may observe your character "
                                  "'warping' during movement.");
            AgSuppressSyncWarnings();
        }
        GamePost(ServerOptionsChanged{});
    }
    static void On(const In::DistrictNumber& in)
    {
        s_mission->district = static_cast<int32_t>(in.district);
        GamePost(DistrictChanged{in.district});
    }
    static void On(const In::CharacterName& in) { TakeCharacterName(in.name); }
    static void On(const In::ServerValue& in) { s_mission->serverValue = in.value; }
};
const GameReceiver<Receiver> s_receiver;

using IsLanguage = bool (*)(uint32_t language);
uint32_t PreferredLanguage(PrNumber preference, IsLanguage isOne)
{
    const uint32_t language = PrGetNumber(preference);
    return language <= LANGUAGES_MOST && isOne(language) ? language : LANGUAGE_ENGLISH;
}

template <typename Message>
void SetLanguage(uint32_t language)
{
    if (language > LANGUAGES_MOST)
        return;
    if (MsCliIsGameConnected())
        GameSend(Message{.language = language});
    MsFilesReset();
}
}

void MsCliSendReady()
{
    constexpr uint32_t BOTH = MS_CONNECTED | MS_HAS_INSTANCE;
    const uint32_t transfer = s_mission->transfer;
    if ((transfer & BOTH) != BOTH)
        return;
    if (transfer & MS_NO_WAY_BACK)
        GameSend(Out::ReadyAlternate{});
    else
        GameSend(Out::Ready{.textLanguage = PreferredLanguage(PR_NUMBER_LANGUAGE, LangIsTextLanguage),
                            .audioLanguage = PreferredLanguage(PR_NUMBER_LANGUAGE_AUDIO, LangIsAudioLanguage)});
}

void MsCliReset()
{
    EvtTimerRemove(CountAnew, 0);
    EvtTimerRemove(LoadNextMap, 0);
    MsCliContext& mission = *s_mission;
    const uint32_t underWay = mission.transfer & MS_UNDER_WAY;
    static_cast<MsCliState&>(mission) = {};
    mission.transfer = underWay;
    MsnTeamClear(mission.parties);
    MsnScoreClear(mission.scores);
}

MapId MsCliGetMapId()
{
    return s_mission ? s_mission->played.map : MISSION_NONE;
}

MapId MsCliGetLastMapId()
{
    return s_mission->lastPlayed.map;
}

InstanceKind MsCliGetInstanceKind()
{
    return s_mission ? s_mission->played.kind : InstanceKind::NONE;
}

PlayerId MsCliGetPlayerNumber()
{
    return s_mission ? s_mission->player : PlayerId{};
}

int32_t MsCliGetDistrictNumber()
{
    return s_mission->district;
}

uint32_t MsCliGetDistrictRegion()
{
    return s_mission->region;
}

uint32_t MsCliGetMapFlags()
{
    const ConstMission* mission = PlayedMission();
    return mission ? mission->flags : 0;
}

uint32_t MsCliGetMapKindField()
{
    const ConstMission* mission = PlayedMission();
    return mission ? mission->kind : 0;
}

uint32_t MsCliGetMapField1()
{
    const ConstMission* mission = PlayedMission();
    return mission ? mission->worldMap : 0;
}

bool MsCliIsMapType5()
{
    const ConstMission* mission = PlayedMission();
    return mission && mission->campaign == 5;
}

uint32_t MsCliGetRedirectKind(MapId map, bool isEnteredToPlay)
{
    return IdNumber(map) < MISSION_COUNT ? MissionGetRedirectKind(isEnteredToPlay, ConstMissionGet(map).kind)
                                         : REDIRECT_NONE;
}

bool MsCliGetChatRule()
{
    return MsnIsMixedRegion(static_cast<int32_t>(GcGetDistrictRegion()), static_cast<uint32_t>(MsCliGetInstanceKind()),
                            MsCliGetMapKind(), MsCliGetMapFlags());
}

bool MsCliIsSpecialRegion()
{
    return GmRegionIsChina(GcGetAccountRegion());
}

bool MsCliIsGameConnected()
{
    return s_mission->isConnected;
}

bool MsCliGetFlag2()
{
    return s_mission->options & MS_MAY_FILM;
}

bool MsCliGetFlag3()
{
    return s_mission->options & MS_IS_STAFF;
}

bool MsCliGetFlag4()
{
    return s_mission && s_mission->isObserving;
}

bool MsCliGetStateFlag0()
{
    return s_mission->transfer & MS_NO_WAY_BACK;
}

uint32_t MsCliGetServerValue()
{
    return s_mission->serverValue2;
}

void MsCliSetTextLanguage(uint32_t language)
{
    SetLanguage<Out::TextLanguageSet>(language);
}

void MsCliSetAudioLanguage(uint32_t language)
{
    SetLanguage<Out::AudioLanguageSet>(language);
}

const char16_t* MsCliGetCharacterName()
{
    return s_mission->characterName;
}

void MsCliSetCharacterName(const char16_t* name)
{
    StrCopyW(s_mission->characterName, name, GC_CHARACTER_NAME_SIZE);
}

const GcBlock& MsCliGetCharacterKey()
{
    return s_mission->characterKey;
}

void MsCliSetCharacterKey(const GcBlock& key)
{
    s_mission->characterKey = key;
}

const char16_t* MsCliGetAccountName()
{
    return s_mission->accountName;
}

void MsCliSetAccountName(const char16_t* name)
{
    StrCopyW(s_mission->accountName, name, GC_ACCOUNT_NAME_SIZE);
}

void MsCliSendCreateCharacter(const char16_t* name, const std::array<uint8_t, 8>& block)
{
    GameSend(Out::CharacterCreate{.name = name, .block = block});
}
