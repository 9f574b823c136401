// Not built yet.
#include "Ui/Frame/FrInt.h"

void FrCacheOnState(FrFrame&, uint32_t)
{
}

void FrCacheRender(float)
{
}

uint32_t FrCacheGetDepth(const FrFrame&)
{
    return 0;
}

namespace
{
Array<FrFrame*> s_order;

void Append(FrFrame& frame)
{
    if (frame.state & FR_STATE_UNSEEN)
        return;
    s_order.Append(&frame);
    for (FrFrame& child : frame.drawnChildren)
        if (!(child.style & FR_STYLE_WINDOW))
            Append(child);
}
}

std::span<FrFrame* const> FrCacheGetHitList()
{
    s_order.Clear();
    if (FrFrame* root = FrGetRoot())
        Append(*root);
    for (FrFrame& window : FrGetWindows())
        if (FrIsSeen(window))
            Append(window);
    return {s_order.Data(), s_order.Count()};
}

void FrCacheInvalidateOrder()
{
}

void FrCacheClearCommands()
{
}
