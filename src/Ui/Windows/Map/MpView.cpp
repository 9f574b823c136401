#include "Ui/Windows/Map/MpView.h"

#include "AgentView/AvApi.h"
#include "Base/rtl/Math.h"
#include "Client/Character/ChCli.h"
#include "Client/Mission/MsCli.h"
#include "Client/Party/PyCli.h"
#include "Engine/Map/Map.h"
#include "Events/CharEvents.h"
#include "Events/WindowEvents.h"
#include "Graphics/Image/Font/FntConv.h"
#include "Ui/Game/Common/GmDrag.h"
#include "Ui/Windows/Map/MpFlags.h"
#include "Ui/Windows/Map/MpGround.h"
#include "Ui/Windows/Map/MpSigns.h"

#include <algorithm>
#include <cmath>

// --- Arithmetic ---

Vec2 MpScale::ToScreen(Vec2 point) const
{
    return {screen.x0 + (point.x - world.x0) / (world.x1 - world.x0) * (screen.x1 - screen.x0),
            screen.y0 + (point.y - world.y0) / (world.y1 - world.y0) * (screen.y1 - screen.y0)};
}

Vec2 MpScale::ToWorld(Vec2 point) const
{
    return MpScale{screen, world}.ToScreen(point);
}

bool MpScale::Shows(Vec2 point) const
{
    return point.x >= world.x0 && point.x < world.x1 && point.y >= world.y0 && point.y < world.y1;
}

MpScale MpScaleFit(const Rect& world, const Rect& screen)
{
    const float width = screen.x1 - screen.x0, height = screen.y1 - screen.y0;
    const float unit = std::max((world.x1 - world.x0) / width, (world.y1 - world.y0) / height);
    const Vec2 middle = {(world.x0 + world.x1) / 2, (world.y0 + world.y1) / 2},
               half = {width * unit / 2, height * unit / 2};
    return {{middle.x - half.x, middle.y - half.y, middle.x + half.x, middle.y + half.y}, screen};
}

MpScale MpScaleEnlarge(const MpScale& scale, Vec2 screen, float factor)
{
    const Vec2 at = scale.ToWorld(screen);
    const auto move = [factor](float edge, float fixed) { return fixed + (edge - fixed) / factor; };
    return {{move(scale.world.x0, at.x), move(scale.world.y0, at.y), move(scale.world.x1, at.x),
             move(scale.world.y1, at.y)},
            scale.screen};
}

Vec2 MpScaleToEdge(const MpScale& scale, Vec2 screen, float margin)
{
    const Vec2 middle = {(scale.screen.x0 + scale.screen.x1) / 2, (scale.screen.y0 + scale.screen.y1) / 2};
    const Vec2 way = screen - middle;
    const float width = (scale.screen.x1 - scale.screen.x0) / 2 - margin,
                height = (scale.screen.y1 - scale.screen.y0) / 2 - margin;
    const float part = std::max({1.0f, std::abs(way.x) / width, std::abs(way.y) / height});
    return middle + way / part;
}

// --- The frame ---

namespace
{
constexpr float RANGE = 2600;     // that is seen around the player
constexpr float DRAWN_SECONDS = 5;
constexpr float STEP = 16;     // between the points that the server passes on
constexpr size_t MOST_DRAWN = 2000;
constexpr uint32_t GROUND_LAYER = 1, SIGN_LAYER = 2;

Vec2 PointOf(const CompassPoint& point)
{
    return {static_cast<float>(point.x) * STEP, static_cast<float>(point.y) * STEP};
}

bool IsIn(PartyId party, AgentId agent)
{
    if (party == PartyId{})
        return false;
    const PlayerId player = AvCharGetPlayerNumber(agent);
    return player != PlayerId{} ? PyCliRosterFindPlayer(party, player) : PyCliRosterFindAgent(party, agent);
}

MpSign SignOf(const CharCliMarker& marker)
{
    const auto sign = static_cast<MpSign>(marker.sign);
    return sign > MpSign::PARTY && sign <= MpSign::SIGNAL ? sign : MpSign::MARKER;
}

class View : public CtlInstance
{
public:
    void Create();
    void Build(const FrBuildMsg& in);
    void Tick(const FrTickMsg& in);
    void SeeMore() { m_isGroundOld = IsWhole(); }

    // --- What is written beside the signs ---
    void ReadMarker(const MarkerChanged& in);
    void TakeText(const FrTextMsg& in);

    // --- Lines and signals of the party ---
    void AddLine(const CompassDrawn& in);
    void AddSignal(const CompassPinged& in) { Draw(PointOf(in.point), PointOf(in.point)); }

    // --- The mouse ---
    void Press(const FrPressMsg& in);
    void Move(const FrMouseMoveMsg& in) { MovePen({in.x, in.y}); }
    void Release(const FrReleaseMsg& in);
    void Wheel(const FrWheelMsg& in);
    void Judge(FrDragOverMsg& in)
    {
        if (in.As<MpDragFlag>())
            in.answer = GM_DRAG_TAKEN;
    }
    void Drop(const FrDropMsg& in);

private:
    struct Line     // a signal has no length
    {
        Vec2 from, to;
        float seconds;
    };
    struct Person
    {
        AgentId agent;
        Vec2 place;     // on the screen
    };
    struct Label
    {
        uint32_t marker;
        std::u16string text;
    };

    bool IsWhole() const { return FrTestStyle(Frame(), MP_VIEW_WHOLE) != 0; }
    void DrawGround();
    void Aim();
    void Draw(Vec2 from, Vec2 to)
    {
        if (m_lines.size() < MOST_DRAWN)
            m_lines.push_back({from, to, DRAWN_SECONDS});
    }
    void MovePen(Vec2 mouse);
    void Send(size_t kept);

    void AddGround();
    void AddTrail();
    void AddLines();
    void AddPeople();
    void AddPlaces();
    void AddSelf();

    MpGround m_ground;
    bool m_isGroundOld = false;
    MpQuads m_groundQuad;
    MpSigns m_signs;
    MpScale m_scale{{0, 0, 1, 1}, {0, 0, 1, 1}};
    std::vector<Line> m_lines;
    std::vector<Person> m_people;
    std::vector<Label> m_labels;

    std::vector<CompassPoint> m_drawn;     // by the mouse, and not yet sent
    bool m_isDrawing = false;
    bool m_isLong = false;     // a piece of the line is sent already
    uint32_t m_stroke = 0;
    Vec2 m_pen;     // on the screen
};

void View::Create()
{
    FrSetMouseMask(Frame(), FR_MOUSE_LEFT | FR_MOUSE_HOVER | FR_MOUSE_DROP | (IsWhole() ? FR_MOUSE_WHEEL : 0u));
    m_ground.Draw();
    DrawGround();
    if (IsWhole())
        for (const CharCliMarker& marker : CharCliMarkerEnum())
            ReadMarker({marker.marker});
}

void View::DrawGround()
{
    m_isGroundOld = false;
    if (const HGrTexture ground = m_ground.Show(IsWhole()))
        m_groundQuad.SetTexture(ground);
    FrInvalidate(Frame());
}

void View::Build(const FrBuildMsg& in)
{
    constexpr uint32_t BACK = 0xC0141A21;
    if (in.Has(0))
        FrContentAddModel(Frame(), FrModelColorMaterial(BACK), in.rect, 0);
    if (in.Has(GROUND_LAYER))
        m_groundQuad.Build(Frame(), GROUND_LAYER);
    if (in.Has(SIGN_LAYER))
        m_signs.Build(Frame(), SIGN_LAYER);
    if (!in.Has(FR_LAYER_TEXT))
        return;
    for (const Label& label : m_labels)
    {
        constexpr float BELOW = 10, WIDTH = 120, HEIGHT = 40;
        const CharCliMarker* marker = CharCliMarkerGet(label.marker);
        if (!marker || !m_scale.Shows(marker->place.Point()))
            continue;
        const Vec2 at = m_scale.ToScreen(marker->place.Point());
        FrContentAddText(Frame(), {.text = label.text,
                                   .rect = {at.x - WIDTH / 2, at.y - BELOW - HEIGHT, at.x + WIDTH / 2, at.y - BELOW},
                                   .flags = FR_TEXT_CENTRE,
                                   .effects = FNT_EFFECT_SHADOW});
    }
}

// --- What is seen, anew for each picture ---

void View::Tick(const FrTickMsg& in)
{
    for (Line& line : m_lines)
        line.seconds -= in.seconds;
    std::erase_if(m_lines, [](const Line& line) { return line.seconds <= 0; });
    if (!FrIsVisible(Frame()))
        return;
    if (m_isGroundOld)
        DrawGround();
    Aim();

    m_groundQuad.Clear();
    AddGround();
    m_groundQuad.Show();

    m_signs.Clear();
    AddTrail();
    AddLines();
    AddPeople();
    AddPlaces();
    AddSelf();
    m_signs.Show();
}

void View::Aim()
{
    const FrArea size = FrGetSize(Frame());
    const Rect screen = {0, 0, std::max(size.width, 1.0f), std::max(size.height, 1.0f)};
    if (IsWhole())
    {
        if (m_scale.screen != screen)
        {
            const Rect map = MapGetRect();
            m_scale = MpScaleFit(map.x1 > map.x0 && map.y1 > map.y0 ? map : Rect{0, 0, 1, 1}, screen);
            FrInvalidateMask(Frame(), 1 << FR_LAYER_TEXT);
        }
        return;
    }
    const Vec3 place = AvAgentGetPosition(CharCliPlayerGetAgent());
    m_scale = MpScaleFit({place.x - RANGE, place.y - RANGE, place.x + RANGE, place.y + RANGE}, screen);
}

void View::AddGround()
{
    const Rect& map = m_ground.Map();
    const Rect seen = {std::max(map.x0, m_scale.world.x0), std::max(map.y0, m_scale.world.y0),
                       std::min(map.x1, m_scale.world.x1), std::min(map.y1, m_scale.world.y1)};
    if (seen.x0 >= seen.x1 || seen.y0 >= seen.y1)
        return;
    const Vec2 low = m_scale.ToScreen({seen.x0, seen.y0}), high = m_scale.ToScreen({seen.x1, seen.y1});
    m_groundQuad.Add({low.x, low.y, high.x, high.y}, m_ground.Find(seen));
}

void View::AddTrail()
{
    constexpr float CELL = 1152, PARTS = 63, WIDTH = 3;
    constexpr uint32_t COLOR = 0xFF806A4C, BITS = 6, MASK = 63;
    const AvTrailGrid trail = AvGetTrailGrid();
    const Rect map = MapGetRect();
    for (uint32_t row = 0; row < trail.rows; ++row)
        for (uint32_t column = 0; column < trail.columns; ++column)
        {
            const uint32_t cell = trail.cells[row * trail.columns + column];
            const auto placeOf = [](uint32_t index, uint32_t part)
            { return (static_cast<float>(index) + static_cast<float>(part & MASK) / PARTS) * CELL; };
            const Vec2 point = {map.x0 + placeOf(column, cell), map.y0 + placeOf(row, cell >> BITS)};
            if (cell && m_scale.Shows(point))
                m_signs.Add(MpSign::PLAIN, m_scale.ToScreen(point), WIDTH, COLOR);
        }
}

void View::AddLines()
{
    constexpr float WIDTH = 3, SIGNAL = 26;
    constexpr uint32_t COLOR = 0xFFF0B040;
    for (const Line& line : m_lines)
        if (!m_scale.Shows(line.from) || !m_scale.Shows(line.to))
            continue;
        else if (line.from == line.to)
            m_signs.Add(MpSign::SIGNAL, m_scale.ToScreen(line.from), SIGNAL * (1 + 0.25f * std::sin(line.seconds * 8)));
        else
            m_signs.AddLine(m_scale.ToScreen(line.from), m_scale.ToScreen(line.to), WIDTH, COLOR);
}

void View::AddPeople()
{
    constexpr uint32_t EVERYBODY = 0xDB;
    constexpr float USUAL = 8, PARTY = 11;
    const AgentId own = CharCliPlayerGetAgent();
    const PartyId party = PyCliGetOwnPartyId();
    m_people.clear();
    for (const AgentId agent : AvQueryRect(m_scale.world, EVERYBODY))
    {
        const Vec3 place = AvAgentGetPosition(agent);
        if (agent == own || !m_scale.Shows({place.x, place.y}))
            continue;
        const bool isDead = AvCharGetFlags(agent) & CHAR_DEAD;
        m_people.push_back({agent, m_scale.ToScreen({place.x, place.y})});
        m_signs.Add(isDead ? MpSign::DEAD : MpSign::COLORED, m_people.back().place, IsIn(party, agent) ? PARTY : USUAL,
                    isDead ? MpSigns::WHITE : AvCharGetNameColor(agent, false));
    }
}

void View::AddPlaces()
{
    constexpr float SIZE = 18, MARGIN = 8, POLE = 0.35f;
    for (const CharCliMarker& marker : CharCliMarkerEnum())
        if (m_scale.Shows(marker.place.Point()))
            m_signs.Add(SignOf(marker), m_scale.ToScreen(marker.place.Point()), SIZE);
    for (uint32_t flag = 0; flag < MP_FLAGS; ++flag)
        if (const Vec2 place = MpFlagGetPlace(flag).Point(); m_scale.Shows(place))
            m_signs.Add(static_cast<MpSign>(uint32_t(MpSign::FLAG) + flag),
                        m_scale.ToScreen(place) + Vec2{0, SIZE * POLE}, SIZE);
    const CharCliActiveQuest quest = CharCliQuestGetActive();
    if (quest.quest != QuestId{} && quest.map == MsCliGetMapId() && std::isfinite(quest.place.x) &&
        std::isfinite(quest.place.y))
        m_signs.Add(MpSign::QUEST, MpScaleToEdge(m_scale, m_scale.ToScreen(quest.place.Point()), MARGIN), SIZE);
}

void View::AddSelf()
{
    constexpr float SIZE = 20;
    const AgentId own = CharCliPlayerGetAgent();
    const Vec3 place = AvAgentGetPosition(own);
    Vec2 facing = AvAgentGetFacing(own);
    if (AvAgentIsValid(own) && m_scale.Shows({place.x, place.y}) && Vec2NormalizeInPlace(facing))
        m_signs.Add(MpSign::SELF, m_scale.ToScreen({place.x, place.y}), SIZE, MpSigns::WHITE, facing);
}

// --- What is written beside the signs ---

void View::ReadMarker(const MarkerChanged& in)
{
    if (!IsWhole())
        return;
    std::erase_if(m_labels, [&](const Label& label) { return label.marker == in.marker; });
    if (const CharCliMarker* marker = CharCliMarkerGet(in.marker); marker && !marker->text.empty())
        FrTextRequest(Frame(), CodedText(marker->text.c_str()), in.marker);
    FrInvalidateMask(Frame(), 1 << FR_LAYER_TEXT);
}

void View::TakeText(const FrTextMsg& in)
{
    std::erase_if(m_labels, [&](const Label& label) { return label.marker == in.cookie; });
    m_labels.push_back({in.cookie, in.text});
    FrInvalidateMask(Frame(), 1 << FR_LAYER_TEXT);
}

// --- Lines and signals ---

void View::AddLine(const CompassDrawn& in)
{
    for (size_t i = 1; i < in.points.size(); ++i)
        Draw(PointOf(in.points[i - 1]), PointOf(in.points[i]));
}

// Each piece begins where the one before has ended.
void View::Send(size_t kept)
{
    CharCliCompassSendDrawing(m_stroke, m_drawn);
    m_drawn.erase(m_drawn.begin(), m_drawn.end() - static_cast<ptrdiff_t>(kept));
}

// --- The mouse ---

void View::Press(const FrPressMsg& in)
{
    constexpr float NEAR = 7;
    if (in.button != OsMouseButton::LEFT)
        return;
    const Vec2 mouse = {in.x, in.y};
    const auto distance = [&](const Vec2& place) { return Vec2LengthSquared(place - mouse); };
    if (MsCliGetFlag4())
    {
        const std::span<const CharCliMarker> markers = CharCliMarkerEnum();
        const auto nearest = std::ranges::min_element(
            markers, {}, [&](const CharCliMarker& marker) { return distance(m_scale.ToScreen(marker.place.Point())); });
        if (nearest != markers.end())
            CharCliMarkerSelect(nearest->marker);
        return;
    }
    const auto person =
        std::ranges::min_element(m_people, {}, [&](const Person& person) { return distance(person.place); });
    if (person != m_people.end() && distance(person->place) < NEAR * NEAR)
        return (void)GamePost(
            AgentChosen{in.isDouble ? CHOSEN_BY_CLICK | CHOSEN_TWICE : CHOSEN_BY_CLICK, person->agent});
    ++m_stroke;
    m_isDrawing = true;
    m_isLong = false;
    m_drawn.clear();
    MovePen(mouse);
}

void View::MovePen(Vec2 mouse)
{
    constexpr float SHORTEST = 4;
    constexpr size_t PIECE = 16;
    if (!m_isDrawing || (!m_drawn.empty() && Vec2LengthSquared(mouse - m_pen) < SHORTEST * SHORTEST))
        return;
    m_pen = mouse;
    const Vec2 point = m_scale.ToWorld(mouse) / STEP;
    const auto cell = [](float value) { return static_cast<int32_t>(std::clamp(value, -32768.0f, 32767.0f)); };
    m_drawn.push_back({cell(point.x), cell(point.y)});
    if (m_drawn.size() < PIECE)
        return;
    Send(1);
    m_isLong = true;
}

void View::Release(const FrReleaseMsg& in)
{
    if (in.button != OsMouseButton::LEFT || !std::exchange(m_isDrawing, false))
        return;
    if (m_drawn.size() > 1 || !m_isLong)     // else it would be a signal
        Send(0);
}

void View::Wheel(const FrWheelMsg& in)
{
    constexpr float STEP_FACTOR = 1.25f, MOST = 12;
    const Rect map = MapGetRect();
    const MpScale all = MpScaleFit(map, m_scale.screen);
    const float width = all.world.x1 - all.world.x0;
    const MpScale next = MpScaleEnlarge(m_scale, {in.x, in.y}, in.delta > 0 ? STEP_FACTOR : 1 / STEP_FACTOR);
    const float zoom = width / (next.world.x1 - next.world.x0);
    if (zoom <= MOST)
        m_scale = zoom > 1 ? next : all;
    FrInvalidateMask(Frame(), 1 << FR_LAYER_TEXT);
}

void View::Drop(const FrDropMsg& in)
{
    const auto* drag = in.As<MpDragFlag>();
    if (!drag)
        return;
    const Vec2 point = m_scale.ToWorld({in.x, in.y});
    MpFlagPlace(drag->flag, {point.x, point.y});
}

constexpr FrRow<View> ROWS[] = {
    FrOn<FrCreateMsg, &View::Create>,
    FrOn<FrBuildMsg, &View::Build>,
    FrOn<FrTextMsg, &View::TakeText>,
    FrHear<FrTickMsg, &View::Tick>,
    // the game
    FrHear<ExploredMapChanged, &View::SeeMore>,
    FrHear<MarkerChanged, &View::ReadMarker>,
    FrHear<CompassDrawn, &View::AddLine>,
    FrHear<CompassPinged, &View::AddSignal>,
    // the mouse
    FrOn<FrPressMsg, &View::Press>,
    FrOn<FrMouseMoveMsg, &View::Move>,
    FrOn<FrReleaseMsg, &View::Release>,
    FrOn<FrWheelMsg, &View::Wheel>,
    FrOn<FrDragOverMsg, &View::Judge>,
    FrOn<FrDropMsg, &View::Drop>,
};
}

constinit const FrClass MpViewProc = {.rows = ROWS};
