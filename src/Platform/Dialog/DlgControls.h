// What can stand in a plain dialog. Only what needs an id or changes has one.
#pragma once

#include "Platform/Dialog/Dlg.h"

#include <span>

constexpr uint32_t DLG_FACE = 0xFFD4D0C8;     // of buttons

// A picture that is built into the program: packed blocks of BC1, row by row.
struct DlgImage
{
    int width;
    int height;
    std::span<const uint8_t> packed;
};

DlgControl DlgFill(const OsRect& rect, uint32_t color);
DlgControl DlgFrame(const OsRect& rect, uint32_t color);
DlgControl DlgPattern(const OsRect& rect, std::initializer_list<uint32_t> columns);     // repeated to fill the place
DlgControl DlgPicture(const OsRect& rect, const DlgImage& image);                       // repeated, too
DlgControl DlgShade(const OsRect& rect, const DlgImage& image);     // darkens what is there by the picture

DlgControl DlgText(uint32_t id, const OsRect& rect, uint32_t color, uint32_t textFlags, const char* text);
DlgControl DlgButton(uint32_t id, const OsRect& rect, uint32_t face, const char* label, uint32_t flags = 0);

// The address of a page; its second colour is for while the pointer is over it.
DlgControl DlgLink(uint32_t id, const OsRect& rect, uint32_t color, uint32_t hovered, const char* text);

// One of several lines to choose from; its second colour is for while it has the focus.
DlgControl DlgChoice(uint32_t id, const OsRect& rect, uint32_t color, uint32_t focused, uint32_t textFlags,
                     const char* text);

constexpr uint32_t DLG_BAR_FULL = 4096;
DlgControl DlgBar(uint32_t id, const OsRect& rect, uint32_t color);     // from 0 to DLG_BAR_FULL
DlgControl DlgPercentBar(uint32_t id, const OsRect& rect, uint32_t color, uint32_t labelColor);     // from 0 to 100

// Light that moves over what is there, from the upper left: its value says how far. It only touches colours between
// the two given.
DlgControl DlgShine(uint32_t id, const OsRect& rect, uint32_t peak, uint32_t lower, uint32_t upper);
