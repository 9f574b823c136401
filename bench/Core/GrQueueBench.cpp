#include "Support/Allocations.h"
#include "Support/Figure.h"

#include "Graphics/Core/DdiLayer.h"
#include "Graphics/Core/GrDev.h"
#include "Graphics/Core/GrGeo.h"
#include "Graphics/Core/GrMatInt.h"
#include "Graphics/Core/GrModel.h"
#include "Graphics/Core/GrTrans.h"

#include <glm/glm.hpp>
#include <glm/gtc/matrix_access.hpp>
#include <glm/gtc/matrix_transform.hpp>

#include <cstring>
#include <map>
#include <memory>
#include <random>
#include <thread>

namespace
{
constexpr uint32_t MODELS = 1250, PARTS = 4;

struct Placed
{
    glm::vec3 place;
    uint32_t order[PARTS], material[PARTS], textures[PARTS];
};

// Most lie in front of the camera, a third beside it.
std::vector<Placed> MakeScene()
{
    std::mt19937 random(1);
    std::uniform_real_distribution<float> across(-600, 600), deep(10, 900);
    std::vector<Placed> scene(MODELS);
    for (Placed& model : scene)
    {
        model.place = {across(random), across(random) / 2, deep(random)};
        for (uint32_t part = 0; part < PARTS; ++part)
        {
            model.order[part] = random() % 4 ? 2 : 11;
            model.textures[part] = uint32_t(1 + random() % 200);
            model.material[part] = 1 + model.textures[part] % 60;
        }
    }
    return scene;
}

constinit size_t s_partsDrawn = 0;

DdiResult CountParts(uint32_t, uint32_t size, const void* packets)
{
    for (uint32_t at = 0; at < size;)
    {
        const auto& packet = *reinterpret_cast<const DdiPacket*>(static_cast<const uint8_t*>(packets) + at);
        s_partsDrawn += packet.op == DdiOp::DRAW_GEOSET;
        at += packet.size;
    }
    return DdiResult::OK;
}

class Ours
{
public:
    explicit Ours(const std::vector<Placed>& scene)
    {
        // The rival's packets are not looked at either.
        DdiSetLayer(GrApi::DIRECT3D_9,
                    [](uint32_t, uint32_t, const void* packets)
                    {
                        Keep(packets);
                        return DdiResult::OK;
                    });
        m_device = GrDeviceCreate(GrApi::DIRECT3D_9, 0);
        GrTransLoadIdentity(GR_TRANS_PROJECTION);
        GrTransLoadIdentity(GR_TRANS_VIEW);
        GrTransFrustum(GR_TRANS_PROJECTION, {-1000, -600, 1000, 600}, 1000);

        const float vertices[3][6] = {{-1, -1, 0, 0, 0, 1}, {1, -1, 0, 0, 0, 1}, {0, 1, 0, 0, 0, 1}};
        const uint16_t indices[] = {0, 1, 2};
        HGrGeoset geoset = GrGeosetCreate(3, GR_FVF_POSITION | GR_FVF_NORMAL, vertices, 3, indices);
        for (const Placed& placed : scene)
        {
            HGrGeoset geosets[PARTS];
            HGrMaterial materials[PARTS];
            for (uint32_t part = 0; part < PARTS; ++part)
            {
                geosets[part] = geoset;
                materials[part] = MaterialFor({placed.material[part], 0, placed.textures[part], 0, placed.order[part]});
            }
            m_models.push_back(GrModelCreate(geosets, materials));
            GrTransLoadIdentity(GR_TRANS_MODEL);
            GrTransTranslate(GR_TRANS_MODEL, {placed.place.x, placed.place.y, placed.place.z});
            GrModelSetTransform(m_models.back(), 0);
            GrModelBindCurrentView(m_models.back());
        }
    }

    void Draw()
    {
        GrDeviceRenderModels(m_device, m_models);
        GrDeviceFlush(m_device);
    }

    // With the upkeep of all modules.
    void DrawFrame()
    {
        GrDeviceRenderModels(m_device, m_models);
        GrDeviceEndFrame(m_device);
    }

private:
    // Equal materials are one.
    HGrMaterial MaterialFor(const GrMaterialDrawInfo& info)
    {
        HGrMaterial& handle = m_materials[{info.textureSet, info.sortOrder}];
        if (!handle)
        {
            auto* material = new CIGrMaterial;
            material->drawInfo = info;
            handle = HandleCreate(material, "HGrMaterial", GR_KEY_MATERIAL);
        }
        return handle;
    }

    std::map<std::pair<uint32_t, uint32_t>, HGrMaterial> m_materials;
    HGrDevice m_device;
    std::vector<HGrModel> m_models;
};

// What one writes at first: objects with parts, a list of those that are seen, a sort, and a packet for each.
class PlainLoop
{
public:
    explicit PlainLoop(const std::vector<Placed>& scene)
    {
        const auto geoset = std::make_shared<Geoset>(Geoset{1, 1, 3, 3, {0, 0, 0}, 1.5f});
        std::map<std::pair<uint32_t, uint32_t>, std::shared_ptr<Material>> materials;
        for (const Placed& placed : scene)
        {
            m_models.push_back(std::make_unique<Model>());
            m_models.back()->id = static_cast<uint32_t>(m_models.size());
            m_models.back()->matrix = glm::translate(glm::mat4(1), placed.place);
            for (uint32_t part = 0; part < PARTS; ++part)
            {
                auto& material = materials[{placed.textures[part], placed.order[part]}];
                if (!material)
                    material = std::make_shared<Material>(
                        Material{placed.order[part], placed.material[part], placed.textures[part], 0, true});
                m_models.back()->parts.push_back({geoset, material, 0xFFFFFFFF, true, 0});
            }
        }

        const glm::mat4 toScreen =
            glm::frustum(-1.0f, 1.0f, -0.6f, 0.6f, 1.0f, 1000.0f) * glm::scale(glm::mat4(1), glm::vec3(1, 1, -1));
        for (int axis = 0; axis < 3; ++axis)
            for (const float side : {1.0f, -1.0f})
            {
                const glm::vec4 plane = glm::row(toScreen, 3) + side * glm::row(toScreen, axis);
                m_planes.push_back(plane / glm::length(glm::vec3(plane)));
            }
    }

    void Draw()
    {
        m_visible.clear();
        m_packets.clear();
        std::fill(std::begin(m_nearest), std::end(m_nearest), 1e9f);
        std::fill(std::begin(m_nearestTextures), std::end(m_nearestTextures), 1e9f);
        for (const auto& model : m_models)
            for (uint32_t part = 0; part < model->parts.size(); ++part)
                if (IsVisible(*model, model->parts[part]))
                    m_visible.push_back({model.get(), part});
        std::stable_sort(m_visible.begin(), m_visible.end(),
                         [this](const Seen& a, const Seen& b) { return IsBefore(a.Get(), b.Get()); });
        Write();
        Keep(m_packets.data());
    }

    size_t PartsDrawn() const { return m_visible.size(); }

private:
    struct Geoset
    {
        uint32_t id, vertices, indexCount, vertexCount;
        glm::vec3 centre;
        float radius;
    };
    struct Material
    {
        uint32_t order, id, textures, flags;
        bool isReady;
    };
    struct Part
    {
        std::shared_ptr<Geoset> geoset;
        std::shared_ptr<Material> material;
        uint32_t color;
        bool isVisible;
        float depth;
    };
    struct Model
    {
        uint32_t id;
        glm::mat4 matrix;
        std::vector<Part> parts;
    };
    struct Seen
    {
        Model* model;
        uint32_t part;
        const Part& Get() const { return model->parts[part]; }
    };

    bool IsVisible(const Model& model, Part& part)
    {
        if (!part.isVisible || !part.material->isReady || part.geoset->indexCount < 3)
            return false;
        const glm::vec4 centre = model.matrix * glm::vec4(part.geoset->centre, 1);
        for (const glm::vec4& plane : m_planes)
            if (glm::dot(plane, centre) < -part.geoset->radius)
                return false;
        part.depth = centre.z;
        float& nearest = m_nearest[part.material->id];
        nearest = std::min(nearest, part.depth);
        float& nearestTextures = m_nearestTextures[part.material->textures];
        nearestTextures = std::min(nearestTextures, part.depth);
        return true;
    }

    bool IsBefore(const Part& a, const Part& b) const
    {
        const Material &x = *a.material, &y = *b.material;
        if (x.order != y.order)
            return x.order < y.order;
        if (x.order > 3)
            return a.depth > b.depth;
        if (x.id != y.id)
            return m_nearest[x.id] < m_nearest[y.id];
        return m_nearestTextures[x.textures] < m_nearestTextures[y.textures];
    }

    void Write()
    {
        const auto add = [this](std::initializer_list<uint32_t> words)
        { m_packets.insert(m_packets.end(), words.begin(), words.end()); };
        uint32_t material = 0, textures = 0, group = 0;
        for (const Seen& seen : m_visible)
        {
            const Part& part = seen.Get();
            if (part.material->id != material)
                add({16, 25, material = part.material->id, part.material->flags});
            if (part.material->textures != textures)
                add({16, 22, textures = part.material->textures, uint32_t(m_nearestTextures[textures])});
            group += part.material->order > 3;
            add({48, 24, seen.model->id, seen.part, part.geoset->id, part.geoset->vertices, 1, part.material->flags,
                 part.color, group, 0, 0});
        }
    }

    std::vector<std::unique_ptr<Model>> m_models;
    std::vector<glm::vec4> m_planes;
    std::vector<Seen> m_visible;
    std::vector<uint32_t> m_packets;
    float m_nearest[64], m_nearestTextures[256];
};
}

BENCH(RenderQueue)
{
    const std::vector<Placed> scene = MakeScene();
    Ours ours(scene);
    PlainLoop plain(scene);
    CompareSpeed(
        "5000 parts culled, sorted and written, against glm and stable_sort", 1, [&] { ours.Draw(); },
        [&] { plain.Draw(); });

    // Counters keep the frames of the last second, so frames are steady only once they have come that long, and no
    // faster than before.
    const auto frame = [&](std::chrono::milliseconds pause)
    {
        ours.DrawFrame();
        std::this_thread::sleep_for(pause);
    };
    for (int i = 0; i < 150; ++i)
        frame(std::chrono::milliseconds(8));
    PrintNone("5000 parts: allocations in steady frames",
              CountAllocations([&] { frame(std::chrono::milliseconds(16)); }, 100),
              CountAllocations([&] { plain.Draw(); }, 100), "in 100 frames");

    // Parts at the very edge of the view may differ.
    DdiSetLayer(GrApi::DIRECT3D_9, CountParts);
    ours.Draw();
    Require(std::abs(double(s_partsDrawn) / double(plain.PartsDrawn()) - 1) < 0.01,
            "drawing what the plain loop draws");
}
