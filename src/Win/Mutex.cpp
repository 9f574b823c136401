// Mutexes, those with a name shared between processes.
//
// A named mutex is a small file in the user's run-time folder, with three locks that the system frees when their
// process ends, however it ends: one that every process takes which knows the mutex, one of the process that owns
// it, and a short one around opening and closing. The file's first byte is 1 while the mutex is owned: who finds it
// set, and gets the lock, inherited the mutex from an owner that ended.
#include "Win/File.h"
#include "Win/ThreadObject.h"

#include <algorithm>
#include <cerrno>
#include <cstdlib>
#include <cstring>
#include <fcntl.h>
#include <map>
#include <string>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>
#include <vector>

namespace
{
// The bytes of the locks.
enum : off_t
{
    LOCK_EXISTS = 0,
    LOCK_OWNED = 1,
    LOCK_CHANGE = 2
};

// Some disks that several machines share know no locks.
bool HasLocks(const std::string& folder)
{
    const int file = open((folder + "/locks").c_str(), O_RDWR | O_CREAT | O_CLOEXEC | O_NOFOLLOW, 0600);
    const bool has = file >= 0 && LockByte(file, LOCK_EXISTS, F_RDLCK);     // which several may have
    if (file >= 0)
        close(file);
    return has;
}

// A folder that only this user can change, else another user could hold our mutexes; he may also have made the common one.
// Empty when there is none.
std::string MutexFolder()
{
    std::vector<std::string> folders;
    if (const char* runtime = std::getenv("XDG_RUNTIME_DIR"); runtime && *runtime && access(runtime, W_OK) == 0)
        folders.push_back(std::string(runtime) + "/kyrovan");
    folders.push_back(WinOwnFolderIn("/tmp"));
    folders.push_back(WinHomeFolder() + "/.kyrovan-locks");
    const auto found = std::ranges::find_if(folders, [](const std::string& folder)
                                            { return WinMakePrivateFolder(folder) && HasLocks(folder); });
    return found == folders.end() ? std::string() : *found;
}

// Processes share names with those that have the same root of files and the same display: tests run many clients.
std::string FileNameOf(const char* name)
{
    const char* display = std::getenv("DISPLAY");
    const std::string session = WinPathToHost(u"C:\\") + '\n' + (display ? display : "");
    std::string file = std::to_string(std::hash<std::string>()(session)) + '-';
    for (const char* at = name; *at; ++at)
    {
        const bool plain = std::strchr("/%", *at) == nullptr;
        char code[4];
        std::snprintf(code, sizeof code, "%%%02x", static_cast<unsigned char>(*at));
        file += plain ? std::string(1, *at) : code;
    }
    return file;
}
}

class MutexObject : public KernelObject
{
public:
    static constexpr ObjectKind KIND = ObjectKind::MUTEX;

    MutexObject() : KernelObject(KIND) {}
    ~MutexObject() override;

    bool IsShared() const override { return m_file >= 0; }

    bool TryTake(ThreadObject& by, DWORD& result) override
    {
        if (m_owner != &by)
        {
            if (m_owner || (IsShared() && !LockByte(m_file, LOCK_OWNED, F_WRLCK)))
                return false;
            if (IsShared())
            {
                m_wasAbandoned = ReadOwnedMark();
                WriteOwnedMark(1);
            }
            result = m_wasAbandoned ? WAIT_ABANDONED_0 : 0;
            m_wasAbandoned = false;
            m_owner = &by;
            by.ownedMutexes.push_back(this);
        }
        ++m_entries;
        return true;
    }

    bool Release(ThreadObject& by, WakeList& wakes)
    {
        if (m_owner != &by)
            return false;
        if (--m_entries > 0)
            return true;
        std::erase(by.ownedMutexes, this);
        SetFree(wakes);
        return true;
    }

    void Abandon(WakeList& wakes)
    {
        m_wasAbandoned = true;
        m_entries = 0;
        SetFree(wakes);
    }

    // Opens the shared file of a named mutex. False when there is none and it isn't to be created.
    bool OpenShared(const char* name, bool create, bool& existed);

private:
    void SetFree(WakeList& wakes)
    {
        m_owner = nullptr;
        if (IsShared())
        {
            // Another process must learn that it was abandoned, so the mark stays for it.
            if (!m_wasAbandoned)
                WriteOwnedMark(0);
            m_wasAbandoned = false;
            LockByte(m_file, LOCK_OWNED, F_UNLCK);
        }
        EndWaits(*this, wakes);
    }

    bool ReadOwnedMark() const
    {
        char mark = 0;
        return pread(m_file, &mark, 1, 0) == 1 && mark != 0;
    }
    void WriteOwnedMark(char mark) const
    {
        // A disk too full for one byte costs no more than the news that an owner ended.
        [[maybe_unused]] const ssize_t written = pwrite(m_file, &mark, 1, 0);
    }

    ThreadObject* m_owner = nullptr;
    unsigned m_entries = 0;
    bool m_wasAbandoned = false;
    int m_file = -1;
    std::string m_path;

    friend HANDLE OpenNamedMutex(const char* name, bool create, bool initialOwner);
};

namespace
{
// The named mutexes that this process has open. Guarded by a lock of its own, taken before the kernel lock.
constinit std::mutex s_namesLock;
std::map<std::string, std::weak_ptr<MutexObject>>& OpenNames()
{
    static auto* const names = new std::map<std::string, std::weak_ptr<MutexObject>>;
    return *names;
}
}

bool MutexObject::OpenShared(const char* name, bool create, bool& existed)
{
    const std::string folder = MutexFolder();
    if (folder.empty())
    {
        SetLastError(ERROR_ACCESS_DENIED);
        return false;
    }
    m_path = folder + "/" + FileNameOf(name);
    constexpr int MOST_TRIES = 1000;     // some disks number a file anew each time they are asked
    for (int tries = 0; tries < MOST_TRIES; ++tries)
    {
        const int file = open(m_path.c_str(), O_RDWR | O_CLOEXEC | O_NOFOLLOW | (create ? O_CREAT : 0), 0600);
        if (file < 0)
        {
            SetLastError(ErrorFromErrno(errno));
            return false;
        }
        if (!LockByte(file, LOCK_CHANGE, F_WRLCK, true))
        {
            SetLastError(ErrorFromErrno(errno));
            close(file);
            return false;
        }
        // Whoever closed the mutex last may have removed the file since it was opened.
        struct stat opened, named;
        const bool current =
            fstat(file, &opened) == 0 && stat(m_path.c_str(), &named) == 0 && opened.st_ino == named.st_ino;
        if (!current)
        {
            close(file);
            continue;
        }
        existed = IsByteLockedByOthers(file, LOCK_EXISTS);
        if (!existed && !create)
        {
            close(file);
            SetLastError(ERROR_FILE_NOT_FOUND);
            return false;
        }
        m_file = file;
        if (!existed)
            WriteOwnedMark(0);
        LockByte(file, LOCK_EXISTS, F_RDLCK);
        return true;
    }
    SetLastError(ERROR_ACCESS_DENIED);
    return false;
}

// A mutex that goes while it is owned stays marked, so other processes find it abandoned.
MutexObject::~MutexObject()
{
    {
        std::lock_guard guard(g_kernelLock);
        if (m_owner)
            std::erase(m_owner->ownedMutexes, this);
    }
    if (m_file < 0)
        return;
    LockByte(m_file, LOCK_CHANGE, F_WRLCK, true);
    if (!IsByteLockedByOthers(m_file, LOCK_EXISTS))
        unlink(m_path.c_str());
    close(m_file);
}

void AbandonMutexes(ThreadObject& thread)
{
    WakeList wakes;
    std::lock_guard guard(g_kernelLock);
    for (MutexObject* mutex : thread.ownedMutexes)
        mutex->Abandon(wakes);
    thread.ownedMutexes.clear();
}

HANDLE OpenNamedMutex(const char* name, bool create, bool initialOwner)
{
    std::lock_guard names(s_namesLock);
    std::weak_ptr<MutexObject>& known = OpenNames()[name];
    std::shared_ptr<MutexObject> mutex = known.lock();
    bool existed = mutex != nullptr;
    if (!mutex)
    {
        mutex = std::make_shared<MutexObject>();
        if (!mutex->OpenShared(name, create, existed))
            return nullptr;
        known = mutex;
    }
    if (!existed && initialOwner)
    {
        DWORD ignored = 0;
        ThreadObject& thread = CurrentThreadObject();
        std::lock_guard guard(g_kernelLock);
        mutex->TryTake(thread, ignored);
    }
    // Others may see the mutex only once its first owner has it.
    LockByte(mutex->m_file, LOCK_CHANGE, F_UNLCK);
    const HANDLE handle = HandleAdd(mutex);
    SetLastError(existed ? ERROR_ALREADY_EXISTS : ERROR_SUCCESS);
    return handle;
}

HANDLE CreateMutexA(SECURITY_ATTRIBUTES*, BOOL initialOwner, const char* name)
{
    if (name)
        return OpenNamedMutex(name, true, initialOwner);
    auto mutex = std::make_shared<MutexObject>();
    if (initialOwner)
    {
        DWORD ignored = 0;
        ThreadObject& thread = CurrentThreadObject();
        std::lock_guard guard(g_kernelLock);
        mutex->TryTake(thread, ignored);
    }
    SetLastError(ERROR_SUCCESS);
    return HandleAdd(mutex);
}

HANDLE OpenMutexA(DWORD, BOOL, const char* name)
{
    if (!name)
    {
        SetLastError(ERROR_INVALID_PARAMETER);
        return nullptr;
    }
    return OpenNamedMutex(name, false, false);
}

BOOL ReleaseMutex(HANDLE handle)
{
    const auto mutex = HandleGet<MutexObject>(handle);
    if (!mutex)
        return FALSE;
    ThreadObject& thread = CurrentThreadObject();
    WakeList wakes;
    std::lock_guard guard(g_kernelLock);
    return mutex->Release(thread, wakes) ? TRUE : FailWith(ERROR_NOT_OWNER);
}
