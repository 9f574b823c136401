// Not built yet.
#include "Ui/Game/Controls/GmCtlItemImage.h"

constinit const FrClass GmCtlItemImageProc{};

GmItemModelFile GmItemGetModelFile(uint32_t, GmItemKind)
{
    return {};
}
