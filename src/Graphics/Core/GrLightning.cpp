#include "Graphics/Core/GrLightning.h"

#include "Base/rtl/Math.h"
#include "Base/rtl/Prop.h"
#include "Base/rtl/Random.h"
#include "Graphics/Core/GrEffectInt.h"

#include <bit>
#include <cmath>
#include <limits>

namespace
{
constexpr float SHORTEST_INTERVAL = 0.01f;
constexpr float LONGEST_FRAME = 1;     // seconds
constexpr size_t MOST_TABLE_ENTRIES = 16;

// A bolt is a straight line whose points are moved aside, as a part of its length.
struct Bolt
{
    Vec3 start;
    Vec3 end;
    float age = 0;
    float lifetime = 0;
    float phase = 0;
    uint32_t source = 0;
    uint32_t target = 0;
};

uint32_t LowBits(size_t count)
{
    return count >= 32 ? ~0u : (1u << count) - 1;
}

Vec3 PickPoint(const GrLightningEnd& end, const Vec3& towards)
{
    switch (end.spread)
    {
    case GrLightningSpread::DISC:
    {
        const float angle = GrEffectRandom(0, GR_FULL_TURN), r = GrEffectRandom(end.radius);
        return end.position + Vec3{r * std::cos(angle), r * std::sin(angle), 0};
    }
    case GrLightningSpread::HEMISPHERE:
        return end.position + RandomVecRangePickFacing(GrEffectVectors(end.radius), towards);
    case GrLightningSpread::BALL:
        break;
    }
    return end.position + RandomVecRangePick(GrEffectVectors(end.radius));
}
}

class CIGrLightning final : public CIGrDynamicGeoset
{
public:
    explicit CIGrLightning(const GrLightningDesc& desc)
        : CIGrDynamicGeoset(desc.bone), m_desc(desc), m_untilFlicker(desc.flickerRate > 0 ? 1 / desc.flickerRate : 0)
    {
    }

    GrFvf GetVertexFormat() const override { return GR_EFFECT_FORMAT; }
    uint32_t GetIndexCount() const override { return BoltCount() * m_desc.segments * 6; }
    uint32_t GetVertexCount() const override { return BoltCount() * (m_desc.segments + 1) * 2; }
    void OutputVertices(DdiDynamicOutput& output, const GrMatrix& view) override;

    int32_t AddSource(GrLightningSource source);
    int32_t AddTarget(const GrLightningEnd& target);
    void SetSource(uint32_t index, GrLightningSource source);
    void SetTarget(uint32_t index, const GrLightningEnd& target);
    void SetColors(std::span<const GrColorKey> keys);
    bool Update(float seconds, uint32_t sources, uint32_t targets);

private:
    struct Source
    {
        GrLightningSource desc;
        float time;
    };

    uint32_t BoltCount() const { return static_cast<uint32_t>(m_bolts.Count()); }
    uint32_t PathSize() const { return m_desc.segments + 2; }

    void AgeBolts(float seconds);
    void Flicker(float seconds);
    void Strike(uint32_t source, uint32_t targets);
    void MakePath(size_t bolt);
    void Bend(Vec2* path, uint32_t from, uint32_t to);
    void WriteBolt(const Bolt& bolt, const Vec2* path, const Vec3& eye, uint32_t color, GrEffectVertex*& vertex) const;

    GrLightningDesc m_desc;
    Array<Bolt> m_bolts{ArrayStep(5)};
    GrEffectShare m_share;
    Array<Vec2> m_paths;     // of all bolts, one behind the other
    Array<Source> m_sources{ArrayStep(7)};
    Array<GrLightningEnd> m_targets{ArrayStep(10)};
    Array<uint32_t> m_colors{0xFFFFFFFF};
    float m_tableRate = 0;
    float m_untilFlicker;
    float m_flicker = 0;     // -1 to 1; moves the texture
};

int32_t CIGrLightning::AddSource(GrLightningSource source)
{
    source.interval = std::max(source.interval, SHORTEST_INTERVAL);
    // A random part of a huge interval may be infinite.
    m_sources.Append({source, std::min(GrEffectRandom(0, source.interval), source.interval)});
    return static_cast<int32_t>(m_sources.Count() - 1);
}

int32_t CIGrLightning::AddTarget(const GrLightningEnd& target)
{
    if (m_targets.Count() == GR_LIGHTNING_TARGETS)
    {
        GrEffectRefuse("lightning with too many targets");
        return -1;
    }
    return static_cast<int32_t>(m_targets.Append(target) - 1);
}

void CIGrLightning::SetSource(uint32_t index, GrLightningSource source)
{
    if (!ED_CHECK(index < m_sources.Count()))
        return;
    source.interval = std::max(source.interval, SHORTEST_INTERVAL);
    const Vec3 move = source.position - m_sources[index].desc.position;
    m_sources[index].desc = source;
    // What passed of a longer interval is worth one bolt at the most.
    m_sources[index].time = std::min(m_sources[index].time, source.interval);
    for (Bolt& bolt : m_bolts)
        if (bolt.source == index)
            bolt.start += move;
}

void CIGrLightning::SetTarget(uint32_t index, const GrLightningEnd& target)
{
    if (index >= GR_LIGHTNING_TARGETS || !ED_CHECK(index < m_targets.Count()))
        return;     // the first of these were refused
    const Vec3 move = target.position - m_targets[index].position;
    m_targets[index] = target;
    for (Bolt& bolt : m_bolts)
        if (bolt.target == index)
            bolt.end += move;
}

void CIGrLightning::SetColors(std::span<const GrColorKey> keys)
{
    const size_t count = keys.size() == 1 ? 1 : GrEffectTableCount(m_desc.lifetime.max, MOST_TABLE_ENTRIES);
    m_tableRate = count > 1 ? static_cast<float>(count - 1) / m_desc.lifetime.max : 0;
    GrEffectFillTable(m_colors, keys, count, m_tableRate);
}

// --- Simulation ---

bool CIGrLightning::Update(float seconds, uint32_t sources, uint32_t targets)
{
    seconds = std::min(seconds, LONGEST_FRAME);
    AgeBolts(seconds);
    Flicker(seconds);
    sources &= LowBits(m_sources.Count());
    targets &= LowBits(m_targets.Count());
    while (sources)
    {
        const uint32_t index = MathHighestBit(sources);
        sources &= ~(1u << index);
        Source& source = m_sources[index];
        source.time += seconds;
        while (source.time > source.desc.interval)
        {
            source.time -= source.desc.interval;
            Strike(index, targets);
        }
    }
    return !m_bolts.IsEmpty();
}

void CIGrLightning::AgeBolts(float seconds)
{
    GrBox box;
    for (size_t i = m_bolts.Count(); i-- > 0;)
    {
        Bolt& bolt = m_bolts[i];
        bolt.age += seconds;
        if (bolt.age > bolt.lifetime)
        {
            m_paths.Move(i * PathSize(), m_paths.Count() - PathSize(), PathSize());
            m_paths.Truncate(m_paths.Count() - PathSize());
            m_bolts.RemoveUnordered(i);
            continue;
        }
        box.Add(bolt.start);
        box.Add(bolt.end);
    }
    GrEffectGiveBack(m_bolts);
    GrEffectGiveBack(m_paths);
    m_share.Set(GetVertexCount());
    if (!m_bolts.IsEmpty())
        SetBound(box.min, box.max);
}

void CIGrLightning::Flicker(float seconds)
{
    m_untilFlicker -= seconds;
    if (m_untilFlicker > 0 || !(m_desc.flickerRate > 0))
        return;
    m_flicker = GrEffectRandom(-1, 1);
    m_untilFlicker = 1 / m_desc.flickerRate;
    for (size_t i = 0; i < m_bolts.Count(); ++i)
        MakePath(i);
}

void CIGrLightning::Strike(uint32_t sourceIndex, uint32_t targets)
{
    const GrLightningSource& source = m_sources[sourceIndex].desc;
    targets &= source.targets;
    const uint32_t vertices = 2 * (m_desc.segments + 1);
    if (!targets || GetVertexCount() + vertices > GR_EFFECT_MOST_VERTICES || vertices > GrEffectShare::Left())
        return;
    for (uint32_t skip = RandomEffectNext() % static_cast<uint32_t>(std::popcount(targets)); skip; --skip)
        targets &= targets - 1;
    const uint32_t targetIndex = MathLowestBit(targets);
    const GrLightningEnd& target = m_targets[targetIndex];

    Bolt bolt;
    bolt.end = PickPoint(target, source.position - target.position);
    bolt.lifetime = GrEffectRandom(m_desc.lifetime);
    bolt.start = PickPoint(source, target.position - source.position);
    bolt.source = sourceIndex;
    bolt.target = targetIndex;
    m_paths.Resize(m_paths.Count() + PathSize(), {});
    MakePath(m_bolts.Append(bolt) - 1);
    m_share.Set(GetVertexCount());
}

void CIGrLightning::MakePath(size_t bolt)
{
    // Both ends stay where they are.
    Bend(&m_paths[bolt * PathSize()], 0, PathSize() - 1);
    m_bolts[bolt].phase = GrEffectRandom(0, 1);
}

// Moves the middle aside, then that of each half, ever less.
void CIGrLightning::Bend(Vec2* path, uint32_t from, uint32_t to)
{
    if (to - from < 2)
        return;
    const float reach = m_desc.roughness * static_cast<float>(to - from) / static_cast<float>(m_desc.segments);
    const uint32_t middle = from + (to - from) / 2;
    const float y = GrEffectRandom(-1, 1), x = GrEffectRandom(-1, 1);
    path[middle] = (path[from] + path[to]) / 2 + Vec2{x, y} * reach;
    Bend(path, from, middle);
    Bend(path, middle, to);
}

// --- Drawing ---

void CIGrLightning::OutputVertices(DdiDynamicOutput& output, const GrMatrix& view)
{
    if (!GrEffectAccepts(output, *this) || !ED_CHECK(output.matrices))
        return;
    output.matricesApplied = false;
    const Vec3 eye = GrMatrixInverseTransformPoint(output.matrices[0], GrMatrixInverseTransformPoint(view, {}));
    auto* vertex = static_cast<GrEffectVertex*>(output.vertices);
    const Vec2* path = m_paths.Data();
    for (const Bolt& bolt : m_bolts)
    {
        const auto entry = static_cast<size_t>(bolt.age * m_tableRate + 0.5f);
        WriteBolt(bolt, path, eye,
                  GrMaterialPartColor(m_colors[std::min(entry, m_colors.Count() - 1)], output.drawFlags), vertex);
        path += PathSize();
    }

    // A triangle at each end, and squares between them.
    uint16_t* index = output.indices;
    const uint32_t size = 2 * (m_desc.segments + 1);
    for (uint32_t first = 0; first < output.vertexCount; first += size)
    {
        const auto add = [&](uint32_t a, uint32_t b, uint32_t c)
        {
            for (const uint32_t corner : {a, b, c})
                *index++ = static_cast<uint16_t>(first + corner);
        };
        add(0, 2, 1);
        for (uint32_t k = 1; k + 3 < size; k += 2)
        {
            add(k, k + 1, k + 2);
            add(k + 1, k + 3, k + 2);
        }
        add(size - 3, size - 2, size - 1);
    }
}

void CIGrLightning::WriteBolt(const Bolt& bolt, const Vec2* path, const Vec3& eye, uint32_t color,
                              GrEffectVertex*& vertex) const
{
    const Vec3 d = bolt.end - bolt.start;
    const float length = std::sqrt(Vec3LengthSquared(d));
    const Vec3 along = length > 0 ? d / length : Vec3();     // a bolt without length has no width either
    const Vec3 side = Vec3Normalize(Vec3Cross(eye - bolt.start, along)) * m_desc.halfWidth;
    const Vec3 y = Vec3{along.y, -along.x, 0} * length, x = Vec3Cross(along, y);

    const float parts = static_cast<float>(m_desc.segments + 1);
    const float scroll = m_desc.scrollRate;
    float u = (scroll != 0 ? std::fmod(-bolt.age, 1 / scroll) * scroll : 0) + m_flicker +
              (m_desc.flags & GR_LIGHTNING_OWN_PHASES ? bolt.phase : 0);
    const float step = length / (parts * m_desc.textureLength);

    *vertex++ = {bolt.start, color, {u, 0.5f}};
    for (uint32_t i = 1; i <= m_desc.segments; ++i)
    {
        u += step;
        const Vec3 centre = bolt.start + d * (static_cast<float>(i) / parts) + y * path[i].y + x * path[i].x;
        *vertex++ = {centre + side, color, {u, 0}};
        *vertex++ = {centre - side, color, {u, 1}};
    }
    *vertex++ = {bolt.end, color, {u + step, 0.5f}};
}

// --- Handles ---

namespace
{
CIGrLightning* FromHandle(HGrLightning handle)
{
    const HGrGeoset geoset = handle;
    return static_cast<CIGrLightning*>(GrIdFromHandle(GR_ID_DYNAMIC_GEOSET, geoset));
}

bool IsSound(const GrLightningEnd& end)
{
    return GrEffectIsRange(end.radius) &&
           (end.spread <= GrLightningSpread::BALL || GrEffectRefuse("an end of lightning is of an unknown kind"));
}
}

HGrLightning GrLightningCreate(const GrLightningDesc& desc)
{
    constexpr uint32_t MOST_SEGMENTS = GR_EFFECT_MOST_VERTICES / 2 - 1;
    if (!ED_CHECK(PropIsInteractive()) || !GrEffectIsBone(desc.bone) || !GrEffectIsRange(desc.lifetime))
        return nullptr;
    if (!desc.segments || desc.segments > MOST_SEGMENTS || !(desc.textureLength > 0))
    {
        GrEffectRefuse("lightning without segments or texture, or with too many");
        return nullptr;
    }
    return HandleCreate(new CIGrLightning(desc), "HGrLightning", GR_KEY_GEOSET);
}

int32_t GrLightningAddSource(HGrLightning lightning, const GrLightningSource& source)
{
    CIGrLightning* object = FromHandle(lightning);
    return object && IsSound(source) ? object->AddSource(source) : -1;
}

int32_t GrLightningAddTarget(HGrLightning lightning, const GrLightningEnd& target)
{
    CIGrLightning* object = FromHandle(lightning);
    return object && IsSound(target) ? object->AddTarget(target) : -1;
}

void GrLightningSetSource(HGrLightning lightning, uint32_t index, const GrLightningSource& source)
{
    CIGrLightning* object = FromHandle(lightning);
    if (object && IsSound(source))
        object->SetSource(index, source);
}

void GrLightningSetTarget(HGrLightning lightning, uint32_t index, const GrLightningEnd& target)
{
    CIGrLightning* object = FromHandle(lightning);
    if (object && IsSound(target))
        object->SetTarget(index, target);
}

void GrLightningSetColors(HGrLightning lightning, std::span<const GrColorKey> keys)
{
    CIGrLightning* object = FromHandle(lightning);
    if (object && ED_CHECK(!keys.empty()))
        object->SetColors(keys);
}

bool GrLightningUpdate(HGrLightning lightning, float seconds, uint32_t sources, uint32_t targets)
{
    CIGrLightning* object = FromHandle(lightning);
    return object && object->Update(seconds, sources, targets);
}
