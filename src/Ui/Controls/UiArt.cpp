// Not built yet.
#include "Ui/Controls/UiArt.h"

HGrModel UiArtAdd(FrameId, const UiArt&, const Rect&, uint32_t, uint32_t)
{
    return nullptr;
}

void UiArtDrawHighlight(FrameId, const Rect&, uint32_t, bool, bool)
{
}
