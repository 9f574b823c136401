// What all buttons have in common: a label, and how the mouse clicks them.
//
// A button stays pressed while the mouse is over it, and is clicked when it is released there.
#pragma once

#include "Ui/BareControls/CtlLabel.h"

class CtlPush : public CtlLabelled
{
public:
    static const FrRows SHARED;     // with those of CtlLabelled

    void Press(const FrPressMsg& in);
    void Move(const FrMouseMoveMsg& in);
    void Release(const FrReleaseMsg& in);

protected:
    // The style bit of those that don't wait for the release.
    explicit CtlPush(uint32_t onPress) : m_onPress(onPress) {}

    bool ClicksOnPress() const { return FrTestStyle(Frame(), m_onPress); }
    bool IsPressed() const { return m_isPressed; }
    void SetPressed(bool isPressed);     // only while the button is enabled

    virtual void Click() = 0;
    virtual void OnPressed() {}     // or no longer

private:
    uint32_t m_onPress;
    bool m_isPressed = false;
};
