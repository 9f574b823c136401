#include "Ui/Game/Map/MpView.h"

#include "AgentView/AvApi.h"
#include "Base/rtl/Math.h"
#include "Client/Character/ChCli.h"
#include "Client/Mission/MsCli.h"
#include "Engine/Map/Map.h"
#include "Events/WindowEvents.h"
#include "Graphics/Image/Font/FntConv.h"
#include "Ui/Game/Map/MpDrawing.h"
#include "Ui/Game/Map/MpFlags.h"
#include "Ui/Game/Map/MpGround.h"
#include "Ui/Game/Map/MpMarks.h"
#include "Ui/Game/Shared/Window/GmDrag.h"

#include <algorithm>

namespace
{
constexpr float RANGE = 2600;     // that is seen around the player
constexpr uint32_t GROUND_LAYER = 1, UNSEEN_LAYER = 2, SIGN_LAYER = 3;

class View : public CtlInstance
{
public:
    void Create();
    void Build(const FrBuildMsg& in);
    void Tick(const FrTickMsg& in);
    void SeeMore() { m_isUnseenOld = IsWhole(); }

    // --- What is written beside the signs ---
    void ReadMarkers()
    {
        for (const CharCliMarker& marker : CharCliMarkerEnum())
            ReadMarker({marker.marker});
    }
    void ReadMarker(const MarkerChanged& in);
    void TakeText(const FrTextMsg& in);

    void AddLine(const CompassDrawn& in) { m_drawing.Take(in); }
    void AddSignal(const CompassPinged& in) { m_drawing.Take(in); }

    // --- The mouse ---
    void Press(const FrPressMsg& in);
    void Move(const FrMouseMoveMsg& in) { m_drawing.Move(m_scale, {in.x, in.y}); }
    void Release(const FrReleaseMsg& in)
    {
        if (in.button == OsMouseButton::LEFT)
            m_drawing.End();
    }
    void Wheel(const FrWheelMsg& in);
    void Judge(FrDragOverMsg& in)
    {
        if (in.As<MpDragFlag>())
            in.answer = GM_DRAG_TAKEN;
    }
    void Drop(const FrDropMsg& in);

private:
    struct Label
    {
        uint32_t marker;
        std::u16string text;
    };

    bool IsWhole() const { return FrTestStyle(Frame(), MP_VIEW_WHOLE) != 0; }
    void DrawUnseen();
    void Aim();
    void Lay(MpQuads& quads, const MpPicture& picture) const;

    MpScale m_scale{{0, 0, 1, 1}, {0, 0, 1, 1}};
    std::shared_ptr<const MpPicture> m_ground = MpGroundGet();
    MpPicture m_unseen;
    bool m_isUnseenOld = false;
    MpQuads m_groundQuad, m_unseenQuad;
    MpSigns m_signs;
    MpDrawing m_drawing;
    std::vector<Label> m_labels;
};

void View::Create()
{
    FrSetMouseMask(Frame(), FR_MOUSE_LEFT | FR_MOUSE_HOVER | FR_MOUSE_DROP | (IsWhole() ? FR_MOUSE_WHEEL : 0u));
    if (m_ground->texture)
        m_groundQuad.SetTexture(m_ground->texture.get());
    if (!IsWhole())
        return;
    DrawUnseen();
    ReadMarkers();
}

void View::DrawUnseen()
{
    m_isUnseenOld = false;
    m_unseen = MpGroundMakeUnseen();
    if (m_unseen.texture)
        m_unseenQuad.SetTexture(m_unseen.texture.get());
    FrInvalidate(Frame());
}

void View::Build(const FrBuildMsg& in)
{
    constexpr uint32_t BACK = 0xC0141A21;
    if (in.Has(0))
        FrContentAddModel(Frame(), FrModelColorMaterial(BACK), in.rect, 0);
    if (in.Has(GROUND_LAYER))
        m_groundQuad.Build(Frame(), GROUND_LAYER);
    if (in.Has(UNSEEN_LAYER))
        m_unseenQuad.Build(Frame(), UNSEEN_LAYER);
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
    m_drawing.Fade(in.seconds);
    if (!FrIsVisible(Frame()))
        return;
    if (m_isUnseenOld)
        DrawUnseen();
    Aim();

    Lay(m_groundQuad, *m_ground);
    Lay(m_unseenQuad, m_unseen);

    m_signs.Clear();
    m_drawing.Add(m_signs, m_scale);
    MpMarksAdd(m_signs, m_scale);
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

void View::Lay(MpQuads& quads, const MpPicture& picture) const
{
    quads.Clear();
    const Rect& map = picture.map;
    const Rect seen = {std::max(map.x0, m_scale.world.x0), std::max(map.y0, m_scale.world.y0),
                       std::min(map.x1, m_scale.world.x1), std::min(map.y1, m_scale.world.y1)};
    if (seen.x0 < seen.x1 && seen.y0 < seen.y1)
    {
        const Vec2 low = m_scale.ToScreen({seen.x0, seen.y0}), high = m_scale.ToScreen({seen.x1, seen.y1});
        quads.Add({low.x, low.y, high.x, high.y}, picture.Find(seen));
    }
    quads.Show();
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

// --- The mouse ---

void View::Press(const FrPressMsg& in)
{
    if (in.button != OsMouseButton::LEFT)
        return;
    const Vec2 mouse = {in.x, in.y};
    if (MsCliIsObserving())
    {
        const auto distance = [&](const CharCliMarker& marker)
        { return Vec2LengthSquared(m_scale.ToScreen(marker.place.Point()) - mouse); };
        const std::span<const CharCliMarker> markers = CharCliMarkerEnum();
        if (const auto nearest = std::ranges::min_element(markers, {}, distance); nearest != markers.end())
            CharCliMarkerSelect(nearest->marker);
    }
    else if (const AgentId person = MpMarksFindPerson(m_scale, mouse); person != AgentId{})
        GamePost(AgentChosen{in.isDouble ? CHOSEN_BY_CLICK | CHOSEN_TWICE : CHOSEN_BY_CLICK, person});
    else
        m_drawing.Begin(m_scale, mouse);
}

void View::Wheel(const FrWheelMsg& in)
{
    constexpr float STEP_FACTOR = 1.25f, MOST = 12;
    const Rect map = MapGetRect();
    const MpScale all = MpScaleFit(map, m_scale.screen);
    const float width = all.world.x1 - all.world.x0;
    MpScale next = MpScaleEnlarge(m_scale, {in.x, in.y}, in.delta > 0 ? STEP_FACTOR : 1 / STEP_FACTOR);
    // Nothing beside the map is shown in place of a part of it.
    const auto keepWithin = [](float& low, float& high, float least, float most)
    {
        const float way = std::max(least - low, 0.0f) + std::min(most - high, 0.0f);
        low += way;
        high += way;
    };
    keepWithin(next.world.x0, next.world.x1, all.world.x0, all.world.x1);
    keepWithin(next.world.y0, next.world.y1, all.world.y0, all.world.y1);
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
    FrHear<FrFontTableMsg, &View::ReadMarkers>,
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
