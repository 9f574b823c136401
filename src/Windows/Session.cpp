#include "Win/Session.h"

#include "Win/Window.h"

namespace
{
constexpr WCHAR NAME[] = u"Dramhold_Session_Class";

void (*s_procedure)();

// The process ends meanwhile. Once the message is answered, the system would end it. Other threads may have some for the
// window until then.
void WaitForEnd()
{
    constexpr DWORD PATIENCE_MS = 4000, TURN_MS = 10;     // the system's patience is 5 seconds
    for (DWORD waited = 0; waited < PATIENCE_MS; waited += TURN_MS)
    {
        MSG message;
        PeekMessage(&message, nullptr, 0, 0, PM_NOREMOVE);
        Sleep(TURN_MS);
    }
}

LRESULT WindowProcedure(HWND window, UINT message, WPARAM first, LPARAM second)
{
    switch (message)
    {
    case WM_ENDSESSION:
        if (first)
        {
            s_procedure();
            WaitForEnd();
        }
        return 0;
    case WM_CLOSE:     // is meant for windows that can be seen
        return 0;
    default:
        return DefWindowProcW(window, message, first, second);
    }
}

// Only top-level windows are told, and the program's others may belong to threads that are at work.
DWORD WINAPI Watch(void*)
{
    WNDCLASSW windowClass = {};
    windowClass.lpfnWndProc = WindowProcedure;
    windowClass.lpszClassName = NAME;
    RegisterClassW(&windowClass);
    CreateWindowExW(0, NAME, u"", 0, 0, 0, 0, 0, nullptr, nullptr, nullptr, nullptr);
    MSG message;
    while (GetMessage(&message, nullptr, 0, 0) > 0)
        DispatchMessage(&message);
    return 0;
}
}

void WinCallAtSessionEnd(void (*procedure)())
{
    s_procedure = procedure;
    if (const HANDLE thread = CreateThread(nullptr, 0x10000, Watch, nullptr, 0, nullptr))
        CloseHandle(thread);
}
