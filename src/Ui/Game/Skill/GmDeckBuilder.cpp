#include "Ui/Game/Skill/GmDeckBuilder.h"

#include "Client/Character/ChCli.h"
#include "Client/Mission/MsCli.h"
#include "Events/PrefEvents.h"
#include "Events/WindowEvents.h"
#include "Platform/Pref/PrApi.h"
#include "Text/Const/ConstTxtStyle.h"
#include "Text/TextNames.h"
#include "Ui/Game/Shared/Agent/TplMenu.h"
#include "Ui/Game/Shared/Doll/GmPosseRoster.h"
#include "Ui/Game/Shared/Skill/GmSkHelpers.h"
#include "Ui/Game/Shared/Window/GmDrag.h"
#include "Ui/Game/Skill/AttribList.h"
#include "Ui/Game/Skill/GmDeckSkills.h"
#include "Ui/GameControls/UiControls.h"

#include <utility>

namespace
{
// --- The attributes, below a line that opens and closes them ---

class DeckAttributes : public GmFollower
{
public:
    void Create()
    {
        FrCreate(Frame(), {.id = LIST, .proc = &AttribListProc, .style = ATTRIB_LIST_NO_BORDER | FR_STYLE_ARRANGED});
        FrCreate(Frame(), {.id = HEADER, .proc = &UiCtlGroupHeaderProc, .style = FR_STYLE_ARRANGED});
        Open();
        ShowPoints();
    }
    void Refresh() override
    {
        FrSendMessage(Child(LIST), GmAgentMsg{Agent()});
        ShowPoints();
    }
    void Arrange(FrRoom& in)
    {
        Margins room(in);
        room.Place(Child(HEADER), MARGINS_TOP | MARGINS_FILL_WIDTH | MARGINS_CUT_HEIGHT);
        if (FrIsShown(Child(LIST)))
            room.Place(Child(LIST), MARGINS_FILL);
    }

    void ShowPoints()
    {
        const auto points = [](int32_t count) { return static_cast<uint32_t>(std::max(count, 0)); };
        const CodedText text = Agent() == AgentId{}
                                   ? CodedText(TEXT_UNNAMED)
                                   : CodedText{TEXT_ATTRIBUTE_POINTS, Num1(points(CharCliAttribGetFreePoints(Agent()))),
                                               Num2(points(CharCliAttribGetTotalPoints(Agent())))};
        FrSendMessage(Child(HEADER), UiCtlGroupHeaderNameMsg{text});
    }
    void SetOpen(const UiCtlGroupOpened& in) { PrSetFlag(PR_FLAG_DECK_ATTRIBUTES_OPEN, in.isOpen); }
    void ChangeFlag(const FlagChanged& in)
    {
        if (in.row == PR_FLAG_DECK_ATTRIBUTES_OPEN)
            Open();
    }

private:
    enum : uint32_t
    {
        LIST,
        HEADER
    };
    void Open()
    {
        const bool isOpen = PrGetFlag(PR_FLAG_DECK_ATTRIBUTES_OPEN);
        FrSendMessage(Child(HEADER), UiCtlGroupHeaderOpenMsg{isOpen});
        FrShow(Child(LIST), isOpen);
        FrUpdateRect(Frame());
        FrInvalidateRect(Frame());
    }
};

constexpr FrRow<DeckAttributes> ATTRIBUTE_ROWS[] = {
    FrOn<FrCreateMsg, &DeckAttributes::Create>,
    FrOn<FrLayoutMsg, &DeckAttributes::Arrange>,
    FrOn<FrMeasureMsg, &DeckAttributes::Arrange>,
    FrFrom<1, UiCtlGroupOpened, &DeckAttributes::SetOpen>,
    GmAbout<FreePointsChanged, &DeckAttributes::ShowPoints>,
    GmAbout<TotalPointsChanged, &DeckAttributes::ShowPoints>,
    FrHear<FlagChanged, &DeckAttributes::ChangeFlag>,
};
constinit const FrClass ATTRIBUTES_PROC = {.rows = ATTRIBUTE_ROWS};

// --- The window ---

enum : uint32_t
{
    ATTRIBUTES,
    PROFESSION,
    DIVIDER,
    LABEL,
    ROSTER,
    SKILLS,
    TEMPLATES
};
constexpr FrChild CHILDREN[] = {
    {ATTRIBUTES, nullptr, &ATTRIBUTES_PROC, FR_STYLE_ARRANGED},
    {PROFESSION, nullptr, &UiCtlDropListProc, FR_STYLE_ARRANGED},
    {DIVIDER, nullptr, &UiCtlSeparatorProc, FR_STYLE_ARRANGED},
    {LABEL, nullptr, &UiCtlLabelSkinProc, CTL_TEXT_SINGLE_LINE | CTL_TEXT_MIDDLE | FR_STYLE_ARRANGED,
     TEXT_PROFESSION_CHOICE},
    {ROSTER, nullptr, &GmPosseRosterProc, FR_STYLE_ARRANGED},
    {SKILLS, nullptr, &GmDeckSkillsProc},
    {TEMPLATES, nullptr, &TplMenuProc, FR_STYLE_ARRANGED},
};

class DeckBuilder : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in);
    void End()
    {
        m_agent = {};
        GamePost(DeckBuilderShows{});
    }
    void Arrange(const FrLayoutMsg& in);

    // --- Whom it shows ---
    void Tell(DeckBuilderAsked& in) const { in.agent = m_agent; }
    void Turn(const GmRosterChosen& in) { SetAgent(in.agent); }
    void TurnTo(const GmAgentMsg& in) { FrSendMessage(Child(ROSTER), GmRosterChooseMsg{in.agent}), SetAgent(in.agent); }

    // --- The second profession ---
    void FillProfessions();
    template <typename Event>
    void Change(const Event& in)
    {
        if (in.agent == m_agent)
            FillProfessions();
    }
    // Keys pass others on their way through the list, each of which would take skills off the bar.
    void ChooseProfession()
    {
        m_waitsForList = CtlDropListIsOpen(Child(PROFESSION));
        if (!m_waitsForList)
            SetProfession();
    }
    void CloseList()
    {
        if (std::exchange(m_waitsForList, false))
            SetProfession();
    }

    // Skills that are dragged out of a skill bar onto the window are taken off it.
    void DragOver(FrDragOverMsg& in) const
    {
        const auto* dragged = in.As<GmDragSkill>();
        if (dragged && dragged->slot != GmDragSkill::NO_SLOT && MsCliGetInstanceKind() == InstanceKind::TOWN)
            in.answer = GM_DRAG_TAKEN;
    }

private:
    void SetAgent(AgentId agent);
    void SetProfession()
    {
        CharCliAgentSetProfession(m_agent, ProfessionId{CtlDropListGetChosenValue(Child(PROFESSION))});
    }

    AgentId m_agent{};
    bool m_waitsForList = false;     // with the chosen profession, until it closes
};

void DeckBuilder::Create(const FrCreateMsg& in)
{
    FrSetMouseMask(Frame(), FR_MOUSE_DROP);
    FrCreateChildren(Frame(), CHILDREN);
    const AgentId wanted{in.Number()};
    if (wanted != AgentId{})
        FrSendMessage(Child(ROSTER), GmRosterChooseMsg{wanted});
    if (MsCliHasFixedSkills())
        for (const uint32_t child : {ATTRIBUTES, PROFESSION, DIVIDER, LABEL, ROSTER, TEMPLATES})
            FrShow(Child(child), false);
    else
        PrSetFlag(PR_FLAG_LEVEL_UP_NOTICE, false);
    const AgentId chosen = FrSendMessage(Child(ROSTER), GmRosterGetMsg{}).agent;
    SetAgent(chosen != AgentId{} ? chosen : wanted != AgentId{} ? wanted : CharCliPlayerGetAgent());
}

void DeckBuilder::SetAgent(AgentId agent)
{
    if (std::exchange(m_agent, agent) == agent)
        return;
    for (const uint32_t child : {ATTRIBUTES, SKILLS, TEMPLATES})
        FrSendMessage(Child(child), GmAgentMsg{agent});
    FillProfessions();
    const TextId title = MsCliHasFixedSkills() ? TextId(TEXT_SKILLS_3) : TextId(TEXT_SKILLS_AND_ATTRIBUTES_2);
    if (agent != AgentId{} && FrIsShown(Child(ROSTER)))
        FrSetLabel(Frame(), {TEXT_NOTICE_LINE, Str1(title), Str2(CharCliAgentGetName(agent))});
    else
        FrSetLabel(Frame(), title);
    GamePost(DeckBuilderShows{agent});
}

// Each entry is the first profession with one of those that can be the second.
void DeckBuilder::FillProfessions()
{
    const FrameId list = Child(PROFESSION);
    m_waitsForList = false;
    FrSendMessage(list, CtlDropListClearMsg{});
    const bool isHero = CharCliHeroFindByAgent(m_agent) != nullptr;
    const ProfessionId primary = CharCliAgentGetPrimary(m_agent), secondary = CharCliAgentGetSecondary(m_agent);
    const uint32_t available = isHero ? ~0u : CharCliAgentGetSecondaryBits(m_agent);
    const TextId first = GmSkGetProfessionName(primary != PROFESSION_NONE ? primary : PROFESSION_UNKNOWN);
    if (m_agent != AgentId{} && (primary != secondary || primary == PROFESSION_NONE))
        for (uint32_t number = 0; number < PROFESSION_COUNT; ++number)
        {
            const ProfessionId profession{number};
            const bool isFree = number && profession != primary && available >> number & 1;
            if (profession != secondary && !isFree)
                continue;
            const CodedText both{TEXT_PROFESSIONS, Str1(first), Str2(GmSkGetProfessionName(profession))};
            CtlDropListAddItem(list, GmSkSpeakOf(m_agent, number ? both : CodedText(first)), number);
        }
    CtlDropListChooseValue(list, IdNumber(secondary));
    FrEnable(list, MsCliGetInstanceKind() == InstanceKind::TOWN && CtlDropListGetCount(list) > 1);
}

void DeckBuilder::Arrange(const FrLayoutMsg& in)
{
    constexpr float GAP = 3;
    constexpr uint32_t ACROSS = MARGINS_TOP | MARGINS_FILL_WIDTH | MARGINS_CUT_HEIGHT;
    FrRoom all = in;
    Margins room(all);
    if (!MsCliHasFixedSkills())
    {
        room.Place(Child(ROSTER), ACROSS);
        room.Inset(MARGINS_TOP, GAP);
        room.Place(Child(DIVIDER), ACROSS);
        room.Inset(MARGINS_TOP, GAP);

        const FrArea label = FrMeasure(Child(LABEL)), list = FrMeasure(Child(PROFESSION)),
                     menu = FrMeasure(Child(TEMPLATES));
        const float height = std::max({label.height, list.height, menu.height}), top = room.Free().y1;
        const auto place = [&](uint32_t child, float left, float right, float itsHeight)
        {
            const float y = top - (height + itsHeight) / 2;
            FrSetPlacement(Child(child), {left, y, right, y + itsHeight});
        };
        const float text = menu.width + 11, choice = text + label.width + 5;
        place(TEMPLATES, 1, 1 + menu.width, menu.height);
        place(LABEL, text, text + label.width, label.height);
        place(PROFESSION, choice, std::max(in.width - GAP, choice + 1), list.height);
        room.Inset(MARGINS_TOP, height + GAP);
        // Half of the room at most: they scroll, and the skills keep the rest.
        const float half = std::max((room.Free().y1 - room.Free().y0) / 2, 1.0f);
        room.Place(Child(ATTRIBUTES), ACROSS, {.flags = MARGINS_MOST_HEIGHT, .height = half});
        room.Inset(MARGINS_TOP, 2 * GAP);
    }
    room.Place(Child(SKILLS), MARGINS_FILL);
}

constexpr FrRow<DeckBuilder> ROWS[] = {
    FrOn<FrCreateMsg, &DeckBuilder::Create>,
    FrOn<FrDestroyMsg, &DeckBuilder::End>,
    FrOn<FrLayoutMsg, &DeckBuilder::Arrange>,
    FrOn<FrDragOverMsg, &DeckBuilder::DragOver>,
    FrFrom<PROFESSION, CtlChanged, &DeckBuilder::ChooseProfession>,
    FrFrom<PROFESSION, CtlDropListClosed, &DeckBuilder::CloseList>,
    FrFrom<ROSTER, GmRosterChosen, &DeckBuilder::Turn>,
    FrOn<GmAgentMsg, &DeckBuilder::TurnTo>,
    // broadcasts
    FrHear<SecondaryBitsChanged, &DeckBuilder::Change<SecondaryBitsChanged>>,
    FrHear<ProfessionsChanged, &DeckBuilder::Change<ProfessionsChanged>>,
    FrHear<DeckBuilderAsked, &DeckBuilder::Tell>,
};
}

constinit const FrClass GmDeckBuilderProc = {.rows = ROWS};
