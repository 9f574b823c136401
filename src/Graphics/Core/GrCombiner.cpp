#include "Graphics/Core/GrCombiner.h"

namespace
{
constexpr uint32_t GROUP_END = 0xFFFFFFFF;

GrRangeTables TablesOf(const GrModelPart& part)
{
    return part.IsDynamic() ? part.Dynamic().RangeTables() : GrGeosetGetRangeTables(part.Static());
}

uint32_t MatrixSlotsOf(const GrModelPart& part)
{
    return part.IsDynamic() ? part.Dynamic().MatrixSlotCount() : GrGeosetGetMatrixSlotCount(part.Static());
}

// Calls visit(range, bones) for the ranges of all parts, numbered through.
template <typename Visit>
void ForEachRange(std::span<const GrModelPart> parts, Visit&& visit)
{
    uint32_t range = 0;
    for (const GrModelPart& part : parts)
    {
        const GrRangeTables tables = TablesOf(part);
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

// What a model's layout is made from. It only grows, and serves one model after the other.
struct Draft
{
    Array<uint32_t> firstRanges;
    Array<GrBound> bounds;
    Array<uint32_t> boneSlots;
    Array<uint32_t> program;
    uint32_t slots;
    bool hasDynamicParts;

    void FindRanges(std::span<const GrModelPart> parts);
    void PlaceBones(std::span<const GrModelPart> parts);
    void WriteProgram(std::span<const GrModelPart> parts);
};

void Draft::FindRanges(std::span<const GrModelPart> parts)
{
    firstRanges.Clear();
    bounds.Clear();
    hasDynamicParts = false;
    for (const GrModelPart& part : parts)
    {
        firstRanges.Append(static_cast<uint32_t>(bounds.Count()));
        if (part.IsDynamic())
        {
            bounds.Resize(bounds.Count() + part.Dynamic().RangeCount(), part.Dynamic().Bound());
            hasDynamicParts = true;
        }
        else
            GrGeosetGetRangeBounds(part.Static(), bounds);
    }
    firstRanges.Append(static_cast<uint32_t>(bounds.Count()));
}

// A bone gets the slot of the range that follows the fewest bones beside it, and among those of the last one: the
// program writes that range only when nothing reads the bone any more. Bones that find the slot taken get one behind
// the ranges.
void Draft::PlaceBones(std::span<const GrModelPart> parts)
{
    struct Choice
    {
        uint32_t range;
        uint32_t boneCount;     // that the range follows; 0 while no range follows this bone
    };
    static Array<Choice>& s_choices = *new Array<Choice>;
    static Array<uint32_t>& s_owners = *new Array<uint32_t>;     // the lowest bone that chose each range

    uint32_t bones = 0;
    for (const GrModelPart& part : parts)
        bones = std::max(bones, MatrixSlotsOf(part));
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

    s_owners.Clear();
    s_owners.Resize(bounds.Count(), bones);
    for (uint32_t bone = bones; bone-- > 0;)
        if (s_choices[bone].boneCount)
            s_owners[s_choices[bone].range] = bone;

    slots = static_cast<uint32_t>(bounds.Count());
    boneSlots.Clear();
    boneSlots.Resize(bones, 0);
    for (uint32_t bone = bones; bone-- > 0;)
    {
        const Choice& choice = s_choices[bone];
        const bool hasRange = choice.boneCount && s_owners[choice.range] == bone;
        boneSlots[bone] = hasRange ? choice.range : slots++;
    }
}

void Draft::WriteProgram(std::span<const GrModelPart> parts)
{
    program.Clear();
    for (size_t count = GR_RANGE_BONES; count > 0; --count)
    {
        ForEachRange(parts,
                     [&](uint32_t range, std::span<const uint32_t> followed)
                     {
                         if (followed.size() != count || (count == 1 && boneSlots[followed[0]] == range))
                             return;
                         program.Append(range);
                         for (const uint32_t bone : followed)
                             program.Append(boneSlots[bone]);
                     });
        program.Append(GROUP_END);
    }
}
}

void GrCombiner::Build(std::span<const GrModelPart> parts)
{
    static Draft& s_draft = *new Draft;
    static Array<GrMatrix>& s_saved = *new Array<GrMatrix>;
    s_saved.Clear();
    for (uint32_t bone = 0; bone < BoneCount(); ++bone)
        s_saved.Append(Bone(bone));

    s_draft.FindRanges(parts);
    s_draft.PlaceBones(parts);
    s_draft.WriteProgram(parts);

    m_layout = {s_draft.slots, static_cast<uint32_t>(s_draft.bounds.Count()), static_cast<uint32_t>(parts.size()),
                static_cast<uint32_t>(s_draft.boneSlots.Count())};
    m_block.Clear();
    m_block.Resize(m_layout.slots * sizeof(GrMatrix) + m_layout.ranges * (sizeof(GrSphere) + sizeof(GrBound)) +
                       (m_layout.parts + 1 + m_layout.bones + s_draft.program.Count()) * sizeof(uint32_t),
                   std::byte());
    std::copy(s_draft.bounds.begin(), s_draft.bounds.end(), Bounds());
    std::copy(s_draft.firstRanges.begin(), s_draft.firstRanges.end(), FirstRanges());
    std::copy(s_draft.boneSlots.begin(), s_draft.boneSlots.end(), BoneSlots());
    std::copy(s_draft.program.begin(), s_draft.program.end(), Program());

    for (size_t bone = 0; bone < std::min<size_t>(s_saved.Count(), m_layout.bones); ++bone)
        Matrices()[BoneSlots()[bone]] = s_saved[bone];
    m_hasDynamicParts = s_draft.hasDynamicParts;
    m_isDirty = true;
}

void GrCombiner::RunProgram()
{
    const uint32_t* at = Program();
    at = RunGroup<4>(at, Matrices());
    at = RunGroup<3>(at, Matrices());
    at = RunGroup<2>(at, Matrices());
    RunGroup<1>(at, Matrices());
}

void GrCombiner::CombineNow(std::span<GrModelPart> parts)
{
    // A second run would take ranges that share a bone's slot for the bone.
    if (std::exchange(m_isDirty, false))
        RunProgram();

    constexpr uint32_t MOVES_MORE_THAN_CENTRE = GR_MATRIX_ROTATED | GR_MATRIX_SCALED;
    const GrMatrix* matrices = Matrices();
    GrSphere* spheres = SpheresAt();
    GrBound* bounds = Bounds();
    for (size_t i = 0; i < parts.size(); ++i)
    {
        const size_t first = FirstRanges()[i], end = FirstRanges()[i + 1];
        if (m_hasDynamicParts && parts[i].IsDynamic())
            bounds[first + parts[i].Dynamic().BoundRange()] = parts[i].Dynamic().Bound();
        for (size_t range = first; range < end; ++range)
        {
            const GrMatrix& m = matrices[range];
            const GrBound& bound = bounds[range];
            if (m.flags & MOVES_MORE_THAN_CENTRE)
                spheres[range] = {GrMatrixTransformPoint(m, bound.centre), bound.radius * GrMatrixGetMaxScale(m)};
            else
                spheres[range] = {bound.centre + GrMatrixGetTranslation(m), bound.radius};
        }

        GrBound& whole = parts[i].bound;
        if (end - first == 1 && !(matrices[first].flags & MOVES_MORE_THAN_CENTRE))
        {
            whole = bounds[first];
            whole.centre = spheres[first].centre;
        }
        else
            whole = GrBoundFromSpheres({spheres + first, end - first});
    }
}
