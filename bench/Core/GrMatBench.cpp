#include "Support/Figure.h"

#include "Graphics/Core/GrMatInt.h"
#include "Graphics/Image/GrImage.h"

#include <string>
#include <unordered_map>

namespace
{
constexpr uint32_t MATERIALS = 10000, TEXTURES = 100;

std::vector<HGrTexture> MakeTextures()
{
    std::vector<HGrTexture> textures;
    for (uint32_t i = 0; i < TEXTURES; ++i)
        textures.push_back(GrTextureCreateEmpty(IMG_DXT1, {4, 4}));
    return textures;
}

// Two layers each; all materials differ.
std::vector<GrMatLayer> LayersOf(const std::vector<HGrTexture>& textures, uint32_t material)
{
    return {{textures[material % TEXTURES], GR_OP_ADD}, {textures[material / TEXTURES], GR_OP_ADD}};
}

// The rival: texture lists, descriptions and the pairs of the two in standard tables, without any check.
class Plain
{
public:
    uint32_t Find(const std::vector<GrMatLayer>& layers)
    {
        std::string textures, description;
        for (GrMatLayer layer : layers)
        {
            Append(textures, std::exchange(layer.texture, nullptr));
            Append(description, layer);
        }
        std::string pair;
        Append(pair, m_textures.try_emplace(textures, uint32_t(m_textures.size())).first->second);
        Append(pair, m_descriptions.try_emplace(description, uint32_t(m_descriptions.size())).first->second);
        return m_pairs.try_emplace(pair, uint32_t(m_pairs.size())).first->second;
    }

private:
    template <typename T>
    static void Append(std::string& bytes, const T& value)
    {
        bytes.append(reinterpret_cast<const char*>(&value), sizeof(value));
    }

    std::unordered_map<std::string, uint32_t> m_textures, m_descriptions, m_pairs;
};
}

// Materials that live already are asked for again, as models do.
BENCH(MaterialsAreFoundAgain)
{
    const std::vector<HGrTexture> textures = MakeTextures();
    std::vector<HGrMaterial> materials;
    Plain plain;
    std::vector<std::vector<GrMatLayer>> layers;
    for (uint32_t i = 0; i < MATERIALS; ++i)
    {
        layers.push_back(LayersOf(textures, i));
        materials.push_back(GrMaterialCreate(layers.back()));
        plain.Find(layers.back());
    }
    CompareSpeed(
        "materials found again", 0.25,
        [&]
        {
            for (const std::vector<GrMatLayer>& wanted : layers)
                HandleClose(GrMaterialCreate(wanted));
        },
        [&]
        {
            for (const std::vector<GrMatLayer>& wanted : layers)
                Keep(plain.Find(wanted));
        });
    for (const HGrMaterial material : materials)
        HandleClose(material);
    for (const HGrTexture texture : textures)
        HandleClose(texture);
}
