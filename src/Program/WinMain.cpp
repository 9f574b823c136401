#include "Platform/Main/MainCli.h"
#include "Ui/Screens/UiStart.h"

#include <cstdlib>

int main()
{
    // For whoever builds the screens that take the first one's place.
    if (std::getenv("KY_SCREENS"))
    {
        g_mainServices.startInterface = UiStartup;
        g_mainServices.createRootFrame = UiCreateRoot;
        g_mainServices.stopInterface = UiShutdown;
    }
    return ExeMain();
}
