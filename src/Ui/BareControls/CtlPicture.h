// What both kinds of pictures have in common: they take no mouse input at first, and tell what they get.
#pragma once

#include "Ui/BareControls/CtlProtocol.h"

class CtlPicture : public CtlInstance
{
public:
    static const FrRows SHARED;

    void Press(const FrPressMsg& in) { FrNotifyParent(Frame(), CtlPressed{in}); }
    void Hover(const FrHoverMsg& in) { FrNotifyParent(Frame(), CtlHovered{in.isOver}); }
    void EndDrag(const FrDragEndMsg& in) { FrNotifyParent(Frame(), CtlDragEnded{in}); }

protected:
    static constexpr uint32_t LAYER = 5;

    void TakeNoMouse() const { FrIgnoreMouse(Frame()); }
};
