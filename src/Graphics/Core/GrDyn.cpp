#include "Graphics/Core/GrDyn.h"

#include "Base/rtl/Prop.h"
#include "Graphics/Core/GrGeoInt.h"

class CIGrDynaset final : public CIGrDynamicGeoset
{
public:
    CIGrDynaset(GrFvf vertexFormat, uint32_t bone) : CIGrDynamicGeoset(bone), format(vertexFormat) {}

    GrFvf GetVertexFormat() const override { return format; }
    uint32_t GetIndexCount() const override { return static_cast<uint32_t>(indices.Count()); }
    uint32_t GetVertexCount() const override { return vertexCount; }
    void OutputVertices(DdiDynamicOutput& output, const GrMatrix& view) override;

    using CIGrDynamicGeoset::SetBound;

    const GrFvf format;
    Array<uint8_t> vertices{ArrayStep(256)};
    Array<uint16_t> indices{ArrayStep(128)};
    uint32_t vertexCount = 0;
    bool areVerticesLocked = false;
    bool areIndicesLocked = false;
};

void CIGrDynaset::OutputVertices(DdiDynamicOutput& output, const GrMatrix&)
{
    if (!ED_CHECK(output.vertexCount == vertexCount && output.indexCount == indices.Count()))
        return;
    if (output.format == format)
        std::copy(vertices.begin(), vertices.end(), static_cast<uint8_t*>(output.vertices));
    else
        ConvertFvf(output.vertices, 0, output.format, vertices.Data(), format, vertexCount, output.matrices, false);
    output.matricesApplied = format & ~output.format & GR_FVF_MATRIX_INDEX;
    std::copy(indices.begin(), indices.end(), output.indices);
}

namespace
{
CIGrDynaset* FromHandle(HGrDynaset handle)
{
    return static_cast<CIGrDynaset*>(GrIdFromHandle(GR_ID_DYNAMIC_GEOSET, handle));
}
}

HGrDynaset GrDynasetCreate(GrFvf format, uint32_t bone)
{
    if (!ED_CHECK(PropIsInteractive()) || !ED_CHECK(bone < GR_MOST_BONES))
        return nullptr;
    return HandleCreate(new CIGrDynaset(format, bone), "HGrDynaset", GR_KEY_GEOSET);
}

void* GrDynasetLockVertices(HGrDynaset dynaset, uint32_t count)
{
    CIGrDynaset* object = FromHandle(dynaset);
    if (!object)
        return nullptr;
    // A forgotten unlock does no harm: the new lock holds.
    ED_CHECK(!object->areVerticesLocked);
    object->areVerticesLocked = true;
    object->vertexCount = count;
    object->vertices.Resize(size_t(count) * GrFvfGetSize(object->format));
    return object->vertices.Data();
}

void GrDynasetUnlockVertices(HGrDynaset dynaset, const Vec3& min, const Vec3& max)
{
    CIGrDynaset* object = FromHandle(dynaset);
    if (!object || !ED_CHECK(object->areVerticesLocked))
        return;
    object->areVerticesLocked = false;
    object->SetBound(min, max);
}

uint16_t* GrDynasetLockIndices(HGrDynaset dynaset, uint32_t count)
{
    CIGrDynaset* object = FromHandle(dynaset);
    if (!object)
        return nullptr;
    ED_CHECK(!object->areIndicesLocked);
    object->areIndicesLocked = true;
    object->indices.Resize(count);
    return object->indices.Data();
}

void GrDynasetUnlockIndices(HGrDynaset dynaset)
{
    CIGrDynaset* object = FromHandle(dynaset);
    if (object && ED_CHECK(object->areIndicesLocked))
        object->areIndicesLocked = false;
}

void GrDynasetSetIndices(HGrDynaset dynaset, std::span<const uint16_t> indices)
{
    CIGrDynaset* object = FromHandle(dynaset);
    if (!object)
        return;
    object->indices.Clear();
    if (indices.empty())
        object->indices.Free();
    object->indices.Append(indices);
}
