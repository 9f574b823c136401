// Not built yet.
#include "Platform/Ime/ImeInput.h"

void ImeInitialize()
{
}
void ImeAttachWindow(HWND)
{
}
void ImeShutdown(HWND)
{
}

LRESULT ImeWndProcHook(OsInputEntry*)
{
    return 0;
}

bool ImePeekMessage(MSG* message)
{
    return PeekMessage(message, 0, 0, 0, PM_NOREMOVE);
}

bool ImeGetMessage(MSG* message, bool* suppress)
{
    *suppress = false;
    return GetMessage(message, 0, 0, 0);
}

bool ImeTranslate(const OsInputEntry&, OsInputRecord*)
{
    return false;
}
bool ImeTranslatePrivate(const OsInputEntry&, OsInputRecord*)
{
    return false;
}

void ImeOnSetFocus(HWND)
{
}
void ImeOnKillFocus(HWND)
{
}
void ImeSetFocusedText(const char16_t*, uint32_t)
{
}
void ImeSetSelection(uint32_t, uint32_t, uint32_t)
{
}
void ImeSetTextExtent(int32_t, int32_t, int32_t, int32_t)
{
}
void ImeDisable(HWND)
{
}
void ImeEnable(HWND)
{
}
void ImeCloseCandidates(HWND, uint32_t)
{
}
void ImeSelectCandidate(HWND, uint32_t, uint32_t)
{
}
void ImeSelectCandidatePage(HWND, uint32_t, uint32_t)
{
}
void ImeCancelComposition(HWND)
{
}
void ImeCompleteComposition(HWND)
{
}
void ImeSetSystemUi(bool)
{
}

void ImePressPageDown()
{
    keybd_event(VK_NEXT, 0, 0, 0);
}
void ImePressPageUp()
{
    keybd_event(VK_PRIOR, 0, 0, 0);
}
