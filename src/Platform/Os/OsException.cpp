#include "Platform/Os/OsException.h"

LONG OsFilterBreakpoint(EXCEPTION_POINTERS* exception)
{
    constexpr uint8_t BREAKPOINT = 0xCC;
    constexpr uint8_t RETURN = 0xC3;
    if (exception->ExceptionRecord->ExceptionCode != EXCEPTION_BREAKPOINT)
        return EXCEPTION_EXECUTE_HANDLER;
    // A breakpoint before a return is a call of the debugger, one before another is filler between routines: both
    // are for the crash report.
    uint8_t code[2];
    size_t read = 0;
    const bool known =
        ReadProcessMemory(GetCurrentProcess(), exception->ExceptionRecord->ExceptionAddress, code, sizeof(code), &read);
    if (known && code[0] == BREAKPOINT && (code[1] == RETURN || code[1] == BREAKPOINT))
        return EXCEPTION_EXECUTE_HANDLER;
    ++exception->ContextRecord->Rip;
    return EXCEPTION_CONTINUE_EXECUTION;
}

bool OsResetStackGuard(DWORD)
{
    return false;
}
