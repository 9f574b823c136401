// How the textures of a player's model are composed: which part of them each piece of equipment fills.
#pragma once

#include "Base/rtl/Ids.h"

#include <span>

constexpr uint32_t COMPOSITE_TEXTURES = 6;     // of which a model uses the first three
constexpr uint32_t COMPOSITE_KINDS = 20;
constexpr uint32_t COMPOSITE_SLOTS = 8;
constexpr uint32_t COMPOSITE_SLOT_NONE = COMPOSITE_SLOTS;

struct CompositeTextureSize
{
    uint32_t width;
    uint32_t height;
    bool operator==(const CompositeTextureSize&) const = default;
};

// In pixels of the whole texture.
struct CompositeRect
{
    uint32_t left;
    uint32_t top;
    uint32_t right;
    uint32_t bottom;
    bool operator==(const CompositeRect&) const = default;
};

uint32_t ConstCompositeGetSlotOfKind(uint32_t componentKind);
CompositeTextureSize ConstCompositeGetTextureSize(uint32_t texture);
uint32_t ConstCompositeGetTextureFormat(uint32_t texture);     // a pixel format of the image library

// A component's picture is drawn into each of them.
std::span<const CompositeRect> ConstCompositeGetRects(ProfessionId profession, uint32_t sex, uint32_t texture,
                                                      uint32_t slot);
