#include "Graphics/Core/GrModel.h"
#include "Graphics/Core/GrTrans.h"
#include "Ui/BareControls/CtlDef.h"
#include "Ui/BareControls/CtlListInt.h"

namespace
{
constexpr uint32_t SELECTION_LAYER = 4;

constexpr float TOLERANCE = 0.25f;        // rows that reach out by so little are shown
constexpr float SEPARATOR_HEIGHT = 3;     // of cells without a text
}

// --- What a row needs ---

FrArea CtlListInst::FindContent(const CtlListLook& look) const
{
    const float gaps = static_cast<float>(m_columns.Count()) * look.columnGap;
    return {std::max(m_size.width - m_barWidth - gaps - look.margins.x0 - look.margins.x1, 0.0f),
            std::max(m_size.height - look.margins.y0 - look.margins.y1, 0.0f)};
}

// Cells are as high as the highest one of their row.
FrArea CtlListInst::MeasureCell(int32_t row, size_t column, FrArea limit) const
{
    if (FrTestStyle(Frame(), CTL_LIST_OWNER_DRAWN))
        return FrNotifyParent(Frame(), CtlListMeasureCell{row, static_cast<int32_t>(column), limit, {}}).size;
    const CtlListCell& cell = m_rows[row]->cells[column];
    if (!cell.HasText())
        return {0, SEPARATOR_HEIGHT};
    const float font = FrGetFontHeight(Frame());
    Vec2 pen = {static_cast<float>(cell.images.Count()) * font, 0};
    const Rect text = FrTextLayout(Frame(), Request(cell, limit, pen), nullptr).extents;
    return {text.x1, std::max(text.y1 - text.y0, font)};
}

float CtlListInst::GetHeight(int32_t index) const
{
    const CtlListRowRef row = m_rows[index];
    float height = 0;
    for (size_t column = 0; column < row->count; ++column)
    {
        CtlListCell& cell = row->cells[column];
        const FrArea limit = {m_columns[column] * m_content.width, m_content.height};
        if (cell.limit != limit)
        {
            cell.needed = MeasureCell(index, column, limit);
            cell.limit = limit;
        }
        height = std::max(height, cell.needed.height);
    }
    return height;
}

void CtlListInst::Measure(FrMeasureMsg& in)
{
    const CtlListLook look = GetLook();
    const Rect& margins = look.margins;
    const float gaps = static_cast<float>(m_columns.Count() - 1) * look.columnGap;
    const FrArea around = {margins.x0 + margins.x1 + gaps, margins.y0 + margins.y1};
    const FrArea room = {std::max(in.width - around.width, 0.0f), std::max(in.height - around.height, 0.0f)};

    FrArea needed{};
    for (int32_t row = 0; IsRow(row); ++row)
    {
        FrArea size{0, row > HeaderRows() ? look.rowGap : 0};
        float height = 0;
        for (size_t column = 0; IsRow(row) && column < m_columns.Count(); ++column)
        {
            const FrArea cell = MeasureCell(row, column, {m_columns[column] * room.width, room.height});
            size.width += cell.width;
            height = std::max(height, cell.height);
        }
        size.height += height;
        if (needed.height + size.height > room.height + TOLERANCE)
            break;
        needed = {std::max(needed.width, size.width), needed.height + size.height};
    }
    in.needed = {needed.width + around.width, needed.height + around.height};
}

// --- Which rows are seen ---

// So many data rows fit when this is the last of them.
int32_t CtlListInst::CountFitting(int32_t last, const CtlListLook& look) const
{
    const int32_t header = HeaderRows();
    float height = header && IsRow(0) ? GetHeight(0) : 0;
    int32_t count = 0;
    for (int32_t row = last; row >= header && IsRow(row); --row, ++count)
    {
        height += GetHeight(row) + (count ? look.rowGap : 0);
        if (height > m_content.height + TOLERANCE)
            break;
    }
    return count;
}

void CtlListInst::UpdatePage(const CtlListLook& look)
{
    m_content = FindContent(look);
    m_page = std::max(CountFitting(static_cast<int32_t>(m_rows.Count()) - 1, look), 1);
    FrSendMessage(Child(CTL_LIST_BAR), CtlScrollPageMsg{static_cast<uint32_t>(m_page)});
}

// The bar comes when the rows don't fit without it, and then takes room from them.
void CtlListInst::LayOut(const FrLayoutMsg& in)
{
    const CtlListLook look = GetLook();
    const FrArea sizeBefore = std::exchange(m_size, in), contentBefore = m_content;
    m_barWidth = 0;
    UpdatePage(look);
    const FrameId bar = Child(CTL_LIST_BAR);
    const bool hasBar = FrTestStyle(Frame(), CTL_LIST_KEEPS_BAR) || CtlScrollIsNeeded(bar);
    FrShow(bar, hasBar);
    if (hasBar)
    {
        m_barWidth = FrMeasure(bar, m_size).width + FrGetFontHeight(Frame()) / 4;
        UpdatePage(look);
    }
    SetFirst(m_first);
    TellBar();
    if (sizeBefore == FrArea{})
        Show(m_selected);     // it may have been selected before there was a place for it
    if (m_content != contentBefore)
        FrInvalidate(Frame());
}

template <typename Visit>
void CtlListInst::VisitShown(const CtlListLook& look, Visit&& visit) const
{
    const int32_t header = HeaderRows();
    float end = 0;     // of the rows so far, from where they begin
    const auto show = [&](int32_t row)
    {
        const float height = GetHeight(row), start = end + (row > header + m_first ? look.rowGap : 0);
        end = start + height;
        if (end > m_content.height + TOLERANCE || !IsRow(row))     // its owner was asked for the height
            return false;
        visit(row, look.margins.y0 + (IsFromBelow() ? start : m_content.height - end), height);
        return true;
    };
    if (m_content.height <= 0 || (header && !(IsRow(0) && show(0))))
        return;
    for (int32_t row = header + m_first; IsRow(row) && show(row); ++row)
        ;
}

int32_t CtlListInst::CountShown() const
{
    int32_t count = 0;
    VisitShown(GetLook(), [&](int32_t, float, float) { ++count; });
    return count;
}

CtlListInst::Span CtlListInst::FindColumn(size_t column, const CtlListLook& look) const
{
    float x = look.margins.x0 + (FrTestStyle(Frame(), CTL_LIST_BAR_LEFT) ? m_barWidth : 0);
    for (size_t before = 0; before < column; ++before)
        x += m_columns[before] * m_content.width + look.columnGap;
    return {x, m_columns[column] * m_content.width};
}

// Rows reach to the one above.
CtlListCellId CtlListInst::FindCell(Vec2 point) const
{
    const CtlListLook look = GetLook();
    CtlListCellId found;
    VisitShown(look,
               [&](int32_t row, float y, float height)
               {
                   const float gap = row ? look.rowGap : 0;
                   if (found.row != CTL_LIST_NONE || point.y < y || point.y >= y + height + gap)
                       return;
                   for (size_t column = 0; column < m_columns.Count(); ++column)
                       if (const Span span = FindColumn(column, look);
                           point.x >= span.start && point.x < span.start + span.length)
                           found = {row, static_cast<int32_t>(column)};
               });
    return found;
}

// --- Drawing ---

// Cells keep their models while they are seen, and only move.
void CtlListInst::Build(const FrBuildMsg& in)
{
    const CtlListLook look = GetLook();
    const bool hasText = in.Has(FR_LAYER_TEXT), hasSelection = in.Has(SELECTION_LAYER);
    ++m_picture;
    std::swap(m_shown, m_shownBefore);
    m_shown.Clear();
    VisitShown(look,
               [&](int32_t index, float y, float height)
               {
                   const CtlListRowRef row = m_rows[index];
                   row->picture = m_picture;
                   m_shown.Append(row);
                   if (hasText)
                       DrawRow(*row, index, y, height, look);
                   if (hasSelection && index == m_selected)
                       DrawSelection(y, height, look);
               });
    for (const CtlListRowRef& row : m_shownBefore)
        if (row->picture != m_picture)
            for (CtlListCell& cell : row->Cells())
                cell.models.Clear();
    m_shownBefore.Clear();
}

void CtlListInst::DrawSelection(float y, float height, const CtlListLook& look) const
{
    const Span first = FindColumn(0, look), last = FindColumn(m_columns.Count() - 1, look);
    const Vec2 corner = FrSnapPointToPixel({first.start, y});
    FrSendPaint(Frame(), CTL_LIST_PART_SELECTION,
                {corner.x, corner.y, corner.x + last.start + last.length - first.start, corner.y + height},
                SELECTION_LAYER);
}

void CtlListInst::DrawRow(CtlListRow& row, int32_t index, float y, float height, const CtlListLook& look) const
{
    for (size_t column = 0; column < row.count; ++column)
    {
        CtlListCell& cell = row.cells[column];
        const Span span = FindColumn(column, look);
        const Vec2 corner = FrSnapPointToPixel({span.start, y});
        const FrArea room = {span.length, height};
        const uint32_t state = index == m_selected ? CTL_SELECTED : cell.IsEnabled() ? uint32_t{0} : CTL_DISABLED;
        if (cell.room != room || cell.state != state)
            cell.models.Clear();
        cell.room = room;
        cell.state = state;

        if (FrTestStyle(Frame(), CTL_LIST_OWNER_DRAWN))
            FrNotifyParent(
                Frame(),
                CtlListDrawCell{
                    index, static_cast<int32_t>(column), {0, 0, room.width, room.height}, corner, &cell.models});
        else if (cell.models.IsEmpty())
            DrawCell(cell);
        else
            for (const Owned<HGrModel>& model : cell.models)
            {
                const HGrModel shown = model.get();
                FrContentAddModels(Frame(), {&shown, 1}, FR_LAYER_TEXT);
            }

        GrTransLoadIdentity(GR_TRANS_MODEL);
        GrTransTranslate(GR_TRANS_MODEL, {corner.x, corner.y, 0});
        for (const Owned<HGrModel>& model : cell.models)
            GrModelSetTransform(model.get(), 0);
    }
}

FrTextLayoutRequest CtlListInst::Request(const CtlListCell& cell, FrArea room, Vec2& pen)
{
    return {.text = cell.text.Shown(),
            .rect = {0, 0, room.width, room.height},
            .flags = cell.style & CTL_LIST_CELL_SINGLE_LINE ? uint32_t{FR_TEXT_SINGLE_LINE} : 0,
            .pen = &pen};
}

void CtlListInst::DrawCell(CtlListCell& cell) const
{
    constexpr uint32_t BLACK = 0xFF000000;
    const auto keep = [&](HGrModel model)
    {
        if (model)
            cell.models.Append(Owned<HGrModel>(HandleDuplicate(model)));
    };
    if (!cell.HasText())
        return keep(FrContentAddModel(Frame(), FrModelColorMaterial(BLACK), {0, 1, cell.room.width, 2}, FR_LAYER_TEXT));

    // The images stand before the text.
    const float font = FrGetFontHeight(Frame());
    Vec2 pen = {static_cast<float>(cell.images.Count()) * font, 0};
    FrTextLayoutRequest text = Request(cell, cell.room, pen);
    FrContentText drawn;
    if (cell.hasColor)
    {
        text.color = cell.color;
        text.effects = cell.effects;
        drawn = FrContentAddText(Frame(), text);
    }
    else
        drawn = FrSendMessage(Frame(), CtlDrawTextMsg{text, cell.state}).drawn;
    for (const Owned<HGrModel>& line : drawn.models)
        keep(line.get());

    float x = 0;
    for (const uint32_t image : cell.images)
    {
        if (!m_images || x + font > cell.room.width)
            break;
        const float top = cell.room.height;
        keep(FrContentAddImageListCell(Frame(), m_images.get(), image, {x, top - font, x + font, top}, FR_LAYER_TEXT));
        x += font;
    }
}

// --- Scrolling and selecting ---

void CtlListInst::SetFirst(int64_t first)
{
    const auto limited = static_cast<int32_t>(std::clamp<int64_t>(first, 0, std::max(DataRows() - m_page, 0)));
    if (limited == m_first)
        return;
    m_first = limited;
    FrInvalidate(Frame());
    TellBar();
}

void CtlListInst::Scroll(const CtlScrollBy& in)
{
    const int32_t shown = CountShown();
    const int32_t page = in.pages > 0 ? std::max(shown - 1, 1) : in.pages < 0 ? -shown - 1 : 0;
    ScrollBy(in.lines + page);
}

// As far as needed to see the row.
void CtlListInst::Show(int32_t row)
{
    if (!IsRow(row) || row < HeaderRows() || m_content.height <= 0)
        return;
    const int32_t first = row - HeaderRows();
    const int32_t fitting = std::max(CountFitting(row, GetLook()), 1);
    SetFirst(std::clamp(m_first, first + 1 - fitting, first));
}

void CtlListInst::Select(int32_t row)
{
    if (FrTestStyle(Frame(), CTL_LIST_NO_SELECTION) || !ED_CHECK(row == CTL_LIST_NONE || IsRow(row)) ||
        row == m_selected)
        return;
    m_selected = row == CTL_LIST_NONE || !m_rows[row]->IsEnabled() ? CTL_LIST_NONE : row;
    Show(m_selected);
    FrInvalidate(Frame());
}

int32_t CtlListInst::FindEnabled(int32_t row, int32_t step) const
{
    while (IsRow(row) && !m_rows[row]->IsEnabled())
        row += step;
    return IsRow(row) ? row : CTL_LIST_NONE;
}

// --- The user ---

void CtlListInst::KeyDown(const FrKeyDownMsg& in)
{
    const uint32_t next = IsFromBelow() ? KEY_UP : KEY_DOWN, previous = IsFromBelow() ? KEY_DOWN : KEY_UP;
    int32_t row = CTL_LIST_NONE;
    if (in.key == KEY_RIGHT || in.key == next)
        row = FindEnabled(m_selected + 1, 1);
    else if (in.key == KEY_LEFT || in.key == previous)
        row = FindEnabled((m_selected == CTL_LIST_NONE ? static_cast<int32_t>(m_rows.Count()) : m_selected) - 1, -1);
    SelectByUser(row == CTL_LIST_NONE ? m_selected : row);
}

void CtlListInst::Press(const FrPressMsg& in)
{
    const Vec2 point = {in.x, in.y};
    const CtlListCellId id = FindCell(point);
    if (id.row == CTL_LIST_NONE || !m_rows[id.row]->cells[id.column].IsEnabled())
        return;
    const CtlListRowRef row = m_rows[id.row];
    const bool isSecond = in.isDouble && m_pressed.lock() == row;     // rows may have moved between the two
    m_pressed = row;
    CtlListCellHit hit = Describe(id, point);
    const FrArea cell = {row->cells[id.column].needed.width, GetHeight(id.row)};
    SelectByUser(id.row);

    hit.row = IndexOf(row, id.row);
    if (hit.row == CTL_LIST_NONE)
        return;
    if (in.button == OsMouseButton::LEFT && isSecond)
        FrNotifyParent(Frame(), CtlListDoubleClicked{hit.row, hit.column, hit.point});
    else if (in.held == FR_MOUSE_LEFT)
        FrNotifyParent(Frame(), CtlListPressed{hit, cell, in.held, in.modifiers});
}

void CtlListInst::Release(const FrReleaseMsg& in)
{
    if (m_selected == CTL_LIST_NONE || in.isTakenAway)
        return;
    if (in.button == OsMouseButton::LEFT)
        FrSendMessage(Frame(), CtlListActivateMsg{m_selected, {in.x, in.y}});
    else if (in.button == OsMouseButton::RIGHT)
        FrSendMessage(Frame(), CtlListActivateOtherMsg{m_selected, {in.x, in.y}});
}

void CtlListInst::Hover(CtlListCellId cell, Vec2 mouse)
{
    m_mouse = mouse;
    if (cell == m_hovered)
        return;
    const CtlListCellId before = std::exchange(m_hovered, cell);
    if (before.row != CTL_LIST_NONE)
        FrNotifyParent(Frame(), CtlListHoverEnded{Describe(before, mouse)});
    if (cell.row != CTL_LIST_NONE && m_hovered == cell)
        FrNotifyParent(Frame(), CtlListHovered{Describe(cell, mouse)});
}

// Without a cell, only the place in the parent.
CtlListCellHit CtlListInst::Describe(CtlListCellId id, Vec2 point) const
{
    CtlListCellHit hit = {id.row, id.column, 0, FrMapPoint(Frame(), point, FrGetParent(Frame())), {}};
    if (id.row == CTL_LIST_NONE)
        return hit;
    hit.value = m_rows[id.row]->cells[id.column].value;
    const CtlListLook look = GetLook();
    VisitShown(look,
               [&](int32_t row, float y, float)
               {
                   if (row == id.row)
                       hit.inCell = point - FrSnapPointToPixel({FindColumn(id.column, look).start, y});
               });
    return hit;
}

namespace
{
constexpr FrRow<CtlListInst> ROWS[] = {
    FrOn<FrCreateMsg, &CtlListInst::Create>,
    FrOn<FrReadyMsg, &CtlListInst::GetReady>,
    FrOn<FrDestroyMsg, &CtlListInst::Destroy>,
    FrOn<FrLayoutMsg, &CtlListInst::LayOut>,
    FrOn<FrMeasureMsg, &CtlListInst::Measure>,
    FrOn<FrBuildMsg, &CtlListInst::Build>,
    FrOn<FrFontMsg, &CtlListInst::ChangeFont>,
    FrOn<FrTextMsg, &CtlListInst::Decode>,
    FrHear<FrFontTableMsg, &CtlListInst::ChangeFontTable>,
    // from the user
    FrOn<FrKeyDownMsg, &CtlListInst::KeyDown>,
    FrOn<FrPressMsg, &CtlListInst::Press>,
    FrOn<FrReleaseMsg, &CtlListInst::Release>,
    FrOn<FrWheelMsg, &CtlListInst::Wheel>,
    FrOn<FrMouseMoveMsg, &CtlListInst::Move>,
    FrOn<FrHoverMsg, &CtlListInst::EndHover>,
    FrOn<FrDragEndMsg, &CtlListInst::TellDrag<CtlListDragEnded, FrDragEndMsg>>,
    FrOn<FrDragMoveMsg, &CtlListInst::TellDrag<CtlListDragMoved, FrDragMoveMsg>>,
    FrOn<FrDropMsg, &CtlListInst::TellDrag<CtlListDropped, FrDropMsg>>,
    FrOn<FrDragOverMsg, &CtlListInst::TellDrag<CtlListDraggedOver, FrDragOverMsg>>,
    FrFrom<CTL_LIST_BAR, CtlScrollBy, &CtlListInst::Scroll>,
    FrFrom<CTL_LIST_BAR, CtlScrollTo, &CtlListInst::ScrollTo>,
    // from its owner
    FrOn<CtlListInsertMsg, &CtlListInst::Insert>,
    FrOn<CtlListClearMsg, &CtlListInst::Clear>,
    FrOn<CtlListRemoveMsg, &CtlListInst::Remove>,
    FrOn<CtlListRefreshMsg, &CtlListInst::Refresh>,
    FrOn<CtlListFindMsg, &CtlListInst::Find>,
    FrOn<CtlListHitMsg, &CtlListInst::Hit>,
    FrOn<CtlListGetCellMsg, &CtlListInst::GetCell>,
    FrOn<CtlListGetCountMsg, &CtlListInst::GetCount>,
    FrOn<CtlListGetFirstMsg, &CtlListInst::GetFirst>,
    FrOn<CtlListGetSelectedMsg, &CtlListInst::GetSelected>,
    FrOn<CtlListActivateMsg, &CtlListInst::Activate>,
    FrOn<CtlListMoveMsg, &CtlListInst::MoveRow>,
    FrOn<CtlListActivateOtherMsg, &CtlListInst::ActivateOther>,
    FrOn<CtlListImagesMsg, &CtlListInst::SetImages>,
    FrOn<CtlListSetCellMsg, &CtlListInst::SetCell>,
    FrOn<CtlListScrollMsg, &CtlListInst::SetFirstRow>,
    FrOn<CtlListBarMsg, &CtlListInst::SetBar>,
    FrOn<CtlListSelectMsg, &CtlListInst::SetSelected>,
    // from itself, when no skin answers
    FrOn<CtlDrawTextMsg, &CtlListInst::DrawText>,
};
}

constinit const FrClass CtlListProc = {.rows = ROWS, .base = &CtlDefControlProc};

void CtlListAdd(FrameId list, std::initializer_list<CodedText> texts, uint32_t value)
{
    Array<CtlListCellDesc> cells;
    for (const CodedText text : texts)
        cells.Append({.fields = CTL_LIST_TEXT | CTL_LIST_VALUE, .value = value, .text = text});
    FrSendMessage(list, CtlListInsertMsg{cells});
}

void CtlListClear(FrameId list)
{
    FrSendMessage(list, CtlListClearMsg{});
}

void CtlListSelect(FrameId list, int32_t row)
{
    FrSendMessage(list, CtlListSelectMsg{row});
}

int32_t CtlListGetSelected(FrameId list)
{
    return FrSendMessage(list, CtlListGetSelectedMsg{}).row;
}

uint32_t CtlListGetValue(FrameId list, int32_t row)
{
    return FrSendMessage(list, CtlListGetCellMsg{row}).cell.value;
}
