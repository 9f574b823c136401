#include "Ui/GameControls/UiSkin.h"

#include "BareControls/ControlsFixture.h"
#include "Ui/BareControls/CtlBtn.h"

using UiSkinTest = ControlsTest;

namespace
{
constexpr UiTextLook TEXT[] = {
    {CTL_CHECKED | CTL_DISABLED, 0xFF000001}, {CTL_DISABLED, 0xFF000002}, {CTL_CHECKED, 0xFF000003}, {0, 0xFF000004}};
constexpr CtlBtnBoxMsg BOX = {18, 18, 4};
constexpr UiAnswer ANSWERS[] = {BOX};
constexpr UiSkin SKIN = {.margins = Rect{1, 2, 3, 4}, .text = TEXT, .answers = ANSWERS};
constinit const FrClass SKINNED = {.rows = UiSkinRows<SKIN>, .base = &CtlBtnProc};

// Sees what the skin has made of a text.
class Watcher : public CtlInstance
{
public:
    void See(const CtlDrawTextMsg& in) { s_color = in.color; }

    static inline uint32_t s_color = 0;
};
constexpr FrRow<Watcher> ROWS[] = {FrAfter<CtlDrawTextMsg, &Watcher::See>};
constinit const FrClass WATCHED = {.rows = ROWS, .base = &SKINNED};
}

TEST_F(UiSkinTest, OfTheTextsTheFirstLineCountsWhoseStatesHold)
{
    const FrameId button = Add(WATCHED, {0, 0, 100, 100}, CTL_BTN_CHECK);
    CtlBtnSetPlainText(button, u"Text");
    for (const uint32_t isChecked : {0, 1})
        for (const uint32_t isEnabled : {0, 1})
        {
            CtlBtnSetChecked(button, isChecked);
            FrEnable(button, isEnabled);
            Show();
            const uint32_t line = isChecked && !isEnabled ? 1 : !isEnabled ? 2 : isChecked ? 3 : 4;
            EXPECT_EQ(Watcher::s_color, 0xFF000000 | line);
        }
}

TEST_F(UiSkinTest, ItsAnswersStandAndTheRestIsTheControls)
{
    const FrameId button = Add(SKINNED, {0, 0, 100, 100}, CTL_BTN_CHECK);
    EXPECT_EQ(FrGetMargins(button).x0, 1);
    EXPECT_EQ(FrSendMessage(button, CtlBtnBoxMsg{}).gap, 4);
    FrSendMessage(button, CtlBtnClickMsg{});
    EXPECT_TRUE(CtlBtnIsChecked(button));
}
