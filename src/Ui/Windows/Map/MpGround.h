// A picture of the ground, as one would see it from above, and what hasn't been seen of it yet.
#pragma once

#include "Base/rtl/RtlMath.h"
#include "Graphics/Core/GrHandle.h"
#include "Graphics/Image/ImgFmt.h"

#include <vector>

class MpGround
{
public:
    // Of the loaded map. It takes a moment, so once for each map.
    void Draw();

    // Makes the texture anew, with what is unseen in the dark where that is wanted. Null without a map.
    HGrTexture Show(bool hidesUnseen);

    const Rect& Map() const { return m_map; }
    Rect Find(const Rect& world) const;     // what a piece of the map covers of the texture

private:
    std::vector<uint32_t> m_pixels;     // row by row from the north
    ImgSize m_size{};
    Rect m_map{};
    Vec2 m_part{};     // of the texture, from its upper left corner
    Owned<HGrTexture> m_texture;
};
