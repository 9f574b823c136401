#include "Engine/Map/MapOverlay.h"

#include "Base/rtl/List.h"
#include "Engine/Map/Map.h"
#include "Engine/Map/MapRecord.h"
#include "Graphics/Core/GrMat.h"
#include "Graphics/Core/GrModel.h"
#include "Graphics/Core/GrTrans.h"

#include <cmath>
#include <numbers>

namespace
{
constexpr uint32_t KEY = HandleKey("ovrl");
constexpr uint32_t SORT_ORDER = 10;     // over the ground and what grows on it, below all that stands there
constexpr uint32_t SUNKEN_ORDER = 4;     // before the water is drawn over it
constexpr float ABOVE_GROUND = 0.5f;
constexpr float FULL_TURN = 2 * std::numbers::pi_v<float>;
constexpr uint32_t ALPHA_SHIFT = 24;

struct Wave
{
    float amount, phase, frequency;
    bool operator==(const Wave&) const = default;

    // From 0 to the amount.
    float At(double seconds) const
    {
        const double angle = (phase + seconds) * FULL_TURN * frequency;
        return static_cast<float>(std::cos(angle) + 1) * amount / 2;
    }
};

struct Layer
{
    Owned<HGrTexture> texture;
    uint32_t flags = 0;
    std::array<float, MAP_OVERLAY_PARAMS> params = {0.5f, 0, 0.5f, 0.1f, 0, 2, std::numbers::pi_v<float> / 4};

    Wave Pulse() const { return {params[0], params[1], params[2]}; }
    Wave Growth() const { return {params[3], params[4], params[5]}; }
    float TurnSpeed() const { return params[6]; }
};
}

class MapOverlay final : public HandleObject
{
public:
    uint32_t color = 0xFFFFFFFF;
    PathPos position;
    Vec2 direction = {0, 1};
    bool isCircle = true;
    bool isHidden = false;
    bool mustRebuild = true;
    bool isSunken = false;     // below the water, at least in part
    float radius = 1;     // half the diagonal of a rectangle
    Rect rect;            // around the position
    Vec2 textureScale;
    float extraScale = 1;
    std::vector<Layer> layers;
    Owned<HGrMaterial> material;
    Owned<HGrModel> model;
    TrnMarking ground;             // on the terrain
    ModelCollisionPatch patch;     // on a prop
    ListLink link;
};

namespace
{
struct State
{
    List<MapOverlay, &MapOverlay::link> overlays;
    double seconds = 0;     // that have passed since there were none
};
State s_state;

MapOverlay* Get(HMapOverlay overlay)
{
    MapOverlay* object = HandleGetObject(overlay, KEY);
    return ED_CHECK(object) ? object : nullptr;
}

// --- Shape and look ---

void SetCircle(MapOverlay& overlay, float radius)
{
    radius = std::max(radius, 1.0f);
    overlay.isCircle = true;
    overlay.radius = radius;
    overlay.rect = RectAround({}, radius);
    overlay.textureScale = {0.5f / radius, 0.5f / radius};
    overlay.mustRebuild = true;
}

void SetRect(MapOverlay& overlay, Rect rect)
{
    rect.x1 = rect.x1 > rect.x0 ? rect.x1 : rect.x0 + 1;
    rect.y1 = rect.y1 > rect.y0 ? rect.y1 : rect.y0 + 1;
    const Vec2 size = {rect.x1 - rect.x0, rect.y1 - rect.y0};
    overlay.isCircle = false;
    overlay.radius = std::sqrt(Vec2LengthSquared(size)) / 2;
    overlay.rect = rect;
    overlay.textureScale = {1 / size.x, -1 / size.y};
    overlay.mustRebuild = true;
}

void MakeMaterial(MapOverlay& overlay)
{
    constexpr uint32_t placed = GR_LAYER_CLAMP_U | GR_LAYER_CLAMP_V | GR_LAYER_TRANSFORM;
    constexpr uint32_t tinted = GR_LAYER_PART_COLOR | GR_LAYER_PART_ALPHA | GR_LAYER_INPUT_MULTIPLIED;
    constexpr int32_t asTheCameraSeesIt = -1;     // the geosets have no texture coordinates
    std::vector<GrMatLayer> layers;
    for (const Layer& layer : overlay.layers)
        layers.push_back({layer.texture.get(), layer.flags & MAP_OVERLAY_DARKENS ? GR_OP_MULTIPLY_INVERSE : GR_OP_BLEND,
                          layer.flags & MAP_OVERLAY_TINTED ? placed | tinted : placed, asTheCameraSeesIt,
                          static_cast<int32_t>(layers.size())});
    overlay.material.reset(
        GrMaterialCreate(layers, GR_MATERIAL_NO_DEPTH_WRITE, overlay.isSunken ? SUNKEN_ORDER : SORT_ORDER));
    if (overlay.model)
        GrModelSetMaterialAll(overlay.model.get(), overlay.material.get());
}

HMapOverlay Create(std::span<const MapOverlayLayer> layers, MapOverlay* overlay)
{
    for (const MapOverlayLayer& layer : layers)
        overlay->layers.push_back({Owned<HGrTexture>(HandleDuplicate(layer.texture)), layer.flags});
    MakeMaterial(*overlay);
    s_state.overlays.Append(*overlay);
    return HandleCreate(overlay, "MapOverlay", KEY);
}

// One colour serves all layers, so those that pulse do it alike.
bool AreSound(const std::vector<Layer>& layers)
{
    const auto isSound = [](const Wave& wave) { return wave.amount > 0 && wave.amount <= 1 && wave.frequency >= 0; };
    const Layer* pulsing = nullptr;
    for (const Layer& layer : layers)
    {
        if (layer.flags & MAP_OVERLAY_GROWS && !isSound(layer.Growth()))
            return false;
        if (!(layer.flags & MAP_OVERLAY_PULSES))
            continue;
        if (!isSound(layer.Pulse()) || (pulsing && pulsing->Pulse() != layer.Pulse()))
            return false;
        pulsing = &layer;
    }
    return true;
}

// --- Each frame ---

// The corners of a rectangle on the map, in order around it.
std::array<Vec2, 4> CornersOf(const MapOverlay& overlay)
{
    const auto place = [&](float x, float y)
    {
        const Vec2& up = overlay.direction;
        return overlay.position.Point() + Vec2{up.y, -up.x} * x + up * y;
    };
    const Rect& r = overlay.rect;
    return {place(r.x0, r.y0), place(r.x1, r.y0), place(r.x1, r.y1), place(r.x0, r.y1)};
}

bool ReachesWater(const MapOverlay& overlay)
{
    const float level = MapGetWaterLevel();
    if (overlay.position.plane)
        return MapGetAltitude(overlay.position) > level;
    return std::ranges::any_of(CornersOf(overlay),
                               [level](const Vec2& corner) { return MapQueryTerrainAltitude(corner) > level; });
}

// True when there is other ground below the overlay than before.
bool FindGround(Map& map, MapOverlay& overlay)
{
    const PathPos& at = overlay.position;
    const std::optional<PathPart> floor = at.plane ? PathGetProp(*map.paths, at.plane) : std::nullopt;
    if (!floor)
    {
        overlay.patch = {};
        return overlay.isCircle ? TrnQueryCircleGeoset(*map.terrain, at.Point(), overlay.radius, overlay.ground)
                                : TrnQueryQuadGeoset(*map.terrain, CornersOf(overlay), overlay.ground);
    }
    overlay.ground = {};
    const Owned<HModel> model = PropsGetModel(*map.props, floor->prop);
    if (!model)
        return std::exchange(overlay.patch, {}).geoset != nullptr;
    const Vec3 point = {at.x, at.y, MapGetAltitude(at, overlay.radius)};
    return ModelBuildCollisionPatch(model.get(), point, floor->part + 1, overlay.radius, overlay.patch);
}

HGrGeoset GeosetOf(const MapOverlay& overlay)
{
    return overlay.ground.geoset ? HGrGeoset(overlay.ground.geoset.get()) : overlay.patch.geoset.get();
}

void Build(Map& map, MapOverlay& overlay)
{
    overlay.mustRebuild = false;
    const bool isSunken = map.showsWater && ReachesWater(overlay);
    if (std::exchange(overlay.isSunken, isSunken) != isSunken)
        MakeMaterial(overlay);
    const HGrGeoset before = GeosetOf(overlay);
    const bool hasChanged = FindGround(map, overlay);
    const HGrGeoset geoset = GeosetOf(overlay);
    if (!geoset)
        return overlay.model.reset();
    // That on the terrain stays the same one, whatever it holds.
    if (!overlay.model || geoset != before || (hasChanged && overlay.patch.geoset))
    {
        const HGrMaterial material = overlay.material.get();
        overlay.model.reset(GrModelCreate(std::span(&geoset, 1), std::span(&material, 1)));
        if (!overlay.model)
            return;
        GrModelSetPartColor(overlay.model.get(), 0, overlay.color);
    }
    GrModelSetTransform(overlay.model.get(), 0, GrMatrixTranslateWorld(GR_MATRIX_IDENTITY, {0, 0, -ABOVE_GROUND}));
}

void Animate(const MapOverlay& overlay, uint32_t index)
{
    const Layer& layer = overlay.layers[index];
    const double seconds = s_state.seconds;
    if (layer.flags & MAP_OVERLAY_PULSES)
    {
        const float alpha = (1 - layer.Pulse().At(seconds)) * static_cast<float>(overlay.color >> ALPHA_SHIFT);
        GrModelSetPartColor(overlay.model.get(), 0,
                            (overlay.color & 0xFFFFFF) | static_cast<uint32_t>(std::lround(alpha)) << ALPHA_SHIFT);
    }

    // From the world to the texture: back to the middle of the shape, turned, and scaled around the texture's middle.
    Vec2 up = overlay.direction;
    if (layer.flags & MAP_OVERLAY_TURNS)
    {
        const auto angle = static_cast<float>(std::fmod(layer.TurnSpeed() * seconds, FULL_TURN));
        up = {std::cos(angle), std::sin(angle)};
    }
    const float growth = layer.flags & MAP_OVERLAY_GROWS ? 1 / std::max(1 - layer.Growth().At(seconds), 0.01f) : 1;
    const Vec2 scale = overlay.textureScale * (overlay.extraScale * growth);
    const Rect& r = overlay.rect;
    GrTransPush(GR_TRANS_TEXTURE);
    GrTransLoadIdentity(GR_TRANS_TEXTURE);
    GrTransTranslate(GR_TRANS_TEXTURE, {0.5f, 0.5f, 0});
    GrTransScaleXyz(GR_TRANS_TEXTURE, {scale.x, scale.y, 1});
    GrTransTranslate(GR_TRANS_TEXTURE, {-(r.x0 + r.x1) / 2, -(r.y0 + r.y1) / 2, 0});
    GrTransRotate(GR_TRANS_TEXTURE, {0, 0, 1}, std::atan2(-up.x, up.y));
    GrTransTranslate(GR_TRANS_TEXTURE, {-overlay.position.x, -overlay.position.y, 0});
    GrTransMultiplyInverse(GR_TRANS_TEXTURE);
    GrModelSetTextureTransform(overlay.model.get(), index);
    GrTransPop(GR_TRANS_TEXTURE);
}
}

HMapOverlay MapOverlayCreate(float radius, std::span<const MapOverlayLayer> layers)
{
    auto* overlay = new MapOverlay;
    SetCircle(*overlay, radius);
    return Create(layers, overlay);
}

HMapOverlay MapOverlayCreateRect(const Rect& rect, std::span<const MapOverlayLayer> layers)
{
    if (!ED_CHECK(rect.x1 > rect.x0 && rect.y1 > rect.y0))
        return nullptr;
    auto* overlay = new MapOverlay;
    SetRect(*overlay, rect);
    return Create(layers, overlay);
}

void MapOverlayUpdate(HMapOverlay handle, const PathPos& position, const Vec2& direction)
{
    MapOverlay* overlay = Get(handle);
    if (!overlay || (overlay->position == position && overlay->direction == direction))
        return;
    overlay->position = position;
    overlay->direction = direction;
    overlay->mustRebuild = true;
}

void MapOverlaySetColor(HMapOverlay handle, uint32_t argb)
{
    MapOverlay* overlay = Get(handle);
    if (!overlay || overlay->color == argb)
        return;
    overlay->color = argb;
    if (overlay->model)
        GrModelSetPartColor(overlay->model.get(), 0, argb);
}

void MapOverlaySetAlpha(HMapOverlay handle, uint8_t alpha)
{
    if (const MapOverlay* overlay = Get(handle))
        MapOverlaySetColor(handle, (overlay->color & 0xFFFFFF) | uint32_t{alpha} << ALPHA_SHIFT);
}

void MapOverlaySetSize(HMapOverlay handle, float radius)
{
    if (MapOverlay* overlay = Get(handle))
        SetCircle(*overlay, radius);
}

void MapOverlaySetRect(HMapOverlay handle, const Rect& rect)
{
    if (MapOverlay* overlay = Get(handle))
        SetRect(*overlay, rect);
}

void MapOverlaySetScale(HMapOverlay handle, float scale)
{
    MapOverlay* overlay = Get(handle);
    if (!overlay || !ED_CHECK(scale > 0 && scale <= 1))
        return;
    overlay->extraScale = 1 / scale;
    overlay->mustRebuild = true;
}

void MapOverlaySetTexture(HMapOverlay handle, uint32_t layer, HGrTexture texture)
{
    MapOverlay* overlay = Get(handle);
    if (!overlay || !ED_CHECK(layer < overlay->layers.size()))
        return;
    overlay->layers[layer].texture.reset(HandleDuplicate(texture));
    MakeMaterial(*overlay);
}

Owned<HGrTexture> MapOverlayGetTexture(HMapOverlay handle, uint32_t layer)
{
    const MapOverlay* overlay = Get(handle);
    if (!overlay || !ED_CHECK(layer < overlay->layers.size()))
        return {};
    return Owned<HGrTexture>(HandleDuplicate(overlay->layers[layer].texture.get()));
}

void MapOverlaySetLayerParams(HMapOverlay handle, std::span<const MapOverlayChange> changes)
{
    MapOverlay* overlay = Get(handle);
    if (!overlay)
        return;
    for (const MapOverlayChange& change : changes)
    {
        const auto param = static_cast<size_t>(change.param);
        if (ED_CHECK(change.layer < overlay->layers.size() && param < MAP_OVERLAY_PARAMS))
            overlay->layers[change.layer].params[param] = change.value;
    }
    ED_CHECK(AreSound(overlay->layers));
}

void MapOverlayHide(HMapOverlay handle)
{
    if (MapOverlay* overlay = Get(handle))
        overlay->isHidden = true;
}

void MapOverlayShow(HMapOverlay handle)
{
    if (MapOverlay* overlay = Get(handle))
        overlay->isHidden = false;
}

void MapOverlaysViewChanged()
{
    for (MapOverlay& overlay : s_state.overlays)
        overlay.mustRebuild = true;
}

void MapOverlaysMapChanged()
{
    for (MapOverlay& overlay : s_state.overlays)
    {
        overlay.model.reset();
        overlay.ground = {};
        overlay.patch = {};
        overlay.mustRebuild = true;
    }
}

void MapOverlaysDraw(float seconds, std::vector<HGrModel>& models)
{
    Map* map = MapGetCurrent();
    if (!map)
        return;
    s_state.seconds = s_state.overlays.IsEmpty() ? 0 : s_state.seconds + seconds;
    for (MapOverlay& overlay : s_state.overlays)
    {
        if (overlay.isHidden || !(overlay.color >> ALPHA_SHIFT))
            continue;
        if (overlay.mustRebuild)
            Build(*map, overlay);
        if (!overlay.model)
            continue;
        for (uint32_t layer = 0; layer < overlay.layers.size(); ++layer)
            Animate(overlay, layer);
        models.push_back(overlay.model.get());
    }
}
