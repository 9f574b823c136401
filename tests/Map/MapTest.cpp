#include "Engine/Map/Map.h"
#include "../../tools/Support/EnvWriter.h"
#include "../../tools/Support/MapWriter.h"
#include "../../tools/Support/PathWriter.h"
#include "Core/TestModel.h"
#include "Engine/Map/MapOverlay.h"
#include "Engine/Terrain/TrnInt.h"
#include "Graphics/Core/GrBuild.h"
#include "Graphics/Core/GrTex.h"
#include "Platform/Exe/ExeThread.h"
#include "SightBoxes.h"
#include "Sound/DeviceRecorder.h"
#include "Sound/SndInt.h"
#include "Sound/SoundFile.h"
#include "Sound/SoundSystem.h"
#include "Support/TestRoot.h"
#include "Terrain/TerrainFixture.h"

#include <gtest/gtest.h>

#include <cmath>

namespace
{
constexpr FileId FIRST{410000}, SECOND{410001};

MapBytes CompactMap(const Rect& rect, const Vec3& missionEye)
{
    MapStoredParams params;
    params.rect = rect;
    return MapFileMaker(MsMode::STRIPPED)
        .Put(MapKindId::PARAMETERS, MapJoin(params))
        .Put(MapKindId::MISSION, MapJoin(MapStoredMission{.eye = missionEye}))
        .Save();
}

// Maps as the client has them: in the archive.
class MapArchive : public testing::Test
{
protected:
    MapArchive()
    {
        m_archive = FileOpenArchive(u"C:\\Ky.dat", FILE_ACCESS_READ | FILE_ACCESS_WRITE);
        FileSetDefaultArchive(m_archive);
    }
    ~MapArchive() override
    {
        MapSetCurrent(nullptr);
        HandleClose(m_archive);
        ExeShutdown();
    }

    static void Write(FileId file, uint8_t stream, const MapBytes& bytes)
    {
        const Owned<HFile> entry(FileOpenArchiveEntry(nullptr, file, stream, FILE_ACCESS_WRITE));
        EXPECT_TRUE(FileWrite(entry.get(), bytes.data(), bytes.size()));
    }

    const TestRoot m_root;
    TestDevice m_device;
    HArchive m_archive;
};
}

TEST_F(MapArchive, ExpandsAMapOnce)
{
    Write(FIRST, MAP_STREAM_COMPACT, CompactMap({0, 0, 3072, 6144}, {1, 2, 3}));
    Write(FIRST, MAP_STREAM_EXPANDED, {1, 2, 3});     // stale
    std::vector<float> told;
    ASSERT_TRUE(MapLoad(FIRST, [&](float done) { told.push_back(done); }));
    EXPECT_TRUE(std::ranges::is_sorted(told));
    EXPECT_GT(told.size(), 2 * 19u) << "the loading screen lives on while the map is expanded";
    EXPECT_NEAR(told.back(), 1, 1e-4);
    EXPECT_EQ(MapGetRect(), (Rect{0, 0, 3072, 6144}));
    EXPECT_EQ(MapGetMissionCamera().eye, (Vec3{1, 2, 3}));

    // The next time the compact one isn't needed.
    Write(FIRST, MAP_STREAM_COMPACT, {1, 2, 3});
    MapUnload();
    EXPECT_FALSE(MapIsLoaded());
    ASSERT_TRUE(MapLoad(FIRST));
    EXPECT_EQ(MapGetRect(), (Rect{0, 0, 3072, 6144}));
}

// It was expanded before all that stands on it was there.
TEST_F(MapArchive, AMapWhosePathsArentThoseOfTheServersIsExpandedAnew)
{
    const Rect rect = BlockRect(2, 2);
    const Terrain ground(rect, 0);
    MapStoredParams params;
    params.rect = rect;
    const Vec2 seed = {(rect.x0 + rect.x1) / 2, (rect.y0 + rect.y1) / 2};
    const auto compact = [&](uint32_t checksum)
    {
        return MapFileMaker(MsMode::STRIPPED)
            .Put(MapKindId::PARAMETERS, MapJoin(params))
            .Put(MapKindId::PROPS, MapJoin(PropsHeader(), uint8_t{PROPS_CHUNK_PROPS}, uint16_t{0},
                                           uint8_t{PROPS_CHUNK_IDS}, uint16_t{0}, MS_CHUNK_END))
            .Put(MapKindId::TERRAIN, CompactOf(ground))
            .Put(MapKindId::PATH, WriteCompactPaths({&seed, 1}, checksum))
            .Save();
    };
    Array<uint8_t> expanded;
    ASSERT_TRUE(MapBloatForDownload(FIRST, compact(0), expanded, nullptr));
    const Owned<HRiff> file(RiffOpen(0, expanded));
    const uint32_t checksum =
        PathComputeChecksum(RiffGetChunk(file.get(), MapDataChunk(MapKindId::PATH, MsMode::BLOATED)));
    Write(FIRST, MAP_STREAM_COMPACT, compact(checksum));
    ASSERT_TRUE(MapLoad(FIRST));
    EXPECT_TRUE(MapIsPathDataInSync());
}

TEST_F(MapArchive, NamesOfFilesEndWithTheirMap)
{
    MapStoredParams params;
    params.rect = Rect{0, 0, 3072, 3072};
    Write(FIRST, MAP_STREAM_COMPACT,
          MapFileMaker(MsMode::STRIPPED)
              .Put(MapKindId::PARAMETERS, MapJoin(params))
              .PutNames(MapKindId::WATER, {u"C:\\wave.dds"})
              .Save());
    const auto lists = [] { return MsNameIntern(u"C:\\wave.dds").use_count() - 1; };
    ASSERT_TRUE(MapLoad(FIRST));
    EXPECT_GT(lists(), 0);
    MapUnload();
    EXPECT_EQ(lists(), 0);
}

// The player would stand on an empty plain, and nobody would fetch the file again.
TEST_F(MapArchive, AMapThatDoesNotLoadLeavesTheOneBefore)
{
    ASSERT_TRUE(MapLoad(u"(null)"));
    MapSetId(MapId{7});
    Write(SECOND, MAP_STREAM_COMPACT, {1, 2, 3});
    EXPECT_FALSE(MapLoad(SECOND));
    EXPECT_FALSE(MapLoad(FileId{410002}));
    EXPECT_EQ(MapGetId(), MapId{7});
}

TEST_F(MapArchive, EachMapLooksAsIfItWereAlone)
{
    auto fog = [&, range = std::pair(0.0f, 0.0f)]() mutable
    {
        MapUpdate({0, 0, -100}, {0, 100, -100}, 0.1f);
        GrDeviceEndFrame(m_device.device);
        for (const auto& packet : m_device.layer.Take(DdiOp::FOG))     // told when it changes
            range = {packet.As<DdiFog>()->start, packet.As<DdiFog>()->end};
        return range;
    };
    ASSERT_TRUE(MapLoad(u"(null)"));
    const auto first = fog();
    EXPECT_EQ(first, std::pair(5000.0f, 15000.0f));
    EXPECT_TRUE(ModelGetLightingMode());
    ASSERT_TRUE(MapLoad(u"(null)"));
    EXPECT_EQ(fog(), first);
    EXPECT_TRUE(ModelGetLightingMode());
    MapUnload();
    EXPECT_FALSE(ModelGetLightingMode());
}

// Selection rings and shadows belong to agents, which may outlive the map.
TEST_F(MapArchive, OverlaysOutliveTheMap)
{
    const Owned<HGrTexture> white(GrBuildColorTexture(0xFFFFFFFF));
    const MapOverlayLayer layers[] = {{white.get(), MAP_OVERLAY_PULSES | MAP_OVERLAY_TINTED},
                                      {white.get(), MAP_OVERLAY_PULSES}};
    ASSERT_TRUE(MapLoad(u"(null)"));
    const Owned<HMapOverlay> ring(MapOverlayCreate(0.5f, layers));
    MapOverlayUpdate(ring.get(), {10, 20}, {1, 0});
    std::vector<HGrModel> models;
    MapOverlaysDraw(0.1f, models);
    MapUnload();
    MapOverlayUpdate(ring.get(), {20, 20}, {1, 0});
    MapOverlaysDraw(0.1f, models);
    EXPECT_TRUE(models.empty());

    CheckRecorder checks;
    const MapOverlayChange other = {0, MapOverlayParam::PULSE_FREQUENCY, 3};
    MapOverlaySetLayerParams(ring.get(), std::span(&other, 1));
    EXPECT_EQ(checks.Take(), 1u) << "layers pulse alike";
}

// The loading screen shows the map while the game's own camera stays where it is.
TEST_F(MapArchive, ALoadingFrameLeavesTheCamera)
{
    ASSERT_TRUE(MapLoad(u"(null)"));
    const MapCamera camera = {{100, 200, -300}, {100, 300, -300}};
    MapUpdate(camera.eye, camera.target, 0.1f);
    const Owned<HGrTexture> picture(GrTextureCreateRenderTarget({256, 256}, false));
    for (const HGrTexture target : {picture.get(), HGrTexture()})
    {
        m_device.layer.Take();
        MapDrawLoadingFrame({0, 0, -500}, {0, 900, -400}, {0, 0, -1}, target);
        GrDeviceEndFrame(m_device.device);
        EXPECT_FALSE(m_device.layer.Take(DdiOp::DRAW_GEOSET).empty()) << "the sky is there";
        EXPECT_EQ(MapGetCurrent()->camera, camera);
    }
}

// What the water mirrors is drawn once more each frame: the sky always, all else by the level and as the map wants it.
TEST_F(MapArchive, WaterMirrorsMoreFromLevelToLevel)
{
    m_device.layer.Callbacks()->deviceSetSetting(
        GrDeviceGetDefaultId(), static_cast<uint32_t>(GrBank::WINDOWED), GR_SET_CAPS,
        DDI_CAP_TARGETS | DDI_CAP_PIXEL_SHADERS | DDI_CAP_PIXEL_SHADERS_2 | DDI_CAP_VERTEX_SHADERS, false);
    LookAlongZ(50000);
    const Owned<HGrGeoset> geoset = MakeTriangle();
    const Owned<HGrMaterial> material = MakeMaterial({.sortOrder = 2});
    const Owned<HGrModel> person = MakeModel(geoset, material);
    PlaceModel(person, {0, 0, -250});
    const HGrModel people[] = {person.get()};
    MapStoredParams params;
    params.rect = BlockRect(2, 2);
    const Terrain ground(BlockRect(2, 2), 0);
    const auto load = [&](uint32_t wanted)
    {
        EnvWriter air;
        EnvStoredWater water{.flags = wanted, .level = 200, .colors = {0xB0305048, 0x60FFFFFF}};
        std::ranges::fill(water.values, 1.0f);
        air.Add(water);
        MapBytes bytes;
        ByteWriter out(bytes);
        air.Write(out);
        Write(FIRST, MAP_STREAM_EXPANDED, {1});     // stale
        Write(FIRST, MAP_STREAM_COMPACT,
              MapFileMaker(MsMode::STRIPPED)
                  .Put(MapKindId::PARAMETERS, MapJoin(params))
                  .Put(MapKindId::TERRAIN, CompactOf(ground))
                  .Put(MapKindId::ENVIRONMENT, bytes)
                  .Save());
        EXPECT_TRUE(MapLoad(FIRST));
    };
    const auto countMirrored = [&](uint32_t level)
    {
        MapSetPref(MapPref::REFLECTION, level);
        MapUpdate({0, -500, -300}, {0, 0, -250}, 0.1f);
        GrDeviceEndFrame(m_device.device);
        m_device.layer.Take();
        MapRender(people, 0.1f);
        GrDeviceEndFrame(m_device.device);
        return m_device.layer.Take(DdiOp::DRAW_GEOSET).size();
    };
    constexpr uint32_t ALL = ENV_WATER_AGENTS | ENV_WATER_PROPS | ENV_WATER_TERRAIN;
    constexpr size_t SKY = 1, GROUND = 4;     // as many blocks
    const struct
    {
        uint32_t wanted;
        size_t drawn[4];     // from level to level
    } maps[] = {{0, {SKY, SKY, SKY, SKY + GROUND + 1}},
                {ENV_WATER_AGENTS, {SKY, SKY, SKY + 1, SKY + GROUND + 1}},
                {ENV_WATER_TERRAIN, {SKY, SKY + GROUND, SKY + GROUND, SKY + GROUND + 1}},
                {ALL, {SKY, SKY + GROUND, SKY + GROUND + 1, SKY + GROUND + 1}}};
    for (const auto& map : maps)
    {
        load(map.wanted);
        for (uint32_t level = 0; level < std::size(map.drawn); ++level)
            EXPECT_EQ(countMirrored(level), map.drawn[level]) << map.wanted << " at " << level;
    }
    MapSetPref(MapPref::REFLECTION, 2);
}

// A scene has its own music, and its eye may be anywhere. Afterwards all is as it was, whatever its script has switched off.
TEST_F(MapArchive, AScenePlaysWithoutTheMapsMusic)
{
    DeviceRecorder sounds;
    SoundSystem system{MainSoundDevice::MUTE};
    SndSetDevice(&sounds);
    for (uint32_t i = 0; i < static_cast<uint32_t>(SndVolume::COUNT); ++i)
        SndSetCategoryVolume(static_cast<SndVolume>(i), 1);
    m_root.Write("wind", SilentFile(20'000));
    m_root.Write("music", SilentFile(20'000));
    MsNames names;
    names.Add(u"C:\\wind");
    names.Add(u"C:\\music");
    ASSERT_TRUE(MapLoad(u"(null)"));
    Map& map = *MapGetCurrent();
    map.sounds = SoundImport(MapJoin(SOUND_HEADER, uint8_t{SOUND_CHUNK_DEFAULTS}, SoundStoredNames{0, 1},
                                     uint8_t{SOUND_CHUNK_EMITTERS}, uint16_t{0}, uint8_t{MS_CHUNK_END}),
                             names);
    ASSERT_TRUE(map.sounds);
    const Vec3 eye = {0, -2000, -300}, target = {0, 0, -300};
    const auto playsSoon = [&](size_t count)
    {
        return system.Until(
            [&]
            {
                MapUpdate(eye, target, 0.1f);
                system.Step(200);     // what was left fades
                return sounds.Playing().size() == count;
            });
    };
    ASSERT_TRUE(playsSoon(2));
    const Vec3 behindThePlayer = sounds.position;
    EXPECT_GT(behindThePlayer.y, -1000);

    MapBeginCinematic();
    EXPECT_TRUE(playsSoon(1));
    EXPECT_EQ(sounds.position, eye);
    MapSetTerrainOption(false);

    MapEndCinematic();
    EXPECT_TRUE(playsSoon(2));
    EXPECT_EQ(sounds.position, behindThePlayer);
    EXPECT_FALSE(map.terrain->mesh->isSuspended) << "new ground is built again";
}

TEST_F(MapArchive, HillsAndLightThingsMuffleSounds)
{
    constexpr uint32_t LIGHT_THING = 3;     // one that hides nobody
    m_root.Write("box.mdl", BoxModel({LIGHT_THING}));
    Terrain ground(BlockRect(2, 2), 0);
    Shape(ground, [](uint32_t column, uint32_t row) { return column / 4 == 8 && row < 20 ? -1000.0f : 0.0f; });
    MapStoredParams params;
    params.rect = BlockRect(2, 2);
    Write(FIRST, MAP_STREAM_COMPACT,
          MapFileMaker(MsMode::STRIPPED)
              .Put(MapKindId::PARAMETERS, MapJoin(params))
              .Put(MapKindId::TERRAIN, CompactOf(ground))
              .Save());
    ASSERT_TRUE(MapLoad(FIRST));
    const Box box = {.position = {100, 0, -50}};
    MapGetCurrent()->sight = StImport(ExpandBoxes({&box, 1}));
    ASSERT_TRUE(MapGetCurrent()->sight);
    const auto isMuffled = [](float y)
    {
        float fraction = 1;
        const bool isBlocked = SndGetSightProc()({-1000, y, -50}, {1000, y, -50}, &fraction);
        EXPECT_EQ(isBlocked, fraction < 1);
        return isBlocked;
    };
    EXPECT_TRUE(isMuffled(4900)) << "by the hill";
    EXPECT_TRUE(isMuffled(0)) << "by the box";
    EXPECT_FALSE(isMuffled(1000));
}

TEST_F(MapArchive, WithoutAMapAnswersAreNeutral)
{
    EXPECT_EQ(MapGetAltitude({1, 2}), 0);
    EXPECT_FALSE(MapQueryLineOfSight({}, {1, 1, 1}, 0).isBlocked);
    EXPECT_EQ(MapQueryPathDistance({0, 0}, {0, 9}, 5, false), 6);
    EXPECT_EQ(MapUpdate({0, 0, 0}, {0, 5, 0}, 0.1f).x, 0);
    EXPECT_FALSE(MapIntersectSegment({}, {0, 0, 1}));
    EXPECT_TRUE(MapGetHeights({0, 0, 5, 5}).IsEmpty());
    EXPECT_FALSE(MapGetLightZone(EnvLightZone::AGENTS));
}

// Scripts of scenes name places, wherever those lie.
TEST_F(MapArchive, PlacesBesideTheMapHaveAHeightToo)
{
    ASSERT_TRUE(MapLoad(u"(null)"));
    const CheckRecorder checks;
    EXPECT_EQ(MapQueryTerrainAltitude({-9000, 1e7f}), 0);
    EXPECT_EQ(MapQueryTerrainAltitude({NAN, 0}), 0);
    EXPECT_EQ(MapGetAltitude({9000, 0}), MapGetAltitude({3071, 0})) << "as at the edge";
}

TEST_F(MapArchive, ShortAndStraightWaysNeedNoSearch)
{
    ASSERT_TRUE(MapLoad(u"(null)"));
    EXPECT_NEAR(MapQueryPathDistance({0, 0}, {0.9f, 0}, 100, false), 0.9f, 0.01f);
    EXPECT_NEAR(MapQueryPathDistance({0, 0}, {30, 40}, 100, true), 50, 0.3f);
    EXPECT_EQ(MapQueryPathDistance({0, 0}, {30, 40}, 20, true), 21);
    EXPECT_EQ(MapQueryPathDistance({0, 0}, {30, 40}, 100, false), 101) << "nobody can walk there";
    PathPos points[3];
    EXPECT_EQ(MapQueryPathDirection({5, 6}, {}, false, points), 1u);
    EXPECT_EQ(points[0].Point(), (Vec2{5, 6}));
}

TEST_F(MapArchive, PreferencesHoldWithoutAMap)
{
    MapSetPref(MapPref::REFLECTION, 3);
    EXPECT_EQ(MapGetPref(MapPref::REFLECTION), 3u);
    MapSetPref(MapPref::REFLECTION, 2);
}

// A fence from the south to the middle of a room.
TEST_F(MapArchive, WaysLeadRoundWhatStandsThere)
{
    ASSERT_TRUE(MapLoad(u"(null)"));
    PathPlane room;
    room.AddRectangle(-1000, -1000, 1000, 1000);
    room.AddWall({0, -1000}, {0, 0});
    room.AddPoint(500, 500);
    const PathCircle trees[] = {{{300, 500}, 20}};
    MsProgress progress;
    Map& map = *MapGetCurrent();
    map.paths =
        PathImport({}, WritePaths(std::span(&room, 1), {}, PathObstacleBuild(map.params.rect, trees)), progress);
    ASSERT_TRUE(map.paths);

    PathPos points[20];
    const PathPos west = {-400, -300}, north = {-100, 600}, east = {400, -300}, outside = {1200, 0};
    const auto end = [&](size_t count) { return count ? points[count - 1].Point() : Vec2(); };
    EXPECT_EQ(MapQueryPath(west, north, 5000, points), 1u);
    EXPECT_EQ(end(1), north.Point());
    EXPECT_EQ(MapQueryPath(west, east, 5000, points), 2u);
    EXPECT_EQ(points[0].Point(), Vec2());
    EXPECT_EQ(end(2), east.Point());
    EXPECT_NEAR(MapQueryPathDistance(west, east, 2000, false), 1000, 5);
    EXPECT_EQ(MapQueryPathDistance(west, east, 900, false), 901);
    EXPECT_NEAR(end(MapQueryPathDirection(west, {800, 0}, true, points)).x, 0, 0.1f);
    EXPECT_GT(end(MapQueryPathDirection(west, {800, 300}, false, points)).y, 0) << "along the fence, and on";

    EXPECT_TRUE(MapIsOnPathMap(west));
    EXPECT_FALSE(MapIsOnPathMap(outside));
    EXPECT_FALSE(MapIsOnPathMap({300, 510})) << "in a tree";
    EXPECT_NEAR(MapQueryObstacle({200, 500}, {10, 0}, 5, MapGetRect()).distance, 7.5f, 0.01f);
}
