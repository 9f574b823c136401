#include "Ui/Game/Character/GmLevelProgress.h"

#include "AgentView/AvApi.h"
#include "Client/Character/ChCli.h"
#include "Events/CharEvents.h"
#include "Events/PrefEvents.h"
#include "Platform/Pref/PrApi.h"
#include "Text/TextNames.h"
#include "Ui/Game/Shared/Window/GmHud.h"
#include "Ui/Game/Shared/Window/GmSide.h"
#include "Ui/GameControls/UiControls.h"

#include <algorithm>

namespace
{
enum : uint32_t
{
    NOTICE,     // while there is a new level that the player hasn't looked at
    BAR
};

class LevelProgress : public CtlInstance
{
public:
    void Create()
    {
        constexpr uint32_t EXPERIENCE = 4;     // a kind of bar
        FrIgnoreMouse(Frame());
        const FrameId bar = FrCreate(
            Frame(), {.id = BAR, .proc = &UiCtlProgressStatusProc, .style = UI_CTL_PROGRESS_LARGE | FR_STYLE_FILL});
        FrSendMessage(bar, UiCtlProgressKindMsg{EXPERIENCE});
        FrSetMouseMask(bar, FR_MOUSE_LEFT | FR_MOUSE_HOVER);
        ShowNotice(PrGetFlag(PR_FLAG_LEVEL_UP_NOTICE));
        Refresh();
    }
    void Refresh()
    {
        const uint32_t experience = CharCliGetPointCounter(COUNTER_EXPERIENCE);
        const auto [low, high] = CharCliGetLevelBounds(experience);
        CtlProgressSet(Child(BAR), experience - low, high - low);
        FrSendMessage(Child(BAR), CtlProgressLabelMsg{{TEXT_LEVEL_2, Num1(CharCliGetPointCounter(COUNTER_LEVEL))}});
    }

    // --- What changes ---
    void HearCounter(const PointCounterChanged& in)
    {
        if (in.counter != COUNTER_EXPERIENCE && in.counter != COUNTER_LEVEL)
            return;
        Refresh();
        if (in.counter == COUNTER_LEVEL)
            PrSetFlag(PR_FLAG_LEVEL_UP_NOTICE, 1);
    }
    void HearPoints(const FreePointsChanged& in)
    {
        if (in.points == 0 && in.agent == CharCliPlayerGetAgent())
            PrSetFlag(PR_FLAG_LEVEL_UP_NOTICE, 0);
    }
    void HearFlag(const FlagChanged& in)
    {
        if (in.row == PR_FLAG_LEVEL_UP_NOTICE)
            ShowNotice(in.value);
    }

    // --- The player ---
    void Look()
    {
        FrNotifyParent(Frame(), CtlClicked{});
        PrSetFlag(PR_FLAG_LEVEL_UP_NOTICE, 0);
    }
    void ChooseOwn()
    {
        const AgentId own = CharCliPlayerGetAgent();
        if (!AvAgentIsValid(own))
            return;
        AvSelectSetTarget(own);
        if (GmIsActionKeyHeld())
            CharCliCallTarget(CALL_LEVEL, own);
    }

    // --- Places ---
    void Turn(const FrPlacedMsg& in)
    {
        const GmSide side(in);
        if (!(std::exchange(m_side, side) == side))
            FrInvalidateRect(Frame());
    }
    void Measure(FrMeasureMsg& in)
    {
        constexpr float PART = 0.08f, LEAST = 4;
        const float thick =
            std::max(std::min(std::max(in.width, in.height) * PART, std::min(in.width, in.height)), LEAST);
        in.needed = in.height > in.width ? FrArea{thick, in.height} : FrArea{in.width, thick};
    }
    void Arrange(const FrLayoutMsg& in);

private:
    void ShowNotice(bool isShown)
    {
        if (!isShown)
            FrDestroy(Child(NOTICE));
        else if (!FrIsValid(Child(NOTICE)))
            FrCreate(Frame(), {.id = NOTICE,
                               .proc = &UiCtlTipButtonProc,
                               .style = CTL_BTN_ART | FR_STYLE_LAYS_OUT | FR_STYLE_WINDOW,
                               .parameter = TEXT_NEW_ATTRIBUTE_POINTS});
    }

    GmSide m_side;
};

// The button stands toward the middle of the screen.
void LevelProgress::Arrange(const FrLayoutMsg& in)
{
    FrArea button = FrMeasure(Child(NOTICE));
    if (!m_side.isTall)
        button.width = std::max(button.width, in.width);
    const float x = m_side.isTall ? (in.width - button.width) / 2 : m_side.isLeft ? 0 : in.width - button.width;
    const float y = m_side.isLower ? in.height + 1 : -button.height - 1;
    FrSetPlacement(Child(NOTICE), {x, y, x + button.width, y + button.height});
}

constexpr FrRow<LevelProgress> ROWS[] = {
    FrOn<FrCreateMsg, &LevelProgress::Create>,
    FrOn<FrPlacedMsg, &LevelProgress::Turn>,
    FrOn<FrMeasureMsg, &LevelProgress::Measure>,
    FrOn<FrLayoutMsg, &LevelProgress::Arrange>,
    // what changes
    FrHear<PointCounterChanged, &LevelProgress::HearCounter>,
    FrHear<FreePointsChanged, &LevelProgress::HearPoints>,
    FrHear<FlagChanged, &LevelProgress::HearFlag>,
    // the player
    FrFrom<NOTICE, CtlClicked, &LevelProgress::Look>,
    FrFrom<BAR, FrPressedNote, &LevelProgress::ChooseOwn>,
};
}

constinit const FrClass GmLevelProgressProc = {.rows = ROWS};
