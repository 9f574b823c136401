#include "Win/Process.h"

#include "Win/Crash.h"
#include "Win/Ghost.h"
#include "Win/Kernel.h"
#include "Win/Uncover.h"
#include "Win/Window.h"

// clang-format off
#include "Win/HeadersBegin.h"
#include <aclapi.h>
#include "Win/HeadersEnd.h"
// clang-format on

BOOL WinIsUnattended()
{
    return !WinMayHaveUser();
}

// The thread that shows the picture may be at work.
void WinUncoverScreen()
{
    const HWND front = GetForegroundWindow();
    DWORD process = 0;
    GetWindowThreadProcessId(front, &process);
    if (process == GetCurrentProcessId() && GetWindowLongPtrW(front, GWL_STYLE) & WS_POPUP)
        ShowWindowAsync(front, SW_MINIMIZE);
}

// Here only the user himself and administrators can read the options of a program.
void WinForgetOption(const char*)
{
}

bool WinAnswers(HWND window)
{
    constexpr UINT PATIENCE_MS = 1000;
    DWORD_PTR result = 0;
    return SendMessageTimeoutW(window, WM_NULL, 0, 0, SMTO_ABORTIFHUNG, PATIENCE_MS, &result) != 0;
}

// The system gives memory away more quickly than the client asks for it.
void WinWarmHeap()
{
}

std::string WinPathToHost(const WCHAR* path)
{
    char text[1024] = "";
    WideCharToMultiByte(CP_UTF8, 0, path, -1, text, sizeof text, nullptr, nullptr);
    return text;
}

namespace
{
struct Token
{
    alignas(TOKEN_USER) BYTE bytes[sizeof(TOKEN_USER) + SECURITY_MAX_SID_SIZE];
    SID* User() { return static_cast<SID*>(reinterpret_cast<TOKEN_USER*>(bytes)->User.Sid); }
};

SID* User()
{
    static Token* const token = []
    {
        auto* read = new Token{};
        HANDLE process = nullptr;
        DWORD size = 0;
        OpenProcessToken(GetCurrentProcess(), TOKEN_QUERY, &process);
        GetTokenInformation(process, TokenUser, read->bytes, sizeof read->bytes, &size);
        CloseHandle(process);
        return read;
    }();
    return token->User();
}

struct List
{
    alignas(ACL) BYTE bytes[512];
    operator ACL*() { return reinterpret_cast<ACL*>(bytes); }
};

// What is made in a folder with the list has it, too.
List* MakeList(bool everyoneReads)
{
    auto* list = new List{};
    InitializeAcl(*list, sizeof list->bytes, ACL_REVISION);
    constexpr DWORD INHERITED = OBJECT_INHERIT_ACE | CONTAINER_INHERIT_ACE;
    AddAccessAllowedAceEx(*list, ACL_REVISION, INHERITED, GENERIC_ALL, User());
    if (everyoneReads)
    {
        BYTE everyone[SECURITY_MAX_SID_SIZE];
        DWORD size = sizeof everyone;
        CreateWellKnownSid(WinWorldSid, nullptr, everyone, &size);
        AddAccessAllowedAceEx(*list, ACL_REVISION, INHERITED, GENERIC_READ | GENERIC_EXECUTE, everyone);
    }
    return list;
}
}

ACL* WinAccessList(WinAccess access)
{
    static List* const ownerOnly = MakeList(false);
    static List* const program = MakeList(true);
    return access == WinAccess::PROGRAM ? *program : *ownerOnly;
}
