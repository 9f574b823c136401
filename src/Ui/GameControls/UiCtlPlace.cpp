#include "Ui/GameControls/UiCtlPlace.h"

#include "Base/rtl/Polygon.h"
#include "Events/ControlEvents.h"
#include "Events/PrefEvents.h"
#include "Graphics/Core/GrFont.h"
#include "Graphics/Image/Font/FntConv.h"
#include "Platform/Pref/PrApi.h"

namespace
{
// Where each grip stands, as parts of the handle's width and height.
struct Grip
{
    FrZone zone;
    float x, y;
};
constexpr Grip GRIPS[] = {
    {FrZone::TOP_LEFT, 0, 1}, {FrZone::TOP_RIGHT, 1, 1}, {FrZone::BOTTOM_RIGHT, 1, 0}, {FrZone::BOTTOM_LEFT, 0, 0},
    {FrZone::TOP, 0.5f, 1},   {FrZone::RIGHT, 1, 0.5f},  {FrZone::BOTTOM, 0.5f, 0},    {FrZone::LEFT, 0, 0.5f},
};

Rect FindGrip(const Grip& grip, FrArea handle)
{
    constexpr float HALF = 4;
    const float x = grip.x * handle.width, y = grip.y * handle.height;
    return {x - HALF, y - HALF, x + HALF, y + HALF};
}

void Place(FrameId frame, const Rect& rect)
{
    const FrArea parent = FrGetMetrics(frame).parent;
    FrSetPlacementEx(
        frame, rect,
        PrChooseAnchors({rect.x0, rect.y0}, {rect.x1 - rect.x0, rect.y1 - rect.y0}, {parent.width, parent.height}));
}

Rect RectOf(const FrMetrics& metrics)
{
    return RectFromPosSize(metrics.position, {metrics.size.width, metrics.size.height});
}

class PlaceHandle : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in)
    {
        m_target = in.Get<UiCtlPlaceTarget>();
        PrGetWindowPlacement(m_target.window, &m_before);
        Follow();
    }

    // --- Looks ---

    void Build(const FrBuildMsg& in);
    void Redraw() { FrInvalidate(Frame()); }

    // --- The mouse and the keys ---

    FrFlow Hit(FrEdgeHitMsg& in);
    void ChangeZone(const FrZoneMsg& in);
    void KeyDown(const FrKeyDownMsg& in);
    void BeginDrag()
    {
        m_isDragged = true;
        EndWaiting();
    }
    void EndDrag()
    {
        m_isDragged = false;
        Follow();
        Save();
    }

    // --- The window ---

    void Placed(const FrPlacedMsg& in);
    void Follow();
    void ChangePlacement(const PlacementChanged& in)
    {
        if (in.row == m_target.window)
            Await();
    }

    // --- The player's customising ---

    void End() { FrDestroy(Frame()); }
    void Show(const OptionsPageShown& in) { FrShow(Frame(), in.isCustomising); }

private:
    FrTextLayoutRequest WithRoom(FrTextLayoutRequest label) const;
    FrameId Target() const { return FrGetChild(FrGetParent(Frame()), m_target.child); }

    // The window gets its size or another place with the next picture.
    void Await()
    {
        m_isWaiting = true;
        FrMsgSubscribe<FrTickMsg>(*this);
    }
    void EndWaiting()
    {
        if (std::exchange(m_isWaiting, false))
            FrMsgUnsubscribe<FrTickMsg>(*this);
    }
    void Save() const
    {
        PrWindowPlacement placement;
        PrWindowPlacementFromFrame(m_target.window, FrGetPlacementRecord(Target()), &placement);
        PrSetWindowPlacement(m_target.window, placement);
    }

    UiCtlPlaceTarget m_target;
    PrWindowPlacement m_before{};     // when the handle came
    FrZone m_zone = FrZone::NONE;     // that was dragged last
    bool m_isDragged = false, m_isWaiting = false;
};

void PlaceHandle::Follow()
{
    const FrMetrics target = FrGetMetrics(Target());
    if (target.size.width <= 0 || target.size.height <= 0)
        return Await();
    Place(Frame(), RectOf(target));
    EndWaiting();
}

// The window takes the place to which the handle is dragged; else it keeps its own, whatever the screen does. If it needs
// another size, the edges stay that aren't dragged.
void PlaceHandle::Placed(const FrPlacedMsg& in)
{
    if (m_isWaiting)
        return;
    if (!m_isDragged)
        return Await();
    const FrArea handle = {in.rect.x1 - in.rect.x0, in.rect.y1 - in.rect.y0};
    FrArea size = FrMeasure(Target(), handle);
    if (size.width == 0)
        size.width = handle.width;
    if (size.height == 0)
        size.height = handle.height;
    const FrArea least = FrGetMinSize(Target());
    size = {std::max(size.width, least.width), std::max(size.height, least.height)};

    const bool isLeft = m_zone == FrZone::TOP_LEFT || m_zone == FrZone::BOTTOM_LEFT || m_zone == FrZone::LEFT;
    const bool isTop = m_zone == FrZone::TOP_LEFT || m_zone == FrZone::TOP_RIGHT || m_zone == FrZone::TOP;
    const float x = isLeft ? in.rect.x1 - size.width : in.rect.x0, y = isTop ? in.rect.y0 : in.rect.y1 - size.height;
    Place(Target(), {x, y, x + size.width, y + size.height});
    FrInvalidateMask(Frame(), 1);
}

void PlaceHandle::Build(const FrBuildMsg& in)
{
    constexpr uint32_t YELLOW = 0xFFFFFF00, WHITE = 0xFFFFFFFF, GREY = 0xFFC8C8C8;
    constexpr uint32_t LABEL_LAYER = 3;
    const bool isFocused = FrHasKeyFocus(Frame());
    if (in.mask & 1)
    {
        const uint32_t color = isFocused ? YELLOW : in.hovered != FrZone::NONE ? WHITE : GREY;
        const FrMetrics target = FrGetMetrics(Target());
        const Rect rect = RectFromPosSize(FrMapPoint(FrGetParent(Frame()), target.position, Frame()),
                                          {target.size.width, target.size.height});
        FrContentAddRect(Frame(), rect, color, 0);

        constexpr float NEAR = 8;
        constexpr uint32_t DASHES = 0x0F0F0F0F;
        if (Vec2LengthSquared(Vec2{rect.x1, rect.y1} - Vec2{in.outer.x1, in.outer.y1}) > NEAR * NEAR)
            FrContentAddRect(Frame(), in.outer, color, 0, DASHES);
        if (isFocused)
            for (const Grip& grip : GRIPS)
                FrContentAddRect(Frame(), FindGrip(grip, {in.outer.x1, in.outer.y1}), color, 0);
    }
    if (in.Has(LABEL_LAYER))
        FrContentAddText(Frame(),
                         WithRoom({.text = FrGetLabel(Target()),
                                   .rect = {in.rect.x0 + 1, in.rect.y0 + 1, in.rect.x1 - 1, in.rect.y1 - 1},
                                   .effects = FNT_EFFECT_GLOW,
                                   .color = YELLOW}),
                         LABEL_LAYER);
}

// A label that is too long for its part goes on beside it, but not off the screen.
FrTextLayoutRequest PlaceHandle::WithRoom(FrTextLayoutRequest label) const
{
    if (FrTextLayout(Frame(), label, nullptr).consumed >= label.text.size())
        return label;
    const float top = label.rect.y1;
    label.flags = FR_TEXT_SINGLE_LINE;
    label.rect = {0, 0, GR_FONT_ANY_WIDTH, FR_TEXT_ANY_HEIGHT};
    const FrArea needed = FrTextMeasure(Frame(), label);
    const FrameId parent = FrGetParent(Frame());
    const float room = FrGetSize(parent).width - FrMapPoint(Frame(), {}, parent).x,
                x = std::min(1.0f, room - needed.width);
    label.rect = {x, top - needed.height, x + needed.width, top};
    return label;
}

FrFlow PlaceHandle::Hit(FrEdgeHitMsg& in)
{
    const auto isHit = [&](const Grip& grip) { return RectContainsPoint(FindGrip(grip, in), {in.x, in.y}); };
    if (const auto grip = std::ranges::find_if(GRIPS, isHit); grip != std::end(GRIPS))
        in.zone = grip->zone;
    else if (RectContainsPoint({0, 0, in.width, in.height}, {in.x, in.y}))
        in.zone = FrZone::CAPTION;
    return FrFlow::STOP;
}

void PlaceHandle::ChangeZone(const FrZoneMsg& in)
{
    constexpr uint32_t ALT = 1 << KEY_ALT;
    if (in.active == FrZone::CAPTION && in.modifiers & ALT)
    {
        const bool isVisible = PrIsWindowVisible(m_target.window);
        PrSetWindowPlacement(m_target.window, m_before);
        PrSetWindowVisible(m_target.window, isVisible);
    }
    if (in.active != FrZone::NONE)
    {
        FrSetKeyFocus(Frame());
        m_zone = in.active;
    }
    FrInvalidateMask(Frame(), 1);
}

void PlaceHandle::KeyDown(const FrKeyDownMsg& in)
{
    const float step = FrGetPixelSize();
    Vec2 travel{};
    switch (in.key)
    {
    case KEY_DOWN:
        travel.y = -step;
        break;
    case KEY_LEFT:
        travel.x = -step;
        break;
    case KEY_RIGHT:
        travel.x = step;
        break;
    case KEY_UP:
        travel.y = step;
        break;
    case KEY_ESCAPE:     // the next one closes the options
        FrSetKeyFocus({});
        return;
    default:
        return;
    }
    const Rect rect = RectOf(FrGetMetrics(Target())) + Rect{travel.x, travel.y, travel.x, travel.y};
    Place(Target(), rect);
    Place(Frame(), rect);
    Save();
}

constexpr FrRow<PlaceHandle> ROWS[] = {
    FrOn<FrCreateMsg, &PlaceHandle::Create>,
    FrOn<FrBuildMsg, &PlaceHandle::Build>,
    FrOn<FrFocusMsg, &PlaceHandle::Redraw>,
    FrOn<FrEdgeHitMsg, &PlaceHandle::Hit>,
    FrOn<FrZoneMsg, &PlaceHandle::ChangeZone>,
    FrOn<FrKeyDownMsg, &PlaceHandle::KeyDown>,
    FrOn<FrPlacedMsg, &PlaceHandle::Placed>,
    FrOn<FrMoveMsg, &PlaceHandle::BeginDrag>,
    FrOn<FrResizeMsg, &PlaceHandle::BeginDrag>,
    FrOn<FrMoveEndMsg, &PlaceHandle::EndDrag>,
    FrOn<FrResizeEndMsg, &PlaceHandle::EndDrag>,
    FrHearWhile<FrTickMsg, &PlaceHandle::Follow>,
    FrHear<PlacementChanged, &PlaceHandle::ChangePlacement>,
    FrHear<CustomisingEnded, &PlaceHandle::End>,
    FrHear<OptionsPageShown, &PlaceHandle::Show>,
};
}

constinit const FrClass UiCtlPlaceProc = {.rows = ROWS, .style = FR_STYLE_WINDOW};
