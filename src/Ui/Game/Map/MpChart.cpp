#include "Ui/Game/Map/MpChart.h"

#include "Client/Character/ChCli.h"
#include "Client/Guild/GuCli.h"
#include "Client/Mission/MsCli.h"
#include "Events/CharEvents.h"
#include "Events/GuildEvents.h"
#include "Events/PrefEvents.h"
#include "Graphics/Image/Font/FntConv.h"
#include "Platform/Pref/PrApi.h"
#include "Text/Const/ConstMission.h"
#include "Text/Const/ConstWorld.h"
#include "Text/TextNames.h"
#include "Ui/ArtNames.h"
#include "Ui/Game/Map/MpPlace.h"
#include "Ui/Game/Map/MpScale.h"
#include "Ui/Game/Shared/Window/GmContext.h"
#include "Ui/Game/Shared/Window/GmPlain.h"
#include "Ui/GameControls/UiControls.h"

#include <algorithm>

namespace
{
// North is up: pixels of the chart count downward.
Vec2 PlaceOf(MapId map)
{
    const uint32_t(&pixel)[2] = ConstMissionGet(map).icon;
    return {static_cast<float>(pixel[0]), -static_cast<float>(pixel[1])};
}

bool IsOnChart(MapId map)
{
    return PlaceOf(map) != Vec2{};
}

class Chart : public GmPlain
{
public:
    void Create(const FrCreateMsg& in)
    {
        FrSetMouseMask(Frame(), FR_MOUSE_ALL);
        Show({in.Number()});
    }
    void Show(const MpChartShowMsg& in);
    void Refresh() override;
    void Arrange(const FrLayoutMsg& in);
    void Build(const FrBuildMsg& in);
    void TakeText(const FrTextMsg& in);
    void AskNames()
    {
        for (const MapId map : m_places)
            AskName(map);
    }
    void ChangeFlag(const FlagChanged& in)
    {
        if (in.row == PR_FLAG_WORLD_MAP)
            FrInvalidate(Frame());
    }

    // --- The mouse ---
    void Press(const FrPressMsg& in) { m_grip = {in.x, in.y}; }
    void Move(const FrMouseMoveMsg& in);
    void Wheel(const FrWheelMsg& in);
    void TellParent(const FrNotifyMsg& in) { FrNotifyParent(Frame(), in); }

private:
    struct Name
    {
        MapId map;
        std::u16string text;
    };

    Rect Seen() const
    {
        const ConstWorld& world = ConstWorldGet(m_world);
        return {static_cast<float>(world.left), -static_cast<float>(world.bottom), static_cast<float>(world.right),
                -static_cast<float>(world.top)};
    }
    std::vector<MapId> FindPlaces() const;
    Vec2 FindMiddle() const;
    void AskName(MapId map);
    void Aim(Vec2 middle);
    void MovePlaces();
    void AddNames();
    void AddTiles();

    uint32_t m_world = 0;
    MpScale m_scale{{0, 0, 1, 1}, {0, 0, 1, 1}};
    std::vector<MapId> m_places;     // each has a child with its index
    std::vector<Name> m_names;
    Vec2 m_grip;
};

// --- What there is ---

void Chart::Show(const MpChartShowMsg& in)
{
    m_world = in.world;
    Later();
    Aim(FindMiddle());
}

std::vector<MapId> Chart::FindPlaces() const
{
    std::vector<MapId> places;
    for (const MapId map : ConstMissionGetWorldMapList(m_world))
        if (IsOnChart(map) && MpPlaceIsReached(map))
            places.push_back(map);
    return places;
}

// Where the player is. A guild hall is on no chart: then that place which lies in the middle of all.
Vec2 Chart::FindMiddle() const
{
    const MapId own = MsCliGetMapId();
    if (own != MISSION_NONE && ConstMissionGet(own).worldMap == m_world && IsOnChart(own))
        return PlaceOf(own);
    const Rect seen = Seen();
    const std::vector<MapId> places = FindPlaces();
    if (places.empty())
        return {(seen.x0 + seen.x1) / 2, (seen.y0 + seen.y1) / 2};
    Vec2 sum;
    for (const MapId place : places)
        sum += PlaceOf(place);
    const Vec2 middle = sum / static_cast<float>(places.size());
    return PlaceOf(
        *std::ranges::min_element(places, {}, [&](MapId place) { return Vec2LengthSquared(PlaceOf(place) - middle); }));
}

void Chart::Refresh()
{
    FrDestroyChildren(Frame());
    m_places = FindPlaces();
    m_names.clear();
    for (uint32_t id = 0; const MapId map : m_places)
        FrCreate(Frame(), {.id = id++, .proc = &MpPlaceProc, .parameter = IdNumber(map)});
    AskNames();
    MovePlaces();
}

// With the guild that holds it.
void Chart::AskName(MapId map)
{
    const CodedText name = ConstMissionGet(map).name;
    if (const GuCliMapHolder* holder = GuCliMapHolderFind(map))
        FrTextRequest(Frame(),
                      {TEXT_PLACE_HELD_BY, Str1(name),
                       Str2({TEXT_GUILD_WITH_TAG, Lit1(holder->name.c_str()), Lit2(holder->tag.c_str())})},
                      IdNumber(map));
    else
        FrTextRequest(Frame(), name, IdNumber(map));
}

void Chart::TakeText(const FrTextMsg& in)
{
    const MapId map{in.cookie};
    if (std::ranges::find(m_places, map) == m_places.end())
        return;     // it is on the chart that was shown before
    std::erase_if(m_names, [map](const Name& name) { return name.map == map; });
    m_names.push_back({map, in.text});
    std::ranges::sort(m_names, {}, &Name::map);     // each finds its side of its place in the same order then
    FrInvalidateMask(Frame(), 1 << FR_LAYER_TEXT);
}

// --- Where it is seen ---

void Chart::Aim(Vec2 middle)
{
    const float zoom = GmContextGet().worldMapZoom;
    const MpScale all = MpScaleFit(Seen(), m_scale.screen);
    const Vec2 half = Vec2{all.world.x1 - all.world.x0, all.world.y1 - all.world.y0} / (2 * zoom);
    const Rect seen = Seen();
    // The map fills the screen as far as it reaches.
    const auto keep = [](float value, float low, float high, float half)
    { return high - low > 2 * half ? std::clamp(value, low + half, high - half) : (low + high) / 2; };
    middle = {keep(middle.x, seen.x0, seen.x1, half.x), keep(middle.y, seen.y0, seen.y1, half.y)};
    m_scale.world = {middle.x - half.x, middle.y - half.y, middle.x + half.x, middle.y + half.y};
    MovePlaces();
}

void Chart::Arrange(const FrLayoutMsg& in)
{
    const Rect screen = {0, 0, std::max(in.width, 1.0f), std::max(in.height, 1.0f)};
    if (m_scale.screen == screen)
        return;
    const Rect before = m_scale.world;
    m_scale.screen = screen;
    Aim({(before.x0 + before.x1) / 2, (before.y0 + before.y1) / 2});
}

void Chart::MovePlaces()
{
    constexpr float HALF = MP_PLACE_SIDE / 2;
    for (size_t i = 0; i < m_places.size(); ++i)
    {
        const Vec2 at = m_scale.ToScreen(PlaceOf(m_places[i]));
        FrSetPlacement(Child(static_cast<uint32_t>(i)), {at.x - HALF, at.y - HALF, at.x + HALF, at.y + HALF});
    }
    FrInvalidate(Frame());
}

// --- How it looks ---

void Chart::Build(const FrBuildMsg& in)
{
    constexpr uint32_t BACK = 0xFF447586;     // the sea's
    if (in.Has(0))
        FrContentAddModel(Frame(), FrModelColorMaterial(BACK), in.rect, 0);
    if (in.Has(1))
        AddTiles();
    if (in.Has(FR_LAYER_TEXT) && PrGetFlag(PR_FLAG_WORLD_MAP))
        AddNames();
}

// Each stands below its place, or on another side or at a corner where a place or a name is in the way. Where there is no
// room at all, only the place's tip tells it. That of where the player is comes first, and always stands there.
void Chart::AddNames()
{
    constexpr float WIDTH = 200, HALF = MP_PLACE_SIDE / 2;
    constexpr uint32_t INK = 0xFFFFF5DF;
    std::vector<Rect> taken;
    const auto isFree = [&](const Rect& room)
    {
        return std::ranges::none_of(taken,
                                    [&](const Rect& other)
                                    {
                                        const Rect shared = RectClip(room, other);
                                        return shared.x0 < shared.x1 && shared.y0 < shared.y1;
                                    });
    };
    for (const MapId place : m_places)
    {
        const Vec2 at = m_scale.ToScreen(PlaceOf(place));
        taken.push_back({at.x - HALF, at.y - HALF, at.x + HALF, at.y + HALF});
    }
    const auto isOwn = [own = MsCliGetMapId()](const Name& name) { return name.map == own; };
    std::vector<Name> names = m_names;
    std::ranges::stable_partition(names, isOwn);
    for (const Name& name : names)
    {
        const Vec2 at = m_scale.ToScreen(PlaceOf(name.map));
        FrTextLayoutRequest text = {.text = name.text,
                                    .rect = {0, 0, WIDTH, FR_TEXT_ANY_HEIGHT},
                                    .flags = FR_TEXT_CENTRE,
                                    .effects = FNT_EFFECT_OUTLINE | FNT_EFFECT_SHADOW,
                                    .color = INK};
        const auto [width, height] = FrTextMeasure(Frame(), text);
        const float aside = HALF + width / 2, away = HALF + height / 2;
        const auto roomAt = [&](const Vec2& way)
        {
            const Vec2 middle = at + way;
            return Rect{middle.x - width / 2, middle.y - height / 2, middle.x + width / 2, middle.y + height / 2};
        };
        const Vec2 ways[] = {{0, -away},     {0, away},       {aside, 0},    {-aside, 0},
                             {aside, -away}, {-aside, -away}, {aside, away}, {-aside, away}};
        const Vec2* way = std::ranges::find_if(ways, isFree, roomAt);
        if (way == std::end(ways) && !isOwn(name))
            continue;
        const Rect room = roomAt(way == std::end(ways) ? ways[0] : *way);
        taken.push_back(room);
        const float middle = (room.x0 + room.x1) / 2;
        text.rect = {middle - WIDTH / 2, room.y0, middle + WIDTH / 2, room.y1};
        FrContentAddText(Frame(), text);
    }
}

// Those of the level whose pixels are about as large as the screen's, or else of the next one that has any.
void Chart::AddTiles()
{
    struct Level
    {
        WorldGrid ConstWorld::*grid;
        const char16_t* (*find)(uint32_t world, WorldCell cell);
    };
    constexpr Level LEVELS[] = {{&ConstWorld::fine, ConstWorldMapGetFineTile},
                                {&ConstWorld::middle, ConstWorldMapGetMiddleTile},
                                {&ConstWorld::coarse, ConstWorldMapGetCoarseTile}};
    const ConstWorld& world = ConstWorldGet(m_world);
    const float pixel = (m_scale.world.x1 - m_scale.world.x0) / (m_scale.screen.x1 - m_scale.screen.x0);
    const auto sizeOf = [&](const Level& level)
    { return static_cast<float>(world.tileSize * world.fine.columns / (world.*level.grid).columns); };
    const auto fits = [&](const Level& level) {
        return level.find(m_world, {0, 0}) && sizeOf(level) >= pixel * static_cast<float>(world.tileSize) / 2;
    };
    const Level* level = std::ranges::find_if(LEVELS, fits);
    if (level == std::end(LEVELS))
        level = &LEVELS[2];

    const WorldGrid& grid = world.*level->grid;
    const float size = sizeOf(*level);
    for (uint32_t row = 0; row < grid.rows; ++row)
        for (uint32_t column = 0; column < grid.columns; ++column)
        {
            const float x = static_cast<float>(column) * size, y = -static_cast<float>(row) * size;
            const Vec2 low = m_scale.ToScreen({x, y - size}), high = m_scale.ToScreen({x + size, y});
            const Rect& screen = m_scale.screen;
            const char16_t* drawn = level->find(m_world, {column, row});
            const char16_t* tile = drawn ? drawn : ART_MAP_PARCHMENT.name;
            if (low.x < screen.x1 && high.x > screen.x0 && low.y < screen.y1 && high.y > screen.y0)
                FrContentAddTexture(Frame(), {tile, {world.tileSize, world.tileSize}}, {low.x, low.y, high.x, high.y},
                                    {0, 0, world.tileSize, world.tileSize}, 1);
        }
}

// --- The mouse ---

void Chart::Move(const FrMouseMoveMsg& in)
{
    constexpr uint32_t LEFT = 1 << uint32_t(OsMouseButton::LEFT);
    if (!(in.held & LEFT))
        return;
    const Vec2 mouse = {in.x, in.y}, way = m_scale.ToWorld(std::exchange(m_grip, mouse)) - m_scale.ToWorld(mouse);
    const Rect& world = m_scale.world;
    Aim(Vec2{(world.x0 + world.x1) / 2, (world.y0 + world.y1) / 2} + way);
}

void Chart::Wheel(const FrWheelMsg& in)
{
    constexpr float STEP = 1.2f, MOST = 3.5f;
    float& zoom = GmContextGet().worldMapZoom;
    const float before = zoom;
    zoom = std::clamp(in.delta > 0 ? zoom * STEP : zoom / STEP, 1.0f, MOST);
    const Rect world = MpScaleEnlarge(m_scale, {in.x, in.y}, zoom / before).world;
    Aim({(world.x0 + world.x1) / 2, (world.y0 + world.y1) / 2});
}

constexpr FrRow<Chart> ROWS[] = {
    FrOn<FrCreateMsg, &Chart::Create>,
    FrOn<MpChartShowMsg, &Chart::Show>,
    FrOn<FrLayoutMsg, &Chart::Arrange>,
    FrOn<FrBuildMsg, &Chart::Build>,
    FrOn<FrTextMsg, &Chart::TakeText>,
    FrHear<FrFontTableMsg, &Chart::AskNames>,
    // the game
    FrHear<MapProgressChanged, &Chart::Later>,
    FrHear<MapHoldersListed, &Chart::Later>,
    FrHear<FlagChanged, &Chart::ChangeFlag>,
    // the mouse
    FrOn<FrPressMsg, &Chart::Press>,
    FrOn<FrMouseMoveMsg, &Chart::Move>,
    FrOn<FrWheelMsg, &Chart::Wheel>,
    FrOn<FrNotifyMsg, &Chart::TellParent>,
};
}

constinit const FrClass MpChartProc = {.rows = ROWS};
