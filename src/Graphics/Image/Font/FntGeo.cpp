#include "Graphics/Image/Font/FntGeo.h"

#include "Base/Error/Check.h"

#include <algorithm>

void FntGeoBuild(FntQuads& quads, const Vec3& origin, const Rect& clip, float displayHeight, ImgSize text,
                 const FntBand& band, uint32_t bandCount)
{
    const FntBandTextures textures = FntBandLayout(band);
    quads.vertices.Clear();
    quads.indices.Clear();
    quads.ends.Clear();
    quads.ends.Resize(size_t{textures.count} + 1, 0);

    const float scale = text.height ? displayHeight / static_cast<float>(text.height) : 0;
    const float y = std::max(origin.y, clip.y0);
    float x = std::max(origin.x, clip.x0);
    uint32_t texture = 0, firstVertex = 0;
    FntBandRect rect;
    for (uint32_t i = 0; i < bandCount && FntBandGetRect(band, i, rect); ++i)
    {
        const FntBandSlot slot = FntBandGetSlot(band, i);
        if (!ED_CHECK(slot.texture >= texture && slot.texture < textures.count))
            return;
        if (slot.texture != texture)
        {
            texture = slot.texture;
            firstVertex = 0;
        }

        // The column that two bands share is drawn once.
        const auto width = static_cast<float>(rect.window.x1 - rect.window.x0);
        const auto height = static_cast<float>(rect.window.y1 - rect.window.y0);
        const float right = x + (width - 1) * scale, top = y + height * scale;
        const ImgSize size = texture == textures.count - 1 ? textures.lastSize : textures.fullSize;
        const auto textureWidth = static_cast<float>(size.width), textureHeight = static_cast<float>(size.height);
        const float u0 = static_cast<float>(slot.at.x) / textureWidth;
        const float u1 = (static_cast<float>(slot.at.x) + width) / textureWidth;
        const float v0 = static_cast<float>(slot.at.y) / textureHeight;
        const float v1 = (static_cast<float>(slot.at.y) + height) / textureHeight;
        const FntVertex corners[4] = {{x, top, origin.z, u0, v0},
                                      {right, top, origin.z, u1, v0},
                                      {x, y, origin.z, u0, v1},
                                      {right, y, origin.z, u1, v1}};
        quads.vertices.Append(corners);
        for (const uint32_t corner : {0, 1, 2, 2, 1, 3})
            quads.indices.Add(static_cast<uint16_t>(firstVertex + corner));
        firstVertex += 4;
        quads.ends[texture + 1] = 4 * (i + 1);
        x = right;
    }
}
