#include "Platform/Dialog/DlgControls.h"

#include "Base/Error/Check.h"
#include "Base/compress/CmpApi.h"
#include "Base/rtl/Str.h"

#include <cstdlib>

// An unpacked picture: rows of blocks, each 4 x 4 pixels.
struct DlgPixels
{
    int columns;
    int rows;
    std::vector<uint8_t> blocks;
};

namespace
{
constexpr int BLOCK_SIDE = 4;
constexpr size_t BLOCK_BYTES = 8;

struct Texel
{
    uint8_t channels[3];     // blue first
    bool isClear;
};

// ------------------------------------------------------------------------------------------------ pictures

Texel FromRgb565(uint32_t color)
{
    const uint32_t red = color >> 11, green = color >> 5 & 63, blue = color & 31;
    return {{static_cast<uint8_t>(blue << 3 | blue >> 2), static_cast<uint8_t>(green << 2 | green >> 4),
             static_cast<uint8_t>(red << 3 | red >> 2)},
            false};
}

Texel Mix(const Texel& first, const Texel& second, int firstParts, int secondParts)
{
    Texel mixed = {};
    for (int i = 0; i < 3; ++i)
        mixed.channels[i] = static_cast<uint8_t>(
            (first.channels[i] * firstParts + second.channels[i] * secondParts + 1) / (firstParts + secondParts));
    return mixed;
}

std::array<Texel, 16> DecodeBlock(const uint8_t* block)
{
    const uint32_t first = block[0] | block[1] << 8;
    const uint32_t second = block[2] | block[3] << 8;
    Texel colors[4] = {FromRgb565(first), FromRgb565(second), {}, {{}, true}};
    colors[2] = first > second ? Mix(colors[0], colors[1], 2, 1) : Mix(colors[0], colors[1], 1, 1);
    if (first > second)
        colors[3] = Mix(colors[0], colors[1], 1, 2);
    std::array<Texel, 16> texels;
    for (size_t i = 0; i < texels.size(); ++i)
        texels[i] = colors[block[4 + i / 4] >> i % 4 * 2 & 3];
    return texels;
}

std::shared_ptr<const DlgPixels> Unpack(const DlgImage& image)
{
    auto pixels = std::make_shared<DlgPixels>();
    pixels->columns = image.width / BLOCK_SIDE;
    pixels->rows = image.height / BLOCK_SIDE;
    pixels->blocks.resize(static_cast<size_t>(pixels->columns * pixels->rows) * BLOCK_BYTES);
    if (!ED_CHECK(!pixels->blocks.empty() && CmpDecompress(pixels->blocks, image.packed)))
        return nullptr;
    return pixels;
}

// Calls draw(pixel, texel) for each pixel that whole blocks of the repeated picture cover.
template <typename Draw>
void VisitPicture(DlgCanvas& canvas, const DlgControl& control, Draw draw)
{
    if (!control.pixels)
        return;
    const DlgPixels& picture = *control.pixels;
    const OsRect& rect = control.rect;
    for (int row = 0; row < RectHeight(rect) / BLOCK_SIDE; ++row)
        for (int column = 0; column < RectWidth(rect) / BLOCK_SIDE; ++column)
        {
            const int block = row % picture.rows * picture.columns + column % picture.columns;
            const auto texels = DecodeBlock(&picture.blocks[static_cast<size_t>(block) * BLOCK_BYTES]);
            const int left = rect.left + column * BLOCK_SIDE;
            const int top = rect.top + row * BLOCK_SIDE;
            CanvasVisit(canvas, {left, top, left + BLOCK_SIDE, top + BLOCK_SIDE},
                        [&](uint8_t* pixel, int x, int y)
                        {
                            const Texel& texel = texels[static_cast<size_t>((y - top) * BLOCK_SIDE + x - left)];
                            if (!texel.isClear)
                                draw(pixel, texel);
                        });
        }
}

void DrawPicture(DlgCanvas& canvas, const DlgControl& control)
{
    VisitPicture(canvas, control, [](uint8_t* pixel, const Texel& texel) { std::copy_n(texel.channels, 3, pixel); });
}

void DrawShade(DlgCanvas& canvas, const DlgControl& control)
{
    VisitPicture(canvas, control,
                 [](uint8_t* pixel, const Texel& texel)
                 {
                     for (int i = 0; i < 3; ++i)
                         pixel[i] = static_cast<uint8_t>((pixel[i] * texel.channels[i] + 128) / 255);
                 });
}

// ------------------------------------------------------------------------------------------------ surfaces

void DrawFill(DlgCanvas& canvas, const DlgControl& control)
{
    CanvasFill(canvas, control.colors[0], control.rect);
}

void DrawFrame(DlgCanvas& canvas, const DlgControl& control)
{
    CanvasFrame(canvas, control.colors[0], control.rect, 2);
}

void DrawPattern(DlgCanvas& canvas, const DlgControl& control)
{
    CanvasVisit(canvas, control.rect,
                [&](uint8_t* pixel, int x, int)
                {
                    const auto column = static_cast<size_t>(x - control.rect.left) % control.colors.size();
                    for (int i = 0; i < 3; ++i)
                        pixel[i] = static_cast<uint8_t>(control.colors[column] >> i * 8);
                });
}

void DrawShine(DlgCanvas& canvas, const DlgControl& control)
{
    constexpr int HALF = 64;     // of the band of light
    const int middle = static_cast<int>(control.value) - HALF;
    if (control.value == 0)
        return;
    const auto channel = [&](size_t color, int i) { return static_cast<int>(control.colors[color] >> i * 8 & 255); };
    CanvasVisit(canvas, control.rect,
                [&](uint8_t* pixel, int x, int y)
                {
                    const int distance = std::abs(x - control.rect.left + y - control.rect.top - middle);
                    if (distance >= HALF)
                        return;
                    for (int i = 0; i < 3; ++i)
                        if (pixel[i] < channel(1, i) || pixel[i] > channel(2, i))
                            return;
                    for (int i = 0; i < 3; ++i)
                        pixel[i] = static_cast<uint8_t>(pixel[i] + (channel(0, i) - channel(2, i)) *
                                                                       (HALF - 1 - distance) / (HALF - 1));
                });
}

// ------------------------------------------------------------------------------------------------ texts and buttons

void DrawText(DlgCanvas& canvas, const DlgControl& control)
{
    CanvasText(canvas, control.colors[0], control.rect, control.textFlags, control.text.c_str());
}

void DrawButton(DlgCanvas& canvas, const DlgControl& control)
{
    constexpr int RISE = 64;     // how much lighter and darker its edges are
    constexpr int FOCUS_INSET = 4;
    const OsRect& rect = control.rect;
    if (RectWidth(rect) < 2 || RectHeight(rect) < 2)
        return;
    const bool isPressed = control.flags & DLG_PRESSED;
    const bool isDefault = control.flags & DLG_IS_DEFAULT;
    CanvasBevel(canvas, control.colors[0], isDefault ? RectInset(rect, 1) : rect,
                {.light = isPressed && !isDefault ? 2 : 1,
                 .dark = isPressed && isDefault ? 1 : 2,
                 .lightOffset = isPressed ? -RISE : RISE,
                 .darkOffset = -RISE});
    if (isDefault)
        CanvasFrame(canvas, DLG_BLACK, rect, 1);
    const OsRect label = isPressed ? OsRect{rect.left + 1, rect.top + 1, rect.right, rect.bottom}
                                   : OsRect{rect.left, rect.top, rect.right - 1, rect.bottom - 1};
    CanvasText(canvas, control.colors[1], label, control.textFlags, control.text.c_str());
    if (control.flags & DLG_FOCUSED && RectWidth(rect) > 2 * FOCUS_INSET && RectHeight(rect) > 2 * FOCUS_INSET)
        CanvasDottedRect(canvas, DLG_BLACK, RectInset(rect, FOCUS_INSET));
}

void DrawLink(DlgCanvas& canvas, const DlgControl& control)
{
    const OsRect& rect = control.rect;
    const char* text = control.text.c_str();
    CanvasText(canvas, control.colors[control.flags & DLG_HOVERED ? 1 : 0], rect, control.textFlags, text);
    if (control.flags & DLG_FOCUSED)
        CanvasDottedRect(canvas, DLG_BLACK,
                         {rect.left, rect.top, rect.left + CanvasTextWidth(canvas, control.textFlags, text),
                          rect.top + CanvasFontHeight(canvas, control.textFlags)});
}

void DrawChoice(DlgCanvas& canvas, const DlgControl& control)
{
    const uint32_t textFlags = control.textFlags | (control.flags & DLG_HOVERED ? DLG_TEXT_UNDERLINED : 0u);
    CanvasText(canvas, control.colors[control.flags & DLG_FOCUSED ? 1 : 0], control.rect, textFlags,
               control.text.c_str());
}

// ------------------------------------------------------------------------------------------------ bars

void DrawBar(DlgCanvas& canvas, const DlgControl& control)
{
    const auto value = static_cast<int>(std::min(control.value, DLG_BAR_FULL));
    OsRect filled = control.rect;
    filled.right = filled.left + RectWidth(filled) * value / static_cast<int>(DLG_BAR_FULL);
    CanvasFill(canvas, control.colors[0], filled);
}

void DrawPercentBar(DlgCanvas& canvas, const DlgControl& control)
{
    constexpr int EDGE = 2;
    constexpr uint32_t FULL = 100;
    const uint32_t value = std::min(control.value, FULL);
    CanvasFrame(canvas, control.colors[0], control.rect, EDGE);
    OsRect inner = RectInset(control.rect, EDGE);
    inner.right = std::min<int>(inner.left + (RectWidth(inner) * static_cast<int>(value) + 50) / 100, inner.right);
    CanvasFill(canvas, control.colors[0], inner);
    char label[5];
    StrPrintfA(label, sizeof label, "%u%%", value);
    CanvasText(canvas, control.colors[1], control.rect, control.textFlags, label);
}
}     // namespace

DlgControl DlgFill(const OsRect& rect, uint32_t color)
{
    return {.draw = DrawFill, .rect = rect, .colors = {color}};
}

DlgControl DlgFrame(const OsRect& rect, uint32_t color)
{
    return {.draw = DrawFrame, .rect = rect, .colors = {color}};
}

DlgControl DlgPattern(const OsRect& rect, std::initializer_list<uint32_t> columns)
{
    if (!ED_CHECK(columns.size() > 0))
        return DlgFill(rect, 0);
    return {.draw = DrawPattern, .rect = rect, .colors = columns};
}

DlgControl DlgPicture(const OsRect& rect, const DlgImage& image)
{
    return {.draw = DrawPicture, .rect = rect, .pixels = Unpack(image)};
}

DlgControl DlgShade(const OsRect& rect, const DlgImage& image)
{
    return {.draw = DrawShade, .rect = rect, .pixels = Unpack(image)};
}

DlgControl DlgText(uint32_t id, const OsRect& rect, uint32_t color, uint32_t textFlags, const char* text)
{
    return {.draw = DrawText, .id = id, .rect = rect, .textFlags = textFlags, .colors = {color}, .text = text};
}

DlgControl DlgButton(uint32_t id, const OsRect& rect, uint32_t face, const char* label, uint32_t flags)
{
    return {.draw = DrawButton,
            .id = id,
            .rect = rect,
            .flags = DLG_CLICKABLE | DLG_TAB_STOP | flags,
            .textFlags = DLG_TEXT_CENTRE | DLG_TEXT_MIDDLE,
            .colors = {face, DLG_BLACK},
            .text = label};
}

DlgControl DlgLink(uint32_t id, const OsRect& rect, uint32_t color, uint32_t hovered, const char* text)
{
    return {.draw = DrawLink,
            .id = id,
            .rect = rect,
            .flags = DLG_CLICKABLE | DLG_TAB_STOP | DLG_HOVERS,
            .textFlags = DLG_TEXT_UNDERLINED,
            .colors = {color, hovered},
            .text = text};
}

DlgControl DlgChoice(uint32_t id, const OsRect& rect, uint32_t color, uint32_t focused, uint32_t textFlags,
                     const char* text)
{
    return {.draw = DrawChoice,
            .id = id,
            .rect = rect,
            .flags = DLG_CLICKABLE | DLG_TAB_STOP | DLG_HOVERS,
            .textFlags = textFlags,
            .colors = {color, focused},
            .text = text};
}

DlgControl DlgBar(uint32_t id, const OsRect& rect, uint32_t color)
{
    return {.draw = DrawBar, .id = id, .rect = rect, .colors = {color}};
}

DlgControl DlgPercentBar(uint32_t id, const OsRect& rect, uint32_t color, uint32_t labelColor)
{
    return {.draw = DrawPercentBar,
            .id = id,
            .rect = rect,
            .textFlags = DLG_TEXT_CENTRE | DLG_TEXT_MIDDLE | DLG_TEXT_BOLD,
            .colors = {color, labelColor}};
}

DlgControl DlgShine(uint32_t id, const OsRect& rect, uint32_t peak, uint32_t lower, uint32_t upper)
{
    return {.draw = DrawShine, .id = id, .rect = rect, .colors = {peak, lower, upper}};
}
