// Changes the colours of images in place by a matrix; alpha stays.
//
// Matrices are put together step by step from the identity: each call below applies its change after what the matrix
// did before.
#pragma once

#include "Graphics/Image/ImgBlt.h"

// One row for the new blue, green and red: factors of the old blue, green and red, then what is added. Channels run
// from 0 to 255.
struct ImgAdjMatrix
{
    float rows[3][4];
};

ImgAdjMatrix ImgAdjMatrixIdentity();
void ImgAdjMatrixConcat(const ImgAdjMatrix& change, ImgAdjMatrix& matrix);

// Brightness 0 and contrast 1 change nothing. Contrast works from the middle grey, brightness 1 adds the full range.
void ImgAdjMatrixBrightnessContrast(ImgAdjMatrix& matrix, float brightness, float contrast);
void ImgAdjMatrixBrightnessContrastRgb(ImgAdjMatrix& matrix, float blue, float green, float red, float contrast);

void ImgAdjMatrixScale(ImgAdjMatrix& matrix, float blue, float green, float red);

// Turns the hue by an angle in radians; saturation 1 and value 1 change nothing.
void ImgAdjMatrixHueSaturationValue(ImgAdjMatrix& matrix, float angle, float saturation, float value);

// R 32F, A 8, P 8, VU 88, DXTA and DXTN have no colours to adjust. Blocks are adjusted by their end colours.
void ImgAdjApply(const ImgView& image, const ImgAdjMatrix& matrix);
