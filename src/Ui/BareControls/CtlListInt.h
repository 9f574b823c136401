// The inside of the column list: CtlListRows.cpp keeps rows and cells, as the owner changes them, and CtlList.cpp shows them
// and takes the user's input.
//
// A handler shares a row with the list while it works on it: the owner may remove any row whenever it is told something.
#pragma once

#include "Base/rtl/Hash.h"
#include "Ui/BareControls/CtlLabel.h"
#include "Ui/BareControls/CtlList.h"
#include "Ui/BareControls/CtlPaint.h"
#include "Ui/BareControls/CtlScroll.h"

constexpr int32_t CTL_LIST_NONE = -1;     // no row or column, or all of them
constexpr uint32_t CTL_LIST_BAR = 0;      // the child

struct CtlListCell
{
    // Takes over the fields that the description has, but for the text, which needs the list's frame.
    void Set(const CtlListCellDesc& in);
    bool Matches(const CtlListCellDesc& in) const;
    CtlListCellInfo GetInfo() const;

    bool IsEnabled() const { return !(style & CTL_LIST_CELL_DISABLED); }
    bool HasText() const { return !text.IsEmpty() && !byCookie.IsLinked(); }     // and it is there
    void Forget();                                                               // measures and draws it anew

    CtlLabel text;
    HashLink byCookie;     // while the text is awaited
    uint32_t cookie = 0;

    Array<uint32_t> images;
    Array<std::byte> data;
    uint32_t style = 0;
    uint32_t value = 0;
    bool hasColor = false;     // of its own; else the skin gives it one
    uint32_t color = 0, effects = 0;

    // What it needs, and the room that it was measured for.
    FrArea needed, limit;

    // Its models, and what they were drawn for. They are in coordinates of the cell.
    Array<Owned<HGrModel>> models;
    FrArea room;
    uint32_t state = 0;
};

struct CtlListRow
{
    explicit CtlListRow(size_t columns) : cells(std::make_unique<CtlListCell[]>(columns)), count(columns) {}

    std::span<CtlListCell> Cells() const { return {cells.get(), count}; }
    bool IsEnabled() const { return cells[0].IsEnabled(); }

    std::unique_ptr<CtlListCell[]> cells;
    size_t count;
    uint32_t picture = 0;      // the last one that showed it
    bool isEnding = false;     // the owner is being told
};
using CtlListRowRef = std::shared_ptr<CtlListRow>;

struct CtlListCellId
{
    int32_t row = CTL_LIST_NONE, column = CTL_LIST_NONE;
    bool operator==(const CtlListCellId&) const = default;
};

// Rows are counted with the header, but how far they are scrolled without it.
class CtlListInst : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in);
    void GetReady()
    {
        if (const FrClass* skin = GetLook().bar)
            FrHandlerPush(Child(CTL_LIST_BAR), skin);
    }
    void Destroy() { EndFrom(0); }

    void LayOut(const FrLayoutMsg& in);
    void Measure(FrMeasureMsg& in);
    void Build(const FrBuildMsg& in);
    void DrawText(CtlDrawTextMsg& in) { CtlPaintText(Frame(), in); }
    void ChangeFont() { Refresh({CTL_LIST_NONE, CTL_LIST_NONE}); }
    void ChangeFontTable();
    void Decode(const FrTextMsg& in);

    // --- The user ---

    void KeyDown(const FrKeyDownMsg& in);
    void Press(const FrPressMsg& in);
    void Release(const FrReleaseMsg& in);
    void Wheel(const FrWheelMsg& in) { ScrollBy(in.delta > 0 ? -1 : 1); }
    void Move(const FrMouseMoveMsg& in)
    {
        if (!in.held)
            Hover(FindCell({in.x, in.y}), {in.x, in.y});
    }
    void EndHover(const FrHoverMsg& in)
    {
        if (!in.isOver)
            Hover({}, m_mouse);
    }
    template <typename Note, typename Message>
    void TellDrag(Message& in)
    {
        const CtlListCellId id = FindCell({in.x, in.y});
        CtlListCellHit hit = Describe(id, {in.x, in.y});
        if (id.row != CTL_LIST_NONE)
            hit.value = m_rows[id.row]->cells[0].value;
        FrNotifyParent(Frame(), Note{hit, &in});
    }
    void Scroll(const CtlScrollBy& in);
    void ScrollTo(const CtlScrollTo& in) { SetFirst(IsFromBelow() ? DataRows() - m_page - in.position : in.position); }

    // --- The owner ---

    void Insert(const CtlListInsertMsg& in);
    void Clear();
    void Remove(const CtlListRemoveMsg& in);
    void MoveRow(const CtlListMoveMsg& in);
    void GetCount(CtlListGetCountMsg& in) { in.count = static_cast<uint32_t>(m_rows.Count()); }

    void Refresh(const CtlListRefreshMsg& in);
    void Find(CtlListFindMsg& in);
    void GetCell(CtlListGetCellMsg& in);
    void SetCell(const CtlListSetCellMsg& in);
    void SetImages(const CtlListImagesMsg& in)
    {
        m_images.reset(in.images ? HandleDuplicate(in.images) : nullptr);
        Refresh({CTL_LIST_NONE, CTL_LIST_NONE});
    }

    void Hit(CtlListHitMsg& in)
    {
        const CtlListCellId id = FindCell(in.point);
        in.row = id.row;
        in.column = id.column;
    }
    void GetFirst(CtlListGetFirstMsg& in) { in.row = static_cast<uint32_t>(m_first); }
    void SetFirstRow(const CtlListScrollMsg& in)
    {
        if (ED_CHECK(in.row < m_rows.Count()))
            SetFirst(in.row);
    }
    void SetBar(const CtlListBarMsg& in) { FrHandlerPush(Child(CTL_LIST_BAR), in.skin); }

    void GetSelected(CtlListGetSelectedMsg& in) { in.row = m_selected; }
    void SetSelected(const CtlListSelectMsg& in) { Select(in.row); }
    void Activate(const CtlListActivateMsg& in) { TellActivated<CtlListActivated>(in.row, in.point); }
    void ActivateOther(const CtlListActivateOtherMsg& in) { TellActivated<CtlListActivatedOther>(in.row, in.point); }

private:
    // --- Rows and cells ---

    bool IsRow(int64_t row) const { return row >= 0 && row < static_cast<int64_t>(m_rows.Count()); }
    int32_t HeaderRows() const { return FrTestStyle(Frame(), CTL_LIST_HEADER) ? 1 : 0; }
    bool IsScrolledPast(int32_t row) const { return row >= HeaderRows() && row - HeaderRows() < m_first; }
    int32_t DataRows() const { return std::max(static_cast<int32_t>(m_rows.Count()) - HeaderRows(), 0); }
    int32_t IndexOf(const CtlListRowRef& row, int32_t before) const
    {
        if (IsRow(before) && m_rows[before] == row)
            return before;
        const auto found = std::ranges::find(m_rows, row);
        return found == m_rows.end() ? CTL_LIST_NONE : static_cast<int32_t>(found - m_rows.begin());
    }
    uint32_t ColumnOf(uint32_t column) const { return m_columns.Count() == 1 ? 0 : column; }
    template <typename Visit>
    void VisitCells(CtlListCellId id, Visit&& visit) const;

    void End(int32_t row);
    void EndFrom(int32_t first);
    void OnRows();      // there are others
    void OnSizes();     // they need another room
    uint32_t Await(CtlListCell& cell);

    // --- Places ---

    CtlListLook GetLook() const { return FrSendMessage(Frame(), CtlListLookMsg{}); }
    bool IsFromBelow() const { return FrTestStyle(Frame(), CTL_LIST_FROM_BELOW); }
    FrArea FindContent(const CtlListLook& look) const;

    FrArea MeasureCell(int32_t row, size_t column, FrArea limit) const;
    float GetHeight(int32_t row) const;
    int32_t CountFitting(int32_t last, const CtlListLook& look) const;
    void UpdatePage(const CtlListLook& look);

    // Calls visit(row, y, height) for each row that is seen, the header first.
    template <typename Visit>
    void VisitShown(const CtlListLook& look, Visit&& visit) const;
    int32_t CountShown() const;

    struct Span
    {
        float start, length;
    };
    Span FindColumn(size_t column, const CtlListLook& look) const;
    CtlListCellId FindCell(Vec2 point) const;

    // --- Drawing ---

    void DrawSelection(float y, float height, const CtlListLook& look) const;
    void DrawRow(CtlListRow& row, int32_t index, float y, float height, const CtlListLook& look) const;
    void DrawCell(CtlListCell& cell) const;
    static FrTextLayoutRequest Request(const CtlListCell& cell, FrArea room, Vec2& pen);

    // --- Scrolling and selecting ---

    void SetFirst(int64_t first);
    void ScrollBy(int32_t rows) { SetFirst(int64_t{m_first} + (IsFromBelow() ? -rows : rows)); }
    void TellBar() const
    {
        const int32_t position = IsFromBelow() ? std::max(DataRows() - m_page - m_first, 0) : m_first;
        FrSendMessage(Child(CTL_LIST_BAR), CtlScrollPositionMsg{position});
    }
    void Show(int32_t row);
    void Select(int32_t row);
    void SelectByUser(int32_t row)
    {
        Select(row);
        if (!FrTestStyle(Frame(), CTL_LIST_NO_SELECTION))
            FrNotifyParent(Frame(), CtlListSelected{m_selected});
    }
    int32_t FindEnabled(int32_t row, int32_t step) const;

    void Hover(CtlListCellId cell, Vec2 mouse);
    CtlListCellHit Describe(CtlListCellId id, Vec2 point) const;
    template <typename Note>
    void TellActivated(int32_t row, Vec2 point) const
    {
        if (row == CTL_LIST_NONE)
            row = m_selected;
        if (IsRow(row))
            FrNotifyParent(Frame(), Note{row, FrMapPoint(Frame(), point, FrGetParent(Frame()))});
    }

    Array<float> m_columns;     // their widths, as parts of 1
    Array<CtlListRowRef> m_rows;
    Hash<CtlListCell, &CtlListCell::byCookie, &CtlListCell::cookie> m_awaiting;     // a text
    uint32_t m_lastCookie = 0;
    Owned<HFrameImageList> m_images;

    FrArea m_size;            // of the frame
    FrArea m_content;         // of all columns together, without what lies between them
    float m_barWidth = 0;     // 0 while it is hidden
    int32_t m_page = 1;       // data rows that fit at the end
    int32_t m_first = 0;      // data rows that are scrolled away
    int32_t m_selected = CTL_LIST_NONE;
    CtlListCellId m_hovered;
    std::weak_ptr<CtlListRow> m_pressed;     // last
    Vec2 m_mouse;

    // Which rows the last picture showed: those that have models.
    uint32_t m_picture = 0;
    Array<CtlListRowRef> m_shown, m_shownBefore;
};
