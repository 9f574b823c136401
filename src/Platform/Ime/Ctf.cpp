// Not built yet.
#include "Platform/Ime/Ctf.h"

bool CtfInitialize()
{
    return false;
}
void CtfAttachWindow(HWND)
{
}
void CtfShutdown()
{
}
void CtfEnable()
{
}
void CtfDisable()
{
}
void CtfFocusDocument()
{
}
void CtfSelectCandidate(uint32_t)
{
}
void CtfAbortCandidates()
{
}
void CtfSetSystemUi(bool)
{
}
void CtfTerminateComposition()
{
}
bool CtfPumpPeek(MSG*, BOOL*)
{
    return false;
}
bool CtfPumpGet(MSG*, BOOL*)
{
    return false;
}
bool CtfKeyDown(const MSG&)
{
    return false;
}
bool CtfKeyUp(const MSG&)
{
    return false;
}
void CtfSetText(const char16_t*, uint32_t)
{
}
void CtfSetSelection(uint32_t, uint32_t, uint32_t)
{
}
void CtfSetTextExtent(const RECT&)
{
}
