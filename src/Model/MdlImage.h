// The pictures of things that models carry for windows.
#pragma once

#include "Base/rtl/File.h"
#include "Graphics/Core/GrHandle.h"

// Null what the model lacks.
struct ModelUiImages
{
    Owned<HGrTexture> picture;
    Owned<HGrTexture> mask;     // tells what takes the colour of dyes
};
ModelUiImages ModelLoadUiImages(const FileRef& model, uint32_t pictureFlags, uint32_t maskFlags);
