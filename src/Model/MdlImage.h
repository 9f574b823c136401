// The pictures of things that models carry for windows.
#pragma once

#include "Graphics/Core/GrHandle.h"

// Null what the model lacks.
struct ModelUiImages
{
    Owned<HGrTexture> picture;
    Owned<HGrTexture> mask;     // tells what takes the colour of dyes
};
ModelUiImages ModelLoadUiImages(const char16_t* modelName, uint32_t pictureFlags, uint32_t maskFlags);
