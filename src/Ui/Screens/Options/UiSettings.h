// How the world is drawn, as the player can choose it. A change acts at once, and is kept.
#pragma once

#include "Platform/Pref/PrApi.h"

struct MainStartRecord;

enum class UiSetting : uint8_t
{
    TERRAIN,            // 1 to 3
    REFLECTIONS,        // 0 to 3
    SHADERS,            // 1 to 3
    SHARP_TEXTURES,     // on or off
    SHADOWS,            // 0 to 3
    TEXTURES,           // how many of their largest levels are left out: 0 to 2
    GLOW,               // on or off; never on without Direct3D 9
    DETAILED_ARMOR,     // on or off
    GAMMA,              // 16.16 fixed point
    VERTICAL_SYNC,      // on or off
    COUNT
};
uint32_t UiSettingGet(UiSetting setting);
void UiSettingSet(UiSetting setting, uint32_t value);

// Several of them at once: 0 is the fastest, 3 the most beautiful.
constexpr uint32_t UI_QUALITIES = 4;
uint32_t UiSettingsGetQuality();     // the one that comes nearest
void UiSettingsSetQuality(uint32_t quality);

void UiSettingsSetRecommended();     // what suits the graphics device

void UiSettingsStart(const MainStartRecord& start);     // what the device doesn't begin with

// As long as it lives, the world is drawn as well as the device can. Nothing of that is kept.
class UiBestPicture
{
public:
    UiBestPicture();
    ~UiBestPicture();
    UiBestPicture(const UiBestPicture&) = delete;
    UiBestPicture& operator=(const UiBestPicture&) = delete;

private:
    uint32_t m_before[size_t(UiSetting::COUNT)] = {};
};

// How large the interface is: as the player has chosen, or as this window has room for. In small windows it is always small.
constexpr int32_t UI_SIZE_AUTOMATIC = -1;
int32_t UiInterfaceSizeFor(uint32_t width, uint32_t height);     // when the player has chosen nothing
void UiSettingsFitInterface();
