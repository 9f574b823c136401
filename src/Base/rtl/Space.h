// Scratch memory for short work, which each frame needs again: buffers up to 64 KiB are kept for the next caller.
//
// Any thread may take and give back buffers.
#pragma once

#include "Base/rtl/Types.h"

// A buffer of at least that many bytes; with zero set, those are zeroed.
void* SpaceAlloc(size_t size, bool zero = false);
void SpaceFree(void* buffer);

// Frees the buffers that are kept. At the program's end none may be in use.
void SpaceShutdown();
