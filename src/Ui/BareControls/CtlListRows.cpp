#include "Ui/BareControls/CtlListInt.h"

// --- Cells ---

namespace
{
template <typename Element>
bool BeginsWith(const Array<Element>& all, std::span<const Element> first)
{
    return first.size() <= all.Count() && std::ranges::equal(first, std::span(all.Data(), first.size()));
}

// The first elements; there are more only when nothing was there before.
template <typename Element>
void Overwrite(Array<Element>& all, std::span<const Element> first)
{
    if (all.IsEmpty())
        all.Append(first);
    else if (ED_CHECK(first.size() <= all.Count()))
        std::ranges::copy(first, all.begin());
}
}

void CtlListCell::Set(const CtlListCellDesc& in)
{
    if (in.fields & CTL_LIST_DATA)
        Overwrite(data, in.data);
    if (in.fields & CTL_LIST_STYLE)
        style = in.style;
    else if (in.fields & CTL_LIST_TEXT)
        style = 0;     // a new text makes it an ordinary cell
    if (in.fields & CTL_LIST_IMAGES)
        Overwrite(images, in.images);
    if (in.fields & CTL_LIST_VALUE)
        value = in.value;
    if (in.fields & CTL_LIST_COLOR)
    {
        color = in.color;
        effects = in.effects;
    }
    if (in.fields & (CTL_LIST_COLOR | CTL_LIST_TEXT))
        hasColor = in.fields & CTL_LIST_COLOR;
    Forget();
}

bool CtlListCell::Matches(const CtlListCellDesc& in) const
{
    const auto isAsked = [&](CtlListField field) { return (in.fields & field) != 0; };
    if (isAsked(CTL_LIST_TEXT) && (!HasText() || std::u16string_view(text.Stored()) != std::u16string_view(in.text)))
        return false;
    return (!isAsked(CTL_LIST_DATA) || BeginsWith(data, in.data)) && (!isAsked(CTL_LIST_STYLE) || style == in.style) &&
           (!isAsked(CTL_LIST_IMAGES) || BeginsWith(images, in.images)) &&
           (!isAsked(CTL_LIST_VALUE) || value == in.value) &&
           (!isAsked(CTL_LIST_COLOR) || (color == in.color && effects == in.effects));
}

CtlListCellInfo CtlListCell::GetInfo() const
{
    return {text.Shown().data(),        style, value, color, effects, {images.Data(), images.Count()},
            {data.Data(), data.Count()}};
}

void CtlListCell::Forget()
{
    constexpr FrArea NONE = {-1, -1};
    limit = room = NONE;
}

// --- Columns ---

void CtlListInst::Create(const FrCreateMsg& in)
{
    FrSetMouseMask(Frame(), FR_MOUSE_RIGHT | FR_MOUSE_WHEEL);
    FrCreate(Frame(), {.id = CTL_LIST_BAR, .proc = &CtlScrollProc});
    const uint32_t side = FrTestStyle(Frame(), CTL_LIST_BAR_LEFT) ? FR_LAYOUT_LEFT : FR_LAYOUT_RIGHT;
    FrLayoutAddRule(Frame(), CTL_LIST_BAR,
                    FR_LAYOUT_IN_PARENT | side | FR_LAYOUT_NEEDS_NO_WIDTH | FR_LAYOUT_NEEDS_NO_HEIGHT);

    const auto& columns = in.Get<CtlListColumns>();
    float left = 1;
    for (const float width : columns.widths)
    {
        constexpr float ROUNDING = 1e-6f;
        ED_CHECK(width >= 0 && width <= left + ROUNDING);
        m_columns.Append(std::clamp(width, 0.0f, left));
        left -= m_columns.Last();
    }
    m_columns.Append(left);

    if (!HeaderRows() || !ED_CHECK(!IsFromBelow() && columns.header.size() == m_columns.Count()))
        return;
    Array<CtlListCellDesc> header;
    header.Append(columns.header);
    for (CtlListCellDesc& cell : header)
    {
        cell.style = (cell.fields & CTL_LIST_STYLE ? cell.style : 0) | CTL_LIST_CELL_DISABLED;
        cell.fields |= CTL_LIST_STYLE;
    }
    Insert({header});
}

// --- Rows ---

void CtlListInst::Insert(const CtlListInsertMsg& in)
{
    if (!ED_CHECK(in.cells.size() == m_columns.Count()))
        return;
    const CtlListCellDesc& first = in.cells.front();
    const bool hasPlace = first.fields & CTL_LIST_ROW && IsRow(first.row);
    const int32_t index = hasPlace ? first.row : static_cast<int32_t>(m_rows.Count());
    if (!ED_CHECK(m_rows.IsEmpty() || index >= HeaderRows()))
        return;

    const auto row = std::make_shared<CtlListRow>(m_columns.Count());
    for (size_t column = 0; column < row->count; ++column)
        row->cells[column].Set(in.cells[column]);
    m_rows.Insert(index, row);
    m_hovered = {};
    if (m_selected >= index)
        ++m_selected;
    if (IsScrolledPast(index))     // whoever reads further down reads on
        ++m_first;
    OnRows();
    for (size_t column = 0; column < row->count; ++column)
        if (in.cells[column].fields & CTL_LIST_TEXT)
            row->cells[column].text.SetCoded(Frame(), in.cells[column].text, Await(row->cells[column]));
}

// The row may be somewhere else, or gone, when its owner has heard of it.
void CtlListInst::End(int32_t index)
{
    const CtlListRowRef row = m_rows[index];
    if (std::exchange(row->isEnding, true))
        return;
    FrNotifyParent(Frame(), CtlListRowEnds{static_cast<uint32_t>(index)});
    const int32_t now = IndexOf(row, index);
    if (now == CTL_LIST_NONE)
        return;
    m_rows.Remove(now);
    if (m_selected == now)
        m_selected = CTL_LIST_NONE;
    else if (m_selected > now)
        --m_selected;
    if (IsScrolledPast(now))
        --m_first;
}

void CtlListInst::EndFrom(int32_t first)
{
    m_hovered = {};
    for (auto row = static_cast<int32_t>(m_rows.Count()); row-- > first;)
        if (IsRow(row))
            End(row);
}

void CtlListInst::Clear()
{
    m_selected = CTL_LIST_NONE;
    EndFrom(HeaderRows());
    SetFirst(0);
    OnRows();
}

void CtlListInst::Remove(const CtlListRemoveMsg& in)
{
    const int32_t index = in.row == CTL_LIST_NONE ? m_selected : in.row;
    if (!IsRow(index) || !ED_CHECK(index >= HeaderRows()))
        return;
    const bool wasSelected = index == m_selected;
    m_hovered = {};
    End(index);
    SetFirst(m_first);
    OnRows();
    if (!wasSelected || m_selected != CTL_LIST_NONE)
        return;
    const int32_t near = std::min(index, static_cast<int32_t>(m_rows.Count()) - 1);
    const int32_t above = FindEnabled(near, -1);
    SelectByUser(above != CTL_LIST_NONE ? above : FindEnabled(near + 1, 1));
}

void CtlListInst::MoveRow(const CtlListMoveMsg& in)
{
    const auto from = static_cast<int32_t>(in.from), to = static_cast<int32_t>(in.to);
    if (!ED_CHECK(IsRow(from) && IsRow(to) && std::min(from, to) >= HeaderRows()) || from == to)
        return;
    const CtlListRowRef row = m_rows[from], selected = IsRow(m_selected) ? m_rows[m_selected] : nullptr;
    m_rows.Remove(from);
    m_rows.Insert(to, row);
    m_selected = selected ? IndexOf(selected, m_selected) : CTL_LIST_NONE;
    m_hovered = {};
    FrInvalidate(Frame());
}

void CtlListInst::OnRows()
{
    FrSendMessage(Child(CTL_LIST_BAR), CtlScrollRangeMsg{0, std::max(DataRows() - 1, 0)});
    TellBar();
    OnSizes();
}

void CtlListInst::OnSizes()
{
    FrUpdateRect(Frame());
    FrInvalidateRect(Frame());
    FrInvalidate(Frame());
}

// --- Cells ---

// Calls visit(cell) for one of them, or for all of a row or a column where the other number is CTL_LIST_NONE.
template <typename Visit>
void CtlListInst::VisitCells(CtlListCellId id, Visit&& visit) const
{
    for (int32_t row = id.row == CTL_LIST_NONE ? 0 : id.row; IsRow(row) && (id.row == CTL_LIST_NONE || row == id.row);
         ++row)
    {
        const CtlListRowRef held = m_rows[row];
        for (size_t column = 0; column < held->count; ++column)
            if (id.column == CTL_LIST_NONE || column == ColumnOf(static_cast<uint32_t>(id.column)))
                visit(held->cells[column]);
    }
}

void CtlListInst::Refresh(const CtlListRefreshMsg& in)
{
    VisitCells({in.row, in.column}, [](CtlListCell& cell) { cell.Forget(); });
    OnSizes();
}

// Answers the cookie for the request of its text, which may be answered at once.
uint32_t CtlListInst::Await(CtlListCell& cell)
{
    cell.byCookie.Unlink();
    cell.cookie = ++m_lastCookie;
    m_awaiting.Insert(cell);
    return cell.cookie;
}

void CtlListInst::Decode(const FrTextMsg& in)
{
    CtlListCell* cell = m_awaiting.Find(in.cookie);
    if (!cell || !cell->text.OnDecoded(in))
        return;
    cell->byCookie.Unlink();
    cell->Forget();
    OnSizes();
}

void CtlListInst::ChangeFontTable()
{
    VisitCells({},
               [&](CtlListCell& cell)
               {
                   if (cell.text.IsEmpty())
                       return;
                   cell.Forget();
                   cell.text.OnFontTable(Frame(), Await(cell));
               });
}

void CtlListInst::Find(CtlListFindMsg& in)
{
    const uint32_t column = ColumnOf(in.column);
    const bool isOneAsked = in.fields & CTL_LIST_ROW;
    const int32_t first = isOneAsked ? in.row : HeaderRows();
    in.row = CTL_LIST_NONE;
    if (!ED_CHECK(column < m_columns.Count()))
        return;
    for (int32_t row = first; in.row == CTL_LIST_NONE && IsRow(row) && (row == first || !isOneAsked); ++row)
        if (m_rows[row]->cells[column].Matches(in))
            in.row = row;
}

void CtlListInst::GetCell(CtlListGetCellMsg& in)
{
    const uint32_t column = ColumnOf(in.column);
    if (in.row == CTL_LIST_NONE)
        in.row = m_selected;
    if (!IsRow(in.row) || !ED_CHECK(column < m_columns.Count()))
        in.row = CTL_LIST_NONE;
    else
        in.cell = m_rows[in.row]->cells[column].GetInfo();
}

void CtlListInst::SetCell(const CtlListSetCellMsg& in)
{
    const uint32_t column = ColumnOf(in.column);
    if (!in.fields || !ED_CHECK(IsRow(in.row) && column < m_columns.Count()))
        return;
    const CtlListRowRef row = m_rows[in.row];
    row->cells[column].Set(in);
    OnSizes();
    if (in.fields & CTL_LIST_TEXT)
        row->cells[column].text.SetCoded(Frame(), in.text, Await(row->cells[column]));
}
