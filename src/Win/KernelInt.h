// Handles and waits, for the sources of this folder.
//
// Every kernel object is known by handles in one table. One lock guards the table and the state of all objects: it
// is held for moments only, and a thread is never suspended while it holds it.
#pragma once

#include "Win/Kernel.h"

#include <ctime>
#include <memory>
#include <string>
#include <vector>

#include <spawn.h>

struct Waiter;
class ThreadObject;

enum class ObjectKind : uint8_t
{
    EVENT,
    SEMAPHORE,
    MUTEX,
    THREAD,
    PROCESS,
    FILE,
    SEARCH,
    OTHER
};

class KernelObject : public std::enable_shared_from_this<KernelObject>
{
public:
    explicit KernelObject(ObjectKind objectKind) : kind(objectKind) {}
    virtual ~KernelObject() = default;
    KernelObject(const KernelObject&) = delete;
    KernelObject& operator=(const KernelObject&) = delete;

    // Under the kernel lock. Ends a wait of the thread when the object is signalled, and changes the object as that
    // wait does. The result is 0, or WAIT_ABANDONED_0.
    virtual bool TryTake(ThreadObject& by, DWORD& result);

    // Can be waited for at all.
    virtual bool IsWaitable() const { return true; }

    // Other processes can signal it without telling this one, so waits must look again now and then.
    virtual bool IsShared() const { return false; }

    // Without the lock, on the thread whose wait this object ended.
    virtual void AfterWait() {}

    const ObjectKind kind;
    std::vector<Waiter*> waiters;     // in the order in which they came
};

using ObjectPtr = std::shared_ptr<KernelObject>;

extern constinit std::mutex g_kernelLock;

// Threads whose waits ended, to be woken once the lock is free: declare it before taking the lock.
class WakeList
{
public:
    WakeList() = default;
    ~WakeList() { Flush(); }
    WakeList(const WakeList&) = delete;
    WakeList& operator=(const WakeList&) = delete;

    void Add(std::atomic<uint32_t>* word);

private:
    void Flush();

    std::atomic<uint32_t>* m_words[16];
    size_t m_count = 0;
};

// Under the kernel lock, after the object became signalled: ends the waits that it can end.
void EndWaits(KernelObject& object, WakeList& wakes);

// Sleeps while the word has the value, until woken or until the deadline (monotonic nanoseconds; below 0: none).
void FutexWait(std::atomic<uint32_t>& word, uint32_t value, int64_t deadline);
void FutexWake(std::atomic<uint32_t>* word, int count);
int64_t MonotonicNs();

HANDLE HandleAdd(ObjectPtr object);
ObjectPtr HandleFind(HANDLE handle);     // null, with the last error set, for a handle that isn't open

// The object of a handle, when it is of the class wanted; else null, with the last error set.
template <typename T>
std::shared_ptr<T> HandleGet(HANDLE handle)
{
    ObjectPtr object = HandleFind(handle);
    if (object && object->kind != T::KIND)
    {
        SetLastError(ERROR_INVALID_HANDLE);
        return nullptr;
    }
    return std::static_pointer_cast<T>(std::move(object));
}

// The host's file behind a pipe that new programs inherit, as long as the object lives; -1 for all else.
int InheritedFile(const KernelObject& object);

// Locks of single bytes, by which processes that have the same file open tell each other something. A lock belongs to the
// file as it was opened, and goes with it. The kind is F_RDLCK, which several may have, F_WRLCK or F_UNLCK.
bool LockByte(int file, off_t byte, short kind, bool waits = false);
bool IsByteLockedByOthers(int file, off_t byte);

// The system's fcntl, as the libraries of the host get it: it waits for no other user's locks.
int WinCallFcntl(int file, int command, void* argument);

// The calling thread's object, made on first use for threads that others started.
ThreadObject& CurrentThreadObject();
std::shared_ptr<ThreadObject> CurrentThreadPtr();

// The thread ended: mutexes that it still owns are abandoned.
void AbandonMutexes(ThreadObject& thread);

// Prepares the calling thread for processor exceptions; the destructor gives its signal stack back.
class ExceptionStack
{
public:
    ExceptionStack();
    ~ExceptionStack();
    ExceptionStack(const ExceptionStack&) = delete;
    ExceptionStack& operator=(const ExceptionStack&) = delete;

private:
    void* m_memory;
    void* m_previousMemory;
    size_t m_previousSize;
    int m_previousFlags;
};

// What the registers of a signal's context are here, and back.
void ContextFromSignal(CONTEXT& context, const void* signalContext);
void ContextToSignal(const CONTEXT& context, void* signalContext);

FILETIME FileTimeFromHost(const timespec& time);
timespec FileTimeToHost(const FILETIME& time);

// The last error that stands for an errno value.
DWORD ErrorFromErrno(int error);
inline BOOL FailWith(DWORD error)
{
    SetLastError(error);
    return FALSE;
}

// Everybody may put files there, and only their owners take them away, as in /tmp.
bool WinIsInSharedFolder(const std::string& path);

// Makes the folder, unless it is there. False when others than this user may change what is in it, or nobody can.
bool WinMakePrivateFolder(const std::string& folder);

// Where that can be in one that all share. Right there, others could make our files before us.
std::string WinOwnFolderIn(const std::string& shared);

// The user's, also where a service or a sparse terminal has started the program.
std::string WinHomeFolder();

// The session ends, and nobody answers any more.
void WinEndMessageBoxes();

// Starts a program of the host, and answers 0 or an errno. Signals that this process ignores are none of its concern.
int WinSpawn(pid_t* process, char* const* arguments, const posix_spawn_file_actions_t* actions = nullptr);

// What another process of this program shall know, and nobody else: a file that only open descriptors lead to, or -1. The
// new process has it as WIN_HANDED_FILE and takes the data from there, once. Neither needs heap memory or locks.
struct WinData;
constexpr int WIN_HANDED_FILE = 9;
int WinHandOver(const WinData* parts, size_t count);
WinData WinTakeOver();
