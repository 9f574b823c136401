#include "Ui/Windows/Map/MpWorld.h"

#include "Client/Character/ChCli.h"
#include "Client/Guild/GuCli.h"
#include "Client/Mission/MsCli.h"
#include "Events/CharEvents.h"
#include "Events/ControlEvents.h"
#include "Events/GuildEvents.h"
#include "Events/PrefEvents.h"
#include "Graphics/Image/Font/FntConv.h"
#include "Platform/Pref/PrApi.h"
#include "Text/Const/ConstChapter.h"
#include "Text/Const/ConstMission.h"
#include "Text/Const/ConstWorld.h"
#include "Text/TextNames.h"
#include "Ui/ArtNames.h"
#include "Ui/Controls/UiControls.h"
#include "Ui/Game/Controls/GmCell.h"
#include "Ui/Game/GmContext.h"
#include "Ui/Game/View/GmView.h"
#include "Ui/Shell/UiWait.h"
#include "Ui/Windows/Common/GmPlain.h"
#include "Ui/Windows/Map/MpSigns.h"
#include "Ui/Windows/Map/MpView.h"

#include <algorithm>

namespace
{
bool IsReached(MapId map)
{
    constexpr uint32_t REACHED = 5;     // a set of bits
    return map != MISSION_NONE && CharCliFlagSetGet(REACHED).Test(IdNumber(map));
}

// --- A place: a click on it travels there ---

FR_MESSAGE(6, PlaceChosen, MapId map;);
constexpr float PLACE_SIDE = 32;

class Place : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in)
    {
        m_map = MapId{in.Number()};
        const ConstMission& mission = ConstMissionGet(m_map);
        UiTipSetText(Frame(), {TEXT_MAP_SIGN, Str1(mission.name), Str2(mission.description)});
    }
    void Build(const FrBuildMsg& in)
    {
        const MpSign sign = FrIsHovered(Frame())       ? MpSign::PLACE_HOVERED
                            : m_map == MsCliGetMapId() ? MpSign::HERE
                                                       : MpSign::PLACE;
        if (in.Has(0))
            GmCellAdd(Frame(), ART_MAP_SIGNS, static_cast<uint32_t>(sign), in.rect, 0);
    }
    void Hover() { FrInvalidate(Frame()); }
    void Press(const FrPressMsg& in)
    {
        if (in.button == OsMouseButton::LEFT)
            FrNotifyParent(Frame(), PlaceChosen{m_map});
    }

private:
    MapId m_map{};
};
constexpr FrRow<Place> PLACE_ROWS[] = {
    FrOn<FrCreateMsg, &Place::Create>,
    FrOn<FrBuildMsg, &Place::Build>,
    FrOn<FrHoverMsg, &Place::Hover>,
    FrOn<FrPressMsg, &Place::Press>,
};
constinit const FrClass PLACE = {.rows = PLACE_ROWS};

// --- The map ---

enum : uint32_t
{
    ASK,
    WORLDS,
    CLOSE,
    FIRST_PLACE     // and a child for each map of the world
};
constexpr FrChild CHILDREN[] = {
    {WORLDS, u"Worlds", &UiCtlDropListProc},
    {CLOSE, u"Close", &UiCtlBtnProc, CTL_BTN_ART, TEXT_BACK},
};
constexpr float FADE_SECONDS = 0.3f;

FR_MESSAGE(64, WorldStateMsg, bool covers; bool isEnding;);
FR_MESSAGE(65, WorldEndMsg);

// North is up: pixels of the world map count downward.
Vec2 PointOf(const uint32_t (&pixel)[2])
{
    return {static_cast<float>(pixel[0]), -static_cast<float>(pixel[1])};
}

class World : public GmPlain
{
public:
    void Create(const FrCreateMsg& in);
    void Refresh() override;
    void Arrange(const FrLayoutMsg& in);
    void Build(const FrBuildMsg& in);
    void TakeText(const FrTextMsg& in);
    void ChangeFlag(const FlagChanged& in)
    {
        if (in.row == PR_FLAG_WORLD_MAP)
            FrInvalidate(Frame());
    }

    // --- Between fading in and out ---
    void Cover();
    void GetState(WorldStateMsg& in) const
    {
        in.covers = m_covers;
        in.isEnding = m_isEnding;
    }
    void End();
    void Uncover()
    {
        if (std::exchange(m_covers, false))
            ShowOthers(true);
    }

    // --- The user ---
    void GiveUp() { FrNotifyParent(Frame(), MpWorldGivenUp{}); }
    void KeyDown(const FrKeyDownMsg& in)
    {
        if (in.key == KEY_ESCAPE)
            GiveUp();
    }
    void ChooseWorld() { Show(CtlDropListGetChosenValue(Child(WORLDS), m_world)); }
    void Press(const FrPressMsg& in) { m_grip = {in.x, in.y}; }
    void Move(const FrMouseMoveMsg& in);
    void Wheel(const FrWheelMsg& in);
    void Choose(const FrNotifyMsg& in);
    void Travel(const UiAnswered& in);

private:
    struct Name
    {
        MapId map;
        std::u16string text;
    };

    static void ShowOthers(bool isShown)
    {
        for (uint32_t child = uint32_t(GmChild::BUNDLE); child < uint32_t(GmChild::WORLD_MAP); ++child)
            GmViewShow(GmChild(child), isShown, GmHiddenBy::WORLD_MAP);
    }
    Rect Seen() const
    {
        const ConstWorld& world = ConstWorldGet(m_world);
        return {static_cast<float>(world.left), -static_cast<float>(world.bottom), static_cast<float>(world.right),
                -static_cast<float>(world.top)};
    }
    void Show(uint32_t world);
    void Aim(Vec2 middle);
    void MovePlaces();
    void AddTiles();

    uint32_t m_world = 0;
    MpScale m_scale{{0, 0, 1, 1}, {0, 0, 1, 1}};
    std::vector<MapId> m_places;
    std::vector<Name> m_names;
    MapId m_goal{};
    Vec2 m_grip;
    bool m_covers = false, m_isEnding = false;
};

void World::Create(const FrCreateMsg& in)
{
    m_world = std::min(in.Number(), MISSION_WORLD_COUNT - 1);
    FrSetMouseMask(Frame(), FR_MOUSE_ALL);
    FrCreateChildren(Frame(), CHILDREN, u"WorldMap");
    FrKeyBind(Frame(), KEY_ESCAPE, FR_KEY_PRIORITY);
    constexpr uint32_t COVERS = 0;
    FrTimerSet(Frame(), COVERS, FADE_SECONDS);
}

// --- What there is ---

void World::Refresh()
{
    FrSendMessage(Child(WORLDS), CtlDropListClearMsg{});
    for (uint32_t i = 0; i < CAMPAIGN_COUNT; ++i)
    {
        const ConstCampaign& campaign = ConstMissionGetCampaign(i);
        if (!campaign.worldMaps.empty() && (IsReached(campaign.maps[0]) || campaign.worldMaps[0] == m_world))
            CtlDropListAddItem(Child(WORLDS), ConstChapterGetName(i), campaign.worldMaps[0]);
    }
    CtlDropListChooseValue(Child(WORLDS), m_world);
    Show(m_world);
}

void World::Show(uint32_t world)
{
    for (size_t i = 0; i < m_places.size(); ++i)
        FrDestroy(Child(FIRST_PLACE + static_cast<uint32_t>(i)));
    m_places.clear();
    m_names.clear();
    m_world = world;
    for (const MapId map : ConstMissionGetWorldMapList(world))
    {
        const ConstMission& mission = ConstMissionGet(map);
        if ((!mission.icon[0] && !mission.icon[1]) || !IsReached(map))
            continue;
        FrCreate(
            Frame(),
            {.id = FIRST_PLACE + static_cast<uint32_t>(m_places.size()), .proc = &PLACE, .parameter = IdNumber(map)});
        m_places.push_back(map);
        const GuCliMapHolder* holder = GuCliMapHolderFind(map);
        if (!holder)
            FrTextRequest(Frame(), mission.name, IdNumber(map));
        else
            FrTextRequest(Frame(),
                          {TEXT_PLACE_HELD_BY, Str1(mission.name),
                           Str2({TEXT_GUILD_WITH_TAG, Lit1(holder->name.c_str()), Lit2(holder->tag.c_str())})},
                          IdNumber(map));
    }
    const MapId own = MsCliGetMapId();
    const bool isHere = own != MISSION_NONE && ConstMissionGet(own).worldMap == m_world;
    const Rect seen = Seen();
    Aim(isHere ? PointOf(ConstMissionGet(own).icon) : Vec2{(seen.x0 + seen.x1) / 2, (seen.y0 + seen.y1) / 2});
}

void World::TakeText(const FrTextMsg& in)
{
    const MapId map{in.cookie};
    std::erase_if(m_names, [map](const Name& name) { return name.map == map; });
    m_names.push_back({map, in.text});
    FrInvalidateMask(Frame(), 1 << FR_LAYER_TEXT);
}

// --- Where it is seen ---

void World::Aim(Vec2 middle)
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

void World::Arrange(const FrLayoutMsg& in)
{
    const Rect screen = {0, 0, std::max(in.width, 1.0f), std::max(in.height, 1.0f)};
    if (m_scale.screen == screen)
        return;
    const Rect before = m_scale.world;
    m_scale.screen = screen;
    Aim({(before.x0 + before.x1) / 2, (before.y0 + before.y1) / 2});
}

void World::MovePlaces()
{
    for (size_t i = 0; i < m_places.size(); ++i)
    {
        const Vec2 at = m_scale.ToScreen(PointOf(ConstMissionGet(m_places[i]).icon));
        const float half = PLACE_SIDE / 2;
        FrSetPlacement(Child(FIRST_PLACE + static_cast<uint32_t>(i)),
                       {at.x - half, at.y - half, at.x + half, at.y + half});
    }
    FrInvalidate(Frame());
}

// --- How it looks ---

void World::Build(const FrBuildMsg& in)
{
    constexpr uint32_t BACK = 0xFF447786, INK = 0xFFFFF5DF;     // the sea's
    if (in.Has(0))
        FrContentAddModel(Frame(), FrModelColorMaterial(BACK), in.rect, 0);
    if (in.Has(1))
        AddTiles();
    if (!in.Has(FR_LAYER_TEXT) || !PrGetFlag(PR_FLAG_WORLD_MAP))
        return;
    for (const Name& name : m_names)
    {
        constexpr float WIDTH = 200, HEIGHT = 40;
        const Vec2 at = m_scale.ToScreen(PointOf(ConstMissionGet(name.map).icon));
        const float top = at.y - PLACE_SIDE / 2;
        FrContentAddText(Frame(), {.text = name.text,
                                   .rect = {at.x - WIDTH / 2, top - HEIGHT, at.x + WIDTH / 2, top},
                                   .flags = FR_TEXT_CENTRE,
                                   .effects = FNT_EFFECT_SHADOW,
                                   .color = INK});
    }
}

// Those of the level whose pixels are about as large as the screen's, or else of the next one that has any.
void World::AddTiles()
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

// --- The user ---

void World::Move(const FrMouseMoveMsg& in)
{
    constexpr uint32_t LEFT = 1 << uint32_t(OsMouseButton::LEFT);
    if (!(in.held & LEFT))
        return;
    const Vec2 mouse = {in.x, in.y}, way = m_scale.ToWorld(std::exchange(m_grip, mouse)) - m_scale.ToWorld(mouse);
    const Rect& world = m_scale.world;
    Aim(Vec2{(world.x0 + world.x1) / 2, (world.y0 + world.y1) / 2} + way);
}

void World::Wheel(const FrWheelMsg& in)
{
    constexpr float STEP = 1.2f, MOST = 3.5f;
    float& zoom = GmContextGet().worldMapZoom;
    const float before = zoom;
    zoom = std::clamp(in.delta > 0 ? zoom * STEP : zoom / STEP, 1.0f, MOST);
    const Rect world = MpScaleEnlarge(m_scale, {in.x, in.y}, zoom / before).world;
    Aim({(world.x0 + world.x1) / 2, (world.y0 + world.y1) / 2});
}

void World::Choose(const FrNotifyMsg& in)
{
    constexpr uint32_t TOWNS = 1 << 5 | 1 << 10 | 1 << 13 | 1 << 19;     // kinds of maps
    const auto* chosen = in.As<PlaceChosen>();
    if (!chosen || in.child < FIRST_PLACE || chosen->map == MsCliGetMapId())
        return;
    const ConstMission& mission = ConstMissionGet(chosen->map);
    if (!(TOWNS >> mission.kind & 1))
        return;
    m_goal = chosen->map;
    UiAsk(Frame(), ASK, mission.name, {.yes = TEXT_TRAVEL, .no = TEXT_CANCEL});
}

void World::Travel(const UiAnswered& in)
{
    constexpr int32_t USUAL_REGION = -3, USUAL_LANGUAGE = -1;
    if (!in.yes)
        return;
    GiveUp();
    GamePost(TravelWanted{m_goal, static_cast<uint32_t>(USUAL_REGION), static_cast<uint32_t>(USUAL_LANGUAGE), 0});
}

// --- Between fading in and out ---

void World::Cover()
{
    if (m_isEnding)
        return;
    m_covers = true;
    ShowOthers(false);
}

void World::End()
{
    if (std::exchange(m_isEnding, true))
        return;
    Uncover();
    FrFade(Frame(), FR_FADE_DESTROY, 1, 0, FADE_SECONDS);
}

constexpr FrRow<World> ROWS[] = {
    FrOn<FrCreateMsg, &World::Create>,
    FrOn<FrLayoutMsg, &World::Arrange>,
    FrOn<FrBuildMsg, &World::Build>,
    FrOn<FrTextMsg, &World::TakeText>,
    FrOn<FrTimerMsg, &World::Cover>,
    FrOn<FrDestroyMsg, &World::Uncover>,
    // the view
    FrOn<WorldStateMsg, &World::GetState>,
    FrOn<WorldEndMsg, &World::End>,
    // the game
    FrHear<MapProgressChanged, &World::Later>,
    FrHear<MapHoldersListed, &World::Later>,
    FrHear<FlagChanged, &World::ChangeFlag>,
    // the user
    FrOn<FrKeyDownMsg, &World::KeyDown>,
    FrOn<FrPressMsg, &World::Press>,
    FrOn<FrMouseMoveMsg, &World::Move>,
    FrOn<FrWheelMsg, &World::Wheel>,
    FrOn<FrNotifyMsg, &World::Choose>,
    FrFrom<WORLDS, CtlChanged, &World::ChooseWorld>,
    FrFrom<CLOSE, CtlClicked, &World::GiveUp>,
    FrFrom<ASK, UiAnswered, &World::Travel>,
};
}

constinit const FrClass MpWorldProc = {.rows = ROWS};

void MpWorldToggle()
{
    const FrameId open = GmViewFind(GmChild::WORLD_MAP);
    if (FrIsValid(open) && !FrSendMessage(open, WorldStateMsg{}).isEnding)
        return (void)FrSendMessage(open, WorldEndMsg{});
    FrDestroy(open);
    const MapId map = MsCliGetMapId();
    const FrameId world =
        FrCreate(GmViewGetFrame(), {.id = uint32_t(GmChild::WORLD_MAP),
                                    .proc = &MpWorldProc,
                                    .style = FR_STYLE_WINDOW | FR_STYLE_FILL,
                                    .parameter = map != MISSION_NONE ? ConstMissionGet(map).worldMap : 0});
    FrFade(world, FR_FADE_JUMP, 0, 1, FADE_SECONDS);
}

bool MpWorldCoversView()
{
    return FrSendMessage(GmViewFind(GmChild::WORLD_MAP), WorldStateMsg{}).covers;
}
