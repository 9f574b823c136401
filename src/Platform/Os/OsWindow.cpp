#include "Platform/Os/OsWindow.h"

#include "Base/rtl/Array.h"
#include "Base/rtl/Str.h"
#include "Platform/Os/OsStr.h"
#include "Platform/Os/OsUrl.h"
#include "Win/Gdi.h"
#include "Win/Library.h"
#include "Win/System.h"
#include "Win/Window.h"

#include <algorithm>
#include <cstdlib>

namespace
{
constexpr char16_t CLASS_NAME[] = u"Dramhold_Dialog_Class";
constexpr int BYTES_PER_PIXEL = 3;
constexpr uintptr_t TIMER = 1;
constexpr size_t LONGEST_LINE = 1024;

struct Font
{
    HFONT font;
    int height;
};

struct WindowRecord
{
    HBITMAP backBuffer;
    uint8_t* pixels;
    Array<Font> fonts;
    HDC paint;     // only while it paints
    OsWindow* owner;
    int width;
    int height;
    int scale;     // of the owner's pixels to those of the screen
    HWND window;
    uint32_t number;     // the later it was created, the higher
};

struct State
{
    Array<WindowRecord> windows = Array<WindowRecord>(ArrayStep{5});
    Array<uint32_t> free = Array<uint32_t>(ArrayStep{64});
    HWND current = 0;
    uint32_t lastNumber = 0;
    Array<OsWindow*> asking;     // the last one gets the answer
};
State s_state;

WindowRecord* RecordOf(const OsWindow* object)
{
    if (!ED_CHECK(object && object->index < s_state.windows.Count() && s_state.windows[object->index].owner == object))
        return nullptr;
    return &s_state.windows[object->index];
}

WindowRecord* RecordOf(HWND window)
{
    const auto index = static_cast<size_t>(GetWindowLongPtr(window, GWLP_USERDATA));
    return index < s_state.windows.Count() && s_state.windows[index].window == window ? &s_state.windows[index]
                                                                                      : nullptr;
}

const Font* FontOf(const WindowRecord* record, uint32_t font)
{
    return record && font < record->fonts.Count() ? &record->fonts[font] : nullptr;
}

void CreateBackBuffer(WindowRecord& record, HDC dc)
{
    BITMAPINFO info = {};
    BITMAPINFOHEADER& header = info.bmiHeader;
    header.biSize = sizeof(header);
    header.biWidth = record.width;
    header.biHeight = -record.height;     // the top row first
    header.biPlanes = 1;
    header.biBitCount = BYTES_PER_PIXEL * 8;
    void* pixels = nullptr;
    record.backBuffer = CreateDIBSection(dc, &info, 0, &pixels, nullptr, 0);
    record.pixels = static_cast<uint8_t*>(pixels);
}

// The owner may create windows while it paints, which moves the records: so it is looked up anew after that.
void PaintTo(HWND window, HDC target)
{
    WindowRecord* record = RecordOf(window);
    if (!record || record->paint)
        return;
    HDC memory = CreateCompatibleDC(target);
    if (!record->backBuffer)
        CreateBackBuffer(*record, target);
    if (record->pixels)
    {
        record->paint = memory;
        const COLORREF face = GetSysColor(COLOR_BTNFACE);
        const uint8_t color[BYTES_PER_PIXEL] = {static_cast<uint8_t>(face >> 16), static_cast<uint8_t>(face >> 8),
                                                static_cast<uint8_t>(face)};
        const int count = record->width * record->height;
        for (int i = 0; i < count; ++i)
            std::copy_n(color, BYTES_PER_PIXEL, record->pixels + i * BYTES_PER_PIXEL);

        const HGDIOBJ previous = SelectObject(memory, record->backBuffer);
        record->owner->OnPaint(record->pixels, record->width);
        record = RecordOf(window);
        if (record)
        {
            StretchBlt(target, 0, 0, record->width * record->scale, record->height * record->scale, memory, 0, 0,
                       record->width, record->height, SRCCOPY);
            record->paint = nullptr;
        }
        SelectObject(memory, previous);
    }
    DeleteDC(memory);
}

void Paint(HWND window)
{
    PAINTSTRUCT paint;
    PaintTo(window, BeginPaint(window, &paint));
    EndPaint(window, &paint);
}

// True when it was meant for a window that waits.
bool LeadsToAsking(HWND window, UINT message)
{
    const bool isMeantForOne =
        message == WM_LBUTTONDOWN || message == WM_KEYDOWN || message == WM_CHAR || message == WM_CLOSE;
    const WindowRecord* waiting = isMeantForOne ? RecordOf(window) : nullptr;
    const WindowRecord* asking = s_state.asking.IsEmpty() ? nullptr : RecordOf(s_state.asking.Last());
    if (!waiting || !asking || !asking->window || waiting->number >= asking->number)
        return false;
    SetWindowPos(asking->window, HWND_TOP, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE);
    SetForegroundWindow(asking->window);
    return true;
}

LRESULT WindowProcedure(HWND window, UINT message, WPARAM first, LPARAM second)
{
    if (LeadsToAsking(window, message))
        return 0;
    bool handled = false;
    switch (message)
    {
    case WM_CREATE:
    {
        const auto* create = reinterpret_cast<const CREATESTRUCTW*>(second);
        const auto index = reinterpret_cast<intptr_t>(create->lpCreateParams);
        SetWindowLongPtr(window, GWLP_USERDATA, index);
        s_state.windows[static_cast<size_t>(index)].window = window;
        s_state.current = window;
        break;
    }
    case WM_DESTROY:
        if (s_state.current == window)
            s_state.current = 0;
        break;
    case WM_CLOSE:
        if (const WindowRecord* record = RecordOf(window); record && !record->owner->OnClose())
            return 0;
        break;
    case WM_ENDSESSION:     // whoever runs a dialog sees that it has gone, as if it had been closed
        if (first)          // else the user went on with it after all
            DestroyWindow(window);
        return 0;
    case WM_PAINT:
        Paint(window);
        handled = true;
        break;
    case WM_ACTIVATEAPP:
        SetPriorityClass(GetCurrentProcess(), first ? NORMAL_PRIORITY_CLASS : IDLE_PRIORITY_CLASS);
        break;
    case WM_SYSCOMMAND:
        handled = (first & 0xFFF0) == SC_KEYMENU;
        break;
    case WM_LBUTTONDOWN:
        SetCapture(window);
        break;
    case WM_LBUTTONUP:
        ReleaseCapture();
        break;
    }
    OsInputRecord input;
    if (const WindowRecord* record = RecordOf(window))
        if (OsInputTranslate({window, message, first, second, nullptr}, &input))
        {
            input.x /= record->scale;
            input.y /= record->scale;
            record->owner->OnInput(input);
        }
    if (message == WM_DESTROY)
        if (WindowRecord* record = RecordOf(window))
            record->window = 0;
    return handled ? 0 : DefWindowProcW(window, message, first, second);
}

// As the system asks for it, and the screen has room for it.
int ChooseScale(int width, int height)
{
    constexpr int USUAL_DPI = 96;
    const HDC screen = GetDC(0);
    const int wanted = (GetDeviceCaps(screen, LOGPIXELSX) + USUAL_DPI / 2) / USUAL_DPI;
    ReleaseDC(0, screen);
    return std::max(std::min({wanted, GetSystemMetrics(SM_CXSCREEN) / width, GetSystemMetrics(SM_CYSCREEN) / height}),
                    1);
}

void DeleteFonts(WindowRecord& record)
{
    for (const Font& font : record.fonts)
        DeleteObject(font.font);
    record.fonts.Free();
}

// In these languages a line may break between any two characters, when the system can show them at all.
bool BreaksAnywhere()
{
    const struct
    {
        UINT codePage;
        OsLanguage language;
    } languages[] = {{932, OsLanguage::JAPANESE},
                     {949, OsLanguage::KOREAN},
                     {950, OsLanguage::CHINESE_TRADITIONAL},
                     {936, OsLanguage::CHINESE_SIMPLIFIED}};
    const UINT codePage = GetACP();
    const uint32_t user = OsGetUserLanguage();
    return std::ranges::any_of(languages, [&](const auto& known)
                               { return known.codePage == codePage && static_cast<uint32_t>(known.language) == user; });
}

// How many of the characters that fit go into this line.
int BreakLine(const char16_t* line, int fits)
{
    if (BreaksAnywhere())
        return std::max(fits, 1);
    int end = fits;
    while (end > 0 && line[end] != ' ')
        --end;
    return end > 0 ? end : std::max(fits, 1);
}
}     // namespace

void OsWindowCreate(OsWindow* object, const char16_t* title, int width, int height, bool closeBox)
{
    if (!ED_CHECK(object && title))
        return;
    object->index = s_state.free.IsEmpty() ? static_cast<uint32_t>(s_state.windows.Count()) : s_state.free.Pop();
    if (object->index == s_state.windows.Count())
        s_state.windows.Add();
    WindowRecord& record = s_state.windows[object->index];
    record = {};
    record.owner = object;
    record.number = ++s_state.lastNumber;
    record.width = (width + 3) & ~3;
    record.height = (height + 3) & ~3;
    record.scale = ChooseScale(record.width, record.height);

    WNDCLASSW windowClass = {};
    windowClass.lpfnWndProc = WindowProcedure;
    windowClass.hCursor = LoadCursorW(nullptr, IDC_ARROW);
    windowClass.hIcon = OsWindowLoadIcon();
    windowClass.lpszClassName = CLASS_NAME;
    RegisterClassW(&windowClass);

    const DWORD style = WS_VISIBLE | WS_CAPTION | WS_MINIMIZEBOX | (closeBox ? WS_SYSMENU : 0);
    RECT whole = {0, 0, record.width * record.scale, record.height * record.scale};
    AdjustWindowRect(&whole, style, FALSE);
    const int wholeWidth = whole.right - whole.left;
    const int wholeHeight = whole.bottom - whole.top;
    CreateWindowExW(0, CLASS_NAME, title, style, (GetSystemMetrics(SM_CXSCREEN) - wholeWidth) / 2,
                    (GetSystemMetrics(SM_CYSCREEN) - wholeHeight) / 2, wholeWidth, wholeHeight, 0, nullptr, nullptr,
                    reinterpret_cast<void*>(static_cast<uintptr_t>(object->index)));
}

void OsWindowDestroy(OsWindow* object)
{
    WindowRecord* record = RecordOf(object);
    if (!record || !ED_CHECK(!record->paint))
        return;
    if (record->window)
        DestroyWindow(record->window);
    record = RecordOf(object);
    DeleteObject(record->backBuffer);
    DeleteFonts(*record);
    *record = {};
    s_state.free.Add(object->index);
    if (s_state.free.Count() == s_state.windows.Count())
    {
        s_state.windows.Free();
        s_state.free.Free();
    }
}

bool OsWindowClose(OsWindow* object)
{
    const WindowRecord* record = RecordOf(object);
    return record && record->window && DestroyWindow(record->window);
}

bool OsWindowIsOpen(const OsWindow* object)
{
    const WindowRecord* record = RecordOf(object);
    return record && record->window;
}

OsWindowAsks::OsWindowAsks(OsWindow* object)
{
    s_state.asking.Add(object);
}
OsWindowAsks::~OsWindowAsks()
{
    s_state.asking.Pop();
}

uint32_t OsWindowAddFont(OsWindow* object, int height, bool bold, bool underline)
{
    constexpr int LARGE = 21;     // letters from this height on take the face that the system thinks best
    WindowRecord* record = RecordOf(object);
    if (!record)
        return 0;
    const char16_t* face = std::abs(height) < LARGE ? u"MS Shell Dlg" : nullptr;
    const HFONT font = CreateFontW(height, 0, 0, 0, bold ? FW_BOLD : FW_NORMAL, FALSE, underline, FALSE,
                                   DEFAULT_CHARSET, OUT_TT_ONLY_PRECIS, 0, 0, VARIABLE_PITCH | FF_SWISS, face);
    record->fonts.Add(Font{font, std::abs(height)});
    return static_cast<uint32_t>(record->fonts.Count() - 1);
}

int OsWindowGetFontHeight(OsWindow* object, uint32_t font)
{
    const Font* found = FontOf(RecordOf(object), font);
    return ED_CHECK(found) ? found->height : 0;
}

uint32_t OsWindowFontSizeClass(OsWindow* object, uint32_t font)
{
    constexpr int SMALL = 11;
    constexpr int MEDIUM = 17;
    if (OsGetUserLanguage() == 0)
        return 0;
    const int height = OsWindowGetFontHeight(object, font);
    return height <= SMALL ? 1 : height <= MEDIUM ? 2 : 3;
}

int OsWindowTextWidth(OsWindow* object, uint32_t font, const char* text)
{
    const WindowRecord* record = RecordOf(object);
    const Font* found = FontOf(record, font);
    if (!found || !record->paint || !ED_CHECK(text))
        return 0;
    char16_t wide[LONGEST_LINE];
    const int length = static_cast<int>(OsStrFromShown(wide, text, LONGEST_LINE));
    const HGDIOBJ previous = SelectObject(record->paint, found->font);
    SIZE size = {};
    GetTextExtentExPointW(record->paint, wide, length, record->width, nullptr, nullptr, &size);
    SelectObject(record->paint, previous);
    return std::min<int>(size.cx, record->width);
}

void OsWindowDrawText(OsWindow* object, const OsWindowText& text)
{
    const WindowRecord* record = RecordOf(object);
    const Font* font = FontOf(record, text.font);
    if (!font || !record->paint || !ED_CHECK(text.text))
        return;
    const HDC dc = record->paint;
    const HGDIOBJ previous = SelectObject(dc, font->font);

    const char* lineEnd = StrFindCharA(text.text, '\n');
    const size_t bytes = lineEnd ? static_cast<size_t>(lineEnd - text.text) : StrLenA(text.text);
    char narrow[LONGEST_LINE];
    StrCopyA(narrow, text.text, std::min(bytes + 1, LONGEST_LINE));
    char16_t line[LONGEST_LINE];
    int length = static_cast<int>(OsStrFromShown(line, narrow, LONGEST_LINE));

    const OsRect& rect = text.rect;
    const int width = rect.right - rect.left;
    const int height = rect.bottom - rect.top;
    int fits = 0;
    SIZE size = {};
    GetTextExtentExPointW(dc, line, length, width, &fits, nullptr, &size);
    if (text.flags & OS_TEXT_WRAP && size.cx > width)
    {
        length = BreakLine(line, fits);
        line[length] = 0;
        GetTextExtentExPointW(dc, line, length, width, nullptr, nullptr, &size);
    }

    const int x = text.flags & OS_TEXT_RIGHT    ? rect.right - size.cx
                  : text.flags & OS_TEXT_CENTRE ? rect.left + (width - size.cx) / 2
                                                : rect.left;
    const int y = text.flags & OS_TEXT_BOTTOM                            ? rect.bottom - font->height
                  : text.flags & OS_TEXT_MIDDLE && font->height < height ? rect.top + (height - font->height) / 2
                                                                         : rect.top;
    SetBkMode(dc, TRANSPARENT);
    SetTextColor(dc, MakeRgb(text.red, text.green, text.blue));
    if (!(text.flags & OS_TEXT_WRAP))
        IntersectClipRect(dc, rect.left, rect.top, rect.right, rect.bottom);
    TextOutW(dc, x, y, line, length);
    SelectClipRgn(dc, nullptr);
    SelectObject(dc, previous);

    if (!text.next)
        return;
    // What was drawn, counted in the bytes that it came from.
    char drawn[LONGEST_LINE * 2];
    const char* next = text.text + std::min(OsStrToShown(drawn, line, sizeof(drawn)), bytes);
    while (*next == ' ')
        ++next;
    *text.next = *next == '\n' ? next + 1 : next;
}

void OsWindowRepaint(OsWindow* object)
{
    const WindowRecord* record = RecordOf(object);
    if (!record || !record->window)
        return;
    const HWND window = record->window;
    const HDC dc = GetDC(window);
    PaintTo(window, dc);
    ReleaseDC(window, dc);
}

void OsWindowStartTimer(OsWindow* object, uint32_t milliseconds)
{
    const WindowRecord* record = RecordOf(object);
    if (record && record->window)
        SetTimer(record->window, TIMER, milliseconds, nullptr);
}

void OsWindowStopTimer(OsWindow* object)
{
    const WindowRecord* record = RecordOf(object);
    if (record && record->window)
        KillTimer(record->window, TIMER);
}

bool OsWindowPumpMessage(bool wait)
{
    if (std::ranges::none_of(s_state.windows, [](const WindowRecord& record) { return record.window != 0; }))
        return false;
    MSG message;
    if (!PeekMessage(&message, 0, 0, 0, PM_NOREMOVE))
    {
        for (size_t i = 0; i < s_state.windows.Count(); ++i)     // an owner may create or destroy windows here
            if (s_state.windows[i].owner)
                s_state.windows[i].owner->OnIdle();
        if (!wait)
            return true;
    }
    GetMessage(&message, 0, 0, 0);
    TranslateMessage(&message);
    DispatchMessage(&message);
    return true;
}

HICON OsWindowLoadIcon()
{
    constexpr WORD ICON_GAME = 1;
    HICON icon = LoadIconW(GetModuleHandleW(nullptr), MAKEINTRESOURCEW(ICON_GAME));
    return icon ? icon : LoadIconW(nullptr, IDI_WINLOGO);
}

HWND OsWindowGetCurrent()
{
    return s_state.current;
}

void OsWindowCentre(HWND window)
{
    RECT rect;
    if (!GetWindowRect(window, &rect))
        return;
    const auto centred = [](int screen, int size)
    {
        const int place = std::max((screen - size) / 2, 0);
        return place + size > screen ? screen - size : place;
    };
    const int width = rect.right - rect.left;
    const int height = rect.bottom - rect.top;
    MoveWindow(window, centred(GetSystemMetrics(SM_CXSCREEN), width), centred(GetSystemMetrics(SM_CYSCREEN), height),
               width, height, TRUE);
}

void OsWindowMinimize(HWND window)
{
    if (IsWindow(window) && !IsIconic(window))
        ShowWindow(window, SW_MINIMIZE);
}

void OsWindowRestore(HWND window)
{
    if (IsWindow(window))
        ShowWindow(window, SW_RESTORE);
}
