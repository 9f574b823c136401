// Models, as the render queue and the device layers' questions see them.
#pragma once

#include "Graphics/Core/GrCombiner.h"
#include "Graphics/Core/GrLightInt.h"
#include "Graphics/Core/GrModel.h"

#include <vector>

constexpr uint32_t GR_BUCKETS = 17;     // one a sort order; bucket 0 stays empty
constexpr uint32_t GR_LAST_BUCKET = 16;

class GrModel final : public GrIdObject
{
public:
    explicit GrModel(size_t partCount) : GrIdObject(GR_ID_MODEL), parts(partCount) {}
    ~GrModel() override;

    void SetMaterial(GrModelPart& part, CIGrMaterial& material);
    void SetGeometry(GrModelPart& part, GrGeometry& geometry);
    void Combine() { transforms.Combine(parts); }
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
    uint8_t fade = 255;
    uint32_t queuedCount = 0;     // device queues that hold the model
    uint32_t cacheCount = 0;
    uint32_t changes = 0;     // of what its packets tell, so far
};

// A part on its way into the packets. What is known of its packet is filled in while the part is at hand, so that the
// part is not looked at again.
struct GrQueuedPart
{
    const GrModel* model;
    const GrModelPart* part;
    float depth;
    GrMaterialDrawInfo info;
    DdiDrawPart packet;     // all but its group and lights
};

// What a call had to draw.
struct GrQueueCounts
{
    uint32_t models = 0, parts = 0, partsQueued = 0, vertices = 0, transforms = 0;
    uint32_t triangles[GR_MODEL_CATEGORIES] = {};
};

// What holds for all models of a call.
struct GrQueueCall
{
    uint32_t device;
    uint32_t shaderQuality;
    uint32_t categoryMask;     // models of other categories are left out
    uint32_t flags;            // GrRenderFlags
    GrQueueCounts counts;
    float screens = 0;        // that the parts cover, one above the other
    bool isSteady = true;     // only changes of the models could make the next call draw something else
};

// Appends the model's parts that can be seen. Whoever has queued models keeps them in the device's queue.
void GrModelQueue(GrQueueCall& call, GrModel& model, Array<GrQueuedPart>& queued);
void GrModelQueueHold(uint32_t device, std::span<GrModel* const> models);

// The packets of a call, to be sent again.
struct GrDrawnPackets
{
    Array<uint8_t> packets;
    Array<CIGrMaterial*> materials;     // each once
    GrQueueCounts counts;
};

// Draws the models, and notes the packets if it is to. Answers whether they may be sent again until a model changes.
bool GrQueueRender(GrDevice& device, std::span<GrModel* const> models, uint32_t flags, GrDrawnPackets* drawn);
void GrQueueRepeat(GrDevice& device, std::span<GrModel* const> models, const GrDrawnPackets& drawn);
