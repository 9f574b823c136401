#include "Graphics/Core/GrStreak.h"

#include "Base/rtl/Prop.h"
#include "Graphics/Core/GrEffectInt.h"

#include <cmath>
#include <limits>

namespace
{
constexpr size_t MOST_SAMPLES = GR_EFFECT_MOST_VERTICES / 2;     // in a set

struct Sample
{
    Vec3 a, b;
    Vec3 velocityA, velocityB;
    float life;      // 1 at first, 0 when it has faded
    float birth;     // on the streak's clock

    void Move(float time)
    {
        a += velocityA * time;
        b += velocityB * time;
    }
};

// Samples from the oldest to the newest, in a ring that never grows.
class Ring
{
public:
    explicit Ring(size_t capacity) { m_samples.Resize(capacity, Sample{}); }

    size_t Count() const { return m_count; }
    size_t Capacity() const { return m_samples.Count(); }
    Sample& operator[](size_t i) { return m_samples[(m_start + i) % m_samples.Count()]; }
    const Sample& operator[](size_t i) const { return m_samples[(m_start + i) % m_samples.Count()]; }

    void DropOldest()
    {
        if (!ED_CHECK(m_count))
            return;
        m_start = (m_start + 1) % m_samples.Count();
        --m_count;
    }
    void DropNewest()
    {
        if (ED_CHECK(m_count))
            --m_count;
    }
    Sample& Append(const Sample& sample)
    {
        if (m_count == m_samples.Count())
            DropOldest();
        ++m_count;
        return (*this)[m_count - 1] = sample;
    }

private:
    Array<Sample> m_samples;
    size_t m_start = 0;
    size_t m_count = 0;
};

// The place on a smooth curve through the last three positions: m runs from the middle one to the newest.
Vec3 Between(const Vec3& older, const Vec3& newer, const Vec3& newest, float m)
{
    const float m2 = m * m, m3 = m2 * m;
    return newest * (0.5f * m + 0.75f * m2 - 0.25f * m3) + newer * (1 - 1.5f * m2 + 0.5f * m3) +
           older * (0.75f * m2 - 0.25f * m3 - 0.5f * m);
}

struct Streak
{
    Streak(const GrStreakDesc& description, size_t capacity) : desc(description), samples(capacity) {}

    GrStreakDesc desc;
    Ring samples;
    uint32_t color = 0xFFFFFFFF;
    float time = 0;      // since the last sample; in distance mode these are distances
    float clock = 0;     // of the last sample
    bool isNew = true;
    Vec3 previousA[2], previousB[2];     // the older one first
    GrBox box;

    void Update(float seconds, const GrStreakEdge& edge);
    void Write(GrEffectVertex*& vertex, uint32_t drawFlags) const;

private:
    void Age(float step);
    void AddSamples(float step, const GrStreakEdge& edge);
    void Enclose(const Sample& sample);
};

void Streak::Update(float seconds, const GrStreakEdge& edge)
{
    box = {};
    if (std::exchange(isNew, false))
    {
        previousA[0] = previousA[1] = edge.a;
        previousB[0] = previousB[1] = edge.b;
    }
    if (samples.Count() > 1)
        samples.DropNewest();     // it only marked where the edge was

    const float step =
        desc.flags & GR_STREAK_BY_DISTANCE ? std::sqrt(Vec3LengthSquared(edge.a - previousA[1])) : seconds;
    Age(step);
    AddSamples(step, edge);
    previousA[0] = std::exchange(previousA[1], edge.a);
    previousB[0] = std::exchange(previousB[1], edge.b);
    Enclose(samples.Append({edge.a, edge.b, edge.velocityA, edge.velocityB, 1, clock + time}));
}

void Streak::Age(float step)
{
    const float faded = step / desc.duration;
    size_t kept = 0;
    for (size_t i = samples.Count(); i > 0; --i)
    {
        // One that has faded stays as long as the next one hasn't: the ribbon ends between them.
        if (kept + 1 < samples.Count() && samples[kept + 1].life <= faded)
        {
            samples.DropOldest();
            continue;
        }
        Sample& sample = samples[kept++];
        sample.life = std::max(sample.life - faded, 0.0f);
        sample.Move(step);
        Enclose(sample);
    }
}

void Streak::AddSamples(float step, const GrStreakEdge& edge)
{
    time += step;
    if (time > desc.duration)
        time = desc.duration + std::remainder(time - desc.duration, desc.interval);
    while (time >= desc.interval)
    {
        time -= desc.interval;
        clock += desc.interval;
        const float place = (step - time) / step;
        Sample& sample = samples.Append({Between(previousA[0], previousA[1], edge.a, place),
                                         Between(previousB[0], previousB[1], edge.b, place), edge.velocityA,
                                         edge.velocityB, 1 - time / desc.duration, clock});
        sample.Move(time);
    }
}

void Streak::Enclose(const Sample& sample)
{
    box.Add(sample.a);
    box.Add(sample.b);
}

void Streak::Write(GrEffectVertex*& vertex, uint32_t drawFlags) const
{
    const float scale = desc.textureScale / desc.duration;
    const bool isFixed = desc.flags & GR_STREAK_FIXED_TEXTURE;
    for (size_t i = 0; i < samples.Count(); ++i)
    {
        const Sample& sample = samples[i];
        const uint32_t alpha =
            desc.flags & GR_STREAK_SOLID
                ? 255
                : static_cast<uint32_t>(static_cast<float>(color >> 24) * std::max(sample.life, 0.0f));
        const uint32_t faded = GrMaterialPartColor((color & 0xFFFFFF) | alpha << 24, drawFlags);
        const float u = isFixed ? scale * sample.birth : 1 + scale * (sample.birth - (clock + time));
        *vertex++ = {sample.a, faded, {u, 0}};
        *vertex++ = {sample.b, faded, {u, 1}};
    }
}
}

class CIGrStreakSet final : public CIGrDynamicGeoset
{
public:
    explicit CIGrStreakSet(uint32_t bone) : CIGrDynamicGeoset(bone) {}

    GrFvf GetVertexFormat() const override { return GR_EFFECT_FORMAT; }
    uint32_t GetVertexCount() const override { return 2 * m_sampleCount; }
    uint32_t GetIndexCount() const override
    {
        size_t squares = 0;
        for (const Streak& streak : m_streaks)
            squares += std::max<size_t>(streak.samples.Count(), 1) - 1;
        return static_cast<uint32_t>(6 * squares);
    }
    void OutputVertices(DdiDynamicOutput& output, const GrMatrix& view) override;

    int32_t Add(const GrStreakDesc& desc);
    Streak* Find(uint32_t index) { return ED_CHECK(index < m_streaks.Count()) ? &m_streaks[index] : nullptr; }
    void Update(Streak& streak, float seconds, const GrStreakEdge& edge);
    void UpdateBound();

private:
    Array<Streak> m_streaks;
    uint32_t m_sampleCount = 0;
    size_t m_capacity = 0;     // of all streaks
    GrEffectShare m_share;
};

int32_t CIGrStreakSet::Add(const GrStreakDesc& desc)
{
    constexpr size_t SPARE = 3;     // the head, the faded end, and one for rounding
    const float samples = std::ceil(desc.duration / desc.interval);
    if (!(desc.duration > 0 && desc.interval > 0) ||
        !(samples + SPARE <= static_cast<float>(MOST_SAMPLES - m_capacity)))
    {
        GrEffectRefuse("a streak has no duration or interval, or too many samples");
        return -1;
    }

    // One that finds less room has fewer samples, each of which stands for a longer time.
    const size_t room = std::max<size_t>(std::min<size_t>(static_cast<size_t>(samples), GrEffectShare::Left() / 2), 1);
    GrStreakDesc fitting = desc;
    fitting.interval = std::max(desc.interval, desc.duration / static_cast<float>(room));
    m_capacity += room + SPARE;
    m_share.Set(static_cast<uint32_t>(2 * m_capacity));
    m_streaks.Add(fitting, room + SPARE);
    return static_cast<int32_t>(m_streaks.Count() - 1);
}

void CIGrStreakSet::Update(Streak& streak, float seconds, const GrStreakEdge& edge)
{
    const size_t before = streak.samples.Count();
    streak.Update(seconds, edge);
    m_sampleCount += static_cast<uint32_t>(streak.samples.Count() - before);
}

void CIGrStreakSet::UpdateBound()
{
    GrBox box;
    for (const Streak& streak : m_streaks)
        box.Add(streak.box);
    SetBound(box.min, box.max);
}

void CIGrStreakSet::OutputVertices(DdiDynamicOutput& output, const GrMatrix&)
{
    if (!GrEffectAccepts(output, *this))
        return;
    output.matricesApplied = false;
    auto* vertex = static_cast<GrEffectVertex*>(output.vertices);
    uint16_t* index = output.indices;
    uint32_t first = 0;
    for (const Streak& streak : m_streaks)
    {
        streak.Write(vertex, output.drawFlags);
        const auto end = first + 2 * static_cast<uint32_t>(streak.samples.Count());
        for (; first + 2 < end; first += 2)
            for (const uint32_t corner : {0, 2, 3, 0, 3, 1})
                *index++ = static_cast<uint16_t>(first + corner);
        first = end;
    }
}

// --- Handles ---

namespace
{
CIGrStreakSet* FromHandle(HGrStreak handle)
{
    const HGrGeoset geoset = handle;
    return static_cast<CIGrStreakSet*>(GrIdFromHandle(GR_ID_DYNAMIC_GEOSET, geoset));
}
}

HGrStreak GrStreakCreate(uint32_t bone)
{
    if (!ED_CHECK(PropIsInteractive()) || !GrEffectIsBone(bone))
        return nullptr;
    return HandleCreate(new CIGrStreakSet(bone), "HGrStreak", GR_KEY_GEOSET);
}

int32_t GrStreakAdd(HGrStreak set, const GrStreakDesc& desc)
{
    CIGrStreakSet* object = FromHandle(set);
    return object ? object->Add(desc) : -1;
}

void GrStreakUpdate(HGrStreak set, uint32_t streak, float seconds, const GrStreakEdge& edge)
{
    CIGrStreakSet* object = FromHandle(set);
    if (Streak* found = object ? object->Find(streak) : nullptr)
        object->Update(*found, seconds, edge);
}

void GrStreakSetColor(HGrStreak set, uint32_t streak, uint32_t argb)
{
    CIGrStreakSet* object = FromHandle(set);
    if (Streak* found = object ? object->Find(streak) : nullptr)
        found->color = argb;
}

void GrStreakUpdateBound(HGrStreak set)
{
    if (CIGrStreakSet* object = FromHandle(set))
        object->UpdateBound();
}
