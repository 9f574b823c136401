// Input methods: what is typed in languages that have more characters than keys.
//
// The desktop's input method reads the keys of a window while that has an input context. What it makes of them comes
// as messages, and the context holds the texts that belong to the message that was taken last. Such a context comes from
// ImmCreateContext. A window's own serves only who asks for it: results then come as characters, and the desktop shows
// what leads to them.
#pragma once

#include "Win/Window.h"

using HIMC = struct WinInputContext*;

// Parts of a composition, and flags of WM_IME_COMPOSITION
constexpr DWORD GCS_COMPSTR = 0x0008;
constexpr DWORD GCS_COMPATTR = 0x0010;       // a byte for each character
constexpr DWORD GCS_COMPCLAUSE = 0x0020;     // 32-bit words: where each clause begins, then the length
constexpr DWORD GCS_CURSORPOS = 0x0080;
constexpr DWORD GCS_RESULTSTR = 0x0800;

// What a clause is to the input method
constexpr uint8_t ATTR_INPUT = 0;
constexpr uint8_t ATTR_TARGET_CONVERTED = 1;     // the one that is being chosen
constexpr uint8_t ATTR_CONVERTED = 2;

// WM_IME_NOTIFY, first parameter
constexpr WPARAM IMN_CLOSESTATUSWINDOW = 1;
constexpr WPARAM IMN_OPENSTATUSWINDOW = 2;
constexpr WPARAM IMN_CHANGECANDIDATE = 3;
constexpr WPARAM IMN_CLOSECANDIDATE = 4;
constexpr WPARAM IMN_OPENCANDIDATE = 5;
constexpr WPARAM IMN_SETCONVERSIONMODE = 6;
constexpr WPARAM IMN_SETOPENSTATUS = 8;
constexpr WPARAM IMN_PRIVATE = 14;

constexpr DWORD IME_CMODE_NATIVE = 1;

// What ImmNotifyIME asks for. A string that is selected is taken, unless its page is only turned to right after.
constexpr DWORD NI_CLOSECANDIDATE = 0x11;
constexpr DWORD NI_SELECTCANDIDATESTR = 0x12;
constexpr DWORD NI_SETCANDIDATE_PAGESTART = 0x14;
constexpr DWORD NI_COMPOSITIONSTR = 0x15;
constexpr DWORD CPS_COMPLETE = 1;
constexpr DWORD CPS_CANCEL = 4;

// The strings follow, each with its end.
struct CANDIDATELIST
{
    DWORD dwSize;
    DWORD dwStyle;
    DWORD dwCount;
    DWORD dwSelection;
    DWORD dwPageStart;
    DWORD dwPageSize;
    DWORD dwOffset[1];     // from the list's first byte; one for each string
};

// Where the text stands that windows of the input method keep clear of, in the client area.
constexpr DWORD CFS_RECT = 1;
struct COMPOSITIONFORM
{
    DWORD dwStyle;
    POINT ptCurrentPos;
    RECT rcArea;
};

HIMC ImmCreateContext();
BOOL ImmDestroyContext(HIMC context);
HIMC ImmAssociateContext(HWND window, HIMC context);     // null for none; the one that it had
constexpr DWORD IACE_DEFAULT = 0x10;
BOOL ImmAssociateContextEx(HWND window, HIMC unused, DWORD flags);     // with IACE_DEFAULT: its own serves it
HIMC ImmGetContext(HWND window);
BOOL ImmReleaseContext(HWND window, HIMC context);
BOOL ImmGetConversionStatus(HIMC context, DWORD* conversion, DWORD* sentence);
BOOL ImmGetOpenStatus(HIMC context);
LONG ImmGetCompositionStringW(HIMC context, DWORD part, void* buffer, DWORD size);     // bytes; a position as it is
DWORD ImmGetCandidateListW(HIMC context, DWORD list, CANDIDATELIST* buffer, DWORD size);
UINT ImmGetIMEFileNameA(HKL layout, char* name, UINT size);
UINT ImmGetVirtualKey(HWND window);     // the key that came last as VK_PROCESSKEY
BOOL ImmNotifyIME(HIMC context, DWORD action, DWORD index, DWORD value);
BOOL ImmSetCompositionWindow(HIMC context, COMPOSITIONFORM* form);

// In the library that ImmGetIMEFileNameA names: what was typed of a character, as it sounds. Both answer its length.
UINT GetReadingString(HIMC context, UINT size, WCHAR* reading, int* errorIndex, BOOL* isVertical, UINT* mostCharacters);
BOOL ShowReadingWindow(HIMC context, BOOL show);
