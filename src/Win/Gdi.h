// Drawing into bitmaps in memory, and from there into a window: enough for plain dialogs and lines of text.
#pragma once

#include "Win/Types.h"
#include "Win/Words.h"

using HDC = struct WinDc*;
using HGDIOBJ = void*;     // a bitmap or a font
using HBITMAP = struct WinBitmap*;
using HFONT = struct WinFont*;
using HRGN = struct WinRegion*;

// Colours as these calls take them: red in the low byte.
using COLORREF = DWORD;

constexpr int COLOR_BTNFACE = 15;
COLORREF GetSysColor(int index);

struct PAINTSTRUCT
{
    HDC hdc;
    BOOL fErase;
    RECT rcPaint;
};

constexpr int LOGPIXELSX = 88;
int GetDeviceCaps(HDC dc, int index);     // that one alone: 96, or more where everything shall be larger

HDC BeginPaint(HWND window, PAINTSTRUCT* paint);
BOOL EndPaint(HWND window, const PAINTSTRUCT* paint);
HDC GetDC(HWND window);
int ReleaseDC(HWND window, HDC dc);
HDC CreateCompatibleDC(HDC dc);     // draws nowhere until a bitmap is selected
BOOL DeleteDC(HDC dc);

struct BITMAPINFOHEADER
{
    DWORD biSize;
    LONG biWidth;
    LONG biHeight;     // negative: the top row first
    WORD biPlanes;
    WORD biBitCount;
    DWORD biCompression;
    DWORD biSizeImage;
    LONG biXPelsPerMeter;
    LONG biYPelsPerMeter;
    DWORD biClrUsed;
    DWORD biClrImportant;
};
struct BITMAPINFO
{
    BITMAPINFOHEADER bmiHeader;
};

// A bitmap of 24 or 32 bits a pixel, blue first, with its pixels open to the caller: rows are padded to 4 bytes.
HBITMAP CreateDIBSection(HDC dc, const BITMAPINFO* info, UINT usage, void** pixels, HANDLE section, DWORD offset);
HBITMAP CreateBitmap(int width, int height, UINT planes, UINT bitsPerPixel, const void* bits);

// Fonts. A negative height is that of the letters, a positive one that of the line.
constexpr int FW_NORMAL = 400;
constexpr int FW_BOLD = 700;
constexpr DWORD DEFAULT_CHARSET = 1;
constexpr DWORD ANTIALIASED_QUALITY = 4;     // grey at their edges, where the system's own letters may have colours
constexpr DWORD OUT_TT_ONLY_PRECIS = 7;
constexpr DWORD VARIABLE_PITCH = 2;
constexpr DWORD FIXED_PITCH = 1;
constexpr DWORD FF_SWISS = 0x20;
constexpr DWORD FF_MODERN = 0x30;

HFONT CreateFontW(int height, int width, int escapement, int orientation, int weight, DWORD italic, DWORD underline,
                  DWORD strikeOut, DWORD charSet, DWORD outPrecision, DWORD clipPrecision, DWORD quality,
                  DWORD pitchAndFamily, const WCHAR* face);

// Answers what was selected before, of the same kind. Null changes nothing.
HGDIOBJ SelectObject(HDC dc, HGDIOBJ object);
BOOL DeleteObject(HGDIOBJ object);

constexpr int TRANSPARENT = 1;
constexpr int OPAQUE = 2;
int SetBkMode(HDC dc, int mode);
COLORREF SetBkColor(HDC dc, COLORREF color);
COLORREF SetTextColor(HDC dc, COLORREF color);
int SelectClipRgn(HDC dc, HRGN none);     // null: no clipping from now on
int IntersectClipRect(HDC dc, int left, int top, int right, int bottom);
BOOL TextOutW(HDC dc, int x, int y, const WCHAR* text, int length);

// The size of a text, and how many of its characters fit into a width; fits may be null.
BOOL GetTextExtentExPointW(HDC dc, const WCHAR* text, int length, int width, int* fits, int* extents, SIZE* size);

constexpr DWORD SRCCOPY = 0x00CC0020;
BOOL BitBlt(HDC to, int x, int y, int width, int height, HDC from, int fromX, int fromY, DWORD operation);
BOOL StretchBlt(HDC to, int x, int y, int width, int height, HDC from, int fromX, int fromY, int fromWidth,
                int fromHeight, DWORD operation);
BOOL GdiFlush();
