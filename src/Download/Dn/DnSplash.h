// What the player sees before the game's own window: how the program finds a server, becomes the current one, and gets
// the files that it starts with.
//
// Game thread, in the main context's first event.
#pragma once

#include "Platform/Main/MainCli.h"

// False: the start ends here, since another program takes over, something failed, or the player closed the window.
bool DnSplashRun(const MainDownloadOptions& options);
void DnCloseSplash();

// The program runs from somewhere else than its installed copy: what shall it do?
MainInstallAnswer DnInstallLocationDialog(const char16_t* installedPath, bool isUninstall, uintptr_t patches);
