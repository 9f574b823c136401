// Geosets, as the other modules of the core see them: the static ones, and the base of all that are made anew each frame.
//
// A geoset's vertices are divided into ranges. Each range follows one matrix of the model, which is the mean of the
// bones that the range names.
#pragma once

#include "Base/rtl/Array.h"
#include "Graphics/Core/GrFvf.h"
#include "Graphics/Core/GrMatrix.h"
#include "Graphics/Core/grint.h"

// The bones of each range, range after range: counts[r] indices for range r.
struct GrRangeTables
{
    std::span<const uint32_t> counts;
    std::span<const uint32_t> bones;
};

// --- Static geosets ---

class CIGrGeoset;

// Null for what GrGeosetCreate refuses; else with one reference and no handle.
CIGrGeoset* GrGeosetCreateObject(uint32_t vertexCount, GrFvf format, const void* vertices, uint32_t indexCount,
                                 const uint16_t* indices, uint32_t ownership);

// A geoset with one range whose vertices and indices the caller fills in place. One reference and no handle.
struct GrGeosetParts
{
    CIGrGeoset* geoset;
    uint8_t* vertices;
    GrFvf format;
    uint16_t* indices;
};
GrGeosetParts GrGeosetCreateEmpty(uint32_t vertexCount, uint32_t texCoordSets, uint32_t indexCount);

// Where the next geoset goes while several are merged.
struct GrMergeBase
{
    uint32_t vertex = 0;
    uint32_t index = 0;
};
void GrGeosetAppendTransformed(const CIGrGeoset& geoset, const GrGeosetParts& to, GrMergeBase& base,
                               const GrMatrix* matrices, const GrMatrix& textureTransform);

// Give the geoset's copy, which begins at `vertices`, coordinates in a set that the geoset itself lacks.
void GrGeosetFillTexCoords(const CIGrGeoset& geoset, uint8_t* vertices, GrFvf format, const Vec2& uv, uint32_t set);
void GrGeosetClearTexCoords(const CIGrGeoset& geoset, uint8_t* vertices, GrFvf format, uint32_t set);

uint32_t GrGeosetGetRangeCount(const CIGrGeoset& geoset);
uint32_t GrGeosetGetIndexCount(const CIGrGeoset& geoset);
uint32_t GrGeosetGetVertexCount(const CIGrGeoset& geoset);         // that the indices may use
uint32_t GrGeosetGetMatrixSlotCount(const CIGrGeoset& geoset);     // 1 + the highest bone
uint32_t GrGeosetGetVertexId(const CIGrGeoset& geoset);            // GR_ID_VERTICES
GrRangeTables GrGeosetGetRangeTables(const CIGrGeoset& geoset);

// Appends a bound for each range.
void GrGeosetGetRangeBounds(const CIGrGeoset& geoset, Array<GrBound>& bounds);

// Lowers the distance to the nearest hit and answers true, or false without one. There is a matrix for each range. A
// slope of 0 casts a ray, others a cone.
bool GrGeosetCastConeRanges(const CIGrGeoset& geoset, std::span<const GrMatrix> matrices, const Vec3& origin,
                            const Vec3& direction, float slope, float& distance);

// --- Dynamic geosets: dynasets, cloth, clouds, lightning and streaks ---

class CIGrDynamicGeoset : public GrGeometry
{
public:
    virtual uint32_t GetKind() const { return 0; }
    virtual GrFvf GetVertexFormat() const = 0;

    // Writes as many vertices and indices as the counts below say. `view` is the camera's matrix.
    virtual void OutputVertices(DdiDynamicOutput& output, const GrMatrix& view) = 0;
    virtual uint32_t GetIndexCount() const { return 0; }     // 0: the vertices are plain triangles
    virtual uint32_t GetVertexCount() const = 0;

    const GrBound& Bound() const { return m_bound; }
    uint32_t RangeCount() const { return static_cast<uint32_t>(m_rangeCounts.Count()); }
    uint32_t MatrixSlotCount() const { return m_matrixSlots; }
    GrRangeTables RangeTables() const { return {m_rangeCounts, m_rangeBones}; }

protected:
    explicit CIGrDynamicGeoset(uint32_t bone);     // one range
    explicit CIGrDynamicGeoset(const GrRangeTables& tables);

    // Corners beyond a million, or none at all, leave an empty bound.
    void SetBound(const Vec3& min, const Vec3& max);

private:
    GrBound m_bound;
    Array<uint32_t> m_rangeCounts, m_rangeBones;
    uint32_t m_matrixSlots;
};
