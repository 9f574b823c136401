#include "AgentView/AvStreak.h"

#include "AgentView/AvInt.h"
#include "Graphics/Core/GrBuild.h"
#include "Graphics/Core/GrDyn.h"
#include "Graphics/Core/GrMat.h"
#include "Graphics/Core/GrMatrix.h"
#include "Graphics/Core/GrModel.h"
#include "Graphics/Core/GrTex.h"
#include "Text/Const/ConstColor.h"
#include "Text/Const/ConstEffect.h"

#include <algorithm>
#include <cmath>

namespace
{
constexpr ModelLocationId LOCATION_EDGE{1568802404};     // a model has two of them
constexpr uint32_t PLAIN_TEXTURE = 0xFFC04040;
constexpr uint32_t CATEGORY = 2;     // of what is drawn
constexpr float TEXTURE_STEP = 0.1f;

using Ends = std::array<Vec3, 2>;

// Where the weapon was at a time. The ribbon lies between each and the next.
struct Edge
{
    Ends ends;
    float u;
    std::array<float, 2> alpha;     // 0 to 255
};
struct Vertex
{
    Vec3 position;
    uint32_t color;
    float u, v;
};
constexpr GrFvf VERTEX_FORMAT = GR_FVF_POSITION | GR_FVF_COLOR | GR_FVF_TEXCOORD0;

struct Streak
{
    const ConstStreak* kind;
    float rate;     // samples a second
    float elapsed = 0;
    uint32_t samples = 0;
    Ends earlier, previous;     // of the last two frames
    std::vector<Edge> edges;
    Owned<HGrDynaset> ribbon;
    Owned<HGrModel> drawn;
    Owned<HModel> weapon;

    float StartAlpha() const { return static_cast<float>(kind->color >> 24); }
};

struct State
{
    std::vector<Streak> streaks;
    std::array<Owned<HGrMaterial>, STREAK_COUNT> materials;
};
State s_state;

HGrMaterial GetMaterial(uint32_t kind)
{
    Owned<HGrMaterial>& material = s_state.materials[kind];
    if (material)
        return material.get();
    const ConstStreak& look = ConstStreakGet(kind);
    const Owned<HGrTexture> texture(look.texture == FILE_ID_NONE
                                        ? GrBuildColorTextureEx(PLAIN_TEXTURE, GR_TEX_MODIFIABLE)
                                        : GrTextureLoad(look.texture, GR_TEX_MODIFIABLE));
    const auto part = [&look](uint32_t byte) { return static_cast<uint8_t>(look.color >> 8 * byte); };
    const HsvTerms terms = ConstColorPercentToHsv(part(0), part(1), part(2));
    GrTextureAdjustColors(texture.get(), {.hue = terms.hue, .saturation = terms.saturation, .value = terms.value});
    const GrMatLayer layer{texture.get(), GR_OP_BLEND, GR_LAYER_INPUT_MULTIPLIED | GR_LAYER_LIGHT_ALPHA};
    material.reset(
        GrMaterialCreate({&layer, 1}, GR_MATERIAL_WAITS | GR_MATERIAL_NO_DEPTH_WRITE | GR_MATERIAL_TWO_SIDED));
    return material.get();
}

// Not of a weapon that hangs nowhere, as where a beast holds one.
bool FindEdge(HModel weapon, Ends& ends)
{
    return ModelIsPosed(weapon) && AvUtilGetLinkLocations(weapon, LOCATION_EDGE, ends);
}

// The way of a point through the places of three frames, from the second to the third.
Vec3 Curve(const Vec3& earlier, const Vec3& previous, const Vec3& now, float t)
{
    const float t2 = t * t, t3 = t2 * t;
    return earlier * (-0.5f * t + 0.75f * t2 - 0.25f * t3) + previous * (1 - 1.5f * t2 + 0.5f * t3) +
           now * (0.5f * t + 0.75f * t2 - 0.25f * t3);
}

void Fade(Streak& streak, float seconds)
{
    const float step = seconds * streak.StartAlpha() / streak.kind->duration;
    for (Edge& edge : streak.edges)
        for (float& alpha : edge.alpha)
            alpha = std::max(alpha - step, 0.0f);
    // The oldest fade first. One more is needed for the ribbon that leads to the first that is seen.
    const auto seen =
        std::ranges::find_if(streak.edges, [](const Edge& edge) { return edge.alpha[0] + edge.alpha[1] > 0; });
    if (seen == streak.edges.end())
        streak.edges.clear();
    else if (seen - streak.edges.begin() > 1)
        streak.edges.erase(streak.edges.begin(), seen - 1);
}

// False when the weapon has no edge any more.
bool Sample(Streak& streak)
{
    const auto target =
        static_cast<uint32_t>(std::min(streak.rate * streak.elapsed, static_cast<float>(streak.kind->segments)));
    Ends now;
    if (streak.samples >= target)
        return true;
    if (!FindEdge(streak.weapon.get(), now))
        return false;
    const float start = streak.StartAlpha();
    if (streak.edges.empty())
        streak.edges.push_back({streak.previous, static_cast<float>(streak.samples) * TEXTURE_STEP, {start, start}});
    const uint32_t count = target - streak.samples;
    for (uint32_t i = 1; i <= count; ++i)
    {
        const float t = static_cast<float>(i) / static_cast<float>(count);
        const Edge last = streak.edges.back();
        Edge& edge = streak.edges.emplace_back();
        edge.u = static_cast<float>(++streak.samples) * TEXTURE_STEP;
        for (size_t end = 0; end < now.size(); ++end)
        {
            edge.ends[end] = Curve(streak.earlier[end], streak.previous[end], now[end], t);
            edge.alpha[end] = std::lerp(last.alpha[end], start, t);
        }
    }
    streak.earlier = std::exchange(streak.previous, now);
    return true;
}

void Fill(const Streak& streak)
{
    const auto edges = static_cast<uint32_t>(streak.edges.size());
    HGrDynaset ribbon = streak.ribbon.get();
    auto* vertex = static_cast<Vertex*>(GrDynasetLockVertices(ribbon, 2 * edges));
    if (!vertex)
        return;
    Vec3 min = streak.edges[0].ends[0], max = min;
    for (const Edge& edge : streak.edges)
        for (size_t end = 0; end < edge.ends.size(); ++end)
        {
            const Vec3& at = edge.ends[end];
            min = {std::min(min.x, at.x), std::min(min.y, at.y), std::min(min.z, at.z)};
            max = {std::max(max.x, at.x), std::max(max.y, at.y), std::max(max.z, at.z)};
            const auto alpha = static_cast<uint32_t>(std::lround(edge.alpha[end]));
            *vertex++ = {at, alpha << 24 | 0xFFFFFF, edge.u, end ? 0.0f : 1.0f};
        }
    GrDynasetUnlockVertices(ribbon, min, max);
    uint16_t* index = GrDynasetLockIndices(ribbon, 6 * (edges - 1));
    if (!index)
        return;
    for (uint32_t edge = 0; edge + 1 < edges; ++edge)
        for (const uint32_t corner : {1, 0, 2, 1, 2, 3})
            *index++ = static_cast<uint16_t>(2 * edge + corner);
    GrDynasetUnlockIndices(ribbon);
}

// False when it has ended.
bool Update(Streak& streak, float seconds, std::vector<HGrModel>& models)
{
    Fade(streak, seconds);
    streak.elapsed += seconds;
    const bool isDone = streak.samples >= streak.kind->segments;
    if (!Sample(streak) || (isDone && streak.edges.empty()))
        return false;
    if (streak.edges.size() < 2)
        return true;
    Fill(streak);
    models.push_back(streak.drawn.get());
    return true;
}
}

void AvStreakCreate(uint32_t kind, HModel weapon, float seconds)
{
    constexpr float LONGEST = 60;
    Ends ends;
    if (!kind || kind >= STREAK_COUNT || !weapon || !(seconds > 0 && seconds < LONGEST) || !FindEdge(weapon, ends))
        return;
    const ConstStreak& look = ConstStreakGet(kind);
    Streak& streak = s_state.streaks.emplace_back(
        Streak{.kind = &look, .rate = static_cast<float>(look.segments) / seconds, .earlier = ends, .previous = ends});
    streak.edges.reserve(look.segments + 1);
    streak.ribbon.reset(GrDynasetCreate(VERTEX_FORMAT, 0));
    const HGrGeoset geoset = streak.ribbon.get();
    const HGrMaterial material = GetMaterial(kind);
    streak.drawn.reset(GrModelCreate({&geoset, 1}, {&material, 1}));
    GrMatrix identity;
    GrMatrixSetIdentity(identity);
    GrModelSetTransform(streak.drawn.get(), 0, identity);
    GrModelSetCategory(streak.drawn.get(), CATEGORY);
    streak.weapon.reset(HandleDuplicate(weapon));
}

void AvStreakCollect(std::vector<HGrModel>& models, float seconds)
{
    const size_t first = models.size();
    std::erase_if(s_state.streaks, [&](Streak& streak) { return !Update(streak, seconds, models); });
    if (models.size() > first)
        GrModelBindCurrentViewMany(std::span(models).subspan(first));
}

void AvStreakShutdown()
{
    s_state = {};
}
