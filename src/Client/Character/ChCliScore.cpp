#include "Client/Character/ChCliInt.h"

#include <bit>

namespace
{
constexpr uint32_t MOST_ROWS = 65536;

// The values for a column, from those that were collected.
ScoreRow* FillRows(const uint32_t*& values, std::span<ScoreRow> rows)
{
    for (ScoreRow& row : rows)
    {
        std::copy_n(values, row.size(), row.begin());
        values += row.size();
    }
    return rows.data();
}

struct Receiver
{
    static void On(const In::ScoreValues& in)
    {
        Array<uint32_t>& staged = s_client->scores.staged;
        if (staged.Count() + in.values.count > STAGED_MOST)
        {
            staged.Clear();
            return ClientRefuse(in);
        }
        staged.Append(std::span<const uint32_t>(in.values));
    }

    // A table: all rows of the first column, then those of the next.
    static void On(const In::ScoreLoad& in)
    {
        CharScores& scores = s_client->scores;
        const Array<uint32_t> staged = std::exchange(scores.staged, {});
        if (in.rows > MOST_ROWS || !Fit(staged, in.rows, in.columnMask))
            return ClientRefuse(in);
        const uint32_t* values = staged.Data();
        for (uint32_t column = 0; column < scores.columns.size(); ++column)
        {
            scores.columns[column].Free();
            if (!(in.columnMask >> column & 1))
                continue;
            scores.columns[column].Resize(in.rows, {});
            FillRows(values, scores.columns[column]);
        }
        scores.rows = in.rows;
        GamePost(ScoresReplaced{});
    }

    // One more row; columns that hadn't as many are filled up.
    static void On(const In::ScoreAddRow& in)
    {
        CharScores& scores = s_client->scores;
        const bool fits = in.row == scores.rows && in.row < MOST_ROWS && Fit(scores.staged, 1, in.columnMask);
        const uint32_t* values = scores.staged.Data();
        for (uint32_t column = 0; fits && column < scores.columns.size(); ++column)
            if (in.columnMask >> column & 1)
            {
                Array<ScoreRow>& rows = scores.columns[column];
                rows.Resize(in.row + size_t(1), {});
                FillRows(values, {&rows.Last(), 1});
            }
        scores.staged.Clear();
        if (!fits)
            return ClientRefuse(in);
        GamePost(ScoreRowAdded{++scores.rows});
    }
    static bool Fit(const Array<uint32_t>& staged, uint64_t rows, uint32_t columnMask)
    {
        return staged.Count() == rows * static_cast<uint32_t>(std::popcount(columnMask)) * std::tuple_size_v<ScoreRow>;
    }

    static void On(const In::ScoreSummary& in)
    {
        GamePost(ScoreSummaryShown{in.points1, ClientCheckText(in.name1), in.points2, ClientCheckText(in.name2), in.c});
    }
};
const GameReceiver<Receiver> s_receiver;
}

// The first column can't be asked for: its number stands for the end.
std::vector<uint32_t> CharCliScoreEnumColumns()
{
    std::vector<uint32_t> columns;
    for (uint32_t column = 1; column < s_client->scores.columns.size(); ++column)
        if (!s_client->scores.columns[column].IsEmpty())
            columns.push_back(column);
    return columns;
}

std::vector<uint32_t> CharCliScoreGetColumnPart(uint32_t column, uint32_t part)
{
    std::vector<uint32_t> values;
    if (ED_CHECK(column < s_client->scores.columns.size() && part < std::tuple_size_v<ScoreRow>))
        for (const ScoreRow& row : s_client->scores.columns[column])
            values.push_back(row[part]);
    return values;
}
