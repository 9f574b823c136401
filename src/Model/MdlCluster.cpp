#include "Base/rtl/Log.h"
#include "Base/rtl/Str.h"
#include "Graphics/Core/GrMat.h"
#include "Graphics/Core/GrTex.h"
#include "Model/MdlInt.h"

#include <algorithm>

namespace
{
// One geoset with one texture of its own, which is cut out by its alpha at most.
bool IsCluster(const MdlGeometryContent& geometry)
{
    if (geometry.geosets.size() != 1 || geometry.materials.size() + geometry.binaryMaterials.size() != 1 ||
        geometry.textureNames.empty())
        return false;
    if (geometry.materials.empty())
        return std::ranges::all_of(geometry.binaryMaterials[0].textures,
                                   [](const MdlBinaryTexture& use) { return use.slot == MDL_NO_SLOT; });
    const MdlMaterial& material = geometry.materials[0];
    const MdlStage& first = material.stages[0];
    return !(material.flags & ~GR_MATERIAL_TWO_SIDED) && first.operation == GR_OP_BLEND &&
           !(first.flags & ~GR_LAYER_ALPHA_TEST) &&
           std::ranges::all_of(material.stages, [](const MdlStage& stage) { return stage.slot == MDL_NO_SLOT; });
}

class ClusterLoader
{
public:
    explicit ClusterLoader(size_t count) { m_clusters.models.resize(count); }

    void Load(size_t index, const FileRef& file)
    {
        MdlGeometryRef geometry = ModelFileLoad(file, MDL_LOAD_GEOMETRY).geometry;
        if (!geometry->content->IsEmpty())
            Add(m_clusters.models[index], *geometry);
        ModelDataRelease(*geometry.Detach(), true);     // nobody draws it as a model
    }
    ModelClusters Take() { return std::move(m_clusters); }

private:
    void Add(ModelCluster& cluster, const MdlGeometry& geometry)
    {
        const MdlGeometryContent& content = *geometry.content;
        const FileShownName name(geometry.File());
        if (!IsCluster(content))
        {
            LogPrint(LOG_FAILURE, "Model: GetClusterInfo failed on '%S' %s", name.Text(), "(undefined)");
            return;
        }
        if (!content.materials.empty() && !(content.materials[0].flags & GR_MATERIAL_TWO_SIDED))
            LogPrint(LOG_INFO, "ClusterModel '%S' doesn't use GR_MATERIAL_DISABLE_CULLING", name.Text());
        cluster.geoset.reset(MdlCreateGeoset(content.geosets[0]));
        cluster.texture = FindTexture(MdlResolveName(content.textureNames[0], geometry.File()));
        cluster.hasTexCoords = content.geosets[0].format & (GR_FVF_TEXCOORD0 | GR_FVF_TEXCOORD0 << 1);
        cluster.sways = content.options & MDL_GEOMETRY_SWAYS;
    }

    uint32_t FindTexture(std::u16string name)
    {
        const auto isSame = [&name](const std::u16string& other)
        { return StrCompareIW(other.c_str(), name.c_str()) == 0; };
        const auto found = std::ranges::find_if(m_names, isSame);
        const auto index = static_cast<uint32_t>(found - m_names.begin());
        if (found == m_names.end())
        {
            m_clusters.textures.emplace_back(GrTextureLoad(name.c_str(), GR_TEX_KEEP_SOURCE));
            m_names.push_back(std::move(name));
        }
        return index;
    }

    ModelClusters m_clusters;
    std::vector<std::u16string> m_names;     // of the textures
};
}

ModelClusters ModelClusterLoad(std::span<const char16_t* const> files)
{
    ClusterLoader loader(files.size());
    for (size_t i = 0; i < files.size(); ++i)
        loader.Load(i, files[i]);
    return loader.Take();
}
