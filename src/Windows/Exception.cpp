// Processor exceptions of guarded calls, and the run-time library's way to give up, which becomes one.
#include "Win/Kernel.h"

#include <csignal>
#include <utility>

// Calls the body as WinGuardedCall(body, parameter), and answers 0. When WinOnException goes on at WinGuardedEnd, with the
// stack as it is there, it answers what that has put into the register for it: all registers of the caller are back.
asm(R"(
    .text
    .globl WinGuardedCall
    .globl WinGuardedEnd
    .def WinGuardedCall; .scl 2; .type 32; .endef
    .seh_proc WinGuardedCall
WinGuardedCall:
    pushq %rbp
    .seh_pushreg %rbp
    pushq %rbx
    .seh_pushreg %rbx
    pushq %rsi
    .seh_pushreg %rsi
    pushq %rdi
    .seh_pushreg %rdi
    pushq %r12
    .seh_pushreg %r12
    pushq %r13
    .seh_pushreg %r13
    pushq %r14
    .seh_pushreg %r14
    pushq %r15
    .seh_pushreg %r15
    subq $200, %rsp
    .seh_stackalloc 200
    movaps %xmm6, 32(%rsp)
    .seh_savexmm %xmm6, 32
    movaps %xmm7, 48(%rsp)
    .seh_savexmm %xmm7, 48
    movaps %xmm8, 64(%rsp)
    .seh_savexmm %xmm8, 64
    movaps %xmm9, 80(%rsp)
    .seh_savexmm %xmm9, 80
    movaps %xmm10, 96(%rsp)
    .seh_savexmm %xmm10, 96
    movaps %xmm11, 112(%rsp)
    .seh_savexmm %xmm11, 112
    movaps %xmm12, 128(%rsp)
    .seh_savexmm %xmm12, 128
    movaps %xmm13, 144(%rsp)
    .seh_savexmm %xmm13, 144
    movaps %xmm14, 160(%rsp)
    .seh_savexmm %xmm14, 160
    movaps %xmm15, 176(%rsp)
    .seh_savexmm %xmm15, 176
    .seh_endprologue
    .seh_handler WinOnException, @except
    movq %rcx, %rax
    movq %rdx, %rcx
    call *%rax
    xorl %eax, %eax
WinGuardedEnd:
    movaps 32(%rsp), %xmm6
    movaps 48(%rsp), %xmm7
    movaps 64(%rsp), %xmm8
    movaps 80(%rsp), %xmm9
    movaps 96(%rsp), %xmm10
    movaps 112(%rsp), %xmm11
    movaps 128(%rsp), %xmm12
    movaps 144(%rsp), %xmm13
    movaps 160(%rsp), %xmm14
    movaps 176(%rsp), %xmm15
    addq $200, %rsp
    popq %r15
    popq %r14
    popq %r13
    popq %r12
    popq %rdi
    popq %rsi
    popq %rbx
    popq %rbp
    ret
    .seh_endproc
)");
extern "C" DWORD WinGuardedCall(void (*body)(void*), void* parameter);
extern "C" const char WinGuardedEnd[];

namespace
{
constexpr DWORD ABORTED = 0x40000015;     // the system's own code for a program that gives up

constinit thread_local ExceptionFilter t_filter = nullptr;

// C++ exceptions pass through here, too, and are nobody's affair but of those who catch them.
bool IsOfProcessor(DWORD code)
{
    return code >> 28 == 0xC || code == EXCEPTION_BREAKPOINT || code == ABORTED;
}

// The report of a stack that has run out is written on what each thread keeps of it.
void NTAPI KeepStack(void*, DWORD reason, void*)
{
    constexpr ULONG FOR_REPORT = 0x20000;
    constexpr ULONG PAGE = 0x1000;
    ULONG size = FOR_REPORT;
    if ((reason != DLL_PROCESS_ATTACH && reason != DLL_THREAD_ATTACH) || !SetThreadStackGuarantee(&size))
        return;
    // Where all of the stack is there from the start, its end would only be noticed below what is kept.
    MEMORY_BASIC_INFORMATION stack;
    DWORD before = 0;
    if (VirtualQuery(&stack, &stack, sizeof stack))
        VirtualProtect(static_cast<BYTE*>(stack.AllocationBase) + FOR_REPORT, PAGE, PAGE_READWRITE | PAGE_GUARD,
                       &before);
}
// The system calls what stands there on each new thread.
[[gnu::section(".CRT$XLB"), gnu::used]] const PIMAGE_TLS_CALLBACK s_keepStack = KeepStack;

// Instead of the box that the library would show.
[[maybe_unused]] const auto s_formerAbort = std::signal(SIGABRT, [](int) { RaiseException(ABORTED, 0, 0, nullptr); });
}

// The system calls this with the stack pointer of the guarded call, after everybody below it has declined.
extern "C" EXCEPTION_DISPOSITION WinOnException(EXCEPTION_RECORD* record, void* stack, CONTEXT* context, void*)
{
    constexpr DWORD UNWINDS = 0x66;
    if (record->ExceptionFlags & UNWINDS || !IsOfProcessor(record->ExceptionCode))
        return ExceptionContinueSearch;
    EXCEPTION_POINTERS exception = {record, context};
    switch (t_filter(&exception))
    {
    case EXCEPTION_CONTINUE_EXECUTION:
        return ExceptionContinueExecution;
    case EXCEPTION_EXECUTE_HANDLER:
        context->Rax = record->ExceptionCode;
        context->Rsp = reinterpret_cast<uintptr_t>(stack);
        context->Rip = reinterpret_cast<uintptr_t>(WinGuardedEnd);
        return ExceptionContinueExecution;
    default:
        return ExceptionContinueSearch;
    }
}

DWORD CallGuarded(void (*body)(void*), void* parameter, ExceptionFilter filter)
{
    const ExceptionFilter outer = std::exchange(t_filter, filter);
    const DWORD code = WinGuardedCall(body, parameter);
    t_filter = outer;
    return code;
}
