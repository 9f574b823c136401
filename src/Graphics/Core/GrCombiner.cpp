#include "Graphics/Core/GrCombiner.h"

namespace
{
constexpr uint32_t GROUP_END = 0xFFFFFFFF;
constexpr uint32_t NO_SLOT = 0xFFFFFFFF;

bool IsDynamic(const GrGeometry& geometry)
{
    return geometry.Type() == GR_ID_DYNAMIC_GEOSET;
}

GrRangeTables TablesOf(const GrGeometry& geometry)
{
    return IsDynamic(geometry) ? static_cast<const CIGrDynamicGeoset&>(geometry).RangeTables()
                               : GrGeosetGetRangeTables(static_cast<const CIGrGeoset&>(geometry));
}

uint32_t MatrixSlotsOf(const GrGeometry& geometry)
{
    return IsDynamic(geometry) ? static_cast<const CIGrDynamicGeoset&>(geometry).MatrixSlotCount()
                               : GrGeosetGetMatrixSlotCount(static_cast<const CIGrGeoset&>(geometry));
}

// Calls visit(range, bones) for the ranges of all parts, numbered through.
template <typename Visit>
void ForEachRange(std::span<const GrCombinerPart> parts, Visit&& visit)
{
    uint32_t range = 0;
    for (const GrCombinerPart& part : parts)
    {
        const GrRangeTables tables = TablesOf(*part.geometry);
        size_t first = 0;
        for (const uint32_t count : tables.counts)
        {
            visit(range++, tables.bones.subspan(first, count));
            first += count;
        }
    }
}

// The mean of some matrices, number by number.
template <size_t COUNT>
const uint32_t* RunGroup(const uint32_t* at, GrMatrix* matrices)
{
    for (; *at != GROUP_END; at += 1 + COUNT)
    {
        GrMatrix mean = matrices[at[1]];
        if constexpr (COUNT > 1)
        {
            for (size_t source = 2; source <= COUNT; ++source)
            {
                const GrMatrix& m = matrices[at[source]];
                for (size_t row = 0; row < 3; ++row)
                    for (size_t column = 0; column < 4; ++column)
                        mean.rows[row][column] += m.rows[row][column];
                mean.flags |= m.flags;
            }
            for (auto& row : mean.rows)
                for (float& value : row)
                    value *= 1.0f / COUNT;
        }
        matrices[at[0]] = mean;
    }
    return at + 1;
}
}

void GrCombiner::Build(std::span<const GrCombinerPart> parts)
{
    static Array<GrMatrix>& s_saved = *new Array<GrMatrix>;
    s_saved.Clear();
    for (const uint32_t slot : m_boneSlots)
        s_saved.Append(m_matrices[slot]);

    m_firstRange.Clear();
    m_bounds.Clear();
    m_hasDynamicParts = false;
    uint32_t ranges = 0;
    for (const GrCombinerPart& part : parts)
    {
        m_firstRange.Append(ranges);
        ranges += static_cast<uint32_t>(TablesOf(*part.geometry).counts.size());
        if (IsDynamic(*part.geometry))
        {
            m_bounds.Resize(ranges, static_cast<const CIGrDynamicGeoset&>(*part.geometry).Bound());
            m_hasDynamicParts = true;
        }
        else
            GrGeosetGetRangeBounds(static_cast<const CIGrGeoset&>(*part.geometry), m_bounds);
    }
    m_firstRange.Append(ranges);
    ED_CHECK(m_bounds.Count() == ranges);
    m_spheres.Resize(ranges, GrSphere());

    PlaceBones(parts);
    WriteProgram(parts);
    for (size_t bone = 0; bone < std::min(s_saved.Count(), m_boneSlots.Count()); ++bone)
        m_matrices[m_boneSlots[bone]] = s_saved[bone];
    m_isDirty = true;
}

// A bone gets the slot of the range that follows the fewest bones beside it, and among those of the last one: the
// program writes that range only when nothing reads the bone any more. Bones that find the slot taken get one behind
// the ranges.
void GrCombiner::PlaceBones(std::span<const GrCombinerPart> parts)
{
    struct Choice
    {
        uint32_t range;
        uint32_t boneCount;     // that the range follows; 0 while no range follows this bone
    };
    static Array<Choice>& s_choices = *new Array<Choice>;
    static Array<uint32_t>& s_owners = *new Array<uint32_t>;     // the lowest bone that chose each range

    uint32_t bones = 0;
    for (const GrCombinerPart& part : parts)
        bones = std::max(bones, MatrixSlotsOf(*part.geometry));
    s_choices.Clear();
    s_choices.Resize(bones, Choice{0, 0});
    ForEachRange(parts,
                 [](uint32_t range, std::span<const uint32_t> followed)
                 {
                     const auto count = static_cast<uint32_t>(followed.size());
                     for (const uint32_t bone : followed)
                         if (Choice& choice = s_choices[bone]; choice.boneCount == 0 || count <= choice.boneCount)
                             choice = {range, count};
                 });

    const uint32_t ranges = m_firstRange.Last();
    s_owners.Clear();
    s_owners.Resize(ranges, NO_SLOT);
    for (uint32_t bone = bones; bone-- > 0;)
        if (s_choices[bone].boneCount)
            s_owners[s_choices[bone].range] = bone;

    uint32_t next = ranges;
    m_boneSlots.Clear();
    m_boneSlots.Resize(bones, NO_SLOT);
    for (uint32_t bone = bones; bone-- > 0;)
    {
        const Choice& choice = s_choices[bone];
        const bool hasRange = choice.boneCount && (choice.boneCount == 1 || s_owners[choice.range] == bone);
        m_boneSlots[bone] = hasRange ? choice.range : next++;
    }
    m_matrices.Clear();
    m_matrices.Resize(next, GrMatrix{});
}

void GrCombiner::WriteProgram(std::span<const GrCombinerPart> parts)
{
    m_program.Clear();
    for (size_t count = GR_RANGE_BONES; count > 0; --count)
    {
        ForEachRange(parts,
                     [&](uint32_t range, std::span<const uint32_t> followed)
                     {
                         if (followed.size() != count || (count == 1 && m_boneSlots[followed[0]] == range))
                             return;
                         m_program.Append(range);
                         for (const uint32_t bone : followed)
                             m_program.Append(m_boneSlots[bone]);
                     });
        m_program.Append(GROUP_END);
    }
}

void GrCombiner::RunProgram()
{
    const uint32_t* at = m_program.Data();
    at = RunGroup<4>(at, m_matrices.Data());
    at = RunGroup<3>(at, m_matrices.Data());
    at = RunGroup<2>(at, m_matrices.Data());
    RunGroup<1>(at, m_matrices.Data());
}

void GrCombiner::CombineNow(std::span<const GrCombinerPart> parts)
{
    // A second run would take ranges that share a bone's slot for the bone.
    if (std::exchange(m_isDirty, false))
        RunProgram();

    constexpr uint32_t MOVES_MORE_THAN_CENTRE = GR_MATRIX_ROTATED | GR_MATRIX_SCALED;
    for (size_t i = 0; i < parts.size(); ++i)
    {
        const size_t first = m_firstRange.Data()[i], end = m_firstRange.Data()[i + 1];
        if (IsDynamic(*parts[i].geometry))
            m_bounds[first] = static_cast<const CIGrDynamicGeoset&>(*parts[i].geometry).Bound();
        for (size_t range = first; range < end; ++range)
        {
            const GrMatrix& m = m_matrices.Data()[range];
            const GrBound& bound = m_bounds.Data()[range];
            GrSphere& sphere = m_spheres.Data()[range];
            if (m.flags & MOVES_MORE_THAN_CENTRE)
                sphere = {GrMatrixTransformPoint(m, bound.centre), bound.radius * GrMatrixGetMaxScale(m)};
            else
                sphere = {bound.centre + Vec3{m.rows[0][3], m.rows[1][3], m.rows[2][3]}, bound.radius};
        }

        GrBound& whole = *parts[i].bound;
        if (end - first == 1 && !(m_matrices.Data()[first].flags & MOVES_MORE_THAN_CENTRE))
        {
            whole = m_bounds.Data()[first];
            whole.centre = m_spheres.Data()[first].centre;
        }
        else
            whole = GrBoundFromSpheres(std::span<const GrSphere>(m_spheres).subspan(first, end - first));
    }
}
