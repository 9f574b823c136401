// Start and end of the user interface. The process calls them through g_mainServices.
#pragma once

struct MainStartRecord;

bool UiStartup(const MainStartRecord& start);     // false: the process has been asked to end
void UiCreateRoot();
void UiShutdown();
