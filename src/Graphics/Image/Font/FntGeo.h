// The quads that show a line's bands on screen.
#pragma once

#include "Graphics/Image/Font/FntBand.h"

struct FntVertex
{
    float x, y, z;
    float u, v;     // in the band's texture
};

struct FntQuads
{
    Array<FntVertex> vertices;     // four for each band: upper left, upper right, lower left, lower right
    Array<uint16_t> indices;       // six for each band, counted from the first vertex of its texture
    Array<uint32_t> ends;          // of each texture's vertices, behind a leading 0
};

// Fills the quads for as many bands. Together they cover the visible part of the line without a gap.
void FntGeoBuild(FntQuads& quads, const Vec3& origin, const Rect& clip, float displayHeight, ImgSize text,
                 const FntBand& band, uint32_t bandCount);
