#include "Ui/BareControls/CtlList.h"

#include "BareControls/ControlsFixture.h"
#include "Ui/BareControls/CtlScroll.h"

#include <map>
#include <random>

namespace
{
constexpr float WIDTH = 200, HEIGHT = 100, ROW = 20;     // of the list; five rows fit

// The owner of lists that it draws itself: rows are as high as their user value says, or ROW.
class CtlListTest : public ControlsTest
{
protected:
    CtlListTest()
    {
        ControlsWindow::s_onNote = [this](const FrNotifyMsg& in) { Hear(in); };
    }

    void Hear(const FrNotifyMsg& in)
    {
        if (auto* cell = in.As<CtlListMeasureCell>())
        {
            const uint32_t height = GetCell(in.frame, cell->row).cell.value;
            cell->size = {10, height ? static_cast<float>(height) : ROW};
        }
        else if (const auto* drawn = in.As<CtlListDrawCell>())
            m_drawn[drawn->row] = drawn->position.y;
        else
            m_notes += in.type->name + std::string(" ");
    }
    std::string TakeNotes() { return std::exchange(m_notes, {}); }

    static CtlListGetCellMsg GetCell(FrameId list, int32_t row, uint32_t column = 0)
    {
        return FrSendMessage(list, CtlListGetCellMsg{row, column});
    }
    static int32_t GetSelected(FrameId list) { return FrSendMessage(list, CtlListGetSelectedMsg{}).row; }
    static uint32_t GetCount(FrameId list) { return FrSendMessage(list, CtlListGetCountMsg{}).count; }
    static void AddRow(FrameId list, uint32_t value, uint32_t style = 0, int32_t row = -1)
    {
        const CtlListCellDesc cell = {
            .fields = CTL_LIST_VALUE | CTL_LIST_STYLE | CTL_LIST_ROW, .style = style, .row = row, .value = value};
        FrSendMessage(list, CtlListInsertMsg{{&cell, 1}});
    }

    FrameId AddDrawn(uint32_t rows, uint32_t style = 0)
    {
        const CtlListCellDesc header{};
        const CtlListColumns columns = {{}, {&header, 1}};
        const FrameId list = FrCreate(
            m_window,
            {.id = m_nextId++, .proc = &CtlListProc, .style = style | CTL_LIST_OWNER_DRAWN, .parameter = columns});
        while (GetCount(list) < rows)     // as windows do, before it has a place
            AddRow(list, 0);
        FrSetPlacement(list, {0, 0, WIDTH, HEIGHT});
        Draw(list);
        return list;
    }
    // The rows that are seen, and how high they stand.
    std::map<int32_t, float> Draw(FrameId list)
    {
        m_drawn.clear();
        FrInvalidate(list);
        Show();
        return m_drawn;
    }

    std::map<int32_t, float> m_drawn;
    std::string m_notes;
};

FrameId BarOf(FrameId list)
{
    return FrGetChild(list, 0);
}
}

// --- Which rows are seen, and where ---

TEST_F(CtlListTest, RowsAreStackedFromTheirEdge)
{
    struct Case
    {
        uint32_t style;
        uint32_t first;
        std::map<int32_t, float> drawn;
    };
    const Case cases[] = {
        {0, 0, {{0, 80}, {1, 60}, {2, 40}, {3, 20}, {4, 0}}},
        {0, 100, {{3, 80}, {4, 60}, {5, 40}, {6, 20}, {7, 0}}},
        {CTL_LIST_HEADER, 0, {{0, 80}, {1, 60}, {2, 40}, {3, 20}, {4, 0}}},
        {CTL_LIST_HEADER, 2, {{0, 80}, {3, 60}, {4, 40}, {5, 20}, {6, 0}}},
        {CTL_LIST_HEADER, 100, {{0, 80}, {4, 60}, {5, 40}, {6, 20}, {7, 0}}},
        {CTL_LIST_FROM_BELOW, 0, {{0, 0}, {1, 20}, {2, 40}, {3, 60}, {4, 80}}},
        {CTL_LIST_FROM_BELOW, 100, {{3, 0}, {4, 20}, {5, 40}, {6, 60}, {7, 80}}},
    };
    for (const Case& test : cases)
    {
        SCOPED_TRACE(std::to_string(test.style) + " from " + std::to_string(test.first));
        const FrameId list = AddDrawn(8, test.style);
        FrSendMessage(list, CtlListScrollMsg{std::min(test.first, 7u)});
        EXPECT_EQ(Draw(list), test.drawn);
        for (const auto& [row, y] : test.drawn)
            for (const float inside : {0.5f, ROW - 0.5f})
                EXPECT_EQ(FrSendMessage(list, CtlListHitMsg{{5, y + inside}}).row, row);
        EXPECT_EQ(FrSendMessage(list, CtlListHitMsg{{5, HEIGHT + 1}}).row, -1);
        FrDestroy(list);
    }
}

// Whoever reads goes on reading when rows come and go above.
TEST_F(CtlListTest, WhatIsSeenStaysWhenRowsComeAndGoBeforeIt)
{
    const FrameId list = AddDrawn(12, CTL_LIST_HEADER);
    EXPECT_EQ(std::next(Draw(list).begin())->first, 1) << "filling it scrolls nothing";
    FrSendMessage(list, CtlListScrollMsg{4});
    const int32_t seen = std::next(Draw(list).begin())->first;
    for (const int32_t added : {1, seen + 3})     // the second one is in sight
        AddRow(list, 0, 0, added);
    EXPECT_EQ(std::next(Draw(list).begin())->first, seen + 1);
    FrSendMessage(list, CtlListRemoveMsg{1});
    EXPECT_EQ(std::next(Draw(list).begin())->first, seen);
}

TEST_F(CtlListTest, ABarComesWithTheRowThatNeedsIt)
{
    const FrameId list = AddDrawn(5);
    EXPECT_FALSE(FrIsShown(BarOf(list)));
    AddRow(list, 0);
    Show();
    EXPECT_TRUE(FrIsShown(BarOf(list)));
    const CtlScrollInfo info = CtlScrollGetRange(BarOf(list));
    EXPECT_EQ(info.page, 5u);
    EXPECT_EQ(info.maximum, 5);
    EXPECT_GT(FrMapPoint(BarOf(list), {0, 0}, list).x, WIDTH - 20);
    EXPECT_EQ(FrGetSize(BarOf(list)).height, HEIGHT);
    FrSendMessage(list, CtlListRemoveMsg{0});
    Show();
    EXPECT_FALSE(FrIsShown(BarOf(list)));

    for (const uint32_t rows : {0, 1})
        EXPECT_FALSE(FrIsShown(BarOf(AddDrawn(rows)))) << rows;
    EXPECT_TRUE(FrIsShown(BarOf(AddDrawn(1, CTL_LIST_KEEPS_BAR))));
    EXPECT_EQ(FrMapPoint(BarOf(AddDrawn(9, CTL_LIST_BAR_LEFT)), {0, 0}, m_window).x, 0);
}

// Rows of other heights: what is seen is never cut off, and the last row can always be reached.
TEST_F(CtlListTest, ScrollsThroughRowsOfAllHeights)
{
    std::mt19937 random(1);
    for (const uint32_t style : {0u, uint32_t{CTL_LIST_HEADER}, uint32_t{CTL_LIST_FROM_BELOW}})
    {
        SCOPED_TRACE(style);
        const FrameId list = AddDrawn(0, style);
        for (uint32_t i = 0; i < 30; ++i)
            AddRow(list, 5 + random() % 60);
        const auto last = static_cast<int32_t>(GetCount(list)) - 1;
        for (int32_t i = 0; i < 100; ++i)
        {
            const int32_t row = static_cast<int32_t>(random() % 30) + (style == CTL_LIST_HEADER);
            FrSendMessage(list, CtlListSelectMsg{row});
            const std::map<int32_t, float> drawn = Draw(list);
            ASSERT_TRUE(drawn.contains(row)) << row;
            for (const auto& [index, y] : drawn)
            {
                ASSERT_GE(y, -0.5f);
                ASSERT_LE(y + static_cast<float>(GetCell(list, index).cell.value), HEIGHT + 0.5f);
            }
        }
        FrSendMessage(list, CtlListScrollMsg{static_cast<uint32_t>(last)});
        EXPECT_TRUE(Draw(list).contains(last));
        EXPECT_EQ(CtlScrollGetRange(BarOf(list)).position == 0, style == CTL_LIST_FROM_BELOW);
        FrDestroy(list);
    }
}

TEST_F(CtlListTest, TheBarAndTheWheelScroll)
{
    struct Case
    {
        CtlScrollBy by;
        uint32_t first, firstFromBelow;
    };
    constexpr Case CASES[] = {{{1, 0}, 11, 9}, {{-1, 0}, 9, 11}, {{0, 1}, 14, 6}, {{0, -1}, 4, 16}};
    for (const uint32_t style : {0u, uint32_t{CTL_LIST_FROM_BELOW}})
    {
        const FrameId list = AddDrawn(30, style);
        const auto getFirst = [&] { return FrSendMessage(list, CtlListGetFirstMsg{}).row; };
        for (const Case& test : CASES)
        {
            FrSendMessage(list, CtlListScrollMsg{10});
            FrNotifyParent(BarOf(list), test.by);
            EXPECT_EQ(getFirst(), style ? test.firstFromBelow : test.first);
        }
        FrSendMessage(list, CtlListScrollMsg{10});
        FrSendMessage(list, FrWheelMsg{{}, 1});
        EXPECT_EQ(getFirst(), style ? 11u : 9u);
        for (const int32_t position : {0, 3, 25})
        {
            FrNotifyParent(BarOf(list), CtlScrollTo{position});
            EXPECT_EQ(getFirst(), static_cast<uint32_t>(style ? 25 - position : position));
            EXPECT_EQ(CtlScrollGetRange(BarOf(list)).position, position);
        }
    }
}

// --- Selecting ---

TEST_F(CtlListTest, KeysPassDisabledRows)
{
    const FrameId list = AddDrawn(0);
    for (const char disabled : std::string_view("xx..x.x"))
        AddRow(list, 0, (disabled == 'x') * CTL_LIST_CELL_DISABLED);
    struct Case
    {
        uint32_t key;
        int32_t selected;
    };
    constexpr Case CASES[] = {{KEY_A, -1},   {KEY_DOWN, 2}, {KEY_RIGHT, 3}, {KEY_DOWN, 5},
                              {KEY_DOWN, 5}, {KEY_UP, 3},   {KEY_LEFT, 2},  {KEY_UP, 2}};
    for (const Case& test : CASES)
    {
        TakeNotes();
        FrSendMessage(list, FrKeyDownMsg{{test.key}});
        EXPECT_EQ(GetSelected(list), test.selected);
        EXPECT_EQ(TakeNotes(), "CtlListSelected ");
    }
    FrSendMessage(list, CtlListSelectMsg{-1});
    FrSendMessage(list, FrKeyDownMsg{{KEY_UP}});
    EXPECT_EQ(GetSelected(list), 5);
}

TEST_F(CtlListTest, TellsWhatTheMouseDoes)
{
    const FrameId list = AddDrawn(3);
    AddRow(list, 0, CTL_LIST_CELL_DISABLED);
    Draw(list);
    TakeNotes();
    Move(5, 70);
    EXPECT_EQ(TakeNotes(), "CtlListHovered ");
    Move(5, 50);
    EXPECT_EQ(TakeNotes(), "CtlListHoverEnded CtlListHovered ");
    Down();
    EXPECT_EQ(TakeNotes(), "CtlListSelected CtlListPressed ");
    EXPECT_EQ(GetSelected(list), 2);
    Up();
    EXPECT_EQ(TakeNotes(), "CtlListActivated ");
    Move(5, 30);
    TakeNotes();
    Down();
    EXPECT_EQ(TakeNotes(), "") << "it is disabled";
    EXPECT_EQ(GetSelected(list), 2);
    Up();
    Move(500, 500);
    EXPECT_EQ(TakeNotes(), "CtlListActivated CtlListHoverEnded ");

    const FrPressMsg second = {{OsMouseButton::LEFT, 5, 90, 0, 1, true, true}};
    FrSendMessage(list, second);
    EXPECT_EQ(TakeNotes(), "CtlListSelected CtlListPressed ") << "the first click met another row";
    FrSendMessage(list, second);
    EXPECT_EQ(TakeNotes(), "CtlListSelected CtlListDoubleClicked ");
    FrSendMessage(list, FrPressMsg{{OsMouseButton::RIGHT, 5, 90, 0, 4, false, true}});
    FrSendMessage(list, FrReleaseMsg{{OsMouseButton::RIGHT, 5, 90, 0, 0, false, true}});
    EXPECT_EQ(TakeNotes(), "CtlListSelected CtlListActivatedOther ");
    EXPECT_EQ(GetSelected(list), 0);

    FrSendMessage(AddDrawn(3, CTL_LIST_NO_SELECTION), FrPressMsg{{OsMouseButton::LEFT, 5, 90, 0, 1, false, true}});
    EXPECT_EQ(TakeNotes(), "CtlListPressed ");
}

TEST_F(CtlListTest, AnotherRowTakesThePlaceOfASelectedOne)
{
    struct Case
    {
        const char* disabled;     // x
        int32_t removed, selected;
    };
    constexpr Case CASES[] = {{".....", 2, 2}, {".....", 4, 3},  {"..xx.", 4, 1}, {"...x.", 2, 1},
                              {"xx.x.", 2, 3}, {"xx.xx", 2, -1}, {".", 0, -1}};
    for (const Case& test : CASES)
    {
        SCOPED_TRACE(test.disabled + std::to_string(test.removed));
        const FrameId list = AddDrawn(0);
        for (const char* row = test.disabled; *row; ++row)
            AddRow(list, 0, (*row == 'x') * CTL_LIST_CELL_DISABLED);
        FrSendMessage(list, CtlListSelectMsg{test.removed});
        TakeNotes();
        FrSendMessage(list, CtlListRemoveMsg{-1});
        EXPECT_EQ(GetSelected(list), test.selected);
        EXPECT_EQ(TakeNotes(), "CtlListRowEnds CtlListSelected ");
        FrDestroy(list);
    }
}

// --- Rows and cells ---

TEST_F(CtlListTest, KeepsItsRowsInOrder)
{
    std::mt19937 random(2);
    const FrameId list = AddDrawn(0);
    std::vector<uint32_t> rows;
    uint32_t selected = 0;     // its value; 0 none
    for (uint32_t value = 1; value < 3000; ++value)
    {
        const auto any = [&] { return static_cast<int32_t>(random() % rows.size()); };
        const uint32_t what = random() % 8;
        if (rows.empty() || what < 3)
        {
            const auto at = static_cast<int32_t>(random() % (rows.size() + 1));
            AddRow(list, value, 0, at);
            rows.insert(rows.begin() + at, value);
        }
        else if (what == 3)
        {
            const int32_t from = any(), to = any();
            FrSendMessage(list, CtlListMoveMsg{static_cast<uint32_t>(from), static_cast<uint32_t>(to)});
            const uint32_t moved = rows[from];
            rows.erase(rows.begin() + from);
            rows.insert(rows.begin() + to, moved);
        }
        else if (what == 4)
        {
            const int32_t row = any();
            FrSendMessage(list, CtlListSelectMsg{row});
            selected = rows[row];
        }
        else if (what < 7)
        {
            const int32_t row = any();
            const bool wasSelected = rows[row] == selected;
            FrSendMessage(list, CtlListRemoveMsg{row});
            rows.erase(rows.begin() + row);
            if (wasSelected)
                selected = rows.empty() ? 0 : rows[std::min<size_t>(row, rows.size() - 1)];
        }
        else if (random() % 20 == 0)
        {
            FrSendMessage(list, CtlListClearMsg{});
            rows.clear();
            selected = 0;
        }

        ASSERT_EQ(GetCount(list), rows.size());
        for (size_t row = 0; row < rows.size(); ++row)
            ASSERT_EQ(GetCell(list, static_cast<int32_t>(row)).cell.value, rows[row]);
        const CtlListGetCellMsg cell = GetCell(list, -1);
        ASSERT_EQ(cell.row < 0 ? 0 : cell.cell.value, selected);
        if (value % 50 == 0)
            Show();
    }
}

TEST_F(CtlListTest, CellsKeepWhatTheyAreGiven)
{
    constexpr float WIDTHS[] = {0.25f, 0.5f};
    const FrameId list = Add(CtlListProc, {0, 0, WIDTH, HEIGHT}, 0, CtlListColumns{WIDTHS});
    uint32_t images[] = {7, 8};
    std::byte data[] = {std::byte{1}, std::byte{2}};
    const CtlListCellDesc full = {.fields =
                                      CTL_LIST_DATA | CTL_LIST_IMAGES | CTL_LIST_VALUE | CTL_LIST_TEXT | CTL_LIST_COLOR,
                                  .data = data,
                                  .images = images,
                                  .value = 5,
                                  .text = Coded(0),
                                  .color = 0xFF123456,
                                  .effects = 16};
    const CtlListCellDesc cells[] = {{}, full, {}};
    FrSendMessage(list, CtlListInsertMsg{cells});
    FrSendMessage(list, CtlListInsertMsg{cells});
    images[0] = 0;
    data[0] = {};

    const CtlListCellInfo cell = GetCell(list, 1, 1).cell;
    EXPECT_EQ(std::u16string_view(cell.text), u"Bridge");
    EXPECT_EQ(cell.images[0], 7u);
    EXPECT_EQ(cell.data[0], std::byte{1});
    EXPECT_EQ(cell.color, 0xFF123456);
    EXPECT_EQ(GetCell(list, 2, 1).row, -1);

    // A search asks for the fields that it names, and for the beginning of lists.
    const auto find = [&](CtlListCellDesc wanted)
    {
        wanted.column = 1;
        return FrSendMessage(list, CtlListFindMsg{wanted}).row;
    };
    FrSendMessage(list, CtlListSetCellMsg{{.fields = CTL_LIST_VALUE, .row = 0, .column = 1, .value = 6}});
    constexpr uint32_t FIRST_IMAGE[] = {7};
    EXPECT_EQ(find({.fields = CTL_LIST_IMAGES, .images = FIRST_IMAGE}), 0);
    EXPECT_EQ(find({.fields = CTL_LIST_VALUE | CTL_LIST_TEXT, .value = 5, .text = Coded(0)}), 1);
    EXPECT_EQ(find({.fields = CTL_LIST_TEXT, .text = Coded(1)}), -1);
    for (const int32_t row : {1, 0, 2})
        EXPECT_EQ(find({.fields = CTL_LIST_VALUE | CTL_LIST_ROW, .row = row, .value = 5}), row == 1 ? 1 : -1);

    // A new text makes it an ordinary cell again.
    FrSendMessage(list, CtlListSetCellMsg{{.fields = CTL_LIST_STYLE, .style = CTL_LIST_CELL_DISABLED, .row = 0}});
    EXPECT_EQ(GetCell(list, 0).cell.style, uint32_t{CTL_LIST_CELL_DISABLED});
    FrSendMessage(list, CtlListSetCellMsg{{.fields = CTL_LIST_TEXT, .row = 0, .text = Coded(1)}});
    EXPECT_EQ(GetCell(list, 0).cell.style, 0u);
}

TEST_F(CtlListTest, LateTextsComeToTheirCells)
{
    const FrameId list = Add(CtlListProc, {0, 0, WIDTH, HEIGHT});
    const auto add = [&](uint32_t text)
    {
        const CtlListCellDesc cell = {.fields = CTL_LIST_TEXT, .text = Coded(text)};
        FrSendMessage(list, CtlListInsertMsg{{&cell, 1}});
    };
    const auto textOf = [&](int32_t row) { return std::u16string(GetCell(list, row).cell.text); };
    const auto heightOf = [&] { return FrMeasure(list).height; };
    Context().language = LANGUAGE_GERMAN;
    add(0);
    add(0);
    EXPECT_EQ(heightOf(), 6) << "two separators";
    FrSendMessage(list, CtlListRemoveMsg{0});
    Context().language = LANGUAGE_ENGLISH;
    FrSendMessage(list, CtlListSetCellMsg{{.fields = CTL_LIST_TEXT, .row = 0, .text = Coded(1)}});
    EXPECT_EQ(textOf(0), u"Valley");
    Arrive(u"Br\u00FCcke");
    EXPECT_EQ(textOf(0), u"Valley");
    EXPECT_EQ(heightOf(), FrGetFontHeight(list));

    Context().language = LANGUAGE_GERMAN;
    FrBroadcast(FrFontTableMsg{});
    EXPECT_EQ(textOf(0), u"");
}

// --- An owner that does what it likes ---

TEST_F(CtlListTest, MayEndOrBeEmptiedInEachOfItsNotes)
{
    const auto use = [this](FrameId list)
    {
        Move(5, 50);
        Down();
        Up();
        Move(5, 90);
        FrSendMessage(list, FrPressMsg{{OsMouseButton::LEFT, 5, 90, 0, 1, true, true}});
        FrSendMessage(list, FrKeyDownMsg{{KEY_DOWN}});
        FrSendMessage(list, CtlListRemoveMsg{-1});
        FrDrag drag{};
        drag.x = drag.y = 5;
        FrSendMessage(list, FrDragOverMsg{drag});
        Draw(list);
        FrSendMessage(list, CtlListClearMsg{});
    };
    uint32_t notes = 0;
    ControlsWindow::s_onNote = [&](const FrNotifyMsg& in)
    {
        Hear(in);
        ++notes;
    };
    use(AddDrawn(8));
    const uint32_t all = notes;
    ASSERT_GT(all, 50u);
    for (const bool isDestroyed : {true, false})
        for (uint32_t fatal = 1; fatal <= all; ++fatal)
        {
            notes = 0;
            ControlsWindow::s_onNote = [&](const FrNotifyMsg& in)
            {
                Hear(in);
                if (++notes != fatal)
                    return;
                if (isDestroyed)
                    FrDestroy(in.frame);
                else
                    FrSendMessage(in.frame, CtlListClearMsg{});
            };
            const FrameId list = AddDrawn(8);
            use(list);
            FrDestroy(list);
        }
}
