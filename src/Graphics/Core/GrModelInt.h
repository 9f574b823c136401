// Models, as the render queue and the device layers' questions see them.
#pragma once

#include "Graphics/Core/GrCombiner.h"
#include "Graphics/Core/GrLightInt.h"
#include "Graphics/Core/GrMatInt.h"
#include "Graphics/Core/GrModel.h"

#include <vector>

constexpr uint32_t GR_BUCKETS = 17;     // one a sort order; bucket 0 stays empty
constexpr uint32_t GR_LAST_BUCKET = 16;

struct GrModelPart
{
    GrGeometry* geometry = nullptr;     // with a reference, like the material
    CIGrMaterial* material = nullptr;
    GrMaterialDrawInfo drawInfo = {};     // the material's
    uint32_t color = 0xFFFFFFFF;
    bool isVisible = true;
    GrBound bound;                                   // in the world
    Array<DdiConstant> constants{ArrayStep(12)};     // by rising id

    // Written while the part is queued.
    float depth = 0;
    uint32_t view = GR_ID_NONE;
    uint32_t lights = 0;     // mask of device slots

    bool IsDynamic() const { return geometry->Type() == GR_ID_DYNAMIC_GEOSET; }
    const CIGrGeoset& Static() const { return static_cast<const CIGrGeoset&>(*geometry); }
    const CIGrDynamicGeoset& Dynamic() const { return static_cast<const CIGrDynamicGeoset&>(*geometry); }
};

class GrModel final : public GrIdObject
{
public:
    explicit GrModel(size_t partCount) : GrIdObject(GR_ID_MODEL), parts(partCount) {}
    ~GrModel() override;

    void SetMaterial(GrModelPart& part, CIGrMaterial& material);
    void SetGeometry(GrModelPart& part, GrGeometry& geometry);
    void BuildTransforms();
    void Combine() { transforms.Combine(m_combinerParts); }
    void SetView(GrView* newView);
    void SetZone(GrLightZone* newZone);

    std::vector<GrModelPart> parts;     // their number never changes
    GrCombiner transforms;
    Array<GrMatrix> textureTransforms{ArrayStep(4)};
    Array<GrMatrix> bumpTransforms{ArrayStep(4)};
    GrView* view = nullptr;     // with a reference, like the zones
    GrLightZone* zone = nullptr;
    GrLightZone* secondZone = nullptr;
    uint32_t id = 0;     // the owner's
    uint32_t category = 0;
    uint32_t queuedCount = 0;     // device queues that hold the model
    uint32_t cacheCount = 0;

private:
    std::vector<GrCombinerPart> m_combinerParts;
};

// A part on its way into the packets.
struct GrQueuedPart
{
    GrModel* model;
    uint32_t index;
    GrModelPart& Part() const { return model->parts[index]; }
};

// Keeps the model in the device's queue and appends its parts that can be seen.
void GrModelQueue(uint32_t device, GrModel& model, float* triangles, uint32_t categoryMask, uint32_t flags,
                  Array<GrQueuedPart>& queued);
