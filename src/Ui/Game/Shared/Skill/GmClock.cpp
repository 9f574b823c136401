#include "Ui/Game/Shared/Skill/GmClock.h"

#include "Base/Error/Check.h"
#include "Graphics/Core/GrDyn.h"
#include "Graphics/Core/GrModel.h"
#include "Ui/Frame/FrMesh.h"
#include "Ui/Frame/FrModel.h"

#include <cmath>
#include <numbers>

namespace
{
constexpr uint32_t SHADOW = 0xA0000000, CATEGORY = 6;

// Where the hand's end turns from one side of the square to the next, in eighths of a turn, and the last place of all.
struct Corner
{
    float eighths;
    Vec2 place;     // from the middle
};
constexpr Corner CORNERS[] = {{1, {1, 1}}, {3, {1, -1}}, {5, {-1, -1}}, {7, {-1, 1}}, {8, {0, 1}}};

// The end of a hand that reaches the border of the square.
Vec2 HandAt(float angle)
{
    const Vec2 direction = {std::sin(angle), std::cos(angle)};
    return direction / std::max(std::abs(direction.x), std::abs(direction.y));
}
}

Owned<HGrModel> GmClock::CreateModel(const Rect& rect)
{
    m_rect = rect;
    m_shadow.reset(GrDynasetCreate(FR_MESH_FORMAT, 0));
    Rebuild();
    const HGrGeoset geoset = m_shadow.get();
    const HGrMaterial material = FrModelColorMaterial(SHADOW);
    Owned<HGrModel> model(GrModelCreate({&geoset, 1}, {&material, 1}));
    if (model)
        GrModelSetCategory(model.get(), CATEGORY);
    return model;
}

void GmClock::Set(float elapsed, float total)
{
    if (!ED_CHECK(elapsed <= total))
        return;
    m_elapsed = elapsed;
    m_total = total;
    Rebuild();
}

bool GmClock::Advance(float seconds)
{
    m_elapsed = std::min(m_elapsed + seconds, m_total);
    Rebuild();
    return m_elapsed < m_total;
}

// A triangle for each corner that the hand has still to pass.
void GmClock::Rebuild()
{
    constexpr float EIGHTHS = 8;
    const float eighths = m_total > 0 ? m_elapsed / m_total * EIGHTHS : 0;
    const Corner* corner = std::ranges::find_if(CORNERS, [=](const Corner& one) { return eighths < one.eighths; });
    const auto count = static_cast<uint32_t>(std::end(CORNERS) - corner);
    if (!m_shadow || count == 0)
        return;

    const Vec2 middle = {(m_rect.x0 + m_rect.x1) / 2, (m_rect.y0 + m_rect.y1) / 2};
    const Vec2 half = {m_rect.x1 - middle.x, m_rect.y1 - middle.y};
    const auto vertexAt = [&](Vec2 place) {
        return FrMeshVertex{{middle.x + place.x * half.x, middle.y + place.y * half.y, 0}, {0.5f, 0.5f}};
    };

    auto* vertices = static_cast<FrMeshVertex*>(GrDynasetLockVertices(m_shadow.get(), 3 * count));
    if (!vertices)
        return;
    for (Vec2 hand = HandAt(eighths / EIGHTHS * 2 * std::numbers::pi_v<float>); corner != std::end(CORNERS); ++corner)
    {
        *vertices++ = vertexAt({});
        *vertices++ = vertexAt(hand);
        *vertices++ = vertexAt(hand = corner->place);
    }
    GrDynasetUnlockVertices(m_shadow.get(), {m_rect.x0, m_rect.y0, 0}, {m_rect.x1, m_rect.y1, 0});
}
