// Cube textures: six square faces, which never change. Their handles are those of textures.
#pragma once

#include "Graphics/Core/GrTex.h"
#include "Graphics/Image/GrImage.h"

// The rules and flags are those of GrTextureCreate, but a cube can't be modifiable.
HGrTextureCube GrTextureCubeCreate(const ImgCube& cube, uint32_t flags = 0);

// From a DDS file that holds a cube map.
HGrTextureCube GrTextureCubeRead(std::span<const uint8_t> file);     // null when it can't be a texture
HGrTextureCube GrTextureCubeLoad(const FileRef& file, uint32_t flags = 0);
