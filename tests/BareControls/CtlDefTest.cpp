#include "BareControls/ControlsFixture.h"
#include "Ui/BareControls/CtlBtn.h"
#include "Ui/BareControls/CtlText.h"

namespace
{
constexpr uint32_t ALT = 1, CTRL = 2, SHIFT = 4;     // bits of held modifiers
constexpr uint32_t STOP = FR_STYLE_TAB_STOP;

// Buttons are known by the characters that they are made with.
class CtlDefTest : public ControlsTest
{
protected:
    static FrameId Create(FrameId parent, char name, const FrClass& proc, uint32_t style = 0)
    {
        const FrameId frame = FrCreate(parent, {.id = uint32_t(name), .proc = &proc, .style = style});
        FrSetPlacement(frame, {0, 0, 50, 50});
        return frame;
    }
    static char Focused() { return FrGetKeyFocus() == FrameId{} ? '-' : char(FrGetChildId(FrGetKeyFocus())); }
};
}

TEST_F(CtlDefTest, TabGoesAroundWithinTheContainer)
{
    // d lies deeper; what is hidden, disabled or no tab stop is passed.
    const FrameId a = Create(m_window, 'a', CtlBtnProc, STOP);
    Create(m_window, 'h', CtlBtnProc, STOP | FR_STYLE_HIDDEN);
    Create(m_window, 'x', CtlBtnProc, STOP | FR_STYLE_DISABLED);
    Create(m_window, 't', CtlTextProc);
    const FrameId group = Create(m_window, 'g', CtlBtnProc);
    Create(group, 'd', CtlBtnProc, STOP);
    Create(m_window, 'f', CtlBtnProc, STOP);
    // Another container is a world of its own.
    const FrameId other = Create(FR_ROOT, 'o', CtlDefProc);
    Create(other, 'z', CtlBtnProc, STOP);

    FrSetKeyFocus(a);
    std::string path;
    for (int i = 0; i < 5; ++i)
    {
        Press(KEY_TAB);
        path += Focused();
    }
    EXPECT_EQ(path, "dfadf");
    path.clear();
    for (int i = 0; i < 4; ++i)
    {
        Press(KEY_TAB, SHIFT);
        path += Focused();
    }
    EXPECT_EQ(path, "dafd");
    for (const uint32_t modifiers : {ALT, CTRL, CTRL | SHIFT})
        Press(KEY_TAB, modifiers);
    EXPECT_EQ(Focused(), 'd');

    FrSetKeyFocus(FrGetChild(other, 'z'));
    Press(KEY_TAB);
    EXPECT_EQ(Focused(), 'z');
    EXPECT_EQ(TakeHeard(), "") << "no button was clicked";
}

TEST_F(CtlDefTest, WhatWasDisabledBeforeItsWindowStaysSo)
{
    const FrameId window = Create(m_window, 'w', CtlDefProc), group = Create(window, 'g', CtlDefProc);
    const FrameId used = Create(group, 'u', CtlBtnProc), barred = Create(group, 'b', CtlBtnProc, FR_STYLE_DISABLED);
    const FrameId other = Create(window, 'o', CtlBtnProc, FR_STYLE_WINDOW);
    for (const bool isEnabled : {false, true})
    {
        FrEnable(window, isEnabled);
        EXPECT_EQ(FrIsEnabled(used), isEnabled);
        EXPECT_FALSE(FrIsEnabled(barred));
        EXPECT_TRUE(FrIsEnabled(other));
    }
}
