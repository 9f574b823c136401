#include "Ui/Game/Shared/Window/GmHud.h"

#include "Client/Mission/MsCli.h"
#include "Text/ActionNames.h"
#include "Ui/Frame/FrKey.h"
#include "Ui/Frame/FrRect.h"
#include "Ui/Frame/FrRelation.h"

bool GmIsActionKeyHeld()
{
    if (MsCliIsObserving())
        return false;
    for (uint32_t key = FrKeyMapFind(ACTION_SHOW_ENEMIES_NAMES); key != KEY_CODES;
         key = FrKeyMapFind(ACTION_SHOW_ENEMIES_NAMES, key + 1))
        if (FrIsKeyDown(key) && !(key == KEY_CTRL && FrIsKeyDown(KEY_RIGHT_ALT)))     // some systems report both for it
            return true;
    return false;
}

void GmMeasureFirstChild(FrameId frame, FrMeasureMsg& in)
{
    in.needed = FrMeasure(FrGetChild(frame, 0), in);
}
