#include "AgentView/AvFiles.h"
#include "AgentView/AvInt.h"
#include "Graphics/Core/GrTex.h"

#include <algorithm>
#include <cmath>

namespace
{
constexpr float RADIUS = 32;

// Seconds since a decal was added.
struct Kind
{
    float lifetime, fadedIn, fadesOut;
    uint8_t opacity;
};
constexpr Kind KINDS[] = {{180, 1, 160, 255}, {30, 0, 20, 128}};
static_assert(std::size(KINDS) == AV_DECAL_KINDS);

struct Decal
{
    uint32_t kind;
    Owned<HMapOverlay> overlay;
    float age = 0;
};
struct State
{
    std::vector<Decal> decals;
    Owned<HGrTexture> texture;
};
State s_state;

uint8_t OpacityOf(const Decal& decal)
{
    const Kind& kind = KINDS[decal.kind];
    const float in = kind.fadedIn > 0 ? decal.age / kind.fadedIn : 1;
    const float out = (kind.lifetime - decal.age) / (kind.lifetime - kind.fadesOut);
    return static_cast<uint8_t>(std::lround(std::clamp(std::min(in, out), 0.0f, 1.0f) * kind.opacity));
}
}

void AvDecalAdd(uint32_t kind, const PathPos& place, const Vec2& direction)
{
    if (!ED_CHECK(kind < AV_DECAL_KINDS))
        return;
    const MapOverlayLayer layer{s_state.texture.get(), MAP_OVERLAY_TINTED};
    Decal& decal = s_state.decals.emplace_back(Decal{kind, Owned<HMapOverlay>(MapOverlayCreate(RADIUS, {&layer, 1}))});
    MapOverlayUpdate(decal.overlay.get(), place, direction);
    MapOverlaySetAlpha(decal.overlay.get(), OpacityOf(decal));
}

void AvDecalStartup()
{
    s_state.texture.reset(GrTextureLoad(FILE_BLOB_SHADOW, GR_TEX_ONE_LEVEL));
}

void AvDecalUpdate(float seconds)
{
    for (Decal& decal : s_state.decals)
    {
        decal.age += seconds;
        MapOverlaySetAlpha(decal.overlay.get(), OpacityOf(decal));
    }
    std::erase_if(s_state.decals, [](const Decal& decal) { return decal.age > KINDS[decal.kind].lifetime; });
}

void AvDecalShutdown()
{
    s_state = {};
}
