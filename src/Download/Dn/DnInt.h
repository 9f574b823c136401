// Start and end of the downloader, for the process and among its parts.
#pragma once

#include "Platform/Main/MainCli.h"

// Without a domain among the settings there are no servers, and it stays off.
void DnInitialize(bool isEnabled);

// On the main thread before the first event; false: the process must end.
bool DnCheckInstance();

// With the main context's first event; false: it must quit.
bool DnStart(const MainDownloadOptions& options);
void DnShutdown();     // after the last event
