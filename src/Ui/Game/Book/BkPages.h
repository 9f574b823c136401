// Both sides of an open book, as frames of 256 by 450. What the player does there goes to the view.
#pragma once

#include "Ui/Frame/Frame.h"

// The parameter is the page: its picture, and then its text.
extern const FrClass BkPageInfoPanelProc;
extern const FrClass BkPageTextPanelProc;

struct BkTocRange     // of pages; without any the description of the book stands there
{
    uint32_t first = 1, end = 1;
    bool isRight = false;
};
extern const FrClass BkTocProc;     // the parameter is a BkTocRange
extern const FrClass BkTocRowProc;     // a page of them, by its number

// The picture of a page.
struct BkPicture
{
    uint32_t page = 0;
    bool isLarge = false;
    bool isFramed = false;
    bool isOffered = false;     // the player has it at hand: then it isn't grey, though it is missing
};
extern const FrClass BkPagePictureProc;

extern const FrClass BkClipProc;     // shows only a part of what lies in it

FR_MESSAGE(64, BkRefreshMsg);     // the book or what the player carries has changed

FR_MESSAGE(6, BkInsertWanted, uint32_t page;);
FR_MESSAGE(7, BkActionWanted);
FR_MESSAGE(8, BkRemoveWanted, uint32_t page;);
FR_MESSAGE(9, BkPageWanted, uint32_t page;);
FR_MESSAGE(10, BkCloseWanted);
