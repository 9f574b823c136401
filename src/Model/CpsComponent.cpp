#include "Base/rtl/Log.h"
#include "Model/CpsInt.h"

#include <algorithm>

namespace
{
constexpr uint32_t CLOTHES = 0, CLOTHES_MASK = 1, SKIN = 2, SKIN_MASK = 3;     // its textures

uint32_t CacheFlagsOf(const CompositeComponent& component)
{
    return component.isHalf ? COMPOSITE_CACHE_HALF : COMPOSITE_CACHE_FROM_FULL;
}

bool IsWaiting(const CompositeComponent& component)
{
    return std::ranges::any_of(component.waiting, [](FileId file) { return file != FILE_ID_NONE; });
}
}

bool CompositeComponentInit(CompositeComponent& component, uint32_t compositeId, uint32_t sex,
                            CompositeResolution resolution)
{
    CompositeComponent made;
    made.clothesColor = component.clothesColor;
    made.skinColor = component.skinColor;
    if (const CompositeEntry* entry = CompositeDataGetEntry(compositeId))
    {
        const uint32_t first = CompositeFieldOf(sex);
        const auto textureFile = [&](uint32_t texture) { return entry->files[first + 1 + texture]; };
        made.compositeId = compositeId;
        made.geometry = entry->files[first];
        made.isAdditive = entry->header & COMPOSITE_ADDITIVE;
        made.isHalf = resolution == CompositeResolution::HALF;
        // Bodies are painted with all they have.
        made.colorsClothes = !entry->IsItem() || textureFile(CLOTHES_MASK) != FILE_ID_NONE;
        made.colorsSkin =
            !entry->IsItem() || textureFile(SKIN_MASK) != FILE_ID_NONE || entry->header & COMPOSITE_COLOR_ALL;
        for (uint32_t i = 0; i < made.textures.size(); ++i)
            if (textureFile(i) != FILE_ID_NONE)
            {
                CompositeCached cached = CompositeTextureCacheGet(textureFile(i), CacheFlagsOf(made));
                made.textures[i] = std::move(cached.texture);
                made.waiting[i] = cached.isSubstitute ? textureFile(i) : FILE_ID_NONE;
            }
    }
    else
        LogPrint(LOG_FAILURE, "Composite: there is no composite %u", compositeId);
    component = std::move(made);
    return IsWaiting(component);
}

void CompositeComponentCompose(const CompositeComponent& component, HModel model, ProfessionId profession, uint32_t sex,
                               uint32_t index, CompositeResolution resolution)
{
    if (!ED_CHECK(model))
        return;
    const auto compose = [&](uint32_t texture, uint32_t target, uint32_t mode, const std::optional<ColorAdjust>& color)
    {
        const HGrTexture picture = component.textures[texture].get();
        const CompositeBlit blit = {profession, sex, target, index, resolution, mode};
        if (picture && color)
            Composite::ITextureBlit(model, picture, blit, *color, component.textures[texture + 1].get());
        else if (picture)
            CompositeBlitComponent(model, picture, blit);
    };
    compose(SKIN, COMPOSITE_TARGET_SKIN, IMG_BLT_BLEND, component.colorsSkin ? component.skinColor : std::nullopt);
    compose(CLOTHES, COMPOSITE_TARGET_CLOTHES, IMG_BLT_REPLACE,
            component.colorsClothes ? component.clothesColor : std::nullopt);
}

bool CompositeComponentPollTextures(CompositeComponent& component)
{
    for (size_t i = 0; i < component.waiting.size(); ++i)
    {
        if (component.waiting[i] == FILE_ID_NONE)
            continue;
        CompositeCached cached = CompositeTextureCacheGet(component.waiting[i], CacheFlagsOf(component));
        if (cached.isSubstitute)
            continue;
        component.textures[i] = std::move(cached.texture);
        component.waiting[i] = FILE_ID_NONE;
    }
    return IsWaiting(component);
}
