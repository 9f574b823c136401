#include "Ui/BareControls/CtlProtocol.h"

uint32_t CtlGetState(FrameId frame)
{
    uint32_t state = FrSendMessage(frame, CtlStateMsg{}).state;
    if (!FrIsEnabled(frame))
        state |= CTL_DISABLED;
    if (FrIsHovered(frame))
        state |= CTL_HOVERED;
    if (FrHasKeyFocus(frame))
        state |= CTL_FOCUSED;
    return state;
}
