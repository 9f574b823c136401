// Square slots in as many columns as suit the room: a row in a wide window, a column in a tall one, else a block.
#pragma once

#include "Ui/Frame/FrMsg.h"

struct GmGrid
{
    uint32_t columns = 1, rows = 1;
    float cell = 0;     // its width and height
    float step = 0;     // from one to the next: less than a cell where they overlap

    FrArea Size() const;
    Rect Cell(uint32_t index, float height) const;     // from the upper row down, in a window of that height
};

// The count is a power of two. The overlap is a part of the cell.
GmGrid GmGridFit(uint32_t count, FrArea room, bool isRow = false, float overlap = 0);
