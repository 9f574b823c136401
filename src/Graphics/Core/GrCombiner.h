// The matrices of a model: one for each bone, and one for each range of vertices, the mean of the bones it follows.
//
// A range that follows a single bone shares its slot with it, so most models need no work here. Bounds of ranges and
// parts follow from the matrices.
#pragma once

#include "Graphics/Core/GrGeoInt.h"
#include "Graphics/Core/GrMatInt.h"

struct GrModelPart
{
    GrGeometry* geometry = nullptr;     // with a reference, like the material
    CIGrMaterial* material = nullptr;
    GrMaterialDrawInfo drawInfo = {};     // the material's
    uint32_t color = 0xFFFFFFFF;
    bool isVisible = true;
    GrBound bound;                                   // in the world
    float screens = -1;                              // that it covers; below 0 until somebody looks (GrFill)
    Array<DdiConstant> constants{ArrayStep(12)};     // by rising id

    bool IsDynamic() const { return geometry->Type() == GR_ID_DYNAMIC_GEOSET; }
    const CIGrGeoset& Static() const { return static_cast<const CIGrGeoset&>(*geometry); }
    const CIGrDynamicGeoset& Dynamic() const { return static_cast<const CIGrDynamicGeoset&>(*geometry); }
};

class GrCombiner
{
public:
    // Lays the slots out anew; bones that there were before keep their matrices.
    void Build(std::span<const GrModelPart> parts);

    uint32_t BoneCount() const { return m_layout.bones; }
    bool HasDynamicParts() const { return m_hasDynamicParts; }
    const GrMatrix& Bone(uint32_t bone) const { return Matrices()[BoneSlots()[bone]]; }
    void SetBone(uint32_t bone, const GrMatrix& matrix)
    {
        Matrices()[BoneSlots()[bone]] = matrix;
        m_isDirty = true;
    }

    // Brings ranges and bounds up to date with the bones and the dynamic geosets.
    void Combine(std::span<GrModelPart> parts)
    {
        if (m_isDirty || m_hasDynamicParts)
            CombineNow(parts);
    }

    // These hold what the last Combine found.
    std::span<const GrMatrix> RangeMatrices(uint32_t part) const
    {
        const uint32_t* first = FirstRanges() + part;
        return {Matrices() + first[0], first[1] - first[0]};
    }
    std::span<const GrSphere> Spheres() const { return {SpheresAt(), m_layout.ranges}; }

private:
    // Everything stands in one block, in the order of these functions: thousands of models are gone through each frame,
    // and each separate array would be fetched from memory by itself.
    struct Layout
    {
        uint32_t slots = 0, ranges = 0, parts = 0, bones = 0;
    };

    // Those of the ranges, then of the bones that need a slot of their own.
    GrMatrix* Matrices() const { return reinterpret_cast<GrMatrix*>(const_cast<std::byte*>(m_block.Data())); }

    // Of the ranges: in the world, and as the geosets have them.
    GrSphere* SpheresAt() const { return reinterpret_cast<GrSphere*>(Matrices() + m_layout.slots); }
    GrBound* Bounds() const { return reinterpret_cast<GrBound*>(SpheresAt() + m_layout.ranges); }

    // Of each part, and the number of all ranges at the end.
    uint32_t* FirstRanges() const { return reinterpret_cast<uint32_t*>(Bounds() + m_layout.ranges); }
    uint32_t* BoneSlots() const { return FirstRanges() + m_layout.parts + 1; }

    // For ranges of four bones, then three, two and one: the range's slot and those of its bones. Each group ends with
    // GROUP_END.
    uint32_t* Program() const { return BoneSlots() + m_layout.bones; }

    void CombineNow(std::span<GrModelPart> parts);
    void RunProgram();

    Array<std::byte> m_block;
    Layout m_layout;
    bool m_isDirty = false;
    bool m_hasDynamicParts = false;
};
