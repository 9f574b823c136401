// Scales ARGB 8888 images with a cubic filter.
//
// The source continues on its other side at each edge, as textures do; colours count by their alpha.
#pragma once

#include "Graphics/Image/ImgFmt.h"

// Rows have no gaps. The sharpness is 0.5 for a plain spline; 0 gives the smoothest result, 1 a crisp one.
void ImgScaleArgb(uint32_t* to, ImgSize toSize, const uint32_t* from, ImgSize fromSize, float sharpness);
