#include "Ui/BareControls/CtlPush.h"

namespace
{
constexpr FrRow<CtlPush> ROWS[] = {
    FrOn<FrPressMsg, &CtlPush::Press>,        FrOn<FrMouseMoveMsg, &CtlPush::Move>,
    FrOn<FrReleaseMsg, &CtlPush::Release>,    FrOn<FrTextMsg, &CtlLabelled::Decode>,
    FrOn<FrFontMsg, &CtlLabelled::ShowLabel>, FrHear<FrFontTableMsg, &CtlLabelled::ChangeFontTable>,
};
}

constinit const FrRows CtlPush::SHARED = ROWS;

void CtlPush::SetPressed(bool isPressed)
{
    if (isPressed == m_isPressed || (isPressed && !FrIsEnabled(Frame())))
        return;
    m_isPressed = isPressed;
    OnPressed();
}

void CtlPush::Press(const FrPressMsg& in)
{
    if (in.button != OsMouseButton::LEFT)
        return;
    SetPressed(true);
    if (m_isPressed && ClicksOnPress())
        Click();
}

void CtlPush::Move(const FrMouseMoveMsg& in)
{
    if (in.held >> static_cast<uint32_t>(OsMouseButton::LEFT) & 1)
        SetPressed(in.isOver);
}

void CtlPush::Release(const FrReleaseMsg& in)
{
    if (in.button != OsMouseButton::LEFT || !m_isPressed)
        return;
    SetPressed(false);
    if (in.isOver && !ClicksOnPress())
        Click();
}
