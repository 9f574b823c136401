#include "Graphics/Core/GrModelList.h"

#include "Graphics/Core/GrModelInt.h"

#include <optional>

namespace
{
constexpr uint32_t KEY = HandleKey("grml");
}

class GrModelList final : public HandleObject
{
public:
    ~GrModelList() override { Clear(); }

    void Set(std::span<const HGrModel> models);
    void Render(GrDevice& device);

private:
    void Clear();
    uint32_t CountChanges() const;

    Array<GrModel*> m_models;              // with references
    std::optional<uint32_t> m_changes;     // of all models, as of the last picture
    bool m_isDrawn = false;                // in m_drawn is what they are drawn with
    GrDrawnPackets m_drawn;
};

void GrModelList::Clear()
{
    for (GrModel* model : m_models)
        model->Release();
    m_models.Clear();
    m_changes.reset();
}

void GrModelList::Set(std::span<const HGrModel> models)
{
    const auto toObject = [](HGrModel handle) { return GrIdFromHandle(GR_ID_MODEL, handle); };
    if (std::ranges::equal(models, m_models, {}, toObject))
        return;
    Clear();
    for (const HGrModel handle : models)
        if (GrModel* model = GrIdFromHandle(GR_ID_MODEL, handle))
        {
            model->AddRef();
            m_models.Append(model);
        }
}

// Each model only counts up, so the sum tells whether one has changed.
uint32_t GrModelList::CountChanges() const
{
    uint32_t changes = 0;
    for (const GrModel* model : m_models)
        changes += model->changes;
    return changes;
}

// Packets are kept only when nothing has changed for a picture: those of models that move all the time are of no use.
void GrModelList::Render(GrDevice& device)
{
    const uint32_t changes = CountChanges();
    const bool isStill = m_changes == changes;
    m_changes = changes;
    if (isStill && m_isDrawn && !GrDeviceIsDebugged(device))
        return GrQueueRepeat(device, m_models, m_drawn);
    m_isDrawn = GrQueueRender(device, m_models, 0, isStill ? &m_drawn : nullptr);
}

HGrModelList GrModelListCreate()
{
    return HandleCreate(new GrModelList, "HGrModelList", KEY);
}

void GrModelListSet(HGrModelList list, std::span<const HGrModel> models)
{
    if (GrModelList* object = HandleGetObject(list, KEY); ED_CHECK(object))
        object->Set(models);
}

void GrModelListRender(HGrDevice device, HGrModelList list)
{
    GrModelList* object = HandleGetObject(list, KEY);
    if (GrDevice* target = GrDeviceGet(device); target && ED_CHECK(object))
        object->Render(*target);
}

uint32_t GrModelsCountTriangles(std::span<const HGrModel> models)
{
    uint32_t corners = 0;
    for (const HGrModel handle : models)
        if (const GrModel* model = GrIdFromHandle(GR_ID_MODEL, handle))
            for (const GrModelPart& part : model->parts)
                if (part.isVisible)
                    corners += part.IsDynamic() ? part.Dynamic().GetIndexCount()
                                                : std::max(GrGeosetGetIndexCount(part.Static()),
                                                           GrGeosetGetVertexCount(part.Static()));
    return corners / 3;
}
