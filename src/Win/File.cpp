// Files and folders.
#include "Win/File.h"
#include "Win/KernelInt.h"

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <csignal>
#include <cstdio>
#include <cstring>
#include <dirent.h>
#include <fcntl.h>
#include <filesystem>
#include <strings.h>
#include <sys/stat.h>
#include <sys/statvfs.h>
#include <unistd.h>

namespace
{
constexpr mode_t WRITE_MODES = S_IWUSR | S_IWGRP | S_IWOTH;

// Who has a file open tells the others by locks far behind any content: on a byte of one row for each way in which it uses the
// file, and of another one for each way that it doesn't share. The system frees them with the open file. They are locks for
// writing, since anybody who may only read the file can have others: he would keep it from its owner as long as he likes.
constexpr off_t SHARING_BYTES = 0x7FFF'FFFF'FFFF'0000;
constexpr off_t SHARING_ROW = 64;     // who may have the file open at once
constexpr int SHARING_WAYS = 3;       // read, write, delete
constexpr DWORD ACCESS_OF_WAY[SHARING_WAYS] = {GENERIC_READ, GENERIC_WRITE, DELETE_ACCESS};

off_t UsedRow(int way)
{
    return SHARING_BYTES + way * SHARING_ROW;
}

off_t DeniedRow(int way)
{
    return UsedRow(SHARING_WAYS + way);
}

// Why a byte couldn't be locked: else the file isn't open for writing.
bool IsTaken()
{
    return errno == EAGAIN || errno == EACCES;
}

void MarkRow(int file, off_t row)
{
    for (off_t byte = row; byte < row + SHARING_ROW && !LockByte(file, byte, F_WRLCK); ++byte)
        if (!IsTaken())
            return;
}

bool IsRowMarked(int file, off_t row)
{
    struct flock lock = {.l_type = F_RDLCK, .l_whence = SEEK_SET, .l_start = row, .l_len = SHARING_ROW, .l_pid = 0};
    return fcntl(file, F_OFD_GETLK, &lock) == 0 && lock.l_type != F_UNLCK;
}

// Looking and locking must be one act, or two processes that open at once would refuse each other. Whoever can't write to the
// file leaves no marks, and so doesn't wait; and if another user who may only read it locks it for good, others wait for a moment.
class SharingGate
{
public:
    explicit SharingGate(int marks) : m_marks(marks)
    {
        constexpr int MOST_TRIES = 1000, TRIES_WITH_READERS = 10;
        for (int tries = 0; tries < MOST_TRIES && !LockByte(marks, ROW, F_WRLCK) && IsTaken(); ++tries)
        {
            if (tries >= TRIES_WITH_READERS && !IsRowMarked(marks, ROW))
                break;
            usleep(1000);
        }
    }
    ~SharingGate() { LockByte(m_marks, ROW, F_UNLCK); }
    SharingGate(const SharingGate&) = delete;
    SharingGate& operator=(const SharingGate&) = delete;

private:
    static constexpr off_t ROW = SHARING_BYTES + 2 * SHARING_WAYS * SHARING_ROW;     // behind the others

    const int m_marks;
};

// False when others use the file in a way that this open doesn't share, or don't share what it wants. The marks are the same
// file, open for writing.
bool ShareFile(int file, int marks, DWORD access, DWORD share)
{
    const SharingGate gate(marks);
    for (int way = 0; way < SHARING_WAYS; ++way)
        if ((access & ACCESS_OF_WAY[way] && IsRowMarked(file, DeniedRow(way))) ||
            (!(share & 1u << way) && IsRowMarked(file, UsedRow(way))))
            return false;
    for (int way = 0; way < SHARING_WAYS; ++way)
    {
        if (access & ACCESS_OF_WAY[way])
            MarkRow(marks, UsedRow(way));
        if (!(share & 1u << way))
            MarkRow(marks, DeniedRow(way));
    }
    return true;
}

// The file once more, for marks; -1 where the user may only read it. A program that is open for writing can't be started.
int OpenForMarks(int file, mode_t mode)
{
    const std::string itself = "/proc/self/fd/" + std::to_string(file);
    return mode & S_IXUSR ? -1 : open(itself.c_str(), O_RDWR | O_CLOEXEC | O_NONBLOCK);
}

// Somebody has the file open without letting others delete it.
bool IsDeletionDenied(const char* path)
{
    const int file = open(path, O_RDONLY | O_CLOEXEC | O_NONBLOCK);
    if (file < 0)
        return false;
    const bool denied = IsRowMarked(file, DeniedRow(2));
    close(file);
    return denied;
}

class FileObject : public KernelObject
{
public:
    static constexpr ObjectKind KIND = ObjectKind::FILE;

    explicit FileObject(int file, bool isOfPipe = false) : KernelObject(KIND), descriptor(file), isPipe(isOfPipe) {}
    ~FileObject() override
    {
        if (!deleteOnClose.empty())
            unlink(deleteOnClose.c_str());
        close(descriptor);
        if (marks >= 0)
            close(marks);
    }
    bool IsWaitable() const override { return false; }

    // The host would keep what is written for half a minute, and the next flush would have to wait for all of it. So the
    // disk is set to work now and then, while more is written. Failures are still told by the flush.
    void WriteBehind(DWORD size)
    {
        constexpr uint64_t STEP = 4 << 20;     // bytes
        const uint64_t before = m_written.fetch_add(size);
        if ((before + size) / STEP != before / STEP)
            sync_file_range(descriptor, 0, 0, SYNC_FILE_RANGE_WRITE);
    }

    const int descriptor;
    const bool isPipe;
    std::atomic<bool> isInherited = false;
    int marks = -1;     // the same file, where it was opened only to be read
    std::string deleteOnClose;

private:
    std::atomic<uint64_t> m_written = 0;
};

class SearchObject : public KernelObject
{
public:
    static constexpr ObjectKind KIND = ObjectKind::SEARCH;

    SearchObject() : KernelObject(KIND) {}
    bool IsWaitable() const override { return false; }

    std::string folder;
    std::vector<std::string> names;     // still to come, the next one last
};

BOOL FailWithErrno()
{
    return FailWith(ErrorFromErrno(errno));
}

// A file that is missing and a folder on the way to it that is missing have errors of their own.
BOOL FailForPath(const std::string& path)
{
    if (errno != ENOENT)
        return FailWithErrno();
    const std::string parent = path.substr(0, path.rfind('/') + 1);
    return FailWith(access(parent.c_str(), F_OK) == 0 ? ERROR_FILE_NOT_FOUND : ERROR_PATH_NOT_FOUND);
}

bool IsOwnerOnly(SECURITY_ATTRIBUTES* security)
{
    const auto* descriptor = security ? static_cast<SECURITY_DESCRIPTOR*>(security->lpSecurityDescriptor) : nullptr;
    return descriptor && descriptor->daclPresent && descriptor->dacl == WinAccessList(WinAccess::OWNER_ONLY);
}

bool IsLink(const std::string& path)
{
    struct stat state;
    return lstat(path.c_str(), &state) == 0 && S_ISLNK(state.st_mode);
}

bool IsStranger(const struct stat& owned)
{
    return owned.st_uid != 0 && owned.st_uid != geteuid();
}

// What a stranger has left in such a folder isn't for the client, whatever its name. A link could lead to any file of the user.
bool IsOfStranger(const std::string& path, const struct stat& file)
{
    struct stat entry;
    return !S_ISDIR(file.st_mode) && (IsStranger(file) || (lstat(path.c_str(), &entry) == 0 && IsStranger(entry))) &&
           WinIsInSharedFolder(path);
}

// Nobody else can put a link there in place of what is the user's own.
bool MayFollowLink(const std::string& path)
{
    struct stat entry;
    return !WinIsInSharedFolder(path) || (lstat(path.c_str(), &entry) == 0 && !IsStranger(entry));
}

// The open descriptor, or -1 with errno set. Tells whether the file existed.
int OpenHostFile(const std::string& path, DWORD access, DWORD disposition, mode_t mode, bool& existed)
{
    constexpr int MOST_TRIES = 1000;     // while others make and remove the file
    // Where files may only be so long, one refuses what else is written, and doesn't end the process.
    [[maybe_unused]] static const auto s_former = std::signal(SIGXFSZ, SIG_IGN);
    // Locks need a file that can be read, so one for writing is opened for both where that is allowed.
    const int flags = (access & GENERIC_WRITE ? O_RDWR : O_RDONLY) | O_CLOEXEC | O_NOCTTY | O_NONBLOCK |
                      (MayFollowLink(path) ? 0 : O_NOFOLLOW);
    const bool mayCreate = disposition == CREATE_NEW || disposition == CREATE_ALWAYS || disposition == OPEN_ALWAYS;
    for (int tries = 0; tries < MOST_TRIES; ++tries)
    {
        existed = true;
        int file = disposition == CREATE_NEW ? -1 : open(path.c_str(), flags);
        if (file < 0 && errno == EACCES && (access & (GENERIC_READ | GENERIC_WRITE)) == GENERIC_WRITE)
            file = open(path.c_str(), (flags & ~O_RDWR) | O_WRONLY);
        if (file >= 0 || !mayCreate || (errno != ENOENT && disposition != CREATE_NEW))
            return file;
        existed = false;
        file = open(path.c_str(), flags | O_CREAT | O_EXCL, mode);
        if (file >= 0 || errno != EEXIST || disposition == CREATE_NEW)
            return file;
        if (IsLink(path))     // whose target is missing: the file is made there
            return open(path.c_str(), flags | O_CREAT, mode);
    }
    return -1;
}
}

bool WinIsInSharedFolder(const std::string& path)
{
    constexpr mode_t SHARED = S_IWOTH | S_ISVTX;
    struct stat folder;
    return stat(path.substr(0, path.rfind('/') + 1).c_str(), &folder) == 0 && (folder.st_mode & SHARED) == SHARED;
}

bool LockByte(int file, off_t byte, short kind, bool waits)
{
    struct flock lock = {.l_type = kind, .l_whence = SEEK_SET, .l_start = byte, .l_len = 1, .l_pid = 0};
    int result;
    while ((result = fcntl(file, waits ? F_OFD_SETLKW : F_OFD_SETLK, &lock)) != 0 && errno == EINTR)
        ;
    return result == 0;
}

bool IsByteLockedByOthers(int file, off_t byte)
{
    struct flock lock = {.l_type = F_WRLCK, .l_whence = SEEK_SET, .l_start = byte, .l_len = 1, .l_pid = 0};
    return fcntl(file, F_OFD_GETLK, &lock) == 0 && lock.l_type != F_UNLCK;
}

DWORD ErrorFromErrno(int error)
{
    switch (error)
    {
    case 0:
        return ERROR_SUCCESS;
    case ENOENT:
        return ERROR_FILE_NOT_FOUND;
    case ENOTDIR:
    case ELOOP:
        return ERROR_PATH_NOT_FOUND;
    case EACCES:
    case EPERM:
    case EROFS:
    case EISDIR:
    case ETXTBSY:
        return ERROR_ACCESS_DENIED;
    case EEXIST:
        return ERROR_ALREADY_EXISTS;
    case ENOSPC:
    case EDQUOT:
    case EFBIG:
        return ERROR_DISK_FULL;
    case ENOTEMPTY:
        return ERROR_DIR_NOT_EMPTY;
    case EMFILE:
    case ENFILE:
        return ERROR_TOO_MANY_OPEN_FILES;
    case EBADF:
        return ERROR_INVALID_HANDLE;
    case ENOMEM:
    case EAGAIN:
        return ERROR_NOT_ENOUGH_MEMORY;
    case EINVAL:
        return ERROR_INVALID_PARAMETER;
    case ENAMETOOLONG:
        return ERROR_FILENAME_EXCED_RANGE;
    case EXDEV:
        return ERROR_NOT_SAME_DEVICE;
    default:
        return ERROR_GEN_FAILURE;
    }
}

// Nothing is in a list: each is known by its place.
struct _ACL
{
    WinAccess access;
};

ACL* WinAccessList(WinAccess access)
{
    static ACL lists[] = {{WinAccess::OWNER_ONLY}, {WinAccess::PROGRAM}};
    return &lists[static_cast<size_t>(access)];
}

BOOL InitializeSecurityDescriptor(void* descriptor, DWORD)
{
    *static_cast<SECURITY_DESCRIPTOR*>(descriptor) = {FALSE, nullptr};
    return TRUE;
}

BOOL SetSecurityDescriptorDacl(void* descriptor, BOOL present, ACL* list, BOOL)
{
    *static_cast<SECURITY_DESCRIPTOR*>(descriptor) = {present, list};
    return TRUE;
}

// ------------------------------------------------------------------------------------------------ files

HANDLE CreateFileW(const WCHAR* path, DWORD access, DWORD share, SECURITY_ATTRIBUTES* security, DWORD disposition,
                   DWORD flagsAndAttributes, HANDLE)
{
    const auto fail = [](DWORD error)
    {
        SetLastError(error);
        return INVALID_HANDLE_VALUE;
    };
    const std::string host = WinPathToHost(path);
    if (host.empty())
        return INVALID_HANDLE_VALUE;

    bool existed = true;
    mode_t mode = IsOwnerOnly(security) ? S_IRUSR | S_IWUSR : S_IRUSR | S_IRGRP | S_IROTH | WRITE_MODES;
    const int file = OpenHostFile(host, access, disposition, mode, existed);
    if (file < 0)
    {
        if (errno == EEXIST)
            return fail(ERROR_FILE_EXISTS);
        FailForPath(host);
        return INVALID_HANDLE_VALUE;
    }
    const auto object = std::make_shared<FileObject>(file);

    struct stat state;
    fstat(file, &state);
    const bool forWriting = (access & GENERIC_WRITE) != 0;
    if (S_ISDIR(state.st_mode) || (existed && forWriting && S_ISREG(state.st_mode) && !(state.st_mode & S_IWUSR)) ||
        IsOfStranger(host, state))
        return fail(ERROR_ACCESS_DENIED);
    const bool deleteOnClose = flagsAndAttributes & FILE_FLAG_DELETE_ON_CLOSE;
    if (S_ISREG(state.st_mode))
    {
        if (!forWriting)
            object->marks = OpenForMarks(file, state.st_mode);
        if (!ShareFile(file, forWriting ? file : object->marks, access | (deleteOnClose ? DELETE_ACCESS : 0), share))
            return fail(ERROR_SHARING_VIOLATION);
    }
    if (existed && (disposition == CREATE_ALWAYS || disposition == TRUNCATE_EXISTING) && ftruncate(file, 0) != 0)
        return fail(ErrorFromErrno(errno));
    if (!existed && flagsAndAttributes & FILE_ATTRIBUTE_READONLY)
        fchmod(file, mode & ~WRITE_MODES);
    if (deleteOnClose)
        object->deleteOnClose = host;

    const HANDLE handle = HandleAdd(object);
    if (!handle)
        return INVALID_HANDLE_VALUE;
    const bool tellsExisted = disposition == CREATE_ALWAYS || disposition == OPEN_ALWAYS;
    SetLastError(existed && tellsExisted ? ERROR_ALREADY_EXISTS : ERROR_SUCCESS);
    return handle;
}

namespace
{
off_t PlaceOf(const OVERLAPPED& place)
{
    return static_cast<off_t>(uint64_t{place.OffsetHigh} << 32 | place.Offset);
}

// What is there, and waits only for the first of it.
BOOL ReadPipe(int descriptor, void* buffer, DWORD size, DWORD* done)
{
    ssize_t count;
    while ((count = read(descriptor, buffer, size)) < 0 && errno == EINTR)
        ;
    if (count < 0)
        return FailWithErrno();
    if (done)
        *done = static_cast<DWORD>(count);
    return count > 0 || size == 0 ? TRUE : FailWith(ERROR_BROKEN_PIPE);
}

// Repeats the system's call until all bytes went through, it has no more, or it fails.
template <typename Transfer>
BOOL TransferAll(DWORD size, DWORD* done, Transfer&& transfer)
{
    DWORD count = 0;
    ssize_t step = 0;
    while (count < size)
    {
        step = transfer(count, size - count);
        if (step < 0 && errno == EINTR)
            continue;
        if (step <= 0)
            break;
        count += static_cast<DWORD>(step);
    }
    if (done)
        *done = count;
    return step < 0 ? FailWithErrno() : TRUE;
}
}

BOOL ReadFile(HANDLE file, void* buffer, DWORD size, DWORD* read, OVERLAPPED* place)
{
    if (read)
        *read = 0;
    const auto object = HandleGet<FileObject>(file);
    if (!object)
        return FALSE;
    if (object->isPipe)
        return ReadPipe(object->descriptor, buffer, size, read);
    return TransferAll(size, read,
                       [&](DWORD done, DWORD rest)
                       {
                           char* to = static_cast<char*>(buffer) + done;
                           return place ? pread(object->descriptor, to, rest, PlaceOf(*place) + done)
                                        : ::read(object->descriptor, to, rest);
                       });
}

BOOL WriteFile(HANDLE file, const void* buffer, DWORD size, DWORD* written, OVERLAPPED* place)
{
    if (written)
        *written = 0;
    const auto object = HandleGet<FileObject>(file);
    if (!object)
        return FALSE;
    object->WriteBehind(size);
    return TransferAll(size, written,
                       [&](DWORD done, DWORD rest)
                       {
                           const char* from = static_cast<const char*>(buffer) + done;
                           return place ? pwrite(object->descriptor, from, rest, PlaceOf(*place) + done)
                                        : write(object->descriptor, from, rest);
                       });
}

BOOL CreatePipe(HANDLE* readEnd, HANDLE* writeEnd, SECURITY_ATTRIBUTES* security, DWORD)
{
    int ends[2];
    if (pipe2(ends, O_CLOEXEC) != 0)
        return FailWithErrno();
    const auto read = std::make_shared<FileObject>(ends[0], true), write = std::make_shared<FileObject>(ends[1], true);
    read->isInherited = write->isInherited = security && security->bInheritHandle;
    *readEnd = HandleAdd(read);
    *writeEnd = HandleAdd(write);
    return TRUE;
}

BOOL SetHandleInformation(HANDLE pipe, DWORD mask, DWORD flags)
{
    const auto object = HandleGet<FileObject>(pipe);
    if (object && mask & HANDLE_FLAG_INHERIT)
        object->isInherited = flags & HANDLE_FLAG_INHERIT;
    return object != nullptr;
}

int InheritedFile(const KernelObject& object)
{
    const auto* file = object.kind == ObjectKind::FILE ? static_cast<const FileObject*>(&object) : nullptr;
    return file && file->isInherited ? file->descriptor : -1;
}

BOOL SetFilePointerEx(HANDLE file, LARGE_INTEGER distance, LARGE_INTEGER* position, DWORD from)
{
    static_assert(FILE_BEGIN == SEEK_SET && FILE_CURRENT == SEEK_CUR && FILE_END == SEEK_END);
    const auto object = HandleGet<FileObject>(file);
    if (!object)
        return FALSE;
    const off_t place = lseek(object->descriptor, distance.QuadPart, static_cast<int>(from));
    if (place < 0)
        return FailWithErrno();
    if (position)
        position->QuadPart = place;
    return TRUE;
}

DWORD SetFilePointer(HANDLE file, LONG distance, LONG* distanceHigh, DWORD from)
{
    const LARGE_INTEGER whole = {distanceHigh ? LONGLONG{*distanceHigh} << 32 | static_cast<DWORD>(distance)
                                              : distance};
    LARGE_INTEGER position = {};
    if (!SetFilePointerEx(file, whole, &position, from))
        return INVALID_SET_FILE_POINTER;
    if (distanceHigh)
        *distanceHigh = static_cast<LONG>(position.QuadPart >> 32);
    SetLastError(NO_ERROR);
    return static_cast<DWORD>(position.QuadPart);
}

BOOL SetEndOfFile(HANDLE file)
{
    const auto object = HandleGet<FileObject>(file);
    if (!object)
        return FALSE;
    const off_t end = lseek(object->descriptor, 0, SEEK_CUR);
    return end >= 0 && ftruncate(object->descriptor, end) == 0 ? TRUE : FailWithErrno();
}

BOOL FlushFileBuffers(HANDLE file)
{
    const auto object = HandleGet<FileObject>(file);
    if (!object)
        return FALSE;
    return fdatasync(object->descriptor) == 0 || errno == EINVAL ? TRUE : FailWithErrno();
}

BOOL GetFileSizeEx(HANDLE file, LARGE_INTEGER* size)
{
    const auto object = HandleGet<FileObject>(file);
    if (!object)
        return FALSE;
    struct stat state;
    if (fstat(object->descriptor, &state) != 0)
        return FailWithErrno();
    size->QuadPart = state.st_size;
    return TRUE;
}

BOOL GetFileInformationByHandleEx(HANDLE file, FILE_INFO_BY_HANDLE_CLASS what, void* information, DWORD size)
{
    constexpr int64_t BLOCK_SIZE = 512;
    const auto object = HandleGet<FileObject>(file);
    if (!object)
        return FALSE;
    if (what != FileStandardInfo || size < sizeof(FILE_STANDARD_INFO))
        return FailWith(ERROR_INVALID_PARAMETER);
    struct stat state;
    if (fstat(object->descriptor, &state) != 0)
        return FailWithErrno();
    auto& standard = *static_cast<FILE_STANDARD_INFO*>(information);
    standard = {};
    standard.AllocationSize.QuadPart = state.st_blocks * BLOCK_SIZE;
    standard.EndOfFile.QuadPart = state.st_size;
    standard.NumberOfLinks = static_cast<DWORD>(state.st_nlink);
    standard.DeletePending = state.st_nlink == 0;
    return TRUE;
}

DWORD GetFileSize(HANDLE file, DWORD* sizeHigh)
{
    LARGE_INTEGER size = {};
    if (!GetFileSizeEx(file, &size))
        return INVALID_FILE_SIZE;
    if (sizeHigh)
        *sizeHigh = static_cast<DWORD>(size.QuadPart >> 32);
    SetLastError(NO_ERROR);
    return static_cast<DWORD>(size.QuadPart);
}

BOOL GetFileTime(HANDLE file, FILETIME* created, FILETIME* accessed, FILETIME* written)
{
    const auto object = HandleGet<FileObject>(file);
    if (!object)
        return FALSE;
    struct stat state;
    if (fstat(object->descriptor, &state) != 0)
        return FailWithErrno();
    if (created)
        *created = FileTimeFromHost(state.st_mtim);
    if (accessed)
        *accessed = FileTimeFromHost(state.st_atim);
    if (written)
        *written = FileTimeFromHost(state.st_mtim);
    return TRUE;
}

// The host keeps no time of creation that could be set.
BOOL SetFileTime(HANDLE file, const FILETIME*, const FILETIME* accessed, const FILETIME* written)
{
    const auto object = HandleGet<FileObject>(file);
    if (!object)
        return FALSE;
    constexpr timespec AS_IT_IS = {0, UTIME_OMIT};
    const timespec times[] = {accessed ? FileTimeToHost(*accessed) : AS_IT_IS,
                              written ? FileTimeToHost(*written) : AS_IT_IS};
    return futimens(object->descriptor, times) == 0 ? TRUE : FailWithErrno();
}

DWORD GetFileType(HANDLE file)
{
    const auto object = HandleGet<FileObject>(file);
    struct stat state;
    if (!object || fstat(object->descriptor, &state) != 0)
        return FILE_TYPE_UNKNOWN;
    SetLastError(NO_ERROR);
    if (S_ISFIFO(state.st_mode) || S_ISSOCK(state.st_mode))
        return FILE_TYPE_PIPE;
    return S_ISCHR(state.st_mode) ? FILE_TYPE_CHAR : FILE_TYPE_DISK;
}

BOOL DeleteFileW(const WCHAR* path)
{
    const std::string host = WinPathToHost(path);
    if (host.empty())
        return FALSE;
    struct stat state;
    if (lstat(host.c_str(), &state) != 0)
        return FailForPath(host);
    if (S_ISDIR(state.st_mode) || (S_ISREG(state.st_mode) && !(state.st_mode & S_IWUSR)))
        return FailWith(ERROR_ACCESS_DENIED);
    if (S_ISREG(state.st_mode) && IsDeletionDenied(host.c_str()))
        return FailWith(ERROR_SHARING_VIOLATION);
    return unlink(host.c_str()) == 0 ? TRUE : FailForPath(host);
}

BOOL MoveFileExW(const WCHAR* from, const WCHAR* to, DWORD flags)
{
    const std::string source = WinPathToHost(from);
    std::string target = WinPathToHost(to);
    if (source.empty() || target.empty())
        return FALSE;
    // Only the capitals of a name may change.
    const std::u16string_view path = to;
    const std::string name = WinTextToHost(path.substr(path.find_last_of(u"\\/") + 1));
    const bool isSame = source == target && !name.empty();
    if (isSame)
        target.replace(target.rfind('/') + 1, std::string::npos, name);
    struct stat state;
    if (lstat(source.c_str(), &state) != 0)
        return FailForPath(source);
    if (S_ISREG(state.st_mode) && (IsDeletionDenied(source.c_str()) || IsDeletionDenied(target.c_str())))
        return FailWith(ERROR_SHARING_VIOLATION);

    const bool replace = flags & MOVEFILE_REPLACE_EXISTING || isSame;
    if (renameat2(AT_FDCWD, source.c_str(), AT_FDCWD, target.c_str(), replace ? 0 : RENAME_NOREPLACE) == 0)
        return TRUE;
    if (errno != EXDEV || S_ISDIR(state.st_mode))
        return FailForPath(target);

    // One drive for the client may be several disks here.
    using std::filesystem::copy_options;
    std::error_code error;
    std::filesystem::copy_file(source, target, replace ? copy_options::overwrite_existing : copy_options::none, error);
    if (error)
        return FailWith(ErrorFromErrno(error.value()));
    return unlink(source.c_str()) == 0 ? TRUE : FailWithErrno();
}

BOOL MoveFileW(const WCHAR* from, const WCHAR* to)
{
    return MoveFileExW(from, to, 0);
}

namespace
{
DWORD AttributesOf(const struct stat& state)
{
    DWORD attributes = S_ISDIR(state.st_mode) ? FILE_ATTRIBUTE_DIRECTORY : 0;
    if (!(state.st_mode & S_IWUSR))
        attributes |= FILE_ATTRIBUTE_READONLY;
    return attributes ? attributes : FILE_ATTRIBUTE_NORMAL;
}
}

DWORD GetFileAttributesW(const WCHAR* path)
{
    const std::string host = WinPathToHost(path);
    if (host.empty())
        return INVALID_FILE_ATTRIBUTES;
    // A link that leads nowhere is there all the same.
    struct stat state;
    const bool isThere = stat(host.c_str(), &state) == 0 || lstat(host.c_str(), &state) == 0;
    if (isThere && !IsOfStranger(host, state))
        return AttributesOf(state);
    if (isThere)
        errno = ENOENT;
    FailForPath(host);
    return INVALID_FILE_ATTRIBUTES;
}

BOOL SetFileAttributesW(const WCHAR* path, DWORD attributes)
{
    const std::string host = WinPathToHost(path);
    if (host.empty())
        return FALSE;
    struct stat state;
    if (stat(host.c_str(), &state) != 0)
        return FailForPath(host);
    if (IsOfStranger(host, state))
        return FailWith(ERROR_ACCESS_DENIED);
    const bool readOnly = attributes & FILE_ATTRIBUTE_READONLY;
    const mode_t mode = readOnly ? state.st_mode & ~WRITE_MODES : state.st_mode | S_IWUSR;
    return S_ISDIR(state.st_mode) || chmod(host.c_str(), mode & 07777) == 0 ? TRUE : FailWithErrno();
}

namespace
{
// Who may write to its folder could replace the file anyway. Here a game often lies where others can look around: whoever reads
// an archive knows what its player has set, and keeps the game from opening it as long as he likes.
mode_t ModeForEveryone(const std::string& file, mode_t mode)
{
    constexpr mode_t OTHERS_WRITE = S_IWGRP | S_IWOTH, OTHERS_READ = S_IRGRP | S_IROTH;
    struct stat folder;
    const bool isShared =
        stat(file.substr(0, file.rfind('/') + 1).c_str(), &folder) == 0 && !(folder.st_mode & S_ISVTX);
    const mode_t writers = isShared ? folder.st_mode & OTHERS_WRITE : 0;
    const mode_t readers = writers << 1;
    return (mode & ~(OTHERS_READ | OTHERS_WRITE)) | S_IRUSR | S_IWUSR | writers | readers;
}
}

BOOL SetFileSecurityW(const WCHAR* path, DWORD parts, void* newDescriptor)
{
    const auto* descriptor = static_cast<const SECURITY_DESCRIPTOR*>(newDescriptor);
    const std::string host = WinPathToHost(path);
    if (host.empty())
        return FALSE;
    struct stat state;
    if (stat(host.c_str(), &state) != 0)
        return FailForPath(host);
    if (IsOfStranger(host, state))
        return FailWith(ERROR_ACCESS_DENIED);
    if (!(parts & DACL_SECURITY_INFORMATION) || !descriptor->daclPresent)
        return TRUE;
    const mode_t program = S_IRWXU | S_IRGRP | S_IXGRP | S_IROTH | S_IXOTH;
    const mode_t mode = descriptor->dacl == WinAccessList(WinAccess::PROGRAM) ? program
                        : descriptor->dacl                                    ? state.st_mode & S_IRWXU
                                                                              : ModeForEveryone(host, state.st_mode);
    return chmod(host.c_str(), mode & 07777) == 0 ? TRUE : FailWithErrno();
}

// ------------------------------------------------------------------------------------------------ folders

BOOL CreateDirectoryW(const WCHAR* path, SECURITY_ATTRIBUTES* security)
{
    const std::string host = WinPathToHost(path);
    if (host.empty())
        return FALSE;
    if (mkdir(host.c_str(), IsOwnerOnly(security) ? 0700 : 0777) == 0)
        return TRUE;
    const std::u16string_view whole = path;
    if (errno == EEXIST && whole.size() <= 3 && whole.find(u':') != whole.npos)     // the root of a drive
        return FailWith(ERROR_ACCESS_DENIED);
    return errno == ENOENT ? FailWith(ERROR_PATH_NOT_FOUND) : FailWithErrno();
}

BOOL RemoveDirectoryW(const WCHAR* path)
{
    const std::string host = WinPathToHost(path);
    if (host.empty())
        return FALSE;
    return rmdir(host.c_str()) == 0 ? TRUE : FailForPath(host);
}

namespace
{
char FoldCase(char c)
{
    return c >= 'A' && c <= 'Z' ? static_cast<char>(c - 'A' + 'a') : c;
}

// Goes back to the last '*' when the rest doesn't match, which takes no more than the product of both lengths.
bool MatchesPattern(std::u16string_view name, std::u16string_view pattern)
{
    const auto same = [](char16_t a, char16_t b)
    { return a == b || (a < 0x80 && b < 0x80 && FoldCase(static_cast<char>(a)) == FoldCase(static_cast<char>(b))); };
    size_t n = 0, p = 0, star = pattern.npos, retry = 0;
    while (n < name.size())
    {
        if (p < pattern.size() && pattern[p] == '*')
            star = p++, retry = n;
        else if (p < pattern.size() && (pattern[p] == '?' || same(name[n], pattern[p])))
            ++n, ++p;
        else if (star != pattern.npos)
            p = star + 1, n = ++retry;
        else
            return false;
    }
    return pattern.find_first_not_of(u'*', p) == pattern.npos;
}

// False when the entry is gone, or when its name is too long for the client.
bool FillFindData(const std::string& folder, const std::string& entry, WIN32_FIND_DATAW* data)
{
    const std::u16string name = WinNamesFromHost(entry);
    struct stat state;
    if (name.size() >= MAX_PATH || lstat((folder + '/' + entry).c_str(), &state) != 0)
        return false;
    if (S_ISLNK(state.st_mode))
    {
        struct stat target;
        if (stat((folder + '/' + entry).c_str(), &target) == 0 && !S_ISDIR(target.st_mode))
            state = target;
    }
    *data = {};
    data->dwFileAttributes = AttributesOf(state);
    data->ftCreationTime = FileTimeFromHost(state.st_mtim);
    data->ftLastAccessTime = FileTimeFromHost(state.st_atim);
    data->ftLastWriteTime = FileTimeFromHost(state.st_mtim);
    if (!S_ISDIR(state.st_mode))
    {
        data->nFileSizeHigh = static_cast<DWORD>(state.st_size >> 32);
        data->nFileSizeLow = static_cast<DWORD>(state.st_size);
    }
    std::copy(name.begin(), name.end(), data->cFileName);
    return true;
}

bool NextEntry(SearchObject& search, WIN32_FIND_DATAW* data)
{
    while (!search.names.empty())
    {
        const std::string name = std::move(search.names.back());
        search.names.pop_back();
        if (FillFindData(search.folder, name, data))
            return true;
    }
    return false;
}
}

HANDLE FindFirstFileW(const WCHAR* path, WIN32_FIND_DATAW* data)
{
    const std::u16string_view whole = path ? path : u"";
    const size_t split = whole.find_last_of(u"\\/:");
    const std::u16string folder(split == whole.npos ? u"." : whole.substr(0, split + 1));
    std::u16string_view pattern = split == whole.npos ? whole : whole.substr(split + 1);
    if (pattern == u"*.*")
        pattern = u"*";     // names without a dot belong to it too

    auto search = std::make_shared<SearchObject>();
    search->folder = WinPathToHost(folder.c_str());
    if (search->folder.empty())
        return INVALID_HANDLE_VALUE;
    DIR* entries = opendir(search->folder.c_str());
    if (!entries)
    {
        SetLastError(errno == ENOENT ? ERROR_PATH_NOT_FOUND : ErrorFromErrno(errno));
        return INVALID_HANDLE_VALUE;
    }
    while (const dirent* entry = readdir(entries))
        if (MatchesPattern(WinNamesFromHost(entry->d_name), pattern))
            search->names.emplace_back(entry->d_name);
    closedir(entries);

    // By name, as the client's users know it; "." and ".." come out first.
    std::sort(search->names.begin(), search->names.end(),
              [](const std::string& a, const std::string& b)
              {
                  const int order = strcasecmp(a.c_str(), b.c_str());
                  return order != 0 ? order > 0 : a > b;
              });
    if (!NextEntry(*search, data))
    {
        SetLastError(ERROR_FILE_NOT_FOUND);
        return INVALID_HANDLE_VALUE;
    }
    const HANDLE handle = HandleAdd(std::move(search));
    return handle ? handle : INVALID_HANDLE_VALUE;
}

BOOL FindNextFileW(HANDLE handle, WIN32_FIND_DATAW* data)
{
    const auto search = HandleGet<SearchObject>(handle);
    if (!search)
        return FALSE;
    return NextEntry(*search, data) ? TRUE : FailWith(ERROR_NO_MORE_FILES);
}

BOOL FindClose(HANDLE handle)
{
    return HandleGet<SearchObject>(handle) && CloseHandle(handle);
}

DWORD GetLogicalDrives()
{
    return 1u << ('C' - 'A');
}

UINT GetDriveTypeW(const WCHAR*)
{
    return DRIVE_FIXED;
}

BOOL GetDiskFreeSpaceExW(const WCHAR* folder, ULARGE_INTEGER* available, ULARGE_INTEGER* total, ULARGE_INTEGER* free)
{
    const std::string host = WinPathToHost(folder ? folder : u".");
    if (host.empty())
        return FALSE;
    struct statvfs state;
    if (statvfs(host.c_str(), &state) != 0)
        return errno == ENOENT ? FailWith(ERROR_PATH_NOT_FOUND) : FailWithErrno();
    if (available)
        available->QuadPart = ULONGLONG{state.f_bavail} * state.f_frsize;
    if (total)
        total->QuadPart = ULONGLONG{state.f_blocks} * state.f_frsize;
    if (free)
        free->QuadPart = ULONGLONG{state.f_bfree} * state.f_frsize;
    return TRUE;
}
