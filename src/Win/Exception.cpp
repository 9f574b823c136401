// Processor exceptions: signals of the failing thread, given to filters as exception records.
#include "Win/Crash.h"
#include "Win/KernelInt.h"

#include <cerrno>
#include <csetjmp>
#include <csignal>
#include <new>
#include <pthread.h>
#include <sys/mman.h>
#include <sys/syscall.h>
#include <ucontext.h>
#include <unistd.h>

// Libraries find this before the system's own. Their threads block all signals, as the graphics driver's do. But one that blocks
// SIGBUS ends the whole program where OnException would help it.
extern "C" [[gnu::visibility("default")]] int pthread_sigmask(int how, const sigset_t* signals,
                                                              sigset_t* before) noexcept
{
    sigset_t others;
    if (signals && how != SIG_UNBLOCK)
    {
        others = *signals;
        sigdelset(&others, SIGBUS);
        signals = &others;
    }
    return sigprocmask(how, signals, before) == 0 ? 0 : errno;
}

namespace
{
constexpr size_t SIGNAL_STACK_SIZE = 256 * 1024;     // reports are written on it
constexpr uintptr_t STACK_GUARD_REACH = 64 * 1024;
constexpr int SIGNALS[] = {SIGSEGV, SIGBUS, SIGFPE, SIGILL, SIGTRAP, SIGABRT};

struct Guard
{
    sigjmp_buf place;
    ExceptionFilter filter;
    Guard* outer;
};

constinit thread_local Guard* t_guard = nullptr;
constinit std::atomic<ExceptionFilter> s_unhandled = nullptr;

// Below its stack a thread has pages that nobody may touch; only a stack that is full reaches them.
bool IsStackOverflow(const siginfo_t& info, const CONTEXT& context)
{
    const auto address = reinterpret_cast<uintptr_t>(info.si_addr);
    const uintptr_t distance = address > context.Rsp ? address - context.Rsp : context.Rsp - address;
    if (info.si_signo != SIGSEGV || distance > STACK_GUARD_REACH)
        return false;
    char byte;
    size_t read = 0;
    return !ReadProcessMemory(GetCurrentProcess(), info.si_addr, &byte, 1, &read);
}

DWORD ExceptionCode(const siginfo_t& info, const CONTEXT& context)
{
    switch (info.si_signo)
    {
    case SIGFPE:
        return info.si_code == FPE_INTDIV ? EXCEPTION_INT_DIVIDE_BY_ZERO : EXCEPTION_FLT_INVALID_OPERATION;
    case SIGILL:
        return EXCEPTION_ILLEGAL_INSTRUCTION;
    case SIGTRAP:
        return EXCEPTION_BREAKPOINT;
    case SIGABRT:
        return EXCEPTION_ABORTED;
    default:
        return IsStackOverflow(info, context) ? EXCEPTION_STACK_OVERFLOW : EXCEPTION_ACCESS_VIOLATION;
    }
}

bool ReplacePage(void* page, size_t size)
{
    if (madvise(page, size, MADV_WIPEONFORK) == 0)     // only where no file is: another thread has replaced it by now
        return true;
    void* const other = mremap(page, 0, size, MREMAP_MAYMOVE);     // a second view, which only shared files can have
    if (other == MAP_FAILED)
        return false;
    munmap(other, size);
    // Asked of the system itself, as the thread sanitizer takes mmap for a write to the page.
    constexpr int ACCESS = PROT_READ | PROT_WRITE, KIND = MAP_PRIVATE | MAP_ANONYMOUS | MAP_FIXED;
    return syscall(SYS_mmap, page, size, ACCESS, KIND, -1, 0) != -1;
}

// Libraries share files with other programs, as the graphics driver does its cache of shaders, and count on room for all of
// them. Where a full disk has none, or somebody has cut the file off, they go on with a page that only this program has.
bool ReplaceLostPage(const siginfo_t& info)
{
    if (info.si_signo != SIGBUS || info.si_code != BUS_ADRERR)
        return false;
    const auto size = static_cast<size_t>(sysconf(_SC_PAGESIZE));
    void* const page = reinterpret_cast<void*>(reinterpret_cast<uintptr_t>(info.si_addr) & ~(size - 1));
    static constinit std::atomic_flag s_isReplacing;     // threads may miss the same page at once
    while (s_isReplacing.test_and_set())
        continue;
    const bool isReplaced = ReplacePage(page, size);
    s_isReplacing.clear();
    return isReplaced;
}

void OnException(int signal, siginfo_t* info, void* signalContext)
{
    const int savedErrno = errno;
    if (ReplaceLostPage(*info))
    {
        errno = savedErrno;
        return;
    }
    CONTEXT context;
    ContextFromSignal(context, signalContext);
    if (signal == SIGTRAP)
        --context.Rip;     // filters expect it at the breakpoint, not behind it

    EXCEPTION_RECORD record = {};
    record.ExceptionCode = ExceptionCode(*info, context);
    record.ExceptionAddress = reinterpret_cast<void*>(context.Rip);
    if (signal == SIGSEGV || signal == SIGBUS)
    {
        constexpr greg_t WRITES = 2, EXECUTES = 16;
        const greg_t error = static_cast<const ucontext_t*>(signalContext)->uc_mcontext.gregs[REG_ERR];
        record.NumberParameters = 2;
        record.ExceptionInformation[0] = error & WRITES     ? EXCEPTION_WRITE_FAULT
                                         : error & EXECUTES ? EXCEPTION_EXECUTE_FAULT
                                                            : EXCEPTION_READ_FAULT;
        record.ExceptionInformation[1] = reinterpret_cast<uintptr_t>(info->si_addr);
    }

    EXCEPTION_POINTERS exception{&record, &context};
    Guard* guard = t_guard;
    const ExceptionFilter filter = guard ? guard->filter : s_unhandled.load();
    const LONG verdict = filter ? filter(&exception) : EXCEPTION_EXECUTE_HANDLER;
    if (verdict == EXCEPTION_CONTINUE_EXECUTION)
    {
        ContextToSignal(context, signalContext);
        errno = savedErrno;
        return;
    }
    if (!guard)
        WinEndProcess(1);
    pthread_sigmask(SIG_SETMASK, &static_cast<const ucontext_t*>(signalContext)->uc_sigmask, nullptr);
    siglongjmp(guard->place, static_cast<int>(record.ExceptionCode));
}

void InstallHandlers()
{
    static const bool installed = []
    {
        // The thread that installs them, usually the main thread, keeps its signal stack to the end.
        alignas(ExceptionStack) static unsigned char stack[sizeof(ExceptionStack)];
        new (stack) ExceptionStack;
        struct sigaction action = {};
        action.sa_sigaction = OnException;
        action.sa_flags = SA_SIGINFO | SA_ONSTACK | SA_NODEFER;
        for (const int signal : SIGNALS)
            sigaction(signal, &action, nullptr);
        return true;
    }();
    (void)installed;
}
}

void ContextFromSignal(CONTEXT& to, const void* signalContext)
{
    const greg_t* r = static_cast<const ucontext_t*>(signalContext)->uc_mcontext.gregs;
    const auto u = [r](int index) { return static_cast<uint64_t>(r[index]); };
    to = {u(REG_RAX), u(REG_RBX), u(REG_RCX), u(REG_RDX), u(REG_RSI), u(REG_RDI), u(REG_RBP), u(REG_RSP), u(REG_R8),
          u(REG_R9),  u(REG_R10), u(REG_R11), u(REG_R12), u(REG_R13), u(REG_R14), u(REG_R15), u(REG_RIP)};
    to.EFlags = static_cast<DWORD>(r[REG_EFL]);
    to.SegCs = static_cast<WORD>(u(REG_CSGSFS));
    to.SegGs = static_cast<WORD>(u(REG_CSGSFS) >> 16);
    to.SegFs = static_cast<WORD>(u(REG_CSGSFS) >> 32);
    to.SegSs = static_cast<WORD>(u(REG_CSGSFS) >> 48);
}

void ContextToSignal(const CONTEXT& from, void* signalContext)
{
    greg_t* r = static_cast<ucontext_t*>(signalContext)->uc_mcontext.gregs;
    const struct
    {
        int index;
        uint64_t value;
    } values[] = {
        {REG_RAX, from.Rax}, {REG_RBX, from.Rbx}, {REG_RCX, from.Rcx},    {REG_RDX, from.Rdx}, {REG_RSI, from.Rsi},
        {REG_RDI, from.Rdi}, {REG_RBP, from.Rbp}, {REG_RSP, from.Rsp},    {REG_R8, from.R8},   {REG_R9, from.R9},
        {REG_R10, from.R10}, {REG_R11, from.R11}, {REG_R12, from.R12},    {REG_R13, from.R13}, {REG_R14, from.R14},
        {REG_R15, from.R15}, {REG_RIP, from.Rip}, {REG_EFL, from.EFlags},
    };
    for (const auto& value : values)
        r[value.index] = static_cast<greg_t>(value.value);
}

__attribute__((noinline)) void RtlCaptureContext(CONTEXT* context)
{
    ucontext_t system;
    getcontext(&system);
    ContextFromSignal(*context, &system);
    const auto* frame = static_cast<const uint64_t*>(__builtin_frame_address(0));
    context->Rbp = frame[0];
    context->Rip = frame[1];
    context->Rsp = reinterpret_cast<uint64_t>(frame + 2);
}

ExceptionStack::ExceptionStack()
{
    m_memory = mmap(nullptr, SIGNAL_STACK_SIZE, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    stack_t stack = {}, previous = {};
    stack.ss_sp = m_memory;
    stack.ss_size = SIGNAL_STACK_SIZE;
    sigaltstack(m_memory == MAP_FAILED ? nullptr : &stack, &previous);
    m_previousMemory = previous.ss_sp;
    m_previousSize = previous.ss_size;
    m_previousFlags = previous.ss_flags;
}

ExceptionStack::~ExceptionStack()
{
    stack_t previous = {};
    previous.ss_sp = m_previousMemory;
    previous.ss_size = m_previousSize;
    previous.ss_flags = m_previousFlags;
    sigaltstack(&previous, nullptr);
    if (m_memory != MAP_FAILED)
        munmap(m_memory, SIGNAL_STACK_SIZE);
}

ExceptionFilter SetUnhandledExceptionFilter(ExceptionFilter filter)
{
    InstallHandlers();
    return s_unhandled.exchange(filter);
}

DWORD CallGuarded(void (*body)(void*), void* parameter, ExceptionFilter filter)
{
    InstallHandlers();
    Guard guard;
    guard.filter = filter;
    guard.outer = t_guard;
    // The signal mask is put back by whoever jumps here, which spares every call the look at it.
    if (const int code = sigsetjmp(guard.place, 0))
    {
        t_guard = t_guard->outer;
        return static_cast<DWORD>(code);
    }
    t_guard = &guard;
    body(parameter);
    t_guard = guard.outer;
    return 0;
}
