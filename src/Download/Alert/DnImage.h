// The pictures of plain dialogs, which are built into the program. data/pictures/dialogs describes them.
#pragma once

#include "Platform/Dialog/DlgControls.h"

constexpr int DN_WINDOW_WIDTH = 512;
constexpr int DN_WINDOW_HEIGHT = 360;

const DlgImage& DnImageGetStrip();
const DlgImage& DnImageGetSmall();
const DlgImage& DnImageGetTile();
const DlgImage& DnImageGetBanner();     // of the window's whole size in traditional Chinese

// A place for it in the middle of the rectangle, as far as the window has room.
OsRect DnImageCenter(const DlgImage& image, const OsRect& rect);
