#include "Ui/Game/View/GmScreen.h"

#include "Graphics/Core/PostProc.h"

#include <cmath>

namespace
{
struct Preset
{
    float trail, zoom;     // of the picture before
    float waves, frequency, phaseSpeed;
    float tint;
    uint32_t color;
};
constexpr Preset PRESETS[GM_SCREEN_PRESETS] = {
    {0.6f, 1.01f, 0.015f, 3.4f, 2, 0.75f, 0xFFFF5C00},   {0.8f, 1.02f, 0.04f, 0.75757f, 1, 0, 0xFFFFFFFF},
    {0.6f, 1.01f, 0.01f, 2.5757f, 0.5f, 1, 0xFF009543},  {0.6f, 1.01f, 0.01f, 1.7575f, 0.5f, 1, 0xFFFC7878},
    {0.8f, 1.02f, 0.04f, 1.2f, 2, 1, 0xFFF8F01C},        {0.9f, 1.04f, 0.04f, 0.75757f, 1, 0, 0xFFFFFFFF},
    {0.7f, 1.04f, 0.02f, 1.6f, 1, 0.75f, 0xFFED5F12},    {0.6f, 1.01f, 0.01f, 0.75757f, 0.5f, 1, 0xFF009543},
    {0.6f, 1.01f, 0.01f, 0.75757f, 0.5f, 1, 0xFFFC7878},
};
}

void GmScreenShowPreset(uint32_t preset, float strength)
{
    constexpr float FADE = 1;
    if (preset >= GM_SCREEN_PRESETS || !std::isfinite(strength) || !PostProcIsEnabled())
        return;
    if (strength == 0)
        return PostProcFadeOut(FADE);
    const Preset& look = PRESETS[preset];
    const float part = preset == 0 ? strength : strength * strength;
    PostProcSetPairTarget(part * look.trail, part * (look.zoom - 1) + 1);
    PostProcSetTintTarget(look.color, part * look.tint, 1);
    PostProcSetVectorTarget(part * look.waves, look.frequency, look.phaseSpeed);
    PostProcFadeIn(FADE);
}

void GmScreenShowDeath(bool isDead)
{
    constexpr uint32_t BLACK = 0xFF000000;
    if (!isDead)
        return PostProcFadeOut(1);
    PostProcSetTintTarget(BLACK, 0, 0.4f);
    PostProcFadeIn(4);
}
