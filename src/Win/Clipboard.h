// The clipboard, for text, and the movable memory blocks that it takes.
#pragma once

#include "Win/Types.h"

#include <cstddef>

using HGLOBAL = struct WinGlobal*;

constexpr UINT GMEM_MOVEABLE = 2;
constexpr UINT GMEM_DDESHARE = 0x2000;
HGLOBAL GlobalAlloc(UINT flags, size_t size);
HGLOBAL GlobalFree(HGLOBAL block);     // null when it worked
void* GlobalLock(HGLOBAL block);
BOOL GlobalUnlock(HGLOBAL block);
size_t GlobalSize(HGLOBAL block);

constexpr UINT CF_UNICODETEXT = 13;

BOOL IsClipboardFormatAvailable(UINT format);
BOOL OpenClipboard(HWND owner);     // fails while another thread has it open
BOOL CloseClipboard();
BOOL EmptyClipboard();
HGLOBAL SetClipboardData(UINT format, HGLOBAL block);     // the clipboard owns the block afterwards
HGLOBAL GetClipboardData(UINT format);                    // the clipboard's own block, good until it is closed
