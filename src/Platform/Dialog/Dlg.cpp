// Not built yet.
#include "Platform/Dialog/Dlg.h"

Dlg::Dlg(const char16_t* title, int width, int inHeight, bool closeBox) : height(inHeight), fonts{}
{
    OsWindowCreate(this, title, width, inHeight, closeBox);
}

Dlg::~Dlg()
{
    OsWindowDestroy(this);
}

void Dlg::OnIdle()
{
}

void Dlg::OnInput(const OsInputRecord&)
{
}

void Dlg::OnPaint(uint8_t*, int)
{
}

bool DlgRun(Dlg&)
{
    return {};
}

bool DlgPrintUnattended(const char*)
{
    return {};
}

void DlgAddControls(Dlg&, std::initializer_list<DlgControl>)
{
}

void DlgClearControls(Dlg&)
{
}

DlgControl* DlgFindById(Dlg&, uint32_t)
{
    return {};
}

DlgControl* DlgFindByFlags(Dlg&, uint32_t, uint32_t)
{
    return {};
}

DlgControl* DlgControlAt(Dlg&, int, int)
{
    return {};
}

void DlgSetControlText(Dlg&, uint32_t, const char*)
{
}

void DlgSetControlValue(Dlg&, uint32_t, uint32_t)
{
}

void DlgPress(Dlg&, DlgControl*)
{
}

void DlgMoveFocus(Dlg&, DlgMove)
{
}
