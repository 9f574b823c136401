// The loaded map: how it comes and goes, its frames, and what changes on it.
#include "Engine/Map/Map.h"

#include "Base/rtl/Log.h"
#include "Base/rtl/Math.h"
#include "Base/rtl/Prop.h"
#include "Download/Client/DnBloat.h"
#include "Engine/Map/MapOverlay.h"
#include "Engine/Map/MapRecord.h"
#include "Graphics/Core/GrDev.h"
#include "Graphics/Core/GrModel.h"
#include "Graphics/Core/GrTex.h"
#include "Graphics/Core/GrTrans.h"
#include "Graphics/Core/PostProc.h"
#include "Platform/Evt/EvtApi.h"
#include "Sound/SndApi.h"

#include <bit>
#include <string_view>

namespace
{
constexpr Vec2 DEFAULT_SIZE = {MAP_DEFAULT_SIZE, MAP_DEFAULT_SIZE};
constexpr std::u16string_view NO_FILE = u"(null)";
constexpr uint32_t SOUND_FADE_MS = 500;
constexpr float LISTENER_DISTANCE = 360;     // before what the camera looks at, however far the camera is

constexpr uint32_t SHOW_VISIBILITY = 1;     // the draw mode

// From which detail on the water mirrors more than the sky.
constexpr uint32_t REFLECT_TERRAIN = 1;
constexpr uint32_t REFLECT_THINGS = 2;
constexpr uint32_t REFLECT_ALL = 3;     // whatever the environment says
constexpr uint32_t REFLECTION_DETAILS = 4;
constexpr uint32_t TERRAIN_DETAILS = 5;

constexpr uint32_t WITH_DEPTH = 1;     // of a render target

constexpr uint32_t PATH_DEBUG_COLOR = 0xFFFF8000;     // orange

// These hold for every map.
struct Prefs
{
    uint32_t drawMode = 0;
    uint32_t reflection = 2;
};
Prefs s_prefs;

const PropModule s_module(PropSlot::MAP, nullptr, [](void*) { MapSetCurrent(nullptr); });

// --- Files ---

// Tools have no events at all.
bool IsReplayed()
{
    return PropGetContext() && EvtIsPlayback();
}

OwnedMap ReadStream(const FileRef& file, uint8_t stream, MsProgress& progress)
{
    const FileContent content(file.path ? file : FileRef(file.id, stream));
    return content ? MapDataRead(file, content.Bytes(), progress) : nullptr;
}

bool BloatFile(FileId file, std::span<const uint8_t> bytes, Array<uint8_t>& out, MsProgress& progress)
{
    out.Clear();
    if (!MapDataBloat(file, bytes, progress, out))
        return false;
    const Owned<HFile> expanded(FileOpen({file, MAP_STREAM_EXPANDED}, FILE_ACCESS_WRITE));
    if (expanded && FileWrite(expanded.get(), out.Data(), out.Count()))
        return true;
    if (!IsReplayed())
        LogPrintW(LOG_FAILURE, u"Map '%s' could not be opened for writing", FileShownName(file).Text());
    return false;
}

// A map as it was shipped is expanded once. That it can't be written down costs the next start the same work, no more.
OwnedMap ExpandAndRead(FileId file, MsProgress& progress)
{
    const FileContent compact(FileRef(file, MAP_STREAM_COMPACT));
    if (!compact)
        return nullptr;
    progress.Restart();
    MsProgress ownProgress([&](float) { progress.Tell(); });
    Array<uint8_t> expanded;
    BloatFile(file, compact.Bytes(), expanded, ownProgress);
    return expanded.IsEmpty() ? nullptr : MapDataRead(file, expanded, progress);
}

OwnedMap OpenFile(const FileRef& file, MsProgress& progress)
{
    if (file.path && file.path == NO_FILE)
        return MapDataCreate(DEFAULT_SIZE, progress);
    OwnedMap map = ReadStream(file, MAP_STREAM_EXPANDED, progress);
    // What stands there may have come after the map, and one could walk through it for good.
    if (!file.path && !(map && PathIsInSync(*map->paths)))
    {
        LogPrintW(LOG_INFO, u"Map file '%s' failed to load.  Attempting to re-bloat.", FileShownName(file).Text());
        if (OwnedMap anew = ExpandAndRead(file.id, progress))
            map = std::move(anew);
    }
    if (!map && !IsReplayed())
        LogPrintW(LOG_FAILURE, u"Map '%s' failed to load", FileShownName(file).Text());
    return map;
}

// --- Views ---

enum ViewFlags : uint32_t
{
    VIEW_AT_CENTRE = 1,     // the eye stands in the middle of the map: for what is far away everywhere
    VIEW_MIRRORED = 2
};
// Turns the camera of the graphics core, and answers it.
MapCamera SetView(uint32_t flags, MapCamera camera, float waterZ)
{
    if (flags & VIEW_AT_CENTRE)
    {
        camera.target -= {camera.eye.x, camera.eye.y, 0};
        camera.eye.x = camera.eye.y = 0;
    }
    if (flags & VIEW_MIRRORED)
    {
        camera.eye.z = 2 * waterZ - camera.eye.z;
        camera.target.z = 2 * waterZ - camera.target.z;
    }
    GrTransLoadIdentity(GR_TRANS_VIEW);
    GrTransLookAt(GR_TRANS_VIEW, camera.eye, camera.target, camera.up);
    return camera;
}

void HideBehindOccluders(Map& map, const Vec3& eye)
{
    constexpr size_t MOST = 256;     // everything is compared with each: more would take longer than what they hide
    const std::span<const GrOccluder> near = OccludersCollect(*map.occluders, eye);
    GrTransSetOccluders(near.first(std::min(near.size(), MOST)));
}

void BindFrom(std::span<const HGrModel> models, size_t first = 0)
{
    if (first < models.size())
        GrModelBindCurrentViewMany(models.subspan(first));
}

// Sky and water have lights of their own.
void LightLikeSky(const Map& map, std::span<const HGrModel> models)
{
    if (!models.empty())
        GrModelSetLightZone(models, EnvGetLightZone(*map.environment, EnvLightZone::SKY));
}

void PlaceListener(const Map& map, const Vec3& eye, const Vec3& target, const Vec3& direction, float distance)
{
    const bool isFar = !map.hearsAtCamera && distance > LISTENER_DISTANCE;
    SndSetListener(isFar ? target - direction * LISTENER_DISTANCE : eye, direction);
    SndUpdate();
}

bool GivesHalfLight(const Map& map)
{
    return map.params.flags & MAP_NEW_LOOK;
}

TrnLight LightOf(const Map& map)
{
    const EnvLightValues values = EnvGetLightValues(*map.environment);
    return {.sun = values.sun,
            .ambient = values.ambient,
            .sunIntensity = values.sunIntensity,
            .ambientIntensity = values.ambientIntensity,
            .sunDirection = EnvGetSunDirection(*map.environment),
            .countsTwice = GivesHalfLight(map)};
}

bool IsSoundBlocked(const Vec3& from, const Vec3& to, float* fraction)
{
    constexpr uint32_t ANYTHING = uint32_t{ST_BLOCKS_A} | ST_BLOCKS_B | MAP_SIGHT_TERRAIN;
    const MapSight sight = MapQueryLineOfSight(from, to, ANYTHING);
    if (fraction)
        *fraction = sight.fraction;
    return sight.isBlocked;
}

// --- The picture of where one can walk ---

constexpr uint32_t RED_SHIFT = 11;     // of RGB 565
constexpr uint32_t SHADES = 15;

uint32_t ShadeOf(const PathWalkGrid& grid, uint32_t column, uint32_t row)
{
    column = std::min(column, grid.columns - 1);
    row = std::min(row, grid.rows - 1);
    return grid.cells[size_t(row) * grid.columns + column] ? 256 : 0;
}

// A square with sides of a power of two, blended from the cells.
std::vector<uint16_t> DrawWalkGrid(const PathWalkGrid& grid, uint32_t side)
{
    std::vector<uint16_t> pixels(size_t(side) * side);
    for (uint32_t y = 0; y < side; ++y)
        for (uint32_t x = 0; x < side; ++x)
        {
            const uint32_t u = x * 256 * grid.columns / side, v = y * 256 * grid.rows / side;
            const uint32_t column = u / 256, row = v / 256, right = u % 256, down = v % 256;
            const uint32_t upper = ShadeOf(grid, column, row) * (256 - right) + ShadeOf(grid, column + 1, row) * right;
            const uint32_t lower =
                ShadeOf(grid, column, row + 1) * (256 - right) + ShadeOf(grid, column + 1, row + 1) * right;
            const uint32_t shade = (upper * (256 - down) + lower * down) >> 16;     // 0 to 256
            pixels[size_t(y) * side + x] = static_cast<uint16_t>((shade * SHADES + 128) / 256 << RED_SHIFT);
        }
    return pixels;
}

Owned<HGrTexture> MakeWalkTexture(const Map& map)
{
    const PathWalkGrid grid = PathGetWalkGrid(*map.paths, map.params.rect);
    if (grid.cells.empty())
        return {};
    const uint32_t side = std::bit_ceil(std::max({grid.columns, grid.rows, 4u}));
    std::vector<uint16_t> pixels = DrawWalkGrid(grid, side);
    auto* level = reinterpret_cast<uint8_t*>(pixels.data());
    return Owned<HGrTexture>(GrTextureCreate({&level, nullptr, IMG_RGB_565, {side, side}, 1, nullptr}));
}

void ShowPaths(Map& map, bool show)
{
    if (show)
    {
        const Owned<HGrTexture> texture = MakeWalkTexture(map);
        if (!texture)
            return;
        TrnTexSetWholeTexture(*map.terrain, texture.get());
    }
    TrnTexSetMode(*map.terrain, show ? TrnLook::WHOLE : TrnLook::NORMAL);
    map.showsPaths = show;
}

// Does something to the loaded map, if there is one.
template <typename Change>
void WithMap(Change&& change)
{
    if (Map* map = MapGetCurrent())
        change(*map);
}

// The same for a prop by its id.
template <typename Change>
void WithProp(uint32_t id, Change&& change)
{
    WithMap(
        [&](Map& map)
        {
            if (const std::optional<uint32_t> prop = PropsFindById(*map.props, id))
                change(map, *prop);
        });
}
}

// --- Loading ---

Map* MapGetCurrent()
{
    return PropGet<Map>(PropSlot::MAP);
}

void MapSetCurrent(OwnedMap map)
{
    OwnedMap before(MapGetCurrent());
    PropSetSlot(PropSlot::MAP, nullptr);
    MapOverlaysMapChanged();
    SndSetSightProc(nullptr);
    before.reset();
    MapParamsUnload();
    EnvApplyNone();

    MapVisRelease();
    if (!map)
        return;
    MapParamsApplyVersion(map->params);
    EnvApply(*map->environment);
    SndSetSightProc(IsSoundBlocked);
    PropSetSlot(PropSlot::MAP, map.release());
}

bool MapLoad(const FileRef& file, MsProgressProc notify)
{
    MsProgress progress(std::move(notify));
    OwnedMap map = OpenFile(file, progress);
    // A recording may have been made with content that is gone. It goes on all the same.
    if (!map && IsReplayed())
    {
        progress.Restart();
        map = MapDataCreate(DEFAULT_SIZE, progress);
    }
    if (!map)
        return false;
    MapSetCurrent(std::move(map));
    return true;
}

void MapUnload()
{
    SndStopAll(SOUND_FADE_MS);
    MapSetCurrent(nullptr);
}

bool MapIsLoaded()
{
    return MapGetCurrent() != nullptr;
}

MapId MapGetId()
{
    const Map* map = MapGetCurrent();
    return map ? map->id : MapId{};
}

void MapSetId(MapId id)
{
    WithMap(
        [&](Map& map)
        {
            map.id = id;
            PathSetMapId(*map.paths, id);
        });
}

bool MapBloatForDownload(FileId file, std::span<const uint8_t> bytes, Array<uint8_t>& out, MsProgressProc notify)
{
    MsProgress progress(std::move(notify));
    return BloatFile(file, bytes, out, progress);
}

bool MapBloatTerrainTexture(std::span<const uint8_t> bytes, Array<uint8_t>& out)
{
    ByteWriter writer(out);
    return TrnTexBloat(bytes, writer);
}

namespace
{
bool ExpandMap(FileId file, std::span<const uint8_t> bytes, Array<uint8_t>&, DnExpandState*)
{
    Array<uint8_t> expanded;     // it stands in a stream of its own
    return MapBloatForDownload(file, bytes, expanded, nullptr);
}
bool ExpandTerrainTexture(FileId, std::span<const uint8_t> bytes, Array<uint8_t>& out, DnExpandState*)
{
    return MapBloatTerrainTexture(bytes, out);
}
const DnExpander s_map(DN_CHUNKED_MAP, ExpandMap), s_terrainTexture(FourCc("ATTX"), ExpandTerrainTexture);
}

// --- Each frame ---

Vec3 MapUpdate(const Vec3& eye, const Vec3& target, float seconds, const Vec3& up)
{
    const Vec3 way = target - eye;
    const float distance = MathFastSqrt(std::max(Vec3LengthSquared(way), 1e-12f));
    const Vec3 direction = way / distance;
    Map* const current = MapGetCurrent();
    if (!current)
        return direction;
    Map& map = *current;

    ++map.frame;
    SoundUpdate(*map.sounds, target);
    EnvUpdate(*map.environment, *map.water, seconds, target, direction);
    ShrUpdate(*map.shore, eye, seconds, MapWaterGetLevel(*map.water));

    if (!map.hasUpdated)
        MapVisReset();
    GrTransPush(GR_TRANS_VIEW);
    SetView(0, {eye, target, up}, 0);
    const MapVisUpdated seen = MapVisUpdate(eye, -EnvGetWaterLevel(*map.environment));
    GrTransPop(GR_TRANS_VIEW);
    map.showsWater = seen.showsWater;
    if (!std::exchange(map.hasResetDevice, true))
        GrDeviceReset(nullptr);

    const TrnLight light = LightOf(map);
    TrnTexSetLight(light);
    ShrSetLight(*map.shore, light);

    // What can be seen was just found anew, which is work enough for one frame.
    TrnUpdateFrame(*map.terrain, eye, target, !(map.hasUpdated && seen.isNew));
    PropsUpdate(*map.props, eye, target, EnvGetFogEnd(*map.environment));
    ZnUpdate(*map.zones, eye, target);
    PlaceListener(map, eye, target, direction, distance);

    const MapCamera camera = {eye, target, up};
    if (camera != map.camera)
    {
        MapOverlaysViewChanged();
        map.camera = camera;
    }
    map.hasUpdated = true;
    if (s_prefs.drawMode == SHOW_VISIBILITY)
        MapVisDebugUpdate();
    return direction;
}

void MapRender(std::span<const HGrModel> models, float seconds)
{
    Map* const current = MapGetCurrent();
    if (!current || !current->showsWater || !EnvGetWaterState(*current->environment))
        return;
    Map& map = *current;
    const uint32_t wanted = EnvGetWaterFlags(*map.environment);
    const uint32_t detail = s_prefs.reflection;
    const bool showsAll = detail >= REFLECT_ALL;
    const float waterZ = MapWaterGetLevel(*map.water);

    GrTransPush(GR_TRANS_VIEW);
    const MapCamera camera = SetView(VIEW_MIRRORED, {map.camera.eye, map.camera.target}, waterZ);
    ModelViewChanged(camera.eye, GrTransScreenRay(0, 0));

    std::vector<HGrModel>& scene = map.models;
    scene.clear();
    if (detail >= REFLECT_THINGS && (wanted & ENV_WATER_AGENTS || showsAll))
        scene.insert(scene.end(), models.begin(), models.end());
    if (detail >= REFLECT_THINGS && (wanted & ENV_WATER_PROPS || showsAll))
    {
        PropsRender(*map.props, MAP_VIEW_WATER, seconds, map.frame, scene, nullptr);
        ZnRender(*map.zones, MAP_VIEW_WATER, seconds, EnvGetWindStrength(*map.environment), map.frame, scene);
    }
    if ((detail >= REFLECT_TERRAIN && wanted & ENV_WATER_TERRAIN) || showsAll)
        TrnRender(*map.terrain, MAP_VIEW_WATER, scene);
    HideBehindOccluders(map, camera.eye);
    BindFrom(scene);

    const size_t sky = scene.size();
    SetView(VIEW_MIRRORED | VIEW_AT_CENTRE, {map.camera.eye, map.camera.target}, waterZ);
    EnvRender(*map.environment, camera.eye, scene);
    BindFrom(scene, sky);
    MapWaterRenderReflection(*map.water, scene);
    GrTransPop(GR_TRANS_VIEW);
}

MapBackground MapRenderLayers(std::vector<HGrModel>& models, std::vector<HGrModel>* mirrors, float seconds)
{
    Map* const current = MapGetCurrent();
    if (!current)
        return {};
    Map& map = *current;
    const Vec3& eye = map.camera.eye;
    const size_t first = models.size();
    PropsRender(*map.props, MAP_VIEW_EYE, seconds, map.frame, models, mirrors);
    ZnRender(*map.zones, MAP_VIEW_EYE, seconds, EnvGetWindStrength(*map.environment), map.frame, models);
    if (map.showsOverlays)
        MapOverlaysDraw(seconds, models);
    TrnRender(*map.terrain, MAP_VIEW_EYE, models);
    if (map.showsWater)
        ShrRender(*map.shore, models);
    if (s_prefs.drawMode == SHOW_VISIBILITY)
        MapVisDebugCollect(models);
    PathDebugCollect(*map.paths, models);
    HideBehindOccluders(map, eye);
    BindFrom(models, first);
    if (mirrors)
        BindFrom(*mirrors);

    const size_t sky = models.size();
    GrTransPush(GR_TRANS_VIEW);
    SetView(VIEW_AT_CENTRE, map.camera, 0);
    EnvRender(*map.environment, eye, models);
    if (map.showsWater)
        MapWaterAddToRenderList(*map.water, eye, models);
    BindFrom(models, sky);
    LightLikeSky(map, std::span(models).subspan(sky));
    GrTransPop(GR_TRANS_VIEW);
    if (s_prefs.drawMode == SHOW_VISIBILITY)
        MapVisDebugOverlay(models);
    // Beyond the border nothing is drawn at some heights, and the last picture would stay there.
    return {.clears = true, .argb = EnvGetFogColor(*map.environment)};
}

void MapDrawLoadingFrame(const Vec3& eye, const Vec3& target, const Vec3& up, HGrTexture texture)
{
    Map* const current = MapGetCurrent();
    if (!current)
        return;
    Map& map = *current;
    const MapCamera camera = map.camera;
    map.hasUpdated = false;
    const Vec3 direction = MapUpdate(eye, target, 0, up);

    GrTransPush(GR_TRANS_VIEW);
    SetView(0, map.camera, 0);
    ModelSuspendImpostors(true);
    ModelSetLoadingDraw(true);
    MapRender({}, 0);
    ModelViewChanged(eye, direction);
    const bool showsOverlays = std::exchange(map.showsOverlays, false);
    std::vector<HGrModel> models;
    const MapBackground background = MapRenderLayers(models, nullptr, 0);
    map.showsOverlays = showsOverlays;
    ModelSetLoadingDraw(false);
    ModelSuspendImpostors(false);

    if (texture)
    {
        GrDeviceSetRenderTarget(nullptr, texture, WITH_DEPTH);
        GrDeviceClear(nullptr, DDI_CLEAR_TARGET | DDI_CLEAR_DEPTH, background.argb);
        GrDeviceRenderModels(nullptr, models);
        GrDeviceFlush(nullptr);
        GrDeviceSetRenderTarget(nullptr, nullptr, WITH_DEPTH);
    }
    else
        PostProcRender(models, nullptr, background.clears, background.argb);
    GrTransPop(GR_TRANS_VIEW);

    // Back to where the camera was, as if nothing had been.
    map.hasUpdated = false;
    MapUpdate(camera.eye, camera.target, 0, camera.up);
}

// --- How it is shown ---

uint32_t MapGetPref(MapPref pref)
{
    switch (pref)
    {
    case MapPref::DRAW_MODE:
        return s_prefs.drawMode;
    case MapPref::REFLECTION:
        return s_prefs.reflection;
    case MapPref::TERRAIN_DETAIL:
        return TrnPrefGet(TrnPref::DETAIL);
    }
    return 0;
}

void MapSetPref(MapPref pref, uint32_t value)
{
    switch (pref)
    {
    case MapPref::DRAW_MODE:
        s_prefs.drawMode = value;
        break;
    case MapPref::REFLECTION:
        if (!ED_CHECK(value < REFLECTION_DETAILS))
            return;
        s_prefs.reflection = value;
        TrnPrefSet(TrnPref::REFLECTION, value);
        break;
    case MapPref::TERRAIN_DETAIL:
        if (ED_CHECK(value < TERRAIN_DETAILS))
            TrnPrefSet(TrnPref::DETAIL, value);
        break;
    }
}

void MapApplyTerrainPrefs()
{
    WithMap([](Map& map) { TrnPrefsApply(*map.terrain); });
}

void MapBeginCinematic()
{
    WithMap(
        [](Map& map)
        {
            map.hearsAtCamera = true;
            TrnSetBudgetMode(*map.terrain, TrnBudget::CINEMATIC);
            PropsSetFadeEnabled(*map.props, false);
            ZnEnableUpdates(*map.zones, false);
            SoundEnable(*map.sounds, false, true);
        });
}

void MapEndCinematic()
{
    WithMap(
        [](Map& map)
        {
            map.hearsAtCamera = false;
            TrnSetBudgetMode(*map.terrain, TrnBudget::PLAY);
            TrnEnableUpdates(*map.terrain, true);
            PropsSetFadeEnabled(*map.props, true);
            ZnEnableUpdates(*map.zones, true);
            SoundEnable(*map.sounds, true, true);
        });
}

void MapSetTerrainRange(uint32_t mode)
{
    WithMap([&](Map& map) { TrnSetBudgetMode(*map.terrain, static_cast<TrnBudget>(mode)); });
}

void MapSetTerrainOption(bool enable)
{
    WithMap([&](Map& map) { TrnEnableUpdates(*map.terrain, enable); });
}

void MapTogglePathOverlay()
{
    WithMap([](Map& map) { ShowPaths(map, !map.showsPaths); });
}

void MapTogglePathDebug()
{
    WithMap([](Map& map) { PathDebugToggle(*map.paths, PATH_DEBUG_COLOR, MapGetAltitude); });
}

void MapToggleTerrainDebug()
{
    WithMap([](Map& map) { TrnToggleDebug(*map.terrain); });
}

void MapToggleVisibilityDebug()
{
    MapVisToggleData();
}

void MapToggleOccluderDebug()
{
    LogPrint(LOG_DETAIL, "Occlusion plane rendering is only enabled for Dev. build versions.");
}

void MapCyclePropDisplay()
{
    WithMap([](Map& map) { PropsCycleDisplayMode(*map.props); });
}

// --- Air and water ---

void MapEnvFade(uint32_t fromTag, uint32_t toTag, float seconds)
{
    WithMap([&](Map& map) { EnvFade(*map.environment, fromTag, toTag, seconds); });
}

void MapEnvOverride(const EnvFireworksLook& look)
{
    WithMap([&](Map& map) { EnvFireworksStart(*map.environment, look, GivesHalfLight(map)); });
}

void MapEnvRestore()
{
    WithMap([](Map& map) { EnvFireworksStop(*map.environment); });
}

EnvLightValues MapGetLightValues()
{
    const Map* map = MapGetCurrent();
    return map ? EnvGetLightValues(*map->environment) : EnvLightValues();
}

HGrLightZone MapGetLightZone(EnvLightZone zone)
{
    const Map* map = MapGetCurrent();
    return map ? EnvGetLightZone(*map->environment, zone) : nullptr;
}

uint32_t MapGetWaterKind()
{
    const Map* map = MapGetCurrent();
    return map ? EnvGetWaterKind(*map->environment) : 0;
}

float MapGetWaterLevel()
{
    const Map* map = MapGetCurrent();
    return map ? MapWaterGetLevel(*map->water) : 0;
}

// --- Props ---

void MapSetPropPathEnabled(uint32_t id, uint32_t part, bool enable)
{
    WithProp(id,
             [&](Map& map, uint32_t prop)
             {
                 if (const uint32_t plane = PathFindPropMap(*map.paths, {prop, part}))
                     PathEnableMap(*map.paths, plane, enable);
             });
}

void MapSetPropSightState(uint32_t id, uint32_t state)
{
    WithMap([&](Map& map) { StSetBlockerState(*map.sight, id, state); });
}

void MapPropAnimate(uint32_t id, uint32_t sequence, uint32_t flags)
{
    WithProp(id, [&](Map& map, uint32_t prop) { PropsPlaySequence(*map.props, prop, sequence, flags); });
}

void MapPropSetTint(uint32_t id, const ColorAdjust& adjust)
{
    WithProp(id, [&](Map& map, uint32_t prop) { PropsSetColorAdjust(*map.props, prop, adjust); });
}

void MapPropClearTint(uint32_t id, uint32_t slot)
{
    WithProp(id, [&](Map& map, uint32_t prop) { PropsRestoreTexture(*map.props, prop, slot); });
}

void MapPropSetPaint(uint32_t id, uint32_t context, void (*paint)(HGrTexture, uint32_t, bool))
{
    WithProp(id, [&](Map& map, uint32_t prop) { PropsSetTextureCallback(*map.props, prop, context, paint); });
}

const char16_t* MapGetPropModelName(uint32_t prop)
{
    const Map* map = MapGetCurrent();
    return map ? PropsGetModelName(*map->props, prop) : nullptr;
}

// --- Cube textures ---

HGrTextureCube MapGetNearestCubeTexture(const Vec3& point)
{
    const Map* map = MapGetCurrent();
    return ED_CHECK(map) ? CubeMapFindNearest(*map->cubeMaps, point) : nullptr;
}

Owned<HGrTextureCube> MapGetCubeTexture(uint32_t kind)
{
    const Map* map = MapGetCurrent();
    return map ? CubeMapGetKind(*map->cubeMaps, kind) : Owned<HGrTextureCube>();
}

// --- Places and the camera that the game asks for ---

const MapPoint* MapGetMissionPoint(uint32_t list, uint32_t index)
{
    const Map* map = MapGetCurrent();
    if (!map || !ED_CHECK(list < MAP_POINT_LISTS) || index >= map->mission.points[list].size())
        return nullptr;
    return &map->mission.points[list][index];
}

uint32_t MapGetMissionPointCount(uint32_t list)
{
    const Map* map = MapGetCurrent();
    return map && ED_CHECK(list < MAP_POINT_LISTS) ? static_cast<uint32_t>(map->mission.points[list].size()) : 0;
}

MapMissionCamera MapGetMissionCamera()
{
    const Map* map = MapGetCurrent();
    return map ? MapMissionCamera{map->mission.eye, map->mission.target} : MapMissionCamera();
}
