// Kernel objects of the Windows interfaces: threads, events, mutexes, processes, waits, clocks, memory pages.
//
// A failed call tells its reason through GetLastError. A handle is closed once by its owner; an object lives on
// while somebody waits for it. Critical sections may be entered again by the thread that is inside.
#pragma once

#include "Win/Process.h"
#include "Win/Types.h"
#include "Win/Words.h"

#include <atomic>
#include <cstddef>
#include <mutex>
#include <string>

// ------------------------------------------------------------------------------------------------ errors

constexpr DWORD ERROR_SUCCESS = 0;
constexpr DWORD NO_ERROR = 0;
constexpr DWORD ERROR_FILE_NOT_FOUND = 2;
constexpr DWORD ERROR_PATH_NOT_FOUND = 3;
constexpr DWORD ERROR_TOO_MANY_OPEN_FILES = 4;
constexpr DWORD ERROR_ACCESS_DENIED = 5;
constexpr DWORD ERROR_INVALID_HANDLE = 6;
constexpr DWORD ERROR_NOT_ENOUGH_MEMORY = 8;
constexpr DWORD ERROR_NOT_SAME_DEVICE = 17;
constexpr DWORD ERROR_NO_MORE_FILES = 18;
constexpr DWORD ERROR_GEN_FAILURE = 31;
constexpr DWORD ERROR_SHARING_VIOLATION = 32;
constexpr DWORD ERROR_BAD_NETPATH = 53;
constexpr DWORD ERROR_BAD_NET_NAME = 67;
constexpr DWORD ERROR_FILE_EXISTS = 80;
constexpr DWORD ERROR_INVALID_PARAMETER = 87;
constexpr DWORD ERROR_BROKEN_PIPE = 109;
constexpr DWORD ERROR_DISK_FULL = 112;
constexpr DWORD ERROR_INSUFFICIENT_BUFFER = 122;
constexpr DWORD ERROR_INVALID_NAME = 123;
constexpr DWORD ERROR_DIR_NOT_EMPTY = 145;
constexpr DWORD ERROR_ALREADY_EXISTS = 183;
constexpr DWORD ERROR_FILENAME_EXCED_RANGE = 206;
constexpr DWORD ERROR_NOT_OWNER = 288;
constexpr DWORD ERROR_NO_UNICODE_TRANSLATION = 1113;
constexpr DWORD ERROR_NETWORK_UNREACHABLE = 1231;
constexpr DWORD ERROR_HOST_UNREACHABLE = 1232;
constexpr DWORD ERROR_CANT_ACCESS_DOMAIN_INFO = 1351;
constexpr DWORD ERROR_UNKNOWN_PRODUCT = 1605;

// The reason of the calling thread's last failed call.
DWORD GetLastError();
void SetLastError(DWORD error);

// ------------------------------------------------------------------------------------------------ security

// Who may open a new object or file. The owner always may; a null access list admits everyone, others come from
// WinAccessList.
struct SECURITY_DESCRIPTOR
{
    BOOL daclPresent;
    ACL* dacl;
};

struct SECURITY_ATTRIBUTES
{
    DWORD nLength;
    void* lpSecurityDescriptor;     // null: what new files usually get
    BOOL bInheritHandle;
};

constexpr DWORD SECURITY_DESCRIPTOR_REVISION = 1;
BOOL InitializeSecurityDescriptor(void* descriptor, DWORD revision);
BOOL SetSecurityDescriptorDacl(void* descriptor, BOOL present, ACL* list, BOOL defaulted);

// ------------------------------------------------------------------------------------------------ waits

constexpr DWORD INFINITE = 0xFFFFFFFF;
constexpr DWORD WAIT_OBJECT_0 = 0;
constexpr DWORD WAIT_ABANDONED_0 = 0x80;     // a mutex whose owner ended without releasing it: owned all the same
constexpr DWORD WAIT_ABANDONED = WAIT_ABANDONED_0;
constexpr DWORD WAIT_TIMEOUT = 258;
constexpr DWORD WAIT_FAILED = 0xFFFFFFFF;
constexpr DWORD MAXIMUM_WAIT_OBJECTS = 64;

// Waits for an event, semaphore, mutex, thread or process. Only the object that ends the wait is changed: one
// SetEvent of an auto-reset event ends exactly one wait. With several signalled, the first in order counts.
// Waiting for all of several at once isn't provided: it fails.
DWORD WaitForSingleObject(HANDLE object, DWORD milliseconds);
DWORD WaitForMultipleObjects(DWORD count, const HANDLE* objects, BOOL waitAll, DWORD milliseconds);
BOOL CloseHandle(HANDLE object);

// Events have no names here: a name other than null fails.
HANDLE CreateEventW(SECURITY_ATTRIBUTES* security, BOOL manualReset, BOOL initialState, const WCHAR* name);
BOOL SetEvent(HANDLE event);
BOOL ResetEvent(HANDLE event);

HANDLE CreateSemaphoreW(SECURITY_ATTRIBUTES* security, LONG initialCount, LONG maximumCount, const WCHAR* name);
BOOL ReleaseSemaphore(HANDLE semaphore, LONG count, LONG* previousCount);

// A named mutex is shared with the user's processes that have the same root of files and the same display. When it exists
// the call opens it, without owning it, and the last error is ERROR_ALREADY_EXISTS. Null: one of this process alone.
HANDLE CreateMutexA(SECURITY_ATTRIBUTES* security, BOOL initialOwner, const char* name);
HANDLE OpenMutexA(DWORD access, BOOL inherit, const char* name);
BOOL ReleaseMutex(HANDLE mutex);

// ------------------------------------------------------------------------------------------------ locks, slots

struct CRITICAL_SECTION
{
    std::recursive_mutex mutex;
};

// The struct is ready as soon as it is constructed; this is for memory that nobody constructed.
void InitializeCriticalSection(CRITICAL_SECTION* section);
void DeleteCriticalSection(CRITICAL_SECTION* section);
inline void EnterCriticalSection(CRITICAL_SECTION* section)
{
    section->mutex.lock();
}
inline void LeaveCriticalSection(CRITICAL_SECTION* section)
{
    section->mutex.unlock();
}

// Thread-local slots: null on every thread until set there.
constexpr DWORD TLS_OUT_OF_INDEXES = 0xFFFFFFFF;
DWORD TlsAlloc();
BOOL TlsFree(DWORD slot);
void* TlsGetValue(DWORD slot);
BOOL TlsSetValue(DWORD slot, void* value);

inline LONG InterlockedIncrement(volatile LONG* value)
{
    return __atomic_add_fetch(value, 1, __ATOMIC_SEQ_CST);
}
inline LONG InterlockedDecrement(volatile LONG* value)
{
    return __atomic_sub_fetch(value, 1, __ATOMIC_SEQ_CST);
}

// ------------------------------------------------------------------------------------------------ threads

constexpr unsigned CREATE_SUSPENDED = 4;
constexpr DWORD STILL_ACTIVE = 259;

constexpr int THREAD_PRIORITY_IDLE = -15;
constexpr int THREAD_PRIORITY_NORMAL = 0;
constexpr int THREAD_PRIORITY_HIGHEST = 2;
constexpr int THREAD_PRIORITY_TIME_CRITICAL = 15;

// Starts a thread; 0 when the system refuses. The caller owns the handle.
uintptr_t _beginthreadex(SECURITY_ATTRIBUTES* security, unsigned stackSize, unsigned (*body)(void*), void* parameter,
                         unsigned flags, unsigned* threadId);

// Both answer how often the thread was suspended before, 0xFFFFFFFF on failure. A thread that runs stops before
// SuspendThread returns, wherever it is: until it goes on, its suspender must take no lock that it may hold, that
// of the heap included.
DWORD SuspendThread(HANDLE thread);
DWORD ResumeThread(HANDLE thread);
BOOL SetThreadPriority(HANDLE thread, int priority);
BOOL GetExitCodeThread(HANDLE thread, DWORD* code);

// Gives the thread up: its handle counts as ended, and the process ends without it. It isn't stopped by force.
BOOL TerminateThread(HANDLE thread, DWORD code);

HANDLE GetCurrentThread();     // a stand-in for the calling thread, never closed
DWORD GetCurrentThreadId();
DWORD GetThreadId(HANDLE thread);     // 0 on failure
void Sleep(DWORD milliseconds);

// ------------------------------------------------------------------------------------------------ exceptions

// The registers of a thread.
struct CONTEXT
{
    uint64_t Rax, Rbx, Rcx, Rdx, Rsi, Rdi, Rbp, Rsp;
    uint64_t R8, R9, R10, R11, R12, R13, R14, R15;
    uint64_t Rip;
    DWORD EFlags;
    WORD SegCs, SegDs, SegEs, SegFs, SegGs, SegSs;
};

// The registers of a suspended thread.
BOOL GetThreadContext(HANDLE thread, CONTEXT* context);

// The calling thread's registers, as they are in the function that calls this.
void RtlCaptureContext(CONTEXT* context);

constexpr DWORD EXCEPTION_ACCESS_VIOLATION = 0xC0000005;
constexpr DWORD EXCEPTION_ILLEGAL_INSTRUCTION = 0xC000001D;
constexpr DWORD EXCEPTION_INT_DIVIDE_BY_ZERO = 0xC0000094;
constexpr DWORD EXCEPTION_FLT_INVALID_OPERATION = 0xC0000090;
constexpr DWORD EXCEPTION_STACK_OVERFLOW = 0xC00000FD;
constexpr DWORD EXCEPTION_BREAKPOINT = 0x80000003;
constexpr DWORD EXCEPTION_ABORTED = 0x40000015;     // the run-time library gave up, over a damaged heap for example

// How memory was used that can't be used that way.
constexpr uintptr_t EXCEPTION_READ_FAULT = 0;
constexpr uintptr_t EXCEPTION_WRITE_FAULT = 1;
constexpr uintptr_t EXCEPTION_EXECUTE_FAULT = 8;

struct EXCEPTION_RECORD
{
    DWORD ExceptionCode;
    DWORD ExceptionFlags;
    void* ExceptionAddress;
    DWORD NumberParameters;
    uintptr_t ExceptionInformation[2];     // access violation: EXCEPTION_WRITE_FAULT or another, and the address
};

struct _EXCEPTION_POINTERS
{
    EXCEPTION_RECORD* ExceptionRecord;
    CONTEXT* ContextRecord;
};
using EXCEPTION_POINTERS = _EXCEPTION_POINTERS;

constexpr LONG EXCEPTION_CONTINUE_EXECUTION = -1;     // go on with the registers of the context record
constexpr LONG EXCEPTION_EXECUTE_HANDLER = 1;

// What happens to an exception that no guard takes: the filter reports it, then the process ends with code 1.
ExceptionFilter SetUnhandledExceptionFilter(ExceptionFilter filter);

// ------------------------------------------------------------------------------------------------ processes

constexpr WORD SW_HIDE = 0;
constexpr WORD SW_SHOWNORMAL = 1;
constexpr WORD SW_SHOW = 5;

constexpr DWORD STARTF_USESHOWWINDOW = 0x001;
constexpr DWORD STARTF_USESTDHANDLES = 0x100;

struct STARTUPINFOW
{
    DWORD cb;
    DWORD dwFlags;
    WORD wShowWindow;
    HANDLE hStdInput;     // files or pipes; the flags say whether these count
    HANDLE hStdOutput;
    HANDLE hStdError;
};

struct PROCESS_INFORMATION
{
    HANDLE hProcess;
    HANDLE hThread;
    DWORD dwProcessId;
    DWORD dwThreadId;
};

// The command line is split as the started program would split it: quotes keep blanks together, and a backslash
// before a quote makes it a plain character. Without an application its first word is the program.
// Programs of the system that tell of its network are those of the host. The new process gets the standard handles, and
// no other.
BOOL CreateProcessW(const WCHAR* application, WCHAR* commandLine, SECURITY_ATTRIBUTES* process,
                    SECURITY_ATTRIBUTES* thread, BOOL inherit, DWORD flags, void* environment, const WCHAR* folder,
                    STARTUPINFOW* startup, PROCESS_INFORMATION* information);

// The older start call: more than 31 on success.
UINT WinExec(const char* commandLine, UINT show);

constexpr DWORD NORMAL_PRIORITY_CLASS = 0x20;
constexpr DWORD IDLE_PRIORITY_CLASS = 0x40;

HANDLE GetCurrentProcess();     // a stand-in for this process, never closed
DWORD GetCurrentProcessId();
BOOL GetExitCodeProcess(HANDLE process, DWORD* code);
BOOL TerminateProcess(HANDLE process, DWORD code);     // at once, without exit routines
BOOL SetPriorityClass(HANDLE process, DWORD priority);

// Here the screen stays on as long as there is a window.
constexpr DWORD ES_DISPLAY_REQUIRED = 0x00000002;
constexpr DWORD ES_CONTINUOUS = 0x80000000;
DWORD SetThreadExecutionState(DWORD state);     // the state before; 0 when it failed

// The command line of this process as one text, each word quoted that needs it.
const WCHAR* GetCommandLineW();

// ------------------------------------------------------------------------------------------------ clocks

// 100 ns since 1 January 1601 (UTC unless said otherwise).
struct FILETIME
{
    DWORD dwLowDateTime;
    DWORD dwHighDateTime;
};

struct SYSTEMTIME
{
    WORD wYear;
    WORD wMonth;         // 1..12
    WORD wDayOfWeek;     // 0 is Sunday
    WORD wDay;
    WORD wHour;
    WORD wMinute;
    WORD wSecond;
    WORD wMilliseconds;
};

struct TIMECAPS
{
    UINT wPeriodMin;
    UINT wPeriodMax;
};
constexpr UINT TIMERR_NOERROR = 0;

// Milliseconds since the system started, wrapping at 32 bits.
DWORD timeGetTime();
DWORD GetTickCount();
UINT timeGetDevCaps(TIMECAPS* caps, UINT size);
UINT timeBeginPeriod(UINT milliseconds);
UINT timeEndPeriod(UINT milliseconds);

BOOL QueryPerformanceCounter(LARGE_INTEGER* count);
BOOL QueryPerformanceFrequency(LARGE_INTEGER* perSecond);

void GetSystemTimeAsFileTime(FILETIME* time);
void GetLocalTime(SYSTEMTIME* time);
BOOL FileTimeToSystemTime(const FILETIME* from, SYSTEMTIME* to);
BOOL SystemTimeToFileTime(const SYSTEMTIME* from, FILETIME* to);     // fails for a date that doesn't exist

// In the user's time zone, where none is given, with summer time as it is at that time.
BOOL SystemTimeToTzSpecificLocalTime(const struct TIME_ZONE_INFORMATION* zone, const SYSTEMTIME* utc,
                                     SYSTEMTIME* local);

// ------------------------------------------------------------------------------------------------ memory

constexpr DWORD MEM_COMMIT = 0x1000;
constexpr DWORD MEM_RESERVE = 0x2000;
constexpr DWORD MEM_DECOMMIT = 0x4000;
constexpr DWORD MEM_RELEASE = 0x8000;
constexpr DWORD PAGE_NOACCESS = 0x01;
constexpr DWORD PAGE_READONLY = 0x02;
constexpr DWORD PAGE_READWRITE = 0x04;

// Whole pages from the system, zero-filled; none of this uses the heap.
void* VirtualAlloc(void* address, size_t size, DWORD kind, DWORD protection);
BOOL VirtualFree(void* address, size_t size, DWORD kind);     // MEM_RELEASE gives back the whole region; its size is 0

// Copies memory that may not be there: false, and the count of bytes that could be read, when some is missing.
// Only for this process. It takes no lock and no heap memory, so it serves while other threads are suspended.
BOOL ReadProcessMemory(HANDLE process, const void* address, void* buffer, size_t size, size_t* read);
