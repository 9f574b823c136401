// The debug modes of a device: 1 is the layer's own overlay, 2 to 5 clear and light differently, and have materials of
// plain colours at hand.
#include "Graphics/Core/GrDev.h"
#include "Graphics/Core/GrMatInt.h"
#include "Graphics/Image/GrImage.h"
#include "Graphics/Image/ImgDxt.h"

#include <vector>

namespace
{
constexpr uint32_t OVERLAY_MODE = 1;
constexpr uint32_t CLEAR_COLOR = 0x00000080;
constexpr ImgSize TEXTURE_SIZE = {4, 4};

struct Layer
{
    uint32_t argb;
    GrLayerOp operation;
    uint32_t flags;
};

// What every entry of a mode is made of; with `perEntry`, entry k uses layer k alone.
struct Mode
{
    std::span<const Layer> layers;
    bool clears;
    bool perEntry;
};

constexpr Layer DARK[] = {{0xFF202020, GR_OP_ADD, 0}};
constexpr Layer DARK_TWICE[] = {{0xFF202020, GR_OP_ADD, 0}, {0xFF202020, GR_OP_ADD, GR_LAYER_NEW_GROUP}};
constexpr Layer BRIGHT_AND_DARK[] = {{0xFFE0E0FF, GR_OP_REPLACE, GR_LAYER_LIT},
                                     {0xFF303040, GR_OP_REPLACE, GR_LAYER_NEW_GROUP}};
constexpr Layer COLORS[] = {{0xFFE0E0E0, GR_OP_REPLACE, GR_LAYER_LIT}, {0xFF00A0FF, GR_OP_REPLACE, GR_LAYER_LIT},
                            {0xFFFF0000, GR_OP_REPLACE, GR_LAYER_LIT}, {0xFFFF0000, GR_OP_REPLACE, GR_LAYER_LIT},
                            {0xFFE000E0, GR_OP_REPLACE, GR_LAYER_LIT}, {0xFFE000E0, GR_OP_REPLACE, GR_LAYER_LIT}};
constexpr uint32_t FIRST_MODE = 2;
constexpr Mode MODES[] = {
    {DARK, true, false}, {DARK_TWICE, true, false}, {BRIGHT_AND_DARK, true, false}, {COLORS, false, true}};

GrRef<CIGrTexture> MakeTexture(uint32_t argb)
{
    const ImgDxtColorPart block = ImgDxtSolidBlock(argb, true);
    ImgView image = {GrImageAlloc(IMG_DXT1, TEXTURE_SIZE, 1), nullptr, IMG_DXT1, TEXTURE_SIZE, 1};
    std::memcpy(image.levels[0], &block, sizeof(block));
    return IGrTextureCreate(image, GR_TEX_TAKE_PIXELS);
}

GrRef<CIGrMaterial> MakeMaterial(std::span<const Layer> layers, uint32_t flags)
{
    std::vector<GrRef<CIGrTexture>> textures;
    std::vector<GrMatObjectLayer> objects;
    for (const Layer& layer : layers)
    {
        textures.push_back(MakeTexture(layer.argb));
        objects.push_back({textures.back().Get(), layer.operation, layer.flags, -1, 0});
    }
    return GrMaterialCreateObject(objects, flags);
}

class GrDebugObject final : public HandleObject
{
public:
    explicit GrDebugObject(const Mode& mode) : m_clears(mode.clears)
    {
        constexpr uint32_t FLAGS[] = {GR_MATERIAL_NO_FOG, GR_MATERIAL_NO_FOG | GR_MATERIAL_TWO_SIDED};
        const size_t count = mode.perEntry ? mode.layers.size() : std::size(FLAGS);
        for (size_t i = 0; i < count; ++i)
            m_materials.push_back(
                MakeMaterial(mode.perEntry ? mode.layers.subspan(i, 1) : mode.layers, FLAGS[i % std::size(FLAGS)]));
    }

    bool Clears() const { return m_clears; }

private:
    ~GrDebugObject() override = default;

    const bool m_clears;
    std::vector<GrRef<CIGrMaterial>> m_materials;
};
}

HandleObject* GrDebugCreate(uint32_t mode)
{
    if (auto* packet = GrDeviceAlloc<DdiOverlayMode>(GrDeviceGetDefaultId(), GR_BUFFER_RESIDENCY))
        packet->mode = mode == OVERLAY_MODE;
    const uint32_t index = mode - FIRST_MODE;
    return index < std::size(MODES) ? GrRef(new GrDebugObject(MODES[index])).Detach() : nullptr;
}

void GrDebugClearHook(HandleObject& debug, uint32_t& clearFlags, uint32_t& argb)
{
    if (!static_cast<GrDebugObject&>(debug).Clears())
        return;
    clearFlags |= DDI_CLEAR_TARGET;
    argb = CLEAR_COLOR;
}
