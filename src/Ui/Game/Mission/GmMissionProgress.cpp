#include "Ui/Game/Mission/GmMissionProgress.h"

#include "Base/rtl/Math.h"
#include "Client/Mission/MsCli.h"
#include "Events/MissionEvents.h"
#include "Ui/ArtNames.h"
#include "Ui/Game/Shared/Window/GmSide.h"
#include "Ui/GameControls/UiControls.h"

#include <algorithm>
#include <cmath>

namespace
{
FR_MESSAGE(64, GmProgressTurnMsg, bool isUpright;);

// --- The bar of a meter ---

class Bar : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in)
    {
        m_slot = in.Number();
        FrIgnoreMouse(Frame());
        FrIgnoreMouse(FrCreate(Frame(), {.proc = &UiCtlProgressMissionProc, .style = FR_STYLE_FILL}));
        FrSendMessage(Child(0), CtlProgressMaximumMsg{WHOLE});
        if (MsCliGetMapId() == GLIDES)
            FrMsgSubscribe<FrTickMsg>(*this);
        Refresh();
    }
    void Hear(const ProgressChanged& in)
    {
        if (in.slot == m_slot)
            Refresh();
    }
    void Tick(const FrTickMsg& in)
    {
        SmoothValueUpdate(m_value, in.seconds);
        ShowValue(m_value.current);
    }
    void Turn(const GmProgressTurnMsg& in)
    {
        m_isUpright = in.isUpright;
        FrUpdateRect(Frame());
    }
    void Measure(FrMeasureMsg& in)
    {
        constexpr float THICK = 16, SHORTEST = 150;
        in.needed =
            m_isUpright ? FrArea{THICK, std::max(in.height, SHORTEST)} : FrArea{std::max(in.width, SHORTEST), THICK};
    }

private:
    static constexpr uint32_t WHOLE = 2048;
    static constexpr MapId GLIDES{467};     // there values don't jump

    void Refresh();
    void ShowValue(float fraction)
    {
        const float part = std::isfinite(fraction) ? std::clamp(fraction, 0.0f, 1.0f) : 0;
        FrSendMessage(Child(0), CtlProgressValueMsg{static_cast<uint32_t>(std::lround(part * WHOLE))});
    }

    uint32_t m_slot = 0;
    bool m_isUpright = false;
    SmoothValue m_value{.smoothTime = 0.5f};
};

void Bar::Refresh()
{
    const std::optional<MsCliProgress> meter = MsCliProgressGet(m_slot);
    if (!meter)
        return;
    m_value.target = meter->fraction;
    if (MsCliGetMapId() != GLIDES)
    {
        ShowValue(meter->fraction);
        FrSendMessage(Child(0), CtlProgressRateMsg{meter->rate * WHOLE});
    }
    FrSendMessage(Child(0), UiCtlProgressArrowsMsg{meter->kind});
    FrSendMessage(Child(0), UiCtlProgressFillColorMsg{meter->a});
    FrSendMessage(Child(0), UiCtlProgressFrameColorMsg{meter->b});
}

constexpr FrRow<Bar> BAR_ROWS[] = {
    FrOn<FrCreateMsg, &Bar::Create>,     FrOn<FrMeasureMsg, &Bar::Measure>,  FrOn<GmProgressTurnMsg, &Bar::Turn>,
    FrHear<ProgressChanged, &Bar::Hear>, FrHearWhile<FrTickMsg, &Bar::Tick>,
};
constinit const FrClass BAR = {.rows = BAR_ROWS};

// --- A meter ---

class Meter : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in)
    {
        m_slot = in.Number();
        FrCreate(Frame(), {.id = BAR_CHILD, .proc = &BAR, .style = FR_STYLE_ARRANGED, .parameter = m_slot});
        const FrameId label =
            FrCreate(Frame(), {.id = LABEL, .proc = &CtlTextProc, .style = CTL_TEXT_SINGLE_LINE | FR_STYLE_ARRANGED});
        FrHandlerPush(label, &UiMarginsProc<5, 4, 5, 5>);     // the bar's frame reaches into them
        Refresh();
    }
    void Hear(const ProgressChanged& in)
    {
        if (in.slot == m_slot)
            Refresh();
    }
    void Turn(const GmProgressTurnMsg& in)
    {
        if (std::exchange(m_isUpright, in.isUpright) == in.isUpright)
            return;
        FrSendMessage(Child(BAR_CHILD), in);
        FrShow(Child(LABEL), !in.isUpright && m_hasLabel);
        FrUpdateRect(Frame());
    }
    void Place() { GmSideOnScreen(Frame()).SetTipBeside(Frame()); }
    void Paint(FrPaintMsg& in)
    {
        if (in.part == 0)
            in.model = UiArtAdd(Frame(), ART_PANEL_DARK, in.rect, in.layer);
    }
    void Arrange(FrRoom& in)
    {
        Margins room(in);
        if (FrIsShown(Child(LABEL)))
            room.Place(Child(LABEL), MARGINS_TOP | MARGINS_LEFT | MARGINS_CUT_HEIGHT);
        if (m_isUpright)
            room.Place(Child(BAR_CHILD), MARGINS_FILL_HEIGHT | MARGINS_LEFT);
        else
            room.Place(Child(BAR_CHILD), MARGINS_TOP | MARGINS_FILL_WIDTH | MARGINS_CUT_HEIGHT);
    }

private:
    enum : uint32_t
    {
        BAR_CHILD,
        LABEL
    };
    void Refresh()
    {
        const std::optional<MsCliProgress> meter = MsCliProgressGet(m_slot);
        if (!meter)
            return;
        m_hasLabel = meter->caption1 && *meter->caption1;
        CtlTextSetText(Child(LABEL), m_hasLabel ? meter->caption1 : CodedText(TextId{1}));
        FrShow(Child(LABEL), !m_isUpright && m_hasLabel);
        if (meter->caption2 && *meter->caption2)
            UiTipSetText(Frame(), meter->caption2);
        else
            FrTipClear(Frame());
    }

    uint32_t m_slot = 0;
    bool m_isUpright = false, m_hasLabel = false;
};

constexpr FrRow<Meter> METER_ROWS[] = {
    FrOn<FrCreateMsg, &Meter::Create>,     FrOn<FrPlacedMsg, &Meter::Place>,    FrOn<FrPaintMsg, &Meter::Paint>,
    FrOn<FrLayoutMsg, &Meter::Arrange>,    FrOn<FrMeasureMsg, &Meter::Arrange>, FrOn<GmProgressTurnMsg, &Meter::Turn>,
    FrHear<ProgressChanged, &Meter::Hear>,
};
constinit const FrClass METER = {.rows = METER_ROWS};

// --- All of them: they begin at the nearer edge of the screen ---

class Meters : public CtlInstance
{
public:
    void Create()
    {
        FrIgnoreMouse(Frame());
        for (uint32_t slot = 0; slot < MS_PROGRESS_SLOTS; ++slot)
            if (MsCliProgressGet(slot))
                Add(slot);
    }
    void HearAdded(const ProgressAdded& in)
    {
        constexpr float SECONDS = 0.2f;
        FrFade(Add(in.slot), FR_FADE_JUMP, 0, 1, SECONDS);
    }
    void HearRemoved(const ProgressRemoved& in)
    {
        constexpr float SECONDS = 0.4f;
        FrFade(Child(in.slot), FR_FADE_DESTROY, 1, 0, SECONDS);
    }
    void Turn()
    {
        const GmSide side = GmSideOnScreen(Frame());
        if (!(std::exchange(m_side, side) == side))
            FrInvalidateRect(Frame());
    }
    void Arrange(const FrLayoutMsg& in);

private:
    // The last one with that number may still fade.
    FrameId Add(uint32_t slot)
    {
        if (FrIsValid(Child(slot)))
            FrDestroy(Child(slot));
        return FrCreate(Frame(), {.id = slot, .proc = &METER, .style = FR_STYLE_LAYS_OUT, .parameter = slot});
    }

    GmSide m_side;
};

void Meters::Arrange(const FrLayoutMsg& in)
{
    constexpr float GAP_LYING = 3, GAP_UPRIGHT = 2;
    const bool isUpright = in.width <= in.height;
    float way = 0;
    for (const FrameId meter : FrGetChildren(Frame()))
    {
        FrSendMessage(meter, GmProgressTurnMsg{isUpright});
        const FrArea size = FrMeasure(meter, isUpright ? FrArea{0, in.height} : FrArea{in.width, 0});
        const float across = m_side.isLeft ? 0 : in.width - size.width;
        const float up = m_side.isLower ? 0 : in.height - size.height;
        const float x = !isUpright ? across : m_side.isLeft ? way : in.width - way - size.width;
        const float y = isUpright ? up : m_side.isLower ? way : in.height - way - size.height;
        FrSetPlacement(meter, {x, y, x + size.width, y + size.height});
        way += isUpright ? size.width + GAP_UPRIGHT : size.height + GAP_LYING;
    }
}

constexpr FrRow<Meters> ROWS[] = {
    FrOn<FrCreateMsg, &Meters::Create>,
    FrOn<FrPlacedMsg, &Meters::Turn>,
    FrOn<FrLayoutMsg, &Meters::Arrange>,
    FrHear<ProgressAdded, &Meters::HearAdded>,
    FrHear<ProgressRemoved, &Meters::HearRemoved>,
};
}

constinit const FrClass GmMissionProgressProc = {.rows = ROWS};
