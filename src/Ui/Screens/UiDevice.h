// The graphics device that the client starts with, as the player set it or as far as the machine can.
#pragma once

#include "Graphics/Core/GrDev.h"

#include <span>
#include <vector>

// Null when there is none that can draw.
Owned<HGrDevice> UiDeviceCreate();

// Warns of devices that are known to make trouble. False when the player doesn't want to go on.
bool UiDeviceCheckDriver(HGrDevice device);

// What a full screen can show: one on the first display, unless another adapter is named.
std::vector<GrDisplayMode> UiDeviceListModes(GrApi api, uint32_t adapter = 0);

// Whether pictures wait for the display. Not every driver does that: more frames than any display shows would only heat the
// machine, so these are limited as well.
void UiDeviceSetVerticalSync(HGrDevice device, bool isOn);

// Has the next start show pictures in a window like the one now, or else on the full screen. It does nothing while they have a
// mode that is only tried. The full screen's size is kept only when the player has chosen another one: else it is that of
// whatever display there is.
void UiDeviceKeepMode();
void UiDeviceKeepScreenSize();
void UiDeviceKeepPlace();     // of the window, as it stands now

// What the full screen gets next is only tried, until the player says that it can be seen. A program that ends before that
// begins with the last mode that was kept.
void UiDeviceBeginTrial();
void UiDeviceEndTrial();

// --- The rules, without a device ---

// What the player has chosen, else the display's own size: any other would be stretched.
GrDisplayMode UiDeviceGetWantedMode(const GrDisplayMode& display);

// As the player left the window. One that nobody would find was never his choice.
GrDisplayMode UiDeviceGetStoredWindow();

// The wanted mode as far as the display has it, else the one that it is in. A safe one is wanted when nothing was seen the
// last time.
GrDisplayMode UiDeviceChooseMode(std::span<const GrDisplayMode> modes, GrDisplayMode wanted,
                                 const GrDisplayMode& display, bool isSafe);

enum class UiDriverWarning : uint8_t
{
    NONE,
    ONCE,     // for each new device
    ALWAYS
};
UiDriverWarning UiDeviceGetWarning(uint32_t vendor, uint32_t device);
