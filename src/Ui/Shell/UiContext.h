// What the interface remembers from its start to its end, whoever logs in.
#pragma once

#include "Net/Client/GcAccount.h"

struct UiContext
{
    GcBlock district = {};      // of the account; zeros until somebody has logged in
    uint32_t playStart = 0;     // in minutes, as TimeGetMinutes
    uint32_t lastPlayTimeNotice = 0;
};

void UiContextCreate();
void UiContextDestroy();
UiContext& UiContextGet();

// Another account: what was remembered for the last one is forgotten, and the play time begins anew.
void UiContextSetDistrict(const GcBlock& district);

// What the windows of the game remember, which lie above.
struct UiContextServices
{
    void (*create)() = nullptr;
    void (*identityChanged)() = nullptr;
    void (*destroy)() = nullptr;
};
inline constinit UiContextServices g_uiContextServices = {};
