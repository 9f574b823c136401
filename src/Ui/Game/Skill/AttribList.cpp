#include "Ui/Game/Skill/AttribList.h"

#include "Client/Character/ChCli.h"
#include "Client/Mission/MsCli.h"
#include "Text/Const/ConstAttrib.h"
#include "Text/TextNames.h"
#include "Ui/ArtNames.h"
#include "Ui/BareControls/CtlColor.h"
#include "Ui/BareControls/CtlText.h"
#include "Ui/Game/Shared/Window/GmHud.h"
#include "Ui/Game/Skill/GmTipCharAttrib.h"
#include "Ui/GameControls/UiControls.h"

namespace
{
// --- The buttons: pictures that turn towards what they do ---

constexpr UiLook LOWER_LOOKS[] = {{CTL_DISABLED, ART_POINT_BUTTONS, 3},
                                  {CTL_PRESSED, ART_POINT_BUTTONS, 2},
                                  {CTL_HOVERED, ART_POINT_BUTTONS, 1},
                                  {CTL_FOCUSED, ART_POINT_BUTTONS, 1},
                                  {0, ART_POINT_BUTTONS, 0}},
                 RAISE_LOOKS[] = {{CTL_DISABLED, ART_POINT_BUTTONS, 7},
                                  {CTL_PRESSED, ART_POINT_BUTTONS, 6},
                                  {CTL_HOVERED, ART_POINT_BUTTONS, 5},
                                  {CTL_FOCUSED, ART_POINT_BUTTONS, 5},
                                  {0, ART_POINT_BUTTONS, 4}};
constexpr UiTextLook TEXT_LOOKS[] = {{CTL_DISABLED, CTL_COLOR_DISABLED},
                                     {CTL_HOVERED, CTL_COLOR_HOVER},
                                     {CTL_FOCUSED, CTL_COLOR_HOVER},
                                     {0, CTL_COLOR_TEXT}};
constexpr uint32_t MIDDLE = FR_TEXT_CENTRE | FR_TEXT_MIDDLE;
constexpr Rect BELOW_SIGN = {0, 2, 0, 13};
constexpr UiSkin LOWER_SKIN = {.margins = BELOW_SIGN, .back = LOWER_LOOKS, .text = TEXT_LOOKS, .textFlags = MIDDLE},
                 RAISE_SKIN = {.margins = BELOW_SIGN, .back = RAISE_LOOKS, .text = TEXT_LOOKS, .textFlags = MIDDLE};
constinit const FrClass LOWER_BUTTON = {.rows = UiSkinRows<LOWER_SKIN>, .base = &CtlBtnProc, .style = CTL_BTN_ART},
                        RAISE_BUTTON = {.rows = UiSkinRows<RAISE_SKIN>, .base = &CtlBtnProc, .style = CTL_BTN_ART};

// --- A row ---

enum : uint32_t
{
    LOWER,
    RAISE,
    RANK,
    NAME
};
constexpr FrChild CHILDREN[] = {
    {LOWER, u"BtnDec", &LOWER_BUTTON},
    {RAISE, u"BtnInc", &RAISE_BUTTON},
    {RANK, u"Level", &CtlTextProc, CTL_TEXT_CENTRE | CTL_TEXT_MIDDLE | CTL_TEXT_SINGLE_LINE},
    {NAME, u"Name", &CtlTextProc, CTL_TEXT_MIDDLE | CTL_TEXT_SINGLE_LINE},
};

struct RowParam
{
    AgentId agent{};
    AttributeId attribute{};
};

class AttribRow : public GmLate
{
public:
    void Create(const FrCreateMsg& in);
    void Refresh() override;
    void HearAttribute(const AttributeChanged& in)
    {
        if (in.agent == m_param.agent && in.entry && in.entry->attribute == m_param.attribute)
            Later();
    }
    void HearPoints(const FreePointsChanged& in)
    {
        if (in.agent == m_param.agent)
            Later();
    }
    void Lower() { CharCliAttribDecrease(m_param.agent, m_param.attribute); }
    void Raise() { CharCliAttribIncrease(m_param.agent, m_param.attribute); }

private:
    RowParam m_param;
};

void AttribRow::Create(const FrCreateMsg& in)
{
    constexpr std::pair<uint32_t, uint32_t> TIPS[] = {
        {NAME, 0}, {RANK, GM_TIP_ATTRIB_RANK}, {LOWER, GM_TIP_ATTRIB_LOWER}, {RAISE, GM_TIP_ATTRIB_RAISE}};
    m_param = in.Get<RowParam>();
    if (!ED_CHECK(m_param.attribute < ATTRIB_NONE))
        return;
    FrCreateChildren(Frame(), CHILDREN, u"Attributes-ListItem");
    CtlTextSetText(Child(NAME), ConstAttribGetName(m_param.attribute));
    FrSendMessage(Child(NAME), CtlTextColorMsg{CTL_COLOR_LABEL});
    for (const auto& [child, style] : TIPS)
    {
        FrSetMouseMask(Child(child), FR_MOUSE_HOVER);
        FrTipSet(Child(child), &GmTipCharAttribProc, GmTipCharAttribParam{m_param.agent, m_param.attribute}, style);
        FrTipSetPlacement(Child(child), FR_TIP_TOP | FR_TIP_LEFT, FR_TIP_BOTTOM | FR_TIP_LEFT);
    }
    Refresh();
}

void AttribRow::Refresh()
{
    constexpr uint32_t WORSE = 0xFFE65046, BETTER = 0xFF4BB3F6;
    const AttribEntry& entry = *CharCliAttribGet(m_param.agent, m_param.attribute);
    const bool isTown = MsCliGetInstanceKind() == InstanceKind::TOWN;

    FrShow(Child(LOWER), entry.rank > 0);
    FrEnable(Child(LOWER), isTown || MsCliHasNoWayBack());
    CtlBtnSetText(Child(LOWER), {TEXT_NUMBER, Num1(entry.refund)});

    FrShow(Child(RAISE), entry.cost >= 0);
    FrEnable(Child(RAISE), entry.cost <= CharCliAttribGetFreePoints(m_param.agent) &&
                               (isTown || !(MsCliGetMapFlags() & MISSION_HAS_MATCHES)));
    CtlBtnSetText(Child(RAISE), {TEXT_NUMBER, Num1(std::max(entry.cost, 0))});

    CtlTextSetText(Child(RANK), {TEXT_NUMBER, Num1(std::max(entry.effectiveRank, 0))});
    FrSendMessage(Child(RANK), CtlTextColorMsg{entry.effectiveRank < entry.rank   ? WORSE
                                               : entry.effectiveRank > entry.rank ? BETTER
                                                                                  : CTL_COLOR_TEXT});
}

constexpr FrRow<AttribRow> ROW_ROWS[] = {
    FrOn<FrCreateMsg, &AttribRow::Create>,
    FrFrom<LOWER, CtlClicked, &AttribRow::Lower>,
    FrFrom<RAISE, CtlClicked, &AttribRow::Raise>,
    FrHear<AttributeChanged, &AttribRow::HearAttribute>,
    FrHear<FreePointsChanged, &AttribRow::HearPoints>,
};
constinit const FrClass ATTRIB_ROW = {.rows = ROW_ROWS};

// --- The list: the attributes of the first profession, those of the second one, and others ---

uint32_t GetPlace(AgentId agent, AttributeId attribute)
{
    const ProfessionId profession = ConstAttribGetProfession(attribute);
    const uint32_t group = profession == CharCliAgentGetPrimary(agent)     ? 0
                           : profession == CharCliAgentGetSecondary(agent) ? 1
                                                                           : 2;
    return group * ATTRIB_COUNT + IdNumber(attribute);
}
bool IsBehind(FrameId a, FrameId b)
{
    return FrGetUserValue(a) > FrGetUserValue(b);
}

class AttribList : public GmFollower
{
public:
    void Create()
    {
        const FrameId view = FrCreate(Frame(), {.proc = &UiCtlViewProc,
                                                .style = FR_STYLE_FILL | FR_STYLE_MEASURES | CTL_VIEW_BAR_RIGHT,
                                                .parameter = CtlViewContent{&CtlFrameListProc}});
        if (!FrTestStyle(Frame(), ATTRIB_LIST_NO_BORDER))
            FrHandlerPush(view, &UiCtlFrameArtProc, UI_CTL_FRAME_ART_PLAIN);
        FrSendMessage(List(), CtlFrameListOrderMsg{IsBehind});
    }
    void Refresh() override
    {
        FrSendMessage(List(), CtlFrameListClearMsg{});
        for (const AttribEntry& entry : CharCliAttribEnum(Agent()))
            Add(entry.attribute);
    }
    void Remove(const AttributeGone& in)
    {
        if (CtlFrameListGetItem(List(), IdNumber(in.attribute)) != FrameId{})
            FrSendMessage(List(), CtlFrameListRemoveMsg{IdNumber(in.attribute)});
    }
    void HearAttribute(const AttributeChanged& in)
    {
        if (in.entry && CtlFrameListGetItem(List(), IdNumber(in.entry->attribute)) == FrameId{})
            Add(in.entry->attribute);
    }
    void Measure(FrMeasureMsg& in) { GmMeasureFirstChild(Frame(), in); }

private:
    FrameId List() const { return CtlViewGetContent(Child(0)); }
    void Add(AttributeId attribute) const
    {
        const FrameId row = CtlFrameListAddItem(
            List(), {.id = IdNumber(attribute), .proc = &ATTRIB_ROW, .parameter = RowParam{Agent(), attribute}});
        FrSetUserValue(row, GetPlace(Agent(), attribute));
        FrSendMessage(List(), CtlFrameListSortItemMsg{IdNumber(attribute)});
    }
};

constexpr FrRow<AttribList> ROWS[] = {
    FrOn<FrCreateMsg, &AttribList::Create>,          FrOn<FrMeasureMsg, &AttribList::Measure>,
    GmAbout<AttributeGone, &AttribList::Remove>,     GmAbout<AttributeChanged, &AttribList::HearAttribute>,
    GmAbout<ProfessionsChanged, &AttribList::Later>,
};
}

constinit const FrClass AttribListProc = {.rows = ROWS};
