#include "Graphics/Core/GrCloud.h"

#include "Base/rtl/Math.h"
#include "Base/rtl/Prop.h"
#include "Base/rtl/Random.h"
#include "Graphics/Core/GrEffectInt.h"
#include "Graphics/Core/GrMat.h"
#include "Graphics/Core/GrModelInt.h"
#include "Graphics/Core/GrRef.h"
#include "Graphics/Core/GrTrans.h"

#include <array>
#include <cmath>
#include <limits>

namespace
{
constexpr size_t MOST_PARTICLES = GR_EFFECT_MOST_VERTICES / 4 - 1;
constexpr size_t MOST_TABLE_ENTRIES = 256;
constexpr uint32_t TURNS = 16;
constexpr float MOST_SHOWN = 1e6f;     // pictures in a particle's life

struct Particle
{
    Vec3 position;
    Vec3 velocity;
    Vec3 acceleration;
    float age;
    float lifetime;
    uint32_t turn;     // below TURNS
};

struct Emitter
{
    GrEmitterDesc desc;
    float time;     // since the last particle
    Vec3 previousPosition;
    Vec3 previousVelocity;
    GrRef<GrModel> model;
    Array<uint32_t> parts;
    GrMatrix transform = GR_MATRIX_IDENTITY;
};

// The emitter's way during a frame: a smooth curve, from 0 to 1.
struct Path
{
    Vec3 from, to;
    Vec3 fromTangent, toTangent;

    Vec3 At(float s) const
    {
        const float s2 = s * s, s3 = s2 * s;
        return from * (2 * s3 - 3 * s2 + 1) + fromTangent * (s3 - 2 * s2 + s) + to * (3 * s2 - 2 * s3) +
               toTangent * (s3 - s2);
    }
    Vec3 SlopeAt(float s) const
    {
        const float s2 = s * s;
        return (from - to) * (6 * s2 - 6 * s) + fromTangent * (3 * s2 - 4 * s + 1) + toTangent * (3 * s2 - 2 * s);
    }
};

// A place on a model, and which way its surface looks there.
struct SurfacePoint
{
    Vec3 position;
    Vec3 normal;
};

// The vertices that particles may start from; none without a geoset.
struct Surface
{
    const CIGrGeoset* geoset = nullptr;
    const GrMatrix* matrices = nullptr;
};

// Offsets of corners to the right and up, on the screen. Every fourth one belongs to the same square.
using Corners = std::array<Vec2, TURNS>;

const Corners& TurnedCorners()
{
    static const Corners corners = []
    {
        Corners table;
        for (uint32_t i = 0; i < TURNS; ++i)
        {
            const float angle = static_cast<float>(i) * (GR_FULL_TURN / TURNS);
            table[i] = {0.5f * std::cos(angle), -0.5f * std::sin(angle)};
        }
        return table;
    }();
    return corners;
}

// False when the particle vanishes.
bool Meet(const GrCloudPlane& met, Particle& particle, const Vec3& from, Vec3& fromVelocity)
{
    const float before = GrPlaneDistance(met.plane, from), after = GrPlaneDistance(met.plane, particle.position);
    if (after > 0 || before <= 0)
        return true;
    if (met.response == GrCloudResponse::VANISH)
        return false;

    const float place = before / (before - after);
    particle.position = from + (particle.position - from) * place;
    particle.velocity = fromVelocity + (particle.velocity - fromVelocity) * place;
    const Vec3 normal = {met.plane.a, met.plane.b, met.plane.c};

    // A little in front of the plane: from behind it would fall through the next time.
    constexpr float SKIN = 0.01f;
    if (const float beyond = GrPlaneDistance(met.plane, particle.position); beyond <= 0)
        particle.position += normal * (SKIN - beyond);
    if (GrPlaneDistance(met.plane, particle.position + particle.velocity) > 0)
        for (Vec3* v : {&particle.velocity, &fromVelocity, &particle.acceleration})
            *v -= normal * Vec3Dot(*v, normal);
    switch (met.response)
    {
    case GrCloudResponse::BOUNCE:
        for (Vec3* v : {&particle.velocity, &fromVelocity})
            *v -= normal * (2 * Vec3Dot(*v, normal));
        break;
    case GrCloudResponse::SLIDE:     // along the plane, whatever pulls the particle into it
        for (Vec3* v : {&particle.velocity, &fromVelocity, &particle.acceleration})
            *v -= normal * std::min(Vec3Dot(*v, normal), 0.0f);
        break;
    case GrCloudResponse::STOP:
        particle.velocity = fromVelocity = particle.acceleration = {};
        break;
    case GrCloudResponse::VANISH:
        break;
    }
    return true;
}
}

class CIGrCloud final : public CIGrDynamicGeoset
{
public:
    CIGrCloud(const GrCloudDesc& desc, CIGrCloud* source);

    GrFvf GetVertexFormat() const override { return GR_EFFECT_FORMAT; }
    uint32_t GetIndexCount() const override { return DrawsSquares() ? ParticleCount() * 6 : 0; }
    uint32_t GetVertexCount() const override { return VerticesOf(ParticleCount()); }
    void OutputVertices(DdiDynamicOutput& output, const GrMatrix& view) override;

    int32_t AddEmitter(const GrEmitterDesc& desc);
    Emitter* FindEmitter(uint32_t index) { return index < m_emitters.Count() ? &m_emitters[index] : nullptr; }
    void PlaceEmitter(Emitter& emitter, const GrMatrix& transform) const;
    void SetColors(std::span<const GrColorKey> keys);
    void SetSizes(std::span<const GrSizeKey> keys);
    void SetFrames(const GrCloudFrames& frames)
    {
        m_desc.flags |= GR_CLOUD_SQUARES;
        m_frames = frames;
    }
    bool Update(float seconds, std::span<const uint32_t> emits);
    void StopEmitters() { m_emitters.Free(); }
    float RemainingLife() const;

    Array<GrCloudPlane> planes;

private:
    uint32_t ParticleCount() const { return static_cast<uint32_t>(m_particles.Count()); }
    uint32_t VerticesOf(uint32_t particles) const { return particles * (DrawsSquares() ? 4 : 3); }
    bool DrawsSquares() const { return m_desc.flags & GR_CLOUD_SQUARES; }

    bool StepParticle(Particle& particle, float seconds) const;
    void Advance(size_t from, float seconds, GrBox& box);
    uint32_t Emit(Emitter& emitter, float seconds, GrBox& box);
    Particle MakeParticle(const Emitter& emitter, const Path& path, float place, float seconds,
                          const Surface& surface) const;

    size_t TableIndex(float age) const;
    const uint32_t* SortedOrder(const GrMatrix& matrix, const GrMatrix& view) const;
    std::array<Vec2, 4> TextureCorners(float age) const;
    template <typename Write>
    void ForEachDrawn(const DdiDynamicOutput& output, const GrMatrix& view, Write&& write) const;
    void WriteSquares(DdiDynamicOutput& output, const GrMatrix& view) const;
    void WriteTriangles(DdiDynamicOutput& output, const GrMatrix& view) const;

    GrCloudDesc m_desc;
    GrRef<CIGrCloud> m_source;     // kept with the cloud
    bool m_wasUpdated = false;
    Array<Emitter> m_emitters{ArrayStep(4)};
    Array<Particle> m_particles;
    GrEffectShare m_share;
    Array<uint32_t> m_colors{0xFFFFFFFF};
    Array<float> m_sizes;     // as many as colours, or none
    float m_tableRate = 0;
    GrCloudFrames m_frames;
};

CIGrCloud::CIGrCloud(const GrCloudDesc& desc, CIGrCloud* source)
    : CIGrDynamicGeoset(desc.bone), m_desc(desc), m_source(source)
{
    m_desc.source = nullptr;
    if (m_desc.flags & GR_CLOUD_ROTATED)
        m_desc.flags |= GR_CLOUD_SQUARES;
}

int32_t CIGrCloud::AddEmitter(const GrEmitterDesc& desc)
{
    Emitter& emitter = m_emitters.Add();
    emitter.desc = desc;
    emitter.time = desc.interval;     // emits at once
    return static_cast<int32_t>(m_emitters.Count() - 1);
}

void CIGrCloud::PlaceEmitter(Emitter& emitter, const GrMatrix& transform) const
{
    emitter.transform = transform;
    if (!m_wasUpdated)
        emitter.previousPosition = GrMatrixGetTranslation(transform);
}

void CIGrCloud::SetColors(std::span<const GrColorKey> keys)
{
    const bool isPlain = keys.size() == 1 && m_sizes.IsEmpty();
    const size_t count = isPlain ? 1 : GrEffectTableCount(m_desc.lifetime.max, MOST_TABLE_ENTRIES);
    m_tableRate = static_cast<float>(count - 1) / m_desc.lifetime.max;
    GrEffectFillTable(m_colors, keys, count, m_tableRate);
}

void CIGrCloud::SetSizes(std::span<const GrSizeKey> keys)
{
    m_sizes.Clear();
    m_desc.size = keys.front().value;
    if (keys.size() == 1)
        return;
    for (const GrSizeKey& key : keys)
        m_desc.size = std::max(m_desc.size, key.value);
    const size_t count = GrEffectTableCount(m_desc.lifetime.max, MOST_TABLE_ENTRIES);
    m_tableRate = static_cast<float>(count - 1) / m_desc.lifetime.max;
    GrEffectFillTable(m_sizes, keys, count, m_tableRate);
    if (m_colors.Count() != count)
    {
        const uint32_t color = m_colors[0];
        m_colors.Clear();
        m_colors.Resize(count, color);
    }
}

// --- Simulation ---

bool CIGrCloud::Update(float seconds, std::span<const uint32_t> emits)
{
    m_wasUpdated = true;
    if (seconds > 0)
    {
        GrBox box;
        Advance(0, seconds, box);
        GrEffectGiveBack(m_particles);
        m_share.Set(GetVertexCount());

        // Those that vanish at once take as long to make, so they count until the next update.
        uint32_t vanished = 0;
        for (size_t i = std::min(emits.size(), m_emitters.Count()); i-- > 0;)
            if (emits[i])
            {
                vanished += Emit(m_emitters[i], seconds, box);
                m_share.Set(VerticesOf(ParticleCount() + vanished));
            }
        const float room = 1.5f * m_desc.size;
        SetBound(box.min - Vec3{room, room, room}, box.max + Vec3{room, room, room});
    }
    return !m_particles.IsEmpty();
}

void CIGrCloud::Advance(size_t from, float seconds, GrBox& box)
{
    // Backwards, as the last particle takes the place of one that is gone.
    for (size_t i = m_particles.Count(); i-- > from;)
    {
        Particle& particle = m_particles.Data()[i];
        if (StepParticle(particle, seconds))
            box.Add(particle.position);
        else
            m_particles.RemoveUnordered(i);
    }
}

// False when the particle is gone.
bool CIGrCloud::StepParticle(Particle& particle, float seconds) const
{
    particle.age += seconds;
    if (particle.age > particle.lifetime)
        return false;
    const Vec3 from = particle.position;
    Vec3 fromVelocity = particle.velocity;
    const Vec3 acceleration = particle.acceleration - fromVelocity * m_desc.drag;
    particle.position += (fromVelocity + acceleration * (0.5f * seconds)) * seconds;
    particle.velocity += acceleration * seconds;
    for (const GrCloudPlane& plane : planes)
        if (!Meet(plane, particle, from, fromVelocity))
            return false;
    return true;
}

namespace
{
// A random part of the emitter's model, if it has any.
Surface PickSurface(const Emitter& emitter)
{
    if (emitter.desc.kind != GrEmitterKind::SURFACE || !emitter.model || emitter.parts.IsEmpty())
        return {};
    const uint32_t part = emitter.parts[RandomEffectNext() % emitter.parts.Count()];
    const GrGeometry* geometry =
        part < emitter.model->parts.size() ? GrModelGetPartGeoset(*emitter.model, part) : nullptr;
    if (!geometry || geometry->Type() != GR_ID_GEOSET)
        return {};
    const auto& geoset = static_cast<const CIGrGeoset&>(*geometry);
    const std::span<const GrMatrix> matrices = GrModelGetTransformSet(*emitter.model, part);
    return geoset.vertexCount && !matrices.empty() ? Surface{&geoset, matrices.data()} : Surface();
}

SurfacePoint PickPoint(const Surface& surface)
{
    const CIGrGeosetVertices& vertices = surface.geoset->vertices;
    const size_t index = RandomEffectNext() % surface.geoset->vertexCount;
    SurfacePoint point;
    ConvertFvf(&point, 0, GR_FVF_POSITION | GR_FVF_NORMAL, vertices.bytes.Data() + index * vertices.stride,
               vertices.format, 1, surface.matrices, true);
    return point;
}

Vec3 PickOffset(const Emitter& emitter, const Vec3& normal)
{
    const GrRange& radius = emitter.desc.radius;
    const auto axis = [&](size_t row) -> Vec3 {
        return {emitter.transform.rows[row][0], emitter.transform.rows[row][1], emitter.transform.rows[row][2]};
    };
    switch (emitter.desc.kind)
    {
    case GrEmitterKind::RING:
    {
        if (GrEffectIsZero(radius))
            return {};
        const float angle = GrEffectRandom(0, GR_FULL_TURN), r = GrEffectRandom(radius);
        return (axis(0) * std::cos(angle) + axis(1) * std::sin(angle)) * r;
    }
    case GrEmitterKind::LINE:
        return axis(0) * GrEffectRandom(radius);
    case GrEmitterKind::SURFACE:
        return RandomVecRangePickFacing(GrEffectVectors(radius), normal);
    case GrEmitterKind::RECTANGLE:
    {
        const float u = GrEffectRandom(-1, 1), v = GrEffectRandom(-1, 1);
        return axis(0) * (radius.max * u) + axis(1) * (radius.min * v);
    }
    case GrEmitterKind::BALL:
        break;
    }
    return RandomVecRangePick(GrEffectVectors(radius));
}
}

Particle CIGrCloud::MakeParticle(const Emitter& emitter, const Path& path, float place, float seconds,
                                 const Surface& surface) const
{
    const GrEmitterDesc& desc = emitter.desc;
    const SurfacePoint start = surface.geoset ? PickPoint(surface) : SurfacePoint{path.At(place), {}};
    const Vec3 offset = PickOffset(emitter, start.normal);
    Particle particle;
    particle.position = start.position + offset;
    particle.velocity = desc.velocity;
    if (!GrEffectIsZero(desc.speedAlongPath))
        particle.velocity += path.SlopeAt(place) * (GrEffectRandom(desc.speedAlongPath) / seconds);
    if (!GrEffectIsZero(desc.speedAlongOffset))
        particle.velocity += offset * GrEffectRandom(desc.speedAlongOffset);
    particle.velocity += RandomVecRangePick(GrEffectVectors(desc.randomSpeed));
    particle.acceleration = m_desc.acceleration * (1 / GrEffectRandom(desc.weight)) + m_desc.wind;
    particle.age = 0;
    particle.lifetime = GrEffectRandom(m_desc.lifetime);
    particle.turn = RandomEffectNext() % TURNS;
    return particle;
}

// Answers how many particles have vanished already.
uint32_t CIGrCloud::Emit(Emitter& emitter, float seconds, GrBox& box)
{
    const float interval = emitter.desc.interval;
    emitter.time += seconds;
    if (emitter.time < interval)
        return 0;

    const Vec3 position = GrMatrixGetTranslation(emitter.transform);
    const Vec3 velocity = (position - emitter.previousPosition) / seconds;
    const Path path = {emitter.previousPosition, position, emitter.previousVelocity * seconds, velocity * seconds};
    const Surface surface = PickSurface(emitter);

    // Particles that would be gone already are left out. The first one is as old as the time beyond one interval.
    if (const float late = emitter.time - interval - m_desc.lifetime.max; late > 0)
        emitter.time -= late + (interval - std::fmod(late, interval));
    const uint32_t before = ParticleCount();
    const uint32_t most = std::min(static_cast<uint32_t>(MOST_PARTICLES) - before, GrEffectShare::Left() / 4);
    uint32_t made = 0;
    for (; emitter.time >= interval; ++made)
    {
        // An interval may be too short for as many particles as it asks for.
        if (made == most)
        {
            emitter.time = 0;
            break;
        }
        emitter.time -= interval;
        const float place = (seconds - emitter.time) / seconds;
        m_particles.Append(MakeParticle(emitter, path, place, seconds, surface));
        Advance(m_particles.Count() - 1, emitter.time, box);
    }
    emitter.previousPosition = position;
    emitter.previousVelocity = velocity;
    return before + made - ParticleCount();
}

float CIGrCloud::RemainingLife() const
{
    float left = 0;
    for (const Particle& particle : m_particles)
        left = std::max(left, particle.lifetime - particle.age);
    return left;
}

// --- Drawing ---

size_t CIGrCloud::TableIndex(float age) const
{
    const auto index = static_cast<size_t>(m_tableRate * age + 0.5f);
    return std::min(index, m_colors.Count() - 1);
}

std::array<Vec2, 4> CIGrCloud::TextureCorners(float age) const
{
    const float shown = std::min(m_frames.rate * age + 0.5f, MOST_SHOWN);
    const uint32_t cell = m_frames.first + (static_cast<uint32_t>(shown) + m_frames.first) % m_frames.count;
    const float width = 1 / static_cast<float>(m_frames.columns), height = 1 / static_cast<float>(m_frames.rows);
    const float u = static_cast<float>(cell % m_frames.columns) * width;
    const float v = static_cast<float>(cell / m_frames.columns) * height;
    return {{{u, v}, {u + width, v}, {u + width, v + height}, {u, v + height}}};
}

// The particles' indices, the farthest first.
const uint32_t* CIGrCloud::SortedOrder(const GrMatrix& matrix, const GrMatrix& view) const
{
    static Array<uint64_t>& s_keys = *new Array<uint64_t>;
    static Array<uint32_t>& s_order = *new Array<uint32_t>;
    Vec3 direction;     // of the view, in the cloud's space
    for (size_t row = 0; row < 3; ++row)
        direction += Vec3{matrix.rows[row][0], matrix.rows[row][1], matrix.rows[row][2]} * view.rows[2][row];

    // Depths as whole numbers that fall as they grow, with the index below.
    s_keys.Resize(m_particles.Count());
    for (size_t i = 0; i < s_keys.Count(); ++i)
    {
        const auto bits = std::bit_cast<uint32_t>(Vec3Dot(m_particles.Data()[i].position, direction));
        const uint32_t falling = bits >> 31 ? bits : ~bits & 0x7FFFFFFF;
        s_keys.Data()[i] = uint64_t{falling} << 32 | i;
    }
    std::sort(s_keys.begin(), s_keys.end());
    s_order.Resize(s_keys.Count());
    std::transform(s_keys.begin(), s_keys.end(), s_order.begin(),
                   [](uint64_t key) { return static_cast<uint32_t>(key); });
    return s_order.Data();
}

// Calls write(particle, centre, size, colour) for each, in the order in which they are drawn.
template <typename Write>
void CIGrCloud::ForEachDrawn(const DdiDynamicOutput& output, const GrMatrix& view, Write&& write) const
{
    const GrMatrix& matrix = output.matrices[0];
    const uint32_t* order = output.drawFlags & GR_MATERIAL_SORTED ? SortedOrder(matrix, view) : nullptr;
    const float squared = Vec3LengthSquared({matrix.rows[0][0], matrix.rows[0][1], matrix.rows[0][2]});
    const float scale = squared > 0 ? MathFastSqrt(squared) : 0;
    for (size_t i = 0, count = m_particles.Count(); i < count; ++i)
    {
        const Particle& particle = m_particles.Data()[order ? order[i] : i];
        const size_t entry = TableIndex(particle.age);
        const float size = scale * (m_sizes.IsEmpty() ? m_desc.size : m_sizes.Data()[entry]);
        write(particle, GrMatrixTransformPoint(matrix, particle.position), size,
              GrMaterialPartColor(m_colors.Data()[entry], output.drawFlags));
    }
}

void CIGrCloud::OutputVertices(DdiDynamicOutput& output, const GrMatrix& view)
{
    if (!GrEffectAccepts(output, *this) || !ED_CHECK(output.matrices))
        return;
    output.matricesApplied = true;
    if (DrawsSquares())
        WriteSquares(output, view);
    else
        WriteTriangles(output, view);
}

void CIGrCloud::WriteSquares(DdiDynamicOutput& output, const GrMatrix& view) const
{
    static constexpr Corners UPRIGHT = {
        {{-0.5f, 0.5f}, {}, {}, {}, {0.5f, 0.5f}, {}, {}, {}, {0.5f, -0.5f}, {}, {}, {}, {-0.5f, -0.5f}}};
    const bool isTurned = m_desc.flags & GR_CLOUD_ROTATED;
    const Vec3 right = GrMatrixInverseTransformVector(view, {1, 0, 0});
    const Vec3 up = GrMatrixInverseTransformVector(view, {0, 1, 0});
    const Corners& shape = isTurned ? TurnedCorners() : UPRIGHT;
    std::array<Vec3, TURNS> corners;
    for (uint32_t i = 0; i < TURNS; ++i)
        corners[i] = right * shape[i].x + up * shape[i].y;

    auto* vertex = static_cast<GrEffectVertex*>(output.vertices);
    uint16_t* index = output.indices;
    uint32_t first = 0;
    ForEachDrawn(output, view,
                 [&](const Particle& particle, const Vec3& centre, float size, uint32_t color)
                 {
                     const std::array<Vec2, 4> uv = TextureCorners(particle.age);
                     const uint32_t turn = isTurned ? particle.turn : 0;
                     for (uint32_t k = 0; k < 4; ++k)
                         *vertex++ = {centre + corners[(turn + 4 * k) % TURNS] * size, color, uv[k]};
                     for (const uint32_t corner : {0, 1, 3, 3, 1, 2})
                         *index++ = static_cast<uint16_t>(first + corner);
                     first += 4;
                 });
}

void CIGrCloud::WriteTriangles(DdiDynamicOutput& output, const GrMatrix& view) const
{
    // Each encloses the square that it stands for.
    const Vec3 x = GrMatrixInverseTransformVector(view, {1, 0, 0});
    const Vec3 y = GrMatrixInverseTransformVector(view, {0, 1, 0});
    const Vec3 corners[3] = {y * 1.5f, x - y * 0.5f, -x - y * 0.5f};
    constexpr Vec2 UV[3] = {{0.5f, -1}, {1.5f, 1}, {-0.5f, 1}};
    auto* vertex = static_cast<GrEffectVertex*>(output.vertices);
    ForEachDrawn(output, view,
                 [&](const Particle&, const Vec3& centre, float size, uint32_t color)
                 {
                     for (size_t k = 0; k < 3; ++k)
                         *vertex++ = {centre + corners[k] * size, color, UV[k]};
                 });
}

// --- Handles ---

namespace
{
CIGrCloud* FromHandle(HGrCloud handle)
{
    const HGrGeoset geoset = handle;
    return static_cast<CIGrCloud*>(GrIdFromHandle(GR_ID_DYNAMIC_GEOSET, geoset));
}
}

HGrCloud GrCloudCreate(const GrCloudDesc& desc)
{
    if (!ED_CHECK(PropIsInteractive()) || !ED_CHECK(desc.source || desc.sourceScale == 0))
        return nullptr;
    if (!GrEffectIsBone(desc.bone) || !GrEffectIsRange(desc.lifetime))
        return nullptr;
    if (!(desc.lifetime.min > 0) || !std::isfinite(desc.lifetime.max))
    {
        GrEffectRefuse("its particles live no time, or forever");
        return nullptr;
    }
    CIGrCloud* source = desc.source ? FromHandle(desc.source) : nullptr;
    return HandleCreate(new CIGrCloud(desc, source), "HGrCloud", GR_KEY_GEOSET);
}

int32_t GrCloudAddEmitter(HGrCloud cloud, const GrEmitterDesc& desc)
{
    CIGrCloud* object = FromHandle(cloud);
    if (!object)
        return -1;
    for (const GrRange* range :
         {&desc.radius, &desc.speedAlongPath, &desc.speedAlongOffset, &desc.randomSpeed, &desc.weight})
        if (!GrEffectIsRange(*range))
            return -1;
    if (!(desc.interval > 0) || !(desc.weight.min > 0) || desc.kind > GrEmitterKind::BALL)
    {
        GrEffectRefuse("an emitter has no interval, no weight, or is of an unknown kind");
        return -1;
    }
    return object->AddEmitter(desc);
}

void GrCloudSetEmitterTransform(HGrCloud cloud, uint32_t emitter)
{
    CIGrCloud* object = FromHandle(cloud);
    if (Emitter* found = object ? object->FindEmitter(emitter) : nullptr)
        object->PlaceEmitter(*found, GrTransGetMatrix(GR_TRANS_MODEL));
}

void GrCloudSetEmitterModel(HGrCloud cloud, uint32_t emitter, HGrModel model, std::span<const uint32_t> parts)
{
    CIGrCloud* object = FromHandle(cloud);
    GrModel* surface = model ? GrIdFromHandle(GR_ID_MODEL, model) : nullptr;
    if (!object || !ED_CHECK(!parts.empty()) || (model && !surface))
        return;
    if (Emitter* found = object->FindEmitter(emitter))
    {
        found->model = GrRef<GrModel>(surface);
        found->parts.Clear();
        found->parts.Append(parts);
    }
}

void GrCloudSetColors(HGrCloud cloud, std::span<const GrColorKey> keys)
{
    CIGrCloud* object = FromHandle(cloud);
    if (object && ED_CHECK(!keys.empty()))
        object->SetColors(keys);
}

void GrCloudSetSizes(HGrCloud cloud, std::span<const GrSizeKey> keys)
{
    CIGrCloud* object = FromHandle(cloud);
    if (object && ED_CHECK(!keys.empty()))
        object->SetSizes(keys);
}

void GrCloudSetFrames(HGrCloud cloud, const GrCloudFrames& frames)
{
    CIGrCloud* object = FromHandle(cloud);
    if (!object)
        return;
    if (frames.columns && frames.rows && frames.count && frames.rate >= 0)
        object->SetFrames(frames);
    else
        GrEffectRefuse("its texture holds no pictures");
}

void GrCloudSetPlanes(HGrCloud cloud, std::span<const GrCloudPlane> planes)
{
    CIGrCloud* object = FromHandle(cloud);
    if (!object)
        return;
    object->planes.Clear();
    for (const GrCloudPlane& plane : planes)
        if (plane.response <= GrCloudResponse::VANISH)
            object->planes.Append(plane);
        else
            GrEffectRefuse("particles should do something unknown");
}

bool GrCloudUpdate(HGrCloud cloud, float seconds, std::span<const uint32_t> emits)
{
    CIGrCloud* object = FromHandle(cloud);
    return object && object->Update(seconds, emits);
}

float GrCloudGetRemainingLife(HGrCloud cloud)
{
    const CIGrCloud* object = FromHandle(cloud);
    return object ? object->RemainingLife() : 0;
}

float GrCloudStopEmitters(HGrCloud cloud)
{
    if (CIGrCloud* object = FromHandle(cloud))
        object->StopEmitters();
    return GrCloudGetRemainingLife(cloud);
}
