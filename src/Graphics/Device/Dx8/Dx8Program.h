// Programs of version 1.1 that materials bring, which only Direct3D 8 runs. They know constants by names of their own.
#pragma once

#include "Graphics/Core/Ddi.h"
#include "Graphics/Device/Dx9/Dx9ShaderCache.h"

// Adds a program to the cache, with one reference. DX9_NO_PROGRAM, with a line in the log, when it is damaged or asks for
// what there isn't: it may come from a file.
uint32_t Dx8ProgramAddPixel(Dx9ShaderCache& cache, const DdiProgram& program);
uint32_t Dx8ProgramAddVertex(Dx9ShaderCache& cache, const DdiProgram& program);
