// What a plain dialog draws on: a bitmap of 24 bits a pixel, with a few routines for it.
//
// Colours are ARGB words and blended by their alpha. Whatever lies outside the bitmap isn't drawn. A canvas lives only
// while its dialog paints.
#pragma once

#include "Platform/Os/OsWindow.h"

#include <algorithm>
#include <array>

constexpr uint32_t DLG_BLACK = 0xFF000000;
constexpr uint32_t DLG_WHITE = 0xFFFFFFFF;

// How a text looks. The first five are those of OsWindowTextFlags.
enum DlgTextFlags : uint32_t
{
    DLG_TEXT_CENTRE = OS_TEXT_CENTRE,
    DLG_TEXT_RIGHT = OS_TEXT_RIGHT,
    DLG_TEXT_MIDDLE = OS_TEXT_MIDDLE,
    DLG_TEXT_BOTTOM = OS_TEXT_BOTTOM,
    DLG_TEXT_WRAP = OS_TEXT_WRAP,
    DLG_TEXT_BOLD = 0x20,
    DLG_TEXT_UNDERLINED = 0x40,     // wins over bold
    DLG_TEXT_LARGE = 0x80,
    DLG_TEXT_HUGE = 0x100
};

constexpr size_t DLG_FONTS = 9;     // three sizes, each normal, bold and underlined

struct DlgCanvas
{
    uint8_t* pixels;     // blue first, the top row first
    int width;
    int height;
    OsWindow* owner;
    std::array<uint32_t, DLG_FONTS> fonts;
};

constexpr int RectWidth(const OsRect& rect)
{
    return rect.right - rect.left;
}
constexpr int RectHeight(const OsRect& rect)
{
    return rect.bottom - rect.top;
}
constexpr OsRect RectInset(const OsRect& rect, int by)
{
    return {rect.left + by, rect.top + by, rect.right - by, rect.bottom - by};
}

// Calls draw(pixel, x, y) for each pixel of the rectangle that there is.
template <typename Draw>
void CanvasVisit(const DlgCanvas& canvas, const OsRect& rect, Draw draw)
{
    constexpr int BYTES_PER_PIXEL = 3;
    const int right = std::min<int>(rect.right, canvas.width);
    const int bottom = std::min<int>(rect.bottom, canvas.height);
    for (int y = std::max<int>(rect.top, 0); y < bottom; ++y)
        for (int x = std::max<int>(rect.left, 0); x < right; ++x)
            draw(canvas.pixels + (y * canvas.width + x) * BYTES_PER_PIXEL, x, y);
}

void CanvasFill(DlgCanvas& canvas, uint32_t color, const OsRect& rect);
void CanvasFrame(DlgCanvas& canvas, uint32_t color, const OsRect& rect, int thickness);
void CanvasDottedRect(DlgCanvas& canvas, uint32_t color, const OsRect& rect);

struct CanvasEdges
{
    int light;           // thickness at the top and on the left
    int dark;            // at the bottom and on the right
    int lightOffset;     // what is added to each channel of the face there
    int darkOffset;
};
void CanvasBevel(DlgCanvas& canvas, uint32_t face, const OsRect& rect, const CanvasEdges& edges);

void CanvasText(DlgCanvas& canvas, uint32_t color, const OsRect& rect, uint32_t textFlags, const char* text);
uint32_t CanvasFontFor(const DlgCanvas& canvas, uint32_t textFlags);
int CanvasFontHeight(const DlgCanvas& canvas, uint32_t textFlags);
int CanvasTextWidth(const DlgCanvas& canvas, uint32_t textFlags, const char* text);
