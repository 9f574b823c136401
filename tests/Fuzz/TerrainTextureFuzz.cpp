#include "Fuzz/Fuzz.h"

#include "Engine/Terrain/Terrain.h"

// The file of a texture of the ground, as the downloader expands it.
void FuzzOne(std::span<const uint8_t> input)
{
    std::vector<uint8_t> extended;
    ByteWriter out(extended);
    TrnTexBloat(input, out);
}
