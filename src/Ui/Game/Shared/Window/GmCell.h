// Pictures from sheets that fill a rectangle, whatever their own size is.
#pragma once

#include "Ui/GameControls/UiArt.h"

// The upper edge of the part is 0, the lower one 1.
HGrModel GmCellAdd(FrameId frame, const UiArt& art, uint32_t cell, const Rect& rect, uint32_t layer, float part = 1);
Owned<HGrModel> GmCellMake(const UiArt& art, uint32_t cell, const Rect& rect);     // to be dragged

// For buttons in menus whose signs are other ones than usual: paints the part that a UiCtlMenuToggleProc asks for.
FrFlow GmCellPaintToggle(FrameId frame, FrPaintMsg& in, const UiArt& signs, uint32_t on, uint32_t off);

// The sign of a key, for those that have one: digits, also those of the pad, and F1 to F12.
void GmCellAddKey(FrameId frame, uint32_t key, const Rect& rect, uint32_t layer);
