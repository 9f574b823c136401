#include "Ui/Game/Dev/GmAnim.h"

#include "Events/AgentEvents.h"
#include "Text/TextNames.h"
#include "Ui/GameControls/UiControls.h"

#include <algorithm>

namespace
{
// Parts of the width, in a row and above it.
struct Column
{
    const char16_t* name;
    float from, width;
};
constexpr Column COLUMNS[] = {
    {u"Agent", 0, 0.085f}, {u"Name", 0.1f, 0.335f}, {u"Sequence", 0.45f, 0.16f}, {u"Animation", 0.625f, 0.375f}};
constexpr uint32_t COLUMN_COUNT = std::size(COLUMNS), NAME = 1;

// --- What one agent does ---

FR_MESSAGE(64, AnimationMsg, const AnimationNoted* noted;);

class Row : public CtlInstance
{
public:
    void Create()
    {
        FrIgnoreMouse(Frame());
        for (uint32_t column = 0; column < COLUMN_COUNT; ++column)
            FrIgnoreMouse(FrCreate(
                Frame(),
                {.id = column, .proc = column == NAME ? &CtlTextMlProc : &CtlTextProc, .style = FR_STYLE_ARRANGED}));
    }
    void Set(const AnimationMsg& in)
    {
        const auto textOf = [](const char16_t* coded) { return coded ? CodedText(coded) : CodedText(TEXT_EMPTY); };
        CtlTextSetText(Child(0), {TEXT_NUMBER, Num1(IdNumber(in.noted->agent))});
        CtlTextMlSetText(Child(NAME), textOf(in.noted->name));
        CtlTextSetText(Child(2), textOf(in.noted->sequence));
        CtlTextSetText(Child(3), textOf(in.noted->animation));
    }
    // It never gets lower, so that the list stays calm.
    void Measure(FrMeasureMsg& in)
    {
        for (uint32_t column = 0; column < COLUMN_COUNT; ++column)
            m_height = std::max(m_height, FrMeasure(Child(column), {in.width * COLUMNS[column].width, 0}).height);
        in.needed = {in.width, m_height};
    }
    void Place(const FrLayoutMsg& in)
    {
        for (uint32_t column = 0; column < COLUMN_COUNT; ++column)
        {
            const float x = in.width * COLUMNS[column].from;
            FrSetPlacement(Child(column), {x, 0, x + in.width * COLUMNS[column].width, in.height});
        }
    }

private:
    float m_height = 0;
};
constexpr FrRow<Row> ROW_ROWS[] = {
    FrOn<FrCreateMsg, &Row::Create>,
    FrOn<AnimationMsg, &Row::Set>,
    FrOn<FrMeasureMsg, &Row::Measure>,
    FrOn<FrLayoutMsg, &Row::Place>,
};
constinit const FrClass ROW_PROC = {.rows = ROW_ROWS};

// --- The window ---

enum : uint32_t
{
    LINE = COLUMN_COUNT,     // behind the names of the columns
    LIST
};

class Monitor : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in)
    {
        constexpr uint32_t COLOR = 0xFF80FFFF;
        for (uint32_t column = 0; column < COLUMN_COUNT; ++column)
        {
            FrCreate(Frame(), {.id = column, .proc = &CtlTextProc, .style = FR_STYLE_ARRANGED});
            CtlTextSetTextMarked(Child(column), COLUMNS[column].name);
            CtlTextSetLook(Child(column), {.color = COLOR});
        }
        FrCreate(Frame(), {.id = LINE, .proc = &UiCtlSeparatorProc, .style = FR_STYLE_ARRANGED});
        FrCreate(Frame(), {.id = LIST,
                           .proc = &UiCtlViewProc,
                           .style = CTL_VIEW_BAR_RIGHT | FR_STYLE_ARRANGED,
                           .parameter = CtlViewContent{&CtlFrameListProc}});
        UiCtlDlgDress(Frame(), {TEXT_STRING, Lit1(u"Animation Monitor")});
        if (const auto& first = in.Get<AnimationNoted>(); first.agent != AgentId{})
            Note(first);
    }
    void Place(const FrLayoutMsg& in)
    {
        const float head = FrGetFontHeight(Frame());
        for (uint32_t column = 0; column < COLUMN_COUNT; ++column)
        {
            const float x = in.width * COLUMNS[column].from;
            FrSetPlacement(Child(column), {x, in.height - head, x + in.width * COLUMNS[column].width, in.height});
        }
        FrRoom all = in;
        Margins room(all);
        room.Inset(MARGINS_TOP, head);
        room.Place(Child(LINE), MARGINS_TOP | MARGINS_FILL_WIDTH | MARGINS_CUT_HEIGHT);
        room.Place(Child(LIST), MARGINS_FILL);
    }

    void Note(const AnimationNoted& in)
    {
        const uint32_t id = IdNumber(in.agent);
        if (CtlFrameListGetItem(Child(LIST), id) == FrameId{})
            CtlFrameListAddItem(Child(LIST), {.id = id, .proc = &ROW_PROC});
        FrSendMessage(CtlFrameListGetItem(Child(LIST), id), AnimationMsg{&in});
        FrShow(Frame(), true);
    }
    void Drop(const CharacterEnded& in)
    {
        FrDestroy(CtlFrameListGetItem(Child(LIST), IdNumber(in.agent)));
        if (FrSendMessage(Child(LIST), CtlFrameListIsEmptyMsg{}).isEmpty)
            FrShow(Frame(), false);
    }
    void Hide(FrCloseMsg& in)
    {
        FrShow(Frame(), false);
        in.veto = true;
    }
};
constexpr FrRow<Monitor> ROWS[] = {
    FrOn<FrCreateMsg, &Monitor::Create>,    FrOn<FrLayoutMsg, &Monitor::Place>,     FrOn<FrCloseMsg, &Monitor::Hide>,
    FrHear<AnimationNoted, &Monitor::Note>, FrHear<CharacterEnded, &Monitor::Drop>,
};
}

constinit const FrClass GmAnimProc = {.rows = ROWS, .style = FR_STYLE_WINDOW};
