#include "Win/Gdi.h"

#include "Win/File.h"
#include "Win/InputInt.h"
#include "Win/QueueInt.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <mutex>
#include <string>
#include <utility>
#include <vector>

#include <SDL2/SDL_surface.h>
#include <SDL2/SDL_video.h>
#include <fontconfig/fontconfig.h>
#include <ft2build.h>
#include FT_FREETYPE_H

// What every object begins with.
enum class WinGdiKind
{
    BITMAP,
    FONT
};

struct WinBitmap
{
    WinGdiKind kind;
    int width;
    int height;
    int bytesPerPixel;     // 0: a mask of one bit a pixel
    size_t rowBytes;
    bool topDown;
    std::vector<uint8_t> pixels;

    uint8_t* Row(int y) { return pixels.data() + static_cast<size_t>(topDown ? y : height - 1 - y) * rowBytes; }
};

struct WinFont
{
    WinGdiKind kind;
    FT_Face face;
    int ascent;
    int height;
    bool underline;
};

struct WinDc
{
    HWND window;     // 0: memory
    WinBitmap* bitmap;
    WinFont* font;
    COLORREF textColor;
    COLORREF backColor;
    int backMode;
    RECT clip;
    bool clipped;
};

namespace
{
constexpr COLORREF BUTTON_FACE = MakeRgb(240, 240, 240);
constexpr int DEFAULT_FONT_HEIGHT = 13;

WinGdiKind KindOf(HGDIOBJ object)
{
    return *static_cast<const WinGdiKind*>(object);
}

// The font library serves one thread at a time.
struct Fonts
{
    std::mutex lock;
    FT_Library library = nullptr;

    Fonts() { FT_Init_FreeType(&library); }
};

Fonts& AllFonts()
{
    static Fonts* fonts = new Fonts;
    return *fonts;
}

// The file that the system has for a description; a missing family gives the nearest one.
std::string FontFile(const std::string& family, bool bold, bool fixedPitch, int* index)
{
    std::string file;
    FcPattern* wanted = FcPatternCreate();
    if (!family.empty())
        FcPatternAddString(wanted, FC_FAMILY, reinterpret_cast<const FcChar8*>(family.c_str()));
    FcPatternAddString(wanted, FC_FAMILY, reinterpret_cast<const FcChar8*>(fixedPitch ? "monospace" : "sans-serif"));
    FcPatternAddInteger(wanted, FC_WEIGHT, bold ? FC_WEIGHT_BOLD : FC_WEIGHT_REGULAR);
    FcPatternAddBool(wanted, FC_SCALABLE, FcTrue);
    FcConfigSubstitute(nullptr, wanted, FcMatchPattern);
    FcDefaultSubstitute(wanted);
    FcResult result;
    if (FcPattern* match = FcFontMatch(nullptr, wanted, &result))
    {
        FcChar8* name = nullptr;
        if (FcPatternGetString(match, FC_FILE, 0, &name) == FcResultMatch)
            file = reinterpret_cast<const char*>(name);
        if (FcPatternGetInteger(match, FC_INDEX, 0, index) != FcResultMatch)
            *index = 0;
        FcPatternDestroy(match);
    }
    FcPatternDestroy(wanted);
    return file;
}

// How far a character moves the pen, in pixels.
int Advance(const WinFont& font, char16_t character)
{
    if (FT_Load_Char(font.face, character, FT_LOAD_DEFAULT) != 0)
        return 0;
    return static_cast<int>((font.face->glyph->advance.x + 32) >> 6);
}

void Blend(uint8_t* pixel, COLORREF color, int coverage)
{
    for (int channel = 0; channel < 3; ++channel)     // blue first, where the colour has red first
    {
        const int wanted = static_cast<int>(color >> (16 - 8 * channel) & 0xFF);
        pixel[channel] = static_cast<uint8_t>((pixel[channel] * (255 - coverage) + wanted * coverage + 127) / 255);
    }
}

RECT ClipOf(const WinDc& dc)
{
    const RECT all = {0, 0, dc.bitmap->width, dc.bitmap->height};
    if (!dc.clipped)
        return all;
    return {std::max(dc.clip.left, all.left), std::max(dc.clip.top, all.top), std::min(dc.clip.right, all.right),
            std::min(dc.clip.bottom, all.bottom)};
}

// How much of a pixel the glyph covers, 0 to 255. Fonts may hold pictures with one bit a pixel, or with colours, which
// aren't drawn.
int Coverage(const FT_Bitmap& image, int column, int row)
{
    const uint8_t* line = image.buffer + row * image.pitch;
    if (image.pixel_mode == FT_PIXEL_MODE_MONO)
        return line[column / 8] >> (7 - column % 8) & 1 ? 255 : 0;
    return image.pixel_mode == FT_PIXEL_MODE_GRAY ? line[column] : 0;
}

void DrawGlyph(WinDc& dc, const FT_GlyphSlot glyph, int x, int baseline)
{
    const RECT clip = ClipOf(dc);
    const FT_Bitmap& image = glyph->bitmap;
    for (int row = 0; row < static_cast<int>(image.rows); ++row)
    {
        const int y = baseline - glyph->bitmap_top + row;
        if (y < clip.top || y >= clip.bottom)
            continue;
        for (int column = 0; column < static_cast<int>(image.width); ++column)
        {
            const int at = x + glyph->bitmap_left + column;
            if (at >= clip.left && at < clip.right)
                Blend(dc.bitmap->Row(y) + at * dc.bitmap->bytesPerPixel, dc.textColor, Coverage(image, column, row));
        }
    }
}

void Fill(WinDc& dc, RECT rect, COLORREF color)
{
    const RECT clip = ClipOf(dc);
    for (int y = std::max(rect.top, clip.top); y < std::min(rect.bottom, clip.bottom); ++y)
        for (int x = std::max(rect.left, clip.left); x < std::min(rect.right, clip.right); ++x)
            Blend(dc.bitmap->Row(y) + x * dc.bitmap->bytesPerPixel, color, 255);
}
}     // namespace

COLORREF GetSysColor(int index)
{
    return index == COLOR_BTNFACE ? BUTTON_FACE : MakeRgb(0, 0, 0);
}

// ---------------------------------------------------------------------------------------- contexts

int GetDeviceCaps(HDC, int index)
{
    return index == LOGPIXELSX ? WinScreenDpi() : 0;
}

HDC GetDC(HWND window)
{
    return new WinDc{window, nullptr, nullptr, 0, MakeRgb(255, 255, 255), OPAQUE, {}, false};
}

int ReleaseDC(HWND, HDC dc)
{
    delete dc;
    return 1;
}

HDC CreateCompatibleDC(HDC)
{
    return GetDC(0);
}

BOOL DeleteDC(HDC dc)
{
    delete dc;
    return TRUE;
}

HDC BeginPaint(HWND window, PAINTSTRUCT* paint)
{
    WinQueue::Mine().NeedPaint(window, false);
    *paint = {GetDC(window), FALSE, {}};
    GetClientRect(window, &paint->rcPaint);
    return paint->hdc;
}

BOOL EndPaint(HWND window, const PAINTSTRUCT* paint)
{
    return ReleaseDC(window, paint->hdc);
}

// ---------------------------------------------------------------------------------------- bitmaps

HBITMAP CreateDIBSection(HDC, const BITMAPINFO* info, UINT, void** pixels, HANDLE, DWORD)
{
    const BITMAPINFOHEADER* header = &info->bmiHeader;
    const int height = std::abs(header->biHeight);
    if (header->biWidth <= 0 || height == 0 || (header->biBitCount != 24 && header->biBitCount != 32))
        return nullptr;
    const int bytesPerPixel = header->biBitCount / 8;
    const size_t rowBytes = (static_cast<size_t>(header->biWidth) * static_cast<size_t>(bytesPerPixel) + 3) / 4 * 4;
    WinBitmap* bitmap = new WinBitmap{WinGdiKind::BITMAP,
                                      header->biWidth,
                                      height,
                                      bytesPerPixel,
                                      rowBytes,
                                      header->biHeight < 0,
                                      std::vector<uint8_t>(rowBytes * static_cast<size_t>(height))};
    if (pixels)
        *pixels = bitmap->pixels.data();
    return bitmap;
}

// Rows are padded to two bytes here.
HBITMAP CreateBitmap(int width, int height, UINT, UINT bitsPerPixel, const void* bits)
{
    if (width <= 0 || height <= 0 || (bitsPerPixel != 1 && bitsPerPixel != 16 && bitsPerPixel != 32))
        return nullptr;
    const size_t rowBytes = (static_cast<size_t>(width) * bitsPerPixel + 15) / 16 * 2;
    const size_t size = rowBytes * static_cast<size_t>(height);
    WinBitmap* bitmap =
        new WinBitmap{WinGdiKind::BITMAP,        width, height, static_cast<int>(bitsPerPixel / 8), rowBytes, true,
                      std::vector<uint8_t>(size)};
    if (bits)
        memcpy(bitmap->pixels.data(), bits, size);
    return bitmap;
}

HICON CreateIconIndirect(const ICONINFO* info)
{
    WinBitmap* color = info->hbmColor;
    WinBitmap* mask = info->hbmMask;
    if (!color || !mask || mask->bytesPerPixel != 0 || color->bytesPerPixel < 2)
        return nullptr;
    std::vector<uint32_t> pixels;
    uint32_t anyAlpha = 0;
    for (int y = 0; y < color->height; ++y)
        for (int x = 0; x < color->width; ++x)
        {
            uint32_t pixel = 0;
            memcpy(&pixel, color->Row(y) + x * color->bytesPerPixel, static_cast<size_t>(color->bytesPerPixel));
            if (color->bytesPerPixel == 2)     // 5 bits red, 6 green, 5 blue
                pixel =
                    (pixel >> 11 & 31) * 255 / 31 << 16 | (pixel >> 5 & 63) * 255 / 63 << 8 | (pixel & 31) * 255 / 31;
            anyAlpha |= pixel & 0xFF000000;
            pixels.push_back(pixel);
        }
    if (!anyAlpha)
        for (int y = 0, i = 0; y < color->height; ++y)
            for (int x = 0; x < color->width; ++x, ++i)
            {
                const bool clear = x < mask->width && y < mask->height && mask->Row(y)[x / 8] >> (7 - x % 8) & 1;
                pixels[static_cast<size_t>(i)] = clear ? 0 : pixels[static_cast<size_t>(i)] | 0xFF000000;
            }
    return WinCreateColorCursor(static_cast<int>(info->xHotspot), static_cast<int>(info->yHotspot), color->width,
                                color->height, std::move(pixels));
}

HGDIOBJ SelectObject(HDC dc, HGDIOBJ object)
{
    if (!object)
        return nullptr;
    if (KindOf(object) == WinGdiKind::FONT)
        return std::exchange(dc->font, static_cast<WinFont*>(object));
    return std::exchange(dc->bitmap, static_cast<WinBitmap*>(object));
}

BOOL DeleteObject(HGDIOBJ object)
{
    if (!object)
        return FALSE;
    if (KindOf(object) == WinGdiKind::BITMAP)
    {
        delete static_cast<WinBitmap*>(object);
        return TRUE;
    }
    auto* font = static_cast<WinFont*>(object);
    std::lock_guard guard(AllFonts().lock);
    FT_Done_Face(font->face);
    delete font;
    return TRUE;
}

// Copies rows into the window's picture on the display; without a display the picture goes nowhere.
BOOL StretchBlt(HDC to, int x, int y, int width, int height, HDC from, int fromX, int fromY, int fromWidth,
                int fromHeight, DWORD operation)
{
    WinBitmap* source = from->bitmap;
    if (operation != SRCCOPY || !source || source->bytesPerPixel < 3)
        return FALSE;
    SDL_Window* host = to->window ? WinHostWindow(to->window) : nullptr;
    SDL_Surface* surface = host ? SDL_GetWindowSurface(host) : nullptr;
    if (to->window && !surface)
        return TRUE;
    const int targetWidth = surface ? surface->w : to->bitmap ? to->bitmap->width : 0;
    const int targetHeight = surface ? surface->h : to->bitmap ? to->bitmap->height : 0;
    for (int row = 0; row < height; ++row)
        for (int column = 0; column < width; ++column)
        {
            const int sx = fromX + column * fromWidth / width, sy = fromY + row * fromHeight / height;
            const int tx = x + column, ty = y + row;
            if (sx < 0 || sy < 0 || sx >= source->width || sy >= source->height || tx < 0 || ty < 0 ||
                tx >= targetWidth || ty >= targetHeight)
                continue;
            const uint8_t* pixel = source->Row(sy) + sx * source->bytesPerPixel;
            if (!surface)
                memcpy(to->bitmap->Row(ty) + tx * to->bitmap->bytesPerPixel, pixel, 3);
            else
            {
                const Uint32 mapped = SDL_MapRGB(surface->format, pixel[2], pixel[1], pixel[0]);
                memcpy(static_cast<uint8_t*>(surface->pixels) + ty * surface->pitch +
                           tx * surface->format->BytesPerPixel,
                       &mapped, surface->format->BytesPerPixel);
            }
        }
    if (surface)
        SDL_UpdateWindowSurface(host);
    return TRUE;
}

BOOL BitBlt(HDC to, int x, int y, int width, int height, HDC from, int fromX, int fromY, DWORD operation)
{
    return StretchBlt(to, x, y, width, height, from, fromX, fromY, width, height, operation);
}

BOOL GdiFlush()
{
    return TRUE;
}

// ---------------------------------------------------------------------------------------- text

HFONT CreateFontW(int height, int, int, int, int weight, DWORD, DWORD underline, DWORD, DWORD, DWORD, DWORD, DWORD,
                  DWORD pitchAndFamily, const WCHAR* face)
{
    Fonts& fonts = AllFonts();
    std::lock_guard guard(fonts.lock);
    int index = 0;
    const std::string file = FontFile(face ? WinTextToHost(face) : std::string(), weight > (FW_NORMAL + FW_BOLD) / 2,
                                      (pitchAndFamily & 3) == FIXED_PITCH, &index);
    FT_Face loaded;
    if (file.empty() || FT_New_Face(fonts.library, file.c_str(), index, &loaded) != 0)
        return nullptr;

    FT_Size_RequestRec request = {};
    request.type = height < 0 ? FT_SIZE_REQUEST_TYPE_NOMINAL : FT_SIZE_REQUEST_TYPE_REAL_DIM;
    request.height = (height ? std::abs(height) : DEFAULT_FONT_HEIGHT) * 64;
    FT_Request_Size(loaded, &request);
    const int ascent = static_cast<int>((loaded->size->metrics.ascender + 63) >> 6);
    const int descent = static_cast<int>((-loaded->size->metrics.descender + 63) >> 6);
    return new WinFont{WinGdiKind::FONT, loaded, ascent, ascent + descent, underline != 0};
}

int SetBkMode(HDC dc, int mode)
{
    return std::exchange(dc->backMode, mode);
}

COLORREF SetBkColor(HDC dc, COLORREF color)
{
    return std::exchange(dc->backColor, color);
}

COLORREF SetTextColor(HDC dc, COLORREF color)
{
    return std::exchange(dc->textColor, color);
}

int SelectClipRgn(HDC dc, HRGN)
{
    dc->clipped = false;
    return TRUE;
}

int IntersectClipRect(HDC dc, int left, int top, int right, int bottom)
{
    if (dc->clipped)
        dc->clip = {std::max(left, dc->clip.left), std::max(top, dc->clip.top), std::min(right, dc->clip.right),
                    std::min(bottom, dc->clip.bottom)};
    else
        dc->clip = {left, top, right, bottom};
    dc->clipped = true;
    return TRUE;
}

BOOL GetTextExtentExPointW(HDC dc, const WCHAR* text, int length, int width, int* fits, int* extents, SIZE* size)
{
    if (!dc->font)
        return FALSE;
    std::lock_guard guard(AllFonts().lock);
    *size = {0, dc->font->height};
    if (fits)
        *fits = 0;
    for (int i = 0; i < length; ++i)
    {
        size->cx += Advance(*dc->font, text[i]);
        if (extents)
            extents[i] = size->cx;
        if (fits && size->cx <= width)
            *fits = i + 1;
    }
    return TRUE;
}

BOOL TextOutW(HDC dc, int x, int y, const WCHAR* text, int length)
{
    if (!dc->font || !dc->bitmap || dc->bitmap->bytesPerPixel < 3)
        return FALSE;
    const WinFont& font = *dc->font;
    SIZE size;
    GetTextExtentExPointW(dc, text, length, 0, nullptr, nullptr, &size);
    if (dc->backMode == OPAQUE)
        Fill(*dc, {x, y, x + size.cx, y + size.cy}, dc->backColor);

    std::lock_guard guard(AllFonts().lock);
    int pen = x;
    for (int i = 0; i < length; ++i)
    {
        if (FT_Load_Char(font.face, text[i], FT_LOAD_RENDER) != 0)
            continue;
        DrawGlyph(*dc, font.face->glyph, pen, y + font.ascent);
        pen += static_cast<int>((font.face->glyph->advance.x + 32) >> 6);
    }
    if (font.underline)
        Fill(*dc, {x, y + font.ascent + 1, pen, y + font.ascent + 2}, dc->textColor);
    return TRUE;
}
