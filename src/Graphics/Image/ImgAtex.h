// Texture containers of the archive: images in a block format, their levels rearranged so that the archive packs them
// well.
//
// ATTX is the container of terrain: its 256 x 256 textures are four tiles with mirrored borders, which are left out.
#pragma once

#include "Graphics/Image/ImgFile.h"

constexpr uint32_t IMG_ATEX_MAGIC = FourCc("ATEX");
constexpr uint32_t IMG_ATTX_MAGIC = FourCc("ATTX");

// False when the image is in no block format, is too large, or has no levels.
bool ImgAtexWrite(const ImgView& image, uint32_t magic, Array<uint8_t>& out);

// See GrImageBloat.
struct ImgAtexBloatState;
bool ImgAtexBloat(ImgFileBytes file, Array<uint8_t>& out, ImgAtexBloatState** slot);
