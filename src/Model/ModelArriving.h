// Whether what is looked at is there yet, for whoever doesn't want to show it before.
#pragma once

#include "Base/rtl/File.h"

// How many models of the last frame still waited for their textures, or faded in.
uint32_t ModelCountArriving();

// While nobody sees the world, what arrives is there at once; else it fades in.
void ModelSetUnseen(bool isUnseen);
bool ModelIsUnseen();

// Begins to read the file of a model that is created soon, which then needn't wait as long.
HFile ModelOpenFile(const FileRef& file);
