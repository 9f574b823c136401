// A picture that moves, grows and fades along keys, once. Its parent is told when it is over, and destroys it.
#pragma once

#include "Ui/Frame/Frame.h"

#include <span>

extern const FrClass GmEffectFloaterProc;

enum class GmEase : uint32_t     // from the key before it
{
    HOLD,     // jumps there at the end
    LINEAR,
    SLOW_IN,     // begins slowly
    SLOW_OUT     // ends slowly
};
template <typename Value>
struct GmEffectFloaterKey
{
    float seconds = 0;     // since the key before it
    GmEase ease = GmEase::HOLD;
    Value value{};
};
struct GmEffectFloaterParams
{
    HGrModel model = nullptr;     // the floater has its own hold on it
    Rect modelRect{};             // what it covers in its own coordinates
    FrArea size{1, 1};            // at scale 1
    std::span<const GmEffectFloaterKey<float>> alpha;
    std::span<const GmEffectFloaterKey<Vec2>> position;     // of its centre
    std::span<const GmEffectFloaterKey<float>> scale;
};
constexpr uint32_t GM_FLOATER_IN_PARTS = 0x400;     // a style: size and positions are parts of the frame's own

// Pops up over the whole parent and settles there, less when it is small.
FrameId GmEffectFloaterCreate(FrameId parent, uint32_t id, bool isSmall, HGrModel model, const Rect& modelRect);

FR_MESSAGE(6, GmEffectFloaterDone);     // to the parent
