// Pictures of the whole map, as one would see it from above, north up.
#pragma once

#include "Base/rtl/RtlMath.h"
#include "Graphics/Core/GrHandle.h"

#include <memory>

struct MpPicture
{
    Owned<HGrTexture> texture;     // null without a map
    Rect map{};
    Vec2 part{};     // that it takes of the texture, from the upper left corner

    Rect Find(const Rect& world) const;     // what a piece of the map covers of the texture
};

// The ground of the loaded map. Drawing it takes a moment, so all who show it have the same one.
std::shared_ptr<const MpPicture> MpGroundGet();

// The dark that lies over what hasn't been seen yet.
MpPicture MpGroundMakeUnseen();
