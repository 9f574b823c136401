// The matrices of a model: one for each bone, and one for each range of vertices, the mean of the bones it follows.
//
// A range that follows a single bone shares its slot with it, so most models need no work here. Bounds of ranges and
// parts follow from the matrices.
#pragma once

#include "Graphics/Core/GrGeoInt.h"

struct GrCombinerPart
{
    GrGeometry* geometry;
    GrBound* bound;     // where the part's bound in the world goes
};

class GrCombiner
{
public:
    // Lays the slots out anew; bones that there were before keep their matrices.
    void Build(std::span<const GrCombinerPart> parts);

    uint32_t BoneCount() const { return static_cast<uint32_t>(m_boneSlots.Count()); }
    const GrMatrix& Bone(uint32_t bone) const { return m_matrices[m_boneSlots[bone]]; }
    void SetBone(uint32_t bone, const GrMatrix& matrix)
    {
        m_matrices[m_boneSlots[bone]] = matrix;
        m_isDirty = true;
    }

    // Brings ranges and bounds up to date with the bones and the dynamic geosets.
    void Combine(std::span<const GrCombinerPart> parts)
    {
        if (m_isDirty || m_hasDynamicParts)
            CombineNow(parts);
    }

    // These hold what the last Combine found.
    std::span<const GrMatrix> RangeMatrices(uint32_t part) const
    {
        return std::span<const GrMatrix>(m_matrices).subspan(m_firstRange[part], RangeCount(part));
    }
    std::span<const GrSphere> Spheres() const { return m_spheres; }

private:
    uint32_t RangeCount(uint32_t part) const { return m_firstRange[part + size_t(1)] - m_firstRange[part]; }

    void PlaceBones(std::span<const GrCombinerPart> parts);
    void WriteProgram(std::span<const GrCombinerPart> parts);
    void CombineNow(std::span<const GrCombinerPart> parts);
    void RunProgram();

    Array<uint32_t> m_firstRange{ArrayStep(8)};     // of each part, and the number of all at the end
    Array<GrBound> m_bounds{ArrayStep(8)};          // of each range, as the geoset has it
    Array<GrSphere> m_spheres{ArrayStep(8)};        // of each range, in the world
    Array<GrMatrix> m_matrices{ArrayStep(8)};       // those of the ranges, then bones that need a slot of their own
    Array<uint32_t> m_boneSlots{ArrayStep(8)};

    // For ranges of four bones, then three, two and one: the range's slot and those of its bones. Each group ends with
    // GROUP_END.
    Array<uint32_t> m_program{ArrayStep(8)};
    bool m_isDirty = false;
    bool m_hasDynamicParts = false;
};
