// Not built yet.
#include "Engine/Terrain/TrnChunk.h"
