#include "Platform/Os/OsSingleInstance.h"

#include "Base/rtl/Log.h"
#include "Base/rtl/Str.h"
#include "Platform/Os/OsAnsi.h"
#include "Platform/Os/OsStr.h"
#include "Win/Ghost.h"

namespace
{
constexpr DWORD STEP_MS = 250;
constexpr DWORD PATIENCE_MS = 20000;           // with one that ends, or hangs
constexpr DWORD LONGEST_CLOSING_MS = 2000;     // from when the player closes a window until nobody sees it any more
constexpr size_t NAME_SIZE = 256;

// Owned by this process to its end, so that later ones find it.
HANDLE CreateInstanceMutex(const char* name, bool* isFirst)
{
    SECURITY_DESCRIPTOR everyone;
    InitializeSecurityDescriptor(&everyone, SECURITY_DESCRIPTOR_REVISION);
    SetSecurityDescriptorDacl(&everyone, TRUE, nullptr, FALSE);
    SECURITY_ATTRIBUTES security = {sizeof(security), &everyone, FALSE};

    HANDLE mutex = CreateMutexA(&security, TRUE, name);
    *isFirst = mutex && GetLastError() != ERROR_ALREADY_EXISTS;
    if (mutex)
        return mutex;
    LogPrint(LOG_FAILURE, "CreateMutexA() failed with GetLastError() %x", GetLastError());
    mutex = OpenMutexA(0, FALSE, name);
    if (!mutex)
        LogPrint(LOG_FAILURE, "OpenMutexA() failed with GetLastError() %x", GetLastError());
    return mutex;
}

// Whether the window is one of that title, whose program still answers.
bool IsOther(HWND window, LPARAM title)
{
    constexpr char16_t CLASS_PREFIX[] = u"Dramhold";
    char16_t className[16];
    GetClassNameW(window, className, 16);
    if (StrCompareW(className, CLASS_PREFIX, std::size(CLASS_PREFIX) - 1) != 0)
        return false;
    char16_t windowTitle[NAME_SIZE];
    char narrow[NAME_SIZE];
    OsAnsiGetWindowText(window, windowTitle, NAME_SIZE);
    OsStrToAnsi(narrow, windowTitle, NAME_SIZE);
    return StrCompareA(narrow, reinterpret_cast<const char*>(title), NAME_SIZE - 1) == 0 && WinAnswers(window);
}
}     // namespace

OsInstance OsSingleInstanceCheck(const char* windowTitle)
{
    char name[NAME_SIZE];
    StrCopyA(name, "DH-Mutex-Window-", sizeof(name));
    StrAppendA(name, windowTitle, sizeof(name));
    bool isFirst;
    const HANDLE mutex = CreateInstanceMutex(name, &isFirst);
    if (isFirst)
        return OsInstance::ONLY;
    if (!mutex)
        return OsInstance::UNREACHABLE;

    WNDENUMPROC look = OsSingleInstanceEnumProc;
    DWORD shown = 0;
    for (DWORD waited = 0; waited < PATIENCE_MS; waited += STEP_MS)
    {
        const bool isShown = !EnumWindows(look, reinterpret_cast<LPARAM>(windowTitle));
        if (isShown)     // it comes to the front once: the player may turn to another window meanwhile
            look = [](HWND window, LPARAM title) { return BOOL{!IsOther(window, title)}; };
        shown = isShown ? shown + STEP_MS : 0;
        // When the other one has ended, in order or not, the mutex is ours.
        const DWORD result = WaitForSingleObject(mutex, STEP_MS);
        if (result == WAIT_OBJECT_0 || result == WAIT_ABANDONED)
            return OsInstance::ONLY;
        if (shown > LONGEST_CLOSING_MS)
            return OsInstance::SHOWN;
    }
    return OsInstance::UNREACHABLE;
}

BOOL OsSingleInstanceEnumProc(HWND window, LPARAM title)
{
    if (!IsOther(window, title))
        return TRUE;
    if (IsIconic(window))
        ShowWindow(window, SW_RESTORE);
    const HWND popup = GetLastActivePopup(window);
    const HWND front = popup ? popup : window;
    if (IsWindowVisible(front))
    {
        SetForegroundWindow(front);
        ShowWindow(front, SW_SHOW);
    }
    return FALSE;
}
