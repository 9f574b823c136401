#include "Ui/Game/Character/Attributes.h"

#include "AgentView/AvApi.h"
#include "Client/Character/ChCli.h"
#include "Client/Mission/MsCli.h"
#include "Events/AgentEvents.h"
#include "Text/Const/ConstChar.h"
#include "Text/TextNames.h"
#include "Ui/BareControls/CtlText.h"
#include "Ui/Game/Character/GmCharStat.h"
#include "Ui/Game/Shared/Doll/GmAgentDoll.h"
#include "Ui/Game/Shared/Window/GmLate.h"
#include "Ui/GameControls/UiCtlList.h"
#include "Ui/GameControls/UiCtlProgress.h"
#include "Ui/GameControls/UiTip.h"

namespace
{
// --- Experience and points ---

enum : uint32_t
{
    BAR,
    LEVEL,
    POINTS
};
constexpr uint32_t FREE_SKILL_POINTS = 13;

CodedText GetExperienceTip(const uint32_t&)
{
    constexpr uint32_t HIGHEST_LEVEL = 20;
    const uint32_t experience = CharCliGetPointCounter(COUNTER_EXPERIENCE);
    const uint32_t left = CharCliGetLevelBounds(experience).high - experience;
    return CharCliGetPointCounter(COUNTER_LEVEL) < HIGHEST_LEVEL
               ? CodedText{TEXT_EXPERIENCE_TO_LEVEL, Num1(left)}
               : CodedText{TEXT_EXPERIENCE_TO_SKILL_POINT, Num1(left)};
}

class AttribStats : public GmLate
{
public:
    void Create()
    {
        constexpr uint32_t KIND = 4;
        const FrameId bar =
            FrCreate(Frame(), {.id = BAR, .proc = &UiCtlProgressStatusProc, .style = FR_STYLE_ARRANGED});
        FrSendMessage(bar, UiCtlProgressKindMsg{KIND});
        UiTipSetLive<&GetExperienceTip, PointCounterChanged>(bar, uint32_t{0});
        FrCreate(Frame(),
                 {.id = LEVEL, .proc = &GmCharStatProc, .style = FR_STYLE_ARRANGED, .parameter = COUNTER_LEVEL});
        FrCreate(Frame(),
                 {.id = POINTS, .proc = &GmCharStatProc, .style = FR_STYLE_ARRANGED, .parameter = FREE_SKILL_POINTS});
        Refresh();
    }
    void Refresh() override
    {
        const uint32_t experience = CharCliGetPointCounter(COUNTER_EXPERIENCE);
        const CharLevelBounds bounds = CharCliGetLevelBounds(experience);
        CtlProgressSet(Child(BAR), experience - bounds.low, bounds.high - bounds.low);
        FrSendMessage(Child(BAR), CtlProgressLabelMsg{{TEXT_EXPERIENCE, Num1(experience)}});
    }
    void Arrange(FrRoom& in)
    {
        constexpr float GAP = 4;
        Margins room(in);
        room.Place(Child(BAR), MARGINS_BOTTOM | MARGINS_FILL_WIDTH | MARGINS_CUT_HEIGHT);
        room.Inset(MARGINS_BOTTOM, GAP);
        room.Place(Child(LEVEL), MARGINS_BOTTOM | MARGINS_LEFT | MARGINS_CUT_WIDTH);
        room.Place(Child(POINTS), MARGINS_BOTTOM | MARGINS_RIGHT | MARGINS_CUT_WIDTH);
    }
};

constexpr FrRow<AttribStats> STATS_ROWS[] = {
    FrOn<FrCreateMsg, &AttribStats::Create>,
    FrOn<FrLayoutMsg, &AttribStats::Arrange>,
    FrOn<FrMeasureMsg, &AttribStats::Arrange>,
    FrHear<PointCounterChanged, &AttribStats::Later>,
};

// --- The window ---

enum : uint32_t
{
    STATS,
    PORTRAIT,
    PAGES,
    NAME,
    PROFESSIONS
};
int32_t s_page = 0;     // that was shown last

CodedText GetProfessions(AgentId agent)
{
    const auto [first, second] = AvCharGetProfessions(agent);
    const auto name = [](ProfessionId profession)
    {
        return profession > PROFESSION_NONE && profession < PROFESSION_UNKNOWN
                   ? CodedText(ConstCharGetProfessionName(profession))
                   : CodedText(TEXT_EMPTY);
    };
    return second != PROFESSION_NONE ? CodedText{TEXT_BOTH_PROFESSIONS, Str1(name(first)), Str2(name(second))}
                                     : name(first);
}

class Attributes : public CtlInstance
{
public:
    void Create();
    void HearProfessions(const AgentProfessions& in)
    {
        if (in.agent == CharCliPlayerGetAgent())
            CtlTextSetText(Child(PROFESSIONS), GetProfessions(in.agent));
    }
    void RememberPage(const CtlChanged& in) { s_page = in.value; }
    void Arrange(FrRoom& in);
};

void Attributes::Create()
{
    const AgentId own = CharCliPlayerGetAgent();
    FrCreate(Frame(), {.id = STATS, .proc = &AttribStatsProc, .style = FR_STYLE_LAYS_OUT});
    const FrameId portrait = FrCreate(
        Frame(), {.id = PORTRAIT, .proc = &GmAgentDollProc, .style = GM_AGENT_DOLL_BORDER | FR_STYLE_LAYS_OUT});
    FrSendMessage(portrait, GmAgentMsg{own});
    FrSendMessage(portrait, GmAgentDollFocusMsg{GmDollPreset::HEAD, true});
    FrSendMessage(portrait, GmAgentDollMouseMsg{{.turns = false}});

    const auto addText = [&](uint32_t id, CodedText text, TxtStyle style, uint32_t flags = 0)
    {
        const FrameId frame = FrCreate(Frame(), {.id = id,
                                                 .proc = &CtlTextProc,
                                                 .style = flags | FR_STYLE_LAYS_OUT,
                                                 .parameter = text ? text : CodedText(TEXT_EMPTY)});
        CtlTextSetLook(frame, {style});
    };
    addText(NAME, CharCliPlayerGetName(MsCliGetPlayerNumber()), TXT_HEADER_2);     // wide ones take two lines
    addText(PROFESSIONS, GetProfessions(own), TXT_BODY, CTL_TEXT_SINGLE_LINE);

    const FrameId pages = FrCreate(Frame(), {.id = PAGES, .proc = &UiCtlPageProc, .style = FR_STYLE_LAYS_OUT});
    CtlPageAdd(pages, TEXT_ALLIANCES, {.id = 1, .proc = &AttribFactionsPageProc});
    CtlPageAdd(pages, TEXT_TITLES, {.id = 2, .proc = &AttribTitlesPageProc});
    CtlPageAdd(pages, TEXT_CHARACTER_TITLE,
               {.id = 0,
                .proc = &UiCtlViewProc,
                .style = CTL_VIEW_BAR_RIGHT,
                .parameter = CtlViewContent{&AttribSummaryPageProc}});
    CtlPageShow(pages, s_page);
}

void Attributes::Arrange(FrRoom& in)
{
    constexpr float SIDE = 52, BESIDE = 10, ABOVE_NAME = 6, GAP = 6;
    constexpr uint32_t ROW = MARGINS_TOP | MARGINS_FILL_WIDTH | MARGINS_CUT_HEIGHT;
    Margins head(in);
    head.Place(Child(PORTRAIT), MARGINS_TOP | MARGINS_LEFT | MARGINS_CUT_WIDTH,
               {MARGINS_WIDTH | MARGINS_HEIGHT, SIDE, SIDE});
    head.Inset(MARGINS_LEFT, BESIDE);
    head.Inset(MARGINS_TOP, ABOVE_NAME);
    head.Place(Child(NAME), ROW);
    head.Place(Child(PROFESSIONS), ROW);

    Margins body(in);
    body.Inset(MARGINS_TOP, SIDE + GAP);
    body.Place(Child(STATS), ROW);
    body.Inset(MARGINS_TOP, GAP);
    body.Place(Child(PAGES), MARGINS_FILL);
}

constexpr FrRow<Attributes> ROWS[] = {
    FrOn<FrCreateMsg, &Attributes::Create>,
    FrOn<FrLayoutMsg, &Attributes::Arrange>,
    FrFrom<PAGES, CtlChanged, &Attributes::RememberPage>,
    FrHear<AgentProfessions, &Attributes::HearProfessions>,
};
}

constinit const FrClass AttribStatsProc = {.rows = STATS_ROWS};
constinit const FrClass AttributesProc = {.rows = ROWS};
