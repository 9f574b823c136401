// What device layers ask about models. Each answer holds until the next one of its kind.

#include "Graphics/Core/GrModelInt.h"

#include "Graphics/Core/GrTrans.h"

namespace
{
constexpr uint32_t SELECTOR_MASK = 0xFF;     // the rest of a stage's selector is the layer's
constexpr int32_t NO_SELECTOR = -1;

// Scratch that only grows, so that a steady frame allocates nothing.
template <typename T>
Array<T>& Scratch()
{
    static Array<T>& scratch = *new Array<T>;
    scratch.Clear();
    return scratch;
}

std::span<const GrMatrix> MatricesOf(uint32_t model, uint32_t part)
{
    auto* object = GrIdGetAs<GrModel>(GR_ID_MODEL, model);
    return object ? GrModelGetTransformSet(*object, part) : std::span<const GrMatrix>();
}

// Calls use(stage, transform) for the stages that choose one.
template <typename Use>
void ForEachStage(std::span<const GrMatrix> transforms, uint32_t stageCount, const int32_t* selectors, Use&& use)
{
    for (uint32_t stage = 0; stage < stageCount; ++stage)
        if (selectors[stage] != NO_SELECTOR)
        {
            const uint32_t index = static_cast<uint32_t>(selectors[stage]) & SELECTOR_MASK;
            if (ED_CHECK(index < transforms.size()))
                use(stage, transforms[index]);
        }
}
}

uint32_t DdiModelGetId(uint32_t model)
{
    const auto* object = GrIdGetAs<GrModel>(GR_ID_MODEL, model);
    return object ? object->id : 0;
}

const GrPlane* DdiModelGetDepthPlanes(uint32_t view, uint32_t model, uint32_t part)
{
    Array<GrPlane>& planes = Scratch<GrPlane>();
    const GrView* viewObject = GrViewGetById(view);
    if (!viewObject)
        return nullptr;
    const GrPlane depth = GrViewGetDepthPlane(viewObject);
    for (const GrMatrix& matrix : MatricesOf(model, part))
    {
        const auto& m = matrix.rows;
        const auto column = [&](size_t c) { return depth.a * m[0][c] + depth.b * m[1][c] + depth.c * m[2][c]; };
        planes.Append({column(0), column(1), column(2), column(3) + depth.d});
    }
    return planes.Data();
}

const GrMatrix* DdiModelGetTransforms(uint32_t model, uint32_t part)
{
    return MatricesOf(model, part).data();
}

const GrMatrix4x4* DdiModelGetTransforms4x4(uint32_t model, uint32_t part, uint32_t* count)
{
    Array<GrMatrix4x4>& matrices = Scratch<GrMatrix4x4>();
    for (const GrMatrix& matrix : MatricesOf(model, part))
        matrices.Append(GrMatrixToDeviceAffine(matrix));
    *count = static_cast<uint32_t>(matrices.Count());
    return matrices.Data();
}

const GrVector4* DdiModelGetTransforms3x4(uint32_t model, uint32_t part, uint32_t* count)
{
    Array<GrVector4>& rows = Scratch<GrVector4>();
    const std::span<const GrMatrix> matrices = MatricesOf(model, part);
    for (const GrMatrix& matrix : matrices)
        for (const auto& row : matrix.rows)
            rows.Append({row[0], row[1], row[2], row[3]});
    *count = static_cast<uint32_t>(matrices.size());
    return rows.Data();
}

const GrVector4* DdiModelGetBumpMatrices(uint32_t model, uint32_t stageCount, const int32_t* selectors)
{
    static Array<GrVector4>& s_bumps = *new Array<GrVector4>;
    s_bumps.Clear();
    s_bumps.Resize(stageCount, GrVector4{});
    if (const auto* object = GrIdGetAs<GrModel>(GR_ID_MODEL, model))
        ForEachStage(object->bumpTransforms, stageCount, selectors,
                     [](uint32_t stage, const GrMatrix& m) {
                         s_bumps[stage] = {m.rows[0][0], m.rows[1][0], m.rows[0][1], m.rows[1][1]};
                     });
    return s_bumps.Data();
}

const GrMatrix4x4* DdiModelGetTextureTransforms(uint32_t model, uint32_t stageCount, const int32_t* selectors,
                                                const bool* full)
{
    static Array<GrMatrix4x4>& s_transforms = *new Array<GrMatrix4x4>;
    s_transforms.Clear();
    s_transforms.Resize(stageCount, GrMatrix4x4{});
    if (const auto* object = GrIdGetAs<GrModel>(GR_ID_MODEL, model))
        ForEachStage(object->textureTransforms, stageCount, selectors,
                     [full](uint32_t stage, const GrMatrix& m)
                     { s_transforms[stage] = full[stage] ? GrMatrixToDeviceAffine(m) : GrMatrixToDeviceTexture2d(m); });
    return s_transforms.Data();
}
