// A picture of the ground, as one would see it from above, and what hasn't been seen of it yet.
#pragma once

#include "Base/rtl/Mem.h"
#include "Base/rtl/RtlMath.h"
#include "Graphics/Core/GrHandle.h"
#include "Graphics/Image/ImgFmt.h"

#include <memory>
#include <span>

class MpGround
{
public:
    // Of the loaded map. It takes a moment, so once for each map.
    void Draw();

    // Makes the texture: once, or anew whenever more has been seen, with what hasn't been in the dark. Null without a map.
    HGrTexture Show(bool hidesUnseen);

    const Rect& Map() const { return m_sheet.map; }
    Rect Find(const Rect& world) const;     // what a piece of the map covers of the texture

private:
    struct Free
    {
        void operator()(uint8_t** image) const { MemFree(image); }
    };
    using Image = std::unique_ptr<uint8_t*, Free>;

    // What a picture of the loaded map shows, and how.
    struct Sheet
    {
        Rect map{};
        uint32_t columns = 0, rows = 0;     // of the map
        ImgSize size{};                     // of the texture: what lies beyond the map repeats its edge

        void Draw(uint8_t* pixels) const;
    };

    Image MakeImage() const;
    std::span<uint32_t> PixelsOf(const Image& image) const     // row by row from the north
    {
        return {reinterpret_cast<uint32_t*>(*image), size_t(m_sheet.size.width) * m_sheet.size.height};
    }

    Image m_image;     // with all that there is
    Sheet m_sheet;
    Vec2 m_part{};     // of the texture, from its upper left corner
    Owned<HGrTexture> m_texture;
};
