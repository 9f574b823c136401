#include "../../tools/Support/MapWriter.h"
#include "Base/rtl/Log.h"
#include "Base/rtl/Str.h"

#include <gtest/gtest.h>

#include <cmath>

#include <limits>
#include <numbers>

namespace
{
using enum MapKindId;

std::u16string s_lastFailure;

// Hears what goes wrong.
struct FailureLog
{
    FailureLog()
    {
        s_lastFailure.clear();
        LogAddSink(Hear);
    }
    ~FailureLog() { LogRemoveSink(Hear); }
    static void Hear(uint32_t level, const char16_t* text)
    {
        if (level == LOG_FAILURE)
            s_lastFailure = text;
    }
};

OwnedMap Read(const MapBytes& bytes, std::vector<float>* told = nullptr)
{
    MsProgress progress([&](float done) { told ? told->push_back(done) : void(); });
    return MapDataRead(FileId{410000}, bytes, progress);
}

MapStoredParams ParamsOf(const Rect& rect)
{
    MapStoredParams params;
    params.rect = rect;
    return params;
}
}

TEST(MapData, NeedsNoMoreThanAHeader)
{
    const OwnedMap map = Read(MapFileMaker().Save());
    ASSERT_TRUE(map);
    EXPECT_EQ(map->params.rect, (Rect{-3072, -3072, 3072, 3072}));
    EXPECT_EQ(map->params.flags, 0x03000020u);
    EXPECT_EQ(map->mission.points[2].size(), 1u);
    EXPECT_TRUE(map->terrain && map->props && map->environment && map->sounds && map->pathEngine);
    EXPECT_EQ(map->zones->terrain, map->terrain.get());
}

TEST(MapData, TellsWhatIsWrong)
{
    const FailureLog log;
    const MapBytes header = MapJoin(MAP_HEADER);
    const struct
    {
        MapBytes bytes;
        const char16_t* message;
    } cases[] = {
        {{}, u"Map '0x064190' is not a valid riff type"},
        {MapFileMaker().Put(HEADER, {1, 2, 3}).Save(), u"Map '0x064190' corrupt chunk 'Header Bloated Data'"},
        {MapFileMaker().Put(MISSION, {1}).Save(), u"Map '0x064190' corrupt chunk 'Mission Bloated Data'"},
        {MapFileMaker(MsMode::STRIPPED).Save(), u"Map '0x064190' missing chunk 'Header Bloated Data'"},
    };
    for (const auto& c : cases)
    {
        EXPECT_FALSE(Read(c.bytes));
        EXPECT_EQ(s_lastFailure, c.message);
    }
}

TEST(MapData, ReadsKindsInOrderUntilOneFails)
{
    std::vector<float> told;
    EXPECT_FALSE(Read(MapFileMaker().Put(MISSION, {1}).Save(), &told));     // the eighth kind
    EXPECT_EQ(told.size(), 7u);
    told.clear();
    EXPECT_TRUE(Read(MapFileMaker().Save(), &told));
    ASSERT_EQ(told.size(), 19u);
    EXPECT_NEAR(told.back(), 1, 1e-5);
}

TEST(MapData, DamagedFilesAreRefusedWhole)
{
    const MapBytes whole = MapFileMaker()
                               .Put(PARAMETERS, MapJoin(ParamsOf({0, 0, 3072, 3072})))
                               .PutNames(WATER, {u"a", u"b"})
                               .Put(LIGHT, MapJoin(MapStoredLights{.count = 1}, MapStoredLight()))
                               .Save();
    ASSERT_TRUE(Read(whole));
    size_t accepted = 0;
    for (size_t length = 0; length < whole.size(); ++length)
        accepted += Read({whole.begin(), whole.begin() + static_cast<ptrdiff_t>(length)}) != nullptr;
    EXPECT_EQ(accepted, 3u) << "where a chunk ends: maps may lack any but the first";
}

TEST(MapData, NamesAreWholeOrRefused)
{
    const std::u16string longest(259, u'x');
    for (const auto& [name, isSound] : {std::pair(longest, true), {longest + u'x', false}, {std::u16string(), false}})
    {
        MapBytes bytes;
        ByteWriter out(bytes);
        out.Write(MapNamesHeader());
        out.Text(std::u16string_view(u"first"));
        out.Text(std::u16string_view(name));
        MsNames names;
        EXPECT_EQ(MapPath(bytes, names), isSound) << name.size();
        EXPECT_EQ(names.Count(), isSound ? 2u : 0u);
        bytes.pop_back();
        EXPECT_FALSE(MapPath(bytes, names));
    }
}

TEST(MapData, NamesAreAsManyAsNumbersForThem)
{
    MapBytes bytes;
    ByteWriter out(bytes);
    out.Write(MapNamesHeader());
    for (uint32_t i = 0; i < MS_NO_NAME; ++i)
        out.Text(std::u16string_view(u"same"));
    MsNames names;
    EXPECT_TRUE(MapPath(bytes, names));
    out.Text(std::u16string_view(u"same"));
    EXPECT_FALSE(MapPath(bytes, names));
}

TEST(MapData, ExpandedMapsAreReadLikeTheirSource)
{
    const MapBytes compact = MapFileMaker(MsMode::STRIPPED)
                                 .Put(PARAMETERS, MapJoin(ParamsOf({-3072, 0, 3072, 9216})))
                                 .Put(MISSION, MapJoin(MapStoredMission{.eye = Vec3{1, 2, 3}}))
                                 .PutNames(WATER, {u"wave"})
                                 .Save();
    MsProgress progress;
    Array<uint8_t> expanded, again;
    ASSERT_TRUE(MapDataBloat(FileId{410000}, compact, progress, expanded));
    MsProgress second;
    ASSERT_TRUE(MapDataBloat(FileId{410000}, compact, second, again));
    EXPECT_EQ(expanded, again);

    const OwnedMap map = Read({expanded.begin(), expanded.end()});
    ASSERT_TRUE(map);
    EXPECT_EQ(map->params.rect, (Rect{-3072, 0, 3072, 9216}));
    EXPECT_EQ(map->mission.eye, (Vec3{1, 2, 3}));

    const Owned<HRiff> file(RiffOpen(RIFF_IN_PLACE, expanded));
    EXPECT_FALSE(RiffGetChunk(file.get(), MapNamesChunk(WATER, MsMode::BLOATED)).empty());
    EXPECT_TRUE(RiffGetChunk(file.get(), MapDataChunk(SHORE, MsMode::BLOATED)).empty());
    RiffReleaseChunk(file.get(), MapNamesChunk(WATER, MsMode::BLOATED));
}

TEST(MapParams, LieAroundTheMiddleOfTheWorld)
{
    EXPECT_EQ(MapParamsCreate({9216, 3072}).rect, (Rect{-3072, 0, 6144, 3072}));
}

TEST(MapParams, AreDecipheredWithTheNameOfTheFile)
{
    constexpr const char16_t* name = u"Abc";
    const uint32_t key = StrHashIW(u"abc") ^ StrHashIW(u"bc") * 2;
    MapStoredParams stored = ParamsOf({0, 0, 3072, 3072});
    stored.guid[2] = 77 ^ key;
    MapParams params;
    ASSERT_TRUE(MapParamsImport(params, name, MapJoin(stored)));
    EXPECT_EQ(params.guid[2], 77u);
    EXPECT_EQ(params.Version(), 1u);     // 0 stands for it
    EXPECT_EQ(params.flags & MAP_NEW_LOOK, 0u);
}

TEST(MapParams, AreRefusedWhenNoMapCanHaveThem)
{
    constexpr float none = std::numeric_limits<float>::quiet_NaN();
    constexpr float endless = std::numeric_limits<float>::infinity();
    const struct
    {
        Rect rect;
        bool isSound;
    } cases[] = {
        {{0, 0, 63 * 3072, 63 * 3072}, true}, {{0, 0, 64 * 3072, 3072}, false}, {{0, 0, 0, 3072}, false},
        {{0, 3072, 3072, 0}, false},          {{none, 0, 3072, 3072}, false},   {{-endless, 0, endless, 3072}, false}};
    for (const auto& c : cases)
    {
        MapParams params;
        const MapBytes bytes = MapJoin(ParamsOf(c.rect));
        EXPECT_EQ(MapParamsImport(params, u"map", bytes), c.isSound) << c.rect.x0 << ", " << c.rect.x1;
        EXPECT_FALSE(MapParamsImport(params, u"map", std::span(bytes).first(40)));
    }
}

TEST(MapMission, TakesListsAsFarAsTheyGo)
{
    MapBytes bytes =
        MapJoin(MapStoredMission(), uint16_t{1}, MapStoredPoint{.x = -5, .y = 7, .angle = -127, .value = 9},
                uint16_t{0}, uint16_t{2}, Vec2{1, 2}, Vec2{3, 4});
    MapMission mission;
    ASSERT_TRUE(MapMissionImport(mission, bytes));
    ASSERT_EQ(mission.points[0].size(), 1u);
    EXPECT_EQ(mission.points[0][0].place, (Vec2{-5, 7}));
    EXPECT_FLOAT_EQ(mission.points[0][0].angle, -std::numbers::pi_v<float>);
    EXPECT_EQ(mission.points[0][0].value, 9u);
    EXPECT_EQ(mission.points[2].size(), 2u);

    bytes.pop_back();
    MapMission cut;
    ASSERT_TRUE(MapMissionImport(cut, bytes));
    EXPECT_EQ(cut.points[2].size(), 1u);

    // What is left of a point is no other list.
    MapMission half;
    ASSERT_TRUE(MapMissionImport(
        half, MapJoin(MapStoredMission(), uint16_t{2}, MapStoredPoint(), uint16_t{0}, uint16_t{1}, Vec2{1, 2})));
    EXPECT_EQ(half.points[0].size(), 1u);
    EXPECT_TRUE(half.points[2].empty());
}

TEST(MapMission, RefusesPlacesThatNoMapHas)
{
    const uint16_t none = 0, one = 1;
    const MapBytes cases[] = {
        MapJoin(MapStoredMission{.eye = Vec3{NAN, 0, 0}}, none, none, none),
        MapJoin(MapStoredMission{.target = Vec3{0, 0, 2e6f}}, none, none, none),
        MapJoin(MapStoredMission(), one, MapStoredPoint{.x = 2000000}, none, none),
        MapJoin(MapStoredMission(), none, none, one, Vec2{0, INFINITY}),
    };
    for (const MapBytes& bytes : cases)
    {
        MapMission mission;
        EXPECT_FALSE(MapMissionImport(mission, bytes)) << &bytes - cases;
    }
}
