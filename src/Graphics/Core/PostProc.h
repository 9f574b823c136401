// Post-processing: what happens to the drawn scene before it is shown. Bright places glow, the picture takes a tint,
// wavers, or smears while it moves.
//
// The surroundings set a base. Effects are requested by their targets, which they approach smoothly, and seen as far as
// the master strength is faded in. Each frame calls PostProcUpdate once, then PostProcRender. Everything is done with the
// default device; one that can't do it draws the plain scene. Game thread only.
#pragma once

#include "Graphics/Core/GrHandle.h"

#include <vector>

void PostProcEnable();      // tries the device
void PostProcDisable();     // gives everything back, and resets
bool PostProcIsEnabled();
void PostProcReset();

// --- The base, which holds without any request ---

enum class PostProcMode : uint32_t
{
    NORMAL = 0,
    SCREEN = 1     // the glow never outshines the picture; without tints
};
void PostProcSetBase(PostProcMode mode, float glow);

// An amount of 0 takes no tint; a saturation of 0 is grey.
void PostProcSetBaseTint(uint32_t argb, float amount, float saturation);

// --- Requests. A new effect starts from its base, or at its target; one that is there moves on from where it is. ---

void PostProcFadeIn(float seconds);     // the master strength; 0 changes it at once
void PostProcFadeOut(float seconds);

void PostProcSetLevelTarget(float glow);

// Waves, seen only together with a glow or tint.
void PostProcSetVectorTarget(float amplitude, float frequency, float phaseSpeed);

// The picture before stays, so much of it, and so much larger.
void PostProcSetPairTarget(float amount, float zoom);
void PostProcSetTintTarget(uint32_t argb, float amount, float saturation);

// --- Each frame ---

void PostProcUpdate(float seconds);

// Draws the scene, with a cleared background if asked, and the overlay above the effects. Without effects the overlay is
// left out, and the scene's list may get a model more, which makes the picture brighter.
void PostProcRender(std::vector<HGrModel>& scene, const std::vector<HGrModel>* overlay, bool clears, uint32_t argb);

// The drawn scene is target 3, a blurred quarter of it target 1. Null for those that don't exist; don't close them.
constexpr uint32_t POSTPROC_SCENE = 3;
HGrTexture PostProcGetTexture(uint32_t target);
