#include "Platform/Dialog/DlgCanvas.h"

#include <cstdlib>

namespace
{
constexpr uint8_t Channel(uint32_t color, int channel)     // 0 blue, 1 green, 2 red, 3 alpha
{
    return static_cast<uint8_t>(color >> channel * 8);
}

void Blend(uint8_t* pixel, uint32_t color)
{
    const int alpha = Channel(color, 3);
    for (int i = 0; i < 3; ++i)
        pixel[i] = static_cast<uint8_t>((pixel[i] * (255 - alpha) + Channel(color, i) * alpha + 128) / 255);
}

// Each channel but the alpha becomes change(channel).
template <typename Change>
uint32_t ChangeColor(uint32_t color, Change change)
{
    uint32_t result = color & 0xFF000000;
    for (int i = 0; i < 3; ++i)
        result |= static_cast<uint32_t>(std::clamp(change(Channel(color, i)), 0, 255)) << i * 8;
    return result;
}
}     // namespace

void CanvasFill(DlgCanvas& canvas, uint32_t color, const OsRect& rect)
{
    CanvasVisit(canvas, rect, [&](uint8_t* pixel, int, int) { Blend(pixel, color); });
}

void CanvasFrame(DlgCanvas& canvas, uint32_t color, const OsRect& rect, int thickness)
{
    const OsRect inner = RectInset(rect, thickness);
    CanvasVisit(canvas, rect,
                [&](uint8_t* pixel, int x, int y)
                {
                    if (x < inner.left || x >= inner.right || y < inner.top || y >= inner.bottom)
                        Blend(pixel, color);
                });
}

void CanvasDottedRect(DlgCanvas& canvas, uint32_t color, const OsRect& rect)
{
    CanvasVisit(canvas, rect,
                [&](uint8_t* pixel, int x, int y)
                {
                    const bool isRow = y == rect.top || y == rect.bottom - 1;
                    const bool isColumn = x == rect.left || x == rect.right - 1;
                    if ((isRow && x & 1) || (isColumn && y & 1))
                        Blend(pixel, color);
                });
}

void CanvasBevel(DlgCanvas& canvas, uint32_t face, const OsRect& rect, const CanvasEdges& edges)
{
    const uint32_t light = ChangeColor(face, [&](int channel) { return channel + edges.lightOffset; });
    const uint32_t dark = ChangeColor(face, [&](int channel) { return channel + edges.darkOffset; });
    const uint32_t outermost = edges.dark > 1 ? ChangeColor(dark, [](int channel) { return channel / 2; }) : dark;
    const bool isNarrow = RectWidth(rect) <= edges.light + edges.dark;
    CanvasVisit(
        canvas, rect,
        [&](uint8_t* pixel, int x, int y)
        {
            const int below = isNarrow ? edges.dark : rect.bottom - 1 - y;
            const int beside = rect.right - 1 - x;
            const bool isTop = !isNarrow && y - rect.top < edges.light;
            const bool isLeft = x - rect.left < edges.light && below >= edges.dark - 1;
            const bool isDark = below < edges.dark || beside < edges.dark;
            Blend(pixel, isTop || isLeft ? light : below == 0 || beside == 0 ? outermost : isDark ? dark : face);
        });
}

void CanvasText(DlgCanvas& canvas, uint32_t color, const OsRect& rect, uint32_t textFlags, const char* text)
{
    constexpr uint32_t PLACE_FLAGS =
        DLG_TEXT_CENTRE | DLG_TEXT_RIGHT | DLG_TEXT_MIDDLE | DLG_TEXT_BOTTOM | DLG_TEXT_WRAP;
    const uint32_t font = CanvasFontFor(canvas, textFlags);
    const int height = OsWindowGetFontHeight(canvas.owner, font);
    const int step = height + static_cast<int>(OsWindowFontSizeClass(canvas.owner, font));
    OsWindowText line = {
        font, Channel(color, 0), Channel(color, 1), Channel(color, 2), rect, textFlags & PLACE_FLAGS, text, nullptr};
    if (!(textFlags & DLG_TEXT_WRAP))
        return OsWindowDrawText(canvas.owner, line);
    // Lines without room are left out: they would lie on what stands below.
    line.next = &line.text;
    do
    {
        OsWindowDrawText(canvas.owner, line);
        line.rect.top += step;
    } while (*line.text && line.rect.top + height <= rect.bottom);
}

uint32_t CanvasFontFor(const DlgCanvas& canvas, uint32_t textFlags)
{
    const size_t size = textFlags & DLG_TEXT_HUGE ? 2 : textFlags & DLG_TEXT_LARGE ? 1 : 0;
    const size_t style = textFlags & DLG_TEXT_UNDERLINED ? 2 : textFlags & DLG_TEXT_BOLD ? 1 : 0;
    return canvas.fonts[size * 3 + style];
}

int CanvasFontHeight(const DlgCanvas& canvas, uint32_t textFlags)
{
    return OsWindowGetFontHeight(canvas.owner, CanvasFontFor(canvas, textFlags));
}

int CanvasTextWidth(const DlgCanvas& canvas, uint32_t textFlags, const char* text)
{
    return OsWindowTextWidth(canvas.owner, CanvasFontFor(canvas, textFlags), text);
}
