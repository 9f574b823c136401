// The steps of the expansion. All of them only read what they are given, so any thread may take them. What can't be
// right makes them fail, and then their output is worth nothing.
#pragma once

#include "Model/MdlChunks.h"
#include "Model/MdlDecomp.h"
#include "Model/MdlFormat.h"
#include "Model/MdlTrack.h"

#include <optional>

constexpr float MDL_WELD_TOLERANCE = 0.1f;     // vertices nearer than that are at one place

// --- MdlDecompGeometry ---

bool ModelBloatGeometry(std::span<const uint8_t> compact, std::vector<uint8_t>& chunk);

// --- MdlDecompCloth, MdlClothValidate ---

// The cloth section of a geometry chunk.
bool ModelBloatCloth(ByteReader& in, ByteWriter& out);

// Whether a coarse level can be simulated: everything in it hangs on the pinned vertices, which are its first.
bool ModelClothValidate(uint32_t vertexCount, std::span<const uint16_t> indices, uint32_t pinnedCount);

// --- MdlDecompSkeleton ---

struct MdlBloatedSkeleton
{
    std::vector<uint8_t> chunk;
    std::vector<std::u16string> animationFiles;     // that its sequences come from, besides the model itself
};

// The references are the chunk that names animation files; those that are missing or don't fit are left out.
bool ModelBloatSkeleton(std::span<const uint8_t> compact, std::span<const uint8_t> references, const char16_t* name,
                        const ModelFindAnimation& findAnimation, MdlBloatedSkeleton& skeleton);

// A turn about x, then y, then z. Angles go from 0, which is half a turn back, to 65535.
MdlQuat ModelEulerToQuat(const std::array<uint16_t, 3>& angles);

// --- MdlDelta: numbers that differ little from what came before take one byte, others up to five ---

// A time that lies about as far from the last one as that did from the one before. Times never fall.
std::optional<uint32_t> ExpandUnsignedDeltaDeltaVLEToDword(ByteReader& in, uint32_t last, uint32_t beforeLast);
std::optional<uint16_t> ExpandSignedDeltaVLEToWord(ByteReader& in, uint16_t last);
