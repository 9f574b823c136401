#include "Text/TextNames.h"
#include "Ui/ArtNames.h"
#include "Ui/GameControls/UiControls.h"
#include "Ui/Screens/Create/CharCreate.h"
#include "Ui/Screens/Create/CrContext.h"
#include "Ui/Shell/UiSkins.h"

namespace
{
constexpr float SIDE = 32;     // of a step's sign

struct Step
{
    TextId name;
    UiPregameCamera camera;
};
constexpr Step STEPS[] = {
    {TEXT_CHAPTER, UiPregameCamera::LOGIN}, {TEXT_PROFESSION, UiPregameCamera::LOGIN},
    {TEXT_SEX, UiPregameCamera::LOGIN},     {TEXT_APPEARANCE, UiPregameCamera::FACE},
    {TEXT_BODY, UiPregameCamera::BODY},     {TEXT_NAME, UiPregameCamera::CHOOSING},
};
constexpr uint32_t STEP_COUNT = std::size(STEPS);
constexpr uint32_t FIRST_WITH_CHARACTER = static_cast<uint32_t>(CrState::APPEARANCE);

// --- One step: its sign, or a bar with its name while it is the current one ---

constexpr uint32_t LABEL = 1;

FR_MESSAGE(64, CrStepMsg, uint32_t current;);

class StateStep : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in)
    {
        m_step = std::min(in.Number(), STEP_COUNT - 1);
        FrCreate(Frame(), {.id = LABEL,
                           .proc = &CtlTextProc,
                           .style = FR_STYLE_ARRANGED | CTL_TEXT_MIDDLE,
                           .parameter = STEPS[m_step].name});
        CtlTextSetLook(Child(LABEL), {TXT_HEADER_1});
        FrShow(Child(LABEL), false);
    }
    void Show(const CrStepMsg& in)
    {
        m_current = in.current;
        FrShow(Child(LABEL), IsCurrent());
        FrInvalidate(Frame());
        FrUpdateRect(Frame());
    }
    void Build(const FrBuildMsg& in)
    {
        constexpr uint32_t BELOW = 1, ABOVE = 2, DONE = 1, STEP = 2;
        const Rect& room = in.rect;
        const float x = (room.x0 + room.x1 - SIDE) / 2, y = (room.y0 + room.y1 - SIDE) / 2;
        if (IsCurrent() && in.Has(BELOW))
            UiArtAdd(Frame(), ART_STEP_BAR, room, BELOW);
        if (!IsCurrent() && in.Has(BELOW))
            UiArtAdd(Frame(), ART_STEP_SIGNS, {x, y, x + SIDE, y + SIDE}, BELOW, STEP);
        if (m_step < m_current && in.Has(ABOVE))
            UiArtAdd(Frame(), ART_STEP_SIGNS, {x, y, x + SIDE, y + SIDE}, ABOVE, DONE);
    }
    void Arrange(const FrLayoutMsg& in)
    {
        const FrArea size = FrMeasure(Child(LABEL));
        const float x = (in.width - size.width) / 2, y = (in.height - size.height) / 2;
        FrSetPlacement(Child(LABEL), {x, y, x + size.width, y + size.height});
    }
    void Measure(FrMeasureMsg& in) { in.needed = {SIDE + (IsCurrent() ? FrMeasure(Child(LABEL)).width : 0), SIDE}; }

private:
    bool IsCurrent() const { return m_step == m_current; }

    uint32_t m_step = 0, m_current = STEP_COUNT;
};
constexpr FrRow<StateStep> STEP_ROWS[] = {
    FrOn<FrCreateMsg, &StateStep::Create>,   FrOn<CrStepMsg, &StateStep::Show>,
    FrOn<FrBuildMsg, &StateStep::Build>,     FrOn<FrLayoutMsg, &StateStep::Arrange>,
    FrOn<FrMeasureMsg, &StateStep::Measure>,
};
constinit const FrClass CrStateStepProc = {.rows = STEP_ROWS};

// --- All of them ---

class StateStrip : public CtlInstance
{
public:
    void Create()
    {
        for (uint32_t step = 0; step < STEP_COUNT; ++step)
            FrCreate(Frame(), {.id = step, .proc = &CrStateStepProc, .style = FR_STYLE_LAYS_OUT, .parameter = step});
        Update();
    }
    void Build(const FrBuildMsg& in)
    {
        constexpr uint32_t LAYER = 0;
        if (in.Has(LAYER))
            UiArtAddTitle(Frame(), in.rect.x1, LAYER);
    }
    void Arrange(const FrLayoutMsg& in);
    void Update();
    void Choose(const FrNotifyMsg& in)
    {
        const auto* press = in.As<FrPressedNote>();
        if (!press || press->button != OsMouseButton::LEFT || in.child >= STEP_COUNT)
            return;
        UiPlaySound(UI_SOUND_CLICK);
        CrContextSetState(CrState(in.child));
        Update();
    }

private:
    bool m_hasCharacter = false;     // who has been seen stays in view
};

void StateStrip::Arrange(const FrLayoutMsg& in)
{
    constexpr float GAP = 8;
    float width = -GAP;
    for (uint32_t step = 0; step < STEP_COUNT; ++step)
        width += FrMeasure(Child(step)).width + GAP;
    float x = (in.width - width) / 2;
    for (uint32_t step = 0; step < STEP_COUNT; ++step)
    {
        const FrArea size = FrMeasure(Child(step));
        FrSetPlacement(Child(step), {x, 0, x + size.width, size.height});
        x += size.width + GAP;
    }
}

void StateStrip::Update()
{
    const auto state = static_cast<uint32_t>(CrContextGetState());
    if (state >= STEP_COUNT)
        return;
    for (uint32_t step = 0; step < STEP_COUNT; ++step)
        FrSendMessage(Child(step), CrStepMsg{state});
    FrInvalidateRect(Frame());
    m_hasCharacter |= state >= FIRST_WITH_CHARACTER;
    const bool isBack = m_hasCharacter && state < FIRST_WITH_CHARACTER;
    FrSendMessage(CrContextGetPregame(), UiPregameCameraMsg{isBack ? UiPregameCamera::CHOOSING : STEPS[state].camera});
}

constexpr FrRow<StateStrip> ROWS[] = {
    FrOn<FrCreateMsg, &StateStrip::Create>,      FrOn<FrBuildMsg, &StateStrip::Build>,
    FrOn<FrLayoutMsg, &StateStrip::Arrange>,     FrOn<FrNotifyMsg, &StateStrip::Choose>,
    FrHear<CrStateChanged, &StateStrip::Update>, FrHear<CrProfessionChanged, &StateStrip::Update>,
};
}

constinit const FrClass CrStateStripProc = {.rows = ROWS};
