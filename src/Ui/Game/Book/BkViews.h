// The four kinds of books, as the window shows them. They hear BkRefreshMsg, and tell what stands in BkPages.h.
#pragma once

#include "Ui/Game/Book/BkPages.h"

extern const FrClass BkViewTurningProc;     // pages that turn under the mouse
extern const FrClass BkView3dProc;          // a cipher book, closed until it has a page
extern const FrClass BkViewGridProc;        // pictures in rows
extern const FrClass BkViewSheetProc;       // a single sheet
