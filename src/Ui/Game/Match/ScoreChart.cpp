#include "Ui/Game/Match/ScoreChart.h"

#include "Client/Character/ChCli.h"
#include "Events/CharEvents.h"
#include "Text/Const/ConstColor.h"
#include "Text/Const/ConstTournament.h"
#include "Text/TextNames.h"
#include "Ui/Game/Shared/Window/GmPlain.h"
#include "Ui/GameControls/UiControls.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>

namespace
{
constexpr uint32_t TEAMS = 3;

// Most matches have two teams, so a third one is there once it has scored.
std::vector<uint32_t> GetValues(uint32_t column, uint32_t team)
{
    std::vector<uint32_t> values = CharCliScoreGetColumnPart(column, team);
    if (team + 1 == TEAMS && std::ranges::count(values, 0u) == std::ssize(values))
        values.clear();
    return values;
}

// --- The lines ---

FR_MESSAGE(64, ChartMsg, uint32_t column;);

class Chart : public CtlInstance
{
public:
    void Show(const ChartMsg& in)
    {
        for (uint32_t team = 0; team < TEAMS; ++team)
            m_values[team] = GetValues(in.column, team);
        FrInvalidate(Frame());
    }
    void Build(const FrBuildMsg& in)
    {
        constexpr uint32_t LAYER = 1;
        if (!in.Has(LAYER))
            return;
        uint32_t most = 1;
        for (const std::vector<uint32_t>& values : m_values)
            most = std::max(most, values.empty() ? 0 : std::ranges::max(values));
        for (uint32_t team = 0; team < TEAMS; ++team)
            AddLine(m_values[team], most, ConstColorGetTeamColor(team + 1), in.rect, LAYER);
    }

private:
    // In steps, of which each is at least a pixel wide.
    void AddLine(const std::vector<uint32_t>& values, uint32_t most, uint32_t color, const Rect& room,
                 uint32_t layer) const
    {
        constexpr float WIDTH = 2, ABOVE = 8;
        const float width = room.x1 - room.x0, height = room.y1 - room.y0 - WIDTH - ABOVE;
        const size_t steps = std::min(values.size(), static_cast<size_t>(std::max(width / WIDTH, 1.0f)));
        const auto heightOf = [&](size_t step)
        {
            const size_t row = (step + 1) * values.size() / steps - 1;
            return room.y0 + std::floor(height * static_cast<float>(values[row]) / static_cast<float>(most));
        };
        for (size_t step = 0; step < steps; ++step)
        {
            const float x = room.x0 + width * static_cast<float>(step) / static_cast<float>(steps),
                        end = room.x0 + width * static_cast<float>(step + 1) / static_cast<float>(steps);
            const float y = heightOf(step), before = step ? heightOf(step - 1) : y;
            FrContentAddRect(Frame(), {x, y, end, y + WIDTH}, color, layer);
            if (before != y)
                FrContentAddRect(Frame(), {x, std::min(before, y), x + WIDTH, std::max(before, y) + WIDTH}, color,
                                 layer);
        }
    }

    std::array<std::vector<uint32_t>, TEAMS> m_values;
};
constexpr FrRow<Chart> CHART_ROWS[] = {
    FrOn<ChartMsg, &Chart::Show>,
    FrOn<FrBuildMsg, &Chart::Build>,
};
constinit const FrClass CHART = {.rows = CHART_ROWS};

// --- The window ---

enum : uint32_t
{
    STATISTIC,
    CHART_LINES,
    NUMBERS
};
constexpr FrChild CHILDREN[] = {
    {STATISTIC, u"Statistic", &UiCtlDropListProc},
    {CHART_LINES, u"Chart", &CHART},
    {NUMBERS, u"Numbers", &CtlTextMlProc},
};

class ScoreChart : public GmPlain
{
public:
    void Create()
    {
        FrCreateChildren(Frame(), CHILDREN, u"ScoreChart");
        FrHandlerPush(Child(CHART_LINES), &UiCtlFrameArtProc, UI_CTL_FRAME_ART_BORDER);
        FrHandlerPush(Child(CHART_LINES), &UiMarginsProc<4, 4, 4, 4>);
    }
    void Refresh() override
    {
        std::vector<uint32_t> columns = CharCliScoreEnumColumns();
        std::erase_if(columns, [](uint32_t column) { return ConstScoreGetColumnText(column) == TEXT_NONE; });
        if (!CtlDropListHolds(Child(STATISTIC), columns))
            Offer(columns);
        FrEnable(Child(STATISTIC), columns.size() > 1);
        Show();
    }
    void Choose()
    {
        m_chosen = CtlDropListGetChosenValue(Child(STATISTIC));
        Show();
    }
    void Show()
    {
        const bool hasScores = CtlDropListGetCount(Child(STATISTIC)) > 0;
        const uint32_t column = CtlDropListGetChosenValue(Child(STATISTIC));
        FrShow(Child(CHART_LINES), hasScores);
        if (!hasScores)
            return CtlTextMlSetText(Child(NUMBERS), TEXT_NO_SCORES);
        FrSendMessage(Child(CHART_LINES), ChartMsg{column});
        CodedText numbers;
        for (uint32_t team = 0; team < TEAMS; ++team)
            if (const std::vector<uint32_t> values = GetValues(column, team); !values.empty())
            {
                const CodedText line = {TEXT_NOTICE_LINE, Str1(ConstColorGetTeamName(team + 1)),
                                        Str2(CodedText(TEXT_NUMBER, Num1(values.back())))};
                numbers = numbers ? TextJoin(numbers, TEXT_LINE_BREAK, line) : line;
            }
        CtlTextMlSetText(Child(NUMBERS), numbers ? numbers : CodedText(TEXT_EMPTY));
    }

private:
    void Offer(const std::vector<uint32_t>& columns)
    {
        const FrameId list = Child(STATISTIC);
        const uint32_t chosen = m_chosen.value_or(CtlDropListGetChosenValue(list));
        FrSendMessage(list, CtlDropListClearMsg{});
        for (const uint32_t column : columns)
            CtlDropListAddItem(list, ConstScoreGetColumnText(column), column);
        if (!columns.empty() && !CtlDropListChooseValue(list, chosen))
            CtlDropListChoose(list, 0);
    }

    std::optional<uint32_t> m_chosen;     // by the player. A match begins without any columns
};
constexpr FrRow<ScoreChart> ROWS[] = {
    FrOn<FrCreateMsg, &ScoreChart::Create>,
    FrFrom<STATISTIC, CtlChanged, &ScoreChart::Choose>,
    FrHear<ScoresReplaced, &ScoreChart::Later>,
    FrHear<ScoreRowAdded, &ScoreChart::Later>,
};
}

constinit const FrClass ScoreChartProc = {.rows = ROWS};
