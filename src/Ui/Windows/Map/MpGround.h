// A picture of the ground: where one can walk, and what hasn't been seen yet.
#pragma once

#include "Base/rtl/RtlMath.h"
#include "Graphics/Core/GrHandle.h"

struct MpGround
{
    Owned<HGrTexture> texture;     // null without a map
    Rect map{};                    // that it covers
    Vec2 part{};                   // of the texture, from its upper left corner

    // What a piece of the map covers of the texture.
    Rect Find(const Rect& world) const;
};
MpGround MpGroundDraw(bool hidesUnseen);
