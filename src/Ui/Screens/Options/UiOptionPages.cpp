// The pages of the options window, which lies below the screens.
#include "Ui/GameControls/UiServices.h"
#include "Ui/Screens/Options/DlgCustomize.h"
#include "Ui/Screens/Options/DlgKey.h"
#include "Ui/Screens/Options/DlgOptGeneral.h"
#include "Ui/Screens/Options/DlgOptGr.h"
#include "Ui/Screens/Options/DlgOptSound.h"

namespace
{
[[maybe_unused]] const bool s_areKnownBelow = []
{
    g_uiServices.optionsPages[UI_OPTIONS_GENERAL] = &DlgOptGeneralProc;
    g_uiServices.optionsPages[UI_OPTIONS_GRAPHICS] = &DlgOptGrProc;
    g_uiServices.optionsPages[UI_OPTIONS_SOUND] = &DlgOptSoundProc;
    g_uiServices.optionsPages[UI_OPTIONS_KEYS] = &DlgKeyProc;
    g_uiServices.optionsPages[UI_OPTIONS_INTERFACE] = &DlgCustomizeProc;
    return true;
}();
}
