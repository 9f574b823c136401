// Rows of cells in columns, with or without a header, of which one row is selected.
//
// Rows are counted from the top, the header with them. With a single column its number may stay 0.
#pragma once

#include "Ui/BareControls/CtlProtocol.h"

// The parameter is a CtlListColumns.
extern const FrClass CtlListProc;

enum CtlListStyle : uint32_t
{
    CTL_LIST_HEADER = 0x800,     // row 0 stays above
    CTL_LIST_BAR_LEFT = 0x1000,
    CTL_LIST_NO_SELECTION = 0x2000,
    CTL_LIST_FROM_BELOW = 0x4000,
    CTL_LIST_OWNER_DRAWN = 0x8000,     // its parent answers CtlListDrawCell and CtlListMeasureCell
    CTL_LIST_KEEPS_BAR = 0x10000
};

enum CtlListField : uint32_t
{
    CTL_LIST_DATA = 0x1,
    CTL_LIST_STYLE = 0x2,
    CTL_LIST_IMAGES = 0x4,
    CTL_LIST_ROW = 0x8,
    CTL_LIST_VALUE = 0x10,
    CTL_LIST_TEXT = 0x20,
    CTL_LIST_COLOR = 0x40     // the colour and the effects
};
enum CtlListCellStyle : uint32_t
{
    CTL_LIST_CELL_DISABLED = 0x1,
    CTL_LIST_CELL_SINGLE_LINE = 0x2
};

struct CtlListCellDesc
{
    uint32_t fields = 0;     // which of the others count
    std::span<const std::byte> data{};
    uint32_t style = 0;
    std::span<const uint32_t> images{};     // cells of the list's images
    int32_t row = -1;
    uint32_t column = 0;
    uint32_t value = 0;     // the owner's
    CodedText text{};
    uint32_t color = 0;
    uint32_t effects = 0;
};

struct CtlListColumns
{
    std::span<const float> widths{};               // of all but the last one, as parts of 1
    std::span<const CtlListCellDesc> header{};     // a cell for each column
};

// --- Rows of texts, each of which stands for a value ---

// A text for each column, in a new row at the end.
void CtlListAdd(FrameId list, std::initializer_list<CodedText> texts, uint32_t value = 0);
void CtlListClear(FrameId list);                   // the header stays
void CtlListSelect(FrameId list, int32_t row);     // -1: none. Tells nobody
int32_t CtlListGetSelected(FrameId list);          // -1: none
uint32_t CtlListGetValue(FrameId list, int32_t row);

// --- All that a row can have ---

FR_MESSAGE(64, CtlListInsertMsg,
           std::span<const CtlListCellDesc> cells;);     // a row, at the first cell's row or the end
FR_MESSAGE(65, CtlListClearMsg);
FR_MESSAGE(66, CtlListRemoveMsg, int32_t row;);                      // -1: the selected one
FR_MESSAGE(67, CtlListRefreshMsg, int32_t row; int32_t column;);     // measures and draws anew; -1: all
FR_MESSAGE_LIKE(68, CtlListFindMsg, CtlListCellDesc);                // the first row that fits the fields; -1: none
FR_MESSAGE(69, CtlListHitMsg, Vec2 point; int32_t row = -1; int32_t column = -1;);

// All about a cell. What it points to lasts until the next change.
struct CtlListCellInfo
{
    const char16_t* text = u"";     // decoded; empty until it is
    uint32_t style;
    uint32_t value;
    uint32_t color, effects;
    std::span<const uint32_t> images;
    std::span<const std::byte> data;
};
FR_MESSAGE(70, CtlListGetCellMsg, int32_t row; uint32_t column; CtlListCellInfo cell;);     // row -1 when there is none

FR_MESSAGE(71, CtlListGetCountMsg, uint32_t count;);

// Asked of the skin.
struct CtlListLook
{
    const FrClass* bar = nullptr;
    Rect margins{};
    float rowGap = 0, columnGap = 0;
};
FR_MESSAGE_LIKE(72, CtlListLookMsg, CtlListLook);

FR_MESSAGE(73, CtlListGetFirstMsg, uint32_t row;);     // that is seen
FR_MESSAGE(74, CtlListGetSelectedMsg, int32_t row = -1;);
FR_MESSAGE(75, CtlListActivateMsg, int32_t row; Vec2 point;);     // tells CtlListActivated
FR_MESSAGE(76, CtlListMoveMsg, uint32_t from; uint32_t to;);
FR_MESSAGE(77, CtlListActivateOtherMsg, int32_t row; Vec2 point;);     // tells CtlListActivatedOther
FR_MESSAGE(78, CtlListImagesMsg, HFrameImageList images;);
FR_MESSAGE_LIKE(79, CtlListSetCellMsg, CtlListCellDesc);     // a new text without a style ends the old style
FR_MESSAGE(80, CtlListScrollMsg, uint32_t row;);
FR_MESSAGE(81, CtlListBarMsg, const FrClass* skin;);
FR_MESSAGE(82, CtlListSelectMsg, int32_t row;);     // tells nobody
// 83 to 85: CtlDrawTextMsg

constexpr uint32_t CTL_LIST_PART_SELECTION = 1;

// What it tells. Points are in the parent, and in the cell.
struct CtlListCellHit
{
    int32_t row, column;
    uint32_t value;
    Vec2 point, inCell;
};
FR_MESSAGE(6, CtlListDoubleClicked, int32_t row; int32_t column; Vec2 point;);
FR_MESSAGE(7, CtlListRowEnds, uint32_t row;);
FR_MESSAGE_LIKE(8, CtlListPressed, CtlListCellHit, FrArea cell; uint32_t held; uint32_t modifiers;);
FR_MESSAGE(9, CtlListDrawCell, int32_t row; int32_t column; Rect rect; Vec2 position; Array<Owned<HGrModel>> * models;);
FR_MESSAGE(10, CtlListActivated, int32_t row; Vec2 point;);
FR_MESSAGE(11, CtlListMeasureCell, int32_t row; int32_t column; FrArea limit; FrArea size;);
FR_MESSAGE_LIKE(12, CtlListDragEnded, CtlListCellHit, FrDrag* drag;);
FR_MESSAGE_LIKE(13, CtlListDragMoved, CtlListCellHit, FrDrag* drag;);
FR_MESSAGE_LIKE(14, CtlListDropped, CtlListCellHit, FrDrag* drag;);
FR_MESSAGE_LIKE(15, CtlListDraggedOver, CtlListCellHit, FrDrag* drag;);
FR_MESSAGE(16, CtlListActivatedOther, int32_t row; Vec2 point;);
FR_MESSAGE(17, CtlListSelected, int32_t row;);     // also the same one again
FR_MESSAGE_LIKE(18, CtlListHovered, CtlListCellHit);
FR_MESSAGE_LIKE(19, CtlListHoverEnded, CtlListCellHit);
