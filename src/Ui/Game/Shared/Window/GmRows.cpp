#include "Ui/Game/Shared/Window/GmRows.h"

#include <algorithm>

namespace
{
constexpr int32_t NONE = -1;

int32_t FindFirst(FrameId list)     // below the header
{
    return FrTestStyle(list, CTL_LIST_HEADER) ? 1 : 0;
}

int32_t Count(FrameId list)
{
    return static_cast<int32_t>(FrSendMessage(list, CtlListGetCountMsg{}).count);
}
}

std::optional<uint32_t> GmRowsGetChosen(FrameId list)
{
    const int32_t row = CtlListGetSelected(list);
    return row == NONE ? std::optional<uint32_t>() : CtlListGetValue(list, row);
}

void GmRows::Add(uint32_t key, std::initializer_list<CodedText> texts, uint32_t color)
{
    if (std::ranges::count(m_rows, key, &Row::key))
        return;     // servers may name somebody twice
    Row& row = m_rows.emplace_back(Row{key, color, {}});
    for (const CodedText text : texts)
        row.texts.emplace_back(text ? text : CodedText(TextId{1}));
}

std::optional<uint32_t> GmRows::Chosen() const
{
    const std::optional<uint32_t> chosen = GmRowsGetChosen(m_list);
    return chosen && std::ranges::count(m_rows, *chosen, &Row::key) ? chosen : std::nullopt;
}

// Most are where they were: in long lists, to look for each takes long.
int32_t GmRows::Find(uint32_t key, int32_t usual) const
{
    const auto find = [&](uint32_t fields)
    { return FrSendMessage(m_list, CtlListFindMsg{{.fields = fields, .row = usual, .value = key}}).row; };
    const int32_t row = find(CTL_LIST_VALUE | CTL_LIST_ROW);
    return row != NONE ? row : find(CTL_LIST_VALUE);
}

// Rows that are gone leave first, so that those that stay are moved as little as possible. When the chosen one leaves, none
// is chosen: the list would choose its neighbour, and the player's next click would be about somebody else.
GmRows::~GmRows()
{
    if (!Chosen())
        CtlListSelect(m_list, NONE);
    const int32_t first = FindFirst(m_list);
    for (int32_t row = Count(m_list); row-- > first;)
        if (!std::ranges::count(m_rows, CtlListGetValue(m_list, row), &Row::key))
            FrSendMessage(m_list, CtlListRemoveMsg{row});
    for (int32_t index = first; const Row& row : m_rows)
        Write(row, index++);
}

void GmRows::Write(const Row& row, int32_t index) const
{
    const int32_t found = Find(row.key, index);
    std::vector<CtlListCellDesc> cells;
    for (uint32_t column = 0; const std::u16string& text : row.texts)
        cells.push_back({.fields = CTL_LIST_TEXT | CTL_LIST_VALUE | CTL_LIST_ROW | (row.color ? CTL_LIST_COLOR : 0u),
                         .row = index,
                         .column = column++,
                         .value = row.key,
                         .text = CodedText(text.c_str()),
                         .color = row.color});
    if (found == NONE)
        return (void)FrSendMessage(m_list, CtlListInsertMsg{cells});
    if (found != index)
        FrSendMessage(m_list, CtlListMoveMsg{uint32_t(found), uint32_t(index)});
    for (const CtlListCellDesc& cell : cells)
    {
        const bool losesColor =
            !row.color && FrSendMessage(m_list, CtlListGetCellMsg{index, cell.column}).cell.color != 0;
        if (losesColor)     // a cell keeps its colour until it gets another one
            FrSendMessage(m_list, CtlListSetCellMsg{{.fields = CTL_LIST_COLOR, .row = index, .column = cell.column}});
        if (losesColor || FrSendMessage(m_list, CtlListFindMsg{cell}).row != index)
            FrSendMessage(m_list, CtlListSetCellMsg{cell});
    }
}
