// What models are made of: how steps and blows on them sound.
#pragma once

#include <cstdint>

// Bits of ModelGetFileFlags. Without any of these a model is soft, as cloth and skin are.
enum ModelMaterial : uint32_t
{
    MODEL_OF_FUR = 0x1,
    MODEL_OF_LEATHER = 0x8,
    MODEL_OF_IRON = 0x10,     // rings and bars
    MODEL_OF_STONE = 0x80,
    MODEL_OF_WOOD = 0x100,
    MODEL_OF_BONE = 0x400,
    MODEL_OF_METAL = 0x800,     // plates
    MODEL_OF_ICE = 0x2000,
    MODEL_OF_SCALES = 0x4000
};

// Others of them, beside MODEL_FILE_STAYS_OPAQUE.
constexpr uint32_t MODEL_FILE_HAS_NO_SHADOW = 0x20;
constexpr uint32_t MODEL_FILE_IS_BEAM = 0x200;
