#include "Ui/Screens/UiWorld.h"

#include "AgentView/AvApi.h"
#include "Base/rtl/Log.h"
#include "Client/Character/ChCli.h"
#include "Client/Guild/GuCli.h"
#include "Engine/Map/Map.h"
#include "Graphics/Core/GrDev.h"
#include "Net/Client/GcApi.h"
#include "Sound/SndApi.h"
#include "Ui/Game/Shared/Camera/GmCam.h"
#include "Ui/Screens/Character/UiChSummary.h"

#include <algorithm>
#include <bit>

namespace
{
// Makes what is seen from the place, so that the first picture is whole.
void WarmUp(const GmCamView& view)
{
    const Vec3 direction = MapUpdate(view.eye, view.target, 0);
    ModelSetLoadingDraw(true);
    MapRender({}, 0);
    ModelViewChanged(view.eye, direction);
    std::vector<HGrModel> models;
    MapRenderLayers(models, nullptr, 0);
    ModelSetLoadingDraw(false);
    GrDeviceFlush(nullptr);
}

bool IsInOwnHall()
{
    const GuildId guild = GuCliGetOwnGuildId(), host = GuCliGetHostGuildId();
    return MsCliGetMapKind() == MISSION_GUILD_HALL && host != GuildId{} &&
           GuCliGuildGetStatus(guild) >= GUILD_HAS_HALL && !GuCliGuildGetFlag2(host);
}

CharSummary Describe(const CompositeItems& look, MapId map, uint32_t missionWord)
{
    CharSummary now = {};
    now.character = look.appearance;
    now.map = static_cast<uint16_t>(map);
    now.missionWord = missionWord;
    now.chapter = static_cast<uint8_t>(CharCliGetChapter());
    now.isPvp = CharCliPlayerIsForMatches();
    now.showsAll = CharCliIsVisibilityFlagSet(CharCliVisibilityBit(CharCliPiece::HEADGEAR, true));
    now.itemCount = std::min(look.count, SUMMARY_ITEMS);
    for (uint32_t i = 0; i < now.itemCount; ++i)
        now.items[i] = {static_cast<uint16_t>(look.compositeIds[i]), static_cast<uint16_t>(look.colors[i]),
                        static_cast<uint8_t>(look.dyeSets[i])};
    if (const AgentId agent = CharCliPlayerGetAgent(); AvAgentIsValid(agent))
    {
        now.secondProfession = static_cast<uint8_t>(CharCliAgentGetSecondary(agent));
        now.level = static_cast<uint8_t>(AvCharGetLevel(agent));
    }
    return now;
}
}

bool UiWorldOpen(FileId file)
{
    UiWorldClose();
    if (!MapLoad(file))
        return false;
    AgSetMapBounds(MapGetRect());
    AvStartup();
    return true;
}

bool UiWorldOpen(const MsCliMapJoin& join)
{
    constexpr uint32_t FADE_MS = 500;
    constexpr int32_t MUSIC_FIELD = 0, MUSIC_TOWN = 1;     // fights change the first one
    SndStopAll(FADE_MS);
    const FileId file = join.mapFile != FILE_ID_NONE ? join.mapFile : ConstMissionGet(join.map).file;
    if (file == FILE_ID_NONE)
        LogPrint(LOG_FAILURE, "Map %u has no file", IdNumber(join.map));
    if (file == FILE_ID_NONE || !UiWorldOpen(file))
        return false;
    MapSetId(join.map);
    SndMusicSetContext(static_cast<int32_t>(IdNumber(join.map)));
    SndMusicSetState(MsCliGetInstanceKind() == InstanceKind::TOWN ? MUSIC_TOWN : MUSIC_FIELD, 0);
    WarmUp(GmCamLoadView({join.place.x, join.place.y}, join.angle));
    return true;
}

void UiWorldClose()
{
    CompositePlayerSetCurrent(nullptr);
    if (!MapIsLoaded())
        return;
    AvShutdown();
    MapUnload();
}

void UiWorldStoreCharacter(CharSummary& stored, MapId map, uint32_t missionWord)
{
    const std::optional<CompositeItems> look = CompositePlayerGetItems(nullptr);
    if (!look)
        return;
    bool isPlaceKept = true, isInHall = false;
    if (map == MISSION_NONE)
    {
        map = MsCliGetMapId();
        missionWord = MsCliGetServerValue();
        if (map == MISSION_NONE)
            return;
        isPlaceKept = MsCliGetInstanceKind() != InstanceKind::FIELD && MsCliGetMapKind() != MISSION_ARENA;
        isInHall = IsInOwnHall();
    }
    CharSummary now = Describe(*look, map, missionWord);
    if (isInHall)
        std::ranges::copy(std::bit_cast<std::array<uint32_t, 4>>(GuCliGetOwnGuid()), now.guildKey);
    if (!now.chapter)
        now.chapter = stored.chapter;     // the server hasn't told it
    if (!UiChSummaryUpdate(stored, now, isPlaceKept))
        return;
    Array<uint8_t> record;
    CharSummaryWrite(stored, record);
    GcRequestStoreCharacterData(MsCliGetCharacterName(), MsCliGetCharacterKey(), {record.Data(), record.Count()});
}
