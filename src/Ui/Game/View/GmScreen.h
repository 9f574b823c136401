// What happens to the whole picture: effects that servers ask for, and grey while the own character is dead.
#pragma once

#include <cstdint>

constexpr uint32_t GM_SCREEN_PRESETS = 9;

void GmScreenShowPreset(uint32_t preset, float strength);     // 0 ends it
void GmScreenShowDeath(bool isDead);
