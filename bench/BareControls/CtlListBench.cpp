// A column list is scrolled by a row, beside laying out the texts of the rows that it shows.

#include "Graphics/Core/EvtGr.h"
#include "Support/BenchDevice.h"
#include "Support/BenchText.h"
#include "Support/Figure.h"
#include "Ui/BareControls/CtlList.h"
#include "Ui/Frame/FrInt.h"

namespace
{
constexpr uint32_t ROWS = 10'000, COLUMNS = 3;
constexpr Rect PLACE = {0, 0, 600, 600};
constexpr std::u16string_view WORDS = u"A traveller who crossed a wide valley";

FrameId MakeList()
{
    constexpr float WIDTHS[COLUMNS - 1] = {0.4f, 0.3f};
    const FrameId list = FrCreate(FR_ROOT, {.proc = &CtlListProc, .parameter = CtlListColumns{WIDTHS}});
    FrSetPlacement(list, PLACE);
    const CtlListCellDesc cell = {
        .fields = CTL_LIST_TEXT | CTL_LIST_STYLE, .style = CTL_LIST_CELL_SINGLE_LINE, .text = TextId{0}};
    const CtlListCellDesc cells[COLUMNS] = {cell, cell, cell};
    for (uint32_t row = 0; row < ROWS; ++row)
        FrSendMessage(list, CtlListInsertMsg{cells});
    return list;
}
}

BENCH(ListScroll)
{
    const BenchDevice device;
    FrInit(device.device.get());
    FrSetScreenSize({1920, 1080});
    BenchSetText(WORDS);

    const FrameId list = MakeList();
    FrLayoutPending();
    FrContentUpdate(0);
    const auto shown = static_cast<uint32_t>(PLACE.y1 / FrGetFontHeight(list)) - 1;
    uint32_t first = 0;
    const auto ours = [&]
    {
        first = first + 1 < ROWS / 2 ? first + 1 : 0;
        FrSendMessage(list, CtlListScrollMsg{first});
        FrLayoutPending();
        FrContentUpdate(0);
    };
    Array<Owned<HGrModel>> models;
    const auto rival = [&]
    {
        models.Clear();
        for (uint32_t i = 0; i < shown * COLUMNS; ++i)
            FrTextLayout(list, {.text = WORDS, .rect = {0, 0, 200, 20}, .flags = FR_TEXT_SINGLE_LINE}, &models);
    };
    ours();
    Require(FrSendMessage(list, CtlListGetFirstMsg{}).row == first, "the list is scrolled");
    Require(FrSendMessage(list, CtlListHitMsg{{5, FrGetFontHeight(list)}}).row > int32_t(shown / 2),
            "the list is full");
    CompareSpeed("a column list of 10,000 rows, scrolled by one, against the layout of its texts", 0.5, ours, rival);

    models.Clear();
    FrShutdown();
    EvtGrReleaseDevice();
}
