#include "Platform/Dialog/Dlg.h"

#include "Base/Error/Check.h"
#include "Base/rtl/Mem.h"
#include "Base/rtl/Path.h"
#include "Base/rtl/Str.h"
#include "Platform/Os/OsStr.h"
#include "Win/Window.h"

#include <utility>

namespace
{
constexpr int FONT_HEIGHTS[] = {-15, -18, -22};
constexpr uint32_t HOVER_MS = 500;     // until the focus follows the pointer

// For DlgFindByFlags.
constexpr uint32_t FOCUSED_BUTTON = DLG_FOCUSED | DLG_CLICKABLE;
constexpr uint32_t DEFAULT_BUTTON = DLG_IS_DEFAULT | DLG_CLICKABLE;
constexpr uint32_t PRESSED_BUTTON = DLG_PRESSED | DLG_CLICKABLE;

DlgControl* FindAll(Dlg& dialog, uint32_t flags)
{
    return DlgFindByFlags(dialog, flags, flags);
}

// Tells the dialog of a click, when it was this control that was pressed.
void Release(Dlg& dialog, const DlgControl* control)
{
    if (control && control->flags & DLG_PRESSED && control->id)
        dialog.OnCommand(control->id);
    for (DlgControl& each : dialog.controls)     // the command may have changed them
        each.flags &= ~DLG_PRESSED;
    dialog.isDirty = true;
}

void OnKeyDown(Dlg& dialog, uint32_t key)
{
    switch (key)
    {
    case KEY_ENTER:
    case KEY_SPACE:
    {
        OsWindowStopTimer(&dialog);
        DlgControl* focused = FindAll(dialog, FOCUSED_BUTTON);
        return DlgPress(dialog, focused || key == KEY_SPACE ? focused : FindAll(dialog, DEFAULT_BUTTON));
    }
    case KEY_TAB:
    case KEY_UP:
    case KEY_DOWN:
    case KEY_LEFT:
    case KEY_RIGHT:
    {
        OsWindowStopTimer(&dialog);
        const bool isBackwards = key == KEY_TAB ? OsInputIsShiftDown(KEY_SHIFT) : key == KEY_LEFT || key == KEY_UP;
        if (!FindAll(dialog, DLG_PRESSED))
            DlgMoveFocus(dialog, isBackwards ? DlgMove::BACKWARDS : DlgMove::FORWARDS);
        return;
    }
    }
}

void OnMouseMove(Dlg& dialog, int x, int y)
{
    DlgControl* previous = FindAll(dialog, DLG_HOVERED);
    DlgControl* hovered = DlgControlAt(dialog, x, y);
    if (hovered && !(hovered->flags & DLG_HOVERS))
        hovered = nullptr;
    if (hovered == previous)
        return;
    if (previous)
        previous->flags &= ~DLG_HOVERED;
    if (hovered)
    {
        hovered->flags |= DLG_HOVERED;
        OsWindowStartTimer(&dialog, HOVER_MS);
    }
    else
        OsWindowStopTimer(&dialog);
    dialog.isDirty = true;
}

void OnTimer(Dlg& dialog)
{
    DlgControl* hovered = FindAll(dialog, DLG_HOVERED);
    if (!hovered || hovered->flags & DLG_FOCUSED)
        return;
    if (DlgControl* focused = FindAll(dialog, DLG_FOCUSED))
        focused->flags &= ~DLG_FOCUSED;
    hovered->flags |= DLG_FOCUSED;
    dialog.isDirty = true;
}
}     // namespace

Dlg::Dlg(const char16_t* title, int width, int clientHeight, bool closeBox) : height((clientHeight + 3) & ~3)
{
    OsWindowCreate(this, title, width, clientHeight, closeBox);
    uint32_t* font = fonts.data();
    for (const int fontHeight : FONT_HEIGHTS)
    {
        *font++ = OsWindowAddFont(this, fontHeight, false, false);
        *font++ = OsWindowAddFont(this, fontHeight, true, false);
        *font++ = OsWindowAddFont(this, fontHeight, false, true);
    }
}

Dlg::~Dlg()
{
    OsWindowDestroy(this);
}

void Dlg::OnIdle()
{
    if (std::exchange(isDirty, false))
        OsWindowRepaint(this);
}

void Dlg::OnInput(const OsInputRecord& input)
{
    switch (input.kind)
    {
    case OsInputKind::KEY_DOWN:
        return OnKeyDown(*this, input.first);
    case OsInputKind::KEY_UP:
        if (input.first == KEY_ENTER || input.first == KEY_SPACE)
            if (const DlgControl* pressed = FindAll(*this, PRESSED_BUTTON))
                Release(*this, pressed);
        return;
    case OsInputKind::MOUSE_DOWN:
        OsWindowStopTimer(this);
        return DlgPress(*this, DlgControlAt(*this, input.x, input.y));
    case OsInputKind::MOUSE_MOVE:
        return OnMouseMove(*this, input.x, input.y);
    case OsInputKind::MOUSE_UP:
        return Release(*this, DlgControlAt(*this, input.x, input.y));
    case OsInputKind::TIMER:
        return OnTimer(*this);
    case OsInputKind::DEVICE_CHANGE:
        if (input.first)
            OnDeviceArrival();
        return;
    default:
        MemFree(input.attached);     // of an input method, which has nothing to write here
    }
}

void Dlg::OnPaint(uint8_t* pixels, int width)
{
    DlgCanvas canvas = {pixels, width, height, this, fonts};
    for (const DlgControl& control : controls)
        control.draw(canvas, control);
}

bool DlgRun(Dlg& dialog)
{
    const OsWindowAsks asks(&dialog);
    while (!dialog.isDone && OsWindowIsOpen(&dialog))
        OsWindowPumpMessage(true);
    return dialog.isDone;
}

bool DlgPrintUnattended(const char* text)
{
    if (!WinIsUnattended())
        return false;
    std::u16string wide(StrLenA(text) + 1, u'\0');
    OsStrFromShown(wide.data(), text, wide.size());
    MessageBoxW(0, wide.c_str(), AppGetProductName(), MB_OK);     // which prints it then
    return true;
}

void DlgAddControls(Dlg& dialog, std::initializer_list<DlgControl> controls)
{
    dialog.controls.insert(dialog.controls.end(), controls);
    DlgMoveFocus(dialog, DlgMove::NONE);
}

void DlgClearControls(Dlg& dialog)
{
    dialog.controls.clear();
    dialog.isDirty = true;
}

DlgControl* DlgFindById(Dlg& dialog, uint32_t id)
{
    const auto found = std::ranges::find(dialog.controls, id, &DlgControl::id);
    return found != dialog.controls.end() ? &*found : nullptr;
}

DlgControl* DlgFindByFlags(Dlg& dialog, uint32_t mask, uint32_t value)
{
    if (!ED_CHECK((value & ~mask) == 0))
        return nullptr;
    const auto found = std::ranges::find_if(dialog.controls,
                                            [&](const DlgControl& control) { return (control.flags & mask) == value; });
    return found != dialog.controls.end() ? &*found : nullptr;
}

DlgControl* DlgControlAt(Dlg& dialog, int x, int y)
{
    for (auto control = dialog.controls.rbegin(); control != dialog.controls.rend(); ++control)
    {
        const OsRect& rect = control->rect;
        if (x >= rect.left && x < rect.right && y >= rect.top && y < rect.bottom)
            return &*control;
    }
    return nullptr;
}

void DlgSetControlText(Dlg& dialog, uint32_t id, const char* text)
{
    DlgControl* control = DlgFindById(dialog, id);
    if (!ED_CHECK(control && text))
        return;
    control->text = text;
    dialog.isDirty = true;
}

void DlgSetControlValue(Dlg& dialog, uint32_t id, uint32_t value)
{
    DlgControl* control = DlgFindById(dialog, id);
    if (!ED_CHECK(control) || control->value == value)
        return;
    control->value = value;
    dialog.isDirty = true;
}

void DlgPress(Dlg& dialog, DlgControl* control)
{
    if (!control)
        return;
    control->flags |= DLG_PRESSED;
    dialog.isDirty = true;
}

void DlgMoveFocus(Dlg& dialog, DlgMove move)
{
    DlgControl* first = nullptr;     // of all tab stops
    DlgControl* last = nullptr;
    DlgControl* fallback = nullptr;
    DlgControl* chosen = nullptr;
    bool isBehindFocus = false;
    for (DlgControl& control : dialog.controls)
    {
        const bool isStop = control.flags & DLG_TAB_STOP;
        if (!fallback && control.flags & DLG_FALLBACK)
            fallback = &control;
        if (control.flags & DLG_FOCUSED && !chosen)
        {
            chosen = move == DlgMove::NONE ? &control : move == DlgMove::BACKWARDS ? last : nullptr;
            isBehindFocus = move == DlgMove::FORWARDS;
        }
        else if (isStop && std::exchange(isBehindFocus, false))
            chosen = &control;
        if (isStop)
        {
            first = first ? first : &control;
            last = &control;
        }
        control.flags &= ~(DLG_FOCUSED | DLG_IS_DEFAULT);
    }
    if (!chosen)
        chosen = move == DlgMove::BACKWARDS ? last : first;
    if (chosen)
        chosen->flags |= DLG_FOCUSED;
    DlgControl* button = chosen && chosen->flags & DLG_CLICKABLE ? chosen : fallback;
    if (button)
        button->flags |= DLG_IS_DEFAULT;
    dialog.isDirty = true;
}
