#include "Graphics/Core/GrCloth.h"

#include "Base/rtl/Log.h"
#include "Base/rtl/Math.h"
#include "Base/rtl/Prop.h"
#include "Graphics/Core/GrGeoInt.h"
#include "Graphics/Core/GrModelInt.h"

#include <cmath>
#include <cstring>
#include <limits>

namespace
{
constexpr float STEP = 1.0f / 30;     // seconds
constexpr float TINY = 1e-8f;
constexpr float FARTHEST_MOVE = 40;         // of the wearer in one step; beyond, it was put elsewhere
constexpr float FARTHEST_TURN = 0.966f;     // of the wearer in one step: the cosine of 15 degrees
constexpr float FARTHEST = 1e15f;           // distances whose squares are numbers
constexpr uint32_t LEVELS = 2;
constexpr uint32_t MOST_VERTICES = 0x10000;
constexpr uint32_t MOST_TEXCOORD_SETS = 4;

bool s_isEnabled = true;

struct Level
{
    Array<Vec3> current;
    Array<Vec3> previous;
    Array<uint16_t> indices;     // of two-sided cloth the back is the second half
    Array<GrClothConstraint> constraints{ArrayStep(21)};

    uint32_t Count() const { return static_cast<uint32_t>(current.Count()); }
};

// 1 / sqrt(squared), near enough for light.
float QuickRsqrt(float squared)
{
    const float y = std::bit_cast<float>((0xBE800000 - std::bit_cast<uint32_t>(squared)) >> 1);
    return y * (1.47f - 0.47f * squared * y * y);
}

Vec3 Mix(const Vec3& from, const Vec3& to, float place)
{
    return from + (to - from) * place;
}

// Half of the stretch, as a part of the distance. The root is avoided: near its rest length, a distance d is almost
// (d^2 + length^2) / (2 length).
float Correction(float squared, float length)
{
    if (length < TINY)
        return 0.5f;
    const float sum = squared + length * length, twice = 2 * length;
    return 0.5f * std::min(twice * MathFastReciprocal(sum), 1.0f) * (MathFastReciprocal(twice) * sum - length);
}

// Whoever turns that fast would leave the cloth before its body, which then throws it about. What has no size has no
// directions either, so it never turns.
bool HasTurnedAway(const GrMatrix& from, const GrMatrix& to)
{
    const auto hasTurned = [&](const Vec3& axis)
    {
        const Vec3 before = GrMatrixTransformVector(from, axis), now = GrMatrixTransformVector(to, axis);
        return Vec3Dot(before, now) < FARTHEST_TURN * std::sqrt(Vec3LengthSquared(before) * Vec3LengthSquared(now));
    };
    return hasTurned({1, 0, 0}) || hasTurned({0, 1, 0});
}

void Relax(const Array<GrClothConstraint>& constraints, Vec3* positions)
{
    for (const GrClothConstraint& constraint : constraints)
    {
        Vec3& first = positions[constraint.first];
        Vec3& second = positions[constraint.second];
        const Vec3 d = second - first;
        const Vec3 move = d * Correction(Vec3LengthSquared(d), constraint.length);
        first += move;
        second -= move;
    }
}

// Puts what is nearer than the radius outside, by the same estimate of the distance.
Vec3 PushOut(const Vec3& offset, float radius)
{
    const float distance = (Vec3LengthSquared(offset) + radius * radius) / (2 * radius);
    return offset * (radius / (distance + TINY));
}

void Collide(const GrClothShape& shape, std::span<Vec3> positions)
{
    const float squaredRadius = shape.radius * shape.radius;
    switch (shape.kind)
    {
    case GrClothShapeKind::HALF_CAPSULE:
        for (Vec3& p : positions)
        {
            const Vec3 offset = p - shape.point;
            const float along = Vec3Dot(offset, shape.direction);
            const Vec3 across = offset - shape.direction * along;
            if (along >= 0 && Vec3LengthSquared(across) < squaredRadius)
                p = shape.point + shape.direction * along + PushOut(across, shape.radius);
        }
        break;
    case GrClothShapeKind::PLANE:
    {
        const float border = Vec3Dot(shape.point, shape.direction);
        for (Vec3& p : positions)
            if (const float place = Vec3Dot(p, shape.direction); place < border)
                p += shape.direction * (border - place);
        break;
    }
    case GrClothShapeKind::SPHERE:
        for (Vec3& p : positions)
            if (const Vec3 offset = p - shape.point; Vec3LengthSquared(offset) < squaredRadius)
                p = shape.point + PushOut(offset, shape.radius);
        break;
    }
}
}

class CIGrCloth final : public CIGrDynamicGeoset
{
public:
    CIGrCloth(const GrClothDesc& desc, const GrRangeTables& ranges);

    uint32_t GetKind() const override { return m_wearerId; }
    GrFvf GetVertexFormat() const override { return m_format; }
    uint32_t GetIndexCount() const override
    {
        return s_isEnabled ? static_cast<uint32_t>(Current().indices.Count()) : 0;
    }
    uint32_t GetVertexCount() const override { return s_isEnabled ? Current().Count() * Sides() : 0; }
    void OutputVertices(DdiDynamicOutput& output, const GrMatrix& view) override;

    void SetLevel(uint32_t level);
    void AddCoarseLevel(uint32_t vertexCount, std::span<const uint16_t> indices, std::span<const GrClothPlace> places);
    void SetSkinWeights(std::span<const float> weights);
    void Update(GrModel& wearer, std::span<const GrMatrix> ranges, const GrClothMotion& motion);

    uint32_t PinnedCount() const { return m_pinnedCount; }
    uint32_t LevelCount() const { return m_levelCount; }
    Level& GetLevel(uint32_t level) { return m_levels[level]; }

    Array<GrClothShape> shapes{ArrayStep(7)};

private:
    Level& Current() { return m_levels[m_level]; }
    const Level& Current() const { return m_levels[m_level]; }
    // The range of the wearer that the cloth follows.
    uint32_t WearerRange() const { return m_vertexBones.IsEmpty() ? 0 : m_vertexBones[0]; }
    uint32_t Sides() const { return m_flags & GR_CLOTH_TWO_SIDED ? 2 : 1; }
    void SetUpLevel(Level& level, std::span<const Vec3> positions, std::span<const uint16_t> indices);

    bool FollowWearer(const GrMatrix& wearer, float dropped);
    void Rescale(float scale);
    void Integrate(const Vec3& acceleration);
    void Hold(GrModel& wearer, std::span<const GrMatrix> ranges, uint32_t iterations);
    void UpdateBound();
    void UpdateNormals();

    void Write(DdiDynamicOutput& output) const;

    Level m_levels[LEVELS];
    uint32_t m_level = 0;
    uint32_t m_levelCount = 1;
    Array<GrClothPlace> m_places{ArrayStep(12)};     // of the vertices that level 1 lacks

    uint32_t m_flags;
    uint32_t m_texCoordSets;
    GrFvf m_format;
    uint32_t m_pinnedCount;
    Array<uint32_t> m_vertexBones;     // a range for each pinned or, if skinned, each vertex
    Array<Vec3> m_restPositions;
    Array<float> m_texCoords;
    Array<float> m_skinWeights;     // of the vertices that aren't pinned

    Array<Vec3> m_normals;
    Array<Vec3> m_previousNormals;
    Array<Vec3> m_pinnedTargets;

    uint32_t m_wearerId = 0;     // the owner's
    GrMatrix m_wearer = GR_MATRIX_IDENTITY;
    GrMatrix m_previousWearer = GR_MATRIX_IDENTITY;
    float m_scale = 1;        // of the wearer, and of the rest lengths
    float m_timeLeft = 0;     // until the next step
    bool m_isNew = true;
};

CIGrCloth::CIGrCloth(const GrClothDesc& desc, const GrRangeTables& ranges)
    : CIGrDynamicGeoset(ranges), m_flags(desc.flags), m_texCoordSets(desc.texCoordSets),
      m_format(GR_FVF_POSITION | GR_FVF_NORMAL | ((1u << desc.texCoordSets) - 1) << GR_FVF_TEXCOORD_SHIFT),
      m_pinnedCount(desc.pinnedCount)
{
    const size_t floats = 3 + 2 * desc.texCoordSets;
    for (size_t i = 0; i < desc.vertices.size(); i += floats)
    {
        const std::span<const float> vertex = desc.vertices.subspan(i, floats);
        m_restPositions.Append({vertex[0], vertex[1], vertex[2]});
        m_texCoords.Append(vertex.subspan(3));
    }
    const size_t count = m_restPositions.Count();
    m_vertexBones.Append(desc.vertexBones);
    m_vertexBones.Resize(m_flags & GR_CLOTH_SKINNED ? count : m_pinnedCount, 0);
    m_skinWeights.Resize(count - m_pinnedCount, 0);
    m_normals.Resize(count, {});
    m_previousNormals.Resize(count, {});
    m_pinnedTargets.Resize(m_pinnedCount);
    SetUpLevel(m_levels[0], m_restPositions, desc.indices);
}

void CIGrCloth::SetUpLevel(Level& level, std::span<const Vec3> positions, std::span<const uint16_t> indices)
{
    level.current.Append(positions);
    level.previous.Append(positions);
    level.indices.Append(indices);
    const auto back = static_cast<uint32_t>(positions.size());
    if (m_flags & GR_CLOTH_TWO_SIDED)
        for (size_t i = 0; i < indices.size(); i += 3)
            for (const size_t corner : {2, 1, 0})
                level.indices.Add(static_cast<uint16_t>(indices[i + corner] + back));
}

void CIGrCloth::AddCoarseLevel(uint32_t vertexCount, std::span<const uint16_t> indices,
                               std::span<const GrClothPlace> places)
{
    SetUpLevel(m_levels[1], std::span<const Vec3>(m_levels[0].current).first(vertexCount), indices);
    m_places.Append(places);
    m_levelCount = 2;
}

void CIGrCloth::SetSkinWeights(std::span<const float> weights)
{
    std::copy(weights.begin(), weights.end(), m_skinWeights.begin());
    m_vertexBones.Resize(m_restPositions.Count(), 0);
    m_flags |= GR_CLOTH_SKINNED;
}

void CIGrCloth::SetLevel(uint32_t level)
{
    level = std::min(level, m_levelCount - 1);
    if (level == m_level)
        return;
    const Level& from = Current();
    Level& to = m_levels[level];
    const uint32_t shared = std::min(from.Count(), to.Count());
    std::copy_n(from.current.begin(), shared, to.current.begin());
    std::copy_n(from.previous.begin(), shared, to.previous.begin());
    for (uint32_t i = shared; i < to.Count(); ++i)
    {
        const GrClothPlace& place = m_places[i - shared];
        Vec3 p;
        for (size_t k = 0; k < 3; ++k)
            p += from.current[place.vertices[k]] * place.weights[k];
        to.current[i] = to.previous[i] = p;
    }
    m_level = level;

    // Vertices that come back would be black until the next step.
    m_normals.Resize(to.Count(), {});
    m_previousNormals.Resize(to.Count(), {});
    UpdateNormals();
    m_previousNormals = m_normals;
}

// --- Simulation ---
//
// Verlet integration: a vertex has no velocity, but its place now and its place one step before. Whatever moves it, such as a
// constraint that is too long or a shape that it is in, changes its velocity, too. Each round brings all lengths nearer to their
// rest; after the last one, the pinned vertices are where the bones want them. Places are in the world.

void CIGrCloth::Update(GrModel& wearer, std::span<const GrMatrix> ranges, const GrClothMotion& motion)
{
    if (!s_isEnabled || (motion.seconds < TINY && !m_isNew))
        return;
    m_timeLeft -= motion.seconds;
    if (m_timeLeft > 0)
        return;
    // One step a call at most; time beyond it is dropped, and the cloth only comes along for it.
    m_timeLeft += STEP;
    const float dropped = std::max(-m_timeLeft, 0.0f);
    m_timeLeft = std::max(m_timeLeft, 0.0f);

    m_wearerId = GrModelGetId(wearer);
    const bool wasPutElsewhere = FollowWearer(ranges[WearerRange()], dropped / (dropped + STEP));
    const Vec3 moved = GrMatrixGetTranslation(m_wearer) - GrMatrixGetTranslation(m_previousWearer);
    Integrate(motion.acceleration - moved * (1 / (STEP * (motion.drag == 0 ? TINY : motion.drag))));
    Hold(wearer, ranges, motion.iterations);
    if (wasPutElsewhere)
        std::ranges::copy(Current().current, Current().previous.begin());
    UpdateBound();
    UpdateNormals();
}

// True when the wearer was put elsewhere, and the cloth with it. So it is for the part of the way that is dropped: all of it
// in one step would throw the cloth about.
bool CIGrCloth::FollowWearer(const GrMatrix& wearer, float dropped)
{
    Level& level = Current();
    bool wasMoved = false;
    if (m_isNew)
    {
        for (Array<Vec3>* positions : {&level.current, &level.previous})
            for (Vec3& p : *positions)
                p = GrMatrixTransformPoint(wearer, p);
    }
    else if (const Vec3 d = GrMatrixGetTranslation(wearer) - GrMatrixGetTranslation(m_wearer);
             HasTurnedAway(m_wearer, wearer))
    {
        for (Array<Vec3>* positions : {&level.current, &level.previous})
            for (Vec3& p : *positions)
                p = GrMatrixTransformPoint(wearer, GrMatrixInverseTransformPoint(m_wearer, p));
        wasMoved = true;
    }
    else if (wasMoved = Vec3LengthSquared(d) > FARTHEST_MOVE * FARTHEST_MOVE; wasMoved || dropped > 0)
    {
        const Vec3 along = wasMoved ? d : d * dropped;
        for (Array<Vec3>* positions : {&level.current, &level.previous})
            for (Vec3& p : *positions)
                p += along;
        m_wearer = GrMatrixTranslateWorld(m_wearer, along);
    }
    m_previousWearer = std::exchange(m_isNew, false) || wasMoved ? wearer : m_wearer;
    m_wearer = wearer;
    Rescale(GrMatrixGetMaxScale(wearer));
    return wasMoved;
}

void CIGrCloth::Rescale(float scale)
{
    // From nothing, the rest lengths could never grow again.
    if (!(scale > TINY) || std::fabs(scale - m_scale) <= TINY)
        return;
    for (Level& level : m_levels)
        for (GrClothConstraint& constraint : level.constraints)
            constraint.length *= scale / m_scale;
    m_scale = scale;
}

void CIGrCloth::Integrate(const Vec3& acceleration)
{
    Level& level = Current();
    const Vec3 push = acceleration * (STEP * STEP);
    for (size_t i = 0, count = level.Count(); i < count; ++i)
    {
        Vec3& previous = level.previous.Data()[i];
        previous = level.current.Data()[i] * 2 - previous + push;
    }
    std::swap(level.current, level.previous);
}

void CIGrCloth::Hold(GrModel& wearer, std::span<const GrMatrix> ranges, uint32_t iterations)
{
    Level& level = Current();
    for (uint32_t i = 0; i < m_pinnedCount; ++i)
        m_pinnedTargets[i] = GrMatrixTransformPoint(ranges[m_vertexBones[i]], m_restPositions[i]);

    // The shapes where they are now.
    static Array<GrClothShape>& s_shapes = *new Array<GrClothShape>;
    s_shapes.Clear();
    for (const GrClothShape& shape : shapes)
        if (const GrMatrix* bone = GrModelGetBoneMatrix(wearer, shape.bone))
        {
            const Vec3 direction = GrMatrixTransformVector(*bone, shape.direction);
            s_shapes.Append({shape.kind, shape.bone, GrMatrixTransformPoint(*bone, shape.point),
                             Vec3Normalize(direction), shape.radius * GrMatrixGetMaxScale(*bone)});
        }

    const std::span<Vec3> positions(level.current.Data(), level.Count());
    for (uint32_t i = 0; i < iterations; ++i)
    {
        Relax(level.constraints, positions.data());
        for (const GrClothShape& shape : s_shapes)
            Collide(shape, positions.subspan(m_pinnedCount));
        std::copy(m_pinnedTargets.begin(), m_pinnedTargets.end(), positions.begin());
    }
}

// The box around the vertices, turned into the wearer's space: there it must enclose the turned one.
void CIGrCloth::UpdateBound()
{
    GrBox box;
    for (const Vec3& p : Current().current)
        box.Add(p);
    const Vec3 centre = GrMatrixInverseTransformPoint(m_wearer, box.Centre()), half = box.HalfExtents();
    Vec3 extents;
    for (const Vec3& axis : {Vec3{half.x, 0, 0}, Vec3{0, half.y, 0}, Vec3{0, 0, half.z}})
    {
        const Vec3 turned = GrMatrixInverseTransformVector(m_wearer, axis);
        extents += Vec3{std::fabs(turned.x), std::fabs(turned.y), std::fabs(turned.z)};
    }
    SetBound(centre - extents, centre + extents, WearerRange());
}

void CIGrCloth::UpdateNormals()
{
    const Level& level = Current();
    std::swap(m_normals, m_previousNormals);
    std::fill(m_normals.begin(), m_normals.end(), Vec3());
    const Vec3* positions = level.current.Data();
    Vec3* normals = m_normals.Data();
    const uint16_t* indices = level.indices.Data();
    for (size_t i = 0, count = level.indices.Count() / Sides(); i < count; i += 3)
    {
        const uint16_t a = indices[i], b = indices[i + 1], c = indices[i + 2];
        const Vec3 n = Vec3Cross(positions[b] - positions[a], positions[c] - positions[a]);
        normals[a] += n;
        normals[b] += n;
        normals[c] += n;
    }
    if (m_flags & GR_CLOTH_UNIT_NORMALS)
        for (Vec3& n : m_normals)
            n *= QuickRsqrt(Vec3LengthSquared(n));
}

// --- Drawing ---

void CIGrCloth::OutputVertices(DdiDynamicOutput& output, const GrMatrix&)
{
    if (!ED_CHECK(output.format == m_format) ||
        !ED_CHECK(output.vertexCount == GetVertexCount() && output.indexCount == GetIndexCount()))
        return;
    output.matricesApplied = true;
    if (!output.vertexCount || !ED_CHECK(output.matrices))
        return;
    Write(output);
    std::copy(Current().indices.begin(), Current().indices.end(), output.indices);
}

void CIGrCloth::Write(DdiDynamicOutput& output) const
{
    const float place = 1 - m_timeLeft / STEP;     // between the last two steps
    GrMatrix wearer = m_previousWearer;
    for (size_t row = 0; row < 3; ++row)
        for (size_t column = 0; column < 4; ++column)
            wearer.rows[row][column] += (m_wearer.rows[row][column] - wearer.rows[row][column]) * place;
    wearer.flags |= m_wearer.flags;
    GrMatrixInvert(wearer);
    const GrMatrix toDraw = GrMatrixMultiply(output.matrices[WearerRange()], wearer);

    const Level& level = Current();
    const Vec3* current = level.current.Data();
    const Vec3* previous = level.previous.Data();
    const size_t count = level.Count(), floats = 6 + 2 * m_texCoordSets;
    auto* front = static_cast<float*>(output.vertices);
    float* back = m_flags & GR_CLOTH_TWO_SIDED ? front + count * floats : nullptr;
    for (size_t i = 0; i < count; ++i, front += floats)
    {
        const auto skinned = [&]
        { return GrMatrixTransformPoint(output.matrices[m_vertexBones[i]], m_restPositions[i]); };
        Vec3 position;
        if (i < m_pinnedCount)
            position = skinned();
        else
        {
            position = GrMatrixTransformPoint(toDraw, Mix(previous[i], current[i], place));
            if (m_flags & GR_CLOTH_SKINNED)
                position = Mix(position, skinned(), m_skinWeights[i - m_pinnedCount]);
        }
        const Vec3& newest = m_normals.Data()[i];
        const Vec3 normal =
            GrMatrixTransformVector(toDraw, m_level == 0 ? Mix(m_previousNormals.Data()[i], newest, place) : newest);

        const auto write = [&](float* vertex, const Vec3& direction)
        {
            std::memcpy(vertex, &position, sizeof position);
            std::memcpy(vertex + 3, &direction, sizeof direction);
            std::copy_n(m_texCoords.Data() + i * 2 * m_texCoordSets, 2 * m_texCoordSets, vertex + 6);
        };
        write(front, normal);
        if (back)
        {
            write(back, -normal);
            back += floats;
        }
    }
}

// --- Handles ---

namespace
{
bool Refused(const char* reason)
{
    LogPrint(LOG_FAILURE, "Cloth refused: %s.\n", reason);
    return false;
}

bool AreTriangles(std::span<const uint16_t> indices, size_t vertexCount)
{
    return indices.size() % 3 == 0 &&
           std::all_of(indices.begin(), indices.end(), [=](uint16_t index) { return index < vertexCount; });
}

bool IsSound(const GrClothDesc& desc, const GrRangeTables& ranges)
{
    if (desc.texCoordSets < 1 || desc.texCoordSets > MOST_TEXCOORD_SETS ||
        desc.vertices.size() % (3 + 2 * desc.texCoordSets))
        return Refused("its vertices are cut off");
    const size_t count = desc.vertices.size() / (3 + 2 * desc.texCoordSets);
    if (count == 0 || count * (desc.flags & GR_CLOTH_TWO_SIDED ? 2 : 1) > MOST_VERTICES || desc.pinnedCount > count)
        return Refused("it has no vertices, too many, or fewer than are pinned");
    if (!AreTriangles(desc.indices, count))
        return Refused("an index names a vertex that it lacks");
    const size_t bones = desc.flags & GR_CLOTH_SKINNED ? count : desc.pinnedCount;
    const auto isRange = [&](uint32_t range) { return range < ranges.counts.size(); };
    if ((!desc.vertexBones.empty() && desc.vertexBones.size() != bones) ||
        !std::all_of(desc.vertexBones.begin(), desc.vertexBones.end(), isRange))
        return Refused("its vertices follow ranges that it lacks");
    const char* wrong = GrRangeTablesFindFault(ranges);
    return !wrong || Refused(wrong);
}

CIGrCloth* FromHandle(HGrCloth handle)
{
    const HGrGeoset geoset = handle;
    return static_cast<CIGrCloth*>(GrIdFromHandle(GR_ID_DYNAMIC_GEOSET, geoset));
}
}

HGrCloth GrClothCreate(const GrClothDesc& desc)
{
    if (!ED_CHECK(PropIsInteractive()))
        return nullptr;
    Array<uint32_t> counts, bones;
    counts.Append(desc.rangeCounts);
    if (counts.IsEmpty())
        counts.Append(1);
    bones.Append(desc.rangeBones);
    if (bones.IsEmpty())
        bones.Resize(counts.Count() * GR_RANGE_BONES, 0);
    const GrRangeTables ranges = {counts, bones};
    return IsSound(desc, ranges) ? HandleCreate(new CIGrCloth(desc, ranges), "HGrCloth", GR_KEY_GEOSET) : nullptr;
}

bool GrClothAddShape(HGrCloth cloth, const GrClothShape& shape)
{
    CIGrCloth* object = FromHandle(cloth);
    if (!object)
        return false;
    if (shape.kind > GrClothShapeKind::SPHERE)
        return Refused("it collides with something unknown");
    object->shapes.Append(shape);
    return true;
}

bool GrClothSetConstraints(HGrCloth cloth, uint32_t level, std::span<const GrClothConstraint> constraints)
{
    CIGrCloth* object = FromHandle(cloth);
    if (!object || !ED_CHECK(level < object->LevelCount()))
        return false;
    Level& to = object->GetLevel(level);
    for (const GrClothConstraint& constraint : constraints)
        if (constraint.first >= to.Count() || constraint.second >= to.Count() ||
            !(constraint.length >= 0 && constraint.length < FARTHEST))
            return Refused("a constraint holds a vertex that it lacks, or at an impossible distance");
    to.constraints.Clear();
    to.constraints.Append(constraints);
    // In memory order, as the vertices are.
    std::sort(to.constraints.begin(), to.constraints.end(),
              [](const GrClothConstraint& a, const GrClothConstraint& b)
              { return a.first != b.first ? a.first < b.first : a.second < b.second; });
    return true;
}

bool GrClothSetCoarseLevel(HGrCloth cloth, uint32_t vertexCount, std::span<const uint16_t> indices,
                           std::span<const GrClothPlace> places)
{
    CIGrCloth* object = FromHandle(cloth);
    if (!object || !ED_CHECK(object->LevelCount() == 1))
        return false;
    const uint32_t all = object->GetLevel(0).Count();
    if (vertexCount < std::max(object->PinnedCount(), 1u) || vertexCount > all || places.size() != all - vertexCount ||
        !AreTriangles(indices, vertexCount))
        return Refused("its coarse level doesn't fit");
    for (const GrClothPlace& place : places)
        for (const uint16_t vertex : place.vertices)
            if (vertex >= vertexCount)
                return Refused("a vertex lies among others that its coarse level lacks");
    object->AddCoarseLevel(vertexCount, indices, places);
    return true;
}

bool GrClothSetSkinWeights(HGrCloth cloth, std::span<const float> weights)
{
    CIGrCloth* object = FromHandle(cloth);
    if (!object)
        return false;
    if (weights.size() != object->GetLevel(0).Count() - object->PinnedCount())
        return Refused("its skin weights don't fit its vertices");
    object->SetSkinWeights(weights);
    return true;
}

uint32_t GrClothSetLevel(HGrCloth cloth, uint32_t level)
{
    CIGrCloth* object = FromHandle(cloth);
    if (!object)
        return 0;
    object->SetLevel(level);
    return object->LevelCount() - 1;
}

void GrClothUpdate(HGrCloth cloth, HGrModel wearer, uint32_t part, const GrClothMotion& motion)
{
    CIGrCloth* object = FromHandle(cloth);
    GrModel* model = GrIdFromHandle(GR_ID_MODEL, wearer);
    if (!object || !model)
        return;
    const std::span<const GrMatrix> ranges = GrModelGetTransformSet(*model, part);
    if (ED_CHECK(ranges.size() >= object->RangeCount()))
        object->Update(*model, ranges, motion);
}

void GrClothEnable(bool on)
{
    s_isEnabled = on;
}
