// The layout of a whole interface, as a resize of the window asks for it.

#include "Support/Figure.h"
#include "Ui/Frame/FrInt.h"

namespace
{
constexpr uint32_t WINDOWS = 18, PANELS = 10, ROWS_IN_PANEL = 10;     // 1,998 frames
constexpr double FRAME_MS = 1000.0 / 60;

// Places its children from the top down, each as high as it needs to be.
class Column : public CtlInstance
{
public:
    void Arrange(FrRoom& in)
    {
        Margins room(in);
        room.Inset(MARGINS_LEFT | MARGINS_RIGHT | MARGINS_TOP | MARGINS_BOTTOM, 2);
        for (uint32_t child = 0; child < PANELS; ++child)
            room.Place(Child(child), MARGINS_TOP | MARGINS_FILL_WIDTH | MARGINS_CUT_HEIGHT);
    }
};
constexpr FrRow<Column> COLUMN_ROWS[] = {
    FrOn<FrLayoutMsg, &Column::Arrange>,
    FrOn<FrMeasureMsg, &Column::Arrange>,
};
constinit const FrClass COLUMN = {.rows = COLUMN_ROWS};

class Row : public CtlInstance
{
public:
    void Measure(FrMeasureMsg& in) { in.needed = {50, 5}; }
};
constexpr FrRow<Row> ROW_ROWS[] = {FrOn<FrMeasureMsg, &Row::Measure>};
constinit const FrClass ROW = {.rows = ROW_ROWS};

void Resize(ImgSize window)
{
    FrSetScreenSize(window);
    FrRectResetAll();
    FrLayoutPending();
}
}

BENCH(Layout)
{
    FrCreateRoot();
    FrameId last{};
    for (uint32_t i = 0; i < WINDOWS; ++i)
    {
        const FrameId window = FrCreate(FR_ROOT, {.id = i, .proc = &COLUMN, .style = FR_STYLE_WINDOW});
        FrSetPlacementEx(window, {0, 0, 300, 700}, FR_ANCHOR_RIGHT | FR_ANCHOR_TOP);
        for (uint32_t panel = 0; panel < PANELS; ++panel)
        {
            const FrameId column = FrCreate(window, {.id = panel, .proc = &COLUMN});
            for (uint32_t row = 0; row < ROWS_IN_PANEL; ++row)
                last = FrCreate(column, {.id = row, .proc = &ROW});
        }
    }
    Resize({1024, 768});
    Require(FrGetSize(last).height == 5 && FrGetSize(last).width == 292, "everything has its place");

    bool isWide = false;
    const double ms = 1000 * SecondsPerCall([&] { Resize({(isWide = !isWide) ? 1920u : 1600u, 1080}); }, 0.2);
    PrintFigure("2,000 frames laid out after a resize", ms, FRAME_MS, "ms", ms / FRAME_MS, 0.1, Better::LOWER);
    FrDestroyRoot();
}
