#include "Ui/Game/Target/GmAgentSelection.h"

#include "AgentView/AvApi.h"
#include "Client/Mission/MsCli.h"
#include "Engine/Agent/Agent.h"
#include "Events/AgentEvents.h"
#include "Text/Const/ConstChar.h"
#include "Ui/ArtNames.h"
#include "Ui/Game/Shared/Agent/GmAgentStatus.h"
#include "Ui/Game/Shared/Window/GmFollow.h"
#include "Ui/GameControls/UiControls.h"

#include <algorithm>

namespace
{
enum : uint32_t
{
    STATUS,
    BACK,
    CLEAR
};

// --- The button that lets go ---

constexpr UiLook CLEAR_BACK[] = {
    {CTL_PRESSED, ART_CROSS_BOX, 2}, {CTL_HOVERED, ART_CROSS_BOX, 1}, {0, ART_CROSS_BOX, 0}};
constexpr UiSkin CLEAR_SKIN = {.margins = Rect{}, .back = CLEAR_BACK};
class Clear : public UiSkinOf<CLEAR_SKIN>
{
public:
    FrFlow Measure(FrMeasureMsg& in)
    {
        in.needed = {16, 16};
        return FrFlow::STOP;
    }
};
constexpr FrRow<Clear> CLEAR_ROWS[] = {FrOn<FrMeasureMsg, &Clear::Measure>};
constinit const FrClass CLEAR_PROC = {.rows = CLEAR_ROWS, .base = &CtlBtnProc, .style = CTL_BTN_ART};

// --- The window ---

// On maps where one fights, the frame has the colour of the name; transparent otherwise.
uint32_t FindTint(AgentId agent)
{
    constexpr uint32_t ALPHA = 0xC0000000, DARK = 0x3F3F3F;     // so that the name can be read on it
    if (MsCliGetInstanceKind() == InstanceKind::TOWN || AvAgentGetKind(agent) != AV_KIND_CHARACTER ||
        (MsCliGetMapFlags() & MISSION_MIRRORS_AGENTS && AvCharGetAllegiance(agent) != Allegiance::ENEMY) ||
        ConstCharIsNonCode(AgGetAgentTag(agent)))
        return 0;
    return ALPHA | (AvCharGetNameColor(agent, false) >> 2 & DARK);
}

class Selection : public CtlInstance
{
public:
    void Create()
    {
        FrIgnoreMouse(Frame());
        constexpr uint32_t STYLE = FR_STYLE_LAYS_OUT | GM_AGENT_STATUS_HEALTH | GM_AGENT_STATUS_ACTIONS;
        FrCreate(Frame(), {.id = STATUS, .proc = &GmAgentStatusProc, .style = STYLE});
        FrIgnoreMouse(FrCreate(Frame(), {.id = BACK, .proc = &UiCtlTipProc, .style = FR_STYLE_FILL}));
        FrSetDrawOrder(Child(BACK), -1);
        FrCreate(Frame(), {.id = CLEAR, .proc = &CLEAR_PROC, .style = FR_STYLE_LAYS_OUT});
        FrSetDrawOrder(Child(CLEAR), 1);
        Update();
    }
    void Update()
    {
        constexpr float DIM = 0.6f, SECONDS = 0.25f;
        const AgentId active = AvSelectGetActive();
        const FrameId status = Child(STATUS);
        const bool isShown = active != AgentId{} && AvSelectGetTarget() != AgentId{};
        const bool wasShown = FrIsShown(status);
        FrSendMessage(status, GmAgentMsg{active});
        if (isShown)
        {
            FrFade(status, FR_FADE_JUMP, wasShown ? DIM : 1, 1, wasShown ? SECONDS : 0);
            Tint();
        }
        for (const uint32_t child : {STATUS, BACK, CLEAR})
            FrShow(Child(child), isShown);
    }
    void Follow(const TargetChanged& in)
    {
        if (in.activeChanged || in.targetChanged)     // else only the enemy that is chosen by itself
            Update();
    }
    void Tint() { FrSendMessage(Child(BACK), UiCtlBackColorMsg{FindTint(AvSelectGetActive())}); }
    template <typename Event>
    void HearAbout(const Event& in)
    {
        if (in.agent == AvSelectGetActive())
            Tint();
    }
    void LetGo() { AvSelectSetTarget({}); }

    FrFlow GetMargins(FrMarginsMsg& in) { return in.Answer({0, 1, 0, 2}); }
    void Measure(FrMeasureMsg& in)
    {
        constexpr float FLAT = 0.2f;
        in.needed = {in.width, std::min(in.width * FLAT, in.height)};
    }
    void Place(const FrLayoutMsg& in)
    {
        FrRoom all = in;
        Margins room(all);
        room.Inset(MARGINS_LEFT | MARGINS_RIGHT, 7);
        room.Inset(MARGINS_TOP | MARGINS_BOTTOM, 9);
        room.Place(Child(CLEAR), MARGINS_RIGHT | MARGINS_CENTRE | MARGINS_CUT_WIDTH);
        room.Place(Child(STATUS), MARGINS_FILL);
    }
};
constexpr FrRow<Selection> ROWS[] = {
    FrOn<FrCreateMsg, &Selection::Create>,
    FrOn<FrMarginsMsg, &Selection::GetMargins>,
    FrOn<FrMeasureMsg, &Selection::Measure>,
    FrOn<FrLayoutMsg, &Selection::Place>,
    FrFrom<CLEAR, CtlClicked, &Selection::LetGo>,
    FrHear<TargetChanged, &Selection::Follow>,
    FrHear<AgentStateChanged, &Selection::HearAbout<AgentStateChanged>>,     // fell, or rose
    FrHear<AgentSideChanged, &Selection::HearAbout<AgentSideChanged>>,
};
}

constinit const FrClass GmAgentSelectionProc = {.rows = ROWS};
