// What characters cast on the ground: silhouettes, as the sun sees them, and blobs under those who are far or large.
//
// Silhouettes are drawn anew in every frame, into textures of which there are few. Those who are nearest to the one that
// the player looks from have them; when somebody else gets nearer, both shadows fade, change, and come back.
#pragma once

#include "AgentView/AvApi.h"

using HShadow = HandleTo<class AvShadow>*;
constexpr float SHADOW_RANGE = 1500;     // from the eye

void AvShadowStartup();
void AvShadowShutdown();

HShadow AvShadowCreate(HModel model, const Vec3& position, bool isViewAgent);

struct ShadowFrame
{
    Vec3 position;
    uint32_t plane;
    float seconds;
    float modelSeconds;     // for its movement
    float distance;         // from the eye, below SHADOW_RANGE
};
// Whether the model has moved on: then it needn't again in this frame.
bool AvShadowUpdate(HShadow shadow, HModel model, const ShadowFrame& frame);
void AvShadowFadeOut(HShadow shadow, float seconds);     // 0: it is all there again

// 0: none at all, 1: blobs, 2: one silhouette, 3: nine.
constexpr uint32_t SHADOW_QUALITIES = 4;
uint32_t AvShadowGetQuality();
void AvShadowSetQuality(uint32_t quality);

void AvShadowUpdatePriorities();     // before models are collected
void AvShadowApplyPending();         // when time passes
